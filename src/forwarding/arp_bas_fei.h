#pragma once

// Packets that the forwarding engines dropped for DHCP snooping: their numbers and alarms.

#include "dux.h"
#include "frame/list.h"
#include "frame/wire.h"

/// What drops of DHCP snooping are counted for.
enum ARP_FEI_KIND : uint32_t { ARP_FEI_VLAN = 1, ARP_FEI_IF = 2, ARP_FEI_IF_VLAN = 3, ARP_FEI_BD = 4 };

struct ARP_FEI_KEY {
    uint32_t kind;  // ARP_FEI_KIND; what it doesn't need is 0
    uint32_t ifIndex;
    uint16_t vlanId;
    uint32_t bdId;

    bool operator==(const ARP_FEI_KEY &) const = default;
};

struct ARP_FEI_DROP_NODE {
    ARP_LINK link;
    DUX_RBT_NODE node;
    ARP_FEI_KEY key;
    uint32_t AlarmEn, ArpChkFlag;
    uint32_t limitFlag;
    uint32_t AlarmThr;  // 0: that of the VR
    uint32_t DropCount;
    uint32_t AlarmCount;       // drops since the last alarm
    uint32_t lastAlarmSecond;  // 0: never
};

struct ARP_FEI_VR_NODE {
    ARP_LINK link;
    DUX_RBT_NODE node;
    uint32_t vrId;
    uint32_t AlarmThr;   // 0: none
    ARP_LIST drops;      // ARP_FEI_DROP_NODE
    DUX_RBT_TREE index;  // the same
};

/// What is configured, for each VR. Lists keep the order in which it was, trees find it.
struct ARP_FEI_VRS {
    ARP_LIST list;
    DUX_RBT_TREE index;
};

uint32_t ARP_BAS_FEI_Init(ARP_COMP_CB *ctx);
uint32_t ARP_BAS_FEI_DeInit(ARP_COMP_CB *ctx);

/// The forwarding engines report dropped packets of snooped ports; fails when an item runs past the message.
void ARP_BAS_FEI_ProcNotifyEventMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// What is configured for a VR and in it, or null.
ARP_FEI_VR_NODE *ARP_FEI_GetVrNode(uint32_t vrId, const ARP_COMP_CB *ctx);
ARP_FEI_DROP_NODE *ARP_FEI_GetDropNode(const ARP_FEI_VR_NODE *vr, const ARP_FEI_KEY &key);

/// Put them where they are found, and take them away; the record stays.
void ARP_FEI_AddVr(ARP_FEI_VR_NODE &vr, ARP_COMP_CB *ctx);
void ARP_FEI_RemoveVr(ARP_FEI_VR_NODE &vr, ARP_COMP_CB *ctx);
void ARP_FEI_AddDrop(ARP_FEI_VR_NODE &vr, ARP_FEI_DROP_NODE &drop);
void ARP_FEI_RemoveDrop(ARP_FEI_VR_NODE &vr, ARP_FEI_DROP_NODE &drop);

/// Tells the standby one count that was reset.
void ARP_BAS_FEI_BackUpDropCount(uint32_t vrId, const ARP_FEI_DROP_NODE &drop, ARP_COMP_CB *ctx);

/// Tells the standby all counts, false when not all left; and takes them there.
bool ARP_BAS_FEI_BatchBackupDropCount(ARP_COMP_CB *ctx);
void ARP_BAS_FEI_ProcBackupMsg(WireReader body, ARP_COMP_CB *ctx);

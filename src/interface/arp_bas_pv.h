#pragma once

// The VLANs of a port: whether it forwards in each, and the entries that were learnt there.

#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_VLAN_NODE;

enum ARP_PV_STATE : uint8_t {
    ARP_PV_OFF = 0,
    ARP_PV_DOWN = 1,
    ARP_PV_FORWARDING = 2,
};

struct ARP_PV_KEY {
    uint32_t ifIndex;  // of the port
    uint16_t vlanId;
};

/// A port/VLAN: a port as a member of a VLAN. Large switches have millions of them.
struct ARP_PV {
    DUX_RBT_NODE node;  // those of the port, by VLAN
    ARP_PV_KEY key;
    uint8_t state;       // ARP_PV_STATE
    uint8_t servType;    // 0x8: trusted for DHCP snooping
    bool isMember;       // false: only a setting names the port in the VLAN
    ARP_LIST entries;    // ARP_TBL_ENTRY: static ones first
    ARP_LIST suppHosts;  // ARP_BSUPP_NODE
    ARP_VLAN_NODE *vlan;
    ARP_LINK vlanLink;  // those of the VLAN, by port
};

/// Finds and walks the VLANs of a port.
inline uint32_t ARP_PV_RB_KeyCmp(const ARP_PV &pv, const uint16_t &vlanId)
{
    return ARP_RBT_CompareValue(pv.key.vlanId, vlanId);
}

using ARP_PV_TREE = ARP_RBT<&ARP_PV::node, ARP_PV_RB_KeyCmp>;

/// The port/VLAN, or null.
ARP_PV *ARP_PV_GetPV(const ARP_PV_KEY *key, ARP_COMP_CB *ctx);
ARP_PV *ARP_PV_SearchOrCreatePV(const ARP_PV_KEY *key, ARP_COMP_CB *ctx);

/// True while a configured host sits there.
bool ARP_PV_HasStaticHosts(const ARP_PV &pv);

/// Deletes a port/VLAN with its entries' ties to it.
void ARP_PV_Destory(ARP_PV *pv, ARP_COMP_CB *ctx);

/// The port left the VLAN, or a setting for it there ended: the record goes unless the other still needs it.
void ARP_PV_Leave(ARP_PV *pv, ARP_COMP_CB *ctx);
void ARP_PV_ReleaseSetting(ARP_PV *pv, ARP_COMP_CB *ctx);
void ARP_PV_DelAllPVFromPortIfnet(ARP_IFNET *port, ARP_COMP_CB *ctx);
void ARP_PV_SetState(ARP_PV *pv, uint8_t state, ARP_COMP_CB *ctx);

/// 0 when the port forwards in the VLAN, else the drop code.
uint32_t ARP_PV_CheckPV(const ARP_PV_KEY *key, ARP_COMP_CB *ctx);

/// Makes every entry of the port/VLAN time out.
void ARP_PV_TimeoutDynArpTable(ARP_PV *pv, uint32_t mode, ARP_COMP_CB *ctx);

/// One port/VLAN as the interface manager tells it.
struct ARP_PV_MEMBER {
    uint8_t add;    // 0 removed
    uint8_t state;  // ARP_PV_STATE
    uint32_t vrId;
};

void ARP_PV_ProcPVMsg(const ARP_PV_KEY *key, const ARP_PV_MEMBER *member, ARP_COMP_CB *ctx);

/// A port's VLANs as bitmaps of 4,096 bits: read them all, one bitmap a state; delete those not set, build all anew.
using ARP_PV_BITMAP = uint8_t[512];
void ARP_PV_GetPVBitmap(const ARP_IFNET *port, ARP_PV_BITMAP (&byState)[ARP_PV_FORWARDING + 1]);
void ARP_PV_DelPVNotInBitmap(ARP_IFNET *port, const uint8_t *bitmap, ARP_COMP_CB *ctx);
void ARP_PV_SetPVByBitmap(ARP_IFNET *port, const uint8_t *members, const uint8_t *off, const uint8_t *down,
                          const uint8_t *forwarding, ARP_COMP_CB *ctx);

/// The port went down: its entries go at once where the interface wants it so.
void ARP_PV_FastDelUnderPVDown(ARP_PV *pv, ARP_COMP_CB *ctx);

/// Lets go of all entries of the port/VLAN; they stay in the table.
void ARP_PV_ClearAllArpTableFromPV(ARP_PV *pv, ARP_COMP_CB *ctx);

/// Static entries of a bridge domain hold only while their port forwards: announces or withdraws them.
void ARP_PV_UpdateStaticArpTable(ARP_PV *pv, ARP_COMP_CB *ctx);

/// Counts a port in or out of the VLAN's M-LAG ports, when it is one.
void ARP_PV_CountMLagPort(uint32_t vrId, uint32_t ifIndex, ARP_VLAN_NODE *vlan, uint32_t add, ARP_COMP_CB *ctx);

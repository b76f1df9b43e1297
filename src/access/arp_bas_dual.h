#pragma once

// Dual homing: packets of a site on two devices also go to the far end over the active and standby pseudowire. They are
// saved for that and sent again, so that the far end knows the site's hosts on either way.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"
#include "frame/wheels.h"

struct ARP_DUAL_ACIF;
struct ARP_DUAL_INST;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

// A site is attached to two devices, and each reaches the far end over an active and a standby pseudowire. The ARP
// packets of the site are saved and sent over the pseudowires again, so that the far end knows its hosts on either way.

/// All data of dual homing.
struct ARP_DUAL_CB {
    DUX_RBT_TREE insts;  // ARP_DUAL_INST
    DUX_RBT_TREE pws;    // ARP_DUAL_PW
    DUX_RBT_TREE acIfs;  // ARP_DUAL_ACIF
    uint32_t PktNum;     // saved packets
    uint32_t PktRate;    // sent in this second
    uint32_t PktRcvCnt, PktSndCnt;
    uint32_t PktRateLmt;  // the most that are sent in a second
};

struct ARP_DUAL_BLOCK {
    ARP_DUAL_CB *cb;  // null while there is nothing in it
};

/// A received packet with its Ethernet addresses and VLANs.
struct ARP_DUAL_FRAME {
    ARP_MAC dstMac, srcMac;
    uint16_t peVid, ceVid;
    uint8_t pePriority, cePriority;
    uint16_t length;
    uint8_t data[64];  // zero behind the packet

    bool operator==(const ARP_DUAL_FRAME &other) const;
};

struct ARP_DUAL_PKT_KEY {
    uint32_t SrcIP, DstIP;
};

enum ARP_DUAL_SEND_FLAG : uint16_t { ARP_DUAL_TO_ACTIVE = 0x1, ARP_DUAL_TO_STANDBY = 0x2 };

/// A saved packet.
struct ARP_DUAL_PKT {
    DUX_RBT_NODE node;  // of its attachment circuit
    ARP_LINK link;      // of its instance
    ARP_DUAL_PKT_KEY key;
    ARP_DUAL_FRAME frame;
    ARP_DUAL_ACIF *acIf;
    ARP_DUAL_INST *inst;
    uint16_t SendTimes;  // how often it is still sent
    uint16_t SendFlag;   // ARP_DUAL_SEND_FLAG
    bool needsBackup;    // the standby board hasn't got it as it is now
    uint32_t RecTime;    // when it was received
    ARP_TWL_TIMER timer;
    uint32_t toldBy;  // on the standby: the primary's last message that named it
};

/// A saved packet as the boards exchange it.
struct ARP_DUAL_RECORD {
    uint32_t ifIndex, vrId, instanceId;
    ARP_DUAL_PKT_KEY key;
    ARP_DUAL_FRAME frame;
};

/// Makes the data of dual homing, when they are missing; frees them when nothing is left in them; and all at the end.
uint32_t ARP_DUAL_Init(ARP_COMP_CB *ctx);
void ARP_DUAL_CheckDel(ARP_COMP_CB *ctx);
void ARP_DUAL_DeInit(ARP_COMP_CB *ctx);

/// The board becomes primary: what the other one saved is sent from here, and forgotten in its time.
void ARP_DUAL_StepUp(ARP_COMP_CB *ctx);

/// 0 when a packet of a dual-homed site was dealt with.
uint32_t ARP_DUAL_PKT_Proc(uint32_t instanceId, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Once a second: the packets of a second are counted anew, and fewer may be sent under load.
void ARP_DUAL_BeginSecond(ARP_COMP_CB *ctx);
void ARP_DUAL_AdjustPktSndRateLimit(ARP_COMP_CB *ctx);

/// The pseudowires of an instance changed: its packets are sent over both again.
void ARP_DUAL_PKT_SetSendFlag(ARP_DUAL_INST *inst, ARP_COMP_CB *ctx);

/// The packet counts as received now, and its timer runs out within a second.
void ARP_DUAL_PKT_FlushTimerByModifyExpTime(ARP_DUAL_PKT *packet, ARP_COMP_CB *ctx);

/// Forgets a packet, on the standby board too, and what is empty without it.
void ARP_DUAL_PKT_Del(ARP_DUAL_PKT *packet, ARP_COMP_CB *ctx);

/// The primary board saved a packet, or forgot it.
void ARP_DUAL_PKT_HAUpdate(const ARP_DUAL_RECORD &record, ARP_COMP_CB *ctx);
void ARP_DUAL_PKT_HADel(const ARP_DUAL_RECORD &record, ARP_COMP_CB *ctx);

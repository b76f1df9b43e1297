#pragma once

// Where each message goes: from its sender's family to the handler.

#include "frame/message.h"

/// A packet of the forwarding engine found no usable entry.
struct ARP_MISS_MSG_INFO {
    uint32_t uiDstIp;  // the address that is missing
    uint32_t uiSrcIp;
    uint8_t ucMissMode;
};

constexpr uint32_t ARP_MAC_UPD_ALL_HOSTS = 0xFFFFFFFF;  // as the address: all that have the MAC

/// A MAC that the forwarding engine sees elsewhere now.
struct ARP_MAC_UPD_INFO {
    uint32_t IpAddr;
    ARP_MAC mac;
    uint32_t VlanOrBdId;
    uint32_t VrIndex;
    uint32_t uiWorkIfindex;
    uint32_t WorkMain;
    uint16_t usNickName;
    uint8_t ucNvo3;     // 1: behind an overlay tunnel
    uint8_t ucTulType;  // 42: IPv6
    uint32_t uiTulVrfId;
    uint32_t uiTulId;
    uint32_t uiTulEncapId;
    uint32_t SIp, DIp;
    uint16_t PeVid, CeVid;
    uint8_t SIp6[16], DIp6[16];
};

/// How many entries were learnt in each of the last 256 seconds; kept while somebody diagnoses it.
struct ARP_LEARN_RATE {
    uint32_t perSecond[256];
    uint32_t uiCurSec;
};

struct ARP_DISPATCH_BLOCK {
    ARP_LEARN_RATE *learnRate;
    uint16_t RcvTotalPkt;   // ARP packets received in this second
    uint16_t vipDetectNum;  // virtual addresses asked for in this second
};

/// Every message that is for none of the platform's own services: leads it to its handler.
void ARP_SH_DISPATCH_Msg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Lets the configuration framework look at a message first; sets `handled` when it took it.
void ARP_SH_DISPATCH_MsgPreproc(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx);

/// A destination takes messages again.
void ARP_SH_DISPATCH_FlowctrlNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// A timer message: what the component started itself, the platform's libraries, and the work of every second.
void ARP_TIMER_CALLBACK_ProcTimeout(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Subscribes to the status of all partners, and ends it. The first argument is not read.
void ARP_SH_DISPATCH_SubsComp(uint32_t, ARP_COMP_CB *ctx);
void ARP_SH_DISPATCH_UnSubsComp(uint32_t, ARP_COMP_CB *ctx);

/// Subscribes to those that were left out because the restart store still brought hosts back.
void ARP_SH_DISPATCH_SubsAfterHosts(ARP_COMP_CB *ctx);

/// The last step of every entry point that may have changed entries: static entries get the room that came free, and
/// the changes go to those who must know.
void ARP_SH_DISPATCH_EndOfCall(ARP_COMP_CB *ctx);

#pragma once

// Addresses that NAT uses: the device announces them and answers for them.

#include "frame/list.h"
#include "frame/ranges.h"
#include "frame/wire.h"

struct ARP_IFNET;
struct ARP_PARTNER_ITEM;
struct ARP_VR_NODE;

/// Addresses that NAT uses: the device answers for them.
struct ARP_NAT_NODE {
    ARP_LINK link;       // of the VR, newest first
    ARP_RANGE range;     // its group is the VRF
    uint32_t tellerPid;  // each partner has its own ranges, also where they are the same
    uint32_t version;    // of the push that told it last
};

/// The announcement of NAT addresses in a VR: those in the networks of one interface, so many a second.
struct ARP_NAT_GRA {
    static constexpr uint32_t MOST = 2000;
    uint32_t ifIndex;
    uint32_t count, next;
    uint32_t address[MOST];
};

/// What the last announcement of a VR came to.
struct ARP_NAT_GRA_STATE {
    ARP_NAT_GRA *running;  // or null
    uint32_t beginSecond;  // 0: none so far
    uint32_t totalNum, sendNum, sndErrNum;
};

/// Address ranges that NAT pushes. `record` is the value of one item; a push's end drops those of older versions.
uint32_t ARP_BAS_NAT_ProcUpdate(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
uint32_t ARP_BAS_Batch_NAT_ProcUpdate(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
void ARP_BAR_NAT_ProcDel(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
void ARP_BAS_NAT_CheckByVer(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
void ARP_BAS_NAT_DestroyNatList(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// The partner has gone, and its ranges with it.
void ARP_BAS_NAT_DeleteByTeller(uint32_t pid, ARP_COMP_CB *ctx);

/// True when the device answers for this address because NAT uses it.
bool ARP_BAS_NAT_CheckDstIPIsIn(uint32_t vrId, uint32_t vrfIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Announces NAT addresses: on an interface that came up, and once a second in turn.
void ARP_BAS_NAT_IfnetUp_SendGra(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_BAS_NAT_Time_SendGra(ARP_COMP_CB *ctx);

/// The command for it. `record`: interface index and VR, in host order; heeded once in 30 seconds.
uint32_t ARP_BAS_NAT_SndNatGra(ARP_COMP_CB *ctx, const uint8_t *record);

/// True when addresses of NAT are announced on the interface.
bool ARP_BAS_NAT_IsGraIf(const ARP_VR_NODE *vr, uint32_t ifIndex);

/// Ends the announcement of a VR; that of an interface which goes, or is not to announce them any more.
void ARP_BAS_NAT_DeleteNatGraByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_COR_NAT_ProcIfStateOrDel(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// Forgets the ranges of a VR.
void ARP_BAS_NAT_DestroyNatListByVr(uint32_t vrId, ARP_COMP_CB *ctx);

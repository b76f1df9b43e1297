#pragma once

// Link detection: an interface's link works as long as an address behind it answers.

#include "cmf.h"
#include "dux.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_PKT_HDR;

/// Link detection on one interface.
struct ARP_LINK_NODE {
    DUX_RBT_NODE node;
    uint32_t IfIndex;
    uint32_t DetectMode;      // not 0: only a reply proves the link, and requests leave while the interface is down too
    uint32_t DetectTimes;     // unanswered requests that mark the link down
    uint32_t DetectInterval;  // milliseconds
    uint32_t DetectIpAddr;
    uint32_t CurrentTimes;  // requests since the link was last proven
    uintptr_t uiDetectTimerId;
    int32_t LinkState;  // -1 not yet known, 0 down, 1 up
    uint32_t uiSrvAck;  // 0: the interface manager does not take the states
    uint32_t uiDetectSrcAddr;
    uint32_t uiSmthTransId;  // the collection that told the interface manager of the link
};

inline uint32_t ARP_LINK_CompareIndex(const ARP_LINK_NODE &link, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(link.IfIndex, ifIndex);
}

using ARP_LINK_TREE = ARP_RBT<&ARP_LINK_NODE::node, ARP_LINK_CompareIndex>;

struct ARP_LINK_BLOCK {
    DUX_RBT_TREE links;  // ARP_LINK_NODE, by interface
};

uint32_t ARP_LINK_Init(ARP_COMP_CB *ctx);
uint32_t ARP_LINK_DeInit(ARP_COMP_CB *ctx);

/// Nothing is detected until the interface manager takes the service of this board again. A link that was found down
/// may work by then.
void ARP_LINK_StepDown(ARP_COMP_CB *ctx);

/// True when link detection is configured on the interface.
bool ARP_LINK_IsDetectEnable(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Sees every received packet: one from the detected address proves the link.
void ARP_LINK_ProcArpPkt(uint32_t ifIndex, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

/// The interface manager accepted (1) or withdrew (0) the service.
void ARP_LINK_ProcSrvAck(uint32_t ifIndex, uint32_t ack, ARP_COMP_CB *ctx);

/// Configuration of the address that tells whether an interface's link works.
uint32_t ARP_SH_CFG_Create_StatusDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Set_StatusDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_StatusDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

#pragma once

#include "dux.h"
#include "frame/types.h"

struct ARP_QINQ_BLOCK {
    DUX_RBT_TREE interfaces;      // termination sub-interfaces
    DUX_RBT_TREE mainInterfaces;  // with their termination sub-interfaces
};

uint32_t ARP_QINQ_IFNET_Init(ARP_COMP_CB *ctx);
uint32_t ARP_QINQ_IFNET_DeInit(ARP_COMP_CB *ctx);

/// The sub-interface of a main interface that terminates this pair of VLANs, or 0.
uint32_t ARP_QINQ_IFNET_GetSubIf(uint32_t mainIfIndex, uint16_t peVid, uint16_t ceVid, ARP_COMP_CB *ctx);

/// How many pairs of VLANs a sub-interface terminates, and whether this one is among them.
uint32_t ARP_QINQ_CalcQinQMatchCount(const uint32_t *ifIndex, ARP_COMP_CB *ctx);
uint32_t ARP_QINQ_IsQinQMatch(const uint32_t *ifIndex, uint16_t peVid, uint16_t ceVid, ARP_COMP_CB *ctx);

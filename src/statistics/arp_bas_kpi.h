#pragma once

// Counters of the performance metrics, for the board and for each interface that reports them. They are handed to the
// metric library in arp_cor_pm.

#include "context.h"
#include "dux.h"
#include "frame/ask_again.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

constexpr uint32_t ARP_KPI_DROP_SLOTS = 17, ARP_KPI_DEL_SLOTS = 10, ARP_KPI_IF_SLOTS = 5;

/// An interface whose counters go to the performance metrics.
struct ARP_KPI_IFNET {
    DUX_RBT_NODE node;  // by ifIndex
    uint32_t ifIndex;
    char ifName[64];    // empty until interface management tells it
    bool isRegistered;  // with the metric library, by its name
    uint8_t ifSlot;     // the kind that it is counted under
    uint32_t addedNum;
    uint32_t *requestDrops;  // ARP_KPI_DROP_SLOTS and ARP_KPI_DEL_SLOTS counters, made at first use
    uint32_t *deletions;
};

struct ARP_KPI_BLOCK {
    DUX_RBT_TREE ifnets;
    uint16_t maxNum[ARP_KPI_IF_SLOTS];  // interfaces by kind
    uint16_t num[ARP_KPI_IF_SLOTS];
    uint32_t requestDrops[ARP_KPI_DROP_SLOTS];  // of the board, since the last collection
    uint32_t deletions[ARP_KPI_DEL_SLOTS];
    uint32_t addedNum;
    ARP_ASK_AGAIN missing;  // interfaces that were refused their metrics
};

uint32_t ARP_KPI_IFNET_Init(ARP_COMP_CB *ctx);
uint32_t ARP_KPI_IFNET_DeInit(ARP_COMP_CB *ctx);

/// Only the primary board reports metrics: its successor makes the objects of the same interfaces.
void ARP_KPI_IFNET_StepDown(ARP_COMP_CB *ctx);

/// Makes an interface report metrics, when its kind may and there is room, or ends it. The result may be null.
ARP_KPI_IFNET *ARP_KPI_IFNET_AddNode(uint32_t ifIndex, uint32_t ifType, ARP_COMP_CB *ctx);
void ARP_KPI_IFNET_DelNode(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Makes its metrics known to the metric library once it has its name.
void ARP_KPI_IFNET_Register(ARP_KPI_IFNET *kpi, ARP_COMP_CB *ctx);

/// Every few seconds: tries again what was refused.
void ARP_KPI_MakeUp(ARP_COMP_CB *ctx);

ARP_KPI_IFNET *ARP_KPI_IFNET_GetIfnetByIfKey(uint32_t ifIndex, ARP_COMP_CB *ctx);
ARP_KPI_IFNET *ARP_KPI_IFNET_GetIfnetByIfname(const char *name, ARP_COMP_CB *ctx);

/// The record to count under: an interface without one begins to report metrics. Null when it can't.
ARP_KPI_IFNET *ARP_KPI_IFNET_GetOrAdd(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// The interface's counters of deletions, made at first use; null without memory.
uint32_t *ARP_KPI_IFNET_GetTblDelStat(ARP_KPI_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Count entries that were added: on the board, and on an interface.
void ARP_KPI_TABLE_IncArpEntryCnt(ARP_COMP_CB *ctx);
void ARP_KPI_TABLE_CalIfArpTblNum(uint32_t ifIndex, uint32_t count, ARP_COMP_CB *ctx);

/// Counts a dropped request under the packet counter it was dropped for.
void ARP_STAT_ReqPkt_DropStat(uint32_t index, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

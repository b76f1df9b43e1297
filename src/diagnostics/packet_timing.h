#pragma once

// How long the steps of a packet take, for the first packets of one interface.

#include "context.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// The steps of a packet whose time is taken.
enum ARP_PKT_REC_STAGE : uint32_t {
    ARP_PKT_REC_BEGIN = 0,
    ARP_PKT_REC_CHECK = 1,
    ARP_PKT_REC_UPDATE = 2,
    ARP_PKT_REC_REPLY = 3,
    ARP_PKT_REC_LEARN = 4,
    ARP_PKT_REC_END = 5,
    ARP_PKT_REC_STAGES = 6,
};

struct ARP_PKT_REC {
    uint64_t tick[ARP_PKT_REC_STAGES];
};

/// The packets of one interface whose processing is timed.
struct ARP_PKT_REC_BLOCK {
    uint32_t ifIndex;  // 0: none
    uint32_t maxNum;
    uint32_t num;
    uint32_t totalTick;
    uint64_t beginTick;  // of the packet that is being handled
    ARP_PKT_REC *records;
};

void ARP_Debug_StampPktRec(uint32_t stage, ARP_COMP_CB *ctx);

/// Around the processing of a packet that came on an interface, and after a step of it. Free unless it is timed.
inline void ARP_DEBUG_PktRecBegin(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (ctx->pktRec->ifIndex != 0 && ctx->pktRec->ifIndex == ifIndex) {
        ARP_Debug_StampPktRec(ARP_PKT_REC_BEGIN, ctx);
    }
}

inline void ARP_DEBUG_PktRecEnd(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (ctx->pktRec->ifIndex != 0 && ctx->pktRec->ifIndex == ifIndex) {
        ARP_Debug_StampPktRec(ARP_PKT_REC_END, ctx);
    }
}

inline void ARP_Debug_PktRec(uint32_t ifIndex, uint32_t stage, ARP_COMP_CB *ctx)
{
    if (ctx->pktRec->ifIndex != 0 && ctx->pktRec->ifIndex == ifIndex) {
        ARP_Debug_StampPktRec(stage, ctx);
    }
}

constexpr uint32_t ARP_PKT_REC_MAX = 3000;

/// Starts the timing on an interface, with a record for each of its first packets; ends it.
void ARP_Debug_InitPktRec(uint32_t ifIndex, uint32_t maxNum, ARP_COMP_CB *ctx);
void ARP_Debug_DelInitPktRec(ARP_COMP_CB *ctx);

/// Shows the records, one a page, between the totals.
uint32_t ARP_Debug_ShowPktRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

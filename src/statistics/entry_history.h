#pragma once

// The last changes of a VR's entries, and how many entries went for which reason.

#include "cmf.h"
#include "context.h"
#include "frame/list.h"

struct ARP_TBL_ENTRY;

enum ARP_STAT_HISTORY_KIND : uint32_t {
    ARP_HISTORY_ADD = 1,
    ARP_HISTORY_MODIFY = 2,
    ARP_HISTORY_DELETE = 3,
};

/// Why entries were deleted.
enum ARP_STAT_DEL_IDX : uint32_t {
    ARP_STAT_DEL_EXPIRE = 0,
    ARP_STAT_DEL_RESET = 1,
    ARP_STAT_DEL_CFGSTATIC = 2,  // replaced by a configured entry
    ARP_STAT_DEL_IFDOWN = 3,
    ARP_STAT_DEL_IFDEL = 4,
    ARP_STAT_DEL_IPDEL = 5,
    ARP_STAT_DEL_LOCALCEDEL = 6,
    ARP_STAT_DEL_FLOWDEL = 7,
    ARP_STAT_DEL_HADEL = 8,
    ARP_STAT_DEL_STATICDEL = 9,
    ARP_STAT_DEL_FAKEDEL = 10,  // incomplete ones
    ARP_STAT_DEL_DOT1QDEL = 11,
    ARP_STAT_DEL_IFINFOCHG = 12,
    ARP_STAT_DEL_IFDNRESDEL = 13,  // residual ones of a down interface
    ARP_STAT_DEL_EXPRESDEL = 14,   // residual expired ones
    ARP_STAT_DEL_DATAAGTDEL = 15,
    ARP_STAT_DEL_COUNT = 16,
};

/// One change of an entry.
struct ARP_STAT_HISTORY {
    ARP_LINK link;
    uint16_t kind;    // ARP_STAT_HISTORY_KIND
    uint16_t reason;  // ARP_TBL_REASON
    uint32_t vrId;
    uint32_t vrfIndex;
    uint32_t ipAddr;
    uint16_t peVid, ceVid;
    uint32_t vlanOrBdId;
    uint32_t ifIndex;  // of an entry on a VLANIF the member port
    ZEL_SYSTIME time;
    ARP_MAC mac;
    uint8_t location;  // 1 VLAN or routed, 2 bridge domain, 0 others
};

struct ARP_HISTORY_BLOCK {
    ARP_LIST records;  // ARP_STAT_HISTORY, oldest first
    uint32_t deleted[ARP_STAT_DEL_COUNT];
};

/// Records the change of an entry that was just made, on the primary board only.
void ARP_STAT_CreateTblHistory(const ARP_TBL_ENTRY *entry, uint32_t kind, ARP_COMP_CB *ctx);

void ARP_STAT_DelHistory(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_STAT_HistoryListFree(ARP_COMP_CB *ctx);

/// The query of a VR's changes, newest first.
uint32_t ARP_STAT_GetHistoryInfo(ARP_COMP_CB *ctx, CMF_QUERY *query);

/// Counts deleted entries; kinds that are none are left out.
inline void ARP_STAT_DelTbl_Stat(uint32_t kind, uint32_t count, ARP_COMP_CB *ctx)
{
    if (kind < ARP_STAT_DEL_COUNT) {
        ctx->history->deleted[kind] += count;
    }
}

void ARP_STAT_DelTbl_Reset(ARP_COMP_CB *ctx);

/// Counts the same for the performance metrics of the board and of an interface; 0xFFFFFFFF for none.
void ARP_STAT_DelTbl_IncStat(uint32_t ifIndex, uint32_t kind, uint32_t count, ARP_COMP_CB *ctx);

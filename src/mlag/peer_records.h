#pragma once

// The records of a message between the M-LAG devices: the walk over them, and how an entry is read. What they mean is
// in arp_bas_dfs_rcv_tbl for those of the M-LAG peer, in returned_records for ours that it returns.

#include "diagnostics/arp_bas_debug.h"
#include "frame/wire.h"

struct ARP_DFS_CB;
struct ARP_DFS_RCV_TBL;
struct ARP_MLAG_ENTRY;

constexpr size_t ARP_DFS_DELETE_RECORD = 32;  // its length

/// Begins and ends of batches come in rows, one record for each M-LAG. What they mean for entries is done once for all
/// M-LAGs of a row: the table may be long.
struct ARP_DFS_ROW {
    void (*finish)(ARP_DFS_CB *dfs, uint32_t vrId, ARP_COMP_CB *ctx);
    uint32_t vrId;
};

/// A record of the M-LAG peer, or one of ours that it returns.
struct ARP_DFS_TOLD {
    ARP_DFS_CB *dfs;
    WireReader record;
    uint32_t number;  // of the message that carried ours
    ARP_COMP_CB *ctx;
    ARP_DFS_ROW *row;

    uint32_t U32(size_t at) const
    {
        return WireReader(record).U32(at);
    }
};

#define ARP_DFS_DebugRecord(told, tag, ...) \
    ARP_Debug_ProcessVrText(nullptr, (told).dfs->VrIndex, 0, tag, (told).ctx, __VA_ARGS__)

/// Handles one record; false: it can't be read.
using ARP_DFS_RECORD_PROC = bool (*)(const ARP_DFS_TOLD &told);

/// Hands each record to its handler, by ARP_DFS_DATA_TYPE. Gives the number of entries among them, or 0 when the walk
/// ended before the end.
uint32_t ARP_DFS_WalkRecords(ARP_DFS_TOLD told, const ARP_DFS_RECORD_PROC (&handlers)[6], bool isAck);

/// False, and noted in the black box, when a record has another length than its kind.
bool ARP_DFS_CheckChannelTlvLen(const ARP_DFS_TOLD &told, size_t length);

/// Reads an added entry, or a deleted one, which has no MAC.
ARP_DFS_RCV_TBL ARP_DFS_ReadEntry(WireReader record, bool isDeletion);

/// Takes an M-LAG into the row that ends with this step, or begins one.
void ARP_DFS_AddToRow(const ARP_DFS_TOLD &told, ARP_MLAG_ENTRY *mlag, decltype(ARP_DFS_ROW::finish) finish);

/// Does for the M-LAGs of the row what it ends with.
void ARP_DFS_FinishRow(const ARP_DFS_TOLD &told);

#pragma once

// Warm restart: entries are written to a store that outlives the process. What it gives back is handled in arp_cor_bim.

#include "context.h"
#include "dux.h"
#include "frame/list.h"

struct ARP_BUFF_TBL;
struct ARP_TBL_ENTRY;

enum ARP_BIM_SUPPORT : uint8_t { ARP_BIM_UNKNOWN = 0, ARP_BIM_SUPPORTED = 1, ARP_BIM_UNSUPPORTED = 2 };
enum ARP_BIM_RESTORE : uint8_t { ARP_BIM_NOT_RESTORED = 0, ARP_BIM_RESTORED = 1, ARP_BIM_RESTORING = 2 };

/// Where the warm restart stands.
struct ARP_BIM_BLOCK {
    uint8_t SupportFlag;      // ARP_BIM_SUPPORT: whether the platform keeps entries for us
    uint8_t FinishFlag;       // ARP_BIM_RESTORE
    bool isTakeOver;          // the last primary told us all entries: the store adds nothing
    bool isBringingBack;      // the store still adds hosts: whole tables end after the last
    uint8_t secondsOfWait;    // for the last one
    uint32_t CompatibleFlag;  // not 0: this version can read what is stored
    uint32_t blackHoleOver;   // 1 once interfaces that go down lose their entries again
    uintptr_t blackHoleTimer;
    uintptr_t ifDownTimer;   // looks after the entries of interfaces that never came up
    uintptr_t rewriteTimer;  // goes on with a rewrite of the whole table
    DUX_RBT_TREE cache;      // ARP_BIM_CACHE_NODE, what the store gave back
    ARP_LIST resets;         // ARP_BIM_RESET, that came before its last host
};

uint32_t ARP_BIM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_BIM_DeInit(ARP_COMP_CB *ctx);

constexpr char ARP_BIM_TABLE[] = "ARP_CACHE_DATA";  // of the warm-restart store

/// True for entries that are kept there: known hosts, and static entries where they were found.
bool ARP_BIM_IsNeedWrite(const ARP_TBL_ENTRY &entry);

/// Writes an entry to the warm-restart store; one whose interface is gone is not written.
void ARP_BIM_UpdataData(const char *table, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Writes or deletes the entry of a change there, while the platform keeps entries for us.
void ARP_BIM_CreateOrDeleteDataToBim(const ARP_BUFF_TBL *change, uint32_t isDelete, ARP_COMP_CB *ctx);

/// Takes an entry out of the warm-restart store.
void ARP_BIM_DelTable(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Writes what changed while entries were restored, or all when the store can't be read or isn't up to date.
void ARP_BIM_UpdateData_All(ARP_COMP_CB *ctx);

/// The product type changed: some products keep nothing over a restart.
void ARP_BIM_ResetSupportFlag(ARP_COMP_CB *ctx);

#pragma once

// The board's role, primary or standby, and what the platform's role messages set going.

#include "backup/record_numbers.h"
#include "dux.h"
#include "frame/ask_again.h"
#include "frame/wire.h"
#include "haf.h"

enum ARP_HA_ROLE : uint16_t { ARP_HA_PRIMARY = 0, ARP_HA_STANDBY = 1 };
enum ARP_HA_STAGE : uint16_t { ARP_HA_NO_STANDBY = 0, ARP_HA_STANDBY_BEHIND = 1, ARP_HA_STANDBY_READY = 2 };

/// Where the exchange of entries with the other board stands.
enum ARP_HA_BATCH_STATE : uint8_t {
    ARP_HA_BATCH_NONE = 0,
    ARP_HA_BATCH_DONE = 1,
    ARP_HA_BATCH_BEGIN_SENT = 2,
    ARP_HA_BATCH_RUNNING = 3,
    ARP_HA_BATCH_END_SENT = 4,
    ARP_HA_BATCH_SEQ_ERR = 5,  // these two on the standby: told the primary of a gap
    ARP_HA_REAL_SEQ_ERR = 6,
};

/// Component ids of a subscription that the platform refused.
struct ARP_HA_SUBS_SLOT {
    HAF_LIST_HEAD head;
    uint32_t count;
    uint32_t *ids;
};

/// What the primary told of before it was configured here: the last interface, bridge domain and VLAN.
struct ARP_HA_EARLY {
    uint32_t ifIndex, vrId, bdId;  // 0: none
    uint32_t vlanVrId;
    uint16_t vlanId;  // 0: none
};

struct ARP_HA_BLOCK {
    // the exchange with the other board, whichever role this one has
    uint8_t batchState;  // ARP_HA_BATCH_STATE
    uintptr_t controlTimer;
    uint32_t realSeqNo;
    uint32_t batchSeqNo;
    uint32_t retryCount;
    ARP_ASK_AGAIN missing;  // some of what the primary tells never left it, or was lost, or found no memory

    // on the primary
    uintptr_t keepAliveTimer;
    ARP_HA_SENT sent;                // messages beside the entries
    DUX_RBT_TREE waitingInterfaces;  // these found no message, of arp_bas_svr_ha; and the batches, as a mask
    uint32_t waitingBatches;
    uint32_t pendingNotices;  // ARP_HA_NOTICE_READY
    bool isCalledReady;       // the platform knows: what is told anew later doesn't change that
    uintptr_t noticeTimer;

    // on the standby
    ARP_HA_HEARD heard;  // messages beside the entries
    bool isAsked;        // for everything anew, and no batch began since
    ARP_HA_EARLY early;
    uint32_t batchGeneration;  // counts batches; entries carry it
    uint32_t seqErrCount;
    uint32_t expiredEntryCount;  // removed at the end of the last batch
    ZEL_SYSTIME lastBatchEnd;
    ZEL_SYSTIME lastSeqErr;

    // what the platform was asked about partners
    uintptr_t subscribeTimer;
    ARP_HA_SUBS_SLOT subscribe, unsubscribe;
    bool lacksPartners;  // a refused subscription found no memory, or a notice can't be read
};

/// True on the primary board. Periodic work, backup and announcements ask it.
bool ARP_HA_IsPrimaryState(const ARP_COMP_CB *ctx);

/// True when there is a standby that entries can go to.
bool ARP_HA_CanBackup(const ARP_COMP_CB *ctx);

uint32_t ARP_HA_Init(ARP_COMP_CB *ctx);
uint32_t ARP_HA_DeInit(ARP_COMP_CB *ctx);

/// The platform's role messages.
uint32_t ARP_HA_SspStartWorkMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspPromptPrimaryMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspStopPrimaryMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspNewBackupMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspBackupRdyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspBackupGoneMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspPartnerStatusMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_HA_SspStopWorkMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

constexpr uint32_t ARP_HA_NOTICE_READY = 8;

/// Tells the platform, until it accepts, that the standby has everything (ARP_HA_NOTICE_READY).
void ARP_HA_AddSspMsgInfo(uint32_t notice, ARP_COMP_CB *ctx);

/// Keeps a refused subscription (kind 1) or unsubscription (any other) and tries again every 5 seconds.
uint32_t ARP_HA_AddHaSubsInfo(uint32_t kind, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *ids,
                              ARP_COMP_CB *ctx);

/// Forgets what was refused for these ids: a newer request is made for them.
void ARP_HA_DropHaSubsInfo(uint32_t count, const uint32_t *ids, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// True when there is a standby that has everything that was there before.
bool ARP_HA_CanRealBackup(const ARP_COMP_CB *ctx);

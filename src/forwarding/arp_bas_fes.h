#pragma once

// The forwarding engines that subscribe to tables, and how far each table has come there. What they are sent is
// in arp_bas_svr_fes.

#include "forwarding/arp_bas_fei.h"
#include "frame/list.h"
#include "frame/message.h"
#include "table/arp_bas_table.h"

struct ARP_PARTNER_ITEM;
struct HAF_PARTNER;

/// The tables that a forwarding engine can subscribe to.
enum ARP_FES_DATA_ID : uint16_t {
    ARP_FES_DATA_ARP = 7,
    ARP_FES_DATA_SESSION = 17,
    ARP_FES_DATA_GATEWAY_MAC = 61,
    ARP_FES_DATA_EVENT = 108,  // which notices we want from the forwarding engines
    ARP_FES_DATA_DUP_MAC = 227,
};

/// How far a table has come on its way to a subscriber in full.
enum ARP_FES_SMOOTH_STATE : uint8_t {
    ARP_FES_NEW = 0,
    ARP_FES_BEGIN_SENT = 2,
    ARP_FES_BEGIN_ACKED = 3,
    ARP_FES_END_SENT = 4,
    ARP_FES_END_ACKED = 5,
};

/// Which entries of the whole table a subscriber gets now. Static ones come last: learnt ones may become static
/// meanwhile.
enum ARP_FES_FILL : uint8_t { ARP_FES_FILL_DONE = 0, ARP_FES_FILL_STATIC = 1, ARP_FES_FILL_LEARNT = 2 };

enum ARP_FES_PROC_FLAG : uint8_t { ARP_FES_SMOOTHING = 0x1, ARP_FES_VERIFYING = 0x2 };

struct ARP_FES_TBL_NODE {
    ARP_LINK link;
    uint16_t TblId;       // ARP_FES_DATA_ID
    uint8_t InSmooth;     // ARP_FES_SMOOTH_STATE
    uint32_t lossSecond;  // when a message of it was last lost
};

/// A forwarding engine that takes tables from us.
struct ARP_FES_SUB_NODE {
    ARP_LINK link;
    uint32_t CommPid;
    uint32_t MsgTranNo;                // of its last message; its answer carries it
    uint32_t RealSeqNo;                // of the next message with changes
    uint32_t BatchSeqNo;               // of the next batch begin, batch end or message with verification data
    uint32_t UpdateArpCnt, DelArpCnt;  // items that were put into messages
    uint32_t UpdatMffMacCnt, DelMffMacCnt;
    uint32_t UpdateSessionCnt, DelSessionCnt;
    uint32_t UpdateDupMacCnt, DelDupMacCnt;
    uint32_t UpdateTnlCnt, DelTnlCnt;
    uint8_t ProcFlag;  // ARP_FES_PROC_FLAG
    ARP_LIST tables;   // ARP_FES_TBL_NODE, newest first
    uintptr_t VerifySndTimer, VerifyStopTimer;
    uint32_t DataType;  // where its verification stands: the kind of data, and the key of the last item
    uint32_t verifyKey[10];
    uint32_t VerifySndSecond;       // when that began
    ARP_TBL_RESUME_KEY filledUpTo;  // the last entry that it got of the whole table
    uint8_t fill;                   // ARP_FES_FILL
    uint32_t seqErrCount;
    uint32_t seqErrLogSecond;  // when such an error was last logged
};

struct ARP_FES_BLOCK {
    ARP_LIST subscribers;       // ARP_FES_SUB_NODE, newest first
    uintptr_t waitAckTimer;     // repeats what did not get through
    ARP_FEI_VRS snoopingDrops;  // packets that the engines dropped
};

uint32_t ARP_FES_Init(ARP_COMP_CB *ctx);

/// Stops the wait for acknowledgements and forgets every subscriber.
uint32_t ARP_FES_DeInit(ARP_COMP_CB *ctx);

/// The control messages of a forwarding engine. `body` starts at offset 16, its items are in host order.
void ARP_FES_ProcFesSubMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
void ARP_FES_ProcFesUnsubMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
void ARP_FES_ProcFesSmoothReqMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
void ARP_FES_ProcFesSmoothStartAckMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
void ARP_FES_ProcFesSmoothEndAckMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
void ARP_FES_ProcFesSeqErrMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);

/// Grants (state 0) or withdraws (1) the service of a partner.
void ARP_FES_ProcServiceNotifyMsg(const ZEL_MSG *message, ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// Remembers the number of the message that is being handled, for its answer.
void ARP_FES_SaveMsgTransNo(uint32_t sender, uint32_t transaction, ARP_COMP_CB *ctx);

/// A subscriber and one of its tables, or null.
ARP_FES_SUB_NODE *ARP_FES_LookUpSubNode(uint32_t pid, ARP_COMP_CB *ctx);
ARP_FES_TBL_NODE *ARP_FES_LookTblNode(const ARP_FES_SUB_NODE *subscriber, uint16_t tableId);

/// Forgets a subscriber with all that waits for it; all of them.
void ARP_FES_DelSubNode(uint32_t pid, ARP_COMP_CB *ctx);
void ARP_FES_DelAllSubNode(ARP_COMP_CB *ctx);

/// Sends a subscriber all its tables in full; all subscribers.
void ARP_FES_BeginTables(uint32_t pid, ARP_COMP_CB *ctx);
void ARP_FES_BeginAll(ARP_COMP_CB *ctx);

/// Types of messages that we send on our own.
constexpr uint8_t ARP_FES_ENTRY_DATA = 6, ARP_FES_VERIFICATION_DATA = 7, ARP_FES_BATCH_BEGIN = 18,
                  ARP_FES_BATCH_END = 19;

/// Sends a batch begin or end for a table. One that is refused is repeated.
void ARP_FES_SendSmoothMsgToFES(uint8_t type, ARP_FES_SUB_NODE *subscriber, uint16_t tableId, ARP_COMP_CB *ctx);

/// Sends a table in full from its beginning, whatever was on its way before.
void ARP_FES_BeginSmoothing(ARP_FES_SUB_NODE *subscriber, ARP_FES_TBL_NODE *table, ARP_COMP_CB *ctx);

/// Moves a table on. One that is new then begins after a pause, and an acknowledgement that it needs is waited for.
void ARP_FES_UpdateSmoothStatus(ARP_FES_TBL_NODE *table, uint8_t state, ARP_COMP_CB *ctx);

/// Ends the batch of a table that has been sent in full; nothing in any other state and while it is being verified.
void ARP_FES_SendSmoothEndmsg(uint16_t tableId, uint32_t pid, ARP_COMP_CB *ctx);

/// Tries again what did not get through: in three seconds, and now.
void ARP_FES_StartWaitAckTimer(ARP_COMP_CB *ctx);
void ARP_FES_ProcWaitAckTimeout(ARP_COMP_CB *ctx);

/// Sends a message on this channel and counts it.
uint32_t ARP_FES_Send(ARP_OutMessage &message, uint32_t length, uint32_t pid, ARP_COMP_CB *ctx);

/// True while the table is being sent to a subscriber in full.
bool ARP_FES_IsSmoothing(uint32_t pid, ARP_COMP_CB *ctx);

constexpr uint8_t ARP_FES_FLAG_OWN = 0x04;  // in every message that we send on this channel

// ---- no caller in the component

/// A forwarding engine came (status 0) or went (1); ignored off the primary board.
uint32_t ARP_FES_ProcFESStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

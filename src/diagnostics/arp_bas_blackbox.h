#pragma once

// The black box: a journal of the last events, for the component and for each of its peers.

#include "context.h"
#include "frame/list.h"

enum ARP_BB_MODE : uint32_t {
    ARP_BB_DEFAULT = 0,
    ARP_BB_BIG = 1,  // larger journals, and notes that are kept in this mode only
    ARP_BB_DISABLE = 2,
};

/// What a record tells. The rows of the display table carry the texts.
enum ARP_BB_EVENT : uint16_t {
    ARP_BB_COMP_STATUS = 0,
    ARP_BB_FLOW_RELEASE = 1,
    ARP_BB_FES_SUBSCRIBE = 2,
    ARP_BB_FES_UNSUBSCRIBE = 3,
    ARP_BB_FES_SUBSCRIBE_ACK = 4,
    ARP_BB_FES_SEQ_ERR = 5,
    ARP_BB_FES_SEQ_ERR_ACK = 6,
    ARP_BB_FES_SMOOTH_REQ = 7,
    ARP_BB_FES_VERIFY_REQ = 8,
    ARP_BB_FES_SMOOTH_REQ_ACK = 9,
    ARP_BB_FES_SMOOTH_START_ACK = 10,
    ARP_BB_FES_SMOOTH_END_ACK = 11,
    ARP_BB_FES_SMOOTH_SEND = 12,
    ARP_BB_FES_ITEM_SEND = 13,
    ARP_BB_EUM_RECEIVE = 14,
    ARP_BB_EUM_SEQ_ERR = 15,
    ARP_BB_EUM_SMOOTH_SEND = 16,
    ARP_BB_EUM_ITEM_SEND = 17,
    ARP_BB_PKT_SRV_REQUEST = 18,
    ARP_BB_ACK_SEND = 19,
    ARP_BB_PKT_SRV_REPLY = 20,
    ARP_BB_PIPE_OPEN_REQ = 21,
    ARP_BB_PIPE_OPEN_ANSWER = 22,
    ARP_BB_PIPE_OPEN_RSP = 23,
    ARP_BB_PIPE_CLOSE_REQ = 24,
    ARP_BB_PIPE_CLOSE_RSP = 25,
    ARP_BB_PIPE_ACCEPT_RSP = 26,
    ARP_BB_PIPE_OPEN_LLA = 27,
    ARP_BB_PIPE_CLOSE_LLA = 28,
    ARP_BB_PIPE_CLOSE_LDM = 29,
    ARP_BB_IFM_MAC_CHANGE = 30,
    ARP_BB_GRATIS_SEND = 31,
    ARP_BB_REGISTER_SEND = 32,
    ARP_BB_REGISTER_ACK = 33,
    ARP_BB_MSG_NO_MEMORY = 34,
    ARP_BB_MSG_SEND_FAIL = 35,
    ARP_BB_TEXT = 36,
    ARP_BB_IF_CREATE = 37,
    ARP_BB_VSTM_MSG = 38,
    ARP_BB_VSTM_APPLY = 39,
    ARP_BB_VSTM_BATCH_ACK = 41,
    ARP_BB_VSTM_SEQ_ERR = 42,
    ARP_BB_VSTM_APPLY_ACK_TYPE = 43,
    ARP_BB_VSTM_APPLY_REFUSED = 44,
    ARP_BB_VSTM_APPLY_FAIL = 45,
    ARP_BB_VSTM_NO_PID = 46,
    ARP_BB_VSTM_ADD_SUB = 47,
    ARP_BB_VSTM_SUBSCRIBE = 48,
    ARP_BB_VSTM_SUBSCRIBE_ACK = 49,
    ARP_BB_VSTM_TLV_TYPE = 50,
    ARP_BB_VSTM_TLV_REFUSED = 51,
    ARP_BB_VSTM_SUBSCRIBED = 52,
    ARP_BB_VSTM_BATCH_BEGIN = 53,
    ARP_BB_VSTM_EXT_WRONG = 54,
    ARP_BB_VSTM_BATCH_NO_VNI = 55,
    ARP_BB_EUM_VERIFY_SEND = 56,
};

constexpr uint32_t ARP_BB_TLMT_PID = 0x77FFFF;  // the journal of telemetry, which has no process

/// One record; its data lies behind it.
struct ARP_BBOX_NODE {
    ARP_LINK link;  // of its process, oldest first
    uint32_t number;
    ZEL_SYSTIME time;
    uint16_t eventId;  // ARP_BB_EVENT
    uint16_t length;
    uint8_t *data;  // null: the record was made without
};

/// The journal of one process.
struct ARP_BB_PID_NODE {
    ARP_LINK link;
    uint32_t Pid;
    uint32_t MaxBuffSize;  // the bytes it may take, and those it takes
    uint32_t BuffSize;
    ARP_LIST records;
};

struct ARP_BB_BLOCK {
    uint32_t BlackBoxMode;  // ARP_BB_MODE
    ARP_LIST pids;          // ARP_BB_PID_NODE, in the order of their first record
    uint32_t lastNumber;    // that a record got
};

uint32_t ARP_MNT_BB_Init(ARP_COMP_CB *ctx);
uint32_t ARP_MNT_BB_DeInit(ARP_COMP_CB *ctx);

/// False while nothing is recorded: no text needs to be built.
inline bool ARP_MNT_BB_IsOn(const ARP_COMP_CB *ctx)
{
    return ctx->blackBox->BlackBoxMode != ARP_BB_DISABLE;
}

/// Records an event in the journal of a partner, or in that of the component under its own id. The result serves to
/// withdraw the record; 0 when nothing was recorded. `extra` lands right behind the data.
uint32_t ARP_MNT_BB_AddBBoxNode(uint32_t eventId, uint32_t pid, const void *data, uint32_t length, const void *extra,
                                uint16_t extraLength, ARP_COMP_CB *ctx);

/// The same, in big mode only.
uint32_t ARP_MNT_BB_AddBB_BMode(uint32_t eventId, uint32_t pid, const void *data, uint32_t length, const void *extra,
                                uint16_t extraLength, ARP_COMP_CB *ctx);

/// Records a free text (event 36), cut at 127 characters; nothing is formatted while the black box is off.
[[gnu::format(printf, 3, 4)]] uint32_t ARP_MNT_BB_AddText(uint32_t pid, ARP_COMP_CB *ctx, const char *format, ...);

/// Withdraws a record, when its journal still has it.
void ARP_MNT_BB_DelBBoxNode(uint32_t pid, uint32_t record, ARP_COMP_CB *ctx);

/// Drops the journal of a process.
void ARP_MNT_BB_DeletePidNode(uint32_t pid, ARP_COMP_CB *ctx);

/// Changes the mode and the budget of every journal; ARP_BB_DISABLE drops them all.
void ARP_MNT_BB_SetMode(uint32_t mode, ARP_COMP_CB *ctx);

ARP_BB_PID_NODE *ARP_MNT_BB_LookupPidNode(uint32_t pid, ARP_COMP_CB *ctx);

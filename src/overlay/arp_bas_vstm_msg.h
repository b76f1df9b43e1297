#pragma once

// The format of what this device and the host-route service say to each other, and how it is sent.

#include <initializer_list>
#include <optional>

#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/message.h"

/// What is said between this device and the host-route service. The device hears of other devices' hosts as consumer
/// and tells its own as producer.
enum ARP_VSTM_MSG_TYPE : uint8_t {
    ARP_VSTM_MSG_ADD_PRODUCER = 1,
    ARP_VSTM_MSG_DEL_PRODUCER = 2,
    ARP_VSTM_MSG_BATCH_ADD_PRODUCER_BEGIN = 3,
    ARP_VSTM_MSG_BATCH_ADD_PRODUCER = 4,
    ARP_VSTM_MSG_BATCH_ADD_PRODUCER_END = 5,
    ARP_VSTM_MSG_COLLECT_PRODUCER = 6,
    ARP_VSTM_MSG_SMOOTH_REQUEST = 7,
    ARP_VSTM_MSG_PRODUCER_REAL_UPDATE = 8,  // the producer's four
    ARP_VSTM_MSG_PRODUCER_BATCH_BEGIN = 9,
    ARP_VSTM_MSG_PRODUCER_BATCH_UPDATE = 10,
    ARP_VSTM_MSG_PRODUCER_BATCH_END = 11,
    ARP_VSTM_MSG_APPLY_SERVICE = 12,
    ARP_VSTM_MSG_SUBSCRIBE = 14,
    ARP_VSTM_MSG_UNSUBSCRIBE = 15,
    ARP_VSTM_MSG_REAL_UPDATE = 19,  // these four come to the consumer
    ARP_VSTM_MSG_BATCH_BEGIN = 20,
    ARP_VSTM_MSG_BATCH_UPDATE = 21,
    ARP_VSTM_MSG_BATCH_END = 22,
    ARP_VSTM_MSG_NOTIFY = 24,  // of the consumer: a sequence error, or hosts that did not change
    ARP_VSTM_MSG_VERIFY_REQUEST = 25,
};

/// The items behind the head.
enum ARP_VSTM_TLV_TYPE : uint16_t {
    ARP_VSTM_TLV_BATCH_SEQUENCE = 28,
    ARP_VSTM_TLV_SEQUENCE_ERROR = 29,
    ARP_VSTM_TLV_ADD_PRODUCER = 33,
    ARP_VSTM_TLV_APPLY_SERVICE = 39,
    ARP_VSTM_TLV_APPLY_SERVICE_ACK = 40,
    ARP_VSTM_TLV_SUBSCRIPTION = 45,
    ARP_VSTM_TLV_UNSUBSCRIPTION_ACK = 46,
    ARP_VSTM_TLV_PRODUCER_HOST_UPDATE = 49,  // these two to the service, the next two from it
    ARP_VSTM_TLV_PRODUCER_HOST_DELETE = 50,
    ARP_VSTM_TLV_HOST_UPDATE = 53,
    ARP_VSTM_TLV_HOST_DELETE = 54,
    ARP_VSTM_TLV_OUT_PATH = 59,
    ARP_VSTM_TLV_EXT_HEAD = 60,
    ARP_VSTM_TLV_HOST_NO_CHANGE = 108,
    ARP_VSTM_TLV_REMOTE_PATH = 2002,  // inside a host item
};

/// Which of the service's jobs a message is for: it takes hosts, and tells them to subscribers.
constexpr uint16_t ARP_VSTM_SERVICE_HOSTS = 7, ARP_VSTM_SERVICE_SUBSCRIBER = 9;

constexpr uint32_t ARP_VSTM_RETRY_SECONDS = 5;  // until a request without an answer is repeated

/// The head of every block. Several blocks may stand in one message.
struct ARP_VSTM_MSG_HEAD {
    static constexpr uint16_t SIZE = 20;

    uint16_t length;  // with head and items
    uint8_t flag;     // ARP_MSG_FLAG_ACK
    uint8_t type;     // ARP_VSTM_MSG_TYPE
    uint32_t subscription;
    uint16_t service;   // ARP_VSTM_SERVICE_HOSTS, ARP_VSTM_SERVICE_SUBSCRIBER, or 0
    uint16_t result;    // of an acknowledgement, 0: success
    uint32_t sequence;  // of the data
    uint16_t usExtHeaderNum;
};

inline ARP_VSTM_MSG_HEAD ARP_VSTM_ReadHead(WireReader &block)
{
    return {.length = block.U16(0),
            .flag = block.U8(2),
            .type = block.U8(3),
            .subscription = block.U32(4),
            .service = block.U16(8),
            .result = block.U16(10),
            .sequence = block.U32(12),
            .usExtHeaderNum = block.U16(18)};
}

inline WireWriter &ARP_VSTM_WriteHead(WireWriter &out, const ARP_VSTM_MSG_HEAD &head)
{
    return out.U16(head.length)
        .U8(head.flag)
        .U8(head.type)
        .U32(head.subscription)
        .U16(head.service)
        .U16(head.result)
        .U32(head.sequence)
        .U16(0)
        .U16(head.usExtHeaderNum);
}

/// One host, the same in both directions: how long the item is, with its type and length, and where the fields lie in
/// its value.
constexpr uint16_t ARP_VSTM_HOST_ITEM = 76, ARP_VSTM_HOST_VALUE = 72;
enum ARP_VSTM_HOST_AT : uint8_t {
    ARP_VSTM_HOST_AT_VR = 0,
    ARP_VSTM_HOST_AT_VNI = 4,
    ARP_VSTM_HOST_AT_IP = 8,
    ARP_VSTM_HOST_AT_VTEP = 12,
    ARP_VSTM_HOST_AT_MAC = 16,
    ARP_VSTM_HOST_AT_EXTENSION = 22,  // not 0: an out-path item follows
    ARP_VSTM_HOST_AT_VRF = 24,
    ARP_VSTM_HOST_AT_TYPE = 28,
    ARP_VSTM_HOST_AT_FAMILY = 29,  // of the next hop: 4 or 16
    ARP_VSTM_HOST_AT_DEL_UPDATE = 30,
    ARP_VSTM_HOST_AT_BD = 32,
    ARP_VSTM_HOST_AT_REMOTE_LEARN = 40,
    ARP_VSTM_HOST_AT_PATH_TYPE = 42,
    ARP_VSTM_HOST_AT_PATH = 44,
    ARP_VSTM_HOST_AT_NEXT_HOP = 48,
    ARP_VSTM_HOST_AT_MOVED = 65,
    ARP_VSTM_HOST_AT_ACTIVE_MODE = 66,
    ARP_VSTM_HOST_AT_MAC_REFRESH = 67,
    ARP_VSTM_HOST_AT_PE_VLAN = 68,
    ARP_VSTM_HOST_AT_CE_VLAN = 70,
};

/// Where messages to the service go; 0 while it is not up.
inline uint32_t ARP_VSTM_GetPid(ARP_COMP_CB *ctx)
{
    return ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_VSTM, ctx->LrID, 0, ctx);
}

/// The journal that takes notes on the service: its own, or the component's while it is not up.
inline uint32_t ARP_VSTM_GetJournal(ARP_COMP_CB *ctx)
{
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    return service ? service : ctx->CompCid;
}

/// Notes an event of the exchange, with up to two numbers.
void ARP_VSTM_Note(uint32_t event, std::initializer_list<uint32_t> numbers, ARP_COMP_CB *ctx);

/// Notes why a message of the service is dropped, and fails.
#define ARP_VSTM_Drop(ctx, ...) (ARP_MNT_BB_AddText((ctx)->senderCid, ctx, __VA_ARGS__), ARP_RESULT_FAIL)

/// Notes a text that is worth its place in big mode only.
#define ARP_VSTM_NoteInBigMode(ctx, ...) \
    ((ctx)->blackBox->BlackBoxMode == ARP_BB_BIG ? ARP_MNT_BB_AddText((ctx)->senderCid, ctx, __VA_ARGS__) : 0)

/// A message of the consumer, under flow control. Null when it is refused, which is logged.
ZEL_MSG *ARP_VSTM_NewMsg(uint32_t destination, uint32_t length, ARP_COMP_CB *ctx);

/// Sends a message of the consumer as long as its head tells, and counts it.
uint32_t ARP_VSTM_SendMsg(ARP_OutMessage &message, uint32_t destination, ARP_COMP_CB *ctx);

/// Starts a one-shot timer that repeats something, unless it runs.
void ARP_VSTM_StartTimer(uintptr_t *timer, uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t subject, ARP_COMP_CB *ctx);

/// What a subscription is about: all hosts of a VR, or those of one VNI. The mode is 1 or 2.
struct ARP_VSTM_SUBSCRIPTION {
    uint32_t vrId;
    uint8_t mode;
    uint32_t vni, bdId;
};

constexpr uint16_t ARP_VSTM_SUBSCRIPTION_ITEM = 24, ARP_VSTM_SUBSCRIPTION_MSG = 44;
void ARP_VSTM_WriteSubscription(WireWriter &out, const ARP_VSTM_SUBSCRIPTION &subscription);

/// Tells the service that an update of this type is missing in a VR, or in one of its VNIs.
uint32_t ARP_VSTM_SendSeqNumError(uint32_t vrId, uint32_t vni, uint8_t type, ARP_COMP_CB *ctx);

/// Sends items of one length in as many messages as they need.
///     ARP_VSTM_ItemMessages messages(head, ITEM, MOST, ctx);
///     for (...) if (WireWriter *item = messages.Add()) item->U16(type)...; else return ARP_RESULT_FAIL;
///     return messages.Finish();
class ARP_VSTM_ItemMessages {
public:
    ARP_VSTM_ItemMessages(const ARP_VSTM_MSG_HEAD &head, uint32_t itemLength, uint32_t mostItems, ARP_COMP_CB *ctx)
        : head_(head), itemLength_(itemLength), mostItems_(mostItems), ctx_(ctx)
    {
    }

    /// Where the next item is written; null when the service takes no message now.
    WireWriter *Add();
    uint32_t Finish();

private:
    ARP_VSTM_MSG_HEAD head_;
    const uint32_t itemLength_, mostItems_;
    ARP_COMP_CB *const ctx_;
    std::optional<ARP_OutMessage> message_;
    WireWriter out_{nullptr, 0};
    uint32_t items_ = 0;
};

/*
 * Receives the messages of the interface manager (IFM) and hands each to the handler for its type.
 * Registration comes first and leads to the subscriptions; batches then answer those with the
 * present state, and real-time updates tell later changes. Both kinds are cut into items, which
 * Apply gives to the handler for their attribute, and both end with the work on bridge domains
 * that the items have prepared. A batch also settles the subscriptions it answers, while a
 * real-time update is acknowledged to its sender's component.
 */
#include "interface/arp_sch_msg_ifm.h"

#include <algorithm>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_if_msg_proc.h"
#include "frame/interface_registration.h"
#include "frame/message.h"
#include "ifm.h"
#include "interface/arp_bas_ifm.h"
#include "interface/link_reports.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "overlay/domain_entries.h"
#include "statistics/arp_bas_log.h"

namespace {

// Real-time records start right behind these bytes; a batch has further fields there.
constexpr size_t HEAD = 20;  // bytes
constexpr uint32_t NO_MEMORY = 0xB0002;

enum MessageType : uint8_t {
    COLLECT_SERVICE = 1,
    CHANGE_SERVICE = 3,
    COLLECT_DATA = 4,
    UNSUBSCRIBE = 7,
    BATCH_UPDATE = 8,
    KEEP_ALIVE = 9,
    REAL_UPDATE = 10,
    REGISTER = 13,
};

constexpr uint32_t VLAN_TOLD = 2, VLAN_END_CONFIRMED = 4;      // steps of a VLAN's subscription
constexpr uint8_t VLAN_SUBSCRIBED = 2, VLAN_UNSUBSCRIBED = 4;  // its status

// Requests and answers share a type, so this flag alone tells which of the two a message is.
bool IsAnswer(const ZEL_MSG *message)
{
    return (WireReader(message).U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK) != 0;
}

// A partner that is unknown counts as gone, just like one that isn't available.
bool IsThere(uint32_t manager, ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(manager, ctx);
    return partner && partner->CompStatus == ARP_PARTNER_AVAILABLE;
}

/// The subscription that an item of an update belongs to.
ARP_IFM_KEY KeyOf(const ARP_IFM_UPDATE_ITEM &item)
{
    ARP_IFM_KEY key = {.KeyType = item.keyType, .IfInfoType = item.attribute};
    WireReader info = item.key;
    // An interface is named by the item itself, the other kinds by the key bytes. What isn't set
    // stays 0, so keys of one subscription compare alike. A VLAN key has the VLAN at 0 and `VsId`
    // at 4.
    if (item.keyType == ARP_IFM_KEY_IF) {
        key.IfIndex = item.ifIndex;
    } else if (item.keyType == ARP_IFM_KEY_SPREAD) {
        key.VsId = info.U32(0);
    } else {
        key.VlanId = info.U16(0);
        key.VsId = info.U32(4);
    }
    return key;
}

uint32_t Apply(ARP_IFM_UPDATE_ITEM item, ARP_COMP_CB *ctx)
{
    const ARP_IFM_ATTR_PROC handler = ARP_MSG_PRI_GetIfmSubsInfoFunc(item.attribute);
    // The counter is compared before and after the handler, which reveals a refused allocation
    // even if the handler's result doesn't.
    const uint32_t refused = ctx->memRefused;
    const uint32_t result = handler ? handler(&item, ctx) : 0;
    constexpr uint16_t MADE_UP_FOR[] = {ARP_IFM_ATTR_IP, ARP_IFM_ATTR_VRRP_IP, ARP_IFM_ATTR_VRRP_IP_MASK,
                                        ARP_IFM_ATTR_PV_MEMBER};
    // For these four attributes a loss for want of memory is made up by asking for the information
    // again. Others, and attributes without a handler, are let go.
    if (ctx->memRefused != refused && std::ranges::count(MADE_UP_FOR, item.attribute) != 0) {
        ARP_IFM_AskAgain(KeyOf(item), ctx);
    }
    return result;
}

/// Hands the items of a batch to `use`, up to the first element that passes the end of the message.
template <class Use>
void WalkBatch(WireReader message, Use use)
{
    const uint16_t blocks = message.U16(20);
    const uint8_t itemsEach = message.U8(22);
    ARP_IFM_UPDATE_ITEM item = {.keyType = message.U16(24)};
    const uint16_t keyLength = message.U16(26);
    item.key = message.Part(28, keyLength);
    // With a key of 8 bytes the first block starts at 36: its interface is at 36, the first
    // attribute at 40, its length at 42 and its value at 44. A value of 4 bytes puts the next
    // attribute at 48.
    size_t at = size_t{28} + keyLength;
    // The counts come from the message, so both loops also stop as soon as the reader has passed
    // the end.
    for (uint32_t block = 0; block < blocks && message; block++) {
        item.ifIndex = message.U32(at);
        at += 4;
        for (uint32_t i = 0; i < itemsEach && message; i++) {
            item.attribute = message.U16(at);
            const uint16_t length = message.U16(at + 2);
            item.value = message.Part(at + 4, length);
            at += size_t{4} + length;
            // Tested after the value was taken, so an item that is cut off is never used; the
            // items before it already were.
            if (message) {
                use(item);
            }
        }
    }
}

/// The same for a real-time update, whose records each have a key of their own.
template <class Use>
void WalkRecords(WireReader message, Use use)
{
    // With a key of 4 bytes the first record has its key at 24, the interface at 28, the attribute
    // at 32, the length at 34 and the value at 36. A value of 4 bytes puts the next record at 40.
    // No count is given: the records fill the message.
    for (size_t at = HEAD; at < message.Length() && message;) {
        ARP_IFM_UPDATE_ITEM item = {.keyType = message.U16(at)};
        const uint16_t keyLength = message.U16(at + 2);
        item.key = message.Part(at + 4, keyLength);
        at += size_t{4} + keyLength;
        item.ifIndex = message.U32(at);
        item.attribute = message.U16(at + 4);
        const uint16_t length = message.U16(at + 6);
        item.value = message.Part(at + 8, length);
        at += size_t{8} + length;
        // A record that passes the end is dropped, and the loop ends with it.
        if (message) {
            use(item);
        }
    }
}

/// An update before the answer to our registration stands for that answer, unless it is the last word of a manager that
/// is gone: the next one must be registered with.
void AcceptEarlyUpdate(const ZEL_MSG *message, const char *text, ARP_COMP_CB *ctx)
{
    if (ctx->ifm->RegisterIfm == 1) {
        return;
    }
    const uint32_t manager = DMS_MsgSendCidGet(message);
    // Logged even when the sender is gone; only the subscribing below depends on that.
    ARP_EVENTLOG_AddRcvErrMsg(WireReader(message).U8(ARP_MSG_AT_TYPE), ARP_COMP_TYPE_IFM, manager, text, ctx);
    if (IsThere(manager, ctx)) {
        ARP_IFM_SubscribeEverything(ctx);
    }
}

/// A flush happens and can't be known: in a batch its item has no value, and only answers the subscription.
bool IsKnowledge(const ARP_IFM_UPDATE_ITEM &item)
{
    // Only the two flush attributes can be refused here, and only with an empty value. Other
    // attributes may well have an empty value and are still applied.
    const bool isFlush = item.attribute == ARP_IFM_ATTR_IF_FLUSH || item.attribute == ARP_IFM_ATTR_ADMIN_FLUSH;
    return !isFlush || item.value.Length() != 0;
}

/// Entries follow the members of bridge domains that the update touched.
void FinishBridgeDomains(ARP_COMP_CB *ctx)
{
    // Runs once per message, after all items, so that members touched by several items are handled
    // together. The list of touched members is released last, as the steps before it may need it.
    ARP_TABLE_DelTableBDMemDown(ctx);
    ARP_TABLE_DelTableBDMemFlush(ctx);
    ARP_TABLE_FlushTableBDMemUp(ctx);
    ARP_TABLE_ChgArpTblToProbeDfChg(ctx);
    ARP_NVO3_BDMemDnDelL2LocalBSuppTbl(ctx);
    ARP_IFNET_ReleaseBdMemIfIndex(ctx);
}

uint32_t ProcessBatch(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const WireReader update = ARP_MSG_Read(message);
    // We never send batches, so one marked as an answer is refused before anything is read from
    // it.
    if (IsAnswer(message)) {
        return ARP_RESULT_FAIL;
    }
    AcceptEarlyUpdate(message, "Rcv Batch before RegisterAck from IFM", ctx);
    bool first = true;
    WalkBatch(update, [&](const ARP_IFM_UPDATE_ITEM &item) {
        // A flush without a value skips only Apply; the steps below still settle its subscription.
        if (IsKnowledge(item)) {
            Apply(item, ctx);
        }
        const ARP_IFM_KEY key = KeyOf(item);
        // VLANs track the steps of their subscription for each item. For other keys one diagnostic
        // note per batch is enough, so only the first item writes it.
        if (key.KeyType == ARP_IFM_KEY_VLAN) {
            ARP_SET_VLAN_BIT_MAP_INFO(&key, VLAN_TOLD, ctx);
        } else if (first) {
            ARP_PADS_BuildRunStateNode(ARP_RUN_SUB_IFM_E, ARP_PADS_END,
                                       {key.KeyType, key.IfInfoType, key.VsId, key.IfIndex, key.VlanId}, ctx);
        }
        first = false;
        // The subscription has been answered, so its node is taken away. Several items may share a
        // key, and then this runs again for the same one.
        ARP_IFM_DelNode(ARP_IFM_SUBSCRIBE, key, ctx);
        ARP_MSG_PUB_SetSubsStatus(&key, VLAN_SUBSCRIBED, ctx);
    });
    FinishBridgeDomains(ctx);
    ctx->ifm->Cnt = 0;
    return 0;
}

uint32_t Acknowledge(const WireReader &update, ARP_COMP_CB *ctx)
{
    const uint32_t manager = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_IFM, ctx->LrID, 0, ctx);
    if (manager == 0) {
        return 0;
    }
    // The answer is the whole update sent back with the answer flag set, hence an equally long
    // message. Without a known manager there is nobody to answer, which isn't a failure.
    ARP_OutMessage answer(ZEL_MsgAlloc_F(ctx->CompPid, static_cast<uint32_t>(update.Length())));
    if (!answer) {
        return NO_MEMORY;
    }
    answer.Write().Bytes(update.Data(), update.Length());
    // Set after the copy, which would overwrite it, and by OR, so that the other flags are
    // returned unchanged.
    answer.Get()[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK;
    return answer.Send(manager, ARP_SUBINTF_IFM) == 0 ? 0 : ARP_RESULT_FAIL;
}

uint32_t ProcessRealUpdate(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const WireReader update = ARP_MSG_Read(message);
    // An answer belongs to an update that we sent ourselves. It must not be acknowledged in turn,
    // or the two sides would go on answering each other.
    if (IsAnswer(message)) {
        ARP_IFM_RealNotifyAck(message, ctx);
        return 0;
    }
    AcceptEarlyUpdate(message, "Rcv Real before RegisterAck from IFM", ctx);
    WalkRecords(update, [&](const ARP_IFM_UPDATE_ITEM &item) { Apply(item, ctx); });
    FinishBridgeDomains(ctx);
    // Comes last: the manager hears of the update once it has been applied. A failure to answer
    // doesn't take back what was applied.
    return Acknowledge(update, ctx);
}

uint32_t ProcessUnsubscribed(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    IFM_UNSUBSCRIBED ended;
    // Only the answer to our own request can end a subscription, so a request of this type is
    // refused.
    if (!IsAnswer(message) || IFM_ParseUnsubscribeMsg(message, &ended) != 0) {
        return ARP_RESULT_FAIL;
    }
    // Each attribute is paired with each key: 2 attributes and 3 keys end 6 subscriptions.
    for (uint32_t attribute = 0; attribute < ended.attributeCount; attribute++) {
        for (uint32_t i = 0; i < ended.keyCount; i++) {
            const IFM_ITEM &item = ended.keys[i];
            // A length beyond the buffer gives an empty reader, so nothing behind the item is
            // read.
            WireReader value(item.value, item.length <= sizeof item.value ? item.length : 0);
            ARP_IFM_KEY key = {.KeyType = item.type, .IfInfoType = ended.attributes[attribute].id};
            if (item.type == ARP_IFM_KEY_IF && item.length == 4) {
                key.IfIndex = value.U32(0);
                ARP_IFM_DelNode(ARP_IFM_UNSUBSCRIBE, key, ctx);
            } else if (item.type == ARP_IFM_KEY_VLAN && item.length == 8) {
                key.VlanId = value.U16(0);
                key.VsId = value.U32(4);
                ARP_IFM_DelNode(ARP_IFM_UNSUBSCRIBE, key, ctx);
                ARP_MSG_PUB_SetSubsStatus(&key, VLAN_UNSUBSCRIBED, ctx);
                ARP_SET_VLAN_BIT_MAP_INFO(&key, VLAN_END_CONFIRMED, ctx);
            } else {
                // Leaves only the loop over keys. With a bad second key, the first one is still
                // handled for every attribute, and those behind the bad one for none.
                break;
            }
        }
    }
    return 0;
}

uint32_t ProcessKeepAlive(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    return IsAnswer(message) ? ARP_RESULT_FAIL : ARP_IFM_KeepAlive(ctx);
}

uint32_t ProcessRegistered(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    // The manager may register with us as well; only an answer concerns our own registration.
    if (!IsAnswer(message)) {
        return ARP_IFM_Register(message, ctx);
    }
    const uint32_t manager = DMS_MsgSendCidGet(message);
    ARP_MNT_BB_AddBBoxNode(ARP_BB_REGISTER_ACK, manager, nullptr, 0, nullptr, 0, ctx);
    ARP_PADS_BuildRunStateNode(ARP_RUN_IFM_REGISTER_E, ARP_PADS_START, {manager}, ctx);
    // A second answer changes nothing, unless registering again was asked for. It has been noted
    // for diagnostics by then.
    if (ctx->ifm->RegisterIfm == 1 && ctx->ifm->registerAgain == 0) {
        return 0;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP revecie register ack, hCommId = %u!", manager);
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP revecie register ack, hCommId = %u!", manager);
    // Subscriptions are sent only to a manager that is available. Otherwise the answer leaves just
    // a note, and no failure is returned.
    if (IsThere(manager, ctx)) {
        ARP_IFM_SubscribeEverything(ctx);
        return 0;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP revecie register ack, but ifm comp status is unavail, hCommId = %u!",
                       manager);
    return 0;
}

using Handler = uint32_t (*)(const ZEL_MSG *message, ARP_COMP_CB *ctx);

// Looked up by message type, so the order of the rows carries no meaning as long as a type appears
// once.
constexpr ARP_MSG_PROC<Handler> g_astArpIfmMsg[] = {
    {BATCH_UPDATE, ProcessBatch},
    {REAL_UPDATE, ProcessRealUpdate},
    {UNSUBSCRIBE, ProcessUnsubscribed},
    {REGISTER, ProcessRegistered},
    {KEEP_ALIVE, ProcessKeepAlive},
    {COLLECT_SERVICE, ARP_SH_DISPATCH_IfmMsg_ProcCollectSrv},
    {COLLECT_DATA, ARP_SH_DISPATCH_IfmMsg_ProcCollectData},
    {CHANGE_SERVICE, ARP_SH_DISPATCH_IfmMsg_ProcChgSrv},
};

}  // namespace

void ARP_SH_DISPATCH_IfmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (!message) {
        return;
    }
    WireReader head = ARP_MSG_Read(message, HEAD);
    // The type is looked at only once the head could be read and the sender is a known partner;
    // other messages are dropped without an answer.
    if (head.Length() == 0 || !ARP_MSG_IsFromPartner(message, ctx)) {
        return;
    }
    // A type that isn't in the table is ignored. The handler's result goes no further, so failures
    // have to be noted where they happen.
    if (const Handler handler = ARP_FindProc(g_astArpIfmMsg, head.U8(ARP_MSG_AT_TYPE))) {
        handler(message, ctx);
    }
}

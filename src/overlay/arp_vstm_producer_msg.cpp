/*
 * Builds the messages for the host-route service, sends them and records how each went. Steps of
 * the exchange go through SendStep, an acknowledgement is a changed copy of the request, and
 * ARP_P_Vstm_FlushSendTree drains the queued hosts of a cache into update messages. Steps and
 * updates get their memory from Allocate, which also keeps the flow-control state in
 * ctx->vstmProducer. Nothing is repeated here: the flush tells its caller whether all was sent,
 * time ran out or messages are held back, and the step senders leave repeating to the caller's
 * timer.
 */
#include "overlay/arp_vstm_producer_msg.h"

#include <initializer_list>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_common.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_log.h"
#include "table/arp_bas_table.h"

namespace {

// A modified host takes two items, so a message counts as full while there is still room for two.
// The whole length of 32768 also fits the uint16_t in which lengths are passed on.
constexpr uint32_t UPDATE_LENGTH = 32'768, UPDATE_FULL = UPDATE_LENGTH - 2 * ARP_VSTM_HOST_ITEM;

// ---- messages of the exchange

/// What is noted of a message that was sent, or wasn't; the former of some only in big mode.
struct Texts {
    ARP_VSTM_P_COUNT counter;
    bool isVerbose;
    const char *sent, *failed;
};

constexpr Texts TEXTS[] = {
    {ARP_VSTM_P_SND_COLLECT_ACK, false, "collect produce ack success", "collect produce ack failed"},
    {ARP_VSTM_P_SND_ADD_BEGIN, false, "add produce begin msg success", "add produce begin msg fail"},
    {ARP_VSTM_P_SND_ADD, false, "add produce Msg success", "add produce Msg fail"},
    {ARP_VSTM_P_SND_ADD_END, false, "add produce end msg success", "add produce end msg fail"},
    {ARP_VSTM_P_SND_SMOOTH_ACK, false, "smooth request ack success", "smooth request ack fail"},
    {ARP_VSTM_P_SND_VERIFY_ACK, true, "verify request ack success", "verify request ack fail"},
    {ARP_VSTM_P_SND_NOTIFY_ACK, false, "notify ack success", "notify ack fail"},
    {ARP_VSTM_P_SND_BATCH_BEGIN, true, "batch update begin Msg success", "batch update begin Msg fail"},
    {ARP_VSTM_P_SND_BATCH_END, false, "batch update end msg success", "batch update end msg fail"},
};

/// Counts and notes how a message went, with its numbers.
uint32_t Note(ARP_VSTM_P_COUNT counter, uint32_t result, const char *numbers, ARP_COMP_CB *ctx)
{
    const bool isSent = result == ARP_RESULT_OK;
    // Adds 1 or 0, so the counters tell successes only.
    ctx->vstmProducer->messages[counter] += isSent;
    for (const Texts &texts : TEXTS) {
        if (texts.counter == counter && (!isSent || !texts.isVerbose || ctx->blackBox->BlackBoxMode == ARP_BB_BIG)) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VSTM_PRODUCER], ARP send %s%s",
                               isSent ? texts.sent : texts.failed, numbers);
        }
    }
    return result;
}

uint32_t Send(ARP_OutMessage &message, uint32_t destination, uint32_t length, ARP_COMP_CB *ctx)
{
    const uint32_t result = message.Send(destination, ARP_SUBINTF_VSTM, length);
    if (result == 0) {
        ARP_PADS_CountMsg(ARP_MSG_TO_VSTM, ctx);
    }
    return result;
}

/// A message for the service, or null while the platform holds it back: its release is awaited then.
ZEL_MSG *Allocate(uint32_t service, uint32_t length, ARP_COMP_CB *ctx)
{
    ZEL_MSG *message = ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, service, length);
    if (message) {
        return message;
    }
    ARP_VSTM_PRODUCER_BLOCK &producer = *ctx->vstmProducer;
    // Only the first refusal of a hold-up sets the start time. After three in a row the time is
    // still that of the first, while flowCount has gone up by 3.
    if (!producer.flowState) {
        producer.flowState = 1;
        ZEL_SystimeGet(&producer.lastFlowStartTime);
    }
    producer.flowCount++;
    ARP_LOG_MsgFlowCtrl(service, ARP_FLOWCTRL_VSTM, ctx);
    return nullptr;
}

// Members that are left out are zero, so a step given by its type alone has service 0 and sequence
// 0.
struct Step {
    ARP_VSTM_MSG_TYPE type;
    uint16_t service;
    uint32_t sequence;
};

/// Sends a head and at most one item of numbers.
uint32_t SendStep(const Step &step, uint16_t itemType, std::initializer_list<uint32_t> item, ARP_COMP_CB *ctx)
{
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    const auto itemLength = static_cast<uint16_t>(item.size() * sizeof(uint32_t));
    // The item's type and length take 4 bytes. Three numbers are 12 bytes and so add 16 to the
    // head; without numbers the head goes alone, with no empty item after it.
    const auto length = static_cast<uint16_t>(ARP_VSTM_MSG_HEAD::SIZE + (itemLength ? 4 + itemLength : 0));
    // An unknown service ends like a refused allocation, as a failed step, but without touching
    // the flow-control state.
    ARP_OutMessage message(service ? Allocate(service, length, ctx) : nullptr);
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    WireWriter out = message.Write();
    ARP_VSTM_WriteHead(out, {.length = length, .type = step.type, .service = step.service, .sequence = step.sequence});
    if (itemLength) {
        out.U16(itemType).U16(itemLength);
    }
    for (const uint32_t number : item) {
        out.U32(number);
    }
    return Send(message, service, length, ctx);
}

// ---- hosts

struct Path {
    enum Type : uint8_t { NONE = 0, OUT_INTERFACE = 1, REMOTE_VTEP = 2 } type;
    uint32_t value;
};

Path ARP_P_VSTM_FillPathDataInfo(const ARP_BUFF_TBL &host, ARP_COMP_CB *ctx)
{
    // Stands first because it overrules WorkIfIndex: on a router, a static entry on a VBDIF
    // interface gets no path even when a working interface is set.
    if (host.ArpType == ARP_TBL_TYPE_STATIC && ARP_Common_IsRouter(ctx)) {
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(host.IfIndex, ctx);
        if (ifnet && ifnet->IfPhyType == ARP_IF_VBDIF) {
            return {Path::NONE, 0};
        }
    }
    if (host.WorkIfIndex != 0) {
        return {Path::OUT_INTERFACE, host.WorkIfIndex};
    }
    // Without a working interface the host lies behind the remote tunnel end. An entry of type
    // ARP_TBL_TYPE_IF gets no path type, though the value is still filled from TunnellDstIp.
    return {host.ArpType == ARP_TBL_TYPE_IF ? Path::NONE : Path::REMOTE_VTEP, host.TunnellDstIp};
}

void ARP_P_VSTM_BuildUserHostMsgBody(WireWriter &out, ARP_VSTM_TLV_TYPE type, const ARP_BUFF_TBL &host,
                                     ARP_COMP_CB *ctx)
{
    constexpr uint8_t IPV6 = 16;
    const bool isBehindIpv6 = host.TunnelType == ARP_TUNNEL_VXLAN6;
    // This asks for the operation and not for the item type, so both items of a modified host
    // carry the flag.
    const bool isMoved = host.moveFlag == 1 && host.operation != ARP_BUFF_DELETE;
    const Path path = ARP_P_VSTM_FillPathDataInfo(host, ctx);
    // The length is written ahead of the value, so the fields below must add up to
    // ARP_VSTM_HOST_VALUE in both branches. With 6 bytes for the MAC address they come to 48
    // before the IPv6 address, 64 after it and 72 at the end.
    out.U16(type).U16(ARP_VSTM_HOST_VALUE);
    out.U32(host.VrIndex).U32(host.TunnelEncapId).U32(host.IpAddr).U32(host.TunnellDstIp).Mac(host.MacAddr).U16(0);
    out.U32(host.VrfIndex).U8(0).U8(isBehindIpv6 ? IPV6 : 0).U16(0).U32(host.BridgeID);
    out.Zeros(5).U8(1).U8(path.type).U8(2).U32(path.value);
    if (isBehindIpv6) {
        out.Bytes(host.TunnellDstIpv6, IPV6);
    } else {
        // Zeros hold the place of the address, so that the fields after it keep their offsets.
        out.Zeros(IPV6);
    }
    out.U8(0).U8(isMoved).U16(0).U16(host.PeVid).U16(host.CeVid);
}

/// Tells who debugs or reads the black box what the service is told.
void Explain(const ARP_BUFF_TBL &host, ARP_COMP_CB *ctx)
{
    const bool isDebugged = ARP_Debug_IsDgbOpenExt(host.IfIndex, host.BridgeID, ARP_DEBUG_EVENT, host.VrIndex, ctx);
    // The text is put together only when one of its two readers wants it, since this runs for each
    // host that is told.
    if (isDebugged || ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        const ARP_Text<256> text(
            "[ARP_VSTM_PRODUCER] Update arp User IP=0x%08x, BD=%u, VrId=%u, VrfIndex=%u, TblLayer =%u, OpType=%u, "
            "Mflag=%u, CeVid=%u, PeVid=%u\r\n",
            host.IpAddr, host.BridgeID, host.VrIndex, host.VrfIndex, host.hostKind, host.operation, host.moveFlag,
            host.CeVid, host.PeVid);
        if (isDebugged) {
            ARP_Debug_Event(host.IfIndex, host.BridgeID, host.VrIndex, text.text, ctx);
        }
        if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", text.text);
        }
    }
    // Stands outside the check above, so a modification goes to the black box in any mode.
    if (host.operation == ARP_BUFF_MODIFY) {
        ARP_Debug_EventText(host.IfIndex, host.BridgeID, host.VrIndex, ctx,
                            "[ARP_VSTM_PRODUCER] Notify VSTM delete and update arp UserIP=0x%08x, BD=%u, VrIndex=%u, "
                            "VrfIndex=%u, TblLayer =%u",
                            host.IpAddr, host.BridgeID, host.VrIndex, host.VrfIndex, host.hostKind);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "[ARP_VSTM_PRODUCER] Notify VSTM delete and update arp User IP=0x%08x, BD=%u, VrIndex=%u, "
                           "VrfIndex=%u, TblLayer =%u",
                           host.IpAddr, host.BridgeID, host.VrIndex, host.VrfIndex, host.hostKind);
    }
}

void ARP_P_VSTM_BuildWukUserHostMsgTlv(WireWriter &out, const ARP_BUFF_TBL &host, ARP_COMP_CB *ctx)
{
    // A modified host becomes two items, a delete and then an update of the same record; other
    // operations take one. A receiver that goes through the items in order ends up with the host
    // present, while the reverse order would leave it deleted.
    if (host.operation == ARP_BUFF_DELETE || host.operation == ARP_BUFF_MODIFY) {
        ARP_P_VSTM_BuildUserHostMsgBody(out, ARP_VSTM_TLV_PRODUCER_HOST_DELETE, host, ctx);
    }
    if (host.operation != ARP_BUFF_DELETE) {
        ARP_P_VSTM_BuildUserHostMsgBody(out, ARP_VSTM_TLV_PRODUCER_HOST_UPDATE, host, ctx);
    }
    Explain(host, ctx);
}

/// The two kinds of update message.
struct Update {
    ARP_VSTM_MSG_TYPE type;
    // A pointer to the member lets one send function advance either counter.
    uint32_t ARP_VSTM_PRODUCER_BLOCK::*sequence;
    ARP_VSTM_P_COUNT sent, failed;
};

// Indexed by the batchFlag of ARP_P_Vstm_FlushSendTree, 0 for real and 1 for batch updates, so the
// order of the rows is fixed.
constexpr Update UPDATES[] = {
    {ARP_VSTM_MSG_PRODUCER_REAL_UPDATE, &ARP_VSTM_PRODUCER_BLOCK::realSeqNum, ARP_VSTM_P_SND_REAL_UPDATE,
     ARP_VSTM_P_REAL_UPDATE_FAIL},
    {ARP_VSTM_MSG_PRODUCER_BATCH_UPDATE, &ARP_VSTM_PRODUCER_BLOCK::batchSeqNum, ARP_VSTM_P_SND_BATCH_UPDATE,
     ARP_VSTM_P_BATCH_UPDATE_FAIL},
};

/// A message that was refused leaves its number to the next one, which brings its hosts.
bool ARP_P_VSTM_SendEntryToVstm(ARP_OutMessage &message, uint16_t length, const Update &update, ARP_MSG_CACHE *cache,
                                ARP_COMP_CB *ctx)
{
    uint32_t &next = ctx->vstmProducer->*update.sequence;
    const uint32_t sequence = next;
    WireWriter out = message.Write();
    // The head is written after the hosts, because its length is known only then.
    ARP_VSTM_WriteHead(
        out, {.length = length, .type = update.type, .service = ARP_VSTM_SERVICE_HOSTS, .sequence = sequence});
    const bool isSent = Send(message, cache->DstPid, length, ctx) == 0;
    // Sent as number 5, the message moves the counter to 6. Refused, it leaves 5 for the next one,
    // and the service sees no gap.
    next += isSent;
    ctx->vstmProducer->messages[isSent ? update.sent : update.failed]++;
    ARP_CACHE_SetMsgInfo(cache, isSent ? ARP_CACHE_CNT_SENT : ARP_CACHE_CNT_SEND_FAIL);
    if (!isSent || ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VSTM_PRODUCER], Send update Msg to VSTM %s, sendSeqNum:%u",
                           isSent ? "success" : "fail", sequence);
    }
    return isSent;
}

}  // namespace

uint32_t ARP_P_Vstm_SendAckMsg(WireReader request, ARP_VSTM_P_COUNT counter, ARP_COMP_CB *ctx)
{
    constexpr size_t AT_RESULT = 10;
    const auto length = static_cast<uint32_t>(request.Length());
    // Comes from the plain allocation and not from Allocate, so a failure here doesn't count as a
    // hold-up.
    ARP_OutMessage answer(ZEL_MsgAlloc_F(ctx->CompPid, length));
    if (!answer) {
        return Note(counter, ARP_RESULT_FAIL, "", ctx);
    }
    const uint8_t flag = request.U8(ARP_MSG_AT_FLAG) | ARP_MSG_FLAG_ACK;
    // The request goes back whole, with its type and numbers unchanged. Only the acknowledge flag
    // is added, and the two bytes of the result are set to 0 for success.
    answer.Write().Bytes(request.Data(), length).At(ARP_MSG_AT_FLAG).U8(flag).At(AT_RESULT).U16(0);
    return Note(counter, Send(answer, ctx->senderCid, length, ctx), "", ctx);
}

void ARP_P_Vstm_SendBatchAddProBeginMsg(ARP_COMP_CB *ctx)
{
    // The result ends up in the note; the state machine arms its retry timer without knowing it.
    Note(ARP_VSTM_P_SND_ADD_BEGIN, SendStep({ARP_VSTM_MSG_BATCH_ADD_PRODUCER_BEGIN}, 0, {}, ctx), "", ctx);
}

void ARP_P_Vstm_SendBatchAddProMsg(ARP_COMP_CB *ctx)
{
    const Step step = {ARP_VSTM_MSG_BATCH_ADD_PRODUCER, ARP_VSTM_SERVICE_HOSTS};
    Note(ARP_VSTM_P_SND_ADD, SendStep(step, ARP_VSTM_TLV_ADD_PRODUCER, {2, 0, 0}, ctx), "", ctx);
}

void ARP_P_Vstm_SendBatchAddProEndMsg(ARP_COMP_CB *ctx)
{
    Note(ARP_VSTM_P_SND_ADD_END, SendStep({ARP_VSTM_MSG_BATCH_ADD_PRODUCER_END}, 0, {}, ctx), "", ctx);
}

void ARP_P_Vstm_SendBatchUpdateBeginMsg(uint32_t verifyFlag, ARP_COMP_CB *ctx)
{
    // The message is the same for both kinds of batch: the flag shows only in the recorded text.
    const uint32_t result = SendStep({ARP_VSTM_MSG_PRODUCER_BATCH_BEGIN, ARP_VSTM_SERVICE_HOSTS}, 0, {}, ctx);
    Note(ARP_VSTM_P_SND_BATCH_BEGIN, result, ARP_Text<32>(" (verify flag = %u)", verifyFlag).text, ctx);
}

void ARP_P_Vstm_SendBatchUpdateEndMsg(uint32_t verifyFlag, ARP_COMP_CB *ctx)
{
    // The counter holds the number that the next update would get, so the last one sent is one
    // less. For a batch without updates that is 1 - 1 = 0.
    const uint32_t last = ctx->vstmProducer->batchSeqNum - 1;
    const Step step = {ARP_VSTM_MSG_PRODUCER_BATCH_END, ARP_VSTM_SERVICE_HOSTS, last};
    const ARP_Text<64> numbers(", sequence number = %u (verify flag = %u)", last, verifyFlag);
    Note(ARP_VSTM_P_SND_BATCH_END, SendStep(step, ARP_VSTM_TLV_BATCH_SEQUENCE, {last}, ctx), numbers.text, ctx);
}

ARP_VSTM_P_FLUSH ARP_P_Vstm_FlushSendTree(ARP_MSG_CACHE *cache, uint32_t batchFlag, ARP_COMP_CB *ctx)
{
    const ARP_JOB_CLOCK clock;
    while (cache->table.count != 0) {
        // Asked between messages, so one that is begun is still filled and sent. Hosts are left in
        // this case, and the caller has to arrange for another run.
        if (clock.IsOver()) {
            return ARP_VSTM_P_OUT_OF_TIME;
        }
        // The full size is allocated before it is known how much the hosts take; the length given
        // when sending is what was really written.
        ARP_OutMessage message(Allocate(cache->DstPid, UPDATE_LENGTH, ctx));
        if (!message) {
            return ARP_VSTM_P_HELD_BACK;
        }
        // Leaves room for the head, which ARP_P_VSTM_SendEntryToVstm fills in.
        WireWriter hosts = message.Write().At(ARP_VSTM_MSG_HEAD::SIZE);
        uint32_t told = 0;
        for (const ARP_TBL_CACHE_NODE &node : ARP_LIST_Each<&ARP_TBL_CACHE_NODE::sendLink>(cache->sendList)) {
            // Asked before a host is written and not after, so that a delete and an update still
            // fit. The remaining hosts go into the next message of the outer loop.
            if (hosts.Length() > UPDATE_FULL) {
                break;
            }
            ARP_P_VSTM_BuildWukUserHostMsgTlv(hosts, node.record, ctx);
            told++;
        }
        const auto length = static_cast<uint16_t>(hosts.Length());
        if (!ARP_P_VSTM_SendEntryToVstm(message, length, UPDATES[batchFlag], cache, ctx)) {
            return ARP_VSTM_P_HELD_BACK;  // with its hosts still here
        }
        // Hosts leave the cache only once their message is sent. They were taken from the front of
        // the list, so removing the first node as many times as were told takes off just those.
        // This relies on the front of sendList not changing in between.
        for (; told > 0; told--) {
            auto *node = ARP_LIST_First<&ARP_TBL_CACHE_NODE::sendLink>(cache->sendList);
            // Has to come before the node is freed, or the cache would still point to it.
            ARP_TBL_CACHE_RemoveFromCacheNode(node, cache, ctx);
            ARP_Free(node);
        }
    }
    return ARP_VSTM_P_ALL_SENT;
}

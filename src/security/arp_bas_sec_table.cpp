#include "security/arp_bas_sec_table.h"

#include <cstring>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/own_packets.h"
#include "protocol/probing.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_log.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"

namespace {

constexpr uint32_t WAIT_ACK_MAX = 512;
constexpr uint32_t ANSWER_SECONDS = 3;

/// Who wants which address, compared as bytes.
struct ARP_SEC_WAIT_ACK_KEY {
    uint32_t ipAddr, vrfIndex, vrId;
    uint32_t ifIndex, workIfIndex, vlanId;
    uint16_t peVid, ceVid, nickName;
    ARP_MAC newMac;
};
static_assert(std::has_unique_object_representations_v<ARP_SEC_WAIT_ACK_KEY>);

struct ARP_SEC_WAIT_ACK_NODE {
    ARP_LINK link;
    ARP_SEC_WAIT_ACK_KEY key;
    uint32_t deadline;
    bool wasAskedAgain;
};

using WAIT_ACKS = ARP_LIST_Each<&ARP_SEC_WAIT_ACK_NODE::link>;

struct ReplyKey {
    uint32_t ifIndex, ipAddr;
};

uint32_t ARP_SEC_ReplyPkt_KeyCmp(const ARP_SEC_REPLY_PKT_NODE &reply, const ReplyKey &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(reply.ifIndex, key.ifIndex),
                         ARP_RBT_CompareValue(reply.ipAddr, key.ipAddr));
}

using REPLIES = ARP_RBT<&ARP_SEC_REPLY_PKT_NODE::node, ARP_SEC_ReplyPkt_KeyCmp>;

void LogRefusal(const ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx)
{
    ARP_EVENTLOG_EntryCheck(ifnet->IfIndex, entry->key.IpAddr, newData->MacAddr, newData->PeVid, newData->CeVid,
                            ifnet->VrIndex, ctx);
}

/// The holder itself answers a probe from another place, or somebody else does after the holder left one unanswered.
bool AnswersProbe(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData)
{
    return entry->AskTimes > (entry->MacAddr == newData->MacAddr ? 0 : 1);
}

uint32_t ARP_SEC_ProcSendAck(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *newData, uint32_t isPlainReply,
                             ARP_COMP_CB *ctx)
{
    if (!ARP_TABLE_IsNeedUpdateWithoutSupp(entry, newData, ctx)) {
        ARP_SEC_DelWaitAckNodeByKey(ifnet, entry, ctx);
        return 1;
    }
    if (isPlainReply && AnswersProbe(entry, newData)) {
        return 1;
    }
    if (entry->SendAckUnlockTime > ARP_TIMER_PUB_GetCurSecond()) {
        LogRefusal(entry, ifnet, newData, ctx);
        return 0;
    }
    const bool onlyAnswersCount = ARP_STRICT_IsOn(ifnet, ctx) && ARP_SEC_CanAskHolder(entry);
    if (isPlainReply && !onlyAnswersCount) {
        return 1;
    }
    ARP_SEC_Confirm(entry, ifnet, newData, ctx);
    return 0;
}

/// Notes that a new holder is to be probed in a moment. False when too many are, or without memory.
bool ARP_SEC_AddWaitAckNode(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx)
{
    ARP_LIST &waitAcks = ctx->secTable->waitAcks;
    const ARP_SEC_WAIT_ACK_KEY key{.ipAddr = entry->key.IpAddr,
                                   .vrfIndex = entry->key.VrfIndex,
                                   .vrId = entry->key.VrIndex,
                                   .ifIndex = newData->IfIndex,
                                   .workIfIndex = newData->WorkIfIndex,
                                   .vlanId = newData->BridgeID,
                                   .peVid = newData->PeVid,
                                   .ceVid = newData->CeVid,
                                   .nickName = newData->EgressNickName,
                                   .newMac = newData->MacAddr};
    for (const ARP_SEC_WAIT_ACK_NODE &node : WAIT_ACKS(waitAcks)) {
        if (std::memcmp(&node.key, &key, sizeof key) == 0) {
            return true;
        }
    }
    const ARP_MEM_HARMLESS harmless(ctx);  // the holder is probed instead
    auto *node = waitAcks.count < WAIT_ACK_MAX ? ARP_New<ARP_SEC_WAIT_ACK_NODE>(ARP_MEM_MAIN, ctx) : nullptr;
    if (!node) {
        return false;
    }
    node->key = key;
    node->deadline = ARP_TIMER_PUB_GetCurSecond() + ANSWER_SECONDS;
    ARP_LIST_Add(waitAcks, node->link);
    return true;
}

void ARP_SEC_SendAckPkt(const ARP_SEC_WAIT_ACK_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(key.ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    ARP_TBL_ENTRY newHolder{.key = {key.ipAddr, key.vrId, key.vrfIndex},
                            .IfIndex = key.ifIndex,
                            .WorkIfIndex = key.workIfIndex,
                            .BridgeID = key.vlanId,
                            .PeVid = key.peVid,
                            .CeVid = key.ceVid,
                            .EgressNickName = key.nickName,
                            .MacAddr = key.newMac};
    ARP_PROTOCOL_PUB_SendAck(&newHolder, ifnet, ctx);
}

/// The new holder is probed once more; a change that nobody confirmed is reported.
void ARP_SEC_WaitAck_Timeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    for (ARP_SEC_WAIT_ACK_NODE &node : WAIT_ACKS(ctx->secTable->waitAcks)) {
        if (node.deadline > now) {
            return;
        }
        if (!node.wasAskedAgain) {
            ARP_SEC_SendAckPkt(node.key, ctx);
            node.wasAskedAgain = true;
            node.deadline = now + ANSWER_SECONDS;
            continue;
        }
        const ARP_SEC_WAIT_ACK_KEY &key = node.key;
        ARP_EVENTLOG_EntryCheck(key.ifIndex, key.ipAddr, key.newMac, key.peVid, key.ceVid, key.vrId, ctx);
        ARP_LIST_Free<&ARP_SEC_WAIT_ACK_NODE::link>(ctx->secTable->waitAcks, node);
    }
}

}  // namespace

// ---- entries that hold on

uint32_t ARP_SEC_TL_PUB_Init(ARP_COMP_CB *ctx)
{
    return ARP_TIMER_PUB_CreateTimer(1, ARP_SEC_WaitAck_Timeout, 0, 0, ARP_TIMER_PERIODIC, &ctx->secTable->waitAckTimer,
                                     ctx);
}

uint32_t ARP_SEC_TL_PUB_DeInit(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ctx->secTable->waitAckTimer, ctx);
    ARP_SEC_ForgetWaitAcks(ctx);
    return ARP_RESULT_OK;
}

void ARP_SEC_ForgetWaitAcks(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_SEC_WAIT_ACK_NODE::link>(ctx->secTable->waitAcks);
}

bool ARP_SEC_CanAskHolder(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !entry->UnAgeing && entry->DelFlag != 1;
}

void ARP_SEC_AskHolder(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->AskTimes == 0 || !entry->timer.Running()) {
        entry->TimeoutType = ARP_TBL_TIMEOUT_CLAIMED;
        entry->AskTimes = 0;
        ARP_PROTOCOL_TimeOutNow(entry, ctx);
    }
}

void ARP_SEC_Confirm(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx)
{
    const bool isAskedLater = ARP_SEC_AddWaitAckNode(entry, newData, ctx);  // false when there are many claims
    if ((!isAskedLater || ifnet->replyStrict || ARP_STRICT_IsOn(ifnet, ctx)) && ARP_SEC_CanAskHolder(entry)) {
        ARP_SEC_AskHolder(entry, ctx);
    } else {
        ARP_PROTOCOL_PUB_SendAck(entry, ifnet, ctx);
    }
}

uint32_t ARP_SEC_CheckArpFixCfg(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *newData,
                                uint32_t isPlainReply, ARP_COMP_CB *ctx)
{
    const uint8_t mode = ARP_IFNET_GetArpFixType(ifnet, ctx);
    if (ARP_ENTRY_IsIncomplete(entry) || mode == ARP_FIX_OFF) {
        return 1;
    }
    if (mode == ARP_FIX_SEND_ACK) {
        return ARP_SEC_ProcSendAck(entry, ifnet, newData, isPlainReply, ctx);
    }
    const bool isAllowed = mode == ARP_FIX_ALL   ? !ARP_TABLE_IsNeedUpdateWithoutSupp(entry, newData, ctx)
                           : mode == ARP_FIX_MAC ? entry->MacAddr == newData->MacAddr
                                                 : false;
    if (!isAllowed) {
        LogRefusal(entry, ifnet, newData, ctx);
    }
    return isAllowed;
}

void ARP_SEC_DelWaitAckNodeByKey(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_LIST &waitAcks = ctx->secTable->waitAcks;
    if (waitAcks.count == 0 || ARP_ENTRY_IsIncomplete(entry) || entry->key.ArpType == ARP_TBL_TYPE_BACKUP ||
        ARP_IFNET_GetArpFixType(ifnet, ctx) != ARP_FIX_SEND_ACK) {
        return;
    }
    for (ARP_SEC_WAIT_ACK_NODE &node : WAIT_ACKS(waitAcks)) {
        if (node.key.ipAddr == entry->key.IpAddr && node.key.vrId == entry->key.VrIndex &&
            node.key.vrfIndex == entry->key.VrfIndex) {
            ARP_LIST_Free<&ARP_SEC_WAIT_ACK_NODE::link>(waitAcks, node);
        }
    }
}

// ---- replies that are kept back

uint32_t ARP_SEC_ReplyPkt_Init(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_SEC_ReplyPkt_DeInit(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<REPLIES>(ctx->secTable->replies);
    return ARP_RESULT_OK;
}

ARP_SEC_REPLY_PKT_NODE *ARP_SEC_ReplyPkt_Search(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    return REPLIES::Find(ctx->secTable->replies, {ifIndex, ipAddr});
}

ARP_SEC_REPLY_PKT_NODE *ARP_SEC_ReplyPkt_GetFirstMatchNode(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return REPLIES::AtOrAfter(ctx->secTable->replies, {ifIndex, 0});
}

ARP_SEC_REPLY_PKT_NODE *ARP_SEC_ReplyPkt_Create(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData,
                                                ARP_COMP_CB *ctx)
{
    auto *reply = ARP_New<ARP_SEC_REPLY_PKT_NODE>(ARP_MEM_TABLE, ctx);
    if (!reply) {
        return nullptr;
    }
    reply->ifIndex = entry->IfIndex;
    reply->ipAddr = entry->key.IpAddr;
    reply->data = *newData;
    if (!REPLIES::Add(ctx->secTable->replies, *reply, {reply->ifIndex, reply->ipAddr})) {
        ARP_Free(reply);
    }
    return reply;
}

void ARP_SEC_ReplyPkt_Delete(ARP_SEC_REPLY_PKT_NODE *reply, ARP_COMP_CB *ctx)
{
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Delete the cached reply packet.(ifIndex=%x, ipAddr=0x%08x)",
                           reply->ifIndex, reply->ipAddr);
    }
    REPLIES::Remove(ctx->secTable->replies, *reply);
    ARP_Free(reply);
}

void ARP_SEC_ReplyPkt_SearchAndDelete(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_SEC_REPLY_PKT_NODE *reply = ARP_SEC_ReplyPkt_Search(ifIndex, ipAddr, ctx)) {
        ARP_SEC_ReplyPkt_Delete(reply, ctx);
    }
}

void ARP_SEC_ReplyPkt_DeleteByUpdatingArpTbl(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->replyStrict) {
        ARP_SEC_ReplyPkt_SearchAndDelete(entry->IfIndex, entry->key.IpAddr, ctx);
    }
}

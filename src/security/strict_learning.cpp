#include "security/strict_learning.h"

#include <algorithm>
#include <iterator>

#include "diagnostics/drop_codes.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_dgntl.h"
#include "security/arp_bas_sec_suppresser.h"
#include "security/arp_bas_sec_table.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_update.h"
#include "table/arp_bas_vr.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"

// ---- counters

void ARP_SEC_PROTOCOL_PUB_CntArpStat(uint32_t vrId, uint32_t kind, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr || kind == 0 || kind > std::size(vr->arpStat)) {
        return;
    }
    vr->arpStat[kind - 1]++;
    if (kind == ARP_SEC_STAT_RCV) {
        ctx->dispatch->RcvTotalPkt++;
    } else if (ARP_LEARN_RATE *rate = kind == ARP_SEC_STAT_LEARNT ? ctx->dispatch->learnRate : nullptr) {
        rate->perSecond[rate->uiCurSec]++;
    }
}

void ARP_SEC_PROTOCOL_PUB_ResetArpStat(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        std::fill(std::begin(vr->arpStat), std::end(vr->arpStat), 0);
    }
}

// ---- strict learning

bool ARP_STRICT_IsOn(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    constexpr uint8_t OFF = 1, AS_THE_VR = 3;
    return ifnet->ArpStrictLearn == AS_THE_VR ? ARP_VR_IsStrictLearningEnable(ifnet->VrIndex, ctx) == 1
                                              : ifnet->ArpStrictLearn != OFF;
}

void ARP_STRICT_ExpectAnswer(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ANSWER_SECONDS = 5;  // also where incomplete entries live shorter
    if (!ARP_STRICT_IsOn(ifnet, ctx)) {
        return;
    }
    const ARP_TBL_KEY key{.IpAddr = ipAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (!entry && (entry = ARP_TABLE_AddFakeTable(&key, ifnet, ctx))) {
        ARP_MISS_Amer_TakeBack(ifnet, ipAddr, ctx);  // no traffic missed it
    }
    const uint32_t end = ARP_TIMER_PUB_GetCurSecond() + ANSWER_SECONDS;
    if (entry && ARP_ENTRY_IsIncomplete(entry) && entry->ExpireTime < end) {
        ARP_TABLE_UpdateTableTimer(entry, ANSWER_SECONDS, end, ctx);
    }
}

uint32_t ARP_SEC_PROTOCOL_CheckStrictLearn(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ARP_STRICT_IsOn(ifnet, ctx)) {
        return ARP_STRICT_LEARN;
    }
    const bool isRefused =
        packet->usOpCode == ARP_OP_REQUEST || (ARP_PKT_IsGratuitous(packet) && ARP_Common_IsSarnel(ctx));
    return isRefused ? ARP_STRICT_REFUSE : ARP_STRICT_ANSWERS_ONLY;
}

uint32_t ARP_SEC_PROTOCOL_CheckReplyStrictLearn(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry,
                                                const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx)
{
    constexpr uint32_t CACHED = 0x4000C;
    if (!ifnet->replyStrict || ARP_ENTRY_IsIncomplete(entry) || !ARP_SEC_CanAskHolder(entry)) {
        return 0;
    }
    const bool isReply = packet->usOpCode == ARP_OP_REPLY;
    if (!isReply && !ARP_STRICT_IsOn(ifnet, ctx)) {
        return 0;
    }
    // Of requests, strict learning lets only announcements come this far. They may be as false as replies.
    const bool isClaim = ARP_TABLE_IsNeedUpdateWithoutSupp(entry, newData, ctx);
    const uint32_t ifIndex = ifnet->IfIndex, ipAddr = entry->key.IpAddr;
    if (entry->AskTimes == 0) {
        if (!isClaim && (!isReply || ARP_DGNTL_IsAsked(ifIndex, ipAddr, ctx))) {
            return 0;  // with a reply another component learns that it answers
        }
        if (isClaim && ctx->protocol->CurSuppVerdict != ARP_SUPP_SUPPRESS) {
            ARP_SEC_AskHolder(entry, ctx);
        }
        return ARP_DROP_STRICT_LEARN;  // nobody asked
    }
    if (!isClaim) {
        ARP_SEC_ReplyPkt_SearchAndDelete(ifIndex, ipAddr, ctx);
        return 0;
    }
    if (ARP_SEC_ReplyPkt_Search(ifIndex, ipAddr, ctx)) {
        return ARP_DROP_STRICT_LEARN;
    }
    if (!ARP_SEC_ReplyPkt_Create(entry, newData, ctx)) {
        return 0;
    }
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Cached a reply packet.(ifIndex=%x, ipAddr=0x%08x)", ifIndex, ipAddr);
    }
    return CACHED;
}

void ARP_SEC_PROTOCOL_SndRqstForStrictLearn(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_TBL_ENTRY *entry,
                                            const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx)
{
    constexpr uint32_t REQUEST_PAUSE = 60;  // seconds
    if ((ARP_ENTRY_IsIncomplete(entry) && !(ARP_Common_IsSarnel(ctx) && ARP_PKT_IsGratuitous(packet))) ||
        !ARP_TABLE_IsNeedUpdate(entry, newData, ARP_TBL_TYPE_DYNAMIC, ctx) ||
        ctx->protocol->CurSuppVerdict == ARP_SUPP_SUPPRESS) {
        return;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    const bool holdsOn = ARP_IFNET_GetArpFixType(ifnet, ctx) == ARP_FIX_SEND_ACK;
    if (holdsOn && entry->SendAckUnlockTime > now) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ifNet=%u , Enable fix arp send-ack, curTime=%u, sendAckUnlockTime=%u",
                           ifnet->IfIndex, now, entry->SendAckUnlockTime);
        return;
    }
    if ((holdsOn || ifnet->replyStrict) && ARP_SEC_CanAskHolder(entry)) {
        entry->SendAckUnlockTime = now + REQUEST_PAUSE;
        ARP_SEC_AskHolder(entry, ctx);
        return;
    }
    ARP_LINK_INFO link{.uiIfIndex = ifnet->IfIndex,
                       .uiVlanOrBdId = newData->BridgeID,
                       .uiVrId = ifnet->VrIndex,
                       .uiFlowId = ARP_NO_FLOW};
    ARP_PROTOCOL_PUB_SendRequestPkt(entry->key.IpAddr, &link, ctx);
}

bool ARP_SEC_PUB_CheckIfnetEthTag(const ARP_IFNET *ifnet, uint16_t peVlan, ARP_COMP_CB *ctx)
{
    constexpr uint16_t ANY = 1;
    const ARP_IF_ETH_TAG *tag = ARP_Common_IsAllQuor(ctx->spec->productType) ? ifnet->ethTag : nullptr;
    if (!tag || tag->EthPVid == ANY || tag->EthPVid == peVlan) {
        return true;
    }
    ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                        "ARP isn't need to learning, due to non-consistent EthTag, IfIndex=%u, EthTag=%u, peVid=%u",
                        ifnet->IfIndex, tag->EthPVid, peVlan);
    return false;
}

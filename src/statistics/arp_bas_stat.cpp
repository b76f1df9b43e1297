/*
 * Counts ARP packets for the board, for interfaces, for VLANs and for forwarding nodes, and keeps
 * short histories of erroneous packets and of suppressions. ARP_STAT_Get_VlanInfo finds the VLAN
 * that a packet belongs to, and the functions for received and sent packets then count in each set
 * that exists. The block ctx->stat holds the board's counters, the lists and the forwarding node
 * of the current packet.
 */
#include "statistics/arp_bas_stat.h"

#include "diagnostics/drop_codes.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "forwarding/arp_bas_dataagt.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "overlay/arp_bas_bd.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/arp_stat_anyway_proxy.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/arp_stat_trace.h"
#include "statistics/arp_stat_trace_swift.h"
#include "statistics/entry_history.h"
#include "statistics/kept_records.h"

namespace {

constexpr uint32_t ERR_PKT_MAX = 10;
constexpr uint32_t SUPP_MAX = 2048;

using FeNodes = ARP_LIST_Each<&ARP_STAT_FENODE::link>;

/// Remembers a suppression, unless one was remembered in this or the last second.
void ARP_STAT_SUPP_Stat(ARP_LIST &history, ARP_STAT_SUPP_REC suppression, ARP_COMP_CB *ctx)
{
    // Packet and miss suppressions share suppSecond, so one of either kind holds back both. After
    // one at tick 100, another at 101 is skipped and one at 102 is kept.
    if (!ARP_MNT_BB_IsOn(ctx) || ctx->timer->TimerCnt - ctx->stat->suppSecond <= 1) {
        return;
    }
    ctx->stat->suppSecond = ctx->timer->TimerCnt;
    ZEL_SystimeGet(&suppression.time);
    ARP_STAT_Keep<&ARP_STAT_SUPP_REC::link>(history, SUPP_MAX, suppression, ctx);
}

/// The counter sets of the interface and the VLAN that a packet belongs to; either may be missing.
struct Sets {
    ARP_PKT_STAT *ifnet, *vlan;

    // A missing interface or VLAN, or one that yields no counters, leaves a null pointer that
    // Count passes over.
    Sets(ARP_IFNET *ifnetRecord, ARP_VLAN_NODE *vlanRecord, ARP_COMP_CB *ctx)
        : ifnet(ifnetRecord ? ARP_IFNET_GetPktStat(ifnetRecord, ctx) : nullptr),
          vlan(vlanRecord ? ARP_VLAN_GetPktStat(vlanRecord, ctx) : nullptr)
    {
    }

    void Count(uint32_t index) const
    {
        if (ifnet) {
            ifnet->counter[index]++;
        }
        if (vlan) {
            vlan->counter[index]++;
        }
    }
};

}  // namespace

// Overwrites the list heads without freeing their nodes, so after use it may be called only once
// the lists are empty, as at the end of ARP_STAT_DeInit.
uint32_t ARP_STAT_Init(ARP_COMP_CB *ctx)
{
    *ctx->stat = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_STAT_DeInit(ARP_COMP_CB *ctx)
{
    ARP_STAT_BLOCK &stat = *ctx->stat;
    ARP_LIST_FreeAll<&ARP_STAT_ERR_PKT::link>(stat.errPkts);
    ARP_LIST_FreeAll<&ARP_STAT_SUPP_REC::link>(stat.pktSupps);
    ARP_LIST_FreeAll<&ARP_STAT_SUPP_REC::link>(stat.missSupps);
    ARP_LIST_FreeAll<&ARP_STAT_FENODE::link>(stat.feNodes);
    ARP_STAT_Trace_DeInit(ctx);
    ARP_STAT_DROP_DeInit(ctx);
    ARP_STAT_Swift_DeInit(ctx);
    ARP_IP_CONFLICT_TrackListFree(ctx);
    ARP_STAT_HistoryListFree(ctx);
    ARP_LOG_FlowCtrlListFree(ctx);
    ARP_STAT_AnywayProxyStat_DeInit(ctx);
    ARP_STAT_EntryPushStatDeInit(ctx);
    // Clearing the block last also removes current.feNode, which may still point to one of the
    // nodes freed above.
    return ARP_STAT_Init(ctx);
}

void ARP_STAT_CountIf(uint32_t index, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ctx->stat->pkt.counter[index]++;
    Sets(ifnet, nullptr, ctx).Count(index);
}

void ARP_STAT_Pkt_Reset(ARP_COMP_CB *ctx)
{
    ctx->stat->pkt = {};
}

// A nonzero ifIndex selects that one interface and vrId is then ignored; 0 means all interfaces of
// vrId. The counter sets are freed, not zeroed.
void ARP_STAT_Pkt_ResetByIf(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (ifIndex != 0) {
        if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
            ARP_Free(ifnet->pktStat);
        }
        return;
    }
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (ifnet.VrIndex == vrId) {
            ARP_Free(ifnet.pktStat);
        }
    }
}

void ARP_STAT_Pkt_ResetByVlan(uint16_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key{vlanId, vrId};
    if (ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx)) {
        ARP_Free(vlan->pktStat);
    }
}

// OK doesn't promise a VLAN: a link for which none is looked up gives OK with null. For a VLANIF,
// or an interface with pvs, uiVlanOrBdId is the VLAN, say 10, unless the link is of the BD kind,
// when usPeVid is taken. A VBDIF uses usPeVid, and only if the port check accepts it. Only a
// failed lookup gives ARP_DROP_NO_VLAN.
uint32_t ARP_STAT_Get_VlanInfo(const ARP_IFNET *ifnet, ARP_VLAN_NODE **vlan, const ARP_LINK_INFO *link,
                               ARP_COMP_CB *ctx)
{
    *vlan = nullptr;
    uint32_t vlanId = link->usPeVid;
    if (ifnet->IfPhyType == ARP_IF_VLANIF || ifnet->pvs.count != 0) {
        vlanId = link->ucBridgeType == ARP_LINK_KIND_BD ? link->usPeVid : link->uiVlanOrBdId;
    } else if (ifnet->IfPhyType != ARP_IF_VBDIF || !ARP_Check_IsPortVlan(link->uiWorkIfIndex, link->usPeVid, ctx)) {
        return ARP_RESULT_OK;
    }
    const ARP_VLAN_KEY key{static_cast<uint16_t>(vlanId), ifnet->VrIndex};
    *vlan = ARP_VLAN_GetVlan(&key, ctx);
    return *vlan ? ARP_RESULT_OK : uint32_t{ARP_DROP_NO_VLAN};
}

void ARP_STAT_AddIfRcvArpPkt(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    const Sets sets(ifnet, vlan, ctx);
    if (packet->usOpCode == ARP_OP_REQUEST || packet->usOpCode == ARP_OP_REPLY) {
        const uint32_t index = packet->usOpCode == ARP_OP_REQUEST ? ARP_PKT_STAT_RCVREQ : ARP_PKT_STAT_RCVREPLY;
        ctx->stat->pkt.counter[index]++;
        sets.Count(index);
    }
    // Counted on top of the request or reply, and not for the board: a gratuitous request raises
    // two counters of its interface but one of the board. Adding the counters up would count it
    // twice.
    if (ARP_PKT_IsGratuitous(packet)) {
        sets.Count(ARP_PKT_STAT_RCVGRATIS);
    }

    auto &current = ctx->stat->current;
    // Cleared first, so that a management packet, or a lack of memory, doesn't leave the node of
    // the previous packet. The caller must have set feNodeId before.
    current.feNode = nullptr;
    if (!ARP_IFNET_IsManagement(ifnet)) {
        current.feNode = ARP_STAT_PUB_SearchOrCreateStatByFenode(current.feNodeId, ctx);
        if (current.feNode) {
            current.feNode->rcvTotal++;
        }
    }
}

void ARP_STAT_SUCC_SendPkt(uint32_t vrId, ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet,
                           ARP_COMP_CB *ctx)
{
    const Sets sets(ifnet, vlan, ctx);
    const bool isRequest = packet->usOpCode == ARP_OP_REQUEST;
    // Whatever isn't a request counts as a reply here, unlike on receipt, where other operations
    // are left out.
    const uint32_t index = isRequest ? ARP_PKT_STAT_SNDREQ : ARP_PKT_STAT_SNDREPLY;
    ARP_SEC_PROTOCOL_PUB_CntArpStat(vrId, ARP_SEC_STAT_SND, ctx);
    ctx->stat->pkt.counter[index]++;
    sets.Count(index);
    ARP_SEC_PROTOCOL_PUB_CntArpStat(vrId, isRequest ? ARP_SEC_STAT_SND_REQUEST : ARP_SEC_STAT_SND_REPLY, ctx);
    if (ARP_PKT_IsGratuitous(packet)) {
        sets.Count(ARP_PKT_STAT_SNDGRATIS);
        ARP_SEC_PROTOCOL_PUB_CntArpStat(vrId, ARP_SEC_STAT_SND_GRATUITOUS, ctx);
    }
}

void ARP_STAT_ErrPkt_Stat(const ARP_PKT_HDR *packet, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (packet) {
        ARP_STAT_ERR_PKT record{.ifIndex = ifIndex};
        ZEL_SystimeGet(&record.time);
        // The record gets a converted copy, so it doesn't depend on the caller's packet
        // afterwards.
        ARP_PROTOCOL_PRI_TransPktHTON(packet, record.packet);
        ARP_STAT_Keep<&ARP_STAT_ERR_PKT::link>(ctx->stat->errPkts, ERR_PKT_MAX, record, ctx);
    }
}

void ARP_STAT_PKT_SUPP_Stat(const ARP_PKT_HDR *packet, uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (packet) {
        ARP_STAT_SUPP_Stat(ctx->stat->pktSupps,
                           {.ifIndex = ifIndex, .srcIp = packet->uiSrcIp, .dstIp = packet->uiDstIp, .vrId = vrId}, ctx);
    }
}

void ARP_STAT_MISS_SUPP_Stat(const ARP_MISS_MSG_INFO *miss, uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (miss) {
        ARP_STAT_SUPP_Stat(ctx->stat->missSupps,
                           {.ifIndex = ifIndex, .srcIp = miss->uiSrcIp, .dstIp = miss->uiDstIp, .vrId = vrId}, ctx);
    }
}

void ARP_STAT_SUPP_Reset(ARP_LIST *history, ARP_COMP_CB *)
{
    // Leaves suppSecond alone, so a suppression right after the reset may still be skipped.
    ARP_LIST_FreeAll<&ARP_STAT_SUPP_REC::link>(*history);
}

// Null when a new node gets no memory, so callers must check the result.
ARP_STAT_FENODE *ARP_STAT_PUB_SearchOrCreateStatByFenode(uint32_t feNodeId, ARP_COMP_CB *ctx)
{
    for (ARP_STAT_FENODE &feNode : FeNodes(ctx->stat->feNodes)) {
        if (feNode.feNodeId == feNodeId) {
            return &feNode;
        }
    }
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *feNode = ARP_New<ARP_STAT_FENODE>(ARP_MEM_DEPLOY, ctx);
    if (feNode) {
        feNode->feNodeId = feNodeId;
        ARP_LIST_Add(ctx->stat->feNodes, feNode->link);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Create FeNode = 0x%x\r\n", feNodeId);
    }
    return feNode;
}

void ARP_STAT_PUB_DeleteStatByFenode(uint32_t feNodeId, ARP_COMP_CB *ctx)
{
    for (ARP_STAT_FENODE &feNode : FeNodes(ctx->stat->feNodes)) {
        if (feNode.feNodeId == feNodeId) {
            // The current packet may still refer to this node; without this, later counting would
            // write to freed memory.
            if (ctx->stat->current.feNode == &feNode) {
                ctx->stat->current.feNode = nullptr;
            }
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Delete FeNode = 0x%x\r\n", feNodeId);
            ARP_LIST_Free<&ARP_STAT_FENODE::link>(ctx->stat->feNodes, feNode);
        }
    }
}

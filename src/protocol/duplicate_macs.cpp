#include "protocol/duplicate_macs.h"

#include <iterator>

#include "backup/arp_bas_svr_ha_dup_mac.h"
#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_timer.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "management/arp_bas_cfg.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/address_claims.h"

namespace {

uint32_t ARP_PROCOTOL_FUNC_DUPMacCmp(const ARP_DUP_MAC_NODE &node, const ARP_DUP_MAC_RECORD &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(node.record.vlanOrBdId, key.vlanOrBdId), ARP_RBT_CompareValue(node.record.vrId, key.vrId),
        ARP_RBT_CompareValue(node.record.bridgeKind, key.bridgeKind), ARP_RBT_CompareValue(node.record.mac, key.mac));
}

using DupMacTree = ARP_RBT<&ARP_DUP_MAC_NODE::node, ARP_PROCOTOL_FUNC_DUPMacCmp>;
using DupMacs = ARP_LIST_Each<&ARP_DUP_MAC_NODE::link>;

/// The new record, or null at the limit and without memory.
ARP_DUP_MAC_NODE *Create(const ARP_DUP_MAC_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DUP_MAC_BLOCK &block = *ctx->dupMac;
    if (block.nodes.count >= ctx->spec->dupMacBackupLimit) {
        return nullptr;
    }
    auto *node = ARP_New<ARP_DUP_MAC_NODE>(ARP_MEM_MAIN, ctx);
    if (node) {
        DupMacTree::Add(block.byKey, *node, record);
        ARP_LIST_Add(block.nodes, node->link);
    }
    return node;
}

void Renew(ARP_DUP_MAC_NODE *node, const ARP_DUP_MAC_RECORD &record, uint32_t remainingSeconds)
{
    node->record = record;
    node->startSecond = ARP_TIMER_PUB_GetCurSecond();
    node->remainingSeconds = remainingSeconds;
}

void Free(ARP_DUP_MAC_NODE *node, ARP_COMP_CB *ctx)
{
    DupMacTree::Remove(ctx->dupMac->byKey, *node);
    ARP_LIST_Free<&ARP_DUP_MAC_NODE::link>(ctx->dupMac->nodes, *node);
}

void ARP_PROTOCOL_FUNC_DeleteDupMac(ARP_DUP_MAC_NODE *node, ARP_COMP_CB *ctx)
{
    ARP_CACHE_DispatchDupMac(node, ARP_BUFF_DELETE, ctx);
    ARP_HA_RealBackupDupMac(node, ARP_HA_DUP_MAC_GONE, ctx);
    Free(node, ctx);
}

uint8_t BridgeKind(const ARP_LINK_INFO *link)
{
    return link->ucBridgeType == ARP_LINK_KIND_BD ? 2 : link->ucBridgeType == 0 ? 1 : 0;
}

// ---- the query

constexpr uint32_t PAGE = 512;  // records

std::array<uint8_t, 96> ARP_PROTOCOL_FUNC_SetDupMacInfo(const ARP_DUP_MAC_NODE &node)
{
    const ARP_DUP_MAC_RECORD &record = node.record;
    ARP_QRY_Record<96> answer;
    answer.At(50)
        .U32(record.vrId)
        .U32(record.ipAddr)
        .Mac(record.mac)
        .U32(record.vlanOrBdId)
        .U32(record.bridgeKind)
        .U32(node.remainingSeconds);
    answer.At(80).U32(record.workIfIndex).U32(record.encapId).U32(record.tunnelSrcIp).U32(record.tunnelDstIp);
    return answer.bytes;
}

/// What a query asks for; 0 stands for any but in the VR.
struct Wanted {
    uint32_t vrId, vlanOrBdId, bridgeKind;
    ARP_MAC mac;

    bool Has(const ARP_DUP_MAC_RECORD &record) const
    {
        return record.vrId == vrId && (vlanOrBdId == 0 || record.vlanOrBdId == vlanOrBdId) &&
               (bridgeKind == 0 || record.bridgeKind == bridgeKind) && (mac.IsZero() || record.mac == mac);
    }
};

}  // namespace

uint32_t ARP_DupMac_Init(ARP_COMP_CB *ctx)
{
    constexpr uint32_t LIMIT = 1000;  // unless the product settles for less
    *ctx->dupMac = {};
    ctx->spec->dupMacBackupLimit = LIMIT;
    return ARP_RESULT_OK;
}

uint32_t ARP_DupMac_DeInit(ARP_COMP_CB *ctx)
{
    for (ARP_DUP_MAC_NODE &node : DupMacs(ctx->dupMac->nodes)) {
        Free(&node, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_PROTOCOL_FUNC_DealDupMac(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const ARP_DUP_MAC_RECORD record{.vrId = link->uiVrId,
                                    .workIfIndex = link->uiWorkIfIndex,
                                    .ipAddr = packet->uiSrcIp,
                                    .mac = link->aucSrcMac,
                                    .bridgeKind = BridgeKind(link),
                                    .vlanOrBdId = link->uiVlanOrBdId,
                                    .encapId = link->uiTulEncapId,
                                    .tunnelSrcIp = link->uiTnlSrcIp,
                                    .tunnelDstIp = link->uiTnlDstIp};
    ARP_DUP_MAC_NODE *node = ARP_PROTOCOL_FUNC_GetMacDupRecord(&record, ctx);
    const bool isNew = !node;
    if (isNew) {
        node = Create(record, ctx);
        if (!node) {
            return;
        }
    } else if (node->remainingSeconds == ARP_DUP_MAC_SECONDS && node->startSecond == ARP_TIMER_PUB_GetCurSecond()) {
        return;  // the standby board heard of it in this second: a flood of packets makes no messages
    }
    Renew(node, record, ARP_DUP_MAC_SECONDS);
    if (isNew) {
        ARP_CACHE_DispatchDupMac(node, ARP_BUFF_ADD, ctx);
    }
    ARP_HA_RealBackupDupMac(node, ARP_HA_DUP_MAC_KEPT, ctx);
}

ARP_DUP_MAC_NODE *ARP_DUP_GetNextTblByKey(const ARP_DUP_MAC_RECORD &record, ARP_COMP_CB *ctx)
{
    return DupMacTree::After(ctx->dupMac->byKey, record);
}

ARP_DUP_MAC_NODE *ARP_PROTOCOL_FUNC_GetMacDupRecord(const ARP_DUP_MAC_RECORD *record, ARP_COMP_CB *ctx)
{
    return DupMacTree::Find(ctx->dupMac->byKey, *record);
}

void ARP_PROTOCOL_FUNC_KeepDupMac(const ARP_DUP_MAC_RECORD &record, uint32_t remainingSeconds, ARP_COMP_CB *ctx)
{
    ARP_DUP_MAC_NODE *node = ARP_PROTOCOL_FUNC_GetMacDupRecord(&record, ctx);
    if (!node) {
        node = Create(record, ctx);
    }
    if (node) {
        Renew(node, record, remainingSeconds);
    }
}

void ARP_PROTOCOL_FUNC_ForgetDupMac(const ARP_DUP_MAC_RECORD &record, ARP_COMP_CB *ctx)
{
    if (ARP_DUP_MAC_NODE *node = ARP_PROTOCOL_FUNC_GetMacDupRecord(&record, ctx)) {
        Free(node, ctx);
    }
}

void ARP_PROTOCOL_FUNC_DelVrDupItem(uint32_t vrId, ARP_COMP_CB *ctx)
{
    for (ARP_DUP_MAC_NODE &node : DupMacs(ctx->dupMac->nodes)) {
        if (node.record.vrId == vrId) {
            ARP_PROTOCOL_FUNC_DeleteDupMac(&node, ctx);
        }
    }
}

void ARP_PROTOCOL_FUNC_ExprireDupMac(ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    for (ARP_DUP_MAC_NODE &node : DupMacs(ctx->dupMac->nodes)) {
        if (node.remainingSeconds <= 1) {
            ARP_PROTOCOL_FUNC_DeleteDupMac(&node, ctx);
        } else {
            node.remainingSeconds--;
            node.startSecond = now;
        }
    }
}

void ARP_PROTOCOL_FUNC_RenewDupMacTime(ARP_COMP_CB *ctx)
{
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    for (ARP_DUP_MAC_NODE &node : DupMacs(ctx->dupMac->nodes)) {
        const uint32_t elapsed = now - node.startSecond;
        if (node.startSecond > now) {
            node.remainingSeconds = ARP_DUP_MAC_SECONDS;
        } else if (elapsed >= node.remainingSeconds) {
            Free(&node, ctx);
            continue;
        } else {
            node.remainingSeconds -= elapsed;
        }
        node.startSecond = now;
    }
}

uint32_t ARP_PROTOCOL_FUNC_GetDupMacInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    Wanted wanted{};
    const ARP_QRY_CONDITION conditions[] = {
        {1, &wanted.vrId, sizeof wanted.vrId},
        {3, &wanted.mac, sizeof wanted.mac},
        {4, &wanted.vlanOrBdId, sizeof wanted.vlanOrBdId},
        {5, &wanted.bridgeKind, sizeof wanted.bridgeKind},
    };
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);

    ARP_QRY_Page<ARP_QRY_POSITION> page(query, ARP_QUERY_DUPLICATE_MACS, ARP_QRY_GetPosition(query).RoomUpTo(PAGE));
    const ARP_QRY_POSITION &from = page.from;
    uint32_t number = 0;
    for (const ARP_DUP_MAC_NODE &node : DupMacs(ctx->dupMac->nodes)) {
        if (wanted.Has(node.record) && !from.IsPast(++number) &&
            !page.Show(ARP_PROTOCOL_FUNC_SetDupMacInfo(node), {number - 1, 1, from.kept}, {number, 0, from.kept})) {
            break;
        }
    }
    return ARP_RESULT_OK;
}

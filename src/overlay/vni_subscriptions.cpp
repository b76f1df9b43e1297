#include "overlay/vni_subscriptions.h"

#include <algorithm>

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t FIRST_SECONDS = 5, RETRY_SECONDS = 30;

uint32_t ARP_VSTM_RB_SubNode_KeyCmp(const ARP_VSTM_SUB_NODE &node, const ARP_VNI_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.uiVrId, key.vrId), ARP_RBT_CompareValue(node.uiVniId, key.vni));
}

using SubTree = ARP_RBT<&ARP_VSTM_SUB_NODE::node, ARP_VSTM_RB_SubNode_KeyCmp>;
using SubNodes = ARP_RBT_Each<&ARP_VSTM_SUB_NODE::node>;

void ARP_VSTM_AddSndNode(const ARP_VNI_KEY &key, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (ARP_VSTM_GetPid(ctx) == 0) {
        ARP_VSTM_Note(ARP_BB_VSTM_NO_PID, {}, ctx);
        return;
    }
    ARP_VSTM_SUB_NODE *node = SubTree::FindOrAdd(ctx->vstm->subNodes, key, [&] {
        auto *created = ARP_New<ARP_VSTM_SUB_NODE>(ARP_MEM_MAIN, ctx);
        if (created) {
            created->uiVrId = key.vrId;
            created->uiVniId = key.vni;
        }
        return created;
    });
    if (!node) {
        return;
    }
    node->ucOperType = static_cast<uint8_t>(operation);
    node->SendFlag = 0;
    ARP_VSTM_Note(ARP_BB_VSTM_ADD_SUB, {}, ctx);
}

/// Sends every subscription, or every end of one, that is due.
void ARP_VSTM_FlushSendSubTree(uint32_t operation, ARP_COMP_CB *ctx)
{
    constexpr uint32_t MOST_ITEMS = 300;
    const DUX_RBT_TREE &nodes = ctx->vstm->subNodes;
    const uint32_t sequence = ++ctx->vstm->subscription;
    const uint8_t type = operation == ARP_EVPN_SUBSCRIBE ? ARP_VSTM_MSG_SUBSCRIBE : ARP_VSTM_MSG_UNSUBSCRIBE;
    ARP_VSTM_ItemMessages messages({.type = type, .subscription = sequence, .service = ARP_VSTM_SERVICE_SUBSCRIBER},
                                   ARP_VSTM_SUBSCRIPTION_ITEM, std::min(nodes.count, MOST_ITEMS), ctx);
    for (ARP_VSTM_SUB_NODE &node : SubNodes(nodes)) {
        if (node.SendFlag == 1 || node.ucOperType != operation) {
            continue;
        }
        WireWriter *item = messages.Add();
        if (!item) {
            return;
        }
        const ARP_VNI_KEY key = {node.uiVrId, node.uiVniId};
        const ARP_BD_NODE *bd = ARP_BD_GetBdByVniKey(&key, ctx);
        ARP_VSTM_WriteSubscription(*item, {key.vrId, 1, key.vni, bd ? bd->BdId : 0});
        ARP_VSTM_Note(ARP_BB_VSTM_SUBSCRIBE, {key.vni, key.vrId}, ctx);
        node.SendFlag = 1;
        node.subscription = sequence;
    }
    messages.Finish();
}

void ARP_VSTM_SubVniFlush(ARP_COMP_CB *ctx)
{
    if (ctx->vstm->subNodes.count != 0) {
        ARP_VSTM_FlushSendSubTree(ARP_EVPN_SUBSCRIBE, ctx);
        ARP_VSTM_FlushSendSubTree(ARP_EVPN_UNSUBSCRIBE, ctx);
    }
}

void ARP_VSTM_ProcSubVniTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->vstm->subTimer = 0;
    if (ARP_VSTM_GetPid(ctx) == 0 || ctx->vstm->subNodes.count == 0) {
        return;
    }
    ARP_VSTM_StartTimer(&ctx->vstm->subTimer, RETRY_SECONDS, ARP_VSTM_ProcSubVniTimeout, 0, ctx);
    for (ARP_VSTM_SUB_NODE &node : SubNodes(ctx->vstm->subNodes)) {
        node.SendFlag = 0;
    }
    ARP_VSTM_SubVniFlush(ctx);
}

void Delete(ARP_VSTM_SUB_NODE *node, ARP_COMP_CB *ctx)
{
    SubTree::Remove(ctx->vstm->subNodes, *node);
    ARP_Free(node);
}

void ARP_VSTM_RefreshVniRegisState(const ARP_VNI_KEY &key, uint8_t type, ARP_COMP_CB *ctx)
{
    if (ARP_BD_NODE *bd = ARP_BD_GetBdByVniKey(&key, ctx)) {
        bd->ucVniRegisState = type == ARP_VSTM_MSG_SUBSCRIBE;
        bd->ucVniSeqErrAckState = 0;
        ARP_VSTM_Note(ARP_BB_VSTM_SUBSCRIBED, {}, ctx);
    } else {
        ARP_MNT_BB_AddText(ARP_VSTM_GetJournal(ctx), ctx, "ARP receive Vstm Sub Ack but BD not find,Vni(%d),Vr(%d)",
                           key.vni, key.vrId);
    }
}

// ---- missing updates of a VNI

/// An update of this type is missing: the bridge domain's timer repeats the report.
void Report(const ARP_VNI_KEY &key, uint8_t type, uintptr_t ARP_BD_NODE::*timer, ARP_TIMER_PROC again, ARP_COMP_CB *ctx)
{
    if (ARP_VSTM_SendSeqNumError(key.vrId, key.vni, type, ctx) != ARP_RESULT_OK) {
        return;
    }
    ARP_VSTM_Note(ARP_BB_VSTM_SEQ_ERR, {}, ctx);
    ARP_BD_NODE *bd = ARP_BD_GetBdByVniKey(&key, ctx);
    if (!bd) {
        return;
    }
    bd->ucVniSeqErrAckState = 1;
    ARP_VSTM_StartTimer(&(bd->*timer), FIRST_SECONDS, again, reinterpret_cast<uintptr_t>(bd), ctx);
}

void ARP_VSTM_ProcRealSeqNumErrTimeout(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *bd = reinterpret_cast<ARP_BD_NODE *>(subject);
    bd->realSeqErrTimer = 0;
    const ARP_VNI_KEY key = {bd->VrId, bd->VniId};
    ARP_VSTM_NotifyVstmRealSeqNumError(&key, ctx);
}

void ARP_VSTM_ProcBatchSeqNumErrTimeout(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *bd = reinterpret_cast<ARP_BD_NODE *>(subject);
    bd->batchSeqErrTimer = 0;
    const ARP_VNI_KEY key = {bd->VrId, bd->VniId};
    ARP_VSTM_NotifyVstmBatchSeqNumError(&key, ctx);
}

}  // namespace

void ARP_VSTM_SubscribeByVni(uint32_t operation, uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx)
{
    if (!ARP_Common_IsForEVPN(ctx) && ctx->vstm->vstmRegisState == ARP_VSTM_APPLY_SUCCEED_STATE) {
        ARP_VSTM_AddSndNode({vrId, vni}, operation, ctx);
        ARP_VSTM_StartTimer(&ctx->vstm->subTimer, FIRST_SECONDS, ARP_VSTM_ProcSubVniTimeout, 0, ctx);
    }
}

uint32_t ARP_VSTM_SubscribeAllVni(ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (const ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr.bds)) {
            if (bd.VniId != 0) {
                ARP_VSTM_AddSndNode({bd.VrId, bd.VniId}, ARP_EVPN_SUBSCRIBE, ctx);
            }
        }
    }
    ARP_VSTM_SubVniFlush(ctx);
    ARP_VSTM_StartTimer(&ctx->vstm->subTimer, FIRST_SECONDS, ARP_VSTM_ProcSubVniTimeout, 0, ctx);
    return ARP_RESULT_OK;
}

void ARP_VSTM_ForgetVni(uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx)
{
    if (ARP_VSTM_SUB_NODE *node = SubTree::Find(ctx->vstm->subNodes, {vrId, vni})) {
        Delete(node, ctx);
    }
}

void ARP_VSTM_DelAllSubNode(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<SubTree>(ctx->vstm->subNodes);
}

void ARP_VSTM_DelSubNode(uint16_t itemType, WireReader item, uint8_t type, ARP_COMP_CB *ctx)
{
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    const bool isSubscription = type == ARP_VSTM_MSG_SUBSCRIBE;
    const ARP_VNI_KEY key = {item.U32(0), item.U32(8)};
    const uint32_t result = item.U32(16);
    if (service == 0 || !item) {
        return;
    }
    if (itemType != (isSubscription ? ARP_VSTM_TLV_SUBSCRIPTION : ARP_VSTM_TLV_UNSUBSCRIPTION_ACK)) {
        ARP_MNT_BB_AddText(service, ctx, "ARP receive Vstm Sub Ack but Tlv type is err.type(%d)", itemType);
        return;
    }
    if (result != 0) {
        ARP_VSTM_Note(ARP_BB_VSTM_TLV_REFUSED, {}, ctx);
        return;
    }
    ARP_VSTM_SUB_NODE *node = SubTree::Find(ctx->vstm->subNodes, key);
    if (!node) {
        return;
    }
    if (node->ucOperType != (isSubscription ? ARP_EVPN_SUBSCRIBE : ARP_EVPN_UNSUBSCRIBE)) {
        ARP_MNT_BB_AddText(service, ctx, "ARP receive Vstm Sub Ack but OperType is wrong.Vni(%d),Vr(%d)", key.vni,
                           key.vrId);
        return;
    }
    Delete(node, ctx);
    ARP_VSTM_RefreshVniRegisState(key, type, ctx);
}

void ARP_VSTM_NotifyVstmRealSeqNumError(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx)
{
    Report(*key, ARP_VSTM_MSG_REAL_UPDATE, &ARP_BD_NODE::realSeqErrTimer, ARP_VSTM_ProcRealSeqNumErrTimeout, ctx);
}

void ARP_VSTM_NotifyVstmBatchSeqNumError(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx)
{
    Report(*key, ARP_VSTM_MSG_BATCH_UPDATE, &ARP_BD_NODE::batchSeqErrTimer, ARP_VSTM_ProcBatchSeqNumErrTimeout, ctx);
}

#include "overlay/arp_bas_vstm_consumer.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "ssp.h"
#include "statistics/logs.h"
#include "table/arp_bas_vr.h"

namespace {

using Vrs = ARP_LIST_Each<&ARP_VR_NODE::link>;

// ---- the request to tell all again

void ARP_VSTM_ArpConsumerSendVerifyRequestMsgByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    if (ctx->vstm->vstmRegisState != ARP_VSTM_APPLY_SUCCEED_STATE || service == 0) {
        return;
    }
    ARP_OutMessage message(ARP_VSTM_NewMsg(service, ARP_VSTM_SUBSCRIPTION_MSG, ctx));
    if (!message) {
        return;
    }
    WireWriter out = message.Write();
    ARP_VSTM_WriteHead(out, {.length = ARP_VSTM_SUBSCRIPTION_MSG,
                             .type = ARP_VSTM_MSG_VERIFY_REQUEST,
                             .subscription = ctx->vstm->subscription,
                             .service = ARP_VSTM_SERVICE_SUBSCRIBER});
    ARP_VSTM_WriteSubscription(out, {.vrId = vr->vrId, .mode = 2});
    if (ARP_VSTM_SendMsg(message, service, ctx) != ARP_RESULT_OK) {
        return;
    }
    ARP_MNT_BB_AddText(service, ctx, "ARP consumer send verify request, vr=%u", vr->vrId);
    ARP_VSTM_ConsumerVerifyStat(&vr->vstm, ARP_VSTM_SND_QUEST);
}

void ARP_VSTM_ArpConsumerVerifyRequestTimeOut(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx);

/// Asks for a VR until the service answers.
void ARP_VSTM_ArpConsumerVerifyRequestByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_VSTM_ArpConsumerSendVerifyRequestMsgByVr(vr, ctx);
    vr->vstm.verifyStatus = ARP_VSTM_VERIFY_ASKED;
    ARP_VSTM_StartTimer(&vr->vstm.verifyTimer, ARP_VSTM_RETRY_SECONDS, ARP_VSTM_ArpConsumerVerifyRequestTimeOut,
                        reinterpret_cast<uintptr_t>(vr), ctx);
}

bool MayVerify(const ARP_VR_NODE &vr, const ARP_COMP_CB *ctx)
{
    return ctx->spec->vstmVerifyRunning && vr.vstm.VstmSubState == ARP_EVPN_REAL;
}

void ARP_VSTM_ArpConsumerVerifyRequestTimeOut(uintptr_t subject, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *vr = reinterpret_cast<ARP_VR_NODE *>(subject);
    vr->vstm.verifyTimer = 0;
    if (MayVerify(*vr, ctx)) {
        ARP_VSTM_ArpConsumerVerifyRequestByVr(vr, ctx);
    }
}

// ---- who listens

bool HasBdThatListens(const ARP_VR_NODE &vr)
{
    for (const ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr.bds)) {
        if (bd.BdAttr & ARP_BD_ENABLED) {
            return true;
        }
    }
    return false;
}

}  // namespace

void ARP_VSTM_StartArpConsumerVerify(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        if (MayVerify(vr, ctx)) {
            ARP_VSTM_ArpConsumerVerifyRequestByVr(&vr, ctx);
        }
    }
}

void ARP_VSTM_StopArpConsumerVerify(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        ARP_VSTM_StopArpConsumerVerifyTimerByVr(&vr, ctx);
    }
}

void ARP_VSTM_FlushArpConsumerVerifyTimer(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        if (vr.vstm.verifyStatus != ARP_VSTM_VERIFY_ASKED) {  // a request is soon repeated
            ARP_TIMER_PUB_RemoveTimer(&vr.vstm.verifyTimer, ctx);
            ARP_VSTM_StartArpConsumerVerifyTimerByVr(&vr, ctx);
        }
    }
}

void ARP_VSTM_StartArpConsumerVerifyTimerByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (MayVerify(*vr, ctx) && ctx->spec->verifyInterval != 0) {
        ARP_VSTM_StartTimer(&vr->vstm.verifyTimer, ctx->spec->verifyInterval, ARP_VSTM_ArpConsumerVerifyRequestTimeOut,
                            reinterpret_cast<uintptr_t>(vr), ctx);
    }
}

void ARP_VSTM_StopArpConsumerVerifyTimerByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&vr->vstm.verifyTimer, ctx);
    if (vr->vstm.verifyStatus == ARP_VSTM_VERIFY_ASKED) {
        vr->vstm.verifyStatus = ARP_VSTM_VERIFY_IDLE;  // nobody repeats the request, so nothing may wait for its answer
    }
}

void ARP_VSTM_ProcVerifyRequestAckMsg(WireReader block, ARP_COMP_CB *ctx)
{
    const ARP_VSTM_MSG_HEAD head = ARP_VSTM_ReadHead(block);
    if (ARP_VSTM_GetPid(ctx) == 0) {
        return;
    }
    if (block.Length() < ARP_VSTM_SUBSCRIPTION_MSG) {
        ARP_VSTM_Drop(ctx, "ARP consumer receive verify request ack,errLen=%u", head.length);
        return;
    }
    const uint32_t vrId = block.U32(24);
    if (head.result != 0) {
        ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP consumer receive verify request ack, return=0x%x, vr=%u",
                           head.result, vrId);
        return;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr || vr->vstm.VstmSubState != ARP_EVPN_REAL) {
        return;  // to a request that was repeated, or that a new subscription overtook
    }
    ARP_VSTM_StopArpConsumerVerifyTimerByVr(vr, ctx);
    vr->vstm.VstmSubState = ARP_EVPN_WAIT_VERIFY;
    vr->vstm.verifyStatus = ARP_VSTM_VERIFY_RUNS;
    ctx->vstm->subscription++;
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP consumer receive verify request ack, vr=%u", vrId);
    ARP_VSTM_ConsumerVerifyStat(&vr->vstm, ARP_VSTM_RCV_QUEST_ACK);
}

void ARP_VSTM_ConsumerVerifyStat(ARP_EVPN_VR *vr, uint32_t kind)
{
    const bool isInVerification = kind >= ARP_VSTM_RCV_BATCH_BGN;
    if (vr && kind < ARP_VSTM_VERIFY_STEPS && (!isInVerification || vr->verifyStatus == ARP_VSTM_VERIFY_RUNS)) {
        vr->verifyCount[kind]++;
    }
}

void ARP_VSTM_ConsumerVerifyAgeWriteLog(ARP_VR_NODE *vr, uint32_t value, uint32_t bdId, uint32_t hostIp,
                                        ARP_COMP_CB *ctx)
{
    constexpr uint32_t SILENCE = 600;  // seconds
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    const uint32_t last = vr->vstm.lastAgeLog;
    if (vr->vstm.verifyStatus != ARP_VSTM_VERIFY_RUNS || (last != 0 && now - last < SILENCE)) {
        return;
    }
    SSP_DiagLog(ctx->CompPid, ARP_LOG_REMOTE_HOST_GONE, "%x%_T_4%u%_ipv4%_VSID", ARP_VSTM_GetPid(ctx), &value, bdId,
                hostIp, vr->vrId);
    vr->vstm.lastAgeLog = now;
}

void ARP_VSTM_SetEnableConfigCreateBD(uint32_t vrId, uint32_t bdId, uint32_t enable, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    if (!vr || !bd) {
        return;
    }
    if (bd->BdAttr & ARP_BD_HAS_IF) {
        ARP_Debug_EventText(0, 0, vrId, ctx,
                            "[ARP VSTM Consumer] Has enabled vbdif(%d), no need to subscribe on vr(%d).", bdId, vrId);
    } else if (enable == 1) {
        vr->vstm.isEnabledConfig = 1;
        ARP_Debug_EventText(0, 0, vrId, ctx, "[ARP VSTM Consumer] Enable Config on BD(%d), vr(%d) send subscription.",
                            bdId, vrId);
        ARP_EVPN_VSTM_SendSubMsgByVrId(vrId, ARP_EVPN_SUBSCRIBE, ctx);
    } else if (!(bd->BdAttr & ARP_BD_SUPPRESS_OR_PROXY)) {
        ARP_VSTM_SetEnableConfigDelete(vrId, ctx);
    }
}

void ARP_VSTM_SetEnableConfigCreateVbdif(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    if (!vr || !bd) {
        return;
    }
    if (bd->BdAttr & ARP_BD_SUPPRESS_OR_PROXY) {
        ARP_Debug_EventText(0, 0, vrId, ctx, "[ARP VSTM Consumer] Has enabled BD(%d), no need to subscribe on vr(%d).",
                            bdId, vrId);
    } else if (bd->BdAttr & ARP_BD_HAS_IF) {
        vr->vstm.isEnabledConfig = 1;
        ARP_Debug_EventText(0, 0, vrId, ctx, "[ARP VSTM Consumer] Enable vbdif(%d), vr(%d) send subscription.", bdId,
                            vrId);
        ARP_EVPN_VSTM_SendSubMsgByVrId(vrId, ARP_EVPN_SUBSCRIBE, ctx);
    } else {
        ARP_VSTM_SetEnableConfigDelete(vrId, ctx);
    }
}

void ARP_VSTM_SetEnableConfigDelete(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr || !vr->vstm.isEnabledConfig || HasBdThatListens(*vr)) {
        return;
    }
    vr->vstm.isEnabledConfig = 0;
    ARP_Debug_EventText(0, 0, vrId, ctx, "[ARP VSTM Consumer] Disable Config on vr(%d), send un-subscription.", vrId);
    ARP_EVPN_VSTM_SendSubMsgByVrId(vrId, ARP_EVPN_UNSUBSCRIBE, ctx);
    if (vr->vstm.VstmSubState == ARP_EVPN_INIT) {  // the service is away: no answer will end what it told
        ARP_NVO3_L2Proxy_DelRemoteSuppTableUnderVR(vrId, ctx);
    }
}

#include "overlay/arp_bas_vstm.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_timer.h"
#include "haf.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "overlay/arp_vstm_producer.h"
#include "overlay/arp_vstm_producer_fsm.h"
#include "overlay/still_local_hosts.h"
#include "overlay/vni_subscriptions.h"

namespace {

void ARP_VSTM_SendApplyServiceMsg(ARP_COMP_CB *ctx)
{
    constexpr uint16_t LENGTH = 40, APPLICATION = 16;
    ARP_VSTM_BLOCK &vstm = *ctx->vstm;
    if (vstm.vstmRegisState == ARP_VSTM_APPLY_SUCCEED_STATE) {
        return;
    }
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    if (service == 0) {
        ARP_VSTM_Note(ARP_BB_VSTM_NO_PID, {}, ctx);
        return;
    }
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
    if (!message) {
        ARP_VSTM_Note(ARP_BB_MSG_NO_MEMORY, {}, ctx);
        return;
    }
    WireWriter out = message.Write();
    ARP_VSTM_WriteHead(out, {.length = LENGTH, .type = ARP_VSTM_MSG_APPLY_SERVICE, .service = ARP_VSTM_SERVICE_HOSTS})
        .U16(ARP_VSTM_TLV_APPLY_SERVICE)
        .U16(APPLICATION)
        .U32(8);
    if (ARP_VSTM_SendMsg(message, service, ctx) != ARP_RESULT_OK) {
        return;
    }
    vstm.vstmRegisState = ARP_VSTM_APPLY_STATE;
    ARP_MNT_BB_AddText(service, ctx, "[ARP VSTM Consumer] enter ARP_VSTM_SendApplyServiceMsg, vstmRegisState = %d",
                       vstm.vstmRegisState);
    ARP_VSTM_Note(ARP_BB_VSTM_APPLY, {}, ctx);
}

void ARP_VSTM_ApplyServiceTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->vstm->applyTimer = 0;
    ARP_VSTM_SendApplyServiceMsg(ctx);
    ARP_VSTM_StartTimer(&ctx->vstm->applyTimer, ARP_VSTM_RETRY_SECONDS, ARP_VSTM_ApplyServiceTimeOut, 0, ctx);
}

void ARP_VSTM_RemoveVstmTimer(ARP_COMP_CB *ctx)
{
    for (uintptr_t *timer : {&ctx->vstm->applyTimer, &ctx->vstm->subTimer, &ctx->vstm->hostNoChangeTimer}) {
        ARP_TIMER_PUB_RemoveTimer(timer, ctx);
    }
}

}  // namespace

uint32_t ARP_VSTM_Init(ARP_COMP_CB *ctx)
{
    *ctx->vstm = {};
    return ARP_P_Vstm_Init(ctx);
}

uint32_t ARP_VSTM_DeInit(ARP_COMP_CB *ctx)
{
    ARP_VSTM_DelAllHostNoChangeNode(ctx);
    ARP_VSTM_DelAllSubNode(ctx);
    ARP_VSTM_RemoveVstmTimer(ctx);
    ARP_EVPN_VSTM_DeInit(ctx);
    *ctx->vstm = {};
    ARP_P_Vstm_FsmHandle(ARP_VSTM_P_EVT_COMP_DOWN, {}, nullptr, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_MSG_PUB_ProcVSTMStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return ARP_RESULT_OK;
    }
    partner->CompStatus = notice->status;
    if (notice->status == ARP_PARTNER_GONE) {
        return ARP_VSTM_DeInit(ctx);
    }
    if (notice->status == ARP_PARTNER_AVAILABLE && ARP_Partner_IsMainboard(ctx)) {
        ARP_VSTM_SendApplyServiceMsg(ctx);
        ARP_VSTM_StartTimer(&ctx->vstm->applyTimer, ARP_VSTM_RETRY_SECONDS, ARP_VSTM_ApplyServiceTimeOut, 0, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_VSTM_ProcApplyServiceAckMsg(WireReader block, ARP_COMP_CB *ctx)
{
    const ARP_VSTM_MSG_HEAD head = ARP_VSTM_ReadHead(block);
    const uint16_t itemType = block.U16(20);
    const uint32_t result = block.U32(32);
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    if (!block || !(head.flag & ARP_MSG_FLAG_ACK) || service == 0) {
        return;
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_VSTM_SRV_REG_E, ARP_PADS_END, {service}, ctx);
    ARP_VSTM_BLOCK &vstm = *ctx->vstm;
    if (vstm.vstmRegisState == ARP_VSTM_APPLY_SUCCEED_STATE) {
        ARP_MNT_BB_AddText(service, ctx,
                           "[ARP VSTM Consumer] ARP and VSTM state is already ARP_VSTM_APPLY_SUCCEED_STATE");
        return;
    }
    if (itemType != ARP_VSTM_TLV_APPLY_SERVICE_ACK || result != 0) {
        const bool isOther = itemType != ARP_VSTM_TLV_APPLY_SERVICE_ACK;
        ARP_VSTM_Note(isOther ? ARP_BB_VSTM_APPLY_ACK_TYPE : ARP_BB_VSTM_APPLY_REFUSED, {}, ctx);
        return;
    }
    ARP_TIMER_PUB_RemoveTimer(&vstm.applyTimer, ctx);
    vstm.vstmRegisState = ARP_VSTM_APPLY_SUCCEED_STATE;
    ARP_MNT_BB_AddText(service, ctx, "[ARP VSTM Consumer] ARP receive apply service ack, vstmRegisState = %d",
                       vstm.vstmRegisState);
    ARP_EVPN_VSTM_SendAllSubMsg(ctx);
}

void ARP_VSTM_ProcSubVniAckMsg(WireReader block, ARP_COMP_CB *ctx)
{
    const bool isSubscription = block.U8(ARP_MSG_AT_TYPE) == ARP_VSTM_MSG_SUBSCRIBE;
    ARP_PADS_BuildRunStateNode(isSubscription ? ARP_RUN_VSTM_SUB_E : ARP_RUN_VSTM_UNSUB_E, ARP_PADS_END,
                               {ctx->senderCid}, ctx);
    ARP_EVPN_VSTM_ProcSubAckMsg(block, ctx);
}

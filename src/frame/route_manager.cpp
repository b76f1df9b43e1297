#include "frame/route_manager.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_cor_msg_proc.h"
#include "interface/arp_bas_ifm.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/route_messages.h"
#include "statistics/arp_bas_log.h"

namespace {

constexpr uint32_t SUBSCRIPTION = 2;  // kind of a subscription; any other ends it
constexpr uint32_t FIRST_RETRY = 5;   // seconds

/// Blocks that go to the route manager and come from it.
enum BlockType : uint8_t {
    APPLY = 12,
    RELEASE = 13,
    SUBSCRIBE = 14,
    UNSUBSCRIBE = 15,
    UPDATE = 19,
};

using Services = ARP_LIST_Each<&ARP_RM_APP_SER_NODE::link>;

#define RM_EVENT(...) ARP_Debug_EventText(0, 0, 0, ctx, __VA_ARGS__)

void StartApplyTimer(uint32_t seconds, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(seconds, ARP_MSG_PUB_ProcApplyServiceToRMTimeout, 0, 0, ARP_TIMER_ONCE, &ctx->rm->applyTimer,
                           ctx);
}

uint32_t RetrySeconds(ARP_COMP_CB *ctx)
{
    constexpr uint32_t ROUTE_MANAGER = 1;
    return ARP_PUB_GetCurrTimeoutValue(ROUTE_MANAGER, ctx);
}

/// Which routes of a VRF a request is about.
void WriteTable(WireWriter &out, uint32_t vrfIndex)
{
    constexpr uint32_t IPV4 = 4, UNICAST = 1;
    out.U32(0).U32(vrfIndex).U32(IPV4).U32(0).U32(UNICAST);
}

uint32_t Send(ARP_OutMessage &message, uint32_t manager, ARP_COMP_CB *ctx)
{
    if (message.Send(manager, ARP_SUBINTF_RM) != 0) {
        return ARP_RESULT_FAIL;
    }
    ARP_PADS_CountMsg(ARP_MSG_TO_RM, ctx);
    return ARP_RESULT_OK;
}

/// A request for a VPN's route service.
struct ServiceRequest {
    const char *name;
    BlockType type;
    uint16_t item;   // the one item that it carries,
    uint16_t words;  // and how many of the two words that has
    ARP_PADS_RUN_STATE phase;
};

constexpr ServiceRequest APPLICATION{"Reg", APPLY, 4, 2, ARP_RUN_APPLY_RM_S};
constexpr ServiceRequest GIVING_BACK{"Release", RELEASE, 25, 1, ARP_RUN_RELEASE_RM_S};

void SendServiceRequest(const ServiceRequest &request, const ARP_RM_SER_KEY &key, ARP_COMP_CB *ctx)
{
    constexpr uint32_t WORDS[] = {9, 3};
    const uint32_t manager = ARP_RM_GetRmPidByVrID(key.vrId, ctx);
    if (manager == 0) {
        RM_EVENT("[ARP]%s to Rm:GetRmPid Failed, ARPCid=0x%x, Vr=0x%x, Vrf=0x%x", request.name, ctx->CompCid, key.vrId,
                 key.vrfIndex);
        return;
    }
    const auto length = static_cast<uint16_t>(48 + request.words * sizeof WORDS[0]);
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, length));
    if (!message) {
        return;
    }
    WireWriter out = message.Write();
    out.U16(length).U8(0).U8(request.type).Zeros(14).U16(1).U16(1).U16(20);
    WriteTable(out, key.vrfIndex);
    out.U16(request.item).U16(static_cast<uint16_t>(request.words * sizeof WORDS[0]));
    for (uint16_t i = 0; i < request.words; i++) {
        out.U32(WORDS[i]);
    }
    if (Send(message, manager, ctx) != 0) {
        return;
    }
    RM_EVENT("[ARP]%s to Rm, ARPCid=0x%x, RmPid=0x%x, Vr=0x%x, Vrf=0x%x", request.name, ctx->CompCid, manager, key.vrId,
             key.vrfIndex);
    ARP_PADS_BuildRunStateNode(request.phase, ARP_PADS_START, {manager, key.vrId, key.vrfIndex}, ctx);
}

/// Applies for what was not granted yet, of one VR or of all.
void ARP_MSG_PUB_ReApplyServiceRm(const uint32_t *vrId, ARP_COMP_CB *ctx)
{
    for (const ARP_RM_APP_SER_NODE &service : Services(ctx->rm->services)) {
        if (service.state != 1 && (!vrId || service.key.vrId == *vrId)) {
            ARP_MSG_PUB_ApplyServiceRm(&service.key, ctx);
        }
    }
}

// ---- what the route manager says

constexpr size_t AT_RESULT = 10, AT_VRF = 28, SHORTEST_ACK = 32;

uint32_t ARP_MSG_PUB_ProcRmApplyServiceAckMsg(WireReader block, uint32_t senderPid, ARP_COMP_CB *ctx)
{
    constexpr uint16_t GRANTED = 0, TRY_LATER = 13;
    if (block.Length() < SHORTEST_ACK) {
        return ARP_RESULT_FAIL;
    }
    const ARP_RM_SER_KEY key{block.U32(AT_VRF), ARP_RM_GetVrIDByRmPid(senderPid, ctx)};
    const uint16_t result = block.U16(AT_RESULT);
    RM_EVENT("[ARP]RmAck ARPCid=0x%x, RmPid=0x%x, Vr=0x%x, Vrf=0x%x, Ret=0x%x", ctx->CompCid, senderPid, key.vrId,
             key.vrfIndex, uint32_t{result});
    ARP_RM_APP_SER_NODE *service = ARP_RM_FindAppSerNode(&key, ctx);
    if (!service) {
        return ARP_RESULT_FAIL;
    }
    if (result == TRY_LATER) {
        if (ctx->rm->applyTimer) {
            ARP_TIMER_PUB_RemoveTimer(&ctx->rm->applyTimer, ctx);
            ctx->rm->applyRetryCount = 0;
        }
        StartApplyTimer(RetrySeconds(ctx), ctx);
        return ARP_RESULT_OK;
    }
    if (result == GRANTED) {
        service->state = 1;
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_APPLY_RM_E, ARP_PADS_START, {senderPid, key.vrId, key.vrfIndex}, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_MSG_PUB_ProcRmReleaseServiceAckMsg(WireReader block, uint32_t senderPid, ARP_COMP_CB *ctx)
{
    if (block.Length() < SHORTEST_ACK) {
        return ARP_RESULT_FAIL;
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_RELEASE_RM_E, ARP_PADS_START,
                               {senderPid, ARP_RM_GetVrIDByRmPid(senderPid, ctx), block.U32(AT_VRF)}, ctx);
    return ARP_RESULT_OK;
}

bool IsAnswer(WireReader block)
{
    return (block.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK) != 0;
}

uint32_t ARP_MSG_PUB_ProcRmRouteRspMsg(WireReader block, uint32_t senderPid, ARP_COMP_CB *ctx)
{
    return IsAnswer(block) ? ARP_RM_ProcRouteRspMsg(block, senderPid, 0, ctx) : ARP_MSG_NULL;
}

uint32_t ARP_MSG_PUB_ProcRmRouteUnSubRspMsg(WireReader block, uint32_t senderPid, ARP_COMP_CB *ctx)
{
    return IsAnswer(block) ? ARP_RM_ProcRouteUnSubRspMsg(block, senderPid, ctx) : ARP_MSG_NULL;
}

uint32_t ARP_MSG_PUB_ProcRmRouteUpdateMsg(WireReader block, uint32_t senderPid, ARP_COMP_CB *ctx)
{
    ARP_RM_SendRmRealUpdateAckMsg(block, senderPid, ctx);
    return ARP_RM_ProcRouteRspMsg(block, senderPid, 1, ctx);
}

using BlockProc = uint32_t (*)(WireReader block, uint32_t senderPid, ARP_COMP_CB *ctx);

constexpr ARP_MSG_PROC<BlockProc> g_astArpRmMsg[] = {
    {APPLY, ARP_MSG_PUB_ProcRmApplyServiceAckMsg}, {RELEASE, ARP_MSG_PUB_ProcRmReleaseServiceAckMsg},
    {SUBSCRIBE, ARP_MSG_PUB_ProcRmRouteRspMsg},    {UNSUBSCRIBE, ARP_MSG_PUB_ProcRmRouteUnSubRspMsg},
    {UPDATE, ARP_MSG_PUB_ProcRmRouteUpdateMsg},
};

}  // namespace

void ARP_MSG_PUB_ProcRmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr size_t SHORTEST = 8;
    if (!message || !ARP_MSG_IsFromPartner(message, ctx)) {
        return;
    }
    const uint32_t sender = DMS_MsgSendCidGet(message);
    RM_EVENT("[ARP]ARP_MSG_PUB_ProcRmMsg:parse data. ARPCid=0x%x, SendId=0x%x, MsgType=0x%x", ctx->CompCid, sender,
             uint32_t{WireReader(message).U8(0)});
    if (ARP_MSG_Read(message, SHORTEST).Length() == 0) {
        RM_EVENT("[ARP]ARP_MSG_PUB_ProcRmMsg:msg length error. ARPCid=0x%x, SendId=0x%x, uiMsgLen=0x%x", ctx->CompCid,
                 sender, DMS_MsgLenGet(message));
        return;
    }
    ARP_PADS_CountMsg(ARP_MSG_FROM_RM, ctx);
    ARP_BlockWalk blocks(message);
    while (blocks.Next()) {
        RM_EVENT("[ARP]ARP_MSG_PUB_ProcRmMsg, ARPCid=0x%x, MsgType=%u", ctx->CompCid, uint32_t{blocks.Type()});
        if (const BlockProc proc = ARP_FindProc(g_astArpRmMsg, blocks.Type())) {
            proc(blocks.block, sender, ctx);
        }
    }
    if (blocks.Broken()) {
        RM_EVENT("[ARP]ARP_MSG_PUB_ProcRmMsg:Invalid ZEL TLV, Length is 0. ARPCid=0x%x, SendId=0x%x", ctx->CompCid,
                 sender);
    }
}

void ARP_MSG_PUB_ApplyServiceRm(const ARP_RM_SER_KEY *key, ARP_COMP_CB *ctx)
{
    if (key) {
        SendServiceRequest(APPLICATION, *key, ctx);
    }
}

void ARP_MSG_PUB_ReleaseServiceRm(const ARP_RM_APP_SER_NODE *service, ARP_COMP_CB *ctx)
{
    if (service) {
        SendServiceRequest(GIVING_BACK, service->key, ctx);
    }
}

uint32_t ARP_MSG_PUB_SubscribeRm(ARP_RM_LOCAL_RT_ENTRY *route, uint32_t kind, ARP_COMP_CB *ctx)
{
    constexpr uint16_t LENGTH = 72, PREFIX = 32, PREFIX_LENGTH = 20;
    constexpr uint8_t HOST_PREFIX = 32;
    if (!route) {
        return ARP_MSG_NULL;
    }
    const bool subscribes = kind == SUBSCRIPTION;
    const ARP_RM_RT_KEY &key = route->key;
    route->state = subscribes ? ARP_RM_RT_SUBSCRIBE_PENDING : ARP_RM_RT_UNSUBSCRIBE_PENDING;
    const uint32_t manager = ARP_RM_GetRmPidByVrID(key.vrId, ctx);
    if (manager == 0) {
        RM_EVENT("[ARP]Sub to Rm:GetRmPid Failed, ARPCid=0x%x, Ip=0x%x, Vr=0x%x, Vrf=0x%x", ctx->CompCid, key.ipAddr,
                 key.vrId, key.vrfIndex);
        return ARP_MSG_NULL;
    }
    ARP_OutMessage message(ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, manager, LENGTH));
    if (!message) {
        ARP_LOG_MsgFlowCtrl(manager, ARP_FLOWCTRL_RM, ctx);
        return ARP_MSG_NO_MEMORY;
    }
    const uint32_t transaction = ++ctx->rm->transaction;
    WireWriter out = message.Write();
    out.U16(LENGTH).U8(0).U8(subscribes ? SUBSCRIBE : UNSUBSCRIBE).U32(transaction).U16(9).Zeros(10).U16(48).U16(48);
    WriteTable(out, key.vrfIndex);
    out.U32(0).U16(PREFIX).U16(PREFIX_LENGTH).U32(0).U32(0).U32(10).U8(HOST_PREFIX).Zeros(3).U32(key.ipAddr);
    if (Send(message, manager, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    RM_EVENT("[ARP]Sub to Rm, subType=%d, Ip=0x%x, Vr=0x%x, Vrf=0x%x, TransNO=%d", kind, key.ipAddr, key.vrId,
             key.vrfIndex, transaction);
    route->state = subscribes ? ARP_RM_RT_SUBSCRIBED : ARP_RM_RT_UNSUBSCRIBED;
    route->transaction = transaction;
    ctx->rm->subscribeCount++;
    return ARP_RESULT_OK;
}

void ARP_MSG_PUB_ReApplyServiceRmByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_MSG_PUB_ReApplyServiceRm(&vrId, ctx);
    ARP_MSG_PUB_RetryServicesRm(ctx);
}

void ARP_MSG_PUB_RetryServicesRm(ARP_COMP_CB *ctx)
{
    if (!ctx->rm->applyTimer) {
        StartApplyTimer(FIRST_RETRY, ctx);
    }
}

void ARP_MSG_PUB_MakeUpServicesRm(ARP_COMP_CB *ctx)
{
    for (const ARP_RM_APP_SER_NODE &service : Services(ctx->rm->services)) {
        if (service.state != 1 && ARP_RM_GetRmPidByVrID(service.key.vrId, ctx) != 0) {
            ARP_MSG_PUB_RetryServicesRm(ctx);
            return;
        }
    }
}

void ARP_MSG_PUB_ReleaseApplySerRmByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_RM_EndServices(vrId, ctx);
}

void ARP_MSG_PUB_ProcApplyServiceToRMTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    constexpr uint8_t MAX_RETRIES = 5, REPORTED_RETRY = 3;
    ARP_RM_BLOCK &block = *ctx->rm;
    block.applyTimer = 0;
    if (ARP_RM_IsAllSerNodeApply(ctx) || !ARP_HA_IsPrimaryState(ctx)) {
        block.applyRetryCount = 0;
        return;
    }
    ARP_MSG_PUB_ReApplyServiceRm(nullptr, ctx);
    if (block.applyRetryCount < MAX_RETRIES && ++block.applyRetryCount == REPORTED_RETRY) {
        ARP_DIAGLOG_ResendMsgOvertime(0, ARP_COMP_TYPE_RM, ARP_RM_GetRmPidByVrID(0, ctx), REPORTED_RETRY, ctx);
    }
    StartApplyTimer(RetrySeconds(ctx), ctx);
}

#include "access/stack_announcements.h"

#include "access/arp_bas_pkt_srv.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"

namespace {

void FreeExtension(ARP_COMP_CB *ctx)
{
    auto &stack = ctx->pktSrv->stack;
    ARP_MEM_Free(stack.extension);
    stack.extension = nullptr;
    stack.extensionLength = 0;
}

void ARP_PKT_SRV_StackTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    const auto &stack = ctx->pktSrv->stack;
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(stack.IfIndex, ctx);
    if (!ifnet || !ARP_IFNET_IsUp(ifnet, ctx) || !stack.extension) {
        return;
    }
    ctx->packet->extension = {stack.extension, stack.extensionLength};
    ARP_IFNET_SendGratisPktByIf(ifnet, ctx);
    ctx->packet->extension = {};
}

}  // namespace

uint32_t ARP_PKT_SRV_StackReq(uint32_t pid, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    constexpr uint16_t STACK = 1;
    constexpr uint32_t HEAD = 4, SECONDS = 1;
    auto &stack = ctx->pktSrv->stack;
    if (request.appendTlvLen == 0 || request.appendTlvLen > request.appended.Length()) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP PKT] ARP_PKT_SRV_StackReq, msg length error.");
        return ARP_RESULT_FAIL;
    }
    FreeExtension(ctx);
    stack.Pid = pid;
    stack.IfIndex = request.If;
    const uint32_t length = HEAD + request.appendTlvLen;
    stack.extension = static_cast<uint8_t *>(ARP_MEM_Alloc(ARP_MEM_PKT_SRV, length, ctx));
    if (!stack.extension) {
        return ARP_RESULT_FAIL;
    }
    stack.extensionLength = length;
    WireWriter(stack.extension, length)
        .U16(STACK)
        .U16(request.appendTlvLen)
        .Bytes(request.appended.Data(), request.appendTlvLen);
    ARP_TIMER_PUB_SetTimer(SECONDS, ARP_PKT_SRV_StackTimeout, 0, 0, ARP_TIMER_PERIODIC, &stack.timer, ctx);
    ARP_PKT_SRV_StackTimeout(0, 0, ctx);
    return stack.timer != 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_PKT_SRV_StackCancel(uint32_t pid, ARP_COMP_CB *ctx)
{
    if (pid != ctx->pktSrv->stack.Pid) {
        return ARP_RESULT_FAIL;
    }
    ARP_PKT_SRV_StopStack(ctx);
    return ARP_RESULT_OK;
}

void ARP_PKT_SRV_NotifyIpConflict(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const auto &stack = ctx->pktSrv->stack;
    if (stack.Pid == 0 || ifIndex != stack.IfIndex || !ARP_PKT_PUB_GetPktExt(ctx)) {
        return;
    }
    WireReader packet(ctx->packet->current.data, ctx->packet->current.length);
    ARP_PKT_SRV_REQ reply{};
    reply.If = ifIndex;
    reply.Result = ARP_PKT_SRV_RESOLVED;
    reply.appendTlvLen = packet.U16(ARP_WIRE_LENGTH + 2);
    reply.appended = packet.Part(ARP_WIRE_LENGTH + 4, reply.appendTlvLen);
    if (packet) {
        // The other stack announces itself again.
        static_cast<void>(ARP_PKT_SRV_SendReplyMsg(reply, {stack.Pid, 0, 0}, ctx));
    }
}

void ARP_PKT_SRV_StopStack(ARP_COMP_CB *ctx)
{
    auto &stack = ctx->pktSrv->stack;
    FreeExtension(ctx);
    ARP_TIMER_PUB_RemoveTimer(&stack.timer, ctx);
    stack.Pid = stack.IfIndex = 0;
}

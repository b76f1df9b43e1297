#include "overlay/host_aging.h"

#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_debug_event.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/cpu.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/own_packets.h"
#include "security/strict_learning.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t ANSWER_SECONDS = 5;  // that a host has after its last probe
constexpr uint32_t GATEWAY_PROBES = 3, UNICAST_PROBES = 2;

void ARP_NVO3_BSUPP_Timeout(uintptr_t hostAddress, uintptr_t, ARP_COMP_CB *ctx);

void SetTimer(ARP_BSUPP_NODE *host, uint32_t ticks, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_LocalTwl_SetTimer(ticks, ARP_NVO3_BSUPP_Timeout, reinterpret_cast<uintptr_t>(host), 0, ARP_TIMER_ONCE,
                                    &host->ageTimer, ctx);
}

/// The last seconds of a host that can be probed are for its answer.
uint32_t ARP_NVO3_Calc_Aging_Time(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    const bool asks = ARP_NVO3_IsForEVPNProxy(bd, ctx) && bd->uiExpireTime > ANSWER_SECONDS;
    return asks ? bd->uiExpireTime - ANSWER_SECONDS : bd->uiExpireTime;
}

bool IsOverloaded(const ARP_COMP_CB *ctx)
{
    return ctx->cpu->CpuOverState != ARP_CPU_NORMAL;
}

void Delete(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_NVO3_L2Proxy_Withdraw(host, ctx);
    ARP_NVO3_BSUPP_DelNode(bd, host, ctx);
}

void ARP_NVO3_BSUPP_AgeTimeout(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (IsOverloaded(ctx)) {
        ARP_NVO3_BSUPP_AddorUpdAgeTimer(bd, host, ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Time ARP_NVO3_ProOverLoad IP:0x%x if(%d)", host->uiHostIp,
                           host->uiOutIfIndex);
        return;
    }
    if (ARP_NVO3_IsForEVPNProxy(bd, ctx) && host->detectCount == 0) {
        const bool isAsked = ARP_NVO3_L2Proxy_ArpDetectPkt(bd, host, ctx);
        host->detectCount = isAsked;
        SetTimer(host, isAsked ? ANSWER_SECONDS : 1, ctx);
        return;
    }
    if (ARP_NVO3_BSUPP_IsL2Local(*host)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "L2 Proxy Age Delete Bd SuppTable:HostIp (0x%x),  VtepIp (0x%x), vni(%d), VrId(%d)",
                           host->uiHostIp, host->uiVtepIp, bd->VniId, bd->VrId);
        Delete(bd, host, ctx);
    }
}

// ---- hosts that the gateway looks for

/// True while the probe waits in the VR's constant-rate list. One that was lost with the list doesn't count.
bool IsListed(const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = host->isListed ? ARP_VR_GetVrNode(host->uiVrId, ctx) : nullptr;
    return vr && vr->constSend;
}

/// False when there is no way out now, nor room to wait for one.
bool ARP_NVO3_L2Proxy_DetectPacketToDTbl(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_IFNET *gateway, ARP_COMP_CB *ctx)
{
    ARP_LINK_INFO link{.uiIfIndex = gateway->IfIndex,
                       .uiVlanOrBdId = bd->BdId,
                       .uiVrId = bd->VrId,
                       .uiFlowId = ARP_NO_FLOW,
                       .ucSendFlags = ARP_SEND_CONSTANT,
                       .ucSendType = ARP_PKT_SND_AGE};
    if (host->detectCount <= UNICAST_PROBES) {
        link.aucDstMac = host->MacAddr;
        link.usLinkFlags = ARP_LINK_MAC_FORWARD;
        bd->pktStat.uiSndUnicastCnt++;
    } else {
        bd->pktStat.uiSndBroadcastCnt++;
    }
    bd->pktStat.uiSndPktCnt++;
    const uint32_t result = ARP_PROTOCOL_PUB_SendRequestPkt(host->uiHostIp, &link, ctx);
    ARP_STRICT_ExpectAnswer(gateway, host->uiHostIp, ctx);
    host->isListed = result == ARP_SEND_LISTED;
    return result != ARP_SEND_NO_WAY && result != ARP_SEND_NOT_LISTED;
}

void ARP_NVO3_DetectL2LocalBSuppTblTimeout(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!gateway || gateway->IfPhyType != ARP_IF_VBDIF || !(gateway->IfStatus & ARP_IF_PROTOCOL_UP)) {
        ARP_NVO3_BSUPP_AddorUpdAgeTimer(bd, host, ctx);
        return;
    }
    if (IsOverloaded(ctx)) {
        SetTimer(host, 1, ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Time ARP_NVO3_ProOverLoad HostIp (0x%x), Bdid(%d), if(%d)",
                           host->uiHostIp, bd->BdId, host->uiOutIfIndex);
        return;
    }
    if (IsListed(host, ctx)) {
        SetTimer(host, 1, ctx);
        return;
    }
    if (host->detectCount < GATEWAY_PROBES) {
        host->detectCount++;
        if (!ARP_NVO3_L2Proxy_DetectPacketToDTbl(bd, host, gateway, ctx)) {
            host->detectCount--;  // nobody can answer what didn't leave
        }
        SetTimer(host, 1, ctx);
        return;
    }
    if (ARP_NVO3_BSUPP_IsL2Local(*host)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "L2 Proxy Age Delete Bd SuppTable:HostIp (0x%x), Bdid(%d), if(%d)",
                           host->uiHostIp, bd->BdId, host->uiOutIfIndex);
        Delete(bd, host, ctx);
    }
}

void ARP_NVO3_BSUPP_Timeout(uintptr_t hostAddress, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *host = reinterpret_cast<ARP_BSUPP_NODE *>(hostAddress);
    if (ARP_BD_NODE *bd = ARP_BD_GetBD(host->uiVrId, host->uiBdId, ctx)) {
        (host->isAsked ? ARP_NVO3_DetectL2LocalBSuppTblTimeout : ARP_NVO3_BSUPP_AgeTimeout)(bd, host, ctx);
    }
}

// ---- hosts that were announced elsewhere

bool IsWatched(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    return bd && ARP_NVO3_IsForEVPNProxy(bd, ctx) && bd->ifIndex == 0;
}

void ARP_NVO3_DetectTimeout(uintptr_t hostAddress, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *host = reinterpret_cast<ARP_BSUPP_NODE *>(hostAddress);
    host->detectTimer = 0;
    const ARP_BD_NODE *bd = ARP_BD_GetBD(host->uiVrId, host->uiBdId, ctx);
    if (!IsWatched(bd, ctx) || !ARP_NVO3_BSUPP_IsL2Local(*host)) {
        return;
    }
    if (ARP_Debug_IsDgbOpen(nullptr, nullptr, bd, ARP_DEBUG_PROCESS, bd->VrId, ctx)) {
        const ARP_Text<80> text("Detect over, Ip = %x ,BdId = %x ,WorkIfIndex = %u", host->uiHostIp, bd->BdId,
                                host->uiOutIfIndex);
        ARP_Debug_Process(nullptr, nullptr, bd, host->uiHostIp, "Detect timeout", text.text, bd->VrId, ctx);
    }
    ARP_BUFFER_WriteBsuppTbl(host, 0, ctx);  // it answered: it is here after all
}

}  // namespace

void ARP_NVO3_BSUPP_AddorUpdAgeTimer(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx) || !ARP_NVO3_BSUPP_IsL2Local(*host)) {
        return;
    }
    host->detectCount = 0;
    host->isAsked = host->isListed = false;
    const uint32_t period = ARP_NVO3_Calc_Aging_Time(bd, ctx);
    if (period == 0) {
        return ARP_NVO3_BSUPP_DeleteAgeTimer(host, ctx);
    }
    host->uiExpireTime = ARP_TIMER_PUB_GetCurSecond() + bd->uiExpireTime;
    SetTimer(host, period, ctx);
}

void ARP_NVO3_CreateDetectTimer(const ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (!IsWatched(bd, ctx)) {
        return;
    }
    ARP_TIMER_PUB_SetTimer(ANSWER_SECONDS, ARP_NVO3_DetectTimeout, reinterpret_cast<uintptr_t>(host), 0, ARP_TIMER_ONCE,
                           &host->detectTimer, ctx);
}

bool ARP_NVO3_L2Proxy_ArpDetectPkt(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    const bool canAsk = ARP_NVO3_IsForEVPNProxy(bd, ctx) && ARP_NVO3_BSUPP_IsL2Local(*host);
    const ARP_IFNET *ifnet = canAsk ? ARP_IFNET_GetIfByIfIndex(host->uiOutIfIndex, ctx) : nullptr;
    if (!ifnet) {
        return true;
    }
    constexpr uint8_t CONTROL_PRIORITY = 6;
    ARP_LINK_INFO link{.usCeVid = host->CeVid,
                       .usPeVid = host->PeVid,
                       .uiVlanOrBdId = bd->BdId,
                       .uiVrId = bd->VrId,
                       .ucPePriority = CONTROL_PRIORITY,
                       .ucBridgeType = ARP_LINK_KIND_BD,
                       .uiFlowId = ARP_NO_FLOW};
    if (ifnet->IfPhyType == ARP_IF_VBDIF) {
        link.uiIfIndex = host->uiOutIfIndex;
    } else {
        link.uiWorkIfIndex = host->uiOutIfIndex;
        link.usLinkFlags = ARP_LINK_VSI;
    }
    ARP_PKT_HDR request;
    ARP_PACKET_Build(&request, ARP_OP_REQUEST, host->uiHostIp, 0, host->MacAddr, ifnet->MacAddr);
    bd->pktStat.uiSndPktCnt++;
    bd->pktStat.uiSndUnicastCnt++;
    const uint32_t result = ARP_SH_TRANS_PUB_SendArpPacket(&request, &link, ctx);
    ARP_DEBUG_Bd_SendPacket(&request, &link, result, ctx);
    return result != ARP_SEND_NO_WAY;
}

void ARP_NVO3_QuestionLeftList(const ARP_IFNET *gateway, uint32_t hostIp, bool wasSent, ARP_COMP_CB *ctx)
{
    const bool isGateway = gateway->IfPhyType == ARP_IF_VBDIF;
    const ARP_BD_NODE *bd = isGateway ? ARP_BD_GetBD(gateway->VrIndex, gateway->IfVlanID, ctx) : nullptr;
    ARP_BSUPP_NODE *host = bd ? ARP_NVO3_BSUPP_GetNode(bd, hostIp, ctx) : nullptr;
    if (host && host->isListed) {
        host->isListed = false;
        host->detectCount -= !wasSent;
        SetTimer(host, 1, ctx);
    }
}

void ARP_NVO3_DetectL2LocalBSuppTbl(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool isUp = ifnet->IfPhyType == ARP_IF_VBDIF && (ifnet->IfStatus & ARP_IF_PROTOCOL_UP);
    const ARP_BD_NODE *bd = isUp ? ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx) : nullptr;
    if (!bd || !ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        if (ARP_NVO3_BSUPP_IsL2Local(host) && ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, host.uiHostIp, ctx) == 0) {
            host.detectCount = 0;
            host.isAsked = true;
            host.isListed = false;
            host.uiExpireTime = ARP_TIMER_PUB_GetCurSecond() + GATEWAY_PROBES;
            SetTimer(&host, 1, ctx);
        }
    }
}

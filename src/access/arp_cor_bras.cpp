#include "access/arp_cor_bras.h"

#include "access/arp_bras_if.h"
#include "access/arp_bras_ifgroup.h"
#include "access/arp_bras_partner.h"
#include "access/arp_bras_trace.h"
#include "access/arp_bras_user.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/debug_access.h"
#include "dum.h"
#include "frame/arp_bas_timer.h"
#include "frame/cpu.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol_packet.h"

namespace {

/// Tells about the user and interface whose packet or probe is being handled.
void Report(uint32_t code, ARP_COMP_CB *ctx)
{
    ARP_Debug_Bras_Out(code, ctx->bras->current.userIf, ctx->bras->current.user, ctx);
}

/// Finds the user's group, if it is to have one; false when that is missing.
bool ARP_BRAS_PrepareCurBasIfGroup(const ARP_BRAS_USER &user, ARP_COMP_CB *ctx)
{
    ARP_BRAS_IF_GROUP *&group = ctx->bras->current.group;
    group = nullptr;
    if (user.uiIfGroupId == 0 || user.uiIfGroupId == ARP_BRAS_ANY) {
        return true;
    }
    group = ARP_BRAS_FindUserIfGroup(user.uiIfGroupId, ctx);
    return group != nullptr;
}

/// What the current user takes for the MAC of its gateway.
const ARP_MAC &GatewayMac(const ARP_COMP_CB *ctx)
{
    const auto &current = ctx->bras->current;
    return current.group ? current.group->MacAddr : current.userIf->MacAddr;
}

// ---- received packets

bool MaySend(uint32_t ipAddr)
{
    constexpr uint32_t LOOPBACK = 127, MULTICAST = 224;
    return ipAddr != 0 && ipAddr >> 24 != LOOPBACK && ipAddr >> 24 < MULTICAST;
}

/// What is wrong with a packet, as a debug code, or 0.
uint32_t ARP_BRAS_CheckArpPkt(const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    if (const uint32_t code = ARP_PKT_PUB_CheckArpPktHeader(packet, ctx)) {
        ARP_PADS_BuildExcpPacket(ARP_EXCP_ERROR_PACKET, packet, code, ctx);
        return ARP_BRAS_RCV_CHECK_HEAD_ERR;
    }
    if (!MaySend(packet->uiSrcIp)) {
        return ARP_BRAS_RCV_CHECK_SRC_IP_ERR;
    }
    if (ARP_PKT_IsGratuitous(packet)) {
        return ARP_BRAS_RCV_CHECK_SRC_DST_IP_SAME;
    }
    if (packet->aucSrcMac.IsZero() || packet->aucSrcMac.IsGroup()) {
        return ARP_BRAS_RCV_CHECK_SRC_MAC_ERR;
    }
    return packet->aucSrcMac == GatewayMac(ctx) ? uint32_t{ARP_BRAS_RCV_CHECK_SRC_GW_MAC_SAME} : 0;
}

/// Users of one interface and VLAN, the innermost one, need nobody between them.
bool ReachesDirectly(const ARP_BRAS_USER_KEY &own, uint32_t targetIp, ARP_COMP_CB *ctx)
{
    return ARP_BRAS_FindUser({.uiUserIpAddr = targetIp,
                              .uiVrIndex = own.uiVrIndex,
                              .uiVrfIndex = ARP_BRAS_ANY,
                              .uiIfIndex = own.uiIfIndex,
                              .usPeVlan = own.usCeVlan ? ARP_BRAS_ANY_VLAN : own.usPeVlan,
                              .usCeVlan = own.usCeVlan},
                             ctx) != nullptr;
}

bool ARP_BRAS_CanArpProxy(const ARP_BRAS_USER &user, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    if (packet->uiDstIp == user.uiGWIpAddr) {
        Report(ARP_BRAS_CAN_PROXY_REQ_GWIP, ctx);
        return true;
    }
    const uint8_t proxy = ctx->bras->current.userIf->ucProxyEnable;
    if (proxy != ARP_BRAS_PROXY_APART) {
        return proxy == ARP_BRAS_PROXY_ALL;
    }
    const bool isInSubnet = ((packet->uiSrcIp ^ packet->uiDstIp) & user.uiGWIpMask) == 0;
    if (!isInSubnet || ReachesDirectly(user.key, packet->uiDstIp, ctx)) {
        return false;
    }
    Report(ARP_BRAS_CAN_PROXY_IN_SAME_SUBNET, ctx);
    return true;
}

void ARP_BRAS_ProxySendReplyPkt(const ARP_PKT_HDR *request, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const ARP_MAC &gateway = GatewayMac(ctx);
    ARP_PKT_HDR reply;
    ARP_PACKET_Build(&reply, ARP_OP_REPLY, request->uiSrcIp, request->uiDstIp, request->aucSrcMac, gateway);
    const ARP_LINK_INFO back{.uiIfIndex = link->uiIfIndex,
                             .uiWorkIfIndex = link->uiWorkIfIndex,
                             .usCeVid = link->usCeVid,
                             .usPeVid = link->usPeVid,
                             .aucSrcMac = gateway,
                             .aucDstMac = link->aucSrcMac,
                             .usLinkFlags = ARP_LINK_PRIORITY,
                             .uiVrId = link->uiVrId,
                             .ucPePriority = link->ucPePriority,
                             .ucCePriority = link->ucCePriority};
    ARP_SH_TRANS_PUB_SendBrasArpPacket(&reply, &back, ctx);
}

void ARP_BRAS_ProcArpProxy(ARP_BRAS_USER &user, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const bool isReply = packet->usOpCode == ARP_OP_REPLY;
    const ARP_TRACE_USER_INFO info{.uiVrId = link->uiVrId,
                                   .uiIpAddr = packet->uiSrcIp,
                                   .uiDstIp = packet->uiDstIp,
                                   .usCeVid = link->usCeVid,
                                   .usPeVid = link->usPeVid,
                                   .MacAddr = packet->aucSrcMac,
                                   .aucDstMac = packet->aucDstMac};
    ARP_Trace_Out(isReply ? ARP_TRACE_REPLY : ARP_TRACE_REQUEST, info, ctx);
    if (isReply) {
        Report(ARP_BRAS_RCV_REPLY_NOT_PROXY, ctx);
        return;
    }
    user.uiRecvArpReqTime = ARP_TIMER_PUB_GetCurSecond();
    if (ARP_BRAS_CanArpProxy(user, packet, ctx)) {
        ARP_BRAS_ProxySendReplyPkt(packet, link, ctx);
    } else {
        Report(ARP_BRAS_RCV_CAN_NOT_PROXY, ctx);
    }
}

// ---- probes

bool ARP_BRAS_UserNeedDetect(ARP_BRAS_USER &user, ARP_COMP_CB *ctx)
{
    constexpr uint32_t GRACE = 5, MOST_FREQUENT = 39;  // seconds
    constexpr uint8_t OVERLOADED = 4;
    if (user.uiRecvArpReqTime != 0 &&
        ARP_TIMER_PUB_GetCurSecond() - user.uiRecvArpReqTime <= user.usDetectInterval + GRACE) {
        Report(ARP_BRAS_DETECT_NOT_NEED_RCV_PKT, ctx);
        return false;
    }
    if (user.uiDetectSkipNum != 0 && user.uiDetectSkipNum != 0xFFFFFFFF) {
        user.uiDetectSkipNum--;
        return false;
    }
    if (user.ucDetectDeny != 1 && user.usDetectInterval <= MOST_FREQUENT &&
        ctx->bras->current.userIf->ucDetectAdjustSysState == 1 && ctx->cpu->CpuOverState == OVERLOADED) {
        Report(ARP_BRAS_DETECT_NOT_NEED_SLOW_DETECT, ctx);
        user.ucDetectDeny = 1;
        return false;
    }
    user.ucDetectDeny = 0;
    return true;
}

uint32_t ARP_BRAS_UserSendRequestPkt(const ARP_BRAS_USER &user, ARP_COMP_CB *ctx)
{
    const ARP_BRAS_USER_KEY &key = user.key;
    const ARP_MAC &gateway = GatewayMac(ctx);
    ARP_PKT_HDR request;
    ARP_PACKET_Build(&request, ARP_OP_REQUEST, key.uiUserIpAddr, user.uiGWIpAddr, user.MacAddr, gateway);
    const ARP_LINK_INFO link{.uiIfIndex = key.uiIfIndex,
                             .uiWorkIfIndex = ctx->bras->current.userIf->uiMainIfIndex,
                             .usCeVid = key.usCeVlan,
                             .usPeVid = key.usPeVlan,
                             .aucSrcMac = gateway,
                             .aucDstMac = user.MacAddr.IsZero() ? ARP_MAC_BROADCAST : user.MacAddr,
                             .usLinkFlags = ARP_LINK_PRIORITY,
                             .uiVrId = key.uiVrIndex,
                             .ucPePriority = user.ucPePriority,
                             .ucCePriority = user.ucCePriority};
    return ARP_SH_TRANS_PUB_SendBrasArpPacket(&request, &link, ctx);
}

void ARP_BRAS_UserDetectTimeOut(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_BRAS_USER &user = *reinterpret_cast<ARP_BRAS_USER *>(argument);
    ctx->bras->current = {.userIf = ARP_BRAS_FindUserIf(user.key.uiIfIndex, ctx), .user = &user};
    if (user.usDetectFailNum >= user.usDetectTimes) {
        constexpr uint32_t FIXED = 2;
        Report(ARP_BRAS_DETECT_FAIL_REACH_MAX, ctx);
        DumCollectLibDataTriggerByPid(ctx->bras->collect, ARP_DUM_USER, user.uiOwnerId, &user, FIXED);
        user.usDetectFailNum += user.usDetectFailNum == user.usDetectTimes;
        return;
    }
    if (!ctx->bras->current.userIf || !ARP_BRAS_PrepareCurBasIfGroup(user, ctx) ||
        !ARP_BRAS_UserNeedDetect(user, ctx)) {
        return;
    }
    Report(ARP_BRAS_DETECT_TO_SEND_REQUEST, ctx);
    if (ARP_BRAS_UserSendRequestPkt(user, ctx) != ARP_SEND_NO_WAY) {  // else nobody was asked
        user.usDetectFailNum++;
    }
}

void ARP_BRAS_DetectByUser(ARP_BRAS_USER &user, uint32_t command, ARP_COMP_CB *ctx)
{
    constexpr uint32_t START = 0, STOP = 0xFFFFFFFF;
    user.usDetectFailNum = 0;
    user.uiDetectSkipNum = command;
    if (command == START) {
        ARP_Trace_OutUser(ARP_TRACE_DETECT, user, 0, ctx);
        ARP_BRAS_StartDetect(&user, ctx);
    } else if (command == STOP) {
        ARP_Trace_OutUser(ARP_TRACE_DETECT, user, 1, ctx);
        ARP_BRAS_StopDetect(&user, ctx);
    } else {
        user.uiRecvArpReqTime = ARP_TIMER_PUB_GetCurSecond();
    }
}

}  // namespace

uint32_t ARP_BRAS_ProcArpPkt(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (ctx->bras->userIfs.count == 0) {
        return ARP_RESULT_FAIL;  // no access users on this device
    }
    ARP_BRAS_USER_IF *userIf = packet && link ? ARP_BRAS_FindUserIf(link->uiIfIndex, ctx) : nullptr;
    if (!userIf) {
        return ARP_RESULT_FAIL;
    }
    ARP_Debug_Bras_Packet(link->uiVrId, userIf, ARP_DEBUG_RECEIVED, packet, ctx);
    ARP_BRAS_USER *user = ARP_BRAS_FindUser({.uiUserIpAddr = packet->uiSrcIp,
                                             .uiVrIndex = link->uiVrId,
                                             .uiVrfIndex = ARP_BRAS_ANY,
                                             .uiIfIndex = link->uiIfIndex,
                                             .usPeVlan = link->usPeVid,
                                             .usCeVlan = link->usCeVid},
                                            ctx);
    ctx->bras->current = {.userIf = userIf, .user = user};
    if (!user) {
        Report(ARP_BRAS_RCV_SRC_USER_NOT_EXIST, ctx);
        return ARP_RESULT_OK;
    }
    if (!ARP_BRAS_PrepareCurBasIfGroup(*user, ctx)) {
        return ARP_RESULT_OK;
    }
    if (const uint32_t fault = ARP_BRAS_CheckArpPkt(packet, ctx)) {
        Report(fault, ctx);
        Report(ARP_BRAS_RCV_CHECK_FAIL, ctx);
        return ARP_RESULT_OK;
    }
    if (!user->MacAddr.IsZero() && packet->aucSrcMac != user->MacAddr) {  // an unknown one fits any sender
        Report(ARP_BRAS_RCV_SRC_USER_MAC_DIFFER, ctx);
        return ARP_RESULT_OK;
    }
    user->usDetectFailNum = 0;
    ARP_BRAS_ProcArpProxy(*user, packet, link, ctx);
    return ARP_RESULT_OK;
}

void ARP_BRAS_StartDetect(ARP_BRAS_USER *user, ARP_COMP_CB *ctx)
{
    if (user->usDetectTimes != 0 && user->usDetectInterval != 0 && !user->uiDetectTimer.Running()) {
        ARP_TIMER_PUB_LocalTwl_SetBrasTimer(user->usDetectInterval, ARP_BRAS_UserDetectTimeOut,
                                            reinterpret_cast<uintptr_t>(user), 0, ARP_TIMER_PERIODIC,
                                            &user->uiDetectTimer, ctx);
    }
}

void ARP_BRAS_StopDetect(ARP_BRAS_USER *user, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&user->uiDetectTimer, ctx);
}

uint32_t ARP_BRAS_RcvUserDetect(WireReader item, uint32_t sender, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ALL_USERS = 0xFFFFFFFF;
    ARP_BRAS_USER told{.key = ARP_BRAS_ReadKey(item, 4, 20)};
    const uint32_t command = item.U32(24);
    const auto report = [&](uint32_t code) {
        ARP_Debug_Bras_Out(code, ARP_BRAS_FindUserIf(told.key.uiIfIndex, ctx), &told, ctx);
    };
    report(ARP_BRAS_CLEAR_USER_COUNT);
    if (told.key.uiUserIpAddr == ALL_USERS) {
        for (ARP_BRAS_USER &user : ARP_LIST_Each<&ARP_BRAS_USER::ownerLink>(ARP_BRAS_GetBumCB(sender, ctx)->users)) {
            ARP_BRAS_DetectByUser(user, command, ctx);
        }
        return ARP_RESULT_OK;
    }
    ARP_BRAS_USER *user = ARP_BRAS_FindUser(told.key, ctx);
    if (!user) {
        report(ARP_BRAS_CLEAR_USER_COUNT_NOT_EXIST);
        return ARP_RESULT_FAIL;
    }
    ARP_BRAS_DetectByUser(*user, command, ctx);
    return ARP_RESULT_OK;
}

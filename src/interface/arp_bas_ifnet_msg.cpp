#include "interface/arp_bas_ifnet_msg.h"

#include <algorithm>
#include <utility>

#include "access/arp_bas_nat.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/gateway_users.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/address_claims.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_sec_suppresser.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_update.h"
#include "table/arp_bas_vr.h"

/// An interface that changed its MAC a short time ago.
struct ARP_IF_MAC_UPD_NODE {
    ARP_LINK link;
    uint32_t ifIndex;
    uintptr_t timer;
    uint64_t sentAt;  // milliseconds
};

namespace {

constexpr uint32_t MAC_NULL = 0x20001;
constexpr uint32_t MAC_IP_CONFLICT_MAC_CHANGED = 1;
constexpr uint32_t FIRST_MAC_DELAY = 100, MAC_INTERVAL = 500, MAC_FORGOTTEN = 2000;  // milliseconds
constexpr uint32_t MAX_ANNOUNCEMENTS = 500;                                          // a second
constexpr uint32_t PAUSE_AFTER_FIRST = 10;                                           // seconds
constexpr uint8_t GRA_ON = 1, GRA_OFF = 3;
constexpr uint16_t NOTED_ROUNDS = 296;  // the first rounds of an administrative interface go to the black box

using MacUpdates = ARP_LIST_Each<&ARP_IF_MAC_UPD_NODE::link>;
using Policies = ARP_LIST_Each<&ARP_IF_POLICY::link>;

void Note(uint32_t ifIndex, const ARP_Text<128> &text, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", text.text);
    ARP_Debug_EventText(ifIndex, 0, 0, ctx, "%s", text.text);
}

uint64_t Now()
{
    return ZEL_GetUptimeMillSec();
}

bool IsOwnAddress(const ARP_IF_POLICY &policy)
{
    return policy.policyType == ARP_POLICY_TYPE_IF && policy.matchType == ARP_POLICY_MATCH_ADDRESS;
}

bool IsConfiguredVip(const ARP_IFNET *ifnet, const ARP_IF_POLICY &policy)
{
    uint8_t vrrpId;
    return ARP_POLICY_CheckVipByIPAddr(ifnet, policy.ipAddr, &vrrpId, nullptr);
}

/// An administrative interface stays silent about its MAC unless the device is being upgraded in service.
void AnnounceMac(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET_IsManagement(ifnet) && ctx->ifnet->issuState == 0 && ctx->ifnet->subIssuState == 0) {
        return;
    }
    ARP_IFNET_WaitSendGratisArp(ifnet, ctx);
}

void AfterInterval(uintptr_t record, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *update = reinterpret_cast<ARP_IF_MAC_UPD_NODE *>(record);
    update->timer = 0;
    Note(update->ifIndex,
         ARP_Text<128>("ARP_IFNET_MacChgWaitSendTimeOut:MAC Change Proc, ifIndex=%u.", update->ifIndex), ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(update->ifIndex, ctx);
    if (!ifnet) {
        Note(update->ifIndex,
             ARP_Text<128>("ARP_IFNET_MacChgWaitSendTimeOut:Search pstIf fail, ifIndex=%u", update->ifIndex), ctx);
        return;
    }
    update->sentAt = Now();
    AnnounceMac(ifnet, ctx);
}

void StartInterval(ARP_IF_MAC_UPD_NODE *update, ARP_COMP_CB *ctx)
{
    if (update->timer == 0) {
        ARP_TIMER_PUB_SetMsTimer(MAC_INTERVAL, AfterInterval, reinterpret_cast<uintptr_t>(update), 0, ARP_TIMER_ONCE,
                                 &update->timer, ctx);
    }
}

void AfterFirstDelay(uintptr_t record, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *update = reinterpret_cast<ARP_IF_MAC_UPD_NODE *>(record);
    update->timer = 0;
    Note(update->ifIndex, ARP_Text<128>("ARP_IFNET_MacChangeProc:MAC Change Proc,IfIndex = %u.", update->ifIndex), ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(update->ifIndex, ctx);
    if (!ifnet) {
        Note(update->ifIndex,
             ARP_Text<128>("ARP_IFNET_MacChangeProc:Search pstIfnet fail, uiIfIndex = %u", update->ifIndex), ctx);
        return;
    }
    AnnounceMac(ifnet, ctx);
    update->sentAt = Now();
    StartInterval(update, ctx);
}

void Forget(ARP_IF_MAC_UPD_NODE &update, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(update.ifIndex, ctx)) {
        ifnet->macUpdate = nullptr;
    }
    ARP_TIMER_PUB_RemoveMsTimer(&update.timer, ctx);
    ARP_LIST_Free<&ARP_IF_MAC_UPD_NODE::link>(ctx->ifnet->macUpdates, update);
}

void AnnounceMacInTime(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = ifnet->IfIndex;
    ARP_IF_MAC_UPD_NODE *update = ifnet->macUpdate;
    if (!update) {
        update = ARP_New<ARP_IF_MAC_UPD_NODE>(ARP_MEM_MAIN, ctx);
        if (!update) {
            Note(ifIndex, ARP_Text<128>("ARP_IFNET_MacChangeDelayProc:create MacUpdInfo fail,uiIfIndex = %u.", ifIndex),
                 ctx);
            AnnounceMac(ifnet, ctx);  // now or never
            return;
        }
        ifnet->macUpdate = update;
        update->ifIndex = ifIndex;
        update->sentAt = Now();
        ARP_LIST_AddFirst(ctx->ifnet->macUpdates, update->link);
        Note(ifIndex, ARP_Text<128>("ARP_IFNET_MacChangeDelayProc:create time,ifIndex =%u.", ifIndex), ctx);
        ARP_TIMER_PUB_SetMsTimer(FIRST_MAC_DELAY, AfterFirstDelay, reinterpret_cast<uintptr_t>(update), 0,
                                 ARP_TIMER_ONCE, &update->timer, ctx);
        return;
    }
    const uint64_t passed = Now() - update->sentAt;
    if (passed < MAC_INTERVAL) {
        Note(ifIndex, ARP_Text<128>("Gratic pkt interval=%u < 500ms, so not send", static_cast<uint32_t>(passed)), ctx);
        StartInterval(update, ctx);
        return;
    }
    if (!ARP_IFNET_IsManagement(ifnet)) {
        ARP_Debug_EventText(ifIndex, 0, 0, ctx, "ARP_IFNET_MacChangeProc:send packet, uiIfIndex = %u.", ifIndex);
    }
    AnnounceMac(ifnet, ctx);
    update->sentAt = Now();
}

void ForgetOldUpdates(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    for (ARP_IF_MAC_UPD_NODE &update : MacUpdates(ctx->ifnet->macUpdates)) {
        if (Now() - update.sentAt > MAC_FORGOTTEN) {
            Note(update.ifIndex, ARP_Text<128>("Delete mac update node by time out, ifIndex=%u", update.ifIndex), ctx);
            Forget(update, ctx);
        }
    }
}

/// The interface's own entry of an address gets the new MAC, and who keeps a copy learns of it.
void UpdateOwnEntry(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_IF, 0};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx);
    if (!entry) {
        return;
    }
    entry->MacAddr = ifnet->MacAddr;
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER | ARP_TABLE_FollowersOfNew(entry, ifnet, ctx), ifnet, ctx);
}

/// Some interfaces are announced again and again, in case their peers come up later.
uint16_t RoundsOf(const ARP_IFNET &ifnet)
{
    switch (ifnet.IfType) {
    case 26:
    case 33:
    case 62:
        return 300;
    case 94:
        return 12;
    default:
        return 1;
    }
}

void StartRound(ARP_IFNET *ifnet, uint32_t seconds, ARP_TIMER_PROC round, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(seconds, round, reinterpret_cast<uintptr_t>(ifnet), 0, ARP_TIMER_ONCE, &ifnet->waitSendTimer,
                           ctx);
    if (!ifnet->waitSendTimer) {
        ifnet->WaitSendNum = 0;  // the VR announces only interfaces that don't do it themselves
    }
}

/// Counts a round; false after the last one.
bool HasMoreRounds(ARP_IFNET *ifnet)
{
    return ifnet->WaitSendNum != 0 && --ifnet->WaitSendNum != 0;
}

/// Until there is a pipe to send on, no round is used up.
void AnnounceRound(uintptr_t record, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *ifnet = reinterpret_cast<ARP_IFNET *>(record);
    ifnet->waitSendTimer = 0;
    if (ARP_PIPE_GetLLAPipeId(ctx) == ARP_PIPE_NONE) {
        ifnet->WaitSendNum = RoundsOf(*ifnet);
    } else {
        ARP_IFNET_SendGratisPktByIf(ifnet, ctx);
        if (!HasMoreRounds(ifnet)) {
            return;
        }
    }
    StartRound(ifnet, 1, AnnounceRound, ctx);
}

void AnnounceFirstRound(uintptr_t record, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *ifnet = reinterpret_cast<ARP_IFNET *>(record);
    ifnet->waitSendTimer = 0;
    if (ARP_PIPE_GetLLAPipeId(ctx) != ARP_PIPE_NONE) {
        ARP_IFNET_SendGratisPktByIf(ifnet, ctx);
    }
    if (HasMoreRounds(ifnet)) {
        StartRound(ifnet, PAUSE_AFTER_FIRST, AnnounceRound, ctx);
    }
}

void BeginRounds(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ifnet->WaitSendNum = RoundsOf(*ifnet);
    ARP_TIMER_PUB_RemoveTimer(&ifnet->waitSendTimer, ctx);
}

bool IsCapReached(const ARP_COMP_CB *ctx)
{
    return ctx->ifnet->graSent >= MAX_ANNOUNCEMENTS;
}

/// An interrupted round goes on after a second or two, which differs from device to device.
void Pause(uintptr_t timer, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_ResetTimer(timer, std::max(ARP_IFNET_RAND(3, ctx), 1U), ctx);
}

void Announce(ARP_IFNET *ifnet, const ARP_IF_POLICY &policy, bool withVirtualMac, ARP_COMP_CB *ctx)
{
    ifnet->GraSendReason = ARP_GRA_PERIODIC;
    const bool isVirtual = withVirtualMac && policy.policyType == ARP_POLICY_TYPE_VRRP;
    ARP_PROTOCOL_PUB_SendGratisPkt(ifnet, policy.ipAddr, isVirtual ? policy.mac : ifnet->MacAddr, ctx);
    ctx->ifnet->graSent += std::max(ARP_SEC_SUPP_GET_SameCnt(ifnet, ctx), 1U);
}

/// Announces the addresses above `after` that are wanted. Stops at the cap and gives the address reached; else 0.
template <class Wanted>
uint32_t AnnounceAddresses(ARP_IFNET *ifnet, uint32_t after, bool withVirtualMac, Wanted wanted, ARP_COMP_CB *ctx)
{
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (policy.ipAddr <= after || !wanted(policy)) {
            continue;
        }
        const uint32_t ipAddr = policy.ipAddr;
        Announce(ifnet, policy, withVirtualMac, ctx);
        if (IsCapReached(ctx)) {
            return ipAddr;
        }
    }
    return 0;
}

/// Interfaces that the VR announces: not those that do it themselves, still come up, or are switched off.
bool IsAnnouncedByVr(const ARP_IFNET *ifnet, const ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (ifnet->VrIndex != vr->vrId || ifnet->WaitSendNum != 0 || !ARP_IFNET_IsUp(ifnet, ctx)) {
        return false;
    }
    const bool isAdmin = ARP_IFNET_IsManagement(ifnet);
    if (isAdmin ? !ARP_Common_IsUkt(ctx) : !ARP_VR_IsGratSndEnable(vr->vrId, ctx)) {
        return false;
    }
    const ARP_IFNET_GRA_CFG *settings = ifnet->announcements;
    return !settings || (settings->GraFlag != GRA_ON && settings->GraFlag != GRA_OFF);
}

void StopRounds(ARP_IFNET_GRA_CFG &settings, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&settings.TimerId, ctx);
    settings.IpAddress = 0;
    settings.isPaused = false;
}

/// Starts, stops or removes the periodic packets as the settings and the interface's state say.
uint32_t Follow(ARP_IFNET_GRA_CFG *settings, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(settings->ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    if (settings->GraFlag != GRA_ON && settings->GraFlag != GRA_OFF) {
        ARP_IFNET_RemoveIfGraCfg(ifnet, ctx);
    } else if (settings->GraFlag == GRA_OFF || settings->GraInterval == 0 || !ARP_IFNET_IsUp(ifnet, ctx) ||
               (ifnet->IfStatus & ARP_IF_SWITCHED_OFF)) {
        StopRounds(*settings, ctx);
    } else {
        ARP_TIMER_PUB_SetTimer(settings->GraInterval, ARP_IFNET_GraSend_TimeOut, reinterpret_cast<uintptr_t>(settings),
                               0, ARP_TIMER_PERIODIC, &settings->TimerId, ctx);
    }
    return 0;
}

}  // namespace

uint32_t ARP_IFNET_RealUpdateMAC_Init(ARP_COMP_CB *ctx)
{
    return ARP_TIMER_PUB_CreateTimer(1, ForgetOldUpdates, 0, 0, ARP_TIMER_PERIODIC, &ctx->ifnet->macUpdateTimer, ctx);
}

uint32_t ARP_IFNET_RealUpdateMAC_DeInit(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ctx->ifnet->macUpdateTimer, ctx);
    ARP_IFNET_ForgetMacUpdates(ctx);
    return 0;
}

uint32_t ARP_IFNET_MacChange(uint32_t ifIndex, const ARP_MAC *mac, ARP_COMP_CB *ctx)
{
    if (!mac) {
        return MAC_NULL;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return ARP_IFNET_UNKNOWN;
    }
    if (ifnet->MacAddr == *mac) {
        return 0;
    }
    ARP_PROTOCOL_FUNC_RmMacConflictNodeByMac(ifnet, ifnet->MacAddr, ctx);
    ifnet->MacAddr = *mac;
    ARP_PROTOCOL_FUNC_RmMacIpConflictNodeByIf(ifnet, MAC_IP_CONFLICT_MAC_CHANGED, ctx);
    for (ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (policy.policyType != ARP_POLICY_TYPE_VRRP) {
            policy.mac = *mac;
        }
        if (IsOwnAddress(policy)) {
            UpdateOwnEntry(ifnet, policy.ipAddr, ctx);
        }
    }
    ARP_TABLE_FlushToEumForMacChange(ifnet, ctx);
    if (ifnet->policies.count != 0 && ARP_HA_IsPrimaryState(ctx) && ARP_IFNET_IsUp(ifnet, ctx)) {
        ifnet->GraSendReason = ARP_GRA_OTHER;
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Receive ARP_IFNET_MacChange");
        AnnounceMacInTime(ifnet, ctx);
        ARP_BAS_NAT_IfnetUp_SendGra(ifnet, ctx);
    }
    ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_BASIC, 0, nullptr, ctx);
    return 0;
}

void ARP_IFNET_ForgetMacUpdates(ARP_COMP_CB *ctx)
{
    for (ARP_IF_MAC_UPD_NODE &update : MacUpdates(ctx->ifnet->macUpdates)) {
        Forget(update, ctx);
    }
}

void ARP_IFNET_StepUp(ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ARP_BAS_NAT_IfnetUp_SendGra(&ifnet, ctx);
    }
}

void ARP_IFNET_StepDown(ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ARP_IFNET_ResetSendTimer(&ifnet, ctx);
        ARP_COR_NAT_ProcIfStateOrDel(ifnet.IfIndex, ifnet.VrIndex, ctx);
        ARP_VLINK_VIPDETCT_Stop(&ifnet, ctx);
    }
    ctx->ifnet->natGraWaits = false;
}

void ARP_IFNET_DeleteMacUpdNode(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->macUpdate) {
        Note(ifnet->IfIndex, ARP_Text<128>("Delete mac update node by ifIndex = %u", ifnet->IfIndex), ctx);
        Forget(*ifnet->macUpdate, ctx);
    }
}

void ARP_IFNET_WaitSendGratisArp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    BeginRounds(ifnet, ctx);
    AnnounceRound(reinterpret_cast<uintptr_t>(ifnet), 0, ctx);
}

void ARP_IFNET_WaitSendGratisArpForTime(ARP_IFNET *ifnet, uint32_t seconds, ARP_COMP_CB *ctx)
{
    BeginRounds(ifnet, ctx);
    StartRound(ifnet, seconds, AnnounceRound, ctx);
}

void ARP_IFNET_WaitSendGratisArpForODUK(ARP_IFNET *ifnet, uint32_t seconds, ARP_COMP_CB *ctx)
{
    BeginRounds(ifnet, ctx);
    StartRound(ifnet, seconds, AnnounceFirstRound, ctx);
}

void ARP_IFNET_ResetSendTimer(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ifnet->waitSendTimer, ctx);
    ifnet->WaitSendNum = 0;
}

void ARP_IFNET_SendGratisPktByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool noted = ARP_IFNET_IsManagement(ifnet) && ifnet->WaitSendNum >= NOTED_ROUNDS;
    for (const ARP_IF_POLICY &policy : Policies(ifnet->policies)) {
        if (!IsOwnAddress(policy) || IsConfiguredVip(ifnet, policy)) {
            continue;
        }
        if (noted) {
            const uint32_t pid = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_IFM, ctx->LrID, 0, ctx);
            ARP_MNT_BB_AddBBoxNode(ARP_BB_GRATIS_SEND, pid, &ifnet->IfIndex, sizeof ifnet->IfIndex, &policy.ipAddr,
                                   sizeof policy.ipAddr, ctx);
        }
        ARP_PROTOCOL_PUB_SendGratisPkt(ifnet, policy.ipAddr, ifnet->MacAddr, ctx);
    }
}

void ARP_IFNET_GraSend_TimeOut(uintptr_t record, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *settings = reinterpret_cast<ARP_IFNET_GRA_CFG *>(record);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(settings->ifIndex, ctx);
    if (!ifnet || !ARP_IFNET_IsUp(ifnet, ctx)) {
        return;
    }
    const auto wanted = [&](const ARP_IF_POLICY &policy) {
        return policy.matchType == ARP_POLICY_MATCH_ADDRESS && !IsConfiguredVip(ifnet, policy);
    };
    const bool wasPaused = settings->isPaused;
    if (!IsCapReached(ctx)) {
        settings->IpAddress = AnnounceAddresses(ifnet, settings->IpAddress, true, wanted, ctx);
    }
    settings->isPaused = IsCapReached(ctx);
    if (settings->isPaused) {
        Pause(settings->TimerId, ctx);
    } else if (wasPaused) {
        ARP_TIMER_PUB_ResetTimer(settings->TimerId, settings->GraInterval, ctx);
    }
}

void ARP_IFNET_WaitSndGrat_TimeOut(uintptr_t record, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *vr = reinterpret_cast<ARP_VR_NODE *>(record);
    const bool ukt = ARP_Common_IsUkt(ctx);
    const uint32_t firstIfIndex = vr->graResumeIf, after = vr->graResumeIp;
    for (ARP_IFNET *ifnet = ARP_IFNET_TREE::AtOrAfter(ctx->ifnet->interfaces, firstIfIndex); ifnet;
         ifnet = ARP_IFNET_TREE::Next(ctx->ifnet->interfaces, *ifnet)) {
        if (!IsAnnouncedByVr(ifnet, vr, ctx)) {
            continue;
        }
        const auto wanted = [&](const ARP_IF_POLICY &policy) {
            return ukt ? IsOwnAddress(policy)
                       : policy.matchType == ARP_POLICY_MATCH_ADDRESS && !IsConfiguredVip(ifnet, policy);
        };
        const uint32_t done = ifnet->IfIndex == firstIfIndex ? after : 0;
        const uint32_t reached = IsCapReached(ctx) ? done : AnnounceAddresses(ifnet, done, !ukt, wanted, ctx);
        if (IsCapReached(ctx)) {
            vr->graResumeIf = ifnet->IfIndex;
            vr->graResumeIp = reached;
            Pause(vr->graTimer, ctx);
            return;
        }
    }
    if (firstIfIndex != 0) {
        vr->graResumeIf = vr->graResumeIp = 0;
        ARP_TIMER_PUB_ResetTimer(vr->graTimer, vr->InterVal, ctx);
    }
}

bool ARP_IFNET_CheckIfGraSendFlag(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_Common_IsDC(ctx)) {
        return true;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return false;
    }
    if (ifnet->SendGraArpFlag != 0 || !ARP_POLICY_CheckIpAddrBelongVrrpAddr(ifnet, ipAddr, ctx)) {
        return true;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(ifnet->VrIndex, ctx);
    if (!vr) {
        return false;
    }
    const ARP_IFNET_GRA_CFG *settings = ifnet->announcements;
    if (ARP_BAS_NAT_IsGraIf(vr, ifIndex) || !settings || settings->GraFlag != GRA_OFF) {
        return true;
    }
    ARP_Debug_EventText(ifIndex, 0, ifnet->VrIndex, ctx,
                        "The interface can't send Gratuitus-ARP. IfIndex = %u,GraEnableCfg = %u", ifIndex,
                        settings->GraFlag);
    ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_DISCARDGRATISARP, ctx);
    if (ARP_PKT_STAT *counters = ARP_IFNET_GetPktStat(ifnet, ctx)) {
        ARP_STAT_Pkt_Stat(counters, ARP_PKT_STAT_DISCARDGRATISARP, ctx);
    }
    return false;
}

uint32_t ARP_IFNET_SetIfGraCfg(ARP_IFNET *ifnet, uint32_t flag, uint32_t interval, ARP_COMP_CB *ctx)
{
    ARP_IFNET_GRA_CFG *&settings = ifnet->announcements;
    if (!settings) {
        ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(ifnet->VrIndex, ctx);
        settings = vr ? ARP_New<ARP_IFNET_GRA_CFG>(ARP_MEM_IFNET, ctx) : nullptr;
        if (!settings) {
            return 0;
        }
        settings->ifIndex = ifnet->IfIndex;
        settings->vr = vr;
        ARP_LIST_AddFirst(vr->ifGraCfgs, settings->link);
    }
    settings->GraFlag = flag;
    settings->GraInterval = interval;
    return Follow(settings, ctx);
}

void ARP_IFNET_Update_IfGraTimer(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->announcements) {
        Follow(ifnet->announcements, ctx);
    }
}

void ARP_IFNET_SetIfGraTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET_GRA_CFG &settings : ARP_LIST_Each<&ARP_IFNET_GRA_CFG::link>(vr->ifGraCfgs)) {
        Follow(&settings, ctx);
    }
}

void ARP_IFNET_StopIfGraTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET_GRA_CFG &settings : ARP_LIST_Each<&ARP_IFNET_GRA_CFG::link>(vr->ifGraCfgs)) {
        StopRounds(settings, ctx);
    }
}

void ARP_IFNET_RemoveIfGraCfg(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET_GRA_CFG *settings = std::exchange(ifnet->announcements, nullptr)) {
        ARP_TIMER_PUB_RemoveTimer(&settings->TimerId, ctx);
        ARP_LIST_Free<&ARP_IFNET_GRA_CFG::link>(settings->vr->ifGraCfgs, *settings);
    }
}

void ARP_IFNET_DestoryIfGraCfg(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET_GRA_CFG &settings : ARP_LIST_Each<&ARP_IFNET_GRA_CFG::link>(vr->ifGraCfgs)) {
        if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(settings.ifIndex, ctx)) {
            ARP_IFNET_RemoveIfGraCfg(ifnet, ctx);
        }
    }
}

#include "protocol/probing.h"

#include <algorithm>

#include "backup/arp_cor_bim.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/cpu.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/gateway_users.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/own_packets.h"
#include "security/arp_whitelist_base.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_semitbl.h"
#include "table/arp_bas_table_update.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"

namespace {

constexpr uint32_t RETRY = 1;                // second
constexpr uint16_t PENALISED_FAKE_TIME = 3;  // the default life of incomplete entries grows with every miss
constexpr uint8_t ONLY_UNICAST = 1;          // ArpProbeMode

/// What the steps of one time-out share. `detect` is adjusted to the entry.
struct Timeout {
    ARP_TBL_ENTRY *entry;
    ARP_IFNET *ifnet;
    ARP_IF_DETECT_INFO detect;
    ARP_COMP_CB *ctx;
};

void RetrySoon(const Timeout &timeout)
{
    ARP_TABLE_UpdateTableTimer(timeout.entry, RETRY, ARP_TIMER_PUB_GetCurSecond(), timeout.ctx);
}

bool IsShort(const ARP_TBL_ENTRY *entry)
{
    return (entry->TblControlFlag & ARP_TBL_CONTROL_SHORT) != 0;
}

/// True while a probe waits in the VR's constant-rate list. One that was lost with the list does not count.
bool IsProbeListed(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!(entry->TblControlFlag & ARP_TBL_CONTROL_CONST_SEND)) {
        return false;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(entry->key.VrIndex, ctx);
    if (vr && vr->constSend) {
        return true;
    }
    entry->TblControlFlag &= static_cast<uint8_t>(~ARP_TBL_CONTROL_CONST_SEND);
    return false;
}

// ---- entries that end without a probe

/// After a restart ports may come up before the interface above them. Its hosts are let alone for a while: their time
/// begins anew then.
bool WaitsForInterface(const Timeout &timeout)
{
    const auto &[entry, ifnet, detect, ctx] = timeout;
    return ARP_BIM_IsAwaited(ifnet, ctx) && !ARP_IFNET_IsInterworking(ifnet->ceLocal) && entry->DelFlag != 1 &&
           !ARP_ENTRY_IsIncomplete(entry);
}

bool ARP_PROTOCOL_PUB_ProcTimeoutExpire(const Timeout &timeout)
{
    const auto &[entry, ifnet, detect, ctx] = timeout;
    const char *reason = nullptr;
    if (entry->DelFlag == 1) {
        reason = "ifindex %d, fast expire arp entry as Entry waiting to delete";
    } else if (entry->key.ArpType == ARP_TBL_TYPE_BACKUP) {
        reason = "ifindex %d, fast expire backup arp entry";
    } else if (!ARP_IFNET_IsUp(ifnet, ctx) && !ARP_IFNET_IsInterworking(ifnet->ceLocal)) {
        reason = "ifindex %d, ifnet down and l2vpn interwork not enable, fast expire arp entry";
    }
    if (reason && ARP_Debug_IsDgbOpen(ifnet, nullptr, nullptr, ARP_DEBUG_PROCESS, ifnet->VrIndex, ctx)) {
        char text[128];
        ARP_TextWriter(text, sizeof text).Add(reason, ifnet->IfIndex);
        ARP_Debug_Process(ifnet, nullptr, nullptr, entry->key.IpAddr, "TimeoutExpire", text, ifnet->VrIndex, ctx);
    }
    return reason != nullptr;
}

void ARP_PROTOCOL_PUB_ProcTimeoutForFakeArp(const Timeout &timeout)
{
    constexpr uint32_t REPORTED_FAILURES = 10;
    const auto &[entry, ifnet, detect, ctx] = timeout;
    if (!ARP_SH_TRANS_PUB_CheckPktSendFail(ctx)) {
        entry->FakeFailCnt = 0;
        ARP_TABLE_ExpireTable(entry, ctx);
        return;
    }
    // The request could not even leave: the address gets another chance.
    ARP_TABLE_UpdateTableTimer(entry, detect.ArpFakeTime, ARP_TIMER_PUB_GetCurSecond() + detect.ArpFakeTime, ctx);
    entry->FakeFailCnt++;
    if (entry->FakeFailCnt == REPORTED_FAILURES) {
        ARP_PADS_BuildExcpNode(ARP_EXCP_FAKEARP_EXP, ARP_PADS_START,
                               {ifnet->IfIndex, entry->key.IpAddr, REPORTED_FAILURES}, ctx);
    }
}

/// True when the table is so full that entries age although nobody probes them.
bool ARP_PROTOCOL_PRI_IsForceDetect(const ARP_COMP_CB *ctx)
{
    const uint64_t used = uint64_t{ARP_TABLE_GetDynEntryNum(ctx)} + ARP_TABLE_GetBackupEntryNum(ctx) +
                          ARP_TABLE_GetRemoteEntryNum(ctx) + ARP_TABLE_GetRedirectEntryNum(ctx);
    return used >= uint64_t{ARP_TABLE_GetExpirePercent(ctx)} * ARP_TABLE_GetMaxDynEntryNum(ctx) / 100;
}

/// The hosts of management ports are probed whatever the switch says, where the product wants it.
bool IsProbedManagement(const ARP_IFNET *ifnet, const ARP_COMP_CB *ctx)
{
    return ctx->spec->word[ARP_SPEC_PROBE_MANAGEMENT] != 0 && ARP_IFNET_IsManagement(ifnet);
}

/// False while the last probe may still be on its way: it waits to be sent, or was sent only now.
bool ARP_PROTOCOL_PUB_IsNeedExpireForConstantSnd(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ANSWER_TIME = 500;  // milliseconds
    return !IsProbeListed(entry, ctx) &&
           (entry->ConstSendCnt == 0 ||
            ARP_COMMON_TimeCmp(entry->ConstSendCnt, ctx->timer->lastTimeLow, ANSWER_TIME) != 0);
}

void ARP_PROTOCOL_PUB_ProcTimeoutProbeOver(const Timeout &timeout)
{
    const auto &[entry, ifnet, detect, ctx] = timeout;
    const ARP_TBL_KEY &key = entry->key;
    if (key.ArpType == ARP_TBL_TYPE_DYNAMIC && ARP_Whitelist_Tbl_DynNotExpire(entry, &detect, ctx) == 0) {
        return;
    }
    if (!ARP_PROTOCOL_PUB_IsNeedExpireForConstantSnd(entry, ctx)) {
        RetrySoon(timeout);
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, "ARP table delay to expire, ip=0x%x", key.IpAddr);
        return;
    }
    if (detect.ArpProbeEnable == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Time timeout disable  IP:0x%x if(%d) TimeoutType %d", key.IpAddr,
                           ifnet->IfIndex, entry->TimeoutType);
        if (!IsProbedManagement(ifnet, ctx) && !ARP_PROTOCOL_PRI_IsForceDetect(ctx)) {
            ARP_ENTRY_LiveOn(entry, detect, ctx);
            return;
        }
    }
    if (ARP_SEMITBL_Find(key.IpAddr, key.VrIndex, key.VrfIndex, ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "No aging, because configure semi table IP:0x%x VrId(%d) VrfIndex(%d)",
                           key.IpAddr, key.VrIndex, key.VrfIndex);
        ARP_ENTRY_LiveOn(entry, detect, ctx);
        return;
    }
    if (ARP_TABLE_IS_ExpireTable(entry, ctx)) {
        entry->reason = ARP_TBL_REASON_EXPIRE;
        ARP_TABLE_ExpireTable(entry, ctx);
    }
}

// ---- probes under load

/// Short-lived entries are probed in spite of some load, after a few delays.
bool ARP_PROTOCOL_PRI_ProOverLoadForShortExpire(ARP_TBL_ENTRY *entry, const ARP_COMP_CB *ctx)
{
    constexpr uint32_t LOADED = 60, HEAVILY_LOADED = 80;  // percent
    constexpr uint8_t DELAYS = 5, MORE_DELAYS = 10;
    const uint32_t usage = ctx->cpu->Usage;
    if (usage < LOADED) {
        return false;
    }
    entry->DelayDetectTimes++;
    return entry->DelayDetectTimes <= (usage < HEAVILY_LOADED ? DELAYS : MORE_DELAYS);
}

/// True when the probe has to wait; its next time is set then.
bool ARP_PROTOCOL_PRI_ProOverLoad(const Timeout &timeout)
{
    const auto &[entry, ifnet, detect, ctx] = timeout;
    const bool isLoaded = IsShort(entry) ? ARP_PROTOCOL_PRI_ProOverLoadForShortExpire(entry, ctx)
                                         : ctx->cpu->CpuOverState != ARP_CPU_NORMAL;
    if (!isLoaded) {
        return false;
    }
    if (entry->TimeoutType == ARP_TBL_TIMEOUT_AGING) {
        ARP_ENTRY_PutOff(entry, detect, ctx);
        return true;
    }
    if (ctx->protocol->TimeoutNum < ctx->protocol->TimeoutRate) {
        return false;
    }
    RetrySoon(timeout);
    return true;
}

// ---- one probe

/// The last probe of a round goes to everybody: the address may have moved to another MAC.
bool ARP_PROTOCOL_IsSndPktUnicast(const Timeout &timeout)
{
    constexpr uint8_t FIRST_PROBES = 3;
    const auto &[entry, ifnet, detect, ctx] = timeout;
    const uint8_t type = entry->TimeoutType;
    const bool isLast = entry->AskTimes + 1 == detect.ArpProbeTimes;
    const bool isForClaimant = type == ARP_TBL_TIMEOUT_CLAIMED && entry->AskTimes > 0;
    if ((isLast || isForClaimant) && detect.ArpProbeMode != ONLY_UNICAST &&
        !ARP_VR_IsPassiveEnable(ifnet->VrIndex, ctx)) {
        return false;
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_RD && type == ARP_TBL_TIMEOUT_HOST_GONE && entry->ActiveMode == 1 &&
        entry->AskTimes < FIRST_PROBES) {
        return false;
    }
    if (detect.ArpProbeEnable == 0 && !IsProbedManagement(ifnet, ctx)) {
        return false;
    }
    if (type == ARP_TBL_TIMEOUT_BD_MEMBER_DOWN || type == ARP_TBL_TIMEOUT_BROADCAST) {
        return false;
    }
    const bool isDoubtful = type == ARP_TBL_TIMEOUT_LAST_PROBE || type == ARP_TBL_TIMEOUT_PV_DISCARD;
    return !(IsShort(entry) && isLast && isDoubtful);
}

void ARP_PROTOCOL_PUB_SetLinkInfoForDetect(const Timeout &timeout, ARP_LINK_INFO *link)
{
    const auto &[entry, ifnet, detect, ctx] = timeout;
    link->uiIfIndex = ifnet->IfIndex;
    link->uiVrId = ifnet->VrIndex;
    link->uiVlanOrBdId = ARP_IFNET_IsMuxVlanIf(ifnet, ctx) ? ifnet->IfVlanID : entry->BridgeID;
    if (ARP_IFNET_EndsVlans(ifnet) || IsShort(entry)) {
        link->usPeVid = entry->PeVid;
        link->usCeVid = entry->CeVid;
        link->uiWorkIfIndex = entry->WorkIfIndex;
    }
    if (ARP_PROTOCOL_IsSndPktUnicast(timeout)) {
        link->aucDstMac = entry->MacAddr;
        link->uiFlowId = entry->FlowId;
    } else {
        if (entry->TimeoutType == ARP_TBL_TIMEOUT_CLAIMED && ifnet->IfPhyType == ARP_IF_VLANIF && !IsShort(entry) &&
            !ARP_IFNET_IsMuxVlanIf(ifnet, ctx)) {
            link->uiVlanOrBdId = 0;  // it may be in another VLAN of the interface now
        }
        const bool isTopology = entry->TimeoutType == ARP_TBL_TIMEOUT_TOPOLOGY;
        ARP_PKT_SND_SetAddToQueueFlag(isTopology ? ARP_PKT_SND_L2_TOPO : ARP_PKT_SND_AGE, ifnet->IfIndex, link, ctx);
        if (entry->AskTimes == 0 && entry->TimeoutType == ARP_TBL_TIMEOUT_AGING &&
            (link->ucSendFlags & ARP_SEND_QUEUE)) {  // in there, an only probe could wait until its host is given up
            link->ucSendFlags &= static_cast<uint8_t>(~ARP_SEND_QUEUE);
            link->aucDstMac = entry->MacAddr;
            link->uiFlowId = entry->FlowId;
        }
    }
    if (IsShort(entry)) {
        link->ucSendFlags |= ARP_SEND_PAYLOAD;
        link->ucPayloadLen = static_cast<uint16_t>(ARP_IFNET_GetPktPayloadLen(ifnet->VrIndex, ifnet->IfIndex, ctx));
        link->uiWorkIfIndex = entry->WorkIfIndex != 0 ? entry->WorkIfIndex : entry->IfIndex;
    }
    const bool isSwitched = ifnet->IfPhyType == ARP_IF_VLANIF || ifnet->IfPhyType == ARP_IF_VBDIF;
    if (isSwitched && detect.ArpProbeMode == ONLY_UNICAST) {
        link->usLinkFlags |= ARP_LINK_MAC_FORWARD;
    }
}

/// Probes the entry's host, or has it probed once the probes before it have left. False when there is no way out now.
bool SendProbe(const Timeout &timeout)
{
    const auto &[entry, ifnet, detect, ctx] = timeout;
    ARP_LINK_INFO link{.uiFlowId = ARP_NO_FLOW, .ucSendFlags = ARP_SEND_CONSTANT, .ucSendType = ARP_PKT_SND_AGE};
    ARP_PROTOCOL_PUB_SetLinkInfoForDetect(timeout, &link);
    const uint32_t result = ARP_PROTOCOL_PUB_SendRequestPkt(entry->key.IpAddr, &link, ctx);
    if (result != ARP_SEND_NOT_LISTED && result != ARP_SEND_NO_WAY) {
        entry->TblControlFlag &= static_cast<uint8_t>(~ARP_TBL_CONTROL_CONST_SEND);
        entry->TblControlFlag |= result == ARP_SEND_LISTED ? ARP_TBL_CONTROL_CONST_SEND : 0;
        entry->AskTimes++;
    }
    ctx->protocol->TimeoutNum++;
    ctx->protocol->tickProbeNum++;
    ARP_STAT_CountIf(ARP_PKT_STAT_SNDREQ_DETECT, ifnet, ctx);
    return result != ARP_SEND_NO_WAY;
}

/// The M-LAG peer has the host's traffic and would have noticed.
bool ARP_PROTOCOL_PUB_IsNeedToSendPkt(const ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool mayRest =
        IsShort(entry) && ifnet->IfPhyType == ARP_IF_VLANIF && entry->TimeoutType == ARP_TBL_TIMEOUT_AGING;
    return !mayRest || ARP_DFS_CheckTableIsNeedToSendPkt(ifnet->VrIndex, entry->Source, entry->WorkIfIndex, ctx);
}

void ARP_PROTOCOL_PUB_SendPktAndFlushTable(const Timeout &timeout)
{
    const auto &[entry, ifnet, detect, ctx] = timeout;
    const uint32_t ipAddr = entry->key.IpAddr;
    if (!ARP_PROTOCOL_PUB_IsNeedToSendPkt(entry, ifnet, ctx)) {
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                            "[DFS] ARP table doesn't need to send pkt, if=%u ip=0x%x ", ifnet->IfIndex, ipAddr);
        ARP_ENTRY_PutOff(entry, detect, ctx);
        return;
    }
    if (!ARP_DFS_CheckTableCanSendPkt(ifnet->VrIndex, entry->Source, ctx)) {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx);  // the M-LAG peer probes it
        entry->AskTimes++;
    } else if (IsProbeListed(entry, ctx)) {
        RetrySoon(timeout);
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, "ARP table doesn't need to send pkt, if=%u ip=0x%x",
                            ifnet->IfIndex, ipAddr);
        return;
    } else if (!SendProbe(timeout)) {
        RetrySoon(timeout);
        return;
    }
    uint32_t interval = detect.ArpProbeInterval;
    if (entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Host Update TIMER IP:0x%x Update TimeoutType %d", ipAddr,
                           entry->TimeoutType);
        interval = RETRY;
    }
    ARP_TABLE_UpdateTableTimer(entry, interval, 0, ctx);
}

}  // namespace

void ARP_PROTOCOL_PUB_ProcTimeout(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *entry = reinterpret_cast<ARP_TBL_ENTRY *>(argument);
    if (!entry) {
        return;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    if (!ifnet) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Time:Ifnet error  IP:0x%x if(%d) TimeoutType %d", entry->key.IpAddr,
                           entry->IfIndex, entry->TimeoutType);
        ARP_TABLE_UpdateTableTimer(entry, RETRY, 0, ctx);
        return;
    }
    Timeout timeout{entry, ifnet, {}, ctx};
    ARP_IFNET_GetIfDetectInfo(ifnet, &timeout.detect, ctx);
    ARP_IFNET_ModifyDetectInfo(entry, ifnet, &timeout.detect, ctx);
    if (WaitsForInterface(timeout)) {
        return;
    }
    if (ARP_PROTOCOL_PUB_ProcTimeoutExpire(timeout)) {
        ARP_TABLE_ExpireTable(entry, ctx);
        return;
    }
    if (ARP_TABLE_UpdateBySecPktWhenTimeout(entry, ifnet, ctx) == 0) {
        return;
    }
    if (ARP_ENTRY_IsIncomplete(entry)) {
        ARP_PROTOCOL_PUB_ProcTimeoutForFakeArp(timeout);
        return;
    }
    if (entry->AskTimes >= timeout.detect.ArpProbeTimes) {
        ARP_PROTOCOL_PUB_ProcTimeoutProbeOver(timeout);
        return;
    }
    if (ARP_PROTOCOL_PRI_ProOverLoad(timeout)) {
        if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP timeout cpu overload IP:0x%x if:%u TimeoutType:%u",
                               entry->key.IpAddr, ifnet->IfIndex, entry->TimeoutType);
        }
        return;
    }
    ARP_PROTOCOL_PUB_SendPktAndFlushTable(timeout);
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK && entry->AskTimes == 1) {
        ARP_VLINK_VIPDETCT_Add(ifnet, entry, 0, ctx);
    }
}

void ARP_PROTOCOL_TimeOutNow(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TABLE_RemoveTableTimer(entry, ctx);
    ARP_PROTOCOL_PUB_ProcTimeout(reinterpret_cast<uintptr_t>(entry), 0, ctx);
}

void ARP_PROTOCOL_ProbeOnce(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, uint8_t timeoutType, uint32_t probeTimes,
                            ARP_COMP_CB *ctx)
{
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    const uint32_t probes = std::min<uint32_t>(probeTimes, detect.ArpProbeTimes);
    entry->TimeoutType = timeoutType;
    entry->AskTimes = static_cast<uint8_t>(probes > 0 ? probes - 1 : 0);
    ARP_PROTOCOL_TimeOutNow(entry, ctx);
}

void ARP_PROTOCOL_RequestNotSent(uint32_t ipAddr, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    if (!ifnet) {
        return;
    }
    const ARP_TBL_KEY key{ipAddr, ifnet->VrIndex, ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (entry && ARP_ENTRY_IsIncomplete(entry)) {
        ARP_MISS_Amer_TakeBack(ifnet, ipAddr, ctx);
        ARP_TABLE_UpdateTableTimer(entry, RETRY, ARP_TIMER_PUB_GetCurSecond() + RETRY, ctx);
    } else if (entry && entry->AskTimes != 0 && link->ucSendType != ARP_PKT_SND_MISS &&
               link->ucSendType != ARP_PKT_SND_R_MISS) {
        entry->AskTimes--;
        ARP_TABLE_UpdateTableTimer(entry, RETRY, ARP_TIMER_PUB_GetCurSecond(), ctx);
    }
}

uint32_t ARP_PROTOCOL_PRI_GetArpFakeExpireTime(ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t noPenalty, ARP_COMP_CB *ctx)
{
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    return detect.ArpFakeTime == PENALISED_FAKE_TIME && noPenalty != 1
               ? ARP_MISS_Amer_GetMissAmerceTime(ifnet, ipAddr, ctx)
               : detect.ArpFakeTime;
}

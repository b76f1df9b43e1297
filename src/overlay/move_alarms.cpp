#include "overlay/move_alarms.h"

#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_bd.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "protocol/arp_cor_proxy.h"
#include "statistics/alarm_report.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"
#include "table/entry_data.h"

namespace {

constexpr uint32_t MOST_ALARMS = 100;     // of a VR
constexpr uint32_t REVIEW_SECONDS = 600;  // after an alarm was raised
constexpr uint8_t PERSISTENT = 0x1;       // flags of an alarm

ARP_HOST_ALARM_KEY KeyOf(const ARP_HOST_ALARM_NODE &alarm)
{
    return alarm.key;
}

// ---- reporting

uint32_t Report(uint32_t action, uint32_t cause, const ARP_HOST_ALARM_NODE &alarm, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return ARP_RESULT_FAIL;
    }
    uint8_t peer[21];
    HostWriter(peer, sizeof peer)
        .U32(alarm.peerIpv4)
        .Bytes(alarm.peerIpv6, sizeof alarm.peerIpv6)
        .U8(alarm.peerFamily == ARP_VTEP_IPV6);
    const ARP_HOST_ALARM_KEY &key = alarm.key;
    return ARP_ALARM_Report(action, cause, ARP_ALARM_HOST_MOVES, ctx,
                            "%_ipv4%u%_T_6%_ipv4%u%_T_6%_VSID%_T_4%_T_4%_T_21", key.hostIp, key.bdId, &alarm.firstMac,
                            key.hostIp, key.bdId, &alarm.secondMac, key.vrId, &alarm.firstIfIndex, &alarm.secondIfIndex,
                            &peer);
}

void ARP_NVO3_HostChgTrap(ARP_HOST_ALARM_NODE *alarm, ARP_COMP_CB *ctx)
{
    alarm->raiseTime = ARP_TIMER_PUB_GetCurSecond();
    alarm->state = ARP_HOST_RAISED;
    Report(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *alarm, ctx);
}

void Free(DUX_RBT_TREE &tree, ARP_HOST_ALARM_NODE *alarm, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&alarm->timer, ctx);
    ARP_HOST_ALARM_TREE::Remove(tree, *alarm);
    ARP_Free(alarm);
}

/// An alarm that can't be cleared stays raised. The standby board raised none and only forgets it.
void ARP_NVO3_ClearHostChgAlm(ARP_VR_NODE *vr, ARP_HOST_ALARM_NODE *alarm, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx) || Report(ARP_ALARM_CLEAR, ARP_ALARM_RESOLVED, *alarm, ctx) == 0) {
        ARP_HA_RealBackupHostChgAlarm(alarm, ARP_HA_GONE, ctx);
        Free(vr->hostAlarms, alarm, ctx);
    } else if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Clear Host IP(0x%x) conflict failed", alarm->key.hostIp);
    }
}

// ---- recording moves

/// What a move tells, beside how often it happened.
struct Move {
    ARP_HOST_MOVE kind;
    const ARP_BSUPP_NODE &image, &host;  // as it is now, as it was
};

void ARP_NVO3_FillHostAlarmPeerIpAddr(const ARP_VR_NODE &vr, const ARP_BD_NODE *bd, const Move &move,
                                      ARP_HOST_ALARM_NODE *alarm, ARP_COMP_CB *ctx)
{
    if (move.kind == ARP_HOST_CHANGED_PORT) {
        const bool isIpv6 = bd->VniId != 0 && ARP_BD_GetLocalVtepIPv4(bd, ctx) == 0 && ARP_VTEP_IsSet(vr.VtepIPv6);
        alarm->peerFamily = isIpv6 ? ARP_VTEP_IPV6 : ARP_VTEP_IPV4;
        alarm->peerIpv4 = 0;
        std::memset(alarm->peerIpv6, 0, ARP_VTEP_IPV6);
        return;
    }
    const ARP_BSUPP_NODE &remote = move.image.uiVtepIpLen ? move.image : move.host;
    alarm->peerFamily = remote.uiVtepIpLen;
    alarm->peerIpv4 = remote.uiVtepIp;
    std::memcpy(alarm->peerIpv6, remote.vtepIpv6, ARP_VTEP_IPV6);
}

void ARP_NVO3_FillHostChgAlarmNode(const ARP_VR_NODE &vr, const ARP_BD_NODE *bd, const Move &move,
                                   ARP_HOST_ALARM_NODE *alarm, ARP_COMP_CB *ctx)
{
    const bool cameHere = move.kind == ARP_HOST_MOVED_HERE;
    const ARP_BSUPP_NODE &first = cameHere ? move.image : move.host, &second = cameHere ? move.host : move.image;
    alarm->kind = move.kind;
    alarm->firstMac = first.MacAddr;
    alarm->firstIfIndex = first.uiOutIfIndex;
    alarm->secondMac = second.MacAddr;
    alarm->secondIfIndex = move.kind == ARP_HOST_CHANGED_PORT ? move.image.uiOutIfIndex : 0;
    alarm->isStatic = move.image.isStatic || move.host.isStatic;
    alarm->flags = (move.image.flags | move.host.flags) & ARP_HOST_HAS_GATEWAY_MAC ? PERSISTENT : 0;
    ARP_NVO3_FillHostAlarmPeerIpAddr(vr, bd, move, alarm, ctx);
}

bool ARP_NVO3_HostChgKeyVal(const ARP_HOST_ALARM_NODE &a, const ARP_HOST_ALARM_NODE &b)
{
    return a.firstMac == b.firstMac && a.secondMac == b.secondMac && a.firstIfIndex == b.firstIfIndex &&
           a.secondIfIndex == b.secondIfIndex && a.peerFamily == b.peerFamily && a.peerIpv4 == b.peerIpv4 &&
           std::memcmp(a.peerIpv6, b.peerIpv6, ARP_VTEP_IPV6) == 0 && a.isStatic == b.isStatic && a.flags == b.flags;
}

bool IsReached(const ARP_VR_NODE &vr, const ARP_HOST_ALARM_NODE &alarm)
{
    return alarm.count >= vr.hostMoveCount || alarm.isStatic;
}

/// A refreshed MAC keeps an alarm up but is no move; others only count.
void ARP_NVO3_DealExistAlarmNode(const ARP_VR_NODE &vr, const ARP_BD_NODE *bd, const Move &move,
                                 ARP_HOST_ALARM_NODE *alarm, ARP_COMP_CB *ctx)
{
    if (move.image.vstmMacRefreshHostFlag != 1) {
        alarm->count++;
        return;
    }
    if (IsReached(vr, *alarm)) {
        alarm->state = ARP_HOST_RAISE_AGAIN;
    }
    ARP_HOST_ALARM_NODE now = *alarm;
    ARP_NVO3_FillHostChgAlarmNode(vr, bd, move, &now, ctx);
    if (!ARP_NVO3_HostChgKeyVal(now, *alarm)) {
        ARP_NVO3_FillHostChgAlarmNode(vr, bd, move, alarm, ctx);
        ARP_HA_RealBackupHostChgAlarm(alarm, ARP_HA_KEPT, ctx);
    }
}

/// The time in which moves are counted is over: few of them are forgotten.
void ARP_NVO3_HostChgAlarmTimeout(uintptr_t alarmAddress, uintptr_t vrAddress, ARP_COMP_CB *ctx)
{
    auto *alarm = reinterpret_cast<ARP_HOST_ALARM_NODE *>(alarmAddress);
    alarm->timer = 0;
    if (alarm->raiseTime == 0) {
        Free(reinterpret_cast<ARP_VR_NODE *>(vrAddress)->hostConflicts, alarm, ctx);
    } else {
        alarm->count = 0;
    }
}

ARP_HOST_ALARM_NODE *NewConflict(ARP_VR_NODE *vr, const ARP_HOST_ALARM_KEY &key, ARP_COMP_CB *ctx)
{
    auto *conflict = vr->hostAlarms.count < MOST_ALARMS ? ARP_New<ARP_HOST_ALARM_NODE>(ARP_MEM_BD, ctx) : nullptr;
    if (!conflict) {
        return nullptr;
    }
    conflict->key = key;
    conflict->threshold = vr->hostMoveCount;
    ARP_TIMER_PUB_SetTimer(vr->hostMovePeriod, ARP_NVO3_HostChgAlarmTimeout, reinterpret_cast<uintptr_t>(conflict),
                           reinterpret_cast<uintptr_t>(vr), ARP_TIMER_ONCE, &conflict->timer, ctx);
    if (conflict->timer == 0) {  // it would be counted for ever
        ARP_Free(conflict);
        return nullptr;
    }
    ARP_HOST_ALARM_TREE::Add(vr->hostConflicts, *conflict, key);
    return conflict;
}

void ARP_NVO3_CreateHostChgAlarmNode(ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const Move &move, ARP_COMP_CB *ctx)
{
    const ARP_HOST_ALARM_KEY key = {bd->VrId, bd->BdId, move.image.uiHostIp};
    if (ARP_HOST_ALARM_NODE *alarm = ARP_HOST_ALARM_TREE::Find(vr->hostAlarms, key)) {
        return ARP_NVO3_DealExistAlarmNode(*vr, bd, move, alarm, ctx);
    }
    ARP_HOST_ALARM_NODE *conflict = ARP_HOST_ALARM_TREE::Find(vr->hostConflicts, key);
    const bool isNew = !conflict;
    if (isNew) {
        conflict = NewConflict(vr, key, ctx);
    }
    if (!conflict) {
        return;
    }
    if (isNew || move.image.vstmMacRefreshHostFlag != 1) {
        ARP_NVO3_FillHostChgAlarmNode(*vr, bd, move, conflict, ctx);
        conflict->count++;
    }
    if (!IsReached(*vr, *conflict) || vr->hostAlarms.count >= MOST_ALARMS) {
        return;
    }
    ARP_HOST_ALARM_TREE::Remove(vr->hostConflicts, *conflict);
    ARP_HOST_ALARM_TREE::Add(vr->hostAlarms, *conflict, key);
    ARP_NVO3_HostChgTrap(conflict, ctx);
    ARP_HA_RealBackupHostChgAlarm(conflict, ARP_HA_KEPT, ctx);
    ARP_VR_StartHostAlarmSendTimer(vr, ctx);
}

// ---- noticing moves

/// A local and a remote host with one MAC behind one device are the same one, seen twice.
bool ARP_NVO3_IsDealHostAlarm(const ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE &local,
                              const ARP_BSUPP_NODE &remote, ARP_COMP_CB *ctx)
{
    return local.MacAddr != remote.MacAddr || !ARP_NVO3_BSUPP_isSameNexthopVtep(vr, bd, &remote, &local, ctx);
}

bool IsPeerLink(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    return ARP_DFS_CheckIsPeerlinkIf(vrId, ifIndex, ctx) ||
           (ifnet && ifnet->MainIfIndex && ARP_DFS_CheckIsPeerlinkIf(vrId, ifnet->MainIfIndex, ctx));
}

/// What the gateway's own entry for an address says of its host: it counts as one of ours, also behind a tunnel.
ARP_BSUPP_NODE ARP_NVO3_BuildBSuppByTbl(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool isGateway = entry->key.ArpType == ARP_TBL_TYPE_IF;
    ARP_BSUPP_NODE host;
    ARP_TABLE_BuildBSuppByTbl(entry, &host, isGateway ? entry->IfIndex : entry->WorkIfIndex, ctx);
    ARP_TABLE_BuildBSuppVtepByTbl(entry, &host);
    host.ucIsL2Local = 1;
    host.ucHostType = ARP_HOST_LOCAL;
    return host;
}

}  // namespace

void ARP_NVO3_DealHostAlarm(ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image,
                            const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (!ARP_NVO3_BSUPP_IsL2Local(*host)) {
        if (ARP_NVO3_BSUPP_IsL2Local(*image) && ARP_NVO3_IsDealHostAlarm(vr, bd, *image, *host, ctx)) {
            ARP_NVO3_CreateHostChgAlarmNode(vr, bd, {ARP_HOST_MOVED_HERE, *image, *host}, ctx);
        }
    } else if (image->ucHostType != ARP_HOST_LOCAL) {
        if (ARP_NVO3_IsDealHostAlarm(vr, bd, *host, *image, ctx)) {
            ARP_NVO3_CreateHostChgAlarmNode(vr, bd, {ARP_HOST_MOVED_AWAY, *image, *host}, ctx);
        }
    } else if (ARP_NVO3_BSUPP_IsL2Local(*image) && image->uiOutIfIndex != host->uiOutIfIndex &&
               !(IsPeerLink(vr->vrId, image->uiOutIfIndex, ctx) && IsPeerLink(vr->vrId, host->uiOutIfIndex, ctx))) {
        ARP_NVO3_CreateHostChgAlarmNode(vr, bd, {ARP_HOST_CHANGED_PORT, *image, *host}, ctx);
    }
}

void ARP_NVO3_HostConflictProcForBSuppAdd(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    const ARP_TBL_KEY key = {image->uiHostIp, ifnet->VrIndex, ifnet->VrfIndex};
    if (const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, &key, ctx)) {
        const uint8_t type = entry->key.ArpType;
        const bool isOurs = type == ARP_TBL_TYPE_STATIC || type == ARP_TBL_TYPE_DYNAMIC || type == ARP_TBL_TYPE_IF;
        if (isOurs && !ARP_ENTRY_IsIncomplete(entry)) {
            const ARP_BSUPP_NODE here = ARP_NVO3_BuildBSuppByTbl(entry, ctx);
            ARP_NVO3_DealHostAlarm(bd->vr, bd, image, &here, ctx);
        }
        return;
    }
    const ARP_IF_POLICY *own = nullptr, *vrrp = nullptr;
    ARP_POLICY_GetAllMatchPolicyByIp(ifnet, image->uiHostIp, &own, &vrrp);
    if (vrrp && ifnet->DistriEnable != 1 && ARP_PROXY_PUB_IsLbrgMasterVrrp(ifnet, vrrp->vrrpId, ctx)) {
        ARP_TBL_ENTRY entry{};
        ARP_TABLE_SetTblByVrrpInfo(&entry, ifnet, vrrp->ipAddr, vrrp->mac);
        const ARP_BSUPP_NODE here = ARP_NVO3_BuildBSuppByTbl(&entry, ctx);
        ARP_NVO3_DealHostAlarm(bd->vr, bd, image, &here, ctx);
    }
}

// ---- alarms as they stand

ARP_HOST_ALARM_NODE *ARP_NVO3_SearchHostChgAlarmNode(const ARP_VR_NODE *vr, const ARP_HOST_ALARM_KEY *key,
                                                     ARP_COMP_CB *)
{
    return ARP_HOST_ALARM_TREE::Find(vr->hostAlarms, *key);
}

ARP_HOST_ALARM_NODE *ARP_NVO3_ProcHostAlarmAdd(ARP_VR_NODE *vr, const ARP_HOST_ALARM_NODE *image, ARP_COMP_CB *ctx)
{
    return ARP_HOST_ALARM_TREE::FindOrAdd(vr->hostAlarms, image->key, [&] {
        auto *alarm = ARP_New<ARP_HOST_ALARM_NODE>(ARP_MEM_BD, ctx);
        return alarm ? ARP_NVO3_ProcHostAlarmChg(alarm, image, ctx) : nullptr;
    });
}

ARP_HOST_ALARM_NODE *ARP_NVO3_ProcHostAlarmChg(ARP_HOST_ALARM_NODE *alarm, const ARP_HOST_ALARM_NODE *image,
                                               ARP_COMP_CB *)
{
    const DUX_RBT_NODE node = alarm->node;
    const uintptr_t timer = alarm->timer;
    *alarm = *image;
    alarm->node = node;
    alarm->timer = timer;
    return alarm;
}

void ARP_NVO3_SendAlarmTimeout(uintptr_t vrAddress, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *vr = reinterpret_cast<ARP_VR_NODE *>(vrAddress);
    vr->hostAlarmTimer = 0;
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    ARP_HOST_ALARM_TREE::Walk(vr->hostAlarms, KeyOf, [&](ARP_HOST_ALARM_NODE &alarm) {
        if (now - alarm.raiseTime < REVIEW_SECONDS) {
            return;
        }
        if (alarm.state == ARP_HOST_RAISE_AGAIN || (alarm.flags & PERSISTENT)) {
            ARP_NVO3_HostChgTrap(&alarm, ctx);
        } else {
            ARP_NVO3_ClearHostChgAlm(vr, &alarm, ctx);
        }
    });
    ARP_VR_StartHostAlarmSendTimer(vr, ctx);
}

void ARP_NVO3_BatchUpdateAlarmTime(ARP_VR_NODE *vr, ARP_COMP_CB *)
{
    for (ARP_HOST_ALARM_NODE &alarm : ARP_RBT_Each<&ARP_HOST_ALARM_NODE::node>(vr->hostAlarms)) {
        alarm.raiseTime = ARP_TIMER_PUB_GetCurSecond();
    }
}

void ARP_NVO3_ClearDfsHostConflictAlarm(uint32_t vrId, uint32_t bdId, uint32_t hostIp, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (ARP_HOST_ALARM_NODE *alarm = vr ? ARP_HOST_ALARM_TREE::Find(vr->hostAlarms, {vrId, bdId, hostIp}) : nullptr) {
        alarm->flags &= static_cast<uint8_t>(~PERSISTENT);
    }
}

void ARP_NVO3_DelChgAlarmNode(ARP_VR_NODE *vr, const ARP_HOST_ALARM_KEY *key, ARP_COMP_CB *ctx)
{
    if (ARP_HOST_ALARM_NODE *alarm = ARP_HOST_ALARM_TREE::Find(vr->hostAlarms, *key)) {
        ARP_NVO3_ClearHostChgAlm(vr, alarm, ctx);
    }
}

void ARP_BD_DelChgAlarmByBD(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    ARP_HOST_ALARM_TREE::Walk(bd->vr->hostAlarms, KeyOf, [&](ARP_HOST_ALARM_NODE &alarm) {
        if (alarm.key.bdId == bd->BdId) {
            ARP_NVO3_ClearHostChgAlm(bd->vr, &alarm, ctx);
        }
    });
}

void ARP_NVO3_DelAllHostAlarmNode(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    while (ARP_HOST_ALARM_NODE *alarm = ARP_HOST_ALARM_TREE::First(vr->hostAlarms)) {
        Report(ARP_ALARM_CLEAR, ARP_ALARM_RESOLVED, *alarm, ctx);
        Free(vr->hostAlarms, alarm, ctx);
    }
}

void ARP_NVO3_DelAllHostConflictNode(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    while (ARP_HOST_ALARM_NODE *conflict = ARP_HOST_ALARM_TREE::First(vr->hostConflicts)) {
        Free(vr->hostConflicts, conflict, ctx);
    }
}

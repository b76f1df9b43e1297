#include "protocol/address_claims.h"

#include "diagnostics/drop_codes.h"
#include "access/stack_announcements.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/limit_alarms.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"

namespace {

uint32_t CompareAddress(const ARP_IP_CONFLICT_NODE &conflict, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(conflict.ipAddr, ipAddr);
}

using IpConflictTree = ARP_RBT<&ARP_IP_CONFLICT_NODE::node, CompareAddress>;

// ---- addresses

constexpr uint32_t DEFENCE_SECONDS = 5, SILENT_SECONDS = 7;

/// Announces the address again.
void ARP_PROTOCOL_PUB_SendReplyGratisPkt(const ARP_IP_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx)
{
    constexpr uint16_t ON_FLAG = 6;
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(conflict->ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    ARP_MAC mac = ifnet->MacAddr;
    if (!ARP_IFNET_CheckIfGraSendFlag(conflict->ifIndex, conflict->ipAddr, ctx) ||
        ARP_POLICY_GetVMacByVIP(ifnet, conflict->ipAddr, &mac, ctx) != 0) {
        return;
    }
    if (mac.IsZero()) {
        return;
    }
    const bool toOne = ARP_Common_IsUkt(ctx);
    ARP_PKT_HDR reply;
    ARP_PACKET_Build(&reply, ARP_OP_REPLY, conflict->ipAddr, conflict->ipAddr,
                     toOne ? conflict->mac : ARP_MAC_BROADCAST, mac);
    reply.usHardType = conflict->hardType;
    reply.usProtoType = conflict->protoType;
    reply.ucHardLen = conflict->hardLen;
    reply.ucProtoLen = conflict->protoLen;
    ARP_LINK_INFO link{.uiIfIndex = conflict->ifIndex,
                       .uiWorkIfIndex = ifnet->IfPhyType == ARP_IF_SUB ? ifnet->MainIfIndex
                                        : toOne                        ? conflict->workIfIndex
                                                                       : 0,
                       .usCeVid = conflict->ceVid,
                       .usPeVid = conflict->peVid,
                       .uiVlanOrBdId = conflict->vlanOrBdId,
                       .uiVrId = ifnet->VrIndex,
                       .uiFlowId = conflict->flowId,
                       .usAnValue = ON_FLAG};
    ARP_SH_TRANS_PUB_SendArpPacket(&reply, &link, ctx);
}

/// Raises the alarm when the conflict is new, and once an hour after that.
void ARP_PROTOCOL_FUNC_LogIpConflict(bool isFirst, ARP_IP_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx)
{
    constexpr uint32_t REPEAT_SECONDS = 3600;
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(conflict->ifIndex, ctx);
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    const bool isNew = isFirst && conflict->count < 2;
    if (!ifnet || (!isNew && now - conflict->alarmSecond < REPEAT_SECONDS)) {
        return;
    }
    conflict->alarmSecond = now;
    ARP_ALARM_ArpConfilct(conflict->ipAddr, conflict->ifIndex, ifnet->VrIndex, conflict->firstMac, conflict->peVid,
                          conflict->ceVid, ctx);
}

void ARP_PROTOCOL_FUNC_ConflictTimeout(uintptr_t record, uintptr_t, ARP_COMP_CB *ctx);

bool StartTimer(ARP_IP_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(DEFENCE_SECONDS, ARP_PROTOCOL_FUNC_ConflictTimeout, reinterpret_cast<uintptr_t>(conflict), 0,
                           ARP_TIMER_ONCE, &conflict->timer, ctx);
    return conflict->timer != 0;
}

/// The new conflict over an address; null without memory or timer.
ARP_IP_CONFLICT_NODE *ARP_PROTOCOL_FUNC_CreateConflictNode(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    auto *conflict = ARP_New<ARP_IP_CONFLICT_NODE>(ARP_MEM_MAIN, ctx);
    if (!conflict) {
        return nullptr;
    }
    conflict->ifIndex = ifnet->IfIndex;
    conflict->ipAddr = ipAddr;
    if (!StartTimer(conflict, ctx)) {
        ARP_Free(conflict);
        return nullptr;
    }
    IpConflictTree::Add(ifnet->ipConflicts, *conflict, ipAddr);
    return conflict;
}

/// Clears the alarm of a conflict and forgets it.
void End(ARP_IP_CONFLICT_NODE *conflict, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_ALARM_ArpConfilctResolved(conflict->ipAddr, conflict->ifIndex, ifnet->VrIndex, conflict->firstMac,
                                  conflict->peVid, conflict->ceVid, ctx);
    ARP_TIMER_PUB_RemoveTimer(&conflict->timer, ctx);
    IpConflictTree::Remove(ifnet->ipConflicts, *conflict);
    ARP_Free(conflict);
}

/// Every 5 seconds while the conflict lasts, and once more when it is over.
void ARP_PROTOCOL_FUNC_ConflictTimeout(uintptr_t record, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *conflict = reinterpret_cast<ARP_IP_CONFLICT_NODE *>(record);
    conflict->timer = 0;
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(conflict->ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    ARP_PROTOCOL_PUB_SendReplyGratisPkt(conflict, ctx);
    if (ARP_TIMER_PUB_GetCurSecond() - conflict->lastSecond > SILENT_SECONDS) {
        End(conflict, ifnet, ctx);
        return;
    }
    ARP_PROTOCOL_FUNC_LogIpConflict(false, conflict, ctx);
    if (!StartTimer(conflict, ctx)) {
        End(conflict, ifnet, ctx);
    }
}

/// Counts a claim: the conflict when it is to be answered at once, or null.
ARP_IP_CONFLICT_NODE *ARP_PROTOCOL_FUNC_CheckSendConflictPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                                             const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ANSWERED = 5;
    ARP_IP_CONFLICT_NODE *conflict = IpConflictTree::Find(ifnet->ipConflicts, packet->uiSrcIp);
    if (!conflict) {
        conflict = ARP_PROTOCOL_FUNC_CreateConflictNode(ifnet, packet->uiSrcIp, ctx);
        if (!conflict) {
            return nullptr;
        }
        conflict->peVid = ifnet->ethTag ? 0 : link->usPeVid;
        conflict->ceVid = ifnet->ethTag ? 0 : link->usCeVid;
        conflict->firstMac = packet->aucSrcMac;
    }
    conflict->hardType = packet->usHardType;
    conflict->protoType = packet->usProtoType;
    conflict->hardLen = packet->ucHardLen;
    conflict->protoLen = packet->ucProtoLen;
    conflict->mac = packet->aucSrcMac;
    conflict->vlanOrBdId = link->uiVlanOrBdId;
    conflict->workIfIndex = link->uiWorkIfIndex;
    conflict->flowId = link->uiFlowId;
    conflict->lastSecond = ARP_TIMER_PUB_GetCurSecond();
    conflict->count++;
    const bool isAnswered = conflict->count <= ANSWERED;
    conflict->suppressed += !isAnswered;

    ARP_IP_CONFLICT_TRACK track{};
    ARP_IP_CONFLICT_TrackSet(&track, packet, link, ARP_IP_CONFLICT_LOCAL, ctx);
    ARP_IP_CONFLICT_TrackInsert(&track, ctx);
    return isAnswered ? conflict : nullptr;
}

/// Ends the conflicts of an interface that are meant.
template <class Select>
void EndConflicts(ARP_IFNET *ifnet, ARP_COMP_CB *ctx, Select isMeant)
{
    for (ARP_IP_CONFLICT_NODE *next, *conflict = IpConflictTree::First(ifnet->ipConflicts); conflict; conflict = next) {
        next = IpConflictTree::Next(ifnet->ipConflicts, *conflict);
        if (isMeant(*conflict)) {
            End(conflict, ifnet, ctx);
        }
    }
}

// ---- MACs

constexpr uint32_t RESOLVED = 1;  // why an alarm is cleared
constexpr uint32_t REUSE_SECONDS = 60, RENEW_SECONDS = 120;

/// Another packet of a known conflict: its alarm is raised again when it shows something new.
void UpdateConflict(ARP_MAC_CONFLICT_NODE *conflict, const ARP_CONFLICT_SIGHTING &seen, ARP_COMP_CB *ctx)
{
    const ARP_CONFLICT_KEY &key = conflict->key;
    if (ARP_TIMER_PUB_GetCurSecond() - conflict->updateSecond < RENEW_SECONDS) {
        if (key.kind == ARP_CONFLICT_MAC) {
            ARP_Debug_EventText(key.ifIndex, 0, seen.vrId, ctx,
                                "Skip updating mac conflict alarm info, ifIndex=%u, conflictMac=" ARP_MAC_FORMAT
                                ", srcIp=%u",
                                key.ifIndex, ARP_MAC_BYTES(key.mac), key.srcIp);
        } else {
            ARP_Debug_EventText(key.ifIndex, 0, seen.vrId, ctx,
                                "Skip updating ip mac conflict alarm info. IfIndex:%u Ip:%u Mac:" ARP_MAC_FORMAT,
                                key.ifIndex, key.srcIp, ARP_MAC_BYTES(key.mac));
        }
        return;
    }
    if (conflict->seen != seen) {
        conflict->seen = seen;
        if (ARP_ALARM_RaiseConflict(conflict, ctx) == 0 && conflict->state == ARP_CONFLICT_NOT_RAISED) {
            conflict->state = ARP_CONFLICT_RAISED;
        }
    }
    ARP_ALARM_KeepConflict(key, ctx);
    ARP_ALARM_BackupConflict(conflict, 0, ctx);
}

/// True when one more conflict may be kept: the oldest gives way unless it is fresh or its alarm is in doubt.
bool MakeRoom(uint8_t kind, const ARP_CONFLICT_SIGHTING &seen, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_CONFLICT_ALARM &alarms = ctx->log->conflicts[kind];
    if (alarms.records.count < alarms.maxNum) {
        return true;
    }
    ARP_MAC_CONFLICT_NODE *oldest = ARP_LIST_First<&ARP_MAC_CONFLICT_NODE::link>(alarms.records);
    if (!oldest) {
        return false;
    }
    if (ARP_TIMER_PUB_GetCurSecond() - oldest->updateSecond < REUSE_SECONDS) {
        ARP_Debug_EventText(ifIndex, 0, seen.vrId, ctx, "Arp mac confict suppress when reaching max spec");
        return false;
    }
    return oldest->state == ARP_CONFLICT_RAISED && ARP_ALARM_EndConflict(oldest, RESOLVED, ctx);
}

void AlarmConflict(const ARP_CONFLICT_KEY &key, const ARP_CONFLICT_SIGHTING &seen, ARP_COMP_CB *ctx)
{
    if (ARP_MAC_CONFLICT_NODE *known = ARP_CONFLICT_TREE::Find(ctx->log->conflictsByKey, key)) {
        UpdateConflict(known, seen, ctx);
        return;
    }
    ARP_MAC_CONFLICT_NODE *conflict =
        MakeRoom(key.kind, seen, key.ifIndex, ctx) ? ARP_ALARM_KeepConflict(key, ctx) : nullptr;
    if (!conflict) {
        return;
    }
    conflict->seen = seen;
    conflict->state = ARP_ALARM_RaiseConflict(conflict, ctx) == 0 ? ARP_CONFLICT_RAISED : ARP_CONFLICT_NOT_RAISED;
    ARP_ALARM_BackupConflict(conflict, 0, ctx);
}

void ARP_PROTOCOL_FUNC_AlarmMacConflict(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                        ARP_COMP_CB *ctx)
{
    if (ARP_PKT_IsGratuitous(packet) &&
        ARP_PKT_PUB_CheckVIpAndVMacWithIf(ifnet, packet->aucSrcMac, packet->uiSrcIp, ctx)) {
        return;
    }
    AlarmConflict(
        {ARP_CONFLICT_MAC, ifnet->IfIndex, packet->uiSrcIp, packet->aucSrcMac},
        {.peVid = link->usPeVid, .ceVid = link->usCeVid, .workIfIndex = link->uiWorkIfIndex, .vrId = link->uiVrId},
        ctx);
}

void ARP_PROTOCOL_FUNC_AlarmMacIpConflict(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                          ARP_COMP_CB *ctx)
{
    const uint32_t productProtoType = ctx->packet->current.productProtoType;
    ARP_Debug_ErrorText(ifnet->IfIndex, 0, link->uiVrId, ctx,
                        "arp mac ip conflict alarm is processing, ifIndex=%u, pktProtoInfo=0x%x", ifnet->IfIndex,
                        productProtoType);
    if (productProtoType == ARP_PROTO_SPECIAL) {
        return;
    }
    ARP_PKT_SRV_NotifyIpConflict(ifnet->IfIndex, ctx);
    AlarmConflict({ARP_CONFLICT_MAC_IP, ifnet->IfIndex, packet->uiSrcIp, packet->aucSrcMac},
                  {.peVid = link->usPeVid,
                   .ceVid = link->usCeVid,
                   .workIfIndex = link->uiWorkIfIndex,
                   .vrId = link->uiVrId,
                   .dstMac = packet->aucDstMac,
                   .dstIp = packet->uiDstIp},
                  ctx);
}

/// Ends the conflicts of a kind on an interface that are meant.
template <class Select>
void EndConflicts(uint8_t kind, const ARP_IFNET *ifnet, uint32_t clearCause, ARP_COMP_CB *ctx, Select isMeant)
{
    const DUX_RBT_TREE &conflicts = ctx->log->conflictsByKey;
    ARP_MAC_CONFLICT_NODE *conflict = ARP_CONFLICT_TREE::AtOrAfter(conflicts, {kind, ifnet->IfIndex, 0, {}});
    while (conflict && conflict->key.kind == kind && conflict->key.ifIndex == ifnet->IfIndex) {
        ARP_MAC_CONFLICT_NODE *next = ARP_CONFLICT_TREE::Next(conflicts, *conflict);
        if (isMeant(conflict->key)) {
            ARP_ALARM_EndConflict(conflict, clearCause, ctx);
        }
        conflict = next;
    }
}

constexpr auto ALL = [](const auto &) { return true; };

}  // namespace

void ARP_PROTOCOL_FUNC_Defend(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (ARP_IP_CONFLICT_NODE *conflict = ARP_PROTOCOL_FUNC_CheckSendConflictPkt(ifnet, packet, link, ctx)) {
        ARP_PROTOCOL_PUB_SendReplyGratisPkt(conflict, ctx);
        ARP_PROTOCOL_FUNC_LogIpConflict(true, conflict, ctx);
        ARP_ALARM_AddIpConflict(conflict, link->uiFlowId, ctx);
    }
}

void ARP_PROTOCOL_FUNC_IP_CONFLICT_Check(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                         ARP_COMP_CB *ctx)
{
    ARP_IP_CONFLICT_TRACK track{};
    ARP_IP_CONFLICT_TrackSet(&track, packet, link, ARP_IP_CONFLICT_PROBE, ctx);
    track.vrId = ifnet->VrIndex;
    track.oldMac = track.newMac;  // nobody had the address yet
    track.oldPeVid = track.newPeVid;
    track.oldCeVid = track.newCeVid;
    ARP_IP_CONFLICT_Count(&track, ifnet->VrfIndex, ctx);
}

void ARP_PROTOCOL_FUNC_RemoveConflictNodeByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    EndConflicts(ifnet, ctx, ALL);
}

void ARP_PROTOCOL_FUNC_RemoveAllConflictNodes(ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ARP_PROTOCOL_FUNC_RemoveConflictNodeByIf(&ifnet, ctx);
    }
}

void ARP_PROTOCOL_FUNC_RemoveConflictNodeByIpAddr(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    EndConflicts(ifnet, ctx, [&](const ARP_IP_CONFLICT_NODE &conflict) {
        return !ARP_POLICY_IsIfIpAddr(ifnet, conflict.ipAddr, ctx);
    });
}

void ARP_PROTOCOL_FUNC_AlarmConflictProc(uint32_t dropCode, ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                         const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (ifnet->DistriEnable == 1 && link->ucTunnelFlag == 1) {
        return;  // the other gateways of the network have the same MAC and address
    }
    if (dropCode == ARP_DROP_SRC_MAC_OWN) {
        ARP_PROTOCOL_FUNC_AlarmMacConflict(ifnet, packet, link, ctx);
    } else if (dropCode == ARP_DROP_MAC_IP_CONFLICT) {
        ARP_PROTOCOL_FUNC_AlarmMacIpConflict(ifnet, packet, link, ctx);
    }
}

void ARP_PROTOCOL_FUNC_RmMacIpConflictNodeByIf(ARP_IFNET *ifnet, uint32_t clearCause, ARP_COMP_CB *ctx)
{
    EndConflicts(ARP_CONFLICT_MAC_IP, ifnet, clearCause, ctx, ALL);
}

void ARP_PROTOCOL_FUNC_RmMacIpConflictNode4IfIpChg(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    EndConflicts(ARP_CONFLICT_MAC_IP, ifnet, RESOLVED, ctx,
                 [&](const ARP_CONFLICT_KEY &key) { return !ARP_POLICY_IsIfIpAddr(ifnet, key.srcIp, ctx); });
}

void ARP_PROTOCOL_FUNC_RmMacConflictNodeByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    EndConflicts(ARP_CONFLICT_MAC, ifnet, RESOLVED, ctx, ALL);
}

void ARP_PROTOCOL_FUNC_RmMacConflictNodeByMac(ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    EndConflicts(ARP_CONFLICT_MAC, ifnet, RESOLVED, ctx, [&](const ARP_CONFLICT_KEY &key) { return key.mac == mac; });
}

/*
 * Brings existing entries in line with new data from packets, peers, host records, MAC moves and
 * configuration. ARP_TABLE_UpdateBDArp is the centre and takes one of three ways: Relearn deletes
 * and adds anew, Confirm settles what is still owed when nothing differs, and Change writes the
 * data and tells the others. The type is part of the key an entry is stored under, so a change of
 * type in place goes through ARP_TABLE_UpdateBDTableType, which takes the entry out and stores it
 * again. Since an update can replace the entry, callers must look it up again before further use.
 */
#include "table/arp_bas_table_update.h"

#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_qinq.h"
#include "interface/arp_bas_vlan_mac.h"
#include "interface/gateway_users.h"
#include "interface/interface_limits.h"
#include "interface/interface_state.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_sec_table.h"
#include "security/entry_limits.h"
#include "security/relay_users.h"
#include "security/strict_learning.h"
#include "statistics/arp_stat_trace.h"
#include "statistics/arp_stat_trace_swift.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_cfg.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/entry.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/index.h"
#include "table/lifetime.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

// Change adds this to the current second. After a change at second 1000, ARP_TABLE_CanMacUpdateArp
// asks the host for no confirmation before second 1060.
constexpr uint32_t CONFIRM_SECONDS = 60;
// One of the three low bits marks data as synchronised by the peer. SYNC_RENEWS is among them,
// SYNC_CLEARS_MARK is not: 0x10 alone counts as not from the peer, while 0x12 comes from the peer,
// renews the life and clears the mark.
constexpr uint8_t SYNC_FLAGS = 0x07, SYNC_RENEWS = 0x02, SYNC_CLEARS_MARK = 0x10;  // syncFlags

// How long changes of a flapping entry are held back: longer after every five quick ones.
constexpr uint32_t SUPP_QUICK = 200;  // milliseconds
// The window is SUPP_QUICK shifted left by level / 5: 200 ms at levels 0 to 4, 400 at 5 to 9, 800
// at 10 to 14 and 1600 at 15, where the level stops rising.
constexpr uint8_t SUPP_MAX_LEVEL = 15, SUPP_LEVELS_A_STEP = 5;

uint32_t PacketReason(const ARP_COMP_CB *ctx)
{
    // Reads the current packet, so ctx->packet must be set whenever this is reached.
    return ctx->packet->current.flags & ARP_PKT_GRATUITOUS ? ARP_TBL_REASON_GRATUITOUS : ARP_TBL_REASON_PACKET;
}

uint16_t ChangeReason(uint32_t targetType, const ARP_TBL_DATA *data, const ARP_COMP_CB *ctx)
{
    // The peer as source outweighs the type. It also keeps the dynamic case, which needs a current
    // packet, from being reached for synchronised data.
    if (data->Source & ARP_TBL_SOURCE_PEER) {
        return ARP_TBL_REASON_DFS;
    }
    switch (targetType) {
    case ARP_TBL_TYPE_DYNAMIC:
        return static_cast<uint16_t>(PacketReason(ctx));
    case ARP_TBL_TYPE_BACKUP:
        return ARP_TBL_REASON_REMOTE;
    case ARP_TBL_TYPE_RD:
        return ARP_TBL_REASON_REDIRECT;
    default:
        return ARP_TBL_REASON_OTHER;
    }
}

bool IsSuppressed(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, uint32_t targetType, ARP_COMP_CB *ctx)
{
    // Both the data and the entry must allow suppression. Past this point the call changes
    // UpdSuppLevel, so it must be made only once for each update.
    if (!data->UpdSuppFlag || !entry->UpdSuppFlag) {
        return false;
    }
    uint32_t high = 0, low = 0;
    DUX_TickGet(&high, &low);
    // Both halves are joined into 64 bits, so that the difference survives the low word wrapping:
    // from high 0, low 0xFFFFFFF0 to high 1, low 5 it is 21.
    const uint64_t elapsed =
        (uint64_t{high} << 32 | low) - (uint64_t{entry->LastHiUpdateTick} << 32 | entry->LastUpdateTick);
    // The level rises before the window is worked out. A change after 150 ms at level 4 makes it
    // 5, so the window is already 400 ms. One that comes after 300 ms leaves the level at 5 and is
    // still held back.
    if (elapsed < SUPP_QUICK && entry->UpdSuppLevel < SUPP_MAX_LEVEL) {
        entry->UpdSuppLevel++;
    }
    const uint32_t window = SUPP_QUICK << (entry->UpdSuppLevel / SUPP_LEVELS_A_STEP);
    // Only a learnt entry with a port is held back, and only from dynamic data. In other cases the
    // change goes through and the level falls back to 0.
    if (elapsed < window && ARP_ENTRY_IsLearnt(entry) && targetType == ARP_TBL_TYPE_DYNAMIC &&
        entry->WorkIfIndex != 0) {
        if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
            ARP_MNT_BB_AddText(
                ctx->CompCid, ctx,
                "ARP isn't need to update, due to updating suppression, arpTblUpdSuppInterval=%d, millSecLow=%d",
                window, static_cast<uint32_t>(elapsed));
        }
        return true;
    }
    entry->UpdSuppLevel = 0;
    return false;
}

/// The entry is about to follow its host, which took another role in the network.
void CountMove(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data, ARP_COMP_CB *ctx)
{
    if (entry->NetRole != data.NetRole) {
        ARP_STAT_Swift_ArpTable(entry, &data, ctx);
    }
}

/// Learns an address anew whose entry can't be changed into what it shall be.
void Relearn(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA &data, ARP_COMP_CB *ctx)
{
    CountMove(entry, data, ctx);
    // The key is copied because the entry is deleted before the address is added again.
    ARP_TBL_KEY key = entry->key;
    key.ArpType = data.targetType;
    ARP_TABLE_DelArpTableNoFresh(entry, ctx);
    ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
}

/// Puts new data into an entry, which follows them to its port/VLAN and tunnel.
void RenewInfo(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data, ARP_COMP_CB *ctx)
{
    // The trace and the tunnel comparison need the old values, so both come before the new data
    // are written.
    ARP_STAT_Trace_ArpTable(entry, &data, ctx);
    const bool changesTunnel = ARP_TABLE_IsTnlChange(entry, &data, ctx);
    if (changesTunnel) {
        // The entry must leave the old tunnel while it still holds that tunnel's data, and is tied
        // to the new one only after they were replaced.
        ARP_ENTRY_UntieFromTunnel(entry, ctx);
    }
    ARP_TABLE_SetTableEthInfo(entry, &data, ctx);
    ARP_ENTRY_FollowPV(entry, ctx);
    ARP_ENTRY_FollowLimits(entry, ctx);
    if (changesTunnel) {
        ARP_ENTRY_TieToTunnel(entry, ctx);
    }
    ARP_TBL_UpdateVxlanTnlId(entry, ctx);
    // An entry that is still incomplete after the write stays on the fake list and gets no history
    // record.
    if (!ARP_ENTRY_IsIncomplete(entry)) {
        ARP_TABLE_ReleaseFromFakeList(entry, ctx);
        // The reason of this change is in the entry just long enough for the history record.
        entry->reason = data.reason;
        ARP_STAT_CreateTblHistory(entry, data.historyKind, ctx);
        entry->reason = ARP_TBL_REASON_EXPIRE;  // what it will go for
    }
}

/// An entry that the forwarding engine knows already becomes one of another type.
void ChangeType(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA &data, ARP_COMP_CB *ctx)
{
    const uint8_t oldType = entry->key.ArpType, newType = data.targetType;
    const bool becomesLocal = oldType == ARP_TBL_TYPE_RD && newType == ARP_TBL_TYPE_DYNAMIC;
    const bool becomesRemote = newType == ARP_TBL_TYPE_RD;
    if (becomesLocal) {
        // Confirm comes here without RenewInfo, so the port and VLANs of a host that is local now
        // must be taken over by hand before the entry is tied to its port/VLAN.
        entry->WorkIfIndex = data.WorkIfIndex;
        entry->uiWorkMainIfIndex = data.uiWorkMainIfIndex;
        entry->PeVid = data.PeVid;
        entry->CeVid = data.CeVid;
        entry->key.CplxType &= ~ARP_TBL_CPLX_SUPP_HOST;
        ARP_ENTRY_MarkPortVlan(entry, ctx);
        ARP_ENTRY_FollowPV(entry, ctx);
    } else if (becomesRemote) {
        // Told before the type changes, while the entry is still the local one that VSTM is to
        // forget.
        ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_VSTM, ifnet, ctx);
    }
    ARP_TABLE_UpdateBDTableType(entry, newType, ifnet, ctx);
    ARP_BIM_UpdataData(ARP_BIM_TABLE, entry, ctx);
    const uint8_t receivers =
        becomesLocal || becomesRemote ? ARP_TO_ALL & ~ARP_TO_FES : ARP_TO_STANDBY | ARP_TO_TELEMETRY;
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, receivers | ARP_TO_BACKUP_PEER, ifnet, ctx);
    entry->reason = data.reason;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
    if (becomesLocal) {
        // The local host record is made last, when the entry already has its new type, port and
        // VLANs.
        ARP_TABLE_ProcLocBSuppByAdd(entry, entry->WorkIfIndex, ctx);
    }
}

/// The data say nothing new: what is still owed to others is done, and the type may change.
void Confirm(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA &data, ARP_COMP_CB *ctx)
{
    const bool isHeard = data.targetType == ARP_TBL_TYPE_DYNAMIC;
    if (entry->TableSubType & ARP_TBL_SUB_BACKUP_PENDING) {
        // Cleared before telling, so that the delayed message goes out once.
        entry->TableSubType &= ~ARP_TBL_SUB_BACKUP_PENDING;
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY | (isHeard ? ARP_TO_BACKUP_PEER : 0), ifnet, ctx);
    }
    // The entry came from the backup peer and is now heard here, so the reason changes to that of
    // the packet and the peer is told.
    if (isHeard && entry->reason == ARP_TBL_REASON_REMOTE) {
        entry->reason = static_cast<uint16_t>(PacketReason(ctx));
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_BACKUP_PEER, ifnet, ctx);
    }
    // Data that only confirm a control entry don't take that type away from it.
    if (entry->key.ArpType != data.targetType && entry->key.ArpType != ARP_TBL_TYPE_CTL) {
        ChangeType(entry, ifnet, data, ctx);
    }
    // Only data that are neither redirected nor synchronised by the peer show that the host itself
    // is unchanged.
    if (entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE && data.targetType != ARP_TBL_TYPE_RD &&
        !(data.syncFlags & SYNC_FLAGS)) {
        ARP_TABLE_NotifyVstmHostNoChange(entry, nullptr, ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Host Nochange, uiIpAddr=0x%x", entry->key.IpAddr);
    }
}

/// The data tell something new, which everybody learns.
void Change(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_TBL_DATA &data, ARP_COMP_CB *ctx)
{
    CountMove(entry, data, ctx);
    // Old state, type and host are noted before RenewInfo and the change of type overwrite them;
    // ARP_TABLE_ProcLocBSuppByUpd needs both sides. Outside VBDIF interfaces oldHost stays zeroed.
    const bool wasIncomplete = ARP_ENTRY_IsIncomplete(entry);
    const uint8_t oldType = entry->key.ArpType;
    ARP_BSUPP_NODE oldHost{};
    if (ifnet->IfPhyType == ARP_IF_VBDIF) {
        ARP_TABLE_BuildBSuppByTbl(entry, &oldHost, entry->WorkIfIndex, ctx);
    }

    entry->DelFlag = 0;
    // An incomplete entry enters the history as added once it gets real data. If the new data are
    // fake too, it remains a modification.
    const bool getsKnown = wasIncomplete && data.ArpStatusFlag != ARP_TBL_STATUS_FAKE;
    data.historyKind = getsKnown ? ARP_HISTORY_ADD : ARP_HISTORY_MODIFY;
    RenewInfo(entry, data, ctx);
    if (entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE) {
        entry->TimeoutType = ARP_TBL_TIMEOUT_AGING;
    }

    uint32_t newType = data.targetType;
    // VSTM hears of the deletion before the type changes below, as in ChangeType.
    if (oldType != ARP_TBL_TYPE_RD && newType == ARP_TBL_TYPE_RD) {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_VSTM, ifnet, ctx);
    }
    // Data that match the control record of a host make this a control entry, even if the caller
    // asked for a dynamic one.
    if (newType != ARP_TBL_TYPE_CTL && ARP_TABLE_CanChangeToFlowTable(entry->key.IpAddr, ifnet, &data, ctx)) {
        newType = ARP_TBL_TYPE_CTL;
    }
    ARP_TABLE_UpdateBDTableType(entry, newType, ifnet, ctx);

    ARP_ENTRY_Touch(entry);
    entry->LearnTime = 0;
    // Sent only after data and type are both final, so that the receivers learn the finished entry
    // in one message.
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_TABLES | ARP_BUFFER_FollowersOf(ifnet) | ARP_TO_BACKUP_PEER, ifnet,
                   ctx);
    ARP_TABLE_ProcLocBSuppByUpd(entry, oldType, newType, &oldHost, wasIncomplete, ctx);
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        ARP_VLINK_VIPDETCT_Add(ifnet, entry, 1, ctx);
    }
    // Holds back confirmation requests for MAC moves right after a change; see CONFIRM_SECONDS.
    entry->SendAckUnlockTime = ARP_TIMER_PUB_GetCurSecond() + CONFIRM_SECONDS;
    ARP_SEC_DelWaitAckNodeByKey(ifnet, entry, ctx);
}

void ClearPeerMark(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // Two conditions: the peer asks for it in its flags, and the entry still bears the mark.
    if (!(data.syncFlags & SYNC_CLEARS_MARK) || !(entry->Source & ARP_TBL_SOURCE_PEER)) {
        return;
    }
    entry->Source &= ~ARP_TBL_SOURCE_PEER;
    if (ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_PROCESS, entry->key.VrIndex, ctx)) {
        const ARP_Text<96> text("DFS clear source flag.if:%u ip:0x%x arpType:0x%x", ifnet->IfIndex, entry->key.IpAddr,
                                entry->key.ArpType);
        ARP_Debug_Process(ifnet, nullptr, nullptr, entry->key.IpAddr, "DFS UpdateDfsSource", text.text,
                          entry->key.VrIndex, ctx);
    }
}

uint32_t TunnelIdOf(const ARP_TBL_ENTRY *entry)
{
    // 0 stands for no tunnel, so ids from before and after a change can be compared without
    // further checks.
    return ARP_ENTRY_HasTunnel(entry) ? entry->tunnel->TunnelId : 0;
}

bool IsTunnelOf(const ARP_TBL_ENTRY *entry, const ARP_MAC_UPD_INFO *update)
{
    // If neither side has a tunnel they agree; if only one has, they don't. The fields are
    // compared only when both have one.
    if (!ARP_ENTRY_HasTunnel(entry) || update->ucNvo3 != 1) {
        return !ARP_ENTRY_HasTunnel(entry) && update->ucNvo3 != 1;
    }
    const ARP_TBL_TNL_INFO &tunnel = *entry->tunnel;
    const bool sameEnds = entry->Encaptype == ARP_TBL_ENCAP_IPV6
                              ? std::memcmp(tunnel.TunnelSrcIpv6, update->SIp6, sizeof update->SIp6) == 0 &&
                                    std::memcmp(tunnel.TunnellDstIpv6, update->DIp6, sizeof update->DIp6) == 0
                              : tunnel.TunnelSrcIp == update->SIp && tunnel.TunnellDstIp == update->DIp;
    return sameEnds && tunnel.TunnelType == update->ucTulType && tunnel.TunnelVrfId == update->uiTulVrfId &&
           tunnel.TunnelId == update->uiTulId && tunnel.TunnelEncapId == update->uiTulEncapId;
}

/// Applies a reply that was kept back, and forgets it first: the update drops it, and its data with it.
uint32_t ApplyKept(ARP_SEC_REPLY_PKT_NODE *reply, ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_DATA data = reply->data;
    ARP_SEC_ReplyPkt_Delete(reply, ctx);
    return ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, ARP_TBL_TYPE_DYNAMIC, ctx);
}

/// A learnt entry that says what the configuration says becomes the static entry itself.
void ConvertToStatic(ARP_TBL_ENTRY *entry, const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = entry->ifnet;
    // The peers are told to forget the learnt entry before it changes its type.
    ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_PEERS, ifnet, ctx);
    ARP_TABLE_UpdateBDTableType(entry, ARP_TBL_TYPE_STATIC, ifnet, ctx);
    entry->ArpStatusFlag = ARP_TBL_STATUS_RESOLVED;
    // Marks from the learnt life are wiped, as they could still lead to the entry being treated as
    // doomed, invalid or half asked.
    entry->DelFlag = 0;
    entry->FlushFilterFlag = 0;
    entry->TblControlFlag &= ~ARP_TBL_CONTROL_INVALID;
    entry->AskTimes = 0;
    entry->key.CplxType = entry->Source = 0;  // how it was learnt
    entry->MlagId = 0;
    entry->reason = ARP_TBL_REASON_CFG;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);

    const bool isBound = image->FixFlag & ARP_TBL_FIX_INTERFACE;
    entry->FixFlag = image->FixFlag;
    uint8_t receivers = ARP_TO_TELEMETRY;
    // On a sub-interface a bound entry uses the interface itself as its port, which is also what
    // ARP_TABLE_IsNeedDelDyn compares with.
    if (isBound && ifnet->IfPhyType == ARP_IF_SUB) {
        entry->WorkIfIndex = entry->IfIndex;
    } else if (!isBound && ifnet->IfPhyType != ARP_IF_VLANIF && entry->WorkIfIndex != 0) {
        entry->WorkIfIndex = entry->uiWorkMainIfIndex = 0;
        receivers |= ARP_TO_FES;  // its host may sit behind any port there
    }
    ARP_ENTRY_FollowPV(entry, ctx);
    // An unbound entry on a VLANIF is left out here and keeps its timer handling.
    if (isBound || ifnet->IfPhyType != ARP_IF_VLANIF) {
        ARP_TABLE_RemoveTableTimer(entry, ctx);
    }
    // The stored copy is written after type, flags and port are settled.
    if (ARP_BIM_IsNeedWrite(*entry)) {
        ARP_BIM_UpdataData(ARP_BIM_TABLE, entry, ctx);
    }
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, receivers, ifnet, ctx);
    if (ARP_QINQ_StaticTblCheck(ifnet, entry, ctx)) {
        ARP_TABLE_SendToEum(ifnet, entry, ctx);
    } else {  // told while it was learnt, and not true again before its interface is up
        ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_BUFFER_FollowersOf(ifnet), ifnet, ctx);
    }
}

bool IsDifferentPlace(const ARP_TBL_ENTRY *one, const ARP_TBL_ENTRY *other)
{
    // Compares where the entries lead, not the MAC, which ARP_TABLE_IsNeedDelDyn has checked
    // before.
    return one->IfIndex != other->IfIndex || one->WorkIfIndex != other->WorkIfIndex || one->PeVid != other->PeVid ||
           one->CeVid != other->CeVid || one->FlowId != other->FlowId;
}

/// False when a learnt entry may become the static one that was configured for its address: both say the same.
bool ARP_TABLE_IsNeedDelDyn(const ARP_TBL_ENTRY *dynamicEntry, const ARP_TBL_ENTRY *staticEntry, const ARP_IFNET *ifnet,
                            ARP_COMP_CB *ctx)
{
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        return true;
    }
    // Another MAC rules the conversion out and also raises the mismatch alarm, so this check is
    // not free of side effects.
    if (dynamicEntry->MacAddr != staticEntry->MacAddr) {
        ARP_ALARM_MacMismatchAdd(staticEntry, dynamicEntry->MacAddr, ctx);
        return true;
    }
    const bool hasVlan = staticEntry->FixFlag & ARP_TBL_FIX_VLAN;
    // With no VLAN fixed in the static entry, the interface's default VLAN is expected. With
    // EthPVid 10, a bound static entry needs a learnt one whose PeVid is 10.
    const uint16_t vlanId = ifnet->ethTag && !hasVlan ? ifnet->ethTag->EthPVid : staticEntry->PeVid;
    const bool isSub = ifnet->IfPhyType == ARP_IF_SUB;
    if (staticEntry->FixFlag & ARP_TBL_FIX_INTERFACE) {
        // A bound static entry must match in interface, port, both VLANs, flow and tunnel. The
        // port of a sub-interface is the interface itself, so there IfIndex takes the place of
        // WorkIfIndex.
        const bool isSame = dynamicEntry->EgressNickName == 0 && dynamicEntry->IfIndex == staticEntry->IfIndex &&
                            staticEntry->WorkIfIndex == (isSub ? dynamicEntry->IfIndex : dynamicEntry->WorkIfIndex) &&
                            dynamicEntry->CeVid == staticEntry->CeVid && dynamicEntry->PeVid == vlanId &&
                            dynamicEntry->FlowId == staticEntry->FlowId;
        return !isSame || !ARP_TABLE_IsTnlInfoSame(dynamicEntry, staticEntry, ctx);
    }
    if (ifnet->IfPhyType == ARP_IF_VBDIF && ARP_Common_IsDC(ctx)) {
        // Anything learnt through a tunnel is replaced, and so is an entry whose place differs in
        // any one field.
        return dynamicEntry->tunnel || IsDifferentPlace(dynamicEntry, staticEntry);
    }
    if (!ARP_IFNET_EndsVlans(ifnet) && isSub && hasVlan) {
        return dynamicEntry->PeVid != vlanId;
    }
    // With neither VLAN nor port given, the learnt place is accepted unless ARP_MAC_GetMultiP
    // finds something for this VLAN and MAC.
    if (!ARP_IFNET_EndsVlans(ifnet) && !isSub && !hasVlan) {
        return ARP_MAC_GetMultiP(dynamicEntry->key.VrIndex, ARP_ENTRY_Vlan(dynamicEntry), dynamicEntry->MacAddr, ctx) !=
               nullptr;
    }
    // Combinations not dealt with above are never converted: the learnt entry is deleted and the
    // static one added.
    return true;
}

}  // namespace

bool ARP_TABLE_IsNeedUpdate(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, uint32_t targetType, ARP_COMP_CB *ctx)
{
    // Without an entry or data there is nothing to compare, and the answer is that an update is
    // needed.
    if (!entry || !data) {
        return true;
    }
    const bool isKnownElsewhere = (entry->key.CplxType & ARP_TBL_CPLX_SUPP_HOST) && ARP_Common_IsForEVPN(ctx);
    const ARP_ENTRY_COMPARE compare = isKnownElsewhere                         ? ARP_ENTRY_COMPARE_HOST
                                      : entry->key.ArpType == ARP_TBL_TYPE_CTL ? ARP_ENTRY_COMPARE_FLOW
                                                                               : ARP_ENTRY_COMPARE_ALL;
    // The order matters: suppression is asked only about data that differ, so repeated equal data
    // don't raise the entry's level.
    return ARP_ENTRY_Differs(entry, data, compare) && !IsSuppressed(entry, data, targetType, ctx);
}

uint32_t ARP_TABLE_UpdateBDArpEx(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *data, uint32_t targetType,
                                 ARP_COMP_CB *ctx)
{
    ARP_SEC_ReplyPkt_DeleteByUpdatingArpTbl(entry, ifnet, ctx);
    return ARP_TABLE_UpdateBDArp(entry, ifnet, data, targetType, ctx);
}

uint32_t ARP_TABLE_UpdateBDArp(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *newData, uint32_t targetType,
                               ARP_COMP_CB *ctx)
{
    // Refused by the limit, yet the result is ARP_RESULT_OK. A caller can't conclude from it that
    // the data were written.
    if (ARP_SEC_PUB_UpdateBDTbl_CheckLimit(entry, newData, ifnet, ctx) == 1) {
        return ARP_RESULT_OK;
    }
    const bool wasIncomplete = ARP_ENTRY_IsIncomplete(entry);
    // An address that gets its first real data from a packet is counted as learnt, and its waiting
    // relay user is dropped.
    if (wasIncomplete && targetType == ARP_TBL_TYPE_DYNAMIC) {
        ARP_SEC_PROTOCOL_PUB_CntArpStat(entry->key.VrIndex, ARP_SEC_STAT_LEARNT, ctx);
        ARP_USER_DelRelayUsrByKey(entry->key.VrIndex, entry->key.IpAddr, ctx);
    }
    // A working copy, since type and reason are set here and Change writes the kind of history
    // record into it. The caller's data stay as they were.
    ARP_TBL_DATA data = *newData;
    data.targetType = static_cast<uint8_t>(targetType);
    data.reason = ChangeReason(targetType, newData, ctx);
    // An entry on another interface, or one already on its way out, isn't changed in place but
    // replaced. When DelFlag is 1 and the interface has ArpLearnCheck set to 1, it isn't learnt
    // back either.
    if (entry->ifnet != ifnet || ARP_ENTRY_IsDoomed(entry)) {
        if (entry->DelFlag == 1 && ifnet->ArpLearnCheck == 1) {
            ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                                "Update BDArp, learn disable. IP = %s, IfIndex = %u",
                                ARP_IpText(entry->key.IpAddr).text, ifnet->IfIndex);
            return ARP_RESULT_OK;
        }
        Relearn(entry, ifnet, data, ctx);
        return ARP_RESULT_OK;
    }

    entry->MlagBatchFlag = 0;
    const uint32_t previousPort = entry->WorkIfIndex;
    const uint8_t previousType = entry->key.ArpType;
    // An incomplete entry takes the data without comparison, so suppression can't delay its first
    // answer. A suppressed change ends up in Confirm like unchanged data: its new values are not
    // written, but the entry's life can still be renewed.
    const bool isNew = wasIncomplete || ARP_TABLE_IsNeedUpdate(entry, &data, targetType, ctx);
    if (!isNew) {
        Confirm(entry, ifnet, data, ctx);
    } else if (targetType == ARP_TBL_TYPE_CTL && entry->key.ArpType != ARP_TBL_TYPE_CTL) {
        return ARP_RESULT_FAIL;
    } else {
        Change(entry, ifnet, data, ctx);
    }
    ARP_MISS_Amer_DelAmerceNode(ifnet, entry->key.IpAddr, ctx);
    entry->ItermVer = data.ItermVer;

    // What the M-LAG peer only confirms keeps its time; an entry of another type may have had none.
    const bool isFromPeer = data.syncFlags & SYNC_FLAGS;
    // For example, flags 0x01 with unchanged data and type leave the remaining time alone, while
    // 0x02 restarts it. Data that aren't from the peer restart it in each case.
    if (!isFromPeer || isNew || entry->key.ArpType != previousType || (data.syncFlags & SYNC_RENEWS)) {
        ARP_ENTRY_StartLife(entry, ifnet, ctx);
    }
    if (isFromPeer) {
        ClearPeerMark(entry, data, ifnet, ctx);
    } else {
        entry->Source = data.Source;
        // The port from before the update goes along, since entry->WorkIfIndex may already hold
        // the new one.
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx, previousPort);
    }
    return ARP_RESULT_OK;
}

bool ARP_TABLE_LiveOn(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // A short way for an entry whose data the caller knows to be unchanged: it is given no data
    // and compares none. False means that nothing was touched and the full update is needed.
    const bool isSettled = entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && entry->key.CplxType == ARP_TBL_CPLX_HEARD &&
                           !ARP_ENTRY_IsIncomplete(entry) && entry->ifnet == ifnet && !ARP_ENTRY_IsDoomed(entry);
    // These are the debts that Confirm settles, so an entry with one of them must not take the
    // short way.
    const bool isOwed = (entry->TableSubType & ARP_TBL_SUB_BACKUP_PENDING) || entry->reason == ARP_TBL_REASON_REMOTE ||
                        entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE;
    if (!isSettled || isOwed) {
        return false;
    }
    ARP_MISS_Amer_DelAmerceNode(ifnet, entry->key.IpAddr, ctx);
    entry->MlagBatchFlag = 0;
    // From here on come the closing steps of ARP_TABLE_UpdateBDArp for data that were heard
    // directly, with version and source set to zero.
    entry->ItermVer = 0;
    entry->Source = 0;
    ARP_ENTRY_StartLife(entry, ifnet, ctx);
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx, entry->WorkIfIndex);  // or it ages there
    return true;
}

void ARP_TABLE_UpdateBDTableType(ARP_TBL_ENTRY *entry, uint32_t newType, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType == newType) {
        return;
    }
    if (!ARP_ENTRY_IsType(newType)) {
        return;
    }
    ARP_IFNET *linkedTo = entry->ifnet;
    // An entry that isn't linked to an interface is searched and stored under the one the caller
    // passed.
    ARP_IFNET *owner = linkedTo ? linkedTo : ifnet;
    ARP_TBL_KEY newKey = entry->key;
    newKey.ArpType = static_cast<uint8_t>(newType);
    // A static entry is searched for without an interface, the other types with their owner.
    if (ARP_TBL_ENTRY *other = ARP_INDEX_Find(newKey, newType == ARP_TBL_TYPE_STATIC ? nullptr : owner, ctx)) {
        ARP_TABLE_DelArpTableNoFresh(other, ctx);  // the address has one entry of each type at most
    }
    // Port/VLAN and tunnel id are kept aside, because untying follows and both are needed again at
    // the end.
    ARP_PV *pv = entry->pv;
    const uint32_t tunnelId = TunnelIdOf(entry);
    // The index goes by the key, so the entry must be out of it before the key changes. It is
    // untied from everything first, and tied again to interface, port/VLAN and tunnel once it is
    // stored under the new key.
    ARP_ENTRY_UntieFromTunnel(entry, ctx);
    ARP_TABLE_ReleaseFromFakeList(entry, ctx);
    ARP_ENTRY_UntieFromPV(entry, ctx);
    ARP_ENTRY_UntieFromIf(entry, ctx);
    ARP_ENTRY_TakeOut(entry, ctx);
    if (newType == ARP_TBL_TYPE_CTL || newType == ARP_TBL_TYPE_RD) {
        // Must come before the new key is set, as the stored copy belongs to the old one.
        ARP_BIM_DelTable(entry, ctx);  // a restart doesn't bring it back
    }
    if (newType == ARP_TBL_TYPE_CTL) {
        ARP_TABLE_RemoveTableTimer(entry, ctx);
    } else if (newType == ARP_TBL_TYPE_RD) {
        // A redirect entry loses the mark of having been heard here, so
        // ARP_TABLE_DelArpTableByHostInfo may later delete it outright.
        newKey.CplxType &= ~ARP_TBL_CPLX_HEARD;
    }
    entry->key = newKey;
    entry->FakeFailCnt = 0;
    ARP_ENTRY_Store(entry, owner, ctx);
    if (linkedTo) {
        ARP_ENTRY_TieToIf(entry, linkedTo, ctx);
    }
    if (pv) {
        ARP_ENTRY_TieToPV(entry, pv, ctx);
    }
    ARP_ENTRY_TieToTunnel(entry, ctx);
    // Tying to the tunnel can yield another id than before, and then the tables have to be told
    // again.
    if (linkedTo && TunnelIdOf(entry) != tunnelId) {  // its tunnel came with it
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_TABLES, linkedTo, ctx);
    }
}

void ARP_TABLE_UpdateTableWithIf(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // Nothing to move, but the FES and telemetry still get the entry.
    if (entry->ifnet == ifnet) {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_FES | ARP_TO_TELEMETRY, ifnet, ctx);
        return;
    }
    ARP_TABLE_ReleaseFromIfnetAndPV(entry, ctx);
    ARP_TABLE_SetEthTagForStaticArp(ifnet, entry);
    ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
    entry->reason = ARP_TBL_REASON_MISS_MSG;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
}

void ARP_TABLE_UpdateTableWithPVKey(ARP_TBL_ENTRY *entry, const ARP_PV_KEY *key, ARP_COMP_CB *ctx)
{
    // Which field holds the VLAN of the port depends on the subtype. Comparing the wrong one would
    // miss a change or move the entry for nothing.
    const uint16_t vlanId = entry->TableSubType & ARP_TBL_SUB_PV_BY_PE_VID ? entry->PeVid : ARP_ENTRY_Vlan(entry);
    if (entry->WorkIfIndex == key->ifIndex && vlanId == key->vlanId) {
        return;
    }
    entry->WorkIfIndex = key->ifIndex;
    // Outside a bridge domain, BridgeID is the VLAN and follows it: for port 7 and VLAN 20, both
    // BridgeID and PeVid become 20. In a bridge domain, BridgeID stays, and PeVid changes only if
    // the pair passes ARP_Check_IsPortVlan.
    if (entry->BridgeType != ARP_LINK_KIND_BD) {
        entry->BridgeID = entry->PeVid = key->vlanId;
    } else if (ARP_Check_IsPortVlan(key->ifIndex, key->vlanId, ctx)) {
        entry->PeVid = key->vlanId;
    }
    // These follow the fields just written: first the mark, then the port/VLAN tie and the limits
    // that count the entry.
    ARP_ENTRY_MarkPortVlan(entry, ctx);
    ARP_ENTRY_FollowPV(entry, ctx);
    ARP_ENTRY_FollowLimits(entry, ctx);
}

void ARP_TABLE_UpdateShortStaticTblWithIf(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_TBL_DATA *newData,
                                          ARP_COMP_CB *ctx)
{
    ARP_TBL_DATA data = *newData;
    data.historyKind = ARP_HISTORY_MODIFY;
    // Takes the reason from the current packet, so this must be called while one is being handled.
    data.reason = static_cast<uint16_t>(PacketReason(ctx));
    if (entry->ifnet == ifnet) {
        RenewInfo(entry, data, ctx);
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_TABLES, ifnet, ctx);
        return;
    }
    // Leaves the old interface before the new data are written, and joins the new one after, so
    // that each step works with the data that belong to it.
    ARP_TABLE_ReleaseFromIfnetAndPV(entry, ctx);
    RenewInfo(entry, data, ctx);
    ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        ARP_VLINK_VIPDETCT_Add(ifnet, entry, 1, ctx);
    }
}

bool ARP_TABLE_CanMacUpdateArp(const ARP_MAC_UPD_INFO *update, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // The update must mean the same address in the same VLAN or bridge domain. This function lets
    // only the place of a MAC change, not the MAC itself.
    if (!ARP_ENTRY_IsIn(entry, update->VlanOrBdId) || update->mac != entry->MacAddr) {
        ARP_MNT_BB_AddText(
            ctx->CompCid, ctx,
            "ARP_TABLE_CanMacUpdateArp:BridgeID or Mac change,don't updateMAC update BDID(%d),local bdid(%d)",
            update->VlanOrBdId, entry->BridgeID);
        return false;
    }
    // Nothing to do when port, VLANs, nickname and tunnel all agree; a difference in one is enough
    // to go on.
    if (update->uiWorkIfindex == entry->WorkIfIndex && update->PeVid == entry->PeVid && update->CeVid == entry->CeVid &&
        update->usNickName == entry->EgressNickName && IsTunnelOf(entry, update)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP TABLE CanMacUpdateArp:Info same,don't update");
        return false;
    }
    ARP_IFNET *ifnet = entry->ifnet;
    if (!ifnet) {
        return false;
    }
    const uint8_t mode = ARP_IFNET_GetArpFixType(ifnet, ctx);
    ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, "Mac update arp check:ucArpFixType:%d", mode);
    if (mode == ARP_FIX_ALL) {
        return false;
    }
    // In this mode the answer is false in any case. If the waiting time is over, the host is asked
    // instead, with a copy of the entry's data that bears the new port, and the entry itself stays
    // unchanged until then.
    if (mode == ARP_FIX_SEND_ACK && entry->key.ArpType != ARP_TBL_TYPE_BACKUP) {
        if (entry->SendAckUnlockTime <= ARP_TIMER_PUB_GetCurSecond()) {
            ARP_TBL_DATA asked;
            ARP_TABLE_SetTempDataInfo(entry, &asked);
            asked.MacAddr = update->mac;
            asked.WorkIfIndex = update->uiWorkIfindex;
            asked.BridgeID = update->VlanOrBdId;
            ARP_SEC_Confirm(entry, ifnet, &asked, ctx);
        }
        return false;
    }
    // Only learnt entries count towards the limit of a port/VLAN, so other types pass here.
    if (!ARP_ENTRY_IsLearnt(entry)) {
        return true;
    }
    const uint16_t vlanId = entry->BridgeType == ARP_LINK_KIND_BD ? update->PeVid : ARP_ENTRY_Vlan(entry);
    const ARP_IF_TBL_LIMIT *limit = ARP_SEC_PUB_GetArpLimit(update->uiWorkIfindex, vlanId, ctx);
    // No limit record means no limit. With a limit of 100, a port/VLAN that holds 99 learnt
    // entries still takes the move, and one that holds 100 refuses it.
    if (!limit || limit->learntNum < limit->limit) {
        return true;
    }
    ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, "Mac update arp check failed for PV limit");
    return false;
}

void ARP_TABLE_AddOrUpdateBackupTbl(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, const ARP_TBL_DATA *data,
                                    ARP_COMP_CB *ctx)
{
    if (ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, key->IpAddr, ctx) != 0) {
        ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                            "Discard backup Entry, because check subNet failed.");
        return;
    }
    // Searches without regard to type, so that backup data can't create a second entry beside a
    // static one.
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, key, ctx);
    if (!entry) {
        ARP_TBL_KEY backupKey = *key;
        backupKey.ArpType = ARP_TBL_TYPE_BACKUP;
        ARP_TBL_DATA learnt = *data;
        learnt.reason = ARP_TBL_REASON_REMOTE;
        ARP_TABLE_AddBDTable(&backupKey, ifnet, &learnt, ctx);
        return;
    }
    if (ARP_ENTRY_IsLearnt(entry)) {
        ARP_TABLE_UpdateBDArpEx(entry, ifnet, data, ARP_TBL_TYPE_BACKUP, ctx);
        return;
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        // The backup data are discarded either way, but their MAC is still used to raise or clear
        // the mismatch alarm of the static entry.
        if (entry->MacAddr != data->MacAddr) {
            ARP_ALARM_MacMismatchAdd(entry, data->MacAddr, ctx);
        } else {
            ARP_ALARM_MacMismatchDel(entry, ctx);
        }
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Discard backup Entry, becase the arp type is not match(arpType = %u).",
                       entry->key.ArpType);
}

uint32_t ARP_TABLE_UpdateBySecPktWhenTimeout(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_SEC_REPLY_PKT_NODE *reply =
        ifnet->replyStrict ? ARP_SEC_ReplyPkt_Search(entry->IfIndex, entry->key.IpAddr, ctx) : nullptr;
    if (!reply) {
        return ARP_RESULT_FAIL;
    }
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "update arp tbl by the cached reply packet.(ifIndex=%x, ipAddr=0x%08x)",
                           entry->IfIndex, entry->key.IpAddr);
    }
    return ApplyKept(reply, entry, ifnet, ctx);
}

void ARP_TABLE_UpdateBySecPktWhenCfgDisable(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    for (;;) {
        ARP_SEC_REPLY_PKT_NODE *reply = ARP_SEC_ReplyPkt_GetFirstMatchNode(ifnet->IfIndex, ctx);
        // The search may return the reply of another interface when this one has none left, hence
        // the second test. Each pass deletes the reply it found, with or without an entry for it,
        // so the loop comes to an end.
        if (!reply || reply->ifIndex != ifnet->IfIndex) {
            return;
        }
        const ARP_TBL_KEY key = {reply->ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
        ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx);
        if (!entry) {
            ARP_SEC_ReplyPkt_Delete(reply, ctx);
            continue;
        }
        if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                               "update arp tbl by the cached reply packet when cfg disable.(ifIndex=%x, ipAddr=0x%08x)",
                               ifnet->IfIndex, key.IpAddr);
        }
        ApplyKept(reply, entry, ifnet, ctx);
    }
}

void ARP_TABLE_SetStaticByDyn(ARP_TBL_ENTRY *entry, const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    // The stored copy of the learnt entry goes first; ConvertToStatic writes a new one if it is
    // needed.
    ARP_BIM_DelTable(entry, ctx);
    ARP_BSUPP_NODE host{};
    // The host is described before the entry is converted or deleted, since the conflict handling
    // at the end needs the old state.
    ARP_TABLE_BuildBSuppByTbl(entry, &host, entry->WorkIfIndex, ctx);
    // ConvertToStatic relies on entry->ifnet, so an entry without an interface must not get that
    // far.
    const bool isFit = !ARP_ENTRY_IsIncomplete(entry) && entry->key.ArpType != ARP_TBL_TYPE_CTL && entry->ifnet &&
                       !ARP_ENTRY_IsDoomed(entry);
    if (isFit && !ARP_TABLE_IsNeedDelDyn(entry, image, entry->ifnet, ctx)) {
        ConvertToStatic(entry, image, ctx);
        ARP_TABLE_ProcHostConflictByUpd(entry, &host, ctx);
        return;
    }
    // Counted before the deletion, as both the interface and the kind of count are read from the
    // entry.
    ARP_ENTRY_CountDeleted(entry->IfIndex,
                           ARP_ENTRY_IsIncomplete(entry) ? ARP_STAT_DEL_FAKEDEL : ARP_STAT_DEL_CFGSTATIC, 1, ctx);
    ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_CFG, ctx);
    ARP_TABLE_AddStaticTable(image, ctx);
    // Uses the image, since the learnt entry is gone by now.
    ARP_TABLE_ProcHostConflictByUpd(image, &host, ctx);
}

uint8_t ARP_TABLE_FollowersOfNew(const ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const uint8_t type = entry->key.ArpType;
    if (type == ARP_TBL_TYPE_IF) {
        return ARP_TO_USERS;  // each hears of them where it takes a gateway's addresses
    }
    // On a distributed interface, an entry that leads through a tunnel isn't passed on unless it
    // is static. The same goes for entries whose VC is down: 0 means that nobody is told.
    const bool isOfOthers = ifnet->DistriEnable == 1 && type != ARP_TBL_TYPE_STATIC && ARP_ENTRY_HasTunnel(entry);
    return isOfOthers || ARP_IFNET_CheckVCDown(ifnet, entry->PeVid, ctx) ? 0 : ARP_BUFFER_FollowersOf(ifnet);
}

void ARP_TABLE_SendToEum(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TABLE_FollowersOfNew(entry, ifnet, ctx), ifnet, ctx);
}

void ARP_TABLE_FlushToEumForMacChange(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // Only the primary tells, and a walk over the interface's entries is spared when nobody
    // follows it.
    if (!ARP_HA_IsPrimaryState(ctx) || !ARP_BUFFER_FollowersOf(ifnet)) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !ARP_ENTRY_IsDoomed(entry)) {
            // Goes through ARP_TABLE_SendToEum, so that the rules for new entries also hold for
            // those told again.
            ARP_TABLE_SendToEum(ifnet, entry, ctx);
        }
    });
}

uint32_t ARP_TABLE_AddNodeByType(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // Takes over the entry. If storing fails, the tunnel and then the entry are freed, so after
    // ARP_RESULT_FAIL the caller must not touch or free either.
    if (ARP_ENTRY_Store(entry, ifnet, ctx)) {
        return ARP_RESULT_OK;
    }
    ARP_Free(entry->tunnel);
    ARP_Free(entry);
    return ARP_RESULT_FAIL;
}

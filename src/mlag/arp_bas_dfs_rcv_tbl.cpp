/*
 * Brings what the M-LAG peer tells of its hosts into the table here. ARP_DFS_ProcBackupDataMsg
 * acknowledges a message, then hands its records to the functions in TOLD, or to those in
 * ARP_DFS_RETURNED if it is a message of ours coming back. An added entry is first given an
 * interface and a port of this device, then dropped if we know better, else learned or merged.
 * Where the two devices disagree, the host is probed to decide. Batch records mark entries at the
 * begin and probe the ones still marked at the end, by way of a row that ARP_DFS_FinishRow
 * completes.
 */
#include "mlag/arp_bas_dfs_rcv_tbl.h"

#include <algorithm>

#include "diagnostics/drop_codes.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_vlan.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_bas_dfs_msg_send.h"
#include "mlag/arp_dfs_active_rcv.h"
#include "mlag/arp_dfs_tbl_vxlan.h"
#include "mlag/full_push.h"
#include "mlag/link_failover.h"
#include "mlag/peer_records.h"
#include "mlag/requests.h"
#include "mlag/returned_records.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/probing.h"
#include "statistics/arp_cor_ipconflict.h"
#include "statistics/entry_history.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"

namespace {

constexpr uint8_t FROM_SYNC = ARP_DFS_SYNC_PERIODIC | ARP_DFS_SYNC_ACTION;  // older than any change of its own
constexpr uint8_t TIMEOUT_WITHDRAWN = 30;                                   // the M-LAG peer has no such entry any more

// ---- an entry of the M-LAG peer

uint32_t DecodeSyncType(uint8_t type)
{
    // Translates bit by bit, since the bits in a message are named apart from the flags of the
    // table. Other bits of the type are left out.
    return (type & ARP_DFS_TYPE_PERIODIC ? ARP_DFS_SYNC_PERIODIC : 0) |
           (type & ARP_DFS_TYPE_PUSH ? ARP_DFS_SYNC_PUSH : 0) | (type & ARP_DFS_TYPE_ACTION ? ARP_DFS_SYNC_ACTION : 0) |
           (type & ARP_DFS_TYPE_FROM_PEER ? ARP_DFS_SYNC_FROM_PEER : 0);
}

/// The interface here on which an entry of the M-LAG peer belongs, with the bridge domain as it is known here; or null.
ARP_IFNET *FindPlace(const ARP_DFS_TOLD &told, ARP_DFS_RCV_TBL *received, const char *tag)
{
    const uint32_t vrId = told.dfs->VrIndex;
    // May replace BdId by the number used here, so it has to run before the lookup and before
    // anything else reads BdId.
    if (!ARP_DFS_GetBridgeIdInVniMode(vrId, received->BdType, &received->BdId, told.ctx)) {
        return nullptr;
    }
    ARP_IFNET *ifnet = ARP_DFS_GetIfFromBackupData(vrId, received->BdType, received->BdId, told.ctx);
    if (!ifnet) {
        ARP_DFS_DebugRecord(told, tag, "Can not find if. bdType:%u bdId:%u", received->BdType, received->BdId);
    }
    return ifnet;
}

/// Fills what the table learns. False when the host can't be reached from here.
bool ARP_DFS_FillArpTblData(const ARP_DFS_TOLD &told, const ARP_IFNET *ifnet, const ARP_DFS_RCV_TBL *received,
                            ARP_TBL_DATA *data)
{
    constexpr char TAG[] = "DFS_FillArpTblData";
    ARP_COMP_CB *ctx = told.ctx;
    ARP_DFS_CB *dfs = told.dfs;
    const bool isDomain = received->BdType == ARP_LINK_KIND_BD;
    *data = {.IfIndex = ifnet->IfIndex,
             .BridgeID = received->BdId,
             .syncFlags = static_cast<uint8_t>(DecodeSyncType(received->type)),
             .PeVid = received->PeVid,
             .CeVid = received->CeVid,
             .MacAddr = received->mac,
             .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
             .FlowId = ARP_NO_FLOW,
             .BridgeType = received->BdType,
             .reason = ARP_TBL_REASON_DFS,
             .Source = ARP_TBL_SOURCE_PEER,
             .MlagId = received->MlagId};
    // Remembered because an address on an interface of the M-LAG peer is treated unlike a host in
    // later steps, such as NeedDetect and LearnFromPeer.
    if (received->type & ARP_TBL_TYPE_IF) {
        data->Source |= ARP_TBL_SOURCE_PEER_IF;
    }
    // An entry behind a tunnel gets its data from the tunnel, so no port is searched for it.
    if (received->tunnel.type != 0) {
        dfs->buffer.RcvTnlAddTblCnt++;
        return ARP_DFS_FillArpTblTnlData(dfs, data, received, ctx) == ARP_RESULT_OK;
    }
    const uint32_t port = ARP_DFS_GetWorkIfIndex(dfs->VrIndex, received, ctx);
    if (port == 0) {
        ARP_DFS_DebugRecord(told, TAG, "Can not find workif.");
        return false;
    }
    // Both are the same at first; only a sub-interface gets another main interface further down.
    data->WorkIfIndex = data->uiWorkMainIfIndex = port;
    if (ARP_DFS_IsPeerLink(dfs, port)) {
        const ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(dfs->pair.MlagTree, received->MlagId);
        // Over the peer link the host can be reached only while the pair is up and the M-LAG's
        // link is up on at least one device. An M-LAG that is unknown here doesn't rule the peer
        // link out.
        if (dfs->pair.Status != 1 || (mlag && mlag->LocalLinkState != 1 && mlag->PeerLinkState != 1)) {
            ARP_DFS_DebugRecord(told, TAG, "Can not set peerlink because all down.");
            return false;
        }
        if (isDomain) {
            data->PeVid = data->CeVid = 0;
        }
    } else if (isDomain && !ARP_Check_IsPortVlan(port, received->PeVid, ctx)) {
        // The port is a sub-interface here, as ARP_DFS_GetWorkIfIndexForVbdIf may return one. Its
        // main interface is stored, or 0 if the interface isn't found.
        const ARP_IFNET *member = ARP_IFNET_GetIfByIfIndex(port, ctx);
        data->uiWorkMainIfIndex = member ? member->MainIfIndex : 0;
    }
    return true;
}

/// True when what the M-LAG peer tells without a change of its own is older than what we know: a change of ours is on
/// its way there, or the host is being asked.
bool IsOutdated(const ARP_DFS_TOLD &told, const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry,
                const ARP_DFS_RCV_TBL *received, uint8_t syncFlags)
{
    constexpr char TAG[] = "DFS_UpdBackupData";
    const ARP_DFS_BUFFER_NODE *pending =
        ARP_DFS_BUFFER_TREE::Find(told.dfs->buffer.Tree, {ifnet->IfIndex, received->IpAddr});
    // We don't have the host, yet a record about it waits to be sent, for instance that it was
    // deleted. Adding it now would bring back what we have just dropped.
    if (!entry) {
        if (pending) {
            ARP_DFS_DebugRecord(told, TAG, "Proc add backup tbl, nothing to do, syncType[%u], oper[%u]", syncFlags,
                                pending->OpType);
        }
        return pending != nullptr;
    }
    // A pending record that comes from a sync itself is no change of ours and doesn't outweigh
    // what is told.
    if (pending && !(pending->SyncType & FROM_SYNC)) {
        ARP_DFS_DebugRecord(told, TAG, "Proc update backup tbl, nothing to do, syncType[%u]", syncFlags);
        return true;
    }
    // An entry marked as deleted or already being asked for is left alone, so that a sync doesn't
    // cut the question short.
    return entry->DelFlag == 1 || entry->AskTimes != 0;
}

/// Lets one last probe decide about an entry, in a second.
void ProbeInASecond(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    // The smaller limit counts, and the entry is set to one try below it, so that one is left.
    // Limits of 5 and 3 give 2. The test for 0 keeps the count from wrapping to 255.
    const uint8_t probes = std::min(detect.ArpProbeTimes, ifnet->detect.ArpProbeTimes);
    entry->TimeoutType = ARP_TBL_TIMEOUT_DFS;
    entry->AskTimes = static_cast<uint8_t>(probes > 0 ? probes - 1 : 0);
    ARP_TABLE_UpdateTableTimer(entry, 1, 0, ctx);
}

// ---- conflicts between the devices' entries

void ReportConflict(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data, ARP_COMP_CB *ctx)
{
    // An address of one of our interfaces makes it a local conflict, any other a remote one. The
    // old values come from our entry, the new ones from the M-LAG peer.
    const bool isOwn = entry->key.ArpType == ARP_TBL_TYPE_IF;
    ARP_IP_CONFLICT_TRACK track = {.type = isOwn ? uint8_t{ARP_IP_CONFLICT_LOCAL} : uint8_t{ARP_IP_CONFLICT_REMOTE},
                                   .vrId = entry->key.VrIndex,
                                   .ipAddr = entry->key.IpAddr,
                                   .oldPeVid = entry->PeVid,
                                   .oldCeVid = entry->CeVid,
                                   .newPeVid = data.PeVid,
                                   .newCeVid = data.CeVid,
                                   .oldIfIndex = entry->IfIndex,
                                   .newIfIndex = data.IfIndex,
                                   .oldMac = entry->MacAddr,
                                   .newMac = data.MacAddr};
    ZEL_SystimeGet(&track.time);
    ARP_IP_CONFLICT_Report(&track, entry->key.VrfIndex, ctx);
}

// Compares the MAC addresses only; the entry stays as it is. An incomplete entry is passed over,
// having no address to compare. For a static entry a different address raises the alarm and the
// same address takes it back.
void ARP_DFS_DealAlarm(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data, ARP_COMP_CB *ctx)
{
    if (ARP_ENTRY_IsIncomplete(entry)) {
        return;
    }
    const bool isSame = entry->MacAddr == data.MacAddr;
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        if (isSame) {
            ARP_ALARM_MacMismatchDel(entry, ctx);
        } else {
            ARP_ALARM_MacMismatchAdd(entry, data.MacAddr, ctx);
        }
        return;
    }
    const bool isRemote =
        entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && ARP_IP_CONFLICT_IsRemoteChecked(entry->key.VrIndex, ctx);
    // Our interface's address is in conflict only with a host. If the M-LAG peer has the address
    // on an interface of its own too, nothing is reported.
    const bool isOurs = entry->key.ArpType == ARP_TBL_TYPE_IF && !(data.Source & ARP_TBL_SOURCE_PEER_IF);
    if (!isSame && (isRemote || isOurs)) {
        ReportConflict(entry, data, ctx);
    }
}

// ---- into the table

/// True when the entry and what the M-LAG peer tells don't agree on the host, who has to be asked then.
bool ARP_DFS_NeedDetect(const ARP_DFS_CB *dfs, const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data)
{
    if (ARP_ENTRY_IsIncomplete(entry)) {
        return false;
    }
    const bool isOverPeerLink = ARP_DFS_IsPeerLink(dfs, entry->WorkIfIndex);
    const bool differs = entry->MacAddr != data.MacAddr || entry->WorkIfIndex != data.WorkIfIndex;
    // Both devices name a port other than the peer link, but a different one or another MAC
    // address. If either way leads over the peer link, a difference alone is no reason to ask.
    if (differs && !isOverPeerLink && !ARP_DFS_IsPeerLink(dfs, data.WorkIfIndex)) {
        return true;
    }
    // The M-LAG peer has the address on an interface of its own, while we reach it through a port
    // of ours.
    return (data.Source & ARP_TBL_SOURCE_PEER_IF) && !isOverPeerLink &&
           !ARP_DFS_IsPeerLink(dfs, entry->uiWorkMainIfIndex);
}

/// True when the M-LAG peer pushes a host that we have elsewhere, or doubt to be there. The push may be older than the
/// host's last move, so the host has to tell.
bool IsDoubtful(const ARP_DFS_CB *dfs, const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data)
{
    // Only entries that come in bulk are doubted here. A single change, which carries neither
    // flag, goes on to be applied, and so does an address of the M-LAG peer's own interface.
    const bool isPushed =
        (data.syncFlags & (ARP_DFS_SYNC_PERIODIC | ARP_DFS_SYNC_PUSH)) && !(data.Source & ARP_TBL_SOURCE_PEER_IF);
    // Example: our entry is at port 7 and the push leads to port 9. If 7 is not the peer link, the
    // host is elsewhere for us.
    const bool isElsewhere = entry->WorkIfIndex != data.WorkIfIndex && !ARP_DFS_IsPeerLink(dfs, entry->WorkIfIndex) &&
                             !ARP_DFS_IsPeerLink(dfs, entry->uiWorkMainIfIndex);
    // This timeout type shows that an earlier disagreement with the M-LAG peer has already put the
    // entry in question.
    const bool isDoubted = ARP_DFS_IsPeerLink(dfs, data.WorkIfIndex) && entry->TimeoutType == ARP_TBL_TIMEOUT_DFS;
    return isPushed && entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !ARP_ENTRY_IsDoomed(entry) &&
           entry->MacAddr == data.MacAddr && (isElsewhere || isDoubted);
}

void ARP_DFS_ProcBackupTblUpd(const ARP_DFS_TOLD &told, ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet,
                              const ARP_TBL_DATA &data)
{
    ARP_COMP_CB *ctx = told.ctx;
    // A copy, because the update below may replace the entry; the key is then used to look it up
    // again.
    const ARP_TBL_KEY key = entry->key;
    // Comes before the check of the type, so that static entries and those of our interfaces get
    // their alarms although they are never changed from here.
    ARP_DFS_DealAlarm(entry, data, ctx);
    if (key.ArpType != ARP_TBL_TYPE_DYNAMIC && key.ArpType != ARP_TBL_TYPE_RD) {
        ARP_DFS_DebugRecord(told, "DFS_UpdBackupData",
                            "Discard dfs backup Entry, becase the arp type is not match(arpType = %u).", key.ArpType);
        return;
    }
    // Our entry stays as it is until the host has answered; the pushed data are not stored.
    if (IsDoubtful(told.dfs, entry, data)) {
        ARP_ENTRY_ProbeSoon(entry, 1, ARP_TBL_TIMEOUT_DFS, ctx);
        return;
    }
    const bool needsDetection = ARP_DFS_NeedDetect(told.dfs, entry, data);
    // The M-LAG peer claims the address for its own interface, but we have a host there. Nothing
    // is taken over: our entry's timeout is run at once, with the tries counted from 0.
    if (needsDetection && (data.Source & ARP_TBL_SOURCE_PEER_IF)) {
        entry->TimeoutType = ARP_TBL_TIMEOUT_DFS;
        entry->AskTimes = 0;
        ARP_PROTOCOL_TimeOutNow(entry, ctx);
        return;
    }
    // Of a host that moves between the devices, each may be about to tell that it has it. Who is right, the host tells.
    const bool isDisputed = ARP_DFS_BUFFER_TakeBack(told.dfs, {ifnet->IfIndex, key.IpAddr}, data.MlagId);
    entry->key.CplxType |= ARP_TBL_CPLX_HEARD;
    ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, ARP_TBL_TYPE_DYNAMIC, ctx);
    // The new data are already in the table at this point, and one probe checks them. The entry is
    // looked up afresh, since the old pointer may no longer hold.
    if (needsDetection || isDisputed) {
        if (ARP_TBL_ENTRY *updated = ARP_TABLE_LookupDTable(ifnet, &key, ctx)) {
            ProbeInASecond(updated, ifnet, ctx);
        }
    }
}

// Takes the key as a copy, because type and flag are set for the new entry only.
void LearnFromPeer(const ARP_DFS_TOLD &told, ARP_TBL_KEY key, ARP_IFNET *ifnet, const ARP_TBL_DATA &data)
{
    key.ArpType = ARP_TBL_TYPE_DYNAMIC;
    key.CplxType |= ARP_TBL_CPLX_HEARD;
    ARP_TABLE_AddBDTable(&key, ifnet, &data, told.ctx);
    // What comes from a sync may be old, so the host is asked once. Fresh changes and addresses of
    // the M-LAG peer's interfaces are taken without a question.
    if (!(data.syncFlags & FROM_SYNC) || (data.Source & ARP_TBL_SOURCE_PEER_IF)) {
        return;
    }
    // The entry may be missing if the table didn't take it.
    if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDTable(ifnet, &key, told.ctx)) {
        ARP_PROTOCOL_ProbeOnce(entry, ifnet, ARP_TBL_TIMEOUT_DFS, UINT8_MAX, told.ctx);
    }
}

void ARP_DFS_UpdArpTable(const ARP_DFS_TOLD &told, ARP_IFNET *ifnet, const ARP_DFS_RCV_TBL *received)
{
    ARP_TBL_DATA data;
    // Tried first: if the host can't be reached from here, neither the table nor its present entry
    // is touched.
    if (!ARP_DFS_FillArpTblData(told, ifnet, received, &data)) {
        return;
    }
    const ARP_TBL_KEY key = {.IpAddr = received->IpAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex};
    // Searched without a type, so that a static entry or one of our interfaces is found as well
    // and no dynamic entry is added beside it.
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, &key, told.ctx);
    // Only data from a sync can be outdated in this sense; a change that the M-LAG peer tells by
    // itself is always considered.
    if ((data.syncFlags & FROM_SYNC) && IsOutdated(told, ifnet, entry, received, data.syncFlags)) {
        return;
    }
    if (entry) {
        ARP_DFS_ProcBackupTblUpd(told, entry, ifnet, data);
    } else {
        LearnFromPeer(told, key, ifnet, data);
    }
}

/// A host may have the address here; on an unnumbered interface any may.
bool ARP_DFS_CanBackupData(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (!ARP_IFNET_IsUp(ifnet, ctx)) {
        return false;
    }
    // An unnumbered interface is forgiven only ARP_DROP_NOT_SAME_NET; refusals for other reasons
    // hold there too.
    const uint32_t refusal = ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, ipAddr, ctx);
    return refusal == 0 || (refusal == ARP_DROP_NOT_SAME_NET && ifnet->IpUnnumber == 1);
}

// Returns false only for a bad length that isn't marked to be skipped. A record without a fitting
// interface, or with an address that can't be here, is dropped but still gives true, like one that
// was handled.
bool ARP_DFS_UpdBackupData(const ARP_DFS_TOLD &told)
{
    constexpr char TAG[] = "DFS_UpdBackupData";
    const uint32_t vrId = told.dfs->VrIndex;
    if (const auto check = ARP_DFS_RcvTblLenCheck(vrId, told.record, told.ctx); check != ARP_DFS_LENGTH_GOOD) {
        return check == ARP_DFS_LENGTH_SKIP;
    }
    ARP_DFS_RCV_TBL received = ARP_DFS_ReadEntry(told.record, false);
    ARP_DFS_ExtraDfsTblExtInfo(told.record, &received.tunnel);
    ARP_IFNET *ifnet = FindPlace(told, &received, TAG);
    if (!ifnet) {
        return true;
    }
    if (!ARP_DFS_CanBackupData(ifnet, received.IpAddr, told.ctx)) {
        ARP_DFS_DebugRecord(told, TAG, "Can not add backup data. if:%u", ifnet->IfIndex);
        return true;
    }
    ARP_DFS_DebugRecord(told, TAG, "Proc add backup tbl. arpType:%u bdType:%u bdId:%u mlagId:%u peVid:%u ceVid:%u",
                        received.type, received.BdType, received.BdId, received.MlagId, received.PeVid, received.CeVid);
    if (const ARP_DFS_TUNNEL &tunnel = received.tunnel; tunnel.type != 0) {
        ARP_DFS_DebugRecord(told, TAG, "tnlType:%u, tnlSip:%s, tnlDip:%s", tunnel.type,
                            ARP_DFS_TunnelEnd(tunnel.type, tunnel.source).text,
                            ARP_DFS_TunnelEnd(tunnel.type, tunnel.destination).text);
    }
    ARP_DFS_UpdArpTable(told, ifnet, &received);
    return true;
}

// ---- an entry that the M-LAG peer has no more

void ARP_DFS_DelArpTable(const ARP_DFS_TOLD &told, ARP_IFNET *ifnet, const ARP_DFS_RCV_TBL &received)
{
    ARP_COMP_CB *ctx = told.ctx;
    const ARP_TBL_KEY key = {.IpAddr = received.IpAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex};
    // Searched without a type, because the answer depends on whose entry it is: ours is told
    // again, a dynamic one is deleted or probed, and others stay untouched.
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, &key, ctx);
    if (!entry) {
        return;
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_IF) {  // it is ours: the M-LAG peer must not forget that
        // The withdrawal is answered with an addition and a gratuitous packet, but only while the
        // interface's protocol is up.
        if (ifnet->IfStatus & ARP_IF_PROTOCOL_UP) {
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx);
            ARP_IFNET_SendGratisPktByIf(ifnet, ctx);
        }
    } else if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && (received.type & ARP_DFS_TYPE_EXPIRED)) {
        // Set before the history is written, and both before the deletion, after which the entry
        // must not be used.
        entry->reason = ARP_TBL_REASON_DFS;
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
        ARP_TABLE_DelArpTable(entry, ctx);
    } else if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
        // Not expired there, just withdrawn: the host may still be reachable from here, so it is
        // asked before its entry goes.
        ARP_ENTRY_ProbeSoon(entry, 1, TIMEOUT_WITHDRAWN, ctx);
    }
}

bool ARP_DFS_DelBackupData(const ARP_DFS_TOLD &told)
{
    constexpr char TAG[] = "DFS_DelBackupData";
    if (!ARP_DFS_CheckChannelTlvLen(told, ARP_DFS_DELETE_RECORD)) {
        return false;
    }
    ARP_DFS_RCV_TBL received = ARP_DFS_ReadEntry(told.record, true);
    ARP_IFNET *ifnet = FindPlace(told, &received, TAG);
    if (ifnet) {
        ARP_DFS_DebugRecord(told, TAG, "Proc del backup tbl. bdType:%u bdId:%u mlagId:%u peVid:%u ceVid:%u arpType:%u",
                            received.BdType, received.BdId, received.MlagId, received.PeVid, received.CeVid,
                            received.type);
        // Runs only when an interface was found. Otherwise there is nothing to delete here, and
        // the record still counts as handled.
        ARP_DFS_DelArpTable(told, ifnet, received);
    }
    return true;
}

// ---- a batch of the M-LAG peer: what it doesn't tell again is asked for

void MarkEntries(ARP_DFS_CB *dfs, uint32_t vrId, ARP_COMP_CB *ctx)
{
    // The mark is what ExpireMarked looks for at the end of the batch.
    ARP_MLAG_ForEntries(dfs, vrId, ctx, [](ARP_TBL_ENTRY *entry, ARP_COMP_CB *) { entry->MlagBatchFlag = 1; });
}

void ExpireMarked(ARP_DFS_CB *dfs, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_MLAG_ForEntries(dfs, vrId, ctx, [](ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx) {
        constexpr uint32_t SOON = 5;
        // Marked entries are probed, not deleted, so a host that answers keeps its entry even if
        // the batch left it out.
        if (entry->MlagBatchFlag == 1) {
            ARP_ENTRY_ProbeSoon(entry, SOON, ARP_TBL_TIMEOUT_AGING, ctx);
        }
    });
}

bool ARP_DFS_UpdateLocalTblInfoByBatchBegin(const ARP_DFS_TOLD &told)
{
    if (!ARP_DFS_CheckChannelTlvLen(told, ARP_DFS_CONTROL_RECORD)) {
        return false;
    }
    // The id comes after the record's type and length, 2 bytes each, and the group id of 4 bytes,
    // so 2 + 2 + 4 = 8. ARP_MLAG_FsmBatchBackupTimeOut writes it in this layout.
    const uint32_t mlagId = told.U32(8);
    ARP_DFS_DebugRecord(told, "DFS_UpdateLocalTblInfoByBatchBegin",
                        "ARP recevice batch backup begin. vrId:%u mLagId:%u ", told.dfs->VrIndex, mlagId);
    ARP_DFS_MsgStatistic(told.dfs, ARP_DFS_RCV_PUSH_BEGIN);
    if (ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(told.dfs->pair.MlagTree, mlagId)) {
        // The M-LAG joins the message's row together with the function to run for it;
        // ARP_DFS_FinishRow sees to what is left of the row.
        ARP_DFS_AddToRow(told, mlag, MarkEntries);
    }
    return true;
}

bool ARP_DFS_UpdateLocalTblInfoByBatchEnd(const ARP_DFS_TOLD &told)
{
    if (!ARP_DFS_CheckChannelTlvLen(told, ARP_DFS_CONTROL_RECORD)) {
        return false;
    }
    const uint32_t mlagId = told.U32(8);
    ARP_DFS_DebugRecord(told, "DFS_UpdateLocalTblInfoByBatchEnd", "ARP recevice batch backup end. vrId:%u mLagId:%u ",
                        told.dfs->VrIndex, mlagId);
    ARP_DFS_MsgStatistic(told.dfs, ARP_DFS_RCV_PUSH_END);
    // An unknown M-LAG is passed over: it has no entries here that could have been marked.
    if (ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(told.dfs->pair.MlagTree, mlagId)) {
        ARP_DFS_AddToRow(told, mlag, ExpireMarked);
    }
    return true;
}

// ---- CPU levels, and requests for the whole table

bool ARP_DFS_UpdCpuLevel(const ARP_DFS_TOLD &told)
{
    if (!ARP_DFS_CheckChannelTlvLen(told, ARP_DFS_CONTROL_RECORD)) {
        return false;
    }
    told.dfs->pair.PeerCpuUsage = told.U32(4);
    // The level is a single byte right behind the usage, which takes bytes 4 to 7.
    told.dfs->pair.PeerCpuLevel = WireReader(told.record).U8(8);
    ARP_DFS_DebugRecord(told, "DFS_UpdCpuLevel", "Proc upd cpu level. level:%u usage:%u", told.dfs->pair.PeerCpuLevel,
                        told.dfs->pair.PeerCpuUsage);
    return true;
}

bool ARP_DFS_ProcRequestSync(const ARP_DFS_TOLD &told)
{
    // The length tells two requests apart. A control record asks for the whole table, and any
    // other length is left to ARP_DFS_ActiveRcvMsg.
    if (told.record.Length() != ARP_DFS_CONTROL_RECORD) {
        ARP_DFS_ActiveRcvMsg(told.dfs, told.record, false, told.ctx);
        return true;
    }
    ARP_MLAG_FsmBackupAllTblInfo(told.dfs, ARP_DFS_PUSH_ALL, told.ctx);
    ARP_DFS_DebugRecord(told, "DFS_ProcRequestSyn", "Proc request sync, vrId=%u", told.dfs->VrIndex);
    return true;
}

/// By ARP_DFS_DATA_TYPE.
constexpr ARP_DFS_RECORD_PROC TOLD[] = {ARP_DFS_UpdateLocalTblInfoByBatchBegin,
                                        ARP_DFS_UpdateLocalTblInfoByBatchEnd,
                                        ARP_DFS_UpdBackupData,
                                        ARP_DFS_DelBackupData,
                                        ARP_DFS_UpdCpuLevel,
                                        ARP_DFS_ProcRequestSync};

}  // namespace

// In VNI mode the number goes in as a VNI and comes out as the bridge domain that belongs to it
// here. In other modes, and for VLANs, it stays untouched and the result is true. On false it
// still holds the VNI and must not be used as a domain.
bool ARP_DFS_GetBridgeIdInVniMode(uint32_t vrId, uint8_t bdType, uint32_t *bdId, ARP_COMP_CB *ctx)
{
    if (bdType != ARP_LINK_KIND_BD || ctx->spec->syncInVniMode != 1) {
        return true;
    }
    const ARP_VNI_KEY key = {vrId, *bdId};
    const ARP_VNI_NODE *vni = ARP_NVO3_VNI_GetNode(&key, ctx);
    if (!vni) {
        ARP_Debug_ProcessVrText(nullptr, vrId, 0, "DFS_GetBdIdByBridgeId", ctx,
                                "Can not find vniNode. vrId:%u vniId:%u", vrId, *bdId);
        return false;
    }
    *bdId = vni->bdId;
    return true;
}

ARP_IFNET *ARP_DFS_GetIfFromBackupData(uint32_t vrId, uint8_t bdType, uint32_t bdId, ARP_COMP_CB *ctx)
{
    if (bdType == ARP_LINK_KIND_BD) {
        const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
        return bd ? ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx) : nullptr;
    }
    // Type 0 is a VLAN. The range is checked before the number is cut to 16 bits, where 65,546
    // would turn into VLAN 10.
    if (bdType != 0 || bdId > ARP_VLAN_MAX) {
        return nullptr;
    }
    const ARP_VLAN_KEY key = {static_cast<uint16_t>(bdId), vrId};
    return ARP_VLAN_GetVlanIfByVlan(&key, ctx);
}

// Acknowledges first and applies afterwards, so an acknowledgement means that the message arrived,
// not that its records were accepted. Acknowledgements of the component end early, and our own
// messages, returned by the M-LAG peer, are walked with other functions than new ones.
void ARP_DFS_ProcBackupDataMsg(const ZEL_MSG *message, ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr size_t AT_CONTROL = 24, CONTROL_HEAD = 8;
    WireReader told = ARP_MSG_Read(message);
    if (told.Length() < ARP_DFS_DATA_HEAD) {
        ARP_Debug_ErrorText(0, 0, dfs->VrIndex, ctx, "Backup head len err. %zu", told.Length());
        return;
    }
    const uint16_t control = told.U16(AT_CONTROL);
    const uint8_t peerAck = told.U8(AT_CONTROL + 2);
    const uint32_t number = told.U32(AT_CONTROL + 4);
    const auto debug = [&](const char *what) {
        ARP_Debug_ProcessVrText(nullptr, dfs->VrIndex, 0, "DFS_ProcBackupDataMsg", ctx, "%s. trans:%u ack:%u", what,
                                number, peerAck);
    };
    // The control length includes its own head of 8 bytes. A smaller value would wrap around when
    // the head is subtracted below.
    if (control < CONTROL_HEAD) {
        return;
    }
    // An acknowledgement is never acknowledged itself, or the two sides would keep answering each
    // other.
    if (told.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK) {
        debug("Receive dfs ack");
        return;
    }
    // If this fails, it is only reported; the records are applied all the same.
    if (ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx) != 0) {
        ARP_Debug_ErrorText(0, 0, dfs->VrIndex, ctx, "Fail to send backup data ack to dfs. trans:%u ack:%u", number,
                            peerAck);
    }
    ARP_DFS_MsgStatistic(dfs, ARP_DFS_RCV_DATA);
    const bool isAck = peerAck == 1;
    // Only new data are returned to the M-LAG peer. A message with the mark is already its answer
    // to one of ours.
    if (!isAck && ARP_DFS_SendPeerAckMsg(message, ctx) == 0) {
        ARP_DFS_MsgStatistic(dfs, ARP_DFS_SND_DATA_ACK);
    } else if (!isAck) {
        ARP_Debug_ErrorText(0, 0, dfs->VrIndex, ctx, "Fail to send backup data ack to peer.trans:%u ack:%u", number,
                            peerAck);
    }
    // The control length counts from offset 24. With 40 the message needs 24 + 40 = 64 bytes, and
    // 40 - 8 = 32 of them are records.
    if (told.Length() < AT_CONTROL + control) {
        ARP_Debug_ErrorText(0, 0, dfs->VrIndex, ctx, "Backup msg len err.(%zu)", told.Length());
        return;
    }
    // Lives only as long as this call, so what the records gather in it has to be finished before
    // the return.
    ARP_DFS_ROW row{};
    const ARP_DFS_TOLD received = {dfs, told.Part(ARP_DFS_DATA_HEAD, control - CONTROL_HEAD), number, ctx, &row};
    if (isAck) {
        debug("Receive arp ack");
        dfs->buffer.RcvSyncTblAckCnt += ARP_DFS_WalkRecords(received, ARP_DFS_RETURNED, true);
        ARP_DFS_MsgStatistic(dfs, ARP_DFS_RCV_DATA_ACK);
    } else {
        // If the count of refused memory rises during the walk, some entries may not have been
        // stored, so the M-LAG peer is asked again.
        const uint32_t refused = ctx->memRefused;
        dfs->buffer.RcvSyncTblCnt += ARP_DFS_WalkRecords(received, TOLD, false);
        if (ctx->memRefused != refused) {
            ARP_DFS_AskAgain(dfs);
        }
        debug("Proc backup data");
    }
    // Comes after the last record, when no further M-LAG can join the row.
    ARP_DFS_FinishRow(received);
}

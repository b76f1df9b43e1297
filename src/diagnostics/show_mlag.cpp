/*
 * Answers display commands about the dfs block that each VR holds: its channel, buffer and
 * periodic sync, its mlag entries, the histories of their state machines, message counts and the
 * peer's interfaces. A command reads its numbers, finds the VR and then the record inside it; each
 * step runs only if the one before succeeded, so that a failure doesn't lead to a second message.
 * Long output is split by the query: uiIndex says where a page starts, and uiEnd set to 0 asks for
 * another. ShowTable also reports in uiStep how many records it wrote.
 */
#include "diagnostics/show_mlag.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_dfs_sync_data.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr char HEAD[] = "  Dfs Group Info          \r\n";
// Fits the longest name passed to ARP_MNT_AddColumn here, LastSendSubMlagTime with 19 letters. The
// lines written by hand in ARP_MNT_Pri_DfsData pad their names to the same column, so a change
// here has to be made there too.
constexpr int NAME_WIDTH = 19;

// Labels for channel.MsgStat, paired with it by position alone: entry i names counter i, so both
// must keep the same order. A label too few would still compile and leave a null pointer at the
// end for "%s".
const char *const MESSAGE_COUNTS[ARP_DFS_COUNTS] = {
    "Receive Register",
    "Receive Register Ack",
    "Send Register",
    "Send Register Ack",
    "Send Subscribe Mlag",
    "Receive Subscribe Mlag Ack",
    "Send Subscribe dfs",
    "Receive Subscribe dfs Ack",
    "Send Subscribe peerlink",
    "Receive Subscribe peerlink Ack",
    "Receive batch begin",
    "Send batch begin Ack",
    "Receive batch update",
    "Receive batch end",
    "Send batch end Ack",
    "Receive real notify",
    "Send real notify Ack",
    "Send squence error",
    "Receive squence error Ack",
    "Send sync channel",
    "Receive sync channel Ack",
    "Receive sync channel",
    "Send sync channel Ack",
    "Receive unregister",
    "Send sync unregister Ack",
    "Send Subscribe Sync",
    "Receive Subscribe Sync Ack",
    "Receive push begin",
    "Receive push end",
    "Send push begin",
    "Send push end",
};

/// A VR that a page is about; null after it wrote why not.
const ARP_VR_NODE *FindVr(ARP_TextWriter &page, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        page.Add("Info: The VS does not exist.\r\n\r\n");
    }
    return vr;
}

// Looks only in the tree of the given VR, so an mlagId that exists under another VR counts as
// missing. Null comes back after the message was written, and callers then add nothing.
const ARP_MLAG_ENTRY *FindMlag(ARP_TextWriter &page, const ARP_VR_NODE &vr, uint32_t mlagId)
{
    const ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(vr.dfs.pair.MlagTree, mlagId);
    if (!mlag) {
        page.Add("Info: The mlag does not exist.\r\n\r\n");
    }
    return mlag;
}

/// Seconds since then, 0 for never.
uint32_t Since(uint32_t second)
{
    // With 500 as the current second and 380 stored, the result is 120. Without the test for 0,
    // something that never happened would show the whole clock value as its age. The result is
    // also 0 for something stored within the current second.
    return second == 0 ? 0 : ARP_TIMER_PUB_GetCurSecond() - second;
}

// Cuts a timer handle down to its low 32 bits for a numeric column: 0x123456789 shows as
// 0x23456789 would. The result is for display and can't be turned back into a handle.
uint32_t Low(uintptr_t handle)
{
    return static_cast<uint32_t>(handle);
}

// Writes one VR's whole block as one page. It only reads dfs, and leaves the paging to its caller,
// which knows whether more VRs follow.
void ARP_MNT_Pri_DfsData(ARP_TextWriter &page, const ARP_DFS_CB &dfs, ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(dfs.DfsPid, ctx);
    // True only if there is a partner entry for DfsPid, its CompStatus isn't 0 and this component
    // isn't in standby. DfsStatus and PeerLinkState are then shown as 0, while the values stored
    // in dfs stay as they are. Without a partner entry the stored values are shown.
    const bool isStale = partner && partner->CompStatus != 0 && ctx->CompWorkMode != ARP_HA_STANDBY;
    // Turns one bit of SubStatus into 0 or 1 whatever its position, so that a set bit 0x8 shows as
    // 1 and not as 8.
    const auto has = [&](uint8_t bit) -> uint32_t { return (dfs.channel.SubStatus & bit) != 0; };
    page.Add("  Dfs Group Info\r\n");
    ARP_MNT_AddColumn(page, NAME_WIDTH,
                      {{"DfsPid", dfs.DfsPid},
                       {"VrIndex", dfs.VrIndex},
                       {"PeerCpuLevel", dfs.pair.PeerCpuLevel},
                       {"PeerCpuUsage", dfs.pair.PeerCpuUsage},
                       {"MlagBatchSeqNum", dfs.channel.MlagBatchSeqNum},
                       {"CompFsmState", dfs.channel.FsmState},
                       {"RecordPos", dfs.channel.FsmRecord.RecordPos},
                       {"FlowCtrlState", dfs.channel.FlowCtrlState},
                       {"FlowCtlStartTime", dfs.channel.FlowCtlStartTime},
                       {"FlowCtlEndTime", dfs.channel.FlowCtlEndTime},
                       {"FlowCnt", dfs.channel.FlowCnt},
                       {"Sequence", dfs.channel.Sequence}});
    page.Add("  SecNow(s.ms)        = %u.%u\r\n", dfs.SecNow, dfs.MilliSecNow);
    ARP_MNT_AddColumn(page, NAME_WIDTH,
                      {{"LastSendRegTime", dfs.channel.LastSendRegTime},
                       {"LastSendSeqErrTime", dfs.channel.LastSendSeqErrTime},
                       {"LastSendSubDfsTime", dfs.channel.LastSendSubDfsTime},
                       {"LastSendSubMlagTime", dfs.channel.LastSendSubMlagTime},
                       {"LastSendSubSyncTime", dfs.channel.LastSendSubSyncTime},
                       {"CustomerStatus", has(ARP_DFS_CUSTOMER)},
                       {"ProducerStatus", has(ARP_DFS_PRODUCER)},
                       {"DfsSubStatus", has(ARP_DFS_GROUP_SUBSCRIBED)},
                       {"PeerLinkSubStatus", has(ARP_DFS_PEERLINK_SUBSCRIBED)},
                       {"MlagSubStatus", has(ARP_DFS_MLAG_SUBSCRIBED)},
                       {"SyncSubStatus", has(ARP_DFS_SYNC_SUBSCRIBED)},
                       {"DfsGroupId", dfs.pair.GroupId},
                       {"DfsStatus", isStale ? 0u : dfs.pair.Status},
                       {"DfsTunnelMtu", dfs.pair.TunnelMtu},
                       {"PeerLinkIfIndex", dfs.pair.PeerLinkIfIndex},
                       {"PeerLinkID", dfs.pair.PeerLinkID},
                       {"PeerLinkState", isStale ? 0u : dfs.pair.PeerLinkState},
                       {"MlagNum", dfs.pair.MlagTree.count},
                       {"SendTimer", Low(dfs.SendTimer)},
                       {"BackupTimer", Low(dfs.buffer.Timer)},
                       {"BackupTimerCnt", dfs.buffer.TimerCnt},
                       {"CurTransNum", dfs.channel.CurTransNum},
                       {"BackupTreeCnt", dfs.buffer.Tree.count},
                       {"BackupRateFlag", dfs.buffer.RateFlag},
                       {"BackupRateLimit", dfs.buffer.RateLimit},
                       {"RetransmitFlag", dfs.buffer.RetransmitFlag},
                       {"RetransmitTimerCnt", dfs.buffer.RetransmitTimerCnt},
                       {"RetransmitTimes", dfs.buffer.RetransmitTimes}});
    const ARP_DFS_PERIOD_SYNC &sync = dfs.periodSync;
    ARP_MNT_AddColumn(page, NAME_WIDTH, {{"FullSyncTimes", sync.FullSyncTimes}});
    // The current second stands in brackets beside the stored one, both in hex, so that the age
    // can be worked out from the line. DelaySyncInterval is the time since DelaySyncStartTime, not
    // a configured interval.
    page.Add("  LastFullSyncTime    = 0x%x (0x%x)\r\n", sync.LastFullSyncTime, ARP_TIMER_PUB_GetCurSecond())
        .Add("  DelaySyncTimes      = %u\r\n", sync.DelaySyncTimes)
        .Add("  DelaySyncInterval   = %u\r\n", Since(sync.DelaySyncStartTime));
    ARP_MNT_AddColumn(page, NAME_WIDTH,
                      {{"PeriodSyncTimes", sync.PeriodSyncTimes}, {"PeriodSyncTimer", Low(sync.PeriodSyncTimer)}});
    // The temporary that ARP_IpText makes lives until the end of the whole chained statement, so
    // its text is still valid inside Add. Keeping the pointer for a later statement would leave it
    // dangling.
    page.Add("  PeriodSync.if       = %u\r\n", sync.ifIndex)
        .Add("  PeriodSync.ip       = %s\r\n", ARP_IpText(sync.ipAddr).text)
        .Add("  PeriodSync.type     = %u\r\n", sync.type);
    // Shown as an age in seconds, or 0 if none was stored, and not as the time that the name
    // suggests.
    ARP_MNT_AddColumn(page, NAME_WIDTH, {{"lastDiagLogTime", Since(dfs.buffer.lastDiagLogTime)}});
    page.Add("  \r\n");
}

// Used for the history of a group and of a single mlag alike, so both displays have the same line
// format.
void ShowHistory(ARP_TextWriter &page, const ARP_FSM_HISTORY &history)
{
    // RecordPos is taken as the number of records to show, from index 0 on. With RecordPos 0 only
    // the blank closing line is written.
    for (uint8_t i = 0; i < history.RecordPos; i++) {
        const ARP_FSM_RECORD &record = history.record[i];
        const ZEL_SYSTIME &time = record.time;
        page.Add("  [%02u-%02u %02u:%02u:%02u.%03u]old state = 0x%x, new state = 0x%x, event = 0x%x \r\n", time.month,
                 time.day, time.hour, time.minute, time.second, time.millisecond, record.oldState, record.newState,
                 record.event);
    }
    page.Add("  \r\n");
}

/// Fills the page with the records from the one on that is the next: whole lines, as `line(record, number)` gives them.
template <auto Node, class Line>
void ShowTable(ARP_TextWriter &page, const DUX_RBT_TREE &tree, ARP_INNER_DATA_QRY *query, Line line)
{
    uint32_t number = 0;
    // Counts the records written on this page alone, so it has to start at 0 each time.
    query->uiStep = 0;
    for (const auto &record : ARP_RBT_Each<Node>(tree)) {
        // Skips what earlier pages showed, and leaves number counting from 1 for the record at
        // hand. With uiIndex 20, the first twenty records are skipped and the next one is handed
        // to line as number 21.
        if (number++ < query->uiIndex) {
            continue;
        }
        // The line is built aside first, because its length must be known before it goes to the
        // page; a line that doesn't fit can then be held back whole.
        const ARP_Text<96> text = line(record, number);
        // The record that doesn't fit isn't counted in uiStep, so it can open the next page. If a
        // page starts at uiIndex 20 and takes 15 lines, uiStep is 15 and the next record to show
        // is at 35.
        if (std::strlen(text.text) > page.Room()) {
            query->uiEnd = 0;
            return;
        }
        // Goes through "%s" so that the finished text isn't read as a format again.
        page.Add("%s", text.text);
        query->uiStep++;
    }
    // Reached only when the walk got to the end of the tree. uiEnd keeps its value here, which
    // marks the last page.
    page.Add("\r\n");
}

// One line for each interface of the peer, over as many pages as needed.
void ShowPeerVifs(ARP_TextWriter &page, const ARP_DFS_CB &dfs, ARP_INNER_DATA_QRY *query)
{
    // Totals and column heads belong to the first page only. They are written before the table, so
    // ShowTable sees only the room that they leave. The addresses are summed over the interfaces
    // because each one keeps its own tree of them.
    if (query->uiIndex == 0) {
        uint32_t ips = 0;
        for (const ARP_DFS_PEER_VIF &vif : ARP_RBT_Each<&ARP_DFS_PEER_VIF::node>(dfs.pair.peerVifs)) {
            ips += vif.ips.count;
        }
        page.Add("  Peer vIf count   = %u\r\n  Peer vIfIp count = %u\r\n", dfs.pair.peerVifs.count, ips)
            .Add(
                "  ---------------------------------------------------------\r\n"
                "  index     bdType   bdId     ipCnt   mac            status\r\n"
                "  ---------------------------------------------------------\r\n");
    }
    ShowTable<&ARP_DFS_PEER_VIF::node>(
        page, dfs.pair.peerVifs, query, [](const ARP_DFS_PEER_VIF &vif, uint32_t number) {
            // The widths match the column heads above. Even with ten-digit numbers a line has 65
            // characters, well within the 96 of the buffer; a wider column must keep to that
            // limit. A type other than ARP_DFS_PEER_VLANIF shows as BD, and a status other than 1
            // as DOWN.
            return ARP_Text<96>("  %-9u %-8s %-8u %-7u %02X%02X-%02X%02X-%02X%02X %s\r\n", number,
                                vif.key.ifType == ARP_DFS_PEER_VLANIF ? "VLAN" : "BD", vif.key.ifId, vif.ips.count,
                                ARP_MAC_BYTES(vif.mac), vif.status == 1 ? "UP" : "DOWN");
        });
}

// Details of one interface of the peer, then its addresses. As above, the details and heads come
// only at uiIndex 0, and later pages go on with addresses alone.
void ShowPeerVif(ARP_TextWriter &page, const ARP_DFS_PEER_VIF &vif, ARP_INNER_DATA_QRY *query)
{
    if (query->uiIndex == 0) {
        page.Add("  mac     = %02X%02X-%02X%02X-%02X%02X\r\n", ARP_MAC_BYTES(vif.mac))
            .Add("  macAge  = %u\r\n  status  = %s\r\n", vif.macAge, vif.status == 1 ? "UP" : "DOWN")
            .Add("  statAge = %u\r\n  ifAge   = %u\r\n  ipCnt   = %u\r\n", vif.statAge, vif.ifAge, vif.ips.count)
            .Add(
                "  ----------------------------------------------\r\n"
                "  index     ip              mask ipType ageFlag \r\n"
                "  ----------------------------------------------\r\n");
    }
    ShowTable<&ARP_DFS_PEER_VIF_IP::node>(page, vif.ips, query, [](const ARP_DFS_PEER_VIF_IP &ip, uint32_t number) {
        // Only ipType 1 shows as main; other values show as sub. The line must fit the 96
        // characters of ARP_Text here as well.
        return ARP_Text<96>("  %-9u %-15s %-4u %-6s %-7u\r\n", number, ARP_IpText(ip.key.ipAddr).text,
                            ip.key.maskLength, ip.key.ipType == 1 ? "main" : "sub", ip.ageFlag);
    });
}

}  // namespace

// Without an argument it shows the VRs in turn, one a page, until uiIndex is past the last of
// them. With a VR number it shows that one on a single page and leaves uiEnd alone.
uint32_t ARP_MNT_GetDFSInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc == 0) {
        if (const auto *vr = RecordAt<&ARP_VR_NODE::link>(ctx->vr->vrs, query->uiIndex)) {
            ARP_MNT_Pri_DfsData(page, vr->dfs, ctx);
            query->uiEnd = 0;
        }
        return ARP_RESULT_OK;
    }
    uint32_t vrId;
    const bool isRead = ARP_MNT_ReadNumbers(page, query, "dfs [ <vsId> ]", {{&vrId, "vsId"}});
    // vrId has no value unless the read succeeded, so the lookup depends on isRead. FindVr has
    // already written the message when vr is null.
    if (const ARP_VR_NODE *vr = isRead ? FindVr(page, vrId, ctx) : nullptr) {
        ARP_MNT_Pri_DfsData(page, vr->dfs, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetMlagInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vrId, mlagId;
    const bool isRead =
        ARP_MNT_ReadNumbers(page, query, "dfs-mlag <vsId> <mlagId>", {{&vrId, "vsId"}, {&mlagId, "mlagId"}});
    // Each step passes null on to the next, so neither vrId nor mlagId is used after a failed
    // read, and one test of mlag covers all three failures. Past that test vr isn't null either,
    // which the lines below rely on.
    const ARP_VR_NODE *vr = isRead ? FindVr(page, vrId, ctx) : nullptr;
    const ARP_MLAG_ENTRY *mlag = vr ? FindMlag(page, *vr, mlagId) : nullptr;
    if (!mlag) {
        return ARP_RESULT_OK;
    }
    page.Add("%s", HEAD);
    ARP_MNT_AddColumn(page, NAME_WIDTH,
                      {{"DfsPid", mlag->DfsPid},
                       {"VrIndex", mlag->VrIndex},
                       {"DfsGroupId", vr->dfs.pair.GroupId},
                       {"DfsStatus", vr->dfs.pair.Status},
                       {"DfsTunnelMtu", vr->dfs.pair.TunnelMtu}});
    page.Add(" Mlag info                   \r\n");
    ARP_MNT_AddColumn(page, NAME_WIDTH,
                      {{"IfIndex", mlag->IfIndex},
                       {"MlagId", mlag->MlagId},
                       {"MlagState", mlag->MlagState},
                       {"CompFsmState", mlag->CompFsmState},
                       {"LocalLinkState", mlag->LocalLinkState},
                       {"PeerLinkState", mlag->PeerLinkState},
                       {"BatchBackupStatus", mlag->BatchBackupStatus},
                       {"DeleteFlag", mlag->DeleteFlag},
                       {"RecordPos", mlag->FsmRecord.RecordPos},
                       {"FlowCnt", mlag->FlowCnt},
                       {"FlowCtlStartTime", mlag->FlowCtlStartTime},
                       {"FlowCtrlEndTime", mlag->FlowCtrlEndTime},
                       {"WaitBatchAckTimes", mlag->WaitBatchAckTimes}});
    page.Add("  \r\n");
    return ARP_RESULT_OK;
}

/// The messages, and on a second page the entries: they don't fit on one.
uint32_t ARP_MNT_GetDFSStatisticInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vrId;
    const bool isRead = ARP_MNT_ReadNumbers(page, query, "dfs-statistics <vsId>", {{&vrId, "vsId"}});
    const ARP_VR_NODE *vr = isRead ? FindVr(page, vrId, ctx) : nullptr;
    if (!vr) {
        return ARP_RESULT_OK;
    }
    const ARP_DFS_CB &dfs = vr->dfs;
    // The first page takes the counters of MsgStat and asks for another. A page with a different
    // uiIndex goes on to the second group below, which leaves uiEnd alone and so is the last. The
    // number is read and the VR looked up again for both.
    if (query->uiIndex == 0) {
        page.Add("  Dfs Statistics \r\n");
        for (uint32_t i = 0; i < ARP_DFS_COUNTS; i++) {
            page.Add("  %-30s = 0x%x \r\n", MESSAGE_COUNTS[i], dfs.channel.MsgStat[i]);
        }
        query->uiEnd = 0;
        return ARP_RESULT_OK;
    }
    // These counters lie in three different parts of dfs, so each is paired with its label here
    // and not by position as in MESSAGE_COUNTS. The width of 30 is the same as on the first page,
    // to keep the columns in line.
    const ARP_MNT_LINE counts[] = {{"Send Sync Tbl", dfs.buffer.SendSyncTblCnt},
                                   {"Send Sync Tbl fail", dfs.buffer.SendSyncTblFailCnt},
                                   {"Receive Sync Tbl Ack", dfs.buffer.RcvSyncTblAckCnt},
                                   {"Receive Sync Tbl", dfs.buffer.RcvSyncTblCnt},
                                   {"Send last period Sync", dfs.periodSync.lastSent},
                                   {"Send current period Sync", dfs.periodSync.currentSent},
                                   {"Send Tnl Add Tbl", dfs.buffer.SendTnlAddTblCnt},
                                   {"Receive Tnl Add Tbl", dfs.buffer.RcvTnlAddTblCnt},
                                   {"Active Request Count", dfs.active.requests.count},
                                   {"Send active request", dfs.active.sent},
                                   {"Receive active request ack", dfs.active.receivedAcks},
                                   {"Receive active request", dfs.active.received}};
    for (const ARP_MNT_LINE &count : counts) {
        page.Add("  %-30s = 0x%x \r\n", count.name, count.value);
    }
    page.Add("  \r\n");
    return ARP_RESULT_OK;
}

// Shows the state changes of the group, or of one mlag if a second number is given.
uint32_t ARP_MNT_GetDFSFsmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr char USAGE[] = "dfs-fsm <vsId> [ <mlagId> ]";
    uint32_t vrId, mlagId;
    // Only a count of two selects the mlag form; any other count goes to the read of a single
    // number.
    const bool hasMlag = query->uiArgc == 2;
    const bool isRead = hasMlag ? ARP_MNT_ReadNumbers(page, query, USAGE, {{&vrId, "vsId"}, {&mlagId, "mlagId"}})
                                : ARP_MNT_ReadNumbers(page, query, USAGE, {{&vrId, "vsId"}});
    const ARP_VR_NODE *vr = isRead ? FindVr(page, vrId, ctx) : nullptr;
    // If vr is null, the else branch gets a null mlag without calling FindMlag, so nothing more is
    // written. That also keeps mlagId from being used when only one number was read.
    if (vr && !hasMlag) {
        page.Add("  Dfs Group FSM Info          \r\n");
        ShowHistory(page, vr->dfs.channel.FsmRecord);
    } else if (const ARP_MLAG_ENTRY *mlag = vr ? FindMlag(page, *vr, mlagId) : nullptr) {
        page.Add("  Mlag FSM Info          \r\n");
        ShowHistory(page, mlag->FsmRecord);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetDfsPeerInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vrId = 0, type = 0, id = 0;
    // One argument lists all interfaces of the peer, three pick one of them. Two are turned down,
    // since a bdType means nothing without its bdId. The later reads of apcArgs rely on this
    // check.
    if (query->uiArgc != 1 && query->uiArgc != 3) {
        page.Add(
            "Info: Pls input correct para.\r\n(For example: display arp inner-data dfs-peer <vsId> [<bdType> "
            "<bdId>]), bdType: 1(VLAN) 2(BD).\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (DUX_StrToUint32(query->apcArgs[0], &vrId) != 0) {
        page.Add("Info: Input vsId error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    // The VR is looked up before bdType and bdId are read, so a wrong VR is reported first even if
    // those are wrong too.
    const ARP_VR_NODE *vr = FindVr(page, vrId, ctx);
    if (!vr) {
        return ARP_RESULT_OK;
    }
    if (query->uiArgc == 1) {
        ShowPeerVifs(page, vr->dfs, query);
        return ARP_RESULT_OK;
    }
    // The range is checked on the full number, before the cast to 8 bits in the key below, where
    // 257 would turn into 1. The key joins VR, type and number, so a VLAN and a BD with the same
    // number stay apart.
    if (DUX_StrToUint32(query->apcArgs[1], &type) != 0 || (type != ARP_DFS_PEER_VLANIF && type != ARP_DFS_PEER_VBDIF)) {
        page.Add("Info: Input bdType error (VLAN: 1, BD: 2).\r\n\r\n");
    } else if (DUX_StrToUint32(query->apcArgs[2], &id) != 0) {
        page.Add("Info: Input bdId error.\r\n\r\n");
    } else if (const auto *vif =
                   ARP_DFS_PEER_VIF_TREE::Find(vr->dfs.pair.peerVifs, {vrId, static_cast<uint8_t>(type), id})) {
        // The interface is looked up again for each page. If it is gone by then, the display ends
        // with the message below.
        ShowPeerVif(page, *vif, query);
    } else {
        page.Add("Info: The peer instance to be queried does not exist.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

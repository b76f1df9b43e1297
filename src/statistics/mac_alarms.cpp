/*
 * Tracks two kinds of trouble with MACs: conflicts between hosts, and static entries whose address
 * was seen with another MAC. A conflict sits in a tree for lookup by key and in a list for its
 * kind, so both must be changed together; its state tells whether the platform took the alarm. A
 * mismatch sits in a tree alone and can stay for a while after its alarm is cleared. The periodic
 * functions raise again what lasts and end what has not been seen for long enough. Forgetting
 * drops records silently, whereas ending them also clears their alarms.
 */
#include "statistics/mac_alarms.h"

#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_mac_ip_alarm.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "statistics/alarm_report.h"
#include "statistics/arp_bas_log.h"
#include "table/arp_bas_table.h"

namespace {

// Counted from updateSecond, which a new sighting or a changed static entry renews.
constexpr uint32_t MISMATCH_SECONDS = 1800;

// The kind is used as an index unchecked, so a key must carry a valid one.
ARP_LIST &ListOf(const ARP_CONFLICT_KEY &key, ARP_COMP_CB *ctx)
{
    return ctx->log->conflicts[key.kind].records;
}

/// Writes that the platform refused to raise ("send") or clear ("resolve") an alarm.
uint32_t ReportRefusal(uint32_t result, const char *action, const ARP_MAC_CONFLICT_NODE &conflict, ARP_COMP_CB *ctx)
{
    // The result is handed through, so callers can wrap a report in this call and still test for
    // 0.
    if (result == 0) {
        return 0;
    }
    const ARP_CONFLICT_KEY &key = conflict.key;
    char text[160];
    ARP_TextWriter writer(text, sizeof text);
    if (key.kind == ARP_CONFLICT_MAC) {
        writer.Add("ARP mac conflict %s alarm failed, ret=%u, ifIndex=%u, conflictMac=" ARP_MAC_FORMAT ", srcIp=%u",
                   action, result, key.ifIndex, ARP_MAC_BYTES(key.mac), key.srcIp);
    } else {
        writer.Add("ARP mac ip conflict %s alarm failed, ret=%u, cifIndex=%u, cMac=" ARP_MAC_FORMAT ", cIp=0x%x",
                   action, result, key.ifIndex, ARP_MAC_BYTES(key.mac), key.srcIp);
    }
    // The finished text goes in as an argument of "%s", so it isn't read as a format itself.
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", text);
    ARP_Debug_Event(key.ifIndex, 0, conflict.seen.vrId, text, ctx);
    return result;
}

/// The primary board keeps to the maximum, and this board had it set lower.
void ReportExcess(uint8_t kind, ARP_COMP_CB *ctx)
{
    const ARP_CONFLICT_ALARM &alarms = ctx->log->conflicts[kind];
    // This reports and removes nothing; a count equal to the maximum is still in order.
    if (alarms.records.count > alarms.maxNum) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           kind == ARP_CONFLICT_MAC
                               ? "[ARP] arp mac conflict alarm count err, uiMacConflictAlarmCount=%u."
                               : "[ARP] arp mac ip conflict alarm count err, uiMacIpConflictAlarmCount=%u.",
                           alarms.records.count);
    }
}

uint32_t ReportMac(uint32_t action, uint32_t cause, const ARP_MAC_CONFLICT_NODE &conflict, ARP_COMP_CB *ctx)
{
    const ARP_CONFLICT_KEY &key = conflict.key;
    const ARP_CONFLICT_SIGHTING &seen = conflict.seen;
    return ARP_ALARM_Report(action, cause, ARP_ALARM_MAC_USED, ctx, "%_T_4%_T_6%_ipv4%u%u%_T_4%_VSID", &key.ifIndex,
                            &key.mac, key.srcIp, uint32_t{seen.peVid}, uint32_t{seen.ceVid}, &seen.workIfIndex,
                            seen.vrId);
}

uint32_t ReportMacIp(uint32_t action, uint32_t cause, const ARP_CONFLICT_KEY &key, const ARP_CONFLICT_SIGHTING &seen,
                     ARP_COMP_CB *ctx)
{
    // Unlike ReportMac, this names a second party: the MAC and address with which the key's host
    // is in conflict.
    return ARP_ALARM_Report(action, cause, ARP_ALARM_MAC_AND_ADDRESS_USED, ctx,
                            "%_T_4%_T_6%_ipv4%_T_6%_ipv4%u%u%_T_4%_VSID", &key.ifIndex, &key.mac, key.srcIp,
                            &seen.dstMac, seen.dstIp, uint32_t{seen.peVid}, uint32_t{seen.ceVid}, &seen.workIfIndex,
                            seen.vrId);
}

uint32_t ClearConflict(const ARP_MAC_CONFLICT_NODE &conflict, uint32_t cause, ARP_COMP_CB *ctx)
{
    const ARP_CONFLICT_KEY &key = conflict.key;
    if (key.kind == ARP_CONFLICT_MAC) {
        return ReportRefusal(ReportMac(ARP_ALARM_CLEAR, cause, conflict, ctx), "resolve", conflict, ctx);
    }
    // The clearing alarm puts the key's own interface, MAC and address in the place of the other
    // party, not the last one seen. The VLANs aren't named and take their defaults; the VR is kept
    // from the sighting.
    const ARP_CONFLICT_SIGHTING itself = {
        .workIfIndex = key.ifIndex, .vrId = conflict.seen.vrId, .dstMac = key.mac, .dstIp = key.srcIp};
    return ReportRefusal(ReportMacIp(ARP_ALARM_CLEAR, cause, key, itself, ctx), "resolve", conflict, ctx);
}

// ---- static entries whose address was seen with another MAC

struct MismatchKey {
    // The same address in another VR or VRF is a different mismatch.
    uint32_t ipAddr;
    uint32_t vrId;
    uint32_t vrfIndex;
};

struct ARP_MAC_MISMATCH_NODE {
    DUX_RBT_NODE node;
    MismatchKey key;
    ARP_MAC configuredMac, seenMac;
    uint32_t updateSecond;
    bool isOver;  // the alarm is cleared: who sends two MACs in turn makes no other one in the same second
};

// Orders by address, then VR, then VRF. Lookup and insertion share this order, so a key must not
// change while its node is in the tree.
uint32_t CompareMismatch(const ARP_MAC_MISMATCH_NODE &mismatch, const MismatchKey &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(mismatch.key.ipAddr, key.ipAddr),
                         ARP_RBT_CompareValue(mismatch.key.vrId, key.vrId),
                         ARP_RBT_CompareValue(mismatch.key.vrfIndex, key.vrfIndex));
}

using MismatchTree = ARP_RBT<&ARP_MAC_MISMATCH_NODE::node, CompareMismatch>;

MismatchKey KeyOf(const ARP_TBL_ENTRY *entry)
{
    // Filled by position, and the three fields have one type: a swapped pair would compile and
    // find the wrong node.
    return {entry->key.IpAddr, entry->key.VrIndex, entry->key.VrfIndex};
}

void ReportMismatch(uint32_t action, uint32_t cause, const ARP_MAC_MISMATCH_NODE &mismatch, ARP_COMP_CB *ctx)
{
    ARP_ALARM_Report(action, cause, ARP_ALARM_STATIC_MAC_DIFFERS, ctx, "%_ipv4%_T_4%_T_6%_T_6%_VSID",
                     mismatch.key.ipAddr, &mismatch.key.vrfIndex, &mismatch.configuredMac, &mismatch.seenMac,
                     mismatch.key.vrId);
}

void ClearMismatch(ARP_MAC_MISMATCH_NODE *mismatch, ARP_COMP_CB *ctx)
{
    // Lets the clearing alarm go out once, however often a mismatch is ended. The node stays in
    // the tree.
    if (!mismatch->isOver) {
        mismatch->isOver = true;
        ReportMismatch(ARP_ALARM_CLEAR, ARP_ALARM_RESOLVED, *mismatch, ctx);
    }
}

void EndMismatch(ARP_MAC_MISMATCH_NODE *mismatch, ARP_COMP_CB *ctx)
{
    // The alarm is built from the node and the tree links run through it, so freeing comes last.
    // Callers must not use the pointer afterwards.
    ClearMismatch(mismatch, ctx);
    MismatchTree::Remove(ctx->log->macMismatches, *mismatch);
    ARP_Free(mismatch);
}

}  // namespace

ARP_MAC_CONFLICT_NODE *ARP_ALARM_KeepConflict(const ARP_CONFLICT_KEY &key, ARP_COMP_CB *ctx)
{
    auto *conflict = ARP_RBT_FindOrNew<ARP_CONFLICT_TREE, &ARP_MAC_CONFLICT_NODE::key>(ctx->log->conflictsByKey, key,
                                                                                       ARP_MEM_ALARM, ctx);
    if (!conflict) {
        return nullptr;
    }
    // Must be read before the node joins the list below, since being unlinked is what marks a new
    // one.
    const bool isNew = !conflict->link.Linked();
    conflict->updateSecond = ARP_TIMER_PUB_GetCurSecond();
    // Taking the node out and adding it again moves one that is already known to the end, so the
    // list runs from the longest unseen to the latest.
    ARP_LIST_Remove(ListOf(key, ctx), conflict->link);
    ARP_LIST_Add(ListOf(key, ctx), conflict->link);
    if (isNew) {
        ReportExcess(key.kind, ctx);
    }
    return conflict;
}

void ARP_ALARM_ForgetConflict(ARP_MAC_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx)
{
    // The tree goes first, because freeing through the list ends the node's life. No clearing
    // alarm is sent.
    ARP_CONFLICT_TREE::Remove(ctx->log->conflictsByKey, *conflict);
    ARP_LIST_Free<&ARP_MAC_CONFLICT_NODE::link>(ListOf(conflict->key, ctx), *conflict);
}

void ARP_ALARM_ForgetAllConflicts(ARP_COMP_CB *ctx)
{
    // Each round removes the first node, which is what ends the loop. The tree holds both kinds,
    // so both lists empty as well.
    while (ARP_MAC_CONFLICT_NODE *conflict = ARP_CONFLICT_TREE::First(ctx->log->conflictsByKey)) {
        ARP_ALARM_ForgetConflict(conflict, ctx);
    }
}

// Returns 0 when the platform took the alarm. The state is left alone, so the caller must record
// the success.
uint32_t ARP_ALARM_RaiseConflict(const ARP_MAC_CONFLICT_NODE *conflict, ARP_COMP_CB *ctx)
{
    const uint32_t result = conflict->key.kind == ARP_CONFLICT_MAC
                                ? ReportMac(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *conflict, ctx)
                                : ReportMacIp(ARP_ALARM_RAISE, ARP_ALARM_RAISED, conflict->key, conflict->seen, ctx);
    return ReportRefusal(result, "send", *conflict, ctx);
}

bool ARP_ALARM_EndConflict(ARP_MAC_CONFLICT_NODE *conflict, uint32_t clearCause, ARP_COMP_CB *ctx)
{
    if (ClearConflict(*conflict, clearCause, ctx) != 0) {
        // The record is kept for another attempt: this state makes ARP_ALARM_ConflictTimeout call
        // here again, whatever the time of the last sighting.
        conflict->state = ARP_CONFLICT_NOT_CLEARED;
        ARP_ALARM_BackupConflict(conflict, ARP_HA_KEPT, ctx);
        return false;
    }
    // Backup reads the record and so must precede its freeing. After a result of true the caller's
    // pointer is dangling.
    ARP_ALARM_BackupConflict(conflict, ARP_HA_GONE, ctx);
    ARP_ALARM_ForgetConflict(conflict, ctx);
    return true;
}

void ARP_ALARM_BackupConflict(const ARP_MAC_CONFLICT_NODE *conflict, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (conflict->key.kind == ARP_CONFLICT_MAC) {
        ARP_HA_RealBackupMacConflictAlarm(conflict, operation, ctx);
    } else {
        ARP_HA_RealBackupMacIpConflictAlarm(conflict, operation, ctx);
    }
}

void ARP_ALARM_ConflictTimeout(uint8_t kind, uint32_t now, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    const ARP_CONFLICT_ALARM &alarms = ctx->log->conflicts[kind];
    for (ARP_MAC_CONFLICT_NODE &conflict : ARP_LIST_Each<&ARP_MAC_CONFLICT_NODE::link>(alarms.records)) {
        // The sum is made in 64 bits so that a late time plus the period can't wrap around and end
        // the alarm early. Seen at 1000 with a period of 300, a conflict lasts at 1299 and ends at
        // 1300.
        const bool lasts =
            conflict.state != ARP_CONFLICT_NOT_CLEARED && uint64_t{conflict.updateSecond} + alarms.resolveSeconds > now;
        if (!lasts) {
            // This may free the record that the loop stands on, so the iteration must hold the
            // next link beforehand.
            ARP_ALARM_EndConflict(&conflict, ARP_ALARM_RESOLVED, ctx);
        } else if (ARP_ALARM_RaiseConflict(&conflict, ctx) == 0 && conflict.state == ARP_CONFLICT_NOT_RAISED) {
            conflict.state = ARP_CONFLICT_RAISED;
            ARP_ALARM_BackupConflict(&conflict, 0, ctx);
        }
    }
}

void ARP_ALARM_MacMismatchAdd(const ARP_TBL_ENTRY *entry, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    const MismatchKey key = KeyOf(entry);
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    DUX_RBT_TREE &mismatches = ctx->log->macMismatches;
    // FindOrNew doesn't tell whether it made the node; a grown count does.
    const uint32_t before = mismatches.count;
    auto *mismatch = ARP_RBT_FindOrNew<MismatchTree, &ARP_MAC_MISMATCH_NODE::key>(mismatches, key, ARP_MEM_ALARM, ctx);
    // After the right MAC was seen at second 500, a wrong one at 500 is ignored, and one at 501
    // raises the alarm anew.
    if (!mismatch || (mismatch->isOver && mismatch->updateSecond == now)) {
        return;
    }
    // A mismatch that already lasts takes over the new MAC and time without an alarm; the next
    // periodic repetition then carries them.
    const bool isNews = mismatches.count != before || mismatch->isOver;
    mismatch->configuredMac = entry->MacAddr;
    mismatch->seenMac = mac;
    mismatch->updateSecond = now;
    mismatch->isOver = false;
    if (isNews) {
        ReportMismatch(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *mismatch, ctx);
    }
}

void ARP_ALARM_MacMismatchDel(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (ARP_MAC_MISMATCH_NODE *mismatch = MismatchTree::Find(ctx->log->macMismatches, KeyOf(entry))) {
        EndMismatch(mismatch, ctx);
    }
}

void ARP_ALARM_RightMacSeen(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_MAC_MISMATCH_NODE *mismatch = MismatchTree::Find(ctx->log->macMismatches, KeyOf(entry));
    if (mismatch && !mismatch->isOver) {
        // The node is kept as over, with this second as its time, so that ARP_ALARM_MacMismatchAdd
        // can recognise a change back within the same second. ARP_ALARM_MacMismatchTimeout removes
        // it later.
        mismatch->updateSecond = ARP_TIMER_PUB_GetCurSecond();
        ClearMismatch(mismatch, ctx);
    }
}

void ARP_ALARM_MacMismatchForStaticModify(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_MAC_MISMATCH_NODE *mismatch = MismatchTree::Find(ctx->log->macMismatches, KeyOf(entry));
    if (!mismatch || mismatch->isOver) {
        return;
    }
    // The entry now has the MAC that was seen, so the mismatch is settled. Any other MAC leaves it
    // standing and is reported at once, with its time starting anew.
    if (entry->MacAddr == mismatch->seenMac) {
        EndMismatch(mismatch, ctx);
        return;
    }
    mismatch->configuredMac = entry->MacAddr;
    mismatch->updateSecond = ARP_TIMER_PUB_GetCurSecond();
    ReportMismatch(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *mismatch, ctx);
}

void ARP_ALARM_EndAllMismatches(ARP_COMP_CB *ctx)
{
    while (ARP_MAC_MISMATCH_NODE *mismatch = MismatchTree::First(ctx->log->macMismatches)) {
        EndMismatch(mismatch, ctx);
    }
}

// Frees the nodes without clearing their alarms, unlike ARP_ALARM_EndAllMismatches.
void ARP_ALARM_ForgetAllMismatches(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<MismatchTree>(ctx->log->macMismatches);
}

void ARP_ALARM_MacMismatchTimeout(uint32_t now, ARP_COMP_CB *ctx)
{
    for (ARP_MAC_MISMATCH_NODE *next, *mismatch = MismatchTree::First(ctx->log->macMismatches); mismatch;
         mismatch = next) {
        // Fetched before the body, because EndMismatch frees the current node.
        next = MismatchTree::Next(ctx->log->macMismatches, *mismatch);
        // One that is over goes at the first pass, without a second clearing alarm. One last
        // updated at second 1000 is repeated until 2799 and ends at 2800.
        if (mismatch->isOver || now >= uint64_t{mismatch->updateSecond} + MISMATCH_SECONDS) {
            EndMismatch(mismatch, ctx);
        } else {
            ReportMismatch(ARP_ALARM_RAISE, ARP_ALARM_RAISED, *mismatch, ctx);
        }
    }
}

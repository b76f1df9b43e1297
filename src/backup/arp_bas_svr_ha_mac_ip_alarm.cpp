/*
 * Tells the standby of conflict alarms and of VRs with too many entries, and applies them there.
 * Each sort has one common path for a single change, the batch and the receipt; the public
 * functions choose the conflict kind or the VrAlarm row. A conflict on the standby is made or
 * updated, stamped with the message heard last, and dropped when it is withdrawn or its stamp
 * counts as gone. A VR alarm is only a flag on the VR, with one more flag in the block for all
 * VRs.
 */
#include "backup/arp_bas_svr_ha_mac_ip_alarm.h"

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "statistics/arp_bas_log.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_vr.h"

namespace {

// ---- conflicts

using Conflicts = ARP_LIST_Each<&ARP_MAC_CONFLICT_NODE::link>;
constexpr uint16_t TYPE[] = {ARP_HA_TYPE_MAC_ALARM, ARP_HA_TYPE_MAC_IP_ALARM};  // by ARP_CONFLICT_KIND
// Whole records with their 4-byte head: 32 is 4 + 28 and 44 is 4 + 40, and the head carries the 28
// or 40. Another kind needs a row here and in TYPE.
constexpr uint16_t LENGTH[] = {32, 44};

// ARP_HA_ProcMacAlarmBackUpMsg reads these offsets: interface 4, MAC 8, state 14, operation 15,
// address 16, VLANs 20 and 22, work interface 24, VR 28. Change both together.
void ARP_HA_FillMacConflictAlarmTlv(WireWriter record, const ARP_MAC_CONFLICT_NODE &conflict, uint8_t operation)
{
    const auto &[kind, ifIndex, srcIp, mac] = conflict.key;
    const ARP_CONFLICT_SIGHTING &seen = conflict.seen;
    record.U16(2).U16(28).U32(ifIndex).Mac(mac).U8(conflict.state).U8(operation).U32(srcIp);
    record.U16(seen.peVid).U16(seen.ceVid).U32(seen.workIfIndex).U32(seen.vrId);
}

// ARP_HA_ProcMacIpAlarmBackUpMsg is the reader. Here state and operation come last, at 40 and 41,
// so the fields end at 42 of the 44 bytes and the last two aren't written.
void ARP_HA_FillMacIpConflictAlarmTlv(WireWriter record, const ARP_MAC_CONFLICT_NODE &conflict, uint8_t operation)
{
    const auto &[kind, ifIndex, srcIp, mac] = conflict.key;
    const ARP_CONFLICT_SIGHTING &seen = conflict.seen;
    record.U16(4).U16(40).U32(ifIndex).U32(srcIp).Mac(mac).Mac(seen.dstMac).U32(seen.dstIp);
    record.U16(seen.peVid).U16(seen.ceVid).U32(seen.workIfIndex).U32(seen.vrId).U8(conflict.state).U8(operation);
}

/// False when no message is to be had.
bool AddConflict(ARP_HA_Records &records, const ARP_MAC_CONFLICT_NODE &conflict, uint8_t operation)
{
    const uint16_t length = LENGTH[conflict.key.kind];
    uint8_t *place = records.Add(length);
    if (place) {
        // Both fillers have one signature, so the kind in the key is all that decides the layout,
        // as it does the length.
        const auto fill =
            conflict.key.kind == ARP_CONFLICT_MAC ? ARP_HA_FillMacConflictAlarmTlv : ARP_HA_FillMacIpConflictAlarmTlv;
        fill({place, length}, conflict, operation);
    }
    return place != nullptr;
}

void SendConflict(const ARP_MAC_CONFLICT_NODE *conflict, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (conflict && ARP_HA_CanBackup(ctx)) {
        const uint8_t kind = conflict->key.kind;
        ARP_HA_Records records(ARP_HA_Records::Kind::Single(TYPE[kind], LENGTH[kind]), ctx);
        // The comparison sends 0 for kept and 1 for anything else, which fits the test in
        // ApplyConflict only as long as ARP_HA_KEPT is 0.
        AddConflict(records, *conflict, operation != ARP_HA_KEPT);
        records.SendChange();
    }
}

bool SendConflicts(ARP_CONFLICT_KIND kind, ARP_COMP_CB *ctx)
{
    ARP_HA_Records records({TYPE[kind], LENGTH[kind]}, ctx);
    // Each kind has its own list and message type, so the two kinds never share a batch.
    for (const ARP_MAC_CONFLICT_NODE &conflict : Conflicts(ctx->log->conflicts[kind].records)) {
        if (!AddConflict(records, conflict, ARP_HA_KEPT)) {
            return false;
        }
    }
    return records.Send() == 0;
}

void KeepConflict(const ARP_CONFLICT_KEY &key, const ARP_CONFLICT_SIGHTING &seen, uint8_t state, ARP_COMP_CB *ctx)
{
    // A missing interface only stops a new conflict. One that is already held is still updated, so
    // that its state and stamp stay current.
    if (!ARP_CONFLICT_TREE::Find(ctx->log->conflictsByKey, key) && !ARP_IFNET_GetIfByIfIndex(key.ifIndex, ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           key.kind == ARP_CONFLICT_MAC
                               ? "[ARP SLAVE] arp mac conflict alarm backup, localIfIndex[%u] isn't exist."
                               : "[ARP SLAVE] arp mac ip conflict alarm backup, conflictIfIndex[%u] isn't exist.",
                           key.ifIndex);
        return;
    }
    if (ARP_MAC_CONFLICT_NODE *conflict = ARP_ALARM_KeepConflict(key, ctx)) {
        // What the primary saw last replaces the sighting held here; only the key stays.
        conflict->seen = seen;
        conflict->state = state;
        // Without a new stamp, ARP_HA_DropGoneConflicts could take the conflict for one that the
        // primary no longer has.
        conflict->toldBy = ctx->backup->heard.last;
    }
}

void ApplyConflict(uint8_t operation, const ARP_CONFLICT_KEY &key, const ARP_CONFLICT_SIGHTING &seen, uint8_t state,
                   ARP_COMP_CB *ctx)
{
    // Any operation but ARP_HA_KEPT withdraws the conflict, and withdrawing one that isn't held
    // does nothing.
    if (operation == ARP_HA_KEPT) {
        KeepConflict(key, seen, state, ctx);
    } else if (ARP_MAC_CONFLICT_NODE *conflict = ARP_CONFLICT_TREE::Find(ctx->log->conflictsByKey, key)) {
        ARP_ALARM_ForgetConflict(conflict, ctx);
    }
}

// ---- VRs with too many entries

struct VrAlarm {
    uint16_t type, itemType;
    // Pointers to members let the same code work on either alarm of a VR; ENTRIES and HOSTS say
    // which fields it touches.
    uint8_t ARP_VR_NODE::*flag;
    bool ARP_VR_BLOCK::*anyFlag;
    uint32_t ARP_VR_NODE::*raisedHere;  // when this board raised the alarm itself, for its own slot
    const char *text;
};

// A head of 4 bytes, the VR in 4, the flag in 1 and 3 that aren't written; the length in the head
// is 12 - 4 = 8.
constexpr uint16_t VR_ALARM = 12;
constexpr VrAlarm ENTRIES = {
    ARP_HA_TYPE_VR_DYN_ALARM,      3,
    &ARP_VR_NODE::ExSpecAlarmFlag, &ARP_VR_BLOCK::entryAlarms,
    &ARP_VR_NODE::lastSpecAlarm,   "===ARP_HA_ProcVrDynEntryExSpecAlarmBackUpMsg, vrId=%u, entryExSpecAlarmFlag=%u"};
constexpr VrAlarm HOSTS = {
    ARP_HA_TYPE_VR_SUPP_ALARM,   5,
    &ARP_VR_NODE::suppAlarm,     &ARP_VR_BLOCK::hostAlarms,
    &ARP_VR_NODE::lastSuppAlarm, "===ARP_HA_ProcVrSuppEntryExSpecAlarmBackUpMsg, vrId=%u, suppEntryExSpecAlarmFlag=%u"};

bool AddVrAlarm(ARP_HA_Records &records, const VrAlarm &alarm, const ARP_VR_NODE &vr)
{
    uint8_t *place = records.Add(VR_ALARM);
    if (place) {
        WireWriter(place, VR_ALARM).U16(alarm.itemType).U16(VR_ALARM - 4).U32(vr.vrId).U8(vr.*alarm.flag);
    }
    return place != nullptr;
}

void SendVrAlarm(const VrAlarm &alarm, const ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (vr && ARP_HA_CanBackup(ctx)) {
        ARP_HA_Records records(ARP_HA_Records::Kind::Single(alarm.type, VR_ALARM), ctx);
        // The flag itself travels, so the same message raises or clears the alarm and no operation
        // is needed.
        AddVrAlarm(records, alarm, *vr);
        records.SendChange();
    }
}

bool SendVrAlarms(const VrAlarm &alarm, ARP_COMP_CB *ctx)
{
    ARP_HA_Records records({alarm.type, VR_ALARM}, ctx);
    // VRs without an alarm are sent too, with flag 0, which lets the standby clear one that it
    // still shows.
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (!AddVrAlarm(records, alarm, vr)) {
            return false;
        }
    }
    return records.Send() == 0;
}

void ApplyVrAlarms(const VrAlarm &alarm, WireReader body, ARP_COMP_CB *ctx)
{
    ARP_HA_ForRecords(body, VR_ALARM, body.Length(), [&](WireReader record) {
        const uint32_t vrId = record.U32(4);
        const uint8_t flag = record.U8(8);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, alarm.text, vrId, flag);
        // A VR that isn't known here is logged and then passed over.
        ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
        // Flag 1 is always taken. Flag 0 is taken only if raisedHere is 0: with raisedHere at 500,
        // say, the VR keeps its flag.
        if (vr && (flag != 0 || vr->*alarm.raisedHere == 0)) {  // else it lasts until there is room here too
            vr->*alarm.flag = flag;
            // Only ever set here: a flag of 0 clears the VR's own flag but leaves this one, as
            // other VRs may still have an alarm.
            ctx->vr->*alarm.anyFlag |= flag != 0;
        }
    });
}

}  // namespace

void ARP_HA_RealBackupMacConflictAlarm(const ARP_MAC_CONFLICT_NODE *record, uint32_t operation, ARP_COMP_CB *ctx)
{
    SendConflict(record, operation, ctx);
}

// Makes the same call as for MAC conflicts: the kind in the record's key, not the function called,
// decides type and length of the message.
void ARP_HA_RealBackupMacIpConflictAlarm(const ARP_MAC_CONFLICT_NODE *record, uint32_t operation, ARP_COMP_CB *ctx)
{
    SendConflict(record, operation, ctx);
}

bool ARP_HA_BatchBackupMacConflictAlarm(ARP_COMP_CB *ctx)
{
    return SendConflicts(ARP_CONFLICT_MAC, ctx);
}

bool ARP_HA_BatchBackupMacIpConflictAlarm(ARP_COMP_CB *ctx)
{
    return SendConflicts(ARP_CONFLICT_MAC_IP, ctx);
}

void ARP_HA_DropGoneConflicts(ARP_COMP_CB *ctx)
{
    for (const ARP_CONFLICT_ALARM &alarms : ctx->log->conflicts) {
        for (ARP_MAC_CONFLICT_NODE &conflict : Conflicts(alarms.records)) {
            // Conflicts are forgotten while their list is walked, so the walk must not need the
            // current node afterwards.
            if (ctx->backup->heard.IsGone(conflict.toldBy)) {
                ARP_ALARM_ForgetConflict(&conflict, ctx);
            }
        }
    }
}

void ARP_HA_ProcMacAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ARP_HA_ForRecords(body, LENGTH[ARP_CONFLICT_MAC], body.Length(), [ctx](WireReader record) {
        const ARP_CONFLICT_KEY key = {ARP_CONFLICT_MAC, record.U32(4), record.U32(16), record.Mac(8)};
        // This record carries no destination, so the last two members, destination MAC and
        // address, are left empty.
        const ARP_CONFLICT_SIGHTING seen = {record.U16(20), record.U16(22), record.U32(24), record.U32(28), {}, 0};
        const uint8_t state = record.U8(14), operation = record.U8(15);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "===ARP_HA_MacAlarmTlvBackup_, op=%u, alarmStatus=%u, ifIndex=%u, vrId=%u, "
                           "conflictMac=" ARP_MAC_FORMAT ", srcIp=%u, PeVlan=%u, CeVlan=%u, workIfIndex=%u.",
                           operation, state, key.ifIndex, seen.vrId, ARP_MAC_BYTES(key.mac), key.srcIp, seen.peVid,
                           seen.ceVid, seen.workIfIndex);
        ApplyConflict(operation, key, seen, state, ctx);
    });
}

void ARP_HA_ProcMacIpAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ARP_HA_ForRecords(body, LENGTH[ARP_CONFLICT_MAC_IP], body.Length(), [ctx](WireReader record) {
        const ARP_CONFLICT_KEY key = {ARP_CONFLICT_MAC_IP, record.U32(4), record.U32(8), record.Mac(12)};
        // The destination comes last in the sighting but earlier in the record, at 18 and 24,
        // which is why the offsets don't rise in order.
        const ARP_CONFLICT_SIGHTING seen = {record.U16(28), record.U16(30), record.U32(32),
                                            record.U32(36), record.Mac(18), record.U32(24)};
        const uint8_t state = record.U8(40), operation = record.U8(41);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "===ARP_HA_MacIpAlarmTlvBackup_, op=%u, alarmStatus=%u, vrId=%u, cifIndex=%u, "
                           "cMac=" ARP_MAC_FORMAT ", cIp=0x%x, dstMac=" ARP_MAC_FORMAT
                           ", dstIp=0x%x, peVlan=%u, ceVlan=%u, workIfIndex=%u.",
                           operation, state, seen.vrId, key.ifIndex, ARP_MAC_BYTES(key.mac), key.srcIp,
                           ARP_MAC_BYTES(seen.dstMac), seen.dstIp, seen.peVid, seen.ceVid, seen.workIfIndex);
        ApplyConflict(operation, key, seen, state, ctx);
    });
}

void ARP_HA_RealBackupVrDynEntryExSpecAlarm(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    SendVrAlarm(ENTRIES, vr, ctx);
}

void ARP_HA_RealBackupVrSuppEntryExSpecAlarm(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    SendVrAlarm(HOSTS, vr, ctx);
}

bool ARP_HA_BatchBackupVrDynEntryExSpecAlarm(ARP_COMP_CB *ctx)
{
    return SendVrAlarms(ENTRIES, ctx);
}

bool ARP_HA_BatchBackupVrSuppEntryExSpecAlarm(ARP_COMP_CB *ctx)
{
    return SendVrAlarms(HOSTS, ctx);
}

// A flag of 0 may leave the alarm standing, if this board raised it itself.
void ARP_HA_ProcVrDynEntryExSpecAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ApplyVrAlarms(ENTRIES, body, ctx);
}

void ARP_HA_ProcVrSuppEntryExSpecAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ApplyVrAlarms(HOSTS, body, ctx);
}

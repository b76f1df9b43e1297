/*
 * Brings entries back from the store after a restart and times what follows. ARP_BIM_ProcStartWork
 * opens the restore, ARP_BIM_Get_Callback takes the records, which are cached and rebuilt into
 * entries, and ARP_BIM_Resume_Finish closes it. The black-hole period starts at the finish, or
 * earlier if ARP_BIM_WatchStore loses patience. At its end aging starts again, and 60 seconds
 * later learnt entries on interfaces that are still down go. The state is in ctx->restart:
 * FinishFlag says how far the restore is, isBringingBack what EndWait still has to release, and
 * blackHoleOver whether the period has ended.
 */
#include "backup/arp_cor_bim.h"

#include <cstring>
#include <utility>

#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_ha_table.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_state.h"
#include "management/arp_bas_act.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_sec_table.h"
#include "security/entry_limits.h"
#include "statistics/arp_bas_te.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/entry.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

// Read goes as far as byte 8 of the key and byte 56 of the value, so neither may become shorter
// than that.
constexpr uint32_t KEY_LENGTH = sizeof QMB_BIM_RECORD::key, VALUE_LENGTH = sizeof QMB_BIM_RECORD::value;
constexpr uint32_t FIRST_LIFE = 60;          // seconds that a restored entry has before its aging starts again
constexpr uint32_t SECONDS_TO_COME_UP = 60;  // that interfaces have after the black-hole period

// ---- records

uint32_t CompareNode(const ARP_BIM_CACHE_NODE &node, const ARP_BIM_CACHE_NODE &key)
{
    // Interface first, then address; FindOrAdd and Find need only these two fields set in the key
    // they are given.
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.ifIndex, key.ifIndex),
                         ARP_RBT_CompareValue(node.ipAddr, key.ipAddr));
}

using CACHE = ARP_RBT<&ARP_BIM_CACHE_NODE::node, CompareNode>;

/// A record as the store delivers it. False for one that isn't ours; `value` is zero for one that we can't read.
bool Read(const uint8_t *record, ARP_BIM_CACHE_NODE *restored, bool *isReadable)
{
    constexpr size_t HEAD_LENGTH = 12;
    // The head gives the two lengths in host order, while key and value behind it are read as wire
    // data, hence two kinds of reader.
    HostReader head(record, HEAD_LENGTH);
    const uint16_t keyLength = head.U16(0), valueLength = head.U16(2);
    if (keyLength != KEY_LENGTH) {
        return false;
    }
    WireReader key(record + HEAD_LENGTH, KEY_LENGTH);
    *restored = {.ifIndex = key.U32(0), .ipAddr = key.U32(4)};
    *isReadable = valueLength == VALUE_LENGTH;
    // The key is good but the value has another length: the record still counts as ours and is
    // cached with a zero value, yet ARP_BIM_Resume builds no entry from it.
    if (!*isReadable) {
        return true;
    }
    WireReader value(record + HEAD_LENGTH + KEY_LENGTH, VALUE_LENGTH);
    // The 16-bit VLAN wins over the 32-bit bridge ID at 52. A VLAN of 100 gives 100; a VLAN of 0
    // with 5000 at offset 52 gives 5000.
    const uint16_t vlanId = value.U16(16);
    restored->value = {.MacAddr = value.Mac(0),
                       .ArpType = value.U8(28),
                       .BridgeType = value.U8(29),
                       .TunnelType = value.U8(31),
                       .PeVid = value.U16(18),
                       .CeVid = value.U16(20),
                       .EgressNickName = value.U16(22),
                       .WorkIfIndex = value.U32(8),
                       .uiWorkMainIfIndex = value.U32(12),
                       .BridgeID = vlanId ? vlanId : value.U32(52),
                       .FlowId = value.U32(24),
                       .TunnelVrfId = value.U32(32),
                       .TunnelId = value.U32(36),
                       .TunnelEncapId = value.U32(40),
                       .TunnelSrcIp = value.U32(44),
                       .TunnellDstIp = value.U32(48)};
    return true;
}

ARP_BIM_CACHE_NODE *ARP_BIM_CacheSubTree_SearchOrCreate(const ARP_BIM_CACHE_NODE &record, ARP_COMP_CB *ctx)
{
    // A node that exists is returned as it is, and a new one gets only its key; the caller fills
    // in the value in both cases. Null when there is no memory.
    return CACHE::FindOrAdd(ctx->restart->cache, record, [&] {
        auto *node = ARP_New<ARP_BIM_CACHE_NODE>(ARP_MEM_MAIN, ctx);
        if (node) {
            node->ifIndex = record.ifIndex;
            node->ipAddr = record.ipAddr;
        }
        return node;
    });
}

// ---- entries

ARP_TBL_DATA DataOf(const ARP_BIM_CACHE_NODE &record)
{
    // The type is left out, because Rebuild puts it into the key. The status is set to resolved
    // here, as Read takes none from the record.
    const ARP_BIM_VALUE &value = record.value;
    return {.IfIndex = record.ifIndex,
            .WorkIfIndex = value.WorkIfIndex,
            .uiWorkMainIfIndex = value.uiWorkMainIfIndex,
            .BridgeID = value.BridgeID,
            .PeVid = value.PeVid,
            .CeVid = value.CeVid,
            .EgressNickName = value.EgressNickName,
            .TunnelType = value.TunnelType,
            .TunnelVrfId = value.TunnelVrfId,
            .TunnelId = value.TunnelId,
            .TunnelEncapId = value.TunnelEncapId,
            .TunnelSrcIp = value.TunnelSrcIp,
            .TunnellDstIp = value.TunnellDstIp,
            .MacAddr = value.MacAddr,
            .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
            .FlowId = value.FlowId,
            .BridgeType = value.BridgeType};
}

void RestartAging(const ARP_IFNET &ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // Only dynamic and backup entries get a new life. Incomplete ones and those marked UnAgeing
    // are left as they are.
    const uint8_t type = entry->key.ArpType;
    if ((type != ARP_TBL_TYPE_DYNAMIC && type != ARP_TBL_TYPE_BACKUP) || ARP_ENTRY_IsIncomplete(entry) ||
        entry->UnAgeing) {
        return;
    }
    ARP_ENTRY_StartLife(entry, &ifnet, ctx);
}

/// True for a host of a bridge domain that is behind a port in a VLAN of that domain.
bool IsInBoundVlan(const ARP_TBL_ENTRY &entry, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {entry.PeVid, entry.key.VrIndex};
    const uint32_t bdId = ARP_ENTRY_Domain(&entry);
    // Domain 0 stands for no domain, so no VLAN is looked up and the answer is false.
    const ARP_VLAN_NODE *vlan = bdId != 0 ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(entry.WorkIfIndex, ctx);
    // A port that isn't known counts as a main port, since only a known one can show that it is a
    // sub-interface.
    return vlan && vlan->bdId == bdId && entry.WorkIfIndex != 0 &&
           !(port && port->MainIfIndex);  // a sub-interface is a member by itself
}

/// Entries come back before the interface manager tells which ports are in their VLAN.
void LinkToPlace(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (IsInBoundVlan(*entry, ctx)) {
        ARP_HA_AssumePV({entry->WorkIfIndex, entry->PeVid}, ifnet->VrIndex, ctx);
        ARP_ENTRY_MarkPortVlan(entry, ctx);
    }
    // Done for entries outside a bound VLAN too. The VLAN is asked of the entry only after it may
    // have been marked above.
    ARP_HA_UpdatePV(*ifnet, {entry->WorkIfIndex, ARP_ENTRY_Vlan(entry)}, ctx);
    ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
}

/// False for a host in a VLAN that its interface doesn't serve any more. Of the backup peer's hosts no VLAN is known.
bool IsInServedVlan(const ARP_TBL_DATA &data, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY vlan = {static_cast<uint16_t>(data.BridgeID), ifnet->VrIndex};
    // Passes when the interface is no VLANIF, when no VLAN is known, or when the VLAN still leads
    // to this interface. VLAN 100 that now belongs to another VLANIF fails.
    return ifnet->IfPhyType != ARP_IF_VLANIF || vlan.vlanId == 0 || ARP_VLAN_GetVlanIfByVlan(&vlan, ctx) == ifnet;
}

/// A configured entry goes back to where its host was found.
bool PlaceStatic(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // The MAC must agree and the VLAN be served in every case; VLAN and flow are compared with the
    // entry only where its FixFlag pins them.
    if (entry->MacAddr != data.MacAddr || !IsInServedVlan(data, ifnet, ctx) ||
        ((entry->FixFlag & ARP_TBL_FIX_VLAN) && !ARP_ENTRY_IsIn(entry, data.BridgeID)) ||
        ((entry->FixFlag & ARP_TBL_FIX_FLOW) && entry->FlowId != data.FlowId)) {
        return false;  // configured anew meanwhile: that was another host, or place
    }
    // There is no single port to link to, so the entry stays untouched and the answer only says
    // whether the record is still of use.
    if (data.WorkIfIndex == ARP_TBL_SEVERAL_PORTS) {
        return ARP_TABLE_IsMultiPTbl(ifnet, entry, ctx);
    }
    // The place is written first, because LinkToPlace reads the port and the VLANs from the entry.
    ARP_TABLE_SetTableEthInfo(entry, &data, ctx);
    LinkToPlace(entry, ifnet, ctx);
    return true;
}

// A restored host has to pass the limit and the room check. On false, ARP_BIM_Save_RecordFromBim
// takes the record out of the store if the table is compatible.
bool AddLearnt(const ARP_TBL_KEY &key, const ARP_TBL_DATA &data, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ARP_SEC_PROTOCOL_PUB_CheckArpLimit(&data, key.IpAddr, ifnet, ctx) != ARP_RESULT_OK) {
        return false;
    }
    if (!ARP_TABLE_HasRoom(ARP_SEC_MAKE_ROOM, key.ArpType, ifnet, ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "Drop ARP packet because ARP table number exceed the max spec. IfIndex = %u",
                           ifnet->IfIndex);
        return false;
    }
    ARP_TBL_ENTRY *entry = ARP_TABLE_SearchOrCreateIfTable(ifnet, &key, ctx);
    if (!entry) {
        return false;
    }
    ARP_ENTRY_Touch(entry);
    ARP_TABLE_SetTableEthInfo(entry, &data, ctx);
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_ADD, ctx);
    // An entry restored at second 1000 expires at 1060 unless RestartAging gives it a new life
    // before that.
    entry->ExpireTime = ARP_TIMER_PUB_GetCurSecond() + FIRST_LIFE;
    ARP_SEC_DelWaitAckNodeByKey(ifnet, entry, ctx);
    ARP_ENTRY_TieToTunnel(entry, ctx);
    LinkToPlace(entry, ifnet, ctx);
    if (ctx->restart->blackHoleOver) {
        RestartAging(*ifnet, entry, ctx);  // else all of them do when that period ends
    }
    return true;
}

/// True for a host that was learnt on another interface while its record waited.
bool HasMoved(const ARP_TBL_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_IFNET *elsewhere;
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDTblByIp(&key, &elsewhere, ctx);
    // Only an entry with UpDateFlag set counts. Where the same address may be on several
    // interfaces, finding it on another one doesn't prove a move.
    return entry && entry->UpDateFlag && !ARP_Common_IsSupportSameIpTbl(ctx);
}

/// Makes an entry of a record again; false when the record is of no use any more.
bool Rebuild(const ARP_BIM_CACHE_NODE &record, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(record.ifIndex, ctx);
    if (!ifnet) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[Rcv] Bim keyLen=%x, valLen=%x, if=%x, ip=%x", KEY_LENGTH, VALUE_LENGTH,
                           record.ifIndex, record.ipAddr);
        return false;
    }
    const uint8_t type = record.value.ArpType;
    const uint16_t heard = type == ARP_TBL_TYPE_DYNAMIC ? ARP_TBL_CPLX_HEARD : 0;
    const ARP_TBL_KEY key = {record.ipAddr, ifnet->VrIndex, ifnet->VrfIndex, type, heard};
    const ARP_TBL_DATA data = DataOf(record);
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, &key, ctx);
    // A request for this host is under way and the record may answer it. An incomplete static
    // entry is left out, as it goes to PlaceStatic below.
    const bool isAskedFor = entry && entry->key.ArpType != ARP_TBL_TYPE_STATIC && ARP_ENTRY_IsIncomplete(entry);
    // After a take-over no entry is made. The result only decides whether the stored record stays:
    // it does if a complete or static entry exists on the same interface.
    if (ctx->restart->isTakeOver) {
        // what else is stored is older than what the last primary told
        return entry && entry->ifnet == ifnet && !isAskedFor;
    }
    if (entry && !isAskedFor) {
        // A static entry that has no interface and isn't pinned to one can take its place from the
        // record. Any other entry found here is kept as it is.
        if (entry->key.ArpType == ARP_TBL_TYPE_STATIC && entry->IfIndex == 0 &&
            !(entry->FixFlag & ARP_TBL_FIX_INTERFACE)) {
            return PlaceStatic(entry, data, ifnet, ctx);
        }
        // The entry at hand wins over the record, so the store is brought up to the entry and not
        // the other way round.
        if (ctx->restart->CompatibleFlag && ARP_BIM_IsNeedWrite(*entry)) {
            ARP_BIM_UpdataData(ARP_BIM_TABLE, entry, ctx);
        }
        return true;
    }
    switch (type) {
    case ARP_TBL_TYPE_DYNAMIC:
    case ARP_TBL_TYPE_BACKUP:
        // A record has no room for the ends of an IPv6 tunnel, and another one may have its index by now.
        if (data.TunnelType == ARP_TUNNEL_VXLAN6 || !IsInServedVlan(data, ifnet, ctx) || HasMoved(key, ctx)) {
            return false;
        }
        // Comes after the checks above, so a record that they refuse doesn't cost the request that
        // is still waiting.
        if (isAskedFor) {
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);  // here is the answer
        }
        return AddLearnt(key, data, ifnet, ctx);
    default:
        return false;  // a static host that was deleted meanwhile: configured again, it is looked for
    }
}

void ARP_BIM_Save_RecordFromBim(const ARP_BIM_CACHE_NODE &record, ARP_COMP_CB *ctx)
{
    // Without the compatible flag the useless record stays in the store.
    if (!Rebuild(record, ctx) && ctx->restart->CompatibleFlag) {
        // ARP_BIM_DelTable takes an entry, so a temporary one on the stack carries the interface,
        // address and type of the record.
        const ARP_TBL_ENTRY gone = {.key = {.IpAddr = record.ipAddr, .ArpType = record.value.ArpType},
                                    .IfIndex = record.ifIndex};
        ARP_BIM_DelTable(&gone, ctx);
    }
}

void ARP_BIM_Resume(const uint8_t *delivered, ARP_COMP_CB *ctx)
{
    ARP_BIM_CACHE_NODE record;
    bool isReadable = false;
    if (!Read(delivered, &record, &isReadable)) {
        return;
    }
    // Cached whatever the state of the restore and even if the value can't be read; a later record
    // with the same interface and address replaces the value. Without memory the entry is still
    // rebuilt.
    if (ARP_BIM_CACHE_NODE *node = ARP_BIM_CacheSubTree_SearchOrCreate(record, ctx)) {
        node->value = record.value;
    }
    // Records that come after the restore was closed, or after the board stepped down, end in the
    // cache only.
    if (isReadable && ctx->restart->FinishFlag == ARP_BIM_RESTORING) {
        ARP_BIM_Save_RecordFromBim(record, ctx);
        ARP_BUFFER_Flush(ctx);  // no message ends this call, and what the next one changes is newer
    }
}

// ---- resets that came in between

struct ARP_BIM_RESET {
    ARP_LINK link;
    uint8_t record[124];
};

using Resets = ARP_LIST_Each<&ARP_BIM_RESET::link>;

// ---- the time after

template <class Step>
void ForInterfaces(ARP_COMP_CB *ctx, Step step)
{
    // The step may delete the entry that it is given, as ARP_BIM_IfDownTimeOut does, so the walk
    // has to bear that.
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ARP_TABLE_WalkIf(&ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { step(ifnet, entry); });
    }
}

/// Nobody withdrew what was on interfaces that are down now.
void ARP_BIM_IfDownTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    // The timer runs once and has just fired; a handle left here would later be removed as if it
    // were still running.
    ctx->restart->ifDownTimer = 0;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "BIM IfDown Timer");
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;  // the primary tells which entries end
    }
    ForInterfaces(ctx, [&](const ARP_IFNET &ifnet, ARP_TBL_ENTRY *entry) {
        // Takes only learnt, complete entries. Those on interworking interfaces stay even when the
        // interface is down.
        if (!ARP_IFNET_IsUp(&ifnet, ctx) && !ARP_IFNET_IsInterworking(ifnet.ceLocal) &&
            entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !ARP_ENTRY_IsIncomplete(entry)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_IF_DOWN, ARP_STAT_DEL_IFDOWN, ctx);
        }
    });
}

void ARP_BIM_UpdateTableTimer(ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "BIM UptTbl Timer");
    // Entries restored during the black-hole period had only FIRST_LIFE; this starts their real
    // life.
    ForInterfaces(ctx, [&](const ARP_IFNET &ifnet, ARP_TBL_ENTRY *entry) { RestartAging(ifnet, entry, ctx); });
}

void ARP_BIM_TimeoutBlackHoleTimer(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_BIM_BLOCK &restart = *ctx->restart;
    // Set before the walk: from here on AddLearnt restarts the aging of each new entry itself.
    restart.blackHoleOver = 1;
    restart.blackHoleTimer = 0;
    ARP_BIM_UpdateTableTimer(ctx);
    ARP_TIMER_PUB_RemoveTimer(&restart.ifDownTimer, ctx);
    ARP_TIMER_PUB_SetTimer(SECONDS_TO_COME_UP, ARP_BIM_IfDownTimeOut, 0, 0, ARP_TIMER_ONCE, &restart.ifDownTimer, ctx);
}

void ARP_BIM_StartBlackHoleTimer(ARP_COMP_CB *ctx)
{
    ARP_BIM_BLOCK &restart = *ctx->restart;
    // The period doesn't start again once it is over. A timer that still runs is replaced, so if
    // ARP_BIM_WatchStore started it, ARP_BIM_Resume_Finish makes it count from the beginning.
    if (restart.blackHoleOver || ARP_TIMER_PUB_RemoveTimer(&restart.blackHoleTimer, ctx) != ARP_RESULT_OK) {
        return;
    }
    if (ctx->spec->blackHoleTime) {
        ARP_TIMER_PUB_SetTimer(ctx->spec->blackHoleTime, ARP_BIM_TimeoutBlackHoleTimer, 0, 0, ARP_TIMER_ONCE,
                               &restart.blackHoleTimer, ctx);
    }
    // There is no timer when blackHoleTime is 0 or when setting it failed; in both cases the
    // period ends at once.
    if (!restart.blackHoleTimer) {
        ARP_BIM_TimeoutBlackHoleTimer(0, 0, ctx);  // it would never end
    }
}

/// Whole tables end, and interfaces are asked for.
void EndWait(ARP_COMP_CB *ctx)
{
    // Both ARP_BIM_WatchStore and ARP_BIM_Resume_Finish come here. Clearing the flag while reading
    // it lets only the first of them start the work.
    if (std::exchange(ctx->restart->isBringingBack, false)) {
        ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
        ARP_SH_DISPATCH_SubsAfterHosts(ctx);
        ARP_COR_TE_CheckAll(ctx);
    }
}

}  // namespace

void ARP_BIM_ProcStartWork(ARP_COMP_CB *ctx)
{
    ARP_BIM_BLOCK &restart = *ctx->restart;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ProcStartWork cid=%x, workMode=%x, flg=%x", ctx->CompCid, ctx->CompWorkMode,
                       restart.SupportFlag);
    if (ARP_HA_IsPrimaryState(ctx) && restart.SupportFlag == ARP_BIM_SUPPORTED) {
        restart.FinishFlag = ARP_BIM_RESTORING;
        // After a take-over Rebuild adds no entries, so nothing has to wait for the store.
        restart.isBringingBack = !restart.isTakeOver;
        restart.secondsOfWait = 0;
        QMB_BIM_ProcStartWork(&ctx->bim);
    }
}

void ARP_BIM_WatchStore(ARP_COMP_CB *ctx)
{
    constexpr uint8_t LONGEST = 5;
    ARP_BIM_BLOCK &restart = *ctx->restart;
    // Calls one to four only count, and the fifth gives up the wait. The count then stays at 5, so
    // this happens once per restore, until ARP_BIM_ProcStartWork sets it to 0. FinishFlag isn't
    // changed, so late records are still rebuilt.
    if (restart.FinishFlag == ARP_BIM_RESTORING && restart.secondsOfWait < LONGEST &&
        ++restart.secondsOfWait == LONGEST) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Resume takes too long");
        ARP_BIM_StartBlackHoleTimer(ctx);
        EndWait(ctx);
    }
}

void ARP_BIM_RepeatReset(const uint8_t *record, ARP_COMP_CB *ctx)
{
    // A reset is kept only while entries are being brought back, because records that come after
    // it would bring back what it removed. Without memory it isn't repeated.
    auto *reset = ctx->restart->isBringingBack ? ARP_New<ARP_BIM_RESET>(ARP_MEM_MAIN, ctx) : nullptr;
    if (reset) {
        // Copies all 124 bytes, so the caller's record must be at least that long.
        std::memcpy(reset->record, record, sizeof reset->record);
        ARP_LIST_Add(ctx->restart->resets, reset->link);
    }
}

void ARP_BIM_ForgetResets(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_BIM_RESET::link>(ctx->restart->resets);
}

void ARP_BIM_StepDown(ARP_COMP_CB *ctx)
{
    ARP_BIM_BLOCK &restart = *ctx->restart;
    ARP_BIM_ForgetResets(ctx);
    restart.isBringingBack = false;
    // Only a restore under way is taken back; a finished one stays finished. With the state
    // changed, ARP_BIM_Resume builds no more entries and a late ARP_BIM_Resume_Finish returns at
    // once.
    if (restart.FinishFlag == ARP_BIM_RESTORING) {
        restart.FinishFlag = ARP_BIM_NOT_RESTORED;
    }
}

void ARP_BIM_IsTableCompatible_Callback(const char *table, uint32_t compatible, ARP_COMP_CB *ctx)
{
    if (!table) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Get tableName error");
        return;
    }
    // Decides whether Rebuild may refresh stored records and ARP_BIM_Save_RecordFromBim may delete
    // them.
    ctx->restart->CompatibleFlag = compatible;
}

void ARP_BIM_Get_Callback(const uint8_t *record, const char *table, ARP_COMP_CB *ctx)
{
    if (!table) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Get tableName error");
        return;
    }
    // Records of other tables are ignored, as is a call without a record.
    if (record && std::strcmp(table, ARP_BIM_TABLE) == 0) {
        ARP_BIM_Resume(record, ctx);
    }
}

void ARP_BIM_Resume_Finish(const char *, ARP_COMP_CB *ctx)
{
    ARP_BIM_BLOCK &restart = *ctx->restart;
    if (restart.FinishFlag != ARP_BIM_RESTORING) {
        return;  // the board stepped down meanwhile
    }
    // Set first, so that a second finish returns above and later records no longer change entries.
    restart.FinishFlag = ARP_BIM_RESTORED;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Resume finish");
    ARP_BIM_StartBlackHoleTimer(ctx);
    ARP_BIM_UpdateData_All(ctx);
    EndWait(ctx);
    // Repeated last, over all that was restored. EndWait has cleared isBringingBack by now, so
    // ARP_BIM_RepeatReset can't add to the list while it is walked.
    for (const ARP_BIM_RESET &reset : Resets(restart.resets)) {
        ARP_SH_ACT_ResetArp(ctx, reset.record, nullptr);
    }
    ARP_BIM_ForgetResets(ctx);
}

bool ARP_BIM_IsBlackHole(const ARP_COMP_CB *ctx)
{
    // Without support for the store there is no such period. With it, the period counts from the
    // start, even before its timer is set.
    return ctx->restart->SupportFlag == ARP_BIM_SUPPORTED && ctx->restart->blackHoleOver != 1;
}

bool ARP_BIM_IsAwaited(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // An interface that is down is only waited for during the black-hole period; after that, down
    // means down.
    return ARP_BIM_IsBlackHole(ctx) && !ARP_IFNET_IsUp(ifnet, ctx);
}

ARP_BIM_CACHE_NODE *ARP_BIM_CacheSubTree_Search(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    // The cache still owns the node that is returned; null when no record came for this interface
    // and address.
    return CACHE::Find(ctx->restart->cache, {.ifIndex = ifIndex, .ipAddr = ipAddr});
}

void ARP_BIM_CacheTree_Delete(ARP_COMP_CB *ctx)
{
    // Frees the nodes as well, so no pointer from ARP_BIM_CacheSubTree_Search may be used
    // afterwards.
    ARP_RBT_FreeAll<CACHE>(ctx->restart->cache);
}

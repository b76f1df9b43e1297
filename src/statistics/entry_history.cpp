/*
 * Keeps one list of recent entry changes, shared by the VRs, and counts deletions by reason. A
 * change is copied out of the entry, put into the list and then logged; the query walks the same
 * list and packs the records of the wanted VR into fixed 145-byte answers. Deletions have two
 * separate sets of counters: one in the history block, and one for the performance metrics, which
 * is reached through a table from reason to slot.
 */
#include "statistics/entry_history.h"

#include <iterator>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/kept_records.h"
#include "table/arp_bas_table.h"

namespace {

// The limit covers the VRs together, so a busy VR can push out the changes of a quiet one.
constexpr uint32_t HISTORY_MAX = 2048;
constexpr uint32_t PAGE = 343;  // records

/// What the metrics count deletions under, by ARP_STAT_DEL_IDX; NONE: they don't.
constexpr uint8_t NONE = 0xFF;
// Indexed by reason, so the order must follow the enumeration. Reason 9, for instance, counts in
// slot 6, because reasons 3, 7 and 8 before it have no slot.
constexpr uint8_t KPI_SLOT[ARP_STAT_DEL_COUNT] = {0, 1, 2, NONE, 3, 4, 5, NONE, NONE, 6, 7, 8, 9, NONE, NONE, NONE};

void ARP_STAT_HistroyFill(const ARP_TBL_ENTRY *entry, ARP_STAT_HISTORY *change, uint32_t kind, ARP_COMP_CB *ctx)
{
    change->kind = static_cast<uint16_t>(kind);
    change->reason = entry->reason;
    change->vrId = entry->key.VrIndex;
    change->vrfIndex = entry->key.VrfIndex;
    change->ipAddr = entry->key.IpAddr;
    change->peVid = entry->PeVid;
    change->ceVid = entry->CeVid;
    change->vlanOrBdId = entry->BridgeID;
    change->location = entry->BridgeType == ARP_LINK_KIND_BD ? 2 : entry->BridgeType == 0 ? 1 : 0;
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    const bool isVlanif = ifnet && ifnet->IfPhyType == ARP_IF_VLANIF;
    change->ifIndex = isVlanif ? entry->WorkIfIndex : entry->IfIndex;
    change->mac = entry->MacAddr;
    ZEL_SystimeGet(&change->time);
}

std::array<uint8_t, 145> ARP_STAT_History_SetInfo(const ARP_STAT_HISTORY &change)
{
    ARP_QRY_Record<145> answer;
    // The first run fills bytes 0 to 23: four 32-bit values, two VLANs of 16 bits and the
    // interface. The VRF is recorded but not part of the answer.
    answer.At(0)
        .U32(change.vrId)
        .U32(change.kind)
        .U32(change.reason)
        .U32(change.ipAddr)
        .U16(change.peVid)
        .U16(change.ceVid)
        .U32(change.ifIndex);
    answer.At(74).Mac(change.mac);
    answer.Time(130, change.time);
    answer.At(137).U32(change.vlanOrBdId).U8(change.location);
    return answer.bytes;
}

}  // namespace

void ARP_STAT_CreateTblHistory(const ARP_TBL_ENTRY *entry, uint32_t kind, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    // The comparison adds 1 or 0, so a modification changes neither counter.
    ctx->pads->addedNum += kind == ARP_HISTORY_ADD;
    ctx->pads->deletedNum += kind == ARP_HISTORY_DELETE;
    ARP_STAT_HISTORY change{};
    ARP_STAT_HistroyFill(entry, &change, kind, ctx);
    ARP_STAT_Keep<&ARP_STAT_HISTORY::link>(ctx->history->records, HISTORY_MAX, change, ctx);
    // Logs from the local copy, which exists even when there was no memory to keep a record.
    ARP_AddVmacEntryLog(&change, ctx);
}

void ARP_STAT_DelHistory(uint32_t vrId, ARP_COMP_CB *ctx)
{
    for (ARP_STAT_HISTORY &change : ARP_LIST_Each<&ARP_STAT_HISTORY::link>(ctx->history->records)) {
        if (change.vrId == vrId) {
            // Frees the record that the loop stands on, so the iteration must already hold the
            // next link.
            ARP_LIST_Free<&ARP_STAT_HISTORY::link>(ctx->history->records, change);
        }
    }
}

void ARP_STAT_HistoryListFree(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_STAT_HISTORY::link>(ctx->history->records);
}

uint32_t ARP_STAT_GetHistoryInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t vrId = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &vrId, sizeof vrId}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);

    ARP_QRY_Page<ARP_QRY_POSITION> page(query, ARP_QUERY_HISTORY, ARP_QRY_GetPosition(query).RoomUpTo(PAGE));
    uint32_t number = 0;
    const ARP_LIST &records = ctx->history->records;
    for (const ARP_LINK *link = records.head.previous; link && link != &records.head; link = link->previous) {
        const ARP_STAT_HISTORY *change = RecordOf<&ARP_STAT_HISTORY::link>(link);
        // The number rises for records of this VR alone, since && stops before ++number for
        // others. It lets a later page skip what earlier ones showed; the walk ends when Show
        // returns false.
        if (change->vrId == vrId && !page.from.IsPast(++number) &&
            !page.Show(ARP_STAT_History_SetInfo(*change), {number, 1, 0}, {number, 0, 0})) {
            break;
        }
    }
    return ARP_RESULT_OK;
}

void ARP_STAT_DelTbl_Reset(ARP_COMP_CB *ctx)
{
    std::memset(ctx->history->deleted, 0, sizeof ctx->history->deleted);
}

void ARP_STAT_DelTbl_IncStat(uint32_t ifIndex, uint32_t kind, uint32_t count, ARP_COMP_CB *ctx)
{
    if (!ARP_COR_PM_IsSupported(ctx)) {
        return;
    }
    if (count == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_STAT_DelTbl_IncStat  uiIfIndex=%u, uiNum=%u", ifIndex,
                           count);
        return;
    }
    const uint8_t slot = kind < ARP_STAT_DEL_COUNT ? KPI_SLOT[kind] : NONE;
    if (slot == NONE) {
        return;
    }
    ctx->kpi->deletions[slot] += count;
    ARP_KPI_IFNET *kpi = ARP_KPI_IFNET_GetOrAdd(ifIndex, ctx);
    // Without counters for the interface the board's count above still stands, so it can exceed
    // the sum over the interfaces.
    if (uint32_t *deletions = kpi ? ARP_KPI_IFNET_GetTblDelStat(kpi, ctx) : nullptr) {
        deletions[slot] += count;
    }
}

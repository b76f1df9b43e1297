#include "statistics/telemetry_queries.h"

#include <cstring>
#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "statistics/arp_cor_telemetry.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

/// Which fields of a condition were given.
enum ConditionFlag : uint32_t { HAS_IP = 0x1, HAS_VRF = 0x2 };

struct Condition {
    uint32_t flags;
    uint32_t ipAddr;
    uint32_t vrId;
    uint32_t vrfIndex;
};

/// A query of all entries, and the one it goes on with.
struct ARP_TLMT_FILTER {
    ARP_LINK link;
    uint32_t id;
    Condition condition;
    ARP_TBL_KEY next;
    uint32_t nextIfIndex;  // of who owns it; a static entry has no owner
    bool isDone;
};

struct ARP_TLMT_REC {
    TELEMETRY_RECORD record;
    uint8_t data[ARP_TLMT_RECORD];
};

using Filters = ARP_LIST_Each<&ARP_TLMT_FILTER::link>;

// ---- which entries

bool ARP_TLMT_CheckVr(const ARP_TBL_KEY &key, const Condition &condition)
{
    return key.VrIndex == condition.vrId;
}

bool ARP_TLMT_CheckIp(const ARP_TBL_KEY &key, const Condition &condition)
{
    return key.IpAddr == condition.ipAddr;
}

bool ARP_TLMT_CheckVrf(const ARP_TBL_KEY &key, const Condition &condition)
{
    return key.VrfIndex == condition.vrfIndex;
}

constexpr struct {
    uint32_t flags;  // that it needs
    bool (*fits)(const ARP_TBL_KEY &key, const Condition &condition);
} CHECKS[] = {{0, ARP_TLMT_CheckVr}, {HAS_IP, ARP_TLMT_CheckIp}, {HAS_VRF, ARP_TLMT_CheckVrf}};

bool ARP_TLMT_CheckTaskFilter(const ARP_TBL_KEY &key, const Condition &condition)
{
    for (const auto &check : CHECKS) {
        if ((condition.flags & check.flags) == check.flags && !check.fits(key, condition)) {
            return false;
        }
    }
    return true;
}

/// Entries that stand: known, on their interface, and not about to go.
bool ARP_TLMT_IsValidTable(const ARP_TBL_ENTRY *entry)
{
    if (ARP_ENTRY_IsIncomplete(entry) || entry->waitLink.Linked()) {
        return false;
    }
    return entry->key.ArpType != ARP_TBL_TYPE_STATIC ||
           (entry->IfIndex != 0 && !(entry->TblControlFlag & ARP_TBL_CONTROL_INVALID) && entry->ifnet);
}

/// The entry itself or the next one that is to be reported.
ARP_TBL_ENTRY *Reported(ARP_TBL_ENTRY *entry, const Condition &condition, ARP_COMP_CB *ctx)
{
    while (entry && !(ARP_TLMT_IsValidTable(entry) && ARP_TLMT_CheckTaskFilter(entry->key, condition))) {
        entry = ARP_TABLE_GetNextTblByNode(entry, ctx);
    }
    return entry;
}

/// The first entry that an interface owns, from this interface on.
ARP_TBL_ENTRY *FirstOwned(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    for (; ifnet; ifnet = ARP_IFNET_TREE::Next(ctx->ifnet->interfaces, *ifnet)) {
        if (ARP_TBL_ENTRY *entry = ARP_TBL_TREE::First(ifnet->entries.own)) {
            return entry;
        }
    }
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TLMT_GetFirstArpTbl(const Condition &condition, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *first = ARP_TBL_TREE::First(ctx->table->staticEntries);
    return Reported(first ? first : FirstOwned(ARP_IFNET_TREE::First(ctx->ifnet->interfaces), ctx), condition, ctx);
}

/// What now stands at a place or behind it.
ARP_TBL_ENTRY *AtOrAfter(const DUX_RBT_TREE &entries, ARP_TBL_KEY key)
{
    if (ARP_TBL_ENTRY *entry = ARP_TBL_TREE::Find(entries, key)) {
        return entry;
    }
    key.ArpType = 0;  // it may be of another type by now
    return ARP_TBL_TREE::AtOrAfter(entries, key);
}

ARP_TBL_ENTRY *ARP_TLMT_GetArpTblByBreakInfo(const ARP_TLMT_FILTER &filter, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY &key = filter.next;
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx,
                       "[ARP TLMT] GetArpTblByBreakInfo, vs[%u] if[%u] vrf[%u] arpType[%u] ip[0x%x] isNoData[%u]",
                       key.VrIndex, filter.nextIfIndex, key.VrfIndex, key.ArpType, key.IpAddr, filter.isDone);
    if (filter.isDone) {
        return nullptr;
    }
    const DUX_RBT_TREE &interfaces = ctx->ifnet->interfaces;
    ARP_TBL_ENTRY *entry = nullptr;
    if (key.ArpType == ARP_TBL_TYPE_STATIC) {
        entry = AtOrAfter(ctx->table->staticEntries, key);
        entry = entry ? entry : FirstOwned(ARP_IFNET_TREE::First(interfaces), ctx);
    } else {
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(filter.nextIfIndex, ctx);
        entry = ifnet ? AtOrAfter(ifnet->entries.own, key) : nullptr;
        entry = entry ? entry : FirstOwned(ARP_IFNET_TREE::After(interfaces, filter.nextIfIndex), ctx);
    }
    return Reported(entry, filter.condition, ctx);
}

void ARP_TLMT_SetBreakInfoByArpTbl(ARP_TLMT_FILTER *filter, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    filter->isDone = !entry;
    if (!entry) {
        return;
    }
    filter->next = entry->key;
    filter->nextIfIndex = entry->owner ? entry->owner->IfIndex : entry->IfIndex;
    ARP_MNT_BB_AddText(
        ARP_BB_TLMT_PID, ctx, "[ARP TLMT] SetBreakInfoByArpTbl, vs[%u] if[%u] vrf[%u] arpType[%u] ip[0x%x]",
        entry->key.VrIndex, filter->nextIfIndex, entry->key.VrfIndex, entry->key.ArpType, entry->key.IpAddr);
}

/// Fields that are not given stay 0.
Condition ARP_TLMT_ParseCondition(uint32_t vrId, const TELEMETRY_CONDITION *told, ARP_COMP_CB *ctx)
{
    constexpr uint32_t FIELD_IP = 1, FIELD_VRF = 16;
    Condition condition = {.vrId = vrId};
    if (!told) {
        return condition;
    }
    if (told->count > std::size(told->field)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx,
                           "[ARP TLMT] ParseCondition condFieldCnt is wrong, vrId[%u] condFieldCnt[%u]", vrId,
                           told->count);
        return condition;
    }
    for (uint32_t i = 0; i < told->count; i++) {
        const TELEMETRY_FIELD &field = told->field[i];
        if (field.id != FIELD_IP && field.id != FIELD_VRF) {
            continue;
        }
        if (field.length != sizeof(uint32_t) || !field.value) {
            break;
        }
        const bool isIp = field.id == FIELD_IP;
        std::memcpy(isIp ? &condition.ipAddr : &condition.vrfIndex, field.value, sizeof(uint32_t));
        condition.flags |= isIp ? HAS_IP : HAS_VRF;
    }
    return condition;
}

// ---- answers

void ARP_TLMT_AddArpTblToRecList(const ARP_TBL_ENTRY *entry, ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    auto *answer = ARP_New<ARP_TLMT_REC>(ARP_MEM_TELEMETRY, ctx);
    if (!answer) {
        return;
    }
    TELEMETRY_RECORDS &records = vr->telemetryRecords;
    TELEMETRY_RECORD &record = answer->record;
    ARP_TLMT_ConvertArpTblToClassData(entry, answer->data, ctx);
    record = {.link = {&records.head, records.head.previous},
              .classId = ARP_TLMT_CLASS,
              .data = answer->data,
              .length = ARP_TLMT_RECORD,
              .link2 = {&record.link2, &record.link2}};
    records.head.previous->next = &record.link;
    records.head.previous = &record.link;
    records.count++;
    constexpr char ADDED[] = "[ARP TLMT] AddArpTblToRecList, vs[%u] ip[0x%x]";
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, ADDED, vr->vrId, entry->key.IpAddr);
    ARP_Debug_EventText(entry->IfIndex, 0, vr->vrId, ctx, ADDED, vr->vrId, entry->key.IpAddr);
}

/// False when there were more than counted.
bool ARP_TLMT_ClearRecList(TELEMETRY_RECORDS &records)
{
    bool isCounted = true;
    while (records.head.next != &records.head) {
        auto *record = RecordOf<&TELEMETRY_RECORD::link>(records.head.next);
        records.head.next = record->link.next;
        record->link.next->previous = &records.head;
        isCounted &= records.count > 0;
        records.count -= records.count > 0;
        ARP_MEM_Free(RecordOf<&ARP_TLMT_REC::record>(record));
    }
    return isCounted;
}

ARP_TLMT_FILTER *FindFilter(const ARP_VR_NODE &vr, const void *handle)
{
    for (ARP_TLMT_FILTER &filter : Filters(vr.telemetryFilters)) {
        if (&filter == handle) {
            return &filter;
        }
    }
    return nullptr;
}

// ---- what the library calls

enum QueryResult : uint32_t {
    QUERY_DONE = 0,
    QUERY_HAS_MORE = 1,
    QUERY_NOT_FOUND = 2,
    QUERY_NO_VR = 3,
    QUERY_NO_FILTER = 4,
    QUERY_NO_TASK = 5,
};

ARP_VR_NODE *FindVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return ctx ? ARP_VR_GetVrNode(vrId, ctx) : nullptr;
}

void *ARP_TLMT_StartFullQuery(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, const TELEMETRY_CONDITION *told)
{
    if (!ctx) {
        return nullptr;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr || !ARP_TLMT_FindCollectTaskByClassId(vr, classId)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] StartFullQuery task isn't exist, vr[%u] class[0x%x]", vrId,
                           classId);
        return nullptr;
    }
    auto *filter = ARP_New<ARP_TLMT_FILTER>(ARP_MEM_TELEMETRY, ctx);
    if (!filter) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] CreateTaskFilter failed, vrId[%u]", vrId);
        return nullptr;
    }
    filter->id = vr->telemetryFilterId++;
    filter->condition = ARP_TLMT_ParseCondition(vrId, told, ctx);
    ARP_LIST_Add(vr->telemetryFilters, filter->link);
    const Condition &condition = filter->condition;
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] CreateTaskFilter, id[%u] type[%u] vrId[%u] ip[0x%x] vrf[%u]",
                       filter->id, condition.flags, vrId, condition.ipAddr, condition.vrfIndex);
    ARP_TLMT_SetBreakInfoByArpTbl(filter, ARP_TLMT_GetFirstArpTbl(condition, ctx), ctx);
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] StartFullQuery success, vr[%u] class[0x%x]", vrId, classId);
    return filter;
}

void ARP_TLMT_StopFullQuery(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, void *handle)
{
    ARP_VR_NODE *vr = FindVr(vrId, ctx);
    if (!vr) {
        return;
    }
    if (!ARP_TLMT_FindCollectTaskByClassId(vr, classId)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] StopFullQuery task isn't exist, vrId[%u] class[0x%x]",
                           vrId, classId);
    }
    ARP_TLMT_FILTER *filter = FindFilter(*vr, handle);
    if (!filter) {
        return;
    }
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] StopFullQuery, collect id[%u]", filter->id);
    ARP_LIST_Free<&ARP_TLMT_FILTER::link>(vr->telemetryFilters, *filter);
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] StopFullQuery success, vrId[%u] class[0x%x]", vrId, classId);
}

uint32_t ARP_TLMT_BatchQuery(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, void *handle, uint32_t maximum,
                             TELEMETRY_RECORDS **answer)
{
    ARP_VR_NODE *vr = FindVr(vrId, ctx);
    if (!vr || !answer || !ARP_TLMT_FindCollectTaskByClassId(vr, classId)) {
        return QUERY_NO_VR;
    }
    ARP_TLMT_FILTER *filter = FindFilter(*vr, handle);
    if (!filter) {
        return QUERY_NO_FILTER;
    }
    TELEMETRY_RECORDS &records = vr->telemetryRecords;
    *answer = &records;
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] BatchQuery, collect id[%u]", filter->id);
    ARP_TBL_ENTRY *entry = ARP_TLMT_GetArpTblByBreakInfo(*filter, ctx);
    if (!entry) {
        records.count = 0;
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] BatchQuery GetArpTblByBreakInfo no data");
        return QUERY_DONE;
    }
    if (records.count > maximum) {
        return QUERY_DONE;
    }
    while (entry && records.count < maximum) {
        ARP_TLMT_AddArpTblToRecList(entry, vr, ctx);
        entry = Reported(ARP_TABLE_GetNextTblByNode(entry, ctx), filter->condition, ctx);
    }
    ARP_TLMT_SetBreakInfoByArpTbl(filter, entry, ctx);
    return entry ? QUERY_HAS_MORE : QUERY_DONE;
}

uint32_t ARP_TLMT_IncrementQuery(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, const TELEMETRY_CONDITION *told,
                                 TELEMETRY_RECORDS **answer)
{
    ARP_VR_NODE *vr = FindVr(vrId, ctx);
    if (!vr || !answer) {
        return QUERY_NO_VR;
    }
    if (!ARP_TLMT_FindCollectTaskByClassId(vr, classId)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] IncrementQuery task isn't exist, vrId[%u] class[0x%x]",
                           vrId, classId);
        return QUERY_NO_TASK;
    }
    if (!told) {
        return QUERY_NO_TASK;
    }
    *answer = &vr->telemetryRecords;
    const Condition condition = ARP_TLMT_ParseCondition(vrId, told, ctx);
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] IncrementQuery, type[%u] vrId[%u] ip[0x%x] vrf[%u]",
                       condition.flags, vrId, condition.ipAddr, condition.vrfIndex);
    const ARP_TBL_KEY key = {.IpAddr = condition.ipAddr, .VrIndex = vrId, .VrfIndex = condition.vrfIndex};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx);
    if (!entry || !ARP_TLMT_IsValidTable(entry)) {
        return QUERY_NOT_FOUND;
    }
    ARP_TLMT_AddArpTblToRecList(entry, vr, ctx);
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx,
                       "[ARP TLMT] IncrementQuery success, vrId[%u] class[0x%x] uiConditionCnt[%u]", vrId, classId,
                       told->count);
    return QUERY_DONE;
}

void ARP_TLMT_FreeQueryRec(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, TELEMETRY_RECORDS *records)
{
    ARP_VR_NODE *vr = FindVr(vrId, ctx);
    if (!vr || records != &vr->telemetryRecords) {
        return;  // they went with their VR
    }
    if (!ARP_TLMT_ClearRecList(*records)) {
        ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] ClearRecList count err");
    }
    ARP_MNT_BB_AddText(ARP_BB_TLMT_PID, ctx, "[ARP TLMT] FreeQueryRec success, vrId[%u] class[%u]", vrId, classId);
}

}  // namespace

const TELEMETRY_SELECTS ARP_TLMT_SELECTS = {ARP_TLMT_StartFullQuery, ARP_TLMT_StopFullQuery, ARP_TLMT_BatchQuery,
                                            ARP_TLMT_IncrementQuery, ARP_TLMT_FreeQueryRec};

void ARP_TLMT_ClearQueries(ARP_VR_NODE *vr)
{
    vr->telemetryFilterId = 0;
    ARP_LIST_FreeAll<&ARP_TLMT_FILTER::link>(vr->telemetryFilters);
    ARP_TLMT_ClearRecList(vr->telemetryRecords);
}

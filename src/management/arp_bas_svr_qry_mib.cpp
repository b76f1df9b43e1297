#include "management/arp_bas_svr_qry_mib.h"

#include <cstring>
#include <iterator>

#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_qry.h"
#include "management/arp_sch_cfg.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t IPV4 = 1;

// Values of ipNetToMediaType, ipNetToPhysicalType and ipNetToPhysicalState.
enum : uint32_t { TYPE_OTHER = 1, TYPE_INVALID = 2, TYPE_DYNAMIC = 3, TYPE_STATIC = 4, TYPE_LOCAL = 5 };
enum : uint32_t { STATE_REACHABLE = 1, STATE_PROBE = 4, STATE_INCOMPLETE = 7 };

/// Behind which row a query goes on.
struct Place {
    uint32_t ifIndex;
    uint32_t ipAddr;
    uint32_t one;
    uint32_t unused[6];
};

bool IsBound(const ARP_TBL_ENTRY &entry)
{
    return (entry.FixFlag & ARP_TBL_FIX_INTERFACE) != 0;
}

bool IsValid(const ARP_TBL_ENTRY &entry)
{
    return !(entry.TblControlFlag & ARP_TBL_CONTROL_INVALID);
}

/// Static entries that are bound to no interface stand under 0, wherever their host was found.
uint32_t IfIndexOf(const ARP_TBL_ENTRY &entry)
{
    return entry.key.ArpType == ARP_TBL_TYPE_STATIC && !IsBound(entry) ? 0 : entry.IfIndex;
}

ARP_QRY_Record<22> ARP_SH_QRY_PackMibTbl(const ARP_TBL_ENTRY &entry)
{
    uint32_t type = TYPE_DYNAMIC;
    if (entry.key.ArpType == ARP_TBL_TYPE_STATIC) {
        type = TYPE_STATIC;
    } else if (entry.key.ArpType == ARP_TBL_TYPE_IF) {
        type = TYPE_OTHER;
    } else if (entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC && entry.ArpStatusFlag == ARP_TBL_STATUS_FAKE) {
        type = TYPE_INVALID;
    }
    ARP_QRY_Record<22> record;
    record.At(0).U32(IfIndexOf(entry)).Mac(entry.MacAddr).U32(entry.key.IpAddr).U32(type).U32(entry.key.VrIndex);
    return record;
}

ARP_QRY_Record<84> ARP_SH_QRY_PackPhyMibTbl(const ARP_TBL_ENTRY &entry)
{
    uint32_t type = TYPE_DYNAMIC, state = entry.AskTimes != 0 ? STATE_PROBE : STATE_REACHABLE, ticks = 0;
    if (entry.key.ArpType == ARP_TBL_TYPE_STATIC || entry.key.ArpType == ARP_TBL_TYPE_IF) {
        type = entry.key.ArpType == ARP_TBL_TYPE_STATIC ? TYPE_STATIC : TYPE_LOCAL;
        state = STATE_REACHABLE;
    } else {
        uint32_t high = 0, low = 0;
        DUX_TickGet(&high, &low);
        ticks = low - entry.LastUpdateTick;
        if (entry.ArpStatusFlag == ARP_TBL_STATUS_FAKE) {
            type = TYPE_INVALID;
            state = STATE_INCOMPLETE;
        }
    }
    ARP_QRY_Record<84> record;
    record.At(0).U32(IfIndexOf(entry)).U32(IPV4).U32(sizeof entry.key.IpAddr);
    WireWriter(&record.bytes[12], sizeof entry.key.IpAddr).U32(entry.key.IpAddr);
    record.At(62).Mac(entry.MacAddr).U32(ticks).U32(type).U32(state).U32(entry.key.VrIndex);
    return record;
}

/// A page of rows, in the form of the table that was asked for.
class Rows : public ARP_QRY_Page<Place> {
public:
    Rows(CMF_QUERY *query, uint32_t classId) : ARP_QRY_Page(query, classId), isMedia_(classId == ARP_QUERY_MEDIA_ROWS)
    {
    }

    bool Add(const ARP_TBL_ENTRY &entry)
    {
        return isMedia_ ? ARP_QRY_Page::Add(ARP_SH_QRY_PackMibTbl(entry).bytes)
                        : ARP_QRY_Page::Add(ARP_SH_QRY_PackPhyMibTbl(entry).bytes);
    }

    bool Show(const ARP_TBL_ENTRY &entry, uint32_t ifIndex)
    {
        const Place again = {ifIndex, entry.key.IpAddr - 1, 1}, next = {ifIndex, entry.key.IpAddr, 1};
        return isMedia_ ? ARP_QRY_Page::Show(ARP_SH_QRY_PackMibTbl(entry).bytes, again, next)
                        : ARP_QRY_Page::Show(ARP_SH_QRY_PackPhyMibTbl(entry).bytes, again, next);
    }

private:
    bool isMedia_;
};

// ---- rows of an interface

bool IsShown(const ARP_TBL_ENTRY &entry)
{
    switch (entry.key.ArpType) {
    case ARP_TBL_TYPE_CTL:
    case ARP_TBL_TYPE_RD:
        return false;
    case ARP_TBL_TYPE_STATIC:
        return IsBound(entry) && IsValid(entry);
    default:
        return true;
    }
}

void ARP_SH_QRY_GetArpMibTable(const ARP_IFNET &ifnet, uint32_t ipAddr, Rows *rows, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {ipAddr, ifnet.VrIndex, ifnet.VrfIndex};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(&ifnet, &key, ctx);
    if (entry && entry->IfIndex == ifnet.IfIndex && IsShown(*entry)) {
        rows->Add(*entry);
    }
}

/// An own address that is configured as a static entry too appears as that.
bool IsHidden(const ARP_TBL_ENTRY &entry, ARP_COMP_CB *ctx)
{
    if (entry.key.ArpType != ARP_TBL_TYPE_IF) {
        return false;
    }
    const ARP_TBL_ENTRY *configured = ARP_TABLE_LookupStaticTable(&entry.key, ctx);
    return configured && IsValid(*configured);
}

/// The first entry above an address; from 0 on all.
template <class Tree, class Entries>
const ARP_TBL_ENTRY *FirstBehind(const Entries &entries, uint32_t ipAddr)
{
    if (ipAddr == 0xFFFFFFFF) {
        return nullptr;
    }
    return ipAddr == 0 ? Tree::First(entries) : Tree::AtOrAfter(entries, {.IpAddr = ipAddr + 1});
}

void ARP_SH_QRY_GetNextArpMibTable(const ARP_IFNET *ifnet, uint32_t ipAddr, Rows *rows, ARP_COMP_CB *ctx)
{
    constexpr uint32_t AT_ONCE = 10;
    if (rows->room == 1) {
        rows->room = AT_ONCE;  // one row asked for brings ten of an interface
    }
    for (; ifnet; ifnet = ARP_IFNET_GetNextIfByIfIndex(ifnet->IfIndex, ifnet->VrIndex, ctx)) {
        const ARP_IF_ENTRIES &entries = ifnet->entries;
        for (const ARP_TBL_ENTRY *entry = FirstBehind<ARP_TBL_IF_TREE>(entries, ipAddr); entry;
             entry = ARP_TBL_IF_TREE::Next(entries, *entry)) {
            if (!IsShown(*entry) || IsHidden(*entry, ctx)) {
                continue;
            }
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Pack if=%u, ip=%x", entry->IfIndex, entry->key.IpAddr);
            if (!rows->Show(*entry, ifnet->IfIndex)) {
                return;
            }
        }
        ipAddr = 0;
    }
}

// ---- static entries that are bound to no interface, which come before those of all interfaces

void ARP_SH_QRY_GetShortArpMibTable(uint32_t vrId, uint32_t ipAddr, Rows *rows, ARP_COMP_CB *ctx)
{
    const DUX_RBT_TREE &entries = ctx->table->staticEntries;
    for (const ARP_TBL_ENTRY *entry = ARP_TBL_TREE::AtOrAfter(entries, {.IpAddr = ipAddr});
         entry && entry->key.IpAddr == ipAddr; entry = ARP_TBL_TREE::Next(entries, *entry)) {
        if (entry->key.VrIndex == vrId && !IsBound(*entry)) {
            rows->Add(*entry);
            return;
        }
    }
}

void ARP_SH_QRY_GetNextShortArpMibTable(uint32_t vrId, uint32_t ipAddr, Rows *rows, ARP_COMP_CB *ctx)
{
    const DUX_RBT_TREE &entries = ctx->table->staticEntries;
    for (const ARP_TBL_ENTRY *entry = FirstBehind<ARP_TBL_TREE>(entries, ipAddr); entry;
         entry = ARP_TBL_TREE::Next(entries, *entry)) {
        if (entry->key.VrIndex != vrId || IsBound(*entry)) {
            continue;
        }
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Pack ip=%x", entry->key.IpAddr);
        if (!rows->Add(*entry) || rows->room == 0) {
            return;  // the next request names the last row
        }
    }
    ARP_SH_QRY_GetNextArpMibTable(ARP_IFNET_GetNextIfByIfIndex(0, vrId, ctx), 0, rows, ctx);
}

// ---- requests

struct Wanted {
    Place place{};
    uint32_t vrId = 0;
    uint32_t addressType = 0;
};

/// The address in a condition that carries its type and length in front of it.
uint32_t ARP_SH_QRY_GetFieldValueByFieldName(const CMF_ATOM *condition, uint8_t fieldId)
{
    uint8_t count = 0;
    CMF_GetCondNum(condition, &count);
    for (uint8_t i = 0; i < count; i++) {
        const CMF_FIELD *field = nullptr;
        uint8_t *value = nullptr;
        if (CMF_GetTblFldCond(condition, i, &field, &value) == 0 && field && value && field->id == fieldId) {
            return WireReader(value, field->length).U32(4);
        }
    }
    return 0;
}

Wanted ReadConditions(const CMF_ATOM *condition, uint32_t classId)
{
    Wanted wanted;
    const ARP_QRY_CONDITION media[] = {{1, &wanted.place.ifIndex, sizeof wanted.place.ifIndex},
                                       {3, &wanted.place.ipAddr, sizeof wanted.place.ipAddr},
                                       {5, &wanted.vrId, sizeof wanted.vrId}};
    const ARP_QRY_CONDITION physical[] = {{1, &wanted.place.ifIndex, sizeof wanted.place.ifIndex},
                                          {8, &wanted.vrId, sizeof wanted.vrId},
                                          {2, &wanted.addressType, sizeof wanted.addressType}};
    if (classId == ARP_QUERY_MEDIA_ROWS) {
        ARP_SH_QRY_DecodeCondition(condition, std::size(media), media);
    } else {
        ARP_SH_QRY_DecodeCondition(condition, std::size(physical), physical);
        wanted.place.ipAddr = ARP_SH_QRY_GetFieldValueByFieldName(condition, 3);
    }
    return wanted;
}

/// True when the page before left a place to go on from.
bool ARP_SH_QRY_GetOptionData(const ZEL_MSG *request, const Place &left, Place *place, ARP_COMP_CB *ctx)
{
    if (CMF_GetOptionSize(request) != sizeof left) {
        return false;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Get Option Data if=%x, ip=%x", left.ifIndex, left.ipAddr);
    if (left.ifIndex == 0 || left.ipAddr == 0) {
        return false;
    }
    *place = left;
    return true;
}

/// The interface that the rows are looked for on, or null. One behind the named interface begins with its first row.
const ARP_IFNET *ChooseInterface(Wanted *wanted, bool isNext, bool isBehindIpv4, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(wanted->place.ifIndex, ctx);
    if (!ifnet && !isNext) {
        return nullptr;
    }
    if (ifnet && !isBehindIpv4 && !(ifnet->IfStatus & ARP_IF_SWITCHED_OFF)) {
        return ifnet;
    }
    const ARP_IFNET *next = ARP_IFNET_GetNextIfByIfIndex(wanted->place.ifIndex, wanted->vrId, ctx);
    if (next) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s ifnet->ifindex: %u.", ifnet ? "Have" : "No", next->IfIndex);
    }
    wanted->place.ipAddr = 0;
    return next;
}

uint32_t ARP_SH_QRY_GetMibTable(CMF_QUERY *query, uint32_t classId, uint32_t operation, ARP_COMP_CB *ctx)
{
    constexpr uint32_t IF_INDEX_END = 0x80000000;
    const bool isNext = operation == ARP_CFG_GET_NEXT;
    Wanted wanted = ReadConditions(query->condition, classId);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ifindex: %u, ip: %x, addrtype: %u, vr: %u, getType: %u.",
                       wanted.place.ifIndex, wanted.place.ipAddr, wanted.addressType, wanted.vrId, operation);
    if (!isNext && wanted.place.ipAddr == 0) {
        return ARP_RESULT_OK;
    }
    Rows rows(query, classId);
    if (rows.Result() != 0 || rows.room == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Fail to get query number.");
        return ARP_RESULT_FAIL;
    }
    const bool isResumed = isNext && ARP_SH_QRY_GetOptionData(query->request, rows.from, &wanted.place, ctx);
    if (wanted.place.ifIndex == 0 && ARP_Partner_IsMainboard(ctx)) {
        const auto show = isNext ? ARP_SH_QRY_GetNextShortArpMibTable : ARP_SH_QRY_GetShortArpMibTable;
        show(wanted.vrId, wanted.place.ipAddr, &rows, ctx);
        return ARP_RESULT_OK;
    }
    const bool isBehindIpv4 = isNext && !isResumed && wanted.addressType > IPV4;
    const ARP_IFNET *ifnet = ChooseInterface(&wanted, isNext, isBehindIpv4, ctx);
    if (!ifnet || ifnet->VrIndex != wanted.vrId || ifnet->IfIndex >= IF_INDEX_END) {
        return ARP_RESULT_FAIL;
    }
    if (isNext) {
        ARP_SH_QRY_GetNextArpMibTable(ifnet, wanted.place.ipAddr, &rows, ctx);
    } else {
        ARP_SH_QRY_GetArpMibTable(*ifnet, wanted.place.ipAddr, &rows, ctx);
    }
    return ARP_RESULT_OK;
}

}  // namespace

uint32_t ARP_SH_QRY_ProcGetMibTable(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t classId = 0;
    const uint32_t result = CMF_GetClassId(query->condition, &classId);
    return result != 0 ? result : ARP_SH_QRY_GetMibTable(query, classId, ARP_CFG_GET, ctx);
}

uint32_t ARP_SH_CFG_ProcGetNext(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t classId = 0;
    if (const uint32_t result = CMF_GetClassId(query->condition, &classId)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "CMF_GetClassId uiViewType = %x", classId);
        return result;
    }
    return ARP_SH_QRY_GetMibTable(query, classId, ARP_CFG_GET_NEXT, ctx);
}

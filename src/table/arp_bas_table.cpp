#include "table/arp_bas_table.h"

#include <algorithm>
#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "management/arp_bas_cfg.h"
#include "protocol/entry_thresholds.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/index.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

constexpr uint32_t MAX_DYNAMIC = 131072, MAX_STATIC = 16384;
constexpr uint32_t EXPIRE_PERCENT = 80;
constexpr uint32_t WHEEL_SECONDS = 1200;  // that the wheel of timers has room for at first

constexpr const char *REASON_NAMES[] = {
    "Other",
    "Packet",
    "Remote",
    "Expire",
    "PV Del",
    "Del IP",
    "If Down",
    "Reset",
    "If Del",
    "Mac Msg",
    "PV Down",
    "Check Fail",
    "CFG",
    "VPN Change",
    "Miss Msg",
    "VLAN Flush",
    "VRRP",
    "Multiport",
    "Local Ce",
    "Rgm Msg",
    "PV Discard",
    "Controller",
    "Sub VLAN Del",
    "Dot1q Del",
    "Port Link Change",
    "Redirect",
    "IF Down Res",
    "Expire Res",
    "BD Member Down",
    "Dataagt",
    "DFS",
    "Gratuitous ARP",
    "BdBindVlan Delete",
};
static_assert(std::size(REASON_NAMES) == ARP_TBL_REASON_COUNT);

void SetLimits(ARP_TABLE_BLOCK &block)
{
    block.maxDynamic = block.askedMaxDynamic = MAX_DYNAMIC;
    block.maxStatic = MAX_STATIC;
    block.maxComponent = 0;
    block.expirePercent = EXPIRE_PERCENT;
}

/// Empties the wait list; frees what only that still held.
void EmptyWaitList(ARP_COMP_CB *ctx)
{
    while (ARP_TBL_ENTRY *entry = ARP_LIST_First<&ARP_TBL_ENTRY::waitLink>(ctx->table->waitList)) {
        ARP_TABLE_RemoveTbl2WaitList(entry, ctx);
        if (!ARP_TBL_TREE::Linked(*entry)) {
            ARP_TABLE_FreeTable(entry, ctx);
        }
    }
}

/// The order in which a question prefers types of entries, from 1; 0: not asked for.
struct Ranks {
    uint8_t of[ARP_TBL_TYPE_RD + 1];
};

constexpr Ranks MakeRanks(std::initializer_list<ARP_TBL_TYPE> order)
{
    Ranks ranks{};
    uint8_t rank = 0;
    for (const ARP_TBL_TYPE type : order) {
        ranks.of[type] = ++rank;
    }
    return ranks;
}

constexpr Ranks DYNAMIC = MakeRanks({ARP_TBL_TYPE_DYNAMIC});
constexpr Ranks DYNAMIC_REDIRECT = MakeRanks({ARP_TBL_TYPE_DYNAMIC, ARP_TBL_TYPE_RD});
constexpr Ranks ALL_STATIC_FIRST =
    MakeRanks({ARP_TBL_TYPE_STATIC, ARP_TBL_TYPE_DYNAMIC, ARP_TBL_TYPE_BACKUP, ARP_TBL_TYPE_CTL, ARP_TBL_TYPE_RD});
constexpr Ranks ALL_OWN_FIRST = MakeRanks({ARP_TBL_TYPE_IF, ARP_TBL_TYPE_STATIC, ARP_TBL_TYPE_DYNAMIC,
                                           ARP_TBL_TYPE_BACKUP, ARP_TBL_TYPE_CTL, ARP_TBL_TYPE_RD});

/// The preferred entry of an address on an interface. Static ones count wherever they are.
ARP_TBL_ENTRY *Prefer(const Ranks &ranks, const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, const ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *best = nullptr;
    for (ARP_TBL_ENTRY *entry = key ? ARP_INDEX_First(*key, ctx) : nullptr; entry; entry = ARP_INDEX_Next(entry)) {
        const uint8_t rank = ranks.of[entry->key.ArpType];
        if (rank != 0 && (!entry->owner || entry->owner == ifnet) && (!best || rank < ranks.of[best->key.ArpType])) {
            best = entry;
        }
    }
    return best;
}

/// The first entry at or after a place in a tree that may be announced.
template <class IsValid>
ARP_TBL_ENTRY *FirstToSend(const DUX_RBT_TREE &tree, ARP_TBL_ENTRY *entry, IsValid isValid, ARP_COMP_CB *ctx)
{
    while (entry && (entry->DelFlag == 1 || !isValid(entry, ctx))) {
        entry = ARP_TBL_TREE::Next(tree, *entry);
    }
    return entry;
}

/// The first entry that interfaces own, from this one on.
ARP_TBL_ENTRY *FirstOwn(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    while (ifnet && ifnet->entries.own.count == 0) {
        ifnet = ARP_IFNET_TREE::Next(ctx->ifnet->interfaces, *ifnet);
    }
    return ifnet ? ARP_TBL_TREE::First(ifnet->entries.own) : nullptr;
}

using Compare = uint32_t (*)(const ARP_TBL_FLUSH_COND *condition, const ARP_TBL_ENTRY *entry);

constexpr ARP_MSG_PROC<Compare> g_astArpTblScanCond[] = {
    {0, [](const ARP_TBL_FLUSH_COND *, const ARP_TBL_ENTRY *) { return ARP_RESULT_OK; }},
    {1,
     [](const ARP_TBL_FLUSH_COND *condition, const ARP_TBL_ENTRY *entry) {
         const bool matches = ARP_ENTRY_Vlan(entry) == condition->vlanId && entry->key.VrIndex == condition->vrId;
         return matches ? ARP_RESULT_OK : ARP_RESULT_FAIL;
     }},
    {2,
     [](const ARP_TBL_FLUSH_COND *condition, const ARP_TBL_ENTRY *entry) {
         return entry->EgressNickName == condition->nickName ? ARP_RESULT_OK : ARP_RESULT_FAIL;
     }},
};

}  // namespace

uint32_t ARP_TABLE_Init(ARP_COMP_CB *ctx)
{
    *ctx->table = {};
    SetLimits(*ctx->table);
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_DeInit(ARP_COMP_CB *ctx)
{
    ARP_TABLE_BLOCK &block = *ctx->table;
    EmptyWaitList(ctx);
    while (ARP_TBL_ENTRY *entry = ARP_TBL_TREE::First(block.staticEntries)) {
        ARP_TABLE_FreeTable(entry, ctx);
    }
    while (ARP_TBL_ENTRY *parked = ARP_TBL_TREE::First(block.invalidStatic)) {
        ARP_TBL_TREE::Remove(block.invalidStatic, *parked);
        ARP_Free(parked->tunnel);
        ARP_Free(parked);
    }
    ARP_INDEX_Release(ctx);
    block = {};
    SetLimits(block);
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_WaitCb_Init(ARP_COMP_CB *ctx)
{
    ctx->table->waitList = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_WaitCb_DeInit(ARP_COMP_CB *ctx)
{
    EmptyWaitList(ctx);
    return ARP_RESULT_OK;
}

const char *ARP_TABLE_GetReasonName(uint32_t reason)
{
    return REASON_NAMES[reason < std::size(REASON_NAMES) ? reason : 0];
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTable(const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    return key && key->ArpType == ARP_TBL_TYPE_STATIC ? ARP_TABLE_LookupStaticTable(key, ctx) : nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupStaticTable(const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    constexpr Ranks STATIC = MakeRanks({ARP_TBL_TYPE_STATIC});
    return Prefer(STATIC, nullptr, key, ctx);
}

ARP_TBL_ENTRY *ARP_TABLE_LookupDTable(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    return Prefer(DYNAMIC, ifnet, key, ctx);
}

ARP_TBL_ENTRY *ARP_TABLE_LookupDyRdTbl(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    return Prefer(DYNAMIC_REDIRECT, ifnet, key, ctx);
}

ARP_TBL_ENTRY *ARP_TABLE_LookupSBDOTbl(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    return Prefer(ALL_STATIC_FIRST, ifnet, key, ctx);
}

ARP_TBL_ENTRY *ARP_TABLE_LookupSDTbl(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, key, ctx);
    const bool fits =
        entry && (entry->key.ArpType == ARP_TBL_TYPE_STATIC || entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC);
    return fits ? entry : nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupBDOTbl(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, key, ctx);
    return entry && entry->key.ArpType != ARP_TBL_TYPE_STATIC ? entry : nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTableByIf(const ARP_TBL_KEY *key, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool isStatic = key && key->ArpType == ARP_TBL_TYPE_STATIC;
    ARP_TBL_ENTRY *entry = key && ifnet ? ARP_INDEX_Find(*key, isStatic ? nullptr : ifnet, ctx) : nullptr;
    return entry && entry->ifnet == ifnet ? entry : nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTableByIfNew(const ARP_TBL_KEY *key, const ARP_IFNET *ifnet)
{
    return key && ifnet ? ARP_TBL_TREE::Find(ifnet->entries.own, *key) : nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTableWithoutType(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    return ifnet ? Prefer(ALL_OWN_FIRST, ifnet, key, ctx) : nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_LookupTableWithoutTypeByIp(const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *first = nullptr;
    for (ARP_TBL_ENTRY *entry = key ? ARP_INDEX_First(*key, ctx) : nullptr; entry; entry = ARP_INDEX_Next(entry)) {
        const ARP_IFNET *place = entry->owner ? entry->owner : ARP_IFNET_TREE::First(ctx->ifnet->interfaces);
        if (!first || (place && place->IfIndex < first->IfIndex)) {
            first = place;  // static entries are found on every interface
        }
    }
    return ARP_TABLE_LookupTableWithoutType(first, key, ctx);
}

bool ARP_TABLE_HasUsableEntry(const ARP_TBL_KEY &key, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    return entry && entry->IfIndex == ifnet->IfIndex && entry->DelFlag != 1 && ARP_TABLE_IsValidTable(entry, ctx);
}

ARP_TBL_ENTRY *ARP_TABLE_LookupDTblByIp(const ARP_TBL_KEY *key, ARP_IFNET **ifnet, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *first = nullptr;
    for (ARP_TBL_ENTRY *entry = key ? ARP_INDEX_First(*key, ctx) : nullptr; entry; entry = ARP_INDEX_Next(entry)) {
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !ARP_ENTRY_IsIncomplete(entry) &&
            (!first || entry->owner->IfIndex < first->owner->IfIndex)) {
            first = entry;
        }
    }
    if (first) {
        *ifnet = first->owner;
    }
    return first;
}

uint32_t ARP_TABLE_GetKeyByTbl(const ARP_TBL_ENTRY *entry, ARP_TBL_RESUME_KEY *key)
{
    if (!entry || !key) {
        return ARP_RESULT_FAIL;
    }
    *key = {entry->key.IpAddr, entry->key.VrIndex, entry->key.VrfIndex, entry->key.ArpType, entry->IfIndex};
    return ARP_RESULT_OK;
}

ARP_TBL_ENTRY *ARP_TABLE_GetNextTblByKey(const ARP_TBL_RESUME_KEY *key, ARP_COMP_CB *ctx)
{
    if (!key) {
        return nullptr;
    }
    const ARP_TBL_KEY last = {key->ipAddr, key->vrId, key->vrfIndex, static_cast<uint8_t>(key->type)};
    const bool amongStatic = key->type <= ARP_TBL_TYPE_STATIC;
    if (amongStatic) {
        const DUX_RBT_TREE &tree = ctx->table->staticEntries;
        ARP_TBL_ENTRY *next = ARP_TBL_TREE::After(tree, last);
        if (ARP_TBL_ENTRY *entry = FirstToSend(tree, next, ARP_TABLE_IsValidTableInSmoothAndVerify, ctx)) {
            return entry;
        }
    }
    const DUX_RBT_TREE &interfaces = ctx->ifnet->interfaces;
    ARP_IFNET *ifnet =
        amongStatic ? ARP_IFNET_TREE::First(interfaces) : ARP_IFNET_TREE::AtOrAfter(interfaces, key->ifIndex);
    for (; ifnet; ifnet = ARP_IFNET_TREE::Next(interfaces, *ifnet)) {
        const DUX_RBT_TREE &tree = ifnet->entries.own;
        const bool goesOn = !amongStatic && ifnet->IfIndex == key->ifIndex;
        ARP_TBL_ENTRY *next = goesOn ? ARP_TBL_TREE::After(tree, last) : ARP_TBL_TREE::First(tree);
        if (ARP_TBL_ENTRY *entry = FirstToSend(tree, next, ARP_TABLE_IsValidTable, ctx)) {
            return entry;
        }
    }
    return nullptr;
}

ARP_TBL_ENTRY *ARP_TABLE_GetNextTblByNode(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry) {
        return nullptr;
    }
    const DUX_RBT_TREE &interfaces = ctx->ifnet->interfaces;
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        ARP_TBL_ENTRY *next = ARP_TBL_TREE::Next(ctx->table->staticEntries, *entry);
        return next ? next : FirstOwn(ARP_IFNET_TREE::First(interfaces), ctx);
    }
    if (!entry->owner) {
        return nullptr;
    }
    ARP_TBL_ENTRY *next = ARP_TBL_TREE::Next(entry->owner->entries.own, *entry);
    return next ? next : FirstOwn(ARP_IFNET_TREE::Next(interfaces, *entry->owner), ctx);
}

void ARP_TABLE_CountLearnt(const ARP_IFNET *ifnet, uint16_t firstVlan, uint16_t lastVlan, uint32_t *counts,
                           ARP_COMP_CB *ctx)
{
    for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
        if (!(entry.limited & ARP_TBL_LIMITED_BY_IF)) {
            continue;
        }
        if (firstVlan == 0) {
            counts[0]++;
        }
        if (entry.limitVlan != 0 && entry.limitVlan >= firstVlan && entry.limitVlan <= lastVlan) {
            counts[entry.limitVlan - firstVlan]++;
        }
    }
    for (const ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(ifnet->pvs)) {
        if (pv.key.vlanId == 0 || pv.key.vlanId < firstVlan || pv.key.vlanId > lastVlan) {
            continue;
        }
        for (const ARP_TBL_ENTRY &entry : ARP_LIST_Each<&ARP_TBL_ENTRY::pvLink>(pv.entries)) {
            counts[pv.key.vlanId - firstVlan] += (entry.limited & ARP_TBL_LIMITED_BY_PV) != 0;
        }
    }
}

void ARP_TABLE_CountForVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (!ctx->vr->uncounted) {
        return;
    }
    bool othersLeft = false;
    const auto count = [&](const ARP_TBL_ENTRY &entry, uint32_t type) {
        if (entry.key.VrIndex == vrId) {
            ARP_VR_IncArpEntryCnt(vrId, type, ctx);
        } else if (!othersLeft) {
            othersLeft = !ARP_VR_GetVrNode(entry.key.VrIndex, ctx);
        }
    };
    using Entries = ARP_RBT_Each<&ARP_TBL_ENTRY::node>;
    for (const ARP_TBL_ENTRY &entry : Entries(ctx->table->staticEntries)) {
        count(entry, entry.key.ArpType);
    }
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        for (const ARP_TBL_ENTRY &entry : Entries(ifnet.entries.own)) {
            count(entry, entry.key.ArpType);
        }
    }
    for (const ARP_TBL_ENTRY &entry : ARP_LIST_Each<&ARP_TBL_ENTRY::fakeLink>(ctx->table->fakeEntries)) {
        count(entry, ARP_TBL_TYPE_FAKE);
    }
    ctx->vr->uncounted = othersLeft;
}

uint32_t ARP_TABLE_GetFakeArpByIf(const ARP_IFNET *ifnet)
{
    return ifnet->fakeEntries.count;
}

void ARP_TABLE_IF_FlushByCond(ARP_IFNET *ifnet, const ARP_TBL_FLUSH_COND *condition, ARP_COMP_CB *ctx)
{
    const Compare compare = ARP_FindProc(g_astArpTblScanCond, condition->type);
    if (!compare) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (ARP_ENTRY_IsIncomplete(entry)) {
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        } else if (compare(condition, entry) == ARP_RESULT_OK) {
            ARP_TABLE_TimeoutDynArpTable(entry, ARP_TBL_TIMEOUT_FLUSH, ctx);
        }
    });
}

uint32_t ARP_TABLE_GetDynEntryNum(const ARP_COMP_CB *ctx)
{
    return ctx->table->dynamicCount;
}

uint32_t ARP_TABLE_GetStaticEntryNum(const ARP_COMP_CB *ctx)
{
    return ctx->table->staticCount;
}

uint32_t ARP_TABLE_GetBackupEntryNum(const ARP_COMP_CB *ctx)
{
    return ctx->table->backupCount;
}

uint32_t ARP_TABLE_GetRemoteEntryNum(const ARP_COMP_CB *ctx)
{
    return ctx->table->controlCount;
}

uint32_t ARP_TABLE_GetRedirectEntryNum(const ARP_COMP_CB *ctx)
{
    return ctx->table->redirectCount;
}

uint32_t ARP_TABLE_GetMngDynEntryNum(const ARP_COMP_CB *ctx)
{
    return ctx->table->mngDynamicCount;
}

uint32_t ARP_TABLE_GetLearntEntryNum(const ARP_COMP_CB *ctx)
{
    const ARP_TABLE_BLOCK &block = *ctx->table;
    return block.dynamicCount + block.backupCount + block.controlCount + block.redirectCount;
}

uint32_t ARP_TABLE_Get_TotalNum(const ARP_COMP_CB *ctx)
{
    uint32_t total = ctx->table->staticEntries.count;
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        total += ifnet.entries.own.count;
    }
    return total;
}

uint32_t ARP_TABLE_GetMaxDynEntryNum(const ARP_COMP_CB *ctx)
{
    return ctx->table->maxDynamic;
}

uint32_t ARP_TABLE_GetMaxComponentEntryNum(const ARP_COMP_CB *ctx)
{
    return ctx->table->maxComponent;
}

uint32_t ARP_TABLE_GetExpirePercent(const ARP_COMP_CB *ctx)
{
    return ctx->table->expirePercent;
}

void ARP_TABLE_SetMaxDynEntryNum(uint32_t number, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(0, ctx);
    ctx->table->maxDynamic = vr && vr->DynTblMax ? vr->DynTblMax : number;
    ctx->table->askedMaxDynamic = number;
    if (number > uint64_t{WHEEL_SECONDS} * ctx->spec->agingRateLmt) {
        ARP_TIMER_PUB_LocalTwl_QueueReset(ctx);
    }
    ARP_PROTOCOL_FUNC_AlarmExceedEntriesResume(ctx);
    ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntriesResume(ctx);
    ARP_PROTOCOL_FUNC_AlarmExceedSuppEntriesResume(ctx);
}

void ARP_TABLE_SetMaxStaEntryNum(uint32_t number, ARP_COMP_CB *ctx)
{
    ctx->table->maxStatic = number;
    ARP_PROTOCOL_FUNC_AlarmExceedEntriesResume(ctx);
}

void ARP_TABLE_SetMaxComponentEntryNum(uint32_t number, ARP_COMP_CB *ctx)
{
    ctx->table->maxComponent = number;
}

void ARP_TABLE_SetExpirePercent(uint32_t percent, ARP_COMP_CB *ctx)
{
    ctx->table->expirePercent = percent;
}

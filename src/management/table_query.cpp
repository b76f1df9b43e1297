/*
 * Answers a management query for the ARP table, one page at a time. The conditions are decoded
 * into ARP_QRY_WANTED, from which ShowWanted() picks a walk: over interfaces, over the VLANs of a
 * port, or through a single tree. A walk filters entries, has them packed as ARP_QRY_TBL_REC and
 * hands them to a page together with the place to resume from. Walk carries that place across
 * interfaces or VLANs, while ShowTree() keeps its own. A false from Walk::Show() means that the
 * page has ended, and the loops above it stop.
 */
#include "management/table_query.h"

#include "context.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "management/table_record.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"

#include <algorithm>
#include <array>
#include <iterator>

namespace {

constexpr uint32_t RECORDS_MAX = 412;  // in one answer
constexpr uint32_t ANY = 0xFFFFFFFF;

enum QUERY_MODE : uint32_t { ON_ANY_BOARD = 1, TO_BE_FIXED = 2, EXACT_KEY = 3 };

/// What a request wants to see.
struct ARP_QRY_WANTED {
    uint32_t ipAddr = 0, ipMask = 0;
    uint32_t ifIndex = 0;  // of static entries also ANY: those without an interface
    uint32_t vrId = ANY;
    // Zero means VRF 0 in some walks and no restriction in others, see ShowWanted().
    uint32_t vrfIndex = 0;
    uint32_t arpType = 0;
    uint32_t mode = 0;
    uint32_t flowId = ANY;
    uint16_t peVid = 0, ceVid = 0;

    bool HasAddress(uint32_t address) const
    {
        return ipAddr == 0 || ((address ^ ipAddr) & (ipMask == 0 ? ANY : ipMask)) == 0;
    }

    bool HasVr(uint32_t vr) const
    {
        return vrId == ANY || vrId == vr;
    }
};

uint32_t ARP_SH_QRY_GetQryArpTableCondition(const CMF_QUERY *query, ARP_QRY_WANTED *wanted)
{
    const ARP_QRY_CONDITION places[] = {
        {13, &wanted->ipAddr, sizeof wanted->ipAddr},    {14, &wanted->ipMask, sizeof wanted->ipMask},
        {4, &wanted->ifIndex, sizeof wanted->ifIndex},   {12, &wanted->vrId, sizeof wanted->vrId},
        {5, &wanted->vrfIndex, sizeof wanted->vrfIndex}, {7, &wanted->arpType, sizeof wanted->arpType},
        {11, &wanted->mode, sizeof wanted->mode},        {18, &wanted->flowId, sizeof wanted->flowId},
        {8, &wanted->peVid, sizeof wanted->peVid},       {9, &wanted->ceVid, sizeof wanted->ceVid},
    };
    return ARP_SH_QRY_DecodeCondition(query->condition, std::size(places), places);
}

// ---- pages. Each ends with the key of the last entry shown, behind which the next one goes on: nothing is lost or
// shown twice while entries come and go

/// An entry's key as the next page is told it.
struct KeyRecord {
    // Twelve bytes of numbers, the type and 7 unused bytes make 20, without padding put in by the
    // compiler. The braces in Of() zero the unused bytes, so equal keys give equal records.
    uint32_t ipAddr, vrIndex, vrfIndex;
    uint8_t arpType;
    uint8_t unused[7];

    static KeyRecord Of(const ARP_TBL_KEY &key)
    {
        return {key.IpAddr, key.VrIndex, key.VrfIndex, key.ArpType};
    }

    ARP_TBL_KEY Key() const
    {
        return {.IpAddr = ipAddr, .VrIndex = vrIndex, .VrfIndex = vrfIndex, .ArpType = arpType};
    }
};

/// Where a walk over interfaces, or over the VLANs of a port, goes on.
struct ARP_QRY_RESUME {
    uint32_t place;  // interface or VLAN
    uint32_t unused;
    uint32_t pageCount;
    uint32_t kind;  // Walk::KIND
    KeyRecord key;  // zero before the first entry
};
static_assert(sizeof(ARP_QRY_RESUME) == 36);

/// Such a walk, and the page that it fills.
struct Walk {
    enum KIND : uint32_t { TABLE_ENTRIES = 2, OWN_ADDRESSES = 4 };

    // Stays the first member: members are initialised in the order of their declaration, and the
    // next ones read page.from.
    ARP_QRY_Page<ARP_QRY_RESUME> page;
    uint32_t place = page.from.place, kind = page.from.kind;
    ARP_TBL_KEY key = page.from.key.Key();  // of the entry that was shown last
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();

    explicit Walk(CMF_QUERY *query) : page(query, ARP_QUERY_TABLE, RECORDS_MAX) {}

    /// Begins with the first entry of another place.
    void Enter(uint32_t next)
    {
        // On the place where the last page stopped, kind and key are kept and the walk goes on
        // inside it. If that place is gone, the walk arrives at a later one, and the old key must
        // not cut off its first entries.
        if (next != place) {
            place = next;
            kind = OWN_ADDRESSES;
            key = {};
        }
    }

    /// False when the page ends here.
    bool Show(const ARP_QRY_TBL_REC &shown, const ARP_TBL_KEY &shownKey)
    {
        // Taken before key moves on. It still names the entry before this one, so a page resumed
        // from it meets this entry once more; the second Here() names this entry, so a page
        // resumed from there begins behind it.
        const ARP_QRY_RESUME again = Here();
        key = shownKey;
        return page.Show(ARP_SH_QRY_WriteRecord(shown), again, Here());
    }

private:
    ARP_QRY_RESUME Here() const
    {
        return {place, 0, page.from.pageCount + 1, kind, KeyRecord::Of(key)};
    }
};

/// A page that took nothing fails: it would only be asked for again.
template <class Place>
uint32_t ResultOf(const ARP_QRY_Page<Place> &page)
{
    return page.IsRefused() ? ARP_RESULT_FAIL : ARP_RESULT_OK;
}

// ---- what is shown of an interface

/// True for an entry that a display leaves out whatever it is for.
bool ARP_SH_QRY_IsFilterArpEntry(const ARP_TBL_ENTRY &entry, const ARP_QRY_WANTED &wanted)
{
    const bool isInvalid =
        entry.key.ArpType == ARP_TBL_TYPE_STATIC && (entry.TblControlFlag & ARP_TBL_CONTROL_INVALID) != 0;
    return entry.key.ArpType == ARP_TBL_TYPE_IF || isInvalid || !wanted.HasAddress(entry.key.IpAddr);
}

bool IsNotStatic(const ARP_TBL_ENTRY &entry, uint8_t, const ARP_QRY_WANTED &wanted)
{
    return entry.key.ArpType != ARP_TBL_TYPE_STATIC && !ARP_SH_QRY_IsFilterArpEntry(entry, wanted);
}

// Needs no filter for interface or invalid static entries: ShowWanted() chooses this for dynamic,
// backup, CTL and RD entries, not for those two types.
bool IsOfType(const ARP_TBL_ENTRY &entry, uint8_t, const ARP_QRY_WANTED &wanted)
{
    return entry.key.ArpType == wanted.arpType && wanted.HasAddress(entry.key.IpAddr);
}

bool IsOfFlow(const ARP_TBL_ENTRY &entry, uint8_t, const ARP_QRY_WANTED &wanted)
{
    return entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC && entry.FlowId == wanted.flowId;
}

// A static entry counts as the interface's own when it is fixed to an interface, or when this
// interface is a VLANIF. Entries of other types need neither.
bool IsOnInterface(const ARP_TBL_ENTRY &entry, uint8_t phyType, const ARP_QRY_WANTED &wanted)
{
    const bool isBound = entry.key.ArpType != ARP_TBL_TYPE_STATIC || (entry.FixFlag & ARP_TBL_FIX_INTERFACE) != 0;
    return (isBound || phyType == ARP_IF_VLANIF) && !ARP_SH_QRY_IsFilterArpEntry(entry, wanted);
}

bool IsInVlans(const ARP_TBL_ENTRY &entry, uint8_t, const ARP_QRY_WANTED &wanted)
{
    return entry.PeVid == wanted.peVid && (wanted.ceVid == 0 || entry.CeVid == wanted.ceVid) &&
           !ARP_SH_QRY_IsFilterArpEntry(entry, wanted);
}

/// What a display takes of each interface: the interface's own addresses, and entries.
struct ARP_QRY_SELECTION {
    bool ownAddresses;
    bool (*takes)(const ARP_TBL_ENTRY &entry, uint8_t phyType, const ARP_QRY_WANTED &wanted);  // null: none
};

constexpr ARP_QRY_SELECTION ALL = {true, IsNotStatic};
constexpr ARP_QRY_SELECTION ADDRESSES = {true, nullptr};
constexpr ARP_QRY_SELECTION ONE_TYPE = {false, IsOfType};
constexpr ARP_QRY_SELECTION ONE_FLOW = {false, IsOfFlow};
constexpr ARP_QRY_SELECTION ONE_INTERFACE = {true, IsOnInterface};
constexpr ARP_QRY_SELECTION SUB_INTERFACE_VLAN = {false, IsInVlans};

/// The interface's own addresses, lowest first. A static entry of an address stands for it.
bool ARP_SH_QRY_GetIntfEntryByIf(const ARP_IFNET &ifnet, const ARP_QRY_WANTED &wanted, Walk *walk, ARP_COMP_CB *ctx)
{
    // True, not false: the interface has no addresses to show, but the page goes on with its
    // entries.
    if (ifnet.IfPhyType == ARP_IF_SILENT || (ifnet.IfStatus & ARP_IF_SWITCHED_OFF) != 0) {
        return true;
    }
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet.policies)) {
        const bool isOwn = policy.policyType == ARP_POLICY_TYPE_IF && policy.matchType == ARP_POLICY_MATCH_ADDRESS;
        if (!isOwn || policy.ipAddr <= walk->key.IpAddr || !wanted.HasAddress(policy.ipAddr)) {
            continue;
        }
        ARP_TBL_KEY key = {policy.ipAddr, ifnet.VrIndex, ifnet.VrfIndex};
        const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupStaticTable(&key, ctx);
        // An invalid static entry doesn't stand for the address: the filter leaves such an entry
        // out, so the address itself is shown.
        if (entry && !(entry->TblControlFlag & ARP_TBL_CONTROL_INVALID)) {
            continue;
        }
        key.ArpType = ARP_TBL_TYPE_IF;
        const ARP_QRY_TBL_REC shown = {.ipAddr = key.IpAddr,
                                       .vrId = key.VrIndex,
                                       .vrfIndex = key.VrfIndex,
                                       .arpType = key.ArpType,
                                       .mac = ifnet.MacAddr,
                                       .ifIndex = ifnet.IfIndex,
                                       .ownIfIndex = ifnet.IfIndex};
        if (!walk->Show(shown, key)) {
            return false;
        }
    }
    return true;
}

/// False when the page ended.
bool ARP_SH_QRY_GetArpEntryByIf(const ARP_IFNET &ifnet, const ARP_QRY_SELECTION &selection,
                                const ARP_QRY_WANTED &wanted, Walk *walk, ARP_COMP_CB *ctx)
{
    walk->Enter(ifnet.IfIndex);
    if (selection.ownAddresses && walk->kind != Walk::TABLE_ENTRIES &&
        !ARP_SH_QRY_GetIntfEntryByIf(ifnet, wanted, walk, ctx)) {
        return false;
    }
    if (!selection.takes) {
        return true;
    }
    if (walk->kind != Walk::TABLE_ENTRIES) {
        walk->kind = Walk::TABLE_ENTRIES;
        walk->key = {};
    }
    const ARP_IF_ENTRIES &entries = ifnet.entries;
    for (const ARP_TBL_ENTRY *entry = ARP_TBL_IF_TREE::After(entries, walk->key); entry;
         entry = ARP_TBL_IF_TREE::Next(entries, *entry)) {
        if (!selection.takes(*entry, ifnet.IfPhyType, wanted)) {
            continue;
        }
        // The order matters: ShowOwnInterface() overwrites the tunnelType and ifIndex that the
        // packing has set.
        ARP_QRY_TBL_REC shown = ARP_SH_QRY_PackTbl(*entry, walk->now, ctx);
        ARP_SH_QRY_ShowOwnInterface(*entry, &shown, ctx);
        if (!walk->Show(shown, entry->key)) {
            return false;
        }
    }
    return true;
}

/// All interfaces of the wanted VR, and of one VRF unless it is ANY.
uint32_t ShowInterfaces(const ARP_QRY_SELECTION &selection, uint32_t vrfIndex, const ARP_QRY_WANTED &wanted,
                        CMF_QUERY *query, ARP_COMP_CB *ctx)
{
    const DUX_RBT_TREE &ifnets = ctx->ifnet->interfaces;
    Walk walk(query);
    // Starts at the saved interface itself, since the last page may have ended in the middle of
    // it.
    for (const ARP_IFNET *ifnet = ARP_IFNET_TREE::AtOrAfter(ifnets, walk.place); ifnet;
         ifnet = ARP_IFNET_TREE::Next(ifnets, *ifnet)) {
        if (!wanted.HasVr(ifnet->VrIndex) || (vrfIndex != ANY && vrfIndex != ifnet->VrfIndex)) {
            continue;
        }
        if (!ARP_SH_QRY_GetArpEntryByIf(*ifnet, selection, wanted, &walk, ctx)) {
            break;
        }
    }
    return ResultOf(walk.page);
}

// ---- a port in its VLANs

bool IsBefore(const ARP_TBL_ENTRY *left, const ARP_TBL_ENTRY *right)
{
    return ARP_TABLE_RB_KeyCmp(left->key, right->key) == ARP_RBT_LARGER;
}

/// The entries of one VLAN in the order of their keys, since the list has another order on the next page. A page holds
/// no more of them than are collected here.
bool ARP_SH_QRY_GetArpEntryByPV(const ARP_PV &pv, const ARP_QRY_WANTED &wanted, Walk *walk, ARP_COMP_CB *ctx)
{
    walk->Enter(pv.key.vlanId);
    // A VLAN has no addresses of its own here, so the kind that Enter() sets is replaced.
    walk->kind = Walk::TABLE_ENTRIES;
    std::array<const ARP_TBL_ENTRY *, RECORDS_MAX> next;
    auto end = next.begin();
    // Keeps the lowest keys behind walk->key in a heap with the largest of them in front. Were
    // there room for 3 and the keys 5, 9, 2 and 7, then 9 would be in front when 7 comes, 7 would
    // replace it, and sorting would give 2, 5, 7. So a VLAN of any size takes one pass and a fixed
    // amount of memory.
    for (const ARP_TBL_ENTRY &entry : ARP_LIST_Each<&ARP_TBL_ENTRY::pvLink>(pv.entries)) {
        if (ARP_TABLE_RB_KeyCmp(walk->key, entry.key) != ARP_RBT_LARGER || ARP_SH_QRY_IsFilterArpEntry(entry, wanted)) {
            continue;
        }
        if (end == next.end()) {
            if (!IsBefore(&entry, next.front())) {
                continue;
            }
            std::pop_heap(next.begin(), end--, IsBefore);
        }
        *end++ = &entry;
        std::push_heap(next.begin(), end, IsBefore);
    }
    std::sort_heap(next.begin(), end, IsBefore);
    return std::all_of(next.begin(), end, [&](const ARP_TBL_ENTRY *entry) {
        return walk->Show(ARP_SH_QRY_PackTbl(*entry, walk->now, ctx), entry->key);
    });
}

void ARP_SH_QRY_ProcGetArpTableByPort(const ARP_IFNET &port, const ARP_QRY_WANTED &wanted, Walk *walk, ARP_COMP_CB *ctx)
{
    // Starts at the later of the saved VLAN and the wanted one. With 100 wanted and nothing shown
    // yet, the walk starts at 100; if the port lacks it, the tree gives a higher VLAN, which isn't
    // wanted, and the return ends the walk. The same return ends it behind VLAN 100, as later
    // VLANs can't match.
    const uint16_t first = std::max(static_cast<uint16_t>(walk->place), wanted.peVid);
    for (const ARP_PV *pv = ARP_PV_TREE::AtOrAfter(port.pvs, first); pv; pv = ARP_PV_TREE::Next(port.pvs, *pv)) {
        const bool isWanted = wanted.peVid == 0 || wanted.peVid == pv->key.vlanId;
        if (!isWanted || !ARP_SH_QRY_GetArpEntryByPV(*pv, wanted, walk, ctx)) {
            return;
        }
    }
}

uint32_t ARP_SH_QRY_ProcGetArpTableByIfIndex(const ARP_QRY_WANTED &wanted, CMF_QUERY *query, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(wanted.ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    Walk walk(query);
    // For a port with VLANs, walk.place holds a VLAN ID; in the branches below it holds an
    // interface index.
    if (ARP_PV_TREE::First(ifnet->pvs)) {
        ARP_SH_QRY_ProcGetArpTableByPort(*ifnet, wanted, &walk, ctx);
    } else if (wanted.peVid != 0) {
        ARP_SH_QRY_GetArpEntryByIf(*ifnet, SUB_INTERFACE_VLAN, wanted, &walk, ctx);
    } else if (wanted.HasVr(ifnet->VrIndex)) {
        ARP_SH_QRY_GetArpEntryByIf(*ifnet, ONE_INTERFACE, wanted, &walk, ctx);
    } else {
        return ARP_RESULT_FAIL;
    }
    // The walks' return values can be dropped: a false one says just that the page has ended, and
    // the page itself knows whether it was refused.
    return ResultOf(walk.page);
}

// ---- single trees, whose pages are told another place

struct ARP_QRY_STATIC_RESUME {
    uint32_t shown;  // on all pages so far
    uint32_t again;  // 1: the answer refused the entry
    KeyRecord key;
};
static_assert(sizeof(ARP_QRY_STATIC_RESUME) == 28);

// Goes through one tree in key order. A refused entry is remembered by its own key with again set,
// so the next page starts at it; a taken one has again clear, so the next page starts behind it.
// If the first 400 entries fit and the next is refused, the place is {400, 1, its key}; had the
// page ended with the 400th, it would be {400, 0, that key}.
template <class Tree, class Entries, class Takes, class Pack>
uint32_t ShowTree(const Entries &entries, CMF_QUERY *query, Takes takes, Pack pack)
{
    ARP_QRY_Page<ARP_QRY_STATIC_RESUME> page(query, ARP_QUERY_TABLE, RECORDS_MAX);
    const ARP_TBL_KEY key = page.from.key.Key();
    uint32_t shown = page.from.shown;
    for (const ARP_TBL_ENTRY *entry = page.from.again ? Tree::AtOrAfter(entries, key) : Tree::After(entries, key);
         entry; entry = Tree::Next(entries, *entry)) {
        if (!takes(*entry)) {
            continue;
        }
        const KeyRecord here = KeyRecord::Of(entry->key);
        if (!page.Show(ARP_SH_QRY_WriteRecord(pack(*entry)), {shown, 1, here}, {shown + 1, 0, here})) {
            break;
        }
        shown++;
    }
    return ResultOf(page);
}

// An ifIndex of 0 leaves the interface open, and ANY is compared as 0, which finds the entries
// without one. A vrfIndex of 0 leaves the VRF open here.
bool ARP_SH_QRY_IsNeedToReturnStaticTable(const ARP_TBL_ENTRY &entry, const ARP_QRY_WANTED &wanted)
{
    const bool isOnInterface = wanted.ifIndex == 0 || entry.IfIndex == (wanted.ifIndex == ANY ? 0 : wanted.ifIndex);
    return isOnInterface && wanted.HasVr(entry.key.VrIndex) &&
           (wanted.vrfIndex == 0 || wanted.vrfIndex == entry.key.VrfIndex) &&
           !ARP_SH_QRY_IsFilterArpEntry(entry, wanted);
}

/// The main board shows all static entries, every other board those of its own interfaces.
uint32_t ARP_SH_QRY_ProcGetArpStaticTable(const ARP_QRY_WANTED &wanted, CMF_QUERY *query, ARP_COMP_CB *ctx)
{
    const bool all = wanted.mode == ON_ANY_BOARD || ARP_Partner_IsMainboard(ctx);
    const auto takes = [&](const ARP_TBL_ENTRY &entry) {
        return (all || (entry.FixFlag & ARP_TBL_FIX_INTERFACE) != 0) &&
               ARP_SH_QRY_IsNeedToReturnStaticTable(entry, wanted);
    };
    const auto pack = [&](const ARP_TBL_ENTRY &entry) {
        ARP_QRY_TBL_REC shown = ARP_SH_QRY_PackTblTypeS(entry, ctx);
        ARP_SH_QRY_ShowOwnInterface(entry, &shown, ctx);
        return shown;
    };
    return ShowTree<ARP_TBL_TREE>(ctx->table->staticEntries, query, takes, pack);
}

// ---- entries that management wants to turn into static ones

bool IsToBeFixed(const ARP_TBL_ENTRY &entry)
{
    const bool isLearnt = entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry.key.ArpType == ARP_TBL_TYPE_BACKUP;
    return isLearnt && entry.ArpStatusFlag != ARP_TBL_STATUS_FAKE;
}

/// Shows an entry on a page that nothing follows. False when the answer doesn't take it.
bool ShowAlone(const ARP_QRY_TBL_REC &shown, CMF_QUERY *query)
{
    const auto record = ARP_SH_QRY_WriteRecord(shown);
    return CMF_AddRec(query->answer, record.data(), record.size(), ARP_QUERY_TABLE) == 0;
}

bool ARP_SH_QRY_ProFixupToStaticByIp(ARP_IFNET &ifnet, uint32_t ipAddr, CMF_QUERY *query, ARP_COMP_CB *ctx)
{
    ARP_TBL_KEY key = {ipAddr, ifnet.VrIndex, ifnet.VrfIndex};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(&ifnet, &key, ctx);
    // True although nothing is shown, so that ForInterfaces() goes on to the next interface; false
    // is left for an answer that doesn't take the record.
    if (!entry || !IsToBeFixed(*entry)) {
        return true;
    }
    const ARP_QRY_TBL_REC shown = {.ipAddr = entry->key.IpAddr,
                                   .vrId = entry->key.VrIndex,
                                   .vrfIndex = entry->key.VrfIndex,
                                   .mac = entry->MacAddr,
                                   .ifIndex = ifnet.IfPhyType == ARP_IF_VLANIF ? entry->WorkIfIndex : entry->IfIndex,
                                   .peVid = entry->PeVid,
                                   .ceVid = entry->CeVid};
    return ShowAlone(shown, query);
}

uint32_t ARP_SH_QRY_ProFixupToStaticByIf(const ARP_IFNET &ifnet, CMF_QUERY *query, ARP_COMP_CB *ctx)
{
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    const auto pack = [&](const ARP_TBL_ENTRY &entry) {
        ARP_QRY_TBL_REC shown = ARP_SH_QRY_PackTblTypeBD(entry, now, ctx);
        // On a router PackTblTypeBD() puts the VLANIF itself here; this walk shows WorkIfIndex on
        // a router too, as the lookup by address does.
        if (ifnet.IfPhyType == ARP_IF_VLANIF) {
            shown.ifIndex = entry.WorkIfIndex;
        }
        return shown;
    };
    return ShowTree<ARP_TBL_IF_TREE>(ifnet.entries, query, IsToBeFixed, pack);
}

/// Calls `step` with the interfaces of the wanted VR and VRF until it gives false.
template <class Step>
void ForInterfaces(const ARP_QRY_WANTED &wanted, ARP_COMP_CB *ctx, Step step)
{
    const DUX_RBT_TREE &ifnets = ctx->ifnet->interfaces;
    for (ARP_IFNET *ifnet = ARP_IFNET_TREE::First(ifnets); ifnet; ifnet = ARP_IFNET_TREE::Next(ifnets, *ifnet)) {
        if (wanted.HasVr(ifnet->VrIndex) && wanted.vrfIndex == ifnet->VrfIndex && !step(*ifnet)) {
            return;
        }
    }
}

uint32_t ARP_SH_QRY_ProGetForDynToStatic(const ARP_QRY_WANTED &wanted, CMF_QUERY *query, ARP_COMP_CB *ctx)
{
    // Without an interface, the address is looked up on the interfaces of the VR and VRF. With
    // one, an address asks for a single entry, and no address for the interface's whole tree, the
    // only case that is paged.
    if (wanted.ifIndex == 0) {
        ForInterfaces(wanted, ctx, [&](ARP_IFNET &ifnet) {
            return ARP_SH_QRY_ProFixupToStaticByIp(ifnet, wanted.ipAddr, query, ctx);
        });
        return ARP_RESULT_OK;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(wanted.ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    if (wanted.vrfIndex != ifnet->VrfIndex) {
        return ARP_RESULT_OK;
    }
    if (wanted.ipAddr == 0) {
        return ARP_SH_QRY_ProFixupToStaticByIf(*ifnet, query, ctx);
    }
    ARP_SH_QRY_ProFixupToStaticByIp(*ifnet, wanted.ipAddr, query, ctx);
    return ARP_RESULT_OK;
}

void ARP_SH_QRY_ProcGetArpTableByKey(const ARP_QRY_WANTED &wanted, CMF_QUERY *query, ARP_COMP_CB *ctx)
{
    ForInterfaces(wanted, ctx, [&](ARP_IFNET &ifnet) {
        ARP_TBL_KEY key = {wanted.ipAddr, ifnet.VrIndex, ifnet.VrfIndex};
        const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(&ifnet, &key, ctx);
        if (entry) {
            ShowAlone(ARP_SH_QRY_PackTblTypeBD(*entry, ARP_TIMER_PUB_GetCurSecond(), ctx), query);
        }
        // Stops at the first interface that knows the address, so the answer gets at most one
        // record.
        return !entry;
    });
}

/// Picks the walk; the first condition that fits decides.
uint32_t ShowWanted(const ARP_QRY_WANTED &wanted, CMF_QUERY *query, ARP_COMP_CB *ctx)
{
    // The type goes before the mode, and the mode before the interface: a request for dynamic
    // entries with ifIndex 7 shows those of other interfaces as well. A type that no case names
    // leaves the choice to the lines below.
    switch (wanted.arpType) {
    case ARP_TBL_TYPE_STATIC:
        return ARP_SH_QRY_ProcGetArpStaticTable(wanted, query, ctx);
    case ARP_TBL_TYPE_IF:
        return ShowInterfaces(ADDRESSES, wanted.vrfIndex, wanted, query, ctx);
    case ARP_TBL_TYPE_DYNAMIC:
    case ARP_TBL_TYPE_BACKUP:
    case ARP_TBL_TYPE_CTL:
    case ARP_TBL_TYPE_RD:
        return ShowInterfaces(ONE_TYPE, wanted.vrfIndex, wanted, query, ctx);
    }
    if (wanted.mode == TO_BE_FIXED) {
        return ARP_SH_QRY_ProGetForDynToStatic(wanted, query, ctx);
    }
    if (wanted.mode == EXACT_KEY) {
        ARP_SH_QRY_ProcGetArpTableByKey(wanted, query, ctx);
        return ARP_RESULT_OK;
    }
    if (wanted.ifIndex != 0) {
        return ARP_SH_QRY_ProcGetArpTableByIfIndex(wanted, query, ctx);
    }
    // IsOfFlow() doesn't look at the address, so a flow counts only when neither address nor VRF
    // is given. In the call below, a vrfIndex of 0 lifts the VRF restriction, while the interface
    // walks above take it as VRF 0.
    const bool isByFlow = wanted.vrfIndex == 0 && wanted.ipAddr == 0 && wanted.flowId != ANY;
    return ShowInterfaces(isByFlow ? ONE_FLOW : ALL, wanted.vrfIndex == 0 ? ANY : wanted.vrfIndex, wanted, query, ctx);
}

}  // namespace

uint32_t ARP_SH_QRY_ProcGetArpTable(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    ARP_QRY_WANTED wanted;
    const uint32_t result = ARP_SH_QRY_GetQryArpTableCondition(query, &wanted);
    // A request that can't be decoded ends here with the decoder's result, before a page is
    // opened.
    return result != 0 ? result : ShowWanted(wanted, query, ctx);
}

/*
 * Keeps each ARP entry in step with the places that hold or count it: the tree of its owner or of
 * the static entries, the index, its interface, its port/VLAN and the learning limits. Storing and
 * tying are separate steps, each with its own reverse. Each entry remembers in its own fields
 * where it hangs and which limits count it, and the reverse steps rely on these fields. After a
 * change of type, completeness or VLAN the limits have to be followed again.
 */
#include "table/entry.h"

#include "backup/arp_bas_bim.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_detect.h"
#include "security/entry_limits.h"
#include "statistics/arp_bas_kpi.h"
#include "table/arp_bas_vr.h"
#include "table/index.h"

namespace {

/// What counts the entries of a type, in the component and on an interface. Own addresses are counted nowhere.
struct TypeCounters {
    uint8_t type;
    uint32_t ARP_TABLE_BLOCK::*inAll;
    uint32_t ARP_IFNET::*onIf;
};

constexpr TypeCounters TYPE_COUNTERS[] = {
    {ARP_TBL_TYPE_STATIC, &ARP_TABLE_BLOCK::staticCount, &ARP_IFNET::ArpStaNum},
    {ARP_TBL_TYPE_DYNAMIC, &ARP_TABLE_BLOCK::dynamicCount, &ARP_IFNET::ArpDynNum},
    {ARP_TBL_TYPE_BACKUP, &ARP_TABLE_BLOCK::backupCount, &ARP_IFNET::ArpBackupNum},
    {ARP_TBL_TYPE_CTL, &ARP_TABLE_BLOCK::controlCount, &ARP_IFNET::ArpControlNum},
    {ARP_TBL_TYPE_RD, &ARP_TABLE_BLOCK::redirectCount, &ARP_IFNET::ArpRedirectNum},
};

// Null for own addresses and for unknown types; callers take null as nothing to count.
const TypeCounters *CountersOf(uint32_t type)
{
    for (const TypeCounters &counters : TYPE_COUNTERS) {
        if (counters.type == type) {
            return &counters;
        }
    }
    return nullptr;
}

// Stops at 0: 3 becomes 2, but 0 stays 0 instead of wrapping round to the largest number.
void Decrease(uint32_t &counter)
{
    counter -= counter > 0;
}

/// Management interfaces may learn a few hosts more when the table is full: how many there are beyond the maximum.
void CountExtra(const ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx)
{
    constexpr uint32_t MOST = 15;  // before one more
    ARP_TABLE_BLOCK &block = *ctx->table;
    if (type != ARP_TBL_TYPE_DYNAMIC || !ifnet || !ARP_IFNET_IsManagement(ifnet) ||
        ctx->restart->SupportFlag == ARP_BIM_SUPPORTED || ARP_TABLE_GetLearntEntryNum(ctx) < block.maxDynamic) {
        return;
    }
    // Only reports and does not refuse: a count of 15 becomes 16 silently, while 16 is logged and
    // still becomes 17.
    if (block.mngDynamicCount > MOST) {
        constexpr char WRONG[] = "Mng-If Dynamic entry ex count is wrong, ifIndex=%u, curCount=%u";
        ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, WRONG, ifnet->IfIndex, block.mngDynamicCount);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, WRONG, ifnet->IfIndex, block.mngDynamicCount);
    }
    block.mngDynamicCount++;
}

/// Whatever entry goes, the table is one less beyond its maximum.
void UncountExtra(uint32_t type, ARP_COMP_CB *ctx)
{
    // The entry that goes need not be one that was counted as extra, so the count may already be 0
    // here.
    if (type != ARP_TBL_TYPE_STATIC && type != ARP_TBL_TYPE_IF && ctx->restart->SupportFlag != ARP_BIM_SUPPORTED) {
        Decrease(ctx->table->mngDynamicCount);
    }
}

// Keeps two counts, one for the whole interface (VLAN 0) and one for a VLAN. What the entry
// already counts for is noted in it, so repeated calls change nothing. With limitVlan 10 and
// vlanId 20, VLAN 10 gets one less, VLAN 20 one more, and 20 is noted. The entry must still have
// its interface.
void LimitOnIf(ARP_TBL_ENTRY *entry, bool counts, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const bool counted = entry->limited & ARP_TBL_LIMITED_BY_IF;
    if (counts != counted) {
        ARP_SEC_PUB_CalLimitLearnNum(counts, entry->ifnet->IfIndex, 0, ctx);
        entry->limited ^= ARP_TBL_LIMITED_BY_IF;
    }
    if (vlanId == entry->limitVlan) {
        return;
    }
    if (entry->limitVlan) {
        ARP_SEC_PUB_CalLimitLearnNum(0, entry->ifnet->IfIndex, entry->limitVlan, ctx);
    }
    if (vlanId) {
        ARP_SEC_PUB_CalLimitLearnNum(1, entry->ifnet->IfIndex, vlanId, ctx);
    }
    entry->limitVlan = vlanId;
}

void LimitOnPV(ARP_TBL_ENTRY *entry, bool counts, ARP_COMP_CB *ctx)
{
    const bool counted = entry->limited & ARP_TBL_LIMITED_BY_PV;
    if (counts != counted) {
        ARP_SEC_PUB_CalLimitLearnNum(counts, entry->pv->key.ifIndex, entry->pv->key.vlanId, ctx);
        // The bit differs from the wanted state here, so flipping it makes them equal.
        entry->limited ^= ARP_TBL_LIMITED_BY_PV;
    }
}

/// A port/VLAN that comes looks for configured hosts that wait for one.
void NoteWithoutPort(const ARP_TBL_ENTRY &entry)
{
    if (entry.key.ArpType == ARP_TBL_TYPE_STATIC && entry.ifnet) {
        entry.ifnet->entries.lackPort = true;
    }
}

}  // namespace

bool ARP_ENTRY_IsType(uint32_t type)
{
    return type == ARP_TBL_TYPE_IF || CountersOf(type);
}

// On false nothing has been indexed or counted. Type and VR of the key must stay the same until
// ARP_ENTRY_TakeOut, which finds the counters to lower by them.
bool ARP_ENTRY_Store(ARP_TBL_ENTRY *entry, ARP_IFNET *owner, ARP_COMP_CB *ctx)
{
    const uint8_t type = entry->key.ArpType;
    // A static entry goes into the common tree even if the caller names an owner.
    owner = type == ARP_TBL_TYPE_STATIC ? nullptr : owner;
    if (!ARP_ENTRY_IsType(type) ||
        !ARP_TBL_TREE::Add(owner ? owner->entries.own : ctx->table->staticEntries, *entry, entry->key)) {
        return false;
    }
    entry->owner = owner;
    ARP_INDEX_Add(entry, ctx);
    // Has to run before the counters below go up, so that the comparison with the maximum does not
    // include this entry.
    CountExtra(owner, type, ctx);
    if (const TypeCounters *counters = CountersOf(type)) {
        ctx->table->*counters->inAll += 1;
        ARP_KPI_TABLE_IncArpEntryCnt(ctx);
        ARP_VR_IncArpEntryCnt(entry->key.VrIndex, type, ctx);
    }
    return true;
}

void ARP_ENTRY_TakeOut(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // Makes a second call harmless: without this check the counters would go down twice for one
    // entry.
    if (!ARP_TBL_TREE::Linked(*entry)) {
        return;
    }
    const uint8_t type = entry->key.ArpType;
    ARP_INDEX_Remove(entry, ctx);
    // The owner noted by ARP_ENTRY_Store tells which tree holds the entry, so it is cleared only
    // afterwards.
    ARP_TBL_TREE::Remove(entry->owner ? entry->owner->entries.own : ctx->table->staticEntries, *entry);
    entry->owner = nullptr;
    UncountExtra(type, ctx);
    if (const TypeCounters *counters = CountersOf(type)) {
        Decrease(ctx->table->*counters->inAll);
        ARP_VR_DecArpEntryCnt(entry->key.VrIndex, type, ctx);
    }
}

// An entry tied to another interface has to be untied first, because the old pointer is
// overwritten here and its counts would remain. On false the entry is unchanged.
bool ARP_ENTRY_TieToIf(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC &&
        !ARP_TBL_STATIC_TREE::Add(ifnet->entries.statics, *entry, entry->key)) {
        return false;
    }
    entry->ifnet = ifnet;
    if (const TypeCounters *counters = CountersOf(entry->key.ArpType)) {
        ifnet->*counters->onIf += 1;
        ARP_KPI_TABLE_CalIfArpTblNum(ifnet->IfIndex, 1, ctx);
    }
    // Needs entry->ifnet, since the limits of an entry without an interface are passed over.
    ARP_ENTRY_FollowLimits(entry, ctx);
    return true;
}

void ARP_ENTRY_UntieFromIf(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = entry->ifnet;
    if (!ifnet) {
        return;
    }
    // Gives back both the interface count and the VLAN count while entry->ifnet still says where
    // they were taken.
    LimitOnIf(entry, false, 0, ctx);
    if (const TypeCounters *counters = CountersOf(entry->key.ArpType)) {
        Decrease(ifnet->*counters->onIf);
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        ARP_TBL_STATIC_TREE::Remove(ifnet->entries.statics, *entry);
    }
    entry->ifnet = nullptr;
    ARP_DETECT_AskAgain(ifnet, entry->key.IpAddr, ctx);
    // Once set, the flag stays set here: an entry that waits for its deletion has lost its
    // interface.
    ctx->table->leftEntries |= entry->DelFlag && entry->waitLink.Linked();
}

void ARP_ENTRY_TieToPV(ARP_TBL_ENTRY *entry, ARP_PV *pv, ARP_COMP_CB *ctx)
{
    // Static entries go to the front and the others to the end, so a walk from the front meets the
    // static ones first.
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        ARP_LIST_AddFirst(pv->entries, entry->pvLink);
    } else {
        ARP_LIST_Add(pv->entries, entry->pvLink);
    }
    entry->pv = pv;
    ARP_ENTRY_FollowLimits(entry, ctx);
}

void ARP_ENTRY_UntieFromPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry->pv) {
        return;
    }
    // Reads interface and VLAN from entry->pv, so it must come before the pointer is cleared.
    LimitOnPV(entry, false, ctx);
    ARP_LIST_Remove(entry->pv->entries, entry->pvLink);
    entry->pv = nullptr;
    NoteWithoutPort(*entry);
}

// Moves the entry to the port/VLAN that its present fields name, and does nothing if it hangs
// there already. Call it after the working interface, VLAN or bridge type has changed.
void ARP_ENTRY_FollowPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_PV_KEY key = {entry->WorkIfIndex, ARP_ENTRY_Vlan(entry)};
    if (entry->BridgeType == ARP_LINK_KIND_BD) {  // a VLAN with the number of the bridge domain is none of its own
        // On a bridge domain a dynamic entry with PeVid 100 hangs on VLAN 100; a static one
        // without ARP_TBL_FIX_BD_VLAN gets 0 and so hangs nowhere.
        const bool hangs = entry->key.ArpType != ARP_TBL_TYPE_STATIC || (entry->FixFlag & ARP_TBL_FIX_BD_VLAN);
        key.vlanId = hangs ? entry->PeVid : 0;
    }
    if (entry->pv && entry->pv->key.ifIndex == key.ifIndex && entry->pv->key.vlanId == key.vlanId) {
        return;
    }
    ARP_ENTRY_UntieFromPV(entry, ctx);
    // 0 in either part means that there is no port/VLAN to look for; the old tie is gone by then.
    if (key.ifIndex == 0 || key.vlanId == 0) {
        return;
    }
    ARP_PV *pv = ARP_PV_GetPV(&key, ctx);
    if (!pv) {
        NoteWithoutPort(*entry);
        return;
    }
    ARP_ENTRY_TieToPV(entry, pv, ctx);
}

void ARP_ENTRY_MarkPortVlan(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool isPortVlan =
        entry->BridgeType == ARP_LINK_KIND_BD && ARP_Check_IsPortVlan(entry->WorkIfIndex, entry->PeVid, ctx);
    // Cleared first, so that an entry that has left its bridge domain or port VLAN loses the mark.
    entry->TableSubType &= ~ARP_TBL_SUB_PV_BY_PE_VID;
    entry->TableSubType |= isPortVlan ? ARP_TBL_SUB_PV_BY_PE_VID : 0;
}

// Works out anew what the entry should count for and passes on only the differences, so it may be
// called at any time. An incomplete entry counts for nothing and starts to count with the first
// call after it is completed.
void ARP_ENTRY_FollowLimits(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const uint8_t type = entry->key.ArpType;
    const bool known = !ARP_ENTRY_IsIncomplete(entry);
    if (entry->ifnet) {
        const bool counts =
            known && (type == ARP_TBL_TYPE_DYNAMIC || type == ARP_TBL_TYPE_BACKUP || type == ARP_TBL_TYPE_RD);
        // PeVid 0 leaves only the count of the whole interface.
        LimitOnIf(entry, counts, counts ? entry->PeVid : 0, ctx);
    }
    if (entry->pv) {
        // Wider than the rule for the interface: a control entry, for example, counts here but not
        // there.
        LimitOnPV(entry, known && type != ARP_TBL_TYPE_STATIC, ctx);
    }
}

// The tick comes in two halves, high and low, which are taken in one call so that they belong
// together.
void ARP_ENTRY_Touch(ARP_TBL_ENTRY *entry)
{
    DUX_TickGet(&entry->LastHiUpdateTick, &entry->LastUpdateTick);
}

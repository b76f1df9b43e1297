/*
 * Takes configured ARP entries from fixed-length records into the table, moves them between VRFs
 * and deletes them. A create handler turns its record into an image on the stack; Configure lets
 * it convert a learnt host, replace the entry configured before, or go in as new. An image that
 * finds no room is parked in ctx->table->invalidStatic, where
 * ARP_TABLE_AddInvalidToValidStaticTable fetches it for another try. Deletion by message covers
 * the parked images as well as the table, or a deleted setting could come back once there is room.
 */
#include "table/arp_bas_table_cfg.h"

#include <utility>

#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/gateway_users.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "overlay/host_changes.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/entry_history.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/entry.h"
#include "table/entry_data.h"
#include "table/index.h"
#include "table/walk.h"

namespace {

// Each length is where the last field read from that record ends: 36 + 4, 46 + 4 and 54 + 4 bytes.
constexpr size_t STATIC = 40, STATIC_EX = 50, STATIC_V6 = 58;  // record lengths
// Lifts the VRF condition in DeleteAll and ARP_TABLE_DelAllStaticTable; the VR is compared all the
// same.
constexpr uint32_t EVERY_VRF = 0xFFFFFFFF;
constexpr uint32_t TO_TUNNEL = 1, TO_PORT = 2;  // kinds of the extended record
// Field numbers for CMF_IsFldModified, not offsets: the VR is field 2 but begins at byte 4.
constexpr uint32_t FIELD_VR = 2, FIELD_VRF = 3, FIELD_PORT = 6, FIELD_FLOW = 10;

/// A configured entry before it is in the table.
struct Image : ARP_TBL_ENTRY {
    /// What all records begin with, and the interface behind that.
    Image(HostReader &record, uint32_t ifIndexAt) : ARP_TBL_ENTRY{}
    {
        key = {record.U32(0), record.U32(4), record.U32(8), ARP_TBL_TYPE_STATIC, 0};
        // The MAC takes bytes 12 to 17, so what follows begins at 18 and is not aligned.
        MacAddr = record.Mac(12);
        IfIndex = record.U32(ifIndexAt);
        ArpStatusFlag = ARP_TBL_STATUS_RESOLVED;
        FlowId = ARP_NO_FLOW;
        // FixFlag records what the configuration itself laid down, as against values found later.
        // Interface 0 means that none was configured.
        FixFlag = IfIndex != 0 ? ARP_TBL_FIX_INTERFACE : 0;
    }

    // After LeadThrough, `tunnel` points into the image itself; in a copy it would still point
    // into the original.
    Image(const Image &) = delete;
    Image &operator=(const Image &) = delete;

    // The tunnel data stays inside the image, so an Image must not be given to FreeParked, which
    // frees `tunnel`.
    void LeadThrough(const ARP_TBL_TNL_INFO &to, ARP_TBL_ENCAP encapsulation)
    {
        ends = to;
        tunnel = &ends;
        Encaptype = encapsulation;
        BridgeType = ARP_LINK_KIND_BD;
    }

    ARP_TBL_TNL_INFO ends{};
};

// ---- configurations that find no room

void FreeParked(ARP_TBL_ENTRY *parked)
{
    // Frees the entry and the tunnel data it owns. It must be out of the tree and lists by then.
    ARP_Free(parked->tunnel);
    ARP_Free(parked);
}

/// What the image says, without what belongs to its place in the table.
void TakeOver(ARP_TBL_ENTRY *entry, const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    // The key is not taken over either: callers set it, or have an entry with the same key.
    ARP_TBL_DATA data;
    ARP_TABLE_SetTempDataInfo(image, &data);
    ARP_TABLE_SetTableEthInfo(entry, &data, ctx);
    // Must come along, because Delete, IsBound and ARP_TABLE_ReleaseFromPV decide by these bits.
    entry->FixFlag = image->FixFlag;
    entry->DelFlag = image->DelFlag;
    entry->FlushFilterFlag = image->FlushFilterFlag;
    entry->TblControlFlag = image->TblControlFlag;
}

/// Without memory for this either, the setting fails (ARP_COMP_CB::memRefused).
void Park(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    // Parks a copy, as the image may live on the stack of a create handler. A configuration parked
    // under the same key is overwritten.
    ARP_TBL_ENTRY *parked = ARP_TBL_TREE::FindOrAdd(ctx->table->invalidStatic, image->key,
                                                    [&] { return ARP_New<ARP_TBL_ENTRY>(ARP_MEM_TABLE, ctx); });
    if (parked) {
        parked->key = image->key;
        TakeOver(parked, image, ctx);
    }
}

// `key` may be the parked entry's own, as DropParkedOf passes it, so it must not be read after
// FreeParked.
void DropParked(const ARP_TBL_KEY &key, ARP_COMP_CB *ctx)
{
    if (ARP_TBL_ENTRY *parked = ARP_TBL_TREE::Find(ctx->table->invalidStatic, key)) {
        ARP_TBL_TREE::Remove(ctx->table->invalidStatic, *parked);
        FreeParked(parked);
    }
}

/// Parks an image that has memory of its own.
void ParkItself(ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    // The tree has one entry per key, so an older one makes way. The image itself must be out of
    // the tree already, or this would free it.
    DropParked(image->key, ctx);
    ARP_TBL_TREE::Add(ctx->table->invalidStatic, *image, image->key);
}

template <class Condition>
void DropParkedOf(uint32_t vrId, Condition condition, ARP_COMP_CB *ctx)
{
    // Returns the key by value, as the step below may free the entry it came from.
    const auto keyOf = [](const ARP_TBL_ENTRY &parked) { return parked.key; };
    ARP_TBL_TREE::Walk(ctx->table->invalidStatic, keyOf, [&](ARP_TBL_ENTRY &parked) {
        if (parked.key.VrIndex == vrId && condition(parked)) {
            DropParked(parked.key, ctx);
        }
    });
}

/// The configurations for an interface that moves to another VRF are from now on found, and deleted, there.
void MoveParked(uint32_t vrId, uint32_t ifIndex, uint32_t newVrf, ARP_COMP_CB *ctx)
{
    const auto keyOf = [](const ARP_TBL_ENTRY &parked) { return parked.key; };
    ARP_TBL_TREE::Walk(ctx->table->invalidStatic, keyOf, [&](ARP_TBL_ENTRY &parked) {
        // A moved entry can turn up again further on in the walk; the comparison with the new VRF
        // then passes it over.
        if (parked.key.VrIndex == vrId && parked.IfIndex == ifIndex && parked.key.VrfIndex != newVrf) {
            // The tree is ordered by key, so the entry leaves it before the key changes.
            ARP_TBL_TREE::Remove(ctx->table->invalidStatic, parked);
            parked.key.VrfIndex = newVrf;
            ParkItself(&parked, ctx);
        }
    });
}

// ---- from an image into the table

ARP_PV_KEY MembershipOf(const ARP_TBL_ENTRY &entry)
{
    // In a bridge domain the port/VLAN goes by PeVid, elsewhere by the entry's VLAN. Whoever wants
    // to release it must ask before the entry is emptied or deleted.
    const bool isInDomain = entry.BridgeType == ARP_LINK_KIND_BD;
    return {entry.WorkIfIndex, isInDomain ? entry.PeVid : ARP_ENTRY_Vlan(&entry)};
}

/// The port, the VLAN and the port/VLAN that the entry will hang from are made for it.
void MakePort(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool hangs = ifnet->IfPhyType == ARP_IF_VLANIF || (entry->FixFlag & ARP_TBL_FIX_BD_VLAN);
    // The call gets the address of WorkIfIndex and may change it, so the membership is worked out
    // after it.
    if (!hangs || entry->WorkIfIndex == 0 ||
        !ARP_IFNET_SearchOrCreatePort(&entry->WorkIfIndex, entry->key.VrIndex, ctx)) {
        return;
    }
    const ARP_PV_KEY membership = MembershipOf(*entry);
    const ARP_VLAN_KEY vlan = {membership.vlanId, entry->key.VrIndex};
    ARP_VLAN_SearchOrCreateVlan(&vlan, ctx);
    // Cleared before it is set, so that an entry in use again does not keep the mark of its former
    // kind. The condition is the one in MembershipOf.
    entry->TableSubType &= static_cast<uint8_t>(~ARP_TBL_SUB_PV_BY_PE_VID);
    entry->TableSubType |= entry->BridgeType == ARP_LINK_KIND_BD ? ARP_TBL_SUB_PV_BY_PE_VID : 0;
    ARP_PV_SearchOrCreatePV(&membership, ctx);
}

/// The address is configured now: what the overlay learnt of it goes.
void DropOverlayHost(const ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx);
    if (ARP_BSUPP_NODE *host = bd ? ARP_NVO3_BSUPP_GetNode(bd, entry->key.IpAddr, ctx) : nullptr) {
        ARP_NVO3_DeleBdSuppNode(bd, host, ctx);
    }
}

void Bind(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // The order matters: the tag may supply the PeVid that MakePort looks up, the flag has to
    // stand before linking announces the entry, and the port/VLAN must exist before the entry can
    // hang from it.
    ARP_TABLE_SetEthTagForStaticArp(ifnet, entry);
    ARP_TABLE_SetStaticTableFlag(entry, ifnet, ctx);
    MakePort(entry, ifnet, ctx);
    ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
    ARP_VLINK_VIPDETCT_Add(ifnet, entry, 0, ctx);
    ARP_TABLE_DelBdSuppByTbl(entry, ifnet, ctx);
}

bool IsBound(const ARP_TBL_ENTRY &image)
{
    // IfIndex would not do as a test, since linking also fills it in for an entry configured
    // without an interface.
    return image.FixFlag & ARP_TBL_FIX_INTERFACE;
}

/// Whether there is the interface that the image is bound to. One that only user management speaks of is none.
bool HasInterface(const ARP_TBL_ENTRY &image, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = IsBound(image) ? ARP_IFNET_GetIfByIfIndex(image.IfIndex, ctx) : nullptr;
    // An unbound image counts as having its interface, because it waits for none.
    return !IsBound(image) || (ifnet && !(ifnet->IfExtFlag & ARP_IF_EXT_AUTHENTICATION));
}

/// What was learnt of an address: on the interface of the configuration, else on the first one that knows the host.
ARP_TBL_ENTRY *FindLearnt(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    // The configured interface ranks as 0, the others by index. With the host on 3, 7 and 9, an
    // image for 7 gets 7, and an unbound one gets 3.
    const auto rank = [&](const ARP_IFNET *ifnet) { return ifnet->IfIndex == image->IfIndex ? 0 : ifnet->IfIndex; };
    const ARP_IFNET *first = nullptr;
    for (const ARP_TBL_ENTRY *entry = ARP_INDEX_First(image->key, ctx); entry; entry = ARP_INDEX_Next(entry)) {
        // Configured entries have no owner and drop out here; an interface's own address is no
        // learnt host.
        if (entry->owner && entry->key.ArpType != ARP_TBL_TYPE_IF && (!first || rank(entry->owner) < rank(first))) {
            first = entry->owner;
        }
    }
    return first ? ARP_TABLE_LookupBDOTbl(first, &image->key, ctx) : nullptr;
}

/// A host that was learnt already becomes the configured entry, or gives way to it. False when there was none.
bool ConvertLearnt(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    if (ctx->RecoveryFlag != 0 || !HasInterface(*image, ctx)) {
        return false;
    }
    ARP_TBL_ENTRY *learnt = FindLearnt(image, ctx);
    if (learnt) {
        ARP_TABLE_SetStaticByDyn(learnt, image, ctx);
    }
    // Serves as a yes or no here. The entry may have given way to the configured one, so it must
    // not be read any more.
    return learnt;
}

/// The entry of an image; null without room, or without memory, which may be there in a few seconds.
ARP_TBL_ENTRY *FindOrMake(const ARP_TBL_ENTRY *image, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // Has to exist before the search: a refused allocation is then no failure of the setting,
    // which can still be parked.
    const ARP_MEM_HARMLESS harmless(ctx);
    ARP_TBL_ENTRY *entry = ARP_TABLE_SearchOrCreateStaticTable(&image->key, ifnet, ctx);
    // A refusal by a limit leaves the flag alone. ARP_TABLE_RetryParked reads and clears it.
    ctx->table->parkedForMemory |= !entry && harmless.HasRefused();
    return entry;
}

/// False when it found no room. One whose interface is missing is dropped. Without a place it has no alarm either.
bool Place(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    const bool hasInterface = HasInterface(*image, ctx);
    ARP_IFNET *ifnet = IsBound(*image) ? ARP_IFNET_GetIfByIfIndex(image->IfIndex, ctx) : nullptr;
    ARP_TBL_ENTRY *entry = hasInterface ? FindOrMake(image, ifnet, ctx) : nullptr;
    if (!entry) {
        ARP_ALARM_MacMismatchDel(image, ctx);
        // True for a missing interface, so that callers do not park the image.
        return !hasInterface;
    }
    if (entry->ifnet) {
        // Withdraws the entry with its old data, before TakeOver replaces that.
        ARP_TABLE_ReleaseFromIfnetAndPV(entry, ctx);
    }
    ARP_ENTRY_UntieFromTunnel(entry, ctx);
    TakeOver(entry, image, ctx);
    // The interface decides here, whatever bridge data the image brought.
    if (ifnet && ifnet->IfPhyType == ARP_IF_VBDIF) {
        entry->BridgeType = ARP_LINK_KIND_BD;
        entry->BridgeID = ifnet->IfVlanID;
        DropOverlayHost(entry, ifnet, ctx);
    }
    ARP_ENTRY_TieToTunnel(entry, ctx);
    if (ifnet) {
        Bind(entry, ifnet, ctx);
    } else {
        entry->IfIndex = 0;  // until its host is heard
    }
    // What is restored during recovery is not a new event and gets no history.
    if (ctx->RecoveryFlag == 0) {
        entry->reason = ARP_TBL_REASON_CFG;
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_ADD, ctx);
    }
    return true;
}

void Remove(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // Both are copied out first, because the entry is gone after the next call. The port can be
    // released only once nothing of this entry hangs from it.
    const ARP_PV_KEY membership = MembershipOf(*entry);
    const uint32_t vrId = entry->key.VrIndex;
    ARP_TABLE_DelStaticTable(entry, ctx);
    ARP_TABLE_ReleasePort(membership, vrId, ctx);
}

/// False when it found no room. Nothing is lost for want of memory: the new entry gets that of the one that was
/// configured before, and what that one hung from goes last.
bool Replace(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *previous = ARP_TBL_TREE::Find(ctx->table->staticEntries, image->key);
    if (!previous) {
        return Place(image, ctx);
    }
    const ARP_PV_KEY membership = MembershipOf(*previous);
    // Takes the entry out of the table but leaves its memory to this function, which either stores
    // it again or frees it.
    ARP_TABLE_EmptyStaticTable(previous, ctx);
    ARP_ALARM_MacMismatchForStaticModify(image, ctx);
    const bool isConverted = ConvertLearnt(image, ctx);  // the overlay may have given the host an entry meanwhile
    // Stored again, the emptied entry is what Place finds under the key, so neither new memory nor
    // a limit check is needed. If the host was converted or the interface is missing, nobody will
    // fill it, and it is freed.
    if (isConverted || !HasInterface(*image, ctx) || !ARP_ENTRY_Store(previous, nullptr, ctx)) {
        FreeParked(previous);
    }
    const bool isPlaced = isConverted || Place(image, ctx);
    // Comes after the placing, so that a port/VLAN the new entry uses too is not taken down in
    // between.
    ARP_TABLE_ReleasePort(membership, image->key.VrIndex, ctx);
    return isPlaced;
}

uint32_t Configure(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    // The new setting supersedes what was parked for this key, even when it is parked itself in
    // the end.
    DropParked(image->key, ctx);
    if (!ConvertLearnt(image, ctx) && !Replace(image, ctx)) {
        Park(image, ctx);
    }
    return 0;
}

/// An address that is configured as another kind of host by now stays.
uint32_t Delete(const uint8_t *record, size_t length, uint8_t kind, ARP_COMP_CB *ctx)
{
    HostReader fields(record, length);
    const ARP_TBL_KEY key = {fields.U32(0), fields.U32(4), fields.U32(8), ARP_TBL_TYPE_STATIC, 0};
    const auto find = [&](const DUX_RBT_TREE &tree) {
        ARP_TBL_ENTRY *entry = ARP_TBL_TREE::Find(tree, key);
        // Kind 0 means that neither bit is set. A plain delete for an address now configured with
        // ARP_TBL_FIX_DOMAIN thus finds nothing.
        return entry && (entry->FixFlag & (ARP_TBL_FIX_DOMAIN | ARP_TBL_FIX_IPV6)) == kind ? entry : nullptr;
    };
    if (find(ctx->table->invalidStatic)) {
        DropParked(key, ctx);
    }
    if (ARP_TBL_ENTRY *entry = find(ctx->table->staticEntries)) {
        if (kind == 0) {
            // Counted before Remove, since the interface index is read from the entry.
            ARP_ENTRY_CountDeleted(entry->IfIndex, ARP_STAT_DEL_STATICDEL, 1, ctx);
        }
        Remove(entry, ctx);
    }
    return 0;
}

void DeleteAll(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    ARP_TABLE_DelAllStaticTable(vrId, vrfIndex, ctx);
    DropParkedOf(
        vrId, [&](const ARP_TBL_ENTRY &parked) { return vrfIndex == EVERY_VRF || parked.key.VrfIndex == vrfIndex; },
        ctx);
}

/// Deletes what the marked fields of the message name: a VPN's entries, or all of the VR.
uint32_t BatchDelete(HostReader fields, const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint32_t vrId = fields.U32(4), vrfIndex = fields.U32(8);
    // A marked VRF takes precedence over the VR. With neither marked, nothing is deleted.
    if (CMF_IsFldModified(message, FIELD_VRF)) {
        ARP_Debug_EventText(0, 0, vrId, ctx, "ARP received msg of batch delete static arp table by vpnId, vpnId = %u.",
                            vrfIndex);
        DeleteAll(vrId, vrfIndex, ctx);
    } else if (CMF_IsFldModified(message, FIELD_VR)) {
        ARP_Debug_EventText(0, 0, vrId, ctx, "ARP received msg of batch delete static arp table by vrId, vrId = %u.",
                            vrId);
        DeleteAll(vrId, EVERY_VRF, ctx);
    }
    return 0;
}

// The step may delete the entry it is given, which is why the walk gets its key by value.
template <class Step>
void ForEachStatic(ARP_COMP_CB *ctx, Step step)
{
    ARP_TBL_TREE::Walk(
        ctx->table->staticEntries, [](const ARP_TBL_ENTRY &entry) { return entry.key; },
        [&](ARP_TBL_ENTRY &entry) { step(&entry); });
}

void DeleteConfigured(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_ENTRY_CountDeleted(entry->IfIndex, ARP_STAT_DEL_STATICDEL, 1, ctx);
    Remove(entry, ctx);
}

}  // namespace

// The port/VLAN goes first, because the port and the VLAN are released when their count of these
// has come down to 0. What does not exist is passed over.
void ARP_TABLE_ReleasePort(const ARP_PV_KEY &membership, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_PV *pv = ARP_PV_GetPV(&membership, ctx)) {
        ARP_PV_ReleaseSetting(pv, ctx);
    }
    ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(membership.ifIndex, ctx);
    if (port && port->pvs.count == 0) {
        ARP_IFNET_ReleasePort(port, ARP_PORT_FOR_VLANS, ctx);
    }
    const ARP_VLAN_KEY key = {membership.vlanId, vrId};
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (vlan && vlan->pvs.count == 0) {
        ARP_VLAN_CheckAndDelVlan(vlan, ctx);
    }
}

// Does not look for a learnt host or an older parked image, unlike Configure.
void ARP_TABLE_AddStaticTable(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx)
{
    if (!Place(image, ctx)) {
        Park(image, ctx);
    }
}

uint32_t ARP_TABLE_AddInvalidToValidStaticTable(ARP_COMP_CB *ctx)
{
    uint32_t placed = 0;
    while (ARP_TBL_ENTRY *parked = ARP_TBL_TREE::First(ctx->table->invalidStatic)) {
        // Taken out before the try: ParkItself would otherwise find it under its own key and free
        // it.
        ARP_TBL_TREE::Remove(ctx->table->invalidStatic, *parked);
        const bool converted = ConvertLearnt(parked, ctx);
        if (!converted && !Replace(parked, ctx)) {
            ParkItself(parked, ctx);
            // No room for this one, so the rest stay parked without being tried.
            break;
        }
        // One whose interface is missing counts too, since Replace reports it as done.
        placed++;
        FreeParked(parked);
        // A converted host has its place in the table already, so the loop goes on; a newly placed
        // one ends it. If two convert and the third is placed, the result is 3.
        if (!converted) {
            break;
        }
    }
    return placed;
}

void ARP_TABLE_RetryParked(ARP_COMP_CB *ctx)
{
    if (std::exchange(ctx->table->parkedForMemory, false)) {
        // Adds the number of parked images as though that many entries had gone: 2 freed and 3
        // parked make 5.
        ctx->table->freedEntries += ctx->table->invalidStatic.count;
    }
}

void ARP_TABLE_SetStaticTableFlag(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // Cleared first, so that the verdict from a former interface does not stick. Where IpUnnumber
    // is 1, the address is not checked and the bit stays off.
    entry->TblControlFlag &= static_cast<uint8_t>(~ARP_TBL_CONTROL_INVALID);
    const uint32_t ipAddr = entry->key.IpAddr;
    if (ifnet->IpUnnumber != 1 &&
        (ARP_POLICY_IsIfNormalIp(ifnet, ipAddr, ctx) || ARP_POLICY_CheckIPBelongNet(ifnet, ipAddr, ctx) == 0)) {
        entry->TblControlFlag |= ARP_TBL_CONTROL_INVALID;
    }
}

void ARP_TABLE_SetEthTagForStaticArp(const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry)
{
    // A configured VLAN wins over the tag of the interface.
    if (ifnet->ethTag && entry->key.ArpType == ARP_TBL_TYPE_STATIC && !(entry->FixFlag & ARP_TBL_FIX_VLAN)) {
        entry->PeVid = ifnet->ethTag->EthPVid;
    }
}

uint32_t ARP_SH_CFG_Create_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, STATIC);
    Image image(fields, 18);
    image.WorkIfIndex = fields.U32(22);
    image.PeVid = fields.U16(26);
    image.BridgeID = image.PeVid;
    image.CeVid = fields.U16(28);
    image.FlowId = fields.U32(32);
    image.NetRole = static_cast<uint8_t>(fields.U32(36));
    // VLAN 0 means that none was configured, so the bridge data stays open.
    if (image.PeVid != 0) {
        image.FixFlag |= ARP_TBL_FIX_VLAN;
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(image.IfIndex, ctx);
        if (ifnet && ifnet->IfPhyType == ARP_IF_VBDIF) {
            // With VLAN 20 on a VBDIF of domain 100, PeVid stays 20 and BridgeID becomes 100.
            // ARP_TBL_FIX_BD_VLAN is what lets MakePort set up the port there.
            image.BridgeID = ifnet->IfVlanID;
            image.BridgeType = ARP_LINK_KIND_BD;
            image.uiWorkMainIfIndex = image.WorkIfIndex;
            image.FixFlag |= ARP_TBL_FIX_BD_VLAN;
        }
    }
    if (image.FlowId != ARP_NO_FLOW) {
        image.FixFlag |= ARP_TBL_FIX_FLOW;
    }
    return Configure(&image, ctx);
}

uint32_t ARP_SH_CFG_Create_StaticArpEx(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, STATIC_EX);
    Image image(fields, 18);
    image.FixFlag |= ARP_TBL_FIX_DOMAIN;
    if (const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(image.IfIndex, ctx)) {
        image.BridgeID = ifnet->IfVlanID;
    }
    // With another kind than these two, just the common fields and the interface count.
    const uint32_t kind = fields.U32(22);
    if (kind == TO_TUNNEL) {
        image.LeadThrough({.TunnelType = ARP_TUNNEL_VXLAN,
                           .TunnelEncapId = fields.U32(26),
                           .TunnelSrcIp = fields.U32(42),
                           .TunnellDstIp = fields.U32(46)},
                          ARP_TBL_ENCAP_IPV4_VXLAN);
    } else if (kind == TO_PORT) {
        image.BridgeType = ARP_LINK_KIND_BD;
        image.WorkIfIndex = fields.U32(26);
        image.uiWorkMainIfIndex = fields.U32(30);
        // The record has 32 bits for each VLAN here, the entry 16.
        image.PeVid = static_cast<uint16_t>(fields.U32(34));
        image.CeVid = static_cast<uint16_t>(fields.U32(38));
        image.FixFlag |= image.PeVid != 0 ? ARP_TBL_FIX_VLAN : 0;
    }
    return Configure(&image, ctx);
}

// IPv6 concerns the tunnel's ends; the host's address in the key still has 32 bits. The ends fill
// bytes 22 to 37 and 38 to 53, which puts the interface at 54.
uint32_t ARP_SH_CFG_Create_StaticArpV6(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, STATIC_V6);
    Image image(fields, 54);
    image.FixFlag |= ARP_TBL_FIX_IPV6;
    if (const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(image.IfIndex, ctx)) {
        image.BridgeID = ifnet->IfVlanID;
    }
    ARP_TBL_TNL_INFO tunnel = {.TunnelType = ARP_TUNNEL_VXLAN6, .TunnelEncapId = fields.U32(18)};
    fields.Copy(22, tunnel.TunnelSrcIpv6, sizeof tunnel.TunnelSrcIpv6);
    fields.Copy(38, tunnel.TunnellDstIpv6, sizeof tunnel.TunnellDstIpv6);
    image.LeadThrough(tunnel, ARP_TBL_ENCAP_IPV6);
    return Configure(&image, ctx);
}

uint32_t ARP_SH_CFG_Delete_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(record, STATIC, 0, ctx);
}

uint32_t ARP_SH_CFG_Delete_StaticArpEx(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(record, STATIC_EX, ARP_TBL_FIX_DOMAIN, ctx);
}

uint32_t ARP_SH_CFG_Delete_StaticArpV6(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(record, STATIC_V6, ARP_TBL_FIX_IPV6, ctx);
}

uint32_t ARP_SH_CFG_ReturnPort_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, STATIC);
    // The image is built merely for its key and is gone after this line.
    ARP_TBL_ENTRY *entry = ARP_TBL_TREE::Find(ctx->table->staticEntries, Image(fields, 18).key);
    // Meant for an entry that has its interface but hangs from no port/VLAN. Like Bind, it makes
    // the port before the entry follows it, but nothing is announced here.
    if (entry && entry->ifnet && !entry->pv) {
        MakePort(entry, entry->ifnet, ctx);
        ARP_ENTRY_FollowPV(entry, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_BatchDelete_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
{
    HostReader fields(record, STATIC);
    const uint32_t vrId = fields.U32(4), port = fields.U32(22), flowId = fields.U32(32);
    const uint16_t vlanId = fields.U16(26);
    // Flow and port count only with the VR marked and the VRF not; otherwise BatchDelete decides.
    // If both are marked, the flow wins.
    if (!CMF_IsFldModified(message, FIELD_VRF) && CMF_IsFldModified(message, FIELD_VR)) {
        if (CMF_IsFldModified(message, FIELD_FLOW)) {
            ARP_Debug_EventText(0, 0, vrId, ctx,
                                "ARP received msg of batch delete static arp table by flowId, vrId = %u, flowId = %u.",
                                vrId, flowId);
            DropParkedOf(
                vrId, [&](const ARP_TBL_ENTRY &parked) { return parked.FlowId == flowId; }, ctx);
            return ARP_TABLE_DelStaticEntryByFlowId(vrId, flowId, ctx);
        }
        if (CMF_IsFldModified(message, FIELD_PORT)) {
            ARP_Debug_EventText(
                0, 0, vrId, ctx,
                "ARP received msg of batch delete static arp table by port, vrId = %u, ifIndex = %u, vlan = %u.", vrId,
                port, vlanId);
            DropParkedOf(
                vrId, [&](const ARP_TBL_ENTRY &parked) { return parked.WorkIfIndex == port && parked.PeVid == vlanId; },
                ctx);
            return ARP_TABLE_DelStaticEntryByPort(vrId, port, vlanId, ctx);
        }
    }
    return BatchDelete(fields, message, ctx);
}

uint32_t ARP_SH_CFG_BatchDelete_StaticArpEx(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
{
    return BatchDelete(HostReader(record, STATIC_EX), message, ctx);
}

uint32_t ARP_SH_CFG_BatchDelete_StaticArpV6(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
{
    return BatchDelete(HostReader(record, STATIC_V6), message, ctx);
}

uint32_t ARP_SH_CFG_BatchSet_StaticArp(ARP_COMP_CB *ctx, const uint8_t *, const ZEL_MSG *message)
{
    uint8_t before[STATIC], after[STATIC];
    // Record 0 holds the values before the change, record 1 those after it. If one cannot be read,
    // nothing is touched.
    if (!message || CMF_GetRecDataEx(message, 0, before, sizeof before) != 0 ||
        CMF_GetRecDataEx(message, 1, after, sizeof after) != 0) {
        return 0;
    }
    HostReader old(before, sizeof before), changed(after, sizeof after);
    const uint32_t vrId = old.U32(4), ifIndex = old.U32(18), newVrf = changed.U32(8);
    ARP_Debug_EventText(ifIndex, 0, vrId, ctx, "Batch set static ARP vr:0x%x if:%u vrf:%u", vrId, ifIndex, newVrf);
    // Precedes the look for the interface, so the parked images move even if it does not exist.
    MoveParked(vrId, ifIndex, newVrf, ctx);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return 0;
    }
    // Collects the images until the walk is over, so that the walk does not meet entries that were
    // just placed.
    ARP_LIST moved{};
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (!ARP_ENTRY_IsBoundStatic(entry) || entry->key.VrfIndex == newVrf) {
            return;  // a host that was merely found there is configured for its VPN
        }
        // Allocated before the old entry goes, so that a lack of memory costs no configuration.
        auto *image = ARP_New<ARP_TBL_ENTRY>(ARP_MEM_TABLE, ctx);
        if (!image) {
            return;  // it stays where it is
        }
        image->key = entry->key;
        image->key.VrfIndex = newVrf;
        TakeOver(image, entry, ctx);
        // The image is in no wait list of the table, so its link is free to serve this local list.
        ARP_LIST_Add(moved, image->waitLink);
        Remove(entry, ctx);
        ARP_ALARM_MacMismatchForStaticModify(image, ctx);
    });
    for (ARP_TBL_ENTRY &image : ARP_LIST_Each<&ARP_TBL_ENTRY::waitLink>(moved)) {
        // Unlinked first, as the image is freed or handed to the parked tree next.
        ARP_LIST_Remove(moved, image.waitLink);
        if (Place(&image, ctx)) {
            FreeParked(&image);
        } else {
            ParkItself(&image, ctx);
        }
    }
    return 0;
}

// Deals with the table alone; DeleteAll sees to the parked images.
void ARP_TABLE_DelAllStaticTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    ForEachStatic(ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.VrIndex == vrId && (vrfIndex == EVERY_VRF || entry->key.VrfIndex == vrfIndex)) {
            DeleteConfigured(entry, ctx);
        }
    });
}

// The parked images with this port and VLAN are left to the caller.
uint32_t ARP_TABLE_DelStaticEntryByPort(uint32_t vrId, uint32_t port, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    ForEachStatic(ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.VrIndex == vrId && entry->WorkIfIndex == port && entry->PeVid == vlanId) {
            DeleteConfigured(entry, ctx);
        }
    });
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_DelStaticEntryByFlowId(uint32_t vrId, uint32_t flowId, ARP_COMP_CB *ctx)
{
    ForEachStatic(ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.VrIndex == vrId && entry->FlowId == flowId) {
            DeleteConfigured(entry, ctx);
        }
    });
    return ARP_RESULT_OK;
}

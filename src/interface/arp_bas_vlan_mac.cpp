/*
 * Counts, for each VR, how often a MAC of a VLAN was configured as sitting behind several ports.
 * The records hang in the VR's `multiportMacs` tree, keyed by VLAN and MAC. The first addition
 * creates a record and the last deletion removes it; these two changes make matching ARP entries
 * look for their port again. Additions and deletions must therefore come in pairs.
 */
#include "interface/arp_bas_vlan_mac.h"

#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_vr.h"
#include "table/reset.h"
#include "table/walk.h"

namespace {

struct Place {
    uint16_t vlanId;
    ARP_MAC mac;
};

// Both parts make the key, so the same MAC in VLAN 10 and in VLAN 20 has two records.
uint32_t ComparePlace(const ARP_MULTIPORT_MAC &record, const Place &place)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(record.vlanId, place.vlanId),
                         ARP_RBT_CompareValue(record.mac, place.mac));
}

using MacTree = ARP_RBT<&ARP_MULTIPORT_MAC::node, ComparePlace>;

/// Entries with the MAC in the VLAN find their port anew.
template <class Condition>
void ResetEntries(uint32_t vrId, const ARP_MULTIPORT_MAC &record, Condition condition, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {record.vlanId, vrId};
    const ARP_IFNET *ifnet = ARP_VLAN_GetVlanIfByVlan(&key, ctx);
    if (!ifnet) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Being on the VLAN's interface isn't enough: VLAN and MAC of the entry must match before
        // `condition` is asked.
        if (ARP_ENTRY_Vlan(entry) == record.vlanId && entry->MacAddr == record.mac && condition(*entry)) {
            entry->reason = ARP_TBL_REASON_MULTIPORT;
            ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
            ARP_TABLE_ProcResetShortStaticTable(entry, ctx);
        }
    });
}

bool IsUnbound(const ARP_TBL_ENTRY &entry)
{
    // Either of the two flags is enough to leave a static entry out.
    return entry.key.ArpType == ARP_TBL_TYPE_STATIC && !(entry.FixFlag & (ARP_TBL_FIX_INTERFACE | ARP_TBL_FIX_VLAN));
}

bool IsOnSeveralPorts(const ARP_TBL_ENTRY &entry)
{
    return entry.TblControlFlag & ARP_TBL_CONTROL_MULTIPORT;
}

}  // namespace

ARP_MULTIPORT_MAC *ARP_MAC_GetMultiP(uint32_t vrId, uint16_t vlanId, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    return vr ? MacTree::Find(vr->multiportMacs, {vlanId, mac}) : nullptr;
}

void ARP_MAC_AddMultiP(uint32_t vrId, uint16_t vlanId, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    if (ARP_MULTIPORT_MAC *record = ARP_MAC_GetMultiP(vrId, vlanId, mac, ctx)) {
        record->references++;
        return;
    }
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    ARP_MULTIPORT_MAC *record = vr ? ARP_New<ARP_MULTIPORT_MAC>(ARP_MEM_MAIN, ctx) : nullptr;
    if (record) {
        record->vlanId = vlanId;
        record->mac = mac;
        record->references = 1;
        MacTree::Add(vr->multiportMacs, *record, {vlanId, mac});
        // Comes after the insertion, so an entry that looks the MAC up during the reset finds the
        // record.
        ResetEntries(vrId, *record, IsUnbound, ctx);
    }
}

void ARP_MAC_DelMultiP(uint32_t vrId, uint16_t vlanId, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    ARP_MULTIPORT_MAC *record = ARP_MAC_GetMultiP(vrId, vlanId, mac, ctx);
    // With two references the first deletion leaves 1 and returns; the second reaches 0 and
    // removes the record.
    if (!record || --record->references > 0) {
        return;
    }
    // The record goes first: an entry that looks for it now must not bind itself to it again.
    MacTree::Remove(ARP_VR_GetVrNode(vrId, ctx)->multiportMacs, *record);
    ResetEntries(vrId, *record, IsOnSeveralPorts, ctx);
    // Freed last, since ResetEntries still reads VLAN and MAC from the record after it has left
    // the tree.
    ARP_Free(record);
}

uint32_t ARP_MAC_GetMultiPNum(uint32_t vrId, uint16_t vlanId, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    const ARP_MULTIPORT_MAC *record = ARP_MAC_GetMultiP(vrId, vlanId, mac, ctx);
    return record ? record->references : 0;
}

void ARP_MAC_DestoryMultiPByVr(ARP_VR_NODE *vr, ARP_COMP_CB *)
{
    // Drops records whatever their reference count, and resets no entries.
    while (ARP_MULTIPORT_MAC *record = MacTree::First(vr->multiportMacs)) {
        MacTree::Remove(vr->multiportMacs, *record);
        ARP_Free(record);
    }
}

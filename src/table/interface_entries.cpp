/*
 * Walks an interface's own entries and the static ones on it as one sequence in key order. Each
 * step takes the next candidate from both trees and returns the earlier, so no merged list is
 * kept.
 */
#include "table/interface_entries.h"

#include "table/arp_bas_table.h"

namespace {

/// The first from here on that is on the interface: one that is being deleted may have left it already.
ARP_TBL_ENTRY *OnIt(const ARP_IF_ENTRIES &entries, ARP_TBL_ENTRY *entry)
{
    while (entry && !entry->ifnet) {
        entry = ARP_TBL_TREE::Next(entries.own, *entry);
    }
    return entry;
}

ARP_TBL_ENTRY *Earlier(ARP_TBL_ENTRY *own, ARP_TBL_ENTRY *configured)
{
    if (!own || !configured) {
        return own ? own : configured;
    }
    // ARP_RBT_LARGER is read here as the configured key being the larger one, so own comes first.
    return ARP_TABLE_RB_KeyCmp(own->key, configured->key) == ARP_RBT_LARGER ? own : configured;
}

}  // namespace

ARP_TBL_ENTRY *ARP_TBL_IF_TREE::First(const ARP_IF_ENTRIES &entries)
{
    return Earlier(OnIt(entries, ARP_TBL_TREE::First(entries.own)), ARP_TBL_STATIC_TREE::First(entries.statics));
}

ARP_TBL_ENTRY *ARP_TBL_IF_TREE::AtOrAfter(const ARP_IF_ENTRIES &entries, const ARP_TBL_KEY &key)
{
    return Earlier(OnIt(entries, ARP_TBL_TREE::AtOrAfter(entries.own, key)),
                   ARP_TBL_STATIC_TREE::AtOrAfter(entries.statics, key));
}

ARP_TBL_ENTRY *ARP_TBL_IF_TREE::After(const ARP_IF_ENTRIES &entries, const ARP_TBL_KEY &key)
{
    return Earlier(OnIt(entries, ARP_TBL_TREE::After(entries.own, key)),
                   ARP_TBL_STATIC_TREE::After(entries.statics, key));
}

ARP_TBL_ENTRY *ARP_TBL_IF_TREE::Next(const ARP_IF_ENTRIES &entries, const ARP_TBL_ENTRY &entry)
{
    // The entry is a node of one tree only; its place in the other is searched by key. With own
    // keys 1 and 5 and static key 3, the walk gives 1, 3, 5.
    if (entry.key.ArpType == ARP_TBL_TYPE_STATIC) {
        ARP_TBL_ENTRY *own = entries.own.count != 0 ? ARP_TBL_TREE::After(entries.own, entry.key) : nullptr;
        return Earlier(OnIt(entries, own), ARP_TBL_STATIC_TREE::Next(entries.statics, entry));
    }
    ARP_TBL_ENTRY *configured =
        entries.statics.count != 0 ? ARP_TBL_STATIC_TREE::After(entries.statics, entry.key) : nullptr;
    return Earlier(OnIt(entries, ARP_TBL_TREE::Next(entries.own, entry)), configured);
}

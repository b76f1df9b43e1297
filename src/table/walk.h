#pragma once

// Walks whose step may delete and move any entry, not only the one it is called for. They visit what was there at the
// start and is still there.

#include "context.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "table/arp_bas_table.h"
#include "table/index.h"

/// Every entry on an interface from one address to another, in order.
template <class Step>
void ARP_TABLE_WalkIfRange(const ARP_IFNET *ifnet, uint32_t firstIp, uint32_t lastIp, ARP_COMP_CB *ctx, Step step)
{
    const uint32_t &freed = ctx->table->freedTotal;
    const auto within = [=](ARP_TBL_ENTRY *entry) { return entry && entry->key.IpAddr <= lastIp ? entry : nullptr; };
    ARP_TBL_ENTRY *entry = within(ARP_TBL_IF_TREE::AtOrAfter(ifnet->entries, {.IpAddr = firstIp}));
    while (entry) {
        ARP_TBL_ENTRY *next = within(ARP_TBL_IF_TREE::Next(ifnet->entries, *entry));
        if (!next) {
            step(entry);
            return;
        }
        const ARP_TBL_KEY key = next->key;
        const uint32_t before = freed;
        step(entry);
        const bool stands = freed == before && next->ifnet == ifnet && next->key.ArpType == key.ArpType;
        entry = stands ? next : within(ARP_TBL_IF_TREE::AtOrAfter(ifnet->entries, key));
    }
}

/// Every entry on an interface: ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { ... });
template <class Step>
void ARP_TABLE_WalkIf(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx, Step step)
{
    ARP_TABLE_WalkIfRange(ifnet, 0, 0xFFFFFFFF, ctx, step);
}

/// Every entry on every interface.
template <class Step>
void ARP_TABLE_WalkAllIfs(ARP_COMP_CB *ctx, Step step)
{
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ARP_TABLE_WalkIf(&ifnet, ctx, step);
    }
}

/// The interfaces that have entries of an address in its VR and VRF, by index, each with the one that isn't configured.
/// The step may delete that; false ends the walk.
template <class Step>
void ARP_TABLE_WalkAddress(const ARP_TBL_KEY &key, ARP_COMP_CB *ctx, Step step)
{
    for (uint32_t last = 0;;) {
        ARP_IFNET *next = nullptr;
        for (const ARP_TBL_ENTRY *entry = ARP_INDEX_First(key, ctx); entry; entry = ARP_INDEX_Next(entry)) {
            ARP_IFNET *owner = entry->owner;
            next = owner && owner->IfIndex > last && (!next || owner->IfIndex < next->IfIndex) ? owner : next;
        }
        if (!next) {
            return;
        }
        last = next->IfIndex;
        ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(next, &key, ctx);
        if (entry && !step(next, entry)) {
            return;
        }
    }
}

/// What lists hold an entry by.
inline ARP_TBL_ENTRY *ARP_TABLE_EntryOf(ARP_TBL_ENTRY &entry)
{
    return &entry;
}

inline ARP_TBL_ENTRY *ARP_TABLE_EntryOf(ARP_TBL_TNL_INFO &tunnel)
{
    return tunnel.entry;
}

/// Every entry that a list holds through `Link`. Those whose turn hasn't come wait in a ring of their own; the list
/// goes on counting them.
template <auto Link, class Step>
void ARP_TABLE_WalkList(ARP_LIST &list, Step step)
{
    if (!ARP_LIST_First<Link>(list)) {
        return;
    }
    ARP_LIST waiting{list.head};
    waiting.head.next->previous = waiting.head.previous->next = &waiting.head;
    list.head = {&list.head, &list.head};
    while (auto *record = ARP_LIST_First<Link>(waiting)) {
        ARP_LIST_Remove(list, record->*Link);
        ARP_LIST_Add(list, record->*Link);
        step(ARP_TABLE_EntryOf(*record));
    }
}

/// Every entry of a port/VLAN.
template <class Step>
void ARP_TABLE_WalkPV(ARP_PV *pv, Step step)
{
    ARP_TABLE_WalkList<&ARP_TBL_ENTRY::pvLink>(pv->entries, step);
}

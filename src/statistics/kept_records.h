#pragma once

// Lists that keep the last so many records.

#include "frame/memory.h"

/// Appends a copy of a record to a list that keeps the last `most`: the oldest one makes room. Lost without memory.
template <auto Link>
void ARP_STAT_Keep(ARP_LIST &list, uint32_t most, const typename MemberOf<Link>::RecordType &record, ARP_COMP_CB *ctx)
{
    using Record = typename MemberOf<Link>::RecordType;
    const ARP_MEM_HARMLESS harmless(ctx);
    Record *kept = nullptr;
    if (list.count < most) {
        kept = ARP_New<Record>(ARP_MEM_MAIN, ctx);
    } else {
        kept = ARP_LIST_First<Link>(list);
        ARP_LIST_Remove(list, kept->*Link);
    }
    if (kept) {
        *kept = record;
        kept->*Link = {};
        ARP_LIST_Add(list, kept->*Link);
    }
}

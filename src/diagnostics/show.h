#pragma once

// The displays of "display arp inner-data" that show no module's private records.

#include "diagnostics/arp_bas_innerdata.h"
#include "frame/list.h"
#include "frame/tree.h"

/// The record of a list or tree that a page shows, or null.
template <auto Link>
const typename MemberOf<Link>::RecordType *RecordAt(const ARP_LIST &list, uint32_t index)
{
    for (const auto &record : ARP_LIST_Each<Link>(list)) {
        if (index-- == 0) {
            return &record;
        }
    }
    return nullptr;
}

template <auto Node>
const typename MemberOf<Node>::RecordType *RecordAt(const DUX_RBT_TREE &tree, uint32_t index)
{
    for (const auto &record : ARP_RBT_Each<Node>(tree)) {
        if (index-- == 0) {
            return &record;
        }
    }
    return nullptr;
}

/// The same for displays that end with their last record: tells the query whether more follow. May leave some out.
template <class Records, class Wanted = bool (*)(const void *)>
auto *TakeNext(
    const Records &records, ARP_INNER_DATA_QRY *query, Wanted isWanted = [](const void *) { return true; })
{
    uint32_t index = 0;
    decltype(&*records.begin()) mine = nullptr;
    for (auto &record : records) {
        if (!isWanted(&record)) {
            continue;
        }
        if (index == query->uiIndex) {
            mine = &record;
        } else if (index > query->uiIndex) {
            query->uiEnd = 0;
            break;
        }
        index++;
    }
    return mine;
}

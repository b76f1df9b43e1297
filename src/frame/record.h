#pragma once

// The record that a link or tree node belongs to.

#include <cstddef>
#include <cstdint>

/// The record that holds this link as its member `Member`: RecordOf<&ARP_PV::ifLink>(link).
template <auto Member>
struct MemberOf;

template <class Record, class Link, Link Record::*Member>
struct MemberOf<Member> {
    using RecordType = Record;
    using LinkType = Link;

    static size_t Offset()
    {
        alignas(Record) static const char space[sizeof(Record)] = {};
        const Record *record = reinterpret_cast<const Record *>(space);
        return static_cast<size_t>(reinterpret_cast<const char *>(&(record->*Member)) - space);
    }
};

template <auto Member>
auto *RecordOf(const typename MemberOf<Member>::LinkType *link)
{
    using Record = typename MemberOf<Member>::RecordType;
    const auto place = reinterpret_cast<uintptr_t>(link);
    return link ? reinterpret_cast<Record *>(place - MemberOf<Member>::Offset()) : nullptr;
}

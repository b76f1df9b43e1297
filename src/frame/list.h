#pragma once

// Lists that run through links in the records themselves.

#include "frame/record.h"

/// A record's place in a list. All zero: in no list.
struct ARP_LINK {
    ARP_LINK *next, *previous;

    bool Linked() const
    {
        return next != nullptr;
    }
};

/// A list of records through links of their own. All zero is an empty list; a list in use is never copied or moved.
struct ARP_LIST {
    ARP_LINK head;
    uint32_t count;
};

inline void ARP_LIST_InsertBefore(ARP_LIST &list, ARP_LINK &place, ARP_LINK &link)
{
    link.next = &place;
    link.previous = place.previous;
    place.previous->next = &link;
    place.previous = &link;
    list.count++;
}

inline void ARP_LIST_Add(ARP_LIST &list, ARP_LINK &link)
{
    if (!list.head.Linked()) {
        list.head = {&list.head, &list.head};
    }
    ARP_LIST_InsertBefore(list, list.head, link);
}

inline void ARP_LIST_AddFirst(ARP_LIST &list, ARP_LINK &link)
{
    if (!list.head.Linked()) {
        list.head = {&list.head, &list.head};
    }
    ARP_LIST_InsertBefore(list, *list.head.next, link);
}

/// Takes a record out of the list that holds it; one that is in no list stays as it is.
inline void ARP_LIST_Remove(ARP_LIST &list, ARP_LINK &link)
{
    if (!link.Linked()) {
        return;
    }
    link.previous->next = link.next;
    link.next->previous = link.previous;
    link = {};
    list.count--;
}

/// The first record of the list, or null: ARP_LIST_First<&ARP_PV::ifLink>(list).
template <auto Member>
auto *ARP_LIST_First(const ARP_LIST &list)
{
    const ARP_LINK *first = list.head.next;
    return RecordOf<Member>(first == &list.head ? nullptr : first);
}

template <auto Member>
auto *ARP_LIST_Next(const ARP_LIST &list, const typename MemberOf<Member>::RecordType *record)
{
    const ARP_LINK *next = (record->*Member).next;
    return RecordOf<Member>(next == &list.head ? nullptr : next);
}

template <auto Member>
auto *ARP_LIST_Last(const ARP_LIST &list)
{
    const ARP_LINK *last = list.head.previous;
    return RecordOf<Member>(last == &list.head ? nullptr : last);
}

template <auto Member>
auto *ARP_LIST_Previous(const ARP_LIST &list, const typename MemberOf<Member>::RecordType *record)
{
    const ARP_LINK *previous = (record->*Member).previous;
    return RecordOf<Member>(previous == &list.head ? nullptr : previous);
}

/// for (ARP_PV &pv : ARP_LIST_Each<&ARP_PV::ifLink>(list)): the step may remove the record it stands on, no other.
template <auto Member>
class ARP_LIST_Each {
public:
    using Record = typename MemberOf<Member>::RecordType;

    explicit ARP_LIST_Each(const ARP_LIST &list) : list_(list) {}

    class Iterator {
    public:
        Iterator(const ARP_LIST &list, Record *record) : list_(list), record_(record), next_(After(record)) {}

        Record &operator*() const
        {
            return *record_;
        }

        Iterator &operator++()
        {
            record_ = next_;
            next_ = After(record_);
            return *this;
        }

        bool operator!=(const Iterator &other) const
        {
            return record_ != other.record_;
        }

    private:
        Record *After(Record *record) const
        {
            return record ? ARP_LIST_Next<Member>(list_, record) : nullptr;
        }

        const ARP_LIST &list_;
        Record *record_, *next_;
    };

    Iterator begin() const
    {
        return {list_, ARP_LIST_First<Member>(list_)};
    }

    Iterator end() const
    {
        return {list_, nullptr};
    }

private:
    const ARP_LIST &list_;
};

/// Puts a record before the first of those at the end of the list that `comesAfter(other)` names: in a sorted list
/// that is its place, and most records find it at once.
template <auto Member, class ComesAfter>
void ARP_LIST_AddSorted(ARP_LIST &list, typename MemberOf<Member>::RecordType &record, ComesAfter comesAfter)
{
    typename MemberOf<Member>::RecordType *place = nullptr;
    for (auto *other = ARP_LIST_Last<Member>(list); other && comesAfter(*other);
         other = ARP_LIST_Previous<Member>(list, other)) {
        place = other;
    }
    if (place) {
        ARP_LIST_InsertBefore(list, place->*Member, record.*Member);
    } else {
        ARP_LIST_Add(list, record.*Member);
    }
}

#pragma once

// The entries of an interface, in the order of their keys. Most are its own; static ones stand in the table's tree and
// are only on it.

#include "dux.h"

struct ARP_TBL_ENTRY;
struct ARP_TBL_KEY;

struct ARP_IF_ENTRIES {
    DUX_RBT_TREE own;      // all but static ones
    DUX_RBT_TREE statics;  // static ones on it
    bool lackPort;         // some of these may name a port/VLAN that isn't there
};

/// As ARP_RBT has it, over both.
struct ARP_TBL_IF_TREE {
    static ARP_TBL_ENTRY *First(const ARP_IF_ENTRIES &entries);
    static ARP_TBL_ENTRY *AtOrAfter(const ARP_IF_ENTRIES &entries, const ARP_TBL_KEY &key);
    static ARP_TBL_ENTRY *After(const ARP_IF_ENTRIES &entries, const ARP_TBL_KEY &key);
    static ARP_TBL_ENTRY *Next(const ARP_IF_ENTRIES &entries, const ARP_TBL_ENTRY &entry);
};

/// for (ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)): the step deletes and moves no entry; ARP_TABLE_WalkIf
/// allows it.
class ARP_TBL_IF_EACH {
public:
    explicit ARP_TBL_IF_EACH(const ARP_IF_ENTRIES &entries) : entries_(entries) {}

    struct Iterator {
        const ARP_IF_ENTRIES &entries;
        ARP_TBL_ENTRY *entry;

        ARP_TBL_ENTRY &operator*() const
        {
            return *entry;
        }

        Iterator &operator++()
        {
            entry = ARP_TBL_IF_TREE::Next(entries, *entry);
            return *this;
        }

        bool operator!=(const Iterator &other) const
        {
            return entry != other.entry;
        }
    };

    Iterator begin() const
    {
        return {entries_, ARP_TBL_IF_TREE::First(entries_)};
    }

    Iterator end() const
    {
        return {entries_, nullptr};
    }

private:
    const ARP_IF_ENTRIES &entries_;
};

#pragma once

// Trees of records, typed by their node and key, over the platform's own.

#include "dux.h"
#include "frame/record.h"
#include "frame/types.h"

/// Where a searched key stands beside a node's: 0 equal, 1 larger, 2 smaller.
using ARP_RBT_COMPARE = uint32_t (*)(const DUX_RBT_NODE *node, const void *key);

constexpr uint32_t ARP_RBT_EQUAL = 0, ARP_RBT_LARGER = 1, ARP_RBT_SMALLER = 2;

/// The answer of a comparator for one number or MAC; chain several with ARP_RBT_Order(...).
template <class T>
constexpr uint32_t ARP_RBT_CompareValue(const T &node, const T &key)
{
    return key == node ? ARP_RBT_EQUAL : key > node ? ARP_RBT_LARGER : ARP_RBT_SMALLER;
}

/// ARP_RBT_Order(a, b, ...): the first answer that is not "equal".
template <class... Rest>
constexpr uint32_t ARP_RBT_Order(uint32_t first, Rest... rest)
{
    if constexpr (sizeof...(rest) == 0) {
        return first;
    } else {
        return first != ARP_RBT_EQUAL ? first : ARP_RBT_Order(rest...);
    }
}

/// Where a key belongs: the node that has it, or else the place for a new one. Good until the tree changes.
struct ARP_RBT_PLACE {
    DUX_RBT_NODE *found;
    DUX_RBT_NODE *parent, **link;
};

/// `link` is null for a broken tree.
inline ARP_RBT_PLACE ARP_RBT_FindPlace(DUX_RBT_TREE *tree, const void *key, ARP_RBT_COMPARE compare)
{
    if (!tree->root) {
        DUX_RBT_InitTree(tree);
    }
    ARP_RBT_PLACE place = {nullptr, &tree->sentinel, &tree->root};
    while (*place.link != &tree->sentinel) {
        if (!*place.link) {
            return {};
        }
        place.parent = *place.link;
        __builtin_prefetch(place.parent->larger);  // in a large tree the time goes into waiting for the next node
        __builtin_prefetch(place.parent->smaller);
        const uint32_t order = compare(place.parent, key);
        if (order != ARP_RBT_LARGER && order != ARP_RBT_SMALLER) {
            place.found = place.parent;
            return place;
        }
        place.link = order == ARP_RBT_LARGER ? &place.parent->larger : &place.parent->smaller;
    }
    return place;
}

inline void ARP_RBT_AddAt(DUX_RBT_TREE *tree, const ARP_RBT_PLACE &place, DUX_RBT_NODE *node)
{
    *node = {place.parent, &tree->sentinel, &tree->sentinel, 0};
    *place.link = node;
    DUX_RBT_InsertNodeFixup(tree, node);
}

/// Puts a node into the tree; 0xFFFFFFFF for a null argument, a key that is there already, or a broken tree.
inline uint32_t ARP_RBT_AddNode(DUX_RBT_TREE *tree, DUX_RBT_NODE *node, const void *key, ARP_RBT_COMPARE compare)
{
    if (!tree || !node || !key || !compare) {
        return ARP_RESULT_FAIL;
    }
    const ARP_RBT_PLACE place = ARP_RBT_FindPlace(tree, key, compare);
    if (place.found || !place.link) {
        return ARP_RESULT_FAIL;
    }
    ARP_RBT_AddAt(tree, place, node);
    return ARP_RESULT_OK;
}

/// The record with this key. When it is missing, the one that `create()` gives goes there; null when that is null.
template <auto Member, class Create>
auto *ARP_RBT_FindOrAdd(DUX_RBT_TREE *tree, const void *key, ARP_RBT_COMPARE compare, Create create)
{
    const ARP_RBT_PLACE place = ARP_RBT_FindPlace(tree, key, compare);
    if (place.found || !place.link) {
        return RecordOf<Member>(place.found);
    }
    auto *record = create();
    if (record) {
        ARP_RBT_AddAt(tree, place, &(record->*Member));
    }
    return record;
}

/// The node with this key, or null.
inline DUX_RBT_NODE *ARP_RBT_LookupNode(const DUX_RBT_TREE *tree, const void *key, ARP_RBT_COMPARE compare,
                                        uint32_t = 0)
{
    if (!tree || !key || !compare) {
        return nullptr;
    }
    DUX_RBT_NODE *node = tree->root;
    while (node && node != &tree->sentinel) {
        const uint32_t order = compare(node, key);
        if (order != ARP_RBT_LARGER && order != ARP_RBT_SMALLER) {
            return node;
        }
        node = order == ARP_RBT_LARGER ? node->larger : node->smaller;
    }
    return nullptr;
}

/// With `exact` the first node at or after the key, without it the first one after the key; null when there is none.
inline DUX_RBT_NODE *ARP_RBT_LookupFuzzyNode(const DUX_RBT_TREE *tree, const void *key, ARP_RBT_COMPARE compare,
                                             uint32_t exact)
{
    if (!tree || !key || !compare) {
        return nullptr;
    }
    DUX_RBT_NODE *after = nullptr;
    DUX_RBT_NODE *node = tree->root;
    while (node && node != &tree->sentinel) {
        const uint32_t order = compare(node, key);
        if (order == ARP_RBT_EQUAL && exact) {
            return node;
        }
        if (order == ARP_RBT_SMALLER) {
            after = node;
            node = node->smaller;
        } else {
            node = node->larger;
        }
    }
    return after;
}

/// for (ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr->vlans)): in order. The step deletes and moves no
/// record; ARP_RBT::Walk allows it.
template <auto Member>
class ARP_RBT_Each {
public:
    explicit ARP_RBT_Each(const DUX_RBT_TREE &tree) : tree_(tree) {}

    struct Iterator {
        const DUX_RBT_TREE *tree;
        const DUX_RBT_NODE *node;

        auto &operator*() const
        {
            return *RecordOf<Member>(node);
        }

        Iterator &operator++()
        {
            node = DUX_RBT_NextNode(tree, node);
            return *this;
        }

        bool operator!=(const Iterator &other) const
        {
            return node != other.node;
        }
    };

    Iterator begin() const
    {
        return {&tree_, DUX_RBT_FirstNode(&tree_)};
    }

    Iterator end() const
    {
        return {&tree_, nullptr};
    }

private:
    const DUX_RBT_TREE &tree_;
};

/// A tree of records as its module sees it. `Compare(record, key)` answers like a comparator above:
/// `using IfTree = ARP_RBT<&ARP_IFNET::node, CompareIfIndex>;  IfTree::Find(tree, ifIndex)`
template <auto Member, auto Compare>
struct ARP_RBT;

template <auto Member, class Record, class Key, uint32_t (*Compare)(const Record &, const Key &)>
struct ARP_RBT<Member, Compare> {
    static Record *Find(const DUX_RBT_TREE &tree, const Key &key)
    {
        return RecordOf<Member>(ARP_RBT_LookupNode(&tree, &key, CompareNode));
    }

    /// False when the key is there already.
    static bool Add(DUX_RBT_TREE &tree, Record &record, const Key &key)
    {
        return ARP_RBT_AddNode(&tree, &(record.*Member), &key, CompareNode) == ARP_RESULT_OK;
    }

    template <class Create>
    static Record *FindOrAdd(DUX_RBT_TREE &tree, const Key &key, Create create)
    {
        return ARP_RBT_FindOrAdd<Member>(&tree, &key, CompareNode, create);
    }

    /// Does nothing for a record that is in no tree.
    static void Remove(DUX_RBT_TREE &tree, Record &record)
    {
        if (Linked(record)) {
            DUX_RBT_RemoveNode(&tree, &(record.*Member));
        }
    }

    static bool Linked(const Record &record)
    {
        return (record.*Member).parent != nullptr;
    }

    static Record *First(const DUX_RBT_TREE &tree)
    {
        return RecordOf<Member>(DUX_RBT_FirstNode(&tree));
    }

    static Record *Next(const DUX_RBT_TREE &tree, const Record &record)
    {
        return RecordOf<Member>(DUX_RBT_NextNode(&tree, &(record.*Member)));
    }

    static Record *AtOrAfter(const DUX_RBT_TREE &tree, const Key &key)
    {
        return RecordOf<Member>(ARP_RBT_LookupFuzzyNode(&tree, &key, CompareNode, 1));
    }

    static Record *After(const DUX_RBT_TREE &tree, const Key &key)
    {
        return RecordOf<Member>(ARP_RBT_LookupFuzzyNode(&tree, &key, CompareNode, 0));
    }

    /// Visits every record that is there at the start, in order. The step may delete and move any record, also others
    /// than its own: the walk goes on by key. `keyOf(record)` tells a record's key.
    template <class KeyOf, class Step>
    static void Walk(const DUX_RBT_TREE &tree, KeyOf keyOf, Step step)
    {
        for (Record *record = First(tree); record;) {
            Record *next = Next(tree, *record);
            const Key key = next ? Key(keyOf(*next)) : Key();
            step(*record);
            record = next ? AtOrAfter(tree, key) : nullptr;
        }
    }

    static uint32_t CompareNode(const DUX_RBT_NODE *node, const void *key)
    {
        return Compare(*RecordOf<Member>(node), *static_cast<const Key *>(key));
    }
};

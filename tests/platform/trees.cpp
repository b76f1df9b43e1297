#include <map>
#include <random>

#include "component.h"
#include "dux.h"
#include "hash.h"

namespace {

/// A red-black tree of numbers, descended the way components do it.
struct Numbers {
    struct Record {
        DUX_RBT_NODE node;
        uint32_t number;
    };

    DUX_RBT_TREE tree{};
    std::map<uint32_t, Record> records;

    void Insert(uint32_t number)
    {
        Record &record = records[number];
        record.number = number;
        if (tree.root == nullptr) {
            DUX_RBT_InitTree(&tree);
        }
        DUX_RBT_NODE *parent = &tree.sentinel, **place = &tree.root;
        while (*place != &tree.sentinel) {
            parent = *place;
            place = number > Of(parent).number ? &parent->larger : &parent->smaller;
        }
        record.node = {parent, &tree.sentinel, &tree.sentinel, 0};
        *place = &record.node;
        DUX_RBT_InsertNodeFixup(&tree, &record.node);
    }

    void Remove(uint32_t number)
    {
        DUX_RBT_RemoveNode(&tree, &records.at(number).node);
        EXPECT_EQ(records.at(number).node.parent, nullptr);
        records.erase(number);
    }

    static Record &Of(DUX_RBT_NODE *node)
    {
        return *reinterpret_cast<Record *>(node);
    }

    /// The number of black nodes on every way down; fails when the ways differ or a red node has a red child.
    uint32_t BlackNodes(const DUX_RBT_NODE *node) const
    {
        if (node == &tree.sentinel) {
            return 0;
        }
        const uint32_t larger = BlackNodes(node->larger), smaller = BlackNodes(node->smaller);
        EXPECT_EQ(larger, smaller);
        EXPECT_TRUE(node->colour == 1 || (node->larger->colour == 1 && node->smaller->colour == 1));
        return larger + node->colour;
    }

    void Check()
    {
        std::vector<uint32_t> walked, expected;
        for (DUX_RBT_NODE *node = DUX_RBT_FirstNode(&tree); node != nullptr; node = DUX_RBT_NextNode(&tree, node)) {
            walked.push_back(Of(node).number);
        }
        for (const auto &[number, record] : records) {
            expected.push_back(number);
        }
        EXPECT_EQ(walked, expected);
        EXPECT_EQ(tree.count, expected.size());
        BlackNodes(tree.root);
    }
};

TEST(RedBlackTree, StaysBalancedAndInOrder)
{
    std::mt19937 random;
    Numbers numbers;
    for (uint32_t step = 0; step < 4000; ++step) {
        const uint32_t number = random() % 300;
        numbers.records.contains(number) ? numbers.Remove(number) : numbers.Insert(number);
        if (step % 50 == 0) {
            numbers.Check();
        }
    }
    DUX_RBT_NODE *node = DUX_RBT_FirstNode(&numbers.tree);
    while (node != nullptr) {  // a fetched successor outlives the removal of the current node
        DUX_RBT_NODE *next = DUX_RBT_NextNode(&numbers.tree, node);
        if (random() % 3 != 0) {
            numbers.Remove(Numbers::Of(node).number);
        }
        node = next;
    }
    numbers.Check();
}

TEST(RedBlackTree, IsEmptyWhenAllZero)
{
    DUX_RBT_TREE tree{};
    DUX_RBT_NODE node{};
    EXPECT_EQ(DUX_RBT_FirstNode(&tree), nullptr);
    EXPECT_EQ(DUX_RBT_NextNode(&tree, &node), nullptr);
    DUX_RBT_RemoveNode(&tree, &node);
    DUX_RBT_ClearTree(&tree);
    EXPECT_EQ(DUX_RBT_FirstNode(&tree), nullptr);
    EXPECT_EQ(tree.count, 0u);
}

int32_t CompareNumbers(const void *key1, const void *key2)
{
    const uint32_t first = *static_cast<const uint32_t *>(key1), second = *static_cast<const uint32_t *>(key2);
    return first == second ? 0 : first > second ? 1 : -1;
}

TEST(AvlTree, AgreesWithAMap)
{
    std::mt19937 random;
    std::map<uint32_t, DUX_AVL_NODE> expected;
    DUX_AVL_TREE tree;
    DUX_AVL_Init(&tree, CompareNumbers);
    for (uint32_t step = 0; step < 4000; ++step) {
        const uint32_t number = random() % 300;
        if (const auto known = expected.find(number); known != expected.end()) {
            DUX_AVL_NODE second{};
            EXPECT_NE(DUX_AVL_Insert(&tree, &second, &number, nullptr), 0u);
            DUX_AVL_Remove(&tree, &known->second);
            expected.erase(known);
        } else {
            const auto added = expected.emplace(number, DUX_AVL_NODE{}).first;
            EXPECT_EQ(DUX_AVL_Insert(&tree, &added->second, &added->first, nullptr), 0u);
        }
        const uint32_t asked = random() % 300;
        const auto next = expected.lower_bound(asked);
        const bool isThere = next != expected.end() && next->first == asked;
        EXPECT_EQ(DUX_AVL_FindOrNext(&tree, &asked), next == expected.end() ? nullptr : &next->second);
        EXPECT_EQ(DUX_AVL_Find(&tree, &asked), isThere ? &next->second : nullptr);
        EXPECT_LE(tree.root == nullptr ? 0 : tree.root->height, 11);  // of 300 nodes at most
    }
    EXPECT_EQ(tree.count, expected.size());
    DUX_AVL_NODE *node = DUX_AVL_First(&tree);
    for (auto &[number, record] : expected) {
        EXPECT_EQ(node, &record);
        node = DUX_AVL_Next(&record);
    }
    EXPECT_EQ(node, nullptr);
}

TEST(HashTable, KeepsApartWhatSharesABucket)
{
    struct Element {
        uint32_t key, value;
    };
    Component component;
    component.Start();
    board::Inside inside(component);
    uint32_t memory;
    ZEL_HandleInitialize(1, 0x08590001, &memory);
    HASH_TABLE *table = HASH_CreateNew(
        memory, sizeof(Element), 4, [](const void *element) { return static_cast<const Element *>(element)->key; },
        [](const void *element1, const void *element2) {
            return static_cast<const Element *>(element1)->key == static_cast<const Element *>(element2)->key;
        });
    for (uint32_t key = 0; key < 20; ++key) {
        auto *element = static_cast<Element *>(HASH_NewData(table));
        *element = {key, key * key};
        EXPECT_EQ(HASH_AddNode(table, element), 0u);
    }
    const Element five{.key = 5}, nine{.key = 9}, thirty{.key = 30};
    EXPECT_EQ(HASH_RemoveElmtByKey(table, &five), 0u);
    EXPECT_NE(HASH_RemoveElmtByKey(table, &five), 0u);
    EXPECT_EQ(HASH_FindElmtFromFirst(table, &five), nullptr);
    EXPECT_EQ(HASH_FindElmtFromFirst(table, &thirty), nullptr);
    EXPECT_EQ(static_cast<Element *>(HASH_FindElmtFromFirst(table, &nine))->value, 81u);
    HASH_DeleteHash(table);
    EXPECT_EQ(board::BytesInUse(memory), 0u);
    ZEL_HandleFinalize(memory);
}

}  // namespace

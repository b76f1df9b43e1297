/*
 * Keeps elements in chained buckets, with one allocation for each element and one for the table
 * with its bucket array. Callers get pointers to the element, while the links and ZEL_Free_F work
 * on the Node in front of it. An element comes from HASH_NewData, gets its key, and then either
 * enters the table through HASH_AddNode or goes back through HASH_FreeData. Lookup and removal
 * share Find.
 */
#include "hash.h"

#include <cstring>

#include "board.h"

namespace {

/// Stands before every element.
struct alignas(16) Node {
    // The alignment pads the node to 16 bytes, so the element begins 16 bytes into the block and
    // stepping back one Node finds the start again.
    Node *next;
};

void *Allocate(const char *call, uint32_t memHandle, size_t size)
{
    void *memory = board::Refused(call, memHandle) ? nullptr : board::Allocate(memHandle, size, call, 0);
    return memory == nullptr ? nullptr : std::memset(memory, 0, size);
}

Node *NodeOf(void *element)
{
    return static_cast<Node *>(element) - 1;
}

}  // namespace

struct HASH_TABLE {
    uint32_t memHandle, elementSize, bucketCount;
    uint32_t (*bucket)(const void *element);
    bool (*equal)(const void *element1, const void *element2);
    Node **buckets;  // right behind

    Node *&BucketOf(const void *element)
    {
        return buckets[bucket(element) % bucketCount];
    }

    /// The link to the element with this key, or to the end of its bucket.
    Node *&Find(const void *key)
    {
        // Working with the link instead of the node spares removal a search for the predecessor.
        // In a bucket A, B with the key of B, the result is A's `next`, which can be overwritten
        // directly.
        Node **link = &BucketOf(key);
        while (*link != nullptr && !equal(*link + 1, key)) {
            link = &(*link)->next;
        }
        return *link;
    }
};

HASH_TABLE *HASH_CreateNew(uint32_t memHandle, uint32_t elementSize, uint32_t buckets,
                           uint32_t (*bucket)(const void *element),
                           bool (*equal)(const void *element1, const void *element2))
{
    const size_t size = sizeof(HASH_TABLE) + buckets * sizeof(Node *);
    // Zero buckets are refused because BucketOf divides by the count. The zeroed memory makes
    // every bucket an empty chain from the start.
    auto *table = static_cast<HASH_TABLE *>(buckets == 0 ? nullptr : Allocate("HASH_CreateNew", memHandle, size));
    if (table != nullptr) {
        *table = {memHandle, elementSize, buckets, bucket, equal, reinterpret_cast<Node **>(table + 1)};
    }
    return table;
}

void *HASH_NewData(HASH_TABLE *table)
{
    void *node = Allocate("HASH_NewData", table->memHandle, sizeof(Node) + table->elementSize);
    return node == nullptr ? nullptr : static_cast<Node *>(node) + 1;
}

uint32_t HASH_AddNode(HASH_TABLE *table, void *element)
{
    if (board::Refused("HASH_AddNode", table->memHandle)) {
        return 1;
    }
    // The key must be set by now, since it picks the bucket. Duplicates aren't looked for: a newer
    // element goes in front and hides an older equal one until it is removed.
    Node *&first = table->BucketOf(element);
    NodeOf(element)->next = first;
    first = NodeOf(element);
    return 0;
}

void HASH_FreeData(HASH_TABLE *table, void *element)
{
    if (element != nullptr) {
        ZEL_Free_F(NodeOf(element));
    }
}

void *HASH_FindElmtFromFirst(HASH_TABLE *table, const void *key)
{
    Node *node = table->Find(key);
    return node == nullptr ? nullptr : node + 1;
}

uint32_t HASH_RemoveElmtByKey(HASH_TABLE *table, const void *key)
{
    Node *&link = table->Find(key);
    Node *node = link;
    if (node == nullptr) {
        return 1;
    }
    link = node->next;
    ZEL_Free_F(node);
    return 0;
}

void HASH_DeleteHash(HASH_TABLE *table)
{
    if (table == nullptr) {
        return;
    }
    for (uint32_t bucket = 0; bucket < table->bucketCount; ++bucket) {
        // The bucket moves on to the next node before the current one is freed, because its link
        // can't be read afterwards. The table goes last, as the buckets lie in its block.
        while (Node *node = table->buckets[bucket]) {
            table->buckets[bucket] = node->next;
            ZEL_Free_F(node);
        }
    }
    ZEL_Free_F(table);
}

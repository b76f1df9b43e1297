/*
 * Keeps a hash table from address, VR and VRF to entries, chained through the entries themselves.
 * Entries of one address stand next to each other in their chain, and sharesAddress is set on all
 * of them but the last. ARP_INDEX_Next relies on this to stop without comparing keys, so adding,
 * removing and growing must all keep such a run whole. The first buckets lie within the index, and
 * larger arrays are allocated as it fills.
 */
#include "table/index.h"

#include "crypt.h"
#include "frame/memory.h"

namespace {

constexpr uint32_t FIRST_BITS = 6;
static_assert(sizeof(ARP_TBL_INDEX::few) / sizeof(ARP_TBL_ENTRY *) == 1 << FIRST_BITS);

bool IsSameAddress(const ARP_TBL_KEY &one, const ARP_TBL_KEY &other)
{
    return one.IpAddr == other.IpAddr && one.VrfIndex == other.VrfIndex && one.VrIndex == other.VrIndex;
}

ARP_TBL_ENTRY *&Bucket(const ARP_TBL_INDEX &index, const ARP_TBL_KEY &key)
{
    uint64_t place = (uint64_t{key.VrfIndex} << 32 ^ uint64_t{key.VrIndex} << 48 ^ key.IpAddr) + index.seed;
    place = (place ^ place >> 30) * 0xBF58476D1CE4E5B9;  // spreads neighbours, as the hosts of a network are
    place = (place ^ place >> 27) * 0x94D049BB133111EB;
    // The top bits choose the bucket: with 6 bits the shift is by 58, which leaves 0 to 63. The
    // type is not hashed, so all types of an address meet in one bucket.
    return index.buckets[place >> (64 - index.bits)];
}

/// Where the first entry of an address is, or would go.
ARP_TBL_ENTRY **Place(const ARP_TBL_INDEX &index, const ARP_TBL_KEY &key)
{
    ARP_TBL_ENTRY **place = &Bucket(index, key);
    while (*place && !IsSameAddress((*place)->key, key)) {
        place = &(*place)->indexNext;
    }
    // Returns the slot rather than the entry, so callers can link or unlink there without treating
    // the head of the bucket apart.
    return place;
}

/// The last one of its address.
ARP_TBL_ENTRY *LastOf(ARP_TBL_ENTRY *entry)
{
    while (entry->sharesAddress) {
        entry = entry->indexNext;
    }
    return entry;
}

void Begin(ARP_TBL_INDEX &index)
{
    index.buckets = index.few;
    index.bits = FIRST_BITS;
    CRYPT_random(&index.seed, sizeof index.seed);  // nobody can choose addresses that collide
}

/// Without memory the old size still serves.
void Grow(ARP_TBL_INDEX &index, ARP_COMP_CB *ctx)
{
    constexpr uint32_t STEP = 2;
    const uint32_t oldSize = 1U << index.bits;
    // The new slots are read as chain heads right away, so this memory has to come zeroed.
    void *memory = ARP_MEM_Alloc(ARP_MEM_MAIN, sizeof(ARP_TBL_ENTRY *) * (size_t{oldSize} << STEP), ctx);
    if (!memory) {
        return;
    }
    ARP_TBL_ENTRY **old = index.buckets;
    // Array and size change before the loop, because Bucket reads both to find the new places.
    index.buckets = static_cast<ARP_TBL_ENTRY **>(memory);
    index.bits += STEP;
    for (uint32_t i = 0; i < oldSize; i++) {
        for (ARP_TBL_ENTRY *entry = old[i]; entry;) {
            // A run moves as one piece, which keeps its sharesAddress marks right. The rest of the
            // old chain is noted before the run is linked elsewhere.
            ARP_TBL_ENTRY *last = LastOf(entry), *next = last->indexNext;
            ARP_TBL_ENTRY *&bucket = Bucket(index, entry->key);
            last->indexNext = bucket;
            bucket = entry;
            entry = next;
        }
    }
    if (old != index.few) {
        ARP_MEM_Free(old);
    }
}

}  // namespace

ARP_TBL_ENTRY *ARP_INDEX_First(const ARP_TBL_KEY &key, const ARP_COMP_CB *ctx)
{
    const ARP_TBL_INDEX &index = ctx->table->index;
    // Before the first entry there are neither buckets nor bits to look with, so the count is
    // tested first.
    return index.count != 0 ? *Place(index, key) : nullptr;
}

// Works in two passes: the first asks for all bucket slots, the second reads them and asks for the
// entries, so the waits overlap. Only the first entry of each bucket is fetched. The buckets must
// exist already.
void ARP_INDEX_Fetch(const ARP_TBL_KEY *keys, uint32_t count, const ARP_COMP_CB *ctx)
{
    constexpr size_t LINE = 64;
    const ARP_TBL_INDEX &index = ctx->table->index;
    for (uint32_t i = 0; i < count; i++) {
        __builtin_prefetch(&Bucket(index, keys[i]));
    }
    for (uint32_t i = 0; i < count; i++) {
        const auto *entry = reinterpret_cast<const char *>(Bucket(index, keys[i]));
        for (size_t at = offsetof(ARP_TBL_ENTRY, key); entry && at <= offsetof(ARP_TBL_ENTRY, tunnel); at += LINE) {
            __builtin_prefetch(entry + at, 1);
        }
    }
}

void ARP_INDEX_Add(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TBL_INDEX &index = ctx->table->index;
    if (!index.buckets) {
        Begin(index);
    }
    // True once there are as many entries as buckets: the 65th entry finds 64 >> 6 = 1 and grows
    // the array from 64 to 256.
    if (index.count >> index.bits) {
        Grow(index, ctx);
    }
    // Looked up after growing, as a slot found before would be in the old array.
    ARP_TBL_ENTRY *&place = *Place(index, entry->key);
    if (place) {
        // Goes in behind the first of its address and takes over its mark. If A stood alone, A now
        // has the mark and the new entry, as the last, has none.
        entry->indexNext = place->indexNext;
        entry->sharesAddress = place->sharesAddress;
        place->indexNext = entry;
        place->sharesAddress = 1;
    } else {
        place = entry;
    }
    index.count++;
}

// The entry must be in the index under the key it was added with; otherwise the search below runs
// off the chain.
void ARP_INDEX_Remove(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TBL_INDEX &index = ctx->table->index;
    ARP_TBL_ENTRY *&place = *Place(index, entry->key);
    if (place == entry) {
        place = entry->indexNext;
    } else {
        ARP_TBL_ENTRY *before = place;
        while (before->indexNext != entry) {
            before = before->indexNext;
        }
        before->indexNext = entry->indexNext;
        // If the last of a run leaves, the one before it becomes the last and loses its mark.
        before->sharesAddress = entry->sharesAddress;
    }
    entry->indexNext = nullptr;
    entry->sharesAddress = 0;
    index.count--;
}

void ARP_INDEX_Release(ARP_COMP_CB *ctx)
{
    ARP_TBL_INDEX &index = ctx->table->index;
    if (index.buckets != index.few) {
        ARP_MEM_Free(index.buckets);
    }
    // Back to the state before the first entry, so a later ARP_INDEX_Add begins anew with another
    // seed.
    index = {};
}

ARP_TBL_ENTRY *ARP_INDEX_Find(const ARP_TBL_KEY &key, const ARP_IFNET *owner, const ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = ARP_INDEX_First(key, ctx);
    while (entry && (entry->key.ArpType != key.ArpType || entry->owner != owner)) {
        entry = ARP_INDEX_Next(entry);
    }
    return entry;
}

#include "frame/ranges.h"

#include <bit>

#include "frame/tree.h"

namespace {

/// The power of two below a range's length. A range whose ends are the wrong way round holds nothing.
uint32_t LengthOf(uint32_t first, uint32_t last)
{
    return first <= last ? static_cast<uint32_t>(std::bit_width(uint64_t{last} - first + 1)) - 1 : 0;
}

struct Key {
    uint32_t group, length, first, last;
    const ARP_RANGE *range;  // tells two that are the same apart; null: before all of them
};

Key KeyOf(const ARP_RANGE &range)
{
    return {range.group, LengthOf(range.first, range.last), range.first, range.last, &range};
}

uint32_t Compare(const ARP_RANGE &range, const Key &key)
{
    const Key own = KeyOf(range);
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(own.group, key.group), ARP_RBT_CompareValue(own.length, key.length),
        ARP_RBT_CompareValue(own.first, key.first), ARP_RBT_CompareValue(own.last, key.last),
        ARP_RBT_CompareValue(reinterpret_cast<uintptr_t>(own.range), reinterpret_cast<uintptr_t>(key.range)));
}

using Tree = ARP_RBT<&ARP_RANGE::node, Compare>;

ARP_RANGE *IfSame(ARP_RANGE *range, uint32_t group, uint32_t first, uint32_t last)
{
    return range && range->group == group && range->first == first && range->last == last ? range : nullptr;
}

/// Whether a range of this length holds the number. Where they don't overlap, three at most are looked at.
bool OneHolds(const ARP_RANGES &ranges, uint32_t length, uint32_t group, uint32_t number)
{
    const uint64_t longest = (uint64_t{2} << length) - 1;
    const uint32_t from = number >= longest ? static_cast<uint32_t>(number - longest + 1) : 0;
    for (const ARP_RANGE *range = Tree::AtOrAfter(ranges.tree, {.group = group, .length = length, .first = from});
         range && range->group == group && range->first <= number && LengthOf(range->first, range->last) == length;
         range = Tree::Next(ranges.tree, *range)) {
        if (number <= range->last) {
            return true;
        }
    }
    return false;
}

}  // namespace

void ARP_RANGES_Add(ARP_RANGES &ranges, ARP_RANGE &range)
{
    Tree::Add(ranges.tree, range, KeyOf(range));
    ranges.lengths |= uint64_t{1} << LengthOf(range.first, range.last);
}

void ARP_RANGES_Remove(ARP_RANGES &ranges, ARP_RANGE &range)
{
    Tree::Remove(ranges.tree, range);
    if (ranges.tree.count == 0) {
        ranges.lengths = 0;
    }
}

ARP_RANGE *ARP_RANGES_Find(const ARP_RANGES &ranges, uint32_t group, uint32_t first, uint32_t last)
{
    return IfSame(Tree::AtOrAfter(ranges.tree, {group, LengthOf(first, last), first, last, nullptr}), group, first,
                  last);
}

ARP_RANGE *ARP_RANGES_NextSame(const ARP_RANGES &ranges, const ARP_RANGE &range)
{
    return IfSame(Tree::Next(ranges.tree, range), range.group, range.first, range.last);
}

bool ARP_RANGES_Hold(const ARP_RANGES &ranges, uint32_t group, uint32_t number)
{
    for (uint64_t lengths = ranges.lengths; lengths != 0; lengths &= lengths - 1) {
        if (OneHolds(ranges, static_cast<uint32_t>(std::countr_zero(lengths)), group, number)) {
            return true;
        }
    }
    return false;
}

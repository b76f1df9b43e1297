#include "backup/record_numbers.h"

uint32_t ARP_HA_NUMBERS::Next() const
{
    return last + 1 != 0 ? last + 1 : 1;
}

void ARP_HA_NUMBERS::NoteReceived(uint32_t number)
{
    if (number != Next()) {
        missedUntil = number;
    }
    last = number;
}

void ARP_HA_NUMBERS::NoteRefused()
{
    missedUntil = Next();
}

bool ARP_HA_NUMBERS::Lacks(uint32_t since, uint16_t lastBits) const
{
    const bool isBeforeGap = missedUntil != 0 && static_cast<int32_t>(since - missedUntil) < 0;
    return isBeforeGap || static_cast<uint16_t>(last) != lastBits;
}

bool ARP_HA_NUMBERS::IsGone(uint32_t toldBy) const
{
    return toldBy - toldSince > last - toldSince;  // it may have a higher number from a primary that counted further
}

#include "backup/record_numbers.h"

uint32_t ARP_HA_NumberAfter(uint32_t number)
{
    return number + 1 != 0 ? number + 1 : 1;
}

void ARP_HA_HEARD::NoteReceived(uint32_t number)
{
    if (number != ARP_HA_NumberAfter(last)) {
        missedUntil = number;
    }
    last = number;
}

void ARP_HA_HEARD::NoteRefused()
{
    missedUntil = ARP_HA_NumberAfter(last);
}

bool ARP_HA_HEARD::Lacks(uint32_t since, uint16_t lastBits) const
{
    const bool isBeforeGap = missedUntil != 0 && static_cast<int32_t>(since - missedUntil) < 0;
    return isBeforeGap || static_cast<uint16_t>(last) != lastBits;
}

bool ARP_HA_HEARD::IsGone(uint32_t toldBy) const
{
    return toldBy - toldSince > last - toldSince;
}

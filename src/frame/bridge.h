#pragma once

// Entries, packets and interfaces lie in a VLAN or in a bridge domain, and one field holds the number of either. VLAN
// 100 and domain 100 have nothing to do with each other: who compares or looks up such a number asks for the kind that
// is meant, by ARP_ENTRY_Vlan, ARP_LINK_Domain and so on, which give 0 for the other. The bare field is for those who
// pass it on.

#include "frame/types.h"

constexpr uint8_t ARP_LINK_KIND_BD = 4, ARP_LINK_KIND_DUAL = 5;

inline uint16_t ARP_BRIDGE_Vlan(uint8_t kind, uint32_t number)
{
    return kind == ARP_LINK_KIND_BD ? uint16_t{0} : static_cast<uint16_t>(number);
}

inline uint32_t ARP_BRIDGE_Domain(uint8_t kind, uint32_t number)
{
    return kind == ARP_LINK_KIND_BD ? number : 0;
}

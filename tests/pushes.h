#pragma once

// What partners push: NAT ranges (VSM), next hops (LSC) and pseudowires (L2VPN).

#include "frame/arp_bas_partner.h"
#include "lab.h"

namespace lab::pushes {

enum MESSAGE : uint8_t { REGISTER = 9, BEGIN = 11, END = 12, BATCH = 13, CHANGE = 14 };

/// An address on an interface, or a pseudowire by its number.
inline Wire Item(uint32_t type, uint32_t ifIndex, uint32_t ip, int number, bool isDeleted)
{
    const auto kind = [&](uint16_t added, uint16_t length) { return Wire().U16(added + isDeleted).U16(length); };
    switch (type) {
    case ARP_COMP_TYPE_VSM:
        return kind(21, 16).U32(0).U32(0).U32(ip).U32(ip);
    case ARP_COMP_TYPE_LSC:
        return kind(27, 24).U32(5).U32(0).U32(0).U32(ifIndex).U32(ip).U32(0);
    default:
        return kind(23, 20)
            .U32(7)
            .U32(0)
            .U32(3)
            .U32(static_cast<uint32_t>(11 + number))
            .U8(5)
            .U8(1)
            .U8(static_cast<uint8_t>(number))
            .U8(0);
    }
}

inline Wire Message(uint8_t message, uint32_t sequence, const board::Bytes &items = {})
{
    const auto length = static_cast<uint16_t>(20 + items.size());
    return Wire().U16(length).U8(0).U8(message).U32(0).U32(0).U32(sequence).U32(0).Raw(items);
}

}  // namespace lab::pushes

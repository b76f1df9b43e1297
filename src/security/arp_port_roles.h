#pragma once

#include "interface/arp_bas_ifnet.h"

/// Gives a port roles (`IfServType`). A record that exists only as a port lives as long as a setting needs it: one bit
/// of `portSetFlag` each. Null without memory.
inline ARP_IFNET *ARP_PORT_AddRoles(uint32_t ifIndex, uint32_t vrId, uint8_t roles, uint8_t setting, ARP_COMP_CB *ctx)
{
    constexpr uint8_t PORT_ONLY = 0x2;
    ARP_IFNET *port = ARP_IFNET_SearchOrCreatePort(&ifIndex, vrId, ctx);
    if (port) {
        port->IfServType |= roles;
        port->portSetFlag |= port->Portflag & PORT_ONLY ? setting : 0;
    }
    return port;
}

inline void ARP_PORT_DropRoles(uint32_t ifIndex, uint8_t roles, uint8_t setting, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
        port->IfServType &= static_cast<uint8_t>(~roles);
        port->portSetFlag &= static_cast<uint8_t>(~setting);
        ARP_IFNET_DeletePort(port, ctx);
    }
}

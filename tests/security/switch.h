#pragma once

#include "frame/wire.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "lab.h"

namespace lab {

/// A device whose ports 11 to 14 switch in one VLAN.
struct Switch : Device {
    static constexpr uint16_t VLAN = 10;
    static constexpr uint32_t FIRST_PORT = 11, LAST_PORT = 14;

    explicit Switch(Plan plan = {}) : Device(std::move(plan)) {}

    /// Plugs the ports in; something must have asked for the VLAN.
    void JoinPorts()
    {
        for (uint32_t port = FIRST_PORT; port <= LAST_PORT; port++) {
            interfaces.JoinVlan(port, VLAN, ARP_PV_FORWARDING);
        }
        board::Run();
    }

    /// What a packet that comes in by a port leads to: "flood but 11", "to 12 to 13", ...
    std::string Switched(uint32_t port, const Packet &packet)
    {
        Part<board::Packets>().TakeSent();
        board::Packet &buffer = Port(*this, port).Queue(packet);
        buffer.Common().vlanOrBdId = VLAN;
        board::Run();
        return Left();
    }

    /// Where the packets went that left since they were looked at last.
    std::string Left()
    {
        constexpr uint16_t FLOOD_LINK = 3;
        std::string all;
        last = {};
        for (const board::Packet &sent : Part<board::Packets>().TakeSent()) {
            const board::Record flood = sent.Link(FLOOD_LINK);
            all += all.empty() ? "" : " ";
            all += flood.empty() ? "to " + std::to_string(sent.Link(ETHERNET_LINK).U32(16))
                                 : "flood but " + std::to_string(flood.U32(12));
            last = sent;
        }
        return all;
    }

    /// Who the last packet came from and went to, by its Ethernet header.
    std::string LastFrame()
    {
        const board::Record ethernet = last.Link(ETHERNET_LINK);
        WireReader header(ethernet.data(), ethernet.size());
        return Text(header.Mac(4)) + " > " + Text(header.Mac(10));
    }

    const ARP_VLAN_NODE *Vlan()
    {
        const ARP_VLAN_KEY key{VLAN, 0};
        return Run([&](ARP_COMP_CB *ctx) { return ARP_VLAN_GetVlan(&key, ctx); });
    }

    board::Packet last;
};

}  // namespace lab

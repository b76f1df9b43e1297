#pragma once

#include "access/user_items.h"
#include "diagnostics/inner_data.h"
#include "security/arp_bas_user.h"
#include "switch.h"

namespace vlan_hosts {

using namespace lab;

/// A VLAN with hosts behind its ports.
struct VlanHosts : testing::Test {
    static constexpr uint16_t VLAN = Switch::VLAN;
    using Texts = std::vector<std::string>;

    Switch device;

    /// What left since the last time, by the last bytes of its addresses: "12: 7 answers 8 from 17" left by port 12 and
    /// tells that .7 is at :17. "all" is a flood.
    Texts Sent()
    {
        constexpr uint16_t FLOOD_LINK = 3;
        Texts texts;
        for (const board::Packet &packet : device.Part<board::Packets>().TakeSent()) {
            WireReader arp(packet.data.data(), packet.data.size());
            const auto ip = [&](size_t at) { return std::to_string(arp.U8(at + 3)); };
            const bool isFlood = !packet.Link(FLOOD_LINK).empty();
            texts.push_back((isFlood ? "all" : std::to_string(packet.Link(ETHERNET_LINK).U32(16))) + ": " + ip(14) +
                            (arp.U16(6) == 1 ? " asks for " : " answers ") + ip(24) + " from " +
                            Text(arp.Mac(8)).substr(15));
        }
        return texts;
    }

    /// A packet comes in by a port; what leaves at once.
    Texts Hear(uint32_t port, const Packet &packet)
    {
        Sent();
        Port(device, port).Queue(packet).Common().vlanOrBdId = VLAN;
        board::Run();
        return Sent();
    }

    /// 10.0.0.N, at 02:00:00:00:00:0N or another MAC.
    static Host At(int number, int mac = 0)
    {
        const std::string last = std::to_string(mac ? mac : number);
        return {"10.0.0." + std::to_string(number), "02:00:00:00:00:" + std::string(2 - last.size(), '0') + last};
    }

    void AddUser(const Host &host, uint32_t port, const std::vector<std::string> &gateways = {})
    {
        ARP_EUM_USER_ITEM item{
            .mac = Mac(host.mac), .kind = ARP_EUM_USER_DYNAMIC, .ifIndex = port, .peVid = VLAN, .ipAddr = Ip(host.ip)};
        for (size_t i = 0; i < gateways.size(); i++) {
            item.gateways[i] = Ip(gateways[i]);
        }
        device.Run([&](ARP_COMP_CB *ctx) { ARP_USER_AddOrRenewDynL2Usr(&item, 1, ctx); });
    }
};

}  // namespace vlan_hosts

/*
 * Drives one bridge domain, number BD, on a simulated device. Set, Reset and the member, VLAN,
 * tunnel and gateway methods write records through the device's management, and most then let a
 * second pass so that the change takes effect. Say and Announce bring in hosts, by packet or as a
 * host-route update. Find, Host and Heard read back the domain's record, a host's record and the
 * packets sent.
 */
#include "bridge_domain.h"

#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"
#include "overlay/arp_bas_nvo3.h"
#include "overlay/host_changes.h"
#include "protocol/arp_bas_packet.h"

using board::Record;
using namespace lab;

namespace {

// Everything but the domain's number stays zero. Reset deletes with this bare record, and Set
// writes its fields on top of it.
Record KeyOfBd()
{
    return Record(31).U32(4, BD);
}

}  // namespace

Bridge::Bridge(uint32_t productType, std::vector<uint32_t> partners)
    : Device({.productType = productType, .partners = std::move(partners)})
{
}

uint32_t Bridge::Set(const Settings &settings)
{
    const uint32_t result = Management().Set(ARP_SETTING_DOMAIN, KeyOfBd()
                                                                     .U32(8, settings.l2Proxy)
                                                                     .U32(12, settings.suppress)
                                                                     .U32(16, settings.gatewayProxy)
                                                                     .U8(20, settings.discard)
                                                                     .U32(21, settings.inspection)
                                                                     .U32(27, settings.rateLimit));
    Pass(1s);
    return result;
}

uint32_t Bridge::Reset()
{
    const uint32_t result = Management().Delete(ARP_SETTING_DOMAIN, KeyOfBd());
    Pass(1s);
    return result;
}

void Bridge::AddMember(uint32_t port)
{
    interfaces.SetMac(port, Mac("02:00:00:00:01:00"));
    interfaces.SetState(port, true);
    EXPECT_EQ(Management().Create(ARP_SETTING_DOMAIN_MEMBER, Record(13).U32(0, port).U32(8, BD)), 0u);
    Pass(1s);
}

void Bridge::RemoveMember(uint32_t port)
{
    EXPECT_EQ(Management().Delete(ARP_SETTING_DOMAIN_MEMBER, Record(13).U32(0, port).U32(8, BD)), 0u);
    Pass(1s);
}

void Bridge::BindVlan(uint16_t vlanId)
{
    EXPECT_EQ(Management().Create(ARP_SETTING_DOMAIN_VLAN, Record(14).U32(4, BD).U16(8, vlanId)), 0u);
}

void Bridge::BindVni(uint32_t vni, const std::string &source)
{
    EXPECT_EQ(Management().Create(ARP_SETTING_DOMAIN_VNI,
                                  settings::DomainVni{.domain = BD, .vni = vni, .source = Ip(source)}),
              0u);
}

// The type is overwritten whatever the caller asked for. The interface is made first because the
// binding needs its index.
Port Bridge::AddGateway(Interface interface)
{
    interface.phyType = ARP_IF_VBDIF;
    const Port gateway = AddInterface(interface);
    EXPECT_EQ(Management().Create(ARP_SETTING_DOMAIN_GATEWAY,
                                  settings::DomainGateway{.ifIndex = gateway.ifIndex, .domain = BD}),
              0u);
    Pass(1s);
    return gateway;
}

void Bridge::RemoveGateway(const Port &gateway)
{
    EXPECT_EQ(Management().Delete(ARP_SETTING_DOMAIN_GATEWAY,
                                  settings::DomainGateway{.ifIndex = gateway.ifIndex, .domain = BD}),
              0u);
}

void Bridge::SetHosts(uint32_t expireTime, bool areCollected)
{
    const Record record = Record(13).U32(4, BD).U32(8, expireTime).U8(12, areCollected);
    EXPECT_EQ(Management().Set(ARP_SETTING_DOMAIN_HOSTS, record), 0u);
}

const ARP_BD_NODE *Bridge::Find(uint32_t bdId)
{
    return Run([&](ARP_COMP_CB *ctx) { return ARP_BD_GetBD(0, bdId, ctx); });
}

const ARP_BSUPP_NODE *Bridge::Host(const std::string &ip)
{
    const ARP_BD_NODE *bd = Find();
    // Without a domain there is nothing to search, so a missing domain and a missing host both
    // give null.
    return Run([&](ARP_COMP_CB *ctx) { return bd ? ARP_NVO3_BSUPP_GetNode(bd, Ip(ip), ctx) : nullptr; });
}

void Bridge::Say(uint32_t port, const Packet &packet, uint32_t gateway)
{
    // Queue returns the waiting packet by reference, so its receiving interface and link kind can
    // still be changed before Run delivers it. Say(101, packet) keeps 101 as the receiver, and
    // with gateway 60 it becomes 60.
    board::Packet &buffer = Port(*this, port).Queue(packet);
    buffer.Common().receiveIfIndex = gateway ? gateway : port;
    buffer.Common().vlanOrBdId = BD;
    buffer.Common().linkKind = ARP_LINK_KIND_BD;
    board::Run();
}

void Bridge::Announce(const lab::Host &host, const std::string &vtep,
                      const std::function<void(ARP_BSUPP_NODE &)> &change)
{
    ARP_BSUPP_NODE image{};
    image.uiBdId = BD;
    image.uiHostIp = Ip(host.ip);
    image.MacAddr = Mac(host.mac);
    image.ucEvpnMode = 1;
    image.ucHostType = ARP_HOST_REMOTE;
    image.uiVtepIpLen = 4;
    image.uiVtepIp = Ip(vtep);
    // The caller's change comes after the defaults and before the update function is chosen, so
    // setting ucEvpnMode to something other than 1 also switches to the other function. An empty
    // function would throw here.
    change(image);
    Run([&](ARP_COMP_CB *ctx) {
        const auto apply = image.ucEvpnMode == 1 ? ARP_NVO3_BSUPP_ProcUpdate : ARP_NVO3_HostInfo_ProcUpdate;
        apply(ARP_BD_GetBD(0, BD, ctx), &image, ctx);
    });
    Pass(0s);
}

std::vector<std::string> Bridge::Heard()
{
    constexpr uint16_t PACKET_CLASS = 12, FLOODED = 2;
    std::vector<std::string> heard;
    for (const board::Packet &packet : Part<board::Packets>().TakeSent()) {
        WireReader arp(packet.data.data(), packet.data.size());
        const Record ethernet = packet.Link(ETHERNET_LINK);
        const std::string sender = "." + std::to_string(arp.U8(17)), target = "." + std::to_string(arp.U8(27));
        // A MAC as text has five groups of three characters before its last byte, so substr(15)
        // turns 02:00:00:00:00:07 into 07.
        const std::string to = Text(WireReader(ethernet.data(), ethernet.size()).Mac(10)).substr(15);
        const bool isFlooded = packet.Link(PACKET_CLASS).U16(4) == FLOODED;
        // A flooded packet has no single receiver, so the interface it came in on is named
        // instead, the one that is left out.
        const std::string place = isFlooded ? ", to all but " + std::to_string(packet.receiveIfIndex) : ", to " + to;
        heard.push_back(arp.U16(6) == ARP_OP_REPLY ? sender + " is at " + Text(arp.Mac(8)).substr(15) + place
                                                   : "who has " + target + place);
    }
    return heard;
}

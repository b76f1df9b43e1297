// Two centralised gateways of one overlay: what either knows behind its tunnels, the other one knows too.

#include "interface/arp_bas_ifm.h"
#include "mlag/pair.h"
#include "protocol/arp_bas_packet.h"
#include "tunnel_service.h"

namespace {

using namespace lab;

constexpr uint32_t VNI = 5020, VBDIF = 60;
const Tunnel TUNNEL{"198.51.100.1", "198.51.100.9", {VNI}};
const Tunnel TUNNEL6{TunnelEnd(1), TunnelEnd(9), {VNI}};

struct Gateway : MlagDevice {
    Gateway(const lab::Host &own, uint32_t bdId, Plan plan = {})
        : MlagDevice("192.0.2" + own.ip.substr(own.ip.rfind('.')), own.mac, WithTunnels(std::move(plan))), bdId(bdId)
    {
        constexpr uint32_t BD_GATEWAY = 0x0859AFAF, BD_VNI = 0x0A20B20A;
        AddInterface({.address = own.ip + "/24", .mac = own.mac, .phyType = ARP_IF_VBDIF, .ifIndex = VBDIF});
        Management().Create(BD_GATEWAY, board::Record(12).U32(0, VBDIF).U32(4, bdId));
        Management().Create(BD_VNI, board::Record(22).U32(0, bdId).U32(8, VNI).U32(18, Ip("198.51.100.1")));
        Run([](ARP_COMP_CB *ctx) {
            ctx->spec->Centralize = 1;
            ARP_VR_NODE *vr = ARP_VR_GetVrNode(0, ctx);
            vr->VtepIP = Ip("198.51.100.1");
            std::copy_n(TUNNEL6.from.bytes.data(), sizeof vr->VtepIPv6, vr->VtepIPv6);
        });
    }

    /// A host behind a tunnel says something.
    void HearThrough(const Tunnel &tunnel, const lab::Host &host)
    {
        constexpr uint16_t TUNNEL_LINK = 14, TUNNEL6_LINK = 21;
        const bool isIpv6 = tunnel.from.isIpv6;
        const size_t length = isIpv6 ? 16 : 4;
        const auto end = [&](const TunnelEnd &of) { return board::Bytes(of.bytes.begin(), of.bytes.begin() + length); };
        board::Packet &buffer = vlanIf.Queue(Request(host, "203.0.113.1"));
        buffer.Common().receiveIfIndex = VBDIF;
        buffer.Common().vlanOrBdId = bdId;
        buffer.Common().linkKind = ARP_LINK_KIND_BD;
        board::Record link = board::Record().U8(8, isIpv6 ? ARP_TUNNEL_VXLAN6 : ARP_TUNNEL_VXLAN).U32(12, tunnel.id);
        link.U32(16, 1).U32(20, VNI).Raw(24, end(tunnel.to)).Raw(24 + length, end(tunnel.from));
        buffer.AddLink(isIpv6 ? TUNNEL6_LINK : TUNNEL_LINK, 84, link);
        board::Run();
    }

    /// The VNI in whose tunnel a host is; 0: it isn't known.
    uint32_t VniOf(const lab::Host &host)
    {
        const ARP_TBL_ENTRY *entry = Entry(host.ip);
        return entry && entry->tunnel ? entry->tunnel->TunnelEncapId : 0;
    }

    const uint32_t bdId;
    TunnelService tunnels{*this};

private:
    static Plan WithTunnels(Plan plan)
    {
        plan.partners.push_back(ARP_COMP_TYPE_NVO3);
        return plan;
    }
};

/// Both; they may call their bridge domain by its VNI alone, and number it differently then.
struct Gateways {
    explicit Gateways(bool byVni)
        : left({"203.0.113.1", "02:00:00:00:00:01"}, 20),
          right({"203.0.113.2", "02:00:00:00:00:02"}, byVni ? 30 : 20,
                {.place = {.pid = 0x08590011, .cid = 0x08590012}})
    {
        left.other = &right;
        right.other = &left;
        for (Gateway *device : {&left, &right}) {
            device->Run([&](ARP_COMP_CB *ctx) { ctx->spec->syncInVniMode = byVni; });
            device->Open();
        }
        Device::Pass(10s);
    }

    Gateway left, right;
};

TEST(Gateways, ShareWhatLiesBehindTheirTunnels)
{
    const Host early{"203.0.113.7", "02:00:00:00:00:07"}, late{"203.0.113.8", "02:00:00:00:00:08"};
    for (const bool byVni : {false, true}) {
        Gateways both(byVni);
        auto &[left, right] = both;
        for (const Tunnel &tunnel : {TUNNEL, TUNNEL6}) {
            SCOPED_TRACE(testing::Message() << byVni << tunnel.from.isIpv6);
            left.tunnels.Add(tunnel);
            left.HearThrough(tunnel, early);
            Device::Pass(2s);
            EXPECT_EQ(left.VniOf(early), VNI);
            EXPECT_EQ(right.VniOf(early), 0u);  // it has no such tunnel yet
            right.tunnels.Add(tunnel);          // now it asks
            left.HearThrough(tunnel, late);
            Device::Pass(2s);
            EXPECT_EQ(right.VniOf(early), VNI);
            EXPECT_EQ(right.VniOf(late), VNI);
            EXPECT_EQ(right.Channel().active.requests.count, 0u);
            left.tunnels.Remove(tunnel);
            Device::Pass(1min);  // the other one asked the hosts
            EXPECT_EQ(left.VniOf(early) + right.VniOf(early) + right.VniOf(late), 0u);
            right.tunnels.Remove(tunnel);
        }
        left.ExpectCleanEnd();
        right.ExpectCleanEnd();
    }
}

TEST(Gateways, AskForEachOthersAddressWhenTheirInterfaceComesUp)
{
    for (const bool byVni : {false, true}) {
        Gateways both(byVni);
        auto &[left, right] = both;
        Port gateway(left, VBDIF);
        EXPECT_NE(left.Entry("203.0.113.2"), nullptr);
        gateway.Down();
        Device::Pass(1min);
        EXPECT_EQ(left.Entry("203.0.113.2"), nullptr);
        gateway.Up();
        left.interfaces.Set({.ifIndex = VBDIF}, ARP_IFM_ATTR_INFO_STATE, Wire().U32(1));
        board::Run();
        EXPECT_EQ(left.Channel().active.requests.count, 1u);
        Device::Pass(2s);
        EXPECT_EQ(left.Channel().active.requests.count, 0u);
        const ARP_TBL_ENTRY *peer = left.Entry("203.0.113.2");
        ASSERT_NE(peer, nullptr);
        EXPECT_EQ(peer->WorkIfIndex, MlagDevice::PEER_LINK);
    }
}

}  // namespace

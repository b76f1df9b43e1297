// Two centralised gateways of one overlay: what either knows behind its tunnels, the other one knows too.

#include "chance.h"
#include "interface/arp_bas_ifm.h"
#include "mlag/pair.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_vr.h"
#include "tunnel_service.h"

namespace {

using namespace lab;

constexpr uint32_t VNI = DomainDevice::VNI;
// Both tunnels start at the ends that the Gateway constructor gives the device as its own, one for
// IPv4 and one for IPv6, and carry the same VNI.
const Tunnel TUNNEL{"203.0.113.1", "203.0.113.9", {VNI}};
const Tunnel TUNNEL6{TunnelEnd(1), TunnelEnd(9), {VNI}};

// A device that acts as a centralised gateway for a bridge domain with a VNI. Its constructor sets
// up the domain, the role and the own tunnel ends, and the member tunnels adds and removes
// tunnels. HearThrough then lets a host speak from behind a tunnel, and VniOf tells whether the
// device knows that host by a tunnel. A tunnel has to be added before a host behind it can be
// known.
struct Gateway : DomainDevice {
    Gateway(bool byVni, const std::string &number, uint32_t bd, Plan plan = {})
        : DomainDevice(byVni ? SUB_INTERFACE_AND_VNI : SUB_INTERFACE, number, bd, WithTunnels(std::move(plan)))
    {
        // A domain that is attached by its VNI as well already has it. The other kind is given the
        // VNI by a setting of its own.
        if (!byVni) {
            Management().Create(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = this->bd, .vni = VNI});
        }
        Management().Set(ARP_SETTING_PRODUCT_ITEM,
                         settings::ProductItem{.item = settings::ProductItem::CENTRAL_GATEWAY});
        Run([](ARP_COMP_CB *ctx) {
            ARP_VR_NODE *vr = ARP_VR_GetVrNode(0, ctx);
            // The own tunnel ends are written straight into the VR, for they must match the near
            // ends of TUNNEL and TUNNEL6.
            vr->VtepIP = Ip("203.0.113.1");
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
        // The request is queued first and gets its tunnel data afterwards. It isn't handled before
        // board::Run, so everything must be in place by then.
        board::Packet &buffer = gateway.Queue(Request(host, ip));
        buffer.Common().vlanOrBdId = bd;
        buffer.Common().linkKind = ARP_LINK_KIND_BD;
        board::Record link = board::Record().U8(8, isIpv6 ? ARP_TUNNEL_VXLAN6 : ARP_TUNNEL_VXLAN).U32(12, tunnel.id);
        // The far end of the tunnel comes first, since the packet was sent from there, and the own
        // end follows right behind it: at 28 for IPv4 and at 40 for IPv6.
        link.U32(16, 1).U32(20, VNI).Raw(24, end(tunnel.to)).Raw(24 + length, end(tunnel.from));
        buffer.AddLink(isIpv6 ? TUNNEL6_LINK : TUNNEL_LINK, 84, link);
        board::Run();
    }

    /// The VNI in whose tunnel a host is; 0: it isn't known.
    uint32_t VniOf(const lab::Host &host)
    {
        // Both the entry and its tunnel may be missing, as a host that is reached in another way
        // has an entry without a tunnel.
        const ARP_TBL_ENTRY *entry = Entry(host.ip);
        return entry && entry->tunnel ? entry->tunnel->TunnelEncapId : 0;
    }

    TunnelService tunnels{*this};

private:
    // Adds the tunnel service to the partners of the plan. It is static because it runs for the
    // arguments of the base class, before the Gateway itself is constructed.
    static Plan WithTunnels(Plan plan)
    {
        plan.partners.push_back(ARP_COMP_TYPE_NVO3);
        return plan;
    }
};

/// Both; they may call their bridge domain by its VNI alone, and number it differently then.
struct Gateways {
    // Left calls the domain 10 and right calls it 30, so a host can't be passed on by the number
    // of the domain alone. Each must know the other before the channels are opened.
    explicit Gateways(bool byVni)
        : left(byVni, "1", 10), right(byVni, "2", 30, {.place = {.pid = 0x08590011, .cid = 0x08590012}})
    {
        left.other = &right;
        right.other = &left;
        left.Open();
        right.Open();
        Device::Pass(10s);
    }

    Gateway left, right;
};

TEST(Gateways, ShareWhatLiesBehindTheirTunnels)
{
    const Host early{"198.51.100.7", "02:00:00:00:00:07"}, late{"198.51.100.8", "02:00:00:00:00:08"};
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
            Tunnel ofVpn = tunnel;
            ofVpn.vrfIndex = 5;
            right.tunnels.Add(ofVpn);  // here too, and gets no more than an acknowledgement
            // The second host speaks after right has the tunnel, so it arrives as plain news,
            // while the first one has to be asked for. Right must end up with both.
            left.HearThrough(tunnel, late);
            Device::Pass(2s);
            EXPECT_EQ(right.VniOf(early), VNI);
            EXPECT_EQ(right.VniOf(late), VNI);
            // A request that stayed open would show here, including the one for the tunnel of the
            // VPN, which brings no hosts.
            EXPECT_EQ(right.Channel().active.requests.count, 0u);
            left.tunnels.Remove(tunnel);
            Device::Pass(1min);  // the other one asked the hosts
            // The sum is 0 only if none of the three is known, though right still has its own
            // tunnel at this point.
            EXPECT_EQ(left.VniOf(early) + right.VniOf(early) + right.VniOf(late), 0u);
            right.tunnels.Remove(tunnel);
            right.tunnels.Remove(ofVpn);
        }
        left.tunnels.Add(TUNNEL);
        left.HearThrough(TUNNEL, early);
        // The gateway role ends directly after a host was heard, when the news of it may still be
        // on its way. The buffer must be empty afterwards all the same.
        left.Management().Set(ARP_SETTING_PRODUCT_ITEM,
                              settings::ProductItem{.item = settings::ProductItem::CENTRAL_GATEWAY, .value = 0});
        Device::Pass(2s);
        EXPECT_EQ(left.Channel().buffer.Tree.count, 0u);  // what was under way has arrived
        left.ExpectCleanEnd();
        right.ExpectCleanEnd();
    }
}

TEST(Gateways, AskForEachOthersAddressWhenTheirInterfaceComesUp)
{
    for (const bool byVni : {false, true}) {
        Gateways both(byVni);
        auto &[left, right] = both;
        EXPECT_NE(left.Entry(right.ip), nullptr);
        // The second time shows that the first one left nothing behind that keeps the device from
        // asking again.
        for (const char *time : {"first", "second"}) {
            SCOPED_TRACE(time);
            left.gateway.Down();
            Device::Pass(1min);
            EXPECT_EQ(left.Entry(right.ip), nullptr);
            left.gateway.Up();
            // The state is set to 0 before 1, so that it changes even in the second round, where
            // it still stands at 1 from the first.
            for (const uint32_t isUp : {0, 1}) {
                left.interfaces.Set({.ifIndex = left.gateway.ifIndex}, ARP_IFM_ATTR_INFO_STATE, Wire().U32(isUp));
                board::Run();
            }
            // The request is open before any time has passed, and two seconds later it is answered
            // and gone. The address is then reached over the peer link.
            EXPECT_EQ(left.Channel().active.requests.count, 1u);
            Device::Pass(2s);
            EXPECT_EQ(left.Channel().active.requests.count, 0u);
            const ARP_TBL_ENTRY *peer = left.Entry(right.ip);
            ASSERT_NE(peer, nullptr);
            EXPECT_EQ(peer->WorkIfIndex, MlagDevice::PEER_LINK);
        }
    }
}

/// Both through whatever happens to their tunnels, gateways and messages.
struct GatewayLife : Chance {
    explicit GatewayLife(uint32_t seed) : Chance(seed), both(Sometimes(2)) {}

    Gateway &Either()
    {
        return Sometimes(2) ? both.left : both.right;
    }

    // The far ends are few, 9 to 11, and 9 is the end that TUNNEL and TUNNEL6 have. So events keep
    // meeting the same tunnels, whether they add, change or remove them.
    Tunnel AnyTunnel()
    {
        const int end = 9 + Below(3);
        const std::set<uint32_t> vnis = {VNI};
        const bool isUp = !Sometimes(5);
        return Sometimes(2) ? Tunnel{TunnelEnd(1), TunnelEnd(static_cast<uint8_t>(end)), vnis, isUp}
                            : Tunnel{"203.0.113.1", "203.0.113." + std::to_string(end), vnis, isUp};
    }

    void Speak()
    {
        // The number has two digits, 10 to 29, so it serves as the last part of the address and
        // also as a byte of the MAC. With three MACs for an address, hosts also contradict each
        // other.
        const std::string number = std::to_string(10 + Below(20));
        Either().HearThrough(AnyTunnel(),
                             {"198.51.100." + number, "02:00:00:00:0" + std::to_string(Below(3)) + ":" + number});
    }

    void ChangeTunnels()
    {
        TunnelService &tunnels = Either().tunnels;
        // Values 0 to 2 take something away or restart the service, and 3 to 5 add a tunnel, so
        // half of the changes are additions.
        const int change = Below(6);
        if (change == 0) {
            tunnels.Remove(AnyTunnel());
        } else if (change == 1) {
            tunnels.RemoveVni(AnyTunnel(), VNI);
        } else if (change == 2) {
            tunnels.Restart();
        } else {
            tunnels.Add(AnyTunnel());
        }
    }

    void ChangeGateway()
    {
        Gateway &device = Either();
        const bool isUp = !Sometimes(3);
        // The interface has two states, the one of the link and the one in its attributes. Both
        // are changed together.
        device.interfaces.SetState(device.gateway.ifIndex, isUp);
        device.interfaces.Set({.ifIndex = device.gateway.ifIndex}, ARP_IFM_ATTR_INFO_STATE, Wire().U32(isUp));
        board::Run();
    }

    void ChangePair()
    {
        // Whether there is a pair and a peer link is drawn once for both devices, but the MTU
        // separately for each, and it may be as small as 0.
        const bool isPair = !Sometimes(3), hasPeerLink = !Sometimes(3);
        for (Gateway *device : {&both.left, &both.right}) {
            device->mtu = Sometimes(2) ? 1500 : static_cast<uint16_t>(Below(150));
            device->SetPair(isPair);
            device->SetPeerLink(hasPeerLink);
        }
    }

    void Fail()
    {
        Gateway &device = Either();
        device.loses = Below(4);
        // One allocation fails, after up to four that still succeed, so the failure hits different
        // places in whatever comes next.
        device.Refuse({.call = "ZEL_Malloc_F", .skip = static_cast<uint32_t>(Below(5)), .times = 1});
    }

    void Wait()
    {
        // Some waits last up to about 33 minutes, long enough for slow timers, and the others stay
        // below five seconds, so that events also fall into unfinished exchanges.
        Device::Pass(std::chrono::milliseconds(Sometimes(4) ? Below(2'000'000) : Below(5000)));
    }

    void Step()
    {
        // The weights add up to 22, so a host speaks in 7 of 22 steps on average and a failure is
        // set up in 2 of 22.
        static constexpr struct {
            int weight;
            void (GatewayLife::*step)();
        } EVENTS[] = {
            {7, &GatewayLife::Speak},      {6, &GatewayLife::ChangeTunnels}, {2, &GatewayLife::ChangeGateway},
            {2, &GatewayLife::ChangePair}, {2, &GatewayLife::Fail},          {3, &GatewayLife::Wait},
        };
        (this->*Draw(EVENTS).step)();
    }

    Gateways both;
};

TEST(Gateways, AgreeAfterWhateverHappened)
{
    GatewayLife life(Seed());
    for (uint32_t step = Setting("ARP_TEST_STEPS", 500); step > 0; step--) {
        life.Step();
    }
    auto &[left, right] = life.both;
    // Everything the events may have broken is put right on both devices: refused calls, lost
    // messages, the MTU, the peer link, the pair, the interface and the two tunnels.
    for (Gateway *device : {&left, &right}) {
        device->Allow();
        device->loses = 0;
        device->mtu = 1500;
        device->SetPeerLink(true);
        device->SetPair(true);
        device->interfaces.SetState(device->gateway.ifIndex, true);
        device->tunnels.Add(TUNNEL);
        device->tunnels.Add(TUNNEL6);
    }
    Device::Pass(10min);
    // The numbers 98 and 99 lie outside the range that Speak uses, so these hosts can't be known
    // from before. Each is heard by one device and through another tunnel, and both devices must
    // know both.
    const Host one{"198.51.100.98", "02:00:00:00:00:98"}, other{"198.51.100.99", "02:00:00:00:00:99"};
    left.HearThrough(TUNNEL, one);
    right.HearThrough(TUNNEL6, other);
    Device::Pass(2s);
    for (Gateway *device : {&left, &right}) {
        EXPECT_EQ(device->VniOf(one), VNI);
        EXPECT_EQ(device->VniOf(other), VNI);
        EXPECT_EQ(device->Channel().active.requests.count, 0u);
        device->ExpectCleanEnd();
    }
}

}  // namespace

// Bridge domains under everything that can happen to them, in any order.

#include <random>

#include "bookkeeping.h"
#include "chance.h"
#include "host_distributor.h"
#include "overlay/arp_bas_nvo3.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "table/arp_bas_vr.h"
#include "tunnel_service.h"

namespace {

using namespace lab;

const std::string IPV6_END = "20010db800000000000000000000000";  // all but the last digit

/// Counts the hosts of a bridge domain anew. Tells the first thing that is wrong, or nothing.
std::string CheckHosts(ARP_COMP_CB *ctx)
{
    size_t inBridgeDomains = 0;
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (const ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr.bds)) {
            // Indexed by ArpType, which must stay below 4. Types 0, 1 and 3 have a counter in the
            // domain to compare with; type 2 is counted here but not compared.
            uint32_t kinds[4] = {};
            for (const ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd.stBSuppTree)) {
                kinds[host.ArpType]++;
                inBridgeDomains++;
                const ARP_BSUPP_MAC_NODE *group = ARP_NVO3_RARP_FindHostNode(&bd, host.MacAddr);
                // A host is linked to the group of its MAC exactly as long as it isn't marked for
                // deletion, and for a linked host the lookup by MAC must find a group. A marked
                // host may still be in the tree, but no longer in a group.
                if (host.macLink.Linked() != (host.deleteMark == 0) || (host.macLink.Linked() && !group)) {
                    return "a host is not among those of its MAC";
                }
                // Among hosts that aren't marked, the age timer runs for local ones and for no
                // others. Marked hosts are left out, as their timers may be in either state.
                if (host.deleteMark == 0 && ARP_NVO3_BSUPP_IsL2Local(host) != (host.ageTimer.Running())) {
                    return "a host ages that shouldn't, or doesn't";
                }
            }
            if (kinds[0] != bd.dynamicCount || kinds[1] != bd.staticCount || kinds[3] != bd.redirectCount) {
                return "a bridge domain counts its hosts wrongly";
            }
        }
    }
    // Just the excess is an error: the set of all hosts may hold more than the domains do, but
    // never fewer. The general check of the books runs last, when the hosts are in order.
    return inBridgeDomains > ctx->suppHosts->hosts.count ? "a host is missing among all" : CheckBookkeeping(ctx);
}

TEST(BridgeDomains, KeepTheirBooksThroughAnyTrouble)
{
    // One generator serves all three products, so a failure comes back with the same seed only if
    // the run starts from the first product. Adding an event or a draw changes everything that
    // follows it.
    std::mt19937 generator(Seed());
    const auto below = [&](uint32_t limit) { return static_cast<uint32_t>(generator() % limit); };
    const auto host = [&] {
        const std::string number = std::to_string(10 + below(20));
        return Host{"192.0.2." + number, "02:00:00:00:00:" + number};
    };

    for (const uint32_t product : {0u, 1u, 5u}) {
        Bridge bridge(product, {ARP_COMP_TYPE_VSTM, ARP_COMP_TYPE_NVO3});
        TunnelService service(bridge);
        HostDistributor elsewhere(bridge);
        bridge.Management().Create(
            ARP_SETTING_TUNNEL_SOURCE,
            settings::TunnelSource{.ip = Ip("198.51.100.1"),
                                   .ipv6 = {0x20, 0x01, 0x0D, 0xB8, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1}});
        const auto end = [&](uint32_t number) {
            return below(3) ? TunnelEnd("198.51.100." + std::to_string(number))
                            : TunnelEnd(static_cast<uint8_t>(number));
        };
        const auto tunnel = [&] {
            // The own end follows the family of the far end, so a tunnel never mixes IPv4 and
            // IPv6. The two VNIs are drawn separately and may be the same one twice.
            const TunnelEnd to = end(2 + below(2));
            const TunnelEnd from = to.isIpv6 ? TunnelEnd(1) : TunnelEnd("198.51.100.1");
            return Tunnel{from, to, {VNI + below(2), VNI + below(2)}, below(4) != 0};
        };
        const Port gateway = bridge.AddInterface({.phyType = ARP_IF_VBDIF});
        const board::Record binding = board::Record(12).U32(0, gateway.ifIndex).U32(4, BD);
        // Each draws its numbers when it is called, not here. Many make no sense at that moment,
        // such as deleting a member that was never added or binding what is already bound, and the
        // device has to bear them. An event that is listed twice is twice as likely.
        const std::function<void()> events[] = {
            [&] {
                bridge.Set({.l2Proxy = below(4) != 0,
                            .suppress = below(2) != 0,
                            .gatewayProxy = below(5) == 0,
                            .discard = below(3) == 0,
                            .rateLimit = below(2) * 1000});
            },
            [&] { bridge.Reset(); },
            [&] { bridge.AddMember(101 + below(3)); },
            [&] {
                bridge.Management().Delete(ARP_SETTING_DOMAIN_MEMBER,
                                           board::Record(13).U32(0, 101 + below(3)).U32(8, BD));
            },
            [&] { bridge.BindVlan(static_cast<uint16_t>(20 + below(2))); },
            [&] { bridge.interfaces.JoinVlan(101 + below(3), static_cast<uint16_t>(20 + below(2)), 2); },
            [&] { bridge.interfaces.LeaveVlan(101 + below(3), static_cast<uint16_t>(20 + below(2))); },
            [&] { bridge.BindVni(VNI + below(2)); },
            [&] { bridge.Management().Delete(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = BD, .vni = VNI}); },
            [&] { bridge.Management().Create(ARP_SETTING_DOMAIN_GATEWAY, binding); },
            [&] { bridge.Management().Delete(ARP_SETTING_DOMAIN_GATEWAY, binding); },
            [&] { bridge.Management().Delete(ARP_SETTING_DOMAIN_DELETION, board::Record(8).U32(0, BD)); },
            [&] { bridge.interfaces.SetState(101 + below(3), below(3) != 0); },
            [&] { bridge.interfaces.SetState(gateway.ifIndex, below(3) != 0); },
            [&] { Device::Pass(std::chrono::seconds(below(400))); },
            [&] {
                const Host told = host();
                // Taken for the far end's family and, with IPv6, for its last digit, which is 2 or
                // 3. That completes IPV6_END to the 32 digits of an address.
                const Tunnel through = tunnel();
                elsewhere.Tell(told.ip, {.mac = told.mac,
                                         .vtep = through.to.isIpv6 ? IPV6_END + std::to_string(through.to.bytes[15])
                                                                   : "198.51.100.2",
                                         .behind = below(2) ? HostDistributor::OutPath(ARP_HOST_REDIRECT) : Wire()});
            },
            [&] { service.Add(tunnel()); },
            [&] { service.Add(tunnel()); },
            [&] { service.Remove(tunnel()); },
            [&] { service.RemoveVni(tunnel(), VNI + below(2)); },
            [&] { service.LoseChange(); },
            [&] { service.Restart(); },
        };
        for (int step = 0; step < 1500; step++) {
            if (below(2)) {
                const Host from = host();
                // Looked up anew at each step, because events delete the domain and unbind its
                // gateway. Packets are handed to the gateway's interface just while the domain has
                // one.
                const bool toGateway = bridge.Find() && bridge.Find()->ifIndex;
                bridge.Say(101 + below(3), below(2) ? Request(from, host().ip) : Reply(from, host()),
                           toGateway ? gateway.ifIndex : 0);
            } else {
                events[below(std::size(events))]();
            }
            // Checking after every step makes the message name the step that broke the books,
            // rather than a later one that stumbled over it.
            ASSERT_EQ(bridge.Run(CheckHosts), "") << "product " << product << ", step " << step;
        }
        // Deleting the whole VR must take its domains and hosts along, whatever state the steps
        // left them in. The minute lets delayed work finish before the search for leftovers.
        bridge.Run([](ARP_COMP_CB *ctx) { ARP_VR_Delete(0, ctx); });
        Device::Pass(1min);
        EXPECT_EQ(bridge.Run(ARP_NVO3_GetFirstBdSupp), nullptr);
        bridge.ExpectCleanEnd();
    }
}

}  // namespace

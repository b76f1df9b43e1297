// Hosts of a bridge domain that reaches them through an M-LAG.

#include "bookkeeping.h"
#include "interface/interface_limits.h"
#include "mlag/pair.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/domain_members.h"
#include "user_manager.h"

namespace {

using namespace lab;

// Takes one host of a bridge domain through the life of its M-LAG, once for each way a domain can
// be attached to its gateway. Left hears the host and right learns of it over the channel. Then
// links and members are taken away and given back, and after each step the test compares where
// both devices place the host: on the M-LAG while their own side can reach it, over the peer link
// when the other side alone can, and nowhere when neither can.
TEST(Domains, HostsFollowTheLinksOfTheirMlag)
{
    for (const DomainKind kind : {SUB_INTERFACE, SUB_INTERFACE_AND_VNI, BOUND_VLAN}) {
        SCOPED_TRACE(kind);
        DomainDevice left(kind, "1", 10, {.partners = {ARP_COMP_TYPE_EUM}}),
            right(kind, "2", 30, {.place = {.pid = 0x08590011, .cid = 0x08590012}});
        UserManager manager(left);  // which has no say over hosts outside its care
        manager.admits = [](auto &) { return false; };
        manager.Start();
        left.other = &right;
        right.other = &left;
        left.Open();
        right.Open();
        Device::Pass(10s);
        const Host host{"198.51.100.7", "02:00:00:00:00:07"};
        // Lets time pass and gives the place on left and then the place on right, such as "peer
        // link, M-LAG".
        const auto places = [&](std::chrono::seconds later) {
            Device::Pass(later);
            return left.Find(host) + ", " + right.Find(host);
        };
        EXPECT_EQ(left.Place({right.ip, right.address.mac}), "peer link");
        // With a bound VLAN the domain itself has no M-LAG port to count, although its hosts are
        // placed on the M-LAG in the same way.
        const uint32_t members = kind == BOUND_VLAN ? 0 : 1;
        EXPECT_EQ(
            left.Run([&](ARP_COMP_CB *ctx) { return ARP_BD_CountMLagPorts(*ARP_BD_GetBD(0, left.bd, ctx), ctx); }),
            members);

        // The limit is set before the host is heard, so the host is counted under it. When it
        // moves to the peer link, the count must be given back, which CheckBookkeeping looks at
        // below.
        left.Run([&](ARP_COMP_CB *ctx) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(left.gateway.ifIndex, ctx);
            ARP_IFNET_SetIfTblLimit(ifnet, 30, DomainDevice::TAG, DomainDevice::TAG, 0, ctx);
        });
        left.HearInDomain(host);
        EXPECT_EQ(places(1s), "M-LAG, M-LAG");

        left.SetMember(false);
        // SetLinks takes the own side first, so the two calls tell the same story from both ends:
        // the link of left is down and that of right is up.
        left.SetLinks(false, true);
        right.SetLinks(true, false);
        EXPECT_EQ(places(3s), "peer link, M-LAG");
        EXPECT_EQ(left.Run(CheckBookkeeping), "");  // no host is left under the limit of the VLAN

        left.SetMember(true);
        left.SetLinks(true, true);
        right.SetLinks(true, true);
        EXPECT_EQ(places(10s), "M-LAG, M-LAG");

        // Here the member leaves the domain while the links of the M-LAG stay up, and that alone
        // must move the host to the peer link on left.
        left.Leave();
        EXPECT_EQ(places(1s), "peer link, M-LAG");
        // Earlier packets are dropped, so that the loop below answers just what left sends after
        // joining again. If left didn't ask, there would be no reply and the host would stay on
        // the peer link.
        left.gateway.TakeSent();
        left.Join();
        Device::Pass(2s);
        for (const Packet &sent : left.gateway.TakeSent()) {  // it is asked whether it is there again
            left.HearInDomain(Reply(host, sent.sender), left.member);
        }
        EXPECT_EQ(places(1s), "M-LAG, M-LAG");

        left.SetLinks(false, false);  // the M-LAG is known to be down before its ports are
        right.SetLinks(false, false);
        left.SetMember(false);
        right.SetMember(false);
        EXPECT_EQ(places(30s), "none, none");
        left.ExpectCleanEnd();
        right.ExpectCleanEnd();
    }
}

}  // namespace

// What a bridge domain makes of the requests and replies of its hosts.

#include "bridge_domain.h"
#include "frame/wire.h"
#include "interface/arp_bas_pv.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_user.h"
#include "security/domain_users.h"
#include "table/arp_bas_vr.h"
#include "tunnel_service.h"
#include "statistics/alarms.h"

namespace {

using namespace lab;
using Texts = std::vector<std::string>;

// As the endings of address and MAC agree, ".8 is at 08, to 07" reads as KNOWN's address and MAC,
// told to ASKER. In most tests STRANGER is the one whom the domain hasn't been told about.
const Host ASKER{"192.0.2.7", "02:00:00:00:00:07"}, KNOWN{"192.0.2.8", "02:00:00:00:00:08"},
    STRANGER{"192.0.2.9", "02:00:00:00:00:09"};
constexpr uint32_t PORT = 101, OTHER_PORT = 102;

TEST(BridgeDomainPackets, RequestsAreFloodedForwardedOrDropped)
{
    // Each case asks first for a host that was announced and then for one that wasn't. Suppressing
    // turns the first request into a unicast to 08 and floods the second; discarding drops the
    // second instead. Without a VNI both are flooded, although KNOWN was announced.
    const struct {
        const char *what;
        Settings settings;
        bool hasVni;
        Texts forKnown, forStranger;
    } cases[] = {
        {"without a VNI", {.suppress = true}, false, {"who has .8, to all but 101"}, {"who has .9, to all but 101"}},
        {"suppressing", {.suppress = true}, true, {"who has .8, to 08"}, {"who has .9, to all but 101"}},
        {"discarding", {.discard = true}, true, {"who has .8, to 08"}, {}},
        {"only a gateway that isn't there", {.suppress = true, .gatewayProxy = true}, true, {}, {}},
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        Bridge bridge;
        bridge.Set(test.settings);
        if (test.hasVni) {
            bridge.BindVni();
        }
        bridge.Announce(KNOWN);
        bridge.Say(PORT, Request(ASKER, KNOWN.ip));
        EXPECT_EQ(bridge.Heard(), test.forKnown);
        bridge.Say(PORT, Request(ASKER, STRANGER.ip));
        EXPECT_EQ(bridge.Heard(), test.forStranger);
        const ARP_BD_PKT_STAT &count = bridge.Find()->pktStat;
        EXPECT_EQ(count.uiRcvPktCnt, 2u);
        EXPECT_EQ(count.uiSndPktCnt, test.forKnown.size() + test.forStranger.size());
        // Whatever wasn't sent must be counted as dropped, under one of two counters. When
        // discarding, one of the two packets is sent and one dropped; with the missing gateway
        // none is sent and two are dropped.
        EXPECT_EQ(count.uiDiscardCnt + count.uiDropUnknownCnt, 2 - count.uiSndPktCnt);
        bridge.ExpectCleanEnd();
    }
}

TEST(BridgeDomainPackets, AnnouncementsReachAll)
{
    Bridge bridge;
    // A gratuitous packet asks for its sender's own address. Treated like other requests, it would
    // be sent to a single host or discarded as unknown, and the others would never hear the
    // announcement.
    bridge.Set({.suppress = true, .discard = true});
    bridge.BindVni();
    bridge.Say(PORT, Gratuitous(ASKER));
    EXPECT_EQ(bridge.Heard(), Texts{"who has .7, to all but 101"});
    EXPECT_EQ(bridge.Find()->pktStat.uiSndGratuitousCnt, 1u);
}

TEST(BridgeDomainPackets, InspectionComesBeforeAnythingIsPassedOnOrAnswered)
{
    // Three ways in which a packet could be passed on or answered. Inspection has to come first in
    // all of them, so the same packets are tried in each.
    const std::pair<const char *, Settings> domains[] = {
        {"suppressing", {.suppress = true, .inspection = 1}},
        {"proxying", {.l2Proxy = true, .inspection = 1}},
        {"answering as the gateway", {.suppress = true, .gatewayProxy = true, .inspection = 1}},
    };
    for (const auto &[what, settings] : domains) {
        SCOPED_TRACE(what);
        Bridge bridge;
        bridge.Set(settings);
        bridge.BindVni();
        bridge.AddMember(PORT);
        const Port gateway = bridge.AddGateway();
        bridge.Announce(KNOWN);
        // Makes ASKER a known user of the domain: its MAC, BD and its address are in the message.
        // The three zeros that follow stand where the next test puts the VNI and the two tunnel
        // ends.
        const Wire user =
            Wire().U32(0).Raw({2, 0, 0, 0, 0, 7}).U16(0).U32(BD).U32(0).U32(Ip(ASKER.ip)).U16(1).U16(0).U16(37).U16(12);
        const Wire withoutTunnel = Wire(user).U32(0).U32(0).U32(0);
        bridge.Run([&](ARP_COMP_CB *ctx) {
            return ARP_USER_ProcAddBdUsrMsg({withoutTunnel.data(), withoutTunnel.size()}, ctx);
        });
        bridge.Heard();
        // The counterpart to the forged packets: what the known user says gets exactly one
        // reaction, so the silence below comes from inspection and not from a domain that is
        // silent anyway.
        bridge.Say(PORT, Request(ASKER, KNOWN.ip), gateway.ifIndex);
        EXPECT_EQ(bridge.Heard().size(), 1u);
        const Host forger{ASKER.ip, STRANGER.mac};
        // The forger has the user's address with a foreign MAC, in a request, a reply and an
        // announcement, and asking for a known and an unknown host. STRANGER's own request is
        // there because a sender who is no user at all must fail as well.
        for (const Packet &forged : {Request(forger, KNOWN.ip), Reply(forger, KNOWN), Gratuitous(forger),
                                     Request(STRANGER, KNOWN.ip), Request(forger, STRANGER.ip)}) {
            bridge.Say(PORT, forged, gateway.ifIndex);
            EXPECT_EQ(bridge.Heard(), Texts{}) << forged;
        }
    }
}

TEST(BridgeDomainPackets, InspectionFloodsWhatKnownUsersSayInTheirTunnel)
{
    constexpr uint16_t TUNNEL = 14;
    constexpr uint8_t VXLAN4 = 39;
    Bridge bridge(0, {ARP_COMP_TYPE_NVO3});
    TunnelService service(bridge);
    // Both tunnels exist and carry the VNI. A packet from .3 can therefore fail just because the
    // user is bound to the tunnel from .2.
    service.Add({"198.51.100.1", "198.51.100.2", {VNI}});
    service.Add({"198.51.100.1", "198.51.100.3", {VNI}});
    bridge.Set({.inspection = 1});
    bridge.BindVni();
    bridge.Run([](ARP_COMP_CB *ctx) { return ARP_VR_SearchOrCreateVrNode(0, ctx)->VtepIP = Ip("198.51.100.1"); });
    bridge.AddMember(PORT);
    Wire user = Wire().U32(0).Raw({2, 0, 0, 0, 0, 7}).U16(0).U32(BD).U32(0).U32(Ip(ASKER.ip)).U16(1).U16(0);
    // The user is bound to the VNI and to both ends, the own end first. The packet in say() has
    // them the other way round, the sending end first, as it comes from the far side.
    user.U16(37).U16(12).U32(VNI).U32(Ip("198.51.100.1")).U32(Ip("198.51.100.2"));
    bridge.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_ProcAddBdUsrMsg({user.data(), user.size()}, ctx); });
    const auto say = [&](const lab::Host &host, uint8_t tunnelEnd) {
        board::Packet &buffer = Port(bridge, PORT).Queue(Request(host, KNOWN.ip));
        buffer.Common().receiveIfIndex = 0;  // only the port is known
        buffer.Common().vlanOrBdId = BD;
        // vlanOrBdId holds either kind of number, and the link kind says that this one is a
        // domain. SayInVlan() further down leaves it alone and so means the VLAN.
        buffer.Common().linkKind = ARP_LINK_KIND_BD;
        const auto tunnel = board::Record().U8(8, VXLAN4).U32(16, 1).U32(20, VNI);
        buffer.AddLink(TUNNEL, 52, board::Record(tunnel).Raw(24, {198, 51, 100, tunnelEnd, 198, 51, 100, 1}));
        board::Run();
        return bridge.Heard();
    };
    EXPECT_EQ(say(ASKER, 2), Texts{"who has .8, to all but 101"});
    EXPECT_EQ(say(ASKER, 3), Texts{});
    EXPECT_EQ(say(STRANGER, 2), Texts{});
    bridge.ExpectCleanEnd();
}

TEST(BridgeDomainPackets, TheGatewayAnswersBetweenHostsOfItsNetworks)
{
    Bridge bridge;
    bridge.Set({.suppress = true, .gatewayProxy = true});
    const Port gateway = bridge.AddGateway();
    bridge.AddMember(PORT);
    bridge.Heard();
    // Asker and target must both be in the gateway's networks for it to answer in the target's
    // place. The two cases with 203.0.113 addresses break this from one side each, and they are
    // the two discards counted below.
    const struct {
        const char *what;
        Packet packet;
        Texts heard;
    } cases[] = {
        {"a host", Request(ASKER, KNOWN.ip), {".8 is at 01, to 07"}},
        {"a host elsewhere", Request(ASKER, "203.0.113.8"), {}},
        {"a host that comes from elsewhere", Request({"203.0.113.7", ASKER.mac}, KNOWN.ip), {}},
        {"the gateway", Request(ASKER, "192.0.2.1"), {".1 is at 01, to 07"}},  // as any interface does
    };
    for (const auto &test : cases) {
        SCOPED_TRACE(test.what);
        bridge.Say(PORT, test.packet, gateway.ifIndex);
        EXPECT_EQ(bridge.Heard(), test.heard);
    }
    // The answer for the gateway's own address isn't counted as a proxy reply, so one of the two
    // answers is.
    EXPECT_EQ(bridge.Find()->pktStat.uiGwProxyReplyCnt, 1u);
    EXPECT_EQ(bridge.Find()->pktStat.uiDiscardCnt, 2u);
}

TEST(BridgeDomainPackets, OnlyTheVrrpMasterIsTheGateway)
{
    constexpr uint8_t GROUP = 7;
    Bridge bridge;
    bridge.Set({.suppress = true, .gatewayProxy = true});
    const Port gateway = bridge.AddGateway();
    bridge.AddMember(PORT);
    bridge.Management().Create(
        ARP_SETTING_VRRP_ADDRESS,
        settings::VrrpAddress{.ifIndex = gateway.ifIndex, .group = GROUP, .ip = Ip("192.0.2.100")});
    bridge.Heard();
    // The group address is configured, but the gateway isn't master yet, so it stays silent and
    // the request is discarded. That is the one discard expected at the end.
    bridge.Say(PORT, Request(ASKER, KNOWN.ip), gateway.ifIndex);
    EXPECT_EQ(bridge.Heard(), Texts{});
    bridge.interfaces.Set({.ifIndex = gateway.ifIndex}, ARP_IFM_ATTR_VRRP_IP,
                          Wire().U32(Ip("192.0.2.100")).U8(GROUP).U8(0).U16(0));
    board::Run();
    bridge.Heard();
    bridge.Say(PORT, Request(ASKER, KNOWN.ip), gateway.ifIndex);
    // The two 07 are different MACs. The first belongs to the VRRP group, whose virtual MAC ends
    // in the group number, here 7; the second is ASKER's.
    EXPECT_EQ(bridge.Heard(), Texts{".8 is at 07, to 07"});  // the group's MAC
    EXPECT_EQ(bridge.Find()->pktStat.uiDiscardCnt, 1u);
}

TEST(BridgeDomainPackets, TheProxyLearnsHostsAndAnswersForThem)
{
    Bridge bridge;
    bridge.Set({.l2Proxy = true});
    bridge.AddMember(PORT);
    bridge.AddMember(OTHER_PORT);
    bridge.Announce(STRANGER);
    // Asking makes ASKER known on PORT, but nobody knows KNOWN yet, so the request is flooded.
    // KNOWN's reply is passed on and teaches the domain where KNOWN is. From then on the proxy
    // answers the same request itself.
    bridge.Say(PORT, Request(ASKER, KNOWN.ip));
    EXPECT_EQ(bridge.Heard(), Texts{"who has .8, to all but 101"});
    bridge.Say(OTHER_PORT, Reply(KNOWN, ASKER));
    EXPECT_EQ(bridge.Heard(), Texts{".8 is at 08, to 07"});
    bridge.Say(PORT, Request(ASKER, KNOWN.ip));
    EXPECT_EQ(bridge.Heard(), Texts{".8 is at 08, to 07"});
    bridge.Say(OTHER_PORT, Request(KNOWN, STRANGER.ip));
    EXPECT_EQ(bridge.Heard(), Texts{".9 is at 09, to 08"});

    EXPECT_EQ(bridge.Host(KNOWN.ip)->uiOutIfIndex, OTHER_PORT);
    EXPECT_EQ(bridge.Host(STRANGER.ip)->ucHostType, ARP_HOST_REMOTE);
    // The same text was heard twice, but the first time it was KNOWN's own reply passed on. The
    // proxy answered the second request for KNOWN and the one for STRANGER, which makes two.
    EXPECT_EQ(bridge.Find()->pktStat.uiL2ProxyReplyCnt, 2u);
    bridge.ExpectCleanEnd();
}

TEST(BridgeDomainPackets, TheProxyKeepsAHostWhoseAddressComesWithoutAMac)
{
    Bridge bridge;
    bridge.Set({.l2Proxy = true});
    bridge.AddMember(PORT);
    bridge.AddMember(OTHER_PORT);
    const Port gateway = bridge.AddGateway();
    bridge.Say(OTHER_PORT, Request(KNOWN, "192.0.2.99"), gateway.ifIndex);
    bridge.Heard();
    // KNOWN's address arrives on another port, with no MAC. Learning that would replace the good
    // entry, and the proxy would then answer ASKER with an unusable MAC. The last request shows
    // that 08 is still there.
    bridge.Say(PORT, Request({KNOWN.ip, NO_MAC}, "192.0.2.99"), gateway.ifIndex);
    EXPECT_EQ(bridge.Heard(), Texts{});
    bridge.Say(PORT, Request(ASKER, KNOWN.ip), gateway.ifIndex);
    EXPECT_EQ(bridge.Heard(), Texts{".8 is at 08, to 07"});
}

/// Where switches forward by their hardware, the asker reaches a host on its own port without help.
TEST(BridgeDomainPackets, OnSomeProductsThePortOfTheAskerIsNotProxied)
{
    constexpr uint32_t SWITCH = 5;
    // KNOWN and ASKER are on the same port. The first product answers from what it has learnt,
    // while the other floods the request to all ports but that one.
    for (const uint32_t product : {0u, SWITCH}) {
        Bridge bridge(product);
        bridge.Set({.l2Proxy = true});
        bridge.AddMember(PORT);
        bridge.Say(PORT, Request(KNOWN, "192.0.2.99"));
        bridge.Heard();
        bridge.Say(PORT, Request(ASKER, KNOWN.ip));
        EXPECT_EQ(bridge.Heard(), Texts{product == SWITCH ? "who has .8, to all but 101" : ".8 is at 08, to 07"});
    }
}

/// Where the hardware floods, announcements and replies need no help.
TEST(BridgeDomainPackets, OnSomeProductsOnlyRequestsAreHandled)
{
    constexpr uint32_t FLOODS = 1;
    Bridge bridge(FLOODS);
    bridge.Set({.l2Proxy = true});
    bridge.AddMember(PORT);
    bridge.AddMember(OTHER_PORT);
    // Neither of these two packets is passed on, yet they aren't ignored: the first is how the
    // domain gets to know ASKER, and the answer to KNOWN's request below depends on it.
    bridge.Say(PORT, Gratuitous(ASKER));
    bridge.Say(OTHER_PORT, Reply(KNOWN, ASKER));
    EXPECT_EQ(bridge.Heard(), Texts{});
    bridge.Say(OTHER_PORT, Request(KNOWN, ASKER.ip));
    bridge.Say(OTHER_PORT, Request(KNOWN, STRANGER.ip));
    EXPECT_EQ(bridge.Heard(), (Texts{".7 is at 07, to 08", "who has .9, to all but 102"}));
}

/// Who claims the gateway's address gets nothing forwarded any more.
TEST(BridgeDomainPackets, AreNotForwardedForImpostors)
{
    Bridge bridge;
    bridge.Set({.suppress = true});
    const Port gateway = bridge.AddGateway();
    bridge.AddMember(PORT);
    bridge.Run([](ARP_COMP_CB *ctx) { ARP_VR_GetVrNode(0, ctx)->DupMacEnable = 1; });
    bridge.Heard();
    const std::string impostor = "02:00:00:00:00:66";
    // Claiming .1 marks the MAC 66. The next packet has an innocent address but the same MAC, and
    // it is dropped; ASKER's is still flooded. What the claim itself sets off is taken away first,
    // as it isn't the subject here.
    bridge.Say(PORT, Request({"192.0.2.1", impostor}, KNOWN.ip), gateway.ifIndex);
    bridge.Heard();
    bridge.Say(PORT, Request({"192.0.2.66", impostor}, KNOWN.ip), gateway.ifIndex);
    EXPECT_EQ(bridge.Heard(), Texts{});
    bridge.Say(PORT, Request(ASKER, KNOWN.ip), gateway.ifIndex);
    EXPECT_EQ(bridge.Heard(), Texts{"who has .8, to all but 101"});
    EXPECT_EQ(bridge.Find()->pktStat.uiDiscardCnt, 1u);
}

/// A VLAN that has the number of the domain, on the same ports, has nothing else to do with it.
struct SameNumber : testing::Test {
    const Host inVlan{"198.51.100.7", "02:00:00:00:00:17"};
    Bridge bridge;
    // Members are initialized in the order of their declaration, so bridge must stay above this
    // line. The comma expression makes both ports members of the domain before the gateway is
    // added to it.
    Port gateway = (bridge.AddMember(PORT), bridge.AddMember(OTHER_PORT), bridge.AddGateway());
    Port vlanIf = bridge.AddInterface({.address = "198.51.100.1/24", .phyType = ARP_IF_VLANIF});

    SameNumber()
    {
        // BD serves as the number of the VLAN here. The ports then forward in both the VLAN and
        // the domain, which makes any mix-up of the two numbers visible.
        bridge.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = BD});
        bridge.interfaces.JoinVlan(PORT, BD, ARP_PV_FORWARDING);
        bridge.interfaces.JoinVlan(OTHER_PORT, BD, ARP_PV_FORWARDING);
        Device::Pass(1s);
        bridge.Heard();
    }

    void SayInDomain(uint32_t port = PORT)
    {
        bridge.Say(port, Request(ASKER, "192.0.2.1"), gateway.ifIndex);
    }

    void SayInVlan(uint32_t port = PORT)
    {
        // The packet is changed after it is queued but before the board runs. The VLAN interface
        // receives it, and the link kind is left as it is, so BD is taken as a VLAN number.
        board::Packet &buffer = Port(bridge, port).Queue(Request(inVlan, "198.51.100.1"));
        buffer.Common().receiveIfIndex = vlanIf.ifIndex;
        buffer.Common().vlanOrBdId = BD;
        board::Run();
    }
};

TEST_F(SameNumber, HostsOfADomainStayWhenTheirPortLeavesTheVlan)
{
    SayInDomain();
    EXPECT_TRUE(bridge.Entry(ASKER.ip));
    // VLAN and domain share the number, so a cleanup that compared nothing but port and number
    // would take the domain's host along.
    bridge.interfaces.LeaveVlan(PORT, BD);
    Device::Pass(1s);
    EXPECT_TRUE(bridge.Entry(ASKER.ip));
}

TEST_F(SameNumber, PortsThatAreBlockedInTheVlanBringNothingIntoIt)
{
    bridge.Set({.suppress = true});  // its own packets are wanted from every port
    bridge.Management().Set(ARP_SETTING_FAST_REPLY_VLAN, board::Record(24).U16(4, BD).U32(16, 900));
    // OTHER_PORT joins once more, this time as blocked, while PORT goes on forwarding. The same
    // packet must have no effect from the first and exactly one from the second: the comparison
    // gives 0 or 1.
    bridge.interfaces.JoinVlan(OTHER_PORT, BD, ARP_PV_DOWN);
    Device::Pass(1s);
    for (const uint32_t port : {OTHER_PORT, PORT}) {
        bridge.Heard();
        Port(bridge, port).Queue(Request(inVlan, "198.51.100.9")).Common().vlanOrBdId = BD;
        board::Run();
        EXPECT_EQ(bridge.Heard().size(), port == PORT) << port;
    }
}

TEST_F(SameNumber, TheRateOfADomainLeavesTheVlanAlone)
{
    constexpr uint32_t LIMIT = 2, REQUESTS = 5;
    bridge.Set({.rateLimit = LIMIT});
    // The VLAN goes first with all five requests, and all are answered. If they counted against
    // the domain's limit of 2, answers would be missing here already. The domain then gets 2 of
    // its 5.
    for (uint32_t i = 0; i < REQUESTS; i++) {
        SayInVlan();
    }
    EXPECT_EQ(bridge.Heard().size(), REQUESTS);
    for (uint32_t i = 0; i < REQUESTS; i++) {
        SayInDomain();
    }
    EXPECT_EQ(bridge.Heard().size(), LIMIT);
}

TEST_F(SameNumber, HostsOfADomainMoveToAPortWhoseVlanIsFull)
{
    // The limit holds for OTHER_PORT in the VLAN numbered BD, and one VLAN host is enough to reach
    // it. The domain's host must still be able to move there, as it isn't in that VLAN.
    bridge.Management().Create(ARP_SETTING_IF_LIMIT,
                               board::Record(24).U32(0, OTHER_PORT).U32(4, 1).U16(8, BD).U16(10, BD));
    SayInVlan(OTHER_PORT);
    SayInDomain(PORT);
    Device::Pass(5s);
    SayInDomain(OTHER_PORT);
    EXPECT_EQ(bridge.Entry(ASKER.ip)->WorkIfIndex, OTHER_PORT);
}

/// A learnt host that is configured elsewhere has moved, and a domain reports that at once.
TEST_F(SameNumber, OnlyHostsOfTheDomainAreReportedAsItsOwnWhenTheyMove)
{
    const auto configure = [&](const Host &host, const Port &interface) {
        // Both hosts were learnt on PORT and are now configured on OTHER_PORT. For the domain's
        // host this single move is reported, without the repeated moves that learnt hosts need;
        // the host in the VLAN gives no report.
        bridge.Management().Create(
            ARP_SETTING_STATIC_HOST,
            settings::StaticHost{
                .ip = Ip(host.ip), .mac = Mac(host.mac), .ifIndex = interface.ifIndex, .port = OTHER_PORT, .vlan = BD});
        return bridge.Journal().Take(ARP_ALARM_HOST_MOVES).size();
    };
    SayInVlan();
    SayInDomain();
    EXPECT_EQ(configure(inVlan, vlanIf), 0u);
    EXPECT_EQ(configure(ASKER, gateway), 1u);
}

}  // namespace

// Requests within a VLAN that the device answers in the name of its hosts.

#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_fastreply.h"
#include "vlan_hosts.h"
#include "management/query_classes.h"
#include "management/command_classes.h"

namespace {

using namespace vlan_hosts;

// Starts each test with fast replies on for VLAN and without a limit that the tests reach: after
// Switch(0, 0) the device still learns several hosts. Hear and HearInRole return what left because
// of one packet, Show what the device believes.
struct FastReply : VlanHosts {
    FastReply()
    {
        Switch(0, 0);
        device.JoinPorts();
    }

    // Writes the whole setting, so a second call replaces both values on a VLAN that is already
    // running. Tests lean on that: Switch(0, 2) brings in a limit later, and Switch(1, 0) makes
    // the device forget what it heard.
    void Switch(uint32_t learnsNothing, uint32_t maximum)
    {
        device.Management().Set(ARP_SETTING_FAST_REPLY_VLAN,
                                board::Record(24).U16(4, VLAN).U32(12, learnsNothing).U32(16, 900).U32(20, maximum));
    }

    /// Last byte of address, kind and port of what a display lists.
    Texts Show(uint16_t kind)
    {
        Texts texts;
        // The filter in condition 9 has its own numbering, apart from the kinds in the result.
        // Filter 1 brings DHCP users (kind 1) and heard hosts (kind 2) together, while filter 2
        // brings an address that two MACs claim (kind 3) and leaves undisputed hosts out.
        for (const board::Record &record :
             device.Management().Read(ARP_QUERY_FAST_REPLY_VLANS, {{1, 0u}, {2, VLAN}, {9, kind}})) {
            texts.push_back(std::to_string(record.U32(40) & 0xFF) + " kind " + std::to_string(record.U8(50)) + " at " +
                            std::to_string(record.U32(122)));
        }
        return texts;
    }

    /// A packet that its access network gave a role comes in by port 12, for the VLAN's interface if it has one.
    Texts HearInRole(uint8_t role, const Packet &packet, uint32_t ifIndex = 12, bool isFromTunnel = false)
    {
        constexpr uint16_t FLOW_LINK = 18;
        Sent();
        board::Packet &buffer = Port(device, 12).Queue(packet);
        buffer.Common().vlanOrBdId = VLAN;
        buffer.Common().receiveIfIndex = ifIndex;
        if (isFromTunnel) {
            buffer.info[MBUF_INFO_MPLS].U32(0, 1);
        }
        // The role travels as a link on the buffer, not in the ARP packet itself, and has to be
        // there before board::Run handles the buffer.
        buffer.AddLink(FLOW_LINK, 12, board::Record().U32(4, 5).U8(10, role));
        board::Run();
        return Sent();
    }
};

TEST_F(FastReply, AnswersForHostsThatWereHeardBefore)
{
    EXPECT_EQ(Hear(11, Gratuitous(At(7))), Texts{"all: 7 asks for 7 from 07"});
    // The first announcement floods because the host is new; its repetition tells nobody anything
    // new and goes nowhere.
    EXPECT_EQ(Hear(11, Gratuitous(At(7))), Texts{});
    const Packet question = Request(At(8), "10.0.0.7");
    EXPECT_EQ(Hear(12, question), (Texts{"12: 7 answers 8 from 07", "all: 8 asks for 7 from 08"}));  // 8 is new
    EXPECT_EQ(Hear(12, question), Texts{"12: 7 answers 8 from 07"});
    EXPECT_EQ(Hear(12, Request(At(8), "10.0.0.9")), Texts{"all: 8 asks for 9 from 08"});
    EXPECT_EQ(Hear(11, Reply(At(7), At(8))), Texts{"all: 7 answers 8 from 07"});

    Hear(11, Gratuitous(At(9)));
    EXPECT_EQ(Hear(11, Request(At(9), "10.0.0.7")), Texts{});  // both sit at the same port
    // Naming port 11 here lifts the silence towards askers at the host's own port, so the request
    // that got nothing above is now answered.
    device.Management().Create(ARP_SETTING_FAST_REPLY_PORT, board::Record(8).U32(4, 11));
    EXPECT_EQ(Hear(11, Request(At(9), "10.0.0.7")), Texts{"11: 7 answers 9 from 07"});

    // A second MAC for 7 makes the address disputed. The entry stays at port 11 but turns to kind
    // 3, and requests for it flood again instead of being answered.
    EXPECT_EQ(Hear(13, Gratuitous(At(7, 66))), Texts{"all: 7 asks for 7 from 66"});
    EXPECT_EQ(Hear(12, question), Texts{"all: 8 asks for 7 from 08"});  // nobody knows who is right
    EXPECT_EQ(Show(2), Texts{"7 kind 3 at 11"});
    device.ExpectCleanEnd();
}

TEST_F(FastReply, DoesNotAnswerFromWhatTheBoardHeardWhenItWasPrimaryBefore)
{
    Hear(11, Gratuitous(At(7)));
    device.Board().StopPrimary();
    device.Board().BecomePrimary();
    Device::Pass(5s);
    EXPECT_EQ(Show(2), Texts{});
}

TEST_F(FastReply, AnswersForDhcpUsersAndListsThemFirst)
{
    Hear(11, Gratuitous(At(7)));
    Hear(11, Gratuitous(At(5)));
    AddUser(At(7), 11);
    AddUser(At(9), 12);
    // User 7 replaces the heard host 7 instead of counting twice: the users are 7 and 9, which
    // leaves 5 as the one heard host.
    EXPECT_EQ(device.Context()->fastReply->dhcpUsers, 2u);
    EXPECT_EQ(device.Context()->fastReply->snoopedHosts, 1u);
    Hear(11, Gratuitous(At(7)));
    Hear(12, Gratuitous(At(9)));
    EXPECT_EQ(Hear(12, Request(At(9), "10.0.0.7")), Texts{"12: 7 answers 9 from 07"});
    EXPECT_EQ(Hear(13, Request(At(9, 66), "10.0.0.7")), Texts{});  // pretends to be 9

    const Texts all = {"7 kind 1 at 11", "9 kind 1 at 12", "5 kind 2 at 11"};
    EXPECT_EQ(Show(1), all);
    // Reads the same list one record at a time. The option of each answer goes back into the query
    // as the place to go on from, so no host may be skipped or repeated where the DHCP users end
    // and the heard ones begin.
    CMF_ATOM query{
        .classId = ARP_QUERY_FAST_REPLY_VLANS, .conditions = {{1, 0u}, {2, VLAN}, {9, uint16_t{1}}}, .number = 1};
    for (const std::string &expected : all) {
        const CMF_ANSWER page = device.Management().Ask(query);
        ASSERT_EQ(page.records.size(), 1u);
        EXPECT_EQ(std::to_string(page.records[0].U32(40) & 0xFF), expected.substr(0, 1));
        query.option = page.option;
    }

    // A reset forgets heard hosts and keeps DHCP users, so 5 vanishes while 7 and 9 stay. Removing
    // the setting afterwards brings the user count to 0 as well.
    device.Management().Act(ARP_COMMAND_RESET_FAST_REPLY, board::Record(68).U16(4, VLAN));
    EXPECT_EQ(Show(1), (Texts{all[0], all[1]}));
    device.Management().Delete(ARP_SETTING_FAST_REPLY_VLAN, board::Record(24).U16(4, VLAN));
    EXPECT_EQ(device.Context()->fastReply->dhcpUsers, 0u);
    device.ExpectCleanEnd();
}

TEST_F(FastReply, KnowsNoMoreHostsThanAllowed)
{
    Switch(0, 2);
    // With room for two, 5 and 6 get in and 7 is left out; an older host is not pushed out for a
    // newer one.
    for (const int host : {5, 6, 7}) {
        Hear(11, Gratuitous(At(host)));
    }
    EXPECT_EQ(Show(1), (Texts{"5 kind 2 at 11", "6 kind 2 at 11"}));
    Hear(12, Gratuitous(At(5)));
    Switch(1, 0);
    EXPECT_EQ(Show(1), Texts{});
    EXPECT_EQ(device.Context()->fastReply->snoopedHosts, 0u);
    EXPECT_EQ(Hear(11, Gratuitous(At(5))), Texts{"all: 5 asks for 5 from 05"});
}

TEST_F(FastReply, GoesByTheRolesOfAccessNetworksWhereWanted)
{
    // Takes fast replies away before roles are turned on, so that the answers below come from the
    // roles alone.
    device.Management().Delete(ARP_SETTING_FAST_REPLY_VLAN, board::Record(24).U16(4, VLAN));
    device.Management().Set(ARP_SETTING_VLAN, board::Record(18).U16(4, VLAN).U32(14, 1));
    device.JoinPorts();
    AddUser(At(7), 11);
    const Packet question = Request(At(8), "10.0.0.7"), answer = Reply(At(8), At(7));
    // Role 2 gets an answer for a known user and is flooded otherwise. In role 1 an announcement
    // floods, but a request and a reply go nowhere, and a request in role 3 brings nothing either.
    const struct {
        uint8_t role;
        Packet packet;
        Texts sent;
    } cases[] = {
        {2, question, {"12: 7 answers 8 from 07"}},
        {2, Request(At(8), "10.0.0.9"), {"all: 8 asks for 9 from 08"}},
        {2, answer, {"all: 8 answers 7 from 08"}},
        {1, Gratuitous(At(8)), {"all: 8 asks for 8 from 08"}},
        {1, question, {}},
        {1, answer, {}},
        {3, question, {}},
    };
    for (const auto &test : cases) {
        EXPECT_EQ(HearInRole(test.role, test.packet), test.sent) << int{test.role} << " " << test.packet;
    }

    device.Run([](ARP_COMP_CB *ctx) {
        const ARP_VLAN_KEY key = {VLAN, 0};
        const ARP_PKT_HDR probe{
            .usOpCode = ARP_OP_REQUEST, .aucSrcMac = Mac("02:00:00:00:00:08"), .uiDstIp = Ip("10.0.0.7")};
        ARP_LINK_INFO link{.uiWorkIfIndex = 12, .uiFlowId = ARP_NO_FLOW, .ucNetworkRole = 2};
        return ARP_FRPLY_RcvArpPkt_WithRole(ARP_VLAN_GetVlan(&key, ctx), &probe, nullptr, &link, ctx);
    });
    EXPECT_EQ(Sent(), Texts{"all: 7 asks for 7 from 07"});  // the address is taken
}

TEST_F(FastReply, ReachesHostsAtAnyPortAndOnceWhereAnInspectionSteersRequests)
{
    // Inspection, fast replies and roles could each deal with the same request, and all three are
    // on here. One answer or one flood must come out, not one from each.
    device.Management().Create(ARP_SETTING_INSPECTION, settings::Inspection{.vlan = VLAN, .asksOnlyTheHost = true});
    device.Management().Set(ARP_SETTING_VLAN, board::Record(18).U16(4, VLAN).U32(14, 1));
    AddUser(At(7), 11);
    AddUser(At(8), 12);
    Hear(12, Gratuitous(At(8)));
    const Packet question = Request(At(8), "10.0.0.7"), forUnknown = Request(At(8), "10.0.0.9");
    const Texts answer = {"12: 7 answers 8 from 07"}, flood = {"all: 8 asks for 9 from 08"};
    EXPECT_EQ(Hear(12, question), answer);
    EXPECT_EQ(Hear(12, forUnknown), flood);
    EXPECT_EQ(HearInRole(2, question), answer);
    EXPECT_EQ(HearInRole(2, forUnknown), flood);
    HearInRole(2, Gratuitous(At(5)));
    EXPECT_EQ(Show(1).back(), "5 kind 2 at 12") << "who has a role is learnt all the same";
    device.Management().Delete(ARP_SETTING_FAST_REPLY_VLAN, board::Record(24).U16(4, VLAN));
    EXPECT_EQ(HearInRole(2, question), answer);
    EXPECT_EQ(HearInRole(2, forUnknown), flood);
    device.Management().Set(ARP_SETTING_MFF_VLAN, board::Record(32).U16(4, VLAN).U32(28, Ip("10.0.0.1")));
    EXPECT_EQ(HearInRole(2, question), Texts{}) << "users meet through their gateway";
}

TEST_F(FastReply, GoesByRolesOnceWhereTheVlanIsInspectedAndHasAnInterface)
{
    Port gateway = device.AddInterface({.address = "10.0.0.1/24", .phyType = ARP_IF_VLANIF});
    device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = gateway.ifIndex, .vlan = VLAN});
    device.Management().Create(ARP_SETTING_INSPECTION, settings::Inspection{.vlan = VLAN, .dropsUnknown = true});
    device.Management().Set(ARP_SETTING_VLAN, board::Record(18).U16(4, VLAN).U32(14, 1));
    AddUser(At(7), 11);
    AddUser(At(8), 12);
    const auto ask = [&](const std::string &ip) { return HearInRole(2, Request(At(8), ip), gateway.ifIndex); };
    EXPECT_EQ(ask("10.0.0.7"), Texts{"12: 7 answers 8 from 07"});
    EXPECT_EQ(ask("10.0.0.9"), Texts{"all: 8 asks for 9 from 08"});
    EXPECT_EQ(ask("10.0.0.1"), (Texts{"all: 8 asks for 1 from 08", "12: 1 answers 8 from 01"}))
        << "another device may share the address";
    // The VLANs are a bitmap from byte 12 on: VLAN 10, for instance, would be byte 13, bit 2,
    // value 4.
    device.Management().Create(ARP_SETTING_EVN_VLANS, board::Record(524).U32(4, 7).U8(12 + VLAN / 8, 1 << VLAN % 8));
    EXPECT_EQ(HearInRole(2, Reply(At(8), At(7)), gateway.ifIndex, true), Texts{}) << "the tunnel's end flooded it";
    gateway.Down();
    EXPECT_EQ(ask("10.0.0.1"), Texts{"all: 8 asks for 1 from 08"}) << "another one may have taken over";
    device.Management().Delete(ARP_SETTING_INSPECTION, settings::Inspection{.vlan = VLAN});
    device.Management().Delete(ARP_SETTING_FAST_REPLY_VLAN, board::Record(24).U16(4, VLAN));
    EXPECT_EQ(ask("10.0.0.7"), Texts{"12: 7 answers 8 from 07"}) << "users go on without their gateway";
    device.Management().Set(ARP_SETTING_MFF_VLAN, board::Record(32).U16(4, VLAN).U32(28, Ip("10.0.0.1")));
    EXPECT_EQ(ask("10.0.0.7"), Texts{}) << "users meet through their gateway";
}

}  // namespace

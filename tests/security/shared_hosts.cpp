// Services of one VLAN that go by the same hosts: what one does, or its end, is not felt by the others.

#include "security/arp_bas_evn.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_mff.h"
#include "vlan_hosts.h"

namespace {

using namespace vlan_hosts;

// Runs fast reply, forced forwarding and EVN in pairs on one VLAN and checks that each keeps its
// own view of the hosts they share. A test begins services, lets ports hear ARP packets and
// compares the texts of what leaves, or the number of hosts that each service counts. The values
// of this enum also index the settings in End and the result of Counts, so all three must keep the
// same order.
enum Service { FAST_REPLY, FORCED_FORWARDING, EVN };
constexpr uint32_t NETWORK = 1;

/// Users sit at ports 11 and 12, gateways at port 13.
struct SharedHosts : VlanHosts {
    SharedHosts()
    {
        device.Management().Create(ARP_SETTING_MFF_PORT, board::Record(12).U32(0, 13).U32(8, NETWORK));
        device.Management().Create(ARP_SETTING_EVN_HOSTS, board::Record(16).U32(8, 240));
    }

    // Ports join after the setting is made, because the VLAN has to be asked for by some service
    // first. An EVN takes no notice of learnsNothing.
    void Begin(Service service, uint32_t learnsNothing = 0)
    {
        board::Management &management = device.Management();
        if (service == FAST_REPLY) {
            management.Set(ARP_SETTING_FAST_REPLY_VLAN,
                           board::Record(24).U16(4, VLAN).U32(12, learnsNothing).U32(16, 900));
        } else if (service == FORCED_FORWARDING) {
            management.Set(ARP_SETTING_MFF_VLAN,
                           board::Record(32).U16(4, VLAN).U32(20, learnsNothing).U32(28, Ip("10.0.0.1")));
        } else {
            // The VLANs are a bitmap that starts at byte 12: a VLAN 10, for example, would be bit
            // 2 of byte 13. End names the same 7 to delete this record.
            management.Create(ARP_SETTING_EVN_VLANS, board::Record(524).U32(4, 7).U8(12 + VLAN / 8, 1 << VLAN % 8));
        }
        device.JoinPorts();
    }

    // The records hold just what identifies each setting, and the service picks its row by
    // position.
    void End(Service service)
    {
        const std::pair<uint32_t, board::Record> settings[] = {
            {ARP_SETTING_FAST_REPLY_VLAN, board::Record(24).U16(4, VLAN)},
            {ARP_SETTING_MFF_VLAN, board::Record(32).U16(4, VLAN)},
            {ARP_SETTING_EVN_VLANS, board::Record(524).U32(4, 7)}};
        device.Management().Delete(settings[service].first, settings[service].second);
    }

    /// Hosts that each service counts, in all VLANs.
    std::vector<uint32_t> Counts()
    {
        const ARP_COMP_CB *ctx = device.Context();
        return {ctx->fastReply->snoopedHosts, ctx->mff->snoopedHosts, ctx->evn->hostCount};
    }
};

TEST_F(SharedHosts, StayWhileAnyServiceNeedsThem)
{
    for (const Service other : {FAST_REPLY, EVN}) {
        Begin(FORCED_FORWARDING);
        Begin(other);
        Hear(13, Reply(At(1), At(7)));
        Hear(11, Reply(At(7), At(1)));
        Hear(12, Reply(At(8), At(1)));
        // Three hosts were heard, but the gateway counts for neither service, so both stand at 2.
        EXPECT_EQ(Counts()[other], Counts()[FORCED_FORWARDING]);
        End(other);
        EXPECT_EQ(Counts()[other], 0u);
        EXPECT_EQ(Counts()[FORCED_FORWARDING], 2u) << "the gateway is no user";
        // A user who asks for another user gets the gateway's MAC, so traffic between them goes
        // through the gateway. The gateway itself, asking below, is told the user's own MAC.
        EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.8")), Texts{"11: 8 answers 7 from 01"}) << other;
        EXPECT_EQ(Hear(13, Request(At(1), "10.0.0.7")), Texts{"13: 7 answers 1 from 07"}) << other;
        Device::Pass(600s);  // longer than an EVN keeps them
        EXPECT_EQ(Hear(13, Request(At(1), "10.0.0.8")), Texts{"13: 8 answers 1 from 08"}) << other;
        End(FORCED_FORWARDING);
        // Three zeros: with the last service gone no host is left, and the next round starts from
        // nothing.
        EXPECT_EQ(Counts(), std::vector<uint32_t>(3)) << other;
    }
    device.ExpectCleanEnd();
}

TEST_F(SharedHosts, AreBoundAnewWhenTheServiceGoesThatHeldOnToTheirFirstPlace)
{
    Begin(FORCED_FORWARDING);
    Begin(FAST_REPLY);
    Hear(13, Reply(At(1), At(7)));
    Hear(11, Reply(At(7), At(1)));
    Hear(12, Reply(At(7, 17), At(1)));
    // Host 7 was heard first at port 11 and then with MAC 17 at port 12. Once fast reply is gone,
    // the next packet from the new place binds it there: the network port is told of MAC 17 before
    // the user gets its answer.
    End(FAST_REPLY);
    EXPECT_EQ(Hear(12, Request(At(7, 17), "10.0.0.1")), (Texts{"13: 7 asks for 7 from 17", "12: 1 answers 7 from 01"}));
}

TEST_F(SharedHosts, AreNoUsersOfForcedForwardingThatLearnsNone)
{
    Begin(FORCED_FORWARDING, 1);
    Begin(EVN);
    Hear(13, Reply(At(1), At(7)));
    Hear(11, Reply(At(7), At(1)));
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.1")), Texts{});
    Hear(13, Request(At(1), "10.0.0.7"));
    // Addresses 1 and 7 are the two that were heard.
    EXPECT_EQ(Counts()[EVN], 2u) << "the EVN keeps them";
    // A user added from outside needs no learning, so the request that met silence above is now
    // answered.
    AddUser(At(7), 11);
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.1")), Texts{"11: 1 answers 7 from 01"});
}

TEST_F(SharedHosts, AreNoGatewaysAndNoUsersOfDhcpThatSomebodyPretendsToBe)
{
    Begin(EVN);
    Hear(13, Reply(At(1), At(7)));
    Begin(FORCED_FORWARDING);
    // The gateway is already among the snooped hosts when forced forwarding begins, and must not
    // become one of its users for that reason.
    EXPECT_EQ(Counts()[FORCED_FORWARDING], 0u) << "the EVN knew the gateway before";
    Hear(13, Reply(At(1), At(7)));
    AddUser(At(8), 12);
    // The first two claims pretend to be the gateway, the others the DHCP user at port 12, and all
    // come in by port 11.
    for (const Host &claimed : {At(1, 66), At(1, 67), At(8, 66), At(8, 67)}) {
        EXPECT_EQ(Hear(11, Reply(claimed, At(7))), Texts{}) << "the network would believe it";
    }
}

TEST_F(SharedHosts, AreNotShownToOtherUsersByAnInspection)
{
    Begin(FORCED_FORWARDING);
    device.Management().Create(ARP_SETTING_INSPECTION, settings::Inspection{.vlan = VLAN, .asksOnlyTheHost = true});
    Hear(13, Reply(At(1), At(7)));
    Hear(11, Request(At(7), "10.0.0.1"));
    Hear(12, Request(At(8), "10.0.0.1"));
    EXPECT_EQ(Hear(11, Request(At(7), "10.0.0.8")), Texts{"11: 8 answers 7 from 01"});
    // The answer above gave the gateway's MAC, and a reply sent directly from one user to the
    // other is dropped too.
    EXPECT_EQ(Hear(11, Reply(At(7), At(8))), Texts{});
}

TEST_F(SharedHosts, AreAnsweredForOnce)
{
    Begin(FAST_REPLY);
    Begin(EVN);
    Hear(11, Reply(At(7), At(8)));
    Hear(12, Reply(At(8), At(7)));
    // The whole list is compared, so a second answer from the other service would fail here. The
    // same holds for the floods below.
    EXPECT_EQ(Hear(12, Request(At(8), "10.0.0.7")), Texts{"12: 7 answers 8 from 07"});
    EXPECT_EQ(Hear(12, Request(At(8), "10.0.0.9")), Texts{"all: 8 asks for 9 from 08"});
    EXPECT_EQ(Hear(12, Reply(At(8), At(7))), Texts{"all: 8 answers 7 from 08"});
    // A second MAC for address 7 at another port makes the host doubtful, so the request is
    // flooded instead of answered.
    Hear(13, Reply(At(7, 66), At(8)));
    EXPECT_EQ(Hear(12, Request(At(8), "10.0.0.7")), Texts{"all: 8 asks for 7 from 08"}) << "nobody knows who is right";
}

}  // namespace

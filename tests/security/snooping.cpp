// Hosts that a VLAN's features learn from ARP packets, and how such packets travel on.

#include "diagnostics/arp_bas_innerdata_user.h"
#include "diagnostics/show.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "security/vlan_forwarding.h"
#include "switch.h"

namespace {

using namespace lab;

// Checks the hosts that a VLAN learns by snooping and the frames in which it passes ARP packets
// on. The first tests call the snooping functions directly through Enable and Learn, and read the
// result back by address with Known or by MAC with CountWith. They cover moving, aging,
// conflicting claims and the loss of a port, a VR or the VLAN. The others send packets through the
// switch and look at where they went and what headers they carry.
const std::string IP = "192.0.2.7", MAC_A = "02:00:00:00:00:0a", MAC_B = "02:00:00:00:00:0b";

struct Snooping : testing::Test {
    Switch device;

    Snooping()
    {
        // The inspection is what asks for the VLAN, which has to exist before the ports can join
        // it.
        device.Management().Create(ARP_SETTING_INSPECTION, settings::Inspection{.vlan = Switch::VLAN});
        device.JoinPorts();
    }

    // Looks the VLAN up anew for each step, so no test holds a node across time or settings that
    // may remove it.
    template <class Step>
    auto InVlan(Step step)
    {
        return device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_VLAN_KEY key{Switch::VLAN, 0};
            return step(ARP_VLAN_GetVlan(&key, ctx), ctx);
        });
    }

    void Enable(uint32_t agingTime, bool firstWins = false)
    {
        InVlan([&](ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx) {
            return ARP_SNP_Enable(vlan, ARP_SNP_EVN, agingTime, firstWins, ctx);
        });
    }

    uint32_t Learn(const std::string &ip, const std::string &mac, uint32_t port)
    {
        const ARP_USER_MATCH_KEY key{.ipAddr = Ip(ip), .mac = Mac(mac), .vlanId = Switch::VLAN, .portIfIndex = port};
        return InVlan([&](ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx) { return ARP_SNP_AddHost(vlan, &key, ctx); });
    }

    /// MAC and port of a snooped host.
    std::string Known(const std::string &ip)
    {
        const ARP_SNP_HOST *host =
            InVlan([&](ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx) { return ARP_SNP_FindHost(vlan, Ip(ip), ctx); });
        return host ? Text(host->mac) + " " + std::to_string(host->portIfIndex) : "none";
    }

    // Goes by the list kept for each MAC, which must stay in line with the hosts found by address:
    // a MAC without hosts has no node and counts as 0.
    uint32_t CountWith(const std::string &mac)
    {
        const ARP_SNP_MAC_NODE *node = ARP_SNP_MAC_FindHost(device.Vlan()->snooping, Mac(mac));
        return node ? node->hosts.count : 0;
    }
};

TEST_F(Snooping, FollowsAHostThatMovesAndForgetsASilentOne)
{
    EXPECT_EQ(Learn(IP, MAC_A, 11), ARP_SNP_IS_OFF);
    Enable(100);
    EXPECT_EQ(Learn(IP, MAC_A, 99), ARP_RESULT_FAIL);  // no port of the VLAN
    EXPECT_EQ(Learn(IP, MAC_A, 11), 0u);
    EXPECT_EQ(Learn("192.0.2.8", MAC_A, 11), 0u);
    EXPECT_EQ(CountWith(MAC_A), 2u);
    device.Pass(60s);
    // The host moves to another MAC and port, which takes it from MAC_A's list and starts its 100
    // seconds afresh.
    EXPECT_EQ(Learn(IP, MAC_B, 12), 0u);
    EXPECT_EQ(Known(IP), MAC_B + " 12");
    EXPECT_EQ(CountWith(MAC_A), 1u);
    const auto shown = device.Show(ARP_MNT_GetArpSnpUsr, {"192.0.2.8", "10", "0"});
    // Learned 60 seconds ago with 100 to live, this host has 40 left, which is 0x28.
    EXPECT_NE(shown.at(0).find("ExpireTime(s) = 0x28 "), std::string::npos) << shown[0];
    device.Pass(60s);
    EXPECT_EQ(Known("192.0.2.8"), "none");
    EXPECT_EQ(CountWith(MAC_A), 0u);
    EXPECT_EQ(Known(IP), MAC_B + " 12");
    // The moved host is now 120 seconds old and gone; at 60 seconds, one step earlier, it was
    // still there.
    device.Pass(60s);
    EXPECT_EQ(Known(IP), "none");

    // An aging time of 0 means that hosts do not expire.
    Enable(0);
    Learn(IP, MAC_A, 11);
    device.Pass(20min);
    EXPECT_EQ(Known(IP), MAC_A + " 11");
    device.ExpectCleanEnd();
}

TEST_F(Snooping, LetsTheFirstClaimOfAnAddressStandWhereThatIsWanted)
{
    Enable(100, true);
    EXPECT_EQ(Learn(IP, MAC_A, 11), 0u);
    EXPECT_EQ(Learn(IP, MAC_B, 11), ARP_RESULT_FAIL);
    // While the conflict stands even the first owner is turned away, but its entry stays as it
    // was.
    EXPECT_EQ(Learn(IP, MAC_A, 11), ARP_RESULT_FAIL);
    EXPECT_EQ(Known(IP), MAC_A + " 11");
    EXPECT_EQ(device.Vlan()->snooping->conflictCount, 1u);
    // After 110 seconds both the entry and the conflict have run out, so the second MAC may now
    // have the address.
    device.Pass(110s);
    EXPECT_EQ(device.Vlan()->snooping->conflictCount, 0u);
    EXPECT_EQ(Learn(IP, MAC_B, 11), 0u);
    device.ExpectCleanEnd();
}

TEST_F(Snooping, ForgetsTheHostsOfAPortThatLeavesTheVlanAndAllWithTheirVr)
{
    Enable(100);
    Learn(IP, MAC_A, 11);
    Learn("192.0.2.8", MAC_A, 12);
    device.interfaces.LeaveVlan(11, Switch::VLAN);
    board::Run();
    EXPECT_EQ(Known(IP), "none");
    EXPECT_EQ(Known("192.0.2.8"), MAC_A + " 12");
    device.Management().Create(ARP_SETTING_VR_STATE, board::Record(48).U32(36, 2));  // it is down
    EXPECT_EQ(Known("192.0.2.8"), "none");
    // Learns a host again so that the VLAN does not go empty, but with something to clean up.
    Learn("192.0.2.8", MAC_A, 12);
    device.Management().Delete(ARP_SETTING_INSPECTION,
                               settings::Inspection{.vlan = Switch::VLAN});  // with it goes the VLAN
    EXPECT_FALSE(device.Vlan());
    // Well past the aging time of 100 seconds, so anything still waiting for the forgotten hosts
    // would come due here.
    device.Pass(5min);
    device.ExpectCleanEnd();
}

TEST_F(Snooping, PassesPacketsOnInTheFrameTheyCameInOrInOneOfTheirOwn)
{
    constexpr uint16_t FLOOD = 3;
    const Host from{IP, MAC_A};
    Packet wrapped = Request(from, "192.0.2.8");
    // The frame's source differs from the ARP sender, which shows below that the received frame is
    // passed on rather than a new one built from the ARP fields.
    wrapped.from = MAC_B;
    EXPECT_EQ(device.Switched(11, wrapped), "flood but 11");
    EXPECT_EQ(device.LastFrame(), MAC_B + " > " + BROADCAST);
    EXPECT_EQ(device.last.Link(FLOOD).U16(8), Switch::VLAN);
    EXPECT_FALSE(device.last.flags2 & MBUF_FLAG2_LINK_4);
    EXPECT_EQ(device.Switched(11, Reply(from, {"192.0.2.8", MAC_B})), "flood but 11");
    EXPECT_TRUE(device.last.flags2 & MBUF_FLAG2_LINK_4);

    // This request comes without a frame, so one is made for it: from the ARP sender's MAC to
    // broadcast, in contrast to the wrapped packet above.
    const ARP_PKT_HDR request{.usOpCode = ARP_OP_REQUEST, .aucSrcMac = Mac(MAC_A), .uiSrcIp = 1, .uiDstIp = 2};
    InVlan([&](ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx) {
        return ARP_SNP_UniCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, &request, 11, 12, ctx);
    });
    EXPECT_EQ(device.Left(), "to 12");
    EXPECT_EQ(device.LastFrame(), MAC_A + " > " + BROADCAST);
    EXPECT_EQ(device.last.Link(TAG_LINK).U16(4), Switch::VLAN);

    Packet tagged = Request(from, "192.0.2.8");
    tagged.outerVlan = Switch::VLAN;
    tagged.innerVlan = 200;
    device.Switched(11, tagged);
    // The inner tag survives the switching, and next to it stands the port by which the packet
    // came in.
    EXPECT_EQ(device.last.Link(DOUBLE_TAG_LINK).U16(4), 200);
    EXPECT_EQ(device.last.Link(DOUBLE_TAG_LINK).U32(8), 11u);
}

TEST_F(Snooping, LosesOnlyThePacketsThatCannotLeave)
{
    const Packet packet = Request({IP, MAC_A}, "192.0.2.8");
    // Each call is refused once: the first packet is lost without a trace at any port, and the
    // second is flooded as usual.
    for (const char *call : {"MBUF_CreateForControlPacket_fl", "MBUF_TokenAlloc_fl", "MBUF_Send_fl"}) {
        device.Refuse({.call = call});
        EXPECT_EQ(device.Switched(11, packet), "") << call;
        EXPECT_EQ(device.Switched(11, packet), "flood but 11") << call;
    }
    device.ExpectCleanEnd();
}

}  // namespace

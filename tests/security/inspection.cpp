// Inspected VLANs: whose packets pass, and where they go.

#include "access/user_items.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_inspect.h"
#include "security/arp_bas_user.h"
#include "security/domain_users.h"
#include "switch.h"
#include "user_manager.h"

namespace {

using namespace lab;

const Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OTHER{"192.0.2.8", "02:00:00:00:00:08"},
    STATIC{"192.0.2.9", "02:00:00:00:00:09"}, STRANGER{"192.0.2.66", "02:00:00:00:00:66"};
constexpr uint8_t DAI = 1, EAI = 2;

/// HOST has its address from DHCP and sits at port 11, STATIC is bound to port 12, OTHER to none. 14 is trusted.
struct Inspection : testing::Test {
    Switch device;

    // Can be called again within a test to change what is checked: the setting is written anew,
    // but ports, trust and users are set up just once, while the VLAN has no ports yet. items
    // limits what is compared; 0 compares address, MAC and port.
    void Inspect(uint8_t what, uint16_t items = 0)
    {
        device.Management().Create(ARP_SETTING_INSPECTION, settings::Inspection{.vlan = Switch::VLAN,
                                                                                .checks = items,
                                                                                .dropsUnknown = (what & DAI) != 0,
                                                                                .asksOnlyTheHost = (what & EAI) != 0});
        if (device.Vlan()->pvs.count == 0) {
            device.JoinPorts();
            Trust(14);
            AddUser(HOST, 11);
            // Port 0 leaves OTHER bound to no port, so the port that its packets come in by is not
            // held against it.
            AddUser(OTHER, 0);
            const ARP_USER_STA_USR user{.id = {.ipAddr = Ip(STATIC.ip), .portIfIndex = 12, .mac = Mac(STATIC.mac)}};
            device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_AddStaUsr(&user, ctx); });
        }
    }

    void AddUser(const Host &host, uint32_t port)
    {
        const ARP_EUM_USER_ITEM item{
            .mac = Mac(host.mac), .ifIndex = port, .peVid = Switch::VLAN, .ipAddr = Ip(host.ip)};
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_AddOrRenewDynL2Usr(&item, 1, ctx); });
    }

    void Trust(uint32_t port)
    {
        device.Management().Create(ARP_SETTING_TRUSTED_PORT, board::Record(12).U32(0, port).U32(8, 1));
    }
};

TEST_F(Inspection, LetsOnlyKnownUsersThroughAndPassesThemOn)
{
    constexpr uint16_t ADDRESS = 1, MAC = 2, PORT = 4;
    const std::string dropped;
    struct Case {
        const char *what;
        Host from;
        uint32_t port;
        std::string outcome;
        uint16_t items = 0;
    };
    // The outcome names where the packet went: flood but 11 is a flood that spares the port it
    // came in by. HOST at port 12 fails when everything is compared and passes with MAC, which
    // leaves the port out; its address with a foreign MAC passes with PORT. Port 14 lets even
    // STRANGER through, who is bound nowhere, because it is trusted.
    const Case cases[] = {
        {"a user at its port", HOST, 11, "flood but 11"},
        {"at another", HOST, 12, dropped},
        {"where ports are not looked at", HOST, 12, "flood but 12", MAC},
        {"with another's MAC", {HOST.ip, STRANGER.mac}, 11, dropped},
        {"where MACs are not looked at", {HOST.ip, STRANGER.mac}, 11, "flood but 11", PORT},
        {"a user without port", OTHER, 13, "flood but 13"},
        {"a static user at its port", STATIC, 12, "flood but 12"},
        {"at another", STATIC, 11, dropped},
        {"where only the address is looked at", {STATIC.ip, STRANGER.mac}, 11, "flood but 11", ADDRESS},
        {"a stranger", STRANGER, 11, dropped},
        {"behind a trusted port", STRANGER, 14, "flood but 14"},
    };
    for (const Case &test : cases) {
        Inspect(DAI, test.items);
        EXPECT_EQ(device.Switched(test.port, Request(test.from, "192.0.2.200")), test.outcome) << test.what;
    }
    device.ExpectCleanEnd();
}

TEST_F(Inspection, PassesPacketsOnOnceInAnEvnWhetherThatKnowsHostsOrNot)
{
    constexpr uint32_t NO_CACHE = 1, CACHE = 0;
    Inspect(DAI);
    device.Management().Create(ARP_SETTING_EVN_VLANS,
                               board::Record(524).U32(4, 7).U8(12 + Switch::VLAN / 8, 1 << Switch::VLAN % 8));
    const Packet packets[] = {Request(HOST, OTHER.ip), Reply(HOST, OTHER), Gratuitous(HOST)};
    const auto outcomes = [&](bool isFromTunnel) {
        std::string all;
        for (const Packet &packet : packets) {
            // Queued by hand instead of through Switched, because the buffer must carry the mark
            // of a tunnel packet before the device handles it.
            board::Packet &buffer = Port(device, 11).Queue(packet);
            buffer.Common().vlanOrBdId = Switch::VLAN;
            if (isFromTunnel) {
                buffer.info[MBUF_INFO_MPLS].U32(0, 1);
            }
            board::Run();
            all += device.Left() + ", ";
        }
        return all;
    };
    // The setting goes back and forth so that a change in either direction is covered too. What a
    // host sends is passed on once, and what the tunnel brings is not sent on again, whichever way
    // the setting stands.
    for (const uint32_t cache : {NO_CACHE, CACHE, NO_CACHE}) {
        device.Management().Create(ARP_SETTING_EVN_HOSTS, board::Record(16).U32(4, cache).U32(8, 240));
        EXPECT_EQ(outcomes(false), "flood but 11, flood but 11, flood but 11, ") << cache;
        EXPECT_EQ(outcomes(true), ", , , ") << cache;
    }
}

TEST(InspectionByUserManagement, ShutsOutWhoIsNoLongerPushed)
{
    Switch device({.partners = {ARP_COMP_TYPE_EUM}});
    UserManager manager(device);
    device.Management().Create(ARP_SETTING_INSPECTION,
                               settings::Inspection{.vlan = Switch::VLAN, .dropsUnknown = true});
    device.JoinPorts();
    // HOST at port 11, as the user manager puts it on the wire. The fields are written in the
    // order of the calls, so none can move without shifting those behind it.
    Wire user = Wire().U16(4).U16(96).U32(0).Raw({2, 0, 0, 0, 0, 7}).U16(ARP_EUM_USER_DYNAMIC);
    user.U32(11).U16(Switch::VLAN).U16(0).U16(0).U16(0).U32(0).U32(Ip(HOST.ip));
    user.resize(100);
    manager.users = {user};
    manager.Start();
    EXPECT_EQ(device.Switched(11, Request(HOST, OTHER.ip)), "flood but 11");
    // No message says that HOST left. It is merely missing from the next push, and that alone must
    // end its right to send.
    manager.users.clear();
    manager.Push();
    device.Pass(1s);
    EXPECT_EQ(device.Switched(11, Request(HOST, OTHER.ip)), "");
    device.ExpectCleanEnd();
}

TEST_F(Inspection, SendsRequestsOnlyWhereTheirTargetSits)
{
    Inspect(EAI);
    // The target decides here, not the sender: a user's port gets the request, and one for a
    // stranger goes to the trusted port, where unknown hosts may sit. If that is the port it came
    // from, nothing leaves. For a user without port, and for announcements and replies, the packet
    // floods.
    const struct {
        const char *what;
        uint32_t port;
        Packet packet;
        std::string outcome;
    } cases[] = {
        {"for a user", 13, Request(STRANGER, HOST.ip), "to 11"},
        {"for a user at the port it came from", 11, Request(STRANGER, HOST.ip), ""},
        {"for a static user", 13, Request(STRANGER, STATIC.ip), "to 12"},
        {"for a user without port", 13, Request(STRANGER, OTHER.ip), "flood but 13"},
        {"for a stranger", 13, Request(HOST, STRANGER.ip), "to 14"},
        {"for a stranger, from the trusted port", 14, Request(HOST, STRANGER.ip), ""},
        {"an announcement", 13, Gratuitous(HOST), "flood but 13"},
        {"a reply", 13, Reply(HOST, STATIC), "flood but 13"},
    };
    for (const auto &[what, port, packet, outcome] : cases) {
        EXPECT_EQ(device.Switched(port, packet), outcome) << what;
    }
    // Sends it once more to look at the frame itself: though steered to one port, it keeps the
    // asker's MAC as source and broadcast as destination.
    device.Switched(13, Request(STRANGER, HOST.ip));
    EXPECT_EQ(device.LastFrame(), STRANGER.mac + " > " + BROADCAST);
    device.ExpectCleanEnd();
}

TEST_F(Inspection, SendsTheDevicesOwnRequestsThereTooAndUnderItsOwnMac)
{
    const std::string own = "02:00:00:00:00:01";
    const Port vlanIf = device.AddInterface({.mac = own, .phyType = ARP_IF_VLANIF});
    device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = Switch::VLAN});
    Inspect(EAI);
    device.Left();
    const auto ask = [&](const std::string &ip) {
        device.Run([&](ARP_COMP_CB *ctx) {
            // received stands for a packet of STRANGER under way. Its MAC must not end up in the
            // request, which has to carry the interface's own. The pointer must still be there
            // afterwards, and it is cleared before received goes out of scope.
            ARP_LINK_INFO received{.aucSrcMac = Mac(STRANGER.mac), .aucDstMac = Mac(own)};
            ctx->packet->current.link = &received;  // it asks because of a packet that it handles
            ARP_LINK_INFO link{.uiIfIndex = vlanIf.ifIndex, .uiFlowId = ARP_NO_FLOW};
            const uint32_t result = ARP_PROTOCOL_PUB_SendRequestPkt(Ip(ip), &link, ctx);
            EXPECT_EQ(ctx->packet->current.link, &received);
            ctx->packet->current.link = nullptr;
            return result;
        });
        return device.Left();
    };
    EXPECT_EQ(ask(HOST.ip), "to 11");
    EXPECT_EQ(device.LastFrame(), own + " > " + BROADCAST);
    EXPECT_EQ(ask(STRANGER.ip), "to 14");
    EXPECT_EQ(device.LastFrame(), own + " > " + BROADCAST);
}

TEST_F(Inspection, SendsARequestForASuperVlanToTheRightPortOrIntoTheVlansThatAreNotInspected)
{
    constexpr uint16_t SUPER = 5, OPEN = 20, FLOOD_LINK = 3;
    const Port vlanIf = device.AddInterface({.mac = "02:00:00:00:00:01", .phyType = ARP_IF_VLANIF});
    device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = SUPER});
    // One sub-VLAN is inspected and one is not, so a request for HOST goes straight to its port in
    // the first and floods in the second.
    device.Management().Create(ARP_SETTING_SUPER_VLAN,
                               settings::SuperVlan{.vlan = SUPER, .subVlans = {Switch::VLAN, OPEN}});
    const auto ask = [&](uint16_t askersVlan) {
        device.Left();
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_LINK_INFO link{.uiIfIndex = vlanIf.ifIndex, .usOvValue = askersVlan, .uiFlowId = ARP_NO_FLOW};
            return ARP_PROTOCOL_PUB_SendRequestPkt(Ip(HOST.ip), &link, ctx);
        });
        std::string vlans;
        for (const board::Packet &sent : device.Part<board::Packets>().TakeSent()) {
            // A flood link names a VLAN; without it the packet went to a single port, which the
            // Ethernet link holds.
            const board::Record routed = sent.Link(FLOOD_LINK);
            vlans += routed.empty() ? "to " + std::to_string(sent.Link(ETHERNET_LINK).U32(16)) + " "
                                    : "into " + std::to_string(routed.U16(8)) + " ";
        }
        return vlans;
    };
    Inspect(EAI);
    EXPECT_EQ(ask(0), "to 11 into 20 ");
    // The asker's own VLAN is left out: asked from 20, the flood into 20 goes away, and asked from
    // the inspected VLAN, one ordinary flood remains, with 0 in place of a VLAN.
    EXPECT_EQ(ask(OPEN), "to 11 ");
    EXPECT_EQ(ask(Switch::VLAN), "into 0 ");  // to all but the asker's, as without inspection
    device.ExpectCleanEnd();
}

TEST_F(Inspection, TrustsAPortInOneVlanUntilThatIsTakenBack)
{
    Inspect(DAI);
    const auto member = [](uint32_t port, uint16_t vlanId) { return board::Record(10).U32(4, port).U16(8, vlanId); };
    const auto passes = [&](uint32_t port) { return !device.Switched(port, Request(STRANGER, HOST.ip)).empty(); };
    EXPECT_FALSE(passes(13));
    device.Management().Create(ARP_SETTING_TRUSTED_PORT_IN_VLAN, member(13, Switch::VLAN));
    EXPECT_TRUE(passes(13));
    // Trust outlives the membership: it does nothing while the port is out of the VLAN and works
    // again once the port rejoins, without being configured anew.
    device.interfaces.LeaveVlan(13, Switch::VLAN);
    EXPECT_FALSE(passes(13));
    device.JoinPorts();
    EXPECT_TRUE(passes(13));
    device.Management().Delete(ARP_SETTING_TRUSTED_PORT_IN_VLAN, member(13, Switch::VLAN));
    EXPECT_FALSE(passes(13));

    // A port that nobody but this told of yet.
    const auto isKnown = [&] {
        return device.Run([](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(20, ctx) != nullptr; });
    };
    // The setting alone brings port 20 into being, and the port must last as long as one VLAN
    // trusts it: removing the first leaves trust in 30 intact, and removing that one lets the port
    // go.
    device.Management().Create(ARP_SETTING_TRUSTED_PORT_IN_VLAN, member(20, Switch::VLAN));
    device.Management().Create(ARP_SETTING_TRUSTED_PORT_IN_VLAN, member(20, 30));
    device.Management().Delete(ARP_SETTING_TRUSTED_PORT_IN_VLAN, member(20, Switch::VLAN));
    EXPECT_TRUE(device.Run([](ARP_COMP_CB *ctx) { return ARP_INSPECT_IsPVTrust(20, 30, ctx); }));
    device.Management().Delete(ARP_SETTING_TRUSTED_PORT_IN_VLAN, member(20, 30));
    EXPECT_FALSE(isKnown());
    device.Management().Delete(ARP_SETTING_TRUSTED_PORT, board::Record(12).U32(0, 14));
    EXPECT_FALSE(passes(14));
    EXPECT_EQ(device.Switched(14, Request(OTHER, HOST.ip)), "flood but 14");  // it is still a port of the VLAN
    device.Management().Delete(ARP_SETTING_INSPECTION, settings::Inspection{.vlan = Switch::VLAN});
    device.ExpectCleanEnd();
}

TEST_F(Inspection, OfABridgeDomainLooksAtTheTunnelToo)
{
    // The message binds HOST in bridge domain 100 to a tunnel: 5000, 1 and 2 at the end are the
    // identifier and the two tunnel addresses that the link below is compared with.
    const Wire user = Wire()
                          .U32(0)
                          .Raw({2, 0, 0, 0, 0, 7})
                          .U16(0)
                          .U32(100)
                          .U32(5)
                          .U32(Ip(HOST.ip))
                          .U16(1)
                          .U16(0)
                          .U16(37)
                          .U16(12)
                          .U32(5000)
                          .U32(1)
                          .U32(2);
    device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_ProcAddBdUsrMsg({user.data(), user.size()}, ctx); });
    const auto isDropped = [&](const Host &from, uint32_t vni, uint32_t items = 0, uint32_t on = 1) {
        // Calls the check directly with a domain, packet and link made up on the stack, so nothing
        // has to be forwarded. A result other than 0 means drop.
        ARP_BD_NODE bd{.BdId = 100, .uiDaiEnable = on, .uiCheckType = items};
        const ARP_PKT_HDR packet{.aucSrcMac = Mac(from.mac), .uiSrcIp = Ip(from.ip)};
        const ARP_LINK_INFO link{.uiTulEncapId = vni, .uiTnlSrcIp = 1, .uiTnlDstIp = 2};
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_DAI_BD_CheckArpPkt(&bd, &packet, &link, ctx) != 0; });
    };
    EXPECT_FALSE(isDropped(HOST, 5000));
    // 5001 instead of 5000 is a foreign tunnel. ARP_INSPECT_MAC leaves the tunnel out of the
    // comparison and ARP_INSPECT_PORT the MAC, so a tunnel counts here as a port does in a VLAN.
    // With inspection off, even STRANGER gets through.
    EXPECT_TRUE(isDropped(HOST, 5001));
    EXPECT_FALSE(isDropped(HOST, 5001, ARP_INSPECT_MAC));
    EXPECT_TRUE(isDropped({HOST.ip, STRANGER.mac}, 5000));
    EXPECT_FALSE(isDropped({HOST.ip, STRANGER.mac}, 5000, ARP_INSPECT_PORT));
    EXPECT_TRUE(isDropped(STRANGER, 5000));
    EXPECT_FALSE(isDropped(STRANGER, 5000, 0, 0));
}

}  // namespace

// The users that user management tells of: which binding of an address holds, and for how long.

#include "access/arp_bas_eum.h"
#include "access/user_items.h"
#include "diagnostics/arp_bas_innerdata_user.h"
#include "interface/arp_bas_vlan.h"
#include "lab.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_inspect.h"
#include "security/arp_bas_user.h"
#include "security/domain_users.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

constexpr uint16_t VLAN = 10;
const std::string MAC_A = "02:00:00:00:00:0a", MAC_B = "02:00:00:00:00:0b";

// A test names only what matters to it. BROADCAST stands for a binding without a MAC, and port 0
// for one without a port.
struct Binding {
    std::string mac = BROADCAST;
    uint32_t port = 0;
    uint16_t vlanId = VLAN;
    std::string ip = "192.0.2.7";
};

struct Users : testing::Test {
    Device device;
    // Users are stamped with it as they are told, and EndPush forgets those that still carry an
    // older one.
    uint32_t version = 1;

    // MAC and port belong to the identity of a static user. One address can therefore have
    // several, and DeleteStatic must repeat the values that AddStatic was given.
    ARP_USER_STA_ID Id(const Binding &binding)
    {
        return {.vrId = 0,
                .ipAddr = Ip(binding.ip),
                .portIfIndex = binding.port,
                .flowId = ARP_NO_FLOW,
                .mac = Mac(binding.mac),
                .peVid = binding.vlanId};
    }

    void AddStatic(const Binding &binding)
    {
        const ARP_USER_STA_USR user{.id = Id(binding), .version = version};
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_AddStaUsr(&user, ctx); });
    }

    void DeleteStatic(const Binding &binding)
    {
        const ARP_USER_STA_ID id = Id(binding);
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_DelStaUsr(&id, ctx); });
    }

    // Gateways fill the slots from the first one on; slots that are not given stay zero.
    void AddDynamic(const Binding &binding, const std::vector<std::string> &gateways = {})
    {
        ARP_EUM_USER_ITEM item{.mac = Mac(binding.mac),
                               .kind = ARP_EUM_USER_DYNAMIC,
                               .ifIndex = binding.port,
                               .peVid = binding.vlanId,
                               .ipAddr = Ip(binding.ip)};
        for (size_t i = 0; i < gateways.size(); i++) {
            item.gateways[i] = Ip(gateways[i]);
        }
        device.Run([&](ARP_COMP_CB *ctx) { ARP_USER_AddOrRenewDynL2Usr(&item, version, ctx); });
    }

    // Address and VLAN are enough to find a dynamic user. The VLAN is fixed here, so a user of
    // VLAN 11 is out of reach.
    void DeleteDynamic(const std::string &ip)
    {
        const ARP_EUM_DEL_USER_ITEM item{.ipAddr = Ip(ip), .peVid = VLAN};
        device.Run([&](ARP_COMP_CB *ctx) { ARP_USER_DelDynL2Usr(&item, ctx); });
    }

    /// All users were told since the version was raised.
    void EndPush()
    {
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_AgingUsrByVersion(version, ctx); });
    }

    // A static binding that holds for the address is found here as well, although the function is
    // named after dynamic users. The result is null when no binding holds.
    const ARP_USER_DYN_L2_USR *Find(const std::string &ip = "192.0.2.7")
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_FindDynL2Usr(0, VLAN, Ip(ip), ctx); });
    }

    /// MAC and port of the binding that holds for an address.
    std::string Holds(const std::string &ip = "192.0.2.7")
    {
        const ARP_USER_DYN_L2_USR *user = Find(ip);
        return user ? Text(user->inner.mac) + " " + std::to_string(user->inner.portIfIndex) : "none";
    }
};

TEST_F(Users, OfSeveralStaticBindingsTheLastWithAMacHoldsAndADhcpUserComesFirst)
{
    AddStatic({.mac = MAC_A, .port = 3});
    AddStatic({.mac = MAC_B, .port = 2});
    // It comes last but has no MAC, so B on port 2 stays in force.
    AddStatic({.mac = BROADCAST, .port = 9});
    EXPECT_EQ(Holds(), MAC_B + " 2");
    // The holder is chosen anew although the deleted binding was not the one that held: B gives
    // way to A.
    DeleteStatic({.mac = BROADCAST, .port = 9});
    EXPECT_EQ(Holds(), MAC_A + " 3");  // now by the order of the bindings, not by that of their coming

    DeleteDynamic("192.0.2.7");
    EXPECT_EQ(Holds(), MAC_A + " 3") << "it is a static one";
    // The dynamic user hides the static ones without removing them. Telling a static one again
    // does not bring it back to the front; deleting the dynamic one does.
    AddDynamic({.mac = "02:00:00:00:00:dd", .port = 7});
    AddStatic({.mac = MAC_A, .port = 3});
    EXPECT_EQ(Holds(), "02:00:00:00:00:dd 7");
    DeleteDynamic("192.0.2.7");
    EXPECT_EQ(Holds(), MAC_A + " 3");

    DeleteStatic({.mac = MAC_A, .port = 3});
    DeleteStatic({.mac = MAC_B, .port = 2});
    EXPECT_EQ(Holds(), "none");
    device.ExpectCleanEnd();
}

TEST_F(Users, WhoIsNotToldAgainInAPushIsForgotten)
{
    // What each push repeats. The version is read when this is called, so the same users get the
    // newer stamp.
    const auto tell = [&] {
        AddStatic({.mac = BROADCAST, .port = 3, .ip = "192.0.2.8"});
        AddDynamic({.mac = MAC_A, .ip = "192.0.2.9"}, {"192.0.2.1"});
    };
    tell();
    // These three are told in version 1 only. The last one is the sole user of VLAN 11, so the
    // VLAN itself has to go with it.
    AddStatic({.mac = MAC_A, .ip = "192.0.2.10"});
    AddDynamic({.mac = MAC_B, .ip = "192.0.2.11"}, {"192.0.2.1"});
    AddDynamic({.mac = MAC_B, .vlanId = 11, .ip = "192.0.2.11"});
    // Two pushes, so that a user renewed once has to survive the next one too. The loop leaves
    // version at 4.
    for (version = 2; version < 4; version++) {
        tell();
        EndPush();
        EXPECT_EQ(Holds("192.0.2.8"), std::string(BROADCAST) + " 3");
        EXPECT_EQ(Holds("192.0.2.9"), MAC_A + " 0");
        EXPECT_EQ(Holds("192.0.2.10"), "none");
        EXPECT_EQ(Holds("192.0.2.11"), "none");
    }
    EXPECT_FALSE(device.Run([](ARP_COMP_CB *ctx) { return ARP_USER_FindVlan(0, 11, ctx); }));

    // The static user is told again in version 5 and the dynamic one that hides it is not. The end
    // of the push removes the dynamic one, and the static one takes over although it has never
    // held before.
    const Binding hidden{.mac = MAC_A, .port = 3, .ip = "192.0.2.12"};
    AddDynamic({.mac = MAC_B, .port = 7, .ip = "192.0.2.12"});
    AddStatic(hidden);
    EXPECT_EQ(Holds("192.0.2.12"), MAC_B + " 7");
    version++;
    AddStatic(hidden);
    EndPush();
    EXPECT_EQ(Holds("192.0.2.12"), MAC_A + " 3");
    device.ExpectCleanEnd();
}

TEST_F(Users, AreKeptUnderTheFirstOfTheirGateways)
{
    // Empty slots are skipped and the rest move up: the user gets .2, then .1, then zero, and is
    // kept under .2.
    AddDynamic({.mac = MAC_A, .ip = "192.0.2.9"}, {"0.0.0.0", "192.0.2.2", "0.0.0.0", "192.0.2.1"});
    AddDynamic({.mac = MAC_A, .ip = "192.0.2.8"}, {"192.0.2.2"});
    AddDynamic({.mac = MAC_A, .ip = "192.0.2.5"}, {"192.0.2.1"});
    EXPECT_EQ(Find("192.0.2.9")->gateways[1], Ip("192.0.2.1"));
    EXPECT_EQ(Find("192.0.2.9")->gateways[2], 0u);
    // Address of the first user kept under a gateway, or 0 if there is none.
    const auto first = [&](const std::string &gateway) {
        return device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_USER_DYN_L2_USR *user = ARP_USER_GetFirstUsrReferToGw(0, VLAN, Ip(gateway), ctx);
            return user ? user->ipAddr : 0;
        });
    };
    // Both .9 and .8 are kept under .2, and .8 comes first although it was told later.
    EXPECT_EQ(first("192.0.2.2"), Ip("192.0.2.8"));
    // Telling a user again with another gateway moves it, which leaves .9 as the only one under
    // .2.
    AddDynamic({.mac = MAC_A, .ip = "192.0.2.8"}, {"192.0.2.3"});
    EXPECT_EQ(first("192.0.2.2"), Ip("192.0.2.9"));
    DeleteDynamic("192.0.2.9");
    EXPECT_EQ(first("192.0.2.2"), 0u);
    device.ExpectCleanEnd();
}

TEST_F(Users, ArePairedWithWhatTheirPacketsTell)
{
    constexpr uint8_t ADDRESS_ONLY = 1;
    // One user, what its VLAN looks at, and packets in an order that matters, since each can
    // change what the next is compared with. With items 0 both MAC and port are compared.
    struct Step {
        const char *what;
        Binding told;
        bool isStatic;
        uint8_t items;
        std::vector<std::pair<Binding, uint32_t>> packets;
    };
    // The first binding has neither MAC nor port. Port 5 is learnt, the same packet again changes
    // nothing, and port 6 replaces 5. MAC B then counts as a change of MAC and not as wrong,
    // because the MAC was learnt and not bound.
    const Step steps[] = {
        {"nothing is bound: what packets tell is learnt",
         {},
         false,
         0,
         {{{MAC_A, 5}, ARP_USER_RENEWED},
          {{MAC_A, 5}, ARP_USER_UNCHANGED},
          {{MAC_A, 6}, ARP_USER_RENEWED},
          {{MAC_B, 6}, ARP_USER_MAC_CHANGED}}},
        {"all is bound",
         {MAC_A, 5},
         false,
         0,
         {{{MAC_A, 5}, ARP_USER_UNCHANGED}, {{MAC_B, 5}, ARP_USER_WRONG}, {{MAC_A, 6}, ARP_USER_WRONG}}},
        {"the port is bound but not looked at", {MAC_A, 5}, false, ARP_INSPECT_MAC, {{{MAC_A, 6}, ARP_USER_RENEWED}}},
        {"so with a static user, who keeps it",
         {MAC_A, 5},
         true,
         ARP_INSPECT_MAC,
         {{{MAC_A, 6}, ARP_USER_UNCHANGED}, {{MAC_B, 5}, ARP_USER_WRONG}}},
        {"only the address is looked at", {MAC_A, 5}, true, ADDRESS_ONLY, {{{MAC_B, 6}, ARP_USER_UNCHANGED}}},
    };
    for (const Step &step : steps) {
        SCOPED_TRACE(step.what);
        step.isStatic ? AddStatic(step.told) : AddDynamic(step.told);
        // These two stand in for a VLAN of the device and have only the number and the items set.
        // The node points to the inspection data, so both must live until the packets are done.
        ARP_INSPECT_VLAN_DATA inspection{.checkItems = step.items};
        const ARP_VLAN_NODE vlan{.VlanID = VLAN, .inspect = &inspection};
        for (const auto &[packet, expected] : step.packets) {
            const ARP_USER_MATCH_KEY key{
                .ipAddr = Ip(packet.ip), .mac = Mac(packet.mac), .vlanId = VLAN, .portIfIndex = packet.port};
            uint32_t result = 0;
            device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_InspectAndRenewUsr(&vlan, &key, &result, ctx); });
            EXPECT_EQ(result, expected) << packet.mac << " on " << packet.port;
        }
        // Deleting both kinds saves asking which one was added. The steps share an address, so the
        // next one has to start without a user.
        DeleteDynamic(step.told.ip);
        DeleteStatic(step.told);
    }
}

TEST_F(Users, AreShownWithWhatIsKnownOfThem)
{
    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(0, ctx); });
    for (const uint32_t port : {2, 3}) {
        AddStatic({.mac = MAC_A, .port = port});
    }
    AddStatic({.mac = MAC_B, .port = 4, .ip = "192.0.2.8"});
    AddStatic({.mac = MAC_B, .port = 5, .ip = "0.0.0.0"});
    AddDynamic({.mac = MAC_A, .port = 6, .ip = "192.0.2.9"}, {"192.0.2.1", "192.0.2.2"});
    AddDynamic({.mac = MAC_A, .port = 6, .ip = "192.0.2.10"}, {"192.0.2.2"});
    const struct {
        const char *what;
        ARP_INNER_DATA_PROC command;
        std::vector<std::string> arguments;
        // An empty text is found in any page, so it asks only that the page is there, as at the
        // end of a listing.
        std::vector<const char *> pages;  // a line of each
    } rows[] = {
        {"static by address", ARP_MNT_GetStaticUsrByIp, {}, {"PortIndex  = 0x2 ", "PortIndex  = 0x3 ", "0x4 ", ""}},
        {"static by MAC", ARP_MNT_GetStaticUsrByMac, {}, {"MacAddr    = 0200-0000-000b ", ""}},
        {"of a VR", ARP_MNT_GetDynUsr, {"0"}, {"UserCount      = 4 "}},
        {"of a VLAN", ARP_MNT_GetDynUsr, {"0", "10"}, {"VlanId         = 0xa \r\n  UserCount      = 4 "}},
        {"of none", ARP_MNT_GetDynUsr, {"0", "11"}, {"Info: The VLAN does not exsit.\r\n\r\n"}},
        {"one", ARP_MNT_GetDynUsr, {"0", "10", "192.0.2.9"}, {"ActiveGWIp     = 0xc0000201 "}},
        {"gateways", ARP_MNT_GetGateway, {"10", "0"}, {"GateWayIp     = 0xc0000201 ", "0xc0000202 ", ""}},
    };
    for (const auto &row : rows) {
        const std::vector<std::string> pages = device.Show(row.command, row.arguments);
        // Fatal, because the loop below indexes both lists with the same number.
        ASSERT_EQ(pages.size(), row.pages.size()) << row.what;
        for (size_t i = 0; i < pages.size(); i++) {
            EXPECT_NE(pages[i].find(row.pages[i]), std::string::npos) << row.what << ": " << pages[i];
        }
    }
}

TEST_F(Users, OfABridgeDomainComeWithTheirTunnel)
{
    // Lays out a message for one user: its MAC, bridge domain 100, its address, the number of
    // extensions and then the extensions themselves.
    const auto item = [](const std::string &ip, uint16_t extensions, const Wire &extension) {
        return Wire()
            .U32(0)
            .Raw({2, 0, 0, 0, 0, 7})
            .U16(0)
            .U32(100)
            .U32(5)
            .U32(Ip(ip))
            .U16(extensions)
            .U16(0)
            .Raw(extension);
    };
    // An extension is a type, a length in bytes and a value. The tunnel has three words and so a
    // length of 12: 5000 and two addresses, of which the second is the destination.
    const Wire other = Wire().U16(9).U16(2).U16(1);
    const Wire tunnel = Wire().U16(37).U16(12).U32(5000).U32(Ip("198.51.100.1")).U32(Ip("198.51.100.2"));
    const auto add = [&](const Wire &bytes) {
        device.Run([&](ARP_COMP_CB *ctx) {
            // The function is not given a version, so the context has to hold the current one for
            // EndPush to compare with.
            ctx->eum->uiItemVer = version;
            return ARP_USER_ProcAddBdUsrMsg(WireReader(bytes.data(), bytes.size()), ctx);
        });
    };
    const auto find = [&](const std::string &ip) {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_GetBdUserNodeByIp(0, 100, Ip(ip), ctx); });
    };
    add(item("192.0.2.7", 1, Wire().Raw(other).Raw(tunnel)));  // the tunnel lies behind what the count tells
    // The length promises 12 bytes, of which only 4 follow. Neither this message nor the one
    // before may leave a user behind.
    add(item("192.0.2.7", 1, Wire().U16(37).U16(12).U32(5000)));
    EXPECT_FALSE(find("192.0.2.7"));
    add(item("192.0.2.7", 2, Wire().Raw(other).Raw(tunnel)));
    ASSERT_TRUE(find("192.0.2.7"));
    EXPECT_EQ(find("192.0.2.7")->tunnelDstIp, Ip("198.51.100.2"));
    // The address of a known MAC changes, so the user moves from .7 to .8 and must not stay under
    // both.
    add(item("192.0.2.8", 1, tunnel));  // the same MAC
    EXPECT_FALSE(find("192.0.2.7"));
    EXPECT_TRUE(find("192.0.2.8"));
    const auto shown = device.Show(ARP_MNT_GetBDUsr, {"0", "100"});
    ASSERT_EQ(shown.size(), 2u);
    EXPECT_NE(shown[0].find("VxlanDstIp  = 0xc6336402 "), std::string::npos) << shown[0];
    // Nobody is told in version 2, so the last user goes, and the bridge domain with it.
    version++;
    EndPush();
    EXPECT_FALSE(device.Run([](ARP_COMP_CB *ctx) { return ARP_USER_FindBD(0, 100, ctx); }));
    device.ExpectCleanEnd();
}

}  // namespace

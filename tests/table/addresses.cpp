#include "diagnostics/drop_codes.h"
#include "lab.h"

#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_policy.h"

namespace {

using namespace lab;

/// A virtual address with its prefix length and group, as the interface manager tells it.
Wire VrrpAddress(const std::string &ip, uint8_t prefix, uint8_t group)
{
    Wire value;
    value.U32(Ip(ip)).U8(prefix).U8(group).U16(0);
    return value;
}

struct Addresses : testing::Test {
    Device device;
    const uint32_t ifIndex = device.AddInterface({.address = ""}).ifIndex;

    void Tell(const std::vector<std::string> &addresses)
    {
        device.interfaces.SetAddresses(ifIndex, addresses);
        board::Run();
    }

    void TellVrrp(const Wire &address)
    {
        device.interfaces.Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_VRRP_IP_MASK, address);
        board::Run();
    }

    /// Runs a question about the interface.
    template <class Question>
    auto Ask(Question question)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return question(ARP_IFNET_GetIfByIfIndex(ifIndex, ctx), ctx); });
    }

    uint32_t Subnet(const std::string &ip)
    {
        return Ask([&](auto *ifnet, auto *ctx) { return ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, Ip(ip), ctx); });
    }

    std::string SourceTowards(const std::string &target)
    {
        ARP_IF_POLICY source{};
        device.Run([&](auto *ctx) { return ARP_POLICY_GetIpAddrByNet(ifIndex, Ip(target), &source, ctx); });
        return ARP_IpText(source.ipAddr).text;
    }
};

TEST_F(Addresses, DecideWhatAnAddressIsToTheDevice)
{
    enum Kind { NOTHING, OWN, VRRP, NETWORK };
    constexpr uint32_t USABLE = 0, EDGE = ARP_DROP_NET_OR_BROADCAST, FOREIGN = ARP_DROP_NOT_SAME_NET;
    const struct {
        const char *ip;
        Kind kind;
        uint32_t subnet;
    } rows[] = {
        {"10.1.1.1", OWN, USABLE},      {"10.1.1.100", VRRP, USABLE},
        {"10.1.1.50", NETWORK, USABLE}, {"10.1.1.0", NETWORK, EDGE},
        {"10.1.1.255", NETWORK, EDGE},  {"10.1.0.255", NOTHING, FOREIGN},
        {"10.1.2.0", NOTHING, FOREIGN}, {"10.2.2.2", OWN, USABLE},
        {"10.2.2.3", NETWORK, USABLE},  {"10.2.2.4", NOTHING, FOREIGN},
        {"10.3.3.130", OWN, USABLE},    {"10.3.3.127", NOTHING, FOREIGN},
        {"10.3.3.128", NETWORK, EDGE},  {"255.255.255.255", NOTHING, FOREIGN},
    };
    Tell({"10.1.1.1/24", "10.2.2.2/31", "10.3.3.130/25"});
    TellVrrp(VrrpAddress("10.1.1.100", 24, 7));
    for (const auto &row : rows) {
        ARP_IF_POLICY policy{.ipAddr = Ip(row.ip)};
        const uint32_t result =
            device.Run([&](auto *ctx) { return ARP_POLICY_GetPolicyByIPAddr(ifIndex, &policy, ctx); });
        const Kind kind = result != 0                                           ? NOTHING
                          : policy.matchType == ARP_POLICY_MATCH_NETWORK        ? NETWORK
                          : policy.policyType == uint32_t{ARP_POLICY_TYPE_VRRP} ? VRRP
                                                                                : OWN;
        EXPECT_EQ(kind, row.kind) << row.ip;
        EXPECT_EQ(Subnet(row.ip), row.subnet) << row.ip;
        const uint32_t own = Ask([&](auto *ifnet, auto *ctx) { return ARP_POLICY_IsIfIpAddr(ifnet, Ip(row.ip), ctx); });
        EXPECT_EQ(own, row.kind == OWN || row.kind == VRRP) << row.ip;
    }
}

TEST_F(Addresses, TheSourceLiesInTheTargetsNetwork)
{
    Tell({"10.1.1.1/24", "10.2.2.1/24", "10.2.2.129/25"});
    EXPECT_EQ(SourceTowards("10.1.1.9"), "10.1.1.1");
    EXPECT_EQ(SourceTowards("10.2.2.9"), "10.2.2.1");
    EXPECT_EQ(SourceTowards("10.2.2.200"), "10.2.2.129");
    EXPECT_EQ(SourceTowards("192.0.2.1"), "10.1.1.1");  // outside: the first one
    TellVrrp(VrrpAddress("10.2.2.100", 24, 7));
    EXPECT_EQ(SourceTowards("10.2.2.9"), "10.2.2.1");
    device.ExpectCleanEnd();
}

/// More addresses than a byte counts share one network, and it stays until the last of them goes.
TEST_F(Addresses, ANetworkLivesAsLongAsAnyAddressInIt)
{
    std::vector<std::string> addresses;
    for (uint32_t i = 1; i <= ARP_IF_MAX_IP; i++) {
        addresses.push_back("10.1." + std::to_string(i / 250) + "." + std::to_string(i % 250 + 1) + "/16");
    }
    Tell(addresses);
    EXPECT_EQ(Ask([](auto *ifnet, auto *) { return ARP_POLICY_GetAllIfIpCnt(ifnet); }), ARP_IF_MAX_IP);
    while (addresses.size() > 1) {
        addresses.resize(addresses.size() / 2);
        Tell(addresses);
        EXPECT_EQ(Subnet("10.1.200.1"), 0u) << addresses.size();
    }
    Tell({"10.3.3.3/24", "10.3.3.3/24"});
    Tell({"10.2.2.2/31", "10.2.2.3/31"});
    EXPECT_EQ(Subnet("10.3.3.9"), uint32_t{ARP_DROP_NOT_SAME_NET});  // it was one address, told twice
    Tell({"10.2.2.3/31"});                                           // the other one stood where the network does
    EXPECT_EQ(Subnet("10.2.2.2"), 0u);
    Tell({});
    EXPECT_EQ(Subnet("10.1.200.1"), uint32_t{ARP_DROP_NOT_SAME_NET});
    EXPECT_EQ(Ask([](auto *ifnet, auto *) { return ifnet->policies.count; }), 0u);
}

TEST_F(Addresses, MoreVirtualOnesThanAnInterfaceHoldsAreRefusedWhole)
{
    const auto tell = [&](uint16_t attribute, uint32_t first, uint32_t count) {
        Wire list;
        for (uint32_t i = 0; i < count; i++) {
            const bool hasMask = attribute == ARP_IFM_ATTR_VRRP_IP_MASK;
            list.U32(Ip("10.1.0.0") + first + i).U8(hasMask ? 16 : 7).U8(hasMask ? 7 : 0).U16(0);
        }
        device.interfaces.Set({.ifIndex = ifIndex}, attribute, list);
        board::Run();
        return Ask([](auto *ifnet, auto *) { return ifnet->policies.count; });
    };
    EXPECT_EQ(tell(ARP_IFM_ATTR_VRRP_IP_MASK, 1, 4090), 4090u);
    EXPECT_EQ(tell(ARP_IFM_ATTR_VRRP_IP_MASK, 5001, 7), 4090u);
    EXPECT_EQ(tell(ARP_IFM_ATTR_VRRP_IP_MASK, 5001, 6), 4096u);
    EXPECT_EQ(tell(ARP_IFM_ATTR_VRRP_IP, 10001, 4096), 4096u) << "others take their place";
    EXPECT_EQ(tell(ARP_IFM_ATTR_VRRP_IP, 10001, 1), 1u);
}

TEST_F(Addresses, AVirtualOneMovesToAnotherGroup)
{
    Port port(device, ifIndex);
    Tell({"10.1.1.1/24"});
    for (const uint8_t group : {7, 8}) {
        TellVrrp(VrrpAddress("10.1.1.100", 32, group));
        device.interfaces.Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_VRRP_IP,
                              Wire().U32(Ip("10.1.1.100")).U8(group).U8(0).U16(0));
        board::Run();
        port.TakeSent();
        port.Receive(Request({"10.1.1.9", "02:00:00:00:00:09"}, "10.1.1.100"));
        const std::vector<Packet> answers = port.TakeSent();
        ASSERT_EQ(answers.size(), 1u) << int{group};
        EXPECT_EQ(answers[0].sender.mac, "00:00:5e:00:01:0" + std::to_string(group));
    }
}

TEST_F(Addresses, AreTheDevicesOwnOnlyUntilTheyAreTakenAway)
{
    const Host heir{"10.4.4.4", "02:00:00:00:00:44"};
    Port port(device, ifIndex);
    for (const char *address : {"10.4.4.4/32", "10.4.4.4/31", "10.4.4.4/30"}) {
        Tell({"10.1.1.1/8", address});
        port.TakeSent();
        port.Receive(Request({"10.1.1.9", "02:00:00:00:00:09"}, heir.ip));
        EXPECT_EQ(port.TakeSent().size(), 1u) << address;
        Tell({"10.1.1.1/8"});
        port.TakeSent();
        port.Receive(Request({"10.1.1.9", "02:00:00:00:00:09"}, heir.ip));
        EXPECT_EQ(port.TakeSent(), std::vector<Packet>{}) << address;
        port.Receive(Request(heir, "10.1.1.1"));
        EXPECT_EQ(port.TakeSent().size(), 1u) << address;
        EXPECT_TRUE(device.Entry(heir.ip)) << address;
    }
}

/// The old ones go, virtual ones among them, and the interface manager tells them for the new VPN.
TEST_F(Addresses, MoveWithTheirInterfaceToAnotherVpn)
{
    Tell({"10.1.1.1/24", "10.1.2.1/24"});
    for (const char *ip : {"10.1.1.100", "10.1.1.101", "10.1.2.100"}) {
        TellVrrp(VrrpAddress(ip, 24, 7));
    }
    device.Management().Set(ARP_SETTING_INTERFACE, board::Record(32).U32(0, ifIndex).U32(4, 1).U32(12, 3));
    board::Run();
    EXPECT_EQ(Ask([](auto *ifnet, auto *) { return ifnet->VrfIndex; }), 3u);
    EXPECT_EQ(Subnet("10.1.1.50"), 0u);
    EXPECT_EQ(SourceTowards("10.1.2.9"), "10.1.2.1");
    device.ExpectCleanEnd();
}

}  // namespace

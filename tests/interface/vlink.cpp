#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlink.h"
#include "interface/gateway_users.h"
#include "lab.h"

namespace {

using namespace lab;

/// The route-policy library as the component sees it: what it was asked, in words.
std::vector<std::string> asked;

uintptr_t Open(const RTP_PARA *parameter)
{
    asked.push_back("open " + std::to_string(parameter->vrId));
    return 1 + parameter->vrId;
}

void Close(uintptr_t instance)
{
    asked.push_back("close " + std::to_string(instance - 1));
}

uint32_t Create(uintptr_t, uint32_t, uint32_t policyId)
{
    asked.push_back("create " + std::to_string(policyId));
    return 0;
}

uint32_t Update(uintptr_t, uint32_t, uint32_t policyId, uint32_t)
{
    asked.push_back("update " + std::to_string(policyId));
    return 0;
}

uint32_t Destroy(uintptr_t, uint32_t, uint32_t policyId, uint32_t)
{
    asked.push_back("destroy " + std::to_string(policyId));
    return 0;
}

std::vector<std::string> Asked()
{
    return std::exchange(asked, {});
}

TEST(Vlink, APolicyLivesAsLongAsInterfacesReferToIt)
{
    constexpr uint32_t VR = 3, NONE = ARP_VLINK_NO_POLICY;
    using Calls = std::vector<std::string>;
    Device device;
    *device.Context()->routePolicy = {.Initialize = Open,
                                      .Deinitialize = Close,
                                      .DestroyConfig = Destroy,
                                      .CreateConfig = Create,
                                      .UpdateConfig = Update};
    const auto record = [](uint32_t ifIndex, uint32_t policyId) {
        return board::Record().U32(0, VR).U32(4, ifIndex).U32(8, policyId).U32(12, 1).U32(16, 0);
    };
    const uint32_t one = device.AddInterface({.vrId = VR}).ifIndex, two = device.AddInterface({.vrId = VR}).ifIndex;
    board::Management &management = device.Management();
    management.Create(ARP_SETTING_IF_VLINK, record(one, 7));
    management.Create(ARP_SETTING_IF_VLINK, record(two, 7));
    EXPECT_EQ(Asked(), (Calls{"open 3", "create 7"}));
    management.Set(ARP_SETTING_IF_VLINK, record(two, 8));
    EXPECT_EQ(Asked(), Calls{"create 8"});
    management.Set(ARP_SETTING_IF_VLINK, record(one, NONE));
    EXPECT_EQ(Asked(), Calls{"destroy 7"});
    management.Delete(ARP_SETTING_IF_VLINK, record(two, 7));  // not its policy
    EXPECT_EQ(Asked(), Calls{});
    management.Delete(ARP_SETTING_IF_VLINK, record(two, 8));
    EXPECT_EQ(Asked(), (Calls{"destroy 8", "close 3"}));
    device.Refuse({.call = "ACL_Init"});
    EXPECT_NE(management.Create(ARP_SETTING_IF_VLINK, record(one, 9)), 0u);
    EXPECT_EQ(Asked(), Calls{});
    EXPECT_EQ(management.Create(ARP_SETTING_IF_VLINK, record(one, 9)), 0u);
    device.ExpectCleanEnd();
    EXPECT_EQ(Asked(), (Calls{"open 3", "create 9", "destroy 9", "close 3"}));
}

/// An interface that finds out which of its hosts use the virtual address on it.
struct VirtualGateway : testing::Test {
    const Host own{"192.0.2.1", "02:00:00:00:00:01"}, gateway{"192.0.2.100", "00:00:5e:00:01:07"},
        host{"192.0.2.7", "02:00:00:00:00:07"};
    Device device;
    Port port = device.AddInterface();

    VirtualGateway()
    {
        device.interfaces.Set({.ifIndex = port.ifIndex}, ARP_IFM_ATTR_VRRP_IP_MASK,
                              Wire().U32(Ip(gateway.ip)).U8(24).U8(7).U16(0));
        device.Management().Create(ARP_SETTING_VRRP_ADDRESS,
                                   settings::VrrpAddress{.ifIndex = port.ifIndex, .ip = Ip(gateway.ip)});
        device.Management().Create(ARP_SETTING_VR_VLINK, board::Record().U32(0, 0).U32(4, 1));
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
            ifnet->AuthFlag = ARP_IF_AUTH_VLINK;
            return ARP_VLINK_VIPDETCT_Init(ifnet, ctx);
        });
        device.Pass(5s);
        port.TakeSent();
    }

    bool IsDetected(const std::string &ip)
    {
        const ARP_TBL_ENTRY *entry = device.Entry(ip);
        return entry && (entry->TblControlFlag & ARP_TBL_CONTROL_DETECTED);
    }

    /// How often a host was asked from the virtual address.
    uint32_t Questions(const std::string &ip)
    {
        const std::vector<Packet> sent = port.TakeSent();
        return static_cast<uint32_t>(std::count(sent.begin(), sent.end(), Request(gateway, ip)));
    }
};

TEST_F(VirtualGateway, IsUsedByHostsThatAnswerIt)
{
    port.Receive(Request(host, own.ip));
    device.Pass(1s);
    EXPECT_EQ(Questions(host.ip), 2u);
    EXPECT_FALSE(IsDetected(host.ip));
    port.Receive(Reply(host, gateway));
    device.Pass(10s);
    EXPECT_EQ(Questions(host.ip), 0u);
    EXPECT_TRUE(IsDetected(host.ip));
    port.Receive(Gratuitous(host));
    device.Pass(2s);
    EXPECT_TRUE(IsDetected(host.ip));
    device.Pass(10s);
    EXPECT_EQ(Questions(host.ip), 3u);
    EXPECT_FALSE(IsDetected(host.ip));

    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip("192.0.2.9"), .ifIndex = port.ifIndex});
    EXPECT_TRUE(IsDetected("192.0.2.9"));
    port.Receive(Gratuitous(host));
    port.Down();
    device.Pass(1s);
    port.Up();
    port.Receive(Request(host, own.ip));
    device.ExpectCleanEnd();  // while the host is being asked
}

TEST_F(VirtualGateway, IsOfferedToHostsThatWereThereBeforeIt)
{
    const board::Record address = settings::VrrpAddress{.ifIndex = port.ifIndex, .ip = Ip(gateway.ip)};
    device.Management().Delete(ARP_SETTING_VRRP_ADDRESS, address);
    port.Receive(Request(host, own.ip));
    device.Pass(10s);
    EXPECT_EQ(Questions(host.ip), 0u);
    device.Management().Create(ARP_SETTING_VRRP_ADDRESS, address);
    device.Pass(20s);
    EXPECT_EQ(Questions(host.ip), 3u);
}

TEST_F(VirtualGateway, IsOnlyOfferedToHostsThatTheRoutePolicyAllows)
{
    *device.Context()->routePolicy = {
        .Initialize = Open,
        .Deinitialize = Close,
        .DestroyConfig = Destroy,
        .CreateConfig = Create,
        .CheckRouteByPolicy = [](uintptr_t, uint32_t policyId, uint32_t, const void *route, uint32_t *result,
                                 uint32_t *, uint32_t *) -> uint32_t {
            uint32_t ipAddr;
            std::memcpy(&ipAddr, static_cast<const uint8_t *>(route) + 16, sizeof ipAddr);
            *result = policyId == 7 && ipAddr == Ip("192.0.2.7") ? 2 : 0;
            return 0;
        }};
    device.Management().Create(ARP_SETTING_IF_VLINK,
                               board::Record().U32(4, port.ifIndex).U32(8, 7).U32(12, 1).U32(16, 0));
    port.Receive(Request(host, own.ip));
    port.Receive(Request({"192.0.2.8", "02:00:00:00:00:08"}, own.ip));
    device.Pass(1s);
    const std::vector<Packet> sent = port.TakeSent();
    EXPECT_EQ(std::count(sent.begin(), sent.end(), Request(gateway, host.ip)), 2);
    EXPECT_EQ(std::count(sent.begin(), sent.end(), Request(gateway, "192.0.2.8")), 0);
    device.ExpectCleanEnd();
    Asked();
}

}  // namespace

#include "lab.h"

#include "interface/arp_bas_ifnet.h"

namespace {

using namespace lab;

TEST(InterfaceManager, TellsTheDeviceOfItsInterfaces)
{
    Device device;
    EXPECT_EQ(device.Context()->ifm->RegisterIfm, 1u);
    const Port port = device.AddInterface({.mac = "02:00:00:00:00:11"});
    const ARP_IFNET *ifnet = device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx); });
    ASSERT_TRUE(ifnet);
    EXPECT_GT(device.interfaces.Subscriptions(), 10u);
    device.Pass(60s);
    EXPECT_EQ(device.Context()->ifm->subscriptions.count, 0u);
    device.ExpectCleanEnd();
}

}  // namespace

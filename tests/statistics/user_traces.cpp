// Where users were last seen, after their entries aged.

#include "../lab.h"
#include "diagnostics/show_statistics.h"
#include "interface/arp_bas_ifnet.h"
#include "statistics/arp_bas_usertrace.h"

namespace {

using namespace lab;

const Host USER{"192.0.2.7", "02:00:00:00:00:07"}, OTHER{"192.0.2.8", "02:00:00:00:00:08"};

struct UserTraces : testing::Test {
    Device device{{.expireTime = 300, .partners = {ARP_COMP_TYPE_FES}}};
    Port port = device.AddInterface();

    UserTraces()
    {
        device.Pass(30s);  // until the interface has announced itself
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
            ifnet->SubIfVlanType = 1;
            ifnet->ArpBCastEnable = 1;
        });
    }

    void Speak(const Host &host)
    {
        Packet packet = Request(host, "192.0.2.1");
        packet.outerVlan = 10;
        packet.innerVlan = 20;
        port.Receive(packet);
    }

    /// The VLANs that are asked for an address when there is traffic for it.
    std::string Asked(const std::string &ip)
    {
        port.TakeSent();
        device.Notice(1, Wire().U32(Ip(ip)).U32(port.ifIndex).U32(Ip("198.51.100.9")).U16(0).U8(0).U8(0).U16(0).U16(0));
        board::Run();
        std::string asked;
        for (const Packet &packet : port.TakeSent()) {
            asked += std::to_string(packet.outerVlan) + "/" + std::to_string(packet.innerVlan) + " ";
        }
        return asked;
    }

    uint32_t Count()
    {
        return ARP_USER_TRACE_GetUsrTraceNum(device.Context());
    }
};

TEST_F(UserTraces, AreWhereAUserIsAskedForOnce)
{
    Speak(USER);
    Asked(OTHER.ip);  // nobody answers: nothing was seen of him
    device.Pass(20min);
    ASSERT_EQ(device.Entry(USER.ip), nullptr);
    EXPECT_EQ(Count(), 1u);
    const std::string index = std::to_string(port.ifIndex);
    EXPECT_NE(device.Show(ARP_MNT_GetUsrTraceInfo, {USER.ip, index}).at(0).find("Pevid      = 0xa "),
              std::string::npos);
    EXPECT_EQ(Asked(USER.ip), "10/20 ");
    EXPECT_EQ(device.Show(ARP_MNT_GetUsrTraceInfo, {USER.ip, index}).at(0), "Info: No data.\r\n\r\n");
    device.Pass(20min);
    EXPECT_NE(Asked(USER.ip), "10/20 ");
}

TEST_F(UserTraces, EndWithTheUsersReturnAndWithTheInterface)
{
    for (const Host &host : {USER, OTHER}) {
        Speak(host);
    }
    device.Pass(20min);
    EXPECT_EQ(Count(), 2u);
    Speak(OTHER);
    EXPECT_EQ(Count(), 1u);
    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_DelIfnet(ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), ctx); });
    EXPECT_EQ(Count(), 0u);
}

TEST_F(UserTraces, GiveWayFromTheLowestAddressAndEndWithTheComponent)
{
    for (const Host &host : {OTHER, USER}) {
        Speak(host);
    }
    device.Pass(20min);
    device.Run([](ARP_COMP_CB *ctx) { ARP_USER_TRACE_DelRandUserTrace(ctx); });
    EXPECT_EQ(Count(), 1u);
    EXPECT_EQ(Asked(OTHER.ip), "10/20 ");
    Speak(USER);
    device.Pass(20min);
    EXPECT_EQ(Count(), 1u);
    device.ExpectCleanEnd();
}

}  // namespace

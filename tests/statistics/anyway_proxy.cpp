#include "../lab.h"
#include "cmf_board.h"
#include "statistics/arp_stat_anyway_proxy.h"

namespace {

using namespace lab;

struct AnyRequest : testing::Test {
    Device device;

    void Answer(uint32_t host, uint32_t ifIndex)
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_ANYWAY_PROXY_KEY key{host, 0, 0};
            ARP_STAT_AnywayProxy_Stat(&key, ifIndex, ctx);
        });
    }

    /// Each host with its number of answers, answered last first.
    std::vector<std::pair<uint32_t, uint32_t>> Hosts()
    {
        std::vector<std::pair<uint32_t, uint32_t>> hosts;
        const ARP_LIST &records = device.Context()->anywayProxy->nodes;
        for (const auto &host : ARP_LIST_Each<&ARP_STAT_ANYWAY_PROXY::ageLink>(records)) {
            hosts.emplace_back(host.key.srcIp, host.count);
        }
        return hosts;
    }
};

TEST_F(AnyRequest, IsCountedForItsHostUntilTheInterfaceStopsAnswering)
{
    using Counts = std::vector<std::pair<uint32_t, uint32_t>>;
    Port port = device.AddInterface();
    const auto switchTo = [&](bool on) {
        device.Management().Set(ARP_SETTING_IF_ARP, settings::IfArp{.ifIndex = port.ifIndex, .proxyForAny = on});
    };
    switchTo(true);
    for (const char *target : {"203.0.113.1", "203.0.113.2"}) {
        port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, target));
    }
    Answer(Ip("192.0.2.7"), port.ifIndex + 1);
    Answer(Ip("192.0.2.8"), port.ifIndex + 1);
    Answer(Ip("192.0.2.8"), port.ifIndex);
    EXPECT_EQ(Hosts(), (Counts{{Ip("192.0.2.8"), 2}, {Ip("192.0.2.7"), 3}}));
    switchTo(false);
    EXPECT_EQ(Hosts(), (Counts{{Ip("192.0.2.8"), 2}}));
}

TEST_F(AnyRequest, OfANewHostTakesThePlaceOfTheOneAnsweredLeastRecently)
{
    for (uint32_t host = 1; host <= 4096; host++) {
        Answer(host, 1);
    }
    Answer(1, 1);
    Answer(5000, 1);
    const auto hosts = Hosts();
    ASSERT_EQ(hosts.size(), 4096u);
    EXPECT_EQ(hosts[0], std::pair(5000u, 1u));
    EXPECT_EQ(hosts[1], std::pair(1u, 2u));
    EXPECT_EQ(hosts.back(), std::pair(3u, 1u));
    Answer(2, 1);  // it was forgotten
    EXPECT_EQ(Hosts()[0], std::pair(2u, 1u));
    device.ExpectCleanEnd();
}

}  // namespace

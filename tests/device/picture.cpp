// What other tests compare devices by, and how they find out what made them differ.

#include "picture.h"

#include <algorithm>

#include "story.h"

namespace {

using namespace lab;

constexpr const char *OWN = "192.0.2.1", *ASKER = "192.0.2.200";

std::string Name(int host)
{
    return "192.0.2." + std::to_string(host);
}

Picture Draw(const std::vector<int> &hosts)
{
    Device device({.partners = {ARP_COMP_TYPE_FES}});
    Engine engine(device);
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_ARP);
    Port port = device.AddInterface({.address = std::string(OWN) + "/24"});
    for (const int host : hosts) {
        port.Receive(Request({Name(host), "02:00:00:00:00:07"}, OWN));
        Device::Pass(1s);
    }
    Device::Pass(10s);
    Picture picture = LookAt(device);
    picture.Add("engine", LookAt(engine));
    picture.Add("wire", Ask(port, {ASKER, "02:00:00:00:00:08"}, {OWN, Name(7)}));
    return picture;
}

TEST(Pictures, DifferInWhatIsKnownAndNotInHowItCameAbout)
{
    const Picture first = Draw({7, 8});
    EXPECT_EQ(Compare(first, Draw({8, 7, 8})), "");
    const std::string one = Compare(first, Draw({7}));
    EXPECT_NE(one.find("- arp-by-ip 192.0.2.8"), std::string::npos) << one;
    EXPECT_NE(one.find("- engine: table "), std::string::npos) << one;
    EXPECT_EQ(one.find("192.0.2.7"), std::string::npos) << one;
    EXPECT_EQ(
        Compare(first, Draw({7}),
                {"192.0.2.8", "engine", "table", "DynArpNum", "Total", "EntryNum", "Nodes", "ArpDynNum", "TblCnt"}),
        "");
}

TEST(Stories, AreShortenedToWhatMatters)
{
    std::vector<int> hosts(60);
    std::iota(hosts.begin(), hosts.end(), 10);
    const auto play = [](const std::vector<int> &story) {
        const auto has = [&](int host) { return std::ranges::find(story, host) != story.end(); };
        if (has(31) && has(17) && has(50)) {
            std::abort();
        }
        return std::string();
    };
    EXPECT_EQ(ShortestFailure(hosts, play), "it crashed\n\nafter 3 steps:\n  17\n  31\n  50");
    EXPECT_EQ(ShortestFailure(std::vector{17, 50}, play), "");
}

}  // namespace

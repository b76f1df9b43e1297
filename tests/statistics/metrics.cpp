#include "../lab.h"
#include "interface/arp_bas_ifnet.h"
#include "pm_board.h"
#include "statistics/arp_bas_kpi.h"

namespace {

using namespace lab;

constexpr uint32_t DYNAMIC = 551;
constexpr uint32_t NOT_LOCAL = 2016, ADDED = 2501;

class Metrics : public testing::Test {
protected:
    board::Metrics &Library()
    {
        return device.Part<board::Metrics>();
    }

    std::string Board()
    {
        char name[16];
        std::snprintf(name, sizeof name, "ARP_%x", device.Context()->CompCid);
        return name;
    }

    Port AddInterface(const std::string &name, const Interface &interface = {})
    {
        Port port = device.AddInterface(interface);
        device.interfaces.facts[{.ifIndex = port.ifIndex}][ARP_IFM_ATTR_NAME] = board::Bytes(name.begin(), name.end());
        return port;
    }

    /// What an object counted, without the counters that are 0.
    std::map<uint32_t, uint32_t> Take(const std::string &object)
    {
        const auto [result, values] = Library().Read(DYNAMIC, object);
        EXPECT_EQ(result, 0u) << object;
        std::map<uint32_t, uint32_t> counted;
        for (const auto &[attribute, value] : values) {
            if (value != 0) {
                counted[attribute] = value;
            }
        }
        return counted;
    }

    Device device;
};

using Counted = std::map<uint32_t, uint32_t>;
const Host HOST{"192.0.2.7", "02:00:00:00:00:07"};

TEST_F(Metrics, TellWhatABoardAndItsInterfacesCountedSinceTheLastTime)
{
    Port port = AddInterface("Ethernet1");
    Take(Board());
    port.Receive(Request(HOST, "192.0.2.1"));
    port.Receive(Request(HOST, "192.0.2.99"));
    port.Receive(Request(HOST, "192.0.2.98"));
    Packet reply = Reply(HOST, {"192.0.2.99", "02:00:00:00:00:01"});
    port.Receive(reply);
    device.Pass(0ms);
    EXPECT_EQ(Library().Objects(DYNAMIC), (std::vector{Board(), std::string("Ethernet1")}));
    for (const std::string &object : {Board(), std::string("Ethernet1")}) {
        EXPECT_EQ(Take(object), (Counted{{NOT_LOCAL, 2}, {ADDED, 1}})) << object;
        EXPECT_EQ(Take(object), Counted{}) << object;
    }
    EXPECT_EQ(Library().Read(DYNAMIC, "Ethernet1", 1).result, 3u);
}

}  // namespace

#include <sstream>

#include "../lab.h"
#include "diagnostics/show_statistics.h"
#include "diagnostics/show_table.h"
#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"
#include "pm_board.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

constexpr uint32_t TOTALS = 6900, DYNAMIC = 551;
constexpr uint32_t NOT_LOCAL = 2016, OTHERS = 2017, ADDED = 2501;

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
    port.Receive(Reply(HOST, {"192.0.2.99", "02:00:00:00:00:01"}));
    device.Pass(0ms);
    EXPECT_EQ(Library().Objects(DYNAMIC), (std::vector{Board(), std::string("Ethernet1")}));
    for (const std::string &object : {Board(), std::string("Ethernet1")}) {
        EXPECT_EQ(Take(object), (Counted{{NOT_LOCAL, 2}, {ADDED, 1}})) << object;
        EXPECT_EQ(Take(object), Counted{}) << object;
    }
    EXPECT_EQ(Library().Read(DYNAMIC, "Ethernet1", 1).result, 3u);
}

TEST_F(Metrics, OfAnInterfaceBeginOnceTheyAreNotRefusedAnyMore)
{
    const std::vector<std::string> names = {Board(), "Ethernet1"};
    for (const char *call : {"ZEL_Malloc_F", "PM_METRY_AddObjectFuncEx"}) {
        SCOPED_TRACE(call);
        Port port = AddInterface(names[1]);
        device.Pass(10s);
        device.Refuse({.call = call, .times = board::ALWAYS});
        port.Receive(Request(HOST, "192.0.2.99"));
        device.Pass(0ms);
        EXPECT_EQ(Library().Objects(DYNAMIC), std::vector{names[0]});
        device.Allow();
        device.Pass(10s);
        EXPECT_EQ(Library().Objects(DYNAMIC), names);
        device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, port.ifIndex));
        device.Pass(1s);
    }
}

/// The display names what was dropped twice: as a packet, and as a request for the metrics.
TEST_F(Metrics, CountADroppedRequestUnderTheNameOfItsPacketCounter)
{
    const ARP_PKT_HDR request{.usOpCode = ARP_OP_REQUEST};
    const ARP_LINK_INFO link{};
    uint32_t sameName = 0;
    std::string others;
    for (uint32_t index = 0; index <= ARP_PKT_STAT_COUNT; index++) {
        Take(Board());
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_STAT_Pkt_Reset(ctx);
            ARP_STAT_Pkt_Stat(nullptr, index, ctx);
            ARP_STAT_ReqPkt_DropStat(index, &request, &link, ctx);
        });
        std::istringstream lines(device.Show(ARP_MNT_GetPktStat)[0]);
        std::vector<std::string> counted;
        for (std::string line; std::getline(lines, line);) {
            if (line.find(" = 1 ") != std::string::npos) {
                counted.push_back(line.substr(2, line.find(' ', 2) - 2));
            }
        }
        if (counted.size() < 2) {
            continue;
        }
        if (counted[1] == "OTHERS") {
            others += counted[0] + " ";
        } else {
            EXPECT_EQ(counted[0], counted[1]);
            sameName++;
        }
    }
    EXPECT_EQ(sameName, 16u);
    EXPECT_EQ(others, "MALLOCALL CHKGRATEN DAICHKFAIL ");
}

TEST_F(Metrics, KeepRoomForEachKindOfInterface)
{
    constexpr size_t ROOM = 100;  // for VLANIFs
    std::vector<Port> ports;
    const auto network = [](size_t i) { return "10.0." + std::to_string(i); };
    const auto drop = [&](size_t i) {
        ports[i].Receive(Request({network(i) + ".7", HOST.mac}, network(i) + ".99"));
        device.Pass(0ms);
    };
    for (size_t i = 0; i <= ROOM; i++) {
        ports.push_back(AddInterface("Vlanif" + std::to_string(i), {.address = network(i) + ".1/24"}));
        device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(ports[i].ifIndex, ctx)->IfType = ARP_IF_VLANIF; });
    }
    ports[0].Receive(Request({network(0) + ".8", HOST.mac}, network(0) + ".1"));  // an entry that goes with it
    for (size_t i = 0; i <= ROOM; i++) {
        drop(i);
    }
    const std::string last = "Vlanif" + std::to_string(ROOM);
    EXPECT_EQ(Library().Objects(DYNAMIC).size(), 1 + ROOM);
    EXPECT_NE(Library().Read(DYNAMIC, last).result, 0u);
    EXPECT_EQ(Take(Board()), (Counted{{NOT_LOCAL, ROOM + 1}, {ADDED, 1}}));

    device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, ports[0].ifIndex));
    device.Pass(1s);
    EXPECT_EQ(Library().Objects(DYNAMIC).size(), ROOM);
    drop(ROOM);
    EXPECT_EQ(Take(last), (Counted{{NOT_LOCAL, 1}}));

    const std::vector<std::string> pages = device.Show(ARP_MNT_GetKpiInfo, {"kpi-interface"});
    ASSERT_EQ(pages.size(), ROOM + 1);
    EXPECT_EQ(pages[0], "  List of registered KPI interfaces(total 100): \r\n  Vlanif1 (" +
                            std::to_string(ports[1].ifIndex) + ") \r\n");
    EXPECT_EQ(pages[ROOM], "  \r\n");
    device.ExpectCleanEnd();
}

TEST_F(Metrics, AreCountedOnlyWhereSomebodyCollectsThem)
{
    Port port = AddInterface("Ethernet1");
    const auto drop = [&] {
        port.Receive(Request(HOST, "192.0.2.99"));
        device.Pass(0ms);
    };
    Library().supportsCounters = false;
    drop();
    Library().supportsCounters = true;
    EXPECT_EQ(Take(Board()), Counted{});
    EXPECT_EQ(Library().Objects(DYNAMIC), std::vector{Board()});
    device.Board().StopPrimary();
    const ARP_PKT_HDR request{.usOpCode = ARP_OP_REQUEST};
    const ARP_LINK_INFO link{.uiIfIndex = port.ifIndex};
    device.Run([&](ARP_COMP_CB *ctx) { ARP_STAT_ReqPkt_DropStat(ARP_PKT_STAT_DAICHKFAIL, &request, &link, ctx); });
    EXPECT_EQ(Take(Board()), (Counted{{OTHERS, 1}}));
    EXPECT_EQ(Library().Objects(DYNAMIC), std::vector{Board()});

    // The other board reported it until now.
    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->IfKpiRegStatus = 1; });
    device.Board().BecomePrimary();
    device.Pass(1min);
    EXPECT_EQ(Library().Objects(DYNAMIC), (std::vector{Board(), std::string("Ethernet1")}));

    // It goes while nobody collects.
    Library().supportsCounters = false;
    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_DelIfnet(ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), ctx); });
    EXPECT_EQ(Library().Objects(DYNAMIC), std::vector{Board()});
    EXPECT_EQ(device.Context()->kpi->num[0], 0u);
}

TEST_F(Metrics, TellWhatCameThroughEachForwardingNodeAndInAll)
{
    Port port = AddInterface("Ethernet1");
    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(0, ctx); });
    EXPECT_TRUE(Library().Collect().empty());
    for (const uint32_t node : {5, 9, 5}) {
        port.Queue(Request(HOST, "192.0.2.99")).Common().word52 = node;
    }
    port.Queue(Request({"192.0.2.255", HOST.mac}, "192.0.2.1")).Common().word52 = 9;
    device.Pass(0ms);
    std::map<uint32_t, std::pair<uint32_t, uint32_t>> nodes;  // packets, and illegal ones
    for (const auto &[node, sample] : Library().Collect()) {
        EXPECT_EQ(sample.size(), 32u);
        nodes[node] = {sample.U32(0), sample.U32(8)};
    }
    EXPECT_EQ(nodes, (decltype(nodes){{5, {2, 0}}, {9, {2, 1}}}));

    port.Receive(Request(HOST, "192.0.2.1"));
    device.Pass(0ms);
    const board::Metrics::Reading totals = Library().Read(TOTALS);
    EXPECT_EQ(totals.result, 0u);
    std::vector<uint32_t> values;
    for (const auto &[attribute, value] : totals.values) {
        values.push_back(value);
    }
    EXPECT_EQ(values, (std::vector<uint32_t>{5, 1, 3, 1, 0, 0, 3, 0}));
    EXPECT_EQ(Library().Read(TOTALS, {}, 77).values.begin()->second, 0u);
}

}  // namespace

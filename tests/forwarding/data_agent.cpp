#include "diagnostics/show_forwarding.h"
#include "forwarding/arp_bas_dataagt.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_update.h"

namespace {

using namespace lab;

constexpr uint16_t UPDATE = 30, DELETE = 31;
constexpr uint32_t ANY = 0xFFFFFFFF;
const std::string MAC = "02:00:00:00:00:07";

class DataAgent : public testing::Test {
protected:
    struct Item {
        std::string ip = "10.0.0.7";
        std::string mac = MAC;
        uint32_t vrfIndex = ANY;
        uint8_t type = ARP_TBL_TYPE_DYNAMIC;
        uint32_t ifIndex = 1;
        uint16_t what = UPDATE;
    };

    Wire Of(const Item &item)
    {
        const ARP_MAC mac = Mac(item.mac);
        return Wire()
            .U16(item.what)
            .U16(24 + 12 + 12)
            .U32(0)
            .U32(item.vrfIndex)
            .U32(Ip(item.ip))
            .U32(item.ifIndex)
            .U8(item.type)
            .U8(0)
            .Raw({mac.byte, mac.byte + 6})
            .U16(0)
            .U16(8)
            .U32(port.ifIndex)
            .U16(11)
            .U16(12)
            .U16(1)
            .U16(8)
            .U32(0)
            .U32(0);
    }

    void Push(const board::Bytes &items)
    {
        constexpr uint8_t CHANGE = 14;
        device.Partner(ARP_COMP_TYPE_DATAAGT)
            .Send(
                ARP_MSG_IID(ARP_SUBINTF_ARPI),
                Wire().U16(static_cast<uint16_t>(20 + items.size())).U8(0).U8(CHANGE).Raw(board::Bytes(16)).Raw(items));
        board::Run();
    }

    /// The counts of the agent, in their order.
    std::vector<uint32_t> Counts()
    {
        return device.Run([](ARP_COMP_CB *ctx) {
            const auto *stat = ARP_LIST_First<&ARP_ENTRY_PUSH_STAT::link>(ctx->dataAgent->stats);
            return stat ? std::vector<uint32_t>(stat->count, stat->count + ARP_PUSH_COUNTS) : std::vector<uint32_t>();
        });
    }

    Device device{{.partners = {ARP_COMP_TYPE_DATAAGT}}};
    Port port = device.AddInterface({.address = "10.0.0.1/24"});
};

TEST_F(DataAgent, BringsHostsAndTakesThemAway)
{
    constexpr uint32_t VRF = 5;
    const Port other = device.AddInterface({.address = "10.0.1.1/24", .vrfIndex = VRF});
    Push(Wire().Raw(Of({})).U16(32).U16(0).Raw(Of({.ip = "10.0.1.7", .ifIndex = other.ifIndex})).U16(UPDATE).U16(90));
    const ARP_TBL_ENTRY *entry = device.Entry("10.0.0.7");
    ASSERT_TRUE(entry);
    EXPECT_EQ(Text(entry->MacAddr), MAC);
    EXPECT_EQ(entry->WorkIfIndex, port.ifIndex);
    EXPECT_EQ(entry->PeVid, 11);
    EXPECT_EQ(entry->CeVid, 12);
    EXPECT_TRUE(device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_TBL_KEY key = {.IpAddr = Ip("10.0.1.7"), .VrfIndex = VRF};
        return ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx);
    }));
    EXPECT_EQ(Counts(), (std::vector<uint32_t>{1, 1, 3, 2, 0, 1, 0, 0}));

    Push(Of({.mac = "02:00:00:00:00:08"}));
    EXPECT_EQ(Text(device.Entry("10.0.0.7")->MacAddr), "02:00:00:00:00:08");
    Push(Of({.vrfIndex = VRF, .what = DELETE}));  // another network's host
    EXPECT_TRUE(device.Entry("10.0.0.7"));
    Push(Of({.what = DELETE}));
    EXPECT_FALSE(device.Entry("10.0.0.7"));
    Push(Of({.ifIndex = 99, .what = DELETE}));
    EXPECT_EQ(Counts(), (std::vector<uint32_t>{5, 5, 7, 3, 3, 2, 0, 1}));

    const std::vector<std::string> pages = device.Show(ARP_MNT_EntryPushStatInfo);
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_NE(pages[0].find("  RCVADD             = 3 \r\n"), std::string::npos) << pages[0];
    EXPECT_EQ(pages[1], "  \r\n");
    device.ExpectCleanEnd();
}

TEST_F(DataAgent, IsAnsweredOnceItsHostsFoundMemory)
{
    constexpr uint32_t ACKNOWLEDGED = 1;
    Push(Of({.what = DELETE}));
    device.Refuse({.call = "ZEL_SimpleAlloc_F", .times = board::ALWAYS});
    Push(Of({}));
    EXPECT_FALSE(device.Entry("10.0.0.7"));
    EXPECT_EQ(Counts().at(ACKNOWLEDGED), 1u);
    device.Allow();
    Push(Of({}));
    EXPECT_TRUE(device.Entry("10.0.0.7"));
    EXPECT_EQ(Counts().at(ACKNOWLEDGED), 2u);
}

TEST_F(DataAgent, BringsNoHostThatCouldNotBeLearnt)
{
    const struct {
        const char *what;
        Item item;
    } cases[] = {
        {"another VRF", {.vrfIndex = 5}},
        {"no interface", {.ifIndex = 99}},
        {"a broadcast MAC", {.mac = "ff:ff:ff:ff:ff:ff"}},
        {"a multicast MAC that is not configured", {.mac = "03:00:00:00:00:07"}},
        {"our MAC", {.mac = "02:00:00:00:00:01"}},
        {"a loopback address", {.ip = "127.0.0.7"}},
        {"the broadcast address", {.ip = "10.0.0.255"}},
        {"an address of another network", {.ip = "10.0.9.7"}},
        {"a static entry", {.type = ARP_TBL_TYPE_STATIC}},
        {"an address of ours", {.type = ARP_TBL_TYPE_IF}},
    };
    uint32_t refused = 0;
    for (const auto &row : cases) {
        Push(Of(row.item));
        refused++;
        EXPECT_FALSE(device.Entry(row.item.ip)) << row.what;
        EXPECT_EQ(Counts(), (std::vector<uint32_t>{refused, refused, refused, refused, 0, refused, refused, 0}))
            << row.what;
    }
    Push(Of({.ip = "10.0.0.1"}));
    EXPECT_EQ(device.Entry("10.0.0.1")->key.ArpType, ARP_TBL_TYPE_IF);
    Push(Wire().U16(UPDATE).U16(23).Raw(board::Bytes(23)));
    EXPECT_EQ(Counts()[ARP_PUSH_ADD_FAILED], refused + 2);

    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->IpUnnumber = 1; });
    Push(Of({.ip = "10.0.9.7"}));
    EXPECT_TRUE(device.Entry("10.0.9.7"));
    port.Down();
    Push(Of({}));
    EXPECT_FALSE(device.Entry("10.0.0.7"));
}

TEST_F(DataAgent, ClearsAnInterfaceButNoConfiguration)
{
    const auto configure = [&](const std::string &ip, uint32_t ifIndex) {
        device.Management().Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(ip), .ifIndex = ifIndex});
    };
    configure("10.0.0.9", port.ifIndex);
    const std::string all = "255.255.255.255";
    for (const auto &[found, told] :
         {std::pair<std::string, std::string>{"10.0.0.8", "10.0.0.8"}, {"10.0.0.10", all}}) {
        configure(found, 0);
        device.Run([&](ARP_COMP_CB *ctx) {  // traffic shows its place
            const ARP_TBL_KEY key = {.IpAddr = Ip(found), .ArpType = ARP_TBL_TYPE_STATIC};
            ARP_TABLE_UpdateTableWithIf(ARP_TABLE_LookupStaticTable(&key, ctx),
                                        ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), ctx);
        });
        ASSERT_EQ(device.Entry(found)->IfIndex, port.ifIndex);
        for (int times = 0; times < 2; times++) {
            Push(Of({.ip = told, .what = DELETE}));
            ASSERT_TRUE(device.Entry(found)) << told;
            EXPECT_EQ(device.Entry(found)->IfIndex, 0u) << told;
        }
    }
    Push(Of({.ip = "10.0.0.9", .what = DELETE}));
    EXPECT_EQ(device.Entry("10.0.0.9")->IfIndex, port.ifIndex);

    port.Receive(Request({"10.0.0.7", MAC}, "10.0.0.1"));
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_TBL_KEY key = {.IpAddr = Ip("10.0.0.6")};
        ARP_TABLE_AddFakeTable(&key, ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), ctx);
    });
    ASSERT_TRUE(device.Entry("10.0.0.6") && device.Entry("10.0.0.7"));
    Push(Of({.ip = all, .what = DELETE}));
    Device::Pass(1s);
    EXPECT_FALSE(device.Entry("10.0.0.6") || device.Entry("10.0.0.7"));
    EXPECT_TRUE(device.Entry("10.0.0.9"));
}

}  // namespace

#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "table/reset.h"

namespace {

using namespace lab;

constexpr uint32_t FIELD_VR = 2, FIELD_VRF = 3;
const std::string MAC = "02:00:00:00:00:07", OTHER_MAC = "02:00:00:00:00:08";

board::Record Configured(const std::string &ip, const std::string &mac, uint32_t ifIndex = 0, uint32_t vrfIndex = 0)
{
    const ARP_MAC bytes = Mac(mac);
    return settings::StaticHost{.ip = Ip(ip), .vrfIndex = vrfIndex, .mac = bytes, .ifIndex = ifIndex};
}

class StaticEntries : public testing::Test {
protected:
    /// "static MAC", "static MAC invalid", "learnt MAC", or "none"; where it is, when it is on an interface.
    std::string Entry(const std::string &ip, uint32_t vrfIndex = 0)
    {
        return device.Run([&](ARP_COMP_CB *ctx) -> std::string {
            const ARP_TBL_KEY key = {.IpAddr = Ip(ip), .VrfIndex = vrfIndex};
            const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx);
            if (!entry) {
                return "none";
            }
            const bool isStatic = entry->key.ArpType == ARP_TBL_TYPE_STATIC;
            return (isStatic ? "static " : "learnt ") + Text(entry->MacAddr) +
                   (entry->TblControlFlag & ARP_TBL_CONTROL_INVALID ? " invalid" : "") +
                   (entry->ifnet ? " on " + std::to_string(entry->ifnet->IfIndex) : "");
        });
    }

    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});
    const std::string here = " on " + std::to_string(port.ifIndex);
    board::Management &management = device.Management();
};

TEST_F(StaticEntries, HoldWhatIsConfiguredAgainstWhatHostsSay)
{
    port.Receive(Request({"192.0.2.7", MAC}, "192.0.2.1"));
    EXPECT_EQ(Entry("192.0.2.7"), "learnt " + MAC + here);
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.7", MAC));
    EXPECT_EQ(Entry("192.0.2.7"), "static " + MAC + here);
    port.Receive(Request({"192.0.2.7", OTHER_MAC}, "192.0.2.1"));
    EXPECT_EQ(Entry("192.0.2.7"), "static " + MAC + here);
    management.Set(ARP_SETTING_STATIC_HOST, Configured("192.0.2.7", OTHER_MAC, port.ifIndex));
    EXPECT_EQ(Entry("192.0.2.7"), "static " + OTHER_MAC + here);
    device.Pass(3h);
    EXPECT_EQ(Entry("192.0.2.7"), "static " + OTHER_MAC + here);
    management.Delete(ARP_SETTING_STATIC_HOST, Configured("192.0.2.7", OTHER_MAC));
    EXPECT_EQ(Entry("192.0.2.7"), "none");
    device.ExpectCleanEnd();
}

TEST_F(StaticEntries, AreInvalidWhereTheyCannotHold)
{
    management.Create(ARP_SETTING_STATIC_HOST, Configured("198.51.100.7", MAC, port.ifIndex));
    EXPECT_EQ(Entry("198.51.100.7"), "static " + MAC + " invalid" + here);
    management.Create(ARP_SETTING_STATIC_HOST, Configured("198.51.100.8", MAC, 99));
    EXPECT_EQ(Entry("198.51.100.8"), "none");
    management.Create(ARP_SETTING_STATIC_HOST, Configured("198.51.100.9", MAC));
    EXPECT_EQ(Entry("198.51.100.9"), "static " + MAC);  // waits for its host
    management.Create(ARP_SETTING_STATIC_DOMAIN_HOST, board::Record(50)
                                                          .U32(0, Ip("192.0.2.9"))
                                                          .U32(18, port.ifIndex)
                                                          .U32(22, 1)
                                                          .U32(26, 5000)
                                                          .U32(42, Ip("203.0.113.1"))
                                                          .U32(46, Ip("203.0.113.2")));
    const ARP_TBL_ENTRY *entry = device.Entry("192.0.2.9");
    ASSERT_TRUE(entry && entry->tunnel);
    EXPECT_EQ(entry->tunnel->TunnellDstIp, Ip("203.0.113.2"));
    device.ExpectCleanEnd();
}

TEST_F(StaticEntries, WithoutRoomArePlacedOnceThereIsSome)
{
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.20", MAC, port.ifIndex));
    device.Refuse({.call = "ZEL_SimpleAlloc_F"});
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.21", MAC, port.ifIndex));
    device.Allow();
    EXPECT_EQ(Entry("192.0.2.21"), "none");
    management.Delete(ARP_SETTING_STATIC_HOST, Configured("192.0.2.20", MAC));
    EXPECT_EQ(Entry("192.0.2.21"), "static " + MAC + here);

    device.Refuse({.call = "ZEL_SimpleAlloc_F"});
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.22", MAC, port.ifIndex));
    device.Allow();
    management.Delete(ARP_SETTING_STATIC_HOST, Configured("192.0.2.22", MAC));
    management.Delete(ARP_SETTING_STATIC_HOST, Configured("192.0.2.21", MAC));
    EXPECT_EQ(Entry("192.0.2.22"), "none");
    device.ExpectCleanEnd();
}

TEST_F(StaticEntries, ChangeWithoutNewMemory)
{
    constexpr uint32_t PORT = 105;
    const uint32_t vlanIf = device.AddInterface({.address = "10.0.0.1/24", .phyType = ARP_IF_VLANIF}).ifIndex;
    management.Create(ARP_SETTING_VLANIF, board::Record(10).U32(0, vlanIf).U16(8, 10));
    const board::Record settings[] = {
        Configured("192.0.2.9", MAC, port.ifIndex), Configured("10.0.0.9", MAC, vlanIf).U32(22, PORT).U16(26, 10),
        board::Record(50).U32(0, Ip("192.0.2.8")).U32(18, port.ifIndex).U32(22, 1).U32(26, 5000).U32(46, 7)};
    constexpr uint32_t CLASSES[] = {ARP_SETTING_STATIC_HOST, ARP_SETTING_STATIC_HOST, ARP_SETTING_STATIC_DOMAIN_HOST};
    for (const std::string &mac : {MAC, OTHER_MAC}) {
        for (size_t i = 0; i < std::size(settings); i++) {
            const ARP_MAC bytes = Mac(mac);
            board::Record changed = settings[i];
            EXPECT_EQ(management.Create(CLASSES[i], changed.Raw(12, {bytes.byte, bytes.byte + 6})), 0u) << mac << i;
        }
        for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
            device.Refuse({.call = call, .times = board::ALWAYS});
        }
    }
    device.Allow();
    EXPECT_EQ(Entry("192.0.2.9"), "static " + OTHER_MAC + here);
    EXPECT_EQ(Entry("10.0.0.9"), "static " + OTHER_MAC + " on " + std::to_string(vlanIf));
    EXPECT_TRUE(device.Entry("10.0.0.9")->pv);
    EXPECT_EQ(Entry("192.0.2.8"), "static " + OTHER_MAC + here);
    EXPECT_EQ(device.Entry("192.0.2.8")->tunnel->TunnellDstIp, 7u);
    device.ExpectCleanEnd();
}

TEST_F(StaticEntries, AreDeletedAndMovedTogether)
{
    const auto configure = [&] {
        for (const char *ip : {"192.0.2.30", "192.0.2.31"}) {
            management.Create(ARP_SETTING_STATIC_HOST, Configured(ip, MAC, port.ifIndex));
        }
        management.Create(ARP_SETTING_STATIC_HOST, Configured("10.0.0.1", MAC, 0, 5));
    };
    const auto batch = [&](board::Operation operation, std::vector<board::Record> records, uint32_t field) {
        management.Send(board::CONFIGURATION, {{.classId = ARP_SETTING_STATIC_HOST,
                                                .operation = operation,
                                                .records = std::move(records),
                                                .marked = {FIELD_VR, field}}});
    };
    configure();
    device.Refuse({.call = "ZEL_SimpleAlloc_F"});
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.32", MAC, port.ifIndex));  // waits for room
    device.Allow();
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.33", MAC));
    device.Miss(port.ifIndex, "192.0.2.33");  // so it is found there, but not configured
    batch(board::BATCH_SET, {Configured("0.0.0.0", MAC, port.ifIndex, 0), Configured("0.0.0.0", MAC, port.ifIndex, 9)},
          FIELD_VRF);
    EXPECT_EQ(Entry("192.0.2.31"), "none");
    EXPECT_EQ(Entry("192.0.2.31", 9), "static " + MAC + here);
    EXPECT_EQ(Entry("192.0.2.32"), "none");
    EXPECT_EQ(Entry("192.0.2.32", 9), "static " + MAC + here);
    EXPECT_EQ(Entry("192.0.2.33"), "static " + MAC + here);
    batch(board::BATCH_DELETE, {Configured("0.0.0.0", MAC, 0, 5)}, FIELD_VRF);
    EXPECT_EQ(Entry("10.0.0.1", 5), "none");
    EXPECT_EQ(Entry("192.0.2.30", 9), "static " + MAC + here);
    batch(board::BATCH_DELETE, {Configured("0.0.0.0", MAC)}, FIELD_VR);
    EXPECT_EQ(Entry("192.0.2.30", 9), "none");
    device.ExpectCleanEnd();
}

TEST_F(StaticEntries, FollowTheAddressesOfTheirInterface)
{
    management.Create(ARP_SETTING_STATIC_HOST, Configured("198.51.100.7", MAC, port.ifIndex));
    const std::string valid = "static " + MAC + here, invalid = "static " + MAC + " invalid" + here,
                      own = "learnt 02:00:00:00:00:01" + here;
    const std::pair<const char *, std::string> steps[] = {
        {"198.51.100.1/24", valid}, {"198.51.100.7/24", own}, {"198.51.100.1/24", valid}, {"203.0.113.1/24", invalid}};
    for (const auto &[second, entry] : steps) {
        device.interfaces.SetAddresses(port.ifIndex, {"192.0.2.1/24", second});
        Device::Pass(100ms);
        EXPECT_EQ(Entry("198.51.100.7"), entry) << second;
    }
    device.ExpectCleanEnd();
}

TEST_F(StaticEntries, StayWhenTheirInterfaceIsReset)
{
    port.Receive(Request({"192.0.2.7", MAC}, "192.0.2.1"));
    port.Receive(Request({"192.0.2.8", OTHER_MAC}, "192.0.2.1"));
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.7", MAC));
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.9", MAC, port.ifIndex));
    device.Run([&](ARP_COMP_CB *ctx) {
        return ARP_TABLE_ResetTableByIf(ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), 0xFFFFFFFF, ctx);
    });
    Device::Pass(100ms);
    EXPECT_EQ(Entry("192.0.2.7"), "static " + MAC);  // until there is traffic for it
    EXPECT_EQ(Entry("192.0.2.8"), "none");
    EXPECT_EQ(Entry("192.0.2.9"), "static " + MAC + here);
    device.ExpectCleanEnd();
}

TEST_F(StaticEntries, HoldAfterARestart)
{
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.7", MAC, port.ifIndex));
    management.Create(ARP_SETTING_STATIC_HOST, Configured("192.0.2.8", MAC));
    EXPECT_EQ(device.Destroy(), 0u);
    device.Start();
    Device::Pass(10s);
    EXPECT_EQ(Entry("192.0.2.7"), "static " + MAC + here);
    EXPECT_EQ(Entry("192.0.2.8"), "static " + MAC);
    device.ExpectCleanEnd();
}

}  // namespace

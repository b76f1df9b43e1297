// Next hops that traffic engineering depends on, and their alarms.

#include "backup/arp_bas_bim.h"
#include "diagnostics/show_statistics.h"
#include "engine.h"
#include "frame/message.h"
#include "lab.h"
#include "statistics/arp_bas_te.h"
#include "table/arp_bas_vr.h"
#include "statistics/alarms.h"

namespace {

using namespace lab;

struct NextHops : testing::Test {
    enum : uint8_t { REGISTER = 9, UNREGISTER = 10, BEGIN = 11, END = 12, BATCH = 13, CHANGE = 14 };
    static constexpr uint16_t ADD = 27, DELETE = 28;
    Device device{{.partners = {ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_FES}}};
    Port port = device.AddInterface({.address = "10.0.0.1/24"});
    Port other = device.AddInterface({.address = "10.0.1.1/24"});

    void Tell(uint8_t type, const board::Bytes &items = {}, uint32_t number = 0)
    {
        const auto length = static_cast<uint16_t>(20 + items.size());
        device.Partner(ARP_COMP_TYPE_LSC)
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(number).U32(0).Raw(items));
        board::Run();
    }

    static Wire NextHop(const std::string &ip, uint32_t ifIndex, uint16_t what = ADD, uint32_t instance = 5)
    {
        return Wire().U16(what).U16(24).U32(instance).U32(0).U32(0).U32(ifIndex).U32(Ip(ip)).U32(0);
    }

    NextHops()
    {
        device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(0, ctx); });
        Tell(REGISTER);
        Tell(BEGIN, {}, 1);
        Tell(END, {}, 2);
    }

    /// The alarms since the last look: "+" raised or "-" cleared, with the next hop's address, or the cause.
    std::string Alarms()
    {
        std::string all;
        for (const board::Report &alarm : device.Journal().Take(ARP_ALARM_NEXT_HOP_UNKNOWN)) {
            const bool isRaised = alarm.kind == board::Report::ALARM;
            all += (isRaised ? "+" + alarm.arguments.at(0) : "-" + std::to_string(alarm.cause)) + " ";
        }
        return all;
    }

    /// The display, without the lines of counters.
    std::string Shown(const std::vector<std::string> &arguments = {})
    {
        const std::string page = device.Show(ARP_MNT_GetTeInfo, arguments).at(0);
        const size_t first = page.find("  ARP Te Info");
        return first == std::string::npos ? "" : page.substr(first);
    }
};

TEST_F(NextHops, AreKnownOnceByAddressAndInterface)
{
    Tell(CHANGE, NextHop("10.0.0.7", port.ifIndex));
    Tell(CHANGE, NextHop("10.0.0.7", port.ifIndex, ADD, 6));
    Tell(CHANGE, NextHop("10.0.0.7", other.ifIndex));
    const std::string page = device.Show(ARP_MNT_GetTeInfo).at(0);
    EXPECT_NE(page.find("Te Node Num = 2\r\n"), std::string::npos) << page;
    EXPECT_NE(page.find("Real Te [Add=3  Del=0]"), std::string::npos) << page;
    EXPECT_EQ(page.find("InstanceId=6"), std::string::npos) << page;
    Tell(CHANGE, NextHop("10.0.0.7", port.ifIndex, DELETE));
    EXPECT_EQ(Shown().find("Interface=" + std::to_string(port.ifIndex)), std::string::npos);
    Tell(UNREGISTER);
    EXPECT_EQ(Shown(), "");
    device.ExpectCleanEnd();
}

TEST_F(NextHops, GoWithThePushThatLacksThem)
{
    Tell(CHANGE, NextHop("10.0.0.7", port.ifIndex));
    Tell(CHANGE, NextHop("10.0.0.8", port.ifIndex));
    EXPECT_EQ(Alarms(), "+10.0.0.7 +10.0.0.8 ");
    Tell(BEGIN, {}, 1);
    Tell(BATCH, NextHop("10.0.0.8", port.ifIndex), 2);
    Tell(END, {}, 3);
    EXPECT_EQ(Alarms(), "-3 ");
    device.Partner(ARP_COMP_TYPE_LSC).Leave();
    board::Run();
    EXPECT_EQ(Alarms(), "-3 ");
    device.ExpectCleanEnd();
}

TEST_F(NextHops, HaveAnAlarmWhileTheyHaveNoEntry)
{
    Engine engine{device};
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_ARP);
    const Host host{"10.0.0.7", "02:00:00:00:00:07"};
    port.Receive(Request(host, "10.0.0.1"));
    device.Pass(1s);
    const uint32_t alarms = device.MemoryHandle(0x08590000 + ARP_MEM_ALARM);
    device.Refuse({.call = "ZEL_Malloc_F", .subject = alarms, .times = board::ALWAYS});
    Tell(CHANGE, NextHop(host.ip, port.ifIndex));
    EXPECT_EQ(Alarms(), "");
    Tell(CHANGE, NextHop(host.ip, other.ifIndex));
    Tell(CHANGE, NextHop("10.0.0.8", port.ifIndex));
    EXPECT_EQ(Alarms(), "+10.0.0.7 +10.0.0.8 ");
    device.Pass(1min);
    EXPECT_EQ(Alarms(), "+10.0.0.7 +10.0.0.8 ") << "they are raised again";

    device.Refuse({.call = "FM_Alarm"});
    port.Receive(Request({"10.0.0.8", "02:00:00:00:00:08"}, "10.0.0.1"));
    device.Pass(1s);
    EXPECT_EQ(Alarms(), "-1 ");
    Tell(CHANGE, NextHop(host.ip, other.ifIndex, DELETE));
    EXPECT_EQ(Alarms(), "-3 ");
    port.Down();
    device.Pass(20s);  // entries stay a little
    EXPECT_EQ(Alarms(), "+10.0.0.7 +10.0.0.8 ");
    Tell(UNREGISTER);
    EXPECT_EQ(Alarms(), "-3 -3 ");
    device.Pass(1min);
    EXPECT_EQ(Alarms(), "");

    Tell(REGISTER);
    Tell(CHANGE, NextHop("10.0.0.9", port.ifIndex));
    device.ExpectCleanEnd();
}

TEST_F(NextHops, HaveTheirAlarmsWithoutAnEngine)
{
    port.Receive(Request({"10.0.0.7", "02:00:00:00:00:07"}, "10.0.0.1"));
    Tell(CHANGE, NextHop("10.0.0.7", port.ifIndex));
    port.Down();
    device.Pass(20s);
    EXPECT_EQ(Alarms(), "+10.0.0.7 ");
    port.Up();
    port.Receive(Request({"10.0.0.7", "02:00:00:00:00:07"}, "10.0.0.1"));
    device.Pass(5s);
    EXPECT_EQ(Alarms(), "-1 ");
}

/// A static entry whose address is on no interface reaches nobody, whether it was there first or not.
TEST_F(NextHops, HaveAnAlarmWhileTheirEntryHasNoInterface)
{
    const auto configure = [&] {
        device.Management().Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip("198.51.100.7")});
    };
    configure();
    Tell(CHANGE, NextHop("198.51.100.7", port.ifIndex));
    EXPECT_EQ(Alarms(), "+198.51.100.7 ");
    configure();
    EXPECT_EQ(Alarms(), "");
}

TEST_F(NextHops, HaveTheirAlarmsShownAloneOrTogether)
{
    Tell(CHANGE, NextHop("10.0.0.7", port.ifIndex));
    Tell(CHANGE, NextHop("10.0.0.8", port.ifIndex));
    const std::string ifIndex = std::to_string(port.ifIndex);
    const auto line = [&](const std::string &ip) {
        return "  ARP Fail (NextHop=" + ip + " Interface=" + ifIndex + " vsId=0 VPNIndex=0 InstanceId=0)\r\n";
    };
    const struct {
        std::vector<std::string> arguments;
        std::string expected;
    } cases[] = {
        {{"te", "0", "0", "0.0.0.0", "0"}, line("10.0.0.7") + line("10.0.0.8")},
        {{"te", "0", "0", "10.0.0.8", ifIndex}, line("10.0.0.8")},
        {{"te", "0", "0", "10.0.0.9", ifIndex}, ""},
        {{"te", "0", "0", "10.0.0", ifIndex}, "Info: Input ipAddr error.\r\n\r\n"},
        {{"77", "10.0.0.7", "swift"}, "Info: The partner does not exist.\r\n\r\n"},
    };
    for (const auto &[arguments, expected] : cases) {
        EXPECT_EQ(device.Show(ARP_MNT_GetAlarmInfo, arguments).at(0), expected);
    }
    EXPECT_EQ(device.Show(ARP_MNT_GetAlarmInfo, {"te", "0"}).at(0).find("Info: Pls input correct para."), 0u);
}

TEST_F(NextHops, AreCheckedOnceARestartHasBroughtTheEntriesBack)
{
    device.Context()->restart->isBringingBack = true;
    Tell(CHANGE, NextHop("10.0.0.7", port.ifIndex));
    EXPECT_EQ(Alarms(), "");
    device.Context()->restart->isBringingBack = false;
    device.Run(ARP_COR_TE_CheckAll);
    device.Run(ARP_COR_TE_CheckAll);
    EXPECT_EQ(Alarms(), "+10.0.0.7 ");
}

/// Where a page is full, its last line tells which one to go on with.
TEST_F(NextHops, AreShownInWholeLines)
{
    for (int host = 1; host <= 30; host++) {
        Tell(CHANGE, NextHop("198.51.100." + std::to_string(100 + host), port.ifIndex, ADD, ~0U));
    }
    const std::string shown = Shown();
    EXPECT_TRUE(shown.ends_with("AlarmStatus=1)\r\n")) << shown;
}

TEST_F(NextHops, AreShownTwentyAtATime)
{
    for (int host = 1; host <= 30; host++) {
        Tell(CHANGE, NextHop("10.0.0." + std::to_string(100 + host), port.ifIndex));
    }
    const struct {
        std::vector<std::string> arguments;
        const char *first, *last, *missing;
    } cases[] = {
        {{}, "10.0.0.101 ", "10.0.0.120 ", "10.0.0.121 "},
        {{"0", "25"}, "10.0.0.125 ", "10.0.0.130 ", "10.0.0.124 "},
    };
    for (const auto &[arguments, first, last, missing] : cases) {
        const std::string shown = Shown(arguments);
        EXPECT_NE(shown.find(first), std::string::npos) << shown;
        EXPECT_NE(shown.find(last), std::string::npos) << shown;
        EXPECT_EQ(shown.find(missing), std::string::npos) << shown;
    }
    EXPECT_EQ(device.Show(ARP_MNT_GetTeInfo, {"9"}).at(0), "Info: The VS does not exist.\r\n\r\n");
}

}  // namespace

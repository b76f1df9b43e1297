// Hosts that use an address or a MAC of the device.

#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "protocol/address_claims.h"
#include "protocol/duplicate_macs.h"
#include "statistics/arp_bas_log.h"
#include "statistics/logs.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_vr.h"
#include "management/query_classes.h"
#include "statistics/alarms.h"

namespace {

using namespace lab;

const Host OWN{"192.0.2.1", "02:00:00:00:00:01"};
const std::string IMPOSTOR = "02:00:00:00:00:07";
const Packet DEFENCE{.operation = 2, .sender = OWN, .target = {OWN.ip, BROADCAST}, .from = OWN.mac, .to = BROADCAST};

struct Conflicts : testing::Test {
    Device device;
    Port port = device.AddInterface({.address = OWN.ip + "/24", .mac = OWN.mac});

    Conflicts()
    {
        device.Pass(30s);  // until the interface has announced itself
        port.TakeSent();
    }

    void Claim(const std::string &ip, const std::string &mac)
    {
        port.Receive(Gratuitous({ip, mac}));
    }

    /// What became of an alarm since the last look: "+" raised, "-" cleared, each with this argument.
    std::string Alarms(uint32_t id, size_t argument)
    {
        std::string all;
        for (const board::Report &alarm : device.Journal().Take(id)) {
            all += (alarm.kind == board::Report::ALARM ? "+" : "-") + alarm.arguments[argument] + " ";
        }
        return all;
    }
};

TEST_F(Conflicts, OverAnAddressAreFoughtUntilTheOtherHostIsSilent)
{
    for (int claim = 0; claim < 6; claim++) {
        Claim(OWN.ip, IMPOSTOR);
    }
    EXPECT_EQ(port.TakeSent(), std::vector(5, DEFENCE));  // the sixth is one too many
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 1), "+192.0.2.1 ");
    device.Pass(6s);
    EXPECT_EQ(port.TakeSent(), std::vector{DEFENCE});
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 1), "");
    device.Pass(5s);
    EXPECT_EQ(port.TakeSent(), std::vector{DEFENCE});
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 1), "-192.0.2.1 ");
    device.Pass(1min);
    EXPECT_EQ(port.TakeSent(), std::vector<Packet>{});

    for (int claim = 0; claim < 3600 / 5; claim++) {
        Claim(OWN.ip, IMPOSTOR);
        device.Pass(5s);
    }
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 1), "+192.0.2.1 +192.0.2.1 ");  // again after an hour
    device.ExpectCleanEnd();
}

TEST_F(Conflicts, DoNotBeginWhenAHostAsksWhetherTheAddressIsFree)
{
    const Host asker{"0.0.0.0", IMPOSTOR}, virtualHost{"192.0.2.100", "00:00:5e:00:01:07"};
    const Packet question = Request(asker, OWN.ip);
    const auto answers = [&](int questions) {
        for (int number = 0; number < questions; number++) {
            port.Receive(question);
        }
        return port.TakeSent();
    };
    EXPECT_EQ(answers(1), std::vector<Packet>{}) << "unless the product wants it";
    device.Management().Set(ARP_SETTING_PRODUCT_WORD, settings::ProductWord{.word = ARP_SPEC_PROBE_DEFENCE});
    EXPECT_EQ(answers(20), std::vector(20, Reply(OWN, asker)));
    EXPECT_EQ(device.Journal().Take(ARP_LOG_ADDRESS_CONFLICT).size(), 1u);
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 1), "");

    port.Receive(Request(asker, virtualHost.ip));
    EXPECT_EQ(port.TakeSent(), std::vector<Packet>{}) << "while another router holds it";
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_IF_IPADDR address{.ipAddr = Ip(virtualHost.ip), .ipMask = 0xFFFFFF00, .vrrpId = 7};
        EXPECT_EQ(ARP_POLICY_AddPolicyByAddVrrpIpAddr(ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), &address, ctx), 0u);
    });
    port.Receive(Request(asker, virtualHost.ip));
    EXPECT_EQ(port.TakeSent(), std::vector{Reply(virtualHost, asker)});

    device.Management().Create(ARP_SETTING_MAC_RATE,
                               board::Record().U32(0, 1).Raw(4, {2, 0, 0, 0, 0, 7}).U32(10, 3).U32(14, 0));
    device.Pass(2s);
    EXPECT_EQ(answers(10).size(), 3u);
    device.Pass(1min);
    EXPECT_EQ(port.TakeSent(), std::vector<Packet>{});
    EXPECT_EQ(device.Entry("0.0.0.0"), nullptr);
}

TEST_F(Conflicts, EndWithTheAddressOrTheInterface)
{
    device.interfaces.SetAddresses(port.ifIndex, {"192.0.2.1/24", "198.51.100.1/24"});
    board::Run();
    const auto quarrel = [&] {
        for (const char *ip : {"192.0.2.1", "198.51.100.1"}) {
            Claim(ip, IMPOSTOR);
            Claim(ip, OWN.mac);
        }
        EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 1), "+192.0.2.1 +198.51.100.1 ");
        EXPECT_EQ(Alarms(ARP_ALARM_MAC_AND_ADDRESS_USED, 2), "+192.0.2.1 +198.51.100.1 ");
    };
    quarrel();
    device.interfaces.SetAddresses(port.ifIndex, {"198.51.100.1/24"});
    board::Run();
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 1), "-192.0.2.1 ");
    EXPECT_EQ(Alarms(ARP_ALARM_MAC_AND_ADDRESS_USED, 2), "-192.0.2.1 ");

    device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, port.ifIndex));
    board::Run();
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 1), "-198.51.100.1 ");
    EXPECT_EQ(Alarms(ARP_ALARM_MAC_AND_ADDRESS_USED, 2), "-198.51.100.1 ");
    device.ExpectCleanEnd();
}

TEST_F(Conflicts, EndInTheVirtualRouterWhereTheyBegan)
{
    constexpr size_t VIRTUAL_ROUTER = 5;
    Claim(OWN.ip, IMPOSTOR);
    device.AddInterface({.address = OWN.ip + "/24", .ifIndex = port.ifIndex, .vrId = 1});
    device.Pass(1min);
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, VIRTUAL_ROUTER), "+0 -0 ");
}

TEST_F(Conflicts, EndUnderTheMacThatBeganThem)
{
    Claim(OWN.ip, IMPOSTOR);
    Claim(OWN.ip, "02:00:00:00:00:08");
    device.Pass(1min);
    EXPECT_EQ(Alarms(ARP_ALARM_ADDRESS_CLAIMED, 2), "+0200-0000-0007 -0200-0000-0007 ");
}

TEST_F(Conflicts, OverAMacAreReportedWhileTheyLast)
{
    const std::string vrrpMac = "00:00:5e:00:01:07";
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_IF_IPADDR virtualIp{.ipAddr = Ip("192.0.2.100"), .ipMask = 0xFFFFFF00, .vrrpId = 7};
        EXPECT_EQ(ARP_POLICY_AddPolicyByAddVrrpIpAddr(ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), &virtualIp, ctx),
                  0u);
    });
    Claim("192.0.2.100", vrrpMac);  // the group's other router announces it
    EXPECT_EQ(Alarms(ARP_ALARM_MAC_USED, 2), "");
    Claim("192.0.2.7", OWN.mac);
    Claim("192.0.2.7", OWN.mac);
    EXPECT_EQ(Alarms(ARP_ALARM_MAC_USED, 2), "+192.0.2.7 ");

    device.Pass(31min);
    const std::vector<board::Report> alarms = device.Journal().Take(ARP_ALARM_MAC_USED);
    ASSERT_EQ(alarms.size(), 31u);  // every minute, and its end after half an hour
    EXPECT_EQ(alarms[29].kind, board::Report::ALARM);
    EXPECT_EQ(alarms[30].kind, board::Report::ALARM_CLEARED);
}

TEST_F(Conflicts, BeyondTheMaximumTakeThePlaceOfTheOldest)
{
    const struct {
        const char *what;
        std::chrono::seconds age;
        const char *refused;  // a call of the platform
        uint32_t skip;
        const char *alarms;
    } cases[] = {
        {"one that is fresh", 59s, "", 0, ""},
        {"an old one", 60s, "", 0, "-192.0.2.7 +192.0.2.8 "},
        {"an old one whose alarm stays", 60s, "FM_Alarm", 1, ""},
        {"an old one that has no alarm", 60s, "FM_Alarm", 0, ""},
    };
    for (const auto &test : cases) {
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_ALARM_ForgetAllConflicts(ctx);
            ctx->log->conflicts[ARP_CONFLICT_MAC].maxNum = 1;
            ctx->log->conflicts[ARP_CONFLICT_MAC].resolveSeconds = 1800;
        });
        if (*test.refused) {
            device.Refuse(
                {.call = test.refused, .subject = ARP_ALARM_MAC_USED, .skip = test.skip, .times = board::ALWAYS});
        }
        Claim("192.0.2.7", OWN.mac);
        device.Pass(test.age);
        Alarms(ARP_ALARM_MAC_USED, 2);
        Claim("192.0.2.8", OWN.mac);
        EXPECT_EQ(Alarms(ARP_ALARM_MAC_USED, 2), test.alarms) << test.what;
        device.Allow();
    }
}

// ---- duplicate MACs

/// What is told of each: the last byte of its MAC, and for how many seconds it is still kept.
using Told = std::vector<std::pair<uint8_t, uint32_t>>;

Told Read(const std::vector<board::Record> &records)
{
    Told told;
    for (const board::Record &record : records) {
        told.emplace_back(record.U8(63), record.U32(72));
    }
    return told;
}

void Keep(uint32_t number, uint32_t seconds, ARP_COMP_CB *ctx)
{
    ARP_DUP_MAC_RECORD record{.vrId = 0, .ipAddr = Ip(OWN.ip), .mac = Mac(IMPOSTOR), .bridgeKind = 1};
    record.mac.byte[4] = static_cast<uint8_t>(number >> 8);
    record.mac.byte[5] = static_cast<uint8_t>(number);
    ARP_PROTOCOL_FUNC_KeepDupMac(record, seconds, ctx);
}

TEST(DuplicateMacs, AreKeptForThreeMinutesAfterTheLastClaim)
{
    Device device;
    Port port = device.AddInterface({.address = OWN.ip + "/24", .mac = OWN.mac, .phyType = ARP_IF_VBDIF});
    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SearchOrCreateVrNode(0, ctx)->DupMacEnable = 1; });
    const auto told = [&] { return Read(device.Management().Read(ARP_QUERY_DUPLICATE_MACS, {{1, 0u}})); };
    port.Receive(Gratuitous({OWN.ip, IMPOSTOR}));
    port.Receive(Gratuitous({"192.0.2.8", "02:00:00:00:00:08"}));
    device.Pass(100s);
    EXPECT_EQ(told(), (Told{{7, 80}}));
    port.Receive(Gratuitous({OWN.ip, IMPOSTOR}));
    device.Pass(179s);
    EXPECT_EQ(told(), (Told{{7, 1}}));
    device.Pass(1s);
    EXPECT_EQ(told(), Told{});
}

TEST(DuplicateMacs, AgeOnTheStandbyBoardToo)
{
    Device device({.role = board::STANDBY});
    device.Run([](ARP_COMP_CB *ctx) {
        Keep(1, 100, ctx);
        Keep(2, 180, ctx);
    });
    device.Pass(100s);
    device.Board().BecomePrimary();
    board::Run();
    device.Pass(10s);
    EXPECT_EQ(Read(device.Management().Read(ARP_QUERY_DUPLICATE_MACS, {{1, 0u}})), (Told{{2, 70}}));
    device.ExpectCleanEnd();
}

TEST(DuplicateMacs, AreToldPageByPage)
{
    Device device;
    device.Run([](ARP_COMP_CB *ctx) {
        for (uint32_t number = 1; number <= 1100; number++) {
            Keep(number, 180, ctx);
        }
        EXPECT_EQ(ctx->dupMac->nodes.count, 1000u);
    });
    const auto ask = [&](const board::Bytes &option, size_t room) {
        CMF_ATOM query{.classId = ARP_QUERY_DUPLICATE_MACS, .conditions = {{1, 0u}}, .option = option};
        query.answer.room = room * 96;
        return device.Management().Ask(query);
    };
    const CMF_ANSWER full = ask({}, 1000);
    ASSERT_EQ(full.records.size(), 512u);
    const CMF_ANSWER next = ask(full.option, 1000);
    ASSERT_EQ(next.records.size(), 1u);
    EXPECT_EQ(next.records[0].U8(63), uint8_t{513 % 256});

    const CMF_ANSWER cut = ask({}, 40);
    ASSERT_EQ(cut.records.size(), 40u);
    const CMF_ANSWER rest = ask(cut.option, 2);
    ASSERT_EQ(rest.records.size(), 2u);
    EXPECT_EQ(rest.records[0].U8(63), 40);  // the last one comes again
    EXPECT_EQ(rest.records[1].U8(63), 41);
}

}  // namespace

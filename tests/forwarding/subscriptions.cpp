#include <random>

#include "chance.h"
#include "engine.h"
#include "frame/arp_bas_cache.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_deploy_cfg.h"
#include "management/setting_classes.h"
#include "statistics/logs.h"

namespace {

using namespace lab;

using Notes = std::vector<Engine::Note>;

constexpr uint8_t SUBSCRIBED = 2, UNSUBSCRIBED = 3, DATA = 6, SMOOTHING = 17, BEGIN = 18, END = 19, SERVICE = 35;

class Forwarding : public testing::Test {
protected:
    /// Hosts that the component resolved: MACs by address.
    std::map<std::string, std::string> Known()
    {
        std::map<std::string, std::string> hosts;
        device.Run([&](ARP_COMP_CB *ctx) {
            for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
                for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet.entries)) {
                    char ip[16];
                    if (entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC && entry.ArpStatusFlag == ARP_TBL_STATUS_RESOLVED) {
                        hosts[DUX_IpAddrToStr(entry.key.IpAddr, ip, sizeof ip)] = Text(entry.MacAddr);
                    }
                }
            }
        });
        return hosts;
    }

    /// The port groups that engines are to report misses of, and those that this engine does.
    std::set<uint32_t> PortGroups()
    {
        std::set<uint32_t> groups = {0xFFFFFFFF};  // moved MACs come from all
        device.Run([&](ARP_COMP_CB *ctx) {
            for (const ARP_IF_GRP_NODE &group : ARP_LIST_Each<&ARP_IF_GRP_NODE::link>(ctx->deploy->ifGroups)) {
                groups.insert(group.portGroupId);
            }
        });
        return groups;
    }

    std::set<uint32_t> Reported()
    {
        std::set<uint32_t> groups;
        for (const auto &[key, value] : engine.tables[ARP_FES_DATA_EVENT]) {
            groups.insert(HostReader(value.data(), value.size()).U32(12));
        }
        return groups;
    }

    /// Hosts ask for our address, and are learnt with it.
    void Meet(uint32_t first, uint32_t count, uint8_t macEnd = 7)
    {
        for (uint32_t i = first; i < first + count; i++) {
            char ip[16];
            port.Queue(Request({DUX_IpAddrToStr(Ip("10.0.1.0") + i, ip, sizeof ip), Text({{2, 0, 0, 0, 0, macEnd}})},
                               "10.0.0.1"));
        }
        board::Run();
    }

    void Subscribe(uint16_t tableId = ARP_FES_DATA_ARP)
    {
        engine.Grant();
        engine.Subscribe(tableId);
        engine.TakeNotes();
    }

    Device device{{.partners = {ARP_COMP_TYPE_FES}}};
    Port port = device.AddInterface({.address = "10.0.0.1/8"});
    Engine engine{device};
};

TEST_F(Forwarding, AnEngineGetsTheTableAndThenEveryChange)
{
    Meet(0, 300);
    engine.Subscribe(ARP_FES_DATA_ARP);  // before its service was granted
    EXPECT_EQ(engine.TakeNotes(), Notes{});

    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_ARP);
    EXPECT_EQ(engine.TakeNotes(), (Notes{{SERVICE, 0},
                                         {SUBSCRIBED, ARP_FES_DATA_ARP},
                                         {BEGIN, ARP_FES_DATA_ARP},
                                         {DATA, ARP_FES_DATA_ARP, 279},
                                         {DATA, ARP_FES_DATA_ARP, 21},
                                         {END, ARP_FES_DATA_ARP}}));
    EXPECT_EQ(engine.Hosts().size(), 300u);
    EXPECT_EQ(engine.Hosts(), Known());

    Meet(299, 3);  // one is known already
    EXPECT_EQ(engine.TakeNotes(), (Notes{{DATA, ARP_FES_DATA_ARP, 2}}));
    EXPECT_EQ(engine.Hosts(), Known());

    device.interfaces.SetAddresses(port.ifIndex, {});  // they all go with the address
    Device::Pass(1s);
    EXPECT_EQ(Known().size(), 0u);
    EXPECT_EQ(engine.Hosts(), Known());
    Device::Pass(1min);
    EXPECT_EQ(engine.gaps, 0u);
    device.ExpectCleanEnd();
}

/// Whatever happens on the way, the engine has the component's tables in the end.
TEST_F(Forwarding, AnEngineEndsUpWithTheSameTablesAfterAnyTrouble)
{
    std::mt19937 generator(Seed());
    const auto random = [&] { return static_cast<uint32_t>(generator()); };
    const auto chance = [&](uint32_t in) { return random() % in == 0; };
    const auto subscribe = [&] {
        engine.Subscribe(ARP_FES_DATA_EVENT);
        engine.Subscribe(ARP_FES_DATA_ARP);
    };
    uint32_t oneInAstray = 0;  // messages that get lost, or arrive twice
    engine.arrivals = [&] { return oneInAstray != 0 && chance(oneInAstray) ? chance(2) * 2 : 1; };
    engine.Grant();
    subscribe();
    for (int round = 0; round < 12; round++) {
        for (int step = 0; step < 30; step++) {
            Meet(random() % 2000, 1 + random() % 400, static_cast<uint8_t>(2 + random() % 5));
            if (chance(10)) {
                engine.endpoint->SetFlowControl(chance(2));
            }
            if (chance(10)) {
                device.Refuse({.call = "ZEL_SEND_MSG", .subject = engine.endpoint->Id(), .times = 1 + random() % 3});
            }
            if (chance(5)) {
                const uint32_t number = 2 + random() % 3;
                const board::Record group = board::Record(36)
                                                .U32(0, ARP_COMP_TYPE_ARP)
                                                .U32(4, device.place.pid)
                                                .U32(16, number)
                                                .U32(20, number);
                chance(2) ? device.Management().Create(ARP_SETTING_INTERFACE_GROUP, group)
                          : device.Management().Delete(ARP_SETTING_INTERFACE_GROUP, group);
            }
            if (chance(20)) {
                engine.acknowledges = chance(2);
            }
            if (chance(20)) {
                oneInAstray = random() % 2 * 50;
            }
            if (chance(30)) {
                engine.RequestSmoothing();
            }
            if (chance(10)) {
                chance(4) ? engine.StopVerification() : engine.RequestVerification();
            }
            if (chance(30)) {  // no memory, for longer than an answer is waited for
                device.Refuse({.call = "ZEL_SimpleAlloc_F", .times = board::ALWAYS});
                chance(2) ? engine.RequestSmoothing() : engine.RequestVerification();
                Device::Pass(std::chrono::seconds(random() % 20));
                device.Allow();
            }
            if (chance(30)) {
                port.Down();
                Device::Pass(10s);
                port.Up();
            }
            if (chance(40)) {
                const uint16_t tableId = chance(2) ? ARP_FES_DATA_ARP : ARP_FES_DATA_EVENT;
                engine.Unsubscribe(tableId);
                engine.Subscribe(tableId);
            }
            if (chance(40)) {
                engine.Crash();
                Meet(random() % 2000, 10);
                engine.Return();
                subscribe();
            }
            Device::Pass(std::chrono::milliseconds(random() % 2000));
        }
        device.Allow();
        oneInAstray = 0;
        engine.acknowledges = true;
        engine.endpoint->SetFlowControl(false);
        engine.Repeat();
        Meet(3000 + round, 1);  // a new host, so a gap is noticed
        Device::Pass(3min);
        ASSERT_EQ(engine.Hosts(), Known()) << round;
        ASSERT_EQ(Reported(), PortGroups()) << round;
    }
    EXPECT_GT(engine.gaps, 0u);
    device.ExpectCleanEnd();
}

TEST_F(Forwarding, ALostMessageIsMadeUpForAtOnce)
{
    Meet(0, 600);
    engine.Grant();
    for (const uint32_t sentBefore : {3, 4, 5}) {  // the subscription's answer, the begin and two with data
        device.Refuse({.call = "ZEL_SEND_MSG", .subject = engine.endpoint->Id(), .skip = sentBefore});
        engine.Subscribe(ARP_FES_DATA_ARP);
        Device::Pass(3s);
        EXPECT_EQ(engine.Hosts(), Known()) << sentBefore;
    }
    device.Refuse({.call = "ZEL_SEND_MSG", .subject = engine.endpoint->Id()});
    Meet(600, 1);
    Device::Pass(3s);
    EXPECT_EQ(engine.Hosts(), Known());
}

TEST_F(Forwarding, AnEngineKeepsWhatItHasUntilThereIsMemoryForAll)
{
    Subscribe(ARP_FES_DATA_EVENT);
    const std::set<uint32_t> wanted = PortGroups();
    device.Refuse({.call = "ZEL_SimpleAlloc_F", .times = board::ALWAYS});
    engine.RequestSmoothing();
    Device::Pass(10s);
    EXPECT_EQ(Reported(), wanted);
    device.Allow();
    engine.tables.clear();
    Device::Pass(10s);
    EXPECT_EQ(Reported(), wanted);
}

TEST_F(Forwarding, AnEngineThatTakesOnlyShortMessagesKeepsNobodyBusy)
{
    Subscribe();
    int begins = 0;
    const auto take = engine.endpoint->onMessage;
    engine.endpoint->onMessage = [&](const board::Message &message) {
        if (message.bytes[3] == BEGIN) {
            begins++;
            device.Refuse({.call = "ZEL_SEND_MSG", .subject = engine.endpoint->Id()});  // the entries that follow
        }
        take(message);
    };
    device.Refuse({.call = "ZEL_SEND_MSG", .subject = engine.endpoint->Id()});
    Meet(0, 1);
    Device::Pass(1min);
    EXPECT_GT(begins, 10);
    EXPECT_LE(begins, 50);
    engine.endpoint->onMessage = take;
    Device::Pass(3s);
    EXPECT_EQ(engine.Hosts(), Known());
}

/// While there is some memory, but never enough for all, the engine isn't told everything over and over.
TEST_F(Forwarding, AShortageThatLastsKeepsNobodyBusy)
{
    Subscribe();
    const auto runShort = [&] {
        device.Allow();
        device.Refuse({.call = "ZEL_SimpleAlloc_F",
                       .subject = device.MemoryHandle(0x08590000 + ARP_MEM_CACHE),
                       .skip = 2,
                       .times = board::ALWAYS});
    };
    runShort();
    Meet(0, 20);
    int begins = 0;
    for (int second = 0; second < 600; second += 5) {
        Meet(20 + second, 5);
        runShort();
        Device::Pass(5s);
        for (const Engine::Note &note : engine.TakeNotes()) {
            begins += note.type == BEGIN;
        }
    }
    EXPECT_EQ(begins, 6);  // after 5 seconds, then 10, 20, 40 ...
    device.Allow();
    Device::Pass(2min);
    EXPECT_EQ(engine.Hosts(), Known());
    EXPECT_EQ(Known().size(), 620u);
}

TEST_F(Forwarding, TheTableGoesToWhoAsksForItAndToNobodyElse)
{
    constexpr uint32_t HOSTS = 2500;  // more than leave at once
    Meet(0, HOSTS);
    Subscribe();
    EXPECT_EQ(engine.Hosts().size(), HOSTS);
    engine.TakeNotes();
    Engine second(device, Device::Pid(ARP_COMP_TYPE_FES, 2));
    device.AddPartner(ARP_COMP_TYPE_FES, 2);
    second.Grant();
    second.Subscribe(ARP_FES_DATA_ARP);
    Device::Pass(1s);
    EXPECT_EQ(second.Hosts(), engine.Hosts());
    EXPECT_EQ(engine.TakeNotes(), std::vector<Engine::Note>{});
}

TEST_F(Forwarding, ABatchEndsAlsoBehindAnEntryThatIsKeptFromEngines)
{
    Meet(0, 1);
    device.Run([](ARP_COMP_CB *ctx) {
        const ARP_TBL_KEY key = {.IpAddr = Ip("10.0.1.0")};
        ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx)->FlushFilterFlag = ARP_TO_FES;
    });
    Subscribe();
    Device::Pass(6s);
    device.Run([&](ARP_COMP_CB *ctx) { EXPECT_EQ(ARP_FES_IsSmoothing(engine.endpoint->Id(), ctx), 0u); });
}

TEST_F(Forwarding, WhatMakesNoSenseIsNotAnswered)
{
    constexpr uint16_t UNKNOWN = 5;
    Subscribe(ARP_FES_DATA_DUP_MAC);
    engine.acknowledges = false;
    engine.Subscribe(ARP_FES_DATA_GATEWAY_MAC);
    engine.TakeNotes();
    const struct {
        const char *what;
        std::function<void()> step;
    } cases[] = {
        {"a table that we don't have", [&] { engine.Subscribe(UNKNOWN); }},
        {"its end", [&] { engine.Unsubscribe(UNKNOWN); }},
        {"an end acknowledged before the begin", [&] { engine.Acknowledge(END, ARP_FES_DATA_GATEWAY_MAC); }},
        {"a begin without the mark of an acknowledgement",
         [&] { engine.Acknowledge(BEGIN, ARP_FES_DATA_GATEWAY_MAC, 0); }},
        {"a batch of another table", [&] { engine.Acknowledge(BEGIN, ARP_FES_DATA_SESSION); }},
        {"a batch that is over", [&] { engine.Acknowledge(BEGIN, ARP_FES_DATA_DUP_MAC); }},
        {"a gap in data of no kind", [&] { engine.ReportGap(5, 1); }},
    };
    for (const auto &row : cases) {
        row.step();
        board::Run();
        EXPECT_EQ(engine.TakeNotes(), Notes{}) << row.what;
    }
    engine.Acknowledge(BEGIN, ARP_FES_DATA_GATEWAY_MAC);
    board::Run();
    EXPECT_EQ(engine.TakeNotes(), (Notes{{END, ARP_FES_DATA_GATEWAY_MAC}}));
}

TEST_F(Forwarding, BatchesWaitForTheirAcknowledgements)
{
    const auto isSmoothing = [&] {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_FES_IsSmoothing(engine.endpoint->Id(), ctx); });
    };
    engine.acknowledges = false;
    Subscribe(ARP_FES_DATA_SESSION);
    Subscribe(ARP_FES_DATA_DUP_MAC);
    Device::Pass(7s);
    EXPECT_EQ(engine.TakeNotes(), (Notes{{BEGIN, ARP_FES_DATA_DUP_MAC},
                                         {BEGIN, ARP_FES_DATA_SESSION},
                                         {BEGIN, ARP_FES_DATA_DUP_MAC},
                                         {BEGIN, ARP_FES_DATA_SESSION}}));
    engine.Acknowledge(BEGIN, ARP_FES_DATA_SESSION);
    engine.Acknowledge(BEGIN, ARP_FES_DATA_DUP_MAC);
    Device::Pass(3s);
    EXPECT_EQ(engine.TakeNotes(), (Notes{{END, ARP_FES_DATA_SESSION},
                                         {END, ARP_FES_DATA_DUP_MAC},
                                         {END, ARP_FES_DATA_DUP_MAC},
                                         {END, ARP_FES_DATA_SESSION}}));
    engine.Acknowledge(END, ARP_FES_DATA_SESSION);
    board::Run();
    EXPECT_TRUE(isSmoothing());

    engine.Subscribe(ARP_FES_DATA_DUP_MAC);  // once more: the end that is still on its way no longer counts
    engine.Acknowledge(END, ARP_FES_DATA_DUP_MAC);
    board::Run();
    EXPECT_TRUE(isSmoothing());
    engine.Acknowledge(BEGIN, ARP_FES_DATA_DUP_MAC);
    engine.Acknowledge(END, ARP_FES_DATA_DUP_MAC);
    board::Run();
    EXPECT_FALSE(isSmoothing());
    engine.TakeNotes();
    Device::Pass(1min);
    EXPECT_EQ(engine.TakeNotes(), Notes{});
}

TEST_F(Forwarding, GapsAreAnsweredAlwaysAndLoggedNowAndThen)
{
    Subscribe();
    engine.resynchronises = false;
    const auto report = [&](int times) {
        for (int i = 0; i < times; i++) {
            engine.ReportGap(7, 40);
        }
        EXPECT_EQ(engine.TakeNotes().size(), static_cast<size_t>(times));
        std::vector<std::vector<std::string>> logs;
        for (const board::Report &log : device.Journal().Take(ARP_LOG_LOST_MESSAGE)) {
            logs.push_back(log.arguments);
        }
        return logs;
    };
    const auto logs = report(6);
    EXPECT_EQ(logs.size(), 5u);
    EXPECT_EQ(logs.at(0), (std::vector<std::string>{"22", "3", "40", "106", std::to_string(engine.endpoint->Id())}));
    Device::Pass(3599s);
    EXPECT_EQ(report(1).size(), 0u);
    Device::Pass(1s);
    EXPECT_EQ(report(2).size(), 1u);
}

TEST_F(Forwarding, ServiceIsWithdrawnAndGranted)
{
    Subscribe();
    Meet(0, 10);
    EXPECT_EQ(engine.TakeNotes(), (Notes{{DATA, ARP_FES_DATA_ARP, 10}}));
    engine.Grant(1);
    Meet(10, 10);
    engine.RequestSmoothing();
    EXPECT_EQ(engine.TakeNotes(), (Notes{{SERVICE, 1}}));
    engine.Restart();
    Subscribe();
    EXPECT_EQ(engine.Hosts(), Known());
}

TEST_F(Forwarding, TablesAreGivenUpOneByOne)
{
    Subscribe(ARP_FES_DATA_EVENT);
    Subscribe();
    engine.Unsubscribe(ARP_FES_DATA_ARP);
    EXPECT_EQ(engine.TakeNotes(), (Notes{{UNSUBSCRIBED, ARP_FES_DATA_ARP}}));
    Meet(0, 10);
    EXPECT_EQ(engine.TakeNotes(), Notes{});

    // The events go on although nothing else does.
    device.Run([](ARP_COMP_CB *ctx) { ARP_CACHE_EventTbl_Dispatch(1, 77, ctx); });
    board::Run();
    EXPECT_EQ(engine.TakeNotes(), (Notes{{DATA, ARP_FES_DATA_EVENT, 4}}));
    engine.Unsubscribe(ARP_FES_DATA_EVENT);
    engine.TakeNotes();
    device.Run([](ARP_COMP_CB *ctx) {
        EXPECT_EQ(ctx->cache->caches.count, 0u);
        EXPECT_EQ(ctx->fes->subscribers.count, 0u);
    });
}

TEST_F(Forwarding, WithoutMemoryASubscriptionLeavesNothingBehind)
{
    engine.Grant();
    for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
        for (uint32_t allowed = 0; allowed < 6; allowed++) {
            device.Refuse({.call = call, .skip = allowed, .times = board::ALWAYS});
            engine.Subscribe(ARP_FES_DATA_DUP_MAC);
            device.Allow();
            device.Run([](ARP_COMP_CB *ctx) { EXPECT_EQ(ctx->cache->caches.count, ctx->fes->subscribers.count); });
            engine.TakeNotes();
            engine.Subscribe(ARP_FES_DATA_DUP_MAC);
            EXPECT_EQ(engine.TakeNotes().size(), 3u) << call << " after " << allowed;
            engine.Unsubscribe(ARP_FES_DATA_DUP_MAC);
        }
    }
    device.ExpectCleanEnd();
}

}  // namespace

// Users of an access server: a manager pushes them, and the component is their gateway on the wire.

#include "access/access_items.h"
#include "access/arp_bras_if.h"
#include "access/arp_bras_ifgroup.h"
#include "access/arp_bras_partner.h"
#include "access/arp_bras_trace.h"
#include "access/arp_bras_user.h"
#include "chance.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/debug_access.h"
#include "diagnostics/show_access.h"
#include "dum_board.h"
#include "frame/tree.h"

namespace {

using namespace access_users;

struct AccessUsers : testing::Test {
    Device device;
    Port port = device.AddInterface({.address = ""});
    board::DataCollection &library = device.Part<board::DataCollection>();

    AccessUsers()
    {
        EXPECT_EQ(port.ifIndex, 1u);
        EXPECT_EQ(device.Run(ARP_BDATA_Init), 0u);
        EXPECT_EQ(device.Run(ARP_BRAS_Init), 0u);
        Deploy(MANAGER);
    }

    void Deploy(uint32_t manager)
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_BRAS_DeployBumCreate(MANAGER_TYPE, manager, ctx);
            ARP_BRAS_BumStatusUp(MANAGER_TYPE, manager, ctx);
        });
    }

    void End()
    {
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_BRAS_DeInit(ctx);
            ARP_BDATA_DeInit(ctx);
        });
        device.ExpectCleanEnd();
    }

    uint32_t Tell(const board::Bytes &item, uint32_t manager = MANAGER)
    {
        return library.Receive(manager, USERS, item);
    }

    void Control(uint8_t operation, uint32_t manager = MANAGER)
    {
        library.Receive(manager, CONTROL, Wire().U16(3).U16(8).U32(0).U16(0).U8(operation).U8(0));
    }

    /// The manager tells all that it has.
    void Push(const std::vector<Wire> &items, uint32_t manager = MANAGER)
    {
        Control(BEGIN, manager);
        for (const Wire &item : items) {
            EXPECT_EQ(Tell(item, manager), 0u);
        }
        Control(END, manager);
    }

    void Restart(uint32_t manager = MANAGER)
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_BRAS_BumStatusDown(MANAGER_TYPE, manager, ctx);
            ARP_BRAS_BumStatusUp(MANAGER_TYPE, manager, ctx);
        });
    }

    static Packet InVlansOf(const User &user, Packet packet)
    {
        packet.outerVlan = user.outerVlan;
        packet.innerVlan = user.innerVlan;
        return packet;
    }

    std::vector<Packet> Answer(const Packet &packet, const User &from)
    {
        port.TakeSent();
        port.Receive(InVlansOf(from, packet));
        return port.TakeSent();
    }

    bool GetsAnswer(const User &from, const std::string &asks = GATEWAY)
    {
        const Packet reply = Reply({asks, from.group ? GROUP_MAC : GATEWAY_MAC}, from);
        return Answer(Request(from, asks), from) == std::vector{InVlansOf(from, reply)};
    }

    /// Probes for a user within that time.
    size_t Probes(const User &user, std::chrono::seconds time)
    {
        port.TakeSent();
        Device::Pass(time);
        const std::vector<Packet> sent = port.TakeSent();
        for (const Packet &probe : sent) {
            EXPECT_EQ(probe, (Packet{.sender = {GATEWAY, GATEWAY_MAC}, .target = user, .to = user.mac}));
        }
        return sent.size();
    }

    uint32_t Count(uint32_t code)
    {
        return device.Context()->bras->stat[code - ARP_BRAS_UNKNOWN_MSG];
    }
};

TEST_F(AccessUsers, AreThoseThatTheirManagerToldLast)
{
    const auto requests = library.TakeSent();
    ASSERT_EQ(requests.size(), 1u);
    EXPECT_EQ(requests[0].destination, MANAGER);
    EXPECT_EQ(requests[0].dataType, CONTROL);
    EXPECT_EQ(requests[0].bytes, Wire().U16(3).U16(8).U32(0).U32(0));
    const User tagged{"10.0.0.9", "02:00:00:00:00:09", 10, 20, 5};
    Push({AddInterface(), AddInterface(APART, 2), AddGroup(5), AddUser(ANN), AddUser(BOB), AddUser(tagged)});
    EXPECT_EQ(library.acknowledged.size(), 2u);
    EXPECT_TRUE(GetsAnswer(ANN) && GetsAnswer(BOB) && GetsAnswer(tagged));

    Restart();
    EXPECT_TRUE(GetsAnswer(ANN));
    Push({AddInterface(), AddUser(BOB), AddUser(tagged)});
    EXPECT_FALSE(GetsAnswer(ANN));
    EXPECT_TRUE(GetsAnswer(BOB));
    EXPECT_FALSE(GetsAnswer(tagged));  // its group is gone, and with it the gateway's MAC
    EXPECT_EQ(device.Run([](ARP_COMP_CB *ctx) { return ARP_BRAS_FindUserIf(2, ctx); }), nullptr);

    EXPECT_EQ(Tell(DeleteUser(BOB)), 0u);
    EXPECT_EQ(Tell(DeleteUser(BOB)), 0u);
    EXPECT_EQ(Count(ARP_BRAS_DEL_USER_NOT_EXIST), 1u);
    EXPECT_FALSE(GetsAnswer(BOB));
    device.Run([](ARP_COMP_CB *ctx) { ARP_BRAS_DeployBumDelete(MANAGER_TYPE, MANAGER, ctx); });
    const uint32_t strangers = Count(ARP_BRAS_RCV_SRC_USER_NOT_EXIST);
    port.Receive(Request(ANN, GATEWAY));
    EXPECT_EQ(Count(ARP_BRAS_RCV_SRC_USER_NOT_EXIST), strangers);  // an interface like others now
    End();
}

TEST_F(AccessUsers, AManagerOutOfStepIsAskedToBeginAgain)
{
    library.TakeSent();
    const auto status = [&](auto change) {
        return [&, change] { device.Run([&](ARP_COMP_CB *ctx) { change(MANAGER_TYPE, MANAGER, ctx); }); };
    };
    const std::function<void()> up = status(ARP_BRAS_BumStatusUp), down = status(ARP_BRAS_BumStatusDown);
    const std::function<void()> begin = [&] { Control(BEGIN); }, end = [&] { Control(END); };
    const struct {
        std::function<void()> event;
        uint32_t state, generation;
        bool asked;
    } steps[] = {
        {up, ARP_BUM_REQUESTED, 0, false},
        {end, ARP_BUM_REQUESTED, 0, true},
        {begin, ARP_BUM_SMOOTHING, 1, false},
        {begin, ARP_BUM_REQUESTED, 1, true},
        {begin, ARP_BUM_SMOOTHING, 2, false},
        {end, ARP_BUM_SYNCHRONISED, 2, false},
        {up, ARP_BUM_SYNCHRONISED, 2, false},
        {begin, ARP_BUM_REQUESTED, 2, true},
        {down, ARP_BUM_DOWN, 2, false},
        {end, ARP_BUM_REQUESTED, 2, true},
        {[&] {
             device.Run([](ARP_COMP_CB *ctx) { ARP_BRAS_BumSmoothTimeOut(ARP_BRAS_GetBumCB(MANAGER, ctx), 0, ctx); });
         },
         ARP_BUM_REQUESTED, 2, true},
    };
    for (const auto &step : steps) {
        step.event();
        const ARP_BRAS_BUM_CB *bum = device.Run([](ARP_COMP_CB *ctx) { return ARP_BRAS_GetBumCB(MANAGER, ctx); });
        EXPECT_EQ(bum->uiState, step.state) << &step - steps;
        EXPECT_EQ(bum->uiVerNo, step.generation) << &step - steps;
        EXPECT_EQ(library.TakeSent().size(), step.asked) << &step - steps;
    }
    library.acknowledged.clear();
    Control(BEGIN, OTHER_MANAGER);  // nobody knows it
    Control(7);
    library.Receive(MANAGER, CONTROL, Wire().U16(3).U16(3).U32(0));
    EXPECT_EQ(library.acknowledged.size(), 0u);
    End();
}

TEST_F(AccessUsers, HaveOthersAnsweredForAsTheirInterfaceSays)
{
    const User sameVlan{"10.0.0.9", "02:00:00:00:00:09", 10}, otherVlan{"10.0.0.10", "02:00:00:00:00:0a", 11},
        asker{"10.0.0.11", "02:00:00:00:00:0b", 10}, farAway{"10.0.9.9", "02:00:00:00:00:0c", 11};
    const User namesake{sameVlan.ip, "02:00:00:00:00:0d", 9};  // of the one in the same VLAN
    Push({AddInterface(), AddUser(sameVlan), AddUser(otherVlan), AddUser(asker), AddUser(farAway), AddUser(namesake)});
    const struct {
        uint32_t flags;
        std::string answered;  // for: gateway, same VLAN, other VLAN, nobody, another subnet
    } cases[] = {{APART, "1011.0"}, {PROXY_ALL, "1111.1"}, {PROXY_NONE, "1000.0"}, {PROXY_ALL | PROXY_NONE, "1000.0"}};
    for (const auto &test : cases) {
        Tell(AddInterface(test.flags));
        std::string answered;
        for (const std::string &target : {std::string(GATEWAY), sameVlan.ip, otherVlan.ip, std::string("10.0.0.99")}) {
            answered += GetsAnswer(asker, target) ? '1' : '0';
        }
        answered += GetsAnswer(asker, farAway.ip) ? ".1" : ".0";
        EXPECT_EQ(answered, test.answered) << test.flags;
    }
    End();
}

TEST_F(AccessUsers, BadPacketsAreDroppedAndCounted)
{
    Push({AddInterface(PROXY_ALL), AddUser(ANN), AddUser({"224.0.0.7", ANN.mac}), AddUser({"127.0.0.7", ANN.mac})});
    const struct {
        Packet packet;
        uint32_t code;
    } cases[] = {
        {Request(BOB, GATEWAY), ARP_BRAS_RCV_SRC_USER_NOT_EXIST},
        {Request({ANN.ip, BOB.mac}, GATEWAY), ARP_BRAS_RCV_SRC_USER_MAC_DIFFER},
        {Gratuitous(ANN), ARP_BRAS_RCV_CHECK_SRC_DST_IP_SAME},
        {Request({ANN.ip, GATEWAY_MAC}, GATEWAY), ARP_BRAS_RCV_CHECK_SRC_GW_MAC_SAME},
        {Request({ANN.ip, NO_MAC}, GATEWAY), ARP_BRAS_RCV_CHECK_SRC_MAC_ERR},
        {Request({ANN.ip, "03:00:00:00:00:07"}, GATEWAY), ARP_BRAS_RCV_CHECK_SRC_MAC_ERR},
        {Request({"224.0.0.7", ANN.mac}, GATEWAY), ARP_BRAS_RCV_CHECK_SRC_IP_ERR},
        {Request({"127.0.0.7", ANN.mac}, GATEWAY), ARP_BRAS_RCV_CHECK_SRC_IP_ERR},
        {Reply(ANN, {GATEWAY, GATEWAY_MAC}), ARP_BRAS_RCV_REPLY_NOT_PROXY},
    };
    for (const auto &test : cases) {
        const uint32_t before = Count(test.code);
        EXPECT_EQ(Answer(test.packet, ANN), std::vector<Packet>{}) << test.packet;
        EXPECT_EQ(Count(test.code), before + 1) << test.packet;
    }
    port.Queue(Request(ANN, GATEWAY)).data[4] = 8;  // length of a MAC
    board::Run();
    EXPECT_EQ(Count(ARP_BRAS_RCV_CHECK_HEAD_ERR), 1u);
    EXPECT_EQ(port.TakeSent(), std::vector<Packet>{});
    EXPECT_EQ(Count(ARP_BRAS_RCV_CHECK_FAIL), 7u);
    const ARP_BRAS_USER_IF *userIf = device.Run([](ARP_COMP_CB *ctx) { return ARP_BRAS_FindUserIf(1, ctx); });
    EXPECT_EQ(userIf->stat[ARP_BAS_CHECK_FAIL], 7u);
    EXPECT_EQ(userIf->stat[ARP_BAS_SRC_USER_MAC_DIFFER], 1u);
    End();
}

TEST_F(AccessUsers, AreToldApartByWhatTheirKeysSay)
{
    // The same address lives in two customers' networks.
    const User one{"10.0.0.7", "02:00:00:00:00:17", 10, 0, 0, 1}, other{"10.0.0.7", "02:00:00:00:00:27", 9, 0, 0, 2};
    const User third{"10.0.0.7", "02:00:00:00:00:37", 8, 0, 0, 3};
    Push({AddInterface(), AddUser(one), AddUser(other), AddUser(third)});
    EXPECT_TRUE(GetsAnswer(one) && GetsAnswer(other) && GetsAnswer(third));

    // One that moves to another VLAN stays one, also when somebody is there.
    User moved = one;
    moved.outerVlan = 12;
    moved.vlansCount = false;
    Tell(AddUser(moved));
    EXPECT_FALSE(GetsAnswer(one));
    EXPECT_TRUE(GetsAnswer(moved));
    User second = one;
    Tell(AddUser(second));
    EXPECT_TRUE(GetsAnswer(one) && GetsAnswer(moved));
    Tell(AddUser(moved));
    EXPECT_FALSE(GetsAnswer(one));
    EXPECT_TRUE(GetsAnswer(moved));
    EXPECT_EQ(device.Run([](ARP_COMP_CB *ctx) { return ARP_BRAS_FindUserIf(1, ctx)->users.count; }), 3u);
    End();
}

TEST_F(AccessUsers, BelongToWhoToldThemLast)
{
    Push({AddInterface(), AddGroup(5), AddUser(ANN), AddUser(BOB)});
    Deploy(OTHER_MANAGER);
    Push({AddInterface(), AddUser(ANN)}, OTHER_MANAGER);
    device.Run([](ARP_COMP_CB *ctx) { ARP_BRAS_DeployBumDelete(MANAGER_TYPE, MANAGER, ctx); });
    EXPECT_TRUE(GetsAnswer(ANN));
    EXPECT_FALSE(GetsAnswer(BOB));

    // A component that is no manager is not listened to.
    const uint32_t stranger = Device::Pid(MANAGER_TYPE, 2);
    for (const Wire &item : {AddUser(ANN), DeleteUser(ANN), AddInterface(), AddInterface(0, 1, 50),
                             Wire().U16(47).U16(8).U32(0).U32(1), Detect({"255.255.255.255", NO_MAC}, 0)}) {
        EXPECT_EQ(Tell(item, stranger), REFUSED) << item[1];
    }
    EXPECT_TRUE(GetsAnswer(ANN));

    // A manager that isn't to tell anything now takes away what it names.
    EXPECT_EQ(Tell(AddUser(BOB)), REFUSED);
    EXPECT_EQ(Tell(AddUser(ANN)), REFUSED);
    EXPECT_FALSE(GetsAnswer(ANN));
    Tell(AddUser(ANN), OTHER_MANAGER);
    EXPECT_EQ(Tell(AddInterface()), REFUSED);
    EXPECT_EQ(Tell(AddUser(ANN), OTHER_MANAGER), REFUSED);  // its interface is gone
    End();
}

TEST_F(AccessUsers, DamagedItemsChangeNothing)
{
    Push({AddInterface(), AddGroup(5), AddUser(ANN)});
    for (const Wire &item : {AddUser(BOB), DeleteUser(ANN), Wire().U16(47).U16(8).U32(0).U32(1), Detect(ANN, 0),
                             AddInterface(PROXY_ALL), AddInterface(0, 1, 50), AddGroup(6), AddGroup(5, 52)}) {
        EXPECT_EQ(Tell({item.begin(), item.end() - 1}), REFUSED) << item[1];
    }
    EXPECT_EQ(Tell(Wire().U16(44).U16(0)), REFUSED);
    EXPECT_EQ(Count(ARP_BRAS_UNKNOWN_MSG), 1u);
    EXPECT_TRUE(GetsAnswer(ANN));
    EXPECT_FALSE(GetsAnswer(BOB));
    EXPECT_EQ(Count(ARP_BRAS_ADD_GROUP), 1u);

    EXPECT_EQ(Tell(AddGroup(5, 52)), 0u);
    EXPECT_EQ(Tell(AddGroup(5, 52)), 0u);
    EXPECT_EQ(Count(ARP_BRAS_DEL_GROUP_NOT_EXIST), 1u);
    EXPECT_EQ(Tell(Wire().U16(47).U16(8).U32(0).U32(1)), 0u);
    EXPECT_FALSE(GetsAnswer(ANN));
    EXPECT_EQ(Tell(AddInterface(0, 1, 50)), 0u);
    EXPECT_EQ(Tell(Wire().U16(47).U16(8).U32(0).U32(1)), REFUSED);
    End();
}

struct Probed : AccessUsers {
    User ann = ANN;

    void Start(uint16_t times, uint16_t seconds, uint32_t flags = APART)
    {
        ann.times = times;
        ann.seconds = seconds;
        Push({AddInterface(flags), AddUser(ann)});
        library.TakeSent();
    }
};

TEST_F(Probed, AreReportedWhenTheyStaySilent)
{
    Start(3, 10);
    device.Refuse({.call = "MBUF_TokenAlloc_fl", .times = board::ALWAYS});
    EXPECT_EQ(Probes(ann, 60s), 0u);
    EXPECT_EQ(library.TakeSent().size(), 0u) << "while no probe can leave";
    device.Allow();
    EXPECT_EQ(Probes(ann, 21s), 2u);
    Answer(Reply(ann, {GATEWAY, GATEWAY_MAC}), ann);
    EXPECT_EQ(Probes(ann, 30s), 3u);
    EXPECT_EQ(library.TakeSent().size(), 0u);
    Tell(AddUser(ann));  // that is no sign of life
    EXPECT_EQ(Probes(ann, 20s), 0u);
    const auto reports = library.TakeSent();
    ASSERT_EQ(reports.size(), 2u);
    EXPECT_EQ(reports[0].destination, MANAGER);
    EXPECT_EQ(reports[0].bytes, Name(25, ann));

    EXPECT_TRUE(GetsAnswer(ann));  // a request makes the next two probes needless
    EXPECT_EQ(Probes(ann, 10s), 0u);
    EXPECT_EQ(library.TakeSent().size(), 0u);

    User unknown = ann;
    unknown.mac = NO_MAC;
    Tell(AddUser(unknown));
    port.TakeSent();
    Device::Pass(30s);
    const std::vector<Packet> sent = port.TakeSent();
    ASSERT_FALSE(sent.empty());
    EXPECT_EQ(sent[0].to, BROADCAST);
    library.TakeSent();
    for (int answer = 0; answer < 10; answer++) {
        Answer(Reply(ann, {GATEWAY, GATEWAY_MAC}), ann);
        Device::Pass(10s);
    }
    EXPECT_EQ(library.TakeSent().size(), 0u);
    End();
}

TEST_F(Probed, WhenTheirManagerWants)
{
    constexpr uint32_t START = 0, STOP = 0xFFFFFFFF;
    Start(100, 10);
    EXPECT_EQ(Probes(ann, 1s), 0u);
    EXPECT_EQ(Tell(Detect(ann, 3)), 0u);
    EXPECT_EQ(Probes(ann, 40s), 0u);
    EXPECT_EQ(Probes(ann, 10s), 1u);
    EXPECT_EQ(Tell(Detect({"255.255.255.255", NO_MAC}, STOP)), 0u);
    EXPECT_EQ(Probes(ann, 60s), 0u);
    EXPECT_EQ(Tell(Detect(ann, START)), 0u);
    EXPECT_EQ(Probes(ann, 21s), 2u);
    EXPECT_EQ(Tell(Detect(BOB, START)), REFUSED);
    EXPECT_EQ(Tell(Detect(ann, STOP), OTHER_MANAGER), REFUSED);
    EXPECT_EQ(Probes(ann, 20s), 2u);

    // Told again in the course of all or alone, a user keeps its probes, unless these change.
    Restart();
    Device::Pass(6s);
    Push({AddInterface(), AddUser(ann)});
    EXPECT_EQ(Probes(ann, 5s), 1u);
    Device::Pass(6s);
    Tell(AddUser(ann));
    EXPECT_EQ(Probes(ann, 5s), 1u);
    Restart();
    User changed = ann;
    changed.seconds = 0;
    Push({AddInterface(), AddUser(changed)});
    EXPECT_EQ(Probes(ann, 60s), 0u);
    End();
}

TEST_F(Probed, HalfAsOftenWhileTheCpuIsOverloaded)
{
    Start(100, 10, ADJUST);
    board::TellCpuLevel(device, 4);
    EXPECT_EQ(Probes(ann, 41s), 2u);
    Tell(AddInterface(APART));
    EXPECT_EQ(Probes(ann, 40s), 4u);
    End();
}

TEST_F(Probed, StopWithTheComponent)
{
    Start(3, 10);
    device.Board().StopWork();
    Device::Pass(20s);
    port.Receive(Request(ann, GATEWAY));
    Deploy(MANAGER);
    End();
}

struct Traced : AccessUsers {
    struct Condition {
        const char *what;
        std::string ip = "0.0.0.0", mac = NO_MAC;
        uint16_t outerVlan = 0, innerVlan = 0;
        uint32_t ifIndex = 0;
        bool macStrict = false, ipStrict = false;
        bool packets, deletion;  // traced
    };

    static board::Record Rule(const Condition &condition, uint32_t place = 2)
    {
        const ARP_MAC mac = Mac(condition.mac);
        return board::Record(25)
            .U32(0, place)
            .U32(4, Ip(condition.ip))
            .U32(8, condition.ifIndex)
            .U16(12, condition.outerVlan)
            .U16(14, condition.innerVlan)
            .Raw(17, {mac.byte, mac.byte + 6})
            .U8(23, condition.macStrict)
            .U8(24, condition.ipStrict);
    }

    uint32_t Set(decltype(ARP_SH_CFG_Create_BrasTrace) handler, const board::Record &record)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return handler(ctx, record.data(), nullptr); });
    }

    /// What the collector got since the last call.
    std::vector<board::Bytes> TakeTraces()
    {
        std::vector<board::Bytes> traces;
        for (const auto &sent : library.TakeSent()) {
            if (sent.destination == 909) {
                traces.push_back(sent.bytes);
            }
        }
        return traces;
    }

    static std::string Text(const board::Bytes &trace)
    {
        return reinterpret_cast<const char *>(&trace.at(40));
    }
};

TEST_F(Traced, TheCollectorReadsWhatTheyDo)
{
    const User ann{ANN.ip, ANN.mac, 10, 20};
    Push({AddInterface(), AddUser(ann)});
    Set(ARP_SH_CFG_Create_BrasTrace, Rule({"all"}));
    const auto notes = [&] {
        return device.Run([](ARP_COMP_CB *ctx) { return ARP_MNT_BB_LookupPidNode(ctx->CompCid, ctx)->records.count; });
    };
    const uint32_t before = notes();
    GetsAnswer(ann);
    EXPECT_EQ(TakeTraces().size(), 0u);  // the switch is off
    EXPECT_EQ(notes(), before);          // packets push nothing out of the black box
    Set(ARP_SH_CFG_Create_BrasTraceFlag, board::Record(8).U32(4, 1));
    GetsAnswer(ann);
    Answer(Reply(ann, {GATEWAY, GATEWAY_MAC}), ann);
    Answer(Gratuitous(ann), ann);
    Tell(Detect(ann, 0xFFFFFFFF));
    Tell(AddInterface(0, 1, 50));
    const std::vector<board::Bytes> traces = TakeTraces();
    ASSERT_EQ(traces.size(), 4u);

    Wire request = Wire().U16(8).U16(164).U16(2).U16(4).U32(0).U16(6).U16(4).U32(device.place.pid);
    request.U16(10).U16(4).U32(2).U16(4).U16(4).U32(device.place.hardware.slot).U16(9);
    const std::string text =
        "Receive Arp request packet:Dstip 10.0.0.1,Dstmac 0000-0000-0000,Sip 10.0.0.7,Smac 0200-0000-0007";
    request.U16(static_cast<uint16_t>(text.size() + 1)).Raw({text.begin(), text.end()});
    request.resize(168);
    EXPECT_EQ(traces[0], request);
    EXPECT_EQ(Text(traces[1]),
              "Receive Arp reply packet:Dstip 10.0.0.1,Dstmac 0200-0000-0001,Sip 10.0.0.7,Smac 0200-0000-0007");
    EXPECT_EQ(Text(traces[2]), "Receive ada detect message, Command:\1");
    EXPECT_EQ(Text(traces[3]), "Delete User");
    EXPECT_EQ(traces[3].size(), 52u);
    EXPECT_EQ(traces[3][39], 12);
    End();
}

TEST_F(Traced, WhenAConditionFits)
{
    const User ann{ANN.ip, ANN.mac, 10, 20};
    Push({AddInterface()});
    Set(ARP_SH_CFG_Create_BrasTraceFlag, board::Record(8).U32(4, 1));
    const Condition cases[] = {
        {.what = "all", .packets = true, .deletion = true},
        {.what = "all strictly by address", .ipStrict = true},
        {.what = "all strictly by MAC", .macStrict = true},
        {.what = "address", .ip = ann.ip, .ipStrict = true, .packets = true, .deletion = true},
        {.what = "other address", .ip = BOB.ip},
        {.what = "MAC", .mac = ann.mac, .macStrict = true, .packets = true, .deletion = true},
        {.what = "other MAC", .mac = BOB.mac},
        {.what = "VLANs", .outerVlan = 10, .innerVlan = 20, .packets = true, .deletion = true},
        {.what = "any VLANs", .outerVlan = 0xFFFF, .innerVlan = 0xFFFF, .packets = true, .deletion = true},
        {.what = "other inner VLAN", .outerVlan = 10, .innerVlan = 21},
        {.what = "other outer VLAN", .outerVlan = 11},
        {.what = "interface", .ifIndex = 1, .packets = false, .deletion = true},
    };
    for (const Condition &condition : cases) {
        EXPECT_EQ(Set(ARP_SH_CFG_Create_BrasTrace, Rule(condition)), 0u);
        Tell(AddUser(ann));
        GetsAnswer(ann);
        EXPECT_EQ(TakeTraces().size(), condition.packets) << condition.what;
        Tell(DeleteUser(ann));
        EXPECT_EQ(TakeTraces().size(), condition.deletion) << condition.what;
    }

    // The first of several is told. One that was deleted fits nobody, whatever is left in it.
    constexpr size_t PLACE = 27;  // last byte of the number
    Tell(AddUser(ann));
    for (const uint32_t place : {5, 3}) {
        Set(ARP_SH_CFG_Create_BrasTrace, Rule({"all"}, place));
    }
    GetsAnswer(ann);
    EXPECT_EQ(TakeTraces().at(0).at(PLACE), 3);
    EXPECT_EQ(Set(ARP_SH_CFG_Delete_BrasTrace, board::Record(25).U32(0, 3)), 0u);
    GetsAnswer(ann);
    EXPECT_EQ(TakeTraces().at(0).at(PLACE), 5);
    EXPECT_EQ(Set(ARP_SH_CFG_Delete_BrasTrace, board::Record(25).U32(0, 4)), 0u);
    for (const uint32_t place : {0, 6}) {
        EXPECT_EQ(Set(ARP_SH_CFG_Create_BrasTrace, Rule({"none"}, place)), REFUSED);
        EXPECT_EQ(Set(ARP_SH_CFG_Delete_BrasTrace, Rule({"none"}, place)), REFUSED);
    }
    End();
}

TEST_F(Traced, RecordsAreUsedAgainAndGivenBack)
{
    Push({AddInterface(), AddUser(ANN)});
    Set(ARP_SH_CFG_Create_BrasTraceFlag, board::Record(8).U32(4, 1));
    Set(ARP_SH_CFG_Create_BrasTrace, Rule({"all"}));
    const size_t before = board::BytesInUse(library.memory);
    GetsAnswer(ANN);
    const size_t one = board::BytesInUse(library.memory) - before;
    EXPECT_GT(one, 0u);
    GetsAnswer(ANN);
    EXPECT_EQ(board::BytesInUse(library.memory), before + one);
    Device::Pass(41min);
    EXPECT_EQ(board::BytesInUse(library.memory), before);

    library.room = 167;  // a byte too little: the library may ask again
    GetsAnswer(ANN);
    GetsAnswer(ANN);
    EXPECT_EQ(device.Context()->brasTrace->sent.count, 2u);
    for (int i = 0; i < 2000; i++) {
        port.Receive(Request(ANN, GATEWAY));
    }
    EXPECT_LT(board::BytesInUse(library.memory), before + 1001 * one);
    End();
}

/// What doesn't fit together, or nothing.
std::string FindFault(ARP_COMP_CB *ctx)
{
    const ARP_BRAS_BLOCK &block = *ctx->bras;
    size_t users = 0, userIfs = 0, groups = 0, ownedUsers = 0, ownedIfs = 0, ownedGroups = 0, onInterfaces = 0;
    for (const ARP_BRAS_USER &user : ARP_RBT_Each<&ARP_BRAS_USER::node>(block.users)) {
        users++;
        if (ARP_BRAS_FindUser(user.key, ctx) == nullptr) {
            return "a user isn't found";
        }
        if ((user.usDetectTimes == 0 || user.usDetectInterval == 0) && user.uiDetectTimer.Running()) {
            return "a probe that nobody wants";
        }
    }
    for (const ARP_BRAS_USER_IF &userIf : ARP_RBT_Each<&ARP_BRAS_USER_IF::node>(block.userIfs)) {
        userIfs++;
        onInterfaces += userIf.users.count;
        for (const ARP_BRAS_USER &user : ARP_LIST_Each<&ARP_BRAS_USER::ifLink>(userIf.users)) {
            if (user.key.uiIfIndex != userIf.uiIfIndex) {
                return "a user on another interface";
            }
        }
    }
    for ([[maybe_unused]] const ARP_BRAS_IF_GROUP &group : ARP_RBT_Each<&ARP_BRAS_IF_GROUP::node>(block.groups)) {
        groups++;
    }
    for (const ARP_BRAS_BUM_CB &bum : ARP_LIST_Each<&ARP_BRAS_BUM_CB::link>(block.bums)) {
        ownedUsers += bum.users.count;
        ownedIfs += bum.userIfs.count;
        ownedGroups += bum.groups.count;
    }
    return users == ownedUsers && users == onInterfaces && userIfs == ownedIfs && groups == ownedGroups
               ? ""
               : "records are lost";
}

TEST_F(Traced, KeepTheirPlaceInAnyOrderOfEvents)
{
    std::mt19937 random(Seed());
    const auto below = [&](uint32_t limit) { return static_cast<uint16_t>(random() % limit); };
    const auto oneOf = [&](std::initializer_list<uint32_t> values) { return values.begin()[below(values.size())]; };
    Deploy(OTHER_MANAGER);
    Set(ARP_SH_CFG_Create_BrasTraceFlag, board::Record(8).U32(4, 1));
    Set(ARP_SH_CFG_Create_BrasTrace, Rule({"all"}));
    for (uint32_t step = Setting("ARP_TEST_STEPS", 20000); step > 0; step--) {
        const uint32_t manager = below(50) == 0 ? 7 : oneOf({MANAGER, OTHER_MANAGER});
        const std::string number = std::to_string(below(4) + 2);
        const User user{.ip = "10.0.0." + number,
                        .mac = "02:00:00:00:00:1" + number,
                        .outerVlan = static_cast<uint16_t>(oneOf({0, 10, 11, 0xFFFF})),
                        .group = oneOf({0, 5}),
                        .vrfIndex = oneOf({0, 0, 1, ANY}),
                        .ifIndex = oneOf({1, 1, 2, ANY}),
                        .times = below(3),
                        .seconds = below(3),
                        .vlansCount = below(2) == 0};
        const std::function<void()> events[] = {
            [&] { Tell(AddUser(user), manager); },
            [&] { Tell(AddUser(user), manager); },
            [&] { Tell(AddUser(user), manager); },
            [&] { Tell(AddInterface(below(8), user.ifIndex), manager); },
            [&] { Tell(AddInterface(below(8), user.ifIndex), manager); },
            [&] { Tell(AddGroup(5), manager); },
            [&] { below(3) == 0 ? Tell(DeleteUser(user), manager) : 0; },
            [&] {
                Tell(Detect(user, oneOf({0, 1, ANY})), manager);
            },
            [&] {
                Tell(Detect({"255.255.255.255", NO_MAC}, oneOf({0, 1, ANY})), manager);
            },
            [&] { Control(BEGIN, manager); },
            [&] {
                Control(oneOf({BEGIN, END}), manager);
            },
            [&] { Answer(Request(user, GATEWAY), user); },
            [&] {
                Answer(Reply(user, {GATEWAY, GATEWAY_MAC}), user);
            },
            [&] { Device::Pass(std::chrono::seconds(below(5))); },
            [&] { below(20) == 0 ? Tell(AddInterface(0, user.ifIndex, 50)) : 0; },
            [&] { below(20) == 0 ? Control(BEGIN, manager) : void(); },
            [&] {
                if (below(50) == 0) {
                    device.Run([&](ARP_COMP_CB *ctx) { ARP_BRAS_DeployBumDelete(MANAGER_TYPE, manager, ctx); });
                }
            },
        };
        const size_t event = below(std::size(events));
        events[event]();
        ASSERT_EQ(device.Run(FindFault), "") << step << " steps before the end, after event " << event;
    }
    End();
}

TEST_F(AccessUsers, WhatHappensIsShownToWhoDebugs)
{
    const auto lines = [&] {
        std::vector<std::string> texts;
        for (const board::Report &line : device.Journal().Take(0x859BC006)) {
            texts.push_back(line.arguments[0]);
        }
        return texts;
    };
    Push({AddInterface(PROXY_NONE), AddUser(ANN)});
    lines();
    device.Run([](ARP_COMP_CB *ctx) { ARP_Debug_SetDbgAll(ARP_DEBUG_EVENT | ARP_DEBUG_PACKET, 0, 0, ctx); });
    Tell(AddUser(BOB));
    Tell(AddInterface());
    const std::string told = ". userIp = 0xa000008, vrId = 0, vrfIndex = 0";
    EXPECT_EQ(lines(), (std::vector<std::string>{"Receive add bas-user" + told, "Receive add bas-user and add" + told,
                                                 "Receive add bas-if. ifIndex = 1",
                                                 "Receive add bas-if but update. ifIndex = 1"}));
    Answer(Request({ANN.ip, BOB.mac}, GATEWAY), ANN);
    EXPECT_EQ(lines().back(),
              "Rcv Packet check src MAC and user MAC differ.userIp = 0xa000007, vrId = 0, vrfIndex = 0");

    constexpr uint32_t RECEIVED = 0x859BC001, SENT = 0x859BC002;
    device.Journal().Take();
    EXPECT_TRUE(GetsAnswer(ANN));
    EXPECT_EQ(device.Journal().Take(RECEIVED).size(), 1u);
    EXPECT_EQ(device.Journal().Take(SENT).size(), 1u);

    // The switch of the interface shows its users, one address of them if wanted.
    const auto turn = [&](uint32_t undo) {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_Debug_SetDbgByIfIndex(1, ARP_DEBUG_PACKET, undo, Ip(BOB.ip), 1, ctx); });
    };
    device.Run([](ARP_COMP_CB *ctx) { ARP_Debug_setDbgAllVr(0xFF, 1, ctx); });
    turn(0);
    EXPECT_TRUE(GetsAnswer(ANN));
    EXPECT_EQ(device.Journal().Take(RECEIVED).size(), 0u);
    EXPECT_TRUE(GetsAnswer(BOB));
    EXPECT_EQ(device.Journal().Take(RECEIVED).size(), 1u);
    turn(1);
    EXPECT_TRUE(GetsAnswer(BOB));
    EXPECT_EQ(device.Journal().Take(RECEIVED).size(), 0u);
    End();
}

TEST_F(AccessUsers, AreShownToTheOperator)
{
    Push({AddInterface(PROXY_ALL), AddInterface(APART, 2), AddGroup(5), AddUser(ANN), AddUser(BOB)});
    EXPECT_TRUE(GetsAnswer(ANN));
    const struct {
        ARP_INNER_DATA_PROC command;
        std::vector<std::string> arguments;
        size_t pages;
        const char *last;  // a line of the last page
    } cases[] = {
        {ARP_MNT_GetBasIfInfo, {}, 2, "  uiIfIndex                 = 2 \r\n"},
        {ARP_MNT_GetBasIfInfo, {"1"}, 1, "  uiUserNum                 = 2 \r\n"},
        {ARP_MNT_GetBasIfInfo, {"3"}, 1, "Info: The bras-if does not exist.\r\n\r\n"},
        {ARP_MNT_GetBasIfGroupInfo, {}, 1, "  MacAddr                   = 0200-0000-0002 \r\n"},
        {ARP_MNT_GetBasUserInfo, {}, 2, "  uiUserIpAddr              = 0xa000008 \r\n"},
        {ARP_MNT_GetBasUserInfo, {ANN.ip, "0", "0", "0", "0"}, 1, "  CAN_PROXY_REQ_GWIP               = 1 "},
        {ARP_MNT_GetBasUserInfo, {ANN.ip, "0", "0", "65536", "0"}, 1, "Info: The bras-user does not exist.\r\n\r\n"},
        {ARP_MNT_GetBasUserInfo, {ANN.ip}, 1, "bras-user [ <ipAddr> <vrId> <vrfId> <peVid> <ceVid> ])\r\n"},
        {ARP_MNT_GetBasStatInfo, {}, 2, "UPDATE_USER_PID_ERR              = 0         \r\n"},
        {ARP_MNT_GetBasBumInfo, {}, 1, "  uiState                   = 3 \r\n"},
        {ARP_MNT_GetBasBumInfo, {"x"}, 1, "Info: Input PID error.\r\n\r\n"},
        {ARP_MNT_GetTraceInfo, {}, 1, "  TraceFlag           = 0x0 \r\n"},
    };
    for (const auto &test : cases) {
        const std::vector<std::string> pages = device.Show(test.command, test.arguments);
        EXPECT_EQ(pages.size(), test.pages) << test.last;
        EXPECT_NE(pages.back().find(test.last), std::string::npos) << pages.back();
    }
    End();
}

TEST_F(AccessUsers, RefusalsLeaveNothingBehind)
{
    for (const char *call : {"BdataLibInit", "DumJoinLibInit", "DumCollectLibInit"}) {
        Device other;
        other.Refuse({.call = call});
        other.Run([](ARP_COMP_CB *ctx) {
            const uint32_t libraries = ARP_BDATA_Init(ctx);
            EXPECT_EQ(libraries == 0 ? ARP_BRAS_Init(ctx) : libraries, REFUSED);
            ARP_BRAS_DeInit(ctx);
            ARP_BDATA_DeInit(ctx);
        });
        other.ExpectCleanEnd();
    }
    device.Refuse({.call = "ZEL_Malloc_F"});
    Deploy(OTHER_MANAGER);
    Push({AddInterface()}, OTHER_MANAGER);
    Push({AddInterface()});
    device.Refuse({.call = "DumCollectDataAlloc"});
    EXPECT_EQ(Tell(AddUser(ANN)), REFUSED);
    EXPECT_EQ(Tell(AddUser(ANN)), 0u);
    EXPECT_TRUE(GetsAnswer(ANN));
    End();
}

}  // namespace

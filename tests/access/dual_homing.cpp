// The ARP packets of a site that is attached to two devices go over both pseudowires to its far end, and on demand
// again.

#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_dual_inst.h"
#include "access/arp_bas_dual_pw.h"
#include "access/arp_bas_pkt_srv.h"
#include "backup/arp_bas_ha_msg.h"
#include "chance.h"
#include "diagnostics/show_access.h"
#include "frame/message.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "protocol/arp_bas_packet.h"
#include "sock_board.h"
#include "management/query_classes.h"
#include "management/command_classes.h"

namespace {

using namespace lab;

enum Role : uint8_t { ACTIVE = 0, STANDBY = 1 };
constexpr uint32_t INSTANCE = 7;

struct Pseudowire {
    uint32_t index;
    Role role;
    bool up = true;
    uint32_t instance = INSTANCE;

    Wire Item(uint16_t type) const
    {
        return Wire().U16(type).U16(20).U32(instance).U32(0).U32(3).U32(index).U8(5).U8(up).U8(role).U8(0);
    }
};

constexpr Pseudowire ONE = {11, ACTIVE}, OTHER = {12, STANDBY};

struct Edge : Device {
    explicit Edge(Plan plan = {}) : Device(With(std::move(plan)))
    {
        AddInterface({.ifIndex = 1});
    }

    static Plan With(Plan plan)
    {
        plan.partners = {ARP_COMP_TYPE_L2VPN};
        return plan;
    }

    void Tell(uint8_t type, uint32_t number = 0, const board::Bytes &items = {}, uint32_t teller = 1)
    {
        const auto length = static_cast<uint16_t>(20 + items.size());
        Peer(Pid(ARP_COMP_TYPE_L2VPN, teller))
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(length).U8(0).U8(type).U32(0).U32(0).U32(number).U32(0).Raw(items));
        board::Run();
    }

    /// All pseudowires there are.
    void Push(const std::vector<Pseudowire> &all, uint32_t teller = 1)
    {
        constexpr uint8_t BEGIN = 11, END = 12, BATCH = 13;
        Wire items;
        for (const Pseudowire &pseudowire : all) {
            items.Raw(pseudowire.Item(23));
        }
        Tell(BEGIN, 1, {}, teller);
        Tell(BATCH, 2, items, teller);
        Tell(END, 3, {}, teller);
    }

    void Change(const Pseudowire &pseudowire, bool isDeleted = false)
    {
        Tell(14, 0, pseudowire.Item(isDeleted ? 24 : 23));
    }

    /// A host of the site asks for an address at the far end.
    void Hear(int host, uint32_t ifIndex = 1, uint8_t mac = 1, uint32_t instance = INSTANCE)
    {
        const std::string ip = "10.0." + std::to_string(host / 250) + "." + std::to_string(host % 250 + 1);
        Packet packet = Request({ip, Text({{2, 0, 0, 0, 1, mac}})}, "10.9.9.9");
        packet.outerVlan = 100;
        packet.innerVlan = 200;
        Port(*this, ifIndex).Queue(packet).info[MBUF_INFO_L2VPN] =
            board::Record(24).U32(4, instance).U8(22, ARP_LINK_KIND_DUAL);
        board::Run();
    }

    /// How many packets left over each pseudowire.
    std::map<uint32_t, int> Sent()
    {
        std::map<uint32_t, int> count;
        for (const board::Packet &packet : Part<board::Packets>().TakeSent()) {
            if (board::IsSocket(packet.pipe)) {
                count[packet.socketControl.U32(16)]++;
            }
        }
        return count;
    }

    std::map<uint32_t, int> SentWithin(std::chrono::seconds time)
    {
        Sent();
        Pass(time);
        return Sent();
    }

    std::vector<board::Record> Saved(uint32_t ifIndex = 1)
    {
        return Management().Read(ARP_QUERY_DUAL_PACKETS, {{1, ifIndex}});
    }

    uint32_t Configure(uint32_t expireTime, uint8_t enable, uint32_t ifIndex = 1)
    {
        return Management().Create(ARP_SETTING_DUAL_HOMING,
                                   board::Record(13).U32(4, ifIndex).U8(8, enable).U32(9, expireTime));
    }
};

using Count = std::map<uint32_t, int>;

TEST(DualHoming, SendsTheSitesPacketsOverThePseudowires)
{
    Edge edge;
    edge.Hear(1);
    EXPECT_TRUE(edge.Saved().empty());
    edge.Push({ONE, OTHER});
    edge.Hear(1);
    EXPECT_EQ(edge.Entry("10.0.0.2"), nullptr);
    EXPECT_EQ(edge.SentWithin(400s), (Count{{12, 5}}));
    EXPECT_EQ(edge.SentWithin(400s), Count{});

    edge.Hear(1);
    EXPECT_EQ(edge.Sent(), (Count{{12, 1}}));
    edge.Hear(1);
    EXPECT_EQ(edge.Sent(), Count{});
    edge.Hear(1, 1, 2);
    const std::vector<board::Packet> sent = edge.Part<board::Packets>().TakeSent();
    ASSERT_EQ(sent.size(), 1u);
    const board::Packet &packet = sent[0];
    EXPECT_EQ(packet.data, Request({"10.0.0.2", "02:00:00:00:01:02"}, "10.9.9.9").Bytes());
    EXPECT_EQ(packet.socketControl, board::Record(72).U32(0, 1).U32(8, 3).U32(12, 5).U32(16, 12));
    EXPECT_EQ(packet.Link(ETHERNET_LINK).Raw(4, 12), (board::Bytes{2, 0, 0, 0, 1, 2, 255, 255, 255, 255, 255, 255}));
    EXPECT_EQ(packet.Link(DOUBLE_TAG_LINK).U16(4), 200u);
    EXPECT_EQ(packet.Link(DOUBLE_TAG_LINK).U16(6), 100u);
    EXPECT_TRUE(packet.flags2 & MBUF_FLAG2_PSEUDOWIRE);
    EXPECT_EQ(packet.protocol, 11u);

    edge.Sent();
    edge.Change({11, STANDBY});
    edge.Change({12, ACTIVE});
    EXPECT_EQ(edge.SentWithin(400s), (Count{{11, 5}, {12, 5}}));
    edge.ExpectCleanEnd();
}

TEST(DualHoming, LeavesOtherPacketsAlone)
{
    Edge edge;
    edge.Push({ONE, OTHER});
    edge.Hear(1);
    const Host host{"192.0.2.7", "02:00:00:00:00:07"};
    const auto receive = [&](const Packet &packet, uint32_t instance) {
        Port port(edge, 1);
        port.Queue(packet).info[MBUF_INFO_L2VPN] = board::Record(24).U32(4, instance).U8(22, ARP_LINK_KIND_DUAL);
        board::Run();
    };
    receive(Request(host, "192.0.2.1"), INSTANCE + 1);
    EXPECT_NE(edge.Entry(host.ip), nullptr);
    receive(Request({"192.0.2.8", BROADCAST}, "192.0.2.1"), INSTANCE);
    EXPECT_EQ(edge.Saved().size(), 1u);

    constexpr uint8_t PACKET_SERVICE = 6;
    Wire question = Wire().U16(8).U16(88).U32(ARP_PKT_SRV_WAIT).U32(0).U32(1 << 24).U32(0).U32(0).U32(1).U32(0).U32(0);
    question.U32(Ip("192.0.2.9")).resize(92);
    for (const bool isAsked : {true, false}) {
        if (isAsked) {
            edge.Tell(PACKET_SERVICE, 1, question);
        }
        receive(Reply({"192.0.2.9", "02:00:00:00:00:09"}, {"192.0.2.1", "02:00:00:00:00:01"}), INSTANCE);
        EXPECT_EQ(edge.Saved().size(), isAsked ? 1u : 2u);
    }
}

TEST(DualHoming, SendsNoMoreThanTheDeviceCanBear)
{
    Edge edge;
    edge.Push({ONE, OTHER});
    const auto hear = [&](uint8_t mac) {
        for (uint32_t host = 0; host < 600; host++) {
            edge.Hear(static_cast<int>(host), 1 + host / 100, mac);
        }
    };
    for (int i = 2; i <= 6; i++) {
        edge.AddInterface({.address = ""});
    }
    hear(1);
    Device::Pass(10s);
    edge.Sent();
    hear(2);
    EXPECT_EQ(edge.Sent(), (Count{{12, 500}}));
    EXPECT_EQ(edge.SentWithin(6s), (Count{{12, 100}}));
    edge.place.cpuLoad = 70;
    Device::Pass(10s);
    edge.Sent();
    hear(3);
    EXPECT_EQ(edge.Sent(), (Count{{12, 125}}));
    edge.ExpectCleanEnd();
}

TEST(DualHoming, MakesRoomForNewPackets)
{
    Edge edge;
    edge.Push({ONE, OTHER});
    for (int host = 0; host < 100; host++) {
        edge.Hear(host);
    }
    edge.Hear(0);
    edge.Hear(100);
    edge.Refuse({.call = "CMF_AddRec", .skip = 40});  // the answer is full
    const std::vector<board::Record> saved = edge.Saved();
    ASSERT_EQ(saved.size(), 100u);
    EXPECT_EQ(saved[40].U32(76), 100u);
    EXPECT_EQ(saved[0].U32(0), 1u);
    EXPECT_EQ(saved[0].U32(72), 100u);
    EXPECT_EQ(saved[0].U32(76), 100u);
    EXPECT_EQ(saved[0].Text(80), "Request");
    EXPECT_EQ(saved[0].U32(90), Ip("10.0.0.1"));
    EXPECT_EQ(saved[0].U32(94), Ip("10.9.9.9"));
    EXPECT_EQ(saved[0].Raw(98, 6), saved[0].Raw(116, 6));
    EXPECT_EQ(saved[0].U16(122), 100u);
    EXPECT_EQ(saved[1].U32(90), Ip("10.0.0.3"));
    EXPECT_EQ(saved[1].U32(0), 0u);
    EXPECT_EQ(edge.Show(ARP_MNT_Get_GetPwInfo, {"7", "0"}).size(), 100u);
    edge.ExpectCleanEnd();
}

TEST(DualHoming, ForgetsPacketsWhenTheyAreOfNoMoreUse)
{
    const struct {
        const char *what;
        void (*happens)(Edge &edge);
        size_t left;
    } cases[] = {
        {"time passes", [](Edge &) { Device::Pass(2h); }, 1},
        {"all pseudowires are down",
         [](Edge &edge) {
             edge.Change({11, ACTIVE, false});
             edge.Change({12, STANDBY, false});
             Device::Pass(2min);
         },
         1},
        {"the site is away too",
         [](Edge &edge) {
             edge.Change({11, ACTIVE, false});
             edge.Change({12, STANDBY, false});
             edge.interfaces.SetState(1, false);
             Device::Pass(2min);
         },
         0},
        {"one pseudowire is deleted", [](Edge &edge) { edge.Change(ONE, true); }, 1},
        {"both are",
         [](Edge &edge) {
             edge.Change(ONE, true);
             edge.Change(OTHER, true);
         },
         0},
        {"a push doesn't tell them any more",
         [](Edge &edge) {
             edge.Push({{13, ACTIVE, true, INSTANCE + 1}});
         },
         0},
        {"L2VPN unregisters", [](Edge &edge) { edge.Tell(10); }, 0},
        {"they move to another instance",
         [](Edge &edge) {
             edge.Change({11, ACTIVE, true, INSTANCE + 1});
             edge.Change({12, STANDBY, true, INSTANCE + 1});
             edge.interfaces.SetState(1, false);
             Device::Pass(1min);
             EXPECT_NE(edge.Show(ARP_MNT_Get_GetPwInfo).at(0).find("InstCnt    = 0x1 "), std::string::npos);
         },
         0},
        {"the interface is reset",
         [](Edge &edge) { edge.Management().Act(ARP_COMMAND_RESET_DUAL_PACKETS, board::Record(76).U32(0, 1)); }, 0},
        {"the virtual router is",
         [](Edge &edge) { edge.Management().Act(ARP_COMMAND_RESET_DUAL_PACKETS, board::Record(76)); }, 0},
        {"another one is",
         [](Edge &edge) { edge.Management().Act(ARP_COMMAND_RESET_DUAL_PACKETS, board::Record(76).U32(72, 5)); }, 1},
    };
    for (const auto &[what, happens, left] : cases) {
        SCOPED_TRACE(what);
        Edge edge;
        edge.Push({ONE, OTHER});
        edge.Hear(1);
        Device::Pass(1s);
        happens(edge);
        EXPECT_EQ(edge.Saved().size(), left);
        edge.ExpectCleanEnd();
    }
}

TEST(DualHoming, FollowsTheSettingsOfAnInterface)
{
    constexpr uint32_t NO_END = 0xFFFFFFFF;
    constexpr uint8_t ENABLED = 1, DISABLED = 2;
    Edge edge;
    edge.Push({ONE, OTHER});
    edge.Hear(1);
    Device::Pass(10s);
    EXPECT_EQ(edge.Configure(20, ENABLED), 0u);
    Device::Pass(18s);
    EXPECT_EQ(edge.Saved().size(), 1u);
    Device::Pass(3s);
    EXPECT_EQ(edge.Saved().size(), 0u);

    EXPECT_EQ(edge.Configure(NO_END, DISABLED), 0u);
    edge.Hear(1);
    EXPECT_EQ(edge.SentWithin(400s), Count{});
    edge.Change({11, STANDBY});
    edge.Change({12, ACTIVE});
    EXPECT_EQ(edge.Sent(), (Count{{12, 1}}));
    EXPECT_EQ(edge.SentWithin(400s), (Count{{12, 5}}));
    edge.Management().Act(ARP_COMMAND_RESET_DUAL_PACKETS, board::Record(76));
    edge.Hear(1);
    EXPECT_EQ(edge.SentWithin(400s), Count{});
    EXPECT_EQ(edge.Management().Delete(ARP_SETTING_DUAL_HOMING, board::Record(13).U32(4, 1)), 0u);
    edge.Hear(1);
    EXPECT_EQ(edge.SentWithin(400s), (Count{{11, 5}}));
    edge.ExpectCleanEnd();
}

TEST(DualHoming, AsksForOnePathAtATime)
{
    using Request = board::Sockets::PathRequest;
    Edge edge;
    auto &sockets = edge.Part<board::Sockets>();
    const auto requests = [&] { return std::exchange(sockets.pathRequests, {}); };
    edge.Push({ONE, OTHER});
    sockets.answers = false;
    edge.Hear(1);
    EXPECT_EQ(requests(), (std::vector<Request>{{true, 0, 12}}));
    edge.Hear(1, 1, 2);
    EXPECT_EQ(requests(), std::vector<Request>{});
    sockets.SetPath(0, 12, true);
    EXPECT_EQ(requests(), (std::vector<Request>{{true, 0, 11}}));
    sockets.SetPath(0, 12, false);
    EXPECT_EQ(edge.SentWithin(10s), Count{});
    EXPECT_EQ(requests().at(0), (Request{true, 0, 12}));
    sockets.SetPath(0, 12, true);
    EXPECT_EQ(edge.SentWithin(400s), (Count{{12, 5}}));  // none was lost
    requests();
    edge.Push({OTHER});
    EXPECT_EQ(requests(), (std::vector<Request>{{false, 0, 11}}));
    edge.ExpectCleanEnd();
}

TEST(DualHoming, AgesOnlyWhatTheSamePartnerTold)
{
    Edge edge;
    edge.AddPartner(ARP_COMP_TYPE_L2VPN, 2);
    edge.Push({ONE, OTHER});
    edge.Push({{21, ACTIVE, true, 2}}, 2);
    edge.Push({{22, ACTIVE, true, 2}}, 2);
    const auto count = [&] { return edge.Show(ARP_MNT_Get_GetPwInfo).size(); };
    EXPECT_EQ(count(), 3u);
    for (int i = 0; i < 2; i++) {  // the same process is back within a minute, twice
        edge.RemovePartner(ARP_COMP_TYPE_L2VPN);
        Device::Pass(40s);
        EXPECT_EQ(count(), 3u);
        edge.AddPartner(ARP_COMP_TYPE_L2VPN);
    }
    edge.Push({ONE});
    EXPECT_EQ(count(), 2u);
}

TEST(DualHoming, GoesOnWhenTheOtherBoardTakesOver)
{
    Edge primary({.place = {.pid = 0x08590001, .cid = 0x08590002}});
    Edge standby({.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY});
    primary.Peer(standby.place.cid).Connect(standby, primary.place.cid);
    standby.Peer(primary.place.cid).Connect(primary, standby.place.cid);
    standby.Management().database.Put(ARP_SETTING_DUAL_HOMING, board::Record(13).U32(4, 1).U8(8, 1).U32(9, 600));
    primary.Push({ONE, OTHER});
    for (int host = 0; host < 90; host++) {
        primary.Hear(host);
    }
    primary.Board().NewStandby(standby.place.cid);
    board::Run();
    EXPECT_EQ(standby.Saved(), primary.Saved());
    EXPECT_EQ(standby.Saved().size(), 90u);

    for (int host = 80; host < 110; host++) {
        primary.Hear(host, 1, 2);
    }
    Device::Pass(60s);
    EXPECT_EQ(standby.Saved(), primary.Saved());
    EXPECT_EQ(standby.Saved().size(), 100u);
    EXPECT_NE(standby.Show(ARP_MNT_Get_GetPwInfo, {"7", "0"}).at(0).find("AcExpireTime = 0x258 "), std::string::npos);

    primary.Board().StopPrimary();
    standby.Board().BecomePrimary();
    standby.Push({ONE, OTHER});
    EXPECT_EQ(standby.SentWithin(30s), (Count{{11, 100}, {12, 100}}));
    standby.Management().Act(ARP_COMMAND_RESET_DUAL_PACKETS, board::Record(76));
    standby.ExpectCleanEnd();
    primary.ExpectCleanEnd();
}

TEST(DualHoming, GoesOnWhenTheOtherBoardTakesOverAgain)
{
    Edge first({.place = {.pid = 0x08590001, .cid = 0x08590002}});
    Edge second({.place = {.pid = 0x08590101, .cid = 0x08590102}});
    first.Peer(second.place.cid).Connect(second, first.place.cid);
    second.Peer(first.place.cid).Connect(first, second.place.cid);
    for (Edge *board : {&second, &first}) {
        board->Push({ONE, OTHER});
        board->Management().Create(ARP_SETTING_DUAL_HOMING, board::Record(13).U32(4, 1).U8(8, 1).U32(9, 600));
    }
    second.Board().StopPrimary();
    first.Board().NewStandby(second.place.cid);
    first.Hear(1);
    Device::Pass(6s);
    first.Board().StopPrimary();
    second.Board().BecomePrimary();
    second.Push({ONE, OTHER});  // nothing new to it
    EXPECT_EQ(second.SentWithin(20s), (Count{{12, 1}}));
    Device::Pass(10min);
    EXPECT_TRUE(second.Saved().empty());
    second.ExpectCleanEnd();
    first.ExpectCleanEnd();
}

/// A standby of another version reads the same bytes.
TEST(DualHoming, TellsTheOtherBoardInItsOwnForm)
{
    constexpr uint32_t OTHER_BOARD = 0x08590102;
    Edge edge;
    edge.Peer(OTHER_BOARD).TakeSent();
    edge.Board().NewStandby(OTHER_BOARD);
    edge.Push({ONE, OTHER});
    edge.Hear(1);
    Device::Pass(6s);
    edge.Management().Act(ARP_COMMAND_RESET_DUAL_PACKETS, board::Record(76));
    std::vector<board::Bytes> told;
    for (const board::Message &message : edge.Peer(OTHER_BOARD).TakeSent()) {
        if (message.bytes.at(3) == 3 && message.bytes.at(13) == ARP_HA_TYPE_DUAL_PACKET) {
            told.emplace_back(message.bytes.begin() + 12, message.bytes.end());
        }
    }
    const auto record = [](uint16_t operation) {
        const board::Bytes from = {2, 0, 0, 0, 1, 1}, to(6, 0xFF);
        const board::Bytes packet = Request({"10.0.0.2", Text({{2, 0, 0, 0, 1, 1}})}, "10.9.9.9").Bytes();
        return Wire()
            .U16(7)
            .U16(80)
            .U16(operation)
            .U16(76)
            .U32(1)
            .U32(0)
            .U32(INSTANCE)
            .U32(Ip("10.0.0.2"))
            .U32(Ip("10.9.9.9"))
            .Raw(to)
            .Raw(from)
            .U16(100)
            .U16(200)
            .U16(0)
            .U16(28)
            .U32(0)
            .U32(0)
            .Raw(packet);
    };
    EXPECT_EQ(told, (std::vector<board::Bytes>{record(1), record(2)}));
}

/// All that can happen to an edge, in any order.
class Life : Chance {
public:
    explicit Life(uint32_t seed) : Chance(seed)
    {
        for (int i = 2; i <= INTERFACES; i++) {
            device.AddInterface({.address = ""});
        }
    }

    void Step()
    {
        struct Event {
            int weight;
            const char *what;
            void (Life::*happens)();
        };
        constexpr Event EVENTS[] = {
            {100, "a host is heard", &Life::Hear},
            {20, "many hosts are heard", &Life::HearMany},
            {30, "time passes", &Life::Pass},
            {20, "a pseudowire changes", &Life::Change},
            {5, "L2VPN pushes", &Life::Push},
            {2, "L2VPN unregisters", &Life::Unregister},
            {10, "an interface is configured", &Life::Configure},
            {5, "packets are reset", &Life::Reset},
            {5, "an interface changes", &Life::Flap},
            {5, "a path changes", &Life::ChangePath},
            {15, "the platform refuses something", &Life::Refuse},
        };
        const Event &event = Draw(EVENTS);
        last = event.what;
        (this->*event.happens)();
    }

    Edge device;
    const char *last = "";

private:
    static constexpr int INTERFACES = 4;

    uint32_t AnyInterface()
    {
        return static_cast<uint32_t>(1 + Below(INTERFACES));
    }

    Pseudowire Any()
    {
        return {static_cast<uint32_t>(11 + Below(4)), Sometimes(2) ? ACTIVE : STANDBY, !Sometimes(3),
                INSTANCE + Below(2)};
    }

    void Hear()
    {
        device.Hear(Below(200), AnyInterface(), static_cast<uint8_t>(Below(3)), INSTANCE + Below(2));
    }

    void HearMany()
    {
        for (int i = 0; i < 50; i++) {
            Hear();
        }
    }

    void Pass()
    {
        Device::Pass(std::chrono::seconds(Sometimes(10) ? 500 : Below(40)));
    }

    void Change()
    {
        device.Change(Any(), Sometimes(3));
    }

    void Push()
    {
        std::vector<Pseudowire> all;
        for (int i = Below(4); i > 0; i--) {
            all.push_back(Any());
        }
        device.Push(all);
    }

    void Unregister()
    {
        device.Tell(10);
    }

    void Configure()
    {
        const uint32_t ifIndex = AnyInterface();
        if (Sometimes(2)) {
            device.Configure(Sometimes(2) ? 0xFFFFFFFF : Below(60), static_cast<uint8_t>(Below(3)), ifIndex);
        } else {
            device.Management().Delete(ARP_SETTING_DUAL_HOMING, board::Record(13).U32(4, ifIndex));
        }
    }

    void Reset()
    {
        device.Management().Act(ARP_COMMAND_RESET_DUAL_PACKETS,
                                board::Record(76).U32(0, Sometimes(2) ? 0 : AnyInterface()));
    }

    void Flap()
    {
        device.interfaces.SetState(AnyInterface(), Sometimes(2));
        board::Run();
    }

    void ChangePath()
    {
        device.Part<board::Sockets>().SetPath(0, 11 + Below(5), Sometimes(2));
    }

    void Refuse()
    {
        device.Allow();
        constexpr const char *CALLS[] = {"ZEL_Malloc_F", "ZEL_Malloc_F", "SOCK_MBufAlloc_fl", "MBUF_Send_fl"};
        device.Refuse({.call = CALLS[Below(std::size(CALLS))],
                       .skip = static_cast<uint32_t>(Below(10)),
                       .times = static_cast<uint32_t>(1 + Below(3))});
    }
};

/// Tells what the records of dual homing have against each other.
std::string FindFault(ARP_COMP_CB *ctx)
{
    const ARP_DUAL_CB *dual = ctx->dual->cb;
    if (!dual) {
        return "";
    }
    uint32_t ofInterfaces = 0, ofInstances = 0, pseudowires = 0;
    for (const ARP_DUAL_ACIF &acIf : ARP_RBT_Each<&ARP_DUAL_ACIF::node>(dual->acIfs)) {
        ofInterfaces += acIf.pkts.count;
    }
    for (const ARP_DUAL_INST &inst : ARP_RBT_Each<&ARP_DUAL_INST::node>(dual->insts)) {
        ofInstances += inst.pkts.count;
        pseudowires += inst.pws.count;
        if (inst.pkts.count == 0 && inst.pws.count == 0) {
            return "an empty instance";
        }
        for (const ARP_DUAL_PKT &packet : ARP_LIST_Each<&ARP_DUAL_PKT::link>(inst.pkts)) {
            if (packet.inst != &inst || ARP_DUAL_ACIF_GetNode(packet.acIf->ifIndex, ctx) != packet.acIf) {
                return "a packet that belongs elsewhere";
            }
        }
    }
    const bool isSound = dual->PktNum == ofInterfaces && dual->PktNum == ofInstances && dual->pws.count == pseudowires;
    return isSound ? "" : "records that were not counted";
}

TEST(DualHoming, SurvivesWhateverHappens)
{
    LiveThrough<Life>(5'000, FindFault);
}

}  // namespace

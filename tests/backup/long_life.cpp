// Two boards of a device and two forwarding engines live through everything that can happen to them, in any order.
// Whenever they come to rest, all four have the same table. ARP_TEST_SEED repeats a run, ARP_TEST_STEPS makes it
// longer.

#include <algorithm>
#include <deque>
#include <set>

#include "backup/arp_cor_ha.h"
#include "bookkeeping.h"
#include "chance.h"
#include "engine.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"
#include "qmb_board.h"
#include "table/arp_bas_table_add.h"
#include "table/removal_causes.h"
#include "table/reset.h"

namespace {

using namespace lab;

// An interface's distance from FIRST_IF is its index here: 11 belongs to VLAN 10 and 12 to VLAN
// 20, while 13 and 14 are past the end and have no VLAN.
constexpr uint16_t VLANS[] = {10, 20};
constexpr uint32_t FIRST_PORT = 1, PORTS = 2, FIRST_IF = 11, IFS = 4;  // the first ones belong to the VLANs
// Random events use the host numbers 2 to 101. Number 1 is the board's own address, and 102 is
// kept for Rest.
constexpr int HOSTS = 100;                                             // on each interface

// Both boards are built with the same ports, interfaces and partners, so that their tables can be
// compared entry by entry.
struct Half : Device {
    Half(uint32_t pid, board::Role role)
        : Device({.place = {.pid = pid, .cid = pid + 1}, .role = role, .partners = {ARP_COMP_TYPE_FES}})
    {
        // With so few records at once, a table of some hundred entries takes many batches, and
        // other events can fall between them.
        Part<board::WarmStore>().recordsAtOnce = 10;
        // The second engine of World takes its PID from this partner number.
        AddPartner(ARP_COMP_TYPE_FES, 2);
        for (uint32_t port = FIRST_PORT; port < FIRST_PORT + PORTS; port++) {
            AddInterface({.address = "", .ifIndex = port});
        }
        for (uint32_t ifIndex = FIRST_IF; ifIndex < FIRST_IF + IFS; ifIndex++) {
            AddLayer3(ifIndex);
        }
    }

    void AddLayer3(uint32_t ifIndex)
    {
        const uint32_t number = ifIndex - FIRST_IF;
        const bool isVlanIf = number < std::size(VLANS);
        AddInterface({.address = "10." + std::to_string(ifIndex) + ".0.1/24",
                      .phyType = isVlanIf ? uint8_t{ARP_IF_VLANIF} : uint8_t{1},
                      .ifIndex = ifIndex});
        if (isVlanIf) {
            Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = ifIndex, .vlan = VLANS[number]});
        }
    }
};

// Every event acts on the two boards through the pointers primary and standby, which Swap
// exchanges. Hosts exist only as entries in a map. Events draw from the one Chance base, so an
// additional draw anywhere changes everything that follows for the same seed.
class World : Chance {
public:
    explicit World(uint32_t seed) : Chance(seed)
    {
        // Each call carries messages one way only, so the boards need both.
        Connect(boards[0], boards[1]);
        Connect(boards[1], boards[0]);
        Both([](Half &board) {
            for (uint32_t port = FIRST_PORT; port < FIRST_PORT + PORTS; port++) {
                for (const uint16_t vlanId : VLANS) {
                    board.interfaces.JoinVlan(port, vlanId, ARP_PV_FORWARDING);
                }
            }
        });
        Device::Pass(30s);
        standby->interfaces.answers = false;
        for (Engine &engine : engines) {
            // Engines share the loss setting with the link between the boards, so Disturb affects
            // both at once.
            engine.arrivals = [this] { return Arrivals(); };
            Attach(engine, *primary);
        }
        primary->Board().NewStandby(standby->place.cid);
    }

    // Weights count against their sum, 973: hosts are heard in about 41 of 100 steps, and in 3000
    // steps the primary is lost about 15 times. Each event has to leave one primary and one
    // standby behind, both with all their interfaces, because any other event may follow.
    void Step()
    {
        struct Event {
            int weight;
            const char *what;
            void (World::*happens)();
        };
        constexpr Event EVENTS[] = {
            {400, "hosts are heard", &World::Hear},
            {60, "an address is asked for", &World::Ask},
            {60, "a static entry is configured", &World::Configure},
            {40, "a static entry is deleted", &World::Unconfigure},
            {20, "hosts are reset", &World::Reset},
            {30, "a port changes in a VLAN", &World::ChangePort},
            {20, "an interface goes down and comes up", &World::Flap},
            {20, "an address changes", &World::ChangeAddress},
            {10, "an interface is deleted and comes back", &World::ReplaceInterface},
            {150, "time passes", &World::Pass},
            {30, "the platform refuses something", &World::Refuse},
            {40, "flow control", &World::ControlFlow},
            {20, "messages get lost, or no more", &World::Disturb},
            {15, "an engine restarts", &World::RestartEngine},
            {15, "an engine asks for its tables", &World::AskForTables},
            {15, "an engine verifies its tables", &World::VerifyTables},
            {10, "the standby restarts", &World::RestartStandby},
            {5, "the primary's program restarts", &World::RestartPrimary},
            {8, "the boards change their roles", &World::ChangeRoles},
            {5, "the primary is lost", &World::LosePrimary},
        };
        const Event &event = Draw(EVENTS);
        last = event.what;
        (this->*event.happens)();
    }

    /// All trouble ends, and what was on its way arrives. Tells the first difference, or nothing.
    std::string Rest()
    {
        // From here on Arrivals returns 1 for each message, so nothing sent during the rest is
        // lost or doubled.
        oneInLost = 0;
        for (Half &board : boards) {
            // Refusals that have not been used up yet would otherwise hit the messages of the
            // rest.
            board.Allow();
            for (const Half &other : boards) {
                board.Peer(other.place.cid).SetFlowControl(false);
            }
        }
        for (Engine &engine : engines) {
            engine.endpoint->SetFlowControl(false);
            engine.Repeat();
        }
        Live(5s);
        // A lost message shows only when a later one follows it. No random event uses host 102,
        // and its MAC byte runs through 10 to 209, so it differs from that of the rest before and
        // the entry really changes.
        HearOne(FIRST_IF + IFS - 1, HOSTS + 2, static_cast<uint8_t>(10 + ++rests % 200));  // so a gap is noticed
        Live(90s);
        return Differences();
    }

    // Checks each board against itself first, then the standby against the primary, then each
    // engine against the primary. The first difference is returned, so a broken board is reported
    // before the engines that depend on it.
    std::string Differences()
    {
        Engine::Table types, standbyTypes;
        const Engine::Table table = EntriesForEngines(*primary, &types);
        entries = table.size();
        for (Half &board : boards) {
            if (const std::string wrong = board.Run(CheckBookkeeping); !wrong.empty()) {
                return (&board == primary ? "primary: " : "standby: ") + wrong;
            }
        }
        if (const std::string wrong = Compare(table, EntriesForEngines(*standby, &standbyTypes)); !wrong.empty()) {
            return "standby:" + wrong;
        }
        // Types come separately from the entries, so Compare does not see them. Only the boards
        // are held to them, not the engines.
        if (types != standbyTypes) {
            return "standby: entries have other types";
        }
        for (Engine &engine : engines) {
            if (const std::string wrong = Compare(table, engine.tables[ARP_FES_DATA_ARP]); !wrong.empty()) {
                return "engine " + std::to_string(engine.endpoint->Id() & 0xFFFF) + ":" + wrong;
            }
        }
        return "";
    }

    void ChangeRoles()
    {
        const bool areEnginesFirst = Sometimes(2);  // to know of it
        if (areEnginesFirst) {
            // The engines move to the coming primary while the old one is still in charge, and the
            // hosts are still heard by the old one, because Swap comes later.
            Attach(*standby);
            Hear();
        }
        TakeOver(areEnginesFirst);
    }

    // hasEngines tells that the engines are already attached to the board that takes over.
    // Otherwise they follow after the swap.
    void TakeOver(bool hasEngines)
    {
        // The old primary stops before the other board begins, so there are never two at once.
        // After Swap the names mean the new roles, which the last two calls rely on.
        primary->Board().StopPrimary();
        standby->Board().BecomePrimary();
        Swap();
        if (!hasEngines) {
            Attach(*primary);
        }
        primary->Board().NewStandby(standby->place.cid);
    }

    /// After a rest: the other board takes over while hosts go on asking. It answers them, and no entry gets lost.
    std::string CheckTakeOver()
    {
        constexpr int UNTIL_IT_ANSWERS = 5;  // it registers with its partners first
        for (const board::Record &host : configured) {
            if (host.U32(18) == 0) {  // it may have had another place until it was configured without one
                HearOne(host.U32(0) >> 16 & 0xFF, static_cast<int>(host.U32(0) & 0xFF), host[17]);
            }
        }
        // Has to be taken before TakeOver, after which primary is the other board.
        const Engine::Table before = EntriesForEngines(*primary);
        TakeOver(false);
        for (int second = 0; second < 60; second++) {
            for (const auto &[key, value] : before) {
                HostReader entry(value.data(), value.size());
                const uint32_t ifIndex = entry.U32(4);
                const int host = static_cast<int>(entry.U32(0) & 0xFF);
                // Live answers from this map. With the MAC of the entry in it, an answer confirms
                // the entry instead of changing it.
                hosts[IpOf(ifIndex, host)] = value[13];
                // Each entry is asked from about once in ten seconds, so some six times in the
                // minute.
                if (!Sometimes(10)) {
                    continue;
                }
                HearOne(ifIndex, host, value[13]);
                TakePackets();
                // Erasing uses the answer up, so a later request needs a new one. Missing answers
                // are accepted in seconds 0 to 5 and fail the check from second 6 on.
                if (answered.erase(IpOf(ifIndex, host)) == 0 && second > UNTIL_IT_ANSWERS) {
                    return "no answer for " + IpOf(ifIndex, host) + " after " + std::to_string(second) + " s";
                }
            }
            Live(1s);
            // Compared after each second, so an entry that vanishes and is learned again later is
            // noticed too.
            if (const std::string wrong = Compare(before, EntriesForEngines(*primary)); !wrong.empty()) {
                return "after " + std::to_string(second) + " s:" + wrong;
            }
        }
        return Differences();
    }

    void End()
    {
        for (Half &board : boards) {
            board.ExpectCleanEnd();
        }
    }

    const char *last = "";  // what happened
    size_t entries = 0;     // at the last rest

private:
    // How many copies of a message arrive. If one in 5 is disturbed, about one in 15 arrives twice
    // and two in 15 not at all. The test for 0 comes first, as 0 means no trouble.
    int Arrivals()
    {
        if (oneInLost == 0 || !Sometimes(oneInLost)) {
            return 1;
        }
        return Sometimes(3) ? 2 : 0;
    }

    void Connect(Half &from, Half &to)
    {
        // The handler keeps references to this World and its boards, so a World must stay where it
        // was built.
        from.Peer(to.place.cid).onMessage = [this, &from, &to](const board::Message &message) {
            for (int i = Arrivals(); i > 0; i--) {
                to.Peer(from.place.cid).Send(message.receiveId, message.bytes);
            }
        };
    }

    template <class Step>
    void Both(Step step)
    {
        // The standby gets a change first, so whatever the primary sends because of it reaches a
        // board that already has it.
        step(*standby);
        step(*primary);
    }

    // The engine has to be moved first, so that it subscribes with the new board. It subscribes to
    // the table that Differences compares.
    static void Attach(Engine &engine, Half &board)
    {
        engine.MoveTo(board);
        engine.Grant();
        engine.Subscribe(ARP_FES_DATA_ARP);
    }

    void Attach(Half &board)
    {
        for (Engine &engine : engines) {
            Attach(engine, board);
        }
    }

    void Swap()
    {
        // Only the pointers change places; the boards stay where they are in the array.
        std::swap(primary, standby);
        // Refuse denies memory to a primary only. What is left of that must not follow the board
        // into its new role.
        standby->Allow();
        standby->interfaces.answers = false;  // it talks to the primary board
        primary->interfaces.answers = true;
        // Called after the swap, so it empties the ports of the new primary. The sets are cleared
        // after that, as it has just filled them.
        TakePackets();  // they are old
        asked.clear();
        answered.clear();
    }

    uint32_t AnyIf()
    {
        return FIRST_IF + Below(IFS);
    }

    // Puts the interface into the second byte and the host into the last. Live and CheckTakeOver
    // take the address apart again by these positions.
    static std::string IpOf(uint32_t ifIndex, int host)
    {
        return "10." + std::to_string(ifIndex) + ".0." + std::to_string(host);
    }

    void TakePackets()
    {
        for (uint32_t ifIndex = FIRST_IF; ifIndex < FIRST_IF + IFS; ifIndex++) {
            // Operation 1 is an ARP request, whose target is the host looked for. In a reply the
            // target is the host that had asked, so both sets hold addresses of hosts.
            for (const Packet &packet : Port(*primary, ifIndex).TakeSent()) {
                (packet.operation == 1 ? asked : answered).insert(packet.target.ip);
            }
        }
    }

    /// Time passes, and hosts answer what they are asked.
    void Live(std::chrono::seconds time)
    {
        // Goes in steps of one second, so a host answers within the second in which it is asked. A
        // time of 0 does nothing.
        for (; time > 0s; time -= 1s) {
            Device::Pass(1s);
            TakePackets();
            // Empties the set as well, so a request for an address no host has had is dropped and
            // not looked up again.
            for (const std::string &ip : std::exchange(asked, {})) {
                if (const auto host = hosts.find(ip); host != hosts.end()) {
                    HearOne(Ip(ip) >> 16 & 0xFF, static_cast<int>(Ip(ip) & 0xFF), host->second);
                }
            }
        }
    }

    // The one way in which the primary hears a host, be it a new one or one that answers. The host
    // sends a request for the interface's own address and is remembered with its MAC.
    void HearOne(uint32_t ifIndex, int host, uint8_t mac)
    {
        hosts[IpOf(ifIndex, host)] = mac;
        Port port(*primary, ifIndex);
        // The reference is to the packet in the queue, so VLAN and port must be filled in before
        // the board runs.
        board::Packet &packet =
            port.Queue(Request({IpOf(ifIndex, host), Text({{2, 0, 0, 0, 0, mac}})}, IpOf(ifIndex, 1)));
        if (ifIndex < FIRST_IF + std::size(VLANS)) {
            packet.Common().vlanOrBdId = VLANS[ifIndex - FIRST_IF];
            // MAC bytes 2 and 4 come in on port 1, 3 and 5 on port 2. A host with a new MAC may
            // thus have moved to another port.
            packet.info[MBUF_INFO_LINK].U32(20, FIRST_PORT + mac % PORTS);  // the port in its only record
        }
        board::Run();
    }

    void Hear()
    {
        const uint32_t ifIndex = AnyIf();
        // Counts down to 0 inclusive, so 1 to 10 requests are heard, or up to 100 in one of five
        // cases. With only four MACs, known hosts often return with another one.
        for (int i = Below(Sometimes(5) ? 100 : 10); i >= 0; i--) {
            HearOne(ifIndex, 2 + Below(HOSTS), static_cast<uint8_t>(2 + Below(4)));
        }
    }

    // Creates the entry directly in the primary's table. An answer comes only if the address was
    // heard before and Live is running.
    void Ask()
    {
        primary->Run([&](ARP_COMP_CB *ctx) {
            const uint32_t ifIndex = AnyIf();
            const ARP_TBL_KEY key = {.IpAddr = Ip(IpOf(ifIndex, 2 + Below(HOSTS)))};
            ARP_TABLE_AddFakeTable(&key, ARP_IFNET_GetIfByIfIndex(ifIndex, ctx), ctx);
        });
    }

    void Configure()
    {
        const uint32_t ifIndex = AnyIf();
        board::Record record(40);
        record.U32(0, Ip(IpOf(ifIndex, 2 + Below(HOSTS))))
            .Raw(12, {2, 0, 0, 0, 0, static_cast<uint8_t>(2 + Below(4))})
            .U32(32, 0xFFFFFFFF);
        // Half of the entries name their interface, and their VLAN port where there is one. The
        // port is drawn freely, so it may differ from the one on which HearOne brings in the same
        // MAC. The others keep 0 at offset 18, which CheckTakeOver looks for.
        if (Sometimes(2)) {
            record.U32(18, ifIndex);
            if (ifIndex < FIRST_IF + std::size(VLANS)) {
                record.U32(22, FIRST_PORT + Below(PORTS)).U16(26, VLANS[ifIndex - FIRST_IF]);
            }
        }
        // Keeps one record for each address, the one that was configured last.
        std::erase_if(configured, [&](const board::Record &other) { return other.U32(0) == record.U32(0); });
        configured.push_back(record);
        primary->Allow();  // without memory it would hold the entry back
        Both([&](Half &board) { board.Management().Create(ARP_SETTING_STATIC_HOST, record); });
    }

    void Unconfigure()
    {
        if (!configured.empty()) {
            Unconfigure(Below(static_cast<int>(configured.size())));
        }
    }

    void Unconfigure(size_t which)
    {
        // The boards need the record, so it is erased only afterwards. Later records move down by
        // one.
        Both([&](Half &board) { board.Management().Delete(ARP_SETTING_STATIC_HOST, configured[which]); });
        configured.erase(configured.begin() + static_cast<long>(which));
    }

    // Only the primary is told. The standby and the engines have to learn of it from there.
    void Reset()
    {
        primary->Run([&](ARP_COMP_CB *ctx) {
            if (Sometimes(2)) {
                ARP_TABLE_SetDelFlagByType(0, 0xFFFFFFFF, ARP_TBL_TYPE_DYNAMIC, ctx);
            } else {
                ARP_TABLE_DelTableByL3IfFlush(ARP_IFNET_GetIfByIfIndex(AnyIf(), ctx), ctx);
            }
        });
    }

    void ChangePort()
    {
        const uint32_t port = FIRST_PORT + Below(PORTS);
        const uint16_t vlanId = VLANS[Below(std::size(VLANS))];
        const int state = Below(5);
        Both([&](Half &board) {
            // A draw above ARP_PV_FORWARDING means leaving the VLAN; the others are states to join
            // with.
            if (state > ARP_PV_FORWARDING) {
                board.interfaces.LeaveVlan(port, vlanId);
            } else {
                board.interfaces.JoinVlan(port, vlanId, static_cast<uint8_t>(state));
            }
        });
        Live(std::chrono::seconds(Below(10)));
        // Brings back forwarding whatever was drawn, so later events find every port in both VLANs
        // again.
        Both([&](Half &board) { board.interfaces.JoinVlan(port, vlanId, ARP_PV_FORWARDING); });
        board::Run();
    }

    void Flap()
    {
        const uint32_t ifIndex = AnyIf();
        Both([&](Half &board) { Port(board, ifIndex).Down(); });
        // May be 0 seconds, and then the interface comes up again with no time in between.
        Live(std::chrono::seconds(Below(10)));
        Both([&](Half &board) { Port(board, ifIndex).Up(); });
    }

    void ChangeAddress()
    {
        const uint32_t ifIndex = AnyIf();
        const auto set = [&](const std::vector<std::string> &addresses) {
            Both([&](Half &board) { board.interfaces.SetAddresses(ifIndex, addresses); });
            board::Run();
        };
        // The usual address must be the one from AddLayer3. In between there is none, or a /28
        // that covers only hosts up to 15 and leaves the others outside, with a second network
        // beside it.
        const std::string usual = IpOf(ifIndex, 1) + "/24";
        set(Sometimes(2) ? std::vector<std::string>{}
                         : std::vector<std::string>{IpOf(ifIndex, 1) + "/28", "10.99.0.1/24"});
        Live(std::chrono::seconds(Below(3)));
        set({usual});
    }

    void ReplaceInterface()
    {
        const uint32_t ifIndex = AnyIf();
        // Goes backwards, because Unconfigure erases from the list and moves what comes after.
        // Entries that name no interface stay configured.
        for (size_t which = configured.size(); which-- > 0;) {
            if (configured[which].U32(18) == ifIndex) {
                Unconfigure(which);
            }
        }
        Both([&](Half &board) {
            board.Management().Delete(ARP_SETTING_INTERFACE, board::Record().U32(0, ifIndex));
            board.interfaces.Forget(ifIndex);
        });
        Live(std::chrono::seconds(Below(3)));
        Both([&](Half &board) { board.AddLayer3(ifIndex); });
    }

    void Pass()
    {
        if (Sometimes(20)) {
            // Up to 25 minutes in which no request is answered, so entries can age. Live would
            // keep them fresh.
            Device::Pass(std::chrono::seconds(Below(1500)));  // hosts are silent
        } else {
            // Parts of a second keep events from always falling on whole seconds.
            Device::Pass(std::chrono::milliseconds(Below(1000)));
            Live(std::chrono::seconds(Below(5)));
        }
        for (Engine &engine : engines) {
            engine.Repeat();
        }
    }

    void Refuse()
    {
        constexpr const char *CALLS[] = {"ZEL_MsgFlowCtrlAlloc_F", "ZEL_SEND_MSG", "ZEL_MsgAlloc_F"};
        // Memory is refused in a quarter of the cases. The other calls are refused on either
        // board, after 0 to 4 calls that still succeed.
        const bool isMemory = Sometimes(4);  // a standby without it waits for the next batch
        (isMemory || Sometimes(2) ? primary : standby)
            ->Refuse({.call = isMemory ? "ZEL_SimpleAlloc_F" : CALLS[Below(std::size(CALLS))],
                      .skip = static_cast<uint32_t>(Below(5)),
                      .times = static_cast<uint32_t>(1 + Below(4))});
    }

    void ControlFlow()
    {
        // Built anew each time, as the boards behind primary and standby change. It covers both
        // engines and both directions between the boards.
        board::Endpoint *const towards[] = {engines[0].endpoint, engines[1].endpoint,
                                            &primary->Peer(standby->place.cid), &standby->Peer(primary->place.cid)};
        towards[Below(std::size(towards))]->SetFlowControl(Sometimes(2));
        board::Run();
    }

    void Disturb()
    {
        // Half of the draws end the trouble. A setting lasts until the next draw or the next rest.
        constexpr int ONE_IN[] = {0, 0, 5, 20};
        oneInLost = ONE_IN[Below(std::size(ONE_IN))];
    }

    void RestartEngine()
    {
        Engine &engine = engines[Below(std::size(engines))];
        engine.Crash();
        Live(std::chrono::seconds(Below(5)));
        // Hosts are heard while the engine is away, so what it held before is out of date when it
        // returns.
        Hear();
        engine.Return();
        Attach(engine, *primary);
    }

    void AskForTables()
    {
        engines[Below(std::size(engines))].RequestSmoothing();
    }

    void VerifyTables()
    {
        Engine &engine = engines[Below(std::size(engines))];
        if (Sometimes(4)) {
            engine.StopVerification();
        } else {
            engine.RequestVerification();
        }
    }

    // The other board sees its peer leave before this one is destroyed. Begin is the counterpart
    // and lets the peer return only once the board runs again.
    void Lose(Half &board)
    {
        Half &other = &board == primary ? *standby : *primary;
        other.Peer(board.place.cid).Leave();
        board.Destroy();
    }

    void Begin(Half &board, board::Role role)
    {
        Half &other = &board == primary ? *standby : *primary;
        EXPECT_EQ(board.Begin(role), 0u) << board.lastRefused;
        other.Peer(board.place.cid).Return();
    }

    void RestartStandby()
    {
        Lose(*standby);
        primary->Board().StandbyGone();
        Hear();
        Live(std::chrono::seconds(Below(5)));
        // A refusal still pending from Refuse would otherwise hit the start.
        standby->Allow();
        Begin(*standby, board::STANDBY);
        primary->Board().NewStandby(standby->place.cid);
    }

    /// Before the other board would take over.
    void RestartPrimary()
    {
        Lose(*primary);
        primary->Allow();
        Begin(*primary, board::PRIMARY);
        // The engines must subscribe again, since the program they had subscribed with is gone.
        Attach(*primary);
        Hear();
        primary->Board().NewStandby(standby->place.cid);
    }

    void LosePrimary()
    {
        Lose(*primary);
        // Unlike in TakeOver, the old primary is not stopped in an orderly way. After Swap it is
        // the standby, and is started again as such.
        standby->Board().BecomePrimary();
        Swap();
        Attach(*primary);
        Hear();
        Live(std::chrono::seconds(Below(5)));
        standby->Allow();
        Begin(*standby, board::STANDBY);
        primary->Board().NewStandby(standby->place.cid);
    }

    Half boards[2] = {{0x08590001, board::PRIMARY}, {0x08590101, board::STANDBY}};
    Half *primary = &boards[0], *standby = &boards[1];
    // Declared after the boards, because the engines are built on the first one and must be
    // destroyed before it.
    Engine engines[2] = {Engine(boards[0]), Engine(boards[0], Device::Pid(ARP_COMP_TYPE_FES, 2))};
    int oneInLost = 0;
    // Nothing is ever removed, so a host heard once answers for the rest of the run, with its
    // latest MAC.
    std::map<std::string, uint8_t> hosts;  // the last bytes of their MACs, by address
    std::set<std::string> asked, answered;
    int rests = 0;
    std::vector<board::Record> configured;
};

TEST(LongLife, BoardsAndEnginesHoldOneTable)
{
    const uint32_t steps = Setting("ARP_TEST_STEPS", 3'000);
    World world(Seed());
    std::deque<std::string> story;
    size_t most = 0;
    // Counts from 1, so the first rest comes after 50 full steps. The default of 3000 gives 60
    // rests, and 15 of them are followed by a check of the takeover.
    for (uint32_t step = 1; step <= steps; step++) {
        world.Step();
        story.push_back(world.last);
        if (step % 50 != 0) {
            continue;
        }
        std::string wrong = world.Rest();
        if (wrong.empty() && step % 200 == 0) {
            wrong = world.CheckTakeOver();
        }
        if (!wrong.empty()) {
            std::string before;
            // Holds only what happened since the last good rest, so at most 50 events.
            for (const std::string &happened : story) {
                before += "\n  " + happened;
            }
            FAIL() << wrong << "\nat step " << step << " after" << before;
        }
        most = std::max(most, world.entries);
        story.clear();
    }
    // Empty tables are equal too, so at least one rest must have found entries. A run of fewer
    // than 50 steps never rests and fails here.
    EXPECT_GT(most, 0u);
    world.End();
}

}  // namespace

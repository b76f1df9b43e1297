/*
 * Runs two simulated boards of one device against each other and checks that the standby ends up
 * with the primary's hosts, whatever is lost, refused or held back on the way. The tests change
 * the primary's table, the link in Boards counts the messages of both directions and can drop a
 * run of them, and after some simulated time the tables of both boards are compared. A change
 * travels only while the link is open and the primary has been told of its standby, so the order
 * of NewStandby, the changes and the passing of time decides what a test covers. StandbyEntries
 * and the tests of broken messages go below that level: they build messages byte by byte with Told
 * and send them to a board directly.
 */
#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_bas_ha_table.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "lab.h"
#include "qmb_board.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/validity.h"
#include "statistics/alarms.h"

namespace {

using namespace std::chrono_literals;

// The receiver that hand-built messages are sent to; those that Boards forwards keep the receiver
// they came with.
constexpr uint32_t CHANNEL = ARP_MSG_IID(ARP_SUBINTF_ARP_HA);

/// One of two boards of a device: both have the same configuration.
struct Half : lab::Device {
    // The cid is the pid plus one: the primary 0x08590001 is reached at 0x08590002, which
    // StandbyEntries uses as the sender of its messages.
    Half(uint32_t pid, board::Role role) : Device({.place = {.pid = pid, .cid = pid + 1}, .role = role}) {}

    lab::Port port = AddInterface({.address = "10.0.0.1/8", .ifIndex = 5});

    // Writes the entries straight into the table, without packets or resolution. Learning a number
    // again with another mac is how the tests move a host.
    void Learn(uint32_t first, uint32_t count, uint8_t mac = 7)
    {
        Run([&](ARP_COMP_CB *ctx) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
            for (uint32_t ip = first; ip < first + count; ip++) {
                const ARP_TBL_KEY key = {.IpAddr = lab::Ip("10.0.0.0") + ip, .ArpType = ARP_TBL_TYPE_DYNAMIC};
                const ARP_TBL_DATA data = {.IfIndex = port.ifIndex, .MacAddr = {{2, 0, 0, 0, 0, mac}}};
                ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
            }
            // One flush after the loop covers the whole range.
            ARP_BUFFER_Flush(ctx);
        });
    }

    // Expects each number of the range to be in the table, as the result of the lookup goes
    // straight into the deletion.
    void Forget(uint32_t first, uint32_t count)
    {
        Run([&](ARP_COMP_CB *ctx) {
            for (uint32_t ip = first; ip < first + count; ip++) {
                // The key needs no type, because the lookup goes by address alone.
                const ARP_TBL_KEY key = {.IpAddr = lab::Ip("10.0.0.0") + ip};
                ARP_TABLE_DelArpTable(ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx), ctx);
            }
            ARP_BUFFER_Flush(ctx);
        });
    }

    /// The learnt hosts, with the last byte of their MACs.
    std::map<uint32_t, uint8_t> Hosts()
    {
        std::map<uint32_t, uint8_t> hosts;
        const ARP_IFNET *ifnet = Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx); });
        for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
            // Leaves out the board's own address and configured hosts, so the sizes that tests
            // expect count learnt hosts only.
            if (entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
                hosts[entry.key.IpAddr - lab::Ip("10.0.0.0")] = entry.MacAddr.byte[5];
            }
        }
        return hosts;
    }
};

/// Both boards and the link between them.
struct Boards {
    Half primary{0x08590001, board::PRIMARY}, standby{0x08590101, board::STANDBY};
    // Counts both directions together, answers included, and also the messages that are then
    // dropped.
    int messages = 0;  // so far
    // Messages firstLost to firstLost + lost - 1 are dropped. With lost at 0 nothing is; with
    // firstLost at 0 and a huge lost, the link is dead from the moment that lost is set.
    int firstLost = 0, lost = 0;

    // Sets up one direction only, so both are needed before either board says anything that must
    // arrive.
    void Connect(Half &from, Half &to)
    {
        from.Peer(to.place.cid).onMessage = [this, &from, &to](const board::Message &message) {
            // Counted before the comparison, so the first message is number 1. With firstLost 3
            // and lost 2, messages 3 and 4 vanish and 5 arrives.
            messages++;
            if (messages < firstLost || messages >= firstLost + lost) {
                // Delivered as if it came from the other board's own cid, since the receiver tells
                // its peers apart by that.
                to.Peer(from.place.cid).Send(message.receiveId, message.bytes);
            }
        };
    }

    Boards()
    {
        Connect(primary, standby);
        Connect(standby, primary);
    }

    /// The standby joins; hosts come, move and go, before it is up to date and after.
    void LiveThroughChanges()
    {
        // Hosts 2 to 501 are there before the standby is, so it can learn of them only from the
        // batch.
        primary.Learn(2, 500);
        primary.Board().NewStandby(standby.place.cid);
        board::Run();
        // No simulated time has passed since the standby joined, so these deletions come as early
        // as possible after the start of the batch.
        primary.Forget(2, 10);
        lab::Device::Pass(1s);
        // Hosts 400 to 501 move to another MAC and 502 to 699 are new, so one call covers both
        // kinds of change.
        primary.Learn(400, 300, 8);
        primary.Forget(12, 90);
        lab::Device::Pass(6s);
        // These were deleted above and come back with a third MAC. What remains is 20 to 29, 102
        // to 399 and 400 to 699: 10 + 298 + 300 = 608 hosts.
        primary.Learn(20, 10, 9);
    }
};

TEST(Standby, HoldsWhatThePrimaryHolds)
{
    Boards boards;
    boards.LiveThroughChanges();
    // One more host is learnt from a real packet rather than by Learn, which makes the 608 hosts
    // 609.
    boards.primary.port.Receive(lab::Request({"10.0.100.1", "02:00:00:00:00:0a"}, "10.0.0.1"));
    lab::Device::Pass(1s);
    EXPECT_EQ(boards.standby.Hosts().size(), 609u);
    EXPECT_EQ(boards.standby.Hosts(), boards.primary.Hosts());
    // Nothing was lost here, so the standby must not have seen a gap in the numbers. Equal tables
    // alone would not show that, as a repeated batch also makes them equal.
    EXPECT_EQ(boards.standby.Context()->backup->seqErrCount, 0u);
    boards.primary.ExpectCleanEnd();
    boards.standby.ExpectCleanEnd();
}

/// The management tells the primary of a VLAN before it tells a standby that has just joined.
TEST(Standby, KeepsTheHostsOfAVlanThatIsConfiguredWhileItJoins)
{
    constexpr uint32_t VLANIF = 50, PORT = 101;
    // Either the host speaks once both boards know the VLAN, or the primary passes on a host whose
    // VLAN the standby has not been told of yet.
    for (const bool isHeardBefore : {false, true}) {
        Boards boards;
        // Both boards have the interface and the port from the start; only the tie between
        // interface and VLAN 20 comes later, from configure.
        for (Half *board : {&boards.primary, &boards.standby}) {
            board->AddInterface({.address = "192.0.2.1/24", .phyType = ARP_IF_VLANIF, .ifIndex = VLANIF});
            board->interfaces.JoinVlan(PORT, 20, ARP_PV_FORWARDING);
        }
        const auto configure = [](Half &board) {
            board.Management().Create(ARP_SETTING_VLANIF, lab::settings::VlanIf{.ifIndex = VLANIF, .vlan = 20});
            board::Run();
        };
        const auto speak = [&] {
            board::Packet &packet =
                lab::Port(boards.primary, VLANIF).Queue(lab::Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
            // The packet has to name the VLAN and the port it came in by, as the entry is bound to
            // both and the end of the test relies on that.
            packet.Common().vlanOrBdId = 20;
            packet.info[MBUF_INFO_LINK].U32(20, PORT);
            lab::Device::Pass(1s);
        };
        // The standby joins first, so that the primary's configuration falls into the time of
        // joining.
        boards.primary.Board().NewStandby(boards.standby.place.cid);
        configure(boards.primary);
        // These two lines run the same two steps in either order: configure then speak for false,
        // speak then configure for true.
        isHeardBefore ? speak() : configure(boards.standby);
        isHeardBefore ? configure(boards.standby) : speak();
        lab::Device::Pass(2min);
        EXPECT_TRUE(boards.primary.Entry("192.0.2.7"));
        EXPECT_TRUE(boards.standby.Entry("192.0.2.7"));

        // The old primary stops before the other takes over, so that there are never two at once.
        // The host must outlive the change.
        boards.primary.Board().StopPrimary();
        boards.standby.Board().BecomePrimary();
        lab::Device::Pass(1s);
        EXPECT_TRUE(boards.standby.Entry("192.0.2.7"));
        // Taking the port out of the VLAN must remove the host, which shows that the standby's
        // entry really hung from port 101 in VLAN 20 and was not merely listed.
        boards.standby.interfaces.LeaveVlan(PORT, 20);
        lab::Device::Pass(1s);
        EXPECT_FALSE(boards.standby.Entry("192.0.2.7"));
    }
}

/// The alarm names a board's own slot: each board raises it for itself, and clears what it raised.
TEST(Standby, ClearsItsOwnAlarmOfTooManyHosts)
{
    constexpr uint32_t HOSTS = 20;
    // Gives the reports since the last call, "+" for an alarm raised and "-" for one cleared.
    // Taking them empties the journal, so each check below sees only what is new.
    const auto trail = [](Half &board) {
        std::string all;
        for (const board::Report &report : board.Journal().Take(ARP_ALARM_LEARNT_FULL)) {
            all += report.kind == board::Report::ALARM ? '+' : '-';
        }
        return all;
    };
    for (const char *story : {"", "joins late", "takes over", "takes over and is replaced"}) {
        Boards boards;
        Half *primary = &boards.primary, *standby = &boards.standby;
        const std::string what = story;
        for (Half *board : {primary, standby}) {
            // The limit is set to exactly the number of hosts learnt, so a single Learn fills the
            // table.
            board->Run([](ARP_COMP_CB *ctx) { ctx->table->maxDynamic = HOSTS; });
        }
        // The table is full before the standby exists, so the standby has to raise its alarm from
        // what the batch brings.
        if (what == "joins late") {
            primary->Learn(2, HOSTS);
        }
        primary->Board().NewStandby(standby->place.cid);
        lab::Device::Pass(20s);
        if (what != "joins late") {
            primary->Learn(2, HOSTS);
        }
        lab::Device::Pass(20s);
        EXPECT_EQ(trail(*primary) + " " + trail(*standby), "+ +") << what;
        // Gives 1 for "takes over", which has 10 characters, 2 for the longer "takes over and is
        // replaced", and 0 for the other stories.
        for (size_t changes = what.starts_with("takes over") ? 1 + (what.size() > 10) : 0; changes > 0; changes--) {
            primary->Board().StopPrimary();
            standby->Board().BecomePrimary();
            // From here on the names follow the roles, not the boards. After two changes the first
            // board is primary again.
            std::swap(primary, standby);
            primary->Board().NewStandby(standby->place.cid);
            lab::Device::Pass(20s);
        }
        // Ten of twenty hosts remain. Each board has to clear its own alarm once, also the one
        // that raised it in the other role.
        primary->Forget(2, 10);
        lab::Device::Pass(20s);
        EXPECT_EQ(trail(*primary) + " " + trail(*standby), "- -") << what;
        // A long quiet time shows that neither board repeats or revives the alarm.
        lab::Device::Pass(10min);
        EXPECT_EQ(trail(*primary) + " " + trail(*standby), " ") << what;
    }
}

TEST(Standby, IsNotToldOfAddressesThatNobodyAnsweredFor)
{
    Boards boards;
    boards.primary.Run([&](ARP_COMP_CB *ctx) {
        const ARP_TBL_KEY key = {.IpAddr = lab::Ip("10.0.0.7")};
        // Makes an entry for an address that is still being asked for. It is of the dynamic type,
        // so Hosts counts it on the primary.
        ARP_TABLE_AddFakeTable(&key, ARP_IFNET_GetIfByIfIndex(5, ctx), ctx);
    });
    boards.primary.Board().NewStandby(boards.standby.place.cid);
    lab::Device::Pass(1s);
    EXPECT_EQ(boards.primary.Hosts().size(), 1u);
    EXPECT_EQ(boards.standby.Hosts().size(), 0u);
    // Shows that the batch is complete, so the empty table is not just one that has not arrived
    // yet.
    EXPECT_EQ(boards.standby.Context()->backup->batchState, ARP_HA_BATCH_DONE);
}

TEST(Standby, KnowsWhichStaticEntriesHoldThoughItMissedWhenTheyDidNotAnyMore)
{
    Boards boards;
    // Tells whether the entry is valid, not whether it exists: a configured entry stays in the
    // table when its address no longer fits the interface.
    const auto holds = [](Half &board) {
        return board.Run([&](ARP_COMP_CB *ctx) { return ARP_TABLE_IsValidTable(board.Entry("10.0.0.9"), ctx); });
    };
    for (Half *board : {&boards.standby, &boards.primary}) {
        board->Management().Create(
            ARP_SETTING_STATIC_HOST,
            lab::settings::StaticHost{
                .ip = lab::Ip("10.0.0.9"), .mac = lab::Mac("02:00:00:00:00:09"), .ifIndex = board->port.ifIndex});
    }
    boards.primary.Board().NewStandby(boards.standby.place.cid);
    lab::Device::Pass(10s);
    EXPECT_TRUE(holds(boards.primary) && holds(boards.standby));

    // firstLost is still 0, so from now on the link drops whatever either board sends.
    boards.lost = 1'000'000;
    for (Half *board : {&boards.standby, &boards.primary}) {
        board->interfaces.SetAddresses(board->port.ifIndex, {"10.0.0.1/30"});
    }
    lab::Device::Pass(1s);
    boards.lost = 0;
    // The standby has to be gone before it joins anew; the new batch must then tell what was lost.
    boards.primary.Board().StandbyGone();
    boards.primary.Board().NewStandby(boards.standby.place.cid);
    lab::Device::Pass(1min);
    EXPECT_FALSE(holds(boards.primary));
    EXPECT_FALSE(holds(boards.standby));
}

TEST(Standby, KnowsWhereAHostIsThatIsConfiguredWhileItJoins)
{
    Boards boards;
    boards.primary.Learn(9, 1);
    boards.primary.Refuse({.call = "ZEL_JOB_Create", .times = board::ALWAYS});  // the host waits to be told
    boards.primary.Board().NewStandby(boards.standby.place.cid);
    for (Half *board : {&boards.standby, &boards.primary}) {
        board->Management().Create(
            ARP_SETTING_STATIC_HOST,
            lab::settings::StaticHost{.ip = lab::Ip("10.0.0.9"), .mac = lab::Mac("02:00:00:00:00:07")});
    }
    boards.primary.Allow();
    lab::Device::Pass(10s);
    // The interface has to arrive although the learnt entry turned into a configured one while the
    // batch was under way.
    EXPECT_EQ(boards.standby.Entry("10.0.0.9")->IfIndex, boards.standby.port.ifIndex);
}

TEST(Standby, HearsOfInterfacesAgainWhenItMissedSomething)
{
    Boards boards;
    // Lists the interface's own addresses in the order they hang there, so a comparison also
    // notices a different order.
    const auto addresses = [](Half &board) {
        return board.Run([&](ARP_COMP_CB *ctx) {
            const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(board.port.ifIndex, ctx);
            std::vector<uint32_t> own;
            for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
                own.push_back(policy.ipAddr);
            }
            return own;
        });
    };
    boards.primary.Board().NewStandby(boards.standby.place.cid);
    lab::Device::Pass(10s);
    boards.lost = 1'000'000;
    boards.primary.interfaces.SetAddresses(boards.primary.port.ifIndex, {"10.0.0.2/24"});
    // Lost as well, so the standby misses a table change along with the change of address.
    boards.primary.Learn(5, 1);
    lab::Device::Pass(1s);
    boards.lost = 0;
    // Makes sure that the address change really was lost; otherwise the last check would prove
    // nothing.
    EXPECT_NE(addresses(boards.standby), addresses(boards.primary));
    // Gives the standby a message that follows a gap. It must then recover the interface's
    // addresses too, not just the hosts.
    boards.primary.Learn(6, 1);
    lab::Device::Pass(1min);
    EXPECT_EQ(addresses(boards.standby), addresses(boards.primary));
}

TEST(Standby, CatchesUpWhicheverMessagesAreLost)
{
    for (const int lost : {1, 2, 5}) {
        // Starts at 1 so that the first round runs. Each round then sets it to the number of
        // messages it saw, at most 40, so the loop tries each of those positions as the start of
        // the loss.
        int messages = 1;
        for (int first = 1; first <= messages; first++) {
            Boards boards;
            boards.firstLost = first;
            boards.lost = lost;
            boards.LiveThroughChanges();
            lab::Device::Pass(2min);
            EXPECT_EQ(boards.standby.Hosts(), boards.primary.Hosts()) << lost << " lost from " << first;
            messages = std::min(boards.messages, 40);
        }
    }
}

TEST(Standby, CatchesUpWhateverThePlatformRefuses)
{
    for (const char *call : {"ZEL_MsgFlowCtrlAlloc_F", "ZEL_SEND_MSG"}) {
        for (const uint32_t times : {1, 3}) {
            for (uint32_t skip = 0; skip < 20; skip++) {
                Boards boards;
                const uint32_t destination = boards.standby.place.cid;
                // Limited to calls aimed at the standby. With skip 4 and times 3, four such calls
                // succeed, the next three fail and later ones succeed again.
                boards.primary.Refuse({.call = call, .subject = destination, .skip = skip, .times = times});
                boards.LiveThroughChanges();
                lab::Device::Pass(2min);
                EXPECT_EQ(boards.standby.Hosts(), boards.primary.Hosts())
                    << call << " refused " << times << " times after " << skip;
            }
        }
    }
}

/// The boards after the `allocation`-th one on the standby, or the primary, was refused, and `times` - 1 more. There an
/// address may go again before it is made up for.
std::string LiveThroughShortage(bool onPrimary, uint32_t allocation, uint32_t times, bool *wasRefused)
{
    Boards boards;
    Half &standby = boards.standby, &primary = boards.primary, &board = onPrimary ? primary : standby;
    primary.Board().NewStandby(standby.place.cid);
    lab::Device::Pass(10s);
    board.Run([](ARP_COMP_CB *ctx) { ARP_MNT_BB_SetMode(ARP_BB_DISABLE, ctx); });  // its lines allocate, too
    // Forgets refusals from before, so that wasRefused speaks only of the changes below.
    board.lastRefused.clear();
    for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
        // Each of the two calls has its own count, so one round can refuse the same position in
        // both.
        board.Refuse({.call = call, .skip = allocation, .times = times});
    }
    // Needs memory on both boards: a second address and three hosts, told to the standby at once.
    primary.interfaces.SetAddresses(primary.port.ifIndex, {"10.0.0.1/8", "20.0.0.1/24"});
    primary.Learn(2, 3);
    lab::Device::Pass(1s);
    board.Allow();
    *wasRefused = !board.lastRefused.empty();
    if (onPrimary) {
        // Withdraws the second address soon after memory is back, so the primary may have to drop
        // an address whose setup never got finished.
        primary.interfaces.SetAddresses(primary.port.ifIndex, {"10.0.0.1/8"});
    }
    lab::Device::Pass(1min);
    // The address is gone only in the runs that withdrew it, so both sides of the comparison are
    // true or false together.
    EXPECT_EQ(primary.Entry("20.0.0.1") == nullptr, onPrimary);
    // Lists entries as " address" and the interface's own addresses as " +address", in list order,
    // so that a difference can be read from the failure message.
    const auto table = [](Half &board) {
        std::string all;
        board.Run([&](ARP_COMP_CB *ctx) {
            const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(board.port.ifIndex, ctx);
            for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
                all += std::string(" ") + ARP_IpText(entry.key.IpAddr).text;
            }
            for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
                all += std::string(" +") + ARP_IpText(policy.ipAddr).text;
            }
        });
        return all;
    };
    return table(standby) == table(primary) ? "" : table(standby) + " instead of" + table(primary);
}

TEST(Standby, AsksAgainForWhatFoundNoMemory)
{
    const struct {
        bool onPrimary;
        uint32_t times;
    } rows[] = {{false, 1}, {false, 1000}, {true, 1}, {true, 2}};
    for (const auto &[onPrimary, times] : rows) {
        // Turns false at the first position beyond the last allocation made, which ends the loop:
        // by then each allocation has been refused once.
        bool wasRefused = true;
        for (uint32_t allocation = 0; wasRefused && allocation < 60; allocation++) {
            EXPECT_EQ(LiveThroughShortage(onPrimary, allocation, times, &wasRefused), "")
                << allocation << ", times " << times << (onPrimary ? " on the primary" : "");
        }
        // Fails if the loop stopped at 60 instead, that is, if some allocations were left untried.
        EXPECT_FALSE(wasRefused);
    }
}

TEST(Standby, AsksSeldomWhileMemoryStaysShort)
{
    int messages[2];
    for (const bool isShort : {false, true}) {
        Boards boards;
        boards.primary.Board().NewStandby(boards.standby.place.cid);
        lab::Device::Pass(10s);
        if (isShort) {
            for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
                boards.standby.Refuse({.call = call});
            }
        }
        boards.primary.Learn(2, 20);
        // Set back after the hosts were learnt, so that the count covers only the 25 minutes that
        // follow.
        boards.messages = 0;
        lab::Device::Pass(25min);
        messages[isShort] = boards.messages;
        boards.standby.Allow();
        lab::Device::Pass(21min);
        EXPECT_EQ(boards.standby.Hosts(), boards.primary.Hosts());
    }
    // A standby short of memory has to keep asking, yet may cost fewer than 150 extra messages in
    // 25 minutes, about six a minute.
    EXPECT_GT(messages[true], messages[false]);
    EXPECT_LT(messages[true], messages[false] + 150);
}

TEST(Standby, TakesWhatWaitedWhileItWasBusy)
{
    for (const bool isBusyFromStart : {true, false}) {
        Boards boards;
        board::Endpoint &link = boards.primary.Peer(boards.standby.place.cid);
        // With true, even the join is held back; with false, the link closes only after the first
        // changes are through.
        link.SetFlowControl(isBusyFromStart);
        boards.LiveThroughChanges();
        link.SetFlowControl(true);
        // Hosts 1000 to 1299 come and 1100 to 1149 go again while nothing can be sent, so
        // additions and deletions of the same host wait together.
        boards.primary.Learn(1000, 300);
        boards.primary.Forget(1100, 50);
        lab::Device::Pass(1min);
        // Shows that flow control really held the changes back.
        EXPECT_NE(boards.standby.Hosts(), boards.primary.Hosts());
        link.SetFlowControl(false);
        lab::Device::Pass(1s);
        EXPECT_EQ(boards.standby.Hosts(), boards.primary.Hosts());
    }
}

TEST(Standby, TakesOverInTheMiddleOfABatch)
{
    for (int last = 0; last < 12; last++) {
        Boards boards;
        boards.LiveThroughChanges();
        lab::Device::Pass(1s);
        const auto hosts = boards.primary.Hosts();
        // With 50 messages counted and last at 3, messages 51 and 52 pass and the link is dead
        // from 53 on. The rounds thus cut the second batch at different places.
        boards.firstLost = boards.messages + last;
        boards.lost = 1000;
        boards.primary.Board().NewStandby(boards.standby.place.cid);  // the same once more
        lab::Device::Pass(1s);
        boards.standby.Board().BecomePrimary();
        lab::Device::Pass(10s);
        // The standby held all hosts before the batch began. Those that the broken batch had not
        // confirmed must stay when it takes over.
        EXPECT_EQ(boards.standby.Hosts(), hosts) << last;

        boards.lost = 0;
        // The link is open again and the roles are exchanged, so the old primary has to accept a
        // batch from the board it used to feed.
        boards.primary.Board().StopPrimary();
        boards.standby.Learn(2000, 10);
        boards.standby.Forget(500, 10);
        boards.standby.Board().NewStandby(boards.primary.place.cid);
        lab::Device::Pass(1s);
        EXPECT_EQ(boards.primary.Hosts(), boards.standby.Hosts()) << last;
        // Ten hosts came and ten went, so the number is the same although the tables differ from
        // before.
        EXPECT_EQ(boards.primary.Hosts().size(), hosts.size());
    }
}

TEST(Standby, KeepsHostsThatAreNotBackYetOnAPrimaryThatRestarted)
{
    for (int last = 0; last < 12; last++) {
        Boards boards;
        boards.LiveThroughChanges();
        lab::Device::Pass(1s);
        Half &primary = boards.primary, &standby = boards.standby;
        const auto hosts = primary.Hosts();
        // Destroys the board and begins it anew; only what the warm-restart store kept can come
        // back.
        const auto restart = [&] {
            primary.Destroy();
            ASSERT_EQ(primary.Begin(), 0u);
        };
        // Makes the store give the 608 hosts in several portions, so that the primary is
        // incomplete for a while and the loop below can stop it midway.
        primary.Part<board::WarmStore>().recordsAtOnce = 100;
        restart();
        // Joined at once, so the primary begins a batch while its own table is still filling.
        primary.Board().NewStandby(standby.place.cid);
        for (int i = 0; i < last; i++) {
            lab::Device::Pass(1ms);
            // A host missing from the primary's early batch must not be taken for a deleted one.
            EXPECT_EQ(standby.Hosts(), hosts) << i;
        }
        primary.Board().StopPrimary();
        standby.Board().BecomePrimary();
        lab::Device::Pass(10s);
        EXPECT_EQ(standby.Hosts(), hosts) << last;
        // A board that has stopped being primary must not keep a subscription from its interrupted
        // return.
        EXPECT_TRUE(primary.Board().subscribed.empty()) << last;

        // Changes made while the restarted board is standby. It must take them over both in its
        // table and in its store.
        standby.Learn(2000, 10);
        standby.Forget(500, 10);
        standby.Board().NewStandby(primary.place.cid);
        lab::Device::Pass(1s);
        const auto now = standby.Hosts();
        EXPECT_EQ(primary.Hosts(), now) << last;
        standby.Board().StopPrimary();
        primary.Board().BecomePrimary();
        lab::Device::Pass(10s);
        EXPECT_EQ(primary.Hosts(), now) << last;
        restart();
        lab::Device::Pass(1s);
        EXPECT_EQ(primary.Hosts(), now) << last;  // what went meanwhile isn't stored any more
    }
}

/// A message of the numbered stream, told as its sender tells it.
struct Told {
    // Either 0 or ARP_MSG_FLAG_ACK in these tests.
    uint8_t flag = 0;
    uint32_t number = 0;
    uint16_t code = 0;
    // May be set shorter to cut each record, but not longer than ARP_HA_TBL_RECORD, as the bytes
    // are copied from a full record.
    uint16_t recordLength = ARP_HA_TBL_RECORD;
    std::vector<ARP_BUFF_TBL> records = {};

    board::Bytes Bytes() const
    {
        // A head of 24 bytes, then the records. Tests change single bytes of it by offset: total
        // length at 0, flag at 2, stream at 3, number at 8, type at 12, record length at 14 and
        // again at 18, code at 16.
        board::Bytes bytes(24 + records.size() * recordLength);
        WireWriter head(bytes.data(), 24);
        head.U16(static_cast<uint16_t>(bytes.size())).U8(flag).U8(4).Zeros(4).U32(number);
        head.U16(5).U16(recordLength).U16(code).U16(recordLength).Zeros(4);
        for (size_t i = 0; i < records.size(); i++) {
            board::Bytes record(ARP_HA_TBL_RECORD);
            WireWriter writer(record.data(), record.size());
            // Built at full length by the same function that real senders use, then cut, so a
            // short record is a true beginning of a long one.
            ARP_HA_BuildBackupArpTbl(writer, records[i]);
            std::copy_n(record.begin(), recordLength, bytes.begin() + 24 + i * recordLength);
        }
        return bytes;
    }
};

TEST(Standby, IsToldEveryFieldInItsPlace)
{
    lab::Device primary;
    constexpr uint32_t OTHER = 0x08590102;
    board::Endpoint &standby = primary.Peer(OTHER);
    primary.Board().NewStandby(OTHER);
    board::Run();
    // Throws away what joining caused, so that only the change below is left to look at.
    standby.TakeSent();
    // Each field's bytes are their own offsets in the record: TunnelSrcIp 0x40414243 belongs at 64
    // to 67 and LearnTime 0x70717273 at 112 to 115. A field that is misplaced or in the wrong byte
    // order shows at once.
    const ARP_BUFF_TBL change = {.IfIndex = 0x00010203,
                                 .IpAddr = 0x04050607,
                                 .operation = 8,
                                 .ArpType = 9,
                                 .receivers = ARP_TO_STANDBY,
                                 .TblControlFlag = 11,
                                 .MacAddr = {{14, 15, 16, 17, 18, 19}},
                                 .VrIndex = 0x14151617,
                                 .VrfIndex = 0x18191A1B,
                                 .WorkIfIndex = 0x1C1D1E1F,
                                 .uiWorkMainIfIndex = 0x48494A4B,
                                 .CplxType = 0x0C0D,
                                 .ActiveMode = 61,
                                 .BridgeID = 0x4C4D4E4F,
                                 .PeVid = 0x2223,
                                 .CeVid = 0x2425,
                                 .EgressNickName = 0x2627,
                                 .TableSubType = 41,
                                 .FlowId = 0x38393A3B,
                                 .BridgeType = 10,
                                 .NetRole = 60,
                                 .TunnelType = 40,
                                 .TunnelVrfId = 0x2C2D2E2F,
                                 .TunnelId = 0x30313233,
                                 .TunnelEncapId = 0x34353637,
                                 .TunnelSrcIp = 0x40414243,
                                 .TunnellDstIp = 0x44454647,
                                 .LearnTime = 0x70717273};
    primary.Run(
        [&](ARP_COMP_CB *ctx) { ARP_TBL_CACHE_StoreNodeBuff(&change, 1, ARP_CACHE_LookupMsgCache(OTHER, ctx), ctx); });
    board::Run();
    const std::vector<board::Message> sent = standby.TakeSent();
    ASSERT_EQ(sent.size(), 1u);
    // The head: 140 bytes in all, which is 24 + 116, number 2 after the opening message, and code
    // 2.
    board::Bytes expected = {0, 140, 0, 4, 0, 0, 0, 0, 0, 0, 0, 2, 0, 5, 0, 116, 0, 2, 0, 116, 0, 0, 0, 0};
    for (uint8_t at = 0; at < ARP_HA_TBL_RECORD; at++) {  // every byte tells its place, but for unused ones
        const bool isUnused =
            at == 32 || at == 33 || at == 42 || at == 43 || at == 62 || at == 63 || (at >= 80 && at < 112);
        expected.push_back(isUnused ? 0 : at);
    }
    EXPECT_EQ(sent[0].bytes, expected);
}

// A standby whose primary is only a sender address: the tests tell it single records and look at
// the one entry for 10.0.0.7. The constructor opens a batch first, so that the standby has a
// stream to follow.
class StandbyEntries : public testing::Test {
protected:
    static constexpr uint32_t PRIMARY = 0x08590002, VLANIF = 15, PORT = 77;
    Half standby{0x08590101, board::STANDBY};
    // The number of the next code 4 message. These are counted apart from the batch, so the first
    // one is 1 although the opening message was 1 too, and a new batch starts them again.
    uint32_t number = 1;

    StandbyEntries()
    {
        standby.AddInterface({.address = "", .phyType = ARP_IF_VLANIF, .ifIndex = VLANIF});
        for (const uint16_t vlanId : {uint16_t{100}, uint16_t{200}}) {
            const ARP_VLAN_KEY vlan = {vlanId, 0};
            // Both VLANs have to be there, because the records refer to them. The port is left out
            // on purpose.
            standby.Run([&](ARP_COMP_CB *ctx) { return ARP_VLAN_SearchOrCreateVlan(&vlan, ctx); });
        }
        Tell({.number = 1, .code = 1});
    }

    void Tell(const Told &told)
    {
        standby.Peer(PRIMARY).Send(CHANNEL, told.Bytes());
    }

    /// Tells of one entry and gives what became of it.
    const ARP_TBL_ENTRY *Apply(const ARP_BUFF_TBL &record, uint16_t recordLength = ARP_HA_TBL_RECORD)
    {
        // Uses up one number per call. The result is null when the record left no entry or removed
        // it.
        Tell({.number = number++, .code = 4, .recordLength = recordLength, .records = {record}});
        board::Run();
        return standby.Entry("10.0.0.7");
    }

    // The record that the tests copy and alter. WorkIfIndex names a port that the board was never
    // given.
    static ARP_BUFF_TBL Host()
    {
        return {.IfIndex = VLANIF,
                .IpAddr = lab::Ip("10.0.0.7"),
                .operation = ARP_BUFF_ADD,
                .ArpType = ARP_TBL_TYPE_DYNAMIC,
                .MacAddr = {{2, 0, 0, 0, 0, 7}},
                .WorkIfIndex = PORT,
                .BridgeID = 100,
                .PeVid = 100,
                .FlowId = 9,
                .LearnTime = 50};
    }
};

TEST_F(StandbyEntries, HangFromPortsThatOnlyThePrimaryKnew)
{
    const ARP_TBL_ENTRY *entry = Apply(Host());
    ASSERT_TRUE(entry && entry->pv);
    // The port and its place in the VLAN were made from the record alone, and made as forwarding.
    EXPECT_EQ(entry->pv->key.ifIndex, PORT);
    EXPECT_EQ(entry->pv->key.vlanId, 100);
    EXPECT_EQ(entry->pv->state, ARP_PV_FORWARDING);
    EXPECT_EQ(entry->FlowId, 9u);
    EXPECT_EQ(entry->LearnTime, 50u);

    ARP_BUFF_TBL moved = Host();
    moved.ArpType = ARP_TBL_TYPE_BACKUP;
    moved.BridgeID = moved.PeVid = 200;
    // A changed type and VLAN must alter the entry in place: the same pointer is expected, not a
    // new entry.
    ASSERT_EQ(Apply(moved), entry);
    EXPECT_EQ(entry->key.ArpType, ARP_TBL_TYPE_BACKUP);
    EXPECT_EQ(entry->pv->key.vlanId, 200);
    moved.operation = ARP_BUFF_DELETE;
    EXPECT_EQ(Apply(moved), nullptr);
}

TEST_F(StandbyEntries, AreReadFromShortRecordsToo)
{
    // FlowId starts at offset 56, so it is the first field cut off and gets its default, while
    // PeVid at 34 is still read.
    const ARP_TBL_ENTRY *entry = Apply(Host(), 56);
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->FlowId, 0xFFFFFFFF);
    EXPECT_EQ(entry->PeVid, 100);
}

TEST_F(StandbyEntries, ComeWithoutNumbersToo)
{
    // A message without a number has a head of 16 bytes instead of 24.
    constexpr uint32_t LENGTH = 16 + ARP_HA_TBL_RECORD;
    lab::Device primary;
    board::Endpoint &link = primary.Peer(standby.place.cid);
    // Passes on what the real sender builds, under the address that the standby takes for its
    // primary.
    link.Connect(standby, PRIMARY);
    primary.Run([&](ARP_COMP_CB *ctx) {
        ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
        ARP_HA_BuildMsgTypeLen(message, ARP_HA_TYPE_ENTRY, ARP_HA_TBL_RECORD);
        WireWriter records = message.Write();
        ARP_HA_BuildBackupArpTbl(records.At(16), Host());
        return ARP_HA_SendMsg(link.Id(), message, LENGTH, ctx);
    });
    board::Run();
    EXPECT_TRUE(standby.Entry("10.0.0.7"));
}

TEST_F(StandbyEntries, LeadThroughIpv6Tunnels)
{
    ARP_BUFF_TBL record = Host();
    record.TunnelType = 42;
    record.TunnelSrcIpv6[15] = 1;
    record.TunnellDstIpv6[0] = 2;
    // Filled in to show that they are ignored: with tunnel type 42 the IPv6 ends are kept and the
    // IPv4 ones come out as zero.
    record.TunnelSrcIp = record.TunnellDstIp = 3;
    const ARP_TBL_ENTRY *entry = Apply(record);
    ASSERT_TRUE(entry && entry->tunnel);
    EXPECT_EQ(entry->tunnel->TunnelSrcIpv6[15], 1);
    EXPECT_EQ(entry->tunnel->TunnellDstIpv6[0], 2);
    EXPECT_EQ(entry->tunnel->TunnelSrcIp | entry->tunnel->TunnellDstIp, 0u);
}

TEST_F(StandbyEntries, BindConfiguredOnesToWhereTheirHostsAre)
{
    ARP_BUFF_TBL record = Host();
    record.ArpType = ARP_TBL_TYPE_STATIC;
    EXPECT_EQ(Apply(record), nullptr);  // not configured here
    // Configures the host without an interface, so that the next record has something to bind.
    ARP_TBL_ENTRY *entry = standby.Run([](ARP_COMP_CB *ctx) {
        const ARP_TBL_KEY key = {.IpAddr = lab::Ip("10.0.0.7")};
        return ARP_TABLE_SearchOrCreateStaticTable(&key, nullptr, ctx);
    });
    Apply(record);
    EXPECT_EQ(entry->IfIndex, VLANIF);
    EXPECT_TRUE(entry->timer.Running());
    // The fixed case comes first: a deletion must leave the interface alone. In the other order
    // the entry would have lost it already.
    for (const uint8_t fixed : {uint8_t{ARP_TBL_FIX_INTERFACE}, uint8_t{0}}) {
        entry->FixFlag = fixed;
        record.operation = ARP_BUFF_DELETE;
        Apply(record);
        EXPECT_EQ(entry->IfIndex, fixed ? VLANIF : 0u);
    }
}

TEST_F(StandbyEntries, StayWhenTheyComeBackRightAfterABatchWithoutThem)
{
    Apply(Host());
    // Codes 1 and 3 open and end a batch that names no host. Nothing runs in between, so the
    // record sent next is waiting right behind them.
    Tell({.number = 1, .code = 1});
    Tell({.number = 2, .code = 3});
    number = 1;
    EXPECT_TRUE(Apply(Host()));
    Tell({.number = 1, .code = 1});
    Tell({.number = 2, .code = 3});
    board::Run();
    // Exactly one entry expired in all: the second empty batch removed the host, the first did
    // not.
    EXPECT_EQ(standby.Context()->backup->expiredEntryCount, 1u);
    EXPECT_FALSE(standby.Entry("10.0.0.7"));
}

TEST(Standby, ChangesNothingForBrokenAndForeignMessages)
{
    Boards boards;
    boards.LiveThroughChanges();
    lab::Device::Pass(1s);
    const auto hosts = boards.primary.Hosts();
    const ARP_BUFF_TBL stranger = {.IfIndex = 5,
                                   .IpAddr = lab::Ip("10.9.9.9"),
                                   .operation = ARP_BUFF_ADD,
                                   .ArpType = ARP_TBL_TYPE_DYNAMIC,
                                   .MacAddr = {{2, 0, 0, 0, 0, 66}}};
    const ARP_HA_BLOCK &at = *boards.standby.Context()->backup;
    // The number the standby waits for. With any other, a message could be turned down for its
    // number rather than for what is broken in it.
    const uint32_t next = at.realSeqNo;
    // A message that would be taken as it stands; each variant below spoils one thing in it.
    const board::Bytes good = Told{.number = next, .code = 4, .records = {stranger}}.Bytes();
    const auto with = [&](size_t offset, uint8_t value) {
        board::Bytes bytes = good;
        bytes[offset] = value;
        return bytes;
    };
    const board::Bytes toStandby[] = {
        {},
        {0, 2},
        board::Bytes(good.begin(), good.end() - 1),  // tells more than it has
        with(1, 23),                                 // tells less than its head
        with(3, 5),                                  // no such stream
        with(13, 6),                                 // nor type
        with(17, 9),                                 // nor code
        with(2, ARP_MSG_FLAG_ACK),
        Told{.number = next, .code = 5}.Bytes(),  // meant for a primary
    };
    for (const board::Bytes &bytes : toStandby) {
        boards.standby.Peer(boards.primary.place.cid).Send(CHANNEL, bytes);
        board::Run();
        EXPECT_EQ(boards.standby.Hosts(), hosts) << testing::PrintToString(bytes);
        // A rejected message must not use up its number either, or the next proper one would look
        // like a gap.
        EXPECT_EQ(at.realSeqNo, next);
    }
    for (const uint16_t length : {0, 19, 117, 200}) {  // of a record
        board::Bytes bytes = good;
        // Changes the record length at 14 only; the message still carries one record of 116 bytes.
        WireWriter(bytes.data(), bytes.size()).At(14).U16(length);
        boards.standby.Peer(boards.primary.place.cid).Send(CHANNEL, bytes);
        board::Run();
        EXPECT_EQ(boards.standby.Hosts(), hosts) << length;
    }

    const uint32_t real = boards.primary.Context()->backup->realSeqNo;
    // The primary's own standby and a board it does not know.
    for (const uint32_t sender : {boards.standby.place.cid, 0x777u}) {
        for (uint16_t code = 0; code < 8; code++) {
            for (const uint8_t flag : {uint8_t{0}, ARP_MSG_FLAG_ACK}) {
                if (code == 5 && flag == 0 && sender != 0x777) {
                    continue;  // the one thing that a standby may say unasked
                }
                const Told told = {.flag = flag, .number = 1, .code = code, .records = {stranger}};
                boards.primary.Peer(sender).Send(CHANNEL, told.Bytes());
                board::Run();
                EXPECT_EQ(boards.primary.Hosts(), hosts) << code;
                // Neither the batch nor the numbering may start anew because of such a message.
                EXPECT_EQ(boards.primary.Context()->backup->batchState, ARP_HA_BATCH_DONE);
                EXPECT_EQ(boards.primary.Context()->backup->realSeqNo, real);
            }
        }
    }
}

}  // namespace

// A pair of devices through whatever happens to their hosts, links and messages.

#include "bookkeeping.h"
#include "chance.h"
#include "mlag/pair.h"

namespace {

using namespace lab;

// Puts a pair of devices through a random life and checks after each event that their state still
// holds together. PairLife has three boards: left and standby belong to one device, right is the
// other, and ChangeRoles swaps the first two. Step draws a weighted event and runs it, Check then
// looks into the channels and tables of left and right, and Settle finally undoes the troubles and
// wants both devices to know a fresh host. The draws come from the Chance base, which is given one
// seed.
struct PairLife : Chance {
    explicit PairLife(uint32_t seed) : Chance(seed)
    {
        // Joins the two boards of one device both ways: what one sends to the other's cid is
        // delivered there as coming from the sender's own cid, with the same receiveId.
        for (auto [from, to] : {std::pair(left, standby), std::pair(standby, left)}) {
            from->Peer(to->place.cid).onMessage = [from, to](const board::Message &message) {
                to->Peer(from->place.cid).Send(message.receiveId, message.bytes);
            };
        }
        left->other = &right;
        right.other = left;
        left->Open();
        right.Open();
        Device::Pass(10s);
    }

    Host Any()
    {
        const std::string number = std::to_string(10 + Below(30));
        return {"192.0.2." + number, "02:00:00:00:0" + std::to_string(Below(8) == 0) + ":" + number};
    }

    DomainDevice &Either()
    {
        return Sometimes(2) ? *left : right;
    }

    /// Both hear of the links of both.
    void SetLinks(bool leftUp, bool rightUp)
    {
        left->SetLinks(leftUp, rightUp);
        right.SetLinks(rightUp, leftUp);
    }

    void Speak()
    {
        static constexpr uint32_t PORTS[] = {MlagDevice::MLAG_PORT, MlagDevice::MLAG_PORT, MlagDevice::OWN_PORT,
                                             MlagDevice::PEER_LINK};
        DomainDevice &device = Either();
        if (Sometimes(3)) {
            const std::string number = std::to_string(10 + Below(30));
            device.HearInDomain({"198.51.100." + number, "02:00:00:00:02:" + number});
        } else {
            device.Hear(PORTS[Below(4)], Request(Any(), device.address.ip));
        }
    }

    void Flap()
    {
        SetLinks(Sometimes(2), Sometimes(2));
    }

    void Flicker()
    {
        left->Flicker();
        right.Flicker();
    }

    /// Somebody gives the M-LAG another number on one device, then on the other.
    void Renumber()
    {
        const uint32_t number = 1 + Below(3);
        MlagDevice *devices[] = {left, &right};
        const int first = Below(2);
        devices[first]->SetMlag(number);
        // When Below(2) gives 0 there is no gap, otherwise it lasts up to 2999 ms. As long as the
        // numbers differ, MlagRecord reports the peer's link as down.
        Device::Pass(std::chrono::milliseconds(Below(2) * Below(3000)));
        devices[1 - first]->SetMlag(number);
    }

    void FlapPeerLink()
    {
        const bool up = Sometimes(2);
        left->SetPeerLink(up);
        right.SetPeerLink(up);
    }

    void Part()
    {
        const bool on = Sometimes(2);
        left->SetPair(on);
        right.SetPair(on);
    }

    void Restart()
    {
        static constexpr uint16_t LENGTHS[] = {1500, 0, 100, 72};
        MlagDevice &device = Either();
        device.mtu = LENGTHS[Below(4)];
        // A skip of 1 leaves a gap in the sequence numbers of the next M-LAG batch. TellMlags sets
        // it back to 0 afterwards, so a batch that is asked for again has no gap.
        device.skips = Sometimes(3);
        const bool isLeaving = Sometimes(2);
        if (isLeaving) {
            device.Dfs().Leave();
        } else {
            device.Tell(MlagDevice::Message(ARP_DFS_MSG_UNREGISTER));
        }
        board::Run();
        Device::Pass(std::chrono::seconds(Below(10)));
        if (isLeaving) {
            device.Dfs().Return();
        }
        device.Open();
    }

    void LoseMessages()
    {
        Either().loses = Below(5);
    }

    void Refuse()
    {
        MlagDevice &device = Either();
        device.Dfs().SetFlowControl(true);
        Device::Pass(std::chrono::seconds(Below(10)));
        device.Dfs().SetFlowControl(false);
    }

    void RunOutOfMemory()
    {
        if (!isShortOfMemory) {
            return;
        }
        Either().Refuse({.call = "ZEL_Malloc_F", .skip = static_cast<uint32_t>(Below(5)), .times = 1});
    }

    void ChangeVlan()
    {
        static constexpr uint8_t STATES[] = {ARP_PV_FORWARDING, ARP_PV_DOWN, ARP_PV_OFF};
        Either().interfaces.JoinVlan(MlagDevice::MLAG_PORT, MlagDevice::VLAN, STATES[Below(3)]);
        board::Run();
    }

    void ChangeMember()
    {
        const bool up = Sometimes(2);
        DomainDevice &device = Either();
        device.SetMember(up);
        // The standby is a board of the same device, so it has to hear of the same port, or it
        // would take over with an outdated state.
        if (&device == left) {
            standby->SetMember(up);
        }
    }

    /// A member leaves its bridge domain and comes back.
    void ChangeDomain()
    {
        DomainDevice &device = Either();
        device.Leave();
        if (&device == left) {
            standby->Leave();
        }
        Device::Pass(std::chrono::seconds(Below(10)));
        device.Join();
        if (&device == left) {
            standby->Join();
        }
    }

    void ChangeRoles()
    {
        // A change of roles takes two draws. The first only announces the standby to left, so
        // other events can fall in between while it is being kept up to date; the second stops
        // left and lets the standby take over.
        if (!isReady) {
            left->Board().NewStandby(standby->place.cid);
            isReady = true;
            return;
        }
        left->Board().StopPrimary();
        board::Run();
        if (Sometimes(2)) {
            Device::Pass(std::chrono::seconds(Below(5)));
        }
        standby->Board().BecomePrimary();
        board::Run();
        // This has to come before Open, since the records sent when the board subscribes are built
        // from these fields. After the swap, left is the new board and both other pointers are set
        // again; without that, right's data would still go to the board that stopped.
        standby->TakeStateOf(*left);
        std::swap(left, standby);
        left->other = &right;
        right.other = left;
        if (Sometimes(2)) {
            Device::Pass(std::chrono::seconds(Below(5)));
        }
        left->Open();
        isReady = false;
    }

    void Wait()
    {
        Device::Pass(std::chrono::milliseconds(Sometimes(10) ? Below(3'000'000) : Below(10'000)));
    }

    void Step()
    {
        static constexpr struct {
            int weight;
            const char *name;
            void (PairLife::*step)();
        } EVENTS[] = {
            {30, "a host speaks", &PairLife::Speak},
            {20, "time passes", &PairLife::Wait},
            {4, "links change", &PairLife::Flap},
            {2, "links fail for a moment", &PairLife::Flicker},
            {2, "the M-LAG gets another number", &PairLife::Renumber},
            {3, "the peer link changes", &PairLife::FlapPeerLink},
            {2, "the pair changes", &PairLife::Part},
            {2, "the component between them restarts", &PairLife::Restart},
            {3, "messages get lost", &PairLife::LoseMessages},
            {2, "messages are refused", &PairLife::Refuse},
            {2, "memory runs out", &PairLife::RunOutOfMemory},
            {3, "a port changes in its VLAN", &PairLife::ChangeVlan},
            {3, "a port changes in the bridge domain", &PairLife::ChangeMember},
            {2, "a port leaves the bridge domain and comes back", &PairLife::ChangeDomain},
            {2, "the boards change their roles", &PairLife::ChangeRoles},
        };
        const auto &event = Draw(EVENTS);
        // Noted before the step runs, so that a failed check can name the event that led to it.
        last = event.name;
        (this->*event.step)();
    }

    /// What is wrong with a channel, or nothing.
    std::string Check(MlagDevice &device) const
    {
        const ARP_DFS_CB &dfs = device.Channel();
        uint32_t waiting = 0;
        for (const ARP_DFS_BUFFER_NODE &node : ARP_RBT_Each<&ARP_DFS_BUFFER_NODE::node>(dfs.buffer.Tree)) {
            waiting += node.isWaiting;
        }
        // Each change stands in just one of two lists: with 5 in the tree and 2 of them waiting,
        // WaitAckList must count 2 and SendList 3.
        if (waiting != dfs.buffer.WaitAckList.count || dfs.buffer.Tree.count != dfs.buffer.SendList.count + waiting) {
            return "changes stand in the wrong list";
        }
        for (int second = 0; second < 5 && dfs.buffer.Tree.count != 0 && !dfs.buffer.Timer; second++) {
            Device::Pass(1s);  // there may have been no memory for the timer
        }
        if (dfs.buffer.Tree.count != 0 && !dfs.buffer.Timer) {
            return "changes wait and nobody sends them";
        }
        return isShortOfMemory ? "" : device.Run(CheckBookkeeping);  // entries may have found none for their timers
    }

    /// After all troubles, both know a host that speaks, each behind its own link.
    void Settle()
    {
        for (DomainDevice *device : {left, &right}) {
            device->Allow();
            device->loses = 0;
            device->interfaces.JoinVlan(MlagDevice::MLAG_PORT, MlagDevice::VLAN, ARP_PV_FORWARDING);
            device->SetMember(true);
            device->SetPeerLink(true);
            device->SetPair(true);
        }
        SetLinks(true, true);
        Device::Pass(5min);
        const Host host{"192.0.2.99", "02:00:00:00:00:99"};
        left->Hear(MlagDevice::MLAG_PORT, Request(host, left->address.ip));
        Device::Pass(10s);
        EXPECT_EQ(left->Place(host), "101");
        EXPECT_EQ(right.Place(host), "101");
        const Host inDomain{"198.51.100.99", "02:00:00:00:00:98"};
        left->HearInDomain(inDomain);
        Device::Pass(10s);
        EXPECT_EQ(left->Find(inDomain), "M-LAG");
        EXPECT_EQ(right.Find(inDomain), "M-LAG");
        left->ExpectCleanEnd();
        // The loop above leaves out the standby, which may still have a refusal pending from a
        // time when it was left.
        standby->Allow();
        standby->ExpectCleanEnd();
        right.ExpectCleanEnd();
    }

    const bool isShortOfMemory = Sometimes(2);
    // Declared above the boards because members are initialised in the order of their declaration,
    // and all three boards are built with this kind.
    const DomainKind kind = static_cast<DomainKind>(Below(3));
    DomainDevice boards[2] = {
        {kind, "1", 10}, {kind, "1", 10, {.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY}}};
    DomainDevice *left = &boards[0], *standby = &boards[1];  // of the same device
    // The 30 counts only with SUB_INTERFACE_AND_VNI. DomainDevice takes 10 for the other kinds, so
    // there both devices have the same number for the domain.
    DomainDevice right{kind, "2", 30, {.place = {.pid = 0x08590011, .cid = 0x08590012}}};
    bool isReady = false;  // the standby has been told all
    std::string last;
};

TEST(PairLives, StayInStepWhateverHappens)
{
    PairLife life(Seed());
    for (uint32_t step = Setting("ARP_TEST_STEPS", 1000); step > 0; step--) {
        life.Step();
        ASSERT_EQ(life.Check(*life.left) + life.Check(life.right), "") << step << ": " << life.last;
    }
    life.Settle();
}

}  // namespace

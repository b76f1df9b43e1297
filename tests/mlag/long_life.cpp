// A pair of devices through whatever happens to their hosts, links and messages.

#include "chance.h"
#include "mlag/pair.h"

namespace {

using namespace lab;

struct PairLife : Chance {
    explicit PairLife(uint32_t seed) : Chance(seed)
    {
        left.other = &right;
        right.other = &left;
        left.Open();
        right.Open();
        Device::Pass(10s);
    }

    Host Any()
    {
        const std::string number = std::to_string(10 + Below(30));
        return {"192.0.2." + number, "02:00:00:00:0" + std::to_string(Below(8) == 0) + ":" + number};
    }

    MlagDevice &Either()
    {
        return Sometimes(2) ? left : right;
    }

    /// Both hear of the links of both.
    void SetLinks(bool leftUp, bool rightUp)
    {
        left.SetLinks(leftUp, rightUp);
        right.SetLinks(rightUp, leftUp);
    }

    void Speak()
    {
        static constexpr uint32_t PORTS[] = {MlagDevice::MLAG_PORT, MlagDevice::MLAG_PORT, MlagDevice::OWN_PORT,
                                             MlagDevice::PEER_LINK};
        MlagDevice &device = Either();
        device.Hear(PORTS[Below(4)], Request(Any(), device.address.ip));
    }

    void Flap()
    {
        SetLinks(Sometimes(2), Sometimes(2));
    }

    void FlapPeerLink()
    {
        const bool up = Sometimes(2);
        left.SetPeerLink(up);
        right.SetPeerLink(up);
    }

    void Part()
    {
        const bool on = Sometimes(2);
        left.SetPair(on);
        right.SetPair(on);
    }

    void Restart()
    {
        MlagDevice &device = Either();
        device.Dfs().Leave();
        board::Run();
        Device::Pass(std::chrono::seconds(Below(10)));
        device.Dfs().Return();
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
        Either().Refuse({.call = "ZEL_Malloc_F", .skip = static_cast<uint32_t>(Below(5)), .times = 1});
    }

    void ChangeVlan()
    {
        static constexpr uint8_t STATES[] = {ARP_PV_FORWARDING, ARP_PV_DOWN, ARP_PV_OFF};
        Either().interfaces.JoinVlan(MlagDevice::MLAG_PORT, MlagDevice::VLAN, STATES[Below(3)]);
        board::Run();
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
            {3, "the peer link changes", &PairLife::FlapPeerLink},
            {2, "the pair changes", &PairLife::Part},
            {2, "the component between them restarts", &PairLife::Restart},
            {3, "messages get lost", &PairLife::LoseMessages},
            {2, "messages are refused", &PairLife::Refuse},
            {2, "memory runs out", &PairLife::RunOutOfMemory},
            {3, "a port changes in its VLAN", &PairLife::ChangeVlan},
        };
        const auto &event = Draw(EVENTS);
        last = event.name;
        (this->*event.step)();
    }

    /// What is wrong with a channel, or nothing.
    static std::string Check(MlagDevice &device)
    {
        const ARP_DFS_CB &dfs = device.Channel();
        uint32_t waiting = 0;
        for (const ARP_DFS_BUFFER_NODE &node : ARP_RBT_Each<&ARP_DFS_BUFFER_NODE::node>(dfs.BackupTree)) {
            waiting += node.isWaiting;
        }
        if (waiting != dfs.WaitAckList.count || dfs.BackupTree.count != dfs.SendList.count + waiting) {
            return "changes stand in the wrong list";
        }
        for (int second = 0; second < 5 && dfs.BackupTree.count != 0 && !dfs.BackupTimer; second++) {
            Device::Pass(1s);  // there may have been no memory for the timer
        }
        return dfs.BackupTree.count != 0 && !dfs.BackupTimer ? "changes wait and nobody sends them" : "";
    }

    /// After all troubles, both know a host that speaks, each behind its own link.
    void Settle()
    {
        for (MlagDevice *device : {&left, &right}) {
            device->Allow();
            device->loses = 0;
            device->interfaces.JoinVlan(MlagDevice::MLAG_PORT, MlagDevice::VLAN, ARP_PV_FORWARDING);
            device->SetPeerLink(true);
            device->SetPair(true);
        }
        SetLinks(true, true);
        Device::Pass(5min);
        const Host host{"192.0.2.99", "02:00:00:00:00:99"};
        left.Hear(MlagDevice::MLAG_PORT, Request(host, left.address.ip));
        Device::Pass(10s);
        EXPECT_EQ(left.Place(host), "101");
        EXPECT_EQ(right.Place(host), "101");
        left.ExpectCleanEnd();
        right.ExpectCleanEnd();
    }

    MlagDevice left{"192.0.2.1", "02:00:00:00:00:01"};
    MlagDevice right{"192.0.2.2", "02:00:00:00:00:02", {.place = {.pid = 0x08590011, .cid = 0x08590012}}};
    std::string last;
};

TEST(PairLives, StayInStepWhateverHappens)
{
    const uint32_t seed = Setting("ARP_TEST_SEED", std::random_device()());
    SCOPED_TRACE("ARP_TEST_SEED=" + std::to_string(seed));
    PairLife life(seed);
    for (uint32_t step = Setting("ARP_TEST_STEPS", 1500); step > 0; step--) {
        life.Step();
        ASSERT_EQ(PairLife::Check(life.left) + PairLife::Check(life.right), "") << step << ": " << life.last;
    }
    life.Settle();
}

}  // namespace

#include "../lab.h"
#include "backup/arp_bas_ha_msg.h"
#include "backup/standby_drops.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_stat_drop.h"

namespace {

constexpr uint32_t STANDBY = 0x08590202;

struct Drops : testing::Test {
    lab::Device device;

    Drops()
    {
        device.Peer(STANDBY);
        device.Context()->SlaveCompCid = STANDBY;
    }

    /// Drops a packet that the host `from` sent.
    void Drop(uint32_t from, uint32_t vrId = 0, uint8_t reason = ARP_DROP_STAT_OTHER, const ARP_IFNET *ifnet = nullptr)
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_PKT_HDR packet{.uiSrcIp = from, .uiDstIp = 1};
            ARP_STAT_PKT_DROP_Stat(&packet, ifnet, vrId, reason, ctx);
        });
    }

    /// Who is remembered, dropped last first.
    std::vector<uint32_t> Hosts()
    {
        std::vector<uint32_t> hosts;
        for (const auto &record : ARP_LIST_Each<&ARP_STAT_DROP_NODE::ageLink>(device.Context()->drop->cb->nodes)) {
            hosts.push_back(record.key.srcIp);
        }
        return hosts;
    }
};

TEST_F(Drops, OfOnePairAreCountedTogetherAndKeepTheLastReason)
{
    ARP_IFNET port{}, management{};
    port.IfIndex = 7;
    management.IfType = 33;
    for (uint32_t i = 0; i < 6000; i++) {
        Drop(100, 0, ARP_DROP_STAT_VLAN);
    }
    Drop(100, 0, ARP_DROP_STAT_MAC, &port);
    Drop(100, 5);
    Drop(101, 0, ARP_DROP_STAT_MAC, &management);
    EXPECT_EQ(Hosts(), (std::vector<uint32_t>{100, 100}));
    const auto *record = ARP_LIST_Last<&ARP_STAT_DROP_NODE::ageLink>(device.Context()->drop->cb->nodes);
    EXPECT_EQ(record->count, 5120u);
    EXPECT_EQ(record->reason, ARP_DROP_STAT_MAC);
    EXPECT_EQ(record->ifIndex, 7u);
}

TEST_F(Drops, TheLeastRecentMakesRoomAndAVrIsForgottenOnBothBoards)
{
    const auto forget = [&](uint32_t vrId) {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_STAT_DestroyDropStatByVr(vrId, ctx); });
        return device.Peer(STANDBY).TakeSent().size();
    };
    EXPECT_EQ(forget(1), 0u);
    for (uint32_t host = 1; host <= 2048; host++) {
        Drop(host, host % 2);
    }
    Drop(1, 1);
    Drop(5000, 1);  // instead of host 2
    const std::vector<uint32_t> hosts = Hosts();
    EXPECT_EQ(hosts.size(), 2048u);
    EXPECT_EQ(hosts[1], 1u);
    EXPECT_EQ(hosts.back(), 3u);
    EXPECT_EQ(forget(1), 1u);
    EXPECT_EQ(Hosts().size(), 1023u);
    EXPECT_EQ(forget(0), 1u);
    EXPECT_EQ(Hosts().size(), 0u);
}

TEST_F(Drops, AreClearedAtIntervals)
{
    const auto clear = [&](std::chrono::seconds after) {
        Drop(100);
        lab::Device::Pass(after);
        device.Run([](ARP_COMP_CB *ctx) { ARP_HA_PKT_ClearDropNode(ctx); });
        return Hosts().size();
    };
    using namespace std::chrono_literals;
    EXPECT_EQ(clear(300s), 1u);  // from here on
    EXPECT_EQ(clear(199s), 1u);
    EXPECT_EQ(clear(2s), 0u);
    EXPECT_EQ(clear(199s), 1u);
    device.ExpectCleanEnd();
}

TEST_F(Drops, ReachAnotherBoardAsTheyAre)
{
    for (uint32_t host = 1; host <= 500; host++) {
        Drop(host, 3, ARP_DROP_STAT_DAI);
    }
    EXPECT_EQ(device.Run([](ARP_COMP_CB *ctx) { return ARP_STAT_PKT_DROP_SendBatchNotify(8, ctx); }), 0u);
    const auto sent = device.Peer(STANDBY).TakeSent();
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_EQ(sent[0].bytes.size(), 12 + 473 * 52u);
    EXPECT_EQ(sent[1].bytes.size(), 12 + 27 * 52u);

    lab::Device other;
    other.Run([&](ARP_COMP_CB *ctx) {
        for (const auto &message : sent) {
            WireReader bytes(message.bytes.data(), message.bytes.size());
            for (size_t at = 12; at < bytes.Length(); at += 52) {
                ARP_STAT_DROP_NODE record{};
                ARP_STAT_PKT_DROP_HA_DeCode(bytes.Part(at + 4, 48), &record);
                EXPECT_EQ(ARP_STAT_PKT_DROP_HA_Stat(record, ctx), 0u);
            }
        }
    });
    const auto &here = device.Context()->drop->cb->nodes, &there = other.Context()->drop->cb->nodes;
    ASSERT_EQ(there.count, 500u);
    auto *copy = ARP_LIST_First<&ARP_STAT_DROP_NODE::ageLink>(there);
    for (const auto &record : ARP_LIST_Each<&ARP_STAT_DROP_NODE::ageLink>(here)) {
        EXPECT_EQ(copy->key.srcIp, record.key.srcIp);
        EXPECT_EQ(copy->key.vrId, 3u);
        EXPECT_EQ(copy->reason, ARP_DROP_STAT_DAI);
        EXPECT_EQ(copy->count, 1u);
        EXPECT_EQ(std::memcmp(&copy->time, &record.time, sizeof record.time), 0);
        copy = ARP_LIST_Next<&ARP_STAT_DROP_NODE::ageLink>(there, copy);
    }
    other.ExpectCleanEnd();
    device.ExpectCleanEnd();
}

}  // namespace

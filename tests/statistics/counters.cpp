#include "diagnostics/arp_bas_blackbox.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "lab.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

/// The counters that are not 0, as "index" or "index x count".
std::string Counted(const ARP_PKT_STAT *set)
{
    std::string text;
    for (uint32_t index = 0; set && index < ARP_PKT_STAT_COUNT; index++) {
        if (const uint32_t count = set->counter[index]) {
            text += (text.empty() ? "" : " ") + std::to_string(index) + (count > 1 ? "x" + std::to_string(count) : "");
        }
    }
    return text;
}

class Counters : public testing::Test {
protected:
    void SetUp() override
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            const uint32_t ifIndex = 7;
            const ARP_VLAN_KEY vlanKey{10, 0};
            ASSERT_TRUE(ARP_VR_SearchOrCreateVrNode(0, ctx));
            ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
            vlan = ARP_VLAN_SearchOrCreateVlan(&vlanKey, ctx);
        });
    }

    Device device;
    ARP_IFNET *ifnet = nullptr;
    ARP_VLAN_NODE *vlan = nullptr;
};

TEST_F(Counters, CountAPacketUnderAllThatItBelongsTo)
{
    const struct {
        const char *what;
        uint16_t opcode;
        bool gratuitous, sent, inVlan;
        const char *global, *onInterface, *onVlan;
    } cases[] = {
        {"request", 1, false, false, true, "0", "0", "0"},
        {"gratuitous request without VLAN", 1, true, false, false, "0", "0 34", ""},
        {"gratuitous reply", 2, true, false, true, "1", "1 34", "1 34"},
        {"unknown opcode", 3, false, false, true, "", "", ""},
        {"unknown opcode, gratuitous", 3, true, false, true, "", "34", "34"},
        {"sent request", 1, false, true, true, "2", "2", "2"},
        {"sent gratuitous reply", 2, true, true, true, "3", "3 33", "3 33"},
    };
    for (const auto &test : cases) {
        const ARP_PKT_HDR packet{.usOpCode = test.opcode, .uiSrcIp = 1, .uiDstIp = test.gratuitous ? 1u : 2u};
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_VLAN_NODE *in = test.inVlan ? vlan : nullptr;
            if (test.sent) {
                ARP_STAT_SUCC_SendPkt(0, ifnet, in, &packet, ctx);
            } else {
                ARP_STAT_AddIfRcvArpPkt(&packet, ifnet, in, ctx);
            }
            EXPECT_EQ(Counted(&ctx->stat->pkt), test.global) << test.what;
            EXPECT_EQ(Counted(ifnet->pktStat), test.onInterface) << test.what;
            EXPECT_EQ(Counted(vlan->pktStat), test.onVlan) << test.what;

            ARP_STAT_Pkt_Reset(ctx);
            ARP_STAT_Pkt_ResetByIf(0, 0, ctx);
            ARP_STAT_Pkt_ResetByVlan(10, 0, ctx);
            EXPECT_EQ(Counted(&ctx->stat->pkt) + Counted(ifnet->pktStat) + Counted(vlan->pktStat), "") << test.what;
        });
    }
}

TEST_F(Counters, KeepTheLastBadPacketsAndOneSuppressionInTwoSeconds)
{
    device.Run([&](ARP_COMP_CB *ctx) {
        for (uint32_t i = 1; i <= 1000; i++) {
            const ARP_PKT_HDR packet{.usHardType = 6, .usOpCode = 1, .aucSrcMac = {{2, 0, 0, 0, 0, 7}}, .uiSrcIp = i};
            ARP_STAT_ErrPkt_Stat(&packet, 7, ctx);
        }
        EXPECT_EQ(ctx->stat->errPkts.count, 10u);
        const auto *oldest = ARP_LIST_First<&ARP_STAT_ERR_PKT::link>(ctx->stat->errPkts);
        const uint8_t wire[18] = {0, 6, 0, 0, 0, 0, 0, 1, 2, 0, 0, 0, 0, 7, 0, 0, 991 >> 8, 991 & 0xFF};
        EXPECT_EQ(std::memcmp(oldest->packet, wire, sizeof wire), 0);
    });
    for (uint32_t second = 1; second <= 5000; second++) {
        board::Advance(1000);
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_PKT_HDR packet{.uiSrcIp = second};
            ARP_STAT_PKT_SUPP_Stat(&packet, 7, 0, ctx);
            ARP_STAT_PKT_SUPP_Stat(&packet, 7, 0, ctx);
        });
    }
    const ARP_LIST &kept = device.Context()->stat->pktSupps;
    EXPECT_EQ(kept.count, 2048u);
    EXPECT_GE(ARP_LIST_Last<&ARP_STAT_SUPP_REC::link>(kept)->srcIp, 4999u);
    EXPECT_EQ(ARP_LIST_First<&ARP_STAT_SUPP_REC::link>(kept)->srcIp,
              ARP_LIST_Last<&ARP_STAT_SUPP_REC::link>(kept)->srcIp - 2 * 2047);
}

}  // namespace

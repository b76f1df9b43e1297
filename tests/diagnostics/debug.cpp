/*
 * Checks which diagnostic lines the component writes, depending on the switches that are open, and
 * what a line carries: its id, the id of its switch, its filter and its arguments. A test turns
 * switches for VRs, an interface, a VLAN or an address, calls the writing functions inside
 * device.Run and then takes the lines from the board's journal. Taking empties the journal, so
 * lines left there would be counted by the next step. Drops have a second result, the counters,
 * which change whether or not a switch is open.
 */
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/drop_codes.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "lab.h"
#include "protocol/arp_bas_packet.h"
#include "ssp_board.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

/// VR 0 with interface 7 and VLAN 10, and interface 8 in VR 5.
class Debug : public testing::Test {
protected:
    // The two interfaces lie in different VRs, so a switch for VR 0 opens the lines of one and not
    // of the other. A failed assertion leaves just the lambda, but it counts as fatal, and
    // GoogleTest then skips the test body.
    void SetUp() override
    {
        device.Run([](ARP_COMP_CB *ctx) {
            ASSERT_TRUE(ARP_VR_SearchOrCreateVrNode(0, ctx) && ARP_VR_SearchOrCreateVrNode(5, ctx));
            for (const uint32_t ifIndex : {7, 8}) {
                ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx)->VrIndex = ifIndex == 8 ? 5 : 0;
            }
            const ARP_VLAN_KEY vlan{10, 0};
            ARP_VLAN_SearchOrCreateVlan(&vlan, ctx);
        });
    }

    std::vector<board::Report> TakeLines()
    {
        return device.Part<board::Journal>().Take();
    }

    Device device;
};

TEST_F(Debug, ASwitchOpensTheLinesOfItsObjectOnly)
{
    using Switch = void (*)(uint32_t undo, ARP_COMP_CB * ctx);
    // The lines stand in the order of the four calls below. The one for interface 7 and VLAN 10
    // passes both the VR switch and the VLAN switch, while a switch for errors and packets lets no
    // event through.
    const struct {
        const char *what;
        Switch turn;
        std::vector<std::string> lines;
    } cases[] = {
        {"nothing", [](uint32_t, ARP_COMP_CB *) {}, {}},
        {"VR 0",
         [](uint32_t undo, ARP_COMP_CB *ctx) { ARP_Debug_SetDbgAll(ARP_DEBUG_EVENT, undo, 0, ctx); },
         {"if 7, VLAN 10", "if 7", "no interface"}},
        {"interface 8",
         [](uint32_t undo, ARP_COMP_CB *ctx) { ARP_Debug_SetDbgByIfIndex(8, ARP_DEBUG_EVENT, undo, 0, 0, ctx); },
         {"if 8"}},
        {"VLAN 10",
         [](uint32_t undo, ARP_COMP_CB *ctx) { ARP_Debug_SetDbgByVlan(10, 0, ARP_DEBUG_EVENT, undo, ctx); },
         {"if 7, VLAN 10"}},
        {"another kind",
         [](uint32_t undo, ARP_COMP_CB *ctx) { ARP_Debug_SetDbgAll(ARP_DEBUG_ERROR | ARP_DEBUG_PACKET, undo, 0, ctx); },
         {}},
    };
    for (const auto &test : cases) {
        // Undo comes second, on the switch that the first round opened. After it openKinds must be
        // back at 0 and no line may come.
        for (const uint32_t undo : {0, 1}) {
            device.Run([&](ARP_COMP_CB *ctx) {
                test.turn(undo, ctx);
                // The third number, 5 for interface 7 and 0 for interface 8, is at odds with the
                // VRs from SetUp. The expected lines follow the VR of the interface, not this
                // number.
                ARP_Debug_EventText(7, 10, 5, ctx, "if %u, VLAN %u", 7, 10);
                ARP_Debug_EventText(7, 0, 5, ctx, "if %u", 7);
                ARP_Debug_EventText(8, 0, 0, ctx, "if %u", 8);
                ARP_Debug_EventText(0, 0, 0, ctx, "no interface");
                EXPECT_TRUE(undo == 0 || ctx->debug->openKinds == 0) << test.what;
            });
            std::vector<std::string> lines;
            for (const board::Report &line : TakeLines()) {
                lines.push_back(line.arguments[0]);
            }
            EXPECT_EQ(lines, undo ? std::vector<std::string>{} : test.lines) << test.what;
        }
    }
}

TEST_F(Debug, ADropIsExplainedToWhoAsksAndCountedForAll)
{
    const ARP_PKT_HDR packet{.usOpCode = 1, .uiSrcIp = 0xC0000207, .uiDstIp = 0xC0000201};
    const ARP_LINK_INFO link{.uiIfIndex = 7, .uiWorkIfIndex = 3, .uiVlanOrBdId = 10};
    const struct {
        uint32_t code;
        const ARP_PKT_HDR *packet;
        uint32_t index;  // ARP_PKT_STAT_COUNT: counted nowhere
        bool isKept;
        const char *text;
    } cases[] = {
        {ARP_DROP_INSPECTION, &packet, ARP_PKT_STAT_DAICHKFAIL, true,
         "Discard the packet because DAI check failed. vlanId = 0xa, srcIpAddr = 0xc0000207, dstIpAddr = 0xc0000201"},
        {ARP_DROP_INSPECTION, nullptr, ARP_PKT_STAT_DAICHKFAIL, false, ""},
        {ARP_DROP_NO_TOKEN, nullptr, ARP_PKT_STAT_MBUFNOTOKEN, false,
         "Drop ARP packet because of no token. ifindex = 0x7, bridgeId = 10, workIfIndex = 3"},
        {ARP_DROP_AUTH, &packet, ARP_PKT_STAT_COUNT, false,
         "Drop ARP packet because the ifnet is auth ,and eum status is wrong"},
    };
    for (const bool asked : {false, true}) {
        for (const auto &test : cases) {
            device.Run([&](ARP_COMP_CB *ctx) {
                // Undo is the opposite of asked: in the first round the switch is off and no line
                // may come, yet the counters must change just the same.
                ARP_Debug_SetDbgByVlan(10, 0, ARP_DEBUG_ERROR, !asked, ctx);
                // With the counters cleared, the whole structure can be compared with one that
                // holds a single 1, or nothing but zeros for a drop counted nowhere. A second
                // counter that moved by mistake would show as well.
                ctx->stat->pkt = {};
                ARP_PKT_STAT onInterface{}, expected{};
                if (test.index < ARP_PKT_STAT_COUNT) {
                    expected.counter[test.index] = 1;
                }
                const uint32_t kept = ctx->stat->errPkts.count;
                ARP_Debug_Out(test.code, test.packet, &link, &onInterface, ctx);
                EXPECT_EQ(std::memcmp(&ctx->stat->pkt, &expected, sizeof expected), 0) << test.text;
                EXPECT_EQ(std::memcmp(&onInterface, &expected, sizeof expected), 0) << test.text;
                // isKept counts as 0 or 1 and is compared with the growth of the list. An
                // inspection drop is kept when its packet is given and not with nullptr, though it
                // is counted both times.
                EXPECT_EQ(ctx->stat->errPkts.count - kept, test.isKept) << test.text;
            });
            const auto lines = TakeLines();
            // asked counts as 0 or 1 line. The inspection drop without a packet still gives its
            // line, with an empty text.
            ASSERT_EQ(lines.size(), asked) << test.text;
            if (asked) {
                EXPECT_EQ(lines[0].arguments[0], test.text);
                // The filter takes its interface from uiIfIndex, which is 7, and not from
                // uiWorkIfIndex, which is 3.
                EXPECT_EQ(lines[0].filter, "pid=" + std::to_string(device.Context()->CompPid) +
                                               " & interface=7 & ip=ALL & vlan=10 & bd=0");
            }
        }
    }
}

TEST_F(Debug, EachKindHasItsSwitchItsFilterAndItsArguments)
{
    using Write = void (*)(const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
    // The lambdas are generic in their parameters but capture nothing, which is why they convert
    // to the plain function pointer Write. What a case needs from the test has to come in through
    // those parameters.
    const struct {
        uint8_t kinds;
        Write write;
        uint32_t id;
        std::string filter;  // behind the pid
        std::vector<std::string> arguments;
    } cases[] = {
        {ARP_DEBUG_PROCESS,
         [](auto *ifnet, auto *vlan, auto *ctx) {
             ARP_Debug_Process(ifnet, vlan, nullptr, 0xC0000207, "ARP_PKT", "step", 0, ctx);
         },
         0x859BC003,
         "interface=7 & ip=ALL & vlan=10 & bd=0",
         {"192.0.2.7", "ARP_PKT", "step", "0"}},
        {ARP_DEBUG_PROXY_BETWEEN_VLANS,
         [](auto *ifnet, auto *, auto *ctx) {
             APR_Debug_Proxy(ifnet, 9, ARP_PROXY_DBG_BETWEEN_VLANS, ARP_PROXY_DBG_ANSWERED, 0, ctx);
         },
         0x859BC004,
         "interface=7 & ip=ALL & vlan=ALL & bd=ALL",
         {"7", "9", "proxy between VLANs", "0"}},
        {ARP_DEBUG_PROXY_IN_VLAN,
         [](auto *ifnet, auto *, auto *ctx) {
             APR_Debug_Proxy(ifnet, 9, ARP_PROXY_DBG_IN_VLAN, ARP_PROXY_DBG_REQUESTED, 0, ctx);
         },
         0x859BC005,
         "interface=7 & ip=ALL & vlan=ALL & bd=ALL",
         {"7", "9", "proxy within a VLAN", "0"}},
        {ARP_DEBUG_REMOTE_BACKUP,
         [](auto *ifnet, auto *, auto *ctx) {
             const ARP_MAC mac{{2, 0, 0, 0, 0, 7}};
             ARP_Debug_RB_Entry(6, ifnet, 0xC0000207, &mac, 10, 20, 0, ctx);
         },
         0x859BC008,
         "interface=7 & ip=ALL & vlan=ALL & bd=ALL",
         {"Receive V2 update entry:IP(192.0.2.7), MAC ADDRESS(0200-0000-0007), VLAN/CEVLAN(10/20)", "7", "0"}},
        {ARP_DEBUG_REMOTE_BACKUP,
         [](auto *, auto *, auto *ctx) { ARP_Debug_RB_Msg("message", ctx); },
         0x859BC009,
         "interface=ALL & ip=ALL & vlan=ALL & bd=ALL",
         {"message", "0"}},
    };
    for (const auto &test : cases) {
        device.Run([&](ARP_COMP_CB *ctx) {
            const uint32_t ifIndex = 7;
            const ARP_VLAN_KEY vlan{10, 0};
            // First the other kinds are open, then the kind under test alone, and both rounds
            // together may give one line. The plus sign turns the uint8_t into an int: the list
            // needs members of one type, and the first is an int already.
            for (const uint32_t kinds : {0xFF & ~test.kinds, +test.kinds}) {
                // Closes what is open in the VRs, so that a round starts without the kinds of the
                // one before.
                ARP_Debug_setDbgAllVr(0xFF, 1, ctx);
                ARP_Debug_SetDbgAll(kinds, 0, 0, ctx);
                test.write(ARP_IFNET_GetIfByIfIndex(ifIndex, ctx), ARP_VLAN_GetVlan(&vlan, ctx), ctx);
            }
        });
        const auto lines = TakeLines();
        ASSERT_EQ(lines.size(), 1u) << std::hex << test.id;
        EXPECT_EQ(lines[0].id, test.id);
        // The switch id is 0x08590000 plus the bit of the kind. The two remote backup lines
        // therefore have ids of their own but share one switch.
        EXPECT_EQ(lines[0].switchId, 0x08590000u + test.kinds);
        // A field says ALL where the writer was given no such object. ARP_Debug_Process gets the
        // VLAN node and names vlan=10; ARP_Debug_RB_Entry gets 10 and 20 as mere numbers, shows
        // them in its text and leaves the filter at ALL.
        EXPECT_EQ(lines[0].filter, "pid=" + std::to_string(device.Context()->CompPid) + " & " + test.filter);
        EXPECT_EQ(lines[0].arguments, test.arguments);
    }
}

TEST_F(Debug, AnAddressShowsItsStepsUntilItIsSwitchedOff)
{
    // Writes one step for the address, without an interface, and tells whether a line came. It
    // also takes the line away, so that one call does not see what another left.
    const auto shown = [&](uint32_t ipAddr) {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_Debug_ProcessText(nullptr, ipAddr, "tag", ctx, "step %u", ipAddr); });
        return !TakeLines().empty();
    };
    device.Run([](ARP_COMP_CB *ctx) { ARP_Debug_SetDbgByIp(0, 1, ARP_DEBUG_PROCESS, 0, ctx); });
    EXPECT_TRUE(shown(1));
    EXPECT_FALSE(shown(2));
    device.Run([](ARP_COMP_CB *ctx) { ARP_Debug_SetDbgByIp(0, 2, ARP_DEBUG_PROCESS, 1, ctx); });  // not this one
    EXPECT_TRUE(shown(1));
    device.Run([](ARP_COMP_CB *ctx) { ARP_Debug_SetDbgByIp(0, 1, ARP_DEBUG_PROCESS, 1, ctx); });
    EXPECT_FALSE(shown(1));
}

TEST_F(Debug, AnInterfaceShowsThePacketsOfOneHost)
{
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_Debug_SetDbgByIfIndex(7, ARP_DEBUG_PACKET, 0, 0xC0000207, 1, ctx);
        const ARP_LINK_INFO link{.uiIfIndex = 7};
        for (const uint32_t host : {0xC0000206, 0xC0000207, 0xC0000208}) {
            const ARP_PKT_HDR packet{
                .usOpCode = 1, .aucSrcMac = {{2, 0, 0, 0, 0, 7}}, .uiSrcIp = host, .uiDstIp = 0xC0000201};
            ARP_Debug_LinkPacket(&packet, &link, ctx);
        }
    });
    const auto lines = TakeLines();
    ASSERT_EQ(lines.size(), 1u);
    // The packet leaves its destination MAC unset, hence the zeros between the two addresses.
    EXPECT_EQ(lines[0].arguments,
              (std::vector<std::string>{"1", "0200-0000-0007", "192.0.2.7", "0000-0000-0000", "192.0.2.1", "0"}));
}

}  // namespace

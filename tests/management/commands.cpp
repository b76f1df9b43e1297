// What operators order: each command, and what becomes of the device.

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_drop.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_vr.h"
#include "management/command_classes.h"

namespace {

using namespace lab;
using board::Record;

constexpr uint32_t ANY = 0xFFFFFFFF;

/// Hosts 192.0.2.7 and .8 on the first interface, 198.51.100.7 on the second in VRF 3, and the static 192.0.2.9 that
/// was found on the first.
struct Commands : testing::Test {
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"}),
         vpn = device.AddInterface({.address = "198.51.100.1/24", .vrfIndex = 3});
    const std::vector<std::string> hosts = {"192.0.2.7", "192.0.2.8", "192.0.2.9", "198.51.100.7"};

    Commands()
    {
        Meet();
        device.Pass(10s);
        port.TakeSent();
    }

    void Meet()
    {
        const Record configured = settings::StaticHost{.ip = Ip("192.0.2.9"), .mac = Mac("02:00:00:00:00:09")};
        device.Management().Delete(ARP_SETTING_STATIC_HOST, configured);
        for (const std::string &host : hosts) {
            const bool first = host.starts_with("192");
            (first ? port : vpn)
                .Receive(Request({host, "02:00:00:00:00:0" + host.substr(host.size() - 1)},
                                 first ? "192.0.2.1" : "198.51.100.1"));
        }
        device.Management().Create(ARP_SETTING_STATIC_HOST, configured);  // found where the host was heard
    }

    std::vector<std::string> Resolved()
    {
        std::vector<std::string> resolved;
        for (const std::string &host : hosts) {
            const bool isThere = device.Run([&](ARP_COMP_CB *ctx) {
                const ARP_TBL_KEY key = {.IpAddr = Ip(host), .VrfIndex = host.starts_with("192") ? 0u : 3u};
                const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx);
                return entry && entry->IfIndex != 0;
            });
            if (isThere) {
                resolved.push_back(host);
            }
        }
        return resolved;
    }

    uint32_t Act(uint32_t classId, Record record)
    {
        return device.Management().Act(classId, std::move(record));
    }
};

TEST_F(Commands, ResetForgetsWhatItNames)
{
    const struct {
        uint32_t kind;
        std::string address;
        uint32_t vrf;
        uint32_t ifIndex;
        std::vector<std::string> left;
    } rows[] = {
        {1, "192.0.2.7", 0, 0, {"192.0.2.8", "192.0.2.9", "198.51.100.7"}},
        {1, "192.0.2.7", ANY, 0, {"192.0.2.8", "192.0.2.9", "198.51.100.7"}},
        {1, "192.0.2.9", 0, 0, {"192.0.2.7", "192.0.2.8", "198.51.100.7"}},
        {10, "198.51.100.7", 3, 0, {"192.0.2.7", "192.0.2.8", "192.0.2.9"}},
        {10, "198.51.100.7", 0, 0, hosts},
        {10, "0.0.0.0", 3, 0, {"192.0.2.7", "192.0.2.8", "192.0.2.9"}},
        {2, "0.0.0.0", 0, 0, {}},
        {3, "0.0.0.0", 0, port.ifIndex, {"198.51.100.7"}},
        {3, "192.0.2.7", 0, port.ifIndex, {"192.0.2.8", "192.0.2.9", "198.51.100.7"}},
        {3, "192.0.2.7", 0, vpn.ifIndex, hosts},
        {3, "0.0.0.0", 0, 99, hosts},
        {9, "0.0.0.0", 0, port.ifIndex, {"198.51.100.7"}},
    };
    for (const auto &row : rows) {
        ASSERT_EQ(Resolved(), hosts);
        EXPECT_EQ(Act(ARP_COMMAND_RESET, Record()
                                             .U32(0, row.ifIndex)
                                             .U32(28, row.kind)
                                             .U32(100, Ip(row.address))
                                             .U32(104, row.vrf)
                                             .U32(120, ANY)),
                  0u);
        device.Pass(2s);
        EXPECT_EQ(Resolved(), row.left) << row.kind << " " << row.address << " " << row.ifIndex;
        Meet();
    }
    for (const uint32_t kind : {0, 6, 7, 12}) {
        EXPECT_NE(Act(ARP_COMMAND_RESET, Record().U32(28, kind)), 0u);
    }
    EXPECT_EQ(Resolved(), hosts);
}

TEST_F(Commands, ResetOfAPortForgetsTheHostsBehindIt)
{
    constexpr uint32_t PORT = 101, OTHER_PORT = 102;
    constexpr uint16_t VLAN = 10;
    Port vlanIf = device.AddInterface({.address = "203.0.113.1/24", .phyType = ARP_IF_VLANIF});
    device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = VLAN});
    for (const uint32_t port : {PORT, OTHER_PORT}) {
        device.interfaces.Notify({.type = ARP_IFM_KEY_VLAN, .vlanId = VLAN}, ARP_IFM_ATTR_PV_MEMBER,
                                 Wire().U32(port).U16(0).U16(VLAN << 4 | ARP_PV_FORWARDING << 1 | 1));
        device.Pass(0ms);
        board::Packet &buffer =
            vlanIf.Queue(Request({"203.0.113." + std::to_string(port), "02:00:00:00:00:07"}, "203.0.113.1"));
        buffer.Common().vlanOrBdId = VLAN;
        buffer.info[MBUF_INFO_LINK].U32(20, port);
        board::Run();
    }
    ASSERT_TRUE(device.Entry("203.0.113.101"));
    Act(ARP_COMMAND_RESET, Record().U32(0, PORT).U32(28, 11));
    EXPECT_FALSE(device.Entry("203.0.113.101"));
    EXPECT_TRUE(device.Entry("203.0.113.102"));
}

TEST_F(Commands, ResetOfCustomerEdgesTouchesOnlyInterworkingInterfaces)
{
    device.Management().Create(ARP_SETTING_L2VPN_INTERWORKING, Record().U32(0, port.ifIndex).U8(4, 3).U8(5, 4));
    device.Management().Create(
        ARP_SETTING_L2VPN_EDGES,
        Record().U32(0, port.ifIndex).U32(4, Ip("192.0.2.7")).U32(14, Ip("192.0.2.1")).U32(18, 4));
    device.Pass(1s);
    Meet();
    const std::vector<std::string> edgeAndOther = {"192.0.2.7", "198.51.100.7"};
    ASSERT_EQ(Resolved(), edgeAndOther);
    const auto reset = [&](uint32_t ifIndex) {
        EXPECT_EQ(Act(ARP_COMMAND_RESET_L2VPN, Record().U32(4, ifIndex)), 0u);
        device.Pass(1s);
        return Resolved();
    };
    EXPECT_EQ(reset(vpn.ifIndex), edgeAndOther);
    EXPECT_EQ(reset(0), std::vector<std::string>{"198.51.100.7"});
}

TEST_F(Commands, ResetOfDropsIsToldToTheStandbyAlsoWithoutAny)
{
    constexpr uint32_t STANDBY = 0x08590202, VR = 5;
    ARP_STAT_DROP_CB drops{};
    device.Context()->SlaveCompCid = STANDBY;
    Act(ARP_COMMAND_RESET_DROPS, Record().U32(0, VR));
    EXPECT_TRUE(device.Peer(STANDBY).TakeSent().empty());  // nothing is recorded on this device
    device.Context()->drop->cb = &drops;
    for (const char *call : {"ZEL_MsgAlloc_F", "ZEL_SEND_MSG"}) {
        device.Refuse({.call = call});
        EXPECT_NE(Act(ARP_COMMAND_RESET_DROPS, Record().U32(0, VR)), 0u) << "the standby keeps its own";
    }
    EXPECT_EQ(Act(ARP_COMMAND_RESET_DROPS, Record().U32(0, VR)), 0u);
    device.Context()->drop->cb = nullptr;
    const auto sent = device.Peer(STANDBY).TakeSent();
    ASSERT_EQ(sent.size(), 1u);
    const board::Bytes expected = {0, 64, 0, 3, 0, 0, 0, 0, 0, 0, 0, 0, 0, 9, 0, 48, 0, 0, 0, VR};
    EXPECT_EQ(board::Bytes(sent[0].bytes.begin(), sent[0].bytes.begin() + 20), expected);
    EXPECT_EQ(sent[0].bytes.size(), 64u);
}

TEST_F(Commands, CountersAreClearedWhereTheyAreAskedTo)
{
    const auto received = [&](uint32_t ifIndex) {
        return device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_PKT_STAT *stat = ifIndex ? ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)->pktStat : &ctx->stat->pkt;
            return stat ? stat->counter[ARP_PKT_STAT_RCVREQ] : 0;
        });
    };
    EXPECT_EQ(Act(ARP_COMMAND_RESET_STATISTICS, Record().U32(0, 1).U32(98, port.ifIndex)), 0u);
    EXPECT_EQ(received(port.ifIndex), 0u);
    EXPECT_EQ(received(vpn.ifIndex), 1u);
    EXPECT_EQ(received(0), 4u);
    Act(ARP_COMMAND_RESET, Record().U32(28, 8).U32(116, 1));
    EXPECT_EQ(received(vpn.ifIndex), 0u);
    Act(ARP_COMMAND_RESET_STATISTICS, Record().U32(0, 1));
    EXPECT_EQ(received(0), 0u);

    EXPECT_GT(device.Context()->history->records.count, 0u);
    Act(ARP_COMMAND_RESET_HISTORY, Record().U32(0, 5));
    EXPECT_GT(device.Context()->history->records.count, 0u);
    Act(ARP_COMMAND_RESET_HISTORY, Record().U32(0, 0));
    EXPECT_EQ(device.Context()->history->records.count, 0u);
}

TEST_F(Commands, KeptRecordsAreForgottenWhereTheyAreAskedTo)
{
    constexpr uint32_t VR = 5;
    ARP_COMP_CB *ctx = device.Context();
    device.Run([](ARP_COMP_CB *ctx) {
        const ARP_PKT_HDR packet{.uiSrcIp = 1, .uiDstIp = 2};
        const ARP_MISS_MSG_INFO miss{};
        ARP_STAT_PKT_SUPP_Stat(&packet, 1, 0, ctx);
        ARP_STAT_MISS_SUPP_Stat(&miss, 1, 0, ctx);
        for (const uint32_t vrId : {0u, VR}) {
            ARP_STAT_PKT_DROP_Stat(&packet, nullptr, vrId, ARP_DROP_STAT_OTHER, ctx);
        }
    });
    Act(ARP_COMMAND_RESET_SUPPRESSED, Record().U32(0, 2));
    EXPECT_EQ(ctx->stat->pktSupps.count, 1u);
    EXPECT_EQ(ctx->stat->missSupps.count, 0u);
    Act(ARP_COMMAND_RESET_SUPPRESSED, Record().U32(0, 1));
    EXPECT_EQ(ctx->stat->pktSupps.count, 0u);
    Act(ARP_COMMAND_RESET_DROPS, Record().U32(0, VR));
    ASSERT_EQ(ctx->drop->cb->nodes.count, 1u);
    EXPECT_EQ(ARP_LIST_First<&ARP_STAT_DROP_NODE::ageLink>(ctx->drop->cb->nodes)->key.vrId, 0u);
}

TEST_F(Commands, AProbeAsksTheNamedHostOnAnInterfaceThatIsUp)
{
    const auto probe = [&](const std::string &target) {
        Act(ARP_COMMAND_ASK, Record().U32(0, port.ifIndex).U32(4, Ip(target)).Raw(8, {2, 0, 0, 0, 0, 7}));
        return port.TakeSent();
    };
    const Packet expected = {.sender = {"192.0.2.1", "02:00:00:00:00:01"},
                             .target = {"192.0.2.7", "02:00:00:00:00:07"},
                             .to = "02:00:00:00:00:07"};
    EXPECT_EQ(probe("192.0.2.7"), std::vector{expected});
    EXPECT_TRUE(probe("203.0.113.7").empty());
    device.Management().Set(ARP_SETTING_IF_SECURITY, Record(33).U32(0, port.ifIndex).U32(20, 2));
    probe("192.0.2.8");
    port.Receive(Reply({"192.0.2.8", "02:00:00:00:00:08"}, {"192.0.2.1", "02:00:00:00:00:01"}));
    EXPECT_TRUE(device.Entry("192.0.2.8")) << "where only answers teach";

    const Port sub = device.AddInterface({.address = "203.0.113.1/24", .phyType = ARP_IF_SUB});
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(sub.ifIndex, ctx);
        ifnet->MainIfIndex = port.ifIndex;
        ifnet->MinPeVid = 11;
        ifnet->MinCeVid = 12;
    });
    for (const uint16_t inner : {0, 22}) {
        Port(sub).TakeSent();
        Act(ARP_COMMAND_ASK, Record().U32(0, sub.ifIndex).U32(4, Ip("203.0.113.7")).U16(14, inner).U16(16, 21));
        Packet question = Request({"203.0.113.1", "02:00:00:00:00:01"}, "203.0.113.7");
        question.outerVlan = inner ? 21 : 11;
        question.innerVlan = inner ? 22 : 12;
        EXPECT_EQ(Port(sub).TakeSent(), std::vector{question}) << "without a MAC everybody is asked";
    }
    port.Down();
    port.TakeSent();
    EXPECT_TRUE(probe("192.0.2.7").empty());
}

TEST_F(Commands, AfterAnUpgradeManagementInterfacesAnnounceThemselves)
{
    constexpr uint8_t MANAGEMENT = 26;
    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->IfType = MANAGEMENT; });
    vpn.TakeSent();
    Act(ARP_COMMAND_UPGRADE, Record().U32(0, 1));
    Act(ARP_COMMAND_UPGRADE, Record().U32(4, 1));
    EXPECT_TRUE(port.TakeSent().empty());
    Act(ARP_COMMAND_UPGRADE, Record());
    EXPECT_EQ(port.TakeSent(), std::vector{Gratuitous({"192.0.2.1", "02:00:00:00:00:01"})});
    EXPECT_TRUE(vpn.TakeSent().empty());
}

TEST_F(Commands, DebuggingIsSwitchedWhereItIsAskedTo)
{
    constexpr uint8_t KINDS = ARP_DEBUG_PACKET | ARP_DEBUG_EVENT;
    const auto on = [&] {
        return device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_IF_DBG_INFO *interface = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->debug;
            const ARP_VR_DEBUG &vr = ARP_VR_GetVrNode(0, ctx)->debug;
            return std::vector<uint32_t>{interface ? interface->DbgFlag : 0u, vr.DbgFlag, vr.IpDbgFlag};
        });
    };
    using Kinds = std::vector<uint32_t>;
    const struct {
        uint32_t classId;
        Record command;
        Kinds expected;
    } rows[] = {
        {ARP_COMMAND_DEBUG, Record().U32(0, port.ifIndex).U8(28, KINDS), {KINDS, 0, 0}},
        {ARP_COMMAND_DEBUG, Record().U8(28, KINDS), {KINDS, KINDS, 0}},
        {ARP_COMMAND_DEBUG, Record().U8(28, KINDS).U32(100, Ip("192.0.2.7")).U32(104, 1), {KINDS, KINDS, KINDS}},
        {ARP_COMMAND_DEBUG_SWITCH, Record().U32(0, 0x08590041), {KINDS, KINDS, KINDS}},
        {ARP_COMMAND_DEBUG_SWITCH, Record().U32(0, 0x08590020), {ARP_DEBUG_PACKET, ARP_DEBUG_PACKET, KINDS}},
        {ARP_COMMAND_DEBUG, Record().U32(0, port.ifIndex).U8(28, KINDS).U8(29, 1), {0, ARP_DEBUG_PACKET, KINDS}},
        {ARP_COMMAND_DEBUG_OFF, Record().U32(0, 1), {0, ARP_DEBUG_PACKET, KINDS}},
        {ARP_COMMAND_DEBUG_OFF, Record(), {0, 0, 0}},
    };
    for (const auto &row : rows) {
        EXPECT_EQ(Act(row.classId, row.command), 0u);
        EXPECT_EQ(on(), row.expected) << &row - rows;
    }
}

}  // namespace

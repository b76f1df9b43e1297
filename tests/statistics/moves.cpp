// What is remembered of entries that change their port or tunnel.

#include "../lab.h"
#include "backup/arp_cor_ha.h"
#include "cmf_board.h"
#include "diagnostics/show_statistics.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_stat_trace.h"
#include "statistics/arp_stat_trace_swift.h"
#include "management/query_classes.h"

namespace {

using namespace lab;

constexpr uint32_t STANDBY = 0x08590202, TUNNEL = 0xFFFFFFFF;

struct Moves : testing::Test {
    Device device;
    Port vlanIf = device.AddInterface({.phyType = ARP_IF_VLANIF});
    Port routed = device.AddInterface({.address = "198.51.100.1/24"});

    Moves()
    {
        device.Peer(STANDBY);
        device.Context()->SlaveCompCid = STANDBY;
    }

    ARP_TBL_ENTRY Entry(uint32_t ipAddr, uint32_t port, uint32_t vrId = 0) const
    {
        ARP_TBL_ENTRY entry{};
        entry.key = {.IpAddr = ipAddr, .VrIndex = vrId};
        entry.IfIndex = vlanIf.ifIndex;
        entry.WorkIfIndex = port;
        return entry;
    }

    void Move(const ARP_TBL_ENTRY &entry, uint32_t port)
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_TBL_DATA data{.WorkIfIndex = port};
            ARP_STAT_Swift_ArpTable(&entry, &data, ctx);
        });
    }

    const ARP_STAT_SWIFT_NODE *Find(uint32_t ipAddr, uint32_t vrId = 0)
    {
        return ARP_SWIFT_TREE::Find(device.Context()->swift->tree, {ipAddr, vrId, 0});
    }

    /// The address and operation of each record that the standby was sent.
    std::vector<std::pair<uint32_t, uint32_t>> TakeBackup()
    {
        std::vector<std::pair<uint32_t, uint32_t>> backup;
        for (const board::Message &message : device.Peer(STANDBY).TakeSent()) {
            WireReader item = WireReader(message.bytes.data(), message.bytes.size()).From(12);
            backup.emplace_back(item.U32(4), item.U8(20));
        }
        return backup;
    }
};

TEST_F(Moves, AreCountedWithTheFirstAndTheLast)
{
    Move(Entry(7, 101), 101);
    ARP_TBL_ENTRY other = Entry(7, 101);
    other.IfIndex = routed.ifIndex;
    Move(other, 102);
    other = Entry(7, 101);
    other.ArpStatusFlag = ARP_TBL_STATUS_FAKE;
    Move(other, 102);
    EXPECT_EQ(Find(7), nullptr);

    Move(Entry(7, 101), 102);
    Move(Entry(7, 102), 103);
    const std::string page = device.Show(ARP_MNT_GetSwiftInfo, {"0.0.0.7", "0", "0"}).at(0);
    for (const char *line : {"swiftCnt       = 0x2 ", "fstOldIf       = 0x65 ", "fstNewIf       = 0x66 ",
                             "lastOldIf      = 0x66 ", "lastNewIf      = 0x67 "}) {
        EXPECT_NE(page.find(line), std::string::npos) << line << page;
    }
}

TEST_F(Moves, OfTheLeastRecentEntryMakeRoomAndTheStandbyKeepsUp)
{
    using Backup = std::vector<std::pair<uint32_t, uint32_t>>;
    for (uint32_t host = 1; host <= 256; host++) {
        Move(Entry(host, 101, host % 2), 102);
    }
    Move(Entry(1, 102, 1), 103);
    TakeBackup();
    Move(Entry(5000, 101), 102);
    EXPECT_EQ(TakeBackup(), (Backup{{2, 1}, {5000, 2}}));
    EXPECT_EQ(Find(2), nullptr);
    EXPECT_EQ(Find(1, 1)->moveNum, 2u);
    device.Run([](ARP_COMP_CB *ctx) { ARP_STAT_DelSwiftByVr(1, ctx); });
    EXPECT_EQ(TakeBackup().size(), 128u);
    EXPECT_EQ(device.Context()->swift->nodes.count, 128u);
    device.ExpectCleanEnd();
}

TEST_F(Moves, LeaveATraceWhenPacketsTakeAnotherWay)
{
    ARP_TBL_TNL_INFO tunnelInfo{.TunnelType = ARP_TUNNEL_IPV4, .TunnelId = 9};
    ARP_TBL_ENTRY inTunnel = Entry(2, 0);
    inTunnel.Encaptype = ARP_TBL_ENCAP_IPV4;
    inTunnel.tunnel = &tunnelInfo;
    ARP_TBL_ENTRY routedEntry = Entry(3, 101), incomplete = Entry(4, 101);
    routedEntry.IfIndex = routed.ifIndex;
    incomplete.ArpStatusFlag = ARP_TBL_STATUS_FAKE;
    const ARP_TBL_DATA toPort{.WorkIfIndex = 102}, toTunnel{.TunnelType = ARP_TUNNEL_IPV4, .TunnelId = 9};
    const struct {
        const char *what;
        ARP_TBL_ENTRY entry;
        const ARP_TBL_DATA *data;
        std::vector<uint32_t> expected;  // kind, old and new interface
    } rows[] = {
        {"to another port", Entry(1, 101), &toPort, {2, 101, 102}},
        {"on the same port", Entry(1, 102), &toPort, {}},
        {"from a tunnel", inTunnel, &toPort, {2, TUNNEL, 102}},
        {"into a tunnel", Entry(1, 101), &toTunnel, {2, 101, TUNNEL}},
        {"in the same tunnel", inTunnel, &toTunnel, {}},
        {"aged", Entry(1, 101), nullptr, {1, 101, 0}},
        {"aged on a routed port", routedEntry, nullptr, {}},
        {"never complete", incomplete, nullptr, {}},
        {"in another VR", Entry(1, 101, 5), &toPort, {}},
    };
    for (const auto &row : rows) {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_STAT_Trace_ArpTable(&row.entry, row.data, ctx); });
        std::vector<uint32_t> shown;
        for (const board::Record &trace : device.Management().Read(ARP_QUERY_TRACES, {{10, 0u}})) {
            shown.insert(shown.end(), {trace.U32(0), trace.U32(16), trace.U32(20)});
        }
        EXPECT_EQ(shown, row.expected) << row.what;
        device.Run([](ARP_COMP_CB *ctx) { ARP_STAT_Trace_DeInit(ctx); });
    }
}

TEST_F(Moves, OfAHostInAVlanAreSeenInItsPackets)
{
    constexpr uint16_t VLAN = 10, FLOW_LINK = 18;
    device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = VLAN});
    for (const uint32_t port : {101, 102}) {
        constexpr auto MEMBER = static_cast<uint16_t>(VLAN << 4 | ARP_PV_FORWARDING << 1 | 1);
        device.interfaces.Notify({.type = ARP_IFM_KEY_VLAN, .vlanId = VLAN}, ARP_IFM_ATTR_PV_MEMBER,
                                 Wire().U32(port).U16(0).U16(MEMBER));
    }
    device.Pass(5s);
    const struct {
        uint32_t port;
        std::chrono::milliseconds pause;
    } packets[] = {{101, 10s}, {102, 10ms}, {101, 10s}, {102, 10s}};  // entries don't follow to and fro in a moment
    for (const auto &[port, pause] : packets) {
        board::Packet &buffer = vlanIf.Queue(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
        buffer.Common().vlanOrBdId = VLAN;
        buffer.info[MBUF_INFO_LINK].U32(20, port);
        buffer.AddLink(FLOW_LINK, 12, board::Record().U32(4, 5000 + port).U8(10, port == 102 ? 1 : 0));
        device.Pass(pause);
    }
    const ARP_STAT_SWIFT_NODE *swift = Find(Ip("192.0.2.7"));
    ASSERT_NE(swift, nullptr);  // it took another role in the network too
    EXPECT_EQ(swift->moveNum, 1u);
    EXPECT_EQ(swift->last.newFlowId, 5102u);
    device.Pass(40min);
    const auto traces = device.Management().Read(ARP_QUERY_TRACES);
    ASSERT_EQ(traces.size(), 2u);
    EXPECT_EQ(traces[0].U32(16), 102u);  // where it was when it aged
    EXPECT_EQ(traces[1].U32(16), 101u);
    EXPECT_EQ(traces[1].U32(20), 102u);
}

TEST_F(Moves, TracesAreBoundedAndShownPageByPage)
{
    const ARP_TBL_DATA data{.WorkIfIndex = 102};
    device.Run([&](ARP_COMP_CB *ctx) {
        for (uint32_t host = 1; host <= 5001; host++) {
            const ARP_TBL_ENTRY entry = Entry(host, 101);
            ARP_STAT_Trace_ArpTable(&entry, &data, ctx);
            ARP_STAT_Trace_ArpTable(&entry, nullptr, ctx);
        }
    });
    std::vector<board::Record> traces;
    CMF_ATOM query{.classId = ARP_QUERY_TRACES, .number = 100};  // the aged ones fill one page
    for (bool more = true; more;) {
        const CMF_ANSWER page = device.Management().Ask(query);
        traces.insert(traces.end(), page.records.begin(), page.records.end());
        more = page.returnCode == board::MORE_FOLLOWS;
        query.option = page.option;
    }
    ASSERT_EQ(traces.size(), 5100u);
    EXPECT_EQ(traces[0].U32(4), 4902u);
    EXPECT_EQ(traces[99].U32(4), 5001u);
    EXPECT_EQ(traces[100].U32(0), 2u);
    EXPECT_EQ(traces[100].U32(4), 2u);
    EXPECT_EQ(traces.back().U32(4), 5001u);
    device.ExpectCleanEnd();
}

TEST_F(Moves, LeaveNoTraceOnTheStandby)
{
    device.Context()->CompWorkMode = ARP_HA_STANDBY;
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_TBL_ENTRY entry = Entry(1, 101);
        ARP_STAT_Trace_ArpTable(&entry, nullptr, ctx);
    });
    EXPECT_EQ(device.Context()->swift->ends.count, 0u);
}

}  // namespace

#include "backup/arp_bas_bim.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/show_component.h"
#include "engine.h"
#include "frame/arp_bas_buffer.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "management/command_classes.h"
#include "mlag/pair.h"
#include "qmb_board.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace std::chrono_literals;

constexpr uint32_t BLACK_HOLE_TIME = 0x08b28003;
const lab::Host HOST = {"192.0.2.7", "02:00:00:00:00:07"};

class WarmRestart : public testing::Test {
protected:
    using Records = decltype(board::WarmStore::Table::records);
    using Key = board::WarmStore::Key;
    using Value = board::WarmStore::Value;

    lab::Device device{{.expireTime = 600}};
    lab::Port port = device.AddInterface({.address = "192.0.2.1/24", .ifIndex = 5});
    board::WarmStore &store = device.Part<board::WarmStore>();

    Records &Stored()
    {
        return store.tables[ARP_BIM_TABLE].records;
    }

    void Restart()
    {
        board::Run();
        device.Destroy();
        device.Start();
    }

    static constexpr uint32_t PORT = 6, VLAN_IF = 7;
    static constexpr uint16_t VLAN = 100;
    const lab::Host behindPort = {"198.51.100.7", "02:00:00:00:00:08"};
    const board::Record vlanIf = lab::settings::VlanIf{.ifIndex = VLAN_IF, .vlan = VLAN};

    void HearBehindPort()
    {
        device.AddInterface({.address = "", .ifIndex = PORT});
        lab::Port gateway =
            device.AddInterface({.address = "198.51.100.1/24", .phyType = ARP_IF_VLANIF, .ifIndex = VLAN_IF});
        device.Management().Create(ARP_SETTING_VLANIF, vlanIf);
        device.interfaces.JoinVlan(PORT, VLAN, ARP_PV_FORWARDING);
        board::Run();
        board::Packet &packet = gateway.Queue(lab::Request(behindPort, "198.51.100.1"));
        packet.Common().vlanOrBdId = VLAN;
        packet.info[MBUF_INFO_LINK].U32(20, PORT);
        board::Run();
    }
};

TEST_F(WarmRestart, BringsHostsBack)
{
    HearBehindPort();
    port.Receive(lab::Request(HOST, "192.0.2.1"));

    Restart();
    for (const lab::Host &host : {HOST, behindPort}) {
        const ARP_TBL_ENTRY *entry = device.Entry(host.ip);
        ASSERT_TRUE(entry) << host.ip;
        EXPECT_EQ(lab::Text(entry->MacAddr), host.mac);
    }
    device.interfaces.LeaveVlan(PORT, VLAN);
    device.Pass(2s);
    EXPECT_FALSE(device.Entry(behindPort.ip));
    EXPECT_TRUE(device.Entry(HOST.ip));
    device.Pass(25min);  // it doesn't answer
    EXPECT_FALSE(device.Entry(HOST.ip));
}

TEST_F(WarmRestart, TakesOnlyWhatStillHolds)
{
    const struct {
        const char *ip;
        uint8_t type;
        uint32_t ifIndex;
        const char *configured;  // MAC of a static entry that has no place yet
        bool hasPlace, staysStored;
        uint16_t vlanId = 0;  // it must be in
    } rows[] = {
        {"192.0.2.20", ARP_TBL_TYPE_DYNAMIC, 5, "", true, true},
        {"192.0.2.21", ARP_TBL_TYPE_DYNAMIC, 99, "", false, false},  // the interface is gone
        {"192.0.2.22", ARP_TBL_TYPE_STATIC, 5, "02:00:00:00:00:07", true, true},
        {"192.0.2.23", ARP_TBL_TYPE_STATIC, 5, "02:00:00:00:00:08", false, false},       // another host now
        {"192.0.2.26", ARP_TBL_TYPE_STATIC, 5, "02:00:00:00:00:07", false, false, 200},  // another place
        {"192.0.2.24", ARP_TBL_TYPE_STATIC, 5, "", false, false},                        // deleted
        {"192.0.2.25", ARP_TBL_TYPE_IF, 5, "", false, true},                             // none that we store
    };
    device.Destroy();
    for (const auto &row : rows) {
        Key key{};
        Value value{};
        WireWriter(key.data(), key.size()).U32(row.ifIndex).U32(lab::Ip(row.ip));
        WireWriter(value.data(), value.size()).Mac(lab::Mac(HOST.mac)).At(16).U16(100).At(28).U8(row.type);
        Stored()[key] = value;
        if (*row.configured) {
            device.Management().database.Put(
                ARP_SETTING_STATIC_HOST,
                lab::settings::StaticHost{.ip = lab::Ip(row.ip), .mac = lab::Mac(row.configured), .vlan = row.vlanId});
        }
    }
    device.Start();
    for (const auto &row : rows) {
        const ARP_TBL_ENTRY *entry = device.Entry(row.ip);
        EXPECT_EQ(entry && entry->IfIndex == row.ifIndex && entry->BridgeID == 100, row.hasPlace) << row.ip;
        Key key{};
        WireWriter(key.data(), key.size()).U32(row.ifIndex).U32(lab::Ip(row.ip));
        EXPECT_EQ(Stored().contains(key), row.staysStored) << row.ip;
    }
}

TEST_F(WarmRestart, LeavesOutHostsInAVlanThatTheirInterfaceLost)
{
    HearBehindPort();
    ASSERT_TRUE(device.Entry(behindPort.ip));
    device.Management().database.Remove(ARP_SETTING_VLANIF, vlanIf);
    const char *ofBackupPeer = "198.51.100.9";  // which tells no VLAN
    Key key{};
    Value value{};
    WireWriter(key.data(), key.size()).U32(VLAN_IF).U32(lab::Ip(ofBackupPeer));
    WireWriter(value.data(), value.size()).Mac(lab::Mac(HOST.mac)).At(28).U8(ARP_TBL_TYPE_BACKUP);
    Stored()[key] = value;
    Restart();
    EXPECT_FALSE(device.Entry(behindPort.ip));
    EXPECT_TRUE(device.Entry(ofBackupPeer));
}

TEST_F(WarmRestart, AHostOnSeveralPortsComesBackOnAllOrNone)
{
    const ARP_MAC mac = lab::Mac(behindPort.mac);
    const board::Record several = board::Record(16).U16(4, VLAN).Raw(6, lab::settings::BytesOf(mac));
    board::Management &management = device.Management();
    management.Create(ARP_SETTING_MULTI_PORT_MAC, several);
    management.Create(ARP_SETTING_STATIC_HOST, lab::settings::StaticHost{.ip = lab::Ip(behindPort.ip), .mac = mac});
    HearBehindPort();
    for (const uint32_t ifIndex : {VLAN_IF, 0u}) {
        Restart();
        const ARP_TBL_ENTRY *entry = device.Entry(behindPort.ip);
        ASSERT_NE(entry, nullptr);
        EXPECT_EQ(entry->IfIndex, ifIndex);
        EXPECT_EQ((entry->TblControlFlag & ARP_TBL_CONTROL_MULTIPORT) != 0, ifIndex != 0);
        management.database.Remove(ARP_SETTING_MULTI_PORT_MAC, several);
    }
}

TEST_F(WarmRestart, WhatIsLearntBeforeAHostIsBackHolds)
{
    constexpr uint32_t OTHER = 6;
    device.AddInterface({.address = "198.51.100.1/24", .ifIndex = OTHER});
    const auto on = [&](uint32_t ifIndex, const std::string &ip, auto step) {
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_TBL_KEY key = {.IpAddr = lab::Ip(ip), .ArpType = ARP_TBL_TYPE_DYNAMIC};
            step(key, ARP_IFNET_GetIfByIfIndex(ifIndex, ctx), ctx);
            ARP_BUFFER_Flush(ctx);
        });
    };
    const auto learn = [&](uint32_t ifIndex, const std::string &ip, uint8_t mac) {
        on(ifIndex, ip, [&](const ARP_TBL_KEY &key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx) {
            const ARP_TBL_DATA data = {.IfIndex = ifIndex, .MacAddr = {{2, 0, 0, 0, 0, mac}}};
            ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
        });
    };
    const auto known = [&] {
        std::string all;
        for (const uint32_t ifIndex : {port.ifIndex, OTHER}) {
            const ARP_IFNET *ifnet =
                device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(ifIndex, ctx); });
            for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
                if (entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
                    all += " " + std::to_string(entry.key.IpAddr & 0xFF) + "=" + std::to_string(entry.MacAddr.byte[5]);
                }
            }
            all += ";";
        }
        return all;
    };
    for (const char *ip : {"192.0.2.11", "192.0.2.12", "192.0.2.13", "192.0.2.14", "192.0.2.15"}) {
        learn(port.ifIndex, ip, 7);
    }
    store.recordsAtOnce = 1;
    device.Destroy();
    ASSERT_EQ(device.Begin(), 0u);
    ASSERT_EQ(known(), " 11=7;;");

    on(port.ifIndex, "192.0.2.11", [](const ARP_TBL_KEY &key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx) {
        ARP_TABLE_DelArpTable(ARP_TABLE_LookupDTable(ifnet, &key, ctx), ctx);
    });
    learn(port.ifIndex, "192.0.2.12", 8);
    on(port.ifIndex, "192.0.2.13",
       [](const ARP_TBL_KEY &key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx) { ARP_TABLE_AddFakeTable(&key, ifnet, ctx); });
    learn(OTHER, "192.0.2.14", 7);  // it moved
    learn(port.ifIndex, "192.0.2.10", 7);
    const std::string expected = " 10=7 12=8 13=7 15=7; 14=7;";
    device.Pass(10ms);
    EXPECT_EQ(known(), expected);
    device.Destroy();
    ASSERT_EQ(device.Begin(), 0u);
    device.Pass(10ms);
    EXPECT_EQ(known(), expected);
}

TEST_F(WarmRestart, AStoreThatNeverEndsDoesNotKeepTheBoardFromItsWork)
{
    const std::vector<std::string> hosts = {"192.0.2.11", "192.0.2.12"};
    const auto known = [&] {
        return std::count_if(hosts.begin(), hosts.end(), [&](const std::string &ip) { return device.Entry(ip); });
    };
    for (const std::string &ip : hosts) {
        port.Receive(lab::Request({ip, HOST.mac}, "192.0.2.1"));
    }
    board::Run();
    store.recordsAtOnce = 1;
    device.Destroy();
    ASSERT_EQ(device.Begin(), 0u);
    store.recordsAtOnce = 0;
    device.Pass(10s);
    device.OpenReceivePipe();
    port.TakeSent();
    port.Receive(lab::Request(HOST, "192.0.2.1"));
    device.Pass(100ms);
    EXPECT_EQ(port.TakeSent().size(), 1u);
    EXPECT_TRUE(device.Entry(HOST.ip));
    EXPECT_EQ(known(), 1);
    device.Pass(13min);
    EXPECT_EQ(known(), 0) << "it is silent";
    store.recordsAtOnce = 1;
    device.Pass(1s);
    EXPECT_EQ(known(), 1) << "late";
    device.Pass(13min);
    EXPECT_EQ(known(), 0);
}

TEST_F(WarmRestart, AResetHoldsForHostsThatAreNotBackYet)
{
    constexpr uint32_t ONE = 1, ALL = 2;
    for (const uint32_t kind : {ONE, ALL}) {
        for (const char *ip : {"192.0.2.11", "192.0.2.12", "192.0.2.13"}) {
            port.Receive(lab::Request({ip, HOST.mac}, "192.0.2.1"));
        }
        board::Run();
        store.recordsAtOnce = 1;
        device.Destroy();
        ASSERT_EQ(device.Begin(), 0u);
        ASSERT_FALSE(device.Entry("192.0.2.13"));
        device.Management().Act(
            ARP_COMMAND_RESET,
            board::Record().U32(28, kind).U32(100, kind == ONE ? lab::Ip("192.0.2.13") : 0).U32(120, 0xFFFFFFFF));
        device.Pass(3s);
        EXPECT_FALSE(device.Entry("192.0.2.13")) << kind;
        EXPECT_EQ(device.Entry("192.0.2.12") != nullptr, kind == ONE);
        device.OpenReceivePipe();
    }
}

TEST(WarmRestartOfEngines, TheyKeepHostsThatAreNotBackYet)
{
    lab::Device device{{.partners = {ARP_COMP_TYPE_FES}}};
    lab::Port port = device.AddInterface({.address = "192.0.2.1/24"});
    lab::Engine engine{device};
    std::map<std::string, std::string> hosts;
    for (const char *ip : {"192.0.2.11", "192.0.2.12", "192.0.2.13", "192.0.2.14", "192.0.2.15"}) {
        port.Receive(lab::Request({ip, HOST.mac}, "192.0.2.1"));
        hosts[ip] = HOST.mac;
    }
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_ARP);
    engine.TakeNotes();
    device.Part<board::WarmStore>().recordsAtOnce = 1;
    device.Destroy();
    ASSERT_EQ(device.Begin(), 0u);
    engine.MoveTo(device);
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_ARP);
    const auto hasWholeTable = [&] {
        const auto notes = engine.TakeNotes();
        return std::count(notes.begin(), notes.end(), lab::Engine::Note{ARP_FES_BATCH_END, ARP_FES_DATA_ARP}) == 1;
    };
    ASSERT_FALSE(hasWholeTable());
    for (int i = 0; i < 10; i++) {
        device.Pass(1ms);
        engine.Repeat();
        EXPECT_EQ(engine.Hosts(), hosts) << i;
    }
    EXPECT_TRUE(hasWholeTable());
}

TEST_F(WarmRestart, ShowsWhatIsStored)
{
    const auto shows = [&](const char *line) {
        const std::string page = device.Show(ARP_MNT_SoftRestartInfo, {"5", HOST.ip})[0];
        EXPECT_NE(page.find(line), std::string::npos) << page;
    };
    shows("Info: The cache does not exist.");
    port.Receive(lab::Request(HOST, "192.0.2.1"));
    board::Run();
    EXPECT_EQ(device.Show(ARP_MNT_SoftRestartQuery)[0], "");
    EXPECT_EQ(device.Show(ARP_MNT_SoftRestartQuery)[0], "Info:Resume has not been completed.\r\n\r\n");
    board::Run();
    shows("MacAddr          = 0200-0000-0007");
}

TEST_F(WarmRestart, HostsOutliveInterfacesThatAreDownAtFirst)
{
    const lab::Packet request = lab::Request(HOST, "192.0.2.1");
    device.Management().Create(ARP_SETTING_PRODUCT_ITEM, board::Record().U32(0, BLACK_HOLE_TIME).U32(4, 90));
    port.Receive(request);
    Restart();
    port.Receive(request);
    port.Down();
    device.Pass(80s);
    port.Up();
    EXPECT_TRUE(device.Entry(HOST.ip));
    device.Pass(570s);  // a whole life begins when that time is over
    EXPECT_TRUE(device.Entry(HOST.ip));
    port.Down();
    device.Pass(30s);
    EXPECT_FALSE(device.Entry(HOST.ip));

    port.Up();
    port.Receive(request);
    board::Run();
    device.Destroy();
    port.Down();
    device.Start();
    device.Pass(80s);
    EXPECT_TRUE(device.Entry(HOST.ip));
    device.Pass(80s);  // it doesn't come up any more
    EXPECT_FALSE(device.Entry(HOST.ip));
}

TEST_F(WarmRestart, HostsOfAVlanOutliveItsPortsThatComeUpBeforeTheInterface)
{
    constexpr uint32_t PORT = 6, VLAN = 100;
    device.Management().Create(ARP_SETTING_PRODUCT_ITEM, board::Record().U32(0, BLACK_HOLE_TIME).U32(4, 90));
    device.Management().Create(ARP_SETTING_VR_SECURITY, board::Record(40).U32(8, 1));  // asks behind ports that come up
    lab::Port member = device.AddInterface({.address = "", .ifIndex = PORT});
    lab::Port vlanIf = device.AddInterface({.address = "198.51.100.1/24", .phyType = ARP_IF_VLANIF});
    device.Management().Create(ARP_SETTING_VLANIF, lab::settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = VLAN});
    device.interfaces.JoinVlan(PORT, VLAN, ARP_PV_FORWARDING);
    board::Run();
    std::vector<std::string> hosts;
    for (int i = 2; i < 102; i++) {  // more than are asked at once
        hosts.push_back("198.51.100." + std::to_string(i));
        board::Packet &packet = vlanIf.Queue(lab::Request({hosts.back(), HOST.mac}, "198.51.100.1"));
        packet.Common().vlanOrBdId = VLAN;
        packet.info[MBUF_INFO_LINK].U32(20, PORT);
        board::Run();
    }
    const auto left = [&] {
        return std::count_if(hosts.begin(), hosts.end(), [&](const std::string &ip) { return device.Entry(ip); });
    };
    board::Run();
    device.Destroy();
    member.Down();
    vlanIf.Down();
    device.Start();
    member.Up();
    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SetConvergeMode(0, ARP_CONVERGE_FAST, ctx); });
    device.interfaces.Notify({.type = ARP_IFM_KEY_VLAN, .vlanId = VLAN}, ARP_IFM_ATTR_VLAN_FLUSH,
                             host::Wire().U32(PORT));
    device.Pass(3s);
    EXPECT_EQ(left(), 100);
    EXPECT_EQ(Stored().size(), 100u);
    vlanIf.Up();
    device.Pass(500s);
    EXPECT_EQ(left(), 100);
    vlanIf.TakeSent();
    device.Pass(300s);
    EXPECT_FALSE(vlanIf.TakeSent().empty());  // they are asked when their time is over
    EXPECT_EQ(left(), 0);
}

TEST(WarmRestartOfShortLives, ALoadedBoardProbesHostsLaterAsBefore)
{
    lab::Device device{{.expireTime = 20}};
    lab::Port port = device.AddInterface({.address = "192.0.2.1/24", .ifIndex = 5});
    device.Management().Create(ARP_SETTING_PRODUCT_ITEM, board::Record().U32(0, BLACK_HOLE_TIME).U32(4, 90));
    port.Receive(lab::Request(HOST, "192.0.2.1"));
    board::Run();
    device.Destroy();
    device.Start();
    device.place.cpuLoad = 85;
    device.Pass(130s);  // its life began after 90
    EXPECT_TRUE(device.Entry(HOST.ip));
    device.Pass(60s);  // it doesn't answer
    EXPECT_FALSE(device.Entry(HOST.ip));
}

TEST_F(WarmRestart, KnowsOfEachProductWhichInterfacesStayedDown)
{
    const auto tellState = [&](uint32_t isUp) {
        device.interfaces.Set({.ifIndex = port.ifIndex}, ARP_IFM_ATTR_INFO_STATE, lab::Wire().U32(isUp));
        board::Run();
    };
    device.Management().Create(ARP_SETTING_PRODUCT_WORD, board::Record().U32(0, ARP_SPEC_UP_BY_INFO).U32(4, 1));
    device.Management().Create(ARP_SETTING_PRODUCT_ITEM, board::Record().U32(0, BLACK_HOLE_TIME).U32(4, 90));
    tellState(1);
    port.Receive(lab::Request(HOST, "192.0.2.1"));
    Restart();
    tellState(0);
    device.Pass(80s);
    EXPECT_TRUE(device.Entry(HOST.ip));
    device.Pass(80s);
    EXPECT_FALSE(device.Entry(HOST.ip));
}

TEST_F(WarmRestart, KeepsWhatTheForwardingPlaneIsTold)
{
    struct Case {
        uint8_t type;
        bool isSupported, isKept;
    };
    const Case cases[] = {{ARP_TBL_TYPE_STATIC, true, true}, {ARP_TBL_TYPE_DYNAMIC, true, true},
                          {ARP_TBL_TYPE_BACKUP, true, true}, {ARP_TBL_TYPE_IF, true, false},
                          {ARP_TBL_TYPE_RD, true, false},    {ARP_TBL_TYPE_DYNAMIC, false, false}};
    for (const Case &row : cases) {
        const ARP_BUFF_TBL change = {.IfIndex = 0x01020304,
                                     .IpAddr = 0x05060708,
                                     .ArpType = row.type,
                                     .MacAddr = {{9, 10, 11, 12, 13, 14}},
                                     .WorkIfIndex = 0x11121314,
                                     .uiWorkMainIfIndex = 0x15161718,
                                     .BridgeID = 0x3D3E3F40,
                                     .PeVid = 0x1B1C,
                                     .CeVid = 0x1D1E,
                                     .EgressNickName = 0x1F20,
                                     .FlowId = 0x21222324,
                                     .BridgeType = 0x26,
                                     .TunnelType = 0x28,
                                     .TunnelVrfId = 0x292A2B2C,
                                     .TunnelId = 0x2D2E2F30,
                                     .TunnelEncapId = 0x31323334,
                                     .TunnelSrcIp = 0x35363738,
                                     .TunnellDstIp = 0x393A3B3C};
        device.Context()->restart->SupportFlag = row.isSupported ? ARP_BIM_SUPPORTED : ARP_BIM_UNSUPPORTED;
        const auto tell = [&](uint32_t isGone) {
            device.Run([&](ARP_COMP_CB *ctx) { ARP_BIM_CreateOrDeleteDataToBim(&change, isGone, ctx); });
            return Stored();
        };
        Records expected;
        if (row.isKept) {  // every byte tells its place, counted from 1, but for the type and unused ones
            expected[{1, 2, 3, 4, 5, 6, 7, 8}] = {9,        10, 11, 12, 13, 14, 0,  0,  17, 18, 19, 20, 21, 22,
                                                  23,       24, 0,  0,  27, 28, 29, 30, 31, 32, 33, 34, 35, 36,
                                                  row.type, 38, 0,  40, 41, 42, 43, 44, 45, 46, 47, 48, 49, 50,
                                                  51,       52, 53, 54, 55, 56, 57, 58, 59, 60, 61, 62, 63, 64};
        }
        EXPECT_EQ(tell(0), expected) << "type " << +row.type;
        EXPECT_EQ(tell(1), Records{});
    }
}

TEST_F(WarmRestart, WritesALargeTableInPieces)
{
    store.RefuseWrites();
    device.Run([&](ARP_COMP_CB *ctx) {
        ctx->table->maxDynamic = 50000;
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
        for (uint32_t i = 0; i < 40000; i++) {
            const ARP_TBL_KEY key = {.IpAddr = 0x0A000000 + i, .ArpType = ARP_TBL_TYPE_DYNAMIC};
            const ARP_TBL_DATA data = {.IfIndex = port.ifIndex, .MacAddr = {{2, 0, 0, 0, 0, 7}}};
            ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
        }
        ARP_BUFFER_Flush(ctx);
    });
    const auto notes = [&] {
        return device.Run([](ARP_COMP_CB *ctx) { return ARP_MNT_BB_LookupPidNode(ctx->CompCid, ctx)->records.count; });
    };
    const uint32_t before = notes();
    store.TakeWrites();
    board::Run();
    EXPECT_EQ(Stored().size(), 32768u);
    device.Pass(1s);
    EXPECT_EQ(Stored().size(), 40000u);
    EXPECT_LT(notes(), before + 10);  // what the black box held before is still there
}

TEST(WarmRestartOfDomains, HostsGoWithThePortThatTheyCameBackBehind)
{
    lab::DomainDevice device{lab::BOUND_VLAN, "1", 10};
    const lab::Host host = {"198.51.100.7", "02:00:00:00:00:07"};
    device.HearInDomain(host);
    board::Run();
    device.Destroy();
    device.Start();
    EXPECT_TRUE(device.Entry(host.ip));

    device.interfaces.LeaveVlan(lab::DomainDevice::MLAG_PORT, lab::DomainDevice::TAG);
    device.Pass(1s);
    EXPECT_FALSE(device.Entry(host.ip));
}

TEST(WarmRestartOfDomains, HostsWaitForTheirGateway)
{
    lab::DomainDevice device{lab::SUB_INTERFACE_AND_VNI, "1", 10};
    device.Management().Create(ARP_SETTING_PRODUCT_ITEM, board::Record().U32(0, BLACK_HOLE_TIME).U32(4, 90));
    const lab::Host host = {"198.51.100.7", "02:00:00:00:00:07"};
    device.HearInDomain(host);
    board::Run();
    device.Destroy();
    device.gateway.Down();
    device.Start();
    device.Run([](ARP_COMP_CB *ctx) { ARP_VR_SetConvergeMode(0, ARP_CONVERGE_FAST, ctx); });
    lab::Port(device, lab::DomainDevice::SUB).Up();
    device.interfaces.Notify({.type = ARP_IFM_KEY_IF, .ifIndex = lab::DomainDevice::SUB}, ARP_IFM_ATTR_IF_FLUSH,
                             host::Wire().U32(0));
    device.Pass(10s);
    EXPECT_TRUE(device.Entry(host.ip));
}

}  // namespace

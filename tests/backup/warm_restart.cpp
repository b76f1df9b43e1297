#include "backup/arp_bas_bim.h"
#include "frame/arp_bas_buffer.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "qmb_board.h"
#include "table/arp_bas_table_add.h"

namespace {

using namespace std::chrono_literals;

const lab::Host HOST = {"192.0.2.7", "02:00:00:00:00:07"};

class WarmRestart : public testing::Test {
protected:
    using Records = decltype(board::WarmStore::Table::records);

    lab::Device device;
    lab::Port port = device.AddInterface({.address = "192.0.2.1/24", .ifIndex = 5});
    board::WarmStore &store = device.Part<board::WarmStore>();

    Records &Stored()
    {
        return store.tables[ARP_BIM_TABLE].records;
    }
};

TEST_F(WarmRestart, FindsTheHostsInTheStore)
{
    port.Receive(lab::Request(HOST, "192.0.2.1"));
    store.TakeWrites();
    board::Run();
    device.Destroy();
    device.Start();
    ASSERT_EQ(Stored().size(), 1u);
    const auto &[key, value] = *Stored().begin();
    EXPECT_EQ(key, (board::Bytes{0, 0, 0, 5, 192, 0, 2, 7}));
    EXPECT_EQ(lab::Text(WireReader(value.data(), value.size()).Mac(0)), HOST.mac);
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
    device.Run([&](ARP_COMP_CB *ctx) {
        ctx->table->maxDynamic = 50000;
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
        for (uint32_t i = 0; i < 40000; i++) {
            const ARP_TBL_KEY key = {.IpAddr = 0x0A000000 + i, .ArpType = ARP_TBL_TYPE_DYNAMIC};
            const ARP_TBL_DATA data = {.IfIndex = port.ifIndex, .MacAddr = {{2, 0, 0, 0, 0, 7}}};
            ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
        }
    });
    store.TakeWrites();
    board::Run();
    EXPECT_EQ(Stored().size(), 32768u);
    device.Pass(1s);
    EXPECT_EQ(Stored().size(), 40000u);
}

}  // namespace

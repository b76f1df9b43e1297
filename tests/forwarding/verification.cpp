#include "engine.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/duplicate_macs.h"

namespace {

using namespace lab;

using Notes = std::vector<Engine::Note>;

constexpr uint8_t DATA = 6, VERIFICATION = 7, REQUEST = 14, BEGIN = 18, END = 19, STOP = 41, DATA_STOP = 42;

class Verification : public testing::Test {
protected:
    Verification()
    {
        for (uint32_t i = 0; i < 250; i++) {
            char ip[16];
            port.Queue(Request({DUX_IpAddrToStr(Ip("10.0.1.0") + i, ip, sizeof ip), "02:00:00:00:00:07"}, "10.0.0.1"));
        }
        board::Run();
        engine.Grant();
    }

    void Subscribe(std::initializer_list<uint16_t> tables)
    {
        for (const uint16_t tableId : tables) {
            engine.Subscribe(tableId);
        }
        engine.TakeNotes();
    }

    /// What arrives in the next second.
    Notes Second()
    {
        Device::Pass(1s);
        return engine.TakeNotes();
    }

    Device device{{.partners = {ARP_COMP_TYPE_FES}}};
    Port port = device.AddInterface({.address = "10.0.0.1/8"});
    Engine engine{device};
};

TEST_F(Verification, SendsEveryTableAgainInPartsAndCorrectsTheCopy)
{
    const auto duplicate = [](uint8_t end) {
        return ARP_DUP_MAC_RECORD{.mac = {{2, 0, 0, 0, 1, end}}, .bridgeKind = 1, .vlanOrBdId = 10};
    };
    device.Run([&](ARP_COMP_CB *ctx) {
        for (uint32_t bdId = 1; bdId <= 3; bdId++) {
            ARP_BD_SearchOrCreateBD(0, bdId, ctx)->uiDaiEnable = bdId != 2;
        }
        for (uint8_t end = 1; end <= 102; end++) {
            ARP_PROTOCOL_FUNC_KeepDupMac(duplicate(end), 1000, ctx);
        }
        for (uint8_t end = 1; end <= 102; end++) {
            const uint8_t from[16] = {0x20, 1}, to[16] = {0x20, 1, end};
            ARP_VXLAN_ProcUpdate({.key = ARP_VXLAN_KeyOf(0, 0, from, to), .tunnelType = ARP_TUNNEL_VXLAN6}, true, ctx);
        }
    });
    Subscribe({ARP_FES_DATA_ARP, ARP_FES_DATA_SESSION, ARP_FES_DATA_DUP_MAC, ARP_FES_DATA_EVENT});
    const auto right = engine.tables;
    engine.tables[ARP_FES_DATA_ARP].erase(engine.tables[ARP_FES_DATA_ARP].begin());           // a host
    engine.tables[ARP_FES_DATA_ARP].erase(std::prev(engine.tables[ARP_FES_DATA_ARP].end()));  // a tunnel
    engine.tables[ARP_FES_DATA_SESSION].clear();
    engine.tables[ARP_FES_DATA_DUP_MAC][{1114, {1}}] = {1};

    engine.RequestVerification();
    EXPECT_EQ(engine.TakeNotes(), (Notes{{REQUEST, 0},
                                         {BEGIN, ARP_FES_DATA_EVENT},
                                         {BEGIN, ARP_FES_DATA_DUP_MAC},
                                         {BEGIN, ARP_FES_DATA_SESSION},
                                         {BEGIN, ARP_FES_DATA_ARP}}));
    engine.RequestVerification();  // it is on its way
    EXPECT_EQ(engine.TakeNotes(), (Notes{{REQUEST, 0}}));

    EXPECT_EQ(Second(), (Notes{{VERIFICATION, ARP_FES_DATA_ARP, 100}}));  // tunnels
    EXPECT_EQ(Second(), (Notes{{VERIFICATION, ARP_FES_DATA_ARP, 2}}));
    EXPECT_EQ(Second(), (Notes{{VERIFICATION, ARP_FES_DATA_ARP, 100}}));
    EXPECT_EQ(Second(), (Notes{{VERIFICATION, ARP_FES_DATA_ARP, 100}}));
    EXPECT_EQ(Second(), (Notes{{VERIFICATION, ARP_FES_DATA_ARP, 50}}));
    EXPECT_EQ(Second(), Notes{});  // static entries once more: there are none
    EXPECT_EQ(Second(), (Notes{{DATA, ARP_FES_DATA_EVENT, 4}}));
    EXPECT_EQ(Second(), Notes{});  // gateway MACs, which this engine doesn't take
    EXPECT_EQ(Second(), (Notes{{DATA, ARP_FES_DATA_SESSION, 1}, {DATA, ARP_FES_DATA_SESSION, 1}}));
    EXPECT_EQ(Second().size(), 100u);

    // The last one that was sent goes; those behind it are still sent, or the engine would take them for gone.
    device.Run([&](ARP_COMP_CB *ctx) { ARP_PROTOCOL_FUNC_ForgetDupMac(duplicate(100), ctx); });
    EXPECT_EQ(Second(), (Notes{{DATA, ARP_FES_DATA_DUP_MAC, 1},
                               {DATA, ARP_FES_DATA_DUP_MAC, 1},
                               {END, ARP_FES_DATA_EVENT},
                               {END, ARP_FES_DATA_ARP},
                               {END, ARP_FES_DATA_SESSION},
                               {END, ARP_FES_DATA_DUP_MAC}}));
    EXPECT_EQ(engine.tables, right);
    Device::Pass(1min);
    EXPECT_EQ(engine.TakeNotes(), Notes{});
    EXPECT_EQ(engine.gaps, 0u);
    device.ExpectCleanEnd();
}

TEST_F(Verification, StopsWhenAskedAndSaysSoUntilThatIsHeard)
{
    Subscribe({ARP_FES_DATA_ARP});
    engine.RequestVerification();
    Device::Pass(2s);
    engine.TakeNotes();
    engine.acknowledges = false;
    engine.StopVerification();
    const Notes stopped = {{DATA_STOP, ARP_FES_DATA_ARP}};
    EXPECT_EQ(engine.TakeNotes(), (Notes{{STOP, 0}, stopped[0]}));
    EXPECT_EQ(Second(), stopped);
    engine.acknowledges = true;
    EXPECT_EQ(Second(), stopped);
    EXPECT_EQ(Second(), Notes{});

    engine.StopVerification();  // there is none
    EXPECT_EQ(engine.TakeNotes(), (Notes{{STOP, 0}}));
    EXPECT_EQ(engine.Hosts().size(), 250u);
}

TEST_F(Verification, GivesWayToTheWholeTable)
{
    Subscribe({ARP_FES_DATA_ARP});
    engine.RequestVerification();
    Device::Pass(2s);
    engine.tables.clear();
    engine.RequestSmoothing();
    EXPECT_EQ(engine.Hosts().size(), 250u);
    engine.TakeNotes();
    EXPECT_EQ(Second(), Notes{});
}

TEST_F(Verification, DoesNotWaitForATableThatWasGivenUp)
{
    Subscribe({ARP_FES_DATA_ARP, ARP_FES_DATA_SESSION});
    engine.acknowledges = false;
    engine.RequestVerification();
    engine.acknowledges = true;
    engine.Acknowledge(BEGIN, ARP_FES_DATA_ARP);
    engine.Unsubscribe(ARP_FES_DATA_SESSION);
    engine.TakeNotes();
    Device::Pass(10s);
    EXPECT_EQ(engine.TakeNotes().back(), (Engine::Note{END, ARP_FES_DATA_ARP}));
}

}  // namespace

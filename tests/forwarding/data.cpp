#include <array>
#include <cstring>
#include <set>

#include "engine.h"
#include "frame/arp_bas_cache.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "management/setting_classes.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_vxlan_fes.h"
#include "protocol/duplicate_macs.h"
#include "security/arp_bas_mff.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

constexpr ARP_MAC MAC = {{2, 0, 0, 0, 0, 9}};
constexpr uint32_t ANY = 0xFFFFFFFF;

class ForwardingData : public testing::Test {
protected:
    ForwardingData()
    {
        engine.Grant();
    }

    board::Bytes Take(uint16_t tableId)
    {
        const auto table = std::exchange(engine.tables[tableId], {});
        EXPECT_EQ(table.size(), 1u) << tableId;
        return table.empty() ? board::Bytes() : table.begin()->second;
    }

    Device device{{.partners = {ARP_COMP_TYPE_FES}}};
    Engine engine{device};
};

uint32_t CompareBd(const ARP_BD_NODE &bd, const uint32_t &bdId)
{
    return ARP_RBT_CompareValue(bd.BdId, bdId);
}

using BdTree = ARP_RBT<&ARP_BD_NODE::node, CompareBd>;

/// Small tables: their changes leave at once, one by one.
struct SmallTable {
    uint16_t tableId;
    void (*change)(uint32_t number, bool isAdd, ARP_COMP_CB *ctx);
};

constexpr SmallTable SMALL_TABLES[] = {
    {ARP_FES_DATA_GATEWAY_MAC,
     [](uint32_t number, bool isAdd, ARP_COMP_CB *ctx) {
         const ARP_GMAC_ITEM gateway = {.VlanId = static_cast<uint16_t>(number), .mac = MAC};
         ARP_MFF_CACHE_DispatchGMac(&gateway, isAdd ? ARP_BUFF_ADD : ARP_BUFF_DELETE, ctx);
     }},
    {ARP_FES_DATA_SESSION,
     [](uint32_t number, bool isAdd, ARP_COMP_CB *ctx) {
         const ARP_SESSION_KEY session = {.kind = ARP_SESSION_BD, .BdId = number};
         ARP_SESSION_CACHE_Dispatch(&session, isAdd ? ARP_BUFF_ADD : ARP_BUFF_DELETE, ctx);
     }},
    {ARP_FES_DATA_DUP_MAC,
     [](uint32_t number, bool isAdd, ARP_COMP_CB *ctx) {
         const ARP_DUP_MAC_NODE node = {.record = {.mac = MAC, .bridgeKind = 1, .vlanOrBdId = number}};
         ARP_CACHE_DispatchDupMac(&node, isAdd ? ARP_BUFF_ADD : ARP_BUFF_DELETE, ctx);
     }},
};

TEST_F(ForwardingData, ChangesOfSmallTablesKeepTheirOrder)
{
    engine.Subscribe(ARP_FES_DATA_EVENT);
    for (const SmallTable &table : SMALL_TABLES) {
        const auto change = [&](uint32_t number, bool isAdd) {
            device.Run([&](ARP_COMP_CB *ctx) { table.change(number, isAdd, ctx); });
            board::Run();
        };
        const auto count = [&] { return engine.tables[table.tableId].size(); };
        const auto messages = [&] {
            std::vector<size_t> items;
            for (const Engine::Note &note : engine.TakeNotes()) {
                items.push_back(note.items);
            }
            return items;
        };
        using Items = std::vector<size_t>;
        engine.Subscribe(table.tableId);
        engine.TakeNotes();
        change(1, true);
        EXPECT_EQ(messages(), Items{1}) << table.tableId;

        engine.endpoint->SetFlowControl(true);
        change(2, true);
        change(3, true);
        change(1, false);
        change(3, false);
        EXPECT_EQ(messages(), Items{});
        engine.endpoint->SetFlowControl(false);
        board::Run();
        EXPECT_EQ(messages(), Items{3});
        EXPECT_EQ(count(), 1u);

        device.Refuse({.call = "ZEL_MsgFlowCtrlAlloc_F", .subject = engine.endpoint->Id()});
        change(4, true);
        change(5, true);  // not before the one that could not leave
        EXPECT_EQ(count(), 1u);
        Device::Pass(3s);
        EXPECT_EQ(count(), 3u);

        engine.endpoint->SetFlowControl(true);
        change(6, true);
        engine.Unsubscribe(table.tableId);
        change(6, false);
        engine.Subscribe(table.tableId);
        engine.endpoint->SetFlowControl(false);
        board::Run();
        EXPECT_EQ(count(), 0u) << "what the component doesn't have is left in table " << table.tableId;
    }
}

TEST_F(ForwardingData, WholeTablesHoldWhatTheDeviceKnows)
{
    const uint32_t own = device.place.pid;
    const uint32_t ifIndex = device.AddInterface().ifIndex;
    ARP_MFF_VLAN_DATA mff = {};
    ARP_MFF_GW resolved = {.MacAddr = MAC}, unresolved = {};
    ARP_DUP_MAC_NODE duplicate = {.record = {.vrId = 0, .mac = MAC, .bridgeKind = 2, .vlanOrBdId = 70000}};
    ARP_BD_NODE inspected = {.BdId = 70000, .uiDaiEnable = 1}, plain = {.BdId = 70001};
    ARP_MFF_GW_TREE::Add(mff.staticGateways, unresolved, unresolved.GwayIp);
    ARP_MFF_GW_TREE::Add(mff.dynamicGateways, resolved, resolved.GwayIp);
    ARP_VR_NODE *vr = nullptr;
    ARP_VLAN_NODE *vlan = nullptr;
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_VLAN_KEY key = {.vlanId = 10, .vrId = 0};
        vr = ARP_VR_SearchOrCreateVrNode(0, ctx);
        vlan = ARP_VLAN_SearchOrCreateVlan(&key, ctx);
        vlan->mff = &mff;
        BdTree::Add(vr->bds, inspected, inspected.BdId);
        BdTree::Add(vr->bds, plain, plain.BdId);
        ARP_LIST_Add(ctx->dupMac->nodes, duplicate.link);
    });
    for (const uint16_t tableId :
         {ARP_FES_DATA_GATEWAY_MAC, ARP_FES_DATA_SESSION, ARP_FES_DATA_DUP_MAC, ARP_FES_DATA_EVENT}) {
        engine.Subscribe(tableId);
    }
    const board::Bytes mac(MAC.byte, MAC.byte + 6);
    EXPECT_EQ(Take(ARP_FES_DATA_GATEWAY_MAC), Numbers().U32(0).U16(10).Raw(mac));
    EXPECT_EQ(Take(ARP_FES_DATA_DUP_MAC), Numbers().Raw(mac).U16(2).U32(70000).U32(0));
    const auto session = [&](uint16_t kind, const board::Bytes &key) {
        const auto length = static_cast<uint16_t>(key.size());
        board::Bytes value =
            Numbers().U32(0).U32(own).Raw(board::Bytes(22)).U16(kind).Raw(board::Bytes(6)).U16(length).Raw(key);
        value.resize(72);
        return value;
    };
    EXPECT_EQ(Take(ARP_FES_DATA_SESSION), session(1, Wire().U32(0).U8(0).U8(4).U16(11).U32(70000)));

    // Misses of the one port group, moved MACs of all.
    std::set<board::Bytes> events;
    for (const auto &[key, value] : engine.tables[ARP_FES_DATA_EVENT]) {
        events.insert(value);
    }
    const auto event = [&](uint32_t kind, uint32_t portGroup) {
        return Numbers().U32(own).U32(kind).U32(ANY).U32(portGroup).U32(ANY).U32(ANY).U32(ANY);
    };
    EXPECT_EQ(events, (std::set<board::Bytes>{event(1, 1), event(34, 1), event(28, ANY), event(43, ANY)}));

    device.Run([&](ARP_COMP_CB *ctx) {
        vlan->mff = nullptr;
        ctx->LrID = 1;  // interfaces have sessions in a logical router of their own
        BdTree::Remove(vr->bds, inspected);
        BdTree::Remove(vr->bds, plain);
        ARP_LIST_Remove(ctx->dupMac->nodes, duplicate.link);
    });
    engine.Subscribe(ARP_FES_DATA_SESSION);
    EXPECT_EQ(Take(ARP_FES_DATA_SESSION), session(2, Wire().U32(ifIndex).U16(11).U16(0)));
}

TEST(LogicalRouter, HasSessionsForTheInterfacesThatHaveAddresses)
{
    board::Place place;
    place.environment[ZEL_ENV_LR] = 1;
    Device device({.place = place, .partners = {ARP_COMP_TYPE_FES}});
    Engine engine(device);
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_SESSION);
    const auto sessions = [&] {
        Device::Pass(1s);
        return engine.tables[ARP_FES_DATA_SESSION].size();
    };
    EXPECT_EQ(sessions(), 0u);
    const uint32_t ifIndex = device.AddInterface().ifIndex;
    EXPECT_EQ(sessions(), 1u);
    device.Management().Delete(ARP_SETTING_INTERFACE, board::Record(32).U32(0, ifIndex));
    EXPECT_EQ(sessions(), 0u);
}

TEST_F(ForwardingData, MissesAreWantedFromThePortGroupsOfToday)
{
    engine.Subscribe(ARP_FES_DATA_EVENT);
    const auto record = [&](uint32_t portGroup) {
        return board::Record(36).U32(0, ARP_COMP_TYPE_ARP).U32(4, device.place.pid).U32(16, portGroup).U32(20, 7);
    };
    const auto portGroups = [&] {
        Device::Pass(1s);
        std::set<uint32_t> groups;
        for (const auto &[key, value] : engine.tables[ARP_FES_DATA_EVENT]) {
            uint32_t group;
            std::memcpy(&group, &value[12], sizeof group);
            groups.insert(group);
        }
        return groups;
    };
    using Groups = std::set<uint32_t>;
    device.Management().Create(ARP_SETTING_INTERFACE_GROUP, record(3));
    EXPECT_EQ(portGroups(), (Groups{1, 3, ANY}));
    device.Management().Create(ARP_SETTING_INTERFACE_GROUP, record(4));
    EXPECT_EQ(portGroups(), (Groups{1, 4, ANY}));
    device.Management().Delete(ARP_SETTING_INTERFACE_GROUP, record(3));  // as it was once
    EXPECT_EQ(portGroups(), (Groups{1, ANY}));
}

TEST_F(ForwardingData, TunnelsComeBeforeTheEntriesBehindThem)
{
    engine.Subscribe(ARP_FES_DATA_ARP);
    engine.TakeNotes();
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(engine.endpoint->Id(), ctx);
        auto *tunnel = ARP_New<ARP_TNL_CACHE_NODE>(ARP_MEM_CACHE, ctx);
        tunnel->item = {ARP_BUFF_ADD, 3, 4, 5, {0x20010DB8, 0, 0, 1}, {0x20010DB8, 0, 0, 2}};
        const auto first = [](const DUX_RBT_NODE *, const void *) { return ARP_RBT_LARGER; };
        ARP_RBT_AddNode(&cache->tunnels, &tunnel->node, &tunnel->item, first);
        const ARP_BUFF_TBL host = {.IpAddr = 7, .operation = ARP_BUFF_DELETE, .receivers = ARP_TO_FES};
        ARP_TBL_CACHE_DispatchBuff(&host, 1, ctx);
    });
    board::Run();
    EXPECT_EQ(engine.TakeNotes().size(), 2u);
    const board::Bytes ends = Wire().U32(0x20010DB8).U32(0).U32(0).U32(1).U32(0x20010DB8).U32(0).U32(0).U32(2);
    EXPECT_EQ(Take(ARP_FES_DATA_ARP), Numbers().U32(5).Raw(ends).U32(0).U32(3).U8(42).Raw({0, 0, 0}));
}

TEST_F(ForwardingData, OnlyWhatIsAllVerificationGoesAsSuch)
{
    engine.Subscribe(ARP_FES_DATA_ARP);
    engine.TakeNotes();
    using Notes = std::vector<Engine::Note>;
    struct Item {
        uint8_t operation, verifies;
    };
    const struct {
        const char *what;
        uint8_t procFlag;
        std::vector<Item> items;
        Notes notes;
    } cases[] = {
        {"verified entries", ARP_FES_VERIFYING, {{ARP_BUFF_ADD, 1}, {ARP_BUFF_ADD, 1}}, {{7, 7, 2}}},
        {"with a new one", ARP_FES_VERIFYING, {{ARP_BUFF_ADD, 1}, {ARP_BUFF_ADD, 0}}, {{6, 7, 2}}},
        {"with one that goes", ARP_FES_VERIFYING, {{ARP_BUFF_ADD, 1}, {ARP_BUFF_DELETE, 0}}, {{6, 7, 2}}},
        {"with one that went meanwhile", ARP_FES_VERIFYING, {{ARP_BUFF_ADD, 1}, {ARP_BUFF_DELETE, 1}}, {{7, 7, 1}}},
        {"that alone", ARP_FES_VERIFYING, {{ARP_BUFF_DELETE, 1}}, {}},
        {"after the verification", 0, {{ARP_BUFF_ADD, 1}}, {{6, 7, 1}}},
    };
    for (const auto &row : cases) {
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_FES_LookUpSubNode(engine.endpoint->Id(), ctx)->ProcFlag = row.procFlag;
            std::vector<ARP_BUFF_TBL> changes;
            for (const Item &item : row.items) {
                changes.push_back({.IpAddr = static_cast<uint32_t>(changes.size()),
                                   .operation = item.operation,
                                   .receivers = ARP_TO_FES,
                                   .VeriFlag = item.verifies});
            }
            ARP_TBL_CACHE_DispatchBuff(changes.data(), static_cast<uint32_t>(changes.size()), ctx);
        });
        board::Run();
        EXPECT_EQ(engine.TakeNotes(), row.notes) << row.what;
    }
    EXPECT_EQ(engine.gaps, 0u);
}

TEST_F(ForwardingData, EntriesTellTheWayToTheirHost)
{
    constexpr uint32_t OWN_IF = 1, WORK_IF = 55, MAIN_IF = 66;
    device.AddInterface({.ifIndex = OWN_IF});
    engine.Subscribe(ARP_FES_DATA_ARP);
    ARP_IFNET &ifnet = *device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(OWN_IF, ctx); });
    ifnet.MainIfIndex = MAIN_IF;
    struct Way {
        uint16_t forwardingType;
        uint32_t workIfIndex;
        uint16_t vlan, peVid, ceVid;
        uint8_t tunnelType;
        std::array<uint32_t, 5> tunnel;
        bool operator==(const Way &) const = default;
    };
    const ARP_BUFF_TBL host = {.IfIndex = OWN_IF,
                               .operation = ARP_BUFF_ADD,
                               .ArpType = ARP_TBL_TYPE_DYNAMIC,
                               .receivers = ARP_TO_FES,
                               .WorkIfIndex = WORK_IF,
                               .BridgeID = 10,
                               .PeVid = 11,
                               .CeVid = 12,
                               .TunnelVrfId = 1,
                               .TunnelId = 2,
                               .TunnelEncapId = 3,
                               .TunnelSrcIp = 4,
                               .TunnellDstIp = 5};
    const struct {
        const char *what;
        uint8_t phyType, subType;
        void (*set)(ARP_BUFF_TBL &host);
        Way way;
    } cases[] = {
        {"an Ethernet port", 4, 0, [](auto &) {}, {8, OWN_IF, 0, 11}},
        {"a trunk", 6, 0, [](auto &) {}, {19, OWN_IF, 0, 11}},
        {"an interface of no kind", 50, 0, [](auto &) {}, {3, OWN_IF, 0, 11}},
        {"a host behind its port", 35, 0, [](auto &) {}, {4, WORK_IF, 0, 11}},
        {"a sub-interface with two tags", ARP_IF_SUB, 4, [](auto &) {}, {10, MAIN_IF, 0, 11, 12}},
        {"with one", ARP_IF_SUB, 4, [](auto &host) { host.CeVid = 0; }, {9, MAIN_IF, 0, 11}},
        {"on a trunk", ARP_IF_SUB, 6, [](auto &host) { host.CeVid = 0; }, {20, MAIN_IF, 0, 11}},
        {"a VLAN", ARP_IF_VLANIF, 0, [](auto &) {}, {17, WORK_IF, 10, 10}},
        {"behind many ports",
         ARP_IF_VLANIF,
         0,
         [](auto &host) { host.TblControlFlag = ARP_TBL_CONTROL_MULTIPORT; },
         {23, OWN_IF, 10, 10}},
        {"behind another switch", ARP_IF_VLANIF, 0, [](auto &host) { host.EgressNickName = 77; }, {18, 77, 10, 10}},
        {"behind a tunnel",
         ARP_IF_VLANIF,
         0,
         [](auto &host) {
             host.Encaptype = ARP_TBL_ENCAP_IPV4;
             host.TunnelType = 23;
         },
         {11, WORK_IF, 10, 10, 0, 23, {1, 2, 3}}},
        {"a bridge domain", ARP_IF_VBDIF, 0, [](auto &) {}, {22, OWN_IF, 0, 11, 12, 0, {0, 0, 0, 0, OWN_IF}}},
        {"on a member of a main interface",
         ARP_IF_VBDIF,
         0,
         [](auto &host) { host.uiWorkMainIfIndex = MAIN_IF; },
         {22, OWN_IF, 0, 11, 12, 0, {0, 0, 0, 0, WORK_IF}}},
        {"behind its tunnel",
         ARP_IF_VBDIF,
         0,
         [](auto &host) { host.TunnelType = 39; },
         {22, OWN_IF, 0, 11, 12, 39, {1, 2, 3, 4, 5}}},
    };
    for (const auto &row : cases) {
        ifnet.IfPhyType = row.phyType;
        ifnet.IfType = row.subType;
        ARP_BUFF_TBL change = host;
        row.set(change);
        device.Run([&](ARP_COMP_CB *ctx) { ARP_TBL_CACHE_DispatchBuff(&change, 1, ctx); });
        board::Run();
        const board::Bytes value = Take(ARP_FES_DATA_ARP);
        ASSERT_EQ(value.size(), 84u);
        HostReader item(value.data(), value.size());
        const Way way = {item.U16(14),
                         item.U32(40),
                         item.U16(44),
                         item.U16(48),
                         item.U16(50),
                         item.U8(52),
                         {item.U32(56), item.U32(60), item.U32(64), item.U32(72), item.U32(76)}};
        EXPECT_TRUE(way == row.way) << row.what << ": " << testing::PrintToString(value);
        EXPECT_EQ(item.U16(46), way.vlan);
    }
}

}  // namespace

// What becomes of entries: who finds them, who is told of them, and what ends them.

#include <algorithm>

#include "backup/arp_bas_bim.h"
#include "bookkeeping.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_limits.h"
#include "interface/interface_state.h"
#include "lab.h"
#include "protocol/arp_bas_packet.h"
#include "security/entry_limits.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_cfg.h"
#include "table/arp_bas_table_cyclecheck.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/removal_causes.h"
#include "table/reset.h"
#include "table/walk.h"

namespace {

using namespace lab;

// Drives the entry table through its own calls and checks who finds an entry, who is told of it
// and what ends it. The fixture Table owns a device with one addressed interface and wraps lookup,
// learning and updating so that they run inside that device; Ends adds a port in a VLAN and fills
// in one entry of each of eight kinds. A test typically prepares entries, causes an event, lets
// time pass or the jobs run, and compares. Notifications gather in the context's buffer until Told
// takes them, so tests empty it before the step they ask about.
constexpr uint16_t VLAN = 10;

struct Table : testing::Test {
    // Has to stay the first member: the ones below are initialised from it in the order they
    // stand, and the interface pointer needs both the context and the index.
    Device device;
    ARP_COMP_CB *ctx = device.Context();
    uint32_t ifIndex = device.AddInterface({.address = "192.0.2.1/24"}).ifIndex;
    ARP_IFNET *ifnet = device.Run([&](auto *) { return ARP_IFNET_GetIfByIfIndex(ifIndex, ctx); });

    Table()
    {
        Device::Pass(30s);  // until the interface has announced itself
    }

    ~Table() override
    {
        EXPECT_EQ(device.Run(CheckBookkeeping), "");
        device.ExpectCleanEnd();
    }

    static ARP_TBL_KEY Key(const std::string &ip, uint8_t type = ARP_TBL_TYPE_DYNAMIC)
    {
        return {Ip(ip), 0, 0, type};
    }

    static ARP_TBL_DATA Data(const std::string &mac = "02:00:00:00:00:07")
    {
        return {.MacAddr = Mac(mac), .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED, .FlowId = ARP_NO_FLOW};
    }

    // Gives null when there is no entry. One that waits for deletion is still found, so a test
    // that expects null has to let the job finish first.
    ARP_TBL_ENTRY *Find(const std::string &ip, uint8_t type = ARP_TBL_TYPE_DYNAMIC)
    {
        const ARP_TBL_KEY key = Key(ip, type);
        return device.Run([&](auto *) {
            // Static entries are looked up in the whole table because they can exist without an
            // interface; the others hang on the interface they were learnt on.
            return type == ARP_TBL_TYPE_STATIC ? ARP_TABLE_LookupTable(&key, ctx)
                                               : ARP_TABLE_LookupTableByIfNew(&key, ifnet);
        });
    }

    // The result of the add is dropped and the entry looked up again, so null means that the table
    // refused it, as the tests of limits expect.
    ARP_TBL_ENTRY *Learn(const std::string &ip, const ARP_TBL_DATA &data = Data(), uint8_t type = ARP_TBL_TYPE_DYNAMIC)
    {
        const ARP_TBL_KEY key = Key(ip, type);
        device.Run([&](auto *) { return ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx); });
        return Find(ip, type);
    }

    ARP_TBL_ENTRY *Ask(const std::string &ip)
    {
        const ARP_TBL_KEY key = Key(ip);
        return device.Run([&](auto *) { return ARP_TABLE_AddFakeTable(&key, ifnet, ctx); });
    }

    /// A static entry on the interface: configured for it, or only found there.
    ARP_TBL_ENTRY *Configure(const std::string &ip, uint8_t fixFlag)
    {
        const ARP_TBL_KEY key = Key(ip, ARP_TBL_TYPE_STATIC);
        const ARP_TBL_DATA data = Data();
        return device.Run([&](auto *) {
            // The entry comes into being without an interface and is linked last, when data and
            // flag are in place. With ARP_TBL_FIX_INTERFACE the interface is part of the
            // configuration; with 0 it is merely where the host was found, and an event can take
            // it away again.
            ARP_TBL_ENTRY *entry = ARP_TABLE_SearchOrCreateStaticTable(&key, nullptr, ctx);
            ARP_TABLE_SetTableEthInfo(entry, &data, ctx);
            entry->FixFlag = fixFlag;
            ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
            return entry;
        });
    }

    uint32_t Update(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data, uint32_t type = ARP_TBL_TYPE_DYNAMIC)
    {
        return device.Run([&](auto *) { return ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, type, ctx); });
    }

    /// Takes out who was told what since: "+192.0.2.7 0b" for an addition, "-" for an end.
    std::string Told()
    {
        std::string told;
        for (uint32_t i = 0; i < ctx->buffer->count; i++) {
            const ARP_BUFF_TBL &change = ctx->buffer->record[i];
            // Receivers are a bit mask in hexadecimal: 0b is 1011 in binary, so bits 0, 1 and 3,
            // and 0f adds bit 2. What isn't a deletion gets a plus, so a change looks like an
            // addition.
            const ARP_Text<32> text("%s%c%s %02x", told.empty() ? "" : ", ",
                                    change.operation == ARP_BUFF_DELETE ? '-' : '+', ARP_IpText(change.IpAddr).text,
                                    change.receivers);
            told += text.text;
        }
        ctx->buffer->count = 0;
        return told;
    }

    uint32_t TimerSeconds(const ARP_TBL_ENTRY *entry)
    {
        return ARP_TIMER_PUB_LocalTwl_GetRemain(&entry->timer, ctx);
    }
};

TEST_F(Table, EachQuestionPrefersItsOwnTypesOfEntry)
{
    enum { S = 1, D = 2, B = 3, I = 4, C = 7, R = 8, NONE = 0 };
    using Question = ARP_TBL_ENTRY *(*)(const ARP_IFNET *, const ARP_TBL_KEY *, ARP_COMP_CB *);
    constexpr Question ASK[] = {ARP_TABLE_LookupDTable, ARP_TABLE_LookupDyRdTbl, ARP_TABLE_LookupSBDOTbl,
                                ARP_TABLE_LookupSDTbl,  ARP_TABLE_LookupBDOTbl,  ARP_TABLE_LookupTableWithoutType};
    // Answers stand in the order of ASK. With R and C at one address, the first question finds
    // nothing, the second R and the third C. With S and D, LookupBDOTbl gives nothing although D
    // is there: the static entry hides it.
    const struct {
        std::vector<uint8_t> there;
        uint32_t answers[std::size(ASK)];
    } cases[] = {
        {{}, {NONE, NONE, NONE, NONE, NONE, NONE}}, {{D, R}, {D, D, D, D, D, D}},    {{R, C}, {NONE, R, C, NONE, C, C}},
        {{B, R}, {NONE, R, B, NONE, B, B}},         {{S, D}, {D, D, S, S, NONE, S}}, {{S, D, I}, {D, D, S, S, NONE, I}},
    };
    uint32_t host = 10;
    for (const auto &row : cases) {
        const std::string ip = "192.0.2." + std::to_string(host++);
        for (const uint8_t type : row.there) {
            if (type == S) {
                Configure(ip, ARP_TBL_FIX_INTERFACE);
            } else if (type == I) {
                device.Run([&](auto *) { return ARP_TABLE_AddIfTable(ifnet, Ip(ip), ctx); });
            } else {
                Learn(ip, Data(), type);
            }
        }
        const ARP_TBL_KEY key = Key(ip);
        for (size_t i = 0; i < std::size(ASK); i++) {
            const ARP_TBL_ENTRY *entry = device.Run([&](auto *) { return ASK[i](ifnet, &key, ctx); });
            const uint32_t type = entry ? entry->key.ArpType : 0;
            EXPECT_EQ(type, row.answers[i]) << ip << ", question " << i;
        }
        const ARP_TBL_ENTRY *anywhere =
            device.Run([&](auto *) { return ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx); });
        EXPECT_EQ(anywhere ? anywhere->key.ArpType : 0, row.answers[std::size(ASK) - 1]) << ip;
    }
}

TEST_F(Table, WalksGoOnByKeyThroughStaticEntriesFirstAndThenEachInterface)
{
    const uint32_t second = device.AddInterface({.address = "198.51.100.1/24"}).ifIndex;
    const ARP_TBL_KEY far = Key("1.1.1.1"), sameButVr = {Ip("1.1.1.2"), 2, 1, 2}, sameButVrf = {Ip("1.1.1.2"), 1, 2, 2};
    const ARP_TBL_DATA data = Data();
    device.Run([&](auto *) {
        ARP_IFNET *other = ARP_IFNET_GetIfByIfIndex(second, ctx);
        for (const ARP_TBL_KEY &key : {sameButVrf, sameButVr, far}) {
            ARP_TABLE_AddBDTable(&key, other, &data, ctx);
        }
    });
    Configure("192.0.2.50", ARP_TBL_FIX_INTERFACE);
    Configure("10.0.0.1", ARP_TBL_FIX_INTERFACE);
    Learn("192.0.2.9");
    Learn("192.0.2.8");
    Ask("192.0.2.10");

    std::string walked;
    device.Run([&](auto *) {
        ARP_TBL_RESUME_KEY key{};
        while (ARP_TBL_ENTRY *entry = ARP_TABLE_GetNextTblByKey(&key, ctx)) {
            ARP_TABLE_GetKeyByTbl(entry, &key);
            walked += ARP_Text<32>("%s/%u ", ARP_IpText(key.ipAddr).text, key.vrfIndex).text;
            if (entry->key.IpAddr == Ip("192.0.2.8")) {
                ARP_TABLE_DelArpTableNoFresh(entry, ctx);
            }
        }
    });
    EXPECT_EQ(walked, "10.0.0.1/0 192.0.2.50/0 192.0.2.8/0 192.0.2.9/0 1.1.1.1/0 1.1.1.2/1 1.1.1.2/2 ");
}

TEST_F(Table, WhoLearnsOfAHostDependsOnItsInterface)
{
    const struct {
        uint8_t authFlag, phyType, distributed;
        uint8_t tunnel;
        // Receivers of the addition and of the deletion. The deletion reaches at least those who
        // got the addition and sometimes more: in the fourth row 0b is told and 1f untold, which
        // adds bits 2 and 4.
        const char *told, *untold;
    } cases[] = {
        {0, 1, 0, 0, "0b", "0b"},
        {ARP_IF_AUTH_HOSTS, 1, 0, 0, "0f", "0f"},
        {ARP_IF_AUTH_HOSTS, ARP_IF_VBDIF, 0, 0, "0f", "1f"},
        {ARP_IF_AUTH_HOSTS, ARP_IF_VBDIF, 1, 39, "0b", "1f"},
        {0, ARP_IF_VLANIF, 0, 0, "0b", "0f"},
    };
    Told();
    for (const auto &row : cases) {
        ifnet->AuthFlag = row.authFlag;
        ifnet->IfPhyType = row.phyType;
        ifnet->DistriEnable = row.distributed;
        ARP_TBL_DATA data = Data();
        data.TunnelType = row.tunnel;
        ARP_TBL_ENTRY *entry = Learn("192.0.2.7", data);
        EXPECT_EQ(Told(), std::string("+192.0.2.7 ") + row.told);
        device.Run([&](auto *) { return ARP_TABLE_DelArpTable(entry, ctx); });
        EXPECT_EQ(Told(), std::string("-192.0.2.7 ") + row.untold);
    }
    Ask("192.0.2.8");
    device.Run([&](auto *) { return ARP_TABLE_DelFirstFakeArp(ifnet, ctx); });
    EXPECT_EQ(Told(), "");
}

TEST_F(Table, ARefreshRenewsTheTimeAndTellsNobody)
{
    ARP_TBL_ENTRY *entry = Learn("192.0.2.7");
    const uint32_t expires = entry->ExpireTime;
    Device::Pass(100s);
    Told();
    Update(entry, Data());
    EXPECT_EQ(Told(), "");
    // The lifetime starts again at the update, 100 s after the first start, so the end moves by
    // the same 100 s.
    EXPECT_EQ(entry->ExpireTime, expires + 100);
    EXPECT_NEAR(TimerSeconds(entry), 1185, 1);
}

TEST_F(Table, WhateverChangesOfAHostIsTold)
{
    ARP_TBL_DATA data = Data();
    data.TunnelType = 42;
    ARP_TBL_ENTRY *entry = Learn("192.0.2.7", data);
    Told();
    const std::function<void()> changes[] = {
        [&] { data.MacAddr.byte[5]++; },
        [&] { data.WorkIfIndex = 77; },
        [&] { data.PeVid = 5; },
        [&] { data.CeVid = 5; },
        [&] { data.BridgeID = 5; },
        [&] { data.FlowId = 5; },
        [&] { data.EgressNickName = 5; },
        [&] { data.ActiveMode = 1; },
        [&] { data.TunnellDstIpv6[15]++; },
        [&] { data.TunnelEncapId = 5; },
        [&] { data.TunnelType = 39, data.TunnellDstIpv6[15] = 0; },
        [&] { data.TunnelId = 5; },
        [&] { data.TunnellDstIp = 5; },
        [&] { data.TunnelType = 0, data.TunnelId = data.TunnelEncapId = 0, data.TunnellDstIp = 0; },
    };
    for (size_t i = 0; i < std::size(changes); i++) {
        changes[i]();
        Update(entry, data);
        EXPECT_EQ(Told(), "+192.0.2.7 0b") << "change " << i;
        Update(entry, data);
        EXPECT_EQ(Told(), "") << "again " << i;
    }
    EXPECT_EQ(entry->tunnel, nullptr);
}

TEST_F(Table, AFlappingHostIsToldLessAndLessOften)
{
    ARP_TBL_DATA data = Data();
    data.UpdSuppFlag = 1;
    data.WorkIfIndex = 77;
    ARP_TBL_ENTRY *entry = Learn("192.0.2.7", data);
    // Empties the buffer after the time has passed, so the answer concerns this change alone. The
    // MAC has to differ each time, or the update would be a refresh.
    const auto changeAfter = [&](std::chrono::milliseconds time) {
        Device::Pass(time);
        Told();
        data.MacAddr.byte[5]++;
        Update(entry, data);
        return Told() != "";
    };
    // Changes at 20, 40, 60 and 80 ms fall within 200 ms of the last telling, which was the
    // learning, and are kept back. The one at 200 ms goes out although the change before it is
    // just 120 ms old, so the time counts from the last telling.
    for (int i = 0; i < 4; i++) {
        EXPECT_FALSE(changeAfter(20ms));
    }
    EXPECT_TRUE(changeAfter(120ms));  // 200 ms after it was learnt
    // Six changes take 180 ms. The next comes 280 ms after the last telling, more than 200 and
    // less than the doubled 400, and is held; the one at 400 ms is told.
    for (int i = 0; i < 6; i++) {
        EXPECT_FALSE(changeAfter(30ms));
    }
    EXPECT_FALSE(changeAfter(100ms)) << "the sixth quick change doubles the time";
    EXPECT_TRUE(changeAfter(120ms));
    // After that telling 200 ms are enough again, so the doubling doesn't last.
    EXPECT_TRUE(changeAfter(200ms));
}

TEST_F(Table, AHostHeardWhileItsEntryWaitsForDeletionIsLearntAnew)
{
    ARP_TBL_ENTRY *entry = Learn("192.0.2.7");
    const auto queue = [&] {
        device.Run([&](auto *) {
            ARP_TABLE_SetSendFlagByIfAndTbl(entry, ctx);
            return ARP_TABLE_LinkTbl2WaitList(entry, 1, ctx);
        });
    };
    queue();
    ifnet->ArpLearnCheck = 1;
    Update(entry, Data());
    EXPECT_EQ(Find("192.0.2.7")->DelFlag, 1) << "learning is off";
    ifnet->ArpLearnCheck = 0;
    Update(entry, Data());
    board::Run();
    // Looked up again, since learning may have put a new entry in the place of the old one. The
    // lambda refers to this variable and so queues the present entry next time.
    entry = Find("192.0.2.7");
    ASSERT_TRUE(entry);
    EXPECT_EQ(entry->DelFlag, 0);
    queue();
    board::Run();
    EXPECT_FALSE(Find("192.0.2.7"));
}

TEST_F(Table, AnAddressHasOneEntryOfATypeWhateverItTurnsInto)
{
    ifnet->AuthFlag = ARP_IF_AUTH_HOSTS;
    ARP_TBL_DATA local = Data();
    local.WorkIfIndex = 77;
    Learn("192.0.2.7");
    ARP_TBL_ENTRY *remote = Learn("192.0.2.7", Data(), ARP_TBL_TYPE_RD);
    remote->key.CplxType = ARP_TBL_CPLX_SUPP_HOST;
    Told();
    EXPECT_EQ(Update(remote, local, ARP_TBL_TYPE_CTL), ARP_RESULT_FAIL) << "only control entries change so";
    EXPECT_EQ(Told(), "");
    Update(remote, Data());  // heard here, with what was known
    // The redirect entry itself turns dynamic and keeps its memory; the dynamic entry that held
    // the address before has to go. That is why the messages show an end first and an addition
    // after it.
    EXPECT_EQ(Find("192.0.2.7"), remote);
    EXPECT_FALSE(Find("192.0.2.7", ARP_TBL_TYPE_RD));
    EXPECT_EQ(remote->key.CplxType, 0);
    EXPECT_TRUE(remote->timer.Running()) << "it ages from now on";
    EXPECT_EQ(Told(), "-192.0.2.7 0f, +192.0.2.7 0d");
}

// ---- what ends entries

/// One of each kind on an interface, in a port's VLAN.
struct Ends : Table {
    const uint32_t port = device.AddInterface({.address = ""}).ifIndex;
    ARP_PV *pv = nullptr;
    ARP_TBL_DATA data = Data();

    // IP and TYPE run in parallel, and their index is also the column in the outcome strings
    // below. A kind added or moved here shifts the columns there.
    static constexpr const char *IP[] = {"192.0.2.10", "192.0.2.11", "192.0.2.12", "192.0.2.13",
                                         "192.0.2.14", "192.0.2.15", "192.0.2.16", "192.0.2.17"};
    static constexpr uint8_t TYPE[] = {ARP_TBL_TYPE_DYNAMIC, ARP_TBL_TYPE_DYNAMIC, ARP_TBL_TYPE_BACKUP,
                                       ARP_TBL_TYPE_CTL,     ARP_TBL_TYPE_RD,      ARP_TBL_TYPE_IF,
                                       ARP_TBL_TYPE_STATIC,  ARP_TBL_TYPE_STATIC};

    Ends()
    {
        const ARP_VLAN_KEY vlan = {VLAN, 0};
        const ARP_PV_KEY key = {port, VLAN};
        device.Run([&](auto *) {
            ARP_VLAN_SearchOrCreateVlan(&vlan, ctx);
            pv = ARP_PV_SearchOrCreatePV(&key, ctx);
            pv->isMember = true;
        });
        data.WorkIfIndex = port;
        data.BridgeID = data.PeVid = VLAN;
    }

    void Fill()
    {
        Learn(IP[0], data);
        Ask(IP[1]);
        for (const int kind : {2, 3, 4}) {
            Learn(IP[kind], data, TYPE[kind]);
        }
        device.Run([&](auto *) { return ARP_TABLE_AddIfTable(ifnet, Ip(IP[5]), ctx); });
        for (const int kind : {6, 7}) {
            ARP_TBL_ENTRY *entry = Configure(IP[kind], kind == 7 ? ARP_TBL_FIX_INTERFACE : 0);
            const ARP_PV_KEY place = {port, VLAN};
            // Configure links static entries to the interface with no port in their data; this
            // puts them on the port as well, so that its events reach them.
            device.Run([&](auto *) { return ARP_TABLE_UpdateTableWithPVKey(entry, &place, ctx); });
        }
    }

    /// One letter for each kind: . stays, q waits for the job, d deleted, p is probed, r lost its place.
    std::string Outcome()
    {
        std::string outcome;
        for (size_t kind = 0; kind < std::size(IP); kind++) {
            const ARP_TBL_ENTRY *entry = Find(IP[kind], TYPE[kind]);
            // The first match wins: an entry that waits for deletion counts as q even if it has
            // lost its interface too, and one without an interface is r even if it is being
            // probed. Two signs count as a probe: questions already asked, or a timeout set for
            // the last probe.
            outcome += !entry                                             ? 'd'
                       : ARP_ENTRY_IsDoomed(entry)                        ? 'q'
                       : !entry->ifnet                                    ? 'r'
                       : entry->AskTimes                                  ? 'p'
                       : entry->TimeoutType == ARP_TBL_TIMEOUT_LAST_PROBE ? 'p'
                                                                          : '.';
        }
        return outcome;
    }
};

TEST_F(Ends, EachEventEndsItsOwnKindsOfEntry)
{
    using Event = std::function<void()>;
    // Read a string by its columns: "qd....r." means that the dynamic entry waits for the job, the
    // unanswered question is gone at once, the static entry merely found there has lost its
    // interface, and the other five stay as they are.
    const struct {
        const char *name;
        //                   dynamic, incomplete, backup, control, redirect, own address, static found, static bound
        const char *outcome;
        Event happens;
    } events[] = {
        {"interface information changes", "qd....r.", [&] { ARP_TABLE_DelTableByIfnet(ifnet, 6, ctx); }},
        {"interface down", "pp.qq...", [&] { ARP_TABLE_DelTableUnderIfnetSlowly(ifnet, ctx); }},
        {"VPN changes", "qdqqqdr.", [&] { ARP_TABLE_DelArpTableByVpnChange(ifnet, ctx); }},
        {"port leaves the VLAN", "q.....r.", [&] { ARP_TABLE_DelArpTableUnderPV(pv, ctx); }},
        {"port down in the VLAN", "p.....p.", [&] { ARP_TABLE_DelArpTableUnderPVSlowly(pv, ctx); }},
        {"port down, fast", "d.....r.", [&] { ARP_TABLE_DelArpTableUnderPVFast(pv, ctx); }},
        {"VLAN flushed", "q.q...r.", [&] { ARP_TABLE_DelTableByFlush(ifnet, VLAN, ctx); }},
        {"interface flushed", "qdq...r.", [&] { ARP_TABLE_DelTableByL3IfFlush(ifnet, ctx); }},
        {"dot1q range gone", "q.q...r.", [&] { ARP_TABLE_DelTblByDot1q(ifnet, VLAN, VLAN, ctx); }},
        {"another dot1q range gone", "........", [&] { ARP_TABLE_DelTblByDot1q(ifnet, VLAN + 1, 4094, ctx); }},
        {"user management ends all", "dd....d.", [&] { ARP_TABLE_DelByEumMsg(ifnet, ARP_NO_FLOW, ctx); }},
        {"control entries switched off", "...q....",
         [&] { ARP_TABLE_DelTableByIfnetAndType(ifnet, ARP_TBL_TYPE_CTL, ctx); }},
        {"dynamic entries reset", "qd......",
         [&] { ARP_TABLE_SetDelFlagByType(0, 0xFFFFFFFF, ARP_TBL_TYPE_DYNAMIC, ctx); }},
        {"static entries removed", "......dd", [&] { ARP_TABLE_DelAllStaticTable(0, 0, ctx); }},
        {"virtual circuit down", "d.....r.",
         [&] {
             // The deletion is given no VLAN, so the circuit must be marked down before it;
             // marking it up again lets the next event start from the same state.
             ARP_IFNET_VCStateDown(ifnet, VLAN, ctx);
             ARP_TABLE_DelArpTableByVCDown(ifnet, ctx);
             ARP_IFNET_VCStateUp(ifnet, VLAN, ctx);
         }},
        {"virtual address is a host's", "d.......", [&] { ARP_TABLE_DelTableByVrrpIp(ifnet, Ip(IP[0]), ctx); }},
    };
    for (const auto &event : events) {
        Fill();
        ASSERT_EQ(Outcome(), "........");
        device.Run([&](auto *) { event.happens(); });
        // Looked at before the jobs run, or the entries that wait would already be gone and q
        // would turn into d.
        EXPECT_EQ(Outcome(), event.outcome) << event.name;
        EXPECT_EQ(device.Run(CheckBookkeeping), "") << event.name;
        // Static entries outlive their interface and need a removal of their own. The job then
        // ends what waits, so the next event starts with none of these entries.
        device.Run([&](auto *) {
            ARP_TABLE_DelArpTableByDelIf(ifnet, ctx);
            ARP_TABLE_DelAllStaticTable(0, 0, ctx);
        });
        board::Run();
        EXPECT_EQ(Outcome(), "dddddddd") << event.name;
    }
}

TEST_F(Ends, AStepThatEndsTheNextEntryTooDisturbsNoWalk)
{
    for (const bool byPort : {false, true}) {
        for (const char *ip : {"192.0.2.31", "192.0.2.32", "192.0.2.33", "192.0.2.34", "192.0.2.35"}) {
            Learn(ip, data);
        }
        std::string visited;
        const auto step = [&](ARP_TBL_ENTRY *entry) {
            const ARP_TBL_KEY next = {entry->key.IpAddr + 1, 0, 0, ARP_TBL_TYPE_DYNAMIC};
            visited += ' ' + std::to_string(entry->key.IpAddr & 0xFF);
            ARP_TABLE_DelArpTable(entry, ctx);
            ARP_TABLE_DelArpTable(ARP_TABLE_LookupTableByIfNew(&next, ifnet), ctx);
        };
        device.Run([&](auto *) { byPort ? ARP_TABLE_WalkPV(pv, step) : ARP_TABLE_WalkIf(ifnet, ctx, step); });
        EXPECT_EQ(visited, byPort ? " 31 33 35" : " 1 31 33 35");
    }
}

TEST_F(Table, HostsOfALostNetworkGoUnlessAnotherOneHoldsThem)
{
    device.interfaces.SetAddresses(ifIndex, {"10.1.1.1/24", "10.1.2.1/16"});
    board::Run();
    for (const char *ip : {"10.1.1.9", "10.1.2.9"}) {
        Learn(ip);
    }
    device.interfaces.SetAddresses(ifIndex, {"10.1.2.1/16"});
    board::Run();
    EXPECT_TRUE(Find("10.1.1.9"));
    // One network goes as the other comes in the same change, so the new one must already count
    // when the hosts are judged.
    device.interfaces.SetAddresses(ifIndex, {"10.1.1.1/24"});
    board::Run();
    EXPECT_TRUE(Find("10.1.1.9"));
    EXPECT_FALSE(Find("10.1.2.9"));
}

TEST_F(Table, TheJobStopsForOthersAndGoesOnAfterThem)
{
    for (const char *ip : {"192.0.2.11", "192.0.2.12", "192.0.2.13", "192.0.2.14", "192.0.2.15"}) {
        Learn(ip);
    }
    board::SetReadingTime(60'000);  // two looks at the clock are too much for one run
    device.Run([&](auto *) {
        // Queues the five hosts; one run of the job ends two of them before it gives way, so three
        // are left.
        ARP_TABLE_DelTableByL3IfFlush(ifnet, ctx);
        return ARP_TABLE_ProcJob(0, ctx);
    });
    EXPECT_EQ(ctx->table->waitList.count, 3u);
    board::Run();
    EXPECT_EQ(ctx->table->waitList.count, 0u);
    EXPECT_EQ(ARP_TABLE_GetDynEntryNum(ctx), 0u);
    // The reading time is set on the board and not on this test's device, so it is put back for
    // what follows.
    board::SetReadingTime(0);
}

TEST_F(Table, AFlushProbesFiftyHostsAtOnceAndTheOthersSoon)
{
    std::vector<ARP_TBL_ENTRY *> hosts;
    for (int host = 10; host < 70; host++) {
        hosts.push_back(Learn("192.0.2." + std::to_string(host)));
    }
    const auto asked = [&] {
        // Reads the stored pointers, so it may be called only while all sixty entries live; after
        // the last wait they are gone, and the test asks the table for its number instead.
        return std::count_if(hosts.begin(), hosts.end(), [](const auto *entry) { return entry->AskTimes != 0; });
    };
    device.Run([&](auto *) { ARP_TABLE_TimeoutDynArpByL3IfFlush(ifnet, ctx); });
    EXPECT_EQ(asked(), 50);
    Device::Pass(2s);
    EXPECT_EQ(asked(), 60);
    Device::Pass(30s);
    EXPECT_EQ(ARP_TABLE_GetDynEntryNum(ctx), 0u) << "nobody answered";
}

TEST_F(Table, OnlyEntriesThatAgeHaveATimer)
{
    const struct {
        uint8_t type, fixFlag, pinned;
        bool ages;
    } cases[] = {
        {ARP_TBL_TYPE_DYNAMIC, 0, 0, true},
        {ARP_TBL_TYPE_DYNAMIC, 0, 1, false},
        {ARP_TBL_TYPE_BACKUP, 0, 0, true},
        {ARP_TBL_TYPE_CTL, 0, 0, false},
        {ARP_TBL_TYPE_RD, 0, 0, false},
        {ARP_TBL_TYPE_STATIC, 0, 0, true},
        {ARP_TBL_TYPE_STATIC, ARP_TBL_FIX_INTERFACE, 0, false},
    };
    uint32_t host = 10;
    for (const auto &row : cases) {
        const std::string ip = "192.0.2." + std::to_string(host++);
        ARP_TBL_DATA data = Data();
        data.UnAgeing = row.pinned;
        ARP_TBL_ENTRY *entry = row.type == ARP_TBL_TYPE_STATIC ? Configure(ip, row.fixFlag) : Learn(ip, data, row.type);
        device.Run([&](auto *) { return ARP_TABLE_UpdateTableTimer(entry, 10, 0, ctx); });
        EXPECT_EQ(entry->timer.Running(), row.ages) << ip;
    }
}

TEST_F(Table, ALearntEntryBecomesTheStaticOneWhenItSaysTheSame)
{
    const struct {
        const char *mac;
        uint8_t fixFlag;
        bool converted;
    } cases[] = {
        {"02:00:00:00:00:07", ARP_TBL_FIX_INTERFACE, true},
        {"02:00:00:00:00:08", ARP_TBL_FIX_INTERFACE, false},
        {"02:00:00:00:00:07", 0, true},
    };
    uint32_t host = 10;
    for (const auto &row : cases) {
        const std::string ip = "192.0.2." + std::to_string(host++);
        ARP_TBL_ENTRY *entry = Learn(ip);
        const ARP_TBL_ENTRY image = {.key = Key(ip, ARP_TBL_TYPE_STATIC),
                                     .IfIndex = ifIndex,
                                     .MacAddr = Mac(row.mac),
                                     .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
                                     .FixFlag = row.fixFlag,
                                     .FlowId = ARP_NO_FLOW};
        Told();
        device.Run([&](auto *) { return ARP_TABLE_SetStaticByDyn(entry, &image, ctx); });
        EXPECT_FALSE(Find(ip));
        if (row.converted) {
            EXPECT_EQ(Find(ip, ARP_TBL_TYPE_STATIC), entry) << ip;
            EXPECT_FALSE(entry->timer.Running());
            EXPECT_EQ(Told(), "+" + ip + " 08") << "only telemetry shows the type";
        } else {
            EXPECT_EQ(Told().substr(0, 11), "-" + ip);
        }
    }
}

TEST_F(Table, TheBackupPeerOverwritesNoConfiguredEntryAndTellsNoForeignHost)
{
    const ARP_TBL_DATA data = Data("02:00:00:00:00:99");
    const auto tell = [&](const std::string &ip) {
        const ARP_TBL_KEY key = Key(ip);
        device.Run([&](auto *) { ARP_TABLE_AddOrUpdateBackupTbl(&key, ifnet, &data, ctx); });
    };
    ARP_TBL_ENTRY *configured = Configure("192.0.2.9", ARP_TBL_FIX_INTERFACE);
    Learn("192.0.2.10");
    for (const char *ip : {"192.0.2.9", "192.0.2.10", "192.0.2.11"}) {
        tell(ip);
    }
    EXPECT_EQ(Text(configured->MacAddr), "02:00:00:00:00:07");
    EXPECT_EQ(Text(Find("192.0.2.10", ARP_TBL_TYPE_BACKUP)->MacAddr), "02:00:00:00:00:99");
    EXPECT_TRUE(Find("192.0.2.11", ARP_TBL_TYPE_BACKUP));
    tell("203.0.113.1");
    EXPECT_FALSE(Find("203.0.113.1", ARP_TBL_TYPE_BACKUP));
}

TEST_F(Table, ForgottenEntriesAreFoundAnHourAfterTheirEnd)
{
    const auto check = [&] { device.Run([&](auto *) { return ARP_TABLE_ProcCycleChkTimeout(ctx, 0); }); };
    ARP_TBL_ENTRY *entry = Learn("192.0.2.7");
    device.Run([&](auto *) { ARP_TABLE_RemoveTableTimer(entry, ctx); });  // as if it had got lost
    // Ended 3599 s ago, one second short of the hour; the pass of 1 s further down completes it.
    entry->ExpireTime = ARP_TIMER_PUB_GetCurSecond() - 3599;
    // From 1799 one check merely passes and the next one looks at the entries, so the second call
    // here really judges the entry and spares it.
    ctx->table->cycleDelay = 1799;
    check();
    check();
    EXPECT_TRUE(Find("192.0.2.7"));
    // From 1798 two checks pass before the third looks and removes the entry, now 3600 s over its
    // time.
    ctx->table->cycleDelay = 1798;
    Device::Pass(1s);
    for (int left = 1; left >= 0; left--) {
        check();
        EXPECT_TRUE(Find("192.0.2.7")) << "a promoted board waits";
    }
    check();
    EXPECT_FALSE(Find("192.0.2.7"));
}

// ---- limits

TEST_F(Table, AFullTableGivesUpQuestionsAndLetsManagementIn)
{
    ctx->table->maxDynamic = 3;
    const auto learns = [&](const std::string &ip) { return Learn(ip) != nullptr; };
    Learn("192.0.2.10");
    Ask("192.0.2.11");
    Ask("192.0.2.12");
    EXPECT_FALSE(Ask("192.0.2.13")) << "a question takes nobody's place";
    EXPECT_TRUE(learns("192.0.2.14"));
    EXPECT_FALSE(Find("192.0.2.11")) << "the oldest question";
    EXPECT_TRUE(learns("192.0.2.15"));
    EXPECT_FALSE(learns("192.0.2.16"));
    ifnet->IfType = 26;
    EXPECT_FALSE(learns("192.0.2.17")) << "not while entries outlive a restart";
    ctx->restart->SupportFlag = ARP_BIM_UNSUPPORTED;
    int extra = 0;
    // The bound of 100 ends the loop if no limit holds, and keeps the last number of the address
    // at 199 or below.
    while (extra < 100 && learns("192.0.2." + std::to_string(100 + extra))) {
        extra++;
    }
    EXPECT_EQ(extra, 16);
    EXPECT_EQ(ARP_TABLE_GetMngDynEntryNum(ctx), 16u);
}

TEST_F(Table, LimitsOfInterfacesAndTheirVlansHoldForTheHostsUnderThem)
{
    ARP_TBL_DATA inVlan = Data();
    inVlan.PeVid = VLAN;
    // Learnt before the limits are set, yet both hosts count: the interface then has two of four,
    // its VLAN one of two.
    Learn("192.0.2.10", inVlan);
    Learn("192.0.2.11");
    device.Run([&](auto *) {
        ARP_IFNET_SetIfTblLimit(ifnet, 4, 0, 0, 0, ctx);
        ARP_IFNET_SetIfTblLimit(ifnet, 2, VLAN, VLAN, 0, ctx);
    });
    EXPECT_TRUE(Learn("192.0.2.12", inVlan));
    EXPECT_FALSE(Learn("192.0.2.13", inVlan));
    Update(Find("192.0.2.11"), inVlan);
    EXPECT_EQ(Find("192.0.2.11")->PeVid, 0) << "it can't move there either";
    EXPECT_TRUE(Learn("192.0.2.14"));
    EXPECT_FALSE(Learn("192.0.2.15"));
    device.Run([&](auto *) { return ARP_TABLE_DelArpTable(Find("192.0.2.10"), ctx); });
    EXPECT_TRUE(Learn("192.0.2.13", inVlan));
}

TEST(Limits, TheirAlarmComesAndGoesAtRoundedShares)
{
    // The alarm clears five points below its share: 80 % of 1000 raises at 800, and 75 % clears at
    // 750. Of 7, 5.6 becomes 6 and 5.25 becomes 5. A share of 0 raises at the full limit, and the
    // shares 0 and 3 clear at 0. The largest limit times 100 needs more than 32 bits.
    const struct {
        uint32_t percent, limit, raise, clear;
    } cases[] = {{80, 1000, 800, 750},
                 {80, 7, 6, 5},
                 {0, 100, 100, 0},
                 {3, 100, 3, 0},
                 {100, 0xFFFFFFFF, 0xFFFFFFFF, 4080218930}};
    for (const auto &row : cases) {
        EXPECT_EQ(ARP_SEC_GetArpLimitAlarmValue(row.percent, row.limit, nullptr), row.raise);
        EXPECT_EQ(ARP_SEC_GetArpLimitRecoverValue(row.percent, row.limit), row.clear);
    }
}

}  // namespace

// How the device resolves addresses: what it answers, learns, asks and forgets.

#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_cor_constant_send.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace lab;

const Host OWN{"192.0.2.1", "02:00:00:00:00:01"};
const Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OTHER{"192.0.2.8", "02:00:00:00:00:08"};

Packet InFrame(Packet packet, const std::string &from, const std::string &to = BROADCAST)
{
    packet.from = from;
    packet.to = to;
    return packet;
}

/// A question of ours as it leaves: to everybody, or to the one MAC that is known.
Packet Asks(const std::string &ip, const std::string &mac = "")
{
    const bool isKnown = !mac.empty();
    return {.operation = 1,
            .sender = OWN,
            .target = {ip, isKnown ? mac : NO_MAC},
            .from = OWN.mac,
            .to = isKnown ? mac : BROADCAST};
}

struct Resolution : testing::Test {
    Device device{{.expireTime = 300, .partners = {ARP_COMP_TYPE_FES}}};
    Port port = device.AddInterface({.address = OWN.ip + "/24", .mac = OWN.mac});

    Resolution()
    {
        device.Pass(30s);  // until the interface has announced itself
        port.TakeSent();
    }

    /// The forwarding engine noticed something.
    void Notice(uint16_t type, const Wire &value)
    {
        device.Notice(type, value);
        board::Run();
    }

    /// It has traffic for an address without an entry.
    void Miss(const std::string &ip, uint8_t mode = 0)
    {
        Notice(1, Wire().U32(Ip(ip)).U32(port.ifIndex).U32(Ip(OTHER.ip)).U16(0).U8(mode).U8(0).U16(0).U16(0));
    }

    std::vector<Packet> Received(const Packet &packet)
    {
        port.Receive(packet);
        return port.TakeSent();
    }

    /// The entry of an address: its MAC, "asked" while it is incomplete, or "none".
    std::string Entry(const std::string &ip)
    {
        const ARP_TBL_ENTRY *entry = device.Entry(ip);
        return !entry ? "none" : entry->ArpStatusFlag == ARP_TBL_STATUS_FAKE ? "asked" : Text(entry->MacAddr);
    }
};

using Packets = std::vector<Packet>;

TEST_F(Resolution, AnswersForItsOwnAddressAndLearnsTheAsker)
{
    const Packets answer{{.operation = 2, .sender = OWN, .target = HOST, .from = OWN.mac, .to = HOST.mac}};
    EXPECT_EQ(Received(Request(HOST, OWN.ip)), answer);
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);
    EXPECT_EQ(Received(Request(HOST, OWN.ip)), answer);

    EXPECT_EQ(Received(Request(OTHER, HOST.ip)), Packets{});  // they talk among themselves
    EXPECT_EQ(Entry(OTHER.ip), "none");
    device.ExpectCleanEnd();
}

TEST_F(Resolution, CompletesAnEntryWithTheReply)
{
    Miss(HOST.ip);
    EXPECT_EQ(port.TakeSent(), Packets{Asks(HOST.ip)});
    EXPECT_EQ(Entry(HOST.ip), "asked");
    EXPECT_EQ(Received(Reply(HOST, OWN)), Packets{});
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);

    Miss(OWN.ip);
    EXPECT_EQ(port.TakeSent(), Packets{});
    device.Pass(60s);
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);
}

TEST_F(Resolution, BelievesNobodyWithoutAMac)
{
    port.Receive(Request(HOST, OWN.ip));
    port.TakeSent();
    const Host nobody{HOST.ip, NO_MAC};
    for (const Packet &packet : {Request(nobody, OWN.ip), Reply(nobody, OWN), Gratuitous(nobody)}) {
        EXPECT_EQ(Received(InFrame(packet, OTHER.mac)), Packets{});
        EXPECT_EQ(Entry(HOST.ip), HOST.mac);
    }
}

TEST_F(Resolution, SilentAddressesTakeNoRoomFromHosts)
{
    const Host late{"192.0.2.20", "02:00:00:00:00:20"};
    const auto allow = [&](uint32_t hosts) {
        device.Run([&](ARP_COMP_CB *ctx) { ARP_VR_SetMaxArpEntrySpec(0, hosts, ctx); });
    };
    allow(2);
    for (const std::string &ip : {late.ip, std::string("192.0.2.21"), std::string("192.0.2.22")}) {
        Miss(ip);
        EXPECT_EQ(Entry(ip), "asked");
    }
    for (const Host &host : {HOST, OTHER}) {
        port.Receive(Request(host, OWN.ip));
        EXPECT_EQ(Entry(host.ip), host.mac);
    }
    port.Receive(Reply(late, OWN));
    EXPECT_EQ(Entry(late.ip), "asked") << "the maximum is reached";
    allow(3);
    port.Receive(Reply(late, OWN));
    EXPECT_EQ(Entry(late.ip), late.mac);
}

TEST(Learning, TakesWhatConcernsTheDevice)
{
    using Settings = void (*)(ARP_IFNET & ifnet, ARP_VR_NODE & vr);
    const Settings usual = [](ARP_IFNET &, ARP_VR_NODE &) {};
    const Settings anything = [](ARP_IFNET &, ARP_VR_NODE &vr) { vr.LooseLearnEn = 1; };
    const Settings nothing = [](ARP_IFNET &ifnet, ARP_VR_NODE &) { ifnet.ArpLearnCheck = 1; };
    const Settings noAnnouncements = [](ARP_IFNET &ifnet, ARP_VR_NODE &vr) { ifnet.DropGratArp = vr.LooseLearnEn = 1; };
    const Settings noneAnywhere = [](ARP_IFNET &, ARP_VR_NODE &vr) { vr.SysDropGratArp = vr.LooseLearnEn = 1; };
    const struct {
        const char *what;
        Settings settings;
        Packet packet;
        bool isAnswered, isLearnt;
    } cases[] = {
        {"a request to us", usual, Request(HOST, OWN.ip), true, true},
        {"a request to us, where nothing is learnt", nothing, Request(HOST, OWN.ip), true, false},
        {"a request to another host", usual, Request(HOST, OTHER.ip), false, false},
        {"a request to another host, where anything teaches", anything, Request(HOST, OTHER.ip), false, true},
        {"a reply to us that nobody asked for", usual, Reply(HOST, OWN), false, true},
        {"a reply for all to see", usual, InFrame(Reply(HOST, OTHER), HOST.mac), false, false},
        {"an announcement", usual, Gratuitous(HOST), false, false},
        {"an announcement, where anything teaches", anything, Gratuitous(HOST), false, true},
        {"an announcement, on an interface that drops them", noAnnouncements, Gratuitous(HOST), false, false},
        {"an announcement, on a device that drops them", noneAnywhere, Gratuitous(HOST), false, false},
    };
    for (const auto &test : cases) {
        Device device;
        Port port = device.AddInterface({.address = OWN.ip + "/24", .mac = OWN.mac});
        device.Pass(30s);
        port.TakeSent();
        device.Run([&](ARP_COMP_CB *ctx) {
            test.settings(*ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), *ARP_VR_SearchOrCreateVrNode(0, ctx));
        });
        port.Receive(test.packet);
        EXPECT_EQ(!port.TakeSent().empty(), test.isAnswered) << test.what;
        EXPECT_EQ(device.Entry(HOST.ip) != nullptr, test.isLearnt) << test.what;
    }
}

TEST_F(Resolution, TakesFromATunnelOnlyWhatEndsHere)
{
    constexpr uint16_t TUNNEL = 14, TUNNEL6 = 21;
    constexpr uint8_t VXLAN4 = 39, VXLAN6 = 42, OTHER_KIND = 5;
    device.Run([](ARP_COMP_CB *ctx) {
        ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(0, ctx);
        vr->EvnCacheDis = 1;
        vr->VtepIP = Ip("203.0.113.1");
        vr->VtepIPv6[15] = 1;
    });
    const auto end = [](uint8_t kind, uint8_t last) {
        return board::Record().U8(8, kind).U32(16, 1).Raw(28, {203, 0, 113, last});
    };
    const auto end6 = [](uint8_t last) { return board::Record().U8(8, VXLAN6).U32(16, 1).U8(55, last); };
    const struct {
        uint16_t record;
        size_t size;
        board::Record tunnel;
        bool isAnswered;
    } cases[] = {{TUNNEL, 52, end(VXLAN4, 1), true},
                 {TUNNEL, 52, end(VXLAN4, 2), false},
                 {TUNNEL, 52, end(OTHER_KIND, 2), true},
                 {TUNNEL6, 84, end6(1), true},
                 {TUNNEL6, 84, end6(2), false}};
    for (const auto &test : cases) {
        port.Queue(Request(HOST, OWN.ip)).AddLink(test.record, test.size, test.tunnel);
        board::Run();
        EXPECT_EQ(port.TakeSent().size(), test.isAnswered) << &test - cases;
    }
}

TEST_F(Resolution, FindsAHostAgainBehindAnotherInterface)
{
    Port elsewhere = device.AddInterface({.address = "192.0.2.2/24", .mac = "02:00:00:00:00:02"});
    port.Receive(Request(HOST, OWN.ip));
    elsewhere.Receive(Request(HOST, "192.0.2.2"));
    device.Run([&](ARP_COMP_CB *ctx) {
        EXPECT_EQ(ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->ArpDynNum, 0u);
        EXPECT_EQ(ARP_IFNET_GetIfByIfIndex(elsewhere.ifIndex, ctx)->ArpDynNum, 1u);
    });
}

TEST_F(Resolution, FollowsAHostToItsNewMac)
{
    const std::string newMac = "02:00:00:00:00:77";
    port.Receive(Request(HOST, OWN.ip));
    device.Pass(1s);
    port.Receive(Gratuitous({HOST.ip, newMac}));
    EXPECT_EQ(Entry(HOST.ip), newMac);
    device.Pass(1s);
    port.Receive(Request(HOST, OWN.ip));
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);
}

/// What happens to a silent host, in seconds from now.
std::string Fate(Resolution &test, const Host &host)
{
    std::string fate;
    for (int second = 1; second < 1000; second++) {
        test.device.Pass(1s);
        for (const Packet &question : test.port.TakeSent()) {
            fate += std::to_string(second) + (question == Asks(host.ip, host.mac) ? " asked, "
                                              : question == Asks(host.ip)         ? " everybody asked, "
                                                                                  : " ?, ");
        }
        if (test.Entry(host.ip) == "none") {
            return fate + std::to_string(second) + " forgotten";
        }
    }
    return fate + "kept";
}

TEST_F(Resolution, ProbesASilentHostThreeTimesAndForgetsIt)
{
    port.Receive(Request(HOST, OWN.ip));
    device.Pass(200s);
    port.Receive(Request(HOST, OWN.ip));  // heard of in between
    port.TakeSent();
    EXPECT_EQ(Fate(*this, HOST), "285 asked, 290 asked, 295 everybody asked, 300 forgotten");
}

TEST_F(Resolution, ForgetsASilentHostThatWasLearntWhileMemoryWasShort)
{
    device.Refuse({.call = "ZEL_Malloc_F", .times = board::ALWAYS});  // the entry itself comes from elsewhere
    port.Receive(Request(HOST, OWN.ip));
    device.Allow();
    port.TakeSent();
    EXPECT_EQ(Fate(*this, HOST), "285 asked, 290 asked, 295 everybody asked, 300 forgotten");
}

TEST_F(Resolution, KeepsAHostThatAnswers)
{
    port.Receive(Request(HOST, OWN.ip));
    port.TakeSent();
    for (int second = 0; second < 1000; second++) {
        device.Pass(1s);
        for (const Packet &question : port.TakeSent()) {
            EXPECT_EQ(question, Asks(HOST.ip, HOST.mac));
            port.Receive(Reply(HOST, OWN));
        }
    }
    EXPECT_EQ(Entry(HOST.ip), HOST.mac);
}

TEST_F(Resolution, LetsHostsRestWhileTheBoardIsLoaded)
{
    port.Receive(Request(HOST, OWN.ip));
    port.TakeSent();
    board::TellCpuLevel(device, 4);
    EXPECT_EQ(Fate(*this, HOST), "kept");
    board::TellCpuLevel(device, 1);
    EXPECT_NE(Fate(*this, HOST), "kept");
}

TEST_F(Resolution, ProbesShortLivedHostsAfterTenDelaysWhateverTheLoad)
{
    device.place.cpuLoad = 85;
    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->detect.ArpExpireTime = 20; });
    port.Receive(Request(HOST, OWN.ip));
    port.TakeSent();
    EXPECT_EQ(Fate(*this, HOST), "55 asked, 60 asked, 65 everybody asked, 70 forgotten");
}

TEST_F(Resolution, AsksForAMissingAddressAsOftenAsItsKindWants)
{
    constexpr uint8_t USUAL = 0, ALWAYS = 1, ONCE_MORE = 2;
    const std::pair<uint8_t, std::string> kinds[] = {{USUAL, "1000"}, {ALWAYS, "1111"}, {ONCE_MORE, "1100"}};
    for (const auto &[kind, expected] : kinds) {
        std::string asked;
        for (int i = 0; i < 4; i++) {
            Miss(HOST.ip, kind);
            asked += std::to_string(port.TakeSent().size());
        }
        EXPECT_EQ(asked, expected) << int{kind};
        device.Pass(60s);
    }
    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->SubIfVlanType = 2; });
    Miss(HOST.ip);
    EXPECT_EQ(port.TakeSent(), Packets{});  // its VLANs would all hear it
    EXPECT_EQ(Entry(HOST.ip), "asked");
}

TEST_F(Resolution, AnswersOneEndOfALayer2VpnForTheOther)
{
    const std::string remote = "192.0.2.9";
    const struct {
        const char *what;
        ARP_IF_CE_LOCAL ends;
        std::string asks;
        bool isAnswered;
    } cases[] = {
        {"for the remote end", {.configured = ARP_CE_HAS_IP, .RemoteCeIp = Ip(remote)}, remote, true},
        {"for another address", {.configured = ARP_CE_HAS_IP, .RemoteCeIp = Ip(remote)}, OTHER.ip, false},
        {"for any while the remote end is unknown", {.configured = ARP_CE_HAS_IP}, OTHER.ip, true},
        {"an announcement", {.configured = ARP_CE_HAS_IP}, HOST.ip, false},
        {"for the remote end when the local one is unknown", {.RemoteCeIp = Ip(remote)}, remote, true},
        {"for any when both are unknown", {}, OTHER.ip, false},
    };
    for (const auto &test : cases) {
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_IF_CE_LOCAL *ce = ARP_IFNET_GetOrCreateCeLocal(ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), ctx);
            *ce = test.ends;
            ce->IpInterworking = ARP_CE_INTERWORKING;
            ce->LocalCeIp = Ip(HOST.ip);
        });
        const Packets answer{
            {.operation = 2, .sender = {test.asks, OWN.mac}, .target = HOST, .from = OWN.mac, .to = HOST.mac}};
        EXPECT_EQ(Received(Request(HOST, test.asks)), test.isAnswered ? answer : Packets{}) << test.what;
        EXPECT_EQ(Entry(HOST.ip), HOST.mac);
    }
}

TEST_F(Resolution, WaitsLongerForAnAddressThatKeepsMissing)
{
    std::vector<int> lives;
    for (int i = 0; i < 16; i++) {
        Miss(HOST.ip);
        EXPECT_EQ(port.TakeSent(), Packets{Asks(HOST.ip)});
        Miss(HOST.ip);  // asked for already
        EXPECT_EQ(port.TakeSent(), Packets{});
        int life = 0;
        for (; Entry(HOST.ip) == "asked"; life++) {
            device.Pass(1s);
        }
        lives.push_back(life);
    }
    EXPECT_EQ(lives, (std::vector<int>{3, 3, 3, 5, 10, 15, 20, 25, 30, 35, 40, 45, 50, 55, 60, 60}));
    Miss(HOST.ip);
    port.Receive(Reply(HOST, OWN));
    device.Run([&](ARP_COMP_CB *ctx) { EXPECT_EQ(ctx->miss->penalties.count, 0u); });
}

TEST_F(Resolution, HoldsNobodyToBlameWhileItCannotAsk)
{
    for (const bool isListed : {false, true}) {
        SCOPED_TRACE(isListed ? "at a constant rate" : "at once");
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(0, ctx);
            vr->constSendRate = 10;
            ARP_ConstantSend_SetEnable(vr, isListed, ctx);
        });
        port.Receive(Request(HOST, OWN.ip));
        device.Refuse({.call = "MBUF_TokenAlloc_fl", .times = board::ALWAYS});
        for (int minute = 0; minute < 20; minute++) {
            Miss(OTHER.ip);
            device.Pass(1min);
        }
        EXPECT_EQ(Entry(HOST.ip), HOST.mac);
        port.TakeSent();
        device.Allow();
        device.Pass(2s);
        EXPECT_EQ(port.TakeSent(), Packets{Asks(HOST.ip, HOST.mac)});
        Miss(OTHER.ip);
        device.Pass(4s);
        EXPECT_EQ(Entry(OTHER.ip), "none") << "the misses before are not held against it";
        device.Pass(1min);
        EXPECT_EQ(Entry(HOST.ip), "none") << "silent after all";
        port.TakeSent();
    }
}

TEST_F(Resolution, SpreadsRequestsFurtherWhereManyVlansEnd)
{
    constexpr uint32_t MAIN = 900;
    const struct {
        uint16_t vlanPairs;
        uint8_t step;
        std::vector<uint32_t> waits;  // after the first three, to the longest
    } cases[] = {{3072, 20, {5, 25, 45, 60, 60}},
                 {3073, 5, {5, 20, 35, 50, 65, 80, 95, 110, 125, 140, 155, 170, 180, 180}},
                 {3073, 70, {5, 75, 145, 180, 180}}};
    uint32_t subIf = 100;
    for (const auto &test : cases) {
        device.AddInterface({.address = "", .ifIndex = ++subIf});
        device.Management().Create(ARP_SETTING_SUB_QINQ, board::Record()
                                                             .U32(4, subIf)
                                                             .U16(12, 1)
                                                             .U16(14, 1)
                                                             .U16(16, 1)
                                                             .U16(18, test.vlanPairs)
                                                             .U32(24, MAIN + subIf)
                                                             .U8(28, 0));
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(subIf, ctx);
            ifnet->MissAmerStep = test.step;
            std::vector<uint32_t> waits;
            for (size_t i = 0; i < 3 + test.waits.size(); i++) {
                waits.push_back(ARP_MISS_Amer_GetMissAmerceTime(ifnet, 1, ctx));
            }
            waits.erase(waits.begin(), waits.begin() + 3);
            EXPECT_EQ(waits, test.waits) << test.vlanPairs << ", " << int{test.step};
        });
    }
}

TEST_F(Resolution, RemembersOnlySoManyMissingAddresses)
{
    constexpr uint32_t MAXIMUM = 131072, FIRST = 0x0A000001;
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
        for (uint32_t i = 0; i <= MAXIMUM; i++) {
            ARP_MISS_Amer_GetMissAmerceTime(ifnet, FIRST + i, ctx);
        }
        EXPECT_EQ(ctx->miss->penalties.count, MAXIMUM);
        EXPECT_FALSE(ARP_MISS_Amer_LookupNode(ifnet, FIRST, ctx));
        EXPECT_TRUE(ARP_MISS_Amer_LookupNode(ifnet, FIRST + 1, ctx));
    });
    device.ExpectCleanEnd();
}

TEST_F(Resolution, CountsEveryRefusalUnderItsOwnCode)
{
    const auto withCode = [](uint16_t operation) {
        Packet packet = Request(HOST, OWN.ip);
        packet.operation = operation;
        return packet;
    };
    const struct {
        Packet packet;
        uint32_t counter;
    } cases[] = {
        {withCode(3), ARP_PKT_STAT_CHKHEAD},
        {Request({HOST.ip, BROADCAST}, OWN.ip), ARP_PKT_STAT_CHKSRCMAC},
        {Request({HOST.ip, OWN.mac}, OWN.ip), ARP_PKT_STAT_CHKSRCMAC},
        {Request({"127.0.0.1", HOST.mac}, OWN.ip), ARP_PKT_STAT_CHKIP},
        {Request({"192.0.2.255", HOST.mac}, OWN.ip), ARP_PKT_STAT_IPNETORBROADCAST},
        {Request({"198.51.100.7", HOST.mac}, OWN.ip), ARP_PKT_STAT_IPNOTSAMENET},
        {Request({OWN.ip, HOST.mac}, OWN.ip), ARP_PKT_STAT_IPCONFLICT},
        {InFrame(Request(HOST, OWN.ip), HOST.mac, OTHER.mac), ARP_PKT_STAT_CHKMACVAL},
    };
    for (const auto &[packet, counter] : cases) {
        const ARP_PKT_STAT before = device.Context()->stat->pkt;
        const bool isDefended = counter == ARP_PKT_STAT_IPCONFLICT;
        EXPECT_EQ(Received(packet).size(), isDefended) << packet;
        EXPECT_EQ(Entry(packet.sender.ip), packet.sender.ip == OWN.ip ? OWN.mac : "none") << packet;
        for (uint32_t i = ARP_PKT_STAT_MALLOCALL; i < ARP_PKT_STAT_SNDGRATIS; i++) {
            EXPECT_EQ(device.Context()->stat->pkt.counter[i] - before.counter[i], i == counter) << packet << ", " << i;
        }
    }
}

}  // namespace

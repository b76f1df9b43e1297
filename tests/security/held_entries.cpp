/*
 * Checks how a known ARP entry holds out against packets that claim its address with another MAC
 * or from another VLAN, along with strict learning, packet counts and the peers that a whitelist
 * protects. Most tests build a Held, which teaches the device HOST and lets the entry settle; then
 * THIEF sends rival claims. Mac() reads the outcome from the table and AskedAt() from the requests
 * that left. AskedAt() also empties the queue, so the order of calls decides which step a request
 * is counted for. Probes, waits and ageing run on the time that Device::Pass lets go by.
 */
#include "diagnostics/show_security.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_sec_table.h"
#include "security/guards.h"
#include "security/strict_learning.h"
#include "table/arp_bas_vr.h"

namespace {

using board::Record;
using lab::Device, lab::Guard, lab::GUARDS, lab::Host, lab::Port;
using namespace std::chrono_literals;

// THIEF claims HOST's address with another MAC. It copies HOST.ip, so HOST has to stay in front of
// it in this declaration.
const Host OWN{"192.0.2.1", "02:00:00:00:00:01"}, HOST{"192.0.2.7", "02:00:00:00:00:07"},
    THIEF{HOST.ip, "02:00:00:00:00:66"};

/// A device that knows HOST, on an interface that holds on to it.
struct Held {
    // The order of the members matters: initializers run from top to bottom, port needs device,
    // and ifnet needs both. ifnet refers to the device's own interface node, so tests can change
    // modes on it without going through management.
    Device device;
    Port port = device.AddInterface();
    ARP_IFNET &ifnet = *device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx); });

    explicit Held(uint8_t fix = ARP_FIX_OFF, uint32_t productType = 0)
        : device({.productType = productType, .partners = {ARP_COMP_TYPE_FES}})
    {
        port.Receive(lab::Request(HOST, OWN.ip));
        Device::Pass(2min);  // a new entry doesn't change at once
        // Set after HOST is learnt, so that the mode guards an entry instead of deciding whether
        // there is one.
        ifnet.ArpFixType = fix;
        port.TakeSent();
    }

    std::string Mac()
    {
        const ARP_TBL_ENTRY *entry = device.Entry(HOST.ip);
        return entry ? lab::Text(entry->MacAddr) : "none";
    }

    /// Requests of our own that left.
    std::vector<std::string> AskedAt()
    {
        // Collects the Ethernet destination, which tells a probe to one MAC from a broadcast.
        // TakeSent empties the queue, so a second call without new packets returns nothing, and
        // replies are thrown away with it.
        std::vector<std::string> macs;
        for (const lab::Packet &packet : port.TakeSent()) {
            if (packet.operation == 1) {
                macs.push_back(packet.to);
            }
        }
        return macs;
    }
};

TEST(HeldEntries, ChangeAsFarAsTheInterfaceAllows)
{
    // Under ARP_FIX_SEND_ACK a request or an announcement of THIEF leaves the entry alone for now,
    // but a reply changes it at once. In the row with 9, HOST itself answers, so there is nothing
    // to change.
    const struct {
        uint8_t fix;
        lab::Packet packet;
        std::string mac;
    } cases[] = {
        {ARP_FIX_OFF, lab::Request(THIEF, OWN.ip), THIEF.mac},
        {ARP_FIX_ALL, lab::Request(THIEF, OWN.ip), HOST.mac},
        {ARP_FIX_MAC, lab::Request(THIEF, OWN.ip), HOST.mac},
        {ARP_FIX_SEND_ACK, lab::Request(THIEF, OWN.ip), HOST.mac},
        {ARP_FIX_SEND_ACK, lab::Gratuitous(THIEF), HOST.mac},
        {ARP_FIX_SEND_ACK, lab::Reply(THIEF, OWN), THIEF.mac},
        {9, lab::Reply(HOST, OWN), HOST.mac},
    };
    for (const auto &test : cases) {
        Held held(test.fix);
        held.port.Receive(test.packet);
        EXPECT_EQ(held.Mac(), test.mac) << int{test.fix} << " " << test.packet;
    }
}

TEST(HeldEntries, ProbeTheOldHostAndThenTheNewOne)
{
    Held held(ARP_FIX_SEND_ACK);
    held.port.Receive(lab::Request(THIEF, OWN.ip));
    // The second claim asks the old MAC again but joins the same wait, hence two probes and a
    // count of 1.
    held.port.Receive(lab::Request(THIEF, OWN.ip));
    EXPECT_EQ(held.AskedAt(), (std::vector<std::string>{HOST.mac, HOST.mac}));
    EXPECT_EQ(held.device.Context()->secTable->waitAcks.count, 1u);
    // Four seconds without an answer from HOST turn the question to THIEF's MAC; four more without
    // one from there end the wait, and nothing else is asked.
    Device::Pass(4s);
    EXPECT_EQ(held.AskedAt(), std::vector<std::string>{THIEF.mac});
    Device::Pass(4s);
    EXPECT_EQ(held.AskedAt(), std::vector<std::string>{});
    EXPECT_EQ(held.device.Context()->secTable->waitAcks.count, 0u);

    held.port.Receive(lab::Request(THIEF, OWN.ip));
    held.port.Receive(lab::Reply(THIEF, OWN));
    EXPECT_EQ(held.Mac(), THIEF.mac);
    EXPECT_EQ(held.device.Context()->secTable->waitAcks.count, 0u);
    held.device.ExpectCleanEnd();
}

TEST(HeldEntries, GoToANewMacThoughSomebodyClaimsAddressesAllTheTime)
{
    Held held(ARP_FIX_SEND_ACK);
    const Host victim{"192.0.2.8", "02:00:00:00:00:08"};
    held.port.Receive(lab::Request(victim, OWN.ip));
    Device::Pass(2min);
    // Sends 600 claims on the victim's address, each from a MAC of its own: i = 599 gives the last
    // bytes 2 and 87, since 599 = 2 * 256 + 87. If these crowded out other waits, HOST's change of
    // MAC would get lost.
    const auto flood = [&] {
        for (int i = 0; i < 600; i++) {
            const ARP_MAC mac{{2, 0, 0, 1, static_cast<uint8_t>(i / 256), static_cast<uint8_t>(i % 256)}};
            held.port.Receive(lab::Request({victim.ip, lab::Text(mac)}, OWN.ip));
        }
    };
    flood();
    held.port.Receive(lab::Request(THIEF, OWN.ip));  // the host's new MAC
    for (int second = 0; second < 10; second++) {
        flood();
        for (const lab::Packet &asked : held.port.TakeSent()) {
            // Plays both hosts. The victim answers what is sent to its old MAC and so keeps its
            // entry. HOST's new MAC answers questions for its address that go elsewhere than to
            // the old MAC, which itself stays silent.
            const bool isForNew = asked.operation == 1 && asked.to != HOST.mac && asked.to != victim.mac;
            if (asked.operation == 1 && asked.target.ip == victim.ip && asked.to == victim.mac) {
                held.port.Receive(lab::Reply(victim, OWN));
            } else if (isForNew && asked.target.ip == HOST.ip) {
                held.port.Receive(lab::Reply(THIEF, OWN));
            }
        }
        Device::Pass(1s);
    }
    EXPECT_EQ(held.Mac(), THIEF.mac);
    EXPECT_EQ(lab::Text(held.device.Entry(victim.ip)->MacAddr), victim.mac);
}

TEST(StrictLearning, BelievesOnlyAnswers)
{
    constexpr uint8_t ON = 2;
    Held held(ARP_FIX_OFF);
    // Turned on after Held is built, because Held teaches the device HOST with a request, and
    // strict learning takes none from a stranger, as the next lines show.
    held.ifnet.ArpStrictLearn = ON;
    const Host stranger{"192.0.2.9", "02:00:00:00:00:09"};
    held.port.Receive(lab::Request(stranger, OWN.ip));
    EXPECT_EQ(held.device.Entry(stranger.ip), nullptr);

    held.port.TakeSent();
    held.port.Receive(lab::Request(THIEF, OWN.ip));  // known, but elsewhere: asked back
    EXPECT_EQ(held.Mac(), HOST.mac);
    EXPECT_EQ(held.AskedAt(), std::vector<std::string>{lab::BROADCAST});
    held.port.Receive(lab::Reply(THIEF, OWN));
    EXPECT_EQ(held.Mac(), THIEF.mac);
}

TEST(StrictLearning, DependsOnThePacketAndTheProduct)
{
    constexpr uint32_t USUAL = 0, ANNOUNCEMENTS_LIE = 2;
    constexpr uint8_t OFF = 1, ON = 2, AS_THE_ROUTER = 3;
    constexpr uint32_t TARGET = 1, SENDER = 2;
    // A sender of TARGET equals the target, which makes the packet an announcement. Mode 3 follows
    // SysLearnStrict of the virtual router: 0 learns, 1 refuses. On product type 2 an announcement
    // sent as a reply is refused, where the usual product gives ARP_STRICT_ANSWERS_ONLY.
    const struct {
        uint32_t product;
        uint8_t mode, routerMode;
        uint16_t operation;
        uint32_t sender;
        uint32_t verdict;
    } cases[] = {
        {USUAL, OFF, 1, ARP_OP_REQUEST, SENDER, ARP_STRICT_LEARN},
        {USUAL, AS_THE_ROUTER, 0, ARP_OP_REQUEST, SENDER, ARP_STRICT_LEARN},
        {USUAL, AS_THE_ROUTER, 1, ARP_OP_REQUEST, SENDER, ARP_STRICT_REFUSE},
        {USUAL, ON, 0, ARP_OP_REQUEST, TARGET, ARP_STRICT_REFUSE},
        {USUAL, ON, 0, ARP_OP_REPLY, SENDER, ARP_STRICT_ANSWERS_ONLY},
        {USUAL, ON, 0, ARP_OP_REPLY, TARGET, ARP_STRICT_ANSWERS_ONLY},
        {ANNOUNCEMENTS_LIE, ON, 0, ARP_OP_REPLY, SENDER, ARP_STRICT_ANSWERS_ONLY},
        {ANNOUNCEMENTS_LIE, ON, 0, ARP_OP_REPLY, TARGET, ARP_STRICT_REFUSE},
    };
    for (const auto &test : cases) {
        Held held(ARP_FIX_OFF, test.product);
        held.ifnet.ArpStrictLearn = test.mode;
        const ARP_PKT_HDR packet{.usOpCode = test.operation, .uiSrcIp = test.sender, .uiDstIp = TARGET};
        const uint32_t verdict = held.device.Run([&](ARP_COMP_CB *ctx) {
            ARP_VR_GetVrNode(0, ctx)->SysLearnStrict = test.routerMode;
            return ARP_SEC_PROTOCOL_CheckStrictLearn(&packet, &held.ifnet, ctx);
        });
        EXPECT_EQ(verdict, test.verdict) << &test - cases;
    }
}

TEST(Hosts, OfAnotherVlanThanTheInterfaceEndsAreNotLearntOnSomeProducts)
{
    constexpr uint32_t CHECKS = 2, ANY = 1;
    // With the check on, tag 100 takes VLAN 100 and not 200, while tag 1 takes 200 as well.
    // Product type 0 doesn't compare them.
    const struct {
        uint32_t product;
        uint16_t tag, vlan;
        uint32_t isLearnt;
    } cases[] = {{CHECKS, 100, 100, 1}, {CHECKS, 100, 200, 0}, {CHECKS, ANY, 200, 1}, {0, 100, 200, 1}};
    for (const auto &test : cases) {
        Held held(ARP_FIX_OFF, test.product);
        ARP_IF_ETH_TAG tag{.EthLinkType = 0, .EthPVid = test.tag};
        held.ifnet.ethTag = &tag;
        held.device.Run([&](ARP_COMP_CB *ctx) {
            EXPECT_EQ(ARP_SEC_PUB_CheckIfnetEthTag(&held.ifnet, test.vlan, ctx), test.isLearnt) << test.vlan;
        });
        // tag is declared after held and so destroyed before it. The pointer has to go first, or
        // the device would be taken down with a dangling one.
        held.ifnet.ethTag = nullptr;
    }
}

TEST(StrictLearning, ProbesOnceAMinuteWhereTheOldHostMustAgree)
{
    constexpr uint8_t ON = 2;
    Held held(ARP_FIX_SEND_ACK);
    held.ifnet.ArpStrictLearn = ON;
    const auto asks = [&] {
        held.port.Receive(lab::Request(THIEF, OWN.ip));
        const size_t count = held.AskedAt().size();
        // HOST's answer closes the round, so that it keeps its entry and the next round starts
        // from the same state.
        held.port.Receive(lab::Reply(HOST, OWN));
        return count;
    };
    EXPECT_EQ(asks(), 1u);
    // 58 seconds after the first probe a new claim, by request or announcement, sets off none; 3
    // more make it 61, past the minute, and the next claim is probed again.
    Device::Pass(58s);
    EXPECT_EQ(asks(), 0u);
    held.port.Receive(lab::Gratuitous(THIEF));
    EXPECT_EQ(held.AskedAt().size(), 0u);
    EXPECT_EQ(held.Mac(), HOST.mac);
    Device::Pass(3s);
    EXPECT_EQ(asks(), 1u);
}

TEST(HeldEntries, GoToANewMacWhenTheOldOneIsSilentAndNeverBefore)
{
    const lab::Packet claims[] = {lab::Request(THIEF, OWN.ip),
                                  lab::Gratuitous(THIEF),
                                  lab::Reply(THIEF, OWN),
                                  {.operation = ARP_OP_REPLY, .sender = THIEF, .target = THIEF}};
    for (const Guard &guard : GUARDS) {
        for (const lab::Packet &claim : claims) {
            for (const bool isAlive : {false, true}) {
                Held held;
                held.device.Management().Set(ARP_SETTING_IF_SECURITY, guard.On(held.port.ifIndex));
                held.port.Receive(claim);
                int seconds = 0;
                // Ends early once the MAC changes, so seconds tells how long the entry held. With
                // the old host silent that must be 10 at most; with it alive the entry has to last
                // all 300.
                for (; seconds < 300 && held.Mac() == HOST.mac; seconds++) {
                    for (const std::string &to : held.AskedAt()) {
                        if (to != HOST.mac) {  // whoever hears the question
                            held.port.Receive(lab::Reply(THIEF, OWN));
                        }
                        if (isAlive) {
                            held.port.Receive(lab::Reply(THIEF, OWN));  // a forger is quicker, whether asked or not
                            held.port.Receive(lab::Reply(HOST, OWN));
                        }
                    }
                    if (isAlive) {
                        held.port.Receive(seconds % 2 ? claim : lab::Reply(THIEF, OWN));
                    }
                    Device::Pass(1s);
                }
                EXPECT_EQ(held.Mac(), isAlive ? HOST.mac : THIEF.mac) << guard.name << ": " << claim;
                EXPECT_TRUE(isAlive || seconds <= 10) << guard.name << ": " << claim << " after " << seconds;
            }
        }
    }
}

TEST(HeldEntries, FollowAHostIntoAnotherVlanOfTheInterface)
{
    constexpr uint16_t SUPER = 10, VLANS[] = {20, 30}, FLOOD_LINK = 3;
    constexpr uint32_t PORTS[] = {101, 102};
    for (const Guard &guard : GUARDS) {
        Device device;
        Port vlanIf = device.AddInterface({.phyType = ARP_IF_VLANIF});
        device.Management().Create(ARP_SETTING_VLANIF, lab::settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = SUPER});
        device.Management().Create(ARP_SETTING_SUPER_VLAN,
                                   lab::settings::SuperVlan{.vlan = SUPER, .subVlans = {20, 30}});
        for (int i = 0; i < 2; i++) {
            device.AddInterface({.address = "", .ifIndex = PORTS[i]});
            device.interfaces.JoinVlan(PORTS[i], VLANS[i], ARP_PV_FORWARDING);
        }
        // Has a packet arrive by the super VLAN's interface while its buffer names the sub-VLAN
        // and port: place 0 is VLAN 20 at port 101, place 1 is VLAN 30 at port 102.
        const auto say = [&](int place, const lab::Packet &packet) {
            board::Packet &buffer = vlanIf.Queue(packet);
            buffer.Common().vlanOrBdId = VLANS[place];
            buffer.info[MBUF_INFO_LINK].U32(20, PORTS[place]);
            board::Run();
        };
        say(0, lab::Request(HOST, OWN.ip));
        ASSERT_EQ(device.Entry(HOST.ip)->BridgeID, VLANS[0]);
        device.Management().Set(ARP_SETTING_IF_SECURITY, guard.On(vlanIf.ifIndex));
        Device::Pass(2min);
        device.Part<board::Packets>().TakeSent();
        say(1, lab::Request(HOST, OWN.ip));
        for (int second = 0; second < 10; second++) {
            for (const board::Packet &asked : device.Part<board::Packets>().TakeSent()) {
                const Record flood = asked.Link(FLOOD_LINK);
                // HOST sits in VLAN 30 now and hears just what floods there. VLAN 0 in the link
                // stands for a flood that is not limited to one of them, so a probe sent to VLAN
                // 20 alone gets no answer.
                if (!flood.empty() && (flood.U16(8) == 0 || flood.U16(8) == VLANS[1])) {
                    say(1, lab::Reply(HOST, OWN));
                }
            }
            Device::Pass(1s);
        }
        ASSERT_TRUE(device.Entry(HOST.ip)) << guard.name;
        EXPECT_EQ(device.Entry(HOST.ip)->BridgeID, VLANS[1]) << guard.name;
    }
}

TEST(StrictLearning, KeepsAReplyBackWhileTheHostIsProbed)
{
    constexpr uint8_t ON = 2;
    const auto start = [](Held &held) {
        held.ifnet.ArpStrictLearn = ON;
        held.ifnet.replyStrict = 1;
        held.port.Receive(lab::Reply(THIEF, OWN));
        EXPECT_EQ(held.Mac(), HOST.mac);  // nobody asked
        // Waits for the device's own check of the entry, which shows as a nonzero AskTimes. The
        // reply before it was ignored; one that comes during the check is kept back, and the MAC
        // stays for now.
        for (int second = 0; second < 1200 && held.device.Entry(HOST.ip)->AskTimes == 0; second++) {
            Device::Pass(1s);
        }
        held.port.Receive(lab::Reply(THIEF, OWN));
        EXPECT_EQ(held.Mac(), HOST.mac);
    };
    Held silent(ARP_FIX_OFF);
    start(silent);
    const std::vector<std::string> arguments = {std::to_string(silent.port.ifIndex), HOST.ip};
    EXPECT_NE(silent.device.Show(ARP_MNT_tblProbeCacheInfo, arguments)[0].find("0200-0000-0066"), std::string::npos);
    // Nobody answers for HOST, so the kept reply wins within 6 seconds and leaves the cache. In
    // the next case HOST's answer beats it.
    Device::Pass(6s);
    EXPECT_EQ(silent.Mac(), THIEF.mac);
    EXPECT_EQ(silent.device.Show(ARP_MNT_tblProbeCacheInfo, arguments)[0], "Info: No data.\r\n\r\n");

    Held alive(ARP_FIX_OFF);
    start(alive);
    alive.port.Receive(lab::Reply(HOST, OWN));
    Device::Pass(6s);
    EXPECT_EQ(alive.Mac(), HOST.mac);
    alive.device.ExpectCleanEnd();

    constexpr uint16_t IN_USE = 40;
    Held busy(ARP_FIX_OFF);
    start(busy);
    busy.device.Notice(IN_USE, lab::Wire().U32(lab::Ip(HOST.ip)).U32(busy.port.ifIndex).U32(0).U32(0));
    Device::Pass(1s);
    busy.port.Receive(lab::Request(THIEF, OWN.ip));  // has the host asked again
    EXPECT_EQ(busy.Mac(), HOST.mac);
}

TEST(VirtualRouter, CountsItsPackets)
{
    Device device;
    Port port = device.AddInterface();
    const auto &counted = device.Run([](ARP_COMP_CB *ctx) { return ARP_VR_SearchOrCreateVrNode(0, ctx); })->arpStat;
    port.Receive(lab::Request(HOST, OWN.ip));
    port.Receive(lab::Reply(HOST, OWN));
    const std::pair<uint32_t, uint32_t> expected[] = {
        {ARP_SEC_STAT_RCV, 2},       {ARP_SEC_STAT_RCV_REQUEST, 1}, {ARP_SEC_STAT_RCV_REPLY, 1},
        {ARP_SEC_STAT_SND_REPLY, 1}, {ARP_SEC_STAT_LEARNT, 1},      {ARP_SEC_STAT_DROP, 0},
    };
    // Kinds start at 1 and the array at 0, hence kind - 1. Two packets come in, the request is
    // answered with one reply, and HOST is learnt once because its reply confirms the same MAC.
    for (const auto &[kind, count] : expected) {
        EXPECT_EQ(counted[kind - 1], count) << kind;
    }
}

TEST(Whitelist, KeepsSilentPeersAsLongAsOneNamesThem)
{
    const auto peer = [](uint32_t vrId, uint32_t index) {
        return Record().U32(0, vrId).U32(4, index).U32(8, lab::Ip(HOST.ip));
    };
    Held held(ARP_FIX_OFF);
    held.port.Receive(lab::Request({"192.0.2.8", "02:00:00:00:00:08"}, OWN.ip));
    held.device.Management().Create(ARP_SETTING_PEER, peer(3, 1));
    held.device.Management().Create(ARP_SETTING_PEER, peer(0, 2));
    held.device.Management().Delete(ARP_SETTING_PEER, peer(3, 1));
    Device::Pass(60min);
    EXPECT_EQ(held.Mac(), HOST.mac);
    EXPECT_EQ(held.device.Entry("192.0.2.8"), nullptr);
    held.device.Management().Delete(ARP_SETTING_PEER, peer(0, 2));
    Device::Pass(60min);
    EXPECT_EQ(held.Mac(), "none");
    held.device.ExpectCleanEnd();
}

TEST(Whitelist, LetsPeersOntoAFullInterface)
{
    constexpr uint32_t OTHER_VR = 3;
    Held held(ARP_FIX_OFF);
    held.device.Management().Create(ARP_SETTING_IF_LIMIT, Record().U32(0, held.port.ifIndex).U32(4, 1).U32(20, 0));
    const auto isLearnt = [&](const std::string &ip) {
        held.port.Receive(lab::Request({ip, "02:00:00:00:00:09"}, OWN.ip));
        return held.device.Entry(ip) != nullptr;
    };
    EXPECT_FALSE(isLearnt("192.0.2.9"));
    held.device.Management().Create(ARP_SETTING_PEER, Record().U32(0, OTHER_VR).U32(4, 1).U32(8, lab::Ip("192.0.2.9")));
    EXPECT_TRUE(isLearnt("192.0.2.9"));
    EXPECT_FALSE(isLearnt("192.0.2.10"));
}

TEST(Whitelist, IsShownInPages)
{
    Device device;
    // Created from 25 down to 1, yet listed by rising index: the first page ends at 20 and the
    // second runs from 21 to 25.
    for (uint32_t index = 25; index > 0; index--) {
        device.Management().Create(ARP_SETTING_PEER, Record().U32(0, 0).U32(4, index).U32(8, lab::Ip("192.0.2.7")));
    }
    const std::vector<std::string> pages = device.Show(ARP_MNT_WhitelistInfo);
    ASSERT_EQ(pages.size(), 2u);
    EXPECT_TRUE(pages[0].ends_with("  192.0.2.7                  0          20\n")) << pages[0];
    EXPECT_TRUE(pages[1].starts_with("  192.0.2.7                  0          21\n")) << pages[1];
    EXPECT_TRUE(pages[1].ends_with(" 25\n\r\n")) << pages[1];
}

}  // namespace

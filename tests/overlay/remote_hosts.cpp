// What the host-route service tells of hosts behind other devices.

#include <algorithm>

#include "chance.h"
#include "host_distributor.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "overlay/still_local_hosts.h"
#include "overlay/vni_subscriptions.h"
#include "statistics/logs.h"
#include "table/arp_bas_vr.h"
#include "management/query_classes.h"

namespace {

using namespace lab;
using Told = HostDistributor::Told;
using Types = std::vector<int>;

// Replies share the list of types with requests, so an acknowledgement is written as 100 plus the
// type it answers. That keeps BEGIN_ACK apart from the batch message itself when a test compares
// TakeTypes() with a list or silences one of them.
constexpr int APPLY = ARP_VSTM_MSG_APPLY_SERVICE, SUBSCRIBE = ARP_VSTM_MSG_SUBSCRIBE,
              UNSUBSCRIBE = ARP_VSTM_MSG_UNSUBSCRIBE, GAP = ARP_VSTM_MSG_NOTIFY, VERIFY = ARP_VSTM_MSG_VERIFY_REQUEST,
              BEGIN_ACK = 100 + ARP_VSTM_MSG_BATCH_BEGIN, END_ACK = 100 + ARP_VSTM_MSG_BATCH_END;
// With this product type the hosts are expected with ucEvpnMode 2, otherwise with 1.
constexpr uint32_t EVPN_PRODUCT = 1;
const std::string FIRST = "192.0.2.7", SECOND = "192.0.2.8", THIRD = "192.0.2.9", FOURTH = "192.0.2.10";
const Told THERE{.mac = "02:00:00:00:00:07"};

/// A device with a bridge domain that suppresses ARP, and the service as it starts.
struct Listener : Bridge {
    // The service is taken down before the domain is configured, so the device finds nobody to ask
    // yet and a test decides when the exchange begins. The service's host list outlives the crash,
    // which is why the three hosts can be entered before it.
    explicit Listener(uint32_t productType = 0) : Bridge(productType), service(*this)
    {
        for (const std::string &ip : {FIRST, SECOND, THIRD}) {
            service.hosts[ip] = THERE;
        }
        service.Crash();
        Set({.suppress = true});
        BindVni();
    }

    void Start()
    {
        // One second is enough for the first exchange when nothing is silenced. The types seen so
        // far are then dropped, so a later TakeTypes() shows what happened after the start.
        service.Start();
        Pass(1s);
        service.TakeTypes();
    }

    /// The ends of the addresses it knows: "7 8".
    std::string Known()
    {
        std::string known;
        for (const ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(Find()->stBSuppTree)) {
            known += (known.empty() ? "" : " ") + std::to_string(host.uiHostIp & 0xFF);
        }
        return known;
    }

    const ARP_EVPN_VR &Exchange()
    {
        // This is a reference into the device's live state, so asking again after time has passed
        // shows the new values.
        return Run([](ARP_COMP_CB *ctx) { return ARP_VR_GetVrNode(0, ctx); })->vstm;
    }

    void Verify(bool on, uint32_t interval = 600)
    {
        // Verification takes two settings: the pair of components that verify each other, then the
        // switch and the interval in seconds. An interval of 0 stands for a single verification.
        Management().Set(ARP_SETTING_PARTNER_VERIFICATION,
                         board::Record().U32(0, ARP_COMP_TYPE_VSTM).U32(4, ARP_COMP_TYPE_ARP).U8(8, 1));
        Management().Set(ARP_SETTING_VERIFICATION, board::Record().U32(4, on).U32(8, interval));
        Pass(1s);
    }

    // The service is built on the Bridge part of this object, which exists by then because bases
    // are constructed before members.
    HostDistributor service;
};

TEST(RemoteHosts, AreLearntFromTheServiceAndForgottenWithTheLastReason)
{
    Listener device;
    // Whatever was sent before the service started is dropped, so the four messages below are the
    // whole of the first exchange.
    device.service.endpoint.TakeSent();
    device.service.Start();
    Device::Pass(1s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{APPLY, SUBSCRIBE, BEGIN_ACK, END_ACK}));
    const std::vector<board::Message> sent = device.service.endpoint.TakeSent();
    ASSERT_EQ(sent.size(), 4u);
    // The first field is the length of the whole message: a header of 20 bytes and a block of 4 +
    // 16 make 40. A block's own length leaves out its first 4 bytes. The subscription below has 20
    // bytes of block data and so comes to 20 + 4 + 20 = 44.
    const Wire head = Wire().U16(40).U8(0).U8(12).U32(0).U16(7).U16(0).U32(0).U32(0);
    EXPECT_EQ(sent[0].bytes, Wire(head).U16(39).U16(16).U32(8).U32(0).U32(0).U32(0));
    const Wire subscription = Wire().U16(44).U8(0).U8(14).U32(1).U16(9).U16(0).U32(0).U32(0).U16(45).U16(20);
    EXPECT_EQ(sent[1].bytes, Wire(subscription).U32(0).U32(0x100).U32(0).U32(0).U32(0));
    EXPECT_EQ(device.Known(), "7 8 9");
    EXPECT_EQ(device.Host(FIRST)->uiVtepIp, Ip("198.51.100.2"));

    // One host goes, one is new and one changes its MAC. These single updates must work without a
    // new batch.
    device.service.Withdraw(SECOND);
    device.service.Tell(FOURTH, THERE);
    device.service.Tell(FIRST, {.mac = "02:00:00:00:00:77"});
    EXPECT_EQ(device.Known(), "7 9 10");
    EXPECT_EQ(device.Host(FIRST)->MacAddr, Mac("02:00:00:00:00:77"));

    device.Set({.gatewayProxy = true});  // which needs nobody else's hosts
    Device::Pass(1s);
    // Once the last reason is gone the device unsubscribes and forgets the hosts by itself. When
    // suppression returns it gets the service's present list, hence 7 9 10 and not the 7 8 9 of
    // the start.
    EXPECT_EQ(device.service.TakeTypes(), Types{UNSUBSCRIBE});
    EXPECT_EQ(device.Known(), "");
    device.Set({.suppress = true});
    Device::Pass(1s);
    EXPECT_EQ(device.Known(), "7 9 10");
    device.ExpectCleanEnd();
}

/// The service may name only the VNI, which nobody here knew when it told all hosts.
TEST(RemoteHosts, AreAskedForWhenTheirVniIsBoundLate)
{
    // These are three reasons to want remote hosts. Any one of them must be enough to make the
    // device ask again when the VNI is bound.
    enum User { SUPPRESSION, PROXY, GATEWAY };
    for (const User user : {SUPPRESSION, PROXY, GATEWAY}) {
        Listener device;
        device.Management().Delete(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = BD, .vni = VNI});
        for (auto &[ip, told] : device.service.hosts) {
            // Without a domain number the VNI is the one way to find the domain, and its binding
            // was just deleted. The hosts told at the start therefore have no place to go.
            told.bdId = 0;
        }
        device.Set({.l2Proxy = user == PROXY, .suppress = user == SUPPRESSION});
        // Here both flags are false, so the gateway alone is the reason to ask.
        if (user == GATEWAY) {
            device.AddGateway();
        }
        device.Start();
        EXPECT_EQ(device.Known(), "") << user;
        device.BindVni();
        Device::Pass(1s);
        EXPECT_EQ(device.Known(), "7 8 9") << user;
    }
}

TEST(RemoteHosts, AreAskedForAgainWhenTheyFoundNoMemory)
{
    // The refusals begin after 0, 1, 2 or 3 successful allocations, so taking one host fails at a
    // different point in each round.
    for (uint32_t allocation = 0; allocation < 4; allocation++) {
        Listener device;
        device.Start();
        for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
            // With 100 refusals the device can't succeed by trying again at once. It has to
            // remember that something was lost and ask later, when Allow() has lifted the
            // refusals.
            device.Refuse({.call = call, .skip = allocation, .times = 100});
        }
        device.service.Tell(FOURTH, THERE);
        device.Allow();
        Device::Pass(11s);
        EXPECT_EQ(device.Known(), "7 8 9 10") << allocation;
    }
}

/// Whom another device learnt, and how, follows the service where the proxy answers, too.
TEST(RemoteHosts, OfTheProxyFollowEachWordOfTheService)
{
    Listener device;
    device.Set({.l2Proxy = true});
    device.Start();
    EXPECT_EQ(device.Host(FIRST)->ucRemotelrnFlag, 0);
    // The MAC is the same as before and the way of learning alone differs, so an update must not
    // be skipped because the MAC is unchanged.
    device.service.Tell(FIRST, {.mac = THERE.mac, .learnt = ARP_HOST_LEARNT_FAR});
    EXPECT_EQ(device.Host(FIRST)->ucRemotelrnFlag, ARP_HOST_LEARNT_FAR);
    device.ExpectCleanEnd();
}

/// Whatever happened while the service was away, its first batch tells who is gone.
TEST(RemoteHosts, GoWhenTheServiceComesBackWithoutThem)
{
    Listener device;
    device.Start();
    // A crash alone removes nobody: after a minute the device still has 7 8 9, although the
    // service has meanwhile lost the second host.
    device.service.Crash();
    device.service.hosts.erase(SECOND);
    Device::Pass(1min);
    EXPECT_EQ(device.Known(), "7 8 9");
    // The first batch after a return is taken at its word, so the missing host goes at once. A
    // verification, by contrast, lets a host go when it is missing for the second time.
    device.Start();
    EXPECT_EQ(device.Known(), "7 9");
    device.ExpectCleanEnd();
}

TEST(RemoteHosts, RequestsAreRepeatedUntilTheServiceAnswers)
{
    Listener device;
    // An unanswered request is repeated about every 5 seconds, so 11 seconds hold three: at about
    // 0, 5 and 10. The next APPLY, at about 15, is answered, and the following 15 seconds have
    // room for three subscriptions, at about 15, 20 and 25.
    device.service.silent = {APPLY};
    device.service.Start();
    Device::Pass(11s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{APPLY, APPLY, APPLY}));
    device.service.silent = {SUBSCRIBE};
    Device::Pass(15s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{APPLY, SUBSCRIBE, SUBSCRIBE, SUBSCRIBE}));
    // While flow control is on nothing can leave. The subscription must survive these 20 seconds
    // and go out within 5 seconds of the release.
    device.service.endpoint.SetFlowControl(true);
    Device::Pass(20s);
    device.service.silent = {};
    device.service.endpoint.SetFlowControl(false);
    Device::Pass(5s);
    EXPECT_EQ(device.Known(), "7 8 9");

    device.service.silent = {UNSUBSCRIBE};
    device.service.TakeTypes();
    // Without settings the domain has no reason left to listen, and the unsubscription is repeated
    // at the same pace as the other requests.
    device.Set({});
    Device::Pass(11s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{UNSUBSCRIBE, UNSUBSCRIBE, UNSUBSCRIBE}));
}

/// A slow service refuses messages and still answers old ones: what it was not told yet stays to be told.
TEST(RemoteHosts, RequestsAreNotAnsweredBeforeTheyAreSent)
{
    Listener device;
    device.service.silent = {SUBSCRIBE, UNSUBSCRIBE};
    device.Start();
    // The first subscription is kept so that it can be answered later, when it is out of date.
    const board::Message subscription = device.service.endpoint.TakeSent().back();
    device.Set({});
    device.service.endpoint.SetFlowControl(true);
    // The device now wants to subscribe a second time, but flow control keeps that request from
    // leaving. The answer below belongs to the first subscription. Were it taken for the second,
    // that one would never be sent and the hosts would stay unknown.
    device.Set({.suppress = true});
    device.service.Answer(subscription);
    Device::Pass(1s);
    device.service.silent = {};
    device.service.endpoint.SetFlowControl(false);
    Device::Pass(5s);
    EXPECT_EQ(device.Known(), "7 8 9");
}

/// A request that falls into a batch waits for its end.
TEST(RemoteHosts, RequestsWaitForTheEndOfABatch)
{
    Listener device;
    // The service ignores the acknowledgement of the batch's beginning, so the batch stays open
    // after Start().
    device.service.silent = {BEGIN_ACK};
    device.Start();
    // The changed setting calls for a new subscription, but nothing may be sent while the batch is
    // open. After Repeat() the old batch is ended first, then the subscription goes out and brings
    // a batch of its own.
    device.Set({.suppress = true, .discard = true});
    EXPECT_EQ(device.service.TakeTypes(), Types{});
    device.service.silent = {};
    device.service.Repeat();
    Device::Pass(1s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{BEGIN_ACK, END_ACK, SUBSCRIBE, BEGIN_ACK, END_ACK}));

    device.service.silent = {BEGIN_ACK};
    device.Set({.suppress = true});
    device.service.TakeTypes();
    // Now the reason to listen goes away in the middle of a batch. The device still finishes the
    // batch, then unsubscribes and returns to its initial state.
    device.Set({});
    device.service.silent = {};
    device.service.Repeat();
    Device::Pass(1s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{BEGIN_ACK, END_ACK, UNSUBSCRIBE}));
    EXPECT_EQ(device.Exchange().VstmSubState, ARP_EVPN_INIT);
}

/// Nobody goes because an update was lost: the service is told until it answers, and tells all anew.
TEST(RemoteHosts, SurviveLostUpdates)
{
    Listener device;
    // With one host in an update the batch consists of several messages, so their numbering
    // matters.
    device.service.hostsAnUpdate = 1;
    device.Start();
    // The first round loses a single update, the second one a part of a batch. The fourth host
    // comes in with the recovery of the first round, so the second expects it from the beginning.
    for (const bool inBatch : {false, true}) {
        device.service.silent = {GAP};
        if (inBatch) {
            // The device is told of a beginning with number n - 1 and then of an update n + 1, so
            // n is missing. The batch ends without having named any host, and yet nobody may be
            // removed for that, since the device can't know who was in the lost part.
            device.service.update += 5;
            device.service.Send(ARP_VSTM_MSG_BATCH_BEGIN, device.service.update - 1);
            device.service.Send(ARP_VSTM_MSG_BATCH_UPDATE, device.service.update + 1);
            device.service.Send(ARP_VSTM_MSG_BATCH_END, device.service.update + 1);
        } else {
            // Skipping a number makes the next update look like the one after a lost one. The
            // device must not take the fourth host from it, because it can't tell what it missed.
            device.service.real++;
            device.service.Tell(FOURTH, THERE);
        }
        Device::Pass(11s);
        const Types types = device.service.TakeTypes();
        // The types are counted and not compared as a list, because the broken batch may add
        // acknowledgements of its own.
        EXPECT_EQ(std::ranges::count(types, GAP), 3);
        EXPECT_EQ(device.Known(), inBatch ? "7 8 9 10" : "7 8 9");
        EXPECT_EQ(device.Exchange().seqErrState, 1);
        device.service.silent = {};
        Device::Pass(5s);
        // Once the notice of the gap is answered the device subscribes anew, and the full batch
        // that follows clears the error state.
        EXPECT_EQ(device.service.TakeTypes(), (Types{GAP, SUBSCRIBE, BEGIN_ACK, END_ACK}));
        EXPECT_EQ(device.Known(), "7 8 9 10");
        EXPECT_EQ(device.Exchange().seqErrState, 0);
    }
    EXPECT_EQ(device.Exchange().userCount[3], 2u);
}

/// A verification that comes before the service has heard of a gap makes up for it.
TEST(RemoteHosts, ThatWentUnheardGoWithTheNextBatch)
{
    Listener device;
    device.Start();
    device.service.silent = {GAP};
    // The withdrawal comes after a skipped number and isn't applied, so the second host stays
    // although the service no longer has it.
    device.service.real++;
    device.service.Withdraw(SECOND);
    EXPECT_EQ(device.Known(), "7 8 9");
    // The verification brings a full batch. Since a gap is known, the host goes with this first
    // one and isn't given a second chance.
    device.Verify(true);
    EXPECT_EQ(device.Known(), "7 9");
}

TEST(RemoteHosts, AreVerifiedAndGoAtTheSecondTimeTheyAreMissing)
{
    Listener device;
    device.Start();
    device.service.silent = {VERIFY};
    device.Verify(true);
    Device::Pass(5s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{VERIFY, VERIFY}));
    // Two hosts disappear without a word from the service, as a change of the map by itself sends
    // nothing. The next answered verification is the first time they are missing, so both stay.
    device.service.hosts.erase(FIRST);
    device.service.hosts.erase(THIRD);
    device.service.silent = {};
    Device::Pass(5s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{VERIFY, BEGIN_ACK, END_ACK}));
    EXPECT_EQ(device.Known(), "7 8 9");
    // The third host is back before the next verification, which clears it. The first is then
    // missing for the second time and goes, so exactly one host is logged as gone.
    device.service.hosts[THIRD] = THERE;
    // The 600 seconds run from the request that was answered, the third, sent at about 10 seconds,
    // and not from the first. That is why 595 seconds more bring nothing and the next 10 do.
    Device::Pass(595s);
    EXPECT_EQ(device.service.TakeTypes(), Types{});
    Device::Pass(10s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{VERIFY, BEGIN_ACK, END_ACK}));
    EXPECT_EQ(device.Known(), "8 9");
    EXPECT_EQ(device.Journal().Take(ARP_LOG_REMOTE_HOST_GONE).size(), 1u);
    EXPECT_EQ(device.Exchange().verifyCount[ARP_VSTM_RCV_BATCH_DATA], 0u);

    device.Verify(false);
    device.Verify(true, 0);  // once
    Device::Pass(20min);
    EXPECT_EQ(device.service.TakeTypes(), (Types{VERIFY, BEGIN_ACK, END_ACK}));
    device.Verify(true, 600);
    Device::Pass(10min);
    EXPECT_EQ(device.service.TakeTypes(), (Types{VERIFY, BEGIN_ACK, END_ACK}));

    device.Verify(false);
    Device::Pass(20min);
    EXPECT_EQ(device.service.TakeTypes(), Types{});
}

/// A request whose answer never comes holds nothing up once nobody verifies any more.
TEST(RemoteHosts, AreTakenAfterAVerificationThatWasGivenUp)
{
    Listener device;
    device.Start();
    device.service.silent = {VERIFY};
    device.Verify(true);
    device.Verify(false);
    // This host is entered in the map without being told, so it can reach the device with a batch
    // alone. The changed setting below asks for one, which the abandoned verification must not
    // hold up.
    device.service.hosts[FOURTH] = THERE;
    device.Set({.suppress = true, .discard = true});
    Device::Pass(1s);
    EXPECT_EQ(device.Known(), "7 8 9 10");
}

TEST(RemoteHosts, ItemsTellWhereTheyAre)
{
    // The lengths cover what follows them: 4 + 4 + 4 + 2 + 2 = 16 here and 4 + 2 + 2 + 1 = 9 for
    // the block behind it. The cut one ends after the port, at 12.
    const board::Bytes inner = Wire().U16(2002).U16(16).U32(0).U32(0).U32(55).U16(20).U16(30);
    const board::Bytes behind = Wire().U16(59).U16(9).U32(66).U16(21).U16(31).U8(0);
    const board::Bytes cut = Wire().U16(2002).U16(12).U32(0).U32(0).U32(55);
    // A row lists what differs from a plain host that is taken. An unknown VNI, a foreign domain
    // or a local host is dropped. A cut inner block costs the host its port and VLAN but not the
    // host itself. Where a second block follows the inner one, its values win: 66 and 21 instead
    // of 55 and 20.
    const struct {
        Told told;
        bool isTaken = true;
        uint32_t port = 0, peVlan = 0;
        uint8_t family = 4, type = 0;
    } rows[] = {
        {{.mac = THERE.mac}},
        {{.mac = THERE.mac, .bdId = 0}},
        {{.mac = THERE.mac, .bdId = 0, .vni = VNI + 1}, false},
        {{.mac = THERE.mac, .bdId = BD + 1}, false},
        {{.mac = THERE.mac, .kind = ARP_HOST_LOCAL}, false},
        {.told = {.mac = THERE.mac, .vtep = "20010db8000000000000000000000002"}, .family = 16},
        {.told = {.mac = THERE.mac, .learnt = 3}, .type = 3},
        {.told = {.mac = THERE.mac, .inner = inner}, .port = 55, .peVlan = 20},
        {.told = {.mac = THERE.mac, .inner = cut}},
        {.told = {.mac = THERE.mac, .inner = inner, .behind = behind}, .port = 66, .peVlan = 21},
    };
    for (const uint32_t product : {0u, EVPN_PRODUCT}) {
        Listener device(product);
        // With an empty list the first batch brings nobody, so a host found below comes from the
        // row's own update.
        device.service.hosts.clear();
        device.Start();
        for (const auto &row : rows) {
            SCOPED_TRACE(&row - rows);
            device.service.Tell(FIRST, row.told);
            const ARP_BSUPP_NODE *host = device.Host(FIRST);
            ASSERT_EQ(host != nullptr, row.isTaken);
            if (host) {
                EXPECT_EQ(host->MacAddr, Mac(THERE.mac));
                EXPECT_EQ(host->uiOutIfIndex, row.port);
                EXPECT_EQ(host->PeVid, row.peVlan);
                EXPECT_EQ(host->uiVtepIpLen, row.family);
                EXPECT_EQ(host->ArpType, row.type);
                EXPECT_EQ(host->ucEvpnMode, product == EVPN_PRODUCT ? 2 : 1);
            }
            // The next row needs a device without this host, or a dropped update would look like
            // one that was taken.
            device.service.Withdraw(FIRST);
            EXPECT_EQ(device.Host(FIRST), nullptr);
        }
    }
}

/// A board that is no longer the primary one leaves the service alone.
TEST(RemoteHosts, AreOnlyThePrimaryBoardsBusiness)
{
    Listener device;
    device.Start();
    device.Verify(true);
    device.Board().StopPrimary();
    device.service.TakeTypes();
    // At an interval of 600 seconds these 20 minutes would otherwise hold verifications.
    Device::Pass(20min);
    EXPECT_EQ(device.service.TakeTypes(), Types{});
    device.service.hosts.erase(SECOND);
    // The service starts anew while this board isn't primary, and gets no request from it. On
    // becoming primary the board begins again with APPLY, and the batch removes the host that
    // vanished in between.
    device.service.Start();
    device.Board().BecomePrimary();
    Device::Pass(1s);
    EXPECT_EQ(device.service.TakeTypes(), (Types{APPLY, SUBSCRIBE, BEGIN_ACK, END_ACK}));
    EXPECT_EQ(device.Known(), "7 9");
    device.ExpectCleanEnd();
}

/// Without room for its redirect entry a host waits; the others wait behind it only while there is none.
TEST(RemoteHosts, GetTheirRedirectEntriesOnceThereIsRoom)
{
    Listener device;
    device.Management().Create(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ip = Ip("198.51.100.1")});
    device.AddGateway();
    // This refers to the table's live limit, so assigning to it changes the room the device has.
    // At 0 no dynamic entry fits and the three hosts have to queue.
    uint32_t &room = device.Context()->table->maxDynamic;
    const uint32_t usual = std::exchange(room, 0);
    for (auto &host : device.service.hosts) {
        host.second.learnt = 3;
    }
    device.Start();
    Device::Pass(20s);
    EXPECT_EQ(device.Context()->suppHosts->waiting.count, 3u);
    EXPECT_EQ(device.Entry(FIRST), nullptr);
    // The host is withdrawn while it waits. It must leave the queue, and those left must still get
    // their entries when there is room.
    device.service.Withdraw(FIRST);
    room = usual;
    Device::Pass(10s);
    EXPECT_EQ(device.Context()->suppHosts->waiting.count, 0u);
    ASSERT_NE(device.Entry(THIRD), nullptr);
    EXPECT_EQ(device.Entry(THIRD)->key.ArpType, ARP_TBL_TYPE_RD);
    device.ExpectCleanEnd();
}

/// The entry of an unmoved host may still be on its way to the service, so the notice comes a round later.
TEST(RemoteHosts, ThatAreHereAfterAllAreReportedAfterTheirEntries)
{
    Listener device;
    const Port gateway = device.AddGateway();
    device.Start();
    // The host speaks behind the local gateway with the MAC the service told, so it gets an entry
    // here. The fourth host has none.
    device.Say(gateway.ifIndex, Request({FIRST, THERE.mac}, "192.0.2.1"), gateway.ifIndex);
    ASSERT_NE(device.Entry(FIRST), nullptr);
    device.Run([&](ARP_COMP_CB *ctx) {
        for (const std::string &ip : {FIRST, FOURTH}) {
            const ARP_VSTM_HOST_KEY key = {0, VNI, Ip(ip), 0};
            ARP_VSTM_HostNoChangeNotifyVstm(&key, gateway.ifIndex, ctx);
        }
    });
    device.service.endpoint.TakeSent();
    // The order is the reverse of the calls above: the fourth host has no entry to wait for and is
    // reported in the first round, the first host in the second.
    for (const std::string &ip : {FOURTH, FIRST}) {
        Device::Pass(5s);
        const std::vector<board::Message> sent = device.service.endpoint.TakeSent();
        ASSERT_EQ(sent.size(), 1u);
        const Wire head = Wire().U16(40).U8(0).U8(24).U32(0).U32(0).U32(0).U32(0).U16(108).U16(16);
        EXPECT_EQ(sent[0].bytes, Wire(head).U32(0).U32(VNI).U32(Ip(ip)).U32(0));
    }
    // An answered notice is done with and must not be repeated.
    Device::Pass(1min);
    EXPECT_EQ(device.service.endpoint.TakeSent().size(), 0u);
}

TEST(RemoteHosts, OperatorsSeeAndChangeTheExchange)
{
    Listener device;
    device.AddGateway();
    device.Start();
    // The commands below keep plain pointers into this string, so it has to outlive the table.
    const std::string host = "192.0.2.20";
    const struct {
        std::vector<const char *> command;
        std::string answer;
    } rows[] = {
        {{"vstm"}, "Apply Succeed)    = 2\r\n  VstmConsumerVerify(Flag-Enable) = 0-0\r\n  VrId:0,VstmSubState(0:init "},
        {{"vstm", "consumer"},
         "  subscribeSendTimes  = 1\r\n  unSubscribeSendTimes = 0\r\n  verifyStatus        = 0\r\n"},
        {{"vstm", "producer"}, "Fsm State            :"},
        {{"rd-seq", "set", "0", "4", "1"}, "Info: Input seq error. 0:VerNo 1:TransNo 2:BatchNo 3:RealNo \r\n\r\n"},
        {{"rd-seq", "set", "0", "3", "70"},
         "  Redirect User Seq [VR=0 TransNo=1 VerNo=1 BatchSeqNo=2 RealSeqNo=70]\r\n"},
        {{"rd-table", "create", host.c_str(), "10", "bd"}, "Info: Create RD table processed.\r\n\r\n"},
        {{"rd-table", "delete", host.c_str(), "11", "bd"}, "Err: The BD does not exists!\r\n\r\n"},
        {{"rddata", "add", "0", "10", "198.18.0.0", "0"}, ""},
        {{"rddata", "add", "0", "11", "198.18.0.0", "0"}, "Info: The BDID does not exist.\r\n\r\n"},
        {{"rd-userinfo"}, "  Total redirect user number = 0 \r\n"},
        {{"rd-userinfo", "0", "10", "192.0.2.7"}, "  There is no information about this user (IP:3221225991) \r\n"},
        {{"pads-simulate", "VerifyInter", "59"}, "Info: Input value error.\r\n\r\n"},
        {{"pads-simulate", "VerifyInter", "60"}, "VerifyInter[60-3600]: 60\r\n\r\n"},
    };
    for (const auto &row : rows) {
        std::vector<board::Condition> conditions;
        for (const char *word : row.command) {
            // The first word goes under condition 1 and the further ones under 2, in their order.
            conditions.push_back({static_cast<uint8_t>(conditions.empty() ? 1 : 2), word});
        }
        const std::vector<board::Record> pages = device.Management().Read(ARP_QUERY_INNER_DATA, conditions);
        ASSERT_GE(pages.size(), 2u);
        const std::string text = reinterpret_cast<const char *>(pages[1].data()) + 96;
        EXPECT_NE(text.find(row.answer), std::string::npos) << text;
    }
    // These are the 3 hosts of the service, 1 from "rd-table create" and 100 from "rddata add".
    // The attempts with domain 11 neither add nor remove anything, so the created host is still
    // there.
    EXPECT_EQ(device.Find()->stBSuppTree.count, 104u);
    EXPECT_NE(device.Host(host), nullptr);
}

/// Single VNIs and unmoved hosts are told in as few messages as they fit into, again and again.
TEST(RemoteHosts, LongListsTakeSeveralMessages)
{
    Listener device;
    device.Start();
    device.service.silent = {SUBSCRIBE, GAP};
    device.service.endpoint.TakeSent();
    // Reading also empties the record, so a call tells what was sent since the last one, and a
    // bare call just clears it.
    const auto lengths = [&] {
        std::vector<size_t> lengths;
        for (const board::Message &message : device.service.endpoint.TakeSent()) {
            lengths.push_back(message.bytes.size());
        }
        return lengths;
    };
    device.Run([](ARP_COMP_CB *ctx) {
        // A VNI takes 24 bytes after the header of 20, and 300 fit into one message: 20 + 300 * 24
        // = 7220. The last one travels alone in 20 + 24 = 44.
        for (uint32_t i = 1; i <= 301; i++) {
            ARP_VSTM_SubscribeByVni(ARP_EVPN_SUBSCRIBE, 0, i, ctx);
        }
    });
    Device::Pass(5s);
    EXPECT_EQ(lengths(), (std::vector<size_t>{7220, 44}));
    Device::Pass(29s);
    EXPECT_EQ(lengths(), std::vector<size_t>{});
    device.Run([](ARP_COMP_CB *ctx) {
        for (uint32_t i = 2; i <= 301; i++) {
            ARP_VSTM_ForgetVni(0, i, ctx);
        }
        ARP_VSTM_SubscribeByVni(ARP_EVPN_UNSUBSCRIBE, 0, 1, ctx);
    });
    Device::Pass(1s);
    // The list goes back to Start(), so the two subscriptions are the long and the short message
    // from above. The 300 forgotten VNIs cause no message, and one unsubscription follows for the
    // VNI that is left.
    EXPECT_EQ(device.service.TakeTypes(), (Types{SUBSCRIBE, SUBSCRIBE, UNSUBSCRIBE}));
    device.Run([](ARP_COMP_CB *ctx) { ARP_VSTM_ForgetVni(0, 1, ctx); });

    lengths();
    device.Run([](ARP_COMP_CB *ctx) {
        // An unmoved host takes 20 bytes and 500 fit into one message: 20 + 500 * 20 = 10020, then
        // 20 + 20 = 40 for the last. While unanswered, both messages are sent again. Once the
        // service speaks, the repetition stops.
        for (uint32_t i = 0; i < 501; i++) {
            const ARP_VSTM_HOST_KEY key = {0, VNI, Ip("198.18.0.0") + i, 0};
            ARP_VSTM_HostNoChangeNotifyVstm(&key, 0, ctx);
        }
    });
    Device::Pass(6s);
    EXPECT_EQ(lengths(), (std::vector<size_t>{10020, 40}));
    device.service.silent = {};
    Device::Pass(5s);
    EXPECT_EQ(lengths(), (std::vector<size_t>{10020, 40}));
    Device::Pass(10s);
    EXPECT_EQ(lengths(), std::vector<size_t>{});
    device.ExpectCleanEnd();
}

/// Blocks of every type, cut at every length, change nothing and read nothing that isn't there.
TEST(RemoteHosts, BrokenMessagesAreDropped)
{
    Listener device;
    device.Start();
    // Taken whole, this item would withdraw the first host, so reading beyond a cut would show as
    // a lost host.
    const Wire item = HostDistributor::Item(ARP_VSTM_TLV_HOST_DELETE, FIRST, THERE);
    const Wire head = Wire().U16(ARP_VSTM_TLV_EXT_HEAD).U16(16).U32(0).U32(0).U32(0).U32(0);
    for (uint8_t type = 1; type < 30; type++) {
        for (const uint8_t flag : {uint8_t{0}, ARP_MSG_FLAG_ACK}) {
            // The bound leaves out the complete message, so the item is never whole. Below 20
            // bytes even the header is cut.
            for (size_t length = 0; length < 20 + head.size() + item.size(); length++) {
                Wire block = Wire().U16(static_cast<uint16_t>(length)).U8(flag).U8(type).U32(0).U32(0).U32(0).U16(0);
                block.U16(1).Raw(head).Raw(item);
                // The length field already names the shortened size, so the message agrees with
                // itself and the cut shows up inside its blocks.
                block.resize(length);
                device.service.endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_VSTM), block);
                board::Run();
            }
        }
    }
    // After all the broken messages a normal exchange must still work from its beginning.
    device.service.Crash();
    device.Start();
    EXPECT_EQ(device.Known(), "7 8 9");
    device.ExpectCleanEnd();
}

/// Whatever gets lost or comes twice, in the end the device knows what the service knows.
struct Exchange : Chance {
    // Odd seeds take the EVPN product and even ones the other, so consecutive lives cover both.
    // The start is undisturbed, and messages get lost from then on.
    explicit Exchange(uint32_t seed) : Chance(seed), device(seed % 2 ? EVPN_PRODUCT : 0)
    {
        device.Start();
        LoseMessages();
    }

    void LoseMessages()
    {
        // A disturbed message arrives 0 or 2 times, that is, not at all or twice; the others
        // arrive once.
        device.service.arrivals = [this] { return Sometimes(8) ? 2 * Below(2) : 1; };
    }

    std::string AnyHost()
    {
        // The ten addresses from .10 to .19 are few enough for the same host to be told, changed
        // and withdrawn repeatedly.
        return "192.0.2." + std::to_string(10 + Below(10));
    }

    void Step()
    {
        // The weights add up to 63, so telling a host is drawn about 20 times in 63 and a change
        // of the primary board once.
        const struct {
            int weight;
            const char *name;
            std::function<void()> happens;
        } events[] = {
            {20, "a host is told",
             [&] { device.service.Tell(AnyHost(), {.mac = "02:00:00:00:00:0" + std::to_string(Below(3))}); }},
            {10, "a host is withdrawn",
             [&] {
                 const std::string ip = AnyHost();
                 if (device.service.hosts.contains(ip)) {
                     device.service.Withdraw(ip);
                 }
             }},
            {4, "the bridge domain changes",
             [&] {
                 // CalmDown() needs to know whether suppression is on, so the choice is remembered
                 // here.
                 isListening = !Sometimes(3);
                 device.Set({.suppress = isListening, .discard = Sometimes(2)});
             }},
            {2, "the service restarts",
             [&] {
                 device.service.Crash();
                 device.service.Start();
             }},
            {1, "another board takes over for a while",
             [&] {
                 device.Board().StopPrimary();
                 Device::Pass(std::chrono::seconds(Below(100)));
                 device.Board().BecomePrimary();
             }},
            {2, "messages can't leave",
             [&] {
                 const char *calls[] = {"ZEL_MsgAlloc_F", "ZEL_MsgFlowCtrlAlloc_F", "ZEL_SEND_MSG"};
                 device.Refuse({.call = calls[Below(3)], .times = static_cast<uint32_t>(1 + Below(3))});
             }},
            {2, "verification changes", [&] { device.Verify(Sometimes(2)); }},
            {2, "messages are held back",
             [&] { device.service.endpoint.SetFlowControl(!device.service.endpoint.TakesMessages()); }},
            {10, "the service repeats", [&] { device.service.Repeat(); }},
            {10, "time passes", [&] { Device::Pass(std::chrono::seconds(Below(700))); }},
        };
        const auto &event = Draw(events);
        // The name is stored before the event runs, so it is already known if something fails
        // inside.
        last = event.name;
        event.happens();
    }

    void CalmDown(const Settings &settings)
    {
        device.Allow();
        device.service.arrivals = [] { return 1; };
        device.service.endpoint.SetFlowControl(false);
        // A device that already listens gets no new setting, as that could make it subscribe anew
        // and hide a loss it failed to notice. Ending with the gateway proxy is always a change
        // and is always set.
        if (!isListening || !settings.suppress) {  // else it must come round without that
            device.Set(settings);
        }
        for (int i = 0; i < 5; i++) {
            device.service.Repeat();
            // The addresses .30 to .34 lie outside those of AnyHost(), so the random events never
            // touched them.
            device.service.Tell("192.0.2." + std::to_string(30 + i), THERE);  // shows what was lost before it
            Device::Pass(30s);
        }
    }

    using Hosts = std::map<uint32_t, std::string>;  // their MACs

    // Both sides are brought to the same form, address to MAC text, so that the two maps can be
    // compared directly and a difference shows the host concerned.
    Hosts Told()
    {
        Hosts told;
        for (const auto &[ip, host] : device.service.hosts) {
            told[Ip(ip)] = host.mac;
        }
        return told;
    }

    Hosts Known()
    {
        Hosts known;
        for (const ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(device.Find()->stBSuppTree)) {
            known[host.uiHostIp] = Text(host.MacAddr);
        }
        return known;
    }

    Listener device;
    bool isListening = true;
    std::string last;
};

TEST(RemoteHosts, AreKnownInTheEndWhateverHappened)
{
    const uint32_t seed = Seed();
    // The setting counts steps, so 2000 gives 20 lives of 100 steps, and a value below 100 gives
    // none. A life's own seed is in the trace; given as ARP_TEST_SEED it makes the failing life
    // the first one.
    for (uint32_t life = 0; life < Setting("ARP_TEST_STEPS", 2000) / 100; life++) {
        SCOPED_TRACE("ARP_TEST_SEED=" + std::to_string(seed + life));
        Exchange exchange(seed + life);
        std::string story;
        for (int step = 0; step < 100; step++) {
            exchange.Step();
            story += "\n  " + exchange.last;
        }
        exchange.CalmDown({.suppress = true});
        ASSERT_EQ(exchange.Known(), exchange.Told()) << story;

        // The same device goes on from its settled state, so the second part also meets whatever
        // the first has left behind.
        exchange.LoseMessages();
        for (int step = 0; step < 30; step++) {
            exchange.Step();
            story += "\n  " + exchange.last;
        }
        exchange.CalmDown({.gatewayProxy = true});  // which needs nobody else's hosts
        // The service still has hosts at this point, so an empty tree means that the device has
        // let go of them itself.
        ASSERT_EQ(exchange.Known(), Exchange::Hosts{}) << story;
        exchange.device.ExpectCleanEnd();
    }
}

}  // namespace

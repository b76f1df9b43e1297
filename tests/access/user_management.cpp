// Hosts of some interfaces are let in by user management, which tells us of users and may be away, slow or wrong.

#include <random>

#include "access/arp_bas_eum.h"
#include "access/interface_authorisation.h"
#include "bridge_domain.h"
#include "chance.h"
#include "diagnostics/show_services.h"
#include "interface/arp_bas_ifnet.h"
#include "table/arp_bas_table_delete.h"
#include "user_manager.h"

namespace {

using namespace lab;
using Hosts = std::set<std::string>;
using Notices = std::vector<uint16_t>;

// Plays the hosts on one side and user management on the other, and checks that the device lets in
// whom the manager admits. Appear sends a host's request through the port; where the interface is
// in care, the entry depends on the manager's answer, and manager.hosts shows whom the manager was
// told of. Serve puts an interface into care or, with false, out of it, and Start begins a
// session. Notices bracket the longer exchanges: 4 and 5 a smoothing, 7 and 8 a verification.
// TakeNotices drains them, so the order of calls decides what an expectation covers.
struct UserManagement : testing::Test {
    Device device{{.partners = {ARP_COMP_TYPE_EUM}}};
    UserManager manager{device};
    Port port = device.AddInterface();
    const std::string own = "192.0.2.1";

    void Appear(const std::string &ip)
    {
        port.Receive(Request({ip, "02:00:00:00:01:" + ip.substr(ip.size() - 2)}, own));
        Device::Pass(0ms);
    }

    uint8_t State()
    {
        return ARP_EUM_GetAuthState(device.Context());
    }
};

TEST_F(UserManagement, LetsHostsInOneByOne)
{
    // The interface is in care before the manager has started, so a host is kept out until there
    // is somebody to ask.
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    Appear("192.0.2.11");
    EXPECT_FALSE(device.Entry("192.0.2.11"));  // nobody could say who it is
    manager.admits = [](const std::string &ip) { return ip != "192.0.2.12"; };
    manager.Start();
    EXPECT_EQ(manager.TakeNotices(), (Notices{4, 5}));
    EXPECT_EQ(State(), ARP_EUM_IN_STEP);
    Appear("192.0.2.11");
    Appear("192.0.2.12");
    Appear("192.0.2.13");
    EXPECT_TRUE(device.Entry("192.0.2.11"));
    EXPECT_FALSE(device.Entry("192.0.2.12"));
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.11", "192.0.2.13"}));
    manager.Expel("192.0.2.13");
    EXPECT_FALSE(device.Entry("192.0.2.13"));
    device.ExpectCleanEnd();
}

TEST_F(UserManagement, HearsOfHostsOnAnInterfaceThatItTakesBeforeASmoothingIsOver)
{
    Appear("192.0.2.11");
    bool isLost = false;
    // The capture copies the old handler before the new one is assigned, so hear still reaches the
    // manager. Just the first notice 5 is swallowed; a repeated one gets through.
    manager.endpoint.onMessage = [&, hear = manager.endpoint.onMessage](const board::Message &message) {
        constexpr uint8_t NOTIFY = 8, SMOOTHING_ENDS = 5;
        if (!isLost && message.bytes[3] == NOTIFY && message.bytes[17] == SMOOTHING_ENDS) {
            isLost = true;
            return;
        }
        hear(message);
    };
    manager.Start();
    EXPECT_TRUE(isLost);
    // The smoothing is still open at this point, and the host came before the interface was in
    // care, so no new packet brings it up.
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    Device::Pass(10s);
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.11"}));
    EXPECT_EQ(State(), ARP_EUM_IN_STEP);
}

TEST_F(UserManagement, HearsOfAllHostsThatItAsksForBeforeItRegisters)
{
    Appear("192.0.2.11");
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    // There has been no Start: the request alone sets off a whole smoothing.
    manager.RequestSmoothing();
    EXPECT_EQ(manager.TakeNotices(), (Notices{4, 5}));
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.11"}));
}

TEST_F(UserManagement, HearsOfAllHostsWhenItComesBack)
{
    Appear("192.0.2.11");
    Appear("192.0.2.12");
    const ARP_MAC mac = Mac("02:00:00:00:00:0f");
    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip("192.0.2.15"), .mac = mac, .ifIndex = port.ifIndex});
    manager.admits = [](const std::string &ip) { return ip != "192.0.2.12" && ip != "192.0.2.15"; };
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    manager.Start();
    Device::Pass(0ms);
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.11"}));
    EXPECT_FALSE(device.Entry("192.0.2.12"));
    EXPECT_TRUE(device.Entry("192.0.2.15"));  // it was configured, and its refusal holds up nobody
    EXPECT_EQ(State(), ARP_EUM_IN_STEP);

    // While the manager is away, newcomers stay out and those let in before keep their entries.
    manager.Crash();
    EXPECT_EQ(State(), ARP_EUM_IDLE);
    Appear("192.0.2.13");
    EXPECT_FALSE(device.Entry("192.0.2.13"));
    EXPECT_TRUE(device.Entry("192.0.2.11"));
    manager.answers = false;
    manager.Start();
    manager.TakeNotices();
    // The first 4 was taken off just before, so these two are repetitions within 11 seconds. The
    // closing 5 waits until the manager has answered.
    Device::Pass(11s);
    EXPECT_EQ(manager.TakeNotices(), (Notices{4, 4}));  // until it answers
    manager.answers = true;
    Device::Pass(5s);
    EXPECT_EQ(manager.TakeNotices(), (Notices{4, 5}));
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.11"}));
    Appear("192.0.2.13");
    EXPECT_TRUE(device.Entry("192.0.2.13"));
    manager.RequestSmoothing();
    EXPECT_EQ(manager.TakeNotices(), Notices{});  // it has heard of everybody
    device.ExpectCleanEnd();
}

TEST_F(UserManagement, HearsOfAllHostsWhenTheBoardIsPrimaryAgain)
{
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    manager.Start();
    Appear("192.0.2.11");
    device.Board().StopPrimary();
    device.Board().BecomePrimary();
    Device::Pass(0ms);
    // With the manager's hosts cleared, the check below passes only if the device tells of the
    // host once more.
    manager.hosts.clear();  // the other board told of others
    manager.TakeNotices();
    manager.Start();
    EXPECT_EQ(manager.TakeNotices(), (Notices{4, 5}));
    EXPECT_EQ(manager.hosts, Hosts{"192.0.2.11"});
    EXPECT_EQ(State(), ARP_EUM_IN_STEP);
    device.ExpectCleanEnd();
}

TEST_F(UserManagement, ComparesItsHostsAHundredASecond)
{
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    manager.Start();
    Port second = device.AddInterface({.address = "198.51.100.1/24"});
    manager.Serve(UserManager::AUTHORISES, second.ifIndex);
    for (uint32_t i = 0; i < 125; i++) {
        // The addresses run from 100 to 224. The MAC byte stays between 10 and 99 to keep two
        // digits, so 125 hosts share 90 MACs, and the last 35 repeat the first ones.
        const std::string last = std::to_string(100 + i), mac = "02:00:00:00:02:" + std::to_string(10 + i % 90);
        port.Receive(Request({"192.0.2." + last, mac}, own));
        second.Receive(Request({"198.51.100." + last, mac}, "198.51.100.1"));
    }
    Device::Pass(0ms);
    ASSERT_EQ(manager.hosts.size(), 250u);
    manager.TakeNotices();
    // Reading takes the hosts out, so each call counts those told since the one before. The call
    // right after this throws away the 250 arrivals.
    const auto heard = [&] { return std::exchange(manager.hosts, {}).size(); };
    heard();
    manager.RequestVerification();
    EXPECT_EQ(State(), ARP_EUM_VERIFYING);
    Device::Pass(1s);
    EXPECT_EQ(heard(), 100u);
    // A second request in the middle begins again: all 250 are told as 100, 100 and 50, not just
    // the 150 that were left. Hence two notices 7 but one 8.
    manager.RequestVerification();  // from the start
    for (const size_t round : {100u, 100u, 50u}) {
        EXPECT_EQ(State(), ARP_EUM_VERIFYING);
        Device::Pass(1s);
        EXPECT_EQ(heard(), round);
    }
    EXPECT_EQ(manager.TakeNotices(), (Notices{7, 7, 8}));
    EXPECT_NE(device.Show(ARP_MNT_GetEumInfo).at(0).find("TotalVerifyNum   = 250"), std::string::npos);
    EXPECT_EQ(State(), ARP_EUM_IN_STEP);
    manager.RequestVerification();
    Device::Pass(1s);
    device.ExpectCleanEnd();  // in the middle of it
}

/// Who comes and goes while memory is short is told when there is some again, and nothing is repeated before.
TEST_F(UserManagement, HearsLaterOfWhatFoundNoMemory)
{
    const uint32_t changes = device.MemoryHandle(0x08590000 + ARP_MEM_CACHE);
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    manager.Start();
    Appear("192.0.2.11");
    Appear("192.0.2.12");
    manager.TakeNotices();
    device.Refuse({.call = "ZEL_SimpleAlloc_F", .subject = changes, .times = board::ALWAYS});
    Appear("192.0.2.13");
    device.Run(
        [&](ARP_COMP_CB *ctx) { ARP_TABLE_DelArpTable(const_cast<ARP_TBL_ENTRY *>(device.Entry("192.0.2.11")), ctx); });
    Device::Pass(10min);
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.11", "192.0.2.12"}));
    manager.RequestVerification();
    Device::Pass(5min);
    EXPECT_EQ(manager.TakeNotices(), Notices{7});  // at its end, those who are left out would have to go
    EXPECT_TRUE(device.Entry("192.0.2.12"));
    // With memory back, the missed changes and the closing 8 follow without a new request.
    device.Allow();
    Device::Pass(10s);
    EXPECT_EQ(manager.TakeNotices(), Notices{8});
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.12", "192.0.2.13"}));

    // One refusal is enough to hold a change back. The device makes up for it with a verification
    // of its own, as the 7 and 8 without a request show.
    device.Refuse({.call = "ZEL_SimpleAlloc_F", .subject = changes});
    Appear("192.0.2.14");
    EXPECT_EQ(State(), ARP_EUM_IN_STEP);
    Device::Pass(15s);
    EXPECT_EQ(manager.TakeNotices(), (Notices{7, 8}));
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.12", "192.0.2.13", "192.0.2.14"}));
    device.ExpectCleanEnd();
}

TEST_F(UserManagement, IsNotAnsweredWhenTheCareOfAnInterfaceFoundNoMemory)
{
    // No interface of this index is configured, so taking it into care has to create it, and the
    // rounds refuse memory at three different steps of that.
    constexpr uint32_t UNCONFIGURED = 77;
    manager.Start();
    for (const auto service : {UserManager::AUTHORISES, UserManager::DETECTS}) {
        for (uint32_t allocation = 0; allocation < 3; allocation++) {
            device.Refuse({.call = "ZEL_Malloc_F", .skip = allocation});
            manager.Serve(service, UNCONFIGURED);
            device.Allow();
            // The manager repeats what wasn't answered. An answer given in spite of the refusal
            // would end the repetition and leave the interface without care.
            manager.Repeat();
            const ARP_IFNET *ifnet =
                device.Run([](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(UNCONFIGURED, ctx); });
            EXPECT_TRUE(ifnet && ifnet->AuthFlag) << allocation;
            EXPECT_EQ(ifnet && ifnet->vipDetect, service == UserManager::DETECTS) << allocation;
            manager.Serve(service, UNCONFIGURED, false);
        }
    }
}

/// What isn't answered is repeated, also when there was no timer for that.
TEST_F(UserManagement, IsAskedAgainWithoutATimer)
{
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    manager.Start();
    // The number says how many times a message gets through: 0 loses it, 1 is normal, and 2, used
    // in the last test, doubles it.
    manager.arrivals = [] { return 0; };
    // The refusal is never lifted, so the repetition in the next 10 seconds can't rest on such a
    // timer.
    device.Refuse({.call = "APPTMR_CreateOnceTimer", .times = board::ALWAYS});
    Appear("192.0.2.11");
    manager.arrivals = [] { return 1; };
    Device::Pass(10s);
    EXPECT_EQ(manager.hosts, Hosts{"192.0.2.11"});
}

/// The host uses the virtual gateway of the port, or not: only such hosts are told of.
TEST_F(UserManagement, HearsWhoUsesAVirtualGateway)
{
    const Host gateway{"192.0.2.100", "00:00:5e:00:01:07"}, host{"192.0.2.17", "02:00:00:00:00:07"};
    // The address has a prefix of 24 bits and virtual router 7, which is also the last byte of the
    // gateway's MAC, as VRRP forms it.
    device.interfaces.Set({.ifIndex = port.ifIndex}, ARP_IFM_ATTR_VRRP_IP_MASK,
                          Wire().U32(Ip(gateway.ip)).U8(24).U8(7).U16(0));
    device.Management().Create(ARP_SETTING_VRRP_ADDRESS,
                               settings::VrrpAddress{.ifIndex = port.ifIndex, .ip = Ip(gateway.ip)});
    device.Management().Create(ARP_SETTING_VR_VLINK, board::Record().U32(0, 0).U32(4, 1));
    Appear(host.ip);
    // Seven seconds give the device time to ask. Just requests sent in the gateway's name for this
    // host count, and TakeSent empties the port for the next call.
    const auto isAsked = [&] {
        Device::Pass(7s);
        const std::vector<Packet> sent = port.TakeSent();
        return std::count(sent.begin(), sent.end(), Request(gateway, host.ip)) != 0;
    };
    manager.Serve(UserManager::DETECTS, port.ifIndex);
    EXPECT_FALSE(isAsked());
    manager.Start();
    EXPECT_TRUE(isAsked());
    // Authorisation alone tells of the host without asking it. Detection alone, further down,
    // asks, but tells of the host only when it has replied to the gateway.
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    manager.Serve(UserManager::DETECTS, port.ifIndex, false);
    EXPECT_FALSE(isAsked());
    EXPECT_EQ(std::exchange(manager.hosts, {}), Hosts{host.ip});
    manager.Serve(UserManager::AUTHORISES, port.ifIndex, false);
    manager.Serve(UserManager::DETECTS, port.ifIndex);
    EXPECT_TRUE(isAsked());
    EXPECT_EQ(manager.hosts, Hosts{});
    port.Receive(Reply(host, gateway));
    Device::Pass(0ms);
    EXPECT_EQ(manager.hosts, Hosts{host.ip});

    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    manager.Serve(UserManager::DETECTS, port.ifIndex);
    port.Receive(Reply(host, gateway));
    manager.Crash();
    manager.Start();  // it wants both, and says so one after the other
    Device::Pass(0ms);
    EXPECT_EQ(manager.hosts, Hosts{host.ip}) << "who was found before isn't looked for anew";
    manager.Serve(UserManager::AUTHORISES, port.ifIndex, false);

    // Without buffers no request can leave, and a missing reply then says nothing about the host,
    // so it stays among the told ones.
    device.Refuse({.call = "MBUF_TokenAlloc_fl", .times = board::ALWAYS});
    port.Receive(Gratuitous(host));
    Device::Pass(20s);
    EXPECT_EQ(manager.hosts, Hosts{host.ip}) << "while it can't be asked again";
    device.Allow();
    manager.Serve(UserManager::DETECTS, port.ifIndex, false);
    port.TakeSent();
    port.Receive(Gratuitous(host));
    Device::Pass(7s);
    EXPECT_EQ(port.TakeSent(), std::vector<Packet>{});
    device.ExpectCleanEnd();
}

TEST(UserManagementOfADomain, HearsOfTheGatewaysAddressesOnceItIsInItsCare)
{
    Bridge device(0, {ARP_COMP_TYPE_EUM});
    UserManager manager(device);
    manager.Start();
    device.Set({});
    device.BindVni();
    const Port gateway = device.AddGateway();
    device.interfaces.Set({.ifIndex = gateway.ifIndex}, ARP_IFM_ATTR_VRRP_IP_MASK,
                          Wire().U32(Ip("192.0.2.100")).U8(24).U8(7).U16(0));
    Device::Pass(1s);
    // The gateway's addresses exist before the care does. Serve then has to bring up both, the
    // interface's own and the virtual one.
    EXPECT_EQ(manager.hosts, Hosts{});
    manager.Serve(UserManager::AUTHORISES, gateway.ifIndex);
    Device::Pass(1s);
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.1", "192.0.2.100"}));
}

TEST(UserManagementOfADomain, HearsNothingOfAGatewayThatIsDownWhenTheVniChanges)
{
    Bridge device(0, {ARP_COMP_TYPE_EUM});
    UserManager manager(device);
    manager.Start();
    device.BindVni();
    const Port gateway = device.AddGateway();
    manager.Serve(UserManager::AUTHORISES, gateway.ifIndex);
    // The VNI is replaced while the gateway is down, and that change announces no address; coming
    // up does it instead.
    device.interfaces.SetState(gateway.ifIndex, false);
    device.Management().Delete(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = BD, .vni = VNI});
    device.BindVni(VNI + 1);
    Device::Pass(1s);
    EXPECT_EQ(manager.hosts, Hosts{});
    device.interfaces.SetState(gateway.ifIndex, true);
    Device::Pass(1s);
    EXPECT_EQ(manager.hosts, Hosts{"192.0.2.1"});
}

TEST(UserManagementOfADomain, HearsNothingOfAGatewayThatItHasLeft)
{
    const std::string host = "192.0.2.9";
    Bridge device(0, {ARP_COMP_TYPE_EUM});
    UserManager manager(device);
    manager.Start();
    const Port gateway = device.AddGateway();
    device.Management().Create(ARP_SETTING_STATIC_HOST,
                               settings::StaticHost{.ip = Ip(host), .ifIndex = gateway.ifIndex});
    manager.Serve(UserManager::AUTHORISES, gateway.ifIndex);
    Device::Pass(1s);
    EXPECT_EQ(manager.hosts, (Hosts{"192.0.2.1", host}));
    manager.Serve(UserManager::AUTHORISES, gateway.ifIndex, false);
    manager.hosts.clear();
    // The host's address becomes one of the gateway's own and is taken back again. As the care has
    // ended, neither change reaches the manager.
    device.interfaces.SetAddresses(gateway.ifIndex, {"192.0.2.1/24", host + "/24"});
    device.interfaces.SetAddresses(gateway.ifIndex, {"192.0.2.1/24"});
    Device::Pass(1s);
    EXPECT_EQ(manager.hosts, Hosts{});
}

TEST_F(UserManagement, KeepsInterfacesInItsCareBeforeAndBehindTheirConfiguration)
{
    constexpr uint32_t LATER = 77;
    // The answer -1 means that there is no interface at all, 0 one that is in nobody's care.
    const auto authorised = [&](uint32_t ifIndex) {
        return device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
            return ifnet ? ifnet->AuthFlag : -1;
        });
    };
    const board::Record interface = board::Record(32).U32(0, LATER).U32(4, 1);
    manager.Serve(UserManager::AUTHORISES, LATER);
    EXPECT_EQ(authorised(LATER), ARP_IF_AUTH_HOSTS);
    manager.Serve(UserManager::AUTHORISES, LATER, false);
    // An interface that was there just for the care goes with it.
    EXPECT_EQ(authorised(LATER), -1);

    manager.Serve(UserManager::AUTHORISES, LATER);
    device.Management().Create(ARP_SETTING_INTERFACE, interface);
    EXPECT_EQ(authorised(LATER), ARP_IF_AUTH_HOSTS);
    device.Management().Delete(ARP_SETTING_INTERFACE, interface);
    // Deleting the configuration removes the interface but not the care: the next Create brings it
    // up with the flag already set.
    EXPECT_EQ(authorised(LATER), -1);
    device.Management().Create(ARP_SETTING_INTERFACE, interface);
    EXPECT_EQ(authorised(LATER), ARP_IF_AUTH_HOSTS);
    manager.Serve(UserManager::DETECTS, LATER);
    manager.Serve(UserManager::DETECTS, LATER, false);
    EXPECT_EQ(authorised(LATER), ARP_IF_AUTH_HOSTS);
    manager.Serve(UserManager::AUTHORISES, LATER, false);
    EXPECT_EQ(authorised(LATER), 0);

    device.Management().Delete(ARP_SETTING_INTERFACE, interface);
    manager.Serve(UserManager::DETECTS, LATER);
    device.Management().Create(ARP_SETTING_INTERFACE, interface);
    // Detection alone gives ARP_IF_AUTH_VLINK. While authorisation holds as well, its flag wins,
    // and the other returns when it ends.
    EXPECT_EQ(authorised(LATER), ARP_IF_AUTH_VLINK);
    manager.Serve(UserManager::AUTHORISES, LATER);
    EXPECT_EQ(authorised(LATER), ARP_IF_AUTH_HOSTS);
    manager.Serve(UserManager::AUTHORISES, LATER, false);
    EXPECT_EQ(authorised(LATER), ARP_IF_AUTH_VLINK) << "that care goes on";

    manager.Crash();
    manager.Serve(UserManager::DETECTS, LATER, false);  // nobody is told of that
    manager.Start();
    // The new session claims authorisation only. The detection left from the session before isn't
    // confirmed, so it runs out within the 11 minutes.
    manager.Serve(UserManager::AUTHORISES, LATER);
    manager.Serve(UserManager::AUTHORISES, LATER, false);
    Device::Pass(11min);
    EXPECT_EQ(authorised(LATER), 0) << "the care of its last session ends";
    device.ExpectCleanEnd();
}

TEST_F(UserManagement, HasTenMinutesToTakeInterfacesIntoItsCareAgain)
{
    const Port other = device.AddInterface({.address = "198.51.100.1/24"});
    constexpr uint32_t LAST = 0xFFFFFFFF;
    manager.Start();
    for (const uint32_t ifIndex : {port.ifIndex, other.ifIndex, LAST}) {
        manager.Serve(UserManager::AUTHORISES, ifIndex);
    }
    manager.Crash();
    // These 20 minutes don't count: the time to claim interfaces again runs from the next Start,
    // so the port is still closed after 9 minutes and open after 11.
    Device::Pass(20min);
    manager.Serve(UserManager::AUTHORISES, port.ifIndex, false);  // nobody is told of that
    // As nobody is admitted from here on, an entry can appear only where the care has ended.
    manager.admits = [](auto &) { return false; };
    manager.Start();
    Device::Pass(9min);
    Appear("192.0.2.11");
    EXPECT_FALSE(device.Entry("192.0.2.11"));
    Device::Pass(2min);
    Appear("192.0.2.11");
    EXPECT_TRUE(device.Entry("192.0.2.11"));
    Port(other).Receive(Request({"198.51.100.7", "02:00:00:00:01:07"}, "198.51.100.1"));
    Device::Pass(0ms);
    EXPECT_FALSE(device.Entry("198.51.100.7")) << "it takes care of that one";
    device.ExpectCleanEnd();
}

/// Interfaces in the care of one that stands in for user management don't stay closed.
TEST_F(UserManagement, IsStoodInForWithItsInterfaces)
{
    device.AddPartner(ARP_COMP_TYPE_UKTARP);
    UserManager standIn{device, Device::Pid(ARP_COMP_TYPE_UKTARP)};
    device.RemovePartner(ARP_COMP_TYPE_EUM);
    standIn.admits = [](const std::string &ip) { return ip != "192.0.2.12"; };
    standIn.Serve(UserManager::AUTHORISES, port.ifIndex);
    standIn.Start();
    EXPECT_EQ(standIn.TakeNotices(), (Notices{4, 5}));
    Appear("192.0.2.11");
    Appear("192.0.2.12");
    EXPECT_TRUE(device.Entry("192.0.2.11"));
    EXPECT_FALSE(device.Entry("192.0.2.12"));
    EXPECT_EQ(standIn.hosts, (Hosts{"192.0.2.11"}));
    device.ExpectCleanEnd();
}

/// A second one stands beside user management, and in for it where that isn't deployed.
struct TwoUserManagers : UserManagement {
    Port other = device.AddInterface({.address = "198.51.100.1/24"});
    UserManager second{device, Device::Pid(ARP_COMP_TYPE_UKTARP)};

    TwoUserManagers()
    {
        device.AddPartner(ARP_COMP_TYPE_UKTARP);
        // Both refuse everybody, so an entry proves that the interface is in nobody's care, which
        // IsOpen relies on.
        manager.admits = second.admits = [](auto &) { return false; };
    }

    bool IsOpen(Port &port, const std::string &net)
    {
        port.Receive(Request({net + "7", "02:00:00:00:01:07"}, net + "1"));
        Device::Pass(0ms);
        return device.Entry(net + "7") != nullptr;
    }
};

TEST_F(TwoUserManagers, TakeNoInterfaceFromTheOneThatIsDeployed)
{
    manager.Start();
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    second.Start();
    // The second one's claim and its withdrawal both concern a port that the first holds, and
    // neither opens it.
    second.Serve(UserManager::AUTHORISES, port.ifIndex);
    second.Serve(UserManager::AUTHORISES, port.ifIndex, false);
    EXPECT_FALSE(IsOpen(port, "192.0.2."));

    // This interface belongs to the second manager, so it stays closed when the first restarts and
    // lets its ten minutes pass without claiming it.
    second.Serve(UserManager::AUTHORISES, other.ifIndex);
    manager.Crash();
    manager.Start();
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    Device::Pass(11min);
    EXPECT_FALSE(IsOpen(other, "198.51.100."));
    device.RemovePartner(ARP_COMP_TYPE_UKTARP);
    Device::Pass(61s);
    EXPECT_TRUE(IsOpen(other, "198.51.100.")) << "its own go with it";
    EXPECT_FALSE(IsOpen(port, "192.0.2."));
    device.ExpectCleanEnd();
}

TEST_F(TwoUserManagers, TheOneThatStandsInKeepsItsOwnInterfacesOnly)
{
    manager.Start();
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    second.Start();
    second.Serve(UserManager::AUTHORISES, other.ifIndex);
    device.RemovePartner(ARP_COMP_TYPE_EUM);
    Device::Pass(61s);
    EXPECT_FALSE(IsOpen(other, "198.51.100."));
    EXPECT_TRUE(IsOpen(port, "192.0.2."));
}

/// Messages get lost and come twice, hosts change and are sent away, either side restarts; in the end both agree.
TEST_F(UserManagement, AgreesWithTheDeviceAfterAnyTrouble)
{
    manager.Serve(UserManager::AUTHORISES, port.ifIndex);
    manager.admits = [](const std::string &ip) { return ip.back() != '5'; };
    // Comparing with != keeps the 40 rounds even where seed + 40 wraps around past the greatest
    // uint32_t.
    for (uint32_t seed = Seed(), end = seed + 40; seed != end; seed++) {
        std::mt19937 random(seed);
        const auto chance = [&](uint32_t percent) { return random() % 100 < percent; };
        // Of 100 messages about 20 are lost, a tenth of the other 80 come twice, and 72 arrive
        // once.
        manager.arrivals = [&] { return chance(20) ? 0 : chance(10) ? 2 : 1; };
        for (int step = 0; step < 60; step++) {
            const uint32_t kind = random() % 20;
            // Half the steps are packets. Address and MAC are drawn apart from 40 values each, so
            // a known address often comes with a new MAC.
            if (kind < 10) {
                const std::string ip = "192.0.2." + std::to_string(10 + random() % 40);
                port.Receive(Request({ip, "02:00:00:00:01:" + std::to_string(10 + random() % 40)}, own));
                Device::Pass(0ms);
            } else if (kind == 10) {
                manager.Crash();
                Device::Pass(std::chrono::seconds(random() % 10));
                manager.Start();
            } else if (kind == 11) {
                manager.RequestVerification();
            } else if (kind == 12) {
                manager.RequestSmoothing();
            } else if (kind == 13) {
                port.Down();
                port.Up();
            } else if (kind == 14) {
                manager.Serve(UserManager::AUTHORISES, port.ifIndex, false);
                manager.hosts.clear();  // it has no others
            } else if (kind == 15) {
                manager.Expel("192.0.2." + std::to_string(10 + random() % 40));
            } else if (kind == 16) {
                device.Board().StopPrimary();
                board::Run();
                device.Board().BecomePrimary();
                board::Run();
                manager.Crash();
                manager.Start();
            } else if (kind == 17) {
                manager.Serve(UserManager::DETECTS, port.ifIndex, chance(50));
            } else {
                Device::Pass(std::chrono::milliseconds(random() % 4000));
                manager.Repeat();
            }
        }
        // From here messages arrive once, and both services are set to a known state, since the
        // steps may have left them either way.
        manager.arrivals = [] { return 1; };
        manager.Serve(UserManager::DETECTS, port.ifIndex, false);
        manager.Serve(UserManager::AUTHORISES, port.ifIndex);
        // Half a minute of repeats lets open exchanges end before the verification settles what
        // still differs.
        for (int i = 0; i < 6; i++) {
            manager.Repeat();
            Device::Pass(5s);
        }
        manager.RequestVerification();
        Device::Pass(20s);
        ASSERT_EQ(State(), ARP_EUM_IN_STEP) << "seed " << seed;
        // This address lies outside the drawn 10 to 49, so its entry shows that newcomers are
        // still let in after the trouble; the loop up to 99 covers it.
        Appear("192.0.2.77");
        Hosts here;
        for (int i = 10; i < 100; i++) {
            const std::string ip = "192.0.2." + std::to_string(i);
            if (device.Entry(ip)) {
                here.insert(ip);
            }
        }
        ASSERT_EQ(manager.hosts, here) << "seed " << seed;
        ASSERT_TRUE(here.count("192.0.2.77")) << "seed " << seed;
    }
    device.ExpectCleanEnd();
}

}  // namespace

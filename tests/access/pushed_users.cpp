// Users that user management pushes: each kind finds its place, and none is lost or kept by mistake.

#include <random>

#include "access/user_items.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"
#include "security/arp_bas_user.h"
#include "security/relay_users.h"
#include "user_manager.h"

namespace {

using namespace lab;

// Plays user management towards the device: users are written as wire items, pushed or told one at
// a time, and then looked up in the device by address. Add and Delete build the bytes, the
// UserManager carries them and counts in gaps how often it was asked for what is missing, and
// IsUser and Users read the outcome. A push replaces the earlier users once it has come to its
// end, whereas a change outside a push counts at once. The tests cut in with crashes, lost
// numbers, refused memory, a second manager and malformed messages.
constexpr uint16_t VLAN = 10;

struct User {
    std::string ip = "192.0.2.7", mac = "02:00:00:00:00:07";
    uint16_t kind = ARP_EUM_USER_DYNAMIC;
    uint32_t port = 0;
};

Wire MacOf(const User &user)
{
    const ARP_MAC mac = Mac(user.mac);
    Wire bytes;
    bytes.Raw({mac.byte, mac.byte + 6});
    return bytes;
}

// The stated length 96 leaves out the 4 bytes of type and length, so the item is padded to 100.
// The address stands at offset 32.
Wire Add(const User &user)
{
    Wire item = Wire().U16(4).U16(96).U32(0).Raw(MacOf(user)).U16(user.kind).U32(user.port).U16(VLAN).U16(0).U16(0);
    item.U16(0).U32(0).U32(Ip(user.ip));
    item.resize(100);
    return item;
}

// Here the address comes before the MAC, at offset 8, and 32 stated bytes make an item of 36.
Wire Delete(const User &user)
{
    Wire item = Wire().U16(5).U16(32).U32(0).U32(Ip(user.ip)).Raw(MacOf(user)).U16(user.kind).U32(user.port).U16(VLAN);
    item.resize(36);
    return item;
}

struct PushedUsers : testing::Test {
    Device device{{.partners = {ARP_COMP_TYPE_EUM}}};
    UserManager manager{device};

    bool IsUser(const std::string &ip)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_FindDynL2Usr(0, VLAN, Ip(ip), ctx) != nullptr; });
    }

    std::set<std::string> Users(const std::vector<std::string> &all)
    {
        std::set<std::string> known;
        for (const std::string &ip : all) {
            if (IsUser(ip)) {
                known.insert(ip);
            }
        }
        return known;
    }
};

TEST_F(PushedUsers, OfEveryKindComeAndGo)
{
    manager.Start();
    const auto isRelay = [&] {
        return device.Run([](ARP_COMP_CB *ctx) { return ARP_USER_FindRelayUsr(0, Ip("192.0.2.7"), ctx) != nullptr; });
    };
    for (const uint16_t kind : {ARP_EUM_USER_STATIC, ARP_EUM_USER_DYNAMIC}) {
        manager.Tell(Add({.kind = kind}));
        EXPECT_TRUE(IsUser("192.0.2.7")) << kind;
        manager.Tell(Delete({.kind = kind}));
        EXPECT_FALSE(IsUser("192.0.2.7")) << kind;
    }
    manager.Tell(Add({.kind = 3}));
    EXPECT_FALSE(IsUser("192.0.2.7"));
    uint32_t answers = 0;  // only new relay users are acknowledged
    // The counter takes the place of the manager's own handler, so the manager handles no answers
    // until take is put back.
    const auto take = std::exchange(manager.endpoint.onMessage, [&](const board::Message &) { answers++; });
    manager.Tell(Add({.kind = ARP_EUM_USER_RELAY}));
    EXPECT_TRUE(isRelay());
    EXPECT_EQ(answers, 1u);
    manager.Tell(Delete({.kind = ARP_EUM_USER_RELAY}));
    EXPECT_FALSE(isRelay());
    EXPECT_EQ(answers, 1u);
    manager.endpoint.onMessage = take;

    Wire shortened = Wire().U16(4).U16(90);  // one that says less than it should hides nobody behind it
    // 94 bytes are the 4 of type and length and the stated 90, six short of a full item, so the
    // next item begins right where the length says.
    shortened.resize(94);
    manager.Tell(Wire().Raw(shortened).Raw(Add({.ip = "192.0.2.8"})));
    EXPECT_TRUE(IsUser("192.0.2.8"));
    EXPECT_EQ(manager.gaps, 0u);
    device.ExpectCleanEnd();
}

TEST_F(PushedUsers, AreForgottenOnceTheyAreNotToldAgain)
{
    manager.users = {Add({.ip = "192.0.2.7"}), Add({.ip = "192.0.2.8"})};
    manager.Start();
    EXPECT_TRUE(IsUser("192.0.2.7") && IsUser("192.0.2.8"));
    // The list is changed before the restart: the crash alone forgets nobody, and the push of the
    // next Start leaves the second user out.
    manager.users.pop_back();
    manager.Crash();  // what went meanwhile is gone when it comes back
    EXPECT_TRUE(IsUser("192.0.2.8"));
    manager.Start();
    EXPECT_TRUE(IsUser("192.0.2.7"));
    EXPECT_FALSE(IsUser("192.0.2.8"));
    device.ExpectCleanEnd();
}

TEST_F(PushedUsers, AreAskedForAgainWhenTheyFoundNoMemory)
{
    const std::vector<std::string> all = {"192.0.2.7", "192.0.2.8"};
    manager.users = {Add({.ip = all[0]}), Add({.ip = all[1], .kind = ARP_EUM_USER_STATIC})};
    manager.Start();
    // Refusals start after 0 to 7 successful allocations, so memory runs out at a different step
    // in each round, and they go on until Allow.
    for (uint32_t allocation = 0; allocation < 8; allocation++) {
        SCOPED_TRACE(allocation);
        // Both go first, so that whoever is found at the end of a round was added in it.
        manager.Tell(Delete({.ip = all[0]}));
        manager.Tell(Delete({.ip = all[1], .kind = ARP_EUM_USER_STATIC}));
        EXPECT_EQ(Users(all), std::set<std::string>{});
        device.Refuse({.call = "ZEL_Malloc_F", .skip = allocation, .times = 100});
        manager.Tell(Wire(manager.users[0]).Raw(manager.users[1]));
        device.Allow();
        Device::Pass(20s);
        EXPECT_EQ(Users(all), std::set<std::string>(all.begin(), all.end()));
    }
    manager.gaps = 0;
    device.Refuse({.call = "ZEL_Malloc_F", .times = board::ALWAYS});
    manager.Tell(Add({.ip = "192.0.2.9"}));
    Device::Pass(2h);
    EXPECT_EQ(Users(all), std::set<std::string>(all.begin(), all.end())) << "what is known stays";
    // At most 14 requests in 7200 seconds: asking again goes on at long intervals, on average
    // about 514 seconds or more.
    EXPECT_LT(manager.gaps, 15u);
}

TEST_F(PushedUsers, BelongToOneThatStandsInOnlyWhileUserManagementIsNotDeployed)
{
    constexpr uint8_t CONSUMER = 11;
    const std::vector<std::string> all = {"192.0.2.7", "192.0.2.8"};
    device.AddPartner(ARP_COMP_TYPE_UKTARP);
    UserManager standIn{device, Device::Pid(ARP_COMP_TYPE_UKTARP)};
    manager.users = {Add({.ip = "192.0.2.7"})};
    manager.Start();
    standIn.users = {Add({.ip = "192.0.2.8"})};
    standIn.Start();
    EXPECT_EQ(Users(all), std::set<std::string>{"192.0.2.7"}) << "it takes nothing over";

    device.RemovePartner(ARP_COMP_TYPE_EUM);
    board::Run();
    // The push made while user management was deployed counted for nothing, so it is made again.
    // The users of the old one go within the 61 seconds.
    standIn.Start();
    Device::Pass(61s);
    EXPECT_EQ(Users(all), std::set<std::string>{"192.0.2.8"}) << "only what the old one told has gone";

    device.AddPartner(ARP_COMP_TYPE_EUM);
    board::Run();
    uint32_t answers = 0;
    const auto take = std::exchange(manager.endpoint.onMessage, [&](const board::Message &) { answers++; });
    manager.Send(CONSUMER);
    board::Run();
    EXPECT_EQ(answers, 1u) << "the push of the other one is over";
    manager.endpoint.onMessage = take;
    manager.Start();
    EXPECT_EQ(Users(all), std::set<std::string>{"192.0.2.7"});
    device.ExpectCleanEnd();
}

TEST_F(PushedUsers, AreAskedOfTheOneThatStandsInFromNowOn)
{
    device.AddPartner(ARP_COMP_TYPE_UKTARP);
    UserManager standIn{device, Device::Pid(ARP_COMP_TYPE_UKTARP)};
    manager.Start();
    standIn.users = {Add({.ip = "192.0.2.8"})};
    standIn.Start();
    EXPECT_EQ(Users({"192.0.2.8"}), std::set<std::string>{});
    device.RemovePartner(ARP_COMP_TYPE_EUM);
    Device::Pass(10s);
    EXPECT_EQ(Users({"192.0.2.8"}), std::set<std::string>{"192.0.2.8"});
    device.ExpectCleanEnd();
}

TEST_F(PushedUsers, WaitForTheirTurnAfterALostMessage)
{
    enum : uint8_t { BEGIN = 3, BATCH = 4, END = 5, GAP = 6, CHANGE = 7 };
    const auto send = [&](uint8_t type, uint32_t number, const std::string &ip = "") {
        manager.Send(type, number, ip.empty() ? Wire() : Add({.ip = ip}));
        board::Run();
    };
    manager.Start();
    // The test sends the push by hand, so the manager mustn't answer requests with one of its own.
    manager.answers = false;
    send(CHANGE, 1, "192.0.2.6");
    send(BEGIN, 1);
    send(BATCH, 2, "192.0.2.7");
    // Number 3 is missing after 2, so this batch isn't taken and a new push is asked for. Until
    // that begins, the late 3 and the change don't count either.
    send(BATCH, 4, "192.0.2.9");
    EXPECT_EQ(manager.gaps, 1u);
    send(BATCH, 3, "192.0.2.8");
    send(CHANGE, 1, "192.0.2.8");
    EXPECT_EQ(Users({"192.0.2.6", "192.0.2.7", "192.0.2.8", "192.0.2.9"}),
              (std::set<std::string>{"192.0.2.6", "192.0.2.7"}));
    Device::Pass(9s);
    // Three more requests in 9 seconds: asking is repeated until it is acknowledged, as the GAP
    // with the ACK flag does below.
    EXPECT_EQ(manager.gaps, 4u);
    send(END, 5);
    EXPECT_EQ(manager.gaps, 5u);
    EXPECT_TRUE(IsUser("192.0.2.6"));  // nobody is forgotten by half a push
    manager.Send(GAP, 0, {}, ARP_MSG_FLAG_ACK);
    Device::Pass(9s);
    EXPECT_EQ(manager.gaps, 5u);
    send(BEGIN, 1);
    send(BATCH, 2, "192.0.2.8");
    send(END, 3);
    EXPECT_EQ(Users({"192.0.2.6", "192.0.2.7", "192.0.2.8"}), (std::set<std::string>{"192.0.2.8"}));
    device.ExpectCleanEnd();
}

/// Where a VLAN guards against spoofing an entry lives as long as its user, and strangers have none.
TEST_F(PushedUsers, HoldTheirEntriesWhereSpoofingIsGuardedAgainst)
{
    constexpr uint16_t ADD = 42, DELETE = 43;
    const Port main = device.AddInterface({.address = ""});
    Port port(device, device.host::Device::AddInterface({.mainIfIndex = main.ifIndex, .outerVlan = VLAN}));
    const auto account = [&](uint16_t type, const User &user) {
        Wire item = Wire().U16(type).U16(32).U32(0).U32(0).U32(Ip(user.ip)).Raw(MacOf(user)).U16(user.kind);
        manager.Tell(item.U32(port.ifIndex).U16(VLAN).U16(0).U32(~0U));
    };
    const auto appear = [&] {
        Packet request = Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1");
        request.outerVlan = VLAN;
        port.Receive(request);
    };
    manager.Start();
    appear();
    ASSERT_TRUE(device.Entry("192.0.2.7"));
    // A user at the same address with another MAC contradicts the entry. It is deleted again
    // before the guard is set, so that it doesn't stand against the host there.
    account(ADD, {.mac = "02:00:00:00:00:08"});
    EXPECT_TRUE(device.Entry("192.0.2.7"));  // no guard
    account(DELETE, {.mac = "02:00:00:00:00:08"});

    device.Management().Create(ARP_SETTING_VLAN, board::Record(18).U32(0, 0).U16(4, VLAN).U32(10, 1));
    appear();
    ASSERT_TRUE(device.Entry("192.0.2.7"));
    // The entry outlasts an hour while its user is there; the same hour suffices for it to go once
    // the user has been deleted.
    account(ADD, {});
    Device::Pass(60min);
    ASSERT_TRUE(device.Entry("192.0.2.7"));
    account(DELETE, {});
    Device::Pass(60min);
    EXPECT_FALSE(device.Entry("192.0.2.7"));
    appear();
    account(ADD, {});
    // The account was told directly and isn't in manager.users, so this push leaves it out, which
    // ends the user as a deletion does.
    manager.Push();  // without the user
    Device::Pass(60min);
    EXPECT_FALSE(device.Entry("192.0.2.7"));
    appear();
    account(ADD, {.mac = "02:00:00:00:00:08"});
    EXPECT_FALSE(device.Entry("192.0.2.7"));
    device.ExpectCleanEnd();
}

/// Whatever user management says of lengths, nothing beyond a message is read, and the next good one counts.
TEST_F(PushedUsers, AreTakenAfterMessagesThatLieAboutLengths)
{
    device.AddInterface();
    std::mt19937 random(7);
    manager.Start();
    manager.answers = false;
    for (uint32_t i = 0; i < 20'000; i++) {
        constexpr uint8_t TYPES[] = {0, 1, 2, 3, 4, 5, 6, 7, 8, 8, 8, 11};
        constexpr uint16_t ITEMS[] = {1, 4, 5, 14, 14, 14, 19, 20, 37, 39, 40, 41, 42, 43, 94, 104, 105};
        Wire message;
        message.U16(0).U8(random() % 2 ? ARP_MSG_FLAG_ACK : 0).U8(TYPES[random() % std::size(TYPES)]);
        message.U32(random() % 3).U32(random() % 3);
        for (uint32_t items = random() % 4; items > 0; items--) {
            const size_t length = random() % 110;
            message.U16(ITEMS[random() % std::size(ITEMS)]);
            // Seven times in eight the stated length is the true one, so that parsing often gets
            // beyond the first item; otherwise it is anything from 0 to 199, whatever follows.
            message.U16(static_cast<uint16_t>(random() % 8 ? length : random() % 200));
            for (size_t at = 0; at < length; at++) {
                message.U8(random() % 3 ? 0 : static_cast<uint8_t>(random() % 5));
            }
        }
        // The total length lies just as often, and is written high byte first: 300 becomes 1 and
        // 44.
        const size_t told = random() % 8 ? message.size() : random() % 200;
        message[0] = static_cast<uint8_t>(told >> 8);
        message[1] = static_cast<uint8_t>(told);
        manager.endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_EUM), message);
        board::Run();
    }
    Device::Pass(1min);
    manager.answers = true;
    manager.users = {Add({.ip = "192.0.2.8"})};
    manager.Crash();
    manager.Start();
    EXPECT_TRUE(IsUser("192.0.2.8"));
    EXPECT_EQ(device.Destroy(), 0u);
    EXPECT_EQ(device.Left(), std::vector<std::string>{});
}

}  // namespace

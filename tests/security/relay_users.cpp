// Users behind a DHCP relay: where the device asks for them, and how long it knows them.

#include "access/user_items.h"
#include "diagnostics/arp_bas_innerdata_user.h"
#include "lab.h"
#include "security/relay_users.h"

namespace {

using namespace lab;

// Checks how long the device remembers users behind a DHCP relay, which one it drops when its
// table is full, and how it asks for them. Users are added straight through the device's context,
// simulated time passes, and a lookup tells whether they are still there. The last test follows
// one user from a missed address to the ARP entry that takes its place.
constexpr uint32_t MOST = 65536;

struct RelayUsers : testing::Test {
    Device device{{.partners = {ARP_COMP_TYPE_FES}}};

    void Add(uint32_t ipAddr, uint32_t ifIndex = 1, uint16_t outer = 0, uint16_t inner = 0)
    {
        const ARP_EUM_USER_ITEM item{
            .kind = ARP_EUM_USER_RELAY, .ifIndex = ifIndex, .peVid = outer, .ceVid = inner, .ipAddr = ipAddr};
        device.Run([&](ARP_COMP_CB *ctx) { ARP_USER_AddOrRenewRelayUsr(&item, 1, ctx); });
    }

    bool Knows(uint32_t ipAddr)
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_USER_FindRelayUsr(0, ipAddr, ctx) != nullptr; });
    }
};

TEST_F(RelayUsers, AreForgottenAnHourAfterTheyWereToldLast)
{
    Add(1);
    Add(2);
    device.Pass(30min);
    Add(2);
    // User 1 is now 61 minutes old and gone, while user 2, renewed after 30 minutes, has reached
    // 31. The last wait takes user 2 to 61 minutes as well.
    device.Pass(31min);
    EXPECT_FALSE(Knows(1));
    EXPECT_TRUE(Knows(2));
    device.Pass(30min);
    EXPECT_FALSE(Knows(2));
    device.ExpectCleanEnd();
}

TEST_F(RelayUsers, GiveWayWhenThereAreTooMany)
{
    for (uint32_t ipAddr = 1; ipAddr <= MOST; ipAddr++) {
        Add(ipAddr);
    }
    // Renewing user 1 in the full table leaves user 2 as the one told longest ago, so the next new
    // address pushes out 2 and spares both 1 and 3.
    Add(1);
    EXPECT_TRUE(Knows(2));
    Add(MOST + 1);
    EXPECT_TRUE(Knows(1));
    EXPECT_FALSE(Knows(2));
    EXPECT_TRUE(Knows(3));
    device.ExpectCleanEnd();
}

TEST_F(RelayUsers, AreAskedInTheirVlansUntilTheyAnswer)
{
    const std::string user = "192.0.2.7", mac = "02:00:00:00:00:07";
    const Port main = device.AddInterface({.address = ""});
    Port sub(device, static_cast<host::Device &>(device).AddInterface(
                         {.address = "192.0.2.1/24", .mainIfIndex = main.ifIndex, .outerVlan = 100, .innerVlan = 200}));
    device.Pass(30s);
    sub.TakeSent();
    Add(Ip(user), sub.ifIndex, 100, 200);
    device.Miss(sub.ifIndex, user);
    device.Pass(0ms);
    // TakeSent empties the queue, so each call counts just the requests sent since the one before.
    const auto asked = [&] {
        size_t count = 0;
        for (const Packet &packet : sub.TakeSent()) {
            EXPECT_EQ(packet.target.ip, user);
            EXPECT_EQ(packet.outerVlan, 100);
            EXPECT_EQ(packet.innerVlan, 200);
            count++;
        }
        return count;
    };
    EXPECT_EQ(asked(), 1u);
    const auto shown = device.Show(ARP_MNT_GetRelayUsrInfo);
    ASSERT_EQ(shown.size(), 2u);
    EXPECT_EQ(shown[0].find("  DHCP relay user Count = 1 \r\n"), 0u);
    // Asked for by address, the user is shown without the count line, hence the cut after the
    // first line feed.
    EXPECT_EQ(device.Show(ARP_MNT_GetRelayUsrInfo, {"0", user}).at(0), shown[0].substr(shown[0].find('\n') + 1));
    device.Pass(8s);
    EXPECT_EQ(asked(), 1u);

    device.Miss(sub.ifIndex, user);
    Packet answer = Reply({user, mac}, {"192.0.2.1", "02:00:00:00:00:01"});
    answer.outerVlan = 100;
    answer.innerVlan = 200;
    sub.Receive(answer);
    ASSERT_TRUE(device.Entry(user));
    EXPECT_FALSE(Knows(Ip(user)));
    device.ExpectCleanEnd();
}

}  // namespace

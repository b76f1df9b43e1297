// A device knows its access users, their groups and interfaces as if their manager had told them just now, whatever it
// told before. Every normal run draws the same lives; scripts/hunt access draws others.

#include "access/access_items.h"
#include "access/arp_bras_partner.h"
#include "dum_board.h"
#include "picture.h"
#include "story.h"

namespace {

using namespace access_users;

// Plays random lives of a device whose access manager adds, changes and withdraws users and
// groups, and checks that the route to a state leaves no trace in it. Life keeps in Known what the
// manager would tell now, and a Step changes that record and the running Server together. Compare
// pictures the lived device, then builds a second Server, tells it the final Known alone, and
// compares both pictures.
constexpr uint32_t GROUPS[] = {5, 6};

/// What their manager knows.
struct Known {
    uint32_t flags = APART;
    std::set<uint32_t> groups;
    std::map<std::string, User> users;  // by address
};

struct Server {
    Device device;
    // Members are built in this order before the constructor's body, so the interface exists
    // before the modules are initialised, and library refers into device, which must outlive it.
    Port port = device.AddInterface({.address = ""});
    board::DataCollection &library = device.Part<board::DataCollection>();

    Server()
    {
        device.Run(ARP_BDATA_Init);
        device.Run(ARP_BRAS_Init);
        device.Run([](ARP_COMP_CB *ctx) { ARP_BRAS_DeployBumCreate(MANAGER_TYPE, MANAGER, ctx); });
    }

    ~Server()
    {
        // Undoes the constructor in reverse while device still exists, as members are destroyed
        // after this body.
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_BRAS_DeInit(ctx);
            ARP_BDATA_DeInit(ctx);
        });
    }

    void Tell(const Wire &item)
    {
        library.Receive(MANAGER, USERS, item);
    }

    void Control(uint8_t operation)
    {
        library.Receive(MANAGER, CONTROL, Wire().U16(3).U16(8).U32(0).U16(0).U8(operation).U8(0));
    }

    void TellUsers(const Known &known)
    {
        for (const auto &[ip, user] : known.users) {
            Tell(AddUser(user));
        }
    }

    /// Their manager comes, maybe again, and tells all that it knows.
    void Begin(const Known &known)
    {
        // Down comes before up even on a new server, so the same call serves a first start and a
        // restart.
        device.Run([](ARP_COMP_CB *ctx) {
            ARP_BRAS_BumStatusDown(MANAGER_TYPE, MANAGER, ctx);
            ARP_BRAS_BumStatusUp(MANAGER_TYPE, MANAGER, ctx);
        });
        Control(BEGIN);
        Tell(AddInterface(known.flags));
        for (const uint32_t group : known.groups) {
            Tell(AddGroup(group));
        }
        TellUsers(known);
        Control(END);
    }

    void Say(const User &user)
    {
        Packet packet = Request(user, GATEWAY);
        packet.outerVlan = user.outerVlan;
        port.Receive(packet);
    }

    /// What it has sent since, each packet with how often.
    Picture Sent()
    {
        // Counting by text makes the picture independent of the order of sending: one packet sent
        // three times becomes a single line ending in ", 3 times".
        std::map<std::string, int> packets;
        for (const Packet &packet : port.TakeSent()) {
            std::ostringstream text;
            text << packet;
            packets[text.str()]++;
        }
        Picture picture;
        for (const auto &[packet, count] : packets) {
            picture.insert(packet + ", " + std::to_string(count) + " times");
        }
        return picture;
    }

    /// What it shows and answers, and whom it asks how often.
    Picture Look(const Known &known)
    {
        port.TakeSent();
        Picture picture;
        for (const auto &[ip, user] : known.users) {
            Say(user);
        }
        // Taken before time passes, so that replies to Say stay apart from what the device sends
        // by itself in the two minutes after.
        picture.Add("answer", Sent());
        Device::Pass(2min);
        picture.Add("unasked", Sent());
        picture.Add("", LookAt(device));
        return picture;
    }

    /// Whom it asks of those who have just been told and say nothing.
    Picture Ask()
    {
        port.TakeSent();
        Device::Pass(2min);
        return Sent();
    }
};

class Life : public Chance {
public:
    explicit Life(uint32_t seed) : Chance(seed)
    {
        server->Begin(known);
    }

    void Step()
    {
        // Three addresses, two groups and two MACs are few enough for steps to meet: a user is
        // replaced, or a MAC turns up at another address.
        const std::string ip = "10.0.0." + std::to_string(7 + Below(3));
        const uint32_t group = GROUPS[Below(2)];
        switch (Below(8)) {
        case 0:
        case 1:
        case 2: {
            // The group may be 0 or one that is not in known.groups at the moment, so users also
            // come before their group does.
            const User user = {.ip = ip,
                               .mac = "02:00:00:00:00:0" + std::to_string(7 + Below(2)),
                               .group = Sometimes(2) ? 0 : group,
                               .times = static_cast<uint16_t>(Below(4)),
                               .seconds = static_cast<uint16_t>(5 * (1 + Below(2)))};
            last = "user " + ip + ", " + user.mac + ", group " + std::to_string(user.group) + ", " +
                   std::to_string(user.times) + " probes every " + std::to_string(user.seconds) + " s";
            known.users[ip] = user;
            server->Tell(AddUser(user));
            break;
        }
        case 3:
            last = ip + " goes";
            // Without this check, known.users[ip] would insert an empty user and its deletion
            // would be told.
            if (known.users.contains(ip)) {
                server->Tell(DeleteUser(known.users[ip]));
                known.users.erase(ip);
            }
            break;
        case 4: {
            const bool goes = known.groups.erase(group) != 0;
            last = "group " + std::to_string(group) + (goes ? " goes" : " comes");
            if (!goes) {
                known.groups.insert(group);
            }
            server->Tell(AddGroup(group, goes ? 52 : 51));
            break;
        }
        case 5:
            known.flags = Sometimes(2) ? PROXY_ALL : Sometimes(2) ? PROXY_NONE : APART;
            last = "interface with flags " + std::to_string(known.flags);
            server->Tell(AddInterface(known.flags));
            break;
        case 6:
            TellAgain();
            break;
        default:
            last = "time passes";
            Device::Pass(std::chrono::seconds(Below(30)));
        }
    }

    std::string Compare()
    {
        // Look lets the users speak and then two minutes pass, so it comes before they are told
        // again and Ask finds them silent. The fresh device is asked first, right after Begin, for
        // the same reason.
        Picture lived = server->Look(known);
        TellAgain();  // all have been silent for a while
        lived.Add("asked", server->Ask());
        // The new server is complete before the assignment destroys the old one, so two devices
        // exist for a moment.
        server = std::make_unique<Server>();
        server->Begin(known);
        const Picture asked = server->Ask();
        Picture fresh = server->Look(known);
        fresh.Add("asked", asked);
        return lab::Compare(lived, fresh, {"uiDetectTimer", "uiRecvArp", "usDetectFailNum", "   "});
    }

    std::string last;

private:
    void TellAgain()
    {
        const bool isAnew = Sometimes(2);
        last = isAnew ? "the manager begins anew" : "all users are told again";
        isAnew ? server->Begin(known) : server->TellUsers(known);
    }

    std::unique_ptr<Server> server = std::make_unique<Server>();
    Known known;
};

TEST(UsersAnew, AreKnownAsTheirManagerToldThemLast)
{
    // Each life has its own seed, so a failure can be repeated alone: with a first seed of 100,
    // the third life has 102.
    for (uint32_t life = 0; life < Setting("ARP_TEST_LIVES", 20); life++) {
        const uint32_t seed = Seed() + life;
        EXPECT_EQ(ShortestLife<Life>(
                      30, [](Life &one) { return one.Compare(); }, seed),
                  "")
            << "seed " << seed;
    }
}

}  // namespace

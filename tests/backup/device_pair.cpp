// Two devices back each other up and live through everything that can happen to them, in any order. Whenever they come
// to rest, the one that receives has the hosts of the one that sends. ARP_TEST_SEED repeats a run, ARP_TEST_STEPS makes
// it longer.

#include <algorithm>
#include <array>

#include "backup/arp_bas_rbp.h"
#include "backup_service.h"
#include "bookkeeping.h"
#include "chance.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "management/setting_classes.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/walk.h"

namespace {

using namespace lab;

// Runs two simulated devices through random events and checks at every twentieth step that their
// host tables agree. Member is a device with its interfaces and a BackupService; Pair owns two and
// connects their services, so that what one device sends reaches the other. Step draws one event
// and runs it. Rest ends the disturbances, sets matching roles, lets time pass until the dynamic
// hosts stop changing, and returns the differences as text. Events leave their effects in shared
// fields such as oneInLost and isConnected, which Rest must put right before it compares.
constexpr uint32_t MAIN = 1, FIRST_SUB = 11, SUBS = 3;  // sub-interfaces, each with a VLAN of its own
// Events use host numbers 2 to 151, as 1 is the interface's own address; Rest adds 152, which no
// event hears or forgets.
constexpr int HOSTS = 150;                              // on each interface

using Hosts = std::map<std::string, std::string>;  // MACs by address

struct Member : Device {
    explicit Member(uint32_t pid)
        : Device({.place = {.pid = pid, .cid = pid + 1}, .partners = {ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM}})
    {
        AddInterface({.address = "10.1.0.1/24", .ifIndex = MAIN});
        for (uint32_t ifIndex = FIRST_SUB; ifIndex < FIRST_SUB + SUBS; ifIndex++) {
            AddSub(ifIndex);
        }
        service.Cover(MAIN);
    }

    /// It tells everything every minute.
    void RepeatTransfers()
    {
        Management().Create(ARP_SETTING_PRODUCT,
                            board::Record(65).U32(0, 1).U32(16, 1).U32(20, plan.expireTime).U32(24, 100).U32(32, 1));
    }

    void AddSub(uint32_t ifIndex)
    {
        // Interface 11 gets VLAN 110. HearOne derives the VLAN the same way, so both must change
        // together.
        const auto vlanId = static_cast<uint16_t>(ifIndex * 10);
        host::Interface sub = {.address = "10." + std::to_string(ifIndex) + ".0.1/24"};
        sub.ifIndex = ifIndex;
        sub.mainIfIndex = MAIN;
        sub.outerVlan = vlanId;
        Management().Create(ARP_SETTING_IF_FIRST_QINQ, board::Record(16).U32(0, ifIndex).U16(8, vlanId));
        host::Device::AddInterface(sub);
        Management().Create(ARP_SETTING_IF_FIRST_QINQ, board::Record(16).U32(0, ifIndex).U16(8, vlanId));
    }

    /// Hosts that it found out itself, or that it knows from the backup peer.
    Hosts HostsOf(uint8_t type)
    {
        Hosts hosts;
        Run([&](ARP_COMP_CB *ctx) {
            for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
                for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet.entries)) {
                    if (entry.key.ArpType == type && !ARP_ENTRY_IsIncomplete(&entry)) {
                        hosts[ARP_IpText(entry.key.IpAddr).text] = Text(entry.MacAddr);
                    }
                }
            }
        });
        return hosts;
    }

    /// Whose time is over within the next minutes is forgotten now.
    void ForgetOldHosts()
    {
        Run([&](ARP_COMP_CB *ctx) {
            for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
                ARP_TABLE_WalkIf(&ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
                    // With now at 1000, an entry that expires at 1299 is deleted and one that
                    // expires at 1300 stays, so a host that is left has at least 300 seconds to
                    // outlast the waiting in Rest.
                    if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC &&
                        entry->ExpireTime < ARP_TIMER_PUB_GetCurSecond() + 300) {
                        ARP_TABLE_DelArpTable(entry, ctx);
                    }
                });
            }
        });
    }

    BackupService service{*this};
};

class Pair : Chance {
public:
    explicit Pair(uint32_t seed) : Chance(seed)
    {
        for (Member &member : members) {
            member.service.loses = [this] { return oneInLost != 0 && Sometimes(oneInLost); };
            // Set before Connect, because the service tells the version at the moment the channel
            // comes up.
            member.service.version = version;
            if (!hasRequests) {
                member.RepeatTransfers();
            }
        }
        Device::Pass(6s);
        sender->service.Connect(receiver->service);
    }

    void Step()
    {
        struct Event {
            int weight;
            const char *what;
            void (Pair::*happens)();
        };
        // The weights add up to 835, so hosts are heard in about 300 of 835 steps and a board
        // steps down in about 10.
        constexpr Event EVENTS[] = {
            {300, "hosts are heard", &Pair::Hear},
            {100, "hosts go", &Pair::Forget},
            {200, "time passes", &Pair::Pass},
            {40, "a device gets another role", &Pair::ChangeRole},
            {30, "an interface goes down and comes up", &Pair::Flap},
            {20, "an interface is deleted and comes back", &Pair::ReplaceInterface},
            {15, "an interface leaves the profile and returns", &Pair::Rebind},
            {10, "the profile loses its id and gets it back", &Pair::ReplaceId},
            {30, "messages get lost, or no more", &Pair::Disturb},
            {20, "the channel breaks, or works again", &Pair::BreakChannel},
            {30, "flow control", &Pair::ControlFlow},
            {20, "the platform refuses something", &Pair::Refuse},
            {10, "a service restarts", &Pair::RestartService},
            {10, "a board steps down and takes over again", &Pair::SwitchBoards},
        };
        const Event &event = Draw(EVENTS);
        last = event.what;
        (this->*event.happens)();
    }

    /// All trouble ends, and one of them backs up the other, or each the other. Tells the differences, or nothing.
    std::string Rest()
    {
        oneInLost = 0;
        for (Member &member : members) {
            member.Allow();
            member.service.endpoint.SetFlowControl(false);
        }
        // BreakChannel toggles, so it mends the channel only if it is broken now.
        if (!isConnected) {
            BreakChannel();
        }
        if (Sometimes(2)) {
            std::swap(sender, receiver);
        }
        const bool areEqual = Sometimes(3);
        if (areEqual) {  // each takes the other's hosts over, and gives them a new life
            members[0].ForgetOldHosts();
            members[1].ForgetOldHosts();
        }
        sender->service.SetRole(areEqual ? BackupService::EQUAL : BackupService::BACKUP);
        // By way of NEITHER, the receiver's role changes even if it already had the one that
        // follows.
        receiver->service.SetRole(BackupService::NEITHER);
        receiver->service.SetRole(areEqual ? BackupService::EQUAL : BackupService::RECEIVE);
        Device::Pass(10s);
        oneInLost = !areEqual && Sometimes(2) ? 3 : 0;  // messages that get lost now must be noticed
        for (int i = Below(5); i > 0; i--) {
            Hear(*sender);
            if (!areEqual) {  // the other one may have heard the host itself
                Forget(*sender);
            }
            Device::Pass(1s);
        }
        oneInLost = 0;
        // A lost message shows only when a later one arrives with a number too high, so one more
        // must follow after losses have ended. The MAC's last byte differs from one rest to the
        // next (11 at the first, 12 at the second, 10 at the 200th), so there is news to send even
        // if the host is already known.
        HearOne(*sender, FIRST_SUB, HOSTS + 2, static_cast<uint8_t>(10 + ++rests % 200));  // so a gap is noticed
        // Without requests, the next full transfer has to repair a loss; 130 s leave room for two
        // of them, one a minute.
        Device::Pass(hasRequests ? 45s : 130s);
        const auto own = [&] {
            return std::pair(sender->HostsOf(ARP_TBL_TYPE_DYNAMIC), receiver->HostsOf(ARP_TBL_TYPE_DYNAMIC));
        };
        // The first value of before is empty, so the loop is skipped if neither device has dynamic
        // hosts; otherwise it ends when two looks 25 s apart agree.
        for (std::pair<Hosts, Hosts> before; before != own();) {  // silent hosts are still being given up
            before = own();
            Device::Pass(25s);
        }
        for (Member &member : members) {
            if (const std::string wrong = member.Run(CheckBookkeeping); !wrong.empty()) {
                return wrong;
            }
        }
        // Equal devices may have heard a host or been told of it, so it is enough that the other
        // has an entry of whatever type.
        if (areEqual) {
            return FindUnknown(*sender, *receiver) + FindUnknown(*receiver, *sender);
        }
        return Compare(sender->HostsOf(ARP_TBL_TYPE_DYNAMIC), receiver->HostsOf(ARP_TBL_TYPE_BACKUP),
                       receiver->HostsOf(ARP_TBL_TYPE_DYNAMIC));
    }

    void End()
    {
        for (Member &member : members) {
            member.ExpectCleanEnd();
        }
    }

    const char *last = "";  // what happened

private:
    /// A device that heard a host itself goes by that.
    static std::string Compare(const Hosts &wanted, const Hosts &told, const Hosts &heard)
    {
        std::string text;
        for (const auto &[ip, mac] : wanted) {
            const auto other = told.find(ip);
            // A host that is missing from told, or has another MAC there, is no difference if the
            // receiver heard it itself. The loop below makes no such exception: a told host that
            // the sender lacks is reported.
            if (!heard.contains(ip) && (other == told.end() || other->second != mac)) {
                text += "\n  " + ip + " has " + mac + ", not " + (other == told.end() ? "known" : other->second);
            }
        }
        for (const auto &[ip, mac] : told) {
            text += wanted.contains(ip) ? "" : "\n  " + ip + " went";
        }
        return text;
    }

    /// Own hosts of one that the other doesn't know at all.
    static std::string FindUnknown(Member &member, Member &other)
    {
        std::string text;
        for (const auto &[ip, mac] : member.HostsOf(ARP_TBL_TYPE_DYNAMIC)) {
            text += other.Entry(ip) ? "" : "\n  " + ip + " is known to one of them only";
        }
        return text;
    }

    Member &Any()
    {
        return members[Below(2)];
    }

    uint32_t AnyIf()
    {
        // The four interfaces are equally likely: MAIN has 1 in 4, and the three others share the
        // remaining 3 in 4.
        return Sometimes(4) ? MAIN : FIRST_SUB + Below(SUBS);
    }

    static std::string IpOf(uint32_t ifIndex, int host)
    {
        return "10." + std::to_string(ifIndex) + ".0." + std::to_string(host);
    }

    void HearOne(Member &member, uint32_t ifIndex, int host, uint8_t mac)
    {
        Packet packet = Request({IpOf(ifIndex, host), Text({{2, 0, 0, 0, 0, mac}})}, IpOf(ifIndex, 1));
        packet.outerVlan = ifIndex == MAIN ? 0 : static_cast<uint16_t>(ifIndex * 10);
        Port(member, ifIndex).Receive(packet);
    }

    void Hear()
    {
        Hear(Any());
    }

    void Hear(Member &member)
    {
        const uint32_t ifIndex = AnyIf();
        // Counts down to 0 inclusive: 1 to 10 packets, or one time in five 1 to 200. The MAC's
        // last byte is the host number, at most 151, so it fits a byte and a host heard again
        // keeps its MAC.
        for (int i = Below(Sometimes(5) ? 200 : 10); i >= 0; i--) {
            const int host = 2 + Below(HOSTS);
            HearOne(member, ifIndex, host, static_cast<uint8_t>(host));
        }
    }

    void Forget()
    {
        Forget(Any());
    }

    void Forget(Member &member)
    {
        member.Run([&](ARP_COMP_CB *ctx) {
            for (int i = Below(20); i >= 0; i--) {
                const ARP_TBL_KEY key = {.IpAddr = Ip(IpOf(AnyIf(), 2 + Below(HOSTS)))};
                // The lookup goes by address without the type, so a host known from the peer can
                // be deleted as well; an address without an entry is passed over.
                if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx)) {
                    ARP_TABLE_DelArpTable(entry, ctx);
                }
            }
        });
    }

    void Pass()
    {
        // Both branches become milliseconds, as seconds convert to them without loss. One pass in
        // twenty lasts up to 1499 s, the others less than 5 s.
        Device::Pass(Sometimes(20) ? std::chrono::seconds(Below(1500)) : std::chrono::milliseconds(Below(5000)));
    }

    void ChangeRole()
    {
        constexpr BackupService::Role ROLES[] = {BackupService::BACKUP, BackupService::RECEIVE, BackupService::NEITHER,
                                                 BackupService::EQUAL};
        Any().service.SetRole(ROLES[Below(std::size(ROLES))]);
    }

    void Flap()
    {
        Port port(Any(), AnyIf());
        port.Down();
        Device::Pass(std::chrono::seconds(Below(5)));
        port.Up();
    }

    void ReplaceInterface()
    {
        // MAIN is left out, as the sub-interfaces refer to it. Both devices lose the same one, and
        // AddSub brings it back with the same address and VLAN.
        const uint32_t ifIndex = FIRST_SUB + Below(SUBS);
        for (Member &member : members) {
            member.Management().Delete(ARP_SETTING_INTERFACE, board::Record().U32(0, ifIndex));
            member.interfaces.Forget(ifIndex);
        }
        Device::Pass(std::chrono::seconds(Below(3)));
        for (Member &member : members) {
            member.AddSub(ifIndex);
        }
    }

    void Rebind()
    {
        // MAIN comes in five of eight draws (1/2 + 1/2 * 1/4). Cover bound MAIN alone, so for a
        // sub-interface the first delete finds no binding and the create leaves one of its own.
        const board::Record binding =
            board::Record(16).U32(4, BackupService::PROFILE).U32(8, Sometimes(2) ? MAIN : AnyIf()).U32(12, 1);
        Member &member = Any();
        member.Management().Delete(ARP_SETTING_BACKUP_INTERFACE, binding);
        Device::Pass(std::chrono::seconds(Below(3)));
        member.Management().Create(ARP_SETTING_BACKUP_INTERFACE, binding);
    }

    void ReplaceId()
    {
        // Both devices get the same id, 5, which is not the one from Cover, so the first time the
        // profile returns under another id.
        const board::Record id = board::Record(24).U32(4, BackupService::PROFILE).U32(8, 5);
        for (Member &member : members) {
            member.Management().Delete(ARP_SETTING_BACKUP_ID, id);
        }
        Device::Pass(std::chrono::seconds(Below(3)));
        for (Member &member : members) {
            member.Management().Create(ARP_SETTING_BACKUP_ID, id);
        }
    }

    void Disturb()
    {
        constexpr int ONE_IN[] = {0, 0, 5, 20};
        oneInLost = ONE_IN[Below(std::size(ONE_IN))];
    }

    void BreakChannel()
    {
        // The exchange flips the flag and gives its old value. Disconnect needs a peer, so
        // isConnected must agree with what the services hold.
        if (std::exchange(isConnected, !isConnected)) {
            sender->service.Disconnect();
        } else {
            sender->service.Connect(receiver->service);
        }
        board::Run();
    }

    void ControlFlow()
    {
        Any().service.endpoint.SetFlowControl(Sometimes(2));
        board::Run();
    }

    void Refuse()
    {
        constexpr uint32_t CHANGES = 0x08590000 + ARP_MEM_CACHE;
        constexpr const char *CALLS[] = {"ZEL_MsgFlowCtrlAlloc_F", "ZEL_SEND_MSG", "ZEL_SimpleAlloc_F"};
        Member &member = Any();
        const char *call = CALLS[Below(std::size(CALLS))];
        member.Refuse({.call = call,
                       .subject = call == CALLS[2] ? member.MemoryHandle(CHANGES) : 0,
                       .skip = static_cast<uint32_t>(Below(5)),
                       .times = static_cast<uint32_t>(1 + Below(4))});
    }

    void SwitchBoards()
    {
        Member &member = Any();
        member.Board().StopPrimary();
        Device::Pass(std::chrono::seconds(Below(8)));
        member.Board().BecomePrimary();
        board::Run();
    }

    void RestartService()
    {
        BackupService &service = Any().service;
        // What the service remembers, its registrations and message numbers, is kept while the
        // endpoint is away, until the device registers anew and Take resets it.
        service.endpoint.Leave();
        board::Run();
        Device::Pass(std::chrono::seconds(Below(8)));
        service.endpoint.Return();
        board::Run();
    }

    // Drawn once, so a run tries one version. The order of the members counts: hasRequests reads
    // version when it is initialised.
    const uint8_t version = std::array{ARP_RBP_V2, ARP_RBP_VERQ, ARP_RBP_VERQ_COUNTED}[Below(3)];
    const bool hasRequests = version != ARP_RBP_VERQ;  // for what got lost
    // Built in place, without a move: each service holds a reference to its Member and a callback
    // with its own address, and after a move both would still point to the old object.
    Member members[2] = {Member(0x08590001), Member(0x08590011)};
    Member *sender = &members[0], *receiver = &members[1];
    int oneInLost = 0, rests = 0;
    bool isConnected = true;
};

TEST(DevicePair, HostsOfOneAreKnownToTheOtherWhateverHappens)
{
    Pair pair(Seed());
    std::string story;
    for (uint32_t step = 1, steps = Setting("ARP_TEST_STEPS", 400); step <= steps; step++) {
        pair.Step();
        // Beyond 600 characters the oldest lines go, cut at the first line break from position 100
        // on, so that the story keeps whole lines.
        story = story.substr(story.size() > 600 ? story.find('\n', 100) : 0) + "\n  " + pair.last;
        if (step % 20 == 0) {
            ASSERT_EQ(pair.Rest(), "") << "after step " << step << ":" << story;
        }
    }
    pair.End();
}

}  // namespace

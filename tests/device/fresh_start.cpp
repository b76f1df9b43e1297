// A device that lived through changes of its configuration, its partners and the interfaces around it is the same as
// one started afresh with what is true in the end: in all that it shows, tells its partners and answers. Every normal
// run draws the same lives; scripts/hunt device draws others, and a failure prints the shortest story that leads to it.

#include <algorithm>
#include <span>

#include "backup/backup_service.h"
#include "engine.h"
#include "host_collector.h"
#include "host_distributor.h"
#include "management/query_classes.h"
#include "mlag/pair.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "picture.h"
#include "pushes.h"
#include "qmb_board.h"
#include "rates.h"
#include "ssp_board.h"
#include "story.h"
#include "tunnel_service.h"
#include "user_manager.h"

namespace {

using namespace lab;
using board::Record;

// PLAIN, OTHER and SUB are made by the constructor of World. VLANIF and GATEWAY are only used
// there, so they must come with DomainDevice.
constexpr uint32_t PLAIN = 11, OTHER = 12, SUB = 13, VLANIF = 50, GATEWAY = 60;
// ComeOrGo finds the settings of this interface by searching whole records for these four bytes. A
// small number such as 14 would also turn up as a VLAN, a count or part of an address, and foreign
// settings would be deleted with it.
constexpr uint32_t GUEST = 0x00C0FFEE;  // comes and goes
// GUEST has to stay last, because Interfaces() leaves it out by cutting off the end of the array.
constexpr uint32_t INTERFACES[] = {PLAIN, OTHER, SUB, VLANIF, GATEWAY, GUEST};
constexpr uint32_t PORTS[] = {MlagDevice::MLAG_PORT, MlagDevice::PEER_LINK, MlagDevice::OWN_PORT};
constexpr uint16_t VLAN = MlagDevice::VLAN, SPARE_VLAN = 11, GUEST_VLAN = 14, DOMAIN_VLAN = 21;
constexpr uint32_t PROFILE = 7, PROXY_KINDS = 5, VPN = 3;
// Each pair is pulled and plugged in together by PullCard. VLANIF and GATEWAY are on no card.
constexpr uint32_t CARDS[][2] = {{PLAIN, GUEST},
                                 {OTHER, SUB},
                                 {MlagDevice::MLAG_PORT, DomainDevice::SUB},
                                 {MlagDevice::PEER_LINK, MlagDevice::OWN_PORT}};
constexpr uint32_t LIVES = 10;  // some 20 seconds

std::string IpOn(uint32_t ifIndex, int host)
{
    const std::string net = ifIndex == VLANIF    ? "192.0.2."
                            : ifIndex == GATEWAY ? "198.51.100."
                            : ifIndex == GUEST   ? "203.0.113."
                                                 : "10." + std::to_string(ifIndex) + ".0.";
    return net + std::to_string(host);
}

// A device with all its partners and the true state of everything around it. Step changes that
// truth by one random event and lets the device follow. Restart then replaces the device by a new
// one, tells it the same truth, and compares what both show. What the partners would tell again,
// such as pushed items, users, the backup role and the hosts of the distributor, is therefore kept
// here and not taken from the device.
class World : public Chance {
public:
    // Even seeds configure the VR through ARP_SETTING_VR_GLOBAL, odd ones through
    // ARP_SETTING_VR_ARP, so that two seeds in a row cover both classes.
    explicit World(uint32_t seed) : Chance(seed), usesGlobal(seed % 2 == 0)
    {
        for (const uint32_t ifIndex : {PLAIN, OTHER}) {
            device.AddInterface({.address = IpOn(ifIndex, 1) + "/24", .ifIndex = ifIndex});
        }
        // The qualified name picks the AddInterface of the base class, which takes the main
        // interface and the outer VLAN of a sub-interface.
        device.host::Device::AddInterface(
            {.address = IpOn(SUB, 1) + "/24", .ifIndex = SUB, .mainIfIndex = OTHER, .outerVlan = 30});
        for (const uint32_t port : PORTS) {
            device.AddInterface({.address = "", .ifIndex = port});
        }
        device.Part<board::Journal>().onReport = [this](const board::Report &report) {
            // An alarm is known by its number and its first argument alone. Raising and clearing
            // have to give the same text, or the erase below would not find what was inserted.
            // Alarm 5 with the arguments "x" and "y" becomes "5 x".
            const std::string alarm =
                std::to_string(report.id) + (report.arguments.empty() ? "" : " " + report.arguments[0]);
            if (report.kind == board::Report::ALARM) {
                // In a set, an alarm that is raised twice still stands once, and one clearing ends
                // it.
                alarms.insert(alarm);
            } else if (report.kind == board::Report::ALARM_CLEARED) {
                alarms.erase(alarm);
            }
        };
        // This can't be a member initialiser like the other partners, since it needs the
        // collector, which is declared further down. In the body of the constructor all members
        // exist. MeetPartners dereferences the pointer, so it has to come after this line.
        distributor = DistributeToo(collector, device);
        MeetPartners();
        Device::Pass(5s);
    }

    void Step()
    {
        // The weights add up to 177, so Draw takes a number from 0 to 176: 0 to 59 configures, 60
        // to 74 takes a setting away, 75 to 89 changes a link, and so on. The member pointer's
        // type also selects the overloads of Configure and PullCard that take no argument.
        const struct {
            int weight;
            void (World::*happens)();
        } events[] = {{60, &World::Configure},    {15, &World::Unconfigure},   {15, &World::ChangeLink},
                      {15, &World::HearSomebody}, {4, &World::ComeOrGo},       {5, &World::Pass},
                      {4, &World::TellHost},      {4, &World::RestartPartner}, {3, &World::ChangeRole},
                      {5, &World::Move},          {4, &World::ServeOrLeave},   {4, &World::ChangeUser},
                      {6, &World::ChangePushed},  {3, &World::ChangeBackup},   {6, &World::ChangeVr},
                      {4, &World::ChangeMlag},    {1, &World::DeleteDomain},   {4, &World::PullCard},
                      {15, &World::ChangeFact}};
        (this->*Draw(events).happens)();
        // The device works off this event before the next one is drawn, so a story can be read as
        // a sequence of separate steps.
        board::Run();
    }

    /// What is different after a restart, when the old hosts have gone and the same new ones have spoken.
    std::string Restart()
    {
        // Hosts that were learnt during the life age out while nobody speaks. The new device never
        // heard them, so any that remained would be a difference that says nothing about a
        // mistake.
        Device::Pass(70min);
        // This has to be taken before the device is destroyed. The new device also waits 70
        // minutes before it is looked at, so both are seen after the same length of silence.
        const Picture lived = Look();
        device.Destroy();
        // The new device has to raise again whatever still holds. An alarm left over from the old
        // one would hide that the new one is silent.
        alarms.clear();
        Device::Pass(5s);
        EXPECT_EQ(device.Begin(board::PRIMARY), 0u);
        // Begin only brings up the device. The partners have to open their sessions again and tell
        // everything that this world remembers.
        MeetPartners();
        Device::Pass(70min);
        // The list names what may differ between the two pictures. Whatever is added to it is no
        // longer checked in any life, so an entry needs a reason like the one beside the last.
        return Compare(lived, Look(),
                       {"SubsStatus", "portSetFlag", "backupRate", "uiProxyCnt", "kpi-interface", "IfKpiRegStatus",
                        "TblControlFlag", "TableSubType",
                        ".13 50: MlagId"});  // from which M-LAG a silent peer came to the peer link is stored nowhere
    }

    // What the latest step did, in words, for the story that a failure prints. Each event has to
    // set it. Delete and Meanwhile build on what is there, so their callers set it first.
    std::string last;
    // It has to be declared before the device, whose initialiser passes it to PlaceIn. Members are
    // initialised in the order of their declaration.
    const bool usesGlobal;  // one of two classes for the same settings

    DomainDevice device{
        SUB_INTERFACE,
        "1",
        10,
        {.place = PlaceIn(usesGlobal),
         .partners = {ARP_COMP_TYPE_FES, ARP_COMP_TYPE_EUM, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM, ARP_COMP_TYPE_RBS,
                      ARP_COMP_TYPE_RGM, ARP_COMP_TYPE_VSM, ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_L2VPN}}};

    /// A logical router of its own has its engines told of sessions otherwise.
    static board::Place PlaceIn(uint32_t logicalRouter)
    {
        board::Place place;
        // The flag arrives here as 0 or 1, so the choice of the settings class also decides which
        // logical router the device runs in.
        place.environment[ZEL_ENV_LR] = logicalRouter;
        return place;
    }

    UserManager users{device};
    std::unique_ptr<HostDistributor> distributor;

    // A packet takes the way that its interface demands: for VLANIF through a port of the VLAN,
    // for GATEWAY through the member of the bridge domain, and otherwise straight in. The port
    // counts only for VLANIF and is ignored for the others.
    void Hear(uint32_t ifIndex, const Packet &packet, uint32_t port = MlagDevice::OWN_PORT)
    {
        if (ifIndex == VLANIF) {
            device.Hear(port, packet);
        } else if (ifIndex == GATEWAY) {
            device.HearInDomain(packet, DomainDevice::SUB);
        } else {
            Port(device, ifIndex).Receive(packet);
        }
    }

    void TakeRole(BackupService::Role told)
    {
        // Remembered as well as told, because MeetPartners tells the role again to a device that
        // has started anew.
        role = told;
        backup.SetRole(role);
    }

    /// A card is pulled and plugged in: its interfaces come back, and their settings were there all the time.
    void PullCard(const uint32_t (&card)[2])
    {
        last =
            "the card of " + std::to_string(card[0]) + " and " + std::to_string(card[1]) + " is pulled and plugged in";
        board::Management &management = device.Management();
        // A copy is needed here, since the deletions below take these records out of the database
        // and the same ones are created again afterwards.
        std::vector<Record> interfaces = management.database.Records(ARP_SETTING_INTERFACE);
        std::erase_if(interfaces, [&](const Record &known) { return std::ranges::count(card, known.U32(0)) == 0; });
        // The key of a membership is the VLAN first and the port second. That is why the filter
        // looks at first.second, and why LeaveVlan and JoinVlan get the two in reverse order.
        auto members = device.interfaces.Members();
        std::erase_if(members, [&](const auto &member) { return std::ranges::count(card, member.first.second) == 0; });
        // The ports leave their VLANs before the interfaces go, and join again only after the
        // interfaces are back, each in the state it had. Just the interface records are deleted;
        // settings that name these interfaces stay in the database throughout.
        for (const auto &[place, state] : members) {
            device.interfaces.LeaveVlan(place.second, place.first);
        }
        for (const Record &interface : interfaces) {
            management.Delete(ARP_SETTING_INTERFACE, interface);
        }
        // The card is away for 0, 1 or 2 seconds, so that its return may come at once or after the
        // device has had time to act on the loss.
        Device::Pass(std::chrono::seconds(Below(3)));
        for (const Record &interface : interfaces) {
            management.Create(ARP_SETTING_INTERFACE, interface);
        }
        for (const auto &[place, state] : members) {
            device.interfaces.JoinVlan(place.second, place.first, state);
        }
    }

    /// With all that can be configured.
    void PullAllCards()
    {
        // There are some ninety kinds of settings, so 500 draws bring each of them between five
        // and six times on average. Later draws replace earlier ones with the same key.
        for (int i = 0; i < 500; i++) {
            const Setting setting = AnySetting();
            if (setting.classId != ARP_SETTING_VLANIF) {  // its static hosts would stay in the VLAN that it left
                Configure(setting);
                board::Run();
            }
        }
        for (const auto &card : CARDS) {
            PullCard(card);
            board::Run();
        }
    }

    void MeetPartners()
    {
        // Called for the first device, for the one after a restart and after the board was a
        // standby. It has to be able to run on partners that were there before, so the distributor
        // goes through the same Crash and Start as in RestartPartner.
        SubscribeEngine();
        device.Open();
        tunnels.Restart();
        users.Start();
        distributor->Crash();
        distributor->Start();
        collector.Start();
        // The role and the pushed items come from what the world remembers. On the first call that
        // is NEITHER and nothing, and the pushers still send an empty round.
        backup.SetRole(role);
        for (const uint32_t type : PUSHERS) {
            PushAll(type);
        }
        board::Run();
    }

private:
    // One record as it is written to the database, with the words that a story uses for it.
    struct Setting {
        const char *what;
        uint32_t classId;
        Record record;
    };

    std::span<const uint32_t> Interfaces() const
    {
        // The flag counts as a number here: without the guest, 6 - 1 leaves the first five, and
        // with it 6 - 0 leaves all.
        return std::span(INTERFACES).first(std::size(INTERFACES) - !isGuestThere);
    }

    uint32_t AnyIf()
    {
        const uint32_t ifIndex = INTERFACES[Below(std::size(INTERFACES))];
        // While the guest is away its share falls to PLAIN, which then comes up in two of six
        // draws. One number is drawn either way.
        return ifIndex == GUEST && !isGuestThere ? PLAIN : ifIndex;
    }

    uint32_t AnyPort()
    {
        return PORTS[Below(std::size(PORTS))];
    }

    uint32_t Switch()
    {
        return Below(2);
    }

    static board::Bytes MacBytes(int host)
    {
        // Host 0 has 02:00:00:00:00:10 and host 3 has 02:00:00:00:00:13. HearSomebody gives its
        // speakers the same four MACs, so settings for a MAC meet hosts that really speak.
        return {2, 0, 0, 0, 0, static_cast<uint8_t>(0x10 + host)};
    }

    board::Bytes MacBytes()
    {
        return MacBytes(Below(4));
    }

    // ---- partners

    void SubscribeEngine()
    {
        // Used when the engine is met and again when it returns after a crash, as its
        // subscriptions have to be made anew each time.
        engine.Grant();
        for (const uint16_t tableId : {ARP_FES_DATA_ARP, ARP_FES_DATA_SESSION, ARP_FES_DATA_GATEWAY_MAC,
                                       ARP_FES_DATA_EVENT, ARP_FES_DATA_DUP_MAC}) {
            engine.Subscribe(tableId);
        }
    }

    static constexpr uint32_t PUSHERS[] = {ARP_COMP_TYPE_VSM, ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_L2VPN};

    static Wire PushedItem(uint32_t type, int number, bool isDeleted)
    {
        const int host = (type == ARP_COMP_TYPE_LSC ? 11 : 101) + number;
        return pushes::Item(type, PLAIN, Ip(IpOn(PLAIN, host)), number, isDeleted);
    }

    void Push(uint32_t type, uint8_t message, uint32_t sequence, const board::Bytes &items = {})
    {
        device.Partner(type).Send(ARP_MSG_IID(ARP_SUBINTF_ARPI), pushes::Message(message, sequence, items));
        // Each message is handled before the next is sent, so the device sees a round in its
        // order.
        board::Run();
    }

    void PushAll(uint32_t type)
    {
        using enum pushes::MESSAGE;
        // A full round is a registration, a beginning, one batch for each item and an end. The
        // numbers run on without a gap: with two items the beginning has 1, the batches have 2 and
        // 3, and the end has 4. Without items the end has 2.
        Push(type, REGISTER, 0);
        Push(type, BEGIN, 1);
        uint32_t sequence = 2;
        for (const int number : pushed[type]) {
            Push(type, BATCH, sequence++, PushedItem(type, number, false));
        }
        Push(type, END, sequence);
    }

    void ChangePushed()
    {
        const uint32_t type = PUSHERS[Below(3)];
        const int number = Below(2);
        // Erasing tells how many were removed, so this one call both finds out whether the item
        // was pushed and forgets it. The same draw twice pushes an item and then withdraws it.
        const bool isDeleted = pushed[type].erase(number) != 0;
        last = std::string(isDeleted ? "withdrawn" : "pushed") + " by " + std::to_string(type) + ": " +
               std::to_string(number);
        if (!isDeleted) {
            pushed[type].insert(number);
        }
        // A single change is sent outside a round and carries the number 0. The set was updated
        // before, so that a later PushAll tells the same truth.
        Push(type, pushes::CHANGE, 0, PushedItem(type, number, isDeleted));
    }

    void ChangeBackup()
    {
        constexpr BackupService::Role ROLES[] = {BackupService::BACKUP, BackupService::RECEIVE, BackupService::NEITHER,
                                                 BackupService::EQUAL};
        // Goes through TakeRole, so the role lasts beyond a restart of the device.
        TakeRole(ROLES[Below(4)]);
        last = "role " + std::to_string(role) + " of the remote backup";
    }

    void ChangeMlag()
    {
        // The four are drawn independently. Each link of the M-LAG is up in two of three cases,
        // the peer link in three of four, and the pair holds in four of five. A story shows them
        // in this order, so 1101 means that the peer link is down.
        const bool local = !Sometimes(3), peer = !Sometimes(3), peerLink = !Sometimes(4), isPair = !Sometimes(5);
        last = "M-LAG: " + std::to_string(local) + std::to_string(peer) + std::to_string(peerLink) +
               std::to_string(isPair);
        device.SetLinks(local, peer);
        device.SetPeerLink(peerLink);
        device.SetPair(isPair);
    }

    /// User management takes an interface into its care, or leaves it.
    void ServeOrLeave()
    {
        const uint32_t ifIndex = AnyIf();
        const auto known = served.find(ifIndex);
        const bool isNew = known == served.end();
        // When user management leaves, it has to name the service that it serves the interface
        // with, so that one is looked up. Only a new interface gets a drawn service.
        const UserManager::Service service = !isNew         ? known->second
                                             : Sometimes(2) ? UserManager::AUTHORISES
                                                            : UserManager::DETECTS;
        last = "user management " + std::string(isNew ? "serves " : "leaves ") + std::to_string(ifIndex) + ", " +
               std::to_string(service);
        users.Serve(service, ifIndex, isNew);
        if (!isNew) {
            // An interface that is left takes its hosts along. They are found through interfaceOf,
            // which leads from an address to its interface.
            std::erase_if(users.hosts, [&](const std::string &ip) { return users.interfaceOf[ip] == ifIndex; });
        }
        // This has to come last, since the erase ends the life of the iterator that the service
        // was read from.
        isNew ? void(served.emplace(ifIndex, service)) : void(served.erase(known));
    }

    Wire User(int number, uint16_t kind, uint32_t port, bool isDeleted)
    {
        // Users live on VLANIF with the numbers 10 to 12 and the MACs that end in 10 to 12, the
        // same that Look gives its hosts there.
        const uint32_t ip = Ip(IpOn(VLANIF, 10 + number));
        const board::Bytes mac = {2, 0, 0, 0, 0, static_cast<uint8_t>(0x10 + number)};
        Wire item;
        if (isDeleted) {
            // Both kinds of item begin with a type and a length that doesn't count these first
            // four bytes. A deletion announces 32 and is filled up to 36 bytes, and a user who
            // comes announces 96 and is filled up to 100. The address comes before the MAC in one
            // and after everything else in the other.
            item.U16(5).U16(32).U32(0).U32(ip).Raw(mac).U16(kind).U32(port).U16(VLAN);
            item.resize(36);
        } else {
            item.U16(4).U16(96).U32(0).Raw(mac).U16(kind).U32(port).U16(VLAN).U16(0).U16(0).U16(0).U32(0).U32(ip);
            item.resize(100);
        }
        return item;
    }

    void ChangeUser()
    {
        const int number = Below(3);
        const uint16_t kind = static_cast<uint16_t>(Below(2));
        // In half of the cases the user comes without a port. The drawn port matters only to a
        // user who comes.
        const uint32_t port = Sometimes(2) ? 0 : AnyPort();
        // A user is known by number and kind, so one number may be there twice, once with each
        // kind.
        const auto known = userItems.find({number, kind});
        last = "user " + std::to_string(number) + ", kind " + std::to_string(kind) + ", port " + std::to_string(port);
        if (known != userItems.end()) {
            last += " goes";
            // users.users holds what is told again when user management starts. A user who has
            // gone must leave it, and one who comes must enter it.
            std::erase(users.users, known->second.first);
            // The deletion names the port that the user came with, which was stored for this
            // purpose, and not the one just drawn.
            users.Tell(User(number, kind, known->second.second, true));
            userItems.erase(known);
        } else {
            last += " comes";
            const Wire item = User(number, kind, port, false);
            userItems[{number, kind}] = {item, port};
            users.users.push_back(item);
            users.Tell(item);
        }
    }

    /// Settings of another virtual router, which may go as a whole.
    void ChangeVr()
    {
        constexpr uint32_t VR = 1, INSIDE = 70;
        board::Management &management = device.Management();
        // Only a VR that has settings can go, and then it does so in one of four draws. An empty
        // list also means that there is no such VR at the moment.
        if (!vrSettings.empty() && Sometimes(4)) {
            last = "the other VR goes";
            // The exchange empties the list and hands over what was in it, so the next call finds
            // no VR and creates one again. Delete adds the order of deletion to the story.
            Delete(std::exchange(vrSettings, {}));
            management.Delete(ARP_SETTING_VR, Record(8).U32(0, VR));
            return;
        }
        const uint32_t on = Switch();
        // All rows are built each time, although just one of them is used. The number of draws
        // therefore doesn't depend on which row is taken.
        const Setting settings[] = {
            {"an interface", ARP_SETTING_INTERFACE, Record(32).U32(0, INSIDE).U32(4, ARP_IF_VLANIF).U32(8, VR)},
            {"its VLAN", ARP_SETTING_VLANIF, Record(10).U32(0, INSIDE).U32(4, VR).U16(8, VLAN)},
            {"security", ARP_SETTING_VR_SECURITY, Record(40).U32(0, VR).U32(4, on).U32(12, Switch()).U32(24, 3)},
            {"entries", ARP_SETTING_VR_ENTRIES, Record(8).U32(0, VR).U32(4, 50 + on)},
            {"convergence", ARP_SETTING_VR_CONVERGENCE, Record(12).U32(0, VR).U32(8, 1 + on)},
            {"domains", ARP_SETTING_VR_DOMAINS,
             Record(20).U32(0, VR).U8(4, 1).U8(8, static_cast<uint8_t>(on)).U32(12, 600).U32(16, 1000)},
            {"a gateway", ARP_SETTING_VR_VLINK, Record(8).U32(0, VR).U32(4, on)},
            {"a limit", ARP_SETTING_VR_RATE, Record(16).U32(0, 1).U32(4, VR).U32(12, 200 + on)},
            {"a limit of a VLAN", ARP_SETTING_VLAN_RATE,
             Record(15).U32(0, 1).U16(4, VLAN).U32(6, 200 + on).U32(11, VR)},
            {"a VLAN", ARP_SETTING_VLAN, Record(18).U32(0, VR).U16(4, VLAN).U32(6, 1).U32(14, on)},
            {"inspection", ARP_SETTING_INSPECTION, Record(16).U32(0, VR).U16(4, VLAN).U16(6, 7).U32(8, on)},
            {"fast replies", ARP_SETTING_FAST_REPLY_VLAN,
             Record(24).U32(0, VR).U16(4, VLAN).U32(12, on).U32(16, 100).U32(20, 5)},
            {"a static host", ARP_SETTING_STATIC_HOST,
             Record(40).U32(0, Ip("192.0.2.10")).U32(4, VR).Raw(12, MacBytes()).U32(18, on * INSIDE).U32(32, ~0U)},
            {"a semi-static host", ARP_SETTING_SEMI_STATIC_HOST, Record(16).U32(4, Ip("192.0.2.11")).U32(8, VR)},
            {"a next hop", ARP_SETTING_NEXT_HOP, Record(24).U32(0, VR).U32(8, INSIDE).U32(12, Ip("192.0.2.12"))},
            {"drops", ARP_SETTING_DROP_ALARM, Record(8).U32(0, VR).U32(4, 100 * on)},
            {"drops of a VLAN", ARP_SETTING_VLAN_DROP_ALARM, Record(22).U32(0, VR).U16(4, VLAN).U32(6, 1).U32(10, on)},
            {"VLANs of a VPN", ARP_SETTING_EVN_HOSTS, Record(16).U32(0, VR).U32(4, on).U32(8, 100)},
        };
        // The VR's own record comes before any setting in it, and is remembered with the others so
        // that it goes with them.
        if (vrSettings.empty()) {
            vrSettings.emplace_back(ARP_SETTING_VR, Record(8).U32(0, VR));
            management.Create(ARP_SETTING_VR, Record(8).U32(0, VR));
        }
        const Setting &setting = settings[Below(std::size(settings))];
        last = "configured in the other VR: " + std::string(setting.what) + Digits(setting.record);
        management.Create(setting.classId, setting.record);
        vrSettings.emplace_back(setting.classId, setting.record);
    }

    // ---- what happens

    Setting AnySetting()
    {
        // These draws are shared by many rows below. Rows that need two values to vary
        // independently draw another Switch() for the second.
        const uint32_t on = Switch(), ifIndex = AnyIf(), port = AnyPort();
        const uint16_t vlanId = Sometimes(3) ? SPARE_VLAN : VLAN;
        // One of four hosts, numbers 10 to 13, on the drawn interface. These are the addresses
        // that HearSomebody speaks with, so settings for a host often concern one that is known.
        const uint32_t host = Ip(IpOn(ifIndex, 10 + Below(4)));
        // A set of VLANs is 512 bytes, with one bit for each of 4096 numbers. VLAN 11 is bit 3 of
        // byte 1, so that byte is 8 when the switch is on. When it is off the set is empty.
        board::Bytes spareVlan(512);
        spareVlan[SPARE_VLAN / 8] = static_cast<uint8_t>(on << SPARE_VLAN % 8);
        // Each row gives the whole record of its class, and what isn't written stays zero, among
        // it the number of the VR in most rows. The keys come from a few values on purpose:
        // settings have to hit the same interface, VLAN or host often, or lives would rarely
        // replace or contradict anything.
        const Setting settings[] = {
            {"how an interface treats hosts", ARP_SETTING_IF_ARP,
             Record(88)
                 .U32(0, ifIndex)
                 .U32(4, on ? 1200 : 600)
                 .U32(8, 5)
                 .U32(12, 5)
                 .U32(16, 3)
                 .U32(20, Switch())
                 .U32(24, Switch())
                 .U32(28, Switch())
                 .U32(36, Switch())
                 .U32(48, Switch())
                 .U8(56, static_cast<uint8_t>(Switch()))
                 .U32(57, Switch())
                 .U32(61, Switch())
                 .U32(65, Switch())
                 .U32(69, 3)
                 .U32(73, 5)
                 .U32(84, ~0U)},
            {"what an interface refuses", ARP_SETTING_IF_SECURITY,
             Record(33)
                 .U32(0, ifIndex)
                 .U32(8, Switch())
                 .U32(12, Below(3))
                 .U32(20, Below(2) * 3)
                 .U32(24, Switch())
                 .U32(28, Switch())
                 .U8(32, static_cast<uint8_t>(on))},
            {"a limit", ARP_SETTING_IF_LIMIT,
             Record(24).U32(0, ifIndex).U32(4, 3 + Below(9)).U32(16, 0).U32(20, 50 * on)},
            {"a limit of a port", ARP_SETTING_IF_LIMIT,
             Record(24).U32(0, port).U32(4, 3 + Below(9)).U16(8, VLAN).U16(10, VLAN).U32(16, 1)},
            {"a link type", ARP_SETTING_IF_ETHERNET_TAG, Record(14).U32(0, port).U32(8, on).U16(12, VLAN)},
            {"broadcasts", ARP_SETTING_IF_BROADCASTS, Record(12).U32(0, SUB).U32(8, on)},
            {"announcements", ARP_SETTING_IF_ANNOUNCEMENTS,
             Record(16).U32(4, ifIndex).U32(8, 1 + Below(3)).U32(12, 300)},
            {"announcements of NAT", ARP_SETTING_IF_NAT_ANNOUNCEMENTS,
             Record(9).U32(0, PLAIN).U8(8, static_cast<uint8_t>(on))},
            {"hardware copies", ARP_SETTING_HARDWARE_COPIES,
             Record(9).U32(0, on ? ifIndex : 0).U8(8, static_cast<uint8_t>(Switch()))},
            {"hosts for the service", ARP_SETTING_IF_HOST_ROUTES, Record(12).U32(0, ifIndex).U32(8, on)},
            {"a distributed gateway", ARP_SETTING_IF_DISTRIBUTED_GATEWAY,
             Record(10).U32(0, GATEWAY).U8(4, static_cast<uint8_t>(on)).U8(9, static_cast<uint8_t>(Switch()))},
            {"deletion with a bundle", ARP_SETTING_IF_BUNDLE_DELETION, Record(8).U32(0, ifIndex)},
            {"deletion with a port", ARP_SETTING_IF_VLAN_DELETION,
             Record(9).U32(0, VLANIF).U8(8, static_cast<uint8_t>(on))},
            {"users of a gateway", ARP_SETTING_IF_VLINK,
             Record(20).U32(4, ifIndex).U32(8, Sometimes(2) ? ~0U : 5).U32(12, on)},
            {"a virtual address", ARP_SETTING_VRRP_ADDRESS,
             Record(16).U32(0, ifIndex).U8(4, 7).U32(8, Ip(IpOn(ifIndex, 200 + Below(2))))},
            {"a load group", ARP_SETTING_LOAD_GROUP, Record(5).U32(0, ifIndex).U8(4, 3)},
            {"a member of a load group", ARP_SETTING_LOAD_GROUP_MEMBER, Record(6).U32(0, ifIndex).U8(4, 7).U8(5, 3)},
            {"a layer-2 VPN", ARP_SETTING_L2VPN_INTERWORKING, Record(6).U32(0, OTHER).U8(4, 3).U8(5, 4)},
            {"its edges", ARP_SETTING_L2VPN_EDGES,
             Record(22)
                 .U32(0, OTHER)
                 .U32(4, Ip(IpOn(OTHER, 10)) * on)
                 .U32(14, Ip(IpOn(OTHER, 11)) * Switch())
                 .U32(18, Switch())},
            {"a site on two devices", ARP_SETTING_DUAL_HOMING,
             Record(13).U32(4, PLAIN).U8(8, static_cast<uint8_t>(1 + on)).U32(9, 60)},
            {"a next hop", ARP_SETTING_NEXT_HOP, Record(24).U32(8, ifIndex).U32(12, host)},
            {"a detected link", ARP_SETTING_LINK_DETECTION,
             Record(18).U32(0, PLAIN).U8(4, static_cast<uint8_t>(on)).U8(5, 3).U32(6, 1000).U32(10, host)},
            {"VLANs of a sub-interface", ARP_SETTING_SUB_DOT1Q,
             Record(25).U32(4, SUB).U16(12, 31).U16(14, static_cast<uint16_t>(31 + on))},
            {"VLANs from the peer", ARP_SETTING_IF_VLAN_RANGE, Record(16).U32(0, SUB).U16(4, 30).U16(6, 35)},
            {"VLAN settings", ARP_SETTING_VLAN,
             Record(18).U16(4, vlanId).U32(6, Below(PROXY_KINDS)).U32(10, on).U32(14, Switch())},
            {"sub-VLANs", ARP_SETTING_SUPER_VLAN, Record(518).U16(4, VLAN).Raw(6, spareVlan)},
            {"an address pool", ARP_SETTING_SUB_VLAN_ADDRESSES,
             Record(20).U16(0, SPARE_VLAN).U32(4, Ip(IpOn(VLANIF, 10))).U32(8, Ip(IpOn(VLANIF, 20)))},
            {"a mux VLAN", ARP_SETTING_MUX_VLAN, Record(12).U16(4, 12).U16(6, VLAN)},
            {"a MAC on several ports", ARP_SETTING_MULTI_PORT_MAC, Record(16).U16(4, VLAN).Raw(6, MacBytes())},
            {"inspection", ARP_SETTING_INSPECTION,
             Record(16).U16(4, vlanId).U16(6, static_cast<uint16_t>(Below(8))).U32(8, Switch()).U32(12, Switch())},
            {"a trusted port of a VLAN", ARP_SETTING_TRUSTED_PORT_IN_VLAN, Record(10).U32(4, port).U16(8, vlanId)},
            {"a trusted port", ARP_SETTING_TRUSTED_PORT, Record(12).U32(0, port).U32(8, on)},
            {"MAC-forced forwarding", ARP_SETTING_MFF_VLAN,
             Record(32)
                 .U16(4, vlanId)
                 .U32(12, on)
                 .U32(16, Switch())
                 .U32(20, Switch())
                 .U32(24, 9)
                 .U32(28, Ip(IpOn(VLANIF, 10)) * Switch())},
            {"the role of a port", ARP_SETTING_MFF_PORT, Record(12).U32(0, port).U32(8, 1 + on)},
            {"a server", ARP_SETTING_MFF_SERVER, Record(12).U16(4, vlanId).U32(8, Ip(IpOn(VLANIF, 11 + Below(2))))},
            {"fast replies", ARP_SETTING_FAST_REPLY_VLAN,
             Record(24).U16(4, vlanId).U32(12, on).U32(16, 100).U32(20, 5)},
            {"fast replies on a port", ARP_SETTING_FAST_REPLY_PORT, Record(8).U32(4, port)},
            {"VLANs of a VPN", ARP_SETTING_EVN_VLANS, Record(524).U32(4, 1).Raw(12, spareVlan)},
            {"hosts of a VPN", ARP_SETTING_EVN_HOSTS, Record(16).U32(4, on).U32(8, 100).U32(12, Switch())},
            {"the bridge domain", ARP_SETTING_DOMAIN,
             Record(31)
                 .U32(4, 10)
                 .U32(8, Switch())
                 .U32(12, Switch())
                 .U32(16, Switch())
                 .U8(20, static_cast<uint8_t>(Switch()))
                 .U32(21, Switch())
                 .U16(25, 1)
                 .U32(27, 100 * on)},
            {"hosts of the bridge domain", ARP_SETTING_DOMAIN_HOSTS,
             Record(13).U32(4, 10).U32(8, on ? 600 : 900).U8(12, static_cast<uint8_t>(Switch()))},
            {"a VLAN of the bridge domain", ARP_SETTING_DOMAIN_VLAN, Record(14).U32(4, 10).U16(8, DOMAIN_VLAN)},
            {"its number", ARP_SETTING_DOMAIN_VNI,
             Record(22).U32(0, 10).U32(8, 5010 + on).U32(18, Switch() * Ip("203.0.113.9"))},
            {"the tunnel source", ARP_SETTING_TUNNEL_SOURCE, Record(75).U32(0, 5).U32(8, Ip("203.0.113.1") + on)},
            {"its gateway", ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, GATEWAY).U32(4, Sometimes(3) ? 20 : 10)},
            {"its drops", ARP_SETTING_DOMAIN_DROP_ALARM,
             Record(24).U32(4, 10).U32(8, 1).U32(12, on).U32(16, 100).U32(20, 1)},
            {"two tags of a sub-interface", ARP_SETTING_SUB_QINQ,
             Record(29)
                 .U32(4, SUB)
                 .U32(8, 1)
                 .U16(12, 40)
                 .U16(14, 40)
                 .U16(16, 7)
                 .U16(18, static_cast<uint16_t>(7 + on))
                 .U32(24, OTHER)},
            {"port security", ARP_SETTING_PORT_SECURITY,
             Record(13).U32(0, DomainDevice::SUB).U8(8, static_cast<uint8_t>(on)).U32(9, 5)},
            usesGlobal ? Setting{"the VR", ARP_SETTING_VR_GLOBAL,
                                 Record(32)
                                     .U32(4, Switch())
                                     .U32(8, 300 + 300 * Switch())
                                     .U32(12, Switch())
                                     .U32(16, on ? 1200 : 900)
                                     .U32(20, Switch())
                                     .U32(24, 5)}
                       : Setting{"the VR", ARP_SETTING_VR_ARP,
                                 Record(70)
                                     .U32(4, on ? 1200 : 900)
                                     .U32(8, 5)
                                     .U32(12, 5)
                                     .U32(16, 3)
                                     .U32(24, 1)
                                     .U32(28, 1200)
                                     .U32(36, Switch())
                                     .U32(40, 300 + 300 * Switch())
                                     .U32(44, Switch())
                                     .U8(48, static_cast<uint8_t>(Switch()))
                                     .U16(49, 100)
                                     .U16(52, 180)
                                     .U16(54, 5)
                                     .U32(66, ~0U)},
            {"the security of the VR", ARP_SETTING_VR_SECURITY,
             Record(40)
                 .U32(4, Sometimes(4))
                 .U32(8, Switch())
                 .U32(12, Switch())
                 .U32(16, Below(3))
                 .U32(20, Switch())
                 .U32(28, Switch())
                 .U32(32, Switch())
                 .U32(36, Sometimes(4))},
            {"answers only", ARP_SETTING_VR_ANSWERS_ONLY, Record(5)},
            {"the entries of the VR", ARP_SETTING_VR_ENTRIES, Record(8).U32(4, 100 + on)},
            {"convergence", ARP_SETTING_VR_CONVERGENCE, Record(12).U32(8, 1 + on)},
            {"gateways of the VR", ARP_SETTING_VR_VLINK, Record(8).U32(4, on)},
            {"the bridge domains of the VR", ARP_SETTING_VR_DOMAINS,
             Record(20)
                 .U8(4, static_cast<uint8_t>(Switch()))
                 .U8(8, static_cast<uint8_t>(on))
                 .U32(12, 600)
                 .U32(16, 1000)},
            {"a rate", ARP_SETTING_RATE, Record(48).U32(0, 1).U32(4, 1 + on).U32(8, 100 + Below(2)).U32(36, ~0U)},
            {"the rate of the VR", ARP_SETTING_VR_RATE, Record(16).U32(0, 1).U32(12, 200 + on)},
            {"the rate of a VLAN", ARP_SETTING_VLAN_RATE, Record(15).U32(0, 1).U16(4, vlanId).U32(6, 200 + on)},
            {"the rate of an address", ARP_SETTING_ADDRESS_RATE,
             Record(20).U32(0, 1).U32(4, host).U32(8, ~0U).U32(12, 100 + on)},
            {"the rate of a MAC", ARP_SETTING_MAC_RATE, Record(18).U32(0, 1).Raw(4, MacBytes()).U32(10, 100 + on)},
            {"the rate of a port", ARP_SETTING_PORT_RATE, Record(66).U32(4, port).U32(8, 1).U32(12, 100 + on)},
            {"the drops of the VR", ARP_SETTING_DROP_ALARM, Record(8).U32(4, 100 * on)},
            {"drops of an interface", ARP_SETTING_IF_DROP_ALARM,
             Record(24).U32(0, ifIndex).U32(8, 1).U32(12, on).U32(16, 100).U32(20, 1)},
            {"drops of a VLAN on an interface", ARP_SETTING_IF_VLAN_DROP_ALARM,
             Record(26).U16(4, vlanId).U32(6, ifIndex).U32(10, 1).U32(14, on).U32(18, 100).U32(22, 1)},
            {"drops of a VLAN", ARP_SETTING_VLAN_DROP_ALARM, Record(22).U16(4, vlanId).U32(6, 1).U32(10, on)},
            {"a backup profile", ARP_SETTING_BACKUP_PROFILE, Record(12).U32(4, PROFILE + on).U32(8, 5)},
            {"its number", ARP_SETTING_BACKUP_ID, Record(24).U32(4, PROFILE + Switch()).U32(8, 100 + on)},
            {"its interfaces", ARP_SETTING_BACKUP_INTERFACE,
             Record(16).U32(4, PROFILE).U32(8, Sometimes(2) ? OTHER : SUB).U32(12, on)},
            {"health records", ARP_SETTING_HEALTH, Record(4).U32(0, on)},
            {"a part of them", ARP_SETTING_HEALTH_PART, Record(8).U32(0, on ? 28 : 46).U32(4, Switch())},
            {"verification", ARP_SETTING_VERIFICATION, Record(12).U32(4, on).U32(8, 600 * Switch())},
            {"verification of the service", ARP_SETTING_PARTNER_VERIFICATION,
             Record(11).U32(0, ARP_COMP_TYPE_VSTM).U32(4, ARP_COMP_TYPE_ARP).U8(8, static_cast<uint8_t>(on))},
            {"a static host", ARP_SETTING_STATIC_HOST,
             Record(40)
                 .U32(0, host)
                 .U32(8, on * VpnOf(ifIndex))
                 .Raw(12, MacBytes())
                 .U32(18, on * ifIndex)
                 .U32(32, ~0U)},
            {"a static host behind a port", ARP_SETTING_STATIC_HOST,
             Record(40)
                 .U32(0, Ip(IpOn(VLANIF, 10 + Below(4))))
                 .U32(8, VpnOf(VLANIF))
                 .Raw(12, MacBytes())
                 .U32(18, VLANIF)
                 .U32(22, port)
                 .U16(26, VLAN)
                 .U32(32, ~0U)},
            {"a static host of a guest behind a port", ARP_SETTING_STATIC_HOST,
             Record(40)
                 .U32(0, Ip(IpOn(GUEST, 10 + Below(4))))
                 .U32(8, VpnOf(GUEST))
                 .Raw(12, MacBytes())
                 .U32(18, GUEST)
                 .U32(22, port)
                 .U16(26, GUEST_VLAN)
                 .U32(32, ~0U)},
            {"a static host of the bridge domain behind a port", ARP_SETTING_STATIC_HOST,
             Record(40)
                 .U32(0, Ip(IpOn(GATEWAY, 40 + Below(2))))
                 .U32(8, VpnOf(GATEWAY))
                 .Raw(12, MacBytes())
                 .U32(18, GATEWAY)
                 .U32(22, port)
                 .U16(26, DOMAIN_VLAN)
                 .U32(32, ~0U)},
            {"a static host behind a tunnel", ARP_SETTING_STATIC_DOMAIN_HOST,
             Record(50)
                 .U32(0, Ip(IpOn(GATEWAY, 20 + Below(3))))
                 .U32(8, VpnOf(GATEWAY))
                 .Raw(12, MacBytes())
                 .U32(18, GATEWAY)
                 .U32(22, 1)
                 .U32(26, 5010)
                 .U32(42, Ip("203.0.113.1"))
                 .U32(46, Ip("203.0.113.2"))},
            {"a static host of the domain on a port", ARP_SETTING_STATIC_DOMAIN_HOST,
             Record(50)
                 .U32(0, Ip(IpOn(GATEWAY, 23 + Below(2))))
                 .U32(8, VpnOf(GATEWAY))
                 .Raw(12, MacBytes())
                 .U32(18, GATEWAY)
                 .U32(22, 2)
                 .U32(26, port)
                 .U32(30, port)
                 .U32(34, DOMAIN_VLAN * Switch())},
            {"whether the VR is down", ARP_SETTING_VR_STATE, Record(48).U32(36, 1 + on)},
            {"a semi-static host", ARP_SETTING_SEMI_STATIC_HOST, Record(16).U32(4, host)},
            {"the VLAN of an interface", ARP_SETTING_VLANIF, Record(10).U32(0, VLANIF).U16(8, vlanId)},
            {"a member of a bridge domain", ARP_SETTING_DOMAIN_MEMBER,
             Record(13).U32(0, DomainDevice::SUB).U32(8, Sometimes(3) ? 20 : 10)},
            {"a static host somewhere in the other VPN", ARP_SETTING_STATIC_HOST,
             Record(40).U32(0, host).U32(8, VPN).Raw(12, MacBytes()).U32(32, ~0U)},
            {"untagged packets of a member", ARP_SETTING_MEMBER_UNTAGGED,
             Record(16).U32(4, DomainDevice::SUB).U32(12, MlagDevice::MLAG_PORT)},
            {"tagged packets of a member", ARP_SETTING_MEMBER_DOT1Q,
             Record(24)
                 .U32(4, DomainDevice::SUB)
                 .U32(8, 1)
                 .U16(12, 22)
                 .U16(14, static_cast<uint16_t>(22 + on))
                 .U32(20, MlagDevice::MLAG_PORT)},
            {"VLANs of an interface's own packets", ARP_SETTING_IF_FIRST_QINQ,
             Record(16).U32(0, SUB).U16(8, 30).U16(10, static_cast<uint16_t>(5 * on))},
            {"a VLAN of its own packets", ARP_SETTING_IF_FIRST_DOT1Q,
             Record(16).U32(0, 30 + on).U32(4, 32).U32(8, SUB)},
            {"a peer", ARP_SETTING_PEER, Record(12).U32(4, 1 + on).U32(8, host)},
            {"VLANs of a sub-interface with a policy", ARP_SETTING_SUB_DOT1Q_POLICY,
             Record(40).U32(4, SUB).U32(8, 1).U16(16, 33).U16(18, static_cast<uint16_t>(33 + on)).U32(36, OTHER)},
            {"two tags of a member", ARP_SETTING_MEMBER_QINQ,
             Record(28)
                 .U32(4, DomainDevice::SUB)
                 .U32(8, 1)
                 .U16(12, 24)
                 .U16(16, 7)
                 .U16(18, static_cast<uint16_t>(7 + on))
                 .U32(24, MlagDevice::MLAG_PORT)},
        };
        // Each row is equally likely, so a class with several rows, such as
        // ARP_SETTING_STATIC_HOST, comes up more often than others.
        return settings[Below(std::size(settings))];
    }

    void Configure()
    {
        Configure(AnySetting());
    }

    void Configure(const Setting &setting)
    {
        // A copy, which the loop below relies on while it deletes these very records.
        const std::vector<Record> stored = device.Management().database.Records(setting.classId);
        if (setting.classId == ARP_SETTING_MULTI_PORT_MAC && std::ranges::count(stored, setting.record) != 0) {
            last = "nothing";  // each time it is told counts as another port
            return;
        }
        // A detected link that is configured already is changed with Set. All other classes are
        // written with Create, also when a record with the same key exists.
        const bool isChange = setting.classId == ARP_SETTING_LINK_DETECTION && !stored.empty();
        if (setting.classId == ARP_SETTING_DOMAIN_MEMBER) {  // of one domain at a time
            for (const Record &old : stored) {
                // The old membership has to be deleted explicitly. Domain 10 and domain 20 make
                // two different records, so creating the second one would leave the port in both.
                device.Management().Delete(setting.classId, old);
            }
        }
        isChange ? device.Management().Set(setting.classId, setting.record)
                 : device.Management().Create(setting.classId, setting.record);
        last = "configured: " + std::string(setting.what) + Digits(setting.record);
    }

    // Lists only the bytes that aren't zero, each with its place. A record with the bytes 0, 0, 5,
    // 1 gives " [2]5 [3]1", which is enough to write the record down again in a story of its own.
    static std::string Digits(const Record &record)
    {
        std::string text;
        for (size_t at = 0; at < record.size(); at++) {
            if (record[at] != 0) {
                text += " [" + std::to_string(at) + "]" + std::to_string(record[at]);
            }
        }
        return text;
    }

    /// An interface is made, or deleted with all settings that name it, in any order.
    void ComeOrGo()
    {
        board::Management &management = device.Management();
        if (!isGuestThere) {
            const bool isVlanIf = Sometimes(2);
            last = std::string("an interface comes") + (isVlanIf ? " with a VLAN" : "");
            device.AddInterface({.address = IpOn(GUEST, 1) + "/24",
                                 .phyType = static_cast<uint8_t>(isVlanIf ? ARP_IF_VLANIF : 1),
                                 .ifIndex = GUEST});
            // Half of the guests serve a VLAN. It is one of their own, so they don't compete with
            // VLANIF for it here; the stories try that case.
            if (isVlanIf) {
                management.Create(ARP_SETTING_VLANIF, Record(10).U32(0, GUEST).U16(8, GUEST_VLAN));
            }
            isGuestThere = true;
            return;
        }
        last = "an interface goes";
        // The guest's number as it stands in a record. Searching for these bytes needs no table of
        // where each class keeps its interface: it may be at byte 0, 4 or 8, or at byte 6 as in
        // the drops of a VLAN on an interface.
        const board::Bytes name = Record(4).U32(0, GUEST);
        std::vector<std::pair<uint32_t, Record>> all;
        for (const board::HandledRecord &handled : board::HandledRecords(device)) {
            // A class is listed once for each operation it is handled for. Looking at creation
            // alone collects its records once.
            if (handled.operation == board::CREATE) {
                for (const Record &record : management.database.Records(handled.classId)) {
                    if (!std::ranges::search(record, name).empty()) {
                        all.emplace_back(handled.classId, record);
                    }
                }
            }
        }
        Delete(all);
        // The interface manager forgets the interface only after all the settings have gone. AnyIf
        // then replaces it by PLAIN until it comes back.
        device.interfaces.Forget(GUEST);
        isGuestThere = false;
    }

    void PullCard()
    {
        PullCard(CARDS[Below(std::size(CARDS))]);
    }

    /// An interface goes to another VPN, or back, and its static hosts follow.
    void Move()
    {
        const uint32_t ifIndex = AnyIf();
        board::Management &management = device.Management();
        Record record;
        for (const Record &known : management.database.Records(ARP_SETTING_INTERFACE)) {
            // Keeps the record with this interface's number and passes over the others. The whole
            // record is needed, since it is written back below with nothing but the VPN changed.
            record = known.U32(0) == ifIndex ? known : record;
        }
        // An interface is either in VPN 0 or in VPN 3, and each move takes it to the other.
        const uint32_t vpn = record.U32(12), next = vpn == 0 ? VPN : 0;
        // The interface and its hosts move in two separate steps, and the device has to arrive at
        // the same result whichever comes first.
        const bool isFirst = Sometimes(2);
        last = "interface " + std::to_string(ifIndex) + " goes to VPN " + std::to_string(next) +
               (isFirst ? "" : " after its static hosts");
        const auto moveHosts = [&] {
            constexpr uint32_t FIELD_INTERFACE = 5;
            const Record hosts = Record(40).U32(8, vpn).U32(18, ifIndex);
            // One request changes all static hosts of the interface: the first record tells which
            // ones are meant, by VPN and interface, and the second is the same with the new VPN.
            // The marked field is the one that the hosts are selected by.
            management.Send(board::CONFIGURATION, {{.classId = ARP_SETTING_STATIC_HOST,
                                                    .operation = board::BATCH_SET,
                                                    .records = {hosts, Record(hosts).U32(8, next)},
                                                    .marked = {FIELD_INTERFACE}}});
            // Static hosts of bridge domains are moved in the database alone, record by record,
            // without a request to the device.
            for (const Record &host : management.database.Records(ARP_SETTING_STATIC_DOMAIN_HOST)) {
                if (host.U32(18) == ifIndex) {
                    management.database.Remove(ARP_SETTING_STATIC_DOMAIN_HOST, host);
                    management.database.Put(ARP_SETTING_STATIC_DOMAIN_HOST, Record(host).U32(8, next));
                }
            }
        };
        isFirst ? void() : moveHosts();
        // The interface is created over its existing record, with the VPN at byte 12 replaced.
        management.Create(ARP_SETTING_INTERFACE, record.U32(12, next));
        isFirst ? moveHosts() : void();
    }

    // Static hosts have to name the VPN that their interface is in at that moment, which Move may
    // have changed. An interface without a record, such as a guest that is away, counts as being
    // in VPN 0.
    uint32_t VpnOf(uint32_t ifIndex)
    {
        for (const Record &known : device.Management().database.Records(ARP_SETTING_INTERFACE)) {
            if (known.U32(0) == ifIndex) {
                return known.U32(12);
            }
        }
        return 0;
    }

    /// Some settings go with their interface or VR alone.
    bool CanEnd(uint32_t classId)
    {
        // Besides the three classes named here, everything is excluded that the device doesn't
        // handle a deletion for.
        return classId != ARP_SETTING_IF_ARP && classId != ARP_SETTING_VR_ARP && classId != ARP_SETTING_VR_GLOBAL &&
               std::ranges::any_of(board::HandledRecords(device), [=](const board::HandledRecord &handled) {
                   return handled.classId == classId && handled.operation == board::DELETE;
               });
    }

    void Unconfigure()
    {
        // AnySetting serves only to choose a class here, and its record is thrown away. What goes
        // is one of the stored records of that class, which may also stem from the device's first
        // configuration. If 20 draws find no class with a record that can be deleted, the step
        // does nothing.
        for (int tries = 0; tries < 20; tries++) {
            const Setting setting = AnySetting();
            const std::vector<Record> stored = device.Management().database.Records(setting.classId);
            if (!stored.empty() && CanEnd(setting.classId)) {
                const Record record = stored[Below(static_cast<int>(stored.size()))];
                device.Management().Delete(setting.classId, record);
                last = "not configured any more: " + std::string(setting.what) + Digits(record);
                return;
            }
        }
        last = "nothing";
    }

    /// Deletes records in any order.
    void Delete(std::vector<std::pair<uint32_t, Record>> all)
    {
        // The parameter is a copy, so shuffling doesn't disturb the caller's list. The order comes
        // from the life's own generator, and the same seed therefore deletes in the same order.
        std::ranges::shuffle(all, random);
        for (const auto &[classId, record] : all) {
            // The order may be what a failure depends on, so the story lists the classes as they
            // go.
            last += "\n    " + std::to_string(classId);
            // Records that the device isn't asked to delete are just taken out of the database.
            // Leaving them there would let a restarted device read settings that are no longer
            // true.
            CanEnd(classId) ? static_cast<void>(device.Management().Delete(classId, record))
                            : device.Management().database.Remove(classId, record);
        }
    }

    /// The bridge domain goes with all that is configured for it.
    void DeleteDomain()
    {
        constexpr uint32_t DOMAIN = 10;
        // The domain's number is at a different place in different classes, so the table gives the
        // offset with each class.
        constexpr struct {
            uint32_t classId;
            size_t domainAt;
        } CLASSES[] = {{ARP_SETTING_DOMAIN, 4},           {ARP_SETTING_DOMAIN_HOSTS, 4},
                       {ARP_SETTING_DOMAIN_GATEWAY, 4},   {ARP_SETTING_DOMAIN_MEMBER, 8},
                       {ARP_SETTING_DOMAIN_VLAN, 4},      {ARP_SETTING_DOMAIN_VNI, 0},
                       {ARP_SETTING_DOMAIN_DROP_ALARM, 4}};
        last = "the bridge domain is deleted";
        // The request to delete the domain is no stored record. It is put among the others so that
        // it may come before, between or after them.
        std::vector<std::pair<uint32_t, Record>> all = {{ARP_SETTING_DOMAIN_DELETION, Record(8).U32(0, DOMAIN)}};
        for (const auto &[classId, domainAt] : CLASSES) {
            for (const Record &record : device.Management().database.Records(classId)) {
                // Gateways and members may belong to domain 20 at the moment. Those records stay.
                if (record.U32(domainAt) == DOMAIN) {
                    all.emplace_back(classId, record);
                }
            }
        }
        Delete(all);
    }

    void ChangeLink()
    {
        const uint32_t ifIndex = AnyIf(), port = AnyPort();
        // VLAN comes up in half of the cases, and SPARE_VLAN and DOMAIN_VLAN in a quarter each.
        const uint16_t vlanId = Sometimes(2) ? VLAN : Sometimes(2) ? SPARE_VLAN : DOMAIN_VLAN;
        const int change = Below(5);
        last = "change " + std::to_string(change) + " of interface " + std::to_string(ifIndex) + " or port " +
               std::to_string(port);
        switch (change) {
        case 0:
            device.interfaces.SetState(ifIndex, !Sometimes(3));
            break;
        case 1:
            device.interfaces.JoinVlan(port, vlanId, static_cast<uint8_t>(Below(3)));
            break;
        case 2:
            device.interfaces.LeaveVlan(port, vlanId);
            break;
        case 3:
            // The device usually gets number 1 or 2, and in one of four cases number 13, which
            // HearSomebody also gives to hosts, so that an address may be claimed twice. The
            // second address is the same on every interface.
            device.interfaces.SetAddresses(ifIndex,
                                           {IpOn(ifIndex, Sometimes(4) ? 13 : 1 + Below(2)) + "/24", "10.99.0.1/24"});
            break;
        default:
            device.interfaces.Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_ON_OFF, Wire().U32(Switch()));
        }
    }

    /// The interface manager tells what else it knows of an interface.
    void ChangeFact()
    {
        const uint32_t ifIndex = AnyIf(), on = Switch();
        // Numbers 200 and 201 are also the ones that the setting of a virtual address draws, so
        // that what is configured and what the interface manager tells may agree or differ.
        const Wire address = Wire().U32(Ip(IpOn(ifIndex, 200 + Below(2))));
        const struct {
            const char *what;
            uint16_t attribute;
            Wire value;
        } facts[] = {
            {"MAC", ARP_IFM_ATTR_MAC, Wire().U32(0x02000000).U16(static_cast<uint16_t>(1 + on))},
            {"virtual address", ARP_IFM_ATTR_VRRP_IP, on ? Wire(address).U8(7).U8(0).U16(0) : Wire()},
            {"load group's state", ARP_IFM_ATTR_VRRP_STATE, Wire().U8(3).U8(static_cast<uint8_t>(on)).U16(0)},
            {"state of its information", ARP_IFM_ATTR_INFO_STATE, Wire().U32(on)},
            {"link of its port", ARP_IFM_ATTR_PORT_LINK, Wire().U32(on)},
            {"role as forwarder", ARP_IFM_ATTR_EVPN_DF, Wire().U8(static_cast<uint8_t>(on))},
        };
        // As with the settings, all facts are built and one is told. An empty value for the
        // virtual address means that there is none any more.
        const auto &fact = facts[Below(std::size(facts))];
        last = "interface " + std::to_string(ifIndex) + " has another " + fact.what + Digits(Record(fact.value));
        device.interfaces.Set({.ifIndex = ifIndex}, fact.attribute, fact.value);
        if (fact.attribute == ARP_IFM_ATTR_VRRP_IP) {  // told again with its network
            // Both attributes carry the same address but in another layout: the first has the
            // group's number 7 right after the address, the second has the length of the network,
            // 24, in between.
            device.interfaces.Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_VRRP_IP_MASK,
                                  on ? Wire(address).U8(24).U8(7).U16(0) : Wire());
        }
    }

    void HearSomebody()
    {
        const uint32_t ifIndex = AnyIf();
        // Address and MAC are drawn independently, so one address turns up with different MACs and
        // one MAC with several addresses.
        const Host host = {IpOn(ifIndex, 10 + Below(4)), Text({{2, 0, 0, 0, 0, static_cast<uint8_t>(16 + Below(4))}})};
        last = host.ip + " at " + host.mac + " speaks on " + std::to_string(ifIndex);
        // One in three announces itself. The others ask, mostly for the device's address number 1,
        // and otherwise for number 11, which may be another host. The port matters only on VLANIF.
        Hear(ifIndex, Sometimes(3) ? Gratuitous(host) : Request(host, IpOn(ifIndex, Sometimes(3) ? 11 : 1)), AnyPort());
    }

    void Pass()
    {
        // Three of four waits last at most 9 seconds and disturb what is just going on, such as
        // retries. The others last up to 1499 seconds, nearly 25 minutes, in which hosts may age.
        const int seconds = Sometimes(4) ? Below(1500) : Below(10);
        last = std::to_string(seconds) + " seconds pass";
        Device::Pass(std::chrono::seconds(seconds));
    }

    void TellHost()
    {
        // On GATEWAY the numbers 30 to 32 are left to hosts behind other devices. Speakers have 10
        // to 13, and static hosts of the bridge domain 20 to 24, 40 and 41.
        const std::string ip = IpOn(GATEWAY, 30 + Below(3));
        if (distributor->hosts.contains(ip) && Sometimes(2)) {
            last = ip + " is nowhere else any more";
            distributor->Withdraw(ip);
        } else {
            last = ip + " is behind another device";
            distributor->Tell(ip, {.mac = "02:00:00:00:00:30", .vtep = "203.0.113." + std::to_string(2 + Below(2))});
        }
    }

    /// What is configured while somebody is away.
    void Meanwhile()
    {
        // Configure and Unconfigure overwrite the story's latest entry, so the caller's words are
        // put aside and joined with the changes afterwards.
        const std::string before = last;
        std::string changes;
        // Nothing, one or two changes happen during the absence. The device handles each one, but
        // whoever is away doesn't hear of it and has to be told on return.
        for (int left = Below(3); left > 0; left--) {
            Sometimes(2) ? Configure() : Unconfigure();
            board::Run();
            changes += "\n    meanwhile " + last;
        }
        last = before + changes;
        Device::Pass(2s);
    }

    void RestartPartner()
    {
        const int partner = Below(5);
        last = "partner " + std::to_string(partner) + " restarts";
        switch (partner) {
        case 0:
            // All cases but the tunnel service follow one pattern: the partner goes, settings
            // change, and the partner returns. The engine also has to subscribe again, or it would
            // get no more data.
            engine.Crash();
            Meanwhile();
            engine.Return();
            SubscribeEngine();
            break;
        case 1:
            users.Crash();
            Meanwhile();
            users.Start();
            break;
        case 2:
            tunnels.Restart();
            break;
        case 3:
            // The collector and the distributor go together and return in the order that
            // MeetPartners uses, the distributor first.
            collector.Crash();
            distributor->Crash();
            Meanwhile();
            distributor->Start();
            collector.Start();
            break;
        default:
            device.interfaces.Leave();
            Meanwhile();
            device.interfaces.Restart();
        }
    }

    void ChangeRole()
    {
        last = "the board is a standby for a while";
        // The changes are made while the board isn't primary. When it becomes primary again it has
        // to work from the database as it is by then, and all partners are met as after a start.
        device.Board().StopPrimary();
        board::Run();
        Meanwhile();
        device.Board().BecomePrimary();
        board::Run();
        MeetPartners();
    }

    /// Every host speaks to the addresses that the device may have, and then some ask.
    Picture Look()
    {
        // A host's number in decimal is used as the last byte of its MAC as it is written, so
        // number 10 has a MAC ending in 10. Both device addresses are asked for, because
        // ChangeLink may have given the interface number 1 or number 2. A request for the wrong
        // one is harmless, since both pictures are taken alike.
        for (const uint32_t ifIndex : Interfaces()) {
            for (int number = 10; number < 13; number++) {
                const Host host = {IpOn(ifIndex, number), "02:00:00:00:00:" + std::to_string(number)};
                Hear(ifIndex, Request(host, IpOn(ifIndex, 1)));
                Hear(ifIndex, Request(host, IpOn(ifIndex, 2)));
            }
        }
        // Gives the device time to finish what the speakers set off before anything is noted.
        Device::Pass(20s);
        Picture picture = LookAt(device);
        for (const std::string &alarm : alarms) {
            picture.insert("alarm " + alarm);
        }
        picture.Add("engine", LookAt(engine));
        picture.Add("users", LookAt(users));
        picture.Add("collector", LookAt(collector));
        // Asks for the device's two possible addresses, a neighbour, a virtual address, a host on
        // another interface and an address that nobody here uses. The answers show what the device
        // replies to on behalf of itself and of others. The packets go through Hear, so that each
        // arrives the way its interface needs.
        for (const uint32_t ifIndex : Interfaces()) {
            const Host host = {IpOn(ifIndex, 10), "02:00:00:00:00:10"};
            picture.Add("on " + std::to_string(ifIndex), Ask(Port(device, ifIndex), host,
                                                             {IpOn(ifIndex, 1), IpOn(ifIndex, 2), IpOn(ifIndex, 11),
                                                              IpOn(ifIndex, 200), IpOn(PLAIN, 11), "203.0.113.77"},
                                                             [&](const Packet &packet) { Hear(ifIndex, packet); }));
        }
        // The order of these last parts matters. The rates are tried first, then half an hour
        // passes in ListenTo, and only then is the table read. Entries that are still there after
        // this silence are noted as not ageing.
        TryRates(picture);
        ListenTo(picture);
        for (const Record &entry : device.Management().Read(ARP_QUERY_TABLE)) {
            picture.insert("doesn't age: " + std::string(ARP_IpText(entry.U32(0)).text));
        }
        return picture;
    }

    /// How many packets and misses of each source pass in a second.
    void TryRates(Picture &picture)
    {
        // The highest rates that the settings here give are 200 and 201, so 210 packets in one
        // second go beyond each of them. A source that shows 210 was not held back by any.
        constexpr uint32_t MORE_THAN_ANY = 210;
        std::vector<std::pair<ARP_SUPP_BY, Record>> sources = {{ARP_SUPP_BY_GLOBAL, {}},
                                                               {ARP_SUPP_BY_DST_IP, {}},
                                                               {ARP_SUPP_BY_VLAN, {VLAN}},
                                                               {ARP_SUPP_BY_VLAN, {SPARE_VLAN}},
                                                               {ARP_SUPP_BY_BD, {10}}};
        for (const uint32_t port : PORTS) {
            sources.emplace_back(ARP_SUPP_BY_PORT, Record().U32(0, port));
        }
        for (uint8_t host = 0; host < 4; host++) {
            // The MACs and the addresses 10 to 13 are those that settings and speakers use. The
            // guest's addresses are tried even while it is away, which does no harm, as both
            // pictures contain them.
            sources.emplace_back(ARP_SUPP_BY_SRC_MAC, MacBytes(host));
            for (const uint32_t ifIndex : INTERFACES) {
                sources.emplace_back(ARP_SUPP_BY_SRC_IP, Record().U32(0, Ip(IpOn(ifIndex, 10 + host))));
            }
        }
        // Keeps the packets that Look has just sent from counting towards the second in which the
        // rates are measured.
        Device::Pass(2s);
        for (const uint32_t vrId : {0, 1}) {
            for (const uint8_t suppFor : {ARP_SUPP_FOR_PACKETS, ARP_SUPP_FOR_MISS}) {
                for (const auto &[suppBy, source] : sources) {
                    const uint32_t passed =
                        Passes(device, {.suppFor = suppFor, .suppBy = suppBy, .vrId = vrId}, source, MORE_THAN_ANY);
                    picture.insert("VR " + std::to_string(vrId) + " takes " + std::to_string(passed) +
                                   (suppFor == ARP_SUPP_FOR_PACKETS ? " packets" : " misses") + " a second by " +
                                   std::to_string(suppBy) + Digits(source));
                }
            }
        }
    }

    /// What leaves without being asked for, and how often it is announced.
    void ListenTo(Picture &picture)
    {
        for (const uint32_t ifIndex : Interfaces()) {
            // Drops what was sent before, so that only packets of the next 30 minutes are counted.
            Port(device, ifIndex).TakeSent();
        }
        Device::Pass(30min);  // a multiple of all intervals
        for (const uint32_t ifIndex : Interfaces()) {
            std::map<std::string, int> sent;
            for (const Packet &packet : Port(device, ifIndex).TakeSent()) {
                std::ostringstream text;
                text << packet;
                // Only announcements, whose sender and target are the same address, are counted.
                // For other packets 0 is added, which still makes an entry: the picture then shows
                // that such a packet was sent but not how often, as that may vary with the moment.
                sent[text.str()] += packet.sender.ip == packet.target.ip;
            }
            for (const auto &[packet, announced] : sent) {
                picture.insert("sent on " + std::to_string(ifIndex) + ": " + packet + ", announced " +
                               std::to_string(announced) + " times");
            }
        }
    }

    std::set<std::string> alarms;  // that stand
    Engine engine{device};
    TunnelService tunnels{device};
    HostCollector collector{device};
    BackupService backup{device};
    BackupService::Role role = BackupService::NEITHER;
    // By type of partner, the numbers of the items that it has pushed and not withdrawn. PushAll
    // tells them again in a new session.
    std::map<uint32_t, std::set<int>> pushed;
    std::map<uint32_t, UserManager::Service> served;  // interfaces in the care of user management
    // By number and kind, the item that told of the user and the port in it, which the deletion
    // has to repeat.
    std::map<std::pair<int, uint16_t>, std::pair<Wire, uint32_t>> userItems;
    // What was written for the other VR, including the VR itself. It is empty exactly when that VR
    // isn't there.
    std::vector<std::pair<uint32_t, Record>> vrSettings;
    bool isGuestThere = false;
};

/// Short lives that a fresh start once told from the device they were lived on.
const struct {
    // Printed when the story fails. Each story starts from a new World, so none depends on those
    // before it.
    const char *what;
    void (*happens)(World &world, board::Management &management);
} STORIES[] = {
    {"a static host that went from an interface where user management detects hosts",
     [](World &world, board::Management &management) {
         const settings::StaticHost host = {
             .ip = Ip(IpOn(GUEST, 13)), .ifIndex = GUEST, .port = MlagDevice::OWN_PORT, .vlan = GUEST_VLAN};
         world.device.AddInterface({.address = IpOn(GUEST, 1) + "/24", .ifIndex = GUEST});
         world.users.Serve(UserManager::DETECTS, GUEST);
         management.Create(ARP_SETTING_STATIC_HOST, host);
         // The device has to take in the host before it is deleted. Without this, creation and
         // deletion would wait together and the story would not be the one that its name tells.
         board::Run();
         management.Delete(ARP_SETTING_STATIC_HOST, host);
     }},
    {"a static host of an interface that only user management speaks of",
     [](World &world, board::Management &management) {
         // AddInterface isn't called here, so the device knows the interface's number from user
         // management and from the host's setting alone.
         world.users.Serve(UserManager::AUTHORISES, GUEST);
         management.Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(IpOn(GUEST, 13)), .ifIndex = GUEST});
     }},
    {"the same, and the interface comes",
     [](World &world, board::Management &management) {
         world.users.Serve(UserManager::AUTHORISES, GUEST);
         management.Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(IpOn(GUEST, 13)), .ifIndex = GUEST});
         // The interface arrives last, after the service and the static host that already wait for
         // it.
         world.device.AddInterface({.address = IpOn(GUEST, 1) + "/24", .ifIndex = GUEST});
     }},
    {"a semi-static host that was asked in vain",
     [](World &world, board::Management &management) {
         management.Create(ARP_SETTING_SEMI_STATIC_HOST, Record(16).U32(4, Ip(IpOn(VLANIF, 13))));
         // The host speaks through the peer link here, and through the M-LAG port in the next
         // story. Otherwise the two are the same.
         world.Hear(VLANIF, Request({IpOn(VLANIF, 13), "02:00:00:00:00:13"}, IpOn(VLANIF, 1)), MlagDevice::PEER_LINK);
     }},
    {"a semi-static host behind an M-LAG",
     [](World &world, board::Management &management) {
         management.Create(ARP_SETTING_SEMI_STATIC_HOST, Record(16).U32(4, Ip(IpOn(VLANIF, 13))));
         world.Hear(VLANIF, Request({IpOn(VLANIF, 13), "02:00:00:00:00:13"}, IpOn(VLANIF, 1)), MlagDevice::MLAG_PORT);
     }},
    {"an interface that came after its settings",
     [](World &world, board::Management &management) {
         const uint32_t host = Ip(IpOn(GUEST, 10));
         // Five settings name the guest before it exists: its security, its limit, its VLAN, a
         // virtual address and a static host. A restarted device may read the interface before
         // them, so the order must leave no trace.
         management.Create(ARP_SETTING_IF_SECURITY, Record(33).U32(0, GUEST).U32(8, 1));
         management.Create(ARP_SETTING_IF_LIMIT, Record(24).U32(0, GUEST).U32(4, 5));
         management.Create(ARP_SETTING_VLANIF, Record(10).U32(0, GUEST).U16(8, SPARE_VLAN));
         management.Create(ARP_SETTING_VRRP_ADDRESS, Record(16).U32(0, GUEST).U8(4, 7).U32(8, host + 1));
         management.Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = host, .ifIndex = GUEST});
         world.device.AddInterface({.address = IpOn(GUEST, 1) + "/24", .phyType = ARP_IF_VLANIF, .ifIndex = GUEST});
     }},
    {"a host that was learnt behind an M-LAG, and configured without a place",
     [](World &world, board::Management &management) {
         const Host host = {IpOn(GATEWAY, 13), "02:00:00:00:00:13"};
         world.Hear(GATEWAY, Request(host, IpOn(GATEWAY, 1)));
         // The setting gives just the address and the MAC. Interface and port were known only from
         // the packet before, which a restarted device never got.
         management.Create(ARP_SETTING_STATIC_HOST, settings::StaticHost{.ip = Ip(host.ip), .mac = Mac(host.mac)});
     }},
    {"a static host that moved to another port",
     [](World &, board::Management &management) {
         settings::StaticHost host = {
             .ip = Ip(IpOn(VLANIF, 10)), .ifIndex = VLANIF, .port = MlagDevice::OWN_PORT, .vlan = SPARE_VLAN};
         management.Create(ARP_SETTING_STATIC_HOST, host);
         host.port = MlagDevice::PEER_LINK;
         // The same host is written again without a deletion in between, with the port as the only
         // change. Nothing may remain at the old port.
         management.Create(ARP_SETTING_STATIC_HOST, host);
     }},
    {"a static host behind a port whose VLAN came later, and lost its interface",
     [](World &, board::Management &management) {
         management.Create(
             ARP_SETTING_STATIC_HOST,
             settings::StaticHost{
                 .ip = Ip(IpOn(VLANIF, 10)), .ifIndex = VLANIF, .port = MlagDevice::OWN_PORT, .vlan = SPARE_VLAN});
         // The host's VLAN isn't the one that VLANIF serves. It gets settings of its own only
         // here, after the host, and then the interface loses the VLAN that it did serve.
         management.Create(ARP_SETTING_FAST_REPLY_VLAN, Record(24).U16(4, SPARE_VLAN).U32(12, 1));
         management.Delete(ARP_SETTING_VLANIF, Record(10).U32(0, VLANIF).U16(8, VLAN));
     }},
    {"a backup profile whose role was known before it",
     [](World &world, board::Management &management) {
         // The role is told when there is no profile yet to apply it to. The profile that comes
         // next still has to take it over.
         world.TakeRole(BackupService::RECEIVE);
         management.Create(ARP_SETTING_BACKUP_PROFILE, Record(12).U32(4, PROFILE).U32(8, 5));
     }},
    {"an interface in the care of user management that was deleted and made anew",
     [](World &world, board::Management &management) {
         for (int time = 0; time < 2; time++) {
             const uint32_t ifIndex =
                 world.device.AddInterface({.address = IpOn(GUEST, 1) + "/24", .ifIndex = GUEST}).ifIndex;
             // Only the first round puts the interface in the care of user management and deletes
             // it. The second just makes it again, under the same number, while user management
             // has never left it.
             if (time == 0) {
                 world.users.Serve(UserManager::DETECTS, ifIndex);
                 management.Delete(ARP_SETTING_INTERFACE, Record(32).U32(0, GUEST));
             }
         }
     }},
    {"a static host of a bridge domain on a port that was in its VLAN already",
     [](World &world, board::Management &management) {
         management.Create(ARP_SETTING_DOMAIN_VLAN, Record(14).U32(4, 10).U16(8, DOMAIN_VLAN));
         // The port joins before the host is configured, and in the state ARP_PV_DOWN, so no later
         // event of the port tells the device about the membership.
         world.device.interfaces.JoinVlan(MlagDevice::OWN_PORT, DOMAIN_VLAN, ARP_PV_DOWN);
         management.Create(ARP_SETTING_STATIC_DOMAIN_HOST, Record(50)
                                                               .U32(0, Ip(IpOn(GATEWAY, 23)))
                                                               .Raw(12, {2, 0, 0, 0, 0, 0x23})
                                                               .U32(18, GATEWAY)
                                                               .U32(22, 2)
                                                               .U32(26, MlagDevice::OWN_PORT)
                                                               .U32(30, MlagDevice::OWN_PORT)
                                                               .U32(34, DOMAIN_VLAN));
     }},
    {"a static host of a bridge domain on a port that is down and has left its last VLAN",
     [](World &world, board::Management &management) {
         // The port goes down and the VLAN loses its interface before the host is configured on
         // that port, with no VLAN in its record.
         world.device.interfaces.SetState(MlagDevice::OWN_PORT, false);
         management.Delete(ARP_SETTING_VLANIF, Record(10).U32(0, VLANIF).U16(8, VLAN));
         board::Run();
         world.users.Serve(UserManager::DETECTS, GATEWAY);
         management.Create(ARP_SETTING_STATIC_DOMAIN_HOST, Record(50)
                                                               .U32(0, Ip(IpOn(GATEWAY, 24)))
                                                               .Raw(12, {2, 0, 0, 0, 0, 0x24})
                                                               .U32(18, GATEWAY)
                                                               .U32(22, 2)
                                                               .U32(26, MlagDevice::OWN_PORT)
                                                               .U32(30, MlagDevice::OWN_PORT));
     }},
    {"a gateway whose hosts the host-route service is told, and that left its domain",
     [](World &, board::Management &management) {
         management.Create(ARP_SETTING_IF_HOST_ROUTES, Record(12).U32(0, GATEWAY).U32(8, 1));
         management.Create(ARP_SETTING_STATIC_HOST,
                           settings::StaticHost{.ip = Ip(IpOn(GATEWAY, 23)), .ifIndex = GATEWAY});
         management.Create(ARP_SETTING_VRRP_ADDRESS,
                           Record(16).U32(0, GATEWAY).U8(4, 7).U32(8, Ip(IpOn(GATEWAY, 200))));
         // The hosts have to be told to the service first. Only then does the gateway leave its
         // domain, so that there is something to take back.
         board::Run();
         management.Delete(ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, GATEWAY).U32(4, 10));
     }},
    {"a bridge domain that lost its gateway and suppresses nothing any more, with a host behind another device",
     [](World &world, board::Management &management) {
         management.Create(ARP_SETTING_DOMAIN, Record(31).U32(4, 10).U32(12, 1));
         world.distributor->Tell(IpOn(GATEWAY, 30), {.mac = "02:00:00:00:00:30", .vtep = "203.0.113.3"});
         // The gateway's record now names domain 20, which takes it away from domain 10 without a
         // deletion.
         management.Create(ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, GATEWAY).U32(4, 20));
         // This replaces the whole record of the domain. Byte 12, which was 1 for suppression, is
         // zero again, and byte 16 is set instead.
         management.Create(ARP_SETTING_DOMAIN, Record(31).U32(4, 10).U32(16, 1));
     }},
    {"a VLAN with sub-VLANs and subordinate ones",
     [](World &, board::Management &management) {
         board::Bytes subVlans(512);
         // VLAN 11 is bit 3 of byte 1, so the byte becomes 8, as in AnySetting.
         subVlans[SPARE_VLAN / 8] = 1 << SPARE_VLAN % 8;
         const Record subordinate = Record(12).U16(4, 12).U16(6, VLAN);
         management.Create(ARP_SETTING_SUPER_VLAN, Record(518).U16(4, VLAN).Raw(6, subVlans));
         management.Create(ARP_SETTING_MUX_VLAN, subordinate);
         // Only the subordinate VLAN is taken back. The super-VLAN and its sub-VLAN have to remain
         // as if the other had never been configured.
         management.Delete(ARP_SETTING_MUX_VLAN, subordinate);
     }},
    {"a subordinate VLAN that got another principal VLAN",
     [](World &, board::Management &management) {
         // VLAN 12 is placed under one principal VLAN and then under another, with no deletion in
         // between. The first one must not keep it.
         for (const uint16_t principal : {VLAN, SPARE_VLAN}) {
             management.Create(ARP_SETTING_MUX_VLAN, Record(12).U16(4, 12).U16(6, principal));
         }
     }},
    {"an interface that serves another VLAN",
     [](World &, board::Management &management) {
         management.Create(ARP_SETTING_VLANIF, Record(10).U32(0, VLANIF).U16(8, SPARE_VLAN));
     }},
    {"an interface without its VLAN",
     [](World &, board::Management &management) {
         management.Delete(ARP_SETTING_VLANIF, Record(10).U32(0, VLANIF).U16(8, VLAN));
     }},
    {"a VLAN that another interface served before the first one lost it",
     [](World &world, board::Management &management) {
         world.device.AddInterface({.address = IpOn(GUEST, 1) + "/24", .phyType = ARP_IF_VLANIF, .ifIndex = GUEST});
         // For a moment two interfaces claim the VLAN. When the record of the first goes, the VLAN
         // has to stay with the guest, so the deletion may not simply clear whatever interface the
         // VLAN has.
         management.Create(ARP_SETTING_VLANIF, Record(10).U32(0, GUEST).U16(8, VLAN));
         management.Delete(ARP_SETTING_VLANIF, Record(10).U32(0, VLANIF).U16(8, VLAN));
     }},
    {"a static host that became one of a bridge domain before the old setting went",
     [](World &, board::Management &management) {
         const Record old = settings::StaticHost{.ip = Ip(IpOn(GATEWAY, 23)), .ifIndex = GATEWAY};
         management.Create(ARP_SETTING_STATIC_HOST, old);
         management.Create(ARP_SETTING_STATIC_DOMAIN_HOST,
                           Record(50).U32(0, Ip(IpOn(GATEWAY, 23))).Raw(12, {2, 0, 0, 0, 0, 0x23}).U32(18, GATEWAY));
         // Both classes configure the same address. Deleting the old setting must leave the host
         // that the newer one made.
         management.Delete(ARP_SETTING_STATIC_HOST, old);
     }},
    {"a static host of a bridge domain that gave up the host's VLAN",
     [](World &world, board::Management &management) {
         const Record proxy = Record(31).U32(4, 10).U32(8, 1);
         management.Delete(ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, GATEWAY).U32(4, 10));
         management.Create(ARP_SETTING_DOMAIN, proxy);
         management.Create(ARP_SETTING_DOMAIN_VLAN, Record(14).U32(4, 10).U16(8, DOMAIN_VLAN));
         // The port is forwarding in the domain's VLAN before the host is configured behind it.
         // The proxy setting of the domain is taken away at the end, and the host has to survive
         // that as it would look after a start.
         world.device.interfaces.JoinVlan(MlagDevice::OWN_PORT, DOMAIN_VLAN, ARP_PV_FORWARDING);
         management.Create(ARP_SETTING_STATIC_HOST, Record(40)
                                                        .U32(0, Ip(IpOn(GATEWAY, 40)))
                                                        .Raw(12, {2, 0, 0, 0, 0, 0x40})
                                                        .U32(18, GATEWAY)
                                                        .U32(22, MlagDevice::OWN_PORT)
                                                        .U16(26, DOMAIN_VLAN)
                                                        .U32(32, ~0U));
         management.Delete(ARP_SETTING_DOMAIN, proxy);
     }},
    {"a static host behind a port that was away, and no member of the VLAN",
     [](World &world, board::Management &management) {
         // VLANIF now serves VLAN 14, which the M-LAG port never joins. The card is then pulled
         // with the host configured, so the port's return has to find the host again without any
         // membership to help.
         management.Create(ARP_SETTING_VLANIF, Record(10).U32(0, VLANIF).U16(8, GUEST_VLAN));
         management.Create(ARP_SETTING_STATIC_HOST, Record(40)
                                                        .U32(0, Ip(IpOn(VLANIF, 10)))
                                                        .Raw(12, {2, 0, 0, 0, 0, 0x10})
                                                        .U32(18, VLANIF)
                                                        .U32(22, MlagDevice::MLAG_PORT)
                                                        .U16(26, GUEST_VLAN)
                                                        .U32(32, ~0U));
         world.PullCard({MlagDevice::MLAG_PORT, DomainDevice::SUB});
     }},
    {"a second tunnel source that went",
     [](World &, board::Management &management) {
         const settings::TunnelSource first{.ifIndex = 5, .ip = Ip("203.0.113.1")};
         const settings::TunnelSource second{.ifIndex = 6, .ip = Ip("203.0.113.9")};
         management.Create(ARP_SETTING_TUNNEL_SOURCE, first);
         management.Create(ARP_SETTING_TUNNEL_SOURCE, second);
         // The sources belong to different interfaces. After the second has gone, the first has to
         // be in use as if it had been the only one.
         management.Delete(ARP_SETTING_TUNNEL_SOURCE, second);
     }},
    {"an interface that went before its static host, and came back",
     [](World &world, board::Management &management) {
         const settings::StaticHost host = {
             .ip = Ip(IpOn(GUEST, 12)), .ifIndex = GUEST, .port = MlagDevice::PEER_LINK, .vlan = GUEST_VLAN};
         management.Create(ARP_SETTING_VLANIF, Record(10).U32(0, GUEST).U16(8, GUEST_VLAN));
         management.Create(ARP_SETTING_STATIC_HOST, host);
         world.device.AddInterface({.address = IpOn(GUEST, 1) + "/24", .phyType = ARP_IF_VLANIF, .ifIndex = GUEST});
         // The interface goes while its static host is still configured, and the host follows only
         // afterwards. The VLAN's setting stays, so the guest that returns finds its VLAN but no
         // host.
         management.Delete(ARP_SETTING_INTERFACE, Record(32).U32(0, GUEST));
         management.Delete(ARP_SETTING_STATIC_HOST, host);
         board::Run();
         world.device.AddInterface({.address = IpOn(GUEST, 1) + "/24", .phyType = ARP_IF_VLANIF, .ifIndex = GUEST});
     }},
    {"a bridge domain whose gateway went, and whose hosts live as long as all others",
     [](World &, board::Management &management) {
         management.Create(ARP_SETTING_DOMAIN_HOSTS, Record(13).U32(4, 10).U32(8, 900));
         // The lifetime is set while the domain has its gateway, and it has to stay right when the
         // gateway is gone.
         management.Delete(ARP_SETTING_DOMAIN_GATEWAY, Record(12).U32(0, GATEWAY).U32(4, 10));
     }},
};

TEST(FreshStart, TellsNothingOfThePast)
{
    for (const auto &story : STORIES) {
        EXPECT_EQ(PlayApart([&] {
                      // Seed 1 is odd, so all stories run with the settings class
                      // ARP_SETTING_VR_ARP and in logical router 0. Chance plays no other part
                      // unless a story calls something that draws.
                      World world(1);
                      story.happens(world, world.device.Management());
                      // What the story did last is worked off here, so that the restart compares a
                      // settled device.
                      board::Run();
                      return world.Restart();
                  }),
                  "")
            << story.what;
    }
}

TEST(FreshStart, FindsNoSettingThatAPulledCardTookAlong)
{
    // Four seeds in a row hold two even and two odd ones, so both settings classes of the VR are
    // tried.
    for (uint32_t seed = Seed(); seed < Seed() + 4; seed++) {
        EXPECT_EQ(PlayApart([&] {
                      World world(seed);
                      // No random steps are taken here. The device gets many settings, then every
                      // card is pulled once, and a setting that the device dropped with its
                      // interface shows as a difference from the restarted one.
                      world.PullAllCards();
                      return world.Restart();
                  }),
                  "")
            << "seed " << seed;
    }
}

TEST(FreshStart, FindsTheDeviceAsItWas)
{
    for (uint32_t life = 0; life < Setting("ARP_TEST_LIVES", LIVES); life++) {
        // Each life has a seed of its own, counted up from the first. A failure names it, and
        // giving that number as ARP_TEST_SEED makes it the first life of the next run.
        const uint32_t seed = Seed() + life;
        // The check is the restart itself, and an empty text means that old and new device agree.
        // It destroys the device, so a shorter story can only be tried on a new World.
        const std::string wrong = ShortestLife<World>(
            50, [](World &world) { return world.Restart(); }, seed);
        EXPECT_EQ(wrong, "") << "seed " << seed;
    }
}

}  // namespace

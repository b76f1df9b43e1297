// A device that does everything at once: two boards, an M-LAG with a second device, VLANs and a bridge domain with all
// their services, remote backup, and every partner that speaks to it. Whatever happens, its books are right after every
// step, and when it rests, the standby and the forwarding engine hold its table. ARP_TEST_SEED repeats a run,
// ARP_TEST_STEPS makes it longer.

#include <array>
#include <deque>

#include "access/access_items.h"
#include "access/arp_bras_partner.h"
#include "backup/arp_cor_bim.h"
#include "backup/backup_service.h"
#include "bookkeeping.h"
#include "chance.h"
#include "dum_board.h"
#include "engine.h"
#include "host_collector.h"
#include "host_distributor.h"
#include "mlag/pair.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "qmb_board.h"
#include "tunnel_service.h"
#include "user_manager.h"

namespace {

using namespace lab;
using board::Record;

constexpr uint32_t PLAIN = 11, COVERED = 12, ACCESS = 13;  // interfaces: under remote backup, with access users
constexpr uint32_t PORTS[] = {MlagDevice::MLAG_PORT, MlagDevice::PEER_LINK, MlagDevice::OWN_PORT};

/// One board of the device with all that it may speak to.
struct Half : DomainDevice {
    Half(DomainKind kind, uint32_t pid, board::Role role)
        : DomainDevice(kind, "1", BD,
                       {.place = {.pid = pid, .cid = pid + 1},
                        .role = role,
                        .partners = {ARP_COMP_TYPE_FES, ARP_COMP_TYPE_EUM, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM,
                                     ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM, ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_VSM}})
    {
        for (const uint32_t ifIndex : {PLAIN, COVERED}) {
            AddPlain(ifIndex);
        }
        AddInterface({.address = "", .ifIndex = ACCESS});
        ServeAccess();
        backup.Cover(COVERED);
        distributor = DistributeToo(collector, *this);
    }

    /// The platform brings access users in after the component has begun, and takes them out before it ends.
    void ServeAccess()
    {
        EXPECT_EQ(Run(ARP_BDATA_Init), 0u);
        EXPECT_EQ(Run(ARP_BRAS_Init), 0u);
        Run([](ARP_COMP_CB *ctx) {
            ARP_BRAS_DeployBumCreate(access_users::MANAGER_TYPE, access_users::MANAGER, ctx);
            ARP_BRAS_BumStatusUp(access_users::MANAGER_TYPE, access_users::MANAGER, ctx);
        });
    }

    void EndAccess()
    {
        Run([](ARP_COMP_CB *ctx) {
            ARP_BRAS_DeInit(ctx);
            ARP_BDATA_DeInit(ctx);
        });
    }

    void AddPlain(uint32_t ifIndex)
    {
        AddInterface({.address = "10." + std::to_string(ifIndex) + ".0.1/24", .ifIndex = ifIndex});
    }

    UserManager users{*this};
    TunnelService tunnels{*this};
    BackupService backup{*this};
    HostCollector collector{*this};
    std::unique_ptr<HostDistributor> distributor;
};

class World : Chance {
public:
    explicit World(uint32_t seed) : Chance(seed)
    {
        for (auto [from, to] : {std::pair(primary, standby), std::pair(standby, primary)}) {
            from->Peer(to->place.cid).onMessage = [this, from, to](const board::Message &message) {
                for (int i = Arrivals(); i > 0; i--) {
                    to->Peer(from->place.cid).Send(message.receiveId, message.bytes);
                }
            };
        }
        engine.arrivals = [this] { return Arrivals(); };
        right.other = primary;
        right.Open();
        Device::Pass(5s);
        standby->interfaces.answers = false;  // it talks to the primary board
        MeetPartners();
        primary->Board().NewStandby(standby->place.cid);
        Device::Pass(5s);
    }

    void Step()
    {
        static constexpr struct {
            int weight;
            const char *what;
            void (World::*happens)();
        } EVENTS[] = {
            {300, "hosts are heard", &World::Hear},
            {150, "time passes", &World::Pass},
            {120, "something is configured", &World::Configure},
            {40, "anything is configured", &World::ConfigureAnything},
            {15, "management looks or acts", &World::Manage},
            {40, "a port, link or interface changes", &World::ChangeLink},
            {10, "an interface is deleted and comes back", &World::ReplaceInterface},
            {40, "another device has a host", &World::TellHost},
            {30, "a tunnel changes", &World::ChangeTunnel},
            {30, "user management speaks", &World::ManageUsers},
            {30, "access users come, speak and go", &World::ServeAccessUsers},
            {15, "applications subscribe to alarms and next hops", &World::Subscribe},
            {15, "the engine verifies its tables, or asks for them", &World::Verify},
            {15, "remote backup gets another role", &World::ChangeBackup},
            {20, "messages get lost, or no more", &World::Disturb},
            {20, "flow control", &World::ControlFlow},
            {20, "the platform refuses something", &World::Refuse},
            {20, "a partner restarts", &World::RestartPartner},
            {10, "the standby restarts", &World::RestartStandby},
            {8, "the boards change their roles", &World::ChangeRoles},
            {5, "the primary is lost", &World::LosePrimary},
            {3, "the device restarts", &World::RestartDevice},
        };
        const auto &event = Draw(EVENTS);
        last = event.what;
        (this->*event.happens)();
    }

    std::string Check()
    {
        for (MlagDevice *device : {static_cast<MlagDevice *>(primary), static_cast<MlagDevice *>(standby),
                                   static_cast<MlagDevice *>(&right)}) {
            const char *name = device == primary ? "primary: " : device == standby ? "standby: " : "other device: ";
            if (!device->faults.empty()) {
                return name + device->faults[0];
            }
            const std::string wrong = device->Run(CheckBookkeeping);
            if (!wrong.empty() && !(wrong.ends_with("would never age") && device->Run(ARP_BIM_IsBlackHole))) {
                return name + wrong;
            }
        }
        return "";
    }

    /// All trouble ends, and what was on its way arrives. Tells the first difference, or nothing.
    std::string Rest()
    {
        oneInLost = 0;
        for (Half &board : boards) {
            board.Allow();
        }
        for (board::Endpoint *listener : Listeners()) {
            listener->SetFlowControl(false);
        }
        primary->users.Repeat();
        engine.Repeat();
        Both([&](Half &board) {
            for (const uint32_t ifIndex : {PLAIN, COVERED, board.vlanIf.ifIndex, board.gateway.ifIndex}) {
                board.interfaces.SetAddresses(ifIndex, {IpOn(ifIndex, 1) + "/24"});
            }
            board.interfaces.SetState(PLAIN, true);
        });
        Device::Pass(5s);
        Speak(PLAIN, "10.11.0.99", static_cast<uint8_t>(10 + ++rests % 200));  // so a gap is noticed
        Device::Pass(90s);
        return isWild ? Check() : Compare();
    }

    /// The standby and the engine hold the table of the primary board.
    std::string Compare()
    {
        Engine::Table types, standbyTypes;
        const Engine::Table table = EntriesForEngines(*primary, &types);
        most = std::max(most, table.size());
        if (const std::string wrong = lab::Compare(table, EntriesForEngines(*standby, &standbyTypes)); !wrong.empty()) {
            return "standby:" + wrong;
        }
        if (types != standbyTypes) {
            return "standby: entries have other types";
        }
        if (const std::string wrong = lab::Compare(table, engine.tables[ARP_FES_DATA_ARP]); !wrong.empty()) {
            return "engine:" + wrong;
        }
        return Check();
    }

    void End()
    {
        for (Half &board : boards) {
            board.Allow();
            board.EndAccess();
            board.ExpectCleanEnd();
        }
        right.ExpectCleanEnd();
    }

    const bool isWild = Sometimes(2);  // boards take any setting, also where they couldn't agree afterwards
    std::string last;                  // what happened
    size_t most = 0;                   // entries at a rest

private:
    int Arrivals()
    {
        if (oneInLost == 0 || !Sometimes(oneInLost)) {
            return 1;
        }
        return Sometimes(3) ? 2 : 0;
    }

    template <class Step>
    void Both(Step step)
    {
        step(*standby);
        step(*primary);
    }

    uint32_t AnyPort()
    {
        return PORTS[Below(std::size(PORTS))];
    }

    uint32_t AnyIf()
    {
        const uint32_t all[] = {PLAIN, COVERED, primary->vlanIf.ifIndex, primary->gateway.ifIndex};
        return all[Below(std::size(all))];
    }

    static std::string IpOn(uint32_t ifIndex, int host)
    {
        const std::string net = ifIndex == 50 ? "192.0.2." : ifIndex == 60 ? "198.51.100." : "";
        return (net.empty() ? "10." + std::to_string(ifIndex) + ".0." : net) + std::to_string(host);
    }

    Host AnyHost(uint32_t ifIndex)
    {
        const std::string number = std::to_string(10 + Below(20));
        return {IpOn(ifIndex, 10 + Below(20)), "02:00:00:00:00:" + number};
    }

    // ---- partners

    /// All partners speak to the board that is the primary one now.
    void MeetPartners()
    {
        engine.MoveTo(*primary);
        engine.Grant();
        engine.Subscribe(ARP_FES_DATA_ARP);
        primary->other = &right;
        right.other = primary;
        primary->Open();
        primary->tunnels.Restart();
        primary->users.Start();
        primary->distributor->Crash();
        primary->distributor->Start();
        primary->collector.Start();
        primary->backup.Connect(right.backup);
        board::Run();
    }

    void PassOn(Half &from, Half &to)
    {
        to.TakeStateOf(from);
        to.tunnels.tunnels = from.tunnels.tunnels;
        to.users.users = from.users.users;
        to.distributor->hosts = from.distributor->hosts;
    }

    void Swap()
    {
        if (primary->backup.IsConnected()) {
            primary->backup.Disconnect();
        }
        for (board::Endpoint *listener : Listeners()) {
            listener->SetFlowControl(false);
        }
        std::swap(primary, standby);
        PassOn(*standby, *primary);
        standby->Allow();
        standby->interfaces.answers = false;
        primary->interfaces.answers = true;
        MeetPartners();
    }

    // ---- what happens

    void Speak(uint32_t ifIndex, const std::string &ip, uint8_t mac)
    {
        Port(*primary, ifIndex).Receive(Request({ip, Text({{2, 0, 0, 0, 0, mac}})}, IpOn(ifIndex, 1)));
    }

    void Hear()
    {
        for (int i = Below(Sometimes(5) ? 30 : 5); i >= 0; i--) {
            const uint32_t ifIndex = AnyIf();
            const Host from = AnyHost(ifIndex);
            const std::string asks = Sometimes(3) ? AnyHost(ifIndex).ip : IpOn(ifIndex, 1);
            const Packet packet = Sometimes(5) ? Gratuitous(from) : Request(from, asks);
            DomainDevice &device = Sometimes(5) ? static_cast<DomainDevice &>(right) : *primary;
            if (ifIndex == primary->vlanIf.ifIndex) {
                const uint32_t port = AnyPort();
                if (&device == &right || !outside.contains(port)) {
                    device.Hear(port, packet);
                }
            } else if (ifIndex == primary->gateway.ifIndex) {
                if (&device == &right || isMember) {
                    device.HearInDomain(from);
                }
            } else {
                Port(device, ifIndex).Receive(packet);
            }
        }
    }

    void Pass()
    {
        Device::Pass(Sometimes(20) ? std::chrono::seconds(Below(1500)) : std::chrono::milliseconds(Below(5000)));
        engine.Repeat();
    }

    board::Bytes MacBytes()
    {
        return {2, 0, 0, 0, 0, static_cast<uint8_t>(0x10 + Below(20))};
    }

    struct Setting {
        const char *what;
        uint32_t classId;
        Record record;
    };

    static bool IsEntry(const Setting &setting)
    {
        return setting.classId == ARP_SETTING_STATIC_HOST || setting.classId == ARP_SETTING_STATIC_DOMAIN_HOST;
    }

    void Configure()
    {
        const uint16_t vlanId = MlagDevice::VLAN;
        const uint32_t on = Below(2), often = !Sometimes(4), ifIndex = AnyIf(), ip = Ip(AnyHost(ifIndex).ip);
        const Setting settings[] = {
            {"inspection", ARP_SETTING_INSPECTION,
             Record(16).U16(4, vlanId).U16(6, static_cast<uint16_t>(Below(8))).U32(8, on).U32(12, Below(2))},
            {"a trusted port", ARP_SETTING_TRUSTED_PORT_IN_VLAN, Record(10).U32(4, AnyPort()).U16(8, vlanId)},
            {"MAC-forced forwarding", ARP_SETTING_MFF_VLAN,
             Record(32).U16(4, vlanId).U32(12, on).U32(16, Below(2)).U32(20, Below(2)).U32(24, 2).U32(28, ip)},
            {"its server", ARP_SETTING_MFF_SERVER, Record(12).U16(4, vlanId).U32(8, ip)},
            {"fast replies", ARP_SETTING_FAST_REPLY_VLAN,
             Record(24).U16(4, vlanId).U32(12, on).U32(16, 100).U32(20, Below(3))},
            {"a host network", ARP_SETTING_EVN_VLANS, Record(524).U32(4, 1).Raw(12, {0, 1 << (vlanId % 8)})},
            {"its cache", ARP_SETTING_EVN_HOSTS, Record(16).U32(8, Below(3) * 100).U32(12, on)},
            {"the bridge domain", ARP_SETTING_DOMAIN,
             Record(31)
                 .U32(4, BD)
                 .U32(8, often)
                 .U32(12, on)
                 .U32(16, Sometimes(5))
                 .U8(20, Sometimes(3))
                 .U32(27, Below(2) * 1000)},
            {"hosts of the bridge domain", ARP_SETTING_DOMAIN_HOSTS, Record(13).U32(4, BD).U32(8, 600).U8(12, 1)},
            {"the number of the bridge domain", ARP_SETTING_DOMAIN_VNI, Record(22).U32(0, BD).U32(8, VNI)},
            {"the tunnel source", ARP_SETTING_TUNNEL_SOURCE, Record(75).U32(0, 5).U32(8, Ip("203.0.113.1"))},
            {"a static entry", ARP_SETTING_STATIC_HOST,
             Record(40).U32(0, ip).Raw(12, MacBytes()).U32(18, on ? ifIndex : 0).U32(32, ~0U)},
            {"a static entry on a port", ARP_SETTING_STATIC_HOST,
             Record(40)
                 .U32(0, Ip(AnyHost(50).ip))
                 .Raw(12, MacBytes())
                 .U32(18, 50)
                 .U32(22, AnyPort())
                 .U16(26, vlanId)
                 .U32(32, ~0U)},
            {"a host behind a tunnel", ARP_SETTING_STATIC_DOMAIN_HOST,
             Record(50)
                 .U32(0, Ip(IpOn(60, 40 + Below(5))))
                 .Raw(12, MacBytes())
                 .U32(18, 60)
                 .U32(22, 1)
                 .U32(26, VNI)
                 .U32(42, Ip("203.0.113.1"))
                 .U32(46, Ip("203.0.113.2"))},
            {"a virtual address", ARP_SETTING_VRRP_ADDRESS,
             Record(16).U32(0, ifIndex).U8(4, 7).U32(8, Ip(IpOn(ifIndex, 200)))},
            {"fast deletion", ARP_SETTING_IF_VLAN_DELETION, Record(9).U32(0, 50).U8(8, static_cast<uint8_t>(on))},
        };
        if (!configured.empty() && Sometimes(3)) {
            return Unconfigure(static_cast<size_t>(Below(static_cast<int>(configured.size()))));
        }
        const Setting &setting = settings[Below(std::size(settings))];
        last = "configured: " + std::string(setting.what);
        std::erase_if(configured, [&](const Setting &other) {
            return other.classId == setting.classId &&
                   (!IsEntry(other) || other.record.U32(0) == setting.record.U32(0));
        });
        configured.push_back(setting);
        primary->Allow();  // a change that a board can't take is refused for both
        Both([&](Half &board) { board.Management().Create(setting.classId, setting.record); });
        board::Run();
    }

    void Unconfigure(size_t which)
    {
        const Setting setting = configured[which];
        last = "not configured any more: " + std::string(setting.what);
        configured.erase(configured.begin() + static_cast<long>(which));
        primary->Allow();
        Both([&](Half &board) { board.Management().Delete(setting.classId, setting.record); });
        board::Run();
    }

    /// Numbers that mean something on this device, in a record of any class.
    Record AnyRecord(uint16_t length)
    {
        const uint32_t numbers[] = {0,
                                    0,
                                    0,
                                    0,
                                    0,
                                    1,
                                    1,
                                    2,
                                    7,
                                    10,
                                    BD,
                                    PLAIN,
                                    COVERED,
                                    50,
                                    60,
                                    AnyPort(),
                                    201,
                                    VNI,
                                    20,
                                    60,
                                    0xFFFF,
                                    0xFFFFFFFF,
                                    300,
                                    0,
                                    Ip("10.11.0.12"),
                                    Ip(AnyHost(50).ip),
                                    0};
        Record record(length);
        for (size_t at = 0; at < length;) {
            const uint32_t number = numbers[Below(std::size(numbers))];
            const size_t width = Sometimes(3) ? 2 : Sometimes(10) ? 1 : 4;
            if (at + width > length) {
                break;
            }
            width == 4   ? record.U32(at, number)
            : width == 2 ? record.U16(at, static_cast<uint16_t>(number))
                         : record.U8(at, static_cast<uint8_t>(number));
            at += width;
        }
        return record;
    }

    board::HandledRecord AnyHandled(bool isChange)
    {
        const std::vector<board::HandledRecord> all = board::HandledRecords(*primary);
        for (;;) {
            const board::HandledRecord &one = all[Below(static_cast<int>(all.size()))];
            const bool isDeployment = one.classId >> 12 == 0x0D30A || one.classId == ARP_SETTING_PRODUCT;
            if (!isDeployment && (one.operation <= board::DELETE) == isChange && one.operation != board::INFO) {
                return one;
            }
        }
    }

    void ConfigureAnything()
    {
        if (!isWild) {
            return Configure();
        }
        const board::HandledRecord handled = AnyHandled(true);
        Record record = AnyRecord(handled.length);
        if (handled.classId == ARP_SETTING_VR_ARP || handled.classId == ARP_SETTING_IF_ARP) {
            record.U32(handled.classId == ARP_SETTING_VR_ARP ? 66 : 84, 18);  // what follows ARP in a packet has to fit
        }
        char text[40];
        std::snprintf(text, sizeof text, "%u of class %08x", handled.operation, handled.classId);
        last = text;
        if ((handled.classId == ARP_SETTING_VR || handled.classId == ARP_SETTING_INTERFACE) &&
            handled.operation == board::DELETE) {
            return;
        }
        primary->Allow();
        Both([&](Half &board) {
            board.Management().Send(
                board::CONFIGURATION,
                {{.classId = handled.classId, .operation = handled.operation, .records = {record}}});
        });
        board::Run();
    }

    void Manage()
    {
        const board::HandledRecord handled = AnyHandled(false);
        char text[40];
        std::snprintf(text, sizeof text, "%u of class %08x", handled.operation, handled.classId);
        last = text;
        if (handled.operation == board::ACTION) {
            primary->Management().Act(handled.classId, AnyRecord(handled.length));
        } else if (handled.operation == board::GET) {
            primary->Management().Ask({.classId = handled.classId});
        }
        board::Run();
    }

    void ChangeLink()
    {
        const uint32_t port = AnyPort(), ifIndex = AnyIf();
        const int change = Below(9);
        last = "change " + std::to_string(change) + " of a link";
        const bool up = !Sometimes(3);
        const auto state = static_cast<uint8_t>(Below(3));
        switch (change) {
        case 0:
            Both([&](Half &board) { board.interfaces.SetState(ifIndex, up); });
            break;
        case 1:
            Both([&](Half &board) { board.interfaces.JoinVlan(port, MlagDevice::VLAN, state); });
            state == ARP_PV_FORWARDING ? void(outside.erase(port)) : void(outside.insert(port));
            break;
        case 2:
            Both([&](Half &board) { board.interfaces.LeaveVlan(port, MlagDevice::VLAN); });
            outside.insert(port);
            break;
        case 3:
            isMember = up;
            Both([&](Half &board) { isMember ? board.Join() : board.Leave(); });
            break;
        case 4:
            primary->SetLinks(up, true);
            right.SetLinks(true, up);
            break;
        case 5:
            primary->SetPeerLink(up);
            right.SetPeerLink(up);
            break;
        case 6:
            Both([&](Half &board) {
                up ? board.interfaces.SetAddresses(ifIndex, {IpOn(ifIndex, 1) + "/24"})
                   : board.interfaces.SetAddresses(ifIndex, {IpOn(ifIndex, 2) + "/28", "10.99.0.1/24"});
            });
            break;
        case 7:
            ReplaceGateway();
            break;
        default:
            Both([&](Half &board) { board.SetMember(isMember = isMember && up); });
        }
        board::Run();
    }

    /// Nobody can leave static entries on it.
    void DeleteInterface(uint32_t ifIndex)
    {
        for (size_t which = configured.size(); which-- > 0;) {
            const Setting &setting = configured[which];
            if (IsEntry(setting) && setting.record.U32(18) == ifIndex) {
                Unconfigure(which);
            }
        }
        Both([&](Half &board) {
            board.Management().Delete(ARP_SETTING_INTERFACE, Record().U32(0, ifIndex));
            board.interfaces.Forget(ifIndex);
        });
    }

    void ReplaceGateway()
    {
        const uint32_t ifIndex = primary->gateway.ifIndex;
        const Record binding = Record(12).U32(0, ifIndex).U32(4, BD);
        Both([&](Half &board) { board.Management().Delete(ARP_SETTING_DOMAIN_GATEWAY, binding); });
        DeleteInterface(ifIndex);
        Device::Pass(std::chrono::seconds(Below(3)));
        Both([&](Half &board) {
            board.AddInterface(
                {.address = board.ip + "/24", .mac = board.address.mac, .phyType = ARP_IF_VBDIF, .ifIndex = ifIndex});
            board.Management().Create(ARP_SETTING_DOMAIN_GATEWAY, binding);
        });
    }

    void ReplaceInterface()
    {
        const uint32_t ifIndex = Sometimes(2) ? PLAIN : COVERED;
        DeleteInterface(ifIndex);
        Device::Pass(std::chrono::seconds(Below(3)));
        Both([&](Half &board) { board.AddPlain(ifIndex); });
    }

    void TellHost()
    {
        const Host host = AnyHost(60);
        HostDistributor &service = *primary->distributor;
        if (service.hosts.contains(host.ip) && Sometimes(2)) {
            service.Withdraw(host.ip);
        } else {
            service.Tell(host.ip, {.mac = host.mac, .vtep = "203.0.113." + std::to_string(2 + Below(2))});
        }
    }

    void ChangeTunnel()
    {
        const Tunnel tunnel = {"203.0.113.1", "203.0.113." + std::to_string(2 + Below(2)), {VNI}, !Sometimes(4)};
        TunnelService &service = primary->tunnels;
        Sometimes(4) ? service.Remove(tunnel) : Sometimes(10) ? service.LoseChange() : service.Add(tunnel);
    }

    void ManageUsers()
    {
        constexpr UserManager::Service SERVICES[] = {UserManager::AUTHORISES, UserManager::DETECTS,
                                                     UserManager::BRIDGE_DOMAIN};
        UserManager &users = primary->users;
        switch (Below(5)) {
        case 0:
            users.RequestSmoothing();
            break;
        case 1:
            users.RequestVerification();
            break;
        case 2:
            users.Push();
            break;
        case 3:
            users.hosts.empty() ? users.Repeat() : users.Expel(std::string(*users.hosts.begin()));
            break;
        default:
            users.Serve(SERVICES[Below(3)], AnyIf(), !Sometimes(3));
        }
    }

    void ServeAccessUsers()
    {
        using namespace access_users;
        const std::string number = std::to_string(2 + Below(4));
        const User user{.ip = "10.0.0." + number,
                        .mac = "02:00:00:00:00:1" + number,
                        .outerVlan = static_cast<uint16_t>(10 * Below(2)),
                        .group = 5u * Below(2),
                        .ifIndex = ACCESS,
                        .times = static_cast<uint16_t>(Below(3)),
                        .seconds = static_cast<uint16_t>(Below(3))};
        auto &library = primary->Part<board::DataCollection>();
        const auto control = [&](uint8_t operation) {
            library.Receive(MANAGER, CONTROL, Wire().U16(3).U16(8).U32(0).U16(0).U8(operation).U8(0));
        };
        Packet packet = Request(user, access_users::GATEWAY);
        packet.outerVlan = user.outerVlan;
        switch (Below(8)) {
        case 0:
            control(BEGIN);
            break;
        case 1:
            control(END);
            break;
        case 2:
            library.Receive(MANAGER, USERS, access_users::AddInterface(Below(8), ACCESS));
            break;
        case 3:
            library.Receive(MANAGER, USERS, AddGroup(5));
            break;
        case 4:
            library.Receive(MANAGER, USERS, DeleteUser(user));
            break;
        case 5:
            Port(*primary, ACCESS).Receive(packet);
            break;
        default:
            library.Receive(MANAGER, USERS, AddUser(user));
        }
        board::Run();
    }

    void Subscribe()
    {
        constexpr uint16_t ALARMS[] = {0x11, 0x12, 0x20};  // moves, conflicts, too many entries
        const auto push = [&](uint32_t application, uint8_t type, const board::Bytes &items) {
            const auto length = static_cast<uint16_t>(20 + items.size());
            primary->Partner(application)
                .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                      Wire().U16(length).U8(0).U8(type).Raw(board::Bytes(16)).Raw(items));
        };
        if (Sometimes(2)) {
            push(ARP_COMP_TYPE_VSM, 8, Wire().U16(ALARMS[Below(3)]).U16(0));
        } else {
            constexpr uint8_t BEGIN = 9, END = 11, NEXT_HOP = 14;
            const uint32_t ifIndex = AnyIf();
            push(ARP_COMP_TYPE_LSC, BEGIN, {});
            push(ARP_COMP_TYPE_LSC, END, {});
            push(ARP_COMP_TYPE_LSC, NEXT_HOP,
                 Wire()
                     .U16(Sometimes(3) ? 28 : 27)
                     .U16(24)
                     .U32(5)
                     .U32(0)
                     .U32(0)
                     .U32(ifIndex)
                     .U32(Ip(AnyHost(ifIndex).ip))
                     .U32(0));
        }
        board::Run();
    }

    void Verify()
    {
        Sometimes(3)   ? engine.RequestSmoothing()
        : Sometimes(4) ? engine.StopVerification()
                       : engine.RequestVerification();
    }

    void ChangeBackup()
    {
        constexpr BackupService::Role ROLES[] = {BackupService::BACKUP, BackupService::RECEIVE, BackupService::NEITHER,
                                                 BackupService::EQUAL};
        (Sometimes(2) ? primary->backup : right.backup).SetRole(ROLES[Below(4)]);
    }

    void Disturb()
    {
        constexpr int ONE_IN[] = {0, 0, 5, 20};
        oneInLost = ONE_IN[Below(std::size(ONE_IN))];
    }

    /// Who may take no messages for a while.
    std::array<board::Endpoint *, 7> Listeners()
    {
        return {engine.endpoint,          &primary->Peer(standby->place.cid), &standby->Peer(primary->place.cid),
                &primary->Dfs(),          &primary->users.endpoint,           &primary->collector.endpoint,
                &primary->backup.endpoint};
    }

    void ControlFlow()
    {
        const auto towards = Listeners();
        towards[static_cast<size_t>(Below(std::size(towards)))]->SetFlowControl(Sometimes(2));
        board::Run();
    }

    void Refuse()
    {
        constexpr const char *CALLS[] = {"ZEL_MsgFlowCtrlAlloc_F", "ZEL_SEND_MSG", "ZEL_MsgAlloc_F",
                                         "ZEL_SimpleAlloc_F"};
        const int call = Below(std::size(CALLS));
        (call == 3 || Sometimes(2) ? primary : standby)
            ->Refuse({.call = CALLS[call],
                      .skip = static_cast<uint32_t>(Below(5)),
                      .times = static_cast<uint32_t>(1 + Below(4))});
    }

    void RestartPartner()
    {
        const int partner = Below(6);
        last = "partner " + std::to_string(partner) + " restarts";
        const auto meanwhile = [&] {
            Hear();
            Device::Pass(std::chrono::seconds(Below(5)));
        };
        switch (partner) {
        case 0:
            engine.Crash();
            meanwhile();
            engine.Return();
            engine.Grant();
            engine.Subscribe(ARP_FES_DATA_ARP);
            break;
        case 1:
            primary->users.Crash();
            meanwhile();
            primary->users.Start();
            break;
        case 2:
            primary->tunnels.Restart();
            break;
        case 3:
            primary->collector.Crash();
            meanwhile();
            primary->distributor->Start();
            primary->collector.Start();
            break;
        case 4:
            primary->Dfs().Leave();
            meanwhile();
            primary->Dfs().Return();
            primary->Open();
            break;
        default:
            primary->interfaces.Leave();
            meanwhile();
            primary->interfaces.Restart();
        }
    }

    void Lose(Half &board)
    {
        Half &other = &board == primary ? *standby : *primary;
        other.Peer(board.place.cid).Leave();
        board.Allow();
        board.EndAccess();
        board.Destroy();
        EXPECT_EQ(board.Left(), std::vector<std::string>{}) << last;
    }

    void Begin(Half &board, board::Role role)
    {
        Half &other = &board == primary ? *standby : *primary;
        EXPECT_EQ(board.Begin(role), 0u) << board.lastRefused;
        board.ServeAccess();
        other.Peer(board.place.cid).Return();
    }

    void RestartStandby()
    {
        Lose(*standby);
        primary->Board().StandbyGone();
        Hear();
        Device::Pass(std::chrono::seconds(Below(5)));
        Begin(*standby, board::STANDBY);
        primary->Board().NewStandby(standby->place.cid);
    }

    void ChangeRoles()
    {
        primary->Board().StopPrimary();
        board::Run();
        standby->Board().BecomePrimary();
        board::Run();
        Swap();
        primary->Board().NewStandby(standby->place.cid);
    }

    void LosePrimary()
    {
        Lose(*primary);
        standby->Board().BecomePrimary();
        Swap();
        Hear();
        Device::Pass(std::chrono::seconds(Below(5)));
        Begin(*standby, board::STANDBY);
        primary->Board().NewStandby(standby->place.cid);
    }

    void RestartDevice()
    {
        Lose(*primary);
        Lose(*standby);
        Device::Pass(std::chrono::seconds(Below(5)));
        Begin(*primary, board::PRIMARY);
        Begin(*standby, board::STANDBY);
        primary->backup.Disconnect();
        MeetPartners();
        primary->Board().NewStandby(standby->place.cid);
    }

    const DomainKind kind = static_cast<DomainKind>(Below(3));
    Half boards[2] = {{kind, 0x08590001, board::PRIMARY}, {kind, 0x08590101, board::STANDBY}};
    Half *primary = &boards[0], *standby = &boards[1];
    struct Neighbour : DomainDevice {
        explicit Neighbour(DomainKind kind)
            : DomainDevice(
                  kind, "2", 30,
                  {.place = {.pid = 0x08590011, .cid = 0x08590012}, .partners = {ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM}})
        {
            AddInterface({.address = "10.12.0.2/24", .mac = address.mac, .ifIndex = COVERED});
            backup.Cover(COVERED);
            Pass(5s);
        }

        BackupService backup{*this};
    } right{kind};
    Engine engine{boards[0]};
    int oneInLost = 0, rests = 0;
    std::vector<Setting> configured;
    std::set<uint32_t> outside;  // ports that don't forward in the VLAN
    bool isMember = true;
};

TEST(WholeDevice, KeepsItsBooksWhateverHappensAtOnce)
{
    World world(Seed());
    std::deque<std::string> story;
    const uint32_t steps = Setting("ARP_TEST_STEPS", 1'000);
    for (uint32_t step = 1; step <= steps; step++) {
        world.Step();
        story.push_back(world.last);
        std::string wrong = world.Check();
        if (wrong.empty() && step % 50 == 0) {
            wrong = world.Rest();
            story.push_back("a rest");
        }
        if (!wrong.empty()) {
            std::string before;
            for (const std::string &happened : story) {
                before += "\n  " + happened;
            }
            FAIL() << wrong << "\nat step " << step << " after" << before;
        }
        if (story.size() > 100) {
            story.pop_front();
        }
    }
    EXPECT_TRUE(world.isWild || world.most > 0);
    world.End();
}

}  // namespace

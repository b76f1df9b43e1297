// Two boards of one device with all their partners, beside an M-LAG peer, and a life on them that chance decides on.
#pragma once

#include "backup/backup_service.h"
#include "host_collector.h"
#include "host_distributor.h"
#include "mlag/pair.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "picture.h"
#include "pushes.h"
#include "story.h"
#include "tunnel_service.h"
#include "user_manager.h"

namespace lab {

using board::Record;

constexpr uint32_t PLAIN = 11, COVERED = 12, GUARDED = 14, VLAN_IF = 50, GATEWAY = 60;  // interfaces
constexpr uint32_t LAST = 25;                                                           // host of each

enum Changes {
    NONE,
    SECOND_PARTNERS,
    REPLACEMENTS,
    ROLES,
    UNTOLD,       // partners are withdrawn in the end and had never told anything
    WITHDRAWALS,  // the same, and they had
};

inline std::string IpOn(uint32_t ifIndex, uint32_t host)
{
    const std::string net = ifIndex == VLAN_IF   ? "192.0.2."
                            : ifIndex == GATEWAY ? "198.51.100."
                                                 : "10." + std::to_string(ifIndex) + ".0.";
    return net + std::to_string(host);
}

/// The alarms that stand on the platform.
struct Alarms {
    explicit Alarms(Device &device)
    {
        device.Journal().onReport = [this](const board::Report &report) {
            const std::string name =
                std::to_string(report.id) + " " + (report.arguments.empty() ? std::string() : report.arguments.front());
            if (report.kind == board::Report::ALARM) {
                standing.insert(name);
            } else if (report.kind == board::Report::ALARM_CLEARED) {
                standing.erase(name);
            }
        };
    }

    std::set<std::string> standing;
};

/// One board. The models of its partners are made anew in each process that does their work.
struct Half : DomainDevice {
    Half(uint32_t pid, board::Role role)
        : DomainDevice(SUB_INTERFACE, "1", BD,
                       {.place = {.pid = pid, .cid = pid + 1},
                        .role = role,
                        .partners = {ARP_COMP_TYPE_FES, ARP_COMP_TYPE_EUM, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM,
                                     ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM, ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_VSM,
                                     ARP_COMP_TYPE_L2VPN}})
    {
        for (const uint32_t ifIndex : {PLAIN, COVERED, GUARDED}) {
            AddInterface({.address = IpOn(ifIndex, 1) + "/24", .ifIndex = ifIndex});
        }
        backup = std::make_unique<BackupService>(*this);
        backup->Cover(COVERED);
        Management().Create(ARP_SETTING_DOMAIN_VNI, settings::DomainVni{.domain = BD, .vni = ::VNI});
        const std::pair<uint32_t, Record> services[] = {
            {ARP_SETTING_FAST_REPLY_VLAN, Record(24).U16(4, VLAN).U32(16, 900).U32(20, 100)},
            {ARP_SETTING_DOMAIN, Record(31).U32(4, BD).U32(8, 1).U32(12, 1)},
            {ARP_SETTING_DOMAIN_HOSTS, Record(13).U32(4, BD).U32(8, 600).U8(12, 1)},
            {ARP_SETTING_IF_HOST_ROUTES, Record(12).U32(0, GATEWAY).U32(8, 1)},
            {ARP_SETTING_IF_NAT_ANNOUNCEMENTS, Record(9).U32(0, PLAIN).U8(8, 1)},
            {ARP_SETTING_NEXT_HOP, settings::NextHop{.ifIndex = PLAIN, .ip = Ip(IpOn(PLAIN, 90))}},
            {ARP_SETTING_LINK_DETECTION, Record(14).U32(0, PLAIN).U8(5, 3).U32(6, 1000).U32(10, Ip(IpOn(PLAIN, LAST)))},
            {ARP_SETTING_VLAN_RATE, Record(15).U32(0, 1).U16(4, VLAN).U32(6, 10'000)},
            // Room for all: who comes first while boards change places is chance.
            {ARP_SETTING_IF_LIMIT, Record(24).U32(0, COVERED).U32(4, 20).U32(20, 25)},
        };
        for (const auto &[setting, record] : services) {
            Management().Create(setting, record);
        }
        const bool hasEntriesOfOthers = Seed() % 3 != 0, isDistributed = Seed() % 3 == 2;
        Management().Create(ARP_SETTING_IF_ARP, settings::IfArp{.ifIndex = GATEWAY,
                                                                .incompleteLifetime = 3,
                                                                .distributedGateway = isDistributed,
                                                                .controlEntries = hasEntriesOfOthers,
                                                                .redirectEntries = hasEntriesOfOthers,
                                                                .padding = 18});
        Management().Create(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ifIndex = 5, .ip = Ip("203.0.113.1")});
    }

    Alarms alarms{*this};
    std::unique_ptr<Engine> engine;
    std::unique_ptr<UserManager> users;
    std::unique_ptr<TunnelService> tunnels;
    std::unique_ptr<HostCollector> collector;
    std::unique_ptr<HostDistributor> distributor;
    std::unique_ptr<BackupService> backup;
};

class Life : public Chance {
public:
    Life(uint32_t seed, Changes changes) : Chance(seed), changes(changes)
    {
        for (auto [from, to] : {std::pair(primary, standby), std::pair(standby, primary)}) {
            from->Peer(to->place.cid).onMessage = [from, to](const board::Message &message) {
                to->Peer(from->place.cid).Send(message.receiveId, message.bytes, message.attached);
            };
        }
        right.other = primary;
        right.Open();
        standby->interfaces.answers = false;  // it talks to the primary board
        MeetPartners();
        primary->Board().NewStandby(standby->place.cid);
        Device::Pass(30s);
    }

    void Step()
    {
        static constexpr struct {
            int weight;
            const char *what;
            void (Life::*happens)();
        } EVENTS[] = {
            {10, "hosts are heard", &Life::Hear},
            {5, "time passes", &Life::Pass},
            {2, "an interface goes down or up", &Life::Flap},
            {3, "another device gets or loses a host", &Life::TellHost},
            {2, "a tunnel comes or goes", &Life::ChangeTunnel},
            {3, "NAT, next hops or pseudowires change", &Life::ChangePushed},
            {2, "remote backup gets another role", &Life::ChangeBackup},
            {2, "a link of the M-LAG changes", &Life::ChangeLink},
            {8, "partners or roles change", &Life::Change},
        };
        const auto &event = Draw(EVENTS);
        last = event.what;
        (this->*event.happens)();
    }

    /// All is well again, and every host says something.
    Picture Rest()
    {
        for (const uint32_t ifIndex : {PLAIN, COVERED, GUARDED}) {
            SetState(ifIndex, true);
        }
        primary->SetLinks(true, true);
        right.SetLinks(true, true);
        if (changes == UNTOLD || changes == WITHDRAWALS) {
            for (const uint32_t type : {ARP_COMP_TYPE_EUM, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM, ARP_COMP_TYPE_VSM,
                                        ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_L2VPN}) {
                Withdraw(type, process[type]);
            }
        }
        for (const auto pause : {12min, 1min}) {
            SpeakAll();
            Device::Pass(pause);
        }
        return LookAtAll();
    }

    /// What can be seen from outside.
    Picture LookAtAll()
    {
        Picture picture = LookAt(*primary);
        Picture other = LookAt(*standby);
        std::erase_if(other, [](const std::string &fact) { return fact.find(": Source = ") != std::string::npos; });
        picture.Add("standby", other);  // who told of an entry isn't mirrored
        picture.Add("engine", LookAt(*primary->engine));
        picture.Add("users", LookAt(*primary->users));
        for (const auto &[host, value] : primary->collector->hosts) {
            picture.insert("host routes: " + host);
        }
        for (const std::string &alarm : primary->alarms.standing) {
            picture.insert("alarm " + alarm);
        }
        for (const std::string &alarm : standby->alarms.standing) {
            picture.insert("alarm of the standby " + alarm);
        }
        for (const uint32_t ifIndex : {PLAIN, COVERED, GUARDED}) {
            picture.Add("wire", Ask({*primary, ifIndex}, {IpOn(ifIndex, 99), "02:00:00:00:00:99"},
                                    {IpOn(ifIndex, 1), IpOn(ifIndex, 101), IpOn(ifIndex, 102), IpOn(ifIndex, 12)}));
        }
        return picture;
    }

    std::string last;

protected:
    // ---- what happens in both lives

    void SpeakAll()
    {
        for (const auto &[ip, ifIndex] : known) {
            Speak(ifIndex, ip);
        }
    }

    void Speak(uint32_t ifIndex, const std::string &ip)
    {
        const std::string number = ip.substr(ip.rfind('.') + 1);
        const Host host{ip, "02:00:00:00:" + std::to_string(ifIndex) + ":" + number};
        if (ifIndex == VLAN_IF) {
            primary->Hear(MlagDevice::MLAG_PORT, Request(host, IpOn(ifIndex, 1)));
        } else if (ifIndex == GATEWAY) {
            primary->HearInDomain(host);
        } else {
            Port(*primary, ifIndex).Receive(Request(host, IpOn(ifIndex, 1)));
        }
    }

    void Hear()
    {
        const uint32_t all[] = {PLAIN, COVERED, GUARDED, VLAN_IF, GATEWAY}, ifIndex = all[Below(5)];
        for (int i = Below(6); i >= 0; i--) {
            const std::string ip = IpOn(ifIndex, LAST - Below(16));
            known[ip] = ifIndex;
            Speak(ifIndex, ip);
        }
    }

    void Pass()
    {
        Device::Pass(std::chrono::seconds(Below(Sometimes(5) ? 600 : 20)));
    }

    void SetState(uint32_t ifIndex, bool up)
    {
        for (Half &board : boards) {
            board.interfaces.SetState(ifIndex, up);
        }
        board::Run();
    }

    void Flap()
    {
        const uint32_t all[] = {PLAIN, COVERED, GUARDED}, ifIndex = all[Below(3)];
        SetState(ifIndex, Sometimes(2));
    }

    void TellHost()
    {
        const std::string number = std::to_string(40 + Below(5)), ip = "198.51.100." + number;
        if (changes == UNTOLD) {
            return;
        }
        HostDistributor &service = *primary->distributor;
        service.hosts.contains(ip) ? service.Withdraw(ip)
                                   : service.Tell(ip, {.mac = "02:00:00:00:01:" + number, .vtep = "203.0.113.2"});
        board::Run();
    }

    void ChangeTunnel()
    {
        const Tunnel tunnel = {"203.0.113.1", "203.0.113." + std::to_string(2 + Below(2)), {::VNI}};
        const bool goes = Sometimes(3);
        if (changes != UNTOLD) {
            goes ? primary->tunnels->Remove(tunnel) : primary->tunnels->Add(tunnel);
        }
    }

    void ChangeLink()
    {
        const bool up = Sometimes(2);
        primary->SetLinks(up, true);
        right.SetLinks(true, up);
    }

    void ChangeBackup()
    {
        constexpr BackupService::Role ROLES[] = {BackupService::BACKUP, BackupService::NEITHER};
        role = ROLES[Below(2)];
        primary->backup->SetRole(role);
    }

    // ---- partners that push what they know: items by what they are about

    static Wire PushedItem(uint32_t type, int number, bool isDeleted)
    {
        const int host = (type == ARP_COMP_TYPE_LSC ? 111 : 101) + number;
        return pushes::Item(type, PLAIN, Ip(IpOn(PLAIN, static_cast<uint32_t>(host))), number, isDeleted);
    }

    void Push(uint32_t type, uint8_t message, uint32_t sequence, const board::Bytes &items = {})
    {
        primary->Peer(Device::Pid(type, process[type]))
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI), pushes::Message(message, sequence, items));
        board::Run();
    }

    void PushAll(uint32_t type)
    {
        using enum pushes::MESSAGE;
        unanswered.insert(type);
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
        constexpr uint32_t TYPES[] = {ARP_COMP_TYPE_VSM, ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_L2VPN};
        const uint32_t type = TYPES[Below(3)];
        ChangePushed(type, Below(2));
    }

    void ChangePushed(uint32_t type, int number)
    {
        if (changes == UNTOLD) {
            return;
        }
        const bool isDeleted = pushed[type].erase(number) != 0;
        if (!isDeleted) {
            pushed[type].insert(number);
        }
        Push(type, pushes::CHANGE, 0, PushedItem(type, number, isDeleted));
    }

    // ---- what happens in one of them

    /// A model in place of the one before.
    template <class Model, class... Place>
    static void Renew(std::unique_ptr<Model> &model, Place &&...place)
    {
        if (model) {
            model->endpoint.onMessage = nullptr;
        }
        model = std::make_unique<Model>(std::forward<Place>(place)...);
    }

    /// A partner's process is there and takes up its work, with all that is true now.
    void Employ(uint32_t type)
    {
        Half &board = *primary;
        const uint32_t pid = Device::Pid(type, process[type]);
        SetThere(type, process[type], false);  // whatever it was told before, it doesn't know
        switch (type) {
        case ARP_COMP_TYPE_LLA:
            SetThere(type, process[type], true);
            break;
        case ARP_COMP_TYPE_FES:
            if (board.engine) {
                board.engine->endpoint->onMessage = nullptr;
            }
            board.engine = std::make_unique<Engine>(board, pid);
            SetThere(type, process[type], true);
            board.engine->Grant();
            board.engine->Subscribe(ARP_FES_DATA_ARP);
            break;
        case ARP_COMP_TYPE_EUM:
            Renew(board.users, board, pid);
            board.users->Start();
            board.users->Serve(UserManager::AUTHORISES, GUARDED);
            break;
        case ARP_COMP_TYPE_NVO3: {
            const std::vector<Tunnel> tunnels = board.tunnels ? board.tunnels->tunnels : std::vector<Tunnel>();
            Renew(board.tunnels, board, pid);
            board.tunnels->tunnels = tunnels;
            board.tunnels->Restart();
            break;
        }
        case ARP_COMP_TYPE_VSTM: {
            const auto hosts = board.distributor ? board.distributor->hosts : decltype(board.distributor->hosts)();
            Renew(board.collector, board, pid);
            const auto collect = board.collector->endpoint.onMessage;
            Renew(board.distributor, board, pid);
            board.distributor->hosts = hosts;
            const auto distribute = board.distributor->endpoint.onMessage;
            board.collector->endpoint.onMessage = [=](const board::Message &message) {
                const uint8_t type = message.bytes.at(ARP_MSG_AT_TYPE);
                const bool isCollection =
                    type >= ARP_VSTM_MSG_BATCH_ADD_PRODUCER_BEGIN && type < ARP_VSTM_MSG_APPLY_SERVICE;
                (isCollection ? collect : distribute)(message);
            };
            board.distributor->Start();
            board.collector->Start();
            break;
        }
        case ARP_COMP_TYPE_RBS:
            if (board.backup->IsConnected()) {
                board.backup->Disconnect();
            }
            Renew(board.backup, board, process[type]);
            board.backup->managersProcess = process[ARP_COMP_TYPE_RGM];
            SetThere(type, process[type], true);
            board.backup->Connect(right.backup);
            board.backup->SetRole(role);
            break;
        case ARP_COMP_TYPE_RGM:
            board.backup->managersProcess = process[type];
            SetThere(type, process[type], true);
            board.backup->SetRole(role);
            break;
        case ARP_COMP_TYPE_DFS:
            board.Dfs().onMessage = nullptr;
            SpeakOfMlags(process[type]);
            board.other = &right;
            right.other = primary;
            SetThere(type, process[type], true);
            board.Open();
            break;
        case ARP_COMP_TYPE_IFM:
            for (Half &each : boards) {
                each.interfaces.MoveTo(pid);
            }
            board.interfaces.Restart();
            break;
        case ARP_COMP_TYPE_VSM:
        case ARP_COMP_TYPE_LSC:
        case ARP_COMP_TYPE_L2VPN:
            SetThere(type, process[type], true);
            primary->Peer(pid).onMessage = [this, type](const board::Message &message) {
                constexpr uint8_t GAP = 15;
                if (message.bytes.at(ARP_MSG_AT_TYPE) == GAP) {
                    Push(type, GAP, 0);
                    PushAll(type);
                } else if (message.bytes.at(ARP_MSG_AT_TYPE) == pushes::REGISTER) {
                    unanswered.erase(type);
                }
            };
            PushAll(type);
            break;
        }
        board::Run();
    }

    void MeetPartners()
    {
        for (const uint32_t type : SERVICES) {
            Employ(type);
        }
    }

    void Deploy(uint32_t type, uint32_t number)
    {
        for (Half &board : boards) {
            board.AddPartner(type, number);
        }
        board::Run();
    }

    void Withdraw(uint32_t type, uint32_t number)
    {
        for (Half &board : boards) {
            board.RemovePartner(type, number);
        }
        board::Run();
    }

    void SetThere(uint32_t type, uint32_t number, bool isThere)
    {
        for (Half &board : boards) {
            board::Endpoint &endpoint = board.Peer(Device::Pid(type, number));
            isThere ? endpoint.Return() : endpoint.Leave();
        }
        board::Run();
    }

    /// The world doesn't wait: in each life the same happens then. Often all that the partner pushed is over.
    void Meanwhile(std::chrono::seconds pause)
    {
        for (const int number : pause.count() % 2 ? std::set(pushed[concerned]) : std::set<int>()) {
            ChangePushed(concerned, number);
        }
        static constexpr void (Life::*EVENTS[])() = {&Life::Hear,         &Life::Flap,         &Life::TellHost,
                                                     &Life::ChangeTunnel, &Life::ChangePushed, &Life::ChangeLink,
                                                     &Life::ChangeBackup};
        for (int i = Below(4); i > 0; i--) {
            Device::Pass(pause / 4);
            (this->*EVENTS[Below(std::size(EVENTS))])();
        }
        Device::Pass(pause / 4);
    }

    /// Takes the same time in each life.
    void Change()
    {
        const uint32_t type = concerned = SERVICES[Below(std::size(SERVICES))];
        const int way = Below(5);
        const auto pause = std::chrono::seconds(Below(Sometimes(3) ? 50 : 5));
        last += " (" + std::to_string(type) + ", " + std::to_string(way) + ", " + std::to_string(pause.count()) + " s)";
        const uint64_t end = board::PeekClock() / 1000 + 200'000;
        if (changes == SECOND_PARTNERS) {
            VisitBy(type, way, pause);
        } else if (changes == REPLACEMENTS) {
            Replace(type, way, pause);
        } else if (changes == ROLES) {
            ChangeRoles(pause);
        } else {
            Meanwhile(pause);
        }
        Device::Pass(std::chrono::milliseconds(end - board::PeekClock() / 1000));
    }

    /// Another partner comes beside the one that serves, and goes again.
    void VisitBy(uint32_t type, int way, std::chrono::seconds pause)
    {
        const uint32_t number = ++newest[type];
        Deploy(type, number);
        std::unique_ptr<UserManager> visitor;
        if (type == ARP_COMP_TYPE_EUM && way > 2) {  // for a while it does the work
            visitor = std::make_unique<UserManager>(*primary, Device::Pid(type, number));
            visitor->Start();
        } else if (type == ARP_COMP_TYPE_DFS && way > 2) {
            SpeakOfMlags(number);
            primary->Open();
        }
        Meanwhile(pause);
        if (way > 1) {
            SetThere(type, number, false);
        }
        if (way > 3) {
            SetThere(type, number, true);
        }
        primary->Peer(Device::Pid(type, number)).onMessage = nullptr;
        if (type == ARP_COMP_TYPE_DFS) {
            SpeakOfMlags(process[type]);
        }
        Withdraw(type, number);
    }

    /// The component between the devices runs in this process now.
    void SpeakOfMlags(uint32_t number)
    {
        for (Half &board : boards) {
            board.process = number;
        }
        primary->Dfs().onMessage = [board = primary](const board::Message &message) { board->Answer(message); };
    }

    void Replace(uint32_t type, int way, std::chrono::seconds pause)
    {
        enum { RESTARTS, LEAVES_A_GAP, GOES, IS_WITHDRAWN, IS_SUCCEEDED };
        const uint32_t old = process[type];
        const bool isSame = way == RESTARTS || (way == LEAVES_A_GAP && pause.count() % 2);  // maybe deployed anew
        const uint32_t next = isSame ? old : ++newest[type];
        if (way > LEAVES_A_GAP) {
            Deploy(type, next);
        }
        if (way == IS_SUCCEEDED) {
            process[type] = next;
            Employ(type);
            Meanwhile(pause);
            Withdraw(type, old);
            return;
        }
        if (way != IS_WITHDRAWN) {
            SetThere(type, old, false);
        }
        if (way != RESTARTS) {
            Withdraw(type, old);
        }
        Meanwhile(pause);
        if (way == LEAVES_A_GAP) {
            Deploy(type, next);
        }
        process[type] = next;
        Employ(type);
    }

    void ChangeRoles(std::chrono::seconds pause)
    {
        if (primary->backup->IsConnected()) {
            primary->backup->Disconnect();
        }
        primary->Board().StopPrimary();
        board::Run();
        Meanwhile(pause);
        std::swap(primary, standby);
        standby->interfaces.answers = false;
        primary->interfaces.answers = true;
        primary->TakeStateOf(*standby);
        primary->Board().BecomePrimary();
        board::Run();
        if (!primary->tunnels) {
            primary->tunnels = std::make_unique<TunnelService>(*primary);
            primary->distributor = std::make_unique<HostDistributor>(*primary);
        }
        primary->tunnels->tunnels = standby->tunnels->tunnels;
        primary->distributor->hosts = standby->distributor->hosts;
        MeetPartners();
        primary->Board().NewStandby(standby->place.cid);
        Device::Pass(30s);
    }

    static constexpr uint32_t SERVICES[] = {
        ARP_COMP_TYPE_LLA,  ARP_COMP_TYPE_FES,  ARP_COMP_TYPE_IFM, ARP_COMP_TYPE_EUM,
        ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_VSTM, ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM,
        ARP_COMP_TYPE_DFS,  ARP_COMP_TYPE_VSM,  ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_L2VPN,
    };

    const Changes changes;
    std::map<uint32_t, uint32_t> process = Ones(), newest = Ones();  // by type: who does its work; the last number
    uint32_t concerned = 0;                                          // the type of partner that changes
    std::map<uint32_t, std::set<int>> pushed;
    std::set<uint32_t> unanswered;          // who pushes and had no answer to its registration
    std::map<std::string, uint32_t> known;  // interfaces of the hosts
    BackupService::Role role = BackupService::BACKUP;

    static std::map<uint32_t, uint32_t> Ones()
    {
        std::map<uint32_t, uint32_t> ones;
        for (const uint32_t type : SERVICES) {
            ones[type] = 1;
        }
        return ones;
    }

    Half boards[2] = {{0x08590001, board::PRIMARY}, {0x08590101, board::STANDBY}};
    Half *primary = &boards[0], *standby = &boards[1];
    struct Neighbour : DomainDevice {
        Neighbour()
            : DomainDevice(
                  SUB_INTERFACE, "2", 30,
                  {.place = {.pid = 0x08590011, .cid = 0x08590012}, .partners = {ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM}})
        {
            AddInterface({.address = IpOn(COVERED, 2) + "/24", .mac = address.mac, .ifIndex = COVERED});
            backup.Cover(COVERED);
            Pass(5s);
        }

        BackupService backup{*this};
    } right;
};

/// Who works where; hosts of M-LAGs, which user management hears of when they move, whoever cares for them; what a
/// standby keeps of its time as the primary board, until it is told anew; and the record of a port that was asked for
/// room, whether the host came or not.
inline const std::vector<std::string> LEFT_OUT = {"partner",          "Pid = ",       "users: 198.51.100.",
                                                  "standby: dfs",     "standby: rbp", "standby: if-data 14: Auth",
                                                  "standby: pw-info", "port-sec 201"};

}  // namespace lab

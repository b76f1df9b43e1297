// What the platform refuses once, and a message that gets lost, leave no trace: the same stories are played on the
// whole device, undisturbed and then with one call after the other refused, and 25 quiet minutes later it must look the
// same from outside. ARP_TEST_EVERY=1 tries every place, not just some. Memory that stays short costs only what is new.

#include "two_boards.h"

namespace {

using namespace lab;

/// Settings that need no memory when they are there.
constexpr uint32_t HOLDING[] = {
    ARP_SETTING_STATIC_HOST,
    ARP_SETTING_IF_LIMIT,
    ARP_SETTING_DOMAIN,
    ARP_SETTING_DOMAIN_GATEWAY,
    ARP_SETTING_INTERFACE,
    ARP_SETTING_IF_ARP,
    ARP_SETTING_VLAN,
    ARP_SETTING_VLANIF,
    ARP_SETTING_DOMAIN_HOSTS,
    ARP_SETTING_DOMAIN_VNI,
    ARP_SETTING_DOMAIN_MEMBER,
    ARP_SETTING_IF_HOST_ROUTES,
    ARP_SETTING_FAST_REPLY_VLAN,
    ARP_SETTING_NEXT_HOP,
    ARP_SETTING_LINK_DETECTION,
    ARP_SETTING_IF_NAT_ANNOUNCEMENTS,
    ARP_SETTING_TUNNEL_SOURCE,
    ARP_SETTING_BACKUP_INTERFACE,
    ARP_SETTING_VLAN_RATE,
};

using Counts = std::map<uint32_t, uint32_t>;  // messages by who gets them

class Story : public Life {
public:
    using Part = void (Story::*)();

    Story() : Life(Seed(), NONE)
    {
        Grow(1);
        for (Half *board : {standby, primary}) {
            board->AddInterface({.address = "10.70.0.1/24", .ifIndex = SPARE_IF, .vrId = SPARE_VR});
        }
        Configure(ARP_SETTING_SUPER_VLAN, SUPER_VLAN);
        for (const uint32_t type : {ARP_COMP_TYPE_VSM, ARP_COMP_TYPE_LSC, ARP_COMP_TYPE_L2VPN}) {
            pushed[type] = {0, 1};
            PushAll(type);
        }
        Device::Pass(1min);
    }

    /// Something of everything comes.
    void GetMore()
    {
        Grow(2);
    }

    /// Something of everything goes, for good or for a moment.
    void LoseMuch()
    {
        primary->distributor->Withdraw("198.51.100.41");
        primary->tunnels->Remove({"203.0.113.1", "203.0.113.2", {::VNI}});
        board::Run();
        for (auto &[type, numbers] : pushed) {
            numbers.erase(1);
            Push(type, pushes::CHANGE, 0, PushedItem(type, 1, true));
        }
        for (const auto &[classId, record] : SettingsOf(41)) {
            Delete(classId, record);
        }
        Delete(ARP_SETTING_DOMAIN_DELETION, Record(8).U32(0, 41));
        Delete(ARP_SETTING_SUPER_VLAN, SUPER_VLAN);
        SetAddress(COVERED, "10.72.0.1/24");
        SetState(GATEWAY, false);
        primary->SetPeerLink(false);
        primary->users->Expel(IpOn(GUARDED, 11));
        Delete(primary->membershipClass, primary->Membership());
        Device::Pass(2s);
        Delete(ARP_SETTING_INTERFACE, Record(32).U32(0, SPARE_IF));
        Delete(ARP_SETTING_VR, Record(8).U32(0, SPARE_VR));
        SetAddress(COVERED, IpOn(COVERED, 1) + "/24");
        SetState(GATEWAY, true);
        primary->SetPeerLink(true);
        Configure(primary->membershipClass, primary->Membership());
        for (Half &board : boards) {
            board.interfaces.Forget(SPARE_IF);
            board.SetMember(true);
        }
        Device::Pass(2s);
    }

    void ChangePlaces()
    {
        ChangeRoles(5s);
    }

    /// A part of the story, with one call refused. Gives whether there were so many.
    bool PlayWithout(Part part, const char *call, uint32_t place, bool onStandby)
    {
        Half &board = onStandby ? *standby : *primary;
        board.lastRefused.clear();
        board.Refuse({.call = call, .skip = place});
        (this->*part)();
        board.Allow();
        SetRefused();
        return !board.lastRefused.empty();
    }

    /// The same, with one message of the primary board lost.
    bool PlayWithoutMessage(Part part, uint32_t place)
    {
        Listen(place);
        (this->*part)();
        return messages > place;
    }

    void LiveOn()
    {
        for (int i = 0; i < 3; i++) {  // partners ask again for what wasn't answered
            primary->engine->Repeat();
            primary->distributor->Repeat();
            primary->users->Repeat();
            primary->collector->Repeat();
            for (const uint32_t type : std::exchange(unanswered, {})) {
                PushAll(type);
            }
            if (!primary->isOpen) {
                primary->Open();
            }
            Device::Pass(5s);
        }
        for (const auto pause : {12min, 12min, 1min}) {
            SpeakAll();
            Device::Pass(pause);
        }
    }

    /// Gives what the primary board tells while one of its memory handles, 0 for none, is exhausted.
    Counts PlayWithoutMemory(uint32_t handle)
    {
        if (handle != 0) {
            for (const char *call : {"ZEL_Malloc_F", "ZEL_SimpleAlloc_F"}) {
                primary->Refuse(
                    {.call = call, .subject = primary->MemoryHandle(0x08590000 + handle), .times = board::ALWAYS});
            }
        }
        for (const uint32_t classId : HOLDING) {
            for (const board::Record &record : primary->Management().database.Records(classId)) {
                EXPECT_EQ(primary->Management().Create(classId, record), 0u) << std::hex << classId;
            }
        }
        const auto old = known;
        Listen(board::ALWAYS);
        GetMore();
        LiveOn();
        for (const auto &[ip, ifIndex] : old) {
            EXPECT_NE(primary->Entry(ip), nullptr) << ip;
        }
        for (const uint32_t ifIndex : {PLAIN, COVERED, GUARDED}) {
            const Picture answer =
                Ask({*primary, ifIndex}, {IpOn(ifIndex, 11), MacOn(ifIndex, 11)}, {IpOn(ifIndex, 1)});
            EXPECT_EQ(answer.size(), 1u) << ifIndex;
        }
        for (const auto &[board, classId, record] : refused) {  // what makes something new
            const std::set<uint32_t> needed = {ARP_MEM_MAIN, ARP_MEM_TABLE, ARP_MEM_BD};
            EXPECT_TRUE(needed.contains(handle)) << std::hex << classId;
        }
        return counts;
    }

private:
    static constexpr uint32_t SPARE_VR = 4, SPARE_IF = 70;
    const Record SUPER_VLAN = settings::SuperVlan{.vlan = 45, .subVlans = {46, 47}};

    static std::string MacOn(uint32_t ifIndex, uint32_t host)
    {
        return "02:00:00:00:" + std::to_string(ifIndex) + ":" + std::to_string(host);
    }

    /// Counts what the primary board tells, and loses one of it.
    void Listen(uint32_t lost)
    {
        std::vector<uint32_t> listeners = {standby->place.cid};
        for (const uint32_t type : SERVICES) {
            listeners.push_back(Device::Pid(type, process[type]));
        }
        for (const uint32_t id : listeners) {
            auto &listen = primary->Peer(id).onMessage;
            if (listen) {
                listen = [this, lost, id, hear = listen](const board::Message &message) {
                    counts[id]++;
                    if (messages++ != lost) {
                        hear(message);
                    }
                };
            }
        }
    }

    void Configure(uint32_t classId, const board::Record &record)
    {
        for (Half &board : boards) {
            if (board.Management().Create(classId, record) != 0) {
                refused.emplace_back(&board, classId, record);
            }
        }
    }

    void Delete(uint32_t classId, const board::Record &record)
    {
        for (Half &board : boards) {
            board.Management().Delete(classId, record);
        }
    }

    /// Who is told that a setting failed sets it again.
    void SetRefused()
    {
        for (const auto &[board, classId, record] : std::exchange(refused, {})) {
            EXPECT_EQ(board->Management().Create(classId, record), 0u) << std::hex << classId;
            board->SetMember(true);
        }
    }

    void SetAddress(uint32_t ifIndex, const std::string &address)
    {
        for (Half &board : boards) {
            board.interfaces.SetAddresses(ifIndex, {address});
        }
        board::Run();
    }

    static std::vector<std::pair<uint32_t, Record>> SettingsOf(uint8_t number)
    {
        return {
            {ARP_SETTING_STATIC_HOST,
             settings::StaticHost{.ip = Ip(IpOn(PLAIN, number)), .mac = {{2, 0, 0, 0, 2, number}}, .ifIndex = PLAIN}},
            {ARP_SETTING_VLAN, Record(18).U16(4, number).U32(6, 1).U32(14, 1)},
            {ARP_SETTING_DOMAIN, Record(31).U32(4, number).U32(8, 1).U32(12, 1)}};
    }

    void Grow(uint32_t part)
    {
        const auto number = static_cast<uint8_t>(40 + part);
        Begin(part);
        for (const uint32_t ifIndex : {PLAIN, COVERED, GUARDED, VLAN_IF, GATEWAY}) {
            for (const uint32_t host : {10 + part, 12 + part}) {
                known[IpOn(ifIndex, host)] = ifIndex;
                Speak(ifIndex, IpOn(ifIndex, host));
            }
        }
        Device::Pass(2s);
        primary->tunnels->Add({"203.0.113.1", "203.0.113." + std::to_string(1 + part), {::VNI}});
        primary->distributor->Tell("198.51.100." + std::to_string(number),
                                   {.mac = "02:00:00:00:01:" + std::to_string(number), .vtep = "203.0.113.2"});
        board::Run();
        for (int i = 0; i < 4; i++) {
            ChangePushed();
        }
        for (const auto &[classId, record] : SettingsOf(number)) {
            Configure(classId, record);
        }
        Device::Pass(2s);
        SetState(COVERED, part == 1);
        primary->SetLinks(true, part == 1);
        Device::Pass(2s);
        SetState(COVERED, true);
        primary->SetLinks(true, true);
        ChangeBackup();
        Device::Pass(2s);
    }

    uint32_t messages = 0;  // of the primary board since somebody listens
    Counts counts;
    std::vector<std::tuple<Half *, uint32_t, board::Record>> refused;
};

std::string Text(const Picture &picture)
{
    std::string text;
    for (const std::string &fact : picture) {
        text += fact + "\n";
    }
    return text;
}

Picture Read(const std::string &text)
{
    Picture picture;
    std::istringstream facts(text);
    for (std::string fact; std::getline(facts, fact);) {
        picture.insert(fact);
    }
    return picture;
}

TEST(Refusals, LeaveNoTrace)
{
    constexpr struct {
        Story::Part play;
        const char *name;
        uint32_t rarer;  // places are tried here in the normal run
    } PARTS[] = {{&Story::GetMore, "much comes", 1},
                 {&Story::LoseMuch, "much goes", 3},
                 {&Story::ChangePlaces, "the boards change places", 3}};
    constexpr struct {
        const char *call;  // empty: any; null: a message gets lost
        uint32_t every;    // so many places lie between those that are tried
        bool onStandby = false;
    } ROWS[] = {{"ZEL_Malloc_F", 30}, {"ZEL_JOB_Create", 12}, {"", 70}, {"", 40, true}, {nullptr, 60}};
    Story story;
    for (const auto &[part, name, rarer] : PARTS) {
        const Picture wanted = Read(PlayApart([&, part = part] {
            story.PlayWithoutMessage(part, board::ALWAYS);
            story.LiveOn();
            return Text(story.LookAtAll());
        }));
        ASSERT_GT(wanted.size(), 1000u);
        for (const auto &[call, usual, onStandby] : ROWS) {
            const uint32_t every = Setting("ARP_TEST_EVERY", usual * rarer);
            const char *const END = "the story is over";
            for (uint32_t place = every / 2;; place += every) {
                const std::string trace =
                    PlayApart([&, part = part, call = call, onStandby = onStandby]() -> std::string {
                        if (!(call ? story.PlayWithout(part, call, place, onStandby)
                                   : story.PlayWithoutMessage(part, place))) {
                            return END;
                        }
                        story.LiveOn();
                        return Compare(wanted, story.LookAtAll(), LEFT_OUT);
                    });
                if (trace == END) {
                    break;
                }
                EXPECT_EQ(trace, "") << name << ", " << (call ? call : "lost message") << " " << place
                                     << (onStandby ? " on the standby" : "");
            }
        }
    }
}

TEST(Refusals, ThatLastCostOnlyWhatIsNew)
{
    Story story;
    const auto count = [&](uint32_t handle) {
        const std::string told = PlayApart([&] {
            std::string text;
            for (const auto &[listener, messages] : story.PlayWithoutMemory(handle)) {
                text += std::to_string(listener) + " " + std::to_string(messages) + "\n";
            }
            return text;
        });
        Counts counts;
        std::istringstream numbers(told);
        for (uint32_t listener = 0, messages = 0; numbers >> listener >> messages;) {
            counts[listener] = messages;
        }
        EXPECT_TRUE(numbers.eof()) << "memory " << handle << ": " << told;
        return counts;
    };
    const Counts usual = count(0);
    ASSERT_GT(usual.size(), 5u);
    const std::set<uint32_t> sample = {ARP_MEM_MAIN,  ARP_MEM_HOST_ROUTE, ARP_MEM_TABLE,
                                       ARP_MEM_CACHE, ARP_MEM_BD,         ARP_MEM_IFNET};
    for (uint32_t handle = 1; handle < ARP_MEM_COUNT; handle++) {
        if (Setting("ARP_TEST_EVERY", 0) != 1 && !sample.contains(handle)) {
            continue;
        }
        for (const auto &[listener, messages] : count(handle)) {
            const uint32_t often = usual.contains(listener) ? usual.at(listener) : 0;
            // Who is asked again nine times, at growing intervals, tells all anew, and each part of that is
            // acknowledged.
            EXPECT_LE(messages, often + often / 4 + 60) << "memory " << handle << ", to " << std::hex << listener;
        }
    }
}

}  // namespace

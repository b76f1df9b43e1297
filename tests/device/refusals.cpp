// What the platform refuses once, and a message that gets lost, leave no trace: the same story is played on the whole
// device, undisturbed and then with one call after the other refused, and 25 quiet minutes later it must look the same
// from outside. ARP_TEST_EVERY=1 tries every place, not just some. Memory that stays short costs only what is new.

#include "two_boards.h"

namespace {

using namespace lab;

/// Settings that need no memory when they are there. Not so: a bridge domain and its gateway read the members anew, a
/// static host is replaced, a limit counts who is there.
constexpr uint32_t HOLDING[] = {
    ARP_SETTING_INTERFACE,     ARP_SETTING_IF_ARP,           ARP_SETTING_VLAN,
    ARP_SETTING_VLANIF,        ARP_SETTING_DOMAIN_HOSTS,     ARP_SETTING_DOMAIN_VNI,
    ARP_SETTING_DOMAIN_MEMBER, ARP_SETTING_IF_HOST_ROUTES,   ARP_SETTING_FAST_REPLY_VLAN,
    ARP_SETTING_NEXT_HOP,      ARP_SETTING_LINK_DETECTION,   ARP_SETTING_IF_NAT_ANNOUNCEMENTS,
    ARP_SETTING_TUNNEL_SOURCE, ARP_SETTING_BACKUP_INTERFACE,
};

using Counts = std::map<uint32_t, uint32_t>;  // messages by who gets them

class Story : public Life {
public:
    Story() : Life(Seed(), NONE)
    {
        PlayPart(1);
        Device::Pass(1min);
    }

    /// The second part, with one call refused. Gives whether there were so many.
    bool PlayWithout(const char *call, uint32_t place, bool onStandby)
    {
        Half &board = onStandby ? *standby : *primary;
        board.lastRefused.clear();
        board.Refuse({.call = call, .skip = place});
        PlayPart(2);
        board.Allow();
        SetRefused();
        return !board.lastRefused.empty();
    }

    /// The same, with one message of the primary board lost.
    bool PlayWithoutMessage(uint32_t place)
    {
        Listen(place);
        PlayPart(2);
        return messages > place;
    }

    void LiveOn()
    {
        for (int i = 0; i < 3; i++) {  // partners ask again for what wasn't answered
            primary->distributor->Repeat();
            primary->users->Repeat();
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
        PlayPart(2);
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

    /// Who is told that a setting failed sets it again.
    void SetRefused()
    {
        for (const auto &[board, classId, record] : std::exchange(refused, {})) {
            EXPECT_EQ(board->Management().Create(classId, record), 0u) << std::hex << classId;
        }
    }

    /// Something of everything happens.
    void PlayPart(uint32_t part)
    {
        const auto number = static_cast<uint16_t>(40 + part);
        const uint8_t last = static_cast<uint8_t>(number);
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
        Configure(ARP_SETTING_STATIC_HOST, Record(40)
                                               .U32(0, Ip(IpOn(PLAIN, number)))
                                               .Raw(12, {2, 0, 0, 0, 2, last})
                                               .U32(18, PLAIN)
                                               .U32(32, 0xFFFFFFFF));
        Configure(ARP_SETTING_VLAN, Record(18).U16(4, number).U32(6, 1).U32(14, 1));
        Configure(ARP_SETTING_DOMAIN, Record(31).U32(4, number).U32(8, 1).U32(12, 1));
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
    const struct {
        const char *call;  // null: a message gets lost
        uint32_t every;    // so many places lie between those that are tried
        bool onStandby = false;
    } rows[] = {
        {"ZEL_Malloc_F", 30},           {"ZEL_SimpleAlloc_F", 40}, {"ZEL_JOB_Create", 12},     {"ZEL_MsgAlloc_F", 20},
        {"ZEL_MsgFlowCtrlAlloc_F", 50}, {"ZEL_SEND_MSG", 60},      {"ZEL_Malloc_F", 30, true}, {nullptr, 60},
    };
    Story story;
    const Picture wanted = Read(PlayApart([&] {
        story.PlayWithoutMessage(board::ALWAYS);
        story.LiveOn();
        return Text(story.LookAtAll());
    }));
    ASSERT_GT(wanted.size(), 1000u);
    for (const auto &[call, usual, onStandby] : rows) {
        const uint32_t every = Setting("ARP_TEST_EVERY", usual);
        const char *const END = "the story is over";
        for (uint32_t place = every / 2;; place += every) {
            const std::string trace = PlayApart([&, call = call, onStandby = onStandby]() -> std::string {
                if (!(call ? story.PlayWithout(call, place, onStandby) : story.PlayWithoutMessage(place))) {
                    return END;
                }
                story.LiveOn();
                return Compare(wanted, story.LookAtAll(), LEFT_OUT);
            });
            if (trace == END) {
                break;
            }
            EXPECT_EQ(trace, "") << (call ? call : "lost message") << " " << place;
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

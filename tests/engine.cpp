/*
 * Plays a forwarding engine towards the device: it subscribes to tables, keeps a copy of what it
 * is sent and can lose, repeat or misorder messages for a test. Each message that arrives goes to
 * Take, which checks its number and hands data on to TakeData. Questions are remembered until
 * their answers come, so that they can be repeated. Two free functions at the end collect what the
 * device ought to have sent and describe how a copy differs from it.
 */
#include "engine.h"

#include "forwarding/engine_items.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifnet.h"
#include "table/validity.h"

namespace lab {

namespace {

constexpr uint16_t ENTRIES = 7, TUNNELS = 1431;  // codes of data whose key is only the beginning of the value
// DATA and VERIFICATION are also the keys of the map of expected numbers, 6 and 7, so a message's
// type can be handed to IsNext as it is.
constexpr uint8_t SUBSCRIBE = 2, UNSUBSCRIBE = 3, DATA = 6, VERIFICATION = 7, VERIFY_REQUEST = 14, SMOOTH_REQUEST = 17,
                  BEGIN = 18, END = 19, GAP = 22, SERVICE = 35, VERIFY_STOP = 41, DATA_STOP = 42;

board::Bytes TableItem(uint16_t tableId)
{
    return Numbers().U16(8).U16(2).U16(tableId);
}

}  // namespace

Numbers &Numbers::U8(uint8_t value)
{
    push_back(value);
    return *this;
}

// Appends in the byte order of the host, which is how HostReader reads a body. Only the header
// that Send writes is in wire order.
Numbers &Numbers::U16(uint16_t value)
{
    const auto *bytes = reinterpret_cast<const uint8_t *>(&value);
    insert(end(), bytes, bytes + sizeof value);
    return *this;
}

Numbers &Numbers::U32(uint32_t value)
{
    const auto *bytes = reinterpret_cast<const uint8_t *>(&value);
    insert(end(), bytes, bytes + sizeof value);
    return *this;
}

Numbers &Numbers::Raw(const board::Bytes &bytes)
{
    insert(end(), bytes.begin(), bytes.end());
    return *this;
}

// The endpoint is set before MoveTo is called, because MoveTo first detaches the old endpoint and
// takes the identifier from it.
Engine::Engine(Device &device, uint32_t pid) : endpoint(&device.Peer(pid))
{
    MoveTo(device);
}

// Attaches the engine to another device under the same identifier and forgets the old
// conversation. The tables are kept, unlike in Restart. The callback holds this object's address,
// so the engine must not be moved or copied while it is attached.
void Engine::MoveTo(Device &device)
{
    endpoint->onMessage = nullptr;
    endpoint = &device.Peer(endpoint->Id());
    endpoint->onMessage = [this](const board::Message &message) {
        // The test decides how often a message arrives: 0 loses it, and 2 delivers it twice.
        for (int i = arrivals(); i > 0; i--) {
            Take(message);
        }
    };
    stale.clear();
    subscribed.clear();
    unanswered.clear();
    next = {{6, 1}, {7, 1}};
    transaction = 0;
}

// The length covers the 16 bytes of the header, so a table item of 6 bytes makes 22. The
// transaction number rises once for each call: copies of a message share it, and a lost message
// uses it up.
void Engine::Send(uint8_t type, const board::Bytes &body, uint8_t flags)
{
    board::Bytes bytes(16);
    WireWriter(bytes.data(), bytes.size())
        .U16(static_cast<uint16_t>(bytes.size() + body.size()))
        .U8(flags)
        .U8(type)
        .U32(++transaction);
    bytes.insert(bytes.end(), body.begin(), body.end());
    for (int i = arrivals(); i > 0; i--) {
        endpoint->Send(ARP_MSG_IID(ARP_SUBINTF_FES), bytes);
    }
}

void Engine::Ask(uint8_t type, uint16_t about, const board::Bytes &body)
{
    // Asking again replaces the earlier question, so that Repeat sends it once.
    TakeAnswer(type, about);
    unanswered.push_back({type, about, body});
    Send(type, body);
}

void Engine::TakeAnswer(uint8_t type, uint16_t about)
{
    std::erase_if(unanswered,
                  [&](const Question &question) { return question.type == type && question.about == about; });
}

void Engine::Repeat()
{
    for (const Question &question : unanswered) {
        Send(question.type, question.body);
    }
    // The device runs only after the loop, because arriving answers erase questions from the list
    // being walked.
    board::Run();
}

void Engine::Grant(uint32_t state)
{
    Ask(SERVICE, 37, Numbers().U16(37).U16(4).U32(state));
    board::Run();
}

void Engine::Subscribe(uint16_t tableId)
{
    subscribed.insert(tableId);
    TakeAnswer(UNSUBSCRIBE, tableId);  // no longer wanted
    Ask(SUBSCRIBE, tableId, TableItem(tableId));
    board::Run();
}

// The table is dropped after the device has run, so that data still arriving before the answer
// doesn't bring it back. When the last subscription is gone the whole conversation starts over,
// with numbers from 1.
void Engine::Unsubscribe(uint16_t tableId)
{
    TakeAnswer(SUBSCRIBE, tableId);
    Ask(UNSUBSCRIBE, tableId, TableItem(tableId));
    board::Run();
    subscribed.erase(tableId);
    tables.erase(tableId);
    if (subscribed.empty()) {
        Restart();
    }
}

void Engine::RequestSmoothing()
{
    Ask(SMOOTH_REQUEST, 25, Numbers().U16(25).U16(0));
    board::Run();
}

void Engine::RequestVerification()
{
    Ask(VERIFY_REQUEST, 25, Numbers().U16(25).U16(0));
    board::Run();
}

void Engine::StopVerification()
{
    Ask(VERIFY_STOP, 0, {});
    board::Run();
}

void Engine::ReportGap(uint16_t dataType, uint32_t number)
{
    Ask(GAP, dataType, Numbers().U16(24).U16(8).U32(number).U16(dataType));
    board::Run();
}

void Engine::Restart()
{
    tables.clear();
    stale.clear();
    subscribed.clear();
    unanswered.clear();
    next = {{6, 1}, {7, 1}};
    transaction = 0;
}

void Engine::Crash()
{
    endpoint->Leave();
    Restart();
}

// Brings back the endpoint only. After a crash the subscriptions are gone, and the test has to
// make them again.
void Engine::Return()
{
    endpoint->Return();
    board::Run();
}

void Engine::Acknowledge(uint8_t type, uint16_t tableId, uint8_t flags)
{
    Send(type, TableItem(tableId), flags);
}

std::map<std::string, std::string> Engine::Hosts()
{
    std::map<std::string, std::string> hosts;
    for (const auto &[key, value] : tables[ARP_FES_DATA_ARP]) {
        // A table can hold data of other codes as well, and those values have a different layout.
        if (key.first != ENTRIES) {
            continue;
        }
        HostReader entry(value.data(), value.size());
        char ip[16];
        hosts[DUX_IpAddrToStr(entry.U32(0), ip, sizeof ip)] = Text(entry.Mac(8));
    }
    return hosts;
}

// Accepts a number only if it is exactly the next of its sequence. If 5 is due and 7 comes, 5
// stays due, so 8 counts as a gap too. A repeated message is counted in the same way.
bool Engine::IsNext(uint32_t number, uint16_t dataType)
{
    if (number == next[dataType]) {
        next[dataType]++;
        return true;
    }
    gaps++;
    if (resynchronises) {
        ReportGap(dataType, number);
    }
    return false;
}

void Engine::TakeData(HostReader data)
{
    const uint16_t tableId = data.U16(8), code = data.U16(16);
    // The length at 18 covers all items, which start at 20. A failed assertion leaves the function
    // at once, so no note is kept of a malformed message.
    ASSERT_EQ(data.U16(18), data.Length() - 20);
    Note note{data.U8(3), tableId};
    for (size_t at = 20; at < data.Length();) {
        const bool isAdd = data.U8(at + 1) == 3;
        ASSERT_TRUE(data.U8(at) == 0 && (isAdd || data.U8(at + 1) == 5));
        const uint16_t length = data.U16(at + 2);
        const uint8_t *value = data.Bytes(at + 4, length);
        ASSERT_TRUE(value);
        // An entry is known by its first 8 bytes, address and interface, so a changed entry
        // replaces the old one. For codes without such a rule the whole value is the key.
        const size_t keyLength = code == ENTRIES ? 8 : code == TUNNELS ? 4 : length;
        const Key key = {code, {value, value + keyLength}};
        if (isAdd) {
            tables[tableId][key] = {value, value + length};
        } else {
            tables[tableId].erase(key);
        }
        // Whether added or removed, the key has been mentioned, so the end of a verification need
        // not delete it.
        stale[tableId].erase(key);
        note.items++;
        // Each item has 4 bytes of its own before the value. An entry of 84 bytes therefore takes
        // 88, and the next item starts at 108.
        at += 4 + size_t{length};
    }
    notes.push_back(note);
}

void Engine::Take(const board::Message &message)
{
    HostReader body(message.bytes.data(), message.bytes.size());
    const uint8_t type = body.U8(3);
    ASSERT_EQ(WireReader(message.bytes.data(), message.bytes.size()).U16(0), message.bytes.size());
    ASSERT_TRUE(body.U8(2) & 0x04 || type == SERVICE);
    switch (type) {
    case BEGIN:
    case END: {
        const uint16_t tableId = body.U16(20);
        // Noted before the number is checked, so that tests also see messages that are then
        // ignored.
        notes.push_back({type, tableId});
        if (!IsNext(body.U32(12), VERIFICATION)) {
            break;
        }
        if (type == BEGIN) {
            // Everything held is doubtful at first, and items named before the end are taken off
            // the list. If A and B are held and only A is named, END deletes B.
            for (const auto &[key, value] : tables[tableId]) {
                stale[tableId].insert(key);
            }
        } else {
            for (const Key &key : std::exchange(stale[tableId], {})) {
                tables[tableId].erase(key);
            }
        }
        if (acknowledges) {
            Acknowledge(type, tableId);
        }
        break;
    }
    case DATA:
    case VERIFICATION:
        if (IsNext(body.U32(12), type)) {
            TakeData(body);
        }
        break;
    case GAP:
        notes.push_back({type, body.U16(24)});
        TakeAnswer(type, body.U16(24));
        if (resynchronises) {
            // Counting goes on from the number the device names. What was missed doesn't come by
            // itself, so a smoothing is requested to fetch it.
            next[body.U16(24)] = body.U32(20);
            RequestSmoothing();
        }
        break;
    case DATA_STOP:
        notes.push_back({type, body.U16(8)});
        // A verification that was broken off proves nothing about the items not yet named, so none
        // of them may be deleted.
        stale.erase(body.U16(8));
        if (acknowledges) {
            Send(type, {}, ARP_MSG_FLAG_ACK);
        }
        break;
    default:
        notes.push_back({type, body.U16(20)});
        // The subject must be read where Ask took it from. Three questions are about the item's
        // own number, such as 25 or 37, which follows the header at 16. The others are about the
        // table in the item's value, at 20.
        TakeAnswer(type,
                   type == VERIFY_REQUEST || type == SMOOTH_REQUEST || type == SERVICE ? body.U16(16) : body.U16(20));
        break;
    }
}

std::ostream &operator<<(std::ostream &out, const Engine::Note &note)
{
    // The plus turns the 8-bit type into an int, as it would otherwise be printed as a character.
    return out << "{" << +note.type << ", " << note.tableId << ", " << note.items << "}";
}

// Collects from the device's own interfaces what an engine ought to hold, in the same form as
// TakeData stores it, so that the two tables can be compared directly. Entries that are invalid or
// can't be turned into a change are skipped. If types is given, it receives the type of each entry
// under the same key.
Engine::Table EntriesForEngines(Device &device, Engine::Table *types)
{
    Engine::Table table;
    device.Run([&](ARP_COMP_CB *ctx) {
        for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
            for (ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet.entries)) {
                ARP_BUFF_TBL change;
                if (!ARP_TABLE_IsValidTable(&entry, ctx) ||
                    ARP_BUFFER_BuildTempBuffTbl(&entry, ARP_CHANGE_ADD, ARP_TO_FES, &change, ctx) != 0) {
                    continue;
                }
                board::Bytes value(84);
                ARP_FES_WriteEntry(HostWriter(value.data(), value.size()), change, ctx);
                const Engine::Key key = {ENTRIES, {value.begin(), value.begin() + 8}};
                table[key] = value;
                if (types) {
                    (*types)[key] = {entry.key.ArpType};
                }
            }
        }
    });
    return table;
}

// Returns an empty text when both tables agree. The first pass finds entries that are missing or
// different, the second those that are held without being wanted.
std::string Compare(const Engine::Table &wanted, const Engine::Table &held)
{
    std::string text;
    const auto tell = [&](const char *what, const board::Bytes &value) {
        char ip[16], line[400];
        HostReader entry(value.data(), value.size());
        size_t length = std::snprintf(line, sizeof line, "\n  %s %s on %u:", what,
                                      DUX_IpAddrToStr(entry.U32(0), ip, sizeof ip), entry.U32(4));
        // Starts at 8, since address and interface are already printed in words. The remaining 76
        // bytes of an entry are shown in groups of four.
        for (size_t at = 8; at < value.size(); at++) {
            length += std::snprintf(line + length, sizeof line - length, at % 4 ? "%02x" : " %02x", value[at]);
        }
        text += line;
    };
    for (const auto &[key, value] : wanted) {
        const auto other = held.find(key);
        if (other == held.end()) {
            tell("missing", value);
        } else if (other->second != value) {
            tell("wanted ", value);
            tell("instead", other->second);
        }
    }
    for (const auto &[key, value] : held) {
        if (!wanted.contains(key)) {
            tell("too much", value);
        }
    }
    return text;
}

}  // namespace lab

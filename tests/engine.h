#pragma once

#include <map>
#include <set>

#include "forwarding/arp_bas_fes.h"
#include "lab.h"

namespace lab {

/// Numbers in host order, one behind the other.
struct Numbers : board::Bytes {
    Numbers &U8(uint8_t value);
    Numbers &U16(uint16_t value);
    Numbers &U32(uint32_t value);
    Numbers &Raw(const board::Bytes &bytes);
};

/// A forwarding engine: it subscribes to tables and keeps its copy of them as a careful one would. A message out
/// of sequence is not used but reported, and then the tables are asked for anew.
class Engine {
public:
    explicit Engine(Device &device, uint32_t pid = Device::Pid(ARP_COMP_TYPE_FES));
    /// Goes on with another board. It keeps its copies until that board has told what is true now.
    void MoveTo(Device &device);

    /// Starts its service, or withdraws it.
    void Grant(uint32_t state = 0);
    void Subscribe(uint16_t tableId);
    void Unsubscribe(uint16_t tableId);
    void RequestSmoothing();
    void RequestVerification();
    void StopVerification();
    void ReportGap(uint16_t dataType, uint32_t number);

    /// Loses all that it has; the same and is away meanwhile.
    void Restart();
    void Crash();
    void Return();

    /// Asks again for what was not answered.
    void Repeat();

    /// Answers a batch begin (18) or end (19) for a table.
    void Acknowledge(uint8_t type, uint16_t tableId, uint8_t flags = ARP_MSG_FLAG_ACK);
    bool acknowledges = true;  // of its own accord
    bool resynchronises = true;

    /// Its copy of each table: values by the code of their kind and by key.
    using Key = std::pair<uint16_t, board::Bytes>;
    using Table = std::map<Key, board::Bytes>;
    std::map<uint16_t, Table> tables;

    /// The hosts in its copy: MACs by address.
    std::map<std::string, std::string> Hosts();

    /// Messages since the last call, without the ones that it answered: types, tables and numbers of items.
    struct Note {
        uint8_t type;
        uint16_t tableId;
        size_t items = 0;
        bool operator==(const Note &) const = default;
    };
    std::vector<Note> TakeNotes()
    {
        return std::exchange(notes, {});
    }

    uint32_t gaps = 0;  // noticed

    /// How often a message arrives, on either way.
    std::function<int()> arrivals = [] { return 1; };

    board::Endpoint *endpoint;

private:
    void Send(uint8_t type, const board::Bytes &body, uint8_t flags = 0);
    void Ask(uint8_t type, uint16_t about, const board::Bytes &body);
    void TakeAnswer(uint8_t type, uint16_t about);
    void Take(const board::Message &message);
    void TakeData(HostReader data);
    bool IsNext(uint32_t number, uint16_t dataType);

    uint32_t transaction = 0;
    std::set<uint16_t> subscribed;
    std::map<uint16_t, uint32_t> next;        // number of the next message, by data type 6 and 7
    std::map<uint16_t, std::set<Key>> stale;  // not seen since the table's batch began

    /// Questions in the order in which they were asked last.
    struct Question {
        uint8_t type;
        uint16_t about;
        board::Bytes body;
    };
    std::vector<Question> unanswered;
    std::vector<Note> notes;
};

std::ostream &operator<<(std::ostream &out, const Engine::Note &note);

/// What forwarding engines should have of a device's entries, and the type of each.
Engine::Table EntriesForEngines(Device &device, Engine::Table *types = nullptr);
/// What is in one table of entries and not, or differently, in the other.
std::string Compare(const Engine::Table &wanted, const Engine::Table &held);

}  // namespace lab

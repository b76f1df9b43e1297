#pragma once

// Management as a test lab or a host program plays it, and the configuration database of a component.
//
//     auto &management = arp.Part<board::Management>();
//     management.database.Put(0x065c, board::Record().U32(0, 7).U32(4, 12));        // stored, nobody is told
//     management.Create(0x0859a206, board::Record().U32(0, 5).U32(4, 15));          // the handler's result
//     management.Act(0x08596200, board::Record().U32(4, 5));
//     for (const board::Record &entry : management.Read(0x08592110, {{4, 5u}})) {   // all pages
//         entry.U32(8);
//     }
//     CMF_ANSWER page = management.Ask({.classId = 0x08592110, .number = 20});      // one page
//
// Configuration for a component that isn't constructed yet is only stored; its construction replays it.

#include <concepts>
#include <map>

#include "cmf.h"
#include "record.h"

namespace board {

/// A condition of a query: a number in its own width, a text, or bytes.
struct Condition {
    Condition(uint8_t field, std::integral auto number)
        : Condition(field, Bytes(reinterpret_cast<uint8_t *>(&number), reinterpret_cast<uint8_t *>(&number + 1)))
    {
    }
    Condition(uint8_t field, const char *text);
    Condition(uint8_t field, Bytes bytes);

    CMF_FIELD field;
    Bytes value;
};

enum MessageType : uint32_t { CONFIGURATION = 0, ACTION_REQUEST = 2, QUERY_REQUEST = 3 };
enum Operation : uint32_t {
    CREATE = 0,
    SET = 1,
    DELETE = 2,
    INFO = 5,
    BATCH_DELETE = 6,  // of all that agree with the record in the marked fields
    BATCH_SET = 7,     // of all that agree with the first record in the marked fields; the second has the new values
    GET = 8,
    GET_NEXT = 10,
    ACTION = 11
};

constexpr uint32_t CONFIGURATION_MESSAGE = 256;  // receive id
constexpr uint32_t NOT_HANDLED = 0xFFFF0001;     // instead of a result: no handler took it
constexpr uint32_t MORE_FOLLOWS = 2;             // an answer's return code

}  // namespace board

/// What became of one part of a message, and the records that answer a query.
struct CMF_ANSWER {
    uint32_t result = board::NOT_HANDLED;
    std::vector<board::Record> records;
    board::Bytes option;  // where the next page begins
    uint32_t returnCode = 0;
    size_t room = 65'000;  // bytes of records that it still takes
};

struct CMF_ATOM {
    uint32_t classId = 0, operation = 0;
    std::vector<board::Record> records;  // of a configuration or action; shorter ones are filled up with zeros
    std::vector<uint32_t> marked;        // fields, from 1

    std::vector<board::Condition> conditions;  // of a query
    uint32_t number = 100;                     // records asked for in one answer
    board::Bytes option;                       // as it came with the page before

    uint32_t sequence = 0;
    CMF_ANSWER answer;
};

namespace board {

/// What a configuration message carries beside its bytes.
struct Configuration {
    uint32_t type = CONFIGURATION;
    std::vector<CMF_ATOM> atoms;
    size_t next = 0;     // for CMF_GetNextAtom
    size_t current = 0;  // whose handler runs
};

/// Null when the message carries none.
Configuration *ConfigurationOf(const ZEL_MSG *message);

/// The stored records of each class, in the order in which they were created. A table without a class has a number.
class Database {
public:
    /// Stores a record in place of the one with the same key.
    void Put(uint32_t classId, Record record);
    void Remove(uint32_t classId, const Record &record);
    std::vector<Record> Records(uint32_t classId);
    /// Stores what a part of a configuration message creates, sets or deletes.
    void Apply(const CMF_ATOM &change);
    /// Finds the records that meet the conditions; refuses conditions on fields that the table doesn't have.
    uint32_t Select(uint16_t number, const CMF_DB_CONDITIONS *conditions, std::vector<Record> *found);

private:
    struct Table;
    Table &Open(uint32_t classId);

    std::map<uint16_t, std::shared_ptr<Table>> tables;
};

/// Plays the management of one component.
class Management {
public:
    explicit Management(Instance &instance);

    /// Each stores the change, hands it to the component and gives the handler's result.
    uint32_t Create(uint32_t classId, Record record);
    uint32_t Set(uint32_t classId, Record record);
    uint32_t Delete(uint32_t classId, Record record);
    uint32_t Act(uint32_t classId, Record record);

    /// Asks for one page.
    CMF_ANSWER Ask(CMF_ATOM query, Operation operation = GET);
    /// Asks until nothing more follows. A query that never ends needs Ask().
    std::vector<Record> Read(uint32_t classId, std::vector<Condition> conditions = {}, Operation operation = GET);

    /// Sends any message; the parts come back with their answers.
    std::vector<CMF_ATOM> Send(MessageType type, std::vector<CMF_ATOM> atoms);

    /// Takes out the responses that the component sent by message: their flags, and operation, sequence and result.
    struct Response {
        uint16_t flags;
        std::vector<CMF_ATOM> atoms;
    };
    std::vector<Response> TakeResponses();

    Database database;
    uint32_t id = 0x00020001;  // under which the component sees it
    /// Class and handler's result of each record that the last construction replayed.
    std::vector<std::pair<uint32_t, uint32_t>> replayed;

private:
    uint32_t Configure(Operation operation, uint32_t classId, Record record);

    Instance &instance;
};

}  // namespace board

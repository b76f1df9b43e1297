#include <algorithm>
#include <list>
#include <span>

#include "cmf_board.h"

namespace {

constexpr uint32_t FAILED = 1;
constexpr size_t MAX_CONDITIONS = std::size(CMF_DB_CONDITIONS().condition);
constexpr uint32_t EQUAL = 0;  // the only comparison

/// Selections that the component reads page by page.
struct Selections {
    explicit Selections(board::Instance &instance)
    {
        instance.AtDestruction([this](std::vector<std::string> &left) {
            left.insert(left.end(), open.size(), "a selection of database records");
            open.clear();
        });
    }

    struct Selection {
        std::vector<board::Record> records;
        size_t next = 0;
    };
    std::map<uint32_t, Selection> open;
    uint32_t last = 0;
};

/// The component's own database; it can name no other.
uint32_t Select(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions,
                std::vector<board::Record> *found)
{
    const auto &environment = board::Here().place.environment;
    const auto own = environment.find(ZEL_ENV_DATABASE);
    if (own == environment.end() || own->second != database) {
        return FAILED;
    }
    return board::Here().Part<board::Management>().database.Select(table, conditions, found);
}

/// Fills the caller's buffer as far as it goes; gives the number of records.
size_t Copy(const std::vector<board::Record> &from, size_t first, CMF_DB_RECORDS *records)
{
    const size_t room = records->recordLength == 0 ? 0 : records->size / records->recordLength;
    const size_t count = std::min({from.size() - first, static_cast<size_t>(records->count), room});
    auto *to = static_cast<uint8_t *>(records->buffer);
    for (size_t i = 0; i < count; ++i) {
        to = std::ranges::copy(from[first + i].Raw(0, records->recordLength), to).out;
    }
    records->count = count;
    return count;
}

uint16_t NumberOf(uint32_t classId)
{
    return classId <= 0xFFFF ? classId : ((classId >> 15) & 0xE000) | (classId & 0x1FFF);
}

// Widths of the fields, in the order of the record; K: the field belongs to the key.
constexpr uint8_t KEY = 0x80, K1 = KEY | 1, K2 = KEY | 2, K4 = KEY | 4, K6 = KEY | 6;

struct Layout {
    uint32_t classId;
    uint8_t widths[12];  // the last ones may be left out when neither keys nor conditions name them
};

constexpr Layout USUAL = {0, {K4}};  // most records are told apart by their first word

constexpr Layout LAYOUTS[] = {
    // deployment
    {0x065c, {K4, K4, K4, K4}},              // forwarding-engine nodes of port groups
    {0x0d30a6b7, {K4, K4, K4, K4, 4, K4}},   // interface groups
    {0x0d30a6b8, {K4, K4, K4, K4, K4}},      // forwarding-engine nodes
    {0x0d30a02e, {K4, K4, K4, K4}},          // partners of a logical router,
    {0x0d30a02f, {K4, K4, K4, K4, K4}},      // of a VR,
    {0x0d30a030, {K4, K4, K4, K4, K4, K4}},  // of a location
    {0x0d30a2db, {K4, K4, K4, K4, K4}},      // processes
    // the whole device: one record each
    {0x0859a130, {4}},
    {0x0859b0f0, {4}},
    {0x0c25bfa0, {4}},
    {0x0d34b181, {4}},
    {0x0d34a57c, {K4, K4}},
    // interfaces
    {0x0859a206, {K4, 4, 4, 4, 4, 4, 4, 4}},  // the fifth is the interface group
    {0x0859a204, {K4, 4, K2, K2}},            // entry limits
    {0x09bda4c6, {K4, K1, 3, K4}},            // virtual addresses
    {0x09bda5f9, {K4, K1}},                   // load-balancing groups
    {0x09bda5ff, {K4, K1, K1}},               // and their members
    {0x0859b3b3, {K4, K4}},                   // gratuitous ARP
    {0x09b5b012, {K4, K4}},                   // host routes
    {0x0859b327, {K4, K4}},                   // dual homing
    {0x1859a132, {K4, K4}},
    {0x1859a235, {K4, K4}},
    {0x0859a44d, {K4, K4, K4}},  // VLANs that end on a sub-interface
    {0x0859b102, {K4, K2, K2}},
    {0x0836a2aa, {K4, K4, K4, K2, K2, K2, K2}},
    {0x0836a2ab, {K4, K4, K4, K2, K2}},
    {0x0836a318, {K4, K4, K4, K4, K2, K2}},
    {0x0836af0a, {K4, K4, K4, K2, K2, K2, K2}},
    {0x0836af08, {K4, K4, K4, K2, K2}},
    {0x0836af07, {K4, K4}},
    // static entries: address, VR, VRF, MAC ...; the fifth or eighth is the interface
    {0x0859a200, {K4, K4, K4, 6, 4, 4, 2, 2, 2, 4, 4}},
    {0x0859b31d, {K4, K4, K4, 6, 4}},
    {0x0859b1ca, {K4, K4, K4, 6, 4, 16, 16, 4}},
    {0x0859b52c, {4, K4, K4, K4}},
    {0x1859a018, {K4, K4, K4, K4}},  // next hops to watch
    {0x1859ab73, {K4, K4, K4}},      // addresses that are always let through
    // VLANs
    {0x0859a7e0, {K4, K2}},
    {0x0859a7e2, {K2, 2, 4, 4, K4}},
    {0x0859b0e8, {K4, K2}},
    {0x0d49a225, {K4, K2}},
    {0x0d4bafe0, {K4, K2, K6}},
    {0x0ac3b02d, {K4, K4}},
    // bridge domains
    {0x09e2af0c, {K4, K4, K4}},  // members: interface, VR, bridge domain
    {0x09e2b3c1, {K4, K4, K2}},  // VLANs
    {0x0d57b31e, {K4, K4}},
    {0x0d57b342, {K4, K4}},
    {0x0a20b20a, {K4, K4}},
    {0x0a20b335, {K4, K4}},
    // limits of ARP packets: what is counted, whose packets, how many
    {0x0859a203, {K4, K4, 4, 4, 4, 4, 4, 4, 4, K4, K4, K4}},
    {0x0859a119, {K4, K2, 4, 1, K4}},
    {0x0859a11b, {K4, K4, K4, 4, K4}},
    {0x0859a11a, {K4, K6, 4, K4}},
    {0x0859a6d4, {K4, K4}},
    {0x0859b3ed, {K4, K4, K4}},
    {0x0814a67f, {K4, K4}},
    // layer-2 security
    {0x0d57a6a8, {K4, K2}},
    {0x0d57a6aa, {K4, K2, 2, K4}},
    {0x0d57a6a5, {K4, K2}},
    {0x0d57a6a6, {K4, K4}},
    {0x0d57a6a7, {K4, K2}},
    {0x09b0a8b6, {K4, K4, K2}},
    {0x09b0a0f0, {K4, K2}},
    {0x09b0a0ef, {K4, K2, K4}},
    {0x09b0b011, {K4, K4}},
    // remote backup: the second is the profile
    {0x09c6a1b3, {K4, K4}},
    {0x09c6a1b4, {K4, K4}},
    {0x09c6a1bd, {K4, K4, K4}},
};

constexpr const Layout &LayoutOf(uint16_t table)
{
    const auto *found = std::ranges::find(LAYOUTS, table, [](const Layout &row) { return NumberOf(row.classId); });
    return found == std::end(LAYOUTS) ? USUAL : *found;
}

}  // namespace

struct board::Database::Table {
    struct Field {
        size_t offset, width;
        bool isKey;
    };
    std::vector<Field> fields;
    std::list<Record> records;
    std::map<Bytes, std::list<Record>::iterator> byKey;

    explicit Table(const Layout &layout)
    {
        size_t offset = 0;
        for (const uint8_t width : layout.widths) {
            fields.push_back({offset, static_cast<size_t>(width & ~KEY), (width & KEY) != 0});
            offset += fields.back().width;
        }
        std::erase_if(fields, [](const Field &field) { return field.width == 0; });
    }

    Bytes Key(const Record &record) const
    {
        Record key;
        for (const Field &field : fields) {
            if (field.isKey) {
                key.Raw(key.size(), record.Raw(field.offset, field.width));
            }
        }
        return key;
    }

    bool Agree(const Record &record1, const Record &record2, const std::vector<uint32_t> &marked) const
    {
        return !marked.empty() && std::ranges::all_of(marked, [&](uint32_t number) {
            return number - 1 < fields.size() && Same(fields[number - 1], record1, record2);
        });
    }

    static bool Holds(const Record &record, const Field &field, const uint8_t *value)
    {
        for (size_t i = 0; i < field.width; ++i) {
            const size_t at = field.offset + i;
            if (value[i] != (at < record.size() ? record[at] : 0)) {
                return false;
            }
        }
        return true;
    }

    static bool Same(const Field &field, const Record &record1, const Record &record2)
    {
        return record1.Raw(field.offset, field.width) == record2.Raw(field.offset, field.width);
    }
};

namespace board {

Database::Table &Database::Open(uint32_t classId)
{
    const uint16_t number = NumberOf(classId);
    std::shared_ptr<Table> &table = tables[number];
    if (table == nullptr) {
        table = std::make_shared<Table>(LayoutOf(number));
    }
    return *table;
}

void Database::Put(uint32_t classId, Record record)
{
    Table &table = Open(classId);
    const Bytes key = table.Key(record);
    const auto old = table.byKey.find(key);
    if (old != table.byKey.end()) {
        *old->second = std::move(record);
    } else {
        table.byKey[key] = table.records.insert(table.records.end(), std::move(record));
    }
}

void Database::Remove(uint32_t classId, const Record &record)
{
    Table &table = Open(classId);
    const auto old = table.byKey.find(table.Key(record));
    if (old != table.byKey.end()) {
        table.records.erase(old->second);
        table.byKey.erase(old);
    }
}

std::vector<Record> Database::Records(uint32_t classId)
{
    const Table &table = Open(classId);
    return {table.records.begin(), table.records.end()};
}

void Database::Apply(const CMF_ATOM &change)
{
    const Record first = change.records.empty() ? Record() : change.records.front();
    switch (change.operation) {
    case CREATE:
    case SET:
        return Put(change.classId, first);
    case DELETE:
        return Remove(change.classId, first);
    case BATCH_DELETE:
    case BATCH_SET:
        break;
    default:
        return;
    }
    const Record &second = change.records.size() > 1 ? change.records[1] : first;
    const Table &table = Open(change.classId);
    for (Record record : Records(change.classId)) {
        if (!table.Agree(record, first, change.marked)) {
            continue;
        }
        Remove(change.classId, record);
        if (change.operation == BATCH_DELETE) {
            continue;
        }
        for (const Table::Field &field : table.fields) {
            if (!Table::Same(field, first, second)) {
                record.Raw(field.offset, second.Raw(field.offset, field.width));
            }
        }
        Put(change.classId, std::move(record));
    }
}

uint32_t Database::Select(uint16_t number, const CMF_DB_CONDITIONS *conditions, std::vector<Record> *found)
{
    const Table &table = Open(number);
    const std::span wanted(conditions == nullptr ? nullptr : conditions->condition,
                           conditions == nullptr ? 0 : conditions->count);
    const auto isKnown = [&](const CMF_DB_CONDITION &condition) {
        return condition.compare == EQUAL && condition.field < table.fields.size();
    };
    if (wanted.size() > MAX_CONDITIONS || !std::ranges::all_of(wanted, isKnown)) {
        return FAILED;
    }
    std::ranges::copy_if(table.records, std::back_inserter(*found), [&](const Record &record) {
        return std::ranges::all_of(wanted, [&](const CMF_DB_CONDITION &condition) {
            return Table::Holds(record, table.fields[condition.field], condition.value);
        });
    });
    return 0;
}

}  // namespace board

uint32_t CMF_DBGetRecNum(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions, uint32_t *count)
{
    std::vector<board::Record> found;
    if (board::Refused("CMF_DBGetRecNum", table) || Select(database, table, conditions, &found) != 0) {
        return FAILED;
    }
    *count = found.size();
    return 0;
}

uint32_t CMF_DBSelectAllRec(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions,
                            const CMF_DB_OPTION *option, CMF_DB_RECORDS *records)
{
    std::vector<board::Record> found;
    if (board::Refused("CMF_DBSelectAllRec", table) || Select(database, table, conditions, &found) != 0) {
        return FAILED;
    }
    Copy(found, 0, records);
    return 0;
}

uint32_t CMF_DBBeginSelect(uint32_t database, uint16_t table, const CMF_DB_CONDITIONS *conditions,
                           const CMF_DB_OPTION *option, uint32_t *select)
{
    std::vector<board::Record> found;
    *select = 0;
    if (board::Refused("CMF_DBBeginSelect", table) || Select(database, table, conditions, &found) != 0) {
        return FAILED;
    }
    Selections &selections = board::Here().Part<Selections>();
    *select = ++selections.last;
    selections.open[*select] = {std::move(found)};
    return 0;
}

uint32_t CMF_DBFetchSelectRec(uint32_t select, CMF_DB_RECORDS *records)
{
    Selections &selections = board::Here().Part<Selections>();
    const auto selection = selections.open.find(select);
    if (board::Refused("CMF_DBFetchSelectRec") || selection == selections.open.end()) {
        return FAILED;
    }
    auto &[found, next] = selection->second;
    const bool atEnd = next == found.size();
    next += Copy(found, next, records);
    return atEnd ? CMF_DB_END : 0;
}

void CMF_DBEndSelect(uint32_t select)
{
    board::Here().Part<Selections>().open.erase(select);
}

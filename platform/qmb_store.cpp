/*
 * Keeps warm-restart records in memory and, after Open, in a file that works as a log: changes are
 * appended, and now and then the file is written anew with just the live records. Registering a
 * table prepares it in the store and notes the component's callbacks in Client; updates and
 * deletions are checked against that registration first. Restoring is never done within the asking
 * call: it collects the keys, then posts a call that tells `compatible`, hands over records in
 * batches and ends with `finish`. So Init must come before registration, and registration before
 * everything that names a table.
 */
#include <algorithm>
#include <filesystem>
#include <functional>

#include "cmf_board.h"
#include "qmb_board.h"

namespace {

using board::WarmStore;

constexpr uint32_t FAILED = 1;
const std::string FILE_HEAD = "warm-restart store 1";
constexpr size_t APPENDED_MIN = 10'000;  // below it a file is never worth writing anew

/// Stands before each entry of the file; table name, key and value follow.
struct EntryHead {
    // The head goes to the file as it lies in memory, with the version in host byte order. One
    // byte is enough for the key and value lengths because registration limits them to the arrays
    // of QMB_BIM_RECORD.
    uint8_t nameLength, keyLength, valueLength, isRemoval;
    uint32_t version;
};

/// Without a value: the record was removed.
void Write(std::ostream &file, const std::string &name, const WarmStore::Table &table, const WarmStore::Key &key,
           const WarmStore::Value *value)
{
    const EntryHead head{static_cast<uint8_t>(name.size()), static_cast<uint8_t>(table.keyLength),
                         static_cast<uint8_t>(value == nullptr ? 0 : table.valueLength), value == nullptr,
                         table.version};
    file.write(reinterpret_cast<const char *>(&head), sizeof head);
    file.write(name.data(), name.size());
    file.write(reinterpret_cast<const char *>(key.data()), head.keyLength);
    if (value != nullptr) {
        file.write(reinterpret_cast<const char *>(value->data()), head.valueLength);
    }
}

template <class T>
bool Read(std::istream &file, T *bytes, size_t length)
{
    // The length is compared with the buffer first, so an entry with too large a length counts as
    // unreadable and writes nothing behind the buffer's end.
    return length <= bytes->size() && file.read(reinterpret_cast<char *>(bytes->data()), length);
}

struct Table {
    QMB_BIM_TABLE table;
    QMB_BIM_RECORD_PROC record;
    QMB_BIM_FINISH_PROC finish;
    QMB_BIM_COMPATIBLE_PROC compatible;
    uint32_t readings = 0;               // that began; each ends the one before
    std::vector<WarmStore::Key> unread;  // of the last one, the next at the end
};

/// The component's side of the store.
struct Client {
    explicit Client(board::Instance &instance)
    {
        instance.AtConstruction([this, &instance] {
            if (support != nullptr) {
                support(instance.Part<board::WarmStore>().supported, instance.Context());
            }
        });
        instance.AtDestruction([this](std::vector<std::string> &left) {
            if (support != nullptr) {
                // Still being initialised at destruction means that the component didn't call
                // QMB_BIM_DeInit.
                left.push_back("the warm-restart store");
            }
            Forget();
        });
    }

    void Forget()
    {
        // A null `support` stands for a store that isn't initialised. With the tables gone,
        // batches that still wait find no table and end, unless it is registered again.
        support = nullptr;
        writeable = nullptr;
        tables.clear();
    }

    void (*support)(uint32_t flag, ARP_COMP_CB *ctx) = nullptr;
    void (*writeable)(ARP_COMP_CB *ctx) = nullptr;
    std::map<std::string, Table> tables;
};

WarmStore &Store()
{
    return board::Here().Part<board::WarmStore>();
}

Table *Find(const char *name)
{
    auto &tables = board::Here().Part<Client>().tables;
    const auto table = name == nullptr ? tables.end() : tables.find(name);
    return table == tables.end() ? nullptr : &table->second;
}

/// Gives the component more records of a table. What happened to the store since the reading began counts.
void GoOn(const std::string &name, uint32_t reading)
{
    Table *table = Find(name.c_str());
    // A later Restore has raised `readings`, so a waiting batch of the earlier reading stops here
    // instead of mixing its records into the new one.
    if (table == nullptr || table->readings != reading) {
        return;
    }
    const uint16_t keyLength = table->table.keyLength, valueLength = table->table.valueLength;
    const auto &records = Store().tables[name].records;
    ARP_COMP_CB *ctx = board::Here().Context();
    // Keys of removed records count too. With 500 at once, 1200 keys take three calls of 500, 500
    // and 200, and the third also calls `finish`. The number must be above 0, or no batch would
    // get any further.
    for (size_t left = Store().recordsAtOnce; left > 0 && !table->unread.empty(); --left) {
        // Looked up only now: a record removed since the reading began is skipped, a changed one
        // comes with its present value, and one added since isn't among the keys.
        const auto next = records.find(table->unread.back());
        table->unread.pop_back();
        if (next == records.end()) {
            continue;
        }
        board::Record record(size_t{12} + keyLength + valueLength);
        record.U16(0, keyLength).U16(2, valueLength);
        // The inner copy returns the place behind the key, where the value goes. A key of 4 and a
        // value of 10 bytes make a record of 26, with the value at 16.
        std::copy_n(next->second.begin(), valueLength, std::copy_n(next->first.begin(), keyLength, &record[12]));
        table->record(record.data(), name.c_str(), ctx);
    }
    if (table->unread.empty()) {
        table->finish(name.c_str(), ctx);
    } else {
        board::Here().StartTimer(1, false, [=] { GoOn(name, reading); });
    }
}

/// Gives the component all records of a table after the running call, some in each call, in the order of their keys.
void Restore(const std::string &name)
{
    Table *table = Find(name.c_str());
    if (table == nullptr) {
        return;
    }
    table->unread.clear();
    for (const auto &[key, value] : Store().tables[name].records) {
        table->unread.push_back(key);
    }
    // Descending, because GoOn takes keys from the end: 3, 2, 1 is handed over as 1, 2, 3.
    std::ranges::sort(table->unread, std::greater());
    // The number is raised when the call is posted, not when it runs, so an older reading is out
    // of date at once. An empty table still gets `compatible`, with 0, and then `finish`.
    board::Here().Post([name, reading = ++table->readings] {
        if (const Table *read = Find(name.c_str())) {
            read->compatible(name.c_str(), !read->unread.empty(), board::Here().Context());
        }
        GoOn(name, reading);
    });
}

}  // namespace

namespace board {

WarmStore::WarmStore(Instance &instance) : instance(instance) {}

bool WarmStore::Open(const std::string &name)
{
    std::ifstream old(name, std::ios::binary);
    std::string text, table;
    // Only a first line that was read and differs is refused. A missing or empty file passes and
    // adds no records.
    if (std::getline(old, text) && text != FILE_HEAD) {
        return false;
    }
    EntryHead head;
    while (old.read(reinterpret_cast<char *>(&head), sizeof head)) {
        Key key{};
        Value value{};
        table.resize(head.nameLength);
        if (!Read(old, &table, head.nameLength) || !Read(old, &key, head.keyLength) ||
            !Read(old, &value, head.valueLength)) {
            break;  // it was being written when the program ended
        }
        // Entries are applied in the order they were written, so the last one for a key decides.
        Table &read = tables[table];
        read.version = head.version;
        read.keyLength = head.keyLength;
        if (head.isRemoval != 0) {
            read.records.erase(key);
        } else {
            // A removal is written with a value length of 0, so only entries with a value may set
            // the table's.
            read.valueLength = head.valueLength;
            read.records[key] = value;
        }
    }
    path = name;
    // Writing anew at once drops a half-written last entry, which later ones would otherwise
    // follow, and shows whether the path can be written.
    return Rewrite();
}

bool WarmStore::Rewrite()
{
    file.close();
    file.clear();
    // The new file is complete before it takes the old one's name, so a program that ends midway
    // leaves the old file whole. On POSIX systems the open stream stays with the file through the
    // renaming, and later entries are appended to it.
    file.open(path + ".new", std::ios::binary | std::ios::trunc);
    file << FILE_HEAD << '\n';
    for (const auto &[name, table] : tables) {
        for (const auto &[key, value] : table.records) {
            Write(file, name, table, key, &value);
        }
    }
    appended = 0;
    std::error_code error;
    if (file.flush()) {
        std::filesystem::rename(path + ".new", path, error);
    }
    if (error) {
        file.setstate(std::ios::failbit);  // the next change tries again
    }
    return file.good();
}

bool WarmStore::Append(const std::string &table, const Key &key, const Value *value)
{
    // Without a file the change in memory is all there is to do.
    if (path.empty()) {
        return true;
    }
    // After a failure the file may lack entries, so it is written anew from memory. Otherwise that
    // happens when it has grown enough: for a table of 500 records, at the 11,001st entry. The
    // count is that of the whole file, the records are those of the changed table.
    if (!file || ++appended > APPENDED_MIN + 2 * tables[table].records.size()) {
        return Rewrite();
    }
    Write(file, table, tables[table], key, value);
    return file.flush().good();
}

bool WarmStore::Put(const std::string &table, const Key &key, const Value &value)
{
    if (!takesWrites) {
        return false;
    }
    // Memory comes first, because Append may write the whole file from it. When the file fails,
    // the result is false but the record stays changed in memory.
    tables[table].records[key] = value;
    return Append(table, key, &value);
}

bool WarmStore::Remove(const std::string &table, const Key &key)
{
    if (!takesWrites) {
        return false;
    }
    // Removing a key that isn't there succeeds and writes nothing.
    return tables[table].records.erase(key) == 0 || Append(table, key, nullptr);
}

void WarmStore::Prepare(const QMB_BIM_TABLE &registered, uint32_t version)
{
    Table &table = tables[registered.name];
    // A table just made here has version and lengths of 0, so it normally takes the registered
    // ones below; having no records, it needs no new file.
    const bool isOfUse = table.version == version && table.keyLength == registered.keyLength &&
                         table.valueLength == registered.valueLength;
    const bool removesAny = !isOfUse && !table.records.empty();
    if (!isOfUse) {
        table = {version, registered.keyLength, registered.valueLength, {}};
    }
    // Old entries left in the file would come back: at the next Open, one new entry would give its
    // version to the whole table, old records included.
    if (removesAny && !path.empty()) {
        Rewrite();
    }
}

void WarmStore::RefuseWrites()
{
    takesWrites = false;
}

void WarmStore::TakeWrites()
{
    takesWrites = true;
    // Writes are taken from now on, but the component hears of it in a later call. Its callback is
    // looked up then, as it may have ended its use of the store by that time.
    instance.Post([this] {
        const Client &client = instance.Part<Client>();
        if (client.writeable != nullptr) {
            client.writeable(instance.Context());
        }
    });
}

}  // namespace board

uint32_t QMB_BIM_Init(QMB_BIM *store, void (*support)(uint32_t flag, ARP_COMP_CB *ctx),
                      void (*writeable)(ARP_COMP_CB *ctx), ARP_COMP_CB *ctx)
{
    if (board::Refused("QMB_BIM_Init")) {
        return FAILED;
    }
    Client &client = board::Here().Part<Client>();
    // Only noted here; the call of `support` follows the component's construction.
    client.support = support;
    client.writeable = writeable;
    store->own = &client;
    return 0;
}

uint32_t QMB_BIM_RegTable(QMB_BIM *store, const QMB_BIM_TABLE *table, uint32_t version, QMB_BIM_RECORD_PROC record,
                          QMB_BIM_FINISH_PROC finish, QMB_BIM_COMPATIBLE_PROC compatible)
{
    // QMB_BIM_Update and QMB_BIM_Delete rely on this limit when they copy into arrays of fixed
    // size.
    const bool fits =
        table->keyLength <= sizeof QMB_BIM_RECORD::key && table->valueLength <= sizeof QMB_BIM_RECORD::value;
    if (board::Refused("QMB_BIM_RegTable") || store->own == nullptr || !fits) {
        return FAILED;
    }
    Store().Prepare(*table, version);
    board::Here().Part<Client>().tables[table->name] = {*table, record, finish, compatible};
    return 0;
}

uint32_t QMB_BIM_Update(QMB_BIM *store, const char *name, const QMB_BIM_RECORD *record)
{
    const Table *table = Find(name);
    // Lengths must match the registration exactly, since the store keeps one pair of lengths for
    // the whole table.
    if (board::Refused("QMB_BIM_Update") || table == nullptr || record->keyLength != table->table.keyLength ||
        record->valueLength != table->table.valueLength) {
        return FAILED;
    }
    // Zeros fill the rest, so bytes behind the given length never make two equal keys differ.
    // QMB_BIM_Delete must fill its key the same way to find the record.
    WarmStore::Key key{};
    WarmStore::Value value{};
    std::copy_n(record->key, record->keyLength, key.begin());
    std::copy_n(record->value, record->valueLength, value.begin());
    return Store().Put(name, key, value) ? 0 : FAILED;
}

uint32_t QMB_BIM_Delete(QMB_BIM *store, const char *name, const QMB_BIM_KEY *key)
{
    const Table *table = Find(name);
    if (board::Refused("QMB_BIM_Delete") || table == nullptr || key->keyLength != table->table.keyLength) {
        return FAILED;
    }
    WarmStore::Key removed{};
    std::copy_n(key->key, key->keyLength, removed.begin());
    return Store().Remove(name, removed) ? 0 : FAILED;
}

void QMB_BIM_ProcStartWork(QMB_BIM *store)
{
    // Restore only posts, so no callback of the component can change the tables during this loop.
    for (const auto &[name, table] : board::Here().Part<Client>().tables) {
        Restore(name);
    }
}

void QMB_BIM_Query(QMB_BIM *store, const char *name, ARP_COMP_CB *ctx, uint32_t two)
{
    if (name != nullptr) {
        Restore(name);
    }
}

void QMB_BIM_DeInit(QMB_BIM *store)
{
    // Only the component's side is dropped; the records stay in WarmStore for a later
    // registration.
    board::Here().Part<Client>().Forget();
    store->own = nullptr;
}

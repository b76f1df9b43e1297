#include <filesystem>

#include "cmf_board.h"
#include "qmb_board.h"

namespace {

constexpr uint32_t FAILED = 1;
const std::string FILE_HEAD = "warm-restart store 1";
constexpr size_t APPENDED_MIN = 10'000;  // below it a file is never worth writing anew

/// Stands before each entry of the file; table name, key and value follow.
struct EntryHead {
    uint8_t nameLength, keyLength, valueLength, isRemoval;
    uint32_t version;
};

void Write(std::ostream &file, const std::string &name, uint32_t version, const board::Bytes &key,
           const board::Bytes *value)
{
    const board::Bytes none;
    const board::Bytes &bytes = value == nullptr ? none : *value;
    const EntryHead head{static_cast<uint8_t>(name.size()), static_cast<uint8_t>(key.size()),
                         static_cast<uint8_t>(bytes.size()), value == nullptr, version};
    file.write(reinterpret_cast<const char *>(&head), sizeof head);
    file.write(name.data(), name.size());
    file.write(reinterpret_cast<const char *>(key.data()), key.size());
    file.write(reinterpret_cast<const char *>(bytes.data()), bytes.size());
}

template <class T>
bool Read(std::istream &file, T *bytes, size_t length)
{
    bytes->resize(length);
    return static_cast<bool>(file.read(reinterpret_cast<char *>(bytes->data()), length));
}

struct Table {
    QMB_BIM_TABLE table;
    QMB_BIM_RECORD_PROC record;
    QMB_BIM_FINISH_PROC finish;
    QMB_BIM_COMPATIBLE_PROC compatible;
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
                left.push_back("the warm-restart store");
            }
            Forget();
        });
    }

    void Forget()
    {
        support = nullptr;
        writeable = nullptr;
        tables.clear();
    }

    void (*support)(uint32_t flag, ARP_COMP_CB *ctx) = nullptr;
    void (*writeable)(ARP_COMP_CB *ctx) = nullptr;
    std::map<std::string, Table> tables;
};

board::WarmStore &Store()
{
    return board::Here().Part<board::WarmStore>();
}

const Table *Find(const char *name)
{
    const auto &tables = board::Here().Part<Client>().tables;
    const auto table = name == nullptr ? tables.end() : tables.find(name);
    return table == tables.end() ? nullptr : &table->second;
}

/// Gives the component all records of a table, in the order of their keys. It may change the store meanwhile.
void Restore(const std::string &name)
{
    const Table *found = Find(name.c_str());
    if (found == nullptr) {
        return;
    }
    const Table table = *found;
    const auto &stored = Store().tables[name].records;
    const std::map records(stored.begin(), stored.end());
    ARP_COMP_CB *ctx = board::Here().Context();
    table.compatible(name.c_str(), !records.empty(), ctx);
    for (const auto &[key, value] : records) {
        board::Record record;
        record.U16(0, key.size()).U16(2, value.size()).Raw(12, key).Raw(12 + key.size(), value);
        table.record(record.data(), name.c_str(), ctx);
    }
    table.finish(name.c_str(), ctx);
}

}  // namespace

namespace board {

WarmStore::WarmStore(Instance &instance) : instance(instance) {}

bool WarmStore::Open(const std::string &name)
{
    std::ifstream old(name, std::ios::binary);
    std::string text, table;
    if (std::getline(old, text) && text != FILE_HEAD) {
        return false;
    }
    EntryHead head;
    Bytes key, value;
    while (old.read(reinterpret_cast<char *>(&head), sizeof head) && Read(old, &table, head.nameLength) &&
           Read(old, &key, head.keyLength) && Read(old, &value, head.valueLength)) {
        tables[table].version = head.version;
        if (head.isRemoval != 0) {
            tables[table].records.erase(key);
        } else {
            tables[table].records[key] = value;
        }
    }  // an entry that is cut off was being written when the program ended
    path = name;
    return Rewrite();
}

bool WarmStore::Rewrite()
{
    file.close();
    file.clear();
    file.open(path + ".new", std::ios::binary | std::ios::trunc);
    file << FILE_HEAD << '\n';
    for (const auto &[name, table] : tables) {
        for (const auto &[key, value] : table.records) {
            Write(file, name, table.version, key, &value);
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

bool WarmStore::Append(const std::string &table, const Bytes &key, const Bytes *value)
{
    if (path.empty()) {
        return true;
    }
    if (!file || ++appended > APPENDED_MIN + 2 * tables[table].records.size()) {
        return Rewrite();
    }
    Write(file, table, tables[table].version, key, value);
    return file.flush().good();
}

bool WarmStore::Put(const std::string &table, Bytes key, Bytes value)
{
    if (!takesWrites) {
        return false;
    }
    const auto record = tables[table].records.try_emplace(std::move(key)).first;
    record->second = std::move(value);
    return Append(table, record->first, &record->second);
}

bool WarmStore::Remove(const std::string &table, const Bytes &key)
{
    if (!takesWrites) {
        return false;
    }
    return tables[table].records.erase(key) == 0 || Append(table, key, nullptr);
}

void WarmStore::Prepare(const QMB_BIM_TABLE &registered, uint32_t version)
{
    Table &table = tables[registered.name];
    const size_t removed = std::erase_if(table.records, [&](const auto &record) {
        return table.version != version || record.first.size() != registered.keyLength ||
               record.second.size() != registered.valueLength;
    });
    table.version = version;
    if (removed > 0 && !path.empty()) {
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
    client.support = support;
    client.writeable = writeable;
    store->own = &client;
    return 0;
}

uint32_t QMB_BIM_RegTable(QMB_BIM *store, const QMB_BIM_TABLE *table, uint32_t version, QMB_BIM_RECORD_PROC record,
                          QMB_BIM_FINISH_PROC finish, QMB_BIM_COMPATIBLE_PROC compatible)
{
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
    if (board::Refused("QMB_BIM_Update") || table == nullptr || record->keyLength != table->table.keyLength ||
        record->valueLength != table->table.valueLength) {
        return FAILED;
    }
    board::Bytes key(record->key, record->key + record->keyLength);
    board::Bytes value(record->value, record->value + record->valueLength);
    return Store().Put(name, std::move(key), std::move(value)) ? 0 : FAILED;
}

uint32_t QMB_BIM_Delete(QMB_BIM *store, const char *name, const QMB_BIM_KEY *key)
{
    const Table *table = Find(name);
    if (board::Refused("QMB_BIM_Delete") || table == nullptr || key->keyLength != table->table.keyLength) {
        return FAILED;
    }
    return Store().Remove(name, board::Bytes(key->key, key->key + key->keyLength)) ? 0 : FAILED;
}

void QMB_BIM_ProcStartWork(QMB_BIM *store)
{
    for (const auto &[name, table] : board::Here().Part<Client>().tables) {
        board::Here().Post([name = name] { Restore(name); });
    }
}

void QMB_BIM_Query(QMB_BIM *store, const char *name, ARP_COMP_CB *ctx, uint32_t two)
{
    if (Find(name) != nullptr) {
        board::Here().Post([name = std::string(name)] { Restore(name); });
    }
}

void QMB_BIM_DeInit(QMB_BIM *store)
{
    board::Here().Part<Client>().Forget();
    store->own = nullptr;
}

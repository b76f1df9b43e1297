#pragma once

// The component middleware as a test lab or a host program drives it. For configuration and queries see cmf_board.h.
//
//     auto &store = arp.Part<board::WarmStore>();
//     store.Open("/var/lib/arp.store");  // before construction; without a file it lasts as long as the instance
//     store.RefuseWrites();              // updates fail ...
//     store.TakeWrites();                // ... until the component is told that they are taken again

#include <array>
#include <bit>
#include <fstream>
#include <unordered_map>

#include "board.h"
#include "qmb.h"

namespace board {

/// The warm-restart store. Records are restored when the component asks; that it may is told after its construction.
class WarmStore {
public:
    explicit WarmStore(Instance &instance);

    bool supported = true;
    /// Reads the file and keeps it up to date from now on. False: it is another program's, or can't be written.
    bool Open(const std::string &path);
    void RefuseWrites();
    void TakeWrites();

    size_t recordsAtOnce = 500;  // that one call of the component gets; others have their turn between two

    /// Shorter ones end with zeros.
    using Key = std::array<uint8_t, sizeof QMB_BIM_RECORD::key>;
    using Value = std::array<uint8_t, sizeof QMB_BIM_RECORD::value>;
    struct Hash {
        size_t operator()(const Key &key) const noexcept
        {
            return std::bit_cast<uint64_t>(key);
        }
    };
    struct Table {
        uint32_t version = 0;
        uint16_t keyLength = 0, valueLength = 0;  // of all records
        std::unordered_map<Key, Value, Hash> records;
    };
    std::map<std::string, Table> tables;

    // ---- what the component does to it; false when refused or not written to the file

    bool Put(const std::string &table, const Key &key, const Value &value);
    bool Remove(const std::string &table, const Key &key);
    /// Records of another version or with other lengths are of no use any more.
    void Prepare(const QMB_BIM_TABLE &table, uint32_t version);

private:
    bool Append(const std::string &table, const Key &key, const Value *value);
    bool Rewrite();

    Instance &instance;
    bool takesWrites = true;
    std::string path;
    std::ofstream file;
    size_t appended = 0;  // entries since the file was last written anew
};

/// The standby-backup service, whose callbacks run only when asked for here.
class StandbyBackup {
public:
    explicit StandbyBackup(Instance &instance) : instance(instance) {}

    /// Runs a batch backup and tells its end.
    uint32_t RunBatch();
    uint32_t Compare(uint32_t type, const void *element, const Bytes &value);
    uint32_t Restore(uint32_t type, const Bytes &value);

private:
    Instance &instance;
};

/// What management can ask of the component: a change, an action or a query, by its operation.
struct HandledRecord {
    uint32_t classId;
    uint16_t operation, length;
};
std::vector<HandledRecord> HandledRecords(Instance &instance);

/// While it isn't 0 the component opens no socket.
void SetSocketWait(Instance &instance, uint16_t wait);

}  // namespace board

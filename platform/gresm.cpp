#include "gresm.h"

#include <unordered_set>

#include "board.h"

namespace {

constexpr uint32_t REFUSED = 1;

struct Pool {
    uint32_t first, last;
    uint32_t next;  // ids are used in turn, so that a freed one rests for long
    std::unordered_set<uint32_t> taken;
};

/// The pools of one component.
struct Pools {
    explicit Pools(board::Instance &instance)
    {
        instance.AtDestruction([this](std::vector<std::string> &left) {
            left.insert(left.end(), pools.size(), "a pool of ids");
            pools.clear();
        });
    }

    std::map<uint32_t, Pool> pools;
    uint32_t lastHandle = 0;
};

/// Null when there is no such pool, or the call is refused.
Pool *Find(const char *call, uint32_t handle)
{
    auto &pools = board::Here().Part<Pools>().pools;
    const auto found = pools.find(handle);
    return board::Refused(call, handle) || found == pools.end() ? nullptr : &found->second;
}

}  // namespace

uint32_t GRESM_CreatePool(uint32_t first, uint32_t last)
{
    if (board::Refused("GRESM_CreatePool") || first > last) {
        return 0;
    }
    auto &[pools, handle] = board::Here().Part<Pools>();
    pools[++handle] = {first, last, first, {}};
    return handle;
}

void GRESM_DestroyPool(uint32_t pool)
{
    board::Here().Part<Pools>().pools.erase(pool);
}

uint32_t GRESM_AllocOneResID(uint32_t handle, uint32_t *id)
{
    Pool *pool = Find("GRESM_AllocOneResID", handle);
    if (pool == nullptr || pool->taken.size() > uint64_t{pool->last} - pool->first) {
        return REFUSED;
    }
    do {
        *id = pool->next;
        pool->next = *id == pool->last ? pool->first : *id + 1;
    } while (!pool->taken.insert(*id).second);
    return GRESM_ALLOC_OK;
}

uint32_t GRESM_SpecifyAllocOneResID(uint32_t handle, uint32_t id)
{
    Pool *pool = Find("GRESM_SpecifyAllocOneResID", handle);
    const bool isFree = pool != nullptr && id >= pool->first && id <= pool->last && pool->taken.insert(id).second;
    return isFree ? GRESM_SPECIFY_OK : REFUSED;
}

uint32_t GRESM_FreeOneResID(uint32_t handle, uint32_t id)
{
    Pool *pool = Find("GRESM_FreeOneResID", handle);
    return pool != nullptr && pool->taken.erase(id) == 1 ? GRESM_FREE_OK : REFUSED;
}

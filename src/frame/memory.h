#pragma once

// Records from the component's own memory: made zeroed, found or made in trees, and given back.

#include <new>
#include <type_traits>

#include "context.h"
#include "dux.h"
#include "frame/list.h"

/// Zeroed memory from one of the component's handles; null when refused. That is counted in ARP_COMP_CB::memRefused:
/// when the number has grown, some of what was done in between is missing, whatever the functions answered.
[[nodiscard]] void *ARP_MEM_Alloc(ARP_MEM handle, size_t size, ARP_COMP_CB *ctx);

void ARP_MEM_Free(void *memory);

/// Refusals in its scope don't count: only the past is told less well (journals, histories, counters, traces), or
/// somebody else makes up for them.
class ARP_MEM_HARMLESS {
public:
    explicit ARP_MEM_HARMLESS(ARP_COMP_CB *ctx) : ctx_(ctx), before_(ctx->memSpared)
    {
        ctx_->memHarmless++;
    }

    ~ARP_MEM_HARMLESS()
    {
        ctx_->memHarmless--;
    }

    ARP_MEM_HARMLESS(const ARP_MEM_HARMLESS &) = delete;
    ARP_MEM_HARMLESS &operator=(const ARP_MEM_HARMLESS &) = delete;

    /// Whether there were any, for who makes up for them.
    bool HasRefused() const
    {
        return ctx_->memSpared != before_;
    }

private:
    ARP_COMP_CB *const ctx_;
    const uint32_t before_;
};

/// A zeroed record, or null: ARP_New<ARP_PV>(ARP_MEM_IFNET, ctx).
template <class Record>
[[nodiscard]] Record *ARP_New(ARP_MEM handle, ARP_COMP_CB *ctx)
{
    static_assert(std::is_trivially_destructible_v<Record>);
    void *memory = ARP_MEM_Alloc(handle, sizeof(Record), ctx);
    return memory ? new (memory) Record{} : nullptr;
}

/// Gives a record back and forgets it. Unlink it first.
template <class Record>
void ARP_Free(Record *&record)
{
    ARP_MEM_Free(record);
    record = nullptr;
}

/// Takes a record out of its list and gives it back: ARP_LIST_Free<&ARP_PV::ifLink>(list, pv). And all of them.
template <auto Link>
void ARP_LIST_Free(ARP_LIST &list, typename MemberOf<Link>::RecordType &record)
{
    ARP_LIST_Remove(list, record.*Link);
    ARP_MEM_Free(&record);
}

template <auto Link>
void ARP_LIST_FreeAll(ARP_LIST &list)
{
    for (auto &record : ARP_LIST_Each<Link>(list)) {
        ARP_LIST_Free<Link>(list, record);
    }
}

/// The record of a tree with this key, or a new one that has it in `KeyField`; null without memory:
///     ARP_RBT_FindOrNew<MemberTree, &ARP_BD_MEMBER::ifIndex>(bd->members, ifIndex, ARP_MEM_BD, ctx)
template <class Tree, auto KeyField>
auto *ARP_RBT_FindOrNew(DUX_RBT_TREE &tree, const typename MemberOf<KeyField>::LinkType &key, ARP_MEM handle,
                        ARP_COMP_CB *ctx)
{
    return Tree::FindOrAdd(tree, key, [&] {
        auto *record = ARP_New<typename MemberOf<KeyField>::RecordType>(handle, ctx);
        if (record) {
            record->*KeyField = key;
        }
        return record;
    });
}

/// Empties a tree and gives its records back: ARP_RBT_FreeAll<ARP_IFNET_TREE>(tree).
template <class Tree>
void ARP_RBT_FreeAll(DUX_RBT_TREE &tree)
{
    while (auto *record = Tree::First(tree)) {
        Tree::Remove(tree, *record);
        ARP_MEM_Free(record);
    }
}

/// Holds a short-lived block until the end of the scope.
template <class T>
class ARP_Scratch {
public:
    ARP_Scratch(ARP_MEM handle, size_t count, ARP_COMP_CB *ctx)
        : memory_(static_cast<T *>(ARP_MEM_Alloc(handle, count * sizeof(T), ctx)))
    {
        static_assert(std::is_trivial_v<T>);
    }

    ~ARP_Scratch()
    {
        ARP_MEM_Free(memory_);
    }

    ARP_Scratch(const ARP_Scratch &) = delete;
    ARP_Scratch &operator=(const ARP_Scratch &) = delete;

    explicit operator bool() const
    {
        return memory_ != nullptr;
    }

    T *Get() const
    {
        return memory_;
    }

    T &operator[](size_t index) const
    {
        return memory_[index];
    }

private:
    T *memory_;
};

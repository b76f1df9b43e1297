/*
 * Wraps the platform's two allocators and its free behind the component's memory handles, so that
 * zeroing and counting refusals happen in one place.
 */
#include "frame/memory.h"

#include "statistics/arp_bas_stat.h"

void *ARP_MEM_Alloc(ARP_MEM handle, size_t size, ARP_COMP_CB *ctx)
{
    const bool simple = handle == ARP_MEM_HOST_ROUTE || handle == ARP_MEM_TABLE || handle == ARP_MEM_CACHE;
    const uint32_t id = ctx->memHandle[handle];
    void *memory = simple ? ZEL_SimpleAlloc_F(id, size) : ZEL_Malloc_F(id, g_aucZelMemPt[0], size);
    // Inside an ARP_MEM_HARMLESS scope memSpared grows instead; the statistic counts both.
    if (!memory) {
        (ctx->memHarmless == 0 ? ctx->memRefused : ctx->memSpared)++;
        ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MALLOCALL, ctx);
        return nullptr;
    }
    return std::memset(memory, 0, size);
}

void ARP_MEM_Free(void *memory)
{
    if (memory) {
        ZEL_Free_F(memory);
    }
}

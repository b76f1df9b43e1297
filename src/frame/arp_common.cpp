/*
 * Answers what the configured product type supports, and wraps the platform's library loader, its
 * configuration database and a few text and time helpers. The product questions turn a list of
 * types into a bit set and test the type from the context's spec against it. The route-policy
 * library is opened once at init, and its entry points are kept in a block of the context for
 * others to call. The database reader goes from key conditions to a record count, then to a buffer
 * of that size that passes to the caller. Its failures are counted in memRefused, which the
 * configuration replay at start watches.
 */
#include "frame/arp_common.h"

#include <algorithm>
#include <initializer_list>
#include <type_traits>

#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/memory.h"
#include "frame/text.h"
#include "management/arp_bas_cfg.h"
#include "ssp.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t IF_DEFAULT_MAX = 65536;
constexpr uint32_t DB_CONDITIONS_MAX = 20;

/// A set of product types, one bit each.
constexpr uint32_t Products(std::initializer_list<uint32_t> types)
{
    // Each type sets the bit of its own number, so types must be below 32. {2, 24, 25} gives 0x4 |
    // 0x1000000 | 0x2000000 = 0x3000004.
    uint32_t set = 0;
    for (const uint32_t type : types) {
        set |= 1U << type;
    }
    return set;
}

bool IsOneOf(uint32_t products, uint32_t productType)
{
    // The range test comes first because shifting a 32-bit value by 32 or more is undefined; such
    // a type belongs to no set. For 0x3000004 and type 24 the shift leaves 3, whose lowest bit
    // says yes.
    return productType < 32 && (products >> productType & 1);
}

bool IsOneOf(uint32_t products, const ARP_COMP_CB *ctx)
{
    return IsOneOf(products, ctx->spec->productType);
}

constexpr uint32_t QUOR = Products({2, 24, 25});
constexpr uint32_t EVPN = Products({1, 3, 4, 11, 13, 14, 15});

}  // namespace

bool ARP_Common_IsAllQuor(uint32_t productType)
{
    return IsOneOf(QUOR, productType);
}

bool ARP_Common_IsSarnel(const ARP_COMP_CB *ctx)
{
    return IsOneOf(QUOR, ctx);
}

bool ARP_Common_IsRouter(const ARP_COMP_CB *ctx)
{
    // This is QUOR and EVPN together plus type 12. It is written out by hand, so a type added to
    // one of those sets has to be added here too.
    return IsOneOf(Products({1, 2, 3, 4, 11, 12, 13, 14, 15, 24, 25}), ctx);
}

bool ARP_Common_IsSupportVlanMapping(const ARP_COMP_CB *ctx)
{
    // The EVPN set without type 4.
    return IsOneOf(Products({1, 3, 11, 13, 14, 15}), ctx);
}

bool ARP_Common_IsForEVPN(const ARP_COMP_CB *ctx)
{
    return IsOneOf(EVPN, ctx);
}

bool ARP_Common_IsSupportSameIpTbl(const ARP_COMP_CB *ctx)
{
    return IsOneOf(EVPN, ctx);
}

bool ARP_Common_IsWuk(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({1}), ctx);
}

bool ARP_Common_IsZorvik(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({3}), ctx);
}

bool ARP_Common_IsTalmor(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({4, 14}), ctx);
}

bool ARP_Common_IsDC(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({5, 6, 20, 21, 22, 23}), ctx);
}

bool ARP_Common_IsUkt(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({10}), ctx);
}

bool ARP_Common_IsJov(const ARP_COMP_CB *ctx)
{
    // The next two sets are nested in this one: {15} lies in {13, 15}, and that in {11, 13, 15}. A
    // type 15 product therefore answers yes to all three questions.
    return IsOneOf(Products({11, 13, 15}), ctx);
}

bool ARP_Common_IsHask(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({13, 15}), ctx);
}

bool ARP_Common_IsVimo(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({15}), ctx);
}

bool ARP_Common_IsPelgra(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({20}), ctx);
}

bool ARP_Common_IsTovrin(const ARP_COMP_CB *ctx)
{
    return IsOneOf(Products({21}), ctx);
}

uint32_t ARP_COMMON_GetIfDefaultMaxNum(uint32_t, ARP_COMP_CB *ctx)
{
    return ctx->spec->IfLimitSpec == 1 ? ARP_TABLE_GetMaxDynEntryNum(ctx) : IF_DEFAULT_MAX;
}

uintptr_t ARP_COMMON_OpenLibrary(const char *name, uint32_t mode)
{
    const ARP_Text<256> path("%s/%s", ARP_LIBRARY_DIR, name);
    // The loader is called only with a path that starts at the root; anything else counts as a
    // missing library.
    return path.text[0] == '/' ? DUX_DlOpen(path.text, mode) : 0;
}

uint32_t ARP_COMMON_DynSo_Init(ARP_COMP_CB *ctx)
{
    ARP_ROUTE_POLICY_BLOCK &block = *ctx->routePolicy;
    // Cleared before the library is looked for, so that without it every entry is null and can be
    // tested by callers.
    block = {};
    block.library = ARP_COMMON_OpenLibrary("librtp.so", 1);
    if (!block.library) {
        // Still a success: ARP_CORE_PUB_Init gives up the whole start at the first module whose
        // init returns anything else.
        return ARP_RESULT_OK;  // policies are not checked then
    }
    SSP_PatchRestore(block.library);
    // The cast takes its type from the entry itself, so each pointer keeps the signature declared
    // in rtp.h. The reference has to be removed first, as decltype of a reference parameter is a
    // reference type.
    const auto resolve = [&](auto &entry, const char *name) {
        entry = reinterpret_cast<std::remove_reference_t<decltype(entry)>>(DUX_DlSym(block.library, name));
    };
    resolve(block.Initialize, "RTP_Initialize");
    resolve(block.Deinitialize, "RTP_Deinitialize");
    resolve(block.DestroyConfig, "RTP_DestroyConfig");
    resolve(block.CreateConfig, "RTP_CreateConfig");
    resolve(block.UpdateConfig, "RTP_UpdateConfig");
    resolve(block.InitRouteEntry, "RTP_InitRouteEntry");
    resolve(block.CheckRouteByPolicy, "RTP_CheckRouteByPolicy");
    return ARP_RESULT_OK;
}

uint32_t ARP_COMMON_DynSo_DeInit(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;  // the library stays open: VRs that end later still give back what they have of it
}

uint8_t *ARP_COMMON_GetRecFromDB(const ARP_DB_QUERY *query, uint32_t *count, ARP_COMP_CB *ctx)
{
    // With a missing argument the count is not written. Past this test it is 0 on every return of
    // null.
    if (!query || !query->keys || !count) {
        return nullptr;
    }
    *count = 0;
    uint32_t database = 0;
    if (ZEL_GetEnvValue(ZEL_ENV_DATABASE, &database) != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "get env value failed");
        return nullptr;
    }
    const ARP_Scratch<CMF_DB_CONDITIONS> conditions(ARP_MEM_MAIN, 1, ctx);
    if (!conditions) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "alloc condition memory failed");
        return nullptr;
    }
    for (uint32_t i = 0; i < query->keyCount && i < DB_CONDITIONS_MAX; i++) {
        const ARP_DB_KEY &key = query->keys[i];
        CMF_DB_CONDITION &condition = conditions[0].condition[conditions[0].count++];
        // Keys number their fields from 1, conditions from 0.
        condition.field = key.field - 1;
        // A key holds at most 16 bytes, so a larger length must not read beyond its value.
        std::memcpy(condition.value, key.value, std::min<size_t>(key.length, sizeof key.value));
    }
    // Bits 28 to 30 of the class become bits 13 to 15 of the table number, and the low 13 bits
    // stay. Class 0x10000005 gives 0x2000 | 0x5 = 0x2005.
    const uint16_t table = (query->classId >> 15 & 0xE000) | (query->classId & 0x1FFF);
    uint32_t stored = 0;
    uint32_t result = CMF_DBGetRecNum(database, table, conditions.Get(), &stored);
    if (result != 0) {
        // Makes Replay in arp_core.cpp see that something failed, so that it runs the stored
        // configuration again.
        ctx->memRefused++;
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "get no records, Result=%u, AppDBId=0x%x, TableId=0x%x", result, database,
                           table);
        return nullptr;
    }
    // The record count is handed over in 16 bits: without the limit 70000 would turn into 4464.
    stored = std::min(stored, 0xFFFFU);  // what one reading can bring
    const size_t size = size_t{query->recordLength} * stored;
    // No stored records, or records of length 0. This is an ordinary answer and not counted as
    // refused.
    if (size == 0) {
        return nullptr;
    }
    auto *buffer = static_cast<uint8_t *>(ARP_MEM_Alloc(ARP_MEM_MAIN, size, ctx));
    if (!buffer) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "alloc record buffer memory failed");
        return nullptr;
    }
    // Nothing is lost here: both factors are at most 65535, and their product 4294836225 still
    // fits 32 bits.
    const auto bytes = static_cast<uint32_t>(size);
    const CMF_DB_OPTION allFields = {{0xFF}};
    CMF_DB_RECORDS records = {query->recordLength, static_cast<uint16_t>(stored), bytes, bytes, buffer};
    result = CMF_DBSelectAllRec(database, table, conditions.Get(), &allFields, &records);
    if (result != 0 || records.count == 0) {
        // Adds 1 only for a real failure; a successful reading that brought no record ends here
        // too but gives no cause for another replay.
        ctx->memRefused += result != 0;
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "get records failed, Result=%u, AppDBId=0x%x, TableId=0x%x", result,
                           database, table);
        ARP_MEM_Free(buffer);
        return nullptr;
    }
    *count = records.count;
    return buffer;
}

void ARP_COMMON_Ipv6Addr2Str(char *text, uint32_t room, const uint8_t *address)
{
    ARP_TextWriter writer(text, room);
    for (uint32_t i = 0; i < 16; i++) {
        // A colon follows each second byte except the last: 20 01 0d b8 begins as 2001:0db8: and
        // the whole text has 39 characters.
        writer.Add(i % 2 == 1 && i < 15 ? "%02x:" : "%02x", address[i]);
    }
}

char *ARP_Inet_Ntop6(const uint8_t *address, char *text, uint32_t room)
{
    return DUX_Inet_ntoa_b_ipv6(address, text, room);
}

void ARP_Inet_Ntop4(uint32_t address, char *text, uint32_t room)
{
    DUX_IpAddrToStr(address, text, room);
}

uint32_t ARP_LIST_GetListCnt(const ARP_LIST *list)
{
    return list->count;
}

uint32_t ARP_COMMON_TimeCmp(uint32_t start, uint32_t end, uint32_t span)
{
    const uint32_t passed = end >= start ? end - start : 0xFFFFFFFF - start + end;
    // Exactly the span is not yet more: from 10 to 25 with a span of 15 gives 0, from 10 to 26
    // gives 1.
    return passed > span ? 1 : 0;
}

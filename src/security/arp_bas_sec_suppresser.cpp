/*
 * Counts ARP packets and misses per source in windows of about a second and reports when a source
 * exceeds its limit. ARP_PROTOCOL_PRI_SecSuppressArpPkt builds one rule per kind of source and
 * hands it to ARP_SEC_SUPP_ProcSpeedLimit, which finds the VR's data, works out the limit and
 * counts in the source's object. Objects sit in a tree per kind; dynamic ones are also in an aging
 * list that the VRs share and a timer clears from its old end. ARP_SEC_SUPP_Init must run first,
 * because windows are measured with its ticksPerSecond.
 */
#include "security/arp_bas_sec_suppresser.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/drop_codes.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/cpu.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol.h"
#include "security/arp_bas_sec_suppresser_cfg.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_drop.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"
#include "table/lifetime.h"

/// A configured network and its limit.
struct ARP_SEC_SUPP_MASK_RULE {
    ARP_LINK link;
    // A limit of 0 is not stored here: it asks for the rule's removal.
    uint32_t address, mask, limit;
};

struct ARP_SEC_SUPP_MASK_TABLE {
    // Hashed by address alone, so networks with the same address and different masks share a
    // bucket.
    ARP_LIST buckets[512];
};

namespace {

constexpr uint32_t DYNAMIC_MAX = 36'864;  // sources in the component
constexpr uint32_t KIND_MAX = 1'024;      // sources of a kind in a VR
// A run of the timer frees at most 5,000 sources, which bounds its time: a full list of 36,864
// takes eight runs.
constexpr uint32_t AGING_SECONDS = 5, AGED_AT_ONCE = 5'000;

/// One counted source.
struct ARP_SEC_SUPP_OBJ {
    DUX_RBT_NODE node;   // its kind's sources
    ARP_LINK agingLink;  // of a dynamic one
    // Owner of the tree and the counts, so that Release can reach them when a source comes from
    // the aging list.
    ARP_SEC_SUPP_DATA *data;
    uint8_t suppBy;
    bool isStatic;  // configured: keeps its own limit and never ages
    uint8_t key[8];
    // Also the time of the last renewal: AgeSources measures a source's age from it.
    uint32_t windowStart;  // ticks
    uint32_t packets;      // in the window
    uint32_t limit;
    uint32_t lastLog;  // tick; 0: never logged
};

// Only the low word of the tick is used. It wraps, so ticks are compared by their unsigned
// difference: from 0xFFFFFFF6 to 10 it is 20 ticks.
uint32_t Ticks()
{
    uint32_t high = 0, low = 0;
    DUX_TickGet(&high, &low);
    return low;
}

/// Of these there may be more than the device can count.
bool IsLimited(uint32_t suppBy)
{
    // Relies on the order of ARP_SUPP_BY: source IP, destination IP and source MAC come first, and
    // only their numbers are capped.
    return suppBy <= ARP_SUPP_BY_SRC_MAC;
}

uint32_t AddressOf(const uint8_t (&key)[8])
{
    uint32_t address;
    std::memcpy(&address, key, sizeof address);
    return address;
}

// ---- sources

/// Who sends chooses his own address: only the whole key in an order can't be made to take long.
uint64_t NumberOf(const uint8_t (&key)[8])
{
    // All 8 bytes take part, so the bytes after a short source must be zero; otherwise one source
    // would go by several numbers.
    uint64_t number;
    std::memcpy(&number, key, sizeof number);
    return number;
}

uint32_t CompareKey(const ARP_SEC_SUPP_OBJ &object, const uint64_t &number)
{
    return ARP_RBT_CompareValue(NumberOf(object.key), number);
}

using SourceTree = ARP_RBT<&ARP_SEC_SUPP_OBJ::node, CompareKey>;

// Every source is freed through here, which keeps the count, the aging list and the tree in step.
// The links are part of the object, so it is freed last.
void Release(ARP_SEC_SUPP_OBJ *object, ARP_COMP_CB *ctx)
{
    object->data->objectCount[object->suppBy]--;
    ARP_LIST_Remove(ctx->suppresser->dynamicObjects, object->agingLink);
    SourceTree::Remove(object->data->objects[object->suppBy], *object);
    ARP_Free(object);
}

/// A configured source takes the place of the one that was renewed longest ago.
bool ARP_SEC_SUPP_ReleaseOneDynObj(const ARP_SEC_SUPP_DATA &data, uint32_t suppBy, ARP_COMP_CB *ctx)
{
    for (ARP_SEC_SUPP_OBJ &object : ARP_LIST_Each<&ARP_SEC_SUPP_OBJ::agingLink>(ctx->suppresser->dynamicObjects)) {
        // The list mixes VRs and kinds, so the others are passed over. The walk must end after a
        // release, because the loop still stands on the freed object.
        if (object.data == &data && object.suppBy == suppBy) {
            Release(&object, ctx);
            return true;
        }
    }
    return false;
}

// More than a question: for a configured source it may free a dynamic one to make room.
bool ARP_SEC_SUPP_CanAddNewObj(const ARP_SEC_SUPP_DATA &data, uint32_t suppBy, bool isStatic, ARP_COMP_CB *ctx)
{
    if (!IsLimited(suppBy)) {
        return true;
    }
    // The cap for the whole component stops dynamic sources only; a configured one has to fit just
    // the cap of its kind.
    if (!isStatic && ctx->suppresser->dynamicObjects.count >= DYNAMIC_MAX) {
        return false;
    }
    // Eviction is tried only when the kind is full. If one of 1,024 sources is dynamic, a
    // configured source takes its place; if all of them are configured, the new one is refused.
    return data.objectCount[suppBy] < KIND_MAX || (isStatic && ARP_SEC_SUPP_ReleaseOneDynObj(data, suppBy, ctx));
}

/// Starts to count a source that isn't counted yet; null when there is no room for it.
ARP_SEC_SUPP_OBJ *ARP_SEC_SUPP_AddObjToList(ARP_SEC_SUPP_DATA &data, const ARP_SEC_SUPP_OBJ &source, ARP_COMP_CB *ctx)
{
    if (!ARP_SEC_SUPP_CanAddNewObj(data, source.suppBy, source.isStatic, ctx)) {
        return nullptr;
    }
    auto *object = ARP_New<ARP_SEC_SUPP_OBJ>(ARP_MEM_MAIN, ctx);
    if (!object) {
        return nullptr;
    }
    *object = source;
    // The copy has overwritten the node and the link too, so the object may join the tree and the
    // list only after it.
    object->data = &data;
    object->windowStart = Ticks();
    data.objectCount[source.suppBy]++;
    SourceTree::Add(data.objects[source.suppBy], *object, NumberOf(source.key));
    if (!source.isStatic) {
        ARP_LIST_Add(ctx->suppresser->dynamicObjects, object->agingLink);
    }
    return object;
}

// ---- networks of misses

ARP_LIST &BucketOf(ARP_SEC_SUPP_MASK_TABLE &table, uint32_t address)
{
    // Adding the upper bits spreads networks whose low bits are zero: 0x0A010000 goes to bucket 64
    // and 0x0A020000 to bucket 128, while the low nine bits alone would put both in bucket 0.
    return table.buckets[(address + (address >> 10)) % std::size(table.buckets)];
}

ARP_SEC_SUPP_MASK_RULE *FindMaskRule(ARP_SEC_SUPP_MASK_TABLE &table, uint32_t address, uint32_t mask)
{
    for (ARP_SEC_SUPP_MASK_RULE &rule : ARP_LIST_Each<&ARP_SEC_SUPP_MASK_RULE::link>(BucketOf(table, address))) {
        if (rule.address == address && rule.mask == mask) {
            return &rule;
        }
    }
    return nullptr;
}

// Sets the limit of one network, or removes it when the limit is 0. Removing a network that isn't
// there succeeds; the only failure is a lack of memory.
uint32_t ARP_SEC_SUPP_AddOrDelIpMaskCfg(ARP_SEC_SUPP_DATA &data, uint32_t address, uint32_t mask, uint32_t limit,
                                        ARP_COMP_CB *ctx)
{
    if (!data.maskRules) {
        // Made for the first limit but not for a removal, so a VR without networks doesn't pay for
        // 512 buckets.
        data.maskRules = limit ? ARP_New<ARP_SEC_SUPP_MASK_TABLE>(ARP_MEM_MAIN, ctx) : nullptr;
        if (!data.maskRules) {
            return limit ? ARP_RESULT_FAIL : ARP_RESULT_OK;
        }
    }
    ARP_SEC_SUPP_MASK_RULE *rule = FindMaskRule(*data.maskRules, address, mask);
    ARP_LIST &bucket = BucketOf(*data.maskRules, address);
    if (limit == 0) {
        if (rule) {
            ARP_LIST_Free<&ARP_SEC_SUPP_MASK_RULE::link>(bucket, *rule);
        }
        return ARP_RESULT_OK;
    }
    if (!rule) {
        rule = ARP_New<ARP_SEC_SUPP_MASK_RULE>(ARP_MEM_MAIN, ctx);
        if (!rule) {
            return ARP_RESULT_FAIL;
        }
        rule->address = address;
        rule->mask = mask;
        ARP_LIST_Add(bucket, rule->link);
    }
    rule->limit = limit;
    return ARP_RESULT_OK;
}

/// The limit of the smallest configured network that holds the address, or else the usual one.
uint32_t ARP_SEC_SUPP_GetSuppValForIpWithMask(const ARP_SEC_SUPP_DATA &data, uint32_t address, uint32_t usual)
{
    for (uint32_t mask = 0xFFFFFFFF; mask != 0 && data.maskRules; mask <<= 1) {
        if (const ARP_SEC_SUPP_MASK_RULE *rule = FindMaskRule(*data.maskRules, address & mask, mask)) {
            return rule->limit;
        }
    }
    return usual;
}

uint32_t LimitOf(const ARP_SEC_SUPP_RULE &rule, const ARP_SEC_SUPP_DATA &data, ARP_COMP_CB *ctx)
{
    constexpr uint32_t MISS_DEFAULT = 30, WITHOUT_SOURCE = 100;
    const uint32_t usual = data.currentLimit[rule.suppBy];
    // Only misses have networks; packets by source IP and the other kinds take the rate in force
    // as it is.
    if (rule.suppBy != ARP_SUPP_BY_SRC_IP || !data.hasMaskRules) {
        return usual;
    }
    const uint32_t address = AddressOf(rule.key);
    // On one platform address 0 gets 100, but only while the rate in force is exactly 30: a rate
    // of 20 stays 20. A network that holds the address still comes first.
    const bool isWithoutSource = address == 0 && usual == MISS_DEFAULT && ARP_Common_IsPelgra(ctx);
    return ARP_SEC_SUPP_GetSuppValForIpWithMask(data, address, isWithoutSource ? WITHOUT_SOURCE : usual);
}

// ---- logs

/// Each source is logged at most once in the VR's log interval.
bool ARP_SEC_Supp_IsSuppress(ARP_SEC_SUPP_OBJ &object, uint32_t vrId, uint32_t now, ARP_COMP_CB *ctx)
{
    constexpr uint32_t FIXED_INTERVAL = 300;
    const uint32_t interval = ARP_Common_IsSarnel(ctx) ? FIXED_INTERVAL : ARP_VR_GetLogTrapTime(vrId, ctx);
    // An interval of 0 turns these logs off. With 300 seconds at 100 ticks each, 30,000 ticks
    // after the last log is still too early and 30,001 is late enough. The 64-bit product keeps a
    // long interval from overflowing.
    if (interval == 0 ||
        (object.lastLog != 0 && now - object.lastLog <= uint64_t{interval} * ctx->suppresser->ticksPerSecond)) {
        return true;
    }
    // Allowing a log also stamps the object, so the caller has to write it. Tick 0 is stored as 1,
    // since 0 means never logged.
    object.lastLog = std::max(now, 1u);
    return false;
}

// Reached for suppressed events only. VLANs have a log of their own and bridge domains have none;
// the other kinds are logged with interface and addresses.
void ARP_SEC_Supp_RcdLog(ARP_SEC_SUPP_OBJ &object, const ARP_SEC_SUPP_RULE &rule, uint32_t srcIp, uint32_t dstIp,
                         uint32_t now, ARP_COMP_CB *ctx)
{
    if (ARP_SEC_Supp_IsSuppress(object, rule.vrId, now, ctx)) {
        return;
    }
    const bool isMiss = rule.suppFor == ARP_SUPP_FOR_MISS;
    if (rule.suppBy == ARP_SUPP_BY_VLAN) {
        uint16_t vlanId;
        std::memcpy(&vlanId, object.key, sizeof vlanId);
        (isMiss ? ARP_EVENTLOG_MissVlanSpeedLmt : ARP_EVENTLOG_ArpVlanSpeedLmt)(object.limit, vlanId, rule.vrId, ctx);
    } else if (rule.suppBy != ARP_SUPP_BY_BD) {
        const ARP_LOG_SPDLMT_REC record{.ifIndex = rule.ifIndex,
                                        .vrId = rule.vrId,
                                        .vrfIndex = rule.vrfIndex,
                                        .suppressValue = object.limit,
                                        .packetNum = object.packets};
        ARP_EVENTLOG_SpeedLmt(record, isMiss ? "ARP-MISS" : "ARP", srcIp, dstIp, ctx);
    }
}

// ---- counting

/// Counts events of a known source: whether it stays within its limit.
bool CountEvents(ARP_SEC_SUPP_OBJ &object, uint32_t weight, uint32_t now, ARP_COMP_CB *ctx)
{
    // Suppressed events are counted too, but they don't move the window. With a limit of 30 and a
    // weight of 1, the 30th event of a window passes and the 31st doesn't.
    object.packets += weight;
    const uint32_t second = ctx->suppresser->ticksPerSecond, elapsed = now - object.windowStart;
    if (elapsed <= second) {
        return object.packets <= object.limit;
    }
    // The event that opens a window counts as 1 and passes. At 100 ticks a second and with a
    // window from tick 1,000, an event at 1,130 starts the next window at 1,100, but one at 1,170
    // comes more than half a second late and starts it at 1,170.
    object.packets = 1;
    // A source that sends steadily keeps its windows in step.
    object.windowStart = elapsed > second + second / 2 ? now : now - elapsed % second;
    // Moved to the young end when a window opens, not for each event. This keeps the list in order
    // of renewal, which AgeSources and ARP_SEC_SUPP_ReleaseOneDynObj rely on.
    if (!object.isStatic) {
        ARP_LIST &aging = ctx->suppresser->dynamicObjects;
        ARP_LIST_Remove(aging, object.agingLink);
        ARP_LIST_Add(aging, object.agingLink);
    }
    return true;
}

// The timer's job: frees dynamic sources that have opened no window for more than five seconds.
// Configured ones aren't in the list.
void AgeSources(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    uint32_t high, now;
    // A board that isn't primary ages nothing and leaves its sources as they are.
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    ARP_PUB_CpuOverLoadSpeed_Init(ctx);
    // Without a tick there is no age to measure, and now may be unset.
    if (DUX_TickGet(&high, &now) != 0) {
        return;
    }
    const ARP_SEC_SUPP_BLOCK &block = *ctx->suppresser;
    for (uint32_t aged = 0; aged < AGED_AT_ONCE; aged++) {
        auto *oldest = ARP_LIST_First<&ARP_SEC_SUPP_OBJ::agingLink>(block.dynamicObjects);
        // At 100 ticks a second, a source goes when its window began more than 500 ticks ago. The
        // list runs from old to young, so the first source that may stay ends the run.
        if (!oldest || now - oldest->windowStart <= AGING_SECONDS * block.ticksPerSecond) {
            return;
        }
        Release(oldest, ctx);
    }
}

// ---- the data of a VR

void ARP_SEC_SUPP_DestroySuppData(ARP_SEC_SUPP_DATA &data, ARP_COMP_CB *ctx)
{
    // Release also takes dynamic sources off the shared aging list, which would otherwise keep
    // pointing to data that is about to be freed.
    for (uint32_t suppBy = 0; suppBy < ARP_SUPP_BY_COUNT; suppBy++) {
        while (ARP_SEC_SUPP_OBJ *object = SourceTree::First(data.objects[suppBy])) {
            Release(object, ctx);
        }
    }
    if (data.maskRules) {
        for (ARP_LIST &bucket : data.maskRules->buckets) {
            ARP_LIST_FreeAll<&ARP_SEC_SUPP_MASK_RULE::link>(bucket);
        }
        // The pointer isn't cleared, because DestroyVrData frees the data around it straight
        // after.
        ARP_Free(data.maskRules);
    }
}

/// What was told last for a VR or for the board's ports, or else the usual rate.
uint32_t RateOf(uint32_t vrId, ARP_SUPP_FOR suppFor, ARP_SUPP_BY suppBy, uint32_t usual, ARP_COMP_CB *ctx)
{
    using Rates = ARP_SEC_SUPP_RATE_TREE;
    const DUX_RBT_TREE &rates = ctx->suppresser->rates;
    // The lowest keys of two stretches of the tree: the rates of this VR, and those of port
    // groups, whose Vr() is ARP_SUPP_ALL_VRS. Fields left at 0 sort first.
    const ARP_SEC_SUPP_RATE::KEY firstOfVr{suppFor, suppBy, ARP_SUPP_ALL_PORTS, vrId}, firstOfPorts{suppFor, suppBy};
    uint32_t limit = usual, latest = 0;
    for (const ARP_SEC_SUPP_RATE::KEY &first : {firstOfVr, firstOfPorts}) {
        // Rates with the same Vr(), purpose and kind are neighbours, so the walk ends at the first
        // one that differs.
        for (const ARP_SEC_SUPP_RATE *rate = Rates::AtOrAfter(rates, first);
             rate && rate->key.Vr() == first.Vr() && rate->key.suppFor == suppFor && rate->key.suppBy == suppBy;
             rate = Rates::Next(rates, *rate)) {
            // The number decides across both stretches, not how specific a rate is: 20 for the VR,
            // told as number 3, gives way to 50 for a port group, told as number 7, if that group
            // is ours.
            if (rate->number > latest && ARP_SH_CFG_IsRateOurs(rate->key.portGroupId, ctx)) {
                latest = rate->number;
                limit = rate->limit;
            }
        }
    }
    return limit;
}

// Works out the rates for IP addresses and MACs anew. VLANs, ports, bridge domains and the VR as a
// whole get no rate here and are limited through configured sources.
void SetRates(ARP_SEC_SUPP_VR_DATA &vr, ARP_COMP_CB *ctx)
{
    const ARP_SPEC_BLOCK &spec = *ctx->spec;
    const auto set = [&](ARP_SUPP_FOR suppFor, ARP_SUPP_BY suppBy, uint32_t usual) {
        ARP_SEC_SUPP_DATA &data = suppFor == ARP_SUPP_FOR_PACKETS ? vr.packets : vr.misses;
        const uint32_t limit = RateOf(vr.vrId, suppFor, suppBy, usual, ctx);
        data.currentLimit[suppBy] = data.configuredLimit[suppBy] = limit;
        // Switched on here but not off: after the limit has dropped to 0,
        // ARP_SEC_SUPP_ProcSpeedLimit must still reach the tree, to release dynamic sources and to
        // judge configured ones.
        data.isCounted[suppBy] |= limit != 0;
    };
    set(ARP_SUPP_FOR_PACKETS, ARP_SUPP_BY_SRC_IP, spec.SrcSpdLmtForSpec);
    set(ARP_SUPP_FOR_PACKETS, ARP_SUPP_BY_DST_IP, spec.DstSpdLmtForSpec);
    set(ARP_SUPP_FOR_PACKETS, ARP_SUPP_BY_SRC_MAC, 0);
    set(ARP_SUPP_FOR_MISS, ARP_SUPP_BY_SRC_IP, spec.missSpdLmtForSpec);
    set(ARP_SUPP_FOR_MISS, ARP_SUPP_BY_DST_IP, 0);
    set(ARP_SUPP_FOR_MISS, ARP_SUPP_BY_SRC_MAC, 0);
    // Must come last, because the lines above have put the configured limits back in force.
    ARP_CPU_LowerRates(vr, ctx);
}

void DestroyVrData(ARP_SEC_SUPP_VR_DATA *vr, ARP_COMP_CB *ctx)
{
    ARP_SEC_SUPP_DestroySuppData(vr->packets, ctx);
    ARP_SEC_SUPP_DestroySuppData(vr->misses, ctx);
    // The cache may point to this VR, and ARP_SEC_SUPP_GetSuppData would then read freed memory.
    ctx->suppresser->lastHit = nullptr;
    ARP_SEC_SUPP_VR_TREE::Remove(ctx->suppresser->vrData, *vr);
    ARP_Free(vr);
}

/// Stays apart from the question that comes first: it is asked several times for each packet.
[[gnu::noinline]] ARP_SEC_SUPP_VR_DATA *ARP_SEC_SUPP_SearchOrCreateVrData(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_SEC_SUPP_VR_DATA *vr = ARP_SEC_SUPP_VR_TREE::Find(ctx->suppresser->vrData, vrId);
    // Ids from 4,096 on get no data, which bounds the number of VRs that take memory here.
    if (vr || vrId >= ARP_SUPP_VR_COUNT) {
        return vr;
    }
    vr = ARP_New<ARP_SEC_SUPP_VR_DATA>(ARP_MEM_MAIN, ctx);
    if (!vr) {
        return nullptr;
    }
    vr->vrId = vrId;
    vr->misses.hasMaskRules = true;
    vr->misses.isCounted[ARP_SUPP_BY_SRC_IP] = true;  // a network may have a limit of its own
    // Needs vrId to be set, since RateOf looks up the VR's own rates by it.
    SetRates(*vr, ctx);
    ARP_SEC_SUPP_VR_TREE::Add(ctx->suppresser->vrData, *vr, vrId);
    return vr;
}

// Passes a null VR on as null, so the result of a search can be handed in unchecked.
ARP_SEC_SUPP_DATA *DataFor(ARP_SEC_SUPP_VR_DATA *vr, uint32_t suppFor)
{
    if (!vr || (suppFor != ARP_SUPP_FOR_PACKETS && suppFor != ARP_SUPP_FOR_MISS)) {
        return nullptr;
    }
    return suppFor == ARP_SUPP_FOR_PACKETS ? &vr->packets : &vr->misses;
}

/// A VR's data, made when it is missing; null for VR ids from 4096 on or without memory.
ARP_SEC_SUPP_DATA *ARP_SEC_SUPP_GetSuppData(uint32_t vrId, uint32_t suppFor, ARP_COMP_CB *ctx)
{
    // A reference, so the assignment below renews the cache itself. If no data can be made, null
    // stays there and the next call tries again.
    ARP_SEC_SUPP_VR_DATA *&last = ctx->suppresser->lastHit;
    if (!last || last->vrId != vrId) {
        last = ARP_SEC_SUPP_SearchOrCreateVrData(vrId, ctx);
    }
    return DataFor(last, suppFor);
}

// Clears the way for a new limit by releasing the counted sources it covers; a configured source
// loses its old limit this way too.
void ARP_SEC_SUPP_ReleaseConflicSuppObj(const ARP_SEC_SUPP_DATA &data, const ARP_SEC_SUPP_RULE &rule,
                                        const uint8_t (&key)[8], uint32_t mask, ARP_COMP_CB *ctx)
{
    const DUX_RBT_TREE &sources = data.objects[rule.suppBy];
    // Outside the networks of misses, the key names exactly one source and the mask has no effect.
    if (!data.hasMaskRules || rule.suppBy != ARP_SUPP_BY_SRC_IP) {
        if (ARP_SEC_SUPP_OBJ *object = SourceTree::Find(sources, NumberOf(key))) {
            Release(object, ctx);
        }
        return;
    }
    SourceTree::Walk(
        sources, [](const ARP_SEC_SUPP_OBJ &object) { return NumberOf(object.key); },
        [&](ARP_SEC_SUPP_OBJ &object) {
            if (((AddressOf(object.key) ^ AddressOf(key)) & mask) == 0) {
                Release(&object, ctx);
            }
        });
}

/// The source that a rate is kept for: its bytes, then zeros.
struct SuppressionKey {
    uint8_t bytes[sizeof ARP_SEC_SUPP_RULE::key] = {};

    SuppressionKey() = default;

    // Converts implicitly, so a table of sources can name packet fields directly. Taking a
    // reference keeps an array whole: sizeof gives its full size, not that of a pointer.
    template <class Source>
    SuppressionKey(const Source &source)
    {
        static_assert(sizeof source <= sizeof bytes);
        std::memcpy(bytes, &source, sizeof source);
    }
};

/// Whether the packet answers a probe of ours: those of short-lived entries come too often for the usual rates.
bool AnswersShortProbe(const ARP_PKT_HDR *packet, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // The cheap tests come first: the table is searched only for replies on interfaces whose
    // entries are short-lived.
    if (packet->usOpCode != ARP_OP_REPLY || ARP_PKT_IsGratuitous(packet)) {
        return false;
    }
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    if (!ARP_ENTRY_IsShortLife(detect.ArpExpireTime)) {
        return false;
    }
    const ARP_TBL_KEY key{packet->uiSrcIp, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx);
    // The sender needs an entry that is marked short, and the reply must be meant for an address
    // of the interface; otherwise the usual rates apply.
    return entry && (entry->TblControlFlag & ARP_TBL_CONTROL_SHORT) &&
           ARP_POLICY_IsIfIpAddr(ifnet, packet->uiDstIp, ctx);
}

}  // namespace

uint32_t ARP_SEC_SUPP_Init(ARP_COMP_CB *ctx)
{
    constexpr uint32_t USUAL_TICKS = 100;
    ARP_SEC_SUPP_BLOCK &block = *ctx->suppresser;
    const uint32_t ticks = DUX_TickSec2Tick(1);
    // Must not be 0, because CountEvents divides by it to line up a window. It is set before the
    // timer starts, since AgeSources uses it as well.
    block.ticksPerSecond = ticks ? ticks : USUAL_TICKS;
    return ARP_TIMER_PUB_CreateTimer(AGING_SECONDS, AgeSources, 0, 0, ARP_TIMER_PERIODIC, &block.agingTimer, ctx);
}

uint32_t ARP_SEC_SUPP_DeInit(ARP_COMP_CB *ctx)
{
    // The timer goes first, so that no aging run meets lists that are being taken apart.
    ARP_TIMER_PUB_RemoveTimer(&ctx->suppresser->agingTimer, ctx);
    while (ARP_SEC_SUPP_VR_DATA *vr = ARP_SEC_SUPP_VR_TREE::First(ctx->suppresser->vrData)) {
        DestroyVrData(vr, ctx);
    }
    ARP_RBT_FreeAll<ARP_SEC_SUPP_RATE_TREE>(ctx->suppresser->rates);
    return ARP_RESULT_OK;
}

void ARP_SEC_SUPP_ProcSpeedLimit(const ARP_SEC_SUPP_RULE *rule, uint32_t *result, uint32_t srcIp, uint32_t dstIp,
                                 uint32_t weight, ARP_COMP_CB *ctx)
{
    *result = ARP_SUPP_PASS;
    ARP_SEC_SUPP_DATA *data = ARP_SEC_SUPP_GetSuppData(rule->vrId, rule->suppFor, ctx);
    // Events pass when the VR has no data, as with too high an id or without memory. The flag
    // saves a tree search for kinds that have had no limit so far.
    if (!data || !data->isCounted[rule->suppBy]) {
        return;
    }
    uint32_t limit = LimitOf(*rule, *data, ctx);
    uint32_t packets = 1;
    if (ARP_SEC_SUPP_OBJ *object = SourceTree::Find(data->objects[rule->suppBy], NumberOf(rule->key))) {
        // The kind has lost its limit since this source was added. A configured source has a limit
        // of its own and stays.
        if (!object->isStatic && limit == 0) {
            Release(object, ctx);
            return;
        }
        if (!object->isStatic) {
            // Taken over with each event, so that a changed or lowered rate also reaches sources
            // that are already counted.
            object->limit = limit;
        }
        const uint32_t now = Ticks();
        if (!CountEvents(*object, weight, now, ctx)) {
            *result = ARP_SUPP_SUPPRESS;
            ARP_SEC_Supp_RcdLog(*object, *rule, srcIp, dstIp, now, ctx);
        }
        limit = object->limit;
        packets = object->packets;
    } else if (limit == 0) {
        return;
    } else {
        // The first event of a source passes and counts as 1, whatever its weight.
        ARP_SEC_SUPP_OBJ source{.suppBy = rule->suppBy, .packets = 1, .limit = limit};
        std::memcpy(source.key, rule->key, sizeof source.key);
        // The result can be ignored: without room or memory the source stays uncounted and its
        // event passes.
        ARP_SEC_SUPP_AddObjToList(*data, source, ctx);
    }
    ARP_Debug_EventText(rule->ifIndex, 0, rule->vrId, ctx,
                        "Process Speed Limit. SuppForType : %u, SuppByType : %u, SuppVal : %u, SameCnt : %u, SrcIp : "
                        "%s, DstIp : %s.",
                        rule->suppFor, rule->suppBy, limit, packets, ARP_IpText(srcIp).text, ARP_IpText(dstIp).text);
}

bool ARP_SEC_SUPP_IsInForce(uint32_t vrId, uint32_t suppFor, ARP_COMP_CB *ctx)
{
    // Makes the VR's data when it is missing, so that the usual rates hold from the first packet
    // on.
    const ARP_SEC_SUPP_DATA *data = ARP_SEC_SUPP_GetSuppData(vrId, suppFor, ctx);
    if (!data) {
        return false;
    }
    uint32_t some = 0;
    for (uint32_t suppBy = 0; suppBy < ARP_SUPP_BY_COUNT; suppBy++) {
        // Sources are included because a configured one has a limit even where the rate of its
        // kind is 0.
        some |= data->currentLimit[suppBy] | data->objectCount[suppBy];
    }
    return some != 0 || data->maskRules;
}

uint32_t ARP_SEC_SUPP_GET_SameCnt(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // An event elsewhere has no sub-VLANs to reach, and a null interface is treated alike.
    if (!ifnet || ifnet->IfPhyType != ARP_IF_VLANIF) {
        return 0;
    }
    const ARP_VLAN_KEY key{static_cast<uint16_t>(ifnet->IfVlanID), ifnet->VrIndex};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    return vlan && (vlan->VlanAttr & ARP_VLAN_SUPER) ? vlan->subVlans.count : 0;
}

ARP_SEC_SUPP_DATA *ARP_SEC_SUPP_FindSuppData(uint32_t vrId, uint32_t suppFor, ARP_COMP_CB *ctx)
{
    // Only looks: it creates nothing and leaves the cached VR as it is.
    return DataFor(ARP_SEC_SUPP_VR_TREE::Find(ctx->suppresser->vrData, vrId), suppFor);
}

void ARP_SEC_SUPP_DestroySuppDataByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_SEC_SUPP_VR_DATA *vr = ARP_SEC_SUPP_VR_TREE::Find(ctx->suppresser->vrData, vrId)) {
        DestroyVrData(vr, ctx);
    }
}

void ARP_SEC_SUPP_ApplyRates(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_SEC_SUPP_VR_DATA *vr = ARP_SEC_SUPP_VR_TREE::Find(ctx->suppresser->vrData, vrId)) {
        SetRates(*vr, ctx);
    } else if (vrId == ARP_SUPP_ALL_VRS) {
        // ARP_SUPP_ALL_VRS is no valid VR id, so the search above fails and leads here. VRs
        // without data need nothing now: they read the rates when their data is made.
        for (ARP_SEC_SUPP_VR_DATA &each : ARP_RBT_Each<&ARP_SEC_SUPP_VR_DATA::node>(ctx->suppresser->vrData)) {
            SetRates(each, ctx);
        }
    }
}

uint32_t ARP_SEC_SUPP_SetSuppValBySpecifyKey(const ARP_SEC_SUPP_RULE *rule, uint32_t limit, ARP_COMP_CB *ctx)
{
    // A removal must not create data for a VR that has none; it then succeeds below with nothing
    // to do.
    const auto find = limit ? ARP_SEC_SUPP_GetSuppData : ARP_SEC_SUPP_FindSuppData;
    ARP_SEC_SUPP_DATA *data = find(rule->vrId, rule->suppFor, ctx);
    if (!data || rule->suppBy >= ARP_SUPP_BY_COUNT) {
        return limit ? ARP_RESULT_FAIL : ARP_RESULT_OK;
    }
    ARP_SEC_SUPP_OBJ source{.suppBy = rule->suppBy, .isStatic = true, .limit = limit};
    uint32_t mask = 0;
    if (rule->suppBy == ARP_SUPP_BY_SRC_IP) {
        std::memcpy(source.key, rule->key, 4);  // packets name no mask
        // The mask matters only for the networks of misses; for packets, the limit applies to this
        // one address.
        std::memcpy(&mask, rule->key + 4, sizeof mask);
    } else if (rule->suppBy != ARP_SUPP_BY_GLOBAL) {
        // A global rule skips this and keeps the zero key, under which the packet path looks it
        // up.
        std::memcpy(source.key, rule->key, sizeof source.key);
    }
    ARP_SEC_SUPP_OBJ *known = SourceTree::Find(data->objects[rule->suppBy], NumberOf(source.key));
    // A configured source is changed in place and its count starts again. A dynamic one is
    // released below, and a configured one takes its place.
    if (known && known->isStatic && limit != 0) {
        known->limit = limit;  // takes no memory
        known->packets = 0;
        return ARP_RESULT_OK;
    }
    // For sources that are kept in the tree, this is the whole removal when the limit is 0.
    ARP_SEC_SUPP_ReleaseConflicSuppObj(*data, *rule, source.key, mask, ctx);
    // Limits on misses by source IP live in the mask table, so the tree of that kind holds dynamic
    // sources only.
    if (data->hasMaskRules && rule->suppBy == ARP_SUPP_BY_SRC_IP) {
        return ARP_SEC_SUPP_AddOrDelIpMaskCfg(*data, AddressOf(source.key), mask, limit, ctx);
    }
    if (limit == 0) {
        return ARP_RESULT_OK;
    }
    // Needed where the kind has no rate: ARP_SEC_SUPP_ProcSpeedLimit would otherwise return before
    // it looks for this source.
    data->isCounted[rule->suppBy] = true;
    return ARP_SEC_SUPP_AddObjToList(*data, source, ctx) ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

bool ARP_PROTOCOL_PRI_IsNeedToSuppress(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // The mode is tested first, so while it is 0 a packet costs no interface or table lookup here.
    if (ctx->spec->shortExpireMode == 0 || !AnswersShortProbe(packet, ifnet, ctx)) {
        return true;
    }
    ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                        "Process Speed Limit. Current ARP packet doesn't need to suppress, if: %u SrcIp: %s, DstIp: %s",
                        ifnet->IfIndex, ARP_IpText(packet->uiSrcIp).text, ARP_IpText(packet->uiDstIp).text);
    return false;
}

uint32_t ARP_PROTOCOL_PRI_SecSuppressArpPkt(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, const ARP_LINK_INFO *link,
                                            ARP_COMP_CB *ctx)
{
    // Saves the rounds below for a VR that has nothing to limit.
    if (!ARP_SEC_SUPP_IsInForce(ifnet->VrIndex, ARP_SUPP_FOR_PACKETS, ctx)) {
        return ARP_SUPP_PASS;
    }
    ARP_SEC_SUPP_RULE rule{.suppFor = ARP_SUPP_FOR_PACKETS,
                           .vrId = ifnet->VrIndex,
                           .ifIndex = ifnet->IfIndex,
                           .vrfIndex = ifnet->VrfIndex};
    const struct {
        ARP_SUPP_BY by;
        SuppressionKey key;
    } sources[] = {
        {ARP_SUPP_BY_GLOBAL, {}},
        {ARP_SUPP_BY_SRC_IP, packet->uiSrcIp},
        {ARP_SUPP_BY_DST_IP, packet->uiDstIp},
        {ARP_SUPP_BY_SRC_MAC, packet->aucSrcMac},
        {ARP_SUPP_BY_VLAN, link->usPeVid},
        {ARP_SUPP_BY_BD, ARP_LINK_Domain(link)},
    };
    // The first refusal ends the loop: kinds before it have counted the packet, those after it
    // haven't. A source IP over its limit thus uses up the global count, but not the count of its
    // destination.
    for (const auto &source : sources) {
        // A domain of 0 means there is none. Breaking off works because this kind is the last; a
        // kind added after it would be skipped as well.
        if (source.by == ARP_SUPP_BY_BD && ARP_LINK_Domain(link) == 0) {
            break;
        }
        rule.suppBy = source.by;
        std::memcpy(rule.key, source.key.bytes, sizeof rule.key);
        uint32_t verdict = ARP_SUPP_PASS;
        ARP_SEC_SUPP_ProcSpeedLimit(&rule, &verdict, packet->uiSrcIp, packet->uiDstIp, 1, ctx);
        if (verdict != ARP_SUPP_PASS) {
            return verdict;
        }
    }
    return ARP_SUPP_PASS;
}

uint32_t ARP_PROTOCOL_PRI_CheckCurrSecSuppress(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, const ARP_LINK_INFO *link,
                                               ARP_COMP_CB *ctx)
{
    // The verdict has to be stored for this same packet beforehand. Only ARP_SUPP_SUPPRESS drops
    // it and leads to the counters and diagnostics below.
    if (ctx->protocol->CurSuppVerdict != ARP_SUPP_SUPPRESS) {
        return 0;
    }
    ARP_STAT_PKT_DROP_Stat(packet, ifnet, ifnet->VrIndex, ARP_DROP_STAT_SUPPRESSION, ctx);
    ARP_STAT_PKT_SUPP_Stat(packet, ifnet->IfIndex, ifnet->VrIndex, ctx);
    ARP_Debug_Out(ARP_DROP_SPEED_LIMIT, packet, link, ARP_IFNET_GetPktStat(ifnet, ctx), ctx);
    ARP_PADS_BuildExcpNode(ARP_EXCP_PACKET_SUPRESS, ARP_PADS_START, {ifnet->IfIndex, packet->uiSrcIp, packet->uiDstIp},
                           ctx);
    ARP_PADS_AddDiagInfo(link->uiIfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ARP_DIAG_SUPPRESSED, ctx);
    return ARP_DROP_SPEED_LIMIT;
}

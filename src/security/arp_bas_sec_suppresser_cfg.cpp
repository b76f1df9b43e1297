/*
 * Turns configuration records into rate limits. A rate for all sources of a kind is kept in a tree
 * under who told it and for what, and ARP_SEC_SUPP_ApplyRates then lets each VR concerned choose
 * again. A limit for one VLAN, network, MAC, port or whole VR goes through SetOne to
 * ARP_SEC_SUPP_SetSuppValBySpecifyKey instead and isn't kept here. Deletions of that second sort
 * read the same record and set a limit of 0, except that packets of a whole VR return to the
 * product's limit.
 */
#include "security/arp_bas_sec_suppresser_cfg.h"

#include <cstring>
#include <utility>

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "management/arp_bas_cfg.h"
#include "management/arp_bas_deploy_cfg.h"
#include "security/arp_bas_sec_suppresser.h"
#include "table/arp_bas_vr.h"

namespace {

// 1 selects packets; any other value is taken as misses.
uint8_t SuppForOf(uint32_t selector)
{
    return selector == 1 ? ARP_SUPP_FOR_PACKETS : ARP_SUPP_FOR_MISS;
}

// ---- one rate for all sources of a kind

bool ARP_SH_CFG_IsEqual_PortGrpId(uint32_t id, const ARP_COMP_CB *ctx)
{
    for (const ARP_IF_GRP_NODE &group : ARP_LIST_Each<&ARP_IF_GRP_NODE::link>(ctx->deploy->ifGroups)) {
        if (group.portGroupId == id) {
            return true;
        }
    }
    return false;
}

/// Fails for a key or a VR that has no rates.
uint32_t ReadRate(const uint8_t *record, ARP_SEC_SUPP_RATE *told, const ARP_COMP_CB *ctx)
{
    // The record numbers the kinds differently from ARP_SUPP_BY, so the switch translates them:
    // the source IP is 2 here and 0 there.
    constexpr uint32_t USUAL = 0xFFFFFFFF, DESTINATION_IP = 1, SOURCE_IP = 2, SOURCE_MAC = 4;
    // The fields are filled in before anything can fail, because the callers use the device and
    // port group of a refused record too.
    HostReader reader(record, 48);
    *told = {.key = {.suppFor = SuppForOf(reader.U32(0)),
                     .portGroupId = reader.U32(36),
                     .vrId = reader.U32(40),
                     .deviceId = reader.U32(44)},
             .limit = reader.U32(8)};
    switch (reader.U32(4)) {
    case DESTINATION_IP:
        told->key.suppBy = ARP_SUPP_BY_DST_IP;
        // Only here does 0xFFFFFFFF stand for the product's rate; in other cases it is kept as a
        // plain limit.
        if (told->limit == USUAL && told->key.suppFor == ARP_SUPP_FOR_PACKETS) {
            told->limit = ctx->spec->DstSpdLmtForSpec;
        }
        break;
    case SOURCE_IP:
        told->key.suppBy = ARP_SUPP_BY_SRC_IP;
        break;
    case SOURCE_MAC:
        told->key.suppBy = ARP_SUPP_BY_SRC_MAC;
        break;
    default:
        return ARP_RESULT_FAIL;
    }
    // The rate of a port group is for all VRs, so its VR id isn't checked.
    const bool isOfVr = told->key.portGroupId == ARP_SUPP_ALL_PORTS;
    return isOfVr && told->key.vrId >= ARP_SUPP_VR_COUNT ? ARP_RESULT_FAIL : ARP_RESULT_OK;
}

/// Ends a device's rate. A deletion without a device ends those of all, and any ends a rate without one.
void DeleteRate(ARP_SEC_SUPP_RATE::KEY key, ARP_SEC_SUPP_BLOCK &block)
{
    using Rates = ARP_SEC_SUPP_RATE_TREE;
    // Rates are ordered by device last, so with 0 in its place the search starts at the first rate
    // for the same thing.
    const uint32_t deviceId = std::exchange(key.deviceId, 0);
    for (ARP_SEC_SUPP_RATE *rate = Rates::AtOrAfter(block.rates, key), *next; rate; rate = next) {
        ARP_SEC_SUPP_RATE::KEY other = rate->key;
        const uint32_t teller = std::exchange(other.deviceId, 0);
        if (other != key) {
            return;
        }
        // Fetched now, because the rate may be freed below.
        next = Rates::Next(block.rates, *rate);
        // With rates from devices 0, 3 and 5, a deletion by device 3 ends those of 0 and 3, and a
        // deletion without a device ends all three.
        if (teller == deviceId || teller == 0 || deviceId == 0) {
            Rates::Remove(block.rates, *rate);
            ARP_Free(rate);
        }
    }
}

void NoteDevice(const char *what, uint32_t deviceId, ARP_COMP_CB *ctx)
{
    if (ctx->blackBox->BlackBoxMode != ARP_BB_DISABLE) {
        // The id is printed as a signed number: 0xFFFFFFFF appears as -1.
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s devid=%d", what, static_cast<int32_t>(deviceId));
    }
}

// ---- the rate of one source

template <class Source>
uint32_t SetOne(uint32_t selector, uint32_t suppBy, uint32_t vrId, const Source &source, uint32_t limit,
                ARP_COMP_CB *ctx)
{
    // The key starts as zeros, so a source shorter than 8 bytes is padded the way the lookups
    // expect.
    ARP_SEC_SUPP_RULE rule{.suppFor = SuppForOf(selector), .suppBy = static_cast<uint8_t>(suppBy), .vrId = vrId};
    static_assert(sizeof source <= sizeof rule.key);
    std::memcpy(rule.key, &source, sizeof source);
    return ARP_SEC_SUPP_SetSuppValBySpecifyKey(&rule, limit, ctx);
}

// The base is built first, so the fields can read through it as they are initialized. Byte 10
// isn't read, and the VR id at 11 isn't aligned.
struct VlanRate : HostReader {
    explicit VlanRate(const uint8_t *record) : HostReader(record, 15) {}

    uint32_t selector = U32(0);
    uint16_t vlanId = U16(4);
    uint32_t limit = U32(6), vrId = U32(11);
};

struct NetworkRate : HostReader {
    explicit NetworkRate(const uint8_t *record) : HostReader(record, 20) {}

    uint32_t selector = U32(0);
    // Copied into the key as one piece, in the order in which ARP_SEC_SUPP_SetSuppValBySpecifyKey
    // takes address and mask apart.
    uint32_t network[2] = {U32(4), U32(8)};  // address and mask
    uint32_t limit = U32(12), vrId = U32(16);
};

struct MacRate : HostReader {
    explicit MacRate(const uint8_t *record) : HostReader(record, 18) {}

    uint32_t selector = U32(0);
    ARP_MAC mac = Mac(4);
    uint32_t limit = U32(10), vrId = U32(14);
};

struct PortRate : HostReader {
    explicit PortRate(const uint8_t *record) : HostReader(record, 66) {}

    // Only the first 16 of the record's 66 bytes are used.
    uint32_t vrId = U32(0), ifIndex = U32(4), selector = U32(8), limit = U32(12);
};

struct GlobalRate : HostReader {
    explicit GlobalRate(const uint8_t *record) : HostReader(record, 16) {}

    // Bytes 8 to 11 are passed over.
    uint32_t selector = U32(0), vrId = U32(4), limit = U32(12);
};

uint32_t SetVlan(const VlanRate &told, uint32_t limit, ARP_COMP_CB *ctx)
{
    return SetOne(told.selector, ARP_SUPP_BY_VLAN, told.vrId, told.vlanId, limit, ctx);
}

uint32_t SetNetwork(const NetworkRate &told, uint32_t limit, ARP_COMP_CB *ctx)
{
    return SetOne(told.selector, ARP_SUPP_BY_SRC_IP, told.vrId, told.network, limit, ctx);
}

uint32_t SetMac(const MacRate &told, uint32_t limit, ARP_COMP_CB *ctx)
{
    return SetOne(told.selector, ARP_SUPP_BY_SRC_MAC, told.vrId, told.mac, limit, ctx);
}

uint32_t SetPort(const PortRate &told, uint32_t limit, ARP_COMP_CB *ctx)
{
    return SetOne(told.selector, ARP_SUPP_BY_PORT, told.vrId, told.ifIndex, limit, ctx);
}

uint32_t SetAll(uint32_t selector, uint32_t vrId, uint32_t limit, ARP_COMP_CB *ctx)
{
    // There is no source to name, so one zero byte yields the zero key that stands for the whole
    // VR.
    return SetOne(selector, ARP_SUPP_BY_GLOBAL, vrId, uint8_t{}, limit, ctx);
}

}  // namespace

bool ARP_SH_CFG_IsRateOurs(uint32_t portGroupId, ARP_COMP_CB *ctx)
{
    // A port group's rate concerns a board that has the group. A rate for a whole VR concerns the
    // mainboard, or a board for which ARP_Common_IsDC holds.
    return ARP_SH_CFG_IsEqual_PortGrpId(portGroupId, ctx) ||
           (portGroupId == ARP_SUPP_ALL_PORTS && (ARP_Partner_IsMainboard(ctx) || ARP_Common_IsDC(ctx)));
}

uint32_t ARP_SH_CFG_Create_ArpSpeedLimit(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_SEC_SUPP_RATE told;
    const uint32_t result = ReadRate(record, &told, ctx);
    NoteDevice("create", told.key.deviceId, ctx);
    if (result != ARP_RESULT_OK) {
        // A bad record is an error only where its rate is ours; elsewhere it is passed over and
        // reported as done.
        return ARP_SH_CFG_IsRateOurs(told.key.portGroupId, ctx) ? result : ARP_RESULT_OK;
    }
    ARP_SEC_SUPP_BLOCK &block = *ctx->suppresser;
    // Rates for port groups of other boards are stored as well; RateOf asks whether a rate is ours
    // whenever it chooses.
    ARP_SEC_SUPP_RATE *rate = ARP_SEC_SUPP_RATE_TREE::FindOrAdd(block.rates, told.key, [&] {
        auto *added = ARP_New<ARP_SEC_SUPP_RATE>(ARP_MEM_MAIN, ctx);
        if (added) {
            *added = told;
        }
        return added;
    });
    if (!rate) {
        return ARP_RESULT_FAIL;
    }
    rate->limit = told.limit;
    // Telling a known rate again makes it the newest, so it wins over those told in between.
    rate->number = ++block.rateNumber;
    ARP_SEC_SUPP_ApplyRates(told.key.Vr(), ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_ArpSpeedLimit(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_SEC_SUPP_RATE told;
    const uint32_t result = ReadRate(record, &told, ctx);
    NoteDevice("delete", told.key.deviceId, ctx);
    if (result != ARP_RESULT_OK) {
        return ARP_SH_CFG_IsRateOurs(told.key.portGroupId, ctx) ? result : ARP_RESULT_OK;
    }
    // After this the newest rate that is left takes over, or the usual one if there is none.
    // Deleting an unknown rate succeeds.
    DeleteRate(told.key, *ctx->suppresser);
    ARP_SEC_SUPP_ApplyRates(told.key.Vr(), ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_VlanSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VlanRate told(record);
    return SetVlan(told, told.limit, ctx);
}

uint32_t ARP_SH_CFG_Delete_VlanSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    // The 0 removes the limit, whatever limit the record carries.
    return SetVlan(VlanRate(record), 0, ctx);
}

uint32_t ARP_SH_CFG_Create_IpSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const NetworkRate told(record);
    return SetNetwork(told, told.limit, ctx);
}

uint32_t ARP_SH_CFG_Delete_IpSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetNetwork(NetworkRate(record), 0, ctx);
}

uint32_t ARP_SH_CFG_Create_MacSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const MacRate told(record);
    return SetMac(told, told.limit, ctx);
}

uint32_t ARP_SH_CFG_Delete_MacSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetMac(MacRate(record), 0, ctx);
}

uint32_t ARP_SH_CFG_Create_GlobalSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const GlobalRate told(record);
    return SetAll(told.selector, told.vrId, told.limit, ctx);
}

uint32_t ARP_SH_CFG_Delete_GlobalSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const GlobalRate told(record);
    // Without data there is nothing to reset, and setting the packets' limit below could create
    // some.
    if (!ARP_SEC_SUPP_FindSuppData(told.vrId, SuppForOf(told.selector), ctx)) {
        return ARP_RESULT_OK;
    }
    if (SuppForOf(told.selector) == ARP_SUPP_FOR_PACKETS) {
        // Packets go back to the product's global limit, which may itself be 0 and then leaves
        // none.
        return SetAll(told.selector, told.vrId, ctx->spec->GlobalSpeedLimit, ctx);
    }
    // If the VR itself is gone, its data for packets goes too, not just this limit on misses.
    if (!ARP_VR_GetVrNode(told.vrId, ctx)) {
        ARP_SEC_SUPP_DestroySuppDataByVr(told.vrId, ctx);
        return ARP_RESULT_OK;
    }
    return SetAll(told.selector, told.vrId, 0, ctx);
}

uint32_t ARP_SH_CFG_Create_PortSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const PortRate told(record);
    // As with the other single limits, a limit other than 0 makes the VR's data if needed and
    // fails for VR ids from 4,096 on.
    return SetPort(told, told.limit, ctx);
}

uint32_t ARP_SH_CFG_Delete_PortSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetPort(PortRate(record), 0, ctx);
}

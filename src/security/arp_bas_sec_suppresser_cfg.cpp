#include "security/arp_bas_sec_suppresser_cfg.h"

#include <cstring>
#include <initializer_list>

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_common.h"
#include "frame/wire.h"
#include "management/arp_bas_cfg.h"
#include "management/arp_bas_deploy_cfg.h"
#include "security/arp_bas_sec_suppresser.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t NONE = 0xFFFFFFFF;

uint8_t SuppForOf(uint32_t selector)
{
    return selector == 1 ? ARP_SUPP_FOR_PACKETS : ARP_SUPP_FOR_MISS;
}

// ---- one rate for all sources of a kind

struct SpeedLimit {
    uint8_t suppFor, suppBy;
    uint32_t limit, portGroupId, vrId, deviceId;
};

uint32_t ARP_SH_CFG_IsEqual_PortGrpId(uint32_t id, const ARP_COMP_CB *ctx)
{
    for (const ARP_IF_GRP_NODE &group : ARP_LIST_Each<&ARP_IF_GRP_NODE::link>(ctx->deploy->ifGroups)) {
        if (group.portGroupId == id) {
            return 1;
        }
    }
    return 0;
}

/// Whether a rate is for this board: it names a group of the board's ports, or none on a board that serves them all.
bool AppliesHere(uint32_t portGroupId, ARP_COMP_CB *ctx)
{
    return ARP_SH_CFG_IsEqual_PortGrpId(portGroupId, ctx) != 0 ||
           (portGroupId == NONE && (ARP_Partner_IsMainboard(ctx) != 0 || ARP_Common_IsDC(ctx) != 0));
}

uint32_t ReadSpeedLimit(const uint8_t *record, SpeedLimit *told)
{
    constexpr uint32_t DESTINATION_IP = 1, SOURCE_IP = 2, SOURCE_MAC = 4;
    HostReader reader(record, 48);
    *told = {.suppFor = SuppForOf(reader.U32(0)),
             .limit = reader.U32(8),
             .portGroupId = reader.U32(36),
             .vrId = reader.U32(40),
             .deviceId = reader.U32(44)};
    switch (reader.U32(4)) {
    case DESTINATION_IP:
        told->suppBy = ARP_SUPP_BY_DST_IP;
        return ARP_RESULT_OK;
    case SOURCE_IP:
        told->suppBy = ARP_SUPP_BY_SRC_IP;
        return ARP_RESULT_OK;
    case SOURCE_MAC:
        told->suppBy = ARP_SUPP_BY_SRC_MAC;
        return ARP_RESULT_OK;
    }
    return ARP_RESULT_FAIL;
}

uint32_t ARP_SH_CFG_Delete_GetDefault(uint32_t suppFor, uint32_t suppBy, const ARP_COMP_CB *ctx)
{
    const ARP_SPEC_BLOCK &spec = *ctx->spec;
    if (suppFor == ARP_SUPP_FOR_MISS) {
        return suppBy == ARP_SUPP_BY_SRC_IP ? spec.missSpdLmtForSpec : 0;
    }
    return suppBy == ARP_SUPP_BY_DST_IP   ? spec.DstSpdLmtForSpec
           : suppBy == ARP_SUPP_BY_SRC_IP ? spec.SrcSpdLmtForSpec
                                          : 0;
}

uint32_t Apply(const SpeedLimit &told, uint32_t limit, ARP_COMP_CB *ctx)
{
    return told.portGroupId == NONE ? ARP_SEC_SUPP_SetSuppValByGlobal(told.vrId, told.suppFor, told.suppBy, limit, ctx)
                                    : ARP_SEC_SUPP_SetSuppValBySlot(told.suppFor, told.suppBy, limit, ctx);
}

/// Two devices may configure the rates together.
void RememberDevice(uint32_t deviceId, ARP_SEC_SUPP_BLOCK &block)
{
    if (deviceId == block.Devid0 || deviceId == block.Devid1) {
        return;
    }
    if (block.Devid0 == 0) {
        block.Devid0 = deviceId;
    } else if (block.Devid1 == 0) {
        block.Devid1 = deviceId;
    }
}

/// Whether no other device holds on to the rates.
bool ForgetDevice(uint32_t deviceId, ARP_SEC_SUPP_BLOCK &block)
{
    if (deviceId == 0) {
        return true;
    }
    for (uint32_t *id : {&block.Devid0, &block.Devid1}) {
        *id = *id == deviceId ? 0 : *id;
    }
    return block.Devid0 == 0 && block.Devid1 == 0;
}

void NoteDevice(const char *what, uint32_t deviceId, ARP_COMP_CB *ctx)
{
    if (ctx->blackBox->BlackBoxMode != ARP_BB_DISABLE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s devid=%d", what, static_cast<int32_t>(deviceId));
    }
}

// ---- the rate of one source

template <class Source>
uint32_t SetOne(uint32_t selector, uint32_t suppBy, uint32_t vrId, const Source &source, uint32_t limit,
                ARP_COMP_CB *ctx)
{
    ARP_SEC_SUPP_RULE rule{.suppFor = SuppForOf(selector), .suppBy = static_cast<uint8_t>(suppBy), .vrId = vrId};
    static_assert(sizeof source <= sizeof rule.key);
    std::memcpy(rule.key, &source, sizeof source);
    return ARP_SEC_SUPP_SetSuppValBySpecifyKey(&rule, limit, ctx);
}

uint32_t SetVlan(const uint8_t *record, bool isSet, ARP_COMP_CB *ctx)
{
    HostReader told(record, 15);
    return SetOne(told.U32(0), ARP_SUPP_BY_VLAN, told.U32(11), told.U16(4), isSet ? told.U32(6) : 0, ctx);
}

uint32_t SetNetwork(const uint8_t *record, bool isSet, ARP_COMP_CB *ctx)
{
    HostReader told(record, 20);
    const uint32_t network[] = {told.U32(4), told.U32(8)};
    return SetOne(told.U32(0), ARP_SUPP_BY_SRC_IP, told.U32(16), network, isSet ? told.U32(12) : 0, ctx);
}

uint32_t SetMac(const uint8_t *record, bool isSet, ARP_COMP_CB *ctx)
{
    HostReader told(record, 18);
    return SetOne(told.U32(0), ARP_SUPP_BY_SRC_MAC, told.U32(14), told.Mac(4), isSet ? told.U32(10) : 0, ctx);
}

uint32_t SetPort(const uint8_t *record, bool isSet, ARP_COMP_CB *ctx)
{
    HostReader told(record, 66);
    return SetOne(told.U32(8), ARP_SUPP_BY_PORT, told.U32(0), told.U32(4), isSet ? told.U32(12) : 0, ctx);
}

uint32_t SetAll(uint32_t selector, uint32_t vrId, uint32_t limit, ARP_COMP_CB *ctx)
{
    return SetOne(selector, ARP_SUPP_BY_GLOBAL, vrId, uint8_t{}, limit, ctx);
}

}  // namespace

uint32_t ARP_SH_CFG_Create_ArpSpeedLimit(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    SpeedLimit told;
    const uint32_t result = ReadSpeedLimit(record, &told);
    NoteDevice("create", told.deviceId, ctx);
    if (!AppliesHere(told.portGroupId, ctx)) {
        return ARP_RESULT_OK;
    }
    if (result != ARP_RESULT_OK) {
        return result;
    }
    RememberDevice(told.deviceId, *ctx->suppresser);
    const bool isDefault =
        told.limit == NONE && told.suppFor == ARP_SUPP_FOR_PACKETS && told.suppBy == ARP_SUPP_BY_DST_IP;
    return Apply(told, isDefault ? ctx->spec->DstSpdLmtForSpec : told.limit, ctx);
}

uint32_t ARP_SH_CFG_Delete_ArpSpeedLimit(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    SpeedLimit told;
    const uint32_t result = ReadSpeedLimit(record, &told);
    NoteDevice("delete", told.deviceId, ctx);
    if (!AppliesHere(told.portGroupId, ctx)) {
        return ARP_RESULT_OK;
    }
    if (result != ARP_RESULT_OK || !ForgetDevice(told.deviceId, *ctx->suppresser)) {
        return result;
    }
    return Apply(told, ARP_SH_CFG_Delete_GetDefault(told.suppFor, told.suppBy, ctx), ctx);
}

uint32_t ARP_SH_CFG_Create_VlanSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetVlan(record, true, ctx);
}

uint32_t ARP_SH_CFG_Delete_VlanSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetVlan(record, false, ctx);
}

uint32_t ARP_SH_CFG_Create_IpSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetNetwork(record, true, ctx);
}

uint32_t ARP_SH_CFG_Delete_IpSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetNetwork(record, false, ctx);
}

uint32_t ARP_SH_CFG_Create_MacSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetMac(record, true, ctx);
}

uint32_t ARP_SH_CFG_Delete_MacSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetMac(record, false, ctx);
}

uint32_t ARP_SH_CFG_Create_GlobalSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 16);
    return SetAll(told.U32(0), told.U32(4), told.U32(12), ctx);
}

uint32_t ARP_SH_CFG_Delete_GlobalSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 16);
    const uint32_t selector = told.U32(0), vrId = told.U32(4);
    if (!ARP_SEC_SUPP_FindSuppData(vrId, SuppForOf(selector), ctx)) {
        return ARP_RESULT_OK;
    }
    if (SuppForOf(selector) == ARP_SUPP_FOR_PACKETS) {
        return SetAll(selector, vrId, ctx->spec->GlobalSpeedLimit, ctx);
    }
    if (!ARP_VR_GetVrNode(vrId, ctx)) {
        ARP_SEC_SUPP_DestroySuppDataByVr(vrId, ctx);
        return ARP_RESULT_OK;
    }
    return SetAll(selector, vrId, 0, ctx);
}

uint32_t ARP_SH_CFG_Create_PortSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetPort(record, true, ctx);
}

uint32_t ARP_SH_CFG_Delete_PortSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetPort(record, false, ctx);
}

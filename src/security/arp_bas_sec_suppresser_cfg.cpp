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

bool ARP_SH_CFG_IsEqual_PortGrpId(uint32_t id, const ARP_COMP_CB *ctx)
{
    for (const ARP_IF_GRP_NODE &group : ARP_LIST_Each<&ARP_IF_GRP_NODE::link>(ctx->deploy->ifGroups)) {
        if (group.portGroupId == id) {
            return true;
        }
    }
    return false;
}

/// Whether a rate is for this board: it names a group of the board's ports, or none on a board that serves them all.
bool AppliesHere(uint32_t portGroupId, ARP_COMP_CB *ctx)
{
    return ARP_SH_CFG_IsEqual_PortGrpId(portGroupId, ctx) ||
           (portGroupId == NONE && (ARP_Partner_IsMainboard(ctx) || ARP_Common_IsDC(ctx)));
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

struct VlanRate : HostReader {
    explicit VlanRate(const uint8_t *record) : HostReader(record, 15) {}

    uint32_t selector = U32(0);
    uint16_t vlanId = U16(4);
    uint32_t limit = U32(6), vrId = U32(11);
};

struct NetworkRate : HostReader {
    explicit NetworkRate(const uint8_t *record) : HostReader(record, 20) {}

    uint32_t selector = U32(0);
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

    uint32_t vrId = U32(0), ifIndex = U32(4), selector = U32(8), limit = U32(12);
};

struct GlobalRate : HostReader {
    explicit GlobalRate(const uint8_t *record) : HostReader(record, 16) {}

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
    return Apply(told, ARP_SEC_SUPP_GetDefault(told.suppFor, told.suppBy, ctx), ctx);
}

uint32_t ARP_SH_CFG_Create_VlanSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VlanRate told(record);
    return SetVlan(told, told.limit, ctx);
}

uint32_t ARP_SH_CFG_Delete_VlanSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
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
    if (!ARP_SEC_SUPP_FindSuppData(told.vrId, SuppForOf(told.selector), ctx)) {
        return ARP_RESULT_OK;
    }
    if (SuppForOf(told.selector) == ARP_SUPP_FOR_PACKETS) {
        return SetAll(told.selector, told.vrId, ctx->spec->GlobalSpeedLimit, ctx);
    }
    if (!ARP_VR_GetVrNode(told.vrId, ctx)) {
        ARP_SEC_SUPP_DestroySuppDataByVr(told.vrId, ctx);
        return ARP_RESULT_OK;
    }
    return SetAll(told.selector, told.vrId, 0, ctx);
}

uint32_t ARP_SH_CFG_Create_PortSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const PortRate told(record);
    return SetPort(told, told.limit, ctx);
}

uint32_t ARP_SH_CFG_Delete_PortSuppress(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetPort(PortRate(record), 0, ctx);
}

#include "security/arp_bas_inspectcfg.h"

#include "frame/arp_bas_partner.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "security/arp_bas_inspect.h"

namespace {

/// Whether any of these port/VLANs, of a VLAN or of a port, is trusted.
template <class Memberships>
bool HasTrusted(const Memberships &memberships)
{
    for (const ARP_PV &pv : memberships) {
        if (pv.servType & ARP_PORT_TRUSTED) {
            return true;
        }
    }
    return false;
}

/// A port that is trusted in one VLAN: {VR, port, VLAN}.
struct TrustedMember : HostReader {
    explicit TrustedMember(const uint8_t *record) : HostReader(record, 10) {}

    ARP_VLAN_KEY vlan = {U16(8), U32(0)};
    ARP_PV_KEY pv = {U32(4), U16(8)};
};

struct TrustedPort : HostReader {
    explicit TrustedPort(const uint8_t *record) : HostReader(record, 12) {}

    uint32_t ifIndex = U32(0), vrId = U32(4), isTrusted = U32(8);
};

struct Inspection : HostReader {
    explicit Inspection(const uint8_t *record) : HostReader(record, 16) {}

    ARP_VLAN_KEY vlan = {U16(4), U32(0)};
    uint16_t checkItems = U16(6);
    bool dai = U32(8) != 0, eai = U32(12) != 0;
};

}  // namespace

uint32_t ARP_INSPECT_CFG_Create_InspectVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    const Inspection told(record);
    ARP_VLAN_NODE *vlan = ARP_VLAN_AddVlanByAttr(&told.vlan, ARP_VLAN_INSPECTION, ctx);
    if (vlan && !vlan->inspect) {
        vlan->inspect = ARP_New<ARP_INSPECT_VLAN_DATA>(ARP_MEM_SECURITY, ctx);
    }
    if (!vlan || !vlan->inspect) {
        return ARP_RESULT_FAIL;
    }
    *vlan->inspect = {
        .daiEnable = told.dai, .eaiEnable = told.eai, .checkItems = static_cast<uint8_t>(told.checkItems)};
    return ARP_RESULT_OK;
}

uint32_t ARP_INSPECT_CFG_Delete_InspectVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const ARP_VLAN_KEY key = Inspection(record).vlan;
    ARP_VLAN_NODE *vlan = ARP_Partner_IsMainboard(ctx) ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    if (vlan) {
        ARP_INSPECT_Disable(vlan, ctx);
        ARP_VLAN_DelVlanByAttr(&key, ARP_VLAN_INSPECTION, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_INSPECT_CFG_Create_DhcpTrIntf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
{
    const TrustedPort told(record);
    if (told.isTrusted == 0) {
        return ARP_INSPECT_CFG_Delete_DhcpTrIntf(ctx, record, message);
    }
    if (!ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    ARP_IFNET *port = ARP_IFNET_NeedPort(told.ifIndex, told.vrId, ARP_PORT_FOR_TRUST, ctx);
    if (!port) {
        return ARP_RESULT_FAIL;
    }
    port->IfServType |= ARP_PORT_TRUSTED;
    return ARP_RESULT_OK;
}

uint32_t ARP_INSPECT_CFG_Delete_DhcpTrIntf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_IFNET *port =
        ARP_Partner_IsMainboard(ctx) ? ARP_IFNET_GetIfByIfIndex(TrustedPort(record).ifIndex, ctx) : nullptr;
    if (port) {
        port->IfServType &= static_cast<uint8_t>(~ARP_PORT_TRUSTED);
        ARP_IFNET_ReleasePort(port, ARP_PORT_FOR_TRUST, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_INSPECT_CFG_Create_DhcpVlanTr(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    const TrustedMember member(record);
    if (!ARP_IFNET_NeedPort(member.pv.ifIndex, member.vlan.vrId, ARP_PORT_FOR_VLAN_TRUST, ctx) ||
        !ARP_VLAN_AddVlanByAttr(&member.vlan, ARP_VLAN_TRUSTED_PORT, ctx)) {
        return ARP_RESULT_OK;
    }
    if (ARP_PV *pv = ARP_PV_SearchOrCreatePV(&member.pv, ctx)) {
        pv->servType |= ARP_PORT_TRUSTED;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_INSPECT_CFG_Delete_DhcpVlanTr(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    const TrustedMember member(record);
    if (ARP_PV *pv = ARP_PV_GetPV(&member.pv, ctx)) {
        pv->servType &= static_cast<uint8_t>(~ARP_PORT_TRUSTED);
        ARP_PV_ReleaseSetting(pv, ctx);
    }
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&member.vlan, ctx);
    if (vlan && !HasTrusted(ARP_LIST_Each<&ARP_PV::vlanLink>(vlan->pvs))) {
        ARP_VLAN_DelVlanByAttr(&member.vlan, ARP_VLAN_TRUSTED_PORT, ctx);
    }
    ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(member.pv.ifIndex, ctx);
    if (port && !HasTrusted(ARP_RBT_Each<&ARP_PV::node>(port->pvs))) {
        ARP_IFNET_ReleasePort(port, ARP_PORT_FOR_VLAN_TRUST, ctx);
    }
    return ARP_RESULT_OK;
}

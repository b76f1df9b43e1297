#include "security/arp_bas_mffcfg.h"

#include <algorithm>
#include <optional>

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/restore.h"
#include "management/setting_classes.h"
#include "security/arp_bas_mff.h"
#include "security/vlan_hosts_query.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint8_t SERVER_VLAN_FIELD = 1;  // of the stored servers

using VlanRecord = std::array<uint8_t, 104>;
using Gateways = ARP_MFF_GATEWAYS;

/// The VLAN when it has MAC-forced forwarding.
ARP_VLAN_NODE *FindVlan(const ARP_VLAN_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    return vlan && vlan->mff ? vlan : nullptr;
}

// ---- records of settings, read once

struct ForcedVlan : HostReader {
    explicit ForcedVlan(const uint8_t *record) : HostReader(record, 32) {}

    ARP_VLAN_KEY vlan = {U16(4), U32(0)};
    uint32_t detectsGateways = U32(12), passesUserProbes = U32(16), ignoresDynamic = U32(20), mostUsers = U32(24);
    uint32_t gateway = U32(28);
};

struct ForcedPort : HostReader {
    explicit ForcedPort(const uint8_t *record) : HostReader(record, 12) {}

    uint32_t ifIndex = U32(0), vrId = U32(4), roles = U32(8);
};

struct Server : HostReader {
    explicit Server(const uint8_t *record) : HostReader(record, 12) {}

    ARP_VLAN_KEY vlan = {U16(4), U32(0)};
    uint32_t ipAddr = U32(8);
};

// ---- displays

/// One record a server, by address; one without any when there is none.
void ShowSettings(CMF_QUERY *query, const ARP_VLAN_NODE *vlan)
{
    const ARP_MFF_VLAN_DATA &data = *vlan->mff;
    std::array<uint32_t, ARP_MFF_SERVERS> servers;
    const auto last = std::copy_if(std::begin(data.ServerIp), std::end(data.ServerIp), servers.begin(),
                                   [](uint32_t server) { return server != 0; });
    std::sort(servers.begin(), last);
    auto count = static_cast<uint32_t>(last - servers.begin());
    if (count == 0) {
        servers[count++] = 0;
    }
    ARP_QRY_Page<uint32_t> page(query, ARP_QUERY_FORCED_VLANS);
    for (uint32_t i = page.from; i < count; i++) {
        ARP_QRY_Record<104> record;
        record.At(4).U32(vlan->VlanID).U32(servers[i]).U32(data.StaticGateway);
        record.At(92)
            .U32((data.GWayDetectEn ? 0x1u : 0) | (data.UsrDetectTransEn ? 0x2u : 0) | (data.LearnDynUsrDis ? 0x4u : 0))
            .U32(data.MaxUserNum);
        if (!page.Show(record.bytes, i, i + 1)) {
            return;
        }
    }
}

/// Static gateways, and then the others.
void ShowGateways(CMF_QUERY *query, const ARP_MFF_VLAN_DATA &data)
{
    struct Place {
        uint32_t ipAddr, isDynamic;
    };
    ARP_QRY_Page<Place> page(query, ARP_QUERY_FORCED_VLANS);
    Place last = page.from;
    for (const uint32_t isDynamic : {0u, 1u}) {
        for (const ARP_MFF_GW &gateway : Gateways(isDynamic ? data.dynamicGateways : data.staticGateways)) {
            const bool wasShown = isDynamic < page.from.isDynamic ||
                                  (isDynamic == page.from.isDynamic && gateway.GwayIp <= page.from.ipAddr) ||
                                  (isDynamic && ARP_MFF_SearchGateWay(gateway.GwayIp, data.staticGateways));
            if (wasShown) {
                continue;
            }
            ARP_QRY_Record<104> record;
            record.At(12).U32(gateway.GwayIp).Mac(gateway.MacAddr);
            const Place next = {gateway.GwayIp, isDynamic};
            if (!page.Show(record.bytes, last, next)) {
                return;
            }
            last = next;
        }
    }
}

std::optional<VlanRecord> HostRecord(uint32_t ipAddr, uint32_t gatewayIp, const ARP_MAC &mac, uint8_t kind,
                                     uint32_t port)
{
    ARP_QRY_Record<104> record;
    record.At(8).U32(ipAddr).U32(gatewayIp).Mac(mac);
    record.At(39).U8(kind);
    record.At(88).U32(port);
    return record.bytes;
}

enum HOST_KIND : uint8_t { DHCP_USER = 1, SNOOPED = 2 };

struct HostsPlace {
    uint32_t ipAddr;
    uint8_t list;
    uint8_t zeros[3];

    static constexpr uint8_t USERS = DHCP_USER, HOSTS = SNOOPED;
};

void ShowHosts(CMF_QUERY *query, const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    const uint32_t staticGateway = vlan->mff->StaticGateway;
    ARP_VLAN_ShowHosts<HostsPlace>(
        query, ARP_QUERY_FORCED_VLANS, vlan, ARP_SNP_MFF,
        [&](const ARP_USER_DYN_L2_USR &user) {
            return HostRecord(user.ipAddr, user.activeGateway ? user.activeGateway : staticGateway, user.outer.mac,
                              DHCP_USER, user.outer.portIfIndex);
        },
        [&](const ARP_SNP_HOST &host) {
            return HostRecord(host.ipAddr, staticGateway, host.mac, SNOOPED, host.portIfIndex);
        },
        ctx);
}

}  // namespace

uint32_t ARP_MFF_CFG_Create_MffVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const ForcedVlan told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    if (ARP_MFF_Enable(&told.vlan, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    if (!ctx->RecoveryFlag) {
        ARP_SH_CFG_RestoreByField(ARP_SETTING_MFF_SERVER, SERVER_VLAN_FIELD, told.vlan.vlanId, ctx);
    }
    ARP_VLAN_NODE *vlan = FindVlan(told.vlan, ctx);
    ARP_MFF_GatewayDetect_Enable(vlan, told.detectsGateways, ctx);
    vlan->mff->UsrDetectTransEn = told.passesUserProbes != 0;
    ARP_MFF_LearnDynUser_Enable(vlan, told.ignoresDynamic, ctx);
    ARP_MFF_SetStaticGateway(vlan, told.gateway, ctx);
    vlan->mff->MaxUserNum = told.mostUsers;
    return 0;
}

uint32_t ARP_MFF_CFG_Delete_MffVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const ARP_VLAN_KEY key = ForcedVlan(record).vlan;
    ARP_VLAN_NODE *vlan = ARP_Partner_IsMainboard(ctx) ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    if (vlan) {
        ARP_MFF_Disable(vlan, ctx);
        ARP_VLAN_DelVlanByAttr(&key, ARP_VLAN_MFF, ctx);
    }
    return 0;
}

uint32_t ARP_MFF_CFG_Create_MffPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const ForcedPort told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    const auto roles = static_cast<uint8_t>(told.roles);
    ARP_IFNET *port = ARP_IFNET_NeedPort(told.ifIndex, told.vrId, ARP_PORT_FOR_MFF, ctx);
    if (!port) {
        return ARP_RESULT_FAIL;
    }
    port->IfServType &= static_cast<uint8_t>(~(ARP_PORT_MFF_NETWORK | ARP_PORT_MFF_ISOLATED));
    port->IfServType |= roles;
    if (roles != ARP_PORT_MFF_NETWORK) {
        return 0;
    }
    for (const ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(port->pvs)) {
        if (pv.vlan) {
            ARP_SNP_DeleteHostUnderPort(pv.vlan, port->IfIndex, ctx);  // no users sit behind it
            ARP_MFF_ProcPVAdd(port->IfIndex, pv.key.vlanId, ctx);
        }
    }
    return 0;
}

uint32_t ARP_MFF_CFG_Delete_MffPort(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_IFNET *port =
        ARP_Partner_IsMainboard(ctx) ? ARP_IFNET_GetIfByIfIndex(ForcedPort(record).ifIndex, ctx) : nullptr;
    if (port) {
        port->IfServType &= static_cast<uint8_t>(~(ARP_PORT_MFF_NETWORK | ARP_PORT_MFF_ISOLATED));
        ARP_IFNET_ReleasePort(port, ARP_PORT_FOR_MFF, ctx);
    }
    return 0;
}

uint32_t ARP_MFF_CFG_Create_MffServer(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Server told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&told.vlan, ctx);
    if (vlan && vlan->mff) {
        ARP_MFF_CreateServer(vlan, told.ipAddr, ctx);
    } else {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP MFF] get vlan %sfailed, vlan = %u serverIP = 0x%x",
                           vlan ? "mff " : "", told.vlan.vlanId, told.ipAddr);
    }
    return 0;
}

uint32_t ARP_MFF_CFG_Delete_MffServer(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Server told(record);
    ARP_VLAN_NODE *vlan = ARP_Partner_IsMainboard(ctx) ? FindVlan(told.vlan, ctx) : nullptr;
    if (vlan) {
        ARP_MFF_DeleteServer(vlan, told.ipAddr, ctx);
    }
    return 0;
}

uint32_t ARP_MFF_CFG_ProcGetMffPort(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    struct Place {
        uint16_t vlanId, zero;
        uint32_t port;
    };
    uint32_t vrId = 0, roles = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &vrId, sizeof vrId}, {4, &roles, sizeof roles}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return 0;
    }
    ARP_QRY_Page<Place> page(query, ARP_QUERY_FORCED_PORTS);
    Place last = page.from;
    for (ARP_VLAN_NODE *vlan = ARP_VLAN_TREE::AtOrAfter(vr->vlans, last.vlanId); vlan;
         vlan = ARP_VLAN_TREE::Next(vr->vlans, *vlan)) {
        if (!vlan->mff) {
            continue;
        }
        for (const ARP_PV &pv : ARP_LIST_Each<&ARP_PV::vlanLink>(vlan->pvs)) {
            const uint32_t port = pv.key.ifIndex;
            const bool wasShown = vlan->VlanID == page.from.vlanId && port <= page.from.port;
            if (wasShown || !(ARP_IFNET_GetIfServerType(port, ctx) & roles)) {
                continue;
            }
            ARP_QRY_Record<64> record;
            record.At(4).U32(vlan->VlanID);
            record.At(60).U32(port);
            const Place next = {vlan->VlanID, 0, port};
            if (!page.Show(record.bytes, last, next)) {
                return 0;
            }
            last = next;
        }
    }
    return 0;
}

uint32_t ARP_MFF_CFG_ProcGetMffVlan(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    enum : uint8_t { BASIC = 1, GATEWAYS = 2, HOSTS = 3 };
    ARP_VLAN_KEY key{};
    uint8_t kind = 0;
    const ARP_QRY_CONDITION conditions[] = {
        {1, &key.vrId, sizeof key.vrId}, {2, &key.vlanId, sizeof key.vlanId}, {8, &kind, sizeof kind}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_VLAN_NODE *vlan = FindVlan(key, ctx);
    if (!vlan) {
        return 0;
    }
    if (kind <= BASIC) {
        ShowSettings(query, vlan);
    } else if (kind == GATEWAYS) {
        ShowGateways(query, *vlan->mff);
    } else if (kind == HOSTS) {
        ShowHosts(query, vlan, ctx);
    }
    return 0;
}

uint32_t ARP_MFF_CFG_ResetUser(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return ARP_VLAN_ResetHosts(record, ctx);
}

#include "security/arp_bas_mff.h"

#include <initializer_list>

#include "backup/arp_svr_ha_mff.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_bas_timer.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "security/mff_packets.h"
#include "security/vlan_forwarding.h"
#include "statistics/arp_bas_log.h"

namespace {

constexpr uint32_t MAX_USERS = 32'768;
constexpr uint32_t SNOOPING_AGE = 900;
constexpr uint32_t PROBES_AT_ONCE = 500, CYCLE_SECONDS = 30, PROBE_PAUSE = 5;  // seconds

using Gateways = ARP_MFF_GATEWAYS;

struct MacKey {
    ARP_MAC mac;
    const ARP_MFF_GW *gateway;  // tells two with the same MAC apart; null: before all of them
};

uint32_t CompareMac(const ARP_MFF_GW &gateway, const MacKey &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(gateway.MacAddr, key.mac),
        ARP_RBT_CompareValue(reinterpret_cast<uintptr_t>(&gateway), reinterpret_cast<uintptr_t>(key.gateway)));
}

uint32_t CompareTrace(const ARP_MFF_GMAC_TRACE &trace, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(trace.GwayIp, ipAddr);
}

using MacTree = ARP_RBT<&ARP_MFF_GW::macNode, CompareMac>;
using TraceTree = ARP_RBT<&ARP_MFF_GMAC_TRACE::node, CompareTrace>;

bool IsResolved(const ARP_MFF_GW &gateway)
{
    return gateway.Ifindex != 0;
}

void Lower(uint32_t &count)
{
    count -= count != 0;
}

// ---- gateways

/// One more needs the gateway. What the other tree knows of it holds here too.
ARP_MFF_GW *ARP_MFF_CreateGateWay(ARP_MFF_VLAN_DATA &data, DUX_RBT_TREE &tree, const DUX_RBT_TREE &other,
                                  uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_MFF_GW *gateway = ARP_RBT_FindOrNew<ARP_MFF_GW_TREE, &ARP_MFF_GW::GwayIp>(tree, ipAddr, ARP_MEM_SECURITY, ctx);
    if (!gateway) {
        return nullptr;
    }
    const ARP_MFF_GW *twin = ARP_MFF_SearchGateWay(ipAddr, other);
    if (!IsResolved(*gateway) && twin) {
        ARP_MFF_Locate(data, *gateway, twin->MacAddr, twin->Ifindex);
    }
    gateway->UserCnt++;
    return gateway;
}

ARP_MFF_GW *ARP_MFF_CreateStaticGateWay(ARP_MFF_VLAN_DATA &data, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    return ARP_MFF_CreateGateWay(data, data.staticGateways, data.dynamicGateways, ipAddr, ctx);
}

ARP_MFF_GW *ARP_MFF_CreateDynGateWay(ARP_MFF_VLAN_DATA &data, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    return ARP_MFF_CreateGateWay(data, data.dynamicGateways, data.staticGateways, ipAddr, ctx);
}

bool ARP_MFF_IsVlanGMac(const ARP_MFF_VLAN_DATA *data, const ARP_MAC &mac)
{
    const ARP_MFF_GW *gateway = MacTree::AtOrAfter(data->gatewayMacs, {mac, nullptr});
    return gateway && gateway->MacAddr == mac;
}

/// Gives the forwarding engines a new gateway MAC, and takes an old one from them that no gateway has any more.
void ARP_MFF_DownGMacRenewToFes(const ARP_VLAN_NODE *vlan, const ARP_MAC &newMac, const ARP_MAC &oldMac,
                                ARP_COMP_CB *ctx)
{
    ARP_GMAC_ITEM item = {.VrId = vlan->VrId, .VlanId = vlan->VlanID, .mac = newMac};
    if (!newMac.IsZero()) {
        ARP_MFF_CACHE_DispatchGMac(&item, ARP_BUFF_ADD, ctx);
    }
    if (!oldMac.IsZero() && !ARP_MFF_IsVlanGMac(vlan->mff, oldMac)) {
        item.mac = oldMac;
        ARP_MFF_CACHE_DispatchGMac(&item, ARP_BUFF_DELETE, ctx);
    }
}

/// Notes a gateway's change of MAC; the first few are logged, and then one an hour.
void ARP_MFF_NoteGMacRenew(const ARP_VLAN_NODE *vlan, const ARP_MFF_GW &gateway, const ARP_MAC &oldMac,
                           ARP_COMP_CB *ctx)
{
    constexpr uint32_t ALL_LOGGED = 5, LOG_PAUSE = 3600;
    ARP_MFF_GMAC_TRACE *trace = TraceTree::Find(vlan->mff->traceIndex, gateway.GwayIp);
    if (!trace) {
        trace = ARP_New<ARP_MFF_GMAC_TRACE>(ARP_MEM_SECURITY, ctx);
        if (!trace) {
            return;
        }
        trace->GwayIp = gateway.GwayIp;
        ARP_LIST_Add(vlan->mff->macTraces, trace->link);
        TraceTree::Add(vlan->mff->traceIndex, *trace, trace->GwayIp);
    }
    trace->ChangeNum++;
    trace->OldGwayMac = oldMac;
    trace->NewGwayMac = gateway.MacAddr;
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (trace->ChangeNum <= ALL_LOGGED || now - trace->LastLogTime >= LOG_PAUSE) {
        ARP_EVENTLOG_MacTrace(gateway.GwayIp, oldMac, gateway.MacAddr, vlan->VlanID, vlan->VrId, ctx);
        trace->LastLogTime = now;
    }
}

/// One fewer needs the gateway; without any it is forgotten.
void ARP_MFF_DeleteGateWayRef(ARP_VLAN_NODE *vlan, DUX_RBT_TREE &tree, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_MFF_GW *gateway = ARP_MFF_SearchGateWay(ipAddr, tree);
    if (!gateway || --gateway->UserCnt != 0) {
        return;
    }
    const ARP_MAC mac = gateway->MacAddr;
    MacTree::Remove(vlan->mff->gatewayMacs, *gateway);
    ARP_MFF_GW_TREE::Remove(tree, *gateway);
    ARP_Free(gateway);
    ARP_MFF_DownGMacRenewToFes(vlan, {}, mac, ctx);
    if (ARP_MFF_GMAC_TRACE *trace = TraceTree::Find(vlan->mff->traceIndex, ipAddr)) {
        TraceTree::Remove(vlan->mff->traceIndex, *trace);
        ARP_LIST_Free<&ARP_MFF_GMAC_TRACE::link>(vlan->mff->macTraces, *trace);
    }
}

void ARP_MFF_DeleteStaticGateWay(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_MFF_DeleteGateWayRef(vlan, vlan->mff->staticGateways, ipAddr, ctx);
}

void ARP_MFF_ProcGatewayRenew(ARP_VLAN_NODE *vlan, const ARP_MFF_GW &gateway, const ARP_MAC &oldMac, ARP_COMP_CB *ctx)
{
    if (gateway.MacAddr == oldMac) {
        return;
    }
    ARP_MFF_DownGMacRenewToFes(vlan, gateway.MacAddr, oldMac, ctx);
    ARP_PKT_HDR announcement;
    ARP_PACKET_Build(&announcement, ARP_OP_REQUEST, gateway.GwayIp, gateway.GwayIp, {}, gateway.MacAddr);
    ARP_SNP_BroadCastArpPkt(ARP_SNP_AS_TOLD, vlan, &announcement, gateway.Ifindex, ARP_NO_FLOW, ctx);
    if (!oldMac.IsZero()) {
        ARP_MFF_NoteGMacRenew(vlan, gateway, oldMac, ctx);
    }
}

// ---- asking for gateways

/// Asks for a gateway in the name of a user.
void ARP_MFF_ProcGatewayDetect(ARP_VLAN_NODE *vlan, ARP_MFF_GW *gateway, uint32_t userIp, const ARP_MAC &userMac,
                               ARP_COMP_CB *ctx)
{
    ARP_PKT_HDR request;
    ARP_PACKET_Build(&request, ARP_OP_REQUEST, gateway->GwayIp, userIp, {}, userMac);
    if (ARP_MFF_SendToNetworkPorts(vlan, &request, ctx) != 0) {
        gateway->DetectTime = ARP_TIMER_PUB_GetCurSecond();
    }
}

/// Some user of a static gateway: a snooped host, or else a user who was told of no gateway.
void ProbeStatic(ARP_VLAN_NODE *vlan, ARP_MFF_GW &gateway, ARP_COMP_CB *ctx)
{
    if (const ARP_SNP_HOST *host = ARP_SNP_GetFirstHost(vlan, ARP_SNP_MFF)) {
        ARP_MFF_ProcGatewayDetect(vlan, &gateway, host->ipAddr, host->mac, ctx);
    } else if (const auto *user = ARP_USER_GetFirstValidUsrWithoutGw(vlan->VrId, vlan->VlanID, ctx)) {
        ARP_MFF_ProcGatewayDetect(vlan, &gateway, user->ipAddr, user->outer.mac, ctx);
    }
}

void ProbeDynamic(ARP_VLAN_NODE *vlan, ARP_MFF_GW &gateway, ARP_COMP_CB *ctx)
{
    if (const auto *user = ARP_USER_GetFirstUsrReferToGw(vlan->VrId, vlan->VlanID, gateway.GwayIp, ctx)) {
        ARP_MFF_ProcGatewayDetect(vlan, &gateway, user->ipAddr, user->inner.mac, ctx);
    }
}

void ProbeForUser(ARP_VLAN_NODE *vlan, ARP_MFF_GW *gateway, const ARP_USER_DYN_L2_USR *user, ARP_COMP_CB *ctx)
{
    if (gateway && user && user->outer.mac != ARP_MAC_BROADCAST) {
        ARP_MFF_ProbeUnresolved(vlan, gateway, user->ipAddr, user->outer.mac, ctx);
    }
}

void ResetCycle(ARP_MFF_VLAN_DATA &data)
{
    data.detectCursor = 0;
    data.batchCount = 0;
}

void ARP_MFF_GatewayDetectTimerProc(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx);

void ContinueIn(uint32_t seconds, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_LocalTwl_SetTimer(seconds, ARP_MFF_GatewayDetectTimerProc, reinterpret_cast<uintptr_t>(vlan), 0,
                                    ARP_TIMER_ONCE, &vlan->mff->GwayDetectTimer, ctx);
}

/// Asks for every gateway, some hundred a second; with detection on, again and again.
void ARP_MFF_GatewayDetectByVlan(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    ARP_MFF_VLAN_DATA &data = *vlan->mff;
    if (data.detectCursor == 0) {
        for (ARP_MFF_GW &gateway : Gateways(data.staticGateways)) {
            ProbeStatic(vlan, gateway, ctx);
        }
    }
    uint32_t probes = 0;
    for (ARP_MFF_GW *gateway = ARP_MFF_GW_TREE::After(data.dynamicGateways, data.detectCursor); gateway;
         gateway = ARP_MFF_GW_TREE::Next(data.dynamicGateways, *gateway)) {
        if (probes++ == PROBES_AT_ONCE) {
            data.batchCount++;
            ContinueIn(1, vlan, ctx);
            return;
        }
        ProbeDynamic(vlan, *gateway, ctx);
        data.detectCursor = gateway->GwayIp;
    }
    if (data.GWayDetectEn) {
        ContinueIn(data.batchCount < CYCLE_SECONDS ? CYCLE_SECONDS - data.batchCount : 1, vlan, ctx);
    }
    ResetCycle(data);
}

void ARP_MFF_GatewayDetectTimerProc(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *vlan = reinterpret_cast<ARP_VLAN_NODE *>(argument);
    ARP_MFF_GatewayDetectByVlan(vlan, ctx);
}

void StopCycle(ARP_MFF_VLAN_DATA &data, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&data.GwayDetectTimer, ctx);
    ResetCycle(data);
}

void ARP_MFF_GatewayDetectCallBack(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    StopCycle(*vlan->mff, ctx);
    ARP_MFF_GatewayDetectByVlan(vlan, ctx);
}

/// Users without a gateway of their own are snooped for the static one.
void ARP_MFF_OpenSnpIfNeeded(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (vlan->mff->LearnDynUsrDis || vlan->mff->StaticGateway == 0) {
        return;
    }
    if (!ARP_SNP_IsFor(vlan, ARP_SNP_MFF)) {
        ARP_SNP_DeleteHostUnderPort(vlan, 0, ctx);  // another service snooped hosts of the network, too
    }
    ARP_SNP_Enable(vlan, ARP_SNP_MFF, SNOOPING_AGE, false, ctx);
}

/// The gateways that a user was told of, in their order.
template <class Step>
void ForEachGateway(const ARP_USER_DYN_L2_USR *user, Step step)
{
    for (uint32_t i = 0; user->gateways && i < ARP_USER_GATEWAYS && user->gateways[i] != 0; i++) {
        step(user->gateways[i]);
    }
}

}  // namespace

uint32_t ARP_MFF_Enable(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = ARP_VLAN_AddVlanByAttr(key, ARP_VLAN_MFF, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    if (vlan->mff) {
        return 0;
    }
    vlan->mff = ARP_New<ARP_MFF_VLAN_DATA>(ARP_MEM_SECURITY, ctx);
    if (!vlan->mff) {
        return ARP_RESULT_FAIL;
    }
    vlan->mff->MffEnable = 1;
    ARP_USER_IterVlanUsrToProc(vlan, ARP_MFF_LoadStaticUser, ctx);
    return 0;
}

void ARP_MFF_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (!vlan->mff) {
        return;
    }
    ARP_MFF_DeleteStaticGateWay(vlan, vlan->mff->StaticGateway, ctx);
    for (const uint32_t server : vlan->mff->ServerIp) {
        ARP_MFF_DeleteStaticGateWay(vlan, server, ctx);
    }
    ARP_USER_IterVlanUsrToProc(vlan, ARP_MFF_UnLoadStaticUser, ctx);
    StopCycle(*vlan->mff, ctx);
    ARP_SNP_Disable(vlan, ARP_SNP_MFF, ctx);
    vlan->DbgFlag = 0;
    ARP_RBT_FreeAll<ARP_MFF_GW_TREE>(vlan->mff->staticGateways);
    ARP_RBT_FreeAll<ARP_MFF_GW_TREE>(vlan->mff->dynamicGateways);
    ARP_LIST_FreeAll<&ARP_MFF_GMAC_TRACE::link>(vlan->mff->macTraces);
    ARP_Free(vlan->mff);
}

void ARP_MFF_GatewayDetect_Enable(ARP_VLAN_NODE *vlan, uint32_t on, ARP_COMP_CB *ctx)
{
    ARP_MFF_VLAN_DATA &data = *vlan->mff;
    data.GWayDetectEn = on != 0;
    if (!on) {
        StopCycle(data, ctx);
    } else if (!data.GwayDetectTimer.Running()) {
        ARP_MFF_GatewayDetectCallBack(vlan, ctx);
    }
}

void ARP_MFF_LearnDynUser_Enable(ARP_VLAN_NODE *vlan, uint32_t disabled, ARP_COMP_CB *ctx)
{
    vlan->mff->LearnDynUsrDis = disabled != 0;
    if (disabled) {
        ARP_SNP_Disable(vlan, ARP_SNP_MFF, ctx);
    } else {
        ARP_MFF_OpenSnpIfNeeded(vlan, ctx);
    }
}

void ARP_MFF_SetStaticGateway(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const uint32_t old = vlan->mff->StaticGateway;
    if (ipAddr == old) {
        return;
    }
    if (old != 0) {
        ARP_SNP_Disable(vlan, ARP_SNP_MFF, ctx);
        ARP_MFF_DeleteStaticGateWay(vlan, old, ctx);
    }
    ARP_MFF_GW *gateway = ipAddr ? ARP_MFF_CreateStaticGateWay(*vlan->mff, ipAddr, ctx) : nullptr;
    vlan->mff->StaticGateway = gateway ? ipAddr : 0;
    if (gateway && !IsResolved(*gateway)) {
        ProbeStatic(vlan, *gateway, ctx);
    }
    ARP_MFF_OpenSnpIfNeeded(vlan, ctx);
}

void ARP_MFF_CreateServer(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    uint32_t *free = nullptr;
    for (uint32_t &server : vlan->mff->ServerIp) {
        if (server == ipAddr) {
            return;
        }
        free = !free && server == 0 ? &server : free;
    }
    if (free && ARP_MFF_CreateStaticGateWay(*vlan->mff, ipAddr, ctx)) {
        *free = ipAddr;
    }
}

void ARP_MFF_DeleteServer(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    for (uint32_t &server : vlan->mff->ServerIp) {
        if (server == ipAddr && ipAddr != 0) {
            server = 0;
            ARP_MFF_DeleteStaticGateWay(vlan, ipAddr, ctx);
            return;
        }
    }
}

ARP_MFF_GW *ARP_MFF_SearchGateWay(uint32_t ipAddr, const DUX_RBT_TREE &gateways)
{
    return ARP_MFF_GW_TREE::Find(gateways, ipAddr);
}

void ARP_MFF_Locate(ARP_MFF_VLAN_DATA &data, ARP_MFF_GW &gateway, const ARP_MAC &mac, uint32_t port)
{
    MacTree::Remove(data.gatewayMacs, gateway);
    gateway.MacAddr = mac;
    gateway.Ifindex = port;
    if (!mac.IsZero()) {
        MacTree::Add(data.gatewayMacs, gateway, {mac, &gateway});
    }
}

ARP_MFF_GW *ARP_MFF_FindGatewayInfo(const ARP_VLAN_NODE *vlan, uint32_t ipAddr)
{
    ARP_MFF_GW *gateway = ARP_MFF_SearchGateWay(ipAddr, vlan->mff->staticGateways);
    return gateway ? gateway : ARP_MFF_SearchGateWay(ipAddr, vlan->mff->dynamicGateways);
}

void ARP_MFF_RenewGatewayInfo(ARP_VLAN_NODE *vlan, uint32_t ipAddr, const ARP_MAC &mac, uint32_t port, ARP_COMP_CB *ctx)
{
    ARP_MFF_GW *renewed = nullptr;
    ARP_MFF_GW old{};
    for (const DUX_RBT_TREE *gateways : {&vlan->mff->staticGateways, &vlan->mff->dynamicGateways}) {
        if (ARP_MFF_GW *gateway = ARP_MFF_SearchGateWay(ipAddr, *gateways)) {
            old = IsResolved(old) ? old : *gateway;
            ARP_MFF_Locate(*vlan->mff, *gateway, mac, port);
            renewed = renewed ? renewed : gateway;
        }
    }
    if (renewed) {
        ARP_MFF_ProcGatewayRenew(vlan, *renewed, old.MacAddr, ctx);
        ARP_HA_RealBackupMffMac(vlan, renewed, ctx);
    }
}

uint32_t ARP_MFF_SendToNetworkPorts(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    uint32_t *ports = nullptr, count = 0;
    if (ARP_VLAN_GetSpecTypePortList(vlan, ARP_PORT_MFF_NETWORK, &ports, &count, ctx) != 0) {
        return 0;
    }
    for (uint32_t i = 0; i < count; i++) {
        ARP_SNP_UniCastArpPkt(ARP_SNP_AS_TOLD, vlan, packet, 0, ports[i], ctx);
    }
    ARP_MEM_Free(ports);
    return count;
}

bool ARP_MFF_ProbeUnresolved(ARP_VLAN_NODE *vlan, ARP_MFF_GW *gateway, uint32_t userIp, const ARP_MAC &userMac,
                             ARP_COMP_CB *ctx)
{
    const bool wasJustAsked =
        gateway->DetectTime != 0 && ARP_TIMER_PUB_GetCurSecond() - gateway->DetectTime <= PROBE_PAUSE;
    if (IsResolved(*gateway) || wasJustAsked) {
        return false;
    }
    ARP_MFF_ProcGatewayDetect(vlan, gateway, userIp, userMac, ctx);
    return true;
}

void ARP_MFF_LoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (!vlan->mff) {
        return;
    }
    ctx->mff->dhcpUsers++;
    ARP_SNP_DeleteHostByIp(vlan, user->ipAddr, ctx);
    if (!user->gateways) {
        ProbeForUser(vlan, ARP_MFF_SearchGateWay(vlan->mff->StaticGateway, vlan->mff->staticGateways), user, ctx);
    }
    ForEachGateway(user, [&](uint32_t gatewayIp) {
        ProbeForUser(vlan, ARP_MFF_CreateDynGateWay(*vlan->mff, gatewayIp, ctx), user, ctx);
    });
}

void ARP_MFF_UnLoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (!vlan->mff) {
        return;
    }
    Lower(ctx->mff->dhcpUsers);
    ForEachGateway(
        user, [&](uint32_t gatewayIp) { ARP_MFF_DeleteGateWayRef(vlan, vlan->mff->dynamicGateways, gatewayIp, ctx); });
}

bool ARP_MFF_CanAddSnpUser(const ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY &key, ARP_COMP_CB *ctx)
{
    if (!ARP_SNP_IsFor(vlan, ARP_SNP_MFF)) {
        return true;
    }
    const bool isKnown =
        ARP_MFF_FindGatewayInfo(vlan, key.ipAddr) || ARP_USER_FindDynL2Usr(vlan->VrId, vlan->VlanID, key.ipAddr, ctx);
    const uint32_t maximum = vlan->mff->MaxUserNum;
    const bool isFull = ctx->mff->snoopedHosts + ctx->mff->dhcpUsers >= MAX_USERS ||
                        (maximum != 0 && vlan->snooping->hostCount >= maximum);
    return !isKnown && !isFull && !(ARP_IFNET_GetIfServerType(key.portIfIndex, ctx) & ARP_PORT_MFF_NETWORK);
}

void ARP_MFF_ProcAddSnpUser(ARP_VLAN_NODE *vlan, const ARP_SNP_HOST *host, ARP_COMP_CB *ctx)
{
    if (!ARP_SNP_IsFor(vlan, ARP_SNP_MFF)) {
        return;
    }
    ARP_MFF_GW *gateway = ARP_MFF_SearchGateWay(vlan->mff->StaticGateway, vlan->mff->staticGateways);
    if (gateway && !ARP_MFF_ProbeUnresolved(vlan, gateway, host->ipAddr, host->mac, ctx)) {
        ARP_MFF_ProcUserRenew(vlan, host, ctx);  // the network may know him elsewhere, or by another MAC
    }
}

void ARP_MFF_ProcPVAdd(uint32_t portIfIndex, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(portIfIndex, ctx);
    if (!port || !(port->IfServType & ARP_PORT_MFF_NETWORK)) {
        return;
    }
    const ARP_VLAN_KEY key = {vlanId, port->VrIndex};
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan || !vlan->mff || vlan->mff->GWayDetectEn || ARP_USER_GetVlanUsrCnt(key.vrId, vlanId, ctx) == 0) {
        return;
    }
    const ARP_USER_DYN_L2_USR *anyone = ARP_USER_GetFirstValidUsrWithoutGw(key.vrId, vlanId, ctx);
    for (ARP_MFF_GW &gateway : Gateways(vlan->mff->staticGateways)) {
        ProbeForUser(vlan, &gateway, anyone, ctx);
    }
    uint32_t probes = 0;
    for (ARP_MFF_GW &gateway : Gateways(vlan->mff->dynamicGateways)) {
        const auto *user = ARP_USER_GetFirstUsrReferToGw(key.vrId, vlanId, gateway.GwayIp, ctx);
        if (IsResolved(gateway) || !user) {
            continue;
        }
        ARP_MFF_ProbeUnresolved(vlan, &gateway, user->ipAddr, user->inner.mac, ctx);
        if (++probes > PROBES_AT_ONCE) {
            return;
        }
    }
}

void ARP_MFF_ProcPipeOpen(ARP_COMP_CB *ctx)
{
    if (!ARP_PIPE_IS_LLAPipeOpened(ctx)) {
        return;
    }
    ARP_VLAN_KEY cursor{};
    const auto probe = [](ARP_VLAN_NODE *vlan, uintptr_t, uintptr_t, ARP_COMP_CB *ctx) -> uint32_t {
        if (vlan->mff) {
            ARP_MFF_GatewayDetectCallBack(vlan, ctx);
        }
        return 0;
    };
    ARP_VLAN_IterVlanToProc(&cursor, probe, 0, 0, ctx);
}

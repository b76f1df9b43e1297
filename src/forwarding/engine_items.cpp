#include "forwarding/engine_items.h"

#include "context.h"
#include "frame/arp_common.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_vxlan_fes.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/duplicate_macs.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t ANY = 0xFFFFFFFF;

/// How the forwarding engines reach a host.
struct Path {
    uint32_t workIfIndex;
    uint16_t vlan, peVid, ceVid;
    uint8_t tunnelType;
    uint32_t tunnel[5];  // VRF, id, encapsulation, source, destination
};

void UseTunnel(const ARP_BUFF_TBL &change, Path *path)
{
    path->tunnelType = change.TunnelType;
    path->tunnel[0] = change.TunnelVrfId;
    path->tunnel[1] = change.TunnelId;
    path->tunnel[2] = change.TunnelEncapId;
}

Path PathOnVlanIf(const ARP_BUFF_TBL &change, const ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    Path path = {.workIfIndex = change.WorkIfIndex};
    if (change.TblControlFlag & ARP_TBL_CONTROL_MULTIPORT) {
        path.workIfIndex = change.IfIndex;
    } else if (change.EgressNickName != 0) {
        path.workIfIndex = change.EgressNickName;
    }
    const uint32_t vlan = ARP_IFNET_IsMuxVlanIf(&ifnet, ctx) ? ifnet.IfVlanID : change.BridgeID;
    path.vlan = path.peVid = static_cast<uint16_t>(vlan);
    if (change.TunnelType == ARP_TUNNEL_IPV4) {
        UseTunnel(change, &path);
    }
    return path;
}

Path PathInBridgeDomain(const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx)
{
    Path path = {.workIfIndex = change.IfIndex, .peVid = change.PeVid, .ceVid = change.CeVid};
    path.tunnel[4] = change.uiWorkMainIfIndex != 0 ? change.WorkIfIndex : change.IfIndex;
    const bool isIpv6 = change.TunnelType == ARP_TUNNEL_VXLAN6 && ARP_Common_IsDC(ctx);
    if (change.TunnelType != ARP_TUNNEL_VXLAN && !isIpv6) {
        return path;
    }
    UseTunnel(change, &path);
    path.tunnel[3] = change.TunnelSrcIp;
    path.tunnel[4] = change.TunnellDstIp;
    if (isIpv6) {
        const uint32_t index = ARP_VXLAN_GetTnlIdByArpCacheData(&change, ctx);
        path.tunnel[1] = path.tunnel[4] = index != 0 ? index : change.TunnelId;
    }
    return path;
}

Path PathOf(const ARP_BUFF_TBL &change, const ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    switch (ifnet.IfPhyType) {
    case ARP_IF_VLANIF:
        return PathOnVlanIf(change, ifnet, ctx);
    case ARP_IF_SUB:
        return {.workIfIndex = ifnet.MainIfIndex, .peVid = change.PeVid, .ceVid = change.CeVid};
    case ARP_IF_VBDIF:
        return PathInBridgeDomain(change, ctx);
    case 35:
    case 36:
        return {.workIfIndex = change.WorkIfIndex, .peVid = change.PeVid};
    default:
        return {.workIfIndex = change.IfIndex, .peVid = change.PeVid};
    }
}

/// The forwarding engines' own classes of interfaces.
uint16_t FwTypeOnVlanIf(const ARP_BUFF_TBL &change)
{
    if (change.Encaptype == ARP_TBL_ENCAP_IPV4) {
        return 11;
    }
    if (change.TblControlFlag & ARP_TBL_CONTROL_MULTIPORT) {
        return 23;
    }
    return change.EgressNickName != 0 ? 18 : 17;
}

uint16_t FwTypeOnSubIf(const ARP_BUFF_TBL &change, const ARP_IFNET &ifnet)
{
    const bool isDoubleTagged = change.CeVid != 0;
    switch (ifnet.IfType) {
    case 4:
        return isDoubleTagged ? 10 : 9;
    case 6:
    case 45:
        return isDoubleTagged ? 5 : 20;
    default:
        return isDoubleTagged ? 5 : 4;
    }
}

uint16_t ARP_FES_GetFwIfType(const ARP_BUFF_TBL &change, const ARP_IFNET &ifnet)
{
    switch (ifnet.IfPhyType) {
    case 4:
        return 8;
    case 6:
    case 45:
        return 19;
    case ARP_IF_VLANIF:
        return FwTypeOnVlanIf(change);
    case ARP_IF_SUB:
        return FwTypeOnSubIf(change, ifnet);
    case 35:
    case 36:
        return 4;
    case ARP_IF_VBDIF:
        return 22;
    default:
        return 3;
    }
}

}  // namespace

void ARP_FES_WriteEntry(HostWriter value, const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx)
{
    constexpr uint8_t LAST_FIELD = 32;
    value.U32(change.IpAddr).U32(change.IfIndex).Mac(change.MacAddr);
    value.At(16).U32(change.VrIndex).U32(change.VrfIndex);
    value.At(68).U32(change.FlowId).At(80).U8(LAST_FIELD);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(change.IfIndex, ctx);
    if (!ifnet) {
        return;
    }
    const Path path = PathOf(change, *ifnet, ctx);
    value.At(14).U16(ARP_FES_GetFwIfType(change, *ifnet));
    value.At(24).U32(ifnet->IfPhyType).U32(ifnet->IfType).U32(ifnet->IfCfgWord6).U32(ifnet->IfCfgWord8);
    value.U32(path.workIfIndex).U16(path.vlan).U16(path.vlan).U16(path.peVid).U16(path.ceVid).U8(path.tunnelType);
    value.At(56).U32(path.tunnel[0]).U32(path.tunnel[1]).U32(path.tunnel[2]);
    value.At(72).U32(path.tunnel[3]).U32(path.tunnel[4]);
}

void ARP_FES_WriteEntryKey(HostWriter value, const ARP_BUFF_TBL &change)
{
    value.U32(change.IpAddr).U32(change.IfIndex);
}

void ARP_FES_WriteTunnel(HostWriter value, const ARP_TNL_CACHE_ITEM &tunnel)
{
    value.U32(tunnel.index);
    uint8_t addresses[32];
    WireWriter wire(addresses, sizeof addresses);
    for (size_t i = 0; i < 4; i++) {
        wire.At(4 * i).U32(tunnel.source[i]).At(16 + 4 * i).U32(tunnel.destination[i]);
    }
    value.Bytes(addresses, sizeof addresses).At(40).U32(tunnel.vrId).U8(ARP_TUNNEL_VXLAN6);
}

void ARP_FES_WriteGatewayMac(HostWriter value, const ARP_GMAC_ITEM &gateway)
{
    value.U32(gateway.VrId).U16(gateway.VlanId).Mac(gateway.mac);
}

void ARP_FES_WriteSession(HostWriter value, const ARP_SESSION_KEY &session, const ARP_COMP_CB *ctx)
{
    constexpr uint8_t IPV4 = 4;
    constexpr uint16_t ARP_PACKETS = 11;
    uint8_t key[12] = {};
    WireWriter wire(key, sizeof key);  // the rest of the item is in host order
    if (session.kind == ARP_SESSION_BD) {
        wire.U32(session.VrId).U8(0).U8(IPV4).U16(ARP_PACKETS).U32(session.BdId);
    } else {
        wire.U32(session.IfIndex).U16(ARP_PACKETS).U16(0);
    }
    value.At(4).U32(ctx->CompPid).At(30).U16(session.kind);
    value.At(38).U16(static_cast<uint16_t>(wire.Length())).Bytes(key, wire.Length());
}

void ARP_FES_WriteDupMac(HostWriter value, const ARP_DUP_MAC_RECORD &record)
{
    value.Mac(record.mac).U16(record.bridgeKind).U32(record.vlanOrBdId).U32(record.vrId);
}

void ARP_FES_WriteEvent(HostWriter value, uint32_t event, uint32_t portGroup, const ARP_COMP_CB *ctx)
{
    value.U32(ctx->CompPid).U32(event).U32(ANY).U32(portGroup).U32(ANY).U32(ANY).U32(ANY);
}

/*
 * Turns an ARP entry into the record that a display gets. ARP_SH_QRY_PackTbl() sends static
 * entries to one packer and the others to another; both start from PackCommon() and then choose
 * the interface, VLANs and tunnel by the kind of interface and device. A caller may have
 * ARP_SH_QRY_ShowOwnInterface() change the result, and ARP_SH_QRY_WriteRecord() comes last and
 * lays it out as 120 bytes.
 */
#include "management/table_record.h"

#include <cstring>

#include "dux.h"
#include "frame/arp_common.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan_mac.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table.h"

namespace {

// The tunnel may be null, so it is tested before its type is read. A router gives false here,
// which keeps tunnel addresses out of its records.
bool HasTunnel(const ARP_TBL_ENTRY &entry, uint8_t type, const ARP_COMP_CB *ctx)
{
    return entry.tunnel && entry.tunnel->TunnelType == type && !ARP_Common_IsRouter(ctx);
}

void ARP_SH_QRY_PackTblTypeV6(const ARP_TBL_ENTRY &entry, ARP_QRY_TBL_REC *shown, const ARP_COMP_CB *ctx)
{
    if (!HasTunnel(entry, ARP_TUNNEL_VXLAN6, ctx)) {
        return;
    }
    shown->tunnelType = entry.tunnel->TunnelType;
    shown->tunnelEncapId = entry.tunnel->TunnelEncapId;
    shown->bridgeType = entry.BridgeType;
    shown->bdId = entry.BridgeID;
    std::memcpy(shown->tunnelSrcIpv6, entry.tunnel->TunnelSrcIpv6, sizeof shown->tunnelSrcIpv6);
    std::memcpy(shown->tunnelDstIpv6, entry.tunnel->TunnellDstIpv6, sizeof shown->tunnelDstIpv6);
}

/// In a bridge domain a host is behind a port or behind a tunnel.
void ARP_SH_QRY_PackTblTypeEx(const ARP_TBL_ENTRY &entry, ARP_QRY_TBL_REC *shown, const ARP_COMP_CB *ctx)
{
    // The port goes before the tunnel, except for a CTL entry or on a router. A router takes
    // neither branch, as HasTunnel() is false there too, and just the bridge fields are set.
    if (entry.WorkIfIndex != 0 && entry.key.ArpType != ARP_TBL_TYPE_CTL && !ARP_Common_IsRouter(ctx)) {
        shown->ifIndex = entry.WorkIfIndex;
        shown->peVid = entry.PeVid;
        shown->ceVid = entry.CeVid;
    } else if (HasTunnel(entry, ARP_TUNNEL_VXLAN, ctx)) {
        shown->tunnelType = entry.tunnel->TunnelType;
        shown->tunnelEncapId = entry.tunnel->TunnelEncapId;
        shown->tunnelSrcIp = entry.tunnel->TunnelSrcIp;
        shown->tunnelDstIp = entry.tunnel->TunnellDstIp;
    }
    shown->bdId = entry.BridgeID;
    shown->bridgeType = entry.BridgeType;
}

// Gives 0 for an interface that isn't found, so that packing can go on without it.
uint8_t PhyTypeOf(const ARP_IFNET *ifnet)
{
    return ifnet ? ifnet->IfPhyType : 0;
}

/// VLANs mean something only where the host is behind a port of a VLAN.
bool HidesVlans(const ARP_TBL_ENTRY &entry, uint8_t phyType, ARP_COMP_CB *ctx)
{
    constexpr uint8_t WITHOUT_VLANS = 63;
    return phyType == WITHOUT_VLANS ||
           (phyType == ARP_IF_VBDIF && !ARP_Check_IsPortVlan(entry.WorkIfIndex, entry.PeVid, ctx));
}

// Leaves ifIndex out, since each packer chooses between IfIndex and WorkIfIndex.
ARP_QRY_TBL_REC PackCommon(const ARP_TBL_ENTRY &entry)
{
    return {.ipAddr = entry.key.IpAddr,
            .vrId = entry.key.VrIndex,
            .vrfIndex = entry.key.VrfIndex,
            .arpType = entry.key.ArpType,
            .mac = entry.MacAddr,
            .ownIfIndex = entry.IfIndex,
            .egressNickName = entry.EgressNickName,
            .peVid = entry.PeVid,
            .ceVid = entry.CeVid};
}

/// Seconds since the entry was learnt or renewed, over a change of boards too.
uint32_t ARP_SCH_QRY_CntLearnTime(const ARP_TBL_ENTRY &entry)
{
    constexpr uint64_t TICKS_PER_SECOND = 1000;
    const bool isLearnt = entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry.key.ArpType == ARP_TBL_TYPE_BACKUP;
    uint32_t high = 0, low = 0;
    if (!isLearnt || entry.ArpStatusFlag == ARP_TBL_STATUS_FAKE || DUX_TickGet(&high, &low) != 0) {
        return 0;
    }
    // Both halves of the tick count are needed, as the low one wraps after 32 bits. From high 0,
    // low 4294965796 to high 1, low 500 are 2000 ticks, or 2 seconds; with a LearnTime of 30 the
    // result is 32.
    const uint64_t now = uint64_t{high} << 32 | low;
    const uint64_t updated = uint64_t{entry.LastHiUpdateTick} << 32 | entry.LastUpdateTick;
    return static_cast<uint32_t>((now - updated) / TICKS_PER_SECOND) + entry.LearnTime;
}

}  // namespace

std::array<uint8_t, 120> ARP_SH_QRY_WriteRecord(const ARP_QRY_TBL_REC &shown)
{
    std::array<uint8_t, 120> record = {};
    // The order and widths of these calls are the layout, with no gaps for alignment. The six
    // lines end at bytes 20, 40, 58, 67, 84 and 120, so the array has no room for a further or
    // wider field.
    HostWriter writer(record.data(), record.size());
    writer.U32(shown.ipAddr).Mac(shown.mac).U16(shown.egressNickName).U32(shown.ifIndex).U32(shown.vrfIndex);
    writer.U32(shown.minutesLeft).U32(shown.arpType).U16(shown.peVid).U16(shown.ceVid).Zeros(8);
    writer.U32(shown.vrId).Zeros(8).U32(shown.incomplete).U16(shown.portCount);
    writer.U8(shown.tunnelType).U32(shown.flowId).U32(shown.tunnelEncapId);
    writer.U32(shown.tunnelSrcIp).U32(shown.tunnelDstIp).U32(shown.ownIfIndex).U32(shown.bdId).U8(shown.bridgeType);
    writer.Bytes(shown.tunnelSrcIpv6, 16).Bytes(shown.tunnelDstIpv6, 16).U32(shown.learnSeconds);
    return record;
}

ARP_QRY_TBL_REC ARP_SH_QRY_PackTblTypeS(const ARP_TBL_ENTRY &entry, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry.IfIndex, ctx);
    const uint8_t phyType = PhyTypeOf(ifnet);
    ARP_QRY_TBL_REC shown = PackCommon(entry);
    shown.ifIndex = entry.WorkIfIndex;
    if ((ifnet && ifnet->ethTag) || HidesVlans(entry, phyType, ctx)) {
        shown.peVid = shown.ceVid = 0;
    }
    if (!(entry.FixFlag & ARP_TBL_FIX_INTERFACE) && phyType == ARP_IF_VLANIF && ARP_Common_IsRouter(ctx)) {
        shown.ifIndex = entry.IfIndex;
    }
    // Must follow the clearing of VLANs above, because the ports are counted for the VLAN that is
    // shown.
    if (entry.TblControlFlag & ARP_TBL_CONTROL_MULTIPORT) {
        shown.ifIndex = entry.IfIndex;
        shown.portCount = ARP_MAC_GetMultiPNum(entry.key.VrIndex, shown.peVid, entry.MacAddr, ctx);
    }
    if (ifnet && entry.Encaptype == ARP_TBL_ENCAP_IPV6) {
        ARP_SH_QRY_PackTblTypeV6(entry, &shown, ctx);
    } else if (phyType == ARP_IF_VBDIF) {
        ARP_SH_QRY_PackTblTypeEx(entry, &shown, ctx);
    }
    return shown;
}

ARP_QRY_TBL_REC ARP_SH_QRY_PackTblTypeBD(const ARP_TBL_ENTRY &entry, uint32_t now, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SECONDS_PER_MINUTE = 60;
    const uint8_t phyType = PhyTypeOf(ARP_IFNET_GetIfByIfIndex(entry.IfIndex, ctx));
    const bool isIncomplete = entry.ArpStatusFlag == ARP_TBL_STATUS_FAKE;
    const bool isOverPorts = phyType == ARP_IF_VLANIF || phyType == ARP_IF_VBDIF;
    ARP_QRY_TBL_REC shown = PackCommon(entry);
    // On a VLANIF or VBDIF a complete entry shows WorkIfIndex; an incomplete one, or any on a
    // router, shows the interface itself.
    shown.ifIndex = isOverPorts && !isIncomplete && !ARP_Common_IsRouter(ctx) ? entry.WorkIfIndex : entry.IfIndex;
    shown.flowId = entry.FlowId;
    shown.incomplete = isIncomplete;
    shown.learnSeconds = ARP_SCH_QRY_CntLearnTime(entry);
    // Rounds up: 60 seconds give 59 / 60 + 1 = 1 minute, 61 give 60 / 60 + 1 = 2. The test keeps
    // the unsigned difference from wrapping for an entry that has expired.
    if (entry.ExpireTime > now) {
        shown.minutesLeft = (entry.ExpireTime - now - 1) / SECONDS_PER_MINUTE + 1;
    }
    if (entry.tunnel && entry.Encaptype != ARP_TBL_ENCAP_NONE && !ARP_Common_IsRouter(ctx)) {
        shown.tunnelType = entry.tunnel->TunnelType;
    }
    if (HidesVlans(entry, phyType, ctx)) {
        shown.peVid = shown.ceVid = 0;
    }
    if (phyType == ARP_IF_VBDIF) {
        ARP_SH_QRY_PackTblTypeEx(entry, &shown, ctx);
    }
    // Comes after PackTblTypeEx(), so that for a VXLAN6 tunnel the type and encapsulation ID set
    // here are the ones that stay.
    if (entry.Encaptype == ARP_TBL_ENCAP_IPV6) {
        ARP_SH_QRY_PackTblTypeV6(entry, &shown, ctx);
    }
    return shown;
}

ARP_QRY_TBL_REC ARP_SH_QRY_PackTbl(const ARP_TBL_ENTRY &entry, uint32_t now, ARP_COMP_CB *ctx)
{
    return entry.key.ArpType == ARP_TBL_TYPE_STATIC ? ARP_SH_QRY_PackTblTypeS(entry, ctx)
                                                    : ARP_SH_QRY_PackTblTypeBD(entry, now, ctx);
}

void ARP_SH_QRY_ShowOwnInterface(const ARP_TBL_ENTRY &entry, ARP_QRY_TBL_REC *shown, ARP_COMP_CB *ctx)
{
    if (PhyTypeOf(ARP_IFNET_GetIfByIfIndex(entry.IfIndex, ctx)) != ARP_IF_VBDIF) {
        return;
    }
    // Takes back part of the packing and so must run after it. The tunnel's other fields stay as
    // they were packed, and where ARP_Common_IsDC() holds, so does ifIndex.
    shown->tunnelType = 0;
    if (!ARP_Common_IsDC(ctx)) {
        shown->ifIndex = entry.IfIndex;
    }
}

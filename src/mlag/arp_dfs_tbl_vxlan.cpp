#include "mlag/arp_dfs_tbl_vxlan.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_common.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint16_t VXLAN = 1, VXLAN6 = 2;  // what follows a record
constexpr size_t VXLAN_LENGTH = 12, VXLAN6_LENGTH = 36, HEAD = 4;

/// The tunnel of this device between these ends, when it is up and carries the VNI.
const ARP_VXLAN_TNL *ARP_DFS_GetVxlanTnl(uint32_t vrId, const ARP_DFS_TUNNEL &ends, uint32_t vni, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_BASE_INFO info{};
    info.tunnelType = ends.type;
    info.key.vrId = vrId;
    std::memcpy(info.key.source, ends.source, sizeof ends.source);
    std::memcpy(info.key.destination, ends.destination, sizeof ends.destination);
    const ARP_VXLAN_TNL *tunnel = ARP_VXLAN_SearchVxlan(&info, ctx);
    return tunnel && tunnel->status == 1 && ARP_VXLAN_VNI_SearchVxlanVni(tunnel, vni, ctx) ? tunnel : nullptr;
}

}  // namespace

ARP_DFS_TunnelEnd::ARP_DFS_TunnelEnd(uint8_t tunnelType, const uint32_t (&address)[4])
{
    if (tunnelType == ARP_TUNNEL_VXLAN6) {
        ARP_Inet_Ntop6(reinterpret_cast<const uint8_t *>(address), text, sizeof text);
    } else if (tunnelType == ARP_TUNNEL_VXLAN) {
        ARP_Inet_Ntop4(address[0], text, sizeof text);
    }
}

uint32_t ARP_DFS_VxlanTblNeedBackup(const ARP_TBL_ENTRY *entry, const ARP_COMP_CB *ctx)
{
    if (!entry->tunnel) {
        return 1;
    }
    switch (entry->Encaptype) {
    case ARP_TBL_ENCAP_IPV4:
        return 0;
    case ARP_TBL_ENCAP_IPV4_VXLAN:
    case ARP_TBL_ENCAP_IPV6:
        return ctx->spec->Centralize != 0;
    default:
        return 1;
    }
}

void ARP_DFS_BuildBufferTnlInfo(ARP_DFS_TUNNEL *tunnel, const ARP_TBL_ENTRY *entry)
{
    *tunnel = {};
    const ARP_TBL_TNL_INFO *of = entry->tunnel;
    if (of && entry->Encaptype == ARP_TBL_ENCAP_IPV4_VXLAN) {
        tunnel->type = of->TunnelType;
        tunnel->source[0] = of->TunnelSrcIp;
        tunnel->destination[0] = of->TunnellDstIp;
    } else if (of && entry->Encaptype == ARP_TBL_ENCAP_IPV6) {
        tunnel->type = of->TunnelType;
        std::memcpy(tunnel->source, of->TunnelSrcIpv6, sizeof tunnel->source);
        std::memcpy(tunnel->destination, of->TunnellDstIpv6, sizeof tunnel->destination);
    }
}

size_t ARP_DFS_GetBufferExtLen(uint8_t tunnelType)
{
    return tunnelType == ARP_TUNNEL_VXLAN ? VXLAN_LENGTH : tunnelType == ARP_TUNNEL_VXLAN6 ? VXLAN6_LENGTH : 0;
}

void ARP_DFS_BuildArpTnlInfo(WireWriter &out, const ARP_DFS_TUNNEL &tunnel)
{
    if (tunnel.type == ARP_TUNNEL_VXLAN) {
        out.U16(VXLAN).U16(VXLAN_LENGTH).U32(tunnel.source[0]).U32(tunnel.destination[0]);
    } else if (tunnel.type == ARP_TUNNEL_VXLAN6) {
        out.U16(VXLAN6).U16(VXLAN6_LENGTH);
        out.Bytes(tunnel.source, sizeof tunnel.source).Bytes(tunnel.destination, sizeof tunnel.destination);
    }
}

ARP_DFS_LENGTH_CHECK ARP_DFS_RcvTblLenCheck(uint32_t vrId, WireReader record, ARP_COMP_CB *ctx)
{
    const size_t length = record.Length();
    if (length < ARP_DFS_ADD_LENGTH) {
        ARP_Debug_ErrorText(0, 0, vrId, ctx, "[ARP_DFS] RcvTbl check length err tlvlen:%zu, baseLen:%zu, remainLen:%zu",
                            length, ARP_DFS_ADD_LENGTH, length);
        return ARP_DFS_LENGTH_WRONG;
    }
    const size_t extension = length - ARP_DFS_ADD_LENGTH;
    if (extension == 0) {
        return ARP_DFS_LENGTH_GOOD;
    }
    if (extension < HEAD) {
        ARP_Debug_ErrorText(0, 0, vrId, ctx, "[ARP_DFS] RcvNb check ext length err tlvlen:%zu, baseLen:%zu", length,
                            ARP_DFS_ADD_LENGTH);
        return ARP_DFS_LENGTH_WRONG;
    }
    const uint16_t type = record.U16(ARP_DFS_ADD_LENGTH), told = record.U16(ARP_DFS_ADD_LENGTH + 2);
    if (!ctx->spec->Centralize || (type != VXLAN && type != VXLAN6)) {
        return ARP_DFS_LENGTH_SKIP;
    }
    const size_t right = type == VXLAN ? VXLAN_LENGTH : VXLAN6_LENGTH;
    if (told != right || extension != right) {
        ARP_Debug_ErrorText(0, 0, vrId, ctx,
                            "[ARP_DFS] RcvNb check ext length err tlvlen:%zu, baseLen:%zu, extTlvLen:%u", length,
                            ARP_DFS_ADD_LENGTH, told);
        return ARP_DFS_LENGTH_WRONG;
    }
    return ARP_DFS_LENGTH_GOOD;
}

void ARP_DFS_ExtraDfsTblExtInfo(WireReader record, ARP_DFS_TUNNEL *tunnel)
{
    *tunnel = {};
    if (record.Length() == ARP_DFS_ADD_LENGTH) {
        return;
    }
    WireReader ends = record.From(ARP_DFS_ADD_LENGTH + HEAD);
    if (record.U16(ARP_DFS_ADD_LENGTH) == VXLAN) {
        tunnel->type = ARP_TUNNEL_VXLAN;
        tunnel->source[0] = ends.U32(0);
        tunnel->destination[0] = ends.U32(4);
    } else {
        tunnel->type = ARP_TUNNEL_VXLAN6;
        ends.Copy(0, tunnel->source, sizeof tunnel->source);
        ends.Copy(16, tunnel->destination, sizeof tunnel->destination);
    }
}

uint32_t ARP_DFS_FillArpTblTnlData(const ARP_DFS_CB *dfs, ARP_TBL_DATA *data, const ARP_DFS_RCV_TBL *received,
                                   ARP_COMP_CB *ctx)
{
    const ARP_DFS_TUNNEL &ends = received->tunnel;
    const uint32_t vni = ARP_BD_GetVniIdByBd(dfs->VrIndex, received->BdId, ctx);
    if (vni == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_DFS] Vxlan not find vni, vrId:%u, bdId:%u", dfs->VrIndex,
                           received->BdId);
        return ARP_RESULT_FAIL;
    }
    const ARP_VXLAN_TNL *tunnel = ARP_DFS_GetVxlanTnl(dfs->VrIndex, ends, vni, ctx);
    const uint32_t tunnelId = !tunnel ? 0 : ends.type == ARP_TUNNEL_VXLAN6 ? tunnel->index : tunnel->tunnelId;
    if (!tunnel || (ends.type == ARP_TUNNEL_VXLAN6 && tunnelId == 0)) {
        ARP_MNT_BB_AddText(
            dfs->DfsPid, ctx, "[ARP_DFS] Add Tnl table fail, BdId = %u, addr = %s, tnlType = %u, Sip = %s, Dip = %s",
            received->BdId, ARP_IpText(received->IpAddr).text, ends.type,
            ARP_DFS_TunnelEnd(ends.type, ends.source).text, ARP_DFS_TunnelEnd(ends.type, ends.destination).text);
        return ARP_RESULT_FAIL;
    }
    data->TunnelType = ends.type;
    data->TunnelId = tunnelId;
    data->TunnelEncapId = vni;
    data->Encaptype = ends.type == ARP_TUNNEL_VXLAN6 ? ARP_TBL_ENCAP_IPV6 : ARP_TBL_ENCAP_IPV4_VXLAN;
    if (ends.type == ARP_TUNNEL_VXLAN6) {
        std::memcpy(data->TunnelSrcIpv6, ends.source, sizeof data->TunnelSrcIpv6);
        std::memcpy(data->TunnellDstIpv6, ends.destination, sizeof data->TunnellDstIpv6);
    } else {
        data->TunnelSrcIp = ends.source[0];
        data->TunnellDstIp = ends.destination[0];
    }
    return ARP_RESULT_OK;
}

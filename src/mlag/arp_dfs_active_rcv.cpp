#include "mlag/arp_dfs_active_rcv.h"

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_rcv_tbl.h"
#include "mlag/arp_dfs_active_base.h"
#include "mlag/arp_dfs_tbl_vxlan.h"
#include "mlag/full_push.h"
#include "overlay/arp_bas_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table.h"

namespace {

constexpr size_t SHORT_REQUEST = 12, VXLAN6_REQUEST = 36;

#define ActiveDebug(dfs, ctx, ...) ARP_Debug_ProcessVrText(nullptr, (dfs)->VrIndex, 0, "DFS_Active", ctx, __VA_ARGS__)

/// Reads one request, its head included. Type 0: none that is known, or of a wrong length.
ARP_DFS_ACTIVE_KEY Read(WireReader request)
{
    ARP_DFS_ACTIVE_KEY key{};
    const uint16_t type = request.U16(0);
    if (type == ARP_DFS_ACTIVE_IF && request.Length() == SHORT_REQUEST) {
        key = {.type = ARP_DFS_ACTIVE_IF,
               .bridgeType = request.U8(4),
               .entryType = request.U8(5),
               .bridgeId = request.U32(8)};
    } else if (type == ARP_DFS_ACTIVE_VXLAN && request.Length() == SHORT_REQUEST) {
        key.type = ARP_DFS_ACTIVE_VXLAN;
        key.source[0] = request.U32(4);
        key.destination[0] = request.U32(8);
    } else if (type == ARP_DFS_ACTIVE_VXLAN6 && request.Length() == VXLAN6_REQUEST) {
        key.type = ARP_DFS_ACTIVE_VXLAN6;
        request.Copy(4, key.source, sizeof key.source);
        request.Copy(20, key.destination, sizeof key.destination);
    }
    return key;
}

void ShowRequest(const ARP_DFS_CB *dfs, const ARP_DFS_ACTIVE_KEY &key, size_t length, ARP_COMP_CB *ctx)
{
    if (key.type == ARP_DFS_ACTIVE_IF) {
        ActiveDebug(dfs, ctx, "[ARP_DFS] active rcv ifReq proc, bridgeType = %u, entryType = %u, bridgeId = %u",
                    key.bridgeType, key.entryType, key.bridgeId);
        return;
    }
    const bool isIpv6 = key.type == ARP_DFS_ACTIVE_VXLAN6;
    const uint8_t tunnelType = isIpv6 ? ARP_TUNNEL_VXLAN6 : ARP_TUNNEL_VXLAN;
    ActiveDebug(dfs, ctx,
                "[ARP_DFS] active rcv vxlan%s proc, centralize = %u, vrId = %u, tlvType = %u, tlvLen = %zu, "
                "tnlSrcIp = %s, tnlDstIp = %s",
                isIpv6 ? "6" : "", ctx->spec->Centralize, dfs->VrIndex, key.type, length,
                ARP_DFS_TunnelEnd(tunnelType, key.source).text, ARP_DFS_TunnelEnd(tunnelType, key.destination).text);
}

/// The M-LAG peer wants to know our own addresses in a VLAN or bridge domain.
void ARP_DFS_ActiveRcvIfReqTblPush(ARP_DFS_CB *dfs, const ARP_DFS_ACTIVE_KEY &key, ARP_COMP_CB *ctx)
{
    uint32_t bdId = key.bridgeId;
    ARP_IFNET *ifnet = ARP_DFS_GetBridgeIdInVniMode(dfs->VrIndex, key.bridgeType, &bdId, ctx)
                           ? ARP_DFS_GetIfFromBackupData(dfs->VrIndex, key.bridgeType, bdId, ctx)
                           : nullptr;
    if (!ifnet) {
        ActiveDebug(dfs, ctx, "[ARP_DFS] Active rcv IfReq but ifnet is NULL");
        return;
    }
    for (ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
        if (entry.key.ArpType == ARP_TBL_TYPE_IF && entry.DelFlag != 1) {
            ARP_ENTRY_Tell(&entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx);
        }
    }
}

/// The M-LAG peer wants to know what lies on a tunnel.
void ARP_DFS_ActiveRcvVxlanTblPush(ARP_DFS_CB *dfs, const ARP_DFS_ACTIVE_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_BASE_INFO info{};
    info.key.vrId = dfs->VrIndex;
    info.tunnelType = key.type == ARP_DFS_ACTIVE_VXLAN6 ? ARP_TUNNEL_VXLAN6 : ARP_TUNNEL_VXLAN;
    std::memcpy(info.key.source, key.source, sizeof key.source);
    std::memcpy(info.key.destination, key.destination, sizeof key.destination);
    const ARP_VXLAN_TNL *tunnel = ctx->spec->Centralize ? ARP_VXLAN_SearchVxlan(&info, ctx) : nullptr;
    if (!tunnel) {
        return;
    }
    uint32_t entries = 0;
    for (const ARP_VXLAN_TNL_VNI &vni : ARP_RBT_Each<&ARP_VXLAN_TNL_VNI::node>(tunnel->vnis)) {
        entries += vni.entries.count;
    }
    if (entries > ARP_DFS_PUSH_AT_ONCE) {
        ARP_MLAG_FsmBackupAllTblInfo(dfs, ARP_DFS_PUSH_ALL, ctx);  // takes its time
        return;
    }
    dfs->buffer.syncType |= ARP_DFS_SYNC_PUSH;
    for (const ARP_VXLAN_TNL_VNI &vni : ARP_RBT_Each<&ARP_VXLAN_TNL_VNI::node>(tunnel->vnis)) {
        for (const ARP_TBL_TNL_INFO &tie : ARP_LIST_Each<&ARP_TBL_TNL_INFO::link>(vni.entries)) {
            ARP_ENTRY_Tell(tie.entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, tie.entry->ifnet, ctx);
        }
    }
    dfs->buffer.syncType &= static_cast<uint8_t>(~ARP_DFS_SYNC_PUSH);
}

}  // namespace

void ARP_DFS_ActiveRcvMsg(ARP_DFS_CB *dfs, WireReader record, bool isAck, ARP_COMP_CB *ctx)
{
    if (isAck) {
        dfs->active.ActiveSndBackoff = 0;
        dfs->active.ActiveNextSndTime = 0;
        dfs->active.receivedAcks++;
    } else {
        dfs->active.received++;
    }
    for (WireReader rest = record.From(ARP_DFS_RECORD_HEAD); rest.Length() >= ARP_DFS_RECORD_HEAD;) {
        const uint16_t length = rest.U16(2);
        const ARP_DFS_ACTIVE_KEY key = Read(rest.Part(0, length));
        if (length < ARP_DFS_RECORD_HEAD || !rest) {
            return;
        }
        rest = rest.From(length);
        if (key.type == 0) {
            continue;
        }
        ShowRequest(dfs, key, length, ctx);
        if (isAck) {
            ARP_DFS_ActiveDelAnswered(dfs, key);
        } else if (key.type == ARP_DFS_ACTIVE_IF) {
            ARP_DFS_ActiveRcvIfReqTblPush(dfs, key, ctx);
        } else {
            ARP_DFS_ActiveRcvVxlanTblPush(dfs, key, ctx);
        }
    }
}

#include "overlay/arp_bas_vxlan.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/memory.h"
#include "mlag/arp_dfs_active_snd.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "overlay/arp_bas_tunnel.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t TUNNEL_UPDATE = 56, TUNNEL_DELETE = 57, VNI_UPDATE = 61, VNI_DELETE = 62;

using Tunnels = ARP_RBT_Each<&ARP_VXLAN_TNL::node>;
using Vnis = ARP_RBT_Each<&ARP_VXLAN_TNL_VNI::node>;

ARP_VXLAN_TNL *ARP_VXLAN_SearchOrCreateVxlan(const ARP_VXLAN_BASE_INFO &info, bool *created, ARP_COMP_CB *ctx)
{
    *created = false;
    return ARP_VXLAN_TREE::FindOrAdd(ctx->vxlan->tunnels, info, [&]() -> ARP_VXLAN_TNL * {
        auto *tunnel = ctx->vxlan->indexPool ? ARP_New<ARP_VXLAN_TNL>(ARP_MEM_MAIN, ctx) : nullptr;
        if (tunnel) {
            tunnel->key = info.key;
            tunnel->tunnelId = info.tunnelId;
            tunnel->tunnelType = info.tunnelType;
            *created = true;
        }
        return tunnel;
    });
}

/// Hosts may have waited for a tunnel, whether it is told itself or with its first VNI.
void UseNewTunnel(ARP_VXLAN_TNL &tunnel, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    ARP_TBL_ReturnStranded(tunnel, nullptr, ctx);
    ARP_TBL_AddArpTblByMatchTnl(info, ARP_TBL_IsNeedBuildRdTable, ctx);
}

ARP_VXLAN_TNL_VNI *ARP_VXLAN_VNI_SearchOrCreateVxlanVni(ARP_VXLAN_TNL *tunnel, uint32_t vni, bool *created,
                                                        ARP_COMP_CB *ctx)
{
    *created = false;
    return ARP_VXLAN_VNI_TREE::FindOrAdd(tunnel->vnis, vni, [&] {
        auto *record = ARP_New<ARP_VXLAN_TNL_VNI>(ARP_MEM_MAIN, ctx);
        if (record) {
            record->vni = vni;
            *created = true;
        }
        return record;
    });
}

void ARP_VXLAN_ProcDel(const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    if (ARP_VXLAN_TNL *tunnel = ARP_VXLAN_SearchVxlan(&info, ctx)) {
        ARP_DFS_ActiveSndDelForTnl(tunnel, ctx);
        ARP_VXLAN_DelVxlan(tunnel, ctx);
    }
}

void ARP_VXLAN_VNI_ProcDel(const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_TNL *tunnel = ARP_VXLAN_SearchVxlan(&info, ctx);
    if (ARP_VXLAN_TNL_VNI *record = ARP_VXLAN_VNI_SearchVxlanVni(tunnel, info.vni, ctx)) {
        ARP_VXLAN_VNI_DelVxlanVni(tunnel, record, ctx);
        ARP_DFS_ActiveSndUpdateForTnl(tunnel, ctx);
    }
}

/// A static entry keeps the record that it made, whatever the tunnel service knows.
bool IsConfigured(const ARP_VXLAN_TNL_VNI &record)
{
    const ARP_TBL_TNL_INFO *first = ARP_LIST_First<&ARP_TBL_TNL_INFO::link>(record.entries);
    return !record.reported && first && first->entry->key.ArpType == ARP_TBL_TYPE_STATIC;
}

bool HasConfigured(const ARP_VXLAN_TNL &tunnel)
{
    for (const ARP_VXLAN_TNL_VNI &record : Vnis(tunnel.vnis)) {
        if (IsConfigured(record)) {
            return true;
        }
    }
    return false;
}

/// Deletes the tunnels and VNIs that the test names. No more than the one in hand goes in each step.
template <class Test>
void DeleteWhere(ARP_COMP_CB *ctx, Test test)
{
    const DUX_RBT_TREE &tunnels = ctx->vxlan->tunnels;
    for (ARP_VXLAN_TNL *tunnel = ARP_VXLAN_TREE::First(tunnels), *next = nullptr; tunnel; tunnel = next) {
        next = ARP_VXLAN_TREE::Next(tunnels, *tunnel);
        for (auto *vni = ARP_VXLAN_VNI_TREE::First(tunnel->vnis); vni;) {
            ARP_VXLAN_TNL_VNI *nextVni = ARP_VXLAN_VNI_TREE::Next(tunnel->vnis, *vni);
            if (test(*tunnel, vni)) {
                ARP_VXLAN_VNI_DelVxlanVni(tunnel, vni, ctx);
            }
            vni = nextVni;
        }
        if (test(*tunnel, nullptr)) {
            ARP_VXLAN_DelVxlan(tunnel, ctx);
        }
    }
}

ARP_VXLAN_BASE_INFO ARP_VXLAN_FillVxlanVniKeyByPkt(const ARP_LINK_INFO &link)
{
    const bool isIpv6 = link.ucTunnelType == ARP_TUNNEL_VXLAN6;
    return {.vni = link.uiTulEncapId,
            .key = isIpv6 ? ARP_VXLAN_KeyOf(link.uiVrId, link.uiTulVrfId, link.aucTnlSrcIp6, link.aucTnlDstIp6)
                          : ARP_VXLAN_KeyOf(link.uiVrId, link.uiTulVrfId, link.uiTnlSrcIp, link.uiTnlDstIp),
            .tunnelType = link.ucTunnelType};
}

}  // namespace

ARP_VXLAN_KEY ARP_VXLAN_KeyOf(uint32_t vrId, uint32_t vrfIndex, uint32_t source, uint32_t destination)
{
    return {vrId, vrfIndex, {source}, {destination}};
}

ARP_VXLAN_KEY ARP_VXLAN_KeyOf(uint32_t vrId, uint32_t vrfIndex, const uint8_t (&source)[16],
                              const uint8_t (&destination)[16])
{
    ARP_VXLAN_KEY key = {vrId, vrfIndex};
    std::memcpy(key.source, source, sizeof key.source);
    std::memcpy(key.destination, destination, sizeof key.destination);
    return key;
}

uint32_t ARP_VXLAN_GetTnlAddrLen(uint8_t tunnelType)
{
    switch (tunnelType) {
    case ARP_TUNNEL_IPV4:
    case ARP_TUNNEL_VXLAN:
        return 4;
    case ARP_TUNNEL_VXLAN6:
        return 16;
    default:
        return 0;
    }
}

void ARP_VXLAN_ProcTunnel(uint32_t itemType, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    if (itemType == TUNNEL_UPDATE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], notify vxlan tunnel %s", info.status ? "up" : "down");
        ARP_VXLAN_ProcUpdate(info, true, ctx);
    } else if (itemType == TUNNEL_DELETE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], notify vxlan tunnel delete");
        ARP_VXLAN_ProcDel(info, ctx);
    }
}

void ARP_VXLAN_VNI_ProcVTunnel(uint32_t itemType, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    if (itemType == VNI_UPDATE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], notify vxlan vntunnel update");
        ARP_VXLAN_VNI_ProcUpdate(info, true, ctx);
    } else if (itemType == VNI_DELETE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], notify vxlan vntunnel delete");
        ARP_VXLAN_VNI_ProcDel(info, ctx);
    }
}

void ARP_VXLAN_SetEntryDelFlag(uint32_t vrId, ARP_COMP_CB *ctx)
{
    for (ARP_VXLAN_TNL &tunnel : Tunnels(ctx->vxlan->tunnels)) {
        if (tunnel.key.vrId != vrId) {
            continue;
        }
        tunnel.deleteMark = 1;
        for (ARP_VXLAN_TNL_VNI &record : Vnis(tunnel.vnis)) {
            record.deleteMark = 1;
        }
    }
}

void ARP_VXLAN_DelEntryByDelFlag(uint32_t vrId, ARP_COMP_CB *ctx)
{
    DeleteWhere(ctx, [&](const ARP_VXLAN_TNL &tunnel, const ARP_VXLAN_TNL_VNI *record) {
        const bool isTold = tunnel.key.vrId != vrId || !(record ? record->deleteMark : tunnel.deleteMark);
        return !isTold && !(record ? IsConfigured(*record) : HasConfigured(tunnel));
    });
    ARP_TBL_EndStranded(vrId, ctx);
}

ARP_VXLAN_TNL *ARP_VXLAN_SearchVxlan(const ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx)
{
    return ARP_VXLAN_TREE::Find(ctx->vxlan->tunnels, *info);
}

ARP_VXLAN_TNL_VNI *ARP_VXLAN_VNI_SearchVxlanVni(const ARP_VXLAN_TNL *tunnel, uint32_t vni, ARP_COMP_CB *)
{
    return tunnel ? ARP_VXLAN_VNI_TREE::Find(tunnel->vnis, vni) : nullptr;
}

ARP_VXLAN_TNL_VNI *ARP_VXLAN_SearchVxlanVniEntry(const ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx)
{
    return ARP_VXLAN_VNI_SearchVxlanVni(ARP_VXLAN_SearchVxlan(info, ctx), info->vni, ctx);
}

ARP_VXLAN_TNL_VNI *ARP_VXLAN_FindVxlanTnl(const ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_BASE_INFO wanted = *info;
    constexpr uint8_t TYPES[] = {ARP_TUNNEL_IPV4, ARP_TUNNEL_VXLAN, ARP_TUNNEL_VXLAN6};
    for (const uint8_t type : TYPES) {
        wanted.tunnelType = type;
        if (ARP_VXLAN_TNL_VNI *record = ARP_VXLAN_SearchVxlanVniEntry(&wanted, ctx)) {
            return record;
        }
    }
    return nullptr;
}

bool ARP_VXLAN_CheckVxlanVniForPkt(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const ARP_VXLAN_BASE_INFO info = ARP_VXLAN_FillVxlanVniKeyByPkt(*link);
    return ARP_VXLAN_SearchVxlanVniEntry(&info, ctx);
}

ARP_VXLAN_TNL *ARP_VXLAN_ProcUpdate(const ARP_VXLAN_BASE_INFO &info, bool reported, ARP_COMP_CB *ctx)
{
    bool created = false;
    ARP_VXLAN_TNL *tunnel = ARP_VXLAN_SearchOrCreateVxlan(info, &created, ctx);
    if (!tunnel) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], ProcUPDATE, vxlanEntry is null");
        return nullptr;
    }
    if (info.tunnelType == ARP_TUNNEL_VXLAN6) {
        ARP_VXLAN_Number(tunnel, info.tunnelId, ctx);
    }
    tunnel->deleteMark = 0;
    if (reported) {
        tunnel->reported = 1;
        tunnel->tunnelId = info.tunnelId;  // a VNI or an entry may have come first, and knew none
    }
    if (tunnel->status != info.status) {
        tunnel->status = info.status;
        ARP_DFS_ActiveSndUpdateForTnl(tunnel, ctx);
        if (info.status == 0) {
            ARP_TBL_VXLAN_ProcArpTblByVxlanStatus(*tunnel, ctx);
        }
    }
    if (created) {
        UseNewTunnel(*tunnel, info, ctx);
    }
    return tunnel;
}

ARP_VXLAN_TNL_VNI *ARP_VXLAN_VNI_ProcUpdate(const ARP_VXLAN_BASE_INFO &info, bool reported, ARP_COMP_CB *ctx)
{
    bool created = false;
    ARP_VXLAN_TNL *tunnel = ARP_VXLAN_SearchOrCreateVxlan(info, &created, ctx);
    if (!tunnel) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], failed to get vxlan entry");
        return nullptr;
    }
    if (created) {
        if (info.tunnelType == ARP_TUNNEL_VXLAN6) {
            ARP_VXLAN_Number(tunnel, info.tunnelId, ctx);
        }
        UseNewTunnel(*tunnel, info, ctx);
    }
    ARP_VXLAN_TNL_VNI *record = ARP_VXLAN_VNI_SearchOrCreateVxlanVni(tunnel, info.vni, &created, ctx);
    if (!record) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], failed to get vxlan vni entry");
        return nullptr;
    }
    ARP_DFS_ActiveSndUpdateForTnl(tunnel, ctx);
    record->deleteMark = 0;
    record->reported |= reported;
    if (created) {
        ARP_TBL_ReturnStranded(*tunnel, record, ctx);
        ARP_TBL_AddArpTblByMatchTnl(info, ARP_TBL_IsNeedBuildCtrlTable, ctx);
    }
    return record;
}

void ARP_VXLAN_DelVxlan(ARP_VXLAN_TNL *tunnel, ARP_COMP_CB *ctx)
{
    while (ARP_VXLAN_TNL_VNI *record = ARP_VXLAN_VNI_TREE::First(tunnel->vnis)) {
        ARP_VXLAN_VNI_DelVxlanVni(tunnel, record, ctx);
    }
    ARP_VXLAN_SetIndex(tunnel, 0, ctx);
    ARP_VXLAN_TREE::Remove(ctx->vxlan->tunnels, *tunnel);
    ARP_TBL_DelVxlanEntryArpTblList(*tunnel, ctx);
    ARP_Free(tunnel);
}

void ARP_VXLAN_VNI_DelVxlanVni(ARP_VXLAN_TNL *tunnel, ARP_VXLAN_TNL_VNI *record, ARP_COMP_CB *ctx)
{
    ARP_TBL_VXLAN_ProcArpTblByDelVxlanVni(*record, ctx);
    ARP_VXLAN_VNI_TREE::Remove(tunnel->vnis, *record);
    ARP_Free(record);
}

void ARP_VXLAN_DelAllVxlan(ARP_COMP_CB *ctx)
{
    while (ARP_VXLAN_TNL *tunnel = ARP_VXLAN_TREE::First(ctx->vxlan->tunnels)) {
        ARP_VXLAN_DelVxlan(tunnel, ctx);
    }
}

void ARP_VXLAN_KeepUsed(ARP_COMP_CB *ctx)
{
    for (ARP_VXLAN_TNL &tunnel : Tunnels(ctx->vxlan->tunnels)) {
        tunnel.reported = 0;
        for (ARP_VXLAN_TNL_VNI &record : Vnis(tunnel.vnis)) {
            record.reported = 0;
        }
    }
    DeleteWhere(ctx, [](const ARP_VXLAN_TNL &tunnel, const ARP_VXLAN_TNL_VNI *record) {
        return record ? record->entries.count == 0 : tunnel.vnis.count + tunnel.redirects.count == 0;
    });
}

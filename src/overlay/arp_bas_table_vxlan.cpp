#include "overlay/arp_bas_table_vxlan.h"

#include <utility>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_tunnel.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_vr.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/walk.h"

namespace {

constexpr uint32_t REDIRECT_GOES = 5;  // seconds

using Ties = ARP_LIST_Each<&ARP_TBL_TNL_INFO::link>;

bool IsRedirect(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_RD;
}

// ---- from an entry to its tunnel

ARP_VXLAN_KEY ARP_VXLAN_FillSipDipKeyByArpTbl(const ARP_TBL_ENTRY &entry)
{
    const ARP_TBL_TNL_INFO &tunnel = *entry.tunnel;
    const uint32_t vrId = entry.key.VrIndex, vrfIndex = tunnel.TunnelVrfId;
    return entry.Encaptype == ARP_TBL_ENCAP_IPV6
               ? ARP_VXLAN_KeyOf(vrId, vrfIndex, tunnel.TunnelSrcIpv6, tunnel.TunnellDstIpv6)
               : ARP_VXLAN_KeyOf(vrId, vrfIndex, tunnel.TunnelSrcIp, tunnel.TunnellDstIp);
}

/// False for an entry that leads through no VXLAN tunnel.
bool ARP_VXLAN_FillVxlanVniKeyByArpTbl(const ARP_TBL_ENTRY &entry, ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx)
{
    if (!entry.tunnel) {
        return false;
    }
    if (entry.Encaptype != ARP_TBL_ENCAP_IPV4_VXLAN && entry.Encaptype != ARP_TBL_ENCAP_IPV6) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_TABLE], FillVxlanVniKeyByArpTbl, encapType = %u", entry.Encaptype);
        return false;
    }
    *info = {.vni = entry.tunnel->TunnelEncapId,
             .tunnelId = entry.tunnel->TunnelId,
             .key = ARP_VXLAN_FillSipDipKeyByArpTbl(entry),
             .tunnelType = entry.tunnel->TunnelType};
    return true;
}

// ---- entries without their tunnel

constexpr uint32_t TUNNEL_ITSELF = 0xFFFFFFFF;  // in place of a VNI: what redirect entries miss

uint32_t CompareMissing(const ARP_VXLAN_STRANDED &place, const ARP_VXLAN_BASE_INFO &info)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(place.missing.tunnelType, info.tunnelType),
                         ARP_VXLAN_KeyCmp(place.missing.key, info.key),
                         ARP_RBT_CompareValue(place.missing.vni, info.vni));
}

using StrandedTree = ARP_RBT<&ARP_VXLAN_STRANDED::node, CompareMissing>;

ARP_VXLAN_BASE_INFO MissingOf(const ARP_TBL_ENTRY &entry, const ARP_VXLAN_BASE_INFO &info)
{
    return {.vni = IsRedirect(&entry) ? TUNNEL_ITSELF : info.vni, .key = info.key, .tunnelType = info.tunnelType};
}

void Strand(ARP_TBL_ENTRY &entry, ARP_COMP_CB *ctx)
{
    ARP_TABLE_RemoveTbl2TnlSrvList(&entry);
    ARP_VXLAN_BASE_INFO info;
    if (!ARP_VXLAN_FillVxlanVniKeyByArpTbl(entry, &info, ctx)) {
        return;
    }
    if (info.tunnelType == ARP_TUNNEL_VXLAN6) {
        const ARP_VXLAN_TNL *tunnel = ARP_VXLAN_SearchVxlan(&info, ctx);
        entry.tunnel->TunnelId = tunnel ? tunnel->index : 0;  // the index that it had may be another one's soon
    }
    const ARP_VXLAN_BASE_INFO missing = MissingOf(entry, info);
    ARP_VXLAN_STRANDED *place =
        ARP_RBT_FindOrNew<StrandedTree, &ARP_VXLAN_STRANDED::missing>(ctx->vxlan->stranded, missing, ARP_MEM_MAIN, ctx);
    ARP_TABLE_AddTbl2TnlSrvList(&entry, place ? &place->entries : &ctx->vxlan->untied);
}

void SetIndexOf(ARP_TBL_ENTRY &entry, uint32_t index, ARP_COMP_CB *ctx)
{
    if (std::exchange(entry.tunnel->TunnelId, index) != index) {
        ARP_ENTRY_Tell(&entry, ARP_CHANGE_ADD, ARP_TO_TABLES, nullptr, ctx);
    }
}

void FreePlace(ARP_VXLAN_STRANDED *place, ARP_COMP_CB *ctx)
{
    StrandedTree::Remove(ctx->vxlan->stranded, *place);
    ARP_Free(place);
}

/// An entry waits no more: its place goes with the last one.
void LeavePlace(const ARP_TBL_ENTRY &entry, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_STRANDED *place = StrandedTree::Find(ctx->vxlan->stranded, MissingOf(entry, info));
    if (place && place->entries.count == 0) {
        FreePlace(place, ctx);
    }
}

// ---- ties

uint32_t ARP_VXLAN_AttachVxlanEntry(ARP_TBL_ENTRY *entry, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_TNL *tunnel = ARP_VXLAN_SearchVxlan(&info, ctx);
    if (!tunnel) {
        tunnel = ARP_VXLAN_ProcUpdate(info, false, ctx);
    }
    if (!tunnel) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_TABLE], AttachVxlanEntry, faild to create vxlan");
        ARP_TABLE_AddTbl2TnlSrvList(entry, &ctx->vxlan->untied);
        return ARP_RESULT_FAIL;
    }
    ARP_TABLE_AddTbl2TnlSrvList(entry, &tunnel->redirects);
    return ARP_RESULT_OK;
}

/// Only the tunnel service tells the primary board which VNIs there are, unless the configuration does.
uint32_t ARP_VXLAN_AttachVxlanVniEntry(ARP_TBL_ENTRY *entry, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_TNL_VNI *record = ARP_VXLAN_SearchVxlanVniEntry(&info, ctx);
    if (!record && ARP_HA_IsPrimaryState(ctx) && entry->key.ArpType != ARP_TBL_TYPE_STATIC) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_TABLE], AttachVxlanVniEntry, faild to get vxlan");
        Strand(*entry, ctx);  // after a restart entries come first
        return ARP_RESULT_FAIL;
    }
    if (!record) {
        record = ARP_VXLAN_VNI_ProcUpdate(info, false, ctx);
    }
    if (!record) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_TABLE], AttachVxlanVniEntry, faild to create vxlan");
        ARP_TABLE_AddTbl2TnlSrvList(entry, &ctx->vxlan->untied);
        return ARP_RESULT_FAIL;
    }
    ARP_TABLE_AddTbl2TnlSrvList(entry, &record->entries);
    return ARP_RESULT_OK;
}

/// An entry left its tunnel: what was there for entries alone goes with the last one.
void ARP_VXLAN_DelLastArpTbl(const ARP_TBL_ENTRY *entry, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    const bool madeRecords = !ARP_HA_IsPrimaryState(ctx) || entry->key.ArpType == ARP_TBL_TYPE_STATIC;
    ARP_VXLAN_TNL *tunnel = madeRecords ? ARP_VXLAN_SearchVxlan(&info, ctx) : nullptr;
    if (!tunnel) {
        return;
    }
    if (!IsRedirect(entry)) {
        ARP_VXLAN_TNL_VNI *record = ARP_VXLAN_VNI_SearchVxlanVni(tunnel, info.vni, ctx);
        if (record && (record->reported || record->entries.count != 0)) {
            return;
        }
        if (record) {
            ARP_VXLAN_VNI_DelVxlanVni(tunnel, record, ctx);
        }
    }
    if (!tunnel->reported && tunnel->redirects.count == 0 && tunnel->vnis.count == 0) {
        ARP_VXLAN_DelVxlan(tunnel, ctx);
    }
}

// ---- entries whose tunnel goes

void ARP_TNL_AddWaitList2DelArpTbl(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!ARP_ENTRY_IsDoomed(entry)) {
        entry->reason = ARP_TBL_REASON_PV_DEL;
        ARP_ENTRY_Queue(entry, ctx);
    }
}

/// Lets a redirect entry age, unless its host is being probed already.
void ARP_TBL_DelRdTbl(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (IsRedirect(entry)) {
        entry->reason = ARP_TBL_REASON_OTHER;
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    }
    ARP_ENTRY_ProbeSoon(entry, REDIRECT_GOES, ARP_TBL_TIMEOUT_HOST_GONE, ctx);
}

// ---- remote hosts behind a tunnel

bool ARP_TBL_IsSameVtepSrc(const ARP_BD_NODE &bd, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx)
{
    switch (ARP_VXLAN_GetTnlAddrLen(info.tunnelType)) {
    case ARP_VTEP_IPV4:
        return info.key.source[0] == ARP_BD_GetLocalVtepIPv4(&bd, ctx);
    case ARP_VTEP_IPV6:
        return std::memcmp(info.key.source, bd.vr->VtepIPv6, ARP_VTEP_IPV6) == 0;
    default:
        return false;
    }
}

ARP_VXLAN_TNL *TunnelOf(const ARP_TBL_ENTRY &entry, ARP_COMP_CB *ctx)
{
    const ARP_VXLAN_KEY key = ARP_VXLAN_FillSipDipKeyByArpTbl(entry);
    return ARP_VXLAN_SearchSipDipEntry(&key, ctx);
}

}  // namespace

void ARP_ENTRY_TieToTunnel(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_BASE_INFO info;
    if (!ARP_VXLAN_FillVxlanVniKeyByArpTbl(*entry, &info, ctx)) {
        return;
    }
    const ARP_MEM_HARMLESS harmless(ctx);  // ARP_TBL_MakeUpTies
    const uint32_t result = IsRedirect(entry) ? ARP_VXLAN_AttachVxlanEntry(entry, info, ctx)
                                              : ARP_VXLAN_AttachVxlanVniEntry(entry, info, ctx);
    if (result == ARP_RESULT_OK) {
        ARP_TBL_UpdateVxlanTnlId(entry, ctx);
    }
}

void ARP_ENTRY_UntieFromTunnel(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TABLE_RemoveTbl2TnlSrvList(entry);  // also when its data name another tunnel by now
    ARP_VXLAN_BASE_INFO info;
    if (!ARP_VXLAN_FillVxlanVniKeyByArpTbl(*entry, &info, ctx)) {
        return;
    }
    LeavePlace(*entry, info, ctx);
    ARP_VXLAN_DelLastArpTbl(entry, info, ctx);
    if (entry->Encaptype == ARP_TBL_ENCAP_IPV6 && TunnelOf(*entry, ctx)) {
        entry->tunnel->TunnelId = 0;
    }
}

void ARP_TBL_MakeUpTies(ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    for (uint32_t left = ctx->vxlan->untied.count; left > 0 && !harmless.HasRefused(); left--) {
        ARP_TBL_ENTRY *entry = ARP_LIST_First<&ARP_TBL_TNL_INFO::link>(ctx->vxlan->untied)->entry;
        ARP_TABLE_RemoveTbl2TnlSrvList(entry);
        const uint32_t index = entry->tunnel->TunnelId;
        ARP_ENTRY_TieToTunnel(entry, ctx);
        if (entry->tunnel->TunnelId != index) {
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_TABLES, nullptr, ctx);
        }
    }
}

void ARP_TBL_UpdateVxlanTnlId(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_TNL *tunnel = entry->tunnel && entry->Encaptype == ARP_TBL_ENCAP_IPV6 ? TunnelOf(*entry, ctx) : nullptr;
    if (!tunnel) {
        return;
    }
    if (!ARP_HA_IsPrimaryState(ctx) && entry->tunnel->TunnelId != 0) {
        ARP_VXLAN_SetIndex(tunnel, entry->tunnel->TunnelId, ctx);
    }
    entry->tunnel->TunnelId = tunnel->index;
}

uint32_t ARP_TBL_FillVxlanVniKeyBySuppData(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_VXLAN_BASE_INFO *info,
                                           ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    *info = {.vni = bd->VniId, .key = {bd->VrId, ifnet->VrfIndex}};
    if (host->uiVtepIpLen == ARP_VTEP_IPV4) {
        info->key = ARP_VXLAN_KeyOf(bd->VrId, ifnet->VrfIndex, ARP_BD_GetLocalVtepIPv4(bd, ctx), host->uiVtepIp);
    } else if (host->uiVtepIpLen == ARP_VTEP_IPV6) {
        info->key = ARP_VXLAN_KeyOf(bd->VrId, ifnet->VrfIndex, bd->vr->VtepIPv6, host->vtepIpv6);
    }
    return ARP_RESULT_OK;
}

bool ARP_TBL_IsNeedBuildRdTable(const ARP_IFNET &, const ARP_BSUPP_NODE &host)
{
    return host.ArpType == ARP_HOST_REDIRECT && host.ucEvpnMode == ARP_HOST_BY_VNI && host.uiOutIfIndex == 0;
}

bool ARP_TBL_IsNeedBuildCtrlTable(const ARP_IFNET &ifnet, const ARP_BSUPP_NODE &host)
{
    return host.ArpType == ARP_HOST_CONTROL && host.ucEvpnMode == ARP_HOST_BY_VNI && ifnet.CtlTblEn != 0 &&
           host.uiVtepIpLen != ARP_VTEP_IPV6;
}

void ARP_TBL_AddArpTblByMatchTnl(const ARP_VXLAN_BASE_INFO &info, ARP_TBL_MATCH match, ARP_COMP_CB *ctx)
{
    const uint32_t vrId = info.key.vrId, length = ARP_VXLAN_GetTnlAddrLen(info.tunnelType);
    const ARP_VNI_KEY vni = {vrId, info.vni};
    const bool isForVni = match == ARP_TBL_IsNeedBuildCtrlTable;  // hosts of other domains have another one
    const ARP_BD_NODE *domainOfVni = isForVni ? ARP_BD_GetBdByVniKey(&vni, ctx) : nullptr;
    if (isForVni && !domainOfVni) {
        return;
    }
    const DUX_RBT_TREE &hosts = ctx->suppHosts->byVtep;
    const auto isMeant = [&](const ARP_BSUPP_NODE &host) {
        const uint32_t bdId = isForVni ? domainOfVni->BdId : host.uiBdId;
        return ARP_NVO3_BSUPP_VtepKeyCmp(host, {vrId, length, info.key.destination, bdId, host.uiHostIp}) ==
               ARP_RBT_EQUAL;
    };
    const uint32_t first = isForVni ? domainOfVni->BdId : 0;
    for (auto *host = ARP_BSUPP_VTEP_TREE::AtOrAfter(hosts, {vrId, length, info.key.destination, first, 0});
         host && isMeant(*host); host = ARP_BSUPP_VTEP_TREE::Next(hosts, *host)) {
        const ARP_BD_NODE *bd = ARP_BSUPP_BD_TREE::Linked(*host) ? ARP_BD_GetBD(vrId, host->uiBdId, ctx) : nullptr;
        if (!bd) {
            continue;
        }
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
        if (ifnet && (ifnet->IfStatus & ARP_IF_PROTOCOL_UP) && match(*ifnet, *host) &&
            ARP_TBL_IsSameVtepSrc(*bd, info, ctx) && !ARP_POLICY_IsIfNormalIp(ifnet, host->uiHostIp, ctx)) {
            ARP_TABLE_LinkSuppTbl2WaitList(host, 0, ctx);
        }
    }
}

void ARP_TBL_ReturnStranded(ARP_VXLAN_TNL &tunnel, ARP_VXLAN_TNL_VNI *record, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_STRANDED *place = StrandedTree::Find(
        ctx->vxlan->stranded,
        {.vni = record ? record->vni : TUNNEL_ITSELF, .key = tunnel.key, .tunnelType = tunnel.tunnelType});
    if (!place) {
        return;
    }
    for (const ARP_TBL_TNL_INFO &tie : Ties(place->entries)) {
        ARP_TBL_ENTRY &entry = *tie.entry;
        ARP_TABLE_AddTbl2TnlSrvList(&entry, record ? &record->entries : &tunnel.redirects);
        if (tunnel.tunnelType == ARP_TUNNEL_VXLAN6) {
            SetIndexOf(entry, tunnel.index, ctx);
        }
    }
    FreePlace(place, ctx);
}

void ARP_TBL_EndStranded(uint32_t vrId, ARP_COMP_CB *ctx)
{
    for (const ARP_VXLAN_STRANDED &place : ARP_RBT_Each<&ARP_VXLAN_STRANDED::node>(ctx->vxlan->stranded)) {
        for (const ARP_TBL_TNL_INFO &tie : Ties(place.entries)) {
            ARP_TBL_ENTRY &entry = *tie.entry;
            if (place.missing.key.vrId == vrId && entry.key.ArpType != ARP_TBL_TYPE_STATIC && !IsRedirect(&entry)) {
                ARP_TNL_AddWaitList2DelArpTbl(&entry, ctx);
            }
        }
    }
}

void ARP_TBL_ForgetStranded(ARP_COMP_CB *ctx)
{
    while (ARP_VXLAN_STRANDED *place = StrandedTree::First(ctx->vxlan->stranded)) {
        for (const ARP_TBL_TNL_INFO &tie : Ties(place->entries)) {
            ARP_TBL_ENTRY &entry = *tie.entry;
            ARP_TABLE_RemoveTbl2TnlSrvList(&entry);
        }
        FreePlace(place, ctx);
    }
    for (const ARP_TBL_TNL_INFO &tie : Ties(ctx->vxlan->untied)) {
        ARP_TBL_ENTRY &entry = *tie.entry;
        ARP_TABLE_RemoveTbl2TnlSrvList(&entry);
    }
}

void ARP_TBL_FollowIndex(const ARP_VXLAN_TNL &tunnel, ARP_COMP_CB *ctx)
{
    const auto follow = [&](const ARP_LIST &entries) {
        for (const ARP_TBL_TNL_INFO &tie : Ties(entries)) {
            ARP_TBL_ENTRY &entry = *tie.entry;
            SetIndexOf(entry, tunnel.index, ctx);
        }
    };
    follow(tunnel.redirects);
    for (const ARP_VXLAN_TNL_VNI &record : ARP_RBT_Each<&ARP_VXLAN_TNL_VNI::node>(tunnel.vnis)) {
        follow(record.entries);
    }
    const ARP_VXLAN_BASE_INFO first = {.key = tunnel.key, .tunnelType = tunnel.tunnelType};
    const ARP_VXLAN_STRANDED *place = StrandedTree::AtOrAfter(ctx->vxlan->stranded, first);
    for (; place && ARP_VXLAN_TnlCmp(tunnel, place->missing) == ARP_RBT_EQUAL;
         place = StrandedTree::Next(ctx->vxlan->stranded, *place)) {
        follow(place->entries);
    }
}

void ARP_TBL_VXLAN_ProcArpTblByVxlanStatus(const ARP_VXLAN_TNL &tunnel, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_VNI_TREE::Walk(
        tunnel.vnis, [](const ARP_VXLAN_TNL_VNI &record) { return record.vni; },
        [&](ARP_VXLAN_TNL_VNI &record) {
            ARP_TABLE_WalkList<&ARP_TBL_TNL_INFO::link>(record.entries, [&](ARP_TBL_ENTRY *entry) {
                if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
                    ARP_TABLE_TimeoutDynArpTable(entry, ARP_TBL_TIMEOUT_BROADCAST, ctx);
                }
            });
        });
    ctx->table->FlushProbeNum = 0;
}

void ARP_TBL_VXLAN_ProcArpTblByDelVxlanVni(ARP_VXLAN_TNL_VNI &record, ARP_COMP_CB *ctx)
{
    for (const ARP_TBL_TNL_INFO &tie : Ties(record.entries)) {
        ARP_TBL_ENTRY &entry = *tie.entry;
        if (entry.key.ArpType == ARP_TBL_TYPE_STATIC) {
            Strand(entry, ctx);
        } else {
            ARP_TABLE_RemoveTbl2TnlSrvList(&entry);
            ARP_TNL_AddWaitList2DelArpTbl(&entry, ctx);
        }
    }
}

void ARP_TBL_DelVxlanEntryArpTblList(ARP_VXLAN_TNL &tunnel, ARP_COMP_CB *ctx)
{
    for (const ARP_TBL_TNL_INFO &tie : Ties(tunnel.redirects)) {
        ARP_TBL_ENTRY &entry = *tie.entry;
        Strand(entry, ctx);
        ARP_TBL_DelRdTbl(&entry, ctx);
    }
}

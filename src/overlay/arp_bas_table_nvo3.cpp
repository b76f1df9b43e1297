#include "overlay/arp_bas_table_nvo3.h"

#include <utility>

#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_bd.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_timer.h"
#include "frame/jobs.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "overlay/arp_vstm_producer.h"
#include "overlay/host_changes.h"
#include "overlay/move_alarms.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/arp_bas_vr.h"
#include "table/walk.h"

namespace {

void ARP_TABLE_ProcRdHostTbl(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (!std::exchange(host->losesRedirect, false)) {
        ARP_TABLE_CheckAndAddRdTable(bd, host, ctx);
        return;
    }
    ARP_NVO3_BSUPP_SetKind(bd, host, ARP_HOST_DYNAMIC, ctx);
    if (ARP_HA_IsPrimaryState(ctx)) {
        ARP_HA_RealBackupBdSupp(host, ARP_HA_KEPT, ctx);
    }
}

/// Tells of a local host, and gives a remote one its entry.
void ARP_TABLE_ProcUpdateSuppTbl(ARP_BSUPP_NODE *host, ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    if (!bd) {
        return;
    }
    if (ARP_NVO3_BSUPP_IsL2Local(*host)) {
        ARP_BSUPP_CACHE_DispatchToSendCache(host, ctx);
    } else if (host->ArpType == ARP_HOST_REDIRECT) {
        ARP_TABLE_ProcRdHostTbl(bd, host, ctx);
    } else {
        ARP_TABLE_CheckAndAddCtlTable(bd, host, ctx);
    }
    host->withdrawMark = 0;
}

void Delete(ARP_BSUPP_NODE *host, ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    if (ARP_NVO3_BSUPP_IsL2Local(*host)) {
        ARP_BSUPP_CACHE_DispatchToSendCache(host, ctx);
    }
    if (bd) {
        ARP_TABLE_DelArpTableByHostInfo(bd, host->uiHostIp, ctx);
    }
    ARP_NVO3_BSUPP_DelNode(bd, host, ctx);
}

/// The bridge domain of an interface, or null.
ARP_BD_NODE *BdOf(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return ifnet && ifnet->IfPhyType == ARP_IF_VBDIF ? ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx) : nullptr;
}

/// The bridge domain that a resolved entry was learnt in, when its interface serves one; else null.
ARP_BD_NODE *BdOf(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    const bool isKnown = ifnet && ifnet->IfPhyType == ARP_IF_VBDIF && !ARP_ENTRY_IsIncomplete(entry);
    return isKnown ? ARP_BD_GetBD(entry->key.VrIndex, ARP_ENTRY_Domain(entry), ctx) : nullptr;
}

bool IsUp(const ARP_IFNET *ifnet)
{
    return ifnet->IfStatus & ARP_IF_PROTOCOL_UP;
}

/// An entry that another interface of the entry's host led to before.
void DealMove(const ARP_BD_NODE *bd, const ARP_TBL_ENTRY *entry, uint32_t previousOutIfIndex, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE now, before;
    ARP_TABLE_BuildBSuppByTbl(entry, &now, entry->WorkIfIndex, ctx);
    ARP_TABLE_BuildBSuppByTbl(entry, &before, previousOutIfIndex, ctx);
    ARP_NVO3_DealHostAlarm(bd->vr, bd, &now, &before, ctx);
}

/// What somebody configured of a host may tell another place than the one where it was known.
void DealConfigured(const ARP_BD_NODE *bd, const ARP_TBL_ENTRY *entry, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE image;
    ARP_TABLE_BuildBSuppByTbl(entry, &image, entry->WorkIfIndex, ctx);
    ARP_TABLE_BuildBSuppVtepByTbl(entry, &image);
    ARP_NVO3_DealHostAlarm(bd->vr, bd, &image, host, ctx);
}

/// The entry that went was on no interface: a bridge domain in its VPN may have a host with this address.
void ARP_TABLE_RefreshRdTblNoIf(uint32_t ipAddr, uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return;
    }
    for (const ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr->bds)) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd.ifIndex, ctx);
        if (ifnet && ifnet->VrfIndex == vrfIndex) {
            ARP_TABLE_RefreshRdTblByIp(ipAddr, ifnet, ctx);
            return;
        }
    }
}

}  // namespace

// ---- what an entry says of its host

void ARP_TABLE_BuildBSuppVtepByTbl(const ARP_TBL_ENTRY *entry, ARP_BSUPP_NODE *image)
{
    if (!ARP_ENTRY_HasTunnel(entry)) {
        return;
    }
    if (entry->Encaptype == ARP_TBL_ENCAP_IPV6) {
        image->uiVtepIpLen = ARP_VTEP_IPV6;
        std::memcpy(image->vtepIpv6, entry->tunnel->TunnellDstIpv6, ARP_VTEP_IPV6);
    } else {
        image->uiVtepIpLen = ARP_VTEP_IPV4;
        image->uiVtepIp = entry->tunnel->TunnellDstIp;
    }
}

void ARP_TABLE_BuildBSuppByTbl(const ARP_TBL_ENTRY *entry, ARP_BSUPP_NODE *image, uint32_t outIfIndex, ARP_COMP_CB *ctx)
{
    *image = {};
    image->uiVrId = entry->key.VrIndex;
    image->uiBdId = entry->BridgeID;
    image->uiHostIp = entry->key.IpAddr;
    image->MacAddr = entry->MacAddr;
    image->PeVid = entry->PeVid;
    image->CeVid = entry->CeVid;
    image->uiOutIfIndex = outIfIndex;
    image->isStatic = entry->key.ArpType == ARP_TBL_TYPE_STATIC;
    if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
        if (ifnet && ifnet->MacAddr == entry->MacAddr) {
            image->isStatic = 1;
            image->flags = ARP_HOST_HAS_GATEWAY_MAC;
        }
        if (ARP_ENTRY_HasTunnel(entry)) {
            ARP_TABLE_BuildBSuppVtepByTbl(entry, image);
            image->ucHostType = ARP_HOST_REMOTE;
            return;
        }
    }
    image->ucIsL2Local = 1;
    image->ucHostType = ARP_HOST_LOCAL;
}

void ARP_TABLE_ProcLocBSuppByAdd(ARP_TBL_ENTRY *entry, uint32_t previousOutIfIndex, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC ? BdOf(entry, ctx) : nullptr;
    if (!bd) {
        return;
    }
    if (ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, entry->key.IpAddr, ctx)) {
        ARP_BSUPP_NODE image;
        ARP_TABLE_BuildBSuppByTbl(entry, &image, entry->WorkIfIndex, ctx);
        ARP_NVO3_DealHostAlarm(bd->vr, bd, &image, host, ctx);
        ARP_NVO3_DeleBdSuppNode(bd, host, ctx);
    } else if (previousOutIfIndex != 0 && entry->WorkIfIndex != 0 && previousOutIfIndex != entry->WorkIfIndex) {
        DealMove(bd, entry, previousOutIfIndex, ctx);
    }
}

void ARP_TABLE_ProcLocBSuppByUpd(ARP_TBL_ENTRY *entry, uint32_t oldType, uint32_t newType,
                                 const ARP_BSUPP_NODE *oldImage, uint32_t wasIncomplete, ARP_COMP_CB *ctx)
{
    const ARP_BD_NODE *bd = newType == ARP_TBL_TYPE_DYNAMIC ? BdOf(entry, ctx) : nullptr;
    if (!bd) {
        return;
    }
    if (oldType != ARP_TBL_TYPE_DYNAMIC) {
        ARP_TABLE_ProcLocBSuppByAdd(entry, oldImage->uiOutIfIndex, ctx);
    } else if (wasIncomplete) {
        ARP_TABLE_ProcLocBSuppByAdd(entry, entry->WorkIfIndex, ctx);
    } else if (oldImage->uiOutIfIndex != entry->WorkIfIndex) {
        ARP_BSUPP_NODE image;
        ARP_TABLE_BuildBSuppByTbl(entry, &image, entry->WorkIfIndex, ctx);
        ARP_NVO3_DealHostAlarm(bd->vr, bd, &image, oldImage, ctx);
    }
}

void ARP_TABLE_ProcHostConflictByUpd(const ARP_TBL_ENTRY *entry, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (entry->WorkIfIndex == 0 && !ARP_ENTRY_HasTunnel(entry)) {
        return;  // configured without a place: nobody says that it moved
    }
    if (const ARP_BD_NODE *bd = ARP_BD_GetBD(entry->key.VrIndex, ARP_ENTRY_Domain(entry), ctx)) {
        DealConfigured(bd, entry, host, ctx);
    }
}

void ARP_TABLE_DelBdSuppByTbl(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool isShared = entry->key.ArpType == ARP_TBL_TYPE_IF && ifnet->DistriEnable == 1;
    const ARP_BD_NODE *bd = isShared ? nullptr : BdOf(ifnet, ctx);
    const ARP_BSUPP_NODE *host = bd ? ARP_NVO3_BSUPP_GetNode(bd, entry->key.IpAddr, ctx) : nullptr;
    if (host) {
        DealConfigured(bd, entry, host, ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Conflict with remote host, ip (0x%x)", entry->key.IpAddr);
    }
}

// ---- entries towards remote hosts

void ARP_TABLE_SaveFlowInfo(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_FLOW_DATA *flow, ARP_COMP_CB *ctx)
{
    *flow = {.vni = bd->VniId,
             .destinationVtep = host->uiVtepIp,
             .sourceVtep = ARP_BD_GetLocalVtepIPv4(bd, ctx),
             .ifIndex = bd->ifIndex,
             .bdId = bd->BdId,
             .mac = host->MacAddr};
}

void ARP_TABLE_SetTblDataByFlowData(const ARP_FLOW_DATA *flow, ARP_TBL_DATA *data, ARP_COMP_CB *)
{
    constexpr uint8_t VXLAN_TUNNEL = 39;
    data->IfIndex = flow->ifIndex;
    data->WorkIfIndex = data->uiWorkMainIfIndex = 0;
    data->BridgeID = flow->bdId;
    data->BridgeType = ARP_LINK_KIND_BD;
    data->MacAddr = flow->mac;
    data->FlowId = ARP_NO_FLOW;
    data->Encaptype = ARP_TBL_ENCAP_IPV4_VXLAN;
    data->TunnelType = VXLAN_TUNNEL;
    data->TunnelEncapId = flow->vni;
    data->TunnelSrcIp = flow->sourceVtep;
    data->TunnellDstIp = flow->destinationVtep;
}

uint32_t ARP_TABLE_RefreshFlowTblByIp(uint32_t ipAddr, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = BdOf(ifnet, ctx);
    ARP_BSUPP_NODE *host = bd ? ARP_NVO3_BSUPP_GetNode(bd, ipAddr, ctx) : nullptr;
    return host && host->ArpType == ARP_HOST_CONTROL ? ARP_TABLE_CheckAndAddCtlTable(bd, host, ctx) : ARP_RESULT_FAIL;
}

void ARP_TABLE_RefreshRdTblByIp(uint32_t ipAddr, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = BdOf(ifnet, ctx);
    ARP_BSUPP_NODE *host = bd ? ARP_NVO3_BSUPP_GetNode(bd, ipAddr, ctx) : nullptr;
    if (host && host->ArpType == ARP_HOST_REDIRECT) {
        ARP_TABLE_CheckAndAddRdTable(bd, host, ctx);
    }
}

void ARP_TABLE_RefreshRdAndFlowTbl(uint32_t entryType, uint32_t ipAddr, ARP_IFNET *ifnet, uint32_t vrId,
                                   uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    if (entryType == ARP_TBL_TYPE_CTL || entryType == ARP_TBL_TYPE_RD) {
        return;
    }
    ARP_TABLE_RefreshFlowTblByIp(ipAddr, ifnet, ctx);
    if (ifnet) {
        ARP_TABLE_RefreshRdTblByIp(ipAddr, ifnet, ctx);
    } else {
        ARP_TABLE_RefreshRdTblNoIf(ipAddr, vrId, vrfIndex, ctx);
    }
}

// ---- an interface changes what it wants of remote hosts

void ARP_TABLE_AddRdTblByIfNet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = IsUp(ifnet) ? BdOf(ifnet, ctx) : nullptr;
    if (!bd) {
        return;
    }
    uint32_t queued = 0;
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        if (ifnet->GenRdTblEn && host.ucRemotelrnFlag == ARP_HOST_LEARNT_FAR) {
            host.losesRedirect = false;  // the end of the setting, or of another gateway, may still wait
            ARP_NVO3_BSUPP_SetKind(bd, &host, ARP_HOST_REDIRECT, ctx);
        }
        if (host.ArpType == ARP_HOST_REDIRECT) {
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 0, ctx);
            queued++;
        }
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Add Redirect HostInfo Total Num = %u", queued);
}

void ARP_TABLE_DelRdTblByIfNet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = BdOf(ifnet, ctx);
    if (!bd) {
        return;
    }
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        if (host.ArpType == ARP_HOST_REDIRECT && host.ucRemotelrnFlag == ARP_HOST_LEARNT_FAR) {
            host.losesRedirect = true;
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 0, ctx);
        }
    }
}

void ARP_TABLE_AddCtlTblByIfNet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = IsUp(ifnet) ? BdOf(ifnet, ctx) : nullptr;
    if (!bd || !ARP_TABLE_IsExistVtepSrc(bd, ctx)) {
        return;
    }
    uint32_t queued = 0;
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        if (host.ArpType == ARP_HOST_CONTROL && ARP_TABLE_IsBuildCtrlTable(bd, &host, ctx) &&
            !ARP_POLICY_IsIfNormalIp(ifnet, host.uiHostIp, ctx)) {
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 0, ctx);
            queued++;
        }
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Add supptbl Total Num = %u", queued);
}

void ARP_TABLE_FollowSource(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        if (host.ArpType == ARP_HOST_CONTROL || host.ArpType == ARP_HOST_REDIRECT) {
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 0, ctx);
        }
    }
}

void ARP_TABLE_LeaveBd(ARP_IFNET *gateway, ARP_COMP_CB *ctx)
{
    ARP_TABLE_DelRdTblByIfNet(gateway, ctx);
    ARP_P_LinkTable2VstmCache(gateway, ARP_CHANGE_DELETE, ctx);
    ARP_TABLE_WalkIf(gateway, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_IF) {
            return;
        }
        if (ARP_ENTRY_IsIncomplete(entry)) {
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        } else if (entry->key.ArpType != ARP_TBL_TYPE_STATIC) {
            entry->key.CplxType = 0;  // what others announce isn't reached from here any more
            entry->reason = ARP_TBL_REASON_OTHER;
            ARP_ENTRY_Queue(entry, ctx);
            entry->SendFlag &= ~ARP_TO_VSTM;
            ARP_NVO3_TABLE_To_BSuppTbl(entry, gateway, ctx);
        } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_OTHER, ctx);
        } else {
            entry->BridgeID = 0;
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_FES | ARP_TO_TELEMETRY, gateway, ctx);
        }
    });
}

// ---- hosts that wait for the suppression job

void ARP_TABLE_LinkSuppTbl2WaitList(ARP_BSUPP_NODE *host, uint32_t deleteFlag, ARP_COMP_CB *ctx)
{
    if (deleteFlag) {
        host->deleteMark = 1;
    }
    ARP_TABLE_RemoveSupp2WaitList(host, ctx);
    ARP_LIST_Add(ctx->suppHosts->waitList, host->waitLink);
    ARP_COR_JOB_Create(ARP_JOB_SUPP, 0, ctx);
}

void ARP_TABLE_RemoveSupp2WaitList(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_LIST_Remove(ctx->suppHosts->waitList, host->waitLink);
}

void ARP_TABLE_ProcSuppTbl(uintptr_t, ARP_COMP_CB *ctx)
{
    const ARP_LIST &waiting = ctx->suppHosts->waitList;
    const ARP_JOB_CLOCK clock;
    for (uint32_t left = waiting.count; left > 0; left--) {
        ARP_BSUPP_NODE *host = ARP_LIST_First<&ARP_BSUPP_NODE::waitLink>(waiting);
        if (!host) {
            break;  // what came before took the others along
        }
        ARP_TABLE_RemoveSupp2WaitList(host, ctx);
        ARP_BD_NODE *bd = ARP_BD_GetBD(host->uiVrId, host->uiBdId, ctx);
        if (host->deleteMark) {
            Delete(host, bd, ctx);
        } else {
            ARP_TABLE_ProcUpdateSuppTbl(host, bd, ctx);
        }
        if (clock.IsOver()) {
            break;
        }
    }
    if (waiting.count != 0) {
        ARP_COR_JOB_Create(ARP_JOB_SUPP, 0, ctx);
    }
}

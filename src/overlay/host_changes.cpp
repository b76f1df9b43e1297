#include "overlay/host_changes.h"

#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_bd.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_vstm_consumer.h"
#include "overlay/arp_bas_vstm_proc.h"
#include "overlay/host_aging.h"
#include "overlay/move_alarms.h"
#include "protocol/arp_cor_proxy.h"
#include "protocol/probing.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/arp_bas_vr.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/validity.h"

namespace {

/// Another device announced a host with an entry here: one last probe decides whether it is still local.
void ARP_NVO3_DirectAging(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool isAsked = entry->AskTimes != 0 && entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE;
    if (!isAsked) {
        ARP_PROTOCOL_ProbeOnce(entry, ifnet, ARP_TBL_TIMEOUT_HOST_UPDATE, ifnet->detect.ArpProbeTimes, ctx);
    }
}

void ARP_NVO3_BSUPP_ProcDetect(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "BSUPP update detect IP:0x%x uiVtepIp:0x%x hostType(%d) DelUpdateFlag(%d) "
                       "vstmMacRefreshHostFlag(%u) type(%u)",
                       image->uiHostIp, image->uiVtepIp, image->ucHostType, image->DelUpdateFlag,
                       image->vstmMacRefreshHostFlag, image->ArpType);
    ARP_TBL_KEY key = {image->uiHostIp, bd->VrId, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC, 0};
    if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx)) {
        const bool isAsked = entry->AskTimes != 0 && entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE;
        if (isAsked || !ARP_NVO3_BSUPP_IsProcDetect(entry, image, ctx)) {
            return;
        }
        ARP_NVO3_DirectAging(entry, ifnet, ctx);
    }
    key.ArpType = ARP_TBL_TYPE_STATIC;
    ARP_TBL_ENTRY *configured = ARP_TABLE_LookupStaticTable(&key, ctx);
    if (configured && (configured->FixFlag & ARP_TBL_FIX_INTERFACE)) {
        ARP_TABLE_NotifyVstmHostNoChange(configured, nullptr, ctx);
    }
}

void ARP_NVO3_BSUPP_UpdateBSuppNode(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host,
                                    ARP_COMP_CB *ctx)
{
    ARP_NVO3_BSUPP_SetPort(host, image->uiOutIfIndex, ctx);
    ARP_NVO3_BSUPP_TakeImage(bd, host, *image, true, ctx);
    host->ucIsL2Local = image->ucIsL2Local;
    if (ARP_NVO3_BSUPP_IsL2Local(*host)) {
        ARP_NVO3_L2Proxy_suppTblLinkToPV(host, ctx);
    } else {
        ARP_NVO3_L2Proxy_suppTblDeleteLinkToPV(host);
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "UpdateBSuppNode: uiHostIp (0x%x), uiVtepIpLen(%u), hostType(%d) DelUpdateFlag(%d) "
                       "EvpnMode(%d)",
                       host->uiHostIp, host->uiVtepIpLen, host->ucHostType, image->DelUpdateFlag, host->ucEvpnMode);
}

/// What a host's change means for its entry, its place in the bridge domain and all who count it.
void FinishChange(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_NVO3_BSUPP_SetKind(bd, host, image->ArpType, ctx);
    ARP_NVO3_BSUPP_UpdateBSuppNode(bd, image, host, ctx);
    ARP_TABLE_RemoveSupp2WaitList(host, ctx);
    ARP_NVO3_BSUPP_Return(bd, host, ctx);
    ARP_EVPN_VSTM_UpdataUserStatic(ARP_VSTM_HOST_UPDATED, bd->VrId, ctx);
    if (ARP_HA_IsPrimaryState(ctx)) {
        ARP_HA_RealBackupBdSupp(host, ARP_HA_KEPT, ctx);
    }
}

void ARP_NVO3_BSUPP_ProcChg(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (!ARP_NVO3_BSUPP_IsServiceKnown(ctx)) {
        return;
    }
    ARP_NVO3_BSUPP_SetMac(bd, host, image->MacAddr, ctx);
    ARP_MNT_BB_AddText(
        ctx->CompCid, ctx, "IP:0x%x Update uiVtepIp new0x%x old0x%x,hostType new(%d), old(%d) ucDelUpdateFlag(%d)",
        host->uiHostIp, image->uiVtepIp, host->uiVtepIp, image->ucHostType, host->ucHostType, image->DelUpdateFlag);
    ARP_NVO3_BSUPP_ProcDetect(bd, image, ctx);
    FinishChange(bd, image, host, ctx);
    ARP_VSTM_UPDATE_VNIUSRSTATISTIC(ARP_VSTM_HOST_UPDATED, bd);
}

/// The address is ours: the service is told that it stays where it is.
void ARP_NVO3_DirectSendVrrpNoChg(const ARP_IFNET *ifnet, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    const ARP_IF_POLICY *own = nullptr, *vrrp = nullptr;
    ARP_POLICY_GetAllMatchPolicyByIp(ifnet, image->uiHostIp, &own, &vrrp);
    if (!vrrp || !ARP_PROXY_PUB_IsLbrgMasterVrrp(ifnet, vrrp->vrrpId, ctx)) {
        return;
    }
    ARP_TBL_ENTRY entry{};
    ARP_TABLE_SetTblByVrrpInfo(&entry, ifnet, vrrp->ipAddr, vrrp->mac);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Remote host same as vrrp.");
    ARP_TABLE_NotifyVstmHostNoChange(&entry, vrrp, ctx);
}

/// The host as it stands in its bridge domain gets the entry that goes with it.
void BuildEntry(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, bool mayControl, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, image->uiHostIp, ctx);
    if (!host) {
        return;
    }
    if (image->ArpType == ARP_HOST_REDIRECT) {
        ARP_TABLE_CheckAndAddRdTable(bd, host, ctx);
    } else if (image->ArpType == ARP_HOST_CONTROL && mayControl) {
        ARP_TABLE_CheckAndAddCtlTable(bd, host, ctx);
    }
}

using ChangeStep = void (*)(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

void Update(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ChangeStep change, ARP_COMP_CB *ctx)
{
    if (ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, image->uiHostIp, ctx)) {
        ARP_NVO3_DealHostAlarm(bd->vr, bd, image, host, ctx);
        change(bd, image, host, ctx);
    } else {
        ARP_NVO3_HostConflictProcForBSuppAdd(bd, image, ctx);
        ARP_NVO3_BSUPP_ProcAdd(bd, image, ctx);
    }
}

}  // namespace

void ARP_NVO3_BSUPP_ProcUpdate(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    Update(bd, image, ARP_NVO3_BSUPP_ChooseProcChg, ctx);
    BuildEntry(bd, image, true, ctx);
}

void ARP_NVO3_HostInfo_ProcUpdate(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    ARP_VSTM_ConsumerVerifyStat(&bd->vr->vstm, ARP_VSTM_RCV_BATCH_DATA);
    Update(bd, image, ARP_NVO3_HostInfo_ProcChg, ctx);
    BuildEntry(bd, image, false, ctx);
}

void ARP_NVO3_BSUPP_ProcAdd(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    if (!(bd->BdAttr & ARP_BD_L2_PROXY)) {
        ARP_NVO3_BSUPP_CreateNode(bd, image, ctx);
        ARP_NVO3_BSUPP_ProcDetect(bd, image, ctx);
    } else if (image->ucHostType != ARP_HOST_LOCAL || !ARP_HA_IsPrimaryState(ctx)) {
        ARP_NVO3_L2Proxy_CreateNode(bd, image, ctx);
    }
    ARP_VSTM_UPDATE_VNIUSRSTATISTIC(ARP_VSTM_HOST_ADDED, bd);
    ARP_EVPN_VSTM_UpdataUserStatic(ARP_VSTM_HOST_ADDED, bd->VrId, ctx);
}

void ARP_NVO3_BSUPP_ChooseProcChg(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (bd->BdAttr & ARP_BD_L2_PROXY) {
        ARP_NVO3_L2Proxy_BsuppTblUpd(bd, image, host, 1, ctx);
    } else {
        ARP_NVO3_BSUPP_ProcChg(bd, image, host, ctx);
    }
}

void ARP_NVO3_HostInfo_ProcChg(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (ARP_HA_IsPrimaryState(ctx) && ARP_NVO3_BSUPP_IsL2Local(*host)) {
        ARP_NVO3_L2Proxy_ArpDetectPkt(bd, host, ctx);
        ARP_NVO3_CreateDetectTimer(bd, host, ctx);
        host->ucIsL2Local = 0;
        ARP_NVO3_BSUPP_DeleteAgeTimer(host, ctx);
        ARP_NVO3_L2Proxy_Withdraw(host, ctx);
    }
    if (ARP_NVO3_BSUPP_IsServiceKnown(ctx)) {
        ARP_NVO3_BSUPP_SetMac(bd, host, image->MacAddr, ctx);
        FinishChange(bd, image, host, ctx);
    }
}

void ARP_NVO3_HostInfo_ProcDetect(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, const ARP_BSUPP_NODE *host,
                                  ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx) || image->ucHostType != ARP_HOST_REMOTE ||
        (host && !ARP_NVO3_BSUPP_IsL2Local(*host))) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "IP:0x%x Update local host,hostType (%d) ucDelUpdateFlag(%d)",
                       image->uiHostIp, image->ucHostType, image->DelUpdateFlag);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    const bool isDistributed = ifnet->DistriEnable == 1;  // then every device has the gateway's addresses
    const ARP_TBL_KEY key = {image->uiHostIp, bd->VrId, ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, &key, ctx);
    if (!entry) {
        if (!isDistributed) {
            ARP_NVO3_DirectSendVrrpNoChg(ifnet, image, ctx);
        }
    } else if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
        ARP_NVO3_DirectAging(entry, ifnet, ctx);
    } else if (entry->key.ArpType == ARP_TBL_TYPE_STATIC || (entry->key.ArpType == ARP_TBL_TYPE_IF && !isDistributed)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Remote host same as statistic or interface table.");
        ARP_TABLE_NotifyVstmHostNoChange(entry, nullptr, ctx);
    }
}

bool ARP_NVO3_BSUPP_IsProcDetect(const ARP_TBL_ENTRY *entry, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(entry->key.VrIndex, ctx);
    if (!vr) {
        return false;
    }
    if (image->MacAddr != entry->MacAddr) {
        return true;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(image->uiVrId, image->uiBdId, ctx);
    ARP_BSUPP_NODE here{};
    ARP_TABLE_BuildBSuppVtepByTbl(entry, &here);
    return bd && !ARP_NVO3_BSUPP_isSameNexthopVtep(vr, bd, &here, image, ctx);
}

void ARP_NVO3_BSUPP_ProcDel(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, image->uiHostIp, ctx);
    if (!host || host->ucHostType != image->ucHostType) {
        return;
    }
    ARP_NVO3_ClearDfsHostConflictAlarm(bd->VrId, bd->BdId, host->uiHostIp, ctx);
    if (image->ArpType == ARP_HOST_CONTROL) {
        ARP_TABLE_DelArpTableByHostIp(bd, host->uiHostIp, ctx);
    }
    if (host->ArpType == ARP_HOST_REDIRECT || image->ArpType == ARP_HOST_REDIRECT) {
        ARP_TABLE_DelArpTableByHostInfoNew(bd, host->uiHostIp, ctx);
    }
    if (ARP_NVO3_BSUPP_IsL2Local(*host)) {
        ARP_NVO3_BSUPP_CopyVtep(host, ARP_BSUPP_NODE{}, ctx);
    } else {
        ARP_NVO3_BSUPP_DelNode(bd, host, ctx);
    }
}

void ARP_NVO3_HostInfo_ProcDelete(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    ARP_TABLE_DelArpTableByHostInfoNew(bd, image->uiHostIp, ctx);
    ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, image->uiHostIp, ctx);
    if (host && !ARP_NVO3_BSUPP_IsL2Local(*host) && host->MacAddr == image->MacAddr) {
        ARP_NVO3_BSUPP_DelNode(bd, host, ctx);
    }
}

void ARP_NVO3_DeleBdSuppNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_NVO3_BSUPP_IsL2Local(*host) ? ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx) : nullptr;
    if (!ifnet || ifnet->IfPhyType != ARP_IF_VBDIF) {
        return;
    }
    if (ifnet->CollectHostFlag != 1 || ifnet->VrfIndex != 0) {  // else the entry replaces it at the service, too
        ARP_BUFFER_WriteBsuppTbl(host, ARP_BSUPP_CHANGE_DELETE, ctx);
    }
    if (ARP_Debug_IsDgbOpen(nullptr, nullptr, bd, ARP_DEBUG_PROCESS, bd->VrId, ctx)) {
        const ARP_Text<96> text("Del broadcast-suppress user, Ip = %x, BdId = %x, WorkIfIndex = %u", host->uiHostIp,
                                bd->BdId, host->uiOutIfIndex);
        ARP_Debug_Process(ifnet, nullptr, bd, host->uiHostIp, "ARP_NVO3_DeleBdSuppNode", text.text, bd->VrId, ctx);
    }
    ARP_NVO3_BSUPP_DelNode(bd, host, ctx);
}

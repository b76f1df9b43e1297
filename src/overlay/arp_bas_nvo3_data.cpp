#include "overlay/arp_bas_nvo3_data.h"

#include <utility>

#include "access/interface_authorisation.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_bd.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "protocol/entry_thresholds.h"
#include "security/arp_bas_port_sec.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/arp_bas_vr.h"

namespace {

uint32_t CompareMac(const ARP_BSUPP_MAC_NODE &group, const ARP_MAC &mac)
{
    return ARP_RBT_CompareValue(group.mac, mac);
}

using MacTree = ARP_RBT<&ARP_BSUPP_MAC_NODE::node, CompareMac>;

uint32_t ARP_NVO3_VNI_KeyCmp(const ARP_VNI_NODE &vni, const ARP_VNI_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(vni.key.vrId, key.vrId), ARP_RBT_CompareValue(vni.key.vni, key.vni));
}

using VniTree = ARP_RBT<&ARP_VNI_NODE::node, ARP_NVO3_VNI_KeyCmp>;

ARP_BSUPP_KEY KeyOf(const ARP_BSUPP_NODE &host)
{
    return {host.uiHostIp, host.uiBdId, host.uiVrId};
}

uint32_t AddressOf(const ARP_BSUPP_NODE &host)
{
    return host.uiHostIp;
}

/// Where the bridge domain counts its hosts of a kind; null for kinds that it doesn't count.
uint32_t *Counter(ARP_BD_NODE *bd, uint8_t arpType)
{
    switch (arpType) {
    case ARP_HOST_DYNAMIC:
        return &bd->dynamicCount;
    case ARP_HOST_CONTROL:
        return &bd->staticCount;
    case ARP_HOST_REDIRECT:
        return &bd->redirectCount;
    default:
        return nullptr;
    }
}

void ARP_NVO3_IncBDArpCounter(ARP_BD_NODE *bd, uint8_t arpType)
{
    if (uint32_t *count = Counter(bd, arpType)) {
        ++*count;
    }
}

void ARP_NVO3_DecBDArpCounter(ARP_BD_NODE *bd, uint8_t arpType)
{
    uint32_t *count = Counter(bd, arpType);
    if (count && *count > 0) {
        --*count;
    }
}

/// A host without its group is only not found by its MAC.
void ARP_NVO3_RARP_AddMacNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (auto *group =
            ARP_RBT_FindOrNew<MacTree, &ARP_BSUPP_MAC_NODE::mac>(bd->macHosts, host->MacAddr, ARP_MEM_BD, ctx)) {
        ARP_LIST_AddFirst(group->hosts, host->macLink);
    }
}

void ARP_NVO3_RARP_DelBSuppMacNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host)
{
    ARP_BSUPP_MAC_NODE *group = host->macLink.Linked() ? MacTree::Find(bd->macHosts, host->MacAddr) : nullptr;
    if (!group) {
        return;
    }
    ARP_LIST_Remove(group->hosts, host->macLink);
    if (group->hosts.count == 0) {
        MacTree::Remove(bd->macHosts, *group);
        ARP_Free(group);
    }
}

/// Where the far end of a host's tunnel stands, in 4 bytes or in 16.
const void *VtepOf(const ARP_BSUPP_NODE &host)
{
    return host.uiVtepIpLen == sizeof host.vtepIpv6 ? static_cast<const void *>(host.vtepIpv6) : &host.uiVtepIp;
}

void AddByVtep(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (host->uiVtepIpLen == sizeof host->uiVtepIp || host->uiVtepIpLen == sizeof host->vtepIpv6) {
        ARP_BSUPP_VTEP_TREE::Add(ctx->suppHosts->byVtep, *host,
                                 {host->uiVrId, host->uiVtepIpLen, VtepOf(*host), host->uiBdId, host->uiHostIp});
    }
}

void AddByPort(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (host->uiOutIfIndex != 0) {
        ARP_BSUPP_PORT_TREE::Add(ctx->suppHosts->byPort, *host, {host->uiOutIfIndex, KeyOf(*host)});
    }
}

void StopTimers(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_NVO3_BSUPP_DeleteAgeTimer(host, ctx);
    ARP_TIMER_PUB_RemoveTimer(&host->detectTimer, ctx);
}

/// A control entry leads to the device that told the host: it is as good as what that one says.
void DropControlEntry(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (host->ArpType == ARP_HOST_CONTROL) {
        ARP_TABLE_DelArpTableByHostIp(bd, host->uiHostIp, ctx);
    }
}

/// Takes a host out of its bridge domain; it stays among all hosts.
void LeaveBridgeDomain(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host)
{
    ARP_NVO3_RARP_DelBSuppMacNode(bd, host);
    if (ARP_BSUPP_BD_TREE::Linked(*host)) {
        ARP_BSUPP_BD_TREE::Remove(bd->stBSuppTree, *host);
        ARP_NVO3_DecBDArpCounter(bd, host->ArpType);
    }
}

/// Ends what a host does in its bridge domain; the suppression job withdraws and deletes it.
void Retire(ARP_BD_NODE *bd, ARP_BSUPP_NODE &host, ARP_COMP_CB *ctx)
{
    host.lastVni = bd->VniId;
    StopTimers(&host, ctx);
    LeaveBridgeDomain(bd, &host);
    ARP_NVO3_L2Proxy_suppTblDeleteLinkToPV(&host);
    ARP_PROTOCOL_FUNC_AlarmExceedSuppEntriesResume(ctx);
    ARP_TABLE_LinkSuppTbl2WaitList(&host, 1, ctx);
}

void Free(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_BD_SUPP_BLOCK &block = *ctx->suppHosts;
    ARP_NVO3_L2Proxy_suppTblDeleteLinkToPV(host);
    ARP_LIST_Remove(block.waitList, host->waitLink);
    ARP_NVO3_RD_DelUntblNode(host, ctx);
    if (block.cursor == host) {
        block.cursor = ARP_NVO3_GetNextBdSupp(ctx, host);
    }
    ARP_BSUPP_TREE::Remove(block.hosts, *host);
    ARP_BSUPP_VTEP_TREE::Remove(block.byVtep, *host);
    ARP_BSUPP_PORT_TREE::Remove(block.byPort, *host);
    StopTimers(host, ctx);
    ARP_Port_Sec_UpdBdLearnUserNum(host->uiOutIfIndex, 1, ctx);
    ARP_Free(host);
}

ARP_VNI_NODE *ARP_NVO3_VNI_SearchOrCreate(const ARP_VNI_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(key.vrId, ctx);
    return vr ? ARP_RBT_FindOrNew<VniTree, &ARP_VNI_NODE::key>(vr->vnis, key, ARP_MEM_BD, ctx) : nullptr;
}

}  // namespace

uint32_t ARP_NVO3_BSUPP_VtepKeyCmp(const ARP_BSUPP_NODE &host, const ARP_BSUPP_VTEP_KEY &key)
{
    const uint32_t order = ARP_RBT_Order(ARP_RBT_CompareValue(host.uiVrId, key.vrId),
                                         ARP_RBT_CompareValue(uint32_t{host.uiVtepIpLen}, key.length));
    if (order != ARP_RBT_EQUAL) {
        return order;
    }
    return ARP_RBT_Order(ARP_RBT_CompareValue(std::memcmp(VtepOf(host), key.vtep, key.length), 0),
                         ARP_RBT_CompareValue(host.uiBdId, key.bdId), ARP_RBT_CompareValue(host.uiHostIp, key.hostIp));
}

// ---- all hosts

uint32_t ARP_BD_SUPP_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BD_SUPP_DeInit(ARP_COMP_CB *ctx)
{
    ARP_BD_SUPP_BLOCK &block = *ctx->suppHosts;
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        ARP_BD_DelByVr(&vr, ctx);  // while the interfaces of their members can still be given back
    }
    while (ARP_BSUPP_NODE *host = ARP_NVO3_GetFirstBdSupp(ctx)) {
        Free(host, ctx);
    }
    block.cursor = nullptr;
    ARP_TIMER_PUB_RemoveTimer(&block.batchTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&block.redirectTimer, ctx);
    return 0;
}

ARP_BSUPP_NODE *ARP_NVO3_BSUPP_GetNode(const ARP_BD_NODE *bd, uint32_t hostIp, ARP_COMP_CB *ctx)
{
    return ARP_BSUPP_TREE::Find(ctx->suppHosts->hosts, {hostIp, bd->BdId, bd->VrId});
}

ARP_BSUPP_NODE *ARP_NVO3_GetFirstBdSupp(ARP_COMP_CB *ctx)
{
    return ARP_BSUPP_TREE::First(ctx->suppHosts->hosts);
}

ARP_BSUPP_NODE *ARP_NVO3_GetNextBdSupp(ARP_COMP_CB *ctx, const ARP_BSUPP_NODE *host)
{
    return host ? ARP_BSUPP_TREE::Next(ctx->suppHosts->hosts, *host) : nullptr;
}

uint32_t ARP_NVO3_BSUPP_GetNum(const ARP_COMP_CB *ctx)
{
    return ctx->suppHosts->hosts.count;
}

// ---- one host

bool ARP_NVO3_BSUPP_IsServiceKnown(ARP_COMP_CB *ctx)
{
    return !ARP_HA_IsPrimaryState(ctx) || ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_VSTM, ctx->LrID, 0, ctx) != 0;
}

uint32_t ARP_NVO3_BSUPP_GetVersion(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    return ARP_HA_IsPrimaryState(ctx) ? bd->uiVerNo : 0;
}

ARP_BSUPP_NODE *ARP_NVO3_BSUPP_Add(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    auto *host = ARP_New<ARP_BSUPP_NODE>(ARP_MEM_HOST_ROUTE, ctx);
    if (!host) {
        return nullptr;
    }
    host->uiVrId = bd->VrId;
    host->uiBdId = bd->BdId;
    host->uiHostIp = image->uiHostIp;
    host->MacAddr = image->MacAddr;
    host->uiOutIfIndex = image->uiOutIfIndex;
    host->ArpType = image->ArpType;
    host->ucIsL2Local = image->ucIsL2Local;
    ARP_NVO3_BSUPP_TakeImage(bd, host, *image, true, ctx);
    if (!ARP_BSUPP_TREE::Add(ctx->suppHosts->hosts, *host, KeyOf(*host))) {
        ARP_Free(host);
        return nullptr;
    }
    AddByVtep(host, ctx);
    AddByPort(host, ctx);
    ARP_BSUPP_BD_TREE::Add(bd->stBSuppTree, *host, host->uiHostIp);
    ARP_NVO3_RARP_AddMacNode(bd, host, ctx);
    ARP_NVO3_IncBDArpCounter(bd, host->ArpType);
    ARP_Port_Sec_UpdBdLearnUserNum(host->uiOutIfIndex, 0, ctx);
    return host;
}

void ARP_NVO3_BSUPP_CreateNode(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_IsServiceKnown(ctx) ? ARP_NVO3_BSUPP_Add(bd, image, ctx) : nullptr;
    if (!host) {
        return;
    }
    if (ARP_HA_IsPrimaryState(ctx)) {
        ARP_HA_RealBackupBdSupp(host, ARP_HA_KEPT, ctx);
    }
    if (bd->BdAttr & ARP_BD_L2_PROXY) {
        ARP_PROTOCOL_FUNC_AlarmExceedSuppEntries(bd->VrId, ctx);
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "Add:pstBSuppNode->uiHostIp (0x%x),pstBSuppNode->uiVtepIp (0x%x), vni(%d), hostType(%d)",
                       host->uiHostIp, host->uiVtepIp, bd->VniId, host->ucHostType);
}

void ARP_NVO3_BSUPP_DelNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (!host) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Delete:pstBSuppNode->uiHostIp (0x%x),pstBSuppNode->uiVtepIp (0x%x), vni(%d)",
                       host->uiHostIp, host->uiVtepIp, bd ? bd->VniId : 0);
    if (bd) {
        DropControlEntry(bd, host, ctx);
        LeaveBridgeDomain(bd, host);
    }
    if (ARP_HA_IsPrimaryState(ctx)) {
        ARP_HA_RealBackupBdSupp(host, ARP_HA_GONE, ctx);
    } else if (bd) {
        ARP_TABLE_DelArpRDTableByHostInfo(bd, host->uiHostIp, host->ArpType, ctx);
    }
    Free(host, ctx);
    ARP_PROTOCOL_FUNC_AlarmExceedSuppEntriesResume(ctx);
}

void ARP_NVO3_BSUPP_Return(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    host->deleteMark = 0;
    host->lastVni = 0;
    if (!host->macLink.Linked()) {
        ARP_NVO3_RARP_AddMacNode(bd, host, ctx);
    }
    if (!ARP_BSUPP_BD_TREE::Linked(*host)) {
        ARP_BSUPP_BD_TREE::Add(bd->stBSuppTree, *host, host->uiHostIp);
        ARP_NVO3_IncBDArpCounter(bd, host->ArpType);
    }
}

void ARP_NVO3_BSUPP_SetKind(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, uint8_t arpType, ARP_COMP_CB *ctx)
{
    if (arpType == host->ArpType) {
        return;
    }
    DropControlEntry(bd, host, ctx);
    if (host->ArpType == ARP_HOST_REDIRECT) {
        ARP_NVO3_RD_DelUntblNode(host, ctx);
        if (!ARP_NVO3_BSUPP_IsL2Local(*host)) {  // the entry of a local one would take it along
            ARP_TABLE_DelArpTableByHostInfo(bd, host->uiHostIp, ctx);
        }
    }
    if (ARP_BSUPP_BD_TREE::Linked(*host)) {  // others aren't counted
        ARP_NVO3_DecBDArpCounter(bd, host->ArpType);
        ARP_NVO3_IncBDArpCounter(bd, arpType);
    }
    host->ArpType = arpType;
}

void ARP_NVO3_BSUPP_SetMac(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    if (mac == host->MacAddr) {
        return;
    }
    ARP_NVO3_RARP_DelBSuppMacNode(bd, host);
    host->MacAddr = mac;
    ARP_NVO3_RARP_AddMacNode(bd, host, ctx);
}

void ARP_NVO3_BSUPP_SetPort(ARP_BSUPP_NODE *host, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (ifIndex != host->uiOutIfIndex) {
        ARP_Port_Sec_UpdBdLearnUserNum(host->uiOutIfIndex, 1, ctx);
        ARP_Port_Sec_UpdBdLearnUserNum(ifIndex, 0, ctx);
        ARP_BSUPP_PORT_TREE::Remove(ctx->suppHosts->byPort, *host);
        host->uiOutIfIndex = ifIndex;
        AddByPort(host, ctx);
    }
}

void ARP_NVO3_BSUPP_CopyVtep(ARP_BSUPP_NODE *host, const ARP_BSUPP_NODE &image, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_VTEP_TREE::Remove(ctx->suppHosts->byVtep, *host);
    host->uiVtepIpLen = image.uiVtepIpLen;
    host->uiVtepIp = image.uiVtepIp;
    std::memcpy(host->vtepIpv6, image.vtepIpv6, sizeof host->vtepIpv6);
    if (ARP_BSUPP_TREE::Linked(*host)) {
        AddByVtep(host, ctx);
    }
}

void ARP_NVO3_BSUPP_TakeImage(const ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, const ARP_BSUPP_NODE &image, bool isTold,
                              ARP_COMP_CB *ctx)
{
    host->PeVid = image.PeVid;
    host->CeVid = image.CeVid;
    host->ucHostType = image.ucHostType;
    host->uiUserVer = ARP_NVO3_BSUPP_GetVersion(bd, ctx);
    if (isTold) {
        ARP_NVO3_BSUPP_CopyVtep(host, image, ctx);
        host->ucEvpnMode = image.ucEvpnMode;
        host->ucRemotelrnFlag = image.ucRemotelrnFlag;
        host->activeMode = image.activeMode;
        host->refresh = 0;
        host->losesRedirect = false;
    }
}

void ARP_NVO3_BSUPP_DeleteAgeTimer(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&host->ageTimer, ctx);
    host->uiExpireTime = 0;
}

void ARP_NVO3_L2Proxy_suppTblDeleteLinkToPV(ARP_BSUPP_NODE *host)
{
    if (ARP_LIST *hosts = std::exchange(host->pvList, nullptr)) {
        ARP_LIST_Remove(*hosts, host->pvLink);
    }
}

// ---- the hosts of a bridge domain

void ARP_NVO3_BSUPP_Retire(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    while (ARP_BSUPP_NODE *host = ARP_BSUPP_BD_TREE::First(bd->stBSuppTree)) {
        Retire(bd, *host, ctx);
    }
}

void ARP_NVO3_BSUPP_DelAllbyBd(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "DelAllByBd Del Node (%d)", bd->stBSuppTree.count);
    const bool keepsOwn = bd->BdAttr & ARP_BD_L2_PROXY;
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        if (!keepsOwn || !ARP_NVO3_BSUPP_IsL2Local(host)) {
            ARP_NVO3_RARP_DelBSuppMacNode(bd, &host);
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 1, ctx);
        }
    }
}

void ARP_NVO3_DeleteL2LocalBSuppTbl(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_BD_TREE::Walk(bd->stBSuppTree, AddressOf, [&](ARP_BSUPP_NODE &host) {
        if (ARP_NVO3_BSUPP_IsL2Local(host)) {
            Retire(bd, host, ctx);
        }
    });
}

ARP_BSUPP_MAC_NODE *ARP_NVO3_RARP_FindHostNode(const ARP_BD_NODE *bd, const ARP_MAC &mac)
{
    return MacTree::Find(bd->macHosts, mac);
}

// ---- where a host's traffic goes

bool ARP_NVO3_BSUPP_IsValidNexthopVtep(const ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image,
                                       ARP_COMP_CB *ctx)
{
    switch (image->uiVtepIpLen) {
    case ARP_VTEP_IPV4:
        return image->uiVtepIp != 0 && image->uiVtepIp != ARP_BD_GetLocalVtepIPv4(bd, ctx);
    case ARP_VTEP_IPV6:
        return ARP_VTEP_IsSet(image->vtepIpv6) && std::memcmp(image->vtepIpv6, vr->VtepIPv6, ARP_VTEP_IPV6) != 0;
    default:
        return false;
    }
}

uint32_t ARP_NVO3_BSUPP_isSameNexthopVtep(const ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host,
                                          const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    const bool sameFamily = host->uiVtepIpLen == image->uiVtepIpLen;
    switch (host->uiVtepIpLen) {
    case ARP_VTEP_IPV4:
        return host->uiVtepIp == ARP_BD_GetLocalVtepIPv4(bd, ctx) || (sameFamily && host->uiVtepIp == image->uiVtepIp);
    case ARP_VTEP_IPV6:
        return std::memcmp(host->vtepIpv6, vr->VtepIPv6, ARP_VTEP_IPV6) == 0 ||
               (sameFamily && std::memcmp(host->vtepIpv6, image->vtepIpv6, ARP_VTEP_IPV6) == 0);
    default:
        return 0;
    }
}

// ---- hosts that wait for a redirect entry

void ARP_NVO3_RD_UNTBL_AddNode(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, image->uiHostIp, ctx);
    if (host && !ARP_BSUPP_RD_TREE::Linked(*host)) {
        ARP_BSUPP_RD_TREE::Add(ctx->suppHosts->waiting, *host, KeyOf(*host));
    }
}

ARP_BSUPP_NODE *ARP_NVO3_RD_SearchUntblNode_ByDetail(uint32_t hostIp, uint32_t bdId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    return ARP_BSUPP_RD_TREE::Find(ctx->suppHosts->waiting, {hostIp, bdId, vrId});
}

void ARP_NVO3_RD_DelUntblNode(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_RD_TREE::Remove(ctx->suppHosts->waiting, *host);
}

// ---- VNIs

ARP_VNI_NODE *ARP_NVO3_VNI_GetNode(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(key->vrId, ctx);
    return vr ? VniTree::Find(vr->vnis, *key) : nullptr;
}

uint32_t ARP_NVO3_VNI_Add(ARP_BD_NODE *bd, uint32_t vni, ARP_COMP_CB *ctx)
{
    ARP_VNI_NODE *node = ARP_NVO3_VNI_SearchOrCreate({bd->VrId, vni}, ctx);
    if (!node) {
        return ARP_RESULT_FAIL;
    }
    ARP_NVO3_VNI_Delete(bd, ctx);
    bd->VniId = vni;
    node->bdId = bd->BdId;
    ARP_EUM_UpdateUserByBDVniBinding(bd, ctx);
    return 0;
}

void ARP_NVO3_VNI_Delete(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    if (bd->VniId == 0) {
        return;
    }
    ARP_NVO3_BSUPP_DelAllbyBd(bd, ctx);
    const ARP_VNI_KEY key = {bd->VrId, std::exchange(bd->VniId, 0)};
    bd->ucVniRegisState = bd->ucVniSeqErrAckState = 0;
    bd->uiVniBatchSeqNo = bd->uiVniRealSeqNo = 0;
    bd->uiVniUsrAddNum = bd->uiVniUsrUpdateNum = bd->uiVniUsrDelNum = bd->uiVniUsrSeqErrNum = 0;
    ARP_TIMER_PUB_RemoveTimer(&bd->realSeqErrTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&bd->batchSeqErrTimer, ctx);
    ARP_EUM_UpdateUserByBDVniUnBinding(bd, ctx);
    ARP_VNI_NODE *node = ARP_NVO3_VNI_GetNode(&key, ctx);
    if (node && node->bdId == bd->BdId) {  // another bridge domain may have taken the VNI over
        VniTree::Remove(bd->vr->vnis, *node);
        ARP_Free(node);
    }
}

void ARP_NVO3_VNI_SourceUpdate(uint32_t vrId, uint32_t vni, uint32_t source, ARP_COMP_CB *ctx)
{
    const ARP_VNI_KEY key = {vrId, vni};
    ARP_VNI_NODE *node = ARP_NVO3_VNI_GetNode(&key, ctx);
    if (!node || std::exchange(node->sourceVtep, source) == source) {
        return;
    }
    if (const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, node->bdId, ctx)) {
        ARP_TABLE_FollowSource(bd, ctx);
    }
}

bool ARP_NVO3_VNI_IsExistVtepSrc(uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx)
{
    const ARP_VNI_KEY key = {vrId, vni};
    const ARP_VNI_NODE *node = ARP_NVO3_VNI_GetNode(&key, ctx);
    return node && node->sourceVtep != 0;
}

#include "overlay/arp_bas_nvo3_l2proxy.h"

#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_bd.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_debug_event.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/host_aging.h"
#include "overlay/host_changes.h"
#include "overlay/move_alarms.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/entry_thresholds.h"
#include "security/arp_bas_port_sec.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

#define BD_PROCESS(bd, ipAddr, tag, ...)                                                                          \
    (ARP_Debug_IsDgbOpen(nullptr, nullptr, bd, ARP_DEBUG_PROCESS, (bd)->VrId, ctx)                                \
         ? ARP_Debug_Process(nullptr, nullptr, bd, ipAddr, tag, ARP_Text<128>(__VA_ARGS__).text, (bd)->VrId, ctx) \
         : void())

namespace {

ARP_BSUPP_NODE ARP_NVO3_L2Proxy_ConvertLocalData(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link)
{
    ARP_BSUPP_NODE image{};
    image.uiVrId = link->uiVrId;
    image.uiBdId = link->uiVlanOrBdId;
    image.uiHostIp = packet->uiSrcIp;
    image.MacAddr = packet->aucSrcMac;
    image.uiVtepIp = link->uiTnlDstIp;
    image.uiOutIfIndex = link->uiWorkIfIndex;
    image.PeVid = link->usPeVid;
    image.CeVid = link->usCeVid;
    image.ucIsL2Local = 1;
    image.ucHostType = ARP_HOST_LOCAL;
    return image;
}

bool ARP_NVO3_L2Proxy_CheckBeforeCreateNode(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    const uint32_t maximum = ctx->table->maxDynamic;
    if (ARP_NVO3_BSUPP_GetNum(ctx) >= maximum) {
        if (bd->BdAttr & ARP_BD_L2_PROXY) {
            ARP_PROTOCOL_FUNC_AlarmExceedSuppEntries(bd->VrId, ctx);
        }
        ARP_PADS_BuildExcpNode(ARP_EXCP_HOST_EXCEED, ARP_PADS_START, {maximum}, ctx);
        ARP_Debug_ErrorText(0, bd->BdId, bd->VrId, ctx, "Suppress table was exceeded. ip = %u", image->uiHostIp);
        return false;
    }
    if (!ARP_Port_Sec_CheckAddBdUser(image->uiOutIfIndex, ctx)) {
        ARP_Debug_ErrorText(0, bd->BdId, bd->VrId, ctx,
                            "Suppress table was exceeded the interface limit, L2proxy Create Node. ip = 0x%x, "
                            "ifIndex = %u",
                            image->uiHostIp, image->uiOutIfIndex);
        return false;
    }
    return true;
}

/// True when the host-route service has to learn that a host was heard again: not while the host is being probed.
bool ARP_NVO3_L2Proxy_IsNeedSend(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE &image, const ARP_BSUPP_NODE *host,
                                 ARP_COMP_CB *ctx)
{
    if (host->detectTimer != 0) {
        BD_PROCESS(bd, host->uiHostIp, "ARP_NVO3_L2Proxy_IsNeedSend", "Detecting, Ip = %x, BdId = %x", host->uiHostIp,
                   bd->BdId);
        return false;
    }
    return !ARP_NVO3_BSUPP_IsL2Local(*host) || image.MacAddr != host->MacAddr || image.PeVid != host->PeVid ||
           image.CeVid != host->CeVid;
}

void ARP_NVO3_L2Proxy_UpdateNode(ARP_BD_NODE *bd, const ARP_BSUPP_NODE &image, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    const bool wasLocal = ARP_NVO3_BSUPP_IsL2Local(*host);
    bool isTold = ARP_NVO3_L2Proxy_IsNeedSend(bd, image, host, ctx);
    if (isTold && wasLocal && image.uiOutIfIndex != host->uiOutIfIndex) {
        ARP_NVO3_CreateDetectTimer(bd, host, ctx);
        ARP_NVO3_L2Proxy_Withdraw(host, ctx);
        isTold = host->detectTimer == 0;  // else when the five seconds are over
    }
    ARP_NVO3_L2Proxy_BsuppTblUpd(bd, &image, host, 0, ctx);
    if (isTold) {
        ARP_BUFFER_WriteBsuppTbl(host, wasLocal ? 0 : ARP_BSUPP_CHANGE_MOVED, ctx);
    }
}

/// The proxy answers for a host unless the asker reaches it without help.
bool ARP_NVO3_L2Proxy_CanReply(const ARP_BSUPP_NODE *host, uint32_t workIfIndex, ARP_COMP_CB *ctx)
{
    constexpr uint8_t FAST_REPLY = 0x4;
    if (!host) {
        return false;
    }
    const bool samePort = ARP_NVO3_BSUPP_IsL2Local(*host) && host->uiOutIfIndex == workIfIndex;
    return !samePort || !ARP_Common_IsDC(ctx) || (ARP_IFNET_GetIfServerType(workIfIndex, ctx) & FAST_REPLY);
}

void ARP_NVO3_L2Proxy_Loc_ReplyProc(ARP_BD_NODE *bd, const ARP_PKT_HDR *request, const ARP_MAC &mac,
                                    ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    BD_PROCESS(bd, request->uiDstIp, "ARP L2-Proxy proc reply", "Arp l2 proxy reply, SrcIp = %u, DstIp = %u",
               request->uiSrcIp, request->uiDstIp);
    bd->pktStat.uiSndUnicastCnt++;
    bd->pktStat.uiL2ProxyReplyCnt++;
    ARP_PKT_HDR reply;
    ARP_PKT_PUB_BuildReplyPkt(request, &reply, mac);
    link->usAnValue = ARP_FORWARD_REPLY;
    ARP_DEBUG_Bd_SendPacket(&reply, link, ARP_SH_TRANS_PUB_SendArpPacket(&reply, link, ctx), ctx);
}

/// The bridge domain remembers the host of an entry that goes.
ARP_BSUPP_NODE *CreateFromEntry(ARP_BD_NODE *bd, const ARP_TBL_ENTRY &entry, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE image;
    ARP_TABLE_BuildBSuppByTbl(&entry, &image, entry.WorkIfIndex, ctx);
    ARP_BSUPP_NODE *host = ARP_NVO3_L2Proxy_CreateNode(bd, &image, ctx);
    if (host) {
        ARP_NVO3_BSUPP_AddorUpdAgeTimer(bd, host, ctx);
        BD_PROCESS(bd, image.uiHostIp, "ARP_NVO3_TABLE_To_BSuppTbl",
                   "Add broadcast-suppress user, Ip = %x, BdId = %x, WorkIfIndex = %u", image.uiHostIp, bd->BdId,
                   image.uiOutIfIndex);
    }
    return host;
}

}  // namespace

// ---- learning

void ARP_NVO3_L2ProxyProcArpPkt(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const ARP_BSUPP_NODE image = ARP_NVO3_L2Proxy_ConvertLocalData(packet, link);
    ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, image.uiHostIp, ctx);
    if (!host) {
        host = ARP_NVO3_L2Proxy_CreateNode(bd, &image, ctx);
        if (!host) {
            return;
        }
        ARP_NVO3_BSUPP_AddorUpdAgeTimer(bd, host, ctx);
        ARP_BUFFER_WriteBsuppTbl(host, 0, ctx);
        BD_PROCESS(bd, image.uiHostIp, "ARP L2-Proxy proc pkt", "Add user, Ip = %x, BdId = %x, WorkIfIndex = %u",
                   image.uiHostIp, bd->BdId, image.uiOutIfIndex);
        return;
    }
    if (!ARP_Port_Sec_CheckUpdBdUser(host->uiOutIfIndex, image.uiOutIfIndex, ctx)) {
        ARP_Port_Sec_DelSupNode(bd, host, ctx);
        ARP_Debug_ErrorText(0, bd->BdId, bd->VrId, ctx,
                            "Suppress table was exceeded the interface limit, Proc Arp Pkt Upd Fail. ip = 0x%x, "
                            "ifIndex = %u",
                            image.uiHostIp, image.uiOutIfIndex);
        return;
    }
    ARP_NVO3_DealHostAlarm(bd->vr, bd, &image, host, ctx);
    ARP_NVO3_L2Proxy_UpdateNode(bd, image, host, ctx);
    BD_PROCESS(bd, image.uiHostIp, "ARP L2-Proxy proc pkt", "Update user, Ip = %x ,BdId = %x ,WorkIfIndex = %u",
               image.uiHostIp, bd->BdId, image.uiOutIfIndex);
}

ARP_BSUPP_NODE *ARP_NVO3_L2Proxy_CreateNode(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE *host =
        ARP_NVO3_L2Proxy_CheckBeforeCreateNode(bd, image, ctx) ? ARP_NVO3_BSUPP_Add(bd, image, ctx) : nullptr;
    if (!host) {
        return nullptr;
    }
    ARP_NVO3_L2Proxy_suppTblLinkToPV(host, ctx);
    if (ARP_HA_IsPrimaryState(ctx)) {
        ARP_HA_RealBackupBdSupp(host, ARP_HA_KEPT, ctx);
    }
    ARP_NVO3_HostInfo_ProcDetect(bd, image, nullptr, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "Add L2Proxy: pstBSuppNode->uiHostIp (0x%x),pstBSuppNode->uiVtepIp (0x%x), vni(%d), "
                       "hostType(%d)",
                       host->uiHostIp, host->uiVtepIp, bd->VniId, host->ucHostType);
    return host;
}

void ARP_NVO3_L2Proxy_BsuppTblUpd(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host,
                                  uint32_t updateVtep, ARP_COMP_CB *ctx)
{
    const bool wasLocal = ARP_NVO3_BSUPP_IsL2Local(*host), isLocal = image->ucHostType == ARP_HOST_LOCAL;
    if (wasLocal && !isLocal) {  // probed where it was known, before its new place is noted
        ARP_NVO3_L2Proxy_ArpDetectPkt(bd, host, ctx);
        ARP_NVO3_CreateDetectTimer(bd, host, ctx);
    }
    ARP_NVO3_BSUPP_SetMac(bd, host, image->MacAddr, ctx);
    if (image->uiOutIfIndex != 0 || !isLocal) {
        ARP_NVO3_BSUPP_SetPort(host, image->uiOutIfIndex, ctx);
    }
    ARP_NVO3_BSUPP_TakeImage(bd, host, *image, updateVtep != 0, ctx);
    ARP_NVO3_L2Proxy_suppTblLinkToPV(host, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "L2 Proxy Update: HostIp (0x%x), VtepIp (0x%x), vni(%d), hostType(%d) DelUpdateFlag(%d) "
                       "cevid(%d) pevid(%d)",
                       host->uiHostIp, host->uiVtepIp, bd->VniId, host->ucHostType, image->DelUpdateFlag, host->CeVid,
                       host->PeVid);
    ARP_NVO3_BSUPP_Return(bd, host, ctx);
    ARP_NVO3_BSUPP_SetKind(bd, host, image->ArpType, ctx);

    if (wasLocal && !isLocal) {
        host->ucIsL2Local = 0;
        ARP_NVO3_BSUPP_DeleteAgeTimer(host, ctx);
        ARP_NVO3_L2Proxy_Withdraw(host, ctx);
    } else if (ARP_NVO3_BSUPP_IsL2Local(*image)) {
        host->ucIsL2Local = 1;
        ARP_NVO3_BSUPP_AddorUpdAgeTimer(bd, host, ctx);
    }
    if (ARP_HA_IsPrimaryState(ctx)) {
        ARP_HA_RealBackupBdSupp(host, ARP_HA_KEPT, ctx);
    }
}

void ARP_NVO3_TABLE_To_BSuppTbl(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType != ARP_TBL_TYPE_DYNAMIC || entry->BridgeType != ARP_LINK_KIND_BD ||
        ARP_ENTRY_HasTunnel(entry) || entry->ArpStatusFlag == ARP_TBL_STATUS_FAKE) {
        return;
    }
    ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ARP_ENTRY_Domain(entry), ctx);
    if (!bd || !(bd->BdAttr & ARP_BD_L2_PROXY)) {
        return;
    }
    ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, entry->key.IpAddr, ctx);
    if (!host) {
        host = CreateFromEntry(bd, *entry, ctx);
    }
    if (host && ARP_NVO3_BSUPP_IsL2Local(*host) && bd->collectHostEnable == 1) {
        if (entry->key.VrfIndex == 0) {
            entry->SendFlag &= ~ARP_TO_VSTM;  // the host replaces it; in a VPN it is another one for the service
        }
        ARP_BUFFER_WriteBsuppTbl(host, 0, ctx);
    }
}

void ARP_NVO3_L2Proxy_suppTblLinkToPV(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_NVO3_L2Proxy_suppTblDeleteLinkToPV(host);
    const ARP_PV_KEY key = {host->uiOutIfIndex, host->PeVid};
    if (ARP_PV *pv = ARP_PV_GetPV(&key, ctx)) {
        ARP_LIST_Add(pv->suppHosts, host->pvLink);
        host->pvList = &pv->suppHosts;
    }
}

// ---- answering

void ARP_NVO3_L2Proxy_ReplyProc(ARP_BD_NODE *bd, const ARP_PKT_HDR *request, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_BD_PKT_STAT &count = bd->pktStat;
    bd->uiL2ProxyReqCnt++;
    if (ARP_PKT_IsGratuitous(request)) {
        count.uiRcvGratuitousCnt++;
        if (!ARP_NVO3_IsForEVPNProxy(bd, ctx)) {
            count.uiSndGratuitousCnt++;
            ARP_NVO3_BroadCastArpPkt(bd, request, link->uiWorkIfIndex, link, ctx);
        }
        return;
    }
    count.uiReqFwdCnt++;
    count.uiSndPktCnt++;
    if (const ARP_TBL_ENTRY *entry = ARP_NVO3_FindGatewayEntry(bd, request->uiDstIp, ctx)) {
        return ARP_NVO3_L2Proxy_Loc_ReplyProc(bd, request, entry->MacAddr, link, ctx);
    }
    const ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, request->uiDstIp, ctx);
    if (ARP_NVO3_L2Proxy_CanReply(host, link->uiWorkIfIndex, ctx)) {
        return ARP_NVO3_L2Proxy_Loc_ReplyProc(bd, request, host->MacAddr, link, ctx);
    }
    count.uiSndBroadcastCnt++;
    ARP_NVO3_BroadCastArpPkt(bd, request, link->uiWorkIfIndex, link, ctx);
}

// ---- forgetting

void ARP_NVO3_L2Proxy_Withdraw(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    const uint8_t mark = host->deleteMark;
    host->deleteMark = 1;
    ARP_BSUPP_CACHE_DispatchToSendCache(host, ctx);
    host->deleteMark = mark;
}

void ARP_NVO3_BDMemDnDelL2LocalBSuppTbl(ARP_COMP_CB *ctx)
{
    for (const ARP_IFM_CHANGED &member : ARP_RBT_Each<&ARP_IFM_CHANGED::node>(ctx->ifm->memberDown.members)) {
        ARP_NVO3_ForLocalHostsBehind(member.id, *ctx->suppHosts, [ctx](ARP_BSUPP_NODE &host) {
            ARP_NVO3_L2Proxy_Withdraw(&host, ctx);
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 1, ctx);
        });
    }
}

void ARP_NVO3_L2Proxy_DelSuppTableUnderPV(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    while (ARP_BSUPP_NODE *host = ARP_LIST_First<&ARP_BSUPP_NODE::pvLink>(pv->suppHosts)) {
        ARP_NVO3_L2Proxy_suppTblDeleteLinkToPV(host);
        if (ARP_BD_NODE *bd = ARP_BD_GetBD(host->uiVrId, host->uiBdId, ctx)) {
            ARP_NVO3_L2Proxy_Withdraw(host, ctx);
            ARP_NVO3_BSUPP_DelNode(bd, host, ctx);
        }
    }
}

void ARP_NVO3_L2Proxy_DelRemoteSuppTableUnderVR(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        for (ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr->bds)) {
            ARP_NVO3_BSUPP_DelAllbyBd(&bd, ctx);
        }
    }
}

void ARP_NVO3_L2Proxy_RenewExpireTime(ARP_COMP_CB *ctx)
{
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::node>(ctx->suppHosts->hosts)) {
        ARP_BD_NODE *bd = ARP_NVO3_BSUPP_IsL2Local(host) ? ARP_BD_GetBD(host.uiVrId, host.uiBdId, ctx) : nullptr;
        if (bd && (bd->BdAttr & ARP_BD_L2_PROXY)) {
            ARP_NVO3_BSUPP_AddorUpdAgeTimer(bd, &host, ctx);
        }
    }
}

#include "overlay/arp_bas_vstm_proc.h"

#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_common.h"
#include "frame/jobs.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_vstm_consumer.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "overlay/host_changes.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/arp_bas_vr.h"

namespace {

// ---- reading

/// Where a host sits behind this device: a path inside its item, or an item of its own behind it, which counts more.
void ReadPaths(WireReader host, WireItems rest, ARP_BSUPP_NODE &image)
{
    constexpr size_t INNER_PATH = ARP_VSTM_HOST_VALUE, INNER_END = INNER_PATH + 20, OUT_PATH = 9;
    if (host.Length() >= INNER_END && host.U16(INNER_PATH) == ARP_VSTM_TLV_REMOTE_PATH) {
        image.uiOutIfIndex = host.U32(INNER_PATH + 12);
        image.PeVid = host.U16(INNER_PATH + 16);
        image.CeVid = host.U16(INNER_PATH + 18);
    }
    if (host.U16(ARP_VSTM_HOST_AT_EXTENSION) != 0 && rest.Next() && rest.type == ARP_VSTM_TLV_OUT_PATH &&
        rest.value.Length() >= OUT_PATH) {
        image.uiOutIfIndex = rest.value.U32(0);
        image.PeVid = rest.value.U16(4);
        image.CeVid = rest.value.U16(6);
        image.ArpType = rest.value.U8(8);
    }
}

ARP_BSUPP_NODE ARP_VSTM_NTOH_GetMsgPara(WireReader host, const WireItems &rest, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE image{};
    image.uiVrId = host.U32(ARP_VSTM_HOST_AT_VR);
    image.uiBdId = host.U32(ARP_VSTM_HOST_AT_BD);
    image.uiHostIp = host.U32(ARP_VSTM_HOST_AT_IP);
    image.MacAddr = host.Mac(ARP_VSTM_HOST_AT_MAC);
    image.ucHostType = host.U8(ARP_VSTM_HOST_AT_TYPE);
    image.DelUpdateFlag = host.U8(ARP_VSTM_HOST_AT_DEL_UPDATE);
    image.vstmMacRefreshHostFlag = host.U8(ARP_VSTM_HOST_AT_MAC_REFRESH);
    image.ucEvpnMode = ARP_Common_IsForEVPN(ctx) ? ARP_HOST_BY_BD : ARP_HOST_BY_VNI;
    image.ucRemotelrnFlag = host.U8(ARP_VSTM_HOST_AT_REMOTE_LEARN);
    if (image.ucRemotelrnFlag == ARP_HOST_REDIRECTED_FAR) {
        image.ArpType = ARP_HOST_REDIRECT;
        image.activeMode = host.U8(ARP_VSTM_HOST_AT_ACTIVE_MODE);
    }
    image.uiVtepIpLen = host.U8(ARP_VSTM_HOST_AT_FAMILY);
    if (image.uiVtepIpLen == ARP_VTEP_IPV4) {
        image.uiVtepIp = host.U32(ARP_VSTM_HOST_AT_NEXT_HOP);
    } else {
        host.Copy(ARP_VSTM_HOST_AT_NEXT_HOP, image.vtepIpv6, sizeof image.vtepIpv6);
    }
    if (image.uiBdId == 0) {
        const ARP_VNI_KEY key = {image.uiVrId, host.U32(ARP_VSTM_HOST_AT_VNI)};
        const ARP_BD_NODE *bd = ARP_BD_GetBdByVniKey(&key, ctx);
        image.uiBdId = bd ? bd->BdId : 0;
    }
    ReadPaths(host, rest, image);
    return image;
}

struct ARP_VSTM_NextHopText {
    char text[46];

    explicit ARP_VSTM_NextHopText(const ARP_BSUPP_NODE &image)
    {
        if (image.uiVtepIpLen == ARP_VTEP_IPV4) {
            ARP_Inet_Ntop4(image.uiVtepIp, text, sizeof text);
        } else {
            ARP_Inet_Ntop6(image.vtepIpv6, text, sizeof text);
        }
    }
};

void NoteHost(const char *kind, const ARP_BD_NODE &bd, const ARP_BSUPP_NODE &image, ARP_COMP_CB *ctx)
{
    const bool isDebugged = ARP_Debug_IsDgbOpenExt(0, 0, ARP_DEBUG_EVENT, bd.VrId, ctx);
    if (!isDebugged && !ARP_MNT_BB_IsOn(ctx)) {
        return;
    }
    const ARP_Text<256> text(
        "ARP receive Vstm %s Msg, vr=%u, vni=%u, bd=%u, host=0x%x, evpnMode=%u, outIf=%u, pe=%u, ce=%u, type=%u, "
        "hostType=%u, remotelrnFlag=%u, vtepIp=%s, activeMode=%u",
        kind, image.uiVrId, bd.VniId, image.uiBdId, image.uiHostIp, image.ucEvpnMode, image.uiOutIfIndex, image.PeVid,
        image.CeVid, image.ArpType, image.ucHostType, image.ucRemotelrnFlag, ARP_VSTM_NextHopText(image).text,
        image.activeMode);
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "%s", text.text);
    ARP_Debug_Event(0, 0, bd.VrId, text.text, ctx);
}

// ---- applying

/// The gateway may want redirect entries for hosts that other devices learnt.
bool IsRedirected(const ARP_BD_NODE &bd, const ARP_BSUPP_NODE &image, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd.ifIndex, ctx);
    return gateway && gateway->GenRdTblEn && image.ucRemotelrnFlag == ARP_HOST_LEARNT_FAR;
}

void Apply(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    if (image->ucEvpnMode == ARP_HOST_BY_VNI) {
        ARP_NVO3_BSUPP_ProcUpdate(bd, image, ctx);
    } else if (image->ucEvpnMode == ARP_HOST_BY_BD) {
        ARP_NVO3_HostInfo_ProcUpdate(bd, image, ctx);
    }
}

void Withdraw(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    if (image->ucEvpnMode == ARP_HOST_BY_VNI) {
        ARP_NVO3_BSUPP_ProcDel(bd, image, ctx);
    } else if (image->ucEvpnMode == ARP_HOST_BY_BD) {
        ARP_NVO3_HostInfo_ProcDelete(bd, image, ctx);
    }
    ARP_VSTM_UPDATE_VNIUSRSTATISTIC(ARP_VSTM_HOST_DELETED, bd);
    ARP_EVPN_VSTM_UpdataUserStatic(ARP_VSTM_HOST_DELETED, bd->VrId, ctx);
}

void ARP_VSTM_UpdateUserItem(WireReader host, const WireItems &rest, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE image = ARP_VSTM_NTOH_GetMsgPara(host, rest, ctx);
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive Vstm Update Msg, Host TLV length:%u, %u, uiVrId=%u, uiBdId=%u",
                       static_cast<uint32_t>(host.Length()), ARP_VSTM_HOST_VALUE, image.uiVrId, image.uiBdId);
    ARP_BD_NODE *bd = ARP_BD_GetBD(image.uiVrId, image.uiBdId, ctx);
    if (!bd) {
        return;
    }
    if (!(bd->BdAttr & ARP_BD_ENABLED)) {
        return;
    }
    if (IsRedirected(*bd, image, ctx)) {
        image.ArpType = ARP_HOST_REDIRECT;
    }
    if (image.ucHostType == ARP_HOST_LOCAL) {
        return;  // our own, told back to us
    }
    if (bd->BdAttr & ARP_BD_L2_PROXY) {
        image.uiOutIfIndex = 0;
    }
    NoteHost("Update", *bd, image, ctx);
    Apply(bd, &image, ctx);
}

void ARP_VSTM_DelUserItem(WireReader host, const WireItems &rest, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE image = ARP_VSTM_NTOH_GetMsgPara(host, rest, ctx);
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive Vstm Del Msg, uiVrId=%u, uiBdId=%u", image.uiVrId,
                       image.uiBdId);
    ARP_BD_NODE *bd = ARP_BD_GetBD(image.uiVrId, image.uiBdId, ctx);
    if (!bd) {
        return;
    }
    if (IsRedirected(*bd, image, ctx)) {
        image.ArpType = ARP_HOST_REDIRECT;
    }
    NoteHost("Del", *bd, image, ctx);
    Withdraw(bd, &image, ctx);
}

/// The bridge domain that a host given by hand is for.
ARP_BD_NODE *ARP_BD_GetBdByVniOrBdId(const ARP_VNI_KEY *key, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    return image->ucEvpnMode == ARP_HOST_BY_BD ? ARP_BD_GetBD(key->vrId, image->uiBdId, ctx)
                                               : ARP_BD_GetBdByVniKey(key, ctx);
}

// ---- aging

/// A verification gives every host a second chance: it may have been on its way when the service told all.
bool ARP_VSTM_isNeedtoAging(const ARP_VR_NODE &vr, ARP_BSUPP_NODE &host)
{
    return vr.vstm.verifyStatus != ARP_VSTM_VERIFY_RUNS || ++host.refresh >= 2;
}

}  // namespace

void ARP_VSTM_ParseDataMsg(WireReader block, ARP_COMP_CB *ctx)
{
    constexpr size_t FIRST_ITEM = 40;
    if (ARP_VSTM_GetPid(ctx) == 0) {
        return;
    }
    for (WireItems items(block.From(FIRST_ITEM)); items.Next();) {
        if (items.value.Length() < ARP_VSTM_HOST_VALUE) {
            continue;
        }
        if (items.type == ARP_VSTM_TLV_HOST_UPDATE) {
            ARP_VSTM_UpdateUserItem(items.value, items, ctx);
        } else if (items.type == ARP_VSTM_TLV_HOST_DELETE) {
            ARP_VSTM_DelUserItem(items.value, items, ctx);
        }
    }
}

void ARP_VSTM_UpdateUserItemTest(const ARP_VNI_KEY *key, ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBdByVniOrBdId(key, image, ctx);
    if (!bd) {
        return;
    }
    if (IsRedirected(*bd, *image, ctx)) {
        image->ArpType = ARP_HOST_REDIRECT;
        ARP_Debug_Event(0, 0, bd->VrId, "ARP_VSTM_UpdateUserItemTest ARP_VSTM_TYPE_REDIRECT", ctx);
    }
    image->uiBdId = bd->BdId;
    Apply(bd, image, ctx);
}

void ARP_VSTM_DelUserItemTest(const ARP_VNI_KEY *key, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBdByVniOrBdId(key, image, ctx);
    if (!bd) {
        return;
    }
    Withdraw(bd, image, ctx);
}

void ARP_VSTM_AgingUsrByVersion(ARP_BD_NODE *bd, uint32_t version, ARP_COMP_CB *ctx)
{
    constexpr uint32_t NAMED = 5;
    const uint32_t service = ARP_VSTM_GetPid(ctx);  // 0 when it is gone for good
    const ARP_PADS_SIM_PARAM &simulation = ctx->pads->simulation;
    const bool areAllStale = simulation.ucEnable == 1 && simulation.ucVstmSmthAge == 1;
    uint32_t aged = 0;
    char text[256];
    ARP_TextWriter summary(text, sizeof text);
    for (ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree)) {
        const bool isStale = areAllStale || (host.uiUserVer != version && !ARP_NVO3_BSUPP_IsL2Local(host));
        if (!isStale || !ARP_VSTM_isNeedtoAging(*bd->vr, host)) {
            continue;
        }
        ARP_VSTM_ConsumerVerifyStat(&bd->vr->vstm, ARP_VSTM_AGE_CNT);
        ARP_VSTM_ConsumerVerifyAgeWriteLog(bd->vr, 0, bd->BdId, host.uiHostIp, ctx);
        ARP_MNT_BB_AddText(service, ctx,
                           "Delete table because verNo is wrong, hostIp=0x%x, vni=%u, vr=%u, verNo=%u, curVer=%u",
                           host.uiHostIp, bd->VniId, bd->VrId, host.uiUserVer, version);
        ARP_TABLE_LinkSuppTbl2WaitList(&host, 1, ctx);
        if (aged++ < NAMED) {
            summary.Add("[HostIp:%s vni:%u]", ARP_IpText(host.uiHostIp).text, bd->VniId);
        }
    }
    if (aged != 0) {
        ARP_PADS_BuildSmoothStat(service, aged, text, ctx);
    }
}

void ARP_EVPN_VSTM_RdUntblTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    const ARP_JOB_CLOCK clock;
    while (ARP_BSUPP_NODE *host = ARP_BSUPP_RD_TREE::First(ctx->suppHosts->waiting)) {
        const uint32_t hostIp = host->uiHostIp, bdId = host->uiBdId, vrId = host->uiVrId;
        ARP_NVO3_RD_DelUntblNode(host, ctx);
        ARP_BD_NODE *bd = host->ArpType == ARP_HOST_REDIRECT ? ARP_BD_GetBD(vrId, bdId, ctx) : nullptr;
        if (bd) {
            ARP_TABLE_CheckAndAddRdTable(bd, host, ctx);
        }
        const bool isFull = ARP_NVO3_RD_SearchUntblNode_ByDetail(hostIp, bdId, vrId, ctx) != nullptr;  // it waits again
        if (isFull || clock.IsOver()) {
            return;
        }
    }
}

void ARP_VSTM_UPDATE_VNIUSRSTATISTIC(uint32_t kind, ARP_BD_NODE *bd)
{
    constexpr uint32_t ARP_BD_NODE::*COUNTERS[] = {&ARP_BD_NODE::uiVniUsrAddNum, &ARP_BD_NODE::uiVniUsrUpdateNum,
                                                   &ARP_BD_NODE::uiVniUsrDelNum, &ARP_BD_NODE::uiVniUsrSeqErrNum};
    if (kind >= 1 && kind <= std::size(COUNTERS)) {
        (bd->*COUNTERS[kind - 1])++;
    }
}

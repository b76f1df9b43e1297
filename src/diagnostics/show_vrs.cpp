#include "diagnostics/show_vrs.h"

#include <initializer_list>

#include "diagnostics/arp_bas_innerdata.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_vlan.h"
#include "security/arp_bas_inspect.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_sec_suppresser.h"
#include "table/arp_bas_vr.h"

namespace {

struct Line {
    const char *label;
    uint32_t value;
    bool hex = false;
};

void AddLines(ARP_TextWriter &page, std::initializer_list<Line> lines)
{
    for (const Line &line : lines) {
        if (line.hex) {
            page.Add("  %-16s= 0x%x \r\n", line.label, line.value);
        } else {
            page.Add("  %-16s= %u \r\n", line.label, line.value);
        }
    }
}

void AddSettings(ARP_TextWriter &page, const ARP_VR_NODE &vr)
{
    AddLines(page, {{"SysLearnStrict", vr.SysLearnStrict},
                    {"SysL2TopoDetect", vr.SysL2TopoDetect},
                    {"SysArpFixType", vr.SysArpFixType},
                    {"SysDropGratArp", vr.SysDropGratArp},
                    {"ArpSrcMacCheck", vr.ArpSrcMacCheck},
                    {"LogTrapTime", vr.LogTrapTime},
                    {"IsVrSpecConfig", vr.IsVrSpecConfig},
                    {"ConvergeMode", vr.ConvergeMode},
                    {"VlinkFlag", vr.VlinkFlag},
                    {"ACLHandle", vr.ACLHandle},
                    {"GrattsEnable", vr.GrattsEnable},
                    {"InterVal", vr.InterVal},
                    {"LooseLearnEn", vr.LooseLearnEn},
                    {"LoopSndGratArp", vr.LoopSndGratArp},
                    {"SuppTime", vr.SuppTime},
                    {"DupMacEnable", vr.DupMacEnable, true},
                    {"DbgFlag", vr.debug.DbgFlag, true},
                    {"ReplyNoLearning", vr.ReplyNoLearning},
                    {"ExSpecAlarmFlag", vr.ExSpecAlarmFlag},
                    {"BcstSndMax", vr.BcstSndMax},
                    {"HWMCEnable", vr.HWMCEnable},
                    {"PktPayloadVal", vr.PktPayloadVal}});
    AddLines(page, {{"MaxArpEntry", vr.MaxArpEntry},
                    {"DynTblMax", vr.DynTblMax},
                    {"StaticArpNum", vr.StaticArpNum},
                    {"DynArpNum", vr.DynArpNum},
                    {"BackupArpNum", vr.BackupArpNum},
                    {"RedirectArpNum", vr.RedirectArpNum},
                    {"OpenFlowArpNum", vr.OpenFlowArpNum},
                    {"FakeArpNum", vr.FakeArpNum}});
    AddLines(page, {{"ProbeEnable", vr.detect.ArpProbeEnable},
                    {"ProbeMode", vr.detect.ArpProbeMode},
                    {"ProbeTimes", vr.detect.ArpProbeTimes},
                    {"ProbeInterval", vr.detect.ArpProbeInterval},
                    {"ExpireTime", vr.detect.ArpExpireTime},
                    {"FakeExpireTime", vr.detect.ArpFakeTime},
                    {"ExpireOfVlanif", vr.ExpireOfVlanif}});
    AddLines(page, {{"PwSockHandle", vr.pwSocket.handle},
                    {"PwSockStat", vr.pwSocket.state},
                    {"PwSockStep", vr.pwSocket.step},
                    {"pktSrvHandle", vr.pktSrvSocket.handle},
                    {"pktSrvSockStat", vr.pktSrvSocket.state},
                    {"pktSrvSockStep", vr.pktSrvSocket.step}});
}

void AddOverlay(ARP_TextWriter &page, const ARP_VR_NODE &vr)
{
    char ipv6[64];
    AddLines(page, {{"EvnCacheDis", vr.EvnCacheDis}, {"EvnExpireTime", vr.EvnExpireTime}});
    page.Add("  %-16s= %s \r\n", "VtepIP", ARP_IpText(vr.VtepIP).text)
        .Add("  %-16s= %s \r\n", "VtepIPv6", ARP_Inet_Ntop6(vr.VtepIPv6, ipv6, sizeof ipv6));
}

void AddVlanFeatures(ARP_TextWriter &page, const ARP_VR_NODE &vr)
{
    uint32_t mff = 0, l2Proxy = 0, dai = 0, eai = 0;
    for (const DUX_RBT_NODE *node = DUX_RBT_FirstNode(&vr.vlans); node; node = DUX_RBT_NextNode(&vr.vlans, node)) {
        const ARP_VLAN_NODE *vlan = RecordOf<&ARP_VLAN_NODE::node>(node);
        mff += vlan->mff && vlan->mff->MffEnable == 1;
        l2Proxy += vlan->L2ProxyFlag == 1;
        dai += vlan->inspect && vlan->inspect->daiEnable == 1;
        eai += vlan->inspect && vlan->inspect->eaiEnable == 1;
    }
    AddLines(page, {{"MffCnt", mff}, {"L2ProxyCnt", l2Proxy}, {"DaiCnt", dai}, {"EaiCnt", eai}});
}

void AddSpeedLimits(ARP_TextWriter &page, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_SEC_SUPP_VR_DATA *data = ARP_SEC_SUPP_VR_TREE::Find(ctx->suppresser->vrData, vrId);
    if (!data) {
        return;
    }
    const ARP_SEC_SUPP_DATA &limits = data->packets;
    page.Add("  Current Valid DestSpeedLimt = 0x%x; SrcSpeedLimt 0x%x\r\n", limits.currentLimit[ARP_SUPP_BY_DST_IP],
             limits.currentLimit[ARP_SUPP_BY_SRC_IP])
        .Add("  Current Conf DestSpeedLimt = 0x%x; SrcSpeedLimt 0x%x\r\n", limits.configuredLimit[ARP_SUPP_BY_DST_IP],
             limits.configuredLimit[ARP_SUPP_BY_SRC_IP]);
}

uint32_t Show(ARP_TextWriter &page, const ARP_VR_NODE &vr, ARP_COMP_CB *ctx)
{
    const uint32_t(&hosts)[5] = vr.vstm.userCount;
    AddLines(page, {{"VrID", vr.vrId}});
    page.Add("  EVPN Add-Updata = %u-%u \r\n", hosts[0], hosts[1])
        .Add("  EVPN Del-ErrSeq = %u-%u \r\n", hosts[2], hosts[3]);
    AddLines(page, {{"IfErr Insert", hosts[4]}});
    AddSettings(page, vr);
    AddOverlay(page, vr);
    AddVlanFeatures(page, vr);
    AddSpeedLimits(page, vr.vrId, ctx);
    page.Add("\r\n");
    return 0;
}

}  // namespace

uint32_t ARP_MNT_GetVrInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc > 1) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data global [ <vsid> ])\r\n\r\n");
        return 0;
    }
    if (query->uiArgc == 1) {
        uint32_t vrId;
        if (DUX_StrToUint32(query->apcArgs[0], &vrId) != 0) {
            page.Add("Info: Input vsid error.\r\n\r\n");
            return 0;
        }
        const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
        if (!vr) {
            page.Add("Info: The VS does not exist.\r\n\r\n");
            return 0;
        }
        return Show(page, *vr, ctx);
    }
    uint32_t index = 0;
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (index++ == query->uiIndex) {
            query->uiEnd = 0;
            return Show(page, vr, ctx);
        }
    }
    return 0;
}

#include "diagnostics/show_domains.h"

#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/domain_members.h"

namespace {

constexpr uint32_t ON_A_LINE = 5;

void AddBasics(ARP_TextWriter &page, const ARP_BD_NODE &bd, ARP_COMP_CB *ctx)
{
    const struct {
        const char *name;
        uint32_t value;
    } lines[] = {
        {"BdId", bd.BdId},
        {"VrId", bd.VrId},
        {"VniId", bd.VniId},
        {"BdAttr", bd.BdAttr},
        {"uiFlag", bd.uiFlag},
        {"ifIndex", bd.ifIndex},
        {"uiProxyCnt", bd.pktStat.uiProxyCnt},
        {"uiVerNo", bd.uiVerNo},
        {"uiExpireTime", bd.uiExpireTime},
        {"collectHostEnable", bd.collectHostEnable},
        {"ucVniRegisState", bd.ucVniRegisState},
        {"ucVniSeqErrAckState", bd.ucVniSeqErrAckState},
        {"uiVniRealSeqNo", bd.uiVniRealSeqNo},
        {"uiVniBatchSeqNo", bd.uiVniBatchSeqNo},
        {"uiVniUsrAddNum", bd.uiVniUsrAddNum},
        {"uiVniUsrUpdateNum", bd.uiVniUsrUpdateNum},
        {"uiVniUsrDelNum", bd.uiVniUsrDelNum},
        {"uiVniUsrSeqErrNum", bd.uiVniUsrSeqErrNum},
        {"uiDaiEnable", bd.uiDaiEnable},
        {"uiCheckType", bd.uiCheckType},
        {"uiRateLmt", bd.uiRateLmt},
        {"mLagPortCnt", ARP_BD_CountMLagPorts(bd, ctx)},
        {"stBSuppTree", bd.stBSuppTree.count},
    };
    for (const auto &[name, value] : lines) {
        page.Add("  %-23s = %u\r\n", name, value);
    }
}

/// Adds a line of ids, with the title before the first one.
template <auto Node, auto Id>
void AddIds(ARP_TextWriter &page, const DUX_RBT_TREE &records, uint32_t line, const char *countName, const char *title)
{
    if (line == 0) {
        page.Add("  %-23s = %u\r\n  %s:\r\n     ", countName, records.count, title);
    }
    const uint32_t first = line * ON_A_LINE;
    uint32_t index = 0;
    for (const auto &record : ARP_RBT_Each<Node>(records)) {
        if (index >= first && index < first + ON_A_LINE) {
            page.Add("%u ", uint32_t{record.*Id});
        }
        index++;
    }
}

/// The basics, then the hosts, each on a page, then members and VLANs, five on a page.
void ARP_MNT_Pri_GetBdInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const ARP_BD_NODE &bd, ARP_COMP_CB *ctx)
{
    uint32_t item = query->uiIndex;
    if (item == 0) {
        AddBasics(page, bd, ctx);
    }
    query->uiEnd = 0;
    if (const ARP_BSUPP_NODE *host = RecordAt<&ARP_BSUPP_NODE::bdNode>(bd.stBSuppTree, item)) {
        page.Add("  uiHostIp   = %u\r\n  uiVtepIp   = %u\r\n", host->uiHostIp, host->uiVtepIp);
        return;
    }
    item -= bd.stBSuppTree.count;
    if (bd.ifIndex != 0 || (bd.BdAttr & ARP_BD_L2_PROXY)) {
        const uint32_t fullLines = bd.members.count / ON_A_LINE;
        const bool hasRest = bd.members.count % ON_A_LINE != 0;
        if (item < fullLines || (item == fullLines && hasRest)) {
            AddIds<&ARP_BD_MEMBER::node, &ARP_BD_MEMBER::ifIndex>(page, bd.members, item, "uiBDMemNum",
                                                                  "BD Member IfIndex");
            page.Add("\r\n%s", item < fullLines ? "     " : "");
        }
        if (item < fullLines) {
            return;
        }
        item -= fullLines;
    }
    if (bd.boundVlans.count != 0) {
        AddIds<&ARP_BD_VLAN_NODE::node, &ARP_BD_VLAN_NODE::vlanId>(page, bd.boundVlans, item, "uiBDVlanNum",
                                                                   "VLAN Member");
        if (item < bd.boundVlans.count / ON_A_LINE) {
            page.Add("\r\n     ");
            return;
        }
    }
    page.Add("  \r\n");
    query->uiEnd = 1;
}

void ARP_MNT_Pri_GetArpBroadCastTableData(ARP_TextWriter &page, const ARP_BSUPP_NODE &host)
{
    constexpr int WIDTH = 17;
    const auto add = [&](const char *name, uint32_t value) { page.Add("  %-*s = %u \r\n", WIDTH, name, value); };
    add("IpAddr", host.uiHostIp);
    page.Add("  %-*s = %s \r\n", WIDTH, "Host", ARP_IpText(host.uiHostIp).text);
    add("ArpType", host.ArpType);
    page.Add("  %-*s = " ARP_MAC_FORMAT " \r\n", WIDTH, "MacAddr", ARP_MAC_BYTES(host.MacAddr));
    add("uiUserVer", host.uiUserVer);
    add("ucHostType", host.ucHostType);
    add("ucIsL2Local", host.ucIsL2Local);
    add("uiExpireTime", host.uiExpireTime);
    add("uiOutIfIndex", host.uiOutIfIndex);
    add("ucEvpnMode", host.ucEvpnMode);
    add("ucRemotelrnFlag", host.ucRemotelrnFlag);
    add("activeMode", host.activeMode);
}

constexpr char NO_VNI[] = "Info: The VNI does not exist.\r\n\r\n";

}  // namespace

uint32_t ARP_MNT_GetBdInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t bdId = 0, vrId = 0;
    if (!ARP_MNT_ReadNumbers(page, query, "<bd-id> <vsid>", {{&bdId, "bdid"}, {&vrId, "vsid"}})) {
        return ARP_RESULT_OK;
    }
    if (const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx)) {
        ARP_MNT_Pri_GetBdInfo(page, query, *bd, ctx);
    } else {
        page.Add("Info: The BD does not exist.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetVniInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    ARP_VNI_KEY key{};
    if (!ARP_MNT_ReadNumbers(page, query, "vni <vni-id> <vsid>", {{&key.vni, "vni id"}, {&key.vrId, "vsid"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_VNI_NODE *vni = ARP_NVO3_VNI_GetNode(&key, ctx);
    if (!vni) {
        page.Add(NO_VNI);
        return ARP_RESULT_OK;
    }
    page.Add("  BdId        = %u\r\n  VrId        = %u\r\n  VniId       = %u\r\n", vni->bdId, vni->key.vrId,
             vni->key.vni)
        .Add("  IPv4Source  = %s\r\n", vni->sourceVtep ? ARP_IpText(vni->sourceVtep).text : "-");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBroadcastInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 2 && query->uiArgc != 3) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data broadcast-userInfo  <vni> <vr> "
            "[ <ip> ])\r\n\r\n");
        return ARP_RESULT_OK;
    }
    ARP_VNI_KEY key{};
    uint32_t ipAddr = 0;
    const ARP_MNT_NUMBER vni{&key.vni, "vni"}, vr{&key.vrId, "vrid"}, ip{&ipAddr, "ipaddr", true};
    const bool isOne = query->uiArgc == 3;
    if (!(isOne ? ARP_MNT_ReadNumbers(page, query, "", {vni, vr, ip})
                : ARP_MNT_ReadNumbers(page, query, "", {vni, vr}))) {
        return ARP_RESULT_OK;
    }
    if (!ARP_NVO3_VNI_GetNode(&key, ctx)) {
        page.Add(NO_VNI);
        return ARP_RESULT_OK;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBdByVniKey(&key, ctx);
    if (!bd) {
        page.Add("Info: vni not bd error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (!isOne && query->uiIndex == 0) {
        page.Add("  Dynamic Count = %u \r\n", bd->dynamicCount)
            .Add("  Static  Count = %u \r\n", bd->staticCount)
            .Add("  Redirect Count= %u \r\n", bd->redirectCount);
    }
    const ARP_BSUPP_NODE *host = isOne ? ARP_NVO3_BSUPP_GetNode(bd, ipAddr, ctx)
                                       : RecordAt<&ARP_BSUPP_NODE::bdNode>(bd->stBSuppTree, query->uiIndex);
    if (host) {
        ARP_MNT_Pri_GetArpBroadCastTableData(page, *host);
        query->uiEnd = isOne;
    } else if (query->uiIndex == 0) {
        page.Add("Info: No data.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

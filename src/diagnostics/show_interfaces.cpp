/*
 * Answers display commands about interfaces, the VLANs on them, ports in VLANs and the policies
 * tied to interfaces and VRs. The exported functions read their numbers from the query, look the
 * record up through ctx and write text to the page; the return value doesn't tell of a missing
 * record, only an "Info:" line does. Where a display has a page per record, query->uiIndex picks
 * the record by position, and uiEnd is set to 0 after one was written. A page past the last record
 * leaves uiEnd as it was, so that the display can end.
 */
#include "diagnostics/show_interfaces.h"

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_cfg.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/arp_bas_vlink.h"
#include "interface/arp_bas_vrrp.h"
#include "interface/interface_limits.h"
#include "interface/interface_state.h"
#include "protocol/arp_bas_miss.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_vr.h"
#include "table/walk.h"

namespace {

// Passed to page.Add as the format itself, so the text must stay free of percent signs.
constexpr char NO_IFNET[] = "Info: The ifnet does not exist.\r\n\r\n";

// First part of the if-data page. The list of numbers is split in two because the MAC address goes
// through its own helper and has to stand between SubIfVlanType and IfServType.
void AddIdentity(ARP_TextWriter &page, const ARP_IFNET &ifnet)
{
    ARP_MNT_AddLines(page, {{"IfIndex", ifnet.IfIndex},
                            {"VrIndex", ifnet.VrIndex},
                            {"VrfIndex", ifnet.VrfIndex},
                            {"GroupId", ifnet.GroupId},
                            {"MainIfIndex", ifnet.MainIfIndex},
                            {"IfPhyType", ifnet.IfPhyType},
                            {"SubIfVlanType", ifnet.SubIfVlanType}});
    ARP_MNT_AddMac(page, "MacAddr", ifnet.MacAddr);
    ARP_MNT_AddLines(page, {{"IfServType", ifnet.IfServType},
                            {"IfStatus", ifnet.IfStatus},
                            {"AuthFlag", ifnet.AuthFlag},
                            {"IpUnnumber", ifnet.IpUnnumber},
                            {"ArpProxyFlag", ifnet.ArpProxyFlag},
                            {"ArpBCastEnable", ifnet.ArpBCastEnable},
                            {"ArpProbeEnable", ifnet.detect.ArpProbeEnable},
                            {"ArpProbeMode", ifnet.detect.ArpProbeMode},
                            {"ArpProbeTimes", ifnet.detect.ArpProbeTimes},
                            {"ArpProbeInterval", ifnet.detect.ArpProbeInterval},
                            {"ArpExpireTime", ifnet.detect.ArpExpireTime},
                            {"ArpFakeTime", ifnet.detect.ArpFakeTime}});
    // ceLocal is optional. Without it the four lines from IpInterworking to LocalCeMacAddr are
    // left out, so the page has no fixed number of lines.
    if (const ARP_IF_CE_LOCAL *ce = ifnet.ceLocal) {
        ARP_MNT_AddLines(
            page,
            {{"IpInterworking", ce->IpInterworking}, {"LocalCeIp", ce->LocalCeIp}, {"RemoteCeIp", ce->RemoteCeIp}});
        ARP_MNT_AddMac(page, "LocalCeMacAddr", ce->LocalCeMacAddr);
    }
}

// Second part of the page. The counters are the values stored in the interface; nothing is
// recounted here, unlike in ARP_MNT_GetPVInfo, which counts the hosts itself.
void AddControl(ARP_TextWriter &page, const ARP_IFNET &ifnet)
{
    ARP_MNT_AddLines(page, {{"ArpDynNum", ifnet.ArpDynNum},
                            {"ArpBackupNum", ifnet.ArpBackupNum},
                            {"ArpRedirectNum", ifnet.ArpRedirectNum},
                            {"ArpStaNum", ifnet.ArpStaNum},
                            {"ArpStrictLearn", ifnet.ArpStrictLearn},
                            {"ArpLearnCheck", ifnet.ArpLearnCheck},
                            {"ArpMacValid", ifnet.ArpMacValid},
                            {"DropGratArp", ifnet.DropGratArp},
                            {"replyStrict", ifnet.replyStrict},
                            {"ArpFixType", ifnet.ArpFixType},
                            {"Portflag", ifnet.Portflag},
                            {"IfVlanID", ifnet.IfVlanID},
                            {"ucDistriFlag", ifnet.ucDistriFlag},
                            {"DistriEnable", ifnet.DistriEnable},
                            {"WaitSendNum", ifnet.WaitSendNum},
                            {"ActiveMode", ifnet.ActiveMode},
                            {"portSetFlag", ifnet.portSetFlag}});
    // Left out while the interface has no debug record. The label IpFlag shows the member
    // IpFilter.
    if (const ARP_IF_DBG_INFO *debug = ifnet.debug) {
        ARP_MNT_AddLines(page, {{"DbgFlag", debug->DbgFlag}, {"IpAddr", debug->IpAddr}, {"IpFlag", debug->IpFilter}});
    }
    ARP_MNT_AddLines(page, {{"VlinkFlag", ifnet.VlinkFlag},
                            {"VlinkPolicyId", ifnet.VlinkPolicyId},
                            {"TblDelMode", ifnet.TblDelMode},
                            {"MemIfDelMode", ifnet.MemIfDelMode}});
}

// Last part of the page. It needs ctx, unlike the other two, because missAmrTimeStep,
// missAmrTimeLmt and HWMCEnable come from calls and not from members.
void AddSending(ARP_TextWriter &page, ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    ARP_MNT_AddLines(page, {{"SendGraArpFlag", ifnet.SendGraArpFlag}, {"SendGraStatus", ifnet.SendGraStatus}});
    if (const ARP_IF_ETH_TAG *tag = ifnet.ethTag) {
        ARP_MNT_AddLines(page, {{"EthLinkType", tag->EthLinkType}, {"EthPVid", tag->EthPVid}});
    }
    // Like ethTag above, announcements may be null, and then its four lines are missing. The cast
    // keeps only the low 32 bits of TimerId, so a wider handle shows just its lower half.
    if (const ARP_IFNET_GRA_CFG *periodic = ifnet.announcements) {
        ARP_MNT_AddLines(page, {{"GraFlag", periodic->GraFlag},
                                {"GraInterval", periodic->GraInterval},
                                {"IpAddress", periodic->IpAddress},
                                {"TimerId", static_cast<uint32_t>(periodic->TimerId)}});
    }
    // Both start at 0 so that the lines below have a defined value even if the call leaves them
    // alone.
    uint32_t step = 0, ceiling = 0;
    ARP_MISS_Amer_GetMissAmerceTimeSpec(&ifnet, &step, &ceiling, ctx);
    ARP_MNT_AddLines(page, {{"GenRdTblEn", ifnet.GenRdTblEn},
                            {"BrdcstDetEnable", ifnet.BrdcstDetEnable},
                            {"BrdcstProbTimes", ifnet.BrdcstProbTimes},
                            {"BrdcstProbInterval", ifnet.BrdcstProbInterval},
                            {"IfKpiRegStatus", ifnet.IfKpiRegStatus},
                            {"missAmrTimeStep", step},
                            {"missAmrTimeLmt", ceiling}});
    // Two readings on one line: the answer of the check for this ifIndex, then the flag stored in
    // the interface. They are shown together so that a difference can be seen.
    page.Add("  HWMCEnable       = 0x%x(Flag : 0x%x)\r\n", ARP_IFNET_CheckIfHWMCEnableFlag(ifnet.IfIndex, ctx),
             ifnet.HWMCFlag);
    ARP_MNT_AddLines(page, {{"pktPayloadVal", ifnet.pktPayloadVal}});
}

/// The interface and VLAN that a command names; null after it wrote what is wrong.
ARP_IFNET *ReadIfAndVlan(ARP_TextWriter &page, const ARP_INNER_DATA_QRY *query, const char *usage, const char *vlanName,
                         uint16_t *vlanId, ARP_COMP_CB *ctx)
{
    // IDs 0 to 4094 pass, 4095 and above are turned down. The test works on the full 32-bit
    // number, before the cast below, which would turn 65546 into VLAN 10.
    constexpr uint32_t VLAN_END = 4095;
    uint32_t ifIndex = 0, vlan = 0;
    // This return leaves *vlanId unwritten, so the callers start theirs at 0 and use it only when
    // they got an interface.
    if (!ARP_MNT_ReadNumbers(page, query, usage, {{&ifIndex, "ifindex"}, {&vlan, vlanName}})) {
        return nullptr;
    }
    ARP_IFNET *ifnet = nullptr;
    // A VLAN out of range skips the lookup, so ifnet stays null and the command gets one message,
    // not two. The else-if assigns to the outer ifnet and declares no new one; the return at the
    // end depends on that.
    if (vlan >= VLAN_END) {
        page.Add("Info: Input %s error.\r\n\r\n", vlanName);
    } else if (ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx); !ifnet) {
        page.Add(NO_IFNET);
    }
    *vlanId = static_cast<uint16_t>(vlan);
    return ifnet;
}

// Shows one match a page; the first page also has the total and the column heads. With three
// matches, uiIndex 0, 1 and 2 each write one and set uiEnd to 0, and uiIndex 3 writes the blank
// closing line and leaves uiEnd alone.
void ShowMatch(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const ARP_QINQ_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    if (query->uiIndex == 0) {
        page.Add("  Current QinQ VLAN matches(total %u): \r\n  (peBegin, peEnd) - (ceBegin, ceEnd)\r\n",
                 ARP_QINQ_CalcQinQMatchCount(&ifnet.ifIndex, ctx));
    }
    if (const auto *match = RecordAt<&ARP_QINQ_MATCH::node>(ifnet.matches, query->uiIndex)) {
        page.Add("  (%u, %u) - (%u, %u)\r\n", match->peFirst, match->peLast, match->ceFirst, match->ceLast);
        query->uiEnd = 0;
    } else {
        page.Add("  \r\n");
    }
}

// Lists the sub-interfaces of a main interface, one a page. Each page walks the tree of QinQ
// interfaces from its start and counts up to uiIndex again, so no position is kept between pages.
void ARP_MNT_GetQinqMainIf(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, uint32_t mainIfIndex, ARP_COMP_CB *ctx)
{
    uint32_t index = 0;
    for (const ARP_QINQ_IFNET &ifnet : ARP_RBT_Each<&ARP_QINQ_IFNET::node>(ctx->qinq->interfaces)) {
        // The order of the two tests matters: index goes up only for sub-interfaces of this main
        // interface. With mainIfIndex 7, uiIndex 1 and records whose main interfaces are 7, 9 and
        // 7, the first raises index to 1, the second isn't counted, and the third matches and is
        // shown.
        if (ifnet.mainIfIndex != mainIfIndex || index++ != query->uiIndex) {
            continue;
        }
        if (query->uiIndex == 0) {
            page.Add("  ====Mainif:%u==== \r\n", mainIfIndex);
        }
        page.Add("  Subif : %u\r\n", ifnet.ifIndex);
        query->uiEnd = 0;
        return;
    }
    // index is still 0 only if the walk met no sub-interface of this main interface. On the page
    // after the last one it is above 0, so that page stays empty and doesn't claim that the
    // interface is missing.
    if (index == 0) {
        page.Add(NO_IFNET);
    }
}

}  // namespace

// Puts the whole interface on one page, and so leaves uiIndex and uiEnd alone. The order of the
// three calls below is the order of the lines on the page.
uint32_t ARP_MNT_GetIfnet(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex = 0;
    if (!ARP_MNT_ReadNumbers(page, query, "if-data <ifindex> ", {{&ifIndex, "ifindex"}})) {
        return ARP_RESULT_OK;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        page.Add(NO_IFNET);
        return ARP_RESULT_OK;
    }
    AddIdentity(page, *ifnet);
    AddControl(page, *ifnet);
    AddSending(page, *ifnet, ctx);
    page.Add("  \r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetVChannel(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint16_t vlanId = 0;
    const ARP_IFNET *ifnet = ReadIfAndVlan(page, query, "vchannel <ifIndex> <vlan>", "peVlanId", &vlanId, ctx);
    if (ifnet) {
        // A true answer means down, so the words stand in that order.
        page.Add("Info: the vchannel is %s.\r\n\r\n", ARP_IFNET_CheckVCDown(ifnet, vlanId, ctx) ? "down" : "up");
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetDot1qInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint16_t vlanId = 0;
    const ARP_IFNET *ifnet = ReadIfAndVlan(page, query, "dot1q-match <ifIndex> <vlanId>", "vlanId", &vlanId, ctx);
    if (!ifnet) {
        return ARP_RESULT_OK;
    }
    // Tested first, so that an interface without ranges gets its own message and not the one for a
    // VLAN outside them.
    if (ifnet->dot1qRanges.tree.count == 0) {
        page.Add("Info: No vlan info in this ifindex.\r\n\r\n");
    } else if (ARP_RANGES_Hold(ifnet->dot1qRanges, 0, vlanId)) {
        page.Add("Info: The vlan is in this ifindex.\r\n\r\n");
    } else {
        page.Add("Info: The vlan not in this ifindex.\r\n\r\n");
    }
    return ARP_RESULT_OK;
}

// The number may name a sub-interface or a main interface. It is tried as a QinQ interface first,
// whose matches are then paged; only if that lookup fails is it taken as a main interface. The
// choice is made anew for each page.
uint32_t ARP_MNT_GetQinqMatchInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex = 0;
    if (!ARP_MNT_ReadNumbers(page, query, "if-qinq-info <ifindex> ", {{&ifIndex, "ifindex"}})) {
        return ARP_RESULT_OK;
    }
    if (const ARP_QINQ_IFNET *ifnet = ARP_QINQ_IFNET_GetIfnetByIfKey(&ifIndex, ctx)) {
        ShowMatch(page, query, *ifnet, ctx);
    } else {
        ARP_MNT_GetQinqMainIf(page, query, ifIndex, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetPVInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex, vlanId;
    if (!ARP_MNT_ReadNumbers(page, query, "pv <portindex> <vlanid>", {{&ifIndex, "port index"}, {&vlanId, "vlanid"}})) {
        return 0;
    }
    const ARP_PV_KEY key = {ifIndex, static_cast<uint16_t>(vlanId)};
    const ARP_PV *pv = ARP_PV_GetPV(&key, ctx);
    if (!pv) {
        page.Add("Info: The PV does not exist.\r\n\r\n");
        return 0;
    }
    // Counted now, by a walk over the hosts linked to this port and VLAN. Each comparison adds 1
    // or 0, and an entry of another type goes into neither count, so the two need not add up to
    // the length of the list.
    uint32_t dynamicHosts = 0, staticHosts = 0;
    for (const ARP_TBL_ENTRY &entry : ARP_LIST_Each<&ARP_TBL_ENTRY::pvLink>(pv->entries)) {
        dynamicHosts += entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC;
        staticHosts += entry.key.ArpType == ARP_TBL_TYPE_STATIC;
    }
    // These values are all in hex: twelve dynamic hosts show as 0xc.
    page.Add("  PortIndex      = 0x%x \r\n", pv->key.ifIndex)
        .Add("  VlanID         = 0x%x \r\n", pv->key.vlanId)
        .Add("  State          = 0x%x \r\n", pv->state)
        .Add("  PortServerType = 0x%x \r\n", pv->servType)
        .Add("  ArpDynNum      = 0x%x \r\n", dynamicHosts)
        .Add("  ArpStaNum      = 0x%x \r\n", staticHosts)
        .Add("  ArpSuppNum     = 0x%x \r\n", pv->suppHosts.count)
        .Add("\r\n");
    return 0;
}

uint32_t ARP_MNT_GetVlanInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vlanId, vrId;
    if (!ARP_MNT_ReadNumbers(page, query, "vlan <vlan-id> <vsid>", {{&vlanId, "vlanid"}, {&vrId, "vsid"}})) {
        return 0;
    }
    const ARP_VLAN_KEY key = {static_cast<uint16_t>(vlanId), vrId};
    // The test uses the number as typed, since the key above holds only its low 16 bits: without
    // it, 65636 would find VLAN 100.
    const ARP_VLAN_NODE *vlan = vlanId > ARP_VLAN_MAX ? nullptr : ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan) {
        page.Add("Info: The VLAN does not exist.\r\n\r\n");
        return 0;
    }
    page.Add("  VlanID        = %u\r\n", vlan->VlanID)
        .Add("  VrId          = %u\r\n", vlan->VrId)
        .Add("  IfIndex       = %u\r\n", vlan->IfIndex)
        .Add("  DbgFlag       = %u\r\n", vlan->DbgFlag)
        .Add("  VlanAttr      = %u\r\n", vlan->VlanAttr)
        .Add("  SuperVlanId   = %u\r\n", vlan->SuperVlanId)
        .Add("  IpPoolAddrBeg = 0x%x\r\n", vlan->IpPoolAddrBeg)
        .Add("  IpPoolAddrEnd = 0x%x\r\n", vlan->IpPoolAddrEnd)
        .Add("  Msgflag       = %u\r\n", vlan->Msgflag)
        .Add("  SubsStatus    = %u\r\n", vlan->SubsStatus)
        .Add("  SubsNum       = %u\r\n", vlan->SubsNum)
        .Add("  UnSubsNum     = %u\r\n", vlan->UnSubsNum)
        .Add("  unSubflag     = %u\r\n", vlan->unSubflag)
        .Add("  ProxyFlag     = %u\r\n", vlan->ProxyFlag)
        .Add("  SpfFlag       = %u\r\n", vlan->SpfFlag)
        .Add("  L2ProxyFlag   = %u\r\n", vlan->L2ProxyFlag)
        .Add("  mLagPortCnt   = %u\r\n", vlan->mLagPortCnt)
        .Add("  \r\n");
    return 0;
}

uint32_t ARP_MNT_GetVlinkPolicy(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vrId;
    if (!ARP_MNT_ReadNumbers(page, query, "vlink-policy <vsId>", {{&vrId, "vrId"}})) {
        return 0;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    // One test with two messages: a null vr means that the VR is missing, otherwise it has no
    // policies. The null test has to come first, as the count is read through vr.
    if (!vr || vr->vlinkPolicies.count == 0) {
        page.Add(vr ? "Info: No data.\r\n\r\n" : "Info: The VS does not exist.\r\n\r\n");
        return 0;
    }
    // Past the last policy nothing is written and uiEnd keeps its value.
    if (const auto *policy = RecordAt<&ARP_VLINK_POLICY::link>(vr->vlinkPolicies, query->uiIndex)) {
        page.Add("  PolicyId            = 0x%x \r\n", policy->policyId)
            .Add("  ReferNum            = 0x%x \r\n", policy->references);
        query->uiEnd = 0;
    }
    return 0;
}

// Pages through two lists as if they were one: first the interface's policies, then its virtual
// addresses.
uint32_t ARP_MNT_GetIfPolicy(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t ifIndex;
    // The count is checked before apcArgs[0] is read.
    if (query->uiArgc != 1) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data if-policy <ifindex> )\r\n\r\n");
        return 0;
    }
    if (DUX_StrToUint32(query->apcArgs[0], &ifIndex) != 0) {
        page.Add("Info: Input ifindex error.\r\n\r\n");
        return 0;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        page.Add("Info: The ifnet does not exist.\r\n\r\n");
        return 0;
    }
    // Tested before any paging, so an interface with neither kind says so in place of an empty
    // page.
    if (ifnet->policies.count + ifnet->vips.count == 0) {
        page.Add("Info: No data.\r\n\r\n");
        return 0;
    }
    const uint32_t own = ifnet->policies.count;  // the virtual ones follow them
    // With three policies and two virtual addresses, uiIndex 0 to 2 show policies, 3 and 4 show
    // the virtual addresses 0 and 1, and 5 finds nothing. The second lookup runs only when the
    // first found no record, so uiIndex is at least own there and the unsigned difference can't
    // wrap.
    if (const auto *policy = RecordAt<&ARP_IF_POLICY::link>(ifnet->policies, query->uiIndex)) {
        page.Add("  uiIpAddr       = 0x%x \r\n", policy->ipAddr)
            .Add("  NetMask        = 0x%x \r\n", policy->ipMask)
            .Add("  MacAddr        = " ARP_MAC_FORMAT " \r\n", ARP_MAC_BYTES(policy->mac))
            .Add("  TblCnt         = 0x%x \r\n", policy->references)
            .Add("  VrrpId         = 0x%x \r\n", policy->vrrpId)
            .Add("  MatchType      = 0x%x \r\n", policy->matchType)
            .Add("  PolicyType     = 0x%x \r\n", policy->policyType)
            .Add("  ucPrimaryIP    = 0x%x \r\n", policy->primary)
            .Add("  \r\n");
        query->uiEnd = 0;
    } else if (const auto *vip = RecordAt<&ARP_VRRP_VIP_NODE::link>(ifnet->vips, query->uiIndex - own)) {
        page.Add("  VrrpIpAddr     = 0x%x \r\n", vip->ipAddr)
            .Add("  VrrpId         = 0x%x \r\n", vip->vrrpId)
            .Add("  \r\n");
        query->uiEnd = 0;
    }
    return 0;
}

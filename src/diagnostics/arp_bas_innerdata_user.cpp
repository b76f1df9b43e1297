/*
 * Answers display commands about users of VLANs and bridge domains, snooped hosts, DHCP relay
 * users and the next hop under detection. Handlers have ARP_MNT_ReadNumbers check the arguments,
 * look records up under ctx and write them to the page as columns. The lists show one record per
 * page: the handler takes the one at uiIndex and sets uiEnd to 0, which asks for another page,
 * until none is left. The other displays need one page and leave uiEnd alone. Wrong arguments and
 * missing records return ARP_RESULT_OK too, as the complaint is itself the text of the page.
 */
#include "diagnostics/arp_bas_innerdata_user.h"

#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "security/arp_bas_detect.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "security/domain_users.h"
#include "security/relay_users.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr char NO_DATA[] = "Info: No data.\r\n\r\n", NO_VR[] = "Info: The VS does not exsit.\r\n\r\n",
               NO_VLAN[] = "Info: The VLAN does not exsit.\r\n\r\n";

void ShowStatic(ARP_TextWriter &page, const ARP_USER_STA_USR &user)
{
    constexpr int WIDTH = 10;
    ARP_MNT_AddColumn(page, WIDTH,
                      {{"VsId", user.id.vrId}, {"IpAddr", user.id.ipAddr}, {"PortIndex", user.id.portIfIndex}});
    ARP_MNT_AddColumn(page, WIDTH, "MacAddr", user.id.mac);
    ARP_MNT_AddColumn(
        page, WIDTH,
        {{"Pevid", user.id.peVid}, {"Cevid", user.id.ceVid}, {"MapVid", user.id.mappedVid}, {"UserVer", user.version}});
    page.Add("  \r\n");
}

/// Shows the static users of an index one after the other, whatever address or MAC they share.
template <class Node>
uint32_t ShowStaticAt(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const char *keyword, const DUX_RBT_TREE &index)
{
    if (!ARP_MNT_ReadNumbers(page, query, keyword, {})) {
        return ARP_RESULT_OK;
    }
    // uiIndex counts users over the whole index, not nodes, so the walk takes off the users of
    // each node it passes. With nodes of 2 and 3 users, uiIndex 3 skips the first node, leaves 1
    // and shows the second user of the second node. A node without users is passed over, as 0 >=
    // 0.
    uint32_t passed = query->uiIndex;
    for (const Node &node : ARP_RBT_Each<&Node::node>(index)) {
        if (passed >= node.users.count) {
            passed -= node.users.count;
            continue;
        }
        ShowStatic(page, *RecordAt<&ARP_USER_STA_USR::link>(node.users, passed));
        // Set even for the last user, as nothing here looks ahead: the page after it finds no
        // node, writes nothing and leaves uiEnd at 1, which ends the answer.
        query->uiEnd = 0;
        return ARP_RESULT_OK;
    }
    // Running off the end means an empty index only on the first page; on a later one it just
    // means that all users were shown.
    if (query->uiIndex == 0) {
        page.Add(NO_DATA);
    }
    return ARP_RESULT_OK;
}

void AddBinding(ARP_TextWriter &page, const char *side, const ARP_USER_BINDING &binding)
{
    constexpr int WIDTH = 14;
    // The text belongs to a temporary that ends with the statement it is made in, so use
    // name(...).text within the call and keep no pointer to it.
    const auto name = [&](const char *what) { return ARP_Text<24>("%s %s", side, what); };
    ARP_MNT_AddColumn(page, WIDTH, {{name("Port").text, binding.portIfIndex}});
    ARP_MNT_AddColumn(page, WIDTH, name("MacAddr").text, binding.mac);
    ARP_MNT_AddColumn(page, WIDTH,
                      {{name("Pevid").text, binding.peVid},
                       {name("Cevid").text, binding.ceVid},
                       {name("MapVid").text, binding.mappedVid}});
}

void ARP_MNT_Pri_GetDynUsr(ARP_TextWriter &page, const ARP_USER_DYN_L2_USR &user)
{
    constexpr int WIDTH = 14;
    ARP_MNT_AddColumn(page, WIDTH,
                      {{"VsId", user.vrId},
                       {"VlanId", user.vlanId},
                       {"UserType", user.userType},
                       {"UserIp", user.ipAddr},
                       {"UserVer", user.version}});
    AddBinding(page, "Inner", user.inner);
    AddBinding(page, "Outer", user.outer);
    ARP_MNT_AddColumn(page, WIDTH,
                      {{"FlowId", user.flowId}, {"NetRole", user.networkRole}, {"ActiveGWIp", user.activeGateway}});
    // The list of gateways may be absent, and it ends at the first 0 or, when full, after
    // ARP_USER_GATEWAYS addresses; the null test has to come before the subscript.
    for (uint32_t i = 0; user.gateways && i < ARP_USER_GATEWAYS && user.gateways[i] != 0; i++) {
        ARP_MNT_AddColumn(page, WIDTH, {{"Gateway", user.gateways[i]}});
    }
}

void ARP_MNT_PriGetRelayUsr(ARP_TextWriter &page, const ARP_USER_RELAY_USR &user, ARP_COMP_CB *ctx)
{
    constexpr int WIDTH = 14;
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(user.ifIndex, ctx);
    ARP_MNT_AddColumn(page, WIDTH, {{"VsId", user.key.vrId}});
    page.Add("  %-*s = %s \r\n", WIDTH, "UserIp", ARP_IpText(user.key.ipAddr).text);
    ARP_MNT_AddColumn(page, WIDTH,
                      {{"IfIndex", user.ifIndex},
                       {"Pevid", user.peVid},
                       {"Cevid", user.ceVid},
                       {"FwifType", ifnet ? ifnet->IfPhyType : 0u},
                       {"VlanId", user.missPeVid},
                       {"SrcVlanId", user.missCeVid},
                       {"MissType", user.missType},
                       {"ExpireTime", user.expireTime},
                       {"AgeHandle", ARP_TIMER_PUB_LocalTwl_GetNumber(&user.ageTimer)},
                       {"SndPktHandle", ARP_TIMER_PUB_LocalTwl_GetNumber(&user.sendTimer)}});
    page.Add("\r\n");
}

/// The id of a VLAN, or 0 when there can't be such a VLAN.
uint16_t VlanId(uint32_t told)
{
    // The comparison comes before the cast: 65546 cut to 16 bits would be 10, and the display
    // would answer for VLAN 10.
    return static_cast<uint16_t>(told <= ARP_VLAN_MAX ? told : 0);
}

}  // namespace

uint32_t ARP_MNT_GetUsrStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    // These limits are fixed here, not read from ctx, and appear in hexadecimal like the counts:
    // 32768 as 0x8000 and 131072 as 0x20000.
    constexpr uint32_t MFF_USERS = 32'768, PROXY_USERS = 131'072;
    if (ARP_MNT_ReadNumbers(page, query, "user-stat", {})) {
        page.Add("  MFF current ArpSnpUserNum       = 0x%x \r\n", ctx->mff->snoopedHosts)
            .Add("  MFF current DhcpSnpUserNum      = 0x%x \r\n", ctx->mff->dhcpUsers)
            .Add("  MFF total user spec           = 0x%x \r\n  \r\n", MFF_USERS)
            .Add("  L2-Proxy current ArpSnpUserNum  = 0x%x \r\n", ctx->fastReply->snoopedHosts)
            .Add("  L2-Proxy current DhcpSnpUserNum = 0x%x \r\n", ctx->fastReply->dhcpUsers)
            .Add("  L2-Proxy total user spec      = 0x%x \r\n  \r\n", PROXY_USERS);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetStaticUsrByIp(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    return ShowStaticAt<ARP_USER_STA_IP_NODE>(page, query, "user-static-ip", ctx->user->staticByIp);
}

uint32_t ARP_MNT_GetStaticUsrByMac(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    return ShowStaticAt<ARP_USER_STA_MAC_NODE>(page, query, "user-static-mac", ctx->user->staticByMac);
}

// The number of arguments sets the depth of the answer: a VR, alone or with a VLAN, gives a count
// of users, and an address as third argument gives that one user in full.
uint32_t ARP_MNT_GetDynUsr(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr char USAGE[] = "user-dhcp <vsid> [vlanid [ipaddr]]";
    uint32_t vrId = 0, vlanId = 0, ipAddr = 0;
    const ARP_MNT_NUMBER vr{&vrId, "vsid"}, vlan{&vlanId, "vlanid"}, ip{&ipAddr, "ipaddr", true};
    // Counts other than 1 and 2 go to the form with three numbers, so that 0 or 4 arguments fail
    // its check of the count and bring up the usage text.
    const bool isRead = query->uiArgc == 1   ? ARP_MNT_ReadNumbers(page, query, USAGE, {vr})
                        : query->uiArgc == 2 ? ARP_MNT_ReadNumbers(page, query, USAGE, {vr, vlan})
                                             : ARP_MNT_ReadNumbers(page, query, USAGE, {vr, vlan, ip});
    if (!isRead) {
        return ARP_RESULT_OK;
    }
    // VlanId gives 0 both for a typed 0 and for a number above ARP_VLAN_MAX, so this one test
    // refuses both before a lookup.
    if (query->uiArgc > 1 && VlanId(vlanId) == 0) {
        page.Add("Info: Input vlanid error.\r\n\r\n");
    } else if (query->uiArgc == 3) {
        if (const ARP_USER_DYN_L2_USR *user = ARP_USER_FindDynL2Usr(vrId, VlanId(vlanId), ipAddr, ctx)) {
            ARP_MNT_Pri_GetDynUsr(page, *user);
        } else {
            page.Add(NO_DATA);
        }
    } else if (query->uiArgc == 2) {
        if (const ARP_USER_VLAN_NODE *users = ARP_USER_FindVlan(vrId, VlanId(vlanId), ctx)) {
            ARP_MNT_AddColumn(page, 14, {{"VsId", vrId}, {"VlanId", vlanId}});
            page.Add("  UserCount      = %u \r\n", users->users.count);
        } else {
            page.Add(NO_VLAN);
        }
    } else if (ARP_VR_GetVrNode(vrId, ctx)) {
        // The VR was looked up first, so one without users shows a count of 0 here, while an
        // unknown one gets NO_VR.
        uint32_t count = 0;
        // The tree can hold VLANs of other VRs, so the sum picks out those of vrId: with VLANs of
        // 4 and 6 users in VR 1 and one of 5 in VR 2, VR 1 shows 10.
        for (const ARP_USER_VLAN_NODE &users : ARP_RBT_Each<&ARP_USER_VLAN_NODE::node>(ctx->user->vlans)) {
            count += users.key.vrId == vrId ? users.users.count : 0;
        }
        ARP_MNT_AddColumn(page, 14, {{"VsId", vrId}});
        page.Add("  UserCount      = %u \r\n", count);
    } else {
        page.Add(NO_VR);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetGateway(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vlanId = 0, vrId = 0;
    if (!ARP_MNT_ReadNumbers(page, query, "gateway <vlanid> <vsid>", {{&vlanId, "vlanid"}, {&vrId, "vsid"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_USER_VLAN_NODE *users = ARP_USER_FindVlan(vrId, VlanId(vlanId), ctx);
    if (!users) {
        page.Add(NO_VLAN);
    } else if (const auto *gateway = RecordAt<&ARP_USER_GW_NODE::link>(users->gateways, query->uiIndex)) {
        page.Add("  GateWayIp     = 0x%x \r\n  \r\n", gateway->gatewayIp);
        query->uiEnd = 0;
    } else if (users->gateways.count == 0) {
        page.Add(NO_DATA);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetArpSnpUsr(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr int WIDTH = 13;
    uint32_t ipAddr = 0, vlanId = 0, vrId = 0;
    if (!ARP_MNT_ReadNumbers(page, query, "user-arp-snp <ipaddr> <vlanid> <vsid>",
                             {{&ipAddr, "ipaddr", true}, {&vlanId, "vlanid"}, {&vrId, "vsid"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_VLAN_KEY key = {VlanId(vlanId), vrId};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    const ARP_SNP_HOST *host = vlan ? ARP_SNP_FindHost(vlan, ipAddr, ctx) : nullptr;
    if (!host) {
        page.Add("%s", vlan ? NO_DATA : NO_VLAN);
        return ARP_RESULT_OK;
    }
    // One reading of the clock serves both the comparison and the subtraction below. The
    // comparison is needed because the seconds are unsigned: with expireTime 90 and now 100 the
    // difference would wrap to 4294967286 instead of showing 0.
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    ARP_MNT_AddColumn(page, WIDTH, {{"HostIp", host->ipAddr}, {"HostPort", host->portIfIndex}});
    ARP_MNT_AddColumn(page, WIDTH, "HostMac", host->mac);
    ARP_MNT_AddColumn(page, WIDTH,
                      {{"Status", host->conflict},
                       {"ExpireTime(s)", host->expireTime > now ? host->expireTime - now : 0},
                       {"NetUser", host->tunnelFlag},
                       {"TunnelType", host->tunnelKind},
                       {"TunnelId", host->tunnelWord},
                       {"TimerID", ARP_TIMER_PUB_LocalTwl_GetNumber(&host->ageTimer)}});
    page.Add("  \r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBDUsr(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr int WIDTH = 11;
    uint32_t vrId = 0, bdId = 0;
    if (query->uiArgc == 3) {
        return ARP_RESULT_OK;
    }
    if (!ARP_MNT_ReadNumbers(page, query, "user-dhcp-bd <vsid> <bdId>", {{&vrId, "vsid"}, {&bdId, "BdId"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_USER_BD_NODE *users = ARP_USER_FindBD(vrId, bdId, ctx);
    // An unknown bridge domain and an index past its last user both end up as null here. On the
    // first page that gives NO_DATA, on a later one the end of the answer.
    const auto *user = users ? RecordAt<&ARP_USER_BD_USR::node>(users->users, query->uiIndex) : nullptr;
    if (user) {
        ARP_MNT_AddColumn(page, WIDTH, {{"VsId", user->vrId}, {"Bd", user->bdId}, {"HostIfIndex", user->hostIfIndex}});
        ARP_MNT_AddColumn(page, WIDTH, "MacAddr", user->mac);
        ARP_MNT_AddColumn(page, WIDTH,
                          {{"HostIpAddr", user->hostIp},
                           {"Vni", user->vni},
                           {"VxlanSIp", user->tunnelSrcIp},
                           {"VxlanDstIp", user->tunnelDstIp},
                           {"UserVer", user->version}});
        page.Add("  \r\n");
        query->uiEnd = 0;
    } else if (query->uiIndex == 0) {
        page.Add(NO_DATA);
    }
    return ARP_RESULT_OK;
}

// Without arguments it lists the relay users page by page; with a VR and an address it shows that
// one user. Other counts of arguments are refused by ARP_MNT_ReadNumbers with the usage text.
uint32_t ARP_MNT_GetRelayUsrInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr char USAGE[] = "user-relay [<vsid> <ipaddr>]";
    if (query->uiArgc == 0) {
        // The total belongs on the first page only, in front of the first user. With no relay
        // users that page shows a count of 0 and ends the answer.
        if (query->uiIndex == 0) {
            page.Add("  DHCP relay user Count = %u \r\n", ctx->user->relays.count);
        }
        if (const auto *user = RecordAt<&ARP_USER_RELAY_USR::node>(ctx->user->relays, query->uiIndex)) {
            ARP_MNT_PriGetRelayUsr(page, *user, ctx);
            query->uiEnd = 0;
        }
        return ARP_RESULT_OK;
    }
    uint32_t vrId = 0, ipAddr = 0;
    if (ARP_MNT_ReadNumbers(page, query, USAGE, {{&vrId, "vsid"}, {&ipAddr, "ipaddr", true}})) {
        if (const ARP_USER_RELAY_USR *user = ARP_USER_FindRelayUsr(vrId, ipAddr, ctx)) {
            ARP_MNT_PriGetRelayUsr(page, *user, ctx);
        } else {
            page.Add(NO_DATA);
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetDetectTimoutInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "detect-timeout", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_DETECT_BLOCK &detect = *ctx->detect;
    // The next hop asked for last may not be in the tree. Its address is still shown from
    // detect.current, and the fields that need the node show 0.
    const ARP_DETECT_NODE *nextHop = ARP_DETECT_TREE::Find(detect.nextHops, detect.current);
    ARP_MNT_AddLines(page, {{"ip", detect.current.IpAddr},
                            {"vrId", nextHop ? nextHop->VrID : 0},
                            {"VrfIndex", nextHop ? nextHop->VrfIndex : 0},
                            {"ArpType", nextHop ? uint32_t{ARP_TBL_TYPE_DYNAMIC} : 0},
                            {"DetectTimerHandle", static_cast<uint32_t>(detect.timer)}});
    page.Add("  \r\n");
    return ARP_RESULT_OK;
}

#include "diagnostics/show_access.h"

#include <algorithm>
#include <iterator>

#include "access/arp_bas_dual.h"
#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_dual_inst.h"
#include "access/arp_bas_dual_pw.h"
#include "access/arp_bas_l2vpn.h"
#include "access/arp_bas_nat.h"
#include "access/arp_bas_pkt_srv.h"
#include "access/arp_bras_if.h"
#include "access/arp_bras_ifgroup.h"
#include "access/arp_bras_partner.h"
#include "access/arp_bras_trace.h"
#include "access/arp_bras_user.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "frame/memory.h"
#include "frame/text.h"
#include "frame/tree.h"
#include "table/arp_bas_vr.h"

namespace {

// clang-format off
/// In the order of the debug codes. Nothing is counted under the names behind the last code.
constexpr const char *EVENT_NAMES[] = {
    "UNKNOWN_MSG", "ADD_USER_IF", "ADD_USER_IF_UPDATE", "ADD_USER_IF_ADD", "ADD_USER_IF_NO_MEMORY", "DEL_USER_IF",
    "DEL_USER_IF_NOT_EXIST", "ADD_GROUP", "ADD_GROUP_UPDATE", "ADD_GROUP_ADD", "ADD_GROUP_NO_MEMORY", "DEL_GROUP",
    "DEL_GROUP_NOT_EXIST", "ADD_USER", "ADD_USER_UPDATE", "ADD_USER_ADD", "ADD_USER_BAS_NOT_EXIST",
    "ADD_USER_NO_MEMORY", "DEL_USER", "DEL_USER_NOT_EXIST", "DEL_USER_BAS_NOT_EXIST", "DEL_USER_BYIF",
    "DEL_USER_BYIF_NOT_EXIST", "CLEAR_USER_COUNT", "CLEAR_USER_COUNT_NOT_EXIST", "RCV_NOT_BAS_PKT", "RCV_CHECK_FAIL",
    "RCV_CHECK_HEAD_ERR", "RCV_CHECK_SRC_IP_ERR", "RCV_CHECK_SRC_DST_IP_SAME", "RCV_CHECK_SRC_MAC_ERR",
    "RCV_CHECK_SRC_GW_MAC_SAME", "RCV_SRC_USER_NOT_EXIST", "RCV_REPLY_NOT_PROXY", "RCV_CAN_NOT_PROXY",
    "CAN_PROXY_REQ_GWIP", "CAN_NOT_PROXY_BAS_NOT_EXIST", "CAN_NOT_PROXY_DST_USER_NOT_EXIST",
    "CAN_PROXY_IN_SAME_SUBNET", "SEND_CREATE_MBUF_FAIL", "SEND_GET_PIPE_FAIL", "SEND_MBUF_NOTOKEN",
    "SEND_MBUF_SENDFAIL", "DETECT_FAIL_REACH_MAX", "DETECT_TO_SEND_REQUEST", "DETECT_NOT_NEED_RCV_PKT",
    "DETECT_NOT_NEED_SLOW_DETECT", "RCV_SRC_USER_MAC_DIFFER", "RCV_BUM_DEPLOY_ADD", "RCV_BUM_DEPLOY_ADD_EXIST",
    "RCV_BUM_DEPLOY_NO_MEMORY", "RCV_BUM_DEPLOY_DEL", "RCV_BUM_DEPLOY_DEL_NONE", "SMOOTH_REQUEST_TIME_OUT",
    "EVENT_BUM_UP", "BUM_UP_NOT_EXIST", "EVENT_BUM_DOWN", "BUM_DOWN_NOT_EXIST", "SMOOTH_REQ_ENCODE_SHORT",
    "SMOOTH_REQ_ENCODE_STATE_ERR", "SMOOTH_REQ_ENCODE_SUCCESS", "RCV_SMOOTH_BEGIN", "RCV_SMOOTH_BEGIN_STATE_ERR",
    "RCV_SMOOTH_END", "RCV_SMOOTH_END_STATE_ERR", "RCV_SMOOTH_MSG", "RCV_SMOOTH_MSG_NOT_EXIST",
    "RCV_SMOOTH_MSG_UNKNOWN", "RCV_ADD_USER_IF_PID_ERR", "UPDATE_USER_IF_PID_ERR", "RCV_ADD_GROUP_PID_ERR",
    "UPDATE_GROUP_PID_ERR", "RCV_ADD_USER_PID_ERR", "UPDATE_USER_PID_ERR",
};
// clang-format on
static_assert(std::size(EVENT_NAMES) == std::size(ARP_BRAS_BLOCK{}.stat));

constexpr const char *IF_NAMES[ARP_BAS_STAT_COUNT] = {
    "BAS_CHECK_FAIL",        "BAS_CHECK_HEAD_ERR",        "BAS_CHECK_SRC_IP_ERR",   "BAS_CHECK_SRC_DST_IP_SAME",
    "BAS_CHECK_SRC_MAC_ERR", "BAS_CHECK_SRC_GW_MAC_SAME", "BAS_SRC_USER_NOT_EXIST", "BAS_SRC_USER_MAC_DIFFER",
};

constexpr const char *USER_NAMES[ARP_USER_STAT_COUNT] = {
    "RCV_REPLY_NOT_PROXY",
    "RCV_CAN_NOT_PROXY",
    "CAN_PROXY_REQ_GWIP",
    "CAN_NOT_PROXY_BAS_NOT_EXIST",
    "CAN_NOT_PROXY_DST_USER_NOT_EXIST",
    "CAN_PROXY_IN_SAME_SUBNET",
    "DETECT_FAIL_REACH_MAX",
    "DETECT_TO_SEND_REQUEST",
    "DETECT_NOT_NEED_RCV_PKT",
    "DETECT_NOT_NEED_SLOW_DETECT",
    "RCV_PKT_SOURCE_MAC_USER_DIFFER",
};

struct Line {
    const char *name;
    uint32_t value;
};

void AddLines(ARP_TextWriter &page, std::initializer_list<Line> lines)
{
    for (const Line &line : lines) {
        page.Add("  %-25s = %u \r\n", line.name, line.value);
    }
}

void AddIp(ARP_TextWriter &page, const char *name, uint32_t ipAddr)
{
    page.Add("  %-25s = 0x%x \r\n", name, ipAddr);
}

void AddMac(ARP_TextWriter &page, const ARP_MAC &mac)
{
    page.Add("  %-25s = " ARP_MAC_FORMAT " \r\n", "MacAddr", ARP_MAC_BYTES(mac));
}

/// Two on a line.
void AddCounters(ARP_TextWriter &page, const char *const *names, const uint32_t *counters, size_t count)
{
    for (size_t i = 0; i < count; i++) {
        page.Add("  %-32s = %-10u%s", names[i], counters[i], i % 2 == 1 || i + 1 == count ? "\r\n" : "");
    }
}

/// The record with the number that the command names, or one a page without a number. Null after it wrote why.
template <class Records, class Find>
auto *Choose(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const char *usage, const char *number, const char *what,
             const Records &records, Find find)
{
    uint32_t wanted = 0;
    decltype(&*records.begin()) record = nullptr;
    if (query->uiArgc != 0 && !ARP_MNT_ReadNumbers(page, query, usage, {{&wanted, number}})) {
        return record;
    }
    record = query->uiArgc == 0 ? TakeNext(records, query) : find(wanted);
    if (!record) {
        page.Add("Info: The %s does not exist.\r\n\r\n", what);
    }
    return record;
}

const ARP_BRAS_USER *ChooseUser(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t KEY_ARGUMENTS = 5;
    const ARP_BRAS_USER *user = nullptr;
    if (query->uiArgc == 0) {
        user = TakeNext(ARP_RBT_Each<&ARP_BRAS_USER::node>(ctx->bras->users), query);
    } else if (query->uiArgc != KEY_ARGUMENTS) {
        page.Add(
            "Info:Pls input correct para.        (For example:display arp inner-data bras-user [ <ipAddr> <vrId> "
            "<vrfId> <peVid> <ceVid> ])\r\n");
        return nullptr;
    } else {
        ARP_BRAS_USER_KEY key{.uiIfIndex = ARP_BRAS_ANY};
        uint32_t peVid = 0, ceVid = 0;
        if (!ARP_MNT_ReadNumbers(page, query, "",
                                 {{&key.uiUserIpAddr, "ipAddr", true},
                                  {&key.uiVrIndex, "vrId"},
                                  {&key.uiVrfIndex, "vrfId"},
                                  {&peVid, "peVid"},
                                  {&ceVid, "ceVid"}})) {
            return nullptr;
        }
        key.usPeVlan = static_cast<uint16_t>(peVid);
        key.usCeVlan = static_cast<uint16_t>(ceVid);
        user = std::max(peVid, ceVid) <= UINT16_MAX ? ARP_BRAS_FindUser(key, ctx) : nullptr;
    }
    if (!user) {
        page.Add("Info: The bras-user does not exist.\r\n\r\n");
    }
    return user;
}

void ShowPw(ARP_TextWriter &page, const ARP_DUAL_PW &pw)
{
    page.Add("  PWIndex     = 0x%x \r\n", pw.key.PWIndex)
        .Add("  PWRole      = 0x%x(0:active,1:noactive) \r\n", pw.PWRole)
        .Add("  PWStatus    = 0x%x(0:down,1:up) \r\n", pw.PWStatus)
        .Add("  PWType      = 0x%x \r\n", pw.PWType)
        .Add("  PathState   = 0x%x(init:0, down:1, up:2) \r\n", pw.PathState)
        .Add("  VrId        = 0x%x \r\n  VrfIndex    = 0x%x \r\n", pw.key.VrId, pw.VrfIndex)
        .Add("  InstanceId  = 0x%x \r\n  Version     = 0x%x \r\n", pw.inst->key.instanceId, pw.Version)
        .Add("  PktSndCnt     = 0x%x \r\n  \r\n", pw.PktSndCnt);
}

void ShowCounters(ARP_TextWriter &page, const ARP_DUAL_CB &dual)
{
    page.Add("  InstCnt    = 0x%x \r\n  PwCnt      = 0x%x \r\n", dual.insts.count, dual.pws.count)
        .Add("  PktRcvCnt  = 0x%x \r\n  PktSndCnt  = 0x%x \r\n", dual.PktRcvCnt, dual.PktSndCnt)
        .Add("  PktNum     = 0x%x \r\n  PktRate    = 0x%x \r\n", dual.PktNum, dual.PktRate)
        .Add("  PktRateLmt = 0x%x \r\n  \r\n", dual.PktRateLmt);
}

void ShowInstance(ARP_TextWriter &page, const ARP_DUAL_INST &inst)
{
    page.Add("  PwPktRcvCnt = 0x%x \r\n", inst.PwPktRcvCnt);
    for (const ARP_DUAL_PW &pw : ARP_LIST_Each<&ARP_DUAL_PW::link>(inst.pws)) {
        page.Add("  PWIndex     = 0x%x \r\n  PwPktSndCnt = 0x%x \r\n", pw.key.PWIndex, pw.PktSndCnt);
    }
}

void ShowPacket(ARP_TextWriter &page, const ARP_DUAL_PKT &packet)
{
    page.Add("  IfIndex   = 0x%x \r\n", packet.acIf->ifIndex)
        .Add("  SrcIP     = 0x%x \r\n  DstIP     = 0x%x \r\n", packet.key.SrcIP, packet.key.DstIP)
        .Add("  SendTimes = 0x%x \r\n  SendFlag  = 0x%x \r\n", packet.SendTimes, packet.SendFlag)
        .Add("  RecTime = 0x%x \r\n  AcExpireTime = 0x%x \r\n", packet.RecTime, packet.acIf->AcExpireTime)
        .Add("  ArpDualEbl = 0x%x \r\n", packet.acIf->ArpDualEbl);
}

}  // namespace

uint32_t ARP_MNT_GetBasIfInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_BRAS_USER_IF *userIf = Choose(page, query, "bras-if [ <ifIndex> ]", "ifIndex", "bras-if",
                                            ARP_RBT_Each<&ARP_BRAS_USER_IF::node>(ctx->bras->userIfs),
                                            [&](uint32_t ifIndex) { return ARP_BRAS_FindUserIf(ifIndex, ctx); });
    if (userIf) {
        AddLines(page, {{"uiIfIndex", userIf->uiIfIndex},
                        {"uiUserNum", userIf->users.count},
                        {"uiMainIfIndex", userIf->uiMainIfIndex},
                        {"ucProxyEnable", userIf->ucProxyEnable},
                        {"ucDetectAdjustSysState", userIf->ucDetectAdjustSysState}});
        AddMac(page, userIf->MacAddr);
        AddLines(page, {{"DbgFlag", userIf->DbgFlag}});
        AddIp(page, "IpAddr", userIf->IpAddr);
        AddLines(page, {{"IpFlag", userIf->IpFlag}});
        AddCounters(page, IF_NAMES, userIf->stat, std::size(IF_NAMES));
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBasIfGroupInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_BRAS_IF_GROUP *group = Choose(page, query, "bras-group [ <groupId> ]", "groupId", "bras-group",
                                            ARP_RBT_Each<&ARP_BRAS_IF_GROUP::node>(ctx->bras->groups),
                                            [&](uint32_t groupId) { return ARP_BRAS_FindUserIfGroup(groupId, ctx); });
    if (group) {
        AddLines(page, {{"uiIfGroup", group->uiIfGroup}, {"ucDetectEnable", group->ucDetectEnable}});
        AddMac(page, group->MacAddr);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBasUserInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_BRAS_USER *user = ChooseUser(page, query, ctx);
    if (!user) {
        return ARP_RESULT_OK;
    }
    AddIp(page, "uiUserIpAddr", user->key.uiUserIpAddr);
    AddLines(page, {{"uiVrIndex", user->key.uiVrIndex},
                    {"uiVrfIndex", user->key.uiVrfIndex},
                    {"uiIfIndex", user->key.uiIfIndex},
                    {"usPeVlan", user->key.usPeVlan},
                    {"usCeVlan", user->key.usCeVlan},
                    {"ucPePriority", user->ucPePriority},
                    {"ucCePriority", user->ucCePriority}});
    AddIp(page, "uiGWIpAddr", user->uiGWIpAddr);
    AddIp(page, "uiGWIpMask", user->uiGWIpMask);
    AddLines(page, {{"uiIfGroupId", user->uiIfGroupId},
                    {"usDetectFailNum", user->usDetectFailNum},
                    {"usDetectTimes", user->usDetectTimes},
                    {"usDetectInterval", user->usDetectInterval},
                    {"ucKeepOnLineFlag", user->ucKeepOnLineFlag},
                    {"ucDetectDeny", user->ucDetectDeny},
                    {"uiRecvArpReqTime", user->uiRecvArpReqTime},
                    {"uiDetectTimer", ARP_TIMER_PUB_LocalTwl_GetNumber(&user->uiDetectTimer)}});
    AddCounters(page, USER_NAMES, user->stat, std::size(USER_NAMES));
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBasStatInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr size_t ON_A_PAGE = 38;
    const size_t first = std::min(query->uiIndex * ON_A_PAGE, std::size(EVENT_NAMES));
    const size_t count = std::min(ON_A_PAGE, std::size(EVENT_NAMES) - first);
    AddCounters(page, EVENT_NAMES + first, ctx->bras->stat + first, count);
    query->uiEnd = first + count == std::size(EVENT_NAMES);
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBasBumInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const ARP_BRAS_BUM_CB *bum = Choose(page, query, "bras-bum [ <bumPId> ]", "PID", "bras-um",
                                        ARP_LIST_Each<&ARP_BRAS_BUM_CB::link>(ctx->bras->bums),
                                        [&](uint32_t cid) { return ARP_BRAS_GetBumCB(cid, ctx); });
    if (bum) {
        AddLines(page, {{"uiPid", bum->uiPid},
                        {"uiCompType", bum->uiCompType},
                        {"uiState", bum->uiState},
                        {"uiVerNo", bum->uiVerNo}});
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetTraceInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *, ARP_COMP_CB *ctx)
{
    const auto add = [&](const char *name, uint32_t value) { page.Add("  %-19s = 0x%x \r\n", name, value); };
    add("vrid", ctx->brasTrace->vrid);
    add("TraceFlag", ctx->brasTrace->TraceFlag);
    for (const ARP_TRACE_CONDITION *condition : ctx->brasTrace->conditions) {
        if (condition && condition->active) {
            add("uiObjectId", condition->uiObjectId);
            add("uiIPAdd", condition->uiIPAdd);
            add("uiIfIndex", condition->uiIfIndex);
            add("usPeVid", condition->usPeVid);
            add("usCeVid", condition->usCeVid);
            add("ucAccessMode", condition->ucAccessMode);
            page.Add("  %-19s = " ARP_MAC_FORMAT " \r\n", "MacAddr", ARP_MAC_BYTES(condition->MacAddr));
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetPkgSrvInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *, ARP_COMP_CB *ctx)
{
    const auto &cache = ctx->pktSrv->cache;
    page.Add("  Record number    = %u \r\n", cache.nodes.count)
        .Add("  MallocErr        = %u \r\n", cache.mallocErr)
        .Add("  Receive number   = %u \r\n", cache.received)
        .Add("  Send number      = %u \r\n", cache.sent)
        .Add("  Period number    = %u \r\n", cache.period)
        .Add("  PeriodSend number= %u \r\n", cache.periodSent)
        .Add("  TimerInvalid     = %u \r\n", cache.timerInvalid)
        .Add("  List Record number= %u \r\n", cache.nodes.count);
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_Get_GetPwInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    ARP_DUAL_INST_KEY key = {};
    const bool isForInstance = query->uiArgc != 0;
    if (isForInstance &&
        !ARP_MNT_ReadNumbers(page, query, "pwinfo [ <inst> <vs>] ", {{&key.instanceId, "inst"}, {&key.vrId, "vs"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_DUAL_CB *dual = ctx->dual->cb;
    if (!dual) {
        page.Add("Info: No pw data\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (!isForInstance) {
        if (query->uiIndex == 0) {
            ShowCounters(page, *dual);
        }
        if (const ARP_DUAL_PW *pw = TakeNext(ARP_RBT_Each<&ARP_DUAL_PW::node>(dual->pws), query)) {
            ShowPw(page, *pw);
        }
        return ARP_RESULT_OK;
    }
    const ARP_DUAL_INST *inst = ARP_DUAL_INST_TREE::Find(dual->insts, key);
    if (!inst) {
        page.Add("Info: No instance data\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (query->uiIndex == 0) {
        ShowInstance(page, *inst);
    }
    if (const ARP_DUAL_PKT *packet = TakeNext(ARP_LIST_Each<&ARP_DUAL_PKT::link>(inst->pkts), query)) {
        ShowPacket(page, *packet);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetL2VpnInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t pid = 0;  // 0: all
    if (query->uiArgc > 1) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data l2vpn [ <pid> ] )\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (query->uiArgc == 1 && DUX_StrToUint32(query->apcArgs[0], &pid) != 0) {
        page.Add("Info: Input ifindex error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    uint32_t item = 0;  // each application has a page, and each of its packets
    for (const ARP_L2VPN_PID_NODE &application : ARP_LIST_Each<&ARP_L2VPN_PID_NODE::link>(ctx->l2vpn->applications)) {
        if (query->uiArgc == 1 && application.Pid != pid) {
            continue;
        }
        if (item++ == query->uiIndex) {
            page.Add("  Pid            = 0x%x \r\n", application.Pid)
                .Add("  MsgTranNo      = 0x%x \r\n", application.MsgTranNo);
        }
        for (const auto &node : ARP_LIST_Each<&ARP_L2VPN_PKT_NODE::listLink>(application.packets)) {
            if (item++ == query->uiIndex) {
                page.Add("  SrcIp       = 0x%x \r\n", node.key.ipAddr)
                    .Add("  IfIndex     = 0x%x \r\n", node.link.uiIfIndex)
                    .Add("  NodeTranNo  = 0x%x \r\n\r\n", node.NodeTranNo);
            }
        }
    }
    if (item == 0) {
        page.Add(query->uiArgc == 1 ? "Info: The L2VPN does not exist.\r\n\r\n" : "Info: No data.\r\n\r\n");
    }
    query->uiEnd = query->uiIndex + 1 >= item;
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetNatPool(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vrId = 0;
    if (!ARP_MNT_ReadNumbers(page, query, "user-dhcp <vsid>", {{&vrId, "vsid"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        page.Add("Info: The VS does not exsit.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    constexpr size_t LONGEST_RANGE = 160;
    uint32_t index = 0;
    for (const ARP_NAT_NODE &node : ARP_LIST_Each<&ARP_NAT_NODE::link>(vr->natRanges)) {
        if (index++ < query->uiIndex) {
            continue;
        }
        if (page.Room() < LONGEST_RANGE) {
            query->uiStep = index - 1 - query->uiIndex;  // the next page begins with this one
            query->uiEnd = 0;
            break;
        }
        page.Add("  VsId           = 0x%x \r\n  VrfId          = %u \r\n", vrId, node.range.group)
            .Add("  StartAddr      = %u \r\n  EndAddr      = %u \r\n", node.range.first, node.range.last)
            .Add("  Version      = %u \r\n", node.version);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetNatGra(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vrId = 0;
    if (!ARP_MNT_ReadNumbers(page, query, "nat-gra <vrid>", {{&vrId, "vrid"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        page.Add("Info: The VS does not exsit.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_NAT_GRA_STATE &state = vr->natGra;
    page.Add("  VsId        = %u \r\n  TotalNum    = %u \r\n", vrId, state.totalNum)
        .Add("  SendNum     = %u \r\n  SndErrNum   = %u \r\n", state.sendNum, state.sndErrNum)
        .Add("  IfNodeNum   = %u \r\n", state.running ? 1U : 0U);
    if (state.running) {
        page.Add("    IfIndex     = 0x%x \r\n", state.running->ifIndex)
            .Add("    RemainNum   = %u \r\n", state.running->count - state.running->next)
            .Add("    SendNum     = %u \r\n    SndErrNum   = %u \r\n", state.sendNum, state.sndErrNum);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_ClearServiceRecord(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (ARP_MNT_ReadNumbers(page, query, "clear-record", {})) {
        ARP_LIST_FreeAll<&ARP_PKT_SRV_RECORD::link>(ctx->pktSrv->records);
    }
    return ARP_RESULT_OK;
}

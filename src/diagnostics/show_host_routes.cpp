#include "diagnostics/show_host_routes.h"

#include <algorithm>
#include <iterator>

#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vstm_proc.h"
#include "overlay/arp_vstm_producer.h"
#include "overlay/arp_vstm_producer_fsm.h"
#include "overlay/host_changes.h"
#include "overlay/vni_subscriptions.h"
#include "table/arp_bas_vr.h"

namespace {

using Vrs = ARP_LIST_Each<&ARP_VR_NODE::link>;

bool IsWord(const ARP_INNER_DATA_QRY *query, uint32_t index, const char *word)
{
    return index < query->uiArgc && DUX_StrCmp(query->apcArgs[index], word) == 0;
}

void ShowRegistration(ARP_TextWriter &page, const ARP_COMP_CB *ctx)
{
    page.Add("  VstmRegisState(0:init 1:Apply 2:Apply Succeed)    = %u\r\n", ctx->vstm->vstmRegisState)
        .Add("  VstmConsumerVerify(Flag-Enable) = %u-%u\r\n", ctx->spec->vstmVerifyRunning, ctx->spec->vstmVerifyState);
    for (const ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        page.Add("  VrId:%d,VstmSubState(0:init 1:SUB 2:Batch 3:Real 4:wait verify 5:wait sub 6:wait unsub) = %u\r\n",
                 vr.vrId, vr.vstm.VstmSubState);
    }
    if (ctx->vstm->subNodes.count == 0) {
        page.Add("  SubNode is 0\r\n");
    }
    for (const ARP_VSTM_SUB_NODE &node : ARP_RBT_Each<&ARP_VSTM_SUB_NODE::node>(ctx->vstm->subNodes)) {
        page.Add("  uiVniId   = %u\r\n  uiVrId   = %u\r\n", node.uiVniId, node.uiVrId)
            .Add("  ucOperType   = %u\r\n  SendFlag   = %u\r\n", node.ucOperType, node.SendFlag);
    }
}

void ShowVr(ARP_TextWriter &page, const ARP_VR_NODE &vr)
{
    constexpr const char *STEPS[] = {"sndQuest",    "rcvQuestAck",     "rcvBatchBgn",        "sndBatchBgnAck",
                                     "rcvBatchUpd", "rcvBatchData",    "rcvBatchEnd",        "sndBatchEndAck",
                                     "rcvErrSeq",   "sndErrSeqNotify", "rcvErrSeqNotifyACK", "ageCnt"};
    static_assert(std::size(STEPS) == ARP_VSTM_VERIFY_STEPS);
    const ARP_EVPN_VR &exchange = vr.vstm;
    const struct {
        const char *name;
        uint32_t value;
    } lines[] = {{"vrID", vr.vrId},
                 {"isEnabledConfig", exchange.isEnabledConfig},
                 {"subscribeSendTimes", exchange.subscribeSendTimes},
                 {"unSubscribeSendTimes", exchange.unSubscribeSendTimes},
                 {"verifyStatus", exchange.verifyStatus}};
    for (const auto &[name, value] : lines) {
        page.Add("  %-19s = %u\r\n", name, value);
    }
    if (exchange.verifyTimer != 0) {
        page.Add("  verifyTimer     = running\r\n");
    }
    page.Add("  BatchBeginTime  = %s\r\n", ARP_TimeText(exchange.BatchBeginTime).text)
        .Add("  BatchEndTime    = %s\r\n", ARP_TimeText(exchange.BatchEndTime).text)
        .Add("  verifyStat:\r\n");
    for (size_t i = 0; i < std::size(STEPS); i++) {
        page.Add("   %-18s = %u\r\n", STEPS[i], exchange.verifyCount[i]);
    }
}

void ShowVrOfPage(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, const ARP_COMP_CB *ctx)
{
    if (const ARP_VR_NODE *vr = RecordAt<&ARP_VR_NODE::link>(ctx->vr->vrs, query->uiIndex)) {
        ShowVr(page, *vr);
        query->uiEnd = 0;
    }
}

// ---- sequence numbers

/// False after it told what is wrong.
bool SetSequence(ARP_TextWriter &page, const ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t KINDS = 4;
    uint32_t vrId = 0, kind = 0, value = 0;
    if (DUX_StrToUint32(query->apcArgs[1], &vrId) != 0 || !ARP_VR_GetVrNode(vrId, ctx)) {
        page.Add("Info: Input vsid error.\r\n\r\n");
        return false;
    }
    if (DUX_StrToUint32(query->apcArgs[2], &kind) != 0 || kind >= KINDS) {
        page.Add("Info: Input seq error. 0:VerNo 1:TransNo 2:BatchNo 3:RealNo \r\n\r\n");
        return false;
    }
    if (DUX_StrToUint32(query->apcArgs[3], &value) != 0) {
        page.Add("Info: Input seq error.\r\n\r\n");
        return false;
    }
    ARP_EVPN_VSTM_SetSeq(vrId, kind, value, ctx);
    return true;
}

// ---- hosts that wait for their redirect entry

void AddUser(ARP_TextWriter &page, const ARP_BSUPP_NODE &host)
{
    page.Add("  Redirect User Info [VR=%u BD=%u HOST=%s (%u) MacAddr:" ARP_MAC_FORMAT " ]\r\n", host.uiVrId,
             host.uiBdId, ARP_IpText(host.uiHostIp).text, host.uiHostIp, ARP_MAC_BYTES(host.MacAddr));
}

/// An image of a host as it is given by hand.
ARP_BSUPP_NODE ImageOf(const ARP_BD_NODE &bd, uint32_t hostIp, uint8_t mode, uint8_t type)
{
    ARP_BSUPP_NODE image{};
    image.uiVrId = bd.VrId;
    image.uiBdId = bd.BdId;
    image.uiHostIp = hostIp;
    image.ucEvpnMode = mode;
    image.ArpType = type;
    return image;
}

constexpr const char *COUNTER_NAMES[] = {
    "Receive Collect Producer",
    "Send Collect Producer Ack",
    "Send Batch Add Producer Begin",
    "Receive Batch Add Producer Begin Ack",
    "Send Batch Add Producer",
    "Receive Batch Add Producer Ack",
    "Send Batch Add Producer End",
    "Receive Batch Add Producer End Ack",
    "Receive Smooth Request",
    "Send Smooth Request Ack",
    "Send Batch Update Begin",
    "Receive Batch Update Begin Ack",
    "Send Batch Update",
    "Send Batch Update Fail",
    "Send Batch Update End",
    "Receive Batch Update End Ack",
    "Send Real Update",
    "Send Real Update Fail",
    "Receive Notify",
    "Send Notify Ack",
    "Receive Verify Request",
    "Send Verify Request Ack",
};
static_assert(std::size(COUNTER_NAMES) == ARP_VSTM_P_COUNTS);

void ARP_MNT_Pri_GetVstmProducer(ARP_TextWriter &page, ARP_COMP_CB *ctx)
{
    const ARP_VSTM_PRODUCER_BLOCK &producer = *ctx->vstmProducer;
    page.Add("Fsm State            :%s\n", ARP_GetVstmProducerState(producer.fsmState))
        .Add("BackOff Count        :%u\n", producer.backOffCount)
        .Add("Flow State           :%u\n", producer.flowState)
        .Add("Last Flow Start Time :%s\r\n", ARP_TimeText(producer.lastFlowStartTime).text)
        .Add("Last Flow End Time   :%s\r\n", ARP_TimeText(producer.lastFlowEndTime).text)
        .Add("Flow Count           :%u\n", producer.flowCount)
        .Add("Real Sequence Num    :%u\n", producer.realSeqNum - 1)
        .Add("Batch Sequence Num   :%u\n", producer.batchSeqNum - 1)
        .Add("===================show message statistics================\r\n");
    for (size_t i = 0; i < ARP_VSTM_P_COUNTS; i++) {
        page.Add("   %-38s = %u\r\n", COUNTER_NAMES[i], producer.messages[i]);
    }
}

}  // namespace

uint32_t ARP_MNT_GetVstmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc == 0) {
        ShowRegistration(page, ctx);
    } else if (query->uiArgc == 1 && IsWord(query, 0, "consumer")) {
        ShowVrOfPage(page, query, ctx);
    } else if (query->uiArgc == 1 && IsWord(query, 0, "producer")) {
        ARP_MNT_Pri_GetVstmProducer(page, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SetVstmSeq(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const bool isSet = IsWord(query, 0, "set");
    if ((query->uiArgc != 1 && query->uiArgc != 4) || (isSet && query->uiArgc == 1)) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data rdseq <show/set> <vr> [ <seq> ])"
            "\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (!isSet && !IsWord(query, 0, "show")) {
        page.Add("Info: Pls input correct para. just support show or set \r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (isSet && !SetSequence(page, query, ctx)) {
        return ARP_RESULT_OK;
    }
    for (const ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        const ARP_EVPN_VR &exchange = vr.vstm;
        page.Add("  Redirect User Seq [VR=%u TransNo=%u VerNo=%u BatchSeqNo=%u RealSeqNo=%u]\r\n", vr.vrId,
                 exchange.TransNo, exchange.VerNo, exchange.BatchSeqNo, exchange.RealSeqNo)
            .Add("  Redirect User Seq [VR=%u SeqErrNum=%u ]\r\n", vr.vrId, exchange.userCount[3]);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetRdUserInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    uint32_t vrId = 0, bdId = 0, hostIp = 0;
    const uint32_t count = query->uiArgc;
    if (count == 1 || count > 3) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data rd-userInfo  <vr> <bd> [ <ip> ])"
            "\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if ((count == 2 && !ARP_MNT_ReadNumbers(page, query, "", {{&vrId, "vsid"}, {&bdId, "bdid"}})) ||
        (count == 3 &&
         !ARP_MNT_ReadNumbers(page, query, "", {{&vrId, "vsid"}, {&bdId, "bdid"}, {&hostIp, "ipAddr", true}}))) {
        return ARP_RESULT_OK;
    }
    const DUX_RBT_TREE &waiting = ctx->suppHosts->waiting;
    if (query->uiIndex == 0) {
        page.Add("  Total redirect user number = %u \r\n", waiting.count);
    }
    if (count == 3) {
        if (const ARP_BSUPP_NODE *host = ARP_NVO3_RD_SearchUntblNode_ByDetail(hostIp, bdId, vrId, ctx)) {
            AddUser(page, *host);
        } else {
            page.Add("  There is no information about this user (IP:%u) \r\n", hostIp);
        }
        return ARP_RESULT_OK;
    }
    uint32_t index = 0;
    for (const ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::rdNode>(waiting)) {
        if ((count == 0 || (host.uiVrId == vrId && host.uiBdId == bdId)) && index++ == query->uiIndex) {
            AddUser(page, host);
            query->uiEnd = 0;
            return ARP_RESULT_OK;
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_InsertRdData(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr uint32_t HOSTS = 100;
    uint32_t vrId = 0, bdId = 0, startIp = 0, type = 0;
    if (query->uiArgc != 5) {
        page.Add(
            "Info: Pls input correct para. (For example:display arp inner-data rddata [<OpType> <vsid> <bdid> "
            "<startIp> <IpNum=100> <Type> ])\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const bool isAddition = IsWord(query, 0, "add");
    if (!isAddition && !IsWord(query, 0, "del")) {
        page.Add("Info: Input optype error, just support add or del.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    ARP_INNER_DATA_QRY numbers = *query;
    numbers.uiArgc = 3;
    std::copy_n(query->apcArgs + 1, numbers.uiArgc, numbers.apcArgs);
    if (!ARP_MNT_ReadNumbers(page, &numbers, "", {{&vrId, "vsid"}, {&bdId, "bdid"}, {&startIp, "ipAddr", true}})) {
        return ARP_RESULT_OK;
    }
    if (DUX_StrToUint32(query->apcArgs[4], &type) != 0 || static_cast<uint8_t>(type) > ARP_HOST_REDIRECT) {
        page.Add("Info: Input type error. 0:DYN 1:STATIC 2:INVALID 3:REDIRECT 4:LOCAL\r\n\r\n");
        return ARP_RESULT_OK;
    }
    ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    if (!bd) {
        page.Add("Info: The %s does not exist.\r\n\r\n", ARP_VR_GetVrNode(vrId, ctx) ? "BDID" : "VS");
        return ARP_RESULT_OK;
    }
    const auto apply = isAddition ? ARP_NVO3_HostInfo_ProcUpdate : ARP_NVO3_HostInfo_ProcDelete;
    for (uint32_t i = 0; i < HOSTS; i++) {
        const ARP_BSUPP_NODE image = ImageOf(*bd, startIp + i, ARP_HOST_BY_BD, static_cast<uint8_t>(type));
        apply(bd, &image, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_OperateRdTable(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    const bool isCreation = IsWord(query, 0, "create"), isByVni = IsWord(query, 3, "vxlan");
    if (query->uiArgc != 4 || (!isCreation && !IsWord(query, 0, "delete")) || (!isByVni && !IsWord(query, 3, "bd"))) {
        page.Add(
            "Info: Pls input correct para.(For example: display arp inner-data rd-table {create | delete} <ip> <bd-id> "
            "{vxlan | bd})\r\n\r\n");
        return ARP_RESULT_OK;
    }
    uint32_t hostIp = 0, bdId = 0;
    if (DUX_StrToIpAddr(query->apcArgs[1], &hostIp) != 0) {
        page.Add("Info: Input ipaddr error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (DUX_StrToUint32(query->apcArgs[2], &bdId) != 0) {
        page.Add("Info: Input BD ID error.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(0, bdId, ctx);
    if (!bd || !ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx)) {
        page.Add("Err: The %s does not exists!\r\n\r\n", bd ? "vbdif interface" : "BD");
        return ARP_RESULT_OK;
    }
    ARP_BSUPP_NODE image = ImageOf(*bd, hostIp, isByVni ? ARP_HOST_BY_VNI : ARP_HOST_BY_BD, ARP_HOST_DYNAMIC);
    image.MacAddr = {{1, 1, 1, 1, 1, 1}};
    image.ucHostType = ARP_HOST_REMOTE;
    image.ucRemotelrnFlag = ARP_HOST_LEARNT_FAR;
    const ARP_VNI_KEY key = {bd->VrId, bd->VniId};
    if (isCreation) {
        ARP_VSTM_UpdateUserItemTest(&key, &image, ctx);
    } else {
        image.ArpType = ARP_HOST_REDIRECT;
        ARP_VSTM_DelUserItemTest(&key, &image, ctx);
    }
    page.Add("Info: %s RD table processed.\r\n\r\n", isCreation ? "Create" : "delete");
    return ARP_RESULT_OK;
}

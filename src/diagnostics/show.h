#pragma once

// The displays of "display arp inner-data" that show no module's private records.

#include "diagnostics/arp_bas_innerdata.h"
#include "frame/list.h"
#include "frame/tree.h"

/// The record of a list or tree that a page shows, or null.
template <auto Link>
const typename MemberOf<Link>::RecordType *RecordAt(const ARP_LIST &list, uint32_t index)
{
    for (const auto &record : ARP_LIST_Each<Link>(list)) {
        if (index-- == 0) {
            return &record;
        }
    }
    return nullptr;
}

template <auto Node>
const typename MemberOf<Node>::RecordType *RecordAt(const DUX_RBT_TREE &tree, uint32_t index)
{
    for (const auto &record : ARP_RBT_Each<Node>(tree)) {
        if (index-- == 0) {
            return &record;
        }
    }
    return nullptr;
}

/// The same for displays that end with their last record: tells the query whether more follow.
template <class Records>
auto *TakeNext(const Records &records, ARP_INNER_DATA_QRY *query)
{
    uint32_t index = 0;
    decltype(&*records.begin()) mine = nullptr;
    for (auto &record : records) {
        if (index == query->uiIndex) {
            mine = &record;
        } else if (index > query->uiIndex) {
            query->uiEnd = 0;
            break;
        }
        index++;
    }
    return mine;
}

/// The component itself: what it is and does now, its wheels of timers, its warm restart, its black box.
uint32_t ARP_MNT_GetLocalData(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetTimerQueue(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SoftRestartInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBBoxBrief(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBBox(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Reads the warm-restart store once more, for the display of what it holds.
uint32_t ARP_MNT_SoftRestartQuery(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// An interface, and the VLANs that end on it.
uint32_t ARP_MNT_GetIfnet(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetVChannel(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetDot1qInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetQinqMatchInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Entries, and what was counted of them and of packets.
uint32_t ARP_MNT_GetArpTableByIp(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_Test(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetPktStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_Get_GetTblInfoStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// What is going on with the services around the component, and the alarms of entry limits.
uint32_t ARP_MNT_GetEumInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetFesInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetIfmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetRMSerInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetRMSubInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetArpLimitAlarm(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The channel of a VR to its peer device, an M-LAG, what was exchanged, the last steps of both, the peer's interfaces.
uint32_t ARP_MNT_GetDFSInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetMlagInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetDFSStatisticInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetDFSFsmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetDfsPeerInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Remote backup: a profile with its interfaces and requests, the session with the service, its rate and counters.
uint32_t ARP_MNT_GetRbpInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBackupInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBackupRate(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetRBStatistics(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Commands for it: the role of a profile, what is counted, times, and how many transfers of an interface failed.
uint32_t ARP_MNT_SetRbpBackupState(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_ResetRbpState(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetBackupExpireTime(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetAutoBackupTime(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_ResetRBStatistics(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetIfFailNum(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Access users: their interfaces, groups and managers, what was counted of them, and which are traced.
uint32_t ARP_MNT_GetBasIfInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasIfGroupInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasUserInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasStatInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasBumInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetTraceInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Users by address, MAC, VLAN or bridge domain, their gateways, and hosts that were snooped.
uint32_t ARP_MNT_GetUsrStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetStaticUsrByIp(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetStaticUsrByMac(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetDynUsr(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetGateway(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetArpSnpUsr(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBDUsr(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetRelayUsrInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The next hop that was asked for last.
uint32_t ARP_MNT_GetDetectTimoutInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// A bridge domain with its hosts, members and VLANs; the VNI of one; the hosts behind a VNI.
uint32_t ARP_MNT_GetBdInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetVniInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBroadcastInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The exceptions of the health records. Those older than 30 days are forgotten once they were shown.
uint32_t ARP_MNT_GetPadsInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Commands that change something: what is recorded of the component's work, and how it works.
uint32_t ARP_MNT_SetBBoxMode(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetMsgDebug(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetPktRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_ClosePktRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetPktRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetLrnRateRec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_CloseArpLrnRate(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetArpLrnRate(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_MacAlarmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_MacIpAlarmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_PadsSimulate(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetARPPaf(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetMaxEntryNum(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetExpireResdul(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SetIfdnResdul(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

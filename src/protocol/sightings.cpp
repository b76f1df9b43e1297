#include "protocol/sightings.h"

#include "backup/remote_roles.h"
#include "diagnostics/drop_codes.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "dux.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/gateway_users.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/own_packets.h"
#include "protocol/probing.h"
#include "security/arp_bas_snp.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_trace.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table_update.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/validity.h"

namespace {

constexpr uint32_t WITHIN_A_SECOND = 1;

/// A static entry that no packet placed on a port has nothing to move.
bool CanMove(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType != ARP_TBL_TYPE_STATIC || (!ARP_ENTRY_IsBoundStatic(entry) && entry->WorkIfIndex != 0);
}

// ---- a MAC on another port

/// The port that the host was seen on may be the wrong one: it is probed at once. `timeoutType` then tells why.
bool ARP_PROTOCOL_CheckDetectCond(uint32_t reason, uint32_t portState, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool portWent = reason == ARP_TBL_REASON_PV_DEL || reason == ARP_TBL_REASON_PV_DOWN ||
                          reason == ARP_TBL_REASON_PV_DISCARD || portState == ARP_DROP_PV_DOWN;
    if (portWent) {
        entry->TimeoutType = ARP_TBL_TIMEOUT_LAST_PROBE;
        entry->reason = ARP_TBL_REASON_PV_DOWN;
        return true;
    }
    if (reason == ARP_TBL_REASON_MAC_MSG && ARP_DFS_CheckIsPeerlinkIf(entry->key.VrIndex, entry->WorkIfIndex, ctx)) {
        ARP_Debug_EventText(entry->IfIndex, 0, entry->key.VrIndex, ctx, "MAC update arp to peerlink interface : %u",
                            entry->WorkIfIndex);
        entry->TimeoutType = ARP_TBL_TIMEOUT_MAC_MOVED;
        entry->reason = ARP_TBL_REASON_MAC_MSG;
        return true;
    }
    return false;
}

void ARP_TABLE_SetTempDataMacInfo(const ARP_MAC_UPD_INFO *record, ARP_TBL_DATA *data)
{
    data->WorkIfIndex = record->uiWorkIfindex;
    data->TunnelEncapId = record->uiTulEncapId;
    data->TunnelVrfId = record->uiTulVrfId;
    data->TunnelType = record->ucTulType;
    data->TunnelId = record->uiTulId;
    data->EgressNickName = record->usNickName;
}

void MoveEntry(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, const ARP_PV_KEY &port,
               ARP_COMP_CB *ctx)
{
    ARP_TBL_DATA data{};
    ARP_TABLE_SetTempDataInfo(entry, &data);
    ARP_TABLE_SetTempDataMacInfo(record, &data);
    ARP_STAT_Trace_ArpTable(entry, &data, ctx);
    if (entry->key.ArpType != ARP_TBL_TYPE_STATIC) {
        ARP_TABLE_UpdateBDTableType(entry, ARP_TBL_TYPE_DYNAMIC, ifnet, ctx);
    }
    ARP_TABLE_UpdateTableWithPVKey(entry, &port, ctx);
    entry->uiWorkMainIfIndex = record->uiWorkIfindex;
    ARP_ENTRY_UntieFromTunnel(entry, ctx);
    ARP_TABLE_UpdateTableTunnelInfo(entry, &data, ctx);
    ARP_ENTRY_TieToTunnel(entry, ctx);
    entry->EgressNickName = record->usNickName;
}

void NoteMove(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, uint32_t reason, ARP_COMP_CB *ctx)
{
    ARP_ENTRY_StartLife(entry, ifnet, ctx);
    DUX_TickGet(&entry->LastHiUpdateTick, &entry->LastUpdateTick);
    entry->LearnTime = 0;
    entry->reason = static_cast<uint16_t>(reason);
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
    entry->reason = ARP_TBL_REASON_EXPIRE;
    if (reason == ARP_TBL_REASON_MAC_MSG) {
        entry->Source &= static_cast<uint8_t>(~ARP_TBL_SOURCE_PEER);
    }
}

// ---- a MAC in a bridge domain

constexpr uint32_t MAX_HOSTS_ASKED = 100;  // for one message

/// Asks for a domain host unless it has an entry: true when a request left.
bool ARP_PROTOCOL_PUB_ProcDetectByBSupp(const ARP_BSUPP_NODE *host, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key{host->uiHostIp, host->uiVrId, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
    if (ARP_TABLE_LookupDTable(ifnet, &key, ctx)) {
        return false;
    }
    ARP_LINK_INFO link{.uiIfIndex = ifnet->IfIndex,
                       .uiVlanOrBdId = ARP_IFNET_IsMuxVlanIf(ifnet, ctx) ? ifnet->IfVlanID : host->uiBdId,
                       .uiVrId = ifnet->VrIndex,
                       .uiFlowId = ARP_NO_FLOW};
    if (ARP_PROTOCOL_PUB_SendRequestPkt(host->uiHostIp, &link, ctx) != 0) {
        return false;
    }
    ARP_STRICT_ExpectAnswer(ifnet, host->uiHostIp, ctx);
    return true;
}

// ---- hosts whose traffic was seen

struct Sighting {
    uint16_t vlanId;
    uint32_t ipAddr, vrId, vrfIndex;
    uint32_t workIfIndex, ifIndex;
};

constexpr size_t SIGHTING_LENGTH = 32, SIGHTING_ITEM = 4 + SIGHTING_LENGTH;

Sighting ReadSighting(WireReader value)
{
    return {.vlanId = value.U16(0),
            .ipAddr = value.U32(4),
            .vrId = value.U32(8),
            .vrfIndex = value.U32(28),
            .workIfIndex = value.U32(16),
            .ifIndex = value.U32(20)};
}

/// A redirect entry's host is here now: its entry becomes a learnt one.
void ARP_PROTOCOL_BuildTblData(const ARP_TBL_ENTRY *entry, const Sighting &seen, ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(seen.workIfIndex, ctx);
    *data = {.IfIndex = seen.ifIndex,
             .WorkIfIndex = seen.workIfIndex,
             .uiWorkMainIfIndex = port && port->MainIfIndex != 0 ? port->MainIfIndex : seen.workIfIndex,
             .BridgeID = entry->BridgeID,
             .PeVid = seen.vlanId,
             .CeVid = entry->CeVid,
             .MacAddr = entry->MacAddr,
             .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
             .FlowId = ARP_NO_FLOW,
             .BridgeType = ARP_LINK_KIND_BD};
}

bool ARP_PROTOCOL_UpdateTableTimeStampChk(const ARP_TBL_ENTRY *entry)
{
    return !ARP_ENTRY_IsBoundStatic(entry) && entry->key.ArpType != ARP_TBL_TYPE_CTL &&
           !ARP_ENTRY_IsIncomplete(entry) && !ARP_RBP_IsDoubted(entry);
}

void Refresh(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE || entry->TimeoutType == ARP_TBL_TIMEOUT_MAC_MOVED) {
        ARP_TABLE_NotifyVstmHostNoChange(entry, nullptr, ctx);
    }
    ARP_ENTRY_StartLife(entry, ifnet, ctx);
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx);
}

void ARP_PROTOCOL_UpdateTableTimeStamp(const Sighting &seen, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(seen.ifIndex, ctx);
    const ARP_PV_KEY port{seen.workIfIndex, seen.vlanId};
    if (!ifnet || !ARP_IFNET_IsUp(ifnet, ctx) ||
        (ifnet->IfPhyType == ARP_IF_VLANIF && ARP_PV_CheckPV(&port, ctx) != 0)) {
        return;
    }
    ARP_Debug_EventText(seen.ifIndex, 0, seen.vrId, ctx,
                        "Received update time msg from pdt. IP = 0x%x, workIfIndex = %u, VLAN = %u,vr=%u,vrf=%u, "
                        "uiIfIndex=%u",
                        seen.ipAddr, seen.workIfIndex, seen.vlanId, seen.vrId, seen.vrfIndex, seen.ifIndex);
    if (ifnet->DistriEnable == 1 && seen.workIfIndex == 0) {
        return;
    }
    const ARP_TBL_KEY key{.IpAddr = seen.ipAddr, .VrIndex = seen.vrId, .VrfIndex = seen.vrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (!entry || !ARP_PROTOCOL_UpdateTableTimeStampChk(entry) || entry->IfIndex != seen.ifIndex ||
        entry->WorkIfIndex != seen.workIfIndex) {
        return;
    }
    if (entry->key.ArpType != ARP_TBL_TYPE_RD) {
        if (entry->PeVid == seen.vlanId) {
            Refresh(entry, ifnet, ctx);
        }
        return;
    }
    if (seen.workIfIndex != 0) {
        ARP_TBL_DATA data;
        ARP_PROTOCOL_BuildTblData(entry, seen, &data, ctx);
        entry->key.CplxType |= ARP_TBL_CPLX_HEARD;
        ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, ARP_TBL_TYPE_DYNAMIC, ctx);
    }
}

}  // namespace

void ARP_PROTOCOL_ProcUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, uint32_t bridgeType,
                                   uint32_t reason, ARP_COMP_CB *ctx)
{
    const ARP_PV_KEY port{record->uiWorkIfindex,
                          bridgeType == 0 ? static_cast<uint16_t>(record->VlanOrBdId) : record->PeVid};
    const uint32_t portState = port.ifIndex != 0 ? ARP_PV_CheckPV(&port, ctx) : 0;
    if (portState == ARP_DROP_NO_PV) {
        ARP_Debug_ErrorText(ifnet->IfIndex, port.vlanId, ifnet->VrIndex, ctx,
                            "Mac update arp failed, because PV(P %u, V %u) check failed", port.ifIndex, port.vlanId);
        return;
    }
    const ARP_TBL_KEY key{.IpAddr = record->IpAddr, .VrIndex = record->VrIndex, .VrfIndex = ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (!entry) {
        return;
    }
    if (!CanMove(entry) || (entry->TblControlFlag & ARP_TBL_CONTROL_MULTIPORT) ||
        !ARP_TABLE_CanMacUpdateArp(record, entry, ctx)) {
        return;
    }
    ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MACARP_SUCCCNT, ctx);
    if (entry->DelFlag == 1) {
        return;
    }
    const uint32_t previousPort = entry->WorkIfIndex;
    MoveEntry(entry, ifnet, record, port, ctx);
    NoteMove(entry, ifnet, reason, ctx);
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_TABLES | ARP_TO_PEERS, ifnet, ctx, previousPort);
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        ARP_VLINK_VIPDETCT_Add(ifnet, entry, 1, ctx);
    }
    if (ARP_PROTOCOL_CheckDetectCond(reason, portState, entry, ctx)) {
        ARP_TABLE_UpdateTableTimer(entry, WITHIN_A_SECOND, ARP_TIMER_PUB_GetCurSecond(), ctx);
    }
}

void ARP_PROTOCOL_ProcUpdateArpSnpMsg(ARP_VLAN_NODE *vlan, const ARP_MAC_UPD_INFO *record, ARP_COMP_CB *ctx)
{
    if (!vlan->snooping) {
        return;
    }
    if (!(vlan->VlanAttr & ARP_VLAN_EVN)) {
        ARP_Debug_ErrorText(0, vlan->VlanID, vlan->VrId, ctx,
                            "Mac update arp failed, because vlan:%d get evn attribute failed", vlan->VlanID);
        return;
    }
    ARP_SNP_MAC_NODE *mac = ARP_SNP_MAC_FindHost(vlan->snooping, record->mac);
    if (!mac) {
        ARP_Debug_ErrorText(0, vlan->VlanID, vlan->VrId, ctx,
                            "Mac update arp failed, because vlan:%d get mac host failed", vlan->VlanID);
        return;
    }
    for (uint32_t left = mac->hosts.count; left > 0; left--) {  // `mac` goes with its last host
        ARP_SNP_DeleteHost(ARP_LIST_First<&ARP_SNP_HOST::macLink>(mac->hosts), vlan, ctx);
    }
}

void ARP_PROTOCOL_ProcBdUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key{.IpAddr = record->IpAddr, .VrIndex = record->VrIndex, .VrfIndex = ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (!entry) {
        return;
    }
    if (!CanMove(entry)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_ProcBdMacUpdateArp:Get Ifnet failed");
        return;
    }
    if (entry->DelFlag == 1) {
        return;
    }
    const bool isAsked = entry->AskTimes != 0 || entry->key.ArpType == ARP_TBL_TYPE_RD;
    if (isAsked && entry->timer.Running()) {
        constexpr const char *PROBING = "ARP_SH_DISPATCH_ProcBdMacUpdateArp: arpTable ip 0x%x is probing";
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, PROBING, record->IpAddr);
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, PROBING, record->IpAddr);
        return;
    }
    if (entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE) {
        ARP_PROTOCOL_TimeOutNow(entry, ctx);
        return;
    }
    entry->reason = ARP_TBL_REASON_MAC_MSG;
    if (ifnet->DistriEnable == 1 && record->ucNvo3 == 1) {
        ARP_PROTOCOL_ProbeOnce(entry, ifnet, ARP_TBL_TIMEOUT_HOST_UPDATE, ifnet->detect.ArpProbeTimes, ctx);
        return;
    }
    entry->TimeoutType = ARP_TBL_TIMEOUT_MAC_MOVED;
    entry->AskTimes = 0;
    ARP_PROTOCOL_TimeOutNow(entry, ctx);
}

void ARP_PROTOCOL_ProcBdRarpUpdateArpMsg(ARP_IFNET *ifnet, const ARP_MAC_UPD_INFO *record, ARP_BD_NODE *bd,
                                         ARP_COMP_CB *ctx)
{
    if (bd->VniId == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "MAC Rarp update,but vni is error.");
        return;
    }
    const ARP_BSUPP_MAC_NODE *mac = ARP_NVO3_RARP_FindHostNode(bd, record->mac);
    if (!mac) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "MAC Rarp user is zero.");
        return;
    }
    uint32_t asked = 0;
    for (const ARP_BSUPP_NODE &host : ARP_LIST_Each<&ARP_BSUPP_NODE::macLink>(mac->hosts)) {
        asked += ARP_PROTOCOL_PUB_ProcDetectByBSupp(&host, ifnet, ctx);
        if (asked == MAX_HOSTS_ASKED) {
            break;
        }
    }
}

void ARP_PROTOCOL_ProcTimeUpdateMsg(const MBUF *buffer, ARP_COMP_CB *ctx)
{
    ARP_LOG_RecordRcvMbufTime(0, ctx);
    WireReader message(MBUF_GetData(buffer), MBUF_GetTotalDataLength(buffer));
    const uint16_t told = message.U16(2);
    WireReader items = message.Part(4, told);
    size_t next = 0;
    do {
        const uint16_t length = items.U16(next + 2);
        WireReader value = items.Part(next + 4, length);
        if (!message || !items || length < SIGHTING_LENGTH) {
            if (next == 0 && length > told) {
                ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                                   "ARP get timestamp information error,TlvHeadLen = %u,uiMsgLen = %u.", length, told);
            }
            return;
        }
        const Sighting seen = ReadSighting(value);
        if (next == 0) {
            ARP_SEC_PROTOCOL_PUB_CntArpStat(seen.vrId, ARP_SEC_STAT_RCV, ctx);
        }
        ARP_PROTOCOL_UpdateTableTimeStamp(seen, ctx);
        next += 4 + length;
    } while (items.Length() - next >= SIGHTING_ITEM);
}

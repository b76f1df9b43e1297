/*
 * Handles the message that forwarding has no entry for an address: it checks the interface,
 * applies the speed limits, and then announces a known entry again, updates a static one, builds
 * one from a snooped user or sends an ARP request. The public entry point ties message, interface,
 * link and context together in a Miss, which the later steps get by reference. Static entries come
 * first, then the interface's own addresses, then user data, and the rest goes the dynamic way.
 * The link is input and output: steps write flow, VLANs and work interface into it, and the
 * request is sent with them.
 */
#include "protocol/arp_cor_protocol_miss.h"

#include <algorithm>

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/drop_codes.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_state.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/own_packets.h"
#include "protocol/probing.h"
#include "security/arp_bas_sec_suppresser.h"
#include "security/arp_bas_user.h"
#include "security/relay_users.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_bas_usertrace.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/entry_timers.h"
#include "table/validity.h"

namespace {

constexpr uint8_t MISS_ASK_ALWAYS = 1, MISS_ASK_ONCE_MORE = 2;  // ucMissMode; others wait for the entry to expire
constexpr uint32_t RELAY_SEND_TICKS = 5;
constexpr uint8_t TO_FORWARDING = ARP_TO_FES | ARP_TO_TELEMETRY;

/// What the steps of one miss share.
struct Miss {
    // Borrowed pointers, valid for one call. Functions below unpack them by position, so their
    // lists of names must follow the order of these fields.
    const ARP_MISS_MSG_INFO *info;
    ARP_IFNET *ifnet;
    // Not const, because steps on the way change it for the request that follows.
    ARP_LINK_INFO *link;
    ARP_COMP_CB *ctx;
};

/// Nothing was asked for the address.
void CountDropped(const Miss &miss)
{
    ARP_SEC_PROTOCOL_PUB_CntArpStat(miss.ifnet->VrIndex, ARP_SEC_STAT_MISS_DROP, miss.ctx);
    ARP_STAT_Pkt_Stat(ARP_IFNET_GetPktStat(miss.ifnet, miss.ctx), ARP_PKT_STAT_DROPFOROTHER, miss.ctx);
}

// Counts attempts: SNDREQ_MISS grows for a failed request too, which is also counted as dropped.
// The result goes back because the dynamic way treats ARP_SEND_NO_WAY differently.
uint32_t SendRequest(uint32_t ipAddr, const Miss &miss)
{
    const uint32_t result = ARP_PROTOCOL_PUB_SendRequestPkt(ipAddr, miss.link, miss.ctx);
    if (result != 0) {
        CountDropped(miss);
    }
    ARP_STAT_CountIf(ARP_PKT_STAT_SNDREQ_MISS, miss.ifnet, miss.ctx);
    return result;
}

/// The forwarding engine lost the entry: it gets it again.
void Announce(ARP_TBL_ENTRY *entry, const Miss &miss)
{
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, TO_FORWARDING, miss.ifnet, miss.ctx);
}

// ---- suppression

uint32_t ARP_PROTOCOL_PRI_SecSuppressArpMiss(const Miss &miss)
{
    const ARP_IFNET *ifnet = miss.ifnet;
    // Each row is one limit with the bytes that tell its sources apart. The global one has no key,
    // and its weight is at least 1: a same-count of 0 weighs 1, one of 4 weighs 4. The VLAN row
    // applies to VLANIF interfaces only.
    const struct {
        bool applies;
        ARP_SUPP_BY by;
        const void *key;
        size_t size;
        uint32_t weight;
    } sources[] = {
        {true, ARP_SUPP_BY_GLOBAL, nullptr, 0, std::max(ARP_SEC_SUPP_GET_SameCnt(ifnet, miss.ctx), 1u)},
        {true, ARP_SUPP_BY_SRC_IP, &miss.info->uiSrcIp, sizeof miss.info->uiSrcIp, 1},
        {ifnet->IfPhyType == ARP_IF_VLANIF, ARP_SUPP_BY_VLAN, &miss.link->usMissVlan2, sizeof miss.link->usMissVlan2,
         1},
        {true, ARP_SUPP_BY_PORT, &miss.link->uiSrcPort, sizeof miss.link->uiSrcPort, 1},
    };
    for (const auto &source : sources) {
        if (!source.applies) {
            continue;
        }
        // Made anew for each row, so that no key bytes of the row before stay in it.
        ARP_SEC_SUPP_RULE rule{.suppFor = ARP_SUPP_FOR_MISS,
                               .suppBy = source.by,
                               .vrId = ifnet->VrIndex,
                               .ifIndex = ifnet->IfIndex,
                               .vrfIndex = ifnet->VrfIndex};
        // A size of 0 copies nothing, which is why the null key of the global row does no harm. A
        // new row must not have a key larger than rule.key.
        std::copy_n(static_cast<const uint8_t *>(source.key), source.size, rule.key);
        uint32_t verdict = ARP_SUPP_PASS;
        ARP_SEC_SUPP_ProcSpeedLimit(&rule, &verdict, miss.info->uiSrcIp, miss.info->uiDstIp, source.weight, miss.ctx);
        // Limits further down are not consulted once one has objected.
        if (verdict != ARP_SUPP_PASS) {
            return verdict;
        }
    }
    return ARP_SUPP_PASS;
}

// A limited miss is counted as DROPFORLIMIT and not through CountDropped, so the two reasons stay
// apart in the packet statistics.
void RecordSuppressed(const Miss &miss)
{
    const auto &[info, ifnet, link, ctx] = miss;
    ARP_STAT_MISS_SUPP_Stat(info, ifnet->IfIndex, ifnet->VrIndex, ctx);
    ARP_SEC_PROTOCOL_PUB_CntArpStat(ifnet->VrIndex, ARP_SEC_STAT_MISS_LIMIT, ctx);
    ARP_STAT_Pkt_Stat(ARP_IFNET_GetPktStat(ifnet, ctx), ARP_PKT_STAT_DROPFORLIMIT, ctx);
    ARP_Debug_Process(ifnet, nullptr, nullptr, info->uiDstIp, "ARP_MISS", "Discard the ARP-miss because of speed limit",
                      ifnet->VrIndex, ctx);
    ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                        "Drop ARP-miss because ARP-miss speed-limit . DstIP = %s, IfIndex = %u",
                        ARP_IpText(info->uiDstIp).text, ifnet->IfIndex);
    ARP_PADS_AddDiagInfo(ifnet->IfIndex, info->uiDstIp, 0, ARP_DIAG_MISS_SUPPRESSED, ctx);
    ARP_PADS_BuildExcpNode(ARP_EXCP_MISS_SUPRESS, ARP_PADS_START, {ifnet->IfIndex, info->uiSrcIp, info->uiDstIp}, ctx);
}

// ---- static entries

void ARP_PROTOCOL_PRI_UpdateFixIfidexStaticTable(ARP_TBL_ENTRY *entry, const Miss &miss)
{
    if (entry->IfIndex != miss.ifnet->IfIndex) {
        ARP_STAT_Pkt_Stat(ARP_IFNET_GetPktStat(miss.ifnet, miss.ctx), ARP_PKT_STAT_DROPFORCFG, miss.ctx);
    } else if (!(entry->TblControlFlag & ARP_TBL_CONTROL_INVALID)) {
        Announce(entry, miss);
    }
}

// Multi-port entries are left alone, and an entry that is already on this interface is just
// announced again. For one on another interface the host is asked.
void ARP_PROTOCOL_PRI_UpdateVlanIfStaticTblForMiss(ARP_TBL_ENTRY *entry, const Miss &miss)
{
    const auto &[info, ifnet, link, ctx] = miss;
    if (ARP_TABLE_IsMultiPTbl(ifnet, entry, ctx)) {
        return;
    }
    if (entry->IfIndex == ifnet->IfIndex) {
        Announce(entry, miss);
        return;
    }
    if (ifnet->ArpLearnCheck == 1) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Update VlanIf, learn disable. IP = %s, IfIndex = %u", ARP_IpText(entry->key.IpAddr).text,
                            ifnet->IfIndex);
        return;
    }
    // The entry's interface is not changed here; only a request goes out, and only where learning
    // is not switched off.
    SendRequest(entry->key.IpAddr, miss);
}

/// One product moves static entries only to interfaces that serve their address.
bool ARP_PROTOCOL_PRI_CheckValidForMiss(const ARP_TBL_ENTRY *entry, const Miss &miss)
{
    const auto &[info, ifnet, link, ctx] = miss;
    if (!ARP_Common_IsVimo(ctx)) {
        return true;
    }
    const uint32_t ipAddr = entry->key.IpAddr;
    const uint32_t refusal = ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, ipAddr, ctx);
    // An unnumbered interface is excused only from ARP_DROP_NOT_SAME_NET; any other refusal counts
    // for it as well.
    if (refusal == 0 || (refusal == ARP_DROP_NOT_SAME_NET && ifnet->IpUnnumber == 1)) {
        return true;
    }
    ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                        "Fail to update tbl, because ip doesn't belong to subnet. ifindex = %u, ip = 0x%x",
                        ifnet->IfIndex, ipAddr);
    return false;
}

// What is fixed in the entry decides: the interface first, then the flow. Only an entry that
// passes both tests may take over flow and interface from the miss.
void ARP_PROTOCOL_PRI_UpdateStaticTableForMiss(ARP_TBL_ENTRY *entry, const Miss &miss)
{
    const auto &[info, ifnet, link, ctx] = miss;
    if (entry->FixFlag & ARP_TBL_FIX_INTERFACE) {
        ARP_PROTOCOL_PRI_UpdateFixIfidexStaticTable(entry, miss);
        return;
    }
    if (ARP_IFNET_EndsVlans(ifnet) || (ifnet->IfPhyType == ARP_IF_VBDIF && ARP_Common_IsDC(ctx))) {
        return;
    }
    // An entry fixed to flow 7 drops a miss from flow 9 and goes on with one from flow 7.
    if ((entry->FixFlag & ARP_TBL_FIX_FLOW) && entry->FlowId != link->uiFlowId) {
        ARP_Debug_Out(ARP_DROP_FLOW, nullptr, link, ARP_IFNET_GetPktStat(ifnet, ctx), ctx);
        return;
    }
    // Set before the steps below, so that an announcement already carries the new flow. For an
    // entry with a fixed flow the value stays the same.
    entry->FlowId = link->uiFlowId;
    if (ifnet->IfPhyType == ARP_IF_VLANIF) {
        ARP_PROTOCOL_PRI_UpdateVlanIfStaticTblForMiss(entry, miss);
    } else if (ARP_PROTOCOL_PRI_CheckValidForMiss(entry, miss)) {
        ARP_TABLE_UpdateTableWithIf(entry, ifnet, ctx);
    }
}

// ---- users that DHCP snooping knows

/// The user with the missed address, in the interface's VLAN or behind it in one that guards against spoofing.
const ARP_USER_DYN_L2_USR *FindUser(const Miss &miss)
{
    const ARP_VLAN_KEY key{static_cast<uint16_t>(miss.ifnet->IfVlanID), miss.ifnet->VrIndex};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, miss.ctx);
    // Only a VLAN that has an interface is searched, and VBDIF interfaces are left out altogether.
    if (miss.ifnet->IfPhyType == ARP_IF_VBDIF || !vlan || !(vlan->VlanAttr & ARP_VLAN_HAS_IF)) {
        return nullptr;
    }
    if (!(vlan->VlanAttr & ARP_VLAN_SUPER)) {
        return ARP_USER_FindDynL2Usr(vlan->VrId, vlan->VlanID, miss.info->uiDstIp, miss.ctx);
    }
    // The users of a super VLAN are looked up in its sub-VLANs. Those without SpfFlag are passed
    // over, and the first hit wins.
    for (const ARP_VLAN_NODE &sub : ARP_LIST_Each<&ARP_VLAN_NODE::superLink>(vlan->subVlans)) {
        const ARP_USER_DYN_L2_USR *user =
            sub.SpfFlag ? ARP_USER_FindDynL2Usr(sub.VrId, sub.VlanID, miss.info->uiDstIp, miss.ctx) : nullptr;
        if (user) {
            return user;
        }
    }
    return nullptr;
}

/// True when the user's data made a resolved entry, so that nobody needs to be asked.
bool ARP_PROTOCOL_LoadUserToArpEntry(const Miss &miss)
{
    constexpr uint8_t BEHIND_FLOW = 1;
    const ARP_USER_DYN_L2_USR *user = FindUser(miss);
    if (!user) {
        return false;
    }
    // A user behind a flow makes no entry. Its flow goes into the link instead, and false sends
    // the miss on to the dynamic way, where the request is sent with this link.
    if (user->userType == BEHIND_FLOW) {
        miss.link->uiFlowId = user->flowId;
        miss.link->ucAnFlag = 1;
        return false;
    }
    if (user->outer.mac == ARP_MAC_BROADCAST) {
        return false;  // no packet has shown its MAC yet
    }
    const ARP_TBL_KEY key{miss.info->uiDstIp, miss.ifnet->VrIndex, miss.ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
    // The interface is that of the miss while the port is the user's, and the user's one VLAN
    // fills both BridgeID and PeVid. The entry starts out resolved, so no request is needed.
    const ARP_TBL_DATA data{.IfIndex = miss.ifnet->IfIndex,
                            .WorkIfIndex = user->outer.portIfIndex,
                            .BridgeID = user->vlanId,
                            .PeVid = user->vlanId,
                            .NetRole = user->networkRole,
                            .UnAgeing = 1,
                            .MacAddr = user->outer.mac,
                            .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
                            .FlowId = user->flowId,
                            .reason = ARP_TBL_REASON_MISS_MSG};
    // If adding fails, the caller goes on as if there were no user and asks for the address.
    return ARP_TABLE_AddBDTable(&key, miss.ifnet, &data, miss.ctx) == 0;
}

// ---- addresses that have to be asked for

/// A relay user's VLANs are known: the request goes there, and once more a little later.
void ARP_PROTOCOL_PRI_SetLinkInfoByRelayUser(const Miss &miss)
{
    const auto &[info, ifnet, link, ctx] = miss;
    if (ifnet->IfPhyType != ARP_IF_SUB) {
        return;
    }
    // Needs the VR that the entry point copied from the interface into the link.
    ARP_USER_RELAY_USR *user = ARP_USER_FindRelayUsr(link->uiVrId, info->uiDstIp, ctx);
    // The user must be on this very interface, and the interface must serve its VLAN pair;
    // otherwise the link stays as it is.
    if (!user || user->ifIndex != ifnet->IfIndex ||
        !ARP_QINQ_IsQinQMatch(&ifnet->IfIndex, user->peVid, user->ceVid, ctx)) {
        return;
    }
    link->usPeVid = user->peVid;
    link->usCeVid = user->ceVid;
    link->uiWorkIfIndex = ifnet->MainIfIndex;
    // The VLANs and the mode of the latest miss are kept with the user, even when the timer is
    // already running.
    user->missPeVid = link->usMissVlan1;
    user->missCeVid = link->usMissVlan2;
    user->missType = info->ucMissMode;
    // A running timer is not set again, so a burst of misses cannot push the second request
    // further away. The timer holds the user's address, so a user must not be freed while it runs.
    if (!user->sendTimer.Running()) {
        ARP_TIMER_PUB_LocalTwl_SetTimer(RELAY_SEND_TICKS, ARP_USER_RelaySendPktTimeout,
                                        reinterpret_cast<uintptr_t>(user), 0, ARP_TIMER_ONCE, &user->sendTimer, ctx);
    }
}

// True means to stay silent. In mode 2 a penalty node with ForceSendFlag 0, or no node at all,
// lets the request through; once the flag is 1 the next miss of this mode is held back.
bool ARP_PROTOCOL_IsNeedAmerce(const Miss &miss, const ARP_MISS_AMER_NODE *penalty)
{
    switch (miss.info->ucMissMode) {
    case MISS_ASK_ALWAYS:
        return false;
    case MISS_ASK_ONCE_MORE:
        return penalty && penalty->ForceSendFlag == 1;
    default:
        return true;
    }
}

// Uses up the one extra request of mode 2: the flag goes from 0 to 1, and the entry gets a new
// waiting time. Mode 1 asks again without touching penalty or timer.
void ARP_PROTOCOL_ResetAmercePara(ARP_TBL_ENTRY *entry, const Miss &miss, ARP_MISS_AMER_NODE *penalty)
{
    if (miss.info->ucMissMode != MISS_ASK_ONCE_MORE || !penalty || penalty->ForceSendFlag != 0) {
        return;
    }
    penalty->AmerceTime = ARP_MISS_FIRST_PENALTY;
    penalty->ForceSendFlag = 1;
    const uint32_t wait = ARP_PROTOCOL_PRI_GetArpFakeExpireTime(miss.ifnet, miss.info->uiDstIp, 0, miss.ctx);
    // Takes the wait both as a duration and as a point in time: 5 seconds from second 100 end at
    // 105.
    ARP_TABLE_UpdateTableTimer(entry, wait, ARP_TIMER_PUB_GetCurSecond() + wait, miss.ctx);
}

/// The address is being asked for already: true when it is asked for once more.
bool AskAgain(ARP_TBL_ENTRY *entry, const Miss &miss, ARP_MISS_AMER_NODE *penalty)
{
    const auto &[info, ifnet, link, ctx] = miss;
    ARP_Debug_EventText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                        "Received ARP-miss. DstIP = %s, IfIndex = %u, MissType = %u", ARP_IpText(info->uiDstIp).text,
                        ifnet->IfIndex, info->ucMissMode);
    ARP_PADS_AddDiagInfo(ifnet->IfIndex, info->uiDstIp, link->uiWorkIfIndex, ARP_DIAG_ENTRY_EXISTS, ctx);
    // Strictly less: an entry that expires at second 100 is still kept at 100 and deleted at 101.
    // The entry must not be used after that, and the false returned here makes the caller stop at
    // once.
    if (ifnet->IfPhyType == ARP_IF_VLANIF && entry->ExpireTime < ARP_TIMER_PUB_GetCurSecond()) {
        ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        ARP_Debug_EventText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Received ARP-miss, expire table. DstIP = %s, IfIndex = %u, MissType = %u",
                            ARP_IpText(info->uiDstIp).text, ifnet->IfIndex, info->ucMissMode);
        return false;
    }
    if (ARP_PROTOCOL_IsNeedAmerce(miss, penalty)) {
        return false;
    }
    ARP_PROTOCOL_ResetAmercePara(entry, miss, penalty);
    return true;
}

// Entries that forwarding merely lost are announced again. For the rest an incomplete entry stands
// in while the request is out, so that further misses for the address run into AskAgain.
void ARP_PROTOCOL_PRI_MissForDynArpEntry(const Miss &miss)
{
    const auto &[info, ifnet, link, ctx] = miss;
    const uint32_t ipAddr = info->uiDstIp;
    ARP_MISS_AMER_NODE *penalty = ARP_MISS_Amer_LookupNode(ifnet, ipAddr, ctx);
    // A penalty node means that the address was missed before, and the request is queued as a
    // repeated one.
    const uint8_t sendType = penalty ? ARP_PKT_SND_R_MISS : ARP_PKT_SND_MISS;
    const ARP_TBL_KEY key{.IpAddr = ipAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(ifnet, &key, ctx);
    // Tried only when there is no entry; 0 means that the refresh has dealt with the miss.
    if (!entry && ARP_TABLE_RefreshFlowTblByIp(ipAddr, ifnet, ctx) == 0) {
        return;
    }
    // An entry on another interface skips this block: it is neither announced nor replaced by a
    // new placeholder, but its address is asked for on this interface.
    if (entry && entry->IfIndex == ifnet->IfIndex) {
        if (ARP_ENTRY_IsIncomplete(entry)) {
            if (!AskAgain(entry, miss, penalty)) {
                return;
            }
        } else if (entry->DelFlag != 1) {
            // A resolved entry needs no request. One with DelFlag 1 is not announced; it goes on
            // below and is asked for afresh.
            Announce(entry, miss);
            return;
        }
    }
    // Comes after the announcement, so that known entries still reach forwarding where learning is
    // off; only new requests stop here.
    if (ifnet->ArpLearnCheck == 1) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Received ARP-miss, learn disable. DstIP = %s, SrcIP = %s, IfIndex = %u",
                            ARP_IpText(ipAddr).text, ARP_IpText(info->uiSrcIp).text, ifnet->IfIndex);
        return;
    }
    // The new placeholder is not stored in entry, which stays null and so tells further down that
    // this miss created it.
    if (!entry && !ARP_TABLE_AddFakeTable(&key, ifnet, ctx)) {
        CountDropped(miss);
        return;
    }
    if (!ARP_IFNET_MayBroadcast(ifnet)) {
        CountDropped(miss);
        ARP_Debug_Error(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex,
                        "Can not send ARP packet because of arp broadcast enable not open in this ifindex. ", ctx);
        return;
    }
    // The order matters: this call clears the VLANs and the work interface, and the relay user's
    // values are written over the zeros. The other way round they would be lost.
    ARP_PROTOCOL_PRI_SetLinkInfoForArpMiss(ipAddr, ifnet->IfIndex, link, ifnet, ctx);
    ARP_PROTOCOL_PRI_SetLinkInfoByRelayUser(miss);
    ARP_PKT_SND_SetAddToQueueFlag(sendType, ifnet->IfIndex, link, ctx);
    // Reported only for a placeholder made by this miss; an entry that was there before is left as
    // it is.
    if (SendRequest(ipAddr, miss) == ARP_SEND_NO_WAY && !entry) {
        ARP_PROTOCOL_RequestNotSent(ipAddr, link, ctx);
    }
}

void ARP_PROTOCOL_PRI_ProcArpMiss(const Miss &miss)
{
    const auto &[info, ifnet, link, ctx] = miss;
    ARP_TBL_KEY key{info->uiDstIp, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_STATIC};
    // A static entry ends the miss here whatever becomes of it, so a configured address never gets
    // a dynamic placeholder.
    if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupStaticTable(&key, ctx)) {
        ARP_PROTOCOL_PRI_UpdateStaticTableForMiss(entry, miss);
        return;
    }
    if (ARP_POLICY_IsIfIpAddr(ifnet, info->uiDstIp, ctx)) {
        ARP_Debug_ErrorText(ifnet->IfIndex, link->uiVlanOrBdId, ifnet->VrIndex, ctx,
                            "Drop ARP-miss because  destination IP is same to interface IP. DstIP = %s, IfIndex = %u",
                            ARP_IpText(info->uiDstIp).text, ifnet->IfIndex);
        return;
    }
    // Loading the user comes last in the condition because it may change the link or add an entry,
    // and that must not happen outside guarded VLANs. When it returns false, the miss goes on with
    // whatever flow it put into the link.
    if (ARP_Common_IsUkt(ctx) && ARP_VLAN_GetSpfFlag(ifnet->VrIndex, static_cast<uint16_t>(ifnet->IfVlanID), ctx) &&
        ARP_PROTOCOL_LoadUserToArpEntry(miss)) {
        return;
    }
    ARP_PROTOCOL_PRI_MissForDynArpEntry(miss);
}

}  // namespace

void ARP_PROTOCOL_PUB_ProcArpMiss(const ARP_MISS_MSG_INFO *info, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = link->uiIfIndex;
    ARP_Debug_EventText(ifIndex, link->uiVlanOrBdId, link->uiVrId, ctx,
                        "Received ARP-miss. DstIP = %s, SrcIP = %s, IfIndex = %u, SrcPort = %u",
                        ARP_IpText(info->uiDstIp).text, ARP_IpText(info->uiSrcIp).text, ifIndex, link->uiSrcPort);
    ARP_MNT_PadsSimulateCheckIfStatus(ifIndex, info->uiDstIp, 0, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    // An interworking interface is served even while it is down; a missing one ends the miss
    // before anything is read from it.
    if (!ifnet || (!ARP_IFNET_IsUp(ifnet, ctx) && !ARP_IFNET_IsInterworking(ifnet->ceLocal))) {
        ARP_Debug_ErrorText(ifIndex, link->uiVlanOrBdId, link->uiVrId, ctx,
                            "Drop ARP-miss for If not exist or IfStatus down. DstIP = %s, IfIndex = %u",
                            ARP_IpText(info->uiDstIp).text, ifIndex);
        ARP_PADS_AddDiagInfo(ifIndex, info->uiDstIp, 0, ARP_DIAG_IF_INFO, ctx);
        return;
    }
    // The interface's VR replaces the one that came with the message, and later look-ups through
    // the link rely on it.
    link->uiVrId = ifnet->VrIndex;
    // Counted before the limits, so received misses include the suppressed ones, but not those
    // whose interface was missing or down.
    ARP_SEC_PROTOCOL_PUB_CntArpStat(ifnet->VrIndex, ARP_SEC_STAT_MISS, ctx);
    ARP_STAT_CountIf(ARP_PKT_STAT_RCVMISS, ifnet, ctx);
    // Lives on the stack until the last step returns, so no step may keep a reference to it for a
    // timer.
    const Miss miss{info, ifnet, link, ctx};
    if (ARP_PROTOCOL_PRI_SecSuppressArpMiss(miss) == ARP_SUPP_SUPPRESS) {
        RecordSuppressed(miss);
        return;
    }
    ARP_PROTOCOL_PRI_ProcArpMiss(miss);
}

// Resets the target fields of the link, then lets the user trace fill in what it knows. Flow,
// ucAnFlag and the VLANs of the miss are not cleared: the request may need a flow found earlier,
// and the relay step still reads those VLANs.
void ARP_PROTOCOL_PRI_SetLinkInfoForArpMiss(uint32_t targetIp, uint32_t ifIndex, ARP_LINK_INFO *link, ARP_IFNET *ifnet,
                                            ARP_COMP_CB *ctx)
{
    link->uiIfIndex = ifIndex;
    link->uiWorkIfIndex = 0;
    link->usPeVid = 0;
    link->usCeVid = 0;
    // Has to follow the zeros above, which would otherwise wipe out what it sets.
    ARP_USER_TRACE_SetLinkInfoByUsrTrace(targetIp, ifIndex, link, ifnet, ctx);
}

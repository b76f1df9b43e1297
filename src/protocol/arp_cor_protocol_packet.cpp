#include "protocol/arp_cor_protocol_packet.h"

#include "diagnostics/drop_codes.h"
#include "access/arp_bas_nat.h"
#include "access/stack_announcements.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_qinq.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_dfs_sync_data.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/address_claims.h"
#include "protocol/duplicate_macs.h"
#include "protocol/learning.h"
#include "security/arp_bas_arp_link.h"
#include "security/arp_bas_detect.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_fastreply.h"
#include "security/arp_bas_inspect.h"
#include "security/arp_bas_sec_suppresser.h"
#include "security/strict_learning.h"
#include "security/vlan_forwarding.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_stat_drop.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint8_t SHARED_MAC_IF = 120;        // its packets may come from the interface's own MAC
constexpr uint32_t INVERTED_MAC_CHECKS = 12;  // the product type whose bits of ArpMacValid switch the checks off

uint32_t Drop(uint32_t code, uint8_t reason, const ARP_PKT_HDR *packet, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_STAT_PKT_DROP_Stat(packet, ifnet, ifnet->VrIndex, reason, ctx);
    return code;
}

bool IsSpecialProduct(const ARP_COMP_CB *ctx)
{
    return ctx->packet->current.productProtoType == ARP_PROTO_SPECIAL;
}

/// Not switched by VLAN, but towards the sender or through a tunnel.
bool HasWayOfItsOwn(const ARP_LINK_INFO *link)
{
    return link->usEgressNickName != 0 || link->ucTunnelFlag != 0 || link->uiFlowId != ARP_NO_FLOW;
}

// ---- the header and the sender

/// A multicast MAC belongs to a cluster of hosts and must have been configured for its address.
bool IsConfiguredFor(const ARP_MAC &mac, uint32_t ipAddr, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TBL_KEY key{ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_STATIC};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupStaticTable(&key, ctx);
    return entry && entry->MacAddr == mac;
}

uint32_t ARP_PKT_PUB_CheckArpSrcMacAddr(const ARP_PKT_HDR *packet, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_MAC &mac = packet->aucSrcMac;
    if (mac == ARP_MAC_BROADCAST) {
        return Drop(ARP_DROP_SRC_MAC_BROADCAST, ARP_DROP_STAT_MAC, packet, ifnet, ctx);
    }
    if (mac.IsZero()) {
        return Drop(ARP_DROP_SRC_MAC_ZERO, ARP_DROP_STAT_MAC, packet, ifnet, ctx);
    }
    if (mac.IsGroup()) {
        return IsConfiguredFor(mac, packet->uiSrcIp, ifnet, ctx)
                   ? 0
                   : Drop(ARP_DROP_SRC_MAC_MULTICAST, ARP_DROP_STAT_MAC, packet, ifnet, ctx);
    }
    if (mac == ifnet->MacAddr) {
        if (ARP_POLICY_IsIfNormalIp(ifnet, packet->uiSrcIp, ctx)) {
            return Drop(ARP_DROP_MAC_IP_CONFLICT, ARP_DROP_STAT_MAC_IP_CONFLICT, packet, ifnet, ctx);
        }
        const bool mayShare = IsSpecialProduct(ctx) || ifnet->IfPhyType == SHARED_MAC_IF;
        return mayShare ? 0 : Drop(ARP_DROP_SRC_MAC_OWN, ARP_DROP_STAT_MAC, packet, ifnet, ctx);
    }
    return ARP_PKT_PUB_CheckVMacWithIf(ifnet, mac, ctx)
               ? Drop(ARP_DROP_SRC_MAC_OWN, ARP_DROP_STAT_MAC, packet, ifnet, ctx)
               : 0;
}

void RecordBadSender(uint32_t code, const ARP_PKT_HDR *packet, const ARP_IFNET *ifnet, const ARP_LINK_INFO *link,
                     ARP_COMP_CB *ctx)
{
    if (code == ARP_DROP_SRC_MAC_ZERO) {
        ARP_PADS_BuildExcpPacket(ARP_EXCP_ALL_ZERO_MAC, packet, code, ctx);
    } else if (code == ARP_DROP_SRC_MAC_OWN) {
        ARP_PADS_BuildExcpConflict(ARP_EXCP_MAC_CONFLICT, ifnet, packet, link, ctx);
    } else if (code == ARP_DROP_MAC_IP_CONFLICT) {
        ARP_PADS_BuildExcpConflict(ARP_EXCP_IP_MAC_CONFLICT, ifnet, packet, link, ctx);
    }
}

// ---- the MACs of packet and frame

/// The interface whose settings decide on the MAC checks: the port or main interface behind a logical one.
ARP_IFNET *ARP_PKT_GetMacValidIfNet(ARP_IFNET *ifnet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (ctx->spec->productType != INVERTED_MAC_CHECKS) {
        if (ifnet->IfPhyType == ARP_IF_SUB) {
            return ARP_IFNET_GetIfByIfIndex(ifnet->MainIfIndex, ctx);
        }
        if (ifnet->IfPhyType == ARP_IF_VLANIF && !HasWayOfItsOwn(link)) {
            return ARP_IFNET_GetIfByIfIndex(link->uiWorkIfIndex, ctx);
        }
    }
    return ifnet;
}

bool IsCheckWanted(const ARP_IFNET *ifnet, uint8_t bit, bool (*isOnInVr)(uint32_t, ARP_COMP_CB *), ARP_COMP_CB *ctx)
{
    const bool isSet = ifnet->ArpMacValid & bit;
    return ctx->spec->productType == INVERTED_MAC_CHECKS ? !isSet : isSet || isOnInVr(ifnet->VrIndex, ctx);
}

/// A mismatch is fatal where the check is wanted, and counted everywhere.
uint32_t DealMismatch(bool isFatal, const ARP_PKT_HDR *packet, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_SEC_PROTOCOL_PUB_CntArpStat(ifnet->VrIndex, ARP_SEC_STAT_MAC_MISMATCH, ctx);
    return isFatal ? Drop(ARP_DROP_MAC_MISMATCH, ARP_DROP_STAT_MAC, packet, ifnet, ctx) : 0;
}

// ---- the interface

/// A service of the VLAN takes packets although its interface is down.
bool ARP_PKT_PUB_CheckServiceByVlan(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    return (vlan->inspect && (vlan->inspect->daiEnable || vlan->inspect->eaiEnable)) ||
           (vlan->L2ProxyFlag != 0 && !vlan->mff) ||  // forced forwarding keeps users apart
           ((vlan->VlanAttr & ARP_VLAN_EVN) && !ARP_VR_GetEvnCacheDis(vlan->VrId, ctx));
}

uint32_t ARP_PKT_PUB_DealUNSwitchToPort(const ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET_IsUp(ifnet, ctx)) {
        return 0;
    }
    if (ifnet->IfPhyType == ARP_IF_VLANIF) {
        const ARP_VLAN_KEY key{vlanId, ifnet->VrIndex};
        const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
        if (vlan && ARP_PKT_PUB_CheckServiceByVlan(vlan, ctx)) {
            return 0;
        }
    }
    const bool isDetected = (ifnet->IfStatus & ARP_IF_PORT_UP) && ARP_LINK_IsDetectEnable(ifnet, ctx);
    return isDetected ? 0 : uint32_t{ARP_DROP_IF_DOWN};
}

/// Inspected VLANs are not flooded by the hardware: what is not only for the interface is passed on here, unless that
/// is done. False when the packet is not for the interface at all.
bool PassOnInspected(ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, bool isDone, const ARP_PKT_HDR *packet,
                     const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const bool isBroadcast = link->aucDstMac == ARP_MAC_BROADCAST;
    if (isDone) {
        return isBroadcast || ARP_POLICY_IsIfIpAddr(ifnet, packet->uiDstIp, ctx);
    }
    if (isBroadcast) {
        if (vlan->inspect->eaiEnable || !ARP_EVN_PassesOn(vlan, packet, ctx)) {
            ARP_EAI_PassOn(vlan, packet, link->uiWorkIfIndex, ctx);
        }
        return true;
    }
    if (ARP_POLICY_IsIfIpAddr(ifnet, packet->uiDstIp, ctx)) {
        return true;
    }
    ARP_SNP_BroadCastArpPkt(0, vlan, packet, link->uiWorkIfIndex, ARP_NO_FLOW, ctx);
    return false;
}

uint32_t CheckMemberPort(const ARP_VLAN_NODE *vlan, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (HasWayOfItsOwn(link)) {
        return 0;
    }
    const ARP_PV_KEY port{link->uiWorkIfIndex, vlan->VlanID};
    const uint32_t result = ARP_PV_CheckPV(&port, ctx);
    if (result != 0 && result != ARP_DROP_NO_PV && link->uiSpecialTlv) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "MBUF_GetControlTlvInfo check pv but has specical tlv");
        return 0;
    }
    return result;
}

// ---- the sender's address

/// The sub-VLAN that a packet came from may have a pool of its own.
uint32_t ARP_PKT_PUB_CheckIpPool(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                 ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VLANIF) {
        return 0;
    }
    const ARP_VLAN_KEY superKey{static_cast<uint16_t>(ifnet->IfVlanID), ifnet->VrIndex};
    const ARP_VLAN_NODE *super = ARP_VLAN_GetVlan(&superKey, ctx);
    if (!super || !(super->VlanAttr & ARP_VLAN_SUPER)) {
        return 0;
    }
    const ARP_VLAN_KEY subKey{static_cast<uint16_t>(link->uiVlanOrBdId), ifnet->VrIndex};
    const ARP_VLAN_NODE *sub = ARP_VLAN_GetVlan(&subKey, ctx);
    if (!sub || sub->SuperVlanId != super->VlanID || sub->IpPoolAddrBeg == 0) {
        return 0;
    }
    const bool isInPool = sub->IpPoolAddrBeg <= packet->uiSrcIp && packet->uiSrcIp <= sub->IpPoolAddrEnd;
    return isInPool ? 0 : uint32_t{ARP_DROP_IP_POOL};
}

/// The interface asked for the address, or has its host.
bool IsExpectedOn(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key{ipAddr, ifnet->VrIndex, ifnet->VrfIndex};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    return (entry && entry->IfIndex == ifnet->IfIndex) || ARP_DETECT_IsAsked(ifnet, ipAddr, ctx);
}

/// A host of another network may speak to this interface's own address where hosts need not share its network, and
/// elsewhere answer what it was asked.
bool MaySpeakFromOutside(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    const bool isRouted =
        ifnet->IfPhyType != ARP_IF_VLANIF && ifnet->IfPhyType != ARP_IF_SUB && ifnet->IfPhyType != ARP_IF_VBDIF;
    if (!ifnet->IpUnnumber &&
        (packet->usOpCode == ARP_OP_REQUEST || !isRouted || !IsExpectedOn(ifnet, packet->uiSrcIp, ctx))) {
        return false;
    }
    ARP_IF_POLICY policy{.ipAddr = packet->uiDstIp};
    if (ARP_POLICY_GetPolicyByIPAddr(ifnet->IfIndex, &policy, ctx) != 0 ||
        policy.matchType != ARP_POLICY_MATCH_ADDRESS) {
        return false;
    }
    const ARP_VR_NODE *vr = packet->usOpCode == ARP_OP_REPLY ? ARP_VR_GetVrNode(ifnet->VrIndex, ctx) : nullptr;
    return !vr || !vr->ReplyNoLearning;
}

/// Another host uses an address of ours, and neither it nor its frame has a MAC of ours.
bool ARP_PKT_PUB_CheckDupMac(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                             ARP_COMP_CB *ctx)
{
    const ARP_IF_POLICY *own = nullptr, *vrrp = nullptr;
    ARP_POLICY_GetAllMatchPolicyByIp(ifnet, packet->uiSrcIp, &own, &vrrp);
    if ((!own && !vrrp) || packet->aucSrcMac == ifnet->MacAddr || link->aucSrcMac == ifnet->MacAddr ||
        ARP_VRRP_IsVMac(link->aucSrcMac) || (!vrrp && IsSpecialProduct(ctx))) {
        return false;
    }
    ARP_PADS_BuildExcpConflict(ARP_EXCP_IP_CONFLICT, ifnet, packet, link, ctx);
    return true;
}

void ARP_PKT_PUB_CheckDuplicateMac(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                   ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VLANIF && ifnet->IfPhyType != ARP_IF_VBDIF) {
        return;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(ifnet->VrIndex, ctx);
    if (vr && vr->DupMacEnable && ARP_PKT_PUB_CheckDupMac(ifnet, packet, link, ctx)) {
        ARP_PROTOCOL_FUNC_DealDupMac(packet, link, ctx);
    }
}

/// The packet is an echo of our own announcement of a virtual address, or of a kind that nobody defends against.
bool IsHarmlessClaim(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    uint8_t vrrpId;
    return IsSpecialProduct(ctx) ||
           (ARP_PKT_IsGratuitous(packet) && ARP_POLICY_CheckVipByIPAddr(ifnet, packet->uiSrcIp, &vrrpId, ctx) &&
            ARP_POLICY_CheckVMacByVrrpId(vrrpId, packet->aucSrcMac, ctx));
}

uint32_t ARP_PKT_PUB_L3_CheckIPAddrConflict(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                            ARP_COMP_CB *ctx)
{
    const ARP_IF_POLICY *own = nullptr, *vrrp = nullptr;
    ARP_POLICY_GetAllMatchPolicyByIp(ifnet, packet->uiSrcIp, &own, &vrrp);
    if (!own && !vrrp) {
        return 0;
    }
    const bool isHarmless = !vrrp ? IsHarmlessClaim(ifnet, packet, ctx) : !own ? packet->aucSrcMac == vrrp->mac : false;
    if (!isHarmless) {
        ARP_PROTOCOL_FUNC_Defend(ifnet, packet, link, ctx);
        ARP_PKT_SRV_NotifyIpConflict(ifnet->IfIndex, ctx);
    }
    ARP_PADS_BuildExcpConflict(ARP_EXCP_IP_CONFLICT, ifnet, packet, link, ctx);
    return ARP_DROP_IP_CONFLICT;
}

/// Who asks whether an address is free has to pass what any other request has to, but for the checks of its address.
bool IsProbeAnswered(ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                     ARP_COMP_CB *ctx)
{
    const bool hasGatewayOfItsOwn = link->ucTunnelFlag == 1 && ifnet->DistriEnable == 1;
    const bool isSwitched = ifnet->IfPhyType == ARP_IF_VLANIF && vlan;
    return !hasGatewayOfItsOwn && ARP_PKT_PUB_CheckArpPktHeader(packet, ctx) == 0 &&
           ARP_PKT_PUB_CheckArpSrcMacAddr(packet, ifnet, ctx) == 0 &&
           ARP_PKT_PUB_MacValidateChk(ifnet, packet, link, ctx) == 0 &&
           (!isSwitched || CheckMemberPort(vlan, link, ctx) == 0) && ARP_IFNET_IsUp(ifnet, ctx) &&
           !ARP_IFNET_CheckVCDown(ifnet, link->usPeVid, ctx) &&
           ARP_PKT_PUB_L3_CheckEthDstMac(ifnet, packet, link, ctx) == 0 &&
           ARP_PROTOCOL_PRI_CheckCurrSecSuppress(packet, ifnet, link, ctx) == 0;
}

}  // namespace

// ---- the header and the sender

uint32_t ARP_PKT_PUB_CheckArpPktHeader(const ARP_PKT_HDR *packet, ARP_COMP_CB *)
{
    constexpr uint16_t IEEE_802 = 6;
    if (!packet) {
        return ARP_DROP_NULL;
    }
    if (packet->usHardType != ARP_HARD_ETHERNET && packet->usHardType != IEEE_802) {
        return ARP_DROP_HARD_TYPE;
    }
    if (packet->usProtoType != ARP_PROTO_IPV4) {
        return ARP_DROP_PROTO_TYPE;
    }
    if (packet->ucHardLen != sizeof(ARP_MAC)) {
        return ARP_DROP_HARD_LENGTH;
    }
    return packet->ucProtoLen == sizeof(uint32_t) ? 0 : uint32_t{ARP_DROP_PROTO_LENGTH};
}

uint32_t ARP_PKT_PUB_CheckArpPktType(const ARP_PKT_HDR *packet, ARP_COMP_CB *)
{
    return packet->usOpCode == ARP_OP_REQUEST || packet->usOpCode == ARP_OP_REPLY ? 0 : uint32_t{ARP_DROP_OPCODE};
}

uint32_t ARP_PKT_PUB_CheckArpPktBasic(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                      ARP_COMP_CB *ctx)
{
    if (const uint32_t code = ARP_PKT_PUB_CheckArpPktHeader(packet, ctx)) {
        ARP_PADS_BuildExcpPacket(ARP_EXCP_ERROR_PACKET, packet, code, ctx);
        ARP_EVENTLOG_PktCheck(ifnet->IfIndex, packet->uiSrcIp, packet->aucSrcMac, link->usPeVid, link->usCeVid,
                              ifnet->VrIndex, ctx);
        ARP_PADS_AddDiagInfo(ifnet->IfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ARP_DIAG_HEADER, ctx);
        return Drop(code, ARP_DROP_STAT_HEADER, packet, ifnet, ctx);
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckArpSrcMacAddr(packet, ifnet, ctx)) {
        RecordBadSender(code, packet, ifnet, link, ctx);
        ARP_PADS_AddDiagInfo(ifnet->IfIndex, packet->uiSrcIp, link->uiWorkIfIndex, ARP_DIAG_HEADER, ctx);
        return code;
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckArpSrcIPAddr(packet->uiSrcIp, ctx)) {
        if (packet->uiSrcIp == 0) {
            ARP_PADS_BuildExcpPacket(ARP_EXCP_ALL_ZERO_IP, packet, code, ctx);
        }
        return Drop(code, ARP_DROP_STAT_SOURCE_IP, packet, ifnet, ctx);
    }
    return 0;
}

uint32_t ARP_PKT_PUB_CheckArpSrcIPAddr(uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    constexpr uint8_t LOOPBACK = 127, MULTICAST = 224;
    const uint32_t first = ipAddr >> 24;
    if (first != 0) {
        return first != LOOPBACK && first < MULTICAST ? 0 : uint32_t{ARP_DROP_IP_INVALID};
    }
    return ipAddr == 0 && ARP_Common_IsUkt(ctx) ? 0 : uint32_t{ARP_DROP_IP_INVALID};
}

bool ARP_PKT_PUB_CheckVMacWithIf(const ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *)
{
    if (!ARP_VRRP_IsVMac(mac)) {
        return false;
    }
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        if (policy.policyType == ARP_POLICY_TYPE_VRRP && policy.mac == mac) {
            return true;
        }
    }
    return false;
}

bool ARP_PKT_PUB_CheckVIpAndVMacWithIf(const ARP_IFNET *ifnet, const ARP_MAC &mac, uint32_t ipAddr, ARP_COMP_CB *)
{
    const ARP_IF_POLICY *own = nullptr, *vrrp = nullptr;
    ARP_POLICY_GetAllMatchPolicyByIp(ifnet, ipAddr, &own, &vrrp);
    return vrrp && vrrp->mac == mac;
}

uint32_t ARP_PKT_PUB_MacValidateChk(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                    ARP_COMP_CB *ctx)
{
    if (!ifnet || !packet || !link) {
        return ARP_DROP_NULL;
    }
    const ARP_IFNET *governing = ARP_PKT_GetMacValidIfNet(ifnet, link, ctx);
    if (!governing) {
        return Drop(ARP_DROP_NO_MEMBER_PORT, ARP_DROP_STAT_OTHER, packet, ifnet, ctx);
    }
    if (packet->aucSrcMac != link->aucSrcMac) {
        const bool isFatal = IsCheckWanted(governing, ARP_MAC_VALID_SOURCE, ARP_VR_IsSrcMacCheckEnable, ctx);
        if (const uint32_t code = DealMismatch(isFatal, packet, ifnet, ctx)) {
            return code;
        }
    }
    if (packet->usOpCode == ARP_OP_REPLY && packet->aucDstMac != link->aucDstMac) {
        const bool isFatal = IsCheckWanted(governing, ARP_MAC_VALID_DESTINATION, ARP_VR_IsDstMacCheckEnable, ctx);
        return DealMismatch(isFatal, packet, ifnet, ctx);
    }
    return 0;
}

// ---- the interface

uint32_t ARP_PKT_PUB_CheckMbufInfo(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    if (!ifnet) {
        return ARP_DROP_NO_IF;
    }
    if (ARP_IFNET_IsInterworking(ifnet->ceLocal)) {
        return 0;
    }
    if (ARP_QINQ_IsPktDiscardForTrm(ifnet, ctx)) {
        return ARP_DROP_AUTH;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ARP_LINK_Domain(link), ctx);
    if (bd && ((bd->BdAttr & ARP_BD_L2_PROXY) || bd->uiFlag == 1)) {
        return 0;
    }
    const uint16_t vlanId = ARP_LINK_Vlan(link);
    if (ifnet->pvs.count == 0) {
        return ARP_PKT_PUB_DealUNSwitchToPort(ifnet, vlanId, ctx);
    }
    const ARP_PV_KEY port{link->uiIfIndex, vlanId};
    return ARP_PV_CheckPV(&port, ctx);
}

uint32_t ARP_PKT_PUB_CheckForVlanIF(ARP_IFNET *ifnet, ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet,
                                    ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VLANIF || !vlan) {
        return 0;
    }
    if (const uint32_t code = ARP_PKT_PUB_CheckArpPktType(packet, ctx)) {
        return Drop(code, ARP_DROP_STAT_OPCODE, packet, ifnet, ctx);
    }
    if (packet->uiSrcIp == 0) {
        return Drop(ARP_DROP_IP_INVALID, ARP_DROP_STAT_SOURCE_IP, packet, ifnet, ctx);
    }
    const bool isInspected = vlan->inspect && (vlan->inspect->daiEnable || vlan->inspect->eaiEnable);
    if (link->usCeVid != 0) {
        if (isInspected && !ARP_POLICY_IsIfIpAddr(ifnet, packet->uiDstIp, ctx)) {
            ARP_SNP_BCastTag2Pkt(vlan, packet, link, ctx);
        }
        if (!ARP_Common_IsUkt(ctx)) {
            return Drop(ARP_DROP_CE_VLAN, ARP_DROP_STAT_OTHER, packet, ifnet, ctx);
        }
    }
    if (ARP_DAI_CheckArpPkt(vlan, packet, link, ctx) != 0) {
        return Drop(ARP_DROP_INSPECTION, ARP_DROP_STAT_DAI, packet, ifnet, ctx);
    }
    const bool isDone =
        ARP_EVN_IsFromTunnel(vlan, link) || ARP_FRPLY_RcvArpPkt_WithRole(vlan, packet, ifnet, link, ctx);
    if (isInspected && !PassOnInspected(ifnet, vlan, isDone, packet, link, ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_EVN_ReceiveArpPkt(vlan, isDone || (vlan->inspect && vlan->inspect->eaiEnable), packet, link, ctx);
    return CheckMemberPort(vlan, link, ctx);
}

uint32_t ARP_PKT_PUB_CheckForBdBindVlan(ARP_IFNET *, ARP_VLAN_NODE *vlan, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (link->ucBridgeType != ARP_LINK_KIND_BD || !vlan) {
        return 0;
    }
    const ARP_PV_KEY port{link->uiWorkIfIndex, link->usPeVid};
    if (!ARP_PV_GetPV(&port, ctx)) {
        return 0;
    }
    return vlan->bdId == link->uiVlanOrBdId ? ARP_PV_CheckPV(&port, ctx) : uint32_t{ARP_DROP_VLAN_NOT_BOUND};
}

uint32_t ARP_PKT_PUB_CheckArpBdVni(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const bool isTunnel4 = link->ucTunnelType == ARP_TUNNEL_IPV4 || link->ucTunnelType == ARP_TUNNEL_VXLAN;
    if (link->ucBridgeType != ARP_LINK_KIND_BD || (!isTunnel4 && link->ucTunnelType != ARP_TUNNEL_VXLAN6)) {
        return 0;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(link->uiVrId, link->uiVlanOrBdId, ctx);
    if (!bd || bd->VniId == 0 || bd->VniId != link->uiTulEncapId) {
        return ARP_DROP_VNI;
    }
    if (isTunnel4 && ARP_NVO3_VNI_IsExistVtepSrc(link->uiVrId, bd->VniId, ctx) &&
        link->uiTnlSrcIp != ARP_BD_GetLocalVtepIPv4(bd, ctx)) {
        return ARP_DROP_VTEP;
    }
    return ARP_VXLAN_CheckVxlanVniForPkt(link, ctx) ? 0 : uint32_t{ARP_DROP_NO_TUNNEL};
}

uint32_t ARP_PKT_PUB_L3_CheckEthDstMac(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                       ARP_COMP_CB *ctx)
{
    const ARP_MAC &mac = link->aucDstMac;
    if (mac == ARP_MAC_BROADCAST || mac == ifnet->MacAddr || ARP_PKT_PUB_CheckVMacWithIf(ifnet, mac, ctx) ||
        ARP_VR_IsLooseLearnEnable(ifnet->VrIndex, ctx)) {
        return 0;
    }
    if (!ARP_PKT_PUB_IsNeedPeerProxy(ifnet, packet, ctx) || !ARP_DFS_CheckIsPeerVifMac(ifnet, mac, ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_Debug_ProcessText(ifnet, packet->uiDstIp, "DFS_PeerInfo", ctx, "The packet dst mac match peer mac, ifIndex=%u",
                          ifnet->IfIndex);
    return 0;
}

bool ARP_PKT_PUB_IsNeedPeerProxy(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    constexpr const char *TAG = "ARP_PKT";
    if (packet->usOpCode != ARP_OP_REQUEST) {
        return true;
    }
    if (ifnet->ArpProxyFlag != 0) {
        ARP_Debug_ProcessText(ifnet, packet->uiDstIp, TAG, ctx, "The proxy is mutually exclusive with m-lag peer proc");
        return false;
    }
    if (ifnet->IfPhyType != ARP_IF_VBDIF) {
        return true;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx);
    if (!bd) {
        ARP_Debug_ProcessText(ifnet, packet->uiDstIp, TAG, ctx, "BD isn't exist, BD:%u", ifnet->IfVlanID);
        return false;
    }
    if (bd->BdAttr & ARP_BD_GATEWAY_PROXY) {
        ARP_Debug_ProcessText(ifnet, packet->uiDstIp, TAG, ctx,
                              "The BD GW-Proxy is mutually exclusive with m-lag peer proc");
        return false;
    }
    return true;
}

// ---- the sender's address

uint32_t ARP_PKT_PUB_L3_CheckSrcIPAddr(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                       ARP_COMP_CB *ctx)
{
    ARP_PKT_PUB_CheckDuplicateMac(ifnet, packet, link, ctx);
    if (const uint32_t code = ARP_PKT_PUB_L3_CheckIPAddrConflict(ifnet, packet, link, ctx)) {
        return code;
    }
    const uint32_t code = ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, packet->uiSrcIp, ctx);
    if (code == 0 || (code == ARP_DROP_NOT_SAME_NET && MaySpeakFromOutside(ifnet, packet, ctx))) {
        return ARP_PKT_PUB_CheckIpPool(ifnet, packet, link, ctx);
    }
    if (code == ARP_DROP_NOT_SAME_NET && !ifnet->IpUnnumber) {
        return Drop(code, ARP_DROP_STAT_SUBNET, packet, ifnet, ctx);
    }
    return code;
}

uint32_t ARP_PKT_PUB_Probe_CheckIPAddrConflict(ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet,
                                               ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (packet->uiSrcIp != 0 || packet->usOpCode != ARP_OP_REQUEST || ctx->spec->word[ARP_SPEC_PROBE_DEFENCE] == 0 ||
        (!ARP_POLICY_IsIfIpAddr(ifnet, packet->uiDstIp, ctx) &&
         !ARP_BAS_NAT_CheckDstIPIsIn(ifnet->VrIndex, ifnet->VrfIndex, packet->uiDstIp, ctx))) {
        return 0;
    }
    if (IsProbeAnswered(ifnet, vlan, packet, link, ctx)) {
        ARP_PKT_HDR claim = *packet;
        claim.uiSrcIp = packet->uiDstIp;  // what the host wants to call itself
        ARP_PROTOCOL_FUNC_IP_CONFLICT_Check(ifnet, &claim, link, ctx);
        constexpr uint32_t NOTHING_TO_LEARN = 1;
        ARP_PROTOCOL_PRI_ProcArpRequestPkt(ifnet, packet, link, NOTHING_TO_LEARN, ctx);
    }
    return ARP_DROP_IP_INVALID;
}

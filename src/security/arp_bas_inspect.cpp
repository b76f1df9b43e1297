#include "security/arp_bas_inspect.h"

#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "overlay/arp_bas_nvo3.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_user.h"
#include "security/domain_users.h"
#include "security/vlan_forwarding.h"

namespace {

using SubVlans = ARP_LIST_Each<&ARP_VLAN_NODE::superLink>;

bool IsEaiOn(const ARP_VLAN_NODE *vlan)
{
    return vlan->inspect && vlan->inspect->eaiEnable;
}

// ---- inspection

/// True when DHCP gave the sender this address, and it sits where it did then.
bool ARP_DAI_DynDhcpUsrChk(const ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY &key, ARP_COMP_CB *ctx)
{
    const ARP_USER_DYN_L2_USR *user = ARP_USER_FindDynL2Usr(key.vrId, key.vlanId, key.ipAddr, ctx);
    if (!user || user->inner.ceVid != 0 || user->inner.mappedVid != 0) {
        return false;
    }
    const ARP_USER_BINDING &bound = user->inner;
    if (bound.portIfIndex != 0 && bound.portIfIndex != key.portIfIndex &&
        ARP_INSPECT_IsItemCheckEn(vlan, ARP_INSPECT_PORT)) {
        return false;
    }
    return bound.mac == ARP_MAC_BROADCAST || bound.mac == key.mac || !ARP_INSPECT_IsItemCheckEn(vlan, ARP_INSPECT_MAC);
}

#define DEBUG_BD(bd, packet, ctx, ...)                                                        \
    (ARP_Debug_IsDgbOpen(nullptr, nullptr, bd, ARP_DEBUG_PROCESS, (bd)->VrId, ctx)            \
         ? ARP_Debug_Process(nullptr, nullptr, bd, (packet)->uiSrcIp, "ARP_DAI_BDDhcpUsrChk", \
                             ARP_Text<160>(__VA_ARGS__).text, (bd)->VrId, ctx)                \
         : void())

bool ARP_DAI_BDDhcpUsrChk(const ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    DEBUG_BD(bd, packet, ctx, "ARP_DAI_BDDhcpUsrChk BD = %u", bd->BdId);
    const ARP_USER_BD_USR *user = ARP_USER_GetBdUserNodeByIp(bd->VrId, bd->BdId, packet->uiSrcIp, ctx);
    if (!user) {
        return false;
    }
    if (user->mac != ARP_MAC_BROADCAST && user->mac != packet->aucSrcMac &&
        ARP_INSPECT_IsBDItemCheckEn(bd, ARP_INSPECT_MAC)) {
        DEBUG_BD(bd, packet, ctx,
                 "ARP_DAI_BDDhcpUsrChk ip failed, UsrMac = " ARP_MAC_FORMAT ", PktMac = " ARP_MAC_FORMAT,
                 ARP_MAC_BYTES(user->mac), ARP_MAC_BYTES(packet->aucSrcMac));
        return false;
    }
    const bool isSameTunnel = user->vni == link->uiTulEncapId && user->tunnelSrcIp == link->uiTnlSrcIp &&
                              user->tunnelDstIp == link->uiTnlDstIp;
    if (!isSameTunnel && ARP_INSPECT_IsBDItemCheckEn(bd, ARP_INSPECT_PORT)) {
        DEBUG_BD(bd, packet, ctx, "BDDAI check ip failed pktVni = 0x%x, usrVni = 0x%x, pktSip = 0x%x, usrSip = 0x%x",
                 link->uiTulEncapId, user->vni, link->uiTnlSrcIp, user->tunnelSrcIp);
        return false;
    }
    return true;
}

// ---- requests on their way to one port

/// Where a known user sits (0: anywhere). False when nobody knows the address.
bool FindPort(const ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t *port, ARP_COMP_CB *ctx)
{
    if (const ARP_USER_DYN_L2_USR *user = ARP_USER_FindDynL2Usr(vlan->VrId, vlan->VlanID, packet->uiDstIp, ctx)) {
        *port = user->outer.portIfIndex;
        return true;
    }
    const ARP_MAC &asked = packet->aucDstMac.IsZero() ? ARP_MAC_BROADCAST : packet->aucDstMac;  // zero: any MAC
    const ARP_USER_MATCH_KEY key{.vrId = vlan->VrId, .ipAddr = packet->uiDstIp, .mac = asked, .vlanId = vlan->VlanID};
    const ARP_USER_STA_USR *user = ARP_USER_MatchStaUsr(vlan, &key, ctx);
    *port = user ? user->id.portIfIndex : 0;
    return user != nullptr;
}

void ARP_EAI_ProcArpReqPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort, ARP_COMP_CB *ctx)
{
    uint32_t port = 0;
    if (!FindPort(vlan, packet, &port, ctx)) {
        ARP_SNP_ForwardArpPkt(vlan, packet, ARP_PORT_TRUSTED, inPort, ctx);
    } else if (port == 0) {
        ARP_SNP_BroadCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, packet, inPort, ARP_NO_FLOW, ctx);
    } else if (port != inPort) {
        ARP_SNP_UniCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, packet, inPort, port, ctx);
    }
}

/// While this lives, no received frame lends its addresses to what is sent: the packet is our own.
class OwnPacket {
public:
    explicit OwnPacket(ARP_COMP_CB *ctx) : link_(ctx->packet->current.link), received_(link_)
    {
        link_ = nullptr;
    }

    ~OwnPacket()
    {
        link_ = received_;
    }

    OwnPacket(const OwnPacket &) = delete;
    OwnPacket &operator=(const OwnPacket &) = delete;

private:
    ARP_LINK_INFO *&link_;
    ARP_LINK_INFO *const received_;
};

}  // namespace

bool ARP_INSPECT_IsPVTrust(uint32_t portIfIndex, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_PV_KEY key{portIfIndex, vlanId};
    const ARP_PV *pv = ARP_PV_GetPV(&key, ctx);
    const uint8_t roles = (pv ? pv->servType : 0) | ARP_IFNET_GetIfServerType(portIfIndex, ctx);
    return (roles & ARP_PORT_TRUSTED) != 0;
}

uint32_t ARP_DAI_CheckArpPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                             ARP_COMP_CB *ctx)
{
    const uint32_t port = link->uiWorkIfIndex;
    if (!vlan->inspect || !vlan->inspect->daiEnable || ARP_INSPECT_IsPVTrust(port, vlan->VlanID, ctx)) {
        return ARP_RESULT_OK;
    }
    const ARP_USER_MATCH_KEY key{.vrId = vlan->VrId,
                                 .ipAddr = packet->uiSrcIp,
                                 .mac = packet->aucSrcMac,
                                 .vlanId = vlan->VlanID,
                                 .portIfIndex = port};
    const bool isKnown = ARP_DAI_DynDhcpUsrChk(vlan, key, ctx) || ARP_USER_MatchStaUsr(vlan, &key, ctx);
    return isKnown ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_DAI_BD_CheckArpPkt(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (!bd || !packet || !link || bd->uiDaiEnable == 0) {
        return ARP_RESULT_OK;
    }
    return ARP_DAI_BDDhcpUsrChk(bd, packet, link, ctx) ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_DAI_BD_SendArpPkt(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (bd->uiDaiEnable != 0 && link->ucTunnelFlag == 1) {
        link->usLinkFlags |= ARP_LINK_INSPECTED;
        ARP_NVO3_BroadCastArpPkt(bd, packet, link->uiWorkIfIndex, link, ctx);
        link->usLinkFlags &= static_cast<uint16_t>(~ARP_LINK_INSPECTED);
    }
}

bool ARP_INSPECT_ForwardPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    // The hardware floods the packets of an EVN unless somebody wants to see them first.
    const bool isInspected = vlan->inspect && vlan->inspect->daiEnable;
    const bool isLeftToEvn = (vlan->VlanAttr & ARP_VLAN_EVN) && (!isInspected || ARP_EVN_PassesOn(vlan, packet, ctx));
    if (!IsEaiOn(vlan) && (isLeftToEvn || vlan->L2ProxyFlag != 0)) {
        return false;
    }
    ARP_EAI_PassOn(vlan, packet, link->uiWorkIfIndex, ctx);
    return true;
}

void ARP_EAI_PassOn(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort, ARP_COMP_CB *ctx)
{
    if (IsEaiOn(vlan) && packet->usOpCode == ARP_OP_REQUEST && !ARP_PKT_IsGratuitous(packet)) {
        ARP_EAI_ProcArpReqPkt(vlan, packet, inPort, ctx);
    } else {
        ARP_SNP_BroadCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, packet, inPort, ARP_NO_FLOW, ctx);
    }
}

uint32_t ARP_EAI_CheckSndPktFromVlanif(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                       ARP_COMP_CB *ctx)
{
    constexpr uint16_t USUAL_REASON = 6;
    constexpr uint32_t FROM_NO_PORT = 0;
    const ARP_VLAN_KEY key{static_cast<uint16_t>(ifnet->IfVlanID), ifnet->VrIndex};
    ARP_VLAN_NODE *vlan = ifnet->IfPhyType == ARP_IF_VLANIF ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    if (!vlan) {
        return ARP_RESULT_OK;
    }
    const OwnPacket own(ctx);
    if (IsEaiOn(vlan)) {
        link->uiWorkIfIndex = FROM_NO_PORT;
        ARP_EAI_ProcArpReqPkt(vlan, packet, FROM_NO_PORT, ctx);
        return ARP_RESULT_FAIL;
    }
    bool isSteered = false;
    for (ARP_VLAN_NODE &sub : SubVlans(vlan->subVlans)) {
        if (sub.VlanID != link->usOvValue && IsEaiOn(&sub)) {
            link->uiWorkIfIndex = FROM_NO_PORT;
            ARP_EAI_ProcArpReqPkt(&sub, packet, FROM_NO_PORT, ctx);
            isSteered = true;
        }
    }
    if (!isSteered) {
        return ARP_RESULT_OK;
    }
    for (const ARP_VLAN_NODE &sub : SubVlans(vlan->subVlans)) {
        if (sub.VlanID != link->usOvValue && !IsEaiOn(&sub)) {
            link->uiVlanOrBdId = sub.VlanID;
            link->usAnValue = USUAL_REASON;
            ARP_SH_TRANS_PUB_SendArpPacket(packet, link, ctx);
        }
    }
    return ARP_RESULT_FAIL;
}

void ARP_INSPECT_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *)
{
    if (vlan->inspect) {
        ARP_Free(vlan->inspect);
        vlan->DbgFlag = 0;
    }
}

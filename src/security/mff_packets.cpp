#include "security/mff_packets.h"

#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "security/vlan_forwarding.h"

namespace {

/// A packet of a VLAN, and what it tells of its sender.
struct Received {
    ARP_VLAN_NODE *vlan;
    const ARP_PKT_HDR *packet;
    ARP_USER_MATCH_KEY sender;
    ARP_COMP_CB *ctx;
};

/// Answers with a MAC, to the port that the request came from; in a frame from another one, if told.
void Answer(const Received &request, const ARP_MAC &mac, const ARP_MAC *from = nullptr)
{
    ARP_PKT_HDR reply;
    ARP_PKT_PUB_BuildReplyPkt(request.packet, &reply, mac);
    ARP_SNP_UniCastArpPkt(ARP_SNP_AS_TOLD, request.vlan, &reply, 0, request.sender.portIfIndex, request.ctx, from);
}

void PassToNetworkPorts(const Received &received)
{
    ARP_SNP_ForwardArpPkt(received.vlan, received.packet, ARP_PORT_MFF_NETWORK, received.sender.portIfIndex,
                          received.ctx);
}

void Flood(const Received &received)
{
    ARP_SNP_BroadCastArpPkt(ARP_SNP_AS_RECEIVED, received.vlan, received.packet, received.sender.portIfIndex,
                            ARP_NO_FLOW, received.ctx);
}

/// Tells the gateways where a host sits now.
void Announce(ARP_VLAN_NODE *vlan, uint32_t ipAddr, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    ARP_PKT_HDR announcement;
    ARP_PACKET_Build(&announcement, ARP_OP_REQUEST, ipAddr, ipAddr, {}, mac);
    ARP_MFF_SendToNetworkPorts(vlan, &announcement, ctx);
}

/// A gateway that has answered already, or null.
const ARP_MFF_GW *FindResolved(const ARP_VLAN_NODE *vlan, uint32_t ipAddr)
{
    const ARP_MFF_GW *gateway = ARP_MFF_FindGatewayInfo(vlan, ipAddr);
    return gateway && gateway->Ifindex != 0 ? gateway : nullptr;
}

uint32_t GatewayOf(const ARP_VLAN_NODE *vlan, const ARP_USER_DYN_L2_USR *user)
{
    return user && user->activeGateway ? user->activeGateway : vlan->mff->StaticGateway;
}

/// Whom a packet asks for: a user, or else a snooped host.
struct Target {
    const ARP_USER_DYN_L2_USR *user;
    const ARP_SNP_HOST *host;

    explicit Target(const Received &request)
        : user(ARP_USER_FindDynL2Usr(request.vlan->VrId, request.vlan->VlanID, request.packet->uiDstIp, request.ctx)),
          host(ARP_SNP_FindHostFor(request.vlan, ARP_SNP_MFF, request.packet->uiDstIp))
    {
    }

    uint32_t Port() const
    {
        return user ? user->outer.portIfIndex : host ? host->portIfIndex : 0;
    }

    /// Null while nobody knows it.
    const ARP_MAC *Mac() const
    {
        return user && user->outer.mac != ARP_MAC_BROADCAST ? &user->outer.mac : host ? &host->mac : nullptr;
    }
};

// ---- from the side of the gateways. No frame leaves for there from the MAC of somebody who sits there: switches on
// its way would send here what is for him.

/// Somebody asks for a gateway. One behind the same port answers itself.
void ProcRequestForGateway(const Received &request, const ARP_MFF_GW &gateway)
{
    if (gateway.Ifindex != 0 && gateway.Ifindex != request.sender.portIfIndex) {
        Answer(request, gateway.MacAddr);
    } else {
        PassToNetworkPorts(request);
    }
}

/// A gateway asks for a user.
void ProcGatewayRequest(const Received &request)
{
    const ARP_MFF_VLAN_DATA &data = *request.vlan->mff;
    const ARP_MAC *mac = data.UsrDetectTransEn ? nullptr : Target(request).Mac();
    if (mac) {
        Answer(request, *mac);
    } else if (data.UsrDetectTransEn || !data.LearnDynUsrDis) {
        Flood(request);
    }
}

/// Some other device behind a network port asks for one: it reaches users through their gateway too.
void ARP_MFF_ProcNetPortUserRequest(const Received &request)
{
    const Target target(request);
    const ARP_MAC *mac = target.Mac();
    const ARP_MFF_GW *gateway = mac ? FindResolved(request.vlan, GatewayOf(request.vlan, target.user)) : nullptr;
    if (gateway) {
        Answer(request, gateway->MacAddr, mac);
    } else if (target.user && !mac) {
        Flood(request);  // his answer tells it
    } else {
        PassToNetworkPorts(request);
    }
}

void ARP_MFF_NetPortArpPkt(const Received &received)
{
    const auto &[vlan, packet, sender, ctx] = received;
    if (ARP_SNP_HOST *host = ARP_SNP_FindHostFor(vlan, ARP_SNP_MFF, sender.ipAddr)) {
        ARP_SNP_DeleteHost(host, vlan, ctx);  // no user of this device any more
    }
    const ARP_MFF_GW *gateway = ARP_MFF_FindGatewayInfo(vlan, sender.ipAddr);
    const bool hasNewMac = gateway && gateway->MacAddr != sender.mac;
    if (hasNewMac || (gateway && gateway->Ifindex != sender.portIfIndex)) {
        ARP_MFF_RenewGatewayInfo(vlan, sender.ipAddr, sender.mac, sender.portIfIndex, ctx);
    }
    const bool isAnnouncement = ARP_PKT_IsGratuitous(packet);
    if (isAnnouncement && hasNewMac) {
        return;  // all have just heard it
    }
    if (isAnnouncement || packet->usOpCode != ARP_OP_REQUEST) {
        PassToNetworkPorts(received);
    } else if (const ARP_MFF_GW *asked = ARP_MFF_FindGatewayInfo(vlan, packet->uiDstIp)) {
        ProcRequestForGateway(received, *asked);
    } else if (gateway) {
        ProcGatewayRequest(received);
    } else {
        ARP_MFF_ProcNetPortUserRequest(received);
    }
}

// ---- from the side of the users

/// False for a sender that is no user of the VLAN; else the gateway that it goes through.
bool ARP_MFF_LearningUser(const Received &received, uint32_t *gatewayIp)
{
    const auto &[vlan, packet, sender, ctx] = received;
    if (ARP_MFF_FindGatewayInfo(vlan, sender.ipAddr)) {
        return false;
    }
    uint32_t inspection = 0;
    const ARP_USER_DYN_L2_USR *user = ARP_USER_InspectAndRenewUsr(vlan, &sender, &inspection, ctx);
    *gatewayIp = GatewayOf(vlan, user);
    if (!user) {
        return ARP_SNP_IsFor(vlan, ARP_SNP_MFF) ? ARP_SNP_AddHost(vlan, &sender, ctx) == 0
                                                : ARP_USER_MatchStaUsr(vlan, &sender, ctx) != nullptr;
    }
    if (inspection == ARP_USER_MAC_CHANGED) {
        Announce(vlan, user->ipAddr, user->outer.mac, ctx);
    }
    return inspection != ARP_USER_WRONG;
}

/// Whoever a user asks for, it hears the MAC of a gateway.
void ARP_MFF_ProcUserRequest(const Received &request, uint32_t gatewayIp)
{
    const auto &[vlan, packet, sender, ctx] = request;
    ARP_MFF_GW *asked = ARP_MFF_FindGatewayInfo(vlan, packet->uiDstIp);
    ARP_MFF_GW *gateway = asked ? asked : ARP_MFF_FindGatewayInfo(vlan, gatewayIp);
    if (!gateway) {
        return;
    }
    if (gateway->Ifindex == 0) {
        ARP_MFF_ProbeUnresolved(vlan, gateway, sender.ipAddr, sender.mac, ctx);
        return;
    }
    const bool hearEachOther = !asked && Target(request).Port() == sender.portIfIndex &&
                               !(ARP_IFNET_GetIfServerType(sender.portIfIndex, ctx) & ARP_PORT_MFF_ISOLATED);
    if (!hearEachOther) {
        Answer(request, gateway->MacAddr);
    }
}

void ARP_MFF_UserPortArpPkt(const Received &received)
{
    const auto &[vlan, packet, sender, ctx] = received;
    uint32_t gatewayIp = 0;
    if (!ARP_MFF_LearningUser(received, &gatewayIp) || ARP_PKT_IsGratuitous(packet)) {
        return;
    }
    if (packet->usOpCode == ARP_OP_REQUEST) {
        ARP_MFF_ProcUserRequest(received, gatewayIp);
        return;
    }
    const ARP_MFF_GW *gateway = FindResolved(vlan, packet->uiDstIp);
    if (gateway && vlan->mff->UsrDetectTransEn) {
        ARP_SNP_UniCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, packet, sender.portIfIndex, gateway->Ifindex, ctx);
    }
}

}  // namespace

void ARP_MFF_ReceiveArpPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (!vlan->mff) {
        return;
    }
    const uint32_t port = link->uiWorkIfIndex;
    const Received received = {vlan,
                               packet,
                               {.vrId = vlan->VrId,
                                .ipAddr = packet->uiSrcIp,
                                .mac = packet->aucSrcMac,
                                .vlanId = vlan->VlanID,
                                .portIfIndex = port},
                               ctx};
    if (ARP_IFNET_GetIfServerType(port, ctx) & ARP_PORT_MFF_NETWORK) {
        ARP_MFF_NetPortArpPkt(received);
    } else {
        ARP_MFF_UserPortArpPkt(received);
    }
}

void ARP_MFF_ProcUserRenew(ARP_VLAN_NODE *vlan, const ARP_SNP_HOST *host, ARP_COMP_CB *ctx)
{
    if (ARP_SNP_IsFor(vlan, ARP_SNP_MFF)) {
        Announce(vlan, host->ipAddr, host->mac, ctx);
    }
}

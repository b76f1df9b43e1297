#include "security/arp_bas_fastreply.h"

#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"
#include "security/vlan_forwarding.h"
#include "table/arp_bas_policy.h"

namespace {

constexpr uint32_t MAX_HOSTS = 0x20000, MAX_HOSTS_IN_VLAN = 2000;
constexpr uint16_t DEFAULT_AGING = 900;  // seconds

bool IsOn(const ARP_VLAN_NODE *vlan)
{
    return vlan->fastReply && vlan->fastReply->enable == 1;
}

void Lower(uint32_t &count)
{
    count -= count != 0;
}

void Answer(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *request, const ARP_MAC &mac, uint32_t port, ARP_COMP_CB *ctx)
{
    ARP_PKT_HDR reply;
    ARP_PKT_PUB_BuildReplyPkt(request, &reply, mac);
    ARP_SNP_UniCastArpPkt(ARP_SNP_AS_TOLD, vlan, &reply, 0, port, ctx);
}

/// True when nobody else has to hear the request: it was answered, or the target heard it itself.
bool ARP_FRPLY_ReplyUser(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *request, uint32_t port, ARP_COMP_CB *ctx)
{
    uint32_t targetPort;
    ARP_MAC mac;
    if (const ARP_USER_DYN_L2_USR *user = ARP_USER_FindDynL2Usr(vlan->VrId, vlan->VlanID, request->uiDstIp, ctx)) {
        targetPort = user->outer.portIfIndex;
        mac = user->outer.mac;
    } else {
        const ARP_SNP_HOST *host = ARP_SNP_FindHostFor(vlan, ARP_SNP_FAST_REPLY, request->uiDstIp);
        if (!host || host->conflict) {
            return false;
        }
        targetPort = host->portIfIndex;
        mac = host->mac;
    }
    if (targetPort == port && !(ARP_IFNET_GetIfServerType(port, ctx) & ARP_PORT_FAST_REPLY)) {
        return true;
    }
    if (mac == ARP_MAC_BROADCAST) {
        return false;
    }
    Answer(vlan, request, mac, port, ctx);
    return true;
}

enum SENDER {
    WRONG,      // pretends to be a user
    UNTRUSTED,  // or only just known where it sits: nothing is answered to it
    NEW,
    KNOWN,
};

SENDER LearnSender(ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY &key, ARP_COMP_CB *ctx)
{
    uint32_t inspection = 0;
    if (ARP_USER_InspectAndRenewUsr(vlan, &key, &inspection, ctx)) {
        return inspection == ARP_USER_WRONG ? WRONG : inspection == ARP_USER_UNCHANGED ? KNOWN : UNTRUSTED;
    }
    if (!ARP_SNP_IsFor(vlan, ARP_SNP_FAST_REPLY)) {
        return NEW;
    }
    const bool wasThere = ARP_SNP_FindHost(vlan, key.ipAddr, ctx) != nullptr;
    return ARP_SNP_AddHost(vlan, &key, ctx) != 0 ? UNTRUSTED : wasThere ? KNOWN : NEW;
}

/// Answers a request that went to all for one of the VLAN's users; false when somebody else has to.
bool ARP_FRPLY_Reply_WithRole(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *request, const ARP_LINK_INFO *link,
                              ARP_COMP_CB *ctx)
{
    const ARP_USER_DYN_L2_USR *user = ARP_USER_FindDynL2Usr(vlan->VrId, vlan->VlanID, request->uiDstIp, ctx);
    if (!user || user->outer.mac == ARP_MAC_BROADCAST) {
        return false;
    }
    if (request->uiSrcIp == 0) {  // somebody wants the address: all hear that it is taken
        ARP_PKT_HDR announcement;
        ARP_PACKET_Build(&announcement, ARP_OP_REQUEST, user->ipAddr, user->ipAddr, {}, user->outer.mac);
        ARP_SNP_BroadCastArpPkt(ARP_SNP_AS_TOLD, vlan, &announcement, 0, link->uiFlowId, ctx);
        return true;
    }
    if (link->aucDstMac != ARP_MAC_BROADCAST && !link->aucDstMac.IsZero()) {
        return false;
    }
    Answer(vlan, request, user->outer.mac, link->uiWorkIfIndex, ctx);
    return true;
}

/// By the roles that access networks give their packets; false leaves the packet to others.
bool ARP_FRPLY_ProcArpPkt_WithRole(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, ARP_IFNET *ifnet,
                                   const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    constexpr uint8_t FIRST_ROLE = 1, ANSWERED_ROLE = 2;
    constexpr uint8_t FLOODED = 5, ANSWERED = 4;  // why it is sent
    const bool isAnnouncement = ARP_PKT_IsGratuitous(packet);
    if (link->ucNetworkRole != ANSWERED_ROLE && !(link->ucNetworkRole == FIRST_ROLE && isAnnouncement)) {
        return false;
    }
    const bool isQuestion = packet->usOpCode == ARP_OP_REQUEST && !isAnnouncement;
    if (isQuestion && ifnet && ARP_IFNET_IsUp(ifnet, ctx) && ARP_POLICY_IsIfIpAddr(ifnet, packet->uiDstIp, ctx)) {
        return false;  // the interface answers for itself, or another device that shares its address
    }
    uint8_t &reason = ctx->packet->forwardReason;
    reason = ANSWERED;
    if (!isQuestion || !ARP_FRPLY_Reply_WithRole(vlan, packet, link, ctx)) {
        reason = FLOODED;
        ARP_SNP_BroadCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, packet, link->uiWorkIfIndex, link->uiFlowId, ctx);
    }
    reason = 0;
    return true;
}

}  // namespace

uint32_t ARP_FRPLY_Enable(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_VLAN_NODE *vlan = ARP_VLAN_AddVlanByAttr(key, ARP_VLAN_FAST_REPLY, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    if (vlan->fastReply) {
        return 0;
    }
    vlan->fastReply = ARP_New<ARP_FRPLY_VLAN_DATA>(ARP_MEM_SECURITY, ctx);
    if (!vlan->fastReply) {
        return ARP_RESULT_FAIL;
    }
    *vlan->fastReply = {.enable = 1, .LearnDynUsrDis = 0, .agingTime = DEFAULT_AGING, .maxHosts = MAX_HOSTS_IN_VLAN};
    ARP_USER_IterVlanUsrToProc(vlan, ARP_FRPLY_LoadStaticUser, ctx);
    return 0;
}

void ARP_FRPLY_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (vlan->fastReply) {
        ARP_USER_IterVlanUsrToProc(vlan, ARP_FRPLY_UnLoadStaticUser, ctx);
        ARP_SNP_Disable(vlan, ARP_SNP_FAST_REPLY, ctx);
        vlan->DbgFlag = 0;
        ARP_Free(vlan->fastReply);
    }
}

void ARP_FRPLY_SetAgingTime(ARP_VLAN_NODE *vlan, uint16_t seconds)
{
    vlan->fastReply->agingTime = seconds;
    ARP_SNP_SetAgingTime(vlan, ARP_SNP_FAST_REPLY, seconds);
}

void ARP_FRPLY_LearnDynUser_Enable(ARP_VLAN_NODE *vlan, uint32_t disabled, ARP_COMP_CB *ctx)
{
    vlan->fastReply->LearnDynUsrDis = disabled != 0;
    if (disabled) {
        ARP_SNP_Disable(vlan, ARP_SNP_FAST_REPLY, ctx);
    } else {
        ARP_SNP_Enable(vlan, ARP_SNP_FAST_REPLY, vlan->fastReply->agingTime, true, ctx);
    }
}

void ARP_FRPLY_SetMaxUser(ARP_VLAN_NODE *vlan, uint32_t maximum)
{
    vlan->fastReply->maxHosts = maximum ? maximum : MAX_HOSTS_IN_VLAN;
}

void ARP_FRPLY_LoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    ARP_SNP_DeleteHostByIp(vlan, user->ipAddr, ctx);
    ctx->fastReply->dhcpUsers += IsOn(vlan);
}

void ARP_FRPLY_UnLoadStaticUser(ARP_USER_DYN_L2_USR *, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    if (IsOn(vlan)) {
        Lower(ctx->fastReply->dhcpUsers);
    }
}

bool ARP_FRPLY_CanAddSnpUser(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    const ARP_FRPLY_BLOCK &all = *ctx->fastReply;
    const bool isFull =
        ARP_SNP_IsFor(vlan, ARP_SNP_FAST_REPLY) &&
        (all.snoopedHosts + all.dhcpUsers >= MAX_HOSTS || vlan->snooping->hostCount >= vlan->fastReply->maxHosts);
    return !isFull;
}

void ARP_FRPLY_ReceiveArpPkt(ARP_VLAN_NODE *vlan, bool isDone, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                             ARP_COMP_CB *ctx)
{
    if (!vlan->fastReply) {
        return;
    }
    const uint32_t port = link->uiWorkIfIndex;
    const SENDER sender = LearnSender(vlan,
                                      {.vrId = vlan->VrId,
                                       .ipAddr = packet->uiSrcIp,
                                       .mac = packet->aucSrcMac,
                                       .vlanId = vlan->VlanID,
                                       .portIfIndex = port},
                                      ctx);
    const bool isAnnouncement = ARP_PKT_IsGratuitous(packet);
    if (isDone || sender == WRONG || (sender == KNOWN && isAnnouncement)) {
        return;
    }
    const bool isQuestion = packet->usOpCode == ARP_OP_REQUEST && !isAnnouncement;
    const bool isHandled = isQuestion && sender >= NEW && ARP_FRPLY_ReplyUser(vlan, packet, port, ctx);
    if (!isHandled || sender == NEW) {  // the others have yet to hear of a new one
        ARP_SNP_BroadCastArpPkt(ARP_SNP_AS_RECEIVED, vlan, packet, port, link->uiFlowId, ctx);
    }
}

bool ARP_FRPLY_RcvArpPkt_WithRole(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_LINK_INFO *link,
                                  ARP_COMP_CB *ctx)
{
    return vlan->L2ProxyFlag != 0 && ARP_FRPLY_ProcArpPkt_WithRole(vlan, packet, ifnet, link, ctx);
}

#include "diagnostics/debug_access.h"

#include "access/arp_bras_if.h"
#include "access/arp_bras_partner.h"
#include "access/arp_bras_user.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/tree.h"
#include "protocol/arp_bas_packet.h"
#include "ssp.h"
#include "table/arp_bas_vr.h"

namespace {

/// What a text tells beside the event.
enum Told : uint8_t { PLAIN, INTERFACE, USER };

/// All there is to know of an event.
struct ARP_BRAS_DEBUG_INFO {
    uint32_t code;     // ARP_BRAS_DEBUG_CODE
    uint8_t ifStat;    // what it counts as on the interface, ARP_BRAS_IF_STAT
    uint8_t userStat;  // and for the user, ARP_BRAS_USER_STAT
    Told told;
    const char *text;
};

constexpr uint8_t NO_IF = ARP_BAS_STAT_COUNT, NO_USER = ARP_USER_STAT_COUNT;

constexpr ARP_BRAS_DEBUG_INFO g_astArpBrasDebugInfo[] = {
    {ARP_BRAS_UNKNOWN_MSG, NO_IF, NO_USER, PLAIN, "Receive unknown msg."},
    {ARP_BRAS_ADD_USER_IF, NO_IF, NO_USER, INTERFACE, "Receive add bas-if. ifIndex = %u"},
    {ARP_BRAS_ADD_USER_IF_UPDATE, NO_IF, NO_USER, INTERFACE, "Receive add bas-if but update. ifIndex = %u"},
    {ARP_BRAS_ADD_USER_IF_ADD, NO_IF, NO_USER, INTERFACE, "Receive add bas-if and add. ifIndex = %u"},
    {ARP_BRAS_ADD_USER_IF_NO_MEMORY, NO_IF, NO_USER, INTERFACE, "Receive add bas-if and no memory. ifIndex = %u"},
    {ARP_BRAS_DEL_USER_IF, NO_IF, NO_USER, INTERFACE, "Receive delete bas-if. ifIndex = %u"},
    {ARP_BRAS_DEL_USER_IF_NOT_EXIST, NO_IF, NO_USER, INTERFACE, "Receive delete bas-if but not exist. ifIndex = %u"},
    {ARP_BRAS_ADD_GROUP, NO_IF, NO_USER, PLAIN, "Receive add bas-group."},
    {ARP_BRAS_ADD_GROUP_UPDATE, NO_IF, NO_USER, PLAIN, "Receive add bas-group but update."},
    {ARP_BRAS_ADD_GROUP_ADD, NO_IF, NO_USER, PLAIN, "Receive add bas-group and add."},
    {ARP_BRAS_ADD_GROUP_NO_MEMORY, NO_IF, NO_USER, PLAIN, "Receive add bas-group and no memory."},
    {ARP_BRAS_DEL_GROUP, NO_IF, NO_USER, PLAIN, "Receive delete bas-group."},
    {ARP_BRAS_DEL_GROUP_NOT_EXIST, NO_IF, NO_USER, PLAIN, "Receive delete bas-group but not exist."},
    {ARP_BRAS_ADD_USER, NO_IF, NO_USER, USER, "Receive add bas-user. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_ADD_USER_UPDATE, NO_IF, NO_USER, USER,
     "Receive add bas-user but update. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_ADD_USER_ADD, NO_IF, NO_USER, USER,
     "Receive add bas-user and add. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_ADD_USER_BAS_NOT_EXIST, NO_IF, NO_USER, USER,
     "Receive add bas-user and bas not exist. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_ADD_USER_NO_MEMORY, NO_IF, NO_USER, USER,
     "Receive add bas-user and no memory. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_DEL_USER, NO_IF, NO_USER, USER, "Receive delete bas-user. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_DEL_USER_NOT_EXIST, NO_IF, NO_USER, USER,
     "Receive delete bas-user but not exist. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_DEL_USER_BAS_NOT_EXIST, NO_IF, NO_USER, USER,
     "Receive delete bas-user bas not exist. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_DEL_USER_BYIF, NO_IF, NO_USER, PLAIN, "Receive delete bas-user by bas-if."},
    {ARP_BRAS_DEL_USER_BYIF_NOT_EXIST, NO_IF, NO_USER, PLAIN, "Receive delete bas-user by bas-if but not exist."},
    {ARP_BRAS_CLEAR_USER_COUNT, NO_IF, NO_USER, USER,
     "Receive clear user detect count. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_CLEAR_USER_COUNT_NOT_EXIST, NO_IF, NO_USER, USER,
     "Receive clear user detect count but not exist. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_RCV_NOT_BAS_PKT, NO_IF, NO_USER, PLAIN, "Receive Packet From none-bas if."},
    {ARP_BRAS_RCV_CHECK_FAIL, ARP_BAS_CHECK_FAIL, NO_USER, PLAIN, "Receive Packet check fail."},
    {ARP_BRAS_RCV_CHECK_HEAD_ERR, ARP_BAS_CHECK_HEAD_ERR, NO_USER, PLAIN, "Receive Packet check head fail."},
    {ARP_BRAS_RCV_CHECK_SRC_IP_ERR, ARP_BAS_CHECK_SRC_IP_ERR, NO_USER, PLAIN, "Receive Packet check source IP fail."},
    {ARP_BRAS_RCV_CHECK_SRC_DST_IP_SAME, ARP_BAS_CHECK_SRC_DST_IP_SAME, NO_USER, PLAIN,
     "Receive Packet source and dest IP same."},
    {ARP_BRAS_RCV_CHECK_SRC_MAC_ERR, ARP_BAS_CHECK_SRC_MAC_ERR, NO_USER, PLAIN,
     "Receive Packet check source MAC fail."},
    {ARP_BRAS_RCV_CHECK_SRC_GW_MAC_SAME, ARP_BAS_CHECK_SRC_GW_MAC_SAME, NO_USER, PLAIN,
     "Receive Packet source and gateway MAC same."},
    {ARP_BRAS_RCV_SRC_USER_NOT_EXIST, ARP_BAS_SRC_USER_NOT_EXIST, NO_USER, PLAIN,
     "Receive Packet source user not exist."},
    {ARP_BRAS_RCV_REPLY_NOT_PROXY, NO_IF, ARP_USER_RCV_REPLY_NOT_PROXY, PLAIN,
     "Receive Packet arp reply need not proxy."},
    {ARP_BRAS_RCV_CAN_NOT_PROXY, NO_IF, ARP_USER_RCV_CAN_NOT_PROXY, PLAIN, "Receive Packet can not proxy."},
    {ARP_BRAS_CAN_PROXY_REQ_GWIP, NO_IF, ARP_USER_CAN_PROXY_REQ_GWIP, PLAIN,
     "Receive Packet can proxy for request gateway IP"},
    {ARP_BRAS_CAN_NOT_PROXY_BAS_NOT_EXIST, NO_IF, ARP_USER_CAN_NOT_PROXY_BAS_NOT_EXIST, USER,
     "Receive Packet can not proxy for bas not exist. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_CAN_NOT_PROXY_DST_USER_NOT_EXIST, NO_IF, ARP_USER_CAN_NOT_PROXY_DST_USER_NOT_EXIST, USER,
     "Receive Packet can not proxy for dest user not exist. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_CAN_PROXY_IN_SAME_SUBNET, NO_IF, ARP_USER_CAN_PROXY_IN_SAME_SUBNET, USER,
     "Receive Packet can proxy for in same subnet. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_SEND_CREATE_MBUF_FAIL, NO_IF, NO_USER, PLAIN, "Send Packet create mbuf fail."},
    {ARP_BRAS_SEND_GET_PIPE_FAIL, NO_IF, NO_USER, PLAIN, "Send Packet get pipe fail."},
    {ARP_BRAS_SEND_MBUF_NOTOKEN, NO_IF, NO_USER, PLAIN, "Send Packet no token fail."},
    {ARP_BRAS_SEND_MBUF_SENDFAIL, NO_IF, NO_USER, PLAIN, "Send Packet send mbuf fail."},
    {ARP_BRAS_DETECT_FAIL_REACH_MAX, NO_IF, ARP_USER_DETECT_FAIL_REACH_MAX, USER,
     "User detect fail times reach max. userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_DETECT_TO_SEND_REQUEST, NO_IF, ARP_USER_DETECT_TO_SEND_REQUEST, USER,
     "User detect timeout send arp request.userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_DETECT_NOT_NEED_RCV_PKT, NO_IF, ARP_USER_DETECT_NOT_NEED_RCV_PKT, USER,
     "User need not detect for receive arp packet.userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_DETECT_NOT_NEED_SLOW_DETECT, NO_IF, ARP_USER_DETECT_NOT_NEED_SLOW_DETECT, USER,
     "User need not detect for CPU overload.userIp = 0x%x, vrId = %u, vrfIndex = %u"},
    {ARP_BRAS_RCV_SRC_USER_MAC_DIFFER, ARP_BAS_SRC_USER_MAC_DIFFER, ARP_USER_RCV_PKT_SOURCE_MAC_USER_DIFFER, USER,
     "Rcv Packet check src MAC and user MAC differ.userIp = 0x%x, vrId = %u, vrfIndex = %u"},
};

const ARP_BRAS_DEBUG_INFO *FindInfo(uint32_t code)
{
    for (const ARP_BRAS_DEBUG_INFO &row : g_astArpBrasDebugInfo) {
        if (row.code == code) {
            return &row;
        }
    }
    return nullptr;
}

bool ARP_Debug_IsBrasDbgOpen(const ARP_BRAS_USER_IF &userIf, uint32_t kinds, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (!((ctx->debug->openKinds | userIf.DbgFlag) & kinds)) {
        return false;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    return vr && ((vr->debug.DbgFlag | userIf.DbgFlag) & kinds);
}

void Set(ARP_BRAS_USER_IF &userIf, uint32_t kinds, uint32_t undo, uint32_t ipAddr, uint32_t filter)
{
    userIf.DbgFlag = static_cast<uint8_t>(undo ? userIf.DbgFlag & ~kinds : userIf.DbgFlag | kinds);
    if (kinds & ARP_DEBUG_PACKET) {
        userIf.IpFlag = undo ? 0 : static_cast<uint8_t>(filter);
        userIf.IpAddr = undo ? 0 : ipAddr;
    }
}

ARP_Text<256> BuildText(const ARP_BRAS_DEBUG_INFO &row, const ARP_BRAS_USER_IF &userIf, const ARP_BRAS_USER *user)
{
    switch (row.told) {
    case INTERFACE:
        return ARP_Text<256>(row.text, userIf.uiIfIndex);
    case USER: {
        const ARP_BRAS_USER_KEY key = user ? user->key : ARP_BRAS_USER_KEY{};
        return ARP_Text<256>(row.text, key.uiUserIpAddr, key.uiVrIndex, key.uiVrfIndex);
    }
    default:
        return ARP_Text<256>("%s", row.text);
    }
}

void ARP_Debug_Bras_Event(uint32_t vrId, const ARP_BRAS_USER_IF &userIf, const char *text, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SWITCH = 0x08590020, EVENT = 0x859BC006;
    const ARP_Text<256> filter("pid=%u & interface=%u & ip=ALL & vlan=%u & bd=%u", ctx->CompPid, userIf.uiIfIndex, 0,
                               0);
    SSP_Debug(ctx->CompCid, SWITCH, filter.text, EVENT, "%s%_VSID", text, vrId);
}

}  // namespace

void ARP_Debug_Bras_Out(uint32_t code, ARP_BRAS_USER_IF *userIf, ARP_BRAS_USER *user, ARP_COMP_CB *ctx)
{
    const ARP_BRAS_DEBUG_INFO *row = FindInfo(code);
    if (!row) {
        return;
    }
    ctx->bras->stat[code - ARP_BRAS_UNKNOWN_MSG]++;
    if (userIf && row->ifStat != NO_IF) {
        userIf->stat[row->ifStat]++;
    }
    if (user && row->userStat != NO_USER) {
        user->stat[row->userStat]++;
    }
    const uint32_t vrId = row->told == USER && user ? user->key.uiVrIndex : 0;
    if (userIf && ARP_Debug_IsBrasDbgOpen(*userIf, ARP_DEBUG_EVENT, vrId, ctx)) {
        ARP_Debug_Bras_Event(vrId, *userIf, BuildText(*row, *userIf, user).text, ctx);
    }
}

void ARP_Debug_Bras_Packet(uint32_t vrId, const ARP_BRAS_USER_IF *userIf, uint32_t direction, const ARP_PKT_HDR *packet,
                           ARP_COMP_CB *ctx)
{
    if (!userIf || !ARP_Debug_IsBrasDbgOpen(*userIf, ARP_DEBUG_PACKET, vrId, ctx)) {
        return;
    }
    if (userIf->IpFlag == 1 && packet->uiSrcIp != userIf->IpAddr && packet->uiDstIp != userIf->IpAddr) {
        return;
    }
    const ARP_Text<256> filter("pid=%u & interface=%u & ip=%u & vlan=%u & bd=%u", ctx->CompPid, userIf->uiIfIndex, 0, 0,
                               0);
    ARP_Debug_Packet_Out(vrId, direction, packet, filter.text, ctx);
}

void ARP_Debug_Bras_SetDbg(uint32_t ifIndex, uint32_t kinds, uint32_t undo, uint32_t ipAddr, uint32_t filter,
                           ARP_COMP_CB *ctx)
{
    if (ARP_BRAS_USER_IF *userIf = ARP_BRAS_FindUserIf(ifIndex, ctx)) {
        Set(*userIf, kinds, undo, ipAddr, filter);
    }
}

void ARP_Debug_Bras_ClearDbg(uint32_t kinds, ARP_COMP_CB *ctx)
{
    for (ARP_BRAS_USER_IF &userIf : ARP_RBT_Each<&ARP_BRAS_USER_IF::node>(ctx->bras->userIfs)) {
        Set(userIf, kinds, 1, 0, 0);
    }
}

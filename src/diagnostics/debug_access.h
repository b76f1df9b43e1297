#pragma once

// Events of access users: their texts, their counters, and their debug lines.

#include "context.h"

struct ARP_BRAS_USER;
struct ARP_BRAS_USER_IF;
struct ARP_PKT_HDR;

/// Events of access users. Each has its text and counters in the table of this module.
enum ARP_BRAS_DEBUG_CODE : uint32_t {
    ARP_BRAS_UNKNOWN_MSG = 0x150001,
    ARP_BRAS_ADD_USER_IF = 0x150002,
    ARP_BRAS_ADD_USER_IF_UPDATE = 0x150003,
    ARP_BRAS_ADD_USER_IF_ADD = 0x150004,
    ARP_BRAS_ADD_USER_IF_NO_MEMORY = 0x150005,
    ARP_BRAS_DEL_USER_IF = 0x150006,
    ARP_BRAS_DEL_USER_IF_NOT_EXIST = 0x150007,
    ARP_BRAS_ADD_GROUP = 0x150008,
    ARP_BRAS_ADD_GROUP_UPDATE = 0x150009,
    ARP_BRAS_ADD_GROUP_ADD = 0x15000A,
    ARP_BRAS_ADD_GROUP_NO_MEMORY = 0x15000B,
    ARP_BRAS_DEL_GROUP = 0x15000C,
    ARP_BRAS_DEL_GROUP_NOT_EXIST = 0x15000D,
    ARP_BRAS_ADD_USER = 0x15000E,
    ARP_BRAS_ADD_USER_UPDATE = 0x15000F,
    ARP_BRAS_ADD_USER_ADD = 0x150010,
    ARP_BRAS_ADD_USER_BAS_NOT_EXIST = 0x150011,
    ARP_BRAS_ADD_USER_NO_MEMORY = 0x150012,
    ARP_BRAS_DEL_USER = 0x150013,
    ARP_BRAS_DEL_USER_NOT_EXIST = 0x150014,
    ARP_BRAS_DEL_USER_BAS_NOT_EXIST = 0x150015,
    ARP_BRAS_DEL_USER_BYIF = 0x150016,
    ARP_BRAS_DEL_USER_BYIF_NOT_EXIST = 0x150017,
    ARP_BRAS_CLEAR_USER_COUNT = 0x150018,
    ARP_BRAS_CLEAR_USER_COUNT_NOT_EXIST = 0x150019,
    ARP_BRAS_RCV_NOT_BAS_PKT = 0x15001A,
    ARP_BRAS_RCV_CHECK_FAIL = 0x15001B,
    ARP_BRAS_RCV_CHECK_HEAD_ERR = 0x15001C,
    ARP_BRAS_RCV_CHECK_SRC_IP_ERR = 0x15001D,
    ARP_BRAS_RCV_CHECK_SRC_DST_IP_SAME = 0x15001E,
    ARP_BRAS_RCV_CHECK_SRC_MAC_ERR = 0x15001F,
    ARP_BRAS_RCV_CHECK_SRC_GW_MAC_SAME = 0x150020,
    ARP_BRAS_RCV_SRC_USER_NOT_EXIST = 0x150021,
    ARP_BRAS_RCV_REPLY_NOT_PROXY = 0x150022,
    ARP_BRAS_RCV_CAN_NOT_PROXY = 0x150023,
    ARP_BRAS_CAN_PROXY_REQ_GWIP = 0x150024,
    ARP_BRAS_CAN_NOT_PROXY_BAS_NOT_EXIST = 0x150025,
    ARP_BRAS_CAN_NOT_PROXY_DST_USER_NOT_EXIST = 0x150026,
    ARP_BRAS_CAN_PROXY_IN_SAME_SUBNET = 0x150027,
    ARP_BRAS_SEND_CREATE_MBUF_FAIL = 0x150028,
    ARP_BRAS_SEND_GET_PIPE_FAIL = 0x150029,
    ARP_BRAS_SEND_MBUF_NOTOKEN = 0x15002A,
    ARP_BRAS_SEND_MBUF_SENDFAIL = 0x15002B,
    ARP_BRAS_DETECT_FAIL_REACH_MAX = 0x15002C,
    ARP_BRAS_DETECT_TO_SEND_REQUEST = 0x15002D,
    ARP_BRAS_DETECT_NOT_NEED_RCV_PKT = 0x15002E,
    ARP_BRAS_DETECT_NOT_NEED_SLOW_DETECT = 0x15002F,
    ARP_BRAS_RCV_SRC_USER_MAC_DIFFER = 0x150030,
};

/// Counts an event, for its interface and user too, and explains it to who debugs the interface or its VR. Both may be
/// null.
void ARP_Debug_Bras_Out(uint32_t code, ARP_BRAS_USER_IF *userIf, ARP_BRAS_USER *user, ARP_COMP_CB *ctx);

/// The fields of an access user's packet; direction as in ARP_Debug_Packet.
void ARP_Debug_Bras_Packet(uint32_t vrId, const ARP_BRAS_USER_IF *userIf, uint32_t direction, const ARP_PKT_HDR *packet,
                           ARP_COMP_CB *ctx);

/// The debug switch of an interface holds for its access users too; all at once are only switched off.
void ARP_Debug_Bras_SetDbg(uint32_t ifIndex, uint32_t kinds, uint32_t undo, uint32_t ipAddr, uint32_t filter,
                           ARP_COMP_CB *ctx);
void ARP_Debug_Bras_ClearDbg(uint32_t kinds, ARP_COMP_CB *ctx);

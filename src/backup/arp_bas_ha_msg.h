#pragma once

#include "frame/message.h"

/// What a message between the two boards carries.
enum ARP_HA_BACKUP_TYPE : uint16_t {
    ARP_HA_TYPE_ENTRY = 1,
    ARP_HA_TYPE_GATEWAY_MAC = 2,
    ARP_HA_TYPE_INTERFACE = 3,
    ARP_HA_TYPE_SNOOPING_DROPS = 4,
    ARP_HA_TYPE_SWIFT = 5,  // entries that moved
    ARP_HA_TYPE_DUAL_PACKET = 7,
    ARP_HA_TYPE_DROP_RESET = 9,
    ARP_HA_TYPE_DUP_MAC = 10,
    ARP_HA_TYPE_SUPP_HOST = 11,
    ARP_HA_TYPE_HOST_ALARM = 12,
    ARP_HA_TYPE_MAC_ALARM = 13,
    ARP_HA_TYPE_VR_DYN_ALARM = 14,
    ARP_HA_TYPE_MAC_IP_ALARM = 15,
    ARP_HA_TYPE_DFS = 16,
    ARP_HA_TYPE_MLAG = 17,
    ARP_HA_TYPE_VR_SUPP_ALARM = 18,
    ARP_HA_TYPE_SYNC_DATA = 19,
};

constexpr size_t ARP_HA_AT_TYPE = 12;  // where the head of every such message ends

/// Writes the type and the length behind the head of a message; its records follow.
void ARP_HA_BuildMsgTypeLen(const ARP_OutMessage &message, uint16_t type, uint16_t length);

/// Writes the head of a message of records and sends its first `length` bytes to the standby. 0: sent.
uint32_t ARP_HA_SendMsg(uint32_t destination, ARP_OutMessage &message, uint32_t length, ARP_COMP_CB *ctx);

/// The same for the numbered stream of entries.
uint32_t ARP_HA_NewSendMsg(uint32_t destination, ARP_OutMessage &message, uint32_t length, uint32_t number,
                           ARP_COMP_CB *ctx);

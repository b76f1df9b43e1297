#pragma once

// The access users, as their managers tell them. Their packets and probes are in arp_cor_bras.

#include "dux.h"
#include "frame/list.h"
#include "frame/wheels.h"
#include "frame/wire.h"

struct ARP_BRAS_USER_IF;

struct ARP_BRAS_USER_KEY {
    uint32_t uiUserIpAddr;
    uint32_t uiVrIndex;
    uint32_t uiVrfIndex;
    uint32_t uiIfIndex;
    uint16_t usPeVlan;  // outer; 0: none
    uint16_t usCeVlan;

    auto operator<=>(const ARP_BRAS_USER_KEY &) const = default;
};

/// In a searched key: any VRF or interface, any VLAN.
constexpr uint32_t ARP_BRAS_ANY = 0xFFFFFFFF;
constexpr uint16_t ARP_BRAS_ANY_VLAN = 0xFFFF;

/// What is counted of a user.
enum ARP_BRAS_USER_STAT : uint8_t {
    ARP_USER_RCV_REPLY_NOT_PROXY,
    ARP_USER_RCV_CAN_NOT_PROXY,
    ARP_USER_CAN_PROXY_REQ_GWIP,
    ARP_USER_CAN_NOT_PROXY_BAS_NOT_EXIST,
    ARP_USER_CAN_NOT_PROXY_DST_USER_NOT_EXIST,
    ARP_USER_CAN_PROXY_IN_SAME_SUBNET,
    ARP_USER_DETECT_FAIL_REACH_MAX,
    ARP_USER_DETECT_TO_SEND_REQUEST,
    ARP_USER_DETECT_NOT_NEED_RCV_PKT,
    ARP_USER_DETECT_NOT_NEED_SLOW_DETECT,
    ARP_USER_RCV_PKT_SOURCE_MAC_USER_DIFFER,
    ARP_USER_STAT_COUNT,  // also: none of them
};

/// An access user. It lives in the memory of the library that carries it.
struct ARP_BRAS_USER {
    DUX_RBT_NODE node;
    ARP_LINK ifLink, ownerLink;
    ARP_BRAS_USER_KEY key;
    uint32_t uiOwnerId;  // component id of its manager
    uint32_t uiVerNo;    // of the manager, when it told the user last
    ARP_MAC MacAddr;     // zero: unknown
    uint8_t ucPePriority, ucCePriority;
    uint32_t uiGWIpAddr, uiGWIpMask;
    uint32_t uiIfGroupId;       // 0 and 0xFFFFFFFF: none
    uint8_t ucKeepOnLineFlag;   // only shown
    uint8_t ucDetectDeny;       // 1: the last probe made room for others
    uint16_t usDetectTimes;     // unanswered probes after which the user is reported; 0: no probes
    uint16_t usDetectInterval;  // seconds; 0: no probes
    uint16_t usDetectFailNum;   // probes since the user was heard; one more once it was reported
    uint32_t uiRecvArpReqTime;  // second of its last request; 0: none so far
    uint32_t uiDetectSkipNum;   // probes to leave out, or 0xFFFFFFFF
    ARP_TWL_TIMER uiDetectTimer;
    uint32_t stat[ARP_USER_STAT_COUNT];
};

/// The first user in the order of keys that fits a key, which may hold the values for "any".
ARP_BRAS_USER *ARP_BRAS_FindUser(const ARP_BRAS_USER_KEY &key, ARP_COMP_CB *ctx);

/// The key that an item tells: its numbers from `offset` on, and its VLANs.
ARP_BRAS_USER_KEY ARP_BRAS_ReadKey(WireReader &item, size_t offset, size_t vlanOffset);

/// Items of a manager: a user comes or changes, or goes, alone or with all of an interface.
uint32_t ARP_BRAS_RcvAddUser(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_BRAS_RcvDelUser(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_BRAS_RcvDelUserByIf(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);

void ARP_BRAS_DelUser(ARP_BRAS_USER *user, ARP_COMP_CB *ctx);
void ARP_BRAS_DelUsersOfIf(ARP_BRAS_USER_IF *userIf, ARP_COMP_CB *ctx);

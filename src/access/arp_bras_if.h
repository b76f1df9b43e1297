#pragma once

// Interfaces with access users: for whom requests are answered there, and what is counted.

#include "dux.h"
#include "frame/list.h"
#include "frame/wire.h"

/// For whom requests of users are answered, besides the gateway.
enum ARP_BRAS_PROXY : uint8_t {
    ARP_BRAS_PROXY_APART = 0,  // for users of the subnet that can't be reached directly
    ARP_BRAS_PROXY_ALL = 1,
    ARP_BRAS_PROXY_NONE = 0xFF,
};

/// What is counted on an interface.
enum ARP_BRAS_IF_STAT : uint8_t {
    ARP_BAS_CHECK_FAIL,
    ARP_BAS_CHECK_HEAD_ERR,
    ARP_BAS_CHECK_SRC_IP_ERR,
    ARP_BAS_CHECK_SRC_DST_IP_SAME,
    ARP_BAS_CHECK_SRC_MAC_ERR,
    ARP_BAS_CHECK_SRC_GW_MAC_SAME,
    ARP_BAS_SRC_USER_NOT_EXIST,
    ARP_BAS_SRC_USER_MAC_DIFFER,
    ARP_BAS_STAT_COUNT,  // also: none of them
};

/// An interface with access users.
struct ARP_BRAS_USER_IF {
    DUX_RBT_NODE node;
    ARP_LINK ownerLink;
    uint32_t uiIfIndex;
    uint32_t uiOwnerId;              // component id of its manager
    uint32_t uiVerNo;                // of the manager, when it told the interface last
    ARP_MAC MacAddr;                 // of the gateway
    uint8_t ucProxyEnable;           // ARP_BRAS_PROXY
    uint8_t ucDetectAdjustSysState;  // 1: frequent probes make room while the CPU is overloaded
    uint32_t uiMainIfIndex;          // that probes leave by
    uint8_t DbgFlag;                 // ARP_DEBUG_TYPE
    uint8_t IpFlag;                  // 1: only packets of IpAddr are shown
    uint32_t IpAddr;
    ARP_LIST users;  // ARP_BRAS_USER
    uint32_t stat[ARP_BAS_STAT_COUNT];
};

ARP_BRAS_USER_IF *ARP_BRAS_FindUserIf(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Items of a manager: an interface comes or changes, or goes with its users.
uint32_t ARP_BRAS_RcvAddUserIf(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_BRAS_RcvDelUserIf(WireReader item, uint32_t sender, ARP_COMP_CB *ctx);

void ARP_BRAS_DelUserIf(ARP_BRAS_USER_IF *userIf, ARP_COMP_CB *ctx);

#pragma once

// Addresses that traffic keeps missing: the longer nobody answers, the longer the next request for one waits. Usually
// that is three times 3 seconds, then 5, 10 and so on up to 60; ARP_SETTING_IF_ARP sets another step, or a fixed wait.
// What becomes of the packets is up to the forwarding engine.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;

constexpr uint16_t ARP_MISS_FIRST_PENALTY = 5;  // seconds

/// An address that keeps missing: every further request for it waits longer.
struct ARP_MISS_AMER_NODE {
    DUX_RBT_NODE node;  // of its interface, by IpAddr
    ARP_LINK globalLink;
    uint32_t IpAddr;
    uint32_t IfIndex;
    uint16_t AmerceTime;    // seconds
    uint16_t AmerceCnt;     // misses, up to 3
    uint8_t ForceSendFlag;  // the penalty was started anew once
    struct {
        uint16_t AmerceTime, AmerceCnt;
        uint8_t ForceSendFlag;
    } before;  // the last miss
};

struct ARP_MISS_BLOCK {
    ARP_LIST penalties;  // of all interfaces, oldest first
};

uint32_t ARP_MISS_Amer_Init(ARP_COMP_CB *ctx);
uint32_t ARP_MISS_Amer_DeInit(ARP_COMP_CB *ctx);

ARP_MISS_AMER_NODE *ARP_MISS_Amer_LookupNode(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Counts a miss and tells how many seconds the incomplete entry shall live.
uint32_t ARP_MISS_Amer_GetMissAmerceTime(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The last miss of an address does not count: its question could not leave.
void ARP_MISS_Amer_TakeBack(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The step and the ceiling of the interface's penalties, seconds.
void ARP_MISS_Amer_GetMissAmerceTimeSpec(ARP_IFNET *ifnet, uint32_t *step, uint32_t *ceiling, ARP_COMP_CB *ctx);

/// Forgets the penalty of an address, or all of an interface.
void ARP_MISS_Amer_DelAmerceNode(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_MISS_Amer_DelAmerNodeByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

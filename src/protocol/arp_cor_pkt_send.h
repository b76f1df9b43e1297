#pragma once

// The send queues of interfaces: when much is to leave at once, it goes by priority, as the CPU's load allows.

#include "frame/list.h"
#include "frame/types.h"
#include "zel.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// What an outgoing packet is for; decides its priority in the interface's send queue. There is no type 5.
enum ARP_PKT_SND_TYPE : uint8_t {
    ARP_PKT_SND_MISS = 1,
    ARP_PKT_SND_AGE = 2,
    ARP_PKT_SND_VRRP_M = 3,
    ARP_PKT_SND_IF_MAC = 4,
    ARP_PKT_SND_IF_UP = 6,
    ARP_PKT_SND_L2_TOPO = 7,
    ARP_PKT_SND_APP_DCT = 8,
    ARP_PKT_SND_R_MISS = 9,
};

struct ARP_PKT_SND_BLOCK {
    uint32_t tickCount;
    uint32_t highCount, middleCount, lowCount;  // ticks that preferred this priority
    uint32_t timer;                             // 0: nothing was queued for a minute
    uint16_t highInRow, middleInRow;
    uint16_t idleTicks;
    uint32_t cpuLoad;  // percent, sampled once a second
    ARP_LIST active;   // ARP_IFNET with a queue, whose turn it is first
};

uint32_t ARP_PKT_SND_Init(ARP_COMP_CB *ctx);
uint32_t ARP_PKT_SND_DeInit(ARP_COMP_CB *ctx);

/// Marks a packet for the interface's queue when it could be one of too many.
void ARP_PKT_SND_SetAddToQueueFlag(uint8_t type, uint32_t ifIndex, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Queues a marked packet.
uint32_t ARP_PKT_SND_AddPkt(uint32_t ifIndex, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Every 50 ms: sends what the budgets allow.
void ARP_PKT_SND_TimeOut(ARP_COMP_CB *ctx);

/// Drops the interface's queue with all that waits in it.
void ARP_PKT_SND_DelIfFromSndQueue(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

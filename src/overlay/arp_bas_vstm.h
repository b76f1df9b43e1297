#pragma once

// Registration with the host-route service as a consumer, which hears of the hosts behind other devices.

#include "dux.h"
#include "frame/wire.h"

struct ARP_PARTNER_ITEM;
struct HAF_PARTNER;

/// Where this consumer stands with the host-route service.
enum ARP_VSTM_REGIS_STATE : uint8_t {
    ARP_VSTM_INIT_STATE = 0,
    ARP_VSTM_APPLY_STATE = 1,  // asked to be registered
    ARP_VSTM_APPLY_SUCCEED_STATE = 2,
};

struct ARP_VSTM_BLOCK {
    uint8_t vstmRegisState;  // ARP_VSTM_REGIS_STATE
    uint32_t subscription;   // sequence number of the last subscription
    uintptr_t applyTimer, subTimer, hostNoChangeTimer;
    DUX_RBT_TREE subNodes;           // ARP_VSTM_SUB_NODE
    DUX_RBT_TREE hostNoChangeNodes;  // ARP_VSTM_HOSTNOCHG_NODE
};

uint32_t ARP_VSTM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_DeInit(ARP_COMP_CB *ctx);

/// The host-route service came or went.
uint32_t ARP_MSG_PUB_ProcVSTMStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

/// The service's answers to this consumer. `block` is one block of a message, head included.
void ARP_VSTM_ProcApplyServiceAckMsg(WireReader block, ARP_COMP_CB *ctx);
void ARP_VSTM_ProcSubVniAckMsg(WireReader block, ARP_COMP_CB *ctx);

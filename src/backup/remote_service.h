#pragma once

// What profiles are registered for with the remote backup service. What it doesn't acknowledge is sent again, as many
// services in a message as it takes.

#include "frame/list.h"
#include "frame/tree.h"
#include "frame/wire.h"

struct ARP_RBP_CB;

/// What the remote backup service does for a profile: tells the state of its channel, and the agreed version.
enum ARP_RBP_SERVICE : uint16_t { ARP_RBP_SERVICE_CHANNEL = 1, ARP_RBP_SERVICE_VERSION = 2 };

constexpr uint8_t ARP_RBP_REGISTER = 3, ARP_RBP_UNREGISTER = 4;  // message types

struct ARP_RBP_SRV_KEY {
    uint32_t profileIndex;
    uint16_t service;  // ARP_RBP_SERVICE
};

/// What a profile asked of the service and the service did not acknowledge yet.
struct ARP_RBP_SRV_NODE {
    DUX_RBT_NODE node;
    ARP_RBP_SRV_KEY key;
    uint8_t messageType;
    uint8_t option;
    uint32_t sequence;  // of the message that carried it; 0: none left
    ARP_LINK link;
};

/// Registers a profile for one service, or for both, or ends that. Nothing happens before the component is registered.
void ARP_RBP_SubService(ARP_RBP_CB *profile, uint8_t messageType, uint16_t service, ARP_COMP_CB *ctx);
void ARP_RBP_SubAllService(ARP_RBP_CB *profile, uint8_t messageType, ARP_COMP_CB *ctx);

/// Registers every profile that has interfaces.
void ARP_RBP_SubAllRbpService(ARP_COMP_CB *ctx);

/// Sends again what was not acknowledged.
void ARP_RBP_RepeatServices(ARP_COMP_CB *ctx);
void ARP_RBP_DelAllSrvNode(ARP_COMP_CB *ctx);

/// The service acknowledges a message about services.
void ARP_RBP_RegServMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

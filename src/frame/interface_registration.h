#pragma once

// How the component subscribes to interfaces and their attributes, and what became of each subscription.

#include "frame/types.h"

struct ARP_IFM_KEY;
struct IFM_ATTRIBUTE;

/// Registers with the interface manager, unless that is done; once a second: registers until it is, and again later.
uint32_t ARP_MSG_PUB_RegisterIfm(ARP_COMP_CB *ctx);
void ARP_MSG_PUB_CheckIfmRegStatus(ARP_COMP_CB *ctx);

/// Subscribes to attributes of interfaces or VLANs, or ends it. All keys of a call are of one type.
uint32_t ARP_MSG_PRI_SubsByKeyType(uint32_t unsubscribe, const ARP_IFM_KEY *keys, uint32_t keyCount, uint16_t keyType,
                                   const IFM_ATTRIBUTE *attributes, uint8_t attributeCount, ARP_COMP_CB *ctx);

/// Notes at the VLAN of a key how far its subscription is.
void ARP_MSG_PUB_SetSubsStatus(const ARP_IFM_KEY *key, uint32_t status, ARP_COMP_CB *ctx);

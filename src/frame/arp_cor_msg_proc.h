#pragma once

// Registration with the services that tell of interfaces, routes and partners, and what they then tell.

#include "frame/arp_bas_partner.h"
#include "frame/message.h"
#include "haf.h"

struct ARP_IFM_KEY;
struct ARP_RM_APP_SER_NODE;
struct ARP_RM_LOCAL_RT_ENTRY;
struct ARP_RM_SER_KEY;
struct IFM_ATTRIBUTE;

constexpr uint32_t ARP_MSG_NULL = 0xE0001, ARP_MSG_NO_MEMORY = 0xE0002;

/// Registers with the interface manager, unless that is done; once a second: registers until it is, and again later.
uint32_t ARP_MSG_PUB_RegisterIfm(ARP_COMP_CB *ctx);
void ARP_MSG_PUB_CheckIfmRegStatus(ARP_COMP_CB *ctx);

/// Subscribes to attributes of interfaces or VLANs, or ends it. All keys of a call are of one type.
uint32_t ARP_MSG_PRI_SubsByKeyType(uint32_t unsubscribe, const ARP_IFM_KEY *keys, uint32_t keyCount, uint16_t keyType,
                                   const IFM_ATTRIBUTE *attributes, uint8_t attributeCount, ARP_COMP_CB *ctx);

/// Notes at the VLAN of a key how far its subscription is.
uint32_t ARP_MSG_PUB_SetSubsStatus(const ARP_IFM_KEY *key, uint32_t status, ARP_COMP_CB *ctx);

/// A partner came or went.
uint32_t ARP_MSG_PUB_ProcCompStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

/// Subscribe to the status of partners, and end it. What the platform refuses is tried again every 5 seconds.
uint32_t ARP_MSG_PUB_HAF_Subscribe(const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids, ARP_COMP_CB *ctx);
uint32_t ARP_MSG_PUB_HAF_UnSubscribe(const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids, ARP_COMP_CB *ctx);

/// Registers with the remote backup service, unless that is done.
uint32_t ARP_MSG_PUB_RegisterRbs(ARP_COMP_CB *ctx);

/// Messages of the route manager.
uint32_t ARP_MSG_PUB_ProcRmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Apply for a route service, give it back, and subscribe (kind 2) to the route of one address or end it.
uint32_t ARP_MSG_PUB_ApplyServiceRm(const ARP_RM_SER_KEY *key, ARP_COMP_CB *ctx);
uint32_t ARP_MSG_PUB_ReleaseServiceRm(const ARP_RM_APP_SER_NODE *service, ARP_COMP_CB *ctx);
uint32_t ARP_MSG_PUB_SubscribeRm(ARP_RM_LOCAL_RT_ENTRY *route, uint32_t kind, ARP_COMP_CB *ctx);

/// The route manager of a VR came back, or is gone: applies for its services again, or drops what was granted. The
/// second one leaves it to the timer.
uint32_t ARP_MSG_PUB_ReApplyServiceRmByVr(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_MSG_PUB_RetryServicesRm(ARP_COMP_CB *ctx);
uint32_t ARP_MSG_PUB_ReleaseApplySerRmByVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// The timer that applies again for what was not granted.
void ARP_MSG_PUB_ProcApplyServiceToRMTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx);

#pragma once

// What it means when a partner comes, goes or is replaced. One table tells it for each type, and all ways lead through
// the functions here: the platform's notices, the deployment and the board's role. What is kept of a partner and how it
// is found is left to arp_bas_partner.h.

#include "frame/arp_bas_partner.h"

struct HAF_LIST_HEAD;
struct HAF_PARTNER;

/// Classes of deployment records.
enum ARP_DEPLOYED_BY : uint8_t {
    ARP_BY_IF_GROUP = 1,
    ARP_BY_NODE = 2,
    ARP_BY_LR = 4,
    ARP_BY_VR = 8,
    ARP_BY_LOCATION = 16,
    ARP_BY_PROCESS = 32,
    ARP_BY_COMPONENT = 64,
};

/// True when records of the class may name a partner of the type.
bool ARP_Partner_IsDeployedBy(uint32_t type, ARP_DEPLOYED_BY recordClass);

/// A partner is about to be deployed: who only stood in for it ends.
void ARP_Partner_EndStandIn(const ARP_PARTNER_INFO &deployed, ARP_COMP_CB *ctx);

/// A partner was withdrawn: who stands in for it from now on is asked for everything.
void ARP_Partner_BeginStandIn(const ARP_PARTNER_INFO &withdrawn, ARP_COMP_CB *ctx);

/// The partner is there, with the reason that the platform told. It serves unless another one of its scope does, or it
/// has to register first.
void ARP_Partner_Join(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx);

/// The partner registered. The first time since it came it takes the service over; later only when nobody serves.
void ARP_Partner_Register(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// The partner serves its scope from now on; whoever did so ends. Changes nothing for one that serves already.
void ARP_Partner_Serve(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx);

/// The partner has gone. The next one of its scope takes over.
void ARP_Partner_Leave(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// The partner ends its service though it stays: what it told goes.
void ARP_Partner_Unregister(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// The board steps down: to it every partner has gone, and nobody takes over.
void ARP_Partner_LeaveAll(ARP_COMP_CB *ctx);

/// Nobody took the place of a withdrawn partner: what it told goes.
void ARP_Partner_ForgetTold(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// The pid of who manages users: user management, or who stands in for it where none is deployed. 0 while it is away.
uint32_t ARP_Partner_GetUserManager(ARP_COMP_CB *ctx);

/// True for one that only stands in for user management where that isn't deployed, and now it is.
bool ARP_Partner_IsIdleStandIn(uint32_t pid, ARP_COMP_CB *ctx);

/// False while another partner serves in its place: what it says of its service is dropped.
bool ARP_Partner_IsHeard(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// A partner came or went.
void ARP_MSG_PUB_ProcCompStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

/// Subscribe to the status of partners, and end it. What the platform refuses is tried again every 5 seconds.
uint32_t ARP_MSG_PUB_HAF_Subscribe(const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids, ARP_COMP_CB *ctx);
uint32_t ARP_MSG_PUB_HAF_UnSubscribe(const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids, ARP_COMP_CB *ctx);

/// Registers with the remote backup service, unless that is done.
void ARP_MSG_PUB_RegisterRbs(ARP_COMP_CB *ctx);

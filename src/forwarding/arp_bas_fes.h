#pragma once

#include "frame/wire.h"

struct ARP_MSG_CACHE;
struct ARP_PARTNER_ITEM;
struct HAF_PARTNER;

/// Sets up the empty list of subscribers.
uint32_t ARP_FES_Init(ARP_COMP_CB *ctx);

/// Stops the wait for acknowledgements and forgets every subscriber.
uint32_t ARP_FES_DeInit(ARP_COMP_CB *ctx);

/// A forwarding-entry service came (status 0) or went (1); ignored off the primary board.
uint32_t ARP_FES_ProcFESStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

/// The control messages of a forwarding-entry service. `body` starts at offset 16, its items are in host order.
uint32_t ARP_FES_ProcFesSubMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_FES_ProcFesUnsubMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_FES_ProcFesSmoothReqMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_FES_ProcFesSmoothStartAckMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_FES_ProcFesSmoothEndAckMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);
uint32_t ARP_FES_ProcFesSeqErrMsg(HostReader body, uint32_t sender, ARP_COMP_CB *ctx);

/// Grants (state 0) or withdraws (1) the service of a partner; fails on a malformed item.
uint32_t ARP_FES_ProcServiceNotifyMsg(const ZEL_MSG *message, ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

/// Remembers the number of the message that is being handled, for its answer.
void ARP_FES_SaveMsgTransNo(uint32_t sender, uint32_t transaction, ARP_COMP_CB *ctx);

/// 1 while the table is being sent to a subscriber in full.
uint32_t ARP_FES_IsSmoothing(uint32_t pid, ARP_COMP_CB *ctx);

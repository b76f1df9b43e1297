#pragma once

#include "frame/wire.h"

struct ARP_PARTNER_ITEM;
struct HAF_PARTNER;
uint32_t ARP_VSTM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_DeInit(ARP_COMP_CB *ctx);

/// The host-route service came or went.
uint32_t ARP_MSG_PUB_ProcVSTMStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx);

/// The service's answers to this consumer. `block` is one block of a message, head included.
uint32_t ARP_VSTM_ProcApplyServiceAckMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_ProcSubVniAckMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_ProcHostNoChangeAck(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_ProcVerifyRequestAckMsg(WireReader block, ARP_COMP_CB *ctx);

/// A bridge domain got, or a VR lost, the last reason to listen to the host-route service.
void ARP_VSTM_SetEnableConfigCreateVbdif(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
void ARP_VSTM_SetEnableConfigDelete(uint32_t vrId, ARP_COMP_CB *ctx);

/// Start and stop asking the service again and again for all that it told.
void ARP_VSTM_StartArpConsumerVerify(ARP_COMP_CB *ctx);
void ARP_VSTM_StopArpConsumerVerify(ARP_COMP_CB *ctx);

#pragma once

#include "frame/wire.h"

struct ARP_BD_NODE;
struct ARP_PARTNER_ITEM;
struct ARP_EVPN_VR;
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
void ARP_VSTM_SetEnableConfigCreateBD(uint32_t vrId, uint32_t bdId, uint32_t enable, ARP_COMP_CB *ctx);
void ARP_VSTM_SetEnableConfigCreateVbdif(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
void ARP_VSTM_SetEnableConfigDelete(uint32_t vrId, ARP_COMP_CB *ctx);

/// Start and stop asking the service again and again for all that it told.
void ARP_VSTM_StartArpConsumerVerify(ARP_COMP_CB *ctx);
void ARP_VSTM_StopArpConsumerVerify(ARP_COMP_CB *ctx);

/// Forgets that the service was asked for the hosts of a VNI.
void ARP_VSTM_DelSubNode(uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx);

/// Counts one host event of a bridge domain: 1 added, 2 updated, 3 deleted, 4 out of sequence.
void ARP_VSTM_UPDATE_VNIUSRSTATISTIC(uint32_t kind, ARP_BD_NODE *bd);

/// Counts one step of the verification with the service.
void ARP_VSTM_ConsumerVerifyStat(ARP_EVPN_VR *vr, uint32_t kind);

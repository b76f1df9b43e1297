#pragma once

// Subscription of single VNIs, for products that listen to the host-route service by VNI. The component itself
// only forgets; what begins a subscription is called from outside, if at all.

#include "dux.h"
#include "frame/types.h"
#include "frame/wire.h"

struct ARP_VNI_KEY;

/// A subscription of one VNI that the service has not answered.
struct ARP_VSTM_SUB_NODE {
    DUX_RBT_NODE node;
    uint32_t uiVrId, uiVniId;
    uint8_t ucOperType;     // 1 subscribe, 2 unsubscribe
    uint8_t SendFlag;       // 1: sent, and not due again
    uint32_t subscription;  // sequence number of the message that carried it
};

/// Forgets that the service was asked for the hosts of a VNI, and of all.
void ARP_VSTM_ForgetVni(uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx);
void ARP_VSTM_DelAllSubNode(ARP_COMP_CB *ctx);

// ---- no caller in the component

/// Subscribe (operation 1) or unsubscribe (2) the hosts of a VNI, where the product does so by VNI; and of all.
void ARP_VSTM_SubscribeByVni(uint32_t operation, uint32_t vrId, uint32_t vni, ARP_COMP_CB *ctx);
uint32_t ARP_VSTM_SubscribeAllVni(ARP_COMP_CB *ctx);

/// The service's answer for a VNI; `type` is that of the message, 14 or 15.
void ARP_VSTM_DelSubNode(uint16_t itemType, WireReader item, uint8_t type, ARP_COMP_CB *ctx);

/// Tell the service, until it answers, that updates of a VNI are missing: one by one, or in a batch.
void ARP_VSTM_NotifyVstmRealSeqNumError(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx);
void ARP_VSTM_NotifyVstmBatchSeqNumError(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx);

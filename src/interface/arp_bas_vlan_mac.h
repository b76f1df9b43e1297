#pragma once

// MACs that sit behind several ports of a VLAN, counted by configuration.

#include "frame/types.h"

struct ARP_MULTIPORT_MAC;
struct ARP_VR_NODE;

ARP_MULTIPORT_MAC *ARP_MAC_GetMultiP(uint32_t vrId, uint16_t vlanId, const ARP_MAC &mac, ARP_COMP_CB *ctx);
void ARP_MAC_AddMultiP(uint32_t vrId, uint16_t vlanId, const ARP_MAC &mac, ARP_COMP_CB *ctx);
void ARP_MAC_DelMultiP(uint32_t vrId, uint16_t vlanId, const ARP_MAC &mac, ARP_COMP_CB *ctx);
uint32_t ARP_MAC_GetMultiPNum(uint32_t vrId, uint16_t vlanId, const ARP_MAC &mac, ARP_COMP_CB *ctx);
void ARP_MAC_DestoryMultiPByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

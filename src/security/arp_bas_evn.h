#pragma once

#include "frame/types.h"

struct ARP_VLAN_NODE;
uint32_t ARP_EVN_Init(ARP_COMP_CB *ctx);
uint32_t ARP_EVN_DeInit(ARP_COMP_CB *ctx);

/// Takes a VLAN out of its EVN.
uint32_t ARP_EVN_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// Deletes every EVN of a VR.
void ARP_BAS_DestroyEvnByVr(uint32_t vrId, ARP_COMP_CB *ctx);

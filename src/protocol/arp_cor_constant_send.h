#pragma once

// Constant-rate sending: a VR's requests for missed and aging addresses leave evenly, so many in 10 ms.

#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_VR_NODE;

/// Switches constant-rate sending of a VR, whose rate was set before. Off: what waits still leaves at that rate.
uint32_t ARP_ConstantSend_SetEnable(ARP_VR_NODE *vr, uint8_t enable, ARP_COMP_CB *ctx);
uint8_t ARP_ConstantSend_IsEnable(const ARP_VR_NODE *vr);

/// Ends it at once and drops what waits.
void ARP_ConstantSend_Disable(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Lets a missed or aging address's request wait for its turn.
uint32_t ARP_ConstantSend_AddMsgIntoList(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_VR_NODE *vr);

/// Every 10 ms, for each VR that has it on.
void ARP_ConstantSend_TimeoutProc(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// A second passed: what was sent in it becomes the count of the last second.
void ARP_ConstantSend_NextSecond(ARP_VR_NODE *vr);

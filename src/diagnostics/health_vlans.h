#pragma once

// Health records on the VLANs that the interface manager is asked for and tells of.

#include "frame/types.h"

struct ARP_VR_NODE;

/// Records what the interface manager was asked and told about a VR's VLANs since the last call.
void ARP_PADS_CheckVlanBitMap(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

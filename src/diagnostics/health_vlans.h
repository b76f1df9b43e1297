#pragma once

#include "frame/types.h"

struct ARP_VR_NODE;

/// Records what the interface manager was asked and told about a VR's VLANs since the last call.
void ARP_PADS_CheckVlanBitMap(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

#pragma once

// What the telemetry library asks for. A handle that it holds may outlive its VR, so each one is looked up.

#include "frame/types.h"

struct ARP_VR_NODE;

/// Frees what queries of a VR left.
void ARP_TLMT_ClearQueries(ARP_VR_NODE *vr);

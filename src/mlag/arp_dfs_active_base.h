#pragma once

#include "frame/types.h"

/// Asks the peer device for the entries of an interface, and stops asking.
uint32_t ARP_DFS_ActiveSndIfReq(uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_DFS_ActiveDelSndIfReq(uint32_t ifIndex, ARP_COMP_CB *ctx);

#pragma once

// Where the gateways of VLANs with MAC-forced forwarding sit, so that a new primary need not ask for them.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_MFF_GW;
struct ARP_VLAN_NODE;

/// A gateway of a VLAN with MAC-forced forwarding.
void ARP_HA_RealBackupMffMac(const ARP_VLAN_NODE *vlan, const ARP_MFF_GW *gateway, ARP_COMP_CB *ctx);

/// Gateways of VLANs with MAC-forced forwarding.
bool ARP_HA_BatchBackupMffMac(ARP_COMP_CB *ctx);
void ARP_HA_ProcMffBackupMsg(WireReader body, ARP_COMP_CB *ctx);

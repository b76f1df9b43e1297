#pragma once

// What the M-LAG peer tells, its entries above all: they become entries here, behind the same M-LAG or the peer link.

#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_bas_dfs_fsm.h"

/// An entry as the M-LAG peer tells it.
struct ARP_DFS_RCV_TBL {
    uint32_t MlagId;
    uint32_t DfsGroupId;
    uint32_t IfIndex;  // the M-LAG peer's
    uint32_t IpAddr;
    uint16_t CeVid, PeVid;
    uint32_t BdId;  // VLAN, bridge domain or VNI
    ARP_MAC mac;
    uint8_t type;    // ARP_TBL_TYPE in its low bits, then why it was sent
    uint8_t BdType;  // ARP_LINK_KIND_BD, or 0
    ARP_DFS_TUNNEL tunnel;
};

/// A message that the DFS component relays between the devices.
void ARP_DFS_ProcBackupDataMsg(const ZEL_MSG *message, ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// The devices may know each other's bridge domains by VNI. False when there is none here for it.
bool ARP_DFS_GetBridgeIdInVniMode(uint32_t vrId, uint8_t bdType, uint32_t *bdId, ARP_COMP_CB *ctx);

/// The interface of a VLAN, bridge domain or VNI that the M-LAG peer named; null when it has none here.
ARP_IFNET *ARP_DFS_GetIfFromBackupData(uint32_t vrId, uint8_t bdType, uint32_t bdId, ARP_COMP_CB *ctx);

#pragma once

// Changes that the standby is told at once, beside those of entries. Without a standby nothing happens.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_IFNET;
struct ARP_IF_IPADDR;

enum ARP_HA_IF_ITEM_TYPE : uint32_t { ARP_HA_IF_BASIC = 0, ARP_HA_IF_IP = 1, ARP_HA_IF_VRRP_IP = 2, ARP_HA_IF_PV = 3 };
enum ARP_HA_IF_OPERATION : uint32_t { ARP_HA_IF_ALL = 1, ARP_HA_IF_DELETE = 2, ARP_HA_IF_ADD = 3 };

/// One item of an interface; a refused one waits and is tried again.
void ARP_HA_IF_RealBackup(ARP_IFNET *ifnet, uint32_t itemType, uint32_t operation, const ARP_IF_IPADDR *address,
                          ARP_COMP_CB *ctx);

/// What became of a record: it is new or changed, or it went.
enum ARP_HA_OPERATION : uint32_t { ARP_HA_KEPT = 0, ARP_HA_GONE = 1 };

/// Interfaces. A refused batch goes on with those that wait, until that is given up.
uint32_t ARP_HA_IF_BatchBackup(ARP_COMP_CB *ctx);
void ARP_HA_IF_FlushSendTree(ARP_COMP_CB *ctx);
void ARP_HA_IF_ForgetWaiting(ARP_COMP_CB *ctx);
void ARP_HA_IF_ProcBackupMsg(WireReader body, ARP_COMP_CB *ctx);

/// Drops addresses that the primary has no more, and VLANs of ports that have none any more.
void ARP_HA_IF_DropGone(ARP_COMP_CB *ctx);

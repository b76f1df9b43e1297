#pragma once

#include "frame/types.h"

struct ARP_DUP_MAC_NODE;
struct ARP_IFNET;
struct ARP_IF_IPADDR;
struct ARP_MAC_CONFLICT_NODE;
struct ARP_MFF_GW;
struct ARP_VLAN_NODE;
struct ARP_VR_NODE;

/// Which of an interface's items the standby gets, as a mask.
uint32_t ARP_HA_IF_GetBackupType(const ARP_IFNET *ifnet);

enum ARP_HA_IF_ITEM_TYPE : uint32_t { ARP_HA_IF_BASIC = 0, ARP_HA_IF_IP = 1, ARP_HA_IF_VRRP_IP = 2, ARP_HA_IF_PV = 3 };
enum ARP_HA_IF_OPERATION : uint32_t { ARP_HA_IF_ALL = 1, ARP_HA_IF_DELETE = 2, ARP_HA_IF_ADD = 3 };

/// Sends one item of an interface to the standby at once; a refused one waits and is tried again.
uint32_t ARP_HA_IF_RealBackup(ARP_IFNET *ifnet, uint32_t itemType, uint32_t operation, const ARP_IF_IPADDR *address,
                              ARP_COMP_CB *ctx);

/// Sends a duplicate-MAC record to the standby.
enum ARP_HA_DUP_MAC_OPERATION : uint8_t { ARP_HA_DUP_MAC_KEPT = 1, ARP_HA_DUP_MAC_GONE = 2 };
void ARP_HA_RealBackupDupMac(const ARP_DUP_MAC_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);

/// Sends a gateway of a VLAN with MAC-forced forwarding to the standby.
void ARP_HA_RealBackupMffMac(const ARP_VLAN_NODE *vlan, const ARP_MFF_GW *gateway, ARP_COMP_CB *ctx);

/// Sends a conflict alarm to the standby (ARP_HA_OPERATION).
void ARP_HA_RealBackupMacConflictAlarm(const ARP_MAC_CONFLICT_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupMacIpConflictAlarm(const ARP_MAC_CONFLICT_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);

/// Sends the state of a VR's entry-count alarms to the standby.
void ARP_HA_RealBackupVrDynEntryExSpecAlarm(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupVrSuppEntryExSpecAlarm(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

#pragma once

// Changes that the standby is told at once, beside those of entries. Without a standby nothing happens.

#include "frame/types.h"

struct ARP_BSUPP_NODE;
struct ARP_DUAL_PKT;
struct ARP_DUP_MAC_NODE;
struct ARP_HOST_ALARM_NODE;
struct ARP_IFNET;
struct ARP_IF_IPADDR;
struct ARP_MAC_CONFLICT_NODE;
struct ARP_MFF_GW;
struct ARP_STAT_SWIFT_NODE;
struct ARP_VLAN_NODE;
struct ARP_VR_NODE;

/// Which of an interface's items the standby gets, as a mask.
uint32_t ARP_HA_IF_GetBackupType(const ARP_IFNET *ifnet);

enum ARP_HA_IF_ITEM_TYPE : uint32_t { ARP_HA_IF_BASIC = 0, ARP_HA_IF_IP = 1, ARP_HA_IF_VRRP_IP = 2, ARP_HA_IF_PV = 3 };
enum ARP_HA_IF_OPERATION : uint32_t { ARP_HA_IF_ALL = 1, ARP_HA_IF_DELETE = 2, ARP_HA_IF_ADD = 3 };

/// One item of an interface; a refused one waits and is tried again.
uint32_t ARP_HA_IF_RealBackup(ARP_IFNET *ifnet, uint32_t itemType, uint32_t operation, const ARP_IF_IPADDR *address,
                              ARP_COMP_CB *ctx);

/// What became of a record: it is new or changed, or it went.
enum ARP_HA_OPERATION : uint32_t { ARP_HA_KEPT = 0, ARP_HA_GONE = 1 };

/// A suppression host, and the alarm on one that moves.
void ARP_HA_RealBackupBdSupp(const ARP_BSUPP_NODE *host, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupHostChgAlarm(const ARP_HOST_ALARM_NODE *alarm, uint32_t operation, ARP_COMP_CB *ctx);

/// The alarm on a conflict of MACs, and of MACs and addresses.
void ARP_HA_RealBackupMacConflictAlarm(const ARP_MAC_CONFLICT_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupMacIpConflictAlarm(const ARP_MAC_CONFLICT_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);

/// Whether a VR has an alarm raised on its number of entries, and of suppression hosts.
void ARP_HA_RealBackupVrDynEntryExSpecAlarm(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_HA_RealBackupVrSuppEntryExSpecAlarm(const ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// A gateway of a VLAN with MAC-forced forwarding.
void ARP_HA_RealBackupMffMac(const ARP_VLAN_NODE *vlan, const ARP_MFF_GW *gateway, ARP_COMP_CB *ctx);

// The next ones travel with codes of their own.

/// A duplicate MAC.
enum ARP_HA_DUP_MAC_OPERATION : uint8_t { ARP_HA_DUP_MAC_KEPT = 1, ARP_HA_DUP_MAC_GONE = 2 };
void ARP_HA_RealBackupDupMac(const ARP_DUP_MAC_NODE *record, uint32_t operation, ARP_COMP_CB *ctx);

/// An entry that moved.
enum ARP_HA_SWIFT_OPERATION : uint8_t { ARP_HA_SWIFT_FORGOTTEN = 1, ARP_HA_SWIFT_KEPT = 2 };
void ARP_HA_RealBackUpSwiftNode(const ARP_STAT_SWIFT_NODE *swift, uint32_t operation, ARP_COMP_CB *ctx);

/// A saved packet of a dual-homed site.
enum ARP_HA_DUAL_OPERATION : uint16_t { ARP_HA_DUAL_SAVED = 1, ARP_HA_DUAL_FORGOTTEN = 2 };
void ARP_HA_DUAL_RealBackup(uint16_t operation, const ARP_DUAL_PKT *packet, ARP_COMP_CB *ctx);

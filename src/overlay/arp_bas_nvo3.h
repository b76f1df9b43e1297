#pragma once

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_TBL_ENTRY;
struct ARP_VR_NODE;

/// Whose moves between devices an alarm is about.
struct ARP_HOST_ALARM_KEY {
    uint32_t vrId;
    uint32_t bdId;
    uint32_t hostIp;
};

/// Sees every received packet of a bridge domain; the protocol engine goes on with it in any case.
uint32_t ARP_NVO3_ReceiveArpPkt(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// 1 when a host must be probed again because another device announced it.
uint32_t ARP_NVO3_BSUPP_IsProcDetect(const ARP_TBL_ENTRY *entry, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// Deletes the suppression host of a local entry or address.
void ARP_NVO3_DeleBdSuppNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Probes the layer-2 hosts behind an interface that came up or got an address.
void ARP_NVO3_DetectL2LocalBSuppTbl(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Timer: sends the host-change alarms of a VR (ARP_VR_NODE) that wait.
void ARP_NVO3_SendAlarmTimeout(uintptr_t vr, uintptr_t unused, ARP_COMP_CB *ctx);

/// The alarm timer of a VR starts: every alarm counts as raised now.
void ARP_NVO3_BatchUpdateAlarmTime(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_NVO3_ClearDfsHostConflictAlarm(uint32_t vrId, uint32_t bdId, uint32_t hostIp, ARP_COMP_CB *ctx);
void ARP_NVO3_DelAllHostAlarmNode(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_NVO3_DelAllHostConflictNode(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_NVO3_DelChgAlarmNode(ARP_VR_NODE *vr, const ARP_HOST_ALARM_KEY *key, ARP_COMP_CB *ctx);

/// How many suppression hosts all bridge domains have.
uint32_t ARP_NVO3_BSUPP_GetNum(const ARP_COMP_CB *ctx);

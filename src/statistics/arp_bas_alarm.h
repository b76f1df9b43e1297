#pragma once

// Notices for applications that subscribed to them. Each gets every notice in a message of its own, has to acknowledge
// it, and is reminded at growing intervals until it does.

#include "context.h"
#include "frame/list.h"

struct ARP_IP_CONFLICT_NODE;
struct ARP_STAT_SWIFT_NODE;

/// What applications can subscribe to.
enum ARP_ALARM_TYPE : uint32_t {
    ARP_ALARM_SWIFT = 1,
    ARP_ALARM_IP_CONFLICT = 2,
    ARP_ALARM_DYN_EXCEED = 3,
    ARP_ALARM_THRESHOLD_EXCEED = 4,
};

struct ARP_ALARM_BLOCK {
    ARP_LIST pids;  // ARP_ALARM_PID_NODE, newest first
};

uint32_t ARP_ALARM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_ALARM_DeInit(ARP_COMP_CB *ctx);

/// An application subscribes to a type of notice, gives it up, acknowledges notices, or is gone.
uint32_t ARP_Alarm_ReqSrv(uint32_t pid, uint32_t type, ARP_COMP_CB *ctx);
uint32_t ARP_Alarm_UnReqSrv(uint32_t pid, uint32_t type, ARP_COMP_CB *ctx);
uint32_t ARP_ALARM_RcvAckMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
uint32_t ARP_ALARM_DelByPid(uint32_t pid, ARP_COMP_CB *ctx);

/// Tell the subscribers: an entry moved, an address is in conflict, too many dynamic entries or entries in all.
void ARP_ALARM_AddSwiftInfo(const ARP_STAT_SWIFT_NODE *swift, ARP_COMP_CB *ctx);
void ARP_ALARM_AddIpConflict(const ARP_IP_CONFLICT_NODE *conflict, uint32_t flowId, ARP_COMP_CB *ctx);
void ARP_ALARM_AddDynEntryExceed(uint32_t vrId, uint32_t specification, ARP_COMP_CB *ctx);
void ARP_ALARM_AddThresholdExceed(uint32_t threshold, ARP_COMP_CB *ctx);

#pragma once

// How many hosts an interface, or a VLAN on it, may learn, and the alarms about that.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;

/// How many hosts an interface, or a VLAN on it, may learn.
struct ARP_IF_TBL_LIMIT {
    ARP_LINK link;
    DUX_RBT_NODE node;
    uint32_t limit;
    uint16_t vlanId;  // 0: the whole interface
    uint32_t learntNum;
    uint32_t alarmPercent;
};

/// The limit for a VLAN on the interface, or with 0 that for all of it; or null.
ARP_IF_TBL_LIMIT *ARP_IFNET_FindLimit(const ARP_IFNET *ifnet, uint16_t vlanId);

/// Limit the hosts of some VLANs on an interface (0: of the interface), and end it.
uint32_t ARP_IFNET_SetIfTblLimit(ARP_IFNET *ifnet, uint32_t limit, uint16_t firstVlan, uint16_t lastVlan,
                                 uint32_t percent, ARP_COMP_CB *ctx);
void ARP_IFNET_DelIfTblLimit(ARP_IFNET *ifnet, uint16_t firstVlan, uint16_t lastVlan, ARP_COMP_CB *ctx);

/// A standby takes over an interface whose limit alarm is raised.
void ARP_IFNET_AddAlarmNode(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Forgets every limit of an interface.
void ARP_IFNET_DelTblLimitAllRule(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A limit of a bridge domain's interface has cause for an alarm: raises it unless another one did.
void ARP_IFNET_TouchAlarm(const ARP_IF_TBL_LIMIT &limit, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Raises the alarm of a bridge domain's interface, or clears it once none of its limits has cause for one.
void ARP_IFNET_ReviewAlarm(ARP_IFNET *ifnet, uint32_t clearReason, ARP_COMP_CB *ctx);

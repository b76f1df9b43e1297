#pragma once

// How many hosts an interface or a VLAN on it may learn, for whom it answers, and its periodic announcements.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_VR_NODE;

/// How many hosts an interface, or a VLAN on it, may learn.
struct ARP_IF_TBL_LIMIT {
    ARP_LINK link;
    DUX_RBT_NODE node;
    uint32_t limit;
    uint16_t vlanId;  // 0: the whole interface
    uint32_t learntNum;
    uint32_t alarmPercent;
};

/// Periodic gratuitous packets of one interface.
struct ARP_IFNET_GRA_CFG {
    ARP_VR_NODE *vr;
    ARP_LINK link;  // of that, newest first
    uint32_t ifIndex;
    uint32_t GraInterval;
    uint32_t GraFlag;    // 1 on, 3 off
    uint32_t IpAddress;  // where an interrupted round goes on
    bool isPaused;       // the timer waits for less than the interval
    uintptr_t TimerId;
};

constexpr uint8_t ARP_CE_INTERWORKING = 0x2;                  // IpInterworking
constexpr uint8_t ARP_CE_HAS_MAC = 0x2, ARP_CE_HAS_IP = 0x4;  // configured

/// What the interface's layer-2 VPN tells of its two ends.
struct ARP_IF_CE_LOCAL {
    uint8_t IpInterworking;
    ARP_MAC LocalCeMacAddr;
    uint8_t configured;
    uint32_t LocalCeIp, RemoteCeIp;
    uint32_t word;
};

/// True while the interface carries IP between the ends of a layer-2 VPN: ARP_IFNET_IsInterworking(ifnet->ceLocal).
inline bool ARP_IFNET_IsInterworking(const ARP_IF_CE_LOCAL *ce)
{
    return ce && (ce->IpInterworking & ARP_CE_INTERWORKING);
}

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

/// Raises or clears the alarm of a limit, by the present number of hosts.
uint32_t ARP_IFNET_TouchAlarm(ARP_IF_TBL_LIMIT *limit, uint32_t count, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Proxy kinds of an interface switched on and off.
uint32_t ARP_SH_CFG_SetArpProxy(const uint32_t *ifIndex, uint8_t kind, ARP_COMP_CB *ctx);
uint32_t ARP_SH_CFG_ClearArpProxy(const uint32_t *ifIndex, uint8_t kind, ARP_COMP_CB *ctx);

/// The interface's periodic gratuitous packets (ARP_IFNET::announcements): its settings, their timer, their end.
uint32_t ARP_IFNET_SetIfGraCfg(ARP_IFNET *ifnet, uint32_t flag, uint32_t interval, ARP_COMP_CB *ctx);
void ARP_IFNET_RemoveIfGraCfg(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_IFNET_DestoryIfGraCfg(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// The timer runs while they are on and the interface is up and not switched off: called when one of these changed.
uint32_t ARP_IFNET_Update_IfGraTimer(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The same for all interfaces of a VR when the board becomes primary, and their end when it steps down.
void ARP_IFNET_SetIfGraTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_IFNET_StopIfGraTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
ARP_IF_CE_LOCAL *ARP_IFNET_GetOrCreateCeLocal(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_IFNET_DeleteCeLocal(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

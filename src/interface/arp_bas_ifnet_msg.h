#pragma once

// Announcements: the gratuitous packets of an interface that comes up, gets another MAC, or is to repeat them at times.

#include "frame/list.h"
#include "frame/types.h"
#include "zel.h"

struct ARP_IFNET;
struct ARP_VR_NODE;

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

uint32_t ARP_IFNET_RealUpdateMAC_Init(ARP_COMP_CB *ctx);
uint32_t ARP_IFNET_RealUpdateMAC_DeInit(ARP_COMP_CB *ctx);

/// An interface has another MAC now: its entries follow and it is announced, at most once in half a second.
uint32_t ARP_IFNET_MacChange(uint32_t ifIndex, const ARP_MAC *mac, ARP_COMP_CB *ctx);
void ARP_IFNET_DeleteMacUpdNode(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_IFNET_ForgetMacUpdates(ARP_COMP_CB *ctx);

/// Only the primary board announces addresses and asks from virtual ones. It announces those of NAT when it becomes
/// primary, since no interface comes up for it then.
void ARP_IFNET_StepUp(ARP_COMP_CB *ctx);
void ARP_IFNET_StepDown(ARP_COMP_CB *ctx);

/// Announces an interface that came up, again and again where its kind wants it: from now on, after some seconds, or
/// once after some seconds and then with a pause. And ends that.
void ARP_IFNET_WaitSendGratisArp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_IFNET_WaitSendGratisArpForTime(ARP_IFNET *ifnet, uint32_t seconds, ARP_COMP_CB *ctx);
void ARP_IFNET_WaitSendGratisArpForODUK(ARP_IFNET *ifnet, uint32_t seconds, ARP_COMP_CB *ctx);
void ARP_IFNET_ResetSendTimer(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// One gratuitous packet for each own address.
void ARP_IFNET_SendGratisPktByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Timer: the periodic gratuitous packets of one interface (ARP_IFNET_GRA_CFG), and of a VR (ARP_VR_NODE).
void ARP_IFNET_GraSend_TimeOut(uintptr_t settings, uintptr_t unused, ARP_COMP_CB *ctx);
void ARP_IFNET_WaitSndGrat_TimeOut(uintptr_t vr, uintptr_t unused, ARP_COMP_CB *ctx);

/// True when the interface may announce the address: a virtual one only where that isn't switched off.
bool ARP_IFNET_CheckIfGraSendFlag(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The interface's periodic gratuitous packets (ARP_IFNET::announcements): its settings, their timer, their end.
uint32_t ARP_IFNET_SetIfGraCfg(ARP_IFNET *ifnet, uint32_t flag, uint32_t interval, ARP_COMP_CB *ctx);
void ARP_IFNET_RemoveIfGraCfg(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_IFNET_DestoryIfGraCfg(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// The timer runs while they are on and the interface is up and not switched off: called when one of these changed.
void ARP_IFNET_Update_IfGraTimer(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The same for all interfaces of a VR when the board becomes primary, and their end when it steps down.
void ARP_IFNET_SetIfGraTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_IFNET_StopIfGraTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

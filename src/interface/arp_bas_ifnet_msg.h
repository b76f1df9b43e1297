#pragma once

// Gratuitous packets by which an interface announces its addresses, and what else follows when its state changes.

#include "frame/list.h"
#include "frame/types.h"
#include "zel.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;

constexpr uint8_t ARP_SMOOTH_BEGIN_PENDING = 0x1, ARP_SMOOTH_END_PENDING = 0x2;
constexpr uint8_t ARP_SMOOTH_RUNNING = 1, ARP_SMOOTH_IDLE = 2;

/// An interface's dealings with the peer device's backup. Where both devices are equal, a full transfer may run in
/// either direction at once.
struct ARP_IF_RBP_CB {
    uint8_t smoothFlags;              // what is still to be told of the own transfer
    uint8_t sendState, receiveState;  // ARP_SMOOTH_RUNNING while a full transfer is sent, or received
    uint8_t isAlarmed;                // its transfers keep failing
    uint16_t beginsSent, endsSent, beginsReceived, endsReceived;
    uint32_t DelBackupEntryByVerNum;     // entries of an old version that were deleted
    uint32_t sequence;                   // of the last message sent in a transfer
    uint32_t receivedNum;                // messages that came in the peer's
    uint32_t mismatches;                 // transfers in a row of which messages were missing
    uint32_t itemVersion;                // stamped on entries received for the interface
    uint32_t lastMismatches;             // before the last good transfer
    uint32_t failedSequence, failedNum;  // how many messages the last bad one had, and how many came
    ZEL_SYSTIME beginTime, endTime;      // of the last transfer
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

/// 0 when the interface may announce the address: a virtual one only where that isn't switched off.
uint32_t ARP_IFNET_CheckIfGraSendFlag(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The virtual circuit of a VLAN on the interface came up or went down.
uint32_t ARP_IFNET_VCStateUp(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);
uint32_t ARP_IFNET_VCStateDown(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);
uint32_t ARP_IFNET_CheckVCDown(const ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);

/// Makes or resets the interface's backup block.
uint32_t ARP_IFNET_CreateRbpCb(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_IFNET_SetAuthFlag(uint32_t ifIndex, uint32_t flag, ARP_COMP_CB *ctx);

/// Deletes the interface's own entry of an address.
uint32_t ARP_IFNET_DelIfTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The interface serves this VLAN or bridge domain now.
void ARP_IFNET_SetIfBridgeId(ARP_IFNET *ifnet, uint32_t bridgeId, ARP_COMP_CB *ctx);

/// 0 unless a packet came through a member port of the interface's bridge domain that is down.
uint32_t ARP_IFNET_BDMemStateChk(const ARP_IFNET *ifnet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// A main interface has another time for missing hosts: what its sub-interfaces counted is void.
void ARP_IFNET_DelSubIfInfoByMainIf(uint32_t mainIfIndex, ARP_COMP_CB *ctx);

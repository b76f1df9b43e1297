#pragma once

// What an interface carries beside its configuration: circuits that are down, the ends of its layer-2 VPN, its part in
// the remote backup, the VLAN or bridge domain that it serves.

#include "frame/types.h"
#include "zel.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;

constexpr uint8_t ARP_SMOOTH_BEGIN_PENDING = 0x1, ARP_SMOOTH_END_PENDING = 0x2;
constexpr uint8_t ARP_SMOOTH_RUNNING = 1, ARP_SMOOTH_IDLE = 2;

/// An interface's dealings with the backup peer. Where both devices are equal, a full transfer may run in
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

/// The virtual circuit of a VLAN on the interface came up or went down.
uint32_t ARP_IFNET_VCStateUp(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);
uint32_t ARP_IFNET_VCStateDown(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);
bool ARP_IFNET_CheckVCDown(const ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);

/// Makes or resets the interface's backup block.
void ARP_IFNET_CreateRbpCb(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Whether the interface reports its hosts to user management (ARP_IF_AUTH_HOSTS), or its packets.
void ARP_IFNET_SetAuthFlag(uint32_t ifIndex, uint32_t flag, ARP_COMP_CB *ctx);

/// Deletes the interface's own entry of an address.
uint32_t ARP_IFNET_DelIfTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The interface serves this VLAN or bridge domain now.
void ARP_IFNET_SetIfBridgeId(ARP_IFNET *ifnet, uint32_t bridgeId, ARP_COMP_CB *ctx);

/// 0 unless a packet came through a member port of the interface's bridge domain that is down.
uint32_t ARP_IFNET_BDMemStateChk(const ARP_IFNET *ifnet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// A main interface has another time for missing hosts: what its sub-interfaces counted is void.
void ARP_IFNET_DelSubIfInfoByMainIf(uint32_t mainIfIndex, ARP_COMP_CB *ctx);

/// What is known of the ends of the layer-2 VPN; null without memory. And forgets it.
ARP_IF_CE_LOCAL *ARP_IFNET_GetOrCreateCeLocal(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_IFNET_DeleteCeLocal(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

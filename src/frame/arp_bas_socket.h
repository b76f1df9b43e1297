#pragma once

// The raw sockets of a VR, for pseudowires and for the packet service.

#include "dux.h"
#include "frame/types.h"
#include "mbuf.h"

struct ARP_VR_NODE;

constexpr uint32_t ARP_SOCK_PSEUDOWIRE = 0, ARP_SOCK_PACKET_SERVICE = 1;

/// Which socket a handle stands for.
struct ARP_SOCK_INFO {
    DUX_RBT_NODE byHandle, byVr;
    uint32_t vrId;
    uint32_t kind;  // ARP_SOCK_...
    uint32_t handle;
};

/// A raw socket of a VR.
struct ARP_SOCK_CB {
    uint32_t vrId;
    uint32_t handle;
    uint8_t state;  // 1 up
    uint8_t step;   // 0 not made, 1 asked for, 2 reported up
};

struct ARP_SOCK_BLOCK {
    uint32_t lastHandle;
    bool startIsDue;       // the adapter wasn't there when work began
    DUX_RBT_TREE sockets;  // ARP_SOCK_INFO, by handle
    DUX_RBT_TREE byVr;     // the same
};

/// Make the two sockets of a new VR, and close them.
void ARP_Sock_Init(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_Sock_DeInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Makes what was refused; comes every few seconds.
void ARP_SOCK_MakeUp(ARP_COMP_CB *ctx);

/// The adapter can set up links now: asks for those of every VR, again too.
void ARP_SOCK_StartAll(ARP_COMP_CB *ctx);

/// The record of a handle, or null; and all of them gone.
ARP_SOCK_INFO *ARP_SOCK_GetSockInfo(uint32_t handle, ARP_COMP_CB *ctx);
void ARP_SOCK_FreeAllSockInfo(ARP_COMP_CB *ctx);

/// The handle of a VR's socket, given when it has none; 0 without memory.
uint32_t ARP_SOCK_GetHandle(uint32_t vrId, uint32_t kind, ARP_COMP_CB *ctx);

/// True while the VR's socket for pseudowires is up.
bool ARP_SOCK_IsSockUp(uint32_t vrId, ARP_COMP_CB *ctx);

/// Sets the options of a buffer that is about to leave.
using ARP_SOCK_OPTION_PROC = void (*)(MBUF *buffer, uintptr_t argument, ARP_COMP_CB *ctx);
uint32_t ARP_SOCK_SendPktToSock(uint32_t handle, const uint8_t *data, uint32_t length, uintptr_t argument,
                                ARP_SOCK_OPTION_PROC option, ARP_COMP_CB *ctx);

/// Writes the 124 bytes that ask for a pseudowire's path (operation 3) or give it back (1); gives their number.
uint32_t ARP_SOCK_SetPathOpt(uint8_t *option, uint32_t operation, uint32_t vrId, uint32_t vrfIndex, uint32_t pseudowire,
                             uint8_t type);

#pragma once

// Gratuitous packets that come over pseudowires: applications are told of them, again until each has answered.

#include "dux.h"
#include "frame/list.h"
#include "frame/wire.h"
#include "protocol/arp_bas_packet.h"

/// Applications that want to see the gratuitous packets of pseudowires, and what each has still to answer for.
struct ARP_L2VPN_BLOCK {
    ARP_LIST applications;  // ARP_L2VPN_PID_NODE, newest first
    uintptr_t updateTimer;  // runs from the first packet on, while there is one
};

struct ARP_L2VPN_PID_NODE {
    ARP_LINK link;
    uint32_t Pid;
    uint32_t MsgTranNo;
    DUX_RBT_TREE packetTree;  // ARP_L2VPN_PKT_NODE
    ARP_LIST packets;         // the same, newest first
};

struct ARP_L2VPN_PKT_KEY {
    uint32_t vrId, ipAddr, instanceId;
};

/// The last gratuitous packet of a sender.
struct ARP_L2VPN_PKT_NODE {
    DUX_RBT_NODE node;
    ARP_LINK listLink;
    ARP_L2VPN_PKT_KEY key;
    ARP_PKT_HDR packet;
    ARP_LINK_INFO link;
    uint32_t NodeTranNo;  // that it was last told with
};

uint32_t ARP_L2VPN_Init(ARP_COMP_CB *ctx);
uint32_t ARP_L2VPN_DeInit(ARP_COMP_CB *ctx);

/// An application asks for them; it must be a partner that is there. And it goes.
uint32_t ARP_L2VPN_ReqSrv(uint32_t pid, ARP_COMP_CB *ctx);
uint32_t ARP_L2VPN_DelByPid(uint32_t pid, ARP_COMP_CB *ctx);

/// A gratuitous packet of a pseudowire, to be told to the applications until each has answered.
void ARP_L2VPN_RcvGratisPkt(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// The value of an application's answer: it may want the packet to be sent on.
void ARP_L2VPN_ProAckMsg(uint32_t pid, WireReader value, uint32_t transaction, ARP_COMP_CB *ctx);

#pragma once

// Smart discovery: looks for the hosts around the device by asking for every address, some at a time.

#include "cmf.h"
#include "frame/tree.h"

/// An address on a network of an interface; all zero: none.
struct ARP_SMARTDISC_POINT {
    uint32_t ifIndex, network, mask, ipAddr;

    bool operator==(const ARP_SMARTDISC_POINT &) const = default;
};

struct ARP_SMARTDISC_INTF {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
};

inline uint32_t ARP_SMARTDISC_CompareIntf(const ARP_SMARTDISC_INTF &intf, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(intf.ifIndex, ifIndex);
}

using ARP_SMARTDISC_INTF_TREE = ARP_RBT<&ARP_SMARTDISC_INTF::node, ARP_SMARTDISC_CompareIntf>;

/// How the hosts around a VR are looked for: every few seconds it asks some addresses of its networks.
struct ARP_SMARTDISC_CB {
    DUX_RBT_NODE node;
    uint32_t vsId;
    uint16_t Interval;        // seconds between two ticks
    uint16_t Count;           // requests of a tick
    DUX_RBT_TREE interfaces;  // ARP_SMARTDISC_INTF
    uintptr_t timer;
    uint32_t DiscToStart;           // 1 while a tick goes on from the beginning
    ARP_SMARTDISC_POINT StartSend;  // the first request of this tick
    ARP_SMARTDISC_POINT EndSend;    // the last one: the next tick goes on behind it
    ZEL_SYSTIME TimerStart, TimerEnd;
    uint16_t PktSendPeriod;  // requests in this tick
    uint32_t PktSendTotal;
};

inline uint32_t ARP_SMARTDISC_CompareCb(const ARP_SMARTDISC_CB &cb, const uint32_t &vsId)
{
    return ARP_RBT_CompareValue(cb.vsId, vsId);
}

using ARP_SMARTDISC_TREE = ARP_RBT<&ARP_SMARTDISC_CB::node, ARP_SMARTDISC_CompareCb>;

struct ARP_SMARTDISC_BLOCK {
    DUX_RBT_TREE systems;  // ARP_SMARTDISC_CB, by VR
};

uint32_t ARP_BAS_SMARTDISC_Init(ARP_COMP_CB *ctx);
uint32_t ARP_BAS_SMARTDISC_DeInit(ARP_COMP_CB *ctx);

/// Puts an interface under smart discovery (1) or takes it off.
void ARP_COR_SMARTDISC_SetIntf(uint32_t vsId, uint32_t ifIndex, uint32_t enable, ARP_COMP_CB *ctx);

/// The configuration of a VR, or of an interface, went: so does its smart discovery.
uint32_t ARP_COR_SMARTDISC_DeleteGlobal(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_COR_SMARTDISC_DeleteIntf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// How often a VR looks for hosts, and how many it asks at a time.
void ARP_COR_SMARTDISC_SetPara(uint32_t vsId, uint32_t interval, uint32_t count, ARP_COMP_CB *ctx);

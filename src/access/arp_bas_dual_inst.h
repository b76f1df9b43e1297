#pragma once

// Instances of L2VPN, each with the pseudowires that serve it and the saved packets that go over them.

#include "access/arp_bas_dual.h"
#include "frame/tree.h"

struct ARP_DUAL_INST_KEY {
    uint32_t vrId, instanceId;
};

/// An instance of L2VPN with the pseudowires that serve it.
struct ARP_DUAL_INST {
    DUX_RBT_NODE node;
    ARP_DUAL_INST_KEY key;
    uint32_t PwPktRcvCnt;  // packets received for it
    ARP_LIST pws;          // ARP_DUAL_PW
    ARP_LIST pkts;         // ARP_DUAL_PKT, saved last comes last
};

inline uint32_t ARP_DUAL_INST_Cmp(const ARP_DUAL_INST &inst, const ARP_DUAL_INST_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(inst.key.vrId, key.vrId),
                         ARP_RBT_CompareValue(inst.key.instanceId, key.instanceId));
}

using ARP_DUAL_INST_TREE = ARP_RBT<&ARP_DUAL_INST::node, ARP_DUAL_INST_Cmp>;

/// The instance, which is made when missing; null only without memory.
ARP_DUAL_INST *ARP_DUAL_INST_SearchOrCreate(const ARP_DUAL_INST_KEY &key, ARP_COMP_CB *ctx);

/// Frees it when it has neither pseudowires nor packets.
void ARP_DUAL_INST_CheckDel(ARP_DUAL_INST *inst, ARP_COMP_CB *ctx);

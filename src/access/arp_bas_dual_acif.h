#pragma once

// Attachment circuits: the interfaces towards dual-homed sites, with the packets saved from each.

#include "access/arp_bas_dual.h"
#include "frame/tree.h"

/// An attachment circuit: the interface towards a dual-homed site.
struct ARP_DUAL_ACIF {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
    uint32_t vrId;
    uint32_t AcExpireTime;  // seconds that a packet is saved; 0: no end
    uint8_t ArpDualEbl;     // ARP_DUAL_DISABLED: nothing goes to the standby pseudowire
    DUX_RBT_TREE pkts;      // ARP_DUAL_PKT
};

constexpr uint8_t ARP_DUAL_DISABLED = 2;

inline uint32_t ARP_DUAL_ACIF_Cmp(const ARP_DUAL_ACIF &acIf, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(acIf.ifIndex, ifIndex);
}

inline uint32_t ARP_DUAL_PKT_Cmp(const ARP_DUAL_PKT &packet, const ARP_DUAL_PKT_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(packet.key.SrcIP, key.SrcIP),
                         ARP_RBT_CompareValue(packet.key.DstIP, key.DstIP));
}

using ARP_DUAL_ACIF_TREE = ARP_RBT<&ARP_DUAL_ACIF::node, ARP_DUAL_ACIF_Cmp>;
using ARP_DUAL_PKT_TREE = ARP_RBT<&ARP_DUAL_PKT::node, ARP_DUAL_PKT_Cmp>;

/// The attachment circuit on an interface, or null; the first one makes it, and gives null only without memory.
ARP_DUAL_ACIF *ARP_DUAL_ACIF_SearchOrCreate(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx);
ARP_DUAL_ACIF *ARP_DUAL_ACIF_GetNode(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Frees it when it has neither packets nor settings.
void ARP_DUAL_ACIF_CheckDel(ARP_DUAL_ACIF *acIf, ARP_COMP_CB *ctx);

/// Its settings changed: every saved packet counts as received now, and is looked at within a second.
void ARP_DUAL_ACIF_RenewPkts(ARP_DUAL_ACIF *acIf, ARP_COMP_CB *ctx);

/// Forgets the packets of an attachment circuit; with interface 0 those of the whole VR.
void ARP_DUAL_PKT_Reset(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx);

#pragma once

// Inspection: packets whose sender is no known user are dropped, and requests go only where they are needed.

#include "frame/types.h"
#include "interface/arp_bas_vlan.h"
#include "overlay/arp_bas_bd.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// What of a packet is compared with its user besides the address.
enum ARP_INSPECT_ITEM : uint8_t {
    ARP_INSPECT_MAC = 0x2,
    ARP_INSPECT_PORT = 0x4,
    ARP_INSPECT_ALL = 0x7,
};

/// Dynamic ARP inspection of one VLAN.
struct ARP_INSPECT_VLAN_DATA {
    uint8_t daiEnable;
    uint8_t eaiEnable;
    uint8_t checkItems;  // ARP_INSPECT_ITEM; 0: all
};

/// Whether the VLAN's inspection looks at an item, and that of the bridge domain.
inline bool ARP_INSPECT_IsItemCheckEn(const ARP_VLAN_NODE *vlan, ARP_INSPECT_ITEM item)
{
    const uint32_t items = vlan->inspect ? vlan->inspect->checkItems : 0;
    return ((items ? items : uint32_t{ARP_INSPECT_ALL}) & item) != 0;
}

inline bool ARP_INSPECT_IsBDItemCheckEn(const ARP_BD_NODE *bd, ARP_INSPECT_ITEM item)
{
    return ((bd->uiCheckType ? bd->uiCheckType : uint32_t{ARP_INSPECT_ALL}) & item) != 0;
}

constexpr uint8_t ARP_PORT_TRUSTED = 0x8;  // role of a port, or of a port/VLAN

/// True when packets from the port are not inspected in the VLAN.
bool ARP_INSPECT_IsPVTrust(uint32_t portIfIndex, uint16_t vlanId, ARP_COMP_CB *ctx);

/// 0 lets the packet pass, anything else drops it.
uint32_t ARP_DAI_CheckArpPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                             ARP_COMP_CB *ctx);
uint32_t ARP_DAI_BD_CheckArpPkt(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                ARP_COMP_CB *ctx);

/// Floods an inspected packet of a tunnel in its bridge domain.
void ARP_DAI_BD_SendArpPkt(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// A request of our own: 0 when the caller sends it itself, else it went to the ports that need it.
uint32_t ARP_EAI_CheckSndPktFromVlanif(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link,
                                       ARP_COMP_CB *ctx);

/// Passes a packet on within its VLAN, but not back to `inPort`; where wanted, a request only to whom it is for.
void ARP_EAI_PassOn(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, uint32_t inPort, ARP_COMP_CB *ctx);

/// The same, but false when the hardware or an EVN does it, or the sender's network role forbids it.
bool ARP_INSPECT_ForwardPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                            ARP_COMP_CB *ctx);

/// Forgets the VLAN's inspection.
void ARP_INSPECT_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

#pragma once

// VLANs behind others: the sub-VLANs of a super VLAN and the subordinates of a mux VLAN.

#include "interface/arp_bas_vlan.h"

/// Puts VLANs behind a super VLAN; fails at the first one that can't be made. And takes them off it.
uint32_t ARP_VLAN_AddSubVlan(ARP_VLAN_NODE *super, const uint16_t *vlanIds, uint32_t count, ARP_COMP_CB *ctx);
void ARP_VLAN_DelSubVlan(ARP_VLAN_NODE *super, const uint16_t *vlanIds, uint32_t count, ARP_COMP_CB *ctx);
bool ARP_VLAN_IsInSuperVlan(const ARP_VLAN_NODE &vlan, ARP_COMP_CB *ctx);

/// A super VLAN is one until its last sub-VLAN is gone.
ARP_VLAN_NODE *ARP_VLAN_AddSuperVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);
void ARP_VLAN_DelSuperVlan(ARP_VLAN_NODE *super, ARP_COMP_CB *ctx);

/// The principal of a mux VLAN, and the VLANs behind it.
ARP_VLAN_NODE *ARP_VLAN_AddMuxVlanP(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);
void ARP_VLAN_DelMuxVlanP(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);
void ARP_VLAN_AddMuxVlanS(ARP_VLAN_NODE *principal, const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);
void ARP_VLAN_DelMuxVlanS(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);

/// Sub-VLANs and the VLANs behind a mux VLAN. A VLAN has one super or principal VLAN at most.
bool ARP_VLAN_IsSubVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);
void ARP_VLAN_LinkSubVlanToVlan(ARP_VLAN_NODE *sub, ARP_VLAN_NODE *super, ARP_COMP_CB *ctx);
void ARP_VLAN_ReleaseSubVlanFromVlan(ARP_VLAN_NODE *sub, ARP_COMP_CB *ctx);
void ARP_VLAN_ReleaseAllSubVlan(ARP_VLAN_NODE *super, ARP_COMP_CB *ctx);

/// Subscribe the sub-VLANs that aren't, and unsubscribe those that need it no more.
void ARP_VLAN_SubIfmSubVlanList(ARP_VLAN_NODE *super, ARP_COMP_CB *ctx);
void ARP_VLAN_UnSubIfmSubVlanList(ARP_VLAN_NODE *super, ARP_COMP_CB *ctx);

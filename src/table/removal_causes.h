#pragma once

// Why entries go: their interface, port, VLAN, address or user changes or goes. For the members of bridge domains see
// overlay/domain_entries, for commands reset, for silence lifetime. How an entry ends stands in arp_bas_table_delete.

#include <bitset>
#include <span>

#include "table/arp_bas_table.h"

struct ARP_IF_IPADDR;
struct ARP_VLAN_KEY;
struct ARP_VLAN_NODE;

/// What goes when an interface goes down or changes its VPN (static hosts stay, in the old one), is deleted or loses an
/// address. Down usually means "slowly": 5 seconds later, and only who is silent if the interface is up again by then.
void ARP_TABLE_DelTableByIfnet(ARP_IFNET *ifnet, uint32_t reason, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableUnderIfnetSlowly(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpTableByDelIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_ForgetIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);  // at the component's end: tells nobody
void ARP_TABLE_DelArpTableByVpnChange(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpPolicyTable(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpTableByDelIfIp(ARP_IFNET *ifnet, std::span<const ARP_IF_IPADDR> removed, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableByIfnetAndType(ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTblByEnDistribut(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// What goes when a port leaves a VLAN or goes down in it. Down usually means "slowly": only who answers no probe; with
/// ARP_SETTING_IF_VLAN_DELETION "fast": all at once. An unbound static host that was found there is looked for anew.
void ARP_TABLE_DelArpTableUnderPV(ARP_PV *pv, ARP_COMP_CB *ctx);
void ARP_TABLE_ChooseDelArpTableModeUnderPV(ARP_PV *pv, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpTableUnderPVSlowly(ARP_PV *pv, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpTableUnderPVFast(ARP_PV *pv, ARP_COMP_CB *ctx);
bool ARP_TABLE_IsFastDelUnderPV(const ARP_PV *pv, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_GetFirstArpTableUnderPV(const ARP_PV *pv, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableUnderPort(ARP_IFNET *port, ARP_COMP_CB *ctx);

/// What goes with VLANs, their flushes and their virtual circuits.
void ARP_TABLE_DelFakeTableByVlan(uint16_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTblBySubVlans(const ARP_VLAN_NODE *vlan, const std::bitset<1 << 16> &subVlans, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableByFlush(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableByL3IfFlush(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTblByDot1q(ARP_IFNET *ifnet, uint16_t first, uint16_t last, ARP_COMP_CB *ctx);
void ARP_TABLE_DelArpTableByVCDown(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// What gives way to a virtual address or its MAC.
void ARP_TABLE_DelArpTableByVMac(ARP_IFNET *ifnet, const std::bitset<256> &groups, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableByVrrpIp(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// What user management and anti-spoofing remove.
void ARP_TABLE_DelByEumMsg(ARP_IFNET *ifnet, uint32_t flowId, ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableBySpoofing(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);

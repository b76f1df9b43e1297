#pragma once

// How an entry ends, and what goes when something that it depends on goes. The choice between deleting at once and
// waiting for the table job is made in arp_table_removal.

#include <bitset>
#include <span>

#include "table/arp_bas_table.h"

struct ARP_BD_NODE;
struct ARP_IF_IPADDR;
struct ARP_VLAN_KEY;
struct ARP_VLAN_NODE;

/// Frees an entry without telling anybody, and takes it off all that still holds it.
void ARP_TABLE_FreeTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Deletes an entry at once and withdraws it; the first rebuilds the overlay entries that lay under it.
uint32_t ARP_TABLE_DelArpTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableNoFresh(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The same for a static entry whose configuration goes.
uint32_t ARP_TABLE_DelStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Who is to be told when an entry leaves the wait list. Call it before ARP_TABLE_LinkTbl2WaitList.
void ARP_TABLE_SetSendFlagByIfAndTbl(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The table job: works off the wait list, 100 ms at a time.
uint32_t ARP_TABLE_ProcJob(uintptr_t argument, ARP_COMP_CB *ctx);

/// What goes when an interface goes down, is deleted, changes its VPN or loses an address.
uint32_t ARP_TABLE_DelTableByIfnet(ARP_IFNET *ifnet, uint32_t reason, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableUnderIfnetSlowly(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableByDelIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_ForgetIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);  // at the component's end: tells nobody
uint32_t ARP_TABLE_DelArpTableByVpnChange(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpPolicyTable(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableByDelIfIp(ARP_IFNET *ifnet, std::span<const ARP_IF_IPADDR> removed, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableByIfnetAndType(ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTblByEnDistribut(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// What goes when a port leaves a VLAN or goes down in it.
uint32_t ARP_TABLE_DelArpTableUnderPV(ARP_PV *pv, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_ChooseDelArpTableModeUnderPV(ARP_PV *pv, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableUnderPVSlowly(ARP_PV *pv, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableUnderPVFast(ARP_PV *pv, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_IsFastDelUnderPV(const ARP_PV *pv, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_GetFirstArpTableUnderPV(const ARP_PV *pv, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableUnderPort(ARP_IFNET *port, ARP_COMP_CB *ctx);

/// What goes with VLANs, their flushes and their virtual circuits.
uint32_t ARP_TABLE_DelFakeTableByVlan(uint16_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTblBySubVlan(ARP_VLAN_NODE *vlan, uint16_t subVlanId, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableByFlush(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableByL3IfFlush(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTblByDot1q(ARP_IFNET *ifnet, uint16_t first, uint16_t last, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableByVCDown(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// What gives way to a virtual address or its MAC.
uint32_t ARP_TABLE_DelArpTableByVMac(ARP_IFNET *ifnet, const std::bitset<256> &groups, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableByVrrpIp(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// What user management and anti-spoofing remove.
uint32_t ARP_TABLE_DelByEumMsg(ARP_IFNET *ifnet, uint32_t flowId, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableBySpoofing(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);

/// What goes with an overlay host of a bridge domain.
uint32_t ARP_TABLE_DelArpTableByHostIp(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableByHostInfo(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpTableByHostInfoNew(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelArpRDTableByHostInfo(ARP_BD_NODE *bd, uint32_t ipAddr, uint32_t hostKind, ARP_COMP_CB *ctx);

/// 0 when the entry follows the member ports of its bridge domain: a static or learnt one in a domain with an
/// interface.
uint32_t ARP_TABLE_DelTableBDMemDownChk(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// What follows the members of bridge domains that an interface-manager update touched.
void ARP_TABLE_DelTableBDMemDown(ARP_COMP_CB *ctx);
void ARP_TABLE_FlushTableBDMemUp(ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableBDMemFlush(ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableBDMemFlushByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelTableByBdBindVlan(ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx);

/// What commands remove. The VRF of all ones means every one.
uint32_t ARP_TABLE_SetDelFlagByType(uint32_t vrId, uint32_t vrfIndex, uint32_t type, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelAllStaticTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelStaticEntryByPort(uint32_t vrId, uint32_t port, uint16_t vlanId, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelStaticEntryByFlowId(uint32_t vrId, uint32_t flowId, ARP_COMP_CB *ctx);

/// Entries of the backup peer: all of an interface, and those of another version.
uint32_t ARP_TABLE_DelBackupTblByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_ExpireBackupEntry(ARP_IFNET *ifnet, uint32_t itemVersion, ARP_COMP_CB *ctx);

/// An interface comes back while entries from its last life still wait for their end: they go now, so that their end
/// isn't taken for that of new ones.
void ARP_TABLE_DelLeftEntries(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Makes room: deletes the oldest incomplete entry of the component or interface; fails when there is none.
uint32_t ARP_TABLE_DelFirstFakeArp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelFirstFakeArpByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_IsNeedDelDyn(const ARP_TBL_ENTRY *dynamicEntry, const ARP_TBL_ENTRY *staticEntry,
                                const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

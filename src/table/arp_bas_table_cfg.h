#pragma once

// Static entries as they are configured. Those that find no room are parked here and tried again; whether one holds on
// its interface later on is followed by validity.

#include "cmf.h"
#include "table/arp_bas_table.h"

struct ARP_PV_KEY;

/// Makes a configured entry of an image. One that finds no room is parked; one whose interface is missing is dropped.
void ARP_TABLE_AddStaticTable(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx);

/// What was there for static entries alone goes with the last one: the port/VLAN, its port and its VLAN.
void ARP_TABLE_ReleasePort(const ARP_PV_KEY &membership, uint32_t vrId, ARP_COMP_CB *ctx);

/// Places a parked configuration, now that an entry was freed: 0 when none found a place.
uint32_t ARP_TABLE_AddInvalidToValidStaticTable(ARP_COMP_CB *ctx);

/// Those that found no memory are tried again; comes every few seconds.
void ARP_TABLE_RetryParked(ARP_COMP_CB *ctx);

/// Notes whether a static entry can hold on the interface: its address lies in one of the networks there, and isn't the
/// device's own.
void ARP_TABLE_SetStaticTableFlag(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A static entry without a VLAN of its own takes that of its interface.
void ARP_TABLE_SetEthTagForStaticArp(const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry);

/// Deletes what was configured: of a VPN (all ones: of every one), behind a port in a VLAN, or of a flow.
void ARP_TABLE_DelAllStaticTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelStaticEntryByPort(uint32_t vrId, uint32_t port, uint16_t vlanId, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DelStaticEntryByFlowId(uint32_t vrId, uint32_t flowId, ARP_COMP_CB *ctx);

/// The port of a configured host came back: the host hangs from it again, and nobody is told.
uint32_t ARP_SH_CFG_ReturnPort_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// Configuration of static entries. The batches read from the message which fields decide.
uint32_t ARP_SH_CFG_Create_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_BatchDelete_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_BatchSet_StaticArp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_StaticArpEx(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_StaticArpEx(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_BatchDelete_StaticArpEx(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_StaticArpV6(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_StaticArpV6(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_BatchDelete_StaticArpV6(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

#pragma once

#include "cmf.h"
#include "table/arp_bas_table.h"

/// Places static entries that could not hold so far, as many as find a place now; gives their number.
uint32_t ARP_TABLE_AddInvalidToValidStaticTable(ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_AddInvalidStaticTable(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_AddStaticTable(const ARP_TBL_ENTRY *image, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DeleteAllInValidStaticTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupInvalidStaticTable(const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);

/// Takes the interface's static entries off into images, before it moves to another VRF.
void ARP_SH_CFG_DelAndCacheTbl(ARP_IFNET *ifnet, ARP_LIST *images, uint32_t newVrf, ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_SetStaticTableFlag(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_SetEthTagForStaticArp(const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry);
uint32_t ARP_TABLE_CreatVlanPortAndPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_TABLE_DelBdSuppNode(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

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

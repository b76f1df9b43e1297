/*
 * Ignores policies, virtual-gateway detection and their configuration. No argument is read and
 * nothing is stored, so the functions can be called in any order. Those with a result return 0,
 * the others have empty bodies.
 */
#include "interface/arp_bas_vlink.h"

uint32_t ARP_VLINK_POLICY_DeletePolicy(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_VLINK_POLICY_DeInit(ARP_VR_NODE *, ARP_COMP_CB *)
{
    return 0;
}

// Returns 0 without preparing anything on the interface; the detection calls below don't depend on
// it.
uint32_t ARP_VLINK_VIPDETCT_Init(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_VLINK_VIPDETCT_DelInit(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_VLINK_VIPDETCT_Add(ARP_IFNET *, ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *) {}

void ARP_VLINK_VIPDETCT_ProcTblDel(ARP_IFNET *, ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

void ARP_VLINK_VIPDETCT_ProcPortDetctEn(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_VLINK_VIPDETCT_RecvPkt(ARP_IFNET *, const ARP_PKT_HDR *, ARP_COMP_CB *) {}

void ARP_VLINK_VIPDETCT_SetSuccAndWriteBuf(ARP_IFNET *, ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

void ARP_VLINK_VIPDETCT_DelSuccAndWriteBuf(ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

// An accepted record leaves the interface as it was, whether it switches the feature on or off.
uint32_t ARP_SH_CFG_Create_IfVlink(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_IfVlink(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Info_IfVlink(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Create_SysVlink(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_SysVlink(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

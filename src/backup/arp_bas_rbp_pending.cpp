#include "backup/arp_bas_rbp.h"

#include "backup/arp_bas_rbp_msg.h"
#include "context.h"

uint32_t ARP_RBP_Init(ARP_COMP_CB *ctx)
{
    ctx->rbp->expireTime = 14400;
    return 0;
}

uint32_t ARP_RBP_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_RBP_CB *ARP_RBPTBL_RbpTree_Find(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_RBP_IfBindRbpByMainIf(ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_RBP_UnIfBindRbpByIfDel(ARP_IFNET *, ARP_COMP_CB *) {}

uint32_t ARP_RBP_NotifyDeAssert(ARP_RBP_CB *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RBP_NotifyBackupData(ARP_RBP_CB *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RBP_NotifyReceiveData(ARP_RBP_CB *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RBP_NotifyEqualMode(ARP_RBP_CB *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_RBP_CFG_Create_Rbp(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_RBP_CFG_Delete_Rbp(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_RBP_CFG_Set_BackupId(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_RBP_CFG_Delete_BackupId(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_RBP_CFG_IfBindRbp(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_RBP_CFG_IfUnBindRbp(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

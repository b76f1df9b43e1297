#include "access/arp_bas_eum.h"

#include "context.h"

uint32_t ARP_EUM_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EUM_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_EUM_SetMaxVerifyNum(uint32_t, ARP_COMP_CB *) {}

void ARP_EUM_ProcPdcRegMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_EUM_ProcServiceMsg(const ZEL_MSG *, uint32_t, ARP_COMP_CB *) {}

void ARP_EUM_ProcPushBeginMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_EUM_ProcBatchPushDataMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_EUM_ProcPushEndMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_EUM_ProcSeqNumErrorAckMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_EUM_ProcRealPushDataMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_EUM_ProcNotifyUserMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_EUM_ProcCsmRegMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

uint32_t ARP_EUM_SendSmoothMsg(const ZEL_MSG *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EUM_SendVerifyMsg(const ZEL_MSG *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_EUM_CreatOrResetSmoothTimer(ARP_COMP_CB *) {}

void ARP_EUM_CreatOrResetVerifyTimer(ARP_COMP_CB *) {}

void ARP_EUM_NotifyEumSeqNumError(ARP_COMP_CB *) {}

uint32_t ARP_IFAuth_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_IFAuth_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EUM_Get_IfAuth(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint8_t ARP_EUM_GetAuthState(const ARP_COMP_CB *)
{
    return 3;
}

void ARP_EUM_UpdateUserByBDVniBinding(ARP_BD_NODE *, ARP_COMP_CB *) {}

void ARP_EUM_UpdateUserByBDVniUnBinding(ARP_BD_NODE *, ARP_COMP_CB *) {}

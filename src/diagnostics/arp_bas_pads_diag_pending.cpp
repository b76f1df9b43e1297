#include "diagnostics/arp_bas_pads_diag.h"

void ARP_PADS_AddDiagReason(uint32_t, uint32_t, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_PADS_InitPadsDiagInfo(uint32_t, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_PADS_ClearPadsDiagInfo(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PADS_NotifyLdmDealCatchPkt(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_PADS_CatchPktTimeProc(ARP_COMP_CB *) {}

void ARP_PADS_SetDiagSimpleDesp(char *, size_t, ARP_COMP_CB *) {}

uint32_t ARP_SH_DISPATCH_LDMProcMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_DISPATCH_LLAProcMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

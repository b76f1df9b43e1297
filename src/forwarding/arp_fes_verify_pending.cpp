#include "forwarding/arp_fes_verify.h"

uint32_t ARP_FES_ProcFesVerifyReqMsg(const ZEL_MSG *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcVerifyStopReqMsg(const ZEL_MSG *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_ProcVerifyDataStopAckMsg(const ZEL_MSG *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_FES_ProcVerifyTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *) {}

void ARP_FES_StopThisVerify(ARP_FES_SUB_NODE *, uint16_t, ARP_COMP_CB *) {}

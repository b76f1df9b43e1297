#include "access/arp_bas_dual_pw.h"

uint32_t ARP_DUAL_PW_ProcUpdate(WireReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DUAL_PW_ProcDel(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DUAL_PW_AgingByVer(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_DUAL_PW_PathStateChg(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_DUAL_ClearDualDataByVr(uint32_t, ARP_COMP_CB *) {}

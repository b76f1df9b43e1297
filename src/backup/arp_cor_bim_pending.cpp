#include "backup/arp_cor_bim.h"

#include "backup/arp_bas_bim.h"

void ARP_BIM_IsTableCompatible_Callback(const char *, uint32_t, ARP_COMP_CB *) {}

void ARP_BIM_Get_Callback(const uint8_t *, const char *, ARP_COMP_CB *) {}

void ARP_BIM_Resume_Finish(const char *, ARP_COMP_CB *) {}

void ARP_BIM_ProcStartWork(ARP_COMP_CB *) {}

uint32_t ARP_BIM_IsBlackHole(const ARP_COMP_CB *)
{
    return 0;
}

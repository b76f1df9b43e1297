#include "security/arp_bas_detect.h"

uint32_t ARP_Detect_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Detect_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_DETECT_SetDetectFlag(ARP_TBL_ENTRY *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_SH_CFG_Create_NextHopDetect(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_SH_CFG_Delete_NextHopDetect(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

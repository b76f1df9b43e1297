#include "security/arp_bas_port_sec.h"

uint32_t ARP_Port_Sec_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Port_Sec_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Port_Sec_Cfg_Create(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_Port_Sec_Cfg_Delete(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

#include "forwarding/arp_fei_cfg.h"

uint32_t ARP_FEI_Create_GlobalAlarm(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Del_GlobalAlarm(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Create_AlarmByIf(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Del_AlarmByIf(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Create_AlarmByVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Del_AlarmByVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Create_AlarmByIfVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Del_AlarmByIfVlan(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Create_AlarmByBd(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_Del_AlarmByBd(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

uint32_t ARP_FEI_ProcGetDhcpAlarm(ARP_COMP_CB *, CMF_QUERY *)
{
    return 0;
}

uint32_t ARP_FEI_ResetDhcpAlarmStat(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return 0;
}

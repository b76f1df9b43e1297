#include "frame/arp_bas_buffer.h"

uint32_t ARP_BUFFER_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BUFFER_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BUFFER_WriteTbl(ARP_TBL_ENTRY *, uint32_t, uint8_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BUFFER_WriteVrrpTbl(ARP_TBL_ENTRY *, uint32_t, uint8_t, ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BUFFER_WriteBsuppTbl(ARP_BSUPP_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BUFFER_Flush(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BUFFER_BuildTempBuffTbl(ARP_TBL_ENTRY *, uint32_t, uint8_t, ARP_BUFF_TBL *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BUFFER_BuildTempBuffBsuppTbl(ARP_BSUPP_NODE *, uint32_t, ARP_BUFF_TBL *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Check_IsSendToVstm(const ARP_IFNET *, const ARP_TBL_ENTRY *, uint32_t)
{
    return 0;
}

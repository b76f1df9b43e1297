#include "overlay/arp_vstm_producer.h"

uint32_t ARP_P_Vstm_FsmHandle(uint32_t, WireReader, ARP_MSG_CACHE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_P_Vstm_ProcVstmMsg(WireReader, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_P_Vstm_ProcFlowCtlMsg(uint32_t, ARP_COMP_CB *) {}

void ARP_ProcVstmJobMsg(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

void ARP_P_LinkTable2VstmCache(ARP_IFNET *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_P_VSTM_FlushArpTbl(ARP_MSG_CACHE *, const ARP_BUFF_TBL *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

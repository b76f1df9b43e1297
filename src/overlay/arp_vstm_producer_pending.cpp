#include "overlay/arp_vstm_producer.h"
#include "overlay/arp_vstm_producer_fsm.h"

#include "frame/arp_bas_cache.h"

uint32_t ARP_P_Vstm_Init(ARP_COMP_CB *)
{
    return 0;
}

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

uint32_t ARP_P_VSTM_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    return ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
}

void ARP_P_VSTM_NotifyVstmDelete(ARP_BD_NODE *, ARP_COMP_CB *) {}

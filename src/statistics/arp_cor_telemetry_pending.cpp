#include "statistics/arp_cor_telemetry.h"

#include "frame/arp_bas_cache.h"

uint32_t ARP_TLMT_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TLMT_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_TLMT_VrMngInit(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_TLMT_VrMngDeInit(ARP_VR_NODE *, ARP_COMP_CB *) {}

uint32_t ARP_TLMT_IsTelmAppMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TLMT_OnMsgToTelmLib(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_TLMT_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
}

void ARP_TLMT_FlushTblSendTree(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

void ARP_TLMT_OnTimeout(ARP_COMP_CB *) {}

#include "forwarding/arp_bas_svr_fes.h"

#include "frame/arp_bas_cache.h"

uint32_t ARP_FES_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    return ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
}

uint32_t ARP_FES_FlushTblSendTree(ARP_MSG_CACHE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_FES_ProcFlowctrlNotifyMsg(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

uint32_t ARP_FES_DownloadMffMacToFes(ARP_MSG_CACHE *, const ARP_GMAC_ITEM *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_SendSessionToFes(ARP_MSG_CACHE *, const ARP_SESSION_KEY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_SendDupMacToFes(ARP_MSG_CACHE *, const ARP_DUP_MAC_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_FES_SendEventTblToFes(ARP_MSG_CACHE *, uint32_t, const uint32_t *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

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

/*
 * Stores changed table entries in the message cache through ARP_TBL_CACHE_StoreNodeBuff; the other
 * QinQ calls here do nothing or give a fixed answer.
 */
#include "interface/arp_bas_qinq.h"

#include "frame/arp_bas_cache.h"

uint32_t ARP_QINQ_FlushTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    return ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
}

void ARP_QINQ_FlushSendTree(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

void ARP_QINQ_ResetAuthState(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

void ARP_QINQ_CreateOrResetTime(ARP_MSG_CACHE *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_QinQ_ParseUserData(ARP_MSG_CACHE *, WireReader, uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_QINQ_LinkTable2EumCache(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_LinkL2BdSuppTbl2VstmCache(ARP_BD_NODE *, ARP_COMP_CB *) {}

void ARP_LinkAllL2BdSuppTbl2VstmCache(ARP_COMP_CB *) {}

// Gives 1 whatever the interface or entry, so the check turns on neither of them.
uint32_t ARP_QINQ_StaticTblCheck(const ARP_IFNET *, const ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 1;
}

uint32_t ARP_QINQ_IsPktDiscardForTrm(const ARP_IFNET *, ARP_COMP_CB *)
{
    return 0;
}

#include "frame/arp_bas_cache.h"

uint32_t ARP_CACHE_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_CACHE_DeInit(ARP_COMP_CB *)
{
    return 0;
}

ARP_MSG_CACHE *ARP_CACHE_LookupMsgCache(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_MSG_CACHE *ARP_CACHE_SearchOrCreateMsgCache(uint32_t, uint8_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_CACHE_DeleteMsgCache(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

uint32_t ARP_CACHE_DeleteMsgCacheByPid(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_CACHE_DeleteTblMsgCache(ARP_MSG_CACHE *, ARP_COMP_CB *) {}

void ARP_CACHE_SetMsgInfo(ARP_MSG_CACHE *, uint32_t) {}

void ARP_CACHE_SetMsgInfoByPid(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_CACHE_SndMsgFail(uint32_t, ARP_COMP_CB *) {}

ZEL_MSG *ARP_CACHE_FlowCtrlMalloc(uint32_t, uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_TBL_CACHE_DispatchBuff(const ARP_BUFF_TBL *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TBL_CACHE_StoreNodeBuff(const ARP_BUFF_TBL *, uint32_t, ARP_MSG_CACHE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TBL_CACHE_DispatchToSendCache(ARP_TBL_ENTRY *, ARP_COMP_CB *)
{
    return 0;
}

ARP_TBL_CACHE_NODE *ARP_TBL_CACHE_LookupNode(const ARP_BUFF_TBL *, ARP_MSG_CACHE *, ARP_COMP_CB *)
{
    return nullptr;
}

uint32_t ARP_TBL_CACHE_DeleteNode(const ARP_BUFF_TBL *, ARP_MSG_CACHE *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TBL_CACHE_RemoveFromCacheNode(ARP_TBL_CACHE_NODE *, ARP_MSG_CACHE *, ARP_COMP_CB *) {}

uint32_t ARP_TBL_CACHE_IsCacheEmpty(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

ARP_MFF_CACHE_NODE *ARP_MFF_CACHE_AddOrRenewNode(DUX_RBT_TREE *, const ARP_GMAC_ITEM *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_SESSION_CACHE_NODE *ARP_SESSION_CACHE_AddOrRenewNode(DUX_RBT_TREE *, const ARP_SESSION_KEY *, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_DUPMAC_CACHE_NODE *ARP_CACHE_DupMacInsertNode(DUX_RBT_TREE *, const ARP_DUP_MAC_RECORD *, uint32_t, uint8_t,
                                                  ARP_COMP_CB *)
{
    return nullptr;
}

ARP_IFBACKUP_CACHE_NODE *ARP_CACHE_IFBACKUP_AddOrRenewNode(uint32_t, uint32_t, DUX_RBT_TREE *, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_MFF_CACHE_DispatchGMac(const ARP_GMAC_ITEM *, uint32_t, ARP_COMP_CB *) {}

void ARP_SESSION_CACHE_Dispatch(const ARP_SESSION_KEY *, uint32_t, ARP_COMP_CB *) {}

uint32_t ARP_CACHE_DispatchDupMac(const ARP_DUP_MAC_NODE *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_CACHE_EventTbl_Dispatch(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_CACHE_IFBACKUP_BatchAdd(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_CACHE_DUPMAC_WriteToCache(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_BSUPP_CACHE_DispatchToSendCache(ARP_BSUPP_NODE *, ARP_COMP_CB *) {}

void ARP_CACHE_ProcTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *) {}

uint32_t ARP_CACHE_ProcJob(uintptr_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MNT_GetMsgCache(ARP_TextWriter &, ARP_INNER_DATA_QRY *, ARP_COMP_CB *)
{
    return 0;
}

#include "security/arp_bas_sec_table.h"

uint32_t ARP_SEC_TL_PUB_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_TL_PUB_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_ReplyPkt_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SEC_ReplyPkt_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_SEC_AddWaitAckNode(ARP_TBL_ENTRY *, const ARP_TBL_DATA *, ARP_COMP_CB *) {}

void ARP_SEC_DelWaitAckNodeByKey(ARP_IFNET *, ARP_TBL_ENTRY *, ARP_COMP_CB *) {}

uint32_t ARP_SEC_CheckArpFixCfg(ARP_TBL_ENTRY *, ARP_IFNET *, const ARP_TBL_DATA *, uint32_t, ARP_COMP_CB *)
{
    return 1;
}

void ARP_SEC_ReplyPkt_SearchAndDelete(uint32_t, uint32_t, ARP_COMP_CB *) {}

void ARP_SEC_ReplyPkt_DeleteByUpdatingArpTbl(ARP_TBL_ENTRY *, ARP_IFNET *, ARP_COMP_CB *) {}

ARP_SEC_REPLY_PKT_NODE *ARP_SEC_ReplyPkt_Search(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

ARP_SEC_REPLY_PKT_NODE *ARP_SEC_ReplyPkt_GetFirstMatchNode(uint32_t, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_SEC_ReplyPkt_Delete(ARP_SEC_REPLY_PKT_NODE *, ARP_COMP_CB *) {}

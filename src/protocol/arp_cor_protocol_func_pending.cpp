/*
 * Gives the handling of duplicate MACs and address conflicts bodies without effect: the parameters
 * have no names, so neither the context nor what a pointer leads to is read or written. A status
 * is 0 except in ARP_PROTOCOL_FUNC_CheckSendConflictPkt, look-ups and keepers answer null, and the
 * void functions return at once. No state is shared here, and the calls need no order.
 */
#include "protocol/arp_cor_protocol_func.h"

uint32_t ARP_DupMac_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_DupMac_DeInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PROTOCOL_FUNC_DealDupMac(const ARP_PKT_HDR *, const ARP_LINK_INFO *, ARP_COMP_CB *)
{
    // 0 comes back for whatever packet is given, and no record is made of its sender.
    return 0;
}

ARP_DUP_MAC_NODE *ARP_PROTOCOL_FUNC_GetMacDupRecord(const ARP_DUP_MAC_RECORD *, ARP_COMP_CB *)
{
    // Null whatever the key, so a caller has to test the result before it reads a record.
    return nullptr;
}

void ARP_PROTOCOL_FUNC_KeepDupMac(const ARP_DUP_MAC_RECORD &, uint32_t, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_ForgetDupMac(const ARP_DUP_MAC_RECORD &, ARP_COMP_CB *) {}

ARP_MAC_CONFLICT_NODE *ARP_PROTOCOL_FUNC_KeepMacConflict(const ARP_CONFLICT_KEY &, ARP_COMP_CB *)
{
    // No node is made for the key, and the caller gets null instead of something to fill.
    return nullptr;
}

ARP_MAC_IP_CONFLICT_NODE *ARP_PROTOCOL_FUNC_KeepMacIpConflict(const ARP_CONFLICT_KEY &, ARP_COMP_CB *)
{
    return nullptr;
}

void ARP_PROTOCOL_FUNC_ForgetMacConflict(const ARP_CONFLICT_KEY &, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_ForgetMacIpConflict(const ARP_CONFLICT_KEY &, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_ForgetAllConflicts(ARP_COMP_CB *) {}

uint32_t ARP_PROTOCOL_FUNC_DelVrDupItem(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_PROTOCOL_FUNC_ExprireDupMac(ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_RenewDupMacTime(ARP_COMP_CB *) {}

uint32_t ARP_PROTOCOL_FUNC_GetDupMacInfo(ARP_COMP_CB *, CMF_QUERY *)
{
    // The query is left as the caller handed it over; 0 does not mean that records were put into
    // it.
    return 0;
}

void ARP_PROTOCOL_FUNC_AlarmExceedEntries(ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_AlarmExceedEntriesResume(ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntries(uint32_t, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntriesResume(ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_AlarmExceedSuppEntries(uint32_t, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_AlarmExceedSuppEntriesResume(ARP_COMP_CB *) {}

uint32_t ARP_PROTOCOL_FUNC_CheckSendConflictPkt(ARP_IFNET *, const ARP_IF_POLICY *, const ARP_PKT_HDR *,
                                                const ARP_LINK_INFO *, ARP_IP_CONFLICT_NODE **, ARP_COMP_CB *)
{
    // The one status here that is not 0. The conflict pointer behind the fifth parameter is not
    // written, so after this result it still has the value that the caller gave it.
    return ARP_RESULT_FAIL;
}

uint32_t ARP_PROTOCOL_PUB_SendReplyGratisPkt(ARP_IP_CONFLICT_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PROTOCOL_FUNC_LogIpConflict(uint32_t, ARP_IP_CONFLICT_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PROTOCOL_FUNC_IP_CONFLICT_Check(ARP_IFNET *, const ARP_PKT_HDR *, const ARP_LINK_INFO *,
                                             const ARP_IF_POLICY *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_PROTOCOL_FUNC_AlarmConflictProc(uint32_t, ARP_IFNET *, const ARP_PKT_HDR *, const ARP_LINK_INFO *,
                                         ARP_COMP_CB *)
{
}

void ARP_PROTOCOL_FUNC_RemoveConflictNodeByIf(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_RemoveConflictNodeByIpAddr(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_RmMacIpConflictNodeByIf(ARP_IFNET *, uint32_t, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_RmMacIpConflictNode4IfIpChg(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_RmMacConflictNodeByIf(ARP_IFNET *, ARP_COMP_CB *) {}

void ARP_PROTOCOL_FUNC_RmMacConflictNodeByMac(ARP_IFNET *, const ARP_MAC &, ARP_COMP_CB *) {}

/*
 * Gives the handling of route management messages, and the applying, releasing and subscribing of
 * its services, bodies that do no work: arguments go unread, and the result is 0 or nothing.
 */
#include "frame/arp_cor_msg_proc.h"

uint32_t ARP_MSG_PUB_ProcRmMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_ApplyServiceRm(const ARP_RM_SER_KEY *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_ReleaseServiceRm(const ARP_RM_APP_SER_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_SubscribeRm(ARP_RM_LOCAL_RT_ENTRY *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_MSG_PUB_ProcApplyServiceToRMTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *) {}

uint32_t ARP_MSG_PUB_ReApplyServiceRmByVr(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_MSG_PUB_ReleaseApplySerRmByVr(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

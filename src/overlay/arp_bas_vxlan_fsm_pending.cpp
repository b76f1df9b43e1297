/*
 * Offers the calls of the tunnel exchange without running one: start, stop and status changes do
 * nothing, and every message type gives ARP_VXLAN_NO_EVENT.
 */
#include "overlay/arp_bas_vxlan_fsm.h"

void ARP_VXLAN_StartFsm(ARP_PARTNER_ITEM *, ARP_COMP_CB *) {}

void ARP_VXLAN_StopFsm(ARP_PARTNER_ITEM *, ARP_COMP_CB *) {}

void ARP_MSG_PUB_ProcNVO3StatusChange(ARP_PARTNER_ITEM *, const HAF_PARTNER *, ARP_COMP_CB *) {}

uint32_t ARP_VXLAN_GetInnerEvt(uint32_t, ARP_COMP_CB *)
{
    return ARP_VXLAN_NO_EVENT;
}

const char *ARP_VXLAN_GetEvtName(uint32_t)
{
    return "";
}

uint32_t ARP_VXLAN_FsmHandle(uint32_t, ARP_PARTNER_ITEM *, WireReader, ARP_COMP_CB *)
{
    return 0;
}

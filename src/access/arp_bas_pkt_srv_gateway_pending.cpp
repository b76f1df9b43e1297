#include "access/arp_bas_pkt_srv.h"

uint32_t ARP_PKT_SRV_GateWayReq(const ARP_PKT_SRV_REQUESTER &, const ARP_PKT_SRV_REQ &, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_PKT_SRV_DelGateWayReqNode(const ARP_PKT_SRV_REQ &, const ARP_PKT_SRV_REQUESTER &, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_SRV_ProcGateWayReply(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_PKT_SRV_StackReq(uint32_t, const ARP_PKT_SRV_REQ &, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

uint32_t ARP_PKT_SRV_StackCancel(uint32_t, ARP_COMP_CB *)
{
    return ARP_RESULT_FAIL;
}

void ARP_PKT_SRV_NotifyIpConflict(uint32_t, ARP_COMP_CB *) {}

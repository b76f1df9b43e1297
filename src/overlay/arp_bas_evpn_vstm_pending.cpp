#include "overlay/arp_bas_evpn_vstm.h"

uint32_t ARP_EVPN_VSTM_ProcBatchBeginMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EVPN_VSTM_ProcBatchUpdateMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EVPN_VSTM_ProcBatchEndMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EVPN_VSTM_ProcRealUpdateMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_EVPN_VSTM_ProcSeqErrAck(WireReader, ARP_COMP_CB *)
{
    return 0;
}

void ARP_EVPN_VSTM_DelAllTimer(ARP_VR_NODE *, ARP_COMP_CB *) {}

void ARP_EVPN_VSTM_UpdataUserStatic(uint32_t, uint32_t, ARP_COMP_CB *) {}

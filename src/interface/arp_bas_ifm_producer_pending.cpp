#include "interface/arp_bas_ifm_producer.h"

uint32_t ARP_IFM_Register(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_DISPATCH_IfmMsg_ProcCollectSrv(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_DISPATCH_IfmMsg_ProcCollectData(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_DISPATCH_IfmMsg_ProcChgSrv(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFM_RealNotifyAck(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_IFM_LinkDetctSrv(ARP_LINK_NODE *, uint32_t, ARP_COMP_CB *) {}

void ARP_IFM_LinkDtcNotify(ARP_LINK_NODE *, ARP_COMP_CB *) {}

void ARP_IFM_ClearAllSmthTransId(ARP_COMP_CB *) {}

uint32_t ARP_IFM_FsmChangeState(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_IFM_ClearProduced(ARP_COMP_CB *) {}

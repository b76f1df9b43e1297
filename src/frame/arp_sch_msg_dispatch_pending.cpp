/*
 * Takes messages, timeouts and subscription requests without acting on them: the arguments stay
 * unread, the `handled` flag is left as it was, and functions with a result return 0.
 */
#include "frame/arp_sch_msg_dispatch.h"

uint32_t ARP_SH_DISPATCH_Msg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_DISPATCH_MsgPreproc(const ZEL_MSG *, uint8_t *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_SH_DISPATCH_FlowctrlNotifyMsg(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_TIMER_CALLBACK_ProcTimeout(const ZEL_MSG *, ARP_COMP_CB *) {}

uint32_t ARP_SH_DISPATCH_SubsComp(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SH_DISPATCH_UnSubsComp(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

void ARP_SH_DISPATCH_EndOfCall(ARP_COMP_CB *) {}

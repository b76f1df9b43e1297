/*
 * Accepts a notice of the forwarding engine, reads nothing of it and returns 0.
 */
#include "frame/arp_sch_msg_fes.h"

uint32_t ARP_SH_DISPATCH_ProcFesNotifyMsg(WireReader, ARP_COMP_CB *)
{
    return 0;
}

#include "frame/arp_sch_msg_arpi.h"

uint32_t ARP_SH_DISPATCH_ArpMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

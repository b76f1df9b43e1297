#include "interface/arp_sch_msg_ifm.h"

uint32_t ARP_SH_DISPATCH_IfmMsg(const ZEL_MSG *, ARP_COMP_CB *)
{
    return 0;
}

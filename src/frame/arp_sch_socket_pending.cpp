#include "frame/arp_sch_socket.h"

uint32_t ARP_SCH_SOCK_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SCH_SOCK_DeInit(ARP_COMP_CB *)
{
    return 0;
}

#include "frame/arp_bas_socket.h"

uint32_t ARP_Sock_Init(ARP_VR_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Sock_DeInit(ARP_VR_NODE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SOCK_GetHandle(uint32_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SOCK_IsSockUp(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SOCK_SendPktToSock(uint32_t, const uint8_t *, uint32_t, uintptr_t, ARP_SOCK_OPTION_PROC, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SOCK_SetPathOpt(uint8_t *, uint32_t, uint32_t, uint32_t, uint32_t, uint8_t)
{
    return 0;
}

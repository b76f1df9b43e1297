#include "frame/arp_sch_socket.h"

uint32_t ARP_SCH_SOCK_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_SCH_SOCK_DeInit(ARP_COMP_CB *)
{
    return 0;
}

void ARP_SCH_SOCK_StartWork(ARP_COMP_CB *) {}

void ARP_SCH_SOCK_NewBackup(ARP_COMP_CB *) {}

void ARP_SCH_SOCK_BackupReady(ARP_COMP_CB *) {}

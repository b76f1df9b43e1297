#pragma once

// What the platform's socket adapter must know of the board. The sockets themselves are in arp_bas_socket.

#include "frame/types.h"

/// Registers with the platform's socket adapter.
uint32_t ARP_SCH_SOCK_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SCH_SOCK_DeInit(ARP_COMP_CB *ctx);

/// The board's role as the socket adapter must know it: work starts, a standby appeared, the standby is ready.
void ARP_SCH_SOCK_StartWork(ARP_COMP_CB *ctx);
void ARP_SCH_SOCK_NewBackup(ARP_COMP_CB *ctx);
void ARP_SCH_SOCK_BackupReady(ARP_COMP_CB *ctx);

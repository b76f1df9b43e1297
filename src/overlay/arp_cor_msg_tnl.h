#pragma once

// Messages from and to a tunnel service. When which of them is due is decided in arp_bas_vxlan_fsm.

#include "frame/wire.h"

struct ARP_PARTNER_ITEM;

constexpr size_t ARP_TNL_HEAD_LENGTH = 20;  // of every block to and from the tunnel service

/// Requests to a tunnel service: for its service, for all tunnels, and to be told all anew after a gap in the sequence.
void ARP_COR_PUB_SendApplyServiceMsg(const ARP_PARTNER_ITEM &partner, uint32_t transactionNo, ARP_COMP_CB *ctx);
void ARP_COR_PUB_SendSubscribeMsg(const ARP_PARTNER_ITEM &partner, uint32_t transactionNo, ARP_COMP_CB *ctx);
void ARP_COR_PUB_SendSeqErrNotifyMsg(const ARP_PARTNER_ITEM &partner, uint32_t transactionNo, ARP_COMP_CB *ctx);

/// Puts the tunnels and VNIs of a block into the table.
void ARP_COR_PUB_ProcUpdateTnlMsg(WireReader block, ARP_COMP_CB *ctx);

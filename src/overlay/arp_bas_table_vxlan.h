#pragma once

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_TBL_ENTRY;
struct ARP_VXLAN_BASE_INFO;

/// Ties an entry to the tunnel it leads through (operation 1), and unties it (2).
uint32_t ARP_TBL_AttachOrDetachVxlanTnl(ARP_TBL_ENTRY *entry, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_TBL_ProcVxlanTnlBindRelation(ARP_TBL_ENTRY *entry, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_TBL_UpdateVxlanTnlId(ARP_TBL_ENTRY *entry, uint32_t operation, ARP_COMP_CB *ctx);
uint32_t ARP_TBL_FillVxlanVniKeyBySuppData(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host,
                                           ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx);

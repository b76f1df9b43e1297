#pragma once

// What becomes of a bridge domain's entries when its members go down, come up or are flushed, or one of its VLANs goes.
// An update of the interface manager is collected first (ARP_IFM_BD_CHANGES), so that each domain is walked once.

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_TBL_ENTRY;

void ARP_TABLE_DelTableBDMemDown(ARP_COMP_CB *ctx);
void ARP_TABLE_FlushTableBDMemUp(ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableBDMemFlush(ARP_COMP_CB *ctx);
void ARP_TABLE_DelTableByBdBindVlan(ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx);

/// 0 when the entry follows the member ports of its bridge domain: a static or learnt one in a domain with an
/// interface.
uint32_t ARP_TABLE_DelTableBDMemDownChk(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

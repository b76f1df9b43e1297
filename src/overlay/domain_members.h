#pragma once

// The members of bridge domains, and the VLANs that are bound to them.

#include "frame/types.h"
#include "zel.h"

struct ARP_BD_NODE;

/// True when the interface is a member of the bridge domain.
bool ARP_BD_IsBdMember(const ARP_BD_NODE *bd, uint32_t ifIndex);

/// Reads the members and bound VLANs of a bridge domain from the configuration database, and forgets them. A replay
/// hands them over itself, after the domain.
void ARP_BD_GetBdMemDataAndSubIf(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
void ARP_BD_GetBdBindVlanAndSubPV(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
void ARP_BD_DelAllBDMember(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
void ARP_BD_DelAllBDVlan(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);

/// How many members of a bridge domain end an M-LAG here.
uint32_t ARP_BD_CountMLagPorts(const ARP_BD_NODE &bd, ARP_COMP_CB *ctx);

/// Configuration of members, and of VLANs that are bound to a bridge domain.
uint32_t ARP_BD_CFG_Create_BDMember(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Delete_BDMember(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_BdbindVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_BdbindVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

#pragma once

// Displays the partners: who they are, their pipes, and what waits for them.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// One partner a page, or the one with the given pid.
uint32_t ARP_MNT_GetPartner(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// One message cache a page, or that of the given destination.
uint32_t ARP_MNT_GetMsgCache(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// What was counted on pipes, and the pipes themselves.
uint32_t ARP_MNT_GetPipeStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetLlaPipeInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

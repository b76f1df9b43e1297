#pragma once

// Displays entries, who keeps missing, and what was counted of entries and packets.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// Entries, and what was counted of them and of packets.
uint32_t ARP_MNT_GetArpTableByIp(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_Test(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetPktStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_Get_GetTblInfoStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// How long an address that keeps missing has to wait.
uint32_t ARP_MNT_GetMissAmerInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

#pragma once

// Displays entries, and what was counted of them and of packets.

#include "frame/types.h"
#include "security/vlan_hosts_query.h"

struct ARP_INNER_DATA_QRY;
class ARP_TextWriter;

/// Entries, and what was counted of them and of packets.
uint32_t ARP_MNT_GetArpTableByIp(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_Test(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetPktStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_Get_GetTblInfoStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

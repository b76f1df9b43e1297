#pragma once

// Displays access users: their interfaces, groups and managers, what was counted, and which are traced.

#include "frame/types.h"
#include "security/vlan_hosts_query.h"

struct ARP_INNER_DATA_QRY;
class ARP_TextWriter;

/// Access users: their interfaces, groups and managers, what was counted of them, and which are traced.
uint32_t ARP_MNT_GetBasIfInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasIfGroupInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasUserInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasStatInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasBumInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetTraceInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

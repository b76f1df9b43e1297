#pragma once

// Displays interfaces, and the VLANs that end on them.

#include "frame/types.h"
#include "security/vlan_hosts_query.h"

struct ARP_INNER_DATA_QRY;
class ARP_TextWriter;

/// An interface, and the VLANs that end on it.
uint32_t ARP_MNT_GetIfnet(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetVChannel(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetDot1qInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetQinqMatchInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

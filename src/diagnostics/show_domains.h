#pragma once

// Displays bridge domains, their VNIs and hosts.

#include "frame/types.h"

struct ARP_INNER_DATA_QRY;
class ARP_TextWriter;

/// A bridge domain with its hosts, members and VLANs; the VNI of one; the hosts behind a VNI.
uint32_t ARP_MNT_GetBdInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetVniInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBroadcastInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

#pragma once

// Displays of the exchange with the host-route service, and commands that change it by hand.

#include "frame/types.h"

struct ARP_INNER_DATA_QRY;
class ARP_TextWriter;

/// The state of the exchange, of each VR's as consumer, or of the producer's; hosts that wait for a redirect entry.
uint32_t ARP_MNT_GetVstmInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetRdUserInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Commands that set sequence numbers, put a hundred hosts into a bridge domain, and one with its redirect entry.
uint32_t ARP_MNT_SetVstmSeq(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_InsertRdData(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_OperateRdTable(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

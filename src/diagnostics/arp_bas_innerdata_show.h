#pragma once

#include "diagnostics/arp_bas_innerdata.h"

/// The component itself: what it is and does now, its wheels of timers, its warm restart, its black box.
uint32_t ARP_MNT_GetLocalData(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetTimerQueue(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_SoftRestartInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBBoxBrief(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBBox(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// An interface, and the VLANs that end on it.
uint32_t ARP_MNT_GetIfnet(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetVChannel(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetDot1qInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetQinqMatchInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Entries, and what was counted of them and of packets.
uint32_t ARP_MNT_GetArpTableByIp(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_Test(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetPktStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_Get_GetTblInfoStat(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

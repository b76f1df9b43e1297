#pragma once

// Displays access users, and what is done for other components: pseudowires, NAT ranges and the packet service.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// Access users: their interfaces, groups and managers, what was counted of them, and which are traced.
uint32_t ARP_MNT_GetBasIfInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasIfGroupInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasUserInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasStatInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetBasBumInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetTraceInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// All pseudowires of dual-homed sites, or an instance with its packets.
uint32_t ARP_MNT_Get_GetPwInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The applications that watch layer-2 VPNs, or one of them, with what they have not answered.
uint32_t ARP_MNT_GetL2VpnInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The NAT ranges of a VR, and how its announcement goes.
uint32_t ARP_MNT_GetNatPool(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_GetNatGra(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The packets that wait in the packet service.
uint32_t ARP_MNT_GetPkgSrvInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// Forgets what the packet service recorded.
uint32_t ARP_MNT_ClearServiceRecord(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

#pragma once

// Displays who is watched, held apart or limited, and who is looked for.

#include "frame/types.h"

class ARP_TextWriter;
struct ARP_INNER_DATA_QRY;

/// Detection of an interface's link, and of next hops.
uint32_t ARP_MNT_GetLinkDetect(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);
uint32_t ARP_MNT_DetectInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// A VLAN with MAC-forced forwarding: its settings, and its gateways one a page.
uint32_t ARP_MNT_GetMffInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// How many hosts an interface may have.
uint32_t ARP_Port_Sec_MntGetPortSec(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// A reply that is kept until its entry was probed.
uint32_t ARP_MNT_tblProbeCacheInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// The addresses whose entries don't expire, with the peers that named them.
uint32_t ARP_MNT_WhitelistInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

/// How the hosts around a VR are looked for.
uint32_t ARP_MNT_GetSmartDiscInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx);

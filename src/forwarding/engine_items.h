#pragma once

// Records as the forwarding engines read them: whole tables that one subscribes to (arp_bas_fes), then each change.
// Engines don't confirm or refuse single ones: one that lacks some asks for its tables anew or compares them
// (engine_verification). `value` is the zeroed room of one item.

#include "frame/wire.h"

struct ARP_BUFF_TBL;
struct ARP_DUP_MAC_RECORD;
struct ARP_GMAC_ITEM;
struct ARP_SESSION_KEY;
struct ARP_TNL_CACHE_ITEM;

/// An entry with the way to its host; without that when its interface has gone.
void ARP_FES_WriteEntry(HostWriter value, const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx);
void ARP_FES_WriteEntryKey(HostWriter value, const ARP_BUFF_TBL &change);

void ARP_FES_WriteTunnel(HostWriter value, const ARP_TNL_CACHE_ITEM &tunnel);
void ARP_FES_WriteGatewayMac(HostWriter value, const ARP_GMAC_ITEM &gateway);
void ARP_FES_WriteSession(HostWriter value, const ARP_SESSION_KEY &session, const ARP_COMP_CB *ctx);
void ARP_FES_WriteDupMac(HostWriter value, const ARP_DUP_MAC_RECORD &record);

/// A notice that we want from the forwarding engines of a port group.
void ARP_FES_WriteEvent(HostWriter value, uint32_t event, uint32_t portGroup, const ARP_COMP_CB *ctx);

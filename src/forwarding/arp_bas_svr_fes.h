#pragma once

// What subscribed forwarding engines are sent: whole tables, and every change.

#include "frame/types.h"

struct ARP_BUFF_TBL;
struct ARP_DUP_MAC_NODE;
struct ARP_GMAC_ITEM;
struct ARP_MSG_CACHE;
struct ARP_SESSION_KEY;

/// Hands entry changes to one forwarding-entry destination; they wait in its cache until they can leave.
uint32_t ARP_FES_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);

/// Sends what waits in the destination's cache, tunnels first, as far as flow control lets it.
uint32_t ARP_FES_FlushTblSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Flow control towards a forwarding-entry destination was lifted.
void ARP_FES_ProcFlowctrlNotifyMsg(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Tell a destination that a gateway's MAC, a session or a duplicate MAC came (ARP_BUFF_ADD) or went (ARP_BUFF_DELETE).
void ARP_FES_DownloadMffMacToFes(ARP_MSG_CACHE *cache, const ARP_GMAC_ITEM *change, uint8_t operation,
                                 ARP_COMP_CB *ctx);
uint32_t ARP_FES_SendSessionToFes(ARP_MSG_CACHE *cache, const ARP_SESSION_KEY *session, uint8_t operation,
                                  ARP_COMP_CB *ctx);
uint32_t ARP_FES_SendDupMacToFes(ARP_MSG_CACHE *cache, const ARP_DUP_MAC_NODE *record, uint8_t operation,
                                 ARP_COMP_CB *ctx);

/// The same for port groups, whose notices we want.
uint32_t ARP_FES_SendEventTblToFes(ARP_MSG_CACHE *cache, uint32_t operation, const uint32_t *portGroups, uint32_t count,
                                   ARP_COMP_CB *ctx);

/// Moves on to the next session that the forwarding engine is to have, from a zeroed key to the first; false behind the
/// last one.
bool ARP_STB_GetNextTblByKey(ARP_SESSION_KEY *session, ARP_COMP_CB *ctx);

/// Sends a subscriber a whole table (ARP_FES_DATA_ID), and the end of its batch behind the last item.
void ARP_FES_SmoothTableToFes(uint32_t pid, uint16_t tableId, ARP_COMP_CB *ctx);

/// Sends all that waits for a destination, and ends the batches behind it. False when something is left.
bool ARP_FES_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Forgets what waits of a table that its subscriber gave up.
void ARP_FES_DropTable(ARP_MSG_CACHE *cache, uint16_t tableId, ARP_COMP_CB *ctx);

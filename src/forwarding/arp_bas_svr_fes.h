#pragma once

// What subscribed forwarding engines are sent: whole tables, and every change.

#include "frame/arp_bas_buffer.h"
#include "frame/types.h"

struct ARP_DUP_MAC_NODE;
struct ARP_MSG_CACHE;

/// A gateway's MAC in a VLAN.
struct ARP_GMAC_ITEM {
    uint32_t VrId;
    uint16_t VlanId;
    ARP_MAC mac;
};

enum ARP_SESSION_KIND : uint8_t { ARP_SESSION_BD = 1, ARP_SESSION_IF = 2 };

/// A bridge domain or interface whose packets the forwarding engine is to bring up.
struct ARP_SESSION_KEY {
    uint8_t kind;  // ARP_SESSION_KIND
    uint32_t VrId;
    uint32_t BdId;
    uint32_t IfIndex;
};

/// Hands entry changes to one forwarding-entry destination; they wait in its cache until they can leave.
uint32_t ARP_FES_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);

/// Sends what waits in the destination's cache, tunnels first, as far as flow control lets it.
uint32_t ARP_FES_FlushTblSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Flow control towards a forwarding-entry destination was lifted.
void ARP_FES_ProcFlowctrlNotifyMsg(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Tell every forwarding engine that takes such items that one came (ARP_BUFF_ADD) or went (ARP_BUFF_DELETE): a
/// gateway's MAC, a session, a duplicate MAC, a port group whose notices we want.
void ARP_MFF_CACHE_DispatchGMac(const ARP_GMAC_ITEM *gateway, uint8_t operation, ARP_COMP_CB *ctx);
void ARP_SESSION_CACHE_Dispatch(const ARP_SESSION_KEY *session, uint8_t operation, ARP_COMP_CB *ctx);
void ARP_CACHE_DispatchDupMac(const ARP_DUP_MAC_NODE *record, uint8_t operation, ARP_COMP_CB *ctx);
void ARP_CACHE_EventTbl_Dispatch(uint8_t operation, uint32_t portGroupId, ARP_COMP_CB *ctx);

/// Tell one engine of what is there.
void ARP_FES_SendSessionToFes(ARP_MSG_CACHE *cache, const ARP_SESSION_KEY &session, ARP_COMP_CB *ctx);
void ARP_FES_SendDupMacToFes(ARP_MSG_CACHE *cache, const ARP_DUP_MAC_NODE &record, ARP_COMP_CB *ctx);

/// Moves on to the next session that the forwarding engine is to have, from a zeroed key to the first; false behind the
/// last one.
bool ARP_STB_GetNextTblByKey(ARP_SESSION_KEY *session, ARP_COMP_CB *ctx);

/// Sends a subscriber a whole table (ARP_FES_DATA_ID), and the end of its batch behind the last item.
void ARP_FES_SmoothTableToFes(uint32_t pid, uint16_t tableId, ARP_COMP_CB *ctx);

/// Sends all that waits for a destination, and ends the batches behind it. False when something is left.
bool ARP_FES_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Forgets what waits of a table that its subscriber gave up; and of all that aren't entries.
void ARP_FES_DropTable(ARP_MSG_CACHE *cache, uint16_t tableId, ARP_COMP_CB *ctx);
void ARP_FES_DropItems(ARP_MSG_CACHE *cache);

#pragma once

// The numbered stream of entries from the primary board to the standby. A batch brings the whole table between a begin
// and an end that the standby acknowledges; after it, changes follow one by one. The standby reports a gap in the
// numbers, and the primary begins anew. Boards of two versions understand each other (record_numbers).

#include "frame/wire.h"

struct ARP_BUFF_TBL;
struct ARP_MSG_CACHE;

/// Sends a new standby all that it must know, in a fixed order; entries go on in later messages.
void ARP_HA_BringUpToDate(ARP_COMP_CB *ctx);

/// A change beside the entries is lost, since it could not be sent: the next sign of life brings all that there is.
void ARP_HA_NoteLostChange(ARP_COMP_CB *ctx);

/// Forgets how far the exchange of entries with the other board was. The entries stay.
void ARP_HA_ResetBatch(ARP_COMP_CB *ctx);

/// Sends the standby all entries once more.
void ARP_HA_BeginAnew(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Sends the entry changes that wait for the standby.
void ARP_HA_FlushSendArpTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Flow control towards the standby was lifted.
void ARP_HA_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Hands entry changes to the standby; they wait in its cache until they can leave.
void ARP_HA_FlushTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);

/// A backup message of typed records, or one of the numbered stream of entries; `body` from offset 12 on.
void ARP_HA_ProcBackupMsg(const ZEL_MSG *message, WireReader body, ARP_COMP_CB *ctx);
void ARP_HA_ProcNewBackupMsg(const ZEL_MSG *message, WireReader body, ARP_COMP_CB *ctx);

/// Tells the standby that a batch begins (code 1) or ended (3).
void ARP_HA_SendSmthBackupMsg(uint32_t code, ARP_COMP_CB *ctx);

/// True while a batch towards the standby is under way or waits to be tried again.
bool ARP_HA_IsSmoothing(const ARP_COMP_CB *ctx);

#pragma once

// What the standby is told of a host: the record that ARP_HA_BuildBackupArpTbl writes on the primary, and what the
// standby makes of it. The messages around the records are those of arp_bas_ha.

#include "frame/wire.h"

struct ARP_BUFF_TBL;
struct ARP_IFNET;
struct ARP_PV_KEY;

constexpr uint16_t ARP_HA_TBL_RECORD = 116;  // bytes of an entry; an older standby takes no longer ones

/// Writes the record of an entry change.
void ARP_HA_BuildBackupArpTbl(WireWriter &writer, const ARP_BUFF_TBL &change);

/// Queues the whole table for the standby.
void ARP_HA_BatchBackupArpEntry(ARP_COMP_CB *ctx);

/// Apply records on the standby: the first to messages of the numbered stream, the second to those of typed records,
/// `body` from offset 12 on.
void ARP_HA_ProcNewTblBackup(WireReader body, ARP_COMP_CB *ctx);
void ARP_HA_ProcTblBackupMsg(WireReader body, ARP_COMP_CB *ctx);

/// A batch begins on the standby, and ends: what it did not bring is deleted.
void ARP_HA_InitTblItem(ARP_COMP_CB *ctx);
void ARP_HA_ExpireTbl(ARP_COMP_CB *ctx);

/// Makes the port/VLAN that a told entry of a VLAN interface hangs from: it may not be known here yet.
void ARP_HA_UpdatePV(const ARP_IFNET &ifnet, const ARP_PV_KEY &place, ARP_COMP_CB *ctx);

/// The same for any port that an entry was found behind.
void ARP_HA_AssumePV(const ARP_PV_KEY &place, uint32_t vrId, ARP_COMP_CB *ctx);

#pragma once

// Entries on VXLAN tunnels, which a centralised gateway shares with its peer. Each record carries the tunnel's ends;
// the M-LAG peer finds its own tunnel between them.

#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_bas_dfs_rcv_tbl.h"

struct ARP_TBL_DATA;

constexpr size_t ARP_DFS_ADD_LENGTH = 36;  // of a record without a tunnel

/// 1 when the M-LAG peer may know an entry in spite of its tunnel: on a centralised gateway alone.
uint32_t ARP_DFS_VxlanTblNeedBackup(const ARP_TBL_ENTRY *entry, const ARP_COMP_CB *ctx);

/// An end of a tunnel of this type as text, empty for other types: ARP_DFS_TunnelEnd(type, address).text
struct ARP_DFS_TunnelEnd {
    char text[48] = "";

    ARP_DFS_TunnelEnd(uint8_t tunnelType, const uint32_t (&address)[4]);
};

/// Notes the tunnel of an entry; writes it behind a record, and tells how many bytes that takes.
void ARP_DFS_BuildBufferTnlInfo(ARP_DFS_TUNNEL *tunnel, const ARP_TBL_ENTRY *entry);
size_t ARP_DFS_GetBufferExtLen(uint8_t tunnelType);
void ARP_DFS_BuildArpTnlInfo(WireWriter &out, const ARP_DFS_TUNNEL &tunnel);

/// Whether the length of a received record, of an entry that the M-LAG peer added, fits what it carries.
enum ARP_DFS_LENGTH_CHECK { ARP_DFS_LENGTH_GOOD = 0, ARP_DFS_LENGTH_WRONG = 1, ARP_DFS_LENGTH_SKIP = 2 };
ARP_DFS_LENGTH_CHECK ARP_DFS_RcvTblLenCheck(uint32_t vrId, WireReader record, ARP_COMP_CB *ctx);

/// Reads the tunnel of a record whose length was checked.
void ARP_DFS_ExtraDfsTblExtInfo(WireReader record, ARP_DFS_TUNNEL *tunnel);

/// Fills the data of an entry that lies on a tunnel; fails when this device has no such tunnel up for its VNI.
uint32_t ARP_DFS_FillArpTblTnlData(const ARP_DFS_CB *dfs, ARP_TBL_DATA *data, const ARP_DFS_RCV_TBL *received,
                                   ARP_COMP_CB *ctx);

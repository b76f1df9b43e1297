#pragma once

// The gateway's entries for remote hosts of bridge domains: built as hosts come, and removed as they go.

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_IFNET;
struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;

/// What traffic for a remote host needs to reach it.
struct ARP_FLOW_DATA {
    uint32_t vni;
    uint32_t destinationVtep, sourceVtep;
    uint32_t ifIndex;  // of the bridge domain
    uint32_t bdId;
    ARP_MAC mac;
};

/// Builds or removes the entries that remote hosts give an interface: control entries and redirect entries.
void ARP_TABLE_AddCtlTblByIfNet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_AddRdTblByIfNet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_DelRdTblByIfNet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// An interface leaves its bridge domain: what it learnt there goes, and configured hosts are in none.
void ARP_TABLE_LeaveBd(ARP_IFNET *gateway, ARP_COMP_CB *ctx);

/// Our own end of a bridge domain's tunnels has changed: entries towards remote hosts follow it.
void ARP_TABLE_FollowSource(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

/// Fills a host image from an entry, with the interface behind which the host sits; and only the tunnel end of one.
void ARP_TABLE_BuildBSuppByTbl(const ARP_TBL_ENTRY *entry, ARP_BSUPP_NODE *image, uint32_t outIfIndex,
                               ARP_COMP_CB *ctx);
void ARP_TABLE_BuildBSuppVtepByTbl(const ARP_TBL_ENTRY *entry, ARP_BSUPP_NODE *image);

/// An own, static or VRRP address was added that a host of the bridge domain has: it counts as a move.
void ARP_TABLE_DelBdSuppByTbl(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Puts a host on the suppression wait list and has the job handle it soon.
void ARP_TABLE_LinkSuppTbl2WaitList(ARP_BSUPP_NODE *host, uint32_t deleteFlag, ARP_COMP_CB *ctx);
void ARP_TABLE_RemoveSupp2WaitList(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// The job that empties the suppression wait list.
void ARP_TABLE_ProcSuppTbl(uintptr_t argument, ARP_COMP_CB *ctx);
void ARP_TABLE_ProcHostConflictByUpd(const ARP_TBL_ENTRY *entry, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// An entry was added or changed: the local host that stands for it follows.
void ARP_TABLE_ProcLocBSuppByAdd(ARP_TBL_ENTRY *entry, uint32_t previousOutIfIndex, ARP_COMP_CB *ctx);
void ARP_TABLE_ProcLocBSuppByUpd(ARP_TBL_ENTRY *entry, uint32_t oldType, uint32_t newType,
                                 const ARP_BSUPP_NODE *oldImage, uint32_t wasIncomplete, ARP_COMP_CB *ctx);

/// Builds the overlay entries of an address again after its own entry went; fails where that does not apply.
uint32_t ARP_TABLE_RefreshFlowTblByIp(uint32_t ipAddr, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_RefreshRdTblByIp(uint32_t ipAddr, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_TABLE_RefreshRdAndFlowTbl(uint32_t entryType, uint32_t ipAddr, ARP_IFNET *ifnet, uint32_t vrId,
                                   uint32_t vrfIndex, ARP_COMP_CB *ctx);

/// Collects what an entry towards a remote host needs, and puts it into entry data.
void ARP_TABLE_SaveFlowInfo(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_FLOW_DATA *flow, ARP_COMP_CB *ctx);
void ARP_TABLE_SetTblDataByFlowData(const ARP_FLOW_DATA *flow, ARP_TBL_DATA *data, ARP_COMP_CB *ctx);

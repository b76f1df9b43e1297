#pragma once

// Which entries lead through which VXLAN tunnel, and what becomes of them as tunnels come, change and go.

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_IFNET;
struct ARP_TBL_ENTRY;
struct ARP_VXLAN_BASE_INFO;
struct ARP_VXLAN_TNL;
struct ARP_VXLAN_TNL_VNI;

/// Ties an entry to the tunnel that it leads through, with that one's index as its tunnel id, and unties it.
void ARP_ENTRY_TieToTunnel(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);
void ARP_ENTRY_UntieFromTunnel(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Every few seconds: ties the entries that found no memory for it.
void ARP_TBL_MakeUpTies(ARP_COMP_CB *ctx);

/// Gives an entry behind an IPv6 tunnel that one's index anew. On the standby the entry came with the index that the
/// primary chose, and the tunnel gets it.
void ARP_TBL_UpdateVxlanTnlId(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// The tunnel and VNI to a remote host; fails without a layer-3 interface.
uint32_t ARP_TBL_FillVxlanVniKeyBySuppData(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_VXLAN_BASE_INFO *info,
                                           ARP_COMP_CB *ctx);

// ---- what becomes of entries as tunnels come, change and go

/// Whether a new tunnel, or a new VNI on one, gives a host behind it an entry.
using ARP_TBL_MATCH = bool (*)(const ARP_IFNET &ifnet, const ARP_BSUPP_NODE &host);
bool ARP_TBL_IsNeedBuildRdTable(const ARP_IFNET &ifnet, const ARP_BSUPP_NODE &host);
bool ARP_TBL_IsNeedBuildCtrlTable(const ARP_IFNET &ifnet, const ARP_BSUPP_NODE &host);

/// Has the entries built that a new tunnel or VNI makes possible.
void ARP_TBL_AddArpTblByMatchTnl(const ARP_VXLAN_BASE_INFO &info, ARP_TBL_MATCH match, ARP_COMP_CB *ctx);

/// A tunnel came, or a VNI on it: ties the entries that wait for it. All VNIs of a VR are told: learnt hosts that still
/// wait go. And forgets all that wait.
void ARP_TBL_ReturnStranded(ARP_VXLAN_TNL &tunnel, ARP_VXLAN_TNL_VNI *record, ARP_COMP_CB *ctx);
void ARP_TBL_EndStranded(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_TBL_ForgetStranded(ARP_COMP_CB *ctx);

/// An IPv6 tunnel got another index, or lost it: all entries that lead through it name it by that one, also those that
/// wait for their VNI.
void ARP_TBL_FollowIndex(const ARP_VXLAN_TNL &tunnel, ARP_COMP_CB *ctx);

/// A tunnel went down: its learnt hosts are probed.
void ARP_TBL_VXLAN_ProcArpTblByVxlanStatus(const ARP_VXLAN_TNL &tunnel, ARP_COMP_CB *ctx);

/// A VNI goes, and a tunnel. Static entries stay, and redirect entries for some seconds.
void ARP_TBL_VXLAN_ProcArpTblByDelVxlanVni(ARP_VXLAN_TNL_VNI &record, ARP_COMP_CB *ctx);
void ARP_TBL_DelVxlanEntryArpTblList(ARP_VXLAN_TNL &tunnel, ARP_COMP_CB *ctx);

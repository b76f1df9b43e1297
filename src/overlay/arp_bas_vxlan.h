#pragma once

// VXLAN tunnels and the VNIs that they carry, as the tunnel service tells them. The entries behind them are in
// arp_bas_table_vxlan.

#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_LINK_INFO;

/// Between which ends a tunnel runs. Keys are compared byte by byte.
struct ARP_VXLAN_KEY {
    uint32_t vrId, vrfIndex;
    uint32_t source[4], destination[4];  // an IPv4 address is the first word alone
};

ARP_VXLAN_KEY ARP_VXLAN_KeyOf(uint32_t vrId, uint32_t vrfIndex, uint32_t source, uint32_t destination);
ARP_VXLAN_KEY ARP_VXLAN_KeyOf(uint32_t vrId, uint32_t vrfIndex, const uint8_t (&source)[16],
                              const uint8_t (&destination)[16]);

/// A tunnel, or one VNI on it.
struct ARP_VXLAN_BASE_INFO {
    uint32_t vni;
    uint32_t tunnelId;
    ARP_VXLAN_KEY key;
    uint8_t tunnelType;  // ARP_TUNNEL_IPV4, ARP_TUNNEL_VXLAN, ARP_TUNNEL_VXLAN6
    uint8_t status;      // 1 up
};

/// One VNI that a tunnel carries.
struct ARP_VXLAN_TNL_VNI {
    DUX_RBT_NODE node;
    uint32_t vni;
    uint8_t deleteMark;
    uint8_t reported;  // by the tunnel service; 0: only entries need it
    ARP_LIST entries;
};

struct ARP_VXLAN_TNL {
    DUX_RBT_NODE node;
    ARP_VXLAN_KEY key;
    uint32_t tunnelId;  // that the tunnel service gave it
    uint8_t tunnelType;
    uint8_t status;      // 1 up
    uint8_t deleteMark;  // the running batch has not told of it yet
    uint8_t reported;    // as that of a VNI
    uint32_t index;      // by which the forwarding engine knows an IPv6 tunnel; 0: none was free
    DUX_RBT_TREE vnis;   // ARP_VXLAN_TNL_VNI
    ARP_LIST redirects;  // redirect entries
};

/// Entries whose tunnel, or the VNI on it, is gone or not told yet.
struct ARP_VXLAN_STRANDED {
    DUX_RBT_NODE node;
    ARP_VXLAN_BASE_INFO missing;
    ARP_LIST entries;
};

inline uint32_t ARP_VXLAN_KeyCmp(const ARP_VXLAN_KEY &node, const ARP_VXLAN_KEY &key)
{
    return ARP_RBT_CompareValue(0, std::memcmp(&key, &node, sizeof key));
}

inline uint32_t ARP_VXLAN_TnlCmp(const ARP_VXLAN_TNL &tunnel, const ARP_VXLAN_BASE_INFO &info)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(tunnel.tunnelType, info.tunnelType),
                         ARP_VXLAN_KeyCmp(tunnel.key, info.key));
}

inline uint32_t ARP_VXLAN_VniCmp(const ARP_VXLAN_TNL_VNI &record, const uint32_t &vni)
{
    return ARP_RBT_CompareValue(record.vni, vni);
}

/// Find and walk tunnels, and the VNIs of one.
using ARP_VXLAN_TREE = ARP_RBT<&ARP_VXLAN_TNL::node, ARP_VXLAN_TnlCmp>;
using ARP_VXLAN_VNI_TREE = ARP_RBT<&ARP_VXLAN_TNL_VNI::node, ARP_VXLAN_VniCmp>;

struct ARP_VXLAN_BLOCK {
    DUX_RBT_TREE tunnels;   // ARP_VXLAN_TNL
    uint32_t indexPool;     // 0 while there is no table
    DUX_RBT_TREE stranded;  // ARP_VXLAN_STRANDED
    ARP_LIST untied;        // entries whose tie to their tunnel found no memory
};

/// The length of a tunnel type's addresses: 4, 16, or 0 for a type that has none.
uint32_t ARP_VXLAN_GetTnlAddrLen(uint8_t tunnelType);

// ---- what the tunnel service tells: items 56 and 57 of tunnels, 61 and 62 of their VNIs

void ARP_VXLAN_ProcTunnel(uint32_t itemType, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx);
void ARP_VXLAN_VNI_ProcVTunnel(uint32_t itemType, const ARP_VXLAN_BASE_INFO &info, ARP_COMP_CB *ctx);

/// A batch tells all tunnels of a VR: marks them before it, and deletes after it what it left out.
void ARP_VXLAN_SetEntryDelFlag(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_VXLAN_DelEntryByDelFlag(uint32_t vrId, ARP_COMP_CB *ctx);

// ---- lookups, null for none

ARP_VXLAN_TNL *ARP_VXLAN_SearchVxlan(const ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx);
ARP_VXLAN_TNL_VNI *ARP_VXLAN_VNI_SearchVxlanVni(const ARP_VXLAN_TNL *tunnel, uint32_t vni, ARP_COMP_CB *ctx);
ARP_VXLAN_TNL_VNI *ARP_VXLAN_SearchVxlanVniEntry(const ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx);

/// The VNI on the tunnel between these ends, of whatever type that is.
ARP_VXLAN_TNL_VNI *ARP_VXLAN_FindVxlanTnl(const ARP_VXLAN_BASE_INFO *info, ARP_COMP_CB *ctx);

/// True when the tunnel and VNI that a packet came through are known.
bool ARP_VXLAN_CheckVxlanVniForPkt(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

// ---- records come and go

/// The record of a tunnel or VNI, made when it is missing and brought up to date; null without memory. `reported`: the
/// tunnel service told of it.
ARP_VXLAN_TNL *ARP_VXLAN_ProcUpdate(const ARP_VXLAN_BASE_INFO &info, bool reported, ARP_COMP_CB *ctx);
ARP_VXLAN_TNL_VNI *ARP_VXLAN_VNI_ProcUpdate(const ARP_VXLAN_BASE_INFO &info, bool reported, ARP_COMP_CB *ctx);

/// Delete a tunnel with its VNIs, and one VNI. Their entries are taken off them first.
void ARP_VXLAN_DelVxlan(ARP_VXLAN_TNL *tunnel, ARP_COMP_CB *ctx);
void ARP_VXLAN_VNI_DelVxlanVni(ARP_VXLAN_TNL *tunnel, ARP_VXLAN_TNL_VNI *record, ARP_COMP_CB *ctx);
void ARP_VXLAN_DelAllVxlan(ARP_COMP_CB *ctx);

/// The board is no longer primary: keeps only what entries need, as a standby has it.
void ARP_VXLAN_KeepUsed(ARP_COMP_CB *ctx);

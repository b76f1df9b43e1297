#pragma once

// The M-LAG peer's interfaces in VLANs and bridge domains. Packets for them may arrive here, and are answered in the
// peer's name.

#include "mlag/arp_bas_dfs_fsm.h"

struct ARP_IFNET;

enum ARP_DFS_PEER_VIF_TYPE : uint8_t { ARP_DFS_PEER_VLANIF = 1, ARP_DFS_PEER_VBDIF = 2 };

/// What changes of a peer interface, as the standby is told it.
enum ARP_DFS_PEER_PART : uint16_t {
    ARP_DFS_PART_STATUS = 1,
    ARP_DFS_PART_MAC = 2,
    ARP_DFS_PART_IP = 4,
    ARP_DFS_PART_ALL = 7,
};

struct ARP_DFS_PEER_VIF_KEY {
    uint32_t vrId;
    uint8_t ifType;  // ARP_DFS_PEER_VIF_TYPE
    uint32_t ifId;   // VLAN or bridge domain

    auto operator<=>(const ARP_DFS_PEER_VIF_KEY &) const = default;
};

struct ARP_DFS_PEER_VIF_IP_KEY {
    uint32_t ipAddr;
    uint8_t maskLength;
    uint16_t ipType;  // 1 main address

    auto operator<=>(const ARP_DFS_PEER_VIF_IP_KEY &) const = default;
};

struct ARP_DFS_PEER_VIF_IP {
    DUX_RBT_NODE node;
    ARP_DFS_PEER_VIF_IP_KEY key;
    uint8_t ageFlag;
};

/// The M-LAG peer's interface in a VLAN or bridge domain. It exists while it has an address, a MAC or a state. The age
/// flags are set while a batch has not told of the record, or of that part, again.
struct ARP_DFS_PEER_VIF {
    DUX_RBT_NODE node;
    DUX_RBT_TREE ips;  // ARP_DFS_PEER_VIF_IP
    ARP_DFS_PEER_VIF_KEY key;
    ARP_MAC mac;
    uint8_t macAge, ifAge, statAge;
    uint16_t status;  // 1 up, 0 unknown
    uint32_t toldBy;  // on the standby: the primary's last message that named it
};

inline uint32_t ARP_DFS_PeerVifKeyCmp(const ARP_DFS_PEER_VIF &vif, const ARP_DFS_PEER_VIF_KEY &key)
{
    return ARP_RBT_CompareValue(vif.key, key);
}

inline uint32_t ARP_DFS_PeerVifIpKeyCmp(const ARP_DFS_PEER_VIF_IP &ip, const ARP_DFS_PEER_VIF_IP_KEY &key)
{
    return ARP_RBT_CompareValue(ip.key, key);
}

/// Find and walk the M-LAG peer's interfaces, and the addresses of one.
using ARP_DFS_PEER_VIF_TREE = ARP_RBT<&ARP_DFS_PEER_VIF::node, ARP_DFS_PeerVifKeyCmp>;
using ARP_DFS_PEER_VIF_IP_TREE = ARP_RBT<&ARP_DFS_PEER_VIF_IP::node, ARP_DFS_PeerVifIpKeyCmp>;

/// Applies what the DFS component tells of the M-LAG peer's interfaces.
void ARP_DFS_ProcSyncData(ARP_DFS_CB *dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx);

/// The same from the primary board, whose numbers for the parts are others.
void ARP_DFS_ProcPeerVifPart(ARP_DFS_CB *dfs, ARP_DFS_PEER_PART part, WireReader value, ARP_COMP_CB *ctx);

/// The key that every such record begins with: {u32 VR, u8 type, 3 bytes, u32 id}.
constexpr size_t ARP_DFS_PEER_KEY_LENGTH = 12;
ARP_DFS_PEER_VIF_KEY ARP_DFS_GetPeerVifKeyByIfKey(WireReader value);

/// Around a batch: what it doesn't tell again goes.
void ARP_DFS_SetPeerInfoAgeFlag(ARP_DFS_CB *dfs);
void ARP_DFS_AgePeerInfoByFlag(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// Forgets one of the M-LAG peer's interfaces, or all.
void ARP_DFS_PeerVifDelete(ARP_DFS_CB *dfs, ARP_DFS_PEER_VIF *vif, ARP_COMP_CB *ctx);
void ARP_DFS_PeerInfoDeInit(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// True when a packet asks for the address or MAC that the M-LAG peer has on the same interface.
bool ARP_DFS_CheckIsPeerVifIpAndMac(const ARP_IFNET *ifnet, uint32_t operation, uint32_t ipAddr, const ARP_MAC &mac,
                                    ARP_COMP_CB *ctx);
bool ARP_DFS_CheckIsPeerVifMac(const ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_GetPeerVifMac(const ARP_IFNET *ifnet, ARP_MAC *mac, ARP_COMP_CB *ctx);

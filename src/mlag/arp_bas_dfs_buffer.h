#pragma once

// Entry changes on their way to the M-LAG peer: the latest one of each entry, at a limited rate. Each is sent again
// until the peer has acknowledged it.

#include "frame/list.h"
#include "frame/tree.h"
#include "frame/wire.h"

struct ARP_DFS_CB;
struct ARP_IFNET;
struct ARP_TBL_ENTRY;

constexpr uint8_t ARP_DFS_OP_ADD = 1, ARP_DFS_OP_DELETE = 2;

/// The tunnel that an entry lives on. An IPv4 address is the first word alone; IPv6 ones stand as they travel.
struct ARP_DFS_TUNNEL {
    uint8_t type;  // ARP_TUNNEL_VXLAN, ARP_TUNNEL_VXLAN6; 0: none
    uint32_t source[4], destination[4];
};

struct ARP_DFS_BUFFER_KEY {
    uint32_t IfIndex;
    uint32_t IpAddr;
};

/// The latest change of an entry on its way to the M-LAG peer. It stays until the peer has acknowledged it.
struct ARP_DFS_BUFFER_NODE {
    DUX_RBT_NODE node;
    ARP_LINK link;  // of SendList or WaitAckList
    ARP_DFS_BUFFER_KEY key;
    uint32_t DfsGroupId;
    uint32_t port;    // behind which the host sat when it changed
    uint32_t MlagId;  // 0: behind none
    uint16_t CeVid, PeVid;
    uint32_t BdId;  // VLAN, bridge domain or VNI
    ARP_MAC mac;
    uint8_t BdType;  // ARP_LINK_KIND_BD, or 0
    uint8_t OpType;  // ARP_DFS_OP_ADD, ARP_DFS_OP_DELETE
    uint32_t SendSecond, SendMilliSec;
    uint32_t TransNum;  // of the message that carried it last
    uint16_t SendCnt;   // since the entry changed
    uint8_t TblType;    // ARP_TBL_TYPE
    uint8_t SyncType;   // ARP_DFS_SYNC
    bool isWaiting;     // in WaitAckList
    ARP_DFS_TUNNEL tunnel;
};

inline uint32_t ARP_DFS_BUFFER_KeyCmp(const ARP_DFS_BUFFER_NODE &node, const ARP_DFS_BUFFER_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.key.IfIndex, key.IfIndex),
                         ARP_RBT_CompareValue(node.key.IpAddr, key.IpAddr));
}

/// Finds and walks the changes of a channel.
using ARP_DFS_BUFFER_TREE = ARP_RBT<&ARP_DFS_BUFFER_NODE::node, ARP_DFS_BUFFER_KeyCmp>;

/// Notes an entry change for the M-LAG peer. `previousPort` is the port that a moving entry leaves, else 0.
void ARP_DFS_BUFFER_WriteTbl(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, uint32_t previousPort,
                             uint32_t deleteFlag, ARP_COMP_CB *ctx);

/// Sends what waits, as fast as it may; every 100 ms.
void ARP_DFS_BUFFER_SendTimeout(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

void ARP_DFS_BUFFER_ReleaseDfsBuffer(ARP_DFS_CB *dfs);

/// The M-LAG peer acknowledged a change that came with this message. A newer one stays.
void ARP_DFS_BUFFER_DelTblByTransNum(ARP_DFS_CB *dfs, const ARP_DFS_BUFFER_KEY &key, uint32_t transNum);

/// The M-LAG peer has a host behind this M-LAG, or a port of its own (0): a change that was to tell it that the host is
/// elsewhere here is forgotten. True if there was one.
bool ARP_DFS_BUFFER_TakeBack(ARP_DFS_CB *dfs, const ARP_DFS_BUFFER_KEY &key, uint32_t mlagId);

/// Records a second that the M-LAG peer may be sent.
uint32_t ARP_DFS_GetBackupRateLimit(const ARP_DFS_CB *dfs, const ARP_COMP_CB *ctx);

/// True for the interfaces whose entries the devices share: those of VLANs and bridge domains.
bool ARP_DFS_CheckDfsSupportIfType(const ARP_IFNET *ifnet);

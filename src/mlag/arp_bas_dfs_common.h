#pragma once

// What the DFS component tells: its answers, and the state of M-LAGs, peer link and group. Each record becomes an event
// of the channel's state machine, arp_bas_dfs_fsm.

#include "cmf.h"
#include "frame/message.h"
#include "mlag/arp_bas_dfs_fsm.h"

struct ARP_PARTNER_ITEM;

constexpr size_t ARP_DFS_HEAD = 20;       // of every message; records follow
constexpr size_t ARP_DFS_DATA_HEAD = 32;  // of a message for the M-LAG peer
constexpr size_t ARP_DFS_RECORD_HEAD = 4;
constexpr size_t ARP_DFS_CONTROL_RECORD = 12;  // steps of a batch, CPU levels and requests

enum ARP_DFS_MSG_TYPE : uint8_t {
    ARP_DFS_MSG_REGISTER = 100,
    ARP_DFS_MSG_UNREGISTER = 101,
    ARP_DFS_MSG_SUBSCRIBE = 102,
    ARP_DFS_MSG_REAL = 104,
    ARP_DFS_MSG_BATCH_BEGIN = 105,
    ARP_DFS_MSG_BATCH = 106,
    ARP_DFS_MSG_BATCH_END = 107,
    ARP_DFS_MSG_SEQ_ERR = 108,
    ARP_DFS_MSG_DATA = 109,  // for the M-LAG peer, and from it
};

/// Records that the two devices exchange in messages of type ARP_DFS_MSG_DATA. Their length counts the head.
enum ARP_DFS_DATA_TYPE : uint16_t {
    ARP_DFS_DATA_BATCH_BEGIN = 0,
    ARP_DFS_DATA_BATCH_END = 1,
    ARP_DFS_DATA_ADD = 2,
    ARP_DFS_DATA_DELETE = 3,
    ARP_DFS_DATA_CPU_LEVEL = 4,
    ARP_DFS_DATA_REQUEST = 5,
};

/// What the type byte of an entry's record tells beside its ARP_TBL_TYPE.
enum ARP_DFS_TYPE_FLAG : uint8_t {
    ARP_DFS_TYPE_FROM_PEER = 0x08,  // the receiver told the sender of it
    ARP_DFS_TYPE_PERIODIC = 0x10,
    ARP_DFS_TYPE_PUSH = 0x20,
    ARP_DFS_TYPE_ACTION = 0x40,
    ARP_DFS_TYPE_EXPIRED = 0x80,  // of a deletion: the host was silent
};

/// Every message of the channel to the DFS component.
void ARP_DFS_ProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// The component takes messages again.
void ARP_DFS_FlowCtrlRelease(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

inline void ARP_DFS_MsgStatistic(ARP_DFS_CB *dfs, ARP_DFS_COUNT index)
{
    dfs->channel.MsgStat[index]++;
}

/// The port leads to the M-LAG peer.
inline bool ARP_DFS_IsPeerLink(const ARP_DFS_CB *dfs, uint32_t port)
{
    return port != 0 && port == dfs->pair.PeerLinkIfIndex;
}

/// Writes a text for those who debug the VR and into the black box.
[[gnu::format(printf, 3, 4)]] void ARP_DFS_Note(uint32_t vrId, ARP_COMP_CB *ctx, const char *format, ...);

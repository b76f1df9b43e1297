#pragma once

// The M-LAGs of a VR: which of their links are up, here and at the M-LAG peer, and what follows from a change.

#include "mlag/arp_bas_dfs_fsm.h"

struct ARP_DFS_RCV_TBL;

/// Which links of an M-LAG are up (`CompFsmState`); 0 while nothing is known.
enum ARP_MLAG_STATE : uint8_t {
    ARP_MLAG_NEW = 0,
    ARP_MLAG_ALL_DOWN = 1,
    ARP_MLAG_PEER_UP = 2,
    ARP_MLAG_LOCAL_UP = 3,
    ARP_MLAG_ALL_UP = 4,
};

/// How far the entries of an M-LAG have been pushed to the M-LAG peer as a batch.
enum ARP_MLAG_BATCH : uint16_t {
    ARP_MLAG_BATCH_NONE = 0,
    ARP_MLAG_BATCH_BEGIN = 1,    // to be announced
    ARP_MLAG_BATCH_RUNNING = 2,  // the M-LAG peer knows, the entries are on their way
    ARP_MLAG_BATCH_END = 3,      // to be announced
};

/// What the change of an M-LAG's links still asks for. It is done for all M-LAGs of a message in one walk.
enum ARP_MLAG_DUE : uint8_t {
    ARP_MLAG_CAME_UP = 0x1,         // its VLANs need the peer link no more
    ARP_MLAG_EXPIRE = 0x2,          // its hosts behind the peer link are asked for soon
    ARP_MLAG_EXPIRE_DOMAINS = 0x4,  // and those of bridge domains
    ARP_MLAG_MOVE_DOMAINS = 0x8,    // these move to the peer link
    ARP_MLAG_MOVE = 0x10,           // the hosts behind its port move there; the only one that may take several calls
};

/// A link aggregation whose members end on both devices.
struct ARP_MLAG_ENTRY {
    DUX_RBT_NODE node;      // the channel's, by MlagId
    DUX_RBT_NODE portNode;  // and by IfIndex
    uint32_t DfsPid;
    uint32_t VrIndex;
    uint32_t IfIndex;  // its member here
    uint32_t MlagId;
    uint8_t MlagState;
    uint8_t LocalLinkState, PeerLinkState;  // 1 up
    uint8_t WaitBatchAckTimes;
    uint16_t BatchBackupStatus;  // ARP_MLAG_BATCH
    uint8_t DeleteFlag;          // not told again since the last batch began
    bool isChosen;               // for a walk over the entries of several M-LAGs
    bool isTold, isGone;         // by this message; what that means is done at its end
    uint8_t due;                 // ARP_MLAG_DUE
    uint32_t CompFsmState;       // ARP_MLAG_STATE, before this message
    ARP_FSM_HISTORY FsmRecord;
    uint32_t FlowCtlStartTime, FlowCtrlEndTime, FlowCnt;
    uint32_t toldBy;  // on the standby: the primary's last message that named it
};

inline uint32_t ARP_MLAG_RB_KeyCmp(const ARP_MLAG_ENTRY &entry, const uint32_t &mlagId)
{
    return ARP_RBT_CompareValue(entry.MlagId, mlagId);
}

/// Finds and walks the M-LAGs of a channel.
using ARP_MLAG_TREE = ARP_RBT<&ARP_MLAG_ENTRY::node, ARP_MLAG_RB_KeyCmp>;

/// Applies what the DFS component tells of an M-LAG.
void ARP_DFS_ProMlagEntry(ARP_DFS_CB *dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx);

/// Does what the links of all M-LAGs ask for after a message. False when hosts have still to move: that goes on every
/// 100 ms.
bool ARP_DFS_FinishMlags(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// The M-LAG with this id, made when it is missing; null only without memory. And its end, which tells nobody.
ARP_MLAG_ENTRY *ARP_DFS_Mlag_SearchOrCreateEntry(ARP_DFS_CB *dfs, uint32_t mlagId, ARP_COMP_CB *ctx);
void ARP_DFS_Mlag_DeleteEntry(ARP_DFS_CB *dfs, uint32_t mlagId, ARP_COMP_CB *ctx);
void ARP_DFS_Mlag_DeleteAll(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// Gives an M-LAG its member here. Port counts follow.
void ARP_DFS_Mlag_SetIf(ARP_DFS_CB *dfs, ARP_MLAG_ENTRY *entry, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Around a batch of M-LAGs: those that it doesn't tell again are forgotten.
void ARP_DFS_Mlag_HaUpdateDeleteFlag(ARP_DFS_CB *dfs);
void ARP_DFS_Mlag_HaDeleteEntryByFlag(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// The M-LAG whose member a port is, null for none; its id, or 0.
ARP_MLAG_ENTRY *ARP_DFS_Mlag_FindEntryByIfIndex(const ARP_DFS_CB *dfs, uint32_t ifIndex);
uint32_t ARP_DFS_GetMlagIdByMlagIfindex(const ARP_DFS_CB *dfs, uint32_t ifIndex);

/// What is due for a port: ARP_MLAG_DUE of every M-LAG that names it.
uint8_t ARP_DFS_Mlag_DueOfPort(const ARP_DFS_CB *dfs, uint32_t ifIndex);
uint32_t ARP_DFS_GetMlagIdByVrAndMlagIfindex(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Announces begins and ends of batches to the M-LAG peer, every second.
void ARP_MLAG_FsmBatchBackupTimeOut(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// Lets the batch of every M-LAG begin anew whose link here is up.
void ARP_DFS_Mlag_BeginBatches(ARP_DFS_CB *dfs);

/// The pair is no more: no batch goes on.
void ARP_MLAG_FsmStopBackupByMlag(ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx);

/// The port through which an entry of the M-LAG peer is reached from here; 0 when there is none.
uint32_t ARP_DFS_GetWorkIfIndex(uint32_t vrId, const ARP_DFS_RCV_TBL *received, ARP_COMP_CB *ctx);

#pragma once

// The channel of a VR to the DFS component, step by step, until both devices are a pair. It registers, then subscribes
// to one thing after the other, and keeps the tables in step at the end.

#include "dux.h"
#include "frame/ask_again.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/wire.h"
#include "zel.h"

/// One step of a state machine.
struct ARP_FSM_RECORD {
    uint8_t oldState, newState, event;
    ZEL_SYSTIME time;
};

/// The last steps of a state machine, for display.
struct ARP_FSM_HISTORY {
    uint8_t RecordPos;  // slots written since the ring last began anew
    ARP_FSM_RECORD record[25];
};

/// Fills all slots with the same empty step; notes a step.
void ARP_FSM_InitHistory(ARP_FSM_HISTORY &history, uint8_t state, uint8_t event);
void ARP_FSM_AddRecord(ARP_FSM_HISTORY &history, uint32_t oldState, uint32_t newState, uint32_t event);

/// How far the channel to the DFS component has come.
enum ARP_DFS_STATE : uint8_t {
    ARP_DFS_IDLE = 0,
    ARP_DFS_REGISTERING = 1,
    ARP_DFS_SUB_MLAG = 2,
    ARP_DFS_WAIT_MLAG = 3,
    ARP_DFS_MLAG_BEGUN = 4,
    ARP_DFS_MLAG_BATCH = 5,
    ARP_DFS_MLAG_SEQ_ERR = 6,
    ARP_DFS_SUB_PEERLINK = 7,
    ARP_DFS_WAIT_PEERLINK = 8,
    ARP_DFS_SUB_GROUP = 9,
    ARP_DFS_WAIT_GROUP = 10,
    ARP_DFS_RUNNING = 11,
    ARP_DFS_SUB_SYNC = 12,
    ARP_DFS_WAIT_SYNC = 13,
    ARP_DFS_SYNC_BEGUN = 14,
    ARP_DFS_SYNC_BATCH = 15,
    ARP_DFS_SYNC_SEQ_ERR = 16,
    ARP_DFS_FSM_STAY = 17,  // what an action answers to stay where it is
};

enum ARP_DFS_EVENT : uint8_t {
    ARP_DFS_EVENT_REGISTER = 0,
    ARP_DFS_EVENT_REGISTER_ACK = 1,
    ARP_DFS_EVENT_SUB_MLAG_ACK = 2,
    ARP_DFS_EVENT_MLAG_BEGIN = 3,
    ARP_DFS_EVENT_MLAG_BATCH = 4,
    ARP_DFS_EVENT_MLAG_END = 5,
    ARP_DFS_EVENT_MLAG_UPDATE = 6,
    ARP_DFS_EVENT_SUB_PEERLINK_ACK = 7,
    ARP_DFS_EVENT_PEERLINK = 8,
    ARP_DFS_EVENT_SUB_GROUP_ACK = 9,
    ARP_DFS_EVENT_GROUP = 10,
    ARP_DFS_EVENT_SEQ_ERR = 11,
    ARP_DFS_EVENT_SEQ_ERR_ACK = 12,
    ARP_DFS_EVENT_TIMER = 13,
    ARP_DFS_EVENT_RESERVED = 14,
    ARP_DFS_EVENT_JOB = 15,
    ARP_DFS_EVENT_GONE = 16,
    ARP_DFS_EVENT_UNREGISTER = 17,
    ARP_DFS_EVENT_SUB_SYNC_ACK = 18,
    ARP_DFS_EVENT_SYNC_BEGIN = 19,
    ARP_DFS_EVENT_SYNC_BATCH = 20,
    ARP_DFS_EVENT_SYNC_END = 21,
    ARP_DFS_EVENT_SYNC_UPDATE = 22,
    ARP_DFS_EVENT_MISSING = 23,  // something that was told found no memory
};

/// `SubStatus`: what was acknowledged.
enum ARP_DFS_SUB_STATUS : uint8_t {
    ARP_DFS_CUSTOMER = 0x01,
    ARP_DFS_PRODUCER = 0x02,
    ARP_DFS_GROUP_SUBSCRIBED = 0x04,
    ARP_DFS_MLAG_SUBSCRIBED = 0x08,
    ARP_DFS_PEERLINK_SUBSCRIBED = 0x10,
    ARP_DFS_SYNC_SUBSCRIBED = 0x20,
};

/// Why an entry is sent to the M-LAG peer once more: in the channel's `syncType` while it is done, then in the record.
enum ARP_DFS_SYNC : uint8_t {
    ARP_DFS_SYNC_PERIODIC = 0x01,
    ARP_DFS_SYNC_PUSH = 0x02,
    ARP_DFS_SYNC_ACTION = 0x04,
    ARP_DFS_SYNC_SCENES = 0x07,
    ARP_DFS_SYNC_EXPIRED = 0x08,  // of a record alone: the host was silent
    ARP_DFS_SYNC_FROM_PEER = 0x10,
};

/// What the channel counts, in the order in which it is shown.
enum ARP_DFS_COUNT : uint8_t {
    ARP_DFS_RCV_REGISTER = 0,
    ARP_DFS_RCV_REGISTER_ACK = 1,
    ARP_DFS_SND_REGISTER = 2,
    ARP_DFS_SND_REGISTER_ACK = 3,
    ARP_DFS_SND_SUB_MLAG = 4,
    ARP_DFS_RCV_SUB_MLAG_ACK = 5,
    ARP_DFS_SND_SUB_GROUP = 6,
    ARP_DFS_RCV_SUB_GROUP_ACK = 7,
    ARP_DFS_SND_SUB_PEERLINK = 8,
    ARP_DFS_RCV_SUB_PEERLINK_ACK = 9,
    ARP_DFS_RCV_BATCH_BEGIN = 10,
    ARP_DFS_SND_BATCH_BEGIN_ACK = 11,
    ARP_DFS_RCV_BATCH = 12,
    ARP_DFS_RCV_BATCH_END = 13,
    ARP_DFS_SND_BATCH_END_ACK = 14,
    ARP_DFS_RCV_REAL = 15,
    ARP_DFS_SND_REAL_ACK = 16,
    ARP_DFS_SND_SEQ_ERR = 17,
    ARP_DFS_RCV_SEQ_ERR_ACK = 18,
    ARP_DFS_SND_DATA = 19,
    ARP_DFS_RCV_DATA_ACK = 20,
    ARP_DFS_RCV_DATA = 21,
    ARP_DFS_SND_DATA_ACK = 22,
    ARP_DFS_RCV_UNREGISTER = 23,
    ARP_DFS_SND_UNREGISTER_ACK = 24,
    ARP_DFS_SND_SUB_SYNC = 25,
    ARP_DFS_RCV_SUB_SYNC_ACK = 26,
    ARP_DFS_RCV_PUSH_BEGIN = 27,
    ARP_DFS_RCV_PUSH_END = 28,
    ARP_DFS_SND_PUSH_BEGIN = 29,
    ARP_DFS_SND_PUSH_END = 30,
    ARP_DFS_COUNTS = 31,
};

/// Where a pass over the whole table stands.
struct ARP_DFS_PUSH {
    uint8_t now, next;         // ARP_DFS_PUSH_KIND, of the pass that runs and the one after it; 0: none
    uint32_t ifIndex, ipAddr;  // the next entry
};

/// Where the periodic sync of the table stands. It ends with the timer.
struct ARP_DFS_PERIOD_SYNC {
    uint8_t FullSyncTimes;
    uint32_t LastFullSyncTime;    // second; 0: never
    uint8_t DelaySyncTimes;       // the next pass was put off so often
    uint32_t DelaySyncStartTime;  // second; 0: it is not put off
    uint32_t PeriodSyncTimes;     // passes done
    uint32_t lastSent, currentSent;
    uintptr_t PeriodSyncTimer;
    uint32_t ifIndex, ipAddr;  // the last entry that was pushed in this pass; 0: none
    uint8_t type;
};

/// What the M-LAG peer is asked for until it has answered.
struct ARP_DFS_ACTIVE {
    DUX_RBT_TREE requests;  // ARP_DFS_ACTIVE_NODE
    ARP_LIST sendOrder;
    uint8_t ActiveSndBackoff;  // messages since the last answer, at most 6
    uint32_t ActiveNextSndTime;
    uint32_t sent, receivedAcks, received;
};

/// How far the channel to the DFS component is built up, and how messages flow through it.
struct ARP_DFS_CHANNEL {
    uint32_t FsmState;  // ARP_DFS_STATE
    ARP_FSM_HISTORY FsmRecord;
    uint8_t SubStatus;  // ARP_DFS_SUB_STATUS
    uint32_t LastSendRegTime, LastSendSubDfsTime, LastSendSubMlagTime, LastSendSubPeerLinkTime, LastSendSeqErrTime,
        LastSendSubSyncTime;
    uint32_t MlagBatchSeqNum;
    uint32_t Sequence;       // of the next batch message
    ARP_ASK_AGAIN missing;   // M-LAGs or interfaces of the M-LAG peer
    uint32_t CurTransNum;    // of the next message to the M-LAG peer
    uint32_t FlowCtrlState;  // 1 while the component refuses messages
    uint32_t FlowCtlStartTime, FlowCtlEndTime;
    uint32_t FlowCnt;
    uint32_t MsgStat[ARP_DFS_COUNTS];
};

/// What is known of the two devices and of the links between them.
struct ARP_DFS_PAIR {
    uint32_t GroupId;
    uint16_t Status;     // 1 while the devices are a pair
    uint16_t TunnelMtu;  // longest message to the M-LAG peer, as told
    uint32_t PeerLinkIfIndex;
    uint32_t PeerLinkID;
    uint8_t PeerLinkState;  // 1 up
    uint8_t PeerCpuLevel;
    uint32_t PeerCpuUsage;
    DUX_RBT_TREE MlagTree;   // ARP_MLAG_ENTRY
    DUX_RBT_TREE mlagPorts;  // the same, by port
    bool portsChanged;       // entries behind them lack their M-LAG's number
    DUX_RBT_TREE peerVifs;   // ARP_DFS_PEER_VIF
};

/// Changes of entries on their way to the M-LAG peer.
struct ARP_DFS_BUFFER {
    DUX_RBT_TREE Tree;  // ARP_DFS_BUFFER_NODE; each also in one of the lists
    ARP_LIST SendList, WaitAckList;
    uint8_t syncType;  // ARP_DFS_SYNC, for what is noted now
    uintptr_t Timer;   // every 100 ms, while the channel is built up or records wait
    uint32_t TimerCnt;
    uint8_t RateFlag;                                             // a full push fills the buffer
    uint32_t RateLimit;                                           // records a second; 0: as the product has it
    uint8_t RetransmitFlag, RetransmitTimerCnt, RetransmitTimes;  // of the second push to a new M-LAG peer
    uint32_t SendSyncTblCnt, RcvSyncTblAckCnt, RcvSyncTblCnt, SendSyncTblFailCnt;
    uint32_t SendTnlAddTblCnt, RcvTnlAddTblCnt;
    uint32_t lastDiagLogTime;  // second
};

/// What the M-LAG peer is told or asked again until it has answered: our CPU level, and the wish for its whole table.
struct ARP_DFS_REQUESTS {
    uint32_t CpuLevelSendTime;
    uint32_t CpuLevelTransNum;
    uint8_t CpuLevelWaitAck;
    uint8_t ReqSyncFlag;  // the whole table is wanted
    uint8_t ReqSyncTimes;
    uint32_t WaitAckTransNum;  // of the last request for it
};

/// The channel of a VR to the DFS component, which speaks for the M-LAG peer, and what both devices keep in step. Lies
/// in the VR's record.
struct ARP_DFS_CB {
    uint32_t DfsPid;  // 0: none
    uint32_t VrIndex;
    uint8_t InUse;
    uint32_t SecNow, MilliSecNow;
    uint32_t TickCount;   // seconds
    uintptr_t SendTimer;  // tells the standby what waits
    ARP_DFS_CHANNEL channel;
    ARP_DFS_PAIR pair;
    ARP_DFS_BUFFER buffer;
    ARP_DFS_REQUESTS requests;
    ARP_DFS_PUSH push;
    ARP_DFS_PERIOD_SYNC periodSync;
    ARP_DFS_ACTIVE active;
};

/// A record of the DFS component that an event brings.
struct ARP_DFS_RECORD {
    uint16_t type;
    WireReader value;
};

/// Sets up the channel of a VR for the partner that serves it now; null when there is no such VR. The end frees all
/// that it holds; its rate limit is a setting and stays.
ARP_DFS_CB *ARP_DFS_CreateDfsEntry(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_DFS_DeleteDfsEntry(uint32_t vrId, uint32_t dfsPid, ARP_COMP_CB *ctx);

/// The channel of a VR, null without such a VR; and the first one that a partner serves.
ARP_DFS_CB *ARP_DFS_GetDfsCbByVrId(uint32_t vrId, ARP_COMP_CB *ctx);
ARP_DFS_CB *ARP_DFS_FindDfsEntry(uint32_t dfsPid, ARP_COMP_CB *ctx);

/// Runs one event (ARP_DFS_EVENT) of the channel's state machine.
void ARP_DFS_FsmStatusHandle(ARP_DFS_CB *dfs, uint32_t event, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx);

/// The board has become primary, and the M-LAG peers are asked for what only they know; or it isn't primary any more:
/// the component opens its channels to the new one.
void ARP_DFS_StepUp(ARP_COMP_CB *ctx);
void ARP_DFS_StepDown(ARP_COMP_CB *ctx);

/// True when the VR and its M-LAG peer keep their tables in step.
bool ARP_DFS_CheckDfsIsAvailable(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_DFS_CheckIsPeerlinkIf(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// True when this device, and not its peer, sends probes and requests for an entry with these source bits.
bool ARP_DFS_CheckTableCanSendPkt(uint32_t vrId, uint32_t source, ARP_COMP_CB *ctx);
bool ARP_DFS_CheckTableIsNeedToSendPkt(uint32_t vrId, uint32_t source, uint32_t workIfIndex, ARP_COMP_CB *ctx);

/// The longest message that the channel carries.
uint32_t ARP_DFS_GetMaxMsgLen(const ARP_DFS_CB *dfs);

/// Keeps the buffer flowing to the M-LAG peer until it is empty.
void ARP_DFS_StartBackupTimer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// The job of the channels, and their work once a second on the primary board.
void ARP_DFS_ProcJob(uintptr_t argument, ARP_COMP_CB *ctx);
void ARP_DFS_ScheduledTasks(ARP_COMP_CB *ctx);

/// How many table records a second a VR sends its M-LAG peer; 0: as the product has it.
void ARP_DFS_SetBackupRateLimit(uint32_t vrId, uint32_t limit, ARP_COMP_CB *ctx);

#pragma once

// Event logs of refused packets, conflicts and changes, limited so that no rate of packets floods them.

#include "context.h"
#include "dux.h"
#include "frame/list.h"

struct ARP_IFNET;
struct ARP_STAT_HISTORY;

/// Who refuses messages under flow control.
enum ARP_FLOWCTRL_KIND : uint32_t {
    ARP_FLOWCTRL_L2VPN = 1,
    ARP_FLOWCTRL_SLAVE = 2,
    ARP_FLOWCTRL_RBS = 3,
    ARP_FLOWCTRL_IFM = 4,
    ARP_FLOWCTRL_RM = 5,
    ARP_FLOWCTRL_VSTM = 6,
    ARP_FLOWCTRL_EUM = 7,
    ARP_FLOWCTRL_FES = 8,
    ARP_FLOWCTRL_DFS = 9,
};

/// A destination that takes no messages for now.
struct ARP_LOG_FLOWCTRL_NODE {
    ARP_LINK link;
    uint32_t pid;
    uint32_t kind;  // ARP_FLOWCTRL_KIND
    uint32_t beginSecond;
};

/// A source whose packets or misses are suppressed.
struct ARP_LOG_SPDLMT_REC {
    uint32_t ifIndex;
    uint32_t vrId;
    uint32_t vrfIndex;
    uint32_t suppressValue;  // packets a second
    uint32_t packetNum;      // in the current window
};

/// A sender whose packets were logged.
struct ARP_LOG_SENDER {
    uint32_t ipAddr;
    uint32_t second;  // 0: the place is free
};

/// The conflicts of a kind: how many are kept, and how long one lasts without a new conflict.
struct ARP_CONFLICT_ALARM {
    ARP_LIST records;  // ARP_MAC_CONFLICT_NODE, oldest first
    uint32_t maxNum;
    uint32_t resolveSeconds;
};

/// All that logs and alarms remember.
struct ARP_LOG_BLOCK {
    uintptr_t timer;   // every 60 seconds
    uint32_t tickNum;  // minutes since construction

    ARP_LIST rcvErrMsgs;
    uint32_t rcvErrFlushSecond;
    uint32_t pktCheckSecond, entryCheckSecond;  // when these were last logged; 0: never
    ARP_LOG_SENDER strict[10];                  // that strict learning refused
    ARP_LIST flowCtrls;                         // ARP_LOG_FLOWCTRL_NODE
    uint32_t rbpBufferSecond;                   // when the remote-backup buffer was last logged

    /// Logs on entries with virtual MACs: when their window began, and how many it saw.
    uint32_t vmacLogSecond;
    uint32_t vmacLogNum;

    uint32_t exceedSecond;            // when the alarm of too many entries was last raised; 0: it is not
    ARP_LIST limitAlarms;             // ARP_IF_LIMIT_ALARM
    ARP_CONFLICT_ALARM conflicts[2];  // by ARP_CONFLICT_KIND
    DUX_RBT_TREE conflictsByKey;
    DUX_RBT_TREE macMismatches;  // of static entries

    ZEL_SYSTIME rcvMbufTime;  // when a packet last came
};

uint32_t ARP_LOG_PUB_Init(ARP_COMP_CB *ctx);
uint32_t ARP_LOG_PUB_DeInit(ARP_COMP_CB *ctx);

/// Event logs of refused packets and changes. They limit themselves, whatever the rate of the packets.
void ARP_EVENTLOG_PktCheck(uint32_t ifIndex, uint32_t srcIp, const ARP_MAC &srcMac, uint16_t peVid, uint16_t ceVid,
                           uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_EVENTLOG_EntryCheck(uint32_t ifIndex, uint32_t ipAddr, const ARP_MAC &newMac, uint16_t peVid, uint16_t ceVid,
                             uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_EVENTLOG_LearnStrictCheck(const ARP_IFNET *ifnet, uint32_t srcIp, const ARP_MAC &srcMac, uint16_t peVid,
                                   uint16_t ceVid, uint32_t vrId, ARP_COMP_CB *ctx);

/// Event logs of rate suppression, by source ("ARP" or "ARP-MISS") and by VLAN; the caller limits them.
void ARP_EVENTLOG_SpeedLmt(const ARP_LOG_SPDLMT_REC &record, const char *kindName, uint32_t srcIp, uint32_t dstIp,
                           ARP_COMP_CB *ctx);
void ARP_EVENTLOG_ArpVlanSpeedLmt(uint32_t suppressValue, uint32_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_EVENTLOG_MissVlanSpeedLmt(uint32_t suppressValue, uint32_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx);

/// A gateway's MAC changed.
void ARP_EVENTLOG_MacTrace(uint32_t gatewayIp, const ARP_MAC &oldMac, const ARP_MAC &newMac, uint16_t vlanId,
                           uint32_t vrId, ARP_COMP_CB *ctx);

/// Queues a partner's erroneous message for the diagnostic log; repeated ones are counted. 0xFFFFFFFF without memory.
void ARP_EVENTLOG_AddRcvErrMsg(uint32_t msgType, uint32_t compType, uint32_t senderCid, const char *text,
                               ARP_COMP_CB *ctx);

/// Diagnostic logs: a message was repeated too often, a subscriber lost a message, a link's detection state changed.
void ARP_DIAGLOG_ResendMsgOvertime(uint32_t msgType, uint32_t compType, uint32_t pid, uint32_t attempts,
                                   ARP_COMP_CB *ctx);
void ARP_DIAGLOG_SmthSeqErr(uint32_t msgType, uint32_t expectedNo, uint32_t reportedNo, uint32_t compType, uint32_t pid,
                            ARP_COMP_CB *ctx);
void ARP_DIAGLOG_LinkChg(uint32_t ifIndex, uint32_t state, ARP_COMP_CB *ctx);

/// Logs the change of an entry whose MAC is a virtual one.
void ARP_AddVmacEntryLog(const ARP_STAT_HISTORY *change, ARP_COMP_CB *ctx);

/// Logs how many records wait for the remote backup when they are many; called every second.
void ARP_RBP_ProcBufferLog(uint32_t waitingNum, ARP_COMP_CB *ctx);

/// A destination refuses messages, and takes them again: long refusals are logged.
void ARP_LOG_MsgFlowCtrl(uint32_t pid, uint32_t kind, ARP_COMP_CB *ctx);
void ARP_LOG_FlowCtrlClearNotify(uint32_t pid, ARP_COMP_CB *ctx);
void ARP_LOG_FlowCtrlListFree(ARP_COMP_CB *ctx);

/// Remembers that packets come (status 0).
void ARP_LOG_RecordRcvMbufTime(uint32_t status, ARP_COMP_CB *ctx);

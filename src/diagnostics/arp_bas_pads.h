#pragma once

// Health records: what is measured and counted to find out what ails a device. Single records are written in
// health_records.

#include <initializer_list>

#include "context.h"
#include "dux.h"
#include "frame/list.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// Phases with other components, each with its start (_S) and end (_E), and statistics. The numbers that a record
/// takes stand behind it.
enum ARP_PADS_RUN_STATE : uint32_t {
    ARP_RUN_IFM_REGISTER_S = 1,  // pid
    ARP_RUN_IFM_REGISTER_E = 2,
    ARP_RUN_SUB_IFM_S = 3,  // key type, information type, VR, interface, VLAN
    ARP_RUN_SUB_IFM_E = 4,
    ARP_RUN_EUM_SMOOTH_S = 5,  // pid
    ARP_RUN_EUM_SMOOTH_E = 6,
    ARP_RUN_VSTM_SMOOTH_S = 7,  // pid
    ARP_RUN_VSTM_SMOOTH_E = 8,
    ARP_RUN_RCV_RBS_BTCH_S = 9,  // pid
    ARP_RUN_RCV_RBS_BTCH_E = 10,
    ARP_RUN_SND_RBS_BTCH_S = 11,  // pid
    ARP_RUN_SND_RBS_BTCH_E = 12,
    ARP_RUN_SLAVE_RCV_BTCH_S = 13,  // component id
    ARP_RUN_SLAVE_RCV_BTCH_E = 14,
    ARP_RUN_MASTER_SND_BTCH_S = 15,  // component id
    ARP_RUN_MASTER_SND_BTCH_E = 16,
    ARP_RUN_SMOOTH_MODIFY_STAT = 17,  // ARP_PADS_BuildSmoothStat
    ARP_RUN_ENTITY_MODIFY_STAT = 18,
    ARP_RUN_EXCP_STAT = 19,
    ARP_RUN_PKT_STAT = 20,
    ARP_RUN_FES_SMOOTH_S = 21,  // pid, table type
    ARP_RUN_FES_SMOOTH_E = 22,
    ARP_RUN_MSG_STAT = 23,
    ARP_RUN_APPLY_RM_S = 24,  // pid, VR, VRF
    ARP_RUN_APPLY_RM_E = 25,
    ARP_RUN_RELEASE_RM_S = 26,  // pid, VR, VRF
    ARP_RUN_RELEASE_RM_E = 27,
    ARP_RUN_EUM_CSM_REG_S = 28,  // pid
    ARP_RUN_EUM_PDC_REG_S = 29,  // pid
    ARP_RUN_EUM_SRV_REG_S = 30,  // pid, type
    ARP_RUN_REG_RBS_S = 31,      // pid
    ARP_RUN_REG_RBS_E = 32,
    ARP_RUN_RBS_SRV_REG_S = 33,  // pid, backup profile
    ARP_RUN_RBS_SRV_REG_E = 34,
    ARP_RUN_VSTM_SRV_REG_S = 35,  // pid
    ARP_RUN_VSTM_SRV_REG_E = 36,
    ARP_RUN_VSTM_SUB_S = 37,  // pid
    ARP_RUN_VSTM_SUB_E = 38,
    ARP_RUN_VSTM_UNSUB_S = 39,  // pid
    ARP_RUN_VSTM_UNSUB_E = 40,
    ARP_RUN_ARPLLA_OPPI_S = 41,  // pid, pipe
    ARP_RUN_LDMARP_OPPI_E = 42,  // component id, pipe
    ARP_RUN_SUB_IFM_VLAN_S = 43,
    ARP_RUN_SUB_IFM_VLAN_E = 44,
    ARP_RUN_UNSUB_IFM_VLAN_S = 45,
    ARP_RUN_UNSUB_IFM_VLAN_E = 46,
};

enum ARP_PADS_EXCP_TYPE : uint32_t {
    ARP_EXCP_IP_CONFLICT = 1,  // these three: ARP_PADS_BuildExcpConflict
    ARP_EXCP_IP_MAC_CONFLICT = 2,
    ARP_EXCP_MAC_CONFLICT = 3,
    ARP_EXCP_ALL_ZERO_MAC = 4,  // these three: ARP_PADS_BuildExcpPacket
    ARP_EXCP_ALL_ZERO_IP = 5,
    ARP_EXCP_ERROR_PACKET = 6,
    ARP_EXCP_ARP_EXCEED = 7,
    ARP_EXCP_ROUTER_EXCEED = 8,      // threshold
    ARP_EXCP_HOST_EXCEED = 9,        // threshold
    ARP_EXCP_MISS_SUPRESS = 10,      // interface, source and destination address
    ARP_EXCP_PACKET_SUPRESS = 11,    // the same
    ARP_EXCP_MASTER_BACKUP_OT = 12,  // component id
    ARP_EXCP_FES_SMTH_OT = 13,       // pid
    ARP_EXCP_EUM_SMTH_OT = 14,       // pid
    ARP_EXCP_VSTM_SMTH_OT = 15,      // pid
    ARP_EXCP_TBL_TREE_OS = 16,       // pid
    ARP_EXCP_FES_TREE_OS = 17,       // pid
    ARP_EXCP_EUM_TREE_OS = 18,       // pid
    ARP_EXCP_SLAVE_FC_OT = 19,       // pid, seconds
    ARP_EXCP_EUM_FC_OT = 20,         // pid, seconds
    ARP_EXCP_FES_FC_OT = 21,         // pid, seconds
    ARP_EXCP_RBS_FC_OT = 22,         // pid, seconds
    ARP_EXCP_FAKEARP_EXP = 23,       // interface, address, how often
    ARP_EXCP_MSG_ERR_SEQ = 24,       // pid
    ARP_EXCP_ARPFES_VERIFY = 25,     // pid, seconds
    ARP_EXCP_ARPEUM_VERIFY = 26,     // pid, seconds
};

enum ARP_PADS_PHASE : uint32_t {
    ARP_PADS_START = 0,
    ARP_PADS_END = 1,
    ARP_PADS_BOTH = 2,
};

/// Values that stand in for measured ones, to show what the health checks do.
struct ARP_PADS_SIM_PARAM {
    uint32_t uiExcpDuration;  // 0: measured
    uint16_t usCompHaStage;   // 255: measured, as the next three
    uint8_t ucProcessFlag;
    uint8_t ucEumAuthState;
    uint8_t ucVstmSubState;
    uint8_t ucVstmSmthAge;     // 1: a bridge domain's users age whatever their version
    uint8_t ucFakeArpExpire;   // 1: sending fails
    uint8_t ucCacheTreeCount;  // 255: the usual limit, as the next one
    uint8_t ucFlowCtrlDur;
    uint8_t ucSeqNo;      // 0: the real number
    uint8_t ucVerifyDur;  // 255: the usual limit
    uint8_t ucEnable;     // all above count only with it
    uint8_t ucPV;         // 1: report this failure to a running diagnosis, as the next four
    uint8_t ucPipe;
    uint8_t ucMacAllZero;
    uint8_t ucIfErr;
    uint8_t ucIpErr;
    uint8_t ucCombinePktFlag;
};

/// A switch that counts only once it is configured.
struct ARP_PADS_SWITCH {
    uint32_t on;
    uint32_t configured;
};

/// Messages that are counted, by who sent them to us and whom we sent them.
enum ARP_PADS_MSG : uint32_t {
    ARP_MSG_FROM_EUM = 0,
    ARP_MSG_FROM_VSTM = 1,
    ARP_MSG_FROM_RM = 2,
    ARP_MSG_FROM_FES = 3,
    ARP_MSG_FROM_LINK = 4,  // the link-layer adapter and the line cards
    ARP_MSG_TO_EUM = 5,
    ARP_MSG_TO_VSTM = 6,
    ARP_MSG_TO_RM = 7,
    ARP_MSG_TO_FES = 8,
    ARP_MSG_TO_LINK = 9,
    ARP_MSG_KINDS = 10,
};

/// What happened of one kind.
struct ARP_PADS_RECORD {
    ARP_LINK link;
    uint32_t type;  // ARP_PADS_RUN_STATE or ARP_PADS_EXCP_TYPE
    uint32_t count;
    uint32_t lastWriteSecond;  // to the maintenance log; 0: never
    ARP_LIST details;          // ARP_PADS_DETAIL_NODE, newest first
};

struct ARP_PADS_DETAIL_NODE {
    ARP_LINK link;
    ZEL_SYSTIME startTime;
    ZEL_SYSTIME endTime;  // year 0: it goes on
    uint32_t createSecond;
    char text[512];
    uint64_t key;  // who it is about, where several may be at once
};

struct ARP_PADS_BLOCK {
    uint32_t globalSwitch;
    ARP_PADS_SWITCH healthSwitch;
    ARP_PADS_SWITCH diagSwitch;
    ARP_PADS_SIM_PARAM simulation;

    ARP_LIST exceptions;  // by kind, newest first
    ARP_LIST runStates;
    DUX_RBT_TREE durations;         // conditions that last
    uint32_t addedNum, deletedNum;  // entries since the last report
    uint32_t msgNum[ARP_MSG_KINDS];
};

uint32_t ARP_PADS_Init(ARP_COMP_CB *ctx);
uint32_t ARP_PADS_DeInit(ARP_COMP_CB *ctx);

/// The phases that are open are over: another board talks to the other components now.
void ARP_PADS_EndPhases(ARP_COMP_CB *ctx);

/// True while health records are kept, and while learning can be diagnosed.
inline bool ARP_PADS_IsEnabled(const ARP_PADS_SWITCH &own, uint32_t global)
{
    return (own.configured ? own.on : global) != 0;
}

inline bool ARP_PADS_IsFunctionEnable(const ARP_COMP_CB *ctx)
{
    return ARP_PADS_IsEnabled(ctx->pads->healthSwitch, ctx->pads->globalSwitch);
}

inline bool ARP_PADS_IsPadsDiagEnable(const ARP_COMP_CB *ctx)
{
    return ARP_PADS_IsEnabled(ctx->pads->diagSwitch, ctx->pads->globalSwitch);
}

/// Record that a phase with another component starts or ends, with the numbers of its kind:
/// `ARP_PADS_BuildRunStateNode(ARP_RUN_FES_SMOOTH_S, ARP_PADS_START, {pid, tableType}, ctx)`.
void ARP_PADS_BuildRunStateNode(uint32_t runState, uint32_t phase, std::initializer_list<uint32_t> numbers,
                                ARP_COMP_CB *ctx);

/// Records what a smoothing changed.
void ARP_PADS_BuildSmoothStat(uint32_t pid, uint32_t total, const char *text, ARP_COMP_CB *ctx);

/// Record an exception, or its end, with the numbers of its kind; a conflict; a bad packet.
void ARP_PADS_BuildExcpNode(uint32_t type, uint32_t phase, std::initializer_list<uint32_t> numbers, ARP_COMP_CB *ctx);
void ARP_PADS_BuildExcpConflict(uint32_t type, const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
void ARP_PADS_BuildExcpPacket(uint32_t type, const ARP_PKT_HDR *packet, uint32_t dropCode, ARP_COMP_CB *ctx);

/// Counts a message that was sent, or received from somebody who may send it.
inline void ARP_PADS_CountMsg(ARP_PADS_MSG kind, ARP_COMP_CB *ctx)
{
    ctx->pads->msgNum[kind]++;
}

/// The health checks of every second on the primary board, of the send caches, and of a verification that ends.
void ARP_PADS_RegularCheck(ARP_COMP_CB *ctx);
void ARP_PADS_CheckCacheTree(ARP_COMP_CB *ctx);
void ARP_PADS_CheckVerifyTimeOver(uint32_t exception, uint32_t pid, uint32_t startSecond, ARP_COMP_CB *ctx);

void ARP_PADS_DeleteAllHealthData(ARP_COMP_CB *ctx);

void ARP_PADS_InitPadsSimulatePars(ARP_PADS_SIM_PARAM *simulation);

/// The simulated value, unless that is 255 or nothing is simulated: then the measured one.
uint32_t ARP_PADS_Simulated(uint8_t ARP_PADS_SIM_PARAM::*value, uint32_t measured, const ARP_COMP_CB *ctx);

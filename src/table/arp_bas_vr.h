#pragma once

// Virtual routers: the settings and counts of each, and the records that other modules keep for it.

#include "access/arp_bas_nat.h"
#include "diagnostics/arp_bas_debug.h"
#include "dux.h"
#include "frame/arp_bas_socket.h"
#include "frame/list.h"
#include "frame/types.h"
#include "interface/arp_bas_ifnet.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "telemetry.h"
#include "zel.h"

struct ARP_CONSTANT_SEND_CB;

/// VLANs that the interface manager told of, one bit each.
struct ARP_VR_VLANS {
    uint8_t bit[512];
    uint16_t lowest, highest;
};

/// What happens to the hosts of a changed network: their entries go, or are probed.
constexpr uint8_t ARP_CONVERGE_FAST = 1, ARP_CONVERGE_USUAL = 2;

/// A virtual router: its switches and defaults, its counters, and what belongs to it alone.
struct ARP_VR_NODE {
    ARP_LINK link;  // all VRs, by id
    DUX_RBT_NODE node;
    uint32_t vrId;
    uint8_t SysLearnStrict;
    uint8_t SysL2TopoDetect;
    uint8_t SysArpFixType;
    uint8_t SysDropGratArp;
    uint8_t ArpSrcMacCheck, ArpDstMacCheck;
    uint8_t topoChgDisable;
    uint8_t IsVrSpecConfig;  // MaxArpEntry was configured
    uint8_t remoteIpConflict;
    uint8_t ConvergeMode;  // ARP_CONVERGE_FAST, ARP_CONVERGE_USUAL
    uint8_t passive;
    uint8_t VlinkFlag;
    uint8_t HWMCEnable;
    uint8_t suppAlarm;  // the alarm on its domain hosts is raised
    uint32_t EvnExpireTime;
    uint8_t EvnCacheDis;
    uint8_t EvnCacheVrrpFilterEn;
    uint8_t bdSwitch[2];  // of all its bridge domains
    uint32_t snpLimit;
    uint32_t VtepIP;      // its own tunnel end
    uint32_t nveIfIndex;  // the interface that set it
    uint8_t VtepIPv6[16];
    ARP_IF_DETECT_INFO detect;  // defaults of its interfaces
    uint32_t ExpireOfVlanif;    // 1200: not set
    uint32_t LogTrapTime;
    uint32_t MaxArpEntry;
    uint32_t StaticArpNum, DynArpNum, FakeArpNum, BackupArpNum, OpenFlowArpNum, RedirectArpNum;
    DUX_RBT_TREE vlans;          // ARP_VLAN_NODE
    DUX_RBT_TREE bds;            // ARP_BD_NODE
    DUX_RBT_TREE vnis;           // ARP_VNI_NODE
    DUX_RBT_TREE multiportMacs;  // ARP_MULTIPORT_MAC
    uintptr_t routePolicy;
    uint32_t ACLHandle;
    ARP_LIST vlinkPolicies;   // ARP_VLINK_POLICY
    DUX_RBT_TREE vlinkIndex;  // the same
    uint32_t InterVal;        // of its periodic gratuitous packets, seconds
    uint8_t GrattsEnable;
    uint8_t LooseLearnEn;
    uint8_t LoopSndGratArp;
    uint8_t ReplyNoLearning;
    uint32_t SuppTime;
    uintptr_t graTimer;
    uint32_t graResumeIf, graResumeIp;  // where an interrupted round goes on; 0 none
    uint32_t DynTblMax;
    ARP_SOCK_CB pwSocket, pktSrvSocket;
    ARP_LIST natRanges;    // ARP_NAT_NODE
    ARP_RANGES natIndex;   // the same
    ARP_LIST ifGraCfgs;    // ARP_IFNET_GRA_CFG, newest first
    uint32_t arpStat[18];  // events 1 to 18
    uint8_t DupMacEnable;
    uint8_t constSendEnable;
    uint8_t constSendFailure;  // why it could not be switched on; 0: it could
    uint16_t constSendRate;    // packets in 10 ms, at most 255
    uint32_t constSendTicks, constSendStaleTicks;
    uint32_t constSendClock;          // milliseconds at the last tick, low word
    ARP_CONSTANT_SEND_CB *constSend;  // while it is on, and until what waited has left
    ARP_VR_DEBUG debug;
    DUX_RBT_TREE teNodes;                // ARP_TE_NODE
    ARP_EVPN_VR vstm;                    // host exchange with the host-route service
    ARP_NAT_GRA_STATE natGra;            // announcements of NAT addresses
    uint32_t telemetryFilterId;          // of the next one
    ARP_LIST telemetryTasks;             // ARP_TLMT_TASK
    ARP_LIST telemetryFilters;           // ARP_TLMT_FILTER
    TELEMETRY_RECORDS telemetryRecords;  // answers that the library still reads
    uint8_t dualPathFlag;                // pseudowire paths must be computed again
    uint32_t dualPathTime;
    uint8_t ExSpecAlarmFlag;   // the alarm on its dynamic entries is raised
    uint16_t BcstSndMax;       // packets a second from the send queues of its interfaces; 0: as many as usual
    uint32_t queueSentInTick;  // of them in this tick
    uint16_t hostMovePeriod;   // seconds
    uint16_t hostMoveCount;
    DUX_RBT_TREE hostConflicts, hostAlarms;
    uintptr_t hostAlarmTimer;
    uint32_t lastSpecAlarm, lastSuppAlarm;  // when these were last raised
    uint32_t PktPayloadVal;                 // all ones: not set
    ARP_DFS_CB dfs;                         // the channel to the M-LAG peer
    ARP_VR_VLANS ifmVlans[2];               // as the interface manager's updates set and clear them
    uint32_t ifmVlanKinds;
    ZEL_SYSTIME ifmVlanTime[4];
};

uint32_t ARP_VR_PUB_Init(ARP_COMP_CB *ctx);
uint32_t ARP_VR_PUB_Destroy(ARP_COMP_CB *ctx);

/// Every virtual router.
struct ARP_VR_BLOCK {
    ARP_LIST vrs;                  // ARP_VR_NODE, by id
    DUX_RBT_TREE byId;             // the same
    ARP_VR_NODE *lastHit;          // the one that was asked for last: packets come in runs
    bool entryAlarms, hostAlarms;  // some VR may have ExSpecAlarmFlag or suppAlarm set; false: none has
    bool uncounted;                // entries may stand whose VR is not there
};

/// The VR with this id, or null; the second makes it, and gives null only without memory.
ARP_VR_NODE *ARP_VR_GetVrNode(uint32_t vrId, ARP_COMP_CB *ctx);
ARP_VR_NODE *ARP_VR_SearchOrCreateVrNode(uint32_t vrId, ARP_COMP_CB *ctx);

/// A VR is deleted with all that is its own, or goes down and keeps its settings.
void ARP_VR_Delete(uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_VR_DeleteDataByVrDown(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_SetMaxArpEntrySpec(uint32_t vrId, uint32_t maximum, ARP_COMP_CB *ctx);
void ARP_VR_ResetMaxArpEntrySpec(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_SetConvergeMode(uint32_t vrId, uint8_t mode, ARP_COMP_CB *ctx);

/// Its switches, with a fixed answer for a VR that is not there.
uint32_t ARP_VR_IsStrictLearningEnable(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsTopoDetectEnable(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_GetGlobalArpFixType(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsDropGratArpPktEnable(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsSrcMacCheckEnable(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsDstMacCheckEnable(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsTopoChgDisable(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsRemoteIpConfEnable(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_GetConvergeMode(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsPassiveEnable(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_GetLogTrapTime(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_GetEvnCacheDis(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_GetEvnExpireTime(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_GetEvnCacheVrrpFilterEn(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsLooseLearnEnable(uint32_t vrId, ARP_COMP_CB *ctx);
bool ARP_VR_IsGratSndEnable(uint32_t vrId, ARP_COMP_CB *ctx);
uint32_t ARP_VR_GetSuppTime(uint32_t vrId, ARP_COMP_CB *ctx);

/// Counts an entry in or out by its type (ARP_TBL_TYPE_FAKE for incomplete ones).
void ARP_VR_IncArpEntryCnt(uint32_t vrId, uint32_t type, ARP_COMP_CB *ctx);
void ARP_VR_DecArpEntryCnt(uint32_t vrId, uint32_t type, ARP_COMP_CB *ctx);

/// 0 while the VR's configured maximum lets another host be learnt.
uint32_t ARP_VR_CheckSpec(uint32_t vrId, ARP_COMP_CB *ctx);

/// Timers of a VR that run on the primary board.
uint32_t ARP_VR_UpdateGraSendTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_VR_StartGraTimer(ARP_COMP_CB *ctx);
void ARP_VR_StopGraTimer(ARP_COMP_CB *ctx);
void ARP_VR_StartHostAlarmSendTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_VR_StartHostAlarmTimer(ARP_COMP_CB *ctx);

// ---- no caller in the component

uint32_t ARP_VR_GetSnpLimitNum(uint32_t vrId, ARP_COMP_CB *ctx);

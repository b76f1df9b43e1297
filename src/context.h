#pragma once

// The component's whole state: one context with a block for each module, and the memory that serves them.

#include "frame/types.h"
#include "qmb.h"

/// The memory handles, by number. Each serves the records named; 6, 9 and 10 are of the simple kind.
enum ARP_MEM : uint8_t {
    ARP_MEM_MAIN = 1,
    ARP_MEM_ALARM = 2,
    ARP_MEM_DEPLOY = 3,
    ARP_MEM_VLINK = 4,
    ARP_MEM_PKT_SRV = 5,
    ARP_MEM_HOST_ROUTE = 6,
    ARP_MEM_JOB = 7,
    ARP_MEM_DUM = 8,
    ARP_MEM_TABLE = 9,
    ARP_MEM_CACHE = 10,
    ARP_MEM_BD = 11,
    ARP_MEM_DUAL = 12,
    ARP_MEM_SECURITY = 13,
    ARP_MEM_IFNET = 14,
    ARP_MEM_LINK = 15,
    ARP_MEM_PADS = 16,
    ARP_MEM_PKT_SND = 17,
    ARP_MEM_TELEMETRY = 18,
    ARP_MEM_DFS = 19,
    ARP_MEM_PORT_SEC = 20,
    ARP_MEM_SMART_DISC = 21,
    ARP_MEM_WHITELIST = 22,
    ARP_MEM_COUNT = 23,
};

// Every module's own block, in the order of the house. A block is declared in its module's header; a line here gives
// the context a pointer to it, and context.cpp the zeroed place it lies in.
// clang-format off
#define ARP_CONTEXT_BLOCKS(BLOCK) \
    /* frame */ \
    BLOCK(ARP_TIMER_BLOCK, timer) \
    BLOCK(ARP_BUFFER_BLOCK, buffer) \
    BLOCK(ARP_CACHE_BLOCK, cache) \
    BLOCK(ARP_JOB_BLOCK, job) \
    BLOCK(ARP_PARTNER_BLOCK, partner) \
    BLOCK(ARP_PIPE_BLOCK, pipe) \
    BLOCK(ARP_SOCK_BLOCK, socket) \
    BLOCK(ARP_DISPATCH_BLOCK, dispatch) \
    BLOCK(ARP_CPU_BLOCK, cpu) \
    BLOCK(ARP_ROUTE_POLICY_BLOCK, routePolicy) \
    /* interface */ \
    BLOCK(ARP_IFM_BLOCK, ifm) \
    BLOCK(ARP_IFM_PRODUCER_BLOCK, ifmProducer) \
    BLOCK(ARP_IFNET_BLOCK, ifnet) \
    BLOCK(ARP_QINQ_BLOCK, qinq) \
    /* table */ \
    BLOCK(ARP_TABLE_BLOCK, table) \
    BLOCK(ARP_SEMITBL_BLOCK, semitbl) \
    BLOCK(ARP_VR_BLOCK, vr) \
    /* protocol */ \
    BLOCK(ARP_PACKET_BLOCK, packet) \
    BLOCK(ARP_MSG_SND_BLOCK, msgSnd) \
    BLOCK(ARP_MISS_BLOCK, miss) \
    BLOCK(ARP_PROTOCOL_BLOCK, protocol) \
    BLOCK(ARP_DUP_MAC_BLOCK, dupMac) \
    BLOCK(ARP_PKT_SND_BLOCK, sendQueue) \
    BLOCK(ARP_RM_BLOCK, rm) \
    /* forwarding */ \
    BLOCK(ARP_FES_BLOCK, fes) \
    BLOCK(ARP_DATAAGT_BLOCK, dataAgent) \
    /* management */ \
    BLOCK(ARP_SPEC_BLOCK, spec) \
    BLOCK(ARP_DEPLOY_BLOCK, deploy) \
    /* backup */ \
    BLOCK(ARP_HA_BLOCK, backup) \
    BLOCK(ARP_RBP_BLOCK, rbp) \
    BLOCK(ARP_BIM_BLOCK, restart) \
    /* security */ \
    BLOCK(ARP_USER_BLOCK, user) \
    BLOCK(ARP_EVN_BLOCK, evn) \
    BLOCK(ARP_SEC_SUPP_BLOCK, suppresser) \
    BLOCK(ARP_SEC_TABLE_BLOCK, secTable) \
    BLOCK(ARP_WHITELIST_BLOCK, whitelist) \
    BLOCK(ARP_LINK_BLOCK, link) \
    BLOCK(ARP_DETECT_BLOCK, detect) \
    BLOCK(ARP_PORT_SEC_BLOCK, portSec) \
    BLOCK(ARP_SMARTDISC_BLOCK, smartDisc) \
    BLOCK(ARP_DGNTL_BLOCK, dgntl) \
    BLOCK(ARP_FRPLY_BLOCK, fastReply) \
    BLOCK(ARP_MFF_BLOCK, mff) \
    /* overlay */ \
    BLOCK(ARP_BD_SUPP_BLOCK, suppHosts) \
    BLOCK(ARP_VSTM_BLOCK, vstm) \
    BLOCK(ARP_VSTM_PRODUCER_BLOCK, vstmProducer) \
    BLOCK(ARP_VXLAN_BLOCK, vxlan) \
    /* mlag */ \
    BLOCK(ARP_DFS_HA_BLOCK, dfsBackup) \
    /* access */ \
    BLOCK(ARP_BRAS_BLOCK, bras) \
    BLOCK(ARP_BRAS_TRACE_BLOCK, brasTrace) \
    BLOCK(ARP_DUAL_BLOCK, dual) \
    BLOCK(ARP_EUM_SESSION, eum) \
    BLOCK(ARP_IFAUTH_BLOCK, ifAuth) \
    BLOCK(ARP_L2VPN_BLOCK, l2vpn) \
    BLOCK(ARP_PKT_SRV_BLOCK, pktSrv) \
    /* statistics */ \
    BLOCK(ARP_STAT_BLOCK, stat) \
    BLOCK(ARP_HISTORY_BLOCK, history) \
    BLOCK(ARP_LOG_BLOCK, log) \
    BLOCK(ARP_KPI_BLOCK, kpi) \
    BLOCK(ARP_PM_BLOCK, pm) \
    BLOCK(ARP_TLMT_BLOCK, telemetry) \
    BLOCK(ARP_DROP_BLOCK, drop) \
    BLOCK(ARP_SWIFT_BLOCK, swift) \
    BLOCK(ARP_USER_TRACE_BLOCK, userTrace) \
    BLOCK(ARP_ANYWAY_PROXY_BLOCK, anywayProxy) \
    BLOCK(ARP_TE_BLOCK, te) \
    BLOCK(ARP_IP_CONFLICT_BLOCK, ipConflict) \
    BLOCK(ARP_ALARM_BLOCK, alarm) \
    /* diagnostics */ \
    BLOCK(ARP_BB_BLOCK, blackBox) \
    BLOCK(ARP_DEBUG_BLOCK, debug) \
    BLOCK(ARP_PKT_REC_BLOCK, pktRec) \
    BLOCK(ARP_PADS_BLOCK, pads) \
    BLOCK(ARP_PADS_DIAG_BLOCK, padsDiag)
// clang-format on

#define ARP_DECLARE_BLOCK(type, name) struct type;
ARP_CONTEXT_BLOCKS(ARP_DECLARE_BLOCK)
#undef ARP_DECLARE_BLOCK

/// The component's whole state: what the frame itself keeps, and the modules' blocks.
struct ARP_COMP_CB {
    QMB_FRAME frame;  // these five are the platform's to fill
    QMB_SMP smp;
    QMB_SSP ssp;
    QMB_HA ha;
    QMB_BIM bim;

    uint32_t CompPid;       // messages are allocated under it
    uint32_t CompCid;       // the component's own id
    uint32_t MastCompCid;   // the primary instance
    uint32_t SlaveCompCid;  // the standby instance
    uint16_t CompWorkMode;  // board role: 0 primary
    uint16_t CompHaStage;
    uint32_t RecoveryFlag;  // 1 while configuration is replayed, until work starts
    bool isReplaying;       // while it is: all stored records come by themselves, nobody need read them
    uint32_t NodeId;
    uint32_t LrID;      // logical router
    uint32_t HInitErr;  // why construction failed; 0 after a good one
    uint32_t memHandle[ARP_MEM_COUNT];
    uint32_t memRefused;   // allocations and readings of the database, without those that do no harm; only grows
    uint32_t memSpared;    // and those
    uint32_t memHarmless;  // ARP_MEM_HARMLESS in force
    uint32_t senderCid;    // who sent the message that is being handled

#define ARP_POINT_TO_BLOCK(type, name) type *name;
    ARP_CONTEXT_BLOCKS(ARP_POINT_TO_BLOCK)
#undef ARP_POINT_TO_BLOCK
};

/// The zeroed context with all its blocks, in component-local memory; null when refused.
ARP_COMP_CB *ARP_CONTEXT_Create(uint32_t compCid);

#pragma once

// The diagnosis of one address: why it isn't learnt, or how far its learning got.

#include "context.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/list.h"
#include "zel.h"

/// Why learning an address fails, or how far it got.
enum ARP_PADS_DIAG_REASON : uint32_t {
    ARP_DIAG_OK = 0,
    ARP_DIAG_MBUF = 1,
    ARP_DIAG_PACKET_INFO = 2,
    ARP_DIAG_BYPASS = 3,
    ARP_DIAG_HEADER = 4,
    ARP_DIAG_PV = 5,
    ARP_DIAG_MAC = 6,
    ARP_DIAG_SUBNET = 7,
    ARP_DIAG_UPDATE = 8,
    ARP_DIAG_SUPPRESSED = 9,
    ARP_DIAG_MISS_SUPPRESSED = 10,
    ARP_DIAG_IF_INFO = 11,
    ARP_DIAG_LIMIT = 12,
    ARP_DIAG_POLICY = 13,
    ARP_DIAG_IF_MAC_ZERO = 14,
    ARP_DIAG_PIPE = 15,
    ARP_DIAG_SEND = 16,
    ARP_DIAG_NOT_LOCAL = 17,
    ARP_DIAG_VLAN = 18,
    ARP_DIAG_IF_DOWN = 19,
    ARP_DIAG_VC_DOWN = 20,
    ARP_DIAG_ENTRY_EXISTS = 21,
    ARP_DIAG_SENT = 22,
};

/// Who observed it: a component type, ours for most.
enum ARP_PADS_DIAG_SOURCE : uint32_t {
    ARP_DIAG_BY_LLA = 36,
    ARP_DIAG_BY_FES = 106,
    ARP_DIAG_BY_ARP = 119,
    ARP_DIAG_BY_LDM = 120,
};

/// Findings by who made them, in the order in which they are shown.
enum ARP_PADS_DIAG_LIST : uint32_t {
    ARP_DIAG_FROM_FES = 0,
    ARP_DIAG_FROM_LDM = 1,
    ARP_DIAG_INNER = 2,
    ARP_DIAG_TO_LLA = 3,
    ARP_DIAG_TO_LDM = 4,
    ARP_DIAG_LISTS = 5,
};

constexpr uint32_t ARP_DIAG_LINES = 5;  // that each list keeps

struct ARP_PADS_DIAG_LINE {
    ARP_LINK link;  // newest first
    uint32_t reason;
    ZEL_SYSTIME time;
    char text[256];
};

/// The address whose learning is under diagnosis.
struct ARP_PADS_DIAG_BLOCK {
    uint32_t ifIndex;
    uint32_t ipAddr;
    uint32_t shownIfIndex;
    uint32_t running;
    uint32_t capture;  // 1 while other components capture packets for it
    uint32_t verdict;  // who failed, one bit each
    uintptr_t timer;
    ARP_LIST lines[ARP_DIAG_LISTS];  // ARP_PADS_DIAG_LINE
};

/// What somebody saw of an address.
struct ARP_PADS_DIAG_MARK {
    uint32_t source;  // ARP_PADS_DIAG_SOURCE
    uint32_t ifIndex;
    uint32_t ipAddr;
    uint32_t workIfIndex;  // of our own findings
    uint32_t reason;       // ARP_PADS_DIAG_REASON; of others 0 that they did their part, 1 that they failed
    uint32_t errorCode;
    uint32_t direction;  // of a line card: 2 for a packet of ours
};

[[gnu::cold]] void ARP_PADS_AddDiagMark(const ARP_PADS_DIAG_MARK &mark, ARP_COMP_CB *ctx);

/// Tell a running diagnosis what happened to an address; free while none runs. The second is for what a partner told.
inline void ARP_PADS_AddDiagInfo(uint32_t ifIndex, uint32_t ipAddr, uint32_t workIfIndex, uint32_t reason,
                                 ARP_COMP_CB *ctx)
{
    if (ctx->padsDiag->running) {
        ARP_PADS_AddDiagMark({ARP_DIAG_BY_ARP, ifIndex, ipAddr, workIfIndex, reason}, ctx);
    }
}

inline void ARP_PADS_AddPartnerDiagInfo(uint32_t source, uint32_t ifIndex, uint32_t ipAddr, uint32_t reason,
                                        ARP_COMP_CB *ctx)
{
    if (ctx->padsDiag->running) {
        ARP_PADS_AddDiagMark({source, ifIndex, ipAddr, 0, reason}, ctx);
    }
}

/// Fixed points of the packet paths at which a failure can be simulated: when a packet or miss begins, when a packet
/// passed its checks, before its entry is learnt, before a packet is sent, and after it.
inline void ARP_MNT_PadsSimulateCheckIfStatus(uint32_t ifIndex, uint32_t ipAddr, uint32_t workIfIndex, ARP_COMP_CB *ctx)
{
    if (ctx->pads->simulation.ucIfErr == 1) {
        ARP_PADS_AddDiagInfo(ifIndex, ipAddr, workIfIndex, ARP_DIAG_IF_INFO, ctx);
    }
}

inline void ARP_MNT_PadsSimulateCheckPV(uint32_t ifIndex, uint32_t ipAddr, uint32_t workIfIndex, ARP_COMP_CB *ctx)
{
    if (ctx->pads->simulation.ucPV == 1) {
        ARP_PADS_AddDiagInfo(ifIndex, ipAddr, workIfIndex, ARP_DIAG_PV, ctx);
    }
}

inline void ARP_MNT_PadsSimulateCheckIfIp(uint32_t ifIndex, uint32_t ipAddr, uint32_t workIfIndex, ARP_COMP_CB *ctx)
{
    if (ctx->pads->simulation.ucIpErr == 1) {
        ARP_PADS_AddDiagInfo(ifIndex, ipAddr, workIfIndex, ARP_DIAG_SUBNET, ctx);
    }
}

inline void ARP_MNT_PadsSimulateCheckIfMac(uint32_t ifIndex, uint32_t ipAddr, uint32_t workIfIndex, ARP_COMP_CB *ctx)
{
    if (ctx->pads->simulation.ucMacAllZero == 1) {
        ARP_PADS_AddDiagInfo(ifIndex, ipAddr, workIfIndex, ARP_DIAG_IF_MAC_ZERO, ctx);
    }
}

inline void ARP_MNT_PadsSimulateCheckPipe(uint32_t ifIndex, uint32_t ipAddr, uint32_t workIfIndex, ARP_COMP_CB *ctx)
{
    if (ctx->pads->simulation.ucPipe == 1) {
        ARP_PADS_AddDiagInfo(ifIndex, ipAddr, workIfIndex, ARP_DIAG_PIPE, ctx);
    }
}

/// Start the diagnosis of an address, and end it; the result is 0.
void ARP_PADS_InitPadsDiagInfo(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx);
uint32_t ARP_PADS_ClearPadsDiagInfo(ARP_COMP_CB *ctx);

/// Asks the line cards to capture packets on the interface (`action` 2), or to end that (4 and then 1).
void ARP_PADS_NotifyLdmDealCatchPkt(uint32_t ifIndex, uint32_t subInterface, uint32_t action, ARP_COMP_CB *ctx);

/// Lets all captures end after ten seconds. What was found stays readable.
void ARP_PADS_CatchPktTimeProc(ARP_COMP_CB *ctx);

/// Writes the diagnosis in one sentence.
void ARP_PADS_SetDiagSimpleDesp(char *text, size_t size, ARP_COMP_CB *ctx);

/// The results of their captures, from the line cards and from the link-layer adapter.
void ARP_SH_DISPATCH_LDMProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_SH_DISPATCH_LLAProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

#pragma once

// Packets arrive on pipes that LDMs open to us, and leave on one that we open to the LLA: partners that configuration
// names.

#include "frame/list.h"
#include "frame/wire.h"
#include "mbuf.h"

constexpr uint32_t ARP_PIPE_NONE = 0xFFFFFFFF;
constexpr size_t ARP_PIPE_WORK_AREA = 1080;
constexpr uint32_t ARP_PIPE_BATCH = 100;  // buffers received at once

enum ARP_LLA_PIPE_STATE : uint32_t {
    ARP_LLA_PIPE_REQUESTED = 1,
    ARP_LLA_PIPE_READY = 2,
    ARP_LLA_PIPE_CLOSED = 4,
};

/// The pipe on which a partner delivers received packets.
struct ARP_PIPE_NODE {
    ARP_LINK link;
    uint32_t Pid;
    uint32_t RevPipeId;  // ARP_PIPE_NONE while closed
    uint32_t RevServiceId;
};

struct ARP_PIPE_BLOCK {
    uint32_t SendPipeId;  // to the link-layer adapter
    uint32_t SendServiceId;
    uint32_t SendPipeStatus;  // ARP_LLA_PIPE_STATE
    uintptr_t retryTimer;
    uint32_t PipeReopenCnt;
    ARP_LIST nodes;                                   // ARP_PIPE_NODE, oldest first
    alignas(8) uint8_t workArea[ARP_PIPE_WORK_AREA];  // that sending needs
    MBUF_RECV_ENTRY receiveTable[ARP_PIPE_BATCH];
    uint8_t *receiveBuffers;  // what the table's entries point to
};

uint32_t ARP_PIPE_Init(ARP_COMP_CB *ctx);
uint32_t ARP_PIPE_DeInit(ARP_COMP_CB *ctx);

/// The platform's callback: received packets wait on a pipe.
void ARP_PipeProc(uint32_t pipe, uint32_t data, uint32_t event, ARP_COMP_CB *ctx);
void ARP_SH_DISPATCH_ProcPipeMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// The pipe to the link-layer adapter. A refused one is asked for again every second.
void ARP_PIPE_LLA_OpenPipe(ARP_COMP_CB *ctx);
void ARP_PIPE_LLA_ClosePipe(ARP_COMP_CB *ctx);

/// The pipe to send on, or ARP_PIPE_NONE until it is ready.
uint32_t ARP_PIPE_GetLLAPipeId(ARP_COMP_CB *ctx);
uint32_t ARP_PIPE_IS_LLAPipeOpened(ARP_COMP_CB *ctx);

/// Closes the pipe of a partner that delivers packets; the second one forgets the partner too.
uint32_t ARP_PIPE_LDM_ClosePipe(uint32_t pid, ARP_COMP_CB *ctx);
void ARP_PIPE_LDM_DeletePipe(uint32_t pid, ARP_COMP_CB *ctx);
void ARP_PIPE_CloseAllPipe(ARP_COMP_CB *ctx);

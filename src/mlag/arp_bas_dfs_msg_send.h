#pragma once

// Messages to the M-LAG peer and to the service that carries them.

#include "frame/types.h"
#include "zel.h"

struct ARP_DFS_CB;
class ARP_OutMessage;

/// What ARP itself tells the component; 0: sent.
uint32_t ARP_DFS_SendRegisterMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_SendSubDfsMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_SendSubMlagMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_SendSubPeerLinkMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_SendSubSyncDataMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);
uint32_t ARP_DFS_SendSeqenceErrMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx);

/// A message for the M-LAG peer, or null while the component refuses it.
ZEL_MSG *ARP_DFS_FlowCtrlMalloc(ARP_DFS_CB *dfs, uint32_t length, ARP_COMP_CB *ctx);

/// Completes the heads of such a message and sends its first `length` bytes; it takes the next transaction number.
uint32_t ARP_DFS_SendData(ARP_DFS_CB *dfs, ARP_OutMessage &message, size_t length, ARP_COMP_CB *ctx);

/// Returns a message of the M-LAG peer to it as acknowledged.
uint32_t ARP_DFS_SendPeerAckMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

#pragma once

#include "frame/wire.h"

struct ARP_BD_NODE;
struct ARP_BUFF_TBL;
struct ARP_IFNET;
struct ARP_MSG_CACHE;

/// Events of the producer that others raise.
constexpr uint32_t ARP_VSTM_P_EVT_TIMEOUT = 14, ARP_VSTM_P_EVT_JOB = 15;

/// Runs one event of the producer; `block` is what a message event brought, `cache` the one a job works on.
uint32_t ARP_P_Vstm_FsmHandle(uint32_t event, WireReader block, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);
uint32_t ARP_P_Vstm_ProcVstmMsg(WireReader block, uint32_t type, ARP_COMP_CB *ctx);
void ARP_P_Vstm_ProcFlowCtlMsg(uint32_t cid, ARP_COMP_CB *ctx);

/// The cache job's turn for the host-route service.
void ARP_ProcVstmJobMsg(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Queues the hosts of an interface to be told or withdrawn.
void ARP_P_LinkTable2VstmCache(ARP_IFNET *ifnet, uint32_t withdraw, ARP_COMP_CB *ctx);
uint32_t ARP_P_VSTM_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);

/// Withdraws every local host of a bridge domain.
void ARP_P_VSTM_NotifyVstmDelete(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

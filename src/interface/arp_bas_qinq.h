#pragma once

#include "frame/wire.h"

struct ARP_BD_NODE;
struct ARP_BUFF_TBL;
struct ARP_IFNET;
struct ARP_MSG_CACHE;
struct ARP_TBL_ENTRY;

/// Hands entry changes to user management; they wait in its cache until they can leave.
uint32_t ARP_QINQ_FlushTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);
void ARP_QINQ_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Everything sent counts as unanswered again; the cache's retry timer.
void ARP_QINQ_ResetAuthState(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);
void ARP_QINQ_CreateOrResetTime(ARP_MSG_CACHE *cache, uint32_t restart, ARP_COMP_CB *ctx);

/// Applies one item that user management sent and gives its whole length.
uint32_t ARP_QinQ_ParseUserData(ARP_MSG_CACHE *cache, WireReader item, uint32_t userType, uint32_t transaction,
                                uint32_t isAnswer, ARP_COMP_CB *ctx);

/// Queues an interface's entries for user management, and hosts of bridge domains for the host-route service.
void ARP_QINQ_LinkTable2EumCache(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_LinkL2BdSuppTbl2VstmCache(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);
void ARP_LinkAllL2BdSuppTbl2VstmCache(ARP_COMP_CB *ctx);

/// 1 when the entry may be told to user management.
uint32_t ARP_QINQ_StaticTblCheck(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// 1 when a packet must be dropped because its sender can't be authenticated now.
uint32_t ARP_QINQ_IsPktDiscardForTrm(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

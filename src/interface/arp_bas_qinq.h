#pragma once

// Reports hosts to user management, which says whether each may stay. The name is from when only hosts of QinQ
// interfaces were reported. The session with user management is in access/arp_bas_eum.

#include "frame/wire.h"

struct ARP_BUFF_TBL;
struct ARP_IFNET;
struct ARP_MSG_CACHE;
struct ARP_TBL_ENTRY;

/// Hands entry changes to the cache of user management, and sends what waits there and was not sent yet.
uint32_t ARP_QINQ_FlushTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);
void ARP_QINQ_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Everything sent counts as unanswered: it will be sent again.
void ARP_QINQ_ResetAuthState(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Applies one item that user management sent: an answer, or its own wish.
void ARP_QinQ_ParseUserData(ARP_MSG_CACHE *cache, WireReader item, uint32_t userType, uint32_t transaction,
                            uint32_t isAnswer, ARP_COMP_CB *ctx);

/// Counts what went to user management and came from it (ARP_EUM_COUNT).
void ARP_QINQ_Msg_Stat(uint32_t kind, ARP_COMP_CB *ctx);

/// True when user management answered for every host that it was told of, and no other waits to be told.
bool ARP_QINQ_IsAllAnswered(uint32_t pid, ARP_COMP_CB *ctx);

/// Queues an entry for user management when it is one to report; 0 otherwise.
uint32_t ARP_QINQ_LinkEntry2EumCache(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Queues an interface's entries for user management.
void ARP_QINQ_LinkTable2EumCache(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// True when the entry may be told to services: a static one must hold and be reachable.
bool ARP_QINQ_StaticTblCheck(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// True when a packet must be dropped because its sender can't be authenticated now.
bool ARP_QINQ_IsPktDiscardForTrm(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

#pragma once

// What waits for each destination until it can be sent: changes of entries here, and what engines are told beside. Of
// an entry only the last change waits. Once twice as many wait as the table may hold, no more are kept: the destination
// is told everything anew later. Only telemetry has to ask for that itself.

#include "dux.h"
#include "frame/arp_bas_buffer.h"
#include "frame/list.h"
#include "frame/types.h"
#include "zel.h"

struct ARP_BSUPP_NODE;
struct ARP_TBL_ENTRY;

/// Tables that a forwarding engine takes.
enum ARP_CACHE_TABLE : uint8_t {
    ARP_CACHE_ARP = 0x1,
    ARP_CACHE_GATEWAY_MAC = 0x2,
    ARP_CACHE_DUP_MAC = 0x4,
    ARP_CACHE_SESSION = 0x8,
};

/// What waits for one destination, and how sending to it goes.
struct ARP_MSG_CACHE {
    ARP_LINK link;
    uint32_t DstPid;
    uint8_t FlowCtrlFlag;  // 1 while the platform refuses messages for it
    uint8_t MsgCacheType;  // one ARP_RECEIVER bit
    uint8_t TblType;       // ARP_CACHE_TABLE bits, of a forwarding engine
    uint8_t hasLost;       // 1: there was no memory for something that it should have
    uint32_t TransNo;
    uint32_t FlowCtrlCnt, ReFlowCtrlCnt, SndSuccCnt, SndFailCnt;
    uintptr_t retryTimer;
    uint32_t anewSecond;  // it isn't told everything anew before
    uint32_t anewPause;   // and how long that rests each time: twice as long while there are more losses
    ARP_BUFF_TBL lost;    // the last change that was
    DUX_RBT_TREE table;   // ARP_TBL_CACHE_NODE
    DUX_RBT_TREE gatewayMacs, sessions, dupMacs, events;  // items of the engines' small tables, of arp_bas_svr_fes
    DUX_RBT_TREE tunnels;                                 // of the tunnel module
    ARP_LIST sendList;  // the table's nodes, last changed last; where the order of changes counts
};

struct ARP_TBL_CACHE_NODE {
    DUX_RBT_NODE node;
    ARP_BUFF_TBL record;
    ARP_LINK sendLink;
};

struct ARP_CACHE_BLOCK {
    ARP_LIST caches;  // ARP_MSG_CACHE, oldest first
};

uint32_t ARP_CACHE_Init(ARP_COMP_CB *ctx);
uint32_t ARP_CACHE_DeInit(ARP_COMP_CB *ctx);

/// The cache of a destination, or null; a new one is empty, an existing one keeps its type.
ARP_MSG_CACHE *ARP_CACHE_LookupMsgCache(uint32_t destination, ARP_COMP_CB *ctx);
ARP_MSG_CACHE *ARP_CACHE_SearchOrCreateMsgCache(uint32_t destination, uint8_t type, ARP_COMP_CB *ctx);

/// Forgets a destination with all that waited for it.
void ARP_CACHE_DeleteMsgCache(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);
uint32_t ARP_CACHE_DeleteMsgCacheByPid(uint32_t destination, ARP_COMP_CB *ctx);

/// Drops the entry changes of a cache and its retry timer.
void ARP_CACHE_DeleteTblMsgCache(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Another board has the word now: forgets every destination but telemetry, which reads the table of this one.
void ARP_CACHE_StepDown(ARP_COMP_CB *ctx);

enum ARP_CACHE_EVENT : uint32_t {
    ARP_CACHE_FLOW_CTRL = 0,
    ARP_CACHE_RELEASED = 1,
    ARP_CACHE_CNT_FLOW_CTRL = 2,
    ARP_CACHE_CNT_RELEASED = 3,
    ARP_CACHE_CNT_SENT = 4,
    ARP_CACHE_CNT_SEND_FAIL = 5,
};

/// Notes how sending to a destination goes.
void ARP_CACHE_SetMsgInfo(ARP_MSG_CACHE *cache, uint32_t event);
void ARP_CACHE_SetMsgInfoByPid(uint32_t destination, uint32_t event, ARP_COMP_CB *ctx);

/// A message for a destination, or null while the platform holds it back. Then keep the data in the cache: the job
/// comes back to it.
ZEL_MSG *ARP_CACHE_FlowCtrlMalloc(uint32_t ownPid, uint32_t destination, uint32_t length, ARP_COMP_CB *ctx);

/// Lets the job come back to a cache whose changes could not be sent, in 5 seconds.
void ARP_CACHE_StartRetryTimer(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// There was no memory to keep something for a destination: in 5 seconds it gets everything anew, where it can. While
/// there are more losses, it gets that less and less often, up to every 20 minutes.
void ARP_CACHE_NoteLoss(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Every 5 seconds, also when there is no timer: makes up for what the platform refused to the caches.
void ARP_CACHE_MakeUp(ARP_COMP_CB *ctx);

/// Stores changes in every cache whose destination takes them; in one cache; and a single entry that left a wait list.
void ARP_TBL_CACHE_DispatchBuff(const ARP_BUFF_TBL *records, uint32_t count, ARP_COMP_CB *ctx);
uint32_t ARP_TBL_CACHE_StoreNodeBuff(const ARP_BUFF_TBL *records, uint32_t count, ARP_MSG_CACHE *cache,
                                     ARP_COMP_CB *ctx);
void ARP_TBL_CACHE_DispatchToSendCache(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Finds a waiting change by the key of its record; removes and frees it.
ARP_TBL_CACHE_NODE *ARP_TBL_CACHE_LookupNode(const ARP_BUFF_TBL *key, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);
void ARP_TBL_CACHE_DeleteNode(const ARP_BUFF_TBL *key, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Takes a waiting change out of its cache, to be freed by the caller.
void ARP_TBL_CACHE_RemoveFromCacheNode(ARP_TBL_CACHE_NODE *node, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// False while entries are still to be told: the table job holds them back, or the restart store. Who takes a whole
/// table drops what it wasn't told before the end, so the end waits for them.
bool ARP_CACHE_IsTableTold(const ARP_COMP_CB *ctx);

/// True when nothing waits for the destination, here or on the tables' wait lists. Ask before ending a batch.
bool ARP_TBL_CACHE_IsCacheEmpty(uint32_t destination, ARP_COMP_CB *ctx);

/// Queues a domain host for the host-route service.
void ARP_BSUPP_CACHE_DispatchToSendCache(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// The retry timer of a cache (the cache, unused).
void ARP_CACHE_ProcTimeout(uintptr_t cache, uintptr_t, ARP_COMP_CB *ctx);

/// The job that sends what waits.
void ARP_CACHE_ProcJob(uintptr_t argument, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// Notes that a message for a destination was refused.
void ARP_CACHE_SndMsgFail(uint32_t destination, ARP_COMP_CB *ctx);

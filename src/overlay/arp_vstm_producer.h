#pragma once

// The local hosts that this device tells the host-route service, and those that it withdraws. The steps of that are in
// arp_vstm_producer_fsm, the messages in arp_vstm_producer_msg.

#include "frame/wire.h"
#include "zel.h"

struct ARP_BD_NODE;
struct ARP_BUFF_TBL;
struct ARP_IFNET;
struct ARP_MSG_CACHE;
struct ARP_PARTNER_ITEM;

/// What is counted of the messages between this producer and the host-route service, in the order they are shown.
enum ARP_VSTM_P_COUNT : uint8_t {
    ARP_VSTM_P_RCV_COLLECT,
    ARP_VSTM_P_SND_COLLECT_ACK,
    ARP_VSTM_P_SND_ADD_BEGIN,
    ARP_VSTM_P_RCV_ADD_BEGIN_ACK,
    ARP_VSTM_P_SND_ADD,
    ARP_VSTM_P_RCV_ADD_ACK,
    ARP_VSTM_P_SND_ADD_END,
    ARP_VSTM_P_RCV_ADD_END_ACK,
    ARP_VSTM_P_RCV_SMOOTH,
    ARP_VSTM_P_SND_SMOOTH_ACK,
    ARP_VSTM_P_SND_BATCH_BEGIN,
    ARP_VSTM_P_RCV_BATCH_BEGIN_ACK,
    ARP_VSTM_P_SND_BATCH_UPDATE,
    ARP_VSTM_P_BATCH_UPDATE_FAIL,
    ARP_VSTM_P_SND_BATCH_END,
    ARP_VSTM_P_RCV_BATCH_END_ACK,
    ARP_VSTM_P_SND_REAL_UPDATE,
    ARP_VSTM_P_REAL_UPDATE_FAIL,
    ARP_VSTM_P_RCV_NOTIFY,
    ARP_VSTM_P_SND_NOTIFY_ACK,
    ARP_VSTM_P_RCV_VERIFY,
    ARP_VSTM_P_SND_VERIFY_ACK,
    ARP_VSTM_P_COUNTS,
};

/// Where this device stands in telling its hosts to the host-route service.
struct ARP_VSTM_PRODUCER_BLOCK {
    uint8_t fsmState;      // ARP_VSTM_P_STATE
    uint8_t backOffCount;  // retries since the last progress: they wait longer and longer
    uint8_t flowState;     // 1: the platform holds back what goes to the service
    uint32_t flowCount;
    ZEL_SYSTIME lastFlowStartTime, lastFlowEndTime;  // year 0: never
    uint32_t realSeqNum, batchSeqNum;                // of the next update message
    uint32_t retryTimer;                             // a relative timer of the platform
    uint8_t timerRefused;
    uint32_t messages[ARP_VSTM_P_COUNTS];
};

/// Back to where the exchange begins.
uint32_t ARP_P_Vstm_Init(ARP_COMP_CB *ctx);

/// One block of a message from the service; and the platform takes messages for it again.
void ARP_P_Vstm_ProcVstmMsg(WireReader block, uint32_t type, ARP_COMP_CB *ctx);

/// A service asks for our hosts while another one serves: it is answered now, and told them once it serves itself.
void ARP_P_Vstm_PostponeRequest(ARP_PARTNER_ITEM *service, WireReader block, ARP_COMP_CB *ctx);

void ARP_P_Vstm_ProcFlowCtlMsg(uint32_t cid, ARP_COMP_CB *ctx);

/// Every 5 seconds: goes on where the platform had no timer.
void ARP_P_Vstm_MakeUp(ARP_COMP_CB *ctx);

/// The cache job's turn for the host-route service.
void ARP_ProcVstmJobMsg(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// Queues the hosts of an interface to be told or withdrawn.
void ARP_P_LinkTable2VstmCache(ARP_IFNET *ifnet, uint32_t withdraw, ARP_COMP_CB *ctx);
uint32_t ARP_P_VSTM_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);

/// A host may stand in its bridge domain and among the entries of the gateway there. When it is withdrawn for one of
/// them, it is told anew for the other.
void ARP_P_VSTM_KeepHost(const ARP_BUFF_TBL &gone, ARP_COMP_CB *ctx);

/// Withdraws every local host of a bridge domain.
void ARP_P_VSTM_NotifyVstmDelete(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

/// Queue the local hosts of a bridge domain for the service where it collects them, and those of all domains.
void ARP_LinkL2BdSuppTbl2VstmCache(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);
void ARP_LinkAllL2BdSuppTbl2VstmCache(ARP_COMP_CB *ctx);

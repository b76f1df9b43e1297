#pragma once

// The exchange of a VR's hosts with the host-route service: all of them in a batch, then what changes.

#include "frame/ask_again.h"
#include "frame/wire.h"
#include "zel.h"

struct ARP_VR_NODE;

/// How far a VR has come in the exchange of hosts with the host-route service.
enum ARP_EVPN_SUB_STATE : uint8_t {
    ARP_EVPN_INIT = 0,
    ARP_EVPN_SUBSCRIBED = 1,  // a batch will come
    ARP_EVPN_BATCH = 2,
    ARP_EVPN_REAL = 3,         // in step: changes come one by one
    ARP_EVPN_WAIT_VERIFY = 4,  // a batch will come, to compare
    ARP_EVPN_WAIT_SUB = 5,
    ARP_EVPN_WAIT_UNSUB = 6,
};

constexpr uint32_t ARP_EVPN_SUBSCRIBE = 1, ARP_EVPN_UNSUBSCRIBE = 2;

enum ARP_VSTM_VERIFY_STATUS : uint8_t {
    ARP_VSTM_VERIFY_IDLE = 0,
    ARP_VSTM_VERIFY_ASKED = 1,
    ARP_VSTM_VERIFY_RUNS = 2,
};

/// What is counted of verifications, in the order in which it is shown.
enum ARP_VSTM_VERIFY_STEP : uint32_t {
    ARP_VSTM_SND_QUEST,
    ARP_VSTM_RCV_QUEST_ACK,
    ARP_VSTM_RCV_BATCH_BGN,
    ARP_VSTM_SND_BATCH_BGN_ACK,
    ARP_VSTM_RCV_BATCH_UPD,
    ARP_VSTM_RCV_BATCH_DATA,
    ARP_VSTM_RCV_BATCH_END,
    ARP_VSTM_SND_BATCH_END_ACK,
    ARP_VSTM_RCV_ERR_SEQ,
    ARP_VSTM_SND_ERR_SEQ_NOTIFY,
    ARP_VSTM_RCV_ERR_SEQ_NOTIFY_ACK,
    ARP_VSTM_AGE_CNT,
    ARP_VSTM_VERIFY_STEPS,
};

/// What is counted of hosts that the service tells.
enum ARP_VSTM_HOST_EVENT : uint32_t {
    ARP_VSTM_HOST_ADDED = 1,
    ARP_VSTM_HOST_UPDATED = 2,
    ARP_VSTM_HOST_DELETED = 3,
    ARP_VSTM_HOST_OUT_OF_SEQUENCE = 4,
    ARP_VSTM_HOST_WITHOUT_PLACE = 5,  // among an interface's entries; of a VR only
};

/// Where a VR stands in the exchange of hosts with the host-route service.
struct ARP_EVPN_VR {
    uint8_t VstmSubState;   // ARP_EVPN_SUB_STATE
    uint8_t seqErrState;    // 1 while a sequence error waits for its answer
    uint8_t lastOperation;  // a request without an answer: ARP_EVPN_SUBSCRIBE, ARP_EVPN_UNSUBSCRIBE
    uint8_t isHeldBack;     // 1: it has not left yet
    uint32_t VerNo;         // of the batch: hosts of an older version are gone
    uint32_t TransNo;
    uint32_t BatchSeqNo, RealSeqNo;
    uintptr_t subTimer, batchSeqErrTimer, realSeqErrTimer;
    uint32_t userCount[5];  // added, updated, deleted, out of sequence, without a place
    uint32_t subscribeSendTimes, unSubscribeSendTimes;
    ARP_ASK_AGAIN missing;                     // hosts that found no memory
    uint32_t pendingOperation;                 // a request that waits for the end of the batch
    uint32_t isEnabledConfig;                  // a bridge domain needs the service
    uint8_t verifyStatus;                      // ARP_VSTM_VERIFY_STATUS
    uintptr_t verifyTimer;                     // until the request is repeated, or until the next verification
    ZEL_SYSTIME BatchBeginTime, BatchEndTime;  // year 0: none yet
    uint32_t lastAgeLog;                       // second; 0: none yet
    uint32_t verifyCount[ARP_VSTM_VERIFY_STEPS];
};

/// Subscribes every VR that needs the service.
void ARP_EVPN_VSTM_SendAllSubMsg(ARP_COMP_CB *ctx);

/// Subscribes a VR or ends that, unless it is on its way already; repeated until the service answers.
void ARP_EVPN_VSTM_SendSubMsgByVrId(uint32_t vrId, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_ProcSubAckMsg(WireReader block, ARP_COMP_CB *ctx);

/// Comes every few seconds: subscribes VRs again of which hosts found no memory.
void ARP_EVPN_VSTM_MakeUp(ARP_COMP_CB *ctx);

/// Hosts that the host-route service tells, in a batch and one by one.
void ARP_EVPN_VSTM_ProcBatchBeginMsg(WireReader block, ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_ProcBatchUpdateMsg(WireReader block, ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_ProcBatchEndMsg(WireReader block, ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_ProcRealUpdateMsg(WireReader block, ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_ProcSeqErrAck(WireReader block, ARP_COMP_CB *ctx);

/// The service is gone: every VR begins anew, and keeps its hosts until the next batch.
void ARP_EVPN_VSTM_DeInit(ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_DelAllTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Sets a sequence number by hand: 0 VerNo, 1 TransNo, 2 BatchSeqNo, 3 RealSeqNo.
void ARP_EVPN_VSTM_SetSeq(uint32_t vrId, uint32_t kind, uint32_t value, ARP_COMP_CB *ctx);

/// Counts a host event (ARP_VSTM_HOST_EVENT) of a VR.
void ARP_EVPN_VSTM_UpdataUserStatic(uint32_t kind, uint32_t vrId, ARP_COMP_CB *ctx);

/// The host-route service is gone for good, and with it all hosts that it told.
void ARP_EVPN_VSTM_ForgetHosts(ARP_COMP_CB *ctx);

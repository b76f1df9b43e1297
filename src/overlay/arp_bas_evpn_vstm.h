#pragma once

#include "frame/wire.h"

struct ARP_VR_NODE;

/// Where a VR stands in the exchange of hosts with the host-route service.
struct ARP_EVPN_VR {
    uint8_t VstmSubState;   // 0 init, 1 subscribed, 2 batch, 3 in step, 4 waits for verification, 5 to subscribe, 6 to
                            // end it
    uint8_t seqErrState;    // 1 while a sequence error waits for its answer
    uint8_t lastOperation;  // 1 subscribe, 2 unsubscribe, unanswered yet
    uint32_t VerNo;
    uint32_t TransNo;
    uint32_t BatchSeqNo, RealSeqNo;
    uintptr_t subTimer, batchSeqErrTimer, realSeqErrTimer;
    uint32_t userCount[5];  // added, updated, deleted, out of sequence, without a place
    uint32_t subscribeSendTimes, unSubscribeSendTimes;
    uint32_t pendingOperation;
    uint32_t isEnabledConfig;
    uint8_t verifyStatus;
    uintptr_t verifyTimer;
    uint32_t BatchBeginTime, BatchEndTime;
    uint32_t lastAgeLog;
    uint32_t verifyCount[4];
};

/// Hosts that the host-route service tells, in a batch and one by one.
uint32_t ARP_EVPN_VSTM_ProcBatchBeginMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_EVPN_VSTM_ProcBatchUpdateMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_EVPN_VSTM_ProcBatchEndMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_EVPN_VSTM_ProcRealUpdateMsg(WireReader block, ARP_COMP_CB *ctx);
uint32_t ARP_EVPN_VSTM_ProcSeqErrAck(WireReader block, ARP_COMP_CB *ctx);
void ARP_EVPN_VSTM_DelAllTimer(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Counts one host event of a VR: 1 added, 2 updated, 3 deleted, 4 out of sequence, 5 no place among an interface's
/// entries.
void ARP_EVPN_VSTM_UpdataUserStatic(uint32_t kind, uint32_t vrId, ARP_COMP_CB *ctx);

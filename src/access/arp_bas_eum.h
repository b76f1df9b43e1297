#pragma once

// The session with user management: the users that it pushes, and the reports of our hosts that it asks for. What is
// reported of a host, and when, is decided in interface/arp_bas_qinq.

#include "frame/ask_again.h"
#include "frame/message.h"
#include "table/arp_bas_table.h"

struct ARP_MSG_CACHE;

enum ARP_EUM_AUTH_STATE : uint8_t {
    ARP_EUM_IDLE = 0,
    ARP_EUM_CONTACTED = 1,
    ARP_EUM_SMOOTHING = 2,
    ARP_EUM_IN_STEP = 3,
    ARP_EUM_VERIFYING = 4,
};

/// What was sent to user management and came from it.
enum ARP_EUM_COUNT : uint32_t {
    ARP_EUM_SENT_ASSOCIATION = 0,
    ARP_EUM_PASSED = 1,
    ARP_EUM_FAILED = 2,
    ARP_EUM_SENT_DEASSOCIATION = 3,
    ARP_EUM_DEASSOCIATED = 4,
    ARP_EUM_NOTIFIED = 5,
    ARP_EUM_SENT_MESSAGES = 6,
    ARP_EUM_RECEIVED_MESSAGES = 7,
    ARP_EUM_COUNTS = 8,
};

/// The last entry that a verification handed on.
struct ARP_EUM_VERIFY_CURSOR {
    uint32_t ifIndex;  // 0: none
    ARP_TBL_KEY key;
};

/// The session with user management. It pushes users to us, numbered; we report hosts to it, all of them when it asks.
struct ARP_EUM_SESSION {
    uint8_t ucPushState;       // 1: it has begun to push users
    uint8_t ucSeqErrAckState;  // 1: it was told of a lost message and has not answered
    uint32_t uiBatchSeqNo;     // what its next batch must carry, and its next single change
    uint32_t uiRealSeqNo;
    uint32_t uiItemVer;  // of the users that are being told; one more with every push
    uintptr_t uiSeqErrTimer;
    uint32_t pusherPid;      // who pushes
    ARP_PUSH_AGAIN missing;  // users that found no memory
    uint8_t ucAuthState;     // ARP_EUM_AUTH_STATE
    uint8_t ucBdRegState;    // 1: it wants to hear of bridge domains
    uint32_t auiMsgCnt[ARP_EUM_COUNTS];
    uintptr_t uiSmoothTimer;  // runs until a smoothing is complete, and the next one until a verification is
    uintptr_t uiVerifyTimer;
    uintptr_t careTimer;                          // until what it didn't take into its care again leaves it
    uintptr_t uiVerifyDataTimer;                  // until the next round of a verification
    uint8_t endSent;                              // everything was reported and it was told so
    uint32_t uiVerifyRoundCnt, uiTotalVerifyNum;  // entries of this round, and of this verification
    uint32_t uiMaxVerifyNum;                      // a round
    ZEL_SYSTIME verifyBeginTime, verifyEndTime;   // year 0: none
    uint32_t uiVerifySndSecond;                   // when a verification was last announced
    ARP_EUM_VERIFY_CURSOR verifyCursor;
};

uint32_t ARP_EUM_Init(ARP_COMP_CB *ctx);

/// Ends the session with user management; also when it goes away.
uint32_t ARP_EUM_DeInit(ARP_COMP_CB *ctx);

/// Takes the session up again with one that had registered earlier: asks it for all users and tells it all hosts.
void ARP_EUM_BeginAnew(uint32_t pid, ARP_COMP_CB *ctx);

/// User management is gone for good: its users go, and its interfaces leave its care.
void ARP_EUM_ForgetTold(ARP_COMP_CB *ctx);

/// Every few seconds: asks for all users anew when some found no memory.
void ARP_EUM_MakeUp(ARP_COMP_CB *ctx);

/// How many entries a round of a verification may hand on, by the CPU's load.
void ARP_EUM_SetMaxVerifyNum(uint32_t number, ARP_COMP_CB *ctx);

/// Where the session stands (ARP_EUM_AUTH_STATE).
uint8_t ARP_EUM_GetAuthState(const ARP_COMP_CB *ctx);

/// True when user management takes hosts: it has heard of all there were.
bool ARP_EUM_IsInStep(const ARP_COMP_CB *ctx);

/// The messages of user management. Each is as long as it tells, and has a whole head.
void ARP_EUM_ProcPdcRegMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcPushBeginMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcBatchPushDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcPushEndMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcSeqNumErrorAckMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcRealPushDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcNotifyUserMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcCsmRegMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// The head of these messages; items follow.
constexpr size_t ARP_EUM_HEAD = 12;

/// Completes a message of entries and sends it; the message is gone afterwards.
void ARP_EUM_SendAuthMsgToEum(ZEL_MSG *message, uint32_t length, ARP_MSG_CACHE *cache, uint32_t transaction,
                              ARP_COMP_CB *ctx);

/// Reports all hosts once more, so that both sides agree again; while a verification is open, as a part of it. False
/// when that isn't possible now.
bool ARP_EUM_BeginVerification(ARP_COMP_CB *ctx);

/// Ends a smoothing or verification that has nothing left to report. Called when that may have come true.
void ARP_EUM_EndReport(ARP_COMP_CB *ctx);

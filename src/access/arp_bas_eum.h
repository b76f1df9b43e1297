#pragma once

#include "frame/wire.h"

struct ARP_BD_NODE;
struct ARP_MSG_CACHE;

enum ARP_EUM_AUTH_STATE : uint8_t {
    ARP_EUM_IDLE = 0,
    ARP_EUM_CONTACTED = 1,
    ARP_EUM_SMOOTHING = 2,
    ARP_EUM_IN_STEP = 3,
    ARP_EUM_VERIFYING = 4,
};

/// What user management is told besides entries (`subType`).
constexpr uint32_t ARP_EUM_SMOOTH_END = 5, ARP_EUM_VERIFY_END = 8;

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

/// The session with user management.
struct ARP_EUM_SESSION {
    uint8_t ucAuthState;  // ARP_EUM_AUTH_STATE
    uint32_t uiItemVer;   // of the users that are being told; one more with every push
    uint32_t auiMsgCnt[ARP_EUM_COUNTS];
    uintptr_t uiVerifyTimer, uiVerifyDataTimer;
};

uint32_t ARP_EUM_Init(ARP_COMP_CB *ctx);

/// Ends the session with the user manager; also when it goes away.
uint32_t ARP_EUM_DeInit(ARP_COMP_CB *ctx);

/// How many items a verification tick may hand on, by the CPU's load.
void ARP_EUM_SetMaxVerifyNum(uint32_t number, ARP_COMP_CB *ctx);

/// The messages of the user manager.
void ARP_EUM_ProcPdcRegMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcServiceMsg(const ZEL_MSG *message, uint32_t type, ARP_COMP_CB *ctx);
void ARP_EUM_ProcPushBeginMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcBatchPushDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcPushEndMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcSeqNumErrorAckMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcRealPushDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcNotifyUserMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_EUM_ProcCsmRegMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Completes a message of entries and sends it; the message is gone afterwards.
uint32_t ARP_EUM_SendAuthMsgToEum(ZEL_MSG *message, uint32_t length, ARP_MSG_CACHE *cache, uint32_t transaction,
                                  ARP_COMP_CB *ctx);
uint32_t ARP_EUM_SendSmoothMsg(const ZEL_MSG *request, uint32_t subType, ARP_COMP_CB *ctx);
uint32_t ARP_EUM_SendVerifyMsg(const ZEL_MSG *request, uint32_t subType, ARP_COMP_CB *ctx);
void ARP_EUM_CreatOrResetSmoothTimer(ARP_COMP_CB *ctx);
void ARP_EUM_CreatOrResetVerifyTimer(ARP_COMP_CB *ctx);

/// Repeats a sequence error until the user manager answers it.
void ARP_EUM_NotifyEumSeqNumError(ARP_COMP_CB *ctx);
uint32_t ARP_IFAuth_Init(ARP_COMP_CB *ctx);
uint32_t ARP_IFAuth_DeInit(ARP_COMP_CB *ctx);

/// 1 when the interface's hosts must be authorised.
uint32_t ARP_EUM_Get_IfAuth(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Where the session with the user manager stands (ARP_EUM_AUTH_STATE).
uint8_t ARP_EUM_GetAuthState(const ARP_COMP_CB *ctx);

/// A bridge domain got a VNI, and lost it: its users are authenticated anew.
void ARP_EUM_UpdateUserByBDVniBinding(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);
void ARP_EUM_UpdateUserByBDVniUnBinding(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

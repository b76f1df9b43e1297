#include "access/arp_bas_eum.h"

#include "access/arp_bas_eum_notify_user_msg.h"
#include "access/arp_bas_eum_parse_msg.h"
#include "access/interface_authorisation.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_timer.h"
#include "frame/partner_changes.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "interface/gateway_users.h"
#include "protocol/arp_bas_msg_snd.h"
#include "security/arp_bas_user.h"

namespace {

constexpr uint8_t SEQUENCE_ERROR = 6, NOTIFY = 8;  // message types
constexpr size_t AT_SEQUENCE = 8, AT_NOTICE = 16;
constexpr uint32_t VERIFIED_A_ROUND = 100;
constexpr uint32_t SEQUENCE_ERROR_AGAIN = 3, NOTICE_AGAIN = 5, NEXT_ROUND = 1;  // seconds

/// What a notify message is about, when it isn't about hosts.
enum NOTICE : uint16_t {
    SMOOTH_REQUEST = 3,
    SMOOTH_BEGIN = 4,
    SMOOTH_END = 5,
    VERIFY_REQUEST = 6,
    VERIFY_BEGIN = 7,
    VERIFY_END = 8,
};

/// A report of all hosts. Its begin is repeated until user management answers, then its end.
struct Report {
    ARP_EUM_AUTH_STATE state;  // from the one answer to the other
    NOTICE begin, end;
    uintptr_t ARP_EUM_SESSION::*timer;
};

constexpr Report SMOOTHING = {ARP_EUM_SMOOTHING, SMOOTH_BEGIN, SMOOTH_END, &ARP_EUM_SESSION::uiSmoothTimer};
constexpr Report VERIFICATION = {ARP_EUM_VERIFYING, VERIFY_BEGIN, VERIFY_END, &ARP_EUM_SESSION::uiVerifyTimer};

uint32_t Send(ARP_OutMessage &message, uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventForMsg(ARP_DEBUG_SENT, pid, message.Get(), ctx);
    ARP_PADS_CountMsg(ARP_MSG_TO_EUM, ctx);
    return message.Send(pid, ARP_SUBINTF_EUM);
}

void StartTimer(uintptr_t *timer, uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t argument, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(seconds, proc, argument, 0, ARP_TIMER_ONCE, timer, ctx);
}

// ---- pushed users

void ARP_EUM_NotifyEumSeqNumError(uint32_t pid, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = 8;
    ARP_OutMessage notice(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
    if (!notice) {
        return;
    }
    notice.Write().U16(LENGTH).U8(0).U8(SEQUENCE_ERROR);
    ARP_MNT_BB_AddBBoxNode(ARP_BB_EUM_SEQ_ERR, pid, nullptr, 0, nullptr, 0, ctx);
    Send(notice, pid, ctx);
}

void ARP_EUM_SeqNumErrTimeOut(uintptr_t pid, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->eum->uiSeqErrTimer = 0;
    ARP_EUM_NotifyEumSeqNumError(static_cast<uint32_t>(pid), ctx);
    StartTimer(&ctx->eum->uiSeqErrTimer, SEQUENCE_ERROR_AGAIN, ARP_EUM_SeqNumErrTimeOut, pid, ctx);
}

/// A message got lost: no more users are taken until user management knows.
void ARP_EUM_ProcSeqNumError(uint32_t pid, ARP_COMP_CB *ctx)
{
    ctx->eum->ucSeqErrAckState = 1;
    if (ctx->eum->uiSeqErrTimer) {
        ARP_EUM_NotifyEumSeqNumError(pid, ctx);
    } else {
        ARP_EUM_SeqNumErrTimeOut(pid, 0, ctx);
    }
}

/// Keeps what there is memory for; the rest is asked for again.
template <class Take>
void TakeUsers(ARP_COMP_CB *ctx, Take take)
{
    const uint32_t refused = ctx->memRefused;
    take();
    if (ctx->memRefused != refused) {
        ctx->eum->missing.NoteMissing();
    }
}

void ProcData(const ZEL_MSG *message, uint32_t *expected, ARP_COMP_CB *ctx)
{
    if (ctx->eum->ucPushState != 1 || ctx->eum->ucSeqErrAckState == 1) {
        return;
    }
    if (WireReader(message).U32(AT_SEQUENCE) != *expected) {
        ARP_EUM_ProcSeqNumError(DMS_MsgSendCidGet(message), ctx);
        return;
    }
    TakeUsers(ctx, [&] { ARP_EUM_ParseDataMsg(message, ctx); });
    ++*expected;
}

// ---- reports of our hosts

/// Announces a phase of a report. An answer to a request is as long as that and keeps what else it holds.
void SendNotice(const ZEL_MSG *request, NOTICE notice, ARP_COMP_CB *ctx)
{
    constexpr uint16_t ITEM = 14, ITEM_LENGTH = 28, LENGTH = ARP_EUM_HEAD + 4 + ITEM_LENGTH;
    const uint32_t pid = ARP_Partner_GetUserManager(ctx);
    WireReader asked = ARP_MSG_Read(request);
    const auto length = request ? static_cast<uint16_t>(asked.Length()) : LENGTH;
    ARP_OutMessage message(pid ? ZEL_MsgAlloc_F(ctx->CompPid, length) : nullptr);
    if (!message) {
        return;
    }
    if (request) {
        asked.Copy(0, message.Get(), length);
    }
    message.Write().U16(length).At(ARP_MSG_AT_TYPE).U8(NOTIFY).At(ARP_EUM_HEAD).U16(ITEM).U16(ITEM_LENGTH).U16(notice);
    const uint16_t kind = notice;
    if (notice <= SMOOTH_END) {
        ARP_MNT_BB_AddBBoxNode(ARP_BB_EUM_SMOOTH_SEND, pid, &kind, sizeof kind, nullptr, 0, ctx);
    } else {
        ARP_MNT_BB_AddBB_BMode(ARP_BB_EUM_VERIFY_SEND, pid, &kind, sizeof kind, nullptr, 0, ctx);
    }
    Send(message, pid, ctx);
}

/// User management lets go of the hosts that a report leaves out, so a verification isn't over before all found memory.
/// A smoothing must not last: packets wait for its end.
bool IsComplete(const Report &report, ARP_COMP_CB *ctx)
{
    const uint32_t pid = ARP_Partner_GetUserManager(ctx);
    const ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(pid, ctx);
    const bool lacksHosts = report.state == ARP_EUM_VERIFYING && cache && cache->hasLost;
    return !lacksHosts && ARP_QINQ_IsAllAnswered(pid, ctx);
}

/// All hosts are about to be reported, also those that were lost before, and to one whose registration is late, too.
/// False without memory: the report is begun again in some seconds.
bool PrepareReport(ARP_COMP_CB *ctx)
{
    ARP_MSG_CACHE *cache = ARP_CACHE_SearchOrCreateMsgCache(ARP_Partner_GetUserManager(ctx), ARP_TO_EUM, ctx);
    if (cache) {
        cache->hasLost = 0;
    }
    return cache;
}

void StartReportTimer(const Report &report, ARP_COMP_CB *ctx);

void SendBegin(const Report &report, const ZEL_MSG *request, ARP_COMP_CB *ctx)
{
    if (report.begin == VERIFY_BEGIN) {
        ctx->eum->uiVerifySndSecond = ARP_TIMER_PUB_GetCurSecond();
    }
    SendNotice(request, report.begin, ctx);
    StartReportTimer(report, ctx);
}

void SendEnd(const Report &report, ARP_COMP_CB *ctx)
{
    if (report.end == VERIFY_END) {
        ARP_PADS_CheckVerifyTimeOver(ARP_EXCP_ARPEUM_VERIFY, ARP_Partner_GetUserManager(ctx),
                                     ctx->eum->uiVerifySndSecond, ctx);
    }
    ctx->eum->endSent = 1;
    SendNotice(nullptr, report.end, ctx);
    StartReportTimer(report, ctx);
}

/// User management did not answer, or hosts are still being reported.
void ProcReportTimeout(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    const Report &report = *reinterpret_cast<const Report *>(argument);
    ctx->eum->*report.timer = 0;
    if (ctx->eum->ucAuthState != report.state) {
        SendBegin(report, nullptr, ctx);
    } else if (ctx->eum->endSent || IsComplete(report, ctx)) {
        SendEnd(report, ctx);
    } else {
        StartReportTimer(report, ctx);
    }
}

void StartReportTimer(const Report &report, ARP_COMP_CB *ctx)
{
    StartTimer(&(ctx->eum->*report.timer), NOTICE_AGAIN, ProcReportTimeout, reinterpret_cast<uintptr_t>(&report), ctx);
}

void StopVerification(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ctx->eum->uiVerifyTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&ctx->eum->uiVerifyDataTimer, ctx);
    ctx->eum->verifyCursor = {};
    ctx->eum->uiVerifyRoundCnt = 0;
}

/// Reports entries of an interface, those behind `last` or all. False when the round is full.
bool ARP_EUM_MoveArpTableToEumCache(ARP_IFNET *ifnet, const ARP_TBL_KEY *last, ARP_COMP_CB *ctx)
{
    ARP_EUM_SESSION &session = *ctx->eum;
    ARP_TBL_ENTRY *entry =
        last ? ARP_TBL_IF_TREE::After(ifnet->entries, *last) : ARP_TBL_IF_TREE::First(ifnet->entries);
    while (entry) {
        const ARP_TBL_KEY key = entry->key;
        if (ARP_QINQ_LinkEntry2EumCache(ifnet, entry, ctx)) {
            session.uiTotalVerifyNum++;
            if (++session.uiVerifyRoundCnt >= session.uiMaxVerifyNum) {
                session.uiVerifyRoundCnt = 0;
                session.verifyCursor = {ifnet->IfIndex, key};
                return false;
            }
        }
        entry = ARP_TBL_IF_TREE::After(ifnet->entries, key);
    }
    return true;
}

/// A round of a verification: it goes on in the next second where this one stopped.
void ARP_EUM_VerifyDataTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_EUM_SESSION &session = *ctx->eum;
    session.uiVerifyDataTimer = 0;
    const ARP_EUM_VERIFY_CURSOR from = session.verifyCursor;
    for (ARP_IFNET *ifnet = ARP_IFNET_TREE::AtOrAfter(ctx->ifnet->interfaces, from.ifIndex); ifnet;
         ifnet = ARP_IFNET_TREE::Next(ctx->ifnet->interfaces, *ifnet)) {
        const bool resumes = ifnet->IfIndex == from.ifIndex;
        if (ARP_IFNET_ReportsHosts(ifnet) &&
            !ARP_EUM_MoveArpTableToEumCache(ifnet, resumes ? &from.key : nullptr, ctx)) {
            StartTimer(&session.uiVerifyDataTimer, NEXT_ROUND, ARP_EUM_VerifyDataTimeOut, 0, ctx);
            return;
        }
    }
    session.verifyCursor = {};
    session.uiVerifyRoundCnt = 0;
    if (ARP_Partner_GetUserManager(ctx) == 0) {
        ARP_Debug_Error(0, 0, 0, "EUM PID is 0.", ctx);
        return;
    }
    StartReportTimer(VERIFICATION, ctx);
    ARP_EUM_EndReport(ctx);
}

// ---- notices

void ProcSmoothRequest(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (!ARP_EUM_IsInStep(ctx)) {
        SendBegin(SMOOTHING, message, ctx);
        ARP_PADS_BuildRunStateNode(ARP_RUN_EUM_SMOOTH_S, ARP_PADS_START, {ARP_Partner_GetUserManager(ctx)}, ctx);
    }
}

void ProcSmoothBegun(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    if (!PrepareReport(ctx)) {
        return;
    }
    StopVerification(ctx);  // every host is reported now
    ctx->eum->ucAuthState = ARP_EUM_SMOOTHING;
    ctx->eum->endSent = 0;
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ARP_QINQ_LinkTable2EumCache(&ifnet, ctx);
    }
    StartReportTimer(SMOOTHING, ctx);
    ARP_EUM_EndReport(ctx);
}

void ProcCareTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->eum->careTimer = 0;
    ARP_EUM_LeaveLapsedCare(ctx);
}

void ProcSmoothEnded(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SECONDS_TO_TAKE_CARE = 600;
    const bool wasInStep = ARP_EUM_IsInStep(ctx);
    if (!wasInStep && !ctx->eum->careTimer) {
        StartTimer(&ctx->eum->careTimer, SECONDS_TO_TAKE_CARE, ProcCareTimeout, 0, ctx);
    }
    ctx->eum->ucAuthState = ARP_EUM_IN_STEP;
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (!wasInStep && ifnet.AuthFlag == ARP_IF_AUTH_VLINK) {
            ARP_VLINK_VIPDETCT_ProcPortDetctEn(&ifnet, ctx);  // who was there before was not asked yet
        }
    }
    ARP_TIMER_PUB_RemoveTimer(&ctx->eum->uiSmoothTimer, ctx);
    ARP_PADS_BuildRunStateNode(ARP_RUN_EUM_SMOOTH_E, ARP_PADS_END, {ARP_Partner_GetUserManager(ctx)}, ctx);
}

void ProcVerifyRequest(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (ARP_EUM_IsInStep(ctx)) {
        StopVerification(ctx);
        ctx->eum->ucAuthState = ARP_EUM_IN_STEP;
        SendBegin(VERIFICATION, message, ctx);
    }
}

void ProcVerifyBegun(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    ARP_EUM_SESSION &session = *ctx->eum;
    if (!PrepareReport(ctx)) {
        return;
    }
    StopVerification(ctx);
    session.ucAuthState = ARP_EUM_VERIFYING;
    session.endSent = 0;
    session.uiTotalVerifyNum = 0;
    ZEL_SystimeGet(&session.verifyBeginTime);
    session.verifyEndTime = {};
    StartTimer(&session.uiVerifyDataTimer, NEXT_ROUND, ARP_EUM_VerifyDataTimeOut, 0, ctx);
}

void ProcVerifyEnded(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    ctx->eum->ucAuthState = ARP_EUM_IN_STEP;
    ZEL_SystimeGet(&ctx->eum->verifyEndTime);
    ARP_TIMER_PUB_RemoveTimer(&ctx->eum->uiVerifyTimer, ctx);
}

using NoticeProc = void (*)(const ZEL_MSG *message, ARP_COMP_CB *ctx);

constexpr struct {
    NOTICE notice;
    bool isAnswer;  // counts only as the answer to ours
    NoticeProc proc;
} NOTICES[] = {
    {SMOOTH_REQUEST, false, ProcSmoothRequest}, {SMOOTH_BEGIN, true, ProcSmoothBegun},
    {SMOOTH_END, true, ProcSmoothEnded},        {VERIFY_REQUEST, false, ProcVerifyRequest},
    {VERIFY_BEGIN, true, ProcVerifyBegun},      {VERIFY_END, true, ProcVerifyEnded},
};

}  // namespace

uint32_t ARP_EUM_Init(ARP_COMP_CB *ctx)
{
    const uint32_t version = ctx->eum->uiItemVer;  // users of the last session are told from those of the next by it
    *ctx->eum = {.uiBatchSeqNo = 1, .uiRealSeqNo = 1, .uiItemVer = version, .uiMaxVerifyNum = VERIFIED_A_ROUND};
    return ARP_RESULT_OK;
}

uint32_t ARP_EUM_DeInit(ARP_COMP_CB *ctx)
{
    StopVerification(ctx);
    ARP_TIMER_PUB_RemoveTimer(&ctx->eum->uiSmoothTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&ctx->eum->uiSeqErrTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&ctx->eum->careTimer, ctx);
    return ARP_EUM_Init(ctx);
}

void ARP_EUM_BeginAnew(uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_EUM_KeepCareOf(pid, ctx);
    ARP_CACHE_SearchOrCreateMsgCache(pid, ARP_TO_EUM, ctx);
    ARP_EUM_ProcSeqNumError(pid, ctx);
    SendBegin(SMOOTHING, nullptr, ctx);
}

void ARP_EUM_ForgetTold(ARP_COMP_CB *ctx)
{
    const bool isPushed = ctx->eum->ucPushState == 1;  // by one that stands in since
    ctx->eum->uiItemVer += !isPushed;                  // else as a push without users
    ARP_USER_AgingUsrByVersion(ctx->eum->uiItemVer, ctx);
    ARP_EUM_ReleaseEntriesWithoutUser(ctx);
    if (isPushed || ctx->eum->ucAuthState != ARP_EUM_IDLE) {
        ARP_EUM_LeaveLapsedCare(ctx);  // the rest is in its care
        return;
    }
    ARP_EUM_LetCareLapse(ctx);
    ARP_EUM_LeaveLapsedCare(ctx);
}

void ARP_EUM_MakeUp(ARP_COMP_CB *ctx)
{
    ARP_EUM_SESSION &session = *ctx->eum;
    if (session.ucPushState == 1 && session.ucSeqErrAckState != 1 && session.missing.IsDue()) {
        ARP_EUM_NotifyEumSeqNumError(session.pusherPid, ctx);  // no gap, though: what comes meanwhile is taken
    }
}

void ARP_EUM_SetMaxVerifyNum(uint32_t number, ARP_COMP_CB *ctx)
{
    ctx->eum->uiMaxVerifyNum = number;
}

uint8_t ARP_EUM_GetAuthState(const ARP_COMP_CB *ctx)
{
    return ctx->eum->ucAuthState;
}

bool ARP_EUM_IsInStep(const ARP_COMP_CB *ctx)
{
    return ctx->eum->ucAuthState == ARP_EUM_IN_STEP || ctx->eum->ucAuthState == ARP_EUM_VERIFYING;
}

void ARP_EUM_ProcPdcRegMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint32_t sender = DMS_MsgSendCidGet(message);
    ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(sender, ctx);
    ARP_Partner_Register(partner, ctx);
    const bool waits = partner->ComType == ARP_COMP_TYPE_EUM && !partner->serves;  // it hears of hosts once it serves
    if (!waits && !ARP_CACHE_SearchOrCreateMsgCache(sender, ARP_TO_EUM, ctx)) {
        return;  // it would never hear of a host: it has to ask again
    }
    ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
    ARP_PADS_BuildRunStateNode(ARP_RUN_EUM_PDC_REG_S, ARP_PADS_START, {sender}, ctx);
}

void ARP_EUM_ProcCsmRegMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ARP_Partner_Register(ARP_Partner_GetItemByPid(DMS_MsgSendCidGet(message), ctx), ctx);
    if (ctx->eum->ucPushState != 1) {
        ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
        ARP_PADS_BuildRunStateNode(ARP_RUN_EUM_CSM_REG_S, ARP_PADS_START, {DMS_MsgSendCidGet(message)}, ctx);
    }
}

void ARP_EUM_ProcPushBeginMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ctx->eum->uiBatchSeqNo = 2;  // this is the first message of the batch
    ctx->eum->uiRealSeqNo = 1;
    ctx->eum->ucPushState = 1;
    ctx->eum->uiItemVer++;
    ctx->eum->pusherPid = DMS_MsgSendCidGet(message);
    ctx->eum->missing.Begin();
    ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
}

void ARP_EUM_ProcBatchPushDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ProcData(message, &ctx->eum->uiBatchSeqNo, ctx);
}

void ARP_EUM_ProcRealPushDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ProcData(message, &ctx->eum->uiRealSeqNo, ctx);
}

void ARP_EUM_ProcPushEndMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (ctx->eum->ucPushState != 1) {
        return;
    }
    ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
    if (WireReader(message).U32(AT_SEQUENCE) != ctx->eum->uiBatchSeqNo) {
        ARP_EUM_ProcSeqNumError(DMS_MsgSendCidGet(message), ctx);
    } else {
        TakeUsers(ctx, [&] { ARP_USER_AgingUsrByVersion(ctx->eum->uiItemVer, ctx); });
        ARP_EUM_ReleaseEntriesWithoutUser(ctx);
        ctx->eum->missing.End();
    }
}

void ARP_EUM_ProcSeqNumErrorAckMsg(const ZEL_MSG *, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&ctx->eum->uiSeqErrTimer, ctx);
    ctx->eum->ucSeqErrAckState = 0;
}

void ARP_EUM_ProcNotifyUserMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (ctx->eum->ucAuthState == ARP_EUM_IDLE) {
        ctx->eum->ucAuthState = ARP_EUM_CONTACTED;
    }
    WireReader told = ARP_MSG_Read(message);
    const bool isAnswer = told.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK;
    const uint16_t kind = told.U16(AT_NOTICE);  // 0 when it is too short for one
    for (const auto &row : NOTICES) {
        if (row.notice == kind) {
            if (isAnswer || !row.isAnswer) {
                row.proc(message, ctx);
            }
            return;
        }
    }
    ARP_EUM_QinQUserDataMsg(message, ctx);
}

void ARP_EUM_SendAuthMsgToEum(ZEL_MSG *message, uint32_t length, ARP_MSG_CACHE *cache, uint32_t transaction,
                              ARP_COMP_CB *ctx)
{
    if (!message || length == 0) {
        return;
    }
    WireWriter(message, length).U16(static_cast<uint16_t>(length)).U8(0).U8(NOTIFY).U32(transaction);
    const uint32_t record =
        ARP_MNT_BB_AddBB_BMode(ARP_BB_EUM_ITEM_SEND, cache->DstPid, message, length, nullptr, 0, ctx);
    ARP_Debug_EventForMsg(ARP_DEBUG_SENT, cache->DstPid, message, ctx);
    const uint32_t result = ARP_MSG_Send(message, cache->DstPid, ARP_SUBINTF_EUM, length);
    if (result != 0) {
        ARP_MNT_BB_DelBBoxNode(cache->DstPid, record, ctx);
        ARP_CACHE_SetMsgInfo(cache, ARP_CACHE_CNT_SEND_FAIL);
        return;
    }
    ARP_PADS_CountMsg(ARP_MSG_TO_EUM, ctx);
    ARP_CACHE_SetMsgInfo(cache, ARP_CACHE_CNT_SENT);
    ARP_QINQ_Msg_Stat(ARP_EUM_SENT_MESSAGES, ctx);
}

bool ARP_EUM_BeginVerification(ARP_COMP_CB *ctx)
{
    ARP_EUM_SESSION &session = *ctx->eum;
    if (session.ucAuthState == ARP_EUM_VERIFYING && !session.uiVerifyDataTimer && !session.endSent) {
        session.uiTotalVerifyNum = 0;
        StartTimer(&session.uiVerifyDataTimer, NEXT_ROUND, ARP_EUM_VerifyDataTimeOut, 0, ctx);
        return true;
    }
    if (session.ucAuthState == ARP_EUM_IN_STEP && !session.uiVerifyTimer) {
        SendBegin(VERIFICATION, nullptr, ctx);
        return true;
    }
    return false;
}

void ARP_EUM_EndReport(ARP_COMP_CB *ctx)
{
    const ARP_EUM_SESSION &session = *ctx->eum;
    const bool isSmoothing = session.ucAuthState == ARP_EUM_SMOOTHING;
    const bool isVerified = session.ucAuthState == ARP_EUM_VERIFYING && session.uiVerifyDataTimer == 0;
    const Report &report = isSmoothing ? SMOOTHING : VERIFICATION;
    if ((isSmoothing || isVerified) && !session.endSent && IsComplete(report, ctx)) {
        SendEnd(report, ctx);
    }
}

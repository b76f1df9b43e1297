#include "frame/arp_bas_timer.h"

#include <algorithm>
#include <utility>

#include "apptmr.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "dux.h"
#include "frame/memory.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/duplicate_macs.h"
#include "table/reset.h"

/// A timer of the platform. Owners and the platform know it by its number alone: the platform may refuse to make or to
/// delete its own one, and that may still expire when the owner has gone.
struct ARP_TIMER_PARAM {
    DUX_RBT_NODE node;
    uintptr_t number;
    uint32_t timer;      // the platform's, or 0
    ARP_LINK spareLink;  // of the reserve
    ARP_LINK mindLink;   // of those that the platform refused
    uint32_t milliseconds, dueSecond;
    ARP_TIMER_PROC proc;
    uintptr_t arg1, arg2;
    uint8_t once;
    bool isReserve;
    bool firing;  // its callback runs
};

namespace {

constexpr uint32_t TICK_KIND = 0, TICK_MILLISECONDS = 1000;
constexpr uint32_t TICK_RETRY_SECONDS = 5;
constexpr uint32_t MAX_CATCH_UP = 5;  // seconds in one tick
constexpr uint32_t PROBES_PER_TICK = 65535, PROBES_PER_TICK_SHORT_EXPIRE = 2000;

constexpr uint32_t SECOND_INSTANCE[3] = {1, 240, 500}, MILLISECOND_INSTANCE[3] = {1, 120, 100};

// ---- timers of the platform

constexpr uint32_t RESERVE = 200;
constexpr uintptr_t SECONDS = 0, MILLISECONDS = 1;  // kinds

uint32_t CompareNumber(const ARP_TIMER_PARAM &param, const uintptr_t &number)
{
    return ARP_RBT_CompareValue(param.number, number);
}

using Params = ARP_RBT<&ARP_TIMER_PARAM::node, CompareNumber>;

/// The numbers of both instances are told apart by their last bit.
uintptr_t InstanceOf(uintptr_t number, const ARP_COMP_CB *ctx)
{
    return number & 1 ? ctx->timer->millisecondInstance : ctx->timer->secondInstance;
}

/// The reserve serves while memory is short: a timer that is over makes room for the next one.
ARP_TIMER_PARAM *NewParam(ARP_COMP_CB *ctx)
{
    const uint32_t refused = ctx->memRefused;
    if (auto *param = ARP_New<ARP_TIMER_PARAM>(ARP_MEM_MAIN, ctx)) {
        return param;
    }
    ARP_LIST &reserve = ctx->timer->reserve;
    auto *param = ARP_LIST_First<&ARP_TIMER_PARAM::spareLink>(reserve);
    if (param) {
        ctx->memRefused = refused;
        ARP_LIST_Remove(reserve, param->spareLink);
        *param = {.isReserve = true};
    }
    return param;
}

void FreeParam(ARP_TIMER_PARAM *param, ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    Params::Remove(block.params, *param);
    ARP_LIST_Remove(block.minded, param->mindLink);
    if (param->isReserve) {
        ARP_LIST_Add(block.reserve, param->spareLink);
    } else {
        ARP_Free(param);
    }
}

uint32_t InitReserve(ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    block.reserveMemory =
        static_cast<ARP_TIMER_PARAM *>(ARP_MEM_Alloc(ARP_MEM_MAIN, RESERVE * sizeof(ARP_TIMER_PARAM), ctx));
    for (uint32_t i = 0; block.reserveMemory && i < RESERVE; i++) {
        ARP_LIST_Add(block.reserve, block.reserveMemory[i].spareLink);
    }
    return block.reserveMemory ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

/// Asks the platform for its timer.
bool Arm(ARP_TIMER_PARAM &param, ARP_COMP_CB *ctx)
{
    const auto create = param.once ? APPTMR_CreateOnceTimer : APPTMR_CreatePeriodTimer;
    param.timer =
        create(InstanceOf(param.number, ctx), param.milliseconds, 0, reinterpret_cast<void *>(param.number), 2);
    return param.timer != 0;
}

/// Where the platform refuses, this service minds the time.
void Start(ARP_TIMER_PARAM &param, ARP_COMP_CB *ctx)
{
    ARP_LIST_Remove(ctx->timer->minded, param.mindLink);
    if (!Arm(param, ctx)) {
        param.dueSecond = ARP_TIMER_PUB_GetCurSecond() + (param.milliseconds + 999) / 1000;
        ARP_LIST_Add(ctx->timer->minded, param.mindLink);
    }
}

ARP_TIMER_PARAM *NewTimer(uintptr_t kind, uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                          uint8_t once, ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    const bool neverEnds = !once && milliseconds == 0;
    ARP_TIMER_PARAM *param = InstanceOf(kind, ctx) && !neverEnds ? NewParam(ctx) : nullptr;
    if (param) {
        param->number = ++block.lastNumber << 1 | kind;
        param->milliseconds = milliseconds;
        param->proc = proc;
        param->arg1 = arg1;
        param->arg2 = arg2;
        param->once = once;
        Params::Add(block.params, *param, param->number);
    }
    return param;
}

uint32_t CreateAppTimer(uintptr_t kind, uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                        uint8_t once, uintptr_t *timer, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PARAM *param = NewTimer(kind, milliseconds, proc, arg1, arg2, once, ctx);
    if (!param) {
        return ARP_RESULT_FAIL;
    }
    if (!Arm(*param, ctx)) {
        FreeParam(param, ctx);
        return ARP_RESULT_FAIL;
    }
    *timer = param->number;
    return ARP_RESULT_OK;
}

/// Lets a running timer expire after a new time; false when there is none.
bool ResetAppTimer(uintptr_t number, uint32_t milliseconds, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PARAM *param = Params::Find(ctx->timer->params, number);
    if (!param || (!param->once && milliseconds == 0)) {
        return param != nullptr;
    }
    param->milliseconds = milliseconds;
    param->firing = false;  // one that runs once more after its callback
    const uintptr_t instance = InstanceOf(number, ctx);
    if (param->timer && APPTMR_RefreshTimer(instance, param->timer, milliseconds) == 0) {
        return true;
    }
    if (param->timer) {
        APPTMR_DeleteTimer(instance, param->timer);  // or it expires unheard
    }
    Start(*param, ctx);
    return true;
}

void SetAppTimer(uintptr_t kind, uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                 uint8_t once, uintptr_t *timer, ARP_COMP_CB *ctx)
{
    if (*timer && ResetAppTimer(*timer, milliseconds, ctx)) {
        return;
    }
    ARP_TIMER_PARAM *param = NewTimer(kind, milliseconds, proc, arg1, arg2, once, ctx);
    *timer = param ? param->number : 0;
    if (param) {
        Start(*param, ctx);
    }
}

/// The texts that tell why a timer could not be removed.
struct RemoveTexts {
    const char *noParam, *refused;
};

uint32_t RemoveAppTimer(uintptr_t *timer, const RemoveTexts &texts, ARP_COMP_CB *ctx)
{
    if (*timer == 0) {
        return ARP_RESULT_OK;
    }
    const uintptr_t number = std::exchange(*timer, 0);
    ARP_TIMER_PARAM *param = Params::Find(ctx->timer->params, number);
    if (!param) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", texts.noParam);
        return ARP_RESULT_OK;
    }
    const uint32_t platformTimer = param->timer;
    FreeParam(param, ctx);
    if (platformTimer == 0) {
        return ARP_RESULT_OK;
    }
    if (const uint32_t result = APPTMR_DeleteTimer(InstanceOf(number, ctx), platformTimer)) {
        ZEL_Assert(__FILE__, __LINE__, false);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, texts.refused, result);
        return 1;  // it expires unheard
    }
    return ARP_RESULT_OK;
}

void Expire(ARP_TIMER_PARAM *param, ARP_COMP_CB *ctx)
{
    const uintptr_t number = param->number;
    param->firing = true;
    param->proc(param->arg1, param->arg2, ctx);
    param = Params::Find(ctx->timer->params, number);
    if (param && param->once && param->firing) {
        FreeParam(param, ctx);
    }
}

/// What both libraries call when a timer expires.
void AppTimerExpired(uint32_t timer, uint32_t, void *parameter, ARP_COMP_CB *ctx)
{
    const auto number = reinterpret_cast<uintptr_t>(parameter);
    ARP_TIMER_PARAM *param = Params::Find(ctx->timer->params, number);
    if (!param || param->timer != timer) {
        APPTMR_DeleteTimer(InstanceOf(number, ctx), timer);  // was refused when its owner was done with it
        return;
    }
    if (param->once) {
        param->timer = 0;
    }
    Expire(param, ctx);
}

void ReleaseLibrary(uintptr_t &instance, uintptr_t &library)
{
    if (instance) {
        APPTMR_DeleteInstance(instance);
    }
    if (library) {
        APPTMR_DeleteLib(library);
    }
    instance = library = 0;
}

// ---- the tick

/// Without a tick nothing ages and nothing is announced, so a refused one is tried again.
void StartTick(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    block.tickRetry = 0;
    if (ZEL_ReltmrMsgStart(&block.tick, ctx->frame.timerQueue, TICK_MILLISECONDS, TICK_KIND, nullptr, 0, 1) != 0) {
        block.tick = 0;
        block.TimerCreateErr++;
        ARP_TIMER_PUB_SetTimer(TICK_RETRY_SECONDS, StartTick, 0, 0, ARP_TIMER_ONCE, &block.tickRetry, ctx);
        return;
    }
    DUX_MillSecNow(&block.lastTimeHigh, &block.lastTimeLow);
}

/// How many seconds passed since the last tick, as far as they are made up for.
uint32_t SecondsToAdvance(ARP_TIMER_BLOCK &block)
{
    uint32_t high = 0, low = 0;
    if (DUX_MillSecNow(&high, &low) != 0) {
        return 1;
    }
    const uint32_t seconds = (low - block.lastTimeLow) / TICK_MILLISECONDS;
    block.lastTimeHigh = high;
    block.lastTimeLow = low;
    return std::clamp(seconds, 1U, MAX_CATCH_UP);
}

}  // namespace

uint32_t ARP_TIMER_PUB_Init(ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    block = {.TimerPrecision = 1, .TimerMoudleID = 1};
    if (ARP_TIMER_PUB_InitWheels(ctx) != ARP_RESULT_OK || InitReserve(ctx) != ARP_RESULT_OK) {
        return ARP_RESULT_FAIL;
    }
    block.secondLibrary = APPTMR_CreateLib(ctx->frame.timerQueue, AppTimerExpired);
    if (!block.secondLibrary) {
        return ARP_RESULT_FAIL;
    }
    block.secondInstance = APPTMR_CreateInstance(block.secondLibrary, SECOND_INSTANCE);
    if (!block.secondInstance) {
        return ARP_RESULT_FAIL;
    }
    block.millisecondLibrary = APPTMR_CreateLib2(ctx->frame.timerQueue, AppTimerExpired, ctx->memHandle[ARP_MEM_MAIN]);
    if (!block.millisecondLibrary) {
        return ARP_RESULT_FAIL;
    }
    block.millisecondInstance = APPTMR_CreateInstance(block.millisecondLibrary, MILLISECOND_INSTANCE);
    return block.millisecondInstance ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_TIMER_PUB_DeInit(ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    ARP_TIMER_PUB_Stop(ctx);
    ARP_TIMER_PUB_ReleaseWheels(ctx);
    ReleaseLibrary(block.secondInstance, block.secondLibrary);
    ReleaseLibrary(block.millisecondInstance, block.millisecondLibrary);
    while (ARP_TIMER_PARAM *param = Params::First(block.params)) {
        FreeParam(param, ctx);
    }
    ARP_MEM_Free(std::exchange(block.reserveMemory, nullptr));
    block.reserve = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_TIMER_PUB_CreateTimer(uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once,
                                   uintptr_t *timer, ARP_COMP_CB *ctx)
{
    return CreateAppTimer(SECONDS, seconds * 1000, proc, arg1, arg2, once, timer, ctx);
}

uint32_t ARP_TIMER_PUB_CreateMsTimer(uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                                     uint8_t once, uintptr_t *timer, ARP_COMP_CB *ctx)
{
    return CreateAppTimer(MILLISECONDS, milliseconds, proc, arg1, arg2, once, timer, ctx);
}

void ARP_TIMER_PUB_SetTimer(uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once,
                            uintptr_t *timer, ARP_COMP_CB *ctx)
{
    SetAppTimer(SECONDS, seconds * 1000, proc, arg1, arg2, once, timer, ctx);
}

void ARP_TIMER_PUB_SetMsTimer(uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once,
                              uintptr_t *timer, ARP_COMP_CB *ctx)
{
    SetAppTimer(MILLISECONDS, milliseconds, proc, arg1, arg2, once, timer, ctx);
}

void ARP_TIMER_PUB_ResetTimer(uintptr_t timer, uint32_t seconds, ARP_COMP_CB *ctx)
{
    ResetAppTimer(timer, seconds * 1000, ctx);
}

void ARP_TIMER_PUB_ResetMsTimer(uintptr_t timer, uint32_t milliseconds, ARP_COMP_CB *ctx)
{
    ResetAppTimer(timer, milliseconds, ctx);
}

uint32_t ARP_TIMER_PUB_RemoveTimer(uintptr_t *timer, ARP_COMP_CB *ctx)
{
    return RemoveAppTimer(
        timer, {"APPTMR_GetTimerParam: pstTmrParam is NULL", "ARP_TIMER_PUB_RemoveTimer. uiRet = 0x%x"}, ctx);
}

void ARP_TIMER_PUB_RemoveMsTimer(uintptr_t *timer, ARP_COMP_CB *ctx)
{
    RemoveAppTimer(timer, {"APPTMR_GetTimerParam: tmrParam is NULL", "ARP_TIMER_PUB_RemoveMsTimer. ret = 0x%x"}, ctx);
}

void ARP_TIMER_PUB_MakeUp(ARP_COMP_CB *ctx)
{
    ARP_LIST &minded = ctx->timer->minded;
    for (uint32_t left = minded.count; left > 0 && minded.count > 0; left--) {
        ARP_TIMER_PARAM *param = ARP_LIST_First<&ARP_TIMER_PARAM::mindLink>(minded);
        ARP_LIST_Remove(minded, param->mindLink);
        if (ARP_TIMER_PUB_GetCurSecond() < param->dueSecond) {
            ARP_LIST_Add(minded, param->mindLink);
            continue;
        }
        if (!param->once) {
            Start(*param, ctx);
        }
        Expire(param, ctx);
    }
}

uint32_t ARP_TIMER_PUB_GetRemainTmr(uintptr_t timer, ARP_COMP_CB *ctx)
{
    const ARP_TIMER_PARAM *param = Params::Find(ctx->timer->params, timer);
    if (!param) {
        return 0;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    return param->timer ? APPTMR_GetRemainTime(InstanceOf(timer, ctx), param->timer)
                        : (std::max(param->dueSecond, now) - now) * 1000;
}

uint32_t ARP_TIMER_PUB_GetCurSecond()
{
    uint32_t second = 0;
    DUX_SecondNow(&second, nullptr);
    return second;
}

ARP_TIMER_HOLD::ARP_TIMER_HOLD(ARP_COMP_CB *ctx) : block_(*ctx->timer)
{
    block_.heldSecond = ARP_TIMER_PUB_GetCurSecond();
    block_.heldTimeLow = ARP_TIMER_PUB_GetCurMillisecond();
}

ARP_TIMER_HOLD::~ARP_TIMER_HOLD()
{
    block_.heldSecond = 0;
}

uint32_t ARP_TIMER_PUB_GetCurMillisecond()
{
    uint32_t high = 0, low = 0;
    DUX_MillSecNow(&high, &low);
    return low;
}

void ARP_TIMER_PUB_Start(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_Stop(ctx);  // a second start must not make a second tick
    StartTick(0, 0, ctx);
    ARP_TABLE_RenewExpireTime(ctx);
    ARP_NVO3_L2Proxy_RenewExpireTime(ctx);
    ARP_PROTOCOL_FUNC_RenewDupMacTime(ctx);
}

void ARP_TIMER_PUB_Stop(ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    ARP_TIMER_PUB_RemoveTimer(&block.tickRetry, ctx);
    if (block.tick) {
        ZEL_ReltmrStop(block.tick);
    }
    block.tick = block.lastTimeHigh = block.lastTimeLow = 0;
}

void ARP_TIMER_PUB_ProcSysTicksMsg(ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    block.TimerCnt++;
    const uint32_t seconds = SecondsToAdvance(block);
    if (seconds != 1 && ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_PROCESS, 0, ctx)) {
        const ARP_Text<128> text("ARP timers schedule to revise times. loopTimes = %u", seconds);
        ARP_Debug_Process(nullptr, nullptr, nullptr, 0, "ProcSysTicksMsg", text.text, 0, ctx);
    }
    uint16_t &probes = ctx->protocol->tickProbeNum;
    const uint32_t limit = ctx->spec->shortExpireMode ? PROBES_PER_TICK_SHORT_EXPIRE : PROBES_PER_TICK;
    probes = 0;
    for (uint32_t second = 0; second < seconds && probes < limit; second++) {
        ARP_TIMER_PUB_TurnWheels(ctx);
    }
    probes = 0;
}

void ARP_TIMER_AppTmrProc(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (ctx->timer->secondLibrary) {
        APPTMR_LibRcvMsg(ctx->timer->secondLibrary, message, 0, ctx);
    }
}

void ARP_TIMER_AppMsTmrProc(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (ctx->timer->millisecondLibrary) {
        APPTMR_LibRcvMsg(ctx->timer->millisecondLibrary, message, 0, ctx);
    }
}

#include "frame/arp_bas_timer.h"

#include <algorithm>

#include "apptmr.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "dux.h"
#include "frame/memory.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/arp_cor_protocol_func.h"
#include "table/reset.h"

/// What a platform timer carries.
struct ARP_TIMER_PARAM {
    ARP_LINK link;  // of all that are in use
    uintptr_t instance;
    uint32_t timer;
    ARP_TIMER_PROC proc;
    uintptr_t arg1, arg2;
    uint8_t once;
    bool firing;   // its callback runs
    bool removed;  // its owner is done with it
    bool deleted;  // so is the platform
};

/// One timer on a wheel. Its address is the handle.
struct ARP_TWL_NODE {
    ARP_LINK link;
    ARP_TWL_QUEUE *wheel;
    uint32_t interval;
    uint32_t slot;
    uint32_t revolutions;  // turns of the wheel that still pass before it fires
    bool once;
    bool firing;  // its callback runs; the walk settles afterwards what becomes of the node
    bool removed;
    ARP_TIMER_PROC proc;
    uintptr_t arg1, arg2;
    ARP_TWL_QUEUE *newWheel;  // that the callback set the timer on, or null
};

namespace {

constexpr uint32_t TICK_KIND = 0, TICK_MILLISECONDS = 1000;
constexpr uint32_t TICK_RETRY_SECONDS = 5;
constexpr uint32_t MAX_CATCH_UP = 5;  // seconds in one tick
constexpr uint32_t COMPENSATE_AFTER = 99;
constexpr uint32_t PROBES_PER_TICK = 65535, PROBES_PER_TICK_SHORT_EXPIRE = 2000;

constexpr uint32_t WHEEL_SLOTS = 1201, GROWN_WHEEL_SLOTS = 2401;
constexpr uint32_t MAIN_CAPACITY = 500, BRAS_CAPACITY = 3200, SHORT_EXPIRE_CAPACITY = 2000;
constexpr uint32_t ANY_SLOT = 0xFFFFFFFF;

constexpr uint32_t SECOND_INSTANCE[3] = {1, 240, 500}, MILLISECOND_INSTANCE[3] = {1, 120, 100};

// ---- wheels

ARP_TWL_NODE *NodeOf(uintptr_t timer)
{
    return reinterpret_cast<ARP_TWL_NODE *>(timer);
}

ARP_LIST *NewSlots(uint32_t count, ARP_COMP_CB *ctx)
{
    return static_cast<ARP_LIST *>(ARP_MEM_Alloc(ARP_MEM_MAIN, count * sizeof(ARP_LIST), ctx));
}

uint32_t InitWheel(ARP_TWL_QUEUE &wheel, uint32_t slotCount, uint32_t capacity, ARP_COMP_CB *ctx)
{
    wheel = {.slotCount = slotCount, .slotCapacity = capacity, .slots = NewSlots(slotCount, ctx)};
    return wheel.slots ? ARP_RESULT_OK : ARP_TWL_NO_MEMORY;
}

void ReleaseWheel(ARP_TWL_QUEUE &wheel)
{
    for (uint32_t slot = 0; wheel.slots && slot < wheel.slotCount; slot++) {
        while (ARP_TWL_NODE *node = ARP_LIST_First<&ARP_TWL_NODE::link>(wheel.slots[slot])) {
            ARP_LIST_Remove(wheel.slots[slot], node->link);
            ARP_Free(node);
        }
    }
    ARP_MEM_Free(wheel.slots);
    wheel = {};
}

void Unlink(ARP_TWL_NODE &node)
{
    ARP_LIST_Remove(node.wheel->slots[node.slot], node.link);
}

void Link(ARP_TWL_NODE &node, ARP_TWL_QUEUE &wheel, uint32_t slot, uint32_t revolutions)
{
    node.wheel = &wheel;
    node.slot = slot;
    node.revolutions = revolutions;
    ARP_LIST_Add(wheel.slots[slot], node.link);
}

/// Puts a node where it fires `ticks` from now, or a little later when that second is crowded.
void Place(ARP_TWL_NODE &node, ARP_TWL_QUEUE &wheel, uint32_t ticks, uint32_t avoidedSlot = ANY_SLOT)
{
    node.interval = std::max(ticks, 1U);
    uint32_t slot = (uint64_t{wheel.currentSlot} + node.interval) % wheel.slotCount;
    uint32_t tries = 0;
    while (tries < wheel.slotCount && (wheel.slots[slot].count >= wheel.slotCapacity || slot == avoidedSlot)) {
        slot = slot + 1 < wheel.slotCount ? slot + 1 : 0;
        tries++;
    }
    uint32_t revolutions = (uint64_t{node.interval} - 1 + tries) / wheel.slotCount;
    if (wheel.walking && slot == wheel.currentSlot) {
        revolutions++;  // the walk will come by once more before it leaves the slot
    }
    Link(node, wheel, slot, revolutions);
}

uint32_t CreateNode(uint32_t ticks, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint32_t once,
                    uint32_t avoidedSlot, uintptr_t *timer, ARP_TWL_QUEUE &wheel, ARP_COMP_CB *ctx)
{
    ARP_TWL_NODE *node = wheel.slots ? ARP_New<ARP_TWL_NODE>(ARP_MEM_MAIN, ctx) : nullptr;
    if (!node) {
        return ARP_TWL_NO_MEMORY;
    }
    node->proc = proc;
    node->arg1 = arg1;
    node->arg2 = arg2;
    node->once = once != 0;
    Place(*node, wheel, ticks, avoidedSlot);
    *timer = reinterpret_cast<uintptr_t>(node);
    return ARP_RESULT_OK;
}

/// Sets a timer to fire `ticks` from now on a wheel.
void Move(ARP_TWL_NODE &node, ARP_TWL_QUEUE &wheel, uint32_t ticks)
{
    if (node.firing) {
        node.newWheel = &wheel;
        node.interval = ticks;
        return;
    }
    Unlink(node);
    Place(node, wheel, ticks);
}

void Remove(uintptr_t &timer)
{
    ARP_TWL_NODE *node = NodeOf(timer);
    timer = 0;
    if (node->firing) {
        node->removed = true;
        return;
    }
    Unlink(*node);
    ARP_Free(node);
}

/// Calls a node back, then does with it what the callback and its kind ask for. Gives the next one to look at.
ARP_TWL_NODE *Fire(ARP_TWL_NODE *node, ARP_LIST &slot, ARP_COMP_CB *ctx)
{
    node->firing = true;
    node->proc(node->arg1, node->arg2, ctx);
    node->firing = false;

    ARP_TWL_QUEUE &wheel = *node->wheel;
    ARP_TWL_NODE *next = ARP_LIST_Next<&ARP_TWL_NODE::link>(slot, node);
    Unlink(*node);
    if (node->removed || (node->once && !node->newWheel)) {
        ARP_Free(node);
        return next;
    }
    if (node->newWheel) {
        Place(*node, *node->newWheel, node->interval);
        node->newWheel = nullptr;
    } else {
        const uint32_t place = (uint64_t{node->interval} + wheel.currentSlot) % wheel.slotCount;
        Link(*node, wheel, place, node->interval / wheel.slotCount);
    }
    // A node that went to the end of this very slot is passed once more in this walk.
    const bool isHere = node->wheel == &wheel && node->slot == wheel.currentSlot;
    return next || !isHere ? next : node;
}

void Advance(ARP_TWL_QUEUE *wheel, ARP_COMP_CB *ctx)
{
    if (!wheel || !wheel->slots || ctx->timer->expireResidual) {
        return;
    }
    wheel->currentSlot = (wheel->currentSlot + 1) % wheel->slotCount;
    ARP_LIST &slot = wheel->slots[wheel->currentSlot];
    wheel->walking = true;
    for (ARP_TWL_NODE *node = ARP_LIST_First<&ARP_TWL_NODE::link>(slot); node;) {
        if (node->revolutions > 0) {
            node->revolutions--;
            node = ARP_LIST_Next<&ARP_TWL_NODE::link>(slot, node);
        } else {
            node = Fire(node, slot, ctx);
        }
    }
    wheel->walking = false;
}

// ---- timers of the platform

uint32_t CreateAppTimer(uintptr_t instance, uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                        uint8_t once, uintptr_t *timer, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PARAM *param = instance ? ARP_New<ARP_TIMER_PARAM>(ARP_MEM_MAIN, ctx) : nullptr;
    if (!param) {
        return ARP_RESULT_FAIL;
    }
    param->instance = instance;
    param->proc = proc;
    param->arg1 = arg1;
    param->arg2 = arg2;
    param->once = once;
    param->timer = once ? APPTMR_CreateOnceTimer(instance, milliseconds, 0, param, 2)
                        : APPTMR_CreatePeriodTimer(instance, milliseconds, 0, param, 2);
    if (!param->timer) {
        ARP_Free(param);
        return ARP_RESULT_FAIL;
    }
    ARP_LIST_Add(ctx->timer->params, param->link);
    *timer = param->timer;
    return ARP_RESULT_OK;
}

void FreeParam(ARP_TIMER_PARAM *param, ARP_COMP_CB *ctx)
{
    ARP_LIST_Remove(ctx->timer->params, param->link);
    ARP_Free(param);
}

/// The texts that tell why a timer could not be removed.
struct RemoveTexts {
    const char *noParam, *otherTimer, *refused;
};

uint32_t RemoveAppTimer(uintptr_t instance, uintptr_t *timer, const RemoveTexts &texts, ARP_COMP_CB *ctx)
{
    if (*timer == 0) {
        return ARP_RESULT_OK;
    }
    const uint32_t number = static_cast<uint32_t>(*timer);
    auto *param = static_cast<ARP_TIMER_PARAM *>(APPTMR_GetTimerParam(instance, number));
    if (!param || param->timer != number) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", param ? texts.otherTimer : texts.noParam);
        return ARP_RESULT_OK;
    }
    *timer = 0;
    param->removed = true;
    if (const uint32_t result = APPTMR_DeleteTimer(instance, number)) {
        ZEL_Assert(__FILE__, __LINE__, false);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, texts.refused, result);
        return 1;  // it expires unheard: its owner may be gone by then
    }
    param->deleted = true;
    if (!param->firing) {  // else when its callback is over
        FreeParam(param, ctx);
    }
    return ARP_RESULT_OK;
}

/// What both libraries call when a timer expires.
void AppTimerExpired(uint32_t timer, uint32_t, void *parameter, ARP_COMP_CB *ctx)
{
    auto *param = static_cast<ARP_TIMER_PARAM *>(parameter);
    if (param->timer != timer) {
        return;
    }
    if (!param->removed && !param->proc) {
        constexpr char NO_CALLBACK[] = "ARP get timer callback error.";
        ZEL_Assert(__FILE__, __LINE__, false);
        ARP_Debug_Error(0, 0, 0, NO_CALLBACK, ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, NO_CALLBACK);
        return;
    }
    if (!param->removed) {
        param->firing = true;
        param->proc(param->arg1, param->arg2, ctx);
        param->firing = false;
    }
    if (param->once || param->deleted || (param->removed && APPTMR_DeleteTimer(param->instance, timer) == 0)) {
        FreeParam(param, ctx);
    }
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
        ARP_TIMER_PUB_CreateTimer(TICK_RETRY_SECONDS, StartTick, 0, 0, ARP_TIMER_ONCE, &block.tickRetry, ctx);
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
    block = {.TimerPrecision = 1, .TimerMaxTimeOut = WHEEL_SLOTS - 1, .TimerMoudleID = 1};
    if (InitWheel(block.mainWheel, WHEEL_SLOTS, MAIN_CAPACITY, ctx) != ARP_RESULT_OK) {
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
    if (block.shortExpireWheel) {
        ReleaseWheel(*block.shortExpireWheel);
        ARP_Free(block.shortExpireWheel);
    }
    ReleaseWheel(block.mainWheel);
    ReleaseWheel(block.brasWheel);
    ReleaseLibrary(block.secondInstance, block.secondLibrary);
    ReleaseLibrary(block.millisecondInstance, block.millisecondLibrary);
    while (ARP_TIMER_PARAM *param = ARP_LIST_First<&ARP_TIMER_PARAM::link>(block.params)) {
        FreeParam(param, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_TIMER_PUB_CreateTimer(uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once,
                                   uintptr_t *timer, ARP_COMP_CB *ctx)
{
    return CreateAppTimer(ctx->timer->secondInstance, seconds * 1000, proc, arg1, arg2, once, timer, ctx);
}

uint32_t ARP_TIMER_PUB_CreateMsTimer(uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                                     uint8_t once, uintptr_t *timer, ARP_COMP_CB *ctx)
{
    return CreateAppTimer(ctx->timer->millisecondInstance, milliseconds, proc, arg1, arg2, once, timer, ctx);
}

uint32_t ARP_TIMER_PUB_ResetTimer(uintptr_t timer, uint32_t seconds, ARP_COMP_CB *ctx)
{
    return APPTMR_RefreshTimer(ctx->timer->secondInstance, static_cast<uint32_t>(timer), seconds * 1000);
}

uint32_t ARP_TIMER_PUB_ResetMsTimer(uintptr_t timer, uint32_t milliseconds, ARP_COMP_CB *ctx)
{
    return APPTMR_RefreshTimer(ctx->timer->millisecondInstance, static_cast<uint32_t>(timer), milliseconds);
}

uint32_t ARP_TIMER_PUB_RemoveTimer(uintptr_t *timer, ARP_COMP_CB *ctx)
{
    return RemoveAppTimer(ctx->timer->secondInstance, timer,
                          {"APPTMR_GetTimerParam: pstTmrParam is NULL",
                           "pMyHandle is not equal to input puiTimerHandle", "ARP_TIMER_PUB_RemoveTimer. uiRet = 0x%x"},
                          ctx);
}

uint32_t ARP_TIMER_PUB_RemoveMsTimer(uintptr_t *timer, ARP_COMP_CB *ctx)
{
    return RemoveAppTimer(ctx->timer->millisecondInstance, timer,
                          {"APPTMR_GetTimerParam: tmrParam is NULL", "pMyHandle is not equal to input timerHandle",
                           "ARP_TIMER_PUB_RemoveMsTimer. ret = 0x%x"},
                          ctx);
}

uint32_t ARP_TIMER_PUB_GetRemainTmr(uintptr_t timer, ARP_COMP_CB *ctx)
{
    const uintptr_t instance = ctx->timer->secondInstance;
    return timer && instance ? APPTMR_GetRemainTime(instance, static_cast<uint32_t>(timer)) : 0;
}

uint32_t ARP_TIMER_PUB_GetCurSecond()
{
    uint32_t second = 0;
    DUX_SecondNow(&second, nullptr);
    return second;
}

uint32_t ARP_TIMER_PUB_GetCurMillisecond()
{
    uint32_t high = 0, low = 0;
    DUX_MillSecNow(&high, &low);
    return low;
}

uint32_t ARP_TIMER_PUB_LocalTwl_CreateTimer(uint32_t ticks, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                                            uint32_t once, uintptr_t *timer, ARP_COMP_CB *ctx)
{
    if (!ticks || !proc || !timer) {
        return ARP_TWL_NULL;
    }
    return CreateNode(ARP_TIMER_PUB_LocalTwl_Compensate(ticks, ctx), proc, arg1, arg2, once, ANY_SLOT, timer,
                      ctx->timer->mainWheel, ctx);
}

uint32_t ARP_TIMER_PUB_LocalTwl_CreateBrasTimer(uint32_t ticks, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                                                uint32_t once, uintptr_t *timer, ARP_COMP_CB *ctx)
{
    if (!ticks || !proc || !timer) {
        return ARP_TWL_NULL;
    }
    ARP_TWL_QUEUE &wheel = ctx->timer->brasWheel;
    if (!wheel.slots && InitWheel(wheel, WHEEL_SLOTS, BRAS_CAPACITY, ctx) != ARP_RESULT_OK) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Init BRAS Timer queue return no memory");
        return ARP_TWL_NO_MEMORY;
    }
    return CreateNode(ARP_TIMER_PUB_LocalTwl_Compensate(ticks, ctx), proc, arg1, arg2, once, ANY_SLOT, timer, wheel,
                      ctx);
}

uint32_t ARP_TIMER_PUB_LocalTwlTable_CreateTimerQueue(uint32_t ticks, ARP_TIMER_PROC proc, uintptr_t entry,
                                                      uint32_t lastSlot, uintptr_t *timer, ARP_TWL_QUEUE *wheel,
                                                      ARP_COMP_CB *ctx)
{
    return CreateNode(ticks, proc, entry, 0, ARP_TIMER_ONCE, lastSlot, timer, *wheel, ctx);
}

uint32_t ARP_TIMER_PUB_LocalTwl_Compensate(uint32_t ticks, ARP_COMP_CB *ctx)
{
    const uint32_t last = ctx->timer->lastTimeLow;
    uint32_t high = 0, low = 0;
    if (last == 0 || ticks == 0xFFFFFFFF || DUX_MillSecNow(&high, &low) != 0 || low < last) {
        return ticks;
    }
    return low - last > COMPENSATE_AFTER ? ticks + 1 : ticks;
}

uint32_t ARP_TIMER_PUB_LocalTwl_ResetTimer(uintptr_t *timer, uint32_t ticks, ARP_COMP_CB *ctx)
{
    if (*timer == 0) {
        return ARP_RESULT_OK;
    }
    if (ticks == 0) {
        Remove(*timer);
        return ARP_RESULT_OK;
    }
    ARP_TWL_NODE &node = *NodeOf(*timer);
    Move(node, *node.wheel, ARP_TIMER_PUB_LocalTwl_Compensate(ticks, ctx));
    return ARP_RESULT_OK;
}

uint32_t ARP_TIMER_PUB_LocalTwl_RemoveTimer(uintptr_t *timer, ARP_COMP_CB *)
{
    if (*timer == 0) {
        return ARP_TWL_NULL;
    }
    Remove(*timer);
    return ARP_RESULT_OK;
}

void ARP_TIMER_PUB_LocalTwl_SwitchTimerQueue(uintptr_t timer, ARP_TWL_QUEUE *to, uint32_t ticks)
{
    if (timer && to && to->slots) {
        Move(*NodeOf(timer), *to, ticks);
    }
}

uint32_t ARP_TIMER_PUB_LocalTwl_GetSlot(uintptr_t timer)
{
    return NodeOf(timer)->slot;
}

void ARP_TIMER_PUB_LocalTwl_QueueReset(ARP_COMP_CB *ctx)
{
    ARP_TWL_QUEUE &wheel = ctx->timer->mainWheel;
    for (uint32_t slot = 0; wheel.slots && slot < wheel.slotCount; slot++) {
        if (wheel.slots[slot].count != 0) {
            return;
        }
    }
    ARP_LIST *slots = NewSlots(GROWN_WHEEL_SLOTS, ctx);
    if (!slots) {
        return;  // the old size still serves
    }
    ARP_MEM_Free(wheel.slots);
    wheel.slots = slots;
    wheel.slotCount = GROWN_WHEEL_SLOTS;
    ctx->timer->TimerMaxTimeOut = GROWN_WHEEL_SLOTS - 1;
}

uint32_t ARP_TIMER_PUB_ShortExpireQueueInit(ARP_COMP_CB *ctx)
{
    ARP_TWL_QUEUE *&wheel = ctx->timer->shortExpireWheel;
    if (!ctx->spec->shortExpireMode) {
        return ARP_RESULT_OK;
    }
    if (wheel) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "shortExpireQueueCB is alrealy exist");
        return ARP_RESULT_OK;
    }
    wheel = ARP_New<ARP_TWL_QUEUE>(ARP_MEM_MAIN, ctx);
    if (!wheel) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Init shortExpireQueueCB memory isn't enough");
        return ARP_RESULT_FAIL;
    }
    const uint32_t capacity = ctx->spec->conSendMax ? 100U * ctx->spec->conSendMax : SHORT_EXPIRE_CAPACITY;
    if (InitWheel(*wheel, WHEEL_SLOTS, capacity, ctx) != ARP_RESULT_OK) {
        ARP_Free(wheel);  // so that the next try begins anew
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Init shortExpireQueue error");
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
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

uint32_t ARP_TIMER_PUB_ProcSysTicksMsg(ARP_COMP_CB *ctx)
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
        Advance(block.shortExpireWheel, ctx);
        Advance(&block.mainWheel, ctx);
        Advance(&block.brasWheel, ctx);
    }
    probes = 0;
    return ARP_RESULT_OK;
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

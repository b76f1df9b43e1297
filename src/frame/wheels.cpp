#include "frame/wheels.h"

#include <algorithm>

#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "dux.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "management/arp_bas_cfg.h"
#include "protocol/probing.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t NO_MEMORY = 0x60002;
constexpr uint32_t COMPENSATE_AFTER = 99;  // milliseconds
constexpr uint32_t WHEEL_SLOTS = 1201, GROWN_WHEEL_SLOTS = 2401;
constexpr uint32_t MAIN_CAPACITY = 500, BRAS_CAPACITY = 3200, SHORT_EXPIRE_CAPACITY = 2000;
constexpr uint32_t ANY_SLOT = 0xFFFFFFFF;
constexpr uint32_t LONGEST = 0x7FFFFFFF;  // ticks

ARP_LIST *NewSlots(uint32_t count, ARP_COMP_CB *ctx)
{
    return static_cast<ARP_LIST *>(ARP_MEM_Alloc(ARP_MEM_MAIN, count * sizeof(ARP_LIST), ctx));
}

uint32_t InitWheel(ARP_TWL_QUEUE &wheel, uint32_t slotCount, uint32_t capacity, ARP_COMP_CB *ctx)
{
    wheel = {.slotCount = slotCount, .slotCapacity = capacity, .slots = NewSlots(slotCount, ctx)};
    return wheel.slots ? ARP_RESULT_OK : NO_MEMORY;
}

void ReleaseWheel(ARP_TWL_QUEUE &wheel)
{
    ARP_MEM_Free(wheel.slots);
    wheel = {};
}

ARP_TWL_QUEUE &WheelOf(const ARP_TWL_NODE &node, const ARP_COMP_CB *ctx)
{
    switch (node.wheel) {
    case ARP_TWL_BRAS:
        return ctx->timer->brasWheel;
    case ARP_TWL_SHORT:
        return *ctx->timer->shortExpireWheel;
    default:
        return ctx->timer->mainWheel;
    }
}

/// Hangs a node where it fires when it is due, or a little later when that second is crowded. Who is due in more than a
/// turn is met before, and hung again.
void Hang(ARP_TWL_NODE &node, ARP_TWL_QUEUE &wheel, uint32_t avoidedSlot = ANY_SLOT)
{
    uint32_t slot = (uint64_t{wheel.currentSlot} + (node.due - wheel.ticks)) % wheel.slotCount;
    for (uint32_t tries = 0;
         tries < wheel.slotCount && (wheel.slots[slot].count >= wheel.slotCapacity || slot == avoidedSlot); tries++) {
        slot = slot + 1 < wheel.slotCount ? slot + 1 : 0;
    }
    node.slot = static_cast<uint16_t>(slot);
    ARP_LIST_Add(wheel.slots[slot], node.link);
}

/// One tick more when the present second is running already, so that a timer never comes early.
uint32_t Compensate(uint32_t ticks, const ARP_COMP_CB *ctx)
{
    const uint32_t last = ctx->timer->lastTimeLow;
    uint32_t high = 0, low = ctx->timer->heldTimeLow;
    const bool isHeld = ctx->timer->heldSecond != 0;
    if (last == 0 || ticks >= LONGEST || (!isHeld && DUX_MillSecNow(&high, &low) != 0) || low < last) {
        return std::min(ticks, LONGEST);
    }
    return low - last > COMPENSATE_AFTER ? ticks + 1 : ticks;
}

/// Most timers only move later, with each packet of a host. They stay where they are: the wheel comes by before they
/// are due, and hangs them again.
bool CanStay(const ARP_TWL_NODE &node, ARP_TWL_WHEEL name, uint32_t ticks, const ARP_COMP_CB *ctx)
{
    if (!node.Running() || node.wheel != name) {
        return false;
    }
    const ARP_TWL_QUEUE &wheel = WheelOf(node, ctx);
    const uint32_t ahead = (node.slot + wheel.slotCount - wheel.currentSlot) % wheel.slotCount;
    return ahead != 0 && ahead <= ticks;
}

void Set(ARP_TWL_NODE &node, ARP_TWL_WHEEL name, uint32_t ticks, uint32_t avoidedSlot, ARP_COMP_CB *ctx)
{
    if (CanStay(node, name, ticks, ctx)) {
        node.due = WheelOf(node, ctx).ticks + ticks;
        return;
    }
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&node, ctx);
    node.wheel = name;
    ARP_TWL_QUEUE &wheel = WheelOf(node, ctx);
    node.due = wheel.ticks + ticks;
    Hang(node, wheel, avoidedSlot);
}

void SetWithProc(ARP_TWL_WHEEL wheel, uint32_t ticks, decltype(ARP_TWL_TIMER::proc) proc, uintptr_t arg1,
                 uintptr_t arg2, uint8_t once, ARP_TWL_TIMER &timer, ARP_COMP_CB *ctx)
{
    if (ticks == 0) {
        ARP_TIMER_PUB_LocalTwl_RemoveTimer(&timer, ctx);
        return;
    }
    const uint32_t compensated = Compensate(ticks, ctx);
    timer.hasOwnProc = true;
    timer.period = once == ARP_TIMER_ONCE ? 0 : compensated;
    timer.proc = proc;
    timer.arg1 = arg1;
    timer.arg2 = arg2;
    Set(timer, wheel, compensated, ANY_SLOT, ctx);
}

/// The timer is off its slot. Its record may be gone afterwards.
void Fire(ARP_TWL_NODE &node, ARP_TWL_QUEUE &wheel, ARP_COMP_CB *ctx)
{
    if (!node.hasOwnProc) {
        auto *entry = RecordOf<&ARP_TBL_ENTRY::timer>(&node);
        ARP_PROTOCOL_PUB_ProcTimeout(reinterpret_cast<uintptr_t>(entry), 0, ctx);
        return;
    }
    auto &timer = static_cast<ARP_TWL_TIMER &>(node);
    if (timer.period != 0) {
        timer.due = wheel.ticks + timer.period;
        timer.slot = static_cast<uint16_t>((uint64_t{wheel.currentSlot} + timer.period) % wheel.slotCount);
        ARP_LIST_Add(wheel.slots[timer.slot], timer.link);
    }
    timer.proc(timer.arg1, timer.arg2, ctx);
}

void Turn(ARP_TWL_QUEUE *wheel, ARP_COMP_CB *ctx)
{
    if (!wheel || !wheel->slots || ctx->timer->expireResidual) {
        return;
    }
    wheel->ticks++;
    wheel->currentSlot = (wheel->currentSlot + 1) % wheel->slotCount;
    ARP_LIST &slot = wheel->slots[wheel->currentSlot];
    // Who is hung here meanwhile, a full turn ahead, goes to the end.
    for (uint32_t left = slot.count; left > 0 && slot.count > 0; left--) {
        ARP_TWL_NODE *node = ARP_LIST_First<&ARP_TWL_NODE::link>(slot);
        ARP_LIST_Remove(slot, node->link);
        if (static_cast<int32_t>(node->due - wheel->ticks) > 0) {
            Hang(*node, *wheel);
        } else {
            Fire(*node, *wheel, ctx);
        }
    }
}

}  // namespace

void ARP_TIMER_PUB_LocalTwl_SetTimer(uint32_t ticks, decltype(ARP_TWL_TIMER::proc) proc, uintptr_t arg1, uintptr_t arg2,
                                     uint8_t once, ARP_TWL_TIMER *timer, ARP_COMP_CB *ctx)
{
    SetWithProc(ARP_TWL_MAIN, ticks, proc, arg1, arg2, once, *timer, ctx);
}

void ARP_TIMER_PUB_LocalTwl_SetBrasTimer(uint32_t ticks, decltype(ARP_TWL_TIMER::proc) proc, uintptr_t arg1,
                                         uintptr_t arg2, uint8_t once, ARP_TWL_TIMER *timer, ARP_COMP_CB *ctx)
{
    ARP_TWL_QUEUE &wheel = ctx->timer->brasWheel;
    const ARP_MEM_HARMLESS harmless(ctx);  // the main wheel serves until there is memory
    if (!wheel.slots && InitWheel(wheel, WHEEL_SLOTS, BRAS_CAPACITY, ctx) != ARP_RESULT_OK) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Init BRAS Timer queue return no memory");
    }
    SetWithProc(wheel.slots ? ARP_TWL_BRAS : ARP_TWL_MAIN, ticks, proc, arg1, arg2, once, *timer, ctx);
}

void ARP_TIMER_PUB_LocalTwl_SetEntryTimer(uint32_t ticks, ARP_TWL_WHEEL wheel, ARP_TWL_NODE *timer, ARP_COMP_CB *ctx)
{
    const uint32_t avoidedSlot = timer->Running() || timer->slot == 0 ? ANY_SLOT : timer->slot;
    const bool hasWheel =
        wheel != ARP_TWL_SHORT || (ctx->timer->shortExpireWheel && ctx->timer->shortExpireWheel->slots);
    Set(*timer, hasWheel ? wheel : ARP_TWL_MAIN, Compensate(std::max(ticks, 1U), ctx), avoidedSlot, ctx);
}

void ARP_TIMER_PUB_LocalTwl_RemoveTimer(ARP_TWL_NODE *timer, ARP_COMP_CB *ctx)
{
    if (timer->Running()) {
        ARP_LIST_Remove(WheelOf(*timer, ctx).slots[timer->slot], timer->link);
    }
}

uint32_t ARP_TIMER_PUB_LocalTwl_GetRemain(const ARP_TWL_NODE *timer, const ARP_COMP_CB *ctx)
{
    return timer->Running() ? timer->due - WheelOf(*timer, ctx).ticks : 0;
}

uint32_t ARP_TIMER_PUB_LocalTwl_GetNumber(const ARP_TWL_NODE *timer)
{
    return timer->Running() ? static_cast<uint32_t>(reinterpret_cast<uintptr_t>(timer)) : 0;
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

void ARP_TIMER_PUB_ShortExpireQueueInit(ARP_COMP_CB *ctx)
{
    ARP_TWL_QUEUE *&wheel = ctx->timer->shortExpireWheel;
    if (!ctx->spec->shortExpireMode) {
        return;
    }
    if (wheel) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "shortExpireQueueCB is alrealy exist");
        return;
    }
    wheel = ARP_New<ARP_TWL_QUEUE>(ARP_MEM_MAIN, ctx);
    if (!wheel) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Init shortExpireQueueCB memory isn't enough");
        return;
    }
    const uint32_t capacity = ctx->spec->conSendMax ? 100U * ctx->spec->conSendMax : SHORT_EXPIRE_CAPACITY;
    if (InitWheel(*wheel, WHEEL_SLOTS, capacity, ctx) != ARP_RESULT_OK) {
        ARP_Free(wheel);  // so that the next try begins anew
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Init shortExpireQueue error");
        return;
    }
}

uint32_t ARP_TIMER_PUB_InitWheels(ARP_COMP_CB *ctx)
{
    ctx->timer->TimerMaxTimeOut = WHEEL_SLOTS - 1;
    return InitWheel(ctx->timer->mainWheel, WHEEL_SLOTS, MAIN_CAPACITY, ctx);
}

void ARP_TIMER_PUB_ReleaseWheels(ARP_COMP_CB *ctx)
{
    ARP_TIMER_BLOCK &block = *ctx->timer;
    if (block.shortExpireWheel) {
        ReleaseWheel(*block.shortExpireWheel);
        ARP_Free(block.shortExpireWheel);
    }
    ReleaseWheel(block.mainWheel);
    ReleaseWheel(block.brasWheel);
}

void ARP_TIMER_PUB_TurnWheels(ARP_COMP_CB *ctx)
{
    Turn(ctx->timer->shortExpireWheel, ctx);
    Turn(&ctx->timer->mainWheel, ctx);
    Turn(&ctx->timer->brasWheel, ctx);
}

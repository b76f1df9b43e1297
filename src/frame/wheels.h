#pragma once

// Wheels of one-second slots, for timers that come in large numbers. They turn on the primary board only. A timer is
// part of its owner's record, so none can be refused; it is removed before the record goes.

#include "frame/list.h"
#include "frame/types.h"

enum ARP_TWL_WHEEL : uint8_t {
    ARP_TWL_MAIN,
    ARP_TWL_BRAS,   // of the access services
    ARP_TWL_SHORT,  // of short-lived entries, where the product wants one
};

struct ARP_TWL_QUEUE {
    uint32_t slotCount;
    uint32_t currentSlot;   // the last one that was handled
    uint32_t slotCapacity;  // timers a slot takes before the next one is tried
    uint32_t ticks;         // so far
    ARP_LIST *slots;
};

/// An entry's timer, and what all timers have. All zero: it doesn't run.
struct ARP_TWL_NODE {
    ARP_LINK link;
    uint32_t due;         // by the ticks of its wheel
    uint16_t slot;        // also the last one, of a timer that is over
    ARP_TWL_WHEEL wheel;  // that it stands on
    bool hasOwnProc;      // it is an ARP_TWL_TIMER

    bool Running() const
    {
        return link.Linked();
    }
};

/// A timer with a callback of its own, which may set and remove any timer, and free any record. A one-shot timer is
/// over when its callback begins.
struct ARP_TWL_TIMER : ARP_TWL_NODE {
    uint32_t period;  // 0: one-shot
    void (*proc)(uintptr_t arg1, uintptr_t arg2, ARP_COMP_CB *ctx);
    uintptr_t arg1, arg2;
};

/// Sets a timer, whether it runs or not, to fire in `ticks` seconds; 0 removes it. On the main wheel, and on that of
/// the access services.
void ARP_TIMER_PUB_LocalTwl_SetTimer(uint32_t ticks, decltype(ARP_TWL_TIMER::proc) proc, uintptr_t arg1, uintptr_t arg2,
                                     uint8_t once, ARP_TWL_TIMER *timer, ARP_COMP_CB *ctx);
void ARP_TIMER_PUB_LocalTwl_SetBrasTimer(uint32_t ticks, decltype(ARP_TWL_TIMER::proc) proc, uintptr_t arg1,
                                         uintptr_t arg2, uint8_t once, ARP_TWL_TIMER *timer, ARP_COMP_CB *ctx);

/// The same for an entry's timer: ARP_PROTOCOL_PUB_ProcTimeout is called. A new one doesn't take the slot of the last.
void ARP_TIMER_PUB_LocalTwl_SetEntryTimer(uint32_t ticks, ARP_TWL_WHEEL wheel, ARP_TWL_NODE *timer, ARP_COMP_CB *ctx);

/// Does nothing for a timer that doesn't run.
void ARP_TIMER_PUB_LocalTwl_RemoveTimer(ARP_TWL_NODE *timer, ARP_COMP_CB *ctx);

/// Seconds until a timer fires, unless that one is crowded; 0 when it doesn't run.
uint32_t ARP_TIMER_PUB_LocalTwl_GetRemain(const ARP_TWL_NODE *timer, const ARP_COMP_CB *ctx);

/// What displays show of a timer: a number that no other one has now, or 0.
uint32_t ARP_TIMER_PUB_LocalTwl_GetNumber(const ARP_TWL_NODE *timer);

/// Gives the main wheel room for 2,400 seconds; only while it holds no timer.
void ARP_TIMER_PUB_LocalTwl_QueueReset(ARP_COMP_CB *ctx);

/// Makes the wheel of short-lived entries when the product wants one.
void ARP_TIMER_PUB_ShortExpireQueueInit(ARP_COMP_CB *ctx);

/// Make the main wheel, free all, and turn all by one slot.
uint32_t ARP_TIMER_PUB_InitWheels(ARP_COMP_CB *ctx);
void ARP_TIMER_PUB_ReleaseWheels(ARP_COMP_CB *ctx);
void ARP_TIMER_PUB_TurnWheels(ARP_COMP_CB *ctx);

#pragma once

// Timers of the platform, the clock, and the tick that turns the wheels.

#include "frame/list.h"
#include "frame/tree.h"
#include "frame/wheels.h"
#include "frame/wire.h"

/// Runs when a timer expires, with the two arguments it was made with. A one-shot timer is over when its callback
/// begins: clear the handle first; then a new timer may be made and the record freed. A periodic timer may remove
/// itself.
using ARP_TIMER_PROC = void (*)(uintptr_t arg1, uintptr_t arg2, ARP_COMP_CB *ctx);

constexpr uint8_t ARP_TIMER_PERIODIC = 0, ARP_TIMER_ONCE = 1;
struct ARP_TIMER_PARAM;

struct ARP_TIMER_BLOCK {
    uint32_t tick;        // the one-second tick; 0 while it is stopped
    uintptr_t tickRetry;  // while the platform refuses it
    uint32_t TimerPrecision;
    uint32_t TimerMaxTimeOut;
    uint32_t TimerMoudleID;
    uint32_t TimerCnt;  // ticks so far
    uint32_t TimerCreateErr;
    uint32_t lastTimeHigh, lastTimeLow;  // milliseconds, at the last tick
    uint32_t heldSecond, heldTimeLow;    // while somebody holds the clock; 0: nobody does
    uintptr_t secondLibrary, millisecondLibrary;
    uintptr_t secondInstance, millisecondInstance;
    ARP_TWL_QUEUE mainWheel;
    ARP_TWL_QUEUE brasWheel;
    ARP_TWL_QUEUE *shortExpireWheel;  // null until short expiry was switched on
    uint8_t expireResidual;           // while not 0, the wheels stand still
    DUX_RBT_TREE params;              // timers of the platform, by their number
    uintptr_t lastNumber;
    ARP_LIST minded;   // those that the platform refused
    ARP_LIST reserve;  // records for more, while memory is short
    ARP_TIMER_PARAM *reserveMemory;
};

uint32_t ARP_TIMER_PUB_Init(ARP_COMP_CB *ctx);
uint32_t ARP_TIMER_PUB_DeInit(ARP_COMP_CB *ctx);

/// Starts a timer of the platform, on every board, or starts the running one anew. It holds also when the platform
/// refuses it: then it may come up to 5 seconds late.
void ARP_TIMER_PUB_SetTimer(uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once,
                            uintptr_t *timer, ARP_COMP_CB *ctx);
void ARP_TIMER_PUB_SetMsTimer(uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2, uint8_t once,
                              uintptr_t *timer, ARP_COMP_CB *ctx);

/// The same for who would rather hear that there is none; the handle stays as it is then.
[[nodiscard]] uint32_t ARP_TIMER_PUB_CreateTimer(uint32_t seconds, ARP_TIMER_PROC proc, uintptr_t arg1, uintptr_t arg2,
                                                 uint8_t once, uintptr_t *timer, ARP_COMP_CB *ctx);

/// Starts a running timer again with a new period.
void ARP_TIMER_PUB_ResetTimer(uintptr_t timer, uint32_t seconds, ARP_COMP_CB *ctx);
void ARP_TIMER_PUB_ResetMsTimer(uintptr_t timer, uint32_t milliseconds, ARP_COMP_CB *ctx);

/// Every 5 seconds: looks after the timers that the platform refused.
void ARP_TIMER_PUB_MakeUp(ARP_COMP_CB *ctx);

/// Stops a timer and clears the handle. Nothing happens for handle 0.
uint32_t ARP_TIMER_PUB_RemoveTimer(uintptr_t *timer, ARP_COMP_CB *ctx);
void ARP_TIMER_PUB_RemoveMsTimer(uintptr_t *timer, ARP_COMP_CB *ctx);

/// Milliseconds until a timer expires, or 0.
uint32_t ARP_TIMER_PUB_GetRemainTmr(uintptr_t timer, ARP_COMP_CB *ctx);

/// The platform's seconds: what records are stamped with. Never 0.
uint32_t ARP_TIMER_PUB_GetCurSecond();

/// Its milliseconds, to measure how long a step takes. They wrap.
uint32_t ARP_TIMER_PUB_GetCurMillisecond();

/// Holds the clock that entries live by, for a walk over many or a batch of packets: reading it is dear.
class ARP_TIMER_HOLD {
public:
    explicit ARP_TIMER_HOLD(ARP_COMP_CB *ctx);
    ~ARP_TIMER_HOLD();
    ARP_TIMER_HOLD(const ARP_TIMER_HOLD &) = delete;
    ARP_TIMER_HOLD &operator=(const ARP_TIMER_HOLD &) = delete;

private:
    ARP_TIMER_BLOCK &block_;
};

/// The one-second tick runs on the primary board, from the start of work or promotion on. A refused one is tried again.
void ARP_TIMER_PUB_Start(ARP_COMP_CB *ctx);
void ARP_TIMER_PUB_Stop(ARP_COMP_CB *ctx);
void ARP_TIMER_PUB_ProcSysTicksMsg(ARP_COMP_CB *ctx);

/// Offer a timer message to the platform's two timer libraries.
void ARP_TIMER_AppTmrProc(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_TIMER_AppMsTmrProc(const ZEL_MSG *message, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// As ARP_TIMER_PUB_CreateTimer.
[[nodiscard]] uint32_t ARP_TIMER_PUB_CreateMsTimer(uint32_t milliseconds, ARP_TIMER_PROC proc, uintptr_t arg1,
                                                   uintptr_t arg2, uint8_t once, uintptr_t *timer, ARP_COMP_CB *ctx);

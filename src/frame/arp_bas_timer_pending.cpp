/*
 * Gives the platform timers, the one-second tick and the timer wheels function bodies that do no
 * work. Each body leaves its parameters unnamed and unread and returns 0 or nothing. No state is
 * kept between calls, so their order makes no difference here, and no callback that is passed in
 * gets run.
 */
#include "frame/arp_bas_timer.h"

uint32_t ARP_TIMER_PUB_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_DeInit(ARP_COMP_CB *)
{
    return 0;
}

// Neither the callback nor the handle pointer is used: the caller's handle keeps the value it had,
// and the result is 0 for any period.
uint32_t ARP_TIMER_PUB_CreateTimer(uint32_t, ARP_TIMER_PROC, uintptr_t, uintptr_t, uint8_t, uintptr_t *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_CreateMsTimer(uint32_t, ARP_TIMER_PROC, uintptr_t, uintptr_t, uint8_t, uintptr_t *,
                                     ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_ResetTimer(uintptr_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_ResetMsTimer(uintptr_t, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

// The pointer is not followed, so null, a handle of 0 and any other handle all give the same
// result.
uint32_t ARP_TIMER_PUB_RemoveTimer(uintptr_t *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_RemoveMsTimer(uintptr_t *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_GetRemainTmr(uintptr_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_GetCurSecond()
{
    return 0;
}

uint32_t ARP_TIMER_PUB_LocalTwl_CreateTimer(uint32_t, ARP_TIMER_PROC, uintptr_t, uintptr_t, uint32_t, uintptr_t *,
                                            ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_LocalTwl_CreateBrasTimer(uint32_t, ARP_TIMER_PROC, uintptr_t, uintptr_t, uint32_t, uintptr_t *,
                                                ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_LocalTwlTable_CreateTimerQueue(uint32_t, ARP_TIMER_PROC, uintptr_t, uint32_t, uintptr_t *,
                                                      ARP_TWL_QUEUE *, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_LocalTwl_Compensate(uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_LocalTwl_ResetTimer(uintptr_t *, uint32_t, ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_LocalTwl_RemoveTimer(uintptr_t *, ARP_COMP_CB *)
{
    return 0;
}

void ARP_TIMER_PUB_LocalTwl_SwitchTimerQueue(uintptr_t, ARP_TWL_QUEUE *, uint32_t) {}

// The answer is slot 0 whatever the handle, so it tells nothing about where a timer hangs.
uint32_t ARP_TIMER_PUB_LocalTwl_GetSlot(uintptr_t)
{
    return 0;
}

void ARP_TIMER_PUB_LocalTwl_QueueReset(ARP_COMP_CB *) {}

uint32_t ARP_TIMER_PUB_ShortExpireQueueInit(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_Start(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_Stop(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_TIMER_PUB_ProcSysTicksMsg(ARP_COMP_CB *)
{
    return 0;
}

void ARP_TIMER_AppTmrProc(const ZEL_MSG *, ARP_COMP_CB *) {}

void ARP_TIMER_AppMsTmrProc(const ZEL_MSG *, ARP_COMP_CB *) {}

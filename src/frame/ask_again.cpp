/*
 * Decides when a partner is asked again for what found no memory. `second` is the time of the next
 * question, 0 for none, and `wait` outlives it so that the next interval can double.
 */
#include "frame/ask_again.h"

#include <algorithm>

#include "frame/arp_bas_timer.h"

void ARP_ASK_AGAIN::NoteMissing(uint32_t shortestWait)
{
    constexpr uint32_t LONGEST_WAIT = 1200;
    if (second == 0) {
        // From 5 the waits run 10, 20 and so on to 640, then 1200 instead of 1280.
        wait = wait ? std::min(2 * wait, LONGEST_WAIT) : shortestWait;
        second = ARP_TIMER_PUB_GetCurSecond() + wait;
    }
}

bool ARP_ASK_AGAIN::IsDue(bool isAnswered)
{
    if (second == 0) {
        wait = isAnswered ? 0 : wait;
        return false;
    }
    if (ARP_TIMER_PUB_GetCurSecond() < second) {
        return false;
    }
    second = 0;
    return true;
}

void ARP_PUSH_AGAIN::NoteMissing()
{
    hasGaps = true;
    question.NoteMissing();
}

void ARP_PUSH_AGAIN::Begin()
{
    hasGaps = false;
}

void ARP_PUSH_AGAIN::End()
{
    if (!hasGaps) {
        question = {};
    }
}

bool ARP_PUSH_AGAIN::IsDue()
{
    const bool isDue = question.IsDue();
    if (isDue) {
        // Armed again at once, so a question that brings no push is repeated; only a push without
        // gaps ends it, in End.
        question.NoteMissing();
    }
    return isDue;
}

#pragma once

// Long work that runs between messages, at most one job of each type at a time.

#include "frame/arp_bas_timer.h"

enum ARP_JOB_TYPE : uint32_t {
    ARP_JOB_CACHE = 0,   // sends what waits in the message caches
    ARP_JOB_TABLE = 1,   // announces and deletes queued entries
    ARP_JOB_SUPP = 2,    // the same for domain hosts
    ARP_JOB_DFS = 3,     // M-LAG
    ARP_JOB_SPREAD = 4,  // takes sub-interfaces down with their main interface
    ARP_JOB_COUNT = 5,
};

/// Runs from where it is made: a job that is over its time leaves the rest to the next one.
class ARP_JOB_CLOCK {
public:
    bool IsOver() const
    {
        constexpr uint32_t LONGEST_RUN = 90;  // milliseconds, of the 100 that a call may take
        return ARP_TIMER_PUB_GetCurMillisecond() - start_ > LONGEST_RUN;
    }

private:
    uint32_t start_ = ARP_TIMER_PUB_GetCurMillisecond();
};

struct ARP_JOB_BLOCK {
    uintptr_t library;
    uintptr_t protectTimer;
    uint32_t job[ARP_JOB_COUNT];  // not 0 while one is pending
    bool refused[ARP_JOB_COUNT];  // by the platform: created within 5 seconds
};

uint32_t ARP_SCH_JOB_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SCH_JOB_DeInit(ARP_COMP_CB *ctx);

/// Schedules a job unless one of the type is pending. Keep the work in lists and pass 0: a pending job's argument
/// stays. One that the platform refuses is created within 5 seconds.
void ARP_COR_JOB_Create(uint32_t type, uintptr_t argument, ARP_COMP_CB *ctx);

/*
 * Turns samples of the CPU load into a level from 0 to 2 and divides the packet limits of each VR
 * by it. Runs of equal samples are counted so that a single peak or dip changes nothing, and the
 * limits are recomputed only when the level changes.
 */
#include "frame/cpu.h"

#include <algorithm>

#include "context.h"
#include "mlag/requests.h"
#include "security/arp_bas_sec_suppresser.h"
#include "zel.h"

namespace {

constexpr uint32_t LOADED = 50, HEAVILY_LOADED = 55;  // percent
constexpr uint8_t COUNT_MAX = 6;
constexpr uint8_t HIGH_RUN = 3, FIRST_RUN = 5, NORMAL_RUN = 5;  // samples in a row that change something
constexpr uint32_t DIVISOR[] = {1, 2, 4};                       // of the suppression limits, by level

void Raise(uint8_t &counter)
{
    // Stops at 6, above the longest run that is asked for, so a counter can't wrap to 0 under
    // lasting load.
    counter = std::min<uint8_t>(counter + 1, COUNT_MAX);
}

/// The level after a run of loaded samples.
uint8_t LevelUnderLoad(const ARP_CPU_BLOCK &cpu)
{
    // Samples of 52, 52 and 56 give level 1, three from 55 up give 2. Level 2 falls to 1 only
    // after five samples in a row of 50 to 54.
    if (cpu.Leverl < 2) {
        return cpu.Second >= HIGH_RUN ? 2 : 1;
    }
    return cpu.First >= FIRST_RUN ? 1 : cpu.Leverl;
}

}  // namespace

void ARP_CPU_LowerRates(ARP_SEC_SUPP_VR_DATA &vr, const ARP_COMP_CB *ctx)
{
    for (const uint32_t by : {ARP_SUPP_BY_DST_IP, ARP_SUPP_BY_SRC_IP}) {
        const uint32_t configured = vr.packets.configuredLimit[by];
        // At level 2 a limit of 100 becomes 25, and 3 becomes 1 rather than 0, since 0 means no
        // limit.
        vr.packets.currentLimit[by] = configured ? std::max(configured / DIVISOR[ctx->cpu->Leverl], 1U) : 0;
    }
}

void ARP_CheckCpu(ARP_COMP_CB *ctx)
{
    ARP_CPU_BLOCK &cpu = *ctx->cpu;
    const uint8_t before = cpu.Leverl;
    cpu.Usage = ZEL_CpupUseRateGet();
    if (cpu.Usage >= LOADED) {
        const bool isHeavy = cpu.Usage >= HEAVILY_LOADED;
        Raise(cpu.High);
        Raise(isHeavy ? cpu.Second : cpu.First);
        (isHeavy ? cpu.First : cpu.Second) = 0;
        cpu.Normal = 0;
        if (cpu.High >= HIGH_RUN) {
            cpu.IsHigh = 1;
            cpu.Leverl = LevelUnderLoad(cpu);
        }
    } else {
        Raise(cpu.Normal);
        cpu.High = cpu.First = cpu.Second = 0;
        if (cpu.Normal >= NORMAL_RUN) {
            cpu.IsHigh = cpu.Leverl = 0;
        }
    }
    if (cpu.Leverl != before) {
        ARP_DFS_SendCpuLevel(ctx);
        for (ARP_SEC_SUPP_VR_DATA &vr : ARP_RBT_Each<&ARP_SEC_SUPP_VR_DATA::node>(ctx->suppresser->vrData)) {
            ARP_CPU_LowerRates(vr, ctx);
        }
    }
}

void ARP_PUB_CpuOverLoadSpeed_Init(ARP_COMP_CB *ctx)
{
    ctx->cpu->backupRequestNum = 0;
}

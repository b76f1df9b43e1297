#pragma once

// The load of the CPU, and what is throttled under it.

#include "frame/types.h"

struct ARP_SEC_SUPP_VR_DATA;

constexpr uint8_t ARP_CPU_NORMAL = 1;  // CpuOverState

struct ARP_CPU_BLOCK {
    // sampled every second on the primary board
    uint8_t High, First, Second, Normal;  // samples in a row: from 50 %, up to 54 %, from 55 %, below 50 %
    uint8_t Leverl;                       // 0 normal, 1 raised, 2 high
    uint32_t IsHigh;
    uint32_t Usage;  // percent
    // announced by the platform
    uint8_t CpuOverState;      // ARP_CPU_NORMAL to 4
    uint8_t backupRequestMax;  // remote-backup requests in 5 seconds while it isn't normal
    uint8_t backupRequestNum;
};

/// Takes a sample and throttles what depends on the load.
void ARP_CheckCpu(ARP_COMP_CB *ctx);

/// Divides a VR's rates of packets by address as the load demands; a limit never becomes "no limit".
void ARP_CPU_LowerRates(ARP_SEC_SUPP_VR_DATA &vr, const ARP_COMP_CB *ctx);

/// A new 5-second period of remote-backup requests begins.
void ARP_PUB_CpuOverLoadSpeed_Init(ARP_COMP_CB *ctx);

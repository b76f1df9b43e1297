// What the rates allow: the device shows them nowhere.
#pragma once

#include <algorithm>

#include "lab.h"
#include "security/arp_bas_sec_suppresser.h"

namespace lab {

/// How many of so many events of a source pass within one second.
inline uint32_t Passes(Device &device, ARP_SEC_SUPP_RULE rule, const board::Bytes &source, uint32_t events)
{
    std::ranges::copy(source, rule.key);
    return device.Run([&](ARP_COMP_CB *ctx) {
        uint32_t passed = 0;
        for (uint32_t i = 0; i < events; i++) {
            uint32_t verdict = 0;
            ARP_SEC_SUPP_ProcSpeedLimit(&rule, &verdict, 0, 0, 1, ctx);
            passed += verdict == ARP_SUPP_PASS;
        }
        return passed;
    });
}

}  // namespace lab

#pragma once

// The route-policy library, which is opened at run time when the machine has one. Nobody links to it:
// decltype(&RTP_Initialize) gives the type of an entry.

#include "zel.h"

struct RTP_PARA {
    uint32_t vrId, aclHandle, memHandle, cid, one;
};

extern "C" {
uintptr_t RTP_Initialize(const RTP_PARA *parameter);  // the instance, 0 refused
void RTP_Deinitialize(uintptr_t instance);
uint32_t RTP_CreateConfig(uintptr_t instance, uint32_t zero, uint32_t policyId);
uint32_t RTP_UpdateConfig(uintptr_t instance, uint32_t zero, uint32_t policyId, uint32_t one);
uint32_t RTP_DestroyConfig(uintptr_t instance, uint32_t zero, uint32_t policyId, uint32_t one);
uint32_t RTP_InitRouteEntry(void *entry);  // 180 bytes
uint32_t RTP_CheckRouteByPolicy(uintptr_t instance, uint32_t policyId, uint32_t one, const void *entry,
                                uint32_t *result, uint32_t *other1, uint32_t *other2);  // result 2: probe the address
}

#pragma once

// Pools of unique ids, in which a standby can reserve the ids that its primary chose.

#include "zel.h"

uint32_t GRESM_CreatePool(uint32_t first, uint32_t last);  // the pool, 0 refused
void GRESM_DestroyPool(uint32_t pool);

// These three give a number of their own when they succeed, and any other when not.
constexpr uint32_t GRESM_ALLOC_OK = 7, GRESM_SPECIFY_OK = 9, GRESM_FREE_OK = 11;
uint32_t GRESM_AllocOneResID(uint32_t pool, uint32_t *id);
uint32_t GRESM_SpecifyAllocOneResID(uint32_t pool, uint32_t id);
uint32_t GRESM_FreeOneResID(uint32_t pool, uint32_t id);

#pragma once

// The access-control lists of the platform. A component only holds a handle to them, for the route-policy library.

#include "zel.h"

uint32_t ACL_Init(uint32_t memHandle, uint32_t cid, const char *name);  // the handle, 0 refused
void ACL_DestroyAll(uint32_t handle);

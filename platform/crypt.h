#pragma once

#include "zel.h"

/// Fills the buffer with random bytes; can fail.
uint32_t CRYPT_random(void *buffer, uint32_t length);

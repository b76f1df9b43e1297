#pragma once

#include "zel.h"

uint32_t CRYPT_random(void *buffer, uint32_t length);  // can fail

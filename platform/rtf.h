/*
 * Declares the type of the pipe callback and the function that registers it.
 */
#pragma once

#include "zel.h"

using RTF_PIPE_PROC = void (*)(uint32_t pipe, uint32_t data, uint32_t event,
                               ARP_COMP_CB *ctx);  // event 0 buffers wait, 2 flush
uint32_t RTF_PipeMsgProcessFuncRegister(uint32_t cid, RTF_PIPE_PROC proc);

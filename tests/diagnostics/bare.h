#pragma once

#include <gtest/gtest.h>

#include "board.h"
#include "context.h"

/// A component's context on the board with its memory, and no module started: for modules that need no more.
class Bare {
public:
    Bare()
    {
        instance.Construct();
    }

    ARP_COMP_CB *operator->() const
    {
        return instance.Context();
    }

    operator ARP_COMP_CB *() const
    {
        return instance.Context();
    }

    static uint32_t Create(uint32_t stage, uint32_t pid, uint32_t cid, ARP_COMP_CB *)
    {
        if (stage != 0) {
            return 0;
        }
        ARP_COMP_CB *ctx = ARP_CONTEXT_Create(cid);
        ctx->CompPid = pid;
        ctx->CompCid = cid;
        for (uint32_t i = 1; i < ARP_MEM_COUNT; i++) {
            ZEL_HandleInitialize(cid, 0x08590000 + i, &ctx->memHandle[i]);
        }
        return 0;
    }

    board::Instance instance{
        {Create, [](const ZEL_MSG *, ARP_COMP_CB *) { return 0u; }, [](ARP_COMP_CB *) { return 0u; }}};
    board::Inside inside{instance};
};

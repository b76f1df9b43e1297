/*
 * Tests that the board keeps account of a component's memory and can make its construction fail.
 * Allocations and messages are made inside the component; wrong frees are collected in faults at
 * once, and what was never freed is listed by Left after Destroy. The second test refuses one
 * platform call per round until construction gets through.
 */
#include "component.h"

namespace {

TEST(Memory, WhatIsLeftOrFreedTwiceIsTold)
{
    Component component;
    uint32_t records = 0;
    component.script.construct = [&](uint32_t stage) {
        return stage == 1 ? ZEL_HandleInitialize(component.place.cid, 0x08590009, &records) : 0;
    };
    component.Start();
    EXPECT_EQ(component.MemoryHandle(0x08590009), records);
    {
        board::Inside inside(component);
        void *kept = ZEL_Malloc_F(records, g_aucZelMemPt[0], 100, "entry.cpp", 7);
        void *freed = ZEL_SimpleAlloc_F(records, 40);
        EXPECT_NE(kept, nullptr);
        // 100 and 40 bytes count as asked for, without anything added for bookkeeping.
        EXPECT_EQ(board::BytesInUse(records), 140u);
        ZEL_Free_F(freed);
        EXPECT_EQ(board::BytesInUse(records), 100u);
        ZEL_Free_F(freed, "entry.cpp", 8);
        alignas(16) char foreign[256] = {};
        // Points into the middle of the array, so that bytes just before the address can be read
        // as well.
        ZEL_Free_F(foreign + 128, "entry.cpp", 9);
        ZEL_MSG *message = DMS_MsgAllocWithCategory(1, 8, 1);
        DMS_MsgFree(message);
        DMS_MsgFree(message);
        EXPECT_NE(ZEL_MsgAlloc_F(1, 8, "send.cpp", 10), nullptr);
        // A finalized handle gives no more memory, but the 100 bytes still in use remain listed as
        // left.
        ZEL_HandleFinalize(records);
        EXPECT_EQ(ZEL_Malloc_F(records, g_aucZelMemPt[0], 1), nullptr);
    }
    EXPECT_EQ(component.faults, (std::vector<std::string>{"memory freed that is not in use at entry.cpp:8",
                                                          "memory freed that is not in use at entry.cpp:9",
                                                          "DMS_MsgFree of a message that isn't the component's"}));
    component.Destroy();
    ASSERT_EQ(component.Left().size(), 2u);
    EXPECT_EQ(component.Left()[0], "100 bytes in 1 blocks of memory handle 9 at entry.cpp:7");
    EXPECT_NE(component.Left()[1].find("messages at send.cpp:10"), std::string::npos);
}

TEST(Memory, ConstructionCanBeMadeToFailAtEachCall)
{
    Component component;
    uint32_t handle = 0;
    component.script.construct = [&](uint32_t stage) {
        return stage == 0 ? 0 : ZEL_HandleInitialize(component.place.cid, 0x08590000 + stage, &handle);
    };
    component.script.destroy = [&] { ZEL_HandleFinalize(handle); };
    std::vector<std::string> refused;
    for (uint32_t call = 0;; ++call) {
        component.lastRefused.clear();
        component.Allow();
        // Lets as many calls pass as rounds have failed and refuses the next. Rounds 0 to 2 stop
        // at the component's creation and at the handles of stages 1 and 2; round 3 finds no call
        // left to refuse and succeeds.
        component.Refuse({.skip = call});
        if (component.Construct() == 0) {
            break;
        }
        refused.push_back(component.lastRefused);
        EXPECT_EQ(component.Context(), nullptr);
        // A failed construction is cleaned up once per round, even when the first call failed and
        // handle is still 0.
        EXPECT_EQ(component.script.destroyed, refused.size());
    }
    EXPECT_EQ(refused,
              (std::vector<std::string>{"ZEL_CompLocalCreate", "ZEL_HandleInitialize", "ZEL_HandleInitialize"}));
}

}  // namespace

#pragma once

#include <gtest/gtest.h>

#include <cstring>

#include "board.h"
#include "dms.h"

/// A component that does what a test tells it, to hold the platform to its word.
struct Script {
    std::function<uint32_t(uint32_t stage)> construct = [](uint32_t) { return 0; };
    std::function<void(const ZEL_MSG *)> process = [](const ZEL_MSG *) {};
    std::function<void()> destroy = [] {};
    uint32_t destroyed = 0;
};

class Component : public board::Instance {
public:
    explicit Component(board::Place place = {}) : Instance({Begin, Receive, End}, std::move(place)) {}

    Script &script = Part<Script>();

    Component &Start()
    {
        EXPECT_EQ(Construct(), 0u);
        return *this;
    }

private:
    static uint32_t Begin(uint32_t stage, uint32_t pid, uint32_t cid, ARP_COMP_CB *ctx)
    {
        if (stage == 0 && ZEL_CompLocalCreate(cid, 64) == nullptr) {
            return 1;
        }
        return board::Here().Part<Script>().construct(stage);
    }

    static uint32_t Receive(const ZEL_MSG *message, ARP_COMP_CB *ctx)
    {
        board::Here().Part<Script>().process(message);
        return 0;
    }

    static uint32_t End(ARP_COMP_CB *ctx)
    {
        ++board::Here().Part<Script>().destroyed;
        board::Here().Part<Script>().destroy();
        return 0;
    }
};

inline uint32_t U32(const uint8_t *bytes, size_t offset)
{
    uint32_t value;
    std::memcpy(&value, bytes + offset, sizeof value);
    return value;
}

#pragma once

#include <gtest/gtest.h>

#include "board.h"
#include "context.h"
#include "frame/arp_core.h"
#include "haf_board.h"

/// A component on the local platform.
struct Component : board::Instance {
    explicit Component(board::Place place = {}) : Instance({Arp_Construct, Arp_MsgProcessor, Arp_Destroy}, place) {}

    board::Availability &Board()
    {
        return Part<board::Availability>();
    }

    ARP_COMP_CB &Start(board::Role role = board::PRIMARY)
    {
        EXPECT_EQ(Construct(), 0u) << lastRefused;
        Board().StartWork(role);
        return *Context();
    }

    /// Runs a step as if the platform had called the component.
    template <class Step>
    auto Run(Step step)
    {
        const board::Inside inside(*this);
        return step(Context());
    }

    void ExpectNothingLeft()
    {
        EXPECT_EQ(Left(), std::vector<std::string>{});
        EXPECT_EQ(faults, std::vector<std::string>{});
    }
};

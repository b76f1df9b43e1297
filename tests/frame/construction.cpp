/*
 * Takes the component through construction, work and destruction, under good and bad conditions.
 * Lives are repeated, platform calls refused one after the other, messages sent between the stages
 * of construction, and the entry points called with bad arguments. Where a life ends, the platform
 * must hold nothing more for the component, so a leak shows up in the round that caused it.
 */
#include "frame/arp_core.h"
#include "frame/message.h"
#include "lab.h"

namespace {

using namespace lab;

TEST(Construction, LeavesNothingBehindInAThousandLives)
{
    Device device({.starts = false});
    for (uint32_t life = 0; life < 1000; life++) {
        device.Start(life % 2 ? board::STANDBY : board::PRIMARY);
        // Life 3, for example, starts as standby, stops work and is then promoted to primary.
        if (life % 3 == 0) {
            device.Board().StopWork();  // releases everything; what still arrives must find that harmless
            board::Advance(2000);
            device.Board().BecomePrimary();
            board::Advance(2000);
        }
        device.ExpectCleanEnd();
        ASSERT_FALSE(HasFailure()) << "life " << life;
    }
}

TEST(Construction, UndoesItselfWhicheverCallOfThePlatformFails)
{
    Device device;
    device.Destroy();
    // The platform calls of one whole life, from start to destruction, which gives the loop one
    // round for each of them.
    const uint64_t calls = std::exchange(device.asked, 0);
    uint32_t failures = 0;
    for (uint32_t skip = 0; skip < calls; skip++) {
        // With skip at 5, five calls pass and the sixth is refused.
        device.Refuse({.skip = skip});
        if (device.Begin() == 0) {
            // Some refusals don't stop construction. The component must then work for a while and
            // still leave nothing.
            board::Advance(1000);
            device.Destroy();
        } else {
            failures++;
        }
        device.Allow();
        EXPECT_EQ(device.Left(), std::vector<std::string>{});
        ASSERT_FALSE(HasFailure()) << "refused " << device.lastRefused << ", call " << skip;
    }
    // Shows that the refusals really hit construction; otherwise the loop could pass without
    // testing any undoing.
    EXPECT_GT(failures, 30u);
    device.Start();
}

TEST(Construction, TakesMessagesBeforeItIsComplete)
{
    Device device({.starts = false});
    // After every stage messages arrive with nearly all ids below 0x400, so handlers meet a
    // context in which later stages haven't run.
    for (uint32_t stage = 0; stage <= 2; stage++) {
        ASSERT_EQ(device.Construct(stage), 0u);
        for (uint32_t receiveId = 0; receiveId < 0x400; receiveId++) {
            if (receiveId != ARP_SUBINTF_SSP_HA) {
                board::Bytes message(64);  // also a tick of the clock, kind 0
                message[1] = 64;
                device.Peer(1).Send(receiveId, message);
            }
        }
        board::Run();
    }
    device.Destroy();
    EXPECT_EQ(device.Left(), std::vector<std::string>{});
}

TEST(Construction, AnswersForeignStagesAndMissingContexts)
{
    Device device({.starts = false});
    const board::Inside inside(device);
    EXPECT_EQ(Arp_Construct(3, 1, 2, nullptr), 0xFFFFFFFF);
    EXPECT_EQ(Arp_Construct(1, 1, 2, nullptr), 0xFFFFFFFF);
    // Unlike stage 1, stage 2 accepts a missing context.
    EXPECT_EQ(Arp_Construct(2, 1, 2, nullptr), 0u);
    EXPECT_EQ(Arp_MsgProcessor(nullptr, nullptr), 0xFFFFFFFF);
    EXPECT_EQ(Arp_Destroy(nullptr), 0xFFFFFFFF);
    device.Refuse({.call = "ZEL_CompLocalCreate"});
    EXPECT_EQ(Arp_Construct(0, 1, 2, nullptr), 0x22801075u);
}

}  // namespace

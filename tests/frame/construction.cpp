#include "frame/component.h"
#include "frame/message.h"

namespace {

TEST(Construction, LeavesNothingBehindInAThousandLives)
{
    Component arp;
    for (uint32_t life = 0; life < 1000; life++) {
        arp.Start(life % 2 ? board::STANDBY : board::PRIMARY);
        board::Advance(2000);
        if (life % 3 == 0) {
            arp.Board().StopWork();  // releases everything; what still arrives must find that harmless
            board::Advance(2000);
            arp.Board().BecomePrimary();
            board::Advance(2000);
        }
        ASSERT_EQ(arp.Destroy(), 0u);
        arp.ExpectNothingLeft();
        ASSERT_FALSE(HasFailure()) << "life " << life;
    }
}

TEST(Construction, UndoesItselfWhicheverCallOfThePlatformFails)
{
    Component arp;
    arp.Start();
    arp.Destroy();
    const uint64_t calls = std::exchange(arp.asked, 0);
    uint32_t failures = 0;
    for (uint32_t skip = 0; skip < calls; skip++) {
        arp.Refuse({.skip = skip});
        if (arp.Construct() == 0) {
            arp.Board().StartWork();
            board::Advance(1000);
            arp.Destroy();
        } else {
            failures++;
        }
        arp.Allow();
        arp.faults.clear();  // a failure may well be asserted
        arp.ExpectNothingLeft();
        ASSERT_FALSE(HasFailure()) << "refused " << arp.lastRefused << ", call " << skip;
    }
    EXPECT_GT(failures, 30u);
    arp.Start();
}

TEST(Construction, TakesMessagesBeforeItIsComplete)
{
    Component arp;
    for (uint32_t stage = 0; stage <= 2; stage++) {
        ASSERT_EQ(arp.Construct(stage), 0u);
        for (uint32_t receiveId = 0; receiveId < 0x400; receiveId++) {
            if (receiveId != ARP_SUBINTF_SSP_HA) {
                board::Bytes message(64);  // also a tick of the clock, kind 0
                message[1] = 64;
                arp.Peer(1).Send(receiveId, message);
            }
        }
        board::Run();
    }
    arp.Destroy();
    EXPECT_EQ(arp.Left(), std::vector<std::string>{});
}

TEST(Construction, AnswersForeignStagesAndMissingContexts)
{
    Component arp;
    const board::Inside inside(arp);
    EXPECT_EQ(Arp_Construct(3, 1, 2, nullptr), 0xFFFFFFFF);
    EXPECT_EQ(Arp_Construct(1, 1, 2, nullptr), 0xFFFFFFFF);
    EXPECT_EQ(Arp_Construct(2, 1, 2, nullptr), 0u);
    EXPECT_EQ(Arp_MsgProcessor(nullptr, nullptr), 0xFFFFFFFF);
    EXPECT_EQ(Arp_Destroy(nullptr), 0xFFFFFFFF);
    arp.Refuse({.call = "ZEL_CompLocalCreate"});
    EXPECT_EQ(Arp_Construct(0, 1, 2, nullptr), 0x22801075u);
}

}  // namespace

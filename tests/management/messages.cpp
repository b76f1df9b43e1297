#include "lab.h"
#include "management/command_classes.h"

namespace {

using board::Record;
using lab::Device;

TEST(Management, EveryPartOfAMetricRequestGetsItsOwnResponse)
{
    constexpr uint32_t ACTIONS = 0x087e6001, QUERIES = 0x087e2001;
    Device device;
    board::Management &management = device.Management();
    device.Refuse({.call = "PM_ParsePmAtomBlockAction", .subject = ACTIONS + 1});
    management.Send(board::ACTION_REQUEST,
                    {{.classId = ACTIONS, .operation = board::ACTION, .sequence = 1},
                     {.classId = ARP_COMMAND_RESET_SUPPRESSED, .operation = board::ACTION, .sequence = 2},
                     {.classId = ACTIONS + 1, .operation = board::ACTION, .sequence = 3}});
    const auto responses = management.TakeResponses();
    ASSERT_EQ(responses.size(), 2u);
    EXPECT_EQ(responses[0].flags, 4);
    EXPECT_EQ(responses[0].atoms[0].sequence, 1u);
    EXPECT_EQ(responses[0].atoms[0].answer.result, 0u);
    EXPECT_EQ(responses[1].atoms[0].sequence, 3u);
    EXPECT_NE(responses[1].atoms[0].answer.result, 0u);

    management.Send(board::QUERY_REQUEST, {{.classId = QUERIES, .operation = board::GET, .sequence = 4},
                                           {.classId = QUERIES + 1, .operation = board::GET, .sequence = 5}});
    const auto answers = management.TakeResponses();
    ASSERT_EQ(answers.size(), 1u);
    EXPECT_EQ(answers[0].atoms[0].sequence, 4u);
    device.ExpectCleanEnd();
}

}  // namespace

// Partners that come, go and take each other's place, and boards that change their roles, leave no trace. The same life
// is lived twice, once without such changes; afterwards the device must look the same, say the same and have raised the
// same alarms. ARP_TEST_SEED repeats a life, ARP_TEST_STEPS makes it longer.

#include "two_boards.h"

namespace {

using namespace lab;

/// What the two lives leave that differs, or nothing.
std::string Trace(Changes changes, uint32_t seed, const std::vector<uint32_t> &story)
{
    std::string told;
    const auto live = [&](Changes with) {
        const std::string text = PlayApart([&] {
            Life life(seed, with);
            std::string told;
            for (const uint32_t number : story) {
                life.Begin(number);
                life.Step();
                told += "\n  " + life.last;
            }
            std::string picture;
            for (const std::string &fact : life.Rest()) {
                picture += fact + "\n";
            }
            return told + "\n=\n" + picture;
        });
        const size_t end = text.find("\n=\n");
        told = text.substr(0, end);
        Picture picture;
        std::istringstream facts(end == std::string::npos ? "" : text.substr(end + 3));
        for (std::string fact; std::getline(facts, fact);) {
            picture.insert(fact);
        }
        return picture;
    };
    const Picture usual = live(changes == WITHDRAWALS ? UNTOLD : NONE), changed = live(changes);
    const std::string trace = usual.empty() || changed.empty() ? "it failed:" : Compare(usual, changed, LEFT_OUT);
    return trace.empty() ? "" : trace + "after" + told;
}

/// What lives of this seed leave that differs, with the shortest story that does, or nothing.
std::string ShortestTrace(Changes changes, uint32_t seed)
{
    std::vector<uint32_t> numbers(Setting("ARP_TEST_STEPS", 40));
    std::iota(numbers.begin(), numbers.end(), 1);
    return ShortestFailure(numbers, [=](const auto &story) { return Trace(changes, seed, story); });
}

TEST(Successions, SecondPartnersLeaveNoTrace)
{
    EXPECT_EQ(ShortestTrace(SECOND_PARTNERS, Seed()), "");
}

TEST(Successions, ReplacementsLeaveNoTrace)
{
    EXPECT_EQ(ShortestTrace(REPLACEMENTS, Seed()), "");
}

TEST(Successions, RolesLeaveNoTrace)
{
    EXPECT_EQ(ShortestTrace(ROLES, Seed()), "");
}

TEST(Successions, WithdrawalsLeaveNoTrace)
{
    EXPECT_EQ(ShortestTrace(WITHDRAWALS, Seed()), "");
}

}  // namespace

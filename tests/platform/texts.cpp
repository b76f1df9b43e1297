#include "component.h"
#include "dux.h"
#include "secure.h"

namespace {

TEST(Texts, KeepToTheirRoom)
{
    char text[8] = "1234567";
    const auto with = [&](auto call) {
        std::strcpy(text, "abc");
        const int result = call();
        return std::pair<int, std::string>(result, text);
    };
    using Answer = std::pair<int, std::string>;
    EXPECT_EQ(with([&] { return strcpy_s(text, 8, "1234567"); }), Answer(0, "1234567"));
    EXPECT_EQ(with([&] { return strcpy_s(text, 8, "12345678"); }), Answer(1, ""));
    EXPECT_EQ(with([&] { return strncpy_s(text, 8, "12345678", 4); }), Answer(0, "1234"));
    EXPECT_EQ(with([&] { return strncpy_s(text, 8, "12345678", 8); }), Answer(1, ""));
    EXPECT_EQ(with([&] { return strcat_s(text, 8, "1234"); }), Answer(0, "abc1234"));
    EXPECT_EQ(with([&] { return strcat_s(text, 8, "12345"); }), Answer(1, ""));
    EXPECT_EQ(with([&] { return sprintf_s(text, 8, "%d", 1234567); }), Answer(7, "1234567"));
    EXPECT_EQ(with([&] { return sprintf_s(text, 8, "%d", 12345678); }), Answer(-1, ""));
    EXPECT_EQ(with([&] { return snprintf_truncated_s(text, 8, "%d", 123456789); }), Answer(7, "1234567"));
    EXPECT_EQ(with([&] { return snprintf_truncated_s(text, 0, "%d", 1); }), Answer(0, "abc"));
    EXPECT_EQ(with([&] { return memcpy_s(text, 8, "123456789", 9); }), Answer(1, "abc"));
}

TEST(Texts, AreReadAsNumbersAndAddressesOnlyWhenWhole)
{
    const std::pair<const char *, int64_t> numbers[] = {
        {"0", 0},    {"4294967295", 4294967295}, {"4294967296", -1}, {"", -1}, {"12a", -1}, {"-1", -1}, {" 1", -1},
        {"0x10", -1}};
    for (const auto &[text, expected] : numbers) {
        uint32_t value = 0;
        EXPECT_EQ(DUX_StrToUint32(text, &value) == 0 ? int64_t{value} : -1, expected) << text;
    }
    const std::pair<const char *, int64_t> addresses[] = {{"192.0.2.7", 0xC0000207},
                                                          {"255.255.255.255", 0xFFFFFFFF},
                                                          {"192.0.2", -1},
                                                          {"192.0.2.256", -1},
                                                          {"1.2.3.4.5", -1}};
    for (const auto &[text, expected] : addresses) {
        uint32_t address = 0;
        char back[16];
        EXPECT_EQ(DUX_StrToIpAddr(text, &address) == 0 ? int64_t{address} : -1, expected) << text;
        EXPECT_TRUE(expected < 0 || DUX_IpAddrToStr(address, back, sizeof back) == std::string(text));
    }
    char tight[15];
    EXPECT_STREQ(DUX_IpAddrToStr(0xFFFFFFFF, tight, sizeof tight), "");
}

}  // namespace

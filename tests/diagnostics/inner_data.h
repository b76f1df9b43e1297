/*
 * Turns a typed command into query conditions, puts it to a device with one interface and gives
 * the tests the answer as text pages. The header page is checked and taken off, so page 0 in a
 * test is the first page of content.
 */
#pragma once

#include "lab.h"
#include "management/query_classes.h"

/// "display arp inner-data", as management sends it.
namespace inner_data {

using namespace lab;

constexpr uint32_t ANY = 0xFFFFFFFF;
using Words = std::vector<std::string>;

/// The conditions that a typed command becomes: its keyword, and its arguments.
inline std::vector<board::Condition> Command(const Words &words)
{
    std::vector<board::Condition> conditions;
    for (const std::string &word : words) {
        // The list is still empty for the first word, which therefore gets number 1. Each later
        // word gets 2, so "entrynum set 7" becomes 1, 2, 2.
        conditions.push_back({static_cast<uint8_t>(conditions.empty() ? 1 : 2), word.c_str()});
    }
    return conditions;
}

inline std::vector<std::string> Texts(const std::vector<board::Record> &records)
{
    std::vector<std::string> texts;
    for (const board::Record &record : records) {
        EXPECT_EQ(record.size(), 2148u);
        // The text begins 96 bytes into the record and is read up to its terminating zero.
        texts.push_back(reinterpret_cast<const char *>(record.data()) + 96);
    }
    return texts;
}

struct InnerData : testing::Test {
    Device device;
    Port port = device.AddInterface({.address = "192.0.2.1/24"});

    /// Every page but the header.
    std::vector<std::string> Show(const Words &words)
    {
        std::vector<std::string> pages = Texts(device.Management().Read(ARP_QUERY_INNER_DATA, Command(words)));
        EXPECT_TRUE(!pages.empty() && pages[0].starts_with("  ARP Cid:0x8590002 \r\n===="));
        pages.erase(pages.begin());
        return pages;
    }

    void Configure(const std::string &ip, uint32_t ifIndex)
    {
        device.Management().Create(
            ARP_SETTING_STATIC_HOST,
            settings::StaticHost{.ip = Ip(ip), .mac = Mac("02:00:00:00:00:09"), .ifIndex = ifIndex});
    }
};

}  // namespace inner_data

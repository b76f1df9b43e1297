#include "component.h"
#include "ifm.h"

namespace {

using Bytes = board::Bytes;

constexpr uint32_t NO_PARAMETER[4] = {};

/// Messages whose length the platform knows.
struct InterfaceMessages : testing::Test {
    Component component;
    std::unique_ptr<board::Inside> inside;
    std::vector<ZEL_MSG *> messages;

    InterfaceMessages()
    {
        component.Start();
        inside = std::make_unique<board::Inside>(component);
    }

    ~InterfaceMessages() override
    {
        for (ZEL_MSG *message : messages) {
            DMS_MsgFree(message);
        }
    }

    ZEL_MSG *New(const Bytes &bytes)
    {
        ZEL_MSG *message = ZEL_MsgAlloc_F(1, bytes.size());
        std::ranges::copy(bytes, message);
        return messages.emplace_back(message);
    }

    static Bytes All(const ZEL_MSG *message)
    {
        return {message, message + (message[0] << 8 | message[1])};
    }
};

TEST_F(InterfaceMessages, UnsubscriptionsAreReadAsTheyWereBuiltAndNeverWhenCut)
{
    const IFM_ATTRIBUTE attributes[] = {{1037, 0}, {1038, 0}};
    const IFM_KEY vlan{5014, 8, {0, 100, 0, 0, 0, 0, 0, 3}, 5014, {}}, port{5001, 4, {0, 0, 0, 7}, 5001, {}};
    constexpr uint32_t LENGTH = 24 + 8 + 12 + 8;
    ZEL_MSG *message = New(Bytes(LENGTH));
    IFM_BuildUnsubscribeMsgHead(NO_PARAMETER, attributes, 2, message, LENGTH);
    IFM_BuildUnsubscribeMsgBody(&vlan, message, LENGTH, 0);
    IFM_BuildUnsubscribeMsgBody(&port, message, LENGTH, 0);
    IFM_BuildUnsubscribeMsgBody(&port, message, LENGTH, 0);  // no room any more
    EXPECT_EQ(component.faults.size(), 1u);

    const Bytes expected{0,    52,   0, 7,  // head
                         0,    0,    0, 0, 0,    0,    0, 0, 0, 0, 0, 0,
                         0,    0,    0, 0, 0,    2,    0, 2,              // two attributes, two keys
                         0x04, 0x0D, 0, 0, 0x04, 0x0E, 0, 0,              // 1037, 1038
                         0x13, 0x96, 0, 8, 0,    100,  0, 0, 0, 0, 0, 3,  // 5014
                         0x13, 0x89, 0, 4, 0,    0,    0, 7};             // 5001
    EXPECT_EQ(All(message), expected);

    IFM_UNSUBSCRIBED read;
    ASSERT_EQ(IFM_ParseUnsubscribeMsg(message, &read), 0u);
    ASSERT_EQ(read.attributeCount, 2u);
    ASSERT_EQ(read.keyCount, 2u);
    EXPECT_EQ(read.attributes[1].id, 1038);
    EXPECT_EQ(read.keys[0].type, 5014);
    EXPECT_EQ(std::memcmp(read.keys[0].value, vlan.value, 8), 0);
    EXPECT_EQ(read.keys[1].length, 4);

    for (uint8_t length = 0; length < LENGTH; ++length) {
        Bytes cut(expected.begin(), expected.begin() + length);
        EXPECT_NE(IFM_ParseUnsubscribeMsg(New(cut), &read), 0u) << length;  // tells more than it has
        cut.resize(LENGTH);
        cut[1] = length;
        EXPECT_NE(IFM_ParseUnsubscribeMsg(New(cut), &read), 0u) << length;
    }
    Bytes longKey = expected;
    longKey[35] = 9;
    EXPECT_NE(IFM_ParseUnsubscribeMsg(New(longKey), &read), 0u);
}

TEST_F(InterfaceMessages, AFullMessageStaysAsItIs)
{
    const IFM_ITEM key{5001, 4, {0, 0, 0, 7}}, item{1034, 8, {0, 0, 0, 1, 0, 0, 0, 110}};
    const auto fill = [&](ZEL_MSG *message, auto add) {
        uint32_t added = 0;
        while (add() == 0) {
            ++added;
        }
        const Bytes before = All(message);
        EXPECT_EQ(add(), 1u);
        EXPECT_EQ(All(message), before);
        return std::pair(added, before.size());
    };
    ZEL_MSG *message = New(Bytes(70));
    IFM_BuildAddServiceMsgHead(message, 5, 1, 1034, 1, 1);
    EXPECT_EQ(fill(message, [&] { return IFM_BuildAddServiceMsgBody(message, &key); }), std::pair(5u, size_t{64}));
    IFM_BuildAddDataMsgHead(message, 5, 1);
    EXPECT_EQ(fill(message, [&] { return IFM_BuildAddDataMsgBody(message, 7, &item); }), std::pair(2u, size_t{56}));
    EXPECT_EQ(message[21], 2);  // blocks
    IFM_BuildRealUpdateMsgHead(message, 5, 1);
    EXPECT_EQ(fill(message, [&] { return IFM_BuildRealUpdateMsgBody(message, &key, 7, &item); }),
              std::pair(2u, size_t{68}));
}

TEST_F(InterfaceMessages, ChangesOfServiceTellOperationAndInterface)
{
    const IFM_ITEM item{1034, 0, {}};
    ZEL_MSG *message = New(Bytes(70));
    IFM_BuildChangeServiceMsgHead(message, 0x01020304, 9, 1);
    EXPECT_EQ(IFM_BuildChangeServiceMsgBody(message, 7, &item), 0u);
    IFM_BuildProgress(message, 4);
    const Bytes expected{0, 32, 0, 3, 1, 2, 3, 4, 0,    0,    0, 9, 1, 4, 0, 0, 0, 0, 0, 0,  // head
                         0, 1,  1, 0, 0, 0, 0, 7, 0x04, 0x0A, 0, 0};
    EXPECT_EQ(All(message), expected);
}

}  // namespace

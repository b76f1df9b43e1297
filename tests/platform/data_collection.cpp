#include "component.h"
#include "dum_board.h"

namespace {

/// Reports a user as four bytes, or nothing when its number is 0.
uint32_t Encode(void *record, uint8_t *buffer, uint32_t size, uint32_t *length, ARP_COMP_CB *extra)
{
    EXPECT_NE(extra, nullptr);
    const uint32_t number = *static_cast<uint32_t *>(record);
    if (size < sizeof number) {
        return 3;
    }
    std::memcpy(buffer, &number, sizeof number);
    *length = number == 0 ? 0 : sizeof number;
    return 0;
}

TEST(DataCollection, CarriesRecordsBothWays)
{
    static std::vector<std::pair<uint32_t, size_t>> got;  // sender and length; 0 for control messages
    got.clear();
    constexpr uint32_t MANAGER = 0x1D6001, TYPE = 470;
    const DUM_CTRL_ROW control{
        18, [](ARP_COMP_CB *, uint32_t, const uint8_t *, const void *notNull, const DUM_CTRL_SENDER *sender) {
            EXPECT_NE(notNull, nullptr);
            got.emplace_back(sender->cid, 0);
        }};
    const DUM_DATA_ROW data{
        .dataType = 1,
        .componentType = TYPE,
        .encode = Encode,
        .decode1 = [](const uint8_t *, uint32_t length, void *, ARP_COMP_CB *, const DUM_DATA_SENDER *sender) {
            got.emplace_back(sender->cid, length);
            return 9u;
        }};
    Component component;
    component.Start();
    auto &users = component.Part<board::DataCollection>();
    uintptr_t collect;
    {
        board::Inside inside(component);
        collect = DumCollectLibInit(nullptr, 0, nullptr, 0, &data, 1, &control, 1, component.Context());
    }
    EXPECT_EQ(users.Receive(MANAGER, 1, {45, 0, 4}), 9u);
    EXPECT_EQ(users.Receive(MANAGER, 18, {3}), 0u);
    EXPECT_EQ(users.Receive(MANAGER, 7, {1}), board::DataCollection::NOT_TAKEN);
    EXPECT_EQ(got, (std::vector<std::pair<uint32_t, size_t>>{{MANAGER, 3}, {MANAGER, 0}}));

    board::Inside inside(component);
    auto *user = static_cast<uint32_t *>(DumCollectDataAlloc(collect, 1, sizeof(uint32_t)));
    *user = 7;
    EXPECT_EQ(DumCollectLibDataTrigger(collect, 1, user), 0u);
    EXPECT_EQ(DumCollectLibDataTriggerByPid(collect, 1, MANAGER, user, 2), 0u);
    users.room = 3;
    EXPECT_EQ(DumCollectLibDataTriggerByPid(collect, 1, MANAGER, user, 2), 3u);
    users.room = 4;
    *user = 0;
    EXPECT_EQ(DumCollectLibDataTriggerByPid(collect, 1, MANAGER, user, 2), 0u);
    DumCollectDataFree(collect, 1, user);
    DumCollectLibDeInit(collect);
    const auto sent = users.TakeSent();
    ASSERT_EQ(sent.size(), 2u);
    EXPECT_EQ(sent[0].destination, TYPE);
    EXPECT_EQ(sent[1].destination, MANAGER);
    EXPECT_EQ(sent[1].bytes, (board::Bytes{7, 0, 0, 0}));
}

}  // namespace

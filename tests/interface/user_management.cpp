// Hosts are reported to user management, which says who may stay.

#include "access/arp_bas_eum.h"
#include "frame/arp_bas_cache.h"
#include "frame/text.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "lab.h"

namespace {

using namespace lab;

constexpr uint32_t USERS = Device::Pid(ARP_COMP_TYPE_EUM);

// The values of the first field of an item, both in reports and in answers.
constexpr uint16_t ASSOCIATE = 1, DEASSOCIATE = 2;

struct Item {
    uint16_t notify;
    std::string ip;
    // Lets EXPECT_EQ compare whole lists, so the order of the items counts as well.
    bool operator==(const Item &) const = default;
};

// Makes a failed comparison readable. Any value but 1 is printed as "deassociate".
std::ostream &operator<<(std::ostream &out, const Item &item)
{
    return out << (item.notify == 1 ? "associate " : "deassociate ") << item.ip;
}

class UserManagement : public testing::Test {
protected:
    UserManagement()
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            // The same cache that the device uses towards user management. The tests put changes
            // into it and read from its table what is still unanswered.
            cache = ARP_CACHE_SearchOrCreateMsgCache(USERS, ARP_TO_EUM, ctx);
            return 0;
        });
        device.Peer(USERS).TakeSent();
    }

    // Puts one change straight into the cache, without any frame. Every host gets the same
    // hardware address, so changes differ in address and operation alone.
    void Change(const std::string &ip, uint8_t operation)
    {
        const ARP_BUFF_TBL change = {.IfIndex = port.ifIndex,
                                     .IpAddr = Ip(ip),
                                     .operation = operation,
                                     .ArpType = ARP_TBL_TYPE_DYNAMIC,
                                     .receivers = ARP_TO_EUM,
                                     .MacAddr = Mac("02:00:00:00:00:07")};
        device.Run([&](ARP_COMP_CB *ctx) { return ARP_TBL_CACHE_StoreNodeBuff(&change, 1, cache, ctx); });
    }

    /// The items that arrived since the last look, and the transaction of the last message.
    std::vector<Item> Reported()
    {
        Device::Pass(0ms);
        std::vector<Item> items;
        for (const board::Message &message : device.Peer(USERS).TakeSent()) {
            WireReader read(message.bytes.data(), message.bytes.size());
            // The first field must give the true length of the message.
            EXPECT_EQ(read.U16(0), message.bytes.size());
            transaction = read.U32(4);
            // Items start at offset 12. In each, the operation stands at 0 and the address at 4.
            // If no message came, transaction keeps its earlier value.
            for (WireItems item(read.From(12)); item.Next();) {
                items.push_back({item.value.U16(0), ARP_IpText(item.value.U32(4)).text});
            }
        }
        return items;
    }

    void Hear(const std::string &ip, uint16_t notify, bool passed, uint32_t of, bool isAnswer)
    {
        // The 28 is the size of what follows it: 2 + 2 + 4 + 4 + 4 + 4 + 4 + 2 + 2 bytes. The
        // verdict stands at offset 24 of that part.
        const Wire item = Wire()
                              .U16(14)
                              .U16(28)
                              .U16(notify)
                              .U16(0)
                              .U32(Ip(ip))
                              .U32(0)
                              .U32(0)
                              .U32(port.ifIndex)
                              .U32(0)
                              .U16(passed)
                              .U16(0);
        device.Run([&](ARP_COMP_CB *ctx) {
            // The item goes straight to the parser, so transaction and kind, which are arguments
            // here, can be chosen freely.
            return ARP_QinQ_ParseUserData(cache, WireReader(item.data(), item.size()), 0, of, isAnswer, ctx);
        });
        Device::Pass(0ms);
    }

    void Answer(const std::string &ip, bool passed, uint32_t of, uint16_t notify = ASSOCIATE)
    {
        Hear(ip, notify, passed, of, true);
    }

    // Members are set up in this order: the port needs the device, and the constructor's body,
    // which fills cache, runs after both.
    Device device{{.partners = {ARP_COMP_TYPE_EUM}}};
    Port port = device.AddInterface();
    ARP_MSG_CACHE *cache = nullptr;
    uint32_t transaction = 0;
};

TEST_F(UserManagement, HearsOfEachHostUntilItAnswers)
{
    using Items = std::vector<Item>;
    Change("192.0.2.7", ARP_BUFF_ADD);
    Change("192.0.2.8", ARP_BUFF_ADD);
    EXPECT_EQ(Reported(), (Items{{1, "192.0.2.7"}, {1, "192.0.2.8"}}));
    const uint32_t first = transaction;
    Answer("192.0.2.8", true, first);
    EXPECT_EQ(cache->table.count, 1u);

    Change("192.0.2.9", ARP_BUFF_ADD);  // not held up by the answer that is missing
    EXPECT_EQ(Reported(), (Items{{1, "192.0.2.9"}}));
    Answer("192.0.2.9", true, transaction);

    Change("192.0.2.7", ARP_BUFF_DELETE);
    Change("192.0.2.7", ARP_BUFF_ADD);  // another host came under its address
    // The two changes must not cancel out or merge, and the old host must be signed off before the
    // new one is signed on.
    EXPECT_EQ(Reported(), (Items{{2, "192.0.2.7"}, {1, "192.0.2.7"}}));
    // This answers the first report of the address, which was about the host before. It must not
    // confirm the new one.
    Answer("192.0.2.7", true, first);
    EXPECT_EQ(cache->table.count, 1u);
    // Without a valid answer both items are sent again, under the transaction that the next
    // answers use.
    device.Pass(6s);
    EXPECT_EQ(Reported(), (Items{{2, "192.0.2.7"}, {1, "192.0.2.7"}}));
    // The transaction is right, but the answer is to the sign-off, so the association goes on
    // waiting.
    Answer("192.0.2.7", true, transaction, DEASSOCIATE);  // of the host before
    EXPECT_EQ(cache->table.count, 1u);
    Answer("192.0.2.7", true, transaction);
    EXPECT_EQ(cache->table.count, 0u);
    device.ExpectCleanEnd();
}

TEST_F(UserManagement, SendsHostsAway)
{
    using Items = std::vector<Item>;
    device.Run([&](ARP_COMP_CB *ctx) {
        // Sets directly what makes answers decide over hosts: the state towards user management
        // and the flag of the interface. The assignment is returned just to give Run a value.
        ctx->eum->ucAuthState = ARP_EUM_IN_STEP;
        return ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx)->AuthFlag = ARP_IF_AUTH_HOSTS;
    });
    // A host is learnt from its own request and must be reported at once. This leaves its
    // transaction ready for the answer.
    const auto learn = [&](const std::string &ip, const std::string &mac) {
        port.Receive(Request({ip, mac}, "192.0.2.1"));
        EXPECT_EQ(Reported(), (Items{{ASSOCIATE, ip}}));
    };
    learn("192.0.2.7", "02:00:00:00:00:07");
    Answer("192.0.2.7", false, transaction);
    EXPECT_FALSE(device.Entry("192.0.2.7"));
    learn("192.0.2.8", "02:00:00:00:00:08");
    Answer("192.0.2.8", true, transaction);
    EXPECT_TRUE(device.Entry("192.0.2.8"));
    // No report is being answered here, hence transaction 0 and no answer flag. The host has to go
    // all the same.
    Hear("192.0.2.8", DEASSOCIATE, false, 0, false);  // on its own account
    EXPECT_FALSE(device.Entry("192.0.2.8"));
    device.Pass(10s);
    EXPECT_EQ(Reported(), Items{});  // it knows
    device.ExpectCleanEnd();
}

TEST_F(UserManagement, TakesManyHostsInFewFullMessages)
{
    constexpr uint32_t HOSTS = 5000;
    for (uint32_t i = 0; i < HOSTS; i++) {
        Change(ARP_IpText(0x0A000000 + i).text, ARP_BUFF_ADD);
    }
    EXPECT_EQ(Reported().size(), HOSTS);
    EXPECT_LE(cache->SndSuccCnt, 15u);
    device.ExpectCleanEnd();
}

}  // namespace

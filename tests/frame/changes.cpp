/*
 * Follows changes of the ARP table from the component to those who must hear of them.
 * ARP_BUFFER_WriteTbl decides who is told and collects records in the context's buffer,
 * ARP_BUFFER_Flush carries them on into one cache per destination, and the tests look at the
 * buffer or at the nodes that wait in the caches. Two tests skip the buffer and store straight
 * into a cache, to see how changes merge and what a refusing destination causes. Work on the
 * component's own data goes through device.Run, which hands the step the context.
 */
#include "diagnostics/show_partners.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "statistics/arp_bas_log.h"

namespace {

using namespace std::chrono_literals;

// The same id names the cache, the peer and the destination of ARP_CACHE_FlowCtrlMalloc, so the
// flow control test looks at the very cache whose destination refuses.
constexpr uint32_t SUBSCRIBER = lab::Device::Pid(ARP_COMP_TYPE_FES);

// The members depend on their order: port comes from device, and ifnet is found by the index of
// port. The test framework builds a new fixture for every test, so flags set on ifnet and caches
// left behind don't reach the next test.
class Changes : public testing::Test {
protected:
    lab::Device device{{.partners = {ARP_COMP_TYPE_FES, ARP_COMP_TYPE_EUM}}};
    lab::Port port = device.AddInterface({.address = "192.0.2.1/24", .mac = "02:00:00:00:00:01"});
    // Dereferenced without a check, so the interface has to be known to the component as soon as
    // AddInterface returns. The reference points into the component's own data, so a test can set
    // flags on it directly.
    ARP_IFNET &ifnet = *device.Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx); });

    /// The cache of a consumer that takes entries.
    ARP_MSG_CACHE &Cache(uint8_t type, uint32_t pid = SUBSCRIBER)
    {
        // The caller gets a reference to the component's own cache, which ends with
        // ARP_CACHE_DeleteMsgCache or when the destination leaves.
        ARP_MSG_CACHE *cache =
            device.Run([&](ARP_COMP_CB *ctx) { return ARP_CACHE_SearchOrCreateMsgCache(pid, type, ctx); });
        cache->TblType = ARP_CACHE_ARP;
        return *cache;
    }

    ARP_TBL_ENTRY Host(uint32_t ipAddr = 0xC0000207) const
    {
        return {.key = {.IpAddr = ipAddr, .ArpType = ARP_TBL_TYPE_DYNAMIC},
                .IfIndex = port.ifIndex,
                .MacAddr = {{2, 0, 0, 0, 0, 7}},
                .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED};
    }
};

TEST_F(Changes, ReachOnlyThoseWhoTakeThem)
{
    constexpr uint8_t TABLES_AND_USERS = ARP_TO_ALL & ~ARP_TO_VSTM, NOBODY = 0;
    const auto collect = [](ARP_TBL_ENTRY &, ARP_IFNET &ifnet) {
        ifnet.IfPhyType = ARP_IF_VBDIF;
        ifnet.CollectHostFlag = 1;
    };
    // A row starts from a resolved dynamic host on a plain interface; set changes what matters for
    // it, and told is the exact mask of receivers that the record must carry.
    struct Case {
        const char *what;
        void (*set)(ARP_TBL_ENTRY &entry, ARP_IFNET &ifnet);
        uint32_t change;
        uint8_t told;
    };
    // An add reaches user management only with ARP_IF_AUTH_HOSTS, and ARP_TO_VSTM only on a VBDIF
    // with CollectHostFlag. A delete doesn't depend on those two flags: with both at 0 it still
    // goes to TABLES_AND_USERS on an ordinary interface and to ARP_TO_ALL on a VBDIF.
    // FlushFilterFlag takes receivers away from that result.
    const Case cases[] = {
        {"a host on an ordinary interface", [](auto &, auto &) {}, ARP_CHANGE_ADD, ARP_TO_TABLES},
        {"its end", [](auto &, auto &) {}, ARP_CHANGE_DELETE, TABLES_AND_USERS},
        {"a host in the care of user management", [](auto &, auto &ifnet) { ifnet.AuthFlag = ARP_IF_AUTH_HOSTS; },
         ARP_CHANGE_ADD, TABLES_AND_USERS},
        {"a host of a bridge domain that publishes hosts", collect, ARP_CHANGE_ADD, ARP_TO_TABLES | ARP_TO_VSTM},
        {"a host of one that doesn't", [](auto &, auto &ifnet) { ifnet.IfPhyType = ARP_IF_VBDIF; }, ARP_CHANGE_ADD,
         ARP_TO_TABLES},
        {"its withdrawal", [](auto &, auto &ifnet) { ifnet.IfPhyType = ARP_IF_VBDIF; }, ARP_CHANGE_DELETE, ARP_TO_ALL},
        {"a redirect entry",
         [](auto &entry, auto &ifnet) {
             // The same interface type as in the row before, where a delete reaches ARP_TO_ALL.
             // The redirect type alone takes ARP_TO_VSTM out of the mask.
             ifnet.IfPhyType = ARP_IF_VBDIF;
             entry.key.ArpType = ARP_TBL_TYPE_RD;
         },
         ARP_CHANGE_DELETE, TABLES_AND_USERS},
        {"an own address", [](auto &entry, auto &) { entry.key.ArpType = ARP_TBL_TYPE_IF; }, ARP_CHANGE_ADD,
         ARP_TO_TELEMETRY},
        {"an entry kept from user management", [](auto &entry, auto &) { entry.FlushFilterFlag = ARP_TO_EUM; },
         ARP_CHANGE_ADD, ARP_TO_TABLES},
        {"an entry kept from all", [](auto &entry, auto &) { entry.FlushFilterFlag = ARP_TO_ALL; }, ARP_CHANGE_ADD,
         NOBODY},
        {"an incomplete entry", [](auto &entry, auto &) { entry.ArpStatusFlag = ARP_TBL_STATUS_FAKE; },
         ARP_CHANGE_DELETE, NOBODY},
        {"an invalid static entry", [](auto &entry, auto &) { entry.TblControlFlag = ARP_TBL_CONTROL_INVALID; },
         ARP_CHANGE_ADD, NOBODY},
        {"the end of a static entry", [](auto &entry, auto &) { entry.TblControlFlag = ARP_TBL_CONTROL_INVALID; },
         ARP_CHANGE_DELETE, TABLES_AND_USERS},
    };
    for (const Case &row : cases) {
        // All rows share ifnet, so the flags of the row before must go first. Otherwise the VBDIF
        // type of one row would add ARP_TO_VSTM to later deletes.
        ifnet.IfPhyType = 1;
        ifnet.CollectHostFlag = 0;
        ifnet.AuthFlag = 0;
        ARP_TBL_ENTRY entry = Host();
        row.set(entry, ifnet);
        device.Run([&](ARP_COMP_CB *ctx) {
            // No interface is passed, although the expected mask depends on its flags. It has to
            // be found through the IfIndex of the entry.
            ARP_BUFFER_WriteTbl(&entry, row.change, ARP_TO_ALL, nullptr, ctx);
            // A change for nobody must leave the buffer empty. Then record[0] is no result of this
            // row, and 0 stands for its mask.
            EXPECT_EQ(ctx->buffer->count ? ctx->buffer->record[0].receivers : 0, row.told) << row.what;
            // Drops the record without a flush, so that the next row finds its own one at index 0
            // again and no cache is involved.
            ctx->buffer->count = 0;
        });
    }
}

TEST_F(Changes, OfOneMessageAllArriveInTheirOrder)
{
    ARP_MSG_CACHE &cache = Cache(ARP_TO_FES);
    // More than two full buffers, so records have to move on to the cache while the loop still
    // writes, and the order must survive these handovers as well as the final flush.
    constexpr uint32_t HOSTS = 2 * ARP_BUFFER_SIZE + 50;
    device.Run([&](ARP_COMP_CB *ctx) {
        for (uint32_t i = 0; i < HOSTS; i++) {
            // Addresses fall from HOSTS to 1. A send list sorted by address would therefore differ
            // from one in order of arrival.
            ARP_TBL_ENTRY entry = Host(HOSTS - i);
            ARP_BUFFER_WriteTbl(&entry, ARP_CHANGE_ADD, ARP_TO_TABLES, &ifnet, ctx);
        }
        // The address written first is deleted last. Its node must not keep its place at the front
        // with the new operation, since the delete would then overtake changes that were made
        // before it.
        ARP_TBL_ENTRY first = Host(HOSTS);
        ARP_BUFFER_WriteTbl(&first, ARP_CHANGE_DELETE, ARP_TO_TABLES, &ifnet, ctx);
        // Moves the rest that didn't fill a buffer; without it the delete could still be missing
        // from the cache.
        ARP_BUFFER_Flush(ctx);
    });
    std::vector<uint32_t> waiting;
    for (const ARP_TBL_CACHE_NODE &node : ARP_LIST_Each<&ARP_TBL_CACHE_NODE::sendLink>(cache.sendList)) {
        waiting.push_back(node.record.IpAddr);
        EXPECT_EQ(node.record.operation, node.record.IpAddr == HOSTS ? ARP_BUFF_DELETE : ARP_BUFF_ADD);
    }
    std::vector<uint32_t> expected;
    // Yields HOSTS - 1 down to 1. HOSTS follows at the end, once, because its delete took the
    // place of the waiting add.
    for (uint32_t i = 1; i < HOSTS; i++) {
        expected.push_back(HOSTS - i);
    }
    expected.push_back(HOSTS);
    EXPECT_EQ(waiting, expected);
}

TEST_F(Changes, OfAnEntryThatWaitsForTheTableJobLeaveWithIt)
{
    ARP_MSG_CACHE &forwarding = Cache(ARP_TO_FES), &users = Cache(ARP_TO_EUM, lab::Device::Pid(ARP_COMP_TYPE_EUM));
    ARP_TBL_ENTRY entry = Host();
    device.Run([&](ARP_COMP_CB *ctx) {
        // Being linked here is what marks the entry as waiting for the table job. The add for
        // ARP_TO_FES is then held back at the flush, while the later delete for ARP_TO_EUM doesn't
        // wait.
        ARP_LIST_Add(ctx->table->waitList, entry.waitLink);
        ARP_BUFFER_WriteTbl(&entry, ARP_CHANGE_ADD, ARP_TO_FES | ARP_TO_EUM, &ifnet, ctx);
        ARP_BUFFER_WriteTbl(&entry, ARP_CHANGE_DELETE, ARP_TO_EUM, &ifnet, ctx);  // the others still wait
        ARP_BUFFER_Flush(ctx);
        EXPECT_EQ(forwarding.table.count, 0u);
        EXPECT_EQ(users.table.count, 1u);
        // The cache has no node yet, but a change held back in the wait list counts as work for
        // this destination, so the answer is still "not empty".
        EXPECT_EQ(ARP_TBL_CACHE_IsCacheEmpty(SUBSCRIBER, ctx), 0u);

        // Neither the flush nor the question above may take the entry off the list; that is left
        // to whoever runs the table job, here the test.
        EXPECT_TRUE(entry.waitLink.Linked());
        ARP_LIST_Remove(ctx->table->waitList, entry.waitLink);
        EXPECT_EQ(ARP_TBL_CACHE_IsCacheEmpty(SUBSCRIBER, ctx), 1u);
        // Hands over what was held back, read from the entry itself. The forwarding cache gets its
        // first node, and the users still have one, because both changes concern the same address
        // on the same interface.
        ARP_TBL_CACHE_DispatchToSendCache(&entry, ctx);
    });
    EXPECT_EQ(forwarding.table.count, 1u);
    EXPECT_EQ(users.table.count, 1u);
}

TEST_F(Changes, OfOneEntryBecomeOneThatSaysItAll)
{
    constexpr ARP_MAC OWN = {{2, 0, 0, 0, 0, 1}};
    ifnet.MacAddr = OWN;
    // The defaults describe an ordinary host, so a case names only what differs from it.
    struct Step {
        uint8_t operation;
        uint8_t type = ARP_TBL_TYPE_DYNAMIC;
        ARP_MAC mac = {{2, 0, 0, 0, 0, 7}};
    };
    struct Case {
        const char *what;
        std::vector<Step> steps;
        uint8_t forTables, forHosts;  // what waits in the end
    };
    // Caches for tables end with the last operation: delete, add, add leaves an add. Caches for
    // hosts turn an add that follows a delete or a redirect into a modify, and an add with the
    // interface's own MAC into a delete.
    const Case cases[] = {
        {"came and went", {{ARP_BUFF_ADD}, {ARP_BUFF_DELETE}}, ARP_BUFF_DELETE, ARP_BUFF_DELETE},
        {"went and came", {{ARP_BUFF_DELETE}, {ARP_BUFF_ADD}, {ARP_BUFF_ADD}}, ARP_BUFF_ADD, ARP_BUFF_MODIFY},
        {"a redirect became a host", {{ARP_BUFF_ADD, ARP_TBL_TYPE_RD}, {ARP_BUFF_ADD}}, ARP_BUFF_ADD, ARP_BUFF_MODIFY},
        {"a host with the interface's own MAC",
         {{ARP_BUFF_ADD, ARP_TBL_TYPE_DYNAMIC, OWN}},
         ARP_BUFF_ADD,
         ARP_BUFF_DELETE},
    };
    for (const Case &row : cases) {
        for (const uint8_t type : {ARP_TO_STANDBY, ARP_TO_FES, ARP_TO_TELEMETRY, ARP_TO_EUM, ARP_TO_VSTM}) {
            ARP_MSG_CACHE &cache = Cache(type);
            device.Run([&](ARP_COMP_CB *ctx) {
                for (const Step &step : row.steps) {
                    const ARP_BUFF_TBL change = {.IfIndex = port.ifIndex,
                                                 .IpAddr = 7,
                                                 .operation = step.operation,
                                                 .ArpType = step.type,
                                                 .receivers = ARP_TO_ALL,
                                                 .MacAddr = step.mac};
                    // Stored one at a time, so each step meets the node that the step before left
                    // waiting.
                    ARP_TBL_CACHE_StoreNodeBuff(&change, 1, &cache, ctx);
                }
                // Interface and address are enough to find the node. Type and MAC stay zero here,
                // which is why a redirect and a host with the same address share one node.
                const ARP_BUFF_TBL key = {.IfIndex = port.ifIndex, .IpAddr = 7};
                const ARP_TBL_CACHE_NODE *node = ARP_TBL_CACHE_LookupNode(&key, &cache, ctx);
                const bool holdsHosts = type == ARP_TO_EUM || type == ARP_TO_VSTM;
                ASSERT_TRUE(node);
                EXPECT_EQ(cache.table.count, 1u);
                EXPECT_EQ(node->record.operation, holdsHosts ? row.forHosts : row.forTables)
                    << row.what << ", " << +type;
                // The next row uses the same ids and types again; with the cache still there its
                // steps would merge with this row's node. The reference is dead from here on.
                ARP_CACHE_DeleteMsgCache(&cache, ctx);
            });
        }
    }
}

TEST_F(Changes, WaitWhileTheirDestinationRefusesMessages)
{
    // Tells whether a message for the destination is granted at the moment. It is freed at once,
    // so asking sends nothing.
    const auto ask = [&] {
        return device.Run([](ARP_COMP_CB *ctx) {
            ZEL_MSG *message = ARP_CACHE_FlowCtrlMalloc(ctx->CompPid, SUBSCRIBER, 100, ctx);
            if (message) {
                DMS_MsgFree(message);
            }
            return message != nullptr;
        });
    };
    ARP_MSG_CACHE &cache = Cache(ARP_TO_FES);
    const ARP_BUFF_TBL change = {.IpAddr = 7, .operation = ARP_BUFF_ADD, .receivers = ARP_TO_FES};
    device.Run([&](ARP_COMP_CB *ctx) { ARP_TBL_CACHE_StoreNodeBuff(&change, 1, &cache, ctx); });
    board::Run();

    device.Peer(SUBSCRIBER).SetFlowControl(true);
    EXPECT_FALSE(ask());
    // A second refusal three seconds later must not restart the timer, which still counts from the
    // first one.
    device.Pass(3s);
    EXPECT_FALSE(ask());
    EXPECT_EQ(cache.FlowCtrlFlag, 1);
    // Both refusals are counted, but the log gets one record for the whole period of refusal.
    EXPECT_EQ(cache.FlowCtrlCnt, 2u);
    EXPECT_EQ(device.Context()->log->flowCtrls.count, 1u);

    // Five seconds after the first refusal the job comes back to the cache, also without a release.
    uint32_t jobs = 0;
    device.AtMessage([&](const ZEL_MSG *message) { jobs += DMS_ZEL_MSG_GET_SUB_INTF(message) == ARP_SUBINTF_JOB; });
    // Now four seconds after the first refusal, one too early for the job. The next second
    // completes the five.
    device.Pass(1s);
    EXPECT_EQ(jobs, 0u);
    device.Pass(1s);
    EXPECT_EQ(jobs, 1u);
    // The timer has ended and isn't armed again by the job itself; another refusal has to do that.
    EXPECT_EQ(cache.retryTimer, 0u);

    device.Peer(SUBSCRIBER).SetFlowControl(false);
    // The release has to be processed before the flag falls and messages are granted again.
    board::Run();
    EXPECT_EQ(cache.FlowCtrlFlag, 0);
    EXPECT_TRUE(ask());

    device.Peer(SUBSCRIBER).SetFlowControl(true);
    EXPECT_FALSE(ask());
    device.ExpectCleanEnd();  // with a change waiting and the timer running
}

TEST_F(Changes, OfADestinationThatLeavesAreForgotten)
{
    constexpr uint32_t USERS = lab::Device::Pid(ARP_COMP_TYPE_EUM);
    ARP_TBL_ENTRY entry = Host();
    Cache(ARP_TO_EUM, USERS);
    // Without this flag an add isn't meant for user management, and no change would be waiting
    // when the destination leaves.
    ifnet.AuthFlag = ARP_IF_AUTH_HOSTS;
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_BUFFER_WriteTbl(&entry, ARP_CHANGE_ADD, ARP_TO_ALL, &ifnet, ctx);
        ARP_BUFFER_Flush(ctx);
        EXPECT_EQ(ARP_TBL_CACHE_IsCacheEmpty(USERS, ctx), 0u);
    });
    device.Peer(USERS).Leave();
    device.Pass(10s);  // beyond the time it had to answer
    // The cache itself has to be gone, not just emptied, together with the change that waited in
    // it.
    device.Run([&](ARP_COMP_CB *ctx) { EXPECT_EQ(ARP_CACHE_LookupMsgCache(USERS, ctx), nullptr); });
}

TEST_F(Changes, AreShownByTheirDestinations)
{
    // Decimal 26 appears as 0x1a on the page. The count of 3 makes one counter differ from its
    // zero neighbours, so a value printed under the wrong label would show.
    Cache(ARP_TO_STANDBY, 26).FlowCtrlCnt = 3;
    Cache(ARP_TO_FES, 27);
    const std::vector<std::string> pages = device.Show(ARP_MNT_GetMsgCache);
    // One page for each of the two caches and an empty one that ends the full listing.
    ASSERT_EQ(pages.size(), 3u);
    EXPECT_EQ(pages[0],
              "  DstPid         = 0x1a \r\n  FlowCtrlFlag   = 0 \r\n  MsgCacheType   = 1 \r\n"
              "  TblType        = 1 \r\n  TransNo        = 0 \r\n  FlowCtrlCnt    = 3 \r\n"
              "  ReFlowCtrlCnt  = 0 \r\n  SndSuccCnt     = 0 \r\n  SndFailCnt     = 0 \r\n"
              "  TblNodesCnt    = 0 \r\n  TnlNodesCnt    = 0 \r\n  GMacNodesCnt   = 0 \r\n"
              "  stSessionTree  = 0 \r\n  \r\n");
    EXPECT_EQ(pages[2], "");
    // The argument is read as decimal, although the page prints the id in hex. Asking for one
    // destination gives its page alone, without the empty one at the end.
    EXPECT_EQ(device.Show(ARP_MNT_GetMsgCache, {"27"}), std::vector{pages[1]});
    EXPECT_EQ(device.Show(ARP_MNT_GetMsgCache, {"28"}),
              std::vector<std::string>{"Info: The msg-cashe does not exist.\r\n\r\n"});
}

}  // namespace

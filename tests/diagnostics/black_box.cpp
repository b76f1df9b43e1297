/*
 * Checks the journals in which a component keeps records per pid: how much a journal holds, which
 * records give way, how a record is withdrawn and how the display words its bytes. The tests share
 * one path: they empty JOURNAL on a new device, add records through AddText or AddBBoxNode, and
 * read them back through Pages or from the journal's counters. Emptying comes first, because
 * records left from the start would upset the counts.
 */
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/show_black_box.h"
#include "host/interface_manager.h"
#include "lab.h"

namespace {

using namespace lab;

using host::Wire;

constexpr uint32_t JOURNAL = ARP_BB_TLMT_PID;  // nobody else writes into it here after the start

/// The display of a journal, page by page as an operator turns it.
std::vector<std::string> Pages(uint32_t pid, ARP_COMP_CB *ctx)
{
    std::vector<std::string> pages;
    const ARP_BB_PID_NODE *journal = ARP_MNT_BB_LookupPidNode(pid, ctx);
    // The number of pages collected so far is also the number of the page wanted next. A turn
    // walks the journal from the front with counter at zero, and counter carries the count from
    // record to record until GetBBox returns 0 for that page. One record can therefore give two
    // pages, or none. A turn that finds nothing ends the loop, and a pid without a journal gives
    // an empty list.
    for (bool found = journal; found;) {
        char text[2048];
        ARP_TextWriter page(text, sizeof text);
        uint32_t counter = 0;
        found = false;
        for (const ARP_BBOX_NODE &record : ARP_LIST_Each<&ARP_BBOX_NODE::link>(journal->records)) {
            if (ARP_MNT_BB_GetBBox(page, pages.size(), &counter, &record) == 0) {
                found = true;
                pages.push_back(std::string(text).substr(21));  // without its time, or the indent in its place
                break;
            }
        }
    }
    return pages;
}

TEST(BlackBox, KeepsTheNewestRecordsOfItsBudget)
{
    Device device;
    ARP_COMP_CB *ctx = device.Context();
    const board::Inside inside(device);
    ARP_MNT_BB_DeletePidNode(JOURNAL, ctx);
    for (int i = 0; i < 100'000; i++) {
        ASSERT_NE(ARP_MNT_BB_AddText(JOURNAL, ctx, "note %05d", i), 0u);
    }
    const auto pages = Pages(JOURNAL, ctx);
    // A record costs 28 bytes plus its text: "note 00000" has 10 characters and a closing zero, so
    // 11. The budget of 26688 bytes divided by 39 gives 684 whole records, which are the notes
    // 99316 to 99999.
    ASSERT_EQ(pages.size(), 26688u / (28 + 11));
    EXPECT_EQ(pages.back(), "note 99999.\r\n");
    EXPECT_EQ(pages.front(), "note " + std::to_string(100'000 - pages.size()) + ".\r\n");
}

TEST(BlackBox, RefusesWhatNeverFitsAndMakesRoomForWhatDoes)
{
    Device device;
    ARP_COMP_CB *ctx = device.Context();
    const board::Inside inside(device);
    ARP_MNT_BB_DeletePidNode(JOURNAL, ctx);
    const std::vector<uint8_t> data(60'000);
    const auto add = [&](uint32_t length) {
        return ARP_MNT_BB_AddBBoxNode(ARP_BB_ACK_SEND, JOURNAL, data.data(), length, nullptr, 0, ctx) != 0;
    };
    const auto records = [&] { return ARP_MNT_BB_LookupPidNode(JOURNAL, ctx)->records.count; };

    EXPECT_TRUE(add(100) && add(100));
    // With the 28 bytes of the record this makes 26689, one more than the budget. The refusal must
    // come before older records are dropped, so both earlier ones remain.
    EXPECT_FALSE(add(26'661));
    EXPECT_EQ(records(), 2u);
    EXPECT_TRUE(add(26'660));  // takes the whole journal
    EXPECT_EQ(records(), 1u);

    ARP_MNT_BB_SetMode(ARP_BB_BIG, ctx);
    EXPECT_TRUE(add(60'000) && add(100));
    EXPECT_EQ(records(), 3u);
    // A smaller mode does not trim by itself. At the next add the oldest records go until the rest
    // fits: first the one of 26660 bytes, then the one of 60000, which alone is over the budget.
    // The two of 100 bytes stay.
    ARP_MNT_BB_SetMode(ARP_BB_DEFAULT, ctx);
    EXPECT_EQ(records(), 3u);
    EXPECT_TRUE(add(100));  // now the journal shrinks to its new budget
    EXPECT_EQ(records(), 2u);

    // An unknown pid gets no journal and the index 0, whereas JOURNAL gets a new one at the first
    // add after its deletion. Disabling the black box also drops the journals that exist.
    EXPECT_EQ(ARP_MNT_BB_AddText(0x12345, ctx, "from a stranger"), 0u);
    ARP_MNT_BB_SetMode(ARP_BB_DISABLE, ctx);
    EXPECT_FALSE(add(1));
    EXPECT_EQ(ctx->blackBox->pids.count, 0u);
}

TEST(BlackBox, WithdrawsARecordOnlyWhileItIsThere)
{
    Device device;
    ARP_COMP_CB *ctx = device.Context();
    const board::Inside inside(device);
    ARP_MNT_BB_DeletePidNode(JOURNAL, ctx);
    const uint32_t forgotten = ARP_MNT_BB_AddText(JOURNAL, ctx, "sends");
    // A text of 5 characters takes 28 + 6 = 34 bytes, so the journal holds 784 such records and
    // 2000 of them push out the first. Its index must then match nothing, even if a new record of
    // the same size lies at the old place.
    for (int i = 0; i < 2'000; i++) {
        ARP_MNT_BB_AddText(JOURNAL, ctx, "%05d", i);  // its memory is used again
    }
    const uint32_t last = ARP_MNT_BB_AddText(JOURNAL, ctx, "sends");
    // The pointer stays usable below because a withdrawal removes a record and not the journal's
    // node.
    const ARP_BB_PID_NODE *journal = ARP_MNT_BB_LookupPidNode(JOURNAL, ctx);
    const uint32_t count = journal->records.count, bytes = journal->BuffSize;

    ARP_MNT_BB_DelBBoxNode(JOURNAL, forgotten, ctx);
    EXPECT_EQ(journal->records.count, count);
    ARP_MNT_BB_DelBBoxNode(JOURNAL, last, ctx);
    ARP_MNT_BB_DelBBoxNode(JOURNAL, last, ctx);
    EXPECT_EQ(journal->records.count, count - 1);
    EXPECT_EQ(journal->BuffSize, bytes - 28 - 6);
    EXPECT_EQ(Pages(JOURNAL, ctx).back(), "01999.\r\n");
}

TEST(BlackBox, ShowsWhatPeersSentWhateverTheirLengths)
{
    const std::string indent(21, ' ');
    const board::Bytes mac{2, 0, 0, 0, 0, 7};
    // The second number of a packet counts the bytes after its first four: 60 for added, which is
    // 64 long, 32 for removed and 88 for request. A field added here has to raise that number too.
    Wire added, removed, request;  // a user, the user, and a packet that an application asks for
    added.U16(4).U16(60).U32(1).Raw(mac).U16(1).U32(7).U16(10).U16(20).U16(30).U16(0).U32(3).U32(0xA000007);
    added.U32(0xA000001).U32(0).U32(0xA000002).U32(0).U32(0).U32(0).U32(0);
    removed.U16(5).U16(32).U32(1).U32(0xA000007).Raw(mac).U16(1).U32(7).U16(10).U16(20).U16(30).U16(0).U32(3);
    request.U16(9).U16(88).U32(0x11).U32(0x12).U8(13).U8(0).U16(0).U32(1).U32(2).U32(3).U32(4).U32(5).U32(6);
    request.Raw(mac).Raw(mac).U16(7).U16(8).U32(9).U16(10).U16(11).U32(12);
    request.Raw(board::Bytes(20, 0xAB)).U16(0).U16(14);
    // The pipe event holds its numbers low byte first, the messages of peers high byte first.
    // Lengths may be false: one item claims 0xFFFF bytes with none behind it, and the notice
    // announces three extensions but brings two, the last without its 4 bytes. The display then
    // shows 0 for the value that is absent.
    const struct {
        const char *what;
        uint32_t event;
        std::vector<uint8_t> data;
        std::vector<std::string> pages;
    } cases[] = {
        {"numbers as they were stored",
         ARP_BB_PIPE_OPEN_RSP,
         {7, 0, 0, 0, 1, 0, 0, 0},
         {"Receive pipe open respond. pipeId = 7, result = 1.\r\n"}},
        {"an event without a text", 40, {}, {}},
        {"two interfaces of a registration",
         ARP_BB_EUM_RECEIVE,
         {0, 36, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 8, 0, 0, 0, 0, 0, 0, 0, 5, 0, 1, 0, 8, 0, 0, 0, 0, 0, 0, 0, 6},
         {"Receive eum msg. [MsgType: ifservice 1(1:reg, 2:unreg)]\r\n" + indent + "If=5 \r\n", "If=6 \r\n"}},
        {"an item that claims more than there is",
         ARP_BB_EUM_RECEIVE,
         {0, 16, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0xFF, 0xFF},
         {"Receive eum msg. [MsgType: ifservice 1(1:reg, 2:unreg)]\r\n" + indent + "If=0 \r\n"}},
        {"users that came and went",
         ARP_BB_EUM_RECEIVE,
         Wire().U16(0).U8(0).U8(4).U32(0).U32(0).Raw(added).Raw(removed),
         {"Receive eum msg. MsgType: pushdata 4(4:batch, 7:real)\r\n" + indent +
              "opcode=4 (4:add, 5:del), Type=1 (0:static, 1:dyn), Mac=0200-0000-0007, Vs=1, HostIf=7\r\n"
              "Pevid=10, Cevid=20, MapVid=30, Vrf=3, HostIp=0xa000007GwIP=0xa000001, GwIP=0xa000002, \r\n",
          "opcode=5 (4:add, 5:del), Type=1 (0:static, 1:dyn), Mac=0200-0000-0007, Vs=1, HostIf=7\r\n" + indent +
              "Pevid=10, Cevid=20, MapVid=30, Vrf=3, HostIp=0xa000007\r\n"}},
        {"a request of an application, and who asked in our own byte order",
         ARP_BB_PKT_SRV_REQUEST,
         Wire().Raw(request).Raw({1, 0, 0, 0, 2, 0, 0, 0, 3, 0, 0, 0}),
         {"Receive packet service request. \r\n" + indent + "InstanceId=3, SequenceNo=2\r\n" + indent +
          "SrvType=0x11, AttFlag=0x12, PktType=13, Vs=1,Vrf=2, If=3, BridgeID=4 \r\n" + indent +
          "SrcIp=0x5, DstIp=0x6, SrcMac=0200-0000-0007, DstMac=0200-0000-0007 \r\n" + indent +
          "CeVid=7, PeVid=8, PrunePort=9, SendTimes=10, ExpireTime=11, Result=12 \r\n" + indent + "ExtendInfo=" +
          "ab ab ab ab ab ab ab ab ab ab ab ab ab ab ab ab ab ab ab ab \r\n" + indent + "appendTlvLen=14\r\n"}},
        {"a notice with an extension and a cut one",
         ARP_BB_EUM_RECEIVE,
         {0, 56, 0, 8, 0, 0, 0, 9, 0, 0, 0, 0, 0, 14, 0, 40, 0, 1,  0, 2, 10, 0, 0, 1, 0, 0,  0, 3,
          0, 0,  0, 4, 0, 0, 0, 5, 0, 6, 0, 7, 0, 1,  0, 3,  0, 20, 0, 4, 0,  0, 0, 8, 0, 34, 0, 4},
         {"Receive eum msg. MsgType: notify qinq msg, TranNo=9, TLVType=14\r\n" + indent +
          "NotifyType=1 (1:Ass, 2:DeAss), IP=0xa000001, Vs=3, Vrf=4, If=5, Pevid=6, Cevid=7, opcode=2, Result=1 "
          "(1:pass), ExtTlvNum=3.\r\n" +
          indent + "ExtTlvType=20. \r\n" + indent + "ExtBDInfo: BdId=8. \r\n " + indent + "ExtTlvType=34. \r\n" +
          indent + "ExtIpUnnumInfo: IpUnnumFlag=0. \r\n "}},
    };
    for (const auto &test : cases) {
        Device device;
        ARP_COMP_CB *ctx = device.Context();
        const board::Inside inside(device);
        ARP_MNT_BB_DeletePidNode(JOURNAL, ctx);
        // The record is alone in the journal, so the pages compared are its own. The lists are
        // compared whole, and an extra page fails the case.
        ARP_MNT_BB_AddBBoxNode(test.event, JOURNAL, test.data.data(), test.data.size(), nullptr, 0, ctx);
        EXPECT_EQ(Pages(JOURNAL, ctx), test.pages) << test.what;
    }
}

}  // namespace

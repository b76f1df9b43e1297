/*
 * Tests how configuration, actions and queries travel between the board's management side and a
 * component's handlers. The Managed fixture registers its handlers while the component is
 * constructed; incoming messages go through QMB_Frame_MsgProc to Change or Query, which find the
 * fixture through board::Here() and keep or forward what they get. Configuration is also held in
 * management.database, from which it is replayed at the start and can be read with the CMF_DB
 * calls. One test bypasses the frame and answers raw messages itself.
 */
#include "cmf_board.h"
#include "component.h"
#include "management/setting_classes.h"
#include "qmb.h"

namespace {

constexpr uint32_t ENTRIES = 0x08592110, RESET = 0x08596200;

/// A component that registers handlers and keeps what they get.
struct Managed : testing::Test {
    QMB_FRAME frame{};
    QMB_SMP smp{};
    std::vector<std::pair<board::Record, bool>> handled;  // record, and whether a message came with it
    std::function<uint32_t(CMF_QUERY *query)> onQuery;
    std::function<void(const ZEL_MSG *message)> onChange = [](const ZEL_MSG *) {};
    uint32_t result = 0;
    Component component;
    // A part of component, so it has to be declared after it: members are initialized in the order
    // of their declaration.
    board::Management &management = component.Part<board::Management>();

    Managed()
    {
        component.Part<Managed *>() = this;
        component.script.construct = [this](uint32_t stage) {
            // The handlers are registered one stage before QMB_SMP_BuildRun. By the end of Start
            // the stored configuration has been replayed to them.
            if (stage == 1) {
                Register();
            } else if (stage == 2) {
                QMB_SMP_BuildRun(&smp, 1, 2, 1);
            }
            return 0;
        };
        component.script.process = [this](const ZEL_MSG *message) { QMB_Frame_MsgProc(&frame, message); };
        component.script.destroy = [this] {
            // Taken down in the reverse order of Register: smp first, then the frame that was set
            // up before it.
            QMB_SMP_DeInit(&smp);
            QMB_Frame_DeInit(&frame);
        };
    }

    void Register()
    {
        ARP_COMP_CB *ctx = component.Context();
        EXPECT_EQ(QMB_Frame_Init(&frame, 1, 2, 2137, ctx), 0u);
        EXPECT_EQ(QMB_SMP_Init(&smp, ctx), 0u);
        for (const uint16_t operation : {board::CREATE, board::SET, board::DELETE}) {
            // The length is given twice, to the registration and as the argument of Change, and
            // both must agree: the handler gets a bare pointer and copies as many bytes as its
            // template argument says.
            EXPECT_EQ(QMB_SMP_RegCfgCallBack(&smp, ARP_SETTING_INTERFACE, operation, 32, Change<32>, ctx), 0u);
        }
        for (const uint16_t operation : {board::CREATE, board::BATCH_DELETE, board::BATCH_SET}) {
            EXPECT_EQ(QMB_SMP_RegCfgCallBack(&smp, ARP_SETTING_STATIC_HOST, operation, 40, Change<40>, ctx), 0u);
        }
        EXPECT_EQ(QMB_SMP_RegActCallBack(&smp, RESET, board::ACTION, 124, Change<124>, ctx), 0u);
        EXPECT_EQ(QMB_SMP_RegQryCallBack(&smp, ENTRIES, board::GET, 120, Query, ctx), 0u);
    }

    template <size_t LENGTH>
    static uint32_t Change(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
    {
        Managed &test = *board::Here().Part<Managed *>();
        // A null message marks a replayed record. With a request from management there is a
        // message, from which onChange can read more than the one record.
        test.handled.emplace_back(board::Record(record, record + LENGTH), message != nullptr);
        test.onChange(message);
        // Tests set result to see the handler's answer come back to whoever sent the request.
        return test.result;
    }

    static uint32_t Query(ARP_COMP_CB *ctx, CMF_QUERY *query)
    {
        return board::Here().Part<Managed *>()->onQuery(query);
    }
};

board::Record Interface(uint32_t index, uint32_t group)
{
    return board::Record().U32(0, index).U32(16, group);
}

board::Record StaticArp(uint32_t address, uint32_t vrf)
{
    return board::Record().U32(0, address).U32(8, vrf);
}

TEST_F(Managed, ConfigurationIsStoredBeforeItsHandlerRunsAndReplayedInOrder)
{
    // Unhandled doesn't mean lost: the record is stored and turns up in the replay below.
    EXPECT_EQ(management.Create(ARP_SETTING_STATIC_HOST, StaticArp(10, 1)), board::NOT_HANDLED);  // nobody there yet
    management.Create(ARP_SETTING_INTERFACE, Interface(6, 1));
    management.Create(ARP_SETTING_INTERFACE, Interface(5, 1));
    management.Set(ARP_SETTING_INTERFACE, Interface(6, 2));
    component.Start();
    const std::vector<std::pair<uint32_t, uint32_t>> replayed{
        {ARP_SETTING_INTERFACE, 0}, {ARP_SETTING_INTERFACE, 0}, {ARP_SETTING_STATIC_HOST, 0}};
    // The static host was created first but is replayed last, so classes don't follow the order of
    // creation. Each stored record is replayed once, which leaves no separate entry for the Set.
    EXPECT_EQ(management.replayed, replayed);
    ASSERT_EQ(handled.size(), 3u);
    // Within the class, interface 6 comes first as it was created first, and it already has group
    // 2 from the later Set. Raw(0, 32) gives the 32 bytes that Change<32> keeps.
    EXPECT_EQ(handled[0], std::pair(board::Record(Interface(6, 2).Raw(0, 32)), false));

    size_t stored = 0;
    // Counts the stored interfaces while the handler runs. During the Delete there is one left of
    // two, so the record is gone from the database before the handler is called, even though that
    // handler answers 7.
    onChange = [&](const ZEL_MSG *) { stored = management.database.Records(ARP_SETTING_INTERFACE).size(); };
    result = 7;
    EXPECT_EQ(management.Delete(ARP_SETTING_INTERFACE, board::Record().U32(0, 6)), 7u);
    EXPECT_EQ(stored, 1u);
    EXPECT_TRUE(handled[3].second);
    // Byte 123 is the last of the 124 that the action is registered with, so finding it set shows
    // that the whole record arrives.
    EXPECT_EQ(management.Act(RESET, board::Record().U8(123, 1)), 7u);
    EXPECT_EQ(handled[4].first.U8(123), 1);
    EXPECT_EQ(management.Create(0x0859ffff, {}), board::NOT_HANDLED);
    component.Destroy();
    EXPECT_EQ(component.Left(), std::vector<std::string>{});
    EXPECT_EQ(component.faults, std::vector<std::string>{});
}

TEST_F(Managed, BatchesChangeAllThatAgreeInTheMarkedFields)
{
    component.Start();
    for (const uint32_t address : {1, 2, 3}) {
        management.Create(ARP_SETTING_STATIC_HOST, StaticArp(address, address == 2 ? 9 : 8));
    }
    board::Record second(40);
    // Set only now, so that the creations above don't run these checks: they mark no fields for a
    // batch.
    onChange = [&](const ZEL_MSG *message) {
        EXPECT_EQ(CMF_IsFldModified(message, 3), 1u);
        EXPECT_EQ(CMF_IsFldModified(message, 2), 0u);
        // Record 1 is the second one and holds the new values. The batch deletion further down
        // sends a single record, so second is checked before that.
        CMF_GetRecDataEx(message, 1, second.data(), 40);
    };
    const auto send = [&](board::Operation operation, std::vector<board::Record> records) {
        return management.Send(board::CONFIGURATION, {{.classId = ARP_SETTING_STATIC_HOST,
                                                       .operation = operation,
                                                       .records = std::move(records),
                                                       .marked = {3}}});
    };
    // The first record selects and the second gives the new values, both by the marked field 3
    // alone. Addresses 1 and 3 have vrf 8 and change to 7; address 2 has 9 and stays. The 0 as
    // address is ignored on both sides, so the hosts keep their own.
    EXPECT_EQ(send(board::BATCH_SET, {StaticArp(0, 8), StaticArp(0, 7)})[0].answer.result, 0u);
    EXPECT_EQ(second.U32(8), 7u);
    send(board::BATCH_DELETE, {StaticArp(0, 9)});
    const auto left = management.database.Records(ARP_SETTING_STATIC_HOST);
    ASSERT_EQ(left.size(), 2u);
    EXPECT_EQ(left[0], StaticArp(1, 7));
    EXPECT_EQ(left[1], StaticArp(3, 7));
}

/// Answers with the numbers up to the first condition's value, as many as are asked for and fit.
uint32_t Count(CMF_QUERY *query)
{
    const CMF_FIELD *field;
    uint8_t *value;
    uint32_t number = 0, next = 0;
    EXPECT_EQ(CMF_GetTblFldCond(query->condition, 1, &field, &value), 0u);
    EXPECT_EQ(field->id, 2);
    EXPECT_STREQ(reinterpret_cast<char *>(value), "dynamic");
    // There are two conditions, so asking for a third fails and sets field to null.
    EXPECT_NE(CMF_GetTblFldCond(query->condition, 2, &field, &value), 0u);
    EXPECT_EQ(field, nullptr);
    CMF_GetTblFldCond(query->condition, 0, &field, &value);
    EXPECT_EQ(field->length, 4);
    const uint32_t end = U32(value, 0);
    // The option is what an earlier page left behind: the first number it didn't deliver. Without
    // it the count starts at 0.
    if (CMF_GetOptionSize(query->request) == sizeof next) {
        next = U32(static_cast<const uint8_t *>(CMF_GetOptionData(query->request)), 0);
    }
    CMF_GetQueryNum(query->condition, &number);
    for (; next < end; ++next, --number) {
        uint8_t record[120] = {};
        std::memcpy(record, &next, sizeof next);
        // Stops when the number asked for is used up or the answer has no room. The count is
        // checked first, so no surplus record is added. The current number wasn't delivered, so it
        // goes into the option and opens the next page.
        if (number == 0 || CMF_AddRec(query->answer, record, sizeof record, ENTRIES) != 0) {
            CMF_AddOptionData(query->answer, &next, sizeof next);
            CMF_SetRetCode(query->answer, 0, board::MORE_FOLLOWS);
            return 0;
        }
    }
    // Reached when all numbers are delivered. Neither option nor MORE_FOLLOWS is set, which ends
    // the reading.
    return 0;
}

TEST_F(Managed, QueriesGoOnUntilNothingMoreFollows)
{
    onQuery = Count;
    component.Start();
    const std::vector<board::Condition> conditions{{1, 250}, {2, "dynamic"}};
    const auto all = management.Read(ENTRIES, conditions);
    ASSERT_EQ(all.size(), 250u);
    EXPECT_EQ(all[249].U32(0), 249u);
    EXPECT_EQ(all[249].size(), 120u);
    // 480 bytes hold four records of 120, the numbers 0 to 3, and the option says 4. The next
    // request passes that option on and gets 4, 5 and 6.
    const CMF_ANSWER page = management.Ask({.classId = ENTRIES, .conditions = conditions, .answer = {.room = 480}});
    EXPECT_EQ(page.records.size(), 4u);
    EXPECT_EQ(page.returnCode, board::MORE_FOLLOWS);
    const CMF_ANSWER next =
        management.Ask({.classId = ENTRIES, .conditions = conditions, .number = 3, .option = page.option});
    ASSERT_EQ(next.records.size(), 3u);
    EXPECT_EQ(next.records[0].U32(0), 4u);
}

TEST_F(Managed, DatabaseIsReadPageByPage)
{
    constexpr uint16_t TABLE = 0x0206;
    for (const uint32_t index : {1, 2, 3, 4, 5}) {
        management.database.Put(ARP_SETTING_INTERFACE, Interface(index, index == 3 ? 8 : 7));
    }
    management.database.Put(0x065c, board::Record().U32(4, 12));
    component.Start();
    board::Inside inside(component);
    auto conditions = std::make_unique<CMF_DB_CONDITIONS>();
    conditions->count = 1;
    // Field 4 is the group at offset 16 of the record. Interface 3 has group 8 and drops out,
    // which leaves 1, 2, 4 and 5.
    conditions->condition[0].field = 4;
    conditions->condition[0].value[0] = 7;
    const CMF_DB_OPTION option{{0xFF}};
    const uint32_t database = component.place.environment[ZEL_ENV_DATABASE];
    uint32_t select = 0, count = 0;
    ASSERT_EQ(CMF_DBBeginSelect(database, TABLE, conditions.get(), &option, &select), 0u);
    std::vector<uint32_t> indexes;
    // Four matches come in two full pages. The second still returns 0; the end is told only by a
    // third fetch that brings nothing.
    for (const uint32_t expected : {2, 2, 0}) {
        uint8_t buffer[64];
        // Set up anew for each fetch, which reports its count through it. Two records of 32 bytes
        // just fill the buffer.
        CMF_DB_RECORDS records{32, 2, sizeof buffer, sizeof buffer, buffer};
        EXPECT_EQ(CMF_DBFetchSelectRec(select, &records), expected == 0 ? CMF_DB_END : 0);
        ASSERT_EQ(records.count, expected);
        for (uint32_t i = 0; i < expected; ++i) {
            indexes.push_back(U32(buffer, i * 32));
        }
    }
    CMF_DBEndSelect(select);
    EXPECT_EQ(indexes, (std::vector<uint32_t>{1, 2, 4, 5}));
    EXPECT_EQ(CMF_DBGetRecNum(database, 0x065c, nullptr, &count), 0u);
    EXPECT_EQ(count, 1u);
    // A handle that isn't the component's database is refused, and so is a condition on field 8
    // below.
    EXPECT_NE(CMF_DBGetRecNum(database + 1, TABLE, nullptr, &count), 0u);
    conditions->condition[0].field = 8;
    EXPECT_NE(CMF_DBGetRecNum(database, TABLE, conditions.get(), &count), 0u);
}

TEST_F(Managed, EachPartOfARequestCanBeAnsweredByMessage)
{
    // Replaces the fixture's script, so these messages don't reach the frame.
    component.script.process = [&](const ZEL_MSG *message) {
        EXPECT_EQ(CMF_GetMsgType(message), board::ACTION_REQUEST);
        for (uint32_t left = CMF_GetBlockNum(message); left > 0; --left) {
            CMF_ATOM *atom;
            uint32_t classId, sequence;
            ZEL_MSG *response;
            // Moves on to the next atom, so it must be called once for each block counted by
            // CMF_GetBlockNum.
            CMF_GetNextAtom(message, &atom);
            CMF_GetClassId(atom, &classId);
            CMF_GetAtomSeq(atom, &sequence);
            ASSERT_EQ(CMF_CreateMsg(message, 3, &response), 0u);
            response[2] |= 4;
            // The sequence ties the response to its atom. The class id serves as the result here,
            // so the test can tell the answers apart: 22 belongs to the second.
            CMF_AddOpInfoArea(response, board::ACTION, sequence, classId);
            EXPECT_EQ(CMF_SndMsg(DMS_MsgSendCidGet(message), response), 0u);
        }
    };
    component.Start();
    management.Send(board::ACTION_REQUEST, {{.classId = 11, .sequence = 1}, {.classId = 22, .sequence = 2}});
    const auto responses = management.TakeResponses();
    ASSERT_EQ(responses.size(), 2u);
    EXPECT_EQ(responses[1].flags, 4);
    EXPECT_EQ(responses[1].atoms[0].sequence, 2u);
    EXPECT_EQ(responses[1].atoms[0].answer.result, 22u);
}

}  // namespace

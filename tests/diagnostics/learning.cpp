// Why an address isn't learnt.

#include "diagnostics/arp_bas_pads_diag.h"
#include "frame/message.h"
#include "frame/wire.h"
#include "lab.h"
#include "management/setting_classes.h"
#include "management/query_classes.h"

namespace {

using namespace lab;

constexpr const char *HOST = "192.0.2.7";

// Asks the device why an address isn't learnt and plays the partners that report captured packets.
// The questions of a test form a chain, because the option of each answer goes into the next
// question. The first question about an address starts the diagnosis, and later ones read its
// progress.
class LearningDiagnosis : public testing::Test {
protected:
    // Switches the diagnosis on and throws away what the partners were sent while the device
    // started, so that a test sees only the messages it caused itself.
    void SetUp() override
    {
        device.Management().Create(ARP_SETTING_HEALTH, board::Record().U32(0, 1));
        device.Partner(ARP_COMP_TYPE_LDM).TakeSent();
        device.Partner(ARP_COMP_TYPE_LLA).TakeSent();
    }

    CMF_ANSWER Ask(const std::string &ip = HOST)
    {
        // Condition 1 is the address and condition 3 the interface. The option is moved out, so it
        // is used once and then replaced by the one in the answer.
        const CMF_ANSWER answer = device.Management().Ask({.classId = ARP_QUERY_LEARNING,
                                                           .conditions = {{1, Ip(ip)}, {3, port.ifIndex}},
                                                           .option = std::exchange(option, {})});
        option = answer.option;
        EXPECT_EQ(answer.records.size(), 1u);
        return answer;
    }

    static std::string TextAt(const CMF_ANSWER &answer, size_t offset)
    {
        return reinterpret_cast<const char *>(answer.records.at(0).data()) + offset;
    }

    static std::string Findings(const CMF_ANSWER &answer)
    {
        // The findings start at byte 108. The verdict follows 4096 bytes later, at 4204.
        return TextAt(answer, 108);
    }

    static std::string Verdict(const CMF_ANSWER &answer)
    {
        return TextAt(answer, 4204);
    }

    /// What the last request to a partner asked for, or 0.
    uint32_t TakeAction(uint32_t type)
    {
        const std::vector<board::Message> sent = device.Partner(type).TakeSent();
        // Only the last message counts, and taking them empties the queue. The action lies in
        // bytes 40 and 41: the request that starts a capture has 2 there, the later one 1.
        return sent.empty() ? 0 : WireReader(sent.back().bytes.data(), sent.back().bytes.size()).U16(40);
    }

    /// A partner reports a captured packet.
    void Report(uint32_t type, uint32_t direction, uint32_t errorCode, uint16_t count = 1, size_t cutTo = 168)
    {
        // The two partners differ in the type byte of the message and in the subinterface it is
        // sent through. The rest of the layout is the same for both.
        const bool isLdm = type == ARP_COMP_TYPE_LDM;
        board::Bytes result(168);
        // Direction 1 carries a reply from the host to the device, and every other value a request
        // of the device for the host.
        const Packet packet = direction == 1 ? Reply({HOST, "02:00:00:00:00:07"}, {"192.0.2.1", NO_MAC})
                                             : Request({"192.0.2.1", "02:00:00:00:00:01"}, HOST);
        WireWriter writer(result.data(), result.size());
        // The length field states the cut length, so a shortened message agrees with its own
        // header and has to be refused for what it lacks.
        writer.U16(static_cast<uint16_t>(cutTo)).U8(0).U8(isLdm ? 100 : 15).At(20).U32(11).U32(port.ifIndex);
        writer.U32(direction).U16(count);
        writer.At(36).U16(2).At(40).U32(errorCode).At(48).U32(11).At(56).U32(28);
        writer.Bytes(packet.Bytes().data(), 28).U16(3);
        // The full message is written first and shortened afterwards. A cut to 60 keeps everything
        // up to the packet's length at 56 and loses the packet itself.
        result.resize(cutTo);
        device.Partner(type).Send(ARP_MSG_IID(isLdm ? ARP_SUBINTF_LDM : ARP_SUBINTF_LLA), result);
        board::Run();
    }

    Device device{{.partners = {ARP_COMP_TYPE_FES}}};
    // Must stay below the device, because members are initialised in the order of their
    // declaration.
    Port port = device.AddInterface();
    board::Bytes option;
};

// Follows one address from the start of the capture to the learnt entry, then checks who else may
// ask. The steps build on each other: a miss makes the device send a request, and the reply to it
// completes the entry.
TEST_F(LearningDiagnosis, TellsHowFarAnAddressGot)
{
    const CMF_ANSWER first = Ask();
    EXPECT_EQ(Findings(first), "Info: getting the result!");
    EXPECT_EQ(first.returnCode, 2u);
    const auto requests = device.Partner(ARP_COMP_TYPE_LDM).TakeSent();
    ASSERT_EQ(requests.size(), 1u);
    EXPECT_EQ(requests[0].bytes,
              (board::Bytes{0, 48, 0, 100, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 16,  0, 0,  0,    11,
                            0, 0,  0, 1,   0, 0, 0, 0, 0, 0, 0, 0, 0, 1, 0, 8, 0, 2, 0, 100, 0, 28, 0x75, 0x30}));
    EXPECT_EQ(Verdict(Ask()), "No ARP Miss messages or ARP packets are received!");

    device.Miss(port.ifIndex, HOST);
    board::Run();
    CMF_ANSWER answer = Ask();
    EXPECT_NE(Findings(answer).find("ARP success to recevice arp miss from FES.(time=00:00:0"), std::string::npos)
        << Findings(answer);
    EXPECT_EQ(Verdict(answer), "An ARP request packet has been sent, but no ARP reply packet is received!");

    port.Receive(Reply({HOST, "02:00:00:00:00:07"}, {"192.0.2.1", "02:00:00:00:00:01"}));
    answer = Ask();
    EXPECT_EQ(Verdict(answer), "The ARP entry is successfully learned!");
    EXPECT_EQ(answer.records[0].U32(0), Ip(HOST));
    EXPECT_EQ(answer.records[0].U32(8), port.ifIndex);
    EXPECT_EQ(answer.returnCode, 2u);

    // One diagnosis runs at a time, so a second address is turned away while the first is being
    // examined.
    EXPECT_EQ(Findings(Ask("192.0.2.8")), "Warning: the other operation is doing. Please check!");
    // After eleven seconds without a question both partners have been sent action 1.
    device.Pass(11s);
    EXPECT_EQ(TakeAction(ARP_COMP_TYPE_LDM), 1u);
    EXPECT_EQ(TakeAction(ARP_COMP_TYPE_LLA), 1u);
    // Once the broadcast address has been asked for, the next address is taken up instead of being
    // refused as busy.
    Ask("255.255.255.255");
    EXPECT_EQ(Findings(Ask("192.0.2.8")), "Info: getting the result!");
    device.Management().Create(ARP_SETTING_HEALTH, board::Record().U32(0, 0));
    EXPECT_EQ(Findings(Ask("192.0.2.8")), "Warning: Please check ARP learning switch. No result!");
    device.ExpectCleanEnd();
}

TEST_F(LearningDiagnosis, NamesAForeignNetwork)
{
    const std::string foreign = "198.51.100.7";
    // This answer doesn't matter. The question has to come before the packet, so that the packet
    // falls into a running diagnosis.
    Ask(foreign);
    port.Receive(Request({foreign, "02:00:00:00:00:07"}, "192.0.2.1"));
    const std::string findings = Findings(Ask(foreign));
    EXPECT_NE(findings.find("on different network segments"), std::string::npos) << findings;
}

// All cases belong to one diagnosis, so a verdict has to follow the newest packet and the settings
// of its row. In strict mode a request isn't enough to learn from: the device asks for itself and
// waits for a reply. The row that learns comes last, so that no entry exists while the others are
// judged.
TEST_F(LearningDiagnosis, SaysWhatKeepsAHeardHostFromBeingLearnt)
{
    const Host host = {HOST, "02:00:00:00:00:07"};
    const Packet request = Request(host, "192.0.2.1");
    constexpr uint32_t STRICT = 2, NOT_STRICT = 1;
    const struct {
        uint32_t isOff, strictness;
        Packet packet;
        const char *verdict;
    } cases[] = {
        {0, NOT_STRICT, Gratuitous(host), "ARP packets are received, but no ARP reply packet to a request of the device!"},
        {0, STRICT, request, "An ARP request packet has been sent, but no ARP reply packet is received!"},
        {1, NOT_STRICT, request, "ARP learning is off. Please check ARP learning switch of the interface!"},
        {0, NOT_STRICT, request, "The ARP entry is successfully learned!"},
    };
    Ask();
    for (const auto &[isOff, strictness, packet, verdict] : cases) {
        device.Management().Set(ARP_SETTING_IF_SECURITY,
                                board::Record(33).U32(0, port.ifIndex).U32(16, isOff).U32(20, strictness));
        port.Receive(packet);
        EXPECT_EQ(Verdict(Ask()), verdict);
    }
}

// Each partner and direction has its own finding and verdict. Before the valid report come three
// malformed ones, which must leave no finding, so the match afterwards can only stem from the
// valid one.
TEST_F(LearningDiagnosis, BlamesWhoFailed)
{
    const struct {
        uint32_t type, direction;
        const char *finding, *verdict;
    } rows[] = {
        {ARP_COMP_TYPE_LDM, 1,
         "LDM fail to send packet to ARP.(ErrCode=07,time=", "An ARP packet fails to be received"},
        {ARP_COMP_TYPE_LDM, 2, "LDM fail to send packet to pdt.(ErrCode=07,time=", "due to an LDM error"},
        {ARP_COMP_TYPE_LLA, 2, "LLA  fail to send ARP packet.(ErrCode=07,time=", "due to an LLA error"},
    };
    Ask();
    for (const auto &row : rows) {
        Report(row.type, row.direction, 7, 101);    // more than there can be
        Report(row.type, row.direction, 7, 1, 60);  // cut off
        // Directions 1 and 2 are the valid ones, so adding 2 gives 3 or 4.
        Report(row.type, row.direction + 2, 7);     // neither way
        EXPECT_EQ(Findings(Ask()).find(row.finding), std::string::npos);
        // Three packets are announced and one is contained. The report still counts, and error 7
        // is printed with two digits.
        Report(row.type, row.direction, 7, 3);  // of which two are missing
        const CMF_ANSWER answer = Ask();
        EXPECT_NE(Findings(answer).find(row.finding), std::string::npos) << Findings(answer);
        EXPECT_NE(Verdict(answer).find(row.verdict), std::string::npos) << Verdict(answer);
    }
    device.ExpectCleanEnd();  // it still ran
}

// A list holds five findings, newest first. When a sixth comes, reason 21 at the old end gives way
// and 6 gets in. With reason 1 at the old end nothing gives way, so 6 is dropped and 1 stays.
TEST_F(LearningDiagnosis, KeepsTheLastFindingsAndTheFirstFailures)
{
    const auto find = [&](std::initializer_list<uint32_t> reasons) {
        device.Run([&](ARP_COMP_CB *ctx) {
            // Begins a new diagnosis, so that the second call of find doesn't see the lines of the
            // first.
            ARP_PADS_InitPadsDiagInfo(port.ifIndex, Ip(HOST), ctx);
            for (const uint32_t reason : reasons) {
                ARP_PADS_AddDiagInfo(port.ifIndex, Ip(HOST), 0, reason, ctx);
                // Added after every reason to show that a finding for another address takes no
                // place in the list.
                ARP_PADS_AddDiagInfo(port.ifIndex, Ip("192.0.2.8"), 0, ARP_DIAG_PIPE, ctx);  // another address
            }
        });
        std::vector<uint32_t> kept;
        for (const ARP_PADS_DIAG_LINE &line :
             ARP_LIST_Each<&ARP_PADS_DIAG_LINE::link>(device.Context()->padsDiag->lines[ARP_DIAG_INNER])) {
            kept.push_back(line.reason);
        }
        return kept;
    };
    EXPECT_EQ(find({21, 2, 3, 4, 5, 6}), (std::vector<uint32_t>{6, 5, 4, 3, 2}));
    EXPECT_EQ(find({1, 2, 3, 4, 5, 6}), (std::vector<uint32_t>{5, 4, 3, 2, 1}));
}

}  // namespace

/*
 * Sends the component messages that it must ignore, survive or answer. The fixture registers one
 * partner for each family of messages, so that a test can speak as the right partner or as a
 * stranger. To show that a message was ignored, the component's memory is compared before and
 * after it, and nothing may have been sent. Random messages from partners then get past these
 * checks and reach the handlers, and the last test covers notices that do have an effect.
 */
#include "frame/arp_bas_partner.h"
#include "frame/cpu.h"
#include "frame/message.h"
#include "lab.h"
#include "protocol/arp_cor_protocol.h"

#include <malloc.h>
#include <random>

namespace {

using namespace lab;

using board::Bytes;

// Has the layout that PidOf gives: 0x99 in the upper half and 1 in the lower.
constexpr uint32_t STRANGER = 0x990001;

/// Who may talk to the component, for each family of messages.
struct Family {
    ARP_MSG_SUBINTF subInterface;
    uint32_t partnerType;
};

// ARP_COMP_TYPE_FES stands for two families, so its partner may send under two ids.
constexpr Family FAMILIES[] = {
    {ARP_SUBINTF_RM, ARP_COMP_TYPE_RM},      {ARP_SUBINTF_IFM, ARP_COMP_TYPE_IFM},
    {ARP_SUBINTF_FES, ARP_COMP_TYPE_FES},    {ARP_SUBINTF_ARPI, ARP_COMP_TYPE_L2VPN},
    {ARP_SUBINTF_LDM, ARP_COMP_TYPE_LDM},    {ARP_SUBINTF_L2VPN, ARP_COMP_TYPE_NVO3},
    {ARP_SUBINTF_EUM, ARP_COMP_TYPE_EUM},    {ARP_SUBINTF_RBS, ARP_COMP_TYPE_RBS},
    {ARP_SUBINTF_LLA, ARP_COMP_TYPE_LLA},    {ARP_SUBINTF_VSTM, ARP_COMP_TYPE_VSTM},
    {ARP_SUBINTF_DFS, ARP_COMP_TYPE_DFS},    {ARP_SUBINTF_FEI, ARP_COMP_TYPE_FES},
    {ARP_SUBINTF_ARP_HA, ARP_COMP_TYPE_LSC},
};

// The type fills the upper 16 bits and the lower ones hold 1, so type 5 becomes 0x50001.
uint32_t PidOf(uint32_t partnerType)
{
    return partnerType << 16 | 1;
}

/// A message as one component writes it to another.
Bytes Message(uint8_t type, uint16_t told, size_t length, uint8_t flag = 0)
{
    // The header takes four bytes: the told length in two, then flag and type. Told and real
    // length are separate so that a message can lie about its size, but length must be at least 4
    // to hold the header.
    Bytes bytes(length);
    WireWriter(bytes.data(), length).U16(told).U8(flag).U8(type);
    return bytes;
}

class Messages : public testing::Test {
protected:
    Messages()
    {
        for (const Family &family : FAMILIES) {
            device.Peer(PidOf(family.partnerType));
            const ARP_PARTNER_INFO info = {.ComType = family.partnerType, .Pid = PidOf(family.partnerType)};
            device.Run([&](ARP_COMP_CB *ctx) { return ARP_Partner_CreateNode(&info, ctx); });
        }
        device.Context()->SlaveCompCid = PidOf(ARP_COMP_TYPE_LSC);
        // Throws away what the registration of the partners sent, because ExpectIgnored takes any
        // message for an answer.
        device.TakeSent();
    }

    /// All that the component knows, but for who spoke last.
    Bytes Knowledge()
    {
        ARP_COMP_CB copy = *device.Context();
        // The sender is noted even for a message that is then ignored, so it is cleared to keep it
        // out of the comparison.
        device.Context()->senderCid = 0;
        const auto *bytes = reinterpret_cast<const uint8_t *>(device.Context());
        // Takes the whole allocation byte by byte, not just the size of ARP_COMP_CB, so data
        // stored behind the structure is compared too.
        Bytes knowledge(bytes, bytes + malloc_usable_size(device.Context()));
        for (const uint32_t handle : copy.memHandle) {
            // Objects outside the context aren't compared themselves; the memory in use under each
            // handle shows when one was added or released.
            knowledge.push_back(static_cast<uint8_t>(handle ? board::BytesInUse(handle) : 0));
        }
        return knowledge;
    }

    void ExpectIgnored(uint32_t sender, uint32_t receiveId, const Bytes &message)
    {
        const Bytes before = Knowledge();
        device.Peer(sender).Send(receiveId, message);
        board::Run();
        EXPECT_TRUE(Knowledge() == before && device.TakeSent().empty())
            << "sender " << std::hex << sender << ", receive id " << receiveId << ", "
            << testing::PrintToString(message);
    }

    Device device;
};

TEST_F(Messages, FromStrangersAndWithWrongLengthsChangeNothing)
{
    for (const Family &family : FAMILIES) {
        const uint32_t receiveId = ARP_MSG_IID(family.subInterface);
        const uint32_t partner = PidOf(family.partnerType);
        for (uint32_t type = 0; type < 64; type++) {
            // These messages are taken from any sender, so the stranger's turn is left out for
            // them. Wrong lengths must still be refused.
            const bool isForAnybody =
                family.subInterface == ARP_SUBINTF_FEI || (family.subInterface == ARP_SUBINTF_ARPI && type == 0);
            for (const uint8_t flag : {uint8_t{0}, ARP_MSG_FLAG_ACK}) {
                if (!isForAnybody) {
                    ExpectIgnored(STRANGER, receiveId, Message(type, 64, 64, flag));
                }
                // Three ways to be wrong: one byte more than arrived, less than the header itself,
                // and a header with nothing behind it.
                ExpectIgnored(partner, receiveId, Message(type, 65, 64, flag));
                ExpectIgnored(partner, receiveId, Message(type, 3, 64, flag));
                ExpectIgnored(partner, receiveId, Message(type, 4, 4, flag));
            }
        }
        // Too short even for the header, so the type and the told length can't be read in full.
        for (size_t length = 0; length < 4; length++) {
            ExpectIgnored(partner, receiveId, Bytes(length, 0xFF));
        }
    }
    for (const uint32_t receiveId : {ARP_IID_TIMER, ARP_IID_FLOWCTRL, ARP_IID_PIPE}) {
        for (size_t length = 0; length < 12; length++) {
            ExpectIgnored(STRANGER, receiveId, Bytes(length));
        }
    }
    for (const uint32_t receiveId : {ARP_SUBINTF_SSP_HA, ARP_SUBINTF_SSP_DBG}) {
        for (size_t length = 0; length < 4; length++) {
            ExpectIgnored(STRANGER, receiveId, Bytes(length));
        }
    }
    // Tells 16 bytes but brings 12. The same type with all 16 is accepted in the test of overload
    // notices.
    ExpectIgnored(STRANGER, ARP_SUBINTF_SSP_DBG, Message(150, 16, 12));
}

TEST_F(Messages, OfAnyContentFromPartnersAreSurvived)
{
    // The fixed seed gives the same messages in every run, so a failure can be repeated.
    std::mt19937 random(3);
    for (uint32_t round = 0; round < 300; round++) {
        for (const Family &family : FAMILIES) {
            const size_t length = 4 + random() % 200;
            // The told length is the real one, because a wrong one would end at the length check
            // and never reach a handler.
            Bytes bytes = Message(random() % 48, length, length, random() % 2 ? ARP_MSG_FLAG_ACK : 0);
            for (size_t i = 4; i < length; i++) {
                bytes[i] = random() % 3 ? random() % 48 : 0;  // small numbers pass for types and lengths
            }
            device.Peer(PidOf(family.partnerType)).Send(ARP_MSG_IID(family.subInterface), bytes);
        }
        board::Run();
        // Timers get a chance to act on whatever the messages of this round left in the component.
        board::Advance(100);
    }
    // What the random messages made the component allocate must be released as well.
    device.Destroy();
    EXPECT_EQ(device.Left(), std::vector<std::string>{});
}

TEST_F(Messages, OfCpuOverloadThrottleAndAreAnswered)
{
    struct Notice {
        uint8_t record, level;
        uint32_t state, probes, backupRequests;
    };
    // The rows run in order on one component. Record 6 takes its level as the new state; record 5
    // in the third row has level 1 but leaves state 4 and its limits from the row before.
    constexpr Notice NOTICES[] = {
        {6, 2, 2, 200, 100}, {6, 4, 4, 50, 50},   {5, 1, 4, 50, 50},
        {6, 7, 7, 0, 50},    {6, 3, 3, 200, 100}, {6, 1, 1, 0, 0},
    };
    const ARP_COMP_CB &ctx = *device.Context();
    for (const Notice &notice : NOTICES) {
        Bytes bytes = Message(150, 16, 16);
        bytes[9] = notice.record;
        bytes[15] = notice.level;
        device.Peer(STRANGER).Send(ARP_SUBINTF_SSP_DBG, bytes);
        board::Run();
        EXPECT_EQ(ctx.cpu->CpuOverState, notice.state);
        EXPECT_EQ(ctx.protocol->TimeoutRate, notice.probes);
        EXPECT_EQ(ctx.cpu->backupRequestMax, notice.backupRequests);
        const std::vector<board::Message> answers = device.Peer(STRANGER).TakeSent();
        ASSERT_EQ(answers.size(), 1u);
        // The answer is the notice itself with the flag byte set to 1, sent back to its sender
        // under the same receive id.
        bytes[2] = 1;
        EXPECT_EQ(answers[0].bytes, bytes);
        EXPECT_EQ(answers[0].kind, ZEL_SEND_OVERLOAD_ACK);
        EXPECT_EQ(answers[0].receiveId, ARP_SUBINTF_SSP_DBG);
    }
}

}  // namespace

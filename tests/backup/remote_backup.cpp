// Two devices serve the same network and back each other up.

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup_service.h"
#include "bookkeeping.h"
#include "diagnostics/show_remote_backup.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "management/setting_classes.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "statistics/alarms.h"

namespace {

using namespace lab;

struct Member : Device {
    explicit Member(uint32_t pid)
        : Device({.place = {.pid = pid, .cid = pid + 1}, .partners = {ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM}})
    {
        service.Cover(port.ifIndex);
        Pass(5s);  // the service is registered with
    }

    void Hear(const std::string &ip, const std::string &mac = "02:00:00:00:00:07")
    {
        port.Receive(Request({ip, mac}, "10.0.0.1"));
    }

    void Forget(const std::string &ip)
    {
        Run([&](ARP_COMP_CB *ctx) {
            const ARP_TBL_KEY key = {.IpAddr = Ip(ip)};
            ARP_TABLE_DelArpTable(ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx), ctx);
        });
    }

    /// What an address is known as: type and MAC, or nothing.
    std::string Knows(const std::string &ip)
    {
        const ARP_TBL_ENTRY *entry = Entry(ip);
        return !entry ? "" : (entry->key.ArpType == ARP_TBL_TYPE_BACKUP ? "backup " : "own ") + Text(entry->MacAddr);
    }

    Port port = AddInterface({.address = "10.0.0.1/8"});
    BackupService service{*this};
};

struct RemoteBackup : testing::Test {
    Member one{0x08590001}, other{0x08590011};

    void Connect(uint8_t version)
    {
        one.service.version = other.service.version = version;
        one.service.Connect(other.service);
        board::Run();
    }
};

template <class Step>
void WithoutMemory(Device &device, Step step)
{
    const uint32_t main = device.MemoryHandle(0x08590000 + ARP_MEM_MAIN);
    device.Refuse({.call = "ZEL_Malloc_F", .subject = main, .times = board::ALWAYS});
    step();
    device.Allow();
}

const std::string MAC = "02:00:00:00:00:07", NEW_MAC = "02:00:00:00:00:08";

TEST_F(RemoteBackup, OneDeviceKnowsTheHostsOfTheOtherAndTakesThemOver)
{
    for (const uint8_t version : {ARP_RBP_V1, ARP_RBP_V2, ARP_RBP_VERQ, ARP_RBP_VERQ_COUNTED}) {
        SCOPED_TRACE(int{version});
        one.Hear("10.0.0.7");
        one.service.SetRole(BackupService::BACKUP);
        other.service.SetRole(BackupService::RECEIVE);
        Connect(version);
        Device::Pass(3s);
        EXPECT_EQ(other.Knows("10.0.0.7"), "backup " + MAC);

        one.Hear("10.0.0.8");
        one.Hear("10.0.0.7", NEW_MAC);
        one.Hear("10.0.0.9");
        Device::Pass(2s);
        EXPECT_EQ(other.Knows("10.0.0.8"), "backup " + MAC);
        EXPECT_EQ(other.Knows("10.0.0.7"), "backup " + NEW_MAC);
        one.Forget("10.0.0.9");
        Device::Pass(2s);
        EXPECT_EQ(other.Knows("10.0.0.9"), "");

        other.service.SetRole(BackupService::BACKUP);
        EXPECT_EQ(other.Knows("10.0.0.8"), "own " + MAC);
        one.service.Disconnect();
        one.service.SetRole(BackupService::NEITHER);
        one.Forget("10.0.0.7");
        one.Forget("10.0.0.8");
        other.service.SetRole(BackupService::NEITHER);
        other.Forget("10.0.0.7");
        other.Forget("10.0.0.8");
    }
}

TEST_F(RemoteBackup, EqualDevicesTellEachOtherWhatOneOfThemMissed)
{
    for (const uint8_t version : {ARP_RBP_V2, ARP_RBP_VERQ_COUNTED}) {
        SCOPED_TRACE(int{version});
        one.service.SetRole(BackupService::EQUAL);
        other.service.SetRole(BackupService::EQUAL);
        Connect(version);
        one.Hear("10.0.0.7");
        one.Hear("10.0.0.6");
        other.Hear("10.0.0.8");
        Device::Pass(3s);
        EXPECT_EQ(other.Knows("10.0.0.7"), "backup " + MAC);
        EXPECT_EQ(one.Knows("10.0.0.8"), "backup " + MAC);

        one.service.Disconnect();
        board::Run();
        EXPECT_EQ(other.Knows("10.0.0.7"), "own " + MAC) << "nobody else looks after the host now";
        one.Forget("10.0.0.7");
        Connect(version);
        Device::Pass(3s);
        EXPECT_EQ(one.Knows("10.0.0.7"), "backup " + MAC);
        EXPECT_EQ(other.Knows("10.0.0.6"), "backup " + MAC);

        one.port.Down();
        Device::Pass(1s);
        one.port.Up();
        one.Hear("10.0.0.9");  // held back until the other device has told what it knows
        Device::Pass(8s);
        EXPECT_EQ(one.Knows("10.0.0.8"), "backup " + MAC);
        EXPECT_EQ(other.Knows("10.0.0.9"), "backup " + MAC);

        one.service.Disconnect();
        for (Member *member : {&one, &other}) {
            member->service.SetRole(BackupService::NEITHER);
            member->port.Down();
            Device::Pass(30s);
            member->port.Up();
        }
    }
}

TEST_F(RemoteBackup, TheOtherDeviceIsAskedLaterWhenThereWasNoMemoryForTheQuestion)
{
    one.service.SetRole(BackupService::BACKUP);
    other.service.SetRole(BackupService::NEITHER);
    Connect(ARP_RBP_V2);
    one.Hear("10.0.0.7");
    Device::Pass(3s);
    EXPECT_EQ(other.Knows("10.0.0.7"), "");
    WithoutMemory(other, [&] {
        other.service.SetRole(BackupService::RECEIVE);
        Device::Pass(1s);
    });
    Device::Pass(2s);
    EXPECT_EQ(other.Knows("10.0.0.7"), "backup " + MAC);
}

TEST_F(RemoteBackup, AHostThatBothHeardIsGivenUpWhenItGoes)
{
    one.service.SetRole(BackupService::EQUAL);
    other.service.SetRole(BackupService::EQUAL);
    Connect(ARP_RBP_V2);
    one.Hear("10.0.0.7");
    other.Hear("10.0.0.7");
    Device::Pass(3s);
    EXPECT_EQ(one.Knows("10.0.0.7"), "own " + MAC);
    EXPECT_EQ(other.Knows("10.0.0.7"), "own " + MAC);
    one.Forget("10.0.0.7");
    Device::Pass(3s);
    EXPECT_EQ(one.Knows("10.0.0.7"), "backup " + MAC);
    Device::Pass(30min);
    EXPECT_EQ(one.Knows("10.0.0.7") + other.Knows("10.0.0.7"), "");
}

/// The forwarding plane uses the entry of a host, and tells it in both ways that there are.
void ReportTraffic(Member &member, const std::string &ip)
{
    constexpr uint16_t IN_USE = 40;
    const uint32_t ifIndex = member.port.ifIndex;
    const ARP_TBL_ENTRY *entry = member.Entry(ip);
    member.Notice(IN_USE, Wire().U32(Ip(ip)).U32(ifIndex).U32(0).U32(0));
    Wire items = Wire().U16(0).U16(36).U16(1).U16(32);
    items.U16(entry->PeVid).U16(0).U32(Ip(ip)).U32(0).U32(0).U32(entry->WorkIfIndex).U32(ifIndex).U32(0).U32(0);
    board::Packet &buffer = member.port.Queue(Request({ip, MAC}, ip));
    buffer.data = items;
    buffer.flags2 = MBUF_FLAG2_TIME_UPDATE;
    board::Run();
}

TEST_F(RemoteBackup, EqualDevicesThatHeardDifferentMacsWhileApartAskTheHost)
{
    one.service.SetRole(BackupService::EQUAL);
    other.service.SetRole(BackupService::EQUAL);
    for (const uint8_t version : {ARP_RBP_V1, ARP_RBP_V2, ARP_RBP_VERQ, ARP_RBP_VERQ_COUNTED}) {
        SCOPED_TRACE(int{version});
        const Host living{"10.0.1." + std::to_string(version), NEW_MAC};
        one.Hear(living.ip, MAC);
        other.Hear(living.ip, living.mac);
        Device::Pass(10s);
        Connect(version);
        for (int second = 0; second < 20; second++) {
            Device::Pass(1s);
            ASSERT_EQ(other.Knows(living.ip), "own " + living.mac) << "after " << second << " seconds";
            ReportTraffic(one, living.ip);  // to its old MAC
            for (Member *member : {&one, &other}) {
                for (const Packet &asked : member->port.TakeSent()) {
                    const bool reachesIt = asked.to == BROADCAST || asked.to == living.mac;
                    if (asked.operation == 1 && asked.target.ip == living.ip && reachesIt) {
                        member->port.Receive(Reply(living, asked.sender));
                    }
                }
            }
        }
        EXPECT_EQ(one.Knows(living.ip), "own " + living.mac);
        one.service.Disconnect();
        board::Run();
    }
}

TEST_F(RemoteBackup, ANewMacThatOneOfTwoEqualDevicesHearsIsKnownToBothAtOnce)
{
    one.service.SetRole(BackupService::EQUAL);
    other.service.SetRole(BackupService::EQUAL);
    for (const uint8_t version : {ARP_RBP_V2, ARP_RBP_VERQ, ARP_RBP_VERQ_COUNTED}) {
        SCOPED_TRACE(int{version});
        one.Hear("10.0.0.7", MAC);
        other.Hear("10.0.0.7", MAC);
        Connect(version);
        Device::Pass(10s);
        one.Hear("10.0.0.7", NEW_MAC);
        Device::Pass(2s);
        EXPECT_EQ(other.Knows("10.0.0.7"), "backup " + NEW_MAC);
        one.service.Disconnect();
        board::Run();
    }
}

/// A device whose only interface under the profile ends VLAN 200 in VLAN 100, and a peer that is played.
struct PlayedPeer : testing::Test {
    PlayedPeer()
    {
        const uint32_t main = device.AddInterface({.address = ""}).ifIndex;
        host::Interface interface = {.address = "10.0.0.1/8", .mainIfIndex = main, .outerVlan = 100, .innerVlan = 200};
        port.ifIndex = device.host::Device::AddInterface(interface);
        device.Management().Create(ARP_SETTING_IF_FIRST_QINQ,
                                   board::Record(16).U32(0, port.ifIndex).U16(8, 100).U16(10, 200));
        service.Cover(port.ifIndex);
        Device::Pass(5s);
    }

    void Begin(BackupService::Role role, uint8_t version)
    {
        service.SetRole(role);
        service.Tell(1, ARP_RBP_CHANNEL_UP);
        service.Tell(2, version);
        board::Run();
    }

    void Hear(const std::string &ip)
    {
        Packet heard = Request({ip, "02:00:00:00:00:07"}, "10.0.0.1");
        heard.outerVlan = 100;
        heard.innerVlan = 200;
        port.Receive(heard);
    }

    void Forget(const std::string &ip)
    {
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_TBL_KEY key = {.IpAddr = Ip(ip)};
            ARP_TABLE_DelArpTable(ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx), ctx);
        });
    }

    static Wire Head(size_t length, uint32_t number)
    {
        return Wire()
            .U16(static_cast<uint16_t>(length))
            .U16(6)
            .Raw(board::Bytes(8))
            .U32(number)
            .U32(0)
            .U32(0x00080010)
            .U32(BackupService::PROFILE)
            .U16(5)
            .Raw(board::Bytes(10));
    }

    /// A message of the backup peer, in hexadecimal digits from its kind on.
    void Send(const std::string &text)
    {
        Wire body;
        for (size_t at = 0; at < text.size(); at += 2) {
            at += text[at] == ' ';
            body.U8(static_cast<uint8_t>(std::stoul(text.substr(at, 2), nullptr, 16)));
        }
        service.endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_RBS), Head(40 + body.size(), number++).Raw(body));
        board::Run();
    }

    /// What each message with data tells behind its head.
    std::vector<std::string> TakeData()
    {
        std::vector<std::string> texts;
        for (const board::Message &message : service.endpoint.TakeSent()) {
            const board::Bytes &bytes = message.bytes;
            if (bytes.at(3) != 6 || bytes.size() == 24) {
                continue;
            }
            EXPECT_EQ(board::Bytes(bytes.begin(), bytes.begin() + 40),
                      Head(bytes.size(), WireReader(bytes.data(), bytes.size()).U32(12)));
            std::string text;
            for (size_t at = 40; at < bytes.size(); at++) {
                char digits[3];
                std::snprintf(digits, sizeof digits, "%02x", bytes[at]);
                text += digits;
            }
            texts.push_back(text);
        }
        return texts;
    }

    Device device{{.partners = {ARP_COMP_TYPE_RBS, ARP_COMP_TYPE_RGM}}};
    Port port{device, 0};
    BackupService service{device};
    uint32_t number = 1;  // of the backup peer's next message
};

std::string Digits(std::string text)
{
    std::erase(text, ' ');
    return text;
}

TEST_F(PlayedPeer, AllVersionsAreSpokenToTheByte)
{
    const struct {
        uint8_t version;
        std::vector<std::string> transfer, deletion;
    } rows[] = {
        {ARP_RBP_V1,
         {"01 00 0304 0064 00c8 01 00 01 01 0000000000000000 0a000007 00c8 0064 020000000007 0000"},
         {"01 00 0304 0064 00c8 01 00 02 01 0000000000000000 0a000007 00c8 0064 020000000007 0000"}},
        {ARP_RBP_V2,
         {"81 00 0010 0001 000c 01020304 0064 00c8 08 01 0000",
          "81 00 0024 0001 0020 01020304 0064 00c8 00 00 0000 0001 0010 0a000007 0064 00c8 020000000007 0000",
          "81 00 0010 0001 000c 01020304 0064 00c8 08 02 0000"},
         {"81 00 0018 0001 0014 01020304 0064 00c8 00 00 0000 0002 0004 0a000007"}},
        {ARP_RBP_VERQ,
         {"86 00 002a 00020304 0000002a 01 01 00000001 0a000001 0064 0003 0001 0010"
          "0000 0064 0a000007 020000000007 0000",
          "86 00 001a 00020304 0000001a 01 01 00000002 0a000001 0064 0002 0000 0000"},
         {"86 00 002a 00020304 0000002a 01 01 00000003 0a000001 0064 0001 0001 0010"
          "0000 0064 0a000007 020000000007 0000"}},
    };
    for (const auto &row : rows) {
        SCOPED_TRACE(int{row.version});
        const auto expect = [&](const std::vector<std::string> &texts) {
            std::vector<std::string> digits;
            for (const std::string &text : texts) {
                digits.push_back(Digits(text));
            }
            EXPECT_EQ(TakeData(), digits);
        };
        Hear("10.0.0.7");
        Begin(BackupService::BACKUP, row.version);
        Device::Pass(3s);
        expect(row.transfer);
        Forget("10.0.0.7");
        Device::Pass(2s);
        expect(row.deletion);
        service.Tell(1, ARP_RBP_CHANNEL_DOWN);
    }
}

TEST_F(PlayedPeer, RequestsAreRepeatedLessAndLessUntilTheyAreAcknowledged)
{
    const std::string body = "00 0010 0001 000c 01020304 0000 0000 04 00 0000";
    Begin(BackupService::RECEIVE, ARP_RBP_V2);
    std::vector<int> seconds;
    for (int second = 1; second <= 130; second++) {
        Device::Pass(1s);
        for (const std::string &text : TakeData()) {
            EXPECT_EQ(text, Digits("82" + body));
            seconds.push_back(second);
        }
    }
    EXPECT_EQ(seconds, (std::vector{1, 7, 13, 19, 30, 46, 67, 93, 124}));
    const uint32_t &refused = device.Context()->rbp->flowCtrlNum;
    device.Refuse({.call = "ZEL_MsgFlowCtrlAlloc_F", .subject = service.endpoint.Id(), .times = board::ALWAYS});
    Device::Pass(12s);
    EXPECT_EQ(refused, 2) << "a request that waits needs no message; signs of life do";
    device.Allow();
    Send("83 " + body);
    Device::Pass(100s);
    EXPECT_EQ(TakeData(), std::vector<std::string>{});

    service.Tell(1, ARP_RBP_CHANNEL_DOWN);
    service.Tell(1, ARP_RBP_CHANNEL_UP);  // before a version is agreed on, the oldest is spoken, once
    Device::Pass(20s);
    EXPECT_EQ(TakeData(), std::vector{Digits("01 04 0304 0064 00c8 01 04 00000000000000000000")});
}

TEST_F(PlayedPeer, NoSecondHasMoreThanItsShare)
{
    device.Run([&](ARP_COMP_CB *ctx) {
        for (uint32_t host = 0; host < 1000; host++) {
            const ARP_TBL_KEY key = {.IpAddr = Ip("10.1.0.0") + host, .ArpType = ARP_TBL_TYPE_DYNAMIC};
            const ARP_TBL_DATA data = {.IfIndex = port.ifIndex, .MacAddr = Mac("02:00:00:00:00:07")};
            ARP_TABLE_AddBDTable(&key, ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx), &data, ctx);
        }
    });
    const uint32_t &sent = device.Context()->rbp->msgNum[ARP_RBP_SND_UPDATE];
    for (const uint8_t version : {ARP_RBP_V1, ARP_RBP_V2, ARP_RBP_VERQ}) {
        SCOPED_TRACE(int{version});
        Begin(BackupService::BACKUP, version);
        std::vector<uint32_t> shares;
        for (uint32_t before = sent; shares.size() < 4; before = sent) {
            Device::Pass(1s);
            shares.push_back(sent - before);
        }
        EXPECT_EQ(shares, (std::vector{400u, 400u, 200u, 0u}));
        service.Tell(1, ARP_RBP_CHANNEL_DOWN);
    }
}

TEST_F(PlayedPeer, ThePeerIsToldEverythingAgainFromTimeToTime)
{
    Hear("10.0.0.7");
    Begin(BackupService::BACKUP, ARP_RBP_V1);
    Device::Pass(3s);
    EXPECT_EQ(TakeData().size(), 1u);
    device.Show(ARP_MNT_SetAutoBackupTime, {"600"});
    Device::Pass(590s);
    EXPECT_EQ(TakeData().size(), 0u);
    Device::Pass(20s);
    EXPECT_EQ(TakeData().size(), 1u);
    device.Management().Create(ARP_SETTING_PRODUCT, board::Record(65).U32(32, 1));  // minutes
    Device::Pass(70s);
    EXPECT_EQ(TakeData().size(), 1u);
}

TEST_F(PlayedPeer, TransfersThatKeepLosingMessagesRaiseAnAlarm)
{
    const std::string entry = "0000 0064 0a000007 020000000007 0000";
    const auto transfer = [&](int sent) {
        Send("86 00 002a 00020304 0000002a 01 02 00000001 0a000001 0064 0003 0001 0010" + entry);
        Send("86 00 001a 00020304 0000001a 01 02 0000000" + std::to_string(sent) + " 0a000001 0064 0002 0000 0000");
        std::string text;
        for (const board::Report &report : device.Journal().Take(ARP_ALARM_BACKUP_FAILS)) {
            text += (report.kind == board::Report::ALARM ? "raised " : "cleared ") + report.arguments.at(0);
        }
        return text;
    };
    Begin(BackupService::RECEIVE, ARP_RBP_VERQ_COUNTED);
    const std::string index = std::to_string(port.ifIndex);
    for (const char *expected : {"", "", "", "", "raised "}) {
        EXPECT_EQ(transfer(3), *expected ? expected + index : "");
    }
    EXPECT_EQ(transfer(2), "cleared " + index);
    EXPECT_EQ(transfer(2), "");
    EXPECT_TRUE(device.Entry("10.0.0.7"));
}

/// One VerQ transfer with a single host; without its end it breaks off.
TEST_F(PlayedPeer, ATransferThatBreaksOffLeavesNoHostsBehind)
{
    const auto transfer = [&](const std::string &host, bool ends) {
        Send("86 00 002a 00020304 0000002a 01 01 00000001 0a000001 0064 0003 0001 0010 0000 0064 0a0000" + host +
             "020000000007 0000");
        if (ends) {
            Send("86 00 001a 00020304 0000001a 01 01 00000002 0a000001 0064 0002 0000 0000");
        }
    };
    Begin(BackupService::RECEIVE, ARP_RBP_VERQ);
    transfer("07", false);
    transfer("08", true);
    EXPECT_FALSE(device.Entry("10.0.0.7"));
    EXPECT_TRUE(device.Entry("10.0.0.8"));

    transfer("08", false);
    device.Run(ARP_RBP_ReqBackupByAll);  // this version has no requests, so nothing would come again
    Send("86 00 001a 00020304 0000001a 01 01 00000002 0a000001 0064 0002 0000 0000");
    EXPECT_TRUE(device.Entry("10.0.0.8"));
}

TEST_F(PlayedPeer, HostsOfThePeerAreOwnOnesWhenBackupIsTakenAway)
{
    using Deletion = std::pair<uint32_t, board::Record>;
    const Deletion profile = {ARP_SETTING_BACKUP_PROFILE, board::Record(12).U32(4, BackupService::PROFILE).U32(8, 5)};
    const Deletion id = {ARP_SETTING_BACKUP_ID, board::Record(24).U32(4, BackupService::PROFILE)};
    const Deletion binding = {ARP_SETTING_BACKUP_INTERFACE,
                              board::Record(16).U32(4, BackupService::PROFILE).U32(8, port.ifIndex)};
    for (const std::vector<Deletion> &deletions : {std::vector{binding}, {id, binding}, {profile}}) {
        service.Cover(port.ifIndex);
        Begin(BackupService::RECEIVE, ARP_RBP_VERQ);
        Send(
            "86 00 002a 00020304 0000002a 01 01 00000001 0a000001 0064 0003 0001 0010"
            "0000 0064 0a000007 020000000007 0000");
        EXPECT_EQ(device.Entry("10.0.0.7")->key.ArpType, ARP_TBL_TYPE_BACKUP);
        for (const auto &[classId, record] : deletions) {
            device.Management().Delete(classId, record);
        }
        EXPECT_EQ(device.Entry("10.0.0.7")->key.ArpType, ARP_TBL_TYPE_DYNAMIC) << deletions.size();
        Forget("10.0.0.7");
    }
}

TEST_F(PlayedPeer, HostsThatCameWhileNoVersionWasAgreedOnAreToldAfterwards)
{
    Begin(BackupService::BACKUP, ARP_RBP_V1);
    Device::Pass(3s);
    service.Tell(2, ARP_RBP_NO_VERSION);
    Hear("10.0.0.7");
    Device::Pass(2s);
    service.Tell(2, ARP_RBP_V1);
    Device::Pass(3s);
    EXPECT_EQ(TakeData().size(), 1u);
}

TEST_F(PlayedPeer, RequestsInOneMessageAreAnsweredTogether)
{
    Begin(BackupService::EQUAL, ARP_RBP_V2);
    Device::Pass(3s);
    TakeData();
    const std::string item = "0001 000c 01020304 0064 00c8 05 00 0000";
    Send("82 00 0030" + item + item + item);
    EXPECT_EQ(TakeData().size(), 3u) << "an answer, a beginning and an end";
}

/// Otherwise a host that is gone would come back to the backup peer each time the device tells it everything.
TEST_F(PlayedPeer, AHostThatThePeerGaveUpIsToldAgainOnlyWhenItAnswered)
{
    const auto tell = [&](const std::string &code) {
        Send("86 00 002a 00020304 0000002a 01 01 00000001 0a000001 0064" + code + "0001 0010" +
             "0000 0064 0a000007 020000000007 0000");
    };
    Begin(BackupService::EQUAL, ARP_RBP_V2);
    tell("0000");
    tell("0001");  // it is gone
    Device::Pass(3s);
    EXPECT_TRUE(device.Entry("10.0.0.7")) << "it is asked for first";
    TakeData();
    Send("82 00 0010 0001 000c 01020304 0064 00c8 05 00 0000");
    EXPECT_EQ(TakeData().size(), 3u) << "an answer, a beginning and an end";
    Hear("10.0.0.7");
    Device::Pass(2s);
    EXPECT_EQ(TakeData().size(), 1u);
}

/// Every message that the backup peer may send, whole and cut anywhere, with wrong lengths inside.
TEST_F(PlayedPeer, MessagesThatAreShorterThanTheyTellDoNoHarm)
{
    const std::string entry = "0a000007 0064 00c8 020000000007 0000";
    const std::string messages[] = {
        "01 00 0304 0064 00c8 01 00 01 01 0000000000000000" + entry,
        "01 04 0304 0064 00c8 01 04 00000000000000000000",
        "81 00 0024 0001 0020 01020304 0064 00c8 00 00 0000 0001 0010" + entry,
        "82 00 0010 0001 000c 01020304 0064 00c8 05 00 0000",
        "83 00 0010 0001 000c 01020304 0064 00c8 05 00 0000",
        "86 00 ffff 00020304 ffffffff 01 02 00000001 0a000001 0000 0003 ffff ffff 0000 0064 0a000007 020000000007 0000",
    };
    Hear("10.0.0.9");
    for (const BackupService::Role role : {BackupService::RECEIVE, BackupService::EQUAL, BackupService::BACKUP}) {
        Begin(role, ARP_RBP_VERQ_COUNTED);
        for (const std::string &message : messages) {
            const std::string digits = Digits(message);
            for (size_t length = 0; length <= digits.size(); length += 2) {
                Send(digits.substr(0, length));
            }
        }
        Device::Pass(2s);
        EXPECT_EQ(device.Run(CheckBookkeeping), "");
    }
    EXPECT_TRUE(device.Entry("10.0.0.7") && device.Entry("10.0.0.9"));
    device.ExpectCleanEnd();
}

// ---- the service

TEST_F(PlayedPeer, TheServiceHearsFromTheDeviceEverySixSeconds)
{
    service.endpoint.Leave();
    board::Run();
    service.endpoint.Return();
    board::Run();
    std::vector<int> seconds;
    for (int second = 1; second <= 20; second++) {
        Device::Pass(1s);
        for (const board::Message &message : service.endpoint.TakeSent()) {
            if (message.bytes.at(3) == 6) {
                EXPECT_EQ(message.bytes,
                          Wire().U16(24).U16(6).Raw(board::Bytes(8)).U32(1 + seconds.size()).U32(0).U32(3 << 16));
                seconds.push_back(second);
            }
        }
    }
    EXPECT_EQ(seconds, (std::vector{7, 13, 19}));
}

TEST_F(PlayedPeer, ServicesAreAskedForAgainUntilTheyAreAcknowledged)
{
    const auto asked = [&] {
        std::vector<std::string> texts;
        for (const board::Message &message : service.endpoint.TakeSent()) {
            const board::Bytes &bytes = message.bytes;
            const bool isAboutServices = bytes.at(3) == 3 || bytes[3] == 4;
            for (size_t item = 20; isAboutServices && item < bytes.size(); item += 20) {
                texts.push_back((bytes[3] == 3 ? "+" : "-") + std::to_string(bytes.at(item + 1)) +
                                (bytes.at(item + 10) ? " option " + std::to_string(bytes[item + 10]) : ""));
            }
        }
        return texts;
    };
    using Texts = std::vector<std::string>;
    EXPECT_EQ(asked(), (Texts{"+1", "+2 option 2"}));
    service.answers = false;
    service.SetRole(BackupService::EQUAL);
    EXPECT_EQ(asked(), Texts{"+2 option 3"});
    Device::Pass(5s);
    EXPECT_EQ(asked(), Texts{"+2 option 3"});
    service.endpoint.SetFlowControl(true);
    service.SetRole(BackupService::BACKUP);
    Device::Pass(10s);
    EXPECT_EQ(asked(), Texts{});
    service.answers = true;
    service.endpoint.SetFlowControl(false);
    board::Run();
    EXPECT_EQ(asked(), Texts{"+2 option 1"});
    Device::Pass(10s);
    EXPECT_EQ(asked(), Texts{});

    service.endpoint.SetFlowControl(true);
    WithoutMemory(device, [&] { service.SetRole(BackupService::EQUAL); });
    service.endpoint.SetFlowControl(false);
    board::Run();
    EXPECT_EQ(asked(), (Texts{"+1", "+2 option 3"})) << "nobody remembers for which one it was";

    device.Management().Delete(ARP_SETTING_INTERFACE, board::Record().U32(0, port.ifIndex));
    EXPECT_EQ(asked(), (Texts{"-1", "-2"})) << "nothing is left to back up";
}

TEST_F(PlayedPeer, OnlyThePrimaryBoardTalksToTheService)
{
    Hear("10.0.0.7");
    device.Board().StopPrimary();
    service.endpoint.TakeSent();
    service.SetRole(BackupService::BACKUP);
    Device::Pass(20s);
    EXPECT_TRUE(service.endpoint.TakeSent().empty());
    service.services.clear();
    device.Board().BecomePrimary();
    service.SetRole(BackupService::BACKUP);  // repeated, since nobody acknowledged it
    Device::Pass(6s);
    EXPECT_EQ(service.services.size(), 2u);
    service.Tell(1, ARP_RBP_CHANNEL_UP);
    service.Tell(2, ARP_RBP_V1);
    Device::Pass(3s);
    EXPECT_EQ(TakeData().size(), 1u);
}

// ---- configuration

TEST_F(RemoteBackup, AnInterfaceTakesTheRoleThatItsProfileHadBeforeIt)
{
    for (auto &[member, role] : {std::pair(&one, BackupService::BACKUP), std::pair(&other, BackupService::RECEIVE)}) {
        member->Management().Delete(ARP_SETTING_BACKUP_INTERFACE,
                                    board::Record(16).U32(4, BackupService::PROFILE).U32(8, member->port.ifIndex));
        member->service.SetRole(role);
        member->service.Cover(member->port.ifIndex);
    }
    Connect(ARP_RBP_VERQ_COUNTED);
    one.Hear("10.0.0.7");
    Device::Pass(3s);
    EXPECT_EQ(other.Knows("10.0.0.7"), "backup " + MAC);
}

TEST_F(RemoteBackup, SubInterfacesFollowTheirMainInterfaceUnlessTheyHaveAProfileOfTheirOwn)
{
    board::Management &management = one.Management();
    const auto profileOf = [&](uint32_t ifIndex) {
        return one.Run([&](ARP_COMP_CB *ctx) {
            const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
            return ifnet->rbp ? ifnet->rbp->RbpIndex : 0;
        });
    };
    const uint32_t main = one.port.ifIndex;
    const auto addSub = [&](uint16_t vlanId) {
        return one.host::Device::AddInterface({.address = "", .mainIfIndex = main, .outerVlan = vlanId});
    };
    const uint32_t sub = addSub(10);
    EXPECT_EQ(profileOf(sub), BackupService::PROFILE) << "it came later";
    const board::Record own = board::Record(16).U32(4, 8).U32(8, sub);
    management.Create(ARP_SETTING_BACKUP_INTERFACE, own);
    EXPECT_EQ(profileOf(sub), BackupService::PROFILE) << "there is no such profile yet";
    management.Create(ARP_SETTING_BACKUP_PROFILE, board::Record(12).U32(4, 8).U32(8, 5));
    EXPECT_EQ(profileOf(sub), 8u) << "what was configured before is found";

    const board::Record covering = board::Record(16).U32(4, BackupService::PROFILE).U32(8, main).U32(12, 1);
    management.Create(ARP_SETTING_BACKUP_INTERFACE, covering);
    EXPECT_EQ(profileOf(sub), 8u);
    management.Delete(ARP_SETTING_BACKUP_INTERFACE, own);
    EXPECT_EQ(profileOf(sub), BackupService::PROFILE);

    const uint32_t other = addSub(11);
    management.Create(ARP_SETTING_BACKUP_INTERFACE, board::Record(16).U32(4, BackupService::PROFILE).U32(8, other));
    management.Set(ARP_SETTING_BACKUP_INTERFACE, board::Record(covering).U32(12, 0));
    EXPECT_EQ(profileOf(sub), 0u);
    EXPECT_EQ(profileOf(other), BackupService::PROFILE) << "it has a record of its own";
    management.Delete(ARP_SETTING_BACKUP_INTERFACE, board::Record(16).U32(4, BackupService::PROFILE).U32(8, other));
    EXPECT_EQ(profileOf(other), 0u);
    management.Set(ARP_SETTING_BACKUP_INTERFACE, covering);
    EXPECT_EQ(profileOf(sub), BackupService::PROFILE);

    management.Create(ARP_SETTING_BACKUP_INTERFACE, own);
    EXPECT_EQ(profileOf(sub), 8u);
    management.Delete(ARP_SETTING_BACKUP_PROFILE, board::Record(12).U32(4, 8).U32(8, 5));
    EXPECT_EQ(profileOf(sub), BackupService::PROFILE);

    const board::Record id = board::Record(24).U32(4, BackupService::PROFILE).U32(8, 5);
    management.Create(ARP_SETTING_BACKUP_ID, id);
    management.Delete(ARP_SETTING_BACKUP_ID, id);
    EXPECT_EQ(profileOf(sub), BackupService::PROFILE) << "a profile outlives its id";
    management.Delete(ARP_SETTING_BACKUP_INTERFACE, covering);
    EXPECT_EQ(profileOf(main) + profileOf(sub), 0u);
    one.ExpectCleanEnd();
}

}  // namespace

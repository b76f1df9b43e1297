// Two devices serve the same network and back each other up.

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbpadp.h"
#include "backup_service.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "table/arp_bas_table_delete.h"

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

/// A device whose only interface under the profile ends VLAN 200 in VLAN 100, and a peer that is played.
struct Format : testing::Test {
    Format()
    {
        const uint32_t main = device.AddInterface({.address = ""}).ifIndex;
        host::Interface interface = {.address = "10.0.0.1/8", .mainIfIndex = main, .outerVlan = 100, .innerVlan = 200};
        port.ifIndex = device.host::Device::AddInterface(interface);
        device.Management().Create(0x0859a1bc, board::Record(16).U32(0, port.ifIndex).U16(8, 100).U16(10, 200));
        service.Cover(port.ifIndex);
        Device::Pass(5s);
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
            const Wire head = Wire()
                                  .U16(static_cast<uint16_t>(bytes.size()))
                                  .U16(6)
                                  .Raw(board::Bytes(8))
                                  .U32(WireReader(bytes.data(), bytes.size()).U32(12))
                                  .U32(0)
                                  .U32(0x00080010)
                                  .U32(BackupService::PROFILE)
                                  .U16(5)
                                  .Raw(board::Bytes(10));
            EXPECT_EQ(board::Bytes(bytes.begin(), bytes.begin() + 40), head);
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
};

std::string Digits(std::string text)
{
    std::erase(text, ' ');
    return text;
}

TEST_F(Format, AllVersionsAreSpokenToTheByte)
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
    service.SetRole(BackupService::BACKUP);
    for (const auto &row : rows) {
        SCOPED_TRACE(int{row.version});
        Packet heard = Request({"10.0.0.7", "02:00:00:00:00:07"}, "10.0.0.1");
        heard.outerVlan = 100;
        heard.innerVlan = 200;
        port.Receive(heard);
        const auto expect = [&](const std::vector<std::string> &texts) {
            std::vector<std::string> digits;
            for (const std::string &text : texts) {
                digits.push_back(Digits(text));
            }
            EXPECT_EQ(TakeData(), digits);
        };
        service.Tell(1, ARP_RBP_CHANNEL_UP);
        service.Tell(2, row.version);
        Device::Pass(3s);
        expect(row.transfer);
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_TABLE_DelArpTable(const_cast<ARP_TBL_ENTRY *>(device.Entry("10.0.0.7")), ctx);
        });
        Device::Pass(2s);
        expect(row.deletion);
        service.Tell(1, ARP_RBP_CHANNEL_DOWN);
    }
}

}  // namespace

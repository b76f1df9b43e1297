#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_buffer.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"

namespace {

using namespace std::chrono_literals;

constexpr uint32_t CHANNEL = ARP_MSG_IID(ARP_SUBINTF_ARP_HA);

/// One of two boards of a device: both have the same configuration.
struct Half : lab::Device {
    Half(uint32_t pid, board::Role role) : Device({.place = {.pid = pid, .cid = pid + 1}, .role = role}) {}

    lab::Port port = AddInterface({.address = "10.0.0.1/8", .ifIndex = 5});

    void Learn(uint32_t first, uint32_t count, uint8_t mac = 7)
    {
        Run([&](ARP_COMP_CB *ctx) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
            for (uint32_t ip = first; ip < first + count; ip++) {
                const ARP_TBL_KEY key = {.IpAddr = lab::Ip("10.0.0.0") + ip, .ArpType = ARP_TBL_TYPE_DYNAMIC};
                const ARP_TBL_DATA data = {.IfIndex = port.ifIndex, .MacAddr = {{2, 0, 0, 0, 0, mac}}};
                ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
            }
            ARP_BUFFER_Flush(ctx);
        });
    }

    void Forget(uint32_t first, uint32_t count)
    {
        Run([&](ARP_COMP_CB *ctx) {
            for (uint32_t ip = first; ip < first + count; ip++) {
                const ARP_TBL_KEY key = {.IpAddr = lab::Ip("10.0.0.0") + ip};
                ARP_TABLE_DelArpTable(ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx), ctx);
            }
            ARP_BUFFER_Flush(ctx);
        });
    }

    /// The learnt hosts, with the last byte of their MACs.
    std::map<uint32_t, uint8_t> Hosts()
    {
        std::map<uint32_t, uint8_t> hosts;
        const ARP_IFNET *ifnet = Run([&](ARP_COMP_CB *ctx) { return ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx); });
        for (const ARP_TBL_ENTRY &entry : ARP_RBT_Each<&ARP_TBL_ENTRY::ifNode>(ifnet->linkedEntries)) {
            if (entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
                hosts[entry.key.IpAddr - lab::Ip("10.0.0.0")] = entry.MacAddr.byte[5];
            }
        }
        return hosts;
    }
};

class Standby : public testing::Test {
protected:
    Half primary{0x08590001, board::PRIMARY}, standby{0x08590101, board::STANDBY};
    /// Counts the messages between them; true: this one gets lost.
    std::function<bool()> loses = [] { return false; };
    int messages = 0;

    void Connect(Half &from, Half &to)
    {
        from.Peer(to.place.cid).onMessage = [this, &from, &to](const board::Message &message) {
            messages++;
            if (!loses()) {
                to.Peer(from.place.cid).Send(message.receiveId, message.bytes);
            }
        };
    }

    Standby()
    {
        Connect(primary, standby);
        Connect(standby, primary);
    }
};

TEST_F(Standby, HoldsWhatThePrimaryHolds)
{
    primary.Learn(2, 500);
    primary.Board().NewStandby(standby.place.cid);
    lab::Device::Pass(1s);
    EXPECT_EQ(standby.Hosts().size(), 500u);
    EXPECT_EQ(standby.Hosts(), primary.Hosts());
    primary.Learn(400, 300, 8);
    primary.Forget(2, 100);
    lab::Device::Pass(1s);
    EXPECT_EQ(standby.Hosts().size(), 598u);
    EXPECT_EQ(standby.Hosts(), primary.Hosts());
}

}  // namespace

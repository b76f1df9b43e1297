// What the forwarding engine tells of hosts behind the ports of a VLAN.

#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "lab.h"

namespace {

using namespace lab;

constexpr uint16_t VLAN = 10;
const Host OWN{"192.0.2.1", "02:00:00:00:00:01"}, HOST{"192.0.2.7", "02:00:00:00:00:07"};

struct Notices : testing::Test {
    Device device{{.expireTime = 300, .partners = {ARP_COMP_TYPE_FES}}};
    Port vlanIf = device.AddInterface({.phyType = ARP_IF_VLANIF});
    uint32_t first = device.AddInterface({.address = ""}).ifIndex,
             second = device.AddInterface({.address = ""}).ifIndex;

    Notices()
    {
        device.Management().Create(ARP_SETTING_VLANIF, settings::VlanIf{.ifIndex = vlanIf.ifIndex, .vlan = VLAN});
        for (const uint32_t port : {first, second}) {
            const auto member = static_cast<uint16_t>(VLAN << 4 | ARP_PV_FORWARDING << 1 | 1);
            device.interfaces.Notify({.type = ARP_IFM_KEY_VLAN, .vlanId = VLAN}, ARP_IFM_ATTR_PV_MEMBER,
                                     Wire().U32(port).U16(0).U16(member));
        }
        device.Pass(30s);
        Hear();
    }

    /// A packet of the host comes by the first port, a while ago.
    void Hear()
    {
        board::Packet &request = vlanIf.Queue(Request(HOST, OWN.ip));
        request.Common().vlanOrBdId = VLAN;
        request.info[MBUF_INFO_LINK].U32(20, first);  // the port in its only record
        board::Run();
        device.Pass(100s);
        vlanIf.TakeSent();
    }

    void Tell(uint16_t type, const Wire &value)
    {
        device.Notice(type, value);
        board::Run();
    }

    Wire Missed() const
    {
        return Wire().U32(Ip("192.0.2.8")).U32(vlanIf.ifIndex).U32(0).U32(0).U32(0);
    }

    static Wire Moved(uint32_t port, const std::string &mac = HOST.mac)
    {
        const ARP_MAC bytes = Mac(mac);
        return Wire().U32(Ip(HOST.ip)).Raw({bytes.byte, bytes.byte + 6}).U16(VLAN).U32(0).U32(port);
    }

    Wire InUse() const
    {
        return Wire().U32(Ip(HOST.ip)).U32(vlanIf.ifIndex).U32(0).U32(0);
    }

    Wire Aged() const
    {
        return Wire().U16(1048).U16(0).U32(Ip(HOST.ip)).U32(vlanIf.ifIndex);
    }

    /// Seconds until the host is asked again.
    int Calm()
    {
        for (int second = 0; second < 1000; second++) {
            if (!vlanIf.TakeSent().empty()) {
                return second;
            }
            device.Pass(1s);
        }
        return -1;
    }

    uint32_t PortOfHost()
    {
        const ARP_TBL_ENTRY *entry = device.Entry(HOST.ip);
        return entry ? entry->WorkIfIndex : 0;
    }
};

TEST_F(Notices, MoveAnEntryToThePortThatItsHostIsBehind)
{
    EXPECT_EQ(PortOfHost(), first);
    Tell(28, Moved(second));
    EXPECT_EQ(PortOfHost(), second);
    EXPECT_EQ(Calm(), 285);

    Tell(28, Moved(99));  // no port of the VLAN
    Tell(28, Moved(first, "02:00:00:00:00:08"));
    EXPECT_EQ(PortOfHost(), second);
}

TEST_F(Notices, KeepAnEntryFreshOrHaveItsHostProbed)
{
    Tell(40, InUse());
    EXPECT_EQ(Calm(), 285);
    Tell(43, Aged());
    EXPECT_EQ(Calm(), 0);
    Tell(43, Aged());  // asked already
    EXPECT_GE(Calm(), 5);
}

TEST_F(Notices, ChangeNothingWhenTheyAreCutShort)
{
    const std::pair<uint16_t, Wire> notices[] = {{1, Missed()}, {28, Moved(second)}, {40, InUse()}, {43, Aged()}};
    for (const auto &[type, value] : notices) {
        for (size_t length = 0; length < value.size(); length++) {
            Tell(type, Wire().Raw({value.begin(), value.begin() + static_cast<long>(length)}));
        }
    }
    EXPECT_EQ(PortOfHost(), first);
    EXPECT_EQ(Calm(), 185);
}

TEST_F(Notices, ComeByPipeForManyEntriesAtOnce)
{
    const auto sighting = [&](uint32_t port) {
        Wire record;
        return record.U16(VLAN).U16(0).U32(Ip(HOST.ip)).U32(0).U32(0).U32(port).U32(vlanIf.ifIndex).U32(0).U32(0);
    };
    const auto send = [&](const std::vector<Wire> &values) {
        Wire items;
        for (const Wire &value : values) {
            items.U16(1).U16(static_cast<uint16_t>(value.size())).Raw(value);
        }
        board::Packet &buffer = vlanIf.Queue(Request(HOST, OWN.ip));
        buffer.data = Wire().U16(0).U16(static_cast<uint16_t>(items.size())).Raw(items);
        buffer.flags2 = MBUF_FLAG2_TIME_UPDATE;
        board::Run();
    };
    const Wire cut = Wire().Raw(board::Bytes(31));
    send({sighting(second), cut, sighting(first)});  // on a port where the host is not; and behind a broken one
    EXPECT_EQ(Calm(), 185);
    Hear();
    send({sighting(second), sighting(first), cut});
    EXPECT_EQ(Calm(), 285);
}

}  // namespace

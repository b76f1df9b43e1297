// Hosts of a bridge domain that reaches them through an M-LAG.

#include "mlag/pair.h"
#include "protocol/arp_bas_packet.h"

namespace {

using namespace lab;

/// How the M-LAG's port belongs to the bridge domain.
enum Kind { SUB_INTERFACE, SUB_INTERFACE_AND_VNI, BOUND_VLAN };  // with VNI the devices give the domain other numbers

struct DomainDevice : MlagDevice {
    static constexpr uint32_t SUB = 201, VNI = 5010;
    static constexpr uint16_t TAG = 20;

    DomainDevice(Kind kind, const std::string &number, uint32_t bd, Plan plan = {})
        : MlagDevice("192.0.2." + number, "02:00:00:00:00:0" + number, std::move(plan)),
          kind(kind),
          bd(kind == SUB_INTERFACE_AND_VNI ? bd : 10),
          member(kind == BOUND_VLAN ? MLAG_PORT : SUB),
          ip("198.51.100." + number)
    {
        constexpr uint32_t GATEWAY = 0x0859AFAF, MEMBER = 0x09E2AF0C, BOUND = 0x09E2B3C1, BD_VNI = 0x0A20B20A;
        gateway = AddInterface({.address = ip + "/24", .mac = address.mac, .phyType = ARP_IF_VBDIF, .ifIndex = 60});
        Management().Create(GATEWAY, board::Record(12).U32(0, gateway.ifIndex).U32(4, this->bd));
        Pass(1s);
        if (kind == BOUND_VLAN) {
            Management().Create(BOUND, board::Record(14).U32(4, this->bd).U16(8, TAG));
            interfaces.JoinVlan(PEER_LINK, TAG, ARP_PV_FORWARDING);
        } else {
            host::Interface sub = {.address = "", .ifIndex = SUB};
            sub.mainIfIndex = MLAG_PORT;
            sub.outerVlan = TAG;
            host::Device::AddInterface(sub);
            Management().Create(MEMBER, board::Record(13).U32(0, SUB).U32(8, this->bd));
        }
        if (kind == SUB_INTERFACE_AND_VNI) {
            Management().Create(BD_VNI, board::Record(22).U32(0, this->bd).U32(8, VNI));
            Run([](ARP_COMP_CB *ctx) { ctx->spec->syncInVniMode = 1; });
        }
        Pass(1s);
        SetMember(true);
    }

    /// The interface manager tells of the link to the M-LAG.
    void SetMember(bool up)
    {
        if (kind == BOUND_VLAN) {
            interfaces.JoinVlan(MLAG_PORT, TAG, up ? ARP_PV_FORWARDING : ARP_PV_DOWN);
        } else {
            interfaces.SetState(SUB, up);
            interfaces.Set({.ifIndex = SUB}, ARP_IFM_ATTR_PORT_LINK, Wire().U32(up));
        }
        board::Run();
    }

    void HearInDomain(const Host &host)
    {
        board::Packet &buffer = gateway.Queue(Request(host, ip));
        buffer.Common().vlanOrBdId = bd;
        buffer.Common().linkKind = ARP_LINK_KIND_BD;
        buffer.info[MBUF_INFO_LINK].U32(20, MLAG_PORT);
        buffer.AddLink(TAG_LINK, 16, board::Record().U16(4, TAG).U32(8, member));
        board::Run();
    }

    std::string Find(const Host &host)
    {
        const std::string place = Place(host);
        return place == std::to_string(member) ? "M-LAG" : place;
    }

    const Kind kind;
    const uint32_t bd, member;
    const std::string ip;
    Port gateway{*this, 0};
};

TEST(Domains, HostsFollowTheLinksOfTheirMlag)
{
    for (const Kind kind : {SUB_INTERFACE, SUB_INTERFACE_AND_VNI, BOUND_VLAN}) {
        SCOPED_TRACE(kind);
        DomainDevice left(kind, "1", 10), right(kind, "2", 30, {.place = {.pid = 0x08590011, .cid = 0x08590012}});
        left.other = &right;
        right.other = &left;
        left.Open();
        right.Open();
        Device::Pass(10s);
        const Host host{"198.51.100.7", "02:00:00:00:00:07"};
        const auto places = [&](std::chrono::seconds later) {
            Device::Pass(later);
            return left.Find(host) + ", " + right.Find(host);
        };
        EXPECT_EQ(left.Place({right.ip, right.address.mac}), "peer link");

        left.HearInDomain(host);
        EXPECT_EQ(places(1s), "M-LAG, M-LAG");

        left.SetMember(false);
        left.SetLinks(false, true);
        right.SetLinks(true, false);
        EXPECT_EQ(places(3s), "peer link, M-LAG");

        left.SetMember(true);
        left.SetLinks(true, true);
        right.SetLinks(true, true);
        EXPECT_EQ(places(10s), "M-LAG, M-LAG");

        left.SetLinks(false, false);  // the M-LAG is known to be down before its ports are
        right.SetLinks(false, false);
        left.SetMember(false);
        right.SetMember(false);
        EXPECT_EQ(places(30s), "none, none");
        left.ExpectCleanEnd();
        right.ExpectCleanEnd();
    }
}

}  // namespace

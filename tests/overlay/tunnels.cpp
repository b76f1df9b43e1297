// Entries of hosts behind VXLAN tunnels.

#include "bookkeeping.h"
#include "bridge_domain.h"
#include "chance.h"
#include "engine.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_nvo3.h"
#include "overlay/arp_bas_tunnel.h"
#include "protocol/arp_bas_packet.h"
#include "qmb_board.h"
#include "tunnel_service.h"
#include "statistics/alarms.h"

namespace {

using namespace lab;

// Follows hosts behind VXLAN tunnels from the packet, announcement or configuration that names
// them to their entry and to a forwarding engine's copy. `Overlay` is a device with a gateway, a
// VNI and a tunnel service, and its methods bring in hosts in each of those ways. `Boards` joins
// two of them as primary and standby, with an engine that moves along on a switch-over. IPv6
// tunnels are named to the engine by an index, so many checks ask whether entries and tunnels
// agree on it after either has changed. `Ways` reads the answer from the engine and `RightWays`
// from the device.
const Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OTHER{"192.0.2.8", "02:00:00:00:00:08"};
constexpr uint32_t DATA_CENTRE = 5;  // a product type
const TunnelEnd HERE("198.51.100.1"), THERE("198.51.100.2"), HERE6(1), THERE6(2);

/// A bridge domain with a gateway, whose VNI reaches other devices through tunnels.
struct Overlay : Bridge {
    // The plan must have its partners before `Bridge` starts the device with it, hence the static
    // helper in the initialiser. The service needs the finished device and comes after it.
    explicit Overlay(Plan plan = {}) : Bridge(WithPartners(std::move(plan))), service(*this)
    {
        const board::Bytes ipv6(HERE6.bytes.begin(), HERE6.bytes.end());
        // Both local ends are set here, so the same device can be reached through IPv4 and IPv6
        // tunnels.
        Management().Create(ARP_SETTING_TUNNEL_SOURCE, settings::TunnelSource{.ip = Ip("198.51.100.1"), .ipv6 = ipv6});
        Set({.suppress = true});
        BindVni();
        gateway = AddGateway().ifIndex;
    }

    static Plan WithPartners(Plan plan)
    {
        // Replaces the partners that a caller put into the plan; other settings, such as the role
        // and the product type, are kept.
        plan.partners = {ARP_COMP_TYPE_VSTM, ARP_COMP_TYPE_NVO3, ARP_COMP_TYPE_FES};
        return plan;
    }

    /// A host asks for the gateway through a tunnel.
    void Hear(const lab::Host &host, const Tunnel &through)
    {
        constexpr uint16_t TUNNEL = 14, TUNNEL6 = 21;
        // Both ends must be of one family, since the length is taken from the near end alone.
        const size_t length = through.from.isIpv6 ? 16 : 4;
        const auto bytes = [&](const TunnelEnd &end) {
            return board::Bytes(end.bytes.begin(), end.bytes.begin() + length);
        };
        board::Packet &packet = Port(*this, gateway).Queue(Request(host, "192.0.2.1"));
        // The packet has to look as if it had come in on the gateway itself, within its bridge
        // domain, and not on a port.
        packet.Common().receiveIfIndex = gateway;
        packet.Common().vlanOrBdId = BD;
        packet.Common().linkKind = ARP_LINK_KIND_BD;
        // The far end comes first, at offset 24, as it is the one that sent the packet. The
        // device's own end follows at 28 for IPv4 or at 40 for IPv6.
        packet.AddLink(through.from.isIpv6 ? TUNNEL6 : TUNNEL, through.from.isIpv6 ? 84 : 52,
                       board::Record()
                           .U8(8, through.from.isIpv6 ? 42 : 39)
                           .U32(16, 1)
                           .U32(20, VNI)
                           .Raw(24, bytes(through.to))
                           .Raw(24 + length, bytes(through.from)));
        Pass(1s);
    }

    /// Another device announces a host behind its tunnel end, which gets a redirect entry, or withdraws it.
    void AnnounceBehind(const lab::Host &host, const TunnelEnd &end)
    {
        // `Announce` fills the image for an IPv4 tunnel end, and the callback changes it before it
        // is sent. For IPv6 the IPv4 address must be cleared and the length set to 16 along with
        // the new address.
        Announce(host, "198.51.100.2", [&](ARP_BSUPP_NODE &image) {
            image.ArpType = 3;
            if (end.isIpv6) {
                image.uiVtepIpLen = 16;
                image.uiVtepIp = 0;
                std::copy(end.bytes.begin(), end.bytes.end(), image.vtepIpv6);
            }
        });
        Pass(1s);
    }

    /// The configuration of a host behind a tunnel.
    board::Record StaticBehind(const lab::Host &host, const std::string &end)
    {
        constexpr uint32_t TO_TUNNEL = 1;
        // Offsets count from the start of the packed record: the near end is at 42 and the far end
        // at 46, which ends it at 50 bytes.
        return board::Record(50)
            .U32(0, Ip(host.ip))
            .Raw(12, settings::BytesOf(Mac(host.mac)))
            .U32(18, gateway)
            .U32(22, TO_TUNNEL)
            .U32(26, VNI)
            .U32(42, Ip("198.51.100.1"))
            .U32(46, Ip(end));
    }

    /// The configuration of a host behind an IPv6 tunnel.
    board::Record StaticOver(const lab::Host &host, const TunnelEnd &end)
    {
        const auto bytes = [](const auto &array) { return board::Bytes(std::begin(array), std::end(array)); };
        // This record has another layout than the IPv4 one: the VNI is at 18, the two 16-byte ends
        // are at 22 and 38, and the gateway comes last, at 54.
        return board::Record(58)
            .U32(0, Ip(host.ip))
            .Raw(12, bytes(Mac(host.mac).byte))
            .U32(18, VNI)
            .Raw(22, bytes(HERE6.bytes))
            .Raw(38, bytes(end.bytes))
            .U32(54, gateway);
    }

    /// What an address has: '-' nothing, or the type of its entry.
    char Has(const lab::Host &host)
    {
        const ARP_TBL_ENTRY *entry = Entry(host.ip);
        // The type is an index into the string: 1 gives S, 2 gives D, 7 gives C and 8 gives R.
        return entry ? "-SDBI-FCR"[entry->key.ArpType] : '-';
    }

    uint32_t Tunnels()
    {
        // Counts tunnels from the service and those that were made for a configured host alike.
        return Context()->vxlan->tunnels.count;
    }

    TunnelService service;
    uint32_t gateway;
};

TEST(TunnelEntries, LearntHostsGoWithTheirVniAndAreProbedWhenTheTunnelIsDown)
{
    // Two VNIs, so that one can be withdrawn while the host's own stays.
    const Tunnel tunnel{HERE, THERE, {VNI, VNI + 1}};
    Overlay device;
    device.Hear(HOST, tunnel);
    EXPECT_EQ(device.Has(HOST), '-') << "through a tunnel that isn't known";

    device.service.Add(tunnel);
    device.Hear(HOST, tunnel);
    EXPECT_EQ(device.Has(HOST), 'D');
    // The host was learnt in VNI, so losing VNI + 1 must not touch it.
    device.service.RemoveVni(tunnel, VNI + 1);
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), 'D');
    device.service.RemoveVni(tunnel, VNI);
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), '-');

    device.service.Add(tunnel);
    device.Hear(HOST, tunnel);
    device.Hear(OTHER, tunnel);
    // Drops the packets heard so far, so that the next call counts just the probes.
    device.Heard();
    // The same tunnel is told again, now as down. Its hosts stay for the moment, but both are
    // probed, which makes two packets.
    device.service.Add({HERE, THERE, {VNI}, false});
    EXPECT_EQ(device.Heard().size(), 2u);
    // OTHER speaks up and HOST doesn't. After a minute the silent one is gone and the other is
    // still there, though the tunnel is down.
    device.Hear(OTHER, tunnel);
    Device::Pass(1min);
    EXPECT_EQ(device.Has(HOST), '-');
    EXPECT_EQ(device.Has(OTHER), 'D');
    device.service.Remove(tunnel);
    Device::Pass(1s);
    EXPECT_EQ(device.Has(OTHER), '-');
    device.ExpectCleanEnd();
}

TEST(TunnelEntries, ConfiguredHostsMakeTheTunnelThatNobodyTold)
{
    Overlay device;
    const board::Record host = device.StaticBehind(HOST, "198.51.100.2");
    // The service never told of this tunnel, so the configured host has to make it, and the tunnel
    // goes again with that host.
    device.Management().Create(ARP_SETTING_STATIC_DOMAIN_HOST, host);
    EXPECT_EQ(device.Tunnels(), 1u);
    device.Management().Delete(ARP_SETTING_STATIC_DOMAIN_HOST, host);
    EXPECT_EQ(device.Tunnels(), 0u);

    device.Management().Create(ARP_SETTING_STATIC_DOMAIN_HOST, host);
    device.service.Add({HERE, THERE});  // has no VNI yet
    // Now the service has the tunnel too, so it must survive the configuration that made it.
    device.Management().Delete(ARP_SETTING_STATIC_DOMAIN_HOST, host);
    EXPECT_EQ(device.Tunnels(), 1u);

    device.Management().Create(ARP_SETTING_STATIC_DOMAIN_HOST, host);
    // The other way round: the service withdraws the tunnel while a configured host still names
    // it, and the host's static entry stays.
    device.service.Remove({HERE, THERE});
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), 'S');
    device.Management().Delete(ARP_SETTING_STATIC_DOMAIN_HOST, host);
    device.ExpectCleanEnd();
}

TEST(TunnelEntries, ConfiguredHostsHaveMovedOnlyWhenTheyWereBehindAnotherTunnel)
{
    const Tunnel tunnel{HERE, THERE, {VNI}};
    const settings::StaticHost anywhere{.ip = Ip(HOST.ip), .mac = Mac(HOST.mac)};
    for (const std::string end : {"", "198.51.100.2", "198.51.100.3"}) {
        Overlay device;
        device.service.Add(tunnel);
        device.Hear(HOST, tunnel);
        end.empty() ? device.Management().Create(ARP_SETTING_STATIC_HOST, anywhere)
                    : device.Management().Create(ARP_SETTING_STATIC_DOMAIN_HOST, device.StaticBehind(HOST, end));
        EXPECT_EQ(device.Journal().Take(ARP_ALARM_HOST_MOVES).size(), end == "198.51.100.3") << end;
    }
}

TEST(TunnelEntries, HostsThatWaitedForATunnelGetTheirEntry)
{
    Overlay device;
    // Sets the interface's field directly in the device's memory, before the host is announced.
    device.Run([&](ARP_COMP_CB *ctx) { ARP_IFNET_GetIfByIfIndex(device.gateway, ctx)->CtlTblEn = 1; });
    device.Announce(HOST, "198.51.100.2", [](ARP_BSUPP_NODE &image) { image.ArpType = 1; });
    // The far end is right but the VNI isn't, and the next tunnel has it the other way round. The
    // host has to wait until one tunnel has both.
    device.service.Add({HERE, THERE, {VNI + 1}});
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), '-');
    device.service.Add({HERE, "198.51.100.3", {VNI}});
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), '-');
    device.service.Add({HERE, THERE, {VNI}});
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), 'C');
    device.service.Remove({HERE, THERE});
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), '-');
}

using Texts = std::set<std::string>;

// The first part of a table key tells the kinds of items apart; the second part holds the item's
// own key.
constexpr uint16_t TUNNELS = 1431;  // in a forwarding engine's copy

/// What a forwarding engine has: "tunnel 1", and ".7 by 1" for a host behind it.
Texts Copy(Engine &engine)
{
    Texts copy;
    for (const auto &[key, value] : engine.tables[ARP_FES_DATA_ARP]) {
        HostReader item(value.data(), value.size());
        if (key.first == TUNNELS) {
            copy.insert("tunnel " + std::to_string(item.U32(0)));
        } else if (item.U8(52) != 0) {
            // The tunnel's index stands twice in an entry, at 60 and at 76, and both places have
            // to agree.
            EXPECT_EQ(item.U32(60), item.U32(76));
            copy.insert("." + std::to_string(item.U32(0) & 0xFF) + " by " + std::to_string(item.U32(60)));
        }
    }
    return copy;
}

TEST(TunnelEntries, OverIpv6NameTheirTunnelToTheForwardingPlane)
{
    const Tunnel tunnel{HERE6, THERE6, {VNI}};
    Overlay device({.productType = DATA_CENTRE});
    Engine engine(device);
    engine.Grant();
    engine.Subscribe(ARP_FES_DATA_ARP);
    device.service.Add(tunnel);
    Device::Pass(1s);
    // The engine learns of a tunnel before any host uses it, so that an entry never has to name an
    // unknown one.
    EXPECT_EQ(Copy(engine), Texts{"tunnel 1"});
    // The three hosts come in three different ways, by announcement, configuration and packet, and
    // all must name tunnel 1.
    device.AnnounceBehind(HOST, THERE6);
    device.Management().Create(ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, device.StaticOver(OTHER, THERE6));
    device.Hear({"192.0.2.9", "02:00:00:00:00:09"}, tunnel);
    EXPECT_EQ(Copy(engine), (Texts{"tunnel 1", ".7 by 1", ".8 by 1", ".9 by 1"}));

    // A tunnel that comes back is another one; the first two hosts outlived the old one.
    device.service.Remove(tunnel);
    // The learnt host, .9, has no one to bring it back, while the announced and the configured one
    // wait for their tunnel.
    Device::Pass(1min);
    EXPECT_EQ(Copy(engine).count("tunnel 1"), 0u);
    EXPECT_EQ(device.Has(HOST), 'R');
    device.service.Add(tunnel);
    Device::Pass(1s);
    // The tunnel has the same ends as before but gets index 2. Entries that kept 1 would point at
    // a tunnel that the engine no longer has.
    EXPECT_EQ(Copy(engine), (Texts{"tunnel 2", ".7 by 2", ".8 by 2"}));

    // Empties the engine's copy behind the device's back. Verification must bring back the tunnel
    // as well as the hosts, with the current index.
    engine.tables[ARP_FES_DATA_ARP].clear();
    engine.RequestVerification();
    Device::Pass(1min);
    EXPECT_EQ(Copy(engine), (Texts{"tunnel 2", ".7 by 2", ".8 by 2"}));
    device.ExpectCleanEnd();
}

/// Two boards of one device hear each other.
void Connect(Overlay &one, Overlay &other)
{
    const auto connect = [](Overlay &from, Overlay &to) {
        // The lambda refers to both boards and doesn't copy them, so both must live as long as
        // either can send.
        from.Peer(to.place.cid).onMessage = [&](const board::Message &message) {
            // The message goes in through the peer that stands for the sender, so that the
            // receiver sees it come from the other board.
            to.Peer(from.place.cid).Send(message.receiveId, message.bytes);
        };
    };
    connect(one, other);
    connect(other, one);
}

TEST(TunnelEntries, AreTiedToTheirTunnelOnceThereIsMemory)
{
    Overlay device, standby({.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY});
    Connect(device, standby);
    device.Board().NewStandby(standby.place.cid);
    Device::Pass(10s);
    // Memory is refused on one board at a time, first the primary and then the standby, while the
    // other works as usual.
    for (Overlay *board : {&device, &standby}) {
        SCOPED_TRACE(board == &standby);
        const board::Record host = device.StaticOver(HOST, THERE6);
        const uint32_t ties = board->MemoryHandle(0x08590000 + ARP_MEM_MAIN);
        // Refuses allocations from this one memory alone. The entry can therefore be made and the
        // request succeeds with 0, but the host isn't tied to a tunnel.
        board->Refuse({.call = "ZEL_Malloc_F", .subject = ties, .times = board::ALWAYS});
        EXPECT_EQ(device.Management().Create(ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, host), 0u);
        standby.Management().Create(ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, host);
        Device::Pass(1min);
        EXPECT_EQ(board->Tunnels(), 0u);
        board->Allow();
        // No new request comes in, so the device must make up for the missing tie on its own
        // within these six seconds.
        Device::Pass(6s);
        EXPECT_EQ(board->Has(HOST), 'S');
        EXPECT_EQ(board->Tunnels(), 1u);
        // Both boards were configured, so both have to forget the host before the next round.
        device.Management().Delete(ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, host);
        standby.Management().Delete(ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, host);
    }
    device.ExpectCleanEnd();
    standby.ExpectCleanEnd();
}

TEST(TunnelEntries, KeepTheirTunnelWhenTheOtherBoardTakesOver)
{
    const Tunnel used{HERE6, THERE6, {VNI}}, unused{HERE6, TunnelEnd(3), {VNI}}, late{HERE6, TunnelEnd(4), {VNI}};
    Overlay first({.productType = DATA_CENTRE});
    Overlay second(
        {.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY, .productType = DATA_CENTRE});
    Connect(first, second);
    using Indexes = std::map<int, uint32_t>;  // of tunnels, by the last byte of their far end
    const auto indexes = [](Overlay &device) {
        Indexes indexes;
        for (const ARP_VXLAN_TNL &tunnel : ARP_RBT_Each<&ARP_VXLAN_TNL::node>(device.Context()->vxlan->tunnels)) {
            // The last of the address's 16 bytes tells the tunnels apart: `TunnelEnd(3)` is listed
            // under 3.
            indexes[reinterpret_cast<const uint8_t *>(tunnel.key.destination)[15]] = tunnel.index;
        }
        return indexes;
    };

    // Added first, the unused tunnel takes index 1 and the used one gets 2, so the standby can't
    // arrive at 2 by counting for itself.
    first.service.Add(unused);
    first.service.Add(used);
    first.AnnounceBehind(HOST, THERE6);
    first.AnnounceBehind(OTHER, THERE6);
    first.Board().NewStandby(second.place.cid);
    Device::Pass(10s);
    EXPECT_EQ(second.Has(HOST), 'R');
    // The standby knows just the tunnel that its hosts need, with the primary's index.
    EXPECT_EQ(indexes(second), (Indexes{{2, 2}}));
    first.service.Remove(used);
    first.service.Add(used);
    Device::Pass(1s);
    // The tunnel that came back has 3 and not its old 2, and the standby has followed. The unused
    // one keeps 1.
    EXPECT_EQ(indexes(first), (Indexes{{2, 3}, {3, 1}}));
    EXPECT_EQ(indexes(second), (Indexes{{2, 3}}));

    // The second board's service lists the late tunnel first and leaves out the unused one, so the
    // new primary sees another order and another set than the old one did.
    second.service.tunnels = {late, used};
    first.Board().StopPrimary();
    second.Board().BecomePrimary();
    second.Board().NewStandby(first.place.cid);
    Device::Pass(10s);
    EXPECT_EQ(indexes(first), (Indexes{{2, 3}}));
    // The used tunnel keeps 3, as entries already name it. The late one gets 1, which is free on
    // this board because the unused tunnel was never sent here.
    EXPECT_EQ(indexes(second), (Indexes{{2, 3}, {4, 1}}));
    second.AnnounceBehind({"192.0.2.9", "02:00:00:00:00:09"}, TunnelEnd(4));
    Device::Pass(1s);
    // A host behind the late tunnel is what makes the standby learn of it, again with the
    // primary's index.
    EXPECT_EQ(indexes(first), (Indexes{{2, 3}, {4, 1}}));
    first.ExpectCleanEnd();
    second.ExpectCleanEnd();
}

/// Where a forwarding engine sends the packets for each host: ".7 to 2", by the last byte of the tunnel's far end.
Texts Ways(Engine &engine)
{
    constexpr uint16_t ENTRIES = 7;
    constexpr size_t FAR_END = 32;  // the last word, turned
    Texts ways;
    auto &table = engine.tables[ARP_FES_DATA_ARP];
    for (const auto &[key, value] : table) {
        if (key.first == ENTRIES) {
            // The four bytes at 60 are the tunnel's index, and taken as they are they form the key
            // of the tunnel's item in the same table.
            const auto tunnel = table.find({TUNNELS, {value.begin() + 60, value.begin() + 64}});
            ways.insert("." + std::to_string(value[0]) + " to " +
                        (tunnel == table.end() ? "nowhere" : std::to_string(tunnel->second[FAR_END])));
        }
    }
    return ways;
}

/// Two boards of a device, and a forwarding engine that follows the primary one.
struct Boards {
    Boards()
    {
        Connect(first, second);
        // The boards must be connected by now, as the primary has to reach the standby through
        // that link.
        first.Board().NewStandby(second.place.cid);
        Subscribe();
    }

    void Subscribe()
    {
        engine.Grant();
        engine.Subscribe(ARP_FES_DATA_ARP);
        // Ten seconds for the boards to come to terms and for the engine to get its whole table.
        Device::Pass(10s);
    }

    void SwitchOver()
    {
        // The old primary stops before the other takes over, so there are never two at once. The
        // pointers are swapped before the engine moves, because it must follow the new primary,
        // and it then subscribes anew.
        primary->Board().StopPrimary();
        standby->Board().BecomePrimary();
        standby->Board().NewStandby(primary->place.cid);
        std::swap(primary, standby);
        engine.MoveTo(*primary);
        Subscribe();
    }

    void Configure(const lab::Host &host, const TunnelEnd &end, bool isThere = true)
    {
        // Configuration reaches each board directly and isn't passed from one to the other here,
        // so both have to be told the same.
        for (Overlay *board : {&first, &second}) {
            const auto change = isThere ? &board::Management::Create : &board::Management::Delete;
            (board->Management().*change)(ARP_SETTING_STATIC_IPV6_TUNNEL_HOST, board->StaticOver(host, end));
        }
    }

    // Members are made in the order they are declared. The pointers and the engine refer to the
    // two boards and have to come after them.
    Overlay first{{.productType = DATA_CENTRE}};
    Overlay second{
        {.place = {.pid = 0x08590101, .cid = 0x08590102}, .role = board::STANDBY, .productType = DATA_CENTRE}};
    Overlay *primary = &first, *standby = &second;
    Engine engine{first};
};

TEST(TunnelEntries, OverIpv6LeadTheRightWayFromWhicheverBoardIsPrimary)
{
    const TunnelEnd other(3);
    for (const bool isTold : {false, true}) {
        SCOPED_TRACE(isTold ? "tunnels that the service has" : "tunnels that only the configuration names");
        Boards boards;
        for (Overlay *board : {&boards.first, &boards.second}) {
            board->service.answers = isTold;
            // The service lists far end 2 first, while the configuration below names far end 3
            // first. Boards that numbered their tunnels by order of arrival could therefore
            // disagree.
            board->service.tunnels = {{HERE6, THERE6, {VNI}}, {HERE6, other, {VNI}}};
        }
        boards.Configure(OTHER, other);
        boards.Configure(HOST, THERE6);
        boards.SwitchOver();
        EXPECT_EQ(Ways(boards.engine), (Texts{".7 to 2", ".8 to 3"}));
        // The second board is primary at this point. After the next switch-over the first one must
        // lead this host right, having learnt of it from the other board.
        boards.second.AnnounceBehind({"192.0.2.9", "02:00:00:00:00:09"}, THERE6);
        Device::Pass(1s);
        boards.SwitchOver();
        EXPECT_EQ(Ways(boards.engine), (Texts{".7 to 2", ".8 to 3", ".9 to 2"}));
    }
}

/// Where the hosts of a device are, as `Ways` tells it.
Texts RightWays(Overlay &device)
{
    Texts ways;
    const ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(device.gateway, device.Context());
    for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(gateway->entries)) {
        // Hosts without a tunnel are left out, as the engine's side is about tunnels too.
        if (entry.tunnel) {
            const ARP_VXLAN_KEY key = ARP_VXLAN_KeyOf(0, 0, entry.tunnel->TunnelSrcIpv6, entry.tunnel->TunnellDstIpv6);
            // The lookup goes by the entry's own addresses and not by its index, so a stale index
            // in the engine's copy can't be hidden by the same one here.
            const bool hasTunnel = ARP_VXLAN_SearchSipDipEntry(&key, device.Context());
            ways.insert("." + std::to_string(entry.key.IpAddr & 0xFF) + " to " +
                        (hasTunnel ? std::to_string(entry.tunnel->TunnellDstIpv6[15]) : "nowhere"));
        }
    }
    return ways;
}

TEST(TunnelEntries, OverIpv6LeadTheRightWayWhateverHappens)
{
    std::mt19937 random(Seed());
    const auto below = [&](uint32_t limit) { return static_cast<uint32_t>(random() % limit); };
    const auto host = [&] {
        // The numbers run from 10 to 15. They always have two digits, so the same text fits the
        // last part of both the IP and the MAC address.
        const std::string number = std::to_string(10 + below(6));
        return lab::Host{"192.0.2." + number, "02:00:00:00:00:" + number};
    };
    // Four far ends, 2 to 5, for six hosts: few enough that events often meet the same tunnel or
    // host again.
    const auto tunnel = [&] { return Tunnel{HERE6, TunnelEnd(static_cast<uint8_t>(2 + below(4))), {VNI}}; };
    Boards boards;
    // A reference to the pointer itself, so that after a switch-over the events below act on the
    // new primary.
    Overlay *&device = boards.primary;
    // Tunnels come in two of the twelve events and go in one, which keeps some in place for hosts
    // to use.
    const std::pair<const char *, std::function<void()>> events[] = {
        {"a tunnel comes", [&] { device->service.Add(tunnel()); }},
        {"another tunnel comes", [&] { device->service.Add(tunnel()); }},
        {"a tunnel goes", [&] { device->service.Remove(tunnel()); }},
        {"a tunnel loses its VNI", [&] { device->service.RemoveVni(tunnel(), VNI); }},
        {"the tunnel service restarts", [&] { device->service.Restart(); }},
        {"a host speaks", [&] { device->Hear(host(), tunnel()); }},
        {"a host is announced", [&] { device->AnnounceBehind(host(), tunnel().to); }},
        {"a host is configured", [&] { boards.Configure(host(), tunnel().to); }},
        {"a host is configured no more", [&] { boards.Configure(host(), tunnel().to, false); }},
        {"time passes", [&] { Device::Pass(1s * below(600)); }},
        {"the engine asks for verification", [&] { boards.engine.RequestVerification(); }},
        {"the other board takes over", [&] { boards.SwitchOver(); }},
    };
    for (uint32_t step = 0; step < Setting("ARP_TEST_STEPS", 300); step++) {
        const auto &[name, happen] = events[below(std::size(events))];
        happen();
        // The standby's service gets the same list without a message, so that the board finds the
        // same tunnels when it takes over.
        boards.standby->service.tunnels = device->service.tunnels;
        // Everything has to settle first; in between, the engine may rightly lag behind the
        // device.
        Device::Pass(10s);
        ASSERT_EQ(Ways(boards.engine), RightWays(*device)) << "step " << step << ": " << name;
        for (Overlay *board : {&boards.first, &boards.second}) {
            // Checked on both boards after each step, so that a mistake shows at the event that
            // caused it and not steps later. An empty text means that all is in order.
            ASSERT_EQ(board->Run(CheckBookkeeping), "") << "step " << step << ": " << name;
        }
    }
    boards.first.ExpectCleanEnd();
    boards.second.ExpectCleanEnd();
}

TEST(TunnelEntries, FindTheirTunnelAgainAfterARestart)
{
    const Tunnel tunnel{HERE, THERE, {VNI}}, overIpv6{HERE6, THERE6, {VNI}}, goes{HERE, "198.51.100.3", {VNI}};
    const lab::Host lost{"192.0.2.9", "02:00:00:00:00:09"};
    Overlay device;
    device.service.Add(tunnel);
    device.service.Add(overIpv6);
    device.service.Add(goes);
    device.Hear(lost, goes);
    device.Hear(HOST, tunnel);
    device.Hear(OTHER, overIpv6);
    // Hosts have to be in the warm store before the device goes, since nothing else brings them
    // back at the start.
    device.Part<board::WarmStore>().TakeWrites();
    board::Run();
    // With the service silent, the restarted device has just its store to go by.
    device.service.answers = false;
    device.Destroy();
    // The tunnel goes while the device is down, so the device can't see it go. It finds out later,
    // when the service lists what it has.
    device.service.Remove(goes);
    device.Start();
    EXPECT_EQ(device.Has(HOST), 'D');
    // This host's tunnel is gone already, but until the service answers the device can't know that
    // and must keep the host.
    EXPECT_EQ(device.Has(lost), 'D');
    EXPECT_EQ(device.Has(OTHER), '-') << "what is stored doesn't tell its tunnel";

    device.service.answers = true;
    device.service.Restart();
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), 'D');
    // The service's full list lacks this tunnel, and its host goes with it.
    EXPECT_EQ(device.Has(lost), '-');
    // Shows that the restored host is truly tied to its tunnel again: withdrawing the VNI takes it
    // away like a newly learnt one.
    device.service.RemoveVni(tunnel, VNI);
    Device::Pass(1s);
    EXPECT_EQ(device.Has(HOST), '-');
    device.ExpectCleanEnd();
}

}  // namespace

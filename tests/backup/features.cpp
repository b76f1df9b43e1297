// What the standby board has beside entries.

#include <set>

#include "access/arp_bas_dual.h"
#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_bas_svr_ha_bd.h"
#include "backup/arp_bas_svr_ha_mac_ip_alarm.h"
#include "backup/arp_cor_ha.h"
#include "backup/arp_svr_ha_swift.h"
#include "chance.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_limits.h"
#include "lab.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_dfs_sync_data.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "overlay/host_changes.h"
#include "overlay/move_alarms.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/address_claims.h"
#include "protocol/duplicate_macs.h"
#include "security/arp_bas_mff.h"
#include "statistics/alarm_report.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_stat_trace_swift.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_vr.h"

namespace {

using namespace std::chrono_literals;

// VLAN, gateways and bridge domains are the same on both boards, because Half::Configure creates
// them on each from these constants.
constexpr ARP_VLAN_KEY VLAN = {10, 0};
// 0x0A000001 is 10.0.0.1. Claim() counts from it, so the host with MAC byte 9 claims 0x0A00000A,
// 10.0.0.10.
constexpr uint32_t GATEWAY = 0x0A000001, SERVER = 0x0A000002, BD = 10, PROXY_BD = 11;
// SetUp(number) joins number and number + 1, so these pairs go with the numbers 1, 50 and 100. A
// test that sets up another number needs its two VLANs here.
constexpr uint16_t PORT_VLANS[] = {1, 2, 50, 51, 100, 101};

// One board with interface 5, plus shortcuts that change its features and others that read them
// out as text. Two boards are equal when these texts are, so a field that isn't printed isn't
// compared.
struct Half : lab::Device {
    // The cid follows from the pid: 0x08590101 gives 0x08590102, by which the other board
    // addresses this one.
    Half(uint32_t pid, board::Role role)
        : Device({.place = {.pid = pid, .cid = pid + 1}, .role = role, .partners = {ARP_COMP_TYPE_VSTM}})
    {
        AddInterface({.ifIndex = 5});
        Configure();
    }

    // Kept apart from the constructor because Life::Restart needs it again once the program has
    // been destroyed and started anew.
    void Configure()
    {
        Run([](ARP_COMP_CB *ctx) {
            ARP_VLAN_SearchOrCreateVlan(&VLAN, ctx);
            ARP_MFF_Enable(&VLAN, ctx);
            ARP_MFF_SetStaticGateway(Vlan(ctx), GATEWAY, ctx);
            ARP_MFF_CreateServer(Vlan(ctx), SERVER, ctx);
            ARP_BD_SearchOrCreateBD(0, BD, ctx);
            // Hear() and half of the random announcements use this domain, while BD stays without
            // the proxy.
            ARP_BD_SearchOrCreateBD(0, PROXY_BD, ctx)->BdAttr |= ARP_BD_L2_PROXY;
            for (const uint16_t vlanId : PORT_VLANS) {
                const ARP_VLAN_KEY key = {vlanId, 0};
                ARP_VLAN_AddVlanByAttr(&key, ARP_VLAN_INSPECTION, ctx);
            }
        });
    }

    // Looks the node up anew on each call instead of keeping a pointer, which would not outlive a
    // restart of the board.
    static ARP_VLAN_NODE *Vlan(ARP_COMP_CB *ctx)
    {
        return ARP_VLAN_GetVlan(&VLAN, ctx);
    }

    // The last MAC byte also picks the interface: mac 8 gives interface 78. A move therefore
    // changes both, and a standby that took over just one of them would differ.
    void FindGateway(uint32_t ip, uint8_t mac)
    {
        Run([&](ARP_COMP_CB *ctx) { ARP_MFF_RenewGatewayInfo(Vlan(ctx), ip, {{2, 0, 0, 0, 0, mac}}, 70 + mac, ctx); });
    }

    /// Hosts that claim addresses of ours.
    void Claim(uint8_t first, uint8_t count)
    {
        // One packet for each MAC byte from first on. first + count must not exceed 255, as the
        // byte would wrap to 0 before it reached the end and the loop would go on for good.
        Run([&](ARP_COMP_CB *ctx) {
            for (uint8_t mac = first; mac < first + count; mac++) {
                ARP_PKT_HDR packet{};
                packet.uiSrcIp = GATEWAY + mac;
                ARP_LINK_INFO link{};
                link.uiWorkIfIndex = 7;
                link.aucSrcMac = {{2, 0, 0, 0, 1, mac}};
                link.uiVlanOrBdId = 300;
                link.uiTulEncapId = 4;
                link.uiTnlSrcIp = 5;
                link.uiTnlDstIp = 6;
                ARP_PROTOCOL_FUNC_DealDupMac(&packet, &link, ctx);
            }
        });
    }

    /// Hosts of the bridge domain with a proxy say something behind a port.
    void Hear(uint32_t first, uint32_t count, uint8_t port)
    {
        // The port is in the MAC, the interface and the outer VLAN: port 2 gives a MAC ending in
        // 2, interface 102 and VLAN 2. Hearing the same address with another port is thus a move
        // of that host.
        Run([&](ARP_COMP_CB *ctx) {
            for (uint32_t ip = first; ip < first + count; ip++) {
                ARP_PKT_HDR packet{};
                packet.uiSrcIp = ip;
                packet.aucSrcMac = {{2, 0, 0, 0, 5, port}};
                ARP_LINK_INFO link{};
                link.uiVlanOrBdId = PROXY_BD;
                link.uiWorkIfIndex = 100u + port;
                link.usPeVid = port;
                ARP_NVO3_L2ProxyProcArpPkt(ARP_BD_GetBD(0, PROXY_BD, ctx), &packet, &link, ctx);
            }
        });
    }

    /// Hosts behind other devices come or change.
    void Announce(uint32_t first, uint32_t count, uint8_t mac = 1, uint32_t bdId = BD)
    {
        // The address decides the shape of the host, so that a range of addresses mixes them. Host
        // 7 is odd and no multiple of 3: mode 2, IPv4 tunnel end 7. Host 6 gets mode 1 and an IPv6
        // tunnel end whose last byte is 6.
        Run([&](ARP_COMP_CB *ctx) {
            for (uint32_t ip = first; ip < first + count; ip++) {
                ARP_BSUPP_NODE image{};
                image.uiBdId = bdId;
                image.uiHostIp = ip;
                image.MacAddr = {{2, 0, 0, 0, 2, mac}};
                image.ucEvpnMode = 1 + ip % 2;
                image.ucHostType = ARP_HOST_REMOTE;
                image.uiVtepIpLen = ip % 3 ? 4 : 16;
                image.uiVtepIp = ip % 3 ? ip : 0;
                image.vtepIpv6[15] = ip % 3 ? 0 : 6;
                // Each mode has its own way in: hosts with an even address take the first
                // function, those with an odd one the second.
                const auto apply = image.ucEvpnMode == 1 ? ARP_NVO3_BSUPP_ProcUpdate : ARP_NVO3_HostInfo_ProcUpdate;
                apply(ARP_BD_GetBD(0, bdId, ctx), &image, ctx);
            }
        });
    }

    void Withdraw(uint32_t ip, uint32_t bdId = BD)
    {
        // The result of the lookup goes on unchecked, and Life::Withdraw also asks for addresses
        // that were never announced.
        Run([&](ARP_COMP_CB *ctx) {
            ARP_BD_NODE *bd = ARP_BD_GetBD(0, bdId, ctx);
            ARP_NVO3_BSUPP_DelNode(bd, ARP_NVO3_BSUPP_GetNode(bd, ip, ctx), ctx);
        });
    }

    /// What there is to know of each host, one a line.
    std::set<std::string> Hosts()
    {
        // A set makes the order in which a board learned its hosts irrelevant. The domain and
        // address lead each line, so two hosts can't merge into one.
        std::set<std::string> hosts;
        for (const ARP_BSUPP_NODE &host : ARP_RBT_Each<&ARP_BSUPP_NODE::node>(Context()->suppHosts->hosts)) {
            hosts.insert(Line(host.uiBdId, host.uiHostIp, host.MacAddr.byte[5], host.ucHostType, host.ucIsL2Local,
                              host.uiOutIfIndex, host.PeVid, host.uiVtepIpLen, host.uiVtepIp, host.vtepIpv6[15],
                              host.ucEvpnMode, host.ArpType));
        }
        return hosts;
    }

    /// All alarms, one a line.
    std::set<std::string> Alarms()
    {
        // Each VR adds a line of its own even without an alarm, so the set isn't empty on a quiet
        // board. The sizes that the tests expect include that line.
        std::set<std::string> alarms;
        const auto add = [&](auto... numbers) { alarms.insert(Line(numbers...)); };
        for (const ARP_CONFLICT_ALARM &conflicts : Context()->log->conflicts) {
            for (const auto &conflict : ARP_LIST_Each<&ARP_MAC_CONFLICT_NODE::link>(conflicts.records)) {
                // The names are bound by position and must follow the order of the fields in the
                // structure.
                const auto &[peVid, ceVid, workIfIndex, vrId, dstMac, dstIp] = conflict.seen;
                add(conflict.key.kind, conflict.key.ifIndex, conflict.key.srcIp, conflict.key.mac.byte[5], peVid, ceVid,
                    workIfIndex, vrId, dstMac.byte[5], dstIp, conflict.state);
            }
        }
        for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(Context()->vr->vrs)) {
            add(vr.vrId, vr.ExSpecAlarmFlag, vr.suppAlarm);
            for (const auto &alarm : ARP_RBT_Each<&ARP_HOST_ALARM_NODE::node>(vr.hostAlarms)) {
                // Of the raise time it only matters whether there is one; two boards may differ in
                // its value and still count as equal.
                add(alarm.key.bdId, alarm.key.hostIp, alarm.kind, alarm.threshold, alarm.firstMac.byte[5],
                    alarm.secondMac.byte[5], alarm.raiseTime != 0, alarm.isStatic, alarm.flags, alarm.peerFamily,
                    alarm.state, alarm.firstIfIndex, alarm.secondIfIndex, alarm.peerIpv4, alarm.peerIpv6[15]);
            }
        }
        return alarms;
    }

    /// One alarm of every kind, with numbers from `first` on.
    void Alarm(uint8_t first)
    {
        // An odd number sets the first VR flag and clears the second, an even one does the
        // opposite. Alarm(1) followed by Alarm(100) therefore changes both.
        AlarmOnHosts(first);
        Run([&](ARP_COMP_CB *ctx) {
            ARP_VR_NODE *vr = ARP_VR_GetVrNode(0, ctx);
            vr->ExSpecAlarmFlag = first % 2;
            vr->suppAlarm = 1 - first % 2;
            ARP_HA_RealBackupVrDynEntryExSpecAlarm(vr, ctx);
            ARP_HA_RealBackupVrSuppEntryExSpecAlarm(vr, ctx);
        });
    }

    void AlarmOnHosts(uint8_t first)
    {
        // Nearly every field gets the next number, so a swapped or missing field shows. From first
        // = 20 the MAC conflict takes 21 to 24, the MAC and IP conflict 25 to 30 and the host
        // alarm 31 to 39.
        Run([&](ARP_COMP_CB *ctx) {
            uint8_t number = first;
            for (const uint8_t kind : {ARP_CONFLICT_MAC, ARP_CONFLICT_MAC_IP}) {
                auto *conflict = ARP_ALARM_KeepConflict({kind, 5, first, {{2, 0, 0, 0, 3, first}}}, ctx);
                // The elements of a braced list are evaluated from left to right, which makes the
                // repeated increments well defined.
                conflict->seen = {++number, ++number, ++number, ++number, {}, 0};
                // The plain MAC conflict leaves the destination at zero and uses up no numbers for
                // it.
                if (kind == ARP_CONFLICT_MAC_IP) {
                    conflict->seen.dstMac.byte[5] = ++number;
                    conflict->seen.dstIp = ++number;
                }
                conflict->state = ARP_CONFLICT_NOT_RAISED;
                // The fields are filled in directly, so the change has to be reported by hand, and
                // only after the last of them is set.
                ARP_ALARM_BackupConflict(conflict, 0, ctx);
            }
            ARP_VR_NODE *vr = ARP_VR_GetVrNode(0, ctx);
            ARP_HOST_ALARM_NODE image{};
            image.key = {0, BD, first};
            image.firstMac.byte[5] = ++number;
            image.secondMac.byte[5] = ++number;
            image.kind = ++number;
            image.threshold = ++number;
            image.state = ARP_HOST_RAISED;
            image.raiseTime = ++number;
            image.firstIfIndex = ++number;
            image.secondIfIndex = ++number;
            image.peerIpv6[15] = ++number;
            image.isStatic = 1;
            image.peerFamily = 16;
            image.flags = ++number;
            // What goes to the standby is the node that the add function returns, not the local
            // image.
            ARP_HA_RealBackupHostChgAlarm(ARP_NVO3_ProcHostAlarmAdd(vr, &image, ctx), 0, ctx);
        });
    }

    void ClearAlarms()
    {
        // Conflicts and the host alarms of BD go. The two VR flags that Alarm() sets stay as they
        // are.
        Run([&](ARP_COMP_CB *ctx) {
            // Takes the first conflict until there is none. The loop ends only because ending a
            // conflict also takes it out of this tree.
            while (ARP_MAC_CONFLICT_NODE *conflict = ARP_CONFLICT_TREE::First(ctx->log->conflictsByKey)) {
                ARP_ALARM_EndConflict(conflict, ARP_ALARM_RESOLVED, ctx);
            }
            ARP_BD_DelChgAlarmByBD(ARP_BD_GetBD(0, BD, ctx), ctx);
        });
    }

    /// Interface 5 gets a MAC, an own and a VRRP address; port 6, known here alone, joins VLANs.
    void SetUp(uint8_t number)
    {
        // One VLAN is forwarding and the next is down, so both port states have to reach the
        // standby.
        interfaces.JoinVlan(6, number, ARP_PV_FORWARDING);
        interfaces.JoinVlan(6, number + 1, ARP_PV_DOWN);
        interfaces.SetMac(5, {{2, 0, 0, 0, 4, number}});
        SetAddresses(number, 24, number);
    }

    // Leaves the first of the two VLANs that SetUp joined. The second stays and keeps port 6
    // known, so a test that wants the port gone must leave number + 1 as well. The MAC of
    // interface 5 stays too.
    void TearDown(uint8_t number)
    {
        interfaces.LeaveVlan(6, number);
        SetAddresses(number, 0, 0);
    }

    /// The addresses of SetUp stay, with another mask and in another VRRP group.
    void Regroup(uint8_t number)
    {
        SetAddresses(number, 16, number + 1);
    }

    /// Of both kinds; without a prefix length they go.
    void SetAddresses(uint8_t number, uint8_t prefix, uint8_t group)
    {
        // The interface is always given its full lists, so what earlier calls set is remembered
        // here. A removed number keeps its row with prefix 0, which the loop below skips.
        addresses[number] = {prefix, group};
        // The base address is on the list each time, so it survives when the last numbered address
        // goes.
        std::vector<std::string> own = {"192.0.2.1/24"};
        lab::Wire vrrp;
        for (const auto &[number, kind] : addresses) {
            if (kind.first != 0) {
                own.push_back("11.0.0." + std::to_string(number) + "/" + std::to_string(kind.first));
                // One record of eight bytes: the address, the group and three bytes of zeros in
                // two fields.
                vrrp.U32(lab::Ip("11.0.1." + std::to_string(number))).U8(kind.second).U8(0).U16(0);
            }
        }
        interfaces.SetAddresses(5, own);
        interfaces.Set({.ifIndex = 5}, ARP_IFM_ATTR_VRRP_IP, vrrp);
        // SetUp, TearDown and Regroup all end here, so the boards have run when they return.
        // Claim, Announce and Withdraw leave that to the caller.
        board::Run();
    }

    /// Their state, addresses, own entries and VLANs.
    std::set<std::string> Interfaces()
    {
        // Every line starts with the interface index, so the same address or VLAN on two
        // interfaces makes two lines.
        std::set<std::string> all;
        for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(Context()->ifnet->interfaces)) {
            const std::string name = std::to_string(ifnet.IfIndex) + " ";
            const uint32_t state = ifnet.IfStatus & ~ARP_IF_LINK_UP;  // a standby takes it from the VLANs too
            all.insert(name + lab::Text(ifnet.MacAddr) + " " + std::to_string(state));
            for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet.policies)) {
                // The reference count is part of the line: an address that the standby counted
                // twice would differ even though it looks right otherwise.
                all.insert(name + "address " + std::to_string(policy.ipAddr) + "/" + std::to_string(policy.ipMask) +
                           " " + lab::Text(policy.mac) + " " + std::to_string(policy.policyType) + " " +
                           std::to_string(policy.primary) + " x" + std::to_string(policy.references));
            }
            for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet.entries)) {
                all.insert(name + "entry " + std::to_string(entry.key.IpAddr) + " " + lab::Text(entry.MacAddr));
            }
            for (const ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(ifnet.pvs)) {
                all.insert(name + "VLAN " + std::to_string(pv.key.vlanId) + " " + std::to_string(pv.state));
            }
        }
        return all;
    }

    // Unlike the sets above this is one text, so the order counts: static gateways first, then
    // dynamic ones, each in the order of their tree.
    std::string Gateways()
    {
        std::string text;
        const ARP_MFF_VLAN_DATA *data = Run([](ARP_COMP_CB *ctx) { return Vlan(ctx)->mff; });
        for (const DUX_RBT_TREE *gateways : {&data->staticGateways, &data->dynamicGateways}) {
            for (const ARP_MFF_GW &gateway : ARP_MFF_GATEWAYS(*gateways)) {
                text += std::to_string(gateway.GwayIp) + " " + lab::Text(gateway.MacAddr) + " " +
                        std::to_string(gateway.Ifindex) + "\n";
            }
        }
        return text;
    }

    // Keeps whole records instead of printed fields, so the comparison is as thorough as the
    // equality of the record itself. The MAC as key makes the order of the list irrelevant.
    std::map<std::string, ARP_DUP_MAC_RECORD> DupMacs()
    {
        std::map<std::string, ARP_DUP_MAC_RECORD> all;
        for (const ARP_DUP_MAC_NODE &node : ARP_LIST_Each<&ARP_DUP_MAC_NODE::link>(Context()->dupMac->nodes)) {
            all[lab::Text(node.record.mac)] = node.record;
        }
        return all;
    }

private:
    // Small integers such as uint8_t are promoted and print as numbers, not as characters. The
    // blank after each keeps 1 12 apart from 11 2.
    template <class... Numbers>
    static std::string Line(Numbers... numbers)
    {
        std::string line;
        ((line += std::to_string(numbers) + " "), ...);
        return line;
    }

    std::map<uint8_t, std::pair<uint8_t, uint8_t>> addresses;  // prefix lengths and VRRP groups
};

/// Two boards of one device.
struct Boards {
    // Both must be declared before link, whose initializer uses them; members are set up in the
    // order of their declaration.
    Half primary{0x08590001, board::PRIMARY}, standby{0x08590101, board::STANDBY};
    // The primary's end of the way to the standby. Flow control set here holds up what the primary
    // sends.
    board::Endpoint &link = primary.Peer(standby.place.cid);

    Boards()
    {
        // Messages to the standby pass through this function, where they can be counted, dropped
        // or changed. It captures this, so the object has to stay where it was built.
        link.onMessage = [this](board::Message message) {
            // The count goes up before it is compared, so the first message is number 1 and a
            // firstLost of 0 drops none. A single message is lost, and later ones get through.
            if (firstLost == ++messages) {
                return;
            }
            if (isOld) {
                StripNumbers(message.bytes);
            }
            standby.Peer(primary.place.cid).Send(message.receiveId, message.bytes);
        };
        // The way back is connected directly: what the standby sends is neither counted nor lost.
        standby.Peer(primary.place.cid).Connect(primary, standby.place.cid);
    }

    /// An older version of the primary doesn't count messages beside the entries, nor tell their number.
    static void StripNumbers(board::Bytes &message)
    {
        // Byte 3 is the kind of message. A message with records has its number zeroed in bytes 8
        // to 11; a keep-alive, known by byte 17, loses the six bytes from 18 on. Messages of other
        // kinds must therefore have at least 18 bytes.
        constexpr uint8_t RECORDS = 3, KEEP_ALIVE = 6;
        if (message[3] == RECORDS) {
            WireWriter(message.data(), message.size()).At(8).U32(0);
        } else if (message[17] == KEEP_ALIVE) {
            WireWriter(message.data(), message.size()).At(18).U16(0).U32(0);
        }
    }

    // May be called again while the standby is there: the primary then tells everything once more
    // from the start.
    void Join()
    {
        primary.Board().NewStandby(standby.place.cid);
        board::Run();
    }

    void ExpectSame()
    {
        ExpectSame(primary, standby);
    }

    // Takes the boards as arguments because Life swaps their roles. Moves of entries are not among
    // the five comparisons; the tests that need them count them on their own.
    void ExpectSame(Half &primary, Half &standby)
    {
        EXPECT_EQ(standby.Gateways(), primary.Gateways());
        EXPECT_EQ(standby.DupMacs(), primary.DupMacs());
        EXPECT_EQ(standby.Hosts(), primary.Hosts());
        EXPECT_EQ(standby.Alarms(), primary.Alarms());
        EXPECT_EQ(standby.Interfaces(), primary.Interfaces());
    }

    // Tests reset messages to 0 to count from a certain point, or add to it to choose the message
    // that gets lost.
    int messages = 0, firstLost = 0;  // to the standby
    bool isOld = false;
};

TEST(StandbyFeatures, AreThereFromTheStartAndFollowEveryChange)
{
    Boards boards;
    Half &primary = boards.primary;
    primary.FindGateway(GATEWAY, 1);
    primary.Claim(1, 20);
    primary.Announce(1, 9);
    primary.SetUp(1);
    primary.Alarm(1);
    boards.Join();
    EXPECT_EQ(boards.standby.DupMacs().size(), 20u);
    EXPECT_EQ(boards.standby.Hosts().size(), 9u);
    // Two conflicts, one host alarm and the line of the VR make four.
    EXPECT_EQ(boards.standby.Alarms().size(), 4u);
    boards.ExpectSame();

    primary.FindGateway(SERVER, 2);  // the platform doesn't count the standby as ready yet
    primary.Claim(21, 5);
    // Hosts 7 to 9 change their MAC and 10 to 12 are new, so one call covers both updates and
    // additions.
    primary.Announce(7, 6, 2);
    primary.Withdraw(1);
    primary.SetUp(100);
    primary.TearDown(1);
    primary.Alarm(100);
    board::Run();
    // The four from before and three new ones make seven, less the one conflict.
    EXPECT_EQ(boards.standby.Alarms().size(), 6u);  // one conflict went with the old MAC
    boards.ExpectSame();

    // Two waits of 100 seconds with a new claim between them: the three MACs claimed again are 100
    // seconds old at the end and remain, while the others are 200 seconds old and have aged out.
    lab::Device::Pass(100s);
    primary.FindGateway(GATEWAY, 3);
    primary.Claim(1, 3);
    primary.ClearAlarms();
    primary.TearDown(100);
    lab::Device::Pass(100s);
    EXPECT_EQ(primary.DupMacs().size(), 3u);
    boards.ExpectSame();
    primary.ExpectCleanEnd();
    boards.standby.ExpectCleanEnd();
}

TEST(StandbyFeatures, AreNotToldWithEachPacketOfWhoClaimsTwoAddresses)
{
    Boards boards;
    boards.Join();
    // Taken after joining, so that the messages of the first full telling don't count.
    const int before = boards.messages;
    for (uint32_t i = 0; i < 20; i++) {
        boards.primary.Run([&](ARP_COMP_CB *ctx) {
            const ARP_PKT_HDR packet{.uiSrcIp = GATEWAY + i % 2};
            const ARP_LINK_INFO link{.aucSrcMac = {{2, 0, 0, 0, 1, 1}}};
            ARP_PROTOCOL_FUNC_DealDupMac(&packet, &link, ctx);
        });
        board::Run();
    }
    EXPECT_EQ(boards.messages - before, 1);
    EXPECT_EQ(boards.standby.DupMacs().size(), 1u);
}

TEST(StandbyFeatures, WaitWhileTheStandbyIsBusy)
{
    Boards boards;
    boards.primary.Claim(1, 20);
    boards.primary.SetUp(1);
    // Set before joining, so even the first telling has to wait, and the changes below meet a
    // standby that knows nothing yet.
    boards.link.SetFlowControl(true);
    boards.Join();
    boards.primary.SetUp(50);
    boards.primary.TearDown(1);
    lab::Device::Pass(100s);
    boards.primary.Claim(5, 20);
    lab::Device::Pass(100s);  // the first four are gone before they could be told
    boards.link.SetFlowControl(false);
    lab::Device::Pass(1s);
    // Claim(5, 20) covers the MACs 5 to 24. Those are left, and 1 to 4 must not turn up late.
    EXPECT_EQ(boards.standby.DupMacs().size(), 20u);
    boards.ExpectSame();

    boards.link.SetFlowControl(true);
    boards.primary.Regroup(50);
    // SetUp(1) and SetUp(50) joined 1, 2, 50 and 51, and TearDown(1) left 1. These three are the
    // rest, so the port goes while its own changes may still be waiting.
    for (const uint16_t vlanId : {2, 50, 51}) {
        boards.primary.interfaces.LeaveVlan(6, vlanId);  // port 6 is none of ours any more
    }
    board::Run();
    boards.link.SetFlowControl(false);
    lab::Device::Pass(1s);
    boards.ExpectSame();
}

TEST(StandbyFeatures, AreCompleteWhateverIsRefused)
{
    for (const char *call : {"ZEL_MsgAlloc_F", "ZEL_MsgFlowCtrlAlloc_F", "ZEL_SEND_MSG", "ZEL_Malloc_F"}) {
        // A fresh pair for each position, so that two refusals in a row hit another step of the
        // first telling each time.
        for (uint32_t skip = 0; skip < 12; skip++) {
            Boards boards;
            boards.primary.SetUp(1);
            boards.primary.FindGateway(GATEWAY, 1);
            boards.primary.Claim(1, 20);
            boards.primary.Announce(1, 9);
            boards.primary.Alarm(1);
            // The changes are dealt with before the refusal is set, so it hits the telling and not
            // the preparation.
            board::Run();
            boards.primary.Refuse({.call = call, .skip = skip, .times = 2});
            boards.Join();
            // The refusal is not lifted by hand; it ends after two calls, and the 30 seconds leave
            // room to try again.
            lab::Device::Pass(30s);
            SCOPED_TRACE(testing::Message() << call << " refused after " << skip);
            boards.ExpectSame();
        }
    }
}

/// The standby hears of a change that could not be sent with the next sign of life.
TEST(StandbyFeatures, FollowChangesThatWereRefused)
{
    for (const char *call : {"ZEL_MsgAlloc_F", "ZEL_SEND_MSG"}) {
        SCOPED_TRACE(call);
        Boards boards;
        boards.primary.SetUp(1);
        boards.Join();
        // Lets the first telling finish, so that what follows are single changes and not part of
        // it.
        lab::Device::Pass(10s);
        boards.primary.Refuse({.call = call, .times = board::ALWAYS});
        boards.primary.Claim(1, 3);
        boards.primary.Announce(1, 4);
        boards.primary.Alarm(1);
        board::Run();
        // From here on nothing changes on the primary, so the standby can only catch up because
        // the primary makes good what it failed to send.
        boards.primary.Allow();
        lab::Device::Pass(10s);
        EXPECT_EQ(boards.standby.DupMacs().size(), 3u);
        EXPECT_EQ(boards.standby.Hosts().size(), 4u);
        boards.ExpectSame();
    }
}

/// What comes and goes on the primary, while one message or call is lost.
void Change(Half &primary)
{
    // All duplicate MACs of VR 0 go at once, and Claim(10, 2) below makes new ones. A standby that
    // missed the removal would keep the old ones beside them.
    primary.Run([](ARP_COMP_CB *ctx) { ARP_PROTOCOL_FUNC_DelVrDupItem(0, ctx); });
    primary.FindGateway(GATEWAY, 2);
    primary.Claim(10, 2);
    primary.Withdraw(1);
    // Host 2 gets another MAC, host 20 is new and host 1 has just gone: a change, an addition and
    // a removal.
    primary.Announce(2, 1, 3);
    primary.Announce(20, 1);
    primary.TearDown(1);
    // This holds if the caller has already taken the port out of 50 and 51, as the test below
    // does.
    primary.interfaces.LeaveVlan(6, 2);  // its last one
    primary.Regroup(50);
    primary.ClearAlarms();
    primary.AlarmOnHosts(50);
    board::Run();
}

/// ARP_TEST_EVERY=1 loses and refuses each in turn, not just some.
TEST(StandbyFeatures, FollowChangesWhateverIsLostOrRefused)
{
    // ALL is more refusals in a row than a retry or two could get past. The other constant is the
    // partition in which changes wait to be sent.
    constexpr uint32_t ALL = 50, WAITING_CHANGES = 0x08590000 + ARP_MEM_CACHE;
    const uint32_t every = lab::Setting("ARP_TEST_EVERY", 5);
    const struct {
        const char *refused;  // null: a message gets lost
        uint32_t times = 1;
        bool canWait = true;  // there is memory to note what was refused
    } rows[] = {{nullptr},        {"ZEL_MsgAlloc_F"},    {"ZEL_MsgAlloc_F", ALL},     {"ZEL_MsgFlowCtrlAlloc_F"},
                {"ZEL_SEND_MSG"}, {"ZEL_SEND_MSG", ALL}, {"ZEL_SEND_MSG", ALL, false}};
    for (const auto &[refused, times, canWait] : rows) {
        // Goes on until the position lies behind the last call or message of Change(). That last
        // round still compares the boards, with nothing refused or lost.
        bool isReached = true;
        for (uint32_t place = 0; isReached; place += every) {
            Boards boards;
            Half &primary = boards.primary;
            primary.SetUp(1);
            primary.SetUp(50);
            primary.interfaces.LeaveVlan(6, 50);
            primary.interfaces.LeaveVlan(6, 51);
            primary.FindGateway(GATEWAY, 1);
            primary.Claim(1, 3);
            primary.Announce(1, 4);
            primary.AlarmOnHosts(1);
            boards.Join();
            lab::Device::Pass(10s);
            // With 12 messages so far and place 0 this is 13, the very next one.
            const int first = boards.messages + 1 + static_cast<int>(place);
            if (refused) {
                // Cleared so that a name in it afterwards can only come from Change().
                primary.lastRefused.clear();
                primary.Refuse({.call = refused, .skip = place, .times = times});
            } else {
                boards.firstLost = first;
            }
            // Without this memory the primary can't note which change was refused, and the boards
            // must still end up equal.
            if (!canWait) {
                primary.Refuse({.call = "ZEL_SimpleAlloc_F",
                                .subject = primary.MemoryHandle(WAITING_CHANGES),
                                .times = board::ALWAYS});
            }
            Change(primary);
            // Read before time passes: the signs of life sent during the wait would count as
            // messages too and feign a position that Change() never reached.
            isReached = refused ? !primary.lastRefused.empty() : boards.messages >= first;
            primary.Allow();
            lab::Device::Pass(refused ? 10s : 30s);
            SCOPED_TRACE(testing::Message() << (refused ? refused : "lost") << " " << place << ", " << times << " times"
                                            << (canWait ? "" : ", no memory"));
            boards.ExpectSame();
        }
    }
}

/// A standby that was away, or has changed its role, may know things that went meanwhile.
TEST(StandbyFeatures, AreForgottenWhenThePrimaryHasThemNoMore)
{
    // A primary that sends no numbers gives the standby nothing to tell what is gone, so it must
    // then keep what it has rather than forget it.
    for (const bool isOld : {false, true}) {
        Boards boards;
        Half &standby = boards.standby;
        boards.isOld = isOld;
        boards.Join();
        lab::Device::Pass(10s);
        // Counts seven kinds of things that a standby holds. Hosts come first, which the check
        // near the end relies on.
        const auto count = [&] {
            return standby.Run([&](ARP_COMP_CB *ctx) {
                const ARP_DFS_CB &dfs = ARP_VR_GetVrNode(0, ctx)->dfs;
                return std::array<size_t, 7>{standby.Hosts().size(),
                                             standby.DupMacs().size(),
                                             standby.Alarms().size(),
                                             ctx->swift->nodes.count,
                                             ctx->dual->cb ? ctx->dual->cb->PktNum : 0,
                                             dfs.pair.MlagTree.count,
                                             dfs.pair.peerVifs.count};
            });
        };
        // The baseline isn't all zeros, since Alarms() has a line for the VR in any case.
        const auto none = count();
        // The primary stops telling first; then the standby is given things directly that the
        // primary never had.
        boards.primary.Board().StandbyGone();
        standby.Announce(1, 2000);
        standby.Claim(1, 2);
        standby.AlarmOnHosts(1);
        standby.Run([](ARP_COMP_CB *ctx) {
            // The second field is the length of what follows it: four numbers of 4 bytes, one byte
            // and 83 zeros make 100.
            const board::Bytes move =
                lab::Wire().U16(5).U16(100).U32(7).U32(0).U32(0).U32(0).U8(2).Raw(board::Bytes(83));
            ARP_HA_ProcSwiftBackupMsg({move.data(), move.size()}, ctx);
            for (const uint32_t ip : {1, 2}) {
                ARP_DUAL_PKT_HAUpdate({.ifIndex = 5, .instanceId = ip, .key = {ip, 9}}, ctx);
            }
            ARP_DFS_CB &dfs = ARP_VR_GetVrNode(0, ctx)->dfs;
            ARP_DFS_Mlag_SearchOrCreateEntry(&dfs, 3, ctx);
            const board::Bytes up = lab::Wire().U32(0).U8(ARP_DFS_PEER_VLANIF).U8(0).U16(0).U32(10).U16(1).U16(0);
            ARP_DFS_ProcPeerVifPart(&dfs, ARP_DFS_PART_STATUS, {up.data(), up.size()}, ctx);
        });
        const auto old = count();
        // Each kind must have grown, or finding it back at the baseline later would prove nothing.
        for (size_t kind = 0; kind < old.size(); kind++) {
            EXPECT_GT(old[kind], none[kind]) << kind;
        }
        boards.Join();
        lab::Device::Pass(15s);
        EXPECT_EQ(count(), isOld ? old : none);
        // After the clean-up, or without one, the standby must still follow new changes: one more
        // host, and no error in the sequence.
        boards.primary.Announce(3000, 1);
        lab::Device::Pass(1min);
        EXPECT_EQ(count()[0], isOld ? old[0] + 1 : 1);
        EXPECT_EQ(standby.Context()->backup->seqErrCount, 0u);
    }
}

/// All is told again at growing intervals, however long that takes: here longer than the shortest interval.
TEST(StandbyFeatures, ThatFindNoMemoryForLongAreNotToldOverAndOver)
{
    Boards boards;
    boards.primary.Announce(1, 8000);
    boards.Join();
    lab::Device::Pass(30s);
    // Only the memory for hosts is refused, so the standby goes on hearing the primary but can't
    // store host 8001.
    boards.standby.Refuse({.call = "ZEL_SimpleAlloc_F",
                           .subject = boards.standby.MemoryHandle(0x08590000 + ARP_MEM_HOST_ROUTE),
                           .times = board::ALWAYS});
    boards.primary.Announce(8001, 1);
    boards.messages = 0;
    lab::Device::Pass(30min);
    // 30 minutes with a sign of life every 5 seconds make 360. At 1023 hosts a message, 8001 hosts
    // take 8 messages, and the limit leaves room for 30 such rounds.
    EXPECT_LT(boards.messages, 360 + 8 * 30);  // signs of life, and what comes with all
    boards.standby.Allow();
    lab::Device::Pass(20min);
    boards.ExpectSame();
}

/// The management tells one board of a new interface or bridge domain before the other.
TEST(StandbyFeatures, ThatCameTooEarlyAreAskedForOnce)
{
    constexpr uint32_t NEW_BD = 12;
    const lab::Host host{"10.9.0.7", "02:00:00:00:00:07"};
    const lab::Interface added = {.address = "10.9.0.1/24", .ifIndex = 9};
    Boards boards;
    boards.Join();
    lab::Device::Pass(30s);
    const auto addDomain = [](ARP_COMP_CB *ctx) { ARP_BD_SearchOrCreateBD(0, NEW_BD, ctx); };
    boards.primary.Run(addDomain);
    // The domain exists on the primary alone at this point, so the standby has no place for these
    // three hosts.
    boards.primary.Announce(1, 3, 1, NEW_BD);
    boards.primary.AddInterface(added).Receive(lab::Request(host, "10.9.0.1"));
    lab::Device::Pass(10s);
    boards.standby.AddInterface(added);
    // Adding the interface doesn't bring the entry by itself; it comes later, when the primary
    // tells it again.
    EXPECT_EQ(boards.standby.Entry(host.ip), nullptr);
    lab::Device::Pass(75s);
    EXPECT_NE(boards.standby.Entry(host.ip), nullptr);
    boards.standby.Run(addDomain);
    lab::Device::Pass(75s);
    EXPECT_EQ(boards.standby.Hosts().size(), 3u);
    boards.messages = 0;
    lab::Device::Pass(10min);
    // Ten minutes of signs of life every 5 seconds are 120 messages. The few to spare leave no
    // room for asking again and again.
    EXPECT_LT(boards.messages, 125);  // signs of life
}

TEST(StandbyFeatures, StayWhenTheBoardsChangeTheirRoles)
{
    Boards boards;
    Half &old = boards.primary, &now = boards.standby;
    old.Claim(1, 20);
    old.Announce(1, 3000);
    old.Alarm(1);
    boards.Join();
    lab::Device::Pass(10s);
    // 3000 hosts need three messages, one a second, so after this run the telling is still in
    // progress when the roles change. The hosts that the standby already knows must not be lost
    // over it.
    old.Board().NewStandby(now.place.cid);  // a batch of hosts is under way
    board::Run();
    // The old primary stops before the other takes over, so there are never two at once.
    old.Board().StopPrimary();
    now.Board().BecomePrimary();
    board::Run();
    EXPECT_EQ(now.Hosts().size(), 3000u);
    EXPECT_EQ(now.DupMacs().size(), 20u);
    EXPECT_EQ(now.Alarms().size(), 4u);
    // Known to the new primary alone, so the comparison at the end shows that telling works in the
    // other direction too. The boards keep their names, but equality doesn't depend on which side
    // is which.
    now.Claim(30, 1);
    now.Board().NewStandby(old.place.cid);
    lab::Device::Pass(10s);
    EXPECT_EQ(now.Hosts().size(), 3000u);
    boards.ExpectSame();
}

TEST(StandbyFeatures, ManyHostsComeOneMessageASecondAndTheStandbyIsReadyAfterThem)
{
    Boards boards;
    Half &primary = boards.primary;
    const auto isReady = [&] { return primary.Context()->CompHaStage == ARP_HA_STANDBY_READY; };
    primary.Announce(1, 2500);
    boards.Join();
    // One message takes 1023 hosts, and the next waits for a second to pass.
    EXPECT_EQ(boards.standby.Hosts().size(), 1023u);
    // Three changes in mid-telling: a host just ahead of the position, one already told, and a
    // changed one still to come.
    primary.Withdraw(1024);  // the next one
    primary.Withdraw(1);
    primary.Announce(2000, 1, 3);
    lab::Device::Pass(1s);
    // Host 1 is gone from the first message, which leaves 1022. The second message starts at 1025
    // in place of the withdrawn 1024 and is full again.
    EXPECT_EQ(boards.standby.Hosts().size(), 1022u + 1023u);
    EXPECT_FALSE(isReady());

    boards.Join();  // the same once more, from the start
    lab::Device::Pass(10s);
    EXPECT_TRUE(isReady());
    EXPECT_EQ(boards.standby.Hosts().size(), 2498u);
    boards.ExpectSame();

    boards.link.SetFlowControl(true);
    boards.Join();
    // The standby loses a host behind the primary's back. It stays missing while flow control
    // holds the telling up and comes back with it.
    boards.standby.Withdraw(7);
    lab::Device::Pass(10s);
    EXPECT_EQ(boards.standby.Hosts().size(), 2497u);
    boards.link.SetFlowControl(false);
    lab::Device::Pass(10s);
    boards.ExpectSame();
}

TEST(StandbyFeatures, MovesOfEntriesAreToldWhole)
{
    Boards boards;
    const auto count = [&] { return boards.standby.Context()->swift->nodes.count; };
    // Neighbouring fields get different values, so mixed-up ones show in the comparisons below.
    ARP_STAT_SWIFT_NODE swift{.key = {1, 2, 3}, .peVid = 4, .moveNum = 5};
    swift.first = {{{1}}, {{2}}, 6, 7, 8, 9, {2026, 1, 2, 3, 4, 5, 6, 7}};
    swift.last = {{{3}}, {{4}}, 16, 17, 18, 19, {2027, 1, 2, 3, 4, 5, 6, 7}};
    boards.Join();
    // As the checks show, operation 2 adds or updates a move and 1 removes it.
    const auto tell = [&](uint32_t operation) {
        boards.primary.Run([&](ARP_COMP_CB *ctx) { ARP_HA_RealBackUpSwiftNode(&swift, operation, ctx); });
        board::Run();
    };
    // Removing what the standby never had must leave no trace; the count of 1 further down covers
    // that too.
    tell(1);  // never heard of
    tell(2);
    swift.moveNum++;
    tell(2);
    ASSERT_EQ(count(), 1u);
    const auto *told = ARP_LIST_First<&ARP_STAT_SWIFT_NODE::ageLink>(boards.standby.Context()->swift->nodes);
    EXPECT_EQ(std::tuple(told->key.ipAddr, told->key.vrId, told->key.vrfIndex), std::tuple(1u, 2u, 3u));
    // moveNum went from 5 to 6 between two tellings of the same key, so the second updated the
    // node instead of adding another.
    EXPECT_EQ(std::tuple(told->peVid, told->moveNum), std::tuple(4, 6));
    EXPECT_EQ(std::memcmp(&told->first, &swift.first, sizeof swift.first), 0);
    EXPECT_EQ(std::memcmp(&told->last, &swift.last, sizeof swift.last), 0);
    tell(1);
    EXPECT_EQ(count(), 0u);

    // The new primary hands all of them on, which takes two messages.
    for (swift.key.ipAddr = 1; swift.key.ipAddr <= 240; swift.key.ipAddr++) {
        tell(2);
    }
    boards.primary.Board().StopPrimary();
    boards.standby.Board().BecomePrimary();
    boards.standby.Board().NewStandby(boards.primary.place.cid);
    board::Run();
    const ARP_LIST &kept = boards.primary.Context()->swift->nodes;
    // An assertion that ends the test, because the next lines read nodes of the list.
    ASSERT_EQ(kept.count, 240u);
    // The move told last, 240, stands at the head and the first at the tail. The new primary has
    // to hand them on in a way that keeps this order.
    EXPECT_EQ(ARP_LIST_First<&ARP_STAT_SWIFT_NODE::ageLink>(kept)->key.ipAddr, 240u);
    EXPECT_EQ(ARP_LIST_Last<&ARP_STAT_SWIFT_NODE::ageLink>(kept)->moveNum, 6u);
}

TEST(StandbyFeatures, ALimitAlarmStandsOnBothBoards)
{
    Boards boards;
    boards.Join();
    const auto tell = [&](uint8_t flags) {
        // Sets the flag directly and reports the basic data of the interface, then returns how
        // many limit alarms the standby has.
        boards.primary.Run([&](ARP_COMP_CB *ctx) {
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(5, ctx);
            ifnet->IfExtFlag = flags;
            ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_BASIC, 0, nullptr, ctx);
        });
        board::Run();
        return boards.standby.Context()->log->limitAlarms.count;
    };
    boards.standby.Run(
        [](ARP_COMP_CB *ctx) { ARP_IFNET_SetIfTblLimit(ARP_IFNET_GetIfByIfIndex(5, ctx), 100, 0, 0, 80, ctx); });
    EXPECT_EQ(tell(ARP_IF_EXT_LIMIT_ALARM), 1u);
    // The same flag told twice must not make a second alarm.
    EXPECT_EQ(tell(ARP_IF_EXT_LIMIT_ALARM), 1u);
    EXPECT_EQ(tell(0), 0u);
}

/// The platform keeps hosts too, in the order of their keys, and gives them back.
TEST(StandbyFeatures, HostsComeBackFromThePlatform)
{
    Half board(0x08590001, board::STANDBY);
    const auto value = [](uint32_t ip, uint32_t bdId, uint8_t gone) {
        // The fields add up to 4 + 4 + 4 + 1 + 6 + 41 = 60 bytes, the one length that the restore
        // below accepts.
        return lab::Wire().U32(ip).U32(bdId).U32(0).U8(gone).Raw({2, 0, 0, 0, 0, 7}).Raw(board::Bytes(41));
    };
    const auto order = [&](uint32_t ip, uint32_t bdId) {
        const ARP_BSUPP_KEY key = {5, BD, 0};
        return ARP_HA_BdSuppTlvCmp_(&key, value(ip, bdId, 0).data());
    };
    EXPECT_EQ(order(5, BD), 0u);
    EXPECT_EQ(order(4, BD), 1u);
    // The domain outranks the address: address 4 is below the key's 5, yet the higher domain puts
    // this value on the other side.
    EXPECT_EQ(order(4, BD + 1), 2u);
    const auto restore = [&](uint8_t gone, uint16_t length) {
        // A header of four bytes with the length in the third. The value behind it always has 60
        // bytes, so 61 claims one more than there is.
        board::Bytes tlv = {0, 0, static_cast<uint8_t>(length), 0};
        const lab::Wire host = value(5, BD, gone);
        tlv.insert(tlv.end(), host.begin(), host.end());
        QMB_HA_USER user = {board.Context()};
        return board.Run([&](ARP_COMP_CB *) { return ARP_HA_BdSuppTlvBackup_(&user, tlv.data()); });
    };
    EXPECT_NE(restore(0, 61), 0u);
    EXPECT_EQ(board.Hosts().size(), 0u);
    EXPECT_EQ(restore(0, 60), 0u);
    EXPECT_EQ(board.Hosts().size(), 1u);
    // With the mark set, the same bytes take the host away again.
    EXPECT_EQ(restore(1, 60), 0u);
    EXPECT_EQ(board.Hosts().size(), 0u);
}

/// Two boards whose features change in any order.
class Life : lab::Chance {
public:
    // The boards are joined before the first step, so every event meets a pair that is already
    // connected.
    explicit Life(uint32_t seed) : Chance(seed)
    {
        boards.Join();
    }

    void Step()
    {
        const struct Event {
            int weight;
            const char *what;
            void (Life::*happens)();
        } events[] = {{4, "a gateway moves", &Life::MoveGateway},
                      {4, "addresses are claimed", &Life::Claim},
                      {4, "hosts come", &Life::Announce},
                      {4, "hosts go", &Life::Withdraw},
                      {6, "interfaces change", &Life::Change},
                      {3, "alarms", &Life::Alarm},
                      {4, "time passes", &Life::Pass},
                      {3, "flow control", &Life::Choke},
                      {1, "a new standby", &Life::Replace},
                      {1, "the primary's program restarts", &Life::Restart},
                      {1, "the boards change their roles", &Life::TakeOver}};
        const Event &event = Draw(events);
        story += std::string(event.what) + "\n";
        (this->*event.happens)();
        // Not after every step, so that events can pile up and overtake work that hasn't been done
        // yet.
        if (Sometimes(3)) {
            board::Run();
        }
    }

    // Flow control has to be lifted first, or what it holds back could never arrive and the boards
    // would rightly differ.
    void Rest()
    {
        story += "rest\n";
        Link().SetFlowControl(false);
        lab::Device::Pass(20s);
        boards.ExpectSame(*primary, *standby);
    }

    void End()
    {
        primary->ExpectCleanEnd();
        standby->ExpectCleanEnd();
    }

    std::string story;

private:
    // Found anew from the present roles. boards.link stays with the board that was primary at
    // first and would be the wrong one after a takeover.
    board::Endpoint &Link()
    {
        return primary->Peer(standby->place.cid);
    }

    // From 1 to limit and never 0, so no event gets an empty count. The limit must fit into a
    // byte.
    uint8_t Any(int limit)
    {
        return static_cast<uint8_t>(1 + Below(limit));
    }

    void MoveGateway()
    {
        primary->FindGateway(Sometimes(2) ? GATEWAY : SERVER, Any(3));
    }

    void Claim()
    {
        primary->Claim(Any(30), Any(5));
    }

    void Announce()
    {
        const uint32_t bdId = Sometimes(2) ? BD : PROXY_BD;
        if (bdId == PROXY_BD && Sometimes(2)) {
            primary->Hear(Any(50), Any(5), Any(3));
        } else {
            // Now and then 2000 hosts come at once, more than one message takes, so later events
            // can fall into a telling that is still going on.
            primary->Announce(Any(50), Sometimes(10) ? 2000 : Any(5), Any(3), bdId);
        }
    }

    void Withdraw()
    {
        // The range reaches beyond the addresses that usually exist, so some withdrawals find
        // nothing.
        for (uint32_t ip = Any(200), end = ip + Any(20); ip < end; ip++) {
            primary->Withdraw(ip, Sometimes(2) ? BD : PROXY_BD);
        }
    }

    void Change()
    {
        const uint8_t number = std::array<uint8_t, 3>{1, 50, 100}[Below(3)];
        const auto change = std::array{&Half::SetUp, &Half::TearDown, &Half::Regroup}[Below(3)];
        // Decided once for both boards; drawing inside the loop would let their interfaces drift
        // apart.
        const bool leaves = Sometimes(2);
        // The platform tells both boards of interfaces, and here the standby hears first. Each
        // board therefore knows port 6 by itself, unlike in the tests that set up the primary
        // alone.
        for (Half *board : {standby, primary}) {
            (board->*change)(number);
            if (leaves) {
                board->interfaces.LeaveVlan(6, number + 1);
            }
        }
    }

    void Alarm()
    {
        // Uses the alarms on hosts only, so the two VR flags don't change here.
        Sometimes(4) ? primary->ClearAlarms() : primary->AlarmOnHosts(Any(100));
    }

    void Pass()
    {
        lab::Device::Pass(std::chrono::seconds(Below(20)));
    }

    void Choke()
    {
        Link().SetFlowControl(Sometimes(2));
    }

    void Replace()
    {
        primary->Board().StandbyGone();
        // Comes before the new standby is reported, so the telling may start against a closed
        // door.
        Choke();
        primary->Board().NewStandby(standby->place.cid);
    }

    void Restart()
    {
        // What the primary had learned is gone with its program, while the standby still has it.
        // The next Rest() expects the standby to have dropped it as well.
        primary->Destroy();
        primary->Start();
        primary->Configure();
        for (const uint32_t ip : {GATEWAY, SERVER}) {
            primary->FindGateway(ip, Any(3));  // the standby keeps what was found of each
        }
        // Comes last, so that the configuration and the gateways are there when the telling
        // starts.
        primary->Board().NewStandby(standby->place.cid);
    }

    void TakeOver()
    {
        // Brings the standby up to date first: what had not reached it would be lost with the old
        // primary.
        Rest();
        primary->Board().StopPrimary();
        standby->Board().BecomePrimary();
        board::Run();
        // Swapped before the next line, which must address the new primary and name the old one as
        // its standby.
        std::swap(primary, standby);
        primary->Board().NewStandby(standby->place.cid);
    }

    // Declared before the two pointers, which are initialized from it. They change places in
    // TakeOver() while the boards stay where they are.
    Boards boards;
    Half *primary = &boards.primary, *standby = &boards.standby;
};

TEST(StandbyFeatures, AreTheSameWhateverHappens)
{
    Life life(lab::Seed());
    // Counts down, so the rests fall on 291, 281 and so on to 1. The last step thus ends with a
    // comparison for any number of steps.
    for (uint32_t step = lab::Setting("ARP_TEST_STEPS", 300); step > 0 && !testing::Test::HasFailure(); step--) {
        life.Step();
        if (step % 10 == 1) {
            life.Rest();
        }
    }
    life.End();
    if (testing::Test::HasFailure()) {
        // The end of the story is enough to see what led to the failure, and the seed brings the
        // whole run back.
        ADD_FAILURE() << life.story.substr(life.story.size() > 600 ? life.story.size() - 600 : 0);
    }
}

/// A standby of another version reads the same bytes.
TEST(StandbyFeatures, EveryFieldHasItsPlace)
{
    Half primary(0x08590001, board::PRIMARY);
    // The cid of a board that doesn't exist here, so the messages stay in the endpoint and can be
    // read.
    constexpr uint32_t OTHER = 0x08590102;
    board::Endpoint &link = primary.Peer(OTHER);
    primary.Board().NewStandby(OTHER);
    lab::Device::Pass(10s);
    // Throws away the first telling and the signs of life, so only the changes below are looked
    // at.
    link.TakeSent();
    primary.Claim(9, 1);
    primary.FindGateway(SERVER, 8);
    primary.Announce(7, 1);
    primary.Alarm(20);
    primary.Run([](ARP_COMP_CB *ctx) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(5, ctx);
        ifnet->IfExtFlag = ARP_IF_EXT_LIMIT_ALARM;
        ifnet->ActiveMode = 9;
        ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_BASIC, 0, nullptr, ctx);
        const ARP_IF_IPADDR address = {0x01020304, 0xFFFFFF00, 5, 6, 7};
        ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_VRRP_IP, ARP_HA_IF_DELETE, &address, ctx);
    });
    board::Run();
    std::vector<std::string> sent;
    for (const board::Message &message : link.TakeSent()) {
        std::string text;
        // The first 12 bytes are left out; they hold the running number, which isn't the same from
        // one message to the next.
        for (size_t at = 12; at < message.bytes.size(); at++) {
            // Room for a blank, two digits and the closing zero.
            char digits[4];
            std::snprintf(digits, sizeof digits, at % 4 ? "%02x" : " %02x", message.bytes[at]);
            text += digits;
        }
        sent.push_back(text);
    }
    // One text for each message, in the order of the calls above. In the first, 0030 is the
    // length, 48 bytes or twelve groups after the first; 0a00000a is the address claimed by MAC 9,
    // and 0000012c is 300.
    const std::vector<std::string> expected = {
        " 000a0030 00000000 00000007 0a00000a 02000000 01090001 0000012c 00000000 000000b4 01000000 00000004 00000005 "
        "00000006",
        " 00020018 00000000 000a0000 0a000002 02000000 00080001 0000004e",
        " 000b0040 00003c00 00000007 0000000a 00000000 00020000 00020100 02000004 00000007 00000000 00000000 00000002 "
        "00000000 00000000 00000000 00000000 00000000",
        " 000d0020 0002001c 00000005 02000000 03140200 00000014 00150016 00000017 00000018",
        " 000f002c 00040028 00000005 00000014 02000000 03140000 0000001d 0000001e 0019001a 0000001b 0000001c 02000000",
        " 000c004c 00003c00 00000000 0000000a 00000014 00210022 00000000 001f0000 00000020 00000000 00000023 00012710 "
        "00000002 00000024 00000025 00000000 00000000 00000000 00000000 00000026",
        " 000e000c 00030008 00000000 00000000",
        " 0012000c 00050008 00000000 01000000",
        " 00030014 00000014 00000005 02000000 00010500 02090000",
        " 0003001c 0002001c 00000005 02000001 00000000 01020304 ffffff00 05060700",
    };
    EXPECT_EQ(sent, expected);
}

TEST(StandbyFeatures, BrokenMessagesEndAndChangeNothing)
{
    Boards boards;
    boards.primary.FindGateway(GATEWAY, 1);
    boards.primary.Claim(1, 3);
    boards.Join();
    // Taken once the standby knows something, so that a broken message could damage it.
    const std::string gateways = boards.standby.Gateways();
    const auto dupMacs = boards.standby.DupMacs();
    for (uint16_t type = 0; type < 21; type++) {
        // Lengths of a record from nothing to more than any of these messages holds, combined with
        // messages that end at or soon after the record's header.
        for (const uint16_t recordLength : {0, 1, 4, 15, 200, 65535}) {
            for (const size_t length : {16, 17, 20, 40, 120}) {
                // Filled with 0xFF, so a reader that trusts a count or length in the rest of the
                // message meets the highest values.
                board::Bytes bytes(length, 0xFF);
                // These fields take 16 bytes, which is why no message here is shorter.
                WireWriter(bytes.data(), bytes.size())
                    .U16(static_cast<uint16_t>(length))
                    .U8(0)
                    .U8(3)
                    .Zeros(8)
                    .U16(type)
                    .U16(recordLength);
                // Sent by the standby's endpoint directly, past the counting and changing in
                // Boards.
                boards.standby.Peer(boards.primary.place.cid).Send(ARP_MSG_IID(ARP_SUBINTF_ARP_HA), bytes);
                board::Run();
            }
        }
    }
    EXPECT_EQ(boards.standby.Gateways(), gateways);
    EXPECT_EQ(boards.standby.DupMacs(), dupMacs);
    boards.standby.faults.clear();  // such messages are asserted
    boards.standby.ExpectCleanEnd();
}

}  // namespace

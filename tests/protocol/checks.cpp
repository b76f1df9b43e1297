#include "diagnostics/drop_codes.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_vr.h"

namespace {

/// A packet to 192.0.2.1, and the settings that decide on it.
struct Case {
    const char *what;
    uint32_t verdict;
    lab::Packet packet;
    std::function<void(ARP_IFNET &ifnet, ARP_VR_NODE &vr, ARP_COMP_CB &ctx)> settings = {};
    uint32_t productType = 0;
};

const lab::Host HOST{"192.0.2.7", "02:00:00:00:00:07"}, OWN{"192.0.2.1", "02:00:00:00:00:01"};
const std::string VRRP_MAC = "00:00:5e:00:01:07";

lab::Packet From(const std::string &ip, const std::string &mac = HOST.mac)
{
    return lab::Request({ip, mac}, OWN.ip);
}

lab::Packet ReplyFrom(const std::string &ip, const std::string &to = OWN.ip)
{
    return lab::Reply({ip, HOST.mac}, {to, OWN.mac});
}

lab::Packet InFrame(lab::Packet packet, const std::string &from, const std::string &to = lab::BROADCAST)
{
    packet.from = from;
    packet.to = to;
    return packet;
}

/// What a packet is dropped for on its way, or 0.
uint32_t Judge(const Case &test)
{
    lab::Device device({.productType = test.productType});
    const lab::Port port = device.AddInterface({.address = OWN.ip + "/24", .mac = OWN.mac});
    return device.Run([&](ARP_COMP_CB *ctx) {
        ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(0, ctx);
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
        const ARP_IF_IPADDR virtualIp{.ipAddr = lab::Ip("192.0.2.100"), .ipMask = 0xFFFFFF00, .vrrpId = 7};
        EXPECT_EQ(ARP_POLICY_AddPolicyByAddVrrpIpAddr(ifnet, &virtualIp, ctx), 0u);
        if (test.settings) {
            test.settings(*ifnet, *vr, *ctx);
        }
        const std::string &from = test.packet.from;
        ARP_LINK_INFO link{.uiIfIndex = port.ifIndex,
                           .aucSrcMac = lab::Mac(from.empty() ? test.packet.sender.mac : from),
                           .aucDstMac = lab::Mac(test.packet.to),
                           .uiFlowId = ARP_NO_FLOW};
        ARP_PKT_HDR packet;
        ARP_PROTOCOL_PRI_TransPktNTOH(test.packet.Bytes().data(), &packet);
        const uint32_t code = ARP_PKT_PUB_CheckMbufInfo(&link, ctx);
        return code ? code : ARP_PROTOCOL_PUB_ProcArpPkt(&packet, &link, ctx);
    });
}

TEST(Checks, LetThroughOnlyWhatANeighbourMaySend)
{
    constexpr uint8_t SHARED_MAC_IF = 120;
    constexpr uint32_t INVERTED = 12;
    const auto unnumbered = [](ARP_IFNET &ifnet, ARP_VR_NODE &, ARP_COMP_CB &) { ifnet.IpUnnumber = 1; };
    const auto asked = [](ARP_IFNET &ifnet, ARP_VR_NODE &, ARP_COMP_CB &ctx) {
        const ARP_TBL_KEY key{lab::Ip("198.51.100.7")};
        ARP_TABLE_AddFakeTable(&key, &ifnet, &ctx);
    };
    const auto special = [](ARP_IFNET &, ARP_VR_NODE &, ARP_COMP_CB &ctx) {
        ctx.packet->current.productProtoType = ARP_PROTO_SPECIAL;
    };
    const auto sourceCheck = [](ARP_IFNET &ifnet, ARP_VR_NODE &, ARP_COMP_CB &) {
        ifnet.ArpMacValid = ARP_MAC_VALID_SOURCE;
    };
    const Case cases[] = {
        {"a neighbour's request", 0, From(HOST.ip)},
        {"on an interface that is down", ARP_DROP_IF_DOWN, From(HOST.ip),
         [](ARP_IFNET &ifnet, ARP_VR_NODE &, ARP_COMP_CB &) { ifnet.IfStatus = 0; }},

        {"a loopback address", ARP_DROP_IP_INVALID, From("127.0.0.1")},
        {"this network", ARP_DROP_IP_INVALID, From("0.1.2.3")},
        {"a multicast address", ARP_DROP_IP_INVALID, From("224.0.0.5")},
        {"all hosts", ARP_DROP_IP_INVALID, From("255.255.255.255")},
        {"the highest address", ARP_DROP_NOT_SAME_NET, From("223.255.255.255")},
        {"the network's own address", ARP_DROP_NET_OR_BROADCAST, From("192.0.2.0")},
        {"the network's broadcast address", ARP_DROP_NET_OR_BROADCAST, From("192.0.2.255")},

        {"from no MAC at all", ARP_DROP_SRC_MAC_ZERO, From(HOST.ip, lab::NO_MAC)},
        {"from everybody", ARP_DROP_SRC_MAC_BROADCAST, From(HOST.ip, lab::BROADCAST)},
        {"from a cluster that nobody configured", ARP_DROP_SRC_MAC_MULTICAST, From(HOST.ip, "01:00:5e:00:00:01")},
        {"from our own MAC", ARP_DROP_SRC_MAC_OWN, From(HOST.ip, OWN.mac)},
        {"from our own MAC where it is shared", 0, From(HOST.ip, OWN.mac),
         [](ARP_IFNET &ifnet, ARP_VR_NODE &, ARP_COMP_CB &) { ifnet.IfPhyType = SHARED_MAC_IF; }},
        {"from our own MAC and address", ARP_DROP_MAC_IP_CONFLICT, From(OWN.ip, OWN.mac)},
        {"from our virtual MAC", ARP_DROP_SRC_MAC_OWN, From(HOST.ip, VRRP_MAC)},
        {"from another group's virtual MAC", 0, From(HOST.ip, "00:00:5e:00:01:08")},

        {"our own address", ARP_DROP_IP_CONFLICT, From(OWN.ip)},
        {"our virtual address", ARP_DROP_IP_CONFLICT, From("192.0.2.100")},
        {"our own address, of a kind that nobody defends against", ARP_DROP_IP_CONFLICT, From(OWN.ip), special},

        {"a stranger's request", ARP_DROP_NOT_SAME_NET, From("198.51.100.7")},
        {"a stranger's request where networks need not match", 0, From("198.51.100.7"), unnumbered},
        {"a stranger's reply that nobody asked for", ARP_DROP_NOT_SAME_NET, ReplyFrom("198.51.100.7")},
        {"a stranger's reply where networks need not match", 0, ReplyFrom("198.51.100.7"), unnumbered},
        {"a stranger's answer", 0, ReplyFrom("198.51.100.7"), asked},
        {"a stranger's answer to another", ARP_DROP_NOT_SAME_NET, ReplyFrom("198.51.100.7", "192.0.2.9"), asked},
        {"a stranger's answer where replies teach nothing", ARP_DROP_NOT_SAME_NET, ReplyFrom("198.51.100.7"),
         [&](ARP_IFNET &ifnet, ARP_VR_NODE &vr, ARP_COMP_CB &ctx) {
             asked(ifnet, vr, ctx);
             vr.ReplyNoLearning = 1;
         }},

        {"in another host's frame", 0, InFrame(From(HOST.ip), "02:00:00:00:00:08")},
        {"in another host's frame where that is checked", ARP_DROP_MAC_MISMATCH,
         InFrame(From(HOST.ip), "02:00:00:00:00:08"), sourceCheck},
        {"the same where the setting means the contrary", 0, InFrame(From(HOST.ip), "02:00:00:00:00:08"), sourceCheck,
         INVERTED},
        {"in a frame to our virtual MAC", 0, InFrame(From(HOST.ip), HOST.mac, VRRP_MAC)},
        {"in a frame to somebody else", ARP_DROP_MAC_MISMATCH, InFrame(From(HOST.ip), HOST.mac, "02:00:00:00:00:08")},
        {"a stranger's in a frame to somebody else", ARP_DROP_MAC_MISMATCH,
         InFrame(From("198.51.100.7"), HOST.mac, "02:00:00:00:00:08")},
        {"in a frame to somebody else where anything teaches", 0, InFrame(From(HOST.ip), HOST.mac, "02:00:00:00:00:08"),
         [](ARP_IFNET &, ARP_VR_NODE &vr, ARP_COMP_CB &) { vr.LooseLearnEn = 1; }},
    };
    for (const Case &test : cases) {
        EXPECT_EQ(Judge(test), test.verdict) << test.what;
    }
}

TEST(Checks, AskTheMemberPortBehindAVlanInterface)
{
    constexpr uint32_t PORT = 3, BLOCKED = 4, UNKNOWN = 5, ALL_TAGS = 10;
    const ARP_PKT_HDR request{.usOpCode = 1, .aucSrcMac = lab::Mac(HOST.mac), .uiSrcIp = lab::Ip(HOST.ip)};
    ARP_PKT_HDR probe = request, strange = request;
    probe.uiSrcIp = 0;
    strange.usOpCode = 3;
    const ARP_MAC from = request.aucSrcMac;
    const struct {
        const char *what;
        uint32_t verdict;
        ARP_PKT_HDR packet;
        ARP_LINK_INFO link;  // flow 0 here: none
        uint32_t productType = 0;
    } cases[] = {
        {"a port that forwards", 0, request, {.uiWorkIfIndex = PORT, .aucSrcMac = from}},
        {"a blocked port", ARP_DROP_PV_DOWN, request, {.uiWorkIfIndex = BLOCKED, .aucSrcMac = from}},
        {"a blocked port with leave", 0, request, {.uiWorkIfIndex = BLOCKED, .aucSrcMac = from, .uiSpecialTlv = 1}},
        {"a port of another VLAN", ARP_DROP_NO_PV, request, {.uiWorkIfIndex = UNKNOWN, .uiSpecialTlv = 1}},
        {"a tunnel", 0, request, {.aucSrcMac = from, .ucTunnelFlag = 1}},
        {"an inner tag", ARP_DROP_CE_VLAN, request, {.uiWorkIfIndex = PORT, .usCeVid = 30, .aucSrcMac = from}},
        {"an inner tag where they are taken",
         0,
         request,
         {.uiWorkIfIndex = PORT, .usCeVid = 30, .aucSrcMac = from},
         ALL_TAGS},
        {"an unknown operation", ARP_DROP_OPCODE, strange, {.uiWorkIfIndex = PORT}},
        {"no sender", ARP_DROP_IP_INVALID, probe, {.uiWorkIfIndex = PORT}},
        {"another host's frame, on a port that minds", ARP_DROP_MAC_MISMATCH, request, {.uiWorkIfIndex = PORT}},
    };
    for (const auto &test : cases) {
        lab::Device device({.productType = test.productType});
        const lab::Port port = device.AddInterface({.phyType = ARP_IF_VLANIF});
        device.Run([&](ARP_COMP_CB *ctx) {
            const ARP_VLAN_KEY key{10, 0};
            ARP_VLAN_NODE *vlan = ARP_VLAN_SearchOrCreateVlan(&key, ctx);
            ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
            for (const uint32_t member : {PORT, BLOCKED, UNKNOWN}) {
                ARP_IFNET_SearchOrCreatePort(&member, 0, ctx)->ArpMacValid = ARP_MAC_VALID_SOURCE;
            }
            for (const uint32_t member : {PORT, BLOCKED}) {
                const ARP_PV_KEY pv{member, 10};
                ARP_PV_SetState(ARP_PV_SearchOrCreatePV(&pv, ctx), member == PORT ? ARP_PV_FORWARDING : ARP_PV_DOWN,
                                ctx);
            }
            ARP_LINK_INFO link = test.link;
            link.uiIfIndex = port.ifIndex;
            link.uiFlowId = ARP_NO_FLOW;
            uint32_t verdict = ARP_PKT_PUB_CheckForVlanIF(ifnet, vlan, &test.packet, &link, ctx);
            verdict = verdict ? verdict : ARP_PKT_PUB_MacValidateChk(ifnet, &test.packet, &link, ctx);
            EXPECT_EQ(verdict, test.verdict) << test.what;
        });
    }
}

TEST(Checks, KeepTheHostsOfASubVlanInItsPool)
{
    constexpr uint16_t SUPER = 10, POOLED = 11, OPEN = 12;
    lab::Device device;
    const lab::Port port = device.AddInterface({.phyType = ARP_IF_VLANIF});
    device.Run([&](ARP_COMP_CB *ctx) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
        ifnet->IfVlanID = SUPER;
        for (const uint16_t vlanId : {SUPER, POOLED, OPEN}) {
            const ARP_VLAN_KEY key{vlanId, 0};
            ARP_VLAN_NODE *vlan = ARP_VLAN_SearchOrCreateVlan(&key, ctx);
            vlan->VlanAttr = vlanId == SUPER ? ARP_VLAN_SUPER : ARP_VLAN_SUB;
            vlan->SuperVlanId = vlanId == SUPER ? 0 : SUPER;
            vlan->IpPoolAddrBeg = vlanId == POOLED ? lab::Ip("192.0.2.10") : 0;
            vlan->IpPoolAddrEnd = vlanId == POOLED ? lab::Ip("192.0.2.20") : 0;
        }
        const auto judge = [&](const char *sender, uint16_t vlanId) {
            const ARP_PKT_HDR packet{.usOpCode = 1, .aucSrcMac = lab::Mac(HOST.mac), .uiSrcIp = lab::Ip(sender)};
            ARP_LINK_INFO link{.uiIfIndex = port.ifIndex, .uiVlanOrBdId = vlanId};
            return ARP_PKT_PUB_L3_CheckSrcIPAddr(ifnet, &packet, &link, ctx);
        };
        EXPECT_EQ(judge("192.0.2.9", POOLED), ARP_DROP_IP_POOL);
        EXPECT_EQ(judge("192.0.2.10", POOLED), 0u);
        EXPECT_EQ(judge("192.0.2.20", POOLED), 0u);
        EXPECT_EQ(judge("192.0.2.21", POOLED), ARP_DROP_IP_POOL);
        EXPECT_EQ(judge("192.0.2.21", OPEN), 0u);
    });
}

TEST(Checks, TakeOnlyArpForIpv4OverEthernet)
{
    const struct {
        ARP_PKT_HDR packet;
        uint32_t verdict;
    } cases[] = {
        {{1, 0x0800, 6, 4}, 0},
        {{6, 0x0800, 6, 4}, 0},
        {{2, 0x0800, 6, 4}, ARP_DROP_HARD_TYPE},
        {{1, 0x86DD, 6, 4}, ARP_DROP_PROTO_TYPE},
        {{1, 0x0800, 8, 4}, ARP_DROP_HARD_LENGTH},
        {{1, 0x0800, 6, 16}, ARP_DROP_PROTO_LENGTH},
    };
    for (const auto &[packet, verdict] : cases) {
        EXPECT_EQ(ARP_PKT_PUB_CheckArpPktHeader(&packet, nullptr), verdict);
    }
}

}  // namespace

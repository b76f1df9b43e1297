#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "management/arp_bas_cfg.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_vr.h"

namespace {

/// A packet to 192.0.2.1, and the settings that decide on it.
struct Case {
    const char *what;
    uint32_t verdict;
    lab::Packet packet;
    std::function<void(ARP_IFNET &ifnet, ARP_VR_NODE &vr, ARP_COMP_CB &ctx)> settings = {};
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

/// The first check of a routed interface that a packet fails.
uint32_t Judge(const ARP_PKT_HDR &packet, ARP_LINK_INFO &link, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    uint32_t code = ARP_PKT_PUB_CheckMbufInfo(link.uiIfIndex, link.uiVlanOrBdId, ctx);
    code = code ? code : ARP_PKT_PUB_CheckArpPktBasic(ifnet, &packet, ctx);
    code = code ? code : ARP_PKT_PUB_MacValidateChk(ifnet, &packet, &link, ctx);
    code = code ? code : ARP_PKT_PUB_L3_CheckEthDstMac(ifnet, &packet, &link, ctx);
    return code ? code : ARP_PKT_PUB_L3_CheckSrcIPAddr(ifnet, &packet, &link, ctx);
}

uint32_t Judge(const Case &test)
{
    lab::Device device;
    const lab::Port port = device.AddInterface({.address = OWN.ip + "/24", .mac = OWN.mac});
    return device.Run([&](ARP_COMP_CB *ctx) {
        ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(0, ctx);
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(port.ifIndex, ctx);
        const ARP_IF_IPADDR virtualIp{.ipAddr = lab::Ip("192.0.2.100"), .ipMask = 0xFFFFFF00, .vrrpId = 7};
        ARP_POLICY_AddPolicyByAddVrrpIpAddr(ifnet, &virtualIp, ctx);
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
        return Judge(packet, link, ifnet, ctx);
    });
}

TEST(Checks, LetThroughOnlyWhatANeighbourMaySend)
{
    constexpr uint8_t SHARED_MAC_IF = 120;
    constexpr uint32_t INVERTED = 12;
    const auto unnumbered = [](ARP_IFNET &ifnet, ARP_VR_NODE &, ARP_COMP_CB &) { ifnet.IpUnnumber = 1; };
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
        {"a stranger's reply to us", 0, ReplyFrom("198.51.100.7")},
        {"a stranger's reply to another", ARP_DROP_NOT_SAME_NET, ReplyFrom("198.51.100.7", "192.0.2.9")},
        {"a stranger's reply where replies teach nothing", ARP_DROP_NOT_SAME_NET, ReplyFrom("198.51.100.7"),
         [](ARP_IFNET &, ARP_VR_NODE &vr, ARP_COMP_CB &) { vr.ReplyNoLearning = 1; }},

        {"in another host's frame", 0, InFrame(From(HOST.ip), "02:00:00:00:00:08")},
        {"in another host's frame where that is checked", ARP_DROP_MAC_MISMATCH,
         InFrame(From(HOST.ip), "02:00:00:00:00:08"), sourceCheck},
        {"the same where the setting means the contrary", 0, InFrame(From(HOST.ip), "02:00:00:00:00:08"),
         [&](ARP_IFNET &ifnet, ARP_VR_NODE &vr, ARP_COMP_CB &ctx) {
             sourceCheck(ifnet, vr, ctx);
             ctx.spec->productType = INVERTED;
         }},
        {"in a frame to our virtual MAC", 0, InFrame(From(HOST.ip), HOST.mac, VRRP_MAC)},
        {"in a frame to somebody else", ARP_RESULT_FAIL, InFrame(From(HOST.ip), HOST.mac, "02:00:00:00:00:08")},
        {"in a frame to somebody else where anything teaches", 0, InFrame(From(HOST.ip), HOST.mac, "02:00:00:00:00:08"),
         [](ARP_IFNET &, ARP_VR_NODE &vr, ARP_COMP_CB &) { vr.LooseLearnEn = 1; }},
    };
    for (const Case &test : cases) {
        EXPECT_EQ(Judge(test), test.verdict) << test.what;
    }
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

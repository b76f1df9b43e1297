#include "diagnostics/drop_codes.h"
#include "lab.h"
#include "protocol/arp_bas_packet.h"

namespace {

using board::Record;

/// Reads buffers as the packet dispatcher does.
struct Intake : testing::Test {
    lab::Device device;
    MBUF buffer;
    ARP_LINK_INFO link{};
    ARP_PKT_HDR packet{};

    uint32_t ReadLink()
    {
        link = {};
        return device.Run([&](ARP_COMP_CB *ctx) {
            const uint32_t code = ARP_PKT_PUB_GetMbufInfo(&buffer, &link, ctx);
            return code != 0 ? code : ARP_PKT_PUB_GetLinkInfoFromMBuf(&buffer, &link, ctx);
        });
    }

    uint32_t ReadPacket()
    {
        return device.Run([&](ARP_COMP_CB *ctx) { return ARP_PKT_PUB_GetPktFromMBuf(&buffer, &packet, ctx); });
    }
};

/// What the records of a buffer told, by name; zeros are left out.
std::string Told(const ARP_LINK_INFO &link)
{
    const std::pair<const char *, uint32_t> numbers[] = {
        {"port", link.uiWorkIfIndex},
        {"main", link.uiWorkMainIfIndex},
        {"outer", link.usPeVid},
        {"outerPriority", link.ucPePriority},
        {"inner", link.usCeVid},
        {"innerPriority", link.ucCePriority},
        {"nickname", link.usEgressNickName},
        {"flow", link.uiFlowId},
        {"role", link.ucNetworkRole},
        {"tunnel", link.ucTunnelType},
        {"vrf", link.uiTulVrfId},
        {"id", link.uiTunnelId},
        {"vni", link.uiTulEncapId},
        {"source", link.uiTnlSrcIp},
        {"destination", link.uiTnlDstIp},
        {"source6", link.aucTnlSrcIp6[15]},
        {"destination6", link.aucTnlDstIp6[15]},
    };
    std::string text;
    if (!link.aucSrcMac.IsZero() || !link.aucDstMac.IsZero()) {
        text = lab::Text(link.aucSrcMac) + " > " + lab::Text(link.aucDstMac) + " ";
    }
    for (const auto &[name, value] : numbers) {
        text += value ? name + ("=" + std::to_string(value)) + " " : "";
    }
    return text.substr(0, text.size() - !text.empty());
}

TEST_F(Intake, TakesFromTheLinkRecordsWhatTheyTell)
{
    const Record ethernet = Record().Raw(4, {2, 0, 0, 0, 0, 7}).Raw(10, {2, 0, 0, 0, 0, 1}).U32(16, 9);
    const Record tag = Record().U16(4, 100).U8(6, 5).U32(8, 9).U16(12, 200);
    const Record tunnel = Record().U32(4, 3).U8(8, 39).U32(12, 8).U32(16, 1).U32(20, 5000);
    struct Part {
        uint16_t kind;
        size_t size;
        Record record;
    };
    const struct {
        const char *what;
        uint8_t linkKind;
        std::vector<Part> parts;
        const char *told;
    } cases[] = {
        {"no record", 0, {}, "outer=10"},
        {"Ethernet", 0, {{0, 24, ethernet}}, "02:00:00:00:00:07 > 02:00:00:00:00:01 port=9 main=9 outer=10"},
        {"ATM", 0, {{1, 12, Record().U32(8, 9)}}, "port=9 outer=10"},
        {"one tag", 0, {{4, 16, tag}}, "outer=100 outerPriority=5"},
        {"one tag, mapped", 0, {{4, 16, Record(tag).U8(7, 0x21)}}, "outer=200 outerPriority=5"},
        {"one tag in a bridge domain", 4, {{4, 16, tag}}, "port=9 outer=100 outerPriority=5"},
        {"one tag without a port", 4, {{1, 12, Record().U32(8, 6)}, {4, 16, Record().U16(4, 1)}}, "port=6 outer=1"},
        {"two tags",
         4,
         {{2, 20, Record().U16(4, 30).U16(6, 20).U32(8, 9).U8(12, 3).U8(13, 2)}},
         "port=9 outer=20 outerPriority=2 inner=30 innerPriority=3"},
        {"VLAN without tags", 4, {{4, 16, tag}, {13, 36, Record().U32(16, 6)}}, "port=6 outerPriority=5"},
        {"VLAN with a tag", 4, {{4, 16, tag}, {13, 36, Record().U8(10, 1)}}, "port=9 outer=100 outerPriority=5"},
        {"TRILL", 0, {{6, 12, Record().U16(8, 77)}}, "outer=10 nickname=77"},
        {"flow", 0, {{18, 12, Record().U32(4, 12).U8(10, 2)}}, "outer=10 flow=12 role=2"},
        {"tunnel",
         4,
         {{14, 52, Record(tunnel).Raw(24, {0, 0, 0, 2, 0, 0, 0, 1})}},
         "tunnel=39 vrf=3 id=8 vni=5000 source=1 destination=2"},
        {"tunnel without ends", 4, {{14, 52, Record(tunnel).U32(16, 0).U32(24, 1)}}, "tunnel=39 vrf=3 id=8 vni=5000"},
        {"IPv6 tunnel",
         4,
         {{21, 84, Record(tunnel).U8(39, 2).U8(55, 1)}},
         "tunnel=39 vrf=3 id=8 vni=5000 source6=1 destination6=2"},
        {"unknown and longer ones before",
         0,
         {{99, 7, {}}, {18, 20, Record().U32(4, 12)}, {4, 16, tag}},
         "outer=100 outerPriority=5 flow=12"},
        {"a short one ends the reading",
         0,
         {{18, 12, Record().U32(4, 12)}, {0, 20, ethernet}, {4, 16, tag}},
         "outer=10 flow=12"},
    };
    for (const auto &test : cases) {
        buffer.Clear();
        buffer.Common().receiveIfIndex = 7;
        buffer.Common().linkKind = test.linkKind;
        buffer.Common().vlanOrBdId = test.linkKind == 4 ? 0 : 10;
        buffer.info[MBUF_INFO_LINK] = Record().U16(0, 1).U16(2, 0);
        for (const auto &[kind, size, record] : test.parts) {
            buffer.AddLink(kind, size, record);
        }
        EXPECT_EQ(ReadLink(), 0u) << test.what;
        EXPECT_EQ(Told(link), test.told) << test.what;
    }
}

TEST_F(Intake, NeverReadsBeyondTheLinkRecords)
{
    buffer.Common();
    buffer.AddLink(4, 16, Record().U16(4, 100));
    const Record whole = buffer.info[MBUF_INFO_LINK];
    for (uint16_t told = 0; told < 16; told++) {  // the area ends where its head says
        buffer.info[MBUF_INFO_LINK] = whole.Raw(0, 4 + told);
        buffer.info[MBUF_INFO_LINK].U16(2, told);
        ReadLink();
        EXPECT_EQ(Told(link), "") << told;
    }
    buffer.info[MBUF_INFO_LINK] = Record(whole).U16(6, 0xFFFF);
    ReadLink();
    EXPECT_EQ(Told(link), "");
}

TEST_F(Intake, MarksWhatTheBufferCarriesBesides)
{
    EXPECT_EQ(ReadLink(), ARP_DROP_NO_COMMON_INFO);
    buffer.Common();
    buffer.AddLink(4, 16);
    ReadLink();
    EXPECT_FALSE(link.uiSpecialTlv || link.ucReplySent || link.ucMplsFlag || link.ucTunnelFlag);
    buffer.tlvs[{22, 19}] = Record(4);
    buffer.flags2 = MBUF_FLAG2_REPLY_SENT;
    buffer.info[MBUF_INFO_MPLS] = Record(4);
    ReadLink();
    EXPECT_TRUE(link.uiSpecialTlv && link.ucReplySent && link.ucMplsFlag && link.ucTunnelFlag);
}

TEST_F(Intake, FollowsTheHeadersOfSrv6ToTheirEnd)
{
    constexpr uint8_t ROUTING = 43, OPTIONS = 60, UDP = 17;
    const auto headers = [](size_t count, uint8_t last) {
        board::Bytes bytes;
        for (size_t i = 1; i <= count; i++) {
            bytes.insert(bytes.end(), {i < count ? OPTIONS : last, 0, 0, 0, 0, 0, 0, 0});
        }
        return bytes;
    };
    const struct {
        const char *what;
        uint8_t first;
        board::Bytes extensions;
        bool isTunnel;
    } cases[] = {
        {"at once", ROUTING, {}, true},
        {"after options", OPTIONS, headers(3, ROUTING), true},
        {"after the most options", OPTIONS, headers(20, ROUTING), true},
        {"after too many", OPTIONS, headers(21, ROUTING), false},
        {"another protocol", OPTIONS, headers(1, UDP), false},
        {"a cut header", OPTIONS, {ROUTING}, false},
        {"a header that claims more than there is", OPTIONS, {ROUTING, 1, 0, 0, 0, 0, 0, 0}, false},
    };
    for (const auto &test : cases) {
        buffer.tlvs[{22, 34}] =
            Record(47).U16(2, 43 + test.extensions.size()).U8(13, test.first).Raw(47, test.extensions);
        link = {};
        uint32_t fromL2vpn = 0;
        device.Run(
            [&](ARP_COMP_CB *ctx) { ARP_PKT_PUB_GetL2VpnInfoFromMBuf(&buffer, &link, &fromL2vpn, &packet, ctx); });
        EXPECT_EQ(link.ucTunnelFlag, test.isTunnel) << test.what;
        EXPECT_EQ(link.ucSrv6Flag, 1) << test.what;
        EXPECT_EQ(fromL2vpn, 0u);
    }
}

TEST_F(Intake, ReadsThePacketAndWhatStandsBehindIt)
{
    EXPECT_EQ(ReadPacket(), ARP_DROP_DATA_LENGTH);
    const lab::Host host{"10.0.0.1", "02:00:00:00:00:07"};
    const board::Bytes request = lab::Request(host, "10.0.0.2").Bytes();
    buffer.data.assign(request.begin(), request.end() - 1);
    EXPECT_EQ(ReadPacket(), ARP_DROP_DATA_LENGTH);

    const struct {
        board::Bytes behind;
        bool isExtension;
    } cases[] = {
        {{}, false},           {{0, 1, 0}, false},          {{0, 1, 0, 4}, true},
        {{0, 1, 0, 5}, false}, {{0, 1, 0, 6, 1, 2}, true},  {{0, 2, 0, 4}, false},
        {{0, 1, 0, 0}, false}, {{0, 1, 0xFF, 0xFF}, false},
    };
    for (const auto &test : cases) {
        buffer.data = request;
        buffer.data.insert(buffer.data.end(), test.behind.begin(), test.behind.end());
        EXPECT_EQ(ReadPacket(), 0u);
        EXPECT_EQ(packet.aucSrcMac, lab::Mac(host.mac));
        EXPECT_EQ(packet.uiSrcIp, lab::Ip("10.0.0.1"));
        EXPECT_EQ(packet.uiDstIp, lab::Ip("10.0.0.2"));
        EXPECT_EQ(device.Context()->packet->current.flags, ARP_PKT_REQUEST);
        const uint8_t *extension = ARP_PKT_PUB_GetPktExt(device.Context());
        EXPECT_EQ(extension, test.isExtension ? &buffer.data[28] : nullptr) << testing::PrintToString(test.behind);
    }
    buffer.data = lab::Gratuitous(host).Bytes();
    ReadPacket();
    EXPECT_EQ(device.Context()->packet->current.flags, ARP_PKT_REQUEST | ARP_PKT_GRATUITOUS);
}

TEST_F(Intake, TakesPolicyInterfacesOnlyAsManyAsFit)
{
    for (const uint8_t count : {0, 1, 64, 65, 255}) {
        buffer.info[MBUF_INFO_POLICY] = Record(12 + 4 * size_t{count}).U8(4, count);
        for (uint32_t i = 0; i < count; i++) {
            buffer.info[MBUF_INFO_POLICY].U32(12 + 4 * i, i + 1);
        }
        ARP_PKT_POLICY_LIST list{.count = 7};
        const bool fits = count >= 1 && count <= 64;
        EXPECT_EQ(ARP_PKT_PUB_GetPolicyInfoFromMBuf(&buffer, &list, device.Context()) == 0, fits) << int{count};
        EXPECT_EQ(list.count, fits ? count : 7);
        EXPECT_EQ(list.ifIndex[63], count == 64 ? 64u : 0u);
    }
}

}  // namespace

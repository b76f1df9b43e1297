// What event debugging tells of the link information around a packet.

#include <algorithm>

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_debug_event.h"
#include "interface/arp_bas_ifnet.h"
#include "lab.h"
#include "protocol/arp_bas_mbuf.h"
#include "protocol/arp_bas_packet.h"

namespace {

using namespace lab;

constexpr uint32_t EVENT_LINE = 0x859BC006;

// Takes the lines out of the journal, so the tests also call it just to drop what earlier steps
// wrote.
std::vector<std::string> TakeLines(Device &device)
{
    std::vector<std::string> lines;
    for (const board::Report &report : device.Journal().Take(EVENT_LINE)) {
        lines.push_back(report.arguments.at(0));
    }
    return lines;
}

// Debugging for everybody and debugging for one interface show different lines for the same
// packet. The first round expects the short OE line and none of the long ones, the second round
// the reverse.
TEST(LinkInformation, IsShownOfEachPacketToWhoDebugsTheInterface)
{
    Device device;
    Port port = device.AddInterface();
    // An undo of 0 switches event debugging on, and 1 switches it off.
    const auto debug = [&](bool onInterface, uint32_t undo) {
        device.Run([&](ARP_COMP_CB *ctx) {
            if (onInterface) {
                ARP_Debug_SetDbgByIfIndex(port.ifIndex, ARP_DEBUG_EVENT, undo, 0, 0, ctx);
            } else {
                ARP_Debug_SetDbgAll(ARP_DEBUG_EVENT, undo, 0, ctx);
            }
        });
    };
    for (const bool onInterface : {false, true}) {
        debug(onInterface, 0);
        // Drops whatever was written up to here, so that only the lines of the packet are counted.
        TakeLines(device);
        port.Receive(Request({"192.0.2.7", "02:00:00:00:00:07"}, "192.0.2.1"));
        const std::vector<std::string> lines = TakeLines(device);
        const auto count = [&](const std::string &start) {
            return std::ranges::count_if(lines, [&](const std::string &line) { return line.starts_with(start); });
        };
        // The flag is compared as a number: exactly one line in the round for the interface and
        // none in the other.
        EXPECT_EQ(count("ARP Receive Packet linkInfo is:"), onInterface);
        EXPECT_EQ(count("p_vlan:0, c_vlan:0, workifindex:"), onInterface);
        EXPECT_EQ(count("ARP Send Packet linkInfo is:"), onInterface);
        EXPECT_EQ(count("OE Info: IfIndex = 1, SrcMac = 0200-0000-0001, DstMac = 0200-0000-0007, Flag = 0x13"),
                  !onInterface);
        // Without this the setting for everybody would still be active in the second round.
        debug(onInterface, 1);
    }
}

// Builds the link information for one kind of link after another and compares the lines that come
// out. The expected lines of a row are complete and in order, so an extra record fails the test as
// much as a missing one.
TEST(LinkInformation, ShowsEachRecordAsItWasBuilt)
{
    // Seven tags are more than a line shows: the first five are printed, then dots and the last,
    // 70. The second array is read in pairs, so its four numbers count as 2 tags.
    constexpr uint16_t TAGS[] = {10, 20, 30, 40, 50, 60, 70}, PAIRS[] = {1, 100, 2, 200};
    const ARP_PKT_HDR reply = {.usOpCode = 2, .aucDstMac = {{2, 0, 0, 0, 0, 7}}};
    // Fields not named are zero, and the rows depend on that. A VLAN of 0 can be shown as "none",
    // as in the EVPN row, where it is printed as 65535. ARP_NO_FLOW is given in every row because
    // zero would not mean the same.
    const struct {
        uint32_t ifType;
        ARP_LINK_INFO link;
        std::vector<std::string> lines;  // those of all packets left out
    } rows[] = {
        {ARP_IF_VLANIF,
         {.uiIfIndex = 5, .uiWorkIfIndex = 6, .usPeVid = 30, .usEgressNickName = 9, .uiFlowId = ARP_NO_FLOW},
         {"OT Info: IfIndex = 5, EgressNickName = 9, Flag = 0x4",
          "OD Info: IfIndex = 5, Flag = 0x1, Priority = 0x6, VlanId = 30"}},
        {ARP_IF_VLANIF,
         {.uiIfIndex = 5, .uiVlanOrBdId = 30, .usOvValue = 31, .uiPruneIfIndex = 8, .uiFlowId = ARP_NO_FLOW},
         {"OV Info: IfIndex = 5, Flag = 0x2, Pri = 0x6, VlanIf = 5, VlanId = 30, PrnVlan = 31, PrnIf=8, OutIf=0"}},
        {1,
         {.uiIfIndex = 5, .usCeVid = 40, .usPeVid = 30, .uiFlowId = ARP_NO_FLOW},
         {"OQ Info: IfIndex = 5, Flag = 0x3, PePriority = 0x6, CePriority = 0x6, Pevid = 30, Cevid = 40"}},
        {1,
         {.uiIfIndex = 5,
          .ucTunnelFlag = 1,
          .ucTunnelType = ARP_TUNNEL_IPV4,
          .uiTunnelId = 11,
          .uiTulVrfId = 12,
          .uiTulEncapId = 13,
          .uiFlowId = ARP_NO_FLOW},
         {"Tunnel Info: IfIndex = 5, VRFIndex = 12, TunnelType = 23, TunnelID = 11, VniId = 13"}},
        {0,
         {.uiWorkIfIndex = 6,
          .usCeVid = 40,
          .usPeVid = 30,
          .uiVlanOrBdId = 77,
          .usLinkFlags = ARP_LINK_BRIDGE,
          .uiFlowId = ARP_NO_FLOW},
         {"OC Info: IfIndex = 0, PktType = 2",
          "OB Info: IfIndex = 0, BdID = 77, PruneType = 0x1, PruneIf = 6, VLAN[0] = 30, VLAN[1] = 40"}},
        {0,
         {.uiVrId = 3, .uiVsiWord = 21, .uiPruneIfIndex = 8, .uiFlowId = ARP_NO_FLOW},
         {"OVSI Info: IfIndex = 0, Flag = 0x4, VrID = 3, VsiId = 21, PruneIf = 8"}},
        {0,
         {.usLinkFlags = ARP_LINK_EVPN, .uiVrId = 3, .uiEvpnIndex = 22, .uiFlowId = ARP_NO_FLOW},
         {"OC Info: IfIndex = 0, PktType = 9", "OEVPN Info: IfIndex = 0, VrId = 3, EvpnIndex = 22, VlanId = 65535"}},
        {1,
         {.uiIfIndex = 5, .uiFlowId = ARP_NO_FLOW, .usTagNum = 7, .ucTagKind = 1, .pTagList = TAGS},
         {"OC Info: IfIndex = 5, PktType = 15",
          "Tag list Info: IfIndex = 5, Type = 1, Number = 7, VlanList = (10)(20)(30)(40)(50)...(70)"}},
        {1,
         {.uiIfIndex = 5, .uiFlowId = ARP_NO_FLOW, .usTagNum = 2, .ucTagKind = 2, .pTagList = PAIRS},
         {"OC Info: IfIndex = 5, PktType = 15",
          "Tag list Info: IfIndex = 5, Type = 2, Number = 2, VlanList = (1,100)(2,200)"}},
    };
    Device device;
    device.Run([](ARP_COMP_CB *ctx) { ARP_Debug_SetDbgAll(ARP_DEBUG_EVENT, 0, 0, ctx); });
    for (const auto &row : rows) {
        TakeLines(device);
        device.Run([&](ARP_COMP_CB *ctx) {
            // The builder takes a pointer it may write through, so it gets a copy and the row
            // stays as it is.
            ARP_LINK_INFO link = row.link;
            MBUF *buffer = ARP_MBUF_CreateMbuf(0, 0, &reply, ctx);
            ARP_MBUF_BuildLinkInfo(&reply, &link, buffer, row.ifType, ctx);
            // The buffer lives only within this run. The lines have been written by then, and the
            // packet is never sent.
            ARP_MBUF_DestoryMbuf(buffer);
        });
        std::vector<std::string> lines = TakeLines(device);
        // OE and ON lines are removed, so that the rows list only what distinguishes one kind of
        // link from another.
        std::erase_if(lines,
                      [](const std::string &line) { return line.starts_with("OE ") || line.starts_with("ON "); });
        EXPECT_EQ(lines, row.lines);
    }

    // The two records of combined packets are built directly in a block, without a buffer. The
    // packet has no destination MAC, so the expected text shows zeros there.
    device.Run([&](ARP_COMP_CB *ctx) {
        const ARP_PKT_HDR packet = {
            .usOpCode = 1, .aucSrcMac = {{2, 0, 0, 0, 0, 1}}, .uiSrcIp = Ip("192.0.2.1"), .uiDstIp = Ip("192.0.2.7")};
        const ARP_LINK_INFO link = {
            .uiIfIndex = 5, .uiWorkIfIndex = 6, .usCeVid = 40, .usPeVid = 30, .ucPayloadLen = 18};
        ARP_MBUF_LINK_INFO block;
        ARP_MBUF_BuildCombinePktCopyList(1, &block, ctx);
        ARP_MBUF_BuildCombinePktCopyArp(&packet, &link, &block, ctx);
        // An unknown kind must be passed over in silence, which is why exactly two lines are
        // expected below.
        ARP_Debug_EventLinkInfo(5, 0, 0, block.bytes, 15, ctx);  // there is no such kind
    });
    EXPECT_EQ(TakeLines(device),
              (std::vector<std::string>{
                  "Pkt list Info: vr=0, pktType=1, singlePktLen=64, pktListNum=1",
                  "Pkt CopyArp Info: vr=0, srcMac=0200-0000-0001, dstMac=0000-0000-0000, cevid=40, peVid=30, "
                  "l3IfIndex=5 workIfindex=6, PayloadLen=18, srcIp=192.0.2.1, dstIp=192.0.2.7"}));
}

// The same two calls are made with debugging off and then on. Without debugging they must write
// nothing. With it, the received and the sent packet are described in the same words, and the sent
// one also tells its result, -1 for a failure.
TEST(LinkInformation, PacketsOfABridgeDomainAreTold)
{
    Device device;
    const ARP_PKT_HDR packet = {
        .usOpCode = 1, .aucSrcMac = {{2, 0, 0, 0, 0, 1}}, .uiSrcIp = Ip("192.0.2.1"), .uiDstIp = Ip("192.0.2.7")};
    // The working interface 6 appears as SubIndex and the 77 as the bridge domain. The inner VLAN
    // isn't set and is shown as 0.
    const ARP_LINK_INFO link = {.uiWorkIfIndex = 6, .usPeVid = 30, .uiVlanOrBdId = 77};
    const auto tell = [&] {
        device.Run([&](ARP_COMP_CB *ctx) {
            ARP_DEBUG_Bd_ReceivePacket(&packet, &link, ctx);
            ARP_DEBUG_Bd_SendPacket(&packet, &link, ARP_RESULT_FAIL, ctx);
        });
        return TakeLines(device);
    };
    EXPECT_EQ(tell(), std::vector<std::string>{});
    device.Run([](ARP_COMP_CB *ctx) { ARP_Debug_SetDbgAll(ARP_DEBUG_EVENT, 0, 0, ctx); });
    // The part common to both lines. Only the words before it and the result after it differ.
    const std::string told =
        " bd packet, Oper:1, DesIP = 192.0.2.7, DesIPMAC = 0000-0000-0000, SrcIP = 192.0.2.1, "
        "SrcMAC = 0200-0000-0001, Bridge-Domain Id = 77,SubIndex = 6, PeVid = 30, CeVid = 0";
    EXPECT_EQ(tell(), (std::vector<std::string>{"ARP  receive" + told, "ARP  send" + told + ", result = -1"}));
}

}  // namespace

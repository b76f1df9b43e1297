#include "diagnostics/arp_bas_debug_event.h"

#include <iterator>

#include "diagnostics/arp_bas_debug.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "ssp.h"

namespace {

/// An extension as it was built, with its head of 4 bytes, and the values that came with it.
struct Extension {
    HostReader block;
    uint32_t ifIndex;
    uint32_t vrId;
};

struct MacText : ARP_Text<16> {
    explicit MacText(const ARP_MAC &mac) : ARP_Text(ARP_MAC_FORMAT, ARP_MAC_BYTES(mac)) {}
};

void ARP_Debug_EventTunnelLinkInfo(const char *name, Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("%s Info: IfIndex = %u, VRFIndex = %u, TunnelType = %u, TunnelID = %u, VniId = %u", name, shown.ifIndex,
             block.U32(4), block.U8(8), block.U32(12), block.U32(20));
}

void ARP_Debug_EventTulLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    ARP_Debug_EventTunnelLinkInfo("Tunnel", shown, text);
}

void ARP_Debug_EventTul6LinkInfo(Extension &shown, ARP_TextWriter &text)
{
    ARP_Debug_EventTunnelLinkInfo("Tunnel6", shown, text);
}

void ARP_Debug_EventOCLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    text.Add("OC Info: IfIndex = %u, PktType = %u", shown.ifIndex, shown.block.U16(4));
}

void ARP_Debug_EventOTLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    text.Add("OT Info: IfIndex = %u, EgressNickName = %u, Flag = 0x%X", shown.ifIndex, shown.block.U16(6),
             shown.block.U16(10));
}

void ARP_Debug_EventOELinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("OE Info: IfIndex = %u, SrcMac = %s, DstMac = %s, Flag = 0x%X, Priority = 0x%X", block.U32(16),
             MacText(block.Mac(4)).text, MacText(block.Mac(10)).text, block.U16(22), block.U8(20));
}

void ARP_Debug_EventONLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("ON Info: IfIndex = %u, FlowId = %u, NetworkRole = %u, Flag = 0x%X", shown.ifIndex, block.U32(4),
             block.U8(10), block.U16(8));
}

void ARP_Debug_EventOVLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add(
        "OV Info: IfIndex = %u, Flag = 0x%X, Pri = 0x%X, VlanIf = %u, VlanId = %u, PrnVlan = %u, PrnIf=%u, "
        "OutIf=%u",
        shown.ifIndex, block.U16(22), block.U8(20), block.U32(4), block.U16(8), block.U16(10), block.U32(12),
        block.U32(16));
}

void ARP_Debug_EventODLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("OD Info: IfIndex = %u, Flag = 0x%X, Priority = 0x%X, VlanId = %u", block.U32(8), block.U8(7), block.U8(6),
             block.U16(4));
}

void ARP_Debug_EventOBLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("OB Info: IfIndex = %u, BdID = %u, PruneType = 0x%X, PruneIf = %u, VLAN[0] = %u, VLAN[1] = %u",
             shown.ifIndex, block.U32(4), block.U8(10), block.U32(16), block.U16(20), block.U16(22));
}

void ARP_Debug_EventOQLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("OQ Info: IfIndex = %u, Flag = 0x%X, PePriority = 0x%X, CePriority = 0x%X, Pevid = %u, Cevid = %u",
             block.U32(8), block.U16(14), block.U8(13), block.U8(12), block.U16(6), block.U16(4));
}

void ARP_Debug_EventOVSILinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("OVSI Info: IfIndex = %u, Flag = 0x%X, VrID = %u, VsiId = %u, PruneIf = %u", shown.ifIndex, block.U8(4),
             block.U32(12), block.U32(8), block.U32(16));
}

void ARP_Debug_EventOEVPNLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("OEVPN Info: IfIndex = %u, VrId = %u, EvpnIndex = %u, VlanId = %u", shown.ifIndex, block.U32(4),
             block.U32(8), block.U16(12));
}

/// The first five tags, or pairs of them, and the last one.
void ARP_Debug_ComposeVlanList(HostReader tags, uint32_t type, uint32_t count, ARP_TextWriter &text)
{
    constexpr uint32_t SHOWN = 5, SINGLE = 1, PAIR = 2;
    const auto add = [&](uint32_t index) {
        if (type == SINGLE) {
            text.Add("(%u)", tags.U16(size_t{2} * index));
        } else if (type == PAIR) {
            text.Add("(%u,%u)", tags.U16(size_t{4} * index), tags.U16(size_t{4} * index + 2));
        }
    };
    for (uint32_t i = 0; i < count && i < SHOWN; i++) {
        add(i);
    }
    if (count > SHOWN) {
        text.Add("...");
        add(count - 1);
    }
}

void ARP_Debug_EventTagListLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    const uint8_t type = block.U8(10);
    const uint16_t count = block.U16(8);
    char tags[128];
    ARP_TextWriter list(tags, sizeof tags);
    ARP_Debug_ComposeVlanList(block.From(12), type, count, list);
    text.Add("Tag list Info: IfIndex = %u, Type = %u, Number = %u, VlanList = %s", shown.ifIndex, type, count, tags);
}

void ARP_Debug_EventPktListLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    text.Add("Pkt list Info: vr=%u, pktType=%u, singlePktLen=%u, pktListNum=%u", shown.vrId, block.U16(4), block.U16(8),
             block.U16(10));
}

void ARP_Debug_EventPktListArpLinkInfo(Extension &shown, ARP_TextWriter &text)
{
    HostReader &block = shown.block;
    WireReader packet(block.Data(), block.Length());  // its addresses stand in it as they travel
    text.Add(
        "Pkt CopyArp Info: vr=%u, srcMac=%s, dstMac=%s, cevid=%u, peVid=%u, l3IfIndex=%u workIfindex=%u, "
        "PayloadLen=%u, srcIp=%s, dstIp=%s",
        shown.vrId, MacText(block.Mac(0)).text, MacText(block.Mac(6)).text, block.U16(12), block.U16(14), block.U32(16),
        block.U32(20), block.U16(32), ARP_IpText(packet.U32(50)).text, ARP_IpText(packet.U32(60)).text);
}

constexpr void (*g_apfLinkInfoFunc[])(Extension &shown, ARP_TextWriter &text) = {
    // by ARP_LINK_EXT_KIND
    ARP_Debug_EventTulLinkInfo,     ARP_Debug_EventTul6LinkInfo,    ARP_Debug_EventOCLinkInfo,
    ARP_Debug_EventOTLinkInfo,      ARP_Debug_EventOELinkInfo,      ARP_Debug_EventONLinkInfo,
    ARP_Debug_EventOVLinkInfo,      ARP_Debug_EventODLinkInfo,      ARP_Debug_EventOBLinkInfo,
    ARP_Debug_EventOQLinkInfo,      ARP_Debug_EventOVSILinkInfo,    ARP_Debug_EventOEVPNLinkInfo,
    ARP_Debug_EventTagListLinkInfo, ARP_Debug_EventPktListLinkInfo, ARP_Debug_EventPktListArpLinkInfo,
};
static_assert(std::size(g_apfLinkInfoFunc) == ARP_LINK_EXT_PKT_COPY + 1);

/// Only the interface's own switch counts.
bool IsOpenOn(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    return ifnet && ifnet->debug && (ifnet->debug->DbgFlag & ARP_DEBUG_EVENT);
}

/// What is told of a packet in a bridge domain, whichever way it goes.
void AddBdPacket(ARP_TextWriter &text, const char *verb, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link)
{
    text.Add(
        "ARP  %s bd packet, Oper:%d, DesIP = %s, DesIPMAC = %s, SrcIP = %s, SrcMAC = %s, Bridge-Domain Id = %d,"
        "SubIndex = %d, PeVid = %d, CeVid = %d",
        verb, packet->usOpCode, ARP_IpText(packet->uiDstIp).text, MacText(packet->aucDstMac).text,
        ARP_IpText(packet->uiSrcIp).text, MacText(packet->aucSrcMac).text, static_cast<int32_t>(link->uiVlanOrBdId),
        static_cast<int32_t>(link->uiWorkIfIndex), link->usPeVid, link->usCeVid);
}

}  // namespace

void ARP_Debug_EventForLinkInfo(uint32_t ifIndex, uint32_t direction, ARP_COMP_CB *ctx)
{
    if (IsOpenOn(ifIndex, ctx)) {
        ARP_Debug_Event(
            ifIndex, 0, 0,
            direction == ARP_DEBUG_RECEIVED ? "ARP Receive Packet linkInfo is:" : "ARP Send Packet linkInfo is:", ctx);
    }
}

void ARP_Debug_EventForLinkInfoEx(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (IsOpenOn(link->uiIfIndex, ctx)) {
        const ARP_Text<128> text("p_vlan:%u, c_vlan:%u, workifindex:%u", link->usPeVid, link->usCeVid,
                                 link->uiWorkIfIndex);
        ARP_Debug_Event(link->uiIfIndex, 0, 0, text.text, ctx);
    }
}

void ARP_Debug_EventLinkInfo(uint32_t ifIndex, uint32_t vlanId, uint32_t vrId, const uint8_t *block, uint8_t kind,
                             ARP_COMP_CB *ctx)
{
    constexpr uint32_t EVENT_SWITCH = 0x08590020, EVENT = 0x859BC006;
    constexpr size_t HEAD = 4, PACKET_COPY = 64;
    if (!block || kind >= std::size(g_apfLinkInfoFunc) ||
        !ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_EVENT, 0, ctx)) {
        return;
    }
    const size_t length = kind == ARP_LINK_EXT_PKT_COPY ? PACKET_COPY : HEAD + HostReader(block, HEAD).U16(2);
    Extension shown = {HostReader(block, length), ifIndex, vrId};
    char room[256];
    ARP_TextWriter text(room, sizeof room);
    g_apfLinkInfoFunc[kind](shown, text);
    const ARP_Text<128> filter("pid=%u & interface=%u & ip=ALL & vlan=%u%s", ctx->CompPid, ifIndex, vlanId,
                               kind == ARP_LINK_EXT_OV ? "" : " & bd=ALL");
    SSP_Debug(ctx->CompCid, EVENT_SWITCH, filter.text, EVENT, "%s%_VSID", room, 0U);
}

void ARP_DEBUG_Bd_ReceivePacket(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (!ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_EVENT, link->uiVrId, ctx)) {
        return;
    }
    char room[1000];
    ARP_TextWriter text(room, sizeof room);
    AddBdPacket(text, "receive", packet, link);
    ARP_Debug_Event(0, 0, link->uiVrId, room, ctx);
}

void ARP_DEBUG_Bd_SendPacket(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, uint32_t sendResult,
                             ARP_COMP_CB *ctx)
{
    if (ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_EVENT, link->uiVrId, ctx)) {
        char room[1000];
        ARP_TextWriter text(room, sizeof room);
        AddBdPacket(text, "send", packet, link);
        text.Add(", result = %d", static_cast<int32_t>(sendResult));
        ARP_Debug_Event(0, 0, link->uiVrId, room, ctx);
    }
}

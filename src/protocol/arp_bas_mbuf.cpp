#include "protocol/arp_bas_mbuf.h"

#include <algorithm>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_debug_event.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_common.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"

namespace {

constexpr uint8_t PRIORITY = 6;

// ---- what goes behind the packet

/// The bytes behind the 28 of the packet: given ones, or zeros.
struct Payload {
    const uint8_t *data;  // null: zeros
    uint32_t length;
};

/// An application's extension, else what stood behind the packet that is being answered, else what the interface
/// fills its packets up with.
Payload FindPayload(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const auto &extension = ctx->packet->extension;
    if (extension.length != 0) {
        return {extension.data, extension.length};
    }
    const auto &received = ctx->packet->current;
    if (received.length >= ARP_WIRE_LENGTH) {
        return {received.data + ARP_WIRE_LENGTH, received.length - static_cast<uint32_t>(ARP_WIRE_LENGTH)};
    }
    return {nullptr, ARP_IFNET_GetPktPayloadLen(vrId, ifIndex, ctx)};
}

MBUF *CreateBuffer(uint32_t payloadLength, ARP_COMP_CB *ctx)
{
    return MBUF_CreateForControlPacket_fl(24, ARP_WIRE_LENGTH + payloadLength, 1, ctx->memHandle[ARP_MEM_MAIN]);
}

uint32_t CopyPacket(MBUF *buffer, const ARP_PKT_HDR *packet, const Payload &payload)
{
    uint8_t wire[ARP_WIRE_LENGTH];
    ARP_PROTOCOL_PRI_TransPktHTON(packet, wire);
    uint32_t result = MBUF_CopyDataFromBufferToMBuf(buffer, 0, wire, sizeof wire);
    if (payload.data) {
        return result | MBUF_CopyDataFromBufferToMBuf(buffer, ARP_WIRE_LENGTH, payload.data, payload.length);
    }
    static constexpr uint8_t ZEROS[64] = {};
    for (uint32_t done = 0; done < payload.length; done += sizeof ZEROS) {
        const uint32_t piece = std::min<uint32_t>(payload.length - done, sizeof ZEROS);
        result |= MBUF_CopyDataFromBufferToMBuf(buffer, ARP_WIRE_LENGTH + done, ZEROS, piece);
    }
    return result;
}

/// Marks the packet whose way through the link layer is being traced.
void ARP_MBUF_BuildPADSMbufCtrl(MBUF *buffer, uint32_t ifIndex, uint32_t targetIp, ARP_COMP_CB *ctx)
{
    const ARP_PADS_DIAG_BLOCK &target = *ctx->padsDiag;
    if (!target.capture || target.ifIndex != ifIndex || target.ipAddr != targetIp || !ARP_PADS_IsPadsDiagEnable(ctx)) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "ARP_MBUF_BuildPADSMbufCtrl ArpDiagFlag=%x, LdmLlaCapFlag=%x ,IfIndex=%x, IpAddr=%x, "
                       ",IfIndex=%x, ArpDstIp=%x",
                       target.running, target.capture, target.ifIndex, target.ipAddr, ifIndex, targetIp);
    uint8_t mark[20] = {};
    HostWriter(mark, sizeof mark).U8(0x10).U8(0).U16(28).U32(11).U32(ifIndex);
    MBUF_SetStackDebugForApp_fl(buffer, mark, ctx->CompPid, ctx->memHandle[ARP_MEM_MAIN]);
}

// ---- the records of the link information

/// A kind of record: its number, its length with the head, and what the debug output calls it.
struct Kind {
    uint16_t number;
    uint16_t size;
    uint8_t shownAs;  // ARP_LINK_EXT_KIND
};

constexpr Kind ETHERNET{0, 24, ARP_LINK_EXT_OE};
constexpr Kind TWO_TAGS{2, 20, ARP_LINK_EXT_OQ};
constexpr Kind VLAN_IF{3, 24, ARP_LINK_EXT_OV};
constexpr Kind ONE_TAG{4, 16, ARP_LINK_EXT_OD};
constexpr Kind TRILL{6, 12, ARP_LINK_EXT_OT};
constexpr Kind VSI{9, 40, ARP_LINK_EXT_OVSI};
constexpr Kind BRIDGE_DOMAIN{11, 24, ARP_LINK_EXT_OB};
constexpr Kind PACKET_CLASS{12, 16, ARP_LINK_EXT_OC};
constexpr Kind TUNNEL{14, 52, ARP_LINK_EXT_TUNNEL};
constexpr Kind EVPN{15, 16, ARP_LINK_EXT_OEVPN};
constexpr Kind FLOW{18, 12, ARP_LINK_EXT_ON};
constexpr Kind TUNNEL6{21, 84, ARP_LINK_EXT_TUNNEL6};
constexpr Kind TAG_LIST{23, 12, ARP_LINK_EXT_TAG_LIST};     // and the tags
constexpr Kind PACKET_LIST{25, 12, ARP_LINK_EXT_PKT_LIST};  // and the packets

constexpr uint16_t COPY_SIZE = 64;  // of a packet in the packet list

HostWriter Append(uint32_t size, ARP_MBUF_LINK_INFO *block)
{
    if (size > sizeof block->bytes - block->length) {
        return {nullptr, 0};
    }
    block->last = block->length;
    block->length += size;
    std::memset(block->bytes + block->last, 0, size);
    return {block->bytes + block->last, size};
}

/// Appends a zeroed record with its head; `more` bytes follow its fixed part and count in its length.
HostWriter Append(const Kind &kind, ARP_MBUF_LINK_INFO *block, uint32_t more = 0)
{
    constexpr uint32_t HEAD = 4;
    HostWriter record = Append(kind.size + more, block);
    record.U16(kind.number).U16(static_cast<uint16_t>(kind.size + more - HEAD));
    return record;
}

void Show(uint8_t shownAs, uint32_t ifIndex, const ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    if (ctx->debug->openKinds & ARP_DEBUG_EVENT) {
        ARP_Debug_EventLinkInfo(ifIndex, 0, 0, block->bytes + block->last, shownAs, ctx);
    }
}

void AppendEthernet(const ARP_MAC &source, const ARP_MAC &destination, uint32_t ifIndex, uint16_t flag,
                    ARP_MBUF_LINK_INFO *block)
{
    Append(ETHERNET, block).Mac(source).Mac(destination).U32(ifIndex).U8(PRIORITY).U8(0).U16(flag);
}

bool Has(const ARP_LINK_INFO *link, uint32_t flags)
{
    return (link->usLinkFlags & flags) != 0;
}

bool HasFlow(const ARP_LINK_INFO *link)
{
    return link->uiFlowId != ARP_NO_FLOW;
}

bool HasTags(const ARP_LINK_INFO *link)
{
    return link->usTagNum != 0 && link->pTagList;
}

bool HasTunnel(const ARP_LINK_INFO *link)
{
    return link->ucTunnelType != 0 && link->ucTunnelFlag != 0;
}

/// The interface that a tag record names.
uint32_t TagInterface(const ARP_LINK_INFO *link)
{
    return link->uiIfIndex == 0 || Has(link, ARP_LINK_WORK_IF) ? link->uiWorkIfIndex : link->uiIfIndex;
}

uint8_t TagPriority(const ARP_LINK_INFO *link, uint8_t own)
{
    return Has(link, ARP_LINK_PRIORITY) ? own : PRIORITY;
}

void ARP_MBUF_BuildTulLinkInfo(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block,
                               ARP_COMP_CB *ctx)
{
    if (!HasTunnel(link)) {
        return;
    }
    const bool isVxlan = link->ucTunnelType == ARP_TUNNEL_VXLAN || link->ucTunnelType == ARP_TUNNEL_VXLAN6;
    if (isVxlan && !(packet->usOpCode == ARP_OP_REPLY && ARP_Common_IsDC(ctx))) {
        return;
    }
    const Kind &kind = link->ucTunnelType == ARP_TUNNEL_VXLAN6 ? TUNNEL6 : TUNNEL;
    Append(kind, block)
        .U32(link->uiTulVrfId)
        .U8(link->ucTunnelType)
        .At(12)
        .U32(link->uiTunnelId)
        .At(20)
        .U32(link->uiTulEncapId);
    Show(kind.shownAs, link->uiIfIndex, block, ctx);
}

/// The classes of outgoing packets; the last one that applies counts.
enum PacketClass : uint16_t {
    CLASS_BRIDGED = 2,
    CLASS_UNICAST = 3,
    CLASS_BROADCAST = 4,
    CLASS_FLOW = 6,
    CLASS_VSI = 8,
    CLASS_EVPN = 9,
    CLASS_TAG_LIST = 15,
};

uint16_t FindClass(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link)
{
    if (HasTags(link)) {
        return CLASS_TAG_LIST;
    }
    if (Has(link, ARP_LINK_EVPN)) {
        return CLASS_EVPN;
    }
    if (HasFlow(link)) {
        return CLASS_FLOW;
    }
    if (Has(link, ARP_LINK_VSI)) {
        return CLASS_VSI;
    }
    if (Has(link, ARP_LINK_BRIDGE)) {
        return CLASS_BRIDGED;
    }
    const bool asksAll = packet->usOpCode == ARP_OP_REQUEST && packet->aucDstMac.IsZero();
    return asksAll || packet->aucDstMac == ARP_MAC_BROADCAST ? CLASS_BROADCAST : CLASS_UNICAST;
}

bool ARP_MBUF_IsNeedBuildOCLinkInfo(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, uint32_t ifType,
                                    ARP_COMP_CB *ctx)
{
    if (HasTags(link)) {
        return true;
    }
    if (ifType == ARP_IF_VBDIF) {
        return packet->usOpCode != ARP_OP_REPLY || !ARP_Common_IsDC(ctx);
    }
    return HasFlow(link) || Has(link, ARP_LINK_BRIDGE | ARP_LINK_VSI | ARP_LINK_EVPN);
}

void ARP_MBUF_BuildOCLinkInfo(uint16_t packetClass, const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block,
                              ARP_COMP_CB *ctx)
{
    Append(PACKET_CLASS, block).U16(packetClass);
    Show(PACKET_CLASS.shownAs, link->uiIfIndex, block, ctx);
}

ARP_MAC FindDestination(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link)
{
    if (Has(link, ARP_LINK_DST_MAC)) {
        return link->aucDstMac;
    }
    if (packet->usOpCode != ARP_OP_REQUEST) {
        return packet->aucDstMac;
    }
    const bool asksOne = !packet->aucDstMac.IsZero() && !ARP_PKT_IsGratuitous(packet);
    return asksOne ? packet->aucDstMac : ARP_MAC_BROADCAST;
}

/// The interface that the frame leaves by.
uint32_t ARP_MBUF_BuildOELinkInfoByType(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, uint32_t ifType,
                                        ARP_COMP_CB *ctx)
{
    const bool isVbdif = ifType == ARP_IF_VBDIF;
    if (packet->usOpCode == ARP_OP_REQUEST || packet->aucDstMac == ARP_MAC_BROADCAST) {
        const bool toPort = link->uiIfIndex == 0 || (!isVbdif && link->usPeVid != 0);
        return toPort ? link->uiWorkIfIndex : link->uiIfIndex;
    }
    if (!isVbdif || ARP_Check_IsPortVlan(link->uiWorkIfIndex, link->usPeVid, ctx)) {
        return link->uiWorkIfIndex;
    }
    return ARP_Common_IsDC(ctx) ? link->uiWorkMainIfIndex : link->uiIfIndex;
}

void ARP_MBUF_BuildOELinkInfo(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, uint32_t ifType,
                              ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    AppendEthernet(link->aucVirtualSrcMac.IsZero() ? packet->aucSrcMac : link->aucVirtualSrcMac,
                   FindDestination(packet, link), ARP_MBUF_BuildOELinkInfoByType(packet, link, ifType, ctx),
                   Has(link, ARP_LINK_ETH_4) ? 0x17 : 0x13, block);
    Show(ETHERNET.shownAs, link->uiIfIndex, block, ctx);
}

void ARP_MBUF_BuildONLinkInfo(uint32_t flowId, const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    constexpr uint16_t DEFAULT = 6;
    Append(FLOW, block).U32(flowId).U16(link->usAnValue == DEFAULT ? 0 : link->usAnValue).U8(link->ucNetworkRole);
    Show(FLOW.shownAs, link->uiIfIndex, block, ctx);
}

void ARP_MBUF_BuildOTLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    Append(TRILL, block).At(6).U16(link->usEgressNickName).At(10).U16(4);
    Show(TRILL.shownAs, link->uiIfIndex, block, ctx);
}

void ARP_MBUF_BuildOVLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    Append(VLAN_IF, block)
        .U32(link->uiIfIndex)
        .U16(static_cast<uint16_t>(link->uiVlanOrBdId))
        .U16(link->usOvValue)
        .U32(link->uiPruneIfIndex)
        .U32(link->uiWorkIfIndex)
        .U8(TagPriority(link, link->ucPePriority))
        .U8(0)
        .U16(2);
    Show(VLAN_IF.shownAs, link->uiIfIndex, block, ctx);
}

void ARP_MBUF_BuildOVsiLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    Append(VSI, block).U8(4).At(8).U32(link->uiVsiWord).U32(link->uiVrId).U32(link->uiPruneIfIndex);
    Show(VSI.shownAs, link->uiIfIndex, block, ctx);
}

void ARP_MBUF_BuildFwdOVsi(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block)
{
    Append(VSI, block)
        .U8(2)
        .U8(link->aucL2vpnInfo[20])
        .At(8)
        .U32(link->uiVsiWord)
        .U32(link->uiVrId)
        .At(24)
        .U32(link->uiVsiWord2)
        .Bytes(link->aucL2vpnInfo + 8, 12);
}

void ARP_MBUF_BuildOEVPNLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    Append(EVPN, block).U32(link->uiVrId).U32(link->uiEvpnIndex).U16(0xFFFF);
    Show(EVPN.shownAs, link->uiIfIndex, block, ctx);
}

/// The bridge domain that the packet is for, but not back to where it came from.
void ARP_MBUF_BuildOBLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    constexpr uint8_t BY_TAGS = 1, BY_PORT = 3, BY_PORT_AND_VLAN = 4;
    uint8_t prune = BY_PORT;
    uint16_t outer = 0, inner = 0;
    if (!Has(link, ARP_LINK_INSPECTED)) {
        const ARP_PV_KEY port{link->uiWorkIfIndex, link->usPeVid};
        prune = ARP_PV_GetPV(&port, ctx) ? BY_PORT_AND_VLAN : BY_TAGS;
        outer = link->usPeVid;
        inner = prune == BY_TAGS ? link->usCeVid : 0;
    }
    Append(BRIDGE_DOMAIN, block)
        .U32(link->uiVlanOrBdId)
        .At(10)
        .U8(prune)
        .At(16)
        .U32(link->uiWorkIfIndex)
        .U16(outer)
        .U16(inner);
    Show(BRIDGE_DOMAIN.shownAs, link->uiIfIndex, block, ctx);
}

/// The tags that the frame carries: none, one or two.
void ARP_MBUF_BuildODOQLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    if (link->usPeVid == 0) {
        return;
    }
    if (link->usCeVid == 0) {
        ARP_MBUF_BuildODLinkInfo(link, block, ctx);
    } else {
        ARP_MBUF_BuildOQLinkInfo(link, block, ctx);
    }
}

void ARP_MBUF_BuildLinkInfoForVlanIf(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    if (link->usEgressNickName != 0) {
        ARP_MBUF_BuildOTLinkInfo(link, block, ctx);
    }
    if (HasFlow(link)) {
        return;
    }
    if (link->uiWorkIfIndex != 0 || HasTunnel(link)) {
        ARP_MBUF_BuildODLinkInfo(link, block, ctx);
    } else {
        ARP_MBUF_BuildOVLinkInfo(link, block, ctx);
    }
}

void ARP_MBUF_BuildLinkInfoWithoutL3If(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    if (Has(link, ARP_LINK_BRIDGE | ARP_LINK_VSI)) {
        ARP_MBUF_BuildOBLinkInfo(link, block, ctx);
        if (ARP_Common_IsDC(ctx)) {
            ARP_MBUF_BuildODOQLinkInfo(link, block, ctx);
        }
    } else if (link->uiWorkIfIndex != 0) {
        ARP_MBUF_BuildODLinkInfo(link, block, ctx);
    } else if (link->uiVlanOrBdId != 0) {
        ARP_MBUF_BuildOVLinkInfo(link, block, ctx);
    } else if (link->uiVsiWord != 0) {
        ARP_MBUF_BuildOVsiLinkInfo(link, block, ctx);
        if (link->usPeVid != 0) {
            ARP_MBUF_BuildODLinkInfo(link, block, ctx);
        }
    } else if (Has(link, ARP_LINK_EVPN)) {
        ARP_MBUF_BuildOEVPNLinkInfo(link, block, ctx);
    } else {
        ARP_MBUF_BuildODLinkInfo(link, block, ctx);
    }
}

/// The tags of a bridge domain's interface are those of its member port.
void ARP_MBUF_BuildLinkInfoForVbdIf(ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    if (link->usPeVid == 0) {
        return;
    }
    const bool isTagged =
        ARP_Common_IsDC(ctx) || (link->usCeVid == 0 && ARP_Check_IsPortVlan(link->uiWorkIfIndex, link->usPeVid, ctx));
    if (isTagged) {
        link->usLinkFlags |= ARP_LINK_WORK_IF;
        ARP_MBUF_BuildODOQLinkInfo(link, block, ctx);
    }
}

void ARP_MBUF_BuildTagListLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    if (!HasTags(link) || link->ucTagKind < 1 || link->ucTagKind > 2) {
        return;
    }
    const uint32_t tags = uint32_t{link->usTagNum} * link->ucTagKind * sizeof link->pTagList[0];
    if (block->length + TAG_LIST.size + tags > ARP_MBUF_LINK_INFO::ROOM) {
        return;
    }
    Append(TAG_LIST, block, tags)
        .U32(link->uiIfIndex != 0 ? link->uiIfIndex : link->uiWorkIfIndex)
        .U16(link->usTagNum)
        .U8(link->ucTagKind)
        .U8(0)
        .Bytes(link->pTagList, tags);
    Show(TAG_LIST.shownAs, link->uiIfIndex, block, ctx);
}

}  // namespace

// ---- buffers

MBUF *ARP_MBUF_CreateMbuf(uint32_t vrId, uint32_t ifIndex, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    const Payload payload = FindPayload(vrId, ifIndex, ctx);
    MBUF *buffer = CreateBuffer(payload.length, ctx);
    if (buffer && CopyPacket(buffer, packet, payload) != 0) {
        MBUF_Destroy_fl(buffer);
        return nullptr;
    }
    return buffer;
}

void ARP_MBUF_SetCommonInfo(MBUF *buffer, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    auto *info = buffer ? static_cast<MBUF_COMMON_INFO *>(MBUF_GetControlInfo(buffer, MBUF_INFO_COMMON)) : nullptr;
    if (!info) {
        return;
    }
    const uint16_t opcode = ARP_PKT_IsGratuitous(packet) ? 0 : packet->usOpCode;
    info->one = 1;
    info->zero = 0;
    info->opcodeBits = static_cast<uint16_t>(opcode << 12 | 1);
    if (link->uiRcvIfIndexForSend != 0) {
        MBUF_SetFlag2(buffer, MBUF_FLAG2_RECEIVE_IF);
        MBUF_SetReceiveIfIndex(buffer, link->uiRcvIfIndexForSend);
    }
    if (link->uiRcvIfIndexForSend != 0 || Has(link, ARP_LINK_BRIDGE | ARP_LINK_VSI)) {
        info->commonWord = link->uiCommonWord;
    }
    ARP_MBUF_BuildPADSMbufCtrl(buffer, link->uiIfIndex, packet->uiDstIp, ctx);
}

uint32_t ARP_MBUF_SendPkt(MBUF *buffer, uint32_t pipe, ARP_COMP_CB *ctx)
{
    if (MBUF_TokenAlloc_fl(pipe, buffer, ctx->memHandle[ARP_MEM_MAIN]) != 0) {
        MBUF_Destroy_fl(buffer);
        return ARP_MBUF_NO_TOKEN;
    }
    return MBUF_Send_fl(pipe, buffer, ctx->pipe->workArea) == 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_MBUF_BuildPktSndInfo(MBUF *buffer, uint32_t ifIndex, ARP_COMP_CB *)
{
    constexpr uint32_t LENGTH = 20;
    if (MBUF_CreateControlInfo_fl(buffer, MBUF_INFO_SEND, LENGTH) != 0) {
        return;
    }
    auto *info = static_cast<uint8_t *>(MBUF_GetControlInfo(buffer, MBUF_INFO_SEND));
    if (!info) {
        return;
    }
    HostWriter(info, LENGTH).U16(0).U16(16).U16(4096).U16(4).U32(ifIndex).U32(0x42000).U32(0);
}

// ---- link information

void ARP_MBUF_CreateLinkInfo(MBUF *buffer, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *)
{
    constexpr uint16_t VERSION = 1;
    if (MBUF_CreateControlInfo_fl(buffer, MBUF_INFO_LINK, block->length) != 0) {
        return;
    }
    if (void *info = MBUF_GetControlInfo(buffer, MBUF_INFO_LINK)) {
        HostWriter(block->bytes, ARP_MBUF_LINK_INFO::HEAD)
            .U16(VERSION)
            .U16(static_cast<uint16_t>(block->length - ARP_MBUF_LINK_INFO::HEAD));
        std::memcpy(info, block->bytes, block->length);
    }
}

void ARP_MBUF_BuildLinkInfo(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, MBUF *buffer, uint32_t ifType,
                            ARP_COMP_CB *ctx)
{
    ARP_MBUF_LINK_INFO block;
    ARP_MBUF_BuildTulLinkInfo(packet, link, &block, ctx);
    if (ARP_MBUF_IsNeedBuildOCLinkInfo(packet, link, ifType, ctx)) {
        ARP_MBUF_BuildOCLinkInfo(FindClass(packet, link), link, &block, ctx);
    }
    ARP_MBUF_BuildOELinkInfo(packet, link, ifType, &block, ctx);
    const bool isFlowless = packet->aucDstMac.IsZero() && link->ucAnFlag == 0;
    ARP_MBUF_BuildONLinkInfo(isFlowless ? ARP_NO_FLOW : link->uiFlowId, link, &block, ctx);

    if (ifType == ARP_IF_VLANIF) {
        ARP_MBUF_BuildLinkInfoForVlanIf(link, &block, ctx);
    } else if (link->uiIfIndex == 0) {
        ARP_MBUF_BuildLinkInfoWithoutL3If(link, &block, ctx);
    } else if (ifType == ARP_IF_VBDIF) {
        ARP_MBUF_BuildLinkInfoForVbdIf(link, &block, ctx);
    } else {
        ARP_MBUF_BuildODOQLinkInfo(link, &block, ctx);
    }
    ARP_MBUF_BuildTagListLinkInfo(link, &block, ctx);
    if (ctx->debug->openKinds & ARP_DEBUG_EVENT) {
        ARP_Debug_EventForLinkInfo(link->uiIfIndex, ARP_DEBUG_SENT, ctx);
    }
    ARP_MBUF_CreateLinkInfo(buffer, &block, ctx);
}

void ARP_MBUF_BuildFwdLinkInfo(MBUF *buffer, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_MBUF_LINK_INFO block;
    if (HasFlow(link)) {
        Append(PACKET_CLASS, &block).U16(CLASS_FLOW);
    }
    ARP_MBUF_BuildFwdOE(link, &block, ctx);
    if (link->ucAnFlag == 1) {
        ARP_MBUF_BuildONLinkInfo(link->uiFlowId, link, &block, ctx);
    }
    if (Has(link, ARP_LINK_L2VPN)) {
        ARP_MBUF_BuildFwdOVsi(link, &block);
    }
    if (Has(link, ARP_LINK_FLOOD)) {
        ARP_MBUF_BuildOVLinkInfo(link, &block, ctx);
    }
    ARP_MBUF_BuildODOQLinkInfo(link, &block, ctx);
    ARP_MBUF_CreateLinkInfo(buffer, &block, ctx);
}

void ARP_MBUF_BuildSNPTag2LinkInfo(MBUF *buffer, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_MBUF_LINK_INFO block;
    ARP_MBUF_BuildFwdOE(link, &block, ctx);
    if (link->usPeVid != 0 && link->usCeVid != 0) {
        Append(TWO_TAGS, &block)
            .U16(link->usCeVid)
            .U16(link->usPeVid)
            .U32(link->uiPruneIfIndex)
            .U8(PRIORITY)
            .U8(PRIORITY)
            .U16(0x13);
    }
    ARP_MBUF_CreateLinkInfo(buffer, &block, ctx);
}

void ARP_MBUF_BuildBrasLinkInfo(const ARP_LINK_INFO *link, MBUF *buffer, ARP_COMP_CB *ctx)
{
    ARP_MBUF_LINK_INFO block;
    AppendEthernet(link->aucSrcMac, link->aucDstMac, link->uiWorkIfIndex, 0x13, &block);
    ARP_MBUF_BuildODOQLinkInfo(link, &block, ctx);
    ARP_MBUF_CreateLinkInfo(buffer, &block, ctx);
}

void ARP_MBUF_BuildFwdOE(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *)
{
    const uint16_t flag = (Has(link, ARP_LINK_TAG_FLAG) ? 0x1B : 0x13) | (Has(link, ARP_LINK_ETH_20) ? 0x20 : 0);
    AppendEthernet(link->aucSrcMac, link->aucDstMac, Has(link, ARP_LINK_TO_PORT) ? link->uiWorkIfIndex : 0, flag,
                   block);
}

void ARP_MBUF_BuildOQLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    Append(TWO_TAGS, block)
        .U16(link->usCeVid)
        .U16(link->usPeVid)
        .U32(TagInterface(link))
        .U8(TagPriority(link, link->ucCePriority))
        .U8(TagPriority(link, link->ucPePriority))
        .U16(Has(link, ARP_LINK_TAG_FLAG) ? 11 : 3);
    Show(TWO_TAGS.shownAs, link->uiIfIndex, block, ctx);
}

void ARP_MBUF_BuildODLinkInfo(const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    Append(ONE_TAG, block)
        .U16(link->usPeVid)
        .U8(TagPriority(link, link->ucPePriority))
        .U8(Has(link, ARP_LINK_TAG_FLAG) ? 5 : 1)
        .U32(TagInterface(link));
    Show(ONE_TAG.shownAs, link->uiIfIndex, block, ctx);
}

// ---- several packets in one buffer

MBUF *ARP_MBUF_CreateCombinedPktMbuf(const ARP_PKT_HDR *first, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    MBUF *buffer = CreateBuffer(link->ucPayloadLen, ctx);
    if (!buffer) {
        return nullptr;
    }
    CopyPacket(buffer, first, {nullptr, link->ucPayloadLen});
    ARP_MBUF_SetSendIf(buffer, link->uiIfIndex != 0 ? link->uiIfIndex : link->uiWorkIfIndex);
    ARP_MBUF_SetVrId(buffer, link->uiVrId);
    ARP_MBUF_SetProtoType(buffer);
    ARP_MBUF_SetDirectionType(buffer);
    ARP_MBUF_SetPktPriority(buffer);
    ARP_MBUF_SetCommonInfo(buffer, first, link, ctx);
    return buffer;
}

void ARP_MBUF_BuildCombinePktCopyList(uint32_t count, ARP_MBUF_LINK_INFO *block, ARP_COMP_CB *ctx)
{
    constexpr uint16_t ARP_PACKETS = 1;
    Append(PACKET_LIST.size, block)
        .U16(PACKET_LIST.number)
        .U16(static_cast<uint16_t>(8 + count * COPY_SIZE))  // the packets behind it count too
        .U16(ARP_PACKETS)
        .At(8)
        .U16(COPY_SIZE)
        .U16(static_cast<uint16_t>(count));
    Show(PACKET_LIST.shownAs, 0, block, ctx);
}

void ARP_MBUF_BuildCombinePktCopyArp(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_MBUF_LINK_INFO *block,
                                     ARP_COMP_CB *ctx)
{
    uint8_t wire[ARP_WIRE_LENGTH];
    ARP_PROTOCOL_PRI_TransPktHTON(packet, wire);
    Append(COPY_SIZE, block)
        .Mac(packet->aucSrcMac)
        .Mac(packet->aucDstMac)
        .U16(link->usCeVid)
        .U16(link->usPeVid)
        .U32(link->uiIfIndex)
        .U32(link->uiWorkIfIndex)
        .At(32)
        .U16(link->ucPayloadLen)
        .At(36)
        .Bytes(wire, sizeof wire);
    Show(ARP_LINK_EXT_PKT_COPY, link->uiIfIndex, block, ctx);
}

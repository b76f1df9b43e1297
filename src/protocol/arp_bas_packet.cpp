#include "protocol/arp_bas_packet.h"

#include <iterator>

#include "diagnostics/drop_codes.h"
#include "access/arp_bas_l2vpn.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_debug_event.h"
#include "frame/arp_common.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "overlay/arp_bas_bd.h"
#include "statistics/arp_bas_stat.h"

namespace {

constexpr uint32_t TLV_GROUP = 22, TLV_SPECIAL = 19, TLV_SRV6 = 34;

// ---- the records of the received link information: the offsets count from the record's own head

#define LINK_EVENT(...) ARP_Debug_EventText(link->uiIfIndex, link->uiVlanOrBdId, link->uiVrId, ctx, __VA_ARGS__)

void ReadEthernet(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    link->aucSrcMac = record.Mac(4);
    link->aucDstMac = record.Mac(10);
    link->uiWorkIfIndex = link->uiWorkMainIfIndex = record.U32(16);
    LINK_EVENT(
        "[ARP]ETH_Info. uiWorkIfIndex=%d, uiWorkMainIfIndex=%d, SrcMac=%02X%02X-%02X%02X-%02X%02X, "
        "DstMac=%02X%02X-%02X%02X-%02X%02X",
        link->uiWorkIfIndex, link->uiWorkMainIfIndex, ARP_MAC_BYTES(link->aucSrcMac), ARP_MAC_BYTES(link->aucDstMac));
}

void ReadAtm(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    link->uiWorkIfIndex = record.U32(8);
    LINK_EVENT("[ARP]ATM_INFO. uiWorkIfIndex=%d", link->uiWorkIfIndex);
}

void ReadTwoTags(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    link->usCeVid = record.U16(4);
    link->usPeVid = record.U16(6);
    link->ucCePriority = record.U8(12);
    link->ucPePriority = record.U8(13);
    if (link->ucBridgeType == ARP_LINK_KIND_BD) {
        link->uiWorkIfIndex = record.U32(8);
    }
    LINK_EVENT("[ARP]QINQ_Info. usCeVid=%d, usPeVid=%d, ucCePriority=%d, ucPePriority=%d,", link->usCeVid,
               link->usPeVid, link->ucCePriority, link->ucPePriority);
}

/// In a bridge domain a record names the member port, unless it holds 0.
void TakeMemberPort(uint32_t ifIndex, ARP_LINK_INFO *link)
{
    if (link->ucBridgeType == ARP_LINK_KIND_BD && ifIndex != 0) {
        link->uiWorkIfIndex = ifIndex;
    }
}

void ReadOneTag(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    constexpr uint8_t MAPPED = 0x20;  // the tag that counts stands behind the port
    link->usPeVid = record.U16(record.U8(7) & MAPPED ? 12 : 4);
    link->ucPePriority = record.U8(6);
    TakeMemberPort(record.U32(8), link);
    LINK_EVENT("[ARP]DOT1Q_Info. usPeVid=%d, ucPePriority=%d, uiWorkIfIndex=%d,", link->usPeVid, link->ucPePriority,
               link->uiWorkIfIndex);
}

void ReadTrill(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    link->usEgressNickName = record.U16(8);
    LINK_EVENT("[ARP]TRILL_INFO. usEgressNickName=%d", link->usEgressNickName);
}

void ReadVlan(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const uint8_t tags = record.U8(10);
    TakeMemberPort(record.U32(16), link);
    if (link->ucBridgeType == ARP_LINK_KIND_BD && tags == 0) {
        link->usPeVid = 0;
    }
    LINK_EVENT("[ARP]VLAN_INFO. ucBridgeType=%d, uiIfIndex=%d, uiWorkIfIndex=%d, ucVlanNum=%d, usPeVid=%d",
               link->ucBridgeType, link->uiIfIndex, link->uiWorkIfIndex, tags, link->usPeVid);
}

/// What both kinds of tunnels tell; true when the addresses of its ends follow.
bool ReadTunnelHead(HostReader record, ARP_LINK_INFO *link)
{
    link->ucTunnelFlag = 1;
    link->uiTulVrfId = record.U32(4);
    link->ucTunnelType = record.U8(8);
    link->uiTunnelId = record.U32(12);
    link->uiTulEncapId = record.U32(20);
    return record.U32(16) == 1;
}

void ReadTunnel(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const bool hasEnds = ReadTunnelHead(record, link);
    if (hasEnds) {
        WireReader ends(record.Bytes(24, 8), 8);  // the addresses keep the order of the wire
        link->uiTnlDstIp = ends.U32(0);
        link->uiTnlSrcIp = ends.U32(4);
    }
    LINK_EVENT(
        "[ARP]TUNNEL_Info. uiTulVrfId=%d, ucTunnelType=%d, uiTunnelId=%d, uiTulEncapId=%d,TnuiExtTnlFlag=%d, "
        "TnlSip=%s, TnlDip=%s",
        link->uiTulVrfId, link->ucTunnelType, link->uiTunnelId, link->uiTulEncapId, hasEnds,
        ARP_IpText(link->uiTnlSrcIp).text, ARP_IpText(link->uiTnlDstIp).text);
}

void ReadTunnel6(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const bool hasEnds = ReadTunnelHead(record, link);
    if (hasEnds) {
        record.Copy(24, link->aucTnlDstIp6, sizeof link->aucTnlDstIp6);
        record.Copy(40, link->aucTnlSrcIp6, sizeof link->aucTnlSrcIp6);
    }
    char source[46], destination[46];
    LINK_EVENT(
        "[ARP]TUNNEL_V6Info. uiTulVrfId=%d, ucTunnelType=%d, uiTunnelId=%d, uiTulEncapId=%d,uiExtTnlFlag=%d, "
        "Sip6=%s, Dip6=%s",
        link->uiTulVrfId, link->ucTunnelType, link->uiTunnelId, link->uiTulEncapId, hasEnds,
        ARP_Inet_Ntop6(link->aucTnlSrcIp6, source, sizeof source),
        ARP_Inet_Ntop6(link->aucTnlDstIp6, destination, sizeof destination));
}

void ReadFlow(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    link->uiFlowId = record.U32(4);
    link->ucNetworkRole = record.U8(10);
    LINK_EVENT("[ARP]AN_INFO. uiFlowId=%d, ucNetworkRole=%d", link->uiFlowId, link->ucNetworkRole);
}

#undef LINK_EVENT

/// A kind of record: how long it is at least, with its head, and who reads it.
struct LinkRecord {
    uint16_t kind;
    uint16_t size;
    void (*read)(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
};

constexpr LinkRecord LINK_RECORDS[] = {
    {0, 24, ReadEthernet}, {1, 12, ReadAtm},     {2, 20, ReadTwoTags}, {4, 16, ReadOneTag},   {6, 12, ReadTrill},
    {13, 36, ReadVlan},    {14, 52, ReadTunnel}, {18, 12, ReadFlow},   {21, 84, ReadTunnel6},
};

/// Reads one record; false when it is too short. Kinds without a row are passed over.
bool ReadRecord(HostReader record, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const uint16_t kind = record.U16(0);
    for (const LinkRecord &row : LINK_RECORDS) {
        if (row.kind == kind) {
            if (record.Length() < row.size) {
                return false;
            }
            row.read(record, link, ctx);
            break;
        }
    }
    return true;
}

/// Reads the records {kind, length of the value, value} up to the first that is too short or passes the end; what was
/// read before it stays.
void ARP_PKT_PUB_ParseLinkInfo(const uint8_t *block, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    constexpr size_t HEAD = 4;
    if (link->ucBridgeType != ARP_LINK_KIND_BD) {
        link->usPeVid = static_cast<uint16_t>(link->uiVlanOrBdId);
    }
    HostReader rest(block + HEAD, HostReader(block, HEAD).U16(2));
    while (rest.Length() >= HEAD) {
        const size_t size = HEAD + rest.U16(2);
        if (size > rest.Length() || !ReadRecord(rest.Part(0, size), link, ctx)) {
            return;
        }
        rest = rest.From(size);
    }
}

/// Finds the interface of a packet that names none.
void ARP_PKT_PUB_FillLinkInfo(ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (link->uiIfIndex != 0) {
        return;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(link->uiVrId, ARP_LINK_Domain(link), ctx);
    if (bd && bd->uiFlag == 1) {
        link->uiIfIndex = link->uiPortIfIndex;
        if (link->uiIfIndex == 0 || ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx)) {
            return;
        }
        if (ARP_IFNET *ifnet = ARP_IFNET_CreateIfnet(&link->uiIfIndex, ctx)) {
            ifnet->VrIndex = link->uiVrId;
            ifnet->IfVlanID = link->uiVlanOrBdId;
        }
    } else if (link->ucTunnelFlag) {
        link->uiIfIndex = ARP_VLAN_GetFirstPortbyVlan(link->uiVrId, static_cast<uint16_t>(link->uiVlanOrBdId), ctx);
    }
}

uint8_t ARP_PKT_PRI_BuildPktFlag(const ARP_PKT_HDR &packet)
{
    uint8_t flags = ARP_PKT_IsGratuitous(&packet) ? ARP_PKT_GRATUITOUS : 0;
    if (packet.usOpCode == ARP_OP_REQUEST) {
        flags |= ARP_PKT_REQUEST;
    } else if (packet.usOpCode == ARP_OP_REPLY) {
        flags |= ARP_PKT_REPLY;
    }
    return flags;
}

// ---- SRv6

enum class NextHeader { Unknown, Extension, End };

/// What follows an IPv6 header: an extension header to step over, or one that shows that the packet came over SRv6.
NextHeader Classify(uint8_t protocol)
{
    switch (protocol) {
    case 0:
    case 50:
    case 51:
    case 60:
    case 135:
        return NextHeader::Extension;
    case 43:
    case 59:
    case 143:
        return NextHeader::End;
    default:
        return NextHeader::Unknown;
    }
}

void ARP_PKT_PUB_GetSRv6InfoFromMBuf(const MBUF *buffer, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    constexpr size_t HEAD = 4, PROTOCOL = 13, EXTENSIONS = 47;
    constexpr uint32_t MAX_EXTENSIONS = 20;
    const uint8_t *tlv = MBUF_GetControlTlvInfo(buffer, TLV_GROUP, TLV_SRV6);
    if (!tlv) {
        return;
    }
    const uint32_t length = HostReader(tlv, HEAD).U16(2);
    if (length < EXTENSIONS - HEAD) {
        ARP_Debug_EventText(link->uiIfIndex, link->uiVlanOrBdId, link->uiVrId, ctx,
                            "ARP_PKT_PUB_GetSRv6InfoFromMBuf,check tlv len:%u failed", length);
        return;
    }
    HostReader value(tlv, HEAD + length);
    uint8_t protocol = value.U8(PROTOCOL);
    HostReader rest = value.From(EXTENSIONS);
    link->ucSrv6Flag = 1;
    ARP_Debug_EventText(link->uiIfIndex, link->uiVlanOrBdId, link->uiVrId, ctx,
                        "ARP_PKT_PUB_GetSRv6InfoFromMBuf,get info ok. Protocol:%u, ipOptLen:%u", protocol,
                        static_cast<uint32_t>(rest.Length()));

    for (uint32_t step = 0; Classify(protocol) == NextHeader::Extension; step++) {
        if (step == MAX_EXTENSIONS) {
            return;
        }
        protocol = rest.U8(0);
        const size_t size = (rest.U8(1) + size_t{1}) * 8;
        if (size > rest.Length()) {
            return;
        }
        rest = rest.From(size);
    }
    if (Classify(protocol) == NextHeader::End) {
        link->ucTunnelFlag = 1;
    }
    ARP_Debug_EventText(link->uiIfIndex, link->uiVlanOrBdId, link->uiVrId, ctx,
                        "ARP_PKT_PUB_GetSRv6InfoFromMBuf,get info ok. Protocol:%u", protocol);
}

}  // namespace

uint32_t ARP_PKT_PUB_GetMbufInfo(const MBUF *buffer, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const auto *info = static_cast<const MBUF_COMMON_INFO *>(MBUF_GetControlInfo(buffer, MBUF_INFO_COMMON));
    if (!info) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Get pstMbuf error");
        return ARP_DROP_NO_COMMON_INFO;
    }
    link->uiIfIndex = info->receiveIfIndex;
    link->uiPortIfIndex = info->portIfIndex;
    link->uiVlanOrBdId = info->vlanOrBdId;
    link->uiVrId = info->vrId;
    link->uiCommonWord = info->commonWord;
    link->ucBridgeType = info->linkKind;
    ctx->stat->current.feNodeId = info->word52;
    return 0;
}

uint32_t ARP_PKT_PUB_GetLinkInfoFromMBuf(const MBUF *buffer, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const auto *block = static_cast<const uint8_t *>(MBUF_GetControlInfo(buffer, MBUF_INFO_LINK));
    if (!block) {
        return 0;
    }
    const bool isDebugged = ctx->debug->openKinds & ARP_DEBUG_EVENT;
    if (isDebugged) {
        ARP_Debug_EventForLinkInfo(link->uiIfIndex, ARP_DEBUG_RECEIVED, ctx);
    }
    ARP_PKT_PUB_ParseLinkInfo(block, link, ctx);
    if (isDebugged) {
        ARP_Debug_EventForLinkInfoEx(link, ctx);
    }
    ARP_PKT_PUB_FillLinkInfo(link, ctx);
    link->uiSpecialTlv = MBUF_GetControlTlvInfo(buffer, TLV_GROUP, TLV_SPECIAL) != nullptr;
    link->ucReplySent = MBUF_TestFlag2(buffer, MBUF_FLAG2_REPLY_SENT) != 0;
    if (MBUF_GetControlInfo(buffer, MBUF_INFO_MPLS)) {
        link->ucTunnelFlag = link->ucMplsFlag = 1;
    }
    ctx->packet->current.link = link;
    return 0;
}

uint32_t ARP_PKT_PUB_GetPktFromMBuf(const MBUF *buffer, ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    auto &current = ctx->packet->current;
    if (MBUF_GetProductProtoType(buffer, &current.productProtoType) != 0) {
        current.productProtoType = 0;
    }
    ARP_Debug_EventText(0, 0, 0, ctx, "Arp recieve pkt is processing, pktProtoInfo=0x%x", current.productProtoType);

    const uint32_t length = MBUF_GetTotalDataLength(buffer);
    if (length < ARP_WIRE_LENGTH) {
        return ARP_DROP_DATA_LENGTH;
    }
    const uint8_t *data = MBUF_GetData(buffer);
    if (!data) {
        return ARP_DROP_NO_DATA;
    }
    ARP_PROTOCOL_PRI_TransPktNTOH(data, packet);
    current.data = data;
    current.length = length;
    current.flags = ARP_PKT_PRI_BuildPktFlag(*packet);
    return 0;
}

uint32_t ARP_PKT_PUB_GetPolicyInfoFromMBuf(const MBUF *buffer, ARP_PKT_POLICY_LIST *list, ARP_COMP_CB *)
{
    constexpr size_t COUNT = 4, INTERFACES = 12;
    const auto *info = static_cast<const uint8_t *>(MBUF_GetControlInfo(buffer, MBUF_INFO_POLICY));
    if (!info || info[COUNT] == 0 || info[COUNT] > std::size(list->ifIndex)) {
        return ARP_RESULT_FAIL;
    }
    list->count = info[COUNT];
    std::memcpy(list->ifIndex, info + INTERFACES, list->count * sizeof list->ifIndex[0]);
    return 0;
}

uint32_t ARP_PKT_PUB_GetL2VpnInfoFromMBuf(const MBUF *buffer, ARP_LINK_INFO *link, uint32_t *present,
                                          const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    constexpr size_t KIND = 22;
    constexpr uint8_t RELAYED_GRATUITOUS = 6;
    if (const void *info = MBUF_GetControlInfo(buffer, MBUF_INFO_L2VPN)) {
        *present = 1;
        std::memcpy(link->aucL2vpnInfo, info, sizeof link->aucL2vpnInfo);
        if (ARP_PKT_IsGratuitous(packet) && link->aucL2vpnInfo[KIND] == RELAYED_GRATUITOUS) {
            ARP_L2VPN_RcvGratisPkt(packet, link, ctx);
        }
    }
    ARP_PKT_PUB_GetSRv6InfoFromMBuf(buffer, link, ctx);
    return 0;
}

const uint8_t *ARP_PKT_PUB_GetPktExt(ARP_COMP_CB *ctx)
{
    constexpr uint16_t TYPE = 1;
    const auto &current = ctx->packet->current;
    WireReader packet(current.data, current.length);
    const uint16_t type = packet.U16(ARP_WIRE_LENGTH), length = packet.U16(ARP_WIRE_LENGTH + 2);
    return type == TYPE && length != 0 ? packet.Bytes(ARP_WIRE_LENGTH, length) : nullptr;
}

void ARP_PROTOCOL_PRI_TransPktHTON(const ARP_PKT_HDR *packet, uint8_t *wire)
{
    WireWriter(wire, ARP_WIRE_LENGTH)
        .U16(packet->usHardType)
        .U16(packet->usProtoType)
        .U8(packet->ucHardLen)
        .U8(packet->ucProtoLen)
        .U16(packet->usOpCode)
        .Mac(packet->aucSrcMac)
        .U32(packet->uiSrcIp)
        .Mac(packet->aucDstMac)
        .U32(packet->uiDstIp);
}

void ARP_PROTOCOL_PRI_TransPktNTOH(const uint8_t *wire, ARP_PKT_HDR *packet)
{
    WireReader reader(wire, ARP_WIRE_LENGTH);
    *packet = {.usHardType = reader.U16(0),
               .usProtoType = reader.U16(2),
               .ucHardLen = reader.U8(4),
               .ucProtoLen = reader.U8(5),
               .usOpCode = reader.U16(6),
               .aucSrcMac = reader.Mac(8),
               .aucDstMac = reader.Mac(18),
               .uiSrcIp = reader.U32(14),
               .uiDstIp = reader.U32(24)};
}

void ARP_PKT_PUB_BuildReplyPkt(const ARP_PKT_HDR *request, ARP_PKT_HDR *reply, const ARP_MAC &mac)
{
    *reply = *request;
    reply->usOpCode = ARP_OP_REPLY;
    reply->aucSrcMac = mac;
    reply->aucDstMac = request->aucSrcMac;
    reply->uiSrcIp = request->uiDstIp;
    reply->uiDstIp = request->uiSrcIp;
}

void ARP_PKT_PUB_BuildRequstPkt(const ARP_PKT_HDR *packet, ARP_PKT_HDR *request, const ARP_MAC &mac)
{
    *request = *packet;
    request->usOpCode = ARP_OP_REQUEST;
    request->aucDstMac = mac;
}

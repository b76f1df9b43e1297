/*
 * Turns a drop code into a debug line and a set of counts. ARP_Debug_Out looks the code up in one
 * constant table, whose row decides the text, the values the text shows, the counters to raise and
 * whether the packet is also handed on as an error packet. The text is built only while error
 * debugging is on for that interface and VR, but the counting happens either way. Nothing is kept
 * here between calls; the counters belong to the statistics modules and to `ctx`.
 */
#include "diagnostics/drop_codes.h"

#include "diagnostics/arp_bas_debug.h"
#include "protocol/arp_bas_packet.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_stat.h"

namespace {

/// What of a dropped packet its text shows.
enum Shown : uint8_t { PLAIN, INTERFACE, TARGET, PORT_VLAN, ADDRESSES, FLOW, VNI };

/// All there is to know of a drop code.
struct ARP_DEBUG_ERR_INFO {
    // The search key of FindErrInfo. The first match wins, so a second row with the same code
    // would not be reached.
    uint32_t code;       // ARP_DEBUG_ERR_CODE
    uint32_t vrStat;     // what it counts as in the VR, ARP_SEC_STAT_KIND
    uint32_t index;      // and in the packet counters, ARP_PKT_STAT_IDX
    bool isErrorPacket;  // a copy of the packet is kept
    // Fixes which values are passed along with `text`, so these two columns have to be changed
    // together.
    Shown shown;
    const char *text;
};

// Several codes may share a counter. The five header checks, from hardware type to opcode, all
// count under ARP_PKT_STAT_CHKHEAD, so the counters tell only that a header was bad and the debug
// text tells which field. The order of the rows has no meaning, since they are searched by code
// and not indexed; the codes have gaps, for example from 0x50019 to 0x50020.
constexpr ARP_DEBUG_ERR_INFO g_astArpDebugErrInfo[] = {
    {ARP_DROP_NO_COMMON_INFO, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MBUFERR, false, PLAIN,
     "Discard the packet because get mbuf common info error"},
    {ARP_DROP_NO_IF, ARP_SEC_STAT_DROP, ARP_PKT_STAT_IFNOTEXIST, false, INTERFACE,
     "Discard the packet because get ifnet error. ifindex = 0x%x"},
    {ARP_DROP_IF_DOWN, ARP_SEC_STAT_DROP, ARP_PKT_STAT_IFDOWN, false, INTERFACE,
     "Discard the packet because ifnet down. ifindex = 0x%x"},
    {ARP_DROP_NO_PV, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_PVNOTEXIST, false, PORT_VLAN,
     "Discard the packet because PV not exist. ifindex = 0x%x, bridgeId = %d, workifindex = 0x%x"},
    {ARP_DROP_PV_DOWN, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_PVDOWN, false, PORT_VLAN,
     "Discard the packet because PV down. ifindex = 0x%x, bridgeId = %d, workifindex = 0x%x"},
    {ARP_DROP_DATA_LENGTH, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MBUFERR, false, INTERFACE,
     "Discard the packet because mbuf data length error. ifindex = 0x%x"},
    {ARP_DROP_NO_DATA, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MBUFERR, false, INTERFACE,
     "Discard the packet because mbuf data error. ifindex = 0x%x"},
    {ARP_DROP_NO_MEMORY, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MALLOCALL, false, INTERFACE,
     "Discard the packet because malloc pkt error. ifindex = 0x%x"},
    {ARP_DROP_LINK_LENGTH, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MBUFERR, false, INTERFACE,
     "Discard the packet because mbuf link length error. ifindex = 0x%x"},
    {ARP_DROP_HARD_TYPE, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKHEAD, true, INTERFACE,
     "Discard the packet because hardware type error. ifindex = 0x%x"},
    {ARP_DROP_PROTO_TYPE, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKHEAD, true, INTERFACE,
     "Discard the packet because protocol type error. ifindex = 0x%x"},
    {ARP_DROP_HARD_LENGTH, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKHEAD, true, INTERFACE,
     "Discard the packet because hard length error. ifindex = 0x%x"},
    {ARP_DROP_PROTO_LENGTH, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKHEAD, true, INTERFACE,
     "Discard the packet because protocol length error. ifindex = 0x%x"},
    {ARP_DROP_OPCODE, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKHEAD, true, INTERFACE,
     "Discard the packet because opcode error. ifindex = 0x%x"},
    {ARP_DROP_SRC_MAC_BROADCAST, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKSRCMAC, true, INTERFACE,
     "Discard the packet because source MAC is broadcast. ifindex = 0x%x"},
    {ARP_DROP_SRC_MAC_ZERO, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKSRCMAC, true, INTERFACE,
     "Discard the packet because source MAC is zero. ifindex = 0x%x"},
    {ARP_DROP_SRC_MAC_MULTICAST, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKSRCMAC, true, INTERFACE,
     "Discard the packet because source MAC is multicast. ifindex = 0x%x"},
    {ARP_DROP_SRC_MAC_OWN, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKSRCMAC, true, INTERFACE,
     "Discard the packet because source MAC is same to interface MAC. ifindex = 0x%x"},
    {ARP_DROP_IP_INVALID, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKIP, true, INTERFACE,
     "Discard the packet because IP is invalid. ifindex = 0x%x"},
    {ARP_DROP_GRATUITOUS, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKGRATEN, true, TARGET,
     "Discard the packet because gratuitous-arp drop enable. ifindex = 0x%x, srcIpAddr = 0x%x"},
    {ARP_DROP_IP_POOL, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKIPPOOL, true, INTERFACE,
     "Discard the packet because source IP is not in IP pool range. ifindex = 0x%x"},
    {ARP_DROP_NO_MEMBER_PORT, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKMACVAL, true, INTERFACE,
     "Discard the packet because vlanif's member port is not exist. ifindex = 0x%x"},
    {ARP_DROP_NO_MAIN_IF, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKMACVAL, true, INTERFACE,
     "Discard the packet because subif's main if is not exist. ifindex = 0x%x"},
    {ARP_DROP_MAC_MISMATCH, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKMACVAL, true, INTERFACE,
     "Discard the packet because the mac-address in ethernet and arp are not same. ifindex = 0x%x"},
    {ARP_DROP_SPEED_LIMIT, ARP_SEC_STAT_PKT_LIMIT, ARP_PKT_STAT_CHKSUPP, false, TARGET,
     "Discard the packet because ARP speed-limit. ifindex = 0x%x, dstIpAddr = 0x%x"},
    {ARP_DROP_NO_LOCAL_CE, ARP_SEC_STAT_DROP, ARP_PKT_STAT_CHKNOPOLICY, false, INTERFACE,
     "Discard the packet because get local-ce IP failed. ifindex = 0x%x"},
    {ARP_DROP_NO_REMOTE_CE, ARP_SEC_STAT_DROP, ARP_PKT_STAT_CHKNOPOLICY, false, INTERFACE,
     "Discard the packet because get remote-ce IP failed. ifindex = 0x%x"},
    {ARP_DROP_IP_CONFLICT, ARP_SEC_STAT_DROP, ARP_PKT_STAT_IPCONFLICT, false, INTERFACE,
     "Discard the packet because IP conflict. ifindex = 0x%x"},
    {ARP_DROP_NET_OR_BROADCAST, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_IPNETORBROADCAST, true, INTERFACE,
     "Discard the packet because IP is net or broadcast. ifindex = 0x%x"},
    {ARP_DROP_NOT_SAME_NET, ARP_SEC_STAT_DROP, ARP_PKT_STAT_IPNOTSAMENET, true, INTERFACE,
     "Discard the packet because IP is not same net. ifindex = 0x%x"},
    {ARP_DROP_NO_VLAN, ARP_SEC_STAT_DROP, ARP_PKT_STAT_DAICHKFAIL, true, PORT_VLAN,
     "Discard the packet because VLAN not exist. ifindex = 0x%x, bridgeId = %d, workifindex = 0x%x"},
    {ARP_DROP_INSPECTION, ARP_SEC_STAT_DROP, ARP_PKT_STAT_DAICHKFAIL, true, ADDRESSES,
     "Discard the packet because DAI check failed. vlanId = 0x%x, srcIpAddr = 0x%x, dstIpAddr = 0x%x"},
    {ARP_DROP_MAC_IP_CONFLICT, ARP_SEC_STAT_DROP, ARP_PKT_STAT_IPCONFLICT, true, INTERFACE,
     "Discard the packet because MAC and IP conflict. ifindex = 0x%x"},
    {ARP_DROP_CE_VLAN, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_CHKNOPOLICY, false, INTERFACE,
     "Discard the packet because vlanif receive packet with CE-VLAN. ifindex = 0x%x"},
    {ARP_DROP_NO_BUFFER, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MBUFERR, false, PLAIN,
     "Can not send ARP packet because of malloc MBUF failed."},
    {ARP_DROP_NO_PIPE, ARP_SEC_STAT_DROP, ARP_PKT_STAT_PIPEIDERR, false, PLAIN,
     "Drop ARP packet because of invalid uiPipeId."},
    {ARP_DROP_NO_TOKEN, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MBUFNOTOKEN, false, PORT_VLAN,
     "Drop ARP packet because of no token. ifindex = 0x%x, bridgeId = %d, workIfIndex = %u"},
    {ARP_DROP_SEND_FAIL, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MBUFSNDFAIL, false, PLAIN, "MBUF_Send fail."},
    {ARP_DROP_NO_OWN_MAC, ARP_SEC_STAT_DROP, ARP_PKT_STAT_MACERR, false, PLAIN,
     "Can not send ARP packet because of interface MAC is 0"},
    {ARP_DROP_FLOW, ARP_SEC_STAT_DROP, ARP_PKT_STAT_CHKFLOWID, false, FLOW,
     "Drop ARP packet because flowId unmatched. ifindex = 0x%x, flowId = 0x%x"},
    {ARP_DROP_VNI, ARP_SEC_STAT_DROP, ARP_PKT_STAT_BRIDGEDOMAIN, false, VNI,
     "Drop ARP packet because bdId and vni unmatched. ifindex = 0x%x, bdId = %d, vni = %d"},
    {ARP_DROP_AUTH, ARP_SEC_STAT_DROP, ARP_PKT_STAT_COUNT, false, PLAIN,
     "Drop ARP packet because the ifnet is auth ,and eum status is wrong"},
    {ARP_DROP_VTEP, ARP_SEC_STAT_DROP, ARP_PKT_STAT_DROPFOROTHER, false, PLAIN,
     "Drop ARP packet because the packet came from tunnel and destination VTEP is wrong."},
    {ARP_DROP_NOT_LOCAL, ARP_SEC_STAT_DROP, ARP_PKT_STAT_DSTIPNOTLOCALIP, false, TARGET,
     "Discard the packet because destination IP is not local IP. ifindex = 0x%x, dstIpAddr = 0x%x"},
    {ARP_DROP_VLAN_NOT_BOUND, ARP_SEC_STAT_BAD_PKT, ARP_PKT_STAT_DROPFOROTHER, false, PORT_VLAN,
     "Discard the packet because the VLAN was not bound to BD. bridgeId = 0x%x, vlanId = %d, workifindex = 0x%x"},
    {ARP_DROP_NO_TUNNEL, ARP_SEC_STAT_DROP, ARP_PKT_STAT_NOTUNNEL, false, PORT_VLAN,
     "Discard the packet because the VXLAN tunnel does not exist."},
    {ARP_DROP_STRICT_LEARN, ARP_SEC_STAT_DROP, ARP_PKT_STAT_COUNT, false, INTERFACE,
     "Discard the packet because the reply packet fails to pass the strict learning check. ifindex = 0x%x"},
};

// Goes through the table row by row. Null means that the code has no row, as with ARP_DROP_NULL,
// and the caller has to test for it.
const ARP_DEBUG_ERR_INFO *FindErrInfo(uint32_t code)
{
    // The rows are static constants, so the pointer that is returned stays valid after the call.
    for (const ARP_DEBUG_ERR_INFO &row : g_astArpDebugErrInfo) {
        if (row.code == code) {
            return &row;
        }
    }
    return nullptr;
}

/// The text of a drop; empty when it shows addresses of a packet that is missing.
void ARP_Debug_BuildErrInfo(const ARP_DEBUG_ERR_INFO &row, const ARP_PKT_HDR *packet, const ARP_LINK_INFO &link,
                            ARP_TextWriter &text)
{
    // Apart from PLAIN, `row.text` is itself the format, so it must not ask for more values than
    // its case passes, and they must come in the same order and with fitting types. For example,
    // ARP_DROP_HARD_TYPE is an INTERFACE row, and with interface index 26 its text ends in
    // "ifindex = 0x1a".
    switch (row.shown) {
    case PLAIN:
        text.Add("%s", row.text);
        break;
    case INTERFACE:
        text.Add(row.text, link.uiIfIndex);
        break;
    // The second value is the packet's destination address. The gratuitous drop prints it as
    // srcIpAddr, which comes to the same, because sender and target address are equal in a
    // gratuitous ARP. Without a packet nothing is added, as there is no address to read.
    case TARGET:
        if (packet) {
            text.Add(row.text, link.uiIfIndex, packet->uiDstIp);
        }
        break;
    case PORT_VLAN:
        text.Add(row.text, link.uiIfIndex, link.uiVlanOrBdId, link.uiWorkIfIndex);
        break;
    // This is the one case that takes both addresses from the packet, so it too adds nothing when
    // the packet is missing. The first value is the VLAN and not the interface, in line with the
    // text of ARP_DROP_INSPECTION.
    case ADDRESSES:
        if (packet) {
            text.Add(row.text, link.uiVlanOrBdId, packet->uiSrcIp, packet->uiDstIp);
        }
        break;
    case FLOW:
        text.Add(row.text, link.uiIfIndex, link.uiFlowId);
        break;
    // The field that serves as the VLAN for ADDRESSES is printed as the bridge domain here, next
    // to the VNI from the tunnel data of the link.
    case VNI:
        text.Add(row.text, link.uiIfIndex, link.uiVlanOrBdId, link.uiTulEncapId);
        break;
    }
}

}  // namespace

// `link` and `ctx` are used without a test and must not be null, while `packet` and `ifStat` may
// be. The row is found first, since both the explanation and the counts depend on it.
void ARP_Debug_Out(uint32_t dropCode, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_PKT_STAT *ifStat,
                   ARP_COMP_CB *ctx)
{
    const ARP_DEBUG_ERR_INFO *row = FindErrInfo(dropCode);
    // A code without a row leaves no trace, neither a line nor a count. A new drop code therefore
    // needs its row in the table before it shows up anywhere.
    if (!row) {
        return;
    }
    // The switch is asked before the text is built, so a drop costs no formatting while debugging
    // is off. The counts below stay outside this block and must not depend on it.
    if (ARP_Debug_IsDgbOpenExt(link->uiIfIndex, link->uiVlanOrBdId, ARP_DEBUG_ERROR, link->uiVrId, ctx)) {
        // The longest text in the table has fewer than 110 characters, and a row prints at most
        // three 32-bit numbers of no more than eleven characters each, so 256 bytes hold the whole
        // line.
        char room[256];
        ARP_TextWriter text(room, sizeof room);
        ARP_Debug_BuildErrInfo(*row, packet, *link, text);
        ARP_Debug_Error(link->uiIfIndex, link->uiVlanOrBdId, link->uiVrId, room, ctx);
    }

    // One drop is counted at several levels, by two different indexes: `vrStat` for the security
    // counters of the VR, and `index` for the packet counters that follow. An opcode error, for
    // example, is ARP_SEC_STAT_BAD_PKT in the first and ARP_PKT_STAT_CHKHEAD in the others.
    ARP_SEC_PROTOCOL_PUB_CntArpStat(link->uiVrId, row->vrStat, ctx);
    ARP_STAT_Pkt_Stat(nullptr, row->index, ctx);
    // The call above with null in place of a counter set is made for each drop; this one comes on
    // top of it when the caller has the set of the interface at hand.
    if (ifStat) {
        ARP_STAT_Pkt_Stat(ifStat, row->index, ctx);
    }
    // Depends on what `ctx->stat->current` points to at this moment, so the node of the packet
    // being handled must be set before the drop is reported. With no node this level is left out.
    if (ARP_STAT_FENODE *feNode = ctx->stat->current.feNode) {
        ARP_STAT_Pkt_Stat(&feNode->pkt, row->index, ctx);
    }
    ARP_STAT_ReqPkt_DropStat(row->index, packet, link, ctx);
    // Set for rows where the content of the packet is at fault or in conflict, such as a bad
    // header or source MAC. Drops for lack of memory, buffers or tokens do not reach this call.
    if (row->isErrorPacket) {
        ARP_STAT_ErrPkt_Stat(packet, link->uiIfIndex, ctx);
    }
}

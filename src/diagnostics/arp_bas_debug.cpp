#include "diagnostics/arp_bas_debug.h"

#include <iterator>

#include "diagnostics/debug_access.h"
#include "frame/tree.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "ssp.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t SWITCH = 0x08590000;  // plus the kind's bit

enum Message : uint32_t {
    PACKET_RECEIVED = 0x859BC001,
    PACKET_SENT = 0x859BC002,
    PROCESS = 0x859BC003,
    PROXY_ANSWERED = 0x859BC004,
    PROXY_REQUESTED = 0x859BC005,
    EVENT = 0x859BC006,
    ERROR = 0x859BC007,
    BACKUP_ENTRY = 0x859BC008,
    BACKUP_MESSAGE = 0x859BC009,
};

/// The headings of remote-backup entries, by their kind.
constexpr const char *g_astARPRbDbGInfo[] = {
    "Send V1 update entry:",    "Send V1 delete entry:",    "Send V2 update entry:",    "Send V2 delete entry:",
    "Receive V1 update entry:", "Receive V1 delete entry:", "Receive V2 update entry:", "Receive V2 delete entry:",
};

using Filter = ARP_Text<256>;
using Interfaces = ARP_RBT_Each<&ARP_IFNET::node>;
using Vrs = ARP_LIST_Each<&ARP_VR_NODE::link>;

/// What a line is about. Null: none.
struct Objects {
    const ARP_IFNET *ifnet;
    const ARP_VLAN_NODE *vlan;
    const ARP_BD_NODE *bd;
    uint32_t vrId;
};

ARP_VLAN_NODE *FindVlan(uint32_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key{static_cast<uint16_t>(vlanId), vrId};
    return vlanId <= UINT16_MAX ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
}

/// The interface's VR counts, not the given one; an id may be that of a VLAN and of a bridge domain.
Objects FindObjects(uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    Objects objects{nullptr, nullptr, nullptr, vrId};
    if (ifIndex != 0) {
        objects.ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
        objects.vrId = ARP_Debug_GetVrIndexByIf(objects.ifnet);
    }
    if (vlanOrBdId != 0) {
        objects.vlan = FindVlan(vlanOrBdId, objects.vrId, ctx);
        objects.bd = ARP_BD_GetBD(objects.vrId, vlanOrBdId, ctx);
    }
    return objects;
}

void WriteText(uint32_t kind, Message message, uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t vrId, const char *text,
               ARP_COMP_CB *ctx)
{
    if (!text || !(ctx->debug->openKinds & kind)) {
        return;
    }
    const Objects objects = FindObjects(ifIndex, vlanOrBdId, vrId, ctx);
    if (!ARP_Debug_IsOpenFor(objects.ifnet, objects.vlan, objects.bd, kind, objects.vrId, ctx)) {
        return;
    }
    const Filter filter("pid=%u & interface=%u & ip=ALL & vlan=%u & bd=%u", ctx->CompPid, ifIndex,
                        objects.vlan ? vlanOrBdId : 0, objects.bd ? vlanOrBdId : 0);
    SSP_Debug(ctx->CompCid, SWITCH + kind, filter.text, message, "%s%_VSID", text, objects.vrId);
}

/// Finds what is still on anywhere, after something was switched off.
void FindOpenKinds(ARP_COMP_CB *ctx)
{
    uint8_t open = 0;
    for (const ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        open |= vr.debug.DbgFlag | vr.debug.IpDbgFlag;
        for (const ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
            open |= vlan.DbgFlag;
        }
        for (const ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr.bds)) {
            open |= bd.debugFlags;
        }
    }
    for (const ARP_IFNET &ifnet : Interfaces(ctx->ifnet->interfaces)) {
        open |= ifnet.debug ? ifnet.debug->DbgFlag : 0;
    }
    ctx->debug->openKinds = open;
}

void Set(uint8_t &flags, uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx)
{
    if (undo) {
        flags = static_cast<uint8_t>(flags & ~kinds);
        FindOpenKinds(ctx);
    } else {
        flags = static_cast<uint8_t>(flags | kinds);
        ctx->debug->openKinds |= static_cast<uint8_t>(kinds);
    }
}

/// The kinds that are on for a VR or one of the objects, null ones aside.
uint32_t OpenKinds(const ARP_VR_NODE &vr, const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_BD_NODE *bd)
{
    uint32_t open = vr.debug.DbgFlag;
    if (ifnet && ifnet->debug) {
        open |= ifnet->debug->DbgFlag;
    }
    if (vlan) {
        open |= vlan->DbgFlag;
    }
    if (bd) {
        open |= bd->debugFlags;
    }
    return open;
}

/// Writes a step for who follows its address in the VR.
void ARP_Debug_ProcessByIp(uint32_t ipAddr, const ARP_VR_NODE &vr, const char *text, ARP_COMP_CB *ctx)
{
    if (!(vr.debug.IpDbgFlag & ARP_DEBUG_PROCESS) || (vr.debug.IpFilter && vr.debug.IpAddr != ipAddr)) {
        return;
    }
    const Filter filter("pid=%u & interface=ALL & ip=%u & vlan=ALL & bd=ALL", ctx->CompPid, ipAddr);
    SSP_Debug(ctx->CompCid, SWITCH + ARP_DEBUG_PROCESS, filter.text, PROCESS, "%s%s%s%_VSID", ARP_IpText(ipAddr).text,
              "ARP_Debug_ProcessByIp", text, vr.vrId);
}

void ClearIpFilter(ARP_VR_DEBUG &debug)
{
    debug.IpFilter = 0;
    debug.IpAddr = 0;
}

}  // namespace

bool ARP_Debug_IsOpenFor(const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_BD_NODE *bd, uint32_t kinds,
                         uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return false;
    }
    // Who follows one address gets its steps out of all: ARP_Debug_Process picks them.
    const uint32_t followed = vr->debug.IpDbgFlag & ARP_DEBUG_PROCESS;
    return ((OpenKinds(*vr, ifnet, vlan, bd) | followed) & kinds) != 0;
}

bool ARP_Debug_IsOpenForExt(uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t kinds, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const Objects objects = FindObjects(ifIndex, vlanOrBdId, vrId, ctx);
    return ARP_Debug_IsOpenFor(objects.ifnet, objects.vlan, objects.bd, kinds, objects.vrId, ctx);
}

uint32_t ARP_Debug_GetVrIndexByIf(const ARP_IFNET *ifnet)
{
    return ifnet ? ifnet->VrIndex : 0;
}

void ARP_Debug_Event(uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t vrId, const char *text, ARP_COMP_CB *ctx)
{
    WriteText(ARP_DEBUG_EVENT, EVENT, ifIndex, vlanOrBdId, vrId, text, ctx);
}

void ARP_Debug_Error(uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t vrId, const char *text, ARP_COMP_CB *ctx)
{
    WriteText(ARP_DEBUG_ERROR, ERROR, ifIndex, vlanOrBdId, vrId, text, ctx);
}

void ARP_Debug_Process(const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_BD_NODE *bd, uint32_t ipAddr,
                       const char *tag, const char *detail, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ctx->debug->openKinds & ARP_DEBUG_PROCESS ? ARP_VR_GetVrNode(vrId, ctx) : nullptr;
    if (!tag || !detail || !vr) {
        return;
    }
    if (!(OpenKinds(*vr, ifnet, vlan, bd) & ARP_DEBUG_PROCESS)) {
        ARP_Debug_ProcessByIp(ipAddr, *vr, detail, ctx);
        return;
    }
    const Filter filter("pid=%u & interface=%u & ip=ALL & vlan=%u & bd=%u", ctx->CompPid, ifnet ? ifnet->IfIndex : 0,
                        vlan ? vlan->VlanID : 0, bd ? bd->BdId : 0);
    SSP_Debug(ctx->CompCid, SWITCH + ARP_DEBUG_PROCESS, filter.text, PROCESS, "%s%s%s%_VSID", ARP_IpText(ipAddr).text,
              tag, detail,
              vlan    ? vlan->VrId
              : ifnet ? ifnet->VrIndex
                      : vrId);
}

void ARP_Debug_Packet(const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_BD_NODE *bd, uint32_t direction,
                      const ARP_PKT_HDR *packet, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (!packet || !ARP_Debug_IsDgbOpen(ifnet, vlan, bd, ARP_DEBUG_PACKET, vrId, ctx)) {
        return;
    }
    uint32_t ifIndex = 0, ipAddr = 0, shownVr = vrId;
    if (ifnet && ifnet->debug) {
        ifIndex = ifnet->IfIndex;
        ipAddr = ifnet->debug->IpAddr;
        shownVr = ifnet->VrIndex;
        if (ifnet->debug->IpFilter && packet->uiSrcIp != ipAddr && packet->uiDstIp != ipAddr) {
            return;
        }
    }
    const Filter filter("pid=%u & interface=%u & ip=%u & vlan=%u & bd=%u", ctx->CompPid, ifIndex, ipAddr,
                        vlan ? vlan->VlanID : 0, bd ? bd->BdId : 0);
    ARP_Debug_Packet_Out(vlan ? vlan->VrId : shownVr, direction, packet, filter.text, ctx);
}

void ARP_Debug_Packet_Out(uint32_t vrId, uint32_t direction, const ARP_PKT_HDR *packet, const char *filter,
                          ARP_COMP_CB *ctx)
{
    SSP_Debug(ctx->CompCid, SWITCH + ARP_DEBUG_PACKET, filter,
              direction == ARP_DEBUG_RECEIVED ? PACKET_RECEIVED : PACKET_SENT, "%hu%s%s%s%s%_VSID",
              int{packet->usOpCode}, ARP_Text<16>(ARP_MAC_FORMAT, ARP_MAC_BYTES(packet->aucSrcMac)).text,
              ARP_IpText(packet->uiSrcIp).text, ARP_Text<16>(ARP_MAC_FORMAT, ARP_MAC_BYTES(packet->aucDstMac)).text,
              ARP_IpText(packet->uiDstIp).text, vrId);
}

void ARP_Debug_LinkPacket(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (!(ctx->debug->openKinds & ARP_DEBUG_PACKET)) {
        return;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    if (!ifnet) {
        return;
    }
    const ARP_VLAN_NODE *vlan = nullptr;
    const ARP_BD_NODE *bd = nullptr;
    if (ifnet->IfPhyType == ARP_IF_VLANIF || ifnet->pvs.count != 0) {
        vlan = FindVlan(link->uiVlanOrBdId, ifnet->VrIndex, ctx);
    }
    if (link->uiVlanOrBdId != 0 && link->ucBridgeType == ARP_LINK_KIND_BD) {
        bd = ARP_BD_GetBD(link->uiVrId, link->uiVlanOrBdId, ctx);
        if (ARP_Check_IsPortVlan(link->uiWorkIfIndex, link->usPeVid, ctx)) {
            vlan = FindVlan(link->usPeVid, ifnet->VrIndex, ctx);
        }
    }
    ARP_Debug_Packet(ifnet, vlan, bd, ARP_DEBUG_RECEIVED, packet, link->uiVrId, ctx);
}

void APR_Debug_Proxy(const ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t proxyKind, uint32_t proxyCase, uint32_t vrId,
                     ARP_COMP_CB *ctx)
{
    const bool between = proxyKind == ARP_PROXY_DBG_BETWEEN_VLANS;
    const uint32_t kind = between ? ARP_DEBUG_PROXY_BETWEEN_VLANS : ARP_DEBUG_PROXY_IN_VLAN;
    if (!ifnet || !ARP_Debug_IsDgbOpen(ifnet, nullptr, nullptr, kind, vrId, ctx)) {
        return;
    }
    const Filter filter("pid=%u & interface=%u & ip=ALL & vlan=ALL & bd=ALL", ctx->CompPid, ifnet->IfIndex);
    SSP_Debug(ctx->CompCid, SWITCH + kind, filter.text,
              proxyCase == ARP_PROXY_DBG_ANSWERED ? PROXY_ANSWERED : PROXY_REQUESTED, "%_T_4%u%s%_VSID",
              &ifnet->IfIndex, ipAddr, between ? "proxy between VLANs" : "proxy within a VLAN", ifnet->VrIndex);
}

void ARP_Debug_EventForMsg(uint32_t direction, uint32_t peerPid, const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_MESSAGE, 0, ctx)) {
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP %s Msg AppPid=0x%x, ARPCid=0x%x, MsgType=0x%x",
                            direction == ARP_DEBUG_RECEIVED ? "Receive" : "Send", peerPid, ctx->CompCid,
                            WireReader(message).U8(3));
    }
}

void ARP_Debug_RB_Entry(uint32_t kind, const ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_MAC *mac, uint32_t vlan,
                        uint32_t ceVlan, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (kind >= std::size(g_astARPRbDbGInfo) || !ifnet ||
        !ARP_Debug_IsDgbOpen(ifnet, nullptr, nullptr, ARP_DEBUG_REMOTE_BACKUP, vrId, ctx)) {
        return;
    }
    char room[256];
    ARP_TextWriter text(room, sizeof room);
    text.Add("%sIP(%s)", g_astARPRbDbGInfo[kind], ARP_IpText(ipAddr).text);
    if (mac) {
        text.Add(", MAC ADDRESS(" ARP_MAC_FORMAT "), VLAN/CEVLAN(%d/%d)", ARP_MAC_BYTES(*mac), vlan, ceVlan);
    }
    const Filter filter("pid=%u & interface=%u & ip=ALL & vlan=ALL & bd=ALL", ctx->CompPid, ifnet->IfIndex);
    SSP_Debug(ctx->CompCid, SWITCH + ARP_DEBUG_REMOTE_BACKUP, filter.text, BACKUP_ENTRY, "%s%_T_4%_VSID", room,
              &ifnet->IfIndex, vrId);
}

void ARP_Debug_RB_Msg(const char *text, ARP_COMP_CB *ctx)
{
    if (!text || !ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_REMOTE_BACKUP, 0, ctx)) {
        return;
    }
    const Filter filter("pid=%u & interface=ALL & ip=ALL & vlan=ALL & bd=ALL", ctx->CompPid);
    SSP_Debug(ctx->CompCid, SWITCH + ARP_DEBUG_REMOTE_BACKUP, filter.text, BACKUP_MESSAGE, "%s%_VSID", text, 0u);
}

void ARP_Debug_SetDbgAll(uint32_t kinds, uint32_t undo, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    if (!vr) {
        return;
    }
    if (undo && (kinds & ARP_DEBUG_PROCESS)) {
        vr->debug.IpDbgFlag &= static_cast<uint8_t>(~kinds);
        ClearIpFilter(vr->debug);
    }
    Set(vr->debug.DbgFlag, kinds, undo, ctx);
}

void ARP_Debug_SetDbgByIp(uint32_t vrId, uint32_t ipAddr, uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    if (!vr || (undo && vr->debug.IpAddr != ipAddr)) {
        return;
    }
    if (undo) {
        ClearIpFilter(vr->debug);
    } else {
        vr->debug.IpFilter = 1;
        vr->debug.IpAddr = ipAddr;
    }
    Set(vr->debug.IpDbgFlag, kinds, undo, ctx);
}

void ARP_Debug_SetDbgByVlan(uint32_t vlanId, uint32_t vrId, uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx)
{
    if (ARP_VLAN_NODE *vlan = FindVlan(vlanId, vrId, ctx)) {
        Set(vlan->DbgFlag, kinds, undo, ctx);
    }
}

void ARP_Debug_SetDbgByIfIndex(uint32_t ifIndex, uint32_t kinds, uint32_t undo, uint32_t ipAddr, uint32_t filter,
                               ARP_COMP_CB *ctx)
{
    ARP_Debug_Bras_SetDbg(ifIndex, kinds, undo, ipAddr, filter, ctx);
    ARP_IF_DBG_INFO *debug = ARP_IFNET_GetIfnetDbgInfo(&ifIndex, ctx);
    if (!debug) {
        return;
    }
    if (kinds & ARP_DEBUG_PACKET) {
        debug->IpFilter = undo ? 0 : static_cast<uint8_t>(filter);
        debug->IpAddr = undo ? 0 : ipAddr;
    }
    Set(debug->DbgFlag, kinds, undo, ctx);
}

void ARP_Debug_SetDbgByBD(uint32_t bdId, uint32_t vrId, uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx)
{
    if (ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx)) {
        Set(bd->debugFlags, kinds, undo, ctx);
    }
}

void ARP_Debug_setDbgAllVr(uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx)
{
    const uint8_t kept = static_cast<uint8_t>(undo == 1 ? ~kinds : 0xFF);
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        vr.debug.DbgFlag &= kept;
        if (undo == 1 && (kinds & ARP_DEBUG_PROCESS)) {
            vr.debug.IpDbgFlag &= kept;
            ClearIpFilter(vr.debug);
        }
    }
    for (const ARP_IFNET &ifnet : Interfaces(ctx->ifnet->interfaces)) {
        if (ARP_IF_DBG_INFO *debug = ifnet.debug) {
            debug->DbgFlag &= kept;
            if (kinds & ARP_DEBUG_PACKET) {
                debug->IpFilter = 0;
            }
        }
    }
    if (undo == 1) {
        ARP_Debug_Bras_ClearDbg(kinds, ctx);
    }
    FindOpenKinds(ctx);
}

void ARP_PUB_DEBUG_Init(ARP_VR_NODE *vr)
{
    vr->debug = {};
}

void ARP_PUB_DEBUG_DeInit(ARP_VR_NODE *vr)
{
    vr->debug = {};
}

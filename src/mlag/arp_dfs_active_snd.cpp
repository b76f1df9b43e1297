#include "mlag/arp_dfs_active_snd.h"

#include <optional>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_msg_send.h"
#include "mlag/arp_dfs_active_base.h"
#include "mlag/arp_dfs_tbl_vxlan.h"
#include "overlay/arp_bas_vxlan.h"
#include "protocol/arp_bas_packet.h"

namespace {

constexpr size_t FIRST = ARP_DFS_DATA_HEAD + ARP_DFS_RECORD_HEAD;  // request in a message

#define ActiveDebug(dfs, ctx, ...) ARP_Debug_ProcessVrText(nullptr, (dfs)->VrIndex, 0, "DFS_Active", ctx, __VA_ARGS__)

/// The length of a request, its head included.
size_t ARP_DFS_ActiveSndGetSubTlvEncapLen(const ARP_DFS_ACTIVE_KEY &key)
{
    return key.type == ARP_DFS_ACTIVE_VXLAN6 ? 36 : 12;
}

void ARP_DFS_ActiveSndEncapSubTlv(WireWriter &out, const ARP_DFS_ACTIVE_KEY &key)
{
    out.U16(key.type).U16(static_cast<uint16_t>(ARP_DFS_ActiveSndGetSubTlvEncapLen(key)));
    switch (key.type) {
    case ARP_DFS_ACTIVE_VXLAN:
        out.U32(key.source[0]).U32(key.destination[0]);
        break;
    case ARP_DFS_ACTIVE_VXLAN6:
        out.Bytes(key.source, sizeof key.source).Bytes(key.destination, sizeof key.destination);
        break;
    default:
        out.U8(key.bridgeType).U8(key.entryType).U16(0).U32(key.bridgeId);
    }
}

/// Sends the requests that fit into one message, the oldest first. False when none left.
bool ARP_DFS_ActiveSndMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    const size_t longest = ARP_DFS_GetMaxMsgLen(dfs);
    if (longest < FIRST) {
        ARP_Debug_ErrorText(0, 0, dfs->VrIndex, ctx, "[ARP_DFS]Active send msg dfsTunnel Mtu = %zu, minLen = %zu",
                            longest, FIRST);
        return false;
    }
    ARP_OutMessage message(ARP_DFS_FlowCtrlMalloc(dfs, static_cast<uint32_t>(longest), ctx));
    if (!message) {
        return false;
    }
    WireWriter out = message.Write();
    out.At(FIRST);
    for (ARP_DFS_ACTIVE_NODE &node : ARP_LIST_Each<&ARP_DFS_ACTIVE_NODE::link>(dfs->active.sendOrder)) {
        const size_t length = ARP_DFS_ActiveSndGetSubTlvEncapLen(node.key);
        if (out.Length() + length > longest) {
            ActiveDebug(dfs, ctx, "[ARP_DFS]Active form msg, ctrlLen = %zu, subLen = %zu, maxMsgLen = %zu",
                        out.Length(), length, longest);
            break;
        }
        ARP_DFS_ActiveSndEncapSubTlv(out, node.key);
        node.isSent = true;
        ActiveDebug(dfs, ctx, "[ARP_DFS]Active form msg, reqType = %u, dataLen = %zu", node.key.type, length);
    }
    const size_t length = out.Length();
    if (length == FIRST) {
        ActiveDebug(dfs, ctx, "[ARP_DFS]Active send msg no data, minLen = %zu, encapMsgLen = %zu", FIRST, length);
        return false;
    }
    message.Write()
        .At(ARP_DFS_DATA_HEAD)
        .U16(ARP_DFS_DATA_REQUEST)
        .U16(static_cast<uint16_t>(length - ARP_DFS_DATA_HEAD));
    const uint32_t result = ARP_DFS_SendData(dfs, message, length, ctx);
    dfs->active.sent += result == 0;
    ActiveDebug(dfs, ctx, "[ARP DFS]Active send msg, vrId = %u Result = %u Trans = %u", dfs->VrIndex, result,
                dfs->channel.CurTransNum);
    return result == 0;
}

ARP_DFS_ACTIVE_KEY KeyOf(const ARP_VXLAN_TNL *tunnel)
{
    ARP_DFS_ACTIVE_KEY key = {
        .type = tunnel->tunnelType == ARP_TUNNEL_VXLAN6 ? ARP_DFS_ACTIVE_VXLAN6 : ARP_DFS_ACTIVE_VXLAN,
        .vrfIndex = tunnel->key.vrfIndex};
    std::memcpy(key.source, tunnel->key.source, sizeof key.source);
    std::memcpy(key.destination, tunnel->key.destination, sizeof key.destination);
    return key;
}

/// The channel on which a tunnel's entries are asked for; null when this is no centralised gateway.
ARP_DFS_CB *ChannelOf(const ARP_VXLAN_TNL *tunnel, ARP_COMP_CB *ctx)
{
    const bool isVxlan = tunnel->tunnelType == ARP_TUNNEL_VXLAN || tunnel->tunnelType == ARP_TUNNEL_VXLAN6;
    return ctx->spec->Centralize && isVxlan ? ARP_DFS_GetDfsCbByVrId(tunnel->key.vrId, ctx) : nullptr;
}

}  // namespace

void ARP_DFS_ActiveSndTimeout(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr uint8_t MOST = 6;
    constexpr uint32_t STEP = 5;  // seconds
    ARP_DFS_ACTIVE &active = dfs->active;
    if (active.sendOrder.count == 0) {
        return;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (active.ActiveNextSndTime > now || !ARP_DFS_CheckDfsIsAvailable(dfs->VrIndex, ctx)) {
        return;
    }
    if (ARP_DFS_ActiveSndMsg(dfs, ctx) && active.ActiveSndBackoff < MOST) {
        active.ActiveSndBackoff++;
    }
    active.ActiveNextSndTime = now + STEP * active.ActiveSndBackoff;
}

void ARP_DFS_ActiveSndUpdateForTnl(const ARP_VXLAN_TNL *tunnel, ARP_COMP_CB *ctx)
{
    ARP_DFS_CB *dfs = ARP_HA_IsPrimaryState(ctx) ? ChannelOf(tunnel, ctx) : nullptr;
    if (!dfs) {
        return;
    }
    if (tunnel->status == 1 && tunnel->vnis.count != 0) {
        ARP_DFS_ActiveRequest(dfs, KeyOf(tunnel), ctx);
        return;
    }
    ActiveDebug(dfs, ctx,
                "[ARP_DFS] active snd update for vxlan, %s, vrId = %u, vrfId = %u, tnlType = %u, tnlSrcIp = %s, "
                "tnlDstIp = %s.",
                tunnel->status == 1 ? "no bind vni" : "tnl down", tunnel->key.vrId, tunnel->key.vrfIndex,
                tunnel->tunnelType, ARP_DFS_TunnelEnd(tunnel->tunnelType, tunnel->key.source).text,
                ARP_DFS_TunnelEnd(tunnel->tunnelType, tunnel->key.destination).text);
    ARP_DFS_ActiveDelByKey(dfs, KeyOf(tunnel));
}

void ARP_DFS_ActiveSndDelForTnl(const ARP_VXLAN_TNL *tunnel, ARP_COMP_CB *ctx)
{
    if (ARP_DFS_CB *dfs = ChannelOf(tunnel, ctx)) {
        ARP_DFS_ActiveDelByKey(dfs, KeyOf(tunnel));
    }
}

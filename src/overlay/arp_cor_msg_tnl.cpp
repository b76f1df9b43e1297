/*
 * Writes the three requests to a tunnel service and turns its blocks into tunnel and VNI changes.
 * Each request is a constant that Send puts on the wire. On the way in,
 * ARP_COR_PUB_ProcUpdateTnlMsg walks the items behind the head; each has fixed fields and then a
 * nested item with both ends, and only what was read in full goes on to the table. Nothing is
 * remembered between calls, so numbering and repeats are up to the caller.
 */
#include "overlay/arp_cor_msg_tnl.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/message.h"
#include "overlay/arp_bas_vxlan.h"

namespace {

constexpr uint16_t KIND = 6;  // at offset 8 of every request

enum ItemType : uint32_t {
    TUNNEL_UPDATE = 56,
    TUNNEL_DELETE = 57,
    IPV4_ENDS = 59,
    IPV6_ENDS = 60,
    VNI_UPDATE = 61,
    VNI_DELETE = 62
};

// The length counts the whole message in bytes, head included.
struct Request {
    uint8_t type;
    uint16_t length;
    const char *name, *noMemory;  // in the black box
};

// The service answers each request with the same type, so 1, 3 and 14 are also acknowledgements in
// the event map of arp_bas_vxlan_fsm.
constexpr Request APPLY = {1, 40, "ARP_COR_PUB_SendApplyServiceMsg", "ZEL_MsgAlloc fail."};
constexpr Request SUBSCRIBE = {3, 20, "ARP_COR_PUB_SendSubscribeMsg", "ZEL_MsgAlloc fail."};
constexpr Request SEQUENCE_ERROR = {14, 20, "ARP_COR_PUB_SendSeqErrNotifyMsg", "Send collet msg alloc fail."};

void Send(const Request &request, const ARP_PARTNER_ITEM &partner, uint32_t transactionNo, ARP_COMP_CB *ctx)
{
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, request.length));
    if (!message) {
        // The caller is not told; the timer of the state machine sends the request again.
        ARP_MNT_BB_AddText(partner.Pid, ctx, "%s", request.noMemory);
        return;
    }
    WireWriter out = message.Write();
    // The length stands at offset 0, the type at 3, the transaction number at 4 and KIND at 8.
    out.U16(request.length).U8(0).U8(request.type).U32(transactionNo).U16(KIND);
    // Only APPLY is longer than the head. Its 40 bytes are the head of 20, an item head of 4 and
    // the 16 bytes that the item announces, as four words.
    if (request.length > ARP_TNL_HEAD_LENGTH) {
        out.At(ARP_TNL_HEAD_LENGTH).U16(2).U16(16).U32(ctx->CompCid).U32(0).U32(1).U32(3);
    }
    const uint32_t result = message.Send(partner.Pid, ARP_SUBINTF_L2VPN);
    // Noted whether or not the message left; a failure adds a record of its own.
    ARP_MNT_BB_AddText(partner.Pid, ctx, "%s", request.name);
    if (result != 0) {
        ARP_MNT_BB_AddBBoxNode(ARP_BB_MSG_SEND_FAIL, partner.Pid, nullptr, 0, nullptr, 0, ctx);
    }
}

/// Reads the ends and status of a tunnel. The type of the item that tells them, or 0 when they are not all there.
uint32_t ARP_Vxlan_GetCommVxlanInfo(WireReader area, ARP_VXLAN_BASE_INFO *info)
{
    WireItems items(area);
    // Only the first item is looked at, so the ends must come before anything else.
    if (!items.Next() || (items.type != IPV4_ENDS && items.type != IPV6_ENDS)) {
        return 0;
    }
    // The offsets follow from the address size. With IPv4 the source is at 0, the destination at 4
    // and the status at 8; with IPv6 they are at 0, 16 and 32.
    const size_t words = items.type == IPV6_ENDS ? 4 : 1;
    for (size_t i = 0; i < words; i++) {
        info->key.source[i] = items.value.U32(4 * i);
        info->key.destination[i] = items.value.U32(4 * (words + i));
    }
    info->status = items.value.U8(8 * words);
    // The reader is tested once, after the last read, which covers the reads above as well.
    return items.value ? items.type : 0;
}

// Reads what tunnel and VNI items have in common. Offset 12 is left to the tunnel item, which
// takes its tunnel number from there.
ARP_VXLAN_BASE_INFO ReadTunnel(WireReader &item)
{
    return {.key = {item.U32(4), item.U32(8)}, .tunnelType = item.U8(16)};
}

void ARP_Vxlan_UpdateTnlTable(uint32_t type, WireReader item, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_BASE_INFO info = ReadTunnel(item);
    info.tunnelId = item.U32(12);
    // The ends begin at 20 here, but at 24 in a VNI item, which has its VNI in between. Without
    // complete ends the item is dropped and the table stays as it is.
    if (const uint32_t ends = ARP_Vxlan_GetCommVxlanInfo(item.From(20), &info)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "[ARP_VXLAN], tlvType=%u, TUNNEL msg: vr=%u, vrf=%u, tnlType=%u, tnlId=%u, vni=%u", ends,
                           info.key.vrId, info.key.vrfIndex, info.tunnelType, info.tunnelId, info.vni);
        ARP_VXLAN_ProcTunnel(type, info, ctx);
    }
}

void ARP_Vxlan_UpdateTnlVniTable(uint32_t type, WireReader item, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_BASE_INFO info = ReadTunnel(item);
    info.vni = item.U32(20);
    if (const uint32_t ends = ARP_Vxlan_GetCommVxlanInfo(item.From(24), &info)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP_VXLAN], VTUNNEL msg: vr=%u, vrf=%u, tnlType=%u, vni=%u, t=%d",
                           info.key.vrId, info.key.vrfIndex, info.tunnelType, info.vni, static_cast<int>(ends));
        // The item type goes along, because it alone tells an update from a deletion.
        ARP_VXLAN_VNI_ProcVTunnel(type, info, ctx);
    }
}

}  // namespace

void ARP_COR_PUB_SendApplyServiceMsg(const ARP_PARTNER_ITEM &partner, uint32_t transactionNo, ARP_COMP_CB *ctx)
{
    Send(APPLY, partner, transactionNo, ctx);
}

void ARP_COR_PUB_SendSubscribeMsg(const ARP_PARTNER_ITEM &partner, uint32_t transactionNo, ARP_COMP_CB *ctx)
{
    Send(SUBSCRIBE, partner, transactionNo, ctx);
}

void ARP_COR_PUB_SendSeqErrNotifyMsg(const ARP_PARTNER_ITEM &partner, uint32_t transactionNo, ARP_COMP_CB *ctx)
{
    Send(SEQUENCE_ERROR, partner, transactionNo, ctx);
}

void ARP_COR_PUB_ProcUpdateTnlMsg(WireReader block, ARP_COMP_CB *ctx)
{
    // Items of other types are passed over, so they do not keep the ones behind them from being
    // read.
    for (WireItems items(block.From(ARP_TNL_HEAD_LENGTH)); items.Next();) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_COR_PUB_ProcUpdateTnlMsg %u", items.type);
        if (items.type == TUNNEL_UPDATE || items.type == TUNNEL_DELETE) {
            ARP_Vxlan_UpdateTnlTable(items.type, items.value, ctx);
        } else if (items.type == VNI_UPDATE || items.type == VNI_DELETE) {
            ARP_Vxlan_UpdateTnlVniTable(items.type, items.value, ctx);
        }
    }
}

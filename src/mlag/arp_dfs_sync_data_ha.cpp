#include "mlag/arp_dfs_sync_data_ha.h"

#include <algorithm>

#include "backup/arp_bas_ha.h"
#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "mlag/arp_bas_dfs_ha.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t LONGEST_MESSAGE = 24'640;
constexpr size_t MESSAGE_HEAD = 16, ITEM_HEAD = 4;
constexpr size_t IP_LENGTH = 8, MAC_LENGTH = 8, STATUS_LENGTH = 4;
constexpr size_t SHORTEST = ITEM_HEAD + ARP_DFS_PEER_KEY_LENGTH;

/// A peer interface of which the standby must hear.
struct ARP_DFS_SYNCDATA_HA_NODE {
    DUX_RBT_NODE node;
    ARP_DFS_PEER_VIF_KEY key;
    uint16_t parts;  // ARP_DFS_PEER_PART
};

uint32_t ARP_DFS_SYNCDATA_HA_IfKeyCmp(const ARP_DFS_SYNCDATA_HA_NODE &node, const ARP_DFS_PEER_VIF_KEY &key)
{
    return ARP_RBT_CompareValue(node.key, key);
}

using PendingTree = ARP_RBT<&ARP_DFS_SYNCDATA_HA_NODE::node, ARP_DFS_SYNCDATA_HA_IfKeyCmp>;

/// The items of one interface. A part that is gone tells its key alone.
class Items {
public:
    Items(const ARP_DFS_SYNCDATA_HA_NODE &pending, const ARP_DFS_PEER_VIF *vif) : pending_(pending), vif_(vif)
    {
        constexpr size_t REST = 2 * SHORTEST + MAC_LENGTH + STATUS_LENGTH;
        constexpr size_t MOST_IPS = (LONGEST_MESSAGE - MESSAGE_HEAD - SHORTEST - REST) / IP_LENGTH;
        ipCount_ = vif ? std::min<size_t>(vif->ips.count, MOST_IPS) : 0;
        hasMac_ = vif && !vif->mac.IsZero();
        hasStatus_ = vif && vif->status != 0;
    }

    size_t Length() const
    {
        return Length(ARP_DFS_PART_IP, ipCount_ * IP_LENGTH) + Length(ARP_DFS_PART_MAC, hasMac_ * MAC_LENGTH) +
               Length(ARP_DFS_PART_STATUS, hasStatus_ * STATUS_LENGTH);
    }

    void Write(WireWriter out) const
    {
        if (pending_.parts & ARP_DFS_PART_IP) {
            Begin(out, ARP_DFS_PART_IP, ipCount_ * IP_LENGTH);
            size_t left = ipCount_;
            for (auto *ip = left ? ARP_DFS_PEER_VIF_IP_TREE::First(vif_->ips) : nullptr; ip && left > 0; left--) {
                out.U32(ip->key.ipAddr).U8(ip->key.maskLength).U8(static_cast<uint8_t>(ip->key.ipType)).Zeros(2);
                ip = ARP_DFS_PEER_VIF_IP_TREE::Next(vif_->ips, *ip);
            }
        }
        if (pending_.parts & ARP_DFS_PART_MAC) {
            Begin(out, ARP_DFS_PART_MAC, hasMac_ * MAC_LENGTH);
            if (hasMac_) {
                out.Mac(vif_->mac).Zeros(2);
            }
        }
        if (pending_.parts & ARP_DFS_PART_STATUS) {
            Begin(out, ARP_DFS_PART_STATUS, hasStatus_ * STATUS_LENGTH);
            if (hasStatus_) {
                out.U16(vif_->status).Zeros(2);
            }
        }
    }

private:
    size_t Length(uint16_t part, size_t rest) const
    {
        return pending_.parts & part ? SHORTEST + rest : 0;
    }

    void Begin(WireWriter &out, uint16_t part, size_t rest) const
    {
        const ARP_DFS_PEER_VIF_KEY &key = pending_.key;
        out.U16(part).U16(static_cast<uint16_t>(ARP_DFS_PEER_KEY_LENGTH + rest));
        out.U32(key.vrId).U8(key.ifType).Zeros(3).U32(key.ifId);
    }

    const ARP_DFS_SYNCDATA_HA_NODE &pending_;
    const ARP_DFS_PEER_VIF *vif_;
    size_t ipCount_;
    bool hasMac_, hasStatus_;
};

/// Notes what the primary told of a part, in the large black box alone.
void Note(uint16_t part, WireReader value, ARP_COMP_CB *ctx)
{
    if (ctx->blackBox->BlackBoxMode != ARP_BB_BIG) {
        return;
    }
    const ARP_DFS_PEER_VIF_KEY key = ARP_DFS_GetPeerVifKeyByIfKey(value);
    WireReader rest = value.From(ARP_DFS_PEER_KEY_LENGTH);
    if (rest.Length() == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP DFS HA] rcv del %s, vrId=%u, ifId=%u, ifType=%u",
                           part == ARP_DFS_PART_IP    ? "all ip"
                           : part == ARP_DFS_PART_MAC ? "mac"
                                                      : "status",
                           key.vrId, key.ifId, key.ifType);
    } else if (part == ARP_DFS_PART_MAC) {
        const ARP_MAC mac = rest.Mac(0);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "[ARP DFS HA] rcv sync data, vr=%u, ifId=%u, ifType=%u, mac=" ARP_MAC_FORMAT, key.vrId,
                           key.ifId, key.ifType, ARP_MAC_BYTES(mac));
    } else if (part == ARP_DFS_PART_STATUS) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP DFS HA] rcv sync data, vr=%u, ifId=%u, ifType=%u, ifStatus=%u",
                           key.vrId, key.ifId, key.ifType, rest.U16(0));
    } else {
        for (size_t at = 0; at + IP_LENGTH <= rest.Length(); at += IP_LENGTH) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                               "[ARP DFS HA] rcv sync peer if ip, vrId=%u, ifId=%u, ifType=%u, ip=%s, ipType=%u, "
                               "mask=%u",
                               key.vrId, key.ifId, key.ifType, ARP_IpText(rest.U32(at)).text, rest.U8(at + 5),
                               rest.U8(at + 4));
        }
    }
}

}  // namespace

void ARP_DFS_SYNCDATA_HA_RealBackup(const ARP_DFS_PEER_VIF_KEY &key, uint16_t parts, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_CanBackup(ctx)) {
        return;
    }
    DUX_RBT_TREE &tree = ctx->dfsBackup->peerVifs;
    if (auto *pending = ARP_RBT_FindOrNew<PendingTree, &ARP_DFS_SYNCDATA_HA_NODE::key>(tree, key, ARP_MEM_DFS, ctx)) {
        pending->parts |= parts;
    } else {
        ARP_HA_NoteLostChange(ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP DFS HA] create backup entry failed, vrId=%u, ifId=%u, ifType=%u",
                           key.vrId, key.ifId, key.ifType);
    }
}

bool ARP_DFS_SYNCDATA_HA_SendRealUpdate(ARP_COMP_CB *ctx)
{
    DUX_RBT_TREE &tree = ctx->dfsBackup->peerVifs;
    ARP_HA_Records records({ARP_HA_TYPE_SYNC_DATA, 0, LONGEST_MESSAGE}, ctx);
    while (ARP_DFS_SYNCDATA_HA_NODE *pending = PendingTree::First(tree)) {
        // A VR that is gone takes its interfaces along on the standby too.
        if (const ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(pending->key.vrId, ctx)) {
            const Items items(*pending, ARP_DFS_PEER_VIF_TREE::Find(dfs->pair.peerVifs, pending->key));
            ARP_Debug_ProcessVrText(nullptr, pending->key.vrId, 0, "DFS_SYNCDATA_HA", ctx,
                                    "ARP encap current if, vrId=%u, ifId=%u, ifType=%u, backupType=%u",
                                    pending->key.vrId, pending->key.ifId, pending->key.ifType, pending->parts);
            uint8_t *place = records.Add(items.Length());
            if (!place) {
                if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
                    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP DFS HA] send sync data, flowcontrl");
                }
                break;
            }
            items.Write(WireWriter(place, items.Length()));
        }
        PendingTree::Remove(tree, *pending);
        ARP_Free(pending);
    }
    if (records.Send() != 0) {
        ARP_HA_NoteLostChange(ctx);
    }
    return tree.count == 0;
}

bool ARP_DFS_SYNCDATA_HA_SendBatchUpdate(ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (const ARP_DFS_PEER_VIF &vif : ARP_RBT_Each<&ARP_DFS_PEER_VIF::node>(vr.dfs.pair.peerVifs)) {
            ARP_DFS_SYNCDATA_HA_RealBackup(vif.key, ARP_DFS_PART_ALL, ctx);
        }
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "DFS sync data batch update");
    return ARP_DFS_SYNCDATA_HA_SendRealUpdate(ctx);
}

void ARP_DFS_SYNCDATA_HA_Exit(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<PendingTree>(ctx->dfsBackup->peerVifs);
}

void ARP_DFS_SYNCDATA_HA_ProcSyncDataBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    constexpr size_t FIRST = 4;
    WireItems items(body.From(FIRST));
    size_t left = body.Length() - std::min(FIRST, body.Length());
    while (left >= SHORTEST && items.Next()) {
        left -= ITEM_HEAD + items.value.Length();
        if (items.value.Length() < ARP_DFS_PEER_KEY_LENGTH) {
            continue;
        }
        const uint32_t vrId = items.value.U32(0);
        ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx);
        if (!dfs) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP DFS HA] rcv peer backup info, dfsCb isn't exist, vr=%u", vrId);
            return;
        }
        Note(items.type, items.value, ctx);
        ARP_DFS_ProcPeerVifPart(dfs, static_cast<ARP_DFS_PEER_PART>(items.type), items.value, ctx);
        if (ARP_DFS_PEER_VIF *vif =
                ARP_DFS_PEER_VIF_TREE::Find(dfs->pair.peerVifs, ARP_DFS_GetPeerVifKeyByIfKey(items.value))) {
            vif->toldBy = ctx->backup->heard.last;
        }
    }
    if (left >= ITEM_HEAD && left < SHORTEST) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP DFS HA] rcv peer backup info, err len=%zu", left);
    }
}

void ARP_DFS_SYNCDATA_HA_DropGone(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        const auto keyOf = [](const ARP_DFS_PEER_VIF &vif) { return vif.key; };
        ARP_DFS_PEER_VIF_TREE::Walk(vr.dfs.pair.peerVifs, keyOf, [&](ARP_DFS_PEER_VIF &vif) {
            if (ctx->backup->heard.IsGone(vif.toldBy)) {
                ARP_DFS_PeerVifDelete(&vr.dfs, &vif, ctx);
            }
        });
    }
}

#include "mlag/arp_bas_dfs_ha.h"

#include "backup/arp_bas_ha.h"
#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_dfs_sync_data_ha.h"
#include "mlag/link_failover.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr size_t CHANNEL_LENGTH = 48, MLAG_LENGTH = 40;
constexpr uint32_t MOST_RECORDS = 150;  // in one message

/// A record that waits to be sent, as it will be.
struct Pending {
    DUX_RBT_NODE node;
    uint64_t key;
    uint8_t record[CHANNEL_LENGTH];
};

uint32_t CompareKey(const Pending &pending, const uint64_t &key)
{
    return ARP_RBT_CompareValue(pending.key, key);
}

using PendingTree = ARP_RBT<&Pending::node, CompareKey>;

uint64_t KeyOf(uint32_t first, uint32_t second)
{
    return uint64_t{first} << 32 | second;
}

/// Keeps a record for the next message, in place of an older one under the same key. Without memory it leaves at once.
template <size_t Length>
void Keep(DUX_RBT_TREE &tree, uint64_t key, uint16_t type, const uint8_t (&record)[Length], ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    Pending *pending = PendingTree::FindOrAdd(tree, key, [&] {
        auto *created = ARP_New<Pending>(ARP_MEM_DFS, ctx);
        if (created) {
            created->key = key;
        }
        return created;
    });
    if (pending) {
        std::memcpy(pending->record, record, Length);
        return;
    }
    ARP_HA_Records message(ARP_HA_Records::Kind::Single(type, Length), ctx);
    if (uint8_t *place = message.Add(Length)) {
        std::memcpy(place, record, Length);
    }
    message.SendChange();
}

/// Sends what waits, as far as messages are to be had. False: something still waits.
bool Send(DUX_RBT_TREE &tree, uint16_t type, size_t recordLength, ARP_COMP_CB *ctx)
{
    const auto longest = static_cast<uint32_t>(16 + MOST_RECORDS * recordLength);
    ARP_HA_Records records({type, 0, longest}, ctx);
    while (Pending *pending = PendingTree::First(tree)) {
        uint8_t *place = records.Add(recordLength);
        if (!place) {
            break;
        }
        std::memcpy(place, pending->record, recordLength);
        PendingTree::Remove(tree, *pending);
        ARP_Free(pending);
    }
    if (records.Send() != 0) {
        ARP_HA_NoteLostChange(ctx);
    }
    return tree.count == 0;
}

void NoteChannel(const ARP_DFS_CB &dfs, uint8_t operation, ARP_COMP_CB *ctx)
{
    uint8_t record[CHANNEL_LENGTH] = {};
    HostWriter(record, sizeof record)
        .Zeros(4)
        .U32(dfs.DfsPid)
        .U32(dfs.VrIndex)
        .U32(dfs.pair.GroupId)
        .U16(dfs.pair.Status)
        .U16(dfs.pair.TunnelMtu)
        .U32(dfs.pair.PeerLinkIfIndex)
        .U32(dfs.pair.PeerLinkID)
        .U8(dfs.pair.PeerLinkState)
        .U8(operation);
    Keep(ctx->dfsBackup->channels, dfs.VrIndex, ARP_HA_TYPE_DFS, record, ctx);
    ARP_Debug_ProcessVrText(nullptr, dfs.VrIndex, 0, "DFS_DfsRealUpdate", ctx,
                            "Dfs ha build data:vr:%u pId:%u gId:%u status:%u Mtu:%u peerLink(id:%u if:%u, state:%u) "
                            "op:%u",
                            dfs.VrIndex, dfs.DfsPid, dfs.pair.GroupId, dfs.pair.Status, dfs.pair.TunnelMtu,
                            dfs.pair.PeerLinkID, dfs.pair.PeerLinkIfIndex, dfs.pair.PeerLinkState, operation);
}

void NoteMlag(const ARP_MLAG_ENTRY &entry, uint8_t operation, ARP_COMP_CB *ctx)
{
    uint8_t record[MLAG_LENGTH] = {};
    HostWriter(record, sizeof record)
        .Zeros(4)
        .U32(entry.DfsPid)
        .U32(entry.VrIndex)
        .U32(entry.MlagId)
        .U32(entry.IfIndex)
        .U8(entry.LocalLinkState)
        .U8(entry.PeerLinkState)
        .U8(operation);
    Keep(ctx->dfsBackup->mlags, KeyOf(entry.MlagId, entry.VrIndex), ARP_HA_TYPE_MLAG, record, ctx);
    ARP_Debug_ProcessVrText(nullptr, entry.VrIndex, 0, "DFS_MlagRealUpdate", ctx,
                            "Mlag ha build data:vr:%u mlagId:%u if:%u locState:%u peerState:%u op:%u", entry.VrIndex,
                            entry.MlagId, entry.IfIndex, entry.LocalLinkState, entry.PeerLinkState, operation);
}

bool SendChannels(ARP_COMP_CB *ctx)
{
    return Send(ctx->dfsBackup->channels, ARP_HA_TYPE_DFS, CHANNEL_LENGTH, ctx);
}

bool SendMlags(ARP_COMP_CB *ctx)
{
    return Send(ctx->dfsBackup->mlags, ARP_HA_TYPE_MLAG, MLAG_LENGTH, ctx);
}

void ARP_DFS_Ha_SendRealUpdateTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    if (ARP_HA_CanBackup(ctx)) {
        SendChannels(ctx);  // that found no message at once
        SendMlags(ctx);
        ARP_DFS_SYNCDATA_HA_SendRealUpdate(ctx);
    }
}

/// Hands every record of a message to `apply`; the body begins with the type and length of all.
template <class Apply>
void ForRecords(WireReader body, size_t length, Apply apply)
{
    constexpr size_t FIRST = 4;
    for (size_t at = FIRST; at + length <= body.Length(); at += length) {
        if (!apply(HostReader(body.Data() + at, length))) {
            return;
        }
    }
}

}  // namespace

uint32_t ARP_DFS_Ha_Init(ARP_COMP_CB *ctx)
{
    *ctx->dfsBackup = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_DFS_Ha_Exit(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<PendingTree>(ctx->dfsBackup->channels);
    ARP_RBT_FreeAll<PendingTree>(ctx->dfsBackup->mlags);
    ARP_DFS_SYNCDATA_HA_Exit(ctx);
    return ARP_RESULT_OK;
}

void ARP_DFS_Ha_NotifyDfsState(const ARP_DFS_CB *dfs, uint8_t operation, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_CanBackup(ctx)) {
        return;
    }
    NoteChannel(*dfs, operation, ctx);
    SendChannels(ctx);
}

void ARP_DFS_Mlag_Ha_Notify(const ARP_MLAG_ENTRY *entry, uint8_t operation, ARP_COMP_CB *ctx)
{
    if (ARP_HA_CanBackup(ctx)) {
        NoteMlag(*entry, operation, ctx);
    }
}

void ARP_DFS_Mlag_Ha_DeleteEntry(uint32_t mlagId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    DUX_RBT_TREE &tree = ctx->dfsBackup->mlags;
    if (Pending *pending = PendingTree::Find(tree, KeyOf(mlagId, vrId))) {
        PendingTree::Remove(tree, *pending);
        ARP_Free(pending);
    }
}

void ARP_DFS_Ha_StartTimer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    if (!dfs->SendTimer) {
        ARP_TIMER_PUB_SetTimer(1, ARP_DFS_Ha_SendRealUpdateTimeout, 0, 0, ARP_TIMER_PERIODIC, &dfs->SendTimer, ctx);
    }
}

bool ARP_DFS_Ha_SendBatchUpdate(ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        NoteChannel(vr.dfs, ARP_DFS_HA_UPDATE, ctx);
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Dfs batch update");
    return SendChannels(ctx);
}

bool ARP_DFS_Mlag_Ha_SendBatchUpdate(ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (const ARP_MLAG_ENTRY &entry : ARP_RBT_Each<&ARP_MLAG_ENTRY::node>(vr.dfs.pair.MlagTree)) {
            NoteMlag(entry, ARP_DFS_HA_UPDATE, ctx);
        }
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Mlag batch update");
    return SendMlags(ctx);
}

void ARP_DFS_HA_ProcDFSBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ForRecords(body, CHANNEL_LENGTH, [ctx](HostReader record) {
        const uint32_t vrId = record.U32(8);
        ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
        if (!vr) {
            return false;
        }
        ARP_DFS_CB &dfs = vr->dfs;
        dfs.DfsPid = record.U32(4);
        dfs.VrIndex = vrId;
        dfs.pair.GroupId = record.U32(12);
        dfs.pair.Status = record.U16(16);
        dfs.pair.TunnelMtu = record.U16(18);
        dfs.pair.PeerLinkIfIndex = record.U32(20);
        dfs.pair.PeerLinkID = record.U32(24);
        dfs.pair.PeerLinkState = record.U8(28);
        ARP_Debug_ProcessVrText(nullptr, vrId, 0, "DFS_ProcDFSBackUpMsg", ctx,
                                "Dfs ha rcv:vr:%u pId:%u gId:%u status:%u Mtu:%u peerLink(id:%u if:%u, state:%u)", vrId,
                                dfs.DfsPid, dfs.pair.GroupId, dfs.pair.Status, dfs.pair.TunnelMtu, dfs.pair.PeerLinkID,
                                dfs.pair.PeerLinkIfIndex, dfs.pair.PeerLinkState);
        return true;
    });
}

void ARP_DFS_HA_ProcMlagBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ForRecords(body, MLAG_LENGTH, [ctx](HostReader record) {
        const uint32_t dfsPid = record.U32(4), vrId = record.U32(8), mlagId = record.U32(12), ifIndex = record.U32(16);
        const uint8_t local = record.U8(20), peer = record.U8(21), operation = record.U8(22);
        ARP_Debug_ProcessVrText(nullptr, vrId, 0, "DFS_ProcMlagBackUpMsg", ctx,
                                "Mlag ha rev:vr:%u mlagId:%u if:%u locState:%u peerState:%u op:%u", vrId, mlagId,
                                ifIndex, local, peer, operation);
        ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
        if (!vr) {
            return false;
        }
        if (vr->dfs.DfsPid == 0) {
            vr->dfs.DfsPid = dfsPid;
        }
        if (operation == ARP_DFS_HA_DELETE) {
            ARP_DFS_Mlag_DeleteEntry(&vr->dfs, mlagId, ctx);
        } else if (ARP_MLAG_ENTRY *entry = ARP_DFS_Mlag_SearchOrCreateEntry(&vr->dfs, mlagId, ctx)) {
            entry->DfsPid = dfsPid;
            entry->VrIndex = vrId;
            entry->LocalLinkState = local;
            entry->PeerLinkState = peer;
            entry->toldBy = ctx->backup->heard.last;
            ARP_DFS_Mlag_SetIf(&vr->dfs, entry, ifIndex, ctx);
        }
        return true;
    });
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        ARP_MLAG_NumberEntries(&vr.dfs, ctx);
    }
}

void ARP_DFS_Mlag_Ha_DropGone(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        const auto keyOf = [](const ARP_MLAG_ENTRY &entry) { return entry.MlagId; };
        ARP_MLAG_TREE::Walk(vr.dfs.pair.MlagTree, keyOf, [&](const ARP_MLAG_ENTRY &entry) {
            if (ctx->backup->heard.IsGone(entry.toldBy)) {
                ARP_DFS_Mlag_DeleteEntry(&vr.dfs, entry.MlagId, ctx);
            }
        });
    }
}

#include "mlag/arp_bas_dfs_buffer.h"

#include <algorithm>
#include <optional>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_common.h"
#include "frame/cpu.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_bas_dfs_msg_send.h"
#include "mlag/arp_dfs_tbl_vxlan.h"
#include "mlag/repeated_push.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "table/entry_timers.h"

namespace {

constexpr size_t ADD_LENGTH = ARP_DFS_ADD_LENGTH, DELETE_LENGTH = 32;
constexpr uint32_t TICKS = 10;  // in a second

#define WriteDebug(entry, ifnet, ctx, ...) \
    ARP_Debug_ProcessText(ifnet, (entry)->key.IpAddr, "DFS_WriteTbl", ctx, __VA_ARGS__)

// ---- which changes the M-LAG peer must know

/// While the table is pushed anew, hosts that may be gone stay out; else what the M-LAG peer itself told.
bool ARP_DFS_CheckSyncScene(const ARP_DFS_CB *dfs, const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType == ARP_TBL_TYPE_IF && !ARP_IFNET_IsUp(ifnet, ctx)) {
        return false;
    }
    return dfs->buffer.syncType & ARP_DFS_SYNC_SCENES ? entry->AskTimes == 0 && entry->DelFlag != 1
                                                      : !(entry->Source & ARP_TBL_SOURCE_PEER);
}

bool ARP_DFS_BUBBER_BackupConditonCheck(const ARP_DFS_CB *dfs, const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry,
                                        bool isDeletion, ARP_COMP_CB *ctx)
{
    const uint8_t type = entry->key.ArpType;
    if (!ARP_DFS_CheckDfsSupportIfType(ifnet) || (type != ARP_TBL_TYPE_DYNAMIC && type != ARP_TBL_TYPE_IF) ||
        ARP_ENTRY_IsIncomplete(entry) || (type == ARP_TBL_TYPE_IF && entry->MacAddr.IsZero()) ||
        !ARP_DFS_VxlanTblNeedBackup(entry, ctx)) {
        return false;
    }
    if (isDeletion) {
        return true;
    }
    const bool isFromPeerLink = ARP_DFS_IsPeerLink(dfs, entry->WorkIfIndex) ||
                                (ifnet->IfPhyType == ARP_IF_VBDIF && ARP_DFS_IsPeerLink(dfs, entry->uiWorkMainIfIndex));
    return !isFromPeerLink && ARP_DFS_CheckSyncScene(dfs, ifnet, entry, ctx);
}

// ---- what it is told

struct MlagIds {
    uint32_t port, current, previous;
};

/// The port behind which the host sits, its M-LAG, and the one behind which it sat before; 0 for none.
MlagIds ARP_DFS_BUFFER_GetOldAndNewMLagId(const ARP_DFS_CB *dfs, const ARP_TBL_ENTRY *entry, uint32_t previousPort,
                                          ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType == ARP_TBL_TYPE_IF || (entry->BridgeType != 0 && entry->BridgeType != ARP_LINK_KIND_BD)) {
        return {};
    }
    const bool isDomain = entry->BridgeType == ARP_LINK_KIND_BD;
    const uint32_t port = isDomain ? entry->uiWorkMainIfIndex : entry->WorkIfIndex;
    const uint32_t current = ARP_DFS_GetMlagIdByMlagIfindex(dfs, port);
    if (previousPort == entry->WorkIfIndex) {
        return {port, current, current};
    }
    if (isDomain && previousPort != 0) {
        const ARP_IFNET *previous = ARP_IFNET_GetIfByIfIndex(previousPort, ctx);
        previousPort = previous ? previous->MainIfIndex : 0;
    }
    return {port, current, ARP_DFS_GetMlagIdByMlagIfindex(dfs, previousPort)};
}

/// Why the record is sent, when one that waits already is written anew.
uint8_t MergeScenes(uint8_t waiting, uint8_t now)
{
    if (!(waiting & ARP_DFS_SYNC_SCENES) || !(now & ARP_DFS_SYNC_SCENES)) {
        return 0;  // a change of now is fresher than any push
    }
    return (waiting | now) & ARP_DFS_SYNC_PUSH ? uint8_t{ARP_DFS_SYNC_PUSH} : now;
}

uint8_t ARP_DFS_BUFFER_UpdateSyncType(uint8_t scenes, const ARP_TBL_ENTRY *entry, bool isDeletion)
{
    const bool isFromPeer = entry->Source & ARP_TBL_SOURCE_PEER;
    const bool isShortExpired =
        (entry->TblControlFlag & ARP_TBL_CONTROL_SHORT) && entry->reason == ARP_TBL_REASON_EXPIRE && !isFromPeer;
    const bool isExpired = isDeletion && (entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_UPDATE || isShortExpired);
    return static_cast<uint8_t>((scenes & ARP_DFS_SYNC_SCENES) | (isExpired ? ARP_DFS_SYNC_EXPIRED : 0) |
                                (isFromPeer ? ARP_DFS_SYNC_FROM_PEER : 0));
}

/// In a bridge domain the devices may know each other's VNI alone.
uint32_t BdIdOf(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool isVni = entry->BridgeType == ARP_LINK_KIND_BD && ctx->spec->syncInVniMode == 1;
    return isVni ? ARP_BD_GetVniIdByBd(entry->key.VrIndex, entry->BridgeID, ctx) : entry->BridgeID;
}

void ARP_DFS_BUFFER_BuildDataByTbl(ARP_DFS_BUFFER_NODE *node, const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry,
                                   ARP_COMP_CB *ctx)
{
    const bool isOwnInVlan = entry->key.ArpType == ARP_TBL_TYPE_IF && entry->BridgeType == 0;
    node->CeVid = entry->CeVid;
    node->PeVid = isOwnInVlan ? static_cast<uint16_t>(ifnet->IfVlanID) : entry->PeVid;
    node->BdId = BdIdOf(entry, ctx);
    node->mac = entry->MacAddr;
    node->BdType = entry->BridgeType;
    node->TblType = entry->key.ArpType;
    ARP_DFS_BuildBufferTnlInfo(&node->tunnel, entry);
}

/// Puts a change at the end of one of the two lists.
void MoveTo(ARP_DFS_CB *dfs, ARP_DFS_BUFFER_NODE *node, bool isWaiting)
{
    ARP_LIST_Remove(node->isWaiting ? dfs->buffer.WaitAckList : dfs->buffer.SendList, node->link);
    ARP_LIST_Add(isWaiting ? dfs->buffer.WaitAckList : dfs->buffer.SendList, node->link);
    node->isWaiting = isWaiting;
}

/// The change of an entry that waits already goes to the end of the queue when it was sent; a new one is made.
ARP_DFS_BUFFER_NODE *ARP_DFS_BUFFER_PorcAddOrUpd(ARP_DFS_CB *dfs, const ARP_DFS_BUFFER_KEY &key, ARP_COMP_CB *ctx)
{
    bool isNew = false;
    ARP_DFS_BUFFER_NODE *node = ARP_DFS_BUFFER_TREE::FindOrAdd(dfs->buffer.Tree, key, [&] {
        auto *created = ARP_New<ARP_DFS_BUFFER_NODE>(ARP_MEM_DFS, ctx);
        if (created) {
            created->key = key;
            isNew = true;
        }
        return created;
    });
    if (!node) {
        return nullptr;
    }
    node->SyncType = isNew ? dfs->buffer.syncType : MergeScenes(node->SyncType, dfs->buffer.syncType);
    if (isNew || node->isWaiting) {
        MoveTo(dfs, node, false);
    }
    node->SendCnt = 0;
    return node;
}

void ARP_DFS_BUFFER_DelNode(ARP_DFS_CB *dfs, ARP_DFS_BUFFER_NODE *node)
{
    ARP_LIST_Remove(node->isWaiting ? dfs->buffer.WaitAckList : dfs->buffer.SendList, node->link);
    ARP_DFS_BUFFER_TREE::Remove(dfs->buffer.Tree, *node);
    ARP_Free(node);
}

template <class Test>
void DropWithdrawals(ARP_DFS_CB *dfs, Test test)
{
    for (ARP_LIST *list : {&dfs->buffer.SendList, &dfs->buffer.WaitAckList}) {
        for (ARP_DFS_BUFFER_NODE &node : ARP_LIST_Each<&ARP_DFS_BUFFER_NODE::link>(*list)) {
            if (node.OpType == ARP_DFS_OP_DELETE && test(node)) {
                ARP_DFS_BUFFER_DelNode(dfs, &node);
            }
        }
    }
}

/// An M-LAG peer that never answers leaves more withdrawals than its table has entries. Those of hosts behind M-LAGs
/// make room for a batch of each M-LAG: the hosts that it doesn't name are asked for by the M-LAG peer. Nothing makes
/// up for the others, so they go only when they are too many themselves; their hosts end there by themselves.
void ForgetWithdrawals(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    DropWithdrawals(dfs, [](const ARP_DFS_BUFFER_NODE &node) { return node.MlagId != 0; });
    if (dfs->buffer.Tree.count / 3 > ctx->table->maxDynamic / 2) {
        DropWithdrawals(dfs, [](const ARP_DFS_BUFFER_NODE &) { return true; });
    }
    ARP_DFS_Mlag_BeginBatches(dfs);
}

// ---- sending

/// How many records may leave in this tick. Both devices have to work on them.
uint32_t ARP_DFS_BUFFER_GetSendRate(const ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr uint8_t RAISED = 1, HIGH = 2;
    const uint8_t load = std::max(ctx->cpu->Leverl, dfs->pair.PeerCpuLevel);
    const uint32_t rate = ARP_DFS_GetBackupRateLimit(dfs, ctx) / (load == RAISED ? 2 : load == HIGH ? 4 : 1);
    const bool isNewSecond = dfs->buffer.TimerCnt % TICKS == 0;
    if (rate == 0) {
        return isNewSecond;
    }
    return rate / TICKS + (isNewSecond ? rate % TICKS : 0);
}

/// Changes that the M-LAG peer did not acknowledge in time are sent again. The first and the last of those that had
/// left together are logged.
void ARP_DFS_BUFFER_UpdWaitAck(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SHORTEST = 2, LONGEST = 60;
    const ARP_DFS_BUFFER_NODE *first = nullptr, *last = nullptr;
    const auto log = [&] {
        if (first && ARP_DFS_SyncTimeoutDiagLogProc(dfs, first, last, ctx)) {
            first = last = nullptr;
        }
    };
    for (ARP_DFS_BUFFER_NODE &node : ARP_LIST_Each<&ARP_DFS_BUFFER_NODE::link>(dfs->buffer.WaitAckList)) {
        const uint32_t allowed = std::clamp(2u * node.SendCnt, SHORTEST, LONGEST);
        if (!ARP_COMMON_TimeCmp(node.SendSecond, dfs->SecNow, allowed)) {
            continue;
        }
        MoveTo(dfs, &node, false);
        if (first && (first->SendSecond != node.SendSecond || first->SendMilliSec != node.SendMilliSec)) {
            log();
        }
        first = first ? first : &node;
        last = &node;
    }
    log();
}

size_t ARP_DFS_BUFFER_GetEncapTlvLen(const ARP_DFS_BUFFER_NODE &node)
{
    return node.OpType == ARP_DFS_OP_DELETE ? DELETE_LENGTH : ADD_LENGTH + ARP_DFS_GetBufferExtLen(node.tunnel.type);
}

uint8_t ARP_DFS_EncodeSyncType(const ARP_DFS_BUFFER_NODE &node)
{
    const uint8_t sync = node.SyncType;
    const bool isOwn = node.TblType == ARP_TBL_TYPE_IF;
    uint8_t type = node.TblType;
    if (node.OpType == ARP_DFS_OP_DELETE) {
        return type | (sync & ARP_DFS_SYNC_EXPIRED && !isOwn ? ARP_DFS_TYPE_EXPIRED : 0);
    }
    type |= sync & ARP_DFS_SYNC_PERIODIC ? ARP_DFS_TYPE_PERIODIC : 0;
    type |= sync & ARP_DFS_SYNC_PUSH && !isOwn ? ARP_DFS_TYPE_PUSH : 0;
    type |= sync & ARP_DFS_SYNC_ACTION ? ARP_DFS_TYPE_ACTION : 0;
    type |= sync & ARP_DFS_SYNC_FROM_PEER ? ARP_DFS_TYPE_FROM_PEER : 0;
    return type;
}

void Write(WireWriter &out, const ARP_DFS_BUFFER_NODE &node)
{
    const bool isAdd = node.OpType == ARP_DFS_OP_ADD;
    out.U16(isAdd ? ARP_DFS_DATA_ADD : ARP_DFS_DATA_DELETE);
    out.U16(static_cast<uint16_t>(ARP_DFS_BUFFER_GetEncapTlvLen(node)));
    out.U32(node.MlagId).U32(node.DfsGroupId).U32(node.key.IfIndex).U32(node.key.IpAddr);
    out.U16(node.CeVid).U16(node.PeVid).U32(node.BdId);
    if (isAdd) {
        out.Mac(node.mac);
    }
    out.U8(ARP_DFS_EncodeSyncType(node)).U8(node.BdType);
    if (isAdd) {
        ARP_DFS_BuildArpTnlInfo(out, node.tunnel);
    } else {
        out.Zeros(2);
    }
}

/// A message for the M-LAG peer that fills up with records.
struct DataMessage {
    ARP_DFS_CB *dfs;
    ARP_COMP_CB *ctx;
    std::optional<ARP_OutMessage> message = {};
    size_t length = ARP_DFS_DATA_HEAD;
    uint32_t records = 0, tunnelRecords = 0;

    /// Writes a record; false when there is no message for it.
    bool Add(const ARP_DFS_BUFFER_NODE &node)
    {
        const size_t longest = ARP_DFS_GetMaxMsgLen(dfs), needed = ARP_DFS_BUFFER_GetEncapTlvLen(node);
        if (records != 0 && length + needed > longest) {
            Send();
        }
        if (length + needed > longest) {
            return false;
        }
        if (!message) {
            message.emplace(ARP_DFS_FlowCtrlMalloc(dfs, static_cast<uint32_t>(longest), ctx));
        }
        if (!*message) {
            return false;
        }
        WireWriter out = message->Write();
        Write(out.At(length), node);
        length = out.Length();
        records++;
        tunnelRecords += node.OpType == ARP_DFS_OP_ADD && node.tunnel.type != 0;
        return true;
    }

    void Send()
    {
        if (records == 0) {
            return;
        }
        const uint32_t number = dfs->channel.CurTransNum;
        const uint32_t result = ARP_DFS_SendData(dfs, *message, length, ctx);
        if (result == 0) {
            dfs->buffer.SendSyncTblCnt += records;
            dfs->buffer.SendTnlAddTblCnt += tunnelRecords;
        } else {
            dfs->buffer.SendSyncTblFailCnt += records;
        }
        ARP_Debug_ProcessVrText(nullptr, dfs->VrIndex, 0, "DFS_SendBackupData", ctx,
                                "Send backup data to dfs. Trans:%u Result:%u num:%u, tnlNum:%u", number, result,
                                records, tunnelRecords);
        message.reset();
        length = ARP_DFS_DATA_HEAD;
        records = tunnelRecords = 0;
    }
};

void ARP_DFS_BUFFER_SendBackupData(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    DataMessage message{dfs, ctx};
    for (uint32_t left = ARP_DFS_BUFFER_GetSendRate(dfs, ctx); left > 0; left--) {
        ARP_DFS_BUFFER_NODE *node = ARP_LIST_First<&ARP_DFS_BUFFER_NODE::link>(dfs->buffer.SendList);
        if (node && node->OpType == ARP_DFS_OP_ADD) {
            node->MlagId = ARP_DFS_GetMlagIdByMlagIfindex(dfs, node->port);  // it may have another number by now
        }
        if (!node || !message.Add(*node)) {
            break;
        }
        MoveTo(dfs, node, true);
        node->TransNum = dfs->channel.CurTransNum;
        node->SendSecond = dfs->SecNow;
        node->SendMilliSec = dfs->MilliSecNow;
        node->SendCnt++;
        ARP_Debug_ProcessVrText(nullptr, dfs->VrIndex, node->key.IpAddr, "DFS_SendBackupData", ctx,
                                "Build Trans:%u mLagId:%u opType:%u if:%u ip:0x%x type:%u peVid:%u ceVid:%u bdType:%u "
                                "bdId:%u.",
                                node->TransNum, node->MlagId, node->OpType, node->key.IfIndex, node->key.IpAddr,
                                node->TblType, node->PeVid, node->CeVid, node->BdType, node->BdId);
        const ARP_DFS_TUNNEL &tunnel = node->tunnel;
        if (tunnel.type != 0) {
            ARP_Debug_ProcessVrText(nullptr, dfs->VrIndex, node->key.IpAddr, "DFS_SendBackupData", ctx,
                                    "tnlType:%u TnlSip:%s TnlDip:%s.", tunnel.type,
                                    ARP_DFS_TunnelEnd(tunnel.type, tunnel.source).text,
                                    ARP_DFS_TunnelEnd(tunnel.type, tunnel.destination).text);
        }
    }
    message.Send();
}

}  // namespace

bool ARP_DFS_CheckDfsSupportIfType(const ARP_IFNET *ifnet)
{
    return ifnet->IfPhyType == ARP_IF_VLANIF || ifnet->IfPhyType == ARP_IF_VBDIF;
}

void ARP_DFS_BUFFER_WriteTbl(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, uint32_t previousPort,
                             uint32_t deleteFlag, ARP_COMP_CB *ctx)
{
    ARP_DFS_CB *dfs = ifnet && entry ? ARP_DFS_GetDfsCbByVrId(entry->key.VrIndex, ctx) : nullptr;
    if (!dfs || dfs->pair.Status != 1 || !ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    const bool isDeletion = deleteFlag == 1;
    if (isDeletion && dfs->buffer.Tree.count / 2 > ctx->table->maxDynamic) {
        ForgetWithdrawals(dfs, ctx);
    }
    WriteDebug(entry, ifnet, ctx, "dfsCb.syncType[%u], source[%u]", dfs->buffer.syncType, entry->Source);
    if (!ARP_DFS_BUBBER_BackupConditonCheck(dfs, ifnet, entry, isDeletion, ctx)) {
        WriteDebug(entry, ifnet, ctx, "doesn't need to backup, syncType:%u", dfs->buffer.syncType);
        return;
    }
    ARP_DFS_BUFFER_NODE *node = ARP_DFS_BUFFER_PorcAddOrUpd(dfs, {entry->IfIndex, entry->key.IpAddr}, ctx);
    if (!node) {
        return;
    }
    const MlagIds ids = ARP_DFS_BUFFER_GetOldAndNewMLagId(dfs, entry, previousPort, ctx);
    const bool hasLeft = ids.current == 0 && ids.previous != 0;  // the host is behind no M-LAG any more
    if (node->OpType == 0) {
        WriteDebug(entry, ifnet, ctx, "Add buffer mLag[%u-%u] workIf[%u-%u] syncType[%u]", ids.current, ids.previous,
                   entry->WorkIfIndex, previousPort, node->SyncType);
    } else {
        WriteDebug(entry, ifnet, ctx, "Upd buffer trans:%u mLag[%u-%u] workIf[%u-%u] oldOpType:%u syncType[%u]",
                   node->TransNum, ids.current, ids.previous, entry->WorkIfIndex, previousPort, node->OpType,
                   node->SyncType);
    }
    ARP_DFS_BUFFER_BuildDataByTbl(node, ifnet, entry, ctx);
    node->SyncType = ARP_DFS_BUFFER_UpdateSyncType(isDeletion ? 0 : node->SyncType, entry, isDeletion);
    node->DfsGroupId = dfs->pair.GroupId;
    node->OpType = isDeletion || hasLeft ? ARP_DFS_OP_DELETE : ARP_DFS_OP_ADD;
    node->MlagId = !isDeletion && hasLeft ? ids.previous : ids.current;
    node->port = ids.port;
    ARP_DFS_StartBackupTimer(dfs, ctx);
    WriteDebug(entry, ifnet, ctx,
               "New buf mLagId:%u opType:%u if:%u ip:0x%x type:%u peVid:%u ceVid:%u bdType:%u bdId:%u syncType:%u.",
               node->MlagId, node->OpType, node->key.IfIndex, node->key.IpAddr, node->TblType, node->PeVid, node->CeVid,
               node->BdType, node->BdId, node->SyncType);
    const ARP_DFS_TUNNEL &tunnel = node->tunnel;
    if (tunnel.type != 0) {
        WriteDebug(entry, ifnet, ctx, "tnlType:%u TnlSip:%s, TnlDip:%s.", tunnel.type,
                   ARP_DFS_TunnelEnd(tunnel.type, tunnel.source).text,
                   ARP_DFS_TunnelEnd(tunnel.type, tunnel.destination).text);
    }
}

void ARP_DFS_BUFFER_SendTimeout(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    if (dfs->pair.Status != 1) {
        ARP_DFS_BUFFER_ReleaseDfsBuffer(dfs);
    } else if (dfs->DfsPid != 0) {
        ARP_DFS_BUFFER_UpdWaitAck(dfs, ctx);
        ARP_DFS_BUFFER_SendBackupData(dfs, ctx);
    }
}

void ARP_DFS_BUFFER_ReleaseDfsBuffer(ARP_DFS_CB *dfs)
{
    while (ARP_DFS_BUFFER_NODE *node = ARP_DFS_BUFFER_TREE::First(dfs->buffer.Tree)) {
        ARP_DFS_BUFFER_DelNode(dfs, node);
    }
}

void ARP_DFS_BUFFER_DelTblByTransNum(ARP_DFS_CB *dfs, const ARP_DFS_BUFFER_KEY &key, uint32_t transNum)
{
    ARP_DFS_BUFFER_NODE *node = ARP_DFS_BUFFER_TREE::Find(dfs->buffer.Tree, key);
    if (node && node->SendCnt != 0 && node->TransNum == transNum) {
        ARP_DFS_BUFFER_DelNode(dfs, node);
    }
}

bool ARP_DFS_BUFFER_TakeBack(ARP_DFS_CB *dfs, const ARP_DFS_BUFFER_KEY &key, uint32_t mlagId)
{
    ARP_DFS_BUFFER_NODE *node = ARP_DFS_BUFFER_TREE::Find(dfs->buffer.Tree, key);
    const bool isOfHere = node && node->OpType == ARP_DFS_OP_ADD && node->tunnel.type == 0;
    if (!isOfHere || (mlagId != 0 && node->MlagId == mlagId)) {
        return false;
    }
    ARP_DFS_BUFFER_DelNode(dfs, node);
    return true;
}

uint32_t ARP_DFS_GetBackupRateLimit(const ARP_DFS_CB *dfs, const ARP_COMP_CB *ctx)
{
    const uint32_t asked = dfs->buffer.RateLimit != 0 ? dfs->buffer.RateLimit : ctx->spec->backupRatePaf;
    return std::min(asked, ctx->spec->backupRateMaxPaf);
}

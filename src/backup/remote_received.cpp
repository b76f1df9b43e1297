#include "backup/remote_received.h"

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_bas_rbpadp.h"
#include "backup/arp_bas_rbpbuffer.h"
#include "backup/remote_requests.h"
#include "backup/remote_roles.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/reset.h"
#include "table/walk.h"

namespace {

constexpr size_t KEEP_ALIVE = 24;  // the shortest message
constexpr uint16_t ITEMS_AT = 44;

/// A message of a profile's peer.
struct DataMessage {
    WireReader bytes;
    uint32_t sender;
    ARP_RBP_CB *profile;
    ARP_COMP_CB *ctx;
};

void Count(ARP_RBP_STAT index, ARP_COMP_CB *ctx)
{
    ARP_RBP_RCV_MSG_Stat(index, 1, ctx);
}

/// The interface that the backup peer knows by these VLANs, or null.
ARP_IFNET *ARP_RBP_Trans2If(uint16_t peVid, uint16_t ceVid, const DataMessage &message)
{
    if (peVid == 0) {
        peVid = ceVid;
        ceVid = 0;
    }
    for (ARP_IFNET &ifnet : ARP_LIST_Each<&ARP_IFNET::rbpLink>(message.profile->interfaces)) {
        const bool isUnknownToPeer = peVid == 0 && ifnet.IfPhyType == ARP_IF_SUB;
        if (ifnet.MinPeVid == peVid && ifnet.MinCeVid == ceVid && !isUnknownToPeer) {
            return &ifnet;
        }
    }
    Count(ARP_RBP_NO_INTERFACE, message.ctx);
    return nullptr;
}

// ---- entries

void ARP_TABLE_DelBackupTblByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType != ARP_TBL_TYPE_BACKUP) {
            return;
        }
        entry->reason = ARP_TBL_REASON_REMOTE;
        if (ifnet->backupState == ARP_RBP_RECEIVE) {
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REMOTE, ctx);
        } else if (ifnet->backupState == ARP_RBP_EQUAL) {
            ARP_RBP_TakeOverEntry(entry, ifnet, ARP_IFNET_IsUp(ifnet, ctx), ctx);
        }
    });
    ARP_RBP_RCV_MSG_Stat(ARP_RBP_RCV_DELETE_BY_IF, 1, ctx);
}

void ARP_TABLE_ExpireBackupEntry(ARP_IFNET *ifnet, uint32_t itemVersion, ARP_COMP_CB *ctx)
{
    if (!ifnet->rbp || ifnet->backupState == ARP_RBP_EQUAL) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType != ARP_TBL_TYPE_BACKUP || entry->ItermVer == itemVersion) {
            return;
        }
        if (ifnet->rbpCb) {
            ifnet->rbpCb->DelBackupEntryByVerNum++;
        }
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REMOTE, ctx);
    });
}

struct PeerEntry {
    uint32_t ipAddr;
    uint16_t peVid, ceVid;
    ARP_MAC mac;
};

ARP_TBL_KEY KeyOf(uint32_t ipAddr, const ARP_IFNET *ifnet)
{
    return {.IpAddr = ipAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex, .ArpType = ARP_TBL_TYPE_BACKUP};
}

/// Where both devices are equal: the entry of a host that this one knows by itself, or null.
ARP_TBL_ENTRY *FindOwn(uint32_t ipAddr, const ARP_IFNET *ifnet)
{
    ARP_TBL_KEY key = KeyOf(ipAddr, ifnet);
    key.ArpType = ARP_TBL_TYPE_DYNAMIC;
    ARP_TBL_ENTRY *entry = ifnet->backupState == ARP_RBP_EQUAL ? ARP_TABLE_LookupTableByIfNew(&key, ifnet) : nullptr;
    const bool isOwn = entry && entry->ifnet == ifnet && !ARP_ENTRY_IsIncomplete(entry) && !ARP_ENTRY_IsDoomed(entry) &&
                       !(entry->TableSubType & ARP_TBL_SUB_BACKUP_PENDING) && entry->reason != ARP_TBL_REASON_REMOTE;
    return isOwn ? entry : nullptr;
}

void ARP_RBP_UpdateBackupEntry(const PeerEntry &told, ARP_DEBUG_RB_KIND kind, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_Debug_RB_Entry(kind, ifnet, told.ipAddr, &told.mac, told.peVid, told.ceVid, ifnet->VrIndex, ctx);
    Count(ARP_RBP_RCV_UPDATE, ctx);
    if (ARP_TBL_ENTRY *own = FindOwn(told.ipAddr, ifnet)) {
        if (own->MacAddr == told.mac) {
            return;  // otherwise each device would leave the host to the other, and none would miss it
        }
        if (kind == ARP_DEBUG_RB_RECEIVE_V1 || ifnet->rbpCb->receiveState == ARP_SMOOTH_RUNNING) {
            // The told MAC may be older than ours: full transfers hold all hosts, and V1 has no marks around them.
            ARP_ENTRY_ProbeSoon(own, 1, ARP_TBL_TIMEOUT_CLAIMED, ctx);
            return;
        }
    }
    const bool lacksVlan = told.peVid == 0 && ifnet->IfPhyType == ARP_IF_SUB && kind != ARP_DEBUG_RB_RECEIVE_V1;
    const ARP_TBL_KEY key = KeyOf(told.ipAddr, ifnet);
    const ARP_TBL_DATA data = {.IfIndex = ifnet->IfIndex,
                               .WorkIfIndex = ifnet->MainIfIndex ? ifnet->MainIfIndex : ifnet->IfIndex,
                               .PeVid = lacksVlan ? ifnet->MinPeVid : told.peVid,
                               .CeVid = told.ceVid,
                               .MacAddr = told.mac,
                               .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
                               .ItermVer = ifnet->rbpCb ? ifnet->rbpCb->itemVersion : 0,
                               .FlowId = ARP_NO_FLOW};
    ARP_TABLE_AddOrUpdateBackupTbl(&key, ifnet, &data, ctx);
}

/// The backup peer lost a host. Where both devices are equal, the host is probed here before it is given up.
void ARP_RBP_DeleteBackupEntry(uint32_t ipAddr, ARP_DEBUG_RB_KIND kind, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    Count(ARP_RBP_RCV_DELETE, ctx);
    ARP_Debug_RB_Entry(kind + 1, ifnet, ipAddr, nullptr, 0, 0, ifnet->VrIndex, ctx);
    const ARP_TBL_KEY key = KeyOf(ipAddr, ifnet);
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIfNew(&key, ifnet);
    if (!entry || entry->ifnet != ifnet) {
        if (ARP_TBL_ENTRY *own = FindOwn(ipAddr, ifnet)) {
            ARP_ENTRY_Tell(own, ARP_CHANGE_ADD, ARP_TO_BACKUP_PEER, ifnet, ctx);  // it is still here
        }
        return;
    }
    if (ifnet->backupState != ARP_RBP_EQUAL) {
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REMOTE, ctx);
        return;
    }
    entry->reason = ARP_TBL_REASON_REMOTE;
    ARP_RBP_TakeOverEntry(entry, ifnet, kind == ARP_DEBUG_RB_RECEIVE_V1 && ARP_IFNET_IsUp(ifnet, ctx), ctx);
}

// ---- V1: one entry or request in a message

void ARP_RBP_V5_ParseEntry(DataMessage &message)
{
    enum Operation : uint8_t { UPDATE = 1, DELETE = 2, UPDATE_TOO = 4, DELETE_ALL = 7 };
    WireReader &told = message.bytes;
    ARP_COMP_CB *ctx = message.ctx;
    ARP_IFNET *ifnet = ARP_RBP_Trans2If(told.U16(44), told.U16(46), message);
    if (!ifnet) {
        return;
    }
    Count(ARP_RBP_RCV_V1_DATA, ctx);
    const uint8_t operation = told.U8(50);
    if (operation == DELETE_ALL) {
        ARP_TABLE_DelBackupTblByIf(ifnet, ctx);
        return;
    }
    const PeerEntry entry = {told.U32(60), told.U16(66), told.U16(64), told.Mac(68)};
    if (!told) {
        return;
    }
    if (operation == UPDATE || operation == UPDATE_TOO) {
        ctx->rbp->receivedEntryNum++;
        ARP_RBP_UpdateBackupEntry(entry, ARP_DEBUG_RB_RECEIVE_V1, ifnet, ctx);
    } else if (operation == DELETE) {
        ctx->rbp->receivedEntryNum++;
        ARP_RBP_DeleteBackupEntry(entry.ipAddr, ARP_DEBUG_RB_RECEIVE_V1, ifnet, ctx);
    }
}

void ProcProfileRequestV1(DataMessage &message)
{
    ARP_RBP_SmoothByRbp(message.profile, message.ctx);
    Count(ARP_RBP_RCV_V1_REQ_BY_PROFILE, message.ctx);
    ARP_Debug_RB_MsgText(message.ctx, "ARP received V1 version remote-backup request by profile(BackupId: %u)",
                         message.bytes.U16(42));
}

void ProcIfRequestV1(DataMessage &message)
{
    const uint16_t peVid = message.bytes.U16(44), ceVid = message.bytes.U16(46);
    if (ARP_IFNET *ifnet = ARP_RBP_Trans2If(peVid, ceVid, message)) {
        ARP_RBP_SmoothByIf(ifnet, message.ctx);
        Count(ARP_RBP_RCV_V1_REQ_BY_IF, message.ctx);
        ARP_Debug_RB_MsgText(
            message.ctx, "ARP received V1 version remote-backup request by if(BackupId: %u, MinPVid: %u, MinCVid: %u)",
            message.bytes.U16(42), peVid, ceVid);
    }
}

// ---- V2: items in a message

/// Calls `proc` with each item that holds what an item must.
template <auto Proc>
void ForEachItem(DataMessage &message)
{
    constexpr size_t SHORTEST = 12;
    for (WireItems items(message.bytes.Part(ITEMS_AT, message.bytes.U16(ITEMS_AT - 2))); items.Next();) {
        if (items.value.Length() >= SHORTEST) {
            Proc(items.value, message);
        }
    }
}

/// A request, or its acknowledgement.
struct Request {
    explicit Request(WireReader &item) : key{item.U32(0), item.U16(4), item.U16(6)}, kind(item.U8(8)) {}

    ARP_RBP_REQ_KEY key;
    uint8_t kind;
};

void ARP_RBP_ParseBackupReq(WireReader item, DataMessage &message)
{
    ARP_COMP_CB *ctx = message.ctx;
    const auto &[key, kind] = Request(item);
    if (kind == ARP_RBP_REQ_PROFILE) {
        ARP_RBP_SmoothByRbp(message.profile, ctx);
        Count(ARP_RBP_RCV_V2_REQ_BY_PROFILE, ctx);
        ARP_RBP_SND_MSG_Stat(message.profile, ARP_RBP_SND_V2_ACK_BY_PROFILE, 1, ctx);
        ARP_Debug_RB_MsgText(ctx, "ARP received V2 Version remote-backup request by profile(BackupId: %u)",
                             key.backupId);
        ARP_Debug_RB_MsgText(ctx, "ARP send V2 version remote-backup request ack by profile(BackupId: %u)",
                             key.backupId);
    } else if (kind == ARP_RBP_REQ_IF) {
        Count(ARP_RBP_RCV_V2_REQ_BY_IF, ctx);
        ARP_RBP_SND_MSG_Stat(message.profile, ARP_RBP_SND_V2_ACK_BY_IF, 1, ctx);
        ARP_Debug_RB_MsgText(
            ctx, "ARP received V2 version remote-backup request by if(BackupId: %u, MinPVid: %u, MinCVid: %u)",
            key.backupId, key.peVid, key.ceVid);
        ARP_Debug_RB_MsgText(
            ctx, "ARP send V2 version remote-backup request ack by if(BackupId: %u, MinPVid: %u, MinCVid: %u)",
            key.backupId, key.peVid, key.ceVid);
        if (ARP_IFNET *ifnet = ARP_RBP_Trans2If(key.peVid, key.ceVid, message)) {
            ARP_RBP_SmoothByIf(ifnet, ctx);
        }
    }
}

/// Acknowledges requests with a copy, then answers them. The backup peer repeats what is not acknowledged.
void ProcRequests(DataMessage &message)
{
    constexpr uint32_t HEAD = 20;
    ARP_COMP_CB *ctx = message.ctx;
    const auto length = static_cast<uint32_t>(message.bytes.Length());
    ARP_OutMessage reply(ARP_RBPADP_FlowCtrlMalloc(message.sender, length, ctx));
    reply.Write().At(HEAD).Bytes(message.bytes.Data() + HEAD, length - HEAD);
    reply.Write().At(ARP_RBP_AT_KIND).U8(ARP_RBP_DATA_REQUEST_ACK);
    if (!reply || ARP_RBPADP_SendDataMsg(reply, length, message.sender, ctx) != 0) {
        Count(ARP_RBP_REPLY_FAILED, ctx);
        return;
    }
    ForEachItem<ARP_RBP_ParseBackupReq>(message);
    ARP_RBP_BackupTimeOut(0, 0, ctx);  // the backup peer waits
}

void ARP_RBP_ParseBackupAck(WireReader item, DataMessage &message)
{
    ARP_COMP_CB *ctx = message.ctx;
    const auto &[key, kind] = Request(item);
    if (kind == ARP_RBP_REQ_PROFILE) {
        Count(ARP_RBP_RCV_V2_ACK_BY_PROFILE, ctx);
        ARP_Debug_RB_MsgText(ctx, "ARP received V2 version remote-backup request ack by profile(BackupId: %u)",
                             key.backupId);
    } else if (kind == ARP_RBP_REQ_IF) {
        Count(ARP_RBP_RCV_V2_ACK_BY_IF, ctx);
        ARP_Debug_RB_MsgText(
            ctx, "ARP received V2 version remote-backup request ack by if(BackupId: %u, MinPVid: %u, MinCVid: %u)",
            key.backupId, key.peVid, key.ceVid);
    }
    ARP_RBPADP_DelReqNodeByKey(key, kind, ctx);
}

void ARP_RBP_ParseBackupRenewEntry(uint16_t type, WireReader value, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    constexpr uint16_t UPDATE = 1, DELETE = 2;
    PeerEntry entry = {value.U32(0), 0, 0, {}};
    if (type == UPDATE) {
        entry.peVid = value.U16(4);
        entry.ceVid = value.U16(6);
        entry.mac = value.Mac(8);
    }
    if (!value) {
        return;
    }
    if (type == UPDATE) {
        ctx->rbp->receivedEntryNum++;
        ARP_RBP_UpdateBackupEntry(entry, ARP_DEBUG_RB_RECEIVE_V2, ifnet, ctx);
    } else if (type == DELETE) {
        ctx->rbp->receivedEntryNum++;
        ARP_RBP_DeleteBackupEntry(entry.ipAddr, ARP_DEBUG_RB_RECEIVE_V2, ifnet, ctx);
    }
}

/// Entries of an interface, or a mark: what the backup peer did not tell between begin and end is gone.
void ARP_RBP_ParseBackupEntry(WireReader item, DataMessage &message)
{
    constexpr size_t ENTRIES_AT = 12;
    ARP_COMP_CB *ctx = message.ctx;
    Count(ARP_RBP_RCV_V2_DATA, ctx);
    ARP_IFNET *ifnet = ARP_RBP_Trans2If(item.U16(4), item.U16(6), message);
    ARP_IF_RBP_CB *backup = ifnet ? ifnet->rbpCb : nullptr;
    if (!backup) {
        return;
    }
    const uint8_t mark = item.U8(9);
    if (mark == ARP_RBP_MARK_BEGIN) {
        backup->receiveState = ARP_SMOOTH_RUNNING;
        backup->beginsReceived++;
        backup->itemVersion++;
        ZEL_SystimeGet(&backup->beginTime);
    } else if (mark == ARP_RBP_MARK_END) {
        backup->receiveState = ARP_SMOOTH_IDLE;
        backup->endsReceived++;
        ZEL_SystimeGet(&backup->endTime);
        ARP_TABLE_RenewBackupEntry(ifnet, ctx);
        return;
    }
    for (WireItems entries(item.From(ENTRIES_AT)); entries.Next();) {
        ARP_RBP_ParseBackupRenewEntry(entries.type, entries.value, ifnet, ctx);
    }
}

// ---- VerQ: one block in a message

/// The interface that the backup peer means with a VLAN. There are backups of a single interface, too.
ARP_IFNET *ARP_RBP_VerqTrans2IfByBackupType(uint8_t backupType, uint16_t vlanId, const DataMessage &message)
{
    constexpr uint8_t SINGLE = 240;
    for (ARP_IFNET &ifnet : ARP_LIST_Each<&ARP_IFNET::rbpLink>(message.profile->interfaces)) {
        if (backupType == SINGLE || ifnet.MinPeVid == vlanId || ARP_RANGES_Hold(ifnet.dot1qRanges, 0, vlanId)) {
            return &ifnet;
        }
    }
    Count(ARP_RBP_NO_INTERFACE, message.ctx);
    return nullptr;
}

/// Compares how many messages of a full transfer were sent and how many came; asks for another one when some are
/// missing.
void ARP_RBP_CmpSeqByIf(uint32_t sentNum, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    constexpr uint32_t TOLERATED = 4;
    ARP_IF_RBP_CB &backup = *ifnet->rbpCb;
    if (sentNum == backup.receivedNum) {
        backup.lastMismatches = backup.mismatches;
        backup.mismatches = 0;
        ARP_RBP_ClearAlarmByIf(ifnet, ctx);
        return;
    }
    backup.mismatches++;
    ARP_RBPADP_AddReqNode(ifnet->rbp, ifnet, ctx);
    if (backup.mismatches <= TOLERATED) {
        return;
    }
    ARP_ALARM_BatchFail(ifnet->IfIndex, ctx);
    backup.isAlarmed = 1;
    backup.failedSequence = sentNum;
    backup.failedNum = backup.receivedNum;
    ARP_MNT_BB_AddText(ARP_RBPADP_GetServicePid(ctx), ctx,
                       "[ARP_RBS_BACKUP] Last Batch Fail Info. ifIndex =%u, lastBatchFailMsgSeq = %u, "
                       "lastBatchFailSeq = %u",
                       ifnet->IfIndex, sentNum, backup.receivedNum);
}

/// The entries of a block, as many as it tells and the message holds.
void ApplyVerQEntries(const DataMessage &message, uint16_t code, ARP_IFNET *ifnet)
{
    constexpr size_t BLOCK_HEAD = 26, ENTRIES_AT = 70, ENTRY = 16;
    WireReader told = message.bytes;
    const size_t blockLength = told.U32(48);
    ARP_COMP_CB *ctx = message.ctx;
    for (size_t end = BLOCK_HEAD + ENTRY, at = ENTRIES_AT; end <= blockLength; end += ENTRY, at += ENTRY) {
        const PeerEntry entry = {told.U32(at + 4), told.U16(at + 2), 0, told.Mac(at + 8)};
        if (!told.Bytes(at, ENTRY)) {
            return;
        }
        ctx->rbp->receivedEntryNum++;
        if (code == ARP_RBP_VERQ_DELETIONS) {
            ARP_RBP_DeleteBackupEntry(entry.ipAddr, ARP_DEBUG_RB_RECEIVE_V2, ifnet, ctx);
        } else if (code <= ARP_RBP_VERQ_BEGIN) {
            ARP_RBP_UpdateBackupEntry(entry, ARP_DEBUG_RB_RECEIVE_V2, ifnet, ctx);
        }
    }
}

/// What a block tells of itself.
struct VerQHead {
    explicit VerQHead(WireReader &told)
        : backupType(told.U8(52)),
          version(told.U8(53)),
          sequence(told.U32(54)),
          address(told.U32(58)),
          vlanId(told.U16(62)),
          code(told.U16(64))
    {
        const uint16_t count = told.U16(66);
        told.U16(68);  // the head reaches as far as this
        if (vlanId == 0 && count != 0) {
            vlanId = told.U16(72);  // of the first entry
        }
    }

    uint8_t backupType, version;
    uint32_t sequence, address;
    uint16_t vlanId, code;
};

void ARP_RBP_ParseVerQBackupEntry(DataMessage &message)
{
    constexpr uint8_t ONE_ADDRESS = 241;  // only the owner of an address takes part
    constexpr uint8_t COUNTS = 2;
    ARP_COMP_CB *ctx = message.ctx;
    const VerQHead head(message.bytes);
    if (!message.bytes) {
        return;
    }
    Count(ARP_RBP_RCV_V2_DATA, ctx);
    ARP_IFNET *ifnet = ARP_RBP_VerqTrans2IfByBackupType(head.backupType, head.vlanId, message);
    ARP_IF_RBP_CB *backup = ifnet ? ifnet->rbpCb : nullptr;
    if (!backup) {
        return;
    }
    if (head.backupType == ONE_ADDRESS && !ARP_POLICY_IsIfNormalIp(ifnet, head.address, ctx)) {
        Count(ARP_RBP_FOREIGN_ADDRESS, ctx);
        return;
    }
    const bool isFirst =
        backup->receiveState == ARP_SMOOTH_IDLE || head.sequence == 1;  // the last one may have broken off
    if (isFirst && (head.code == ARP_RBP_VERQ_BEGIN || head.code == ARP_RBP_VERQ_END)) {
        backup->receiveState = ARP_SMOOTH_RUNNING;
        backup->receivedNum = 0;
        backup->itemVersion++;
    }
    ApplyVerQEntries(message, head.code, ifnet);
    backup->receivedNum++;
    if (head.code != ARP_RBP_VERQ_END) {
        return;
    }
    backup->receiveState = ARP_SMOOTH_IDLE;
    ARP_TABLE_ExpireBackupEntry(ifnet, backup->itemVersion, ctx);
    if (ifnet->backupState == ARP_RBP_EQUAL) {
        ARP_TABLE_RenewBackupEntry(ifnet, ctx);  // the backup peer told all: now it learns what was kept back for that
    }
    if (head.version >= COUNTS && message.profile->Version == ARP_RBP_VERQ_COUNTED) {
        ARP_RBP_CmpSeqByIf(head.sequence, ifnet, ctx);
    }
}

// ---- which messages a profile takes

struct DataProc {
    uint8_t kind;
    int16_t part;  // of a V1 message; -1: any
    bool (*accepts)(uint8_t state);
    void (*proc)(DataMessage &message);
};

constexpr DataProc DATA_PROCS[] = {
    {ARP_RBP_DATA_V1, 0, ARP_RBP_Receives, ARP_RBP_V5_ParseEntry},
    {ARP_RBP_DATA_V1, ARP_RBP_REQ_PROFILE, ARP_RBP_Sends, ProcProfileRequestV1},
    {ARP_RBP_DATA_V1, ARP_RBP_REQ_IF, ARP_RBP_Sends, ProcIfRequestV1},
    {ARP_RBP_DATA_ENTRIES, -1, ARP_RBP_Receives, ForEachItem<ARP_RBP_ParseBackupEntry>},
    {ARP_RBP_DATA_REQUESTS, -1, ARP_RBP_Sends, ProcRequests},
    {ARP_RBP_DATA_REQUEST_ACK, -1, ARP_RBP_Receives, ForEachItem<ARP_RBP_ParseBackupAck>},
    {ARP_RBP_DATA_VERQ, -1, ARP_RBP_Receives, ARP_RBP_ParseVerQBackupEntry},
};

const DataProc *FindProc(uint8_t kind, uint8_t part)
{
    for (const DataProc &row : DATA_PROCS) {
        if (row.kind == kind && (row.part < 0 || row.part == part)) {
            return &row;
        }
    }
    return nullptr;
}

/// True when nothing is missing before a message. Otherwise everything is asked for anew.
bool IsNext(uint32_t sequence, ARP_COMP_CB *ctx)
{
    const bool isNext = sequence == ctx->rbp->rcvSeqNo;
    if (!isNext) {
        ARP_RBP_ReqBackupByAll(ctx);
    }
    ctx->rbp->rcvSeqNo = sequence + 1;
    return isNext;
}

/// The profile that a message names, or null: signs of life name none.
ARP_RBP_CB *ARP_RBP_FindRbp(WireReader &told, ARP_COMP_CB *ctx)
{
    const bool hasProfile = told.U16(22) != 0 && told.U16(28) == ARP_RBP_FOR_ARP;
    return hasProfile ? ARP_RBPTBL_RbpTree_Find(told.U32(24), ctx) : nullptr;
}

}  // namespace

void ARP_RBP_BackupDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader told = ARP_MSG_Read(message, KEEP_ALIVE);
    if (!told.Length() || !IsNext(told.U32(12), ctx)) {
        return;
    }
    DataMessage data = {told, DMS_MsgSendCidGet(message), ARP_RBP_FindRbp(told, ctx), ctx};
    const DataProc *row = FindProc(told.U8(ARP_RBP_AT_KIND), told.U8(ARP_RBP_AT_KIND + 1));
    if (told && row && data.profile && row->accepts(data.profile->BackupState)) {
        ctx->rbp->current = data.profile;
        row->proc(data);
        ctx->rbp->current = nullptr;
    }
}

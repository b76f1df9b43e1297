#include "backup/arp_bas_rbpadp.h"
#include "backup/remote_requests.h"

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_bas_rbpbuffer.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "statistics/arp_bas_log.h"
#include "table/arp_bas_policy.h"

namespace {

constexpr uint8_t DATA = 6;                                  // message type
constexpr uint16_t MOST_ENTRIES = 400, MOST_MESSAGES = 200;  // in a second; the second for VerQ only

using ChangeList = ARP_LIST_Each<&ARP_RBP_BUFFER_NODE::link>;

/// Counts an entry that is being written into a message, and drops its change.
void Sent(ARP_RBP_BUFFER_NODE *change, ARP_RBP_CB *profile, const ARP_IFNET *ifnet, ARP_DEBUG_RB_KIND updated,
          ARP_COMP_CB *ctx)
{
    const bool isUpdate = change->operation == ARP_RBP_UPDATE;
    ctx->rbp->sentEntryNum++;
    ARP_RBP_SND_MSG_Stat(profile, isUpdate ? ARP_RBP_SND_UPDATE : ARP_RBP_SND_DELETE, 1, ctx);
    ARP_Debug_RB_Entry(isUpdate ? updated : updated + 1, ifnet, change->key.ipAddr, isUpdate ? &change->mac : nullptr,
                       change->peVid, change->ceVid, ifnet->VrIndex, ctx);
    ARP_RBPBUFFER_DelNode(change, ctx);
}

uint32_t ARP_RBPADP_OldVer_SndDataMsgByIf(ARP_RBP_CB *profile, ARP_IFNET *ifnet, uint32_t pid, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = 76;
    for (ARP_RBP_BUFFER_NODE &change : ChangeList(ifnet->rbpBuffer)) {
        if (ctx->rbp->sentEntryNum >= MOST_ENTRIES) {
            break;
        }
        ARP_RBP_DATA_MSG message(profile, ARP_RBP_DATA_V1, LENGTH, pid, ctx);
        if (!message) {
            return ARP_RESULT_FAIL;
        }
        message.body.U8(0).U16(static_cast<uint16_t>(profile->BackupId)).U16(ifnet->MinPeVid).U16(ifnet->MinCeVid);
        message.body.U8(1).U8(0).U8(static_cast<uint8_t>(change.operation)).U8(1).Zeros(8);
        message.body.U32(change.key.ipAddr).U16(change.ceVid).U16(change.peVid).Mac(change.mac).Zeros(2);
        Sent(&change, profile, ifnet, ARP_DEBUG_RB_SEND_V1, ctx);
        if (message.Send() != 0) {
            return ARP_RESULT_FAIL;
        }
        ARP_RBP_SND_MSG_Stat(profile, ARP_RBP_SND_V1_DATA, 1, ctx);
    }
    return ARP_RESULT_OK;
}

/// A V2 message about an interface: entries follow, or a mark stands in their place.
struct BlockMessage : ARP_RBP_DATA_MSG {
    BlockMessage(const ARP_RBP_CB *profile, const ARP_IFNET *ifnet, uint8_t mark, uint32_t pid, ARP_COMP_CB *ctx)
        : ARP_RBP_DATA_MSG(profile, ARP_RBP_DATA_ENTRIES, ARP_RBP_LONGEST_MSG, pid, ctx)
    {
        constexpr uint8_t HAS_MARK = 8;
        body.At(BLOCK_AT + 4).U32(profile->BackupId).U16(ifnet->MinPeVid).U16(ifnet->MinCeVid);
        body.U8(mark ? HAS_MARK : 0).U8(mark).Zeros(2);
    }

    uint32_t Send()
    {
        At(BLOCK_AT - 2).U16(Length() - BLOCK_AT).U16(1).U16(Length() - BLOCK_AT - 4);
        return ARP_RBP_DATA_MSG::Send();
    }

    static constexpr uint16_t BLOCK_AT = 44;
};

/// Tells the backup peer that a full transfer begins or ends, when that is still to be told.
uint32_t ARP_RBPADP_NewVer_SndSmoothCtrlMsg(ARP_RBP_CB *profile, ARP_IFNET *ifnet, uint8_t mark, uint32_t pid,
                                            ARP_COMP_CB *ctx)
{
    const bool isBegin = mark == ARP_RBP_MARK_BEGIN;
    const uint8_t flag = isBegin ? ARP_SMOOTH_BEGIN_PENDING : ARP_SMOOTH_END_PENDING;
    ARP_IF_RBP_CB *backup = ifnet->rbpCb;
    if (!backup || !(backup->smoothFlags & flag)) {
        return ARP_RESULT_OK;
    }
    BlockMessage message(profile, ifnet, mark, pid, ctx);
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    message.Send();
    backup->smoothFlags &= ~flag;
    (isBegin ? backup->beginsSent : backup->endsSent)++;
    ZEL_SystimeGet(isBegin ? &backup->beginTime : &backup->endTime);
    backup->sendState = isBegin ? ARP_SMOOTH_RUNNING : ARP_SMOOTH_IDLE;
    ARP_RBP_SND_MSG_Stat(profile, ARP_RBP_SND_V2_DATA, 1, ctx);
    return ARP_RESULT_OK;
}

void ARP_RBPADP_NewVer_BuildEntry(WireWriter &place, const ARP_RBP_BUFFER_NODE &change)
{
    if (change.operation == ARP_RBP_UPDATE) {
        place.U16(ARP_RBP_UPDATE).U16(16).U32(change.key.ipAddr).U16(change.peVid).U16(change.ceVid);
        place.Mac(change.mac).Zeros(2);
    } else {
        place.U16(ARP_RBP_DELETE).U16(4).U32(change.key.ipAddr);
    }
}

uint32_t ARP_RBPADP_NewVer_SndData(ARP_RBP_CB *profile, ARP_IFNET *ifnet, uint32_t pid, ARP_COMP_CB *ctx)
{
    constexpr uint32_t FULL = 1430;
    while (ifnet->rbpBuffer.count != 0 && ctx->rbp->sentEntryNum < MOST_ENTRIES) {
        BlockMessage message(profile, ifnet, 0, pid, ctx);
        if (!message) {
            return ARP_RESULT_FAIL;
        }
        for (ARP_RBP_BUFFER_NODE &change : ChangeList(ifnet->rbpBuffer)) {
            if (message.Length() > FULL || ctx->rbp->sentEntryNum >= MOST_ENTRIES) {
                break;
            }
            ARP_RBPADP_NewVer_BuildEntry(message.body, change);
            Sent(&change, profile, ifnet, ARP_DEBUG_RB_SEND_V2, ctx);
        }
        const bool isFull = message.Length() > FULL;
        if (message.Send() == 0) {
            ARP_RBP_SND_MSG_Stat(profile, ARP_RBP_SND_V2_DATA, 1, ctx);
        } else if (isFull) {
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_RBPADP_NewVer_SndDataByIf(ARP_RBP_CB *profile, ARP_IFNET *ifnet, uint32_t pid, ARP_COMP_CB *ctx)
{
    if (ARP_RBPADP_NewVer_SndSmoothCtrlMsg(profile, ifnet, ARP_RBP_MARK_BEGIN, pid, ctx) != 0 ||
        ARP_RBPADP_NewVer_SndData(profile, ifnet, pid, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    return ifnet->rbpBuffer.count == 0 ? ARP_RBPADP_NewVer_SndSmoothCtrlMsg(profile, ifnet, ARP_RBP_MARK_END, pid, ctx)
                                       : ARP_RESULT_OK;
}

bool HasRoomForVerQ(const ARP_COMP_CB *ctx)
{
    return ctx->rbp->sentEntryNum < MOST_ENTRIES && ctx->rbp->sentMessageNum < MOST_MESSAGES;
}

/// A VerQ message about an interface. The backup peer compares how many it got in a full transfer with their numbers.
struct VerQMessage : ARP_RBP_DATA_MSG {
    VerQMessage(const ARP_RBP_CB *profile, const ARP_IFNET *ifnet, uint32_t pid, ARP_COMP_CB *ctx)
        : ARP_RBP_DATA_MSG(profile, ARP_RBP_DATA_VERQ, ARP_RBP_LONGEST_MSG, pid, ctx)
    {
        constexpr size_t BACKUP_ID_AT = 44;
        uint32_t address = 0;
        ARP_POLICY_GetFirstIpByIfnet(ifnet, &address);
        const uint32_t backupId = profile->BackupId;
        body.At(BACKUP_ID_AT).U32(backupId & 0xFFFFFF).Zeros(4).U8(static_cast<uint8_t>(backupId >> 24));
        body.U8(profile->Version == ARP_RBP_VERQ_COUNTED ? 2 : 1).Zeros(4).U32(address).U16(ifnet->MinPeVid);
        body.Zeros(6);
    }

    void AddEntry(const ARP_RBP_BUFFER_NODE &change)
    {
        body.U16(0).U16(change.peVid).U32(change.key.ipAddr).Mac(change.mac).Zeros(2);
        count++;
    }

    bool IsFull() const
    {
        return count == MOST;
    }

    /// A message that opens a transfer, or is all of it, has number 1.
    uint32_t Send(ARP_RBP_VERQ_CODE code, ARP_RBP_CB *profile, ARP_IF_RBP_CB *backup, ARP_COMP_CB *ctx)
    {
        const bool opens = code == ARP_RBP_VERQ_BEGIN || code == ARP_RBP_VERQ_END;
        if (opens && (backup->smoothFlags & ARP_SMOOTH_BEGIN_PENDING)) {
            backup->smoothFlags &= ~ARP_SMOOTH_BEGIN_PENDING;
            backup->sequence = 0;
        }
        const uint16_t bytes = count * ENTRY, blockLength = 26 + bytes;
        At(42).U16(blockLength);
        At(48).U32(blockLength);
        At(54).U32(++backup->sequence);
        At(64).U16(code).U16(count).U16(bytes);
        ARP_RBP_SND_MSG_Stat(profile, ARP_RBP_SND_V2_DATA, 1, ctx);
        return ARP_RBP_DATA_MSG::Send();
    }

    static constexpr uint16_t ENTRY = 16, MOST = 80;
    uint16_t count = 0;
};

/// Sends the changes of one operation, as many as the second has room for.
uint32_t ARP_RBPADP_VerQ_SndDataEntryByOpType(ARP_RBP_CB *profile, ARP_IFNET *ifnet, uint16_t operation, uint32_t pid,
                                              ARP_COMP_CB *ctx)
{
    const auto find = [&](ARP_RBP_BUFFER_NODE *change) {
        while (change && change->operation != operation) {
            change = ARP_LIST_Next<&ARP_RBP_BUFFER_NODE::link>(ifnet->rbpBuffer, change);
        }
        return change;
    };
    ARP_RBP_BUFFER_NODE *next = find(ARP_LIST_First<&ARP_RBP_BUFFER_NODE::link>(ifnet->rbpBuffer));
    while (next && HasRoomForVerQ(ctx)) {
        VerQMessage message(profile, ifnet, pid, ctx);
        if (!message) {
            return ARP_RESULT_FAIL;
        }
        while (next && !message.IsFull() && ctx->rbp->sentEntryNum < MOST_ENTRIES) {
            ARP_RBP_BUFFER_NODE *change = next;
            next = find(ARP_LIST_Next<&ARP_RBP_BUFFER_NODE::link>(ifnet->rbpBuffer, change));
            message.AddEntry(*change);
            Sent(change, profile, ifnet, ARP_DEBUG_RB_SEND_V2, ctx);
        }
        const bool opens = ifnet->rbpCb->smoothFlags & ARP_SMOOTH_BEGIN_PENDING;
        const ARP_RBP_VERQ_CODE code = operation == ARP_RBP_DELETE ? ARP_RBP_VERQ_DELETIONS
                                       : opens                     ? ARP_RBP_VERQ_BEGIN
                                                                   : ARP_RBP_VERQ_UPDATES;
        if (message.Send(code, profile, ifnet->rbpCb, ctx) != 0) {
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_RESULT_OK;
}

/// Ends a full transfer whose entries are all sent; one without entries begins with that, too.
uint32_t EndVerQTransfer(ARP_RBP_CB *profile, ARP_IFNET *ifnet, uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_IF_RBP_CB *backup = ifnet->rbpCb;
    if (!(backup->smoothFlags & ARP_SMOOTH_END_PENDING) || !HasRoomForVerQ(ctx)) {
        return ARP_RESULT_OK;
    }
    VerQMessage message(profile, ifnet, pid, ctx);
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t result = message.Send(ARP_RBP_VERQ_END, profile, backup, ctx);
    backup->smoothFlags = 0;
    backup->sendState = ARP_SMOOTH_IDLE;
    return result;
}

uint32_t ARP_RBPADP_VerQ_SndDataMsgByIf(ARP_RBP_CB *profile, ARP_IFNET *ifnet, uint32_t pid, ARP_COMP_CB *ctx)
{
    if (!ifnet->rbpCb) {
        return ARP_RESULT_OK;
    }
    if (ifnet->rbpBuffer.count == 0) {
        return EndVerQTransfer(profile, ifnet, pid, ctx);
    }
    const uint32_t result = ARP_RBPADP_VerQ_SndDataEntryByOpType(profile, ifnet, ARP_RBP_UPDATE, pid, ctx);
    return result != 0 ? result : ARP_RBPADP_VerQ_SndDataEntryByOpType(profile, ifnet, ARP_RBP_DELETE, pid, ctx);
}

constexpr ARP_MSG_PROC<uint32_t (*)(ARP_RBP_CB *profile, ARP_IFNET *ifnet, uint32_t pid, ARP_COMP_CB *ctx)>
    g_astArpSndDataMsgInfo[] = {
        {ARP_RBP_V1, ARP_RBPADP_OldVer_SndDataMsgByIf},
        {ARP_RBP_V2, ARP_RBPADP_NewVer_SndDataByIf},
        {ARP_RBP_VERQ, ARP_RBPADP_VerQ_SndDataMsgByIf},
        {ARP_RBP_VERQ_COUNTED, ARP_RBPADP_VerQ_SndDataMsgByIf},
};

uint32_t ARP_RBPADP_SndDataMsg(ARP_RBP_CB *profile, uint32_t pid, ARP_COMP_CB *ctx)
{
    const auto send = ARP_FindProc(g_astArpSndDataMsgInfo, profile->Version);
    if (!send || !ARP_RBPADP_IsRBCondValid(profile) || profile->BackupState == ARP_RBP_DEASSERTED) {
        return ARP_RESULT_OK;
    }
    for (ARP_IFNET &ifnet : ARP_LIST_Each<&ARP_IFNET::rbpLink>(profile->interfaces)) {
        if (ctx->rbp->sentEntryNum >= MOST_ENTRIES) {
            break;  // before all entries of another interface are gone through for nothing
        }
        if (ARP_RBPADP_AddBuff(profile, &ifnet, ctx) == 0 && send(profile, &ifnet, pid, ctx) != 0) {
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_RESULT_OK;
}

/// Lets the service know that the device lives, every few seconds.
void ARP_APPADP_SendKeepAliveMsg(uint32_t pid, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = 24;
    constexpr uint16_t KEEP_ALIVE = 3;
    ARP_OutMessage message(ARP_RBPADP_FlowCtrlMalloc(pid, LENGTH, ctx));
    if (message) {
        message.Write().At(20).U16(KEEP_ALIVE);
        ARP_RBPADP_SendDataMsg(message, LENGTH, pid, ctx);
    }
}

}  // namespace

bool ARP_RBPADP_IsRBCondValid(const ARP_RBP_CB *profile)
{
    return profile->ChannelState == ARP_RBP_CHANNEL_UP && profile->Version != ARP_RBP_NO_VERSION;
}

ARP_IFNET *ARP_RBPADP_GetFirstBindIf(const ARP_RBP_CB *profile)
{
    return ARP_LIST_First<&ARP_IFNET::rbpLink>(profile->interfaces);
}

void ARP_RBPADP_ProcSndData(ARP_COMP_CB *ctx)
{
    constexpr uint8_t QUIET_TICKS = 5;
    const uint32_t pid = ARP_RBPADP_GetServicePid(ctx);
    if (!pid || !ARP_RBP_TREE::First(ctx->rbp->profiles)) {
        return;
    }
    if (ctx->rbp->aliveInterval > QUIET_TICKS) {
        ARP_APPADP_SendKeepAliveMsg(pid, ctx);
        ctx->rbp->aliveInterval = 0;
    }
    ctx->rbp->aliveInterval++;
    for (ARP_RBP_CB &profile : ARP_RBT_Each<&ARP_RBP_CB::node>(ctx->rbp->profiles)) {
        const bool isDone = profile.BackupId == 0 || (ARP_RBPADP_SndReqMsg(&profile, pid, ctx) == 0 &&
                                                      ARP_RBPADP_SndDataMsg(&profile, pid, ctx) == 0);
        if (!isDone) {
            return;  // the service takes no more: the next second goes on
        }
    }
}

uint32_t ARP_RBPADP_GetServicePid(ARP_COMP_CB *ctx)
{
    return ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_RBS, ctx->LrID, 0, ctx);
}

ZEL_MSG *ARP_RBPADP_FlowCtrlMalloc(uint32_t pid, uint32_t length, ARP_COMP_CB *ctx)
{
    ZEL_MSG *message = ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, pid, length);
    if (!message) {
        ARP_LOG_MsgFlowCtrl(pid, ARP_FLOWCTRL_RBS, ctx);
        ctx->rbp->flowControl = 1;
        ctx->rbp->flowCtrlNum++;
    }
    return message;
}

uint32_t ARP_RBPADP_SendDataMsg(ARP_OutMessage &message, uint32_t length, uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_RBP_SESSION &session = *ctx->rbp;
    message.Write().U16(static_cast<uint16_t>(length)).U8(0).U8(DATA).Zeros(8).U32(session.sndSeqNo++).Zeros(4);
    session.sentMessageNum++;
    ARP_Debug_EventForMsg(ARP_DEBUG_SENT, pid, message.Get(), ctx);
    return message.Send(pid, ARP_SUBINTF_RBS, length);
}

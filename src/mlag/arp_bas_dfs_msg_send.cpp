/*
 * Builds and sends what ARP tells the DFS component, including the data that the component carries
 * to the M-LAG peer. Messages get their buffer under flow control, then their body, and last the
 * head from ARP_DFS_SendMsg, which also reports the outcome. Acknowledgements to the M-LAG peer go
 * another way: the received message is copied, marked and returned to its sender.
 */
#include "mlag/arp_bas_dfs_msg_send.h"

#include "diagnostics/arp_bas_debug.h"
#include "mlag/arp_bas_dfs_common.h"
#include "statistics/arp_bas_log.h"

namespace {

/// A message for the component, or null while it refuses them.
ZEL_MSG *Allocate(ARP_DFS_CB *dfs, uint32_t length, ARP_COMP_CB *ctx)
{
    ZEL_MSG *message = ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, dfs->DfsPid, length);
    if (!message) {
        // Only the first refusal stores the time, while FlowCnt counts them all: three in a row
        // leave one start time and raise the count by 3.
        if (!dfs->channel.FlowCtrlState) {
            dfs->channel.FlowCtrlState = 1;
            dfs->channel.FlowCtlStartTime = ZEL_GetSystemTime();
        }
        dfs->channel.FlowCnt++;
    }
    return message;
}

uint32_t ARP_DFS_SendMsg(const ARP_DFS_CB *dfs, ARP_OutMessage &message, uint8_t type, size_t length, ARP_COMP_CB *ctx)
{
    // The head is written last because only now is the final length known, which includes the head
    // itself.
    message.Write().U16(static_cast<uint16_t>(length)).U8(0).U8(type);
    const uint32_t result = message.Send(dfs->DfsPid, ARP_SUBINTF_DFS, static_cast<uint32_t>(length));
    // A failed send is noted and returned to the caller; it isn't tried again here.
    if (result != 0) {
        ARP_DFS_Note(dfs->VrIndex, ctx, "ARP send dfs msg info fail, msgType=%u, dfspid=0x%x.", type, dfs->DfsPid);
    } else {
        ARP_Debug_EventText(0, 0, dfs->VrIndex, ctx, "ARP send dfs msg info success, msgType=%u, dfspid=0x%x.", type,
                            dfs->DfsPid);
    }
    return result;
}

/// What is subscribed to: one record, with a value of this length that begins with two numbers.
struct Subscription {
    // The length is that of the value alone. It must be 0 or at least 8, because Subscribe writes
    // two numbers of 4 bytes into it.
    uint16_t type, length;
    uint32_t first, second;
    ARP_DFS_COUNT count;
};

constexpr Subscription GROUP = {0, 8, 1, 0, ARP_DFS_SND_SUB_GROUP}, MLAGS = {1, 20, 0, 1, ARP_DFS_SND_SUB_MLAG},
                       PEERLINK = {2, 56, 0, 1, ARP_DFS_SND_SUB_PEERLINK},
                       SYNC_DATA = {3, 0, 0, 0, ARP_DFS_SND_SUB_SYNC};

uint32_t Subscribe(ARP_DFS_CB *dfs, const Subscription &subscription, ARP_COMP_CB *ctx)
{
    const size_t length = ARP_DFS_HEAD + ARP_DFS_RECORD_HEAD + subscription.length;
    ARP_OutMessage message(Allocate(dfs, static_cast<uint32_t>(length), ctx));
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    // Counted once there is a buffer but before it is sent, so failed sends are included and
    // refused buffers are not.
    ARP_DFS_MsgStatistic(dfs, subscription.count);
    WireWriter out = message.Write();
    out.At(ARP_DFS_HEAD).U16(subscription.type).U16(subscription.length);
    if (subscription.length != 0) {
        out.U32(subscription.first).U32(subscription.second);
    }
    return ARP_DFS_SendMsg(dfs, message, ARP_DFS_MSG_SUBSCRIBE, length, ctx);
}

}  // namespace

uint32_t ARP_DFS_SendRegisterMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    ARP_OutMessage message(Allocate(dfs, ARP_DFS_HEAD, ctx));
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    ARP_DFS_MsgStatistic(dfs, ARP_DFS_SND_REGISTER);
    return ARP_DFS_SendMsg(dfs, message, ARP_DFS_MSG_REGISTER, ARP_DFS_HEAD, ctx);
}

uint32_t ARP_DFS_SendSubDfsMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    return Subscribe(dfs, GROUP, ctx);
}

uint32_t ARP_DFS_SendSubMlagMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    return Subscribe(dfs, MLAGS, ctx);
}

uint32_t ARP_DFS_SendSubPeerLinkMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    return Subscribe(dfs, PEERLINK, ctx);
}

uint32_t ARP_DFS_SendSubSyncDataMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    return Subscribe(dfs, SYNC_DATA, ctx);
}

uint32_t ARP_DFS_SendSeqenceErrMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = 32;
    constexpr uint16_t MLAG_BATCH = 1, SYNC_DATA_BATCH = 3;
    ARP_OutMessage message(Allocate(dfs, LENGTH, ctx));
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    ARP_DFS_MsgStatistic(dfs, ARP_DFS_SND_SEQ_ERR);
    // The channel's state tells which batch broke off. This relies on the order of the states:
    // those of the M-LAG batch must not come after ARP_DFS_MLAG_SEQ_ERR.
    const bool isMlag = dfs->channel.FsmState <= ARP_DFS_MLAG_SEQ_ERR;
    // The sequence number is at 12, four zero bytes follow at 16 and the record's type and length
    // at 20. Its value of 8 bytes starts at 24 and so ends with the message, at 32.
    message.Write()
        .At(12)
        .U32(dfs->channel.Sequence)
        .Zeros(4)
        .U16(isMlag ? MLAG_BATCH : SYNC_DATA_BATCH)
        .U16(8)
        .U32(dfs->pair.GroupId);
    return ARP_DFS_SendMsg(dfs, message, ARP_DFS_MSG_SEQ_ERR, LENGTH, ctx);
}

// Unlike the messages above, a refusal is also logged here, not just counted.
ZEL_MSG *ARP_DFS_FlowCtrlMalloc(ARP_DFS_CB *dfs, uint32_t length, ARP_COMP_CB *ctx)
{
    ZEL_MSG *message = Allocate(dfs, length, ctx);
    if (!message) {
        ARP_LOG_MsgFlowCtrl(dfs->DfsPid, ARP_FLOWCTRL_DFS, ctx);
    }
    return message;
}

// The inner length leaves out the 24 bytes of the outer heads: 100 bytes in all give 76. A length
// below 24 would wrap around. The transaction number is used up even when the send fails, so the
// next message doesn't repeat it.
uint32_t ARP_DFS_SendData(ARP_DFS_CB *dfs, ARP_OutMessage &message, size_t length, ARP_COMP_CB *ctx)
{
    constexpr size_t OUTER_HEADS = 24;
    const uint16_t inner = static_cast<uint16_t>(length - OUTER_HEADS);
    message.Write().At(ARP_DFS_HEAD).U16(0).U16(inner).U16(inner).U8(0).U8(0).U32(dfs->channel.CurTransNum++);
    ARP_DFS_MsgStatistic(dfs, ARP_DFS_SND_DATA);
    return ARP_DFS_SendMsg(dfs, message, ARP_DFS_MSG_DATA, length, ctx);
}

uint32_t ARP_DFS_SendPeerAckMsg(const ZEL_MSG *received, ARP_COMP_CB *ctx)
{
    constexpr size_t AT_PEER_ACK = 26;
    const WireReader told = ARP_MSG_Read(received, ARP_DFS_DATA_HEAD);
    const auto length = static_cast<uint32_t>(told.Length());
    // If nothing can be read from the message, no answer is made and the caller gets
    // ARP_RESULT_FAIL.
    ARP_OutMessage message(length == 0 ? nullptr : ZEL_MsgAlloc_F(ctx->CompPid, length));
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    // The copy differs from the original in one byte. ARP_DFS_ProcBackupDataMsg reads it at 24 + 2
    // and so knows a returned message from a new one.
    message.Write().Bytes(told.Data(), length).At(AT_PEER_ACK).U8(1);
    return message.Send(DMS_MsgSendCidGet(received), ARP_SUBINTF_DFS, length);
}

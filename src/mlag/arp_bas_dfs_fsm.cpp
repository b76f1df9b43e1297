/*
 * Builds up and keeps the channel to the DFS component: register, then subscribe to M-LAGs, peer
 * link, group and, on one product, sync data, until it is running. Received records, a 100 ms
 * timer, a job and a tick each second raise events in ARP_DFS_FsmStatusHandle, which finds the
 * action for event and state, runs it and stores the state that it returns. Changes of group and
 * peer link start or end the sharing of entries with the M-LAG peer. The timer runs while there is
 * work, and ARP_DFS_ScheduledTasks starts it again.
 */
#include "mlag/arp_bas_dfs_fsm.h"

#include <iterator>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/jobs.h"
#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_ha.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_bas_dfs_msg_send.h"
#include "mlag/arp_bas_dfs_rcv_tbl.h"
#include "mlag/arp_dfs_active_base.h"
#include "mlag/arp_dfs_active_snd.h"
#include "mlag/arp_dfs_sync_data.h"
#include "mlag/full_push.h"
#include "mlag/link_failover.h"
#include "mlag/repeated_push.h"
#include "mlag/requests.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t AGAIN_SECONDS = 3;    // before an unanswered message is repeated
constexpr uint32_t BACKUP_PERIOD = 100;  // milliseconds
constexpr uint32_t DAY = 86'400;         // seconds between two full pushes
constexpr uint8_t REPUSH_TICKS = 5;      // after the devices became a pair
constexpr uint32_t LONGEST_MESSAGE = 24'640;
// A group or peer link record of another length is noted and not used.
constexpr size_t GROUP_LENGTH = 28, PEERLINK_LENGTH = 56;

// ---- what the component tells

void StartRetransmit(ARP_DFS_CB &dfs)
{
    dfs.buffer.RetransmitFlag = 1;
    dfs.buffer.RetransmitTimerCnt = dfs.buffer.RetransmitTimes = 0;
}

// Stores the group and acts when its status enters or leaves 1. From 0 to 1 everything is pushed
// and asked for; from 1 to 1 the fields are merely renewed; from 1 to 0 all that came from the
// pairing is dropped.
void ARP_DFS_UpdateDfsInfo(ARP_DFS_CB &dfs, WireReader group, ARP_COMP_CB *ctx)
{
    // Read before it is overwritten; without it a repeated record would look like a new pair and
    // push everything again.
    const uint16_t before = dfs.pair.Status;
    dfs.pair.GroupId = group.U32(4);
    dfs.pair.Status = group.U16(14);
    dfs.pair.TunnelMtu = group.U16(24);
    ARP_DFS_StartPeriodSyncTimer(&dfs, ctx);
    // Comes after the fields are set, so that the new values are there to be passed on.
    ARP_DFS_Ha_NotifyDfsState(&dfs, ARP_DFS_HA_UPDATE, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "ARP update dfs status success, vr=%u, dfsState=%u. dfsTunnelMtu]:%udfsGroupId :%u", dfs.VrIndex,
                       dfs.pair.Status, dfs.pair.TunnelMtu, dfs.pair.GroupId);
    if (before != 1 && dfs.pair.Status == 1) {
        ARP_MLAG_FsmBackupAllTblInfo(&dfs, ARP_DFS_PUSH_ALL | ARP_DFS_PUSH_ASK, ctx);
        StartRetransmit(dfs);
        dfs.requests.ReqSyncFlag = 1;
        ARP_DFS_SendCpuLevelMsg(&dfs, ctx);
    } else if (before == 1 && dfs.pair.Status != 1) {
        // Ends a running push first: there is no peer left to push to.
        dfs.push = {};
        ARP_MLAG_FsmDeleteAllBackupInfo(&dfs, ctx);
        ARP_DFS_StopPeriodSyncTimer(&dfs, ctx);
        dfs.requests.ReqSyncFlag = 0;
        ARP_DFS_ActiveDeInit(&dfs);
        ARP_DFS_PeerInfoDeInit(&dfs, ctx);
    }
}

// Stores the peer link and pushes entries when it is up, or expires those on it when it is not. A
// record of the wrong length leaves everything as it was.
void ARP_DFS_UpdatePeerLinkInfo(ARP_DFS_CB &dfs, WireReader link, ARP_COMP_CB *ctx)
{
    if (link.Length() != PEERLINK_LENGTH) {
        ARP_DFS_Note(dfs.VrIndex, ctx, "ARP update peerlink info failed, tlvlen=%zu, ifIndex=%u.", link.Length(),
                     dfs.pair.PeerLinkIfIndex);
        return;
    }
    const uint32_t ifIndex = link.U32(4);
    // The old index must still be stored during this call, since entries on the old link are to
    // expire. 0 means that no link was known, so there is nothing to expire.
    if (dfs.pair.PeerLinkIfIndex != 0 && dfs.pair.PeerLinkIfIndex != ifIndex) {
        ARP_MLAG_FsmExpireAllPeerLinkTblInfo(&dfs, ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP update peerlink ifIndex.");
    }
    const uint8_t before = dfs.pair.PeerLinkState;
    dfs.pair.PeerLinkIfIndex = ifIndex;
    dfs.pair.PeerLinkID = link.U32(8);
    dfs.pair.PeerLinkState = link.U8(14);
    ARP_DFS_Note(dfs.VrIndex, ctx, "ARP update peerlink info success, ifIndex=%u, linkState=%u.", ifIndex,
                 dfs.pair.PeerLinkState);
    if (dfs.pair.PeerLinkState == 1) {
        // Coming up, from 0 to 1, pushes everything and asks the peer for its entries. A repeated
        // 1 pushes again but does not ask.
        const bool isNew = before != 1;
        if (isNew) {
            dfs.requests.ReqSyncFlag = 1;
        }
        ARP_MLAG_FsmBackupAllTblInfo(&dfs, ARP_DFS_PUSH_ALL | (isNew ? ARP_DFS_PUSH_ASK : 0), ctx);
    } else {
        ARP_MLAG_FsmExpireAllPeerLinkTblInfo(&dfs, ctx);
        dfs.requests.ReqSyncFlag = 0;
        ARP_DFS_PeerInfoDeInit(&dfs, ctx);
    }
    ARP_DFS_Ha_NotifyDfsState(&dfs, ARP_DFS_HA_UPDATE, ctx);
}

/// Frees what the channel holds: all, or what waits for the M-LAG peer alone.
void Stop(ARP_DFS_CB &dfs, ARP_COMP_CB *ctx)
{
    dfs.push = {};
    ARP_DFS_BUFFER_ReleaseDfsBuffer(&dfs);
    ARP_DFS_StopPeriodSyncTimer(&dfs, ctx);
    ARP_DFS_ActiveDeInit(&dfs);
}

void Release(ARP_DFS_CB &dfs, ARP_COMP_CB *ctx)
{
    Stop(dfs, ctx);
    ARP_DFS_Mlag_DeleteAll(&dfs, ctx);
    ARP_DFS_PeerInfoDeInit(&dfs, ctx);
    // The handles must be freed before Reset clears them. Otherwise the timer would run on unseen,
    // and ARP_DFS_StartBackupTimer would add a second one.
    ARP_TIMER_PUB_RemoveMsTimer(&dfs.buffer.Timer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&dfs.SendTimer, ctx);
}

// ---- the actions of the state machine; each gives the next state

void ARP_DFS_CreateDfsJob(ARP_COMP_CB *ctx)
{
    ARP_COR_JOB_Create(ARP_JOB_DFS, 0, ctx);
}

/// Sends a message unless it was sent a moment ago, whether it got through or not.
template <auto Send, uint32_t ARP_DFS_CHANNEL::*LastTime>
void SendPeriodically(ARP_DFS_CB &dfs, ARP_COMP_CB *ctx)
{
    // With SecNow at 100, a last time of 97 sends and 98 does not. Timer and job may therefore
    // both come by without sending twice.
    if (dfs.SecNow - AGAIN_SECONDS >= dfs.channel.*LastTime) {
        dfs.channel.*LastTime = dfs.SecNow;
        Send(&dfs, ctx);
    }
}

using Action = uint32_t (*)(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx);

uint32_t ARP_DFS_FsmProcRegister(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *ctx)
{
    // From here on the timer repeats the questions; the job has the first one asked soon.
    ARP_DFS_StartBackupTimer(&dfs, ctx);
    ARP_DFS_CreateDfsJob(ctx);
    return ARP_DFS_REGISTERING;
}

uint32_t ARP_DFS_FsmRegisterAck(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *ctx)
{
    dfs.channel.SubStatus |= ARP_DFS_CUSTOMER;
    ARP_DFS_CreateDfsJob(ctx);
    return ARP_DFS_SUB_MLAG;
}

/// Asks for something until it is acknowledged.
template <auto Send, uint32_t ARP_DFS_CHANNEL::*LastTime, ARP_DFS_STATE Next>
uint32_t Ask(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *ctx)
{
    SendPeriodically<Send, LastTime>(dfs, ctx);
    return Next;
}

constexpr Action ARP_DFS_FsmSendRegister =
    Ask<ARP_DFS_SendRegisterMsg, &ARP_DFS_CHANNEL::LastSendRegTime, ARP_DFS_REGISTERING>;
constexpr Action ARP_DFS_FsmSubMlagState =
    Ask<ARP_DFS_SendSubMlagMsg, &ARP_DFS_CHANNEL::LastSendSubMlagTime, ARP_DFS_SUB_MLAG>;
constexpr Action ARP_DFS_FsmSubPeerlink =
    Ask<ARP_DFS_SendSubPeerLinkMsg, &ARP_DFS_CHANNEL::LastSendSubPeerLinkTime, ARP_DFS_SUB_PEERLINK>;
constexpr Action ARP_DFS_FsmSubDfsState =
    Ask<ARP_DFS_SendSubDfsMsg, &ARP_DFS_CHANNEL::LastSendSubDfsTime, ARP_DFS_SUB_GROUP>;
constexpr Action ARP_DFS_FsmSubSyncData =
    Ask<ARP_DFS_SendSubSyncDataMsg, &ARP_DFS_CHANNEL::LastSendSubSyncTime, ARP_DFS_SUB_SYNC>;

// Counts the answer and goes on to wait for the data that the subscription brings.
template <ARP_DFS_COUNT Count, ARP_DFS_STATE Next>
uint32_t Acknowledged(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *)
{
    ARP_DFS_MsgStatistic(&dfs, Count);
    return Next;
}

constexpr Action ARP_DFS_FsmProcSubMlagAck = Acknowledged<ARP_DFS_RCV_SUB_MLAG_ACK, ARP_DFS_WAIT_MLAG>;
constexpr Action ARP_DFS_FsmProcSubPeerlinkAck = Acknowledged<ARP_DFS_RCV_SUB_PEERLINK_ACK, ARP_DFS_WAIT_PEERLINK>;
constexpr Action ARP_DFS_FsmProcSubDfsAck = Acknowledged<ARP_DFS_RCV_SUB_GROUP_ACK, ARP_DFS_WAIT_GROUP>;
constexpr Action ARP_DFS_FsmProcSubSyncDataAck = Acknowledged<ARP_DFS_RCV_SUB_SYNC_ACK, ARP_DFS_WAIT_SYNC>;

uint32_t ARP_DFS_FsmProcMlagBatchBegin(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *)
{
    // The flags set here are what the end of the batch deletes by, so M-LAGs that the component no
    // longer tells can go.
    ARP_DFS_Mlag_HaUpdateDeleteFlag(&dfs);
    return ARP_DFS_MLAG_BEGUN;
}

uint32_t ARP_DFS_FsmProcMlagBatchUpdate(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DFS_ProMlagEntry(&dfs, record, ctx);
    return ARP_DFS_MLAG_BATCH;
}

uint32_t ARP_DFS_FsmProcMlagBatchUpdateEnd(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *ctx)
{
    ARP_DFS_CreateDfsJob(ctx);
    // Has to wait for the end: before it, an M-LAG not yet seen may still come in a later part.
    ARP_DFS_Mlag_HaDeleteEntryByFlag(&dfs, ctx);
    return ARP_DFS_SUB_PEERLINK;
}

// A single change outside the order of a batch; it does not disturb the state that the build-up is
// in.
uint32_t ARP_DFS_FsmProcMlagUpdate(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DFS_ProMlagEntry(&dfs, record, ctx);
    return ARP_DFS_FSM_STAY;
}

// Serves both the gap itself and the timer that repeats the report, at most once in three seconds.
uint32_t ARP_DFS_FsmSendSeqErr(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *ctx)
{
    // Relies on the order of the states: those of the M-LAG batch must stand up to
    // ARP_DFS_MLAG_SEQ_ERR, and those of the sync batch after it.
    const bool isMlag = dfs.channel.FsmState <= ARP_DFS_MLAG_SEQ_ERR;
    SendPeriodically<ARP_DFS_SendSeqenceErrMsg, &ARP_DFS_CHANNEL::LastSendSeqErrTime>(dfs, ctx);
    return isMlag ? ARP_DFS_MLAG_SEQ_ERR : ARP_DFS_SYNC_SEQ_ERR;
}

uint32_t ARP_DFS_ProSeqErrAck(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *)
{
    // Back to waiting for a begin, because the batch has to come again from its start.
    return dfs.channel.FsmState == ARP_DFS_MLAG_SEQ_ERR ? ARP_DFS_WAIT_MLAG : ARP_DFS_WAIT_SYNC;
}

// The first word on the peer link moves the build-up on. It may arrive before the subscription is
// acknowledged, so the state that still asks accepts it too.
uint32_t ARP_DFS_FsmProcPeerlinkNotify(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DFS_UpdatePeerLinkInfo(dfs, record.value, ctx);
    ARP_DFS_CreateDfsJob(ctx);
    return ARP_DFS_SUB_GROUP;
}

uint32_t ARP_DFS_FsmProcPeerlinkUpdate(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DFS_UpdatePeerLinkInfo(dfs, record.value, ctx);
    return ARP_DFS_FSM_STAY;
}

// Used by itself once the build-up is past the group, and as the first half of
// ARP_DFS_FsmProcDfsNotify before that.
uint32_t ARP_DFS_FsmProcDfsUpdate(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    if (record.value.Length() == GROUP_LENGTH) {
        ARP_DFS_UpdateDfsInfo(dfs, record.value, ctx);
    } else {
        ARP_DFS_Note(dfs.VrIndex, ctx, "ARP recevice dfs notify, tlvType=%u, len=%zu.", record.type,
                     record.value.Length());
    }
    return ARP_DFS_FSM_STAY;
}

/// The last step of the build-up, but for one product that has the M-LAG peer's interfaces told too.
uint32_t ARP_DFS_FsmProcDfsNotify(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DFS_FsmProcDfsUpdate(dfs, record, ctx);
    // An unusable record must not end the build-up: the channel stays and waits for a proper one.
    if (record.value.Length() != GROUP_LENGTH) {
        return ARP_DFS_FSM_STAY;
    }
    if (!ARP_Common_IsTovrin(ctx)) {
        return ARP_DFS_RUNNING;
    }
    ARP_DFS_CreateDfsJob(ctx);
    return ARP_DFS_SUB_SYNC;
}

uint32_t ARP_DFS_FsmProcSyncDataBatchBegin(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *)
{
    // Works like the M-LAG batch: flags are set at the begin and evaluated at the end, here for
    // what is known of the peer.
    ARP_DFS_SetPeerInfoAgeFlag(&dfs);
    return ARP_DFS_SYNC_BEGUN;
}

uint32_t ARP_DFS_FsmProcSyncDataBatchUpdate(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DFS_ProcSyncData(&dfs, record, ctx);
    return ARP_DFS_SYNC_BATCH;
}

uint32_t ARP_DFS_FsmProcSyncDataUpdate(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DFS_ProcSyncData(&dfs, record, ctx);
    return ARP_DFS_FSM_STAY;
}

uint32_t ARP_DFS_FsmProcSyncDataBatchUpdateEnd(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *ctx)
{
    ARP_DFS_AgePeerInfoByFlag(&dfs, ctx);
    return ARP_DFS_RUNNING;
}

// Keeps M-LAGs and peer information, unlike an unregistration, which drops them as well.
uint32_t ARP_DFS_FsmCompDown(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *ctx)
{
    Stop(dfs, ctx);
    return ARP_DFS_IDLE;
}

uint32_t ARP_DFS_FsmProcUnregister(ARP_DFS_CB &dfs, const ARP_DFS_RECORD &, ARP_COMP_CB *ctx)
{
    // A channel not in use has nothing to give back.
    if (!dfs.InUse) {
        return ARP_DFS_FSM_STAY;
    }
    ARP_DFS_Note(dfs.VrIndex, ctx, "ARP process un register,dfspid=0x%x, vrid=%u.", dfs.DfsPid, dfs.VrIndex);
    // Cleared before the notification below, which would otherwise pass on a group that is gone.
    dfs.pair.GroupId = 0;
    dfs.pair.Status = 0;
    ARP_MLAG_FsmExpireAllPeerLinkTblInfo(&dfs, ctx);
    Stop(dfs, ctx);
    ARP_DFS_Ha_NotifyDfsState(&dfs, ARP_DFS_HA_UPDATE, ctx);
    ARP_DFS_Mlag_DeleteAll(&dfs, ctx);
    ARP_DFS_PeerInfoDeInit(&dfs, ctx);
    return ARP_DFS_IDLE;
}

/// Something that was told found no memory: all is subscribed again, and so told again.
uint32_t AskForMlags(ARP_DFS_CB &, const ARP_DFS_RECORD &, ARP_COMP_CB *)
{
    return ARP_DFS_SUB_MLAG;
}

// One bit for each state, so states must be below 32: In(1, 3) gives 2 + 8 = 10.
constexpr uint32_t In(auto... states)
{
    return ((1u << states) | ...);
}

// Sets the bits from `first` to `last`, both included: FromTo(2, 4) gives 32 - 4 = 28, the bits 2,
// 3 and 4. It depends on the order of the states, so a new state must be placed with these ranges
// in mind.
constexpr uint32_t FromTo(ARP_DFS_STATE first, ARP_DFS_STATE last)
{
    return (2u << last) - (1u << first);
}

/// What happens on an event in each of these states. In all others the event means nothing.
struct ARP_FSM_TRANS {
    uint8_t uiEvent;
    uint32_t states;
    Action pfAction;
};

// A gap in the numbers matters in these states alone; elsewhere ARP_DFS_EVENT_SEQ_ERR finds no
// row.
constexpr uint32_t BATCHES = In(ARP_DFS_MLAG_BEGUN, ARP_DFS_MLAG_BATCH, ARP_DFS_SYNC_BEGUN, ARP_DFS_SYNC_BATCH);
constexpr uint32_t SEQ_ERRORS = In(ARP_DFS_MLAG_SEQ_ERR, ARP_DFS_SYNC_SEQ_ERR);
constexpr uint32_t OPEN = FromTo(ARP_DFS_REGISTERING, ARP_DFS_SYNC_SEQ_ERR);

// The first row that fits wins. An event may have several rows: the peer link and group records
// move the build-up on in early states and merely update the data in later ones.
constexpr ARP_FSM_TRANS g_astArpDfsFsmStateTrans[] = {
    {ARP_DFS_EVENT_REGISTER, In(ARP_DFS_IDLE), ARP_DFS_FsmProcRegister},
    {ARP_DFS_EVENT_REGISTER_ACK, In(ARP_DFS_REGISTERING), ARP_DFS_FsmRegisterAck},

    {ARP_DFS_EVENT_SUB_MLAG_ACK, In(ARP_DFS_SUB_MLAG), ARP_DFS_FsmProcSubMlagAck},
    {ARP_DFS_EVENT_MLAG_BEGIN, In(ARP_DFS_WAIT_MLAG), ARP_DFS_FsmProcMlagBatchBegin},
    {ARP_DFS_EVENT_MLAG_BATCH, In(ARP_DFS_MLAG_BEGUN, ARP_DFS_MLAG_BATCH), ARP_DFS_FsmProcMlagBatchUpdate},
    {ARP_DFS_EVENT_MLAG_END, In(ARP_DFS_MLAG_BATCH), ARP_DFS_FsmProcMlagBatchUpdateEnd},
    {ARP_DFS_EVENT_MLAG_UPDATE, FromTo(ARP_DFS_WAIT_MLAG, ARP_DFS_SYNC_SEQ_ERR) & ~In(ARP_DFS_MLAG_SEQ_ERR),
     ARP_DFS_FsmProcMlagUpdate},

    {ARP_DFS_EVENT_SUB_PEERLINK_ACK, In(ARP_DFS_SUB_PEERLINK), ARP_DFS_FsmProcSubPeerlinkAck},
    {ARP_DFS_EVENT_PEERLINK, In(ARP_DFS_SUB_PEERLINK, ARP_DFS_WAIT_PEERLINK), ARP_DFS_FsmProcPeerlinkNotify},
    {ARP_DFS_EVENT_PEERLINK, FromTo(ARP_DFS_SUB_GROUP, ARP_DFS_SYNC_SEQ_ERR), ARP_DFS_FsmProcPeerlinkUpdate},

    {ARP_DFS_EVENT_SUB_GROUP_ACK, In(ARP_DFS_SUB_GROUP), ARP_DFS_FsmProcSubDfsAck},
    {ARP_DFS_EVENT_GROUP, In(ARP_DFS_SUB_GROUP, ARP_DFS_WAIT_GROUP), ARP_DFS_FsmProcDfsNotify},
    {ARP_DFS_EVENT_GROUP, FromTo(ARP_DFS_RUNNING, ARP_DFS_SYNC_SEQ_ERR), ARP_DFS_FsmProcDfsUpdate},

    {ARP_DFS_EVENT_SUB_SYNC_ACK, In(ARP_DFS_SUB_SYNC), ARP_DFS_FsmProcSubSyncDataAck},
    {ARP_DFS_EVENT_SYNC_BEGIN, In(ARP_DFS_WAIT_SYNC), ARP_DFS_FsmProcSyncDataBatchBegin},
    {ARP_DFS_EVENT_SYNC_BATCH, In(ARP_DFS_SYNC_BEGUN, ARP_DFS_SYNC_BATCH), ARP_DFS_FsmProcSyncDataBatchUpdate},
    {ARP_DFS_EVENT_SYNC_END, In(ARP_DFS_SYNC_BATCH), ARP_DFS_FsmProcSyncDataBatchUpdateEnd},
    {ARP_DFS_EVENT_SYNC_UPDATE, In(ARP_DFS_RUNNING, ARP_DFS_WAIT_SYNC, ARP_DFS_SYNC_BEGUN, ARP_DFS_SYNC_BATCH),
     ARP_DFS_FsmProcSyncDataUpdate},

    {ARP_DFS_EVENT_SEQ_ERR, BATCHES, ARP_DFS_FsmSendSeqErr},
    {ARP_DFS_EVENT_TIMER, SEQ_ERRORS, ARP_DFS_FsmSendSeqErr},
    {ARP_DFS_EVENT_SEQ_ERR_ACK, SEQ_ERRORS, ARP_DFS_ProSeqErrAck},
    {ARP_DFS_EVENT_MISSING, In(ARP_DFS_RUNNING), AskForMlags},

    {ARP_DFS_EVENT_GONE, OPEN, ARP_DFS_FsmCompDown},
    {ARP_DFS_EVENT_UNREGISTER, OPEN, ARP_DFS_FsmProcUnregister},
};

/// What is asked for while time passes.
constexpr ARP_MSG_PROC<Action> QUESTIONS[] = {
    {ARP_DFS_REGISTERING, ARP_DFS_FsmSendRegister}, {ARP_DFS_SUB_MLAG, ARP_DFS_FsmSubMlagState},
    {ARP_DFS_SUB_PEERLINK, ARP_DFS_FsmSubPeerlink}, {ARP_DFS_SUB_GROUP, ARP_DFS_FsmSubDfsState},
    {ARP_DFS_SUB_SYNC, ARP_DFS_FsmSubSyncData},
};

// Rows of the table come first, so the timer repeats a sequence error report where one is pending.
// Otherwise events from TIMER to JOB fall back to the question of the state. Null means that the
// event is ignored.
Action FindAction(uint32_t event, uint32_t state)
{
    for (const ARP_FSM_TRANS &row : g_astArpDfsFsmStateTrans) {
        if (row.uiEvent == event && (row.states & In(state))) {
            return row.pfAction;
        }
    }
    const bool isTime = event >= ARP_DFS_EVENT_TIMER && event <= ARP_DFS_EVENT_JOB;
    return isTime ? ARP_FindProc(QUESTIONS, state) : nullptr;
}

// ---- timers

/// True while records wait, or the channel is being built up.
bool HasWork(const ARP_DFS_CB &dfs)
{
    return dfs.buffer.Tree.count != 0 || ARP_DFS_PUSH_IsRunning(&dfs) ||
           (dfs.channel.FsmState != ARP_DFS_RUNNING && dfs.channel.FsmState != ARP_DFS_IDLE);
}

void ARP_DFS_TimeoutBackupTimer(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_DFS_CB *dfs = reinterpret_cast<ARP_DFS_CB *>(argument);
    dfs->buffer.TimerCnt++;
    // Comes first, as the steps below measure their waiting times against this clock.
    DUX_SecondNow(&dfs->SecNow, &dfs->MilliSecNow);
    const bool haveMoved = ARP_DFS_FinishMlags(dfs, ctx);
    ARP_DFS_PUSH_GoOn(dfs, ctx);
    ARP_DFS_BUFFER_SendTimeout(dfs, ctx);
    ARP_DFS_FsmStatusHandle(dfs, ARP_DFS_EVENT_TIMER, {}, ctx);
    // Checked last, after the steps above have had their chance to finish or add work. While
    // M-LAGs are unfinished the timer goes on, even if nothing waits to be sent.
    if (haveMoved && !HasWork(*dfs)) {
        ARP_TIMER_PUB_RemoveMsTimer(&dfs->buffer.Timer, ctx);
        dfs->buffer.RateFlag = 0;
    }
}

void PushAgain(ARP_DFS_CB &dfs, ARP_COMP_CB *ctx)
{
    // Stays set until the timer finds no work left and clears it.
    dfs.buffer.RateFlag = 1;
    ARP_MLAG_FsmBackupAllTblInfo(&dfs, ARP_DFS_PUSH_ALL, ctx);
}

/// The first push may have met a peer that was not ready: a second one follows.
void ARP_DFS_ReliabilityRetransmit(ARP_DFS_CB &dfs, ARP_COMP_CB *ctx)
{
    if (!dfs.buffer.RetransmitFlag) {
        return;
    }
    if (dfs.buffer.RetransmitTimerCnt < REPUSH_TICKS) {
        dfs.buffer.RetransmitTimerCnt++;
        return;
    }
    PushAgain(dfs, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP dfs reliability retransmit..., times=%u", dfs.buffer.RetransmitTimes);
    // Clearing the flag makes this a single repeat for each time the devices become a pair.
    dfs.buffer.RetransmitFlag = dfs.buffer.RetransmitTimerCnt = dfs.buffer.RetransmitTimes = 0;
}

/// An empty channel of the VR. Its rate limit is a setting and stays.
void Reset(ARP_DFS_CB &dfs, uint32_t vrId)
{
    // Saved first, as the assignment below clears the whole channel, timer handles included.
    // Callers therefore run Release before.
    const uint32_t rateLimit = dfs.buffer.RateLimit;
    dfs = {};
    dfs.VrIndex = vrId;
    dfs.buffer.RateLimit = rateLimit;
    // Unused records show ARP_DFS_FSM_STAY, which a real transition does not enter.
    ARP_FSM_InitHistory(dfs.channel.FsmRecord, ARP_DFS_FSM_STAY, ARP_DFS_EVENT_UNREGISTER);
}

}  // namespace

// Fills every slot, so that a reader finds defined states and a time even before the first
// transition.
void ARP_FSM_InitHistory(ARP_FSM_HISTORY &history, uint8_t state, uint8_t event)
{
    history.RecordPos = 0;
    for (ARP_FSM_RECORD &record : history.record) {
        record = {state, state, event, {}};
        ZEL_GMT_SystimeGet(&record.time);
    }
}

void ARP_FSM_AddRecord(ARP_FSM_HISTORY &history, uint32_t oldState, uint32_t newState, uint32_t event)
{
    // A ring: once the last slot is written, the next record replaces the oldest one at 0.
    if (history.RecordPos >= std::size(history.record)) {
        history.RecordPos = 0;
    }
    ARP_FSM_RECORD &record = history.record[history.RecordPos++];
    record = {static_cast<uint8_t>(oldState), static_cast<uint8_t>(newState), static_cast<uint8_t>(event), {}};
    ZEL_GMT_SystimeGet(&record.time);
}

// Opens the channel of a VR, or gives null if the VR is unknown. For a channel already in use it
// just renews the component's pid and leaves state and data alone.
ARP_DFS_CB *ARP_DFS_CreateDfsEntry(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    if (!dfs) {
        return nullptr;
    }
    ARP_DFS_Note(vrId, ctx, "ARP create dfs entry, vrid=%u.", vrId);
    if (!dfs->InUse) {
        // Changes and timers may exist although the channel was not in use; they must go before
        // Reset forgets them.
        Release(*dfs, ctx);
        Reset(*dfs, vrId);
        dfs->InUse = 1;
    }
    dfs->DfsPid = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_DFS, ctx->LrID, vrId, ctx);
    return dfs;
}

// The channel is part of its VR's node, so it is emptied rather than freed and pointers to it stay
// valid. `dfsPid` serves the note alone.
void ARP_DFS_DeleteDfsEntry(uint32_t vrId, uint32_t dfsPid, ARP_COMP_CB *ctx)
{
    ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    if (!dfs) {
        return;
    }
    if (dfs->InUse) {
        ARP_DFS_Note(vrId, ctx, "ARP delete dfs entry,dfspid=0x%x, vrid=%u.", dfsPid, vrId);
    }
    Release(*dfs, ctx);
    Reset(*dfs, vrId);
}

// The pointer leads into the VR's node and must not outlive it.
ARP_DFS_CB *ARP_DFS_GetDfsCbByVrId(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    return vr ? &vr->dfs : nullptr;
}

// Searches all VRs for the component's pid. Channels without a component hold 0, so 0 is no useful
// key.
ARP_DFS_CB *ARP_DFS_FindDfsEntry(uint32_t dfsPid, ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (vr.dfs.DfsPid == dfsPid) {
            return &vr.dfs;
        }
    }
    return nullptr;
}

// Single entry for events. An event without an action leaves state and history untouched.
void ARP_DFS_FsmStatusHandle(ARP_DFS_CB *dfs, uint32_t event, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    const uint32_t state = dfs->channel.FsmState;
    const Action action = FindAction(event, state);
    const uint32_t next = action ? action(*dfs, record, ctx) : uint32_t{ARP_DFS_FSM_STAY};
    if (next != ARP_DFS_FSM_STAY) {
        // Stored after the action has returned. An event raised from within an action would have
        // its state overwritten here.
        dfs->channel.FsmState = next;
        ARP_FSM_AddRecord(dfs->channel.FsmRecord, state, next, event);
    }
}

// Asks the peer for everything again, since this board now has to answer for all VRs.
void ARP_DFS_StepUp(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        vr.dfs.requests.ReqSyncFlag = 1;
        vr.dfs.requests.CpuLevelWaitAck = 1;  // the M-LAG peer knows the other board's
    }
}

// Ends all sending of this board but keeps the M-LAGs, which ARP_DFS_Mlag_DeleteAll alone would
// remove.
void ARP_DFS_StepDown(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        ARP_DFS_FsmStatusHandle(&vr.dfs, ARP_DFS_EVENT_GONE, {}, ctx);
        Stop(vr.dfs, ctx);                     // changes may wait though the channel was never opened
        ARP_DFS_PeerInfoDeInit(&vr.dfs, ctx);  // the new primary tells all that it knows
        ARP_TIMER_PUB_RemoveMsTimer(&vr.dfs.buffer.Timer, ctx);
        ARP_TIMER_PUB_RemoveTimer(&vr.dfs.SendTimer, ctx);
    }
}

// Three things must hold: the build-up is complete, a group is known and the devices are a pair. A
// running channel with status 0 is not available.
bool ARP_DFS_CheckDfsIsAvailable(uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    return dfs && dfs->channel.FsmState == ARP_DFS_RUNNING && dfs->pair.GroupId != 0 && dfs->pair.Status == 1;
}

bool ARP_DFS_CheckIsPeerlinkIf(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    // 0 has to be ruled out, as PeerLinkIfIndex is 0 too while no peer link is known.
    const ARP_DFS_CB *dfs = ifIndex == 0 ? nullptr : ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    return dfs && dfs->pair.PeerLinkIfIndex == ifIndex;
}

// An entry with the peer interface flag may not send while the peer is available to do so; without
// the peer it may.
bool ARP_DFS_CheckTableCanSendPkt(uint32_t vrId, uint32_t source, ARP_COMP_CB *ctx)
{
    return !(source & ARP_TBL_SOURCE_PEER_IF) || !ARP_DFS_CheckDfsIsAvailable(vrId, ctx);
}

bool ARP_DFS_CheckTableIsNeedToSendPkt(uint32_t vrId, uint32_t source, uint32_t workIfIndex, ARP_COMP_CB *ctx)
{
    // With no peer to share the work, this device sends for every entry.
    if (!ARP_DFS_CheckDfsIsAvailable(vrId, ctx)) {
        return true;
    }
    return !(source & ARP_TBL_SOURCE_PEER) && !ARP_DFS_CheckIsPeerlinkIf(vrId, workIfIndex, ctx);
}

// The tunnel's MTU counts when it lies between 1 and 24640: 1500 gives 1500, while 0 or 30000
// gives 24640.
uint32_t ARP_DFS_GetMaxMsgLen(const ARP_DFS_CB *dfs)
{
    return dfs->pair.TunnelMtu == 0 || dfs->pair.TunnelMtu > LONGEST_MESSAGE ? LONGEST_MESSAGE : dfs->pair.TunnelMtu;
}

void ARP_DFS_StartBackupTimer(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    // Makes repeated calls harmless. The timer carries the channel's address, so it has to be
    // removed before the VR's node goes.
    if (!dfs->buffer.Timer) {
        ARP_TIMER_PUB_SetMsTimer(BACKUP_PERIOD, ARP_DFS_TimeoutBackupTimer, reinterpret_cast<uintptr_t>(dfs), 0,
                                 ARP_TIMER_PERIODIC, &dfs->buffer.Timer, ctx);
    }
}

void ARP_DFS_ProcJob(uintptr_t, ARP_COMP_CB *ctx)
{
    // The job names no VR, so all channels get the event; those with nothing to ask ignore it.
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        ARP_DFS_FsmStatusHandle(&vr.dfs, ARP_DFS_EVENT_JOB, {}, ctx);
    }
}

// The tick of each second: repairs what failed for lack of memory, then runs the slower timeouts
// of each channel.
void ARP_DFS_ScheduledTasks(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        ARP_DFS_CB &dfs = vr.dfs;
        // Counted before the check below, so idle channels keep their place in the daily rhythm.
        dfs.TickCount++;
        if (dfs.DfsPid == 0 && dfs.channel.FsmState == ARP_DFS_IDLE) {
            continue;  // nobody to share M-LAGs with
        }
        // Must come before the check for work: the event puts the channel back to subscribing,
        // which counts as work and so starts the timer in this same tick.
        if (dfs.channel.FsmState == ARP_DFS_RUNNING && dfs.channel.missing.IsDue()) {
            ARP_DFS_FsmStatusHandle(&dfs, ARP_DFS_EVENT_MISSING, {}, ctx);
        }
        if (HasWork(dfs)) {
            ARP_DFS_StartBackupTimer(&dfs, ctx);  // there was no memory for it
        }
        // True at ticks 86400, 172800 and so on, for devices that are a pair.
        if (dfs.TickCount % DAY == 0 && dfs.pair.Status == 1) {
            PushAgain(dfs, ctx);
        }
        ARP_DFS_RequestSynTimeout(&dfs, ctx);
        ARP_DFS_ActiveSndTimeout(&dfs, ctx);
        ARP_DFS_ReliabilityRetransmit(dfs, ctx);
        ARP_MLAG_FsmBatchBackupTimeOut(&dfs, ctx);
        ARP_DFS_CheckCpuLevelAck(&dfs, ctx);
    }
}

// Holds beyond the life of a channel, since Reset carries it over. An unknown VR is ignored.
void ARP_DFS_SetBackupRateLimit(uint32_t vrId, uint32_t limit, ARP_COMP_CB *ctx)
{
    if (ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx)) {
        dfs->buffer.RateLimit = limit;
    }
}

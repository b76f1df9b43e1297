/*
 * Keeps the M-LAGs of a channel in two trees, by id and by port, and turns changes of their links
 * into work on table entries and into batches for the M-LAG peer. A message is handled in two
 * steps: its records only store link states and mark the M-LAG, then ARP_DFS_FinishMlags runs the
 * state machine for the marked ones, does what is due and frees those that are gone. Batches go
 * from begin over running to end, and ARP_MLAG_FsmBatchBackupTimeOut announces the begins and
 * ends. ARP_DFS_GetWorkIfIndex uses the same trees to find the port for an entry of the M-LAG
 * peer.
 */
#include "mlag/arp_bas_dfs_mlag_proc.h"

#include <iterator>
#include <optional>
#include <utility>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_ha.h"
#include "mlag/arp_bas_dfs_msg_send.h"
#include "mlag/arp_bas_dfs_rcv_tbl.h"
#include "mlag/full_push.h"
#include "mlag/link_failover.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/domain_members.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table.h"

namespace {

// The only accepted length of a value. ARP_DFS_ProMlagEntry compares it before the reads by fixed
// offset, the last of which is at 18.
constexpr size_t MLAG_LENGTH = 20;
constexpr uint16_t MLAG_GONE = 3;  // record type
constexpr uint8_t FAST_TRIES = 3;  // then an unanswered batch control is repeated once a minute
constexpr uint32_t MINUTE = 60;
// One past the real values: states run from 0 to 4 and events from 0 to 3, so an unused slot can't
// be taken for a transition.
constexpr uint8_t EMPTY_STATE = 5, EMPTY_EVENT = 4;  // of history slots that were never used

using Mlags = ARP_RBT_Each<&ARP_MLAG_ENTRY::node>;

/// While M-LAGs change their ports, two may name the same.
struct PortKey {
    // Compared in this order, so the M-LAGs of one port are neighbours in the tree, by rising id,
    // and a search from {port, 0} finds the first of them.
    uint32_t ifIndex, mlagId;
};

uint32_t ComparePort(const ARP_MLAG_ENTRY &entry, const PortKey &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(entry.IfIndex, key.ifIndex),
                         ARP_RBT_CompareValue(entry.MlagId, key.mlagId));
}

using PortTree = ARP_RBT<&ARP_MLAG_ENTRY::portNode, ComparePort>;

// ---- links go up and down

/// Both devices, or this one alone, have the M-LAG up: the M-LAG peer gets its entries anew.
void ARP_MLAG_FsmBeginBackupByMlag(ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(entry->VrIndex, ctx);
    // Only chooses the text of the message below; the batch begins in either case.
    const bool isBoth = entry->LocalLinkState == 1 && entry->PeerLinkState == 1;
    const bool isPair = dfs && dfs->pair.Status == 1;
    ARP_Debug_ProcessVrText(
        nullptr, entry->VrIndex, 0, "MLAG_FsmBackupBegin", ctx, "Mlag %s.mlag:%u, batchFlag:%u.",
        isBoth ? "local/peer interface all up, begin to batch" : "peer interface down, begin to batch", entry->MlagId,
        entry->BatchBackupStatus);
    // Without a pair nobody would take the batch: the status stays as it is and no timer is
    // started.
    if (!isPair) {
        ARP_Debug_ProcessVrText(nullptr, entry->VrIndex, 0, "MLAG_FsmBackupBegin", ctx,
                                "Mlag peer interface down, but dfs down.mlag:%u, batchFlag:%u.", entry->MlagId,
                                entry->BatchBackupStatus);
        return;
    }
    // A running batch starts over, with a fresh count of tries. BEGIN is still to be announced
    // anyway, and END is left to finish.
    if (entry->BatchBackupStatus == ARP_MLAG_BATCH_NONE || entry->BatchBackupStatus == ARP_MLAG_BATCH_RUNNING) {
        entry->BatchBackupStatus = ARP_MLAG_BATCH_BEGIN;
        entry->WaitBatchAckTimes = 0;
        ARP_DFS_StartBackupTimer(dfs, ctx);
    }
}

// With the link down on both devices there is no port to which the entries could move, so they
// expire.
void ARP_MLAG_FsmARPByMlagAllDown(ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_MLAG_ExpireEntries(entry, ctx);
}

/// The hosts behind the M-LAG are reached through the M-LAG peer now.
void ARP_MLAG_UpdateARPToPeerlink(ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(entry->VrIndex, ctx);
    // A VR without a channel counts like a peer link that is down: entries expire instead of
    // moving to a link that can't carry them.
    if (dfs && dfs->pair.PeerLinkState == 1) {
        ARP_MLAG_MoveEntries(entry, ctx);
        return;
    }
    ARP_Debug_ProcessVrText(nullptr, entry->VrIndex, 0, "DFS_UpdateARPToPeerLink", ctx,
                            "Peer link down,ready to expire arp,peerlinkState:%u.", dfs ? dfs->pair.PeerLinkState : 0);
    ARP_MLAG_ExpireEntries(entry, ctx);
}

using Action = void (*)(ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx);

// STAY is a null pointer, which ARP_MLAG_FsmStatusHandle tests before it calls an action.
constexpr Action STAY = nullptr, PUSH = ARP_MLAG_FsmBeginBackupByMlag, EXPIRE = ARP_MLAG_FsmARPByMlagAllDown,
                 MOVE = ARP_MLAG_UpdateARPToPeerlink;

/// What happens in a state when the links are, from left to right: both down, the M-LAG peer's up, ours up, both up.
/// The next state tells the links alone.
constexpr Action g_astArpMlagFsmStateTrans[][4] = {
    /* new       */ {STAY, STAY, STAY, PUSH},
    /* all down  */ {STAY, STAY, STAY, PUSH},
    /* peer's up */ {EXPIRE, STAY, PUSH, STAY},
    /* ours up   */ {EXPIRE, MOVE, STAY, PUSH},
    /* all up    */ {EXPIRE, MOVE, PUSH, STAY},
};

// The old state picks the row of the table and the event its column; the next state is the event
// plus 1. Example: ours was up (state 3) and now only the M-LAG peer's is (event 1), which gives
// MOVE and state 2. The event must be 0 to 3 and the state 0 to 4, as the table is read without a
// check. When the links haven't changed, the table says STAY.
void ARP_MLAG_FsmStatusHandle(ARP_MLAG_ENTRY *entry, uint32_t event, ARP_COMP_CB *ctx)
{
    const uint32_t state = std::exchange(entry->CompFsmState, event + 1);
    if (state != entry->CompFsmState) {
        // Done before the action runs, so that nothing the action asks for is wiped out here.
        entry->due &= ARP_MLAG_CAME_UP;  // what the last change still asked for is void
    }
    if (const Action action = g_astArpMlagFsmStateTrans[state][event]) {
        action(entry, ctx);
    }
    ARP_FSM_AddRecord(entry->FsmRecord, state, entry->CompFsmState, event);
}

// Two bits: our link counts 2 and the M-LAG peer's 1. Ours up and the other down gives event 2,
// hence state 3, ARP_MLAG_LOCAL_UP. Values other than 1 count as down.
uint32_t ARP_DFS_GetMlagFsmEvent(const ARP_MLAG_ENTRY *entry)
{
    return 2 * (entry->LocalLinkState == 1) + (entry->PeerLinkState == 1);
}

// ---- records of the DFS component

void ARP_DFS_UpdateMlagEntry(ARP_DFS_CB *dfs, WireReader told, ARP_COMP_CB *ctx)
{
    const uint32_t vrId = told.U32(0), ifIndex = told.U32(4), mlagId = told.U32(8);
    const uint8_t local = told.U8(17), peer = told.U8(18);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "ARP update mlag entry success, ifIndex=%u, mLagId=%u, localLinkState:%u, peerLinkState:%u, "
                       "vrId:%u",
                       ifIndex, mlagId, local, peer, vrId);
    ARP_MLAG_ENTRY *entry = ARP_DFS_Mlag_SearchOrCreateEntry(dfs, mlagId, ctx);
    if (!entry) {
        return;
    }
    // Has to be worked out before the new state overwrites the old one below.
    const bool comesUp = entry->LocalLinkState == 0 && local != 0;
    entry->VrIndex = vrId;
    entry->LocalLinkState = local;
    entry->PeerLinkState = peer;
    // Spares the M-LAG when ARP_DFS_Mlag_HaDeleteEntryByFlag sweeps at the end of a batch.
    entry->DeleteFlag = 0;
    // Only a mark: the state machine runs in ARP_DFS_FinishMlags, so an M-LAG named several times
    // before that changes its state once, by the last record. Clearing isGone below also brings
    // back one that an earlier record had deleted.
    entry->isTold = true;
    entry->isGone = false;
    ARP_DFS_Mlag_SetIf(dfs, entry, ifIndex, ctx);
    // Comes after the states and the port are stored, so that the call gets the M-LAG as it is
    // told now.
    if (comesUp) {
        ARP_MLAG_ExpirePeerLinkARPTblByMlag(dfs, entry, ctx);
    }
    ARP_DFS_Mlag_Ha_Notify(entry, ARP_DFS_HA_UPDATE, ctx);
}

// Marks the M-LAG instead of freeing it. With both links set to 0 the state machine gets event 0
// in ARP_DFS_FinishMlags, which lets the hosts expire if a link was up, and only then is the M-LAG
// freed there. An unknown id and a repeated deletion do nothing.
void ARP_DFS_DeleteMlagEntry(ARP_DFS_CB *dfs, WireReader told, ARP_COMP_CB *ctx)
{
    ARP_MLAG_ENTRY *entry = ARP_MLAG_TREE::Find(dfs->pair.MlagTree, told.U32(8));
    if (entry && !entry->isGone) {
        ARP_DFS_Mlag_Ha_Notify(entry, ARP_DFS_HA_DELETE, ctx);
        entry->LocalLinkState = entry->PeerLinkState = 0;
        entry->isTold = entry->isGone = true;
    }
}

/// Counts the member of an M-LAG in its VLANs, or no more.
void ARP_DFS_CountMLagPort(const ARP_MLAG_ENTRY *entry, uint32_t isMember, ARP_COMP_CB *ctx)
{
    // Calls have to come in pairs, or the counts drift: ARP_DFS_Mlag_SetIf takes the old port out
    // with 0 before it counts the new one with 1. A port without an interface here has no VLANs to
    // count.
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    if (!port) {
        return;
    }
    for (const ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(port->pvs)) {
        ARP_PV_CountMLagPort(entry->VrIndex, entry->IfIndex, pv.vlan, isMember, ctx);
    }
}

// Setting port 0 comes first, since it takes the M-LAG out of the counts and the port tree, for
// which its old port is needed. A caller that walks the tree must fetch the next M-LAG before this
// call.
void Free(ARP_DFS_CB *dfs, ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_DFS_Mlag_SetIf(dfs, entry, 0, ctx);
    ARP_MLAG_TREE::Remove(dfs->pair.MlagTree, *entry);
    ARP_Free(entry);
}

// ---- batches to the M-LAG peer

/// True when the M-LAG peer has to be told that the batch of an M-LAG begins or ends.
bool IsDue(const ARP_DFS_CB &dfs, ARP_MLAG_ENTRY &entry)
{
    // The first three tries go out on successive calls. After that the M-LAG waits until TickCount
    // is a multiple of 60, so at 120, then 180.
    if (entry.WaitBatchAckTimes >= FAST_TRIES && dfs.TickCount % MINUTE != 0) {
        return false;
    }
    // A running batch is over once the buffer is empty and no push runs. Its end is then due in
    // this same call, with tries counted from 0 again.
    if (entry.BatchBackupStatus == ARP_MLAG_BATCH_RUNNING && dfs.buffer.Tree.count == 0 &&
        !ARP_DFS_PUSH_IsRunning(&dfs)) {
        entry.BatchBackupStatus = ARP_MLAG_BATCH_END;
        entry.WaitBatchAckTimes = 0;
    }
    return entry.BatchBackupStatus == ARP_MLAG_BATCH_BEGIN || entry.BatchBackupStatus == ARP_MLAG_BATCH_END;
}

void SendControls(ARP_DFS_CB *dfs, ARP_OutMessage &message, size_t length, ARP_COMP_CB *ctx)
{
    // Read before the send, because ARP_DFS_SendData uses this number and then raises CurTransNum.
    const uint32_t number = dfs->channel.CurTransNum;
    const uint32_t result = ARP_DFS_SendData(dfs, message, length, ctx);
    ARP_Debug_ProcessVrText(nullptr, dfs->VrIndex, 0, "DFS_SendBatchBackupCtlInfo", ctx,
                            "Send batch backup info. Trans:%u Result:%u ", number, result);
}

// ---- where an entry of the M-LAG peer is reached from here

bool Forwards(uint32_t port, uint32_t vlanId, ARP_COMP_CB *ctx)
{
    // The check answers 0 when the port carries the VLAN.
    const ARP_PV_KEY key = {port, static_cast<uint16_t>(vlanId)};
    return ARP_PV_CheckPV(&key, ctx) == 0;
}

// Finds the port for an entry of a bridge domain. Where PeVid is no plain VLAN of the port, the
// sub-interface for both tags is taken, provided it is a member of the domain. Otherwise the port
// itself serves, if its VLAN is bound to the same domain and forwarded there. The result is 0 when
// nothing fits or the domain is unknown.
uint32_t ARP_DFS_GetWorkIfIndexForVbdIf(uint32_t vrId, uint32_t port, const ARP_DFS_RCV_TBL *received, ARP_COMP_CB *ctx)
{
    constexpr uint8_t CARRIES = ARP_IF_LINK_UP | ARP_IF_PORT_UP;
    const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, received->BdId, ctx);
    if (!bd) {
        return 0;
    }
    if (!ARP_Check_IsPortVlan(port, received->PeVid, ctx)) {
        const uint32_t member = ARP_QINQ_IFNET_GetSubIf(port, received->PeVid, received->CeVid, ctx);
        const ARP_IFNET *ifnet = ARP_BD_IsBdMember(bd, member) ? ARP_IFNET_GetIfByIfIndex(member, ctx) : nullptr;
        // Both bits have to be set; an interface with only its link up or only its port up isn't
        // used.
        return ifnet && (ifnet->IfStatus & CARRIES) == CARRIES ? member : 0;
    }
    const bool isBound = ARP_BD_GetBdIdByVlanId(vrId, received->PeVid, ctx) == received->BdId;
    return isBound && Forwards(port, received->PeVid, ctx) ? port : 0;
}

// A bridge domain may use the peer link whenever that is up; a VLAN also has to be forwarded on
// it. For a VLAN, BdId holds the VLAN's number.
uint32_t ARP_DFS_GetValidPeerlinkPort(const ARP_DFS_CB *dfs, const ARP_DFS_RCV_TBL *received, ARP_COMP_CB *ctx)
{
    if (dfs->pair.PeerLinkState != 1) {
        return 0;
    }
    const bool carries =
        received->BdType == ARP_LINK_KIND_BD || Forwards(dfs->pair.PeerLinkIfIndex, received->BdId, ctx);
    return carries ? dfs->pair.PeerLinkIfIndex : 0;
}

}  // namespace

// A value of the wrong length is noted and dropped before anything is read from it. Record types
// other than MLAG_GONE count as updates.
void ARP_DFS_ProMlagEntry(ARP_DFS_CB *dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    if (record.value.Length() != MLAG_LENGTH) {
        ARP_DFS_Note(dfs->VrIndex, ctx, "ARP recevice mlag msg, len=%zu.", record.value.Length());
    } else if (record.type == MLAG_GONE) {
        ARP_DFS_DeleteMlagEntry(dfs, record.value, ctx);
    } else {
        ARP_DFS_UpdateMlagEntry(dfs, record.value, ctx);
    }
}

// Works in two walks. The first brings the state machines up to date and collects what is due,
// ARP_MLAG_FollowLinks then acts on that for all M-LAGs together, and the second clears what is
// done. M-LAGs that are gone are freed only in the second, so they are still in the tree while the
// others are dealt with.
bool ARP_DFS_FinishMlags(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    // Limits the work of one call. The sum is compared before each port, so it may end above the
    // limit: at 9,999 another port is still moved, at 10,000 the rest keep ARP_MLAG_MOVE for the
    // next call.
    constexpr uint32_t MOVED_AT_ONCE = 10'000;
    uint32_t moved = 0;
    uint8_t due = 0;
    for (ARP_MLAG_ENTRY &entry : Mlags(dfs->pair.MlagTree)) {
        // Reading clears the mark, so a later call that only goes on with moves doesn't run the
        // state machine again.
        if (std::exchange(entry.isTold, false)) {
            ARP_MLAG_FsmStatusHandle(&entry, ARP_DFS_GetMlagFsmEvent(&entry), ctx);
        }
        // The peer link can go down while hosts still wait for their move; they expire then.
        if ((entry.due & ARP_MLAG_MOVE) && dfs->pair.PeerLinkState != 1) {
            ARP_MLAG_ExpireEntries(&entry, ctx);
        } else if ((entry.due & ARP_MLAG_MOVE) && moved < MOVED_AT_ONCE) {
            moved += ARP_MLAG_MovePort(dfs, &entry, ctx);
            entry.due &= static_cast<uint8_t>(~ARP_MLAG_MOVE);
        }
        // Collected after the move above, so that a port which is finished asks for no further
        // call.
        due |= entry.due;
    }
    ARP_MLAG_FollowLinks(dfs, due, ctx);
    for (ARP_MLAG_ENTRY *entry = ARP_MLAG_TREE::First(dfs->pair.MlagTree), *next; entry; entry = next) {
        // Fetched first, since Free may release the M-LAG.
        next = ARP_MLAG_TREE::Next(dfs->pair.MlagTree, *entry);
        // Only a waiting move outlives this call; the other bits were handed to
        // ARP_MLAG_FollowLinks.
        entry->due &= ARP_MLAG_MOVE;
        if (entry->isGone) {
            Free(dfs, entry, ctx);
        }
    }
    if (due & ARP_MLAG_MOVE) {
        ARP_DFS_StartBackupTimer(dfs, ctx);
    }
    return !(due & ARP_MLAG_MOVE);
}

ARP_MLAG_ENTRY *ARP_DFS_Mlag_SearchOrCreateEntry(ARP_DFS_CB *dfs, uint32_t mlagId, ARP_COMP_CB *ctx)
{
    // The function makes an entry only when the id is missing. If there is no memory, its null
    // becomes the result.
    return ARP_MLAG_TREE::FindOrAdd(dfs->pair.MlagTree, mlagId, [&] {
        auto *created = ARP_New<ARP_MLAG_ENTRY>(ARP_MEM_DFS, ctx);
        if (created) {
            created->DfsPid = dfs->DfsPid;
            created->VrIndex = dfs->VrIndex;
            // The tree is ordered by this id, so it must not change while the M-LAG is in it.
            created->MlagId = mlagId;
            ARP_FSM_InitHistory(created->FsmRecord, EMPTY_STATE, EMPTY_EVENT);
        }
        return created;
    });
}

// Doesn't run the state machine, unlike a deletion that the DFS component tells. An unknown id is
// ignored.
void ARP_DFS_Mlag_DeleteEntry(ARP_DFS_CB *dfs, uint32_t mlagId, ARP_COMP_CB *ctx)
{
    if (ARP_MLAG_ENTRY *entry = ARP_MLAG_TREE::Find(dfs->pair.MlagTree, mlagId)) {
        Free(dfs, entry, ctx);
    }
}

void ARP_DFS_Mlag_DeleteAll(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    // Takes the first again and again, so no pointer to a next M-LAG has to outlive a Free.
    while (ARP_MLAG_ENTRY *entry = ARP_MLAG_TREE::First(dfs->pair.MlagTree)) {
        Free(dfs, entry, ctx);
    }
}

// The port tree is ordered by IfIndex, so the M-LAG has to leave it before the number changes and
// join it again afterwards. The old port is counted out while its number is still stored. Setting
// the same port again returns at once and so can't count it twice. Port 0 means no member and is
// kept out of the tree and the counts.
void ARP_DFS_Mlag_SetIf(ARP_DFS_CB *dfs, ARP_MLAG_ENTRY *entry, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (entry->IfIndex == ifIndex) {
        return;
    }
    ARP_DFS_CountMLagPort(entry, 0, ctx);
    PortTree::Remove(dfs->pair.mlagPorts, *entry);
    entry->IfIndex = ifIndex;
    dfs->pair.portsChanged = true;
    if (ifIndex != 0) {
        PortTree::Add(dfs->pair.mlagPorts, *entry, {ifIndex, entry->MlagId});
        ARP_DFS_CountMLagPort(entry, 1, ctx);
    }
}

// Marks all M-LAGs before a batch. ARP_DFS_UpdateMlagEntry takes the mark off those told again,
// and ARP_DFS_Mlag_HaDeleteEntryByFlag frees the rest, so the three belong in this order.
void ARP_DFS_Mlag_HaUpdateDeleteFlag(ARP_DFS_CB *dfs)
{
    for (ARP_MLAG_ENTRY &entry : Mlags(dfs->pair.MlagTree)) {
        entry.DeleteFlag = 1;
    }
}

void ARP_DFS_Mlag_HaDeleteEntryByFlag(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    for (ARP_MLAG_ENTRY *entry = ARP_MLAG_TREE::First(dfs->pair.MlagTree), *next; entry; entry = next) {
        next = ARP_MLAG_TREE::Next(dfs->pair.MlagTree, *entry);
        if (entry->DeleteFlag) {
            // Has to come before Free, as the id and the VR are read from the M-LAG.
            ARP_DFS_Mlag_Ha_DeleteEntry(entry->MlagId, entry->VrIndex, ctx);
            Free(dfs, entry, ctx);
        }
    }
}

ARP_MLAG_ENTRY *ARP_DFS_Mlag_FindEntryByIfIndex(const ARP_DFS_CB *dfs, uint32_t ifIndex)
{
    // The search gives the lowest id of this port, or the first M-LAG of a higher port, hence the
    // comparison below. With M-LAGs 4 and 9 both at port 7, {7, 0} finds 4.
    ARP_MLAG_ENTRY *entry = PortTree::AtOrAfter(dfs->pair.mlagPorts, {ifIndex, 0});
    return entry && entry->IfIndex == ifIndex ? entry : nullptr;
}

uint8_t ARP_DFS_Mlag_DueOfPort(const ARP_DFS_CB *dfs, uint32_t ifIndex)
{
    uint8_t due = 0;
    // M-LAGs of the same port are neighbours, so the walk ends at the first other port. Bits 0x1
    // and 0x10 of two M-LAGs add up to 0x11.
    for (const ARP_MLAG_ENTRY *entry = PortTree::AtOrAfter(dfs->pair.mlagPorts, {ifIndex, 0});
         entry && entry->IfIndex == ifIndex; entry = PortTree::Next(dfs->pair.mlagPorts, *entry)) {
        due |= entry->due;
    }
    return due;
}

uint32_t ARP_DFS_GetMlagIdByMlagIfindex(const ARP_DFS_CB *dfs, uint32_t ifIndex)
{
    // Port 0 stands for no member, so it is answered without a search.
    const ARP_MLAG_ENTRY *entry = ifIndex == 0 ? nullptr : ARP_DFS_Mlag_FindEntryByIfIndex(dfs, ifIndex);
    return entry ? entry->MlagId : 0;
}

uint32_t ARP_DFS_GetMlagIdByVrAndMlagIfindex(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    return dfs ? ARP_DFS_GetMlagIdByMlagIfindex(dfs, ifIndex) : 0;
}

// Packs the begins and ends that are due into as few messages as the longest length allows.
// Sending leaves BEGIN and END as they are, so an announcement is repeated, at the pace set by
// IsDue, until the status is changed elsewhere.
void ARP_MLAG_FsmBatchBackupTimeOut(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    const size_t longest = ARP_DFS_GetMaxMsgLen(dfs);
    // Without a process id there is no receiver, and a message too short for its head and one
    // record could announce nothing.
    if (dfs->DfsPid == 0 || longest < ARP_DFS_DATA_HEAD + ARP_DFS_CONTROL_RECORD) {
        return;
    }
    std::optional<ARP_OutMessage> message;
    size_t length = ARP_DFS_DATA_HEAD;
    for (ARP_MLAG_ENTRY &entry : Mlags(dfs->pair.MlagTree)) {
        if (!IsDue(*dfs, entry)) {
            continue;
        }
        // The next record wouldn't fit any more: what is collected goes out, and a new message is
        // begun for this M-LAG.
        if (message && length + ARP_DFS_CONTROL_RECORD > longest) {
            SendControls(dfs, *message, length, ctx);
            message.reset();
        }
        if (!message) {
            message.emplace(ARP_DFS_FlowCtrlMalloc(dfs, static_cast<uint32_t>(longest), ctx));
            length = ARP_DFS_DATA_HEAD;
            // The M-LAGs from here on wait for the next call. This one's try hasn't been counted
            // yet, and an earlier message has already been sent, so nothing collected is lost.
            if (!*message) {
                return;
            }
        }
        // Read after IsDue, which may just have turned a running batch into one that ends.
        const bool isBegin = entry.BatchBackupStatus == ARP_MLAG_BATCH_BEGIN;
        entry.WaitBatchAckTimes++;
        ARP_DFS_MsgStatistic(dfs, isBegin ? ARP_DFS_SND_PUSH_BEGIN : ARP_DFS_SND_PUSH_END);
        WireWriter out = message->Write();
        out.At(length).U16(isBegin ? ARP_DFS_DATA_BATCH_BEGIN : ARP_DFS_DATA_BATCH_END).U16(ARP_DFS_CONTROL_RECORD);
        out.U32(dfs->pair.GroupId).U32(entry.MlagId);
        length = out.Length();
    }
    if (message) {
        SendControls(dfs, *message, length, ctx);
    }
}

// Sets BEGIN whatever the status was before, even in the middle of a batch. M-LAGs whose link here
// isn't up keep their status. It sends nothing itself.
void ARP_DFS_Mlag_BeginBatches(ARP_DFS_CB *dfs)
{
    for (ARP_MLAG_ENTRY &entry : Mlags(dfs->pair.MlagTree)) {
        if (entry.LocalLinkState == 1) {
            entry.BatchBackupStatus = ARP_MLAG_BATCH_BEGIN;
            entry.WaitBatchAckTimes = 0;
        }
    }
}

// With the status NONE, IsDue finds nothing to announce for this M-LAG until a new batch is begun.
void ARP_MLAG_FsmStopBackupByMlag(ARP_MLAG_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_Debug_ProcessVrText(nullptr, entry->VrIndex, 0, "MLAG_FsmStopBackupByMlag", ctx,
                            "DFS down, stop to batch. mlag:%u, batchFlag:%u.", entry->MlagId, entry->BatchBackupStatus);
    entry->WaitBatchAckTimes = 0;
    entry->BatchBackupStatus = ARP_MLAG_BATCH_NONE;
}

// The M-LAG's own port here comes first, the peer link second. An entry of type ARP_TBL_TYPE_IF
// skips the M-LAG's port, as does one whose M-LAG is unknown or has no port here, so the peer link
// alone is left for them.
uint32_t ARP_DFS_GetWorkIfIndex(uint32_t vrId, const ARP_DFS_RCV_TBL *received, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    if (!dfs) {
        return 0;
    }
    const ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(dfs->pair.MlagTree, received->MlagId);
    uint32_t port = mlag && !(received->type & ARP_TBL_TYPE_IF) ? mlag->IfIndex : 0;
    // For a bridge domain the port may be replaced by one of its sub-interfaces. For a VLAN it
    // stays, or becomes 0 if it doesn't forward the VLAN.
    if (port != 0 && received->BdType == ARP_LINK_KIND_BD) {
        port = ARP_DFS_GetWorkIfIndexForVbdIf(vrId, port, received, ctx);
    } else if (port != 0 && !Forwards(port, received->BdId, ctx)) {
        port = 0;
    }
    return port != 0 ? port : ARP_DFS_GetValidPeerlinkPort(dfs, received, ctx);
}

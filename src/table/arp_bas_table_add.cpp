/*
 * Brings ARP entries into the table and ties them to what holds them: an interface, a port/VLAN,
 * the lists of incomplete entries and the wait list. A key is looked up first and an entry is made
 * on a miss; its data is filled in next, and ARP_TABLE_LinkToIfnetAndPV then announces and ties
 * it. Release runs the other way: the entry is withdrawn while its data still stands, then untied.
 * The lists hang from ctx->table and from the interface, so links and counters have to change
 * together through these functions.
 */
#include "table/arp_bas_table_add.h"

#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_rbp.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "interface/gateway_users.h"
#include "interface/interface_state.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/entry_thresholds.h"
#include "protocol/probing.h"
#include "security/arp_bas_sec_table.h"
#include "security/entry_limits.h"
#include "security/relay_users.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/arp_bas_table_update.h"
#include "table/arp_bas_vr.h"
#include "table/entry.h"
#include "table/entry_data.h"
#include "table/index.h"
#include "table/lifetime.h"

namespace {

constexpr uint32_t ENTRY_MISSING = 0x10001;
constexpr uint32_t CONFIRM_SECONDS = 60;

// The caller has searched for the key already, as nothing here looks for a duplicate. `owner` is
// null for a static entry. Null comes back when memory or the index refuses.
ARP_TBL_ENTRY *Create(const ARP_TBL_KEY &key, ARP_IFNET *owner, ARP_COMP_CB *ctx)
{
    auto *entry = ARP_New<ARP_TBL_ENTRY>(ARP_MEM_TABLE, ctx);
    if (!entry) {
        return nullptr;
    }
    // The store gets no key of its own and reads it from the entry, so the key comes first.
    entry->key = key;
    if (!ARP_ENTRY_Store(entry, owner, ctx)) {
        ARP_Free(entry);
        return nullptr;
    }
    // An interface's own addresses do not set off the look at the entry alarms; configured and
    // learnt entries do.
    if (key.ArpType != ARP_TBL_TYPE_IF) {
        ARP_PROTOCOL_FUNC_AlarmExceedEntries(ctx);
        ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntries(key.VrIndex, ctx);
    }
    return entry;
}

/// Who learns that an entry is on an interface no more.
uint8_t ReceiversOfRelease(const ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet)
{
    // One of the five conditions is enough to tell everybody. The peers are not decided here:
    // ARP_TABLE_ReleaseFromIfnet adds them in both cases.
    const bool isForAll = ifnet->AuthFlag == ARP_IF_AUTH_HOSTS || (entry->TblControlFlag & ARP_TBL_CONTROL_DETECTED) ||
                          ARP_IFNET_EndsVlans(ifnet) || ifnet->IfPhyType == ARP_IF_VLANIF ||
                          ifnet->IfPhyType == ARP_IF_VBDIF;
    return isForAll ? ARP_TO_ALL : ARP_TO_TABLES;
}

}  // namespace

// Asks the general limit first, and a second one by interface and type when that refuses. `ifnet`
// must be set, since it is read as soon as the first limit is hit.
bool ARP_TABLE_HasRoom(uint32_t room, uint32_t type, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ARP_SEC_PUB_CheckArpSpec(room, ifnet, ctx) == 0) {
        return true;
    }
    // The excess is recorded and the alarm looked at before the second check, so both happen even
    // for an entry that is let in after all.
    ARP_PADS_BuildExcpNode(ARP_EXCP_ARP_EXCEED, ARP_PADS_BOTH, {}, ctx);
    ARP_PROTOCOL_FUNC_AlarmExceedSpecsEntries(ifnet->VrIndex, ctx);
    if (ARP_SEC_PUB_CheckArpSpecForMngIf(ifnet, type, ctx) == 0) {
        return true;
    }
    // A refusal of another type, such as a backup entry, reaches the debug text below but not this
    // counter.
    if (type == ARP_TBL_TYPE_DYNAMIC || type == ARP_TBL_TYPE_CTL || type == ARP_TBL_TYPE_RD) {
        ARP_SEC_PROTOCOL_PUB_CntArpStat(ifnet->VrIndex, ARP_SEC_STAT_NO_ROOM, ctx);
    }
    ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                        "Drop ARP packet because ARP table number exceed the max spec. IfIndex = %u", ifnet->IfIndex);
    return false;
}

ARP_TBL_ENTRY *ARP_TABLE_SearchOrCreateStaticTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!key) {
        return nullptr;
    }
    // The type is overwritten in a copy, so the key of a learnt entry may be passed as well.
    ARP_TBL_KEY staticKey = *key;
    staticKey.ArpType = ARP_TBL_TYPE_STATIC;
    // Static entries are searched and stored without an owner: a key has one configured entry,
    // whichever interface it is bound to. One that exists is returned before the limit is asked,
    // so a full table does not stop a change to it.
    if (ARP_TBL_ENTRY *entry = ARP_INDEX_Find(staticKey, nullptr, ctx)) {
        return entry;
    }
    if (ARP_SEC_PUB_CheckArpComponentEntrySpec(ARP_SEC_MAKE_ROOM, ifnet, ctx) != 0) {
        return nullptr;
    }
    return Create(staticKey, nullptr, ctx);
}

// Static keys are refused because their entries have no owner. No limit is asked here;
// ARP_TABLE_AddFakeTable and ARP_TABLE_AddBDTable call ARP_TABLE_HasRoom beforehand.
ARP_TBL_ENTRY *ARP_TABLE_SearchOrCreateIfTable(ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    if (!ifnet || !key || key->ArpType == ARP_TBL_TYPE_STATIC) {
        return nullptr;
    }
    ARP_TBL_ENTRY *entry = ARP_INDEX_Find(*key, ifnet, ctx);
    return entry ? entry : Create(*key, ifnet, ctx);
}

// Goes in without asking ARP_TABLE_HasRoom, and is resolved at once because the MAC is the
// interface's own. A second call for the same address fills the entry again and announces it
// again.
uint32_t ARP_TABLE_AddIfTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    const ARP_TBL_KEY key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_IF};
    ARP_TBL_ENTRY *entry = ARP_TABLE_SearchOrCreateIfTable(ifnet, &key, ctx);
    if (!entry) {
        return ARP_RESULT_FAIL;
    }
    entry->MacAddr = ifnet->MacAddr;
    entry->ArpStatusFlag = ARP_TBL_STATUS_RESOLVED;
    entry->BridgeID = ifnet->IfVlanID;
    entry->FlowId = ARP_NO_FLOW;
    // On a VBDIF, IfVlanID is the number of a bridge domain and not a VLAN, so BridgeType has to
    // say how BridgeID is to be read.
    if (ifnet->IfPhyType == ARP_IF_VBDIF) {
        entry->BridgeType = ARP_LINK_KIND_BD;
        ARP_TABLE_DelBdSuppByTbl(entry, ifnet, ctx);
    }
    // Linking announces the entry, so its data must be complete by now.
    ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_NeedIfTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_IF};
    return ARP_TABLE_LookupTableByIf(&key, ifnet, ctx) ? ARP_RESULT_OK : ARP_TABLE_AddIfTable(ifnet, ipAddr, ctx);
}

ARP_TBL_ENTRY *ARP_TABLE_AddFakeTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // The room check comes last because it reports a refusal: a null argument or a silent
    // interface leaves no alarm behind.
    if (!key || !ifnet || ifnet->IfPhyType == ARP_IF_SILENT ||
        !ARP_TABLE_HasRoom(ARP_SEC_KEEP_INCOMPLETE, ARP_TBL_TYPE_DYNAMIC, ifnet, ctx)) {
        return nullptr;
    }
    ARP_TBL_KEY dynamicKey = *key;
    dynamicKey.ArpType = ARP_TBL_TYPE_DYNAMIC;
    ARP_TBL_ENTRY *entry = ARP_TABLE_SearchOrCreateIfTable(ifnet, &dynamicKey, ctx);
    if (!entry || entry->ArpStatusFlag == ARP_TBL_STATUS_RESOLVED) {
        return entry;  // what the forwarding engine knows can't be taken back by a question
    }
    const uint32_t fakeTime = ARP_PROTOCOL_PRI_GetArpFakeExpireTime(ifnet, key->IpAddr, 0, ctx);
    entry->ArpStatusFlag = ARP_TBL_STATUS_FAKE;
    entry->BridgeID = ifnet->IfVlanID;
    entry->BridgeType = ifnet->IfPhyType == ARP_IF_VBDIF ? ARP_LINK_KIND_BD : 0;
    ARP_ENTRY_Touch(entry);
    ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
    ARP_ENTRY_StartWait(entry, fakeTime, ifnet, ctx);
    // A repeated question for an unresolved address comes through here again. The entry then
    // leaves the list and enters it anew, which keeps the list in order of age.
    ARP_TABLE_LinkToFakeList(entry, ifnet, ctx);
    return entry;
}

uint32_t ARP_TABLE_AddBDTable(const ARP_TBL_KEY *key, ARP_IFNET *ifnet, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    if (!key || !ifnet || !data) {
        return ARP_RESULT_FAIL;
    }
    // A refusal by a limit ends as ARP_RESULT_OK; ARP_RESULT_FAIL is left for null arguments and
    // for an entry that could not be made.
    if (ARP_SEC_PROTOCOL_PUB_CheckArpLimit(data, key->IpAddr, ifnet, ctx) != 0 ||
        !ARP_TABLE_HasRoom(ARP_SEC_MAKE_ROOM, key->ArpType, ifnet, ctx)) {
        return ARP_RESULT_OK;
    }
    ARP_TBL_KEY ownKey = *key;
    // The type may change to ARP_TBL_TYPE_CTL in the copy. The later uses of `key` read just its
    // VR and address, which are the same in both.
    if (ownKey.ArpType != ARP_TBL_TYPE_CTL && ARP_TABLE_CanChangeToFlowTable(key->IpAddr, ifnet, data, ctx)) {
        ownKey.ArpType = ARP_TBL_TYPE_CTL;
    }
    ARP_TBL_ENTRY *entry = ARP_TABLE_SearchOrCreateIfTable(ifnet, &ownKey, ctx);
    if (!entry) {
        return ARP_RESULT_FAIL;
    }
    ARP_ENTRY_UntieFromPV(entry, ctx);  // one that was there may have moved, or waited for its end
    // Leaving the wait list and clearing DelFlag belong together: otherwise a host that is heard
    // again could still be taken for one to delete.
    ARP_TABLE_RemoveTbl2WaitList(entry, ctx);
    entry->DelFlag = 0;
    entry->reason = data->reason;
    entry->LearnTime = 0;
    entry->MlagBatchFlag = 0;
    ARP_ENTRY_Touch(entry);
    // The old tunnel is let go before the new data overwrites it; ARP_ENTRY_TieToTunnel below ties
    // the entry by the new data.
    ARP_ENTRY_UntieFromTunnel(entry, ctx);
    ARP_TABLE_SetTableEthInfo(entry, data, ctx);
    // Asked after the data is in, since the data may have completed the entry. Without it the
    // entry stays on the fake list and gets no history.
    const bool isKnown = !ARP_ENTRY_IsIncomplete(entry);
    if (isKnown) {
        ARP_TABLE_ReleaseFromFakeList(entry, ctx);
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    // Learnt at second 1000, the entry gets 1060 here.
    entry->SendAckUnlockTime = now + CONFIRM_SECONDS;
    ARP_SEC_DelWaitAckNodeByKey(ifnet, entry, ctx);
    entry->IfIndex = ifnet->IfIndex;
    ARP_ENTRY_TieToTunnel(entry, ctx);
    ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
    if (isKnown) {
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_ADD, ctx);
        ARP_USER_DelRelayUsrByKey(key->VrIndex, key->IpAddr, ctx);
    }
    if (ctx->restart->SupportFlag == ARP_BIM_SUPPORTED && ctx->restart->FinishFlag == ARP_BIM_RESTORING) {
        entry->UpDateFlag = 1;
    }
    if (entry->key.ArpType != ARP_TBL_TYPE_BACKUP) {
        ARP_SEC_PROTOCOL_PUB_CntArpStat(ifnet->VrIndex, ARP_SEC_STAT_LEARNT, ctx);
    }
    if (!entry->UnAgeing) {
        // Up to here the field said why the entry came, and the history above was written with
        // that. The overwrite must therefore stay behind ARP_STAT_CreateTblHistory.
        entry->reason = ARP_TBL_REASON_EXPIRE;  // what it will go for
    }
    ARP_ENTRY_StartLife(entry, ifnet, ctx);

    ARP_MISS_Amer_DelAmerceNode(ifnet, key->IpAddr, ctx);
    ARP_USER_TRACE_DeleteUserTraceByKey(ifnet->IfIndex, key->IpAddr, ctx);
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        ARP_VLINK_VIPDETCT_Add(ifnet, entry, 1, ctx);
    }
    ARP_TABLE_ProcLocBSuppByAdd(entry, entry->WorkIfIndex, ctx);
    return ARP_RESULT_OK;
}

// Announces first and ties afterwards. An entry that has an interface keeps it: `ifnet` then
// serves for the announcement, and the limits are followed up instead of a new tie.
void ARP_TABLE_LinkToIfnet(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!entry->ifnet) {
        entry->IfIndex = ifnet->IfIndex;
    }
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_TABLES | ARP_TABLE_FollowersOfNew(entry, ifnet, ctx) | ARP_TO_PEERS,
                   ifnet, ctx);
    if (entry->ifnet) {
        ARP_ENTRY_FollowLimits(entry, ctx);
        return;
    }
    // The caller gets no result. A refused tie is noted as a host without a place, and the
    // diagnostic entry for success is skipped.
    if (!ARP_ENTRY_TieToIf(entry, ifnet, ctx)) {
        ARP_EVPN_VSTM_UpdataUserStatic(ARP_VSTM_HOST_WITHOUT_PLACE, entry->key.VrIndex, ctx);
        return;
    }
    ARP_PADS_AddDiagInfo(ifnet->IfIndex, entry->key.IpAddr, entry->WorkIfIndex, ARP_DIAG_OK, ctx);
}

// An entry that hangs from a port/VLAN stays there even if its port has changed. To move it, untie
// it first, as ARP_TABLE_AddBDTable does.
void ARP_TABLE_LinkToPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry) {
        return;
    }
    if (entry->pv) {
        return;
    }
    ARP_ENTRY_FollowPV(entry, ctx);
}

void ARP_TABLE_LinkToIfnetAndPV(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!entry || !ifnet) {
        return;
    }
    ARP_TABLE_LinkToIfnet(entry, ifnet, ctx);
    ARP_TABLE_LinkToPV(entry, ctx);
}

void ARP_TABLE_ReleaseFromIfnet(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = entry->ifnet;
    if (!ifnet) {
        return;
    }
    // Worked out while the entry is still tied, because the answer depends on the interface.
    const uint8_t receivers = ReceiversOfRelease(entry, ifnet);
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP TABLE ReleaseFromIfnet, write buffer, Ip:0x%x, FlushFlag:%d",
                           entry->key.IpAddr, receivers);
    }
    // Goes out before the untying, so that IfIndex still names the interface being left.
    ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, receivers | ARP_TO_PEERS, ifnet, ctx);
    ARP_POLICY_TellVrrpAddress(ifnet, entry->key.IpAddr, ctx);  // a group may still have it
    ARP_ENTRY_UntieFromIf(entry, ctx);
    entry->IfIndex = 0;
}

void ARP_TABLE_ReleaseFromPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry) {
        return;
    }
    if (!entry->pv) {
        return;
    }
    ARP_ENTRY_UntieFromPV(entry, ctx);
    entry->WorkIfIndex = 0;
    // Without a configured VLAN, these values came from the place that is given up and go back to
    // 0. An entry configured with VLAN 10 keeps 10.
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC && !(entry->FixFlag & ARP_TBL_FIX_VLAN)) {
        entry->BridgeID = 0;
        entry->PeVid = 0;
    }
}

void ARP_TABLE_ReleaseFromIfnetAndPV(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry) {
        return;
    }
    // The interface goes first, so that the withdrawal is sent while the entry still has the port
    // and VLAN that the second call clears.
    ARP_TABLE_ReleaseFromIfnet(entry, ctx);
    ARP_TABLE_ReleaseFromPV(entry, ctx);
}

void ARP_TABLE_ReleaseFromIfnetAndPVByDel(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (!entry) {
        return;
    }
    // Needs entry->ifnet and so must precede the untying.
    if (entry->ifnet && entry->ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        ARP_VLINK_VIPDETCT_ProcTblDel(entry->ifnet, entry, ctx);
    }
    ARP_ENTRY_UntieFromIf(entry, ctx);
    ARP_TABLE_ReleaseFromPV(entry, ctx);
}

void ARP_TABLE_LinkToFakeList(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // Taking the entry out first keeps the count right: with 5 entries, relisting one goes 5, 4, 5
    // and not to 6. `ifnet` must be the entry's owner, since the release takes it off the owner's
    // list.
    ARP_TABLE_ReleaseFromFakeList(entry, ctx);
    ARP_LIST_Add(ctx->table->fakeEntries, entry->fakeLink);
    ARP_LIST_Add(ifnet->fakeEntries, entry->ifFakeLink);
    ARP_VR_IncArpEntryCnt(entry->key.VrIndex, ARP_TBL_TYPE_FAKE, ctx);
}

// The state of fakeLink stands for both lists and the counter, so the three change together. For
// an entry that is not listed nothing happens, and callers need not check.
void ARP_TABLE_ReleaseFromFakeList(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC || !entry->fakeLink.Linked()) {
        return;
    }
    ARP_LIST_Remove(ctx->table->fakeEntries, entry->fakeLink);
    ARP_LIST_Remove(entry->owner->fakeEntries, entry->ifFakeLink);
    ARP_VR_DecArpEntryCnt(entry->key.VrIndex, ARP_TBL_TYPE_FAKE, ctx);
}

void ARP_TABLE_LinkTbl2WaitList(ARP_TBL_ENTRY *entry, uint32_t deleteFlag, ARP_COMP_CB *ctx)
{
    entry->DelFlag = deleteFlag != 0;
    ARP_TABLE_RemoveTbl2WaitList(entry, ctx);
    ARP_LIST_Add(ctx->table->waitList, entry->waitLink);
    // Set once an entry to delete has no interface. The |= keeps an earlier mark when a later
    // entry does not need it.
    ctx->table->leftEntries |= entry->DelFlag && !entry->ifnet;
    ARP_COR_JOB_Create(ARP_JOB_TABLE, 0, ctx);
}

// DelFlag stays as it is: whoever keeps the entry has to clear it too.
void ARP_TABLE_RemoveTbl2WaitList(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_LIST_Remove(ctx->table->waitList, entry->waitLink);
}

// What overlay hosts, members of bridge domains, the backup peer, commands and new entries remove from the table.

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/remote_requests.h"
#include "backup/remote_roles.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/arp_bas_vlan_mac.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "overlay/arp_bas_bd.h"
#include "statistics/mac_alarms.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/arp_bas_vr.h"
#include "table/arp_table_removal.h"
#include "table/entry.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

// Stands for all VRFs in the commands below, so a VRF can't have this number as its own index.
constexpr uint32_t EVERY = 0xFFFFFFFF;
// Used both when a static entry is withdrawn and when it is announced again, so that the same
// receivers hear of both.
constexpr uint8_t TO_USERS = ARP_TO_EUM | ARP_TO_VSTM;
// A reset shortens the timer of entries on this interface type instead of deleting them.
constexpr uint8_t IF_TYPE_PROBED_ONLY = 62;

// ---- overlay hosts

ARP_TBL_KEY KeyOfHost(const ARP_BD_NODE *bd, uint32_t ipAddr, const ARP_IFNET *ifnet)
{
    // The VR comes from the bridge domain and the VRF from its interface, so the interface has to
    // be found first.
    return {ipAddr, bd->VrId, ifnet->VrfIndex};
}

/// The dynamic or else the redirect entry of a host on its bridge domain's interface.
ARP_TBL_ENTRY *FindHost(const ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        return nullptr;
    }
    const ARP_TBL_KEY key = KeyOfHost(bd, ipAddr, ifnet);
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDyRdTbl(ifnet, &key, ctx);
    // The lookup may yield an entry that belongs to another interface. Handing it on would let a
    // message about this bridge domain delete or change a host elsewhere, so it is logged and
    // treated as not found.
    if (entry && entry->ifnet != ifnet) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "Del Rd table fail, Ifindex wrong. IP=0x%x, Table ifIndex=%d, vstm send ifIndex=%d", ipAddr,
                           entry->IfIndex, ifnet->IfIndex);
        return nullptr;
    }
    return entry;
}

bool IsRedirect(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_RD;
}

bool IsOverlayHost(const ARP_TBL_ENTRY *entry)
{
    return entry->key.CplxType & ARP_TBL_CPLX_SUPP_HOST;
}

/// A host that is here is known to no other device any more.
void BecomeLocal(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // The flag goes first, so that the entry no longer carries it when the standby is told.
    entry->key.CplxType &= ~ARP_TBL_CPLX_SUPP_HOST;
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY, entry->ifnet, ctx);
}

// ---- members of bridge domains

/// Runs a step for the entries of all interfaces whose bridge domains have changed members.
template <class Step>
void ForEachOfDomains(const ARP_IFM_BD_CHANGES &changes, ARP_COMP_CB *ctx, Step step)
{
    for (const ARP_IFM_CHANGED &domain : ARP_RBT_Each<&ARP_IFM_CHANGED::node>(changes.bds)) {
        if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(domain.id, ctx)) {
            // Steps may delete the entry they are given, so the walk must not depend on it once
            // the step has returned. Domains without an interface are passed over.
            ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { step(ifnet, entry); });
        }
    }
}

bool IsBehind(const ARP_TBL_ENTRY *entry, const ARP_IFM_BD_CHANGES &changes)
{
    // 0 means that the entry has no port, which must not match anything in the tree.
    return entry->WorkIfIndex != 0 && ARP_IFM_CHANGED_TREE::Find(changes.members, entry->WorkIfIndex);
}

void MemberDown(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // Asked before the type, so that an incomplete entry goes whatever else it is.
    if (ARP_ENTRY_IsIncomplete(entry)) {
        ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_BD_MEMBER_DOWN, ARP_STAT_DEL_IFINFOCHG, ctx);
    } else if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        // A static entry is configured and stays in the table; only its users hear that it can't
        // be used. ARP_TABLE_FlushTableBDMemUp announces it again.
        ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, TO_USERS, ifnet, ctx);
    } else if (ifnet->BrdcstDetEnable == 0) {
        // Passes the entry's own reason, which ARP_TABLE_DelTableBDMemDown has just set: an entry
        // already queued thus keeps its earlier one.
        ARP_ENTRY_DeleteOrQueue(entry, entry->reason, ARP_STAT_DEL_IFINFOCHG, ctx);
    } else {
        // With broadcast detection on, the host is asked for instead of being deleted, since it
        // may answer behind another member.
        ARP_ENTRY_AskSoon(entry, ifnet->BrdcstProbInterval, ARP_TBL_TIMEOUT_BD_MEMBER_DOWN, ctx);
    }
}

// ---- commands

template <class Step>
void ForEachStatic(ARP_COMP_CB *ctx, Step step)
{
    // The key is returned by value, so the walk can keep it when the step deletes the entry.
    ARP_TBL_TREE::Walk(
        ctx->table->staticEntries, [](const ARP_TBL_ENTRY &entry) { return entry.key; },
        [&](ARP_TBL_ENTRY &entry) { step(&entry); });
}

void DeleteConfigured(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // Counted first, because the entry must not be read any more once it has been deleted.
    ARP_ENTRY_CountDeleted(entry->IfIndex, ARP_STAT_DEL_STATICDEL, 1, ctx);
    ARP_TABLE_DelStaticTable(entry, ctx);
}

bool IsDifferentPlace(const ARP_TBL_ENTRY *one, const ARP_TBL_ENTRY *other)
{
    // Compares where the two were found, not their MAC addresses; the caller has done that
    // already.
    return one->IfIndex != other->IfIndex || one->WorkIfIndex != other->WorkIfIndex || one->PeVid != other->PeVid ||
           one->CeVid != other->CeVid || one->FlowId != other->FlowId;
}

}  // namespace

// Removes a host only if the controller set it and it lies on the domain's own interface. The
// result is ARP_RESULT_OK in any case, so a host that is already gone is no error.
uint32_t ARP_TABLE_DelArpTableByHostIp(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_OK;
    }
    const ARP_TBL_KEY key = KeyOfHost(bd, ipAddr, ifnet);
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (entry && entry->key.ArpType == ARP_TBL_TYPE_CTL && entry->ifnet == ifnet) {
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_CONTROLLER, ctx);
    }
    return ARP_RESULT_OK;
}

// The overlay no longer knows the host. A dynamic entry merely loses the overlay flag. A redirect
// entry is deleted if that flag was its only one, and becomes dynamic if the host was also heard;
// with other flags but not ARP_TBL_CPLX_HEARD it stays as it is.
uint32_t ARP_TABLE_DelArpTableByHostInfo(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = FindHost(bd, ipAddr, ctx);
    if (!entry || !IsOverlayHost(entry)) {
        return ARP_RESULT_OK;
    }
    if (!IsRedirect(entry)) {
        BecomeLocal(entry, ctx);
    } else if (entry->key.CplxType == ARP_TBL_CPLX_SUPP_HOST) {
        // Equality, not a bit test: a further flag means that something besides the overlay
        // vouches for the entry.
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REDIRECT, ctx);
    } else if (entry->key.CplxType & ARP_TBL_CPLX_HEARD) {
        // Has to be cleared before the data is taken from the entry and the entry is updated from
        // it as a dynamic one.
        entry->key.CplxType &= ~ARP_TBL_CPLX_SUPP_HOST;
        ARP_TBL_DATA data{};
        ARP_TABLE_SetTblDataByOldTbl(&data, entry, ctx);
        ARP_TABLE_UpdateBDArpEx(entry, entry->ifnet, &data, ARP_TBL_TYPE_DYNAMIC, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_DelArpTableByHostInfoNew(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = FindHost(bd, ipAddr, ctx);
    // A static entry with the same key takes precedence, so the learnt one beside it is left
    // alone.
    if (!entry || ARP_TABLE_LookupStaticTable(&entry->key, ctx)) {
        return ARP_RESULT_OK;
    }
    if (!IsRedirect(entry)) {
        if (IsOverlayHost(entry)) {
            BecomeLocal(entry, ctx);
        }
        return ARP_RESULT_OK;
    }
    // The history records a deletion here although the entry is still in the table and its host is
    // asked for first.
    entry->reason = ARP_TBL_REASON_REDIRECT;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    // The wait is 1 in active mode 1 and 5 otherwise. The entry counts as not heard only once the
    // question was accepted; if not, its flags stay.
    if (ARP_ENTRY_AskSoon(entry, entry->ActiveMode == 1 ? 1 : 5, ARP_TBL_TIMEOUT_HOST_GONE, ctx)) {
        entry->key.CplxType &= ~ARP_TBL_CPLX_HEARD;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_DelArpRDTableByHostInfo(ARP_BD_NODE *bd, uint32_t ipAddr, uint32_t hostKind, ARP_COMP_CB *ctx)
{
    constexpr uint32_t REDIRECTED = 3;
    // For other kinds of host the entry stays null, so nothing is looked up or deleted and the
    // result is still ARP_RESULT_OK.
    ARP_TBL_ENTRY *entry = hostKind == REDIRECTED ? FindHost(bd, ipAddr, ctx) : nullptr;
    if (entry && IsRedirect(entry) && IsOverlayHost(entry)) {
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REDIRECT, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_DelTableByBdBindVlan(ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    // VLAN 0 is turned away because it would match entries that have no outer VLAN.
    if (!ifnet || vlanId == 0) {
        return ARP_RESULT_OK;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Only learnt entries behind a port whose subtype has ARP_TBL_SUB_PV_BY_PE_VID go; others
        // with the same outer VLAN don't depend on this binding.
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && entry->WorkIfIndex != 0 && entry->PeVid == vlanId &&
            (entry->TableSubType & ARP_TBL_SUB_PV_BY_PE_VID)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_BD_BIND_VLAN_DELETE, ctx);
        }
    });
    return ARP_RESULT_OK;
}

void ARP_TABLE_DelTableBDMemDown(ARP_COMP_CB *ctx)
{
    const ARP_IFM_BD_CHANGES &changes = ctx->ifm->memberDown;
    ForEachOfDomains(changes, ctx, [&](ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        if (!IsBehind(entry, changes) || ARP_TABLE_DelTableBDMemDownChk(entry, ctx) != ARP_RESULT_OK) {
            return;
        }
        // Set before the peer link and MemberDown deal with the entry, as MemberDown passes this
        // reason on.
        entry->reason = ARP_ENTRY_ReasonUnlessQueued(entry, ARP_TBL_REASON_BD_MEMBER_DOWN);
        ARP_MLAG_UpdateARPToPeerlinkByEVC(ifnet, entry, ctx);
        // The call above may move the entry to another port, hence the second test. If port 7 is
        // down and the entry now points to port 9, which isn't among the changed members, it
        // stays.
        if (IsBehind(entry, changes)) {  // else the peer device reaches it now
            MemberDown(ifnet, entry, ctx);
        }
    });
}

// Approves static and dynamic entries whose bridge domain still exists and has an interface.
// Redirect, backup and controller entries fail and are left alone when a member goes down.
uint32_t ARP_TABLE_DelTableBDMemDownChk(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const uint8_t type = entry->key.ArpType;
    if ((type != ARP_TBL_TYPE_STATIC && type != ARP_TBL_TYPE_DYNAMIC) || entry->BridgeID == 0) {
        return ARP_RESULT_FAIL;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(entry->key.VrIndex, entry->BridgeID, ctx);
    return bd && bd->ifIndex != 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_TABLE_FlushTableBDMemUp(ARP_COMP_CB *ctx)
{
    const ARP_IFM_BD_CHANGES &changes = ctx->ifm->memberUp;
    ForEachOfDomains(changes, ctx, [&](ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        if (!ARP_IFNET_IsUp(ifnet, ctx)) {
            return;
        }
        // Undoes the withdrawal in MemberDown, for entries behind the members that came up.
        if (entry->key.ArpType == ARP_TBL_TYPE_STATIC && IsBehind(entry, changes)) {
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, TO_USERS, ifnet, ctx);
        }
        // Runs for all entries of the interface, not just for those behind a changed member.
        if (ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(ifnet->VrIndex, ctx)) {
            ARP_MLAG_ExpirePeerLinkARPTblByEvcMlag(dfs, entry, ctx);
        }
    });
}

void ARP_TABLE_DelTableBDMemFlush(ARP_COMP_CB *ctx)
{
    const ARP_IFM_BD_CHANGES &changes = ctx->ifm->memberFlush;
    for (const ARP_IFM_CHANGED &domain : ARP_RBT_Each<&ARP_IFM_CHANGED::node>(changes.bds)) {
        if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(domain.id, ctx)) {
            ARP_TABLE_DelTableBDMemFlushByIf(ifnet, ctx);
        }
    }
    // The count of probes starts anew once all domains are worked off; without a changed domain it
    // is left as it is.
    if (changes.bds.count != 0) {
        ctx->table->FlushProbeNum = 0;
    }
}

// Takes the changed members from the context, not from its caller, so it has to run while
// memberFlush is still filled.
uint32_t ARP_TABLE_DelTableBDMemFlushByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_IFM_BD_CHANGES &changes = ctx->ifm->memberFlush;
    const bool isFast = ARP_VR_GetConvergeMode(ifnet->VrIndex, ctx) == ARP_CONVERGE_FAST;
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (!IsBehind(entry, changes)) {
            return;
        }
        // Fast convergence flushes the entry right here; otherwise it goes through its timeout,
        // with the flush as cause.
        if (isFast) {
            ARP_ENTRY_Flush(entry, ctx);
        } else {
            ARP_TABLE_TimeoutDynArpTable(entry, ARP_TBL_TIMEOUT_FLUSH, ctx);
        }
    });
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_SetDelFlagByType(uint32_t vrId, uint32_t vrfIndex, uint32_t type, ARP_COMP_CB *ctx)
{
    uint32_t total = 0;
    const auto reset = [&](ARP_IFNET &ifnet, ARP_TBL_ENTRY *entry) {
        // A redirect entry that was heard goes with a reset of any type. Resetting dynamic entries
        // thus takes it along, while one known from the overlay alone stays.
        const bool isHeardRemote = IsRedirect(entry) && (entry->key.CplxType & ARP_TBL_CPLX_HEARD);
        if ((vrfIndex != EVERY && entry->key.VrfIndex != vrfIndex) || (entry->key.ArpType != type && !isHeardRemote) ||
            ARP_ENTRY_IsDoomed(entry)) {
            return;
        }
        // These entries get their timer set to 1 and end by ageing. They don't count towards the
        // total.
        if (ARP_IFNET_IsManagement(&ifnet) || ifnet.IfType == IF_TYPE_PROBED_ONLY) {
            entry->TimeoutType = ARP_TBL_TIMEOUT_AGING;
            ARP_TABLE_UpdateTableTimer(entry, 1, 0, ctx);
        } else if (ARP_ENTRY_IsIncomplete(entry)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_RESET, ARP_STAT_DEL_FAKEDEL, ctx);
        } else {
            // Counted per interface here and once for the component after the walk. With three
            // learnt and two incomplete entries the total is 3, as incomplete ones are counted
            // under their own kind.
            total++;
            ARP_STAT_DelTbl_IncStat(ifnet.IfIndex, ARP_STAT_DEL_RESET, 1, ctx);
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_RESET, ctx);
        }
    };
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        // Backup entries are sought only where the interface has a backup group.
        if (ifnet.VrIndex != vrId || (type == ARP_TBL_TYPE_BACKUP && !ifnet.rbp)) {
            continue;
        }
        // The request is added before the walk, while the interface still has its entries.
        if (type == ARP_TBL_TYPE_DYNAMIC && ifnet.rbp) {
            ARP_RBPADP_AddReqNode(ifnet.rbp, &ifnet, ctx);
        }
        ARP_TABLE_WalkIf(&ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { reset(ifnet, entry); });
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Reset all Total Num = %u", total);
    ARP_STAT_DelTbl_Stat(ARP_STAT_DEL_RESET, total, ctx);
    // Failure means that no complete entry was deleted; timers may have been shortened and
    // incomplete entries removed all the same.
    return total != 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_TABLE_DelAllStaticTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    ForEachStatic(ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.VrIndex == vrId && (vrfIndex == EVERY || entry->key.VrfIndex == vrfIndex)) {
            // The alarm is withdrawn while the entry still exists to identify it.
            ARP_ALARM_MacMismatchDel(entry, ctx);
            DeleteConfigured(entry, ctx);
        }
    });
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_DelStaticEntryByPort(uint32_t vrId, uint32_t port, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    ForEachStatic(ctx, [&](ARP_TBL_ENTRY *entry) {
        // Both values must match exactly. Port 0 with VLAN 0 would hit the static entries of the
        // VR that are bound to neither.
        if (entry->key.VrIndex == vrId && entry->WorkIfIndex == port && entry->PeVid == vlanId) {
            DeleteConfigured(entry, ctx);
        }
    });
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_DelStaticEntryByFlowId(uint32_t vrId, uint32_t flowId, ARP_COMP_CB *ctx)
{
    ForEachStatic(ctx, [&](ARP_TBL_ENTRY *entry) {
        // Flow 0 would match the static entries without a flow, so callers should pass a real one.
        if (entry->key.VrIndex == vrId && entry->FlowId == flowId) {
            DeleteConfigured(entry, ctx);
        }
    });
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_DelBackupTblByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType != ARP_TBL_TYPE_BACKUP) {
            return;
        }
        // Set even when the entry survives, so one that is taken over carries this reason too. In
        // states other than the two below, nothing else happens to it.
        entry->reason = ARP_TBL_REASON_REMOTE;
        if (ifnet->backupState == ARP_RBP_RECEIVE) {
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REMOTE, ctx);
        } else if (ifnet->backupState == ARP_RBP_EQUAL) {
            ARP_RBP_TakeOverEntry(entry, ifnet, ARP_IFNET_IsUp(ifnet, ctx), ctx);
        }
    });
    // Counts the request, not the entries: one per call, even if none was found.
    ARP_RBP_RCV_MSG_Stat(ARP_RBP_RCV_DELETE_BY_IF, 1, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_TABLE_ExpireBackupEntry(ARP_IFNET *ifnet, uint32_t itemVersion, ARP_COMP_CB *ctx)
{
    if (!ifnet->rbp || ifnet->backupState == ARP_RBP_EQUAL) {
        return ARP_RESULT_OK;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Tests for equality, not for age: with version 5, entries of version 4 go, and so would
        // those of version 6.
        if (entry->key.ArpType != ARP_TBL_TYPE_BACKUP || entry->ItermVer == itemVersion) {
            return;
        }
        // An interface can have a backup group without this block, so the counter is optional
        // while the deletion isn't.
        if (ifnet->rbpCb) {
            ifnet->rbpCb->DelBackupEntryByVerNum++;
        }
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REMOTE, ctx);
    });
    return ARP_RESULT_OK;
}

// Prefers a victim on the interface that needs room and turns to the whole component if there is
// none. The interface may be null here, but not in ARP_TABLE_DelFirstFakeArpByIf.
uint32_t ARP_TABLE_DelFirstFakeArp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet && ARP_TABLE_DelFirstFakeArpByIf(ifnet, ctx) == ARP_RESULT_OK) {
        return ARP_RESULT_OK;
    }
    // The first in the list is the oldest only as long as new incomplete entries are appended at
    // its end.
    ARP_TBL_ENTRY *oldest = ARP_LIST_First<&ARP_TBL_ENTRY::fakeLink>(ctx->table->fakeEntries);
    return oldest ? ARP_TABLE_DelArpTableNoFresh(oldest, ctx) : ARP_RESULT_FAIL;
}

uint32_t ARP_TABLE_DelFirstFakeArpByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *oldest = ARP_LIST_First<&ARP_TBL_ENTRY::ifFakeLink>(ifnet->fakeEntries);
    return oldest ? ARP_TABLE_DelArpTableNoFresh(oldest, ctx) : ARP_RESULT_FAIL;
}

// Decides whether a learnt entry must give way to a static one for the same address; 1 means that
// it goes. The MAC address is compared first, then the place, as strictly as the static entry is
// bound to an interface or VLAN.
uint32_t ARP_TABLE_IsNeedDelDyn(const ARP_TBL_ENTRY *dynamicEntry, const ARP_TBL_ENTRY *staticEntry,
                                const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        return 1;
    }
    if (dynamicEntry->MacAddr != staticEntry->MacAddr) {
        // The alarm belongs to the static entry and names the learnt address that contradicts it.
        ARP_ALARM_MacMismatchAdd(staticEntry, dynamicEntry->MacAddr, ctx);
        return 1;
    }
    const bool hasVlan = staticEntry->FixFlag & ARP_TBL_FIX_VLAN;
    // A static entry without a VLAN is compared by the port's default one. With EthPVid 10 the
    // learnt entry must have 10; if the static entry fixes VLAN 20, it must have 20.
    const uint16_t vlanId = ifnet->ethTag && !hasVlan ? ifnet->ethTag->EthPVid : staticEntry->PeVid;
    const bool isSub = ifnet->IfPhyType == ARP_IF_SUB;
    if (staticEntry->FixFlag & ARP_TBL_FIX_INTERFACE) {
        // On a subinterface the static entry's port is compared with the learnt entry's interface,
        // elsewhere with its port. A learnt entry with an egress nickname never counts as the
        // same.
        const bool isSame = dynamicEntry->EgressNickName == 0 && dynamicEntry->IfIndex == staticEntry->IfIndex &&
                            staticEntry->WorkIfIndex == (isSub ? dynamicEntry->IfIndex : dynamicEntry->WorkIfIndex) &&
                            dynamicEntry->CeVid == staticEntry->CeVid && dynamicEntry->PeVid == vlanId &&
                            dynamicEntry->FlowId == staticEntry->FlowId;
        return !isSame || !ARP_TABLE_IsTnlInfoSame(dynamicEntry, staticEntry, ctx);
    }
    if (ifnet->IfPhyType == ARP_IF_VBDIF && ARP_Common_IsDC(ctx)) {
        // A learnt entry that points to a tunnel goes even if all its numbers match.
        return dynamicEntry->tunnel || IsDifferentPlace(dynamicEntry, staticEntry);
    }
    if (!ARP_IFNET_EndsVlans(ifnet) && isSub && hasVlan) {
        return dynamicEntry->PeVid != vlanId;
    }
    if (!ARP_IFNET_EndsVlans(ifnet) && !isSub && !hasVlan) {
        return ARP_MAC_GetMultiP(dynamicEntry->key.VrIndex, static_cast<uint16_t>(dynamicEntry->BridgeID),
                                 dynamicEntry->MacAddr, ctx) != nullptr;
    }
    // Whatever matched no case above gives way, such as a subinterface whose static entry fixes no
    // VLAN.
    return 1;
}

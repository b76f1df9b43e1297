/*
 * Selects entries by interface, port, VLAN, address or user and ends them in a way that depends on
 * their kind. Unbound static entries are reset in most cases, since they are configured and only
 * what was found of the host is outdated; learnt ones are deleted, queued or probed a last time.
 * Queued entries outlive the call, so code that takes an interface away must also untie them from
 * it. Going "slowly" runs through ProbeOut and the timer, going "fast" expires entries at once.
 */
#include "table/removal_causes.h"

#include <algorithm>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "interface/interface_state.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "security/arp_bas_sec_table.h"
#include "security/arp_bas_user.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_cfg.h"
#include "table/arp_bas_table_delete.h"
#include "table/entry.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/reset.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

constexpr uint32_t PV_NULL = 0x30001;
// As a flow ID, this matches entries of whatever flow.
constexpr uint32_t EVERY = 0xFFFFFFFF;

bool IsType(const ARP_TBL_ENTRY *entry, ARP_TBL_TYPE type)
{
    return entry->key.ArpType == type;
}

bool IsOverlay(const ARP_TBL_ENTRY *entry)
{
    return IsType(entry, ARP_TBL_TYPE_CTL) || IsType(entry, ARP_TBL_TYPE_RD);
}

/// Probes a host once more and then lets its entry go. One that is being probed already is left alone.
void ProbeOut(ARP_TBL_ENTRY *entry, uint16_t reason, uint32_t seconds, ARP_COMP_CB *ctx)
{
    // An entry that doesn't age isn't probed but expires right away. ARP_TABLE_DelTableBySpoofing,
    // for one, takes the timer from such entries.
    if (entry->UnAgeing) {
        entry->reason = reason;
        ARP_TABLE_ExpireTable(entry, ctx);
        return;
    }
    // The reason changes only if this call started the probe, so an entry that is being probed
    // already keeps its earlier one.
    if (ARP_ENTRY_ProbeSoon(entry, seconds, ARP_TBL_TIMEOUT_LAST_PROBE, ctx)) {
        entry->reason = ARP_ENTRY_ReasonUnlessQueued(entry, reason);
    }
}

void Note(const char *text, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", text);
}

/// An incomplete list that its step empties.
void DeleteAllIncomplete(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // The count is read once and bounds the loop: with 3 entries at the start there are at most 3
    // steps, even if the list doesn't shrink. A failed step ends it early.
    for (uint32_t left = ifnet->fakeEntries.count; left > 0; left--) {
        if (ARP_TABLE_DelFirstFakeArpByIf(ifnet, ctx) != ARP_RESULT_OK) {
            return;
        }
    }
}

}  // namespace

// ---- interfaces

void ARP_TABLE_DelTableByIfnet(ARP_IFNET *ifnet, uint32_t reason, ARP_COMP_CB *ctx)
{
    // Bound static, backup and overlay entries match neither case and stay as they are.
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (IsType(entry, ARP_TBL_TYPE_DYNAMIC)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_ENTRY_ReasonUnlessQueued(entry, reason), ARP_STAT_DEL_IFINFOCHG, ctx);
        } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_Reset(entry, reason, ctx);
        }
    });
}

void ARP_TABLE_DelTableUnderIfnetSlowly(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LAST_PROBE_SECONDS = 5;  // the interface may come back
    if (!ifnet) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // A static host counts here only on a VLAN interface and where it isn't marked as reached
        // through several ports; otherwise it stays untouched.
        const bool isFound = ifnet->IfPhyType == ARP_IF_VLANIF && ARP_ENTRY_IsUnboundStatic(entry) &&
                             !(entry->TblControlFlag & ARP_TBL_CONTROL_MULTIPORT);
        if (IsType(entry, ARP_TBL_TYPE_DYNAMIC) || isFound) {
            ProbeOut(entry, ARP_TBL_REASON_IF_DOWN, LAST_PROBE_SECONDS, ctx);
        } else if (IsOverlay(entry) && !ARP_ENTRY_IsDoomed(entry)) {
            entry->reason = ARP_TBL_REASON_IF_DOWN;
            ARP_ENTRY_Queue(entry, ctx);
        }
    });
}

void ARP_TABLE_DelArpTableByDelIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Comes first, while the entry and its address are still there to be read: the branches
        // below may delete it.
        ARP_SEC_ReplyPkt_SearchAndDelete(ifnet->IfIndex, entry->key.IpAddr, ctx);
        if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_IF_DEL, ctx);
        } else if (IsType(entry, ARP_TBL_TYPE_IF) || ARP_ENTRY_IsIncomplete(entry)) {
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        } else {
            entry->reason = ARP_TBL_REASON_IF_DEL;
            ARP_ENTRY_Queue(entry, ctx);
            ARP_NVO3_TABLE_To_BSuppTbl(entry, ifnet, ctx);
            // The port's key is copied before the entry is released from the port in the next
            // line. Entries that aren't static, or have no port, yield an empty key.
            const ARP_PV_KEY fixed = IsType(entry, ARP_TBL_TYPE_STATIC) && entry->pv ? entry->pv->key : ARP_PV_KEY{};
            ARP_TABLE_ReleaseFromIfnetAndPVByDel(entry, ctx);
            ARP_TABLE_ReleasePort(fixed, ifnet->VrIndex, ctx);
        }
    });
    // What the job still has to announce is held by its wait list alone from now on.
    while (ARP_TBL_ENTRY *entry = ARP_TBL_TREE::First(ifnet->entries.own)) {
        if (!ARP_ENTRY_IsDoomed(entry)) {
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);
            continue;
        }
        // A queued entry is not freed here, but nothing may lead from it to the interface any
        // more: its timer, tunnel and interface ties go before it is taken out.
        ARP_TABLE_RemoveTableTimer(entry, ctx);
        ARP_ENTRY_UntieFromTunnel(entry, ctx);
        ARP_ENTRY_UntieFromIf(entry, ctx);
        ARP_ENTRY_TakeOut(entry, ctx);
    }
    // What the interface holds without owning it is released, not deleted.
    while (ARP_TBL_ENTRY *entry = ARP_TBL_IF_TREE::First(ifnet->entries)) {
        ARP_TABLE_ReleaseFromIfnetAndPV(entry, ctx);
    }
    if (ifnet->IfPhyType == ARP_IF_VBDIF) {
        ARP_POLICY_TellVrrp(ifnet, ARP_CHANGE_DELETE, ARP_TO_USERS, ctx);
    }
}

void ARP_TABLE_ForgetIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    // Owned entries are freed straight away, without the queue. The second loop only unties what
    // is left, so those entries outlive the interface without pointing to it. Both loops rely on
    // each step removing the first entry.
    while (ARP_TBL_ENTRY *entry = ARP_TBL_TREE::First(ifnet->entries.own)) {
        ARP_TABLE_FreeTable(entry, ctx);
    }
    while (ARP_TBL_ENTRY *entry = ARP_TBL_IF_TREE::First(ifnet->entries)) {
        ARP_ENTRY_UntieFromPV(entry, ctx);
        ARP_ENTRY_UntieFromIf(entry, ctx);
    }
}

void ARP_TABLE_DelArpTableByVpnChange(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    uint32_t number = 0;
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_VPN_CHANGE, ctx);
        } else if (!IsType(entry, ARP_TBL_TYPE_STATIC)) {
            // Adds 1 for a known host and 0 for an incomplete entry: two known hosts and one open
            // question give 2.
            number += !ARP_ENTRY_IsIncomplete(entry);
            if (IsType(entry, ARP_TBL_TYPE_IF)) {
                ARP_TABLE_DelArpTableNoFresh(entry, ctx);
            } else {
                ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_VPN_CHANGE, ctx);
            }
        }
    });
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "DelbyVpnChange Total num is %u", number);
    // Must come before all policies of the interface are dropped, because the deletions it
    // announces are built from the address and MAC of each VRRP policy.
    ARP_TABLE_DelArpPolicyTable(ifnet, ctx);
    ARP_POLICY_DelPolicyByIfnet(ifnet, ctx);
}

void ARP_TABLE_DelArpPolicyTable(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool isAnnounced = ifnet->IfPhyType == ARP_IF_VBDIF && ifnet->DistriEnable != 1;
    // The loop deletes the policy it stands on, so the iteration must have fetched the next one
    // beforehand.
    for (ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        if (policy.policyType != ARP_POLICY_TYPE_VRRP) {
            continue;
        }
        if (isAnnounced) {
            // A zeroed entry on the stack serves as the carrier of the message; it never enters
            // the table. It is filled and written before the policy it is built from is deleted.
            ARP_TBL_ENTRY image{};
            ARP_TABLE_SetTblByVrrpInfo(&image, ifnet, policy.ipAddr, policy.mac);
            ARP_BUFFER_WriteVrrpTbl(&image, ARP_CHANGE_DELETE, ARP_TO_USERS, ifnet, ctx);
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP TABLE DelArpTableByVpnChange,ifindex = %u", ifnet->IfIndex);
        }
        ARP_POLICY_DelPolicy(ifnet, &policy, ctx);
    }
}

// Works in two passes. The first walks the address range of each removed network and queues what
// was learnt there; the second goes through all static entries of the interface, because their
// validity depends on the networks that are left and not only on those that went. The interface's
// addresses must already be without the removed ones, since both passes ask which networks still
// hold an address.
void ARP_TABLE_DelArpTableByDelIfIp(ARP_IFNET *ifnet, std::span<const ARP_IF_IPADDR> removed, ARP_COMP_CB *ctx)
{
    constexpr uint32_t NET_OR_BROADCAST = 2;
    if (ARP_IFNET_IsInterworking(ifnet->ceLocal)) {
        return;
    }
    // What another network serves stays.
    const auto isServed = [&](uint32_t ipAddr, uint32_t isInNet) {
        // Only a plain host address, result 1, can be served by a network that is left. For a
        // network or broadcast address the result is 2, so a learnt entry with one goes.
        return isInNet == 1 && !ARP_POLICY_IsIfNormalIp(ifnet, ipAddr, ctx);
    };
    uint32_t number = 0;
    for (const ARP_IF_IPADDR &address : removed) {
        // With a 24-bit mask the walk runs from last byte 0 to last byte 255 of the network. A
        // mask of 0 would give the whole address range.
        const uint32_t network = address.ipAddr & address.ipMask;
        ARP_TABLE_WalkIfRange(ifnet, network, network | ~address.ipMask, ctx, [&](ARP_TBL_ENTRY *entry) {
            // Static entries are left to the second pass; the interface's own and controller
            // entries stay altogether.
            const bool isKept =
                IsType(entry, ARP_TBL_TYPE_STATIC) || IsType(entry, ARP_TBL_TYPE_IF) || IsType(entry, ARP_TBL_TYPE_CTL);
            // An entry doomed for this very reason was counted before. Without the check, two
            // overlapping removed networks would count it twice; one doomed for another reason is
            // counted and takes the new reason.
            if (isKept || (ARP_ENTRY_IsDoomed(entry) && entry->reason == ARP_TBL_REASON_DEL_IP) ||
                isServed(entry->key.IpAddr, ARP_POLICY_CheckIPBelongNet(ifnet, entry->key.IpAddr, ctx))) {
                return;
            }
            number++;
            if (ARP_ENTRY_IsIncomplete(entry)) {
                ARP_ENTRY_CountDeleted(ifnet->IfIndex, ARP_STAT_DEL_FAKEDEL, 1, ctx);
                ARP_TABLE_DelArpTableNoFresh(entry, ctx);
                return;
            }
            entry->reason = ARP_TBL_REASON_DEL_IP;
            ARP_ENTRY_Queue(entry, ctx);
            ARP_NVO3_TABLE_To_BSuppTbl(entry, ifnet, ctx);
        });
    }
    // The first removed address with a mask other than 0, or the end of the span if there is none.
    // In that case unbound static entries are not reset below.
    const auto *network = std::ranges::find_if(removed, &ARP_IF_IPADDR::ipMask).base();
    const auto follow = [&](ARP_TBL_ENTRY *entry) {
        const uint32_t ipAddr = entry->key.IpAddr;
        // A bound entry for an address the device has just given up can become valid. The check
        // goes on after that, so it turns invalid again if no remaining network holds the address.
        if (ARP_ENTRY_IsBoundStatic(entry) &&
            std::ranges::find(removed, ipAddr, &ARP_IF_IPADDR::ipAddr) != removed.end()) {
            ARP_TABLE_ValidTbl(ifnet, entry, ARP_TBL_REASON_DEL_IP, ctx);  // it was the device's own
        }
        const uint32_t isInNet = ARP_POLICY_CheckIPBelongNet(ifnet, ipAddr, ctx);
        // Entries on an unnumbered interface stay, as there are no networks of its own to measure
        // them by.
        if (ifnet->IpUnnumber == 1 || isServed(ipAddr, isInNet) || isInNet == NET_OR_BROADCAST) {
            return;
        }
        // A bound entry keeps its port and is only marked invalid, while an unbound one is reset
        // and has to be found again.
        if (ARP_ENTRY_IsBoundStatic(entry)) {
            ARP_TABLE_InvalidTbl(ifnet, entry, ARP_TBL_REASON_DEL_IP, ctx);
        } else if (network != removed.data() + removed.size()) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                               "Delete short ARP static by ip del,ifindex = %x, ip = %x, mask = %x .", entry->IfIndex,
                               network->ipAddr, network->ipMask);
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_DEL_IP, ctx);
        }
    };
    // Configured entries follow the networks that are left, wherever they lie.
    ARP_TBL_STATIC_TREE::Walk(
        ifnet->entries.statics, [](const ARP_TBL_ENTRY &entry) { return entry.key; },
        [&](ARP_TBL_ENTRY &entry) { follow(&entry); });
    ARP_ENTRY_CountDeleted(ifnet->IfIndex, ARP_STAT_DEL_IPDEL, number, ctx);
}

void ARP_TABLE_DelTableByIfnetAndType(ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx)
{
    if (ifnet->ArpControlNum == 0) {
        return;
    }
    Note("Deload from openflow start!", ctx);
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == type) {
            ARP_ENTRY_Queue(entry, ctx);
        }
    });
    Note("Deload from openflow start!", ctx);
}

void ARP_TABLE_DelTblByEnDistribut(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Learnt entries without a tunnel stay. The reason isn't touched before queuing, and the
        // follow-up call comes after the walk, when the tunnelled ones are queued already.
        if (ARP_ENTRY_IsLearnt(entry) && ARP_ENTRY_HasTunnel(entry)) {
            ARP_ENTRY_Queue(entry, ctx);
        }
    });
    ARP_TABLE_ReAuthIfTblByEnDistribut(ifnet, ctx);
}

// ---- ports in VLANs

void ARP_TABLE_DelArpTableUnderPV(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    if (!pv) {
        return;
    }
    Note("UnderPv Entry", ctx);
    ARP_TABLE_WalkPV(pv, [&](ARP_TBL_ENTRY *entry) {
        if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_PV_DEL, ctx);
        } else if (IsType(entry, ARP_TBL_TYPE_DYNAMIC)) {
            // A known host may stay in the queue after this, so it is untied from the port first.
            // An incomplete entry is deleted without that step.
            if (!ARP_ENTRY_IsIncomplete(entry)) {
                ARP_TABLE_ReleaseFromPV(entry, ctx);
            }
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_PV_DEL, ctx);
        }
    });
}

void ARP_TABLE_ChooseDelArpTableModeUnderPV(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    // A null port, or one without entries, takes the slow way, which then finds nothing to do.
    if (ARP_TABLE_IsFastDelUnderPV(pv, ctx)) {
        ARP_TABLE_DelArpTableUnderPVFast(pv, ctx);
    } else {
        ARP_TABLE_DelArpTableUnderPVSlowly(pv, ctx);
    }
}

void ARP_TABLE_DelArpTableUnderPVSlowly(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    if (!pv) {
        return;
    }
    ARP_TABLE_WalkPV(pv, [&](ARP_TBL_ENTRY *entry) {
        if (IsType(entry, ARP_TBL_TYPE_DYNAMIC) || ARP_ENTRY_IsUnboundStatic(entry)) {
            // One second is left for the answer, where an interface that goes down gives five.
            ProbeOut(entry, ARP_TBL_REASON_PV_DOWN, 1, ctx);
        }
    });
}

void ARP_TABLE_DelArpTableUnderPVFast(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    if (!pv) {
        return;
    }
    ARP_Debug_EventText(pv->key.ifIndex, pv->key.vlanId, 0, ctx, "Delete ARP table under PV by fast mode");
    ARP_TABLE_WalkPV(pv, [&](ARP_TBL_ENTRY *entry) {
        if (IsType(entry, ARP_TBL_TYPE_DYNAMIC) || ARP_ENTRY_IsUnboundStatic(entry)) {
            // The reason has to be in place before the entry expires. No probe is sent, so hosts
            // that would still answer go too.
            entry->reason = ARP_TBL_REASON_PV_DOWN;
            ARP_TABLE_ExpireTable(entry, ctx);
        }
    });
}

bool ARP_TABLE_IsFastDelUnderPV(const ARP_PV *pv, ARP_COMP_CB *ctx)
{
    // The setting belongs to the VLAN interface, which is reached through an entry: the first one
    // speaks for the whole port. Without an entry, or without an interface behind it, the answer
    // is false, which means slow.
    const ARP_TBL_ENTRY *first = ARP_TABLE_GetFirstArpTableUnderPV(pv, ctx);
    if (!first) {
        return false;
    }
    if (!first->ifnet) {
        ARP_Debug_ErrorText(first->IfIndex, pv->key.vlanId, first->key.VrIndex, ctx,
                            "Cannot get vlanif information by arp table's ifindex");
        return false;
    }
    return first->ifnet->MemIfDelMode == 1;
}

ARP_TBL_ENTRY *ARP_TABLE_GetFirstArpTableUnderPV(const ARP_PV *pv, ARP_COMP_CB *ctx)
{
    // Accepts a null port, which gives null just as an empty one does. The note is written only if
    // there is an entry.
    ARP_TBL_ENTRY *first = pv ? ARP_LIST_First<&ARP_TBL_ENTRY::pvLink>(pv->entries) : nullptr;
    if (first) {
        ARP_MNT_BB_AddText(
            ctx->CompCid, ctx,
            "First ARP table info: IP=%u, VR=%u, VrfIndex=%u, IfIndex=%u, WorkIfIndex=%u, WorkMainIfIndex=%u",
            first->key.IpAddr, first->key.VrIndex, first->key.VrfIndex, first->IfIndex, first->WorkIfIndex,
            first->uiWorkMainIfIndex);
    }
    return first;
}

void ARP_TABLE_DelTableUnderPort(ARP_IFNET *port, ARP_COMP_CB *ctx)
{
    if (!port) {
        return;
    }
    // Known hosts are probed port by port, but incomplete entries go for the whole VLAN interface,
    // including questions that other ports might have answered.
    for (ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(port->pvs)) {
        ARP_TABLE_DelArpTableUnderPVSlowly(&pv, ctx);
        ARP_TABLE_DelFakeTableByVlan(pv.key.vlanId, port->VrIndex, ctx);
    }
}

// ---- VLANs

void ARP_TABLE_DelFakeTableByVlan(uint16_t vlanId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {vlanId, vrId};
    // A VLAN without an interface has no list to empty, so nothing happens.
    if (ARP_IFNET *vlanIf = ARP_VLAN_GetVlanIfByVlan(&key, ctx)) {
        DeleteAllIncomplete(vlanIf, ctx);
    }
}

void ARP_TABLE_DelTblBySubVlans(const ARP_VLAN_NODE *vlan, const std::bitset<1 << 16> &subVlans, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *vlanIf = ARP_IFNET_GetIfByIfIndex(vlan->IfIndex, ctx);
    if (!vlanIf) {
        return;
    }
    ARP_TABLE_WalkIf(vlanIf, ctx, [&](ARP_TBL_ENTRY *entry) {
        // The set has 65536 bits, one for each value a 16-bit VLAN field can hold, so the index
        // needs no range check.
        if (!subVlans[ARP_ENTRY_Vlan(entry)]) {
            return;
        }
        if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_SUB_VLAN_DEL, ctx);
        } else if (IsType(entry, ARP_TBL_TYPE_DYNAMIC)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_SUB_VLAN_DEL, ctx);
        }
    });
}

void ARP_TABLE_DelTableByFlush(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    Note("DelByflush Entry", ctx);
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Only the VLAN is matched here. Whether and how an entry ends is up to ARP_ENTRY_Flush,
        // which the interface-wide variant below calls for all entries.
        if (ARP_ENTRY_Vlan(entry) == vlanId) {
            ARP_ENTRY_Flush(entry, ctx);
        }
    });
}

void ARP_TABLE_DelTableByL3IfFlush(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { ARP_ENTRY_Flush(entry, ctx); });
}

void ARP_TABLE_DelTblByDot1q(ARP_IFNET *ifnet, uint16_t first, uint16_t last, ARP_COMP_CB *ctx)
{
    Note("DelByDot1q Entry", ctx);
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Both ends belong to the range: for 10 to 20, outer VLANs 10 and 20 are hit and 21 is
        // not. Equal ends select a single VLAN.
        if (entry->PeVid < first || entry->PeVid > last) {
            return;
        }
        if (ARP_ENTRY_IsLearnt(entry)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_DOT1Q_DEL, ARP_STAT_DEL_DOT1QDEL, ctx);
        } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
            // Deleting takes the statistic as an argument, resetting does not, so it is counted by
            // hand here.
            ARP_ENTRY_CountDeleted(ifnet->IfIndex, ARP_STAT_DEL_DOT1QDEL, 1, ctx);
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_DOT1Q_DEL, ctx);
        }
    });
}

void ARP_TABLE_DelArpTableByVCDown(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (!ARP_IFNET_CheckVCDown(ifnet, entry->PeVid, ctx)) {
            return;
        }
        if (IsType(entry, ARP_TBL_TYPE_DYNAMIC)) {
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_RGM_MSG, ctx);
        } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
            // Backup and bound static entries stay in the table, but where hosts are authorised
            // one by one, users are told that the host is gone. The order of the branches matters:
            // unbound static entries have been dealt with before.
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_RGM_MSG, ctx);
        } else if ((IsType(entry, ARP_TBL_TYPE_BACKUP) || ARP_ENTRY_IsBoundStatic(entry)) &&
                   ifnet->AuthFlag == ARP_IF_AUTH_HOSTS) {
            ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_USERS, ifnet, ctx);
        }
    });
}

// ---- virtual addresses

void ARP_TABLE_DelArpTableByVMac(ARP_IFNET *ifnet, const std::bitset<256> &groups, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // VRRP puts the group number in the last byte of its virtual MAC, so 0x0A there means
        // group 10. An ordinary MAC can end in the same byte; that is why the full address is
        // checked as well, after the cheap lookup in the set.
        const uint8_t group = entry->MacAddr.byte[5];
        if (ARP_ENTRY_IsLearnt(entry) && groups[group] && ARP_POLICY_CheckVMacByVrrpId(group, entry->MacAddr, ctx)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_VRRP, ctx);
        }
    });
}

void ARP_TABLE_DelTableByVrrpIp(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(ifnet, &key, ctx);
    // The lookup may yield an entry that belongs to another interface; that one is left alone.
    if (entry && entry->ifnet == ifnet) {
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_VRRP, ctx);
    }
}

// ---- users

void ARP_TABLE_DelByEumMsg(ARP_IFNET *ifnet, uint32_t flowId, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        const bool isOurs = IsType(entry, ARP_TBL_TYPE_DYNAMIC) || ARP_ENTRY_IsUnboundStatic(entry);
        // Overlay, backup and bound static entries stay even if their flow matches. The count is
        // taken before the deletion, after which the entry must not be used.
        if (isOurs && (flowId == EVERY || entry->FlowId == flowId)) {
            ARP_ENTRY_CountDeleted(ifnet->IfIndex, ARP_STAT_DEL_FLOWDEL, 1, ctx);
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_CHECK_FAIL, ctx);
        }
    });
}

void ARP_TABLE_DelTableBySpoofing(const ARP_VLAN_KEY *vlan, ARP_COMP_CB *ctx)
{
    constexpr uint8_t FROM_STATIC_USER = 1;
    const ARP_USER_VLAN_NODE *users = ARP_USER_FindVlan(vlan->vrId, vlan->vlanId, ctx);
    // The interface is looked up only if the VLAN has users, so the one null check below covers
    // both pointers.
    const ARP_IFNET *vlanIf = users ? ARP_VLAN_GetVlanIfByVlan(vlan, ctx) : nullptr;
    if (!vlanIf) {
        return;
    }
    for (const ARP_USER_DYN_L2_USR &user : ARP_RBT_Each<&ARP_USER_DYN_L2_USR::node>(users->users)) {
        const ARP_TBL_KEY key = {user.ipAddr, vlanIf->VrIndex, vlanIf->VrfIndex};
        // Static users are skipped by treating them as having no entry.
        ARP_TBL_ENTRY *entry = user.userType == FROM_STATIC_USER ? nullptr : ARP_TABLE_LookupBDOTbl(vlanIf, &key, ctx);
        if (!entry) {
            continue;
        }
        // Flow, MAC and VLAN must all agree with the known user. Then the user record vouches for
        // the entry: it loses its timer and doesn't age until ARP_TABLE_ResumeTableBySpoofing
        // starts its life again. A single difference means the entry contradicts the user, and it
        // is deleted at once.
        if (entry->FlowId == user.flowId && entry->MacAddr == user.inner.mac && ARP_ENTRY_Vlan(entry) == user.vlanId) {
            ARP_TABLE_RemoveTableTimer(entry, ctx);
            entry->UnAgeing = 1;
        } else {
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_OTHER, ctx);
        }
    }
}

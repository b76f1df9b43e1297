#include "mlag/link_failover.h"

#include <bitset>
#include <utility>

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/sightings.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table_add.h"
#include "table/entry.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/walk.h"

namespace {

constexpr uint32_t SOON = 5, VERY_SOON = 1;  // seconds
constexpr char MOVING[] = "DFS_UpdateARPToPeerLink";

bool IsEligible(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !ARP_ENTRY_IsIncomplete(entry);
}

bool IsOnPeerLink(const ARP_DFS_CB *dfs, const ARP_TBL_ENTRY *entry)
{
    return ARP_DFS_IsPeerLink(dfs, entry->WorkIfIndex);
}

/// Every entry on the interfaces of the VR's VLANs and bridge domains.
template <class Step>
void ForEntriesOfVr(uint32_t vrId, ARP_COMP_CB *ctx, Step step)
{
    const ARP_TIMER_HOLD hold(ctx);
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (ifnet.VrIndex == vrId && ARP_DFS_CheckDfsSupportIfType(&ifnet)) {
            ARP_TABLE_WalkIf(&ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { step(&ifnet, entry); });
        }
    }
}

/// Every host learnt in the VLANs of a port. Whoever told of it, from now on it is one of ours.
template <class Step>
void ForEntriesOfPort(uint32_t portIfIndex, ARP_COMP_CB *ctx, Step step)
{
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(portIfIndex, ctx);
    if (!port) {
        return;
    }
    const ARP_TIMER_HOLD hold(ctx);
    for (ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(port->pvs)) {
        ARP_TABLE_WalkPV(&pv, [&](ARP_TBL_ENTRY *entry) {
            if (IsEligible(entry) && entry->ifnet) {
                step(entry->ifnet, entry);
            }
        });
    }
}

void ForgetSource(ARP_TBL_ENTRY *entry)
{
    entry->Source &= static_cast<uint8_t>(~ARP_TBL_SOURCE_PEER);
}

/// Moves an entry as if its MAC had been seen on the peer link.
void MoveByMac(const ARP_DFS_CB *dfs, ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx)
{
    const ARP_MAC_UPD_INFO update = {.IpAddr = entry->key.IpAddr,
                                     .mac = entry->MacAddr,
                                     .VlanOrBdId = entry->BridgeID,
                                     .VrIndex = entry->key.VrIndex,
                                     .uiWorkIfindex = dfs->pair.PeerLinkIfIndex,
                                     .WorkMain = dfs->pair.PeerLinkIfIndex,
                                     .PeVid = entry->PeVid,
                                     .CeVid = entry->CeVid};
    ARP_PROTOCOL_ProcUpdateArpMsg(ifnet, &update, entry->BridgeType, reason, ctx);
}

/// Moves an entry of a bridge domain, where the peer link carries no VLANs of its own.
void ARP_MLAG_UpdateARPToPeerlinkByTbl(const ARP_DFS_CB *dfs, ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->pv) {
        ARP_TABLE_ReleaseFromPV(entry, ctx);
        entry->TableSubType &= static_cast<uint8_t>(~ARP_TBL_SUB_PV_BY_PE_VID);
    }
    entry->PeVid = entry->CeVid = 0;
    entry->WorkIfIndex = dfs->pair.PeerLinkIfIndex;
    ARP_ENTRY_FollowLimits(entry, ctx);
    ARP_ENTRY_StartLife(entry, ifnet, ctx);
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_ALL, ifnet, ctx);
}

/// The channel over which an interface's entries can move; null while the peer link is down.
const ARP_DFS_CB *ChannelFor(uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    if (dfs && dfs->pair.PeerLinkState == 0) {
        ARP_Debug_ProcessVrText(nullptr, vrId, 0, MOVING, ctx, "Peer link down,ready to expire arp,peerlinkState:%u.",
                                dfs->pair.PeerLinkState);
        return nullptr;
    }
    return dfs;
}

/// The M-LAG behind whose port an entry sits, unless it is down on both devices.
bool IsBehindLiveMlag(const ARP_DFS_CB *dfs, uint32_t port)
{
    const ARP_MLAG_ENTRY *mlag = port == 0 ? nullptr : ARP_DFS_Mlag_FindEntryByIfIndex(dfs, port);
    return mlag && mlag->CompFsmState != ARP_MLAG_ALL_DOWN;
}

/// Lets everything that an interface reaches over the peer link expire soon.
void ExpirePeerLink(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(ifnet->VrIndex, ctx);
    if (!dfs) {
        return;
    }
    const ARP_TIMER_HOLD hold(ctx);
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (IsEligible(entry) && IsOnPeerLink(dfs, entry)) {
            ARP_ENTRY_ProbeSoon(entry, VERY_SOON, ARP_TBL_TIMEOUT_AGING, ctx);
        }
    });
}

/// The same for the interface of a VLAN, or of the bridge domain to which that is bound, when the call ends.
void ExpireInVlan(const ARP_VLAN_KEY &key, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan) {
        return;
    }
    const ARP_BD_NODE *bd = vlan->VlanAttr & ARP_VLAN_BD_BOUND ? ARP_BD_GetBD(vlan->VrId, vlan->bdId, ctx) : nullptr;
    const ARP_IFNET *ifnet = bd ? ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx) : ARP_VLAN_GetVlanIfByVlan(&key, ctx);
    if (!ifnet) {
        return;
    }
    const ARP_MEM_HARMLESS harmless(ctx);
    if (!ARP_RBT_FindOrNew<ARP_IFM_CHANGED_TREE, &ARP_IFM_CHANGED::id>(ctx->ifm->offPeerLink, ifnet->IfIndex,
                                                                       ARP_MEM_IFNET, ctx)) {
        ExpirePeerLink(ifnet, ctx);
    }
}

/// The VLANs of all M-LAGs that came up, each once.
void ExpireInVlansOfMlags(const ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    std::bitset<0x10000> seen;
    for (const ARP_MLAG_ENTRY &mlag : ARP_RBT_Each<&ARP_MLAG_ENTRY::node>(dfs->pair.MlagTree)) {
        const ARP_IFNET *port = mlag.due & ARP_MLAG_CAME_UP ? ARP_IFNET_GetIfByIfIndex(mlag.IfIndex, ctx) : nullptr;
        if (!port) {
            continue;
        }
        for (const ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(port->pvs)) {
            if (pv.state == ARP_PV_FORWARDING && !seen.test(pv.key.vlanId)) {
                seen.set(pv.key.vlanId);
                ExpireInVlan({pv.key.vlanId, port->VrIndex}, ctx);
            }
        }
    }
}

uint8_t DueOf(const ARP_DFS_CB *dfs, uint32_t mlagId)
{
    const ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(dfs->pair.MlagTree, mlagId);
    return mlag ? mlag->due : uint8_t{0};
}

bool IsChosen(const ARP_MLAG_ENTRY *mlag)
{
    return mlag && mlag->isChosen;
}

bool IsPortChosen(const ARP_DFS_CB *dfs, uint32_t port)
{
    return port != 0 && IsChosen(ARP_DFS_Mlag_FindEntryByIfIndex(dfs, port));
}

}  // namespace

void ARP_MLAG_ForEntries(const ARP_DFS_CB *dfs, uint32_t vrId, ARP_COMP_CB *ctx,
                         void (*step)(ARP_TBL_ENTRY *, ARP_COMP_CB *))
{
    ForEntriesOfVr(vrId, ctx, [&](ARP_IFNET *, ARP_TBL_ENTRY *entry) {
        if (IsEligible(entry) &&
            (IsPortChosen(dfs, entry->WorkIfIndex) || IsPortChosen(dfs, entry->uiWorkMainIfIndex) ||
             IsChosen(ARP_MLAG_TREE::Find(dfs->pair.MlagTree, entry->MlagId)))) {
            step(entry, ctx);
        }
    });
}

void ARP_MLAG_FsmExpireAllPeerLinkTblInfo(const ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    ForEntriesOfVr(dfs->VrIndex, ctx, [&](ARP_IFNET *, ARP_TBL_ENTRY *entry) {
        if (IsEligible(entry) && IsOnPeerLink(dfs, entry)) {
            ARP_ENTRY_ProbeSoon(entry, SOON, ARP_TBL_TIMEOUT_DFS, ctx);
        }
    });
}

void ARP_MLAG_FsmDeleteAllBackupInfo(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    for (ARP_MLAG_ENTRY &mlag : ARP_RBT_Each<&ARP_MLAG_ENTRY::node>(dfs->pair.MlagTree)) {
        ARP_MLAG_FsmStopBackupByMlag(&mlag, ctx);
    }
    ForEntriesOfVr(dfs->VrIndex, ctx, [&](ARP_IFNET *, ARP_TBL_ENTRY *entry) {
        entry->MlagBatchFlag = 0;
        if (IsEligible(entry) && IsOnPeerLink(dfs, entry)) {
            ARP_ENTRY_ProbeSoon(entry, SOON, ARP_TBL_TIMEOUT_AGING, ctx);
        }
    });
}

void ARP_MLAG_ExpireEntries(ARP_MLAG_ENTRY *mlag, ARP_COMP_CB *ctx)
{
    mlag->due &= static_cast<uint8_t>(~ARP_MLAG_MOVE);
    ForEntriesOfPort(mlag->IfIndex, ctx, [&](ARP_IFNET *, ARP_TBL_ENTRY *entry) {
        ForgetSource(entry);
        ARP_ENTRY_ProbeSoon(entry, SOON, ARP_TBL_TIMEOUT_AGING, ctx);
    });
    mlag->due |= ARP_MLAG_EXPIRE | (ARP_QINQ_IFNET_IsMainIf(mlag->IfIndex, ctx) ? ARP_MLAG_EXPIRE_DOMAINS : 0);
}

void ARP_MLAG_MoveEntries(ARP_MLAG_ENTRY *mlag, ARP_COMP_CB *ctx)
{
    mlag->due |= ARP_MLAG_MOVE | (ARP_QINQ_IFNET_IsMainIf(mlag->IfIndex, ctx) ? ARP_MLAG_MOVE_DOMAINS : 0);
}

uint32_t ARP_MLAG_MovePort(const ARP_DFS_CB *dfs, const ARP_MLAG_ENTRY *mlag, ARP_COMP_CB *ctx)
{
    uint32_t moved = 0;
    ForEntriesOfPort(mlag->IfIndex, ctx, [&](ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        ForgetSource(entry);
        MoveByMac(dfs, ifnet, entry, 0, ctx);
        moved++;
    });
    return moved;
}

void ARP_MLAG_FollowLinks(const ARP_DFS_CB *dfs, uint8_t due, ARP_COMP_CB *ctx)
{
    if (due & ARP_MLAG_CAME_UP) {
        ExpireInVlansOfMlags(dfs, ctx);
    }
    if (due & ARP_MLAG_EXPIRE) {
        ForEntriesOfPort(dfs->pair.PeerLinkIfIndex, ctx, [&](ARP_IFNET *, ARP_TBL_ENTRY *entry) {
            if (DueOf(dfs, entry->MlagId) & ARP_MLAG_EXPIRE) {
                ForgetSource(entry);
                ARP_ENTRY_ProbeSoon(entry, SOON, ARP_TBL_TIMEOUT_DFS, ctx);
            }
        });
    }
    if (!(due & (ARP_MLAG_EXPIRE_DOMAINS | ARP_MLAG_MOVE_DOMAINS))) {
        return;
    }
    ForEntriesOfVr(dfs->VrIndex, ctx, [&](ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        if (ifnet->IfPhyType != ARP_IF_VBDIF || !IsEligible(entry)) {
            return;
        }
        const uint8_t dueOfPort = ARP_DFS_Mlag_DueOfPort(dfs, entry->uiWorkMainIfIndex);
        if ((dueOfPort & ARP_MLAG_MOVE_DOMAINS) && entry->WorkIfIndex != entry->uiWorkMainIfIndex &&
            !IsOnPeerLink(dfs, entry)) {
            ARP_MLAG_UpdateARPToPeerlinkByTbl(dfs, ifnet, entry, ctx);
        }
        if ((dueOfPort | DueOf(dfs, entry->MlagId)) & ARP_MLAG_EXPIRE_DOMAINS) {
            ARP_ENTRY_ProbeSoon(entry, SOON, ARP_TBL_TIMEOUT_AGING, ctx);
        }
    });
}

void ARP_MLAG_NumberEntries(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    if (!std::exchange(dfs->pair.portsChanged, false)) {
        return;
    }
    ForEntriesOfVr(dfs->VrIndex, ctx, [&](const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
            return;
        }
        if (!IsOnPeerLink(dfs, entry)) {  // those there keep the number of the M-LAG that they came from
            const bool isInDomain = ifnet->IfPhyType == ARP_IF_VBDIF;
            const uint32_t port = isInDomain ? entry->uiWorkMainIfIndex : entry->WorkIfIndex;
            entry->MlagId = ARP_DFS_GetMlagIdByMlagIfindex(dfs, port);
        }
    });
}

void ARP_MLAG_EndOfCall(ARP_COMP_CB *ctx)
{
    for (const ARP_IFM_CHANGED &gateway : ARP_RBT_Each<&ARP_IFM_CHANGED::node>(ctx->ifm->offPeerLink)) {
        if (const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(gateway.id, ctx)) {
            ExpirePeerLink(ifnet, ctx);
        }
    }
    ARP_RBT_FreeAll<ARP_IFM_CHANGED_TREE>(ctx->ifm->offPeerLink);
}

void ARP_MLAG_ExpirePeerLinkARPTblByEvcMlag(ARP_DFS_CB *dfs, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (dfs->pair.PeerLinkState != 0 && entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && IsOnPeerLink(dfs, entry)) {
        ARP_ENTRY_ProbeSoon(entry, VERY_SOON, ARP_TBL_TIMEOUT_AGING, ctx);
    }
}

void ARP_MLAG_ExpirePeerLinkARPTblByPvMlag(const ARP_PV *pv, uint32_t newState, ARP_COMP_CB *ctx)
{
    constexpr char TAG[] = "DFS_ExpirePeerLink";
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(pv->key.ifIndex, ctx);
    const ARP_DFS_CB *dfs = port ? ARP_DFS_GetDfsCbByVrId(port->VrIndex, ctx) : nullptr;
    if (!dfs || dfs->pair.PeerLinkIfIndex == 0 || dfs->pair.PeerLinkState == 0) {
        return;
    }
    if (pv->state == newState) {
        ARP_Debug_ProcessText(port, 0, TAG, ctx, "PV:Recevice PV up repeatedly, port:%u vlanid:%u", port->IfIndex,
                              pv->key.vlanId);
        return;
    }
    const ARP_MLAG_ENTRY *mlag = ARP_DFS_Mlag_FindEntryByIfIndex(dfs, port->IfIndex);
    if (mlag && mlag->LocalLinkState != 0) {
        ExpireInVlan({pv->key.vlanId, port->VrIndex}, ctx);
        ARP_Debug_ProcessText(port, 0, TAG, ctx, "PV status up, mlagID=%u, vlanID=%u", mlag->MlagId, pv->key.vlanId);
    }
}

void ARP_MLAG_ExpirePeerLinkARPTblByMlag(const ARP_DFS_CB *dfs, ARP_MLAG_ENTRY *mlag, ARP_COMP_CB *)
{
    if (dfs->pair.PeerLinkState != 0) {
        mlag->due |= ARP_MLAG_CAME_UP;
    }
}

void ARP_MLAG_UpdateARPToPeerlinkByPV(ARP_PV *pv, uint32_t newState, uint32_t reason, ARP_COMP_CB *ctx)
{
    const uint32_t portIndex = pv->key.ifIndex, vlanId = pv->key.vlanId;
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(portIndex, ctx);
    const ARP_DFS_CB *dfs = port ? ARP_DFS_GetDfsCbByVrId(port->VrIndex, ctx) : nullptr;
    const ARP_MLAG_ENTRY *mlag = dfs ? ARP_DFS_Mlag_FindEntryByIfIndex(dfs, portIndex) : nullptr;
    if (!mlag) {
        return;
    }
    if (pv->state == newState) {
        ARP_Debug_ProcessText(port, 0, MOVING, ctx, "PV:Recevice PV down repeatedly, mlagid:%u vlanid:%u.", portIndex,
                              vlanId);
        return;
    }
    if (dfs->pair.PeerLinkState == 0) {
        ARP_Debug_ProcessText(port, 0, MOVING, ctx, "PV:Peer link down, ready to expire, peerlinkState:%u.",
                              dfs->pair.PeerLinkState);
        return;
    }
    if (mlag->CompFsmState == ARP_MLAG_ALL_DOWN) {
        ARP_Debug_ProcessText(port, 0, MOVING, ctx, "PV:Mlag all down, ready to expire arp, mlagid:%u.", mlag->MlagId);
        return;
    }
    ARP_Debug_ProcessText(port, 0, MOVING, ctx, "Recevice PV down to update arp, mlagid:%u portindex:%u,vlanid:%u.",
                          mlag->MlagId, portIndex, vlanId);
    ARP_TABLE_WalkPV(pv, [&](ARP_TBL_ENTRY *entry) {
        if (IsEligible(entry) && entry->ifnet) {
            MoveByMac(dfs, entry->ifnet, entry, reason, ctx);
        }
    });
}

void ARP_MLAG_UpdateARPToPeerlinkByEVC(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = IsEligible(entry) ? ChannelFor(ifnet->VrIndex, ctx) : nullptr;
    if (dfs && IsBehindLiveMlag(dfs, entry->uiWorkMainIfIndex)) {
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
        ARP_MLAG_UpdateARPToPeerlinkByTbl(dfs, ifnet, entry, ctx);
    }
}

void ARP_MLAG_UpdateAllARPToPeerlinkByEVC(const ARP_IFNET *member, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = ChannelFor(member->VrIndex, ctx);
    const ARP_BD_NODE *bd = dfs ? ARP_BD_GetBD(member->VrIndex, member->IfVlanID, ctx) : nullptr;
    ARP_IFNET *ifnet = bd ? ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx) : nullptr;
    if (!ifnet) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (ARP_ENTRY_Domain(entry) != 0 && entry->WorkIfIndex == member->IfIndex &&
            IsBehindLiveMlag(dfs, entry->uiWorkMainIfIndex)) {
            ARP_MLAG_UpdateARPToPeerlinkByEVC(ifnet, entry, ctx);
        }
    });
}

void ARP_MLAG_UpdateAllARPToPeerlinkByBdVlan(const ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    const ARP_DFS_CB *dfs = ifnet ? ChannelFor(ifnet->VrIndex, ctx) : nullptr;
    if (!dfs) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->PeVid == vlanId && (entry->TableSubType & ARP_TBL_SUB_PV_BY_PE_VID) &&
            IsBehindLiveMlag(dfs, entry->WorkIfIndex)) {
            ARP_MLAG_UpdateARPToPeerlinkByEVC(ifnet, entry, ctx);
        }
    });
}

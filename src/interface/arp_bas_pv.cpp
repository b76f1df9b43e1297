#include "interface/arp_bas_pv.h"

#include <utility>

#include "diagnostics/drop_codes.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/link_failover.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_l2proxy.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_mff.h"
#include "security/arp_bas_snp.h"
#include "table/arp_bas_table_delete.h"
#include "table/entry.h"
#include "table/entry_timers.h"
#include "table/removal_causes.h"
#include "table/walk.h"

namespace {

constexpr uint8_t PV_GONE = 254;  // no port/VLAN has this state: never taken for a repeated report
constexpr uint32_t MLAG_BY_DELETION = 4, MLAG_BY_DISCARD = 10, MLAG_BY_DOWN = 20;

using Entries = ARP_LIST_Each<&ARP_TBL_ENTRY::pvLink>;

uint16_t VlanOf(const ARP_PV &pv)
{
    return pv.key.vlanId;
}

bool HasBit(const uint8_t *bitmap, uint32_t vlanId)
{
    return (bitmap[vlanId / 8] >> (vlanId % 8)) & 1;
}

void LinkToVlan(ARP_PV &pv, ARP_VLAN_NODE &vlan)
{
    ARP_LIST_AddSorted<&ARP_PV::vlanLink>(vlan.pvs, pv,
                                          [&](const ARP_PV &other) { return other.key.ifIndex > pv.key.ifIndex; });
    pv.vlan = &vlan;
}

/// What can't be reached through the port any more goes, and what other services keep for it.
void DropIncomplete(ARP_PV *pv, uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_TABLE_DelFakeTableByVlan(pv->key.vlanId, vrId, ctx);
    ARP_NVO3_L2Proxy_DelSuppTableUnderPV(pv, ctx);
}

/// The M-LAG service compares the port/VLAN's state with the new one, so it is asked before that is stored.
void FollowState(ARP_PV *pv, const ARP_PV_MEMBER &member, ARP_COMP_CB *ctx)
{
    switch (member.state) {
    case ARP_PV_OFF:
        ARP_MLAG_UpdateARPToPeerlinkByPV(pv, member.state, MLAG_BY_DISCARD, ctx);
        ARP_TABLE_ChooseDelArpTableModeUnderPV(pv, ctx);
        DropIncomplete(pv, member.vrId, ctx);
        break;
    case ARP_PV_DOWN:
        ARP_MLAG_UpdateARPToPeerlinkByPV(pv, member.state, MLAG_BY_DOWN, ctx);
        ARP_PV_TimeoutDynArpTable(pv, ARP_TBL_TIMEOUT_PV_DISCARD, ctx);
        DropIncomplete(pv, member.vrId, ctx);
        break;
    case ARP_PV_FORWARDING:
        ARP_MLAG_ExpirePeerLinkARPTblByPvMlag(pv, member.state, ctx);
        break;
    default:
        break;
    }
}

/// Nothing can be reached through the port in this VLAN any more.
void ForgetHosts(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    ARP_MLAG_UpdateARPToPeerlinkByPV(pv, PV_GONE, MLAG_BY_DELETION, ctx);
    ARP_TABLE_DelArpTableUnderPV(pv, ctx);
    ARP_NVO3_L2Proxy_DelSuppTableUnderPV(pv, ctx);
    ARP_SNP_ProcPVDelete(pv->key.ifIndex, pv->key.vlanId, ctx);
}

/// Static hosts behind the port may be older than the port/VLAN.
void TakeStaticHosts(const ARP_PV &pv, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY vlan = {pv.key.vlanId, pv.vlan->VrId};
    const ARP_BD_NODE *bd = pv.vlan->bdId ? ARP_BD_GetBD(vlan.vrId, pv.vlan->bdId, ctx) : nullptr;
    ARP_IFNET *gateway = bd ? ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx) : ARP_VLAN_GetVlanIfByVlan(&vlan, ctx);
    if (!gateway || !std::exchange(gateway->entries.lackPort, false)) {
        return;
    }
    for (ARP_TBL_ENTRY &entry : ARP_RBT_Each<&ARP_TBL_ENTRY::ifNode>(gateway->entries.statics)) {
        if (!entry.pv) {
            ARP_ENTRY_FollowPV(&entry, ctx);
        }
    }
}

}  // namespace

ARP_PV *ARP_PV_GetPV(const ARP_PV_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *port = key ? ARP_IFNET_GetIfByIfIndex(key->ifIndex, ctx) : nullptr;
    return port ? ARP_PV_TREE::Find(port->pvs, key->vlanId) : nullptr;
}

ARP_PV *ARP_PV_SearchOrCreatePV(const ARP_PV_KEY *key, ARP_COMP_CB *ctx)
{
    if (ARP_PV *pv = ARP_PV_GetPV(key, ctx)) {
        return pv;
    }
    ARP_IFNET *port = key ? ARP_IFNET_GetIfByIfIndex(key->ifIndex, ctx) : nullptr;
    if (!port) {
        return nullptr;
    }
    const ARP_VLAN_KEY vlanKey = {key->vlanId, port->VrIndex};
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&vlanKey, ctx);
    ARP_PV *pv = vlan ? ARP_New<ARP_PV>(ARP_MEM_MAIN, ctx) : nullptr;
    if (!pv) {
        return nullptr;
    }
    pv->key = *key;
    ARP_PV_TREE::Add(port->pvs, *pv, key->vlanId);
    LinkToVlan(*pv, *vlan);
    ARP_PV_CountMLagPort(vlan->VrId, key->ifIndex, vlan, 1, ctx);
    TakeStaticHosts(*pv, ctx);
    return pv;
}

bool ARP_PV_HasStaticHosts(const ARP_PV &pv)
{
    const ARP_TBL_ENTRY *first = ARP_LIST_First<&ARP_TBL_ENTRY::pvLink>(pv.entries);
    return first && first->key.ArpType == ARP_TBL_TYPE_STATIC;
}

void ARP_PV_Destory(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    if (!pv) {
        return;
    }
    ForgetHosts(pv, ctx);
    ARP_PV_ClearAllArpTableFromPV(pv, ctx);
    ARP_LIST_Remove(pv->vlan->pvs, pv->vlanLink);
    ARP_PV_CountMLagPort(pv->vlan->VrId, pv->key.ifIndex, pv->vlan, 0, ctx);
    if (ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(pv->key.ifIndex, ctx)) {
        ARP_PV_TREE::Remove(port->pvs, *pv);
    }
    ARP_Free(pv);
}

void ARP_PV_Leave(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    if (!pv || (pv->servType == 0 && !ARP_PV_HasStaticHosts(*pv))) {
        ARP_PV_Destory(pv, ctx);
        return;
    }
    ForgetHosts(pv, ctx);
    pv->state = ARP_PV_OFF;
    pv->isMember = false;
    ARP_PV_UpdateStaticArpTable(pv, ctx);
    ARP_PV_ReleaseSetting(pv, ctx);  // static hosts that weren't configured for the port have left it
}

void ARP_PV_ReleaseSetting(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    if (!pv->isMember && pv->servType == 0 && pv->entries.count == 0) {
        ARP_PV_Destory(pv, ctx);
    }
}

void ARP_PV_DelAllPVFromPortIfnet(ARP_IFNET *port, ARP_COMP_CB *ctx)
{
    ARP_PV_TREE::Walk(port->pvs, VlanOf, [&](ARP_PV &pv) { ARP_PV_Destory(&pv, ctx); });
}

void ARP_PV_SetState(ARP_PV *pv, uint8_t state, ARP_COMP_CB *)
{
    if (!pv) {
        return;
    }
    pv->state = state;
}

uint32_t ARP_PV_CheckPV(const ARP_PV_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_PV *pv = ARP_PV_GetPV(key, ctx);
    if (!pv) {
        return ARP_DROP_NO_PV;
    }
    return pv->state == ARP_PV_FORWARDING ? 0U : ARP_DROP_PV_DOWN;
}

void ARP_PV_TimeoutDynArpTable(ARP_PV *pv, uint32_t mode, ARP_COMP_CB *ctx)
{
    if (!pv) {
        return;
    }
    ARP_TABLE_WalkPV(pv, [&](ARP_TBL_ENTRY *entry) { ARP_TABLE_TimeoutDynArpTable(entry, mode, ctx); });
}

void ARP_PV_ProcPVMsg(const ARP_PV_KEY *key, const ARP_PV_MEMBER *member, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(key->ifIndex, key->vlanId, member->vrId, ctx,
                        "ARP Rev PV msg Act = 0x%x, State = 0x%x, Port = 0x%x, Vlan = 0x%x", member->add, member->state,
                        key->ifIndex, key->vlanId);
    if (member->add == 0) {
        ARP_PV_Leave(ARP_PV_GetPV(key, ctx), ctx);
        return;
    }
    const ARP_PV *known = ARP_PV_GetPV(key, ctx);
    const bool isNews = !known || known->state != member->state;
    ARP_PV *pv = member->add == 1 ? ARP_PV_SearchOrCreatePV(key, ctx) : nullptr;
    if (!pv) {
        return;
    }
    if (isNews) {
        FollowState(pv, *member, ctx);
    }
    pv->state = member->state;
    pv->isMember = true;
    ARP_PV_UpdateStaticArpTable(pv, ctx);
    if (pv->state == ARP_PV_FORWARDING) {
        ARP_MFF_ProcPVAdd(key->ifIndex, key->vlanId, ctx);
    }
}

void ARP_PV_GetPVBitmap(const ARP_IFNET *port, ARP_PV_BITMAP (&byState)[ARP_PV_FORWARDING + 1])
{
    for (const ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(port->pvs)) {
        if (pv.state <= ARP_PV_FORWARDING) {
            byState[pv.state][pv.key.vlanId / 8] |= static_cast<uint8_t>(1 << (pv.key.vlanId % 8));
        }
    }
}

void ARP_PV_DelPVNotInBitmap(ARP_IFNET *port, const uint8_t *bitmap, ARP_COMP_CB *ctx)
{
    ARP_PV_TREE::Walk(port->pvs, VlanOf, [&](ARP_PV &pv) {
        if (!HasBit(bitmap, pv.key.vlanId)) {
            ARP_PV_Leave(&pv, ctx);
        }
    });
}

void ARP_PV_SetPVByBitmap(ARP_IFNET *port, const uint8_t *members, const uint8_t *off, const uint8_t *down,
                          const uint8_t *forwarding, ARP_COMP_CB *ctx)
{
    for (uint16_t vlanId = 1; vlanId <= ARP_VLAN_MAX; vlanId++) {
        const ARP_PV_KEY key = {port->IfIndex, vlanId};
        ARP_PV *pv = HasBit(members, vlanId) ? ARP_PV_SearchOrCreatePV(&key, ctx) : nullptr;
        if (!pv) {
            continue;
        }
        pv->isMember = true;
        if (HasBit(off, vlanId)) {
            pv->state = ARP_PV_OFF;
        }
        if (HasBit(down, vlanId)) {
            pv->state = ARP_PV_DOWN;
            ARP_PV_FastDelUnderPVDown(pv, ctx);
        }
        if (HasBit(forwarding, vlanId)) {
            pv->state = ARP_PV_FORWARDING;
            port->IfStatus |= ARP_IF_LINK_UP;
        }
    }
}

void ARP_PV_FastDelUnderPVDown(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    if (!ARP_TABLE_IsFastDelUnderPV(pv, ctx)) {
        return;
    }
    ARP_TABLE_WalkPV(pv, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        }
    });
}

void ARP_PV_ClearAllArpTableFromPV(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    if (!pv) {
        return;
    }
    for (ARP_TBL_ENTRY &entry : Entries(pv->entries)) {
        ARP_ENTRY_UntieFromPV(&entry, ctx);
    }
}

void ARP_PV_UpdateStaticArpTable(ARP_PV *pv, ARP_COMP_CB *ctx)
{
    const bool forwarding = pv->state == ARP_PV_FORWARDING;
    for (ARP_TBL_ENTRY &entry : Entries(pv->entries)) {
        if (entry.key.ArpType != ARP_TBL_TYPE_STATIC || !(entry.FixFlag & ARP_TBL_FIX_BD_VLAN)) {
            continue;
        }
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry.IfIndex, ctx);
        if (ifnet && ifnet->IfPhyType == ARP_IF_VBDIF && (!forwarding || (ifnet->IfStatus & ARP_IF_PROTOCOL_UP))) {
            ARP_ENTRY_Tell(&entry, forwarding ? ARP_CHANGE_ADD : ARP_CHANGE_DELETE, ARP_TO_USERS, ifnet, ctx);
        }
    }
}

void ARP_PV_CountMLagPort(uint32_t vrId, uint32_t ifIndex, ARP_VLAN_NODE *vlan, uint32_t add, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs = ifIndex == 0 ? nullptr : ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    if (!dfs || ARP_DFS_GetMlagIdByMlagIfindex(dfs, ifIndex) == 0) {
        return;
    }
    if (add) {
        vlan->mLagPortCnt++;
    } else if (vlan->mLagPortCnt > 0) {
        vlan->mLagPortCnt--;
    }
}

#include "overlay/domain_entries.h"

#include "backup/arp_cor_bim.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "mlag/link_failover.h"
#include "overlay/arp_bas_bd.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/walk.h"

namespace {

/// Runs a step for the entries of all interfaces whose bridge domains have changed members, but for those that wait for
/// their interface after a restart.
template <class Step>
void ForEachOfDomains(const ARP_IFM_BD_CHANGES &changes, ARP_COMP_CB *ctx, Step step)
{
    for (const ARP_IFM_CHANGED &domain : ARP_RBT_Each<&ARP_IFM_CHANGED::node>(changes.bds)) {
        ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(domain.id, ctx);
        if (ifnet && !ARP_BIM_IsAwaited(ifnet, ctx)) {
            ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { step(ifnet, entry); });
        }
    }
}

bool IsBehind(const ARP_TBL_ENTRY *entry, const ARP_IFM_BD_CHANGES &changes)
{
    return entry->WorkIfIndex != 0 && ARP_IFM_CHANGED_TREE::Find(changes.members, entry->WorkIfIndex);
}

void MemberDown(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (ARP_ENTRY_IsIncomplete(entry)) {
        ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_BD_MEMBER_DOWN, ARP_STAT_DEL_IFINFOCHG, ctx);
    } else if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_USERS, ifnet, ctx);
    } else if (ifnet->BrdcstDetEnable == 0) {
        ARP_ENTRY_DeleteOrQueue(entry, entry->reason, ARP_STAT_DEL_IFINFOCHG, ctx);
    } else {
        ARP_ENTRY_ProbeSoon(entry, ifnet->BrdcstProbInterval, ARP_TBL_TIMEOUT_BD_MEMBER_DOWN, ctx);
    }
}

}  // namespace

void ARP_TABLE_DelTableBDMemDown(ARP_COMP_CB *ctx)
{
    const ARP_IFM_BD_CHANGES &changes = ctx->ifm->memberDown;
    ForEachOfDomains(changes, ctx, [&](ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        if (!IsBehind(entry, changes) || ARP_TABLE_DelTableBDMemDownChk(entry, ctx) != ARP_RESULT_OK) {
            return;
        }
        entry->reason = ARP_ENTRY_ReasonUnlessQueued(entry, ARP_TBL_REASON_BD_MEMBER_DOWN);
        ARP_MLAG_UpdateARPToPeerlinkByEVC(ifnet, entry, ctx);
        if (IsBehind(entry, changes)) {  // else the M-LAG peer reaches it now
            MemberDown(ifnet, entry, ctx);
        }
    });
}

uint32_t ARP_TABLE_DelTableBDMemDownChk(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const uint8_t type = entry->key.ArpType;
    if ((type != ARP_TBL_TYPE_STATIC && type != ARP_TBL_TYPE_DYNAMIC) || ARP_ENTRY_Domain(entry) == 0) {
        return ARP_RESULT_FAIL;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(entry->key.VrIndex, ARP_ENTRY_Domain(entry), ctx);
    return bd && bd->ifIndex != 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_TABLE_FlushTableBDMemUp(ARP_COMP_CB *ctx)
{
    const ARP_IFM_BD_CHANGES &changes = ctx->ifm->memberUp;
    ForEachOfDomains(changes, ctx, [&](ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        if (!ARP_IFNET_IsUp(ifnet, ctx)) {
            return;
        }
        if (entry->key.ArpType == ARP_TBL_TYPE_STATIC && IsBehind(entry, changes)) {
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_USERS, ifnet, ctx);
        }
        if (ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(ifnet->VrIndex, ctx)) {
            ARP_MLAG_ExpirePeerLinkARPTblByEvcMlag(dfs, entry, ctx);
        }
    });
}

void ARP_TABLE_DelTableBDMemFlush(ARP_COMP_CB *ctx)
{
    const ARP_IFM_BD_CHANGES &changes = ctx->ifm->memberFlush;
    ForEachOfDomains(changes, ctx, [&](const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        if (!IsBehind(entry, changes)) {
            return;
        }
        if (ARP_VR_GetConvergeMode(ifnet->VrIndex, ctx) == ARP_CONVERGE_FAST) {
            ARP_ENTRY_Flush(entry, ctx);
        } else {
            ARP_TABLE_TimeoutDynArpTable(entry, ARP_TBL_TIMEOUT_FLUSH, ctx);
        }
    });
    if (changes.bds.count != 0) {
        ctx->table->FlushProbeNum = 0;
    }
}

void ARP_TABLE_DelTableByBdBindVlan(ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet || vlanId == 0) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && entry->WorkIfIndex != 0 && entry->PeVid == vlanId &&
            (entry->TableSubType & ARP_TBL_SUB_PV_BY_PE_VID)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_BD_BIND_VLAN_DELETE, ctx);
        }
    });
}

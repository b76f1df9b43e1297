#include "mlag/push_command.h"

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifnet.h"
#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "table/arp_bas_table.h"

namespace {

#define Refuse(vrId, ctx, ...) ARP_Debug_ProcessVrText(nullptr, vrId, 0, "DFS_DfsSyncAct", ctx, __VA_ARGS__)

/// Why an entry can't be sent to the M-LAG peer now, or null.
const char *ARP_SH_ACT_DfsSyncTblConditonCheck(const ARP_DFS_CB *dfs, const ARP_TBL_ENTRY *entry)
{
    const uint8_t type = entry->key.ArpType;
    if (ARP_ENTRY_IsIncomplete(entry)) {
        return "Table is fake";
    }
    if (type != ARP_TBL_TYPE_DYNAMIC && type != ARP_TBL_TYPE_IF) {
        return "Table type is wrong";
    }
    if (entry->DelFlag == 1) {
        return "Table is waiting to delete";
    }
    if (entry->AskTimes != 0) {
        return "Table is probing";
    }
    const bool isOnPeerLink = ARP_DFS_IsPeerLink(dfs, entry->WorkIfIndex);
    return isOnPeerLink ? "Table's out-interface is peerlink" : nullptr;
}

void ARP_SH_ACT_DfsSyncProc(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const uint32_t vrId = ifnet->VrIndex;
    ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(vrId, ctx);
    if (!dfs) {
        return;
    }
    if (!ARP_DFS_CheckDfsIsAvailable(vrId, ctx)) {
        Refuse(vrId, ctx, "[DFS] [SYNC ERR] Dfs status isn't available, fsmState=%u, dfsStatus=%u",
               dfs->channel.FsmState, dfs->pair.Status);
        return;
    }
    if (const char *refusal = ARP_SH_ACT_DfsSyncTblConditonCheck(dfs, entry)) {
        Refuse(vrId, ctx, "[DFS] [SYNC ERR] %s", refusal);
        return;
    }
    dfs->buffer.syncType |= ARP_DFS_SYNC_ACTION;
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_MLAG_PEER, ifnet, ctx);
    dfs->buffer.syncType &= static_cast<uint8_t>(~ARP_DFS_SYNC_ACTION);
}

}  // namespace

uint32_t ARP_SH_ACT_DfsSync(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 12);
    const uint32_t vrId = told.U32(0), ifIndex = told.U32(4), ipAddr = told.U32(8);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet || ifnet->VrIndex != vrId) {
        Refuse(vrId, ctx, "[DFS] [SYNC ERR] Ifnet(%u) isn't exist", ifIndex);
        return ARP_RESULT_OK;
    }
    if (!(ifnet->IfStatus & ARP_IF_PROTOCOL_UP)) {
        Refuse(vrId, ctx, "[DFS] [SYNC ERR] Ifnet(%u) is down", ifIndex);
        return ARP_RESULT_OK;
    }
    if (!ARP_DFS_CheckDfsSupportIfType(ifnet)) {
        Refuse(vrId, ctx, "[DFS] [SYNC ERR] IfType isn't VBDIF or VLANIF");
        return ARP_RESULT_OK;
    }
    const ARP_TBL_KEY key = {.IpAddr = ipAddr, .VrIndex = vrId, .VrfIndex = ifnet->VrfIndex};
    if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, &key, ctx)) {
        ARP_SH_ACT_DfsSyncProc(ifnet, entry, ctx);
    } else {
        Refuse(vrId, ctx, "[DFS] [SYNC ERR] arpTbl isn't exist, ifIndex=%u, ip=0x%x", ifIndex, ipAddr);
    }
    return ARP_RESULT_OK;
}

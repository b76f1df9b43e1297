#include "mlag/returned_records.h"

#include "interface/arp_bas_ifnet.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_bas_dfs_rcv_tbl.h"
#include "mlag/arp_dfs_active_rcv.h"
#include "mlag/arp_dfs_tbl_vxlan.h"
#include "mlag/full_push.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"

namespace {

/// The M-LAG of a returned batch control, when its batch stands at that step.
ARP_MLAG_ENTRY *FindBatch(const ARP_DFS_TOLD &told, uint16_t step)
{
    ARP_MLAG_ENTRY *mlag = ARP_MLAG_TREE::Find(told.dfs->pair.MlagTree, told.U32(8));
    if (!mlag) {
        return nullptr;
    }
    ARP_DFS_DebugRecord(told, "DFS_UpdateBatchCtlInfo", "Recevice Batch Info ack. type:%u BackFlag:%u",
                        WireReader(told.record).U16(0), mlag->BatchBackupStatus);
    return mlag->BatchBackupStatus == step ? mlag : nullptr;
}

bool ARP_DFS_ProcBatchBeginAck(const ARP_DFS_TOLD &told)
{
    ARP_DFS_DebugRecord(told, "DFS_ParseBackupAck", "Batch begin ack.");
    if (!ARP_DFS_CheckChannelTlvLen(told, ARP_DFS_CONTROL_RECORD)) {
        return false;
    }
    if (ARP_MLAG_ENTRY *mlag = FindBatch(told, ARP_MLAG_BATCH_BEGIN)) {
        mlag->WaitBatchAckTimes = 0;
        mlag->BatchBackupStatus = ARP_MLAG_BATCH_RUNNING;
        ARP_MLAG_FsmBackupAllTblInfo(told.dfs, ARP_DFS_PUSH_BATCHES, told.ctx);
    }
    return true;
}

bool ARP_DFS_ProcBatchEndAck(const ARP_DFS_TOLD &told)
{
    ARP_DFS_DebugRecord(told, "DFS_ParseBackupAck", "Batch end ack.");
    if (!ARP_DFS_CheckChannelTlvLen(told, ARP_DFS_CONTROL_RECORD)) {
        return false;
    }
    if (ARP_MLAG_ENTRY *mlag = FindBatch(told, ARP_MLAG_BATCH_END)) {
        mlag->WaitBatchAckTimes = 0;
        mlag->BatchBackupStatus = ARP_MLAG_BATCH_NONE;
    }
    return true;
}

/// The M-LAG peer took over a host that it had told us of itself, or that we reach through it. Who is right, the host
/// tells.
bool ARP_DFS_ProcAddTblAck(const ARP_DFS_TOLD &told)
{
    constexpr char TAG[] = "DFS_ParseBackupAck";
    constexpr uint8_t SYNC = ARP_DFS_TYPE_PERIODIC | ARP_DFS_TYPE_PUSH | ARP_DFS_TYPE_ACTION;
    ARP_COMP_CB *ctx = told.ctx;
    const uint32_t vrId = told.dfs->VrIndex;
    const ARP_DFS_LENGTH_CHECK check = ARP_DFS_RcvTblLenCheck(vrId, told.record, ctx);
    if (check == ARP_DFS_LENGTH_WRONG) {
        return false;
    }
    const ARP_DFS_RCV_TBL ours = ARP_DFS_ReadEntry(told.record, false);
    ARP_DFS_BUFFER_DelTblByTransNum(told.dfs, {ours.IfIndex, ours.IpAddr}, told.number);
    if (check == ARP_DFS_LENGTH_SKIP) {  // it was sent before this ceased to be a centralised gateway
        return true;
    }
    ARP_DFS_DebugRecord(told, TAG, "Add tbl ack. if:%u ip:0x%x trans:%u", ours.IfIndex, ours.IpAddr, told.number);
    if (ours.type & SYNC) {
        ARP_DFS_DebugRecord(told, TAG, "Add tbl ack, doesn't need to detect. if:%u ip:0x%x arpType:0x%x", ours.IfIndex,
                            ours.IpAddr, ours.type);
        return true;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ours.IfIndex, ctx);
    const ARP_TBL_KEY key = {.IpAddr = ours.IpAddr,
                             .VrIndex = ifnet ? ifnet->VrIndex : 0,
                             .VrfIndex = ifnet ? ifnet->VrfIndex : 0,
                             .ArpType = ARP_TBL_TYPE_DYNAMIC};
    ARP_TBL_ENTRY *entry = ifnet ? ARP_TABLE_LookupDTable(ifnet, &key, ctx) : nullptr;
    const bool isSettled = entry && entry->DelFlag != 1 && entry->AskTimes == 0;
    if (isSettled && ((entry->Source & ARP_TBL_SOURCE_PEER) || ARP_DFS_IsPeerLink(told.dfs, entry->WorkIfIndex))) {
        entry->Source &= static_cast<uint8_t>(~ARP_TBL_SOURCE_PEER);
        ARP_ENTRY_ProbeSoon(entry, 1, ARP_TBL_TIMEOUT_DFS, ctx);
        ARP_DFS_DebugRecord(told, TAG, "Add tbl ack, need to detect. if:%u ip:0x%x arpType:0x%x", ours.IfIndex,
                            ours.IpAddr, ours.type);
    }
    return true;
}

bool ARP_DFS_ProcDelTblAck(const ARP_DFS_TOLD &told)
{
    if (!ARP_DFS_CheckChannelTlvLen(told, ARP_DFS_DELETE_RECORD)) {
        return false;
    }
    const ARP_DFS_BUFFER_KEY key = {told.U32(12), told.U32(16)};
    ARP_DFS_BUFFER_DelTblByTransNum(told.dfs, key, told.number);
    ARP_DFS_DebugRecord(told, "DFS_ParseBackupAck", "Del tbl ack. if:%u ip:0x%x trans:%u", key.IfIndex, key.IpAddr,
                        told.number);
    return true;
}

bool ARP_DFS_DealCpuLevelAck(const ARP_DFS_TOLD &told)
{
    if (!ARP_DFS_CheckChannelTlvLen(told, ARP_DFS_CONTROL_RECORD)) {
        return false;
    }
    ARP_DFS_DebugRecord(told, "DFS_DealCpuLevelAck", "Proc upd cpu ack. trans:%u ", told.number);
    if (told.number == told.dfs->requests.CpuLevelTransNum) {
        told.dfs->requests.CpuLevelSendTime = told.dfs->requests.CpuLevelTransNum = 0;
        told.dfs->requests.CpuLevelWaitAck = 0;
    }
    return true;
}

bool ARP_DFS_DealRequestSynAck(const ARP_DFS_TOLD &told)
{
    if (told.record.Length() != ARP_DFS_CONTROL_RECORD) {
        ARP_DFS_ActiveRcvMsg(told.dfs, told.record, true, told.ctx);
        return true;
    }
    ARP_DFS_DebugRecord(told, "DFS_DealRequestSynAck", "Proc request sync ack. trans:%u ", told.number);
    if (told.number == told.dfs->requests.WaitAckTransNum) {
        told.dfs->requests.ReqSyncFlag = told.dfs->requests.ReqSyncTimes = 0;
    }
    return true;
}

}  // namespace

const ARP_DFS_RECORD_PROC ARP_DFS_RETURNED[6] = {ARP_DFS_ProcBatchBeginAck, ARP_DFS_ProcBatchEndAck,
                                                 ARP_DFS_ProcAddTblAck,     ARP_DFS_ProcDelTblAck,
                                                 ARP_DFS_DealCpuLevelAck,   ARP_DFS_DealRequestSynAck};

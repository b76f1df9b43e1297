#include "mlag/requests.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/cpu.h"
#include "frame/memory.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_msg_send.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

/// Sends a message with one record of 12 bytes; gives its number, or nothing when it could not be sent.
template <class Fill>
bool SendControl(ARP_DFS_CB *dfs, ARP_DFS_DATA_TYPE type, Fill fill, uint32_t *result, ARP_COMP_CB *ctx)
{
    constexpr size_t LENGTH = ARP_DFS_DATA_HEAD + ARP_DFS_CONTROL_RECORD;
    ARP_OutMessage message(ARP_DFS_FlowCtrlMalloc(dfs, LENGTH, ctx));
    if (!message) {
        return false;
    }
    WireWriter out = message.Write();
    fill(out.At(ARP_DFS_DATA_HEAD).U16(type).U16(ARP_DFS_CONTROL_RECORD));
    *result = ARP_DFS_SendData(dfs, message, LENGTH, ctx);
    return true;
}

void ARP_DFS_SendRequestSynMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    const uint32_t number = dfs->channel.CurTransNum;
    uint32_t result = 0;
    if (SendControl(
            dfs, ARP_DFS_DATA_REQUEST, [](WireWriter &) {}, &result, ctx)) {
        dfs->requests.WaitAckTransNum = number;
        ARP_Debug_ProcessVrText(nullptr, dfs->VrIndex, 0, "DFS_SendReqSyncMsg", ctx,
                                "Send request syn. Trans:%u Result:%u ", number, result);
    }
}

constexpr uint8_t LATER = 2;  // tries after which a request for the whole table waits longer

/// Memory may be short for hours: nobody is asked for a table that finds no place.
bool HasRoomForHosts(ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    return static_cast<bool>(ARP_Scratch<uint8_t>(ARP_MEM_TABLE, sizeof(ARP_TBL_ENTRY), ctx));
}

}  // namespace

void ARP_DFS_SendCpuLevel(ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        ARP_DFS_SendCpuLevelMsg(&vr.dfs, ctx);
    }
}

void ARP_DFS_SendCpuLevelMsg(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    const ARP_CPU_BLOCK &cpu = *ctx->cpu;
    const uint32_t number = dfs->channel.CurTransNum;
    uint32_t result = 0;
    if (dfs->pair.Status != 1) {
        return;
    }
    dfs->requests.CpuLevelSendTime = ARP_TIMER_PUB_GetCurSecond();
    dfs->requests.CpuLevelTransNum = number;
    dfs->requests.CpuLevelWaitAck = 1;  // also when it can't be sent now
    if (SendControl(
            dfs, ARP_DFS_DATA_CPU_LEVEL, [&](WireWriter &out) { out.U32(cpu.Usage).U8(cpu.Leverl); }, &result, ctx)) {
        ARP_Debug_ProcessVrText(nullptr, dfs->VrIndex, 0, "DFS_SendCpuLevelMsg", ctx,
                                "Send cpu level to dfs. Trans:%u Result:%u level:%u usage:%u", number, result,
                                cpu.Leverl, cpu.Usage);
    }
}

void ARP_DFS_CheckCpuLevelAck(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr uint32_t PATIENCE = 2;  // seconds
    if (dfs->requests.CpuLevelWaitAck && ARP_TIMER_PUB_GetCurSecond() - dfs->requests.CpuLevelSendTime > PATIENCE) {
        ARP_DFS_SendCpuLevelMsg(dfs, ctx);
    }
}

void ARP_DFS_AskAgain(ARP_DFS_CB *dfs)
{
    if (!dfs->requests.ReqSyncFlag) {
        dfs->requests.ReqSyncFlag = 1;
        dfs->requests.ReqSyncTimes = LATER;
    }
}

void ARP_DFS_RequestSynTimeout(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SECOND_TRY = 5, LATER_TRIES = 60, MOST_TRIES = 9;
    if (!dfs->requests.ReqSyncFlag || dfs->pair.Status != 1) {
        dfs->requests.ReqSyncFlag = dfs->requests.ReqSyncTimes = 0;
        return;
    }
    const uint32_t interval = dfs->requests.ReqSyncTimes == 0   ? 1
                              : dfs->requests.ReqSyncTimes == 1 ? SECOND_TRY
                                                                : LATER_TRIES;
    if (dfs->TickCount % interval != 0 || !HasRoomForHosts(ctx)) {
        return;
    }
    ARP_DFS_SendRequestSynMsg(dfs, ctx);
    if (++dfs->requests.ReqSyncTimes > MOST_TRIES) {
        dfs->requests.ReqSyncFlag = dfs->requests.ReqSyncTimes = 0;
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP dfs request sync doesn't receive ack, vr=%u", dfs->VrIndex);
    }
}

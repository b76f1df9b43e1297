/*
 * Answers queries about the component itself: its settings and counters, timer wheels, soft
 * restart and black box. Each entry point checks the arguments, writes into the page and returns
 * ARP_RESULT_OK even for wrong arguments, because the hint on the page is then the answer. The
 * paged ones take uiIndex as the position to show and set uiEnd to 0 while that position exists;
 * on the last page they leave it alone. They keep nothing between pages. The queries just read the
 * blocks of the context, apart from ARP_MNT_SoftRestartQuery, which empties the restart cache and
 * has it filled again.
 */
#include "diagnostics/show_component.h"

#include "backup/arp_bas_bim.h"
#include "backup/arp_cor_bim.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_innerdata.h"
#include "diagnostics/show_black_box.h"
#include "diagnostics/show_text.h"
#include "dux.h"
#include "frame/arp_bas_socket.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/cpu.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_ha.h"
#include "overlay/arp_bas_vxlan.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol.h"
#include "security/arp_bas_sec_suppresser.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/arp_stat_drop.h"
#include "table/arp_bas_table.h"

namespace {

void ARP_MNT_GetCompData(ARP_TextWriter &page, const ARP_COMP_CB *ctx)
{
    ARP_MNT_AddLines(page, {{"CompPid", ctx->CompPid},
                            {"CompCid", ctx->CompCid},
                            {"MastCompCid", ctx->MastCompCid},
                            {"SlaveCompCid", ctx->SlaveCompCid},
                            {"CompWorkMode", ctx->CompWorkMode},
                            {"CompHaStage", ctx->CompHaStage},
                            {"RecoveryFlag", ctx->RecoveryFlag},
                            {"NodeId", ctx->NodeId},
                            {"LrID", ctx->LrID},
                            {"HInitErr", ctx->HInitErr},
                            {"CpuOverState", ctx->cpu->CpuOverState}});
}

void ARP_MNT_GetTimerData(ARP_TextWriter &page, const ARP_COMP_CB *ctx)
{
    const ARP_TIMER_BLOCK &timer = *ctx->timer;
    // The values of the two wheels are mixed in one list: sizes first, then the slot each has
    // reached. The wheel for short expiry is not here but in ARP_MNT_GetTimerQueue.
    ARP_MNT_AddLines(page, {{"TimerPrecision", timer.TimerPrecision},
                            {"TimerQueueNum", timer.mainWheel.slotCount},
                            {"BrasTimerQueueNum", timer.brasWheel.slotCount},
                            {"TimerMaxTimeOut", timer.TimerMaxTimeOut},
                            {"TimerMoudleID", timer.TimerMoudleID},
                            {"TimerCurrQueue", timer.mainWheel.currentSlot},
                            {"BrasTimerCurQueue", timer.brasWheel.currentSlot},
                            {"TimerCnt", timer.TimerCnt},
                            {"TimerCreateErr", timer.TimerCreateErr}});
    page.Add("  LastTimeL/H      = 0x%x/0x%x\r\n", timer.lastTimeLow, timer.lastTimeHigh);
    // No flag is stored: a timer other than 0 stands for it. The idle ticks are shown just while
    // there is such a timer.
    if (ctx->sendQueue->timer != 0) {
        page.Add("  qSendPktFlag = 1\r\n  qIdleTimes = %u\r\n", ctx->sendQueue->idleTicks);
    } else {
        page.Add("  qSendPktFlag = 0\r\n");
    }
}

void ARP_MNT_GetTblmData(ARP_TextWriter &page, ARP_COMP_CB *ctx)
{
    const ARP_TABLE_BLOCK &table = *ctx->table;
    page.Add("  DynEntryNum      = 0x%x BackupEntryNum = 0x%x \r\n", table.dynamicCount, table.backupCount)
        .Add("  RdEntryNum       = 0x%x StaticEntryNum = 0x%x  MngIfExNum = 0x%x \r\n", table.redirectCount,
             table.staticCount, table.mngDynamicCount);
    // The labels don't all follow the fields: MissAmerNum is the number of penalties, and
    // InValidStaArpNum the size of a list of its own, not a part worked out from the static count
    // above.
    ARP_MNT_AddLines(page, {{"DynArpNumMax", table.maxDynamic},
                            {"DynArpPafNum", table.askedMaxDynamic},
                            {"StaArpNumMax", table.maxStatic},
                            {"ExpirePercent", table.expirePercent},
                            {"UserTraceNum", ARP_USER_TRACE_GetUsrTraceNum(ctx)},
                            {"MissAmerNum", ctx->miss->penalties.count},
                            {"ArpNodesCnt", ARP_TABLE_Get_TotalNum(ctx)},
                            {"UserTraceNodesCnt", ctx->userTrace->tree.count},
                            {"InValidStaArpNum", table.invalidStatic.count}});
}

void ARP_MNT_GetSpdLmtData(ARP_TextWriter &page, const ARP_COMP_CB *ctx)
{
    const ARP_CPU_BLOCK &cpu = *ctx->cpu;
    page.Add("  SrcSpdLmtForSpec = 0x%x   DstSpdLmtForSpec = 0x%x \r\n", ctx->spec->SrcSpdLmtForSpec,
             ctx->spec->DstSpdLmtForSpec)
        .Add("  Current CPU Statis IsHigh=%u; Leverl=%u; Usage=%u\r\n", cpu.IsHigh, cpu.Leverl, cpu.Usage)
        .Add("  CPU Times High=%u; First=%u; Second=%u Normal=%u \r\n", cpu.High, cpu.First, cpu.Second, cpu.Normal);
    // Room for two different devices; a place that stays 0 means that none was found for it.
    uint32_t devices[2] = {};  // that told rates
    for (const ARP_SEC_SUPP_RATE &rate : ARP_RBT_Each<&ARP_SEC_SUPP_RATE::node>(ctx->suppresser->rates)) {
        if (rate.key.deviceId != 0 && rate.key.deviceId != devices[0]) {
            // The first device keeps place 0, and a different one goes to place 1, where it
            // replaces what was there. Rates of devices 0, 5, 5 and 7 give 5 and 7; one of device
            // 9 behind them would give 5 and 9.
            devices[devices[0] ? 1 : 0] = rate.key.deviceId;
        }
    }
    ARP_MNT_AddLines(page, {{"Devid0", devices[0]}, {"Devid1", devices[1]}});
}

void AddTime(ARP_TextWriter &page, const char *name, const ZEL_SYSTIME &time)
{
    // Numbers are not padded, so four minutes past seven reads 7:4:0. A time that is all zero
    // shows as 0-0-0 0:0:0.
    page.Add("  %-16s = %u-%u-%u %u:%u:%u\r\n", name, time.year, time.month, time.day, time.hour, time.minute,
             time.second);
}

void ARP_MNT_GetCompHaData(ARP_TextWriter &page, const ARP_COMP_CB *ctx)
{
    const ARP_HA_BLOCK &backup = *ctx->backup;
    // Several labels differ from their fields: TimeCnt is the number of retries, and HaItemVer the
    // generation of the batch.
    ARP_MNT_AddLines(page, {{"BackStatus", backup.batchState},
                            {"BatchSeqNo", backup.batchSeqNo},
                            {"RealSeqNo", backup.realSeqNo},
                            {"TimeCnt", backup.retryCount},
                            {"HaItemVer", backup.batchGeneration},
                            {"ExpireNum", backup.expiredEntryCount},
                            {"HaSeqErrorCount", backup.seqErrCount}});
    AddTime(page, "LastHaErrorTime", backup.lastSeqErr);
    AddTime(page, "LastBatchSuccTime", backup.lastBatchEnd);
    // Comes from the block of the other backup, ctx->dfsBackup, not from the one shown above.
    page.Add("  DfsSyncDataTree   = %u\r\n", ctx->dfsBackup->peerVifs.count);
}

void ARP_MNT_GetCommonData(ARP_TextWriter &page, const ARP_COMP_CB *ctx)
{
    ARP_MNT_AddLines(page, {{"RcvTotalPkt", ctx->dispatch->RcvTotalPkt},
                            {"TimeoutRate", ctx->protocol->TimeoutRate},
                            {"TimeoutNum", ctx->protocol->TimeoutNum},
                            {"CarriedVlanMaxNum", ctx->spec->CarriedVlanMaxNum},
                            {"QinqMainIfCnt", ctx->qinq->mainInterfaces.count},
                            {"SpreadNodes", ctx->ifnet->spread.count},
                            {"ArpSockCount", ctx->socket->sockets.count}});
    uint32_t index = 0;
    for (const uint32_t word : ctx->spec->word) {
        // The index is the place of the word in the array, counted from 0 and written in
        // hexadecimal: the eleventh word has index 0xa.
        page.Add("  Index = 0x%x, val = 0x%x \r\n", index++, word);
    }
    // The control block may be absent. The line is then left out, which differs from a count of 0.
    if (ctx->drop->cb) {
        ARP_MNT_AddLines(page, {{"StatDropCount", ctx->drop->cb->nodes.count}});
    }
    uint32_t overIpv6 = 0;
    for (const ARP_VXLAN_TNL &tunnel : ARP_RBT_Each<&ARP_VXLAN_TNL::node>(ctx->vxlan->tunnels)) {
        // The tree knows just its total, so these tunnels are counted by a walk; the comparison
        // adds 1 or 0. The result is a part of VxlanNodes, not an addition to it.
        overIpv6 += tunnel.tunnelType == ARP_TUNNEL_VXLAN6;
    }
    ARP_MNT_AddLines(page, {{"VxlanNodes", ctx->vxlan->tunnels.count}, {"VxlanTnl6Nodes", overIpv6}});
}

void ARP_MNT_GetSpecData(ARP_TextWriter &page, ARP_COMP_CB *ctx)
{
    const ARP_SPEC_BLOCK &spec = *ctx->spec;
    ARP_MNT_AddLines(page, {{"SendGratArp", spec.SendGratArp},
                            {"IfLearnMaxNum", spec.IfLearnMaxNum},
                            {"FlushProbeNum", ctx->table->FlushProbeNum},
                            {"GlobalSpeedLimit", spec.GlobalSpeedLimit},
                            {"UktEumSel", spec.UktEumSel}});
    // Puts the stored limit beside the one that ARP_COMMON_GetIfDefaultMaxNum returns, so that a
    // difference between the two can be seen.
    page.Add("  IfLimitSpec Num  = 0x%x - 0x%x \r\n", spec.IfLimitSpec, ARP_COMMON_GetIfDefaultMaxNum(0, ctx));
    ARP_MNT_AddLines(page, {{"syncInVniMode", spec.syncInVniMode},
                            {"backupRatePaf", spec.backupRatePaf},
                            {"backupRateMaxPaf", spec.backupRateMaxPaf},
                            {"verifyFlag", spec.verifyFlag},
                            {"verifyInterval", spec.verifyInterval},
                            {"Centralize", spec.Centralize},
                            {"shortExpireMode", spec.shortExpireMode},
                            {"conSendMax", spec.conSendMax},
                            {"agingRateLmt", spec.agingRateLmt}});
}

/// Timers in a slot; a wheel that hasn't this slot has none there.
uint32_t TimersIn(const ARP_TWL_QUEUE *wheel, uint32_t slot)
{
    // The wheel may be null, and its size is checked before the slot is touched. A caller that
    // must tell an empty slot from a lacking one has to compare the size itself.
    return wheel && slot < wheel->slotCount ? wheel->slots[slot].count : 0;
}

void AddWheel(ARP_TextWriter &page, const char *name, const ARP_TWL_QUEUE &wheel)
{
    page.Add("  %-6s Queue, QueueNum: %u maxPerQueue: %u CurrQueue: %u\r\n", name, wheel.slotCount, wheel.slotCapacity,
             wheel.currentSlot);
}

/// What a journal shows on a page of its own.
bool ShowItem(ARP_TextWriter &page, const ARP_BB_PID_NODE &journal, uint32_t wanted)
{
    // Starts at 0 for each page, so the journal is walked from its first record again, and one
    // that changed since the last page is numbered anew.
    uint32_t passed = 0;
    for (const ARP_BBOX_NODE &record : ARP_LIST_Each<&ARP_BBOX_NODE::link>(journal.records)) {
        // A result other than 0 means that nothing was written and `passed` has grown by the items
        // of this record, so the walk can simply go on.
        if (ARP_MNT_BB_GetBBox(page, wanted, &passed, &record) == 0) {
            return true;
        }
    }
    return false;
}

}  // namespace

uint32_t ARP_MNT_GetLocalData(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    // The number of arguments is tested first, so the first one is read only if it is there.
    const bool isSpec = query->uiArgc == 1 && DUX_StrCmp(query->apcArgs[0], "spec") == 0;
    // No argument is right as well and shows everything but the spec. A second argument is refused
    // even behind a correct first one.
    if (query->uiArgc > 0 && !isSpec) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data local [spec])\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (isSpec) {
        ARP_MNT_GetSpecData(page, ctx);
    } else {
        ARP_MNT_GetCompData(page, ctx);
        ARP_MNT_GetTimerData(page, ctx);
        ARP_MNT_GetTblmData(page, ctx);
        ARP_MNT_GetSpdLmtData(page, ctx);
        ARP_MNT_GetCompHaData(page, ctx);
        ARP_MNT_GetCommonData(page, ctx);
    }
    // The whole answer fits one page, so neither uiIndex nor uiEnd plays a part.
    page.Add("  \r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetTimerQueue(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "timer-queue", {})) {
        return ARP_RESULT_OK;
    }
    const ARP_TWL_QUEUE &common = ctx->timer->mainWheel;
    const ARP_TWL_QUEUE *shortLived = ctx->timer->shortExpireWheel;
    const uint32_t slot = query->uiIndex;
    // The sizes of the wheels head the first page; slot 0 itself follows on the same page.
    if (slot == 0) {
        AddWheel(page, "Common", common);
        if (shortLived) {
            AddWheel(page, "Short", *shortLived);
        }
        page.Add("  ------------------------------------------------------\r\n");
    }
    // The common wheel alone decides how many pages there are. With 512 slots, indexes 0 to 511 go
    // on to the next page, and 512 writes the closing line and leaves uiEnd as it is.
    if (slot >= common.slotCount) {
        page.Add("  \r\n");
        return ARP_RESULT_OK;
    }
    // Must come before the return for an empty slot, or the first slot without timers would end
    // the display.
    query->uiEnd = 0;
    const uint32_t timers = TimersIn(&common, slot), shortTimers = TimersIn(shortLived, slot);
    // Nothing is written for an empty slot, so the display lists just those with timers. A missing
    // short wheel counts as 0 here.
    if (timers + shortTimers == 0) {
        return ARP_RESULT_OK;
    }
    page.Add("  index: %-4u Common-TimerNum: %-4u", slot, timers);
    // Three cases: a slot that the short wheel has shows its number, even 0; one beyond its size
    // shows a dash; without such a wheel the column is missing.
    if (shortLived && slot < shortLived->slotCount) {
        page.Add(" Short-TimerNum: %-4u", shortTimers);
    } else if (shortLived) {
        page.Add(" Short-TimerNum: - ");
    }
    page.Add("\r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SoftRestartInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    constexpr char USAGE[] = "soft-resume [<if> <ip>]";
    uint32_t ifIndex = 0, ipAddr = 0;
    // Either no argument, for the general state, or interface and address together, for an entry
    // of the cache as well.
    const bool isRead = query->uiArgc == 0
                            ? ARP_MNT_ReadNumbers(page, query, USAGE, {})
                            : ARP_MNT_ReadNumbers(page, query, USAGE, {{&ifIndex, "if"}, {&ipAddr, "ip", true}});
    if (!isRead) {
        return ARP_RESULT_OK;
    }
    const ARP_BIM_BLOCK &restart = *ctx->restart;
    // The timers are cast because the list takes 32-bit numbers. BimProtectTime is a setting from
    // ctx->spec, the rest is the state of the restart.
    ARP_MNT_AddLines(page, {{"SupportFlag", restart.SupportFlag},
                            {"FinishFlag", restart.FinishFlag},
                            {"CompatibleFlag", restart.CompatibleFlag},
                            {"BlackHoleFinishFlag", restart.blackHoleOver},
                            {"BlackHoleTimer", static_cast<uint32_t>(restart.blackHoleTimer)},
                            {"BimProtectTime", ctx->spec->blackHoleTime},
                            {"UpdateArpTimerID", static_cast<uint32_t>(restart.rewriteTimer)},
                            {"TimerID", static_cast<uint32_t>(restart.ifDownTimer)}});
    page.Add("  NodeCnt               = 0x%x \r\n\r\n", restart.cache.count);
    // Both are still 0 if no arguments were given. A 0 that was typed for one of them has the same
    // effect: the general state without a search.
    if (ifIndex == 0 || ipAddr == 0) {
        return ARP_RESULT_OK;
    }
    const ARP_BIM_CACHE_NODE *node = ARP_BIM_CacheSubTree_Search(ifIndex, ipAddr, ctx);
    // The general state is on the page by now, so this hint follows it and doesn't replace it.
    if (!node) {
        page.Add("Info: The cache does not exist.\r\n\r\n");
        return ARP_RESULT_OK;
    }
    const ARP_BIM_VALUE &value = node->value;
    ARP_MNT_AddLines(page, {{"ArpType", value.ArpType},
                            {"BridgeType", value.BridgeType},
                            {"TulType", value.TunnelType},
                            {"FlowId", value.FlowId},
                            {"TnlDip", value.TunnellDstIp},
                            {"TnlSip", value.TunnelSrcIp},
                            {"TulEncapId", value.TunnelEncapId},
                            {"TulId", value.TunnelId},
                            {"TulVrfId", value.TunnelVrfId},
                            {"WorkIfIndex", value.WorkIfIndex},
                            {"WorkMainIfIndex", value.uiWorkMainIfIndex},
                            {"BridgeID", value.BridgeID},
                            {"CeVid", value.CeVid},
                            {"PeVid", value.PeVid},
                            {"EgressNickName", value.EgressNickName}});
    // Written apart, because the list above takes plain numbers.
    ARP_MNT_AddMac(page, "MacAddr", value.MacAddr);
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_SoftRestartQuery(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "soft-resume-qry", {})) {
        return ARP_RESULT_OK;
    }
    ARP_BIM_BLOCK &restart = *ctx->restart;
    // Support is asked first, so that a product without it gets this answer and not the one about
    // an unfinished restart.
    if (restart.SupportFlag != ARP_BIM_SUPPORTED) {
        // Both conditions count: the entries must be restored and the black hole must be over, so
        // that a new run can't start in the middle of one.
        page.Add("Info:This product is not support softreset.\r\n\r\n");
    } else if (restart.FinishFlag != ARP_BIM_RESTORED || !restart.blackHoleOver) {
        page.Add("Info:Resume has not been completed.\r\n\r\n");
    } else {
        // The old entries go first, so that what the query brings meets an empty cache.
        ARP_BIM_CacheTree_Delete(ctx);
        // Set before the query goes out, so that nothing it sets off still finds the state
        // restored. It also makes a repeated command answer that the resume isn't completed, until
        // the flag changes back. A successful start writes nothing on the page.
        restart.FinishFlag = ARP_BIM_RESTORING;
        QMB_BIM_Query(&ctx->bim, ARP_BIM_TABLE, ctx, 2);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBBoxBrief(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_ReadNumbers(page, query, "black-box-brief", {})) {
        return ARP_RESULT_OK;
    }
    uint32_t index = 0, total = 0;
    for (const ARP_BB_PID_NODE &journal : ARP_LIST_Each<&ARP_BB_PID_NODE::link>(ctx->blackBox->pids)) {
        // Counts journals from 0 and shows the one whose turn it is, leaving the sum unfinished
        // because it isn't needed on such a page.
        if (index++ == query->uiIndex) {
            page.Add("  Pid           = %u \r\n", journal.Pid)
                .Add("  MaxBuffSize   = %u \r\n", journal.MaxBuffSize)
                .Add("  BuffSize      = %u \r\n", journal.BuffSize)
                .Add("  \r\n");
            query->uiEnd = 0;
            return ARP_RESULT_OK;
        }
        total += journal.BuffSize;
    }
    // Reached when no journal has this index, so the sum covers them all. With three journals,
    // indexes 0 to 2 show one each and index 3 shows this summary; without journals it is the
    // first page, with a total of 0.
    page.Add("  BlackBoxMode  = %u (0:default, 1:big, 2:disable)\r\n", ctx->blackBox->BlackBoxMode)
        .Add("  TotalBuffSize = %u \r\n", total)
        .Add("  \r\n");
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_GetBBox(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    if (query->uiArgc != 1) {
        page.Add("Info: Pls input correct para. (For example: display arp inner-data black-box <pid>)\r\n\r\n");
        return ARP_RESULT_OK;
    }
    // Base 0 lets the prefix decide: 0x1F and 31 name the same component.
    const uint32_t pid = DUX_strtoul(query->apcArgs[0], nullptr, 0);  // people copy it in either form
    const ARP_BB_PID_NODE *journal = ARP_MNT_BB_LookupPidNode(pid, ctx);
    if (!journal) {
        page.Add("Info: The black-box of this component does not exsit.\r\n\r\n");
    } else if (journal->records.count == 0) {
        // A journal without records is told apart from a missing one, and both answers end the
        // display because uiEnd is left alone.
        page.Add("Info: No data.\r\n\r\n");
    } else if (ShowItem(page, *journal, query->uiIndex)) {
        // Set after each item shown, so the next index is tried as well. The first index behind
        // the last item writes nothing and ends the display.
        query->uiEnd = 0;
    }
    return ARP_RESULT_OK;
}

#include "backup/arp_bas_rbp_msg.h"

#include <iterator>

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbpadp.h"
#include "backup/arp_bas_rbpbuffer.h"
#include "backup/remote_requests.h"
#include "backup/remote_roles.h"
#include "backup/remote_service.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/cpu.h"
#include "frame/message.h"
#include "frame/partner_changes.h"
#include "interface/arp_bas_ifnet.h"
#include "statistics/arp_bas_log.h"

namespace {

constexpr uint32_t SERVICE_SECONDS = 5;
constexpr size_t HEAD = 20;

using Profiles = ARP_RBT_Each<&ARP_RBP_CB::node>;

// ---- timers

/// Whatever got lost between the devices is put right from time to time.
void ARP_RBP_AutoBackupTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    const uint32_t pid = ARP_RBPADP_GetServicePid(ctx);
    ARP_PADS_BuildRunStateNode(ARP_RUN_SND_RBS_BTCH_S, ARP_PADS_START, {pid}, ctx);
    for (ARP_RBP_CB &profile : Profiles(ctx->rbp->profiles)) {
        ARP_RBPADP_SetSmoothFlagByRbp(&profile, ctx);
        if (profile.Version == ARP_RBP_V1) {
            ARP_RBPADP_AddReqNode(&profile, nullptr, ctx);
        }
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_SND_RBS_BTCH_E, ARP_PADS_END, {pid}, ctx);
}

void ARP_RBP_CreateTimer(ARP_COMP_CB *ctx);

/// What the service did not acknowledge is sent again, and timers are made that were refused or had no time yet.
void ARP_RBP_SubSrvTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_RBP_RepeatServices(ctx);
    ARP_PUB_CpuOverLoadSpeed_Init(ctx);
    ARP_RBP_CreateTimer(ctx);
}

void ARP_RBP_CreateTimer(ARP_COMP_CB *ctx)
{
    ARP_RBP_SESSION &session = *ctx->rbp;
    const struct {
        uintptr_t &timer;
        uint32_t seconds;
        ARP_TIMER_PROC proc;
    } timers[] = {
        {session.registerTimer, SERVICE_SECONDS, ARP_RBP_SubSrvTimeOut},
        {session.backupTimer, 1, ARP_RBP_BackupTimeOut},
        {session.autoBackupTimer, session.autoBackupTime, ARP_RBP_AutoBackupTimeOut},
    };
    for (const auto &[timer, seconds, proc] : timers) {
        if (!timer && seconds != 0) {
            ARP_TIMER_PUB_SetTimer(seconds, proc, 0, 0, ARP_TIMER_PERIODIC, &timer, ctx);
        }
    }
}

// ---- what the service tells of a profile

/// Notes what came, under the id of who caused it.
void Report(const char *label, const char *text, ARP_COMP_CB *ctx)
{
    if (const uint32_t manager = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_RGM, ctx->LrID, 0, ctx)) {
        ARP_MNT_BB_AddText(manager, ctx, "%s", text);
        ARP_Debug_Process(nullptr, nullptr, nullptr, 0, label, text, 0, ctx);
    }
}

void ARP_RBP_ParseTcpState(ARP_RBP_CB *profile, uint8_t state, ARP_COMP_CB *ctx)
{
    Report("parsetcpstate", ARP_Text<64>("RbpIndex %d receive RGM tcpstate msg", profile->RbpIndex).text, ctx);
    profile->RcvTcpStateNum++;
    profile->LastTcpState = profile->ChannelState;
    ARP_RBP_NotifyTcpState(profile, state, ctx);
}

void ARP_RBP_ParseNegVersion(ARP_RBP_CB *profile, uint8_t version, ARP_COMP_CB *ctx)
{
    const ARP_Text<96> text("RbpIndex %d receive RGM negversion msg, version id = %d", profile->RbpIndex, version);
    Report("parsenegversion", text.text, ctx);
    if (profile->Version == version) {
        return;
    }
    profile->RcvVersionNum++;
    profile->LastVersion = profile->Version;
    profile->Version = version;
    if (profile->LastVersion == ARP_RBP_NO_VERSION) {
        ARP_RBPADP_SetSmoothFlagByRbp(profile, ctx);  // no change was noted until now
    }
    if (version == ARP_RBP_V2 && profile->BackupState == ARP_RBP_RECEIVE) {
        ARP_RBPADP_DelReqNodeByKind(profile, ARP_RBP_REQ_PROFILE, ctx);  // V2 knows it by another key
        ARP_RBPADP_AddReqNode(profile, nullptr, ctx);
    }
}

constexpr ARP_MSG_PROC<void (*)(ARP_RBP_CB *profile, uint8_t value, ARP_COMP_CB *ctx)> STATE_ITEMS[] = {
    {ARP_RBP_SERVICE_CHANNEL, ARP_RBP_ParseTcpState},
    {ARP_RBP_SERVICE_VERSION, ARP_RBP_ParseNegVersion},
};

/// The backup peer wants everything of a profile.
void ARP_RBP_ParseBackupNotify(WireReader item, uint32_t pid, ARP_COMP_CB *ctx)
{
    constexpr size_t SHORTEST = 8;
    ARP_PADS_BuildRunStateNode(ARP_RUN_RCV_RBS_BTCH_S, ARP_PADS_START, {pid}, ctx);
    ARP_RBP_CB *profile = ARP_RBPTBL_RbpTree_Find(item.U32(0), ctx);
    if (profile && item.U16(4) == ARP_RBP_FOR_ARP && item.Length() >= SHORTEST) {
        ARP_RBP_SmoothByRbp(profile, ctx);
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_RCV_RBS_BTCH_E, ARP_PADS_END, {pid}, ctx);
}

// ---- requests after an interface came up

/// Equal devices ask for what they missed.
bool AsksForItself(const ARP_IFNET *ifnet)
{
    const ARP_RBP_CB *profile = ifnet->rbp;
    return profile && profile->BackupState == ARP_RBP_EQUAL &&
           (profile->Version == ARP_RBP_V2 || profile->Version == ARP_RBP_VERQ_COUNTED);
}

void ARP_RBP_AddReqNodeTimeOut(uintptr_t ifIndex, uintptr_t, ARP_COMP_CB *ctx);

/// When the backup peer can't be asked, it is told what was held back for its answer.
void AskLater(ARP_IFNET *ifnet, uint32_t seconds, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(seconds, ARP_RBP_AddReqNodeTimeOut, ifnet->IfIndex, 0, ARP_TIMER_ONCE,
                           &ifnet->rbpRequestTimer, ctx);
    if (!ifnet->rbpRequestTimer) {
        ARP_RBPADP_SetIfSmoothFlag(ifnet, ctx);
    }
}

void ARP_RBP_AddReqNodeTimeOut(uintptr_t ifIndex, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(static_cast<uint32_t>(ifIndex), ctx);
    if (!ifnet) {
        return;
    }
    ifnet->rbpRequestTimer = 0;
    ARP_CPU_BLOCK &cpu = *ctx->cpu;
    const bool isLoaded = cpu.CpuOverState != ARP_CPU_NORMAL;
    if (isLoaded && cpu.backupRequestNum > cpu.backupRequestMax) {
        AskLater(ifnet, SERVICE_SECONDS, ctx);
    } else if (AsksForItself(ifnet)) {
        ARP_RBPADP_AddReqNode(ifnet->rbp, ifnet, ctx);
        cpu.backupRequestNum += isLoaded;
    }
}

}  // namespace

void ARP_RBP_RegisterTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    uintptr_t &timer = ctx->rbp->registerTimer;
    timer = 0;
    ARP_MSG_PUB_RegisterRbs(ctx);
    ARP_TIMER_PUB_SetTimer(SERVICE_SECONDS, ARP_RBP_RegisterTimeOut, 0, 0, ARP_TIMER_ONCE, &timer, ctx);
}

void ARP_RBP_RegisterMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (!(WireReader(message).U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK)) {
        return;
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_REG_RBS_E, ARP_PADS_END, {DMS_MsgSendCidGet(message)}, ctx);
    ctx->rbp->registered = 1;
    ARP_TIMER_PUB_RemoveTimer(&ctx->rbp->registerTimer, ctx);
    ARP_RBP_SubAllRbpService(ctx);
    ARP_RBP_CreateTimer(ctx);
}

void ARP_RBP_BackupTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->rbp->backupTickNum++;
    ARP_RBPADP_ProcSndData(ctx);
    ARP_RBP_ProcBufferLog(ctx->rbp->changes.count, ctx);
}

void ARP_RBP_ProcRbsUnaviable(ARP_COMP_CB *ctx)
{
    for (uintptr_t *timer : {&ctx->rbp->registerTimer, &ctx->rbp->backupTimer, &ctx->rbp->autoBackupTimer}) {
        ARP_TIMER_PUB_RemoveTimer(timer, ctx);
    }
    ARP_RBPADP_ClearAllBuffer(ctx);
    ARP_RBPADP_DelAllReqNode(ctx);
    ARP_RBP_DelAllSrvNode(ctx);
    for (ARP_RBP_CB &profile : Profiles(ctx->rbp->profiles)) {
        profile.Version = ARP_RBP_NO_VERSION;
        profile.ChannelState = ARP_RBP_CHANNEL_DOWN;
    }
    ARP_RBP_CbInfoInit(ctx);
}

void ARP_RBP_ProcFlowctrlNotifyMsg(ARP_COMP_CB *ctx)
{
    ctx->rbp->flowControl = 0;
    ctx->rbp->flowCtrlReleaseNum++;
    ARP_RBP_RepeatServices(ctx);
}

void ARP_RBP_RefreshBackupRate(ARP_COMP_CB *ctx)
{
    ARP_RBP_BLOCK &rbp = *ctx->rbp;
    rbp.receivedRate[rbp.rateIndex] = rbp.receivedEntryNum;
    rbp.rateIndex = (rbp.rateIndex + 1) % std::size(rbp.receivedRate);
    rbp.sentEntryNum = rbp.sentMessageNum = rbp.receivedEntryNum = 0;
}

void ARP_RBP_StateNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr size_t SHORTEST = 16, AT_VALUE = 7;
    for (WireItems items(ARP_MSG_Read(message).From(HEAD)); items.Next();) {
        const auto parse = ARP_FindProc(STATE_ITEMS, items.type);
        if (!parse || items.value.Length() < SHORTEST) {
            continue;
        }
        if (ARP_RBP_CB *profile = ARP_RBPTBL_RbpTree_Find(items.value.U32(0), ctx)) {
            parse(profile, items.value.U8(AT_VALUE), ctx);
        }
    }
}

void ARP_RBP_BackupNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr uint16_t WANTS_ALL = 4;
    for (WireItems items(ARP_MSG_Read(message).From(HEAD)); items.Next();) {
        if (items.type == WANTS_ALL) {
            ARP_RBP_ParseBackupNotify(items.value, DMS_MsgSendCidGet(message), ctx);
        }
    }
}

void ARP_RBP_ProcErrorNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (ARP_MSG_Read(message).U16(HEAD) != ARP_RBP_FOR_ARP) {
        return;
    }
    ctx->rbp->errorNotifyNum++;
    ctx->rbp->sndSeqNo = 1;
    for (ARP_RBP_CB &profile : Profiles(ctx->rbp->profiles)) {
        ARP_RBP_SmoothByRbp(&profile, ctx);
    }
}

void ARP_RBP_AddReqNodeByEqualType(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LONGEST_WAIT = 5;  // seconds, so that not all interfaces ask at once
    if (AsksForItself(ifnet) && !ifnet->rbpRequestTimer) {
        ifnet->rbpRequestPending = 1;
        AskLater(ifnet, ARP_IFNET_RAND(LONGEST_WAIT, ctx) + 1, ctx);
    }
}

void ARP_RBP_RCV_MSG_Stat(uint32_t index, uint32_t amount, ARP_COMP_CB *ctx)
{
    if (index >= ARP_RBP_STAT_COUNT) {
        return;
    }
    ctx->rbp->msgNum[index] += amount;
    if (ctx->rbp->current) {
        ctx->rbp->current->msgNum[index] += amount;
    }
}

void ARP_RBP_SND_MSG_Stat(ARP_RBP_CB *profile, uint32_t index, uint32_t amount, ARP_COMP_CB *ctx)
{
    if (index < ARP_RBP_STAT_COUNT) {
        ctx->rbp->msgNum[index] += amount;
        profile->msgNum[index] += amount;
    }
}

void ARP_RBP_ReqBackupByAll(ARP_COMP_CB *ctx)
{
    for (ARP_RBP_CB &profile : Profiles(ctx->rbp->profiles)) {
        ARP_RBPADP_AddReqNode(&profile, nullptr, ctx);
    }
}

/*
 * Keeps health records of the component: counters as run states, and conditions that begin or end
 * as exceptions. ARP_PADS_RegularCheck makes a round over counters, limits and lasting phases,
 * while the ARP_PADS_Build methods record single events as they are reported. A phase stays in
 * durations from the first round that sees it: FollowPhase marks it, and EndPhases ends what
 * carries no mark, so the marking has to come first. Values of the simulation can stand in for
 * measured ones in several of these checks.
 */
#include "diagnostics/arp_bas_pads.h"

#include "diagnostics/drop_codes.h"
#include "access/arp_bas_eum.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "diagnostics/health_records.h"
#include "diagnostics/health_vlans.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/arp_cor_constant_send.h"
#include "security/strict_learning.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t PHASE_SECONDS = 3600;    // a phase that lasts longer is an exception
constexpr uint32_t VERIFY_SECONDS = 10800;  // the same for a verification
constexpr uint32_t CACHE_MAX = 1000;        // changes that may wait for one destination
constexpr uint8_t MEASURED = 255;           // a simulated value that is none

/// A condition that lasts, and since when.
struct ARP_PADS_EXCP_DUR {
    DUX_RBT_NODE node;
    uint32_t type;
    uint64_t key;
    uint32_t beginSecond;
    bool seen;  // in this round of checks
};

struct DurationKey {
    uint32_t type;
    uint64_t key;
};

uint32_t CompareDuration(const ARP_PADS_EXCP_DUR &duration, const DurationKey &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(duration.type, key.type), ARP_RBT_CompareValue(duration.key, key.key));
}

using DurationTree = ARP_RBT<&ARP_PADS_EXCP_DUR::node, CompareDuration>;
using Vrs = ARP_LIST_Each<&ARP_VR_NODE::link>;
using Caches = ARP_LIST_Each<&ARP_MSG_CACHE::link>;

/// What a packet with a wrong header has wrong in it.
const char *HeaderFault(uint32_t dropCode)
{
    switch (dropCode) {
    case ARP_DROP_HARD_TYPE:
        return "Hardware type error:";
    case ARP_DROP_PROTO_TYPE:
        return "Protocol type error:";
    case ARP_DROP_HARD_LENGTH:
        return "Hard length error:";
    case ARP_DROP_PROTO_LENGTH:
        return "Protocol length error:";
    default:
        return "";
    }
}

void RecordRunState(uint32_t runState, uint32_t phase, const ARP_PADS_VALUES &values, ARP_COMP_CB *ctx)
{
    ZEL_SYSTIME now;
    ZEL_GMT_SystimeGet(&now);
    ARP_PADS_RecordRunState(runState, phase, now, values, ctx);
}

uint32_t ExcpCount(uint32_t type, ARP_COMP_CB *ctx)
{
    const ARP_PADS_RECORD *record = ARP_PADS_FindRecord(ctx->pads->exceptions, type);
    return record ? record->count : 0;
}

/// A phase with a component goes on: from an hour on it is an exception, until it ends.
void FollowPhase(uint32_t type, uint32_t pid, uint32_t vrId, ARP_COMP_CB *ctx)
{
    // The widening comes before the shift, as a 32-bit number can't be shifted by 32. VR 2 and pid
    // 5 give 0x200000005, and EndPhases gets the pid back by cutting the key to 32 bits.
    const uint64_t key = uint64_t{vrId} << 32 | pid;
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    ARP_PADS_EXCP_DUR *duration = DurationTree::Find(ctx->pads->durations, {type, key});
    if (!duration) {
        const ARP_MEM_HARMLESS harmless(ctx);
        duration = ARP_New<ARP_PADS_EXCP_DUR>(ARP_MEM_PADS, ctx);
        if (!duration) {
            // Without memory the phase goes unfollowed in this round; the next round that sees it
            // tries again, and its time counts from then.
            return;
        }
        // CompareDuration orders the tree by type and key, so neither may change while the node is
        // in it.
        duration->type = type;
        duration->key = key;
        duration->beginSecond = now;
        DurationTree::Add(ctx->pads->durations, *duration, {type, key});
    }
    duration->seen = true;
    const ARP_PADS_SIM_PARAM &simulation = ctx->pads->simulation;
    const bool simulated = simulation.ucEnable == 1 && simulation.uiExcpDuration != 0;
    // A simulated duration replaces the elapsed time of all phases at once: 3600 makes a phase an
    // exception in its first round, 3599 keeps it from becoming one, and 0 means that nothing is
    // simulated. Once the hour is reached, each further round calls ARP_PADS_RecordExcp again.
    if ((simulated ? simulation.uiExcpDuration : now - duration->beginSecond) >= PHASE_SECONDS) {
        ARP_PADS_RecordExcp(type, ARP_PADS_START, {pid}, key, ctx);
    }
}

/// What was not seen in this round is over, also when its component is gone: should that come back, its time begins
/// anew.
void EndPhases(ARP_COMP_CB *ctx)
{
    // The successor is fetched before the rest of the body runs, because the node may be removed
    // and freed there.
    for (ARP_PADS_EXCP_DUR *duration = DurationTree::First(ctx->pads->durations), *next; duration; duration = next) {
        next = DurationTree::Next(ctx->pads->durations, *duration);
        if (duration->seen) {
            duration->seen = false;
            continue;
        }
        // The end is reported for phases that stayed under an hour too. It reads the node, so it
        // comes before the node is taken out and freed.
        ARP_PADS_RecordExcp(duration->type, ARP_PADS_END, {static_cast<uint32_t>(duration->key)}, duration->key, ctx);
        DurationTree::Remove(ctx->pads->durations, *duration);
        ARP_Free(duration);
    }
}

void FollowUserSmoothing(ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByComTypeLrVr(ARP_COMP_TYPE_EUM, ctx->LrID, 0, ctx);
    const uint32_t state = ARP_PADS_Simulated(&ARP_PADS_SIM_PARAM::ucEumAuthState, ARP_EUM_GetAuthState(ctx), ctx);
    if (partner && state != ARP_EUM_IN_STEP && state != ARP_EUM_VERIFYING) {
        FollowPhase(ARP_EXCP_EUM_SMTH_OT, partner->Pid, 0, ctx);
    }
}

/// A VR that doesn't ask for host routes has nothing to wait for.
void FollowHostRouteSmoothing(ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByComTypeLrVr(ARP_COMP_TYPE_VSTM, ctx->LrID, 0, ctx);
    if (!partner) {
        return;
    }
    for (const ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        const bool asksForNone = vr.vstm.VstmSubState == ARP_EVPN_INIT && !vr.vstm.isEnabledConfig;
        const uint32_t state = asksForNone ? uint32_t{ARP_EVPN_REAL} : vr.vstm.VstmSubState;
        if (ARP_PADS_Simulated(&ARP_PADS_SIM_PARAM::ucVstmSubState, state, ctx) != ARP_EVPN_REAL) {
            FollowPhase(ARP_EXCP_VSTM_SMTH_OT, partner->Pid, vr.vrId, ctx);
        }
    }
}

void ARP_PADS_CheckExcpDuraction(ARP_COMP_CB *ctx)
{
    const ARP_PADS_SIM_PARAM &simulation = ctx->pads->simulation;
    const bool simulated = simulation.ucEnable == 1 && simulation.usCompHaStage != MEASURED;
    if ((simulated ? simulation.usCompHaStage : ctx->CompHaStage) == 1) {
        FollowPhase(ARP_EXCP_MASTER_BACKUP_OT, ctx->CompPid, 0, ctx);
    }
    for (const ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        if (cache.MsgCacheType == ARP_TO_FES &&
            ARP_PADS_Simulated(&ARP_PADS_SIM_PARAM::ucProcessFlag, ARP_FES_IsSmoothing(cache.DstPid, ctx), ctx) & 1) {
            FollowPhase(ARP_EXCP_FES_SMTH_OT, cache.DstPid, 0, ctx);
        }
    }
    // Off the mainboard the smoothing of users and host routes isn't followed, so phases of that
    // kind left from before end in the same round.
    if (ARP_Partner_IsMainboard(ctx)) {
        FollowUserSmoothing(ctx);
        FollowHostRouteSmoothing(ctx);
    }
    EndPhases(ctx);
}

/// How often all VRs counted one of these, of ARP_SEC_STAT_KIND.
uint32_t Counted(std::initializer_list<uint32_t> kinds, ARP_COMP_CB *ctx)
{
    uint32_t sum = 0;
    for (const ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        for (const uint32_t kind : kinds) {
            // The kinds count from 1 and the array from 0, so a kind of 0 must not be passed in.
            sum += vr.arpStat[kind - 1];
        }
    }
    return sum;
}

void CheckPacketStat(ARP_COMP_CB *ctx)
{
    RecordRunState(
        ARP_RUN_PKT_STAT, ARP_PADS_START,
        {Counted({ARP_SEC_STAT_MISS}, ctx), Counted({ARP_SEC_STAT_RCV_GRATUITOUS}, ctx),
         Counted({ARP_SEC_STAT_RCV_REQUEST}, ctx), Counted({ARP_SEC_STAT_RCV_REPLY}, ctx),
         Counted({ARP_SEC_STAT_SND_REQUEST}, ctx), Counted({ARP_SEC_STAT_SND_REPLY}, ctx),
         Counted({ARP_SEC_STAT_MISS_LIMIT, ARP_SEC_STAT_MISS_DROP}, ctx),
         Counted({ARP_SEC_STAT_NO_ROOM, ARP_SEC_STAT_PKT_LIMIT, ARP_SEC_STAT_BAD_PKT, ARP_SEC_STAT_DROP}, ctx)},
        ctx);
}

/// The exception of a cache that holds too much; 0 for those that are not watched.
uint32_t OverstockType(const ARP_MSG_CACHE &cache)
{
    switch (cache.MsgCacheType) {
    case ARP_TO_STANDBY:
        return ARP_EXCP_TBL_TREE_OS;
    case ARP_TO_FES:
        return ARP_EXCP_FES_TREE_OS;
    case ARP_TO_EUM:
        return ARP_EXCP_EUM_TREE_OS;
    default:
        return 0;
    }
}

uint32_t LearntEntries(const ARP_TABLE_BLOCK &table)
{
    return table.dynamicCount + table.backupCount + table.redirectCount;
}

/// Ends what began when a table was full.
void CheckExceedRecover(ARP_COMP_CB *ctx)
{
    const uint32_t maximum = ctx->table->maxDynamic;
    // The multiplication comes first, since 95 / 100 alone is 0 in whole numbers. A maximum of
    // 1000 gives 950: at 950 entries the end is reported, at 951 it is not.
    const uint32_t recovered = maximum * 95 / 100;
    if (LearntEntries(*ctx->table) <= recovered) {
        // No numbers are passed, as ARP_PADS_BuildExcpNode puts together its own for this type;
        // for the other two the first number also serves as the key.
        ARP_PADS_BuildExcpNode(ARP_EXCP_ARP_EXCEED, ARP_PADS_END, {}, ctx);
    }
    if (ctx->rm->routes.count <= ARP_RM_MAX_ROUTES * 95 / 100) {
        ARP_PADS_BuildExcpNode(ARP_EXCP_ROUTER_EXCEED, ARP_PADS_END, {ARP_RM_MAX_ROUTES}, ctx);
    }
    if (ARP_NVO3_BSUPP_GetNum(ctx) <= recovered) {
        ARP_PADS_BuildExcpNode(ARP_EXCP_HOST_EXCEED, ARP_PADS_END, {maximum}, ctx);
    }
}

void CheckEntityStat(ARP_COMP_CB *ctx)
{
    ARP_PADS_BLOCK &pads = *ctx->pads;
    RecordRunState(ARP_RUN_ENTITY_MODIFY_STAT, ARP_PADS_START,
                   {LearntEntries(*ctx->table) + ctx->table->staticCount, pads.addedNum, pads.deletedNum}, ctx);
    const ARP_PADS_RECORD *record = ARP_PADS_FindRecord(pads.runStates, ARP_RUN_ENTITY_MODIFY_STAT);
    // The counters start again only when the record was last written in this very second;
    // otherwise they keep adding up, so that a later line still tells of these changes.
    if (record && record->lastWriteSecond == ARP_TIMER_PUB_GetCurSecond()) {
        pads.addedNum = pads.deletedNum = 0;  // the next line tells what happened since this one
    }
}

}  // namespace

uint32_t ARP_PADS_Init(ARP_COMP_CB *ctx)
{
    *ctx->pads = {};
    ARP_PADS_InitPadsSimulatePars(&ctx->pads->simulation);
    return ARP_RESULT_OK;
}

uint32_t ARP_PADS_DeInit(ARP_COMP_CB *ctx)
{
    ARP_PADS_DeleteAllHealthData(ctx);
    ctx->pads->globalSwitch = 0;  // what modules record while they end would stay
    ctx->pads->healthSwitch = {};
    return ARP_PADS_ClearPadsDiagInfo(ctx);
}

// The switches stay as they were, so recording can go on afterwards; a phase that still lasts
// begins anew in the next round that sees it.
void ARP_PADS_DeleteAllHealthData(ARP_COMP_CB *ctx)
{
    ARP_PADS_FreeRecords(ctx);
    ARP_RBT_FreeAll<DurationTree>(ctx->pads->durations);
    ARP_PADS_InitPadsSimulatePars(&ctx->pads->simulation);
}

// Picks the simulated field through a pointer to member. With ucEnable 1 and ucVerifyDur 60, a
// verification is held against 60 seconds instead of 10800; with 255 in the field, or ucEnable not
// 1, the measured value comes back.
uint32_t ARP_PADS_Simulated(uint8_t ARP_PADS_SIM_PARAM::*value, uint32_t measured, const ARP_COMP_CB *ctx)
{
    const ARP_PADS_SIM_PARAM &simulation = ctx->pads->simulation;
    return simulation.ucEnable == 1 && simulation.*value != MEASURED ? simulation.*value : measured;
}

// 0 is a value that can be simulated, so a field needs 255 to be out of use. Those not named here,
// ucEnable and uiExcpDuration among them, become 0, which turns the simulation off.
void ARP_PADS_InitPadsSimulatePars(ARP_PADS_SIM_PARAM *simulation)
{
    *simulation = {.usCompHaStage = MEASURED,
                   .ucProcessFlag = MEASURED,
                   .ucEumAuthState = MEASURED,
                   .ucVstmSubState = MEASURED,
                   .ucCacheTreeCount = MEASURED,
                   .ucFlowCtrlDur = MEASURED,
                   .ucVerifyDur = MEASURED};
}

// A round clears the marks of the phases it keeps. Called between rounds, this therefore ends all
// phases that are still followed, as none is marked.
void ARP_PADS_EndPhases(ARP_COMP_CB *ctx)
{
    EndPhases(ctx);
}

void ARP_PADS_BuildRunStateNode(uint32_t runState, uint32_t phase, std::initializer_list<uint32_t> numbers,
                                ARP_COMP_CB *ctx)
{
    if (ARP_PADS_IsFunctionEnable(ctx)) {
        RecordRunState(runState, phase, numbers, ctx);
    }
}

void ARP_PADS_BuildSmoothStat(uint32_t pid, uint32_t total, const char *text, ARP_COMP_CB *ctx)
{
    RecordRunState(ARP_RUN_SMOOTH_MODIFY_STAT, ARP_PADS_START, ARP_PADS_VALUES{pid, total}.Add(text), ctx);
}

void ARP_PADS_BuildExcpNode(uint32_t type, uint32_t phase, std::initializer_list<uint32_t> numbers, ARP_COMP_CB *ctx)
{
    if (!ARP_PADS_IsFunctionEnable(ctx)) {
        return;
    }
    // For this type the numbers given are ignored: the record gets the slot and the present counts
    // of the table, under key 0.
    if (type == ARP_EXCP_ARP_EXCEED) {
        ARP_PADS_RecordExcp(type, phase,
                            ARP_PADS_VALUES{ctx->spec->slot}
                                .Add(ctx->spec->slotName)
                                .Add(ctx->table->maxDynamic)
                                .Add(LearntEntries(*ctx->table))
                                .Add(ctx->table->staticCount),
                            0, ctx);
        return;
    }
    // The first number doubles as the key: {pid, seconds} is recorded under the pid, and an empty
    // list goes under 0.
    ARP_PADS_RecordExcp(type, phase, numbers, numbers.size() != 0 ? *numbers.begin() : 0, ctx);
}

// The three pointers are read without a test, so the caller must have them all. Conflicts are
// passed on with key 0, whatever address they are about.
void ARP_PADS_BuildExcpConflict(uint32_t type, const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet,
                                const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_PADS_RecordExcp(type, ARP_PADS_START,
                        ARP_PADS_VALUES{ifnet->VrIndex, ifnet->IfIndex, packet->uiSrcIp}
                            .Add(packet->aucSrcMac)
                            .Add(uint32_t{link->usPeVid})
                            .Add(uint32_t{link->usCeVid}),
                        0, ctx);
}

void ARP_PADS_BuildExcpPacket(uint32_t type, const ARP_PKT_HDR *packet, uint32_t dropCode, ARP_COMP_CB *ctx)
{
    ARP_PADS_RecordExcp(type, ARP_PADS_START,
                        ARP_PADS_VALUES{}.Add(HeaderFault(dropCode)).Add(packet->uiSrcIp).Add(packet->aucSrcMac), 0,
                        ctx);
}

void ARP_PADS_RegularCheck(ARP_COMP_CB *ctx)
{
    // Stands before the test of the switch, so that constant sending moves on also while no health
    // data is recorded.
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        ARP_ConstantSend_NextSecond(&vr);
    }
    if (!ARP_PADS_IsFunctionEnable(ctx)) {
        return;
    }
    CheckPacketStat(ctx);
    CheckExceedRecover(ctx);
    ARP_PADS_CheckExcpDuraction(ctx);
    RecordRunState(ARP_RUN_EXCP_STAT, ARP_PADS_START,
                   {ExcpCount(ARP_EXCP_ALL_ZERO_MAC, ctx), ExcpCount(ARP_EXCP_IP_CONFLICT, ctx),
                    ExcpCount(ARP_EXCP_IP_MAC_CONFLICT, ctx), ExcpCount(ARP_EXCP_ERROR_PACKET, ctx)},
                   ctx);
    ARP_PADS_VALUES messages{};
    for (uint32_t number : ctx->pads->msgNum) {
        messages.Add(number);
    }
    RecordRunState(ARP_RUN_MSG_STAT, ARP_PADS_START, messages, ctx);
    CheckEntityStat(ctx);
    for (ARP_VR_NODE &vr : Vrs(ctx->vr->vrs)) {
        ARP_PADS_CheckVlanBitMap(&vr, ctx);
    }
}

void ARP_PADS_CheckCacheTree(ARP_COMP_CB *ctx)
{
    if (!ARP_PADS_IsFunctionEnable(ctx)) {
        return;
    }
    // 1000 waiting changes are still allowed, 1001 are too many. A simulated limit can be anything
    // from 0 to 254, which brings the exception about with few changes.
    const uint32_t limit = ARP_PADS_Simulated(&ARP_PADS_SIM_PARAM::ucCacheTreeCount, CACHE_MAX, ctx);
    for (const ARP_MSG_CACHE &cache : Caches(ctx->cache->caches)) {
        const uint32_t type = OverstockType(cache);
        const bool overstocked = cache.table.count > limit;
        // This runs after every message: a cache that never was overstocked costs no record.
        if (type != 0 && (overstocked || ARP_PADS_FindRecord(ctx->pads->exceptions, type))) {
            // The search for a record goes by type alone, so one overstocked destination makes the
            // end be reported for others of its type too, each with its own pid.
            ARP_PADS_BuildExcpNode(type, overstocked ? ARP_PADS_START : ARP_PADS_END, {cache.DstPid}, ctx);
        }
    }
}

void ARP_PADS_CheckVerifyTimeOver(uint32_t exception, uint32_t pid, uint32_t startSecond, ARP_COMP_CB *ctx)
{
    // A startSecond of 0 means that there is no start to count from; the difference is then
    // meaningless and the test below drops it. With a start at 100 and nothing simulated, the
    // exception is reported from second 10900 on.
    const uint32_t seconds = ARP_TIMER_PUB_GetCurSecond() - startSecond;
    if (startSecond != 0 && seconds >= ARP_PADS_Simulated(&ARP_PADS_SIM_PARAM::ucVerifyDur, VERIFY_SECONDS, ctx)) {
        ARP_PADS_BuildExcpNode(exception, ARP_PADS_START, {pid, seconds}, ctx);
    }
}

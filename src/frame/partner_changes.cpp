/*
 * Keeps track of which partner components serve us and begins or ends what hangs on each. Status
 * notices enter at ARP_MSG_PUB_ProcCompStatusChange and lead to ARP_Partner_Join or
 * ARP_Partner_Leave, while partners that register themselves come in through ARP_Partner_Register.
 * These decide who serves and then run the begin, end and forget steps that g_astArpPartnerKind
 * holds for the partner's type. Outside PROCESS scope, ARP_Partner_Serve keeps at most one partner
 * of a scope serving and ends the old one before the new one begins. Refused subscriptions are
 * filed to be repeated.
 */
#include "frame/partner_changes.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "access/arp_bas_dual_pw.h"
#include "access/arp_bas_eum.h"
#include "access/arp_bas_l2vpn.h"
#include "access/arp_bas_nat.h"
#include "access/arp_bas_pkt_srv.h"
#include "access/interface_authorisation.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_pads.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_bas_timer.h"
#include "frame/interface_registration.h"
#include "frame/route_manager.h"
#include "frame/step.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_vlan.h"
#include "interface/link_reports.h"
#include "management/arp_bas_cfg.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vxlan.h"
#include "overlay/arp_bas_vxlan_fsm.h"
#include "overlay/arp_vstm_producer_fsm.h"
#include "security/arp_bas_dgntl.h"
#include "statistics/arp_bas_alarm.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_bas_te.h"

namespace {

constexpr uint32_t SUBSCRIBE = 1, UNSUBSCRIBE = 2;  // kinds of a refused subscription
constexpr uint32_t REASON_NO_RESTART = 4;           // the partner is back with all it knew
constexpr uint32_t REASON_REGISTERED = ~0u;         // ours: it tells by itself what it has to tell
constexpr uint32_t RBS_REGISTER_SECONDS = 5;

using Partners = ARP_LIST_Each<&ARP_PARTNER_ITEM::link>;

void Nothing(ARP_PARTNER_ITEM *, ARP_COMP_CB *) {}

void AskNothing(ARP_PARTNER_ITEM *, uint32_t, ARP_COMP_CB *) {}

// ---- packets

void OpenSendPipe(ARP_PARTNER_ITEM *, uint32_t, ARP_COMP_CB *ctx)
{
    // ARP_Partner_Join runs this again for a partner that already serves, so a pipe in any other
    // state is left as it is.
    if (ctx->pipe->SendPipeStatus == ARP_LLA_PIPE_CLOSED) {
        ARP_PIPE_LLA_OpenPipe(ctx);
    }
}

void CloseSendPipe(ARP_PARTNER_ITEM *, ARP_COMP_CB *ctx)
{
    ARP_PIPE_LLA_ClosePipe(ctx);
}

void CloseReceivePipe(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_PIPE_LDM_ClosePipe(partner->Pid, ctx);
    // Statistics are kept by node, so they go only with the last serving partner of this type
    // there. EndAll clears this partner's own `serves` before it gets here; otherwise the loop
    // would find the partner itself and keep them.
    for (const ARP_PARTNER_ITEM &other : Partners(ctx->partner->items)) {
        if (other.serves && other.ComType == partner->ComType && other.NodeId == partner->NodeId) {
            return;  // it counts there too
        }
    }
    ARP_STAT_PUB_DeleteStatByFenode(partner->NodeId, ctx);
}

// ---- interfaces and routes

void RegisterForInterfaces(ARP_PARTNER_ITEM *, uint32_t reason, ARP_COMP_CB *ctx)
{
    if (reason != REASON_NO_RESTART) {
        ARP_MSG_PUB_RegisterIfm(ctx);
    }
}

void EndInterfaceService(ARP_PARTNER_ITEM *, ARP_COMP_CB *ctx)
{
    ctx->ifm->RegisterIfm = 0;
    ctx->ifm->UnRegIfmNum++;
    ARP_IFM_FsmChangeState(ARP_IFM_EVT_MANAGER_GONE, ctx);
    ARP_IFM_DelAllNode(ctx);
    ARP_VLAN_ForgetSubscriptions(ctx);
}

void ApplyForRoutes(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx)
{
    if (reason != REASON_NO_RESTART) {
        ARP_MSG_PUB_ReApplyServiceRmByVr(partner->VrId, ctx);
    } else {
        ARP_MSG_PUB_RetryServicesRm(ctx);
    }
}

void ReleaseRoutes(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_MSG_PUB_ReleaseApplySerRmByVr(partner->VrId, ctx);
}

// ---- users

/// Where no user management is deployed, the ARP peer or the user-data service stands for it, as the product says.
uint32_t TypeThatManagesUsers(uint32_t lrId, ARP_COMP_CB *ctx)
{
    const uint32_t standIn = ctx->spec->UktEumSel ? ARP_COMP_TYPE_UKTUDMSRV : ARP_COMP_TYPE_UKTARP;
    return ARP_Partner_GetItemByComTypeLrVr(ARP_COMP_TYPE_EUM, lrId, 0, ctx) ? ARP_COMP_TYPE_EUM : standIn;
}

bool ManagesUsers(const ARP_PARTNER_ITEM &partner, ARP_COMP_CB *ctx)
{
    // User management itself always counts. A UKTARP or UKTUDMSRV partner counts only while no EUM
    // is found for its LR and the product's setting picks its type: with UktEumSel set, UKTUDMSRV
    // does and UKTARP doesn't.
    return partner.ComType == ARP_COMP_TYPE_EUM || partner.ComType == TypeThatManagesUsers(partner.LrId, ctx);
}

/// Who manages users while this user management isn't deployed, or null; also null for other partners.
const ARP_PARTNER_ITEM *StandInFor(const ARP_PARTNER_INFO &manager, ARP_COMP_CB *ctx)
{
    for (const ARP_PARTNER_ITEM &other : Partners(ctx->partner->items)) {
        if (manager.ComType == ARP_COMP_TYPE_EUM && other.ComType != ARP_COMP_TYPE_EUM && other.LrId == manager.LrId &&
            ManagesUsers(other, ctx)) {
            return &other;
        }
    }
    return nullptr;
}

void AskForUsers(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx)
{
    if (reason != REASON_REGISTERED && ManagesUsers(*partner, ctx)) {
        ARP_EUM_BeginAnew(partner->Pid, ctx);
    }
}

void EndUserSession(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    if (ManagesUsers(*partner, ctx)) {
        ARP_CACHE_DeleteMsgCacheByPid(partner->Pid, ctx);
        ARP_EUM_DeInit(ctx);
        ARP_EUM_LetCareLapse(ctx);
    }
}

void ForgetUsers(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    if (ManagesUsers(*partner, ctx)) {
        ARP_EUM_ForgetTold(ctx);
    } else {
        ARP_EUM_LeaveCareOf(partner->Pid, ctx);
    }
}

// ---- pushed data

void BeginDataPush(ARP_PARTNER_ITEM *partner, uint32_t, ARP_COMP_CB *)
{
    partner->PushState = 1;
}

void EndDataPush(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_Partner_ResetPush(partner, ctx);
}

void ForgetNextHops(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_COR_TE_DeleteByTeller(partner->Pid, ctx);
}

void ForgetNatRanges(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_BAS_NAT_DeleteByTeller(partner->Pid, ctx);
}

void ForgetPseudowires(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_DUAL_DeleteByTeller(partner->Pid, ctx);
}

void EndTables(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_FES_DelSubNode(partner->Pid, ctx);
}

// ---- other devices

void RegisterForRemoteBackup(ARP_PARTNER_ITEM *, uint32_t, ARP_COMP_CB *ctx)
{
    ARP_MSG_PUB_RegisterRbs(ctx);
    // The timer is set whether or not the registration could be sent, so a failed one also ends in
    // ARP_RBP_RegisterTimeOut. A timer already running is kept, since this step may run twice.
    if (!ctx->rbp->registerTimer) {
        ARP_TIMER_PUB_SetTimer(RBS_REGISTER_SECONDS, ARP_RBP_RegisterTimeOut, 0, 0, ARP_TIMER_ONCE,
                               &ctx->rbp->registerTimer, ctx);
    }
}

void EndRemoteBackup(ARP_PARTNER_ITEM *, ARP_COMP_CB *ctx)
{
    ARP_RBP_ProcRbsUnaviable(ctx);
}

// Fits handlers that expect a platform notice into the table: Ask makes one that says available,
// with the reason passed on, End one that says gone.
template <auto Proc>
void Ask(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx)
{
    const HAF_PARTNER notice = {partner->Pid, ARP_PARTNER_AVAILABLE, reason};
    Proc(partner, &notice, ctx);
}

template <auto Proc>
void End(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    const HAF_PARTNER notice = {partner->Pid, ARP_PARTNER_GONE};
    Proc(partner, &notice, ctx);
}

void ForgetTunnels(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_SetEntryDelFlag(partner->VrId, ctx);
    ARP_VXLAN_DelEntryByDelFlag(partner->VrId, ctx);
}

void BeginHostRoutes(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx)
{
    Ask<ARP_MSG_PUB_ProcVSTMStatusChange>(partner, reason, ctx);
    // wantsHosts holds a collect request until the partner serves. It is cleared as it is read, so
    // a second begin doesn't collect again.
    if (std::exchange(partner->wantsHosts, false)) {
        ARP_P_Vstm_FsmHandle(ARP_VSTM_P_EVT_COLLECT, {}, nullptr, ctx);
    }
}

void ForgetRemoteHosts(ARP_PARTNER_ITEM *, ARP_COMP_CB *ctx)
{
    ARP_EVPN_VSTM_ForgetHosts(ctx);
}

/// One that had registered earlier is asked by our own registration.
void OpenMlagChannel(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx)
{
    ARP_DFS_CB *dfs = ARP_DFS_CreateDfsEntry(partner->VrId, ctx);
    if (dfs && reason != REASON_REGISTERED) {
        ARP_DFS_FsmStatusHandle(dfs, ARP_DFS_EVENT_REGISTER, {}, ctx);
    }
}

void CloseMlagChannel(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    if (ARP_DFS_CB *dfs = ARP_DFS_GetDfsCbByVrId(partner->VrId, ctx)) {
        ARP_DFS_FsmStatusHandle(dfs, ARP_DFS_EVENT_GONE, {}, ctx);
    }
}

void ForgetMlags(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_DFS_DeleteDfsEntry(partner->VrId, partner->Pid, ctx);
}

// ---- the table

enum ARP_SCOPE : uint8_t { PROCESS, BOARD, LR, VR };

/// What a partner told goes with it, or stays until the next complete push.
enum ARP_TOLD : uint8_t { GOES, STAYS };

// How partners of one type are handled. When one leaves, `end` runs if it served or was heard, and
// `forget` only where `told` is GOES; with STAYS the data waits for ARP_Partner_ForgetTold or
// ARP_Partner_Unregister.
struct ARP_PARTNER_KIND {
    uint32_t type;
    uint8_t deployedBy;  // ARP_DEPLOYED_BY
    ARP_SCOPE scope;     // in which one of them serves
    bool registers;      // it begins the service; else we ask for it
    ARP_TOLD told;
    ARP_STEP<ARP_PARTNER_ITEM *, uint32_t, ARP_COMP_CB *> begin;  // with the notice's reason; may come twice
    ARP_STEP<ARP_PARTNER_ITEM *, ARP_COMP_CB *> end, forget;      // its service; what it told
};

constexpr uint8_t BY_CARD = ARP_BY_NODE | ARP_BY_VR | ARP_BY_COMPONENT;

// clang-format off
constexpr ARP_PARTNER_KIND g_astArpPartnerKind[] = {
    {ARP_COMP_TYPE_LLA, ARP_BY_LOCATION, BOARD, false, GOES, OpenSendPipe, CloseSendPipe, Nothing},
    {ARP_COMP_TYPE_LDM, BY_CARD, PROCESS, false, GOES, AskNothing, CloseReceivePipe, Nothing},
    {ARP_COMP_TYPE_IFM, ARP_BY_LR, LR, false, STAYS, RegisterForInterfaces, EndInterfaceService, Nothing},
    {ARP_COMP_TYPE_RM, ARP_BY_VR, VR, false, GOES, ApplyForRoutes, ReleaseRoutes, Nothing},
    {ARP_COMP_TYPE_EUM, ARP_BY_LR, LR, true, STAYS, AskForUsers, EndUserSession, ForgetUsers},
    {ARP_COMP_TYPE_UKTARP, ARP_BY_LR, LR, true, STAYS, AskForUsers, EndUserSession, ForgetUsers},
    {ARP_COMP_TYPE_UKTUDMSRV, ARP_BY_LR, LR, true, STAYS, AskForUsers, EndUserSession, ForgetUsers},
    {ARP_COMP_TYPE_RBS, ARP_BY_LR, LR, false, STAYS, RegisterForRemoteBackup, EndRemoteBackup, Nothing},
    {ARP_COMP_TYPE_RGM, ARP_BY_LR, LR, false, STAYS, AskNothing, Nothing, Nothing},
    {ARP_COMP_TYPE_NVO3, ARP_BY_VR, VR, false, STAYS, Ask<ARP_MSG_PUB_ProcNVO3StatusChange>, End<ARP_MSG_PUB_ProcNVO3StatusChange>, ForgetTunnels},
    {ARP_COMP_TYPE_VSTM, ARP_BY_LR, LR, false, STAYS, BeginHostRoutes, End<ARP_MSG_PUB_ProcVSTMStatusChange>, ForgetRemoteHosts},
    {ARP_COMP_TYPE_DFS, ARP_BY_VR, VR, true, STAYS, OpenMlagChannel, CloseMlagChannel, ForgetMlags},
    {ARP_COMP_TYPE_FES, ARP_BY_NODE | ARP_BY_LR, PROCESS, false, GOES, AskNothing, EndTables, Nothing},
    {ARP_COMP_TYPE_LSC, ARP_BY_VR, PROCESS, false, GOES, AskNothing, EndDataPush, ForgetNextHops},
    {ARP_COMP_TYPE_VSM, ARP_BY_VR, PROCESS, false, GOES, AskNothing, EndDataPush, ForgetNatRanges},
    {ARP_COMP_TYPE_L2VPN, ARP_BY_PROCESS, PROCESS, false, STAYS, AskNothing, EndDataPush, ForgetPseudowires},
    {ARP_COMP_TYPE_DATAAGT, ARP_BY_LR, PROCESS, false, STAYS, BeginDataPush, EndDataPush, Nothing},
    {ARP_COMP_TYPE_ARP, ARP_BY_IF_GROUP, PROCESS, false, GOES, AskNothing, Nothing, Nothing},
};
// clang-format on

/// What any partner may have asked for. Each forgets a pid without a word.
using ForgetApplication = uint32_t (*)(uint32_t pid, ARP_COMP_CB *ctx);
constexpr ForgetApplication g_apfArpApplication[] = {ARP_ALARM_DelByPid, ARP_PKT_SRV_DelByPid, ARP_L2VPN_DelByPid,
                                                     ARP_CACHE_DeleteMsgCacheByPid};

const ARP_PARTNER_KIND *FindKind(uint32_t type)
{
    const auto *kind = std::ranges::find(g_astArpPartnerKind, type, &ARP_PARTNER_KIND::type);
    return kind == std::end(g_astArpPartnerKind) ? nullptr : kind;
}

const ARP_PARTNER_KIND &KindOf(const ARP_PARTNER_ITEM &partner)
{
    // A type without a row gets the last one. That row must keep PROCESS scope and steps that do
    // nothing, or partners of unknown types would run another kind's steps.
    const ARP_PARTNER_KIND *kind = FindKind(partner.ComType);
    return kind ? *kind : std::end(g_astArpPartnerKind)[-1];  // others are never deployed
}

// ---- who serves

/// True for another partner that could do the same.
bool SharesScope(const ARP_PARTNER_ITEM &one, const ARP_PARTNER_ITEM &other)
{
    // PROCESS partners never share: each one serves beside the others. BOARD goes by type alone.
    // LR and VR both compare the two ids, so two RM partners in VRs 1 and 2 of one LR can both
    // serve.
    const ARP_SCOPE scope = KindOf(one).scope;
    return &one != &other && scope != PROCESS && one.ComType == other.ComType &&
           (scope == BOARD || (one.LrId == other.LrId && one.VrId == other.VrId));
}

template <class Test>
ARP_PARTNER_ITEM *FindOther(const ARP_PARTNER_ITEM &partner, ARP_COMP_CB *ctx, Test test)
{
    for (ARP_PARTNER_ITEM &other : Partners(ctx->partner->items)) {
        if (SharesScope(partner, other) && test(other)) {
            return &other;
        }
    }
    return nullptr;
}

ARP_PARTNER_ITEM *OtherServing(const ARP_PARTNER_ITEM &partner, ARP_COMP_CB *ctx)
{
    return FindOther(partner, ctx, [](const ARP_PARTNER_ITEM &other) { return other.serves; });
}

/// Who takes over: the oldest one that is there, or of those that register, the one that did so last.
ARP_PARTNER_ITEM *Successor(const ARP_PARTNER_ITEM &partner, ARP_COMP_CB *ctx)
{
    const bool registers = KindOf(partner).registers;
    ARP_PARTNER_ITEM *best = nullptr;
    for (ARP_PARTNER_ITEM &other : Partners(ctx->partner->items)) {
        // A partner that never registered has number 0 and can't win: of 3, 0 and 7 the one with 7
        // takes over, and if all have 0 nobody does. For kinds that don't register, the first one
        // available in list order is kept.
        if (other.CompStatus == ARP_PARTNER_AVAILABLE && SharesScope(partner, other) &&
            (registers ? other.registration > (best ? best->registration : 0) : !best)) {
            best = &other;
        }
    }
    return best;
}

/// Ends all that goes with a partner; true when it served.
bool EndAll(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_KIND &kind = KindOf(*partner);
    partner->CompStatus = ARP_PARTNER_GONE;
    // With its number gone, a partner of a registering kind must register anew before it serves
    // again.
    partner->registration = 0;
    partner->wantsHosts = false;
    for (const ForgetApplication forget : g_apfArpApplication) {
        forget(partner->Pid, ctx);
    }
    // As in ARP_Partner_IsHeard, a registering partner is listened to while no other serves, so
    // its messages may have begun something that `end` has to undo though it never served.
    const bool wasHeard = kind.registers && !OtherServing(*partner, ctx);  // also before it registered
    // Cleared before `end`, which may search the list for others that still serve.
    const bool served = std::exchange(partner->serves, false);
    if (served || wasHeard) {
        kind.end(partner, ctx);
    }
    if (kind.told == GOES) {
        kind.forget(partner, ctx);
    }
    return served;
}

/// How often those who carry packets came and went, as the platform tells it.
void CountNotice(const ARP_PARTNER_ITEM &partner, uint32_t status, ARP_COMP_CB *ctx)
{
    const bool isGone = status == ARP_PARTNER_GONE;
    // A notice that repeats the known status isn't counted. The caller must count before
    // ARP_Partner_Leave or ARP_Partner_Join overwrites CompStatus, or each notice would look like
    // a repeat.
    if (partner.CompStatus == status) {
        return;
    }
    if (partner.ComType == ARP_COMP_TYPE_LLA) {
        ARP_STAT_PipeStat_Stat(isGone ? ARP_PIPE_STAT_LLAUNAVAI : ARP_PIPE_STAT_LLAAVAI, ctx);
    } else if (partner.ComType == ARP_COMP_TYPE_LDM) {
        ARP_STAT_PipeStat_Stat(isGone ? ARP_PIPE_STAT_LDMUNAVAI : ARP_PIPE_STAT_LDMAVAI, ctx);
    }
}

/// The last request for a partner holds: what was refused before isn't repeated after it.
uint32_t Ask(decltype(&HAF_Subscribe) call, uint32_t kind, const HAF_LIST_HEAD *head, uint32_t count,
             const uint32_t *pids, ARP_COMP_CB *ctx)
{
    if (!head) {
        return ARP_RESULT_OK;
    }
    // Dropping comes first and whatever the call answers: an unsubscription that succeeds must
    // also cancel a subscription filed earlier, or the later repeat would bring it back.
    ARP_HA_DropHaSubsInfo(count, pids, ctx);
    return call(ctx->CompCid, head, count, pids) == 0 ? ARP_RESULT_OK
                                                      : ARP_HA_AddHaSubsInfo(kind, head, count, pids, ctx);
}

}  // namespace

bool ARP_Partner_IsDeployedBy(uint32_t type, ARP_DEPLOYED_BY recordClass)
{
    const ARP_PARTNER_KIND *kind = FindKind(type);
    return kind && (kind->deployedBy & recordClass);
}

void ARP_Partner_EndStandIn(const ARP_PARTNER_INFO &deployed, ARP_COMP_CB *ctx)
{
    if (StandInFor(deployed, ctx)) {
        ARP_EUM_DeInit(ctx);  // it still hears of hosts
        ARP_EUM_LetCareLapse(ctx);
    }
}

void ARP_Partner_BeginStandIn(const ARP_PARTNER_INFO &withdrawn, ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_ITEM *standIn = StandInFor(withdrawn, ctx);
    if (standIn && standIn->serves) {
        ARP_EUM_BeginAnew(standIn->Pid, ctx);
    }
}

// One that already serves gets `begin` again, with the new reason. Otherwise it serves only if its
// scope is free, and a registering kind also needs a registration; a newcomer never pushes out who
// serves.
void ARP_Partner_Join(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_KIND &kind = KindOf(*partner);
    partner->CompStatus = ARP_PARTNER_AVAILABLE;
    if (partner->serves) {
        kind.begin(partner, reason, ctx);
    } else if (!OtherServing(*partner, ctx) && (!kind.registers || partner->registration != 0)) {
        ARP_Partner_Serve(partner, reason, ctx);
    }
}

// A first registration takes the service over from whoever has it; a repeated one doesn't. If A
// registers as 1 and B as 2, B serves, and when A repeats its message nothing changes, so the two
// can't push each other out in turn. When nobody else serves, a repeat gets a new number, and
// ARP_Partner_Serve returns at once if the partner serves already.
void ARP_Partner_Register(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    if (partner->registration == 0 || !OtherServing(*partner, ctx)) {
        partner->registration = ++ctx->partner->registrations;
        ARP_Partner_Serve(partner, REASON_REGISTERED, ctx);
    }
}

void ARP_Partner_Serve(ARP_PARTNER_ITEM *partner, uint32_t reason, ARP_COMP_CB *ctx)
{
    if (partner->serves) {
        return;
    }
    // The old one ends before the new one begins, because their steps work on the same state in
    // ctx; the other way round, `end` could tear down what `begin` had just set up. What the old
    // one told isn't forgotten here.
    if (ARP_PARTNER_ITEM *other = OtherServing(*partner, ctx)) {
        other->serves = false;
        KindOf(*other).end(other, ctx);
    }
    partner->serves = true;
    KindOf(*partner).begin(partner, reason, ctx);
}

void ARP_Partner_Leave(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_DGNTL_DelByPid(partner->Pid, ctx);  // a board that steps down still answers
    if (!EndAll(partner, ctx)) {
        return;
    }
    // Reason 0 is neither of the two special ones, so the successor gets the full begin: a new
    // IFM, for instance, is sent our registration for interfaces.
    if (ARP_PARTNER_ITEM *next = Successor(*partner, ctx)) {
        ARP_Partner_Serve(next, 0, ctx);
    }
}

void ARP_Partner_Unregister(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    // Both run whatever `told` says: data that would stay when a partner goes is given up when it
    // takes its registration back.
    KindOf(*partner).end(partner, ctx);
    KindOf(*partner).forget(partner, ctx);
}

void ARP_Partner_LeaveAll(ARP_COMP_CB *ctx)
{
    for (ARP_PARTNER_ITEM &partner : Partners(ctx->partner->items)) {
        partner.CompStatus = ARP_PARTNER_GONE;  // of all first: none is asked any more
    }
    // EndAll instead of ARP_Partner_Leave, so that no successor is chosen between the ends.
    for (ARP_PARTNER_ITEM &partner : Partners(ctx->partner->items)) {
        EndAll(&partner, ctx);
    }
}

void ARP_Partner_ForgetTold(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    // The data stays while any other partner of the scope is listed, whether it serves or not.
    // PROCESS kinds share with nobody, so theirs is forgotten at once.
    if (!FindOther(*partner, ctx, [](const ARP_PARTNER_ITEM &) { return true; })) {
        KindOf(*partner).forget(partner, ctx);
    }
}

uint32_t ARP_Partner_GetUserManager(ARP_COMP_CB *ctx)
{
    return ARP_Partner_GetPidByComTypeLrVr(TypeThatManagesUsers(ctx->LrID, ctx), ctx->LrID, 0, ctx);
}

bool ARP_Partner_IsIdleStandIn(uint32_t pid, ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(pid, ctx);
    return partner && (partner->ComType == ARP_COMP_TYPE_UKTARP || partner->ComType == ARP_COMP_TYPE_UKTUDMSRV) &&
           ARP_Partner_GetItemByComTypeLrVr(ARP_COMP_TYPE_EUM, partner->LrId, 0, ctx);
}

bool ARP_Partner_IsHeard(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    // While nobody serves, everyone in the scope is heard, so a partner can speak before its
    // registration. ARP_MSG_IsFromPartner drops messages by this answer.
    return partner->serves || !OtherServing(*partner, ctx);
}

void ARP_MSG_PUB_ProcCompStatusChange(ARP_PARTNER_ITEM *partner, const HAF_PARTNER *notice, ARP_COMP_CB *ctx)
{
    if (!partner || !notice) {
        return;
    }
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    CountNotice(*partner, notice->status, ctx);
    if (notice->status == ARP_PARTNER_GONE) {
        ARP_Partner_Leave(partner, ctx);
    } else if (notice->status == ARP_PARTNER_AVAILABLE) {
        ARP_Partner_Join(partner, notice->reason, ctx);
    }
}

uint32_t ARP_MSG_PUB_HAF_Subscribe(const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids, ARP_COMP_CB *ctx)
{
    return Ask(HAF_Subscribe, SUBSCRIBE, head, count, pids, ctx);
}

uint32_t ARP_MSG_PUB_HAF_UnSubscribe(const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids, ARP_COMP_CB *ctx)
{
    return Ask(HAF_UnSubscribe, UNSUBSCRIBE, head, count, pids, ctx);
}

void ARP_MSG_PUB_RegisterRbs(ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = 28;
    constexpr uint16_t TOLD_LENGTH = 8;  // what the service expects there
    constexpr uint8_t REGISTER = 1;
    const uint32_t pid = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_RBS, ctx->LrID, 0, ctx);
    // This function only sends; `registered` isn't set here, so a later call sends again until it
    // is.
    if (ctx->rbp->registered || !pid) {
        return;
    }
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
    if (!message) {
        return;
    }
    // All 28 bytes go out, since Send without a length takes the whole message; the head tells 8,
    // and bytes 4 to 27 stay zero.
    message.Write().U16(TOLD_LENGTH).U8(0).U8(REGISTER);
    if (message.Send(pid, ARP_SUBINTF_RBS) != 0) {
        return;
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_REG_RBS_S, ARP_PADS_START, {pid}, ctx);
}

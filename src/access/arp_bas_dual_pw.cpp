#include "access/arp_bas_dual_pw.h"

#include "access/arp_bas_dual_inst.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_socket.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/tellers.h"
#include "sock.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint8_t UP = 1, ACTIVE = 0, STANDBY = 1;

using PwsOfInstance = ARP_LIST_Each<&ARP_DUAL_PW::link>;

ARP_DUAL_PW *Find(const ARP_DUAL_PW_KEY &key, const ARP_COMP_CB *ctx)
{
    return ctx->dual->cb ? ARP_DUAL_PW_TREE::Find(ctx->dual->cb->pws, key) : nullptr;
}

ARP_DUAL_PW *FindUp(const ARP_DUAL_INST *inst, uint8_t role)
{
    for (ARP_DUAL_PW &pw : PwsOfInstance(inst->pws)) {
        if (pw.PWStatus == UP && pw.PWRole == role) {
            return &pw;
        }
    }
    return nullptr;
}

// ---- paths

constexpr uint32_t WITHDRAW = 1, SET_UP = 3;

bool SetOption(const ARP_DUAL_PW &pw, uint32_t operation, ARP_COMP_CB *ctx)
{
    QMB_SOCKADP *adapter = QMB_SockAdp_Get(ctx);
    if (!adapter) {
        constexpr const char *TEXT = "ARP get sock adpat information error during dealing dual-pw.";
        ZEL_Assert("arp_bas_dual_pw", __LINE__, false);
        ARP_Debug_Error(0, 0, pw.key.VrId, TEXT, ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", TEXT);
        return false;
    }
    uint8_t option[124];
    const uint32_t length = ARP_SOCK_SetPathOpt(option, operation, pw.key.VrId, pw.VrfIndex, pw.key.PWIndex, pw.PWType);
    QMB_SockAdp_SetOpt(adapter, ARP_SOCK_GetHandle(pw.key.VrId, ARP_SOCK_PSEUDOWIRE, ctx), option, length);
    return true;
}

void WithdrawPath(ARP_DUAL_PW &pw, ARP_COMP_CB *ctx)
{
    if (pw.PathState != ARP_DUAL_PATH_INIT && ARP_VR_GetVrNode(pw.key.VrId, ctx)) {
        SetOption(pw, WITHDRAW, ctx);
        pw.PathState = ARP_DUAL_PATH_INIT;
    }
}

/// Asks for the next path that saved packets wait for.
void ARP_DUAL_CreatePWPath(uint32_t vrId, ARP_COMP_CB *ctx)
{
    for (ARP_DUAL_PW &pw : ARP_RBT_Each<&ARP_DUAL_PW::node>(ctx->dual->cb->pws)) {
        if (pw.key.VrId != vrId || pw.PWStatus != UP || pw.PathState != ARP_DUAL_PATH_INIT ||
            pw.inst->pkts.count == 0) {
            continue;
        }
        ARP_DUAL_PW_RequestPath(&pw, ctx);
        if (pw.PathState != ARP_DUAL_PATH_INIT) {
            return;
        }
    }
}

// ---- what L2VPN tells

/// A pseudowire as L2VPN tells it.
struct Told {
    explicit Told(WireReader &record)
        : inst{record.U32(4), record.U32(0)},
          key{record.U32(4), record.U32(12)},
          vrfIndex(record.U32(8)),
          type(record.U8(16)),
          status(record.U8(17)),
          role(record.U8(18))
    {
    }

    ARP_DUAL_INST_KEY inst;
    ARP_DUAL_PW_KEY key;
    uint32_t vrfIndex;
    uint8_t type, status, role;
};

ARP_DUAL_PW *ARP_DUAL_PW_Add(const Told &told, ARP_DUAL_INST *inst, ARP_COMP_CB *ctx)
{
    auto *pw = ARP_New<ARP_DUAL_PW>(ARP_MEM_DUAL, ctx);
    if (!pw) {
        return nullptr;
    }
    pw->key = told.key;
    pw->inst = inst;
    pw->VrfIndex = told.vrfIndex;
    pw->PWType = told.type;
    pw->PWStatus = told.status;
    pw->PWRole = told.role;
    ARP_DUAL_PW_TREE::Add(ctx->dual->cb->pws, *pw, pw->key);
    ARP_LIST_Add(inst->pws, pw->link);
    if (pw->PWStatus != 0) {
        ARP_DUAL_PKT_SetSendFlag(inst, ctx);
    }
    return pw;
}

void ARP_DUAL_PW_Chg(const Told &told, ARP_DUAL_PW *pw, ARP_DUAL_INST *inst, ARP_COMP_CB *ctx)
{
    if (ARP_DUAL_INST *old = pw->inst; old != inst) {
        ARP_LIST_Remove(old->pws, pw->link);
        ARP_LIST_AddFirst(inst->pws, pw->link);
        pw->inst = inst;
        ARP_DUAL_INST_CheckDel(old, ctx);
    }
    if (pw->PWStatus != told.status || pw->PWRole != told.role) {
        pw->PWStatus = told.status;
        pw->PWRole = told.role;
        ARP_DUAL_PKT_SetSendFlag(inst, ctx);
    }
}

/// The last pseudowire of an instance takes the saved packets along.
void ARP_DUAL_PW_Del(ARP_DUAL_PW *pw, ARP_COMP_CB *ctx)
{
    ARP_DUAL_INST *inst = pw->inst;
    WithdrawPath(*pw, ctx);
    while (inst->pws.count == 1 && inst->pkts.count != 0) {
        ARP_DUAL_PKT_Del(ARP_LIST_First<&ARP_DUAL_PKT::link>(inst->pkts), ctx);
    }
    ARP_LIST_Remove(inst->pws, pw->link);
    ARP_DUAL_PW_TREE::Remove(ctx->dual->cb->pws, *pw);
    ARP_LIST_FreeAll<&ARP_TELLER::link>(pw->tellers);
    ARP_MEM_Free(pw);
    ARP_DUAL_INST_CheckDel(inst, ctx);
    ARP_DUAL_CheckDel(ctx);
}

template <class Goes>
void DeleteAll(Goes goes, ARP_COMP_CB *ctx)
{
    if (!ctx->dual->cb) {
        return;
    }
    ARP_DUAL_PW_TREE::Walk(
        ctx->dual->cb->pws, [](const ARP_DUAL_PW &pw) { return pw.key; },
        [&](ARP_DUAL_PW &pw) {
            if (goes(pw)) {
                ARP_DUAL_PW_Del(&pw, ctx);
            }
        });
}

}  // namespace

void ARP_DUAL_PW_ProcUpdate(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    const Told told(record);
    const ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(told.key.VrId, ctx);  // whose socket the packets leave by
    ARP_DUAL_INST *inst = vr ? ARP_DUAL_INST_SearchOrCreate(told.inst, ctx) : nullptr;
    ARP_DUAL_PW *pw = Find(told.key, ctx);
    if (pw && inst) {
        ARP_DUAL_PW_Chg(told, pw, inst, ctx);
    } else if (inst) {
        pw = ARP_DUAL_PW_Add(told, inst, ctx);
    }
    if (!pw) {
        if (inst) {
            ARP_DUAL_INST_CheckDel(inst, ctx);
            ARP_DUAL_CheckDel(ctx);
        }
        return;
    }
    pw->Version = partner->ItemVer;
    if (!ARP_TELLER_Add(pw->tellers, partner, ctx) && pw->tellers.count == 0) {
        ARP_DUAL_PW_Del(pw, ctx);
    }
}

void ARP_DUAL_PW_ProcDel(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_DUAL_PW *pw = Find(Told(record).key, ctx);
    if (pw && ARP_TELLER_Delete(pw->tellers, partner, ctx)) {
        ARP_DUAL_PW_Del(pw, ctx);
    }
}

void ARP_DUAL_PW_AgingByVer(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    DeleteAll([&](ARP_DUAL_PW &pw) { return ARP_TELLER_Age(pw.tellers, partner, ctx); }, ctx);
}

void ARP_DUAL_DeleteByTeller(uint32_t pid, ARP_COMP_CB *ctx)
{
    DeleteAll([&](ARP_DUAL_PW &pw) { return ARP_TELLER_Forget(pw.tellers, pid); }, ctx);
}

void ARP_DUAL_ClearDualDataByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    DeleteAll([&](const ARP_DUAL_PW &pw) { return pw.key.VrId == vrId; }, ctx);
}

ARP_DUAL_PW *ARP_DUAL_PW_GetActive(const ARP_DUAL_INST *inst)
{
    return FindUp(inst, ACTIVE);
}

ARP_DUAL_PW *ARP_DUAL_PW_GetStandby(const ARP_DUAL_INST *inst)
{
    return FindUp(inst, STANDBY);
}

bool ARP_DUAL_PW_IsAllDown(const ARP_DUAL_INST *inst)
{
    for (const ARP_DUAL_PW &pw : PwsOfInstance(inst->pws)) {
        if (pw.PWStatus == UP) {
            return false;
        }
    }
    return true;
}

void ARP_DUAL_PW_RequestPath(ARP_DUAL_PW *pw, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SPACING = 10;  // seconds
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(pw->key.VrId, ctx);
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (vr && ARP_SOCK_IsSockUp(vr->vrId, ctx) && (vr->dualPathFlag || now - vr->dualPathTime >= SPACING) &&
        SetOption(*pw, SET_UP, ctx)) {
        pw->PathState = ARP_DUAL_PATH_DOWN;
        vr->dualPathFlag = 0;
        vr->dualPathTime = now;
    }
}

void ARP_DUAL_PW_PathStateChg(uint32_t vrId, uint32_t pwIndex, uint32_t state, ARP_COMP_CB *ctx)
{
    constexpr uint32_t REPORTED_UP = 1;
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        vr->dualPathFlag = 1;
    }
    if (ARP_DUAL_PW *pw = Find({vrId, pwIndex}, ctx)) {
        pw->PathState = state == REPORTED_UP ? ARP_DUAL_PATH_UP : ARP_DUAL_PATH_DOWN;
    }
    if (ctx->dual->cb) {
        ARP_DUAL_CreatePWPath(vrId, ctx);
    }
}

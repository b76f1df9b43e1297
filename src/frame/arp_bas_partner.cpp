#include "frame/arp_bas_partner.h"

#include <initializer_list>

#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "frame/memory.h"
#include "frame/partner_changes.h"
#include "management/arp_bas_deploy_cfg.h"
#include "overlay/arp_bas_vxlan_fsm.h"

namespace {

using Partners = ARP_LIST_Each<&ARP_PARTNER_ITEM::link>;
using Cids = ARP_LIST_Each<&ARP_PARTNER_CID_NODE::link>;
using IfGroups = ARP_LIST_Each<&ARP_IF_GRP_NODE::link>;

constexpr uint32_t IF_GROUP_ADDED = 1, IF_GROUP_REMOVED = 2;

/// The oldest partner for which the test holds.
template <class Test>
ARP_PARTNER_ITEM *Find(ARP_COMP_CB *ctx, Test test)
{
    for (ARP_PARTNER_ITEM &item : Partners(ctx->partner->items)) {
        if (test(item)) {
            return &item;
        }
    }
    return nullptr;
}

void FreeCid(ARP_PARTNER_ITEM &item, ARP_PARTNER_CID_NODE *node)
{
    ARP_LIST_Remove(item.cids, node->link);
    ARP_Free(node);
}

void FreeItem(ARP_LIST &list, ARP_PARTNER_ITEM *item, ARP_COMP_CB *ctx)
{
    if (item->ComType == ARP_COMP_TYPE_NVO3) {
        ARP_VXLAN_StopFsm(item, ctx);
    }
    ARP_TIMER_PUB_RemoveTimer(&item->seqErrTimer, ctx);
    ARP_TIMER_PUB_RemoveTimer(&item->forgetTimer, ctx);
    for (ARP_PARTNER_CID_NODE &node : Cids(item->cids)) {
        FreeCid(*item, &node);
    }
    ARP_LIST_Remove(list, item->link);
    ARP_Free(item);
}

/// Nobody may have taken the place of a withdrawn partner.
void EndWait(uintptr_t address, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *item = reinterpret_cast<ARP_PARTNER_ITEM *>(address);
    item->forgetTimer = 0;
    ARP_Partner_ForgetTold(item, ctx);
    FreeItem(ctx->partner->withdrawn, item, ctx);
}

/// The pid of who serves among the partners that fit, else of the oldest one that is there.
template <class Test>
uint32_t FindServing(ARP_COMP_CB *ctx, Test test)
{
    const ARP_PARTNER_ITEM *found = Find(ctx, [&](const ARP_PARTNER_ITEM &item) { return item.serves && test(item); });
    if (!found) {
        found = Find(
            ctx, [&](const ARP_PARTNER_ITEM &item) { return item.CompStatus == ARP_PARTNER_AVAILABLE && test(item); });
    }
    return found ? found->Pid : 0;
}

}  // namespace

uint32_t ARP_Partner_Init(ARP_COMP_CB *ctx)
{
    *ctx->partner = {};
    return ARP_RESULT_OK;
}

uint32_t ARP_Partner_DeInit(ARP_COMP_CB *ctx)
{
    for (ARP_LIST *list : {&ctx->partner->items, &ctx->partner->withdrawn}) {
        for (ARP_PARTNER_ITEM &item : Partners(*list)) {
            FreeItem(*list, &item, ctx);
        }
    }
    return ARP_RESULT_OK;
}

ARP_PARTNER_ITEM *ARP_Partner_CreateNode(const ARP_PARTNER_INFO *info, ARP_COMP_CB *ctx)
{
    ARP_PARTNER_ITEM *item = info ? ARP_New<ARP_PARTNER_ITEM>(ARP_MEM_MAIN, ctx) : nullptr;
    if (!item) {
        return nullptr;
    }
    static_cast<ARP_PARTNER_INFO &>(*item) = *info;
    item->tunnelService = nullptr;
    item->seqErrTimer = 0;
    ARP_Partner_ResetPush(item, ctx);
    if (item->ComType == ARP_COMP_TYPE_FES) {
        item->ServiceState = 1;
    }
    if (item->ComType == ARP_COMP_TYPE_NVO3) {
        ARP_VXLAN_StartFsm(item, ctx);
        if (!item->tunnelService) {
            ARP_Free(item);  // one that is known isn't made anew
            return nullptr;
        }
    }
    for (ARP_PARTNER_ITEM &old : Partners(ctx->partner->withdrawn)) {
        if (old.Pid == item->Pid) {  // the same process, deployed anew: what it told is still here
            item->ItemVer = old.ItemVer;
            FreeItem(ctx->partner->withdrawn, &old, ctx);
        }
    }
    ARP_Partner_EndStandIn(*item, ctx);
    ARP_LIST_Add(ctx->partner->items, item->link);
    return item;
}

ARP_PARTNER_ITEM *ARP_Partner_FindNode(const ARP_PARTNER_INFO *info, ARP_COMP_CB *ctx)
{
    return info ? ARP_Partner_GetItemByPid(info->Pid, ctx) : nullptr;
}

ARP_PARTNER_ITEM *ARP_Partner_SearchAndCreateNode(const ARP_PARTNER_INFO *info, uint32_t *created, ARP_COMP_CB *ctx)
{
    ARP_PARTNER_ITEM *item = ARP_Partner_FindNode(info, ctx);
    *created = 0;
    if (!item) {
        item = ARP_Partner_CreateNode(info, ctx);
        *created = item ? 1 : 0;
    }
    return item;
}

void ARP_Partner_DeleteNode(ARP_PARTNER_ITEM *item, ARP_COMP_CB *ctx)
{
    constexpr uint32_t SECONDS_FOR_A_SUCCESSOR = 60;
    const uint32_t pid = item->Pid;
    ARP_Partner_Leave(item, ctx);
    ARP_MNT_BB_DeletePidNode(pid, ctx);
    ARP_LIST_Remove(ctx->partner->items, item->link);
    ARP_LIST_Add(ctx->partner->withdrawn, item->link);
    ARP_Partner_BeginStandIn(*item, ctx);
    ARP_TIMER_PUB_SetTimer(SECONDS_FOR_A_SUCCESSOR, EndWait, reinterpret_cast<uintptr_t>(item), 0, ARP_TIMER_ONCE,
                           &item->forgetTimer, ctx);
    if (!item->forgetTimer) {
        EndWait(reinterpret_cast<uintptr_t>(item), 0, ctx);
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP delete partner pid 0x%x", pid);
}

void ARP_Partner_EndPush(ARP_PARTNER_ITEM *item, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&item->seqErrTimer, ctx);
    item->PushState = item->SeqErrAckState = 0;
}

void ARP_Partner_ResetPush(ARP_PARTNER_ITEM *item, ARP_COMP_CB *ctx)
{
    ARP_Partner_EndPush(item, ctx);
    item->BatchSeqNo = 1;
    item->missing = {};
}

ARP_PARTNER_ITEM *ARP_Partner_GetItemByPid(uint32_t pid, ARP_COMP_CB *ctx)
{
    return Find(ctx, [&](const ARP_PARTNER_ITEM &item) { return item.Pid == pid; });
}

ARP_PARTNER_ITEM *ARP_Partner_GetItemByComTypeLrVr(uint32_t type, uint32_t lrId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    return Find(ctx, [&](const ARP_PARTNER_ITEM &item) {
        return item.ComType == type && item.LrId == lrId && item.VrId == vrId;
    });
}

uint32_t ARP_Partner_GetPidByComTypeLrVr(uint32_t type, uint32_t lrId, uint32_t vrId, ARP_COMP_CB *ctx)
{
    return FindServing(ctx, [&](const ARP_PARTNER_ITEM &item) {
        return item.ComType == type && item.LrId == lrId && item.VrId == vrId;
    });
}

uint32_t ARP_Partner_GetLLAPid(ARP_COMP_CB *ctx)
{
    return FindServing(ctx, [](const ARP_PARTNER_ITEM &item) { return item.ComType == ARP_COMP_TYPE_LLA; });
}

uint32_t ARP_Partner_GetVrByPid(uint32_t type, uint32_t pid, ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_ITEM *found =
        Find(ctx, [&](const ARP_PARTNER_ITEM &item) { return item.ComType == type && item.Pid == pid; });
    return found ? found->VrId : 0;
}

ARP_PARTNER_CID_NODE *ARP_Partner_FindCidNode(ARP_PARTNER_ITEM *item, uint32_t cid)
{
    if (item) {
        for (ARP_PARTNER_CID_NODE &node : Cids(item->cids)) {
            if (node.Cid == cid) {
                return &node;
            }
        }
    }
    return nullptr;
}

ARP_PARTNER_CID_NODE *ARP_Partner_SearchAndCreateCidNode(ARP_PARTNER_ITEM *item, uint32_t cid, ARP_COMP_CB *ctx)
{
    ARP_PARTNER_CID_NODE *node = ARP_Partner_FindCidNode(item, cid);
    if (node || !item) {
        return node;
    }
    node = ARP_New<ARP_PARTNER_CID_NODE>(ARP_MEM_MAIN, ctx);
    if (node) {
        node->Cid = cid;
        node->Pid = item->Pid;
        ARP_LIST_Add(item->cids, node->link);
    }
    return node;
}

void ARP_Partner_DeleteCidNode(ARP_PARTNER_ITEM *item, uint32_t cid, ARP_COMP_CB *ctx)
{
    if (ARP_PARTNER_CID_NODE *node = ARP_Partner_FindCidNode(item, cid)) {
        FreeCid(*item, node);
        ARP_MNT_BB_AddText(item->Pid, ctx, "ARP Partner pid 0x%x delete cid 0x%x", item->Pid, cid);
    }
}

bool ARP_Partner_IsMainboard(ARP_COMP_CB *ctx)
{
    for (const ARP_IF_GRP_NODE &group : IfGroups(ctx->deploy->ifGroups)) {
        if (group.groupId < 0) {
            return true;
        }
    }
    return false;
}

void ARP_Partner_ProcPortGrp(uint32_t event, uint32_t portGroupId, ARP_COMP_CB *ctx)
{
    uint32_t count = 0;
    for (const ARP_IF_GRP_NODE &group : IfGroups(ctx->deploy->ifGroups)) {
        count += group.portGroupId == portGroupId;
    }
    const bool isFirst = event == IF_GROUP_ADDED && count == 1;
    const bool wasLast = event == IF_GROUP_REMOVED && count == 0;
    if (isFirst || wasLast) {
        ARP_CACHE_EventTbl_Dispatch(event, portGroupId, ctx);
    }
}

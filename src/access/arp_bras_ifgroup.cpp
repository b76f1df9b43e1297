#include "access/arp_bras_ifgroup.h"

#include "access/arp_bras_partner.h"
#include "diagnostics/debug_access.h"
#include "frame/memory.h"
#include "frame/tree.h"

namespace {

uint32_t ARP_BRAS_IfGroup_RB_KeyCmp(const ARP_BRAS_IF_GROUP &group, const uint32_t &groupId)
{
    return ARP_RBT_CompareValue(group.uiIfGroup, groupId);
}

using GroupTree = ARP_RBT<&ARP_BRAS_IF_GROUP::node, ARP_BRAS_IfGroup_RB_KeyCmp>;
constexpr auto OWNED = &ARP_BRAS_BUM_CB::groups;

void Report(uint32_t code, ARP_COMP_CB *ctx)
{
    ARP_Debug_Bras_Out(code, nullptr, nullptr, ctx);
}

}  // namespace

ARP_BRAS_IF_GROUP *ARP_BRAS_FindUserIfGroup(uint32_t groupId, ARP_COMP_CB *ctx)
{
    return GroupTree::Find(ctx->bras->groups, groupId);
}

uint32_t ARP_BRAS_RcvAddUserIfGroup(WireReader item, uint32_t sender, ARP_COMP_CB *ctx)
{
    constexpr uint8_t DETECT_ON = 1, DETECT_OFF = 2;
    Report(ARP_BRAS_ADD_GROUP, ctx);
    const uint32_t groupId = item.U32(8);
    ARP_BRAS_BUM_CB *bum = ARP_BRAS_GetTellingBum(sender, ctx);
    ARP_BRAS_IF_GROUP *group = ARP_BRAS_FindUserIfGroup(groupId, ctx);
    if (!bum) {
        if (group) {
            ARP_BRAS_DelUserIfGroup(group, ctx);
        }
        return ARP_RESULT_FAIL;
    }
    if (group) {
        Report(ARP_BRAS_ADD_GROUP_UPDATE, ctx);
    } else if ((group = ARP_New<ARP_BRAS_IF_GROUP>(ARP_MEM_MAIN, ctx))) {
        group->uiIfGroup = groupId;
        GroupTree::Add(ctx->bras->groups, *group, groupId);
        Report(ARP_BRAS_ADD_GROUP_ADD, ctx);
    } else {
        Report(ARP_BRAS_ADD_GROUP_NO_MEMORY, ctx);
        return ARP_RESULT_FAIL;
    }
    group->MacAddr = item.Mac(12);
    const uint8_t mode = item.U8(18);
    if (mode == DETECT_ON || mode == DETECT_OFF) {
        group->ucDetectEnable = mode == DETECT_ON;
    }
    ARP_BRAS_Own<OWNED>(*group, *bum, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_BRAS_RcvDelUserIfGroup(WireReader item, uint32_t, ARP_COMP_CB *ctx)
{
    ARP_BRAS_IF_GROUP *group = ARP_BRAS_FindUserIfGroup(item.U32(8), ctx);
    if (!group) {
        Report(ARP_BRAS_DEL_GROUP_NOT_EXIST, ctx);
        return ARP_RESULT_OK;
    }
    Report(ARP_BRAS_DEL_GROUP, ctx);
    ARP_BRAS_DelUserIfGroup(group, ctx);
    return ARP_RESULT_OK;
}

void ARP_BRAS_DelUserIfGroup(ARP_BRAS_IF_GROUP *group, ARP_COMP_CB *ctx)
{
    GroupTree::Remove(ctx->bras->groups, *group);
    ARP_BRAS_Disown<OWNED>(*group, ctx);
    ARP_Free(group);
}

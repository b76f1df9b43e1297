#include "access/arp_bras_if.h"

#include "access/arp_bras_partner.h"
#include "access/arp_bras_user.h"
#include "diagnostics/debug_access.h"
#include "frame/memory.h"
#include "frame/tree.h"

namespace {

uint32_t ARP_BRAS_UserIf_RB_KeyCmp(const ARP_BRAS_USER_IF &userIf, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(userIf.uiIfIndex, ifIndex);
}

using UserIfTree = ARP_RBT<&ARP_BRAS_USER_IF::node, ARP_BRAS_UserIf_RB_KeyCmp>;
constexpr auto OWNED = &ARP_BRAS_BUM_CB::userIfs;

/// Takes over all that the item tells.
void Update(ARP_BRAS_USER_IF *userIf, WireReader &item, ARP_BRAS_BUM_CB &bum, ARP_COMP_CB *ctx)
{
    constexpr uint32_t PROXY_ALL = 1, ADJUST = 2, PROXY_NONE = 4;
    const uint32_t flags = item.U32(16);
    userIf->uiMainIfIndex = item.U32(12);
    userIf->MacAddr = item.Mac(20);
    userIf->ucProxyEnable = flags & PROXY_NONE  ? ARP_BRAS_PROXY_NONE
                            : flags & PROXY_ALL ? ARP_BRAS_PROXY_ALL
                                                : ARP_BRAS_PROXY_APART;
    userIf->ucDetectAdjustSysState = (flags & ADJUST) != 0;
    ARP_BRAS_Own<OWNED>(*userIf, bum, ctx);
}

}  // namespace

ARP_BRAS_USER_IF *ARP_BRAS_FindUserIf(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return UserIfTree::Find(ctx->bras->userIfs, ifIndex);
}

uint32_t ARP_BRAS_RcvAddUserIf(WireReader item, uint32_t sender, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = item.U32(8);
    ARP_BRAS_BUM_CB *bum = ARP_BRAS_GetTellingBum(sender, ctx);
    ARP_BRAS_USER_IF *userIf = ARP_BRAS_FindUserIf(ifIndex, ctx);
    ARP_Debug_Bras_Out(ARP_BRAS_ADD_USER_IF, userIf, nullptr, ctx);
    if (!bum) {
        if (userIf) {
            ARP_BRAS_DelUserIf(userIf, ctx);
        }
        return ARP_RESULT_FAIL;
    }
    if (userIf) {
        Update(userIf, item, *bum, ctx);
        ARP_Debug_Bras_Out(ARP_BRAS_ADD_USER_IF_UPDATE, userIf, nullptr, ctx);
        return ARP_RESULT_OK;
    }

    userIf = ARP_New<ARP_BRAS_USER_IF>(ARP_MEM_MAIN, ctx);
    if (!userIf) {
        ARP_Debug_Bras_Out(ARP_BRAS_ADD_USER_IF_NO_MEMORY, nullptr, nullptr, ctx);
        return ARP_RESULT_FAIL;
    }
    userIf->uiIfIndex = ifIndex;
    UserIfTree::Add(ctx->bras->userIfs, *userIf, ifIndex);
    Update(userIf, item, *bum, ctx);
    ARP_Debug_Bras_Out(ARP_BRAS_ADD_USER_IF_ADD, userIf, nullptr, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_BRAS_RcvDelUserIf(WireReader item, uint32_t, ARP_COMP_CB *ctx)
{
    ARP_BRAS_USER_IF *userIf = ARP_BRAS_FindUserIf(item.U32(8), ctx);
    if (!userIf) {
        ARP_Debug_Bras_Out(ARP_BRAS_DEL_USER_IF_NOT_EXIST, nullptr, nullptr, ctx);
        return ARP_RESULT_OK;
    }
    ARP_Debug_Bras_Out(ARP_BRAS_DEL_USER_IF, userIf, nullptr, ctx);
    ARP_BRAS_DelUserIf(userIf, ctx);
    return ARP_RESULT_OK;
}

void ARP_BRAS_DelUserIf(ARP_BRAS_USER_IF *userIf, ARP_COMP_CB *ctx)
{
    ARP_BRAS_DelUsersOfIf(userIf, ctx);
    UserIfTree::Remove(ctx->bras->userIfs, *userIf);
    ARP_BRAS_Disown<OWNED>(*userIf, ctx);
    ARP_Free(userIf);
}

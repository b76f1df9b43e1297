#include "access/arp_bras_user.h"

#include <new>

#include "access/arp_bras_if.h"
#include "access/arp_bras_partner.h"
#include "access/arp_bras_trace.h"
#include "access/arp_cor_bras.h"
#include "diagnostics/debug_access.h"
#include "dum.h"
#include "frame/tree.h"

namespace {

constexpr auto OWNED = &ARP_BRAS_BUM_CB::users;

uint32_t ARP_BRAS_User_RB_KeyCmp(const ARP_BRAS_USER &user, const ARP_BRAS_USER_KEY &key)
{
    return ARP_RBT_CompareValue(user.key, key);
}

using UserTree = ARP_RBT<&ARP_BRAS_USER::node, ARP_BRAS_User_RB_KeyCmp>;

template <class T>
bool Fits(T value, T wanted, T any)
{
    return wanted == any || value == wanted;
}

/// A user stands in the tree and on its interface under its key.
void Link(ARP_BRAS_USER &user, ARP_BRAS_USER_IF &userIf, ARP_COMP_CB *ctx)
{
    UserTree::Add(ctx->bras->users, user, user.key);
    ARP_LIST_Add(userIf.users, user.ifLink);
}

void Unlink(ARP_BRAS_USER &user, ARP_COMP_CB *ctx)
{
    UserTree::Remove(ctx->bras->users, user);
    if (ARP_BRAS_USER_IF *userIf = ARP_BRAS_FindUserIf(user.key.uiIfIndex, ctx)) {
        ARP_LIST_Remove(userIf->users, user.ifLink);
    }
}

/// Takes over all that the item tells, but for the probes.
void ReadUser(WireReader &item, ARP_BRAS_USER &user)
{
    constexpr uint32_t KEEP_ONLINE = 1;
    user.MacAddr = item.Mac(24);
    user.ucPePriority = item.U8(34);
    user.ucCePriority = item.U8(35);
    user.uiGWIpAddr = item.U32(40);
    user.uiGWIpMask = item.U32(44);
    user.uiIfGroupId = item.U32(48);
    user.ucKeepOnLineFlag = (item.U32(52) & KEEP_ONLINE) != 0;
}

void RestartDetect(WireReader &item, ARP_BRAS_USER &user, ARP_COMP_CB *ctx)
{
    user.usDetectTimes = item.U16(56);
    user.usDetectInterval = item.U16(58);
    user.usDetectFailNum = 0;
    ARP_BRAS_StopDetect(&user, ctx);
    ARP_BRAS_StartDetect(&user, ctx);
}

void Update(ARP_BRAS_USER &user, const ARP_BRAS_USER_KEY &key, ARP_BRAS_USER_IF &userIf, WireReader &item,
            ARP_BRAS_BUM_CB &bum, ARP_COMP_CB *ctx)
{
    if (user.key != key) {
        if (ARP_BRAS_USER *other = UserTree::Find(ctx->bras->users, key)) {
            ARP_BRAS_DelUser(other, ctx);
        }
        Unlink(user, ctx);
        user.key = key;
        Link(user, userIf, ctx);
    }
    ReadUser(item, user);
    ARP_BRAS_Own<OWNED>(user, bum, ctx);
    if (user.usDetectTimes != item.U16(56) || user.usDetectInterval != item.U16(58)) {
        RestartDetect(item, user, ctx);  // who is only told again goes on being probed
    } else if (user.usDetectFailNum > user.usDetectTimes) {
        user.usDetectFailNum = 0;  // reported as silent, but let in anew
    }
}

}  // namespace

ARP_BRAS_USER *ARP_BRAS_FindUser(const ARP_BRAS_USER_KEY &key, ARP_COMP_CB *ctx)
{
    const DUX_RBT_TREE &users = ctx->bras->users;
    const ARP_BRAS_USER_KEY first{.uiUserIpAddr = key.uiUserIpAddr, .uiVrIndex = key.uiVrIndex};
    for (ARP_BRAS_USER *user = UserTree::AtOrAfter(users, first); user; user = UserTree::Next(users, *user)) {
        const ARP_BRAS_USER_KEY &own = user->key;
        if (own.uiUserIpAddr != key.uiUserIpAddr || own.uiVrIndex != key.uiVrIndex) {
            return nullptr;
        }
        if (Fits(own.uiVrfIndex, key.uiVrfIndex, ARP_BRAS_ANY) && Fits(own.uiIfIndex, key.uiIfIndex, ARP_BRAS_ANY) &&
            Fits(own.usPeVlan, key.usPeVlan, ARP_BRAS_ANY_VLAN) &&
            Fits(own.usCeVlan, key.usCeVlan, ARP_BRAS_ANY_VLAN)) {
            return user;
        }
    }
    return nullptr;
}

ARP_BRAS_USER_KEY ARP_BRAS_ReadKey(WireReader &item, size_t offset, size_t vlanOffset)
{
    return {.uiUserIpAddr = item.U32(offset),
            .uiVrIndex = item.U32(offset + 4),
            .uiVrfIndex = item.U32(offset + 8),
            .uiIfIndex = item.U32(offset + 12),
            .usPeVlan = item.U16(vlanOffset),
            .usCeVlan = item.U16(vlanOffset + 2)};
}

uint32_t ARP_BRAS_RcvAddUser(WireReader item, uint32_t sender, ARP_COMP_CB *ctx)
{
    ARP_BRAS_USER told{.key = ARP_BRAS_ReadKey(item, 8, 30)};  // for the texts
    ARP_BRAS_USER_IF *userIf = ARP_BRAS_FindUserIf(told.key.uiIfIndex, ctx);
    const auto report = [&](uint32_t code) { ARP_Debug_Bras_Out(code, userIf, &told, ctx); };
    report(ARP_BRAS_ADD_USER);
    if (!userIf) {
        report(ARP_BRAS_ADD_USER_BAS_NOT_EXIST);
        return ARP_RESULT_FAIL;
    }

    ARP_BRAS_USER_KEY wanted = told.key;
    const bool vlansCount = item.U8(4) != 0;
    if (!vlansCount) {
        wanted.usPeVlan = wanted.usCeVlan = ARP_BRAS_ANY_VLAN;
    }
    ARP_BRAS_BUM_CB *bum = ARP_BRAS_GetTellingBum(sender, ctx);
    ARP_BRAS_USER *user = ARP_BRAS_FindUser(wanted, ctx);
    if (!bum) {
        if (user) {
            ARP_BRAS_DelUser(user, ctx);
        }
        return ARP_RESULT_FAIL;
    }
    if (user) {
        Update(*user, told.key, *userIf, item, *bum, ctx);
        report(ARP_BRAS_ADD_USER_UPDATE);
        return ARP_RESULT_OK;
    }

    void *memory = DumCollectDataAlloc(ctx->bras->collect, ARP_DUM_USER, sizeof(ARP_BRAS_USER));
    if (!memory) {
        report(ARP_BRAS_ADD_USER_NO_MEMORY);
        return ARP_RESULT_FAIL;
    }
    user = new (memory) ARP_BRAS_USER{.key = told.key};
    Link(*user, *userIf, ctx);
    ReadUser(item, *user);
    ARP_BRAS_Own<OWNED>(*user, *bum, ctx);
    RestartDetect(item, *user, ctx);
    report(ARP_BRAS_ADD_USER_ADD);
    return ARP_RESULT_OK;
}

uint32_t ARP_BRAS_RcvDelUser(WireReader item, uint32_t, ARP_COMP_CB *ctx)
{
    ARP_BRAS_USER told{.key = ARP_BRAS_ReadKey(item, 4, 20)};
    ARP_BRAS_USER_IF *userIf = ARP_BRAS_FindUserIf(told.key.uiIfIndex, ctx);
    ARP_Debug_Bras_Out(ARP_BRAS_DEL_USER, userIf, &told, ctx);
    ARP_BRAS_USER *user = UserTree::Find(ctx->bras->users, told.key);
    if (!user) {
        ARP_Debug_Bras_Out(ARP_BRAS_DEL_USER_NOT_EXIST, userIf, &told, ctx);
        return ARP_RESULT_OK;
    }
    ARP_BRAS_DelUser(user, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_BRAS_RcvDelUserByIf(WireReader item, uint32_t, ARP_COMP_CB *ctx)
{
    ARP_BRAS_USER_IF *userIf = ARP_BRAS_FindUserIf(item.U32(8), ctx);
    ARP_Debug_Bras_Out(ARP_BRAS_DEL_USER_BYIF, userIf, nullptr, ctx);
    if (!userIf) {
        ARP_Debug_Bras_Out(ARP_BRAS_DEL_USER_BYIF_NOT_EXIST, nullptr, nullptr, ctx);
        return ARP_RESULT_FAIL;
    }
    ARP_BRAS_DelUsersOfIf(userIf, ctx);
    return ARP_RESULT_OK;
}

void ARP_BRAS_DelUsersOfIf(ARP_BRAS_USER_IF *userIf, ARP_COMP_CB *ctx)
{
    for (ARP_BRAS_USER &user : ARP_LIST_Each<&ARP_BRAS_USER::ifLink>(userIf->users)) {
        ARP_BRAS_DelUser(&user, ctx);
    }
}

void ARP_BRAS_DelUser(ARP_BRAS_USER *user, ARP_COMP_CB *ctx)
{
    ARP_Trace_OutUser(ARP_TRACE_DELETED, *user, 0, ctx);
    Unlink(*user, ctx);
    ARP_BRAS_Disown<OWNED>(*user, ctx);
    ARP_BRAS_StopDetect(user, ctx);
    DumCollectDataFree(ctx->bras->collect, ARP_DUM_USER, user);
}

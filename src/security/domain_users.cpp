#include "security/domain_users.h"

#include "access/arp_bas_eum.h"
#include "access/user_items.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "overlay/arp_bas_bd.h"
#include "security/arp_bas_user.h"

namespace {

uint32_t CompareBd(const ARP_USER_BD_NODE &bd, const ARP_USER_BD_KEY &key)
{
    return ARP_RBT_CompareValue(bd.key, key);
}

uint32_t CompareMac(const ARP_USER_BD_USR &user, const ARP_MAC &mac)
{
    return ARP_RBT_CompareValue(user.mac, mac);
}

struct HostKey {
    uint32_t ipAddr;
    ARP_MAC mac;
};

uint32_t CompareHost(const ARP_USER_BD_USR &user, const HostKey &host)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(user.hostIp, host.ipAddr), ARP_RBT_CompareValue(user.mac, host.mac));
}

using Bds = ARP_RBT<&ARP_USER_BD_NODE::node, CompareBd>;
using Users = ARP_RBT<&ARP_USER_BD_USR::node, CompareMac>;
using UsersByIp = ARP_RBT<&ARP_USER_BD_USR::ipNode, CompareHost>;

void DebugUser(const char *tag, const char *action, const ARP_USER_BD_USR &user, ARP_COMP_CB *ctx)
{
    const ARP_BD_NODE *bd = ARP_BD_GetBD(user.vrId, user.bdId, ctx);
    if (ARP_Debug_IsDgbOpen(nullptr, nullptr, bd, ARP_DEBUG_PROCESS, user.vrId, ctx)) {
        const ARP_Text<96> text("%s BD Usr Node BdID = %u, HostIp = %u", action, user.bdId, user.hostIp);
        ARP_Debug_Process(nullptr, nullptr, bd, user.hostIp, tag, text.text, user.vrId, ctx);
    }
}

void DropIfEmpty(ARP_USER_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    if (bd->users.count == 0) {
        Bds::Remove(ctx->user->bds, *bd);
        ARP_MEM_Free(bd);
    }
}

void RemoveUser(ARP_USER_BD_NODE &bd, ARP_USER_BD_USR *user)
{
    UsersByIp::Remove(bd.usersByIp, *user);
    Users::Remove(bd.users, *user);
    ARP_MEM_Free(user);
}

void ARP_USER_AddBDUsr(const ARP_USER_BD_USR &values, ARP_COMP_CB *ctx)
{
    ARP_USER_BD_NODE *bd =
        ARP_RBT_FindOrNew<Bds, &ARP_USER_BD_NODE::key>(ctx->user->bds, {values.vrId, values.bdId}, ARP_MEM_MAIN, ctx);
    if (!bd) {
        return;
    }
    ARP_USER_BD_USR *user = Users::Find(bd->users, values.mac);
    if (user) {
        UsersByIp::Remove(bd->usersByIp, *user);
        Users::Remove(bd->users, *user);
    } else {
        user = ARP_New<ARP_USER_BD_USR>(ARP_MEM_MAIN, ctx);
    }
    if (!user) {
        DropIfEmpty(bd, ctx);
        return;
    }
    *user = values;
    Users::Add(bd->users, *user, user->mac);
    UsersByIp::Add(bd->usersByIp, *user, {user->hostIp, user->mac});
}

}  // namespace

void ARP_USER_ProcAddBdUsrMsg(WireReader value, ARP_COMP_CB *ctx)
{
    ARP_EUM_BD_USER_ITEM item;
    ARP_EUM_BD_TUNNEL tunnel;
    if (!item.Read(value) || !tunnel.Read(value)) {
        return;
    }
    const ARP_USER_BD_USR user{.mac = item.mac,
                               .vrId = item.vrId,
                               .bdId = item.bdId,
                               .word = item.word,
                               .hostIfIndex = item.ifIndex,
                               .hostIp = item.ipAddr,
                               .vni = tunnel.vni,
                               .tunnelSrcIp = tunnel.srcIp,
                               .tunnelDstIp = tunnel.dstIp,
                               .version = ctx->eum->uiItemVer};
    DebugUser("ARP_USER_AddBDUsrNode", "Add", user, ctx);
    ARP_USER_AddBDUsr(user, ctx);
}

void ARP_USER_ProcDelBdUsrMsg(WireReader value, ARP_COMP_CB *ctx)
{
    ARP_EUM_BD_USER_ITEM item;
    ARP_USER_BD_NODE *bd = item.Read(value) ? ARP_USER_FindBD(item.vrId, item.bdId, ctx) : nullptr;
    ARP_USER_BD_USR *user = bd ? Users::Find(bd->users, item.mac) : nullptr;
    if (user) {
        DebugUser("ARP_USER_DelBDUsrNode", "Del", *user, ctx);
        RemoveUser(*bd, user);
        DropIfEmpty(bd, ctx);
    }
}

ARP_USER_BD_NODE *ARP_USER_FindBD(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    return Bds::Find(ctx->user->bds, {vrId, bdId});
}

ARP_USER_BD_USR *ARP_USER_GetBdUserNodeByIp(uint32_t vrId, uint32_t bdId, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_USER_BD_NODE *bd = ARP_USER_FindBD(vrId, bdId, ctx);
    ARP_USER_BD_USR *user = bd ? UsersByIp::AtOrAfter(bd->usersByIp, {ipAddr, {}}) : nullptr;
    return user && user->hostIp == ipAddr ? user : nullptr;
}

void ARP_USER_AgeBdUsers(uint32_t version, ARP_COMP_CB *ctx)
{
    Bds::Walk(
        ctx->user->bds, [](const ARP_USER_BD_NODE &bd) { return bd.key; },
        [&](ARP_USER_BD_NODE &bd) {
            Users::Walk(
                bd.users, [](const ARP_USER_BD_USR &user) { return user.mac; },
                [&](ARP_USER_BD_USR &user) {
                    if (user.version != version) {
                        RemoveUser(bd, &user);
                    }
                });
            DropIfEmpty(&bd, ctx);
        });
}

void ARP_USER_FreeBdUsers(ARP_COMP_CB *ctx)
{
    while (ARP_USER_BD_NODE *bd = Bds::First(ctx->user->bds)) {
        while (ARP_USER_BD_USR *user = Users::First(bd->users)) {
            RemoveUser(*bd, user);
        }
        DropIfEmpty(bd, ctx);
    }
}

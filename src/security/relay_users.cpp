#include "security/relay_users.h"

#include "access/user_items.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/list.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol_miss.h"
#include "protocol/own_packets.h"
#include "security/arp_bas_user.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t MAX_USERS = 0x10000;
constexpr uint32_t LIFETIME = 3600;  // seconds
constexpr uint32_t NOT_ADDED = 1;

uint32_t CompareUser(const ARP_USER_RELAY_USR &user, const ARP_USER_IP_KEY &key)
{
    return ARP_RBT_CompareValue(user.key, key);
}

using Users = ARP_RBT<&ARP_USER_RELAY_USR::node, CompareUser>;

/// What every text on a relay user ends with, and its values.
#define RELAY_USER_FORMAT "VrIndex=%u IP=%s Pevid=%u Cevid=%u."
#define RELAY_USER_VALUES(vrId, ipAddr, user) vrId, ARP_IpText(ipAddr).text, (user).peVid, (user).ceVid

void RemoveUser(ARP_USER_RELAY_USR *user, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&user->ageTimer, ctx);
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&user->sendTimer, ctx);
    ARP_LIST_Remove(ctx->user->relayLru, user->lruLink);
    Users::Remove(ctx->user->relays, *user);
    ARP_MEM_Free(user);
}

void ARP_USER_RelayAgeTimeout(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *user = reinterpret_cast<ARP_USER_RELAY_USR *>(argument);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "DHCP Relay user age. " RELAY_USER_FORMAT,
                       RELAY_USER_VALUES(user->key.vrId, user->key.ipAddr, *user));
    RemoveUser(user, ctx);
}

void ARP_USER_DelOldestIfOverstore(ARP_COMP_CB *ctx)
{
    ARP_USER_RELAY_USR *oldest = ctx->user->relays.count >= MAX_USERS
                                     ? ARP_LIST_First<&ARP_USER_RELAY_USR::lruLink>(ctx->user->relayLru)
                                     : nullptr;
    if (oldest) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "DHCP Relay user overstore and delete oldest one. " RELAY_USER_FORMAT,
                           RELAY_USER_VALUES(oldest->key.vrId, oldest->key.ipAddr, *oldest));
        RemoveUser(oldest, ctx);
    }
}

/// The user was told of just now: it lives on and is the last to give way.
void Refresh(ARP_USER_RELAY_USR *user, const ARP_EUM_USER_ITEM &item, ARP_COMP_CB *ctx)
{
    user->ifIndex = item.ifIndex;
    user->peVid = item.peVid;
    user->ceVid = item.ceVid;
    user->expireTime = ARP_TIMER_PUB_GetCurSecond() + LIFETIME;
    ARP_TIMER_PUB_LocalTwl_SetTimer(LIFETIME, ARP_USER_RelayAgeTimeout, reinterpret_cast<uintptr_t>(user), 0,
                                    ARP_TIMER_ONCE, &user->ageTimer, ctx);
    ARP_LIST_Remove(ctx->user->relayLru, user->lruLink);
    ARP_LIST_Add(ctx->user->relayLru, user->lruLink);
}

bool IsResolved(const ARP_USER_RELAY_USR &user, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key{.IpAddr = user.key.ipAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex};
    if (ARP_TABLE_LookupStaticTable(&key, ctx)) {
        return true;
    }
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(ifnet, &key, ctx);
    return entry && !ARP_ENTRY_IsIncomplete(entry);
}

}  // namespace

void ARP_USER_AddOrRenewRelayUsr(const ARP_EUM_USER_ITEM *item, uint32_t, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(item->ifIndex, 0, item->vrId, ctx, "Add DHCP relay user, " RELAY_USER_FORMAT,
                        RELAY_USER_VALUES(item->vrId, item->ipAddr, *item));
    ctx->user->ackRequired = 1;
    ARP_USER_RELAY_USR *user = ARP_USER_FindRelayUsr(item->vrId, item->ipAddr, ctx);
    if (!user) {
        user = ARP_New<ARP_USER_RELAY_USR>(ARP_MEM_MAIN, ctx);
        if (!user) {
            return;
        }
        ARP_USER_DelOldestIfOverstore(ctx);
        user->key = {item->vrId, item->ipAddr};
        Users::Add(ctx->user->relays, *user, user->key);
    }
    Refresh(user, *item, ctx);
}

void ARP_USER_DelRelayUsr(const ARP_EUM_DEL_USER_ITEM *item, ARP_COMP_CB *ctx)
{
    if (!item) {
        return;
    }
    ARP_Debug_EventText(item->ifIndex, 0, item->vrId, ctx, "Delete DHCP relay user, " RELAY_USER_FORMAT,
                        RELAY_USER_VALUES(item->vrId, item->ipAddr, *item));
    ARP_USER_DelRelayUsrByKey(item->vrId, item->ipAddr, ctx);
}

ARP_USER_RELAY_USR *ARP_USER_FindRelayUsr(uint32_t vrId, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    return Users::Find(ctx->user->relays, {vrId, ipAddr});
}

void ARP_USER_DelRelayUsrByKey(uint32_t vrId, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_USER_RELAY_USR *user = ARP_USER_FindRelayUsr(vrId, ipAddr, ctx)) {
        RemoveUser(user, ctx);
    }
}

void ARP_USER_RelaySendPktTimeout(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *user = reinterpret_cast<ARP_USER_RELAY_USR *>(argument);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(user->ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    const uint32_t ipAddr = user->key.ipAddr;
    ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, "DHCP Relay user send packet. " RELAY_USER_FORMAT,
                        RELAY_USER_VALUES(user->key.vrId, ipAddr, *user));
    if (IsResolved(*user, ifnet, ctx)) {
        return;
    }
    ARP_LINK_INFO link{.usMissVlan1 = user->missPeVid,
                       .usMissVlan2 = user->missCeVid,
                       .uiVrId = user->key.vrId,
                       .uiFlowId = ARP_NO_FLOW,
                       .ucSendFlags = ARP_SEND_QUEUE,
                       .ucSendType = ARP_PKT_SND_MISS};
    ARP_PROTOCOL_PRI_SetLinkInfoForArpMiss(ipAddr, ifnet->IfIndex, &link, ifnet, ctx);
    link.usPeVid = user->peVid;  // to where the first request went
    link.usCeVid = user->ceVid;
    link.uiWorkIfIndex = ifnet->MainIfIndex;
    ARP_PKT_SND_SetAddToQueueFlag(ARP_PKT_SND_R_MISS, ifnet->IfIndex, &link, ctx);
    if (ARP_PROTOCOL_PUB_SendRequestPkt(ipAddr, &link, ctx) != 0) {
        ARP_SEC_PROTOCOL_PUB_CntArpStat(ifnet->VrIndex, ARP_SEC_STAT_MISS_DROP, ctx);
        ARP_STAT_Pkt_Stat(ARP_IFNET_GetPktStat(ifnet, ctx), ARP_PKT_STAT_DROPFOROTHER, ctx);
    }
    ARP_STAT_CountIf(ARP_PKT_STAT_SNDREQ_MISS, ifnet, ctx);
}

void ARP_USER_FreeRelayUsers(ARP_COMP_CB *ctx)
{
    while (ARP_USER_RELAY_USR *user = Users::First(ctx->user->relays)) {
        RemoveUser(user, ctx);
    }
}

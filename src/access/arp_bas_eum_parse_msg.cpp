#include "access/arp_bas_eum_parse_msg.h"

#include "access/arp_bas_eum.h"
#include "access/user_items.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_user.h"
#include "security/domain_users.h"
#include "security/relay_users.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table_delete.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/removal_causes.h"
#include "table/walk.h"

namespace {

constexpr uint8_t KEEPS_ITS_AGING = 2;  // NetRole

template <class Item>
ARP_USER_STA_ID StaticUser(const Item &item)
{
    return {.vrId = item.vrId,
            .ipAddr = item.ipAddr,
            .portIfIndex = item.ifIndex,
            .flowId = ARP_NO_FLOW,
            .mac = item.mac,
            .peVid = item.peVid,
            .ceVid = item.ceVid,
            .mappedVid = item.mappedVid};
}

ARP_USER_STA_ID StaticUser(const ARP_EUM_ACC_USER_ITEM &item)
{
    return {.vrId = item.vrId,
            .ipAddr = item.ipAddr,
            .portIfIndex = item.ifIndex,
            .flowId = item.flowId,
            .mac = item.mac,
            .peVid = item.vlanId};
}

template <class Item>
void AddStatic(const Item &item, ARP_COMP_CB *ctx)
{
    const ARP_USER_STA_USR user{.id = StaticUser(item), .version = ctx->eum->uiItemVer};
    ARP_USER_AddStaUsr(&user, ctx);
}

template <class Item>
void DeleteStatic(const Item &item, ARP_COMP_CB *ctx)
{
    const ARP_USER_STA_ID id = StaticUser(item);
    ARP_USER_DelStaUsr(&id, ctx);
}

void ARP_EUM_AddUserItem(WireReader value, ARP_COMP_CB *ctx)
{
    ARP_EUM_USER_ITEM item;
    if (!item.Read(value)) {
        return;
    }
    const uint32_t version = ctx->eum->uiItemVer;
    if (item.kind == ARP_EUM_USER_STATIC) {
        AddStatic(item, ctx);
    } else if (item.kind == ARP_EUM_USER_DYNAMIC) {
        ARP_USER_AddOrRenewDynL2Usr(&item, version, ctx);
    } else if (item.kind == ARP_EUM_USER_RELAY) {
        ARP_USER_AddOrRenewRelayUsr(&item, version, ctx);
    }
}

void ARP_EUM_DelUserItem(WireReader value, ARP_COMP_CB *ctx)
{
    ARP_EUM_DEL_USER_ITEM item;
    if (!item.Read(value)) {
        return;
    }
    if (item.kind == ARP_EUM_USER_STATIC) {
        DeleteStatic(item, ctx);
    } else if (item.kind == ARP_EUM_USER_DYNAMIC) {
        ARP_USER_DelDynL2Usr(&item, ctx);
    } else if (item.kind == ARP_EUM_USER_RELAY) {
        ARP_USER_DelRelayUsr(&item, ctx);
    }
}

// ---- users with accounting: where a VLAN guards against spoofing, their entries live as long as they do

/// Hands the entries of a user's address to the step, until that answers false. It may delete the entry.
template <class Step>
void ForEachEntryOf(const ARP_EUM_ACC_USER_ITEM &item, ARP_COMP_CB *ctx, Step step)
{
    if (!ARP_VLAN_GetSpfFlag(item.vrId, item.vlanId, ctx)) {
        return;
    }
    ARP_TABLE_WalkAddress({.IpAddr = item.ipAddr, .VrIndex = item.vrId, .VrfIndex = item.vrfId}, ctx, step);
}

bool IsOf(const ARP_TBL_ENTRY *entry, const ARP_EUM_ACC_USER_ITEM &user)
{
    return entry->FlowId == user.flowId && entry->MacAddr == user.mac && entry->PeVid == user.vlanId;
}

void ReportUser(const char *what, const ARP_EUM_ACC_USER_ITEM &user, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(0, 0, user.vrId, ctx, "ARP delete table for %s user VrId = 0x%x, VrfId = 0x%x, IpAddr = 0x%x",
                        what, user.vrId, user.vrfId, user.ipAddr);
}

/// The entry ages again, from now on.
void Release(const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    entry->UnAgeing = 0;
    ARP_ENTRY_StartLife(entry, ifnet, ctx);
}

void ARP_EUM_AccAddUserItem(WireReader value, ARP_COMP_CB *ctx)
{
    ARP_EUM_ACC_USER_ITEM item;
    if (!item.Read(value)) {
        return;
    }
    if (item.kind == ARP_EUM_USER_STATIC) {
        AddStatic(item, ctx);
        return;
    }
    if (item.kind != ARP_EUM_USER_DYNAMIC) {
        return;
    }
    ARP_USER_AddOrRenewDynUsr(&item, ctx->eum->uiItemVer, ctx);
    ForEachEntryOf(item, ctx, [&](ARP_IFNET *, ARP_TBL_ENTRY *entry) {
        if (!IsOf(entry, item)) {
            ReportUser("add", item, ctx);
            entry->reason = ARP_TBL_REASON_CHECK_FAIL;
            ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        } else if (entry->NetRole != KEEPS_ITS_AGING) {
            ARP_TABLE_RemoveTableTimer(entry, ctx);
            entry->UnAgeing = 1;
        }
        return true;
    });
}

void ARP_EUM_AccDelUserItem(WireReader value, ARP_COMP_CB *ctx)
{
    ARP_EUM_ACC_USER_ITEM item;
    if (!item.Read(value)) {
        return;
    }
    if (item.kind == ARP_EUM_USER_STATIC) {
        DeleteStatic(item, ctx);
    } else if (item.kind == ARP_EUM_USER_DYNAMIC) {
        const ARP_EUM_DEL_USER_ITEM user{.vrId = item.vrId,
                                         .ipAddr = item.ipAddr,
                                         .mac = item.mac,
                                         .kind = item.kind,
                                         .ifIndex = item.ifIndex,
                                         .peVid = item.vlanId};
        ARP_USER_DelDynL2Usr(&user, ctx);
    }
    ForEachEntryOf(item, ctx, [&](ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        ReportUser("del", item, ctx);
        if (!IsOf(entry, item)) {
            return true;
        }
        if (!entry->UnAgeing) {
            return false;
        }
        Release(ifnet, entry, ctx);
        return true;
    });
}

// ---- commands about entries

void ARP_EUM_DelDynTableByRole(WireReader value, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = value.U32(0);
    if (!value) {
        return;
    }
    ARP_Debug_EventText(ifIndex, 0, 0, ctx, "ARP Rcv RoleChange Msg, ifIndex=0x%x", ifIndex);
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
        ARP_TABLE_DelTableUnderPort(ifnet, ctx);
    }
}

void ARP_EUM_DelDynTableByFlowId(WireReader value, ARP_COMP_CB *ctx)
{
    const uint32_t flowId = value.U32(0), ifIndex = value.U32(4);
    ARP_IFNET *ifnet = value ? ARP_IFNET_GetIfByIfIndex(ifIndex, ctx) : nullptr;
    if (ifnet) {
        ARP_Debug_EventText(ifIndex, 0, 0, ctx, "ARP Rcv DelFlow Msg, flowId=0x%x, IfIndex=0x%x", flowId, ifIndex);
        ARP_TABLE_DelByEumMsg(ifnet, flowId, ctx);
    }
}

using ItemProc = void (*)(WireReader value, ARP_COMP_CB *ctx);

constexpr ARP_MSG_PROC<ItemProc> g_astARPParseEumMsgSt[] = {
    {4, ARP_EUM_AddUserItem},
    {5, ARP_EUM_DelUserItem},
    {42, ARP_EUM_AccAddUserItem},
    {43, ARP_EUM_AccDelUserItem},
    {40, ARP_EUM_DelDynTableByRole},
    {41, ARP_EUM_DelDynTableByFlowId},
    {104, [](WireReader value, ARP_COMP_CB *ctx) { ARP_USER_ProcAddBdUsrMsg(value, ctx); }},
    {105, [](WireReader value, ARP_COMP_CB *ctx) { ARP_USER_ProcDelBdUsrMsg(value, ctx); }},
};

}  // namespace

void ARP_EUM_ParseDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint32_t refused = ctx->memRefused;
    ctx->user->ackRequired = 0;
    for (WireItems items(ARP_MSG_Read(message).From(ARP_EUM_HEAD)); items.Next();) {
        if (const ItemProc proc = ARP_FindProc(g_astARPParseEumMsgSt, items.type)) {
            proc(items.value, ctx);
        }
    }
    if (ctx->user->ackRequired && ctx->memRefused == refused) {
        ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
    }
}

void ARP_EUM_ReleaseEntriesWithoutUser(ARP_COMP_CB *ctx)
{
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        for (ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet.entries)) {
            const uint32_t vrId = entry.key.VrIndex;
            if (entry.key.ArpType == ARP_TBL_TYPE_DYNAMIC && entry.UnAgeing &&
                ARP_VLAN_GetSpfFlag(vrId, entry.PeVid, ctx) &&
                !ARP_USER_FindDynL2Usr(vrId, entry.PeVid, entry.key.IpAddr, ctx)) {
                Release(&ifnet, &entry, ctx);
            }
        }
    }
}

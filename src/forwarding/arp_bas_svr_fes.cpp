#include "forwarding/arp_bas_svr_fes.h"

#include <algorithm>
#include <array>
#include <utility>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "forwarding/engine_messages.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "interface/arp_bas_vlan.h"
#include "management/arp_bas_deploy_cfg.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_vxlan_fes.h"
#include "protocol/duplicate_macs.h"
#include "security/arp_bas_mff.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_vr.h"
#include "table/validity.h"

namespace {

constexpr uint32_t ENTRIES_AT_ONCE = 1000;  // for each subscriber; then others have their turn

/// A subscriber with its cache, while it takes a table.
struct Target {
    Target(ARP_MSG_CACHE *cache, uint16_t tableId, ARP_COMP_CB *ctx)
        : subscriber(ARP_FES_LookUpSubNode(cache->DstPid, ctx)),
          table(subscriber ? ARP_FES_LookTblNode(subscriber, tableId) : nullptr),
          cache(cache),
          ctx(ctx)
    {
    }

    explicit operator bool() const
    {
        return table != nullptr;
    }

    /// Not while something found no memory: the subscriber would take it for gone, but gets it with all tables later.
    void EndBatch() const
    {
        if (!cache->hasLost) {
            ARP_FES_SendSmoothEndmsg(table->TblId, cache->DstPid, ctx);
        }
    }

    /// Sends the last of the messages. When any of them was lost the table is sent in full again, so that the
    /// subscriber doesn't take what it missed for gone: at once, and when that fails, too, after a pause.
    bool Finish(ARP_FES_DataMessages &messages) const
    {
        messages.Send();
        if (!messages.IsAnyLost()) {
            return true;
        }
        const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
        if (std::exchange(table->lossSecond, now) != now) {
            ARP_FES_BeginSmoothing(subscriber, table, ctx);
        } else {
            subscriber->ProcFlag |= ARP_FES_SMOOTHING;
            ARP_FES_UpdateSmoothStatus(table, ARP_FES_NEW, ctx);
        }
        return false;
    }

    /// Something is left. The cache job goes on with it, unless it is the subscriber that takes no more.
    bool Pause(ARP_FES_DataMessages &messages, bool goesOn) const
    {
        Finish(messages);
        if (goesOn) {
            ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
        }
        return false;
    }

    ARP_FES_SUB_NODE *subscriber;
    ARP_FES_TBL_NODE *table;
    ARP_MSG_CACHE *cache;
    ARP_COMP_CB *ctx;
};

// ---- small tables: gateway MACs, sessions, duplicate MACs and wanted notices

struct Item {
    std::array<uint32_t, 3> order;  // in which items leave, before that of their values
    std::array<uint8_t, 72> value;  // as engines read it; sessions are the longest
    auto operator<=>(const Item &) const = default;
};

/// An item that waits for an engine.
struct ItemNode {
    DUX_RBT_NODE node;
    Item item;
    uint8_t operation;  // ARP_BUFF_ADD or ARP_BUFF_DELETE
};

uint32_t CompareItem(const ItemNode &node, const Item &item)
{
    return ARP_RBT_CompareValue(node.item, item);
}

using ItemTree = ARP_RBT<&ItemNode::node, CompareItem>;

Item ItemOf(const ARP_GMAC_ITEM &gateway)
{
    Item item = {.order = {gateway.VrId, gateway.VlanId}};
    ARP_FES_WriteGatewayMac({item.value.data(), item.value.size()}, gateway);
    return item;
}

Item ItemOf(const ARP_SESSION_KEY &session, const ARP_COMP_CB *ctx)
{
    Item item = {};
    ARP_FES_WriteSession({item.value.data(), item.value.size()}, session, ctx);
    return item;
}

Item ItemOf(const ARP_DUP_MAC_RECORD &record)
{
    Item item = {.order = {record.bridgeKind, record.vrId, record.vlanOrBdId}};
    ARP_FES_WriteDupMac({item.value.data(), item.value.size()}, record);
    return item;
}

Item ItemOf(uint32_t event, uint32_t portGroup, const ARP_COMP_CB *ctx)
{
    Item item = {.order = {portGroup}};
    ARP_FES_WriteEvent({item.value.data(), item.value.size()}, event, portGroup, ctx);
    return item;
}

void Write(ARP_FES_DataMessages &messages, const ItemNode &node)
{
    HostWriter value = messages.Item(node.operation == ARP_BUFF_ADD);
    value.Bytes(node.item.value.data(), value.Room());
}

void Write(ARP_FES_DataMessages &messages, const ARP_TNL_CACHE_NODE &node)
{
    ARP_FES_WriteTunnel(messages.Item(node.item.operation == ARP_BUFF_ADD), node.item);
}

/// Sends what waits in a tree, in its order. False when not all got through.
template <class Node>
bool SendTree(const ARP_FES_DATA_KIND &kind, DUX_RBT_TREE &tree, const Target &target)
{
    const uint32_t length = ARP_FES_HEAD_LENGTH + tree.count * (ARP_FES_ITEM_HEAD_LENGTH + kind.addLength);
    ARP_FES_DataMessages messages(kind, *target.subscriber, *target.cache, target.ctx,
                                  std::min(length, ARP_FES_FULL_LENGTH));
    while (DUX_RBT_NODE *first = DUX_RBT_FirstNode(&tree)) {
        if (!messages.MakeRoom()) {
            target.Finish(messages);
            return false;
        }
        auto *node = RecordOf<&Node::node>(first);
        Write(messages, *node);
        DUX_RBT_RemoveNode(&tree, first);
        ARP_MEM_Free(node);
    }
    return target.Finish(messages);
}

/// An item waits, in place of an earlier change of it.
void Keep(const ARP_FES_DATA_KIND &kind, const Item &item, uint8_t operation, const Target &target)
{
    const ARP_MEM_HARMLESS harmless(target.ctx);
    DUX_RBT_TREE &waiting = target.cache->*kind.waiting;
    if (auto *node = ARP_RBT_FindOrNew<ItemTree, &ItemNode::item>(waiting, item, ARP_MEM_CACHE, target.ctx)) {
        node->operation = operation;
    } else {
        ARP_CACHE_NoteLoss(target.cache, target.ctx);
    }
}

/// Tells an engine of the changes that `keep` lets wait: at once, unless older ones do.
template <class KeepChanges>
void Tell(const ARP_FES_DATA_KIND &kind, const Target &target, KeepChanges keep)
{
    DUX_RBT_TREE &waiting = target.cache->*kind.waiting;
    const bool isFirst = waiting.count == 0;
    keep(target);
    if (isFirst && !SendTree<ItemNode>(kind, waiting, target)) {
        ARP_FES_StartWaitAckTimer(target.ctx);
    }
}

template <class KeepChanges>
void TellAll(const ARP_FES_DATA_KIND &kind, ARP_COMP_CB *ctx, KeepChanges keep)
{
    for (ARP_MSG_CACHE &cache : ARP_LIST_Each<&ARP_MSG_CACHE::link>(ctx->cache->caches)) {
        if (const Target target(&cache, kind.tableId, ctx); target) {
            Tell(kind, target, keep);
        }
    }
}

void TellAll(const ARP_FES_DATA_KIND &kind, const Item &item, uint8_t operation, ARP_COMP_CB *ctx)
{
    TellAll(kind, ctx, [&](const Target &target) { Keep(kind, item, operation, target); });
}

// ---- entries

void NoteEntry(ARP_FES_DataMessages &messages, const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx)
{
    const bool isDelete = change.operation == ARP_BUFF_DELETE;
    const bool isFirst = (isDelete || !change.VeriFlag) && messages.ClearVerifies();
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG && (isFirst || isDelete)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           isDelete ? "ARP FES BuildArpDeleteEntryByKey, ucVeriFlag=%u, uiIpAddr=0x%x"
                                    : "ARP FES BuildArpUpdateEntry, ucVeriFlag=%u, uiIpAddr=0x%x",
                           change.VeriFlag, change.IpAddr);
    }
    if (isDelete) {
        ARP_Debug_EventText(change.IfIndex, 0, change.VrIndex, ctx, "FES del arp IP=0x%x If=%u", change.IpAddr,
                            change.IfIndex);
    } else {
        ARP_Debug_EventText(change.IfIndex, 0, change.VrIndex, ctx,
                            "FES upd arp IP=0x%x If=%u Mac=" ARP_MAC_FORMAT
                            " Vs=%u Vrf=%u WIf=%u VId=%u Pevid=%u Cevid=%u",
                            change.IpAddr, change.IfIndex, ARP_MAC_BYTES(change.MacAddr), change.VrIndex,
                            change.VrfIndex, change.WorkIfIndex, change.BridgeID, change.PeVid, change.CeVid);
    }
}

/// Puts one change into the messages, which have room for it.
void WriteEntry(ARP_FES_DataMessages &messages, const ARP_BUFF_TBL &change, ARP_COMP_CB *ctx)
{
    const bool isDelete = change.operation == ARP_BUFF_DELETE;
    NoteEntry(messages, change, ctx);
    const HostWriter value = messages.Item(!isDelete);
    if (isDelete) {
        ARP_FES_WriteEntryKey(value, change);
    } else {
        ARP_FES_WriteEntry(value, change, ctx);
    }
}

/// Sends the entry changes of a cache as they came, some at a time. False when something is left.
bool SendEntries(const Target &target)
{
    ARP_COMP_CB *ctx = target.ctx;
    ARP_FES_DataMessages messages(ARP_FES_ENTRIES, *target.subscriber, *target.cache, ctx);
    for (uint32_t left = ENTRIES_AT_ONCE;; left--) {
        auto *node = ARP_LIST_First<&ARP_TBL_CACHE_NODE::sendLink>(target.cache->sendList);
        if (!node) {
            return target.Finish(messages);
        }
        const ARP_BUFF_TBL &change = node->record;
        const bool isSent = change.operation != ARP_BUFF_DELETE || !change.VeriFlag;
        if (left == 0 || (isSent && !messages.MakeRoom())) {
            return target.Pause(messages, left == 0);
        }
        if (isSent) {
            WriteEntry(messages, change, ctx);
        }
        ARP_TBL_CACHE_RemoveFromCacheNode(node, target.cache, ctx);
        ARP_Free(node);
    }
}

/// The next entry of the whole table that a subscriber has to get, or null.
ARP_TBL_ENTRY *NextToFill(ARP_FES_SUB_NODE &subscriber, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = nullptr;
    if (subscriber.fill == ARP_FES_FILL_LEARNT) {
        entry = ARP_TABLE_GetNextTblByKey(&subscriber.filledUpTo, ctx);
        if (!entry) {
            subscriber.fill = ARP_FES_FILL_STATIC;
            subscriber.filledUpTo = {};
        }
    }
    if (subscriber.fill == ARP_FES_FILL_STATIC) {
        entry = ARP_TABLE_GetNextTblByKey(&subscriber.filledUpTo, ctx);
        entry = entry && entry->key.ArpType == ARP_TBL_TYPE_STATIC ? entry : nullptr;
    }
    if (!entry) {
        subscriber.fill = ARP_FES_FILL_DONE;
    }
    return entry;
}

/// Sends more of the whole table to a subscriber that takes it, and to nobody else. False when something is left.
bool FillEntries(const Target &target)
{
    ARP_COMP_CB *ctx = target.ctx;
    ARP_FES_SUB_NODE &subscriber = *target.subscriber;
    ARP_FES_DataMessages messages(ARP_FES_ENTRIES, subscriber, *target.cache, ctx);
    for (uint32_t left = ENTRIES_AT_ONCE;; left--) {
        ARP_TBL_ENTRY *entry = NextToFill(subscriber, ctx);
        if (!entry) {
            return target.Finish(messages);
        }
        if (left == 0 || !messages.MakeRoom()) {
            return target.Pause(messages, left == 0);
        }
        ARP_TABLE_GetKeyByTbl(entry, &subscriber.filledUpTo);
        ARP_BUFF_TBL change;
        if (entry->DelFlag != 1 && ARP_TABLE_IsValidTable(entry, ctx) &&
            ARP_BUFFER_BuildTempBuffTbl(entry, ARP_CHANGE_ADD, ARP_TO_FES, &change, ctx) == ARP_RESULT_OK) {
            WriteEntry(messages, change, ctx);
        }
    }
}

/// Entries that are still held back come before the end of the batch.
bool FlushEntries(const Target &target)
{
    const bool isAll = SendTree<ARP_TNL_CACHE_NODE>(ARP_FES_TUNNELS, target.cache->tunnels, target) &&
                       SendEntries(target) && (target.table->InSmooth != ARP_FES_BEGIN_ACKED || FillEntries(target));
    if (isAll && ARP_CACHE_IsTableTold(target.ctx)) {
        target.EndBatch();
    }
    return isAll;
}

// ---- whole tables

void BeginEntries(const Target &target)
{
    ARP_VXLAN_FES_FlushVxlanTnlToCache(target.cache, target.ctx);
    target.subscriber->fill = ARP_FES_FILL_LEARNT;
    target.subscriber->filledUpTo = {.type = ARP_TBL_TYPE_DYNAMIC};  // behind the static ones
}

void KeepGatewayMacs(const Target &target)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(target.ctx->vr->vrs)) {
        for (const ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
            if (!vlan.mff) {
                continue;
            }
            for (const DUX_RBT_TREE *gateways : {&vlan.mff->staticGateways, &vlan.mff->dynamicGateways}) {
                for (const ARP_MFF_GW &gateway : ARP_MFF_GATEWAYS(*gateways)) {
                    if (!gateway.MacAddr.IsZero()) {
                        Keep(ARP_FES_GATEWAY_MACS, ItemOf({vr.vrId, vlan.VlanID, gateway.MacAddr}), ARP_BUFF_ADD,
                             target);
                    }
                }
            }
        }
    }
}

bool NextBdSession(ARP_SESSION_KEY *session, ARP_COMP_CB *ctx)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (vr.vrId < session->VrId) {
            continue;
        }
        const bool goesOn = session->kind == ARP_SESSION_BD && vr.vrId == session->VrId;
        const ARP_BD_NODE *bd = goesOn ? ARP_BD_TREE::After(vr.bds, session->BdId) : ARP_BD_TREE::First(vr.bds);
        for (; bd; bd = ARP_BD_TREE::Next(vr.bds, *bd)) {
            if ((bd->BdAttr & ARP_BD_ANY_OVERLAY) || bd->uiDaiEnable == 1) {
                *session = {.kind = ARP_SESSION_BD, .VrId = vr.vrId, .BdId = bd->BdId};
                return true;
            }
        }
    }
    return false;
}

bool NextInterfaceSession(ARP_SESSION_KEY *session, ARP_COMP_CB *ctx)
{
    const DUX_RBT_TREE &interfaces = ctx->ifnet->interfaces;
    const ARP_IFNET *ifnet = ctx->LrID != 0 ? ARP_IFNET_TREE::After(interfaces, session->IfIndex) : nullptr;
    while (ifnet && ifnet->policies.count == 0) {
        ifnet = ARP_IFNET_TREE::Next(interfaces, *ifnet);
    }
    if (ifnet) {
        *session = {.kind = ARP_SESSION_IF, .IfIndex = ifnet->IfIndex};
    }
    return ifnet != nullptr;
}

void KeepSessions(const Target &target)
{
    for (ARP_SESSION_KEY session = {}; ARP_STB_GetNextTblByKey(&session, target.ctx);) {
        Keep(ARP_FES_SESSIONS, ItemOf(session, target.ctx), ARP_BUFF_ADD, target);
        if (session.kind == ARP_SESSION_IF) {
            // This subscriber gets them all in one message, the others may have lost some.
            ARP_SESSION_CACHE_Dispatch(&session, ARP_BUFF_ADD, target.ctx);
        }
    }
}

void KeepDupMacs(const Target &target)
{
    for (const ARP_DUP_MAC_NODE &node : ARP_LIST_Each<&ARP_DUP_MAC_NODE::link>(target.ctx->dupMac->nodes)) {
        Keep(ARP_FES_DUP_MACS, ItemOf(node.record), ARP_BUFF_ADD, target);
    }
}

/// The notices of a port group that we read. The main board reads those of moved MACs, too, from all.
void KeepEventsOf(uint32_t portGroupId, uint8_t operation, const Target &target)
{
    constexpr uint32_t MISSES[] = {1, 34}, MOVED_MACS[] = {28, 43}, ALL_PORT_GROUPS = 0xFFFFFFFF;
    const auto keep = [&](uint32_t event, uint32_t portGroup) {
        Keep(ARP_FES_EVENTS, ItemOf(event, portGroup, target.ctx), operation, target);
    };
    for (const uint32_t event : MISSES) {
        keep(event, portGroupId);
    }
    for (const uint32_t event : MOVED_MACS) {
        if (operation == ARP_BUFF_ADD && ARP_Partner_IsMainboard(target.ctx)) {
            keep(event, ALL_PORT_GROUPS);
        }
    }
}

void KeepEvents(const Target &target)
{
    for (const ARP_IF_GRP_NODE &group : ARP_LIST_Each<&ARP_IF_GRP_NODE::link>(target.ctx->deploy->ifGroups)) {
        KeepEventsOf(group.portGroupId, ARP_BUFF_ADD, target);
    }
}

struct Table {
    const ARP_FES_DATA_KIND &kind;
    void (*begin)(const Target &target);  // lets all of it wait
};

/// In the order in which they leave after flow control.
constexpr Table TABLES[] = {
    {ARP_FES_EVENTS, KeepEvents},     {ARP_FES_ENTRIES, BeginEntries}, {ARP_FES_GATEWAY_MACS, KeepGatewayMacs},
    {ARP_FES_SESSIONS, KeepSessions}, {ARP_FES_DUP_MACS, KeepDupMacs},
};

/// Sends what waits of a table, and with the last item ends the batch. False when something is left.
bool Flush(const Table &table, const Target &target)
{
    if (!table.kind.waiting) {
        return FlushEntries(target);
    }
    const bool isAll = SendTree<ItemNode>(table.kind, target.cache->*table.kind.waiting, target);
    if (isAll) {
        target.EndBatch();
    }
    return isAll;
}

}  // namespace

bool ARP_STB_GetNextTblByKey(ARP_SESSION_KEY *session, ARP_COMP_CB *ctx)
{
    return (session->kind != ARP_SESSION_IF && NextBdSession(session, ctx)) || NextInterfaceSession(session, ctx);
}

uint32_t ARP_FES_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    return ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
}

uint32_t ARP_FES_FlushTblSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (const Target target(cache, ARP_FES_DATA_ARP, ctx); target) {
        FlushEntries(target);
    }
    return ARP_RESULT_OK;
}

bool ARP_FES_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    bool isAll = true;
    for (const Table &table : TABLES) {
        if (const Target target(cache, table.kind.tableId, ctx); target) {
            isAll &= Flush(table, target);
        }
    }
    return isAll;
}

void ARP_FES_ProcFlowctrlNotifyMsg(ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_FES_ProcWaitAckTimeout(ctx);
}

void ARP_MFF_CACHE_DispatchGMac(const ARP_GMAC_ITEM *gateway, uint8_t operation, ARP_COMP_CB *ctx)
{
    TellAll(ARP_FES_GATEWAY_MACS, ItemOf(*gateway), operation, ctx);
}

void ARP_SESSION_CACHE_Dispatch(const ARP_SESSION_KEY *session, uint8_t operation, ARP_COMP_CB *ctx)
{
    TellAll(ARP_FES_SESSIONS, ItemOf(*session, ctx), operation, ctx);
}

void ARP_CACHE_DispatchDupMac(const ARP_DUP_MAC_NODE *record, uint8_t operation, ARP_COMP_CB *ctx)
{
    TellAll(ARP_FES_DUP_MACS, ItemOf(record->record), operation, ctx);
}

void ARP_CACHE_EventTbl_Dispatch(uint8_t operation, uint32_t portGroupId, ARP_COMP_CB *ctx)
{
    TellAll(ARP_FES_EVENTS, ctx, [&](const Target &target) { KeepEventsOf(portGroupId, operation, target); });
}

void ARP_FES_SendSessionToFes(ARP_MSG_CACHE *cache, const ARP_SESSION_KEY &session, ARP_COMP_CB *ctx)
{
    if (const Target target(cache, ARP_FES_DATA_SESSION, ctx); target) {
        Tell(ARP_FES_SESSIONS, target,
             [&](const Target &) { Keep(ARP_FES_SESSIONS, ItemOf(session, ctx), ARP_BUFF_ADD, target); });
    }
}

void ARP_FES_SendDupMacToFes(ARP_MSG_CACHE *cache, const ARP_DUP_MAC_NODE &record, ARP_COMP_CB *ctx)
{
    if (const Target target(cache, ARP_FES_DATA_DUP_MAC, ctx); target) {
        Tell(ARP_FES_DUP_MACS, target,
             [&](const Target &) { Keep(ARP_FES_DUP_MACS, ItemOf(record.record), ARP_BUFF_ADD, target); });
    }
}

void ARP_FES_SmoothTableToFes(uint32_t pid, uint16_t tableId, ARP_COMP_CB *ctx)
{
    ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(pid, ctx);
    for (const Table &table : TABLES) {
        if (cache && table.kind.tableId == tableId) {
            if (const Target target(cache, tableId, ctx); target) {
                table.begin(target);
                Flush(table, target);
            }
        }
    }
}

void ARP_FES_DropTable(ARP_MSG_CACHE *cache, uint16_t tableId, ARP_COMP_CB *ctx)
{
    for (const Table &table : TABLES) {
        if (table.kind.tableId == tableId && table.kind.waiting) {
            ARP_RBT_FreeAll<ItemTree>(cache->*table.kind.waiting);
        }
    }
    if (tableId == ARP_FES_DATA_ARP) {
        const uint8_t hasLost = cache->hasLost;  // of other tables, perhaps
        ARP_CACHE_DeleteTblMsgCache(cache, ctx);
        cache->hasLost = hasLost;
        ARP_TNL_ClearCacheTree(&cache->tunnels);
    }
}

void ARP_FES_DropItems(ARP_MSG_CACHE *cache)
{
    for (DUX_RBT_TREE *waiting : {&cache->gatewayMacs, &cache->sessions, &cache->dupMacs, &cache->events}) {
        ARP_RBT_FreeAll<ItemTree>(*waiting);
    }
}

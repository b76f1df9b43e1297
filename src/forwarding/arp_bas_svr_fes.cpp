#include "forwarding/arp_bas_svr_fes.h"

#include <algorithm>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "forwarding/engine_messages.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/item_caches.h"
#include "frame/jobs.h"
#include "frame/memory.h"
#include "interface/arp_bas_vlan.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_vxlan_fes.h"
#include "protocol/duplicate_macs.h"
#include "security/arp_bas_mff.h"
#include "statistics/arp_bas_te.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_vr.h"
#include "table/validity.h"

namespace {

constexpr uint32_t ENTRIES_AT_ONCE = 1000;  // for each subscriber; then others have their turn

/// A subscriber with its cache, while it takes a table.
struct Target {
    Target(ARP_MSG_CACHE *cache, uint16_t tableId, ARP_COMP_CB *ctx)
        : subscriber(ARP_FES_LookUpSubNode(cache->DstPid, ctx)), cache(cache), tableId(tableId), ctx(ctx)
    {
        if (subscriber && !ARP_FES_LookTblNode(subscriber, tableId)) {
            subscriber = nullptr;
        }
    }

    explicit operator bool() const
    {
        return subscriber != nullptr;
    }

    void EndBatch() const
    {
        ARP_FES_SendSmoothEndmsg(tableId, cache->DstPid, ctx);
    }

    /// Sends the last of the messages. When any of them was lost the table is sent in full again, so that the
    /// subscriber doesn't take what it missed for gone.
    bool Finish(ARP_FES_DataMessages &messages) const
    {
        messages.Send();
        if (!messages.IsAnyLost()) {
            return true;
        }
        ARP_FES_TBL_NODE *table = ARP_FES_LookTblNode(subscriber, tableId);
        if (table->InSmooth == ARP_FES_END_ACKED) {
            ARP_FES_BeginSmoothing(subscriber, table, ctx);
        } else {  // within a batch: the wait for answers sends the next begin, so that there is a pause
            subscriber->ProcFlag |= ARP_FES_SMOOTHING;
            ARP_FES_UpdateSmoothStatus(table, ARP_FES_BEGIN_SENT, ctx);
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
    ARP_MSG_CACHE *cache;
    uint16_t tableId;
    ARP_COMP_CB *ctx;
};

// ---- what waits in trees: gateway MACs, sessions, duplicate MACs, tunnels

void Write(ARP_FES_DataMessages &messages, const ARP_MFF_CACHE_NODE &node, ARP_COMP_CB *)
{
    ARP_FES_WriteGatewayMac(messages.Item(node.item.operation == ARP_BUFF_ADD), node.item);
}

void Write(ARP_FES_DataMessages &messages, const ARP_SESSION_CACHE_NODE &node, ARP_COMP_CB *ctx)
{
    ARP_FES_WriteSession(messages.Item(node.session.operation == ARP_BUFF_ADD), node.session, ctx);
}

void Write(ARP_FES_DataMessages &messages, const ARP_DUPMAC_CACHE_NODE &node, ARP_COMP_CB *)
{
    ARP_FES_WriteDupMac(messages.Item(node.operation == ARP_BUFF_ADD), node.record);
}

void Write(ARP_FES_DataMessages &messages, const ARP_TNL_CACHE_NODE &node, ARP_COMP_CB *)
{
    ARP_FES_WriteTunnel(messages.Item(node.item.operation == ARP_BUFF_ADD), node.item);
}

template <class Node>
void FreeFirst(DUX_RBT_TREE &tree, DUX_RBT_NODE *first)
{
    DUX_RBT_RemoveNode(&tree, first);
    ARP_MEM_Free(RecordOf<&Node::node>(first));
}

template <class Node>
void FreeAll(DUX_RBT_TREE &tree)
{
    while (DUX_RBT_NODE *first = DUX_RBT_FirstNode(&tree)) {
        FreeFirst<Node>(tree, first);
    }
}

/// Sends what waits in a tree, in its order. False when not all got through.
template <class Node>
bool SendTree(const ARP_FES_DATA_KIND &kind, DUX_RBT_TREE &tree, const Target &target)
{
    ARP_FES_DataMessages messages(kind, *target.subscriber, *target.cache, target.ctx);
    while (DUX_RBT_NODE *first = DUX_RBT_FirstNode(&tree)) {
        if (!messages.MakeRoom()) {
            target.Finish(messages);
            return false;
        }
        Write(messages, *RecordOf<&Node::node>(first), target.ctx);
        FreeFirst<Node>(tree, first);
    }
    return target.Finish(messages);
}

/// The same, and with the last item ends the batch.
template <class Node>
bool FlushTree(const ARP_FES_DATA_KIND &kind, DUX_RBT_TREE &tree, const Target &target)
{
    const bool isAll = SendTree<Node>(kind, tree, target);
    if (isAll) {
        target.EndBatch();
    }
    return isAll;
}

bool ARP_FES_FlushMffSendTree(const Target &target)
{
    return FlushTree<ARP_MFF_CACHE_NODE>(ARP_FES_GATEWAY_MACS, target.cache->gatewayMacs, target);
}

bool ARP_FES_FlushSessionSendTree(const Target &target)
{
    return FlushTree<ARP_SESSION_CACHE_NODE>(ARP_FES_SESSIONS, target.cache->sessions, target);
}

bool ARP_FES_FlushDupMacSendTree(const Target &target)
{
    return FlushTree<ARP_DUPMAC_CACHE_NODE>(ARP_FES_DUP_MACS, target.cache->dupMacs, target);
}

/// `node` is what was to keep an item until it leaves.
void CheckKept(const void *node, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (!node) {
        ARP_CACHE_NoteLoss(cache, ctx);
    }
}

/// Sends one change at once. `keep` puts it behind older ones that wait, or until it can leave: then it is tried again.
template <class Node, class Keep>
uint32_t SendChange(const ARP_FES_DATA_KIND &kind, const DUX_RBT_TREE &waiting, const Node &change,
                    ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx, Keep keep)
{
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(cache->DstPid, ctx);
    if (!subscriber) {
        return ARP_RESULT_FAIL;
    }
    if (waiting.count != 0) {
        CheckKept(keep(), cache, ctx);
        return ARP_RESULT_OK;
    }
    const uint32_t length = ARP_FES_HEAD_LENGTH + ARP_FES_ITEM_HEAD_LENGTH + kind.addLength;
    ARP_FES_DataMessages message(kind, *subscriber, *cache, ctx, length);
    const bool isTaken = message.MakeRoom();
    if (isTaken) {
        Write(message, change, ctx);
    }
    if (!isTaken || message.Send() != ARP_RESULT_OK) {
        CheckKept(keep(), cache, ctx);
        ARP_FES_StartWaitAckTimer(ctx);
    }
    return isTaken ? ARP_RESULT_OK : ARP_RESULT_FAIL;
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
        const bool isDelete = change.operation == ARP_BUFF_DELETE;
        const bool isSent = !isDelete || !change.VeriFlag;
        if (left == 0 || (isSent && !messages.MakeRoom())) {
            return target.Pause(messages, left == 0);
        }
        if (isDelete) {
            ARP_BAS_TE_DelTable_ArpFailureCheck(&change, ctx);
        } else {
            ARP_BAS_TE_AddTable_ArpFailureCheck(&change, ctx);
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
            ARP_BAS_TE_AddTable_ArpFailureCheck(&change, ctx);
            WriteEntry(messages, change, ctx);
        }
    }
}

/// Entries that are still held back come before the end of the batch.
bool FlushEntries(const Target &target)
{
    const bool isAll = SendTree<ARP_TNL_CACHE_NODE>(ARP_FES_TUNNELS, target.cache->tunnels, target) &&
                       SendEntries(target) && FillEntries(target);
    if (isAll && ARP_CACHE_IsTableTold(target.ctx)) {
        target.EndBatch();
    }
    return isAll;
}

// ---- whole tables

bool SmoothEntries(const Target &target)
{
    ARP_VXLAN_FES_FlushVxlanTnlToCache(target.cache, target.ctx);
    target.subscriber->fill = ARP_FES_FILL_LEARNT;
    target.subscriber->filledUpTo = {.type = ARP_TBL_TYPE_DYNAMIC};  // behind the static ones
    return FlushEntries(target);
}

bool SmoothGatewayMacs(const Target &target)
{
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(target.ctx->vr->vrs)) {
        for (const ARP_VLAN_NODE &vlan : ARP_RBT_Each<&ARP_VLAN_NODE::node>(vr.vlans)) {
            if (!vlan.mff) {
                continue;
            }
            for (const DUX_RBT_TREE *gateways : {&vlan.mff->staticGateways, &vlan.mff->dynamicGateways}) {
                for (const ARP_MFF_GW &gateway : ARP_MFF_GATEWAYS(*gateways)) {
                    const ARP_GMAC_ITEM item = {vr.vrId, vlan.VlanID, gateway.MacAddr, ARP_BUFF_ADD};
                    if (!gateway.MacAddr.IsZero()) {
                        CheckKept(ARP_MFF_CACHE_AddOrRenewNode(&target.cache->gatewayMacs, &item, target.ctx),
                                  target.cache, target.ctx);
                    }
                }
            }
        }
    }
    return ARP_FES_FlushMffSendTree(target);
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

bool SmoothSessions(const Target &target)
{
    for (ARP_SESSION_KEY session = {}; ARP_STB_GetNextTblByKey(&session, target.ctx);) {
        session.operation = ARP_BUFF_ADD;
        CheckKept(ARP_SESSION_CACHE_AddOrRenewNode(&target.cache->sessions, &session, target.ctx), target.cache,
                  target.ctx);
        if (session.kind == ARP_SESSION_IF) {
            // This subscriber gets them all in one message, the others may have lost some.
            ARP_SESSION_CACHE_Dispatch(&session, ARP_BUFF_ADD, target.ctx);
        }
    }
    return ARP_FES_FlushSessionSendTree(target);
}

bool SmoothDupMacs(const Target &target)
{
    for (const ARP_DUP_MAC_NODE &node : ARP_LIST_Each<&ARP_DUP_MAC_NODE::link>(target.ctx->dupMac->nodes)) {
        CheckKept(ARP_CACHE_DupMacInsertNode(&target.cache->dupMacs, &node.record, ARP_BUFF_ADD, target.ctx),
                  target.cache, target.ctx);
    }
    return ARP_FES_FlushDupMacSendTree(target);
}

/// The end follows only when the events could leave.
bool SmoothEvents(const Target &target)
{
    uint32_t *portGroups = nullptr;
    const uint32_t refused = target.ctx->memRefused;
    const uint32_t count = ARP_Partner_GetPortGrpList(&portGroups, target.ctx);
    if (target.ctx->memRefused != refused) {
        target.subscriber->IsEventSent = 0;  // the wait for answers tries again
        return false;
    }
    const uint32_t result = ARP_FES_SendEventTblToFes(target.cache, ARP_BUFF_ADD, portGroups, count, target.ctx);
    ARP_MEM_Free(portGroups);
    if (result != ARP_RESULT_OK) {
        return false;
    }
    target.subscriber->IsEventSent = count != 0;
    target.EndBatch();
    return true;
}

bool FlushEvents(const Target &target)
{
    if (!target.subscriber->IsEventSent) {
        return SmoothEvents(target);
    }
    target.EndBatch();
    return true;
}

void DropEntries(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    ARP_CACHE_DeleteTblMsgCache(cache, ctx);
    ARP_TNL_ClearCacheTree(&cache->tunnels);
}

struct TableProc {
    uint16_t tableId;
    bool (*smooth)(const Target &target);  // sends the whole table; false when something is left, as the next one
    bool (*flush)(const Target &target);   // sends what waits
    void (*drop)(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);
};

/// In the order in which they leave after flow control.
constexpr TableProc TABLES[] = {
    {ARP_FES_DATA_EVENT, SmoothEvents, FlushEvents, [](ARP_MSG_CACHE *, ARP_COMP_CB *) {}},
    {ARP_FES_DATA_ARP, SmoothEntries, FlushEntries, DropEntries},
    {ARP_FES_DATA_GATEWAY_MAC, SmoothGatewayMacs, ARP_FES_FlushMffSendTree,
     [](ARP_MSG_CACHE *cache, ARP_COMP_CB *) { FreeAll<ARP_MFF_CACHE_NODE>(cache->gatewayMacs); }},
    {ARP_FES_DATA_SESSION, SmoothSessions, ARP_FES_FlushSessionSendTree,
     [](ARP_MSG_CACHE *cache, ARP_COMP_CB *) { FreeAll<ARP_SESSION_CACHE_NODE>(cache->sessions); }},
    {ARP_FES_DATA_DUP_MAC, SmoothDupMacs, ARP_FES_FlushDupMacSendTree,
     [](ARP_MSG_CACHE *cache, ARP_COMP_CB *) { FreeAll<ARP_DUPMAC_CACHE_NODE>(cache->dupMacs); }},
};

const TableProc &ProcOf(uint16_t tableId)
{
    const TableProc *table = TABLES;
    while (table->tableId != tableId) {
        table++;
    }
    return *table;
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
    for (const TableProc &table : TABLES) {
        if (const Target target(cache, table.tableId, ctx); target) {
            isAll &= table.flush(target);
        }
    }
    return isAll;
}

void ARP_FES_ProcFlowctrlNotifyMsg(ARP_MSG_CACHE *, ARP_COMP_CB *ctx)
{
    ARP_FES_ProcWaitAckTimeout(ctx);
}

void ARP_FES_DownloadMffMacToFes(ARP_MSG_CACHE *cache, const ARP_GMAC_ITEM *change, uint8_t operation, ARP_COMP_CB *ctx)
{
    ARP_MFF_CACHE_NODE node = {.item = *change};
    node.item.operation = operation;
    SendChange(ARP_FES_GATEWAY_MACS, cache->gatewayMacs, node, cache, ctx,
               [&] { return ARP_MFF_CACHE_AddOrRenewNode(&cache->gatewayMacs, &node.item, ctx); });
}

uint32_t ARP_FES_SendSessionToFes(ARP_MSG_CACHE *cache, const ARP_SESSION_KEY *session, uint8_t operation,
                                  ARP_COMP_CB *ctx)
{
    ARP_SESSION_CACHE_NODE node = {.session = *session};
    node.session.operation = operation;
    return SendChange(ARP_FES_SESSIONS, cache->sessions, node, cache, ctx,
                      [&] { return ARP_SESSION_CACHE_AddOrRenewNode(&cache->sessions, &node.session, ctx); });
}

uint32_t ARP_FES_SendDupMacToFes(ARP_MSG_CACHE *cache, const ARP_DUP_MAC_NODE *record, uint8_t operation,
                                 ARP_COMP_CB *ctx)
{
    const ARP_DUPMAC_CACHE_NODE node = {.record = record->record, .operation = operation};
    return SendChange(ARP_FES_DUP_MACS, cache->dupMacs, node, cache, ctx,
                      [&] { return ARP_CACHE_DupMacInsertNode(&cache->dupMacs, &record->record, operation, ctx); });
}

uint32_t ARP_FES_SendEventTblToFes(ARP_MSG_CACHE *cache, uint32_t operation, const uint32_t *portGroups, uint32_t count,
                                   ARP_COMP_CB *ctx)
{
    constexpr uint32_t MISSES[] = {1, 34}, MOVED_MACS[] = {28, 43};  // the notices that we read
    constexpr uint32_t ALL_PORT_GROUPS = 0xFFFFFFFF;
    if (count == 0) {
        return ARP_RESULT_OK;
    }
    ARP_FES_SUB_NODE *subscriber = ARP_FES_LookUpSubNode(cache->DstPid, ctx);
    if (!subscriber) {
        return ARP_RESULT_FAIL;
    }
    const bool isAdd = operation == ARP_BUFF_ADD;
    const bool withMacs = isAdd && ARP_Partner_IsMainboard(ctx);
    const uint32_t items = 2 * (count + withMacs);
    const uint32_t length = ARP_FES_HEAD_LENGTH + items * (ARP_FES_ITEM_HEAD_LENGTH + ARP_FES_EVENTS.addLength);
    ARP_FES_DataMessages messages(ARP_FES_EVENTS, *subscriber, *cache, ctx, std::min(length, ARP_FES_FULL_LENGTH));
    const auto add = [&](const uint32_t(&events)[2], uint32_t portGroup) {
        for (const uint32_t event : events) {
            if (!messages.MakeRoom()) {
                return false;
            }
            ARP_FES_WriteEvent(messages.Item(isAdd), event, portGroup, ctx);
        }
        return true;
    };
    bool isTaken = true;
    for (uint32_t i = 0; i < count && isTaken; i++) {
        isTaken = add(MISSES, portGroups[i]);
    }
    isTaken = isTaken && (!withMacs || add(MOVED_MACS, ALL_PORT_GROUPS));
    messages.Send();
    if (isTaken && !messages.IsAnyLost()) {
        return ARP_RESULT_OK;
    }
    subscriber->IsEventSent = 0;  // all of them are sent again
    if (ARP_FES_TBL_NODE *table = isAdd ? nullptr : ARP_FES_LookTblNode(subscriber, ARP_FES_DATA_EVENT)) {
        ARP_FES_BeginSmoothing(subscriber, table, ctx);  // so that what ended is dropped
    }
    ARP_FES_StartWaitAckTimer(ctx);
    return ARP_RESULT_FAIL;
}

void ARP_FES_SmoothTableToFes(uint32_t pid, uint16_t tableId, ARP_COMP_CB *ctx)
{
    ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(pid, ctx);
    if (!cache) {
        return;
    }
    if (const Target target(cache, tableId, ctx); target) {
        ProcOf(tableId).smooth(target);
    }
}

void ARP_FES_DropTable(ARP_MSG_CACHE *cache, uint16_t tableId, ARP_COMP_CB *ctx)
{
    ProcOf(tableId).drop(cache, ctx);
}

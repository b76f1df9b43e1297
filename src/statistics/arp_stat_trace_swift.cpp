#include "statistics/arp_stat_trace_swift.h"

#include "backup/arp_svr_ha_swift.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "frame/text.h"
#include "interface/arp_bas_ifnet.h"
#include "statistics/arp_bas_alarm.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t SWIFT_MAX = 256;

void Unlink(ARP_STAT_SWIFT_NODE &swift, ARP_COMP_CB *ctx)
{
    ARP_HA_RealBackUpSwiftNode(&swift, ARP_HA_SWIFT_FORGOTTEN, ctx);
    ARP_SWIFT_TREE::Remove(ctx->swift->tree, swift);
    ARP_LIST_Remove(ctx->swift->nodes, swift.ageLink);
}

/// A record in no tree or list: a new one, or that of the entry moved least recently when there are enough.
ARP_STAT_SWIFT_NODE *TakeRecord(ARP_COMP_CB *ctx)
{
    const ARP_LIST &nodes = ctx->swift->nodes;
    if (nodes.count < SWIFT_MAX) {
        const ARP_MEM_HARMLESS harmless(ctx);
        return ARP_New<ARP_STAT_SWIFT_NODE>(ARP_MEM_MAIN, ctx);
    }
    auto *oldest = ARP_LIST_Last<&ARP_STAT_SWIFT_NODE::ageLink>(nodes);
    Unlink(*oldest, ctx);
    return oldest;
}

ARP_STAT_SWIFT_NODE *ARP_STAT_SearchOrCreate_SwiftNode(const ARP_SWIFT_KEY &key, const ARP_SWIFT_MOVE &move,
                                                       uint16_t peVid, ARP_COMP_CB *ctx)
{
    ARP_SWIFT_BLOCK &block = *ctx->swift;
    ARP_STAT_SWIFT_NODE *swift = ARP_SWIFT_TREE::Find(block.tree, key);
    if (swift) {
        ARP_LIST_Remove(block.nodes, swift->ageLink);
    } else {
        swift = TakeRecord(ctx);
        if (!swift) {
            return nullptr;
        }
        *swift = {.key = key, .peVid = peVid, .first = move};
        if (!ARP_SWIFT_TREE::Add(block.tree, *swift, key)) {
            ARP_Free(swift);
            return nullptr;
        }
    }
    swift->last = move;
    swift->moveNum += swift->moveNum != UINT16_MAX;
    ARP_LIST_AddFirst(block.nodes, swift->ageLink);
    ARP_HA_RealBackUpSwiftNode(swift, ARP_HA_SWIFT_KEPT, ctx);
    return swift;
}

}  // namespace

void ARP_STAT_Swift_ArpTable(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData, ARP_COMP_CB *ctx)
{
    if (!entry || !newData || ARP_ENTRY_IsIncomplete(entry) ||
        (entry->WorkIfIndex == newData->WorkIfIndex && entry->FlowId == newData->FlowId)) {
        return;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    if (!ifnet || ifnet->IfPhyType != ARP_IF_VLANIF) {
        return;
    }
    ARP_SWIFT_MOVE move{.oldMac = entry->MacAddr,
                        .newMac = newData->MacAddr,
                        .oldIfIndex = entry->WorkIfIndex,
                        .newIfIndex = newData->WorkIfIndex,
                        .oldFlowId = entry->FlowId,
                        .newFlowId = newData->FlowId,
                        .time = {}};
    ZEL_SystimeGet(&move.time);
    const ARP_SWIFT_KEY key{entry->key.IpAddr, entry->key.VrIndex, entry->key.VrfIndex};
    const ARP_STAT_SWIFT_NODE *swift = ARP_STAT_SearchOrCreate_SwiftNode(key, move, newData->PeVid, ctx);
    if (!swift) {
        return;
    }
    ARP_ALARM_AddSwiftInfo(swift, ctx);
    ARP_Debug_EventText(ifnet->IfIndex, entry->BridgeID, key.vrId, ctx,
                        "ARP Entry Swift, oldMac = " ARP_MAC_FORMAT ", newMac = " ARP_MAC_FORMAT
                        ", oldIf = 0x%x, newIf = 0x%x, oldFlow = 0x%x, newFlow = 0x%x, ip = 0x%x.",
                        ARP_MAC_BYTES(move.oldMac), ARP_MAC_BYTES(move.newMac), move.oldIfIndex, move.newIfIndex,
                        move.oldFlowId, move.newFlowId, key.ipAddr);
}

uint32_t ARP_STAT_DelSwiftByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    for (ARP_STAT_SWIFT_NODE &swift : ARP_LIST_Each<&ARP_STAT_SWIFT_NODE::ageLink>(ctx->swift->nodes)) {
        if (swift.key.vrId == vrId) {
            Unlink(swift, ctx);
            ARP_MEM_Free(&swift);
        }
    }
    return ARP_RESULT_OK;
}

void ARP_STAT_Swift_DeInit(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_STAT_SWIFT_NODE::ageLink>(ctx->swift->nodes);
    DUX_RBT_ClearTree(&ctx->swift->tree);
}

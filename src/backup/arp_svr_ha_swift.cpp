#include "backup/arp_svr_ha_swift.h"

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "frame/memory.h"
#include "statistics/arp_stat_trace_swift.h"

namespace {

constexpr uint16_t VALUE = 100, ITEM = 4 + VALUE;
constexpr size_t AT_ITEMS = 12, AT_OPERATION = 20, AT_MOVES = 24, MOVE = 40;

void WriteMove(WireWriter &item, const ARP_SWIFT_MOVE &move)
{
    const ZEL_SYSTIME &time = move.time;
    item.Mac(move.oldMac).Mac(move.newMac).U32(move.oldIfIndex).U32(move.newIfIndex);
    item.U32(move.oldFlowId).U32(move.newFlowId);
    item.U16(time.year).U8(time.month).U8(time.day).U8(time.hour).U8(time.minute).U8(time.second).U8(time.spare);
    item.U32(time.millisecond);
}

ARP_SWIFT_MOVE ReadMove(WireReader move)
{
    return {.oldMac = move.Mac(0),
            .newMac = move.Mac(6),
            .oldIfIndex = move.U32(12),
            .newIfIndex = move.U32(16),
            .oldFlowId = move.U32(20),
            .newFlowId = move.U32(24),
            .time = {move.U16(28), move.U8(30), move.U8(31), move.U8(32), move.U8(33), move.U8(34), move.U8(35),
                     move.U32(36)}};
}

/// False when no message is to be had.
bool ARP_HA_SwiftNodeTransToNet(ARP_HA_Records &records, const ARP_STAT_SWIFT_NODE &swift, uint8_t operation)
{
    uint8_t *place = records.Add(ITEM);
    if (!place) {
        return false;
    }
    WireWriter item(place, ITEM);
    item.U16(ARP_HA_TYPE_SWIFT).U16(VALUE).U32(swift.key.ipAddr).U32(swift.key.vrId).U32(swift.key.vrfIndex);
    item.U16(swift.peVid).U16(swift.moveNum).U8(operation).Zeros(3);
    WriteMove(item, swift.first);
    WriteMove(item, swift.last);
    return true;
}

void Keep(const ARP_SWIFT_KEY &key, WireReader item, ARP_COMP_CB *ctx)
{
    ARP_SWIFT_BLOCK &block = *ctx->swift;
    auto *swift = ARP_RBT_FindOrNew<ARP_SWIFT_TREE, &ARP_STAT_SWIFT_NODE::key>(block.tree, key, ARP_MEM_MAIN, ctx);
    if (!swift) {
        return;
    }
    swift->peVid = item.U16(16);
    swift->moveNum = item.U16(18);
    swift->first = ReadMove(item.Part(AT_MOVES, MOVE));
    swift->last = ReadMove(item.Part(AT_MOVES + MOVE, MOVE));
    swift->toldBy = ctx->backup->heard.last;
    ARP_LIST_Remove(block.nodes, swift->ageLink);
    ARP_LIST_AddFirst(block.nodes, swift->ageLink);
}

void Forget(ARP_STAT_SWIFT_NODE &swift, ARP_COMP_CB *ctx)
{
    ARP_SWIFT_TREE::Remove(ctx->swift->tree, swift);
    ARP_LIST_Free<&ARP_STAT_SWIFT_NODE::ageLink>(ctx->swift->nodes, swift);
}

void ARP_HA_SwiftBackupData(WireReader item, ARP_COMP_CB *ctx)
{
    const ARP_SWIFT_KEY key = {item.U32(4), item.U32(8), item.U32(12)};
    const uint8_t operation = item.U8(AT_OPERATION);
    if (operation == ARP_HA_SWIFT_KEPT) {
        Keep(key, item, ctx);
    } else if (ARP_STAT_SWIFT_NODE *swift = ARP_SWIFT_TREE::Find(ctx->swift->tree, key);
               swift && operation == ARP_HA_SWIFT_FORGOTTEN) {
        Forget(*swift, ctx);
    }
}

}  // namespace

void ARP_HA_RealBackUpSwiftNode(const ARP_STAT_SWIFT_NODE *swift, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (ARP_HA_CanBackup(ctx)) {
        ARP_HA_Records records({ARP_HA_TYPE_SWIFT, VALUE, AT_ITEMS + ITEM, false, AT_ITEMS}, ctx);
        ARP_HA_SwiftNodeTransToNet(records, *swift, static_cast<uint8_t>(operation));
        records.SendChange();
    }
}

bool ARP_HA_BatchSndSwiftNode(ARP_COMP_CB *ctx)
{
    const ARP_LIST &nodes = ctx->swift->nodes;
    ARP_HA_Records records({ARP_HA_TYPE_SWIFT, VALUE, ARP_HA_SHORT_MESSAGE, false, AT_ITEMS}, ctx);
    for (const auto *swift = ARP_LIST_Last<&ARP_STAT_SWIFT_NODE::ageLink>(nodes); swift;
         swift = ARP_LIST_Previous<&ARP_STAT_SWIFT_NODE::ageLink>(nodes, swift)) {  // the newest comes first there too
        if (!ARP_HA_SwiftNodeTransToNet(records, *swift, ARP_HA_SWIFT_KEPT)) {
            return false;
        }
    }
    return records.Send() == 0;
}

void ARP_HA_ProcSwiftBackupMsg(WireReader body, ARP_COMP_CB *ctx)
{
    for (size_t at = 0; body.Length() - at >= ITEM;) {
        const size_t length = size_t{4} + body.U16(at + 2);
        if (length < ITEM || length > body.Length() - at) {
            return;
        }
        ARP_HA_SwiftBackupData(body.Part(at, length), ctx);
        at += length;
    }
}

void ARP_HA_DropGoneMoves(ARP_COMP_CB *ctx)
{
    for (ARP_STAT_SWIFT_NODE &swift : ARP_LIST_Each<&ARP_STAT_SWIFT_NODE::ageLink>(ctx->swift->nodes)) {
        if (ctx->backup->heard.IsGone(swift.toldBy)) {
            Forget(swift, ctx);
        }
    }
}

#include "mlag/peer_records.h"

#include <iterator>

#include "diagnostics/arp_bas_blackbox.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/arp_bas_dfs_rcv_tbl.h"

bool ARP_DFS_CheckChannelTlvLen(const ARP_DFS_TOLD &told, size_t length)
{
    if (told.record.Length() == length) {
        return true;
    }
    ARP_MNT_BB_AddText(told.ctx->CompCid, told.ctx, "Channel tlv len error. [type:%u len:%zu]",
                       WireReader(told.record).U16(0), told.record.Length());
    return false;
}

ARP_DFS_RCV_TBL ARP_DFS_ReadEntry(WireReader record, bool isDeletion)
{
    const size_t atType = isDeletion ? 28 : 34;
    return {.MlagId = record.U32(4),
            .DfsGroupId = record.U32(8),
            .IfIndex = record.U32(12),
            .IpAddr = record.U32(16),
            .CeVid = record.U16(20),
            .PeVid = record.U16(22),
            .BdId = record.U32(24),
            .mac = isDeletion ? ARP_MAC{} : record.Mac(28),
            .type = record.U8(atType),
            .BdType = record.U8(atType + 1),
            .tunnel = {}};
}

void ARP_DFS_FinishRow(const ARP_DFS_TOLD &told)
{
    if (!told.row->finish) {
        return;
    }
    told.row->finish(told.dfs, told.row->vrId, told.ctx);
    for (ARP_MLAG_ENTRY &mlag : ARP_RBT_Each<&ARP_MLAG_ENTRY::node>(told.dfs->pair.MlagTree)) {
        mlag.isChosen = false;
    }
    *told.row = {};
}

void ARP_DFS_AddToRow(const ARP_DFS_TOLD &told, ARP_MLAG_ENTRY *mlag, decltype(ARP_DFS_ROW::finish) finish)
{
    if (told.row->finish != finish || told.row->vrId != mlag->VrIndex) {
        ARP_DFS_FinishRow(told);
        *told.row = {finish, mlag->VrIndex};
    }
    mlag->isChosen = true;
}

uint32_t ARP_DFS_WalkRecords(ARP_DFS_TOLD told, const ARP_DFS_RECORD_PROC (&handlers)[6], bool isAck)
{
    ARP_COMP_CB *ctx = told.ctx;
    WireReader records = told.record;
    uint32_t entries = 0;
    while (records.Length() >= ARP_DFS_RECORD_HEAD) {
        const uint16_t type = records.U16(0), length = records.U16(2);
        if (type >= std::size(handlers)) {
            ARP_MNT_BB_AddText(
                ctx->CompCid, ctx,
                isAck ? "Unkonwn ack channel tlv type. [type:%u len:%u]" : "Unknown channel tlv type. [type:%u len:%u]",
                type, length);
            return 0;
        }
        told.record = records.Part(0, length);
        if (type != ARP_DFS_DATA_BATCH_BEGIN && type != ARP_DFS_DATA_BATCH_END) {
            ARP_DFS_FinishRow(told);
        }
        if (length < ARP_DFS_RECORD_HEAD || !records || !handlers[type](told)) {
            if (isAck) {
                ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ParseBackupAck error. [type:%u len:%u]", type, length);
            } else {
                ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Parse data err. [type:%u]", type);
            }
            return 0;
        }
        entries += type == ARP_DFS_DATA_ADD || type == ARP_DFS_DATA_DELETE;
        records = records.From(length);
    }
    return entries;
}

/*
 * Copies duplicate-MAC records from the primary to the standby, 48 bytes each. One packer serves
 * the single change and the batch that walks the whole list; the standby reads the same offsets
 * back and keeps or forgets the record by its operation byte. What it keeps is stamped with the
 * message heard last, and ARP_HA_DropGoneDupMacs goes by that stamp.
 */
#include "backup/arp_bas_svr_ha_dup_mac.h"

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "protocol/address_claims.h"
#include "protocol/duplicate_macs.h"

namespace {

constexpr uint16_t RECORD = 48;
// The fields before the operation take 4+4+4+6+2+4+4+4 = 32 bytes, so the operation is byte 33.
constexpr size_t SHORTEST_RECORD = 33;  // as far as the operation

/// False when no message is to be had.
bool ARP_HA_PackageDupMacData(ARP_HA_Records &records, const ARP_DUP_MAC_RECORD &dupMac, uint32_t remainingSeconds,
                              uint8_t operation)
{
    uint8_t *place = records.Add(RECORD);
    if (place) {
        WireWriter(place, RECORD)
            .U32(dupMac.vrId)
            .U32(dupMac.workIfIndex)
            .U32(dupMac.ipAddr)
            .Mac(dupMac.mac)
            .U16(dupMac.bridgeKind)
            .U32(dupMac.vlanOrBdId)
            .Zeros(4)
            .U32(remainingSeconds)
            .U8(operation)
            .Zeros(3)
            .U32(dupMac.encapId)
            .U32(dupMac.tunnelSrcIp)
            .U32(dupMac.tunnelDstIp);
    }
    return place != nullptr;
}

void ARP_HA_SlaveSaveDupMac(WireReader record, ARP_COMP_CB *ctx)
{
    const uint8_t operation = record.U8(32);
    // The offsets must follow the order in ARP_HA_PackageDupMacData. The bridge kind travels as 16
    // bits and is kept as 8.
    const ARP_DUP_MAC_RECORD dupMac = {.vrId = record.U32(0),
                                       .workIfIndex = record.U32(4),
                                       .ipAddr = record.U32(8),
                                       .mac = record.Mac(12),
                                       .bridgeKind = static_cast<uint8_t>(record.U16(18)),
                                       .vlanOrBdId = record.U32(20),
                                       .encapId = record.U32(36),
                                       .tunnelSrcIp = record.U32(40),
                                       .tunnelDstIp = record.U32(44)};
    if (operation == ARP_HA_DUP_MAC_KEPT) {
        ARP_PROTOCOL_FUNC_KeepDupMac(dupMac, record.U32(28), ctx);
        // Looked up again because the record may not have been kept; then there is nothing to
        // stamp.
        if (ARP_DUP_MAC_NODE *node = ARP_PROTOCOL_FUNC_GetMacDupRecord(&dupMac, ctx)) {
            node->toldBy = ctx->backup->heard.last;
        }
    } else if (operation == ARP_HA_DUP_MAC_GONE) {
        ARP_PROTOCOL_FUNC_ForgetDupMac(dupMac, ctx);
    }
}

}  // namespace

void ARP_HA_RealBackupDupMac(const ARP_DUP_MAC_NODE *node, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_CanBackup(ctx)) {
        return;
    }
    ARP_HA_Records records(ARP_HA_Records::Kind::Single(ARP_HA_TYPE_DUP_MAC, RECORD), ctx);
    // Whatever isn't ARP_HA_DUP_MAC_KEPT goes out as gone.
    ARP_HA_PackageDupMacData(records, node->record, node->remainingSeconds,
                             operation == ARP_HA_DUP_MAC_KEPT ? ARP_HA_DUP_MAC_KEPT : ARP_HA_DUP_MAC_GONE);
    records.SendChange();
}

bool ARP_HA_BatchBackupDupMac(ARP_COMP_CB *ctx)
{
    ARP_HA_Records records({ARP_HA_TYPE_DUP_MAC, RECORD}, ctx);
    for (const ARP_DUP_MAC_NODE &node : ARP_LIST_Each<&ARP_DUP_MAC_NODE::link>(ctx->dupMac->nodes)) {
        // The first record without a message ends the batch, so the rest of the list isn't sent.
        if (!ARP_HA_PackageDupMacData(records, node.record, node.remainingSeconds, ARP_HA_DUP_MAC_KEPT)) {
            return false;
        }
    }
    return records.Send() == 0;
}

void ARP_HA_DropGoneDupMacs(ARP_COMP_CB *ctx)
{
    for (const ARP_DUP_MAC_NODE &node : ARP_LIST_Each<&ARP_DUP_MAC_NODE::link>(ctx->dupMac->nodes)) {
        if (ctx->backup->heard.IsGone(node.toldBy)) {
            // Passes a copy, so that the key doesn't lie in the node that is being forgotten.
            ARP_PROTOCOL_FUNC_ForgetDupMac(ARP_DUP_MAC_RECORD(node.record), ctx);
        }
    }
}

void ARP_HA_ProcDupMacBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ARP_HA_ForRecords(body, SHORTEST_RECORD, RECORD,
                      [ctx](const WireReader &record) { ARP_HA_SlaveSaveDupMac(record, ctx); });
}

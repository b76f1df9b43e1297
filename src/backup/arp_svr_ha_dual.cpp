#include "backup/arp_svr_ha_dual.h"

#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_dual_inst.h"
#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "context.h"

namespace {

constexpr size_t RECORD_HEAD = 4, AT_LENGTH = 38, AT_DATA = 48;

/// False when no message is to be had.
bool ARP_HA_DUAL_EnCode(ARP_HA_Records &records, uint16_t operation, const ARP_DUAL_PKT &packet)
{
    const ARP_DUAL_FRAME &frame = packet.frame;
    const size_t length = AT_DATA + frame.length;
    uint8_t *place = records.Add(RECORD_HEAD + length);
    if (!place) {
        return false;
    }
    WireWriter record(place, RECORD_HEAD + length);
    record.U16(operation).U16(static_cast<uint16_t>(length));
    record.U32(packet.acIf->ifIndex).U32(packet.acIf->vrId).U32(packet.inst->key.instanceId);
    record.U32(packet.key.SrcIP).U32(packet.key.DstIP).Mac(frame.dstMac).Mac(frame.srcMac);
    record.U16(frame.peVid).U16(frame.ceVid).U8(frame.pePriority).U8(frame.cePriority).U16(frame.length).Zeros(8);
    record.Bytes(frame.data, frame.length);
    return true;
}

const ARP_DUAL_PKT *FindGone(const ARP_COMP_CB *ctx)
{
    if (!ctx->dual->cb) {
        return nullptr;
    }
    for (const ARP_DUAL_INST &inst : ARP_RBT_Each<&ARP_DUAL_INST::node>(ctx->dual->cb->insts)) {
        for (const ARP_DUAL_PKT &packet : ARP_LIST_Each<&ARP_DUAL_PKT::link>(inst.pkts)) {
            if (ctx->backup->heard.IsGone(packet.toldBy)) {
                return &packet;
            }
        }
    }
    return nullptr;
}

/// False for a record that isn't whole.
bool ARP_HA_DUAL_DeCode(WireReader record, ARP_DUAL_RECORD *packet)
{
    *packet = {.ifIndex = record.U32(0),
               .vrId = record.U32(4),
               .instanceId = record.U32(8),
               .key = {record.U32(12), record.U32(16)},
               .frame = {.dstMac = record.Mac(20),
                         .srcMac = record.Mac(26),
                         .peVid = record.U16(32),
                         .ceVid = record.U16(34),
                         .pePriority = record.U8(36),
                         .cePriority = record.U8(37),
                         .length = record.U16(AT_LENGTH)}};
    ARP_DUAL_FRAME &frame = packet->frame;
    if (!record || frame.length > sizeof frame.data || AT_DATA + frame.length > record.Length()) {
        return false;
    }
    record.Copy(record.Length() - frame.length, frame.data, frame.length);
    return true;
}

}  // namespace

void ARP_HA_DUAL_RealBackup(uint16_t operation, const ARP_DUAL_PKT *packet, ARP_COMP_CB *ctx)
{
    if (ARP_HA_CanBackup(ctx)) {
        const size_t length = ARP_HA_Records::FIRST + RECORD_HEAD + AT_DATA + packet->frame.length;
        ARP_HA_Records records({ARP_HA_TYPE_DUAL_PACKET, 0, static_cast<uint32_t>(length), false}, ctx);
        ARP_HA_DUAL_EnCode(records, operation, *packet);
        records.SendChange();
    }
}

bool ARP_HA_DUAL_BatchBackup(ARP_COMP_CB *ctx)
{
    if (!ctx->dual->cb) {
        return true;
    }
    ARP_HA_Records records({ARP_HA_TYPE_DUAL_PACKET, 0, ARP_HA_SHORT_MESSAGE, false}, ctx);
    for (const ARP_DUAL_INST &inst : ARP_RBT_Each<&ARP_DUAL_INST::node>(ctx->dual->cb->insts)) {
        for (const ARP_DUAL_PKT &packet :
             ARP_LIST_Each<&ARP_DUAL_PKT::link>(inst.pkts)) {  // the oldest first there too
            if (!ARP_HA_DUAL_EnCode(records, ARP_HA_DUAL_SAVED, packet)) {
                return false;
            }
        }
    }
    return records.Send() == 0;
}

void ARP_HA_DUAL_ProcBackupMsg(WireReader body, ARP_COMP_CB *ctx)
{
    constexpr size_t FIRST = 4;
    WireItems records(body.From(FIRST));
    while (records.Next()) {
        ARP_DUAL_RECORD packet;
        if (ARP_HA_DUAL_DeCode(records.value, &packet)) {
            const auto apply = records.type == ARP_HA_DUAL_SAVED ? ARP_DUAL_PKT_HAUpdate : ARP_DUAL_PKT_HADel;
            apply(packet, ctx);
        }
    }
    ZEL_Assert("arp_svr_ha_dual", __LINE__, !records.Broken());
}

void ARP_HA_DUAL_DropGone(ARP_COMP_CB *ctx)
{
    while (const ARP_DUAL_PKT *packet = FindGone(ctx)) {  // with the last one of an instance that goes too
        ARP_DUAL_PKT_HADel({.ifIndex = packet->acIf->ifIndex, .key = packet->key}, ctx);
    }
}

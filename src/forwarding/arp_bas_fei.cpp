#include "forwarding/arp_bas_fei.h"

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_debug.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/message.h"
#include "frame/tree.h"
#include "ssp.h"
#include "statistics/logs.h"

namespace {

using Vrs = ARP_LIST_Each<&ARP_FEI_VR_NODE::link>;
using Drops = ARP_LIST_Each<&ARP_FEI_DROP_NODE::link>;

uint32_t CompareVr(const ARP_FEI_VR_NODE &vr, const uint32_t &vrId)
{
    return ARP_RBT_CompareValue(vr.vrId, vrId);
}

uint32_t CompareKey(const ARP_FEI_DROP_NODE &drop, const ARP_FEI_KEY &key)
{
    return ARP_RBT_Order(
        ARP_RBT_CompareValue(drop.key.kind, key.kind), ARP_RBT_CompareValue(drop.key.ifIndex, key.ifIndex),
        ARP_RBT_CompareValue(drop.key.vlanId, key.vlanId), ARP_RBT_CompareValue(drop.key.bdId, key.bdId));
}

using VrTree = ARP_RBT<&ARP_FEI_VR_NODE::node, CompareVr>;
using DropTree = ARP_RBT<&ARP_FEI_DROP_NODE::node, CompareKey>;

struct Report {
    uint32_t vrId, ifIndex;
    uint16_t vlanId, superVlanId;
    uint32_t vsiIndex, bdId, count;
};

// ---- the standby's copy

constexpr uint16_t VALUE = 20, ITEM = 4 + VALUE;
constexpr size_t AT_ITEMS = 12;

bool Write(ARP_HA_Records &records, uint32_t vrId, const ARP_FEI_DROP_NODE &drop, uint32_t bdId)
{
    uint8_t *place = records.Add(ITEM);
    if (place) {
        WireWriter item(place, ITEM);
        item.U16(ARP_HA_TYPE_SNOOPING_DROPS).U16(VALUE).U32(vrId).U32(drop.key.ifIndex).U16(drop.key.vlanId).U16(0);
        item.U32(drop.DropCount).U32(bdId);
    }
    return place != nullptr;
}

void ARP_BAS_FEI_RealBackUpDropCount(uint32_t vrId, const ARP_FEI_DROP_NODE &drop, uint32_t bdId, ARP_COMP_CB *ctx)
{
    if (ARP_HA_CanBackup(ctx)) {
        ARP_HA_Records records({ARP_HA_TYPE_SNOOPING_DROPS, VALUE, AT_ITEMS + ITEM, true, AT_ITEMS}, ctx);
        Write(records, vrId, drop, bdId);
        static_cast<void>(records.Send());  // only a counter
    }
}

// ---- reports

void Alarm(const Report &report, const ARP_FEI_DROP_NODE &drop, ARP_COMP_CB *ctx)
{
    const ARP_FEI_KEY &key = drop.key;
    if (key.kind == ARP_FEI_BD) {
        for (const uint32_t id : {ARP_LOG_DOMAIN_DROPS, ARP_LOG_DOMAIN_DROPS_2}) {
            SSP_EventLog(ctx->CompCid, id, "%u%u%_VSID", key.bdId, drop.DropCount, report.vrId);
        }
        return;
    }
    for (const uint32_t id : {ARP_LOG_SNOOPING_DROPS, ARP_LOG_SNOOPING_DROPS_2}) {
        SSP_EventLog(ctx->CompCid, id, "%u%u%u%_T_4%u%u%_VSID", key.ifIndex, uint32_t{key.vlanId}, report.vsiIndex,
                     &key.ifIndex, uint32_t{key.vlanId}, drop.DropCount, report.vrId);
    }
}

void Count(const Report &report, const ARP_FEI_KEY &key, ARP_COMP_CB *ctx)
{
    constexpr uint32_t QUIET_SECONDS = 60;
    const ARP_FEI_VR_NODE *vr = ARP_FEI_GetVrNode(report.vrId, ctx);
    ARP_FEI_DROP_NODE *drop = ARP_FEI_GetDropNode(vr, key);
    if (!drop) {
        return;
    }
    drop->DropCount += report.count;
    ARP_BAS_FEI_RealBackUpDropCount(report.vrId, *drop, report.bdId, ctx);
    if (drop->AlarmEn == 0) {
        return;
    }
    drop->AlarmCount += report.count;
    const uint32_t threshold = drop->AlarmThr != 0 ? drop->AlarmThr : vr->AlarmThr;
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    const bool isQuiet = drop->lastAlarmSecond != 0 && now - drop->lastAlarmSecond <= QUIET_SECONDS;
    if (threshold != 0 && drop->AlarmCount >= threshold && !isQuiet) {
        Alarm(report, *drop, ctx);
        drop->AlarmCount = 0;
        drop->lastAlarmSecond = now;
    }
}

void ARP_BAS_FEI_ProcFeiDhcpSnpStat(const Report &report, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventText(report.ifIndex, 0, report.vrId, ctx,
                        "ARP_BAS_FEI_ProcFeiDhcpSnpStat uiVrId = %u, uiIfIndex = %u,uiBdId = %u, usVlanId = %u, "
                        "usSuperVlanId =%u, uiVsiIndex =%u, uiArpDropCount = %u",
                        report.vrId, report.ifIndex, report.bdId, report.vlanId, report.superVlanId, report.vsiIndex,
                        report.count);
    const bool isInVlan = report.vlanId != 0 && report.bdId == 0;
    if (report.ifIndex != 0) {
        Count(report,
              isInVlan ? ARP_FEI_KEY{ARP_FEI_IF_VLAN, report.ifIndex, report.vlanId}
                       : ARP_FEI_KEY{ARP_FEI_IF, report.ifIndex},
              ctx);
    }
    if (report.bdId != 0) {
        Count(report, {.kind = ARP_FEI_BD, .bdId = report.bdId}, ctx);
    }
    for (const uint16_t vlanId : {report.vlanId, report.superVlanId}) {
        if (isInVlan && vlanId != 0) {
            Count(report, {.kind = ARP_FEI_VLAN, .vlanId = vlanId}, ctx);
        }
    }
}

void ReadReport(WireReader value, ARP_COMP_CB *ctx)
{
    constexpr uint16_t PLACE = 0x39, BRIDGE_DOMAIN = 0x68, COUNT = 0x3B;
    WireItems item(value);
    const auto discard = [&](const char *text) { ARP_Debug_Event(0, 0, 0, text, ctx); };
    if (!item.Next() || item.type != PLACE || (item.value.Length() != 12 && item.value.Length() != 16)) {
        return discard("ARP Discard Fei msg because first TLV ERROR");
    }
    WireReader place = item.value;
    Report report = {place.U32(0), place.U32(4), place.U16(8), place.U16(10)};
    report.vsiIndex = place.Length() == 16 ? place.U32(12) : 0;
    if (!item.Next() || item.type != BRIDGE_DOMAIN || item.value.Length() != 4) {
        return discard("ARP Discard Fei msg because second TLV ERROR");
    }
    report.bdId = item.value.U32(0);
    if (!item.Next() || item.type != COUNT || item.value.Length() != 4) {
        return discard("ARP Discard Fei msg because third TLV ERROR");
    }
    report.count = item.value.U32(0);
    ARP_BAS_FEI_ProcFeiDhcpSnpStat(report, ctx);
}

}  // namespace

uint32_t ARP_BAS_FEI_Init(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_BAS_FEI_DeInit(ARP_COMP_CB *ctx)
{
    for (ARP_FEI_VR_NODE &vr : Vrs(ctx->fes->snoopingDrops.list)) {
        ARP_LIST_FreeAll<&ARP_FEI_DROP_NODE::link>(vr.drops);
        ARP_LIST_Free<&ARP_FEI_VR_NODE::link>(ctx->fes->snoopingDrops.list, vr);
    }
    ctx->fes->snoopingDrops.index = {};
    return ARP_RESULT_OK;
}

void ARP_BAS_FEI_ProcNotifyEventMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr size_t HEAD = 20;
    constexpr uint16_t DROPS = 0x38;
    WireReader told = ARP_MSG_Read(message, HEAD);
    const WireReader body = told.From(HEAD);
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP_BAS_FEI_ProcNotifyEventMsg, iDataLen=0x%x",
                        static_cast<uint32_t>(body.Length()));
    WireItems item(body);
    while (item.Next()) {
        if (item.type == DROPS) {
            ReadReport(item.value, ctx);
        }
    }
    if (item.Broken()) {
        ZEL_Assert("arp_bas_fei", __LINE__, false);
        return;
    }
}

ARP_FEI_VR_NODE *ARP_FEI_GetVrNode(uint32_t vrId, const ARP_COMP_CB *ctx)
{
    return VrTree::Find(ctx->fes->snoopingDrops.index, vrId);
}

ARP_FEI_DROP_NODE *ARP_FEI_GetDropNode(const ARP_FEI_VR_NODE *vr, const ARP_FEI_KEY &key)
{
    return vr ? DropTree::Find(vr->index, key) : nullptr;
}

void ARP_FEI_AddVr(ARP_FEI_VR_NODE &vr, ARP_COMP_CB *ctx)
{
    ARP_LIST_Add(ctx->fes->snoopingDrops.list, vr.link);
    VrTree::Add(ctx->fes->snoopingDrops.index, vr, vr.vrId);
}

void ARP_FEI_RemoveVr(ARP_FEI_VR_NODE &vr, ARP_COMP_CB *ctx)
{
    ARP_LIST_Remove(ctx->fes->snoopingDrops.list, vr.link);
    VrTree::Remove(ctx->fes->snoopingDrops.index, vr);
}

void ARP_FEI_AddDrop(ARP_FEI_VR_NODE &vr, ARP_FEI_DROP_NODE &drop)
{
    ARP_LIST_Add(vr.drops, drop.link);
    DropTree::Add(vr.index, drop, drop.key);
}

void ARP_FEI_RemoveDrop(ARP_FEI_VR_NODE &vr, ARP_FEI_DROP_NODE &drop)
{
    ARP_LIST_Remove(vr.drops, drop.link);
    DropTree::Remove(vr.index, drop);
}

void ARP_BAS_FEI_BackUpDropCount(uint32_t vrId, const ARP_FEI_DROP_NODE &drop, ARP_COMP_CB *ctx)
{
    ARP_BAS_FEI_RealBackUpDropCount(vrId, drop, drop.key.bdId, ctx);
}

bool ARP_BAS_FEI_BatchBackupDropCount(ARP_COMP_CB *ctx)
{
    constexpr uint32_t LONGEST = 24640;
    ARP_HA_Records records({ARP_HA_TYPE_SNOOPING_DROPS, VALUE, LONGEST, true, AT_ITEMS}, ctx);
    for (const ARP_FEI_VR_NODE &vr : Vrs(ctx->fes->snoopingDrops.list)) {
        for (const ARP_FEI_DROP_NODE &drop : Drops(vr.drops)) {
            if (!Write(records, vr.vrId, drop, drop.key.bdId)) {
                return false;
            }
        }
    }
    return records.Send() == 0;
}

void ARP_BAS_FEI_ProcBackupMsg(WireReader body, ARP_COMP_CB *ctx)
{
    WireItems item(body);
    while (item.Next()) {
        WireReader value = item.value;
        if (item.type != ARP_HA_TYPE_SNOOPING_DROPS || value.Length() < VALUE) {
            continue;
        }
        ARP_FEI_KEY key = {ARP_FEI_IF, value.U32(4), value.U16(8), value.U32(16)};
        if (key.bdId != 0 && key.ifIndex != 0) {
            key = {ARP_FEI_IF, key.ifIndex};  // it was told with the bridge domain of its last drops
        } else if (key.bdId != 0) {
            key.kind = ARP_FEI_BD;
        } else if (key.vlanId != 0) {
            key.kind = key.ifIndex != 0 ? ARP_FEI_IF_VLAN : ARP_FEI_VLAN;
        }
        if (ARP_FEI_DROP_NODE *drop = ARP_FEI_GetDropNode(ARP_FEI_GetVrNode(value.U32(0), ctx), key)) {
            drop->DropCount = value.U32(12);
        }
    }
    if (item.Broken()) {
        ZEL_Assert("arp_bas_fei", __LINE__, false);
    }
}

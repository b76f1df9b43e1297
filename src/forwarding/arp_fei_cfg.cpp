#include "forwarding/arp_fei_cfg.h"

#include <iterator>
#include <string_view>

#include "context.h"
#include "forwarding/arp_bas_fei.h"
#include "forwarding/arp_bas_fes.h"
#include "frame/arp_bas_partner.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"

namespace {

struct Place {
    uint32_t vrId;
    ARP_FEI_KEY key;
    size_t settings;  // where they follow in the record
};

Place ReadIf(HostReader record)
{
    return {record.U32(4), {.kind = ARP_FEI_IF, .ifIndex = record.U32(0)}, 8};
}

Place ReadVlan(HostReader record)
{
    return {record.U32(0), {.kind = ARP_FEI_VLAN, .vlanId = record.U16(4)}, 6};
}

Place ReadIfVlan(HostReader record)
{
    return {record.U32(0), {.kind = ARP_FEI_IF_VLAN, .ifIndex = record.U32(6), .vlanId = record.U16(4)}, 10};
}

Place ReadBd(HostReader record)
{
    return {record.U32(0), {.kind = ARP_FEI_BD, .bdId = record.U32(4)}, 8};
}

ARP_FEI_VR_NODE *SearchOrCreateVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_FEI_VR_NODE *vr = ARP_FEI_GetVrNode(vrId, ctx);
    if (!vr && (vr = ARP_New<ARP_FEI_VR_NODE>(ARP_MEM_MAIN, ctx))) {
        vr->vrId = vrId;
        ARP_FEI_AddVr(*vr, ctx);
    }
    return vr;
}

void FreeUnused(ARP_FEI_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (vr && vr->AlarmThr == 0 && vr->drops.count == 0) {
        ARP_FEI_RemoveVr(*vr, ctx);
        ARP_Free(vr);
    }
}

void Set(ARP_FEI_DROP_NODE *drop, HostReader settings)
{
    const uint32_t check = settings.U32(0), limit = settings.U32(12);
    drop->AlarmEn = settings.U32(4);
    drop->AlarmThr = settings.U32(8);
    const bool endsCheck = drop->ArpChkFlag != 0 && check == 0, endsLimit = drop->limitFlag != 0 && limit == 0;
    drop->ArpChkFlag = check;
    drop->limitFlag = limit;
    if (endsCheck || endsLimit) {
        drop->DropCount = 0;
    }
    if (drop->AlarmEn == 0 || endsLimit) {
        drop->AlarmCount = 0;
    }
}

/// What is counted for an interface stands in the VR that the interface is in, as the engines report it.
Place Locate(const Place &told, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.key.ifIndex, ctx);
    return {ifnet ? ifnet->VrIndex : told.vrId, told.key, told.settings};
}

uint32_t Create(const uint8_t *record, size_t length, Place (*read)(HostReader record), ARP_COMP_CB *ctx)
{
    if (!ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    HostReader fields(record, length);
    const Place place = Locate(read(fields), ctx);
    ARP_FEI_VR_NODE *vr = SearchOrCreateVr(place.vrId, ctx);
    ARP_FEI_DROP_NODE *drop = ARP_FEI_GetDropNode(vr, place.key);
    if (vr && !drop && (drop = ARP_New<ARP_FEI_DROP_NODE>(ARP_MEM_MAIN, ctx))) {
        drop->key = place.key;
        ARP_FEI_AddDrop(*vr, *drop);
    }
    if (!drop) {
        FreeUnused(vr, ctx);
        return ARP_RESULT_FAIL;
    }
    Set(drop, fields.From(place.settings));
    return ARP_RESULT_OK;
}

uint32_t Delete(const uint8_t *record, size_t length, Place (*read)(HostReader record), ARP_COMP_CB *ctx)
{
    const Place place = Locate(read(HostReader(record, length)), ctx);
    ARP_FEI_VR_NODE *vr = ARP_Partner_IsMainboard(ctx) ? ARP_FEI_GetVrNode(place.vrId, ctx) : nullptr;
    if (ARP_FEI_DROP_NODE *drop = ARP_FEI_GetDropNode(vr, place.key)) {
        ARP_FEI_RemoveDrop(*vr, *drop);
        ARP_Free(drop);
        FreeUnused(vr, ctx);
    }
    return ARP_RESULT_OK;
}

/// What management names beside the kind may hold more than the kind needs.
ARP_FEI_KEY KeyOf(uint32_t kind, uint32_t ifIndex, uint16_t vlanId, uint32_t bdId)
{
    return {kind, kind == ARP_FEI_IF || kind == ARP_FEI_IF_VLAN ? ifIndex : 0,
            kind == ARP_FEI_VLAN || kind == ARP_FEI_IF_VLAN ? vlanId : uint16_t{0}, kind == ARP_FEI_BD ? bdId : 0};
}

}  // namespace

void ARP_FEI_FollowIf(uint32_t ifIndex, uint32_t from, uint32_t to, ARP_COMP_CB *ctx)
{
    ARP_FEI_VR_NODE *old = ARP_FEI_GetVrNode(from, ctx);
    if (!old) {
        return;
    }
    for (ARP_FEI_DROP_NODE &drop : ARP_LIST_Each<&ARP_FEI_DROP_NODE::link>(old->drops)) {
        ARP_FEI_VR_NODE *vr = drop.key.ifIndex == ifIndex ? SearchOrCreateVr(to, ctx) : nullptr;
        if (vr) {
            ARP_FEI_RemoveDrop(*old, drop);
            ARP_FEI_AddDrop(*vr, drop);
        }
    }
    FreeUnused(old, ctx);
}

uint32_t ARP_FEI_Create_GlobalAlarm(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 8);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    ARP_FEI_VR_NODE *vr = SearchOrCreateVr(fields.U32(0), ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    vr->AlarmThr = fields.U32(4);
    FreeUnused(vr, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_FEI_Del_GlobalAlarm(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_FEI_VR_NODE *vr = ARP_Partner_IsMainboard(ctx) ? ARP_FEI_GetVrNode(HostReader(record, 8).U32(0), ctx) : nullptr;
    if (vr) {
        vr->AlarmThr = 0;
        FreeUnused(vr, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_FEI_Create_AlarmByIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(record, 24, ReadIf, ctx);
}

uint32_t ARP_FEI_Del_AlarmByIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(record, 24, ReadIf, ctx);
}

uint32_t ARP_FEI_Create_AlarmByVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(record, 22, ReadVlan, ctx);
}

uint32_t ARP_FEI_Del_AlarmByVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(record, 22, ReadVlan, ctx);
}

uint32_t ARP_FEI_Create_AlarmByIfVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(record, 26, ReadIfVlan, ctx);
}

uint32_t ARP_FEI_Del_AlarmByIfVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(record, 26, ReadIfVlan, ctx);
}

uint32_t ARP_FEI_Create_AlarmByBd(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Create(record, 24, ReadBd, ctx);
}

uint32_t ARP_FEI_Del_AlarmByBd(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return Delete(record, 24, ReadBd, ctx);
}

uint32_t ARP_FEI_ProcGetDhcpAlarm(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t vrId = 0, ifIndex = 0, bdId = 0, kind = 0;
    uint16_t vlanId = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &vrId, sizeof vrId},
                                            {2, &ifIndex, sizeof ifIndex},
                                            {3, &vlanId, sizeof vlanId},
                                            {5, &bdId, sizeof bdId},
                                            {6, &kind, sizeof kind}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_FEI_KEY key = KeyOf(kind, ifIndex, vlanId, bdId);
    if (const ARP_FEI_DROP_NODE *drop = ARP_FEI_GetDropNode(ARP_FEI_GetVrNode(vrId, ctx), key)) {
        ARP_QRY_Record<22> record;
        record.At(10).U32(drop->DropCount);
        CMF_AddRec(query->answer, record.bytes.data(), record.bytes.size(), ARP_QUERY_ENGINE_DROPS);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_FEI_ResetDhcpAlarmStat(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 18);
    const ARP_FEI_KEY key = KeyOf(fields.U32(14), fields.U32(4), fields.U16(8), fields.U32(10));
    if (ARP_FEI_DROP_NODE *drop = ARP_FEI_GetDropNode(ARP_FEI_GetVrNode(fields.U32(0), ctx), key)) {
        drop->DropCount = drop->AlarmCount = 0;
        ARP_BAS_FEI_BackUpDropCount(fields.U32(0), *drop, ctx);
    }
    return ARP_RESULT_OK;
}

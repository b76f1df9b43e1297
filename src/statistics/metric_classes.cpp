#include "statistics/metric_classes.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_partner.h"
#include "frame/text.h"
#include "pm.h"
#include "security/strict_learning.h"
#include "statistics/arp_bas_kpi.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

#include <algorithm>
#include <cstring>
#include <iterator>
#include <span>

namespace {

constexpr uint32_t WRONG_REQUEST = 3, NO_SUCH_INTERFACE = 1;
constexpr uint8_t HAS_VALUE = 3;
constexpr uint16_t TEXT_NAME = 2;

// ---- running totals

constexpr uint32_t TOTALS_COUNT = 8;

uint32_t ARP_COR_PM_KPI_BatchGetData(uint32_t vrId, uint32_t classId, const PM_METRY_NAME *, uint32_t,
                                     PM_METRY_VALUE *values, uint32_t count, ARP_COMP_CB *ctx)
{
    if (classId != ARP_PM_CLASS_TOTALS || count != TOTALS_COUNT) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] PM get batch data err: CLASSID=%u, ATTRNUM=%u", classId, count);
        return WRONG_REQUEST;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return 0;
    }
    const auto counted = [vr](uint32_t kind) { return vr->arpStat[kind - 1]; };
    const uint32_t *packets = ctx->stat->pkt.counter;
    const uint32_t totals[TOTALS_COUNT] = {
        counted(ARP_SEC_STAT_RCV),
        counted(ARP_SEC_STAT_SND),
        counted(ARP_SEC_STAT_NO_ROOM) + counted(ARP_SEC_STAT_PKT_LIMIT) + counted(ARP_SEC_STAT_DROP),
        ARP_TABLE_GetLearntEntryNum(ctx),
        ctx->table->fakeEntries.count,
        ctx->history->deleted[ARP_STAT_DEL_EXPIRE],
        packets[ARP_PKT_STAT_DSTIPNOTLOCALIP],
        packets[ARP_PKT_STAT_IPNOTSAMENET],
    };
    for (const uint32_t total : totals) {
        values->flag = 1;
        values->validity = total ? HAS_VALUE : 0;
        values->value = total;
        values++;
    }
    return 0;
}

void ARP_COR_PM_KPI_STATIC_init(ARP_COMP_CB *ctx)
{
    const uintptr_t library = ctx->pm->library;
    if (!library) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_COR_PM_KPI_STATIC_init");
    if (!ARP_COR_PM_IsSupported(ctx)) {
        return;
    }
    const PM_METRY_CLASS record = {ARP_PM_CLASS_TOTALS, "ARP_PKT", {1, 0, 300}, ARP_COR_PM_KPI_BatchGetData, nullptr};
    uint32_t result = PM_METRY_RegisterClassFunc(&record, library);
    if (result != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_COR_PM_KPI_STATIC_init Register  uiRetCode=%u", result);
        return;
    }
    const bool isMainBoard = ARP_Partner_IsMainboard(ctx);
    const uint32_t object = isMainBoard ? 1100 : 1101, firstAttribute = isMainBoard ? 1 : 1001;
    result = PM_METRY_AddObjectFunc(0, ARP_PM_CLASS_TOTALS, object, library);
    if (result != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] PM_METRY_AddObjectFunc: OBJID=%u,  RET=%u", object, result);
        return;
    }
    uint32_t added = 0;
    while (added < TOTALS_COUNT && result == 0) {
        result = PM_METRY_AddAttributeFunc(0, ARP_PM_CLASS_TOTALS, object, firstAttribute + added, library);
        added += result == 0;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] KPI STATIC init over: OBJID=%u, ATTRNUM=%u, RET=%u", object, added,
                       result);
}

// ---- what was counted since the last collection

/// Dropped requests by slot from 2001, added entries, deleted entries by slot from 2502.
constexpr uint32_t FIRST_DROP = 2001, ADDED = 2501, FIRST_DELETION = 2502;
constexpr uint32_t BOARD_ATTRIBUTES[] = {
    2001, 2002, 2003, 2004, 2005, 2006, 2007, 2008, 2009, 2010, 2011, 2012, 2013, 2014,
    2015, 2016, 2017, 2501, 2502, 2503, 2504, 2505, 2506, 2507, 2508, 2509, 2510, 2511,
};
/// An interface can't lack itself, nor delete entries after it is gone.
constexpr uint32_t IF_ATTRIBUTES[] = {
    2001, 2002, 2003, 2004, 2005, 2006, 2007, 2008, 2009, 2010, 2012, 2013, 2014,
    2015, 2016, 2017, 2501, 2502, 2503, 2504, 2506, 2507, 2508, 2509, 2510, 2511,
};

/// Writes the counters that are not 0 and starts all of them anew. A missing block has counted nothing.
void TakeCounters(std::span<const uint32_t> attributes, uint32_t *drops, uint32_t *added, uint32_t *deletions,
                  PM_METRY_VALUE *values)
{
    for (const uint32_t attribute : attributes) {
        uint32_t value = 0;
        if (attribute == ADDED) {
            value = *added;
        } else if (attribute < ADDED) {
            value = drops ? drops[attribute - FIRST_DROP] : 0;
        } else {
            value = deletions ? deletions[attribute - FIRST_DELETION] : 0;
        }
        if (value != 0) {
            values->flag = 0;
            values->validity = HAS_VALUE;
            values->value = value;
        }
        values++;
    }
    *added = 0;
    if (drops) {
        std::fill_n(drops, ARP_KPI_DROP_SLOTS, 0);
    }
    if (deletions) {
        std::fill_n(deletions, ARP_KPI_DEL_SLOTS, 0);
    }
}

uint32_t ARP_COR_PM_KPI_DYN_BOARD_BatchGetData(uint32_t first, PM_METRY_VALUE *values, uint32_t count, ARP_COMP_CB *ctx)
{
    constexpr uint32_t EXPECTED = std::size(BOARD_ATTRIBUTES);
    if (first != FIRST_DROP || count != EXPECTED) {
        ARP_MNT_BB_AddText(
            ctx->CompCid, ctx,
            "[ARPKPI] ARP_COR_PM_KPI_DYN_BOARD_BatchGetData err:activeNum=%u, expectNum=%u, uiCurrAttrId=%u", count,
            EXPECTED, first);
        return WRONG_REQUEST;
    }
    ARP_KPI_BLOCK &board = *ctx->kpi;
    TakeCounters(BOARD_ATTRIBUTES, board.requestDrops, &board.addedNum, board.deletions, values);
    return 0;
}

uint32_t ARP_COR_PM_KPI_DYN_INTERFACE_BatchGetData(const PM_METRY_NAME &object, uint32_t first, PM_METRY_VALUE *values,
                                                   uint32_t count, ARP_COMP_CB *ctx)
{
    constexpr uint32_t EXPECTED = std::size(IF_ATTRIBUTES);
    if (first != FIRST_DROP || count != EXPECTED) {
        ARP_MNT_BB_AddText(
            ctx->CompCid, ctx,
            "[ARPKPI] ARP_COR_PM_KPI_DYN_INTERFACE_BatchGetData err:activeNum=%u, expectNum=%u, uiCurrAttrId=%u", count,
            EXPECTED, first);
        return WRONG_REQUEST;
    }
    char name[sizeof ARP_KPI_IFNET::ifName] = "";
    if (object.type != TEXT_NAME || object.length == 0 || object.length >= sizeof name) {
        return WRONG_REQUEST;
    }
    std::memcpy(name, object.name, object.length);
    ARP_KPI_IFNET *ifnet = ARP_KPI_IFNET_GetIfnetByIfname(name, ctx);
    if (!ifnet) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_COR_PM_KPI_DYN_INTERFACE_BatchGetData err, acIfname=%s",
                           name);
        return NO_SUCH_INTERFACE;
    }
    TakeCounters(IF_ATTRIBUTES, ifnet->requestDrops, &ifnet->addedNum, ifnet->deletions, values);
    return 0;
}

ARP_Text<16> BoardName(const ARP_COMP_CB *ctx)
{
    return ARP_Text<16>("ARP_%x", ctx->CompCid);
}

bool ARP_COR_PM_KPI_DYN_StrObjectCmp(const PM_METRY_NAME &object, const char *text)
{
    return object.type == TEXT_NAME && object.length == std::strlen(text) &&
           std::memcmp(object.name, text, object.length) == 0;
}

uint32_t ARP_COR_PM_KPI_BatchDynGetData(uint32_t vrId, uint32_t classId, const PM_METRY_NAME *object, uint32_t first,
                                        PM_METRY_VALUE *values, uint32_t count, ARP_COMP_CB *ctx)
{
    if (vrId != 0 || !object) {
        return WRONG_REQUEST;
    }
    if (classId != ARP_PM_CLASS_DYNAMIC) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "[ARPKPI] ARP_COR_PM_KPI_BatchDynGetData err. uiVrId=%u, uiClassId=%u uiAttrNum=%u", vrId,
                           classId, count);
        return WRONG_REQUEST;
    }
    return ARP_COR_PM_KPI_DYN_StrObjectCmp(*object, BoardName(ctx).text)
               ? ARP_COR_PM_KPI_DYN_BOARD_BatchGetData(first, values, count, ctx)
               : ARP_COR_PM_KPI_DYN_INTERFACE_BatchGetData(*object, first, values, count, ctx);
}

PM_METRY_NAME NameRecord(const char *name)
{
    PM_METRY_NAME record{.type = TEXT_NAME, .length = 0, .name = ""};
    record.length = static_cast<uint16_t>(std::min(std::strlen(name), sizeof record.name - 1));
    std::memcpy(record.name, name, record.length);
    return record;
}

uint32_t ARP_COR_PM_KPI_DYN_AddObject(const PM_METRY_NAME &object, ARP_COMP_CB *ctx)
{
    const uint32_t result = PM_METRY_AddObjectFuncEx(0, ARP_PM_CLASS_DYNAMIC, &object, ctx->pm->library);
    if (result != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] PM_METRY_AddObjectFuncEx Register Obj=%s, uiRetCode=%u",
                           object.name, result);
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_COR_PM_KPI_DYN_AddAttribute(const PM_METRY_NAME &object, std::span<const uint32_t> attributes,
                                         ARP_COMP_CB *ctx)
{
    constexpr uint32_t COUNTER = 0x40001;
    for (const uint32_t id : attributes) {
        const PM_METRY_ATTRIBUTE attribute = {COUNTER, id, {}};
        const uint32_t result =
            PM_METRY_AddAttributeFuncEx(0, ARP_PM_CLASS_DYNAMIC, &object, &attribute, ctx->pm->library);
        if (result != 0) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                               "[ARPKPI] PM_METRY_AddAttributeFuncEx Register Obj=%s, ATTRID=%u, uiRetCode=%u",
                               object.name, id, result);
            return ARP_RESULT_FAIL;
        }
    }
    return ARP_RESULT_OK;
}

uint32_t Register(const char *who, const char *name, std::span<const uint32_t> attributes, ARP_COMP_CB *ctx)
{
    const PM_METRY_NAME object = NameRecord(name);
    if (object.length == 0 || ARP_COR_PM_KPI_DYN_AddObject(object, ctx) != ARP_RESULT_OK ||
        ARP_COR_PM_KPI_DYN_AddAttribute(object, attributes, ctx) != ARP_RESULT_OK) {
        return ARP_RESULT_FAIL;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_COR_PM_KPI_DYN_%s_Register Obj=%s, AttrNum=%u", who, name,
                       static_cast<uint32_t>(attributes.size()));
    return ARP_RESULT_OK;
}

void ARP_COR_PM_KPI_DYNAMIC_init(ARP_COMP_CB *ctx)
{
    if (!ctx->pm->library) {
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_COR_PM_KPI_DYNAMIC_init");
    if (!ARP_COR_PM_IsSupported(ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_COR_PM_KPI_DYNAMIC_init, Device not support history KPI");
        return;
    }
    const PM_METRY_CLASS record = {
        ARP_PM_CLASS_DYNAMIC, "ARP_DYNAMIC", {1, 0, 600, 0, 100}, nullptr, ARP_COR_PM_KPI_BatchDynGetData};
    const uint32_t result = PM_METRY_RegisterClassFunc(&record, ctx->pm->library);
    if (result != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_COR_PM_KPI_DYNAMIC_init Register  uiRetCode=%u", result);
        return;
    }
    Register("BOARD", BoardName(ctx).text, BOARD_ATTRIBUTES, ctx);
}

}  // namespace

void ARP_COR_PM_KPI_init(ARP_COMP_CB *ctx)
{
    ARP_COR_PM_KPI_STATIC_init(ctx);
    ARP_COR_PM_KPI_DYNAMIC_init(ctx);
}

uint32_t ARP_COR_PM_KPI_DYN_INTERFACE_Register(const char *name, ARP_COMP_CB *ctx)
{
    return Register("INTERFACE", name, IF_ATTRIBUTES, ctx);
}

void ARP_COR_PM_KPI_DYN_INTERFACE_UnRegister(const char *name, ARP_COMP_CB *ctx)
{
    const PM_METRY_NAME object = NameRecord(name);
    const uint32_t result = PM_METRY_DeleteObjectFuncEx(0, ARP_PM_CLASS_DYNAMIC, &object, ctx->pm->library);
    if (result != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] PM_METRY_DeleteObjectFuncEx  Obj=%s, uiRetCode=%u", name,
                           result);
        return;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] ARP_COR_PM_KPI_DYN_INTERFACE_UnRegister Obj=%s", name);
}

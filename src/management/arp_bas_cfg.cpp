#include "management/arp_bas_cfg.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_rbp.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/text.h"
#include "overlay/arp_bas_vstm_consumer.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint32_t ENTRIES_MAX = 1'048'576, STATIC_ENTRIES_MAX = 16'384, DUP_MAC_BACKUP_MAX = 1'000;
constexpr uint32_t CARRIED_VLANS_MAX = 128;
constexpr uint32_t AGING_RATE_END = 500;
constexpr uint32_t ANY = 0xFFFFFFFF;

/// Setters of specification items: what is above the maximum counts as the maximum.
template <auto Field, uint32_t Max = ANY>
void Store(uint32_t value, ARP_COMP_CB *ctx)
{
    using Number = std::remove_reference_t<decltype(ctx->spec->*Field)>;
    ctx->spec->*Field = static_cast<Number>(std::min(value, Max));
}

template <auto Set, uint32_t Max>
void Call(uint32_t value, ARP_COMP_CB *ctx)
{
    Set(std::min(value, Max), ctx);
}

void SetCarriedVlans(uint32_t value, ARP_COMP_CB *ctx)
{
    ctx->spec->CarriedVlanMaxNum = value != 0 && value < CARRIED_VLANS_MAX ? value : CARRIED_VLANS_MAX;
}

void SetConSendMax(uint32_t value, ARP_COMP_CB *ctx)
{
    constexpr uint32_t PER_UNIT = 100, USUAL = 2'000;
    ctx->spec->conSendMax = static_cast<uint8_t>(value);
    if (ARP_TWL_QUEUE *wheel = ctx->timer->shortExpireWheel) {
        wheel->slotCapacity = ctx->spec->conSendMax ? PER_UNIT * ctx->spec->conSendMax : USUAL;
    }
}

void SetAgingRate(uint32_t value, ARP_COMP_CB *ctx)
{
    if (value != 0 && value < AGING_RATE_END) {
        ctx->spec->agingRateLmt = value;
        ctx->timer->mainWheel.slotCapacity = value;
    }
}

void SetShortExpireMode(uint32_t value, ARP_COMP_CB *ctx)
{
    ctx->spec->shortExpireMode = static_cast<uint8_t>(value);
    ARP_TIMER_PUB_ShortExpireQueueInit(ctx);
}

using SET_ITEM = void (*)(uint32_t value, ARP_COMP_CB *ctx);

constexpr ARP_MSG_PROC<SET_ITEM> ITEMS[] = {
    {0x08590001, Call<ARP_TABLE_SetMaxDynEntryNum, ENTRIES_MAX>},
    {0x08590002, Call<ARP_TABLE_SetMaxStaEntryNum, STATIC_ENTRIES_MAX>},
    {0x08590003, Call<ARP_TABLE_SetExpirePercent, 100>},
    {0x08590004, Store<&ARP_SPEC_BLOCK::GlobalSpeedLimit>},
    {0x08590005, SetCarriedVlans},
    {0x08590006, Store<&ARP_SPEC_BLOCK::backupRatePaf>},
    {0x08590007, Store<&ARP_SPEC_BLOCK::backupRateMaxPaf>},
    {0x08590008, Call<ARP_TABLE_SetMaxComponentEntryNum, ENTRIES_MAX>},
    {0x08590009, Store<&ARP_SPEC_BLOCK::dupMacBackupLimit, DUP_MAC_BACKUP_MAX>},
    {0x0859000a, Store<&ARP_SPEC_BLOCK::DstSpdLmtForSpec>},
    {0x0859000b, Store<&ARP_SPEC_BLOCK::Centralize>},
    {0x0859000c, SetShortExpireMode},
    {0x0859000d, SetConSendMax},
    {0x0859000e, SetAgingRate},
    {0x08b28003, Store<&ARP_SPEC_BLOCK::blackHoleTime>},
    {0x09580016, Store<&ARP_SPEC_BLOCK::syncInVniMode>},
    {0x84068007, Store<&ARP_SPEC_BLOCK::UktEumSel>},
};

// ---- where the board sits

constexpr uint32_t CHASSIS = 4;          // board kind
constexpr uint32_t CONTROL_CENTRAL = 2;  // card kind

void ARP_SH_CFG_GetSlotSringName(uint32_t boardKind, uint32_t cardKind, ARP_COMP_CB *ctx)
{
    ARP_TextWriter name(ctx->spec->slotName, sizeof ctx->spec->slotName);
    const bool inChassis = boardKind == CHASSIS && ARP_Common_IsRouter(ctx);
    if (ARP_Partner_IsMainboard(ctx)) {
        ctx->spec->slot = 0;
        name.Add("%s", !inChassis ? "0" : cardKind == CONTROL_CENTRAL ? "clc0/0" : "ccc0/0");
        return;
    }
    ZEL_HARD_INFO board;
    ZEL_GetHard_Info(&board);
    ctx->spec->slot = board.slot;
    if (inChassis) {
        name.Add("clc%u/%u", board.chassis, board.slot);
    } else {
        name.Add("%u", board.slot);
    }
}

// ---- health records

enum PADS_APPLICATION : uint32_t { HEALTH_RECORDS = 28, DIAGNOSIS = 46 };

void DropHealthDataWhenOff(ARP_COMP_CB *ctx)
{
    if (!ARP_PADS_IsFunctionEnable(ctx)) {
        ARP_PADS_DeleteAllHealthData(ctx);
    }
}

// ---- verification of host routes

void SetVerifyRunning(bool run, ARP_COMP_CB *ctx)
{
    const bool wasRunning = ctx->spec->vstmVerifyRunning;
    ctx->spec->vstmVerifyRunning = run;
    if (!run) {
        ARP_VSTM_StopArpConsumerVerify(ctx);
    } else if (!wasRunning) {
        ARP_VSTM_StartArpConsumerVerify(ctx);
    }
}

}  // namespace

uint32_t ARP_SH_CFG_Create_ArpMaxNumEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader item(record, 8);
    if (const SET_ITEM set = ARP_FindProc(ITEMS, item.U32(0))) {
        set(item.U32(4), ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_GlobalSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    constexpr uint32_t SECONDS_PER_MINUTE = 60, LIMITS_DESTINATIONS = 10;
    HostReader told(record, 65);
    ARP_SPEC_BLOCK &spec = *ctx->spec;
    spec.SendGratArp = static_cast<uint8_t>(told.U32(0));
    spec.SrcSpdLmtForSpec = told.U32(4);
    spec.missSpdLmtForSpec = told.U32(12);
    spec.defaultProbe = static_cast<uint8_t>(told.U32(16));
    spec.defaultExpireTime = told.U32(20);
    spec.agingRateLmt = told.U32(24);
    spec.defaultStrictLearn = static_cast<uint8_t>(told.U32(28));
    spec.backupInterval = told.U32(32) * SECONDS_PER_MINUTE;
    if (std::exchange(ctx->rbp->autoBackupTime, spec.backupInterval) != spec.backupInterval) {
        ARP_TIMER_PUB_RemoveTimer(&ctx->rbp->autoBackupTimer, ctx);  // one with the new period follows
    }
    spec.productType = told.U32(36);
    if (ARP_Common_IsAllQuor(spec.productType) || spec.productType == LIMITS_DESTINATIONS) {
        spec.DstSpdLmtForSpec = told.U32(8);
    }
    spec.IfLearnMaxNum = told.U32(52);
    spec.IfLimitSpec = told.U8(60);
    ARP_BIM_ResetSupportFlag(ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_Dimension(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader dimension(record, 20);
    ARP_SH_CFG_GetSlotSringName(dimension.U32(4), dimension.U32(12), ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_ArpPdtSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader word(record, 8);
    const uint32_t index = word.U32(0);
    if (index < std::size(ctx->spec->word)) {
        ctx->spec->word[index] = word.U32(4);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_ResDesc(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    constexpr uint32_t DYNAMIC_ENTRIES = 13;
    HostReader resource(record, 8);
    if (resource.U32(4) == DYNAMIC_ENTRIES) {
        ctx->spec->resourceId = resource.U32(0);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_PadsGlobalSwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ctx->pads->globalSwitch = HostReader(record, 4).U32(0);
    DropHealthDataWhenOff(ctx);
    if (!ARP_PADS_IsPadsDiagEnable(ctx)) {
        ARP_PADS_ClearPadsDiagInfo(ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_PadsAppSwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader application(record, 8);
    const ARP_PADS_SWITCH own = {.on = application.U32(4), .configured = 1};
    switch (application.U32(0)) {
    case HEALTH_RECORDS:
        ctx->pads->healthSwitch = own;
        DropHealthDataWhenOff(ctx);
        break;
    case DIAGNOSIS:
        ctx->pads->diagSwitch = own;
        break;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_PadsAppSwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    switch (HostReader(record, 8).U32(0)) {
    case HEALTH_RECORDS:
        ctx->pads->healthSwitch = {};
        DropHealthDataWhenOff(ctx);
        break;
    case DIAGNOSIS:
        ctx->pads->diagSwitch = {};
        ARP_PADS_ClearPadsDiagInfo(ctx);
        break;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_SET_ComVerifySwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!record) {
        return ARP_RESULT_FAIL;
    }
    HostReader told(record, 11);
    const bool isOurs = told.U32(0) == ARP_COMP_TYPE_VSTM && told.U32(4) == ARP_COMP_TYPE_ARP;
    if (!isOurs || !ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    const uint8_t state = told.U8(8), type = told.U8(9);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "The ComVerify State=%u, type=%x", state, type);
    ctx->spec->vstmVerifyState = state;
    if (state == 0 || ctx->spec->verifyFlag == 1) {
        SetVerifyRunning(state != 0, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_SET_GlobalVerifySwitch(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!record) {
        return ARP_RESULT_FAIL;
    }
    HostReader told(record, 12);
    const uint8_t state = static_cast<uint8_t>(told.U32(4));
    const uint32_t interval = told.U32(8);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "The GlobalVerify State=%u, interval=%x", state, interval);
    const bool isOn = state == 1;
    ctx->spec->verifyFlag = state;
    const uint32_t previous = std::exchange(ctx->spec->verifyInterval, isOn ? interval : 0);
    if (!isOn || ctx->spec->vstmVerifyState != 0) {
        SetVerifyRunning(isOn, ctx);
    }
    if (ctx->spec->verifyInterval != previous) {
        ARP_VSTM_FlushArpConsumerVerifyTimer(ctx);
    }
    return ARP_RESULT_OK;
}

#include "access/arp_bras_trace.h"

#include <iterator>
#include <new>

#include "access/arp_bras_partner.h"
#include "access/arp_bras_user.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "dum.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/text.h"
#include "frame/wire.h"

namespace {

constexpr uint32_t FREE_SECONDS = 2400;        // that unused records are kept for
constexpr uint32_t MOST_WAITING = 1000;        // records that the library may leave lying
constexpr uint32_t PACKET_MESSAGE_SIZE = 168;  // whatever its text takes
constexpr size_t TEXT_AT = 40;
constexpr size_t MOST_TEXT = PACKET_MESSAGE_SIZE - TEXT_AT;

/// An event on its way to the collector.
struct ARP_TRACE_NOTIFY {
    ARP_LINK sentLink, freeLink;
    uint32_t event;
    uint32_t pid;        // of the component
    uint32_t condition;  // from 1
    uint32_t board;
    ARP_TRACE_USER_INFO info;
};

using Sent = ARP_LIST_Each<&ARP_TRACE_NOTIFY::sentLink>;
using Free = ARP_LIST_Each<&ARP_TRACE_NOTIFY::freeLink>;

/// Steps of tracing are noted in the big black box only: there is one for every packet of every user.
void Note(const char *text, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddBB_BMode(ARP_BB_TEXT, ctx->CompCid, text, static_cast<uint32_t>(std::strlen(text) + 1), nullptr, 0,
                           ctx);
}

// ---- conditions

bool FitsVlan(uint16_t wanted, uint16_t vlan)
{
    return wanted == 0 || wanted == ARP_BRAS_ANY_VLAN || wanted == vlan;
}

bool FitsNumber(uint32_t wanted, uint32_t number)
{
    return wanted == 0 || wanted == ARP_BRAS_ANY || wanted == number;
}

bool ARP_Trace_Match(const ARP_TRACE_CONDITION &condition, const ARP_TRACE_USER_INFO &info, ARP_COMP_CB *ctx)
{
    const ARP_BRAS_TRACE_BLOCK &block = *ctx->brasTrace;
    const auto answer = [&](bool fits, const char *text) {
        Note(text, ctx);
        return fits;
    };
    Note("ARP_Trace_Match.", ctx);
    if (condition.MacAddr != info.MacAddr && (!condition.MacAddr.IsZero() || block.ucMacStrict)) {
        return answer(false, "ARP_Trace_Match_RETURN_ERROR.");
    }
    if (block.ucIpStrict ? condition.uiIPAdd != info.uiIpAddr : !FitsNumber(condition.uiIPAdd, info.uiIpAddr)) {
        return answer(false, "ARP_Trace_Match_uiIPAdd_RETURN_ERROR.");
    }
    if (!FitsVlan(condition.usCeVid, info.usCeVid)) {
        return answer(false, "ARP_Trace_Match_usCeVid_RETURN_ERROR.");
    }
    if (!FitsVlan(condition.usPeVid, info.usPeVid)) {
        return answer(false, "ARP_Trace_Match_usPeVid_RETURN_ERROR.");
    }
    if (!FitsNumber(condition.uiIfIndex, info.uiIfIndex)) {
        return answer(false, "ARP_Trace_Match_uiIfIndex_RETURN_ERROR.");
    }
    return answer(true, "ARP_Trace_Match_RETURN_OK.");
}

const ARP_TRACE_CONDITION *FindCondition(const ARP_TRACE_USER_INFO &info, ARP_COMP_CB *ctx)
{
    for (const ARP_TRACE_CONDITION *condition : ctx->brasTrace->conditions) {
        if (condition && condition->active && ARP_Trace_Match(*condition, info, ctx)) {
            return condition;
        }
    }
    return nullptr;
}

// ---- records

ARP_TRACE_NOTIFY *ARP_Trace_GetAvailableNotifyInfo(ARP_COMP_CB *ctx)
{
    ARP_BRAS_TRACE_BLOCK &block = *ctx->brasTrace;
    void *memory = ARP_LIST_First<&ARP_TRACE_NOTIFY::freeLink>(block.free);
    if (memory) {
        ARP_LIST_Remove(block.free, static_cast<ARP_TRACE_NOTIFY *>(memory)->freeLink);
    } else if (block.sent.count < MOST_WAITING) {
        memory = DumCollectDataAlloc(ctx->bras->collect, ARP_DUM_CONTROL, sizeof(ARP_TRACE_NOTIFY));
    }
    return memory ? new (memory) ARP_TRACE_NOTIFY{} : nullptr;
}

/// The library is done with a record.
void PutBack(ARP_TRACE_NOTIFY &record, ARP_BRAS_TRACE_BLOCK &block)
{
    if (record.sentLink.Linked()) {
        ARP_LIST_Remove(block.sent, record.sentLink);
        ARP_LIST_Add(block.free, record.freeLink);
    }
}

void FreeUnused(ARP_COMP_CB *ctx)
{
    ARP_LIST &unused = ctx->brasTrace->free;
    for (ARP_TRACE_NOTIFY &record : Free(unused)) {
        ARP_LIST_Remove(unused, record.freeLink);
        DumCollectDataFree(ctx->bras->collect, ARP_DUM_CONTROL, &record);
    }
}

void ARP_Trace_FreeMemTimeOutProc(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    FreeUnused(ctx);
}

// ---- messages

bool IsPacket(uint32_t event)
{
    return event == ARP_TRACE_REQUEST || event == ARP_TRACE_REPLY;
}

void ARP_BrTraceAdp_EncodeTraceInfo(const ARP_TRACE_NOTIFY &record, ARP_TextWriter &text)
{
#define UPPER_MAC "%02X%02X-%02X%02X-%02X%02X"
    const ARP_TRACE_USER_INFO &info = record.info;
    if (IsPacket(record.event)) {
        text.Add("Receive Arp %s packet:", record.event == ARP_TRACE_REQUEST ? "request" : "reply")
            .Add("Dstip %s,Dstmac " UPPER_MAC ",", ARP_IpText(info.uiDstIp).text, ARP_MAC_BYTES(info.aucDstMac))
            .Add("Sip %s,Smac " UPPER_MAC, ARP_IpText(info.uiIpAddr).text, ARP_MAC_BYTES(info.MacAddr));
    } else if (record.event == ARP_TRACE_DELETED) {
        text.Add("Delete User");
    } else {
        text.Add("Receive ada detect message, Command:%c", info.ucCommand);
    }
#undef UPPER_MAC
}

uint32_t ARP_BRAS_TraceMsgEncode(ARP_TRACE_NOTIFY &record, uint8_t *buffer, uint32_t size, uint32_t *length,
                                 ARP_COMP_CB *ctx)
{
    constexpr uint16_t CONTAINER = 8, VR = 2, PID = 6, CONDITION = 10, BOARD = 4, TEXT = 9;
    Note("ARP_BRAS_TraceMsgEncode BEGIN.", ctx);
    char text[MOST_TEXT];
    ARP_TextWriter writer(text, sizeof text);
    ARP_BrTraceAdp_EncodeTraceInfo(record, writer);
    const auto textSize = static_cast<uint16_t>(std::strlen(text) + 1);
    const uint32_t needed = IsPacket(record.event) ? PACKET_MESSAGE_SIZE : uint32_t{TEXT_AT} + textSize;
    *length = 0;
    if (size < needed) {
        return ARP_DUM_TOO_SHORT;
    }
    std::memset(buffer, 0, size);
    WireWriter out(buffer, size);
    out.U16(CONTAINER).U16(static_cast<uint16_t>(needed - 4));
    out.U16(VR).U16(4).U32(record.info.uiVrId).U16(PID).U16(4).U32(record.pid);
    out.U16(CONDITION).U16(4).U32(record.condition).U16(BOARD).U16(4).U32(record.board);
    out.U16(TEXT).U16(textSize).Bytes(text, textSize);
    *length = needed;
    Note("ARP_BRAS_TraceMsgEncode END.", ctx);
    PutBack(record, *ctx->brasTrace);
    return ARP_RESULT_OK;
}

// ---- settings

constexpr size_t FLAG_RECORD = 8, CONDITION_RECORD = 25;

uint32_t SetFlag(const uint8_t *record, ARP_COMP_CB *ctx)
{
    HostReader setting(record, FLAG_RECORD);
    ctx->brasTrace->vrid = setting.U32(0);
    ctx->brasTrace->TraceFlag = setting.U32(4);
    return ARP_RESULT_OK;
}

/// The place of a condition that a setting names, or null.
ARP_TRACE_CONDITION **FindPlace(HostReader &setting, ARP_COMP_CB *ctx)
{
    auto &conditions = ctx->brasTrace->conditions;
    const uint32_t place = setting.U32(0);
    return place >= 1 && place <= std::size(conditions) ? &conditions[place - 1] : nullptr;
}

ARP_TRACE_CONDITION ReadCondition(HostReader &setting)
{
    return {.uiObjectId = setting.U32(0),
            .uiIPAdd = setting.U32(4),
            .uiIfIndex = setting.U32(8),
            .usPeVid = setting.U16(12),
            .usCeVid = setting.U16(14),
            .ucAccessMode = setting.U8(16),
            .MacAddr = setting.Mac(17)};
}

}  // namespace

void ARP_Trace_Init(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(FREE_SECONDS, ARP_Trace_FreeMemTimeOutProc, 0, 0, ARP_TIMER_PERIODIC,
                           &ctx->brasTrace->freeTimer, ctx);
}

void ARP_Trace_DeInit(ARP_COMP_CB *ctx)
{
    ARP_BRAS_TRACE_BLOCK &block = *ctx->brasTrace;
    ARP_TIMER_PUB_RemoveTimer(&block.freeTimer, ctx);
    for (ARP_TRACE_NOTIFY &record : Sent(block.sent)) {
        PutBack(record, block);
    }
    FreeUnused(ctx);
    for (ARP_TRACE_CONDITION *&condition : block.conditions) {
        ARP_Free(condition);
    }
}

void ARP_Trace_Out(uint32_t event, const ARP_TRACE_USER_INFO &info, ARP_COMP_CB *ctx)
{
    ARP_BRAS_TRACE_BLOCK &block = *ctx->brasTrace;
    if (!block.TraceFlag) {
        Note("Trace Flag is false", ctx);
        return;
    }
    const ARP_TRACE_CONDITION *condition = FindCondition(info, ctx);
    ARP_TRACE_NOTIFY *record = condition ? ARP_Trace_GetAvailableNotifyInfo(ctx) : nullptr;
    if (!record) {
        return;
    }
    ZEL_HARD_INFO board{};
    ZEL_GetHard_Info(&board);
    record->event = event;
    record->pid = ctx->CompPid;
    record->condition = condition->uiObjectId;
    record->board = board.slot;
    record->info = info;
    ARP_LIST_Add(block.sent, record->sentLink);
    const uint32_t result = DumCollectLibDataTrigger(ctx->bras->collect, ARP_DUM_CONTROL, record);
    if (result != ARP_RESULT_OK && result != ARP_DUM_TOO_SHORT) {
        PutBack(*record, block);  // refused; one that was too long waits for more room
    }
}

void ARP_Trace_OutUser(uint32_t event, const ARP_BRAS_USER &user, uint8_t command, ARP_COMP_CB *ctx)
{
    const ARP_TRACE_USER_INFO info{.uiVrId = user.key.uiVrIndex,
                                   .uiIpAddr = user.key.uiUserIpAddr,
                                   .uiIfIndex = user.key.uiIfIndex,
                                   .usCeVid = user.key.usCeVlan,
                                   .usPeVid = user.key.usPeVlan,
                                   .MacAddr = user.MacAddr,
                                   .ucCommand = command};
    ARP_Trace_Out(event, info, ctx);
}

uint32_t ARP_BRAS_BumTraceMsgEncode(void *record, uint8_t *buffer, uint32_t size, uint32_t *length, ARP_COMP_CB *extra)
{
    return record && buffer && length && extra
               ? ARP_BRAS_TraceMsgEncode(*static_cast<ARP_TRACE_NOTIFY *>(record), buffer, size, length, extra)
               : ARP_DUM_TOO_SHORT;
}

uint32_t ARP_SH_CFG_Create_BrasTraceFlag(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetFlag(record, ctx);
}

uint32_t ARP_SH_CFG_Delete_BrasTraceFlag(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return SetFlag(record, ctx);
}

uint32_t ARP_SH_CFG_Create_BrasTrace(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader setting(record, CONDITION_RECORD);
    ARP_TRACE_CONDITION **place = FindPlace(setting, ctx);
    if (place && !*place) {
        *place = ARP_New<ARP_TRACE_CONDITION>(ARP_MEM_MAIN, ctx);
    }
    if (!place || !*place) {
        return ARP_RESULT_FAIL;
    }
    **place = ReadCondition(setting);
    (*place)->active = true;
    ctx->brasTrace->ucMacStrict = setting.U8(23);
    ctx->brasTrace->ucIpStrict = setting.U8(24);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_BrasTrace(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader setting(record, CONDITION_RECORD);
    ARP_TRACE_CONDITION **place = FindPlace(setting, ctx);
    if (place && *place) {
        **place = ReadCondition(setting);  // which no longer counts
    }
    return place ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

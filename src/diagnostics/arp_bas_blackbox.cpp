#include "diagnostics/arp_bas_blackbox.h"

#include <algorithm>
#include <cstdarg>

#include "diagnostics/packet_timing.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/memory.h"
#include "frame/text.h"

namespace {

constexpr uint32_t RECORD_CHARGE = 28;  // what a record costs beside its data
constexpr uint32_t BUDGET = 26688, BIG_BUDGET = 248448;
constexpr size_t TEXT_SIZE = 128;

uint32_t Budget(uint32_t mode)
{
    return mode == ARP_BB_DEFAULT ? BUDGET : BIG_BUDGET;
}

bool MayHaveJournal(uint32_t pid, ARP_COMP_CB *ctx)
{
    return pid == ARP_BB_TLMT_PID || pid == ctx->CompCid || ARP_Partner_GetItemByPid(pid, ctx);
}

ARP_BB_PID_NODE *ARP_MNT_BB_SearchOrCreatePidNode(uint32_t pid, ARP_COMP_CB *ctx)
{
    if (ARP_BB_PID_NODE *journal = ARP_MNT_BB_LookupPidNode(pid, ctx)) {
        return journal;
    }
    if (!MayHaveJournal(pid, ctx)) {
        return nullptr;
    }
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *journal = ARP_New<ARP_BB_PID_NODE>(ARP_MEM_MAIN, ctx);
    if (journal) {
        journal->Pid = pid;
        journal->MaxBuffSize = Budget(ctx->blackBox->BlackBoxMode);
        ARP_LIST_Add(ctx->blackBox->pids, journal->link);
    }
    return journal;
}

void FreeRecord(ARP_BB_PID_NODE *journal, ARP_BBOX_NODE *record)
{
    journal->BuffSize -= RECORD_CHARGE + record->length;
    ARP_LIST_Free<&ARP_BBOX_NODE::link>(journal->records, *record);
}

void FreeJournal(ARP_BB_PID_NODE *journal, ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_BBOX_NODE::link>(journal->records);
    ARP_LIST_Free<&ARP_BB_PID_NODE::link>(ctx->blackBox->pids, *journal);
}

void ARP_MNT_BB_FreeAll(ARP_COMP_CB *ctx)
{
    for (ARP_BB_PID_NODE &journal : ARP_LIST_Each<&ARP_BB_PID_NODE::link>(ctx->blackBox->pids)) {
        FreeJournal(&journal, ctx);
    }
}

/// Drops the oldest records until so many bytes more fit.
void ARP_MNT_BB_ReleaseBuff(ARP_BB_PID_NODE *journal, uint32_t needed)
{
    while (journal->BuffSize + needed > journal->MaxBuffSize) {
        ARP_BBOX_NODE *oldest = ARP_LIST_First<&ARP_BBOX_NODE::link>(journal->records);
        if (!oldest) {
            return;
        }
        FreeRecord(journal, oldest);
    }
}

}  // namespace

uint32_t ARP_MNT_BB_Init(ARP_COMP_CB *ctx)
{
    ctx->blackBox->BlackBoxMode = ARP_BB_DEFAULT;  // what was noted since the construction began stays
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_BB_DeInit(ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_SetMode(ARP_BB_DISABLE, ctx);
    ARP_Debug_DelInitPktRec(ctx);
    ARP_Free(ctx->dispatch->learnRate);
    return ARP_RESULT_OK;
}

uint32_t ARP_MNT_BB_AddBBoxNode(uint32_t eventId, uint32_t pid, const void *data, uint32_t length, const void *extra,
                                uint16_t extraLength, ARP_COMP_CB *ctx)
{
    if (!ARP_MNT_BB_IsOn(ctx)) {
        return 0;
    }
    ARP_BB_PID_NODE *journal = ARP_MNT_BB_SearchOrCreatePidNode(pid, ctx);
    const uint64_t whole = uint64_t{length} + extraLength;
    if (!journal || whole > UINT16_MAX || RECORD_CHARGE + whole > journal->MaxBuffSize) {
        return 0;
    }
    const uint32_t charge = RECORD_CHARGE + static_cast<uint32_t>(whole);
    ARP_MNT_BB_ReleaseBuff(journal, charge);

    // One byte more than the data, so that a text always ends.
    const ARP_MEM_HARMLESS harmless(ctx);
    void *memory = ARP_MEM_Alloc(ARP_MEM_MAIN, sizeof(ARP_BBOX_NODE) + whole + 1, ctx);
    if (!memory) {
        return 0;
    }
    auto *record = new (memory) ARP_BBOX_NODE{};
    ZEL_GMT_SystimeGet(&record->time);
    record->eventId = static_cast<uint16_t>(eventId);
    record->length = static_cast<uint16_t>(whole);
    if (length != 0) {
        record->data = reinterpret_cast<uint8_t *>(record + 1);
        std::memcpy(record->data, data, length);
        if (extraLength != 0) {
            std::memcpy(record->data + length, extra, extraLength);
        }
    }
    ARP_LIST_Add(journal->records, record->link);
    journal->BuffSize += charge;
    record->number = ++ctx->blackBox->lastNumber;
    return record->number;
}

uint32_t ARP_MNT_BB_AddBB_BMode(uint32_t eventId, uint32_t pid, const void *data, uint32_t length, const void *extra,
                                uint16_t extraLength, ARP_COMP_CB *ctx)
{
    return ctx->blackBox->BlackBoxMode == ARP_BB_BIG
               ? ARP_MNT_BB_AddBBoxNode(eventId, pid, data, length, extra, extraLength, ctx)
               : 0;
}

uint32_t ARP_MNT_BB_AddText(uint32_t pid, ARP_COMP_CB *ctx, const char *format, ...)
{
    if (!ARP_MNT_BB_IsOn(ctx)) {
        return 0;
    }
    char text[TEXT_SIZE];
    va_list arguments;
    va_start(arguments, format);
    const size_t length = std::min(ARP_FormatText(text, sizeof text, format, arguments), sizeof text - 1);
    va_end(arguments);
    return ARP_MNT_BB_AddBBoxNode(ARP_BB_TEXT, pid, text, static_cast<uint32_t>(length + 1), nullptr, 0, ctx);
}

void ARP_MNT_BB_DelBBoxNode(uint32_t pid, uint32_t record, ARP_COMP_CB *ctx)
{
    ARP_BB_PID_NODE *journal = ARP_MNT_BB_LookupPidNode(pid, ctx);
    if (!journal || record == 0) {
        return;
    }
    // Newer records of the process may have pushed it out meanwhile. What is still there stands near the end.
    for (ARP_LINK *link = journal->records.head.previous; link && link != &journal->records.head;
         link = link->previous) {
        ARP_BBOX_NODE *candidate = RecordOf<&ARP_BBOX_NODE::link>(link);
        if (candidate->number == record) {
            FreeRecord(journal, candidate);
            return;
        }
    }
}

void ARP_MNT_BB_DeletePidNode(uint32_t pid, ARP_COMP_CB *ctx)
{
    if (ARP_BB_PID_NODE *journal = ARP_MNT_BB_LookupPidNode(pid, ctx)) {
        FreeJournal(journal, ctx);
    }
}

void ARP_MNT_BB_SetMode(uint32_t mode, ARP_COMP_CB *ctx)
{
    if (mode == ARP_BB_DISABLE) {
        ARP_MNT_BB_FreeAll(ctx);
    }
    for (ARP_BB_PID_NODE &journal : ARP_LIST_Each<&ARP_BB_PID_NODE::link>(ctx->blackBox->pids)) {
        journal.MaxBuffSize = Budget(mode);  // a journal above it shrinks with its next record
    }
    ctx->blackBox->BlackBoxMode = mode;
}

ARP_BB_PID_NODE *ARP_MNT_BB_LookupPidNode(uint32_t pid, ARP_COMP_CB *ctx)
{
    for (ARP_BB_PID_NODE &journal : ARP_LIST_Each<&ARP_BB_PID_NODE::link>(ctx->blackBox->pids)) {
        if (journal.Pid == pid) {
            return &journal;
        }
    }
    return nullptr;
}

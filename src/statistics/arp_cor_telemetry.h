#pragma once

// Entries and their changes for the telemetry library, while the machine has one.

#include "context.h"
#include "frame/list.h"
#include "telemetry.h"

struct ARP_BUFF_TBL;
struct ARP_MSG_CACHE;
struct ARP_TBL_ENTRY;
struct ARP_VR_NODE;

constexpr uint32_t ARP_TLMT_CLASS = 0x08592116;  // the table of entries
constexpr uint32_t ARP_TLMT_RECORD = 348;        // bytes of an entry

/// The library that collects entries, while the machine has one.
struct ARP_TLMT_BLOCK {
    uintptr_t library;
    uintptr_t instance;  // 0 while telemetry is off
    decltype(&TELEMETRY_LIB_Init) Init;
    decltype(&TELEMETRY_LIB_Destroy) Destroy;
    decltype(&TELEMETRY_LIB_MsgProc) MsgProc;
    decltype(&TELEMETRY_LIB_TimeoutProc) TimeoutProc;
    decltype(&TELEMETRY_LIB_ReportDataEx) ReportDataEx;
    decltype(&TELEMETRY_LIB_IsTelmAppcfgiMsg) IsTelmAppcfgiMsg;
    decltype(&TELEMETRY_LIB_RegisterTaskFunc) RegisterTaskFunc;
    decltype(&TELEMETRY_LIB_RegisterSelects) RegisterSelects;
};

/// Telemetry stays off where its library is missing.
uint32_t ARP_TLMT_Init(ARP_COMP_CB *ctx);
uint32_t ARP_TLMT_DeInit(ARP_COMP_CB *ctx);
void ARP_TLMT_VrMngInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_TLMT_VrMngDeInit(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// Every few seconds: forgets the tasks that are over. Changes wait as long as somebody collects them.
void ARP_TLMT_MakeUp(ARP_COMP_CB *ctx);

/// Non-zero for a configuration message that is the telemetry library's; and hands it over.
uint32_t ARP_TLMT_IsTelmAppMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);
void ARP_TLMT_OnMsgToTelmLib(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Store changes of entries in the telemetry cache, and report what waits there within the budget of one turn.
void ARP_TLMT_FlushArpTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx);
void ARP_TLMT_FlushTblSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

/// The library's own timer fired.
void ARP_TLMT_OnTimeout(ARP_COMP_CB *ctx);

/// The record of an entry, and of a change that waits, as the library hands them on.
void ARP_TLMT_ConvertArpTblToClassData(const ARP_TBL_ENTRY *entry, uint8_t *record, ARP_COMP_CB *ctx);
void ARP_TLMT_ConvertCacheTblToClassData(const ARP_BUFF_TBL *change, uint8_t *record, ARP_COMP_CB *ctx);

/// Collect tasks, of one VR each; an incoming one with a known id changes nothing.
struct ARP_TLMT_TASK {
    ARP_LINK link;
    uint32_t taskId;
    uint32_t classId;
    bool isOver;
};

bool ARP_TLMT_FindCollectTaskByClassId(const ARP_VR_NODE *vr, uint32_t classId);

/// What the library asks for: all entries of a VR in batches, or one of them. Results are told beside each.
extern const TELEMETRY_SELECTS ARP_TLMT_SELECTS;

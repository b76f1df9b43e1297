#pragma once

// The telemetry library, which is opened at run time when the machine has one. Nobody links to it:
// decltype(&TELEMETRY_LIB_Init) gives the type of an entry. It reports records of the component's classes, by task when
// they change, and by query.

#include "zel.h"

struct TELEMETRY_PARA {
    uint32_t pid, cid, timerQueue, memHandle;
    ARP_COMP_CB *ctx;
    uint32_t timerKind;
};
struct TELEMETRY_REPORT {
    uint32_t taskId, ten;
    uint8_t zero8[12];
    uint32_t operation;  // 1 update, 3 delete
    uint8_t zero24[80];
};
struct TELEMETRY_FIELD {
    uint32_t id, length, word;
    const void *value;
};
struct TELEMETRY_CONDITION {
    uint32_t count;  // above 2 it is refused, not read
    TELEMETRY_FIELD field[2];
};
struct TELEMETRY_LINK {
    TELEMETRY_LINK *next, *previous;
};
struct TELEMETRY_RECORD {
    TELEMETRY_LINK link;
    uint32_t classId;
    void *data;
    uint32_t length;
    TELEMETRY_LINK link2;
};
struct TELEMETRY_RECORDS {  // a circular list; the component's until `freeRecords`
    TELEMETRY_LINK head;
    uint32_t count;
};
using TELEMETRY_START_TASK = uint32_t (*)(ARP_COMP_CB *ctx, uint32_t taskId, uint32_t classId, uint32_t vrId);
using TELEMETRY_STOP_TASK = uint32_t (*)(ARP_COMP_CB *ctx, uint32_t taskId, uint32_t classId);
struct TELEMETRY_SELECTS {
    void *(*startFullQuery)(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, const TELEMETRY_CONDITION *condition);
    void (*stopFullQuery)(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, void *filter);
    uint32_t (*batchQuery)(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, void *filter, uint32_t maximum,
                           TELEMETRY_RECORDS **records);
    uint32_t (*incrementQuery)(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, const TELEMETRY_CONDITION *condition,
                               TELEMETRY_RECORDS **records);
    void (*freeRecords)(ARP_COMP_CB *ctx, uint32_t vrId, uint32_t classId, TELEMETRY_RECORDS *records);
};

extern "C" {
uintptr_t TELEMETRY_LIB_Init(const TELEMETRY_PARA *parameter);  // the instance
void TELEMETRY_LIB_Destroy(uintptr_t instance);
uint32_t TELEMETRY_LIB_MsgProc(uintptr_t instance, const ZEL_MSG *message);  // calls back
void TELEMETRY_LIB_TimeoutProc(uintptr_t instance, ARP_COMP_CB *ctx);
uint32_t TELEMETRY_LIB_ReportDataEx(uintptr_t instance, uint32_t vrId, uint32_t classId, const void *data,
                                    uint32_t length, uint32_t one, const ZEL_SYSTIME *time,
                                    const TELEMETRY_REPORT *report);
uint32_t TELEMETRY_LIB_IsTelmAppcfgiMsg(uintptr_t instance, const ZEL_MSG *message);  // non-zero: the library's
uint32_t TELEMETRY_LIB_RegisterTaskFunc(uintptr_t instance, uint32_t classId, TELEMETRY_START_TASK start,
                                        TELEMETRY_STOP_TASK stop, uint32_t one);
uint32_t TELEMETRY_LIB_RegisterSelects(uintptr_t instance, uint32_t classId, const TELEMETRY_SELECTS *selects);
}

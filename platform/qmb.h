#pragma once

// The component middleware: timers and messages of the frame, management handlers, standby backup, warm restart and
// rate smoothing. Its blocks lie in the component's context, zero until their Init.

#include "cmf.h"

struct QMB_FRAME {
    uint32_t timerQueue;  // for ZEL_ReltmrMsgStart and for libraries
    void *own;
};
struct QMB_SMP {
    void *own;
};
struct QMB_SSP {
    void *own;
    uint16_t sockWait;  // while it isn't 0, no socket may be opened
};
struct QMB_HA {
    void *own;
    uint32_t (*batchEnd)(ARP_COMP_CB *ctx);  // set by the component
};
struct QMB_BIM {
    void *own;
};

// frame
uint32_t QMB_Frame_Init(QMB_FRAME *frame, uint32_t pid, uint32_t cid, uint32_t module, ARP_COMP_CB *ctx);
uint32_t QMB_Frame_SetTmrInst(QMB_FRAME *frame, const uint32_t parameter[3]);
/// Runs what the message is for: the callback of a timer, or management handlers.
void QMB_Frame_MsgProc(QMB_FRAME *frame, const ZEL_MSG *message);
void QMB_Frame_DeInit(QMB_FRAME *frame);
using QMB_TIMER_PROC = void (*)(uintptr_t argument, ARP_COMP_CB *ctx);
/// The starts give the timer's handle, or 0.
uint32_t QMB_Frame_StartOnceTmr(QMB_FRAME *frame, uint32_t milliseconds, QMB_TIMER_PROC proc, uintptr_t argument);
uint32_t QMB_Frame_StartLoopTmr(QMB_FRAME *frame, uint32_t milliseconds, QMB_TIMER_PROC proc, uintptr_t argument);
void QMB_Frame_StopTmr(QMB_FRAME *frame, uint32_t handle);

// management handlers, by class and operation; they get a record of exactly the registered length
using QMB_SMP_HANDLER = uint32_t (*)(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
using QMB_SMP_QUERY_HANDLER = uint32_t (*)(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t QMB_SMP_Init(QMB_SMP *smp, ARP_COMP_CB *ctx);
uint32_t QMB_SMP_RegCfgCallBack(QMB_SMP *smp, uint32_t classId, uint16_t operation, uint16_t recordLength,
                                QMB_SMP_HANDLER handler, ARP_COMP_CB *ctx);
uint32_t QMB_SMP_RegQryCallBack(QMB_SMP *smp, uint32_t classId, uint16_t operation, uint16_t recordLength,
                                QMB_SMP_QUERY_HANDLER handler, ARP_COMP_CB *ctx);
uint32_t QMB_SMP_RegActCallBack(QMB_SMP *smp, uint32_t classId, uint16_t operation, uint16_t recordLength,
                                QMB_SMP_HANDLER handler, ARP_COMP_CB *ctx);
/// Runs the create handlers for all that is stored, class by class in the order of registration, without a message.
void QMB_SMP_BuildRun(QMB_SMP *smp, uint32_t pid, uint32_t cid, uint32_t one);
void QMB_SMP_DeInit(QMB_SMP *smp);

// system-service adapter; standby backup, whose items are {u16 type, u16 length, value}
uint32_t QMB_SSP_Init(QMB_SSP *ssp, const uint32_t zeros[9], ARP_COMP_CB *ctx);
void QMB_SSP_DeInit(QMB_SSP *ssp);
struct QMB_HA_USER {
    ARP_COMP_CB *ctx;
};
uint32_t QMB_HA_Init(QMB_HA *ha, uint32_t number, uint32_t (*batchBackup)(ARP_COMP_CB *ctx), ARP_COMP_CB *ctx);
uint32_t QMB_HA_RegisterTlv2(QMB_HA *ha, uint32_t type, uint32_t (*compare)(const void *element, const void *value),
                             uint32_t (*restore)(QMB_HA_USER *user, const uint8_t *tlv), uint32_t zero);
void QMB_HA_DeInit(QMB_HA *ha);

// warm-restart store. A restored record has u16 lengths of key and value at 0 and 2, the key at 12, the value behind it
struct QMB_BIM_TABLE {
    char name[16];
    uint16_t keyLength, valueLength;
    uint32_t number, zero;
};
struct QMB_BIM_RECORD {
    uint16_t keyLength, valueLength;
    uint8_t key[8], value[56];
};
struct QMB_BIM_KEY {
    uint32_t keyLength;
    uint8_t key[8];
};
using QMB_BIM_RECORD_PROC = void (*)(const uint8_t *record, const char *table, ARP_COMP_CB *ctx);
using QMB_BIM_FINISH_PROC = void (*)(const char *table, ARP_COMP_CB *ctx);
using QMB_BIM_COMPATIBLE_PROC = void (*)(const char *table, uint32_t compatible, ARP_COMP_CB *ctx);
uint32_t QMB_BIM_Init(QMB_BIM *store, void (*support)(uint32_t flag, ARP_COMP_CB *ctx),
                      void (*writeable)(ARP_COMP_CB *ctx), ARP_COMP_CB *ctx);
uint32_t QMB_BIM_RegTable(QMB_BIM *store, const QMB_BIM_TABLE *table, uint32_t version, QMB_BIM_RECORD_PROC record,
                          QMB_BIM_FINISH_PROC finish, QMB_BIM_COMPATIBLE_PROC compatible);
uint32_t QMB_BIM_Update(QMB_BIM *store, const char *table, const QMB_BIM_RECORD *record);
uint32_t QMB_BIM_Delete(QMB_BIM *store, const char *table, const QMB_BIM_KEY *key);
/// Asks for all tables: after the running call come `compatible`, a `record` for each that is stored, and `finish`.
void QMB_BIM_ProcStartWork(QMB_BIM *store);
/// Asks for one table.
void QMB_BIM_Query(QMB_BIM *store, const char *table, ARP_COMP_CB *ctx, uint32_t two);
void QMB_BIM_DeInit(QMB_BIM *store);

// rate smoothing: bounded queues that release a number of requests at a time, oldest first
using QMB_SMOOTH_PROC = void (*)(const void *message, ARP_COMP_CB *ctx);
struct QMB_SMOOTH_PARA {
    uint16_t kind;
    uint8_t ten;
    uint16_t itemsPerSchedule;
    uint32_t speed, step, queueLength;
    void (*decongestion)(ARP_COMP_CB *ctx);
    void (*pause)(ARP_COMP_CB *ctx);
    void (*resume)(ARP_COMP_CB *ctx);
    ARP_COMP_CB *ctx;
};
struct QMB_SMOOTH_REQUEST {
    uint32_t key, zero1, zero2;
    const void *message;
    uint32_t length, zero3;
    QMB_SMOOTH_PROC send;
};
uint32_t Qmb_SmoothSpeed_Create(uint32_t memHandle, const QMB_SMOOTH_PARA *parameter);  // the queue, 0 refused
uint32_t Qmb_SmoothSpeed_AddRequest(uint32_t queue, const QMB_SMOOTH_REQUEST *request);
uint32_t Qmb_SmoothSpeed_GetCurReqNum(uint32_t queue);
uint32_t Qmb_SmoothSpeed_GetCurSpeed(uint32_t queue);
void Qmb_SmoothSpeed_SetProcItemPerSch(uint32_t queue, uint32_t items, uint32_t speed);
void Qmb_SmoothSpeed_TimeDivisionProc(uint32_t queue);  // releases
void Qmb_SmoothSpeed_Destroy(uint32_t queue);           // drops waiting requests

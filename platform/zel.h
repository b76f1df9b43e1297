#pragma once

#include <cstddef>
#include <cstdint>

#define ZEL_HERE const char *file = __builtin_FILE(), uint32_t line = __builtin_LINE()  // callers may leave it out

struct ARP_COMP_CB;       // the component's context: kept and handed back, never looked into
using ZEL_MSG = uint8_t;  // a message is the address of its first byte

struct ZEL_SYSTIME {  // 12 bytes
    uint16_t year;
    uint8_t month, day, hour, minute, second, spare;
    uint32_t millisecond;
};
struct ZEL_HARD_INFO {
    uint32_t chassis, slot;
};  // the second word is the "board information word"
struct ZEL_PIPE_TOKEN {
    uint32_t word[3];
};  // 5000, 0, 3

extern const uint8_t g_aucZelMemPt[4];  // partitions: [0] the usual one, [2] receive buffers

// memory
void *ZEL_CompLocalCreate(uint32_t cid, size_t size);
uint32_t ZEL_HandleInitialize(uint32_t cid, uint32_t id, uint32_t *handle);  // id 0x08590000 + 1 to 22
uint32_t ZEL_HandleInitialize_Ex(uint32_t cid, uint32_t id, uint32_t zero, uint32_t two, uint32_t *handle);
void ZEL_HandleFinalize(uint32_t handle);
void *ZEL_Malloc_F(uint32_t handle, uint8_t partition, size_t size, ZEL_HERE);
void *ZEL_SimpleAlloc_F(uint32_t handle, size_t size, ZEL_HERE);
void ZEL_Free_F(void *memory, ZEL_HERE);

// messages
constexpr uint32_t ZEL_SEND_USUAL = 6, ZEL_SEND_ROUTE_ACK = 3, ZEL_SEND_OVERLOAD_ACK = 16;
ZEL_MSG *ZEL_MsgAlloc_F(uint32_t pid, uint32_t length, ZEL_HERE);
ZEL_MSG *ZEL_MsgFlowCtrlAlloc_F(uint32_t pid, uint32_t destination, uint32_t length, ZEL_HERE);
uint32_t ZEL_SEND_MSG(uint32_t destination, uint32_t kind, uint32_t receiveId, ZEL_MSG *message, uint32_t length);

// relative timers; they come back as timer messages (dms.h)
uint32_t ZEL_ReltmrMsgStart(uint32_t *handle, uint32_t queue, uint32_t milliseconds, uint32_t kind,
                            uint32_t *sameHandle, uint32_t word, uint32_t periodic);  // periodic 1; one-shot 0
void ZEL_ReltmrStop(uint32_t handle);

// jobs
using ZEL_JOB_SEND = uint32_t (*)(ARP_COMP_CB *ctx);  // 0 sent, 15 not
using ZEL_JOB_PROC = uint32_t (*)(uint32_t type, uintptr_t argument, ARP_COMP_CB *ctx, uint32_t *result);
uint32_t ZEL_JOB_Init2(uint32_t memHandle, uint8_t partition, uint32_t one, ZEL_JOB_SEND send, ARP_COMP_CB *ctx,
                       uint32_t allOnes, ZEL_JOB_PROC process, uintptr_t *library);
uint32_t ZEL_JOB_RegisterType(uintptr_t library, uint32_t type, uint32_t attribute);  // attribute 7
uint32_t ZEL_JOB_Create(uintptr_t library, const char *name, uint32_t type, uintptr_t argument, uint32_t *job);
void ZEL_JOB_Delete(uintptr_t library, uint32_t job);
void ZEL_JOB_Scheduler(uintptr_t library, uint32_t word = 0);
void ZEL_JOB_TriggerSchedule(uintptr_t library);
void ZEL_JOB_Terminate(uintptr_t library);
uint32_t ZEL_JOB_IsCfgMsg(const ZEL_MSG *message);  // non-zero: a configuration job message; the layer makes none
void ZEL_JOB_ProcCfgMsg(const ZEL_MSG *message, uint32_t sender, uintptr_t library);

// pipes
uint32_t ZEL_PipeOpen(uint32_t pid, uint32_t partnerPid, uint32_t cid);  // pipe id, 0xFFFFFFFF refused
void ZEL_PipeOpenRsp(uint32_t pipe, uint32_t accept);                    // 1 accepted, 0 not
void ZEL_PipeTokenSet(uint32_t pipe, const ZEL_PIPE_TOKEN *token, uint32_t three);
void ZEL_PipeCloseRsp(uint32_t pipe);
void ZEL_PipeCloseLocal(uint32_t pipe);
uint32_t ZEL_PipeLowPrioSchAreaSchNumUpdate(uint32_t cid, uint32_t area, uint32_t number);  // 1, 100

// surroundings
constexpr uint32_t ZEL_ENV_LOCATION = 0, ZEL_ENV_DATABASE = 2, ZEL_ENV_PORT_GROUP = 3, ZEL_ENV_LR = 5;
uint32_t ZEL_GetEnvValue(uint32_t number, uint32_t *value);
void ZEL_GetHard_Info(ZEL_HARD_INFO *info);
uint32_t ZEL_CpupUseRateGet();  // percent
void ZEL_GMT_SystimeGet(ZEL_SYSTIME *time);
void ZEL_SystimeGet(ZEL_SYSTIME *time);  // local time
uint32_t ZEL_GetSystemTime();            // seconds
uint64_t ZEL_GetUptimeMillSec();
uint32_t ZEL_MaintainLog(uint32_t cid, uint32_t logId, const char *signature, ...);  // "%s", text
void ZEL_Assert(const char *file, uint32_t line, bool condition);  // false: recorded, execution goes on

/*
 * Declares the calls of the metric library and the structures it shares with a component.
 * PM_InitLib takes a PM_PARA with the callbacks for samples and returns the handle that later
 * calls need. Counters go another way: the component registers a PM_METRY_CLASS, adds objects and
 * then their attributes, and its data callback fills an array of PM_METRY_VALUE.
 */
#pragma once

// Performance metrics: the library asks the component for samples, and for the counters of classes that it registered.

#include "cmf.h"

struct PM_KEY {
    uint32_t fifteen, feNodeId;  // of a forwarding-engine node
};
using PM_COLLECT = uint32_t (*)(void *collection, ARP_COMP_CB *ctx);
/// Both give 0 with a sample, and 1 when there is none.
using PM_COLLECT_FIRST = uint32_t (*)(void *collection, PM_KEY *key, void **result, ARP_COMP_CB *ctx);
using PM_COLLECT_NEXT = uint32_t (*)(void *collection, const PM_KEY *current, PM_KEY *key, void **result,
                                     ARP_COMP_CB *ctx);
// A collection calls startCollect, collect, collectFirst, then collectNext until one of the last
// two gives nonzero, and stopCollect at the end. Each gets ctx back.
struct PM_PARA {
    uint32_t pid, cid, timerQueue, memHandle, timerKind;
    ARP_COMP_CB *ctx;
    PM_COLLECT startCollect, stopCollect, collect;
    PM_COLLECT_FIRST collectFirst;
    PM_COLLECT_NEXT collectNext;
    uint32_t classCount;
    const uint32_t *classes;
    uint32_t zero[4];
};
// Takes 256 bytes. The text is bounded by its length, not by a terminating zero.
struct PM_METRY_NAME {
    uint16_t type, length;  // type 2: a text
    char name[252];
};
struct PM_METRY_ATTRIBUTE {
    uint32_t kind, id;
    uint8_t zero[248];
};
// Passed as an array, so its size of 20 bytes decides where the next value lies.
struct PM_METRY_VALUE {
    uint8_t flag, validity, spare[2];
    uint32_t value;
    uint8_t rest[12];
};
using PM_METRY_DATA = uint32_t (*)(uint32_t vrId, uint32_t classId, const PM_METRY_NAME *object,
                                   uint32_t firstAttribute, PM_METRY_VALUE *values, uint32_t count, ARP_COMP_CB *ctx);
struct PM_METRY_CLASS {
    uint32_t classId;
    char name[32];
    uint32_t word[6];
    // staticData answers for the nameless object and gets a null name; dynamicData answers for
    // named objects.
    PM_METRY_DATA staticData, dynamicData;
};

// Gives 0 on failure, which the calls that look up the library treat like a closed one.
uintptr_t PM_InitLib(const PM_PARA *parameter);
void PM_DestroyLib(uintptr_t library);
void PM_RestorePmlibData(uintptr_t library);
void PM_HAStateNotify(uint32_t role, uintptr_t library);
/// Whether a 20-byte timer record is the library's.
uint32_t PM_IsPmLibTimerMsg(const uint8_t *record, uintptr_t library);
/// Runs the collection that the timer is for.
void PM_RecvTimerMsg(const uint8_t *record, uintptr_t library);
// `collection` must be the pointer that the collecting callback was given.
void *PM_CreateSampleDataAndIdKeyTlv(void *collection, uint32_t zero, const void *sample, uint32_t sampleLength,
                                     const void *types, uint32_t typesLength, const void *key, uint32_t keyLength);
uint32_t PM_IsPmClass(uint32_t classId);
uint32_t PM_ParsePmAtomBlock(const CMF_ATOM *atom, uintptr_t library);
uint32_t PM_ParsePmAtomBlockAction(const CMF_ATOM *atom, uintptr_t library, uint32_t one);
void PM_ParsePmAtomBlockQuery(const CMF_ATOM *atom, uintptr_t library, const ZEL_MSG *message, ZEL_MSG *response);

uint32_t PM_METRY_GetSupportFlag(uintptr_t library);  // bit 0: the device keeps counters
uint32_t PM_METRY_RegisterClassFunc(const PM_METRY_CLASS *record, uintptr_t library);
void PM_METRY_UnRegisterClassFunc(uint32_t classId, uintptr_t library);
uint32_t PM_METRY_AddObjectFunc(uint32_t zero, uint32_t classId, uint32_t objectId, uintptr_t library);
uint32_t PM_METRY_AddAttributeFunc(uint32_t zero, uint32_t classId, uint32_t objectId, uint32_t attributeId,
                                   uintptr_t library);
// The class must be registered first. Adding a known object again succeeds.
uint32_t PM_METRY_AddObjectFuncEx(uint32_t zero, uint32_t classId, const PM_METRY_NAME *object, uintptr_t library);
uint32_t PM_METRY_AddAttributeFuncEx(uint32_t zero, uint32_t classId, const PM_METRY_NAME *object,
                                     const PM_METRY_ATTRIBUTE *attribute, uintptr_t library);
uint32_t PM_METRY_DeleteObjectFuncEx(uint32_t zero, uint32_t classId, const PM_METRY_NAME *object, uintptr_t library);

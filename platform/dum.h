#pragma once

// Three libraries that carry typed records between the component and access-user managers. The component tells for
// every type how a record becomes bytes and back. Records live in the libraries' memory.

#include "zel.h"

struct DUM_DATA_SENDER {
    uint32_t word, cid;
};
struct DUM_CTRL_SENDER {
    uint32_t cid, word;
};
/// Encoders give 0 (with length 0: nothing to send) or 3 when the buffer is too small. `extra` is the context.
using DUM_ENCODE = uint32_t (*)(void *record, uint8_t *buffer, uint32_t size, uint32_t *length, ARP_COMP_CB *extra);
using DUM_CTRL_ENCODE = uint32_t (*)(ARP_COMP_CB *ctx, void *block, uint8_t *buffer, uint32_t size, uint32_t *length,
                                     ARP_COMP_CB *extra);
using DUM_DECODE = uint32_t (*)(const uint8_t *tlv, uint32_t length, void *ignored, ARP_COMP_CB *ctx,
                                const DUM_DATA_SENDER *sender);
using DUM_CTRL_DECODE = void (*)(ARP_COMP_CB *ctx, uint32_t dataType, const uint8_t *tlv, const void *notNull,
                                 const DUM_CTRL_SENDER *sender);
struct DUM_DATA_ROW {
    uint32_t dataType, componentType;
    DUM_ENCODE encode;
    void *zero;
    DUM_DECODE decode1, decode2;  // the second is never called
};
struct DUM_CTRL_ROW {
    uint32_t dataType;
    DUM_CTRL_DECODE decode;
};
struct BDATA_PARA {
    uint32_t module, pid, cid, argument, timerQueue;
    ARP_COMP_CB *ctx;
    void (*load)();
    uint32_t zero;
    const char *name;
};

// handles; 0 refused
uintptr_t BdataLibInit(const BDATA_PARA *parameter);
uintptr_t DumJoinLibInit(const DUM_CTRL_ROW *rows, uint32_t count, uintptr_t bigData);
uintptr_t DumCollectLibInit(const uint32_t *dataTypes, uint32_t dataTypeCount, const uint32_t *componentTypes,
                            uint32_t componentTypeCount, const DUM_DATA_ROW *rows, uint32_t rowCount,
                            const DUM_CTRL_ROW *ctrlRows, uint32_t ctrlRowCount, ARP_COMP_CB *ctx);
void *DumCollectDataAlloc(uintptr_t collect, uint32_t dataType, size_t size);
void DumCollectDataFree(uintptr_t collect, uint32_t dataType, void *record);

// These three call the encoder at once.
uint32_t DumCollectLibDataTrigger(uintptr_t collect, uint32_t dataType,
                                  void *record);  // to the component type of the row
uint32_t DumCollectLibDataTriggerByPid(uintptr_t collect, uint32_t dataType, uint32_t cid, void *record, uint32_t two);
uint32_t DumCollectLibTrySend(uintptr_t collect, uint32_t cid, uint32_t dataType, DUM_CTRL_ENCODE encode, uint32_t zero,
                              void *block);
void DumMsgSetAck(uintptr_t bigData, const uint8_t *tlv, uint32_t length);
void BdataLibDeInit(uintptr_t bigData);
void DumJoinLibDeInit(uintptr_t join);
void DumCollectLibDeInit(uintptr_t collect);

#pragma once

// Messages to and from the interface manager. All are big-endian and begin with a head of 20 bytes:
//
//      0 u16 length in bytes        4 u32 transaction, or collect sequence     12 u8 operation
//      2 u8  0x80 in an answer      8 u32 number of the message                13 u8 progress: 1 first, 2 further,
//      3 u8  type                                                                    3 last, 4 only one
//
// Behind it, with keys and items as {u16 type, u16 length, value}:
//
//     13 register           4 zero bytes
//      6 subscribe          u16 number of attributes, u16 number of keys, attributes {u16 id, u16 0}, keys
//      7 unsubscribe        the same, also as the answer
//      1 service answer     u16 attribute, two u8 flags, keys
//      4 data answer        u16 number of blocks, u8 items in each (1), u8 result, blocks {u32 interface index, item}
//      3 change of service  the same, also as the answer
//     10 real-time update   records {key, u32 interface index, item}, also as the answer
//
// Type and length of what a builder gets are in host order, values in network order.

#include "zel.h"

struct IFM_ATTRIBUTE {
    uint16_t id, zero;
};
struct IFM_KEY {
    uint16_t keyType, keyLength;
    uint8_t value[8];
    uint16_t givenType;
    uint8_t zero[6];
};
struct IFM_ITEM {
    uint16_t type, length;
    uint8_t value[8];
};

// the component as subscriber. `length` is the length of the whole message, which has room for all that is to come
void IFM_BuildRegisterMsg(const uint32_t zeros[4], uint32_t six, ZEL_MSG *message, uint32_t length);
void IFM_BuildSubscribeMsgHead(const uint32_t zeros[4], const IFM_ATTRIBUTE *attributes, uint32_t count,
                               ZEL_MSG *message, uint32_t length);
void IFM_BuildUnsubscribeMsgHead(const uint32_t zeros[4], const IFM_ATTRIBUTE *attributes, uint32_t count,
                                 ZEL_MSG *message, uint32_t length);
void IFM_BuildSubscribeMsgBody(const IFM_KEY *key, ZEL_MSG *message, uint32_t length, uint32_t zero);
void IFM_BuildUnsubscribeMsgBody(const IFM_KEY *key, ZEL_MSG *message, uint32_t length, uint32_t zero);

struct IFM_UNSUBSCRIBED {  // good until the next call
    uint32_t attributeCount;
    const IFM_ATTRIBUTE *attributes;
    uint32_t keyCount;
    const IFM_ITEM *keys;  // values in network order
};
uint32_t IFM_ParseUnsubscribeMsg(const ZEL_MSG *message, IFM_UNSUBSCRIBED *result);  // refuses a message that is cut

// the component as producer. Bodies give 0 when added, and 1 when the message is full and was left as it is
void IFM_BuildAddServiceMsgHead(ZEL_MSG *message, uint32_t collectSequence, uint32_t messageSequence,
                                uint16_t attribute, uint8_t flag1, uint8_t flag2);
void IFM_BuildAddDataMsgHead(ZEL_MSG *message, uint32_t collectSequence, uint32_t messageSequence);
void IFM_BuildChangeServiceMsgHead(ZEL_MSG *message, uint32_t transaction, uint32_t messageSequence,
                                   uint32_t operation);
void IFM_BuildRealUpdateMsgHead(ZEL_MSG *message, uint32_t transaction, uint32_t messageSequence);
uint32_t IFM_BuildAddServiceMsgBody(ZEL_MSG *message, const IFM_ITEM *key);
uint32_t IFM_BuildAddDataMsgBody(ZEL_MSG *message, uint32_t ifIndex, const IFM_ITEM *item);
uint32_t IFM_BuildChangeServiceMsgBody(ZEL_MSG *message, uint32_t ifIndex, const IFM_ITEM *item);
uint32_t IFM_BuildRealUpdateMsgBody(ZEL_MSG *message, const IFM_ITEM *key, uint32_t ifIndex, const IFM_ITEM *item);
void IFM_BuildProgress(ZEL_MSG *message, uint8_t mark);

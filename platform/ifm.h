#pragma once

#include "zel.h"

struct IFM_ATTRIBUTE { uint16_t id, zero; };
struct IFM_KEY { uint16_t keyType, keyLength; uint8_t value[8]; uint16_t givenType; uint8_t zero[6]; };  // 20 bytes
struct IFM_ITEM { uint16_t type, length; uint8_t value[8]; };  // a key TLV or an attribute item
struct IFM_UNSUBSCRIBED {  // good until the next call
    uint32_t attributeCount; const IFM_ATTRIBUTE *attributes;
    uint32_t keyCount; const IFM_ITEM *keys;  // values in network order
};

void IFM_BuildRegisterMsg(const uint32_t zeros[4], uint32_t six, ZEL_MSG *message, uint32_t length);
void IFM_BuildSubscribeMsgHead(const uint32_t zeros[4], const IFM_ATTRIBUTE *attributes, uint32_t count, ZEL_MSG *message, uint32_t length);
void IFM_BuildUnsubscribeMsgHead(const uint32_t zeros[4], const IFM_ATTRIBUTE *attributes, uint32_t count, ZEL_MSG *message, uint32_t length);
void IFM_BuildSubscribeMsgBody(const IFM_KEY *key, ZEL_MSG *message, uint32_t length, uint32_t zero);
void IFM_BuildUnsubscribeMsgBody(const IFM_KEY *key, ZEL_MSG *message, uint32_t length, uint32_t zero);
uint32_t IFM_ParseUnsubscribeMsg(const ZEL_MSG *message, IFM_UNSUBSCRIBED *result);  // refuses lists that pass the message's end

// the component as producer. Body builders: 0 added, 1 message full and unchanged
void IFM_BuildAddServiceMsgHead(ZEL_MSG *message, uint32_t collectSequence, uint32_t messageSequence, uint16_t attribute, uint8_t flag1, uint8_t flag2);
void IFM_BuildAddDataMsgHead(ZEL_MSG *message, uint32_t collectSequence, uint32_t messageSequence);
void IFM_BuildChangeServiceMsgHead(ZEL_MSG *message, uint32_t transaction, uint32_t messageSequence, uint32_t operation);
void IFM_BuildRealUpdateMsgHead(ZEL_MSG *message, uint32_t transaction, uint32_t messageSequence);
uint32_t IFM_BuildAddServiceMsgBody(ZEL_MSG *message, const IFM_ITEM *key);
uint32_t IFM_BuildAddDataMsgBody(ZEL_MSG *message, uint32_t ifIndex, const IFM_ITEM *item);
uint32_t IFM_BuildChangeServiceMsgBody(ZEL_MSG *message, uint32_t ifIndex, const IFM_ITEM *item);
uint32_t IFM_BuildRealUpdateMsgBody(ZEL_MSG *message, const IFM_ITEM *key, uint32_t ifIndex, const IFM_ITEM *item);
void IFM_BuildProgress(ZEL_MSG *message, uint8_t mark);  // 1 to 4

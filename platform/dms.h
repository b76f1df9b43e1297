#pragma once

#include "zel.h"

uint32_t DMS_MsgLenGet(const ZEL_MSG *message);  // bytes delivered, or allocated
uint32_t DMS_MsgSendCidGet(const ZEL_MSG *message);
uint32_t DMS_MsgRecvCidGet(const ZEL_MSG *message);
void DMS_MsgRecvCidSet(ZEL_MSG *message, uint32_t cid);  // ZEL_SEND_MSG's destination counts
uint16_t DMS_MsgRecvIidGet(const ZEL_MSG *message);
uint8_t DMS_ZEL_MSG_GET_INTF(const ZEL_MSG *message);
uint8_t DMS_ZEL_MSG_GET_SUB_INTF(const ZEL_MSG *message);
void DMS_ZEL_MSG_SET_INTF(ZEL_MSG *message, uint8_t code);
void DMS_ZEL_MSG_SET_SUB_INTF(ZEL_MSG *message, uint8_t code);
ZEL_MSG *DMS_MsgAllocWithCategory(uint32_t pid, uint32_t length, uint32_t category);  // 8 bytes, category 1
void DMS_MsgFree(ZEL_MSG *message);                                                   // allocated, never sent

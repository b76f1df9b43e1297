#pragma once

#include "zel.h"

struct HAF_LIST_HEAD { uint16_t kind, zero; };  // 2, 0
struct HAF_PARTNER { uint32_t pid, status, reason; uint8_t rest[16]; };  // status 0 available, 1 gone; reason 4: no restart
uint32_t HAF_GetHaRole(const ZEL_MSG *message, uint16_t *role);  // 0 primary, 1 standby
uint32_t HAF_GetBackupCompCid(const ZEL_MSG *message, uint32_t *cid);
uint32_t HAF_GetPartnerInfo(const ZEL_MSG *message, HAF_PARTNER *partner);
uint32_t HAF_Subscribe(uint32_t cid, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids);
uint32_t HAF_UnSubscribe(uint32_t cid, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids);
uint32_t HAF_SendBackupReady(uint32_t cid);

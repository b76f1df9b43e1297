#pragma once

// High availability: the role of a component, its standby, and the status of its partners. The getters read the role
// message that is being handled. After each subscription comes the present status of every partner, then each change.

#include "zel.h"

struct HAF_LIST_HEAD {
    uint16_t kind, zero;  // kind 2: partners
};
struct HAF_PARTNER {
    uint32_t pid;
    uint32_t status;  // 0 available, 1 gone
    uint32_t reason;  // 4: it won't start again
    uint8_t rest[16];
};
uint32_t HAF_GetHaRole(const ZEL_MSG *message, uint16_t *role);  // 0 primary, 1 standby
uint32_t HAF_GetBackupCompCid(const ZEL_MSG *message, uint32_t *cid);
uint32_t HAF_GetPartnerInfo(const ZEL_MSG *message, HAF_PARTNER *partner);
uint32_t HAF_Subscribe(uint32_t cid, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids);
uint32_t HAF_UnSubscribe(uint32_t cid, const HAF_LIST_HEAD *head, uint32_t count, const uint32_t *pids);
uint32_t HAF_SendBackupReady(uint32_t cid);

#pragma once

// The access-user managers and the libraries that carry their data. What they tell goes to the records of users,
// interfaces and groups.

#include "dux.h"
#include "frame/list.h"

struct ARP_BRAS_IF_GROUP;
struct ARP_BRAS_USER;
struct ARP_BRAS_USER_IF;

/// Types of data that the libraries carry: users; control messages and traces.
constexpr uint32_t ARP_DUM_USER = 1, ARP_DUM_CONTROL = 18;

/// An encoder's answer to a small buffer, or to none.
constexpr uint32_t ARP_DUM_TOO_SHORT = 3;

/// How far an access-user manager has told us its records.
enum ARP_BRAS_BUM_STATE : uint32_t {
    ARP_BUM_DOWN = 0,
    ARP_BUM_REQUESTED = 1,  // asked to tell all anew
    ARP_BUM_SMOOTHING = 2,
    ARP_BUM_SYNCHRONISED = 3,
};

/// An access-user manager, and the records that it told last.
struct ARP_BRAS_BUM_CB {
    ARP_LINK link;
    uint32_t uiCompType;
    uint32_t uiPid;    // its component id
    uint32_t uiState;  // ARP_BRAS_BUM_STATE
    uint32_t uiVerNo;  // how often it began to tell all anew
    ARP_LIST userIfs, groups, users;
};

struct ARP_BRAS_BLOCK {
    uintptr_t bigData, join, collect;  // the libraries that carry the records
    ARP_LIST bums;
    DUX_RBT_TREE userIfs, groups, users;
    struct {
        ARP_BRAS_USER_IF *userIf;
        ARP_BRAS_IF_GROUP *group;  // null when the user has none
        ARP_BRAS_USER *user;
    } current;          // whose packet or probe is being handled
    uint32_t stat[74];  // events, from the first debug code on
};

/// What the platform calls on a device with access users: the libraries first, then the service; the other way round at
/// the end, before the component is destroyed. 0, or 0xFFFFFFFF after a refusal: then release what was built.
extern "C" {
[[gnu::visibility("default")]] uint32_t ARP_BDATA_Init(ARP_COMP_CB *ctx);
[[gnu::visibility("default")]] void ARP_BDATA_DeInit(ARP_COMP_CB *ctx);
[[gnu::visibility("default")]] uint32_t ARP_BRAS_Init(ARP_COMP_CB *ctx);
[[gnu::visibility("default")]] void ARP_BRAS_DeInit(ARP_COMP_CB *ctx);

/// A manager is deployed, or is no more: then its records go.
[[gnu::visibility("default")]] void ARP_BRAS_DeployBumCreate(uint32_t compType, uint32_t cid, ARP_COMP_CB *ctx);
[[gnu::visibility("default")]] void ARP_BRAS_DeployBumDelete(uint32_t compType, uint32_t cid, ARP_COMP_CB *ctx);

/// It came, and is asked for its records; it went, and they stay.
[[gnu::visibility("default")]] void ARP_BRAS_BumStatusUp(uint32_t compType, uint32_t cid, ARP_COMP_CB *ctx);
[[gnu::visibility("default")]] void ARP_BRAS_BumStatusDown(uint32_t compType, uint32_t cid, ARP_COMP_CB *ctx);

/// It did not answer in time, and is asked again.
[[gnu::visibility("default")]] void ARP_BRAS_BumSmoothTimeOut(ARP_BRAS_BUM_CB *bum, uintptr_t, ARP_COMP_CB *ctx);
}

ARP_BRAS_BUM_CB *ARP_BRAS_GetBumCB(uint32_t cid, ARP_COMP_CB *ctx);

/// The manager, when it may tell records now.
ARP_BRAS_BUM_CB *ARP_BRAS_GetTellingBum(uint32_t cid, ARP_COMP_CB *ctx);

/// Takes a record from its manager: ARP_BRAS_Disown<&ARP_BRAS_BUM_CB::users>(user, ctx).
template <ARP_LIST ARP_BRAS_BUM_CB::*List, class Record>
void ARP_BRAS_Disown(Record &record, ARP_COMP_CB *ctx)
{
    if (ARP_BRAS_BUM_CB *owner = ARP_BRAS_GetBumCB(record.uiOwnerId, ctx)) {
        ARP_LIST_Remove(owner->*List, record.ownerLink);
    }
}

/// Gives a record to the manager that has just told it.
template <ARP_LIST ARP_BRAS_BUM_CB::*List, class Record>
void ARP_BRAS_Own(Record &record, ARP_BRAS_BUM_CB &bum, ARP_COMP_CB *ctx)
{
    if (!record.ownerLink.Linked() || record.uiOwnerId != bum.uiPid) {
        ARP_BRAS_Disown<List>(record, ctx);
        ARP_LIST_Add(bum.*List, record.ownerLink);
    }
    record.uiOwnerId = bum.uiPid;
    record.uiVerNo = bum.uiVerNo;
}

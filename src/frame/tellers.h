#pragma once

// Records that several partners may tell, each for itself: a record lives as long as one of them stands by it.

#include "frame/list.h"
#include "frame/types.h"

struct ARP_PARTNER_ITEM;

/// One who tells a record, with the version of the push that did so last.
struct ARP_TELLER {
    ARP_LINK link;
    uint32_t pid, version;
};

/// The partner tells the record. False without memory for that.
[[nodiscard]] bool ARP_TELLER_Add(ARP_LIST &tellers, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

// Each of these is true when nobody tells the record any more.

/// The partner has gone for good.
bool ARP_TELLER_Forget(ARP_LIST &tellers, uint32_t pid);
/// The partner deletes the record. Those that are gone can't do so.
bool ARP_TELLER_Delete(ARP_LIST &tellers, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);
/// The partner has told all it knows.
bool ARP_TELLER_Age(ARP_LIST &tellers, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx);

#pragma once

// What user management tells of a user, read from the items of its messages.

#include "frame/types.h"
#include "frame/wire.h"

/// What user management tells of a user, as its items carry it. Each `Read` takes the item's value and answers false
/// when that is too short.
struct ARP_EUM_USER_ITEM {
    uint32_t vrId;
    ARP_MAC mac;
    uint16_t kind;  // ARP_EUM_USER_KIND
    uint32_t ifIndex;
    uint16_t peVid, ceVid, mappedVid;
    uint32_t ipAddr;
    uint32_t gateways[16];  // 0: none

    bool Read(WireReader value);
};

enum ARP_EUM_USER_KIND : uint16_t {
    ARP_EUM_USER_STATIC = 0,
    ARP_EUM_USER_DYNAMIC = 1,
    ARP_EUM_USER_RELAY = 2,
};

struct ARP_EUM_DEL_USER_ITEM {
    uint32_t vrId;
    uint32_t ipAddr;
    ARP_MAC mac;
    uint16_t kind;
    uint32_t ifIndex;
    uint16_t peVid, ceVid, mappedVid;

    bool Read(WireReader value);
};

/// A user of the accounting service.
struct ARP_EUM_ACC_USER_ITEM {
    uint32_t vrId;
    uint32_t vrfId;
    uint32_t ipAddr;
    ARP_MAC mac;
    uint16_t kind;
    uint32_t ifIndex;
    uint16_t vlanId;
    uint8_t networkRole;
    uint32_t flowId;

    bool Read(WireReader value);
};

/// A user of a bridge domain; one that is deleted comes without the rest.
struct ARP_EUM_BD_USER_ITEM {
    uint32_t vrId;
    ARP_MAC mac;
    uint16_t word;
    uint32_t bdId;
    uint32_t ifIndex;
    uint32_t ipAddr;

    bool Read(WireReader value);
};

/// The tunnel that a user of a bridge domain sits behind.
struct ARP_EUM_BD_TUNNEL {
    uint32_t vni;
    uint32_t srcIp, dstIp;

    /// Looks for it in the value of a user's item.
    bool Read(WireReader value);
};

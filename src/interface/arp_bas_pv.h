#pragma once

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_VLAN_NODE;

enum ARP_PV_STATE : uint8_t {
    ARP_PV_OFF = 0,
    ARP_PV_DOWN = 1,
    ARP_PV_FORWARDING = 2,
};

struct ARP_PV_KEY {
    uint32_t ifIndex;  // of the port
    uint16_t vlanId;
};

/// A port's membership in a VLAN.
struct ARP_PV {
    DUX_RBT_NODE node;  // the port's memberships, by VLAN
    ARP_PV_KEY key;
    uint8_t state;     // ARP_PV_STATE
    uint8_t servType;  // 0x8: trusted for DHCP snooping
    uint16_t staticCount;
    uint32_t dynamicCount, backupCount;
    ARP_LIST entries;    // ARP_TBL_ENTRY: static ones first
    ARP_LIST suppHosts;  // ARP_BSUPP_NODE
    ARP_LINK vlanLink;   // the VLAN's memberships, by port
};

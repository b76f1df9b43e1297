#pragma once

// Users behind a DHCP relay: where to ask for an address that traffic misses.

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"
#include "frame/wheels.h"
#include "security/arp_bas_user.h"

struct ARP_EUM_DEL_USER_ITEM;
struct ARP_EUM_USER_ITEM;

/// A user behind a DHCP relay on a sub-interface.
struct ARP_USER_RELAY_USR {
    DUX_RBT_NODE node;
    ARP_LINK lruLink;
    ARP_USER_IP_KEY key;
    uint32_t ifIndex;
    uint16_t peVid, ceVid;
    uint16_t missPeVid, missCeVid;  // as the last miss told them
    uint8_t missType;
    uint32_t expireTime;
    ARP_TWL_TIMER ageTimer, sendTimer;
};

/// Keeps a relay user for another hour, the least recently told one giving way to it. And forgets one.
void ARP_USER_AddOrRenewRelayUsr(const ARP_EUM_USER_ITEM *item, uint32_t version, ARP_COMP_CB *ctx);
void ARP_USER_DelRelayUsr(const ARP_EUM_DEL_USER_ITEM *item, ARP_COMP_CB *ctx);

/// The relay user with this address, or null.
ARP_USER_RELAY_USR *ARP_USER_FindRelayUsr(uint32_t vrId, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Forgets the relay user with this address, if there is one.
void ARP_USER_DelRelayUsrByKey(uint32_t vrId, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Timer: asks for a relay user's address unless it is resolved by now.
void ARP_USER_RelaySendPktTimeout(uintptr_t user, uintptr_t unused, ARP_COMP_CB *ctx);

/// Forgets all, when the component ends.
void ARP_USER_FreeRelayUsers(ARP_COMP_CB *ctx);

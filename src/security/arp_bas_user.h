#pragma once

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;

/// Where a user sits: port, MAC and VLANs; the port 0 and the MAC of all ones bind nothing.
struct ARP_USER_BINDING {
    uint32_t portIfIndex;
    ARP_MAC mac;
    uint16_t peVid, ceVid, mappedVid;
};

/// A user that DHCP or the user manager told us of in a VLAN.
struct ARP_USER_DYN_L2_USR {
    DUX_RBT_NODE node;  // the VLAN's users, by address
    uint32_t vrId;
    uint16_t vlanId;
    uint8_t userType;  // 0 from the user manager, 1 from a static user
    uint8_t networkRole;
    uint32_t ipAddr;
    uint32_t version;
    uint32_t flowId;  // all ones: none
    ARP_USER_BINDING inner;  // as the user manager told it
    ARP_USER_BINDING outer;  // as last seen in packets
    uint32_t activeGateway;
    uint32_t *gateways;  // 16 of them, or null
    ARP_LINK gatewayLink;
};

/// The users of a VLAN.
struct ARP_USER_VLAN_NODE {
    DUX_RBT_NODE node;
    uint32_t vrId;
    uint16_t vlanId;
    DUX_RBT_TREE users;  // ARP_USER_DYN_L2_USR
    ARP_LIST gateways;
};

/// A user behind a DHCP relay on a sub-interface.
struct ARP_USER_RELAY_USR {
    DUX_RBT_NODE node;
    uint32_t vrId;
    uint32_t ipAddr;
    uint32_t ifIndex;
    uint16_t peVid, ceVid;
    uint16_t missPeVid, missCeVid;  // as the last miss told them
    uint8_t missType;
    uint32_t version;
    uintptr_t ageTimer, sendTimer;
    ARP_LINK lruLink;
};

/// What a packet tells of its sender, to be looked up among users and snooped hosts.
struct ARP_USER_MATCH_KEY {
    uint32_t vrId;
    uint32_t ipAddr;
    ARP_MAC mac;
    uint16_t vlanId;
    uint8_t tunnelFlag;
    uint8_t tunnelKind;
    uint32_t tunnelWord;
    uint32_t portIfIndex;  // 0: any port
    uint32_t reserved;
    uint8_t reserved8;
};

uint32_t ARP_USER_Init(ARP_COMP_CB *ctx);
uint32_t ARP_USER_DeInit(ARP_COMP_CB *ctx);

/// The users of a VLAN, or null when it has none; one of them, by address.
ARP_USER_VLAN_NODE *ARP_USER_FindVlan(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);
ARP_USER_DYN_L2_USR *ARP_USER_FindDynL2Usr(uint32_t vrId, uint16_t vlanId, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The user with this address behind a VLAN interface, or null.
ARP_USER_DYN_L2_USR *ARP_USER_FindDynL2UsrByIp(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The relay user with this address, or null.
ARP_USER_RELAY_USR *ARP_USER_FindRelayUsr(uint32_t vrId, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Forgets the relay user with this address, if there is one.
uint32_t ARP_USER_DelRelayUsrByKey(uint32_t vrId, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Timer: asks for a relay user's address unless it is resolved by now.
void ARP_USER_RelaySendPktTimeout(uintptr_t user, uintptr_t unused, ARP_COMP_CB *ctx);

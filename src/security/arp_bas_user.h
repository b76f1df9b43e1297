#pragma once

// The users of VLANs: those that DHCP and user management tell of, and static bindings.

#include <compare>
#include <type_traits>

#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"
#include "frame/wire.h"

struct ARP_EUM_ACC_USER_ITEM;
struct ARP_EUM_DEL_USER_ITEM;
struct ARP_EUM_USER_ITEM;
struct ARP_IFNET;
struct ARP_VLAN_NODE;

// ---- static users: bindings of address, MAC, port and VLAN

/// All that tells one static user from another. Users of one address are ordered by these bytes as they lie in memory,
/// and the order decides which of several bindings holds.
struct ARP_USER_STA_ID {
    uint32_t vrId;
    uint32_t ipAddr;       // 0: known by its MAC only
    uint32_t portIfIndex;  // 0: any port
    uint32_t flowId;       // all ones: none
    ARP_MAC mac;           // all ones: any MAC
    uint16_t peVid;        // 0: any VLAN
    uint16_t ceVid, mappedVid;
};
static_assert(std::has_unique_object_representations_v<ARP_USER_STA_ID>);

struct ARP_USER_STA_USR {
    ARP_USER_STA_ID id;
    uint32_t version;
    ARP_LINK link;  // of its address or MAC
};

struct ARP_USER_IP_KEY {
    uint32_t vrId, ipAddr;
    auto operator<=>(const ARP_USER_IP_KEY &) const = default;
};

struct ARP_USER_MAC_KEY {
    uint32_t vrId;
    ARP_MAC mac;
    auto operator<=>(const ARP_USER_MAC_KEY &) const = default;
};

/// The static users with one address, or those without address with one MAC.
template <class Key>
struct ARP_USER_STA_INDEX {
    DUX_RBT_NODE node;
    Key key;
    ARP_LIST users;  // ARP_USER_STA_USR
};
using ARP_USER_STA_IP_NODE = ARP_USER_STA_INDEX<ARP_USER_IP_KEY>;
using ARP_USER_STA_MAC_NODE = ARP_USER_STA_INDEX<ARP_USER_MAC_KEY>;

/// Keeps a static user, or renews the one that is the same. One with an address is a user of its VLAN too, unless DHCP
/// knows the address there.
void ARP_USER_AddStaUsr(const ARP_USER_STA_USR *user, ARP_COMP_CB *ctx);
void ARP_USER_DelStaUsr(const ARP_USER_STA_ID *id, ARP_COMP_CB *ctx);

// ---- the users of a VLAN

/// Where a user sits: port, MAC and VLANs; the port 0 and the MAC of all ones bind nothing.
struct ARP_USER_BINDING {
    uint32_t portIfIndex;
    ARP_MAC mac;
    uint16_t peVid, ceVid, mappedVid;
};

constexpr uint32_t ARP_USER_GATEWAYS = 16;

enum ARP_USER_TYPE : uint8_t {
    ARP_USER_FROM_MANAGER = 0,
    ARP_USER_FROM_STATIC = 1,
};

/// A user that DHCP or user management told us of in a VLAN.
struct ARP_USER_DYN_L2_USR {
    DUX_RBT_NODE node;  // the VLAN's users, by address
    uint32_t vrId;
    uint16_t vlanId;
    uint8_t userType;  // ARP_USER_TYPE
    uint8_t networkRole;
    uint32_t ipAddr;
    uint32_t version;
    uint32_t flowId;         // all ones: none
    ARP_USER_BINDING inner;  // as user management told it
    ARP_USER_BINDING outer;  // as last seen in packets
    uint32_t activeGateway;
    uint32_t *gateways;        // ARP_USER_GATEWAYS of them, or null
    DUX_RBT_NODE gatewayNode;  // the users of its active gateway, by address
};

/// The users that an address serves as their gateway.
struct ARP_USER_GW_NODE {
    ARP_LINK link;
    uint32_t gatewayIp;
    DUX_RBT_TREE users;  // ARP_USER_DYN_L2_USR
};

struct ARP_USER_VLAN_KEY {
    uint32_t vrId;
    uint16_t vlanId;
    auto operator<=>(const ARP_USER_VLAN_KEY &) const = default;
};

/// The users of a VLAN. Lives as long as there are any.
struct ARP_USER_VLAN_NODE {
    DUX_RBT_NODE node;
    ARP_USER_VLAN_KEY key;
    DUX_RBT_TREE users;  // ARP_USER_DYN_L2_USR
    ARP_LIST gateways;   // ARP_USER_GW_NODE, by address
};

/// Keep a user of user management, and one of the accounting service, in place of any with the same address.
void ARP_USER_AddOrRenewDynL2Usr(const ARP_EUM_USER_ITEM *item, uint32_t version, ARP_COMP_CB *ctx);
void ARP_USER_AddOrRenewDynUsr(const ARP_EUM_ACC_USER_ITEM *item, uint32_t version, ARP_COMP_CB *ctx);

/// Forgets a user; a static binding of its address takes its place. Fails for one that comes from a static user.
void ARP_USER_DelDynL2Usr(const ARP_EUM_DEL_USER_ITEM *item, ARP_COMP_CB *ctx);

/// Everything was told anew under this version: forgets what wasn't.
void ARP_USER_AgingUsrByVersion(uint32_t version, ARP_COMP_CB *ctx);

/// The users of a VLAN, or null when it has none; one of them, by address.
ARP_USER_VLAN_NODE *ARP_USER_FindVlan(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);
ARP_USER_DYN_L2_USR *ARP_USER_FindDynL2Usr(uint32_t vrId, uint16_t vlanId, uint32_t ipAddr, ARP_COMP_CB *ctx);
uint32_t ARP_USER_GetVlanUsrCnt(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);

/// The user with this address behind a VLAN interface that guards against spoofing, or null.
ARP_USER_DYN_L2_USR *ARP_USER_FindDynL2UsrByIp(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The first user of the VLAN that has no gateway and a known MAC; and the first that has this one.
ARP_USER_DYN_L2_USR *ARP_USER_GetFirstValidUsrWithoutGw(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);
ARP_USER_DYN_L2_USR *ARP_USER_GetFirstUsrReferToGw(uint32_t vrId, uint16_t vlanId, uint32_t gatewayIp,
                                                   ARP_COMP_CB *ctx);

using ARP_USER_PROC = void (*)(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// Hands every user of the VLAN to the handler, which deletes none.
void ARP_USER_IterVlanUsrToProc(ARP_VLAN_NODE *vlan, ARP_USER_PROC handler, ARP_COMP_CB *ctx);

// ---- packets against users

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
};

/// The static user that fits, by what the VLAN's inspection looks at; or null.
ARP_USER_STA_USR *ARP_USER_MatchStaUsr(const ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY *key, ARP_COMP_CB *ctx);

enum ARP_USER_INSPECTION : uint32_t {
    ARP_USER_WRONG = 1,
    ARP_USER_UNCHANGED = 2,
    ARP_USER_RENEWED = 3,
    ARP_USER_MAC_CHANGED = 4,
};

/// The VLAN's user with the sender's address, or null. What the packet tells of a fitting one is kept with it.
ARP_USER_DYN_L2_USR *ARP_USER_InspectAndRenewUsr(const ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY *key,
                                                 uint32_t *result, ARP_COMP_CB *ctx);

// ---- all of them

struct ARP_USER_BLOCK {
    DUX_RBT_TREE staticByIp;   // ARP_USER_STA_IP_NODE
    DUX_RBT_TREE staticByMac;  // ARP_USER_STA_MAC_NODE
    DUX_RBT_TREE vlans;        // ARP_USER_VLAN_NODE
    DUX_RBT_TREE bds;          // ARP_USER_BD_NODE
    DUX_RBT_TREE relays;       // ARP_USER_RELAY_USR
    ARP_LIST relayLru;         // the same, longest unheard of first
    uint32_t ackRequired;      // the message that is being handled needs an acknowledgement
};

uint32_t ARP_USER_Init(ARP_COMP_CB *ctx);
uint32_t ARP_USER_DeInit(ARP_COMP_CB *ctx);

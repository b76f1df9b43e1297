#pragma once

// What the interface manager is asked to tell: subscriptions to interfaces and VLANs, repeated until confirmed. What it
// then tells is applied in frame/arp_if_msg_proc.

#include "frame/ask_again.h"
#include "frame/tree.h"

enum ARP_IFM_KEY_TYPE : uint16_t {
    ARP_IFM_KEY_IF = 5001,
    ARP_IFM_KEY_SPREAD = 5005,
    ARP_IFM_KEY_VLAN = 5014,
};

/// What the interface manager tells of an interface or VLAN.
enum ARP_IFM_ATTR : uint16_t {
    ARP_IFM_ATTR_NAME = 2,
    ARP_IFM_ATTR_STATE = 6,
    ARP_IFM_ATTR_INFO_STATE = 8,
    ARP_IFM_ATTR_IP = 10,
    ARP_IFM_ATTR_ADMIN_FLUSH = 31,
    ARP_IFM_ATTR_SPREAD = 55,
    ARP_IFM_ATTR_VRRP_IP = 1009,
    ARP_IFM_ATTR_LINK_DETECTION = 1034,
    ARP_IFM_ATTR_PV_MEMBER = 1037,
    ARP_IFM_ATTR_VLAN_FLUSH = 1038,
    ARP_IFM_ATTR_VRRP_STATE = 1045,
    ARP_IFM_ATTR_IF_FLUSH = 1064,
    ARP_IFM_ATTR_VLAN_TRILL_FLUSH = 1106,
    ARP_IFM_ATTR_VRRP_IP_MASK = 1171,
    ARP_IFM_ATTR_EVPN_DF = 1174,
    ARP_IFM_ATTR_PORT_STATE = 2001,
    ARP_IFM_ATTR_ON_OFF = 2003,
    ARP_IFM_ATTR_MAC = 2006,
    ARP_IFM_ATTR_PORT_LINK = 2009,
};

struct ARP_IFM_KEY {
    uint16_t KeyType;     // ARP_IFM_KEY_TYPE
    uint16_t IfInfoType;  // ARP_IFM_ATTR
    uint32_t IfIndex;
    uint16_t VlanId;
    uint32_t VsId;
};

/// One subscription that the interface manager has not confirmed yet.
struct ARP_IFM_SUBS_NODE {
    DUX_RBT_NODE node;
    ARP_IFM_KEY key;
    uint8_t OperType;  // 0 subscribe, 1 unsubscribe
    uint8_t SndFlag;
};

/// Members of bridge domains that an update touched, and the layer-3 interfaces of these domains, until its end.
struct ARP_IFM_BD_CHANGES {
    DUX_RBT_TREE bds, members;  // ARP_IFM_CHANGED
};

struct ARP_IFM_CHANGED {
    DUX_RBT_NODE node;
    uint32_t id;  // interface index
};

inline uint32_t ARP_IFM_CompareChanged(const ARP_IFM_CHANGED &changed, const uint32_t &id)
{
    return ARP_RBT_CompareValue(changed.id, id);
}

using ARP_IFM_CHANGED_TREE = ARP_RBT<&ARP_IFM_CHANGED::node, ARP_IFM_CompareChanged>;

constexpr uint32_t ARP_IFM_SUBSCRIBE = 0, ARP_IFM_UNSUBSCRIBE = 1;

struct ARP_IFM_BLOCK {
    uint32_t RegisterIfm;  // 1 registered
    uint32_t RegIfmNum;    // requests since the last answer
    uint32_t UnRegIfmNum;
    uintptr_t subsTimer;
    uint32_t Cnt;  // retransmissions
    ARP_ASK_AGAIN missing, lostSubscriptions;
    DUX_RBT_TREE subscriptions;
    ARP_IFM_BD_CHANGES memberDown, memberUp, memberFlush, dfChange;
    DUX_RBT_TREE offPeerLink;  // ARP_IFM_CHANGED: gateways that M-LAG ports serve again, until the call ends
    uint8_t registerAgain;
    uint32_t senderCid;  // who sent the message that is being handled
};

uint32_t ARP_IFM_Init(ARP_COMP_CB *ctx);
uint32_t ARP_IFM_DeInit(ARP_COMP_CB *ctx);

/// True when subscriptions may be sent now. Else the component registers, which subscribes to everything.
bool ARP_IFM_SubCondOK(ARP_COMP_CB *ctx);

/// Subscribe to, or unsubscribe from, what the interface manager tells of interfaces and VLANs.
uint32_t ARP_IFM_SubsIf(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx);
uint32_t ARP_IFM_SubsPort(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx);
void ARP_IFM_SubsIfName(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx);
void ARP_IFM_SubsAdminIf(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx);
void ARP_IFM_SubsVrrpState(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx);
void ARP_IFM_SubsVlan(uint32_t operation, const ARP_IFM_KEY *keys, uint32_t count, ARP_COMP_CB *ctx);
void ARP_IFM_SubscribeMainSubSpread(ARP_COMP_CB *ctx);

/// The same for as many VLANs as a message takes, or fewer.
constexpr uint32_t ARP_IFM_KEYS_AT_ONCE = 400;
void ARP_IFM_BatchSubscribeByVlan(uint32_t operation, uint32_t vrId, const uint16_t *vlanIds, uint32_t count,
                                  ARP_COMP_CB *ctx);
void ARP_IFM_SubscribeByAllVlan(ARP_COMP_CB *ctx);
void ARP_IFM_SubscribeByAllIf(ARP_COMP_CB *ctx);

/// Sends every subscription that is not confirmed and not on its way; forgets them all.
void ARP_IFM_SubscribeAllNodes(ARP_COMP_CB *ctx);
void ARP_IFM_DelAllNode(ARP_COMP_CB *ctx);

/// The interface manager confirmed a subscription (ARP_IFM_SUBSCRIBE) or its end.
void ARP_IFM_DelNode(uint32_t operation, const ARP_IFM_KEY &key, ARP_COMP_CB *ctx);

/// An address of an interface, or a port of a VLAN, found no memory: all of them are asked for again later. The second
/// comes every few seconds; it also subscribes anew when a subscription could neither be sent nor kept.
void ARP_IFM_AskAgain(const ARP_IFM_KEY &key, ARP_COMP_CB *ctx);
void ARP_IFM_MakeUp(ARP_COMP_CB *ctx);

/// Registered: subscribes to everything that the component has records of.
void ARP_IFM_SubscribeEverything(ARP_COMP_CB *ctx);

/// The interface manager is alive: what is unconfirmed gets its full time again.
uint32_t ARP_IFM_KeepAlive(ARP_COMP_CB *ctx);

/// Notes a bridge-domain member that an update touched; forgets them all.
void ARP_IFNET_SaveBdMemIfIndex(ARP_IFM_BD_CHANGES *changes, uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_IFNET_ReleaseBdMemIfIndex(ARP_COMP_CB *ctx);

/// Notes a step of a VLAN's subscription: 1 asked, 2 told, 3 ended, 4 end confirmed.
void ARP_SET_VLAN_BIT_MAP_INFO(const ARP_IFM_KEY *key, uint32_t kind, ARP_COMP_CB *ctx);

/// After how many seconds a request is repeated, by the number of repetitions so far.
uint32_t ARP_IFM_GetTimeoutValue(uint32_t count, ARP_COMP_CB *ctx);
uint32_t ARP_PUB_GetCurrTimeoutValue(uint32_t kind, ARP_COMP_CB *ctx);

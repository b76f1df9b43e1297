#pragma once

// MAC-forced forwarding: the users of a VLAN reach each other only through their gateways, which are kept here.

#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"
#include "frame/wheels.h"

struct ARP_PKT_HDR;
struct ARP_SNP_HOST;
struct ARP_USER_DYN_L2_USR;
struct ARP_USER_MATCH_KEY;
struct ARP_VLAN_KEY;
struct ARP_VLAN_NODE;

constexpr uint32_t ARP_MFF_SERVERS = 16;

/// Roles of a port: gateways sit behind it; its users don't hear each other.
constexpr uint8_t ARP_PORT_MFF_NETWORK = 0x1, ARP_PORT_MFF_ISOLATED = 0x2;

/// A gateway of a VLAN; its MAC is all zero until it answers.
struct ARP_MFF_GW {
    DUX_RBT_NODE node, macNode;
    uint32_t GwayIp;
    ARP_MAC MacAddr;      // ARP_MFF_Locate sets it
    uint32_t DetectTime;  // seconds; of the last request for it, 0: none
    uint32_t Ifindex;     // the port that it sits behind, or 0
    uint32_t UserCnt;     // what needs it
};

/// A gateway whose MAC changed.
struct ARP_MFF_GMAC_TRACE {
    ARP_LINK link;
    DUX_RBT_NODE node;
    uint32_t GwayIp;
    ARP_MAC OldGwayMac, NewGwayMac;
    uint32_t ChangeNum;
    uint32_t LastLogTime;  // seconds
};

/// MAC-forced forwarding of one VLAN.
struct ARP_MFF_VLAN_DATA {
    ARP_TWL_TIMER GwayDetectTimer;
    uint8_t MffEnable;
    uint8_t GWayDetectEn;                          // 1: gateways are asked for again and again
    uint8_t UsrDetectTransEn;                      // 1: users answer requests of their gateways themselves
    uint8_t LearnDynUsrDis;                        // 1: no hosts are snooped
    uint32_t MaxUserNum;                           // snooped hosts; 0: no limit
    uint32_t StaticGateway;                        // of those who were told of none; or 0
    uint16_t batchCount;                           // batches of requests for gateways in this cycle
    uint32_t detectCursor;                         // the gateway that was asked for last in it
    uint32_t ServerIp[ARP_MFF_SERVERS];            // 0: free
    DUX_RBT_TREE staticGateways, dynamicGateways;  // ARP_MFF_GW, by address
    DUX_RBT_TREE gatewayMacs;                      // those that have one, by that
    ARP_LIST macTraces;                            // ARP_MFF_GMAC_TRACE, oldest first
    DUX_RBT_TREE traceIndex;                       // the same
};

inline uint32_t ARP_MFF_CompareGateway(const ARP_MFF_GW &gateway, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(gateway.GwayIp, ipAddr);
}

using ARP_MFF_GW_TREE = ARP_RBT<&ARP_MFF_GW::node, ARP_MFF_CompareGateway>;
using ARP_MFF_GATEWAYS = ARP_RBT_Each<&ARP_MFF_GW::node>;

struct ARP_MFF_BLOCK {
    uint32_t snoopedHosts, dhcpUsers;  // in all VLANs with MAC-forced forwarding
};

/// Switches it on, unless it is on, and off.
uint32_t ARP_MFF_Enable(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);
void ARP_MFF_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

// All that follows is for VLANs that have it.

/// Gateways are asked for again and again; hosts are snooped, unless disabled, for the static gateway.
void ARP_MFF_GatewayDetect_Enable(ARP_VLAN_NODE *vlan, uint32_t on, ARP_COMP_CB *ctx);
void ARP_MFF_LearnDynUser_Enable(ARP_VLAN_NODE *vlan, uint32_t disabled, ARP_COMP_CB *ctx);
void ARP_MFF_SetStaticGateway(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// Servers count as gateways: users reach them directly.
void ARP_MFF_CreateServer(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx);
void ARP_MFF_DeleteServer(ARP_VLAN_NODE *vlan, uint32_t ipAddr, ARP_COMP_CB *ctx);

/// The gateway with this address among some, or among all, static ones first; or null.
ARP_MFF_GW *ARP_MFF_SearchGateWay(uint32_t ipAddr, const DUX_RBT_TREE &gateways);
ARP_MFF_GW *ARP_MFF_FindGatewayInfo(const ARP_VLAN_NODE *vlan, uint32_t ipAddr);

/// Notes where a gateway was seen.
void ARP_MFF_Locate(ARP_MFF_VLAN_DATA &data, ARP_MFF_GW &gateway, const ARP_MAC &mac, uint32_t port);

/// A gateway told where it sits: everybody who needs its MAC hears of it.
void ARP_MFF_RenewGatewayInfo(ARP_VLAN_NODE *vlan, uint32_t ipAddr, const ARP_MAC &mac, uint32_t port,
                              ARP_COMP_CB *ctx);

/// Asks for a gateway in the name of a user; false when it is known or was asked for just now.
bool ARP_MFF_ProbeUnresolved(ARP_VLAN_NODE *vlan, ARP_MFF_GW *gateway, uint32_t userIp, const ARP_MAC &userMac,
                             ARP_COMP_CB *ctx);

/// Sends a packet of ours to every port behind which gateways may sit; gives their number.
uint32_t ARP_MFF_SendToNetworkPorts(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx);

// What other modules tell of any VLAN.

/// A user of the VLAN came or goes.
void ARP_MFF_LoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_MFF_UnLoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// True when a host may be snooped: a user whom nobody else tells of, and who finds room in the VLAN; then it came.
bool ARP_MFF_CanAddSnpUser(const ARP_VLAN_NODE *vlan, const ARP_USER_MATCH_KEY &key, ARP_COMP_CB *ctx);
void ARP_MFF_ProcAddSnpUser(ARP_VLAN_NODE *vlan, const ARP_SNP_HOST *host, ARP_COMP_CB *ctx);

/// A port joined a VLAN.
void ARP_MFF_ProcPVAdd(uint32_t portIfIndex, uint16_t vlanId, ARP_COMP_CB *ctx);

/// The link-layer adapter answered: once the way to it is open, gateways can be asked for.
void ARP_MFF_ProcPipeOpen(ARP_COMP_CB *ctx);

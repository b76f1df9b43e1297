#pragma once

#include "frame/list.h"
#include "frame/types.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_SNP_HOST;
struct ARP_USER_DYN_L2_USR;
struct ARP_VLAN_NODE;

constexpr uint32_t ARP_MFF_SERVERS = 16;

/// A gateway of a VLAN; its MAC is all zero until it answers.
struct ARP_MFF_GW {
    ARP_LINK link;
    uint32_t GwayIp;
    ARP_MAC MacAddr;
    uint32_t DetectTime;  // seconds; of the last request for it, 0: none
    uint32_t Ifindex;     // the port that it sits behind, or 0
    uint32_t UserCnt;     // what needs it
};

/// MAC-forced forwarding of one VLAN.
struct ARP_MFF_VLAN_DATA {
    uintptr_t GwayDetectTimer;
    uint8_t MffEnable;
    uint8_t GWayDetectEn;
    uint8_t UsrDetectTransEn;
    uint8_t LearnDynUsrDis;
    uint32_t MaxUserNum;  // 0: no limit
    uint32_t StaticGateway;
    uint16_t batchCount;
    uint32_t detectCursor;
    uint32_t ServerIp[ARP_MFF_SERVERS];
    ARP_LIST staticGateways, dynamicGateways;  // ARP_MFF_GW, by address
    ARP_LIST macTraces;
};

struct ARP_MFF_BLOCK {
    uint32_t snoopedHosts, dhcpUsers;  // in all VLANs with MAC-forced forwarding
};

/// Handles a packet of a VLAN with MAC-forced forwarding: gateways answer for one another's users.
uint32_t ARP_MFF_ReceiveArpPkt(ARP_VLAN_NODE *vlan, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                               ARP_COMP_CB *ctx);
uint32_t ARP_MFF_Disable(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// A user of the VLAN came or goes.
uint32_t ARP_MFF_LoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, uint32_t flag, ARP_COMP_CB *ctx);
uint32_t ARP_MFF_UnLoadStaticUser(ARP_USER_DYN_L2_USR *user, ARP_VLAN_NODE *vlan, uint32_t flag, ARP_COMP_CB *ctx);

/// A host is about to be snooped in the VLAN: 0 lets it in. Then one came, went, or changed its MAC.
uint32_t ARP_MFF_CanAddSnpUser(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_MFF_ProcAddSnpUser(ARP_VLAN_NODE *vlan, const ARP_SNP_HOST *host, ARP_COMP_CB *ctx);
void ARP_MFF_ProcDelSnpUser(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_MFF_ProcUserRenew(ARP_VLAN_NODE *vlan, const ARP_SNP_HOST *host, ARP_COMP_CB *ctx);

/// A port joined a VLAN.
void ARP_MFF_ProcPVAdd(uint32_t portIfIndex, uint16_t vlanId, ARP_COMP_CB *ctx);

/// The way to the link-layer adapter is open: gateways can be probed.
void ARP_MFF_ProcPipeOpen(ARP_COMP_CB *ctx);

#pragma once

#include "frame/list.h"
#include "frame/types.h"

struct ARP_IFNET;

enum ARP_SUPP_FOR : uint8_t { ARP_SUPP_FOR_PACKETS = 1, ARP_SUPP_FOR_MISS = 2 };

enum ARP_SUPP_BY : uint8_t {
    ARP_SUPP_BY_SRC_IP,
    ARP_SUPP_BY_DST_IP,
    ARP_SUPP_BY_SRC_MAC,
    ARP_SUPP_BY_VLAN,
    ARP_SUPP_BY_GLOBAL,
    ARP_SUPP_BY_PORT,
    ARP_SUPP_BY_BD,
    ARP_SUPP_BY_COUNT
};

constexpr uint32_t ARP_SUPP_SUPPRESS = 1, ARP_SUPP_PASS = 2;

/// What is counted: the kind, and the source as 8 bytes (address, MAC, VLAN, port or bridge domain; the rest zero).
struct ARP_SEC_SUPP_RULE {
    uint8_t suppFor, suppBy;
    uint32_t vrId, ifIndex, vrfIndex;
    uint8_t key[8];
};

/// The rates of one VR for packets or misses, by ARP_SUPP_BY; 0: no limit.
struct ARP_SEC_SUPP_DATA {
    uint32_t currentLimit[ARP_SUPP_BY_COUNT];  // in force: lower than configured while the CPU is loaded
    uint32_t configuredLimit[ARP_SUPP_BY_COUNT];
};

struct ARP_SEC_SUPP_VR_DATA {
    ARP_LINK link;
    uint32_t vrId;
    ARP_SEC_SUPP_DATA packets, misses;
};

struct ARP_SEC_SUPP_BLOCK {
    ARP_LIST vrData;  // ARP_SEC_SUPP_VR_DATA, oldest first
};

/// Counts `weight` events of a source and tells whether it stays within its rate: ARP_SUPP_PASS or ARP_SUPP_SUPPRESS.
uint32_t ARP_SEC_SUPP_ProcSpeedLimit(const ARP_SEC_SUPP_RULE *rule, uint32_t *result, uint32_t srcIp, uint32_t dstIp,
                                     uint32_t weight, ARP_COMP_CB *ctx);

/// The number of sub-VLANs behind a super-VLAN's interface, else 0: how much one event there weighs.
uint32_t ARP_SEC_SUPP_GET_SameCnt(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A VR's suppression data, made when it is missing; null for VR ids from 4096 on or without memory.
ARP_SEC_SUPP_DATA *ARP_SEC_SUPP_GetSuppData(uint32_t vrId, uint32_t suppFor, ARP_COMP_CB *ctx);
uint32_t ARP_SEC_SUPP_InitSuppObjsList(uint32_t suppBy, ARP_SEC_SUPP_DATA *data, ARP_COMP_CB *ctx);
void ARP_SEC_SUPP_DestroySuppDataByVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// Sets the limit of one kind for a VR, or for the board and every VR.
uint32_t ARP_SEC_SUPP_SetSuppValByGlobal(uint32_t vrId, uint32_t suppFor, uint32_t suppBy, uint32_t limit,
                                         ARP_COMP_CB *ctx);
uint32_t ARP_SEC_SUPP_SetSuppValBySlot(uint32_t suppFor, uint32_t suppBy, uint32_t limit, ARP_COMP_CB *ctx);

/// Sets the limit of the one source that the rule names; 0 takes it away.
uint32_t ARP_SEC_SUPP_SetSuppValBySpecifyKey(const ARP_SEC_SUPP_RULE *rule, uint32_t limit, ARP_COMP_CB *ctx);

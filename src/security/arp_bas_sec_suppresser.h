#pragma once

// Rate suppression: how many packets and misses a source may send in a second. Until one of the rates
// in setting_classes is set, only IP addresses have a limit: the product's (ARP_SETTING_PRODUCT).

#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_SEC_SUPP_MASK_TABLE;

enum ARP_SUPP_FOR : uint8_t { ARP_SUPP_FOR_PACKETS = 1, ARP_SUPP_FOR_MISS = 2 };

enum ARP_SUPP_BY : uint8_t {
    ARP_SUPP_BY_SRC_IP,
    ARP_SUPP_BY_DST_IP,
    ARP_SUPP_BY_SRC_MAC,
    ARP_SUPP_BY_VLAN,
    ARP_SUPP_BY_GLOBAL,  // all of a VR together
    ARP_SUPP_BY_PORT,
    ARP_SUPP_BY_BD,
    ARP_SUPP_BY_COUNT
};

constexpr uint32_t ARP_SUPP_SUPPRESS = 1, ARP_SUPP_PASS = 2;

/// What is counted: the kind, and the source as 8 bytes (address, MAC, VLAN, port or bridge domain; the rest zero).
/// A configured address is followed by its mask.
struct ARP_SEC_SUPP_RULE {
    uint8_t suppFor, suppBy;
    uint32_t vrId, ifIndex, vrfIndex;
    uint8_t key[8];
};

/// The rates of one VR for packets or misses, by ARP_SUPP_BY; 0: no limit. Only sources with a limit are counted.
struct ARP_SEC_SUPP_DATA {
    uint32_t currentLimit[ARP_SUPP_BY_COUNT];  // in force: lower than configured while the CPU is loaded
    uint32_t configuredLimit[ARP_SUPP_BY_COUNT];
    uint32_t objectCount[ARP_SUPP_BY_COUNT];
    DUX_RBT_TREE objects[ARP_SUPP_BY_COUNT];  // the sources seen
    bool isCounted[ARP_SUPP_BY_COUNT];        // whether sources of a kind are counted at all
    bool hasMaskRules;                        // configured addresses are networks
    ARP_SEC_SUPP_MASK_TABLE *maskRules;       // null until the first one
};

struct ARP_SEC_SUPP_VR_DATA {
    DUX_RBT_NODE node;
    uint32_t vrId;
    ARP_SEC_SUPP_DATA packets, misses;
};

inline uint32_t ARP_SEC_SUPP_CompareVr(const ARP_SEC_SUPP_VR_DATA &vr, const uint32_t &vrId)
{
    return ARP_RBT_CompareValue(vr.vrId, vrId);
}

/// Finds and walks the data of all VRs.
using ARP_SEC_SUPP_VR_TREE = ARP_RBT<&ARP_SEC_SUPP_VR_DATA::node, ARP_SEC_SUPP_CompareVr>;

constexpr uint32_t ARP_SUPP_VR_COUNT = 4'096;        // VRs from this id on have no rates
constexpr uint32_t ARP_SUPP_ALL_VRS = 0xFFFFFFFF;    // whom the rates of ports are for
constexpr uint32_t ARP_SUPP_ALL_PORTS = 0xFFFFFFFF;  // in place of a port group: the rate is for one VR

/// A rate for all sources of a kind, as a device told it.
struct ARP_SEC_SUPP_RATE {
    struct KEY {
        uint8_t suppFor, suppBy;
        uint32_t portGroupId, vrId;
        uint32_t deviceId;  // 0: none in particular

        uint32_t Vr() const
        {
            return portGroupId == ARP_SUPP_ALL_PORTS ? vrId : ARP_SUPP_ALL_VRS;
        }

        bool operator==(const KEY &) const = default;
    };

    DUX_RBT_NODE node;
    KEY key;
    uint32_t limit;
    uint32_t number;  // grows: of several rates for the same, the one told last counts
};

/// Rates for the same stand together.
inline uint32_t ARP_SEC_SUPP_CompareRate(const ARP_SEC_SUPP_RATE &rate, const ARP_SEC_SUPP_RATE::KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(rate.key.Vr(), key.Vr()),
                         ARP_RBT_CompareValue(rate.key.suppFor, key.suppFor),
                         ARP_RBT_CompareValue(rate.key.suppBy, key.suppBy),
                         ARP_RBT_CompareValue(rate.key.portGroupId, key.portGroupId),
                         ARP_RBT_CompareValue(rate.key.vrId, key.vrId),
                         ARP_RBT_CompareValue(rate.key.deviceId, key.deviceId));
}

using ARP_SEC_SUPP_RATE_TREE = ARP_RBT<&ARP_SEC_SUPP_RATE::node, ARP_SEC_SUPP_CompareRate>;

struct ARP_SEC_SUPP_BLOCK {
    DUX_RBT_TREE vrData;            // ARP_SEC_SUPP_VR_DATA
    ARP_SEC_SUPP_VR_DATA *lastHit;  // the one that was asked for last, or null: a packet is judged by several rules
    ARP_LIST dynamicObjects;        // sources that age, the one renewed longest ago first
    uintptr_t agingTimer;
    uint32_t ticksPerSecond;
    DUX_RBT_TREE rates;   // ARP_SEC_SUPP_RATE
    uint32_t rateNumber;  // of the one told last
};

uint32_t ARP_SEC_SUPP_Init(ARP_COMP_CB *ctx);
uint32_t ARP_SEC_SUPP_DeInit(ARP_COMP_CB *ctx);

/// Counts `weight` events of a source and tells whether it stays within its rate: ARP_SUPP_PASS or ARP_SUPP_SUPPRESS.
void ARP_SEC_SUPP_ProcSpeedLimit(const ARP_SEC_SUPP_RULE *rule, uint32_t *result, uint32_t srcIp, uint32_t dstIp,
                                 uint32_t weight, ARP_COMP_CB *ctx);

/// Whether a VR limits any packets or misses now, or still counts a source of them.
bool ARP_SEC_SUPP_IsInForce(uint32_t vrId, uint32_t suppFor, ARP_COMP_CB *ctx);

/// The number of sub-VLANs behind a super-VLAN's interface, else 0: how much one event there weighs.
uint32_t ARP_SEC_SUPP_GET_SameCnt(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A VR's suppression data, or null while it has none.
ARP_SEC_SUPP_DATA *ARP_SEC_SUPP_FindSuppData(uint32_t vrId, uint32_t suppFor, ARP_COMP_CB *ctx);
void ARP_SEC_SUPP_DestroySuppDataByVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// Sets the rates of a VR, or of all, anew after those that were told have changed.
void ARP_SEC_SUPP_ApplyRates(uint32_t vrId, ARP_COMP_CB *ctx);

/// Sets the limit of the one source that the rule names; 0 takes it away.
uint32_t ARP_SEC_SUPP_SetSuppValBySpecifyKey(const ARP_SEC_SUPP_RULE *rule, uint32_t limit, ARP_COMP_CB *ctx);

/// True when rate suppression applies to the packet, and then its verdict: ARP_SUPP_SUPPRESS or ARP_SUPP_PASS.
bool ARP_PROTOCOL_PRI_IsNeedToSuppress(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_PROTOCOL_PRI_SecSuppressArpPkt(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, const ARP_LINK_INFO *link,
                                            ARP_COMP_CB *ctx);

/// 0, or ARP_DROP_SPEED_LIMIT when the verdict on the packet that is being handled drops it; then it is counted too.
uint32_t ARP_PROTOCOL_PRI_CheckCurrSecSuppress(const ARP_PKT_HDR *packet, ARP_IFNET *ifnet, const ARP_LINK_INFO *link,
                                               ARP_COMP_CB *ctx);

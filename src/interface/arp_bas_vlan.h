#pragma once

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_FRPLY_VLAN_DATA;
struct ARP_INSPECT_VLAN_DATA;
struct ARP_MFF_VLAN_DATA;
struct ARP_PKT_STAT;
struct ARP_SNP_VLAN_DATA;

/// Bits of `VlanAttr`.
enum ARP_VLAN_ATTR : uint16_t {
    ARP_VLAN_HAS_IF = 0x1,
    ARP_VLAN_SUB = 0x2,
    ARP_VLAN_SUPER = 0x4,
    ARP_VLAN_MUX_PRINCIPAL = 0x8,
    ARP_VLAN_MUX_SUBORDINATE = 0x10,
    ARP_VLAN_FAST_REPLY = 0x20,
    ARP_VLAN_INSPECTION = 0x40,
    ARP_VLAN_MFF = 0x80,
    ARP_VLAN_TRUSTED_PORT = 0x100,
    ARP_VLAN_EVN = 0x200,
    ARP_VLAN_BD_BOUND = 0x400,
};

struct ARP_VLAN_KEY {
    uint16_t vlanId;
    uint32_t vrId;
};

struct ARP_VLAN_NODE {
    DUX_RBT_NODE node;  // the VR's VLANs, by id
    uint32_t VrId;
    uint16_t VlanID;
    uint16_t SuperVlanId;  // super or principal VLAN of this one, or 0
    uint16_t VlanAttr;     // ARP_VLAN_ATTR
    uint8_t ProxyFlag;
    uint8_t SpfFlag;
    uint8_t DbgFlag;  // ARP_DEBUG_TYPE
    uint8_t L2ProxyFlag;
    uint16_t mLagPortCnt;
    uint32_t IfIndex;  // its VLANIF, or 0
    ARP_PKT_STAT *pktStat;
    uint8_t Msgflag;
    uint8_t SubsStatus;  // 2 the interface manager reports it, 4 no more
    uint8_t unSubflag;
    uint32_t SubsNum, UnSubsNum;
    uint32_t IpPoolAddrBeg, IpPoolAddrEnd;
    ARP_MFF_VLAN_DATA *mff;
    ARP_FRPLY_VLAN_DATA *fastReply;
    ARP_INSPECT_VLAN_DATA *inspect;
    ARP_SNP_VLAN_DATA *snooping;
    uint32_t evnId;
    uint32_t bdId;  // the bridge domain it is bound to, or 0
    ARP_LIST subVlans;
    ARP_LIST pvs;        // ARP_PV, by port
    ARP_LINK groupLink;  // among the sub-VLANs of its super VLAN, or the VLANs of its EVN
};

/// A MAC that sits behind several ports of a VLAN.
struct ARP_MULTIPORT_MAC {
    DUX_RBT_NODE node;  // of the VR, by VLAN and MAC
    uint16_t vlanId;
    ARP_MAC mac;
    uint16_t references;
};

#pragma once

// The VLANs of a VR. Each lives as long as a feature needs it, or an interface stands on it.

#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_VR_NODE;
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
    uint32_t bdId;       // the bridge domain it is bound to, or 0
    ARP_LIST subVlans;   // ARP_VLAN_NODE, newest first
    ARP_LIST pvs;        // ARP_PV, by port
    ARP_LINK superLink;  // among the sub-VLANs of its super or principal VLAN
    ARP_LINK evnLink;    // among the VLANs of its EVN
    bool leaving;        // is being deleted: what it lets go of doesn't delete it again
    bool portsMissing;   // some found no memory
};

/// Finds and walks the VLANs of a VR.
inline uint32_t ARP_VLAN_RB_KeyCmp(const ARP_VLAN_NODE &vlan, const uint16_t &vlanId)
{
    return ARP_RBT_CompareValue(vlan.VlanID, vlanId);
}

using ARP_VLAN_TREE = ARP_RBT<&ARP_VLAN_NODE::node, ARP_VLAN_RB_KeyCmp>;

/// A MAC that sits behind several ports of a VLAN.
struct ARP_MULTIPORT_MAC {
    DUX_RBT_NODE node;  // of the VR, by VLAN and MAC
    uint16_t vlanId;
    ARP_MAC mac;
    uint16_t references;
};

/// The VLAN of a VR, or null; ids 1 to 4094 exist.
ARP_VLAN_NODE *ARP_VLAN_GetVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);
ARP_VLAN_NODE *ARP_VLAN_SearchOrCreateVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);

constexpr uint16_t ARP_VLAN_MAX = 4094;

/// A feature needs the VLAN, or no longer does: it is subscribed and lives as long as any needs it.
ARP_VLAN_NODE *ARP_VLAN_AddVlanByAttr(const ARP_VLAN_KEY *key, uint16_t attributes, ARP_COMP_CB *ctx);
void ARP_VLAN_DelVlanByAttr(const ARP_VLAN_KEY *key, uint16_t attributes, ARP_COMP_CB *ctx);

/// The VLAN gets its layer-3 interface, and loses it; sub-VLANs follow.
void ARP_VLAN_AddVlanIfVlan(const ARP_VLAN_KEY *key, uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_VLAN_DelVlanIfVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);

/// Deletes the VLAN when nothing needs it: 0 gone.
void ARP_VLAN_CheckAndDelVlan(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_VLAN_DestoryVlanByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_VLAN_DestoryVlanByVrDown(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_VLAN_DestoryAllPVForVlan(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

using ARP_VLAN_PROC = uint32_t (*)(ARP_VLAN_NODE *vlan, uintptr_t argument1, uintptr_t argument2, ARP_COMP_CB *ctx);

/// Hands every VLAN from `cursor` on to the handler, VR by VR. An answer other than 0 ends the walk and is given back;
/// the same cursor then starts with the VLAN that was refused.
uint32_t ARP_VLAN_IterVlanToProc(ARP_VLAN_KEY *cursor, ARP_VLAN_PROC handler, uintptr_t argument1, uintptr_t argument2,
                                 ARP_COMP_CB *ctx);

/// What the interface manager made of the VLAN's subscription (`SubsStatus`).
void ARP_VLAN_SetSubIfmStatus(const ARP_VLAN_KEY *key, uint8_t status, ARP_COMP_CB *ctx);

/// The interface manager has gone, and all subscriptions with it.
void ARP_VLAN_ForgetSubscriptions(ARP_COMP_CB *ctx);
bool ARP_VLAN_IsNeedSubIfm(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_VLAN_SubIfm(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);
void ARP_VLAN_UnSubIfm(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// Nobody tells any more which ports belong to the VLAN, so none does. A trusted one is remembered as that.
void ARP_VLAN_EndMemberships(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// The ports of a VLAN with one of these roles, as an array that the caller frees; null and 0 when there are none.
uint32_t ARP_VLAN_GetSpecTypePortList(const ARP_VLAN_NODE *vlan, uint8_t roles, uint32_t **ports, uint32_t *count,
                                      ARP_COMP_CB *ctx);

/// The VLANIF that serves the VLAN: for a sub-VLAN that of its super VLAN.
ARP_IFNET *ARP_VLAN_GetVlanIfByVlan(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx);

/// Makes the VLAN's entries time out.
void ARP_VLAN_TimeoutDynArpTable(const ARP_VLAN_KEY *key, uint32_t mode, ARP_COMP_CB *ctx);
ARP_PKT_STAT *ARP_VLAN_GetPktStat(ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx);

/// The first port that forwards in the VLAN, or 0.
uint32_t ARP_VLAN_GetFirstPortbyVlan(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);
uint8_t ARP_VLAN_GetProxyType(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);
uint8_t ARP_VLAN_GetSpfFlag(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);

/// Notes whether a VLAN has a layer-3 interface: its own, or that of the VLAN it stands behind.
inline void ARP_VLAN_NoteIf(ARP_VLAN_NODE &vlan, bool isServed)
{
    vlan.VlanAttr &= static_cast<uint16_t>(~ARP_VLAN_HAS_IF);
    vlan.VlanAttr |= vlan.IfIndex != 0 || isServed ? ARP_VLAN_HAS_IF : 0;
}

// ---- no caller in the component

uint8_t ARP_VLAN_GetFastReplyFlag(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);

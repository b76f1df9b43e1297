#pragma once

// Bridge domains: their attributes, members and settings, and what the forwarding engines learn of them.

#include "cmf.h"
#include "dux.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_VNI_KEY;
struct ARP_VR_NODE;

/// What a bridge domain does with ARP, bit by bit.
enum ARP_BD_ATTR : uint32_t {
    ARP_BD_HAS_IF = 0x1,
    ARP_BD_REQUESTS = 0x2,
    ARP_BD_L2_PROXY = 0x4,
    ARP_BD_RECORDED = 0x8,
    ARP_BD_SUPPRESS = 0x10,
    ARP_BD_GATEWAY_PROXY = 0x40,
    ARP_BD_DISCARD = 0x80,
    ARP_BD_ANY_OVERLAY = 0xBE,
    ARP_BD_ANY_REQUESTS = 0x96,
    ARP_BD_ANY_SUPPRESS = 0x90,
    ARP_BD_SUPPRESS_OR_PROXY = 0x94,
    ARP_BD_ENABLED = 0x95,
    ARP_BD_USES_MEMBERS = 0x5,
    ARP_BD_SETTINGS = 0xF4,  // what its own settings switch on
};

constexpr uint32_t ARP_BD_EXPIRE_TIME = 900;  // seconds, unless it is configured

/// The ARP packets of a bridge domain, in the order in which management shows them.
struct ARP_BD_PKT_STAT {
    uint32_t uiProxyCnt;
    uint32_t uiDropUnknownCnt;  // requests for hosts that nobody knows, where such are dropped
    uint32_t uiRcvPktCnt, uiRcvGratuitousCnt;
    uint32_t uiDiscardCnt;
    uint32_t uiSndPktCnt, uiSndUnicastCnt, uiSndBroadcastCnt;
    uint32_t uiReqFwdCnt, uiReqMissCnt;
    uint32_t uiRcvReplyCnt;
    uint32_t uiGwProxyReplyCnt;
    uint32_t uiSndGratuitousCnt;
    uint32_t uiL2ProxyReplyCnt;
};

struct ARP_BD_NODE {
    DUX_RBT_NODE node;  // the VR's bridge domains, by BdId
    uint32_t VrId;
    uint32_t BdId;
    uint32_t VniId;    // 0: none
    uint32_t ifIndex;  // its layer-3 interface; 0: none
    uint32_t BdAttr;
    bool isConfigured;  // by settings of its own (ARP_SETTING_DOMAIN), whatever they say
    bool knowsMembers;  // all that are configured, or the replay brings them; and so with its VLANs
    bool knowsVlans;
    uint32_t uiFlag;  // 1 while the forwarding engines hold its session
    uint32_t uiVerNo;
    ARP_VR_NODE *vr;
    uint32_t dynamicCount, staticCount, redirectCount;
    DUX_RBT_TREE stBSuppTree;  // its domain hosts, by address
    uint8_t ucVniRegisState;
    uint8_t ucVniSeqErrAckState;
    uint32_t uiVniBatchSeqNo, uiVniRealSeqNo;
    uint32_t uiVniUsrAddNum, uiVniUsrUpdateNum, uiVniUsrDelNum, uiVniUsrSeqErrNum;
    uintptr_t realSeqErrTimer, batchSeqErrTimer;
    DUX_RBT_TREE macHosts;  // its hosts grouped by MAC
    ARP_BD_PKT_STAT pktStat;
    uint32_t uiL2ProxyReqCnt;  // requests that the layer-2 proxy handled
    uint32_t uiExpireTime;     // of layer-2 proxy hosts, seconds
    uint8_t debugFlags;
    DUX_RBT_TREE members;  // ARP_BD_MEMBER, by interface index
    uint32_t uiDaiEnable;
    uint32_t uiCheckType;
    uint32_t uiRateLmt;
    DUX_RBT_TREE boundVlans;  // ARP_BD_VLAN_NODE, by id
    uint8_t collectHostEnable;
};

struct ARP_BD_MEMBER {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
};

struct ARP_BD_VLAN_NODE {
    DUX_RBT_NODE node;
    uint16_t vlanId;
};

/// Finds and walks the bridge domains of a VR.
inline uint32_t ARP_BD_RB_KeyCmp(const ARP_BD_NODE &bd, const uint32_t &bdId)
{
    return ARP_RBT_CompareValue(bd.BdId, bdId);
}

using ARP_BD_TREE = ARP_RBT<&ARP_BD_NODE::node, ARP_BD_RB_KeyCmp>;

/// The bridge domain, or null; the second makes it and gives null only without memory.
ARP_BD_NODE *ARP_BD_GetBD(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
ARP_BD_NODE *ARP_BD_SearchOrCreateBD(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);
ARP_BD_NODE *ARP_BD_GetBdByVniKey(const ARP_VNI_KEY *key, ARP_COMP_CB *ctx);

/// The bridge domain that a packet came from, or null.
ARP_BD_NODE *ARP_BD_GetBDFromLink(const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// The bridge domain that a VLAN is bound to, or 0.
uint32_t ARP_BD_GetBdIdByVlanId(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx);
uint32_t ARP_BD_GetVniIdByBd(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx);

/// The IPv4 address of this device's own tunnel end for the bridge domain, or 0.
uint32_t ARP_BD_GetLocalVtepIPv4(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

/// Binds a layer-3 interface to its bridge domain, and takes it off.
void ARP_BD_SetBdIf(uint32_t bdId, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_BD_DelBdIf(ARP_COMP_CB *ctx, ARP_IFNET *ifnet);

/// Deletes every bridge domain of a VR.
void ARP_BD_DelByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);

/// True when the port is a member of the VLAN.
bool ARP_Check_IsPortVlan(uint32_t ifIndex, uint16_t vlanId, ARP_COMP_CB *ctx);

/// Configuration of bridge domains, with what belongs to them.
uint32_t ARP_BD_CFG_Delete_Bd(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Create_BDConfig(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Delete_BDConfig(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Create_BDL2Proxy(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Create_GlbConfig(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Delete_GlbConfig(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Create_BDVni(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Delete_BDVni(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Create_NveEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_BD_CFG_Delete_NveEntry(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

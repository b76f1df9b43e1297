#pragma once

// An interface, with its settings and all that hangs from it, and the ways to find one.

#include "dux.h"
#include "frame/list.h"
#include "frame/ranges.h"
#include "frame/tree.h"
#include "frame/types.h"
#include "table/interface_entries.h"

struct ARP_IF_DETECT_INFO;
struct ARP_IF_CE_LOCAL;
struct ARP_IF_MAC_UPD_NODE;
struct ARP_IF_RBP_CB;
struct ARP_IFNET_GRA_CFG;
struct ARP_PKT_SND_QUEUE;
struct ARP_PKT_STAT;
struct ARP_RBP_CB;
struct ARP_TBL_ENTRY;
struct ARP_VIPDETCT_BLOCK;

/// Interface types of the interface manager that ARP tells apart (`IfPhyType`).
enum ARP_IF_PHY_TYPE : uint8_t {
    ARP_IF_VLANIF = 15,
    ARP_IF_SUB = 16,      // takes its settings from its main interface
    ARP_IF_VBDIF = 40,    // the layer-3 interface of a bridge domain
    ARP_IF_SILENT = 118,  // never announces itself and never learns
};

/// Bits of `IfStatus`.
enum ARP_IF_STATUS : uint8_t {
    ARP_IF_PROTOCOL_UP = 0x1,
    ARP_IF_SWITCHED_OFF = 0x2,
    ARP_IF_LINK_UP = 0x4,
    ARP_IF_INFO_UP = 0x8,
    ARP_IF_PORT_UP = 0x10,
};

/// `GraSendReason`: why the interface announces itself.
enum ARP_GRA_REASON : uint16_t { ARP_GRA_CAME_UP = 1, ARP_GRA_PERIODIC = 2, ARP_GRA_OTHER = 6 };

/// Which MACs of a packet must be those of its Ethernet frame.
enum ARP_MAC_VALID : uint8_t { ARP_MAC_VALID_SOURCE = 0x2, ARP_MAC_VALID_DESTINATION = 0x4 };

constexpr uint8_t ARP_IF_AUTH_HOSTS = 1, ARP_IF_AUTH_VLINK = 2;  // AuthFlag

/// How entries of an interface are probed and how long they live.
struct ARP_IF_DETECT_INFO {
    uint8_t ArpProbeEnable;
    uint8_t ArpProbeMode;      // 0: as the main interface or the VR has it; so for the values below
    uint8_t ArpProbeTimes;     // 3
    uint8_t ArpProbeInterval;  // 5, seconds
    uint32_t ArpExpireTime;    // the component's default, seconds
    uint16_t ArpFakeTime;      // 3; of incomplete entries
};

constexpr uint8_t ARP_PORT_ONLY = 0x2;  // Portflag: the interface exists only as a port

/// Bits of `portSetFlag`: what such a port is needed for.
enum ARP_PORT_NEED : uint8_t {
    ARP_PORT_FOR_VLANS = 0x1,  // that it is in
    ARP_PORT_FOR_MFF = 0x2,
    ARP_PORT_FOR_VLAN_TRUST = 0x4,
    ARP_PORT_FOR_TRUST = 0x8,
    ARP_PORT_FOR_LIMIT = 0x10,
    ARP_PORT_FOR_SECURITY = 0x20,
    ARP_PORT_FOR_FAST_REPLY = 0x40,
};

enum ARP_IF_EXT : uint8_t {
    ARP_IF_EXT_AUTHENTICATION = 0x1,  // exists only for authentication
    ARP_IF_EXT_LIMIT_ALARM = 0x2,     // its entry-limit alarm is raised
};

/// The settings of an interface: what others may copy as a whole.
struct ARP_IFNET_SETTINGS {
    uint32_t VrIndex;
    uint32_t VrfIndex;
    uint32_t GroupId;
    uint32_t MainIfIndex;
    uint32_t IfCfgWord6, IfCfgWord8;
    uint8_t IfPhyType;  // ARP_IF_PHY_TYPE and others
    uint8_t IfType;
    uint8_t SubIfVlanType;  // 1, 2 and 7: users are traced
    uint8_t IfServType;     // port roles: 0x1 and 0x2 MAC-forced forwarding, 0x4 fast reply, 0x8 trusted
    ARP_MAC MacAddr;
    uint8_t HWMCFlag;
    uint8_t IfKpiRegStatus;
    uint32_t IfVlanID;  // VLAN of a VLANIF, bridge domain of a VBDIF
    uint16_t MinPeVid, MinCeVid;
    uint8_t IfStatus;  // ARP_IF_STATUS
    uint8_t AuthFlag;  // hosts are authenticated; virtual addresses are detected too
    uint8_t Portflag;  // ARP_PORT_ONLY
    uint8_t ArpProxyFlag;
    uint16_t WaitSendNum;
    uint8_t IfExtFlag;  // ARP_IF_EXT
    uint8_t DistriEnable;
    uint8_t ActiveMode;
    uint8_t replyStrict;
    bool addressesMissing;  // some of them found no memory: they are asked for again
    uint8_t portSetFlag;    // ARP_PORT_NEED
    uint8_t ArpBCastEnable;
    uint8_t ArpFixType;
    uint8_t backupState;  // of its remote-backup profile
    ARP_IF_DETECT_INFO detect;
    uint8_t MissAmerStep;
    uint8_t VlinkFlag;  // ARP_VLINK
    ARP_IF_CE_LOCAL *ceLocal;
    uint8_t GenRdTblEn;
    uint8_t BrdcstDetEnable, BrdcstProbTimes, BrdcstProbInterval;
    uint8_t ArpStrictLearn;  // 1: off, 3: as the VR has it
    uint8_t ArpLearnCheck;
    uint8_t ArpMacValid;  // ARP_MAC_VALID
    uint8_t DropGratArp;
    uint32_t ArpStaNum, ArpDynNum, ArpBackupNum, ArpControlNum, ArpRedirectNum;
    ARP_LIST vips;   // ARP_VRRP_VIP_NODE
    ARP_LIST lbrgs;  // ARP_LBRG_ENTRY
    struct ARP_IF_DBG_INFO *debug;
    ARP_PKT_STAT *pktStat;
    struct ARP_IF_ETH_TAG *ethTag;
    struct ARP_IF_VC_BITMAP *vcDown;
    uint16_t GraSendReason;  // ARP_GRA_REASON
    uint8_t CtlTblEn;
    uint32_t VlinkPolicyId;  // all ones: none
    uint8_t TblDelMode;
    uint8_t IpUnnumber;
    uint8_t MemIfDelMode;
    uint8_t ucDistriFlag;  // who made it a distributed gateway
    uint32_t CollectHostFlag;
    uint8_t SendGraArpFlag;
};

/// An interface or port, with all that belongs to it.
struct ARP_IFNET : ARP_IFNET_SETTINGS {
    uint32_t IfIndex;        // never 0
    DUX_RBT_NODE node;       // all interfaces, by index
    DUX_RBT_NODE subNode;    // sub-interfaces, by their main interface
    uint8_t SendGraStatus;   // 1 until its NAT addresses are announced
    uint16_t PktSndRate;     // packets a second
    uint32_t pktPayloadVal;  // all ones: as the VR has it
    ARP_IF_ENTRIES entries;
    ARP_LIST fakeEntries;      // incomplete ones, oldest first
    DUX_RBT_TREE pvs;          // ARP_PV of a port, by VLAN
    uint32_t pvsToldBy;        // on the standby: the primary's last message that named them
    ARP_LIST policies;         // ARP_IF_POLICY, by address
    DUX_RBT_TREE policyTree;   // the first one of each address
    uint64_t networkPrefixes;  // prefix lengths of its networks, and of its VRRP addresses, one bit each
    uint64_t vrrpPrefixes;
    ARP_LIST limits;           // ARP_IF_TBL_LIMIT
    DUX_RBT_TREE limitTree;    // the same, by VLAN
    DUX_RBT_TREE ipConflicts;  // ARP_IP_CONFLICT_NODE
    ARP_LIST userTraces;
    DUX_RBT_TREE vipTree;              // the vips, by address
    ARP_IF_MAC_UPD_NODE *macUpdate;    // while it changed its MAC lately
    ARP_IFNET_GRA_CFG *announcements;  // its periodic ones, or null
    uintptr_t waitSendTimer;
    DUX_RBT_TREE penalties;  // ARP_MISS_AMER_NODE
    ARP_RBP_CB *rbp;         // its remote-backup profile
    ARP_LINK rbpLink;
    ARP_IF_RBP_CB *rbpCb;
    uint8_t rbpIsOwn;        // it has the profile itself, not through its main interface
    uint8_t rbpThroughMain;  // its sub-interfaces have it too, unless they have one of their own
    uint8_t rbpRequestPending;
    uintptr_t rbpRequestTimer;
    ARP_LIST rbpBuffer;
    ARP_RANGES dot1qRanges;  // VLANs whose hosts it takes from the backup peer
    ARP_VIPDETCT_BLOCK *vipDetect;
    ARP_LINK sndQueueLink;
    ARP_PKT_SND_QUEUE *sndQueue;
    uint8_t ifDownResidual;  // a mark that maintainers set; nothing acts on it
};

/// A port for management alone: its packets come over no forwarding node, and flushes of its own are told of it.
inline bool ARP_IFNET_IsManagement(const ARP_IFNET *ifnet)
{
    return ifnet->IfType == 26 || ifnet->IfType == 33;
}

/// A sub-interface that ends VLANs or pairs of them.
inline bool ARP_IFNET_EndsVlans(const ARP_IFNET *ifnet)
{
    return ifnet->SubIfVlanType == 1 || ifnet->SubIfVlanType == 2 || ifnet->SubIfVlanType == 7;
}

/// Its hosts are reported to user management.
inline bool ARP_IFNET_ReportsHosts(const ARP_IFNET *ifnet)
{
    return ifnet->AuthFlag == ARP_IF_AUTH_HOSTS || ifnet->AuthFlag == ARP_IF_AUTH_VLINK;
}

/// Whether the interface may send a broadcast: VLAN terminations only when they are told to.
inline bool ARP_IFNET_MayBroadcast(const ARP_IFNET *ifnet)
{
    return !ARP_IFNET_EndsVlans(ifnet) || ifnet->ArpBCastEnable == 1 || ifnet->IfPhyType == 35 ||
           ifnet->IfPhyType == 36;
}

struct ARP_IF_DBG_INFO {
    uint8_t DbgFlag;  // ARP_DEBUG_TYPE
    uint8_t IpFilter;
    uint32_t IpAddr;
};

struct ARP_IF_ETH_TAG {
    uint8_t EthLinkType;
    uint16_t EthPVid;
};

/// One bit a VLAN: its virtual circuit is down.
struct ARP_IF_VC_BITMAP {
    uint8_t bit[512];
};

/// All interfaces, and those whose sub-interfaces must be told of them.
struct ARP_IFNET_BLOCK {
    DUX_RBT_TREE interfaces;  // ARP_IFNET
    DUX_RBT_TREE subs;        // those that have a main interface, by that
    ARP_IFNET *found[1024];   // the last ones looked up, by the end of their index: packets ask for the same ones
    DUX_RBT_TREE spread;      // main interfaces that wait for the spreading job
    ARP_LIST macUpdates;      // interfaces that changed their MAC lately
    uint32_t graSent;         // gratuitous packets in this second
    bool natGraWaits;         // some interface may still have to announce its NAT addresses
    uintptr_t macUpdateTimer;
    uint32_t issuState, subIssuState;  // both 0 unless the device is being upgraded in service
};

/// Finds and walks interfaces: ARP_IFNET_TREE::First(ctx->ifnet->interfaces)
inline uint32_t ARP_IFNET_RB_KeyCmp(const ARP_IFNET &ifnet, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(ifnet.IfIndex, ifIndex);
}

using ARP_IFNET_TREE = ARP_RBT<&ARP_IFNET::node, ARP_IFNET_RB_KeyCmp>;

constexpr uint32_t ARP_IFNET_NULL = 0x30001, ARP_IFNET_UNKNOWN = 0x30004;

uint32_t ARP_IFNET_Init(ARP_COMP_CB *ctx);
uint32_t ARP_IFNET_DeInit(ARP_COMP_CB *ctx);

/// The interface with this index, or null.
ARP_IFNET *ARP_IFNET_GetIfByIfIndex(uint32_t ifIndex, ARP_COMP_CB *ctx);
ARP_IFNET *ARP_IFNET_GetIfnetByIfKey(const uint32_t *ifIndex, ARP_COMP_CB *ctx);

/// A new interface with its defaults; null for index 0, one that is there already, or without memory.
ARP_IFNET *ARP_IFNET_CreateIfnet(const uint32_t *ifIndex, ARP_COMP_CB *ctx);
ARP_IFNET *ARP_IFNET_SearchOrCreateIfnet(const uint32_t *ifIndex, ARP_COMP_CB *ctx);

/// The same for an interface that is known only as a port so far; a new one is subscribed.
ARP_IFNET *ARP_IFNET_SearchOrCreatePort(const uint32_t *ifIndex, uint32_t vrId, ARP_COMP_CB *ctx);

/// Moves an interface to another VR, with what that VR keeps for it.
void ARP_IFNET_SetVr(ARP_IFNET *ifnet, uint32_t vrId, ARP_COMP_CB *ctx);

/// Makes an interface a sub-interface (with 0, of none).
void ARP_IFNET_SetMain(ARP_IFNET *ifnet, uint32_t mainIfIndex, ARP_COMP_CB *ctx);

/// The sub-interfaces of one, by index; null after the last.
ARP_IFNET *ARP_IFNET_FirstSub(uint32_t mainIfIndex, ARP_COMP_CB *ctx);
ARP_IFNET *ARP_IFNET_NextSub(const ARP_IFNET *sub, ARP_COMP_CB *ctx);

/// Deletes an interface with all that belongs to it.
void ARP_IFNET_DelIfnet(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Deletes a record that existed only as a port and that no setting needs any more.
void ARP_IFNET_DeletePort(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Keep a port for something (ARP_PORT_NEED), and no longer. An interface that is known for more stays anyway.
ARP_IFNET *ARP_IFNET_NeedPort(uint32_t ifIndex, uint32_t vrId, uint8_t need, ARP_COMP_CB *ctx);
void ARP_IFNET_ReleasePort(ARP_IFNET *port, uint8_t need, ARP_COMP_CB *ctx);

/// True when the interface is up, by the state bit that the product goes by.
bool ARP_IFNET_IsUp(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The interface type; that of the main interface for a sub-interface, 255 for null.
uint32_t ARP_IFNET_GetIfType(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint8_t ARP_IFNET_GetIfServerType(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// The interface's own value, or that of its VR.
uint8_t ARP_IFNET_GetArpFixType(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The bytes that fill up the interface's packets: as configured, but no more than a jumbo frame has room for.
uint32_t ARP_IFNET_GetPktPayloadLen(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx);

/// Blocks that are made when first asked for; null without memory.
ARP_PKT_STAT *ARP_IFNET_GetPktStat(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
ARP_IF_DBG_INFO *ARP_IFNET_GetIfnetDbgInfo(const uint32_t *ifIndex, ARP_COMP_CB *ctx);

/// How entries of the interface are probed and aged, its VR's and main interface's defaults merged in.
void ARP_IFNET_GetIfDetectInfo(const ARP_IFNET *ifnet, ARP_IF_DETECT_INFO *detect, ARP_COMP_CB *ctx);

/// Adjusts such settings for one entry.
void ARP_IFNET_ModifyDetectInfo(const ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_IF_DETECT_INFO *detect,
                                ARP_COMP_CB *ctx);

/// After how many seconds probing starts.
uint32_t ARP_IFNET_GetIfArpProbeTime(const ARP_IF_DETECT_INFO *detect, ARP_COMP_CB *ctx);
bool ARP_IFNET_IsUserTraceIf(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
bool ARP_IFNET_IsMuxVlanIf(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The next interface of a VR that has an address and is not switched off.
ARP_IFNET *ARP_IFNET_GetNextIfByIfIndex(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx);

/// Main interfaces whose sub-interfaces the spreading job still has to take down. 0: none.
void ARP_IFNET_AddSpreadIf(uint32_t ifIndex, ARP_COMP_CB *ctx);
uint32_t ARP_IFNET_GetFirstSpreadIf(const ARP_COMP_CB *ctx);
void ARP_IFNET_DelSpreadIf(uint32_t ifIndex, ARP_COMP_CB *ctx);
void ARP_IFNET_DelAllSpreadIf(ARP_COMP_CB *ctx);

/// A random number below the limit.
uint32_t ARP_IFNET_RAND(uint32_t limit, ARP_COMP_CB *ctx);

// ---- no caller in the component

/// Copies an interface's settings out.
uint32_t ARP_IFNET_GetIfnetDataInfo(const uint32_t *ifIndex, ARP_IFNET_SETTINGS *settings, ARP_COMP_CB *ctx);

uint32_t ARP_IFNET_GetIfVrId(const uint32_t *ifIndex, uint32_t *vrId, ARP_COMP_CB *ctx);

/// After how many seconds probing starts, and when the entry expires.
uint32_t ARP_IFNET_GetIfArpAgingTime(const ARP_IFNET *ifnet, uint32_t *probeTime, uint32_t *expireTime,
                                     ARP_COMP_CB *ctx);

/// Which interfaces a scan is about: type 1 the sub-interfaces of one, any other known type all of them.
struct ARP_IF_SCAN_COND {
    uint8_t type;
    uint32_t ifIndex;
};
using ARP_IF_SCAN_PROC = uint32_t (*)(ARP_IFNET *ifnet, uintptr_t argument1, uintptr_t argument2, ARP_COMP_CB *ctx);

/// Hands every interface that matches to the handler, which may delete it.
uint32_t ARP_IFNET_ProcIfByCond(const ARP_IF_SCAN_COND *condition, ARP_IF_SCAN_PROC handler, uintptr_t argument1,
                                uintptr_t argument2, ARP_COMP_CB *ctx);

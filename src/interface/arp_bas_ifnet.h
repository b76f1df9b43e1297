#pragma once

#include "dux.h"
#include "frame/list.h"
#include "frame/types.h"

struct ARP_IF_CE_LOCAL;
struct ARP_IF_RBP_CB;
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

/// How entries of an interface are probed and how long they live.
struct ARP_IF_DETECT_INFO {
    uint8_t ArpProbeEnable;
    uint8_t ArpProbeMode;      // 0: as the main interface or the VR has it; so for the values below
    uint8_t ArpProbeTimes;     // 3
    uint8_t ArpProbeInterval;  // 5, seconds
    uint32_t ArpExpireTime;    // the component's default, seconds
    uint16_t ArpFakeTime;      // 3; of incomplete entries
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
    uint8_t AuthFlag;  // 1: hosts are authenticated; 2: virtual addresses are detected too
    uint8_t Portflag;  // 0x2: exists only as a port
    uint8_t ArpProxyFlag;
    uint16_t WaitSendNum;
    uint8_t IfExtFlag;  // 0x1: exists only for authentication; 0x2: entry-limit alarm raised
    uint8_t DistriEnable;
    uint8_t ActiveMode;
    uint8_t replyStrict;
    uint8_t portSetFlag;  // what keeps a port record alive
    uint8_t ArpBCastEnable;
    uint8_t ArpFixType;
    uint8_t backupState;  // of its remote-backup profile
    ARP_IF_DETECT_INFO detect;
    uint8_t MissAmerStep;
    uint8_t VlinkFlag;
    ARP_IF_CE_LOCAL *ceLocal;
    uint8_t GenRdTblEn;
    uint8_t BrdcstDetEnable, BrdcstProbTimes, BrdcstProbInterval;
    uint8_t ArpStrictLearn;  // 3: as the VR has it
    uint8_t ArpLearnCheck;
    uint8_t ArpMacValid;
    uint8_t DropGratArp;
    uint32_t ArpStaNum, ArpDynNum, ArpBackupNum, ArpControlNum, ArpRedirectNum;
    ARP_LIST vips;   // ARP_VRRP_VIP_NODE
    ARP_LIST lbrgs;  // ARP_LBRG_ENTRY
    struct ARP_IF_DBG_INFO *debug;
    ARP_PKT_STAT *pktStat;
    struct ARP_IF_ETH_TAG *ethTag;
    struct ARP_IF_VC_BITMAP *vcDown;
    uint16_t GraSendReason;  // 1 came up, 2 periodic, 6 otherwise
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
    uint32_t IfIndex;   // never 0
    DUX_RBT_NODE node;  // all interfaces, by index
    uint8_t SendGraStatus;
    uint16_t PktSndRate;         // packets a second
    uint32_t pktPayloadVal;      // all ones: as the VR has it
    DUX_RBT_TREE linkedEntries;  // every entry on the interface, static ones too
    DUX_RBT_TREE ownEntries;     // those the interface owns: all but static ones
    ARP_LIST fakeEntries;        // incomplete ones, oldest first
    DUX_RBT_TREE pvs;            // ARP_PV of a port, by VLAN
    ARP_LIST policies;           // ARP_IF_POLICY
    ARP_LIST limits;             // ARP_IF_TBL_LIMIT
    ARP_LIST ipConflicts;        // ARP_IP_CONFLICT_NODE
    ARP_LIST macIpConflicts;     // ARP_MAC_IP_CONFLICT_NODE
    ARP_LIST userTraces;
    uintptr_t waitSendTimer;
    DUX_RBT_TREE penalties;  // ARP_MISS_AMER_NODE
    ARP_RBP_CB *rbp;         // its remote-backup profile
    ARP_LINK rbpLink;
    ARP_IF_RBP_CB *rbpCb;
    uint8_t rbpThroughMain;
    uint8_t rbpRequestPending;
    uintptr_t rbpRequestTimer;
    ARP_LIST rbpBuffer;
    ARP_LIST *dot1qRanges;  // ARP_IF_DOT1Q_RANGE, or null
    ARP_VIPDETCT_BLOCK *vipDetect;
    DUX_RBT_NODE sndQueueNode;
    ARP_LINK sndQueueLink;
    ARP_PKT_SND_QUEUE *sndQueue;
};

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

struct ARP_IF_DOT1Q_RANGE {
    ARP_LINK link;
    uint16_t first, last;
};

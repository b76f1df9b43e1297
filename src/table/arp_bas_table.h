#pragma once

// What is known of an address, and how entries are found, walked and counted. Making, changing and ending them is left
// to arp_bas_table_add, _update and _delete, their time to lifetime.

#include "dux.h"
#include "frame/bridge.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"
#include "frame/wheels.h"

struct ARP_IFNET;
struct ARP_PV;
enum ARP_TBL_TYPE : uint8_t {
    ARP_TBL_TYPE_STATIC = 1,
    ARP_TBL_TYPE_DYNAMIC = 2,  // learnt, or being resolved
    ARP_TBL_TYPE_BACKUP = 3,   // from the backup peer
    ARP_TBL_TYPE_IF = 4,       // an interface's own address
    ARP_TBL_TYPE_FAKE = 6,     // no entry has it: counts the incomplete ones
    ARP_TBL_TYPE_CTL = 7,      // a flow towards a domain host
    ARP_TBL_TYPE_RD = 8,       // redirects to a remote domain host
};

enum ARP_TBL_STATUS : uint8_t {
    ARP_TBL_STATUS_FAKE = 1,
    ARP_TBL_STATUS_RESOLVED = 2,
};

/// Why an entry changed last, or went.
enum ARP_TBL_REASON : uint16_t {
    ARP_TBL_REASON_OTHER,
    ARP_TBL_REASON_PACKET,
    ARP_TBL_REASON_REMOTE,
    ARP_TBL_REASON_EXPIRE,
    ARP_TBL_REASON_PV_DEL,
    ARP_TBL_REASON_DEL_IP,
    ARP_TBL_REASON_IF_DOWN,
    ARP_TBL_REASON_RESET,
    ARP_TBL_REASON_IF_DEL,
    ARP_TBL_REASON_MAC_MSG,
    ARP_TBL_REASON_PV_DOWN,
    ARP_TBL_REASON_CHECK_FAIL,
    ARP_TBL_REASON_CFG,
    ARP_TBL_REASON_VPN_CHANGE,
    ARP_TBL_REASON_MISS_MSG,
    ARP_TBL_REASON_VLAN_FLUSH,
    ARP_TBL_REASON_VRRP,
    ARP_TBL_REASON_MULTIPORT,
    ARP_TBL_REASON_LOCAL_CE,
    ARP_TBL_REASON_RGM_MSG,
    ARP_TBL_REASON_PV_DISCARD,
    ARP_TBL_REASON_CONTROLLER,
    ARP_TBL_REASON_SUB_VLAN_DEL,
    ARP_TBL_REASON_DOT1Q_DEL,
    ARP_TBL_REASON_PORT_LINK_CHANGE,
    ARP_TBL_REASON_REDIRECT,
    ARP_TBL_REASON_IF_DOWN_RES,
    ARP_TBL_REASON_EXPIRE_RES,
    ARP_TBL_REASON_BD_MEMBER_DOWN,
    ARP_TBL_REASON_DATAAGT,
    ARP_TBL_REASON_DFS,
    ARP_TBL_REASON_GRATUITOUS,
    ARP_TBL_REASON_BD_BIND_VLAN_DELETE,
    ARP_TBL_REASON_COUNT,
};

/// How an entry's packets are wrapped.
enum ARP_TBL_ENCAP : uint8_t {
    ARP_TBL_ENCAP_NONE = 0,
    ARP_TBL_ENCAP_IPV4 = 3,
    ARP_TBL_ENCAP_IPV4_VXLAN = 4,
    ARP_TBL_ENCAP_IPV6 = 5,
};

enum ARP_TBL_FIX : uint8_t {
    ARP_TBL_FIX_INTERFACE = 0x01,  // bound to a configured interface
    ARP_TBL_FIX_VLAN = 0x02,       // configured with a VLAN, which it keeps
    ARP_TBL_FIX_FLOW = 0x04,
    ARP_TBL_FIX_BD_VLAN = 0x08,  // VLAN, port and port/VLAN are made for it
    ARP_TBL_FIX_DOMAIN = 0x10,   // configured as the host of a bridge domain,
    ARP_TBL_FIX_IPV6 = 0x20,     // or as one behind an IPv6 tunnel
};

enum ARP_TBL_CONTROL : uint8_t {
    ARP_TBL_CONTROL_INVALID = 0x01,  // a static entry that can't hold: not announced
    ARP_TBL_CONTROL_MULTIPORT = 0x02,
    ARP_TBL_CONTROL_DETECTED = 0x04,
    ARP_TBL_CONTROL_CONST_SEND = 0x08,
    ARP_TBL_CONTROL_SHORT = 0x10,  // lives less than 30 seconds
};

enum ARP_TBL_CPLX : uint16_t {
    ARP_TBL_CPLX_HEARD = 0x02,      // from a packet of its own
    ARP_TBL_CPLX_SUPP_HOST = 0x80,  // a domain host too
};

enum ARP_TBL_SUB_TYPE : uint8_t {
    ARP_TBL_SUB_REMOTE_BD = 0x01,
    ARP_TBL_SUB_PUSHED = 0x02,  // by the data agent
    ARP_TBL_SUB_BACKUP_PENDING = 0x04,
    ARP_TBL_SUB_PV_BY_PE_VID = 0x08,
};

enum ARP_TBL_SOURCE : uint8_t {
    ARP_TBL_SOURCE_PEER = 0x02,     // learnt from the M-LAG peer
    ARP_TBL_SOURCE_PEER_IF = 0x04,  // its interface address
};

/// Which limits on learnt hosts count an entry now.
enum ARP_TBL_LIMITED : uint8_t {
    ARP_TBL_LIMITED_BY_IF = 0x1,
    ARP_TBL_LIMITED_BY_PV = 0x2,
};

/// Ordered by IpAddr, VrfIndex, VrIndex, ArpType.
struct ARP_TBL_KEY {
    uint32_t IpAddr;
    uint32_t VrIndex;
    uint32_t VrfIndex;
    uint8_t ArpType;    // ARP_TBL_TYPE
    uint16_t CplxType;  // ARP_TBL_CPLX; no part of the order
};

struct ARP_TBL_ENTRY;

/// The tunnel that an entry leads through; the entry owns it.
struct ARP_TBL_TNL_INFO {
    uint8_t TunnelType;
    uint32_t TunnelVrfId;
    uint32_t TunnelId;
    uint32_t TunnelEncapId;
    uint32_t TunnelSrcIp, TunnellDstIp;
    uint8_t TunnelSrcIpv6[16], TunnellDstIpv6[16];
    ARP_TBL_ENTRY *entry;
    ARP_LIST *list;  // of a VXLAN tunnel, that holds it, or null
    ARP_LINK link;
};

/// What is known of one IPv4 address. What holds an entry and counts it is noted in it, and only the functions of
/// arp_bas_table_add.h tie and untie it. Large devices have a hundred thousand: what only some need hangs from it.
struct ARP_TBL_ENTRY {
    // What lookups read stands together, and behind it what the packets of a known host read and write: in a large
    // table each line of memory costs more than all comparisons.
    DUX_RBT_NODE node;  // the static tree, or its interface's own tree
    ARP_TBL_KEY key;
    ARP_TBL_ENTRY *indexNext;
    ARP_IFNET *owner;  // whose own tree holds it; null for static entries

    ARP_IFNET *ifnet;      // that it is linked to, or null
    ARP_PV *pv;            // the port/VLAN that it hangs from, or null
    uint32_t IfIndex;      // 0 while it is on no interface
    uint32_t WorkIfIndex;  // the port behind which the MAC sits
    uint32_t uiWorkMainIfIndex;
    uint32_t BridgeID;  // bridge domain or VLAN
    uint16_t PeVid, CeVid;
    uint16_t EgressNickName;
    uint16_t limitVlan;  // the VLAN whose limit on the interface counts it, or 0
    ARP_MAC MacAddr;
    uint8_t sharesAddress : 1;  // the next one in the index has the same address, on any interface and of any type
    uint8_t limited : 2;        // ARP_TBL_LIMITED
    uint8_t DelFlag : 1;        // waits for its deletion
    uint8_t UpDateFlag : 1;
    uint8_t MlagBatchFlag : 1;
    uint8_t BridgeType;  // ARP_LINK_KIND_BD: learnt in a bridge domain
    uint8_t NetRole;
    uint8_t UnAgeing;  // never expires
    uint8_t TimeoutType;
    uint8_t Encaptype;        // ARP_TBL_ENCAP
    uint8_t ArpStatusFlag;    // ARP_TBL_STATUS
    uint8_t FixFlag;          // ARP_TBL_FIX
    uint8_t FlushFilterFlag;  // receivers that never hear of it
    uint8_t TblControlFlag;   // ARP_TBL_CONTROL
    uint8_t AskTimes;
    uint8_t reason;        // ARP_TBL_REASON
    uint8_t TableSubType;  // ARP_TBL_SUB_TYPE
    uint8_t SendFlag;      // receivers to be told when it leaves the wait list
    uint8_t UpdSuppFlag;
    uint8_t Source;  // ARP_TBL_SOURCE
    uint8_t ActiveMode;
    uint8_t UpdSuppLevel;
    uint8_t DelayDetectTimes;

    uint32_t ExpireTime;
    uint32_t ItermVer;
    uint32_t FlowId;  // all ones: none
    ARP_TWL_NODE timer;
    ARP_TBL_TNL_INFO *tunnel;  // the last that a packet of a known host reads

    uint32_t LastUpdateTick, LastHiUpdateTick;
    uint32_t SendAckUnlockTime;
    uint32_t ConstSendCnt;
    uint32_t TblVer;
    uint32_t LearnTime;
    uint32_t MlagId;
    union {
        uint32_t FakeFailCnt;     // of an incomplete one
        uint32_t proxyAskSecond;  // when a proxy last looked for an unplaced static entry's host; 0: never
    };
    ARP_LINK pvLink;
    ARP_LINK waitLink;
    union {
        DUX_RBT_NODE ifNode;      // static ones: those on an interface
        struct {                  // all others:
            ARP_LINK fakeLink;    // incomplete entries of the component
            ARP_LINK ifFakeLink;  // and of its owner
        };
    };
};
static_assert(sizeof(ARP_TBL_ENTRY) <= 272);

/// A static entry that was found on an interface without being configured for it.
inline bool ARP_ENTRY_IsUnboundStatic(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_STATIC && !(entry->FixFlag & ARP_TBL_FIX_INTERFACE) &&
           entry->IfIndex != 0;
}

/// A static entry that is configured for its interface.
inline bool ARP_ENTRY_IsBoundStatic(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_STATIC && (entry->FixFlag & ARP_TBL_FIX_INTERFACE);
}

/// Learnt from packets, here or by the backup peer.
inline bool ARP_ENTRY_IsLearnt(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry->key.ArpType == ARP_TBL_TYPE_BACKUP;
}

inline bool ARP_ENTRY_IsIncomplete(const ARP_TBL_ENTRY *entry)
{
    return entry->ArpStatusFlag == ARP_TBL_STATUS_FAKE;
}

inline uint16_t ARP_ENTRY_Vlan(const ARP_TBL_ENTRY *entry)
{
    return ARP_BRIDGE_Vlan(entry->BridgeType, entry->BridgeID);
}

inline uint32_t ARP_ENTRY_Domain(const ARP_TBL_ENTRY *entry)
{
    return ARP_BRIDGE_Domain(entry->BridgeType, entry->BridgeID);
}

/// Waits for the table job to delete it.
inline bool ARP_ENTRY_IsDoomed(const ARP_TBL_ENTRY *entry)
{
    return entry->DelFlag == 1 && entry->waitLink.Linked();
}

inline bool ARP_ENTRY_HasTunnel(const ARP_TBL_ENTRY *entry)
{
    return entry->Encaptype >= ARP_TBL_ENCAP_IPV4 && entry->Encaptype <= ARP_TBL_ENCAP_IPV6 && entry->tunnel;
}

/// What a packet, a peer or a configuration tells about an address. Zeroed before it is filled.
struct ARP_TBL_DATA {
    uint32_t IfIndex;
    uint32_t WorkIfIndex;
    uint32_t uiWorkMainIfIndex;
    uint32_t BridgeID;
    uint8_t syncFlags;  // 0x07 from the M-LAG peer, 0x10 clears the entry's peer mark
    uint16_t PeVid, CeVid;
    uint16_t EgressNickName;
    uint8_t NetRole, UnAgeing, TimeoutType;
    uint8_t TunnelType;  // ARP_TUNNEL_IPV4 and so on, else 0
    uint32_t TunnelVrfId, TunnelId, TunnelEncapId;
    uint32_t TunnelSrcIp, TunnellDstIp;
    ARP_MAC MacAddr;
    uint8_t ArpStatusFlag, FixFlag, DelFlag;
    uint8_t TblControlFlag, FlushFilterFlag, AskTimes;
    uint32_t LastHiUpdateTick, LastUpdateTick;
    uint32_t ExpireTime, SendAckUnlockTime, ConstSendCnt;
    uint32_t ItermVer, FlowId;
    uint8_t Encaptype, BridgeType;
    uint8_t historyKind;  // 1 added, 2 updated
    uint8_t TableSubType;
    uint16_t reason;
    uint8_t Source;
    uint8_t targetType;
    uint8_t TunnelSrcIpv6[16], TunnellDstIpv6[16];
    uint32_t MlagId;
    uint8_t ActiveMode;
    uint8_t UpdSuppFlag;
};

inline uint16_t ARP_DATA_Vlan(const ARP_TBL_DATA *data)
{
    return ARP_BRIDGE_Vlan(data->BridgeType, data->BridgeID);
}

inline uint32_t ARP_DATA_Domain(const ARP_TBL_DATA *data)
{
    return ARP_BRIDGE_Domain(data->BridgeType, data->BridgeID);
}

/// The order of entries, as a comparator tells it: of the searched key beside the entry's.
inline uint32_t ARP_TABLE_RB_KeyCmp(const ARP_TBL_KEY &entry, const ARP_TBL_KEY &key)
{
    if (entry.IpAddr != key.IpAddr) [[likely]] {
        return key.IpAddr > entry.IpAddr ? ARP_RBT_LARGER : ARP_RBT_SMALLER;
    }
    return ARP_RBT_Order(ARP_RBT_CompareValue(entry.VrfIndex, key.VrfIndex),
                         ARP_RBT_CompareValue(entry.VrIndex, key.VrIndex),
                         ARP_RBT_CompareValue(entry.ArpType, key.ArpType));
}

inline uint32_t ARP_TABLE_RB_EntryCmp(const ARP_TBL_ENTRY &entry, const ARP_TBL_KEY &key)
{
    return ARP_TABLE_RB_KeyCmp(entry.key, key);
}

/// Find and walk entries: in the trees that own them, and the static ones on an interface. For all on an interface see
/// interface_entries.h.
using ARP_TBL_TREE = ARP_RBT<&ARP_TBL_ENTRY::node, ARP_TABLE_RB_EntryCmp>;
using ARP_TBL_STATIC_TREE = ARP_RBT<&ARP_TBL_ENTRY::ifNode, ARP_TABLE_RB_EntryCmp>;

/// Where a walk over all entries stands.
struct ARP_TBL_RESUME_KEY {
    uint32_t ipAddr, vrId, vrfIndex;
    uint32_t type;  // 0: at the start
    uint32_t ifIndex;
};

/// All entries by their address alone.
struct ARP_TBL_INDEX {
    ARP_TBL_ENTRY **buckets;
    uint32_t bits;  // of their number
    uint32_t count;
    uint64_t seed;
    ARP_TBL_ENTRY *few[64];  // the buckets of a small table
};

/// The trees, lists and counts of all entries.
struct ARP_TABLE_BLOCK {
    DUX_RBT_TREE staticEntries;
    DUX_RBT_TREE invalidStatic;  // static configurations that could not hold
    ARP_TBL_INDEX index;
    ARP_LIST fakeEntries;  // incomplete ones, oldest first
    ARP_LIST waitList;     // for the table job
    bool leftEntries;      // among them may be deleted ones whose interface went
    uint32_t dynamicCount, staticCount, backupCount, controlCount, redirectCount;
    uint32_t mngDynamicCount;  // on management interfaces, above the maximum
    uint32_t maxDynamic, askedMaxDynamic, maxStatic, maxComponent;
    uint32_t expirePercent;  // from this fill on entries are made to age
    uint32_t FlushProbeNum;  // entries probed at once since the last reset
    uint32_t freedEntries;   // how many parked static entries may be tried again
    bool parkedForMemory;    // some of them are tried again soon
    uint32_t freedTotal;     // entries freed ever: while it stands, every pointer to an entry is good
    uint32_t cycleDelay;     // calls of the cycle check that passed by
    ARP_TBL_RESUME_KEY cycleKey;
};

/// Which entries a flush is about: type 1 a VLAN's, 2 those with an egress nickname, 0 all.
struct ARP_TBL_FLUSH_COND {
    uint16_t type;
    uint16_t vlanId;
    uint32_t vrId;
    uint32_t nickName;
};

uint32_t ARP_TABLE_Init(ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_DeInit(ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_WaitCb_Init(ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_WaitCb_DeInit(ARP_COMP_CB *ctx);

/// The text of an ARP_TBL_REASON.
const char *ARP_TABLE_GetReasonName(uint32_t reason);

/// Lookups in the order that each caller prefers: S static, B backup, D dynamic, O control and redirect.
ARP_TBL_ENTRY *ARP_TABLE_LookupTable(const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupStaticTable(const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupDTable(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupDyRdTbl(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupSBDOTbl(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupSDTbl(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupBDOTbl(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);

/// By the key's own type: among all entries on the interface, and among those it owns.
ARP_TBL_ENTRY *ARP_TABLE_LookupTableByIf(const ARP_TBL_KEY *key, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupTableByIfNew(const ARP_TBL_KEY *key, const ARP_IFNET *ifnet);

/// The interface's own address before all others; on one interface, and on any.
ARP_TBL_ENTRY *ARP_TABLE_LookupTableWithoutType(const ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_LookupTableWithoutTypeByIp(const ARP_TBL_KEY *key, ARP_COMP_CB *ctx);

/// Whether an address has an entry on this interface that forwarding can use.
bool ARP_TABLE_HasUsableEntry(const ARP_TBL_KEY &key, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The first resolved dynamic entry of an address on any interface.
ARP_TBL_ENTRY *ARP_TABLE_LookupDTblByIp(const ARP_TBL_KEY *key, ARP_IFNET **ifnet, ARP_COMP_CB *ctx);

/// A walk over all entries that may be announced. It goes on by key when the entry it stood on is gone.
uint32_t ARP_TABLE_GetKeyByTbl(const ARP_TBL_ENTRY *entry, ARP_TBL_RESUME_KEY *key);
ARP_TBL_ENTRY *ARP_TABLE_GetNextTblByKey(const ARP_TBL_RESUME_KEY *key, ARP_COMP_CB *ctx);
ARP_TBL_ENTRY *ARP_TABLE_GetNextTblByNode(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx);

/// Adds up how many learnt hosts new limits have to count, for each VLAN of a range on the interface; for 0 all of it.
void ARP_TABLE_CountLearnt(const ARP_IFNET *ifnet, uint16_t firstVlan, uint16_t lastVlan, uint32_t *counts,
                           ARP_COMP_CB *ctx);

/// Counts the entries of a VR that was just made: some may be older than its record.
void ARP_TABLE_CountForVr(uint32_t vrId, ARP_COMP_CB *ctx);

/// How many addresses are being resolved on an interface.
uint32_t ARP_TABLE_GetFakeArpByIf(const ARP_IFNET *ifnet);

/// Makes the entries of an interface that match the condition time out.
void ARP_TABLE_IF_FlushByCond(ARP_IFNET *ifnet, const ARP_TBL_FLUSH_COND *condition, ARP_COMP_CB *ctx);

/// Counts of the component, by type, and their limits.
uint32_t ARP_TABLE_GetDynEntryNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_GetStaticEntryNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_GetBackupEntryNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_GetRemoteEntryNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_GetRedirectEntryNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_GetMngDynEntryNum(const ARP_COMP_CB *ctx);

/// All of these but static ones: what the maximum of dynamic entries limits.
uint32_t ARP_TABLE_GetLearntEntryNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_Get_TotalNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_GetMaxDynEntryNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_GetMaxComponentEntryNum(const ARP_COMP_CB *ctx);
uint32_t ARP_TABLE_GetExpirePercent(const ARP_COMP_CB *ctx);
void ARP_TABLE_SetMaxDynEntryNum(uint32_t number, ARP_COMP_CB *ctx);
void ARP_TABLE_SetMaxStaEntryNum(uint32_t number, ARP_COMP_CB *ctx);
void ARP_TABLE_SetMaxComponentEntryNum(uint32_t number, ARP_COMP_CB *ctx);
void ARP_TABLE_SetExpirePercent(uint32_t percent, ARP_COMP_CB *ctx);

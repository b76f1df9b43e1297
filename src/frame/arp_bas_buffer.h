#pragma once

// Who is told of a changed entry: changes are noted here, and handed to the receivers' caches at the end of a call. How
// they wait there is told in arp_bas_cache.

#include "frame/types.h"

struct ARP_BSUPP_NODE;
struct ARP_IFNET;
struct ARP_TBL_ENTRY;

/// Who learns of an entry's changes: of another MAC or port all of them. The same numbers name the message caches.
enum ARP_RECEIVER : uint8_t {
    ARP_TO_STANDBY = 0x01,
    ARP_TO_FES = 0x02,
    ARP_TO_EUM = 0x04,
    ARP_TO_TELEMETRY = 0x08,
    ARP_TO_VSTM = 0x10,
    ARP_TO_ALL = 0x1F,     // of this device, for which changes wait in message caches
    ARP_TO_TABLES = 0x0B,  // standby, forwarding engine and telemetry
    ARP_TO_USERS = 0x14,   // user management and the host-route service
    ARP_TO_BACKUP_PEER = 0x20,
    ARP_TO_MLAG_PEER = 0x40,
    ARP_TO_PEERS = 0x60,
};

constexpr uint32_t ARP_CHANGE_ADD = 0, ARP_CHANGE_DELETE = 1, ARP_CHANGE_VERIFY = 2;  // what callers ask for
constexpr uint8_t ARP_BUFF_ADD = 1, ARP_BUFF_DELETE = 2, ARP_BUFF_MODIFY = 4;         // what a record holds

/// One change of an entry on its way to those who must know. Fields are named after the entry's.
struct ARP_BUFF_TBL {
    uint32_t IfIndex;
    uint32_t IpAddr;
    uint8_t operation;  // ARP_BUFF_ADD ...
    uint8_t ArpType;
    uint8_t receivers;  // ARP_RECEIVER
    uint8_t TblControlFlag;
    uint8_t hostKind;  // 0 an entry, 1 a domain host
    ARP_MAC MacAddr;
    uint32_t VrIndex;
    uint32_t VrfIndex;
    uint32_t WorkIfIndex;
    uint32_t uiWorkMainIfIndex;
    uint16_t CplxType;
    uint8_t moveFlag;  // 1: the address is also a domain host there
    uint8_t ActiveMode;
    uint32_t BridgeID;
    uint16_t PeVid;
    uint16_t CeVid;
    uint16_t EgressNickName;
    uint8_t TableSubType;
    uint8_t VeriFlag;
    uint32_t FlowId;
    uint8_t BridgeType;
    uint8_t NetRole;
    uint8_t Encaptype;
    uint8_t TunnelType;
    uint32_t TunnelVrfId;
    uint32_t TunnelId;
    uint32_t TunnelEncapId;  // or the VNI of the bridge domain
    uint32_t TunnelSrcIp;
    uint32_t TunnellDstIp;
    uint8_t TunnelSrcIpv6[16];
    uint8_t TunnellDstIpv6[16];
    uint32_t LastUpdateTick, LastHiUpdateTick;
    uint32_t LearnTime;
    uint32_t ExpireTime;
    uint8_t authSent;  // in the cache of user management: sent, and with which transaction
    uint32_t sentTransNo;
    uint8_t authRefused;  // it said no, and will be asked again
};

constexpr uint32_t ARP_BUFFER_SIZE = 200;

struct ARP_BUFFER_BLOCK {
    uint32_t count;
    ARP_BUFF_TBL record[ARP_BUFFER_SIZE];
};

uint32_t ARP_BUFFER_Init(ARP_COMP_CB *ctx);
uint32_t ARP_BUFFER_DeInit(ARP_COMP_CB *ctx);

/// Tells these receivers that an entry was added or changed (ARP_CHANGE_ADD), goes (ARP_CHANGE_DELETE) or is as it was
/// (ARP_CHANGE_VERIFY). Whoever changes an entry calls this and nothing else; each receiver's own rules decide whether
/// it takes the change. `previousPort` is the port that a moving host leaves.
void ARP_ENTRY_Tell(ARP_TBL_ENTRY *entry, uint32_t change, uint8_t receivers, ARP_IFNET *ifnet, ARP_COMP_CB *ctx,
                    uint32_t previousPort = 0);

/// What of it concerns ARP_TO_ALL: notes the change for those of these receivers that take it; only on the primary
/// board. An entry on the wait list is announced from there. Without an interface the entry's own counts.
void ARP_BUFFER_WriteTbl(ARP_TBL_ENTRY *entry, uint32_t change, uint8_t receivers, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// The same for the entry of a VRRP virtual address, on either board.
void ARP_BUFFER_WriteVrrpTbl(ARP_TBL_ENTRY *entry, uint32_t change, uint8_t receivers, ARP_IFNET *ifnet,
                             ARP_COMP_CB *ctx);

constexpr uint32_t ARP_BSUPP_CHANGE_DELETE = 0x01, ARP_BSUPP_CHANGE_MOVED = 0x08;

/// The same for a domain host, for the host-route service.
void ARP_BUFFER_WriteBsuppTbl(ARP_BSUPP_NODE *host, uint32_t flags, ARP_COMP_CB *ctx);

/// Hands the noted changes to the caches of their receivers.
void ARP_BUFFER_Flush(ARP_COMP_CB *ctx);

/// Builds the record of one change; fails when nobody is left to receive it.
uint32_t ARP_BUFFER_BuildTempBuffTbl(ARP_TBL_ENTRY *entry, uint32_t change, uint8_t receivers, ARP_BUFF_TBL *record,
                                     ARP_COMP_CB *ctx);
void ARP_BUFFER_BuildTempBuffBsuppTbl(ARP_BSUPP_NODE *host, uint32_t flags, ARP_BUFF_TBL *record, ARP_COMP_CB *ctx);

/// Whether user management and the host-route service may hear of an entry: own addresses only where this device alone
/// is the gateway of a bridge domain, static hosts only while they hold.
bool ARP_BUFFER_IsForUsers(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY &entry, uint32_t change, ARP_COMP_CB *ctx);

/// Who follows the hosts of an interface beside the tables: user management where it authorises them, and then the
/// host-route service. That one does too where it collects hosts that nobody authorises.
uint8_t ARP_BUFFER_FollowersOf(const ARP_IFNET *ifnet);

/// True when the host-route service may learn of the entry; `force` passes over the interface's own switch.
bool ARP_Check_IsSendToVstm(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, uint32_t force);

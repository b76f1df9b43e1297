#pragma once

// Remote backup keeps the entries of chosen interfaces in step with a second device. Interfaces under one profile are
// backed up together, over the platform's remote backup service.

#include "context.h"
#include "dux.h"
#include "frame/list.h"
#include "frame/tree.h"
#include "frame/wire.h"

struct ARP_IFNET;

/// What the device does for a profile; the redundancy manager decides.
enum ARP_RBP_STATE : uint8_t {
    ARP_RBP_DEASSERTED = 1,
    ARP_RBP_BACKUP = 2,   // sends its entries
    ARP_RBP_RECEIVE = 3,  // takes the backup peer's
    ARP_RBP_EQUAL = 4,    // both
};

constexpr bool ARP_RBP_Sends(uint8_t state)
{
    return state == ARP_RBP_BACKUP || state == ARP_RBP_EQUAL;
}

constexpr bool ARP_RBP_Receives(uint8_t state)
{
    return state == ARP_RBP_RECEIVE || state == ARP_RBP_EQUAL;
}

/// The format that both devices agreed on.
enum ARP_RBP_VERSION : uint8_t {
    ARP_RBP_V1 = 1,
    ARP_RBP_V2 = 2,
    ARP_RBP_VERQ = 100,
    ARP_RBP_VERQ_COUNTED = 101,  // the messages of a full transfer are counted on both sides
    ARP_RBP_NO_VERSION = 102,    // none yet
};

constexpr uint16_t ARP_RBP_FOR_ARP = 5;  // the kind of our profiles, among others that the service has

constexpr uint8_t ARP_RBP_CHANNEL_UP = 1, ARP_RBP_CHANNEL_DOWN = 2;

/// What is counted, for the component and for each profile.
enum ARP_RBP_STAT : uint32_t {
    ARP_RBP_RCV_V1_REQ_BY_IF = 0,
    ARP_RBP_RCV_V1_REQ_BY_PROFILE = 1,
    ARP_RBP_RCV_V2_REQ_BY_IF = 2,
    ARP_RBP_RCV_V2_REQ_BY_PROFILE = 3,
    ARP_RBP_RCV_V2_ACK_BY_IF = 4,
    ARP_RBP_RCV_V2_ACK_BY_PROFILE = 5,
    ARP_RBP_RCV_V1_DATA = 6,
    ARP_RBP_RCV_V2_DATA = 7,
    ARP_RBP_RCV_UPDATE = 8,
    ARP_RBP_RCV_DELETE = 9,
    ARP_RBP_RCV_DELETE_BY_IF = 10,
    ARP_RBP_SND_V1_REQ_BY_IF = 11,
    ARP_RBP_SND_V1_REQ_BY_PROFILE = 12,
    ARP_RBP_SND_V2_REQ_BY_IF = 13,
    ARP_RBP_SND_V2_REQ_BY_PROFILE = 14,
    ARP_RBP_SND_V2_ACK_BY_IF = 15,
    ARP_RBP_SND_V2_ACK_BY_PROFILE = 16,
    ARP_RBP_SND_UPDATE = 17,
    ARP_RBP_SND_DELETE = 18,
    ARP_RBP_SND_DELETE_BY_IF = 19,
    ARP_RBP_SND_V1_DATA = 20,
    ARP_RBP_SND_V2_DATA = 21,
    ARP_RBP_NO_INTERFACE = 22,
    ARP_RBP_REPLY_FAILED = 23,
    ARP_RBP_FOREIGN_ADDRESS = 24,
    ARP_RBP_STAT_COUNT = 25,
};

/// What happened to a profile: what the service and the redundancy manager told, and what the service was asked for.
struct ARP_RBP_HISTORY {
    uint8_t RcvTcpStateNum, LastTcpState;
    uint8_t RcvVersionNum, LastVersion;
    uint8_t RcvRgmNotifyNum, LastRgmEvent;
    uint8_t SndRegTcpNum, SndUnRegTcpNum, SndLastTcpSrvType, SndCurTcpSrvType;
    uint8_t SndRegNegNum, SndUnRegNegNum;
    uint8_t SndLastNegSrvType, SndLastNegSrvOption, SndCurNegSrvType, SndCurNegSrvOption;
    uint32_t msgNum[ARP_RBP_STAT_COUNT];
};

/// A profile.
struct ARP_RBP_CB : ARP_RBP_HISTORY {
    DUX_RBT_NODE node;
    uint32_t RbpIndex;
    uint32_t BackupId;     // both devices know the profile by it; 0: no backup
    uint8_t BackupState;   // ARP_RBP_STATE
    uint8_t Version;       // ARP_RBP_VERSION
    uint8_t ChannelState;  // to the backup peer
    bool lacksRequest;     // there was no memory for one: all is asked for within a second
    ARP_LIST interfaces;   // ARP_IFNET::rbpLink, newest first
    ARP_LIST requests;     // ARP_RBP_REQ_NODE, oldest first
};

inline uint32_t ARP_RBPTBL_RbpTree_KeyCmp(const ARP_RBP_CB &profile, const uint32_t &index)
{
    return ARP_RBT_CompareValue(profile.RbpIndex, index);
}

using ARP_RBP_TREE = ARP_RBT<&ARP_RBP_CB::node, ARP_RBPTBL_RbpTree_KeyCmp>;

/// How things stand with the remote backup service; begins anew when the service does.
struct ARP_RBP_SESSION {
    uint8_t registered;       // the service knows us
    uint8_t flowControl;      // it takes no messages
    uint8_t aliveInterval;    // ticks since the last sign of life
    bool lacksRegistration;   // of a profile that could neither be sent nor kept
    uintptr_t registerTimer;  // until the service answers; from then on for what it did not acknowledge
    uintptr_t backupTimer, autoBackupTimer;
    uint32_t serviceSeqNo;        // of the next message about services
    uint32_t rcvSeqNo, sndSeqNo;  // of the next messages with data
    uint32_t expireTime;          // of the backup peer's entries, seconds
    uint32_t autoBackupTime;      // between two full transfers, seconds; 0: none by itself
    ARP_RBP_CB *current;          // whose message is being handled
    uint32_t backupTickNum, flowCtrlNum, flowCtrlReleaseNum, errorNotifyNum;
    uint16_t sentEntryNum, sentMessageNum, receivedEntryNum;  // in this second
};

struct ARP_RBP_BLOCK : ARP_RBP_SESSION {
    uint16_t receivedRate[8];  // entries in each of the last seconds
    uint16_t rateIndex;        // of the oldest one
    uint32_t msgNum[ARP_RBP_STAT_COUNT];
    DUX_RBT_TREE profiles;   // ARP_RBP_CB
    DUX_RBT_TREE roles;      // that the redundancy manager told
    DUX_RBT_TREE services;   // ARP_RBP_SRV_NODE
    DUX_RBT_TREE requests;   // ARP_RBP_REQ_NODE
    DUX_RBT_TREE changes;    // ARP_RBP_BUFFER_NODE
    ARP_LIST registrations;  // ARP_RBP_SRV_NODE that wait to be acknowledged, in the order they were sent
    ARP_LIST unregistrations;
};

/// The transfer of an interface that displays show: its own while the device only sends, otherwise the backup peer's.
uint8_t ARP_RBP_GetSmoothState(const ARP_IFNET *ifnet);
uint32_t ARP_RBP_GetSmoothNum(const ARP_IFNET *ifnet);

uint32_t ARP_RBP_Init(ARP_COMP_CB *ctx);
uint32_t ARP_RBP_DeInit(ARP_COMP_CB *ctx);

/// Forgets all that belongs to the present session with the service. Its timers must have been stopped.
void ARP_RBP_CbInfoInit(ARP_COMP_CB *ctx);

/// The profile with this index, or null.
ARP_RBP_CB *ARP_RBPTBL_RbpTree_Find(uint32_t profileIndex, ARP_COMP_CB *ctx);

/// Binds a new sub-interface to the profile that its main interface covers it with.
void ARP_RBP_IfBindRbpByMainIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Takes an interface that is about to be deleted off its profile.
void ARP_RBP_UnIfBindRbpByIfDel(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Configuration of backup profiles, of the id that both devices know a profile by, and of the interfaces under them.
uint32_t ARP_RBP_CFG_Create_Rbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_Delete_Rbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_Set_BackupId(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_Delete_BackupId(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_IfBindRbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_IfUnBindRbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

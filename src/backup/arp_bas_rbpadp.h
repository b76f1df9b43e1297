#pragma once

#include "frame/list.h"
#include "frame/message.h"
#include "frame/tree.h"

struct ARP_IFNET;
struct ARP_RBP_CB;

/// Kinds of requests, as they travel.
constexpr uint8_t ARP_RBP_REQ_PROFILE = 4, ARP_RBP_REQ_IF = 5;

struct ARP_RBP_REQ_KEY {
    uint32_t backupId;
    uint16_t peVid, ceVid;  // by which the peer knows the interface
};

/// A request for entries that the peer did not acknowledge yet.
struct ARP_RBP_REQ_NODE {
    DUX_RBT_NODE node;
    ARP_LINK link;
    ARP_RBP_CB *profile;
    ARP_RBP_REQ_KEY key;
    uint8_t kind;
    uint8_t sendCount;
    uint8_t countdown;  // ticks until it is sent again
};

/// Messages with data: their kind is the byte at offset 40.
enum ARP_RBP_DATA_KIND : uint8_t {
    ARP_RBP_DATA_V1 = 1,
    ARP_RBP_DATA_ENTRIES = 0x81,
    ARP_RBP_DATA_REQUESTS = 0x82,
    ARP_RBP_DATA_REQUEST_ACK = 0x83,
    ARP_RBP_DATA_VERQ = 0x86,
};
constexpr size_t ARP_RBP_AT_KIND = 40;

/// What a V2 block of no entries tells instead, and what a VerQ block does.
constexpr uint8_t ARP_RBP_MARK_BEGIN = 1, ARP_RBP_MARK_END = 2;
enum ARP_RBP_VERQ_CODE : uint16_t {
    ARP_RBP_VERQ_UPDATES = 0,
    ARP_RBP_VERQ_DELETIONS = 1,
    ARP_RBP_VERQ_END = 2,
    ARP_RBP_VERQ_BEGIN = 3,  // updates that open a full transfer
};

/// Queues a request for the entries of an interface, or of the whole profile with a null interface.
uint32_t ARP_RBPADP_AddReqNode(ARP_RBP_CB *profile, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Drop requests: that for an interface, all of a profile or those of one kind, all, and the one that was acknowledged.
void ARP_RBPADP_DelReqNodeByIf(const ARP_RBP_CB *profile, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_RBPADP_DelReqNodeByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
void ARP_RBPADP_DelReqNodeByKind(ARP_RBP_CB *profile, uint8_t kind, ARP_COMP_CB *ctx);
void ARP_RBPADP_DelAllReqNode(ARP_COMP_CB *ctx);
void ARP_RBPADP_DelReqNodeByKey(const ARP_RBP_REQ_KEY &key, uint8_t kind, ARP_COMP_CB *ctx);

/// True when the profile has a channel to its peer and both know how to talk.
bool ARP_RBPADP_IsRBCondValid(const ARP_RBP_CB *profile);

/// The interface that was bound to the profile last, or null.
ARP_IFNET *ARP_RBPADP_GetFirstBindIf(const ARP_RBP_CB *profile);

/// Sends what waits: requests, then changes, as many as a second takes.
void ARP_RBPADP_ProcSndData(ARP_COMP_CB *ctx);

/// The remote backup service, or 0.
uint32_t ARP_RBPADP_GetServicePid(ARP_COMP_CB *ctx);

/// A message for the service, or null while it takes none.
ZEL_MSG *ARP_RBPADP_FlowCtrlMalloc(uint32_t pid, uint32_t length, ARP_COMP_CB *ctx);

/// Completes the head of a message with data, numbers it and sends its first `length` bytes.
uint32_t ARP_RBPADP_SendDataMsg(ARP_OutMessage &message, uint32_t length, uint32_t pid, ARP_COMP_CB *ctx);

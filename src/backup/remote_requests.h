#pragma once

// Requests for the backup peer's entries, in the format that both devices agreed on. V1 requests are over once they
// left; V2 requests stay until the backup peer acknowledges them.

#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_RBP_CB;

/// Kinds of requests, as they travel.
constexpr uint8_t ARP_RBP_REQ_PROFILE = 4, ARP_RBP_REQ_IF = 5;

struct ARP_RBP_REQ_KEY {
    uint32_t backupId;
    uint16_t peVid, ceVid;  // by which the backup peer knows the interface
};

/// A request for entries that the backup peer did not acknowledge yet.
struct ARP_RBP_REQ_NODE {
    DUX_RBT_NODE node;
    ARP_LINK link;
    ARP_RBP_CB *profile;
    ARP_RBP_REQ_KEY key;
    uint8_t kind;
    uint8_t sendCount;
    uint8_t countdown;  // ticks until it is sent again
};

/// Queues a request for the entries of an interface, or of the whole profile with a null interface.
void ARP_RBPADP_AddReqNode(ARP_RBP_CB *profile, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Drop requests: that for an interface, all of a profile or those of one kind, all, and the one that was acknowledged.
void ARP_RBPADP_DelReqNodeByIf(const ARP_RBP_CB *profile, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_RBPADP_DelReqNodeByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
void ARP_RBPADP_DelReqNodeByKind(ARP_RBP_CB *profile, uint8_t kind, ARP_COMP_CB *ctx);
void ARP_RBPADP_DelAllReqNode(ARP_COMP_CB *ctx);
void ARP_RBPADP_DelReqNodeByKey(const ARP_RBP_REQ_KEY &key, uint8_t kind, ARP_COMP_CB *ctx);

/// Sends the requests of a profile that are due. Not 0 when the service takes no more.
uint32_t ARP_RBPADP_SndReqMsg(ARP_RBP_CB *profile, uint32_t pid, ARP_COMP_CB *ctx);

#pragma once

// Entry changes on their way to the backup peer: the latest one of each entry. They are sent in arp_bas_rbpadp.

#include "frame/list.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_IFNET;
struct ARP_RBP_CB;
struct ARP_TBL_ENTRY;

struct ARP_RBP_BUFFER_KEY {
    uint32_t ifIndex, ipAddr;
};

constexpr uint16_t ARP_RBP_UPDATE = 1, ARP_RBP_DELETE = 2;

/// The latest change of an entry that the backup peer has to learn.
struct ARP_RBP_BUFFER_NODE {
    DUX_RBT_NODE node;
    ARP_RBP_BUFFER_KEY key;
    uint16_t ceVid, peVid;
    ARP_MAC mac;
    uint16_t operation;  // ARP_RBP_UPDATE or ARP_RBP_DELETE
    ARP_LINK link;
    ARP_LIST *list;  // ARP_IFNET::rbpBuffer that holds it
};

/// Notes an entry change for the backup peer: operation 0 new or changed, 1 gone.
uint32_t ARP_RBPBUFFER_WriteTbl(ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, uint32_t operation, ARP_COMP_CB *ctx);
void ARP_RBPBUFFER_DelNode(ARP_RBP_BUFFER_NODE *node, ARP_COMP_CB *ctx);

/// A full transfer of an interface's entries, or of those of a profile, is to begin.
void ARP_RBPADP_SetIfSmoothFlag(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_RBPADP_SetSmoothFlagByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);

/// Send the entries of an interface, or of a whole profile, once more from the start. Where both devices are equal,
/// deletions still wait to be sent: there, the backup peer doesn't take what a transfer leaves out for gone.
void ARP_RBP_SmoothByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_RBP_SmoothByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);

/// Notes all entries of an interface whose full transfer is to begin. It must not begin when there is no memory for
/// all: the backup peer would take the others for gone.
uint32_t ARP_RBPADP_AddBuff(const ARP_RBP_CB *profile, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Drop the changes of an interface; the changes and transfers of a profile, and of all.
void ARP_RBPADP_ClearBufferByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
void ARP_RBPADP_ClearBufferByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
void ARP_RBPADP_ClearAllBuffer(ARP_COMP_CB *ctx);

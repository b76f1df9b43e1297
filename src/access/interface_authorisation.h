#pragma once

// Interfaces in the care of user management: their hosts must be authorised, or show which gateway they use.

#include "dux.h"
#include "frame/types.h"
#include "zel.h"

struct ARP_BD_NODE;
struct ARP_IFNET;

struct ARP_IFAUTH_BLOCK {
    DUX_RBT_TREE interfaces;  // ARP_EUM_IFAUTH_NODE
};

/// The interfaces in its care have to be taken into it again in the next session; those that weren't leave it.
void ARP_EUM_LetCareLapse(ARP_COMP_CB *ctx);
void ARP_EUM_LeaveLapsedCare(ARP_COMP_CB *ctx);

/// This one takes the session up again: it has said what it takes care of. One that stands in keeps only its own.
void ARP_EUM_KeepCareOf(uint32_t pid, ARP_COMP_CB *ctx);

/// Those that were only in the care of one beside user management leave it.
void ARP_EUM_LeaveCareOf(uint32_t pid, ARP_COMP_CB *ctx);

/// User management takes interfaces into its care, or leaves it.
void ARP_EUM_ProcServiceMsg(const ZEL_MSG *message, uint32_t type, ARP_COMP_CB *ctx);

uint32_t ARP_IFAuth_Init(ARP_COMP_CB *ctx);
uint32_t ARP_IFAuth_DeInit(ARP_COMP_CB *ctx);

/// What the interface is in care for (its AuthFlag), 0: nothing.
uint8_t ARP_EUM_Get_IfAuth(uint32_t ifIndex, ARP_COMP_CB *ctx);

/// An interface is configured, maybe anew: it is in the care that it was taken into.
void ARP_EUM_ResumeCare(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A bridge domain got its VNI, or lost it: its hosts are reported anew.
void ARP_EUM_UpdateUserByBDVniBinding(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);
void ARP_EUM_UpdateUserByBDVniUnBinding(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

#pragma once

#include "cmf.h"
#include "frame/wire.h"

struct ARP_IFNET;
struct ARP_RBP_CB;
uint32_t ARP_RBP_Init(ARP_COMP_CB *ctx);
uint32_t ARP_RBP_DeInit(ARP_COMP_CB *ctx);

/// The profile with this index, or null.
ARP_RBP_CB *ARP_RBPTBL_RbpTree_Find(uint32_t profileIndex, ARP_COMP_CB *ctx);

/// Binds a new sub-interface to the profile that its main interface covers it with.
uint32_t ARP_RBP_IfBindRbpByMainIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// Takes an interface that is about to be deleted off its profile.
void ARP_RBP_UnIfBindRbpByIfDel(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// A device pair's redundancy state changed for a profile, which counts the notice and remembers its previous state.
/// 0xFFFFFFFF when no interface is bound to it.
uint32_t ARP_RBP_NotifyDeAssert(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
uint32_t ARP_RBP_NotifyBackupData(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
uint32_t ARP_RBP_NotifyReceiveData(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);
uint32_t ARP_RBP_NotifyEqualMode(ARP_RBP_CB *profile, ARP_COMP_CB *ctx);

/// Configuration of backup profiles, of the id that both devices know a profile by, and of the interfaces under them.
uint32_t ARP_RBP_CFG_Create_Rbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_Delete_Rbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_Set_BackupId(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_Delete_BackupId(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_IfBindRbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_RBP_CFG_IfUnBindRbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

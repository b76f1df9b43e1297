#pragma once

// The deployment's records: which interface groups this instance serves, and who its partners are.

#include "frame/list.h"
#include "frame/wire.h"

/// One interface group that the deployment gave this instance.
struct ARP_IF_GRP_NODE {
    ARP_LINK link;
    int32_t groupId;  // negative on the main board
    uint32_t portGroupId;
    bool isRead;  // with all that is configured there; else it is read again when it is deployed again
};

struct ARP_DEPLOY_BLOCK {
    ARP_LIST ifGroups;  // ARP_IF_GRP_NODE, oldest first
};

/// Forgets one interface group, or all of them.
void ARP_SH_CFG_DeleteIfGrp(int32_t groupId, uint32_t all, ARP_COMP_CB *ctx);

uint32_t ARP_SH_CFG_Create_DeployIfGrpPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_DeployIfGrpPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_DeployFeNodePid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_DeployFeNodePid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_DeployLrPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_DeployLrPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_DeployVrPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_DeployVrPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_DeployLocPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_DeployLocPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_DeployPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_DeployPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Create_ComponentCid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_SH_CFG_Delete_ComponentCid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

#include "management/arp_bas_deploy_cfg.h"

#include <utility>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_pipe.h"
#include "frame/memory.h"
#include "frame/partner_changes.h"
#include "management/restore.h"
#include "security/arp_bas_sec_suppresser.h"
#include "statistics/arp_bas_stat.h"

namespace {

constexpr uint8_t NONE = 0xFF;

/// Where the records of a class have their words.
struct DEPLOY_CLASS {
    ARP_DEPLOYED_BY recordClass;
    uint8_t length, comType, pid, lrId, vrId, nodeId;
};

constexpr DEPLOY_CLASS IF_GROUP = {ARP_BY_IF_GROUP, 36, 0, 4, NONE, NONE, NONE};
constexpr DEPLOY_CLASS FE_NODE = {ARP_BY_NODE, 36, 0, 4, 12, NONE, 16};
constexpr DEPLOY_CLASS LOGICAL_ROUTER = {ARP_BY_LR, 36, 0, 4, 12, NONE, NONE};
constexpr DEPLOY_CLASS VIRTUAL_ROUTER = {ARP_BY_VR, 36, 0, 4, 12, 16, NONE};
constexpr DEPLOY_CLASS LOCATION = {ARP_BY_LOCATION, 36, 0, 4, 12, NONE, 20};
constexpr DEPLOY_CLASS PROCESS = {ARP_BY_PROCESS, 28, 0, 16, 8, 12, NONE};
constexpr DEPLOY_CLASS COMPONENT_ID = {ARP_BY_COMPONENT, 84, 4, 40, 64, NONE, NONE};

constexpr size_t PORT_GROUP_AT = 16, GROUP_AT = 20;  // in the records of interface groups
constexpr size_t CID_AT = 0;                         // in those of component ids
constexpr uint32_t PORT_GROUP_ADDED = 1, PORT_GROUP_REMOVED = 2;

/// Reads whom a record names; false when that is nobody for this class.
bool ReadPartner(const DEPLOY_CLASS &deploy, const uint8_t *record, ARP_PARTNER_INFO *info)
{
    HostReader words(record, deploy.length);
    const auto read = [&](uint8_t offset) { return offset == NONE ? 0 : words.U32(offset); };
    *info = {.ComType = read(deploy.comType),
             .Pid = read(deploy.pid),
             .LrId = read(deploy.lrId),
             .VrId = read(deploy.vrId),
             .NodeId = read(deploy.nodeId),
             .CompStatus = ARP_PARTNER_GONE};
    return ARP_Partner_IsDeployedBy(info->ComType, deploy.recordClass);
}

/// The primary board follows the status of each partner. What the stored configuration names is subscribed when work
/// starts.
void ARP_SH_CFG_SubState(uint32_t pid, bool subscribe, ARP_COMP_CB *ctx)
{
    constexpr HAF_LIST_HEAD PARTNERS = {2, 0};
    if (ctx->RecoveryFlag || !ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    if (subscribe) {
        ARP_MSG_PUB_HAF_Subscribe(&PARTNERS, 1, &pid, ctx);
    } else {
        ARP_MSG_PUB_HAF_UnSubscribe(&PARTNERS, 1, &pid, ctx);
    }
}

/// A partner that is known already stays as it is.
uint32_t AddPartner(const ARP_PARTNER_INFO &info, ARP_COMP_CB *ctx)
{
    if (ARP_Partner_FindNode(&info, ctx)) {
        return ARP_RESULT_OK;
    }
    if (!ARP_Partner_CreateNode(&info, ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_SH_CFG_SubState(info.Pid, true, ctx);
    return ARP_RESULT_OK;
}

/// The partner that a record names, when it is known.
ARP_PARTNER_ITEM *FindPartner(const DEPLOY_CLASS &deploy, const uint8_t *record, ARP_PARTNER_INFO *info,
                              ARP_COMP_CB *ctx)
{
    return ReadPartner(deploy, record, info) ? ARP_Partner_FindNode(info, ctx) : nullptr;
}

void DeletePartner(ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    ARP_SH_CFG_SubState(partner->Pid, false, ctx);
    ARP_Partner_DeleteNode(partner, ctx);
}

void ARP_SH_CFG_ProcPipeForDeployIfGrp(ARP_COMP_CB *ctx)
{
    if (!ctx->RecoveryFlag && ARP_HA_IsPrimaryState(ctx) && ctx->pipe->SendPipeId == ARP_PIPE_NONE) {
        ARP_PIPE_LLA_OpenPipe(ctx);
    }
}

bool IsOwnIfGroup(const uint8_t *record, const ARP_COMP_CB *ctx)
{
    ARP_PARTNER_INFO info;
    return ReadPartner(IF_GROUP, record, &info) && info.Pid == ctx->CompPid;
}

/// Remembers an interface group. A new one, and a new port group with it, is read from the configuration database.
uint32_t ARP_SH_CFG_CreateIfGrp(int32_t groupId, uint32_t portGroupId, ARP_COMP_CB *ctx)
{
    ARP_LIST &groups = ctx->deploy->ifGroups;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Restore configuration From ifGroup start");
    ARP_IF_GRP_NODE *group = nullptr;
    bool isNewPortGroup = true;
    for (ARP_IF_GRP_NODE &other : ARP_LIST_Each<&ARP_IF_GRP_NODE::link>(groups)) {
        if (other.groupId == groupId) {
            group = &other;
        } else {
            isNewPortGroup &= other.portGroupId != portGroupId || !other.isRead;
        }
    }
    const uint32_t previous = group ? std::exchange(group->portGroupId, portGroupId) : portGroupId;
    if (previous != portGroupId) {
        ARP_Partner_ProcPortGrp(PORT_GROUP_REMOVED, previous, ctx);
    }
    if (group && group->isRead) {
        return ARP_RESULT_OK;
    }
    if (!group) {
        group = ARP_New<ARP_IF_GRP_NODE>(ARP_MEM_MAIN, ctx);
        if (!group) {
            return ARP_RESULT_FAIL;
        }
        group->groupId = groupId;
        ARP_LIST_Add(groups, group->link);
    }
    group->portGroupId = portGroupId;
    const uint32_t refused = ctx->memRefused;
    if (isNewPortGroup) {
        ARP_SH_CFG_RestoreInterfaceByPorGroup(portGroupId, ctx);
    }
    if (!ctx->RecoveryFlag) {
        ARP_SH_CFG_RestoreInterfaceByIfGroup(groupId, ctx);
    }
    group->isRead = ctx->memRefused == refused;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Restore configuration From ifGroup end");
    return ARP_RESULT_OK;
}

}  // namespace

void ARP_SH_CFG_DeleteIfGrp(int32_t groupId, uint32_t all, ARP_COMP_CB *ctx)
{
    ARP_LIST &groups = ctx->deploy->ifGroups;
    for (ARP_IF_GRP_NODE &group : ARP_LIST_Each<&ARP_IF_GRP_NODE::link>(groups)) {
        if (all || group.groupId == groupId) {
            ARP_LIST_Free<&ARP_IF_GRP_NODE::link>(groups, group);
        }
    }
}

// ---- interface groups

uint32_t ARP_SH_CFG_Create_DeployIfGrpPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!IsOwnIfGroup(record, ctx)) {
        return ARP_RESULT_OK;
    }
    HostReader words(record, IF_GROUP.length);
    const uint32_t group = words.U32(GROUP_AT), portGroup = words.U32(PORT_GROUP_AT);
    if (ARP_SH_CFG_CreateIfGrp(static_cast<int32_t>(group), portGroup, ctx) != ARP_RESULT_OK) {
        return ARP_RESULT_FAIL;
    }
    ARP_Partner_ProcPortGrp(PORT_GROUP_ADDED, portGroup, ctx);
    if (!ctx->isReplaying) {  // else they are told later
        ARP_SEC_SUPP_ApplyRates(ARP_SUPP_ALL_VRS, ctx);
    }
    ARP_SH_CFG_ProcPipeForDeployIfGrp(ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Add ifGroup. IfGroup=0x%x, PortGroup=0x%x\r\n", group, portGroup);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_DeployIfGrpPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!IsOwnIfGroup(record, ctx)) {
        return ARP_RESULT_OK;
    }
    HostReader words(record, IF_GROUP.length);
    const uint32_t group = words.U32(GROUP_AT);
    uint32_t portGroup = words.U32(PORT_GROUP_AT);
    for (const ARP_IF_GRP_NODE &known : ARP_LIST_Each<&ARP_IF_GRP_NODE::link>(ctx->deploy->ifGroups)) {
        if (known.groupId == static_cast<int32_t>(group)) {
            portGroup = known.portGroupId;  // whatever the deleted record says
        }
    }
    ARP_SH_CFG_DeleteIfGrp(static_cast<int32_t>(group), 0, ctx);
    ARP_Partner_ProcPortGrp(PORT_GROUP_REMOVED, portGroup, ctx);
    ARP_SEC_SUPP_ApplyRates(ARP_SUPP_ALL_VRS, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Delete ifGroup. IfGroup=0x%x, PortGroup=0x%x\r\n", group, portGroup);
    return ARP_RESULT_OK;
}

// ---- partners of a forwarding-engine node

uint32_t ARP_SH_CFG_Create_DeployFeNodePid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    if (!ReadPartner(FE_NODE, record, &info)) {
        return ARP_RESULT_OK;
    }
    if (ARP_PARTNER_ITEM *partner = ARP_Partner_FindNode(&info, ctx)) {
        if (info.ComType == ARP_COMP_TYPE_LDM) {
            partner->NodeId = info.NodeId;
        }
        ARP_MNT_BB_AddText(info.Pid, ctx, "ARP update deployFeNode pid 0x%x", info.Pid);
        return ARP_RESULT_OK;
    }
    const uint32_t result = AddPartner(info, ctx);
    ARP_MNT_BB_AddText(info.Pid, ctx, "ARP create deployFeNode pid 0x%x", info.Pid);
    return result;
}

uint32_t ARP_SH_CFG_Delete_DeployFeNodePid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    if (!ReadPartner(FE_NODE, record, &info)) {
        return ARP_RESULT_OK;
    }
    ARP_Debug_Event(0, 0, 0, "ARP_SH_CFG_Delete_DeployFeNodePid", ctx);
    ARP_MNT_BB_AddText(info.Pid, ctx, "ARP delete deployFeNode pid 0x%x", info.Pid);
    ARP_PARTNER_ITEM *partner = ARP_Partner_FindNode(&info, ctx);
    if (!partner) {
        return ARP_RESULT_OK;
    }
    if (info.ComType == ARP_COMP_TYPE_LDM) {
        ARP_STAT_PUB_DeleteStatByFenode(partner->NodeId, ctx);  // the partner lives until its last component id goes
        return ARP_RESULT_OK;
    }
    DeletePartner(partner, ctx);
    return ARP_RESULT_OK;
}

// ---- partners of a logical router

uint32_t ARP_SH_CFG_Create_DeployLrPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    return ReadPartner(LOGICAL_ROUTER, record, &info) ? AddPartner(info, ctx) : ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_DeployLrPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    if (ARP_PARTNER_ITEM *partner = FindPartner(LOGICAL_ROUTER, record, &info, ctx)) {
        DeletePartner(partner, ctx);
    }
    return ARP_RESULT_OK;
}

// ---- partners of a VR

uint32_t ARP_SH_CFG_Create_DeployVrPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    return ReadPartner(VIRTUAL_ROUTER, record, &info) ? AddPartner(info, ctx) : ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_DeployVrPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    ARP_PARTNER_ITEM *partner = FindPartner(VIRTUAL_ROUTER, record, &info, ctx);
    if (partner && info.ComType != ARP_COMP_TYPE_LDM) {  // else it lives until its last component id goes
        DeletePartner(partner, ctx);
    }
    return ARP_RESULT_OK;
}

// ---- partners on this board

uint32_t ARP_SH_CFG_Create_DeployLocPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    uint32_t location = 0;
    if (ZEL_GetEnvValue(ZEL_ENV_LOCATION, &location) != 0) {
        return ARP_RESULT_FAIL;
    }
    ARP_PARTNER_INFO info;
    return ReadPartner(LOCATION, record, &info) && info.NodeId == location ? AddPartner(info, ctx) : ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_DeployLocPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    uint32_t location = 0;
    if (ZEL_GetEnvValue(ZEL_ENV_LOCATION, &location) != 0) {
        return ARP_RESULT_FAIL;
    }
    ARP_PARTNER_INFO info;
    ARP_PARTNER_ITEM *partner = FindPartner(LOCATION, record, &info, ctx);
    if (partner && info.NodeId == location) {
        DeletePartner(partner, ctx);
    }
    return ARP_RESULT_OK;
}

// ---- processes

uint32_t ARP_SH_CFG_Create_DeployPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    return ReadPartner(PROCESS, record, &info) ? AddPartner(info, ctx) : ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_DeployPid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    if (ARP_PARTNER_ITEM *partner = FindPartner(PROCESS, record, &info, ctx)) {
        DeletePartner(partner, ctx);
    }
    return ARP_RESULT_OK;
}

// ---- component ids of those who deliver packets

uint32_t ARP_SH_CFG_Create_ComponentCid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    if (!ReadPartner(COMPONENT_ID, record, &info)) {
        return ARP_RESULT_OK;
    }
    const uint32_t cid = HostReader(record, COMPONENT_ID.length).U32(CID_AT);
    uint32_t isNew = 0;
    ARP_PARTNER_ITEM *partner = ARP_Partner_SearchAndCreateNode(&info, &isNew, ctx);
    const ARP_PARTNER_CID_NODE *component = ARP_Partner_SearchAndCreateCidNode(partner, cid, ctx);
    if (isNew) {
        ARP_SH_CFG_SubState(info.Pid, true, ctx);
    }
    ARP_MNT_BB_AddText(info.Pid, ctx, "ARP Partner pid 0x%x update cid 0x%x", info.Pid, cid);
    return component ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_SH_CFG_Delete_ComponentCid(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_PARTNER_INFO info;
    ARP_PARTNER_ITEM *partner = FindPartner(COMPONENT_ID, record, &info, ctx);
    if (!partner) {
        return ARP_RESULT_OK;
    }
    ARP_Partner_DeleteCidNode(partner, HostReader(record, COMPONENT_ID.length).U32(CID_AT), ctx);
    if (partner->cids.count != 0) {
        return ARP_RESULT_OK;
    }
    ARP_STAT_PUB_DeleteStatByFenode(partner->NodeId, ctx);
    ARP_PIPE_LDM_DeletePipe(info.Pid, ctx);
    DeletePartner(partner, ctx);
    return ARP_RESULT_OK;
}

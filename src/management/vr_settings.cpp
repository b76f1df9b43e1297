#include "management/vr_settings.h"

#include <algorithm>

#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_nat.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "management/arp_bas_cfg.h"
#include "management/restore.h"
#include "management/setting_classes.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "protocol/arp_cor_constant_send.h"
#include "security/arp_bas_sec_suppresser.h"
#include "security/arp_bas_smart_disc.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr size_t VR_AT = 0;  // in every record of a VR
constexpr uint32_t VS_DOWN = 2;
constexpr uint32_t NO_EXPIRY = 0xFFFFFFFF;
constexpr uint8_t RATE_VR_FIELD = 1;

/// Switches travel as words.
uint8_t Switch(HostReader &record, size_t offset)
{
    return static_cast<uint8_t>(record.U32(offset));
}

/// Incomplete entries give up a little before the requests for them end.
uint16_t FakeExpireTime(uint32_t configured)
{
    return configured > 3 ? static_cast<uint16_t>(configured - 2) : 1;
}

// ---- records of settings that two handlers read, read once

/// How much of a resource a VR may have.
struct VrResource : HostReader {
    explicit VrResource(const uint8_t *record) : HostReader(record, 12) {}

    uint32_t vrId = U32(VR_AT), resourceId = U32(4), most = U32(8);
};

struct DualHoming : HostReader {
    explicit DualHoming(const uint8_t *record) : HostReader(record, 13) {}

    uint32_t vrId = U32(VR_AT), ifIndex = U32(4);
    uint8_t on = U8(8);
    uint32_t expireTime = U32(9);
};

struct NatAnnouncements : HostReader {
    explicit NatAnnouncements(const uint8_t *record) : HostReader(record, 9) {}

    uint32_t ifIndex = U32(0), vrId = U32(4);
    uint8_t on = U8(8);
};

}  // namespace

uint32_t ARP_SH_CFG_Create_ArpSysSecurity(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 40);
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(told.U32(VR_AT), ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    vr->SysLearnStrict = Switch(told, 4);
    vr->SysL2TopoDetect = Switch(told, 8);
    vr->SysDropGratArp = Switch(told, 12);
    vr->SysArpFixType = Switch(told, 16);
    vr->ArpSrcMacCheck = Switch(told, 20);
    vr->LogTrapTime = told.U32(24);
    vr->topoChgDisable = Switch(told, 28);
    vr->remoteIpConflict = Switch(told, 32);
    vr->passive = Switch(told, 36);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_GlobalCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 70);
    const uint32_t vrId = told.U32(VR_AT);
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    vr->detect = {.ArpProbeEnable = Switch(told, 24),
                  .ArpProbeMode = Switch(told, 20),
                  .ArpProbeTimes = Switch(told, 16),
                  .ArpProbeInterval = Switch(told, 12),
                  .ArpExpireTime = told.U32(4),
                  .ArpFakeTime = FakeExpireTime(told.U32(8))};
    vr->ExpireOfVlanif = told.U32(28);
    vr->GrattsEnable = Switch(told, 36);
    vr->InterVal = told.U32(40);
    vr->DupMacEnable = Switch(told, 44);
    vr->constSendRate = std::min<uint16_t>(told.U16(49), 255);
    const uint32_t result = ARP_ConstantSend_SetEnable(vr, told.U8(48), ctx);
    vr->hostMovePeriod = told.U16(52);
    vr->hostMoveCount = told.U16(54);
    vr->BcstSndMax = told.U16(56);
    ARP_DFS_SetBackupRateLimit(vrId, told.U32(62), ctx);
    vr->PktPayloadVal = told.U32(66);
    ARP_COR_SMARTDISC_SetPara(vrId, told.U16(58), told.U16(60), ctx);
    return result | ARP_VR_UpdateGraSendTimer(vr, ctx);
}

uint32_t ARP_SH_CFG_Create_Global(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 32);
    const uint32_t vrId = told.U32(VR_AT);
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    vr->GrattsEnable = Switch(told, 4);
    vr->InterVal = told.U32(8);
    vr->LooseLearnEn = Switch(told, 12);
    vr->detect.ArpExpireTime = told.U32(16);
    vr->LoopSndGratArp = Switch(told, 20);
    vr->SuppTime = told.U32(24);
    vr->DynTblMax = told.U32(28);
    if (vrId == 0) {
        ARP_TABLE_SetMaxDynEntryNum(ctx->table->askedMaxDynamic, ctx);  // which the VR's own maximum replaces
    }
    return ARP_VR_UpdateGraSendTimer(vr, ctx);
}

uint32_t ARP_SH_CFG_Create_VrSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 8);
    return ARP_VR_SetMaxArpEntrySpec(told.U32(VR_AT), told.U32(4), ctx);
}

uint32_t ARP_SH_CFG_Delete_VrSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_VR_ResetMaxArpEntrySpec(HostReader(record, 8).U32(VR_AT), ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_VsDynSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VrResource told(record);
    return told.resourceId == ctx->spec->resourceId ? ARP_VR_SetMaxArpEntrySpec(told.vrId, told.most, ctx)
                                                    : ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_VsDynSpec(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VrResource told(record);
    if (told.resourceId == ctx->spec->resourceId) {
        ARP_VR_ResetMaxArpEntrySpec(told.vrId, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_MstpConvergeMode(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 12);
    return ARP_VR_SetConvergeMode(told.U32(VR_AT), Switch(told, 8), ctx);
}

uint32_t ARP_SH_CFG_Delete_MstpConvergeMode(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(HostReader(record, 12).U32(VR_AT), ctx)) {
        vr->ConvergeMode = ARP_CONVERGE_USUAL;
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_ArpDifLearn(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(HostReader(record, 5).U32(VR_AT), ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    vr->ReplyNoLearning = 1;
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_ArpDifLearn(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(HostReader(record, 5).U32(VR_AT), ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    vr->ReplyNoLearning = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_VS(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const uint32_t vrId = HostReader(record, 8).U32(VR_AT);
    if (!ARP_VR_SearchOrCreateVrNode(vrId, ctx)) {
        return ARP_RESULT_FAIL;
    }
    const ARP_SEC_SUPP_RULE all = {.suppFor = ARP_SUPP_FOR_PACKETS, .suppBy = ARP_SUPP_BY_GLOBAL, .vrId = vrId};
    const uint32_t result = ARP_SEC_SUPP_SetSuppValBySpecifyKey(&all, ctx->spec->GlobalSpeedLimit, ctx);
    if (!ctx->isReplaying) {
        ARP_SH_CFG_RestoreByField(ARP_SETTING_VR_RATE, RATE_VR_FIELD, vrId, ctx);  // it may have one of its own
    }
    return result;
}

uint32_t ARP_SH_CFG_Create_VsStat(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 48);
    if (told.U32(36) == VS_DOWN) {
        ARP_VR_DeleteDataByVrDown(told.U32(VR_AT), ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_VS(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_VR_Delete(HostReader(record, 8).U32(VR_AT), ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_ProcPatResCfg(ARP_COMP_CB *, const uint8_t *, const ZEL_MSG *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_L2vpnDualExpTime(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const DualHoming told(record);
    ARP_DUAL_ACIF *acIf = ARP_DUAL_ACIF_SearchOrCreate(told.ifIndex, told.vrId, ctx);
    if (!acIf) {
        return ARP_RESULT_FAIL;
    }
    acIf->AcExpireTime = told.expireTime == NO_EXPIRY ? 0 : told.expireTime;
    acIf->ArpDualEbl = told.on;
    ARP_DUAL_ACIF_RenewPkts(acIf, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_L2vpnDualExpTime(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_DUAL_ACIF *acIf = ARP_DUAL_ACIF_GetNode(DualHoming(record).ifIndex, ctx);
    if (!acIf) {
        return ARP_RESULT_FAIL;
    }
    acIf->AcExpireTime = 0;
    acIf->ArpDualEbl = 0;
    ARP_DUAL_ACIF_CheckDel(acIf, ctx);
    ARP_DUAL_CheckDel(ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Create_NatARPCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const NatAnnouncements told(record);
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&told.ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_OK;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_CFG_Create_NatARPCfg.  ucSendGraArpFlag = %u", told.on);
    ifnet->SendGraArpFlag = told.on;
    ARP_BAS_NAT_IfnetUp_SendGra(ifnet, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_NatARPCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const NatAnnouncements told(record);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_OK;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_CFG_Delete_NatARPCfg.  ucSendGraArpFlag = %u", ifnet->SendGraArpFlag);
    ifnet->SendGraArpFlag = 0;
    ARP_COR_NAT_ProcIfStateOrDel(told.ifIndex, told.vrId, ctx);
    return ARP_RESULT_OK;
}

#include "security/arp_bas_port_sec.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_cache.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "overlay/arp_bas_nvo3_data.h"

namespace {

constexpr uint32_t MEM_HANDLE_ID = 0x08590014, NO_NEW_ONES = 1;

ARP_PORT_SEC_NODE *ARP_Port_Sec_GetCfgDataByIfNet(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return ARP_PORT_SEC_TREE::Find(ctx->portSec->ports, ifIndex);
}

/// Null for interface 0 and without memory.
ARP_PORT_SEC_NODE *ARP_Port_Sec_CreateOrSetCfgData(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (ifIndex == 0) {
        return nullptr;
    }
    auto *port = ARP_RBT_FindOrNew<ARP_PORT_SEC_TREE, &ARP_PORT_SEC_NODE::IfIndex>(ctx->portSec->ports, ifIndex,
                                                                                   ARP_MEM_PORT_SEC, ctx);
    if (!port) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_MALLOC ArpPortSecInfo fail ");
    }
    return port;
}

/// Frees a record without settings and hosts.
void ARP_Port_Sec_DelCfgData(ARP_PORT_SEC_NODE *port, ARP_COMP_CB *ctx)
{
    if (port->LearnUserEn == 0 && port->UserMax == 0 && port->CurUserNum == 0) {
        ARP_PORT_SEC_TREE::Remove(ctx->portSec->ports, *port);
        ARP_Free(port);
    }
}

void Set(ARP_PORT_SEC_NODE *port, uint32_t learnSetting, uint32_t maximum, ARP_COMP_CB *ctx)
{
    port->LearnUserEn = learnSetting;
    port->UserMax = maximum;
    ARP_Port_Sec_DelCfgData(port, ctx);
}

}  // namespace

uint32_t ARP_Port_Sec_Init(ARP_COMP_CB *ctx)
{
    const uint32_t result = ZEL_HandleInitialize(ctx->CompCid, MEM_HANDLE_ID, &ctx->memHandle[ARP_MEM_PORT_SEC]);
    if (result != 0) {
        ctx->HInitErr = result;
        return ARP_RESULT_FAIL;
    }
    return 0;
}

uint32_t ARP_Port_Sec_DeInit(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<ARP_PORT_SEC_TREE>(ctx->portSec->ports);
    if (uint32_t &handle = ctx->memHandle[ARP_MEM_PORT_SEC]) {
        ZEL_HandleFinalize(handle);
        handle = 0;
    }
    return 0;
}

uint32_t ARP_Port_Sec_CheckAddBdUser(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_PORT_SEC_NODE *port = ARP_Port_Sec_CreateOrSetCfgData(ifIndex, ctx);
    if (!port || (port->LearnUserEn != NO_NEW_ONES && (port->UserMax == 0 || port->UserMax > port->CurUserNum))) {
        return 1;
    }
    port->AddFailNum++;
    return 0;
}

uint32_t ARP_Port_Sec_CheckUpdBdUser(uint32_t oldIfIndex, uint32_t newIfIndex, ARP_COMP_CB *ctx)
{
    if (oldIfIndex == newIfIndex || ARP_Port_Sec_CheckAddBdUser(newIfIndex, ctx)) {
        return 1;
    }
    if (ARP_PORT_SEC_NODE *port = ARP_Port_Sec_GetCfgDataByIfNet(newIfIndex, ctx)) {
        port->UpdFailNum++;
    }
    return 0;
}

void ARP_Port_Sec_UpdBdLearnUserNum(uint32_t ifIndex, uint32_t remove, ARP_COMP_CB *ctx)
{
    if (!remove) {
        if (ARP_PORT_SEC_NODE *port = ARP_Port_Sec_CreateOrSetCfgData(ifIndex, ctx)) {
            port->CurUserNum++;
        }
        return;
    }
    ARP_PORT_SEC_NODE *port = ARP_Port_Sec_GetCfgDataByIfNet(ifIndex, ctx);
    if (port && port->CurUserNum > 0) {
        port->CurUserNum--;
        ARP_Port_Sec_DelCfgData(port, ctx);
    }
}

void ARP_Port_Sec_DelSupNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    if (!bd || !host || host->ucIsL2Local != 1) {
        return;
    }
    host->withdrawMark = 1;
    ARP_BSUPP_CACHE_DispatchToSendCache(host, ctx);
    ARP_Debug_ErrorText(host->uiOutIfIndex, 0, host->uiVrId, ctx,
                        "Delete supp node because update failed, ip = 0x%x, ifIndex = %u", host->uiHostIp,
                        host->uiOutIfIndex);
    ARP_NVO3_BSUPP_DelNode(bd, host, ctx);
}

uint32_t ARP_Port_Sec_Cfg_Create(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 13);
    const uint32_t ifIndex = fields.U32(0);
    ARP_PORT_SEC_NODE *port = ARP_Port_Sec_CreateOrSetCfgData(ifIndex, ctx);
    if (!port) {
        return ifIndex == 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
    }
    Set(port, fields.U8(8), fields.U32(9), ctx);
    return 0;
}

uint32_t ARP_Port_Sec_Cfg_Delete(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (ARP_PORT_SEC_NODE *port = ARP_Port_Sec_GetCfgDataByIfNet(HostReader(record, 13).U32(0), ctx)) {
        Set(port, 0, 0, ctx);
    }
    return 0;
}

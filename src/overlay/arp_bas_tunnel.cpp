#include "overlay/arp_bas_tunnel.h"

#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "gresm.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "overlay/arp_bas_vxlan_fes.h"
#include "protocol/arp_bas_packet.h"

namespace {

constexpr uint32_t FIRST_INDEX = 1, LAST_INDEX = 0xFFFFFFFE;

using Tunnels = ARP_RBT_Each<&ARP_VXLAN_TNL::node>;

/// A free index, or 0.
uint32_t ARP_VXLAN_IndexAlloc(ARP_COMP_CB *ctx)
{
    uint32_t index = 0;
    const uint32_t result = GRESM_AllocOneResID(ctx->vxlan->indexPool, &index);
    if (result != GRESM_ALLOC_OK) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "GRESM_AllocOneResID failed ret:%u", result);
        return 0;
    }
    return index;
}

bool ARP_VXLAN_SpecifyAllocOneResId(uint32_t index, ARP_COMP_CB *ctx)
{
    const uint32_t result = GRESM_SpecifyAllocOneResID(ctx->vxlan->indexPool, index);
    if (result != GRESM_SPECIFY_OK) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "GRESM_SpecifyAllocOneResID failed ret:%u", result);
    }
    return result == GRESM_SPECIFY_OK;
}

void ARP_VXLAN_IndexFree(uint32_t index, ARP_COMP_CB *ctx)
{
    const uint32_t result = GRESM_FreeOneResID(ctx->vxlan->indexPool, index);
    if (result != GRESM_FREE_OK) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "GRESM_FreeOneResID failed ret:%u, index:%u", result, index);
    }
}

/// Gives a tunnel an index that is reserved for it.
void Use(ARP_VXLAN_TNL *tunnel, uint32_t index, ARP_COMP_CB *ctx)
{
    tunnel->index = index;
    ARP_VXLAN_FES_PushVxlan6ChgToFes(*tunnel, ARP_BUFF_ADD, ctx);
    ARP_TBL_FollowIndex(*tunnel, ctx);
}

/// The primary board gave an index to another tunnel than the last one did.
void TakeFromOther(uint32_t index, ARP_COMP_CB *ctx)
{
    for (ARP_VXLAN_TNL &tunnel : Tunnels(ctx->vxlan->tunnels)) {
        if (tunnel.index == index) {
            tunnel.index = 0;
            ARP_TBL_FollowIndex(tunnel, ctx);
        }
    }
}

}  // namespace

uint32_t ARP_TNL_Init(ARP_COMP_CB *ctx)
{
    *ctx->vxlan = {.indexPool = GRESM_CreatePool(FIRST_INDEX, LAST_INDEX)};
    return ctx->vxlan->indexPool ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_TNL_DeInit(ARP_COMP_CB *ctx)
{
    ARP_VXLAN_DelAllVxlan(ctx);
    ARP_TBL_ForgetStranded(ctx);
    if (ctx->vxlan->indexPool) {
        GRESM_DestroyPool(ctx->vxlan->indexPool);
        ctx->vxlan->indexPool = 0;
    }
    return ARP_RESULT_OK;
}

void ARP_VXLAN_StepUp(ARP_COMP_CB *ctx)
{
    for (ARP_VXLAN_TNL &tunnel : Tunnels(ctx->vxlan->tunnels)) {
        if (tunnel.tunnelType == ARP_TUNNEL_VXLAN6) {
            ARP_VXLAN_Number(&tunnel, 0, ctx);
        }
    }
}

ARP_VXLAN_TNL *ARP_VXLAN_SearchSipDipEntry(const ARP_VXLAN_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_VXLAN_BASE_INFO info = {.key = *key, .tunnelType = ARP_TUNNEL_VXLAN6};
    return ARP_VXLAN_SearchVxlan(&info, ctx);
}

void ARP_VXLAN_Number(ARP_VXLAN_TNL *tunnel, uint32_t chosen, ARP_COMP_CB *ctx)
{
    if (tunnel->index != 0) {
        return;
    }
    if (!ARP_HA_IsPrimaryState(ctx)) {
        ARP_VXLAN_SetIndex(tunnel, chosen, ctx);
    } else if (const uint32_t free = ARP_VXLAN_IndexAlloc(ctx)) {
        Use(tunnel, free, ctx);
    }
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {  // there is one for each VNI
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "AddVniVxlanToSipDipList, index = %u", tunnel->index);
    }
}

void ARP_VXLAN_SetIndex(ARP_VXLAN_TNL *tunnel, uint32_t index, ARP_COMP_CB *ctx)
{
    if (index == tunnel->index) {
        return;
    }
    if (tunnel->index != 0) {
        ARP_VXLAN_FES_PushVxlan6ChgToFes(*tunnel, ARP_BUFF_DELETE, ctx);
        ARP_VXLAN_IndexFree(tunnel->index, ctx);
        tunnel->index = 0;
    }
    if (index == 0) {
        ARP_TBL_FollowIndex(*tunnel, ctx);
    } else {
        if (!ARP_VXLAN_SpecifyAllocOneResId(index, ctx)) {
            TakeFromOther(index, ctx);
        }
        Use(tunnel, index, ctx);
    }
}

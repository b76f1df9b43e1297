#include "access/arp_bas_dual_acif.h"

#include "frame/memory.h"

namespace {

void ARP_DUAL_PKT_DelByIf(ARP_DUAL_ACIF *acIf, ARP_COMP_CB *ctx)
{
    for (uint32_t left = acIf->pkts.count; left > 0; left--) {  // the last one may take the record along
        ARP_DUAL_PKT_Del(ARP_DUAL_PKT_TREE::First(acIf->pkts), ctx);
    }
}

}  // namespace

ARP_DUAL_ACIF *ARP_DUAL_ACIF_SearchOrCreate(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_DUAL_Init(ctx) != ARP_RESULT_OK) {
        return nullptr;
    }
    ARP_DUAL_ACIF *acIf = ARP_DUAL_ACIF_TREE::FindOrAdd(ctx->dual->cb->acIfs, ifIndex, [&] {
        auto *made = ARP_New<ARP_DUAL_ACIF>(ARP_MEM_DUAL, ctx);
        if (made) {
            made->ifIndex = ifIndex;
            made->vrId = vrId;
        }
        return made;
    });
    if (!acIf) {
        ARP_DUAL_CheckDel(ctx);
    }
    return acIf;
}

ARP_DUAL_ACIF *ARP_DUAL_ACIF_GetNode(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return ctx->dual->cb ? ARP_DUAL_ACIF_TREE::Find(ctx->dual->cb->acIfs, ifIndex) : nullptr;
}

void ARP_DUAL_ACIF_CheckDel(ARP_DUAL_ACIF *acIf, ARP_COMP_CB *ctx)
{
    if (acIf->pkts.count == 0 && acIf->AcExpireTime == 0 && acIf->ArpDualEbl != ARP_DUAL_DISABLED) {
        ARP_DUAL_ACIF_TREE::Remove(ctx->dual->cb->acIfs, *acIf);
        ARP_MEM_Free(acIf);
    }
}

void ARP_DUAL_ACIF_RenewPkts(ARP_DUAL_ACIF *acIf, ARP_COMP_CB *ctx)
{
    for (ARP_DUAL_PKT &packet : ARP_RBT_Each<&ARP_DUAL_PKT::node>(acIf->pkts)) {
        ARP_DUAL_PKT_FlushTimerByModifyExpTime(&packet, ctx);
    }
}

void ARP_DUAL_PKT_Reset(uint32_t vrId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (ifIndex != 0) {
        if (ARP_DUAL_ACIF *acIf = ARP_DUAL_ACIF_GetNode(ifIndex, ctx)) {
            ARP_DUAL_PKT_DelByIf(acIf, ctx);
        }
        return;
    }
    if (!ctx->dual->cb) {
        return;
    }
    ARP_DUAL_ACIF_TREE::Walk(
        ctx->dual->cb->acIfs, [](const ARP_DUAL_ACIF &acIf) { return acIf.ifIndex; },
        [&](ARP_DUAL_ACIF &acIf) {
            if (acIf.vrId == vrId) {
                ARP_DUAL_PKT_DelByIf(&acIf, ctx);
            }
        });
}

#include "access/arp_bas_dual_inst.h"

#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_dual_pw.h"
#include "frame/memory.h"

ARP_DUAL_INST *ARP_DUAL_INST_SearchOrCreate(const ARP_DUAL_INST_KEY &key, ARP_COMP_CB *ctx)
{
    if (ARP_DUAL_Init(ctx) != ARP_RESULT_OK) {
        return nullptr;
    }
    ARP_DUAL_INST *inst =
        ARP_RBT_FindOrNew<ARP_DUAL_INST_TREE, &ARP_DUAL_INST::key>(ctx->dual->cb->insts, key, ARP_MEM_DUAL, ctx);
    if (!inst) {
        ARP_DUAL_CheckDel(ctx);
    }
    return inst;
}

void ARP_DUAL_INST_CheckDel(ARP_DUAL_INST *inst, ARP_COMP_CB *ctx)
{
    if (inst->pws.count == 0 && inst->pkts.count == 0) {
        ARP_DUAL_INST_TREE::Remove(ctx->dual->cb->insts, *inst);
        ARP_MEM_Free(inst);
    }
}

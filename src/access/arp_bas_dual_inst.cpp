#include "access/arp_bas_dual_inst.h"

#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_dual_pw.h"
#include "diagnostics/show.h"
#include "diagnostics/show_text.h"
#include "frame/memory.h"

namespace {

void ShowCounters(ARP_TextWriter &page, const ARP_DUAL_CB &dual)
{
    page.Add("  InstCnt    = 0x%x \r\n  PwCnt      = 0x%x \r\n", dual.insts.count, dual.pws.count)
        .Add("  PktRcvCnt  = 0x%x \r\n  PktSndCnt  = 0x%x \r\n", dual.PktRcvCnt, dual.PktSndCnt)
        .Add("  PktNum     = 0x%x \r\n  PktRate    = 0x%x \r\n", dual.PktNum, dual.PktRate)
        .Add("  PktRateLmt = 0x%x \r\n  \r\n", dual.PktRateLmt);
}

void ShowInstance(ARP_TextWriter &page, const ARP_DUAL_INST &inst)
{
    page.Add("  PwPktRcvCnt = 0x%x \r\n", inst.PwPktRcvCnt);
    for (const ARP_DUAL_PW &pw : ARP_LIST_Each<&ARP_DUAL_PW::link>(inst.pws)) {
        page.Add("  PWIndex     = 0x%x \r\n  PwPktSndCnt = 0x%x \r\n", pw.key.PWIndex, pw.PktSndCnt);
    }
}

void ShowPacket(ARP_TextWriter &page, const ARP_DUAL_PKT &packet)
{
    page.Add("  IfIndex   = 0x%x \r\n", packet.acIf->ifIndex)
        .Add("  SrcIP     = 0x%x \r\n  DstIP     = 0x%x \r\n", packet.key.SrcIP, packet.key.DstIP)
        .Add("  SendTimes = 0x%x \r\n  SendFlag  = 0x%x \r\n", packet.SendTimes, packet.SendFlag)
        .Add("  RecTime = 0x%x \r\n  AcExpireTime = 0x%x \r\n", packet.RecTime, packet.acIf->AcExpireTime)
        .Add("  ArpDualEbl = 0x%x \r\n", packet.acIf->ArpDualEbl);
}

}  // namespace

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

uint32_t ARP_MNT_Get_GetPwInfo(ARP_TextWriter &page, ARP_INNER_DATA_QRY *query, ARP_COMP_CB *ctx)
{
    ARP_DUAL_INST_KEY key = {};
    const bool isForInstance = query->uiArgc != 0;
    if (isForInstance &&
        !ARP_MNT_ReadNumbers(page, query, "pwinfo [ <inst> <vs>] ", {{&key.instanceId, "inst"}, {&key.vrId, "vs"}})) {
        return ARP_RESULT_OK;
    }
    const ARP_DUAL_CB *dual = ctx->dual->cb;
    if (!dual) {
        page.Add("Info: No pw data\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (!isForInstance) {
        if (query->uiIndex == 0) {
            ShowCounters(page, *dual);
        }
        if (const ARP_DUAL_PW *pw = TakeNext(ARP_RBT_Each<&ARP_DUAL_PW::node>(dual->pws), query)) {
            ARP_DUAL_PW_Show(page, *pw);
        }
        return ARP_RESULT_OK;
    }
    const ARP_DUAL_INST *inst = ARP_DUAL_INST_TREE::Find(dual->insts, key);
    if (!inst) {
        page.Add("Info: No instance data\r\n\r\n");
        return ARP_RESULT_OK;
    }
    if (query->uiIndex == 0) {
        ShowInstance(page, *inst);
    }
    if (const ARP_DUAL_PKT *packet = TakeNext(ARP_LIST_Each<&ARP_DUAL_PKT::link>(inst->pkts), query)) {
        ShowPacket(page, *packet);
    }
    return ARP_RESULT_OK;
}

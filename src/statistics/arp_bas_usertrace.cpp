#include "statistics/arp_bas_usertrace.h"

#include "frame/memory.h"
#include "frame/text.h"
#include "frame/tree.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table.h"

namespace {

void ARP_USER_TRACE_DeleteUserTrace(ARP_USER_TRACE *trace, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(trace->ifIndex, ctx)) {
        ARP_LIST_Remove(ifnet->userTraces, trace->ifLink);
    }
    ARP_USER_TRACE_TREE::Remove(ctx->userTrace->tree, *trace);
    ARP_Free(trace);
}

ARP_USER_TRACE *ARP_USER_TRACE_SearchOrCreateUserTrace(const ARP_USER_TRACE_KEY &key, ARP_IFNET *ifnet,
                                                       ARP_COMP_CB *ctx)
{
    return ARP_USER_TRACE_TREE::FindOrAdd(ctx->userTrace->tree, key, [&] {
        const ARP_MEM_HARMLESS harmless(ctx);
        auto *trace = ARP_New<ARP_USER_TRACE>(ARP_MEM_MAIN, ctx);
        if (trace) {
            trace->ipAddr = key.ipAddr;
            trace->ifIndex = key.ifIndex;
            ARP_LIST_Add(ifnet->userTraces, trace->ifLink);
        }
        return trace;
    });
}

}  // namespace

uint32_t ARP_USER_TRACE_Init(ARP_COMP_CB *ctx)
{
    DUX_RBT_InitTree(&ctx->userTrace->tree);
    return ARP_RESULT_OK;
}

uint32_t ARP_USER_TRACE_DeInit(ARP_COMP_CB *ctx)
{
    ARP_USER_TRACE_DelAllUserTrace(ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_USER_TRACE_GetUsrTraceNum(ARP_COMP_CB *ctx)
{
    return ctx->userTrace->tree.count;
}

void ARP_USER_TRACE_AddUsrTrace(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType != ARP_TBL_TYPE_DYNAMIC || ARP_ENTRY_IsIncomplete(entry)) {
        return;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    if (!ifnet) {
        return;
    }
    if (!ARP_IFNET_IsUserTraceIf(ifnet, ctx)) {
        return;
    }
    ARP_USER_TRACE *trace = ARP_USER_TRACE_SearchOrCreateUserTrace({entry->key.IpAddr, entry->IfIndex}, ifnet, ctx);
    if (!trace) {
        return;
    }
    trace->vlanOrBdId = entry->BridgeID;
    trace->peVid = entry->PeVid;
    trace->ceVid = entry->CeVid;
}

uint32_t ARP_USER_TRACE_SetLinkInfoByUsrTrace(uint32_t ipAddr, uint32_t ifIndex, ARP_LINK_INFO *link,
                                              const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_USER_TRACE *trace = ARP_USER_TRACE_TREE::Find(ctx->userTrace->tree, {ipAddr, ifIndex});
    if (!trace || !ARP_IFNET_IsUserTraceIf(ifnet, ctx)) {
        return ARP_RESULT_FAIL;
    }
    if (ifnet->IfPhyType == ARP_IF_VLANIF) {
        link->uiVlanOrBdId = trace->vlanOrBdId;
    } else {
        link->usPeVid = trace->peVid;
        link->usCeVid = trace->ceVid;
        link->uiWorkIfIndex = ifnet->IfPhyType == ARP_IF_SUB ? ifnet->MainIfIndex : ifIndex;
    }
    ARP_USER_TRACE_DeleteUserTrace(trace, ctx);
    return ARP_RESULT_OK;
}

void ARP_USER_TRACE_DeleteUserTraceByKey(uint32_t ifIndex, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_USER_TRACE *trace = ARP_USER_TRACE_TREE::Find(ctx->userTrace->tree, {ipAddr, ifIndex});
    if (!trace) {
        return;
    }
    ARP_USER_TRACE_DeleteUserTrace(trace, ctx);
}

void ARP_USER_TRACE_DelUsrTraceByIf(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ipAddr != 0) {
        ARP_USER_TRACE_DeleteUserTraceByKey(ifnet->IfIndex, ipAddr, ctx);
        return;
    }
    for (ARP_USER_TRACE &trace : ARP_LIST_Each<&ARP_USER_TRACE::ifLink>(ifnet->userTraces)) {
        ARP_USER_TRACE_DeleteUserTrace(&trace, ctx);
    }
}

void ARP_USER_TRACE_DelRandUserTrace(ARP_COMP_CB *ctx)
{
    if (ARP_USER_TRACE *trace = ARP_USER_TRACE_TREE::First(ctx->userTrace->tree)) {
        ARP_USER_TRACE_DeleteUserTrace(trace, ctx);
    }
}

void ARP_USER_TRACE_DelAllUserTrace(ARP_COMP_CB *ctx)
{
    while (ctx->userTrace->tree.count != 0) {
        ARP_USER_TRACE_DelRandUserTrace(ctx);
    }
}

#include "security/arp_bas_detect.h"

#include <algorithm>

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_msg_snd.h"
#include "security/arp_bas_sec_suppresser.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint8_t BACKOFF_STEP = 3, BACKOFF_MAX = 30;  // seconds
constexpr uint32_t REQUESTS_A_TICK = 100;

void DeleteNode(ARP_DETECT_NODE *node, ARP_COMP_CB *ctx)
{
    ARP_DETECT_TREE::Remove(ctx->detect->nextHops, *node);
    ARP_Free(node);
}

void ARP_DETECT_SendPkt(const ARP_IFNET *ifnet, const ARP_DETECT_NODE &node, ARP_COMP_CB *ctx)
{
    ARP_IF_POLICY source{};
    if (ARP_POLICY_GetIpAddrByNet(ifnet->IfIndex, node.key.IpAddr, &source, ctx) != 0) {
        source.ipAddr = 0;
    }
    ARP_MAC mac = ifnet->MacAddr;
    if (ARP_POLICY_GetVMacByVIP(ifnet, source.ipAddr, &mac, ctx) == ARP_RESULT_FAIL) {
        ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                            "Can not send ARP packet because of ip owner is backup");
        return;
    }
    ARP_PACKET_SendRequest(ifnet, node.key.IpAddr, source.ipAddr, mac, ctx);
}

/// The next tick goes on behind `current`, after `seconds`.
void ARP_DETECT_ResetTimer(const ARP_DETECT_KEY &current, uint32_t seconds, ARP_COMP_CB *ctx)
{
    ARP_DETECT_BLOCK &block = *ctx->detect;
    block.current = current;
    block.sent = 0;
    if (block.period != seconds) {
        block.period = seconds;
        ARP_TIMER_PUB_ResetTimer(block.timer, seconds, ctx);
    }
}

void ARP_DETECT_TimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_DETECT_BLOCK &block = *ctx->detect;
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    for (ARP_DETECT_NODE &node : ARP_RBT_Each<&ARP_DETECT_NODE::node>(block.nextHops)) {
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(node.key.IfIndex, ctx);
        if (!ifnet || !ARP_IFNET_IsUp(ifnet, ctx) || ARP_DETECT_HasEntry(node, ctx)) {
            node.BackoffInterval = node.SecondLeft = 0;  // asked for at once when that changes
            continue;
        }
        if (node.SecondLeft != 0) {
            node.SecondLeft--;
        }
        const bool isNext = ARP_DETECT_IFNET_RB_KeyCmp(node, block.current) == ARP_RBT_SMALLER;
        if (!isNext || node.SecondLeft != 0) {
            continue;
        }
        ARP_DETECT_SendPkt(ifnet, node, ctx);
        node.BackoffInterval = std::min<uint8_t>(node.BackoffInterval + BACKOFF_STEP, BACKOFF_MAX);
        node.SecondLeft = node.BackoffInterval;
        block.sent += std::max(ARP_SEC_SUPP_GET_SameCnt(ifnet, ctx), 1u);
        if (block.sent >= REQUESTS_A_TICK) {
            const uint32_t more = block.sent > REQUESTS_A_TICK ? block.sent / REQUESTS_A_TICK : 0;
            ARP_DETECT_ResetTimer(node.key, 1 + more, ctx);
            return;
        }
    }
    ARP_DETECT_ResetTimer({}, 1, ctx);
}

/// A next hop as configured.
struct NextHop : HostReader {
    explicit NextHop(const uint8_t *record) : HostReader(record, 24) {}

    uint32_t vrId = U32(0), vrfIndex = U32(4);
    ARP_DETECT_KEY key = {U32(8), U32(12)};
};

}  // namespace

uint32_t ARP_Detect_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_Detect_DeInit(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<ARP_DETECT_TREE>(ctx->detect->nextHops);
    ARP_TIMER_PUB_RemoveTimer(&ctx->detect->timer, ctx);
    return 0;
}

void ARP_Detect_StepUp(ARP_COMP_CB *ctx)
{
    for (ARP_DETECT_NODE &node : ARP_RBT_Each<&ARP_DETECT_NODE::node>(ctx->detect->nextHops)) {
        node.BackoffInterval = node.SecondLeft = 0;
    }
    ctx->detect->current = {};
}

bool ARP_DETECT_HasEntry(const ARP_DETECT_NODE &node, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(node.key.IfIndex, ctx);
    return ifnet && ARP_TABLE_HasUsableEntry({node.key.IpAddr, ifnet->VrIndex, ifnet->VrfIndex}, ifnet, ctx);
}

void ARP_DETECT_AskAgain(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_DETECT_NODE *node = ARP_DETECT_TREE::Find(ctx->detect->nextHops, {ifnet->IfIndex, ipAddr})) {
        node->BackoffInterval = node->SecondLeft = 0;
    }
}

bool ARP_DETECT_IsAsked(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_DETECT_NODE *node = ARP_DETECT_TREE::Find(ctx->detect->nextHops, {ifnet->IfIndex, ipAddr});
    return node && node->BackoffInterval != 0;
}

uint32_t ARP_SH_CFG_Create_NextHopDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const NextHop told(record);
    if (told.key.IfIndex == 0) {
        return 0;
    }
    ARP_DETECT_BLOCK &block = *ctx->detect;
    ARP_DETECT_NODE *node = ARP_DETECT_TREE::FindOrAdd(block.nextHops, told.key,
                                                       [&] { return ARP_New<ARP_DETECT_NODE>(ARP_MEM_SECURITY, ctx); });
    if (!node) {
        return ARP_RESULT_FAIL;
    }
    node->key = told.key;
    node->VrID = told.vrId;
    node->VrfIndex = told.vrfIndex;
    if (block.timer == 0) {
        block.period = 1;
        ARP_TIMER_PUB_SetTimer(block.period, ARP_DETECT_TimeOut, 0, 0, ARP_TIMER_PERIODIC, &block.timer, ctx);
    }
    return block.timer ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_SH_CFG_Delete_NextHopDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_DETECT_BLOCK &block = *ctx->detect;
    if (ARP_DETECT_NODE *node = ARP_DETECT_TREE::Find(block.nextHops, NextHop(record).key)) {
        DeleteNode(node, ctx);
    }
    if (block.nextHops.count == 0) {
        ARP_TIMER_PUB_RemoveTimer(&block.timer, ctx);
    }
    return 0;
}

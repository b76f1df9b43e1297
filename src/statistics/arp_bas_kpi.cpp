#include "statistics/arp_bas_kpi.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <iterator>
#include <numeric>

#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_stat.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/metric_classes.h"

namespace {

constexpr uint8_t NO_SLOT = 0xFF;

enum IfSlot : uint8_t { PHYSICAL, VLANIF, VBDIF, TRUNK, GLOBAL_VE };
constexpr uint16_t IF_LIMITS[ARP_KPI_IF_SLOTS] = {200, 100, 100, 200, 100};

struct ARP_KPI_IF_TYPE {
    uint8_t ifType, slot;
};

/// Interfaces of other types report no metrics.
constexpr ARP_KPI_IF_TYPE g_stArpKpiIfType[] = {
    {0, PHYSICAL},   {1, PHYSICAL},   {2, PHYSICAL},   {4, TRUNK},      {6, PHYSICAL},   {15, VLANIF},
    {20, PHYSICAL},  {23, PHYSICAL},  {24, PHYSICAL},  {40, VBDIF},     {45, GLOBAL_VE}, {71, PHYSICAL},
    {75, PHYSICAL},  {91, PHYSICAL},  {92, PHYSICAL},  {95, PHYSICAL},  {101, PHYSICAL}, {102, PHYSICAL},
    {108, PHYSICAL}, {120, PHYSICAL}, {129, PHYSICAL}, {232, PHYSICAL}, {233, PHYSICAL}, {234, PHYSICAL},
    {235, PHYSICAL}, {254, PHYSICAL},
};

uint8_t SlotOfType(uint32_t ifType)
{
    const auto *row = std::ranges::find(g_stArpKpiIfType, ifType, &ARP_KPI_IF_TYPE::ifType);
    return row == std::end(g_stArpKpiIfType) ? NO_SLOT : row->slot;
}

/// Where the metrics count a dropped request, by the packet counter it was dropped for.
constexpr auto DROP_SLOT = [] {
    std::array<uint8_t, ARP_PKT_STAT_COUNT> slots;
    slots.fill(NO_SLOT);
    slots[ARP_PKT_STAT_CHKHEAD] = 0;
    slots[ARP_PKT_STAT_CHKSRCMAC] = 1;
    slots[ARP_PKT_STAT_CHKIP] = 2;
    slots[ARP_PKT_STAT_IPCONFLICT] = 3;
    slots[ARP_PKT_STAT_CHKNOPOLICY] = 4;
    slots[ARP_PKT_STAT_PVNOTEXIST] = 5;
    slots[ARP_PKT_STAT_PVDOWN] = 6;
    slots[ARP_PKT_STAT_CHKMACVAL] = 7;
    slots[ARP_PKT_STAT_CHKSUPP] = 8;
    slots[ARP_PKT_STAT_IFDOWN] = 9;
    slots[ARP_PKT_STAT_IFNOTEXIST] = 10;
    slots[ARP_PKT_STAT_BRIDGEDOMAIN] = 11;
    slots[ARP_PKT_STAT_IPNETORBROADCAST] = 12;
    slots[ARP_PKT_STAT_IPNOTSAMENET] = 13;
    slots[ARP_PKT_STAT_CHKIPPOOL] = 14;
    slots[ARP_PKT_STAT_DSTIPNOTLOCALIP] = 15;
    slots[ARP_PKT_STAT_MALLOCALL] = slots[ARP_PKT_STAT_DAICHKFAIL] = slots[ARP_PKT_STAT_CHKGRATEN] = 16;
    return slots;
}();

uint32_t ARP_KPI_IFNET_AVLL_KeyCmp(const ARP_KPI_IFNET &ifnet, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(ifnet.ifIndex, ifIndex);
}

using IfTree = ARP_RBT<&ARP_KPI_IFNET::node, ARP_KPI_IFNET_AVLL_KeyCmp>;

void ARP_KPI_IFNET_DelIfnet(ARP_KPI_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    IfTree::Remove(ctx->kpi->ifnets, *ifnet);
    ctx->kpi->num[ifnet->ifSlot]--;
    ARP_Free(ifnet->requestDrops);
    ARP_Free(ifnet->deletions);
    ARP_Free(ifnet);
}

/// Null when as many interfaces of its kind report metrics as may, or without memory.
ARP_KPI_IFNET *ARP_KPI_IFNET_CreateIfnet(uint32_t ifIndex, uint32_t ifType, ARP_COMP_CB *ctx)
{
    ARP_KPI_BLOCK &block = *ctx->kpi;
    const uint8_t slot = SlotOfType(ifType);
    if (slot == NO_SLOT || block.num[slot] >= block.maxNum[slot]) {
        return nullptr;
    }
    auto *ifnet = ARP_New<ARP_KPI_IFNET>(ARP_MEM_MAIN, ctx);
    if (!ifnet) {
        return nullptr;
    }
    ifnet->ifIndex = ifIndex;
    ifnet->ifSlot = slot;
    if (!IfTree::Add(block.ifnets, *ifnet, ifIndex)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARPKPI] DUX_AVLL_INSERT err, uiIfIndex=%u", ifIndex);
        ARP_Free(ifnet);
        return nullptr;
    }
    block.num[slot]++;
    return ifnet;
}

void SubscribeName(uint32_t operation, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_IF, .IfIndex = ifIndex};
    ARP_IFM_SubsIfName(operation, &key, 1, ctx);
}

/// Counters of an interface, made at first use; null without memory.
uint32_t *CountersAt(uint32_t *&counters, size_t count, ARP_COMP_CB *ctx)
{
    if (!counters) {
        const ARP_MEM_HARMLESS harmless(ctx);
        counters = static_cast<uint32_t *>(ARP_MEM_Alloc(ARP_MEM_MAIN, count * sizeof *counters, ctx));
    }
    return counters;
}

}  // namespace

uint32_t ARP_KPI_IFNET_Init(ARP_COMP_CB *ctx)
{
    *ctx->kpi = {};
    std::ranges::copy(IF_LIMITS, ctx->kpi->maxNum);
    return ARP_RESULT_OK;
}

uint32_t ARP_KPI_IFNET_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_KPI_IFNET *ifnet = IfTree::First(ctx->kpi->ifnets)) {
        ARP_KPI_IFNET_DelIfnet(ifnet, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_KPI_IFNET_StepDown(ARP_COMP_CB *ctx)
{
    while (const ARP_KPI_IFNET *ifnet = IfTree::First(ctx->kpi->ifnets)) {
        ARP_KPI_IFNET_DelNode(ifnet->ifIndex, ctx);
    }
}

ARP_KPI_IFNET *ARP_KPI_IFNET_AddNode(uint32_t ifIndex, uint32_t ifType, ARP_COMP_CB *ctx)
{
    if (!ARP_COR_PM_IsSupported(ctx) || !ARP_HA_IsPrimaryState(ctx) || ctx->ifm->RegisterIfm != 1) {
        return nullptr;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return nullptr;
    }
    ARP_KPI_IFNET *kpi = ARP_KPI_IFNET_GetIfnetByIfKey(ifIndex, ctx);
    if (!kpi) {
        const ARP_MEM_HARMLESS harmless(ctx);  // ARP_KPI_MakeUp
        kpi = ARP_KPI_IFNET_CreateIfnet(ifIndex, ifType, ctx);
        if (!kpi && harmless.HasRefused()) {
            ifnet->IfKpiRegStatus = 1;
            ctx->kpi->missing.NoteMissing();
        }
        if (!kpi) {
            return nullptr;
        }
        ifnet->IfKpiRegStatus = 1;  // a board that takes over goes on with the same interfaces
        ARP_HA_IF_RealBackup(ifnet, ARP_HA_IF_BASIC, 0, nullptr, ctx);
    }
    SubscribeName(ARP_IFM_SUBSCRIBE, ifIndex, ctx);
    return kpi;
}

void ARP_KPI_IFNET_DelNode(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_KPI_IFNET *kpi = ARP_KPI_IFNET_GetIfnetByIfKey(ifIndex, ctx);
    if (!kpi) {
        return;
    }
    if (ctx->pm->library && kpi->ifName[0] != '\0') {  // a part of it may be registered
        ARP_COR_PM_KPI_DYN_INTERFACE_UnRegister(kpi->ifName, ctx);
    }
    if (ARP_HA_IsPrimaryState(ctx)) {
        SubscribeName(ARP_IFM_UNSUBSCRIBE, ifIndex, ctx);
    }
    ARP_KPI_IFNET_DelIfnet(kpi, ctx);
}

void ARP_KPI_IFNET_Register(ARP_KPI_IFNET *kpi, ARP_COMP_CB *ctx)
{
    kpi->isRegistered = ARP_COR_PM_KPI_DYN_INTERFACE_Register(kpi->ifName, ctx) == ARP_RESULT_OK;
    if (!kpi->isRegistered) {
        ctx->kpi->missing.NoteMissing();
    }
}

void ARP_KPI_MakeUp(ARP_COMP_CB *ctx)
{
    if (!ctx->kpi->missing.IsDue()) {
        return;
    }
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (ifnet.IfKpiRegStatus == 1) {
            ARP_KPI_IFNET_GetOrAdd(ifnet.IfIndex, ctx);
        }
    }
    for (ARP_KPI_IFNET &kpi : ARP_RBT_Each<&ARP_KPI_IFNET::node>(ctx->kpi->ifnets)) {
        if (kpi.ifName[0] != '\0' && !kpi.isRegistered) {
            ARP_KPI_IFNET_Register(&kpi, ctx);
        }
    }
}

ARP_KPI_IFNET *ARP_KPI_IFNET_GetIfnetByIfKey(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return IfTree::Find(ctx->kpi->ifnets, ifIndex);
}

ARP_KPI_IFNET *ARP_KPI_IFNET_GetIfnetByIfname(const char *name, ARP_COMP_CB *ctx)
{
    for (ARP_KPI_IFNET &ifnet : ARP_RBT_Each<&ARP_KPI_IFNET::node>(ctx->kpi->ifnets)) {
        if (std::strncmp(ifnet.ifName, name, sizeof ifnet.ifName) == 0) {
            return &ifnet;
        }
    }
    return nullptr;
}

ARP_KPI_IFNET *ARP_KPI_IFNET_GetOrAdd(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (ARP_KPI_IFNET *kpi = ARP_KPI_IFNET_GetIfnetByIfKey(ifIndex, ctx)) {
        return kpi;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    return ifnet ? ARP_KPI_IFNET_AddNode(ifIndex, ifnet->IfType, ctx) : nullptr;
}

uint32_t *ARP_KPI_IFNET_GetTblDelStat(ARP_KPI_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return CountersAt(ifnet->deletions, ARP_KPI_DEL_SLOTS, ctx);
}

void ARP_KPI_TABLE_IncArpEntryCnt(ARP_COMP_CB *ctx)
{
    ctx->kpi->addedNum += ARP_COR_PM_IsSupported(ctx);
}

void ARP_KPI_TABLE_CalIfArpTblNum(uint32_t ifIndex, uint32_t count, ARP_COMP_CB *ctx)
{
    if (count == 0 || !ARP_COR_PM_IsSupported(ctx)) {
        return;
    }
    if (ARP_KPI_IFNET *kpi = ARP_KPI_IFNET_GetOrAdd(ifIndex, ctx)) {
        kpi->addedNum += count;
    }
}

void ARP_STAT_ReqPkt_DropStat(uint32_t index, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const uint8_t slot = index < DROP_SLOT.size() ? DROP_SLOT[index] : NO_SLOT;
    if (slot == NO_SLOT || !packet || packet->usOpCode != ARP_OP_REQUEST || !link || !ARP_COR_PM_IsSupported(ctx)) {
        return;
    }
    ctx->kpi->requestDrops[slot]++;
    ARP_KPI_IFNET *kpi = ARP_KPI_IFNET_GetOrAdd(link->uiIfIndex, ctx);
    if (uint32_t *drops = kpi ? CountersAt(kpi->requestDrops, ARP_KPI_DROP_SLOTS, ctx) : nullptr) {
        drops[slot]++;
    }
}

#include "security/arp_bas_smart_disc.h"

#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_msg_snd.h"
#include "security/strict_learning.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"

namespace {

constexpr uint16_t DEFAULT_INTERVAL = 1, DEFAULT_COUNT = 128;

#define DISC_EVENT(vsId, ...) ARP_Debug_EventText(0, 0, vsId, ctx, __VA_ARGS__)

// ---- what is kept for a VR

ARP_SMARTDISC_CB *ARP_BAS_SMARTDISC_GetCb(uint32_t vsId, ARP_COMP_CB *ctx)
{
    return ARP_SMARTDISC_TREE::Find(ctx->smartDisc->systems, vsId);
}

ARP_SMARTDISC_CB *ARP_BAS_SMARTDISC_GetAndCreatCb(uint32_t vsId, ARP_COMP_CB *ctx)
{
    return ARP_SMARTDISC_TREE::FindOrAdd(ctx->smartDisc->systems, vsId, [&] {
        auto *cb = ARP_New<ARP_SMARTDISC_CB>(ARP_MEM_SMART_DISC, ctx);
        if (cb) {
            cb->vsId = vsId;
            cb->Interval = DEFAULT_INTERVAL;
            cb->Count = DEFAULT_COUNT;
        } else {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP malloc smart disc cb failed");
        }
        return cb;
    });
}

bool ARP_BAS_SMARTDISC_GetAndCreateIntf(ARP_SMARTDISC_CB *cb, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const bool isThere = ARP_RBT_FindOrNew<ARP_SMARTDISC_INTF_TREE, &ARP_SMARTDISC_INTF::ifIndex>(
        cb->interfaces, ifIndex, ARP_MEM_SMART_DISC, ctx);
    if (!isThere) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP malloc smart disc intf failed");
    }
    return isThere;
}

void ARP_COR_SMARTDISC_ProcTimeout(uintptr_t vsId, uintptr_t, ARP_COMP_CB *ctx);

uint32_t ARP_BAS_SMARTDISC_CreateTimer(ARP_SMARTDISC_CB *cb, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(cb->Interval, ARP_COR_SMARTDISC_ProcTimeout, cb->vsId, 0, ARP_TIMER_PERIODIC, &cb->timer,
                           ctx);
    if (cb->timer == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP create smart disc timer failed");
        return ARP_RESULT_FAIL;
    }
    ZEL_GMT_SystimeGet(&cb->TimerStart);
    return 0;
}

void ARP_BAS_SMARTDISC_DeleteTimer(ARP_SMARTDISC_CB *cb, ARP_COMP_CB *ctx)
{
    if (cb->timer == 0) {
        return;
    }
    if (ARP_TIMER_PUB_RemoveTimer(&cb->timer, ctx) != 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP delete smart disc timer failed");
    }
    ZEL_GMT_SystimeGet(&cb->TimerEnd);
    cb->StartSend = cb->EndSend = {};
}

/// The new interval counts from now on.
void ARP_BAS_SMARTDISC_SetTimer(ARP_SMARTDISC_CB *cb, ARP_COMP_CB *ctx)
{
    if (cb->timer == 0) {
        if (cb->interfaces.count != 0) {
            ARP_BAS_SMARTDISC_CreateTimer(cb, ctx);  // it could not be made with the old one
        }
        return;
    }
    ARP_TIMER_PUB_ResetTimer(cb->timer, cb->Interval, ctx);
    DISC_EVENT(cb->vsId, "ARP smart discover vs%u: set timer(0x%x)", cb->vsId, static_cast<uint32_t>(cb->timer));
}

void ARP_BAS_SMARTDISC_DeleteCb(ARP_SMARTDISC_CB *cb, ARP_COMP_CB *ctx)
{
    ARP_BAS_SMARTDISC_DeleteTimer(cb, ctx);
    ARP_RBT_FreeAll<ARP_SMARTDISC_INTF_TREE>(cb->interfaces);
    ARP_SMARTDISC_TREE::Remove(ctx->smartDisc->systems, *cb);
    ARP_Free(cb);
}

/// False while there is an interface, or a setting of its own, to keep.
bool DeleteUnneeded(ARP_SMARTDISC_CB *cb, ARP_COMP_CB *ctx)
{
    if (cb->interfaces.count != 0 || cb->Interval != DEFAULT_INTERVAL || cb->Count != DEFAULT_COUNT) {
        return false;
    }
    ARP_BAS_SMARTDISC_DeleteCb(cb, ctx);
    return true;
}

// ---- looking for hosts

/// A network of an interface that is being searched.
struct Search {
    ARP_SMARTDISC_CB *cb;
    ARP_IFNET *ifnet;
    uint32_t network, mask;
    uint32_t sourceIp;
    uint32_t failures = 0;  // in a row
    ARP_COMP_CB *ctx;

    bool IsFull() const
    {
        return cb->PktSendPeriod >= cb->Count || failures >= cb->Count;
    }
};

bool ARP_COR_SMARTDISC_HasArp(const Search &search, uint32_t ipAddr)
{
    const ARP_TBL_KEY key = {.IpAddr = ipAddr, .VrIndex = search.ifnet->VrIndex, .VrfIndex = search.ifnet->VrfIndex};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(search.ifnet, &key, search.ctx);
    if (entry && ARP_ENTRY_IsIncomplete(entry) && ARP_STRICT_IsOn(search.ifnet, search.ctx)) {
        return false;  // made by the last search, whose answer may be lost
    }
    return entry && (entry->key.ArpType != ARP_TBL_TYPE_STATIC || (entry->FixFlag & ARP_TBL_FIX_INTERFACE) ||
                     entry->IfIndex != 0);
}

bool ARP_COR_SMARTDISC_IsNeedDisc(const Search &search, uint32_t ipAddr)
{
    ARP_COMP_CB *ctx = search.ctx;
    const ARP_IF_POLICY *own = nullptr, *vrrp = nullptr;
    ARP_POLICY_GetAllMatchPolicyByIp(search.ifnet, ipAddr, &own, &vrrp);
    const char *reason = own                                        ? "is host ip"
                         : vrrp                                     ? "is vrrp ip"
                         : ARP_COR_SMARTDISC_HasArp(search, ipAddr) ? "has arp"
                                                                    : nullptr;
    if (reason) {
        DISC_EVENT(search.cb->vsId, "Smart discover: ip(0x%x) %s", ipAddr, reason);
    }
    return !reason;
}

/// The own address to ask from: the primary one of this very network, or its first one, or 0.
uint32_t ARP_COR_SMARTDISC_GetSrcIp(const ARP_IFNET *ifnet, const ARP_IF_POLICY &network)
{
    uint32_t source = 0;
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        const bool isOwn = policy.policyType == ARP_POLICY_TYPE_IF && policy.matchType == ARP_POLICY_MATCH_ADDRESS;
        if (!isOwn || policy.ipMask != network.ipMask || (policy.ipAddr & policy.ipMask) != network.ipAddr) {
            continue;
        }
        if (policy.primary) {
            return policy.ipAddr;
        }
        source = source ? source : policy.ipAddr;
    }
    return source;
}

/// Only what left counts, and is where the next tick goes on. False while nothing can leave the device.
bool ARP_COR_SMARTDISC_SendPkt(Search &search, const ARP_SMARTDISC_POINT &point)
{
    ARP_COMP_CB *ctx = search.ctx;
    ARP_SMARTDISC_CB *cb = search.cb;
    const uint32_t result =
        ARP_PACKET_SendRequest(search.ifnet, point.ipAddr, search.sourceIp, search.ifnet->MacAddr, ctx);
    DISC_EVENT(cb->vsId, "Smart discover: send packet %s, ifindex=%u, srcIp=%s, dstIp=%s", result ? "error" : "ok",
               point.ifIndex, ARP_IpText(search.sourceIp).text, ARP_IpText(point.ipAddr).text);
    if (result != 0) {
        search.failures++;
        return result != ARP_SEND_NO_WAY;
    }
    search.failures = 0;
    ARP_STRICT_ExpectAnswer(search.ifnet, point.ipAddr, ctx);
    cb->PktSendPeriod++;
    cb->PktSendTotal++;
    cb->EndSend = point;
    if (!cb->DiscToStart && cb->StartSend == ARP_SMARTDISC_POINT{}) {
        cb->StartSend = point;
        DISC_EVENT(cb->vsId, "Smart discover: record start info, ifindex=%u net=0x%x mask=0x%x ip=0x%x", point.ifIndex,
                   point.network, point.mask, point.ipAddr);
    }
    return true;
}

/// Asks the hosts of a network behind `resumeIp` (0: all). False once a tick has come round to where it began, or
/// nothing can leave.
bool ARP_COR_SMARTDISC_IpDisc(Search &search, uint32_t resumeIp)
{
    ARP_COMP_CB *ctx = search.ctx;
    const ARP_SMARTDISC_CB *cb = search.cb;
    const uint32_t hosts = ~search.mask;
    if (hosts == 0) {
        return true;
    }
    uint32_t host = hosts == 1 ? 0 : 1;
    const uint32_t last = hosts == 1 ? 1 : hosts - 1;
    if (resumeIp != 0) {
        host = (resumeIp & hosts) + 1;
    }
    for (; host <= last && !search.IsFull(); host++) {
        const ARP_SMARTDISC_POINT point = {search.ifnet->IfIndex, search.network, search.mask, search.network | host};
        if (!ARP_COR_SMARTDISC_IsNeedDisc(search, point.ipAddr)) {
            continue;
        }
        DISC_EVENT(cb->vsId, "Smart discover: get interface %u ip 0x%x", point.ifIndex, point.ipAddr);
        if (cb->DiscToStart && point == cb->StartSend) {
            DISC_EVENT(cb->vsId, "Smart discover: stop discover, ifindex=%u, net=0x%x, mask=0x%x, ip=0x%x",
                       point.ifIndex, point.network, point.mask, point.ipAddr);
            return false;
        }
        if (!ARP_COR_SMARTDISC_SendPkt(search, point)) {
            return false;
        }
    }
    return true;
}

bool HasNetwork(const ARP_IFNET *ifnet, const ARP_SMARTDISC_POINT &point)
{
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        if (policy.matchType == ARP_POLICY_MATCH_NETWORK && policy.ipAddr == point.network &&
            policy.ipMask == point.mask) {
            return true;
        }
    }
    return false;
}

/// Searches the networks of an interface, from `resume` on when that lies on it.
bool ARP_COR_SMARTDISC_NetDisc(ARP_SMARTDISC_CB *cb, ARP_IFNET *ifnet, const ARP_SMARTDISC_POINT &resume,
                               ARP_COMP_CB *ctx)
{
    bool isBefore = resume.ifIndex == ifnet->IfIndex && HasNetwork(ifnet, resume);
    Search search = {.cb = cb, .ifnet = ifnet, .network = 0, .mask = 0, .sourceIp = 0, .ctx = ctx};
    for (const ARP_IF_POLICY &network : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        const bool isResumed = isBefore && network.ipAddr == resume.network && network.ipMask == resume.mask;
        if (network.matchType != ARP_POLICY_MATCH_NETWORK || (isBefore && !isResumed)) {
            continue;
        }
        isBefore = false;
        DISC_EVENT(cb->vsId, "Smart discover: get interface %u net 0x%x mask 0x%x", ifnet->IfIndex, network.ipAddr,
                   network.ipMask);
        search.network = network.ipAddr;
        search.mask = network.ipMask;
        search.sourceIp = ARP_COR_SMARTDISC_GetSrcIp(ifnet, network);
        if (!ARP_COR_SMARTDISC_IpDisc(search, isResumed ? resume.ipAddr : 0)) {
            return false;
        }
        if (search.IsFull()) {
            break;
        }
    }
    DISC_EVENT(cb->vsId, "Smart discover: interface %u end, now has sended %u packets", ifnet->IfIndex,
               cb->PktSendPeriod);
    return true;
}

bool ARP_COR_SMARTDISC_IntfDisc(ARP_SMARTDISC_CB *cb, uint32_t ifIndex, const ARP_SMARTDISC_POINT &resume,
                                ARP_COMP_CB *ctx)
{
    DISC_EVENT(cb->vsId, "Smart discover: get interface %u", ifIndex);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        DISC_EVENT(cb->vsId, "Smart discover: interface %u control data not find", ifIndex);
        return true;
    }
    if (!ARP_IFNET_IsUp(ifnet, ctx)) {
        DISC_EVENT(cb->vsId, "Smart discover: interface %u not up", ifIndex);
        return true;
    }
    const uint32_t addresses = ARP_POLICY_GetAllIfIpCnt(ifnet);
    DISC_EVENT(cb->vsId, "Smart discover: interface %u has %u normal ip, %u vrrp ip", ifIndex, addresses,
               ARP_POLICY_GetAllVrrpIpCnt(ifnet));
    return addresses == 0 || ARP_COR_SMARTDISC_NetDisc(cb, ifnet, resume, ctx);
}

/// False when the tick is over: it asked for as many as it may or came round, or nothing can leave.
bool ARP_COR_SMARTDISC_DiscBegin(ARP_SMARTDISC_CB *cb, const ARP_SMARTDISC_POINT &resume, ARP_COMP_CB *ctx)
{
    const ARP_SMARTDISC_INTF *intf = ARP_SMARTDISC_INTF_TREE::AtOrAfter(cb->interfaces, resume.ifIndex);
    while (intf && cb->PktSendPeriod < cb->Count && ARP_COR_SMARTDISC_IntfDisc(cb, intf->ifIndex, resume, ctx)) {
        intf = ARP_SMARTDISC_INTF_TREE::Next(cb->interfaces, *intf);
    }
    return !intf && cb->PktSendPeriod < cb->Count;
}

void ARP_COR_SMARTDISC_ProcTimeout(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    const auto vsId = static_cast<uint32_t>(argument);
    ARP_SMARTDISC_CB *cb = ARP_BAS_SMARTDISC_GetCb(vsId, ctx);
    if (!cb || !ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    const ARP_SMARTDISC_POINT resume = cb->EndSend;
    DISC_EVENT(vsId, "Smart discover vs%u timer: last send ifindex=%u, net=0x%x, mask=0x%x, ip=0x%x", vsId,
               resume.ifIndex, resume.network, resume.mask, resume.ipAddr);
    cb->StartSend = {};
    cb->DiscToStart = 0;
    cb->PktSendPeriod = 0;
    if (!ARP_COR_SMARTDISC_DiscBegin(cb, resume, ctx)) {
        DISC_EVENT(vsId, "ARP smart discover vs%u timer: send max %u packets", vsId, cb->PktSendPeriod);
        return;
    }
    if (cb->PktSendPeriod == 0 || resume.ifIndex == 0) {
        cb->EndSend = {};
    }
    if (resume.ifIndex == 0) {
        DISC_EVENT(vsId, "ARP smart discover vs%u timer: send all %u packets", vsId, cb->PktSendPeriod);
        return;
    }
    cb->DiscToStart = 1;
    ARP_COR_SMARTDISC_DiscBegin(cb, {}, ctx);
    DISC_EVENT(vsId, "ARP smart discover vs%u timer: send total %u packets", vsId, cb->PktSendPeriod);
}

// ---- configuration

void ARP_COR_SMARTDISC_SetIntfEnable(uint32_t vsId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    DISC_EVENT(vsId, "ARP smart discover vs%u: enable interface %u", vsId, ifIndex);
    ARP_SMARTDISC_CB *cb = ARP_BAS_SMARTDISC_GetAndCreatCb(vsId, ctx);
    if (!cb) {
        return;
    }
    if (!ARP_BAS_SMARTDISC_GetAndCreateIntf(cb, ifIndex, ctx)) {
        DeleteUnneeded(cb, ctx);
        return;
    }
    if (cb->timer != 0) {
        DISC_EVENT(vsId, "ARP smart discover vs%u: exist interface, timer=0x%x", vsId,
                   static_cast<uint32_t>(cb->timer));
        return;
    }
    if (ARP_BAS_SMARTDISC_CreateTimer(cb, ctx) != 0) {
        return;
    }
    DISC_EVENT(vsId, "ARP smart discover vs%u: enable interface %u ok, timer=0x%x", vsId, ifIndex,
               static_cast<uint32_t>(cb->timer));
}

void ARP_COR_SMARTDISC_SetIntfDisable(uint32_t vsId, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    DISC_EVENT(vsId, "ARP smart discover vs%u: disable interface %u", vsId, ifIndex);
    ARP_SMARTDISC_CB *cb = ARP_BAS_SMARTDISC_GetCb(vsId, ctx);
    if (!cb) {
        return;
    }
    if (ARP_SMARTDISC_INTF *intf = ARP_SMARTDISC_INTF_TREE::Find(cb->interfaces, ifIndex)) {
        ARP_SMARTDISC_INTF_TREE::Remove(cb->interfaces, *intf);
        ARP_Free(intf);
    }
    const auto timer = static_cast<uint32_t>(cb->timer);
    if (cb->interfaces.count != 0) {
        DISC_EVENT(vsId, "ARP smart discover vs%u: exist other interface, timer=0x%x", vsId, timer);
        return;
    }
    ARP_BAS_SMARTDISC_DeleteTimer(cb, ctx);
    DISC_EVENT(vsId, "ARP smart discover vs%u: delete interface %u timer(0x%x)", vsId, ifIndex, timer);
    if (DeleteUnneeded(cb, ctx)) {
        DISC_EVENT(vsId, "ARP smart discover vs%u: delete data", vsId);
    }
}

}  // namespace

uint32_t ARP_BAS_SMARTDISC_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_BAS_SMARTDISC_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_SMARTDISC_CB *cb = ARP_SMARTDISC_TREE::First(ctx->smartDisc->systems)) {
        ARP_BAS_SMARTDISC_DeleteCb(cb, ctx);
    }
    return 0;
}

void ARP_COR_SMARTDISC_SetIntf(uint32_t vsId, uint32_t ifIndex, uint32_t enable, ARP_COMP_CB *ctx)
{
    if (enable == 1) {
        ARP_COR_SMARTDISC_SetIntfEnable(vsId, ifIndex, ctx);
        return;
    }
    ARP_COR_SMARTDISC_SetIntfDisable(vsId, ifIndex, ctx);
}

uint32_t ARP_COR_SMARTDISC_DeleteGlobal(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (ARP_SMARTDISC_CB *cb = ARP_BAS_SMARTDISC_GetCb(HostReader(record, 70).U32(0), ctx)) {
        ARP_BAS_SMARTDISC_DeleteCb(cb, ctx);
    }
    return 0;
}

uint32_t ARP_COR_SMARTDISC_DeleteIntf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 88);
    ARP_COR_SMARTDISC_SetIntfDisable(fields.U32(40), fields.U32(0), ctx);
    return 0;
}

void ARP_COR_SMARTDISC_SetPara(uint32_t vsId, uint32_t interval, uint32_t count, ARP_COMP_CB *ctx)
{
    DISC_EVENT(vsId, "ARP smart discover vs%u: set interval=%u count=%u", vsId, interval, count);
    ARP_SMARTDISC_CB *cb = ARP_BAS_SMARTDISC_GetAndCreatCb(vsId, ctx);
    if (!cb) {
        return;
    }
    const bool hasNewInterval = cb->Interval != interval;
    cb->Interval = static_cast<uint16_t>(interval);
    cb->Count = static_cast<uint16_t>(count);
    if (hasNewInterval) {
        ARP_BAS_SMARTDISC_SetTimer(cb, ctx);
    }
    if (DeleteUnneeded(cb, ctx)) {
        DISC_EVENT(vsId, "ARP smart discover vs%u: delete data for default state", vsId);
    }
}

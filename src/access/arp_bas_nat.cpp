#include "access/arp_bas_nat.h"

#include <algorithm>
#include <iterator>
#include <utility>

#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/own_packets.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t NEXT_COMMAND = 30;  // seconds
constexpr uint32_t PACKETS_A_SECOND = 500, PACKETS_UNDER_LOAD = 100, LOADED = 50;

using Ranges = ARP_LIST_Each<&ARP_NAT_NODE::link>;

/// A range as NAT tells it.
struct Range {
    explicit Range(WireReader &record)
        : vrId(record.U32(0)), vrfIndex(record.U32(4)), startIp(record.U32(8)), endIp(record.U32(12))
    {
    }

    uint32_t vrId, vrfIndex, startIp, endIp;
};

uint32_t Insert(ARP_VR_NODE *vr, const Range &range, const ARP_PARTNER_ITEM &partner, ARP_COMP_CB *ctx)
{
    auto *node = vr ? ARP_New<ARP_NAT_NODE>(ARP_MEM_MAIN, ctx) : nullptr;
    if (!node) {
        return ARP_RESULT_FAIL;
    }
    node->range.group = range.vrfIndex;
    node->range.first = range.startIp;
    node->range.last = range.endIp;
    node->tellerPid = partner.Pid;
    node->version = partner.ItemVer;
    ARP_LIST_AddFirst(vr->natRanges, node->link);
    ARP_RANGES_Add(vr->natIndex, node->range);
    return ARP_RESULT_OK;
}

void Delete(ARP_VR_NODE &vr, ARP_NAT_NODE &node)
{
    ARP_RANGES_Remove(vr.natIndex, node.range);
    ARP_LIST_Free<&ARP_NAT_NODE::link>(vr.natRanges, node);
}

/// Hands each record of the partner's range to `step`, which may delete it: during a push it may be there twice.
template <class Step>
void ForSame(const ARP_VR_NODE &vr, const Range &range, const ARP_PARTNER_ITEM &partner, Step step)
{
    for (ARP_RANGE *same = ARP_RANGES_Find(vr.natIndex, range.vrfIndex, range.startIp, range.endIp); same;) {
        ARP_NAT_NODE &node = *RecordOf<&ARP_NAT_NODE::range>(same);
        same = ARP_RANGES_NextSame(vr.natIndex, *same);
        if (node.tellerPid == partner.Pid) {
            step(node);
        }
    }
}

/// The range stands for another push; false when it is new.
bool Renew(const ARP_VR_NODE *vr, const Range &range, const ARP_PARTNER_ITEM &partner)
{
    ARP_NAT_NODE *known = nullptr;
    ForSame(*vr, range, partner, [&](ARP_NAT_NODE &node) {
        known = !known || node.version == partner.ItemVer ? &node : known;  // an older one goes with its push
    });
    if (known) {
        known->version = partner.ItemVer;
    }
    return known;
}

template <class Goes>
void DeleteAll(Goes goes, ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (ARP_NAT_NODE &range : Ranges(vr.natRanges)) {
            if (goes(range)) {
                Delete(vr, range);
            }
        }
    }
}

// ---- announcements

/// Ends the announcement that runs in a VR.
void Stop(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (!vr->natGra.running) {
        return;
    }
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(vr->natGra.running->ifIndex, ctx)) {
        ifnet->SendGraStatus = 0;
    }
    ARP_Free(vr->natGra.running);
}

/// The addresses of an announcement, each once.
class Queue {
public:
    explicit Queue(ARP_NAT_GRA &announcement) : announcement_(announcement) {}

    /// Takes the addresses of a range that lie in the network of an own address.
    void Add(const ARP_RANGE &range, const ARP_IF_POLICY &own)
    {
        const uint64_t first = std::max(own.ipAddr & own.ipMask, range.first);
        const uint64_t last = std::min(own.ipAddr | ~own.ipMask, range.last);
        for (uint64_t ip = first; ip <= last && announcement_.count < ARP_NAT_GRA::MOST; ip++) {
            Add(static_cast<uint32_t>(ip));
        }
    }

private:
    void Add(uint32_t ip)
    {
        size_t place = ip % std::size(places_);
        while (places_[place] != 0 && announcement_.address[places_[place] - 1] != ip) {
            place = (place + 1) % std::size(places_);
        }
        if (places_[place] == 0) {
            announcement_.address[announcement_.count++] = ip;
            places_[place] = static_cast<uint16_t>(announcement_.count);
        }
    }

    ARP_NAT_GRA &announcement_;
    uint16_t places_[2 * ARP_NAT_GRA::MOST] = {};  // where an address stands in the announcement, counted from 1
};

/// What lies in the networks of primary addresses goes first.
void ARP_COR_NAT_FilterSameNetMaskAndSend(ARP_NAT_GRA &announcement, const ARP_VR_NODE *vr, const ARP_IFNET *ifnet)
{
    Queue queue(announcement);
    for (const bool primary : {true, false}) {
        for (const ARP_NAT_NODE &node : Ranges(vr->natRanges)) {
            if (node.range.group != ifnet->VrfIndex) {
                continue;
            }
            for (const ARP_IF_POLICY &own : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
                if (own.matchType == ARP_POLICY_MATCH_ADDRESS && own.policyType == ARP_POLICY_TYPE_IF &&
                    (own.primary == 1) == primary) {
                    queue.Add(node.range, own);
                }
            }
        }
    }
}

void Start(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const auto report = [&](const char *text) { ARP_Debug_Event(ifIndex, 0, vrId, text, ctx); };
    ARP_Debug_EventText(ifIndex, 0, vrId, ctx, "ARP received msg of send NAT GARP by interface, ifIndex = %u.",
                        ifIndex);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr || vr->natRanges.count == 0) {
        report("There is no VR node or NAT address list is empty.");
        return;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet || ifnet->VrIndex != vrId || ifnet->policies.count == 0 || !(ifnet->IfStatus & ARP_IF_PROTOCOL_UP)) {
        report("The interface IPV4 state is not UP.");
        return;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    if (vr->natGra.beginSecond != 0 && now - vr->natGra.beginSecond < NEXT_COMMAND) {
        report("ARP received more than one msg of send NAT GARP within 30 seconds.");
        return;
    }
    const ARP_MEM_HARMLESS harmless(ctx);  // an interface that came up tries again every second
    auto *announcement = ARP_New<ARP_NAT_GRA>(ARP_MEM_MAIN, ctx);
    if (!announcement) {
        return;
    }
    Stop(vr, ctx);
    announcement->ifIndex = ifIndex;
    ARP_COR_NAT_FilterSameNetMaskAndSend(*announcement, vr, ifnet);
    vr->natGra = {.running = announcement, .beginSecond = now, .totalNum = announcement->count};
}

/// Announces as many addresses as a second takes.
void ARP_COR_NAT_SndNatGraOnce(ARP_VR_NODE *vr, uint32_t budget, ARP_COMP_CB *ctx)
{
    ARP_NAT_GRA_STATE &state = vr->natGra;
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(state.running->ifIndex, ctx);
    while (ifnet && budget-- > 0 && state.running->next < state.running->count) {
        const uint32_t ipAddr = state.running->address[state.running->next++];
        if (!ARP_BAS_NAT_CheckDstIPIsIn(vr->vrId, ifnet->VrfIndex, ipAddr, ctx)) {
            continue;  // its range has gone meanwhile
        }
        if (ARP_PROTOCOL_PUB_SendGratisPkt(ifnet, ipAddr, ifnet->MacAddr, ctx) == 0) {
            state.sendNum++;
        } else {
            state.sndErrNum++;
        }
    }
    if (!ifnet || state.running->next == state.running->count) {
        Stop(vr, ctx);
    }
}

}  // namespace

uint32_t ARP_BAS_NAT_ProcUpdate(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    const Range range(record);
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(range.vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    return Renew(vr, range, *partner) ? ARP_RESULT_OK : Insert(vr, range, *partner, ctx);
}

uint32_t ARP_BAS_Batch_NAT_ProcUpdate(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    const Range range(record);
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(range.vrId, ctx);
    const uint32_t result = Insert(vr, range, *partner, ctx);
    if (result != ARP_RESULT_OK && vr) {
        Renew(vr, range, *partner);  // without memory for a new record the old one stays
    }
    return result;
}

void ARP_BAR_NAT_ProcDel(WireReader record, const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    const Range range(record);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(range.vrId, ctx);
    uint32_t result = ARP_RESULT_FAIL;
    if (!vr) {
        return;
    }
    ForSame(*vr, range, *partner, [&](ARP_NAT_NODE &node) {
        Delete(*vr, node);
        result = ARP_RESULT_OK;
    });
}

void ARP_BAS_NAT_CheckByVer(const ARP_PARTNER_ITEM *partner, ARP_COMP_CB *ctx)
{
    DeleteAll(
        [&](const ARP_NAT_NODE &range) { return range.tellerPid == partner->Pid && range.version != partner->ItemVer; },
        ctx);
}

void ARP_BAS_NAT_DestroyNatList(ARP_VR_NODE *vr, ARP_COMP_CB *)
{
    ARP_LIST_FreeAll<&ARP_NAT_NODE::link>(vr->natRanges);
    vr->natIndex = {};
}

void ARP_BAS_NAT_DestroyNatListByVr(uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx)) {
        ARP_BAS_NAT_DestroyNatList(vr, ctx);
    }
}

void ARP_BAS_NAT_DeleteByTeller(uint32_t pid, ARP_COMP_CB *ctx)
{
    DeleteAll([&](const ARP_NAT_NODE &range) { return range.tellerPid == pid; }, ctx);
}

bool ARP_BAS_NAT_CheckDstIPIsIn(uint32_t vrId, uint32_t vrfIndex, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    return vr && ARP_RANGES_Hold(vr->natIndex, vrfIndex, ipAddr);
}

void ARP_BAS_NAT_IfnetUp_SendGra(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->SendGraArpFlag && (ifnet->IfStatus & ARP_IF_PROTOCOL_UP)) {
        ARP_Debug_EventText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx,
                            "ARP received msg of interface state up, ifIndex = %u.", ifnet->IfIndex);
        ifnet->SendGraStatus = 1;
        ctx->ifnet->natGraWaits = true;
        Start(ifnet->IfIndex, ifnet->VrIndex, ctx);
    }
}

void ARP_BAS_NAT_Time_SendGra(ARP_COMP_CB *ctx)
{
    const uint32_t budget = ZEL_CpupUseRateGet() > LOADED ? PACKETS_UNDER_LOAD : PACKETS_A_SECOND;
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        if (vr.natGra.running) {
            ARP_COR_NAT_SndNatGraOnce(&vr, budget, ctx);
        }
    }
    if (!std::exchange(ctx->ifnet->natGraWaits, false)) {
        return;
    }
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ctx->ifnet->natGraWaits |= ifnet.SendGraStatus != 0;
        if (ifnet.SendGraArpFlag && ifnet.SendGraStatus) {
            ARP_Debug_EventText(ifnet.IfIndex, 0, ifnet.VrIndex, ctx,
                                "ARP received timer msg of sending nat gra arp, ifIndex = %u.", ifnet.IfIndex);
            Start(ifnet.IfIndex, ifnet.VrIndex, ctx);
        }
    }
}

uint32_t ARP_BAS_NAT_SndNatGra(ARP_COMP_CB *ctx, const uint8_t *record)
{
    HostReader command(record, 8);
    Start(command.U32(0), command.U32(4), ctx);
    return ARP_RESULT_OK;
}

bool ARP_BAS_NAT_IsGraIf(const ARP_VR_NODE *vr, uint32_t ifIndex)
{
    return vr->natGra.running && vr->natGra.running->ifIndex == ifIndex;
}

void ARP_BAS_NAT_DeleteNatGraByVr(ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    Stop(vr, ctx);
}

void ARP_COR_NAT_ProcIfStateOrDel(uint32_t ifIndex, uint32_t vrId, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
        ifnet->SendGraStatus = 0;
    }
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (vr && ARP_BAS_NAT_IsGraIf(vr, ifIndex)) {
        Stop(vr, ctx);
    }
}

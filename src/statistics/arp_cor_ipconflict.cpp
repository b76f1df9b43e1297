#include "statistics/arp_cor_ipconflict.h"

#include <algorithm>
#include <cstring>
#include <iterator>

#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "protocol/arp_bas_packet.h"
#include "ssp.h"
#include "statistics/kept_records.h"
#include "statistics/logs.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t WINDOW_SECONDS = 600;
constexpr uint32_t FORGET_SECONDS = 900;  // without a sighting
constexpr uint32_t TRAP_MAX = 10;         // of a type in a window
constexpr uint32_t TRACK_MAX = 200;

constexpr const char *g_apcArpIPConflictType[] = {"", "Local IP conflict", "Remote IP conflict", "Local-ce IP conflict",
                                                  "Probe IP conflict"};

using Traps = ARP_LIST_Each<&ARP_IP_CONFLICT_TRAP_NODE::link>;
using Tracks = ARP_LIST_Each<&ARP_IP_CONFLICT_TRACK::link>;

/// Seconds since then, also when the counter has started anew: it leaves 0 out.
uint32_t SecondsSince(uint32_t then, uint32_t now)
{
    return then <= now ? now - then : now - 1 - then;
}

ARP_IP_CONFLICT_TRAP_NODE *ARP_IP_CONFLICT_Search(uint32_t type, uint32_t vrfIndex, uint32_t vrId, uint32_t ipAddr,
                                                  ARP_COMP_CB *ctx)
{
    for (ARP_IP_CONFLICT_TRAP_NODE &trap : Traps(ctx->ipConflict->traps)) {
        if (trap.type == type && trap.vrfIndex == vrfIndex && trap.vrId == vrId && trap.ipAddr == ipAddr) {
            return &trap;
        }
    }
    return nullptr;
}

void ARP_IP_CONFLICT_Timeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx);

void StartWindow(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(WINDOW_SECONDS, ARP_IP_CONFLICT_Timeout, 0, 0, ARP_TIMER_ONCE, &ctx->ipConflict->timer, ctx);
}

/// Every type may report again, and conflicts that are over are forgotten.
void ARP_IP_CONFLICT_Timeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ARP_IP_CONFLICT_BLOCK &block = *ctx->ipConflict;
    block.timer = 0;
    std::fill(std::begin(block.trapNum), std::end(block.trapNum), 0);
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    for (ARP_IP_CONFLICT_TRAP_NODE &trap : Traps(block.traps)) {
        if (SecondsSince(trap.lastSeenSecond, now) > FORGET_SECONDS) {
            ARP_LIST_Free<&ARP_IP_CONFLICT_TRAP_NODE::link>(block.traps, trap);
        }
    }
    if (block.traps.count != 0) {
        StartWindow(ctx);
    }
}

bool IsRemoteConflict(const ARP_PKT_HDR *packet, const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType != ARP_TBL_TYPE_STATIC && entry->ArpStatusFlag != ARP_TBL_STATUS_FAKE &&
           !ARP_PKT_IsGratuitous(packet) && packet->aucSrcMac != entry->MacAddr;
}

/// Null without memory, or while there are too many of the type.
ARP_IP_CONFLICT_TRAP_NODE *ARP_IP_CONFLICT_SearchOrCreate(uint32_t type, uint32_t vrfIndex, uint32_t vrId,
                                                          uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_IP_CONFLICT_TRAP_NODE *known = ARP_IP_CONFLICT_Search(type, vrfIndex, vrId, ipAddr, ctx)) {
        return known;
    }
    ARP_IP_CONFLICT_BLOCK &block = *ctx->ipConflict;
    if (block.timer == 0) {
        StartWindow(ctx);  // in a full window too: the platform may have refused its timer
    }
    auto *trap = block.trapNum[type] < TRAP_MAX ? ARP_New<ARP_IP_CONFLICT_TRAP_NODE>(ARP_MEM_MAIN, ctx) : nullptr;
    if (!trap) {
        return nullptr;
    }
    trap->type = type;
    trap->ipAddr = ipAddr;
    trap->vrId = vrId;
    trap->vrfIndex = vrfIndex;
    ARP_LIST_AddFirst(block.traps, trap->link);
    return trap;
}

/// True when the conflict isn't to be reported now.
bool ARP_IS_IP_CONFLICT_TRAP_SUPP(const ARP_IP_CONFLICT_TRAP_NODE *trap, uint32_t now, uint32_t type, ARP_COMP_CB *ctx)
{
    const bool isFirst = trap->count == 1 && trap->lastTrapSecond <= now;
    const bool isRecent = SecondsSince(trap->lastTrapSecond, now) <= WINDOW_SECONDS;
    return (isRecent && !isFirst) || ctx->ipConflict->trapNum[type] >= TRAP_MAX;
}

void ARP_IP_CONFLICT_TrapInfo(const ARP_IP_CONFLICT_TRACK *track, ARP_COMP_CB *ctx)
{
    SSP_EventLog(ctx->CompCid, ARP_LOG_ADDRESS_CONFLICT, "%_T_4%_T_6%_T_4%u%u%_T_6%_T_4%u%u%s%_VSID", &track->ipAddr,
                 &track->oldMac, &track->oldIfIndex, uint32_t{track->oldPeVid}, uint32_t{track->oldCeVid},
                 &track->newMac, &track->newIfIndex, uint32_t{track->newPeVid}, uint32_t{track->newCeVid},
                 g_apcArpIPConflictType[track->type], track->vrId);
}

std::array<uint8_t, 217> ARP_IP_CONFLICT_SetDispTrackInfo(const ARP_IP_CONFLICT_TRACK &track)
{
    ARP_QRY_Record<217> record;
    record.At(4).U32(track.type).U32(track.ipAddr);
    record.Time(12, track.time);
    record.At(19)
        .U32(track.count)
        .U32(track.suppressed)
        .U32(track.oldIfIndex)
        .U32(track.newIfIndex)
        .U16(track.newPeVid)
        .U16(track.newCeVid)
        .U16(track.oldPeVid)
        .U16(track.oldCeVid)
        .Mac(track.oldMac)
        .Mac(track.newMac)
        .Mac(track.srcMac)
        .Mac(track.dstMac);
    const char *text = g_apcArpIPConflictType[track.type];
    std::memcpy(record.bytes.data() + 67, text, std::strlen(text));
    return record.bytes;
}

}  // namespace

uint32_t ARP_IP_CONFLICT_Init(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_IP_CONFLICT_DeInit(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_IP_CONFLICT_TRAP_NODE::link>(ctx->ipConflict->traps);
    ARP_TIMER_PUB_RemoveTimer(&ctx->ipConflict->timer, ctx);
    return ARP_RESULT_OK;
}

void ARP_IP_CONFLICT_TrackSet(ARP_IP_CONFLICT_TRACK *track, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                              uint32_t type, ARP_COMP_CB *)
{
    if (!track || !link) {
        return;
    }
    track->type = static_cast<uint8_t>(type);
    track->ipAddr = packet->uiSrcIp;
    track->oldPeVid = 0;
    track->newPeVid = link->usPeVid;
    track->newCeVid = link->usCeVid;
    track->oldIfIndex = track->newIfIndex = link->uiIfIndex;
    ZEL_SystimeGet(&track->time);
    track->srcMac = link->aucSrcMac;
    track->dstMac = link->aucDstMac;
    track->newMac = packet->aucSrcMac;
}

void ARP_IP_CONFLICT_TrackInsert(const ARP_IP_CONFLICT_TRACK *track, ARP_COMP_CB *ctx)
{
    ARP_STAT_Keep<&ARP_IP_CONFLICT_TRACK::link>(ctx->ipConflict->tracks, TRACK_MAX, *track, ctx);
}

void ARP_IP_CONFLICT_TrackListFree(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_IP_CONFLICT_TRACK::link>(ctx->ipConflict->tracks);
}

bool ARP_IP_CONFLICT_IsRemoteChecked(uint32_t vrId, ARP_COMP_CB *ctx)
{
    return ARP_VR_IsRemoteIpConfEnable(vrId, ctx) || ARP_Common_IsSarnel(ctx) || ARP_Common_IsWuk(ctx) ||
           ARP_Common_IsJov(ctx) || ARP_Common_IsZorvik(ctx) || ARP_Common_IsTalmor(ctx);
}

bool ARP_IP_CONFLICT_Count(ARP_IP_CONFLICT_TRACK *track, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    ARP_IP_CONFLICT_TRAP_NODE *trap =
        ARP_IP_CONFLICT_SearchOrCreate(track->type, vrfIndex, track->vrId, track->ipAddr, ctx);
    if (!trap) {
        return false;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    trap->count++;
    trap->lastSeenSecond = now;
    if (ARP_IS_IP_CONFLICT_TRAP_SUPP(trap, now, track->type, ctx)) {
        trap->suppressed++;
    } else {
        ARP_IP_CONFLICT_TrapInfo(track, ctx);
        trap->lastTrapSecond = now;
        ctx->ipConflict->trapNum[track->type]++;
    }
    track->count = trap->count;
    track->suppressed = trap->suppressed;
    return true;
}

void ARP_IP_CONFLICT_Report(ARP_IP_CONFLICT_TRACK *track, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    if (ARP_IP_CONFLICT_Count(track, vrfIndex, ctx)) {
        ARP_IP_CONFLICT_TrackInsert(track, ctx);
    }
}

void ARP_IP_CONFLICT_Check(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                           const ARP_TBL_ENTRY *entry, uint32_t fromL2vpn, ARP_COMP_CB *ctx)
{
    if (fromL2vpn || !ifnet || !IsRemoteConflict(packet, entry) ||
        !ARP_IP_CONFLICT_IsRemoteChecked(ifnet->VrIndex, ctx)) {
        return;
    }
    ARP_IP_CONFLICT_TRACK track{};
    ARP_IP_CONFLICT_TrackSet(&track, packet, link, ARP_IP_CONFLICT_REMOTE, ctx);
    track.vrId = ifnet->VrIndex;
    track.oldPeVid = entry->PeVid;
    track.oldCeVid = entry->CeVid;
    track.oldIfIndex = entry->IfIndex;
    track.oldMac = entry->MacAddr;
    ARP_IP_CONFLICT_Report(&track, ifnet->VrfIndex, ctx);
}

uint32_t ARP_IP_CONFLICT_GetTrackInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint32_t ANY_NUMBER = 0xFFFFFFFF;
    uint32_t ipAddr = 0;
    const ARP_QRY_CONDITION conditions[] = {{3, &ipAddr, sizeof ipAddr}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    ARP_QRY_Page<ARP_QRY_POSITION> page(query, ARP_QUERY_IP_CONFLICTS, ANY_NUMBER);
    uint32_t number = 0;
    for (const ARP_IP_CONFLICT_TRACK &track : Tracks(ctx->ipConflict->tracks)) {
        if ((ipAddr == 0 || track.ipAddr == ipAddr) && !page.from.IsPast(++number) &&
            !page.Show(ARP_IP_CONFLICT_SetDispTrackInfo(track), {number, 1, 0}, {number, 0, 0})) {
            break;
        }
    }
    return ARP_RESULT_OK;
}

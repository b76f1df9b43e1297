/*
 * Works out the two times each entry's timer runs on: the seconds until the entry is looked at
 * next, and the second at which its life ends. ARP_ENTRY_PutOff is the common path;
 * ARP_ENTRY_StartLife and ARP_ENTRY_LiveOn settle the timeout cause first and then call it.
 * ARP_ENTRY_ProbeSoon goes the other way and ends the life at once, so that just the coming probe
 * can save the entry.
 */
#include "table/lifetime.h"

#include "backup/arp_bas_rbp.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_ifnet.h"
#include "security/arp_bas_sec_table.h"
#include "table/entry_timers.h"

namespace {

/// By the held clock, where one is: this is asked for each packet and in walks over many entries.
uint32_t Now(const ARP_COMP_CB *ctx)
{
    const uint32_t held = ctx->timer->heldSecond;
    return held != 0 ? held : ARP_TIMER_PUB_GetCurSecond();
}

}  // namespace

bool ARP_ENTRY_IsShortLife(uint32_t seconds)
{
    constexpr uint32_t SHORT_LIFE = 30;
    // The limit itself isn't short: 29 seconds is, 30 is not.
    return seconds < SHORT_LIFE;
}

void ARP_ENTRY_SetShortLife(ARP_TBL_ENTRY *entry, uint32_t seconds)
{
    // Cleared first, so that an entry whose life grows from 20 to 1200 seconds loses the mark.
    entry->TblControlFlag &= ~ARP_TBL_CONTROL_SHORT;
    entry->TblControlFlag |= ARP_ENTRY_IsShortLife(seconds) ? ARP_TBL_CONTROL_SHORT : 0;
}

uint32_t ARP_ENTRY_QuietTime(const ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO &detect, ARP_COMP_CB *ctx)
{
    return ARP_ENTRY_IsIncomplete(entry) ? detect.ArpFakeTime : ARP_IFNET_GetIfArpProbeTime(&detect, ctx);
}

void ARP_ENTRY_PutOff(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO &detect, ARP_COMP_CB *ctx)
{
    const bool isPeers = entry->key.ArpType == ARP_TBL_TYPE_BACKUP;
    const uint32_t life = isPeers ? ctx->rbp->expireTime : detect.ArpExpireTime;
    entry->AskTimes = 0;
    ARP_SEC_ReplyPkt_SearchAndDelete(entry->IfIndex, entry->key.IpAddr, ctx);  // was kept in case the host is silent
    ARP_ENTRY_SetShortLife(entry, life);
    // A backup entry is looked at only when its whole life is over; the others are looked at after
    // their quiet time, which leaves the rest for probes.
    ARP_TABLE_UpdateTableTimer(entry, isPeers ? life : ARP_ENTRY_QuietTime(entry, detect, ctx), Now(ctx) + life, ctx);
}

void ARP_ENTRY_StartLife(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    entry->DelayDetectTimes = 0;
    entry->TimeoutType = ARP_TBL_TIMEOUT_AGING;
    entry->TblControlFlag &= ~ARP_TBL_CONTROL_CONST_SEND;
    ARP_ENTRY_PutOff(entry, detect, ctx);
}

void ARP_ENTRY_LiveOn(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO &detect, ARP_COMP_CB *ctx)
{
    const uint8_t cause = entry->TimeoutType;
    const bool isAwaited = cause == ARP_TBL_TIMEOUT_HOST_UPDATE || cause == ARP_TBL_TIMEOUT_MAC_MOVED ||
                           cause == ARP_TBL_TIMEOUT_HOST_GONE;  // others wait for word of the host
    entry->TimeoutType = isAwaited ? cause : uint8_t{ARP_TBL_TIMEOUT_AGING};
    ARP_ENTRY_PutOff(entry, detect, ctx);
}

void ARP_ENTRY_StartWait(ARP_TBL_ENTRY *entry, uint32_t seconds, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    entry->DelayDetectTimes = 0;
    entry->TimeoutType = ARP_TBL_TIMEOUT_AGING;
    // Set by hand, as the timer call below gets 0 for the end of life.
    entry->ExpireTime = Now(ctx) + seconds;
    ARP_ENTRY_SetShortLife(entry, detect.ArpExpireTime);
    ARP_TABLE_UpdateTableTimer(entry, seconds, 0, ctx);
}

void ARP_ENTRY_ChangeLife(ARP_TBL_ENTRY *entry, const ARP_IF_DETECT_INFO &detect, uint32_t change, ARP_COMP_CB *ctx)
{
    entry->DelayDetectTimes = entry->AskTimes = 0;
    entry->ExpireTime = Now(ctx) + detect.ArpExpireTime;
    ARP_ENTRY_SetShortLife(entry, detect.ArpExpireTime);
    ARP_TABLE_SwitchTableTimer(entry, ARP_ENTRY_QuietTime(entry, detect, ctx), change, ctx);
}

bool ARP_ENTRY_ProbeSoon(ARP_TBL_ENTRY *entry, uint32_t seconds, uint8_t cause, ARP_COMP_CB *ctx)
{
    // Both are needed: a count left over from earlier probes, with no timer running, must not
    // block a new one.
    if (entry->AskTimes != 0 && entry->timer.Running()) {
        return false;
    }
    entry->AskTimes = 0;
    entry->TimeoutType = cause;
    // The life ends now, while the look comes after the given seconds. With 5 seconds at second
    // 100, the entry has been over since 100 when it is looked at in 105.
    ARP_TABLE_UpdateTableTimer(entry, seconds, Now(ctx), ctx);
    return true;
}

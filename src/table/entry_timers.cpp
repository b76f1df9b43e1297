/*
 * Sets the timers of entries, makes entries time out early and carries out their expiry. An early
 * time-out notes its cause in the entry, then either hands it to the probing code at once or arms
 * a one-second timer. The choice hangs on FlushProbeNum, a count in the table that all entries of
 * a flush share and that the flush functions set back to zero when they are done. Expiry deletes
 * learnt entries but resets static ones, which have to stay in the table.
 */
#include "table/entry_timers.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "interface/arp_bas_pv.h"
#include "interface/arp_bas_vlan.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/probing.h"
#include "statistics/arp_bas_usertrace.h"
#include "statistics/arp_stat_trace.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/reset.h"
#include "table/walk.h"

namespace {

/// Entries that live as long as something else wants them to.
bool IsTimed(const ARP_TBL_ENTRY *entry)
{
    switch (entry->key.ArpType) {
    case ARP_TBL_TYPE_IF:
    case ARP_TBL_TYPE_CTL:
        return false;
    case ARP_TBL_TYPE_STATIC:
        // A static entry ages only if it is neither marked UnAgeing nor has its interface fixed.
        return !entry->UnAgeing && !(entry->FixFlag & ARP_TBL_FIX_INTERFACE);
    case ARP_TBL_TYPE_RD:
        // An entry of this type ages only once its host is reported gone, so TimeoutType has to be
        // set before its timer is armed.
        return !entry->UnAgeing && entry->TimeoutType == ARP_TBL_TIMEOUT_HOST_GONE;
    default:
        return !entry->UnAgeing;
    }
}

uint16_t ReasonOf(uint32_t cause)
{
    switch (cause) {
    case ARP_TBL_TIMEOUT_FLUSH:
        return ARP_TBL_REASON_VLAN_FLUSH;
    case ARP_TBL_TIMEOUT_PV_DISCARD:
        return ARP_TBL_REASON_PV_DISCARD;
    default:
        return ARP_TBL_REASON_OTHER;
    }
}

}  // namespace

// Does nothing for a null entry. An entry that may not age gets no new timer, only its probe count
// cleared.
void ARP_TABLE_UpdateTableTimer(ARP_TBL_ENTRY *entry, uint32_t interval, uint32_t expireSecond, ARP_COMP_CB *ctx)
{
    if (!entry) {
        return;
    }
    if (!IsTimed(entry)) {
        constexpr char STOPPED[] = "ARP_TABLE_UpdateTableTimer: arpTable ip 0x%x stop timer, type:%u askTimes:%u";
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, STOPPED, entry->key.IpAddr, entry->key.ArpType, entry->AskTimes);
        ARP_Debug_EventText(entry->IfIndex, 0, entry->key.VrIndex, ctx, STOPPED, entry->key.IpAddr, entry->key.ArpType,
                            entry->AskTimes);
        entry->AskTimes = 0;
        return;
    }
    // The flag in the entry picks the wheel, so it must be up to date before this call.
    const ARP_TWL_WHEEL wheel = entry->TblControlFlag & ARP_TBL_CONTROL_SHORT ? ARP_TWL_SHORT : ARP_TWL_MAIN;
    // An interval of 0 is raised to 1, so the timer fires on a later second.
    ARP_TIMER_PUB_LocalTwl_SetEntryTimer(interval ? interval : 1, wheel, &entry->timer, ctx);
    if (expireSecond) {
        entry->ExpireTime = expireSecond;
    }
}

void ARP_TABLE_RemoveTableTimer(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&entry->timer, ctx);
}

// Changes neither ARP_TBL_CONTROL_SHORT nor ExpireTime. The caller has to keep the flag in step,
// or the next ARP_TABLE_UpdateTableTimer puts the entry back on the other wheel.
void ARP_TABLE_SwitchTableTimer(ARP_TBL_ENTRY *entry, uint32_t interval, uint32_t change, ARP_COMP_CB *ctx)
{
    // An entry without a running timer must not get one here, since it may be one that never ages.
    if (!entry->timer.Running()) {
        return;
    }
    switch (change) {
    case ARP_TABLE_TO_SHORT_WHEEL:
    case ARP_TABLE_WITHIN_SHORT_WHEEL:
        ARP_TIMER_PUB_LocalTwl_SetEntryTimer(interval, ARP_TWL_SHORT, &entry->timer, ctx);
        break;
    case ARP_TABLE_TO_MAIN_WHEEL:
        ARP_TIMER_PUB_LocalTwl_SetEntryTimer(interval, ARP_TWL_MAIN, &entry->timer, ctx);
        break;
    default:
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Switch arp table timer error, changeType:%u", change);
    }
}

void ARP_TABLE_TimeoutDynArpTable(ARP_TBL_ENTRY *entry, uint32_t cause, ARP_COMP_CB *ctx)
{
    // Only dynamic and unbound static entries can be timed out early; for other types the call has
    // no effect.
    const bool mayAge = entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || ARP_ENTRY_IsUnboundStatic(entry);
    if (!mayAge || (entry->TblControlFlag & ARP_TBL_CONTROL_MULTIPORT)) {
        return;
    }
    // Probing is under way already, and starting over would throw away the probes that were sent.
    if (entry->AskTimes != 0) {
        ARP_Debug_EventText(entry->IfIndex, 0, entry->key.VrIndex, ctx, "ARP Timeout probing, IpAddr = %u.",
                            entry->key.IpAddr);
        return;
    }
    const uint32_t now = ARP_TIMER_PUB_GetCurSecond();
    // Noted before the choice below, so that the cause is still known when a postponed timer
    // fires.
    entry->reason = ReasonOf(cause);
    entry->TimeoutType = static_cast<uint8_t>(cause);
    // Limits the burst of probes. If a flush hits 120 entries with the count at 0, the first 50
    // time out at once and the other 70 get a one-second timer.
    if (ctx->table->FlushProbeNum >= ARP_TABLE_FLUSH_PROBES) {
        ARP_TABLE_UpdateTableTimer(entry, 1, now, ctx);
        return;
    }
    ctx->table->FlushProbeNum++;
    entry->ExpireTime = now;
    ARP_PROTOCOL_TimeOutNow(entry, ctx);
}

void ARP_TABLE_TimeoutDynArpByL3IfFlush(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // An incomplete entry has no known host yet that could be asked whether it is still there.
        if (!ARP_ENTRY_IsIncomplete(entry)) {
            ARP_TABLE_TimeoutDynArpTable(entry, ARP_TBL_TIMEOUT_FLUSH, ctx);
        }
    });
    // Gives the next flush its full allowance; without this, later entries would all be postponed.
    ctx->table->FlushProbeNum = 0;
}

void ARP_TABLE_TimeoutDynArpTableForL2TopoDetect(ARP_IFNET *port, ARP_COMP_CB *ctx)
{
    if (!port) {
        return;
    }
    for (const ARP_PV &pv : ARP_RBT_Each<&ARP_PV::node>(port->pvs)) {
        const ARP_VLAN_KEY vlan = {pv.key.vlanId, port->VrIndex};
        ARP_VLAN_TimeoutDynArpTable(&vlan, ARP_TBL_TIMEOUT_TOPOLOGY, ctx);
    }
    // Set back only after the last VLAN, not between them, so one allowance is meant for the whole
    // port.
    ctx->table->FlushProbeNum = 0;
}

void ARP_TABLE_ExpireTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // Kept aside because the entry may be gone after the deletion below, while the interface
    // statistics still need the index.
    const uint32_t ifIndex = entry->IfIndex;
    ARP_STAT_Trace_ArpTable(entry, nullptr, ctx);
    ARP_USER_TRACE_AddUsrTrace(entry, ctx);
    if (!ARP_ENTRY_IsIncomplete(entry)) {
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    }
    switch (entry->key.ArpType) {
    case ARP_TBL_TYPE_DYNAMIC:
    case ARP_TBL_TYPE_BACKUP:
    case ARP_TBL_TYPE_RD:
        ARP_TABLE_DelArpTable(entry, ctx);
        break;
    case ARP_TBL_TYPE_CTL:
        // Control entries stay; only the statistics count the expiry.
        break;
    default:
        // What is left, static entries among them, is reset rather than deleted. A complete one
        // thus gets two history records, first a delete and then a modify.
        entry->reason = ARP_TBL_REASON_EXPIRE;
        ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
        ARP_TABLE_ProcResetShortStaticTable(entry, ctx);
    }
    ARP_STAT_DelTbl_Stat(ARP_STAT_DEL_EXPIRE, 1, ctx);
    ARP_STAT_DelTbl_IncStat(ifIndex, ARP_STAT_DEL_EXPIRE, 1, ctx);
}

// Only an ARP_TBL_TYPE_RD entry of a bridge domain can be kept. It is kept while its domain
// exists, the domain still lists the host as redirected and the entry would be built again; if any
// of these fails, it may expire.
bool ARP_TABLE_IS_ExpireTable(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType != ARP_TBL_TYPE_RD || entry->BridgeType != ARP_LINK_KIND_BD) {
        return true;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(entry->key.VrIndex, ARP_ENTRY_Domain(entry), ctx);
    const ARP_BSUPP_NODE *host = bd ? ARP_NVO3_BSUPP_GetNode(bd, entry->key.IpAddr, ctx) : nullptr;
    if (!host || host->ArpType != ARP_HOST_REDIRECT || !ARP_TABLE_IsBuildRdTable(bd, host, ctx)) {
        return true;
    }
    constexpr char KEPT[] = "ARP_TABLE_IS_ExpireTable, arp[0x%x] doesn't need to age";
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, KEPT, entry->key.IpAddr);
    ARP_Debug_EventText(entry->IfIndex, 0, entry->key.VrIndex, ctx, KEPT, entry->key.IpAddr);
    return false;
}

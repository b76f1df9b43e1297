/*
 * Turns entry changes into records for the standby, and there applies received records to its own
 * table. ApplyAll cuts a message into records, ReadRecord decodes each, and Apply picks an update,
 * a reset or a deletion by type and operation. What an update touches is stamped with
 * backup->batchGeneration. ARP_HA_ExpireTbl relies on that stamp to find what a batch didn't
 * mention, so it must run after the batch's records were applied, and ARP_HA_InitTblItem clears
 * the stamps.
 */
#include "backup/arp_bas_ha_table.h"

#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_timer.h"
#include "frame/jobs.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_cfg.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/entry.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/reset.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

constexpr uint32_t SHORTEST_AGING = 1201;  // on the standby, seconds
constexpr size_t AT_FLOW = 56;
constexpr size_t SHORTEST_RECORD = 20;  // as far as the MAC

/// Seconds since the host was learnt, on whichever board.
uint32_t LearnTimeOf(const ARP_BUFF_TBL &change)
{
    const uint64_t updated = uint64_t{change.LastHiUpdateTick} << 32 | change.LastUpdateTick;
    uint32_t high = 0, low = 0;
    // Without an update tick or a current one there is nothing to add, and the stored seconds are
    // passed on alone.
    if (updated == 0 || DUX_TickGet(&high, &low) != 0) {
        return change.LearnTime;
    }
    // The ticks are divided by 1000 to give seconds: updated at 5000, now 65000 and 30 seconds
    // stored make 60 + 30 = 90.
    return static_cast<uint32_t>(((uint64_t{high} << 32 | low) - updated) / 1000) + change.LearnTime;
}

/// Reads a record. Older ones are shorter: what they don't tell is 0, and no flow.
ARP_BUFF_TBL ReadRecord(const WireReader &told)
{
    uint8_t bytes[ARP_HA_TBL_RECORD] = {};
    // All ones stand for no flow. This must come before the copy, so that a record which ends
    // before offset 56 keeps it while a longer one overwrites it.
    std::memset(bytes + AT_FLOW, 0xFF, sizeof(uint32_t));
    // The copy has no check of its own: ApplyAll has already turned away lengths above
    // ARP_HA_TBL_RECORD.
    std::memcpy(bytes, told.Data(), told.Length());
    WireReader record(bytes, sizeof bytes);
    // The offsets must match the order in which ARP_HA_BuildBackupArpTbl writes. The bridge type
    // at 10 isn't read, since BridgeTypeOn derives it from the interface here.
    ARP_BUFF_TBL entry = {
        .IfIndex = record.U32(0),
        .IpAddr = record.U32(4),
        .operation = record.U8(8),
        .ArpType = record.U8(9),
        .TblControlFlag = record.U8(11),
        .MacAddr = record.Mac(14),
        .VrIndex = record.U32(20),
        .VrfIndex = record.U32(24),
        .WorkIfIndex = record.U32(28),
        .uiWorkMainIfIndex = record.U32(72),
        .CplxType = record.U16(12),
        .ActiveMode = record.U8(61),
        .BridgeID = record.U16(32) ? record.U16(32) : record.U32(76),  // a VLAN stood at 32 once
        .PeVid = record.U16(34),
        .CeVid = record.U16(36),
        .EgressNickName = record.U16(38),
        .TableSubType = record.U8(41),
        .FlowId = record.U32(AT_FLOW),
        .NetRole = record.U8(60),
        .TunnelType = record.U8(40),
        .TunnelVrfId = record.U32(44),
        .TunnelId = record.U32(48),
        .TunnelEncapId = record.U32(52),
        .LearnTime = record.U32(112),
    };
    // Only the pair of addresses that fits the tunnel type is read; the other stays zero.
    if (entry.TunnelType == ARP_TUNNEL_VXLAN6) {
        record.Copy(80, entry.TunnelSrcIpv6, sizeof entry.TunnelSrcIpv6);
        record.Copy(96, entry.TunnellDstIpv6, sizeof entry.TunnellDstIpv6);
    } else {
        entry.TunnelSrcIp = record.U32(64);
        entry.TunnellDstIp = record.U32(68);
    }
    return entry;
}

/// What the number of a record from this interface is: that of a domain, or of a VLAN.
uint8_t BridgeTypeOn(const ARP_IFNET &ifnet)
{
    return ifnet.IfPhyType == ARP_IF_VBDIF ? ARP_LINK_KIND_BD : uint8_t{0};
}

/// What the record says of the host, and what the entry here knows beyond that.
ARP_TBL_DATA ARP_HA_UpdateArpTableDataInfo(const ARP_BUFF_TBL &record, const ARP_TBL_ENTRY &entry,
                                           const ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    // On a VBDIF interface the MLAG is looked up by the main interface of the port, otherwise by
    // the port itself. When the lookup gives 0, the entry keeps the MLAG that it had.
    const uint32_t port = ifnet.IfPhyType == ARP_IF_VBDIF ? record.uiWorkMainIfIndex : record.WorkIfIndex;
    const uint32_t mlagId = ARP_DFS_GetMlagIdByVrAndMlagIfindex(ifnet.VrIndex, port, ctx);
    ARP_TBL_DATA data = {
        .IfIndex = record.IfIndex,
        .WorkIfIndex = record.WorkIfIndex,
        .uiWorkMainIfIndex = record.uiWorkMainIfIndex,
        .BridgeID = record.BridgeID,
        .PeVid = record.PeVid,
        .CeVid = record.CeVid,
        .EgressNickName = record.EgressNickName,
        .NetRole = record.NetRole,
        .UnAgeing = entry.UnAgeing,
        .TunnelType = record.TunnelType,
        .TunnelVrfId = record.TunnelVrfId,
        .TunnelId = record.TunnelId,
        .TunnelEncapId = record.TunnelEncapId,
        .TunnelSrcIp = record.TunnelSrcIp,
        .TunnellDstIp = record.TunnellDstIp,
        .MacAddr = record.MacAddr,
        .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
        .ItermVer = entry.ItermVer,
        .FlowId = record.FlowId,
        .BridgeType = BridgeTypeOn(ifnet),
        .TableSubType = record.TableSubType,
        .Source = entry.Source,
        .MlagId = mlagId ? mlagId : entry.MlagId,
        .ActiveMode = record.ActiveMode,
        .UpdSuppFlag = entry.UpdSuppFlag,
    };
    std::memcpy(data.TunnelSrcIpv6, record.TunnelSrcIpv6, sizeof data.TunnelSrcIpv6);
    std::memcpy(data.TunnellDstIpv6, record.TunnellDstIpv6, sizeof data.TunnellDstIpv6);
    return data;
}

ARP_PV_KEY PlaceOf(const ARP_BUFF_TBL &record, const ARP_IFNET &ifnet)
{
    // The flag in the record decides which VLAN names the place: the outer one as told, or the one
    // derived from the bridge number.
    const bool isByOuterVlan = record.TableSubType & ARP_TBL_SUB_PV_BY_PE_VID;
    return {record.WorkIfIndex, isByOuterVlan ? record.PeVid : ARP_BRIDGE_Vlan(BridgeTypeOn(ifnet), record.BridgeID)};
}

void StartAging(ARP_TBL_ENTRY *entry, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    // The same interval serves as duration and, added to the current second, as due time: if the
    // random part is 300, it is 1501 seconds, and at second 10000 the entry is due at 11501.
    const uint32_t interval = SHORTEST_AGING + ARP_IFNET_RAND(detect.ArpExpireTime, ctx);
    entry->TimeoutType = ARP_TBL_TIMEOUT_AGING;
    ARP_TABLE_UpdateTableTimer(entry, interval, ARP_TIMER_PUB_GetCurSecond() + interval, ctx);
}

/// Puts what the record tells into the entry, which follows it to its port/VLAN and tunnel.
void ARP_HA_TunnelUpdate(ARP_TBL_ENTRY *entry, const ARP_BUFF_TBL &record, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_DATA data = ARP_HA_UpdateArpTableDataInfo(record, *entry, *ifnet, ctx);
    // Has to be asked before ARP_TABLE_SetTableEthInfo overwrites the old tunnel. For the same
    // reason the entry is untied while it still holds the old tunnel's data, and tied again once
    // the new data is in.
    const bool changesTunnel = ARP_TABLE_IsTnlChange(entry, &data, ctx);
    if (changesTunnel) {
        ARP_ENTRY_UntieFromTunnel(entry, ctx);
    }
    ARP_TABLE_SetTableEthInfo(entry, &data, ctx);
    ARP_TABLE_ReleaseFromFakeList(entry, ctx);
    if (changesTunnel) {
        ARP_ENTRY_TieToTunnel(entry, ctx);
    }
    // An entry that is already linked to an interface is moved to its new port/VLAN and limits; a
    // new one is linked to both for the first time.
    if (entry->ifnet) {
        ARP_ENTRY_FollowPV(entry, ctx);
        ARP_ENTRY_FollowLimits(entry, ctx);
    } else {
        ARP_TABLE_LinkToIfnetAndPV(entry, ifnet, ctx);
    }
}

/// The primary has no static entry for this address on the interface, whatever was found there before.
void ResetFoundStatic(const ARP_BUFF_TBL &record, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {record.IpAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_STATIC};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx);
    // Static entries that are bound are left alone, as is the case when none is found on this
    // interface.
    if (entry && ARP_ENTRY_IsUnboundStatic(entry)) {
        ARP_TABLE_ProcResetShortStaticTable(entry, ctx);
    }
}

void ARP_HA_UpdateBDArpTable(const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(record.IfIndex, ctx);
    if (!ifnet) {
        // The record can't be applied without its interface. Its index is kept, one at a time, so
        // a later record for another unknown interface replaces it.
        ctx->backup->early.ifIndex = record.IfIndex;
        return;
    }
    const ARP_TBL_KEY key = {record.IpAddr, ifnet->VrIndex, ifnet->VrfIndex, record.ArpType, record.CplxType};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupBDOTbl(ifnet, &key, ctx);
    if (!entry) {
        entry = ARP_TABLE_SearchOrCreateIfTable(ifnet, &key, ctx);
    }
    if (!entry) {
        return;
    }
    ARP_TABLE_RemoveTbl2WaitList(entry, ctx);  // the last batch may have missed it
    // The entry may have been marked for deletion; the record proves that the primary still has
    // it.
    entry->DelFlag = 0;
    // The port and VLAN are made known first, because ARP_HA_TunnelUpdate below makes the entry
    // follow them.
    ARP_HA_UpdatePV(*ifnet, PlaceOf(record, *ifnet), ctx);
    ARP_TABLE_UpdateBDTableType(entry, record.ArpType, ifnet, ctx);
    entry->key.CplxType = record.CplxType;
    ARP_HA_TunnelUpdate(entry, record, ifnet, ctx);
    entry->TblControlFlag = record.TblControlFlag & ~ARP_TBL_CONTROL_CONST_SEND;  // that list stays on the primary
    // Taken over as it is: LearnTimeOf on the sending board has already added the time since the
    // last update there.
    entry->LearnTime = record.LearnTime;
    ARP_ENTRY_Touch(entry);
    StartAging(entry, ifnet, ctx);
    // Without this stamp ARP_HA_ExpireTbl would take the entry for one that the primary no longer
    // has.
    entry->TblVer = ctx->backup->batchGeneration;
}

void ARP_HA_DeleteBDArpTable(const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(record.IfIndex, ctx);
    if (!ifnet) {
        return;
    }
    // Done before the lookup of the told type, and whether or not such an entry exists, since the
    // host may be held here by a static entry instead.
    ResetFoundStatic(record, ifnet, ctx);
    const ARP_TBL_KEY key = {record.IpAddr, record.VrIndex, record.VrfIndex, record.ArpType};
    if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx)) {
        ARP_STAT_DelTbl_Stat(ARP_STAT_DEL_HADEL, 1, ctx);
        ARP_STAT_DelTbl_IncStat(record.IfIndex, ARP_STAT_DEL_HADEL, 1, ctx);
        ARP_TABLE_DelArpTableNoFresh(entry, ctx);
    }
}

/// Static entries are configured on both boards. The primary only tells where it found their hosts.
void ARP_HA_UpdateStaticArpTable(const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {record.IpAddr, record.VrIndex, record.VrfIndex, ARP_TBL_TYPE_STATIC};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTable(&key, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(record.IfIndex, ctx);
    // Nothing is created here: a record for a static entry or an interface that this board doesn't
    // have is dropped.
    if (!entry || !ifnet) {
        return;
    }
    const ARP_PV_KEY place = PlaceOf(record, *ifnet);
    ARP_TABLE_UpdateTableWithIf(entry, ifnet, ctx);
    ARP_HA_UpdatePV(*ifnet, place, ctx);
    ARP_TABLE_UpdateTableWithPVKey(entry, &place, ctx);
    entry->PeVid = record.PeVid;
    entry->TblControlFlag = record.TblControlFlag;
    entry->TblVer = ctx->backup->batchGeneration;
    // A static entry ages only on a VLANIF interface, when it isn't fixed to an interface and the
    // record doesn't mark it multiport. In the other cases a timer from an earlier state is
    // removed.
    const bool ages = ifnet->IfPhyType == ARP_IF_VLANIF && !(entry->FixFlag & ARP_TBL_FIX_INTERFACE) &&
                      !(record.TblControlFlag & ARP_TBL_CONTROL_MULTIPORT);
    if (ages) {
        StartAging(entry, ifnet, ctx);
    } else {
        ARP_TABLE_RemoveTableTimer(entry, ctx);
    }
}

void ARP_HA_ResetStaticArpTable(const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {record.IpAddr, record.VrIndex, record.VrfIndex, ARP_TBL_TYPE_STATIC};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupStaticTable(&key, ctx);
    // An entry fixed to its interface by configuration keeps what it has.
    if (entry && !(entry->FixFlag & ARP_TBL_FIX_INTERFACE)) {
        ARP_TABLE_ProcResetShortStaticTable(entry, ctx);
    }
}

/// True when the host's static entry is configured here already: the primary learnt it just before that.
bool IsConfigured(const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {record.IpAddr, record.VrIndex, record.VrfIndex, ARP_TBL_TYPE_STATIC};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupStaticTable(&key, ctx);
    // A static entry fixed to an interface counts only for that one: fixed to interface 7, it
    // doesn't stop a learnt record for interface 9 from becoming an entry of its own.
    return entry && (!(entry->FixFlag & ARP_TBL_FIX_INTERFACE) || entry->IfIndex == record.IfIndex);
}

void Apply(const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    const bool isAdded = record.operation == ARP_BUFF_ADD;
    switch (record.ArpType) {
    case ARP_TBL_TYPE_STATIC:
        // An invalid static entry is still updated, even when the operation isn't an addition;
        // only a removal without that flag resets it.
        if (isAdded || (record.TblControlFlag & ARP_TBL_CONTROL_INVALID)) {
            ARP_HA_UpdateStaticArpTable(record, ctx);
        } else {
            ARP_HA_ResetStaticArpTable(record, ctx);
        }
        break;
    case ARP_TBL_TYPE_DYNAMIC:
    case ARP_TBL_TYPE_BACKUP:
    case ARP_TBL_TYPE_CTL:
    case ARP_TBL_TYPE_RD:
        // The static entry takes precedence over the learnt one: it gets the host's place, and no
        // second entry is made. Types not listed here are ignored.
        if (isAdded && IsConfigured(record, ctx)) {
            ARP_HA_UpdateStaticArpTable(record, ctx);
        } else if (isAdded) {
            ARP_HA_UpdateBDArpTable(record, ctx);
        } else {
            ARP_HA_DeleteBDArpTable(record, ctx);
        }
        break;
    }
}

void ApplyAll(WireReader records, uint16_t length, ARP_COMP_CB *ctx)
{
    // The lower bound guarantees a whole MAC and keeps the loop below from standing still on
    // length 0; the upper one protects the buffer in ReadRecord.
    if (length < SHORTEST_RECORD || length > ARP_HA_TBL_RECORD) {
        return;
    }
    // A rest shorter than one record is ignored: 240 bytes with length 116 give records at 0 and
    // 116, and 8 bytes are left over. The subtraction can't wrap, as the offset advances only over
    // bytes that are there.
    for (size_t at = 0; records.Length() - at >= length; at += length) {
        Apply(ReadRecord(records.Part(at, length)), ctx);
    }
}

/// Entries on management interfaces may go beyond the maximum; those are counted apart.
void ARP_HA_UpdataMngExDynEntryNum(ARP_COMP_CB *ctx)
{
    const uint32_t learnt = ARP_TABLE_GetLearntEntryNum(ctx), most = ARP_TABLE_GetMaxDynEntryNum(ctx);
    if (learnt > most) {
        // With 1030 entries learnt and a maximum of 1024, 6 are counted as management entries.
        ctx->table->mngDynamicCount = learnt - most;
    }
}

/// True for entries that the standby has from the primary alone.
bool ComesFromPrimary(const ARP_TBL_ENTRY &entry)
{
    // Entries marked as deleted are left out, so ARP_HA_ExpireTbl doesn't count or queue them
    // again.
    return entry.ArpStatusFlag != ARP_TBL_STATUS_FAKE && entry.key.ArpType != ARP_TBL_TYPE_STATIC &&
           entry.key.ArpType != ARP_TBL_TYPE_IF && entry.DelFlag != 1;
}

}  // namespace

void ARP_HA_UpdatePV(const ARP_IFNET &ifnet, const ARP_PV_KEY &place, ARP_COMP_CB *ctx)
{
    if (ifnet.IfPhyType == ARP_IF_VLANIF) {
        ARP_HA_AssumePV(place, ifnet.VrIndex, ctx);
    }
}

void ARP_HA_AssumePV(const ARP_PV_KEY &place, uint32_t vrId, ARP_COMP_CB *ctx)
{
    // An interface index of all ones or VLAN 0 names no place, and nothing is created for it.
    const bool isKnown = place.ifIndex != 0xFFFFFFFF && place.vlanId != 0;
    ARP_IFNET *port = isKnown ? ARP_IFNET_NeedPort(place.ifIndex, vrId, ARP_PORT_FOR_VLANS, ctx) : nullptr;
    if (!port) {
        return;
    }
    port->pvsToldBy = ctx->backup->heard.last;  // it may have named the VLAN before that was configured here
    if (ARP_PV *pv = ARP_PV_SearchOrCreatePV(&place, ctx)) {
        ARP_PV_SetState(pv, ARP_PV_FORWARDING, ctx);
    } else {
        // The VLAN couldn't be set up yet, so it is noted together with the virtual router of its
        // port. As with interfaces, a later one replaces it.
        ctx->backup->early.vlanVrId = port->VrIndex;
        ctx->backup->early.vlanId = place.vlanId;
    }
}

void ARP_HA_BuildBackupArpTbl(WireWriter &writer, const ARP_BUFF_TBL &change)
{
    // Writes 116 bytes at fixed offsets. Shorter records are read as the beginning of this layout,
    // so a new field belongs at the end. The two zeros at 32 matter: a reader prefers a number
    // there to the one at 76, so bridge 5000 is found at 76 only because 32 is empty.
    writer.U32(change.IfIndex).U32(change.IpAddr).U8(change.operation).U8(change.ArpType).U8(change.BridgeType);
    writer.U8(change.TblControlFlag).U16(change.CplxType).Mac(change.MacAddr);
    writer.U32(change.VrIndex).U32(change.VrfIndex).U32(change.WorkIfIndex).Zeros(2);
    writer.U16(change.PeVid).U16(change.CeVid).U16(change.EgressNickName);
    writer.U8(change.TunnelType).U8(change.TableSubType).Zeros(2);
    writer.U32(change.TunnelVrfId).U32(change.TunnelId).U32(change.TunnelEncapId).U32(change.FlowId);
    writer.U8(change.NetRole).U8(change.ActiveMode).Zeros(2);
    writer.U32(change.TunnelSrcIp).U32(change.TunnellDstIp).U32(change.uiWorkMainIfIndex).U32(change.BridgeID);
    writer.Bytes(change.TunnelSrcIpv6, 16).Bytes(change.TunnellDstIpv6, 16).U32(LearnTimeOf(change));
}

void ARP_HA_BatchBackupArpEntry(ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkAllIfs(ctx, [ctx](ARP_TBL_ENTRY *entry) {
        if (entry->DelFlag != 1 && ARP_TABLE_IsValidTable(entry, ctx)) {
            // Added to the flags already set, so that other receivers still waiting for this entry
            // aren't forgotten.
            entry->SendFlag |= ARP_TO_STANDBY;
            ARP_TABLE_LinkTbl2WaitList(entry, 0, ctx);
        }
    });
    ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);  // ends the batch when there is nothing to send
}

void ARP_HA_ProcNewTblBackup(WireReader body, ARP_COMP_CB *ctx)
{
    constexpr size_t AT_RECORDS = 12;
    ApplyAll(body.From(AT_RECORDS), body.U16(2), ctx);
    // Done once after all records of the message, when the number of learnt entries has settled.
    ARP_HA_UpdataMngExDynEntryNum(ctx);
}

void ARP_HA_ProcTblBackupMsg(WireReader body, ARP_COMP_CB *ctx)
{
    constexpr size_t AT_RECORDS = 4;
    ApplyAll(body.From(AT_RECORDS), body.U16(2), ctx);
}

void ARP_HA_InitTblItem(ARP_COMP_CB *ctx)
{
    // An entry with 0 counts as not mentioned until a record stamps it, provided that the current
    // generation isn't 0 itself.
    ARP_TABLE_WalkAllIfs(ctx, [](ARP_TBL_ENTRY *entry) { entry->TblVer = 0; });
}

void ARP_HA_ExpireTbl(ARP_COMP_CB *ctx)
{
    ARP_HA_BLOCK &ha = *ctx->backup;
    ARP_TABLE_WalkAllIfs(ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->TblVer == ha.batchGeneration) {
            return;
        }
        // Asked before the general static case, which would otherwise catch these entries too and
        // only set their flag.
        if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_TABLE_ProcResetShortStaticTable(entry, ctx);  // the primary looks for its host again
        } else if (entry->key.ArpType == ARP_TBL_TYPE_STATIC && entry->ifnet) {
            ARP_TABLE_SetStaticTableFlag(entry, entry->ifnet, ctx);  // it may hold no more on this interface
        } else if (ComesFromPrimary(*entry)) {
            // Counted and queued rather than deleted during the walk. A record that arrives before
            // the queue is worked off takes the entry out again in ARP_HA_UpdateBDArpTable.
            ha.expiredEntryCount++;
            ARP_TABLE_SetSendFlagByIfAndTbl(entry, ctx);
            ARP_TABLE_LinkTbl2WaitList(entry, 1, ctx);
        }
    });
}

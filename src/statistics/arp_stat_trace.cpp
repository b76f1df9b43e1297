#include "statistics/arp_stat_trace.h"

#include "backup/arp_cor_ha.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_stat_trace_swift.h"
#include "statistics/kept_records.h"
#include "table/arp_bas_table.h"
#include "table/entry_data.h"

namespace {

constexpr uint32_t CHANGE_MAX = 5000, END_MAX = 100;

bool IsInTunnel(const ARP_TBL_ENTRY *entry)
{
    return entry->Encaptype != ARP_TBL_ENCAP_NONE && entry->tunnel;
}

/// New data of a bridge domain may come from a port and VLAN of their own.
bool IsPortVlan(const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    return data->BridgeType == ARP_LINK_KIND_BD && ARP_Check_IsPortVlan(data->WorkIfIndex, data->PeVid, ctx);
}

bool ARP_STAT_Trace_CheckOutPort(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    if (data->EgressNickName != 0 || data->TunnelType != 0 || entry->WorkIfIndex == 0) {
        return false;
    }
    return entry->WorkIfIndex != data->WorkIfIndex || (entry->PeVid != data->PeVid && IsPortVlan(data, ctx));
}

/// Whether the entry's packets leave another way from now on.
bool ARP_STAT_Trace_CheckTnlandTrill(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    if (IsInTunnel(entry) != (data->TunnelType != 0)) {
        return true;
    }
    if (IsInTunnel(entry) && ARP_TABLE_IsTnlInfoSameInTemp(entry, data)) {
        return false;
    }
    const bool hasNewNickName = data->EgressNickName != 0 && data->EgressNickName != entry->EgressNickName;
    return hasNewNickName || ARP_STAT_Trace_CheckOutPort(entry, data, ctx);
}

bool ARP_STAT_Trace_IsNeedTraceRecord(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx) || ARP_ENTRY_IsIncomplete(entry) ||
        (data && !ARP_STAT_Trace_CheckTnlandTrill(entry, data, ctx))) {
        return false;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    return ifnet && (ifnet->IfPhyType == ARP_IF_VLANIF || ifnet->IfPhyType == ARP_IF_VBDIF);
}

void SetNewPlace(const ARP_TBL_DATA *data, ARP_STAT_TRACE_NODE *trace, ARP_COMP_CB *ctx)
{
    trace->mac = data->MacAddr;
    trace->newNickName = data->EgressNickName;
    trace->isNewTunnel = data->TunnelType != 0;
    trace->newIfIndex = trace->isNewTunnel ? 0 : data->WorkIfIndex;
    if (data->BridgeType == ARP_LINK_KIND_BD) {
        trace->vlanId = 0;
        trace->bdId = data->BridgeID;
        trace->newPeVid = IsPortVlan(data, ctx) ? data->PeVid : 0;
    } else {
        trace->vlanId = data->PeVid;
    }
}

void ARP_STAT_Trace_SetTraceNode(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_STAT_TRACE_NODE *trace,
                                 ARP_COMP_CB *ctx)
{
    trace->ipAddr = entry->key.IpAddr;
    trace->vrId = entry->key.VrIndex;
    trace->mac = entry->MacAddr;
    trace->oldIfIndex = entry->WorkIfIndex;
    trace->oldNickName = entry->EgressNickName;
    trace->isOldTunnel = IsInTunnel(entry);
    if (entry->BridgeType == ARP_LINK_KIND_BD) {
        trace->bdId = entry->BridgeID;
        trace->oldPeVid = entry->TableSubType & ARP_TBL_SUB_PV_BY_PE_VID ? entry->PeVid : 0;
    } else {
        trace->vlanId = entry->PeVid;
    }
    if (data) {
        SetNewPlace(data, trace, ctx);
    }
    ZEL_SystimeGet(&trace->time);
}

}  // namespace

void ARP_STAT_Trace_ArpTable(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    if (!ARP_STAT_Trace_IsNeedTraceRecord(entry, data, ctx)) {
        return;
    }
    ARP_STAT_TRACE_NODE trace{};
    ARP_STAT_Trace_SetTraceNode(entry, data, &trace, ctx);
    ARP_LIST &traces = data ? ctx->swift->changes : ctx->swift->ends;
    ARP_STAT_Keep<&ARP_STAT_TRACE_NODE::link>(traces, data ? CHANGE_MAX : END_MAX, trace, ctx);
}

void ARP_STAT_Trace_DeInit(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_STAT_TRACE_NODE::link>(ctx->swift->changes);
    ARP_LIST_FreeAll<&ARP_STAT_TRACE_NODE::link>(ctx->swift->ends);
}

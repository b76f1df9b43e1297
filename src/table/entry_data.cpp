/*
 * Copies what is known of a host between a table entry and the plain data record, and tells
 * whether the two differ. Tunnel fields stand apart, in a block that an entry gets only when its
 * tunnel type maps to an encapsulation; for an entry without one, TunnelOf lends a constant empty
 * block to read from. The block also carries the link by which the entry sits on a tunnel's list.
 * So whatever frees or rewrites the block has to mind that list first.
 */
#include "table/entry_data.h"

#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "table/entry.h"

namespace {

constexpr ARP_TBL_TNL_INFO NO_TUNNEL{};

const ARP_TBL_TNL_INFO &TunnelOf(const ARP_TBL_ENTRY *entry)
{
    return ARP_ENTRY_HasTunnel(entry) ? *entry->tunnel : NO_TUNNEL;
}

/// Both tunnel blocks and entry data have these fields.
template <class One, class Other>
bool SameEnds(const One &one, const Other &other)
{
    // Both address families are compared whatever the encapsulation, so a leftover address in the
    // family that is not in use counts as a difference.
    return one.TunnelSrcIp == other.TunnelSrcIp && one.TunnellDstIp == other.TunnellDstIp &&
           std::memcmp(one.TunnelSrcIpv6, other.TunnelSrcIpv6, sizeof one.TunnelSrcIpv6) == 0 &&
           std::memcmp(one.TunnellDstIpv6, other.TunnellDstIpv6, sizeof one.TunnellDstIpv6) == 0;
}

template <class To, class From>
void CopyIpv6Ends(To &to, const From &from)
{
    // The size is taken from the destination, so both sides must have arrays of the same length.
    std::memcpy(to.TunnelSrcIpv6, from.TunnelSrcIpv6, sizeof to.TunnelSrcIpv6);
    std::memcpy(to.TunnellDstIpv6, from.TunnellDstIpv6, sizeof to.TunnellDstIpv6);
}

bool IsVxlan(uint8_t encapsulation)
{
    // ARP_TBL_ENCAP_IPV6 counts as VXLAN because ARP_TABLE_GetEncapType gives it for
    // ARP_TUNNEL_VXLAN6 alone.
    return encapsulation == ARP_TBL_ENCAP_IPV4_VXLAN || encapsulation == ARP_TBL_ENCAP_IPV6;
}

}  // namespace

uint8_t ARP_TABLE_GetEncapType(uint8_t tunnelType)
{
    switch (tunnelType) {
    case ARP_TUNNEL_IPV4:
        return ARP_TBL_ENCAP_IPV4;
    case ARP_TUNNEL_VXLAN:
        return ARP_TBL_ENCAP_IPV4_VXLAN;
    case ARP_TUNNEL_VXLAN6:
        return ARP_TBL_ENCAP_IPV6;
    // An unknown tunnel type counts as no tunnel, so ARP_TABLE_UpdateTableTunnelInfo then drops
    // the block of the entry.
    default:
        return ARP_TBL_ENCAP_NONE;
    }
}

// Brings the tunnel block in line with the data: drops it when the encapsulation changes, makes
// one when it is needed and missing, then rewrites it whole.
void ARP_TABLE_UpdateTableTunnelInfo(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    const uint8_t encapsulation = ARP_TABLE_GetEncapType(data->TunnelType);
    if (encapsulation != entry->Encaptype) {
        // This comes before the free because the list link lies inside the block; the tunnel's
        // list would otherwise run through freed memory.
        ARP_TABLE_RemoveTbl2TnlSrvList(entry);
        ARP_Free(entry->tunnel);
        entry->Encaptype = encapsulation;
    }
    if (encapsulation == ARP_TBL_ENCAP_NONE) {
        return;
    }
    if (!entry->tunnel) {
        entry->tunnel = ARP_New<ARP_TBL_TNL_INFO>(ARP_MEM_TABLE, ctx);
    }
    // Without memory the entry keeps its new encapsulation but has no block. A later call with the
    // same tunnel type finds the pointer null and tries again.
    if (!entry->tunnel) {
        return;
    }
    ARP_TBL_TNL_INFO &tunnel = *entry->tunnel;
    // The right side is built in full before it is assigned, so list and link still hold their old
    // values and the entry stays on its list. Fields that are not named return to their defaults,
    // which clears the ends of the other address family.
    tunnel = {.TunnelType = data->TunnelType,
              .TunnelVrfId = data->TunnelVrfId,
              .TunnelId = data->TunnelId,
              .TunnelEncapId = data->TunnelEncapId,
              .entry = entry,
              .list = tunnel.list,
              .link = tunnel.link};
    if (encapsulation == ARP_TBL_ENCAP_IPV6) {
        CopyIpv6Ends(tunnel, *data);
    } else {
        tunnel.TunnelSrcIp = data->TunnelSrcIp;
        tunnel.TunnellDstIp = data->TunnellDstIp;
    }
}

// Writes the data over the entry but leaves the timing and probing fields alone, such as
// ExpireTime, AskTimes and TimeoutType. Status and outer VLAN may change here and
// ARP_ENTRY_FollowLimits is not called, so that is left to the caller.
void ARP_TABLE_SetTableEthInfo(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    // IfIndex must agree with the interface that the entry is tied to; only an untied entry takes
    // the index from the data.
    if (!entry->ifnet) {
        entry->IfIndex = data->IfIndex;
    }
    entry->WorkIfIndex = data->WorkIfIndex;
    entry->uiWorkMainIfIndex = data->uiWorkMainIfIndex;
    entry->BridgeID = data->BridgeID;
    entry->PeVid = data->PeVid;
    entry->CeVid = data->CeVid;
    entry->EgressNickName = data->EgressNickName;
    entry->NetRole = data->NetRole;
    entry->UnAgeing = data->UnAgeing;
    // Any status but fake becomes resolved, so storing data also completes an entry that was still
    // waiting for its host.
    entry->ArpStatusFlag = data->ArpStatusFlag == ARP_TBL_STATUS_FAKE ? ARP_TBL_STATUS_FAKE : ARP_TBL_STATUS_RESOLVED;
    entry->ItermVer = data->ItermVer;
    entry->FlowId = data->FlowId;
    entry->BridgeType = data->BridgeType;
    entry->TableSubType = data->TableSubType;
    entry->Source = data->Source;
    entry->MlagId = entry->key.ArpType == ARP_TBL_TYPE_STATIC ? 0 : data->MlagId;
    entry->ActiveMode = data->ActiveMode;
    entry->UpdSuppFlag = data->UpdSuppFlag;
    entry->MacAddr = data->MacAddr;
    ARP_TABLE_UpdateTableTunnelInfo(entry, data, ctx);
    // Comes after PeVid and the bridge fields are written, since the mark depends on the outer
    // VLAN that the entry has now.
    ARP_ENTRY_MarkPortVlan(entry, ctx);
}

// Takes a snapshot of the entry, timing fields included. TableSubType, Source, MlagId and
// UpdSuppFlag are not copied and come out at their defaults, so a caller who means to write the
// record back with ARP_TABLE_SetTableEthInfo has to fill them.
void ARP_TABLE_SetTempDataInfo(const ARP_TBL_ENTRY *entry, ARP_TBL_DATA *data)
{
    const ARP_TBL_TNL_INFO &tunnel = TunnelOf(entry);
    *data = {.IfIndex = entry->IfIndex,
             .WorkIfIndex = entry->WorkIfIndex,
             .uiWorkMainIfIndex = entry->uiWorkMainIfIndex,
             .BridgeID = entry->BridgeID,
             .PeVid = entry->PeVid,
             .CeVid = entry->CeVid,
             .EgressNickName = entry->EgressNickName,
             .NetRole = entry->NetRole,
             .UnAgeing = entry->UnAgeing,
             .TimeoutType = entry->TimeoutType,
             .TunnelType = tunnel.TunnelType,
             .TunnelVrfId = tunnel.TunnelVrfId,
             .TunnelId = tunnel.TunnelId,
             .TunnelEncapId = tunnel.TunnelEncapId,
             .TunnelSrcIp = tunnel.TunnelSrcIp,
             .TunnellDstIp = tunnel.TunnellDstIp,
             .MacAddr = entry->MacAddr,
             .ArpStatusFlag = entry->ArpStatusFlag,
             .FixFlag = entry->FixFlag,
             .DelFlag = entry->DelFlag,
             .TblControlFlag = entry->TblControlFlag,
             .FlushFilterFlag = entry->FlushFilterFlag,
             .AskTimes = entry->AskTimes,
             .LastHiUpdateTick = entry->LastHiUpdateTick,
             .LastUpdateTick = entry->LastUpdateTick,
             .ExpireTime = entry->ExpireTime,
             .SendAckUnlockTime = entry->SendAckUnlockTime,
             .ConstSendCnt = entry->ConstSendCnt,
             .ItermVer = entry->ItermVer,
             .FlowId = entry->FlowId,
             .Encaptype = entry->Encaptype,
             .BridgeType = entry->BridgeType,
             .ActiveMode = entry->ActiveMode};
    CopyIpv6Ends(*data, tunnel);
}

// Compares in widening steps. If only WorkIfIndex differs, HOST gives false while FLOW and ALL
// give true; if only the tunnel's id differs, ALL alone gives true, and not for VXLAN over IPv6.
bool ARP_ENTRY_Differs(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_ENTRY_COMPARE compare)
{
    const ARP_TBL_TNL_INFO &tunnel = TunnelOf(entry);
    if (!ARP_ENTRY_IsIn(entry, data->BridgeID) || entry->EgressNickName != data->EgressNickName ||
        entry->FlowId != data->FlowId || entry->ActiveMode != data->ActiveMode || entry->MacAddr != data->MacAddr ||
        tunnel.TunnelVrfId != data->TunnelVrfId || tunnel.TunnelEncapId != data->TunnelEncapId ||
        !SameEnds(tunnel, *data)) {
        return true;
    }
    if (compare == ARP_ENTRY_COMPARE_HOST) {
        return false;
    }
    const bool hasIdOfItsOwn = data->TunnelType != ARP_TUNNEL_VXLAN6;  // over IPv6 it is the index that we gave
    return entry->WorkIfIndex != data->WorkIfIndex || entry->PeVid != data->PeVid || entry->CeVid != data->CeVid ||
           tunnel.TunnelType != data->TunnelType ||
           (compare == ARP_ENTRY_COMPARE_ALL && hasIdOfItsOwn && tunnel.TunnelId != data->TunnelId);
}

bool ARP_TABLE_IsNeedUpdateWithoutSupp(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *)
{
    // Status, MlagId and Source take no part in the comparison, so a change in these alone is not
    // reported.
    return ARP_ENTRY_Differs(entry, data, ARP_ENTRY_COMPARE_ALL);
}

// Sets only the fields below; the others stay as the caller left them, so the image should come in
// cleared.
void ARP_TABLE_SetTblByVrrpInfo(ARP_TBL_ENTRY *image, const ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_MAC &mac)
{
    image->key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_IF};
    image->ArpStatusFlag = ARP_TBL_STATUS_RESOLVED;
    image->IfIndex = ifnet->IfIndex;
    image->BridgeID = ifnet->IfVlanID;
    image->BridgeType = ARP_LINK_KIND_BD;
    image->FlowId = ARP_NO_FLOW;
    image->MacAddr = mac;
}

bool ARP_TABLE_IsTnlChange(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data, ARP_COMP_CB *)
{
    const uint8_t encapsulation = ARP_TABLE_GetEncapType(data->TunnelType);
    const ARP_TBL_TNL_INFO &tunnel = TunnelOf(entry);
    // Only VXLAN data can count as unchanged. For any other tunnel type the answer is true, even
    // when every field agrees.
    const bool isSame = IsVxlan(encapsulation) && encapsulation == entry->Encaptype &&
                        tunnel.TunnelType == data->TunnelType && tunnel.TunnelVrfId == data->TunnelVrfId &&
                        tunnel.TunnelId == data->TunnelId && tunnel.TunnelEncapId == data->TunnelEncapId &&
                        SameEnds(tunnel, *data);
    return !isSame;
}

bool ARP_TABLE_IsTnlInfoSame(const ARP_TBL_ENTRY *entry1, const ARP_TBL_ENTRY *entry2, ARP_COMP_CB *)
{
    if (entry1->Encaptype != entry2->Encaptype) {
        return false;
    }
    // Outside VXLAN an equal encapsulation is enough, and the ends are not looked at.
    if (!IsVxlan(entry1->Encaptype) || !entry1->tunnel || !entry2->tunnel) {
        return true;
    }
    const ARP_TBL_TNL_INFO &one = *entry1->tunnel, &other = *entry2->tunnel;
    // TunnelId is left out here, unlike in ARP_TABLE_IsTnlInfoSameInTemp.
    return one.TunnelType == other.TunnelType && one.TunnelEncapId == other.TunnelEncapId &&
           one.TunnelVrfId == other.TunnelVrfId && SameEnds(one, other);
}

bool ARP_TABLE_IsTnlInfoSameInTemp(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *data)
{
    if (!entry->tunnel) {
        return entry->Encaptype == ARP_TABLE_GetEncapType(data->TunnelType);
    }
    const ARP_TBL_TNL_INFO &tunnel = *entry->tunnel;
    return tunnel.TunnelType == data->TunnelType && tunnel.TunnelEncapId == data->TunnelEncapId &&
           tunnel.TunnelId == data->TunnelId && tunnel.TunnelVrfId == data->TunnelVrfId && SameEnds(tunnel, *data);
}

void ARP_TABLE_AddTbl2TnlSrvList(ARP_TBL_ENTRY *entry, ARP_LIST *tunnelEntries)
{
    // The link can be on one list at a time, so it leaves the old one first. The entry must have
    // its tunnel block by now, and the list must outlive the membership, as the block keeps a
    // pointer to it.
    ARP_TABLE_RemoveTbl2TnlSrvList(entry);
    ARP_LIST_Add(*tunnelEntries, entry->tunnel->link);
    entry->tunnel->list = tunnelEntries;
}

void ARP_TABLE_RemoveTbl2TnlSrvList(ARP_TBL_ENTRY *entry)
{
    if (entry->tunnel && entry->tunnel->list) {
        ARP_LIST_Remove(*entry->tunnel->list, entry->tunnel->link);
        // The null marks the entry as being on no list, which makes a second call do nothing.
        entry->tunnel->list = nullptr;
    }
}

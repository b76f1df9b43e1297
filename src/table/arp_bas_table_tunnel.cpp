/*
 * Decides whether a host recorded for a bridge domain gets a control or a redirect entry, and
 * adds, updates or deletes that entry. Both CheckAndAdd functions take the same path: find the
 * interface, turn the host into ARP_TBL_DATA, look up the present entry, ask the matching IsBuild
 * function, then act. The Del functions undo this when the host goes. CplxType ties them together:
 * ARP_TBL_CPLX_SUPP_HOST and ARP_TBL_CPLX_HEARD can both be set on one entry, and decide whether
 * it is deleted or lives on as a dynamic one.
 */
#include "table/arp_bas_table_tunnel.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_table_vxlan.h"
#include "overlay/arp_bas_vxlan.h"
#include "overlay/host_changes.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/arp_bas_vr.h"
#include "table/entry_data.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/validity.h"

namespace {

bool IsUp(const ARP_IFNET *ifnet)
{
    return ifnet->IfStatus & ARP_IF_PROTOCOL_UP;
}

bool HasTunnel(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_VXLAN_BASE_INFO tunnel{};
    // The key is filled first, and 0 means that it could be; a key that wasn't filled is not
    // searched for.
    return ARP_TBL_FillVxlanVniKeyBySuppData(bd, host, &tunnel, ctx) == 0 && ARP_VXLAN_FindVxlanTnl(&tunnel, ctx);
}

/// The VR has no tunnel end of the host's family.
bool IsOwnVtepMissing(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, const ARP_VR_NODE &vr, ARP_COMP_CB *ctx)
{
    // The length of the host's address stands for its family. Any other length gives false, so
    // such a host goes on to the next-hop check in ARP_TABLE_IsBuildRdTable.
    if (host->uiVtepIpLen == ARP_VTEP_IPV4) {
        return !ARP_TABLE_IsExistVtepSrc(bd, ctx);
    }
    return host->uiVtepIpLen == ARP_VTEP_IPV6 && !ARP_VTEP_IsSet(vr.VtepIPv6);
}

/// The entry is from before its host moved, or our own tunnel end did: better none than that one.
bool LeadsElsewhere(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA &data)
{
    return ARP_ENTRY_Differs(entry, &data, ARP_ENTRY_COMPARE_HOST);
}

ARP_TBL_DATA RedirectData(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    // Must start zeroed: without a VR nothing is filled in, and otherwise just the fields that
    // suit the kind of host are.
    ARP_TBL_DATA data{};
    ARP_TABLE_SetTblDataByRdHost(&data, bd, host, ctx);
    return data;
}

ARP_TBL_KEY KeyOfHost(const ARP_BD_NODE *bd, uint32_t ipAddr, const ARP_IFNET *ifnet)
{
    // ArpType and CplxType are left at zero, so this key suits lookups that don't need the caller
    // to name a type.
    return {ipAddr, bd->VrId, ifnet->VrfIndex};
}

/// The dynamic or else the redirect entry of a host on its bridge domain's interface.
ARP_TBL_ENTRY *FindHost(const ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        return nullptr;
    }
    const ARP_TBL_KEY key = KeyOfHost(bd, ipAddr, ifnet);
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDyRdTbl(ifnet, &key, ctx);
    // The lookup can return an entry that is linked to another interface. That one counts as not
    // found, so callers need no check of their own.
    if (entry && entry->ifnet != ifnet) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                           "Del Rd table fail, Ifindex wrong. IP=0x%x, Table ifIndex=%d, vstm send ifIndex=%d", ipAddr,
                           entry->IfIndex, ifnet->IfIndex);
        return nullptr;
    }
    return entry;
}

bool IsRedirect(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_RD;
}

bool IsOverlayHost(const ARP_TBL_ENTRY *entry)
{
    return entry->key.CplxType & ARP_TBL_CPLX_SUPP_HOST;
}

/// A host that is here is known to no other device any more.
void BecomeLocal(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // The flag goes first, so that the entry is already a plain local one when the standby is
    // told.
    entry->key.CplxType &= ~ARP_TBL_CPLX_SUPP_HOST;
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY, entry->ifnet, ctx);
}

}  // namespace

bool ARP_TABLE_IsExistVtepSrc(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(bd->VrId, ctx);
    return vr && (vr->VtepIP != 0 || ARP_NVO3_VNI_IsExistVtepSrc(bd->VrId, bd->VniId, ctx));
}

bool ARP_TABLE_IsBuildCtrlTable(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    // Null arguments give false, and the tunnel search comes last, when the cheaper conditions
    // hold.
    return bd && host && host->ArpType == ARP_HOST_CONTROL && ARP_VR_GetVrNode(bd->VrId, ctx) &&
           HasTunnel(bd, host, ctx);
}

bool ARP_TABLE_IsBuildRdTable(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    // The tests run in a fixed order. A host of another mode passes at once, a heard entry can
    // veto, a host behind an outgoing interface needs no tunnel, and what remains is decided by
    // the tunnel ends.
    if (host->ucEvpnMode != ARP_HOST_BY_VNI) {
        return true;
    }
    if (const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx)) {
        const ARP_TBL_KEY key = {host->uiHostIp, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC, 0};
        const ARP_TBL_ENTRY *heard = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx);
        // What was heard on the interface gives way only if ARP_NVO3_BSUPP_IsProcDetect agrees and
        // the host isn't marked L2 local. With ucIsL2Local set, a heard entry blocks the redirect
        // entry whatever that function answers.
        if (heard && (!ARP_NVO3_BSUPP_IsProcDetect(heard, host, ctx) || host->ucIsL2Local)) {
            return false;
        }
    }
    if (host->uiOutIfIndex != 0) {
        return true;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(bd->VrId, ctx);
    if (!vr) {
        return false;
    }
    // With no tunnel end of our own in that family, an existing tunnel for the host is enough, and
    // its next hop isn't examined.
    if (IsOwnVtepMissing(bd, host, *vr, ctx)) {
        return HasTunnel(bd, host, ctx);
    }
    if (ARP_NVO3_BSUPP_IsValidNexthopVtep(vr, bd, host, ctx)) {
        return true;
    }
    ARP_Debug_Process(nullptr, nullptr, bd, host->uiHostIp, "VstmVxlanCheck", "Remote-host's next vtepIp is invalid",
                      bd->VrId, ctx);
    return false;
}

bool ARP_TABLE_CanChangeToFlowTable(uint32_t ipAddr, ARP_IFNET *ifnet, const ARP_TBL_DATA *data, ARP_COMP_CB *ctx)
{
    if (!ifnet || ifnet->CtlTblEn == 0 || !IsUp(ifnet)) {
        return false;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx);
    const ARP_BSUPP_NODE *host = bd ? ARP_NVO3_BSUPP_GetNode(bd, ipAddr, ctx) : nullptr;
    if (!host || host->ArpType != ARP_HOST_CONTROL || !ARP_TABLE_IsBuildCtrlTable(bd, host, ctx)) {
        return false;
    }
    ARP_FLOW_DATA flow{};
    ARP_TABLE_SaveFlowInfo(bd, host, &flow, ctx);
    // All four values must agree. If the host's record gives the same MAC, tunnel end and VNI but
    // another interface, the learnt address keeps its own type.
    return data->MacAddr == flow.mac && data->TunnellDstIp == flow.destinationVtep && data->TunnelEncapId == flow.vni &&
           data->IfIndex == flow.ifIndex;
}

uint32_t ARP_TABLE_CheckAndAddCtlTable(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet || ifnet->CtlTblEn == 0 || !IsUp(ifnet) || ARP_POLICY_IsIfNormalIp(ifnet, host->uiHostIp, ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_FLOW_DATA flow{};
    ARP_TBL_DATA data{};
    ARP_TABLE_SaveFlowInfo(bd, host, &flow, ctx);
    ARP_TABLE_SetTblDataByFlowData(&flow, &data, ctx);
    const ARP_TBL_KEY key = {host->uiHostIp, bd->VrId, ifnet->VrfIndex, ARP_TBL_TYPE_CTL, 0};
    // Looked up before the host is judged, since a host that can't have an entry may still have an
    // outdated one to remove.
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (!ARP_TABLE_IsBuildCtrlTable(bd, host, ctx)) {
        // An entry that still agrees with the host's data stays, even though it couldn't be built
        // now.
        if (entry && entry->key.ArpType == ARP_TBL_TYPE_CTL && LeadsElsewhere(entry, data)) {
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_CONTROLLER, ctx);
        }
        return ARP_RESULT_FAIL;
    }
    if (entry && entry->key.ArpType == ARP_TBL_TYPE_RD) {  // on its way out: the host was a redirected one before
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REDIRECT, ctx);
        // Leads into the adding branch below and keeps the deleted entry from being used again.
        entry = nullptr;
    }
    if (!entry) {
        data.reason = ARP_TBL_REASON_CONTROLLER;
        ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
    } else if (entry->key.ArpType == ARP_TBL_TYPE_CTL || entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
        // The update gets the tunnel id the entry has in use. An entry of a type not named here,
        // such as a static one, is left alone, and the function still returns 0.
        if (ARP_ENTRY_HasTunnel(entry)) {
            data.TunnelId = entry->tunnel->TunnelId;
        }
        ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, ARP_TBL_TYPE_CTL, ctx);
    }
    return 0;
}

void ARP_TABLE_SetTblDataByRdHost(ARP_TBL_DATA *data, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host,
                                  ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(bd->VrId, ctx);
    // Without a VR the data stay as the caller passed them.
    if (!vr) {
        return;
    }
    data->FlowId = ARP_NO_FLOW;
    data->BridgeType = ARP_LINK_KIND_BD;
    data->MacAddr = host->MacAddr;
    data->BridgeID = bd->BdId;
    data->IfIndex = bd->ifIndex;
    data->ActiveMode = host->activeMode;
    if (host->ucEvpnMode != ARP_HOST_BY_VNI) {
        return;
    }
    // A host behind a port needs its VLANs and the port, and no tunnel fields at all.
    if (host->uiOutIfIndex != 0) {
        data->PeVid = host->PeVid;
        data->CeVid = host->CeVid;
        data->WorkIfIndex = data->uiWorkMainIfIndex = host->uiOutIfIndex;
        return;
    }
    data->TunnelEncapId = bd->VniId;
    // Only one family's addresses are written. The other's stay as passed, and
    // ARP_TABLE_ReserveCurrentTnlID compares both, so the data must have been zeroed.
    // ARP_VTEP_IPV6 serves as the family mark and as the number of bytes to copy.
    if (host->uiVtepIpLen == ARP_VTEP_IPV6) {
        data->TunnelType = ARP_TUNNEL_VXLAN6;
        std::memcpy(data->TunnelSrcIpv6, vr->VtepIPv6, ARP_VTEP_IPV6);
        std::memcpy(data->TunnellDstIpv6, host->vtepIpv6, ARP_VTEP_IPV6);
    } else {
        data->TunnelType = ARP_TUNNEL_VXLAN;
        data->TunnelSrcIp = ARP_BD_GetLocalVtepIPv4(bd, ctx);
        data->TunnellDstIp = host->uiVtepIp;
    }
}

void ARP_TABLE_CheckAndAddRdTable(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet || !IsUp(ifnet) || ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, host->uiHostIp, ctx) != 0) {
        return;
    }
    ARP_TBL_DATA data = RedirectData(bd, host, ctx);
    const ARP_TBL_KEY key = {host->uiHostIp, bd->VrId, ifnet->VrfIndex, ARP_TBL_TYPE_RD, ARP_TBL_CPLX_SUPP_HOST};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (!ARP_TABLE_IsBuildRdTable(bd, host, ctx)) {
        if (entry && entry->key.ArpType == ARP_TBL_TYPE_RD && LeadsElsewhere(entry, data)) {
            // Goes through the function for vanished hosts instead of deleting directly, so that
            // an entry which was also heard here becomes dynamic again.
            ARP_TABLE_DelArpTableByHostInfo(bd, host->uiHostIp, ctx);
        }
        return;
    }
    if (entry) {
        // Entries of other types keep the address, and the host gets no redirect entry beside
        // them.
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry->key.ArpType == ARP_TBL_TYPE_RD) {
            ARP_TABLE_ReserveCurrentTnlID(entry, &data);
            // Set before the update, because ARP_TABLE_IsNeedUpdate chooses by this flag which
            // fields it compares.
            entry->key.CplxType |= ARP_TBL_CPLX_SUPP_HOST;
            ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, ARP_TBL_TYPE_RD, ctx);
            // Looks the address up anew, since the update may have replaced the entry by a freshly
            // added one.
            ARP_TABLE_CheckClearComplexType(ifnet, &key, ctx);
        }
        return;
    }
    // The same key with the interface type finds an address that the interface itself owns; a host
    // must not get an entry for it.
    ARP_TBL_KEY ownAddress = key;
    ownAddress.ArpType = ARP_TBL_TYPE_IF;
    if (ARP_TABLE_LookupTableByIf(&ownAddress, ifnet, ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Add Rd Table Fail, The Interface Table Already Exists.");
        return;
    }
    data.reason = ARP_TBL_REASON_REDIRECT;
    ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx);
    // The lookup shows whether the adding worked. If it didn't, the host is noted down by
    // ARP_NVO3_RD_UNTBL_AddNode.
    if (!ARP_TABLE_LookupDyRdTbl(ifnet, &key, ctx)) {
        ARP_NVO3_RD_UNTBL_AddNode(bd, host, ctx);
    }
}

void ARP_TABLE_ReserveCurrentTnlID(const ARP_TBL_ENTRY *entry, ARP_TBL_DATA *data)
{
    const ARP_TBL_TNL_INFO *tunnel = entry->tunnel;
    // The id is taken over only if encapsulation, VNI and both ends in both families agree; a
    // single difference leaves data->TunnelId as it was.
    if (tunnel && entry->Encaptype == ARP_TABLE_GetEncapType(data->TunnelType) &&
        tunnel->TunnelEncapId == data->TunnelEncapId && tunnel->TunnelSrcIp == data->TunnelSrcIp &&
        tunnel->TunnellDstIp == data->TunnellDstIp &&
        std::memcmp(tunnel->TunnelSrcIpv6, data->TunnelSrcIpv6, sizeof tunnel->TunnelSrcIpv6) == 0 &&
        std::memcmp(tunnel->TunnellDstIpv6, data->TunnellDstIpv6, sizeof tunnel->TunnellDstIpv6) == 0) {
        data->TunnelId = tunnel->TunnelId;
    }
}

void ARP_TABLE_CheckClearComplexType(ARP_IFNET *ifnet, const ARP_TBL_KEY *key, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupDyRdTbl(ifnet, key, ctx);
    if (!entry) {
        return;
    }
    // Still dynamic after a redirect update means that the change didn't take place, for instance
    // because the limit check in ARP_TABLE_UpdateBDArp returned early. The flag that was set in
    // advance is then taken back.
    if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
        entry->key.CplxType &= static_cast<uint16_t>(~ARP_TBL_CPLX_SUPP_HOST);
    } else if (entry->timer.Running()) {
        entry->ExpireTime = 0;
        ARP_TABLE_RemoveTableTimer(entry, ctx);
    }
}

void ARP_TABLE_RecoverTbl(ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t type, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType == ARP_IF_VBDIF && (type == ARP_TBL_TYPE_CTL || type == ARP_TBL_TYPE_RD)) {
        // Both kinds are rebuilt, whichever was freed, since the address may now belong to a host
        // of the other kind.
        ARP_TABLE_RefreshFlowTblByIp(ipAddr, ifnet, ctx);
        ARP_TABLE_RefreshRdTblByIp(ipAddr, ifnet, ctx);
    }
}

void ARP_TABLE_DelArpTableByHostIp(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    const ARP_TBL_KEY key = KeyOfHost(bd, ipAddr, ifnet);
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    // Only a control entry goes. Whatever else the lookup finds for the address is left to the
    // other Del functions.
    if (entry && entry->key.ArpType == ARP_TBL_TYPE_CTL && entry->ifnet == ifnet) {
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_CONTROLLER, ctx);
    }
}

void ARP_TABLE_DelArpTableByHostInfo(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = FindHost(bd, ipAddr, ctx);
    if (!entry || !IsOverlayHost(entry)) {
        return;
    }
    if (!IsRedirect(entry)) {
        // Equality, not a bit test: the host record must be the sole source of the entry. With
        // ARP_TBL_CPLX_HEARD set as well, the next branch keeps the entry and makes it dynamic.
        BecomeLocal(entry, ctx);
    } else if (entry->key.CplxType == ARP_TBL_CPLX_SUPP_HOST) {
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REDIRECT, ctx);
    } else if (entry->key.CplxType & ARP_TBL_CPLX_HEARD) {
        entry->key.CplxType &= ~ARP_TBL_CPLX_SUPP_HOST;
        // The entry's own data are put back in, so that the update is about the type. The host
        // flag is cleared before, since it would steer the comparison there.
        ARP_TBL_DATA data{};
        ARP_TABLE_SetTblDataByOldTbl(&data, entry, ctx);
        ARP_TABLE_UpdateBDArpEx(entry, entry->ifnet, &data, ARP_TBL_TYPE_DYNAMIC, ctx);
    }
}

void ARP_TABLE_DelArpTableByHostInfoNew(ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = FindHost(bd, ipAddr, ctx);
    // An address that also has a static entry is left as it is.
    if (!entry || ARP_TABLE_LookupStaticTable(&entry->key, ctx)) {
        return;
    }
    if (!IsRedirect(entry)) {
        if (IsOverlayHost(entry)) {
            BecomeLocal(entry, ctx);
        }
        return;
    }
    // The deletion goes into the history now, although the entry stays until the last question to
    // the host is settled.
    entry->reason = ARP_TBL_REASON_REDIRECT;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    if (ARP_ENTRY_ProbeSoon(entry, entry->ActiveMode == 1 ? 1 : 5, ARP_TBL_TIMEOUT_HOST_GONE, ctx)) {
        // Without this bit, and with no other besides the host flag, a later
        // ARP_TABLE_DelArpTableByHostInfo deletes the entry instead of making it dynamic.
        entry->key.CplxType &= ~ARP_TBL_CPLX_HEARD;
    }
}

void ARP_TABLE_DelArpRDTableByHostInfo(ARP_BD_NODE *bd, uint32_t ipAddr, uint32_t hostKind, ARP_COMP_CB *ctx)
{
    // A host of another kind is not even looked up. Unlike ARP_TABLE_DelArpTableByHostInfo, this
    // deletes the redirect entry even if it was heard here too.
    ARP_TBL_ENTRY *entry = hostKind == ARP_HOST_REDIRECT ? FindHost(bd, ipAddr, ctx) : nullptr;
    if (entry && IsRedirect(entry) && IsOverlayHost(entry)) {
        ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REDIRECT, ctx);
    }
}

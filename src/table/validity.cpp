#include "table/validity.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_partner.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "interface/arp_bas_vlan.h"
#include "interface/arp_bas_vlan_mac.h"
#include "interface/interface_state.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_tunnel.h"
#include "table/arp_bas_table_update.h"
#include "table/entry_data.h"
#include "table/reset.h"
#include "table/walk.h"

namespace {

/// Changes whether a static entry holds, and tells all who heard of it.
void SetInvalid(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, bool invalid, uint32_t reason, ARP_COMP_CB *ctx)
{
    if (((entry->TblControlFlag & ARP_TBL_CONTROL_INVALID) != 0) == invalid) {
        return;
    }
    const bool isDetected = ifnet->AuthFlag == ARP_IF_AUTH_VLINK && (entry->TblControlFlag & ARP_TBL_CONTROL_DETECTED);
    const uint8_t followers = isDetected ? uint8_t{ARP_TO_USERS} : ARP_BUFFER_FollowersOf(ifnet);
    entry->reason = static_cast<uint16_t>(reason);
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
    entry->TblControlFlag ^= ARP_TBL_CONTROL_INVALID;
    ARP_ENTRY_Tell(entry, invalid ? ARP_CHANGE_DELETE : ARP_CHANGE_ADD, ARP_TO_TABLES | followers, ifnet, ctx);
}

/// The VLAN behind the interface in which the MAC sits on several ports, or 0.
uint16_t MultiportVlan(const ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {static_cast<uint16_t>(ifnet->IfVlanID), ifnet->VrIndex};
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan) {
        return 0;
    }
    if (!(vlan->VlanAttr & ARP_VLAN_SUPER)) {
        return ARP_MAC_GetMultiP(vlan->VrId, vlan->VlanID, mac, ctx) ? vlan->VlanID : uint16_t{0};
    }
    for (const ARP_VLAN_NODE &sub : ARP_LIST_Each<&ARP_VLAN_NODE::superLink>(vlan->subVlans)) {
        if (ARP_MAC_GetMultiP(sub.VrId, sub.VlanID, mac, ctx)) {
            return sub.VlanID;
        }
    }
    return 0;
}

void FollowTag(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    if (!ARP_ENTRY_IsBoundStatic(entry) || (entry->FixFlag & ARP_TBL_FIX_VLAN) || entry->PeVid == vlanId) {
        return;
    }
    entry->reason = ARP_TBL_REASON_PORT_LINK_CHANGE;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_MODIFY, ctx);
    entry->PeVid = vlanId;
    if (!(entry->TblControlFlag & ARP_TBL_CONTROL_INVALID)) {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_TABLES | ARP_BUFFER_FollowersOf(ifnet), ifnet, ctx);
    }
}

}  // namespace

bool ARP_TABLE_IsValidTable(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool isInvalid =
        entry->key.ArpType == ARP_TBL_TYPE_STATIC && (entry->TblControlFlag & ARP_TBL_CONTROL_INVALID);
    return !isInvalid && ARP_TABLE_IsValidTableInSmoothAndVerify(entry, ctx);
}

bool ARP_TABLE_IsValidTableInSmoothAndVerify(const ARP_TBL_ENTRY *entry, ARP_COMP_CB *)
{
    switch (entry->key.ArpType) {
    case ARP_TBL_TYPE_STATIC:
        return entry->IfIndex != 0 && entry->ifnet;
    case ARP_TBL_TYPE_DYNAMIC:
    case ARP_TBL_TYPE_BACKUP:
    case ARP_TBL_TYPE_CTL:
    case ARP_TBL_TYPE_RD:
        return entry->ArpStatusFlag != ARP_TBL_STATUS_FAKE;
    default:
        return false;
    }
}

bool ARP_TABLE_IsFlushToEum(const ARP_IFNET *ifnet, uint32_t force, ARP_COMP_CB *)
{
    if (!ifnet || force == 1) {
        return true;
    }
    if (ifnet->DistriEnable == 1) {
        return false;
    }
    return ifnet->IfPhyType != ARP_IF_VBDIF || (ifnet->IfStatus & ARP_IF_PROTOCOL_UP);
}

void ARP_TABLE_InvalidTbl(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx)
{
    SetInvalid(ifnet, entry, true, reason, ctx);
}

void ARP_TABLE_ValidTbl(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t reason, ARP_COMP_CB *ctx)
{
    SetInvalid(ifnet, entry, false, reason, ctx);
}

void ARP_TABLE_Static_ValidTbl(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    for (ARP_TBL_ENTRY &entry : ARP_RBT_Each<&ARP_TBL_ENTRY::ifNode>(ifnet->entries.statics)) {
        const uint32_t ipAddr = entry.key.IpAddr;
        if (!ARP_ENTRY_IsBoundStatic(&entry) || ARP_POLICY_IsIfNormalIp(ifnet, ipAddr, ctx)) {
            continue;
        }
        const bool holds = ifnet->IpUnnumber == 1 || ARP_POLICY_CheckIPBelongNet(ifnet, ipAddr, ctx) != 0;
        if (holds || !ARP_IFNET_IsInterworking(ifnet->ceLocal)) {
            SetInvalid(ifnet, &entry, !holds, ARP_TBL_REASON_OTHER, ctx);
        }
    }
}

void ARP_TABLE_DownLoadArpTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableWithoutType(ifnet, &key, ctx);
    if (entry && entry->ifnet == ifnet) {
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_USERS, ifnet, ctx);
    }
}

void ARP_TABLE_ReSyncIfTblByIfStatus(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VBDIF && ifnet->IfPhyType != ARP_IF_VLANIF) {
        return;
    }
    const uint32_t change = ifnet->IfStatus & ARP_IF_PROTOCOL_UP ? ARP_CHANGE_ADD : ARP_CHANGE_DELETE;
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        const bool isOwn = entry->key.ArpType == ARP_TBL_TYPE_IF;
        if (ifnet->IfPhyType == ARP_IF_VBDIF && (isOwn || entry->key.ArpType == ARP_TBL_TYPE_STATIC) &&
            (change == ARP_CHANGE_DELETE || ARP_QINQ_StaticTblCheck(ifnet, entry, ctx))) {
            ARP_ENTRY_Tell(entry, change, ARP_TO_USERS, ifnet, ctx);
        }
        if (isOwn && entry->DelFlag != 1) {
            ARP_ENTRY_Tell(entry, change, ARP_TO_MLAG_PEER, ifnet, ctx);
        }
    });
}

void ARP_TABLE_ProcByEthTagChg(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry->key.ArpType == ARP_TBL_TYPE_BACKUP) {
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_PORT_LINK_CHANGE, ctx);
        } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_PORT_LINK_CHANGE, ctx);
        } else {
            FollowTag(ifnet, entry, vlanId, ctx);
        }
    });
}

void ARP_TABLE_ReAuthArpTableByVCUP(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->AuthFlag != ARP_IF_AUTH_HOSTS) {
        return;
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if ((entry->key.ArpType == ARP_TBL_TYPE_BACKUP || ARP_ENTRY_IsBoundStatic(entry)) &&
            !ARP_IFNET_CheckVCDown(ifnet, entry->PeVid, ctx)) {
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_USERS, ifnet, ctx);
        }
    });
}

void ARP_TABLE_ReAuthIfTblByEnDistribut(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->IfPhyType != ARP_IF_VBDIF) {
        return;
    }
    const uint32_t change = ifnet->DistriEnable == 1 ? ARP_CHANGE_DELETE : ARP_CHANGE_ADD;
    ARP_POLICY_TellVrrp(ifnet, change, ARP_TO_USERS, ctx);
    ARP_TABLE_DealIfTblByVrrpIpAdd(ifnet, change, ctx);
}

void ARP_TABLE_DealIfTblByVrrpIpAdd(ARP_IFNET *ifnet, uint32_t change, ARP_COMP_CB *ctx)
{
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        const bool isOwn = policy.policyType == ARP_POLICY_TYPE_IF && policy.matchType == ARP_POLICY_MATCH_ADDRESS;
        const ARP_TBL_KEY key = {policy.ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_IF, 0};
        if (ARP_TBL_ENTRY *entry = isOwn ? ARP_TABLE_LookupTableByIf(&key, ifnet, ctx) : nullptr) {
            ARP_ENTRY_Tell(entry, change, ARP_TO_USERS, ifnet, ctx);
        } else if (change == ARP_CHANGE_DELETE && policy.policyType == ARP_POLICY_TYPE_VRRP) {
            ARP_TABLE_DownLoadArpTable(ifnet, policy.ipAddr, ctx);  // a configured host may have it
        }
    }
}

bool ARP_TABLE_IsMultiPTbl(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool isFree =
        entry->key.ArpType == ARP_TBL_TYPE_STATIC && !(entry->FixFlag & (ARP_TBL_FIX_INTERFACE | ARP_TBL_FIX_VLAN));
    const uint16_t vlanId =
        ifnet->IfPhyType == ARP_IF_VLANIF && isFree ? MultiportVlan(ifnet, entry->MacAddr, ctx) : uint16_t{0};
    if (vlanId == 0) {
        return false;
    }
    if (entry->IfIndex != 0) {
        ARP_ENTRY_Reset(entry, ARP_TBL_REASON_MULTIPORT, ctx);
    }
    entry->WorkIfIndex = ARP_TBL_SEVERAL_PORTS;
    entry->BridgeID = entry->PeVid = vlanId;
    entry->TblControlFlag |= ARP_TBL_CONTROL_MULTIPORT;
    ARP_TABLE_LinkToIfnet(entry, ifnet, ctx);
    return true;
}

uint32_t ARP_TABLE_UpdateTableAndFlag(ARP_TBL_ENTRY *entry, uint32_t bit, uint32_t newType, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_TBL_DATA data{};
    ARP_TABLE_SetTblDataByOldTbl(&data, entry, ctx);
    if (bit == ARP_TBL_HEARD_BIT && newType == ARP_TBL_TYPE_RD) {
        const ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx);
        if (!bd) {
            return ARP_RESULT_FAIL;
        }
        const ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, entry->key.IpAddr, ctx);
        if (!host) {
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);
            return ARP_RESULT_FAIL;
        }
        ARP_TABLE_SetTblDataByRdHost(&data, bd, host, ctx);
    }
    const ARP_TBL_KEY key = entry->key;
    constexpr uint16_t BOTH = ARP_TBL_CPLX_SUPP_HOST | ARP_TBL_CPLX_HEARD;
    entry->key.CplxType &= static_cast<uint16_t>(~(1u << (bit - 1)));
    ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, newType, ctx);
    ARP_TABLE_CheckClearComplexType(ifnet, &key, ctx);
    if (newType == ARP_TBL_TYPE_RD && (key.CplxType & BOTH) == BOTH) {
        if (ARP_TBL_ENTRY *changed = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx)) {
            ARP_ENTRY_Tell(changed, ARP_CHANGE_ADD, ARP_TO_STANDBY | ARP_TO_USERS, ifnet, ctx);
        }
    }
    return ARP_RESULT_OK;
}

void ARP_TABLE_SetTblDataByOldTbl(ARP_TBL_DATA *data, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *)
{
    data->IfIndex = entry->IfIndex;
    data->BridgeID = entry->BridgeID;
    data->MacAddr = entry->MacAddr;
    data->BridgeType = ARP_LINK_KIND_BD;
    data->FlowId = ARP_NO_FLOW;
}

void ARP_TABLE_NotifyVstmHostNoChange(ARP_TBL_ENTRY *entry, const ARP_IF_POLICY *virtualAddress, ARP_COMP_CB *ctx)
{
    const uint32_t service = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_VSTM, ctx->LrID, 0, ctx);
    if (service == 0) {
        return;
    }
    const uint32_t vrId = entry->key.VrIndex, bdId = entry->BridgeID;
    if (entry->BridgeType != ARP_LINK_KIND_BD) {
        ARP_MNT_BB_AddText(service, ctx, "Host Nochange notify fail by vr[%d], bdId[%d], bdType[%d], ip[%x]", vrId,
                           bdId, entry->BridgeType, entry->key.IpAddr);
        return;
    }
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(entry->IfIndex, ctx);
    if (ifnet && ARP_BD_GetBD(vrId, bdId, ctx)) {
        if (virtualAddress) {
            ARP_TBL_ENTRY image{};
            ARP_TABLE_SetTblByVrrpInfo(&image, ifnet, virtualAddress->ipAddr, virtualAddress->mac);
            ARP_BUFFER_WriteVrrpTbl(&image, ARP_CHANGE_ADD, ARP_TO_USERS, nullptr, ctx);
        } else {
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_USERS, nullptr, ctx);
        }
    }
    ARP_MNT_BB_AddText(service, ctx, "Host Nochange notify  vr[%d], bdId[%d], bdType[%d], ip[%x]", vrId, bdId,
                       entry->BridgeType, entry->key.IpAddr);
}

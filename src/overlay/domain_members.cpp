#include "overlay/domain_members.h"

#include <utility>

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_common.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "management/setting_classes.h"
#include "mlag/arp_bas_dfs_mlag_proc.h"
#include "mlag/link_failover.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/domain_entries.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint16_t MEMBER_LENGTH = 13, BOUND_VLAN_LENGTH = 14;

// ---- records of settings, read once

struct Member : HostReader {
    explicit Member(const uint8_t *record) : HostReader(record, MEMBER_LENGTH) {}

    uint32_t ifIndex = U32(0), vrId = U32(4), bdId = U32(8);
};

struct BoundVlan : HostReader {
    explicit BoundVlan(const uint8_t *record) : HostReader(record, BOUND_VLAN_LENGTH) {}

    uint32_t vrId = U32(0), bdId = U32(4);
    uint16_t vlanId = U16(8);
};

// ---- trees

uint32_t ARP_BD_MEM_KeyCmp(const ARP_BD_MEMBER &member, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(member.ifIndex, ifIndex);
}

uint32_t ARP_BD_BindVlan_KeyCmp(const ARP_BD_VLAN_NODE &vlan, const uint16_t &vlanId)
{
    return ARP_RBT_CompareValue(vlan.vlanId, vlanId);
}

using MemberTree = ARP_RBT<&ARP_BD_MEMBER::node, ARP_BD_MEM_KeyCmp>;
using VlanTree = ARP_RBT<&ARP_BD_VLAN_NODE::node, ARP_BD_BindVlan_KeyCmp>;

// ---- members

/// The interface of a member exists for its bridge domain alone, unless it is a sub-interface.
void ReleaseMemberIf(const ARP_BD_NODE *bd, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet || ifnet->IfVlanID != bd->BdId) {
        return;
    }
    ARP_MLAG_UpdateAllARPToPeerlinkByEVC(ifnet, ctx);
    ifnet->IfVlanID = 0;
    if (ifnet->MainIfIndex == 0) {
        ARP_IFNET_DelIfnet(ifnet, ctx);
    }
}

void Free(ARP_BD_NODE *bd, ARP_BD_MEMBER *member)
{
    MemberTree::Remove(bd->members, *member);
    ARP_Free(member);
}

uint32_t ARP_BD_AddMember(ARP_BD_NODE *bd, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const uint32_t before = bd->members.count;
    if (!ARP_RBT_FindOrNew<MemberTree, &ARP_BD_MEMBER::ifIndex>(bd->members, ifIndex, ARP_MEM_BD, ctx)) {
        ARP_Debug_Event(0, bd->BdId, bd->VrId, "ARP_BD_AddMember failed.", ctx);
        return ARP_RESULT_FAIL;
    }
    if (bd->members.count != before) {
        ARP_Debug_Event(0, bd->BdId, bd->VrId, "ARP_BD_AddMember add new member.", ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_BD_BdMemSubIf(const ARP_BD_NODE *bd, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_IFNET_SetVr(ifnet, bd->VrId, ctx);
    const bool joins = std::exchange(ifnet->IfVlanID, bd->BdId) != bd->BdId;
    if (joins && (ifnet->IfStatus & ARP_IF_LINK_UP)) {  // no news for us when the interface manager tells it
        ARP_IFNET_SaveBdMemIfIndex(&ctx->ifm->memberUp, ifIndex, ctx);
    }
    if (ARP_IFM_SubCondOK(ctx)) {
        const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_IF, .IfIndex = ifIndex};
        ARP_IFM_SubsIf(ARP_IFM_SUBSCRIBE, &key, 1, ctx);
    }
    return 0;
}

/// Those learnt on the member are no more.
void ARP_BDMember_Delete_BdSuppTbl(const ARP_BD_NODE *bd, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_NVO3_ForLocalHostsBehind(ifIndex, *ctx->suppHosts, [=](ARP_BSUPP_NODE &host) {
        if (host.uiBdId == bd->BdId && host.uiVrId == bd->VrId && ARP_BSUPP_BD_TREE::Linked(host)) {
            ARP_TABLE_LinkSuppTbl2WaitList(&host, 1, ctx);
        }
    });
}

// ---- bound VLANs

uint32_t ARP_BD_AddVlanId(ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const uint32_t before = bd->boundVlans.count;
    if (!ARP_RBT_FindOrNew<VlanTree, &ARP_BD_VLAN_NODE::vlanId>(bd->boundVlans, vlanId, ARP_MEM_BD, ctx)) {
        return ARP_RESULT_FAIL;
    }
    if (bd->boundVlans.count != before) {
        ARP_Debug_Event(0, bd->BdId, bd->VrId, "ARP_BD_AddVlanId add new Vlan.", ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_BD_BdVlanSubPV(const ARP_BD_NODE *bd, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {vlanId, bd->VrId};
    ARP_VLAN_NODE *vlan = ARP_VLAN_AddVlanByAttr(&key, ARP_VLAN_BD_BOUND, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    vlan->bdId = bd->BdId;
    return 0;
}

/// Unties a VLAN, with what was learnt in it.
void ReleaseVlan(ARP_BD_NODE *bd, ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {vlan->VlanID, vlan->VrId};
    vlan->bdId = 0;
    ARP_MLAG_UpdateAllARPToPeerlinkByBdVlan(bd, key.vlanId, ctx);
    ARP_TABLE_DelTableByBdBindVlan(bd, key.vlanId, ctx);
    ARP_VLAN_DelVlanByAttr(&key, ARP_VLAN_BD_BOUND, ctx);
}

/// Hands each stored record of a bridge domain to `step`. The fields of the ids count from 1.
template <class Step>
void EachStored(uint32_t classId, uint16_t length, uint8_t vrField, const ARP_BD_NODE *bd, const char *who,
                ARP_COMP_CB *ctx, Step step)
{
    ARP_DB_KEY keys[] = {{.field = vrField, .length = 4}, {.field = static_cast<uint8_t>(vrField + 1), .length = 4}};
    std::memcpy(keys[0].value, &bd->VrId, sizeof bd->VrId);
    std::memcpy(keys[1].value, &bd->BdId, sizeof bd->BdId);
    const ARP_DB_QUERY query = {classId, length, 2, keys};
    uint32_t count = 0;
    uint8_t *records = ARP_COMMON_GetRecFromDB(&query, &count, ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s malloc %s. Vrid = %u, BdID=%u, KeyNum = %d ", who,
                       records ? "success" : "fail", bd->VrId, bd->BdId, query.keyCount);
    for (uint32_t i = 0; i < count; i++) {
        step(records + size_t{i} * length);
    }
    ARP_MEM_Free(records);
}

}  // namespace

bool ARP_BD_IsBdMember(const ARP_BD_NODE *bd, uint32_t ifIndex)
{
    return bd && MemberTree::Find(bd->members, ifIndex);
}

// ---- members and VLANs as a whole

void ARP_BD_GetBdMemDataAndSubIf(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    if (!bd || std::exchange(bd->knowsMembers, true) || ctx->isReplaying) {
        return;
    }
    const uint32_t refused = ctx->memRefused;
    EachStored(ARP_SETTING_DOMAIN_MEMBER, MEMBER_LENGTH, 2, bd, "ARP_BD_GetBdMemDataAndSubIf", ctx,
               [&](const uint8_t *record) {
                   const uint32_t ifIndex = Member(record).ifIndex;
                   ARP_BD_BdMemSubIf(bd, ifIndex, ctx);
                   ARP_BD_AddMember(bd, ifIndex, ctx);
               });
    bd->knowsMembers = ctx->memRefused == refused;
}

void ARP_BD_GetBdBindVlanAndSubPV(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    if (!bd || std::exchange(bd->knowsVlans, true) || ctx->isReplaying) {
        return;
    }
    const uint32_t refused = ctx->memRefused;
    EachStored(ARP_SETTING_DOMAIN_VLAN, BOUND_VLAN_LENGTH, 1, bd, "ARP_BD_GetBdBindVlanAndSubPV", ctx,
               [&](const uint8_t *record) {
                   const uint16_t vlanId = BoundVlan(record).vlanId;
                   ARP_BD_BdVlanSubPV(bd, vlanId, ctx);
                   ARP_BD_AddVlanId(bd, vlanId, ctx);
               });
    bd->knowsVlans = ctx->memRefused == refused;
}

uint32_t ARP_BD_CountMLagPorts(const ARP_BD_NODE &bd, ARP_COMP_CB *ctx)
{
    uint32_t count = 0;
    for (const ARP_BD_MEMBER &member : ARP_RBT_Each<&ARP_BD_MEMBER::node>(bd.members)) {
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(member.ifIndex, ctx);
        const uint32_t port = !ifnet ? 0 : ifnet->MainIfIndex ? ifnet->MainIfIndex : ifnet->IfIndex;
        count += ARP_DFS_GetMlagIdByMlagIfindex(&bd.vr->dfs, port) != 0;
    }
    return count;
}

void ARP_BD_DelAllBDMember(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    if (!bd) {
        return;
    }
    bd->knowsMembers = false;
    while (ARP_BD_MEMBER *member = MemberTree::First(bd->members)) {
        ReleaseMemberIf(bd, ARP_IFNET_GetIfByIfIndex(member->ifIndex, ctx), ctx);
        Free(bd, member);
    }
}

void ARP_BD_DelAllBDVlan(uint32_t vrId, uint32_t bdId, ARP_COMP_CB *ctx)
{
    ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    if (!bd) {
        return;
    }
    bd->knowsVlans = false;
    while (ARP_BD_VLAN_NODE *bound = VlanTree::First(bd->boundVlans)) {
        const ARP_VLAN_KEY key = {bound->vlanId, vrId};
        VlanTree::Remove(bd->boundVlans, *bound);
        ARP_Free(bound);
        ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
        if (vlan && vlan->bdId == bdId) {
            ReleaseVlan(bd, vlan, ctx);
        }
    }
}

// ---- configuration

uint32_t ARP_BD_CFG_Create_BDMember(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Member told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_CFG_Create_BDMember enter.", ctx);
    ARP_BD_NODE *bd = ARP_BD_GetBD(told.vrId, told.bdId, ctx);
    if (!bd) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_CFG_Create_BDMember BD NOT exists!", ctx);
        return 0;
    }
    if (!(bd->BdAttr & ARP_BD_USES_MEMBERS)) {  // they are read when the bridge domain gets a use for them
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_CFG_Create_BDMember bdifindex = 0", ctx);
        return 0;
    }
    if (ARP_BD_AddMember(bd, told.ifIndex, ctx) != 0) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_CFG_Create_BDMember add failed!", ctx);
        bd->knowsMembers = false;
        return ARP_RESULT_FAIL;
    }
    const uint32_t result = ARP_BD_BdMemSubIf(bd, told.ifIndex, ctx);
    bd->knowsMembers &= result == 0;
    return result;
}

uint32_t ARP_BD_CFG_Delete_BDMember(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Member told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_CFG_Delete_BDMember not main board.", ctx);
        return 0;
    }
    ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_CFG_Delete_BDMember enter.", ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    const uint32_t result = ifnet ? 0 : ARP_RESULT_FAIL;
    if (!ifnet) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_CFG_Delete_BDMember ifnet not exist.", ctx);
    }
    ARP_BD_NODE *bd = ARP_BD_GetBD(told.vrId, told.bdId, ctx);
    if (!bd) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_DelMember BD not exist.", ctx);
        return result;
    }
    ReleaseMemberIf(bd, ifnet, ctx);
    ARP_BDMember_Delete_BdSuppTbl(bd, told.ifIndex, ctx);
    if (ARP_BD_MEMBER *member = MemberTree::Find(bd->members, told.ifIndex)) {
        Free(bd, member);
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_DelMember success.", ctx);
    }
    return result;
}

uint32_t ARP_SH_CFG_Create_BdbindVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const BoundVlan told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_SH_CFG_Create_BdbindVlan enter.", ctx);
    ARP_BD_NODE *bd = ARP_BD_GetBD(told.vrId, told.bdId, ctx);
    if (!bd) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_SH_CFG_Create_BdbindVlan BD NOT exists!", ctx);
        return 0;
    }
    if (!(bd->BdAttr & ARP_BD_ENABLED)) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_SH_CFG_Create_BdbindVlan BD not active!", ctx);
        return 0;
    }
    if (ARP_BD_AddVlanId(bd, told.vlanId, ctx) != 0) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_SH_CFG_Create_BdbindVlan add failed!", ctx);
        bd->knowsVlans = false;
        return ARP_RESULT_FAIL;
    }
    if (ARP_BD_BdVlanSubPV(bd, told.vlanId, ctx) != 0) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_SH_CFG_Create_BdbindVlan vlan block creat failed!", ctx);
        bd->knowsVlans = false;
        return ARP_RESULT_FAIL;
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_BdbindVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const BoundVlan told(record);
    const ARP_VLAN_KEY key = {told.vlanId, told.vrId};
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_SH_CFG_Delete_BdbindVlan enter.", ctx);
    ARP_BD_NODE *bd = ARP_BD_GetBD(told.vrId, told.bdId, ctx);
    if (!bd) {
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_SH_CFG_Delete_BdbindVlan BD NOT exists!", ctx);
        return 0;
    }
    if (ARP_BD_VLAN_NODE *bound = VlanTree::Find(bd->boundVlans, key.vlanId)) {
        VlanTree::Remove(bd->boundVlans, *bound);
        ARP_Free(bound);
        ARP_Debug_Event(0, told.bdId, told.vrId, "ARP_BD_DelVlanId success.", ctx);
    }
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan) {
        return ARP_RESULT_FAIL;
    }
    if (vlan->bdId == told.bdId) {
        ReleaseVlan(bd, vlan, ctx);
    }
    return 0;
}

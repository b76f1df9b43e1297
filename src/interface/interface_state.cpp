/*
 * Keeps what an interface picks up at run time in blocks hung on ARP_IFNET and allocated at first
 * need: the bitmap of circuits that are down, the backup block, the data of the VPN ends. A null
 * pointer is therefore a normal state, and the circuit check reads it as nothing being down. The
 * other functions carry a change of an interface over to its entries or sub-interfaces, or test a
 * packet's member port.
 */
#include "interface/interface_state.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/domain_members.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table_delete.h"

uint32_t ARP_IFNET_VCStateDown(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    // A VLAN beyond the bitmap is ignored and still reported as success; only missing memory makes
    // this fail.
    if (vlanId / 8 >= sizeof(ARP_IF_VC_BITMAP)) {
        return 0;
    }
    if (!ifnet->vcDown) {
        ifnet->vcDown = ARP_New<ARP_IF_VC_BITMAP>(ARP_MEM_IFNET, ctx);
        if (!ifnet->vcDown) {
            return ARP_RESULT_FAIL;
        }
    }
    // Each VLAN has one bit: VLAN 10 is bit 2 of byte 1.
    ifnet->vcDown->bit[vlanId / 8] |= static_cast<uint8_t>(1 << (vlanId % 8));
    return 0;
}

uint32_t ARP_IFNET_VCStateUp(ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *)
{
    // Without a bitmap no circuit is down, so none is allocated just to clear a bit.
    if (ifnet->vcDown && vlanId / 8 < sizeof(ARP_IF_VC_BITMAP)) {
        ifnet->vcDown->bit[vlanId / 8] &= static_cast<uint8_t>(~(1 << (vlanId % 8)));
    }
    return 0;
}

bool ARP_IFNET_CheckVCDown(const ARP_IFNET *ifnet, uint16_t vlanId, ARP_COMP_CB *)
{
    return ifnet->vcDown && vlanId / 8 < sizeof(ARP_IF_VC_BITMAP) &&
           ((ifnet->vcDown->bit[vlanId / 8] >> (vlanId % 8)) & 1);
}

void ARP_IFNET_CreateRbpCb(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet->rbpCb) {
        ifnet->rbpCb = ARP_New<ARP_IF_RBP_CB>(ARP_MEM_IFNET, ctx);
        if (!ifnet->rbpCb) {
            return;
        }
    }
    ARP_IF_RBP_CB &backup = *ifnet->rbpCb;
    // An existing block is reset only in part: its flags, alarm, begin and end counts and times
    // stay as they were.
    backup.sendState = backup.receiveState = ARP_SMOOTH_IDLE;
    backup.itemVersion = 1;
    backup.sequence = backup.receivedNum = backup.mismatches = 0;
}

void ARP_IFNET_SetAuthFlag(uint32_t ifIndex, uint32_t flag, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    // An unknown interface is created only to hold a flag that is set; clearing the flag there
    // needs no work.
    if (!ifnet && flag != 0) {
        ifnet = ARP_IFNET_CreateIfnet(&ifIndex, ctx);
        if (ifnet) {
            ifnet->IfExtFlag |= ARP_IF_EXT_AUTHENTICATION;
        }
    }
    if (ifnet) {
        ifnet->AuthFlag = static_cast<uint8_t>(flag);
    }
}

uint32_t ARP_IFNET_DelIfTable(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_IF, 0};
    if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIfNew(&key, ifnet)) {
        ARP_TABLE_DelArpTable(entry, ctx);
    }
    return 0;
}

void ARP_IFNET_SetIfBridgeId(ARP_IFNET *ifnet, uint32_t bridgeId, ARP_COMP_CB *)
{
    ifnet->IfVlanID = bridgeId;
    for (ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
        // Entries of other types keep the bridge they were stored with.
        if (entry.key.ArpType == ARP_TBL_TYPE_IF) {
            entry.BridgeID = bridgeId;
            entry.BridgeType = ifnet->IfPhyType == ARP_IF_VBDIF ? ARP_LINK_KIND_BD : 0;
        }
    }
}

uint32_t ARP_IFNET_BDMemStateChk(const ARP_IFNET *ifnet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    const ARP_BD_NODE *bd =
        ifnet->IfPhyType == ARP_IF_VBDIF ? ARP_BD_GetBD(ifnet->VrIndex, ifnet->IfVlanID, ctx) : nullptr;
    const ARP_IFNET *member = bd ? ARP_IFNET_GetIfByIfIndex(link->uiWorkIfIndex, ctx) : nullptr;
    // An unknown bridge domain, an unknown port or a port outside the domain passes; only a member
    // found without link fails.
    if (!member || (member->IfStatus & ARP_IF_LINK_UP) || !ARP_BD_IsBdMember(bd, member->IfIndex)) {
        return 0;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "BD member phy state down. vbdif = %u, BD member if = %u.", ifnet->IfIndex,
                       member->IfIndex);
    return ARP_RESULT_FAIL;
}

void ARP_IFNET_DelSubIfInfoByMainIf(uint32_t mainIfIndex, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET *sub = ARP_IFNET_FirstSub(mainIfIndex, ctx); sub; sub = ARP_IFNET_NextSub(sub, ctx)) {
        ARP_MISS_Amer_DelAmerNodeByIf(sub, ctx);
    }
}

ARP_IF_CE_LOCAL *ARP_IFNET_GetOrCreateCeLocal(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet->ceLocal) {
        // After a failed allocation the pointer stays null, so the next call tries again.
        ifnet->ceLocal = ARP_New<ARP_IF_CE_LOCAL>(ARP_MEM_MAIN, ctx);
    }
    return ifnet->ceLocal;
}

void ARP_IFNET_DeleteCeLocal(ARP_IFNET *ifnet, ARP_COMP_CB *)
{
    ARP_Free(ifnet->ceLocal);
}

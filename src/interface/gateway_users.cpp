#include "interface/gateway_users.h"

#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/drop_codes.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/arp_bas_vlink.h"
#include "interface/interface_state.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "protocol/sightings.h"
#include "security/arp_bas_inspect.h"
#include "security/gateway_policy.h"
#include "table/arp_bas_policy.h"
#include "table/walk.h"

namespace {

constexpr uint32_t MAX_NODES = 0x20000;
constexpr uint16_t LAST_REQUEST_OF_SECOND = 500;
constexpr uint8_t MAX_REQUESTS = 3;
constexpr uint32_t START_WITHIN = 5;  // seconds
constexpr uint32_t MAY_DETECT = 2;
constexpr uint16_t REQUEST = 1, REPLY = 2;

struct ARP_VIPDETCT_NODE {
    DUX_RBT_NODE node;
    uint32_t ipAddr;
    uint8_t requests;
    uintptr_t timer;
};

uint32_t CompareAddress(const ARP_VIPDETCT_NODE &node, const uint32_t &ipAddr)
{
    return ARP_RBT_CompareValue(node.ipAddr, ipAddr);
}

using NodeTree = ARP_RBT<&ARP_VIPDETCT_NODE::node, CompareAddress>;

bool IsFlowEntry(const ARP_TBL_ENTRY &entry)
{
    return entry.key.ArpType == ARP_TBL_TYPE_CTL || entry.key.ArpType == ARP_TBL_TYPE_RD;
}

ARP_TBL_ENTRY *FindEntry(const ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {.IpAddr = ipAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex};
    return ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
}

void DeleteNode(ARP_VIPDETCT_BLOCK *block, ARP_VIPDETCT_NODE *node, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&node->timer, ctx);
    NodeTree::Remove(block->nodes, *node);
    ARP_Free(node);
}

void DeleteNodeOf(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    if (ARP_VIPDETCT_NODE *node = ifnet->vipDetect ? NodeTree::Find(ifnet->vipDetect->nodes, ipAddr) : nullptr) {
        DeleteNode(ifnet->vipDetect, node, ctx);
    }
}

ARP_VIPDETCT_NODE *FindOrMakeNode(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    DUX_RBT_TREE &nodes = ifnet->vipDetect->nodes;
    ARP_VIPDETCT_NODE *node = NodeTree::Find(nodes, ipAddr);
    if (!node && nodes.count < MAX_NODES) {
        node = ARP_New<ARP_VIPDETCT_NODE>(ARP_MEM_MAIN, ctx);
        if (node) {
            node->ipAddr = ipAddr;
            NodeTree::Add(nodes, *node, ipAddr);
        }
    }
    return node;
}

uint32_t SendRequest(ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    ARP_IF_POLICY source{};
    if (ARP_IFNET_IsInterworking(ifnet->ceLocal) || ifnet->vips.count == 0 ||
        ARP_POLICY_GetSrcVrrpIpByDstIp(ifnet, ipAddr, &source, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    const ARP_PKT_HDR packet = {.usHardType = 1,
                                .usProtoType = 0x0800,
                                .ucHardLen = 6,
                                .ucProtoLen = 4,
                                .usOpCode = REQUEST,
                                .aucSrcMac = source.mac,
                                .uiSrcIp = source.ipAddr,
                                .uiDstIp = ipAddr};
    ARP_LINK_INFO link{.uiIfIndex = ifnet->IfIndex, .uiVrId = ifnet->VrIndex, .uiFlowId = ARP_NO_FLOW};
    if (source.mac.IsZero()) {
        ARP_Debug_Out(ARP_DROP_NO_OWN_MAC, &packet, &link, ARP_IFNET_GetPktStat(ifnet, ctx), ctx);
        return ARP_RESULT_FAIL;
    }
    if (ifnet->IfPhyType == ARP_IF_VLANIF && ARP_EAI_CheckSndPktFromVlanif(ifnet, &packet, &link, ctx) != 0) {
        return 0;
    }
    return ARP_SH_TRANS_PUB_SendArpPacket(&packet, &link, ctx);
}

/// Probes once more, unless there were enough probes in this second.
void Ask(ARP_IFNET *ifnet, ARP_VIPDETCT_NODE *node, ARP_COMP_CB *ctx)
{
    if (ctx->dispatch->vipDetectNum <= LAST_REQUEST_OF_SECOND) {
        ctx->dispatch->vipDetectNum++;
        node->requests += SendRequest(ifnet, node->ipAddr, ctx) != ARP_SEND_NO_WAY;
    }
}

/// Hosts that were snooped with the MAC of a silent one go too.
void ForgetSnooped(uint16_t vlanId, uint32_t vrId, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key = {vlanId, vrId};
    if (ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx)) {
        const ARP_MAC_UPD_INFO moved = {.mac = mac, .VlanOrBdId = vlanId, .VrIndex = vrId};
        ARP_PROTOCOL_ProcUpdateArpSnpMsg(vlan, &moved, ctx);
    }
}

void ProcTimeout(uintptr_t argument1, uintptr_t argument2, ARP_COMP_CB *ctx)
{
    auto *node = reinterpret_cast<ARP_VIPDETCT_NODE *>(argument1);
    auto *ifnet = reinterpret_cast<ARP_IFNET *>(argument2);
    ARP_TBL_ENTRY *entry = FindEntry(ifnet, node->ipAddr, ctx);
    if (!entry) {
        DeleteNode(ifnet->vipDetect, node, ctx);
        return;
    }
    if (IsFlowEntry(*entry)) {
        return;
    }
    if (node->requests < MAX_REQUESTS) {
        Ask(ifnet, node, ctx);
        return;
    }
    DeleteNode(ifnet->vipDetect, node, ctx);
    const uint16_t vlanId = entry->PeVid;
    const uint32_t vrId = entry->key.VrIndex;
    const ARP_MAC mac = entry->MacAddr;
    ARP_VLINK_VIPDETCT_DelSuccAndWriteBuf(entry, ctx);
    ForgetSnooped(vlanId, vrId, mac, ctx);
}

void StartTimer(ARP_IFNET *ifnet, ARP_VIPDETCT_NODE *node, uint32_t seconds, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(seconds, ProcTimeout, reinterpret_cast<uintptr_t>(node), reinterpret_cast<uintptr_t>(ifnet),
                           ARP_TIMER_PERIODIC, &node->timer, ctx);
}

bool CanBeAsked(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    return ifnet->vipDetect && !ARP_IFNET_IsInterworking(ifnet->ceLocal) && ifnet->vips.count != 0 &&
           entry->key.ArpType != ARP_TBL_TYPE_BACKUP && entry->ArpStatusFlag != ARP_TBL_STATUS_FAKE &&
           !IsFlowEntry(*entry) && ARP_SEC_PROTOCOL_AutoDetectChk(ifnet, entry->key.IpAddr, ctx) == MAY_DETECT;
}

}  // namespace

uint32_t ARP_VLINK_VIPDETCT_Init(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet->vipDetect) {
        ifnet->vipDetect = ARP_New<ARP_VIPDETCT_BLOCK>(ARP_MEM_MAIN, ctx);
    }
    return ifnet->vipDetect ? 0 : ARP_RESULT_FAIL;
}

void ARP_VLINK_VIPDETCT_Stop(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    while (ARP_VIPDETCT_NODE *node = ifnet->vipDetect ? NodeTree::First(ifnet->vipDetect->nodes) : nullptr) {
        DeleteNode(ifnet->vipDetect, node, ctx);
    }
}

void ARP_VLINK_VIPDETCT_DelInit(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet->vipDetect) {
        return;
    }
    ARP_VLINK_VIPDETCT_Stop(ifnet, ctx);
    ARP_Free(ifnet->vipDetect);
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->TblControlFlag & ARP_TBL_CONTROL_DETECTED) {
            entry->TblControlFlag &= static_cast<uint8_t>(~ARP_TBL_CONTROL_DETECTED);
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY, ifnet, ctx);
        }
    });
}

void ARP_VLINK_VIPDETCT_Add(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, uint32_t immediately, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC && (entry->FixFlag & ARP_TBL_FIX_INTERFACE)) {
        ARP_VLINK_VIPDETCT_SetSuccAndWriteBuf(ifnet, entry, ctx);
        return;
    }
    ARP_VIPDETCT_NODE *node = CanBeAsked(ifnet, entry, ctx) ? FindOrMakeNode(ifnet, entry->key.IpAddr, ctx) : nullptr;
    if (!node) {
        return;
    }
    if (node->timer != 0) {
        node->requests = 0;
    } else if (immediately) {
        StartTimer(ifnet, node, 1, ctx);
        Ask(ifnet, node, ctx);
    } else {
        StartTimer(ifnet, node, ARP_IFNET_RAND(START_WITHIN, ctx) + 1, ctx);
    }
}

void ARP_VLINK_VIPDETCT_ProcPortDetctEn(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { ARP_VLINK_VIPDETCT_Add(ifnet, entry, 0, ctx); });
}

void ARP_VLINK_VIPDETCT_ProcTblDel(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    DeleteNodeOf(ifnet, entry->key.IpAddr, ctx);
}

void ARP_VLINK_VIPDETCT_RecvPkt(ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    ARP_TBL_ENTRY *entry = FindEntry(ifnet, packet->uiSrcIp, ctx);
    if (!entry || IsFlowEntry(*entry)) {
        return;
    }
    if (ARP_PKT_IsGratuitous(packet)) {
        ARP_VLINK_VIPDETCT_Add(ifnet, entry, 1, ctx);
    } else if (packet->usOpCode == REPLY && ARP_PKT_PUB_CheckVMacWithIf(ifnet, packet->aucDstMac, ctx)) {
        ARP_VLINK_VIPDETCT_SetSuccAndWriteBuf(ifnet, entry, ctx);
        DeleteNodeOf(ifnet, packet->uiSrcIp, ctx);
    }
}

void ARP_VLINK_VIPDETCT_SetSuccAndWriteBuf(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (ifnet->AuthFlag == ARP_IF_AUTH_VLINK) {
        entry->TblControlFlag |= ARP_TBL_CONTROL_DETECTED;
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY | ARP_TO_USERS, ifnet, ctx);
    }
}

void ARP_VLINK_VIPDETCT_DelSuccAndWriteBuf(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->TblControlFlag & ARP_TBL_CONTROL_DETECTED) {
        entry->TblControlFlag &= static_cast<uint8_t>(~ARP_TBL_CONTROL_DETECTED);
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY, nullptr, ctx);
        ARP_ENTRY_Tell(entry, ARP_CHANGE_DELETE, ARP_TO_USERS, nullptr, ctx);
    }
}

#include "overlay/still_local_hosts.h"

#include <algorithm>

#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/memory.h"
#include "frame/tree.h"
#include "interface/arp_bas_ifnet.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vstm_msg.h"
#include "protocol/arp_cor_proxy.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"
#include "table/entry_data.h"

namespace {

constexpr uint8_t PENDING = 1, SENT = 2;

uint32_t ARP_VSTM_RB_HostNoChange_KeyCmp(const ARP_VSTM_HOSTNOCHG_NODE &node, const ARP_VSTM_HOST_KEY &key)
{
    return ARP_RBT_CompareValue(node.key, key);
}

using HostTree = ARP_RBT<&ARP_VSTM_HOSTNOCHG_NODE::node, ARP_VSTM_RB_HostNoChange_KeyCmp>;
using Hosts = ARP_RBT_Each<&ARP_VSTM_HOSTNOCHG_NODE::node>;

// ---- addresses that the device itself has an entry for

/// The first time the service learns nothing: the change that made the entry may still be on its way to it.
bool MustWait(ARP_VSTM_HOSTNOCHG_NODE &node)
{
    return ++node.sceneCount < 2;
}

/// False while the host has to wait. Later its entry is told once more, to everybody.
bool ARP_VSTM_ProcL3SenceConflictArpTbl(ARP_VSTM_HOSTNOCHG_NODE &node, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {node.key.ipAddr, node.key.vrId, node.key.vrfIndex, ARP_TBL_TYPE_STATIC, 0};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupStaticTable(&key, ctx);
    if (!entry && ifnet) {
        entry = ARP_TABLE_LookupDyRdTbl(ifnet, &key, ctx);
    }
    if (!entry || (entry->DelFlag == 1 && entry->waitLink.Linked())) {
        return true;
    }
    if (MustWait(node)) {
        return false;
    }
    entry->FlushFilterFlag = 0;
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_USERS, nullptr, ctx);
    return true;
}

/// The same for a virtual address that this device holds.
bool ARP_VSTM_ProcL3SenceConflictVrrp(ARP_VSTM_HOSTNOCHG_NODE &node, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet || ifnet->DistriEnable == 1) {
        return true;
    }
    for (ARP_IF_POLICY &address : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        if (address.policyType != ARP_POLICY_TYPE_VRRP || address.ipAddr != node.key.ipAddr ||
            !ARP_PROXY_PUB_IsLbrgMasterVrrp(ifnet, address.vrrpId, ctx)) {
            continue;
        }
        if (MustWait(node)) {
            return false;
        }
        address.FlushFilterFlag = 0;
        ARP_TBL_ENTRY image{};
        ARP_TABLE_SetTblByVrrpInfo(&image, ifnet, address.ipAddr, address.mac);
        ARP_BUFFER_WriteVrrpTbl(&image, ARP_CHANGE_ADD, ARP_TO_USERS, ifnet, ctx);
        return true;
    }
    return true;
}

bool ARP_VSTM_ProcL3SenceConflict(ARP_VSTM_HOSTNOCHG_NODE &node, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(node.ifIndex, ctx);
    return ARP_VSTM_ProcL3SenceConflictArpTbl(node, ifnet, ctx) && ARP_VSTM_ProcL3SenceConflictVrrp(node, ifnet, ctx);
}

// ---- telling

void ARP_VSTM_FlushSendHostNoChangeTree(ARP_COMP_CB *ctx)
{
    constexpr uint32_t ITEM = 20, MOST_ITEMS = 500;
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    if (service == 0) {
        return;
    }
    const DUX_RBT_TREE &hosts = ctx->vstm->hostNoChangeNodes;
    ARP_VSTM_ItemMessages messages({.type = ARP_VSTM_MSG_NOTIFY}, ITEM, std::min(hosts.count, MOST_ITEMS), ctx);
    for (ARP_VSTM_HOSTNOCHG_NODE &node : Hosts(hosts)) {
        if (node.sendflag == SENT || !ARP_VSTM_ProcL3SenceConflict(node, ctx)) {
            continue;
        }
        WireWriter *item = messages.Add();
        if (!item) {
            return;
        }
        const auto &[vrId, vni, ipAddr, vrfIndex] = node.key;
        item->U16(ARP_VSTM_TLV_HOST_NO_CHANGE).U16(ITEM - 4).U32(vrId).U32(vni).U32(ipAddr).U32(vrfIndex);
        ARP_MNT_BB_AddText(service, ctx, "ARP_VSTM_FlushSendHostNoChangeTree vr[%d] vni[%d] ip[%x] vrf[%d]", vrId, vni,
                           ipAddr, vrfIndex);
        node.sendflag = SENT;
    }
    messages.Finish();
}

void ARP_VSTM_ProcHostNoChangeTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->vstm->hostNoChangeTimer = 0;
    if (ARP_VSTM_GetPid(ctx) == 0 || ctx->vstm->hostNoChangeNodes.count == 0) {
        return;
    }
    ARP_VSTM_StartTimer(&ctx->vstm->hostNoChangeTimer, ARP_VSTM_RETRY_SECONDS, ARP_VSTM_ProcHostNoChangeTimeout, 0,
                        ctx);
    for (ARP_VSTM_HOSTNOCHG_NODE &node : Hosts(ctx->vstm->hostNoChangeNodes)) {
        node.sendflag = PENDING;
    }
    ARP_VSTM_FlushSendHostNoChangeTree(ctx);
}

void ARP_VSTM_DelHostNoChangeNode(uint16_t itemType, WireReader item, ARP_COMP_CB *ctx)
{
    if (itemType != ARP_VSTM_TLV_HOST_NO_CHANGE) {
        ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive VSTM host nochange Ack but Tlv type is err.type[%d]",
                           itemType);
        return;
    }
    const ARP_VSTM_HOST_KEY key = {item.U32(0), item.U32(4), item.U32(8), item.U32(12)};
    ARP_VSTM_HOSTNOCHG_NODE *node = item ? HostTree::Find(ctx->vstm->hostNoChangeNodes, key) : nullptr;
    if (!node) {
        return;
    }
    if (node->sendflag != SENT) {
        ARP_MNT_BB_AddText(
            ctx->senderCid, ctx,
            "ARP receive VSTM host nochange Ack but sendflag is not send.vr[%u] vni[%u] ip[0x%x] vrf[%u]", key.vrId,
            key.vni, key.ipAddr, key.vrfIndex);
        return;
    }
    HostTree::Remove(ctx->vstm->hostNoChangeNodes, *node);
    ARP_Free(node);
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive VSTM host nochange Ack process ok");
}

}  // namespace

uint32_t ARP_VSTM_HostNoChangeNotifyVstm(const ARP_VSTM_HOST_KEY *key, uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (!key) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t service = ARP_VSTM_GetPid(ctx);
    if (service == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "%s", "");
        return ARP_RESULT_OK;
    }
    bool isNew = false;
    ARP_VSTM_HOSTNOCHG_NODE *node = HostTree::FindOrAdd(ctx->vstm->hostNoChangeNodes, *key, [&] {
        isNew = true;
        auto *created = ARP_New<ARP_VSTM_HOSTNOCHG_NODE>(ARP_MEM_MAIN, ctx);
        if (created) {
            created->key = *key;
            created->ifIndex = ifIndex;
        }
        return created;
    });
    if (node) {
        node->sendflag = PENDING;
        ARP_MNT_BB_AddText(service, ctx, "Host Nochange %s vr[%d], vni[%d], vrfId[%d], ip[%x]",
                           isNew ? "add" : "update", key->vrId, key->vni, key->vrfIndex, key->ipAddr);
    }
    ARP_VSTM_StartTimer(&ctx->vstm->hostNoChangeTimer, ARP_VSTM_RETRY_SECONDS, ARP_VSTM_ProcHostNoChangeTimeout, 0,
                        ctx);
    return ARP_RESULT_OK;
}

void ARP_VSTM_ProcHostNoChangeAck(WireReader block, ARP_COMP_CB *ctx)
{
    if (ARP_VSTM_GetPid(ctx) == 0) {
        return;
    }
    const ARP_VSTM_MSG_HEAD head = ARP_VSTM_ReadHead(block);
    ARP_MNT_BB_AddText(ctx->senderCid, ctx, "ARP receive host no change (%d) ACK type.", head.type);
    if (!(head.flag & ARP_MSG_FLAG_ACK)) {
        ARP_VSTM_Drop(ctx, "ARP receive host no change (%d) ACK flag.", head.type);
        return;
    }
    for (WireItems items(block.From(ARP_VSTM_MSG_HEAD::SIZE)); items.Next();) {
        ARP_VSTM_DelHostNoChangeNode(items.type, items.value, ctx);
    }
}

void ARP_VSTM_DelAllHostNoChangeNode(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<HostTree>(ctx->vstm->hostNoChangeNodes);
}

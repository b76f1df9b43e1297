#include "backup/arp_bas_rbpbuffer.h"

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbpadp.h"
#include "backup/arp_cor_ha.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "table/arp_bas_table.h"

namespace {

uint32_t ARP_RBPBUFFER_RB_KeyCmp(const ARP_RBP_BUFFER_NODE &node, const ARP_RBP_BUFFER_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.key.ifIndex, key.ifIndex),
                         ARP_RBT_CompareValue(node.key.ipAddr, key.ipAddr));
}

using Changes = ARP_RBT<&ARP_RBP_BUFFER_NODE::node, ARP_RBPBUFFER_RB_KeyCmp>;
using ChangesOf = ARP_LIST_Each<&ARP_RBP_BUFFER_NODE::link>;
using Interfaces = ARP_LIST_Each<&ARP_IFNET::rbpLink>;

/// An entry that the device found out itself.
bool IsOwn(const ARP_TBL_ENTRY *entry)
{
    const uint8_t type = entry->key.ArpType;
    return !ARP_ENTRY_IsIncomplete(entry) && type != ARP_TBL_TYPE_STATIC && type != ARP_TBL_TYPE_BACKUP &&
           type != ARP_TBL_TYPE_IF;
}

/// The backup peer gave this host up, and it is being probed here. Told back, it would go to and fro between the two.
bool IsDoubtful(const ARP_TBL_ENTRY &entry, const ARP_IFNET &ifnet)
{
    return ifnet.backupState == ARP_RBP_EQUAL && entry.reason == ARP_TBL_REASON_REMOTE &&
           entry.ExpireTime <= ARP_TIMER_PUB_GetCurSecond();
}

bool ARP_RBPBUFFER_IsNeedSend(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, uint32_t operation)
{
    if (!ARP_RBP_Sends(ifnet->backupState) || !ARP_RBPADP_IsRBCondValid(ifnet->rbp) || !IsOwn(entry)) {
        return false;
    }
    if (ifnet->backupState == ARP_RBP_BACKUP) {
        return true;
    }
    const bool isPeers = entry->TableSubType & ARP_TBL_SUB_BACKUP_PENDING;
    return !isPeers && (!ifnet->rbpRequestPending || operation == ARP_CHANGE_DELETE);
}

void ARP_RBPADP_ClearIfBackupFlag(ARP_IFNET *ifnet)
{
    if (ifnet->rbpCb) {
        ifnet->rbpCb->smoothFlags = 0;
        ifnet->rbpCb->sendState = ARP_SMOOTH_IDLE;
    }
}

/// Drops the changes of an interface, but for deletions where both devices are equal.
void ARP_RBPADP_ClearBufferSpecProcByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const bool keepsDeletions = ifnet->backupState == ARP_RBP_EQUAL;
    for (ARP_RBP_BUFFER_NODE &node : ChangesOf(ifnet->rbpBuffer)) {
        if (node.operation != ARP_RBP_DELETE || !keepsDeletions) {
            ARP_RBPBUFFER_DelNode(&node, ctx);
        }
    }
}

/// True for versions that tell the backup peer when a full transfer begins and ends.
bool HasMarks(uint8_t version)
{
    return version == ARP_RBP_V2 || version == ARP_RBP_VERQ || version == ARP_RBP_VERQ_COUNTED;
}

}  // namespace

uint32_t ARP_RBPBUFFER_WriteTbl(ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (!ifnet || !ifnet->rbp) {
        return ARP_RESULT_OK;  // most interfaces: nobody else backs them up
    }
    if (!ARP_HA_IsPrimaryState(ctx) || !ARP_RBPBUFFER_IsNeedSend(ifnet, entry, operation)) {
        return ARP_RESULT_OK;
    }
    const ARP_RBP_BUFFER_KEY key = {entry->IfIndex, entry->key.IpAddr};
    ARP_RBP_BUFFER_NODE *node =
        ARP_RBT_FindOrNew<Changes, &ARP_RBP_BUFFER_NODE::key>(ctx->rbp->changes, key, ARP_MEM_CACHE, ctx);
    if (!node) {
        ARP_RBPADP_SetIfSmoothFlag(ifnet, ctx);  // what can't be noted now comes with all others
        return ARP_RESULT_FAIL;
    }
    if (node->list) {
        ARP_LIST_Remove(*node->list, node->link);
    }
    node->peVid = entry->PeVid;
    node->ceVid = entry->CeVid;
    node->mac = entry->MacAddr;
    node->operation = operation == ARP_CHANGE_DELETE ? ARP_RBP_DELETE : ARP_RBP_UPDATE;
    node->list = &ifnet->rbpBuffer;
    ARP_LIST_Add(ifnet->rbpBuffer, node->link);
    return ARP_RESULT_OK;
}

void ARP_RBPBUFFER_DelNode(ARP_RBP_BUFFER_NODE *node, ARP_COMP_CB *ctx)
{
    Changes::Remove(ctx->rbp->changes, *node);
    ARP_LIST_Free<&ARP_RBP_BUFFER_NODE::link>(*node->list, *node);
}

void ARP_RBPADP_SetIfSmoothFlag(ARP_IFNET *ifnet, ARP_COMP_CB *)
{
    ifnet->rbpRequestPending = 0;
    if (ARP_IF_RBP_CB *backup = ifnet->rbpCb) {
        backup->smoothFlags = ARP_SMOOTH_BEGIN_PENDING | ARP_SMOOTH_END_PENDING;
        backup->sendState = ARP_SMOOTH_RUNNING;
        backup->sequence = 0;
    }
}

void ARP_RBPADP_SetSmoothFlagByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    if (profile->BackupId == 0 || !ARP_RBP_Sends(profile->BackupState)) {
        return;
    }
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        ARP_RBPADP_SetIfSmoothFlag(&ifnet, ctx);
    }
}

void ARP_RBP_SmoothByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_RBPADP_ClearBufferSpecProcByIf(ifnet, ctx);
    ARP_RBPADP_SetIfSmoothFlag(ifnet, ctx);
}

void ARP_RBP_SmoothByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    if (!ARP_RBP_Sends(profile->BackupState)) {
        return;
    }
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        ARP_RBP_SmoothByIf(&ifnet, ctx);
    }
}

uint32_t ARP_RBPADP_AddBuff(const ARP_RBP_CB *profile, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ifnet->rbpCb || !(ifnet->rbpCb->smoothFlags & ARP_SMOOTH_BEGIN_PENDING)) {
        return ARP_RESULT_OK;
    }
    for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(ifnet->entries)) {
        if (IsDoubtful(entry, *ifnet)) {
            continue;
        }
        if (ARP_RBPBUFFER_WriteTbl(ifnet, &entry, ARP_CHANGE_ADD, ctx) != 0) {
            return ARP_RESULT_FAIL;
        }
    }
    const bool isUnknownToPeer = ifnet->IfPhyType == ARP_IF_SUB && ifnet->MinPeVid == 0 && ifnet->MinCeVid == 0;
    if (!HasMarks(profile->Version) || isUnknownToPeer) {
        ARP_RBPADP_ClearIfBackupFlag(ifnet);
    }
    return ARP_RESULT_OK;
}

void ARP_RBPADP_ClearBufferByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    for (ARP_RBP_BUFFER_NODE &node : ChangesOf(ifnet->rbpBuffer)) {
        ARP_RBPBUFFER_DelNode(&node, ctx);
    }
}

void ARP_RBPADP_ClearBufferByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        ARP_RBPADP_ClearBufferByIf(&ifnet, ctx);
        ARP_RBPADP_ClearIfBackupFlag(&ifnet);
    }
}

void ARP_RBPADP_ClearAllBuffer(ARP_COMP_CB *ctx)
{
    for (ARP_RBP_CB &profile : ARP_RBT_Each<&ARP_RBP_CB::node>(ctx->rbp->profiles)) {
        ARP_RBPADP_ClearBufferByRbp(&profile, ctx);
    }
}

/*
 * Clears entries in bulk by VR, VRF, interface or flow, and renews the lives of those that stay.
 * Learnt entries are deleted or queued, backup entries go and are asked for again from the peer in
 * the VR-wide resets, and unbound static ones stay configured but lose what was found of their
 * host. The renewing functions lean on lifetime: they read the interface's times once and apply
 * them in a walk. Where a request to the peer is needed, it is made before the entries go.
 */
#include "table/reset.h"

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_bas_rbpbuffer.h"
#include "backup/remote_requests.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "interface/gateway_users.h"
#include "interface/interface_state.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_constant_send.h"
#include "statistics/arp_bas_usertrace.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

// Matches whatever VRF or flow an entry has.
constexpr uint32_t EVERY = 0xFFFFFFFF;
constexpr uint32_t LAST_QUESTION = 5;  // seconds

/// Overlay entries whose host went while the board was no primary one: they go, or are probed a last time.
void RenewOverlayEntry(const ARP_IFNET &ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const ARP_BD_NODE *bd = ARP_BD_GetBD(ifnet.VrIndex, ifnet.IfVlanID, ctx);
    if (!bd) {
        return;
    }
    const ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, entry->key.IpAddr, ctx);
    if (entry->key.ArpType == ARP_TBL_TYPE_CTL) {
        // A controller entry goes only if controller entries are off for the interface and no
        // other kind of host is known at the address. A host learnt in another way keeps it.
        if (ifnet.CtlTblEn == 0 && (!host || host->ArpType == ARP_HOST_CONTROL)) {
            ARP_ENTRY_Queue(entry, ctx);
        }
    } else if (!host) {
        // A missing host record is no proof of silence, so the host is asked once more and has 5
        // seconds to answer.
        ARP_ENTRY_ProbeSoon(entry, LAST_QUESTION, ARP_TBL_TIMEOUT_HOST_GONE, ctx);
    }
}

bool IsOverlay(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_CTL || entry->key.ArpType == ARP_TBL_TYPE_RD;
}

bool IsLearnt(const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry->key.ArpType == ARP_TBL_TYPE_RD;
}

/// A learnt entry that a reset of its interface leaves as it is: one that goes already, or that only others know.
bool IsLeftAlone(const ARP_TBL_ENTRY *entry)
{
    const bool isUnheardRemote = entry->key.ArpType == ARP_TBL_TYPE_RD && !(entry->key.CplxType & ARP_TBL_CPLX_HEARD);
    // An incomplete entry is never left alone, even if it is going already.
    return !ARP_ENTRY_IsIncomplete(entry) && (ARP_ENTRY_IsDoomed(entry) || isUnheardRemote);
}

}  // namespace

void ARP_TABLE_ResetArpTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    const bool isRedirect = entry->key.ArpType == ARP_TBL_TYPE_RD;
    if (isRedirect || entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
        entry->reason = ARP_TBL_REASON_RESET;
        // The history is written while the entry still exists, as the next call deletes it. An
        // overlay entry is noted as modified, a dynamic one as deleted.
        ARP_STAT_CreateTblHistory(entry, isRedirect ? ARP_HISTORY_MODIFY : ARP_HISTORY_DELETE, ctx);
        ARP_TABLE_DelArpTable(entry, ctx);
    } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
        ARP_ENTRY_Reset(entry, ARP_TBL_REASON_RESET, ctx);
    }
}

uint32_t ARP_TABLE_SetDelFlagByType(uint32_t vrId, uint32_t vrfIndex, uint32_t type, ARP_COMP_CB *ctx)
{
    constexpr uint8_t IF_TYPE_PROBED_ONLY = 62;
    uint32_t total = 0;
    const auto reset = [&](ARP_IFNET &ifnet, ARP_TBL_ENTRY *entry) {
        const bool isHeardRemote = entry->key.ArpType == ARP_TBL_TYPE_RD && (entry->key.CplxType & ARP_TBL_CPLX_HEARD);
        // Remote entries that this device has heard itself go with whatever type is asked for.
        // Entries that are going already are skipped, so a second reset doesn't count them again.
        if ((vrfIndex != EVERY && entry->key.VrfIndex != vrfIndex) || (entry->key.ArpType != type && !isHeardRemote) ||
            ARP_ENTRY_IsDoomed(entry)) {
            return;
        }
        // Here nothing is deleted: the entry's timer fires after 1 second with ageing as the
        // cause, and the entry is not counted in the total.
        if (ARP_IFNET_IsManagement(&ifnet) || ifnet.IfType == IF_TYPE_PROBED_ONLY) {
            entry->TimeoutType = ARP_TBL_TIMEOUT_AGING;
            ARP_TABLE_UpdateTableTimer(entry, 1, 0, ctx);
        } else if (ARP_ENTRY_IsIncomplete(entry)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_RESET, ARP_STAT_DEL_FAKEDEL, ctx);
        } else {
            // Counts known hosts only. A reset that meets nothing but incomplete entries therefore
            // ends with a total of 0 and returns ARP_RESULT_FAIL.
            total++;
            ARP_STAT_DelTbl_IncStat(ifnet.IfIndex, ARP_STAT_DEL_RESET, 1, ctx);
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_RESET, ctx);
        }
    };
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        // Backup entries are sought only on interfaces with remote backup, which spares the walk
        // over the others.
        if (ifnet.VrIndex != vrId || (type == ARP_TBL_TYPE_BACKUP && !ifnet.rbp)) {
            continue;
        }
        if (type == ARP_TBL_TYPE_DYNAMIC && ifnet.rbp) {
            ARP_RBPADP_AddReqNode(ifnet.rbp, &ifnet, ctx);
        }
        ARP_TABLE_WalkIf(&ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { reset(ifnet, entry); });
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Reset all Total Num = %u", total);
    ARP_STAT_DelTbl_Stat(ARP_STAT_DEL_RESET, total, ctx);
    return total != 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

void ARP_TABLE_ResetAllDynTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    // With no learnt entries the walk is skipped. User traces are dropped only if at least one
    // known host was reset; the comparison relies on ARP_RESULT_OK being 0.
    if (ARP_TABLE_GetDynEntryNum(ctx) + ARP_TABLE_GetRedirectEntryNum(ctx) != 0 &&
        ARP_TABLE_SetDelFlagByType(vrId, vrfIndex, ARP_TBL_TYPE_DYNAMIC, ctx) == 0) {
        ARP_USER_TRACE_DelAllUserTrace(ctx);
    }
}

uint32_t ARP_TABLE_ResetAllBackupIbl(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_RBP_ReqBackupByAll(ctx);
    // The result is ignored, so a VR without backup entries counts as success too.
    ARP_TABLE_SetDelFlagByType(vrId, EVERY, ARP_TBL_TYPE_BACKUP, ctx);
    return 0;
}

void ARP_TABLE_ResetAllShortStaticTable(uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    // Goes through the table's own tree of static entries, so those that no interface holds are
    // reached too. The reset must leave the entry in this tree, as the loop steps on from it.
    for (ARP_TBL_ENTRY &entry : ARP_RBT_Each<&ARP_TBL_ENTRY::node>(ctx->table->staticEntries)) {
        if (entry.key.VrIndex == vrId && (vrfIndex == EVERY || entry.key.VrfIndex == vrfIndex) &&
            ARP_ENTRY_IsUnboundStatic(&entry)) {
            ARP_ENTRY_Reset(&entry, ARP_TBL_REASON_RESET, ctx);
        }
    }
}

void ARP_TABLE_ResetTableByIf(ARP_IFNET *ifnet, uint32_t flowId, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "DelByResetIf Entry");
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // The flow is matched for all kinds of entries; the exception for those that are going or
        // unheard applies to learnt ones only.
        if ((flowId != EVERY && entry->FlowId != flowId) || (IsLearnt(entry) && IsLeftAlone(entry))) {
            return;
        }
        if (flowId != EVERY) {
            ARP_ENTRY_CountDeleted(ifnet->IfIndex, ARP_STAT_DEL_FLOWDEL, 1, ctx);
        }
        if (IsLearnt(entry)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_RESET, ARP_STAT_DEL_RESET, ctx);
        } else if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_CountDeleted(ifnet->IfIndex, ARP_STAT_DEL_RESET, 1, ctx);
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_RESET, ctx);
        }
    });
}

void ARP_TABLE_ResetBackupTblByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_BACKUP) {
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_RESET, ctx);
        }
    });
}

void ARP_TABLE_ProcResetShortStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    ARP_VLINK_VIPDETCT_DelSuccAndWriteBuf(entry, ctx);
    // An entry that was never found has no interface and nothing to release.
    if (entry->ifnet) {
        ARP_TABLE_ReleaseFromIfnetAndPV(entry, ctx);
    }
    // An entry reached through several ports loses its outer VLAN here even if that is marked as
    // fixed; the function called below would keep it.
    if (entry->TblControlFlag & ARP_TBL_CONTROL_MULTIPORT) {
        entry->WorkIfIndex = entry->BridgeID = 0;
        entry->PeVid = 0;
        entry->TblControlFlag &= static_cast<uint8_t>(~ARP_TBL_CONTROL_MULTIPORT);
    }
    ARP_TABLE_ResetShortStaticTable(entry, ctx);
}

void ARP_TABLE_ResetShortStaticTable(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    // Without a timer the entry is neither probed nor expired while its host is unknown.
    ARP_TABLE_RemoveTableTimer(entry, ctx);
    // A VLAN that was configured with the entry survives the reset, whereas the inner one is
    // cleared in either case.
    if (!(entry->FixFlag & ARP_TBL_FIX_VLAN)) {
        entry->PeVid = 0;
    }
    entry->CeVid = 0;
    entry->AskTimes = 0;
}

void ARP_TABLE_RenewExpireTime(ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "DelByRenewExpire Entry");
    for (const ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        ARP_IF_DETECT_INFO detect;
        ARP_IFNET_GetIfDetectInfo(&ifnet, &detect, ctx);
        ARP_TABLE_WalkIf(&ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
            // Entries without a running timer, such as those that don't age, are not given one.
            if (entry->timer.Running()) {
                entry->DelayDetectTimes = 0;
                ARP_ENTRY_PutOff(entry, detect, ctx);  // who was to be probed for a reason still is
            }
            // Must follow the renewal above. That sets AskTimes to 0, without which
            // ARP_ENTRY_ProbeSoon would refuse an entry in the middle of its probes, and its full
            // life would overwrite the 5 seconds if it came second.
            if (ifnet.IfPhyType == ARP_IF_VBDIF && IsOverlay(entry)) {
                RenewOverlayEntry(ifnet, entry, ctx);
            }
        });
    }
}

void ARP_TABLE_RenewBackupEntry(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_IF_RBP_CB *backup = ifnet->rbpCb;
    if (!backup) {
        return;
    }
    if (ifnet->rbpRequestPending) {  // changes were held back until the peer had answered
        ARP_RBPADP_SetIfSmoothFlag(ifnet, ctx);
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // The flag marks an addition that was held back. It is cleared as the entry is told, so a
        // second run doesn't tell it again.
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && (entry->TableSubType & ARP_TBL_SUB_BACKUP_PENDING)) {
            entry->TableSubType &= static_cast<uint8_t>(~ARP_TBL_SUB_BACKUP_PENDING);
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY | ARP_TO_BACKUP_PEER, ifnet, ctx);
        } else if (entry->key.ArpType == ARP_TBL_TYPE_BACKUP && entry->ItermVer != backup->itemVersion &&
                   ifnet->backupState != ARP_RBP_EQUAL) {
            backup->DelBackupEntryByVerNum++;
            ARP_ENTRY_DeleteNow(entry, ARP_TBL_REASON_REMOTE, ctx);
        }
    });
}

void ARP_TABLE_FlushArpTblExpireTimeByIfnet(ARP_IFNET *ifnet, uint32_t change, ARP_COMP_CB *ctx)
{
    // Saves reading the settings and the walk where no dynamic entry could be affected.
    if (ifnet->ArpDynNum == 0) {
        return;
    }
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC) {
            ARP_ENTRY_ChangeLife(entry, detect, change, ctx);
        }
    });
}

void ARP_TABLE_ResumeTableBySpoofing(const ARP_VLAN_KEY *key, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_VLAN_GetVlanIfByVlan(key, ctx);
    if (!ifnet) {
        return;
    }
    ARP_Debug_EventText(ifnet->IfIndex, key->vlanId, key->vrId, ctx,
                        "ARP resume table VrId = 0x%x, VlanId = 0x%x, Ifindex =  0x%x.", key->vrId, key->vlanId,
                        ifnet->IfIndex);
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        // Undoes what ARP_TABLE_DelTableBySpoofing did to entries that matched a user. One that
        // isn't valid keeps its mark and stays without a timer.
        if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && entry->UnAgeing && ARP_TABLE_IsValidTable(entry, ctx)) {
            entry->UnAgeing = 0;
            ARP_ENTRY_StartLife(entry, ifnet, ctx);
        }
    });
}

void ARP_TABLE_ResetConstantSndFlag(ARP_VR_NODE *, ARP_IFNET *ifnet, uint32_t ipAddr, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {.IpAddr = ipAddr, .VrIndex = ifnet->VrIndex, .VrfIndex = ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    uint32_t high = 0, low = 0;
    // The clock is read only if there is an entry, and if reading fails the flag stays as it was.
    // Only the low 32 bits of the milliseconds are kept, which wrap after about 49.7 days.
    if (entry && DUX_MillSecNow(&high, &low) == 0) {
        entry->TblControlFlag &= static_cast<uint8_t>(~ARP_TBL_CONTROL_CONST_SEND);
        entry->ConstSendCnt = low;
    }
}

#include "backup/remote_roles.h"

#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbpbuffer.h"
#include "backup/remote_requests.h"
#include "backup/remote_service.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "statistics/limit_alarms.h"
#include "table/arp_bas_table_update.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/walk.h"

namespace {

using Interfaces = ARP_LIST_Each<&ARP_IFNET::rbpLink>;

// ---- entries of the backup peer become own ones

/// `mark` stays on them until the backup peer told all that it has.
void TakeOverEntries(ARP_IFNET *ifnet, uint8_t mark, ARP_COMP_CB *ctx)
{
    const bool isUp = ARP_IFNET_IsUp(ifnet, ctx);
    if (!isUp && !mark) {
        ARP_Debug_ProcessText(ifnet, 0, "RBPUpdateEntryAttr", ctx,
                              "ifindex %d, Ifnet down when receving rbp update, ARP entry fast expire.",
                              ifnet->IfIndex);
    }
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (entry->key.ArpType == ARP_TBL_TYPE_BACKUP) {
            entry->TableSubType |= mark;
            ARP_RBP_TakeOverEntry(entry, ifnet, isUp, ctx);
        }
    });
}

void ARP_RBP_UpdateRBEntryAttrByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        ARP_RBP_UpdateRBEntryAttrByIf(&ifnet, ctx);
    }
    ARP_RBP_ClearAlarmByRbp(profile, ctx);
}

/// Without the mark, the backup peer would get its own entries back.
void ARP_RBP_UpdateRBEntryByRbpForChannelDown(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        TakeOverEntries(&ifnet, ARP_TBL_SUB_BACKUP_PENDING, ctx);
    }
    ARP_RBP_ClearAlarmByRbp(profile, ctx);
}

// ---- the role of a profile

void ARP_RBP_SetBackupState(ARP_RBP_CB *profile, uint8_t state)
{
    profile->BackupState = state;
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        ifnet.backupState = state;
    }
}

struct Role {
    DUX_RBT_NODE node;
    uint32_t profileIndex;
    uint8_t role;
};

uint32_t CompareRole(const Role &role, const uint32_t &profileIndex)
{
    return ARP_RBT_CompareValue(role.profileIndex, profileIndex);
}

using Roles = ARP_RBT<&Role::node, CompareRole>;

}  // namespace

/// What belongs to the old role is cleared away first.
void ARP_RBP_ChangeRole(ARP_RBP_CB *profile, uint8_t state, ARP_COMP_CB *ctx)
{
    const uint8_t old = profile->BackupState;
    if (old == state || profile->interfaces.count == 0) {
        profile->BackupState = state;  // the first interface begins with it
        return;
    }
    if (state != ARP_RBP_RECEIVE) {
        ARP_RBPADP_DelReqNodeByRbp(profile, ctx);
        // Equal devices know their hosts themselves; only one that gives up backup has to look after all.
        if (old == ARP_RBP_RECEIVE || state == ARP_RBP_DEASSERTED) {
            ARP_RBP_UpdateRBEntryAttrByRbp(profile, ctx);
        }
    }
    if (ARP_RBP_Sends(state)) {
        ARP_RBP_ClearAlarmByRbp(profile, ctx);
    } else {
        ARP_RBPADP_ClearBufferByRbp(profile, ctx);
    }

    ARP_RBP_SetBackupState(profile, state);
    if (ARP_RBP_Sends(old) || ARP_RBP_Sends(state)) {
        ARP_RBP_SubService(profile, ARP_RBP_REGISTER, ARP_RBP_SERVICE_VERSION, ctx);
    }
    ARP_RBPADP_SetSmoothFlagByRbp(profile, ctx);
    if (old != ARP_RBP_EQUAL) {
        ARP_RBPADP_AddReqNode(profile, nullptr, ctx);
    }
}

void ARP_RBP_KeepRole(uint32_t profileIndex, uint8_t role, ARP_COMP_CB *ctx)
{
    auto *kept = ARP_RBT_FindOrNew<Roles, &Role::profileIndex>(ctx->rbp->roles, profileIndex, ARP_MEM_MAIN, ctx);
    if (kept) {
        kept->role = role;
    }
}

uint8_t ARP_RBP_GetKeptRole(uint32_t profileIndex, ARP_COMP_CB *ctx)
{
    const Role *kept = Roles::Find(ctx->rbp->roles, profileIndex);
    return kept ? kept->role : uint8_t{ARP_RBP_DEASSERTED};
}

void ARP_RBP_ForgetRoles(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<Roles>(ctx->rbp->roles);
}

void ARP_RBP_NotifyTcpState(ARP_RBP_CB *profile, uint8_t state, ARP_COMP_CB *ctx)
{
    if (profile->ChannelState == state) {
        return;
    }
    profile->ChannelState = state;
    if (state == ARP_RBP_CHANNEL_UP) {
        ARP_RBPADP_SetSmoothFlagByRbp(profile, ctx);
        ARP_RBPADP_AddReqNode(profile, nullptr, ctx);
    } else if (state == ARP_RBP_CHANNEL_DOWN) {
        profile->Version = ARP_RBP_NO_VERSION;
        ARP_RBPADP_ClearBufferByRbp(profile, ctx);
        if (profile->BackupState == ARP_RBP_EQUAL) {
            ARP_RBP_UpdateRBEntryByRbpForChannelDown(profile, ctx);
        }
    }
}

// ---- entries and alarms

void ARP_RBP_TakeOverEntry(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, bool lives, ARP_COMP_CB *ctx)
{
    ARP_TABLE_UpdateBDTableType(entry, ARP_TBL_TYPE_DYNAMIC, ifnet, ctx);
    if (lives) {
        ARP_ENTRY_StartLife(entry, ifnet, ctx);
    } else {
        entry->AskTimes = 0;  // how often the backup peer probed it doesn't count
        ARP_ENTRY_ProbeSoon(entry, 1, ARP_TBL_TIMEOUT_AGING, ctx);
    }
    ARP_BIM_UpdataData(ARP_BIM_TABLE, entry, ctx);
    ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY, ifnet, ctx);
}

void ARP_RBP_UpdateRBEntryAttrByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    TakeOverEntries(ifnet, 0, ctx);
}

bool ARP_RBP_IsDoubted(const ARP_TBL_ENTRY *entry)
{
    return entry->TimeoutType == ARP_TBL_TIMEOUT_CLAIMED && entry->ifnet && entry->ifnet->backupState == ARP_RBP_EQUAL;
}

void ARP_RBP_ClearAlarmByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    constexpr uint32_t RECOVERED = 1;
    if (ifnet->rbpCb && ifnet->rbpCb->isAlarmed) {
        ifnet->rbpCb->isAlarmed = 0;
        ARP_ALARM_BatchFailResv(ifnet->IfIndex, RECOVERED, ctx);
    }
}

void ARP_RBP_ClearAlarmByRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        ARP_RBP_ClearAlarmByIf(&ifnet, ctx);
    }
}

void ARP_RBP_ClearAllAlarms(ARP_COMP_CB *ctx)
{
    for (ARP_RBP_CB &profile : ARP_RBT_Each<&ARP_RBP_CB::node>(ctx->rbp->profiles)) {
        ARP_RBP_ClearAlarmByRbp(&profile, ctx);
    }
}

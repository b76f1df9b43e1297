#include "backup/arp_bas_rbp.h"

#include <initializer_list>

#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_bas_rbpadp.h"
#include "backup/arp_bas_rbpbuffer.h"
#include "backup/remote_requests.h"
#include "backup/remote_roles.h"
#include "backup/remote_service.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"
#include "management/restore.h"
#include "management/setting_classes.h"

namespace {

constexpr uint32_t EXPIRE_SECONDS = 14400;

using Interfaces = ARP_LIST_Each<&ARP_IFNET::rbpLink>;

/// The profile that its main interface covers a sub-interface with, or null.
ARP_RBP_CB *FindCovering(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *main = ARP_IFNET_GetIfByIfIndex(ifnet->MainIfIndex, ctx);
    return main && main->rbpThroughMain ? main->rbp : nullptr;
}

/// Ends the exchange with the backup peer, of which nothing is left then.
void Disconnect(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    ARP_RBP_SubAllService(profile, ARP_RBP_UNREGISTER, ctx);
    profile->Version = ARP_RBP_NO_VERSION;
    profile->ChannelState = ARP_RBP_CHANNEL_DOWN;
    ARP_RBPADP_ClearBufferByRbp(profile, ctx);
    ARP_RBPADP_DelReqNodeByRbp(profile, ctx);
}

void DisconnectIfEmpty(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    if (profile->interfaces.count == 0) {
        Disconnect(profile, ctx);
    }
}

/// Takes an interface off its profile, with all that remote backup keeps for it.
void ARP_RBP_ReleaseIfBackupInfo(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_RBP_ClearAlarmByIf(ifnet, ctx);
    ARP_RBPADP_DelReqNodeByIf(ifnet->rbp, ifnet, ctx);
    ARP_RBPADP_ClearBufferByIf(ifnet, ctx);
    ARP_TIMER_PUB_RemoveTimer(&ifnet->rbpRequestTimer, ctx);
    ARP_LIST_Remove(ifnet->rbp->interfaces, ifnet->rbpLink);
    ARP_Free(ifnet->rbpCb);
    ifnet->rbp = nullptr;
    ifnet->backupState = ifnet->rbpIsOwn = ifnet->rbpThroughMain = ifnet->rbpRequestPending = 0;
}

/// The same while the device goes on: without the backup peer, it has to look after the peer's hosts itself.
void Release(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_RBP_ReleaseIfBackupInfo(ifnet, ctx);
    ARP_RBP_UpdateRBEntryAttrByIf(ifnet, ctx);
}

/// Brings an interface into the state of its profile.
void ARP_RBP_ReloadResourceByIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_RBP_CB *profile = ifnet->rbp;
    if (profile->BackupId == 0) {
        return;
    }
    if (ARP_RBP_Sends(profile->BackupState)) {
        ARP_RBPADP_SetIfSmoothFlag(ifnet, ctx);
    }
    if (profile->BackupState != ARP_RBP_BACKUP) {
        ARP_RBP_UpdateRBEntryAttrByIf(ifnet, ctx);
        ARP_RBPADP_AddReqNode(profile, ifnet, ctx);
    }
}

void ARP_RBP_IfBindRbp(ARP_IFNET *ifnet, ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    ARP_RBP_CB *old = ifnet->rbp;
    if (old == profile && ifnet->rbpCb) {
        return;
    }
    if (old != profile) {
        if (old) {
            Release(ifnet, ctx);
            DisconnectIfEmpty(old, ctx);
        }
        ARP_LIST_AddFirst(profile->interfaces, ifnet->rbpLink);
        ifnet->rbp = profile;
        ifnet->backupState = profile->BackupState;
        ARP_RBP_ClearAlarmByRbp(profile, ctx);
    }
    ARP_IFNET_CreateRbpCb(ifnet, ctx);
    ARP_RBP_ReloadResourceByIf(ifnet, ctx);
}

void ARP_RBP_UnIfBindRbp(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ARP_RBP_CB *profile = ifnet->rbp) {
        ARP_RBP_ClearAlarmByRbp(profile, ctx);
        Release(ifnet, ctx);
        DisconnectIfEmpty(profile, ctx);
    }
}

/// An interface that has no profile of its own gets the one that its main interface covers it with, or none.
void FollowMain(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->rbpIsOwn) {
        return;
    }
    if (ARP_RBP_CB *covering = FindCovering(ifnet, ctx)) {
        ARP_RBP_IfBindRbp(ifnet, covering, ctx);
    } else {
        ARP_RBP_UnIfBindRbp(ifnet, ctx);
    }
}

void SubInterfacesFollow(const ARP_IFNET *main, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET *sub = ARP_IFNET_FirstSub(main->IfIndex, ctx); sub; sub = ARP_IFNET_NextSub(sub, ctx)) {
        FollowMain(sub, ctx);
    }
}

void ARP_RBP_SetBackupId(ARP_RBP_CB *profile, uint32_t backupId, ARP_COMP_CB *ctx)
{
    if (profile->BackupId == backupId) {
        return;
    }
    const bool hasInterfaces = profile->interfaces.count != 0;
    if (hasInterfaces) {
        Disconnect(profile, ctx);
    }
    profile->BackupId = backupId;
    if (backupId != 0 && hasInterfaces) {
        ARP_RBP_SubAllService(profile, ARP_RBP_REGISTER, ctx);
        ARP_RBPADP_SetSmoothFlagByRbp(profile, ctx);
        ARP_RBPADP_AddReqNode(profile, nullptr, ctx);
    }
}

void FreeProfile(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        ARP_RBP_ReleaseIfBackupInfo(&ifnet, ctx);
    }
    ARP_RBP_TREE::Remove(ctx->rbp->profiles, *profile);
    ARP_Free(profile);
}

void ARP_RBP_DestroyRbp(ARP_RBP_CB *profile, ARP_COMP_CB *ctx)
{
    ARP_RBP_SetBackupId(profile, 0, ctx);
    for (ARP_IFNET &ifnet : Interfaces(profile->interfaces)) {
        ifnet.rbpIsOwn = ifnet.rbpThroughMain = 0;  // nobody falls back to this profile
    }
    while (ARP_IFNET *ifnet = ARP_RBPADP_GetFirstBindIf(profile)) {
        FollowMain(ifnet, ctx);
    }
    FreeProfile(profile, ctx);
}

/// What was configured for a profile before it was.
void ARP_RBP_RestoreFromDB(uint32_t profileIndex, ARP_COMP_CB *ctx)
{
    constexpr uint8_t PROFILE_FIELD = 1;
    for (const uint32_t classId : {ARP_SETTING_BACKUP_INTERFACE, ARP_SETTING_BACKUP_ID}) {
        ARP_SH_CFG_RestoreByField(classId, PROFILE_FIELD, profileIndex, ctx);
    }
}

/// A profile; other components have some, too.
struct Profile : HostReader {
    explicit Profile(const uint8_t *record) : HostReader(record, 12) {}

    uint32_t index = U32(4), purpose = U32(8);
};

/// The configuration of an interface under a profile.
struct Binding {
    Binding(const uint8_t *record, ARP_COMP_CB *ctx)
    {
        HostReader told(record, 16);
        profile = ARP_RBPTBL_RbpTree_Find(told.U32(4), ctx);
        ifnet = ARP_IFNET_GetIfByIfIndex(told.U32(8), ctx);
        coversSubInterfaces = told.U32(12) == 1;
    }

    explicit operator bool() const
    {
        return profile && ifnet;
    }

    ARP_RBP_CB *profile;
    ARP_IFNET *ifnet;
    bool coversSubInterfaces;
};

}  // namespace

uint8_t ARP_RBP_GetSmoothState(const ARP_IFNET *ifnet)
{
    const ARP_IF_RBP_CB *backup = ifnet->rbpCb;
    const bool sends = ifnet->backupState == ARP_RBP_BACKUP;
    return !backup ? ARP_SMOOTH_IDLE : sends ? backup->sendState : backup->receiveState;
}

uint32_t ARP_RBP_GetSmoothNum(const ARP_IFNET *ifnet)
{
    const ARP_IF_RBP_CB *backup = ifnet->rbpCb;
    const bool sends = ifnet->backupState == ARP_RBP_BACKUP;
    return !backup ? 0 : sends ? backup->sequence : backup->receivedNum;
}

void ARP_RBP_CbInfoInit(ARP_COMP_CB *ctx)
{
    static_cast<ARP_RBP_SESSION &>(*ctx->rbp) = {.serviceSeqNo = 1,
                                                 .rcvSeqNo = 1,
                                                 .sndSeqNo = 1,
                                                 .expireTime = EXPIRE_SECONDS,
                                                 .autoBackupTime = ctx->spec->backupInterval};
}

uint32_t ARP_RBP_Init(ARP_COMP_CB *ctx)
{
    ARP_RBP_CbInfoInit(ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_RBP_DeInit(ARP_COMP_CB *ctx)
{
    ARP_RBP_ProcRbsUnaviable(ctx);
    while (ARP_RBP_CB *profile = ARP_RBP_TREE::First(ctx->rbp->profiles)) {
        FreeProfile(profile, ctx);
    }
    ARP_RBP_ForgetRoles(ctx);
    return ARP_RESULT_OK;
}

ARP_RBP_CB *ARP_RBPTBL_RbpTree_Find(uint32_t profileIndex, ARP_COMP_CB *ctx)
{
    return ARP_RBP_TREE::Find(ctx->rbp->profiles, profileIndex);
}

void ARP_RBP_IfBindRbpByMainIf(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    FollowMain(ifnet, ctx);
}

void ARP_RBP_UnIfBindRbpByIfDel(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_RBP_UnIfBindRbp(ifnet, ctx);
    SubInterfacesFollow(ifnet, ctx);
}

uint32_t ARP_RBP_CFG_Create_Rbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Profile told(record);
    if (told.purpose != ARP_RBP_FOR_ARP) {
        return ARP_RESULT_OK;
    }
    if (!ARP_RBPTBL_RbpTree_Find(told.index, ctx)) {
        auto *profile = ARP_New<ARP_RBP_CB>(ARP_MEM_MAIN, ctx);
        if (!profile) {
            return ARP_RESULT_FAIL;
        }
        profile->RbpIndex = told.index;
        profile->BackupState = ARP_RBP_GetKeptRole(told.index, ctx);
        profile->Version = ARP_RBP_NO_VERSION;
        profile->ChannelState = ARP_RBP_CHANNEL_DOWN;
        ARP_RBP_TREE::Add(ctx->rbp->profiles, *profile, told.index);
    }
    if (!ctx->RecoveryFlag) {
        ARP_RBP_RestoreFromDB(told.index, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_RBP_CFG_Delete_Rbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Profile told(record);
    ARP_RBP_CB *profile = ARP_RBPTBL_RbpTree_Find(told.index, ctx);
    if (profile && told.purpose == ARP_RBP_FOR_ARP) {
        ARP_RBP_DestroyRbp(profile, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_RBP_CFG_Set_BackupId(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader told(record, 24);
    if (ARP_RBP_CB *profile = ARP_RBPTBL_RbpTree_Find(told.U32(4), ctx)) {
        ARP_RBP_SetBackupId(profile, told.U32(8), ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_RBP_CFG_Delete_BackupId(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (ARP_RBP_CB *profile = ARP_RBPTBL_RbpTree_Find(HostReader(record, 24).U32(4), ctx)) {
        ARP_RBP_SetBackupId(profile, 0, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_RBP_CFG_IfBindRbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Binding told(record, ctx);
    if (!told) {
        return ARP_RESULT_OK;
    }
    if (told.profile->interfaces.count == 0) {
        ARP_RBP_SubAllService(told.profile, ARP_RBP_REGISTER, ctx);
    }
    ARP_RBP_IfBindRbp(told.ifnet, told.profile, ctx);
    told.ifnet->rbpIsOwn = 1;
    told.ifnet->rbpThroughMain = told.coversSubInterfaces;
    SubInterfacesFollow(told.ifnet, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_RBP_CFG_IfUnBindRbp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Binding told(record, ctx);
    if (told && told.ifnet->rbpIsOwn && told.ifnet->rbp == told.profile) {
        told.ifnet->rbpIsOwn = told.ifnet->rbpThroughMain = 0;
        FollowMain(told.ifnet, ctx);
        SubInterfacesFollow(told.ifnet, ctx);
    }
    return ARP_RESULT_OK;
}

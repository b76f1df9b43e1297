#include "access/interface_authorisation.h"

#include "access/arp_bas_eum.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_buffer.h"
#include "frame/memory.h"
#include "frame/partner_changes.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "interface/gateway_users.h"
#include "interface/interface_state.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_vstm_producer.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/walk.h"

namespace {

constexpr uint32_t ADD = 1, TAKE_AWAY = 2;  // types of service messages

struct ARP_EUM_IFAUTH_NODE {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
    uint32_t pid;  // who took it into its care, when that only stood beside user management
};

uint32_t ARP_EUM_IFAuth_RB_KeyCmp(const ARP_EUM_IFAUTH_NODE &node, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(node.ifIndex, ifIndex);
}

using AuthTree = ARP_RBT<&ARP_EUM_IFAUTH_NODE::node, ARP_EUM_IFAuth_RB_KeyCmp>;

/// Notes whether an interface is in this kind of care.
void Note(DUX_RBT_TREE &care, uint32_t ifIndex, bool isTaken, ARP_COMP_CB *ctx)
{
    if (isTaken) {
        ARP_RBT_FindOrNew<AuthTree, &ARP_EUM_IFAUTH_NODE::ifIndex>(care, ifIndex, ARP_MEM_MAIN, ctx);
    } else if (ARP_EUM_IFAUTH_NODE *node = AuthTree::Find(care, ifIndex)) {
        AuthTree::Remove(care, *node);
        ARP_Free(node);
    }
}

/// Interfaces that aren't there have to be taken into it again.
void ForgetAbsent(DUX_RBT_TREE &care, ARP_COMP_CB *ctx)
{
    AuthTree::Walk(
        care, [](const ARP_EUM_IFAUTH_NODE &node) { return node.ifIndex; },
        [&](ARP_EUM_IFAUTH_NODE &node) {
            if (!ARP_IFNET_GetIfByIfIndex(node.ifIndex, ctx)) {
                Note(care, node.ifIndex, false, ctx);
            }
        });
}

/// An interface that is not configured yet was known for its authorisation only.
void DeleteUnconfigured(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ifnet->IfExtFlag & ARP_IF_EXT_AUTHENTICATION) {
        ARP_IFNET_DelIfnet(ifnet, ctx);
    }
}

// ---- what user management takes into its care

/// A smoothing that has begun reports only what was in user management's care by then.
void ReportHosts(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ARP_EUM_IsInStep(ctx) || ARP_EUM_GetAuthState(ctx) == ARP_EUM_SMOOTHING) {
        ARP_QINQ_LinkTable2EumCache(ifnet, ctx);
    }
}

/// The hosts of an interface must be authorised. Afterwards they may still have to show which gateway they use.
void ARP_EUM_ServiceItem(uint32_t, uint32_t ifIndex, uint32_t type, ARP_COMP_CB *ctx)
{
    const bool isDetected = AuthTree::Find(ctx->ifAuth->detected, ifIndex) != nullptr;
    const uint8_t flag = type == ADD ? ARP_IF_AUTH_HOSTS : isDetected ? ARP_IF_AUTH_VLINK : uint8_t{0};
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    Note(ctx->ifAuth->interfaces, ifIndex, type == ADD, ctx);
    if (ifnet && ifnet->AuthFlag == flag) {
        return;
    }
    ARP_IFNET_SetAuthFlag(ifIndex, flag, ctx);
    if (!ifnet) {
        return;
    }
    if (flag == 0) {
        DeleteUnconfigured(ifnet, ctx);
    } else if (type == ADD) {
        ReportHosts(ifnet, ctx);
    }
}

/// An interface finds out which of its hosts use its virtual gateway. Afterwards they need their authorisation again.
void ARP_EUM_ServicePortDetct(uint32_t, uint32_t ifIndex, uint32_t type, ARP_COMP_CB *ctx)
{
    const uint8_t flag = type == ADD ? ARP_IF_AUTH_VLINK : ARP_EUM_Get_IfAuth(ifIndex, ctx);
    Note(ctx->ifAuth->detected, ifIndex, type == ADD, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (ifnet && ifnet->AuthFlag == flag && (type == ADD || !ifnet->vipDetect)) {
        return;
    }
    ARP_IFNET_SetAuthFlag(ifIndex, flag, ctx);
    ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    if (type != ADD) {
        ARP_VLINK_VIPDETCT_DelInit(ifnet, ctx);
        if (flag == 0) {
            DeleteUnconfigured(ifnet, ctx);
        } else {
            ReportHosts(ifnet, ctx);
        }
    } else if (ARP_VLINK_VIPDETCT_Init(ifnet, ctx) == 0 && ARP_EUM_IsInStep(ctx)) {
        ARP_VLINK_VIPDETCT_ProcPortDetctEn(ifnet, ctx);
    }
}

void ARP_EUM_ServiceBd(uint32_t vrId, uint32_t bdId, uint32_t type, ARP_COMP_CB *ctx)
{
    if (!ARP_BD_GetBD(vrId, bdId, ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Eum register unknown bridge-domain. vr:%u bd:%u", vrId, bdId);
    }
    if (type == ADD) {
        ctx->eum->ucBdRegState = 1;
    }
}

using ServiceProc = void (*)(uint32_t vrId, uint32_t id, uint32_t type, ARP_COMP_CB *ctx);

void ForgetBeside(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    if (ARP_EUM_IFAUTH_NODE *taken = AuthTree::Find(ctx->ifAuth->beside, ifIndex)) {
        AuthTree::Remove(ctx->ifAuth->beside, *taken);
        ARP_Free(taken);
    }
}

/// It is in the care of this session, whoever had it in the last one. Who only stands beside user management can't take
/// it from there.
template <ServiceProc Proc>
void Serve(uint32_t vrId, uint32_t ifIndex, uint32_t type, ARP_COMP_CB *ctx)
{
    const bool isBeside = ARP_Partner_IsIdleStandIn(ctx->senderCid, ctx);
    const ARP_IFNET *known = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (isBeside && known && known->AuthFlag != 0 && !known->careLapses &&
        !AuthTree::Find(ctx->ifAuth->beside, ifIndex)) {
        return;
    }
    Proc(vrId, ifIndex, type, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (ifnet) {
        ifnet->careLapses = false;
    }
    ForgetBeside(ifIndex, ctx);
    if (isBeside && ifnet && ifnet->AuthFlag != 0) {
        if (auto *taken = ARP_RBT_FindOrNew<AuthTree, &ARP_EUM_IFAUTH_NODE::ifIndex>(ctx->ifAuth->beside, ifIndex,
                                                                                     ARP_MEM_MAIN, ctx)) {
            taken->pid = ctx->senderCid;
        }
    }
}

void LeaveCare(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    ARP_EUM_ServicePortDetct(0, ifIndex, TAKE_AWAY, ctx);
    ARP_EUM_ServiceItem(0, ifIndex, TAKE_AWAY, ctx);
    ForgetBeside(ifIndex, ctx);
}

constexpr ARP_MSG_PROC<ServiceProc> SERVICES[] = {
    {1, Serve<ARP_EUM_ServiceItem>},
    {39, Serve<ARP_EUM_ServicePortDetct>},
    {94, ARP_EUM_ServiceBd},
};

// ---- bridge domains

bool IsOwnAddressHidden(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry)
{
    return entry->key.ArpType == ARP_TBL_TYPE_IF && (entry->BridgeType != ARP_LINK_KIND_BD || ifnet->DistriEnable == 1);
}

/// The tunnels of the bridge domain are gone, and with them the entries behind them. The others are reported anew.
void ProcEntryWithoutVni(const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (ARP_ENTRY_HasTunnel(entry)) {
        if (ARP_ENTRY_IsIncomplete(entry)) {
            ARP_TABLE_DelArpTableNoFresh(entry, ctx);
        } else if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC || entry->key.ArpType == ARP_TBL_TYPE_BACKUP) {
            entry->reason = ARP_TBL_REASON_OTHER;
            ARP_TABLE_SetSendFlagByIfAndTbl(entry, ctx);
            ARP_TABLE_LinkTbl2WaitList(entry, 1, ctx);
        }
        return;
    }
    if (ARP_ENTRY_IsIncomplete(entry) || IsOwnAddressHidden(ifnet, entry)) {
        return;
    }
    entry->SendFlag |= ARP_TO_EUM | (ARP_Check_IsSendToVstm(ifnet, entry, 0) ? ARP_TO_VSTM : 0);
    ARP_TABLE_LinkTbl2WaitList(entry, 0, ctx);
}

}  // namespace

uint32_t ARP_IFAuth_Init(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_IFAuth_DeInit(ARP_COMP_CB *ctx)
{
    ARP_RBT_FreeAll<AuthTree>(ctx->ifAuth->interfaces);
    ARP_RBT_FreeAll<AuthTree>(ctx->ifAuth->detected);
    ARP_RBT_FreeAll<AuthTree>(ctx->ifAuth->beside);
    return ARP_RESULT_OK;
}

void ARP_EUM_LetCareLapse(bool lapses, ARP_COMP_CB *ctx)
{
    for (ARP_IFNET &ifnet : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        const ARP_EUM_IFAUTH_NODE *taken = AuthTree::Find(ctx->ifAuth->beside, ifnet.IfIndex);
        const bool isOfOther = taken && ARP_Partner_IsIdleStandIn(taken->pid, ctx);
        ifnet.careLapses = lapses && ifnet.AuthFlag != 0 && !isOfOther;
    }
    if (lapses) {
        ForgetAbsent(ctx->ifAuth->interfaces, ctx);
        ForgetAbsent(ctx->ifAuth->detected, ctx);
    }
}

void ARP_EUM_LeaveLapsedCare(ARP_COMP_CB *ctx)
{
    ARP_IFNET_TREE::Walk(
        ctx->ifnet->interfaces, [](const ARP_IFNET &ifnet) { return ifnet.IfIndex; },
        [&](const ARP_IFNET &ifnet) {
            if (ifnet.careLapses) {
                LeaveCare(ifnet.IfIndex, ctx);
            }
        });
}

void ARP_EUM_LeaveCareOf(uint32_t pid, ARP_COMP_CB *ctx)
{
    AuthTree::Walk(
        ctx->ifAuth->beside, [](const ARP_EUM_IFAUTH_NODE &taken) { return taken.ifIndex; },
        [&](const ARP_EUM_IFAUTH_NODE &taken) {
            if (taken.pid == pid) {
                LeaveCare(taken.ifIndex, ctx);
            }
        });
}

uint8_t ARP_EUM_Get_IfAuth(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return AuthTree::Find(ctx->ifAuth->interfaces, ifIndex) ? ARP_IF_AUTH_HOSTS : uint8_t{0};
}

void ARP_EUM_ResumeCare(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!AuthTree::Find(ctx->ifAuth->detected, ifnet->IfIndex)) {
        ifnet->AuthFlag = ARP_EUM_Get_IfAuth(ifnet->IfIndex, ctx);
    } else if (ifnet->AuthFlag != ARP_IF_AUTH_VLINK) {
        ifnet->AuthFlag = ARP_IF_AUTH_VLINK;
        ARP_VLINK_VIPDETCT_Init(ifnet, ctx);
    }
}

void ARP_EUM_ProcServiceMsg(const ZEL_MSG *message, uint32_t type, ARP_COMP_CB *ctx)
{
    constexpr size_t SHORTEST = 8;
    if (ctx->eum->ucAuthState == ARP_EUM_IDLE) {
        ctx->eum->ucAuthState = ARP_EUM_CONTACTED;
    }
    const uint32_t refused = ctx->memRefused;
    WireItems items(ARP_MSG_Read(message).From(ARP_EUM_HEAD));
    while (items.Next()) {
        const ServiceProc proc = ARP_FindProc(SERVICES, items.type);
        if (proc && items.value.Length() >= SHORTEST) {
            proc(items.value.U32(0), items.value.U32(4), type, ctx);
        }
        ARP_PADS_BuildRunStateNode(ARP_RUN_EUM_SRV_REG_S, ARP_PADS_START, {DMS_MsgSendCidGet(message), items.type},
                                   ctx);
    }
    if (items.Broken()) {
        ZEL_Assert("arp_bas_eum_auth", __LINE__, false);
    }
    if (ctx->memRefused == refused) {  // else it asks again: hosts must not get in unasked
        ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
    }
}

void ARP_EUM_UpdateUserByBDVniBinding(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    ARP_LinkL2BdSuppTbl2VstmCache(bd, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet || ifnet->VrIndex != bd->VrId || ifnet->IfVlanID != bd->BdId) {
        return;
    }
    if (ifnet->AuthFlag == ARP_IF_AUTH_HOSTS) {
        ARP_QINQ_LinkTable2EumCache(ifnet, ctx);
    }
    if (ifnet->CollectHostFlag == 1 && ARP_BUFFER_FollowersOf(ifnet)) {
        ARP_P_LinkTable2VstmCache(ifnet, 0, ctx);
    }
}

void ARP_EUM_UpdateUserByBDVniUnBinding(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    ARP_LinkL2BdSuppTbl2VstmCache(bd, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (ifnet && ifnet->AuthFlag == ARP_IF_AUTH_HOSTS) {
        ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { ProcEntryWithoutVni(ifnet, entry, ctx); });
    } else if (ifnet && ARP_BUFFER_FollowersOf(ifnet)) {
        ARP_P_LinkTable2VstmCache(ifnet, 0, ctx);
    }
}

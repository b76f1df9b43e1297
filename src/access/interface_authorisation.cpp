#include "access/interface_authorisation.h"

#include <utility>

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

constexpr uint32_t ADD = 1;  // type of a service message; else an interface leaves this care

/// An interface in care. It outlives the interface's own record.
struct ARP_EUM_IFAUTH_NODE {
    DUX_RBT_NODE node;
    uint32_t ifIndex;
    uint8_t service, next;  // AuthFlag: what it was taken into care for last, and what holds when that ends
    uint8_t lapses;         // those of them that user management has to name again, since its last session ended
    uint32_t pid;           // who took it, or took it again
};

uint32_t ARP_EUM_IFAuth_RB_KeyCmp(const ARP_EUM_IFAUTH_NODE &node, const uint32_t &ifIndex)
{
    return ARP_RBT_CompareValue(node.ifIndex, ifIndex);
}

using AuthTree = ARP_RBT<&ARP_EUM_IFAUTH_NODE::node, ARP_EUM_IFAuth_RB_KeyCmp>;

/// The step may take an interface out of this care.
template <class Step>
void ForCare(ARP_COMP_CB *ctx, Step step)
{
    AuthTree::Walk(
        ctx->ifAuth->interfaces, [](const ARP_EUM_IFAUTH_NODE &care) { return care.ifIndex; }, step);
}

/// A smoothing that has begun reports only what was in user management's care by then.
void ReportHosts(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ARP_EUM_IsInStep(ctx) || ARP_EUM_GetAuthState(ctx) == ARP_EUM_SMOOTHING) {
        ARP_QINQ_LinkTable2EumCache(ifnet, ctx);
    }
}

/// An interface does what its care asks for now. One that isn't configured is there for that alone.
void Follow(uint32_t ifIndex, uint8_t service, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (ifnet && ifnet->AuthFlag == service && (service != ARP_IF_AUTH_VLINK || ifnet->vipDetect)) {
        return;
    }
    ARP_IFNET_SetAuthFlag(ifIndex, service, ctx);
    ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet) {
        return;
    }
    if (service == ARP_IF_AUTH_VLINK) {
        if (ARP_VLINK_VIPDETCT_Init(ifnet, ctx) == 0 && ARP_EUM_IsInStep(ctx)) {
            ARP_VLINK_VIPDETCT_ProcPortDetctEn(ifnet, ctx);
        }
        return;
    }
    ARP_VLINK_VIPDETCT_DelInit(ifnet, ctx);
    if (service == ARP_IF_AUTH_HOSTS) {
        ReportHosts(ifnet, ctx);
    } else if (ifnet->IfExtFlag & ARP_IF_EXT_AUTHENTICATION) {
        ARP_IFNET_DelIfnet(ifnet, ctx);
    }
}

/// The interface isn't in care for these services any more.
void End(ARP_EUM_IFAUTH_NODE *care, uint8_t services, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = care->ifIndex;
    care->next &= static_cast<uint8_t>(~services);
    if (care->service & services) {
        care->service = std::exchange(care->next, uint8_t{0});
    }
    const uint8_t left = care->service;
    if (left == 0) {
        AuthTree::Remove(ctx->ifAuth->interfaces, *care);
        ARP_Free(care);
    }
    Follow(ifIndex, left, ctx);
}

// ---- what user management takes into its care

/// It is in the care of this session, whoever had it in the last one. Who only stands beside user management can't take
/// it from there.
void Serve(uint32_t ifIndex, uint8_t service, uint32_t type, ARP_COMP_CB *ctx)
{
    const uint32_t pid = ctx->senderCid;
    DUX_RBT_TREE &interfaces = ctx->ifAuth->interfaces;
    ARP_EUM_IFAUTH_NODE *care = type != ADD ? AuthTree::Find(interfaces, ifIndex)
                                            : ARP_RBT_FindOrNew<AuthTree, &ARP_EUM_IFAUTH_NODE::ifIndex>(
                                                  interfaces, ifIndex, ARP_MEM_MAIN, ctx);
    const bool isHeld = care && ((care->service | care->next) & ~care->lapses);
    if (!care || (isHeld && ARP_Partner_IsIdleStandIn(pid, ctx) && !ARP_Partner_IsIdleStandIn(care->pid, ctx))) {
        return;
    }
    const bool isSaidAgain = care->lapses & service;  // in whatever order: the last one still holds
    care->lapses &= static_cast<uint8_t>(~service);
    if (type != ADD) {
        End(care, service, ctx);
        return;
    }
    care->pid = pid;
    if (!isSaidAgain && care->service != service) {
        care->next = std::exchange(care->service, service);
    }
    Follow(ifIndex, care->service, ctx);
}

/// The hosts of an interface must be authorised.
void ARP_EUM_ServiceItem(uint32_t, uint32_t ifIndex, uint32_t type, ARP_COMP_CB *ctx)
{
    Serve(ifIndex, ARP_IF_AUTH_HOSTS, type, ctx);
}

/// An interface finds out which of its hosts use its virtual gateway.
void ARP_EUM_ServicePortDetct(uint32_t, uint32_t ifIndex, uint32_t type, ARP_COMP_CB *ctx)
{
    Serve(ifIndex, ARP_IF_AUTH_VLINK, type, ctx);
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

constexpr ARP_MSG_PROC<ServiceProc> SERVICES[] = {
    {1, ARP_EUM_ServiceItem},
    {39, ARP_EUM_ServicePortDetct},
    {94, ARP_EUM_ServiceBd},
};

// ---- bridge domains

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
    if (ARP_ENTRY_IsIncomplete(entry) || !ARP_BUFFER_IsForUsers(ifnet, *entry, ARP_CHANGE_ADD, ctx)) {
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
    return ARP_RESULT_OK;
}

void ARP_EUM_LetCareLapse(ARP_COMP_CB *ctx)
{
    ForCare(ctx, [ctx](ARP_EUM_IFAUTH_NODE &care) {
        care.lapses |= ARP_Partner_IsIdleStandIn(care.pid, ctx) ? 0 : care.service | care.next;
    });
}

void ARP_EUM_KeepCareOf(uint32_t pid, ARP_COMP_CB *ctx)
{
    const bool standsIn = ARP_Partner_GetItemByPid(pid, ctx)->ComType != ARP_COMP_TYPE_EUM;
    ForCare(ctx, [&](ARP_EUM_IFAUTH_NODE &care) { care.lapses = standsIn && care.pid != pid ? care.lapses : 0; });
}

void ARP_EUM_LeaveLapsedCare(ARP_COMP_CB *ctx)
{
    ForCare(ctx, [ctx](ARP_EUM_IFAUTH_NODE &care) {
        if (const uint8_t lapsed = std::exchange(care.lapses, uint8_t{0})) {
            End(&care, lapsed, ctx);
        }
    });
}

void ARP_EUM_LeaveCareOf(uint32_t pid, ARP_COMP_CB *ctx)
{
    ForCare(ctx, [&](ARP_EUM_IFAUTH_NODE &care) {
        if (care.pid == pid) {
            End(&care, care.service | care.next, ctx);
        }
    });
}

uint8_t ARP_EUM_Get_IfAuth(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_EUM_IFAUTH_NODE *care = AuthTree::Find(ctx->ifAuth->interfaces, ifIndex);
    return care ? care->service : uint8_t{0};
}

void ARP_EUM_ResumeCare(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    Follow(ifnet->IfIndex, ARP_EUM_Get_IfAuth(ifnet->IfIndex, ctx), ctx);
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
    if (ifnet->CollectHostFlag == 1) {
        ARP_P_LinkTable2VstmCache(ifnet, 0, ctx);
    }
}

void ARP_EUM_UpdateUserByBDVniUnBinding(ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    ARP_LinkL2BdSuppTbl2VstmCache(bd, ctx);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (ifnet && ifnet->AuthFlag == ARP_IF_AUTH_HOSTS) {
        ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { ProcEntryWithoutVni(ifnet, entry, ctx); });
    } else if (ifnet && ifnet->CollectHostFlag == 1) {
        ARP_P_LinkTable2VstmCache(ifnet, 0, ctx);
    }
}

#include "backup/remote_service.h"

#include <algorithm>
#include <utility>

#include "backup/arp_bas_rbp.h"
#include "backup/arp_bas_rbpadp.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/memory.h"
#include "frame/message.h"

namespace {

constexpr uint32_t HEAD = 20, ITEM = 20;
constexpr uint32_t MOST_ITEMS = 1231;  // in one message

uint32_t ARP_RBP_RB_SrvKeyCmp(const ARP_RBP_SRV_NODE &node, const ARP_RBP_SRV_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.key.profileIndex, key.profileIndex),
                         ARP_RBT_CompareValue(node.key.service, key.service));
}

using Services = ARP_RBT<&ARP_RBP_SRV_NODE::node, ARP_RBP_RB_SrvKeyCmp>;

ARP_LIST &ListOf(uint8_t messageType, ARP_COMP_CB *ctx)
{
    return messageType == ARP_RBP_REGISTER ? ctx->rbp->registrations : ctx->rbp->unregistrations;
}

bool ARP_RBP_IsNeedReqService(const ARP_RBP_CB *profile, const ARP_COMP_CB *ctx)
{
    return profile->BackupId != 0 && !ctx->RecoveryFlag && ARP_HA_IsPrimaryState(ctx) && ctx->rbp->registered;
}

/// What the version service has to know: whether the profile sends, takes or does both.
uint8_t OptionOf(uint8_t state)
{
    return state == ARP_RBP_BACKUP ? 1 : state == ARP_RBP_EQUAL ? 3 : 2;
}

void ARP_RBPADP_BuildSubSrvBody(WireWriter &item, const ARP_RBP_SRV_NODE &node)
{
    item.U16(node.key.service).U16(ITEM - 4).U32(node.key.profileIndex).U16(ARP_RBP_FOR_ARP).U8(node.option).Zeros(9);
}

/// Numbers a message about services and sends it; gives its number, or 0 when it did not leave.
uint32_t ARP_RBPADP_SendMsg(ARP_OutMessage &message, uint8_t messageType, uint32_t pid, ARP_COMP_CB *ctx)
{
    const uint32_t sequence = ctx->rbp->serviceSeqNo;
    const auto length = static_cast<uint16_t>(DMS_MsgLenGet(message.Get()));
    message.Write().U16(length).U8(0).U8(messageType).U32(sequence);
    ARP_Debug_EventForMsg(ARP_DEBUG_SENT, pid, message.Get(), ctx);
    if (message.Send(pid, ARP_SUBINTF_RBS) != 0) {
        return 0;
    }
    ctx->rbp->serviceSeqNo++;
    return sequence;
}

uint32_t ARP_RBPADP_SubService(const ARP_RBP_SRV_NODE &node, ARP_COMP_CB *ctx)
{
    const uint32_t pid = ARP_RBPADP_GetServicePid(ctx);
    if (!pid) {
        return 0;
    }
    ARP_OutMessage message(ARP_RBPADP_FlowCtrlMalloc(pid, HEAD + ITEM, ctx));
    if (!message) {
        return 0;
    }
    WireWriter items = message.Write();
    ARP_RBPADP_BuildSubSrvBody(items.At(HEAD), node);
    if (node.messageType == ARP_RBP_REGISTER) {
        ARP_PADS_BuildRunStateNode(ARP_RUN_RBS_SRV_REG_S, ARP_PADS_START, {pid, node.key.profileIndex}, ctx);
    }
    return ARP_RBPADP_SendMsg(message, node.messageType, pid, ctx);
}

void ARP_RBPADP_DBG_SetSubInfo(ARP_RBP_CB *profile, const ARP_RBP_SRV_NODE &node)
{
    const bool isRegistration = node.messageType == ARP_RBP_REGISTER;
    if (node.key.service == ARP_RBP_SERVICE_CHANNEL) {
        (isRegistration ? profile->SndRegTcpNum : profile->SndUnRegTcpNum)++;
        profile->SndLastTcpSrvType = profile->SndCurTcpSrvType;
        profile->SndCurTcpSrvType = node.messageType;
        return;
    }
    (isRegistration ? profile->SndRegNegNum : profile->SndUnRegNegNum)++;
    profile->SndLastNegSrvType = profile->SndCurNegSrvType;
    profile->SndLastNegSrvOption = profile->SndCurNegSrvOption;
    profile->SndCurNegSrvType = node.messageType;
    profile->SndCurNegSrvOption = node.option;
}

/// Remembers what was asked last of a service, until it is acknowledged.
void ARP_RBP_CreateOrAddSrvNode(const ARP_RBP_SRV_NODE &asked, ARP_COMP_CB *ctx)
{
    const ARP_MEM_HARMLESS harmless(ctx);
    ARP_RBP_SRV_NODE *node =
        ARP_RBT_FindOrNew<Services, &ARP_RBP_SRV_NODE::key>(ctx->rbp->services, asked.key, ARP_MEM_MAIN, ctx);
    if (!node) {
        ctx->rbp->lacksRegistration |= asked.sequence == 0 && asked.messageType == ARP_RBP_REGISTER;
        return;
    }
    ARP_LIST_Remove(ListOf(node->messageType, ctx), node->link);
    node->messageType = asked.messageType;
    node->option = asked.option;
    node->sequence = asked.sequence;
    ARP_LIST_Add(ListOf(node->messageType, ctx), node->link);
}

void ARP_RBPADP_ProcSndMsg(uint8_t messageType, ARP_COMP_CB *ctx)
{
    const ARP_LIST &list = ListOf(messageType, ctx);
    const uint32_t pid = ARP_RBPADP_GetServicePid(ctx);
    auto *node = pid ? ARP_LIST_First<&ARP_RBP_SRV_NODE::link>(list) : nullptr;
    for (uint32_t left = list.count; node;) {
        const uint32_t count = std::min(left, MOST_ITEMS);
        ARP_OutMessage message(ARP_RBPADP_FlowCtrlMalloc(pid, HEAD + count * ITEM, ctx));
        if (!message) {
            return;
        }
        WireWriter items = message.Write();
        items.At(HEAD);
        ARP_RBP_SRV_NODE *const first = node;
        for (uint32_t i = 0; i < count; i++) {
            ARP_RBPADP_BuildSubSrvBody(items, *node);
            node = ARP_LIST_Next<&ARP_RBP_SRV_NODE::link>(list, node);
        }
        const uint32_t sequence = ARP_RBPADP_SendMsg(message, messageType, pid, ctx);
        for (ARP_RBP_SRV_NODE *told = first; told != node; told = ARP_LIST_Next<&ARP_RBP_SRV_NODE::link>(list, told)) {
            told->sequence = sequence;
        }
        if (!sequence) {
            return;
        }
        left -= count;
    }
}

}  // namespace

void ARP_RBP_SubService(ARP_RBP_CB *profile, uint8_t messageType, uint16_t service, ARP_COMP_CB *ctx)
{
    if (!ARP_RBP_IsNeedReqService(profile, ctx)) {
        return;
    }
    const bool tellsRole = messageType == ARP_RBP_REGISTER && service == ARP_RBP_SERVICE_VERSION;
    ARP_RBP_SRV_NODE asked = {.key = {profile->RbpIndex, service},
                              .messageType = messageType,
                              .option = tellsRole ? OptionOf(profile->BackupState) : uint8_t{0}};
    asked.sequence = ARP_RBPADP_SubService(asked, ctx);
    ARP_RBPADP_DBG_SetSubInfo(profile, asked);
    ARP_RBP_CreateOrAddSrvNode(asked, ctx);
}

void ARP_RBP_SubAllService(ARP_RBP_CB *profile, uint8_t messageType, ARP_COMP_CB *ctx)
{
    ARP_RBP_SubService(profile, messageType, ARP_RBP_SERVICE_CHANNEL, ctx);
    ARP_RBP_SubService(profile, messageType, ARP_RBP_SERVICE_VERSION, ctx);
}

void ARP_RBP_SubAllRbpService(ARP_COMP_CB *ctx)
{
    for (ARP_RBP_CB &profile : ARP_RBT_Each<&ARP_RBP_CB::node>(ctx->rbp->profiles)) {
        if (profile.interfaces.count != 0) {
            ARP_RBP_SubAllService(&profile, ARP_RBP_REGISTER, ctx);
        }
    }
}

void ARP_RBP_RepeatServices(ARP_COMP_CB *ctx)
{
    ARP_RBPADP_ProcSndMsg(ARP_RBP_REGISTER, ctx);
    ARP_RBPADP_ProcSndMsg(ARP_RBP_UNREGISTER, ctx);
    if (std::exchange(ctx->rbp->lacksRegistration, false)) {
        ARP_RBP_SubAllRbpService(ctx);
    }
}

void ARP_RBP_DelAllSrvNode(ARP_COMP_CB *ctx)
{
    ctx->rbp->registrations = ctx->rbp->unregistrations = {};
    ARP_RBT_FreeAll<Services>(ctx->rbp->services);
}

void ARP_RBP_RegServMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader told(message);
    const uint8_t flag = told.U8(ARP_MSG_AT_FLAG), messageType = told.U8(ARP_MSG_AT_TYPE);
    const uint32_t sequence = told.U32(4);
    if (!told || !(flag & ARP_MSG_FLAG_ACK)) {
        return;
    }
    const uint32_t pid = DMS_MsgSendCidGet(message);
    ARP_LIST &list = ListOf(messageType, ctx);
    for (ARP_RBP_SRV_NODE &node : ARP_LIST_Each<&ARP_RBP_SRV_NODE::link>(list)) {
        if (messageType == ARP_RBP_REGISTER) {
            ARP_PADS_BuildRunStateNode(ARP_RUN_RBS_SRV_REG_E, ARP_PADS_END, {pid, node.key.profileIndex}, ctx);
        }
        if (node.sequence == sequence) {
            Services::Remove(ctx->rbp->services, node);
            ARP_LIST_Free<&ARP_RBP_SRV_NODE::link>(list, node);
        }
    }
}

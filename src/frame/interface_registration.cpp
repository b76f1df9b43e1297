#include "frame/interface_registration.h"

#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_cor_msg_proc.h"
#include "ifm.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_vlan.h"
#include "statistics/arp_bas_log.h"

namespace {

constexpr uint32_t REGISTRATION = 24;   // bytes; also what a subscription has before its attributes
constexpr uint32_t REGISTER_EVERY = 3;  // ticks, until the interface manager answers
constexpr uint32_t RENEW_EVERY = 1200;  // and afterwards
constexpr uint32_t VLAN_ASKED = 1, VLAN_ENDED = 3;
constexpr uint32_t FLOW_CONTROL_IFM = 4;  // kind of the log

uint32_t InterfaceManager(ARP_COMP_CB *ctx)
{
    return ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_IFM, ctx->LrID, 0, ctx);
}

void Record(uint32_t event, uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddBBoxNode(event, pid, nullptr, 0, nullptr, 0, ctx);
}

uint16_t KeyLength(uint16_t keyType)
{
    return keyType == ARP_IFM_KEY_IF || keyType == ARP_IFM_KEY_SPREAD ? 4 : 8;
}

IFM_KEY KeyOnWire(const ARP_IFM_KEY &key)
{
    IFM_KEY result = {};
    result.keyType = KeyLength(key.KeyType) == 4 ? key.KeyType : uint16_t{ARP_IFM_KEY_VLAN};
    result.keyLength = KeyLength(key.KeyType);
    result.givenType = key.KeyType;
    WireWriter value(result.value, sizeof result.value);
    if (key.KeyType == ARP_IFM_KEY_IF) {
        value.U32(key.IfIndex);
    } else if (key.KeyType == ARP_IFM_KEY_SPREAD) {
        value.U32(key.VsId);
    } else {
        value.U16(key.VlanId).U16(0).U32(key.VsId);
    }
    return result;
}

}  // namespace

uint32_t ARP_MSG_PUB_RegisterIfm(ARP_COMP_CB *ctx)
{
    ARP_IFM_BLOCK &ifm = *ctx->ifm;
    if (ifm.RegisterIfm == 1 && ifm.registerAgain == 0) {
        return 0;
    }
    const uint32_t manager = InterfaceManager(ctx);
    if (manager == 0) {
        return 0;
    }
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, REGISTRATION));
    if (!message) {
        Record(ARP_BB_MSG_NO_MEMORY, manager, ctx);
        return ARP_RESULT_FAIL;
    }
    constexpr uint32_t ZEROS[4] = {};
    IFM_BuildRegisterMsg(ZEROS, 6, message.Get(), REGISTRATION);
    if (message.Send(manager, ARP_SUBINTF_IFM) != 0) {
        Record(ARP_BB_MSG_SEND_FAIL, manager, ctx);
        return ARP_RESULT_FAIL;
    }
    ARP_PADS_BuildRunStateNode(ARP_RUN_IFM_REGISTER_S, ARP_PADS_START, {manager}, ctx);
    if (ifm.registerAgain == 0) {
        ifm.RegisterIfm = 0;
    }
    ifm.RegIfmNum++;
    Record(ARP_BB_REGISTER_SEND, manager, ctx);
    return 0;
}

void ARP_MSG_PUB_CheckIfmRegStatus(ARP_COMP_CB *ctx)
{
    const uint32_t tick = ctx->timer->TimerCnt;
    const bool registered = ctx->ifm->RegisterIfm == 1;
    if (tick % (registered ? RENEW_EVERY : REGISTER_EVERY) != 0) {
        return;
    }
    if (registered) {
        ctx->ifm->registerAgain = 1;
    }
    ARP_MSG_PUB_RegisterIfm(ctx);
}

uint32_t ARP_MSG_PRI_SubsByKeyType(uint32_t unsubscribe, const ARP_IFM_KEY *keys, uint32_t keyCount, uint16_t keyType,
                                   const IFM_ATTRIBUTE *attributes, uint8_t attributeCount, ARP_COMP_CB *ctx)
{
    if (keyCount == 0) {
        return 0;
    }
    const uint32_t manager = InterfaceManager(ctx);
    if (manager == 0) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t length = REGISTRATION + attributeCount * 4 + keyCount * (4 + KeyLength(keyType));
    ARP_OutMessage message(ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, manager, length));
    if (!message) {
        ARP_LOG_MsgFlowCtrl(manager, FLOW_CONTROL_IFM, ctx);
        Record(ARP_BB_MSG_NO_MEMORY, manager, ctx);
        return ARP_MSG_NO_MEMORY;
    }
    constexpr uint32_t ZEROS[4] = {};
    (unsubscribe ? IFM_BuildUnsubscribeMsgHead : IFM_BuildSubscribeMsgHead)(ZEROS, attributes, attributeCount,
                                                                            message.Get(), length);
    for (uint32_t i = 0; i < keyCount; i++) {
        const IFM_KEY key = KeyOnWire(keys[i]);
        if (keyType == ARP_IFM_KEY_VLAN) {
            ARP_SET_VLAN_BIT_MAP_INFO(&keys[i], unsubscribe ? VLAN_ENDED : VLAN_ASKED, ctx);
        } else if (i == 0 && !unsubscribe) {
            ARP_PADS_BuildRunStateNode(ARP_RUN_SUB_IFM_S, ARP_PADS_START,
                                       {keyType, attributes[0].id, keys[0].VsId, keys[0].IfIndex, keys[0].VlanId}, ctx);
        }
        (unsubscribe ? IFM_BuildUnsubscribeMsgBody : IFM_BuildSubscribeMsgBody)(&key, message.Get(), length, 0);
    }
    if (message.Send(manager, ARP_SUBINTF_IFM) != 0) {
        Record(ARP_BB_MSG_SEND_FAIL, manager, ctx);
        return ARP_RESULT_FAIL;
    }
    ARP_MNT_BB_AddText(manager, ctx, "ARP send subscribe msg.");
    return 0;
}

void ARP_MSG_PUB_SetSubsStatus(const ARP_IFM_KEY *key, uint32_t status, ARP_COMP_CB *ctx)
{
    if (!key) {
        return;
    }
    if (key->KeyType == ARP_IFM_KEY_VLAN) {
        const ARP_VLAN_KEY vlan = {key->VlanId, key->VsId};
        ARP_VLAN_SetSubIfmStatus(&vlan, static_cast<uint8_t>(status), ctx);
    }
}

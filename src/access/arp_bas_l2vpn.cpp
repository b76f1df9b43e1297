#include "access/arp_bas_l2vpn.h"

#include "access/arp_bas_dual.h"
#include "access/arp_bas_pkt_srv.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_arpi.h"
#include "frame/memory.h"
#include "frame/message.h"
#include "frame/tree.h"
#include "protocol/arp_bas_packet.h"
#include "security/arp_bas_snp.h"
#include "security/vlan_forwarding.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_bas_stat.h"

namespace {

constexpr uint16_t RELAY_LENGTH = 44;
constexpr uint32_t ITEM_LENGTH = 4 + RELAY_LENGTH, ITEMS_A_MESSAGE = 512;
constexpr uint32_t MOST_PACKETS = 32'768;  // of an application
constexpr uint32_t AGAIN_SECONDS = 5;
constexpr size_t AT_INSTANCE = 4;  // in a packet's L2VPN information

uint32_t CompareKey(const ARP_L2VPN_PKT_NODE &node, const ARP_L2VPN_PKT_KEY &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.key.vrId, key.vrId),
                         ARP_RBT_CompareValue(node.key.ipAddr, key.ipAddr),
                         ARP_RBT_CompareValue(node.key.instanceId, key.instanceId));
}

using PacketTree = ARP_RBT<&ARP_L2VPN_PKT_NODE::node, CompareKey>;
using Applications = ARP_LIST_Each<&ARP_L2VPN_PID_NODE::link>;

uint32_t InstanceOf(const ARP_LINK_INFO &link)
{
    return HostReader(link.aucL2vpnInfo, sizeof link.aucL2vpnInfo).U32(AT_INSTANCE);
}

ARP_L2VPN_PID_NODE *ARP_L2VPN_SearchPidNode(uint32_t pid, ARP_COMP_CB *ctx)
{
    for (ARP_L2VPN_PID_NODE &application : Applications(ctx->l2vpn->applications)) {
        if (application.Pid == pid) {
            return &application;
        }
    }
    return nullptr;
}

void Forget(ARP_L2VPN_PID_NODE &application, ARP_L2VPN_PKT_NODE *node)
{
    PacketTree::Remove(application.packetTree, *node);
    ARP_LIST_Free<&ARP_L2VPN_PKT_NODE::listLink>(application.packets, *node);
}

ARP_L2VPN_PKT_NODE *SearchOrCreate(ARP_L2VPN_PID_NODE &application, const ARP_L2VPN_PKT_KEY &key, ARP_COMP_CB *ctx)
{
    if (ARP_L2VPN_PKT_NODE *node = PacketTree::Find(application.packetTree, key)) {
        return node;
    }
    if (application.packets.count >= MOST_PACKETS) {
        Forget(application, ARP_LIST_Last<&ARP_L2VPN_PKT_NODE::listLink>(application.packets));
    }
    auto *node = ARP_New<ARP_L2VPN_PKT_NODE>(ARP_MEM_MAIN, ctx);
    if (node) {
        node->key = key;
        PacketTree::Add(application.packetTree, *node, key);
        ARP_LIST_AddFirst(application.packets, node->listLink);
    }
    return node;
}

/// Appends a packet to a message, under the application's present number.
void ARP_L2VPN_BuildMsg(WireWriter &out, ARP_L2VPN_PKT_NODE &node, const ARP_L2VPN_PID_NODE &application)
{
    node.NodeTranNo = application.MsgTranNo;
    const uint8_t *info = node.link.aucL2vpnInfo;
    HostReader words(info, sizeof node.link.aucL2vpnInfo);
    out.U16(ARP_PKT_SRV_L2VPN_PACKET).U16(RELAY_LENGTH);
    out.U32(node.key.vrId).U32(node.key.ipAddr).U32(node.link.uiIfIndex);
    out.Bytes(info, 4).U32(words.U32(4)).U32(words.U32(8)).Bytes(info + 12, 4).U32(words.U32(16)).Bytes(info + 20, 4);
    out.Zeros(8);
}

void ARP_L2VPN_SndMsg(ARP_OutMessage &message, uint32_t length, const ARP_L2VPN_PID_NODE &application)
{
    message.Write().U16(static_cast<uint16_t>(length)).U8(0).U8(ARP_PKT_SRV_MESSAGE).U32(application.MsgTranNo);
    static_cast<void>(message.Send(application.Pid, ARP_SUBINTF_ARPI, length));  // told again until it is answered
}

void ARP_L2VPN_RealSnd(ARP_L2VPN_PID_NODE &application, ARP_L2VPN_PKT_NODE &node, ARP_COMP_CB *ctx)
{
    constexpr uint32_t LENGTH = ARP_SERVICE_HEAD + ITEM_LENGTH;
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, LENGTH));
    if (!message) {
        return;
    }
    WireWriter out = message.Write();
    ARP_L2VPN_BuildMsg(out.At(ARP_SERVICE_HEAD), node, application);
    ARP_L2VPN_SndMsg(message, LENGTH, application);
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP RealSnd Msg AppPid=0x%x, MsgLen=0x%x, MsgTranNo=0x%x, SrcIp=0x%x.",
                        application.Pid, LENGTH, application.MsgTranNo, node.key.ipAddr);
    application.MsgTranNo++;
}

/// Tells an application again of all that it has not answered, as far as it takes messages.
void ARP_L2VPN_BatchSnd(ARP_L2VPN_PID_NODE &application, ARP_COMP_CB *ctx)
{
    ARP_L2VPN_PKT_NODE *node = ARP_LIST_First<&ARP_L2VPN_PKT_NODE::listLink>(application.packets);
    while (node) {
        constexpr uint32_t LONGEST = 24'640;
        ARP_OutMessage message(ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, application.Pid, LONGEST));
        if (!message) {
            ARP_LOG_MsgFlowCtrl(application.Pid, ARP_FLOWCTRL_L2VPN, ctx);
            ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MALLOCALL, ctx);
            break;
        }
        ARP_Debug_EventText(0, 0, 0, ctx, "ARP Send BatchSnd Msg AppPid=0x%x, MsgTranNo=0x%x.", application.Pid,
                            application.MsgTranNo);
        WireWriter out = message.Write();
        out.At(ARP_SERVICE_HEAD);
        for (uint32_t i = 0; node && i < ITEMS_A_MESSAGE; i++) {
            ARP_L2VPN_BuildMsg(out, *node, application);
            node = ARP_LIST_Next<&ARP_L2VPN_PKT_NODE::listLink>(application.packets, node);
        }
        ARP_L2VPN_SndMsg(message, static_cast<uint32_t>(out.Length()), application);
    }
    application.MsgTranNo++;
}

void ARP_L2VPN_SendUpdateTimeOut(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    for (ARP_L2VPN_PID_NODE &application : Applications(ctx->l2vpn->applications)) {
        if (application.packets.count != 0) {
            ARP_L2VPN_BatchSnd(application, ctx);
        }
    }
}

}  // namespace

uint32_t ARP_L2VPN_Init(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_L2VPN_DeInit(ARP_COMP_CB *ctx)
{
    ARP_DUAL_DeInit(ctx);
    for (const ARP_L2VPN_PID_NODE &application : Applications(ctx->l2vpn->applications)) {
        ARP_L2VPN_DelByPid(application.Pid, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_L2VPN_ReqSrv(uint32_t pid, ARP_COMP_CB *ctx)
{
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(pid, ctx);
    if (!partner || partner->CompStatus == ARP_PARTNER_GONE) {
        return ARP_RESULT_FAIL;
    }
    ARP_Debug_EventText(0, 0, 0, ctx, "ARP Rcv ReqSrv AppPid=0x%x.", pid);
    if (ARP_L2VPN_SearchPidNode(pid, ctx)) {
        return ARP_RESULT_OK;
    }
    auto *application = ARP_New<ARP_L2VPN_PID_NODE>(ARP_MEM_MAIN, ctx);
    if (!application) {
        return ARP_RESULT_FAIL;
    }
    application->Pid = pid;
    application->MsgTranNo = 1;
    ARP_LIST_AddFirst(ctx->l2vpn->applications, application->link);
    return ARP_RESULT_OK;
}

uint32_t ARP_L2VPN_DelByPid(uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_L2VPN_PID_NODE *application = ARP_L2VPN_SearchPidNode(pid, ctx);
    if (!application) {
        return ARP_RESULT_FAIL;
    }
    ARP_LIST_FreeAll<&ARP_L2VPN_PKT_NODE::listLink>(application->packets);
    ARP_LIST_Free<&ARP_L2VPN_PID_NODE::link>(ctx->l2vpn->applications, *application);
    if (ctx->l2vpn->applications.count == 0) {
        ARP_TIMER_PUB_RemoveTimer(&ctx->l2vpn->updateTimer, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_L2VPN_RcvGratisPkt(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    if (ctx->l2vpn->applications.count == 0) {
        return;
    }
    const ARP_L2VPN_PKT_KEY key = {link->uiVrId, packet->uiSrcIp, InstanceOf(*link)};
    ARP_Debug_EventText(link->uiIfIndex, 0, link->uiVrId, ctx,
                        "ARP Rcv GratisPkt SrcIp=0x%x, IfIndex=0x%x, InstanceId=0x%x.", key.ipAddr, link->uiIfIndex,
                        key.instanceId);
    if (!ctx->l2vpn->updateTimer) {
        ARP_TIMER_PUB_SetTimer(AGAIN_SECONDS, ARP_L2VPN_SendUpdateTimeOut, 0, 0, ARP_TIMER_PERIODIC,
                               &ctx->l2vpn->updateTimer, ctx);
    }
    for (ARP_L2VPN_PID_NODE &application : Applications(ctx->l2vpn->applications)) {
        if (ARP_L2VPN_PKT_NODE *node = SearchOrCreate(application, key, ctx)) {
            node->packet = *packet;
            node->link = *link;
            node->link.pTagList = nullptr;  // it lies in the packet's buffer
            ARP_L2VPN_RealSnd(application, *node, ctx);
        }
    }
}

void ARP_L2VPN_ProAckMsg(uint32_t pid, WireReader value, uint32_t transaction, ARP_COMP_CB *ctx)
{
    constexpr uint8_t SEND_ON = 2;
    if (value.Length() < RELAY_LENGTH) {
        ZEL_Assert("arp_bas_l2vpn", __LINE__, false);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP PKT] ARP_L2VPN_ProAckMsg, msg length error.");
        return;
    }
    const ARP_L2VPN_PKT_KEY key = {value.U32(0), value.U32(4), value.U32(16)};
    const uint8_t prune = value.U8(36);
    ARP_Debug_EventText(0, 0, key.vrId, ctx, "ARP Rcv AckMsg AppPid=0x%x, InstanceId=0x%x, SrcIp=0x%x, PruneRet=0x%x.",
                        pid, key.instanceId, key.ipAddr, prune);
    ARP_L2VPN_PID_NODE *application = ARP_L2VPN_SearchPidNode(pid, ctx);
    if (!application) {
        return;
    }
    ARP_L2VPN_PKT_NODE *node = PacketTree::Find(application->packetTree, key);
    if (!node || node->NodeTranNo != transaction) {
        return;
    }
    if (prune == SEND_ON) {
        node->link.uiVsiWord2 = value.U32(40);
        ARP_SH_TRANS_FwdPkt(ARP_FWD_L2VPN, nullptr, nullptr, &node->packet, &node->link, ctx);
    }
    Forget(*application, node);
}

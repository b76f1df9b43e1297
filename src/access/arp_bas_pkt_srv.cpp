#include "access/arp_bas_pkt_srv.h"

#include "access/application_packets.h"
#include "access/arp_bas_l2vpn.h"
#include "access/stack_announcements.h"
#include "access/watched_gateways.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_sch_msg_arpi.h"
#include "frame/memory.h"
#include "frame/message.h"
#include "frame/tree.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table.h"

namespace {

constexpr size_t AT_TRANSACTION = 4, AT_SEQUENCE = 12, AT_INSTANCE = 16;
constexpr uint16_t WAIT_SECONDS = 5;
constexpr uint32_t MOST_RECORDS = 10;
constexpr uint32_t MOST_TIMEOUTS = 12;  // after a minute nobody waits any more

struct Key {
    uint32_t vrId, vrfIndex, ipAddr;
};

/// An address that applications wait for; it lives while one does.
struct ARP_PKT_SRV_NODE {
    DUX_RBT_NODE node;
    Key key;
    ARP_LIST waiters;  // ARP_PKT_SRV_WAIT_NODE, by pid
};

struct ARP_PKT_SRV_WAIT_NODE {
    ARP_LINK link;
    ARP_PKT_SRV_NODE *node;
    ARP_PKT_SRV_REQUESTER from;
    uint32_t IfIndex;
    uint16_t PeVid, CeVid;
    uint16_t SendTimes;
    uintptr_t timer;
    ARP_PKT_SRV_REQ reply;  // one that could not leave; result 0: none
    uint32_t timeouts;
};

uint32_t CompareKey(const ARP_PKT_SRV_NODE &node, const Key &key)
{
    return ARP_RBT_Order(ARP_RBT_CompareValue(node.key.vrId, key.vrId),
                         ARP_RBT_CompareValue(node.key.vrfIndex, key.vrfIndex),
                         ARP_RBT_CompareValue(node.key.ipAddr, key.ipAddr));
}

using NodeTree = ARP_RBT<&ARP_PKT_SRV_NODE::node, CompareKey>;
using Waiters = ARP_LIST_Each<&ARP_PKT_SRV_WAIT_NODE::link>;

ARP_PKT_SRV_REQ Read(WireReader value)
{
    ARP_PKT_SRV_REQ request{.SrvType = value.U32(0),
                            .AttFlag = value.U32(4),
                            .PktType = value.U8(8),
                            .Vs = value.U32(12),
                            .Vrf = value.U32(16),
                            .If = value.U32(20),
                            .BridgeID = value.U32(24),
                            .SrcIp = value.U32(28),
                            .DstIp = value.U32(32),
                            .SrcMac = value.Mac(36),
                            .DstMac = value.Mac(42),
                            .CeVid = value.U16(48),
                            .PeVid = value.U16(50),
                            .PrunePort = value.U32(52),
                            .SendTimes = value.U16(56),
                            .ExpireTime = value.U16(58),
                            .Result = value.U32(60),
                            .ExtendInfo = {},
                            .appendTlvLen = value.U16(86),
                            .appended = value.From(ARP_PKT_SRV_REQ::LENGTH)};
    value.Copy(64, request.ExtendInfo, sizeof request.ExtendInfo);
    return request;
}

void Write(const ARP_PKT_SRV_REQ &reply, WireWriter &out)
{
    out.U32(reply.SrvType).U32(reply.AttFlag).U8(reply.PktType).Zeros(3);
    out.U32(reply.Vs).U32(reply.Vrf).U32(reply.If).U32(reply.BridgeID).U32(reply.SrcIp).U32(reply.DstIp);
    out.Mac(reply.SrcMac).Mac(reply.DstMac).U16(reply.CeVid).U16(reply.PeVid).U32(reply.PrunePort);
    out.U16(reply.SendTimes).U16(reply.ExpireTime).U32(reply.Result);
    out.Bytes(reply.ExtendInfo, sizeof reply.ExtendInfo).U16(0).U16(reply.appendTlvLen);
    if (reply.appendTlvLen != 0) {
        out.Bytes(reply.appended.Data(), reply.appendTlvLen);
    }
}

/// Names the interface that the application asked about, beside the one that the answer came from.
void SetAskedInterface(ARP_PKT_SRV_REQ &reply, uint32_t ifIndex)
{
    WireWriter(reply.ExtendInfo, sizeof reply.ExtendInfo).U32(ifIndex);
}

/// Notes the value of an item as the newest record; the oldest makes room for it.
void ARP_PKT_SRV_SearchOrCreateRecord(WireReader value, uint32_t pid, uint32_t direction, ARP_COMP_CB *ctx)
{
    ARP_LIST &records = ctx->pktSrv->records;
    ARP_PKT_SRV_RECORD *record = nullptr;
    if (records.count < MOST_RECORDS) {
        record = ARP_New<ARP_PKT_SRV_RECORD>(ARP_MEM_PKT_SRV, ctx);
    } else {
        record = ARP_LIST_Last<&ARP_PKT_SRV_RECORD::link>(records);
        ARP_LIST_Remove(records, record->link);
    }
    if (!record) {
        return;
    }
    *record = {.link = {},
               .Direction = direction,
               .Pid = pid,
               .SrcIp = value.U32(28),
               .DstIp = value.U32(32),
               .SrvType = value.U32(0),
               .AttFlag = value.U32(4),
               .If = value.U32(20),
               .Result = value.U32(60),
               .time = {}};
    DUX_SystimeGet(&record->time);
    ARP_LIST_AddFirst(records, record->link);
}

// ---- waiting for answers

void Free(ARP_PKT_SRV_WAIT_NODE &waiter, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveTimer(&waiter.timer, ctx);
    ARP_LIST_Free<&ARP_PKT_SRV_WAIT_NODE::link>(waiter.node->waiters, waiter);
}

void FreeWhenEmpty(ARP_PKT_SRV_NODE &node, ARP_COMP_CB *ctx)
{
    if (node.waiters.count == 0) {
        NodeTree::Remove(ctx->pktSrv->nodes, node);
        ARP_MEM_Free(&node);
    }
}

void ARP_PKT_SRV_ProcTimeout(uintptr_t waiterAddress, uintptr_t, ARP_COMP_CB *ctx);

void StartTimer(ARP_PKT_SRV_WAIT_NODE &waiter, uint16_t seconds, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_SetTimer(seconds, ARP_PKT_SRV_ProcTimeout, reinterpret_cast<uintptr_t>(&waiter), 0, ARP_TIMER_ONCE,
                           &waiter.timer, ctx);
}

void TellLater(ARP_PKT_SRV_WAIT_NODE &waiter, const ARP_PKT_SRV_REQ &reply, ARP_COMP_CB *ctx)
{
    waiter.reply = reply;
    StartTimer(waiter, WAIT_SECONDS, ctx);
}

/// The application waits on when the reply can't leave now.
void Tell(ARP_PKT_SRV_WAIT_NODE &waiter, const ARP_PKT_SRV_REQ &reply, ARP_COMP_CB *ctx)
{
    if (ARP_PKT_SRV_SendReplyMsg(reply, waiter.from, ctx) == ARP_RESULT_OK || waiter.timeouts == MOST_TIMEOUTS) {
        Free(waiter, ctx);
    } else {
        TellLater(waiter, reply, ctx);
    }
}

void ARP_PKT_SRV_ProcTimeout(uintptr_t waiterAddress, uintptr_t, ARP_COMP_CB *ctx)
{
    auto &waiter = *reinterpret_cast<ARP_PKT_SRV_WAIT_NODE *>(waiterAddress);
    ARP_PKT_SRV_NODE &node = *waiter.node;
    waiter.timer = 0;
    waiter.timeouts++;
    ARP_PKT_SRV_REQ reply = waiter.reply;
    if (reply.Result == 0) {
        reply.Vs = node.key.vrId;
        reply.Vrf = node.key.vrfIndex;
        reply.DstIp = node.key.ipAddr;
        reply.If = waiter.IfIndex;
        reply.PeVid = waiter.PeVid;
        reply.CeVid = waiter.CeVid;
        reply.Result = ARP_PKT_SRV_NO_REPLY;
        SetAskedInterface(reply, waiter.IfIndex);
    }
    Tell(waiter, reply, ctx);
    FreeWhenEmpty(node, ctx);
}

/// Null without memory or timer: nobody may wait forever.
ARP_PKT_SRV_WAIT_NODE *SearchOrCreateWaiter(ARP_PKT_SRV_NODE &node, const ARP_PKT_SRV_REQUESTER &from,
                                            const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    const uint16_t times = request.SendTimes == 0 ? 1 : request.SendTimes;
    for (ARP_PKT_SRV_WAIT_NODE &waiter : Waiters(node.waiters)) {
        if (waiter.from == from && waiter.IfIndex == request.If && waiter.PeVid == request.PeVid &&
            waiter.SendTimes == times) {
            return &waiter;
        }
    }
    auto *waiter = ARP_New<ARP_PKT_SRV_WAIT_NODE>(ARP_MEM_PKT_SRV, ctx);
    if (!waiter) {
        return nullptr;
    }
    waiter->node = &node;
    waiter->from = from;
    waiter->IfIndex = request.If;
    waiter->PeVid = request.PeVid;
    waiter->CeVid = request.CeVid;
    waiter->SendTimes = times;
    ARP_LIST_AddSorted<&ARP_PKT_SRV_WAIT_NODE::link>(
        node.waiters, *waiter, [&](const ARP_PKT_SRV_WAIT_NODE &other) { return other.from.Pid > from.Pid; });
    StartTimer(*waiter, request.ExpireTime == 0 ? WAIT_SECONDS : request.ExpireTime, ctx);
    if (waiter->timer == 0) {
        Free(*waiter, ctx);
        return nullptr;
    }
    return waiter;
}

ARP_PKT_SRV_WAIT_NODE *Await(const Key &key, const ARP_PKT_SRV_REQUESTER &from, const ARP_PKT_SRV_REQ &request,
                             ARP_COMP_CB *ctx)
{
    ARP_PKT_SRV_NODE *node = NodeTree::Find(ctx->pktSrv->nodes, key);
    if (!node) {
        node = ARP_New<ARP_PKT_SRV_NODE>(ARP_MEM_PKT_SRV, ctx);
        if (!node) {
            return nullptr;
        }
        node->key = key;
        NodeTree::Add(ctx->pktSrv->nodes, *node, key);
    }
    ARP_PKT_SRV_WAIT_NODE *waiter = SearchOrCreateWaiter(*node, from, request, ctx);
    FreeWhenEmpty(*node, ctx);
    return waiter;
}

// ---- requests

bool ARP_PKT_SRV_CheckElement(const ARP_PKT_SRV_REQ &request, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!(request.AttFlag & ARP_PKT_SRV_GRATUITOUS) && ARP_PKT_SRV_CheckIPAddr(request.DstIp) != 0) {
        return false;
    }
    if (ifnet) {
        return (request.AttFlag & ARP_PKT_SRV_WHEN_DOWN) || ARP_IFNET_IsUp(ifnet, ctx);
    }
    const bool hasMac = (request.AttFlag & ARP_PKT_SRV_NO_MAC) || !request.SrcMac.IsZero();
    return hasMac && ARP_PKT_SRV_CheckIPAddr(request.SrcIp) == 0;
}

const ARP_TBL_ENTRY *FindOn(const ARP_IFNET *ifnet, const Key &key, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY wanted{.IpAddr = key.ipAddr, .VrIndex = key.vrId, .VrfIndex = key.vrfIndex};
    const ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &wanted, ctx);
    if (!entry || entry->ArpStatusFlag == ARP_TBL_STATUS_FAKE) {
        return nullptr;
    }
    return !(request.AttFlag & ARP_PKT_SRV_SAME_MAC) || entry->MacAddr == request.DstMac ? entry : nullptr;
}

const ARP_TBL_ENTRY *FindEntry(const ARP_IFNET *ifnet, const Key &key, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    if (ifnet) {
        return FindOn(ifnet, key, request, ctx);
    }
    for (const ARP_IFNET &each : ARP_RBT_Each<&ARP_IFNET::node>(ctx->ifnet->interfaces)) {
        if (const ARP_TBL_ENTRY *entry = FindOn(&each, key, request, ctx)) {
            return entry;
        }
    }
    return nullptr;
}

void AnswerFromTable(const ARP_TBL_ENTRY &entry, const Key &key, const ARP_PKT_SRV_REQUESTER &from,
                     const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    ARP_PKT_SRV_REQ reply{};
    reply.Vs = entry.key.VrIndex;
    reply.Vrf = entry.key.VrfIndex;
    reply.If = entry.IfIndex;
    reply.BridgeID = entry.BridgeID;
    reply.DstIp = entry.key.IpAddr;
    reply.DstMac = entry.MacAddr;
    reply.PeVid = entry.PeVid;
    reply.CeVid = entry.CeVid;
    reply.Result = ARP_PKT_SRV_RESOLVED;
    SetAskedInterface(reply, request.If);
    if (ARP_PKT_SRV_SendReplyMsg(reply, from, ctx) == ARP_RESULT_OK) {
        return;
    }
    if (ARP_PKT_SRV_WAIT_NODE *waiter = Await(key, from, request, ctx)) {
        TellLater(*waiter, reply, ctx);
    }
}

uint32_t ARP_PKT_SRV_ProcPlainReq(const ARP_PKT_SRV_REQUESTER &from, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(request.If, ctx);
    if (!ARP_PKT_SRV_CheckElement(request, ifnet, ctx)) {
        return ARP_RESULT_FAIL;
    }
    const Key key =
        ifnet ? Key{ifnet->VrIndex, ifnet->VrfIndex, request.DstIp} : Key{request.Vs, request.Vrf, request.DstIp};
    if (request.SrvType & ARP_PKT_SRV_TABLE) {
        if (const ARP_TBL_ENTRY *entry = FindEntry(ifnet, key, request, ctx)) {
            AnswerFromTable(*entry, key, from, request, ctx);
            return ARP_RESULT_FAIL;
        }
    }
    if ((request.SrvType & (ARP_PKT_SRV_WAIT | ARP_PKT_SRV_TABLE)) && !Await(key, from, request, ctx)) {
        return ARP_RESULT_FAIL;
    }
    return ARP_PKT_SRV_TrySendArpPkt(request, ctx) == 0 ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t Serve(const ARP_PKT_SRV_REQUESTER &from, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx)
{
    if (request.SrvType & ARP_PKT_SRV_RELAY) {
        return ARP_L2VPN_ReqSrv(from.Pid, ctx);
    }
    if (request.SrvType & ARP_PKT_SRV_STACK) {
        return ARP_PKT_SRV_StackReq(from.Pid, request, ctx);
    }
    if (request.SrvType & ARP_PKT_SRV_GATEWAY) {
        return ARP_PKT_SRV_GateWayReq(from, request, ctx);
    }
    return ARP_PKT_SRV_ProcPlainReq(from, request, ctx);
}

/// 0 when the message is to be acknowledged for this item: it was done, and the application wants to know.
uint32_t Acknowledge(const ARP_PKT_SRV_REQ &request, uint32_t result)
{
    return result == ARP_RESULT_OK && (request.SrvType & ARP_PKT_SRV_PACED) ? ARP_RESULT_OK : ARP_RESULT_FAIL;
}

uint32_t ARP_PKT_SRV_ProcPktSrvReq(const ARP_PKT_SRV_REQUESTER &from, WireReader value, ARP_COMP_CB *ctx)
{
    if (value.Length() < ARP_PKT_SRV_REQ::LENGTH) {
        return ARP_RESULT_FAIL;
    }
    const ARP_PKT_SRV_REQ request = Read(value);
    return Acknowledge(request, Serve(from, request, ctx));
}

uint32_t ARP_PKT_SRV_ProcPktSrvCancel(const ARP_PKT_SRV_REQUESTER &from, WireReader value, ARP_COMP_CB *ctx)
{
    if (value.Length() < ARP_PKT_SRV_REQ::LENGTH) {
        ZEL_Assert("arp_bas_pkt_srv", __LINE__, false);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP PKT] ARP_PKT_SRV_ProcPktSrvCancel, msg len error.");
        return ARP_RESULT_FAIL;
    }
    const ARP_PKT_SRV_REQ request = Read(value);
    uint32_t result = ARP_RESULT_OK;
    if (request.SrvType & ARP_PKT_SRV_STACK) {
        result = ARP_PKT_SRV_StackCancel(from.Pid, ctx);
    }
    if (request.SrvType & ARP_PKT_SRV_GATEWAY) {
        result = ARP_PKT_SRV_DelGateWayReqNode(request, from, ctx);
    }
    return Acknowledge(request, result);
}

}  // namespace

uint32_t ARP_PKT_SRV_Init(ARP_COMP_CB *)
{
    return ARP_RESULT_OK;
}

uint32_t ARP_PKT_SRV_DelByPid(uint32_t pid, ARP_COMP_CB *ctx)
{
    ARP_PKT_SRV_FreeGateways(pid, ctx);
    ARP_PKT_SRV_StackCancel(pid, ctx);
    NodeTree::Walk(
        ctx->pktSrv->nodes, [](const ARP_PKT_SRV_NODE &node) { return node.key; },
        [&](ARP_PKT_SRV_NODE &node) {
            for (ARP_PKT_SRV_WAIT_NODE &waiter : Waiters(node.waiters)) {
                if (waiter.from.Pid == pid) {
                    Free(waiter, ctx);
                }
            }
            FreeWhenEmpty(node, ctx);
        });
    return ARP_RESULT_OK;
}

uint32_t ARP_PKT_SRV_DeInit(ARP_COMP_CB *ctx)
{
    ARP_PKG_SRV_FreeCache(ctx);
    ARP_PKT_SRV_FreeGateways(0, ctx);
    ARP_PKT_SRV_StopStack(ctx);
    while (ARP_PKT_SRV_NODE *node = NodeTree::First(ctx->pktSrv->nodes)) {
        for (ARP_PKT_SRV_WAIT_NODE &waiter : Waiters(node->waiters)) {
            Free(waiter, ctx);
        }
        FreeWhenEmpty(*node, ctx);
    }
    ARP_LIST_FreeAll<&ARP_PKT_SRV_RECORD::link>(ctx->pktSrv->records);
    return ARP_RESULT_OK;
}

uint32_t ARP_PKT_SRV_ProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr size_t ITEM_HEAD = 4;
    WireReader told = ARP_MSG_Read(message, ARP_SERVICE_HEAD);
    if (ARP_PKG_SRV_IsCacheOverflow(told, ctx)) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP pkg srv, cache reaches threshold.");
        return ARP_RESULT_OK;
    }
    const ARP_PKT_SRV_REQUESTER from{DMS_MsgSendCidGet(message), told.U32(AT_SEQUENCE), told.U32(AT_INSTANCE)};
    const bool isAck = (told.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK) != 0;
    bool acknowledge = false;
    ctx->pktSrv->atOnce = ARP_PKT_SRV_MOST_AT_ONCE;
    for (size_t at = ARP_SERVICE_HEAD; at + ITEM_HEAD < told.Length();) {
        const uint16_t type = told.U16(at), length = told.U16(at + 2);
        const WireReader value = told.Part(at + ITEM_HEAD, length);
        if (!told) {
            ZEL_Assert("arp_bas_pkt_srv", __LINE__, false);
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "[ARP PKT] ARP_PKT_SRV_ProcMsg, msg length error.");
            return ARP_RESULT_FAIL;
        }
        ARP_MNT_BB_AddBBoxNode(ARP_BB_PKT_SRV_REQUEST, from.Pid, told.Data() + at, ITEM_HEAD + length, &from,
                               sizeof from, ctx);
        ARP_PKT_SRV_SearchOrCreateRecord(value, from.Pid, ARP_PKT_SRV_RECEIVED, ctx);
        if (type == ARP_PKT_SRV_REQUEST) {
            acknowledge |= ARP_PKT_SRV_ProcPktSrvReq(from, value, ctx) == ARP_RESULT_OK;
        } else if (type == ARP_PKT_SRV_CANCEL) {
            acknowledge |= ARP_PKT_SRV_ProcPktSrvCancel(from, value, ctx) == ARP_RESULT_OK;
        } else if (type == ARP_PKT_SRV_L2VPN_PACKET && isAck) {
            ARP_L2VPN_ProAckMsg(from.Pid, value, told.U32(AT_TRANSACTION), ctx);
        }
        at += ITEM_HEAD + length;
    }
    if (acknowledge) {
        ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_PKT_SRV_ProcArpPkt(uint32_t ifIndex, uint32_t fromL2vpn, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                            ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    const Key key{link->uiVrId, ifnet ? ifnet->VrfIndex : 0, packet->uiSrcIp};
    if (ARP_PKT_SRV_NODE *node = NodeTree::Find(ctx->pktSrv->nodes, key)) {
        ARP_PKT_SRV_REQ reply{};
        reply.Vs = key.vrId;
        reply.Vrf = key.vrfIndex;
        reply.If = ifIndex;
        reply.BridgeID = link->uiVlanOrBdId;
        reply.CeVid = link->usCeVid;
        reply.PeVid = link->usPeVid;
        reply.DstIp = packet->uiSrcIp;
        reply.SrcIp = packet->uiDstIp;
        reply.DstMac = packet->aucSrcMac;
        reply.SrcMac = packet->aucDstMac;
        reply.Result = ARP_PKT_SRV_RESOLVED;
        if (fromL2vpn) {
            HostReader info(link->aucL2vpnInfo, sizeof link->aucL2vpnInfo);
            WireWriter(reply.ExtendInfo, sizeof reply.ExtendInfo)
                .U32(info.U32(8))
                .U8(info.U8(12))
                .Zeros(3)
                .U32(info.U32(16));
        }
        for (ARP_PKT_SRV_WAIT_NODE &waiter : Waiters(node->waiters)) {
            if (!fromL2vpn) {
                SetAskedInterface(reply, waiter.IfIndex);
            }
            Tell(waiter, reply, ctx);
        }
        FreeWhenEmpty(*node, ctx);
    }
    ARP_PKT_SRV_ProcGateWayReply(ifIndex, packet->uiSrcIp, ctx);
}

bool ARP_PKT_SRV_CheckSrvNode(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                              ARP_COMP_CB *ctx)
{
    const Key key{link->uiVrId, ifnet ? ifnet->VrfIndex : 0, packet->uiSrcIp};
    return NodeTree::Find(ctx->pktSrv->nodes, key) != nullptr;
}

uint32_t ARP_PKT_SRV_SendReplyMsg(const ARP_PKT_SRV_REQ &reply, const ARP_PKT_SRV_REQUESTER &to, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ITEM = ARP_SERVICE_HEAD + 4;
    const uint32_t length = ITEM + ARP_PKT_SRV_REQ::LENGTH + reply.appendTlvLen;
    if (length > 0xFFFF || reply.appendTlvLen > reply.appended.Length()) {
        return ARP_RESULT_FAIL;
    }
    ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, length));
    if (!message) {
        return ARP_RESULT_FAIL;
    }
    WireWriter out = message.Write();
    out.U16(static_cast<uint16_t>(length)).U8(0).U8(ARP_PKT_SRV_MESSAGE).Zeros(8).U32(to.SequenceNo).U32(to.InstanceId);
    out.U16(ARP_PKT_SRV_REQUEST).U16(static_cast<uint16_t>(length - ITEM));
    Write(reply, out);
    const uint32_t record = ARP_MNT_BB_AddBBoxNode(ARP_BB_PKT_SRV_REPLY, to.Pid, message.Get() + ARP_SERVICE_HEAD,
                                                   length - ARP_SERVICE_HEAD, &to, sizeof to, ctx);
    ARP_PKT_SRV_SearchOrCreateRecord(WireReader(message.Get() + ITEM, length - ITEM), to.Pid, ARP_PKT_SRV_SENT, ctx);
    if (message.Send(to.Pid, ARP_SUBINTF_ARPI) != 0) {
        ARP_MNT_BB_DelBBoxNode(to.Pid, record, ctx);
        return ARP_RESULT_FAIL;
    }
    return ARP_RESULT_OK;
}

#include "access/arp_bas_dual.h"

#include <algorithm>

#include "access/arp_bas_dual_acif.h"
#include "access/arp_bas_dual_inst.h"
#include "access/arp_bas_dual_pw.h"
#include "access/arp_bas_pkt_srv.h"
#include "backup/arp_cor_ha.h"
#include "backup/arp_svr_ha_dual.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/drop_codes.h"
#include "frame/arp_bas_socket.h"
#include "frame/arp_bas_timer.h"
#include "frame/cpu.h"
#include "frame/memory.h"
#include "frame/tellers.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "management/restore.h"
#include "management/setting_classes.h"
#include "protocol/arp_bas_mbuf.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "sock.h"
#include "statistics/arp_stat_drop.h"

namespace {

constexpr uint32_t MOST_PACKETS = 32768, MOST_OF_INTERFACE = 100;
constexpr uint32_t SEND_RATE[] = {500, 250, 125};  // packets a second, by CPU load
constexpr uint16_t CYCLES = 5;                     // how often a packet is sent
constexpr uint32_t CYCLE = 30;                     // seconds between, and up to as many more

/// Spreads what came or changed together.
uint32_t Soon(ARP_COMP_CB *ctx)
{
    constexpr uint32_t WITHIN = 5;
    return ARP_IFNET_RAND(WITHIN, ctx) + 1;
}

bool HasBudget(const ARP_COMP_CB *ctx)
{
    return ctx->dual->cb->PktRate < ctx->dual->cb->PktRateLmt;
}

// ---- sending

struct Outgoing {
    const ARP_DUAL_PKT &packet;
    const ARP_DUAL_PW &pw;
};

void ARP_DUAL_SetCtlInfo(MBUF *buffer, uintptr_t argument, ARP_COMP_CB *ctx)
{
    const auto &[packet, pw] = *reinterpret_cast<const Outgoing *>(argument);
    const ARP_DUAL_FRAME &frame = packet.frame;
    const uint32_t ifIndex = packet.acIf->ifIndex;
    ARP_MBUF_SetVrId(buffer, pw.key.VrId);
    const SOCK_MBUF_CTL control = {.one = 1, .vrfIndex = pw.VrfIndex, .pwType = pw.PWType, .pwIndex = pw.key.PWIndex};
    SOCK_SetMbufCtlInfo_fl(buffer, &control, sizeof control);
    const ARP_LINK_INFO link = {.usCeVid = frame.ceVid,
                                .usPeVid = frame.peVid,
                                .aucSrcMac = frame.srcMac,
                                .aucDstMac = frame.dstMac,
                                .usLinkFlags = ARP_LINK_PRIORITY | ARP_LINK_TAG_FLAG,
                                .ucPePriority = frame.pePriority,
                                .ucCePriority = frame.cePriority,
                                .uiFlowId = ARP_NO_FLOW};
    ARP_MBUF_BuildFwdLinkInfo(buffer, &link, ctx);
    ARP_MBUF_BuildPktSndInfo(buffer, ifIndex, ctx);
    ARP_MBUF_SetProtoType(buffer);
    ARP_MBUF_SetPktPriority(buffer);
    ARP_MBUF_SetDirectionType(buffer);
    MBUF_SetFlag2(buffer, MBUF_FLAG2_PSEUDOWIRE);
    ARP_Debug_EventText(ifIndex, 0, pw.key.VrId, ctx,
                        "ARP DUAL send packt:acIndex = %u, srcIP = %u, dstIP = %u, peVid = %d, ceVid = %d", ifIndex,
                        packet.key.SrcIP, packet.key.DstIP, frame.peVid, frame.ceVid);
}

/// False when the packet has to be sent again.
bool ARP_DUAL_PKT_SendToPW(const ARP_DUAL_PKT &packet, ARP_DUAL_PW *pw, ARP_COMP_CB *ctx)
{
    if (pw->PathState != ARP_DUAL_PATH_UP) {
        ARP_DUAL_PW_RequestPath(pw, ctx);
        return false;
    }
    ctx->dual->cb->PktRate++;
    const Outgoing outgoing = {packet, *pw};
    if (ARP_SOCK_SendPktToSock(ARP_SOCK_GetHandle(pw->key.VrId, ARP_SOCK_PSEUDOWIRE, ctx), packet.frame.data,
                               packet.frame.length, reinterpret_cast<uintptr_t>(&outgoing), ARP_DUAL_SetCtlInfo,
                               ctx) != ARP_RESULT_OK) {
        return false;
    }
    ctx->dual->cb->PktSndCnt++;
    pw->PktSndCnt++;
    return true;
}

/// Sends a packet to the active and the standby pseudowire (ARP_DUAL_SEND_FLAG) where they are up. False when it has to
/// be sent again.
bool ARP_DUAL_PKT_SendByNow(const ARP_DUAL_PKT &packet, uint16_t to, ARP_COMP_CB *ctx)
{
    ARP_DUAL_PW *active = to & ARP_DUAL_TO_ACTIVE ? ARP_DUAL_PW_GetActive(packet.inst) : nullptr;
    ARP_DUAL_PW *standby = to & ARP_DUAL_TO_STANDBY && packet.acIf->ArpDualEbl != ARP_DUAL_DISABLED
                               ? ARP_DUAL_PW_GetStandby(packet.inst)
                               : nullptr;
    const bool isSent = !active || ARP_DUAL_PKT_SendToPW(packet, active, ctx);
    return (!standby || ARP_DUAL_PKT_SendToPW(packet, standby, ctx)) && isSent;
}

// ---- the timer of a saved packet

void ARP_DUAL_PKT_TimeOut(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx);

/// Only the primary board sends.
void StartTimer(ARP_DUAL_PKT *packet, uint32_t seconds, ARP_COMP_CB *ctx)
{
    if (ARP_HA_IsPrimaryState(ctx)) {
        ARP_TIMER_PUB_LocalTwl_SetTimer(seconds, ARP_DUAL_PKT_TimeOut, reinterpret_cast<uintptr_t>(packet), 0,
                                        ARP_TIMER_ONCE, &packet->timer, ctx);
    }
}

/// A packet that has no way waits for one as long as its site is attached.
bool IsOver(const ARP_DUAL_PKT &packet, ARP_COMP_CB *ctx)
{
    if (ARP_DUAL_PW_IsAllDown(packet.inst)) {
        const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(packet.acIf->ifIndex, ctx);
        return !ifnet || !(ifnet->IfStatus & ARP_IF_LINK_UP);
    }
    const uint32_t expireTime = packet.acIf->AcExpireTime;
    return expireTime != 0 && ARP_TIMER_PUB_GetCurSecond() - packet.RecTime >= expireTime;
}

/// Sends a packet when it is due. Gives the seconds until it is sent again; 0: it was sent often enough.
uint32_t ARP_DUAL_PKT_TimeOutPri(ARP_DUAL_PKT *packet, ARP_COMP_CB *ctx)
{
    if (packet->SendTimes == 0) {
        return 0;
    }
    if (!HasBudget(ctx) || !ARP_DUAL_PKT_SendByNow(*packet, packet->SendFlag, ctx)) {
        return Soon(ctx);
    }
    if (--packet->SendTimes == 0) {
        packet->SendFlag = 0;
        return 0;
    }
    return CYCLE + ARP_IFNET_RAND(CYCLE, ctx);
}

/// A packet that expires is looked at until then, whether it is sent or not.
uint32_t ARP_DUAL_PKT_AdjustTimeOutInterval(const ARP_DUAL_PKT &packet, uint32_t interval)
{
    const uint32_t expireTime = packet.acIf->AcExpireTime;
    if (expireTime == 0) {
        return interval;
    }
    const uint32_t age = ARP_TIMER_PUB_GetCurSecond() - packet.RecTime;
    return std::min(interval ? interval : CYCLE, age < expireTime ? expireTime - age : 1);
}

void ARP_DUAL_PKT_TimeOut(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *packet = reinterpret_cast<ARP_DUAL_PKT *>(argument);
    if (IsOver(*packet, ctx)) {
        ARP_DUAL_PKT_Del(packet, ctx);
        return;
    }
    if (packet->needsBackup) {
        packet->needsBackup = false;
        ARP_HA_DUAL_RealBackup(ARP_HA_DUAL_SAVED, packet, ctx);
    }
    const uint32_t interval = ARP_DUAL_PKT_TimeOutPri(packet, ctx);
    if (const uint32_t seconds = ARP_DUAL_PKT_AdjustTimeOutInterval(*packet, interval)) {
        StartTimer(packet, seconds, ctx);
    }
}

// ---- saving

void FreeUnused(ARP_DUAL_ACIF *acIf, ARP_DUAL_INST *inst, ARP_COMP_CB *ctx)
{
    if (acIf) {
        ARP_DUAL_ACIF_CheckDel(acIf, ctx);
    }
    if (inst) {
        ARP_DUAL_INST_CheckDel(inst, ctx);
    }
    ARP_DUAL_CheckDel(ctx);
}

/// Who makes room for a new packet: the one that its instance saved longest ago, else any.
ARP_DUAL_PKT *FindOldest(const ARP_DUAL_INST &inst, const ARP_COMP_CB *ctx)
{
    if (inst.pkts.count != 0) {
        return ARP_LIST_First<&ARP_DUAL_PKT::link>(inst.pkts);
    }
    for (const ARP_DUAL_ACIF &acIf : ARP_RBT_Each<&ARP_DUAL_ACIF::node>(ctx->dual->cb->acIfs)) {
        if (acIf.pkts.count != 0) {
            return ARP_DUAL_PKT_TREE::First(acIf.pkts);
        }
    }
    return nullptr;
}

ARP_DUAL_PKT *Add(ARP_DUAL_ACIF *acIf, ARP_DUAL_INST *inst, const ARP_DUAL_PKT_KEY &key, ARP_COMP_CB *ctx)
{
    auto *packet = ARP_New<ARP_DUAL_PKT>(ARP_MEM_DUAL, ctx);
    if (!packet) {
        return nullptr;
    }
    const bool isFull = acIf->pkts.count >= MOST_OF_INTERFACE || ctx->dual->cb->PktNum >= MOST_PACKETS;
    ARP_DUAL_PKT *oldest = isFull ? FindOldest(*inst, ctx) : nullptr;
    packet->key = key;
    packet->acIf = acIf;
    packet->inst = inst;
    ARP_DUAL_PKT_TREE::Add(acIf->pkts, *packet, key);
    ARP_LIST_Add(inst->pkts, packet->link);
    ctx->dual->cb->PktNum++;
    if (oldest) {
        ARP_DUAL_PKT_Del(oldest, ctx);  // may free what is empty: the new packet is in its place already
    }
    return packet;
}

/// Saves a packet, or gives null without memory. `isNews` tells whether a known one changed, or was not sent any more.
ARP_DUAL_PKT *ARP_DUAL_PKT_Save(ARP_DUAL_ACIF *acIf, ARP_DUAL_INST *inst, const ARP_DUAL_PKT_KEY &key,
                                const ARP_DUAL_FRAME &frame, bool *isNews, ARP_COMP_CB *ctx)
{
    ARP_DUAL_PKT *packet = ARP_DUAL_PKT_TREE::Find(acIf->pkts, key);
    *isNews = packet && (packet->SendTimes == 0 || !(packet->frame == frame));
    if (!packet) {
        packet = Add(acIf, inst, key, ctx);
    }
    if (!packet) {
        FreeUnused(acIf, inst, ctx);
        return nullptr;
    }
    ARP_DUAL_INST *old = packet->inst;
    ARP_LIST_Remove(old->pkts, packet->link);
    ARP_LIST_Add(inst->pkts, packet->link);
    packet->inst = inst;
    ARP_DUAL_INST_CheckDel(old, ctx);
    packet->frame = frame;
    packet->SendTimes = CYCLES;
    packet->SendFlag |= ARP_DUAL_TO_STANDBY;
    packet->RecTime = ARP_TIMER_PUB_GetCurSecond();
    packet->needsBackup = true;
    return packet;
}

// ---- receiving

/// True for what the usual processing has to handle.
bool ARP_DUAL_PKT_CheckPacketInvalid(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->uiIfIndex, ctx);
    if (!ifnet) {
        ARP_STAT_PKT_DROP_Stat(packet, nullptr, link->uiVrId, ARP_DROP_STAT_OTHER, ctx);
        ARP_Debug_Out(ARP_DROP_NO_IF, packet, link, nullptr, ctx);
        return true;
    }
    return ARP_IFNET_IsInterworking(ifnet->ceLocal) ||
           (packet->usOpCode == ARP_OP_REPLY && ARP_PKT_SRV_CheckSrvNode(ifnet, packet, link, ctx)) ||
           ARP_PKT_PUB_CheckArpPktBasic(ifnet, packet, link, ctx) != 0;
}

ARP_DUAL_FRAME ReceivedFrame(const ARP_LINK_INFO &link, const ARP_COMP_CB *ctx)
{
    const auto &received = ctx->packet->current;
    ARP_DUAL_FRAME frame = {.dstMac = link.aucDstMac,
                            .srcMac = link.aucSrcMac,
                            .peVid = link.usPeVid,
                            .ceVid = link.usCeVid,
                            .pePriority = link.ucPePriority,
                            .cePriority = link.ucCePriority};
    frame.length = static_cast<uint16_t>(std::min<size_t>(received.length, sizeof frame.data));
    std::memcpy(frame.data, received.data, frame.length);
    return frame;
}

}  // namespace

bool ARP_DUAL_FRAME::operator==(const ARP_DUAL_FRAME &other) const
{
    return dstMac == other.dstMac && srcMac == other.srcMac && peVid == other.peVid && ceVid == other.ceVid &&
           pePriority == other.pePriority && cePriority == other.cePriority && length == other.length &&
           std::memcmp(data, other.data, ARP_WIRE_LENGTH) == 0;
}

uint32_t ARP_DUAL_Init(ARP_COMP_CB *ctx)
{
    ARP_DUAL_CB *&dual = ctx->dual->cb;
    if (!dual) {
        dual = ARP_New<ARP_DUAL_CB>(ARP_MEM_DUAL, ctx);
        if (!dual) {
            return ARP_RESULT_FAIL;
        }
        ARP_DUAL_AdjustPktSndRateLimit(ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_DUAL_StepUp(ARP_COMP_CB *ctx)
{
    if (!ctx->dual->cb) {
        return;
    }
    for (ARP_DUAL_INST &inst : ARP_RBT_Each<&ARP_DUAL_INST::node>(ctx->dual->cb->insts)) {
        for (ARP_DUAL_PKT &packet : ARP_LIST_Each<&ARP_DUAL_PKT::link>(inst.pkts)) {
            StartTimer(&packet, Soon(ctx), ctx);
        }
    }
}

void ARP_DUAL_CheckDel(ARP_COMP_CB *ctx)
{
    ARP_DUAL_CB *&dual = ctx->dual->cb;
    if (dual && dual->insts.count == 0 && dual->pws.count == 0 && dual->acIfs.count == 0) {
        ARP_Free(dual);
    }
}

void ARP_DUAL_DeInit(ARP_COMP_CB *ctx)
{
    ARP_DUAL_CB *&dual = ctx->dual->cb;
    if (!dual) {
        return;
    }
    for (ARP_DUAL_ACIF &acIf : ARP_RBT_Each<&ARP_DUAL_ACIF::node>(dual->acIfs)) {
        for (ARP_DUAL_PKT &packet : ARP_RBT_Each<&ARP_DUAL_PKT::node>(acIf.pkts)) {
            ARP_TIMER_PUB_LocalTwl_RemoveTimer(&packet.timer, ctx);
        }
        ARP_RBT_FreeAll<ARP_DUAL_PKT_TREE>(acIf.pkts);
    }
    ARP_RBT_FreeAll<ARP_DUAL_ACIF_TREE>(dual->acIfs);
    for (ARP_DUAL_PW &pw : ARP_RBT_Each<&ARP_DUAL_PW::node>(dual->pws)) {
        ARP_LIST_FreeAll<&ARP_TELLER::link>(pw.tellers);
    }
    ARP_RBT_FreeAll<ARP_DUAL_PW_TREE>(dual->pws);
    ARP_RBT_FreeAll<ARP_DUAL_INST_TREE>(dual->insts);
    ARP_Free(dual);
}

uint32_t ARP_DUAL_PKT_Proc(uint32_t instanceId, const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx)
{
    ARP_DUAL_CB *dual = ctx->dual->cb;
    if (!dual || ARP_DUAL_PKT_CheckPacketInvalid(packet, link, ctx)) {
        return ARP_RESULT_FAIL;
    }
    ARP_Debug_LinkPacket(packet, link, ctx);
    dual->PktRcvCnt++;
    ARP_DUAL_INST *inst = ARP_DUAL_INST_TREE::Find(dual->insts, {link->uiVrId, instanceId});
    if (!inst) {
        return ARP_RESULT_FAIL;
    }
    inst->PwPktRcvCnt++;
    if (inst->pws.count == 0) {
        return ARP_RESULT_FAIL;
    }
    bool isNews = false;
    ARP_DUAL_ACIF *acIf = ARP_DUAL_ACIF_SearchOrCreate(link->uiIfIndex, link->uiVrId, ctx);
    ARP_DUAL_PKT *saved = acIf ? ARP_DUAL_PKT_Save(acIf, inst, {packet->uiSrcIp, packet->uiDstIp},
                                                   ReceivedFrame(*link, ctx), &isNews, ctx)
                               : nullptr;
    if (!saved || (saved->timer.Running() && !isNews)) {
        return ARP_RESULT_OK;
    }
    const bool hasBudget = HasBudget(ctx);
    if (!saved->timer.Running() || !hasBudget) {
        StartTimer(saved, Soon(ctx), ctx);
    }
    if (hasBudget) {
        ARP_DUAL_PKT_SendByNow(*saved, ARP_DUAL_TO_STANDBY, ctx);
    }
    return ARP_RESULT_OK;
}

void ARP_DUAL_BeginSecond(ARP_COMP_CB *ctx)
{
    if (ctx->dual->cb) {
        ctx->dual->cb->PktRate = 0;
    }
}

void ARP_DUAL_AdjustPktSndRateLimit(ARP_COMP_CB *ctx)
{
    if (ctx->dual->cb) {
        ctx->dual->cb->PktRateLmt = SEND_RATE[ctx->cpu->Leverl];
    }
}

void ARP_DUAL_PKT_SetSendFlag(ARP_DUAL_INST *inst, ARP_COMP_CB *ctx)
{
    for (ARP_DUAL_PKT &packet : ARP_LIST_Each<&ARP_DUAL_PKT::link>(inst->pkts)) {
        packet.SendTimes = CYCLES;
        packet.SendFlag |= ARP_DUAL_TO_ACTIVE | ARP_DUAL_TO_STANDBY;
        if (packet.acIf->ArpDualEbl != ARP_DUAL_DISABLED) {
            StartTimer(&packet, Soon(ctx), ctx);
            continue;
        }
        if (HasBudget(ctx)) {
            ARP_DUAL_PKT_SendByNow(packet, ARP_DUAL_TO_ACTIVE, ctx);
        }
        StartTimer(&packet, 1, ctx);
    }
}

void ARP_DUAL_PKT_FlushTimerByModifyExpTime(ARP_DUAL_PKT *packet, ARP_COMP_CB *ctx)
{
    packet->RecTime = ARP_TIMER_PUB_GetCurSecond();
    StartTimer(packet, 1, ctx);
}

void ARP_DUAL_PKT_Del(ARP_DUAL_PKT *packet, ARP_COMP_CB *ctx)
{
    ARP_DUAL_ACIF *acIf = packet->acIf;
    ARP_DUAL_INST *inst = packet->inst;
    ARP_HA_DUAL_RealBackup(ARP_HA_DUAL_FORGOTTEN, packet, ctx);
    ARP_TIMER_PUB_LocalTwl_RemoveTimer(&packet->timer, ctx);
    ARP_DUAL_PKT_TREE::Remove(acIf->pkts, *packet);
    ARP_LIST_Free<&ARP_DUAL_PKT::link>(inst->pkts, *packet);
    ctx->dual->cb->PktNum--;
    FreeUnused(acIf, inst, ctx);
}

void ARP_DUAL_PKT_HAUpdate(const ARP_DUAL_RECORD &record, ARP_COMP_CB *ctx)
{
    ARP_DUAL_INST *inst = ARP_DUAL_INST_SearchOrCreate({record.vrId, record.instanceId}, ctx);
    ARP_DUAL_ACIF *acIf = inst ? ARP_DUAL_ACIF_SearchOrCreate(record.ifIndex, record.vrId, ctx) : nullptr;
    if (!acIf) {
        FreeUnused(nullptr, inst, ctx);
        return;
    }
    if (acIf->AcExpireTime == 0) {
        constexpr uint8_t INTERFACE = 1;  // field
        ARP_SH_CFG_RestoreByField(ARP_SETTING_DUAL_HOMING, INTERFACE, record.ifIndex, ctx);
    }
    bool isNews = false;
    if (ARP_DUAL_PKT *packet = ARP_DUAL_PKT_Save(acIf, inst, record.key, record.frame, &isNews, ctx)) {
        packet->toldBy = ctx->backup->heard.last;
    }
}

void ARP_DUAL_PKT_HADel(const ARP_DUAL_RECORD &record, ARP_COMP_CB *ctx)
{
    const ARP_DUAL_ACIF *acIf = ARP_DUAL_ACIF_GetNode(record.ifIndex, ctx);
    if (ARP_DUAL_PKT *packet = acIf ? ARP_DUAL_PKT_TREE::Find(acIf->pkts, record.key) : nullptr) {
        ARP_DUAL_PKT_Del(packet, ctx);
    }
}

#include "security/arp_bas_arp_link.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_timer.h"
#include "frame/memory.h"
#include "frame/wire.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/link_reports.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/arp_bas_log.h"
#include "table/arp_bas_policy.h"

namespace {

constexpr int32_t NOT_KNOWN = -1, DOWN = 0, UP = 1;
constexpr uint32_t ANY_PACKET = 0;  // DetectMode

ARP_LINK_NODE *ARP_LINK_GetLinkDataByIfKey(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    return ARP_LINK_TREE::Find(ctx->link->links, ifIndex);
}

ARP_LINK_NODE *ARP_LINK_CreateLinkDetect(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    auto *link = ARP_New<ARP_LINK_NODE>(ARP_MEM_SECURITY, ctx);
    if (!link) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_MALLOC fail ");
        return nullptr;
    }
    link->IfIndex = ifIndex;
    link->LinkState = NOT_KNOWN;
    return link;
}

void ARP_LINK_FreeData(ARP_LINK_NODE *link, ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_RemoveMsTimer(&link->uiDetectTimerId, ctx);
    ARP_LINK_TREE::Remove(ctx->link->links, *link);
    ARP_Free(link);
}

void ARP_LINK_SetV4State(ARP_LINK_NODE *link, int32_t state, ARP_COMP_CB *ctx)
{
    if (link->LinkState == state) {
        return;
    }
    ARP_Debug_EventText(link->IfIndex, 0, 0, ctx, "[ARP]ARP_LINK_SetV4State, Ifindex=0x%x, uiLinkState=0x%x",
                        link->IfIndex, static_cast<uint32_t>(state));
    link->LinkState = state;
    ARP_DIAGLOG_LinkChg(link->IfIndex, static_cast<uint32_t>(state), ctx);
    ARP_IFM_LinkDtcNotify(link, ctx);
}

/// The primary address when it shares a network with the detected one, or else what any request would leave from.
uint32_t ARP_LINK_GetIpAddrByNet(const ARP_IFNET *ifnet, uint32_t targetIp, ARP_COMP_CB *ctx)
{
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        if (policy.policyType == ARP_POLICY_TYPE_IF && policy.matchType == ARP_POLICY_MATCH_ADDRESS && policy.primary &&
            ((policy.ipAddr ^ targetIp) & policy.ipMask) == 0) {
            return policy.ipAddr;
        }
    }
    ARP_IF_POLICY source{};
    return ARP_POLICY_GetIpAddrByNet(ifnet->IfIndex, targetIp, &source, ctx) == 0 ? source.ipAddr : 0;
}

/// False while this board can send nothing at all, whatever the link does.
bool ARP_LINK_SendDetectPkt(ARP_LINK_NODE *link, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!(ifnet->IfStatus & ARP_IF_PORT_UP) || (link->DetectMode == ANY_PACKET && !ARP_IFNET_IsUp(ifnet, ctx))) {
        return true;
    }
    const uint32_t source = ARP_LINK_GetIpAddrByNet(ifnet, link->DetectIpAddr, ctx);
    if (source == 0) {
        return true;
    }
    link->uiDetectSrcAddr = source;
    return ARP_PACKET_SendRequest(ifnet, link->DetectIpAddr, source, ifnet->MacAddr, ctx) != ARP_SEND_NO_WAY;
}

/// One more request for the detected address. One that the link's state holds back counts too: the link doesn't work
/// then either.
void Ask(ARP_LINK_NODE *link, ARP_COMP_CB *ctx)
{
    if (link->uiSrvAck == 0) {
        ARP_Debug_ErrorText(link->IfIndex, 0, 0, ctx, "Not add service success!");
        return;
    }
    if (const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(link->IfIndex, ctx)) {
        link->CurrentTimes += ARP_LINK_SendDetectPkt(link, ifnet, ctx);
    }
}

void ARP_LINK_SendRequest_TimeOut(uintptr_t argument, uintptr_t, ARP_COMP_CB *ctx)
{
    auto *link = reinterpret_cast<ARP_LINK_NODE *>(argument);
    if (link->uiSrvAck != 0 && link->CurrentTimes >= link->DetectTimes) {
        ARP_LINK_SetV4State(link, DOWN, ctx);
        link->CurrentTimes = 0;
    }
    Ask(link, ctx);
}

void StartTimer(ARP_LINK_NODE *link, ARP_COMP_CB *ctx)
{
    if (link->uiDetectTimerId == 0) {
        ARP_TIMER_PUB_SetMsTimer(link->DetectInterval, ARP_LINK_SendRequest_TimeOut, reinterpret_cast<uintptr_t>(link),
                                 0, ARP_TIMER_PERIODIC, &link->uiDetectTimerId, ctx);
    }
}

struct Settings : HostReader {
    explicit Settings(const uint8_t *record) : HostReader(record, 18) {}

    uint32_t ifIndex = U32(0);
    uint8_t mode = U8(4), times = U8(5);
    uint32_t interval = U32(6), ipAddr = U32(10);
};

/// Takes settings over. A timer that runs begins anew with a new interval.
void Apply(const Settings &told, ARP_LINK_NODE *link, ARP_COMP_CB *ctx)
{
    if (link->DetectInterval != told.interval && link->uiDetectTimerId != 0) {
        ARP_TIMER_PUB_ResetMsTimer(link->uiDetectTimerId, told.interval, ctx);
    }
    link->DetectInterval = told.interval;
    link->DetectIpAddr = told.ipAddr;
    link->DetectTimes = told.times;
    link->DetectMode = told.mode;
    link->CurrentTimes = 0;
}

}  // namespace

uint32_t ARP_LINK_Init(ARP_COMP_CB *)
{
    return 0;
}

uint32_t ARP_LINK_DeInit(ARP_COMP_CB *ctx)
{
    while (ARP_LINK_NODE *link = ARP_LINK_TREE::First(ctx->link->links)) {
        ARP_LINK_FreeData(link, ctx);
    }
    return 0;
}

void ARP_LINK_StepDown(ARP_COMP_CB *ctx)
{
    for (ARP_LINK_NODE &link : ARP_RBT_Each<&ARP_LINK_NODE::node>(ctx->link->links)) {
        ARP_TIMER_PUB_RemoveMsTimer(&link.uiDetectTimerId, ctx);
        link.CurrentTimes = 0;
        link.uiSrvAck = 0;
        link.LinkState = link.LinkState == DOWN ? NOT_KNOWN : link.LinkState;
    }
}

bool ARP_LINK_IsDetectEnable(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return ifnet && ARP_LINK_GetLinkDataByIfKey(ifnet->IfIndex, ctx);
}

void ARP_LINK_ProcArpPkt(uint32_t ifIndex, const ARP_PKT_HDR *packet, ARP_COMP_CB *ctx)
{
    ARP_LINK_NODE *link = ARP_LINK_GetLinkDataByIfKey(ifIndex, ctx);
    if (!link) {
        return;
    }
    const bool proves = link->DetectMode == ANY_PACKET || packet->usOpCode == ARP_OP_REPLY;
    if (link->uiSrvAck == 0 || packet->uiSrcIp != link->DetectIpAddr || !proves) {
        ARP_Debug_ErrorText(ifIndex, 0, 0, ctx, "receive arp pkt but not process arp link");
        return;
    }
    link->CurrentTimes = 0;
    ARP_LINK_SetV4State(link, UP, ctx);
}

void ARP_LINK_ProcSrvAck(uint32_t ifIndex, uint32_t ack, ARP_COMP_CB *ctx)
{
    ARP_LINK_NODE *link = ARP_LINK_GetLinkDataByIfKey(ifIndex, ctx);
    if (!link) {
        return;
    }
    if (ack == 0) {
        link->CurrentTimes = 0;
        link->uiSrvAck = 0;
        return;
    }
    link->uiSrvAck++;
    Ask(link, ctx);
    StartTimer(link, ctx);
}

uint32_t ARP_SH_CFG_Create_StatusDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const Settings told(record);
    ARP_LINK_NODE *link = ARP_LINK_TREE::FindOrAdd(ctx->link->links, told.ifIndex,
                                                   [&] { return ARP_LINK_CreateLinkDetect(told.ifIndex, ctx); });
    if (!link) {
        return 0;
    }
    Apply(told, link, ctx);
    ARP_IFM_LinkDetctSrv(link, 1, ctx);
    Ask(link, ctx);
    StartTimer(link, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Set_StatusDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message)
{
    const Settings told(record);
    ARP_LINK_NODE *link = ARP_LINK_GetLinkDataByIfKey(told.ifIndex, ctx);
    if (!link) {
        return ARP_SH_CFG_Create_StatusDetect(ctx, record, message);
    }
    const bool asksNow =
        link->DetectIpAddr != told.ipAddr || (link->DetectMode != told.mode && told.mode != ANY_PACKET);
    Apply(told, link, ctx);
    if (asksNow) {
        Ask(link, ctx);
    }
    StartTimer(link, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Delete_StatusDetect(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (ARP_LINK_NODE *link = ARP_LINK_GetLinkDataByIfKey(Settings(record).ifIndex, ctx)) {
        ARP_IFM_LinkDetctSrv(link, 0, ctx);
        ARP_LINK_FreeData(link, ctx);
    }
    return 0;
}

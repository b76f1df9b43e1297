#include "frame/arp_sch_msg_dispatch.h"

#include <iterator>
#include <utility>

#include "access/arp_bas_dual.h"
#include "access/arp_bas_eum.h"
#include "access/arp_bas_nat.h"
#include "access/interface_authorisation.h"
#include "backup/arp_bas_bim.h"
#include "backup/arp_bas_ha.h"
#include "backup/arp_bas_rbp_msg.h"
#include "backup/arp_cor_bim.h"
#include "backup/arp_cor_ha.h"
#include "backup/remote_received.h"
#include "backup/remote_service.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "forwarding/arp_bas_fei.h"
#include "forwarding/arp_bas_fes.h"
#include "forwarding/arp_bas_svr_fes.h"
#include "forwarding/engine_verification.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_bas_pipe.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_core.h"
#include "frame/arp_sch_msg_arpi.h"
#include "frame/cpu.h"
#include "frame/engine_reports.h"
#include "frame/interface_registration.h"
#include "frame/jobs.h"
#include "frame/partner_changes.h"
#include "frame/route_manager.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "interface/arp_sch_msg_ifm.h"
#include "management/framework_messages.h"
#include "mlag/arp_bas_dfs_common.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "mlag/link_failover.h"
#include "overlay/arp_bas_evpn_vstm.h"
#include "overlay/arp_bas_vstm.h"
#include "overlay/arp_bas_vstm_consumer.h"
#include "overlay/arp_bas_vxlan_fsm.h"
#include "overlay/arp_vstm_producer.h"
#include "overlay/arp_vstm_producer_fsm.h"
#include "overlay/still_local_hosts.h"
#include "protocol/arp_bas_msg_snd.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/arp_cor_constant_send.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol.h"
#include "protocol/duplicate_macs.h"
#include "statistics/arp_bas_log.h"
#include "statistics/arp_cor_pm.h"
#include "statistics/arp_cor_telemetry.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_table_cfg.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr size_t HEAD_LENGTH = 8;  // what every message of most families has

using MessageProc = void (*)(const ZEL_MSG *message, ARP_COMP_CB *ctx);

template <class Row, size_t Rows>
const Row *FindRow(const Row (&table)[Rows], uint32_t code)
{
    for (const Row &row : table) {
        if (row.code == code) {
            return &row;
        }
    }
    return nullptr;
}

// ---- forwarding engine (14)

struct FesMessage {
    const ZEL_MSG *whole;
    WireReader told;
    uint32_t sender;
    ARP_PARTNER_ITEM *partner;
    ARP_COMP_CB *ctx;

    HostReader Body() const
    {
        return HostReader(told.Data(), told.Length()).From(16);
    }
};

struct FesRow {
    uint32_t code;
    uint32_t shortest;
    bool onlyAck;
    void (*proc)(const FesMessage &message);
};

constexpr uint8_t FES_NOTIFY = 23, FES_SERVICE_NOTIFY = 35;

constexpr FesRow ARP_FES_MSG_TYPE[] = {
    {2, 22, false, [](const FesMessage &m) { ARP_FES_ProcFesSubMsg(m.Body(), m.sender, m.ctx); }},
    {3, 22, false, [](const FesMessage &m) { ARP_FES_ProcFesUnsubMsg(m.Body(), m.sender, m.ctx); }},
    {14, 18, false, [](const FesMessage &m) { ARP_FES_ProcFesVerifyReqMsg(m.whole, m.sender, m.ctx); }},
    {17, 18, false, [](const FesMessage &m) { ARP_FES_ProcFesSmoothReqMsg(m.Body(), m.sender, m.ctx); }},
    {18, 22, true, [](const FesMessage &m) { ARP_FES_ProcFesSmoothStartAckMsg(m.Body(), m.sender, m.ctx); }},
    {19, 22, true, [](const FesMessage &m) { ARP_FES_ProcFesSmoothEndAckMsg(m.Body(), m.sender, m.ctx); }},
    {22, 26, false, [](const FesMessage &m) { ARP_FES_ProcFesSeqErrMsg(m.Body(), m.sender, m.ctx); }},
    {FES_NOTIFY, 8, false,
     [](const FesMessage &m) { ARP_SH_DISPATCH_ProcFesNotifyMsg(WireReader(m.told).From(16), m.ctx); }},
    {FES_SERVICE_NOTIFY, 24, false,
     [](const FesMessage &m) { ARP_FES_ProcServiceNotifyMsg(m.whole, m.partner, m.ctx); }},
    {41, 8, false, [](const FesMessage &m) { ARP_FES_ProcVerifyStopReqMsg(m.whole, m.sender, m.ctx); }},
    {42, 8, false, [](const FesMessage &m) { ARP_FES_ProcVerifyDataStopAckMsg(m.whole, m.sender, m.ctx); }},
};

void ARP_SH_DISPATCH_FesMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader told = ARP_MSG_Read(message, HEAD_LENGTH);
    if (!told.Length() || !ARP_MSG_IsFromPartner(message, ctx)) {
        return;
    }
    const uint32_t sender = DMS_MsgSendCidGet(message);
    ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(sender, ctx);
    const uint8_t type = told.U8(ARP_MSG_AT_TYPE);
    const bool isAck = (told.U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK) != 0;
    const FesRow *row = FindRow(ARP_FES_MSG_TYPE, type);
    if (row && told.Length() < row->shortest) {
        return;
    }
    ARP_FES_SaveMsgTransNo(sender, told.U32(4), ctx);
    ARP_PADS_CountMsg(ARP_MSG_FROM_FES, ctx);
    const bool isGranted = partner->ServiceState == 0 || type == FES_NOTIFY || type == FES_SERVICE_NOTIFY;
    if (row && isGranted && (isAck || !row->onlyAck)) {
        row->proc({message, told, sender, partner, ctx});
    }
}

// ---- forwarding engines (39), the other board (70)

void ARP_SH_DISPATCH_FeiMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr uint8_t NOTIFY_EVENT = 9;
    if (ctx->CompWorkMode == ARP_HA_PRIMARY && ARP_MSG_Read(message).U8(ARP_MSG_AT_TYPE) == NOTIFY_EVENT) {
        ARP_BAS_FEI_ProcNotifyEventMsg(message, ctx);
    }
}

void ARP_SH_DISPATCH_ArpHaMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr uint8_t RECORDS = 3, ENTRIES = 4;
    constexpr size_t BODY = 12;
    WireReader told = ARP_MSG_Read(message);
    const uint8_t stream = told.U8(ARP_MSG_AT_TYPE);
    if (!told || !ARP_MSG_IsFromPartner(message, ctx)) {
        return;
    }
    if (stream == RECORDS && told.Length() >= 16) {
        ARP_HA_ProcBackupMsg(message, told.From(BODY), ctx);
    } else if (stream == ENTRIES && told.Length() >= 24) {
        ARP_HA_ProcNewBackupMsg(message, told.From(BODY), ctx);
    }
}

// ---- user management (114), remote backup (144)

constexpr uint8_t EUM_PUSH_BEGIN = 3, EUM_PUSH_CHANGE = 7;
constexpr uint8_t EUM_SEQUENCE_ERROR_ACK = 6;  // the only one that may have a shorter head

constexpr ARP_MSG_PROC<MessageProc> ARP_EUM_MSG_TYPE[] = {
    {0, ARP_EUM_ProcPdcRegMsg},
    {1, [](const ZEL_MSG *message, ARP_COMP_CB *ctx) { ARP_EUM_ProcServiceMsg(message, 1, ctx); }},
    {2, [](const ZEL_MSG *message, ARP_COMP_CB *ctx) { ARP_EUM_ProcServiceMsg(message, 2, ctx); }},
    {3, ARP_EUM_ProcPushBeginMsg},
    {4, ARP_EUM_ProcBatchPushDataMsg},
    {5, ARP_EUM_ProcPushEndMsg},
    {EUM_SEQUENCE_ERROR_ACK, ARP_EUM_ProcSeqNumErrorAckMsg},
    {7, ARP_EUM_ProcRealPushDataMsg},
    {8, ARP_EUM_ProcNotifyUserMsg},
    {11, ARP_EUM_ProcCsmRegMsg},
};

void ARP_SH_DISPATCH_EumMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint8_t type = WireReader(message).U8(ARP_MSG_AT_TYPE);
    WireReader told = ARP_MSG_Read(message, type == EUM_SEQUENCE_ERROR_ACK ? HEAD_LENGTH : ARP_EUM_HEAD);
    if (!told.Length()) {
        return;
    }
    const uint32_t sender = DMS_MsgSendCidGet(message);
    ARP_Debug_EventForMsg(ARP_DEBUG_RECEIVED, sender, message, ctx);
    ARP_MNT_BB_AddBB_BMode(ARP_BB_EUM_RECEIVE, sender, message, told.Length(), nullptr, 0, ctx);
    const bool isPush = type >= EUM_PUSH_BEGIN && type <= EUM_PUSH_CHANGE;  // it would end the users of another one
    if (!ARP_MSG_IsFromPartner(message, ctx) || (isPush && ARP_Partner_IsIdleStandIn(sender, ctx))) {
        return;
    }
    ARP_PADS_CountMsg(ARP_MSG_FROM_EUM, ctx);
    if (const MessageProc proc = ARP_FindProc(ARP_EUM_MSG_TYPE, type)) {
        proc(message, ctx);
    }
}

struct RbsMessage {
    uint8_t type;
    uint8_t shortest;
    MessageProc proc;
};

constexpr RbsMessage RBS_MESSAGES[] = {
    {1, 8, ARP_RBP_RegisterMsg},
    {3, 8, ARP_RBP_RegServMsg},
    {4, 8, ARP_RBP_RegServMsg},
    {5, 20,
     [](const ZEL_MSG *message, ARP_COMP_CB *ctx) {
         ARP_RBP_StateNotifyMsg(message, ctx);
         ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
     }},
    {6, 24, ARP_RBP_BackupDataMsg},
    {7, 20,
     [](const ZEL_MSG *message, ARP_COMP_CB *ctx) {
         if (ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx) == 0) {
             ARP_RBP_BackupNotifyMsg(message, ctx);
         }
     }},
    {8, 22,
     [](const ZEL_MSG *message, ARP_COMP_CB *ctx) {
         if (ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx) == 0) {
             ARP_RBP_ProcErrorNotifyMsg(message, ctx);
         }
     }},
};

void ARP_SH_DISPATCH_RbsMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    WireReader told = ARP_MSG_Read(message, HEAD_LENGTH);
    if (!told.Length()) {
        return;
    }
    ARP_Debug_EventForMsg(ARP_DEBUG_RECEIVED, DMS_MsgSendCidGet(message), message, ctx);
    const uint8_t type = told.U8(ARP_MSG_AT_TYPE);
    for (const RbsMessage &row : RBS_MESSAGES) {
        if (row.type == type && told.Length() >= row.shortest && ARP_MSG_IsFromPartner(message, ctx)) {
            row.proc(message, ctx);
        }
    }
}

// ---- tunnels (103), host routes (176)

void ARP_SH_DISPATCH_L2vpnMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (!ARP_MSG_IsFromPartner(message, ctx)) {
        return;
    }
    const uint32_t sender = DMS_MsgSendCidGet(message);
    for (ARP_BlockWalk blocks(message); blocks.Next();) {
        const uint32_t event = ARP_VXLAN_GetInnerEvt(blocks.Type(), ctx);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "L2vpnMsg_Proc, msgType: %u, eventType: %s", blocks.Type(),
                           ARP_VXLAN_GetInnerEventStr(event));
        if (event != ARP_VXLAN_NO_EVENT) {
            ARP_VXLAN_FsmHandle(event, ARP_Partner_GetItemByPid(sender, ctx), {message, blocks.block}, ctx);
        }
    }
}

using BlockProc = void (*)(WireReader block, ARP_COMP_CB *ctx);

constexpr ARP_MSG_PROC<BlockProc> VSTM_CONSUMER[] = {
    {12, [](WireReader block, ARP_COMP_CB *ctx) { ARP_VSTM_ProcApplyServiceAckMsg(block, ctx); }},
    {14, [](WireReader block, ARP_COMP_CB *ctx) { ARP_VSTM_ProcSubVniAckMsg(block, ctx); }},
    {15, [](WireReader block, ARP_COMP_CB *ctx) { ARP_VSTM_ProcSubVniAckMsg(block, ctx); }},
    {19, [](WireReader block, ARP_COMP_CB *ctx) { ARP_EVPN_VSTM_ProcRealUpdateMsg(block, ctx); }},
    {20, [](WireReader block, ARP_COMP_CB *ctx) { ARP_EVPN_VSTM_ProcBatchBeginMsg(block, ctx); }},
    {21, [](WireReader block, ARP_COMP_CB *ctx) { ARP_EVPN_VSTM_ProcBatchUpdateMsg(block, ctx); }},
    {22, [](WireReader block, ARP_COMP_CB *ctx) { ARP_EVPN_VSTM_ProcBatchEndMsg(block, ctx); }},
    {24,
     [](WireReader block, ARP_COMP_CB *ctx) {
         ARP_EVPN_VSTM_ProcSeqErrAck(block, ctx);
         ARP_VSTM_ProcHostNoChangeAck(block, ctx);
     }},
    {25, [](WireReader block, ARP_COMP_CB *ctx) { ARP_VSTM_ProcVerifyRequestAckMsg(block, ctx); }},
};

void ARP_SH_DISPATCH_VstmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (!ARP_MSG_Read(message, HEAD_LENGTH).Length() || !ARP_MSG_IsFromPartner(message, ctx)) {
        return;
    }
    ARP_PADS_CountMsg(ARP_MSG_FROM_VSTM, ctx);
    ARP_PARTNER_ITEM *service = ARP_Partner_GetItemByPid(DMS_MsgSendCidGet(message), ctx);
    const bool isHeard = ARP_Partner_IsHeard(service, ctx);
    for (ARP_BlockWalk blocks(message); blocks.Next();) {
        if (!isHeard) {
            ARP_P_Vstm_PostponeRequest(service, blocks.block, ctx);
            return;
        }
        // Of two types the acknowledgement is for us as consumer, the message itself for us as producer.
        const uint8_t type = blocks.Type();
        const bool isForOne = type == 24 || type == 25;
        const bool isAck = (blocks.Flag() & ARP_MSG_FLAG_ACK) != 0;
        if (!isForOne || !isAck) {
            ARP_P_Vstm_ProcVstmMsg(blocks.block, type, ctx);
        }
        const BlockProc consumer = ARP_FindProc(VSTM_CONSUMER, type);
        if (consumer && (!isForOne || isAck)) {
            consumer(blocks.block, ctx);
        }
    }
}

// ---- the service platform (interface 0)

struct Throttle {
    uint32_t code;           // load level
    uint16_t probes;         // in a second, 0: no limit
    uint32_t verifiedItems;  // in a tick
    uint8_t backupRequests;  // in 5 seconds
};

constexpr Throttle THROTTLES[] = {{1, 0, 100, 0}, {2, 200, 50, 100}, {3, 200, 50, 100}, {4, 50, 25, 50}};

void ARP_SH_DISPATCH_ProcOverload(uint32_t level, ARP_COMP_CB *ctx)
{
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_ProcOverload Entry");
    ctx->cpu->CpuOverState = static_cast<uint8_t>(level);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_ProcOverload Entry CpuLevel = 0x%x", level);
    const Throttle *throttle = FindRow(THROTTLES, level);
    ctx->protocol->TimeoutRate = throttle ? throttle->probes : 0;
    if (!throttle) {
        return;
    }
    ARP_EUM_SetMaxVerifyNum(throttle->verifiedItems, ctx);
    ctx->cpu->backupRequestMax = throttle->backupRequests;
    if (level == 1) {
        ARP_PUB_CpuOverLoadSpeed_Init(ctx);
    }
}

/// Sends a notice back as it came, marked as answered.
void ARP_SH_DISPATCH_SspOverloadReply(const ZEL_MSG *message, WireReader notice, ARP_COMP_CB *ctx)
{
    constexpr uint8_t ANSWERED = 0x01;
    const auto length = static_cast<uint32_t>(notice.Length());
    ZEL_MSG *answer = ZEL_MsgAlloc_F(ctx->CompPid, length);
    if (!answer) {
        return;
    }
    notice.Copy(0, answer, length);
    answer[ARP_MSG_AT_FLAG] |= ANSWERED;
    ZEL_SEND_MSG(DMS_MsgSendCidGet(message), ZEL_SEND_OVERLOAD_ACK, DMS_MsgRecvIidGet(message), answer, length);
}

void ARP_SH_DISPATCH_ProcSspOverloadMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr uint16_t SSP_RECORD_USAGE = 6;
    WireReader notice = ARP_MSG_Read(message);
    const uint16_t recordType = notice.U16(8);
    const uint32_t level = recordType == SSP_RECORD_USAGE ? notice.U32(12) : 0;
    if (!notice) {
        return;  // shorter than it must be: nothing was applied
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_ProcSspOverloadMsg Entry Type = 0x%x", recordType);
    if (recordType == SSP_RECORD_USAGE) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_ProcSspOverloadMsg Entry SSP_TLV_DBGI_REC_USAGE");
        ARP_SH_DISPATCH_ProcOverload(level, ctx);
    } else {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_ProcSspOverloadMsg Entry default");
    }
    ARP_SH_DISPATCH_SspOverloadReply(message, notice, ctx);
}

using RoleProc = uint32_t (*)(const ZEL_MSG *message, ARP_COMP_CB *ctx);

constexpr ARP_MSG_PROC<RoleProc> ROLE_MESSAGES[] = {
    {8, ARP_HA_SspStartWorkMsg},      {9, ARP_HA_SspPromptPrimaryMsg}, {10, ARP_HA_SspStopPrimaryMsg},
    {11, ARP_HA_SspNewBackupMsg},     {12, ARP_HA_SspBackupRdyMsg},    {13, ARP_HA_SspBackupGoneMsg},
    {16, ARP_HA_SspPartnerStatusMsg}, {22, ARP_HA_SspStopWorkMsg},
};

void ARP_SH_DISPATCH_ProcSspMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    constexpr uint8_t OVERLOAD_NOTICE = 150;
    WireReader head(message);
    const uint8_t type = head.U8(ARP_MSG_AT_TYPE);
    const uint8_t subInterface = DMS_ZEL_MSG_GET_SUB_INTF(message);
    if (!head) {
        return;
    }
    if (subInterface == ARP_SUBINTF_SSP_HA) {
        if (const RoleProc proc = ARP_FindProc(ROLE_MESSAGES, type)) {
            proc(message, ctx);
        }
    } else if (subInterface == ARP_SUBINTF_SSP_DBG && type == OVERLOAD_NOTICE) {
        ARP_SH_DISPATCH_ProcSspOverloadMsg(message, ctx);
    }
}

// ---- other components (interface 3)

constexpr ARP_MSG_PROC<MessageProc> PARTNER_MESSAGES[] = {
    {ARP_SUBINTF_RM, [](const ZEL_MSG *message, ARP_COMP_CB *ctx) { ARP_MSG_PUB_ProcRmMsg(message, ctx); }},
    {ARP_SUBINTF_IFM, [](const ZEL_MSG *message, ARP_COMP_CB *ctx) { ARP_SH_DISPATCH_IfmMsg(message, ctx); }},
    {ARP_SUBINTF_FES, ARP_SH_DISPATCH_FesMsg},
    {ARP_SUBINTF_ARPI, [](const ZEL_MSG *message, ARP_COMP_CB *ctx) { ARP_SH_DISPATCH_ArpMsg(message, ctx); }},
    {ARP_SUBINTF_FEI, ARP_SH_DISPATCH_FeiMsg},
    {ARP_SUBINTF_ARP_HA, ARP_SH_DISPATCH_ArpHaMsg},
    {ARP_SUBINTF_JOB,
     [](const ZEL_MSG *, ARP_COMP_CB *ctx) {
         if (ctx->job->library) {
             ZEL_JOB_Scheduler(ctx->job->library);
         }
     }},
    {ARP_SUBINTF_LDM, [](const ZEL_MSG *message, ARP_COMP_CB *ctx) { ARP_SH_DISPATCH_LDMProcMsg(message, ctx); }},
    {ARP_SUBINTF_L2VPN, ARP_SH_DISPATCH_L2vpnMsg},
    {ARP_SUBINTF_EUM, ARP_SH_DISPATCH_EumMsg},
    {ARP_SUBINTF_RBS, ARP_SH_DISPATCH_RbsMsg},
    {ARP_SUBINTF_LLA, [](const ZEL_MSG *message, ARP_COMP_CB *ctx) { ARP_SH_DISPATCH_LLAProcMsg(message, ctx); }},
    {ARP_SUBINTF_VSTM, ARP_SH_DISPATCH_VstmMsg},
    {ARP_SUBINTF_DFS, ARP_DFS_ProcMsg},
};

void ARP_SH_DISPATCH_ProcCtlMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (const MessageProc proc = ARP_FindProc(PARTNER_MESSAGES, DMS_ZEL_MSG_GET_SUB_INTF(message))) {
        proc(message, ctx);
    }
}

// ---- flow control

/// What waited for a partner goes on, in this call as far as it may and then in the job.
template <auto Flush>
void Drain(ARP_PARTNER_ITEM &, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (!cache) {
        return;
    }
    Flush(cache, ctx);
    if (cache->table.count != 0) {
        ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
    }
}

using ReleaseProc = void (*)(ARP_PARTNER_ITEM &partner, ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx);

constexpr ARP_MSG_PROC<ReleaseProc> RELEASES[] = {
    {ARP_COMP_TYPE_EUM, Drain<ARP_QINQ_FlushSendTree>},
    {ARP_COMP_TYPE_FES, Drain<ARP_FES_ProcFlowctrlNotifyMsg>},
    {ARP_COMP_TYPE_DFS,
     [](ARP_PARTNER_ITEM &partner, ARP_MSG_CACHE *, ARP_COMP_CB *ctx) { ARP_DFS_FlowCtrlRelease(&partner, ctx); }},
    {ARP_COMP_TYPE_VSTM,
     [](ARP_PARTNER_ITEM &partner, ARP_MSG_CACHE *, ARP_COMP_CB *ctx) { ARP_P_Vstm_ProcFlowCtlMsg(partner.Pid, ctx); }},
    {ARP_COMP_TYPE_RBS,
     [](ARP_PARTNER_ITEM &, ARP_MSG_CACHE *, ARP_COMP_CB *ctx) { ARP_RBP_ProcFlowctrlNotifyMsg(ctx); }},
    {ARP_COMP_TYPE_IFM,
     [](ARP_PARTNER_ITEM &, ARP_MSG_CACHE *, ARP_COMP_CB *ctx) {
         ARP_MSG_PUB_RegisterIfm(ctx);
         ARP_IFM_SubscribeAllNodes(ctx);
     }},
};

// ---- timers

constexpr uint32_t TIMER_TICK = 0, TIMER_CONSTANT_SEND = 1, TIMER_SEND_QUEUES = 2, TIMER_HOST_ROUTES = 3,
                   TIMER_TELEMETRY = 0xFFFFFFFD;

void SendAtConstantRate(uint32_t vrId, ARP_COMP_CB *ctx)
{
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (vr && vr->constSend) {
        ARP_ConstantSend_TimeoutProc(vr, ctx);
    } else if (vr) {
        vr->constSendStaleTicks++;
    }
}

/// The counters that limit what happens in a second.
void BeginSecond(ARP_COMP_CB *ctx)
{
    if (ARP_LEARN_RATE *rate = ctx->dispatch->learnRate) {
        rate->uiCurSec = (rate->uiCurSec + 1) % std::size(rate->perSecond);
        rate->perSecond[rate->uiCurSec] = 0;
    }
    ARP_RBP_RefreshBackupRate(ctx);
    ctx->rm->subscribeCount = 0;
    ctx->dispatch->RcvTotalPkt = 0;
    ctx->protocol->TimeoutNum = 0;
    ctx->dispatch->vipDetectNum = 0;
    ARP_DUAL_BeginSecond(ctx);
    ctx->ifnet->graSent = 0;
}

void DoWorkOfEverySecond(ARP_COMP_CB *ctx)
{
    ARP_TIMER_PUB_ProcSysTicksMsg(ctx);
    ARP_BIM_WatchStore(ctx);
    ARP_MSG_PUB_CheckIfmRegStatus(ctx);
    BeginSecond(ctx);
    ARP_PROTOCOL_FUNC_ExprireDupMac(ctx);
    ARP_CheckCpu(ctx);
    ARP_PADS_RegularCheck(ctx);
    ARP_BAS_NAT_Time_SendGra(ctx);
    ARP_DFS_ScheduledTasks(ctx);
    ARP_DUAL_AdjustPktSndRateLimit(ctx);
}

/// A timer that the component did not start as one of its own kinds, or the tick.
void ARP_TIMER_CALLBACK_ProcTimeoutMsg(uint32_t kind, const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ARP_COR_PM_TimeOut(message, ctx);
    ARP_TIMER_AppTmrProc(message, ctx);
    ARP_TIMER_AppMsTmrProc(message, ctx);
    if (kind == TIMER_TICK && ARP_HA_IsPrimaryState(ctx)) {
        DoWorkOfEverySecond(ctx);
    }
}

using HafCall = decltype(&ARP_MSG_PUB_HAF_Subscribe);

/// What these tell at first ends whatever they leave out: hosts that are not back yet would miss it.
bool ComesAfterHosts(const ARP_PARTNER_ITEM &partner)
{
    return partner.ComType == ARP_COMP_TYPE_IFM || partner.ComType == ARP_COMP_TYPE_NVO3 ||
           partner.ComType == ARP_COMP_TYPE_RBS;
}

/// Needs no memory: without the status of its partners a board can do nothing.
template <class Test>
void ForPartners(HafCall call, ARP_COMP_CB *ctx, Test test)
{
    constexpr HAF_LIST_HEAD HEAD = {2, 0};
    uint32_t pids[100], count = 0;
    for (const ARP_PARTNER_ITEM &partner : ARP_LIST_Each<&ARP_PARTNER_ITEM::link>(ctx->partner->items)) {
        if (!test(partner)) {
            continue;
        }
        if (count == std::size(pids)) {
            call(&HEAD, count, pids, ctx);
            count = 0;
        }
        pids[count++] = partner.Pid;
    }
    if (count != 0) {
        call(&HEAD, count, pids, ctx);
    }
}

}  // namespace

uint32_t Arp_MsgProcessor(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (!message || !ctx) {
        return ARP_RESULT_FAIL;
    }
    ctx->senderCid = DMS_MsgSendCidGet(message);
    if (ZEL_JOB_IsCfgMsg(message)) {
        ZEL_JOB_ProcCfgMsg(message, ctx->senderCid, ctx->job->library);
        return ARP_RESULT_OK;
    }
    uint8_t handled = 0;
    ARP_SH_DISPATCH_MsgPreproc(message, &handled, ctx);
    if (handled) {
        return ARP_RESULT_OK;
    }
    QMB_Frame_MsgProc(&ctx->frame, message);
    switch (DMS_MsgRecvIidGet(message)) {
    case ARP_IID_FLOWCTRL:
        ARP_SH_DISPATCH_FlowctrlNotifyMsg(message, ctx);
        return ARP_RESULT_OK;
    case ARP_IID_PIPE:
        ARP_SH_DISPATCH_ProcPipeMsg(message, ctx);
        return ARP_RESULT_OK;
    case ARP_IID_TIMER:
        if (HostReader(message).U8(0) != 0) {
            return ARP_RESULT_OK;
        }
        ARP_TIMER_CALLBACK_ProcTimeout(message, ctx);
        break;
    default:
        ARP_SH_DISPATCH_Msg(message, ctx);
        break;
    }
    ARP_SH_DISPATCH_EndOfCall(ctx);
    return ARP_RESULT_OK;
}

void ARP_SH_DISPATCH_MsgPreproc(const ZEL_MSG *message, uint8_t *handled, ARP_COMP_CB *ctx)
{
    const bool isConfiguration =
        DMS_ZEL_MSG_GET_INTF(message) == ARP_MSG_INTF_SMP && DMS_ZEL_MSG_GET_SUB_INTF(message) == 0;
    if (isConfiguration) {
        ARP_SH_CFG_ProcCfgMsg(message, handled, ctx);
    }
}

void ARP_SH_DISPATCH_Msg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint8_t interface = DMS_ZEL_MSG_GET_INTF(message);
    if (interface == ARP_MSG_INTF_SSP) {
        ARP_SH_DISPATCH_ProcSspMsg(message, ctx);
    } else if (interface == ARP_MSG_INTF_CTL) {
        ARP_SH_DISPATCH_ProcCtlMsg(message, ctx);
    }
}

void ARP_TIMER_CALLBACK_ProcTimeout(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    HostReader timer(message);
    const uint32_t kind = timer.U32(12);
    const uint32_t word = timer.U32(20);
    if (!timer) {
        return;
    }
    switch (kind) {
    case TIMER_CONSTANT_SEND:
        SendAtConstantRate(word, ctx);
        break;
    case TIMER_SEND_QUEUES:
        ARP_PKT_SND_TimeOut(ctx);
        break;
    case TIMER_HOST_ROUTES:
        ARP_P_Vstm_FsmHandle(ARP_VSTM_P_EVT_TIMEOUT, {}, nullptr, ctx);
        break;
    case TIMER_TELEMETRY:
        ARP_TLMT_OnTimeout(ctx);
        break;
    default:
        ARP_TIMER_CALLBACK_ProcTimeoutMsg(kind, message, ctx);
        break;
    }
}

void ARP_SH_DISPATCH_FlowctrlNotifyMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    HostReader release(message);
    const uint32_t released = release.U32(8);
    if (!release) {
        return;
    }
    ARP_Debug_EventText(0, 0, 0, ctx, "Flowctrl release, ARPCid=0x%x, recvCid=0x%x", ctx->CompCid, released);
    ARP_MNT_BB_AddBBoxNode(ARP_BB_FLOW_RELEASE, released, nullptr, 0, nullptr, 0, ctx);
    ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(released, ctx);
    if (cache) {
        ARP_CACHE_SetMsgInfo(cache, ARP_CACHE_RELEASED);
        ARP_CACHE_SetMsgInfo(cache, ARP_CACHE_CNT_RELEASED);
    }
    ARP_LOG_FlowCtrlClearNotify(released, ctx);
    if (released == ctx->SlaveCompCid) {
        if (!ARP_HA_IsSmoothing(ctx)) {
            ARP_HA_SendSmthBackupMsg(1, ctx);
        }
        ARP_HA_FlushSendTree(cache, ctx);
        return;
    }
    ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(released, ctx);
    if (!partner) {
        return;
    }
    if (const ReleaseProc proc = ARP_FindProc(RELEASES, partner->ComType)) {
        proc(*partner, cache, ctx);
    }
}

void ARP_SH_DISPATCH_SubsComp(uint32_t, ARP_COMP_CB *ctx)
{
    const bool areHostsBack = !ctx->restart->isBringingBack;
    ForPartners(ARP_MSG_PUB_HAF_Subscribe, ctx,
                [=](const ARP_PARTNER_ITEM &partner) { return areHostsBack || !ComesAfterHosts(partner); });
}

void ARP_SH_DISPATCH_SubsAfterHosts(ARP_COMP_CB *ctx)
{
    ForPartners(ARP_MSG_PUB_HAF_Subscribe, ctx, ComesAfterHosts);
}

void ARP_SH_DISPATCH_UnSubsComp(uint32_t, ARP_COMP_CB *ctx)
{
    ForPartners(ARP_MSG_PUB_HAF_UnSubscribe, ctx, [](const ARP_PARTNER_ITEM &) { return true; });
}

void ARP_SH_DISPATCH_EndOfCall(ARP_COMP_CB *ctx)
{
    if (ctx->ifm->offPeerLink.count != 0) {
        ARP_MLAG_EndOfCall(ctx);
    }
    uint32_t freed = std::exchange(ctx->table->freedEntries, 0);
    while (freed-- > 0 && ARP_TABLE_AddInvalidToValidStaticTable(ctx) != 0) {
    }
    ctx->table->freedEntries = 0;  // what the retries freed gives no further retries
    ARP_BUFFER_Flush(ctx);
}

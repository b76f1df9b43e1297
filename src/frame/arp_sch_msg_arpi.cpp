#include "frame/arp_sch_msg_arpi.h"

#include "access/arp_bas_pkt_srv.h"
#include "backup/arp_bas_rbp.h"
#include "backup/remote_roles.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_partner.h"
#include "frame/pushed_data.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/interface_state.h"
#include "protocol/arp_bas_msg_snd.h"
#include "security/arp_bas_dgntl.h"
#include "statistics/arp_bas_alarm.h"
#include "table/removal_causes.h"
#include "table/validity.h"

namespace {

bool IsKnownSender(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    ARP_Debug_EventForMsg(ARP_DEBUG_RECEIVED, DMS_MsgSendCidGet(message), message, ctx);
    return ARP_MSG_IsFromPartner(message, ctx);
}

WireReader Items(const ZEL_MSG *message)
{
    return ARP_MSG_Read(message, ARP_SERVICE_HEAD).From(ARP_SERVICE_HEAD);
}

// ---- redundancy: backup profiles

struct ProfileEvent {
    uint16_t type;
    const char *name;
    uint8_t role;
};

constexpr ProfileEvent PROFILE_EVENTS[] = {
    {10, "RGM backupdata", ARP_RBP_BACKUP},
    {11, "RGM data", ARP_RBP_RECEIVE},
    {12, "RBP deassert", ARP_RBP_DEASSERTED},
    {29, "RBP equalmode", ARP_RBP_EQUAL},
};

const ProfileEvent *FindProfileEvent(uint16_t type)
{
    for (const ProfileEvent &event : PROFILE_EVENTS) {
        if (event.type == type) {
            return &event;
        }
    }
    return nullptr;
}

bool ARP_SH_DISPATCH_RgmNotifyRB(WireReader area, ARP_COMP_CB *ctx)
{
    const uint32_t manager = ARP_Partner_GetPidByComTypeLrVr(ARP_COMP_TYPE_RGM, ctx->LrID, 0, ctx);
    bool isDone = true;
    for (WireItems items(area); items.Next();) {
        const ProfileEvent *event = FindProfileEvent(items.type);
        if (!event || items.value.Length() < 4) {
            continue;
        }
        const uint32_t index = items.value.U32(0);
        if (manager != 0) {
            ARP_MNT_BB_AddText(manager, ctx, "RbpIndex %d receive %s msg", index, event->name);
        }
        ARP_RBP_KeepRole(index, event->role, ctx);
        ARP_RBP_CB *profile = ARP_RBPTBL_RbpTree_Find(index, ctx);
        if (!profile) {
            isDone = false;
            continue;
        }
        profile->RcvRgmNotifyNum++;
        profile->LastRgmEvent = profile->BackupState;
        ARP_RBP_ChangeRole(profile, event->role, ctx);
    }
    return isDone;
}

// ---- redundancy: virtual circuits

constexpr uint16_t VC_UP = 14, VC_DOWN = 15, VC_RESTARTED = 16;

/// Events in a row about circuits of one interface: its entries are gone through once, at the end.
class CircuitEvents {
public:
    explicit CircuitEvents(ARP_COMP_CB *ctx) : ctx_(ctx) {}

    ~CircuitEvents()
    {
        Close();
    }

    CircuitEvents(const CircuitEvents &) = delete;
    CircuitEvents &operator=(const CircuitEvents &) = delete;

    /// False when the interface refused the change.
    bool Add(uint16_t type, uint32_t ifIndex, uint16_t circuit)
    {
        if (ifIndex != ifIndex_) {
            Close();
            ifIndex_ = ifIndex;
            ifnet_ = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx_);
        }
        if (!ifnet_) {
            return true;
        }
        uint32_t result = 0;
        if (type == VC_DOWN || type == VC_RESTARTED) {
            result |= ARP_IFNET_VCStateDown(ifnet_, circuit, ctx_);
        }
        if (type == VC_RESTARTED) {
            ARP_TABLE_DelArpTableByVCDown(ifnet_, ctx_);
        }
        if (type == VC_UP || type == VC_RESTARTED) {
            result |= ARP_IFNET_VCStateUp(ifnet_, circuit, ctx_);
        }
        if (type == VC_RESTARTED) {
            ARP_TABLE_ReAuthArpTableByVCUP(ifnet_, ctx_);
        }
        hasDown_ |= type == VC_DOWN;
        hasUp_ |= type == VC_UP;
        return result == 0;
    }

private:
    void Close()
    {
        if (hasDown_) {
            ARP_TABLE_DelArpTableByVCDown(ifnet_, ctx_);
        }
        if (hasUp_) {
            ARP_TABLE_ReAuthArpTableByVCUP(ifnet_, ctx_);
        }
        hasDown_ = hasUp_ = false;
    }

    ARP_COMP_CB *ctx_;
    uint32_t ifIndex_ = 0;
    ARP_IFNET *ifnet_ = nullptr;
    bool hasDown_ = false, hasUp_ = false;
};

bool ARP_SH_DISPATCH_RgmNotifyVC(WireReader area, ARP_COMP_CB *ctx)
{
    CircuitEvents events(ctx);
    bool isDone = true;
    for (WireItems items(area); items.Next();) {
        if (items.value.Length() >= 8) {
            isDone &= events.Add(items.type, items.value.U32(0), items.value.U16(4));
        }
    }
    return isDone;
}

/// The first item tells what all of them are about.
bool ARP_SH_DISPATCH_RgmNotifyEvent(WireReader area, ARP_COMP_CB *ctx)
{
    const uint16_t type = area.U16(0);
    if (FindProfileEvent(type)) {
        return ARP_SH_DISPATCH_RgmNotifyRB(area, ctx);
    }
    return type >= VC_UP && type <= VC_RESTARTED && ARP_SH_DISPATCH_RgmNotifyVC(area, ctx);
}

uint32_t ARP_SH_DISPATCH_RgmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    if (IsKnownSender(message, ctx) && ARP_SH_DISPATCH_RgmNotifyEvent(Items(message), ctx)) {
        ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
    }
    return ARP_RESULT_OK;
}

// ---- subscribers to notices

struct AlarmRequest {
    uint16_t type;
    uint32_t (*proc)(uint32_t pid, uint32_t alarm, ARP_COMP_CB *ctx);
    ARP_ALARM_TYPE alarm;
};

constexpr AlarmRequest ALARM_REQUESTS[] = {
    {17, ARP_Alarm_ReqSrv, ARP_ALARM_SWIFT},
    {18, ARP_Alarm_ReqSrv, ARP_ALARM_IP_CONFLICT},
    {19, ARP_Alarm_UnReqSrv, ARP_ALARM_SWIFT},
    {20, ARP_Alarm_UnReqSrv, ARP_ALARM_IP_CONFLICT},
    {32, ARP_Alarm_ReqSrv, ARP_ALARM_DYN_EXCEED},
    {33, ARP_Alarm_UnReqSrv, ARP_ALARM_DYN_EXCEED},
    {35, ARP_Alarm_ReqSrv, ARP_ALARM_THRESHOLD_EXCEED},
    {36, ARP_Alarm_UnReqSrv, ARP_ALARM_THRESHOLD_EXCEED},
};

uint32_t ARP_SH_DISPATCH_AlarmNotifyEvent(WireReader area, uint32_t sender, ARP_COMP_CB *ctx)
{
    if (area.Length() < 4) {
        return ARP_RESULT_OK;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP Rcv AlarmNotifyEvent Pid = 0x%x, Type = 0x%x, HType = 0x%x.", sender,
                       HostReader(area.Data(), area.Length()).U16(0), area.U16(0));
    uint32_t result = 0;
    WireItems items(area);
    while (items.Next()) {
        for (const AlarmRequest &request : ALARM_REQUESTS) {
            if (request.type == items.type) {
                result |= request.proc(sender, request.alarm, ctx);
            }
        }
    }
    return items.Broken() ? ARP_RESULT_FAIL : result;
}

uint32_t ARP_SH_DISPATCH_AlarmMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint32_t sender = DMS_MsgSendCidGet(message);
    if (!IsKnownSender(message, ctx)) {
        return ARP_RESULT_OK;
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP Rcv AlarmMsg Pid = 0x%x.", sender);
    const bool isAck = (WireReader(message).U8(ARP_MSG_AT_FLAG) & ARP_MSG_FLAG_ACK) != 0;
    const uint32_t result =
        isAck ? ARP_ALARM_RcvAckMsg(message, ctx) : ARP_SH_DISPATCH_AlarmNotifyEvent(Items(message), sender, ctx);
    if (result == 0) {
        ARP_SH_TRANS_PUB_ReplyAckMsg(message, ctx);
    }
    return ARP_RESULT_OK;
}

using ServiceProc = uint32_t (*)(const ZEL_MSG *message, ARP_COMP_CB *ctx);

constexpr ARP_MSG_PROC<ServiceProc> SERVICES[] = {
    {0, ARP_DGNTL_ProcSendPacket},
    {6,
     [](const ZEL_MSG *message, ARP_COMP_CB *ctx) {
         return ARP_MSG_IsFromPartner(message, ctx) ? ARP_PKT_SRV_ProcMsg(message, ctx) : ARP_RESULT_OK;
     }},
    {7, ARP_SH_DISPATCH_RgmMsg},
    {8, ARP_SH_DISPATCH_AlarmMsg},
    {9, ARP_SH_DISPATCH_ArpPushMsg},
    {10, ARP_SH_DISPATCH_ArpPushMsg},
    {11, ARP_SH_DISPATCH_ArpPushMsg},
    {12, ARP_SH_DISPATCH_ArpPushMsg},
    {13, ARP_SH_DISPATCH_ArpPushMsg},
    {14, ARP_SH_DISPATCH_ArpPushMsg},
    {15, ARP_SH_DISPATCH_ArpPushMsg},
};

}  // namespace

void ARP_SH_DISPATCH_ArpMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const ServiceProc proc = ARP_FindProc(SERVICES, WireReader(message).U8(ARP_MSG_AT_TYPE));
    const bool isPush = proc == ARP_SH_DISPATCH_ArpPushMsg;  // looks at its lengths itself
    if (proc && (isPush || ARP_MSG_Read(message, ARP_SERVICE_HEAD).Length() != 0)) {
        proc(message, ctx);
    }
}

#include "protocol/route_messages.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_partner.h"
#include "frame/arp_cor_msg_proc.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "statistics/arp_bas_log.h"

namespace {

constexpr size_t BLOCK_HEAD = 20, AT_TRANSACTION = 4;
constexpr size_t ROUTES_HEAD = 24;  // of the value of a ROUTES item; then come items about its prefixes
constexpr size_t PREFIX_SIZE = 24;  // with its head
constexpr size_t AT_ADDRESS = 20;   // in the value of a PREFIX_RESULT item

/// Items of the route manager.
enum Item : uint16_t {
    ROUTE_ACTIVE = 9,
    OUT_INTERFACE = 17,
    PREFIX = 32,
    PREFIX_RESULT = 33,
    ROUTE_INFO = 40,
    ROUTES = 48,
};

/// An item that passed the end of what holds it is the route manager's fault.
void CheckEnd(const WireItems &items)
{
    if (items.Broken()) {
        ZEL_Assert("arp_bas_rm_tbl", __LINE__, false);
    }
}

/// Hands every item of this type to the step, until it answers false.
template <class Step>
void ForEachItem(Item type, WireReader area, Step step)
{
    WireItems items(area);
    while (items.Next()) {
        if (items.type == type && !step(items.value)) {
            return;
        }
    }
    CheckEnd(items);
}

/// The value of a ROUTES item.
struct Routes {
    explicit Routes(WireReader value) : value(value) {}

    uint32_t VrfIndex()
    {
        return value.U32(4);
    }

    uint32_t Result()
    {
        return value.U32(20);
    }

    WireReader Items()
    {
        return value.From(ROUTES_HEAD);
    }

    WireReader value;
};

/// Hands the IPv4 routes of a message to the step, VRF by VRF.
template <class Step>
void ForEachRoutes(WireReader block, Step step)
{
    constexpr uint32_t IPV4 = 4;
    constexpr size_t SHORTEST = 29;
    ForEachItem(ROUTES, block.From(BLOCK_HEAD), [&](WireReader value) {
        if (value.Length() >= SHORTEST && value.U32(8) == IPV4) {
            step(Routes(value));
        }
        return true;
    });
}

/// A message of the route manager, and whose routes it is about.
struct Report {
    WireReader block;
    uint32_t senderPid;
    uint32_t vrId;
    bool isUpdate;
    ARP_COMP_CB *ctx;

    uint32_t Transaction() const
    {
        return WireReader(block).U32(AT_TRANSACTION);
    }
};

#define REPORT_EVENT(...) ARP_Debug_EventText(0, 0, report.vrId, report.ctx, __VA_ARGS__)
#define REPORT_ERROR(...) ARP_Debug_ErrorText(0, 0, report.vrId, report.ctx, __VA_ARGS__)

/// What is told of one route.
struct Route {
    bool isActive;
    uint32_t outIfIndex;
};

void ARP_RM_ProcRmUpdateIidTlv(WireReader info, Route *route, const Report &report)
{
    constexpr size_t HEAD = 28;
    if (info.Length() < HEAD) {
        return;
    }
    ARP_COMP_CB *ctx = report.ctx;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       " \r\n TlvType = TLV_RMI_UPDATE_IID, TlvLen = %zu, IID = %u, IIDFlags = %u , ProtoID = %u, "
                       "SubProtoID = %u",
                       info.Length(), info.U32(0), info.U32(16), info.U8(4), info.U8(5));
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, ", NextHop = 0x%x", info.U32(24));
    ForEachItem(OUT_INTERFACE, info.From(HEAD), [&](WireReader value) {
        if (value.Length() >= 8) {
            route->outIfIndex = value.U32(0);
            REPORT_EVENT("[ARP]Update IID Tlv:parse data. ARPCid=0x%x, RcvIndex=0x%x", ctx->CompCid, route->outIfIndex);
        }
        return true;
    });
}

Route ARP_RM_ProcRmSubOnePrefixResultTlv(WireReader result, const Report &report)
{
    Route route{};
    WireItems items(result);
    while (items.Next()) {
        if (items.type == ROUTE_INFO) {
            ARP_RM_ProcRmUpdateIidTlv(items.value, &route, report);
        } else if (items.type == ROUTE_ACTIVE) {
            route.isActive = true;
        }
    }
    CheckEnd(items);
    return route;
}

void ARP_RM_ProRmRouteMsg(const ARP_RM_RT_KEY &key, const Route &told, const Report &report)
{
    if (!told.isActive) {
        REPORT_ERROR("[ARP]RmRsp:para POK. ARPCid=0x%x, RmPid=0x%x, Vr=0x%x, Vrf=0x%x", report.ctx->CompCid,
                     report.senderPid, key.vrId, key.vrfIndex);
        return;
    }
    ARP_RM_LOCAL_RT_ENTRY *route = ARP_RM_ROUTE_TREE::Find(report.ctx->rm->routes, key);
    if (!report.isUpdate && (!route || route->transaction != report.Transaction())) {
        REPORT_EVENT("[ARP]RmRsp failed Ip=0x%x, Vr=0x%x, Vrf=0x%x, If=%d, transNo=%d local transNo=%d", key.ipAddr,
                     key.vrId, key.vrfIndex, told.outIfIndex, report.Transaction(), route ? route->transaction : 0);
        return;
    }
    const auto isAwaited = [&] {
        return route->state == ARP_RM_RT_NEW || route->state == ARP_RM_RT_SUBSCRIBE_PENDING ||
               route->state == ARP_RM_RT_SUBSCRIBED;
    };
    if (route && (report.isUpdate || isAwaited())) {
        ARP_RM_ResolveRoute(route, told.outIfIndex, report.ctx);
    }
}

void ARP_RM_ProcRmSubPrefixResultTlv(WireReader result, uint32_t vrfIndex, const Report &report)
{
    const ARP_RM_RT_KEY key{result.U32(AT_ADDRESS), report.vrId, vrfIndex};
    if (report.isUpdate && result.Length() == PREFIX_SIZE) {
        REPORT_ERROR("[ARP]RmRsp Del ARPCid=0x%x, RmPid=0x%x, Ip=0x%x, Vr=0x%x, Vrf=0x%x", report.ctx->CompCid,
                     report.senderPid, key.ipAddr, key.vrId, key.vrfIndex);
        if (ARP_RM_LOCAL_RT_ENTRY *route = ARP_RM_ROUTE_TREE::Find(report.ctx->rm->routes, key)) {
            ARP_RM_ProcDelLocalRTEntry(route, report.ctx);
        }
        return;
    }
    const Route told = ARP_RM_ProcRmSubOnePrefixResultTlv(result, report);
    REPORT_EVENT("[ARP]RmRsp OK Ip=0x%x, Vr=0x%x, Vrf=0x%x, If=%d, transNo=%d, routeActive=%d", key.ipAddr, key.vrId,
                 key.vrfIndex, told.outIfIndex, report.Transaction(), told.isActive);
    ARP_RM_ProRmRouteMsg(key, told, report);
}

void ARP_RM_ProcRmRouteUnSubRspMsg(const ARP_RM_RT_KEY &key, const Report &report)
{
    REPORT_EVENT("[ARP]UnSub RM:parse data. hCompCid=0x%x, uiIpAddr=0x%x, uiVrfIndex=0x%x, uiVrIndex=0x%x",
                 report.ctx->CompCid, key.ipAddr, key.vrfIndex, key.vrId);
    ARP_RM_LOCAL_RT_ENTRY *route = ARP_RM_ROUTE_TREE::Find(report.ctx->rm->routes, key);
    if (!route) {
        return;
    }
    if (route->transaction != report.Transaction()) {
        REPORT_EVENT("[ARP]RmUnRsp failed Ip=0x%x, Vr=0x%x, Vrf=0x%x, transNo=%d local transNo=%d", key.ipAddr,
                     key.vrId, key.vrfIndex, report.Transaction(), route->transaction);
        return;
    }
    // An update that crossed our request may have resolved the route again. Nobody would tell when it goes.
    if (route->state == ARP_RM_RT_UNSUBSCRIBE_PENDING || route->state == ARP_RM_RT_UNSUBSCRIBED ||
        route->state == ARP_RM_RT_RESOLVED) {
        ARP_RM_DeleteLocalRTEntry(route, report.ctx);
    }
}

/// Writes the routes that an update was about, without what it told of them.
void ARP_RM_FillUpdInstantSendMsg(WireReader update, WireWriter &out)
{
    constexpr uint8_t HOST_ORDER = 0x04;
    out.Bytes(update.Bytes(0, BLOCK_HEAD), BLOCK_HEAD);
    ForEachRoutes(update, [&](Routes routes) {
        const size_t start = out.Length();
        out.U16(ROUTES).U16(0).Bytes(routes.value.Data(), ROUTES_HEAD);
        ForEachItem(PREFIX_RESULT, routes.Items(), [&](WireReader result) {
            ForEachItem(PREFIX, result, [&](WireReader prefix) {
                out.U16(PREFIX).U16(static_cast<uint16_t>(prefix.Length())).Bytes(prefix.Data(), prefix.Length());
                return true;
            });
            return true;
        });
        const size_t end = out.Length();
        out.At(start + 2).U16(static_cast<uint16_t>(end - start - 4)).At(end);
    });
    const size_t length = out.Length();
    const uint8_t flags = (update.U8(ARP_MSG_AT_FLAG) | ARP_MSG_FLAG_ACK) & ~HOST_ORDER;
    out.At(0).U16(static_cast<uint16_t>(length)).U8(flags).At(BLOCK_HEAD - 2).U16(0).At(length);
}

}  // namespace

uint32_t ARP_RM_ProcRouteRspMsg(WireReader block, uint32_t senderPid, uint32_t isUpdate, ARP_COMP_CB *ctx)
{
    constexpr uint32_t ROUTE_ANSWER = 14;
    const Report report{block, senderPid, ARP_RM_GetVrIDByRmPid(senderPid, ctx), isUpdate != 0, ctx};
    ForEachRoutes(block, [&](Routes routes) {
        if (routes.Result() != 0) {
            return;
        }
        const ARP_RM_SER_KEY key{routes.VrfIndex(), report.vrId};
        const ARP_RM_APP_SER_NODE *service = ARP_RM_FindAppSerNode(&key, ctx);
        if (!service || service->state != 1) {
            ARP_EVENTLOG_AddRcvErrMsg(ROUTE_ANSWER, ARP_COMP_TYPE_RM, senderPid, "Rcv Subs before ApplyAck from RM",
                                      ctx);
            return;
        }
        ForEachItem(PREFIX_RESULT, routes.Items(), [&](WireReader result) {
            if (result.Length() < PREFIX_SIZE) {
                return false;
            }
            ARP_RM_ProcRmSubPrefixResultTlv(result, key.vrfIndex, report);
            return true;
        });
    });
    return ARP_RESULT_OK;
}

uint32_t ARP_RM_ProcRouteUnSubRspMsg(WireReader block, uint32_t senderPid, ARP_COMP_CB *ctx)
{
    constexpr size_t SHORTEST = 20, ADDRESS = 16;
    const Report report{block, senderPid, ARP_RM_GetVrIDByRmPid(senderPid, ctx), false, ctx};
    ForEachRoutes(block, [&](Routes routes) {
        ForEachItem(PREFIX, routes.Items(), [&](WireReader prefix) {
            if (prefix.Length() >= SHORTEST) {
                ARP_RM_ProcRmRouteUnSubRspMsg({prefix.U32(ADDRESS), report.vrId, routes.VrfIndex()}, report);
            }
            return true;
        });
    });
    return ARP_RESULT_OK;
}

void ARP_RM_SendRmRealUpdateAckMsg(WireReader update, uint32_t senderPid, ARP_COMP_CB *ctx)
{
    const auto note = [&](const char *text) {
        ARP_MNT_BB_AddText(senderPid, ctx, "%s", text);
        return ARP_RESULT_FAIL;
    };
    const ARP_PARTNER_ITEM *partner = ARP_Partner_GetItemByPid(senderPid, ctx);
    if (!partner) {
        note("ARP_Partner_GetItemByPid:PidNode is null");
        return;
    }
    if (partner->CompStatus != ARP_PARTNER_AVAILABLE) {
        note("RM compnet status is invalid");
        return;
    }
    if (update.Length() < BLOCK_HEAD) {
        return;
    }
    const auto room = static_cast<uint32_t>(update.Length());  // it tells less than the update
    ARP_OutMessage message(ZEL_MsgFlowCtrlAlloc_F(ctx->CompPid, senderPid, room));
    if (!message) {
        ARP_MNT_BB_AddText(senderPid, ctx, "alloc msg fail, MsgType=%u, MsgLen=%u, recvID=0x%x",
                           update.U8(ARP_MSG_AT_TYPE), room, senderPid);
        return;
    }
    WireWriter out = message.Write();
    ARP_RM_FillUpdInstantSendMsg(update, out);
    if (message.Send(senderPid, ARP_SUBINTF_RM, static_cast<uint32_t>(out.Length()), ZEL_SEND_ROUTE_ACK) != 0) {
        note("ARP_RM_SendRmRealUpdateAckMsg: ZEL_SEND_MSG failed");
        return;
    }
    ARP_PADS_CountMsg(ARP_MSG_TO_RM, ctx);
}

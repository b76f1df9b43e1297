#include "forwarding/arp_bas_dataagt.h"

#include "diagnostics/drop_codes.h"
#include "backup/arp_bas_rbp.h"
#include "backup/remote_requests.h"
#include "context.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_sch_msg_arpi.h"
#include "frame/memory.h"
#include "frame/message.h"
#include "interface/arp_bas_ifnet.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_protocol_packet.h"
#include "protocol/learning.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/arp_bas_table_update.h"
#include "table/walk.h"

namespace {

using Stats = ARP_LIST_Each<&ARP_ENTRY_PUSH_STAT::link>;

constexpr uint16_t UPDATE = 30, DELETE = 31;
constexpr uint32_t ANY_VRF = 0xFFFFFFFF, ALL_ADDRESSES = 0xFFFFFFFF;
constexpr size_t ENTRY_LENGTH = 24;

/// An entry as the agent tells it; without an interface when it is too short.
struct PushedEntry {
    explicit PushedEntry(WireReader value)
    {
        if (value.Length() >= ENTRY_LENGTH) {
            vrfIndex = value.U32(4);
            ipAddr = value.U32(8);
            ifIndex = value.U32(12);
            type = value.U8(16);
            mac = value.Mac(18);
        }
    }

    uint32_t vrfIndex = 0, ipAddr = 0, ifIndex = 0;
    uint8_t type = 0;
    ARP_MAC mac = {};
};

/// How the host is reached.
struct PushedLink {
    PushedLink(WireReader items, ARP_COMP_CB *ctx)
    {
        constexpr uint16_t LINK = 0, BRIDGE = 1;
        constexpr size_t LENGTH = 8;  // of both
        for (WireItems item(items); item.Next();) {
            if (item.type > BRIDGE) {
                ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP receive DataAgt Real Msg, invalid msgType[%u].", item.type);
            } else if (item.value.Length() < LENGTH) {
                continue;
            } else if (item.type == LINK) {
                workIfIndex = item.value.U32(0);
                peVid = item.value.U16(4);
                ceVid = item.value.U16(6);
            } else {
                bridgeType = item.value.U8(0);
                bridgeId = item.value.U32(4);
            }
        }
    }

    uint32_t workIfIndex = 0, bridgeId = 0;
    uint16_t peVid = 0, ceVid = 0;
    uint8_t bridgeType = 0;
};

bool IsOfVrf(const ARP_IFNET *ifnet, uint32_t vrfIndex)
{
    return vrfIndex == ANY_VRF || vrfIndex == ifnet->VrfIndex;
}

// ---- the checks that a host's own packet would pass

uint32_t CheckMac(const PushedEntry &pushed, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (pushed.mac == ARP_MAC_BROADCAST) {
        return ARP_DROP_SRC_MAC_BROADCAST;
    }
    if (pushed.mac.IsZero() && ifnet->pvs.count != 0) {
        return ARP_DROP_SRC_MAC_ZERO;
    }
    if (pushed.mac.IsGroup()) {
        const ARP_TBL_KEY key = {pushed.ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_STATIC};
        const ARP_TBL_ENTRY *configured = ARP_TABLE_LookupStaticTable(&key, ctx);
        return configured && configured->MacAddr == pushed.mac ? 0 : uint32_t{ARP_DROP_SRC_MAC_MULTICAST};
    }
    if (pushed.mac == ifnet->MacAddr) {
        return ARP_POLICY_IsIfNormalIp(ifnet, pushed.ipAddr, ctx) ? ARP_DROP_MAC_IP_CONFLICT : ARP_DROP_SRC_MAC_OWN;
    }
    return ARP_PKT_PUB_CheckVMacWithIf(ifnet, pushed.mac, ctx) ? uint32_t{ARP_DROP_SRC_MAC_OWN} : 0;
}

uint32_t CheckAddress(uint32_t ipAddr, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const uint32_t invalid = ARP_PKT_PUB_CheckArpSrcIPAddr(ipAddr, ctx);
    if (invalid != 0 || ipAddr == 0) {
        return invalid;
    }
    if (ARP_POLICY_IsIfIpAddr(ifnet, ipAddr, ctx)) {
        return ARP_DROP_IP_CONFLICT;
    }
    const uint32_t refusal = ARP_POLICY_CheckIpAddrBelongSubnet(ifnet, ipAddr, ctx);
    return refusal == ARP_DROP_NOT_SAME_NET && ifnet->IpUnnumber ? 0 : refusal;
}

uint32_t Check(const PushedEntry &pushed, const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!IsOfVrf(ifnet, pushed.vrfIndex)) {
        return ARP_DROP_NO_IF;
    }
    if (!ARP_IFNET_IsUp(ifnet, ctx)) {
        return ARP_DROP_IF_DOWN;
    }
    const uint32_t refusal = CheckMac(pushed, ifnet, ctx);
    return refusal != 0 ? refusal : CheckAddress(pushed.ipAddr, ifnet, ctx);
}

// ---- entries come and change

/// Static entries and own addresses are for others to make.
bool MayBeMade(uint8_t type)
{
    return type == ARP_TBL_TYPE_DYNAMIC || type == ARP_TBL_TYPE_BACKUP || type == ARP_TBL_TYPE_CTL ||
           type == ARP_TBL_TYPE_RD;
}

uint32_t AddOrUpdate(const PushedEntry &pushed, const PushedLink &link, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {pushed.ipAddr, ifnet->VrIndex, ifnet->VrfIndex, pushed.type, ARP_TBL_CPLX_HEARD};
    ARP_TBL_DATA data{.IfIndex = ifnet->IfIndex,
                      .WorkIfIndex = link.workIfIndex,
                      .BridgeID = link.bridgeId,
                      .PeVid = link.peVid,
                      .CeVid = link.ceVid,
                      .MacAddr = pushed.mac,
                      .ArpStatusFlag = ARP_TBL_STATUS_RESOLVED,
                      .FlowId = ARP_NO_FLOW,
                      .BridgeType = link.bridgeType,
                      .historyKind = ARP_HISTORY_MODIFY,
                      .TableSubType = ARP_TBL_SUB_PUSHED,
                      .reason = ARP_TBL_REASON_DATAAGT};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (!entry) {
        entry = ARP_TABLE_LookupTableWithoutTypeByIp(&key, ctx);
    }
    if (!entry) {
        data.historyKind = ARP_HISTORY_ADD;
        return MayBeMade(pushed.type) ? ARP_TABLE_AddBDTable(&key, ifnet, &data, ctx) : ARP_RESULT_FAIL;
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_IF) {
        return ARP_DROP_IP_CONFLICT;
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        return ARP_PROTOCOL_PUB_UpdateShortStaticArp(entry, ifnet, &data, 0, ctx);
    }
    return ARP_TABLE_UpdateBDArpEx(entry, ifnet, &data, ARP_TBL_TYPE_DYNAMIC, ctx);
}

uint32_t Update(WireReader value, ARP_COMP_CB *ctx)
{
    const PushedEntry pushed(value);
    if (value.Length() < ENTRY_LENGTH) {
        ZEL_Assert("arp_bas_dataagt", __LINE__, false);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP receive DataAgt Real Update Msg, invalid msgLen[%u].",
                           static_cast<uint32_t>(value.Length()));
        return ARP_RESULT_FAIL;
    }
    const PushedLink link(value.From(ENTRY_LENGTH), ctx);
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "ARP receive DataAgt Upd Msg, vrf=%u ip=0x%x if=%u mac=" ARP_MAC_FORMAT
                       " workIf=%u ce=%u pe=%u bdType=%u BD=%u",
                       pushed.vrfIndex, pushed.ipAddr, pushed.ifIndex, ARP_MAC_BYTES(pushed.mac), link.workIfIndex,
                       link.ceVid, link.peVid, link.bridgeType, link.bridgeId);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(pushed.ifIndex, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    uint32_t refusal = Check(pushed, ifnet, ctx);
    if (refusal == 0) {
        refusal = AddOrUpdate(pushed, link, ifnet, ctx);
    }
    if (refusal != 0) {
        constexpr char TEXT[] =
            "ARP receive DataAgt Real Upd Msg, check failed, ifindex=%u, vrf=%u, ip=0x%x, return=0x%x.";
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, TEXT, pushed.ifIndex, pushed.vrfIndex, pushed.ipAddr, refusal);
        ARP_Debug_ErrorText(ifnet->IfIndex, 0, ifnet->VrIndex, ctx, TEXT, pushed.ifIndex, pushed.vrfIndex,
                            pushed.ipAddr, refusal);
    }
    return refusal;
}

// ---- entries go

void DeleteOne(uint32_t ipAddr, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key = {ipAddr, ifnet->VrIndex, ifnet->VrfIndex};
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSDTbl(ifnet, &key, ctx);
    if (!entry) {
        return;
    }
    if (ifnet->rbp && ifnet->backupState == ARP_RBP_RECEIVE) {
        ARP_RBPADP_AddReqNode(ifnet->rbp, ifnet, ctx);
    }
    entry->TableSubType &= static_cast<uint8_t>(~ARP_TBL_SUB_PUSHED);
    if (ARP_ENTRY_IsUnboundStatic(entry)) {
        ARP_ENTRY_Reset(entry, ARP_TBL_REASON_DATAAGT, ctx);
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC) {
        return;  // its configuration goes on
    }
    entry->reason = ARP_TBL_REASON_DATAAGT;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    ARP_TABLE_DelArpTable(entry, ctx);
}

void DeleteAll(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) {
        if (ARP_ENTRY_IsUnboundStatic(entry)) {
            ARP_ENTRY_Reset(entry, ARP_TBL_REASON_DATAAGT, ctx);
        } else if (entry->key.ArpType == ARP_TBL_TYPE_DYNAMIC && !ARP_ENTRY_IsDoomed(entry)) {
            ARP_ENTRY_DeleteOrQueue(entry, ARP_TBL_REASON_DATAAGT, ARP_STAT_DEL_DATAAGTDEL, ctx);
        }
    });
}

uint32_t Delete(WireReader value, ARP_COMP_CB *ctx)
{
    enum { NOTHING, ONE, ALL };
    const PushedEntry pushed(value);
    if (value.Length() < ENTRY_LENGTH) {
        ZEL_Assert("arp_bas_dataagt", __LINE__, false);
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP receive DataAgt Real Delete Msg, invalid msgLen[%u].",
                           static_cast<uint32_t>(value.Length()));
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(pushed.ifIndex, ctx);
    if (!ifnet) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP receive DataAgt Real Delete Msg, if[%u] isn't exist.",
                           pushed.ifIndex);
        return ARP_RESULT_FAIL;
    }
    const uint32_t policy = !IsOfVrf(ifnet, pushed.vrfIndex) ? NOTHING : pushed.ipAddr != ALL_ADDRESSES ? ONE : ALL;
    if (policy == ONE) {
        DeleteOne(pushed.ipAddr, ifnet, ctx);
    } else if (policy == ALL) {
        DeleteAll(ifnet, ctx);
    }
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "ARP receive DataAgt Real Delete Msg, delete arpTbl policy=%u, vrf=%u, ifIndex=%u, ip=0x%x",
                       policy, pushed.vrfIndex, pushed.ifIndex, pushed.ipAddr);
    return ARP_RESULT_OK;
}

struct PushProc {
    uint16_t type;
    uint32_t (*proc)(WireReader value, ARP_COMP_CB *ctx);
    ARP_ENTRY_PUSH_COUNT handled, failed;
};

constexpr PushProc PROCS[] = {
    {UPDATE, Update, ARP_PUSH_ADDED, ARP_PUSH_ADD_FAILED},
    {DELETE, Delete, ARP_PUSH_DELETED, ARP_PUSH_DELETE_FAILED},
};

const PushProc *FindProc(uint16_t type)
{
    for (const PushProc &row : PROCS) {
        if (row.type == type) {
            return &row;
        }
    }
    return nullptr;
}

ARP_ENTRY_PUSH_STAT *SearchOrCreateStat(uint32_t senderCid, ARP_COMP_CB *ctx)
{
    for (ARP_ENTRY_PUSH_STAT &stat : Stats(ctx->dataAgent->stats)) {
        if (stat.senderCid == senderCid) {
            return &stat;
        }
    }
    const ARP_MEM_HARMLESS harmless(ctx);
    auto *stat = ARP_New<ARP_ENTRY_PUSH_STAT>(ARP_MEM_MAIN, ctx);
    if (stat) {
        stat->senderCid = senderCid;
        ARP_LIST_Add(ctx->dataAgent->stats, stat->link);
    }
    return stat;
}

}  // namespace

bool ARP_SH_DISPATCH_DataAgtNotifyArpTbl(const ZEL_MSG *message, ARP_COMP_CB *ctx)
{
    const uint32_t refused = ctx->memRefused;
    const uint32_t sender = DMS_MsgSendCidGet(message);
    const auto count = [&](ARP_ENTRY_PUSH_COUNT index) { ARP_STAT_EntryPushStat(sender, index, ctx); };
    count(ARP_PUSH_RECEIVED);
    WireReader told = ARP_MSG_Read(message, ARP_SERVICE_HEAD);
    for (WireItems item(told.From(ARP_SERVICE_HEAD)); item.Next();) {
        count(ARP_PUSH_ITEMS);
        const PushProc *row = FindProc(item.type);
        if (!row) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP receive DataAgt Real Msg, invalid msgType[%u].", item.type);
            count(ARP_PUSH_REFUSED);
            continue;
        }
        if (row->proc(item.value, ctx) != ARP_RESULT_OK) {
            count(row->failed);
            count(ARP_PUSH_REFUSED);
        }
        count(row->handled);
    }
    return ctx->memRefused == refused;
}

void ARP_STAT_EntryPushStat(uint32_t senderCid, uint32_t index, ARP_COMP_CB *ctx)
{
    ARP_ENTRY_PUSH_STAT *stat = index < ARP_PUSH_COUNTS ? SearchOrCreateStat(senderCid, ctx) : nullptr;
    if (stat) {
        stat->count[index]++;
    }
}

void ARP_STAT_EntryPushStatDeInit(ARP_COMP_CB *ctx)
{
    ARP_LIST_FreeAll<&ARP_ENTRY_PUSH_STAT::link>(ctx->dataAgent->stats);
}

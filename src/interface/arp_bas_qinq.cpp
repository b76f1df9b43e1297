#include "interface/arp_bas_qinq.h"

#include "access/arp_bas_eum.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_cache.h"
#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "frame/jobs.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_pv.h"
#include "mlag/arp_bas_dfs_fsm.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_bas_packet.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_add.h"
#include "table/arp_bas_table_delete.h"
#include "table/validity.h"
#include "table/walk.h"

namespace {

constexpr uint32_t MESSAGE_LENGTH = 24'640, HEAD = 12, FULL = 24'504;
constexpr uint32_t LONGEST_ITEM = 100;
constexpr uint32_t ANSWER_WITHIN = 5;  // seconds

enum NOTIFY : uint16_t { ASSOCIATE = 1, DEASSOCIATE = 2 };
enum TLV : uint16_t { ITEM = 14, PLACE = 19, BRIDGE_DOMAIN = 20, IPV6_VTEP = 32, UNNUMBERED = 34 };

enum USER_TYPE : uint32_t {
    USER_OWN_ADDRESS = 0x1,
    USER_SUPP_HOST = 0x2,
    USER_ENTRY = 0x4,
    USER_STATIC = 0x8,
    USER_REDIRECT = 0x10,
    USER_MOVED = 0x20,
    USER_BEHIND_PEER_LINK = 0x40,
    USER_REDIRECT_ACTIVE = 0x80,
    USER_ON_PORT_VLAN = 0x100,
};

bool IsOnPortVlan(const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    const ARP_PV_KEY key = {record.WorkIfIndex, record.PeVid};
    return ARP_PV_GetPV(&key, ctx);
}

uint32_t UserTypeOf(const ARP_BUFF_TBL &record, NOTIFY notify, ARP_COMP_CB *ctx)
{
    uint32_t type = 0;
    if (ARP_DFS_CheckIsPeerlinkIf(record.VrIndex, record.WorkIfIndex, ctx)) {
        type = USER_BEHIND_PEER_LINK;
    }
    if (record.BridgeType != ARP_LINK_KIND_BD) {
        return type | (record.ArpType == ARP_TBL_TYPE_STATIC ? USER_STATIC : 0U);
    }
    type |= record.hostKind ? USER_SUPP_HOST : USER_ENTRY;
    if (IsOnPortVlan(record, ctx)) {
        type |= USER_ON_PORT_VLAN;
    }
    if (record.ArpType == ARP_TBL_TYPE_IF) {
        type |= USER_OWN_ADDRESS;
    } else if (record.ArpType == ARP_TBL_TYPE_RD) {
        type |= USER_REDIRECT | (record.ActiveMode ? USER_REDIRECT_ACTIVE : 0U);
    }
    if (record.moveFlag == 1 && notify == ASSOCIATE) {
        type |= USER_MOVED;
    }
    return type;
}

/// Such hosts are known from elsewhere: user management takes them as they are.
bool NeedsNoAuthentication(const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    return record.ArpType == ARP_TBL_TYPE_STATIC || record.TableSubType == ARP_TBL_SUB_REMOTE_BD ||
           (ARP_Check_IsPortVlan(record.WorkIfIndex, record.PeVid, ctx) &&
            ARP_BD_GetBdIdByVlanId(record.VrIndex, record.PeVid, ctx) != 0);
}

void WritePlace(WireWriter &out, const ARP_BUFF_TBL &record, const ARP_IFNET *ifnet, NOTIFY notify, ARP_COMP_CB *ctx)
{
    const uint32_t type = UserTypeOf(record, notify, ctx);
    const bool isInDomain = record.BridgeType == ARP_LINK_KIND_BD;
    const bool hidesPort = isInDomain && ((type & USER_BEHIND_PEER_LINK) ||
                                          (record.ArpType == ARP_TBL_TYPE_STATIC && ARP_Common_IsRouter(ctx) && ifnet &&
                                           ifnet->IfPhyType == ARP_IF_VBDIF));
    out.U16(PLACE).U16(28).U32(hidesPort ? 0 : record.WorkIfIndex).U32(record.uiWorkMainIfIndex);
    if (isInDomain) {
        out.U32(record.TunnelEncapId).U32(record.TunnellDstIp).U32(type).U8(record.TunnelType);
        out.U8(NeedsNoAuthentication(record, ctx)).Mac(record.MacAddr);
    } else {
        out.Zeros(8).U32(type).Zeros(8);
    }
}

/// One item: the host, and what it comes with, each part counted in its head.
void WriteItem(WireWriter &out, const ARP_BUFF_TBL &record, NOTIFY notify, ARP_COMP_CB *ctx)
{
    const size_t start = out.Length();
    uint16_t parts = 0;
    out.U16(ITEM).U16(0).U16(notify).U16(0).U32(record.IpAddr).U32(record.VrIndex).U32(record.VrfIndex);
    out.U32(record.IfIndex).U16(record.PeVid).U16(record.CeVid).U16(0).U16(0);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(record.IfIndex, ctx);
    if (record.BridgeType == ARP_LINK_KIND_BD || record.BridgeType == 0) {
        WritePlace(out, record, ifnet, notify, ctx);
        parts++;
    }
    if (record.BridgeType == ARP_LINK_KIND_BD) {
        out.U16(BRIDGE_DOMAIN).U16(4).U32(record.BridgeID);
        parts++;
        if (record.TunnelType == ARP_TUNNEL_VXLAN6) {
            out.U16(IPV6_VTEP).U16(16).Bytes(record.TunnellDstIpv6, 16);
            parts++;
        }
    }
    if (ifnet && ifnet->IpUnnumber == 1) {
        out.U16(UNNUMBERED).U16(4).U8(1).Zeros(3);
        parts++;
    }
    const size_t end = out.Length();
    out.At(start + 2).U16(static_cast<uint16_t>(end - start - 4)).At(start + 30).U16(parts).At(end);
    ARP_QINQ_Msg_Stat(notify == ASSOCIATE ? ARP_EUM_SENT_ASSOCIATION : ARP_EUM_SENT_DEASSOCIATION, ctx);
}

/// A host that changed is taken back first.
void WriteItems(WireWriter &out, const ARP_BUFF_TBL &record, ARP_COMP_CB *ctx)
{
    if (record.operation != ARP_BUFF_ADD) {
        WriteItem(out, record, DEASSOCIATE, ctx);
    }
    if (record.operation != ARP_BUFF_DELETE) {
        WriteItem(out, record, ASSOCIATE, ctx);
    }
}

/// The list holds what was sent before what wasn't: the oldest change that has not left.
ARP_TBL_CACHE_NODE *FirstUnsent(const ARP_MSG_CACHE *cache)
{
    ARP_TBL_CACHE_NODE *first = nullptr;
    for (ARP_TBL_CACHE_NODE *node = ARP_LIST_Last<&ARP_TBL_CACHE_NODE::sendLink>(cache->sendList);
         node && !node->record.authSent;
         node = ARP_LIST_Previous<&ARP_TBL_CACHE_NODE::sendLink>(cache->sendList, node)) {
        first = node;
    }
    return first;
}

/// Sends as many changes as a message takes and gives the first one that is left. False: held back, they wait.
bool SendMessage(ARP_MSG_CACHE *cache, ARP_TBL_CACHE_NODE **next, ARP_COMP_CB *ctx)
{
    ZEL_MSG *message = ARP_CACHE_FlowCtrlMalloc(ctx->CompPid, cache->DstPid, MESSAGE_LENGTH, ctx);
    if (!message) {
        return false;
    }
    std::memset(message, 0, MESSAGE_LENGTH);
    WireWriter out(message, MESSAGE_LENGTH);
    out.At(HEAD);
    for (ARP_TBL_CACHE_NODE *node = *next; node && out.Length() <= FULL; *next = node) {
        const uint32_t items = node->record.operation == ARP_BUFF_MODIFY ? 2 : 1;
        if (out.Room() < items * LONGEST_ITEM) {
            break;
        }
        WriteItems(out, node->record, ctx);
        node->record.authSent = 1;
        node->record.sentTransNo = cache->TransNo;
        node = ARP_LIST_Next<&ARP_TBL_CACHE_NODE::sendLink>(cache->sendList, node);
    }
    ARP_EUM_SendAuthMsgToEum(message, static_cast<uint32_t>(out.Length()), cache, cache->TransNo, ctx);
    return true;
}

void AwaitAnswers(ARP_MSG_CACHE *cache, bool restart, ARP_COMP_CB *ctx)
{
    if (cache->retryTimer == 0) {
        ARP_CACHE_StartRetryTimer(cache, ctx);
    } else if (restart) {
        ARP_TIMER_PUB_ResetTimer(cache->retryTimer, ANSWER_WITHIN, ctx);
    }
}

// ---- what user management answers and wants

/// An item as it was received.
struct User {
    User(WireReader item, uint32_t hostKind)
        : isAssociation(item.U16(4) == ASSOCIATE),
          passed(item.U16(28) == 1),
          key{.IfIndex = item.U32(20),
              .IpAddr = item.U32(8),
              .hostKind = static_cast<uint8_t>(hostKind),
              .VrIndex = item.U32(12),
              .VrfIndex = item.U32(16)}
    {
        uint16_t parts = item.U16(30);
        for (WireItems part(item.From(32)); parts > 0 && part.Next(); parts--) {
            if (part.type == PLACE && part.value.Length() != 28) {
                return;
            }
            if (part.type == BRIDGE_DOMAIN) {
                key.BridgeID = part.value.Length() == 4 ? part.value.U32(0) : 0;
                return;
            }
        }
    }

    ARP_TBL_KEY EntryKey() const
    {
        return {.IpAddr = key.IpAddr, .VrIndex = key.VrIndex, .VrfIndex = key.VrfIndex};
    }

    bool isAssociation, passed;
    ARP_BUFF_TBL key;
};

/// The host may not use the network: its entry goes, and user management isn't told of that.
void Refuse(ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    entry->FlushFilterFlag = ARP_TO_EUM;
    entry->reason = ARP_TBL_REASON_CHECK_FAIL;
    ARP_STAT_CreateTblHistory(entry, ARP_HISTORY_DELETE, ctx);
    ARP_TABLE_DelArpTableNoFresh(entry, ctx);
}

void AssociationFailed(ARP_MSG_CACHE *cache, const User &user, ARP_COMP_CB *ctx)
{
    ARP_QINQ_Msg_Stat(ARP_EUM_FAILED, ctx);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(user.key.IfIndex, ctx);
    if (!ifnet) {
        return;
    }
    const ARP_TBL_KEY key = user.EntryKey();
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    if (entry && (entry->key.ArpType == ARP_TBL_TYPE_STATIC || entry->key.CplxType == ARP_TBL_CPLX_SUPP_HOST)) {
        return;  // asked again later
    }
    if (entry && (entry->key.CplxType & ARP_TBL_CPLX_SUPP_HOST)) {
        ARP_TABLE_UpdateTableAndFlag(entry, ARP_TBL_HEARD_BIT, ARP_TBL_TYPE_RD, ctx);
        return;
    }
    ARP_TBL_CACHE_DeleteNode(&user.key, cache, ctx);
    if (entry && (ifnet->IfPhyType != ARP_IF_VLANIF || ifnet->AuthFlag == ARP_IF_AUTH_HOSTS)) {
        Refuse(entry, ctx);
    }
}

void DeleteHostOfDomain(ARP_MSG_CACHE *cache, const User &user, uint32_t count, ARP_COMP_CB *ctx)
{
    ARP_QINQ_Msg_Stat(count, ctx);
    ARP_BD_NODE *bd = ARP_BD_GetBD(user.key.VrIndex, user.key.BridgeID, ctx);
    ARP_BSUPP_NODE *host = bd ? ARP_NVO3_BSUPP_GetNode(bd, user.key.IpAddr, ctx) : nullptr;
    if (host && host->ucIsL2Local == 1) {
        ARP_TBL_CACHE_DeleteNode(&user.key, cache, ctx);
        ARP_NVO3_BSUPP_DelNode(bd, host, ctx);
    }
}

void DeleteEntries(ARP_MSG_CACHE *cache, const User &user, ARP_COMP_CB *ctx)
{
    ARP_QINQ_Msg_Stat(ARP_EUM_NOTIFIED, ctx);
    ARP_TABLE_WalkAddress(user.EntryKey(), ctx, [&](const ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry) {
        ARP_BUFF_TBL pending = user.key;
        pending.IfIndex = ifnet->IfIndex;
        ARP_TBL_CACHE_DeleteNode(&pending, cache, ctx);
        Refuse(entry, ctx);
        return true;
    });
}

void ProcAnswer(ARP_MSG_CACHE *cache, const User &user, uint32_t transaction, ARP_COMP_CB *ctx)
{
    ARP_TBL_CACHE_NODE *node = ARP_TBL_CACHE_LookupNode(&user.key, cache, ctx);
    if (!node || !node->record.authSent || node->record.sentTransNo != transaction) {
        return;
    }
    node->record.authRefused = user.isAssociation && !user.passed;
    if (!user.isAssociation || user.passed) {
        ARP_QINQ_Msg_Stat(user.isAssociation ? ARP_EUM_PASSED : ARP_EUM_DEASSOCIATED, ctx);
        const bool isHalf = !user.isAssociation && node->record.operation == ARP_BUFF_MODIFY;
        if (!isHalf) {  // a host that came in place of another must still be let in
            ARP_TBL_CACHE_DeleteNode(&user.key, cache, ctx);
        }
    } else if (user.key.hostKind) {
        DeleteHostOfDomain(cache, user, ARP_EUM_FAILED, ctx);
    } else {
        AssociationFailed(cache, user, ctx);
    }
}

/// An own address is told only for a bridge domain whose gateway is this device alone.
bool IsOwnAddressTold(ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    return ifnet->IfPhyType == ARP_IF_VBDIF && (ifnet->IfStatus & ARP_IF_PROTOCOL_UP) && ifnet->DistriEnable != 1 &&
           entry->BridgeType == ARP_LINK_KIND_BD && ARP_POLICY_SendAllVrrpIpToEum(ifnet, entry->key.IpAddr, ctx) == 0;
}

}  // namespace

uint32_t ARP_QINQ_FlushTbl(ARP_MSG_CACHE *cache, const ARP_BUFF_TBL *changes, uint32_t count, ARP_COMP_CB *ctx)
{
    return ARP_TBL_CACHE_StoreNodeBuff(changes, count, cache, ctx);
}

void ARP_QINQ_FlushSendTree(ARP_MSG_CACHE *cache, ARP_COMP_CB *ctx)
{
    if (ARP_TBL_CACHE_IsCacheEmpty(cache->DstPid, ctx)) {
        ARP_EUM_EndReport(ctx);
        return;
    }
    const ARP_JOB_CLOCK clock;
    cache->TransNo++;
    ARP_TBL_CACHE_NODE *next = FirstUnsent(cache);
    const bool sends = next;
    while (next) {
        if (!SendMessage(cache, &next, ctx)) {
            return;
        }
        if (next && clock.IsOver()) {
            ARP_COR_JOB_Create(ARP_JOB_CACHE, 0, ctx);
            return;
        }
    }
    if (cache->table.count != 0) {
        AwaitAnswers(cache, sends, ctx);
    }
}

void ARP_QINQ_ResetAuthState(ARP_MSG_CACHE *cache, ARP_COMP_CB *)
{
    for (ARP_TBL_CACHE_NODE &node : ARP_RBT_Each<&ARP_TBL_CACHE_NODE::node>(cache->table)) {
        node.record.authSent = 0;
    }
}

void ARP_QinQ_ParseUserData(ARP_MSG_CACHE *cache, WireReader item, uint32_t userType, uint32_t transaction,
                            uint32_t isAnswer, ARP_COMP_CB *ctx)
{
    const User user(item, userType == 1);
    ARP_Debug_EventText(user.key.IfIndex, 0, user.key.VrIndex, ctx,
                        "ARP_QinQ_ParseUserData. IfIndex = x%x, IpAddress = x%x, UserType = %u, AckFlag = %u",
                        user.key.IfIndex, user.key.IpAddr, userType, isAnswer);
    if (isAnswer) {
        ProcAnswer(cache, user, transaction, ctx);
    } else if (user.key.hostKind) {
        DeleteHostOfDomain(cache, user, ARP_EUM_NOTIFIED, ctx);
    } else {
        DeleteEntries(cache, user, ctx);
    }
}

void ARP_QINQ_Msg_Stat(uint32_t kind, ARP_COMP_CB *ctx)
{
    if (kind < ARP_EUM_COUNTS) {
        ctx->eum->auiMsgCnt[kind]++;
    }
}

bool ARP_QINQ_IsAllAnswered(uint32_t pid, ARP_COMP_CB *ctx)
{
    if (!ARP_CACHE_IsTableTold(ctx) || ctx->suppHosts->waitList.count != 0) {
        return false;
    }
    const ARP_MSG_CACHE *cache = ARP_CACHE_LookupMsgCache(pid, ctx);
    if (!cache) {
        return true;
    }
    for (const ARP_TBL_CACHE_NODE &node : ARP_LIST_Each<&ARP_TBL_CACHE_NODE::sendLink>(cache->sendList)) {
        if (!node.record.authRefused) {
            return false;
        }
    }
    return true;
}

uint32_t ARP_QINQ_LinkEntry2EumCache(ARP_IFNET *ifnet, ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->DelFlag == 1 || entry->ArpStatusFlag == ARP_TBL_STATUS_FAKE ||
        (entry->key.ArpType == ARP_TBL_TYPE_IF && !IsOwnAddressTold(ifnet, entry, ctx)) ||
        !ARP_QINQ_StaticTblCheck(ifnet, entry, ctx)) {
        return 0;
    }
    if (entry->key.ArpType == ARP_TBL_TYPE_STATIC && (entry->FixFlag & ARP_TBL_FIX_INTERFACE) &&
        !(entry->TblControlFlag & ARP_TBL_CONTROL_DETECTED)) {
        entry->TblControlFlag |= ARP_TBL_CONTROL_DETECTED;
        ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_STANDBY, ifnet, ctx);
    }
    if (ifnet->AuthFlag != ARP_IF_AUTH_HOSTS && !(entry->TblControlFlag & ARP_TBL_CONTROL_DETECTED)) {
        return 0;
    }
    entry->SendFlag |= ARP_TO_EUM;
    ARP_TABLE_LinkTbl2WaitList(entry, 0, ctx);
    return 1;
}

void ARP_QINQ_LinkTable2EumCache(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (ARP_IFNET_ReportsHosts(ifnet)) {
        ARP_TABLE_WalkIf(ifnet, ctx, [&](ARP_TBL_ENTRY *entry) { ARP_QINQ_LinkEntry2EumCache(ifnet, entry, ctx); });
    }
}

bool ARP_QINQ_StaticTblCheck(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, ARP_COMP_CB *ctx)
{
    if (entry->key.ArpType != ARP_TBL_TYPE_STATIC) {
        return true;
    }
    if (entry->TblControlFlag & ARP_TBL_CONTROL_INVALID) {
        return false;
    }
    if (ifnet->IfPhyType != ARP_IF_VBDIF) {
        return true;
    }
    if (!(ifnet->IfStatus & ARP_IF_PROTOCOL_UP)) {
        return false;
    }
    if (entry->FixFlag & ARP_TBL_FIX_BD_VLAN) {
        const ARP_PV_KEY key = {entry->WorkIfIndex, entry->PeVid};
        return ARP_PV_CheckPV(&key, ctx) == 0;
    }
    const ARP_IFNET *port = ARP_IFNET_GetIfByIfIndex(entry->WorkIfIndex, ctx);
    return !port || (port->IfStatus & ARP_IF_LINK_UP);
}

bool ARP_QINQ_IsPktDiscardForTrm(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    return ifnet->AuthFlag == ARP_IF_AUTH_HOSTS && !ARP_EUM_IsInStep(ctx);
}

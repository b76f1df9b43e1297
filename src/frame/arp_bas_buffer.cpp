#include "frame/arp_bas_buffer.h"

#include "backup/arp_bas_rbpbuffer.h"
#include "backup/arp_cor_ha.h"
#include "context.h"
#include "diagnostics/arp_bas_pads.h"
#include "frame/arp_bas_cache.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_qinq.h"
#include "mlag/arp_bas_dfs_buffer.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "protocol/arp_bas_packet.h"
#include "table/arp_bas_table_add.h"
#include "table/validity.h"

namespace {

/// Without those of user management and the host-route service whom the entry doesn't concern.
uint8_t WithoutStrangers(uint8_t receivers, const ARP_IFNET *ifnet, const ARP_TBL_ENTRY &entry, uint32_t change)
{
    const bool isInCare = !ifnet || ifnet->AuthFlag == ARP_IF_AUTH_HOSTS ||
                          (ifnet->AuthFlag == ARP_IF_AUTH_VLINK && (entry.TblControlFlag & ARP_TBL_CONTROL_DETECTED));
    if (change == ARP_CHANGE_ADD && !isInCare) {
        receivers &= ~ARP_TO_EUM;  // it would refuse a host that is none of its business, and the entry went
    }
    return ARP_Check_IsSendToVstm(ifnet, &entry, change) ? receivers : receivers & ~ARP_TO_VSTM;
}

/// Takes out the receivers that must not hear of this change.
uint8_t ARP_BUFFER_AdjustFlushFlag(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY &entry, uint32_t change,
                                   uint8_t receivers, ARP_COMP_CB *ctx)
{
    if (entry.key.ArpType == ARP_TBL_TYPE_IF) {
        receivers &= ~(ARP_TO_STANDBY | ARP_TO_FES);  // they know interfaces from elsewhere
    }
    if (!(receivers & ARP_TO_USERS)) {
        return receivers;
    }
    if (!ifnet) {
        ifnet = ARP_IFNET_GetIfByIfIndex(entry.IfIndex, ctx);
    }
    if (!ARP_BUFFER_IsForUsers(ifnet, entry, change, ctx)) {
        receivers &= ~ARP_TO_USERS;
    }
    return WithoutStrangers(receivers, ifnet, entry, change);
}

/// The place for one more record.
ARP_BUFF_TBL *NextRecord(ARP_COMP_CB *ctx)
{
    if (ctx->buffer->count == ARP_BUFFER_SIZE) {
        ARP_BUFFER_Flush(ctx);
    }
    return &ctx->buffer->record[ctx->buffer->count];
}

void ARP_BUFFER_BuildTempBuffTblTunnelInfo(const ARP_TBL_TNL_INFO &tunnel, ARP_BUFF_TBL *record)
{
    record->TunnelType = tunnel.TunnelType;
    record->TunnelVrfId = tunnel.TunnelVrfId;
    record->TunnelId = tunnel.TunnelId;
    record->TunnelEncapId = tunnel.TunnelEncapId;
    if (record->Encaptype == ARP_TBL_ENCAP_IPV6) {
        std::memcpy(record->TunnelSrcIpv6, tunnel.TunnelSrcIpv6, sizeof record->TunnelSrcIpv6);
        std::memcpy(record->TunnellDstIpv6, tunnel.TunnellDstIpv6, sizeof record->TunnellDstIpv6);
    } else {
        record->TunnelSrcIp = tunnel.TunnelSrcIp;
        record->TunnellDstIp = tunnel.TunnellDstIp;
    }
}

}  // namespace

uint32_t ARP_BUFFER_Init(ARP_COMP_CB *ctx)
{
    ctx->buffer->count = 0;
    return ARP_RESULT_OK;
}

uint32_t ARP_BUFFER_DeInit(ARP_COMP_CB *ctx)
{
    ctx->buffer->count = 0;
    return ARP_RESULT_OK;
}

void ARP_ENTRY_Tell(ARP_TBL_ENTRY *entry, uint32_t change, uint8_t receivers, ARP_IFNET *ifnet, ARP_COMP_CB *ctx,
                    uint32_t previousPort)
{
    if (receivers & ARP_TO_ALL) {
        ARP_BUFFER_WriteTbl(entry, change, receivers & ARP_TO_ALL, ifnet, ctx);
    }
    if (receivers & ARP_TO_BACKUP_PEER) {
        ARP_RBPBUFFER_WriteTbl(ifnet, entry, change, ctx);
    }
    if (receivers & ARP_TO_MLAG_PEER) {
        ARP_DFS_BUFFER_WriteTbl(ifnet, entry, previousPort, change, ctx);
    }
}

void ARP_BUFFER_WriteTbl(ARP_TBL_ENTRY *entry, uint32_t change, uint8_t receivers, ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx)) {
        return;
    }
    const uint8_t told = ARP_BUFFER_AdjustFlushFlag(ifnet, *entry, change, receivers, ctx);
    if (change != ARP_CHANGE_DELETE && entry->waitLink.Linked()) {
        entry->SendFlag |= told;  // the table job announces the entry, or its deletion
        return;
    }
    const bool isInvalid = change != ARP_CHANGE_DELETE && (entry->TblControlFlag & ARP_TBL_CONTROL_INVALID);
    if (entry->ArpStatusFlag == ARP_TBL_STATUS_FAKE || isInvalid) {
        return;
    }
    entry->SendFlag &= ~receivers;
    if (!(entry->SendFlag & ARP_TO_ALL) && entry->DelFlag != 1) {
        ARP_TABLE_RemoveTbl2WaitList(entry, ctx);  // nobody else waits for it there
    }
    if (ARP_BUFFER_BuildTempBuffTbl(entry, change, told, NextRecord(ctx), ctx) == ARP_RESULT_OK) {
        ctx->buffer->count++;
    }
}

void ARP_BUFFER_WriteVrrpTbl(ARP_TBL_ENTRY *entry, uint32_t change, uint8_t receivers, ARP_IFNET *ifnet,
                             ARP_COMP_CB *ctx)
{
    receivers = WithoutStrangers(receivers, ifnet, *entry, change);
    if (ARP_BUFFER_BuildTempBuffTbl(entry, change, receivers, NextRecord(ctx), ctx) == ARP_RESULT_OK) {
        ctx->buffer->count++;
    }
}

void ARP_BUFFER_WriteBsuppTbl(ARP_BSUPP_NODE *host, uint32_t flags, ARP_COMP_CB *ctx)
{
    if (!ARP_HA_IsPrimaryState(ctx) || host->ucIsL2Local != 1) {
        return;
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(host->uiVrId, host->uiBdId, ctx);
    if (bd && bd->collectHostEnable != 1 && !host->withdrawMark) {
        return;
    }
    ARP_TABLE_RemoveSupp2WaitList(host, ctx);
    ARP_BUFFER_BuildTempBuffBsuppTbl(host, flags, NextRecord(ctx), ctx);
    ctx->buffer->count++;
    host->withdrawMark = 0;
}

void ARP_BUFFER_Flush(ARP_COMP_CB *ctx)
{
    ARP_BUFFER_BLOCK &buffer = *ctx->buffer;
    if (buffer.count != 0) {
        ARP_TBL_CACHE_DispatchBuff(buffer.record, buffer.count, ctx);
        buffer.count = 0;
        ARP_PADS_CheckCacheTree(ctx);
    }
}

uint32_t ARP_BUFFER_BuildTempBuffTbl(ARP_TBL_ENTRY *entry, uint32_t change, uint8_t receivers, ARP_BUFF_TBL *record,
                                     ARP_COMP_CB *ctx)
{
    receivers &= ~entry->FlushFilterFlag;
    if (!receivers) {
        return ARP_RESULT_FAIL;
    }
    *record = {
        .IfIndex = entry->IfIndex,
        .IpAddr = entry->key.IpAddr,
        .operation = change == ARP_CHANGE_DELETE ? ARP_BUFF_DELETE : ARP_BUFF_ADD,
        .ArpType = entry->key.ArpType,
        .receivers = receivers,
        .TblControlFlag = entry->TblControlFlag,
        .MacAddr = entry->MacAddr,
        .VrIndex = entry->key.VrIndex,
        .VrfIndex = entry->key.VrfIndex,
        .WorkIfIndex = entry->WorkIfIndex,
        .uiWorkMainIfIndex = entry->uiWorkMainIfIndex,
        .CplxType = entry->key.CplxType,
        .ActiveMode = entry->ActiveMode,
        .BridgeID = entry->BridgeID,
        .PeVid = entry->PeVid,
        .CeVid = entry->CeVid,
        .EgressNickName = entry->EgressNickName,
        .TableSubType = entry->TableSubType,
        .VeriFlag = change == ARP_CHANGE_VERIFY,
        .FlowId = entry->FlowId,
        .BridgeType = entry->BridgeType,
        .NetRole = entry->NetRole,
        .Encaptype = entry->Encaptype,
        .LastUpdateTick = entry->LastUpdateTick,
        .LastHiUpdateTick = entry->LastHiUpdateTick,
        .LearnTime = entry->LearnTime,
        .ExpireTime = entry->ExpireTime,
    };
    if (entry->BridgeType == ARP_LINK_KIND_BD && (receivers & ARP_TO_USERS)) {
        if (const ARP_BD_NODE *bd = ARP_BD_GetBD(entry->key.VrIndex, ARP_ENTRY_Domain(entry), ctx)) {
            record->TunnelEncapId = bd->VniId;
            record->moveFlag = change != ARP_CHANGE_DELETE && ARP_NVO3_BSUPP_GetNode(bd, entry->key.IpAddr, ctx);
        }
    }
    if (ARP_ENTRY_HasTunnel(entry)) {
        ARP_BUFFER_BuildTempBuffTblTunnelInfo(*entry->tunnel, record);
    }
    return ARP_RESULT_OK;
}

void ARP_BUFFER_BuildTempBuffBsuppTbl(ARP_BSUPP_NODE *host, uint32_t flags, ARP_BUFF_TBL *record, ARP_COMP_CB *ctx)
{
    const bool isGone = (flags & ARP_BSUPP_CHANGE_DELETE) || host->withdrawMark;
    *record = {
        .IpAddr = host->uiHostIp,
        .operation = isGone ? ARP_BUFF_DELETE : ARP_BUFF_ADD,
        .ArpType = ARP_TBL_TYPE_DYNAMIC,
        .receivers = ARP_TO_VSTM,
        .hostKind = 1,
        .MacAddr = host->MacAddr,
        .VrIndex = host->uiVrId,
        .WorkIfIndex = host->uiOutIfIndex,
        .moveFlag = (flags & ARP_BSUPP_CHANGE_MOVED) != 0,
        .BridgeID = host->uiBdId,
        .PeVid = host->PeVid,
        .CeVid = host->CeVid,
        .BridgeType = ARP_LINK_KIND_BD,
        .TunnelEncapId = host->lastVni ? host->lastVni : ARP_BD_GetVniIdByBd(host->uiVrId, host->uiBdId, ctx),
    };
}

bool ARP_BUFFER_IsForUsers(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY &entry, uint32_t change, ARP_COMP_CB *ctx)
{
    if (entry.key.ArpType == ARP_TBL_TYPE_IF &&
        (entry.BridgeType != ARP_LINK_KIND_BD || !ARP_TABLE_IsFlushToEum(ifnet, change, ctx))) {
        return false;
    }
    return change == ARP_CHANGE_DELETE || !ifnet || ARP_QINQ_StaticTblCheck(ifnet, &entry, ctx);
}

uint8_t ARP_BUFFER_FollowersOf(const ARP_IFNET *ifnet)
{
    if (ifnet->AuthFlag == ARP_IF_AUTH_HOSTS) {
        return ARP_TO_USERS;
    }
    return ifnet->CollectHostFlag == 1 && !ARP_IFNET_ReportsHosts(ifnet) ? ARP_TO_VSTM : 0;
}

bool ARP_Check_IsSendToVstm(const ARP_IFNET *ifnet, const ARP_TBL_ENTRY *entry, uint32_t force)
{
    if (ifnet && (ifnet->IfPhyType != ARP_IF_VBDIF || (!force && ifnet->CollectHostFlag != 1))) {
        return false;
    }
    return entry->key.ArpType != ARP_TBL_TYPE_RD;
}

#include "backup/arp_bas_svr_ha_bd.h"

#include "backup/arp_bas_ha_msg.h"
#include "backup/arp_bas_svr_ha.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_timer.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "overlay/host_changes.h"
#include "overlay/move_alarms.h"
#include "table/arp_bas_vr.h"

#include <tuple>
#include <utility>

namespace {

constexpr uint16_t HOST = 64, ALARM = 76;
constexpr size_t HEAD = 4;                                 // of a record; what follows is its value
constexpr size_t SHORTEST_HOST = 23, SHORTEST_ALARM = 41;  // as far as the MAC, and the operation
constexpr uint32_t MOST_HOSTS = 1023;                      // a second
constexpr uint8_t ITEM_HEAD[HEAD] = {0, 0, 60, 0};         // type 0 with 60 bytes, in the order of the middleware

// ---- hosts

/// False when no message is to be had.
bool ARP_HA_FillBdSuppTlv_(ARP_HA_Records &records, const ARP_BSUPP_NODE &host, uint8_t operation)
{
    uint8_t *place = records.Add(HOST);
    if (!place) {
        return false;
    }
    WireWriter record(place, HOST);
    record.Bytes(ITEM_HEAD, HEAD).U32(host.uiHostIp).U32(host.uiBdId).U32(host.uiVrId).U8(operation).Mac(host.MacAddr);
    record.U8(host.ucIsL2Local).U8(host.ucEvpnMode).U8(host.ucRemotelrnFlag).U8(host.activeMode).U8(host.uiVtepIpLen);
    record.U32(host.uiVtepIp).U32(host.uiOutIfIndex).U16(host.PeVid).U16(host.CeVid);
    record.U8(host.ArpType).U8(host.spare).U8(host.deleteMark).U8(host.ucHostType).U32(host.uiUserVer);
    record.Bytes(host.vtepIpv6, sizeof host.vtepIpv6);
    return true;
}

ARP_BSUPP_NODE ARP_HA_SetBdSuppData_(WireReader value)
{
    ARP_BSUPP_NODE host{};
    host.uiHostIp = value.U32(0);
    host.uiBdId = value.U32(4);
    host.uiVrId = value.U32(8);
    host.MacAddr = value.Mac(13);
    host.ucIsL2Local = value.U8(19);
    host.ucEvpnMode = value.U8(20);
    host.ucRemotelrnFlag = value.U8(21);
    host.activeMode = value.U8(22);
    host.uiVtepIp = value.U32(24);
    host.uiVtepIpLen = host.uiVtepIp ? ARP_VTEP_IPV4 : value.U8(23);
    host.uiOutIfIndex = value.U32(28);
    host.PeVid = value.U16(32);
    host.CeVid = value.U16(34);
    host.ArpType = value.U8(36);
    host.spare = value.U8(37);
    host.deleteMark = value.U8(38);
    host.ucHostType = value.U8(39);
    host.uiUserVer = value.U32(40);
    value.Copy(44, host.vtepIpv6, sizeof host.vtepIpv6);
    return host;
}

void ARP_HA_AddBdSupp(ARP_BD_NODE *bd, const ARP_BSUPP_NODE &image, ARP_COMP_CB *ctx)
{
    ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, image.uiHostIp, ctx);
    if (!host) {
        ARP_NVO3_BSUPP_ProcAdd(bd, &image, ctx);
    } else if (image.ucEvpnMode == ARP_HOST_BY_BD) {
        ARP_NVO3_HostInfo_ProcChg(bd, &image, host, ctx);
    } else {
        ARP_NVO3_BSUPP_ChooseProcChg(bd, &image, host, ctx);
    }
}

void ApplyHost(WireReader value, ARP_COMP_CB *ctx)
{
    constexpr size_t AT_OPERATION = 12;
    const ARP_BSUPP_NODE image = ARP_HA_SetBdSuppData_(value);
    if (ctx->blackBox->BlackBoxMode == ARP_BB_BIG) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "===ARP_HA_BdSuppTlvBackup_ uiVrId %x, uiBdId %x, uiHostIp %x",
                           image.uiVrId, image.uiBdId, image.uiHostIp);
    }
    ARP_BD_NODE *bd = ARP_BD_GetBD(image.uiVrId, image.uiBdId, ctx);
    if (!bd) {
        ctx->backup->early.vrId = image.uiVrId;
        ctx->backup->early.bdId = image.uiBdId;
        return;
    }
    if (value.U8(AT_OPERATION) == ARP_HA_KEPT) {
        ARP_HA_AddBdSupp(bd, image, ctx);
        if (ARP_BSUPP_NODE *host = ARP_NVO3_BSUPP_GetNode(bd, image.uiHostIp, ctx)) {
            host->toldBy = ctx->backup->heard.last;
        }
    } else {
        ARP_NVO3_BSUPP_DelNode(bd, ARP_NVO3_BSUPP_GetNode(bd, image.uiHostIp, ctx), ctx);
    }
}

void ARP_HA_BackupBDSData_ProcTimeout(uintptr_t, uintptr_t, ARP_COMP_CB *ctx)
{
    ctx->suppHosts->batchTimer = 0;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "===ARP_HA_BackupBDSData_ProcTimeout cid %x", ctx->CompCid);
    if (ctx->suppHosts->cursor) {
        ARP_HA_BatchBackupBDSuppData(ctx);
    } else {
        ARP_HA_AddSspMsgInfo(ARP_HA_NOTICE_READY, ctx);  // the rest went meanwhile
    }
}

// ---- alarms

bool ARP_HA_FillHostAlarmTlv_(ARP_HA_Records &records, const ARP_HOST_ALARM_NODE &alarm, uint8_t operation)
{
    uint8_t *place = records.Add(ALARM);
    if (!place) {
        return false;
    }
    WireWriter record(place, ALARM);
    record.Bytes(ITEM_HEAD, HEAD).U32(alarm.key.vrId).U32(alarm.key.bdId).U32(alarm.key.hostIp);
    record.U16(alarm.kind).U16(alarm.threshold).Mac(alarm.firstMac).Mac(alarm.secondMac);
    record.U32(alarm.count).U32(alarm.raiseTime).U8(operation).U8(alarm.isStatic).U8(alarm.flags).U8(alarm.peerFamily);
    record.U32(alarm.state).U32(alarm.firstIfIndex).U32(alarm.secondIfIndex).U32(alarm.peerIpv4);
    record.Bytes(alarm.peerIpv6, sizeof alarm.peerIpv6);
    return true;
}

/// Moves are counted anew here.
ARP_HOST_ALARM_NODE ARP_HA_SetHostAlarmData(WireReader record)
{
    ARP_HOST_ALARM_NODE alarm{};
    alarm.key = {record.U32(4), record.U32(8), record.U32(12)};
    alarm.kind = record.U16(16);
    alarm.threshold = record.U16(18);
    alarm.firstMac = record.Mac(20);
    alarm.secondMac = record.Mac(26);
    alarm.raiseTime = record.U32(36);
    alarm.isStatic = record.U8(41);
    alarm.flags = record.U8(42);
    alarm.state = record.U32(44);
    alarm.firstIfIndex = record.U32(48);
    alarm.secondIfIndex = record.U32(52);
    alarm.peerIpv4 = record.U32(56);
    alarm.peerFamily = alarm.peerIpv4 ? ARP_VTEP_IPV4 : record.U8(43);
    record.Copy(60, alarm.peerIpv6, sizeof alarm.peerIpv6);
    return alarm;
}

void ApplyAlarm(WireReader record, ARP_COMP_CB *ctx)
{
    constexpr size_t AT_OPERATION = 40;
    const ARP_HOST_ALARM_NODE image = ARP_HA_SetHostAlarmData(record);
    const ARP_HOST_ALARM_KEY &key = image.key;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "===ARP_HA_HostAlarmTlvBackup_ uiVrId %x, uiBdId %x, uiHostIp %x", key.vrId,
                       key.bdId, key.hostIp);
    ARP_VR_NODE *vr = ARP_VR_GetVrNode(key.vrId, ctx);
    if (!vr) {
        return;
    }
    ARP_HOST_ALARM_NODE *alarm = ARP_NVO3_SearchHostChgAlarmNode(vr, &key, ctx);
    if (record.U8(AT_OPERATION) != ARP_HA_KEPT) {
        ARP_NVO3_DelChgAlarmNode(vr, &key, ctx);
        return;
    }
    if (alarm) {
        ARP_NVO3_ProcHostAlarmChg(alarm, &image, ctx);
    } else {
        alarm = ARP_NVO3_ProcHostAlarmAdd(vr, &image, ctx);
    }
    if (alarm) {
        alarm->toldBy = ctx->backup->heard.last;
    }
}

}  // namespace

uint32_t ARP_HA_BdSuppTlvCmp_(const void *element, const void *value)
{
    constexpr uint32_t EQUAL = 0, GREATER = 1, SMALLER = 2;
    const auto &key = *static_cast<const ARP_BSUPP_KEY *>(element);
    WireReader other(static_cast<const uint8_t *>(value), sizeof key);
    const auto order =
        std::tuple(key.vrId, key.bdId, key.hostIp) <=> std::tuple(other.U32(8), other.U32(4), other.U32(0));
    return order == 0 ? EQUAL : order > 0 ? GREATER : SMALLER;
}

uint32_t ARP_HA_BdSuppTlvBackup_(QMB_HA_USER *user, const uint8_t *tlv)
{
    const uint16_t length = HostReader(tlv, HEAD).U16(2);
    if (length > HOST - HEAD) {
        return 1;
    }
    if (length >= SHORTEST_HOST - HEAD) {
        ApplyHost({tlv + HEAD, length}, user->ctx);
    }
    return 0;
}

void ARP_HA_RealBackupBdSupp(const ARP_BSUPP_NODE *host, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (host && ARP_HA_CanBackup(ctx)) {
        ARP_HA_Records records(ARP_HA_Records::Kind::Single(ARP_HA_TYPE_SUPP_HOST, HOST), ctx);
        ARP_HA_FillBdSuppTlv_(records, *host, operation != ARP_HA_KEPT);
        records.SendChange();
    }
}

bool ARP_HA_BatchBackupBDSuppData(ARP_COMP_CB *ctx)
{
    ARP_BD_SUPP_BLOCK &block = *ctx->suppHosts;
    ARP_TIMER_PUB_RemoveTimer(&block.batchTimer, ctx);
    ARP_HA_Records records({ARP_HA_TYPE_SUPP_HOST, HOST}, ctx);
    ARP_BSUPP_NODE *host = block.cursor ? block.cursor : ARP_NVO3_GetFirstBdSupp(ctx);
    ARP_BSUPP_NODE *const first = host;
    bool isRefused = false;
    for (uint32_t count = 0; host && count < MOST_HOSTS && !isRefused; count++) {
        isRefused = !ARP_HA_FillBdSuppTlv_(records, *host, ARP_HA_KEPT);
        host = isRefused ? host : ARP_NVO3_GetNextBdSupp(ctx, host);
    }
    if (records.Send() != 0) {
        isRefused = true;
        host = first;
    }
    block.cursor = host;
    if (host && !isRefused) {
        ARP_TIMER_PUB_SetTimer(1, ARP_HA_BackupBDSData_ProcTimeout, 0, 0, ARP_TIMER_ONCE, &block.batchTimer, ctx);
    } else {
        ARP_HA_AddSspMsgInfo(ARP_HA_NOTICE_READY, ctx);  // a busy standby isn't kept from getting ready
    }
    return true;  // the cursor tells what is left
}

void ARP_HA_ContinueBDSuppData(ARP_COMP_CB *ctx)
{
    if (ctx->suppHosts->cursor && !ctx->suppHosts->batchTimer) {
        ARP_HA_BatchBackupBDSuppData(ctx);
    }
}

void ARP_HA_StopBDSuppData(ARP_COMP_CB *ctx)
{
    ctx->suppHosts->cursor = nullptr;
    ARP_TIMER_PUB_RemoveTimer(&ctx->suppHosts->batchTimer, ctx);
}

void ARP_HA_DropOldBDSuppData(ARP_COMP_CB *ctx)
{
    const bool areOld = std::exchange(ctx->suppHosts->areOld, false);
    while (ARP_BSUPP_NODE *host = areOld ? ARP_NVO3_GetFirstBdSupp(ctx) : nullptr) {
        ARP_NVO3_BSUPP_DelNode(ARP_BD_GetBD(host->uiVrId, host->uiBdId, ctx), host, ctx);
    }
}

void ARP_HA_DropGoneBDSuppData(ARP_COMP_CB *ctx)
{
    const auto keyOf = [](const ARP_BSUPP_NODE &host) {
        return ARP_BSUPP_KEY{host.uiHostIp, host.uiBdId, host.uiVrId};
    };
    ARP_BSUPP_TREE::Walk(ctx->suppHosts->hosts, keyOf, [ctx](ARP_BSUPP_NODE &host) {
        if (ctx->backup->heard.IsGone(host.toldBy)) {
            ARP_NVO3_BSUPP_DelNode(ARP_BD_GetBD(host.uiVrId, host.uiBdId, ctx), &host, ctx);
        }
    });
}

void ARP_HA_ProcBDSuppDataBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ARP_HA_DropOldBDSuppData(ctx);
    ARP_HA_ForRecords(body, SHORTEST_HOST, HOST, [ctx](WireReader record) { ApplyHost(record.From(HEAD), ctx); });
}

void ARP_HA_RealBackupHostChgAlarm(const ARP_HOST_ALARM_NODE *alarm, uint32_t operation, ARP_COMP_CB *ctx)
{
    if (alarm && ARP_HA_CanBackup(ctx)) {
        ARP_HA_Records records(ARP_HA_Records::Kind::Single(ARP_HA_TYPE_HOST_ALARM, ALARM), ctx);
        ARP_HA_FillHostAlarmTlv_(records, *alarm, operation != ARP_HA_KEPT);
        records.SendChange();
    }
}

bool ARP_HA_BatchBackupHostAlarm(ARP_COMP_CB *ctx)
{
    ARP_HA_Records records({ARP_HA_TYPE_HOST_ALARM, ALARM}, ctx);
    for (const ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        for (const ARP_HOST_ALARM_NODE &alarm : ARP_RBT_Each<&ARP_HOST_ALARM_NODE::node>(vr.hostAlarms)) {
            if (!ARP_HA_FillHostAlarmTlv_(records, alarm, ARP_HA_KEPT)) {
                return false;
            }
        }
    }
    return records.Send() == 0;
}

void ARP_HA_ProcHostAlarmBackUpMsg(WireReader body, ARP_COMP_CB *ctx)
{
    ARP_HA_ForRecords(body, SHORTEST_ALARM, ALARM, [ctx](const WireReader &record) { ApplyAlarm(record, ctx); });
}

void ARP_HA_DropGoneHostAlarms(ARP_COMP_CB *ctx)
{
    for (ARP_VR_NODE &vr : ARP_LIST_Each<&ARP_VR_NODE::link>(ctx->vr->vrs)) {
        const auto keyOf = [](const ARP_HOST_ALARM_NODE &alarm) { return alarm.key; };
        ARP_HOST_ALARM_TREE::Walk(vr.hostAlarms, keyOf, [&](const ARP_HOST_ALARM_NODE &alarm) {
            if (ctx->backup->heard.IsGone(alarm.toldBy)) {
                const ARP_HOST_ALARM_KEY key = alarm.key;
                ARP_NVO3_DelChgAlarmNode(&vr, &key, ctx);
            }
        });
    }
}

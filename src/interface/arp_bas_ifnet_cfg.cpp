#include "interface/arp_bas_ifnet_cfg.h"

#include <algorithm>
#include <utility>

#include "access/arp_bas_nat.h"
#include "access/interface_authorisation.h"
#include "backup/arp_bas_rbp.h"
#include "backup/arp_cor_ha.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "frame/arp_bas_buffer.h"
#include "frame/arp_bas_partner.h"
#include "frame/interface_registration.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifm.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_ifnet_msg.h"
#include "interface/interface_limits.h"
#include "interface/interface_state.h"
#include "management/arp_bas_cfg.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_table_nvo3.h"
#include "overlay/arp_bas_vstm_consumer.h"
#include "overlay/arp_vstm_producer.h"
#include "overlay/domain_members.h"
#include "protocol/arp_bas_miss.h"
#include "protocol/arp_bas_rm_tbl.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_proxy.h"
#include "security/arp_bas_smart_disc.h"
#include "statistics/entry_history.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table_update.h"
#include "table/arp_bas_vr.h"
#include "table/entry_timers.h"
#include "table/lifetime.h"
#include "table/removal_causes.h"
#include "table/reset.h"
#include "table/validity.h"

namespace {

constexpr uint8_t IF_TYPE_IGNORED = 29;
constexpr uint8_t GATEWAY_BY_BASE = 0x1, GATEWAY_BY_NVO3 = 0x2;  // ucDistriFlag

ARP_IFNET *Find(HostReader &record, ARP_COMP_CB *ctx)
{
    return ARP_IFNET_GetIfByIfIndex(record.U32(0), ctx);
}

ARP_IFNET *FindOrMake(HostReader &record, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = record.U32(0);
    return ARP_IFNET_SearchOrCreateIfnet(&ifIndex, ctx);
}

/// The interface goes from one VPN to another; its entries belong to the old one, as do the packets that wait.
uint32_t ChangeVpn(ARP_IFNET *ifnet, uint32_t vrId, uint32_t vrfIndex, ARP_COMP_CB *ctx)
{
    if (ifnet->VrIndex == vrId && ifnet->VrfIndex == vrfIndex) {
        return 0;
    }
    if ((ifnet->ArpProxyFlag & ARP_PROXY_ROUTED) &&
        ARP_RM_VrVpnChange(ifnet->VrIndex, vrId, ifnet->VrfIndex, vrfIndex, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    ARP_TABLE_DelArpTableByVpnChange(ifnet, ctx);
    ARP_PKT_SND_DelIfFromSndQueue(ifnet, ctx);
    ARP_IFNET_SetVr(ifnet, vrId, ctx);
    ifnet->VrfIndex = vrfIndex;
    return 0;
}

uint32_t SubscribeInterface(const ARP_IFNET &ifnet, ARP_COMP_CB *ctx)
{
    if (ctx->RecoveryFlag != 0 || !ARP_HA_IsPrimaryState(ctx)) {
        return 0;
    }
    if (ctx->ifm->RegisterIfm != 1) {
        return ARP_MSG_PUB_RegisterIfm(ctx);
    }
    const ARP_IFM_KEY key = {.KeyType = ARP_IFM_KEY_IF, .IfIndex = ifnet.IfIndex};
    if (ARP_IFNET_IsManagement(&ifnet)) {
        ARP_IFM_SubsAdminIf(ARP_IFM_SUBSCRIBE, &key, 1, ctx);
    }
    return ARP_IFM_SubsIf(ARP_IFM_SUBSCRIBE, &key, 1, ctx);
}

/// Entries that live shorter than 30 seconds are timed apart: those of the interface, and of its sub-interfaces that
/// leave their time to it, change over.
void RetimeEntries(ARP_IFNET *ifnet, uint32_t previousExpire, ARP_COMP_CB *ctx)
{
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    const bool wasShort = ARP_ENTRY_IsShortLife(previousExpire);
    const bool isShort = ARP_ENTRY_IsShortLife(detect.ArpExpireTime);
    if (detect.ArpExpireTime == previousExpire || (!wasShort && !isShort)) {
        return;
    }
    const uint32_t change = !isShort   ? ARP_TABLE_TO_MAIN_WHEEL
                            : wasShort ? ARP_TABLE_WITHIN_SHORT_WHEEL
                                       : ARP_TABLE_TO_SHORT_WHEEL;
    ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Switch arp table timer, changeType:%u", change);
    ARP_TABLE_FlushArpTblExpireTimeByIfnet(ifnet, change, ctx);
    if (ifnet->IfPhyType == ARP_IF_SUB) {
        return;
    }
    for (ARP_IFNET *sub = ARP_IFNET_FirstSub(ifnet->IfIndex, ctx); sub; sub = ARP_IFNET_NextSub(sub, ctx)) {
        if (sub->IfPhyType == ARP_IF_SUB && sub->VrIndex == ifnet->VrIndex &&
            sub->detect.ArpExpireTime == ctx->spec->defaultExpireTime) {
            ARP_TABLE_FlushArpTblExpireTimeByIfnet(sub, change, ctx);
        }
    }
}

void SetGateway(ARP_IFNET *ifnet, uint8_t source, uint8_t value)
{
    if (value != 0) {
        ifnet->DistriEnable = value;
        ifnet->ucDistriFlag |= source;
        return;
    }
    ifnet->ucDistriFlag &= static_cast<uint8_t>(~source);
    if (ifnet->ucDistriFlag == 0) {
        ifnet->DistriEnable = 0;
    }
}

/// Entries follow when the interface became, or ceased to be, a gateway that other devices share.
void FollowGateway(ARP_IFNET *ifnet, uint8_t previous, ARP_COMP_CB *ctx)
{
    if (ifnet->ucDistriFlag == previous) {
        return;
    }
    if (ifnet->DistriEnable == 1) {
        ARP_TABLE_DelTblByEnDistribut(ifnet, ctx);
    } else {
        ARP_TABLE_ReAuthIfTblByEnDistribut(ifnet, ctx);
    }
}

void SwitchControlEntries(ARP_IFNET *ifnet, uint8_t on, ARP_COMP_CB *ctx)
{
    if (ifnet->CtlTblEn == on) {
        return;
    }
    ifnet->CtlTblEn = on;
    if (on == 0) {
        ARP_TABLE_DelTableByIfnetAndType(ifnet, ARP_TBL_TYPE_CTL, ctx);
    } else if (on == 1) {
        ARP_TABLE_AddCtlTblByIfNet(ifnet, ctx);
    }
}

void SwitchRedirectEntries(ARP_IFNET *ifnet, bool on, ARP_COMP_CB *ctx)
{
    if (on && ifnet->GenRdTblEn == 0) {
        ifnet->GenRdTblEn = 1;
        ARP_TABLE_AddRdTblByIfNet(ifnet, ctx);
    } else if (!on && ifnet->GenRdTblEn == 1) {
        ARP_TABLE_DelRdTblByIfNet(ifnet, ctx);
        ifnet->GenRdTblEn = 0;
    }
}

void SwitchProxies(const ARP_IFNET *ifnet, uint8_t wanted, ARP_COMP_CB *ctx)
{
    for (uint8_t kind = 1; kind <= 16; kind = static_cast<uint8_t>(kind << 1)) {
        if (((ifnet->ArpProxyFlag ^ wanted) & kind) == 0) {
            continue;
        }
        const auto change = (wanted & kind) ? ARP_SH_CFG_SetArpProxy : ARP_SH_CFG_ClearArpProxy;
        if (change(&ifnet->IfIndex, kind, ctx) != 0) {
            return;
        }
    }
}

uint32_t ApplyNvo3(const uint8_t *record, bool deleted, ARP_COMP_CB *ctx)
{
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    HostReader fields(record, 10);
    ARP_IFNET *ifnet = deleted ? Find(fields, ctx) : FindOrMake(fields, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    const uint8_t previous = ifnet->DistriEnable;
    SetGateway(ifnet, GATEWAY_BY_NVO3, !deleted && (fields.U8(4) != 0 || fields.U8(9) != 0));
    FollowGateway(ifnet, previous, ctx);
    return 0;
}

/// The two ends of a layer-2 VPN changed: what was learnt between them no longer holds.
void DropLearntEntries(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const uint32_t learnt = ifnet->ArpDynNum + ifnet->ArpBackupNum;
    ARP_TABLE_DelTableByIfnet(ifnet, ARP_TBL_REASON_LOCAL_CE, ctx);
    ARP_STAT_DelTbl_Stat(ARP_STAT_DEL_LOCALCEDEL, learnt, ctx);
    ARP_STAT_DelTbl_IncStat(ifnet->IfIndex, ARP_STAT_DEL_LOCALCEDEL, learnt, ctx);
}

/// True when the local end is known by another MAC than the one it is to have.
bool KnowsOtherMac(const ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key{ifnet->ceLocal->LocalCeIp, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
    const ARP_TBL_ENTRY *entry = mac.IsZero() ? nullptr : ARP_TABLE_LookupTableByIf(&key, ifnet, ctx);
    return entry && !ARP_ENTRY_IsIncomplete(entry) && entry->MacAddr != mac;
}

/// Without settings an interface has no block for them.
void FreeUnusedCe(ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_IF_CE_LOCAL *ce = ifnet->ceLocal;
    if (ce && ce->IpInterworking == 0 && ce->configured == 0 && ce->RemoteCeIp == 0 && ce->word == 0) {
        ARP_IFNET_DeleteCeLocal(ifnet, ctx);
    }
}

bool IsL2vpnIp(HostReader &record)
{
    return record.U8(4) == 3 && record.U8(5) == 4;
}

uint32_t SetCustomerEdge(ARP_IFNET *ifnet, uint32_t localIp, const ARP_MAC &localMac, uint32_t remoteIp, uint32_t word,
                         ARP_COMP_CB *ctx)
{
    ARP_IF_CE_LOCAL *ce = ARP_IFNET_GetOrCreateCeLocal(ifnet, ctx);
    if (!ce) {
        return ARP_RESULT_FAIL;
    }
    if ((ce->IpInterworking & ARP_CE_INTERWORKING) &&
        (localIp != ce->LocalCeIp || KnowsOtherMac(ifnet, localMac, ctx))) {
        DropLearntEntries(ifnet, ctx);
    }
    ce->LocalCeIp = localIp;
    ce->LocalCeMacAddr = localMac;
    ce->configured =
        static_cast<uint8_t>((localMac.IsZero() ? 0 : ARP_CE_HAS_MAC) | (localIp == 0 ? 0 : ARP_CE_HAS_IP));
    ce->RemoteCeIp = remoteIp;
    ce->word = word;
    FreeUnusedCe(ifnet, ctx);
    return 0;
}

void SetHwmc(uint32_t ifIndex, uint8_t value, ARP_VR_NODE *vr, ARP_COMP_CB *ctx)
{
    if (ifIndex == 0) {
        if (vr) {
            vr->HWMCEnable = value;
        }
    } else if (ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx)) {
        ifnet->HWMCFlag = value;
    }
}

// ---- records of settings, read once

struct Interface : HostReader {
    explicit Interface(const uint8_t *record) : HostReader(record, 32) {}

    uint32_t ifIndex = U32(0), phyType = U32(4), vrId = U32(8), vrfIndex = U32(12), groupId = U32(16);
    uint32_t word6 = U32(20), type = U32(24), word8 = U32(28);
};

/// How an interface treats its hosts.
struct IfArp : HostReader {
    explicit IfArp(const uint8_t *record) : HostReader(record, 88) {}

    uint32_t ifIndex = U32(0);
    ARP_IF_DETECT_INFO detect = {.ArpProbeMode = Byte(32),
                                 .ArpProbeTimes = Byte(16),
                                 .ArpProbeInterval = Byte(12),
                                 .ArpExpireTime = U32(4),
                                 .ArpFakeTime = FakeTime(U32(8))};
    uint8_t proxies = static_cast<uint8_t>((U32(28) ? 0x1 : 0) | (U32(24) ? 0x2 : 0) | (U32(20) ? 0x4 : 0) |
                                           (U32(36) ? 0x8 : 0) | (U32(57) ? 0x10 : 0));
    uint32_t discoveryVrId = U32(40);
    uint8_t gateway = Byte(48), controlEntries = U8(56);
    bool redirectEntries = U32(61) != 0, broadcastProbes = U32(65) != 0;
    uint8_t broadcastTimes = Byte(69), broadcastInterval = Byte(73), missStep = Byte(77);
    uint16_t packetRate = U16(81);
    uint8_t discovery = U8(83);
    uint32_t payload = U32(84);

private:
    uint8_t Byte(size_t offset)
    {
        return static_cast<uint8_t>(U32(offset));
    }

    static uint16_t FakeTime(uint32_t told)
    {
        constexpr uint32_t SHORTEST_WAIT = 3, EARLIER = 2;  // seconds
        return static_cast<uint16_t>(std::max(told, SHORTEST_WAIT) - EARLIER);
    }
};

struct IfSecurity : HostReader {
    explicit IfSecurity(const uint8_t *record) : HostReader(record, 33) {}

    uint32_t ifIndex = U32(0), vrId = U32(4), dropGratuitous = U32(8), fixType = U32(12), learnCheck = U32(16);
    uint32_t strictLearning = U32(20), sourceMac = U32(24), destinationMac = U32(28);
    uint8_t strictReplies = U8(32);
};

struct IfLimit : HostReader {
    explicit IfLimit(const uint8_t *record) : HostReader(record, 24) {}

    uint32_t ifIndex = U32(0), limit = U32(4);
    uint16_t firstVlan = U16(8), lastVlan = U16(10);
    uint32_t vrId = U32(12);
    bool isForPort = U32(16) == 1;
    uint32_t alarmPercent = U32(20);
};

struct L2vpnEnd : HostReader {
    explicit L2vpnEnd(const uint8_t *record) : HostReader(record, 22) {}

    uint32_t ifIndex = U32(0), localIp = U32(4);
    ARP_MAC localMac = Mac(8);
    uint32_t remoteIp = U32(14), word = U32(18);
};

struct HardwareCopies : HostReader {
    explicit HardwareCopies(const uint8_t *record) : HostReader(record, 9) {}

    uint32_t ifIndex = U32(0), vrId = U32(4);
    uint8_t mode = U8(8);
};

}  // namespace

uint32_t ARP_SH_CFG_Create_Interface(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    Interface told(record);
    if (told.ifIndex == 0) {
        return ARP_RESULT_FAIL;
    }
    const auto ifType = static_cast<uint8_t>(told.type);
    if (ifType == IF_TYPE_IGNORED) {
        return 0;
    }
    ARP_IFNET *ifnet = FindOrMake(told, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ifnet->Portflag &= static_cast<uint8_t>(~ARP_PORT_ONLY);
    ifnet->IfExtFlag &= static_cast<uint8_t>(~ARP_IF_EXT_AUTHENTICATION);
    ARP_EUM_ResumeCare(ifnet, ctx);
    if (ChangeVpn(ifnet, told.vrId, told.vrfIndex, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    ifnet->IfPhyType = static_cast<uint8_t>(told.phyType);
    ifnet->GroupId = told.groupId;
    ifnet->IfCfgWord6 = told.word6;
    ifnet->IfType = ifType;
    ifnet->IfCfgWord8 = told.word8;
    return SubscribeInterface(*ifnet, ctx);
}

uint32_t ARP_SH_CFG_Delete_Interface(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    Interface told(record);
    if (ARP_IFNET *ifnet = Find(told, ctx)) {
        ARP_IFNET_DelIfnet(ifnet, ctx);
        ARP_COR_NAT_ProcIfStateOrDel(told.ifIndex, told.vrId, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_SubInterface(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 8);
    ARP_IFNET *ifnet = FindOrMake(fields, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_IFNET_SetMain(ifnet, fields.U32(4), ctx);
    ARP_RBP_IfBindRbpByMainIf(ifnet, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Create_EthTag(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 14);
    ARP_IFNET *ifnet = Find(fields, ctx);
    if (!ifnet || ifnet->IfPhyType == ARP_IF_SUB) {
        return 0;
    }
    const ARP_IF_ETH_TAG tag = {static_cast<uint8_t>(fields.U32(8)), fields.U16(12)};
    if (!ifnet->ethTag) {
        ifnet->ethTag = ARP_New<ARP_IF_ETH_TAG>(ARP_MEM_MAIN, ctx);
        if (!ifnet->ethTag) {
            return 0;
        }
    }
    if (ifnet->ethTag->EthLinkType != tag.EthLinkType || ifnet->ethTag->EthPVid != tag.EthPVid) {
        *ifnet->ethTag = tag;
        ARP_TABLE_ProcByEthTagChg(ifnet, tag.EthPVid, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_EthTag(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 14);
    if (ARP_IFNET *ifnet = Find(fields, ctx)) {
        ARP_Free(ifnet->ethTag);
        ARP_TABLE_ProcByEthTagChg(ifnet, 0, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_ArpBaseCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    IfArp wanted(record);
    ARP_IFNET *ifnet = FindOrMake(wanted, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_IF_DETECT_INFO previous;
    ARP_IFNET_GetIfDetectInfo(ifnet, &previous, ctx);

    if (wanted.detect.ArpFakeTime != 3 && ifnet->detect.ArpFakeTime == 3) {
        ARP_MISS_Amer_DelAmerNodeByIf(ifnet, ctx);
        ARP_IFNET_DelSubIfInfoByMainIf(ifnet->IfIndex, ctx);
    }
    ifnet->detect.ArpExpireTime = wanted.detect.ArpExpireTime;
    ifnet->detect.ArpFakeTime = wanted.detect.ArpFakeTime;
    ifnet->detect.ArpProbeInterval = wanted.detect.ArpProbeInterval;
    ifnet->detect.ArpProbeTimes = wanted.detect.ArpProbeTimes;
    ifnet->detect.ArpProbeMode = wanted.detect.ArpProbeMode;
    ifnet->MissAmerStep = wanted.missStep;
    ifnet->PktSndRate = wanted.packetRate;
    RetimeEntries(ifnet, previous.ArpExpireTime, ctx);

    const uint8_t previousGateway = ifnet->DistriEnable;
    SetGateway(ifnet, GATEWAY_BY_BASE, wanted.gateway);
    SwitchControlEntries(ifnet, wanted.controlEntries, ctx);
    SwitchProxies(ifnet, wanted.proxies, ctx);
    FollowGateway(ifnet, previousGateway, ctx);
    SwitchRedirectEntries(ifnet, wanted.redirectEntries, ctx);
    ifnet->BrdcstDetEnable = wanted.broadcastProbes;
    ifnet->BrdcstProbTimes = wanted.broadcastTimes;
    ifnet->BrdcstProbInterval = wanted.broadcastInterval;
    ARP_COR_SMARTDISC_SetIntf(wanted.discoveryVrId, ifnet->IfIndex, wanted.discovery, ctx);
    ifnet->pktPayloadVal = wanted.payload;
    return 0;
}

uint32_t ARP_SH_CFG_Create_ArpIfSecurity(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const IfSecurity told(record);
    const auto macChecks = static_cast<uint8_t>((told.sourceMac ? ARP_MAC_VALID_SOURCE : 0) |
                                                (told.destinationMac ? ARP_MAC_VALID_DESTINATION : 0));
    ARP_IFNET *ifnet = macChecks != 0 && ARP_Partner_IsMainboard(ctx)
                           ? ARP_IFNET_SearchOrCreatePort(&told.ifIndex, told.vrId, ctx)
                           : ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (!ifnet) {
        return 0;
    }
    if (ifnet->Portflag & ARP_PORT_ONLY) {
        ifnet->portSetFlag |= ARP_PORT_FOR_SECURITY;
    }
    if (ifnet->replyStrict != 0 && told.strictReplies == 0) {
        ARP_TABLE_UpdateBySecPktWhenCfgDisable(ifnet, ctx);
    }
    ifnet->DropGratArp = static_cast<uint8_t>(told.dropGratuitous);
    ifnet->ArpFixType = static_cast<uint8_t>(told.fixType);
    ifnet->ArpLearnCheck = static_cast<uint8_t>(told.learnCheck);
    ifnet->ArpStrictLearn = static_cast<uint8_t>(told.strictLearning);
    ifnet->ArpMacValid = macChecks;
    ifnet->replyStrict = told.strictReplies;
    return 0;
}

uint32_t ARP_SH_CFG_Delete_ArpIfSecurity(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    IfSecurity told(record);
    ARP_IFNET *ifnet = Find(told, ctx);
    if (!ifnet) {
        return 0;
    }
    if (ifnet->replyStrict != 0) {
        ARP_TABLE_UpdateBySecPktWhenCfgDisable(ifnet, ctx);
    }
    ifnet->replyStrict = 0;
    ifnet->ArpFixType = 0;
    ifnet->ArpStrictLearn = 3;
    ifnet->ArpLearnCheck = 0;
    ifnet->ArpMacValid = 0;
    ifnet->DropGratArp = 0;
    ARP_IFNET_ReleasePort(ifnet, ARP_PORT_FOR_SECURITY, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Create_ArpTblLimit(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const IfLimit told(record);
    if (told.isForPort && !ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_IFNET *ifnet = told.isForPort ? ARP_IFNET_SearchOrCreatePort(&told.ifIndex, told.vrId, ctx)
                                      : ARP_IFNET_GetIfByIfIndex(told.ifIndex, ctx);
    if (!ifnet) {
        return 0;
    }
    if (ifnet->Portflag & ARP_PORT_ONLY) {
        ifnet->portSetFlag |= ARP_PORT_FOR_LIMIT;
        if (told.firstVlan == 0) {
            return 0;
        }
    }
    return ARP_IFNET_SetIfTblLimit(ifnet, told.limit, told.firstVlan, told.lastVlan, told.alarmPercent, ctx);
}

uint32_t ARP_SH_CFG_Delete_ArpTblLimit(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    IfLimit told(record);
    ARP_IFNET *ifnet = Find(told, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ARP_IFNET_DelIfTblLimit(ifnet, told.firstVlan, told.lastVlan, ctx);
    if (ifnet->limits.count == 0) {
        ARP_IFNET_ReleasePort(ifnet, ARP_PORT_FOR_LIMIT, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_L2vpnPrtcl(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 6);
    ARP_IFNET *ifnet = Find(fields, ctx);
    if (!ifnet || !IsL2vpnIp(fields)) {
        return 0;
    }
    ARP_IF_CE_LOCAL *ce = ARP_IFNET_GetOrCreateCeLocal(ifnet, ctx);
    if (!ce) {
        return ARP_RESULT_FAIL;
    }
    if (!(ce->IpInterworking & ARP_CE_INTERWORKING)) {
        DropLearntEntries(ifnet, ctx);
        ce->IpInterworking |= ARP_CE_INTERWORKING;
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_L2vpnPrtcl(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 6);
    ARP_IFNET *ifnet = Find(fields, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    if (IsL2vpnIp(fields)) {
        DropLearntEntries(ifnet, ctx);
        if (ifnet->ceLocal) {
            ifnet->ceLocal->IpInterworking &= static_cast<uint8_t>(~ARP_CE_INTERWORKING);
            FreeUnusedCe(ifnet, ctx);
        }
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_L2vpnIp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    L2vpnEnd told(record);
    ARP_IFNET *ifnet = Find(told, ctx);
    return ifnet ? SetCustomerEdge(ifnet, told.localIp, told.localMac, told.remoteIp, told.word, ctx) : 0;
}

uint32_t ARP_SH_CFG_Delete_L2vpnIp(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    L2vpnEnd told(record);
    ARP_IFNET *ifnet = Find(told, ctx);
    return ifnet ? SetCustomerEdge(ifnet, 0, {}, 0, 0, ctx) : 0;
}

uint32_t ARP_SH_CFG_Create_ArpBcastEn(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 12);
    if (ARP_IFNET *ifnet = Find(fields, ctx)) {
        ifnet->ArpBCastEnable = fields.U32(8) != 0;
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_ArpBcastEn(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 12);
    ARP_IFNET *ifnet = Find(fields, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ifnet->ArpBCastEnable = 0;
    return 0;
}

uint32_t ARP_SH_CFG_Create_Nvo3Cfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return ApplyNvo3(record, false, ctx);
}

uint32_t ARP_SH_CFG_Delete_Nvo3Cfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return ApplyNvo3(record, true, ctx);
}

uint32_t ARP_SH_CFG_Create_BdIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 12);
    ARP_IFNET *ifnet = Find(fields, ctx);
    if (!ARP_Partner_IsMainboard(ctx) || !ifnet || ifnet->IfPhyType != ARP_IF_VBDIF) {
        return 0;
    }
    const uint32_t bdId = fields.U32(4), vrId = fields.U32(8);
    ARP_BD_SetBdIf(bdId, ifnet, ctx);
    ARP_BD_GetBdMemDataAndSubIf(vrId, bdId, ctx);
    ARP_BD_GetBdBindVlanAndSubPV(vrId, bdId, ctx);
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(ifnet->policies)) {
        const ARP_TBL_KEY key = {policy.ipAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_IF, 0};
        if (ARP_TBL_ENTRY *entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx)) {
            entry->BridgeID = bdId;
            ARP_ENTRY_Tell(entry, ARP_CHANGE_ADD, ARP_TO_USERS, ifnet, ctx);
        }
    }
    ARP_VSTM_SetEnableConfigCreateVbdif(vrId, bdId, ctx);
    return 0;
}

uint32_t ARP_SH_CFG_Delete_BdIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 12);
    ARP_IFNET *ifnet = Find(fields, ctx);
    if (!ARP_Partner_IsMainboard(ctx) || !ifnet || ifnet->IfPhyType != ARP_IF_VBDIF) {
        return 0;
    }
    ARP_BD_DelBdIf(ctx, ifnet);
    ARP_VSTM_SetEnableConfigDelete(ifnet->VrIndex, ctx);
    return 0;
}

uint32_t ARP_CFG_Create_IfGraCfg(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 16);
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(fields.U32(4), ctx);
    return ifnet ? ARP_IFNET_SetIfGraCfg(ifnet, fields.U32(8), fields.U32(12), ctx) : 0;
}

uint32_t ARP_SH_CFG_Create_L2Port(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 4);
    if (ARP_IFNET *ifnet = Find(fields, ctx)) {
        ARP_MEM_Free(ifnet->pktStat);
        ifnet->pktStat = nullptr;
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_L2Port(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 4);
    return !ARP_Partner_IsMainboard(ctx) || Find(fields, ctx) ? 0 : ARP_RESULT_FAIL;
}

uint32_t ARP_SH_CFG_Create_CollectHost(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 12);
    if (ARP_IFNET *ifnet = Find(fields, ctx)) {
        ifnet->CollectHostFlag = fields.U32(8);
        ARP_P_LinkTable2VstmCache(ifnet, ifnet->CollectHostFlag != 1, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Delete_CollectHost(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 12);
    ARP_IFNET *ifnet = Find(fields, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    if (std::exchange(ifnet->CollectHostFlag, 0U) == 1) {
        ARP_P_LinkTable2VstmCache(ifnet, 1, ctx);
    }
    return 0;
}

uint32_t ARP_SH_CFG_Set_LagMemAttri(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 8);
    if (fields.U32(0) == 0) {
        return 0;
    }
    ARP_IFNET *ifnet = FindOrMake(fields, ctx);
    if (!ifnet) {
        return ARP_RESULT_FAIL;
    }
    ifnet->TblDelMode = 1;
    return 0;
}

uint32_t ARP_SH_CFG_Clear_LagMemAttri(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 8);
    if (fields.U32(0) == 0) {
        return ARP_RESULT_FAIL;
    }
    if (ARP_IFNET *ifnet = Find(fields, ctx)) {
        ifnet->TblDelMode = 0;
    }
    return 0;
}

uint32_t ARP_SH_CFG_Create_HWMCEnable(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const HardwareCopies told(record);
    SetHwmc(told.ifIndex, told.mode, told.ifIndex == 0 ? ARP_VR_SearchOrCreateVrNode(told.vrId, ctx) : nullptr, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_SH_CFG_Delete_HWMCEnable(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const HardwareCopies told(record);
    SetHwmc(told.ifIndex, 0, ARP_VR_GetVrNode(told.vrId, ctx), ctx);
    return ARP_RESULT_OK;
}

bool ARP_IFNET_CheckIfHWMCEnableFlag(uint32_t ifIndex, ARP_COMP_CB *ctx)
{
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet || ifnet->HWMCFlag != 0) {
        return ifnet && ifnet->HWMCFlag == 1;
    }
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(ifnet->VrIndex, ctx);
    return vr && vr->HWMCEnable == 1;
}

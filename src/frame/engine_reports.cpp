/*
 * Reads what the forwarding engine reports and leads it to the protocol code. A notice is a row of
 * typed items; a table gives the handler for each type, and the extended MAC notice has a second
 * table by kind, which pairs a converter with a handler. The handlers read their fields at fixed
 * offsets, test the reader once afterwards, and only then look up the interface, VLAN, bridge
 * domain or entry concerned. A report that is too short, or whose target is unknown, changes no
 * entry.
 */
#include "frame/engine_reports.h"

#include "backup/remote_roles.h"
#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "diagnostics/arp_bas_pads_diag.h"
#include "frame/arp_common.h"
#include "frame/arp_sch_msg_dispatch.h"
#include "interface/arp_bas_ifnet.h"
#include "interface/arp_bas_vlan.h"
#include "overlay/arp_bas_bd.h"
#include "protocol/arp_bas_packet.h"
#include "protocol/arp_cor_pkt_send.h"
#include "protocol/arp_cor_protocol_miss.h"
#include "protocol/probing.h"
#include "protocol/sightings.h"
#include "statistics/arp_bas_stat.h"
#include "table/arp_bas_table.h"
#include "table/lifetime.h"

namespace {

// ---- misses

constexpr uint8_t ASK_ONCE_MORE = 2;  // ucMissMode

// The part of the link information that both kinds of miss share; the callers add the VLANs and
// the source port.
ARP_LINK_INFO ARP_SH_DISPATCH_GetLinkInfoFromArpMiss(uint32_t ifIndex)
{
    return {.uiIfIndex = ifIndex,
            .uiFlowId = ARP_NO_FLOW,
            .ucSendFlags = ARP_SEND_CONSTANT,
            .ucSendType = ARP_PKT_SND_MISS};
}

void ARP_SH_DISPATCH_ProcArpMissMsg(WireReader value, ARP_COMP_CB *ctx)
{
    // The fields don't lie in the order of the structure: the interface is at 4, between the two
    // addresses, and the mode at 14, between the VLANs.
    const ARP_MISS_MSG_INFO miss{.uiDstIp = value.U32(0), .uiSrcIp = value.U32(8), .ucMissMode = value.U8(14)};
    ARP_LINK_INFO link = ARP_SH_DISPATCH_GetLinkInfoFromArpMiss(value.U32(4));
    link.usMissVlan1 = value.U16(12);
    link.usPeVid = value.U16(16);
    link.usMissVlan2 = value.U16(18);
    // One test covers all the reads above, so nothing may act on the fields before it.
    if (!value) {
        return;
    }
    ARP_PADS_AddPartnerDiagInfo(ARP_DIAG_BY_FES, link.uiIfIndex, miss.uiDstIp, 0, ctx);
    ARP_PROTOCOL_PUB_ProcArpMiss(&miss, &link, ctx);
}

/// One address is missing on several interfaces.
void ARP_SH_DISPATCH_ProcArpMiss2Msg(WireReader value, ARP_COMP_CB *ctx)
{
    // The items must come in this order: the addresses, which may be left out, then the
    // interfaces, then the source port, which may be left out too.
    constexpr uint16_t INTERFACES = 1, ADDRESSES = 1028, SOURCE_PORT = 1043;
    constexpr size_t MAX_INTERFACES = 64;
    ARP_MISS_MSG_INFO miss{};
    ARP_LINK_INFO common = ARP_SH_DISPATCH_GetLinkInfoFromArpMiss(0);
    WireItems items(value);
    if (!items.Next()) {
        return;
    }
    if (items.type == ADDRESSES) {
        miss.uiDstIp = items.value.U32(0);
        miss.uiSrcIp = items.value.U32(4);
        // One VLAN is told here for both fields, where the single miss has one for each.
        common.usPeVid = common.usMissVlan2 = items.value.U16(8);
        miss.ucMissMode = items.value.U16(10) != 0 && ARP_Common_IsPelgra(ctx) ? ASK_ONCE_MORE : 0;
        if (!items.value || !items.Next()) {
            return;
        }
    }
    // Four bytes for each interface: a length of 12 gives three, and a remainder is ignored. More
    // than 64 interfaces reject the whole item, not just the surplus.
    const size_t count = items.value.Length() / sizeof(uint32_t);
    if (items.type != INTERFACES || count == 0 || count > MAX_INTERFACES) {
        return;
    }
    // Kept apart because the next call of items.Next() replaces items.value.
    WireReader interfaces = items.value;
    if (items.Next() && items.type == SOURCE_PORT) {
        common.uiSrcPort = items.value.U32(0);
    }
    for (size_t i = 0; i < count; i++) {
        // Each interface gets its own copy, so what the miss handling writes into one link doesn't
        // reach the next.
        ARP_LINK_INFO link = common;
        link.uiIfIndex = interfaces.U32(i * sizeof(uint32_t));
        ARP_PROTOCOL_PUB_ProcArpMiss(&miss, &link, ctx);
    }
}

// ---- moved MACs

void ARP_SH_DISPATCH_ProcMacUpdateArp(const ARP_MAC_UPD_INFO &moved, ARP_COMP_CB *ctx)
{
    // The VLAN is cut to 16 bits, which loses nothing for the notices led here: their converters
    // read it as 16 bits.
    const ARP_VLAN_KEY key{static_cast<uint16_t>(moved.VlanOrBdId), moved.VrIndex};
    ARP_Debug_EventText(0, 0, moved.VrIndex, ctx,
                        "Mac update arp:IpAddr:%x, VrIndex:%d, uiWorkIfindex:%d, VlanId:%d,uiTulEncapId:%d, "
                        "uiTulId:%d, uiTulVrfId:%d, ucTulType:%d, usNickName:%d",
                        moved.IpAddr, moved.VrIndex, moved.uiWorkIfindex, key.vlanId, moved.uiTulEncapId, moved.uiTulId,
                        moved.uiTulVrfId, moved.ucTulType, moved.usNickName);
    ARP_Debug_EventText(0, 0, moved.VrIndex, ctx, ARP_MAC_FORMAT, ARP_MAC_BYTES(moved.mac));
    ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MACARP_CNT, ctx);
    // For all hosts of the MAC the VLAN itself is needed, for a single address the interface of
    // the VLAN. An unknown VLAN ends the first case silently, while the second leaves an error
    // text.
    if (moved.IpAddr == ARP_MAC_UPD_ALL_HOSTS) {
        if (ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx)) {
            ARP_PROTOCOL_ProcUpdateArpSnpMsg(vlan, &moved, ctx);
        }
        return;
    }
    if (ARP_IFNET *ifnet = ARP_VLAN_GetVlanIfByVlan(&key, ctx)) {
        ARP_PROTOCOL_ProcUpdateArpMsg(ifnet, &moved, 0, ARP_TBL_REASON_MAC_MSG, ctx);
        return;
    }
    ARP_Debug_ErrorText(0, 0, moved.VrIndex, ctx, "Mac update arp failed, because get if failed by vlan:%d",
                        key.vlanId);
}

void RecordBdMacUpdate(const ARP_MAC_UPD_INFO &moved, ARP_COMP_CB *ctx)
{
    // Tested before the texts are built, as this runs for each moved MAC of a bridge domain.
    if (!ARP_MNT_BB_IsOn(ctx)) {
        return;
    }
    // The longest plain IPv6 text has 39 characters, eight groups of four and seven colons, so 40
    // holds it with its terminating zero.
    char ends[2][40];
    if (moved.ucTulType == ARP_TUNNEL_VXLAN6) {
        ARP_COMMON_Ipv6Addr2Str(ends[0], sizeof ends[0], moved.SIp6);
        ARP_COMMON_Ipv6Addr2Str(ends[1], sizeof ends[1], moved.DIp6);
    } else {
        ARP_TextWriter(ends[0], sizeof ends[0]).Add("%d", moved.SIp);
        ARP_TextWriter(ends[1], sizeof ends[1]).Add("%d", moved.DIp);
    }
    const char *suffix = moved.ucTulType == ARP_TUNNEL_VXLAN6 ? "6" : "";
    ARP_MNT_BB_AddText(ctx->CompCid, ctx,
                       "MacUpdateArp:IpAddr:%x,Mac:(" ARP_MAC_FORMAT
                       ")Bd:%d ,Vr:%d,WorkIfindex:%d,WorkMain:%d,TType:%d,TVrfId:%d,TId:%d,TEncapId:%d,SIp%s:%s,"
                       "DIp%s:%s,PeVid:%d,CeVid:%d",
                       moved.IpAddr, ARP_MAC_BYTES(moved.mac), moved.VlanOrBdId, moved.VrIndex, moved.uiWorkIfindex,
                       moved.WorkMain, moved.ucTulType, moved.uiTulVrfId, moved.uiTulId, moved.uiTulEncapId, suffix,
                       ends[0], suffix, ends[1], moved.PeVid, moved.CeVid);
}

// Serves plain and overlay hosts of a bridge domain alike. The domain leads to its interface, and
// both must exist, whether one address or all hosts of the MAC are meant.
void ARP_SH_DISPATCH_ProcBdMacUpdateArp(const ARP_MAC_UPD_INFO &moved, ARP_COMP_CB *ctx)
{
    RecordBdMacUpdate(moved, ctx);
    ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MACARP_CNT, ctx);
    ARP_BD_NODE *bd = ARP_BD_GetBD(moved.VrIndex, moved.VlanOrBdId, ctx);
    if (!bd) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_ProcBdMacUpdateArp:Get Bd failed");
        return;
    }
    ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!ifnet) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "ARP_SH_DISPATCH_ProcBdMacUpdateArp:Get Ifnet failed");
        return;
    }
    if (moved.IpAddr == ARP_MAC_UPD_ALL_HOSTS) {
        ARP_PROTOCOL_ProcBdRarpUpdateArpMsg(ifnet, &moved, bd, ctx);
    } else {
        ARP_PROTOCOL_ProcBdUpdateArpMsg(ifnet, &moved, ctx);
    }
}

/// The forwarding engine forgot the MAC of an address: its host is probed.
void ARP_SH_DISPATCH_ProcMacNotifyArpExpire(const ARP_MAC_UPD_INFO &aged, ARP_COMP_CB *ctx)
{
    const uint32_t ifIndex = aged.uiWorkIfindex;
    const auto explain = [&](const char *what) {
        ARP_Debug_EventText(ifIndex, 0, 0, ctx, "Mac notify arp expire:%sIpAddr:0x%x, Ifindex:%d", what, aged.IpAddr,
                            ifIndex);
    };
    explain("");
    ARP_STAT_Pkt_Stat(nullptr, ARP_PKT_STAT_MACARP_CNT, ctx);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    ARP_TBL_ENTRY *entry = nullptr;
    if (ifnet) {
        // An aged notice carries only the address and the interface, so the VR and VRF come from
        // the interface.
        const ARP_TBL_KEY key{aged.IpAddr, ifnet->VrIndex, ifnet->VrfIndex, ARP_TBL_TYPE_DYNAMIC};
        entry = ARP_TABLE_LookupTableByIf(&key, ifnet, ctx);
    }
    if (!entry) {
        explain("don't find ");
        return;
    }
    // A probe that such a notice began is left to run. Resetting AskTimes each time would let
    // repeated notices start the count over and over, and the entry might never run out of
    // attempts.
    if (entry->reason == ARP_TBL_REASON_MAC_MSG && entry->AskTimes != 0) {
        explain("ARP is probing ");
        return;
    }
    // Count and reason are set before the timeout is brought forward, so that the probing starts
    // from zero and the test above recognises it next time.
    entry->AskTimes = 0;
    entry->reason = ARP_TBL_REASON_MAC_MSG;
    ARP_PROTOCOL_TimeOutNow(entry, ctx);
}

void ARP_SH_DISPATCH_ProcMacUpdateArpMsg(WireReader value, ARP_COMP_CB *ctx)
{
    // The MAC takes bytes 4 to 9, so the VLAN follows directly at 10; the whole notice needs 20
    // bytes.
    const ARP_MAC_UPD_INFO moved{.IpAddr = value.U32(0),
                                 .mac = value.Mac(4),
                                 .VlanOrBdId = value.U16(10),
                                 .VrIndex = value.U32(12),
                                 .uiWorkIfindex = value.U32(16)};
    if (!value) {
        return;
    }
    if (moved.uiWorkIfindex == 0) {
        ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Receive update msg workifindex is %x.", moved.uiWorkIfindex);
        return;
    }
    ARP_SH_DISPATCH_ProcMacUpdateArp(moved, ctx);
}

// The families of the extended notice: how each is read, behind its kind, and who deals with it.

void ARP_SH_DISPATCH_MacUpdMsgConvertForBd(WireReader &family, ARP_MAC_UPD_INFO *moved)
{
    // Offsets count from the start of the item, whose first two bytes are the kind. The domain is
    // a 32-bit number at 16 here, unlike the 16-bit VLAN at 14 in the VLAN families. The reader is
    // passed by reference so that the caller sees a read that failed.
    moved->IpAddr = family.U32(4);
    moved->mac = family.Mac(8);
    moved->VlanOrBdId = family.U32(16);
    moved->VrIndex = family.U32(20);
    moved->PeVid = family.U16(48);
    moved->CeVid = family.U16(50);
    moved->uiWorkIfindex = family.U32(52);
    moved->WorkMain = family.U32(56);
}

void ARP_SH_DISPATCH_MacUpdMsgConvertForNvo3(WireReader &family, ARP_MAC_UPD_INFO *moved)
{
    moved->IpAddr = family.U32(4);
    moved->mac = family.Mac(8);
    moved->VlanOrBdId = family.U32(16);
    moved->VrIndex = family.U32(20);
    // The same handler serves plain domains, whose converter leaves this at 0, so the mark is what
    // tells the two apart.
    moved->ucNvo3 = 1;
    moved->ucTulType = family.U8(27);
    moved->uiTulVrfId = family.U32(28);
    moved->uiTulId = family.U32(32);
    moved->uiTulEncapId = family.U32(36);
    moved->SIp = family.U32(40);
    moved->DIp = family.U32(44);
    // The IPv6 ends take 16 bytes each, 60 to 75 and 76 to 91. They are copied whatever the tunnel
    // type is; the type decides later which pair is used.
    family.Copy(60, moved->SIp6, sizeof moved->SIp6);
    family.Copy(76, moved->DIp6, sizeof moved->DIp6);
}

void ARP_SH_DISPATCH_MacUpdMsgConvertForAge(WireReader &family, ARP_MAC_UPD_INFO *moved)
{
    moved->IpAddr = family.U32(4);
    // At 8 there is the interface, where the other families have the MAC.
    moved->uiWorkIfindex = family.U32(8);
}

/// What the three families of VLANs have in common.
void ConvertVlanHost(WireReader &family, ARP_MAC_UPD_INFO *moved)
{
    // The MAC ends at 13 and the VLAN follows at 14. What differs between the three families
    // starts at 20 and is read by their own converters.
    moved->IpAddr = family.U32(4);
    moved->mac = family.Mac(8);
    moved->VlanOrBdId = family.U16(14);
    moved->VrIndex = family.U32(16);
}

void ARP_SH_DISPATCH_MacUpdMsgConvertForVlan(WireReader &family, ARP_MAC_UPD_INFO *moved)
{
    ConvertVlanHost(family, moved);
    moved->uiWorkIfindex = family.U32(20);
}

void ARP_SH_DISPATCH_MacUpdMsgConvertForEvn(WireReader &family, ARP_MAC_UPD_INFO *moved)
{
    ConvertVlanHost(family, moved);
    moved->ucTulType = family.U8(23);
    moved->uiTulVrfId = family.U32(24);
    moved->uiTulId = family.U32(28);
    moved->uiTulEncapId = family.U32(32);
}

void ARP_SH_DISPATCH_MacUpdMsgConvertForNick(WireReader &family, ARP_MAC_UPD_INFO *moved)
{
    ConvertVlanHost(family, moved);
    moved->usNickName = family.U16(22);
}

constexpr uint16_t EVN = 1038, BRIDGE_DOMAIN = 1039, NVO3 = 1040, NICKNAME = 1041, AGED = 1048, VLAN = 1051;

struct MacFamily {
    uint32_t code;
    void (*convert)(WireReader &family, ARP_MAC_UPD_INFO *moved);
    void (*handle)(const ARP_MAC_UPD_INFO &moved, ARP_COMP_CB *ctx);
};

// A new kind needs a row here, with a converter that fills what its handler reads. The first two
// go by bridge domain, the last three by VLAN, and the aged one by interface.
constexpr MacFamily MAC_FAMILIES[] = {
    {BRIDGE_DOMAIN, ARP_SH_DISPATCH_MacUpdMsgConvertForBd, ARP_SH_DISPATCH_ProcBdMacUpdateArp},
    {NVO3, ARP_SH_DISPATCH_MacUpdMsgConvertForNvo3, ARP_SH_DISPATCH_ProcBdMacUpdateArp},
    {AGED, ARP_SH_DISPATCH_MacUpdMsgConvertForAge, ARP_SH_DISPATCH_ProcMacNotifyArpExpire},
    {VLAN, ARP_SH_DISPATCH_MacUpdMsgConvertForVlan, ARP_SH_DISPATCH_ProcMacUpdateArp},
    {EVN, ARP_SH_DISPATCH_MacUpdMsgConvertForEvn, ARP_SH_DISPATCH_ProcMacUpdateArp},
    {NICKNAME, ARP_SH_DISPATCH_MacUpdMsgConvertForNick, ARP_SH_DISPATCH_ProcMacUpdateArp},
};

void ARP_SH_DISPATCH_ProcMacUpdateArp2Msg(WireReader value, ARP_COMP_CB *ctx)
{
    const uint16_t kind = value.U16(0);
    for (const MacFamily &family : MAC_FAMILIES) {
        if (family.code != kind) {
            continue;
        }
        // Zeroed because each converter fills only its own fields; a VLAN host, for instance,
        // reaches the handler with tunnel type 0.
        ARP_MAC_UPD_INFO moved{};
        family.convert(value, &moved);
        if (!value) {
            return;
        }
        // An EVN host without a tunnel type and a VLAN host without a working interface are
        // recorded and dropped. The other kinds have no such condition: a nickname host passes
        // with both at 0.
        if (kind == EVN && moved.ucTulType == 0) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Receive update msg2 tultype is %x", moved.ucTulType);
        } else if (kind == VLAN && moved.uiWorkIfindex == 0) {
            ARP_MNT_BB_AddText(ctx->CompCid, ctx, "Receive update msg workifindex is %u", moved.uiWorkIfindex);
        } else {
            family.handle(moved, ctx);
        }
        return;
    }
}

// ---- entries in use

void ARP_SH_DISPATCH_ProcUpdateArpMsg(WireReader value, ARP_COMP_CB *ctx)
{
    const ARP_TBL_KEY key{.IpAddr = value.U32(0), .VrIndex = value.U32(8), .VrfIndex = value.U32(12)};
    const uint32_t ifIndex = value.U32(4);
    if (!value) {
        return;
    }
    ARP_Debug_EventText(0, 0, key.VrIndex, ctx,
                        "Received update time msg from fes, IP = 0x%x, IfIndex = %u, VrId = %u, VrfId = %u.",
                        key.IpAddr, ifIndex, key.VrIndex, key.VrfIndex);
    const ARP_IFNET *ifnet = ARP_IFNET_GetIfByIfIndex(ifIndex, ctx);
    if (!ifnet || !ARP_IFNET_IsUp(ifnet, ctx)) {
        ARP_Debug_ErrorText(0, 0, key.VrIndex, ctx, "FES update arp failed, IfIndex = %u doesnot exist.", ifIndex);
        return;
    }
    ARP_TBL_ENTRY *entry = ARP_TABLE_LookupSBDOTbl(ifnet, &key, ctx);
    // A static entry that is fixed to its interface isn't refreshed, and neither is one that has
    // meanwhile moved to another interface than the reported one.
    const bool isBound = entry && entry->key.ArpType == ARP_TBL_TYPE_STATIC && (entry->FixFlag & ARP_TBL_FIX_INTERFACE);
    if (!entry || isBound || entry->IfIndex != ifIndex) {
        ARP_Debug_ErrorText(0, 0, key.VrIndex, ctx, "FES update arp failed for entry unfound, IfIndex = %u.", ifIndex);
        return;
    }
    // Use by the engine alone doesn't confirm a doubted entry, so its time isn't prolonged.
    if (ARP_RBP_IsDoubted(entry)) {
        return;
    }
    ARP_IF_DETECT_INFO detect;
    ARP_IFNET_GetIfDetectInfo(ifnet, &detect, ctx);
    ARP_ENTRY_PutOff(entry, detect, ctx);
    DUX_TickGet(&entry->LastHiUpdateTick, &entry->LastUpdateTick);
}

using NoticeProc = void (*)(WireReader value, ARP_COMP_CB *ctx);

// By the type of the item. Types 28 and 43 both tell moved MACs, the second with a kind in front.
constexpr ARP_MSG_PROC<NoticeProc> NOTICES[] = {
    {1, ARP_SH_DISPATCH_ProcArpMissMsg},        {28, ARP_SH_DISPATCH_ProcMacUpdateArpMsg},
    {34, ARP_SH_DISPATCH_ProcArpMiss2Msg},      {40, ARP_SH_DISPATCH_ProcUpdateArpMsg},
    {43, ARP_SH_DISPATCH_ProcMacUpdateArp2Msg},
};

}  // namespace

void ARP_SH_DISPATCH_ProcFesNotifyMsg(WireReader area, ARP_COMP_CB *ctx)
{
    for (WireItems items(area); items.Next();) {
        // Types without a handler are skipped and the walk goes on, so one notice can mix known
        // and unknown items. The handler gets the reader by value: reading past the end of one
        // item doesn't disturb the walk.
        if (const NoticeProc proc = ARP_FindProc(NOTICES, items.type)) {
            proc(items.value, ctx);
        }
    }
}

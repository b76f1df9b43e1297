#include "mlag/arp_dfs_sync_data.h"

#include "diagnostics/arp_bas_blackbox.h"
#include "diagnostics/arp_bas_debug.h"
#include "frame/memory.h"
#include "interface/arp_bas_ifnet.h"
#include "mlag/arp_bas_dfs_buffer.h"
#include "mlag/arp_dfs_sync_data_ha.h"
#include "protocol/arp_bas_packet.h"

namespace {

constexpr uint16_t SYNC_DATA = 8;
constexpr size_t IP_LENGTH = 8;

using Vifs = ARP_RBT_Each<&ARP_DFS_PEER_VIF::node>;
using Ips = ARP_RBT_Each<&ARP_DFS_PEER_VIF_IP::node>;

#define SyncDebug(dfs, ctx, ...) ARP_Debug_ProcessVrText(nullptr, (dfs)->VrIndex, 0, "DFS_SYNCDATA", ctx, __VA_ARGS__)

void FreeIps(ARP_DFS_PEER_VIF *vif)
{
    ARP_RBT_FreeAll<ARP_DFS_PEER_VIF_IP_TREE>(vif->ips);
}

void DeleteWhenEmpty(ARP_DFS_CB *dfs, ARP_DFS_PEER_VIF *vif, ARP_COMP_CB *ctx)
{
    if (vif->ips.count == 0 && vif->mac.IsZero() && vif->status == 0) {
        ARP_DFS_PeerVifDelete(dfs, vif, ctx);
    }
}

ARP_DFS_PEER_VIF *ARP_DFS_PeerVifSearchOrCreate(ARP_DFS_CB *dfs, const ARP_DFS_PEER_VIF_KEY &key, ARP_COMP_CB *ctx)
{
    ARP_DFS_PEER_VIF *vif =
        ARP_RBT_FindOrNew<ARP_DFS_PEER_VIF_TREE, &ARP_DFS_PEER_VIF::key>(dfs->pair.peerVifs, key, ARP_MEM_DFS, ctx);
    if (!vif) {
        ARP_MNT_BB_AddText(dfs->DfsPid, ctx, "ARP recevice dfs sync data, create vIf error, ifId=%u, ifType=%u",
                           key.ifId, key.ifType);
    }
    return vif;
}

/// What the value tells behind its key takes the place of what was known; an empty rest leaves nothing.
void SetIps(ARP_DFS_CB *dfs, ARP_DFS_PEER_VIF *vif, WireReader rest, ARP_COMP_CB *ctx)
{
    const ARP_DFS_PEER_VIF_KEY &key = vif->key;
    FreeIps(vif);
    if (rest.Length() == 0) {
        SyncDebug(dfs, ctx, "ARP recevice dfs sync peer if ip, del all ip, ifId=%u, ifType=%u", key.ifId, key.ifType);
    }
    for (size_t at = 0; at + IP_LENGTH <= rest.Length(); at += IP_LENGTH) {
        const ARP_DFS_PEER_VIF_IP_KEY ip = {rest.U32(at), rest.U8(at + 4), rest.U8(at + 5)};
        SyncDebug(dfs, ctx, "ARP recevice dfs sync peer if ip, ifId=%u, ifType=%u, ip=%s, ipType=%u, mask=%u", key.ifId,
                  key.ifType, ARP_IpText(ip.ipAddr).text, ip.ipType, ip.maskLength);
        const auto *record =
            ARP_RBT_FindOrNew<ARP_DFS_PEER_VIF_IP_TREE, &ARP_DFS_PEER_VIF_IP::key>(vif->ips, ip, ARP_MEM_DFS, ctx);
        if (!record) {
            ARP_MNT_BB_AddText(dfs->DfsPid, ctx,
                               "ARP recevice dfs sync data, create vIfIp error, ifId=%u, ifType=%u, ip=%s", key.ifId,
                               key.ifType, ARP_IpText(ip.ipAddr).text);
            return;
        }
    }
}

void SetMac(ARP_DFS_CB *dfs, ARP_DFS_PEER_VIF *vif, WireReader rest, ARP_COMP_CB *ctx)
{
    const ARP_DFS_PEER_VIF_KEY &key = vif->key;
    vif->macAge = 0;
    vif->mac = rest.Length() == 0 ? ARP_MAC{} : rest.Mac(0);
    if (rest.Length() == 0) {
        SyncDebug(dfs, ctx, "ARP recevice dfs sync peer if mac, del mac, ifId=%u, ifType=%u", key.ifId, key.ifType);
    } else {
        SyncDebug(dfs, ctx, "ARP recevice dfs sync data, vr=%u, ifId=%u, ifType=%u, mac=" ARP_MAC_FORMAT, key.vrId,
                  key.ifId, key.ifType, ARP_MAC_BYTES(vif->mac));
    }
}

void SetStatus(ARP_DFS_CB *dfs, ARP_DFS_PEER_VIF *vif, WireReader rest, ARP_COMP_CB *ctx)
{
    const ARP_DFS_PEER_VIF_KEY &key = vif->key;
    vif->statAge = 0;
    vif->status = rest.Length() == 0 ? 0 : rest.U16(0);
    if (rest.Length() == 0) {
        SyncDebug(dfs, ctx, "ARP recevice dfs sync peer if status, del ifId=%u, ifType=%u", key.ifId, key.ifType);
    } else {
        SyncDebug(dfs, ctx, "ARP recevice dfs sync data, vr=%u, ifId=%u, ifType=%u, IfState=%u", key.vrId, key.ifId,
                  key.ifType, vif->status);
    }
}

struct PartProc {
    ARP_DFS_PEER_PART part;
    uint16_t syncType;  // the component's number for it
    size_t shortest;    // behind the key, unless there is nothing: then the part is gone
    const char *name;
    void (*proc)(ARP_DFS_CB *dfs, ARP_DFS_PEER_VIF *vif, WireReader rest, ARP_COMP_CB *ctx);
};

constexpr PartProc PARTS[] = {
    {ARP_DFS_PART_IP, 1, 0, "ip", SetIps},
    {ARP_DFS_PART_MAC, 3, 8, "mac", SetMac},
    {ARP_DFS_PART_STATUS, 4, 2, "status", SetStatus},
};

/// An error, for those who debug the VR and in the black box.
template <class... Arguments>
void Complain(const ARP_DFS_CB *dfs, ARP_COMP_CB *ctx, const ARP_Text<128> &text)
{
    ARP_Debug_Error(0, 0, dfs->VrIndex, text.text, ctx);
    ARP_MNT_BB_AddText(dfs->DfsPid, ctx, "%s", text.text);
}

void Apply(const PartProc &part, ARP_DFS_CB *dfs, WireReader value, ARP_COMP_CB *ctx)
{
    const size_t length = value.Length();
    const bool isGone = length == ARP_DFS_PEER_KEY_LENGTH;
    if (!isGone && length < ARP_DFS_PEER_KEY_LENGTH + part.shortest) {
        Complain(dfs, ctx,
                 ARP_Text<128>("ARP recevice peer if %s, wrong len, tlvLen=%zu, dfspid=0x%x", part.name, length,
                               dfs->DfsPid));
        return;
    }
    const ARP_DFS_PEER_VIF_KEY key = ARP_DFS_GetPeerVifKeyByIfKey(value);
    ARP_DFS_PEER_VIF *vif =
        isGone ? ARP_DFS_PEER_VIF_TREE::Find(dfs->pair.peerVifs, key) : ARP_DFS_PeerVifSearchOrCreate(dfs, key, ctx);
    if (!vif) {
        return;
    }
    vif->ifAge = 0;
    part.proc(dfs, vif, value.From(ARP_DFS_PEER_KEY_LENGTH), ctx);
    ARP_DFS_SYNCDATA_HA_RealBackup(key, part.part, ctx);
    DeleteWhenEmpty(dfs, vif, ctx);
}

/// The M-LAG peer's interface in the VLAN or bridge domain of one of ours, or null.
const ARP_DFS_PEER_VIF *ARP_DFS_GetPeerVifByLocalIfnet(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx)
{
    const ARP_DFS_CB *dfs =
        ARP_DFS_CheckDfsSupportIfType(ifnet) ? ARP_DFS_GetDfsCbByVrId(ifnet->VrIndex, ctx) : nullptr;
    if (!dfs || dfs->pair.peerVifs.count == 0) {
        return nullptr;
    }
    const uint8_t type = ifnet->IfPhyType == ARP_IF_VLANIF ? ARP_DFS_PEER_VLANIF : ARP_DFS_PEER_VBDIF;
    return ARP_DFS_PEER_VIF_TREE::Find(dfs->pair.peerVifs, {ifnet->VrIndex, type, ifnet->IfVlanID});
}

bool HasIp(const ARP_DFS_PEER_VIF &vif, uint32_t ipAddr)
{
    const ARP_DFS_PEER_VIF_IP *ip = ARP_DFS_PEER_VIF_IP_TREE::AtOrAfter(vif.ips, {ipAddr, 0, 0});
    return ip && ip->key.ipAddr == ipAddr;
}

#define PeerDebug(ifnet, ipAddr, ctx, ...) ARP_Debug_ProcessText(ifnet, ipAddr, "DFS_PeerInfo", ctx, __VA_ARGS__)

}  // namespace

void ARP_DFS_ProcSyncData(ARP_DFS_CB *dfs, const ARP_DFS_RECORD &record, ARP_COMP_CB *ctx)
{
    const size_t length = record.value.Length();
    if (record.type != SYNC_DATA) {
        Complain(dfs, ctx,
                 ARP_Text<128>("ARP recevice dfs sync data, tlvType=%u, dfspid=0x%x", record.type, dfs->DfsPid));
        return;
    }
    SyncDebug(dfs, ctx, "ARP recevice dfs sync data, tlvType=%u, tlvLen=%zu, dfspid=0x%x", record.type, length,
              dfs->DfsPid);
    if (length < 4) {
        Complain(dfs, ctx,
                 ARP_Text<128>("ARP recevice dfs sync data, error len=%zu, dfspid=0x%x", length, dfs->DfsPid));
        return;
    }
    for (WireItems items(record.value); items.Next();) {
        for (const PartProc &part : PARTS) {
            if (part.syncType == items.type) {
                Apply(part, dfs, items.value, ctx);
            }
        }
    }
}

void ARP_DFS_PeerVifDelete(ARP_DFS_CB *dfs, ARP_DFS_PEER_VIF *vif, ARP_COMP_CB *ctx)
{
    FreeIps(vif);
    ARP_DFS_PEER_VIF_TREE::Remove(dfs->pair.peerVifs, *vif);
    ARP_DFS_SYNCDATA_HA_RealBackup(vif->key, ARP_DFS_PART_ALL, ctx);
    ARP_Free(vif);
}

void ARP_DFS_ProcPeerVifPart(ARP_DFS_CB *dfs, ARP_DFS_PEER_PART part, WireReader value, ARP_COMP_CB *ctx)
{
    for (const PartProc &row : PARTS) {
        if (row.part == part) {
            Apply(row, dfs, value, ctx);
        }
    }
}

ARP_DFS_PEER_VIF_KEY ARP_DFS_GetPeerVifKeyByIfKey(WireReader value)
{
    return {value.U32(0), value.U8(4), value.U32(8)};
}

void ARP_DFS_SetPeerInfoAgeFlag(ARP_DFS_CB *dfs)
{
    for (ARP_DFS_PEER_VIF &vif : Vifs(dfs->pair.peerVifs)) {
        vif.macAge = vif.ifAge = vif.statAge = 1;
        for (ARP_DFS_PEER_VIF_IP &ip : Ips(vif.ips)) {
            ip.ageFlag = 1;
        }
    }
}

void ARP_DFS_AgePeerInfoByFlag(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    for (ARP_DFS_PEER_VIF *vif = ARP_DFS_PEER_VIF_TREE::First(dfs->pair.peerVifs), *next; vif; vif = next) {
        next = ARP_DFS_PEER_VIF_TREE::Next(dfs->pair.peerVifs, *vif);
        if (vif->ifAge) {
            ARP_DFS_PeerVifDelete(dfs, vif, ctx);
            continue;
        }
        uint16_t aged = 0;
        if (vif->macAge) {
            vif->mac = {};
            aged |= ARP_DFS_PART_MAC;
        }
        if (vif->statAge) {
            vif->status = 0;
            aged |= ARP_DFS_PART_STATUS;
        }
        for (ARP_DFS_PEER_VIF_IP *ip = ARP_DFS_PEER_VIF_IP_TREE::First(vif->ips), *nextIp; ip; ip = nextIp) {
            nextIp = ARP_DFS_PEER_VIF_IP_TREE::Next(vif->ips, *ip);
            if (ip->ageFlag) {
                ARP_DFS_PEER_VIF_IP_TREE::Remove(vif->ips, *ip);
                ARP_Free(ip);
                aged |= ARP_DFS_PART_IP;
            }
        }
        if (aged) {
            ARP_DFS_SYNCDATA_HA_RealBackup(vif->key, aged, ctx);
            DeleteWhenEmpty(dfs, vif, ctx);
        }
    }
}

void ARP_DFS_PeerInfoDeInit(ARP_DFS_CB *dfs, ARP_COMP_CB *ctx)
{
    while (ARP_DFS_PEER_VIF *vif = ARP_DFS_PEER_VIF_TREE::First(dfs->pair.peerVifs)) {
        ARP_DFS_PeerVifDelete(dfs, vif, ctx);
    }
}

bool ARP_DFS_CheckIsPeerVifMac(const ARP_IFNET *ifnet, const ARP_MAC &mac, ARP_COMP_CB *ctx)
{
    const ARP_DFS_PEER_VIF *vif = ARP_DFS_GetPeerVifByLocalIfnet(ifnet, ctx);
    if (!vif) {
        return false;
    }
    PeerDebug(ifnet, 0, ctx, "ARP recevice packet check peer MAC, ifIndex=%u, MAC=" ARP_MAC_FORMAT, ifnet->IfIndex,
              ARP_MAC_BYTES(mac));
    if (mac.IsZero() || mac != vif->mac) {
        PeerDebug(ifnet, 0, ctx, "Dst-MAC doesn't match the peer MAC, ifIndex=%u", ifnet->IfIndex);
        return false;
    }
    return true;
}

uint32_t ARP_DFS_GetPeerVifMac(const ARP_IFNET *ifnet, ARP_MAC *mac, ARP_COMP_CB *ctx)
{
    const ARP_DFS_PEER_VIF *vif = ARP_DFS_GetPeerVifByLocalIfnet(ifnet, ctx);
    if (!vif || vif->mac.IsZero()) {
        return ARP_RESULT_FAIL;
    }
    *mac = vif->mac;
    PeerDebug(ifnet, 0, ctx, "ARP get peer MAC ifIndex=%u, MAC=" ARP_MAC_FORMAT, ifnet->IfIndex, ARP_MAC_BYTES(*mac));
    return ARP_RESULT_OK;
}

bool ARP_DFS_CheckIsPeerVifIpAndMac(const ARP_IFNET *ifnet, uint32_t operation, uint32_t ipAddr, const ARP_MAC &mac,
                                    ARP_COMP_CB *ctx)
{
    const ARP_DFS_PEER_VIF *vif = ARP_DFS_GetPeerVifByLocalIfnet(ifnet, ctx);
    if (!vif) {
        return false;
    }
    PeerDebug(ifnet, ipAddr, ctx, "ARP recevice packet check peer IP and MAC, ifIndex=%u, MAC=" ARP_MAC_FORMAT,
              ifnet->IfIndex, ARP_MAC_BYTES(mac));
    const bool isReply = operation == ARP_OP_REPLY;
    if (mac.IsZero() ? isReply : mac != vif->mac) {
        PeerDebug(ifnet, ipAddr, ctx, "Recevice %s packet, dst-MAC doesn't match the peer MAC, ifIndex=%u",
                  isReply ? "reply" : "request", ifnet->IfIndex);
        return false;
    }
    if (!HasIp(*vif, ipAddr)) {
        PeerDebug(ifnet, ipAddr, ctx, "Dst-IP doesn't match the peer IP, ifIndex=%u", ifnet->IfIndex);
        return false;
    }
    PeerDebug(ifnet, ipAddr, ctx, "Peer interface status is %u, ifId=%u, ifType=%u", vif->status, vif->key.ifId,
              vif->key.ifType);
    return vif->status == 1;
}

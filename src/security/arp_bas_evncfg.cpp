#include "security/arp_bas_evncfg.h"

#include <iterator>

#include "frame/arp_bas_partner.h"
#include "interface/arp_bas_vlan.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "security/arp_bas_evn.h"
#include "security/arp_bas_snp.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t DEFAULT_EXPIRE_TIME = 240;  // seconds
constexpr size_t CACHE_RECORD = 132;

struct CacheSettings {
    uint8_t disabled;
    uint32_t expireTime;
    uint8_t vrrpFilter;
};

void Apply(ARP_VR_NODE *vr, const CacheSettings &settings, ARP_COMP_CB *ctx)
{
    vr->EvnCacheDis = settings.disabled;
    vr->EvnExpireTime = settings.expireTime;
    vr->EvnCacheVrrpFilterEn = settings.vrrpFilter;
    ARP_EVN_FollowCacheSettings(vr->vrId, ctx);
}

/// Where the next page of hosts goes on: behind this address of this VLAN.
struct HostPlace {
    uint32_t vlanId;
    uint32_t ipAddr;
};

std::array<uint8_t, CACHE_RECORD> PackHost(const ARP_VLAN_NODE &vlan, const ARP_SNP_HOST &host)
{
    ARP_QRY_Record<CACHE_RECORD> record;
    record.At(8).U16(vlan.VlanID).Mac(host.mac).U32(host.ipAddr).U32(ARP_SNP_GetMinutesLeft(host));
    record.At(28).U32(host.portIfIndex);
    record.At(128).U8(host.tunnelKind).U8(host.tunnelFlag);
    return record.bytes;
}

/// False when the page is full.
bool ShowHosts(const ARP_VLAN_NODE &vlan, ARP_QRY_Page<HostPlace> &page)
{
    if (!ARP_SNP_IsFor(&vlan, ARP_SNP_EVN) || vlan.VlanID < page.from.vlanId) {
        return true;
    }
    uint32_t last = vlan.VlanID == page.from.vlanId ? page.from.ipAddr : 0;
    while (const ARP_SNP_HOST *host = ARP_SNP_HOST_TREE::After(vlan.snooping->hosts, last)) {
        if (!page.Show(PackHost(vlan, *host), {vlan.VlanID, last}, {vlan.VlanID, host->ipAddr})) {
            return false;
        }
        last = host->ipAddr;
    }
    return true;
}

ARP_VLAN_NODE *FindMember(uint32_t vrId, uint16_t vlanId, ARP_COMP_CB *ctx)
{
    const ARP_VLAN_KEY key{vlanId, vrId};
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    return vlan && (vlan->VlanAttr & ARP_VLAN_EVN) ? vlan : nullptr;
}

// ---- records of settings, read once

struct VlanList : HostReader {
    static constexpr size_t BITMAP = 512;

    explicit VlanList(const uint8_t *record) : HostReader(record, 12 + BITMAP) {}

    uint32_t vrId = U32(0), evnId = U32(4);
    const uint8_t *vlans = Bytes(12, BITMAP);
};

struct Hosts : HostReader {
    explicit Hosts(const uint8_t *record) : HostReader(record, 16) {}

    uint32_t vrId = U32(0), disabled = U32(4), expireTime = U32(8), vrrpFilter = U32(12);
};

}  // namespace

uint32_t ARP_EVN_CFG_Create_VlanList(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    const VlanList told(record);
    ARP_EVN_NODE *evn = ARP_EVN_SearchOrCreate(told.evnId, told.vrId, ctx);
    if (!evn) {
        return ARP_RESULT_FAIL;
    }
    ARP_EVN_SetVlanList(evn, told.vlans, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_EVN_CFG_Delete_VlanList(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const VlanList told(record);
    ARP_EVN_NODE *evn = ARP_Partner_IsMainboard(ctx) ? ARP_EVNTBL_Find(told.evnId, told.vrId, ctx) : nullptr;
    if (evn) {
        ARP_EVN_Delete(evn, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_EVN_CFG_Create_CacheInfo(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!ARP_Partner_IsMainboard(ctx)) {
        return ARP_RESULT_OK;
    }
    const Hosts told(record);
    ARP_VR_NODE *vr = ARP_VR_SearchOrCreateVrNode(told.vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    Apply(vr, {static_cast<uint8_t>(told.disabled), told.expireTime, static_cast<uint8_t>(told.vrrpFilter)}, ctx);
    return ARP_RESULT_OK;
}

uint32_t ARP_EVN_CFG_Delete_CacheInfo(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_VR_NODE *vr = ARP_Partner_IsMainboard(ctx) ? ARP_VR_GetVrNode(Hosts(record).vrId, ctx) : nullptr;
    if (vr) {
        Apply(vr, {.disabled = 1, .expireTime = DEFAULT_EXPIRE_TIME, .vrrpFilter = 0}, ctx);
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_EVN_CFG_ProcGetCacheInfo(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    constexpr uint16_t COUNT = 1, HOSTS = 2;
    uint32_t vrId = 0, evnId = 0;
    uint16_t vlanId = 0, kind = 0;
    const ARP_QRY_CONDITION conditions[] = {
        {1, &vrId, sizeof vrId}, {2, &evnId, sizeof evnId}, {3, &vlanId, sizeof vlanId}, {13, &kind, sizeof kind}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_VLAN_NODE *vlan = FindMember(vrId, vlanId, ctx);
    const ARP_EVN_NODE *evn = vlanId == 0 ? ARP_EVNTBL_Find(evnId, vrId, ctx) : nullptr;
    if (kind == COUNT) {
        ARP_QRY_Record<CACHE_RECORD> record;
        record.At(24).U32(vlan ? ARP_EVN_GetCacheNumByVlan(vlan) : evn ? ARP_EVN_GetCacheNumByEvn(evn) : 0);
        return CMF_AddRec(query->answer, record.bytes.data(), record.bytes.size(), ARP_QUERY_SNOOPED_HOSTS);
    }
    if (kind != HOSTS) {
        return ARP_RESULT_OK;
    }
    ARP_QRY_Page<HostPlace> page(query, ARP_QUERY_SNOOPED_HOSTS);
    if (vlan) {
        ShowHosts(*vlan, page);
    } else if (evn) {
        for (const ARP_VLAN_NODE &member : ARP_LIST_Each<&ARP_VLAN_NODE::evnLink>(evn->vlans)) {
            if (!ShowHosts(member, page)) {
                break;
            }
        }
    }
    return ARP_RESULT_OK;
}

uint32_t ARP_EVN_CFG_ResetEvnUser(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    HostReader fields(record, 10);
    const uint32_t vrId = fields.U32(0);
    const uint16_t vlanId = fields.U16(8);
    if (ARP_VLAN_NODE *vlan = FindMember(vrId, vlanId, ctx)) {
        ARP_EVN_ResetCacheByVlan(vlan, ctx);
    }
    ARP_EVN_NODE *evn = vlanId == 0 ? ARP_EVNTBL_Find(fields.U32(4), vrId, ctx) : nullptr;
    if (evn) {
        ARP_EVN_ResetCacheByEvn(evn, ctx);
    }
    return ARP_RESULT_OK;
}

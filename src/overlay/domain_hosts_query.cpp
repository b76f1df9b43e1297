#include "overlay/domain_hosts_query.h"

#include <algorithm>

#include "frame/arp_bas_timer.h"
#include "frame/arp_common.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "management/query_page.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3.h"
#include "overlay/arp_bas_nvo3_data.h"
#include "protocol/arp_cor_proxy.h"
#include "table/arp_bas_policy.h"
#include "table/arp_bas_table.h"
#include "table/arp_bas_vr.h"

namespace {

constexpr uint32_t PAGE_FULL = 0xA0016, WALK_ENDED = 0xA0017;
constexpr uint32_t TOTAL_ONLY = 0xFFFFFFFF;  // count mode
constexpr uint32_t NEVER = 0xFFFFFFFF;       // seconds left

enum View : uint32_t { VIEW_HOSTS = 1, VIEW_SNOOPED = 2, VIEW_REDIRECTS = 3 };

/// What the view of hosts consists of, in this order.
enum Stage : uint8_t { STAGE_ENTRIES = 'A', STAGE_VRRP = 'V', STAGE_HOSTS = 'S' };

/// Where the next page goes on: behind this address.
struct Place {
    uint32_t ipAddr;
    uint32_t bdId;
    uint8_t spare;
    uint8_t stage;
    uint8_t rest[2];
};
static_assert(sizeof(Place) == 12);

struct User {
    uint32_t bdId = 0;
    uint32_t ipAddr = 0;
    ARP_MAC mac{};
    uint32_t vtepIpv4 = 0;
    uint32_t ifIndex = 0;
    char kind = 'D';
    uint32_t secondsLeft = 0;
    const uint8_t *vtepIpv6 = nullptr;
};

using Record = ARP_QRY_Record<179>;

Record Pack(const User &user)
{
    Record record;
    record.At(8).U32(user.bdId).U32(user.ipAddr).Mac(user.mac);
    record.At(26).U32(user.vtepIpv4).U32(user.ifIndex);
    record.At(38).U8(static_cast<uint8_t>(user.kind));
    record.At(88).U32(user.secondsLeft);
    if (user.vtepIpv6) {
        record.At(162).Bytes(user.vtepIpv6, ARP_VTEP_IPV6).U8(1);
    }
    return record;
}

class Page : public ARP_QRY_Page<Place> {
public:
    explicit Page(CMF_QUERY *query) : ARP_QRY_Page(query, ARP_QUERY_DOMAIN_HOSTS, ANY_NUMBER), last_(from) {}

    /// Shows a user; false when the page is full.
    bool Show(const User &user)
    {
        if (!ARP_QRY_Page::Show(Pack(user).bytes, last_, last_)) {
            return false;
        }
        last_.ipAddr = user.ipAddr;
        return true;
    }

    void ShowTotal(uint32_t total)
    {
        Record record;
        record.At(158).U32(total);
        ARP_QRY_Page::Show(record.bytes, last_, last_);
    }

    /// A part of the view begins: the address behind which to go on in it.
    uint32_t Begin(uint8_t stage, uint32_t bdId, bool isResumed)
    {
        last_ = {.ipAddr = isResumed ? from.ipAddr : 0, .bdId = bdId, .stage = stage};
        return last_.ipAddr;
    }

private:
    static constexpr uint32_t ANY_NUMBER = 0xFFFFFFFF;  // of users, as many as the answer takes
    Place last_;
};

uint32_t ARP_BD_GetAgeLeftSecond(uint32_t expireTime, uint32_t now)
{
    return expireTime == 0 ? NEVER : expireTime > now ? expireTime - now : 0;
}

bool IsShownHost(const ARP_BSUPP_NODE &host)
{
    return host.ArpType == ARP_HOST_DYNAMIC || host.ArpType == ARP_HOST_REDIRECT;
}

// ---- the gateway's own entries and addresses

/// A suppressing bridge domain shows them only when the host-route service learns of them.
bool ARP_BD_CheckDispLocBdSupp(const ARP_BD_NODE *bd, const ARP_IFNET *gateway)
{
    return !(bd->BdAttr & ARP_BD_ANY_SUPPRESS) || (gateway->CollectHostFlag && bd->VniId != 0);
}

bool ARP_BD_CheckDispArpTbl(const ARP_TBL_ENTRY &entry, const ARP_IFNET *gateway)
{
    constexpr uint8_t HIDDEN = 0x1;
    if (ARP_ENTRY_IsIncomplete(&entry) || (entry.TblControlFlag & HIDDEN)) {
        return false;
    }
    switch (entry.key.ArpType) {
    case ARP_TBL_TYPE_STATIC:
    case ARP_TBL_TYPE_DYNAMIC:
        return true;
    case ARP_TBL_TYPE_IF:
        return gateway->DistriEnable != 1 &&
               (gateway->IfPhyType != ARP_IF_VBDIF || (gateway->IfStatus & ARP_IF_PROTOCOL_UP));
    default:
        return false;
    }
}

bool ARP_BD_CheckDispVrrp(const ARP_IF_POLICY &policy, const ARP_IFNET *gateway, ARP_COMP_CB *ctx)
{
    if (policy.policyType != ARP_POLICY_TYPE_VRRP || !ARP_PROXY_PUB_IsLbrgMasterVrrp(gateway, policy.vrrpId, ctx)) {
        return false;
    }
    const ARP_TBL_KEY key = {policy.ipAddr, gateway->VrIndex, gateway->VrfIndex, ARP_TBL_TYPE_IF, 0};
    return !ARP_TABLE_LookupTableByIf(&key, gateway, ctx);
}

bool HasVrrp(const ARP_IFNET *gateway)
{
    return (gateway->IfStatus & ARP_IF_PROTOCOL_UP) && gateway->DistriEnable != 1;
}

User ShowEntry(const ARP_TBL_ENTRY &entry, const ARP_IFNET *gateway, ARP_COMP_CB *ctx)
{
    User user{.ipAddr = entry.key.IpAddr, .mac = entry.MacAddr, .ifIndex = entry.IfIndex};
    if (entry.key.ArpType == ARP_TBL_TYPE_IF) {
        ARP_MAC virtualMac{};
        ARP_POLICY_GetVMacByVIP(gateway, entry.key.IpAddr, &virtualMac, ctx);
        user.mac = virtualMac.IsZero() ? entry.MacAddr : virtualMac;
    }
    if (ARP_ENTRY_HasTunnel(&entry)) {
        if (entry.Encaptype == ARP_TBL_ENCAP_IPV6) {
            user.vtepIpv6 = entry.tunnel->TunnellDstIpv6;
        } else {
            user.vtepIpv4 = entry.tunnel->TunnellDstIp;
        }
    }
    if (ARP_Common_IsDC(ctx)) {
        user.ifIndex = entry.WorkIfIndex ? entry.WorkIfIndex : entry.IfIndex;
        user.secondsLeft = NEVER;
    }
    return user;
}

bool ARP_BD_GetBdSuppLocFromArpTbl(Page &page, const ARP_IFNET *gateway, ARP_COMP_CB *ctx)
{
    const uint32_t after = page.Begin(STAGE_ENTRIES, 0, true);
    for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(gateway->entries)) {
        if (entry.key.IpAddr > after && ARP_BD_CheckDispArpTbl(entry, gateway) &&
            !page.Show(ShowEntry(entry, gateway, ctx))) {
            return false;
        }
    }
    return true;
}

bool ARP_BD_GetBdSuppLocFromVrrp(Page &page, const ARP_IFNET *gateway, ARP_COMP_CB *ctx)
{
    const uint32_t after = page.Begin(STAGE_VRRP, 0, page.from.stage == STAGE_VRRP);
    for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(gateway->policies)) {
        if (policy.ipAddr > after && ARP_BD_CheckDispVrrp(policy, gateway, ctx) &&
            !page.Show({.ipAddr = policy.ipAddr,
                        .mac = policy.mac,
                        .ifIndex = gateway->IfIndex,
                        .secondsLeft = ARP_Common_IsDC(ctx) ? NEVER : 0})) {
            return false;
        }
    }
    return true;
}

// ---- hosts

User ShowHost(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE &host, uint32_t now, ARP_COMP_CB *ctx)
{
    User user{
        .ipAddr = host.uiHostIp, .mac = host.MacAddr, .secondsLeft = ARP_BD_GetAgeLeftSecond(host.uiExpireTime, now)};
    if (ARP_NVO3_BSUPP_IsL2Local(host)) {
        user.ifIndex = host.uiOutIfIndex;
    } else if (bd->VniId != 0 || !ARP_NVO3_IsForEVPNProxy(bd, ctx)) {
        user.vtepIpv4 = host.uiVtepIpLen == ARP_VTEP_IPV6 ? 0 : host.uiVtepIp;
        user.vtepIpv6 = host.uiVtepIpLen == ARP_VTEP_IPV6 ? host.vtepIpv6 : nullptr;
    }
    return user;
}

uint32_t ARP_BD_GetBdSuppInfo(Page &page, const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    const uint8_t stage = page.from.stage;
    const ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (gateway && stage != STAGE_VRRP && stage != STAGE_HOSTS && ARP_BD_CheckDispLocBdSupp(bd, gateway) &&
        !ARP_BD_GetBdSuppLocFromArpTbl(page, gateway, ctx)) {
        return PAGE_FULL;
    }
    if (gateway && stage != STAGE_HOSTS && HasVrrp(gateway) && !ARP_BD_GetBdSuppLocFromVrrp(page, gateway, ctx)) {
        return PAGE_FULL;
    }
    const uint32_t after = page.Begin(STAGE_HOSTS, 0, stage == STAGE_HOSTS), now = ARP_TIMER_PUB_GetCurSecond();
    const auto *host = ARP_BSUPP_BD_TREE::After(bd->stBSuppTree, after);
    for (; host; host = ARP_BSUPP_BD_TREE::Next(bd->stBSuppTree, *host)) {
        if (IsShownHost(*host) && !page.Show(ShowHost(bd, *host, now, ctx))) {
            return PAGE_FULL;
        }
    }
    return WALK_ENDED;
}

uint32_t ARP_BD_Get_TotalBdUser(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx)
{
    const uint32_t hosts = bd->dynamicCount + bd->redirectCount;
    const ARP_IFNET *gateway = ARP_IFNET_GetIfByIfIndex(bd->ifIndex, ctx);
    if (!gateway || !(gateway->IfStatus & ARP_IF_PROTOCOL_UP) || !ARP_BD_CheckDispLocBdSupp(bd, gateway)) {
        return hosts;
    }
    uint32_t own = gateway->ArpDynNum;
    for (const ARP_TBL_ENTRY &entry : ARP_TBL_IF_EACH(gateway->entries)) {
        own += entry.key.ArpType != ARP_TBL_TYPE_DYNAMIC && ARP_BD_CheckDispArpTbl(entry, gateway);
    }
    if (HasVrrp(gateway)) {
        for (const ARP_IF_POLICY &policy : ARP_LIST_Each<&ARP_IF_POLICY::link>(gateway->policies)) {
            own += ARP_BD_CheckDispVrrp(policy, gateway, ctx);
        }
    }
    return std::min(hosts + own, ctx->table->maxDynamic);
}

// ---- the hosts of all bridge domains of a VR

char KindLetter(uint8_t arpType)
{
    return arpType == ARP_HOST_DYNAMIC ? 'R' : 'M';
}

/// A full page is no failure here.
uint32_t ARP_BD_GetAllRDInfo(Page &page, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    const uint32_t first = page.from.bdId;
    const ARP_BD_NODE *bd = ARP_BD_TREE::AtOrAfter(vr->bds, first);
    for (; bd; bd = ARP_BD_TREE::Next(vr->bds, *bd)) {
        const uint32_t after = page.Begin(0, bd->BdId, bd->BdId == first);
        const auto *host = ARP_BSUPP_BD_TREE::After(bd->stBSuppTree, after);
        for (; host; host = ARP_BSUPP_BD_TREE::Next(bd->stBSuppTree, *host)) {
            if (IsShownHost(*host) && !page.Show({.bdId = bd->BdId,
                                                  .ipAddr = host->uiHostIp,
                                                  .mac = host->MacAddr,
                                                  .kind = KindLetter(host->ArpType)})) {
                return 0;
            }
        }
    }
    return WALK_ENDED;
}

uint32_t ARP_BD_GetTotalRD(Page &page, uint32_t vrId, ARP_COMP_CB *ctx)
{
    const ARP_VR_NODE *vr = ARP_VR_GetVrNode(vrId, ctx);
    if (!vr) {
        return ARP_RESULT_FAIL;
    }
    uint32_t total = 0;
    for (const ARP_BD_NODE &bd : ARP_RBT_Each<&ARP_BD_NODE::node>(vr->bds)) {
        total += bd.dynamicCount + bd.redirectCount;
    }
    page.ShowTotal(total);
    return 0;
}

}  // namespace

uint32_t ARP_BD_CFG_ProcGetBdUser(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    uint32_t view = 0, vrId = 0, bdId = 0, mode = 0;
    const ARP_QRY_CONDITION conditions[] = {
        {1, &view, sizeof view}, {2, &vrId, sizeof vrId}, {3, &bdId, sizeof bdId}, {15, &mode, sizeof mode}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    Page page(query);
    if (view == VIEW_REDIRECTS) {
        return (mode == TOTAL_ONLY ? ARP_BD_GetTotalRD : ARP_BD_GetAllRDInfo)(page, vrId, ctx);
    }
    const ARP_BD_NODE *bd = ARP_BD_GetBD(vrId, bdId, ctx);
    if (!bd || !(bd->BdAttr & ARP_BD_ANY_OVERLAY)) {
        return 0;
    }
    if (view == VIEW_SNOOPED) {
        return mode == TOTAL_ONLY ? 0 : WALK_ENDED;  // users are snooped in VLANs only
    }
    if (view != VIEW_HOSTS) {
        return 0;
    }
    if (mode == TOTAL_ONLY) {
        page.ShowTotal(ARP_BD_Get_TotalBdUser(bd, ctx));
        return 0;
    }
    return ARP_BD_GetBdSuppInfo(page, bd, ctx);
}

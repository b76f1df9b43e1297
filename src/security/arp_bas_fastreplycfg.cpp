#include "security/arp_bas_fastreplycfg.h"

#include <optional>

#include "frame/arp_bas_partner.h"
#include "interface/arp_bas_ifnet.h"
#include "management/arp_bas_qry.h"
#include "management/query_classes.h"
#include "security/arp_bas_fastreply.h"
#include "security/vlan_hosts_query.h"

namespace {

// ---- records of settings, read once

struct FastReplyVlan : HostReader {
    explicit FastReplyVlan(const uint8_t *record) : HostReader(record, 24) {}

    ARP_VLAN_KEY vlan = {U16(4), U32(0)};
    uint32_t ignoresDynamic = U32(12), agingTime = U32(16), mostUsers = U32(20);
};

struct FastReplyPort : HostReader {
    explicit FastReplyPort(const uint8_t *record) : HostReader(record, 8) {}

    uint32_t vrId = U32(0), ifIndex = U32(4);
};

// ---- displays

using Record = ARP_QRY_Record<126>;

enum HOST_KIND : uint8_t { DHCP_USER = 1, SNOOPED = 2, CONFLICTING = 3 };

struct HostsPlace {
    uint32_t ipAddr, zero;
    uint8_t list;
    uint8_t zeros[3];

    static constexpr uint8_t USERS = 1, HOSTS = 0;
};

std::array<uint8_t, 126> UserRecord(const ARP_USER_DYN_L2_USR &user)
{
    Record record;
    record.At(4).U16(user.vlanId).Mac(user.outer.mac);
    record.At(40).U32(user.ipAddr);
    record.At(50).U8(DHCP_USER);
    record.At(122).U32(user.outer.portIfIndex);
    return record.bytes;
}

std::array<uint8_t, 126> HostRecord(const ARP_SNP_HOST &host)
{
    Record record;
    record.At(6).Mac(host.mac);
    record.At(40).U32(host.ipAddr);
    record.At(46).U32(ARP_SNP_GetMinutesLeft(host)).U8(host.conflict ? CONFLICTING : SNOOPED);
    record.At(122).U32(host.portIfIndex);
    return record.bytes;
}

std::array<uint8_t, 126> VlanRecord(const ARP_VLAN_NODE *vlan, ARP_COMP_CB *ctx)
{
    const ARP_FRPLY_VLAN_DATA &data = *vlan->fastReply;
    Record record;
    record.At(0).U32(vlan->VrId).U16(vlan->VlanID);
    record.At(28).U32(data.agingTime).U32(data.LearnDynUsrDis).U32(data.maxHosts);
    record.At(54).U32(ARP_SNP_GetHostCnt(vlan, ARP_SNP_FAST_REPLY) +
                      ARP_USER_GetVlanUsrCnt(vlan->VrId, vlan->VlanID, ctx));
    return record.bytes;
}

}  // namespace

uint32_t ARP_FRPLY_CFG_Create_FastReplyVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    const FastReplyVlan told(record);
    if (ARP_FRPLY_Enable(&told.vlan, ctx) != 0) {
        return ARP_RESULT_FAIL;
    }
    ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&told.vlan, ctx);
    ARP_FRPLY_SetAgingTime(vlan, static_cast<uint16_t>(told.agingTime));
    ARP_FRPLY_LearnDynUser_Enable(vlan, told.ignoresDynamic, ctx);
    ARP_FRPLY_SetMaxUser(vlan, told.mostUsers);
    return 0;
}

uint32_t ARP_FRPLY_CFG_Delete_FastReplyVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const ARP_VLAN_KEY key = FastReplyVlan(record).vlan;
    ARP_VLAN_NODE *vlan = ARP_Partner_IsMainboard(ctx) ? ARP_VLAN_GetVlan(&key, ctx) : nullptr;
    if (vlan) {
        ARP_FRPLY_Disable(vlan, ctx);
        ARP_VLAN_DelVlanByAttr(&key, ARP_VLAN_FAST_REPLY, ctx);
    }
    return 0;
}

uint32_t ARP_FRPLY_CFG_Create_Port(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    const FastReplyPort told(record);
    if (!ARP_Partner_IsMainboard(ctx)) {
        return 0;
    }
    ARP_IFNET *port = ARP_IFNET_NeedPort(told.ifIndex, told.vrId, ARP_PORT_FOR_FAST_REPLY, ctx);
    if (!port) {
        return ARP_RESULT_FAIL;
    }
    port->IfServType |= ARP_PORT_FAST_REPLY;
    return 0;
}

uint32_t ARP_FRPLY_CFG_Delete_Port(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    ARP_IFNET *port =
        ARP_Partner_IsMainboard(ctx) ? ARP_IFNET_GetIfByIfIndex(FastReplyPort(record).ifIndex, ctx) : nullptr;
    if (port) {
        port->IfServType &= static_cast<uint8_t>(~ARP_PORT_FAST_REPLY);
        ARP_IFNET_ReleasePort(port, ARP_PORT_FOR_FAST_REPLY, ctx);
    }
    return 0;
}

uint32_t ARP_FRPLY_CFG_ProcGetFastReplyVlan(ARP_COMP_CB *ctx, CMF_QUERY *query)
{
    enum : uint16_t { BASIC = 0, HOSTS = 1, CONFLICTS = 2 };
    ARP_VLAN_KEY key{};
    uint16_t kind = BASIC;
    uint32_t ipAddr = 0;
    const ARP_QRY_CONDITION conditions[] = {{1, &key.vrId, sizeof key.vrId},
                                            {2, &key.vlanId, sizeof key.vlanId},
                                            {9, &kind, sizeof kind},
                                            {8, &ipAddr, sizeof ipAddr}};
    ARP_SH_QRY_DecodeCondition(query->condition, std::size(conditions), conditions);
    const ARP_VLAN_NODE *vlan = ARP_VLAN_GetVlan(&key, ctx);
    if (!vlan || !vlan->fastReply) {
        return 0;
    }
    const auto showOne = [&](const std::array<uint8_t, 126> &record) {
        CMF_AddRec(query->answer, record.data(), record.size(), ARP_QUERY_FAST_REPLY_VLANS);
        return 0;
    };
    if (ipAddr != 0) {
        if (const ARP_USER_DYN_L2_USR *user = ARP_USER_FindDynL2Usr(key.vrId, key.vlanId, ipAddr, ctx)) {
            return showOne(UserRecord(*user));
        }
        const ARP_SNP_HOST *host = ARP_SNP_FindHostFor(vlan, ARP_SNP_FAST_REPLY, ipAddr);
        return host ? showOne(HostRecord(*host)) : 0;
    }
    if (kind == BASIC) {
        return showOne(VlanRecord(vlan, ctx));
    }
    using Shown = std::optional<std::array<uint8_t, 126>>;
    ARP_VLAN_ShowHosts<HostsPlace>(
        query, ARP_QUERY_FAST_REPLY_VLANS, vlan, ARP_SNP_FAST_REPLY,
        [&](const ARP_USER_DYN_L2_USR &user) { return kind == HOSTS ? Shown(UserRecord(user)) : Shown(); },
        [&](const ARP_SNP_HOST &host) {
            return kind == HOSTS || (kind == CONFLICTS && host.conflict) ? Shown(HostRecord(host)) : Shown();
        },
        ctx);
    return 0;
}

uint32_t ARP_FRPLY_CFG_ResetUser(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *)
{
    return ARP_VLAN_ResetHosts(record, ctx);
}

#pragma once

#include "interface/arp_bas_vlan.h"
#include "management/arp_qry_page.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"

/// How far the pages of such a display have come.
struct ARP_VLAN_HOSTS_PLACE {
    uint32_t ipAddr;  // of the last one shown; 0: none
    uint32_t zero;
    uint8_t isUser;  // it is a user; snooped hosts follow behind them
    uint8_t zeros[3];
};

/// Shows the users of a VLAN and then its snooped hosts, each by address. The two functions give the record of one, or
/// none (std::optional) to leave it out.
template <class UserRecord, class HostRecord>
void ARP_VLAN_ShowHosts(CMF_QUERY *query, uint32_t classId, const ARP_VLAN_NODE *vlan, UserRecord userRecord,
                        HostRecord hostRecord, ARP_COMP_CB *ctx)
{
    ARP_QRY_Page<ARP_VLAN_HOSTS_PLACE> page(query, classId);
    ARP_VLAN_HOSTS_PLACE last = page.from;
    const auto show = [&](const auto &record, uint32_t ipAddr, bool isUser) {
        const ARP_VLAN_HOSTS_PLACE next = {ipAddr, 0, isUser, {}};
        const bool goesOn = page.Show(record, last, next);
        last = next;
        return goesOn;
    };
    const bool beginsWithUsers = last.isUser || last.ipAddr == 0;
    const ARP_USER_VLAN_NODE *users = beginsWithUsers ? ARP_USER_FindVlan(vlan->VrId, vlan->VlanID, ctx) : nullptr;
    if (users) {
        for (const ARP_USER_DYN_L2_USR &user : ARP_RBT_Each<&ARP_USER_DYN_L2_USR::node>(users->users)) {
            if (user.ipAddr <= page.from.ipAddr) {
                continue;
            }
            if (const auto record = userRecord(user); record && !show(*record, user.ipAddr, true)) {
                return;
            }
        }
    }
    if (!vlan->snooping) {
        return;
    }
    const uint32_t shownUpTo = beginsWithUsers ? 0 : page.from.ipAddr;
    for (const ARP_SNP_HOST &host : ARP_RBT_Each<&ARP_SNP_HOST::node>(vlan->snooping->hosts)) {
        if (host.ipAddr <= shownUpTo) {
            continue;
        }
        if (const auto record = hostRecord(host); record && !show(*record, host.ipAddr, false)) {
            return;
        }
    }
}

/// Forgets snooped hosts of a VLAN, as management asks: those of a port, the one with an address, or all.
uint32_t ARP_VLAN_ResetHosts(const uint8_t *record, ARP_COMP_CB *ctx);

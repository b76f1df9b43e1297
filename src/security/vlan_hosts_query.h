#pragma once

// The display that fast reply and others share: the users of a VLAN, then its snooped hosts.

#include "interface/arp_bas_vlan.h"
#include "management/query_page.h"
#include "security/arp_bas_snp.h"
#include "security/arp_bas_user.h"

/// Shows the users of a VLAN and then the hosts that a service snoops there, each by address. The two functions give
/// the record of one, or none (std::optional) to leave it out. `Place` is how far the pages have come: `ipAddr` of the
/// last one shown, 0 for none, and `list`, which is Place::USERS or Place::HOSTS.
template <class Place, class UserRecord, class HostRecord>
void ARP_VLAN_ShowHosts(CMF_QUERY *query, uint32_t classId, const ARP_VLAN_NODE *vlan, ARP_SNP_SERVICE service,
                        UserRecord userRecord, HostRecord hostRecord, ARP_COMP_CB *ctx)
{
    ARP_QRY_Page<Place> page(query, classId);
    Place last = page.from;
    const auto show = [&](const auto &record, uint32_t ipAddr, uint8_t list) {
        Place next{};
        next.ipAddr = ipAddr;
        next.list = list;
        const bool goesOn = page.Show(record, last, next);
        last = next;
        return goesOn;
    };
    const bool beginsWithUsers = last.list == Place::USERS || last.ipAddr == 0;
    const ARP_USER_VLAN_NODE *users = beginsWithUsers ? ARP_USER_FindVlan(vlan->VrId, vlan->VlanID, ctx) : nullptr;
    if (users) {
        for (const ARP_USER_DYN_L2_USR &user : ARP_RBT_Each<&ARP_USER_DYN_L2_USR::node>(users->users)) {
            if (user.ipAddr <= page.from.ipAddr) {
                continue;
            }
            if (const auto record = userRecord(user); record && !show(*record, user.ipAddr, Place::USERS)) {
                return;
            }
        }
    }
    if (!ARP_SNP_IsFor(vlan, service)) {
        return;
    }
    const uint32_t shownUpTo = beginsWithUsers ? 0 : page.from.ipAddr;
    for (const ARP_SNP_HOST &host : ARP_RBT_Each<&ARP_SNP_HOST::node>(vlan->snooping->hosts)) {
        if (host.ipAddr <= shownUpTo) {
            continue;
        }
        if (const auto record = hostRecord(host); record && !show(*record, host.ipAddr, Place::HOSTS)) {
            return;
        }
    }
}

/// Forgets snooped hosts of a VLAN, as management asks: those of a port, the one with an address, or all.
uint32_t ARP_VLAN_ResetHosts(const uint8_t *record, ARP_COMP_CB *ctx);

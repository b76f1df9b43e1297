#pragma once

// The logs that the component writes on the platform, each with its arguments in their order; an address may come as a
// plain number. What packets cause is logged now and then only, so one log may stand for many. The health records, in
// the maintenance log, are another thing: diagnostics/health_records has those.

#include <cstdint>

enum ARP_LOG_ID : uint32_t {
    // ---- events

    /// A packet was dropped for its header. Interface, sender's address and MAC, outer and inner VLAN, VR.
    ARP_LOG_WRONG_PACKET = 0x08590014,
    /// Strict learning refused a host. Interface, address, MAC, VLAN, VR.
    ARP_LOG_STRICT_LEARNING = 0x08591034,
    /// A known host's new MAC or place was refused, or nobody confirmed it. Interface, address, new MAC, outer and
    /// inner VLAN, VR.
    ARP_LOG_CHANGE_REFUSED = 0x08590013,
    /// A host claims an address of the device. The arguments of ARP_ALARM_ADDRESS_CLAIMED.
    ARP_LOG_ADDRESS_CLAIMED = 0x08590003,
    /// Two claim one address, ours or not. Address; who had it: MAC, interface, outer and inner VLAN; the same of who
    /// claims it; kind as text, VR.
    ARP_LOG_ADDRESS_CONFLICT = 0x08591021,
    /// A gateway of MAC-forced forwarding has another MAC. Address, VLAN, old MAC, new MAC, VR.
    ARP_LOG_GATEWAY_MAC = 0x08590016,
    /// More packets or misses come than the rate allows. Interface, rate, packets, "ARP" or "ARP-MISS", sender, target,
    /// VRF, VR; in the first of the two logs the interface again.
    ARP_LOG_RATE = 0x0859000b,
    ARP_LOG_RATE_2 = 0x0859111c,
    /// The same of a VLAN's packets, and of its misses. Rate, VLAN, VR.
    ARP_LOG_VLAN_RATE = 0x08590017,
    ARP_LOG_VLAN_MISS_RATE = 0x08590018,
    /// The forwarding engines dropped many packets for DHCP snooping; always both logs. Interface, VLAN, layer-2 VPN,
    /// interface and VLAN again, packets, VR.
    ARP_LOG_SNOOPING_DROPS = 0x09b51005,
    ARP_LOG_SNOOPING_DROPS_2 = 0x09b51014,
    /// The same in a bridge domain. Domain, packets, VR.
    ARP_LOG_DOMAIN_DROPS = 0x09b5100a,
    ARP_LOG_DOMAIN_DROPS_2 = 0x09b5101e,

    // ---- diagnosis

    /// A partner sent something before its time. Type of the message, type of the partner (ARP_COMP_TYPE), its id, what
    /// was wrong as text, times.
    ARP_LOG_EARLY_MESSAGE = 0x08590000,
    /// The route manager doesn't grant its service. Type of the message, type of the partner, its id, times.
    ARP_LOG_NOT_GRANTED = 0x08590004,
    /// A forwarding engine lost a message. Type of its report, number of our next message, number that it reports, type
    /// of the partner, its id.
    ARP_LOG_LOST_MESSAGE = 0x08591002,
    /// A partner took no messages for five minutes or more. "ARP", our id, its name, its id, seconds.
    ARP_LOG_FLOW_CONTROL = 0x08591037,
    /// Link detection found a link up or down. Interface, "UP" or "DOWN".
    ARP_LOG_LINK = 0x08591047,
    /// Many changes wait for the remote backup. How many.
    ARP_LOG_BACKUP_WAITS = 0x0859104a,
    /// An entry with a virtual MAC changed. Address, MAC, interface, outer and inner VLAN, "Add", "Modify" or "Delete",
    /// reason as text.
    ARP_LOG_VIRTUAL_MAC = 0x0859104b,
    /// The host-route service no longer has a host that we knew from it. Id of the service, 0, domain, address, VR.
    ARP_LOG_REMOTE_HOST_GONE = 0x08591120,
    /// The M-LAG peer didn't acknowledge an entry in time. Interface, address, MAC, outer and inner VLAN, M-LAG, VLAN
    /// or domain, "UPDATE" or "DELETE", VR.
    ARP_LOG_NOT_ACKNOWLEDGED = 0x08591122,
    /// Requests wait for more than a second at a constant rate. How many, how many leave in 10 ms, VR.
    ARP_LOG_REQUESTS_WAIT = 0x08591131,
};

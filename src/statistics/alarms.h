#pragma once

// The alarms that the component raises on the platform, each with its arguments in their order. "Slot" is where the
// component runs, by number and by name. The notices to applications that subscribed to them are another thing:
// arp_bas_alarm has those.

#include <cstdint>

enum ARP_ALARM_ID : uint32_t {
    /// Entries of all kinds fill 80 % of the table; ends at 70 %. Slot (2), entries from which on it is raised or ends,
    /// learnt entries now, static ones.
    ARP_ALARM_TABLE_FULL = 0x0859200b,
    /// The whole table has no room for another learnt host; ends at 95 %. Slot (2), hosts that may be learnt, those
    /// there are, VR.
    ARP_ALARM_LEARNT_FULL = 0x0859202b,
    /// Bridge domains have as many hosts as could be learnt; ends at 95 %, or when no domain answers for its hosts. The
    /// same arguments.
    ARP_ALARM_DOMAIN_HOSTS_FULL = 0x0859202d,
    /// The hosts of a bridge domain's interface fill its limit to the percentage of ARP_SETTING_IF_LIMIT; ends 5 % of
    /// the limit below, or with a change of that setting. Interface, limit, learnt hosts, why it ends as text, VR.
    ARP_ALARM_INTERFACE_FULL = 0x0859201c,
    /// A host claims an address of the device; ends when it stopped. Interface, address, the host's MAC, outer and
    /// inner VLAN, VR.
    ARP_ALARM_ADDRESS_CLAIMED = 0x08592010,
    /// A host uses the MAC of an interface, or MAC and address; ends when it wasn't seen for some time. Interface, MAC,
    /// the host's address, only for the second the MAC and address that it spoke to, outer and inner VLAN, port, VR.
    ARP_ALARM_MAC_USED = 0x0859202c,
    ARP_ALARM_MAC_AND_ADDRESS_USED = 0x08590002,
    /// A static host was seen with another MAC; ends when they agree, with the host, or half an hour later. Address,
    /// VRF, configured MAC, seen MAC, VR.
    ARP_ALARM_STATIC_MAC_DIFFERS = 0x08592008,
    /// A next hop that must not be without an entry is; ends when it has one, or nobody wants it any more. Address,
    /// interface (twice).
    ARP_ALARM_NEXT_HOP_UNKNOWN = 0x0d092002,
    /// The remote backup of an interface keeps failing; ends when it works. Interface.
    ARP_ALARM_BACKUP_FAILS = 0x0859200d,
    /// A host of a bridge domain keeps moving, between ports or devices; ends after ten minutes, and comes again if the
    /// host still moves. Address, domain and MAC of the host, the same once more with its other MAC, VR, the two ports,
    /// the other device.
    ARP_ALARM_HOST_MOVES = 0x0859201f,
};

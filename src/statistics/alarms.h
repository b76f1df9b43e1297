#pragma once

// The alarms that the component raises on the platform. The notices to applications that subscribed to them are another
// thing: arp_bas_alarm has those.

#include <cstdint>

enum ARP_ALARM_ID : uint32_t {
    /// Entries of all kinds fill 80 % of the table; ends at 70 %.
    ARP_ALARM_TABLE_FULL = 0x0859200b,
    /// There is no room for another learnt host; ends at 95 %.
    ARP_ALARM_LEARNT_FULL = 0x0859202b,
    /// Bridge domains have as many hosts as could be learnt; ends at 95 %, or when no domain answers for its hosts.
    ARP_ALARM_DOMAIN_HOSTS_FULL = 0x0859202d,
    /// The interface of a bridge domain has nearly as many hosts as its limit lets it; ends when enough went, or with
    /// another limit.
    ARP_ALARM_INTERFACE_FULL = 0x0859201c,
    /// A host claims an address of the device; ends when it stopped.
    ARP_ALARM_ADDRESS_CLAIMED = 0x08592010,
    /// A host uses the MAC of an interface, or MAC and address; ends when it wasn't seen for some time.
    ARP_ALARM_MAC_USED = 0x0859202c,
    ARP_ALARM_MAC_AND_ADDRESS_USED = 0x08590002,
    /// A static host was seen with another MAC; ends when they agree, or half an hour later.
    ARP_ALARM_STATIC_MAC_DIFFERS = 0x08592008,
    /// A next hop that must not be without an entry is; ends when it has one, or nobody wants it any more.
    ARP_ALARM_NEXT_HOP_UNKNOWN = 0x0d092002,
    /// The remote backup of an interface keeps failing; ends when it works.
    ARP_ALARM_BACKUP_FAILS = 0x0859200d,
    /// A host of a bridge domain keeps moving, between ports or devices; ends when it stayed for ten minutes.
    ARP_ALARM_HOST_MOVES = 0x0859201f,
};

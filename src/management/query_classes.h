#pragma once

// The classes of queries that the component answers. arp_sch_cfg.cpp names the handler and the record's length of each;
// the handler writes the record. Fields are written as in setting_classes.h.

#include <cstdint>

enum ARP_QUERY : uint32_t {
    // ---- hosts

    /// The entries. Conditions, by number: 13 address, 14 its mask, 4 interface, 12 VR, 5 VRF, 7 type, 8 VLAN (u16),
    /// 9 inner VLAN (u16), 18 flow. Each record: [0] address, [4] MAC, [12] interface or port, [16] VRF, [20] minutes
    /// left, [24] type: 1 static, 2 learnt, 3 the second device's, 4 an own address, 7 and 8 the way to an overlay
    /// host;
    /// [28] VLAN (u16), [30] inner VLAN (u16), [40] VR, [52] 1 until the host has answered, [59] flow, [75] interface,
    /// [79] bridge domain, [116] seconds since it was learnt.
    ARP_QUERY_TABLE = 0x08592110,
    /// The entries as rows of the older management table, and of the newer one.
    ARP_QUERY_MEDIA_ROWS = 0x0859210e,
    ARP_QUERY_PHYSICAL_ROWS = 0x08592136,
    /// The hosts of bridge domains.
    ARP_QUERY_DOMAIN_HOSTS = 0x0d572123,
    /// The MAC of the local end of a layer-2 VPN.
    ARP_QUERY_LOCAL_CE = 0x08592121,
    /// Hosts that got an answer whatever they asked for.
    ARP_QUERY_ANYWAY_PROXY = 0x0859213c,

    // ---- counts and limits

    /// Packets of interfaces.
    ARP_QUERY_STATISTICS = 0x08592111,
    /// How many hosts interfaces may learn.
    ARP_QUERY_LIMITS = 0x08592112,
    /// How many entries there are, by kind.
    ARP_QUERY_ENTRY_COUNTS = 0x08592115,
    /// What was counted of all entries and packets.
    ARP_QUERY_COUNTERS = 0x08592118,
    /// What was counted on an interface.
    ARP_QUERY_IF_COUNTERS = 0x08592119,
    /// Packets of bridge domains.
    ARP_QUERY_DOMAIN_PACKETS = 0x0d572125,
    /// What the forwarding engines dropped for DHCP snooping.
    ARP_QUERY_ENGINE_DROPS = 0x08592127,

    // ---- what happened

    /// Packets that were wrong.
    ARP_QUERY_ERROR_PACKETS = 0x08592120,
    /// What was traced of a host.
    ARP_QUERY_TRACES = 0x08592122,
    /// Who sent too much.
    ARP_QUERY_SUPPRESSED = 0x08592125,
    /// Entries that moved between ports, and their number.
    ARP_QUERY_MOVES = 0x08592129,
    ARP_QUERY_MOVE_COUNT = 0x08592130,
    /// What the packet service did.
    ARP_QUERY_SERVICE_RECORDS = 0x08592131,
    /// Packets of dual-homed sites.
    ARP_QUERY_DUAL_PACKETS = 0x08592132,
    /// Packets that were dropped between two hosts.
    ARP_QUERY_DROPS = 0x08592135,
    /// Addresses that two hosts claimed.
    ARP_QUERY_IP_CONFLICTS = 0x08592137,
    /// MACs of hosts that claim an address of ours.
    ARP_QUERY_DUPLICATE_MACS = 0x08592138,
    /// Entries that came and went.
    ARP_QUERY_HISTORY = 0x08592139,

    // ---- VLANs

    /// Ports and VLANs with MAC-forced forwarding.
    ARP_QUERY_FORCED_PORTS = 0x0d572110,
    ARP_QUERY_FORCED_VLANS = 0x0d572111,
    /// VLANs whose hosts we answer for, and the hosts that are snooped.
    ARP_QUERY_FAST_REPLY_VLANS = 0x0d572121,
    ARP_QUERY_SNOOPED_HOSTS = 0x0d572122,

    // ---- for developers

    /// "display arp inner-data".
    ARP_QUERY_INNER_DATA = 0x08592124,
    /// Why an address isn't learnt.
    ARP_QUERY_LEARNING = 0x0d572126,
};

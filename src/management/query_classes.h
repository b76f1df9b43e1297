#pragma once

// The classes of queries that the component answers, by what, and what their records say.
//
// {13} is the condition on field 13: without it, or with 0, all are shown, but of VRs only VR 0. A query about one
// thing, such as a VLAN, needs its number. [8] is the field of a record that begins at byte 8. Both are written as in
// setting_classes.h. A time has seven bytes: the year (u16), month, day, hour, minute and second. arp_sch_cfg.cpp names
// the handler of each class.

#include <cstdint>

enum ARP_QUERY : uint32_t {
    // ---- hosts

    /// The entries. {13} address, {14} its mask, {4} interface, {12} VR (also 0xFFFFFFFF: any, as without it), {5} VRF,
    /// {7} type (without it all but static ones), {8} VLAN (u16), {9} inner VLAN (u16), {18} flow. [0] address,
    /// [4] MAC, [12] interface or port, [16] VRF, [20] minutes left, [24] type: 1 static, 2 learnt, 3 the second
    /// device's, 4 an own address, 7 and 8 the way to an overlay host; [28] VLAN (u16), [30] inner VLAN (u16), [40] VR,
    /// [52] 1 until the host has answered, [59] flow, [75] interface, [79] bridge domain, [116] seconds since it was
    /// learnt. With a type above 1 only VRF {5} is shown, without {5} VRF 0; 0xFFFFFFFF: all.
    ARP_QUERY_TABLE = 0x08592110,
    /// The entries as rows of the older management table: one, or those behind it. {1} interface, {3} address, {5} VR.
    /// [0] interface, [4] MAC, [10] address, [14] type as the table has it, [18] VR.
    ARP_QUERY_MEDIA_ROWS = 0x0859210e,
    /// And of the newer one. {1} interface, {2} address type, {3} address in the table's form, {8} VR. [0] interface,
    /// [12] address (its first byte first), [62] MAC, [68] ticks since it was heard, [72] type, [76] state, [80] VR.
    ARP_QUERY_PHYSICAL_ROWS = 0x08592136,
    /// The hosts of bridge domains. {1} 1: of one, 3: of all in the VR; {2} VR, {3} bridge domain, {15} 0xFFFFFFFF:
    /// only how many. [8] bridge domain, [12] address, [16] MAC, [26] tunnel end, [30] port, [88] seconds left,
    /// [158] how many, [162] tunnel end (16 bytes).
    ARP_QUERY_DOMAIN_HOSTS = 0x0d572123,
    /// The MAC of the local end of a layer-2 VPN. {1} interface. [0] interface, [4] address, [8] MAC, [14] minutes
    /// left, [18] VLAN (u16).
    ARP_QUERY_LOCAL_CE = 0x08592121,
    /// Hosts that got an answer whatever they asked for. {2} VR. [0] address, [4] VR, [8] VRF, [12] answers,
    /// [16] interface, [68] time of the last one.
    ARP_QUERY_ANYWAY_PROXY = 0x0859213c,

    // ---- counts and limits

    /// Packets. {28} 1: of {25} interface, or of each in {20} VR. [116] interface; received: [0] requests, [4] replies,
    /// [8] gratuitous ones, [16] misses; sent: [56] requests, [60] replies, [64] gratuitous ones; dropped misses: [36]
    /// over their rate, [192] for hosts that are configured on another interface, [40] others, with packets for
    /// another's tunnel or bridge domain; [72] 1: it has as many hosts as any interface may. Without {28} one record of
    /// the VR: [12] packets received, [68] sent; dropped: [44] over their rate, [52] wrong ones, [28] others; [20]
    /// hosts learnt, [24] refused by a limit; [16], [36], [40], [56], [60], [64] as of an interface.
    ARP_QUERY_STATISTICS = 0x08592111,
    /// How many hosts interfaces may learn. {1} interface, {7} VR, {2} VLAN (0xFFFF: any). [0] interface, [4] VLAN
    /// (u16), [6] limit, [10] hosts now, [70] percent from which an alarm is raised.
    ARP_QUERY_LIMITS = 0x08592112,
    /// How many entries there are. {7} interface, else {10} VR. [0] learnt, [4] static, [8] the second device's,
    /// [141] incomplete, [145] and [149] leading to overlay hosts.
    ARP_QUERY_ENTRY_COUNTS = 0x08592115,
    /// {1} 1: why entries were deleted, from [210] on. Else packets of {8} interface, of {6} VLAN in {7} VR, or all, in
    /// the order of ARP_PKT_STAT_IDX: from [94] on its first 15, from [154] on 14 from ARP_PKT_STAT_CHKHEAD.
    ARP_QUERY_COUNTERS = 0x08592118,
    /// What {1} interface received. [4] requests (u64), [12] replies (u64), [28] both (u64).
    ARP_QUERY_IF_COUNTERS = 0x08592119,
    /// Packets of {2} bridge domain in {1} VR. [0] VR, [4] bridge domain, [8] VNI, [12] hosts learnt, [16] static ones,
    /// from [20] on the counters of ARP_BD_PKT_STAT.
    ARP_QUERY_DOMAIN_PACKETS = 0x0d572125,
    /// What the forwarding engines dropped for DHCP snooping. {1} VR, {2} interface, {3} VLAN (u16), {5} bridge domain,
    /// {6} kind (ARP_FEI_KIND). [10] packets.
    ARP_QUERY_ENGINE_DROPS = 0x08592127,

    // ---- what happened

    /// Packets that were wrong. [0] interface, [52] time, [59] its bytes as text.
    ARP_QUERY_ERROR_PACKETS = 0x08592120,
    /// What was traced of hosts. {10} VR. [0] 1: gone, 2: moved; [4] address, [8] MAC, [14] VLAN (u16), [16] old port,
    /// [20] new port (0xFFFFFFFF: a tunnel), [28] time, [39] bridge domain.
    ARP_QUERY_TRACES = 0x08592122,
    /// Who sent too much. {1} 1: packets, 2: misses; {8} VR. [4] sender, [8] target, [12] interface, [16] time,
    /// [91] VR.
    ARP_QUERY_SUPPRESSED = 0x08592125,
    /// Entries that moved. {2} VR; {1} address in {3} VRF, else {16} flow or {10} interface that the host left last.
    /// [0] address, [4] VR, [8] VRF, [14] moves (u16). The last move: [16] old MAC, [22] new MAC, [40] old interface,
    /// [44] new interface, [56] time; the first one: [28], [34], [48], [52], [63].
    ARP_QUERY_MOVES = 0x08592129,
    /// How many. {1} 1. [4] entries (u16).
    ARP_QUERY_MOVE_COUNT = 0x08592130,
    /// What the packet service did. [0] "Send" or "Receive", [10] pid of the application, [14] sender, [18] target,
    /// [70] service, [78] result, [82] time, [113] interface.
    ARP_QUERY_SERVICE_RECORDS = 0x08592131,
    /// Packets of a dual-homed site. {1} interface. [80] "Request" or "Reply", [90] sender, [94] target, [98] sender's
    /// MAC, [104] target's MAC, [122] VLAN (u16), [124] inner VLAN (u16).
    ARP_QUERY_DUAL_PACKETS = 0x08592132,
    /// Packets that were dropped between two hosts. {13} VR, {1} 0xFFFFFFFF: only how many. [0] how many, [4] sender,
    /// [8] target, [12] sender's MAC, [18] target's MAC, [24] ARP_STAT_DROP_REASON, [28] interface, [32] time of the
    /// last one, [103] times.
    ARP_QUERY_DROPS = 0x08592135,
    /// Addresses that were claimed twice: ours, and those of hosts where [32] of ARP_SETTING_VR_SECURITY is on (on some
    /// products always). {3} address. [8] address, [12] time, [19] times (only of hosts: each claim to ours has its own
    /// record), [27] old interface, [31] new interface, [43] old MAC, [49] new MAC, [67] kind as text.
    ARP_QUERY_IP_CONFLICTS = 0x08592137,
    /// MACs of hosts that claim an address of ours. {1} VR, {3} MAC, {4} VLAN or bridge domain, {5} 1: a VLAN, 2: a
    /// bridge domain. [50] VR, [54] address, [58] MAC, [64] VLAN or bridge domain, [68] which, [72] seconds left,
    /// [80] port.
    ARP_QUERY_DUPLICATE_MACS = 0x08592138,
    /// Entries that came and went, the last one first. {1} VR. [0] VR, [4] 1: new, 2: changed, 3: gone; [8] why
    /// (ARP_TBL_REASON), [12] address, [16] VLAN (u16), [18] inner VLAN (u16), [20] interface, [74] MAC, [130] time,
    /// [137] VLAN or bridge domain, [141] which (u8).
    ARP_QUERY_HISTORY = 0x08592139,

    // ---- VLANs

    /// Ports in VLANs with MAC-forced forwarding that have one of the roles {4}, as in ARP_SETTING_MFF_PORT; without it
    /// none. {1} VR. [4] VLAN, [60] port.
    ARP_QUERY_FORCED_PORTS = 0x0d572110,
    /// A VLAN with MAC-forced forwarding. {1} VR, {2} VLAN (u16), {8} (u8) 1: settings, one record a server, 2:
    /// gateways, 3: hosts. Settings: [4] VLAN, [8] server, [12] static gateway, [96] most users. Gateways:
    /// [12] address, [16] MAC. Hosts: [8] address, [12] gateway, [16] MAC, [39] 1: DHCP user, 2: snooped (u8);
    /// [88] port.
    ARP_QUERY_FORCED_VLANS = 0x0d572111,
    /// A VLAN whose hosts we answer for. {1} VR, {2} VLAN (u16), {8} address of one host, {9} (u16) 0: settings, 1:
    /// hosts, 2: those in conflict. Settings: [0] VR, [4] VLAN (u16), [28] how long a host lives, [36] most hosts,
    /// [54] hosts now. Hosts: [6] MAC, [40] address, [46] minutes left, [50] 1: DHCP user, 2: snooped, 3: in conflict
    /// (u8); [122] port.
    ARP_QUERY_FAST_REPLY_VLANS = 0x0d572121,
    /// Hosts that are snooped in {3} VLAN (u16) or {2} EVN of {1} VR. {13} (u16) 1: how many, 2: all. [8] VLAN (u16),
    /// [10] MAC, [16] address, [20] minutes left, [24] how many, [28] port.
    ARP_QUERY_SNOOPED_HOSTS = 0x0d572122,

    // ---- for developers

    /// "display arp inner-data". {1} what (text), {2} each of its parameters (text). [96] a page of text.
    ARP_QUERY_INNER_DATA = 0x08592124,
    /// Why {1} address isn't learnt on {3} interface, while ARP_SETTING_HEALTH is on. The first answer begins to watch;
    /// then ask with its option, a page at a time, as they never end: [108] what happened, as text, [4204] the
    /// conclusion. {1} 0xFFFFFFFF makes room for another address.
    ARP_QUERY_LEARNING = 0x0d572126,
};

#pragma once

// The classes of commands that management gives, and what their records say. Fields are written as in
// setting_classes.h; 0 stands for any. arp_sch_cfg.cpp names the handler of each class.

#include <cstdint>

enum ARP_COMMAND : uint32_t {
    // ---- hosts

    /// Forgets hosts. [0] interface, [100] address (only with 1, 3 and 10), [104] VRF (0xFFFFFFFF: any, or 0 with an
    /// address), [108] VR, [120] flow, [28] which: 1 or 10 those of the VRF, 2 those of the VR, 3 those of the
    /// interface, 9 those of a flow on it, 11 those behind a port, 4 and 5 those that the second device backed up: all,
    /// and of the interface. 8 forgets counts of packets instead, of the interface when [116] is 1.
    ARP_COMMAND_RESET = 0x08596200,
    /// Forgets what the ends of layer-2 VPNs know. [0] VR, [4] interface.
    ARP_COMMAND_RESET_L2VPN = 0x08546166,
    /// Forgets snooped hosts of VLANs with fast reply, with MAC-forced forwarding. [0] VR, [4] VLAN (u16), [8] address,
    /// [64] port.
    ARP_COMMAND_RESET_FAST_REPLY = 0x0d576208,
    ARP_COMMAND_RESET_FORCED = 0x0d576209,
    /// Forgets snooped hosts of an EVN. [0] VR, [4] the EVN, [8] VLAN (u16).
    ARP_COMMAND_RESET_SNOOPED = 0x0d576210,

    // ---- packets

    /// Asks for a host. [0] interface, [4] address, [8] MAC it is sent to, [14] inner VLAN (u16), [16] VLAN (u16).
    ARP_COMMAND_ASK = 0x08596213,
    /// Announces the NAT addresses of an interface. [0] VR, [4] interface.
    ARP_COMMAND_ANNOUNCE_NAT = 0x0859621b,
    /// Tells the M-LAG peer an entry. [0] VR, [4] interface, [8] address.
    ARP_COMMAND_TELL_PEER = 0x0859621c,
    /// How far an upgrade in service is; management interfaces are announced at its end. [0] and [4]: 0 at the end.
    ARP_COMMAND_UPGRADE = 0x09556179,

    // ---- what was counted and kept: forgets it

    /// [0] 1: packets, of [98] interface in [102] VR or of [96] VLAN (u16) there; else the deleted entries.
    ARP_COMMAND_RESET_STATISTICS = 0x08596207,
    /// Who sent too much. [0] 1: packets, 2: misses.
    ARP_COMMAND_RESET_SUPPRESSED = 0x08596208,
    /// What the forwarding engines dropped for DHCP snooping. [0] VR, [4] interface, [8] VLAN (u16), [10] bridge
    /// domain, [14] kind.
    ARP_COMMAND_RESET_ENGINE_DROPS = 0x08596210,
    /// Packets of dual-homed sites. [0] interface, [72] VR.
    ARP_COMMAND_RESET_DUAL_PACKETS = 0x08596215,
    /// Packets of a bridge domain. [0] VR, [4] bridge domain.
    ARP_COMMAND_RESET_DOMAIN_PACKETS = 0x0d576211,
    /// Entries that moved, dropped packets, entries that came and went. [0] VR.
    ARP_COMMAND_RESET_MOVES = 0x08596214,
    ARP_COMMAND_RESET_DROPS = 0x08596216,
    ARP_COMMAND_RESET_HISTORY = 0x08596218,

    // ---- for developers

    /// Switches debug texts. [28] kinds (ARP_DEBUG_TYPE, u8), [29] 1: off (u8), [112] VR; of [30] VLAN (u16), [116]
    /// bridge domain, or [0] interface; [104] 1: only of [100] address.
    ARP_COMMAND_DEBUG = 0x08596201,
    /// Switches them all off; those of one kind. [0] 0; [0] the switch, [4] 0.
    ARP_COMMAND_DEBUG_OFF = 0x09576188,
    ARP_COMMAND_DEBUG_SWITCH = 0x09576194,
    /// A hot patch. [0] 1: on, 2: off.
    ARP_COMMAND_PATCH = 0x0d166100,
};

#pragma once

// The classes of configuration that the component takes, and what their records say. What is set for an interface that
// isn't there yet is taken and waits for it.
//
// [8] is the field that begins at byte 8. It is a number of four bytes in the machine's order, unless its width stands
// behind it; bytes that aren't named here are not read. A record counts as a whole: a field that nobody filled in sets
// 0. A switch is on at 1. Interfaces and ports go by their index, virtual routers (VR) and the routing tables in them
// (VRF) by number. arp_sch_cfg.cpp names the handler of each class.

#include <cstdint>

enum ARP_SETTING : uint32_t {
    // ---- hosts

    /// A static host. [0] address, [4] VR, [8] VRF, [12] MAC, [18] interface (0: found by the address), [22] port,
    /// [26] VLAN (u16), [28] inner VLAN (u16), [32] flow (0xFFFFFFFF: none), [36] role in the network.
    ARP_SETTING_STATIC_HOST = 0x0859a200,
    /// A static host of a bridge domain. [0] address, [4] VR, [8] VRF, [12] MAC, [18] interface, [22] way to it: 1 for
    /// a tunnel with [26] VNI, [42] source, [46] destination; 2 for a port with [26] port, [30] its main port,
    /// [34] VLAN, [38] inner VLAN.
    ARP_SETTING_STATIC_DOMAIN_HOST = 0x0859b31d,
    /// A static host behind an IPv6 tunnel. [0] address, [4] VR, [8] VRF, [12] MAC, [18] VNI, [22] source (16 bytes),
    /// [38] destination (16 bytes), [54] interface.
    ARP_SETTING_STATIC_IPV6_TUNNEL_HOST = 0x0859b1ca,
    /// An address whose learnt entry is kept like a static one. [4] address, [8] VR, [12] VRF.
    ARP_SETTING_SEMI_STATIC_HOST = 0x0859b52c,
    /// A peer whose learnt entry doesn't expire. [0] VR, [4] number of the peer, [8] its address.
    ARP_SETTING_PEER = 0x1859ab73,

    // ---- interfaces

    /// An interface. [0] index, [4] physical type (ARP_IF_PHY_TYPE), [8] VR, [12] VRF, [16] interface group, [24] type;
    /// [20] and [28] are passed on to the forwarding engines.
    ARP_SETTING_INTERFACE = 0x0859a206,
    /// [0] sub-interface, [4] its main interface.
    ARP_SETTING_SUB_INTERFACE = 0x0859a207,
    /// How an interface treats its hosts. [0] interface, [4] seconds a learnt host lives, [8] seconds an incomplete one
    /// does; probes: [12] interval, [16] times, [32] mode; proxies: [20] routed (needs a route manager), [24]
    /// within the VLAN, [28] between VLANs, [36] in the bridge domain, [57] for any address; [48] distributed gateway,
    /// [56] control entries (u8), [61] redirect entries; probes by broadcast: [65] switch, [69] times, [73] interval;
    /// [77] step by which misses of one address wait longer (usually 5), [81] packets a second (u16), [83] smart
    /// discovery (u8) in [40] VR, [84] bytes that packets are filled up with. As its main interface or the VR has it:
    /// the product's seconds in [4], 5 in [8], 5 in [12], 3 in [16], 0 in [32], 0xFFFFFFFF in [84]. Deleting it ends
    /// smart discovery alone: all else stays as it was set until it is set again, or the component starts.
    ARP_SETTING_IF_ARP = 0x0859a201,
    /// What an interface refuses to learn. [0] interface, [4] VR, [8] gratuitous packets are dropped, [12] changes of
    /// known hosts (ARP_FIX), [16] nothing is learnt, [20] strict learning (1: off, 3: as the VR has it, others: on);
    /// MACs that must agree with the frame's (on products of kind 12 those that needn't): [24] sender's, [28] target's;
    /// [32] replies change a known host only when it was asked (u8).
    ARP_SETTING_IF_SECURITY = 0x0859a7ec,
    /// How many hosts an interface may learn, or a port in each of its VLANs. [0] interface, [4] limit, [8] first and
    /// [10] last VLAN (u16), each with the limit for itself (0: the interface as a whole; of a port none), [12] VR,
    /// [16] switch: it is a port, [20] percent from which the interface of a bridge domain raises an alarm.
    ARP_SETTING_IF_LIMIT = 0x0859a204,
    /// [0] interface, [8] link type, [12] VLAN of its untagged packets (u16).
    ARP_SETTING_IF_ETHERNET_TAG = 0x0859a43e,
    /// Whether an interface that ends VLANs sends broadcasts. [0] interface, [8] switch.
    ARP_SETTING_IF_BROADCASTS = 0x0859a11e,
    /// Periodic gratuitous packets. [4] interface, [8] switch (1: on, 3: off, others: as the VR has it), [12] seconds
    /// between.
    ARP_SETTING_IF_ANNOUNCEMENTS = 0x0859b3b3,
    /// An interface announces the addresses of NAT when it comes up. [0] interface, [8] switch (u8).
    ARP_SETTING_IF_NAT_ANNOUNCEMENTS = 0x1859a132,
    /// Copies of a broadcast for many VLANs are made in hardware. [0] interface (0: all of the VR), [4] VR, [8] switch
    /// (u8; of an interface 0: as the VR has it, 2: off).
    ARP_SETTING_HARDWARE_COPIES = 0x1859a235,
    /// Hosts of an interface are told to the host-route service. [0] interface, [8] switch.
    ARP_SETTING_IF_HOST_ROUTES = 0x0859b3e5,
    /// An interface is a distributed gateway of an overlay network. [0] interface, [4] and [9] switches (u8), either
    /// will do.
    ARP_SETTING_IF_DISTRIBUTED_GATEWAY = 0x0a20b388,
    /// [0] interface whose entries go at once when a link of its bundle does.
    ARP_SETTING_IF_BUNDLE_DELETION = 0x0859b3cb,
    /// Entries of a VLAN interface go at once with their port. [0] interface, [8] switch (u8).
    ARP_SETTING_IF_VLAN_DELETION = 0x0859b51d,
    /// [0] interface that became a layer-2 port: it counts no packets any more.
    ARP_SETTING_L2_PORT = 0x0859a11d,
    /// Which hosts use an interface's virtual gateway. [0] VR, [4] interface, [8] route policy (0xFFFFFFFF: none),
    /// [12] switch.
    ARP_SETTING_IF_VLINK = 0x09b5b012,
    /// A virtual address that an interface may hold. [0] interface, [4] VRRP group (u8), [8] address.
    ARP_SETTING_VRRP_ADDRESS = 0x09bda4c6,
    /// [0] interface, [4] load-balancing group (u8).
    ARP_SETTING_LOAD_GROUP = 0x09bda5f9,
    /// [0] interface, [4] VRRP group that joins (u8), [5] the load-balancing group (u8).
    ARP_SETTING_LOAD_GROUP_MEMBER = 0x09bda5ff,
    /// An interface is an end of a layer-2 VPN for IP only. [0] interface, [4] must be 3 (u8), [5] must be 4 (u8).
    ARP_SETTING_L2VPN_INTERWORKING = 0x0859a7ea,
    /// The customers' devices at the ends of such a VPN. [0] interface, [4] address here, [8] MAC here, [14] address
    /// there.
    ARP_SETTING_L2VPN_EDGES = 0x0859a7eb,
    /// A site on two devices: packets for it are saved. [0] VR, [4] interface, [8] switch (u8; 2: off, others: on), [9]
    /// seconds they are kept.
    ARP_SETTING_DUAL_HOMING = 0x0859b327,
    /// A next hop that is asked for as long as it has no entry. [0] VR, [4] VRF, [8] interface, [12] address.
    ARP_SETTING_NEXT_HOP = 0x1859a018,
    /// A link that is up while a host behind it answers. [0] interface, [4] mode (u8; 0: any packet of the host
    /// counts), [5] times (u8), [6] milliseconds between requests, [10] the host's address.
    ARP_SETTING_LINK_DETECTION = 0x1859a06b,

    // ---- VLANs that end on sub-interfaces

    /// [0] sub-interface, [12] how it ends VLANs.
    ARP_SETTING_SUB_VLAN_TYPE = 0x0859a11f,
    /// A range of VLANs in VLANs. [4] sub-interface, [8] segment, [12] first and [14] last outer VLAN (u16), [16] first
    /// and [18] last inner VLAN (u16), [24] main interface, [28] group (u8).
    ARP_SETTING_SUB_QINQ = 0x0836a2aa,
    /// A range of VLANs. [4] sub-interface, [8] segment, [12] first and [14] last VLAN (u16), [20] main interface,
    /// [24] group (u8).
    ARP_SETTING_SUB_DOT1Q = 0x0836a2ab,
    /// The same with a policy. [4] sub-interface, [8] segment, [16] first and [18] last VLAN (u16), [22] group (u8),
    /// [36] main interface.
    ARP_SETTING_SUB_DOT1Q_POLICY = 0x0836a318,
    /// For a member of a bridge domain. [4] sub-interface, [8] segment, [12] outer VLAN (u16), [16] first and [18] last
    /// inner VLAN (u16), [24] main interface.
    ARP_SETTING_MEMBER_QINQ = 0x0836af0a,
    /// [4] member, [8] segment, [12] first and [14] last VLAN (u16), [20] main interface.
    ARP_SETTING_MEMBER_DOT1Q = 0x0836af08,
    /// [4] member that takes untagged packets, [12] main interface.
    ARP_SETTING_MEMBER_UNTAGGED = 0x0836af07,
    /// VLANs whose hosts an interface takes from the backup peer. [0] interface, [4] first and [6] last VLAN (u16).
    ARP_SETTING_IF_VLAN_RANGE = 0x0859b102,
    /// The VLANs of an interface's own packets. [0] interface, [8] outer and [10] inner VLAN (u16).
    ARP_SETTING_IF_FIRST_QINQ = 0x0859a1bc,
    /// [0] first and [4] last VLAN, [8] interface, whose own packets bear the first.
    ARP_SETTING_IF_FIRST_DOT1Q = 0x0859a44d,
    /// [0] interface whose VLANs changed: the backup peer is asked for its hosts.
    ARP_SETTING_IF_VLANS_CHANGED = 0x0859a0fb,

    // ---- VLANs and their ports

    /// [0] interface, [4] VR, [8] the VLAN that it serves (u16).
    ARP_SETTING_VLANIF = 0x0859a7e1,
    /// [0] VR, [4] VLAN (u16), [6] proxies (ARP_PROXY_KIND), [10] anti-spoofing, [14] answers for known hosts.
    ARP_SETTING_VLAN = 0x0859b0e8,
    /// VLANs that share one interface. [0] VR, [4] super-VLAN (u16), [6] bitmap of its sub-VLANs (512 bytes, lowest bit
    /// first).
    ARP_SETTING_SUPER_VLAN = 0x0859a7e0,
    /// [0] sub-VLAN (u16), [4] first and [8] last address of its hosts, [12] VR.
    ARP_SETTING_SUB_VLAN_ADDRESSES = 0x0859a7e2,
    /// [0] VR, [4] subordinate VLAN (u16), [6] principal VLAN (u16).
    ARP_SETTING_MUX_VLAN = 0x0d49a225,
    /// A MAC that sits behind several ports at once. [0] VR, [4] VLAN (u16), [6] MAC.
    ARP_SETTING_MULTI_PORT_MAC = 0x0d4bafe0,
    /// Inspection of a VLAN. [0] VR, [4] VLAN (u16), [6] what is checked (u16), [8] unknown senders are dropped,
    /// [12] requests go only to the port of the host they ask for.
    ARP_SETTING_INSPECTION = 0x0d57a6a7,
    /// [0] VR, [4] port, [8] VLAN in which it isn't inspected (u16).
    ARP_SETTING_TRUSTED_PORT_IN_VLAN = 0x09b0a8b6,
    /// [0] port, [4] VR, [8] switch: it isn't inspected.
    ARP_SETTING_TRUSTED_PORT = 0x09b0a8b2,
    /// Users of a VLAN meet only through their gateways. [0] VR, [4] VLAN (u16), [12] gateways are watched, [16] users
    /// answer them themselves, [20] hosts aren't learnt from packets, [24] users at most, [28] static gateway.
    ARP_SETTING_MFF_VLAN = 0x0d57a6a8,
    /// [0] port, [4] VR, [8] roles (bits; 1: towards the network, 2: its users don't hear each other). Between two
    /// switches with forced forwarding both ends have role 1. A port that users are plugged into must never have it:
    /// whoever sits there may speak for the gateway.
    ARP_SETTING_MFF_PORT = 0x0d57b0be,
    /// [0] VR, [4] VLAN (u16), [8] address of a server that users may reach. Routers that share the gateway's
    /// address (VRRP) need this too, each for its own address: else they never find the users.
    ARP_SETTING_MFF_SERVER = 0x0d57a6aa,
    /// We answer for the known hosts of a VLAN. [0] VR, [4] VLAN (u16), [12] hosts aren't learnt from packets,
    /// [16] seconds they live, [20] hosts at most.
    ARP_SETTING_FAST_REPLY_VLAN = 0x0d57a6a5,
    /// [0] VR, [4] port where we do.
    ARP_SETTING_FAST_REPLY_PORT = 0x0d57a6a6,
    /// VLANs whose hosts are known over the VPN. [0] VR, [4] VPN, [12] bitmap of its VLANs (512 bytes, lowest bit
    /// first).
    ARP_SETTING_EVN_VLANS = 0x0ac3b02d,
    /// Hosts of those VLANs. [0] VR, [4] they aren't kept, [8] seconds they live, [12] virtual gateways are left out.
    ARP_SETTING_EVN_HOSTS = 0x0d57b0eb,

    // ---- bridge domains

    /// [0] VR, [4] domain, [8] proxy, [12] broadcasts are suppressed, [16] proxy of the gateway, [20] drop (u8),
    /// [21] inspection, [25] what it checks (u16), [27] packets a second.
    ARP_SETTING_DOMAIN = 0x0d57b31e,
    /// [0] domain that is deleted, [4] VR. Deletions only.
    ARP_SETTING_DOMAIN_DELETION = 0x0859b20c,
    /// Hosts that its proxy knows. [0] VR, [4] domain, [8] seconds they live, [12] they are told to the host-route
    /// service (u8).
    ARP_SETTING_DOMAIN_HOSTS = 0x0d57b342,
    /// [0] interface that is the domain's gateway, [4] domain, [8] VR.
    ARP_SETTING_DOMAIN_GATEWAY = 0x0859afaf,
    /// [0] interface that is a member, [4] VR, [8] domain.
    ARP_SETTING_DOMAIN_MEMBER = 0x09e2af0c,
    /// [0] VR, [4] domain, [8] VLAN whose ports are members (u16).
    ARP_SETTING_DOMAIN_VLAN = 0x09e2b3c1,
    /// [0] domain, [4] VR, [8] its number in the overlay, [17] must be 0 (u8), [18] address of our tunnel ends.
    ARP_SETTING_DOMAIN_VNI = 0x0a20b20a,
    /// Where our tunnels begin. [0] interface, [4] VR, [8] IPv4 address, [18] mode (1: ignored), [22] IPv6 address (16
    /// bytes).
    ARP_SETTING_TUNNEL_SOURCE = 0x0a20b335,
    /// How many users of bridge domains an interface takes. [0] interface, [8] no new ones (u8), [9] users at most.
    ARP_SETTING_PORT_SECURITY = 0x1d57ad35,

    // ---- virtual routers

    /// [0] VR that exists.
    ARP_SETTING_VR = 0x0859a202,
    /// [0] VR, [36] state (2: it is down, and its data go).
    ARP_SETTING_VR_STATE = 0x0814a659,
    /// What interfaces don't say themselves. [0] VR, [4] seconds a learnt host lives, [8] seconds an incomplete one
    /// does; probes: [12] interval, [16] times, [20] mode, [24] who is silent goes; [28] seconds hosts of VLAN
    /// interfaces live; gratuitous packets: [36] switch, [40] seconds; [44] duplicate MACs are told; requests at a
    /// constant rate: [48] switch (u8), [49] packets in 10 ms (u16); alarm for hosts that move: [52] period (u16),
    /// [54] times (u16); [56] broadcasts a second (u16); smart discovery: [58] interval (u16), [60] count (u16);
    /// [62] hosts a second for the M-LAG peer, [66] bytes that packets are filled up with. Deleting it:
    /// as for ARP_SETTING_IF_ARP.
    ARP_SETTING_VR_ARP = 0x0859a7ee,
    /// The same on other products. [0] VR, [4] gratuitous packets, [8] seconds between them, [12] loose learning,
    /// [16] seconds a learnt host lives, [20] they are periodic, [24] seconds between alarms of a host that moves,
    /// [28] learnt hosts at most, in all VRs (only that of VR 0 counts).
    ARP_SETTING_VR_GLOBAL = 0x0859b0e7,
    /// [0] VR, [4] strict learning, [8] changes of the topology are noticed, [12] gratuitous packets are dropped,
    /// [16] changes of known hosts (ARP_FIX), [20] source MACs are checked, [24] seconds between logs, [28] changes
    /// of the topology change nothing, [32] two hosts with one address are logged, [36] it keeps quiet.
    ARP_SETTING_VR_SECURITY = 0x0859a117,
    /// [0] VR that refuses replies of hosts outside the interface's networks, also of those that it asked.
    ARP_SETTING_VR_ANSWERS_ONLY = 0x0859b2cd,
    /// [0] VR, [4] entries at most.
    ARP_SETTING_VR_ENTRIES = 0x0859a131,
    /// [0] VR, [4] resource, which must be that of ARP_SETTING_RESOURCE, [8] entries at most.
    ARP_SETTING_VR_RESOURCE = 0x0814a67f,
    /// How entries follow when the topology changes. [0] VR, [8] mode (ARP_CONVERGE_FAST ...).
    ARP_SETTING_VR_CONVERGENCE = 0x0d54afff,
    /// [0] VR, [4] switch: the same as ARP_SETTING_IF_VLINK for interfaces that have none.
    ARP_SETTING_VR_VLINK = 0x09b5b013,
    /// What holds for all bridge domains. [0] VR, [4] requests come up to us (u8), [8] hosts are recorded (u8),
    /// [16] hosts at most.
    ARP_SETTING_VR_DOMAINS = 0x0d57b20e,

    // ---- packets a second. Each is for packets (1) or misses (others). 0 stops nothing, 0xFFFFFFFF lets all pass;
    // deleting a rate sets back to what is usual. Misses aren't counted by target or MAC, and by VLAN only on VLAN
    // interfaces.

    /// For each address or MAC by itself. [0] of what, [4] key (1 target, 2 source, 4 source MAC), [8] limit, [36] port
    /// group (0xFFFFFFFF: all), [40] VR, [44] device (0: any). Only for packets by target the limit 0xFFFFFFFF is the
    /// usual one.
    ARP_SETTING_RATE = 0x0859a203,
    /// [0] of what, [4] VR, [12] limit.
    ARP_SETTING_VR_RATE = 0x0859a6d4,
    /// [0] of what, [4] VLAN (u16), [6] limit, [11] VR.
    ARP_SETTING_VLAN_RATE = 0x0859a119,
    /// [0] of what, [4] source address, [8] mask, [12] limit, [16] VR.
    ARP_SETTING_ADDRESS_RATE = 0x0859a11b,
    /// [0] of what, [4] source MAC, [10] limit, [14] VR.
    ARP_SETTING_MAC_RATE = 0x0859a11a,
    /// Of misses alone. [0] VR, [4] port, [8] of what, [12] limit.
    ARP_SETTING_PORT_RATE = 0x0859b3ed,

    // ---- alarms for packets that the engines drop because snooping doesn't know their senders

    /// [0] VR, [4] packets, where the others name none.
    ARP_SETTING_DROP_ALARM = 0x09b0a0f2,
    /// [0] interface, [4] VR, [8] counted, [12] alarm, [16] packets until then, [20] limited.
    ARP_SETTING_IF_DROP_ALARM = 0x09b0a0f1,
    /// [0] VR, [4] VLAN (u16), [6] counted, [10] alarm, [14] packets until then, [18] limited.
    ARP_SETTING_VLAN_DROP_ALARM = 0x09b0a0f0,
    /// [0] VR, [4] VLAN (u16), [6] interface, [10] counted, [14] alarm, [18] packets until then, [22] limited.
    ARP_SETTING_IF_VLAN_DROP_ALARM = 0x09b0a0ef,
    /// [0] VR, [4] domain, [8] counted, [12] alarm, [16] packets until then, [20] limited.
    ARP_SETTING_DOMAIN_DROP_ALARM = 0x09b0b011,

    // ---- backup to a second device

    /// [4] profile, [8] what it is for (5: hosts).
    ARP_SETTING_BACKUP_PROFILE = 0x09c6a1b3,
    /// [4] profile, [8] the number that both devices know it by.
    ARP_SETTING_BACKUP_ID = 0x09c6a1b4,
    /// [4] profile, [8] interface whose hosts it covers, [12] switch: those of its sub-interfaces too.
    ARP_SETTING_BACKUP_INTERFACE = 0x09c6a1bd,

    // ---- the device and the processes on it

    /// What the product can do. [0] gratuitous packets for new addresses; packets a second: [4] of a source, [8] for
    /// a target; [12] misses a second, [16] silent hosts go, [20] seconds a learnt host lives, [24] hosts that age in a
    /// second, [28] strict learning, [32] minutes between full backups to the second device, [36] kind of product,
    /// [60] 1 (u8): an interface may learn as many hosts as the whole component, else 65,536.
    ARP_SETTING_PRODUCT = 0x0859a130,
    /// One more number of the product. [0] which (arp_bas_cfg.cpp lists them), [4] value.
    ARP_SETTING_PRODUCT_ITEM = 0x0d37a503,
    /// One of its words. [0] which (ARP_SPEC_WORD), [4] value.
    ARP_SETTING_PRODUCT_WORD = 0x0859b3f1,
    /// How boards are called. [4] kind of chassis, [12] kind of card.
    ARP_SETTING_BOARD_NAMES = 0x0859b0f0,
    /// [0] number under which resources are shared out, [4] what it counts (13: learnt hosts).
    ARP_SETTING_RESOURCE = 0x1859a066,
    /// [0] switch: health records, and diagnoses (ARP_QUERY_LEARNING).
    ARP_SETTING_HEALTH = 0x0c25bfa0,
    /// For one of the two alone. [0] which (28 records, 46 diagnoses), [4] switch.
    ARP_SETTING_HEALTH_PART = 0x1c25a0da,
    /// Regular comparison with partners. [4] switch, [8] interval.
    ARP_SETTING_VERIFICATION = 0x0d34b181,
    /// The same with one of them. [0] and [4] component types of the two, [8] switch (u8), [9] kind (u8).
    ARP_SETTING_PARTNER_VERIFICATION = 0x0d34a57c,
    /// Resources of a patch; nothing is read.
    ARP_SETTING_PATCH = 0x1859b5b5,
    /// Interfaces that a process serves. [0] component type, [4] process, [16] port group, [20] interface group (below
    /// 0 on the main board).
    ARP_SETTING_INTERFACE_GROUP = 0x0d30a6b7,
    /// Partners: [0] component type, [4] process, [12] logical router. This one serves [16] a forwarding node.
    ARP_SETTING_NODE_PARTNER = 0x0d30a6b8,
    /// One for the whole logical router.
    ARP_SETTING_LR_PARTNER = 0x0d30a02e,
    /// One for [16] a VR.
    ARP_SETTING_VR_PARTNER = 0x0d30a02f,
    /// One on [20] a board.
    ARP_SETTING_BOARD_PARTNER = 0x0d30a030,
    /// [0] component type, [8] logical router, [12] VR, [16] process.
    ARP_SETTING_PROCESS_PARTNER = 0x0d30a2db,
    /// [0] component, [4] its type, [40] process, [64] logical router.
    ARP_SETTING_PARTNER_COMPONENT = 0x0d30a644,
};

// The settings that are made most often. A field that isn't named sets its usual value:
//
//     device.Management().Create(ARP_SETTING_STATIC_HOST, host::settings::StaticHost{.ip = ip, .mac = mac});
//
// The offsets aren't taken from the component, so that tests show a wrong one there.

#pragma once

#include <vector>

#include "frame/types.h"
#include "management/setting_classes.h"
#include "record.h"

namespace host::settings {

constexpr uint32_t NOT_SET = 0xFFFFFFFF;

/// A MAC as records hold it.
inline board::Bytes BytesOf(const ARP_MAC &mac)
{
    return {mac.byte, mac.byte + 6};
}

struct StaticHost {
    uint32_t ip = 0, vrId = 0, vrfIndex = 0;
    ARP_MAC mac = {};
    uint32_t ifIndex = 0;  // 0: where the address belongs
    uint32_t port = 0;
    uint16_t vlan = 0, innerVlan = 0;
    uint32_t flow = NOT_SET, role = 0;

    operator board::Record() const
    {
        return board::Record(40)
            .U32(0, ip)
            .U32(4, vrId)
            .U32(8, vrfIndex)
            .Raw(12, BytesOf(mac))
            .U32(18, ifIndex)
            .U32(22, port)
            .U16(26, vlan)
            .U16(28, innerVlan)
            .U32(32, flow)
            .U32(36, role);
    }
};

/// How an interface treats its hosts; times in seconds.
struct IfArp {
    uint32_t ifIndex = 0;
    uint32_t lifetime = 1200, incompleteLifetime = 5;
    uint32_t probeInterval = 5, probes = 3;
    bool routedProxy = false, proxyWithinVlan = false, proxyBetweenVlans = false, domainProxy = false;
    uint32_t vrId = 0;
    bool distributedGateway = false, controlEntries = false, proxyForAny = false, redirectEntries = false;
    uint32_t missStep = 5;  // by which misses of one address wait longer
    bool smartDiscovery = false;
    uint32_t padding = NOT_SET;  // as the virtual router has it

    operator board::Record() const
    {
        return board::Record(88)
            .U32(0, ifIndex)
            .U32(4, lifetime)
            .U32(8, incompleteLifetime)
            .U32(12, probeInterval)
            .U32(16, probes)
            .U32(20, routedProxy)
            .U32(24, proxyWithinVlan)
            .U32(28, proxyBetweenVlans)
            .U32(36, domainProxy)
            .U32(40, vrId)
            .U32(48, distributedGateway)
            .U8(56, controlEntries)
            .U32(57, proxyForAny)
            .U32(61, redirectEntries)
            .U32(77, missStep)
            .U8(83, smartDiscovery)
            .U32(84, padding);
    }
};

/// The VLAN that an interface serves.
struct VlanIf {
    uint32_t ifIndex = 0, vrId = 0;
    uint16_t vlan = 0;

    operator board::Record() const
    {
        return board::Record(10).U32(0, ifIndex).U32(4, vrId).U16(8, vlan);
    }
};

/// VLANs that share the interface of another one.
struct SuperVlan {
    uint32_t vrId = 0;
    uint16_t vlan = 0;
    std::vector<uint16_t> subVlans = {};

    operator board::Record() const
    {
        board::Record record = board::Record(518).U32(0, vrId).U16(4, vlan);
        for (const uint16_t sub : subVlans) {
            record[6 + sub / 8] |= static_cast<uint8_t>(1 << sub % 8);
        }
        return record;
    }
};

/// A virtual address that an interface may hold.
struct VrrpAddress {
    uint32_t ifIndex = 0;
    uint8_t group = 0;
    uint32_t ip = 0;

    operator board::Record() const
    {
        return board::Record(16).U32(0, ifIndex).U8(4, group).U32(8, ip);
    }
};

struct Inspection {
    uint32_t vrId = 0;
    uint16_t vlan = 0;
    uint16_t checks = 0;
    bool dropsUnknown = false, asksOnlyTheHost = false;

    operator board::Record() const
    {
        return board::Record(16).U32(0, vrId).U16(4, vlan).U16(6, checks).U32(8, dropsUnknown).U32(12, asksOnlyTheHost);
    }
};

/// The layer-3 interface of a bridge domain.
struct DomainGateway {
    uint32_t ifIndex = 0, domain = 0, vrId = 0;

    operator board::Record() const
    {
        return board::Record(12).U32(0, ifIndex).U32(4, domain).U32(8, vrId);
    }
};

/// The number of a bridge domain in the overlay.
struct DomainVni {
    uint32_t domain = 0, vrId = 0, vni = 0;
    uint32_t source = 0;  // address of our tunnel ends

    operator board::Record() const
    {
        return board::Record(22).U32(0, domain).U32(4, vrId).U32(8, vni).U32(18, source);
    }
};

/// Where our tunnels begin.
struct TunnelSource {
    uint32_t ifIndex = 0, vrId = 0;
    uint32_t ip = 0;
    board::Bytes ipv6 = board::Bytes(16);

    operator board::Record() const
    {
        return board::Record(75).U32(0, ifIndex).U32(4, vrId).U32(8, ip).Raw(22, ipv6);
    }
};

/// One more number of the product.
struct ProductItem {
    enum Item : uint32_t {
        MOST_LEARNT = 0x08590001,
        MOST_STATIC = 0x08590002,
        CARRIED_VLANS = 0x08590005,  // that one packet is sent to at once
        PEER_RATE = 0x08590006,      // hosts a second for the M-LAG peer
        HIGHEST_PEER_RATE = 0x08590007,
        CENTRAL_GATEWAY = 0x0859000b,
        SHORT_LIVES = 0x0859000c,    // entries may live less than 30 s
        CONSTANT_RATE = 0x0859000d,  // requests a tick at a constant rate
        SAYS_DOMAINS_BY_VNI = 0x09580016,
    } item;
    uint32_t value = 1;

    operator board::Record() const
    {
        return board::Record(8).U32(0, item).U32(4, value);
    }
};

/// One of its words (ARP_SPEC_WORD).
struct ProductWord {
    uint32_t word = 0, value = 1;

    operator board::Record() const
    {
        return board::Record(8).U32(0, word).U32(4, value);
    }
};

/// A next hop that is asked for as long as it has no entry.
struct NextHop {
    uint32_t vrId = 0, vrfIndex = 0, ifIndex = 0, ip = 0;

    operator board::Record() const
    {
        return board::Record(24).U32(0, vrId).U32(4, vrfIndex).U32(8, ifIndex).U32(12, ip);
    }
};

}  // namespace host::settings

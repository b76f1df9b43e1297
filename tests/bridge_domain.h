#pragma once

#include "lab.h"
#include "overlay/arp_bas_bd.h"
#include "overlay/arp_bas_nvo3_data.h"

constexpr uint32_t BD = 10, VNI = 5010;

/// The settings of a bridge domain, as they are configured.
struct Settings {
    bool l2Proxy = false, suppress = false, gatewayProxy = false, discard = false;
    uint32_t inspection = 0, rateLimit = 0;
};

/// A device with a bridge domain whose members are ports 101, 102 and so on, each joined when it is asked for.
struct Bridge : lab::Device {
    explicit Bridge(uint32_t productType = 0, std::vector<uint32_t> partners = {ARP_COMP_TYPE_VSTM});
    explicit Bridge(lab::Plan plan) : Device(std::move(plan)) {}

    uint32_t Set(const Settings &settings);
    uint32_t Reset();
    void AddMember(uint32_t port);
    void RemoveMember(uint32_t port);
    void BindVlan(uint16_t vlanId);
    void BindVni(uint32_t vni = VNI, const std::string &source = "0.0.0.0");

    /// Gives it a layer-3 interface, 192.0.2.1/24, or takes it away.
    lab::Port AddGateway(lab::Interface interface = {});
    void RemoveGateway(const lab::Port &gateway);

    /// Configures how long its hosts live without a word, and whether the host-route service learns of them.
    void SetHosts(uint32_t expireTime, bool areCollected = false);

    /// Its record, or null.
    const ARP_BD_NODE *Find(uint32_t bdId = BD);
    const ARP_BSUPP_NODE *Host(const std::string &ip);

    /// A host says something behind a port. The gateway is the one that the port's packets are handed to, if any.
    void Say(uint32_t port, const lab::Packet &packet, uint32_t gateway = 0);

    /// The host-route service tells of a host behind another device's tunnel end.
    void Announce(
        const lab::Host &host, const std::string &vtep = "198.51.100.2",
        const std::function<void(ARP_BSUPP_NODE &)> &change = [](ARP_BSUPP_NODE &) {});

    /// What was sent since: "who has .8, to all but 101", ".8 is at 08, to 07" (the last bytes of MACs).
    std::vector<std::string> Heard();
};

#pragma once

#include <set>
#include <string>
#include <vector>

#include "board.h"
#include "cmf_board.h"
#include "frame/arp_bas_partner.h"
#include "haf_board.h"
#include "interface_manager.h"

namespace host {

/// An IPv4 address as people write it, "192.0.2.1".
uint32_t ParseIp(const std::string &text);

/// How a device is built.
struct Plan {
    board::Place place = {};
    board::Role role = board::PRIMARY;
    uint32_t productType = 0;
    uint32_t expireTime = 1200;           // seconds
    std::vector<uint32_t> partners = {};  // component types beside the interface manager and the two of the packets
    bool starts = true;                   // constructed and at work
};

/// An interface as it is configured and as the interface manager knows it.
struct Interface {
    std::string address = "192.0.2.1/24";  // empty: none
    ARP_MAC mac = {{2, 0, 0, 0, 0, 1}};
    uint8_t phyType = 1;   // ARP_IF_PHY_TYPE
    uint32_t ifIndex = 0;  // 0: the next free one
    uint32_t vrId = 0, vrfIndex = 0;
    bool up = true;
    uint32_t mainIfIndex = 0;               // of a sub-interface
    uint16_t outerVlan = 0, innerVlan = 0;  // that it ends: the one, or the one in the other
};

/// The component with the partners that a single device needs, as its platform would deploy and start them.
class Device : public board::Instance {
public:
    Device(const board::Program &program, Plan plan);

    /// Constructs the component, which replays what was configured before, and puts it to work.
    uint32_t Begin(board::Role role = board::PRIMARY);
    /// Received packets have a way in from now on. The interface manager must have been registered with.
    void OpenReceivePipe();
    uint32_t AddInterface(const Interface &interface);
    /// The forwarding plane tells what it noticed.
    void Notice(uint16_t type, const Wire &value);
    /// It has traffic for an address without an entry.
    void Miss(uint32_t ifIndex, const std::string &address);
    /// Names a partner to the component, and withdraws it.
    void AddPartner(uint32_t componentType, uint32_t number = 1);
    void RemovePartner(uint32_t componentType, uint32_t number = 1);

    board::Management &Management()
    {
        return Part<board::Management>();
    }

    board::Availability &Board()
    {
        return Part<board::Availability>();
    }

    /// The partner of this component type.
    board::Endpoint &Partner(uint32_t componentType)
    {
        return Peer(Pid(componentType));
    }

    static constexpr uint32_t Pid(uint32_t componentType, uint32_t number = 1)
    {
        return componentType << 16 | number;
    }

    InterfaceManager interfaces;
    uint32_t receivePipe = 0;

protected:
    const Plan plan;

private:
    void Deploy();
    board::Record Deployment(uint32_t componentType, uint32_t number);
    void EndVlans(uint32_t ifIndex, uint16_t outer, uint16_t inner);

    std::set<uint32_t> partners;  // their component types
    uint32_t nextIfIndex = 1;
};

constexpr uint16_t ETHERNET_LINK = 0, DOUBLE_TAG_LINK = 2, TAG_LINK = 4;  // kinds of link information

}  // namespace host

#pragma once

#include <map>
#include <set>
#include <string>

#include "board.h"
#include "frame/types.h"
#include "interface/arp_bas_ifm.h"

namespace host {

/// Big-endian bytes, written one behind the other: Wire().U16(7).U32(1)
struct Wire : board::Bytes {
    Wire &U8(uint8_t value);
    Wire &U16(uint16_t value);
    Wire &U32(uint32_t value);
    Wire &Raw(const board::Bytes &bytes);
};

/// The interface manager of a device: it keeps what is true of interfaces and VLANs, tells it to the component as far
/// as that has subscribed, and tells every change at once.
class InterfaceManager {
public:
    InterfaceManager(board::Instance &arp, uint32_t pid);

    struct Key {
        uint16_t type = ARP_IFM_KEY_IF;
        uint32_t ifIndex = 0;
        uint16_t vlanId = 0;
        uint32_t vrId = 0;
        auto operator<=>(const Key &) const = default;
    };

    /// Sets an attribute and tells it.
    void Set(const Key &key, uint16_t attribute, board::Bytes value);
    /// Tells something that happens once and isn't kept, a flush for example.
    void Notify(const Key &key, uint16_t attribute, board::Bytes value);
    /// Forgets an interface without a word.
    void Forget(uint32_t ifIndex);

    void SetState(uint32_t ifIndex, bool up);
    void SetMac(uint32_t ifIndex, const ARP_MAC &mac);
    /// The whole list of its own addresses, "192.0.2.1/24", the first one primary.
    void SetAddresses(uint32_t ifIndex, const std::vector<std::string> &addresses);

    /// Takes a port into a VLAN with a state of the membership (ARP_PV_STATE), or out of it.
    void JoinVlan(uint32_t port, uint16_t vlanId, uint8_t state);
    void LeaveVlan(uint32_t port, uint16_t vlanId);
    /// States by VLAN and port.
    const std::map<std::pair<uint16_t, uint32_t>, uint8_t> &Members() const
    {
        return members;
    }

    /// Goes away in the middle of what it does, and forgets all subscriptions.
    void Leave();
    /// Goes away and comes back with what is true then.
    void Restart();
    /// Another process does its work from now on.
    void MoveTo(uint32_t pid);
    /// While off it answers nothing.
    bool answers = true;
    /// Leaves that many batch updates out before it stops answering.
    int batchesLeft = -1;

    /// True once the component has registered.
    bool IsRegistered() const
    {
        return registered;
    }

    size_t Subscriptions() const
    {
        return subscribed.size();
    }

    std::map<Key, std::map<uint16_t, board::Bytes>> facts;

private:
    void Answer(const board::Message &message);
    void Subscribe(const board::Message &message);
    void Tell(const std::vector<Key> &keys, const std::vector<uint16_t> &attributes);
    void TellMember(uint32_t port, uint16_t vlanId, uint8_t state, bool isMember);

    board::Instance &arp;
    uint32_t pid;
    bool registered = false;
    std::set<std::pair<Key, uint16_t>> subscribed;
    std::map<std::pair<uint16_t, uint32_t>, uint8_t> members;
};

}  // namespace host

#include "interface_manager.h"

#include <algorithm>
#include <cstdio>

#include "frame/message.h"
#include "frame/wire.h"

namespace host {

namespace {

enum Type : uint8_t { SUBSCRIBE = 6, UNSUBSCRIBE = 7, BATCH_UPDATE = 8, REAL_UPDATE = 10, REGISTER = 13 };
constexpr size_t HEAD = 20;
constexpr uint32_t RECEIVE_ID = 0x0309;
constexpr size_t KEYS_AT_ONCE = 400;

/// The head that all messages of the interface manager have; the length is filled in at the end.
Wire Head(Type type, uint8_t flag = 0)
{
    Wire message;
    message.assign(HEAD, 0);
    message[ARP_MSG_AT_FLAG] = flag;
    message[ARP_MSG_AT_TYPE] = type;
    return message;
}

board::Bytes Complete(Wire message)
{
    WireWriter(message.data(), 2).U16(static_cast<uint16_t>(message.size()));
    return message;
}

/// What stands in a message beside the interface index to tell the key.
Wire KeyInfo(const InterfaceManager::Key &key)
{
    Wire info;
    if (key.type == ARP_IFM_KEY_SPREAD) {
        info.U32(key.vrId);
    } else if (key.type == ARP_IFM_KEY_VLAN) {
        info.U16(key.vlanId).U16(0).U32(key.vrId);
    }
    return info;
}

InterfaceManager::Key ReadKey(uint16_t type, WireReader value)
{
    InterfaceManager::Key key{.type = type};
    if (type == ARP_IFM_KEY_IF) {
        key.ifIndex = value.U32(0);
    } else if (type == ARP_IFM_KEY_SPREAD) {
        key.vrId = value.U32(0);
    } else {
        key.vlanId = value.U16(0);
        key.vrId = value.U32(4);
    }
    return key;
}

struct Subscription {
    std::vector<uint16_t> attributes;
    std::vector<InterfaceManager::Key> keys;

    explicit Subscription(const board::Bytes &message)
    {
        WireReader body = WireReader(message.data(), message.size()).From(HEAD);
        const uint16_t attributeCount = body.U16(0);
        for (uint32_t i = 0; i < attributeCount; i++) {
            attributes.push_back(body.U16(4 + 4 * i));
        }
        for (WireItems items(body.From(4 + 4 * size_t{attributeCount})); items.Next();) {
            keys.push_back(ReadKey(items.type, items.value));
        }
    }
};

}  // namespace

Wire &Wire::U8(uint8_t value)
{
    push_back(value);
    return *this;
}

Wire &Wire::U16(uint16_t value)
{
    return U8(static_cast<uint8_t>(value >> 8)).U8(static_cast<uint8_t>(value));
}

Wire &Wire::U32(uint32_t value)
{
    return U16(static_cast<uint16_t>(value >> 16)).U16(static_cast<uint16_t>(value));
}

Wire &Wire::Raw(const board::Bytes &bytes)
{
    insert(end(), bytes.begin(), bytes.end());
    return *this;
}

InterfaceManager::InterfaceManager(board::Instance &arp, uint32_t pid) : arp(arp), pid(pid)
{
    MoveTo(pid);
}

void InterfaceManager::MoveTo(uint32_t process)
{
    arp.Peer(pid).onMessage = nullptr;
    pid = process;
    registered = false;
    subscribed.clear();
    arp.Peer(pid).onMessage = [this](const board::Message &message) { Answer(message); };
}

void InterfaceManager::Answer(const board::Message &message)
{
    if (!answers || message.bytes.size() < HEAD || (message.bytes[ARP_MSG_AT_FLAG] & ARP_MSG_FLAG_ACK) != 0) {
        return;
    }
    board::Bytes answer = message.bytes;
    answer[ARP_MSG_AT_FLAG] |= ARP_MSG_FLAG_ACK;
    switch (message.bytes[ARP_MSG_AT_TYPE]) {
    case REGISTER:
        registered = true;
        subscribed.clear();  // who registers subscribes anew
        arp.Peer(pid).Send(RECEIVE_ID, answer);
        break;
    case SUBSCRIBE:
        Subscribe(message);
        break;
    case UNSUBSCRIBE: {
        const Subscription ended(message.bytes);
        for (const Key &key : ended.keys) {
            for (const uint16_t attribute : ended.attributes) {
                subscribed.erase({key, attribute});
            }
        }
        arp.Peer(pid).Send(RECEIVE_ID, answer);
        break;
    }
    default:
        break;
    }
}

void InterfaceManager::Subscribe(const board::Message &message)
{
    const Subscription wanted(message.bytes);
    for (const Key &key : wanted.keys) {
        for (const uint16_t attribute : wanted.attributes) {
            subscribed.insert({key, attribute});
        }
    }
    std::vector<Key> keys;
    for (const Key &key : wanted.keys) {
        // Interfaces go together, everything else has its key in the head.
        if (!keys.empty() && (key.type != ARP_IFM_KEY_IF || keys.size() == KEYS_AT_ONCE)) {
            Tell(keys, wanted.attributes);
            keys.clear();
        }
        keys.push_back(key);
    }
    Tell(keys, wanted.attributes);
    for (const auto &[place, state] : members) {
        const auto &[vlanId, port] = place;
        if (std::ranges::count(wanted.keys, Key{.type = ARP_IFM_KEY_VLAN, .vlanId = vlanId}) != 0) {
            TellMember(port, vlanId, state, true);
        }
    }
}

void InterfaceManager::Tell(const std::vector<Key> &keys, const std::vector<uint16_t> &attributes)
{
    if (keys.empty() || !answers) {
        return;
    }
    if (batchesLeft == 0) {
        answers = false;
        return;
    }
    batchesLeft -= batchesLeft > 0;
    const Wire info = KeyInfo(keys[0]);
    Wire update = Head(BATCH_UPDATE);
    update.U16(static_cast<uint16_t>(keys.size())).U8(static_cast<uint8_t>(attributes.size())).U8(0);
    update.U16(keys[0].type).U16(static_cast<uint16_t>(info.size())).Raw(info);
    for (const Key &key : keys) {
        update.U32(key.ifIndex);
        for (const uint16_t attribute : attributes) {
            const board::Bytes &value = facts[key][attribute];
            update.U16(attribute).U16(static_cast<uint16_t>(value.size())).Raw(value);
        }
    }
    arp.Peer(pid).Send(RECEIVE_ID, Complete(update));
}

void InterfaceManager::Notify(const Key &key, uint16_t attribute, board::Bytes value)
{
    if (!answers || !subscribed.contains({key, attribute})) {
        return;
    }
    const Wire info = KeyInfo(key);
    Wire update = Head(REAL_UPDATE);
    update.U16(key.type).U16(static_cast<uint16_t>(info.size())).Raw(info);
    update.U32(key.ifIndex).U16(attribute).U16(static_cast<uint16_t>(value.size())).Raw(value);
    arp.Peer(pid).Send(RECEIVE_ID, Complete(update));
}

void InterfaceManager::Set(const Key &key, uint16_t attribute, board::Bytes value)
{
    facts[key][attribute] = value;
    Notify(key, attribute, std::move(value));
}

void InterfaceManager::Forget(uint32_t ifIndex)
{
    facts.erase({.ifIndex = ifIndex});
}

void InterfaceManager::SetState(uint32_t ifIndex, bool up)
{
    for (const uint16_t attribute : {ARP_IFM_ATTR_PORT_STATE, ARP_IFM_ATTR_STATE}) {
        Set({.ifIndex = ifIndex}, attribute, Wire().U32(up));
    }
}

void InterfaceManager::SetMac(uint32_t ifIndex, const ARP_MAC &mac)
{
    Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_MAC, board::Bytes(mac.byte, mac.byte + sizeof mac.byte));
}

void InterfaceManager::SetAddresses(uint32_t ifIndex, const std::vector<std::string> &addresses)
{
    constexpr uint16_t PRIMARY = 1, SECONDARY = 2;
    Wire value;
    for (const std::string &address : addresses) {
        unsigned byte[4] = {}, prefix = 32;
        std::sscanf(address.c_str(), "%u.%u.%u.%u/%u", &byte[0], &byte[1], &byte[2], &byte[3], &prefix);
        value.U32(byte[0] << 24 | byte[1] << 16 | byte[2] << 8 | byte[3]).U8(static_cast<uint8_t>(prefix)).U8(0);
        value.U16(&address == &addresses[0] ? PRIMARY : SECONDARY).U32(0);
    }
    Set({.ifIndex = ifIndex}, ARP_IFM_ATTR_IP, value);
}

void InterfaceManager::TellMember(uint32_t port, uint16_t vlanId, uint8_t state, bool isMember)
{
    Notify({.type = ARP_IFM_KEY_VLAN, .vlanId = vlanId}, ARP_IFM_ATTR_PV_MEMBER,
           Wire().U32(port).U16(0).U16(static_cast<uint16_t>(vlanId << 4 | state << 1 | isMember)));
}

void InterfaceManager::JoinVlan(uint32_t port, uint16_t vlanId, uint8_t state)
{
    members[{vlanId, port}] = state;
    TellMember(port, vlanId, state, true);
}

void InterfaceManager::LeaveVlan(uint32_t port, uint16_t vlanId)
{
    members.erase({vlanId, port});
    TellMember(port, vlanId, 0, false);
}

void InterfaceManager::Leave()
{
    subscribed.clear();
    arp.Peer(pid).Leave();
    board::Run();
}

void InterfaceManager::Restart()
{
    Leave();
    answers = true;
    batchesLeft = -1;
    arp.Peer(pid).Return();
}

}  // namespace host

#pragma once

#include <set>

#include "frame/message.h"
#include "lab.h"
#include "management/setting_classes.h"

namespace lab {

/// The remote backup service of a device, with the redundancy manager beside it. Two of them hand each other what their
/// devices send.
class BackupService {
public:
    static constexpr uint32_t PROFILE = 7;
    enum Role : uint16_t { BACKUP = 10, RECEIVE = 11, NEITHER = 12, EQUAL = 29 };

    explicit BackupService(Device &device, uint32_t process = 1)
        : endpoint(device.Peer(Device::Pid(ARP_COMP_TYPE_RBS, process))), device(device)
    {
        endpoint.onMessage = [this](const board::Message &message) { Take(message); };
    }

    /// Puts an interface of the device under the profile, for its sub-interfaces too.
    void Cover(uint32_t ifIndex, uint32_t backupId = 0x01020304)
    {
        board::Management &management = device.Management();
        management.Create(ARP_SETTING_BACKUP_PROFILE, board::Record(12).U32(4, PROFILE).U32(8, 5));
        management.Create(ARP_SETTING_BACKUP_INTERFACE, board::Record(16).U32(4, PROFILE).U32(8, ifIndex).U32(12, 1));
        management.Create(ARP_SETTING_BACKUP_ID, board::Record(24).U32(4, PROFILE).U32(8, backupId));
    }

    void SetRole(Role role)
    {
        device.Peer(Device::Pid(ARP_COMP_TYPE_RGM, managersProcess))
            .Send(ARP_MSG_IID(ARP_SUBINTF_ARPI),
                  Wire().U16(28).U8(0).U8(7).Raw(board::Bytes(16)).U16(role).U16(4).U32(PROFILE));
        board::Run();
    }

    void Connect(BackupService &other)
    {
        peer = &other;
        other.peer = this;
        TellChannel();
        other.TellChannel();
    }

    void Disconnect()
    {
        BackupService *other = std::exchange(peer, nullptr);
        other->peer = nullptr;
        TellChannel();
        other->TellChannel();
    }

    bool IsConnected() const
    {
        return peer;
    }

    /// Tells the state of the channel (1) or the version (2).
    void Tell(uint16_t service, uint8_t value)
    {
        Send(5, Wire().U16(service).U16(16).U32(PROFILE).U16(5).U8(0).U8(value).Raw(board::Bytes(8)));
    }

    /// Any message: its type and what follows the head.
    void Send(uint8_t type, const board::Bytes &items)
    {
        endpoint.Send(
            ARP_MSG_IID(ARP_SUBINTF_RBS),
            Wire().U16(static_cast<uint16_t>(20 + items.size())).U8(0).U8(type).Raw(board::Bytes(16)).Raw(items));
    }

    uint8_t version = 101;  // that the two agree on
    bool answers = true;
    std::function<bool()> loses = [] { return false; };
    std::set<uint16_t> services;  // that the device is registered for
    board::Endpoint &endpoint;
    uint32_t managersProcess = 1;

private:
    void Take(const board::Message &message)
    {
        enum Type : uint8_t { REGISTER = 1, ADD = 3, REMOVE = 4, DATA = 6 };
        WireReader told(message.bytes.data(), message.bytes.size());
        const uint8_t type = told.U8(3);
        if (type == DATA) {
            TakeData(message.bytes);
        }
        if (!answers || (type != REGISTER && type != ADD && type != REMOVE)) {
            return;
        }
        if (type == REGISTER) {
            services.clear();
            expected = next = 1;
        }
        if (type == ADD) {
            wasUp = false;  // who registers is told how things stand
        }
        endpoint.Send(message.receiveId, Wire().U16(8).U8(ARP_MSG_FLAG_ACK).U8(type).U32(told.U32(4)));
        for (size_t item = 20; type != REGISTER && item < told.Length(); item += 20) {
            const uint16_t service = told.U16(item);
            type == ADD ? void(services.insert(service)) : void(services.erase(service));
        }
        TellChannel();
        if (peer) {
            peer->TellChannel();
        }
    }

    /// Each of the three ways has numbers of its own. A gap on the first one is reported, and all comes again.
    void TakeData(board::Bytes bytes)
    {
        const uint32_t number = WireReader(bytes.data(), bytes.size()).U32(AT_NUMBER);
        if (number != expected) {
            expected = 1;
            Send(8, Wire().U16(5));
            return;
        }
        expected++;
        const bool isSignOfLife = bytes.size() == 24;
        if (!peer || isSignOfLife) {
            return;
        }
        WireWriter(bytes.data(), bytes.size()).At(AT_NUMBER).U32(peer->next++);
        if (!loses()) {
            peer->endpoint.Send(ARP_MSG_IID(ARP_SUBINTF_RBS), bytes);
        }
    }

    /// There is a channel while both devices want it.
    void TellChannel()
    {
        const bool isUp = peer && services.size() == 2 && peer->services.size() == 2;
        if (std::exchange(wasUp, isUp) != isUp) {
            Tell(1, isUp ? 1 : 2);
            if (isUp) {
                Tell(2, version);
            }
        }
    }

    static constexpr size_t AT_NUMBER = 12;

    Device &device;
    BackupService *peer = nullptr;
    uint32_t expected = 1, next = 1;
    bool wasUp = false;
};

}  // namespace lab

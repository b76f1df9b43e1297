#pragma once

#include <functional>
#include <memory>
#include <string>

#include "device.h"
#include "mbuf_board.h"

namespace host {

/// A Linux network interface as one of the device's: ARP frames go both ways in batches, and the device hears when the
/// link or the interface's MAC changes.
class Cable {
public:
    /// Fails with a std::system_error.
    Cable(Device &device, const std::string &name, const std::string &address);
    ~Cable();
    Cable(const Cable &) = delete;
    Cable &operator=(const Cable &) = delete;

    /// Sends what the component has written since the last call.
    void Flush();

    /// Sees every ARP packet that comes in and goes out.
    std::function<void(const uint8_t *arp, bool goesOut)> onPacket;

    const uint32_t ifIndex;

private:
    struct Frames;

    void Receive();
    void Write(const board::Packet &packet);
    void Follow();

    Device &device;
    int packets = -1, links = -1;  // sockets
    std::unique_ptr<Frames> received, sent;
    board::Record ethernet;  // link information of a received frame, as it will be filled
};

}  // namespace host

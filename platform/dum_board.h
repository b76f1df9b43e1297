#pragma once

// Plays the access-user managers of a component.
//
//     auto &users = arp.Part<board::DataCollection>();
//     users.Receive(manager, 18, smoothBegin);                        // one item or control message, from its head on
//     for (const auto &report : users.TakeSent()) { report.bytes; }

#include "board.h"
#include "dum.h"

namespace board {

class DataCollection {
public:
    explicit DataCollection(Instance &instance);

    static constexpr uint32_t NOT_TAKEN = 0xFFFF0001;
    /// Hands an item to its decoder and gives the result, or 0 for a control message, or NOT_TAKEN.
    uint32_t Receive(uint32_t sender, uint32_t dataType, const Bytes &item);

    struct Sent {
        uint32_t destination;  // a component, or a type of components
        uint32_t dataType;
        Bytes bytes;
    };
    std::vector<Sent> TakeSent();
    std::vector<Bytes> acknowledged;  // control messages
    uint32_t room = 1024;             // that an encoder gets

    // ---- for the calls of dum.h

    struct Library {
        std::vector<DUM_DATA_ROW> rows;
        std::vector<DUM_CTRL_ROW> controlRows;
    };
    std::map<uintptr_t, Library> libraries;  // open ones by handle
    const uint32_t memory;                   // handle of the records

    using Encoder = std::function<uint32_t(uint8_t *buffer, uint32_t size, uint32_t *length)>;
    /// Sends what the encoder writes, if anything.
    uint32_t Send(uint32_t destination, uint32_t dataType, const Encoder &encode);

private:
    Instance &instance;
    std::vector<Sent> sent;
};

}  // namespace board

#pragma once

// The high-availability service of the platform: it tells a component its role, its standby and its partners' status.
//
//     auto &service = arp.Part<board::Availability>();
//     service.StartWork(board::PRIMARY);
//     service.NewStandby(standby.place.cid);
//     arp.Peer(0x24001).Leave();                   // told to the component when it has subscribed to this partner

#include <set>

#include "board.h"
#include "haf.h"

namespace board {

enum Role : uint16_t { PRIMARY = 0, STANDBY = 1 };

class Availability {
public:
    explicit Availability(Instance &instance);

    void StartWork(Role role = PRIMARY);
    void BecomePrimary();
    void StopPrimary();
    void NewStandby(uint32_t cid);
    void StandbyReady();
    void StandbyGone();
    void StopWork();
    /// Says what a subscription would; `reason` 4: the partner won't start again.
    void TellPartner(uint32_t pid, bool isThere, uint32_t reason = 0);

    uint32_t readyNotices = 0;      // times that the component called its standby ready
    std::set<uint32_t> subscribed;  // partners whose changes it is told

private:
    Instance &instance;
};

}  // namespace board

#pragma once

// Messages beside the entries are numbered. The standby sees by that what it lacks, and which of its records the
// primary has no more: those that aren't named when all that there is is told anew. A board of an older version has no
// numbers.

#include <cstdint>

/// The number after another one. None is 0.
uint32_t ARP_HA_NumberAfter(uint32_t number);

/// On the primary. Each process and each take-over begins elsewhere, so that the standby takes no number for an old one,
/// and with 16 bits that are 0, as on a standby that heard none.
struct ARP_HA_SENT {
    uint32_t last;       // message
    uint32_t toldSince;  // the first message of those that bring all that there is
};

/// On the standby.
struct ARP_HA_HEARD {
    uint32_t last;         // message; 0: none with a number
    uint32_t toldSince;    // as on the primary, once all of that is here
    uint32_t missedUntil;  // the first message after one that it lacks; 0: it lacks none

    /// A message came, and it could not be taken whole.
    void NoteReceived(uint32_t number);
    void NoteRefused();

    /// Whether it lacks some of the messages from `since` on, the last of which ends with these bits.
    bool Lacks(uint32_t since, uint16_t lastBits) const;

    /// Whether all was told since message `toldBy` named a record.
    bool IsGone(uint32_t toldBy) const;
};

#pragma once

// Messages beside the entries are numbered. The standby sees by that what it lacks, and which of its records the
// primary has no more: those that aren't named when all that there is is told anew. A board of an older version has no
// numbers.

#include <cstdint>

struct ARP_HA_NUMBERS {
    uint32_t last;         // sent, or received; 0: none
    uint32_t toldSince;    // the first message of those that bring all that there is; on the standby, once it has them
    uint32_t missedUntil;  // on the standby: the first message after one that it lacks; 0: it lacks none

    /// The number after the last one.
    uint32_t Next() const;

    /// On the standby: a message came, and it could not be taken whole.
    void NoteReceived(uint32_t number);
    void NoteRefused();

    /// Whether the standby lacks some of the messages from `since` on, the last of which ends with these bits.
    bool Lacks(uint32_t since, uint16_t lastBits) const;

    /// Whether all was told since message `toldBy` named a record.
    bool IsGone(uint32_t toldBy) const;
};

#pragma once

// Health records that are kept: run states and exceptions with their texts, and when each goes to the log.

#include <iterator>

#include "diagnostics/arp_bas_pads.h"

/// One value of a record's text. A number that stands where the text wants words is an IPv4 address.
struct ARP_PADS_VALUE {
    uint32_t number;
    const char *text;
};

/// The values of a record's text, in their order.
class ARP_PADS_VALUES {
public:
    ARP_PADS_VALUES(std::initializer_list<uint32_t> numbers)
    {
        for (uint32_t number : numbers) {
            Add(number);
        }
    }

    ARP_PADS_VALUES &Add(uint32_t number)
    {
        return Add(ARP_PADS_VALUE{number, nullptr});
    }

    ARP_PADS_VALUES &Add(const char *text)
    {
        return Add(ARP_PADS_VALUE{0, text});
    }

    ARP_PADS_VALUES &Add(const ARP_MAC &mac)
    {
        for (uint8_t byte : mac.byte) {
            Add(uint32_t{byte});
        }
        return *this;
    }

    ARP_PADS_VALUES &Add(const ZEL_SYSTIME &time)
    {
        return Add(uint32_t{time.month})
            .Add(uint32_t{time.day})
            .Add(uint32_t{time.hour})
            .Add(uint32_t{time.minute})
            .Add(uint32_t{time.second});
    }

    /// Values beyond the last one are 0.
    ARP_PADS_VALUE operator[](size_t index) const
    {
        return index < count_ ? value_[index] : ARP_PADS_VALUE{};
    }

private:
    ARP_PADS_VALUES &Add(ARP_PADS_VALUE value)
    {
        if (count_ < std::size(value_)) {
            value_[count_++] = value;
        }
        return *this;
    }

    ARP_PADS_VALUE value_[20] = {};
    size_t count_ = 0;
};

/// Record a run state or an exception, its times added to the values, and write it to the maintenance log when it is
/// due. `key` tells apart exceptions of one kind that last at the same time.
void ARP_PADS_RecordRunState(uint32_t runState, uint32_t phase, const ZEL_SYSTIME &time, const ARP_PADS_VALUES &values,
                             ARP_COMP_CB *ctx);
void ARP_PADS_RecordExcp(uint32_t type, uint32_t phase, const ARP_PADS_VALUES &values, uint64_t key, ARP_COMP_CB *ctx);

/// The record of a kind in one of the two lists, or null.
ARP_PADS_RECORD *ARP_PADS_FindRecord(const ARP_LIST &records, uint32_t type);

void ARP_PADS_FreeRecords(ARP_COMP_CB *ctx);

/// The name of an exception's kind, or null.
const char *ARP_PADS_GetExcpType(uint32_t type);

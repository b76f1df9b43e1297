#pragma once

// Displays that go out record by record, as many on a page as fit.

#include <array>
#include <cstring>
#include <type_traits>

#include "cmf.h"
#include "frame/wire.h"
#include "management/arp_bas_qry.h"

/// One page of a display that goes out record by record. `Place` is what the pages hand on to each other: where to go
/// on, zero on the first one.
///     ARP_QRY_Page<uint32_t> page(query, CLASS_ID);
///     uint32_t position = 0;
///     for (record : records) {
///         if (position++ >= page.from && !page.Show(Pack(record), position - 1, position)) {
///             break;
///         }
///     }
template <class Place>
class ARP_QRY_Page {
public:
    /// `room`: how many records it takes; 0: as many as the query asks for.
    ARP_QRY_Page(CMF_QUERY *query, uint32_t classId, uint32_t room = 0) : query_(query), classId_(classId), room_(room)
    {
        static_assert(std::is_trivially_copyable_v<Place>);
        result_ = room != 0 ? 0 : CMF_GetQueryNum(query->condition, &room_);
        if (CMF_GetOptionSize(query->request) == sizeof from) {
            std::memcpy(&from, CMF_GetOptionData(query->request), sizeof from);
        }
    }

    /// Not 0 when the query doesn't tell how many records it takes.
    uint32_t Result() const
    {
        return result_;
    }

    /// Shows a record. False when the page ends: the next one goes on at `again` when the answer refused the record, or
    /// at `next` when there is no room for another one.
    template <size_t Size>
    bool Show(const std::array<uint8_t, Size> &record, const Place &again, const Place &next)
    {
        if (room_ == 0) {
            return false;
        }
        if (CMF_AddRec(query_->answer, record.data(), Size, classId_) != 0) {
            if (count_ != 0) {  // one that takes not even the first never will
                ARP_QRY_GoOnAt(query_->answer, &again, sizeof again);
            }
            return false;
        }
        if (++count_ < room_) {
            return true;
        }
        ARP_QRY_GoOnAt(query_->answer, &next, sizeof next);
        return false;
    }

    Place from{};

private:
    CMF_QUERY *query_;
    uint32_t classId_;
    uint32_t room_, count_ = 0;
    uint32_t result_;
};

/// A record of an answer, written field by field at the offsets that management knows; the rest is zero.
template <size_t Size>
struct ARP_QRY_Record {
    std::array<uint8_t, Size> bytes{};

    HostWriter At(size_t offset)
    {
        HostWriter writer(bytes.data(), Size);
        writer.At(offset);
        return writer;
    }

    /// Seven bytes.
    void Time(size_t offset, const ZEL_SYSTIME &time)
    {
        At(offset).U16(time.year).U8(time.month).U8(time.day).U8(time.hour).U8(time.minute).U8(time.second);
    }
};

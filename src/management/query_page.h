#pragma once

// Displays that go out record by record, as many on a page as fit.

#include <array>
#include <cstring>
#include <span>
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
    /// `most`: how many records it takes; 0: as many as the query asks for.
    ARP_QRY_Page(CMF_QUERY *query, uint32_t classId, uint32_t most = 0) : room(most), query_(query), classId_(classId)
    {
        static_assert(std::is_trivially_copyable_v<Place>);
        result_ = room != 0 ? 0 : CMF_GetQueryNum(query->condition, &room);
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
    bool Show(std::span<const uint8_t> record, const Place &again, const Place &next)
    {
        if (room == 0) {
            return false;
        }
        if (!Add(record)) {
            isRefused_ = isEmpty_;
            if (!isEmpty_) {
                ARP_QRY_GoOnAt(query_->answer, &again, sizeof again);
            }
            return false;
        }
        if (room != 0) {
            return true;
        }
        ARP_QRY_GoOnAt(query_->answer, &next, sizeof next);
        return false;
    }

    /// The same where no page follows. False when the answer refused the record.
    bool Add(std::span<const uint8_t> record)
    {
        if (CMF_AddRec(query_->answer, record.data(), static_cast<uint32_t>(record.size()), classId_) != 0) {
            return false;
        }
        isEmpty_ = false;
        room--;
        return true;
    }

    /// True when the answer took not even the first record. Nothing follows then: it never will.
    bool IsRefused() const
    {
        return isRefused_;
    }

    Place from{};
    uint32_t room;  // for so many more records

private:
    CMF_QUERY *query_;
    uint32_t classId_;
    uint32_t result_;
    bool isEmpty_ = true, isRefused_ = false;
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

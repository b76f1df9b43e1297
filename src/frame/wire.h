#pragma once

// Bytes from and to the outside: read and written at checked offsets, never beyond their end.

#include <concepts>
#include <cstring>

#include "dms.h"
#include "frame/types.h"

enum class ByteOrder { Wire, Host };  // Wire: big-endian

/// Reads numbers and bytes at offsets of an area and never beyond it. What lies outside reads as zero and marks the
/// reader as failed, so that a handler reads all that it needs, asks once, and only then acts.
template <ByteOrder Order>
class ByteReader {
public:
    ByteReader() = default;

    ByteReader(const uint8_t *bytes, size_t length) : bytes_(bytes), length_(bytes ? length : 0) {}

    explicit ByteReader(const ZEL_MSG *message) : ByteReader(message, message ? DMS_MsgLenGet(message) : 0) {}

    uint8_t U8(size_t offset)
    {
        return Number<uint8_t>(offset);
    }

    uint16_t U16(size_t offset)
    {
        return Number<uint16_t>(offset);
    }

    uint32_t U32(size_t offset)
    {
        return Number<uint32_t>(offset);
    }

    uint64_t U64(size_t offset)
    {
        return Number<uint64_t>(offset);
    }

    ARP_MAC Mac(size_t offset)
    {
        ARP_MAC mac{};
        Copy(offset, mac.byte, sizeof mac.byte);
        return mac;
    }

    /// `count` bytes in place, or null when they do not all lie in the area.
    const uint8_t *Bytes(size_t offset, size_t count)
    {
        return Holds(offset, count) ? bytes_ + offset : nullptr;
    }

    void Copy(size_t offset, void *destination, size_t count)
    {
        if (const uint8_t *source = Bytes(offset, count)) {
            std::memcpy(destination, source, count);
        }
    }

    /// The area from `offset` on, at most `count` bytes; an area that would pass the end fails this reader.
    ByteReader Part(size_t offset, size_t count)
    {
        return Holds(offset, count) ? ByteReader(bytes_ + offset, count) : ByteReader();
    }

    ByteReader From(size_t offset)
    {
        return offset <= length_ ? Part(offset, length_ - offset) : Part(offset, 0);
    }

    const uint8_t *Data() const
    {
        return bytes_;
    }

    size_t Length() const
    {
        return length_;
    }

    /// False once anything outside the area was asked for.
    explicit operator bool() const
    {
        return !failed_;
    }

private:
    bool Holds(size_t offset, size_t count)
    {
        if (offset <= length_ && count <= length_ - offset) {
            return true;
        }
        failed_ = true;
        return false;
    }

    template <class T>
    T Number(size_t offset)
    {
        if (!Holds(offset, sizeof(T))) {
            return 0;
        }
        if constexpr (Order == ByteOrder::Host) {
            T value;
            std::memcpy(&value, bytes_ + offset, sizeof value);
            return value;
        } else {
            T value = 0;
            for (size_t i = 0; i < sizeof(T); i++) {
                value = static_cast<T>((static_cast<uint64_t>(value) << 8) | bytes_[offset + i]);
            }
            return value;
        }
    }

    const uint8_t *bytes_ = nullptr;
    size_t length_ = 0;
    bool failed_ = false;
};

using WireReader = ByteReader<ByteOrder::Wire>;
using HostReader = ByteReader<ByteOrder::Host>;

/// Walks the items {u16 type, u16 length of the value, value} of an area:
/// `for (WireItems items(area); items.Next();) use(items.type, items.value);`
/// An item that passes the end of the area ends the walk.
template <ByteOrder Order>
class ItemWalk {
public:
    explicit ItemWalk(ByteReader<Order> area) : area_(area) {}

    bool Next()
    {
        if (area_.Length() - next_ < 4) {
            return false;
        }
        type = area_.U16(next_);
        const uint16_t length = area_.U16(next_ + 2);
        value = area_.Part(next_ + 4, length);
        if (!area_) {
            return false;
        }
        next_ += 4 + size_t{length};
        return true;
    }

    /// True when an item passed the end of the area.
    bool Broken() const
    {
        return !area_;
    }

    uint16_t type = 0;
    ByteReader<Order> value;

private:
    ByteReader<Order> area_;
    size_t next_ = 0;
};

using WireItems = ItemWalk<ByteOrder::Wire>;
using HostItems = ItemWalk<ByteOrder::Host>;

/// Writes numbers and bytes one after the other into a given room and never beyond it. What does not fit is left out
/// as a whole and marks the writer as failed.
template <ByteOrder Order>
class ByteWriter {
public:
    ByteWriter(uint8_t *bytes, size_t room) : bytes_(bytes), room_(bytes ? room : 0) {}

    explicit ByteWriter(ZEL_MSG *message) : ByteWriter(message, message ? DMS_MsgLenGet(message) : 0) {}

    ByteWriter &U8(uint8_t value)
    {
        return Number(value);
    }

    ByteWriter &U16(uint16_t value)
    {
        return Number(value);
    }

    ByteWriter &U32(uint32_t value)
    {
        return Number(value);
    }

    ByteWriter &U64(uint64_t value)
    {
        return Number(value);
    }

    ByteWriter &Mac(const ARP_MAC &mac)
    {
        return Bytes(mac.byte, sizeof mac.byte);
    }

    ByteWriter &Bytes(const void *source, size_t count)
    {
        if (Take(count)) {
            std::memcpy(bytes_ + next_ - count, source, count);
        }
        return *this;
    }

    ByteWriter &Zeros(size_t count)
    {
        if (Take(count)) {
            std::memset(bytes_ + next_ - count, 0, count);
        }
        return *this;
    }

    /// Goes on at another offset: to fill a length in later, or to skip bytes that are zero already.
    ByteWriter &At(size_t offset)
    {
        if (offset <= room_) {
            next_ = offset;
        } else {
            failed_ = true;
        }
        return *this;
    }

    size_t Length() const
    {
        return next_;
    }

    size_t Room() const
    {
        return room_ - next_;
    }

    explicit operator bool() const
    {
        return !failed_;
    }

private:
    bool Take(size_t count)
    {
        if (failed_ || count > room_ - next_) {
            failed_ = true;
            return false;
        }
        next_ += count;
        return true;
    }

    template <std::unsigned_integral T>
    ByteWriter &Number(T value)
    {
        if (!Take(sizeof value)) {
            return *this;
        }
        uint8_t *place = bytes_ + next_ - sizeof value;
        if constexpr (Order == ByteOrder::Host) {
            std::memcpy(place, &value, sizeof value);
        } else {
            for (size_t i = 0; i < sizeof value; i++) {
                place[i] = static_cast<uint8_t>(value >> (8 * (sizeof value - 1 - i)));
            }
        }
        return *this;
    }

    uint8_t *bytes_;
    size_t room_;
    size_t next_ = 0;
    bool failed_ = false;
};

using WireWriter = ByteWriter<ByteOrder::Wire>;
using HostWriter = ByteWriter<ByteOrder::Host>;

/*
 * Reads and writes numbers, bytes and texts at offsets of a packed record. Two templates serve all
 * widths of numbers: writing first makes the record long enough, reading takes the bytes that
 * exist. Numbers are copied bytewise, so offsets need no alignment.
 */
#include "record.h"

#include <algorithm>
#include <cstring>

namespace board {

namespace {

template <class T>
T Read(const Record &record, size_t offset)
{
    T value = 0;
    if (offset < record.size()) {
        // A number may be cut by the end: in a record of 6 bytes, a U32 at 4 gets two bytes and
        // keeps 0 in the others.
        std::memcpy(&value, &record[offset], std::min(sizeof value, record.size() - offset));
    }
    return value;
}

template <class T>
Record &Write(Record &record, size_t offset, T value)
{
    record.resize(std::max(record.size(), offset + sizeof value));
    std::memcpy(&record[offset], &value, sizeof value);
    return record;
}

}  // namespace

Record &Record::U8(size_t offset, uint8_t value)
{
    return Write(*this, offset, value);
}

Record &Record::U16(size_t offset, uint16_t value)
{
    return Write(*this, offset, value);
}

Record &Record::U32(size_t offset, uint32_t value)
{
    return Write(*this, offset, value);
}

Record &Record::Raw(size_t offset, const Bytes &bytes)
{
    resize(std::max(size(), offset + bytes.size()));
    std::ranges::copy(bytes, begin() + offset);
    return *this;
}

uint8_t Record::U8(size_t offset) const
{
    return Read<uint8_t>(*this, offset);
}

uint16_t Record::U16(size_t offset) const
{
    return Read<uint16_t>(*this, offset);
}

uint32_t Record::U32(size_t offset) const
{
    return Read<uint32_t>(*this, offset);
}

Bytes Record::Raw(size_t offset, size_t length) const
{
    // The result has the full length asked for, however little the record holds.
    Bytes part(length);
    if (offset < size()) {
        std::copy_n(begin() + offset, std::min(length, size() - offset), part.begin());
    }
    return part;
}

std::string Record::Text(size_t offset) const
{
    // An offset behind the end gives an empty text, and a text without a zero byte ends with the
    // record.
    const auto start = begin() + std::min(offset, size());
    return {start, std::find(start, end(), 0)};
}

}  // namespace board

#pragma once

#include "board.h"

namespace board {

/// A packed record with numbers in host order. It grows with what is written, and reads as 0 behind its end.
class Record : public Bytes {
public:
    using Bytes::Bytes;
    Record(Bytes bytes) : Bytes(std::move(bytes)) {}

    Record &U8(size_t offset, uint8_t value);
    Record &U16(size_t offset, uint16_t value);
    Record &U32(size_t offset, uint32_t value);
    Record &Raw(size_t offset, const Bytes &bytes);
    uint8_t U8(size_t offset) const;
    uint16_t U16(size_t offset) const;
    uint32_t U32(size_t offset) const;
    Bytes Raw(size_t offset, size_t length) const;
    /// The text at the offset, up to its zero byte.
    std::string Text(size_t offset) const;
};

}  // namespace board

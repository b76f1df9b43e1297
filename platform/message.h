#pragma once

// What stands in front of a message's first byte. For the platform's own sources.

#include "board.h"

struct MessageHead {
    uint32_t length = 0;  // allocated, or delivered
    uint32_t sender = 0, receiver = 0;
    uint16_t receiveId = 0;
    bool received = false;  // then it is the layer's to free
    std::any attached;
};

inline MessageHead &HeadOf(const ZEL_MSG *message)
{
    return *const_cast<MessageHead *>(reinterpret_cast<const MessageHead *>(message) - 1);
}

/// A message in the books of the instance; null when it could not be allocated.
ZEL_MSG *NewMessage(board::Instance &instance, uint32_t length, const char *file, uint32_t line);
void FreeMessage(ZEL_MSG *message);

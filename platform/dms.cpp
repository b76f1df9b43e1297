#include "dms.h"

#include <new>

#include "message.h"

namespace {

/// The books in which messages of one component stand, apart from its own memory.
struct Messages {
    uint32_t handle = 0;
};

uint32_t Head(const ZEL_MSG *message, uint32_t MessageHead::*field)
{
    return message == nullptr ? 0 : HeadOf(message).*field;
}

ZEL_MSG *Alloc(const char *call, uint32_t destination, uint32_t length, const char *file, uint32_t line)
{
    return board::Refused(call, destination) ? nullptr : NewMessage(board::Here(), length, file, line);
}

/// Whether the component may give this message away: its own, and not yet sent or freed.
bool IsItsOwn(const ZEL_MSG *message, const char *call)
{
    if (message != nullptr && board::IsAllocated(&HeadOf(message)) && !HeadOf(message).received) {
        return true;
    }
    board::Here().AddFault(std::string(call) + " of a message that isn't the component's");
    return false;
}

}  // namespace

ZEL_MSG *NewMessage(board::Instance &instance, uint32_t length, const char *file, uint32_t line)
{
    Messages &messages = instance.Part<Messages>();
    if (messages.handle == 0) {
        messages.handle = board::NewMemoryHandle(instance, "messages");
    }
    void *memory = board::Allocate(messages.handle, sizeof(MessageHead) + length, file, line);
    if (memory == nullptr) {
        return nullptr;
    }
    MessageHead *head = new (memory) MessageHead;
    head->length = length;
    return reinterpret_cast<ZEL_MSG *>(head + 1);
}

void FreeMessage(ZEL_MSG *message)
{
    MessageHead &head = HeadOf(message);
    head.~MessageHead();
    ZEL_Free_F(&head);
}

ZEL_MSG *ZEL_MsgAlloc_F(uint32_t pid, uint32_t length, const char *file, uint32_t line)
{
    return Alloc("ZEL_MsgAlloc_F", 0, length, file, line);
}

ZEL_MSG *ZEL_MsgFlowCtrlAlloc_F(uint32_t pid, uint32_t destination, uint32_t length, const char *file, uint32_t line)
{
    board::Endpoint *peer = board::Here().FindPeer(destination);
    if (peer != nullptr && !peer->TakesMessages()) {
        return nullptr;
    }
    return Alloc("ZEL_MsgFlowCtrlAlloc_F", destination, length, file, line);
}

ZEL_MSG *DMS_MsgAllocWithCategory(uint32_t pid, uint32_t length, uint32_t category)
{
    return Alloc("DMS_MsgAllocWithCategory", 0, length, __FILE__, __LINE__);
}

uint32_t ZEL_SEND_MSG(uint32_t destination, uint32_t kind, uint32_t receiveId, ZEL_MSG *message, uint32_t length)
{
    if (!IsItsOwn(message, "ZEL_SEND_MSG")) {
        return 1;
    }
    MessageHead &head = HeadOf(message);
    const bool fits = length <= head.length;
    board::Message out{.destination = destination, .kind = kind, .receiveId = receiveId & 0xFFFF};
    if (fits) {
        out.bytes.assign(message, message + length);
        out.attached = std::move(head.attached);
    } else {
        board::Here().AddFault("ZEL_SEND_MSG of more bytes than the message has");
    }
    FreeMessage(message);
    return !fits || board::Refused("ZEL_SEND_MSG", destination) ? 1 : board::Here().Send(std::move(out));
}

void DMS_MsgFree(ZEL_MSG *message)
{
    if (message != nullptr && IsItsOwn(message, "DMS_MsgFree")) {
        FreeMessage(message);
    }
}

uint32_t DMS_MsgLenGet(const ZEL_MSG *message)
{
    return Head(message, &MessageHead::length);
}

uint32_t DMS_MsgSendCidGet(const ZEL_MSG *message)
{
    return Head(message, &MessageHead::sender);
}

uint32_t DMS_MsgRecvCidGet(const ZEL_MSG *message)
{
    return Head(message, &MessageHead::receiver);
}

void DMS_MsgRecvCidSet(ZEL_MSG *message, uint32_t cid)
{
    HeadOf(message).receiver = cid;
}

uint16_t DMS_MsgRecvIidGet(const ZEL_MSG *message)
{
    return message == nullptr ? 0 : HeadOf(message).receiveId;
}

uint8_t DMS_ZEL_MSG_GET_INTF(const ZEL_MSG *message)
{
    return DMS_MsgRecvIidGet(message) >> 8;
}

uint8_t DMS_ZEL_MSG_GET_SUB_INTF(const ZEL_MSG *message)
{
    return DMS_MsgRecvIidGet(message) & 0xFF;
}

void DMS_ZEL_MSG_SET_INTF(ZEL_MSG *message, uint8_t code)
{
    HeadOf(message).receiveId = code << 8 | DMS_ZEL_MSG_GET_SUB_INTF(message);
}

void DMS_ZEL_MSG_SET_SUB_INTF(ZEL_MSG *message, uint8_t code)
{
    HeadOf(message).receiveId = (DMS_MsgRecvIidGet(message) & 0xFF00) | code;
}

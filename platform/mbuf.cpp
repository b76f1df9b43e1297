/*
 * Simulates the packet buffers of a component, from arrival or creation to sending or destruction.
 * Each component instance has one Packets, which owns its buffers; a buffer is either waiting on a
 * pipe, in the component's hands, or on the spare list. A non-null `file` marks the component's
 * hands, and both the misuse check and the leak report rest on it. Receive queues a packet that
 * MBUF_MultiRecv_fl hands over; a created one needs MBUF_TokenAlloc_fl before MBUF_Send_fl. Both
 * paths end in Packets::Free, which also returns the token.
 */
#include "mbuf.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "mbuf_board.h"
#include "sock_board.h"

namespace {

constexpr uint32_t FAILED = 1;

#ifdef __SANITIZE_ADDRESS__
constexpr size_t MOST_SPARE = 0;  // so that the use of a freed buffer is noticed
#else
constexpr size_t MOST_SPARE = 1024;
#endif

// Spares Packets::Here the lookup on each call. It must not outlive its object, because Here reads
// the instance through it; the destructor therefore resets it.
board::Packets *lastUsed = nullptr;

}  // namespace

namespace board {

// ---- what a packet carries

void ControlInfo::Clear()
{
    // Visits only the kinds whose bit is set, as `written & (written - 1)` drops the lowest one.
    // From binary 1010 it clears record 1, then record 3, and ends at 0.
    for (; written != 0; written &= written - 1) {
        records[std::countr_zero(written)].clear();
    }
}

Packet &Packet::AddLink(uint16_t kind, size_t size, Record record)
{
    // `size` includes the 4 bytes of kind and length, so it must be at least 4. The length stored
    // in the record leaves them out.
    record.resize(size);
    record.U16(0, kind).U16(2, size - 4);
    Record &links = info[MBUF_INFO_LINK];
    // The first record starts at 4, behind the head of the whole area. A record of 12 bytes gives
    // a stored total of 12; one of 8 added after it starts at 16 and makes the total 20.
    links.Raw(std::max<size_t>(links.size(), 4), record);
    links.U16(0, 1).U16(2, links.size() - 4);
    return *this;
}

Record Packet::Link(uint16_t kind) const
{
    const Record &links = info[MBUF_INFO_LINK];
    for (size_t at = 4, size = 0; at < links.size(); at += size) {
        // The stored length lacks the record's own 4-byte head, so they are added back to reach
        // the next record. The first record of a kind wins, and the result is a copy including its
        // head.
        size = links.U16(at + 2) + 4;
        if (links.U16(at) == kind) {
            return links.Raw(at, size);
        }
    }
    return {};
}

void Packet::Clear()
{
    static_cast<PacketFields &>(*this) = {};
    data.clear();
    common.reset();
    info.Clear();
    if (!tlvs.empty()) {
        tlvs.clear();
    }
    diagnosisMark.clear();
    socketControl.clear();
}

// ---- the buffers of one component

Packets::Packets(Instance &instance) : instance(instance)
{
    instance.buffersWaiting = [this](uint32_t pipe) { return waiting[pipe].count; };
    instance.AtDestruction([this](std::vector<std::string> &left) { Forget(left); });
}

Packets::~Packets()
{
    lastUsed = nullptr;
}

Packets &Packets::Here()
{
    Instance &instance = board::Here();
    if (lastUsed == nullptr || &lastUsed->instance != &instance) {
        lastUsed = &instance.Part<Packets>();
    }
    return *lastUsed;
}

Packet &Packets::Receive(uint32_t pipe)
{
    MBUF *buffer = Take();
    buffer->Common();
    // Until TakeWaiting sets `file`, the buffer doesn't count as the component's and isn't
    // reported as left over. An empty queue is recognised by its count, since `last` may still
    // point to a buffer taken long ago.
    Queue &queue = waiting[pipe];
    (queue.count == 0 ? queue.first : queue.last->next) = buffer;
    queue.last = buffer;
    ++queue.count;
    instance.AnnouncePackets(pipe);
    return *buffer;
}

std::vector<Packet> Packets::TakeSent()
{
    // Leaves the list empty, so each sent packet is handed out once.
    return std::exchange(sent, {});
}

MBUF *Packets::New(size_t length, const char *file, uint32_t line)
{
    MBUF *buffer = Take();
    buffer->file = file;
    buffer->line = line;
    buffer->data.resize(length);
    buffer->Common();
    return buffer;
}

void Packets::Free(MBUF *buffer)
{
    // The token goes back to its pipe however the buffer ends, whether sent, refused or destroyed.
    if (buffer->tokenOf != nullptr) {
        ++buffer->tokenOf->tokens;
    }
    if (spareCount >= MOST_SPARE) {
        // Once enough spares are kept, the buffer is deleted. The last one moves into its gap,
        // which avoids shifting the list: with 5 buffers and place 1, the one at 4 gets place 1
        // and the list shrinks to 4.
        const size_t place = buffer->place;
        all.back()->place = place;
        std::swap(all[place], all.back());
        all.pop_back();
        return;
    }
    buffer->Clear();
    buffer->token = 0;
    buffer->tokenOf = nullptr;
    // From here on IsInUse turns the buffer down, so a second destroy of a spare buffer becomes a
    // fault and doesn't put it on the list twice.
    buffer->file = nullptr;
    buffer->next = std::exchange(spare, buffer);
    ++spareCount;
}

MBUF *Packets::TakeWaiting(uint32_t pipe, uint32_t *count, const char *file, uint32_t line)
{
    Queue &queue = waiting[pipe];
    MBUF *first = queue.first, *last = nullptr;
    *count = std::min<size_t>(*count, queue.count);
    // `*count` has by now been lowered to what is there: asking for 10 with 3 waiting gives 3.
    queue.count -= *count;
    for (uint32_t taken = 0; taken < *count; ++taken) {
        last = queue.first;
        queue.first = last->next;
        last->file = file;
        last->line = line;
    }
    if (last == nullptr) {
        return nullptr;
    }
    // Cuts the chain off from the buffers still waiting, which would otherwise be reachable from
    // the component's last one.
    last->next = nullptr;
    return first;
}

void Packets::Send(MBUF *buffer, uint32_t pipe)
{
    buffer->pipe = pipe;
    // The callback comes first because recording moves the contents out. Only the Packet part is
    // moved; the token and place that Free needs stay in the buffer.
    if (onSent) {
        onSent(*buffer);
    }
    if (instance.recordsSent) {
        sent.push_back(std::move(*buffer));
    }
    Free(buffer);
}

MBUF *Packets::Take()
{
    if (spare == nullptr) {
        MBUF *buffer = all.emplace_back(std::make_unique<MBUF>()).get();
        buffer->owner = this;
        // Free relies on `place` being the buffer's index in `all`.
        buffer->place = all.size() - 1;
        return buffer;
    }
    --spareCount;
    MBUF *buffer = std::exchange(spare, spare->next);
    // A buffer from the spare list still links to the next spare. It may become the tail of a
    // queue, so the link has to go.
    buffer->next = nullptr;
    return buffer;
}

void Packets::Forget(std::vector<std::string> &left)
{
    for (const auto &buffer : all) {
        // Buffers still held by the component are reported with the place where it got them. The
        // queues and the spare list point into `all`, so they are emptied along with it.
        if (buffer->file != nullptr) {
            left.push_back("a packet buffer at " + std::string(buffer->file) + ":" + std::to_string(buffer->line));
        }
    }
    waiting.clear();
    spare = nullptr;
    spareCount = 0;
    all.clear();
}

}  // namespace board

using board::Packets;

namespace {

/// False, and a fault, when the component gives away what it no longer has.
bool IsInUse(const MBUF *buffer, const char *call)
{
    if (buffer != nullptr && buffer->file != nullptr) {
        return true;
    }
    board::Here().AddFault(std::string(call) + " of a packet buffer that isn't the component's");
    return false;
}

}  // namespace

// ---- receiving and sending

uint32_t MBUF_MultiRecv_fl(uint32_t pipe, MBUF **chain, uint32_t *count, uint32_t *discard, MBUF_RECV_ENTRY *table,
                           const char *file, uint32_t line)
{
    // A refusal leaves the results untouched. An empty pipe is no failure: it gives 0 with a null
    // chain and a count of 0.
    if (board::Refused("MBUF_MultiRecv_fl", pipe)) {
        return FAILED;
    }
    *discard = Packets::Here().discards;
    *chain = Packets::Here().TakeWaiting(pipe, count, file, line);
    return 0;
}

MBUF *MBUF_GetNextPktPtr(const MBUF *buffer)
{
    return buffer->next;
}

void MBUF_SetNextPktPtr(MBUF *buffer, MBUF *next)
{
    buffer->next = next;
}

MBUF *MBUF_CreateForControlPacket_fl(uint32_t twentyFour, uint32_t length, uint32_t one, uint32_t memHandle,
                                     const char *file, uint32_t line)
{
    const bool refused = board::Refused("MBUF_CreateForControlPacket_fl", memHandle);
    return refused ? nullptr : Packets::Here().New(length, file, line);
}

void MBUF_Destroy_fl(MBUF *buffer, const char *file, uint32_t line)
{
    if (buffer != nullptr && IsInUse(buffer, "MBUF_Destroy_fl")) {
        buffer->owner->Free(buffer);
    }
}

uint32_t MBUF_TokenAlloc_fl(uint32_t id, MBUF *buffer, uint32_t memHandle, const char *file, uint32_t line)
{
    // A buffer holds one token at most, so a second request fails. Pipes must be open and have a
    // token left; sockets have none to count, and just the id is noted.
    if (board::Refused("MBUF_TokenAlloc_fl", id) || buffer->token != 0) {
        return FAILED;
    }
    if (!board::IsSocket(id)) {
        board::Pipe *pipe = board::Here().FindPipe(id);
        if (pipe == nullptr || pipe->state != board::Pipe::OPEN || pipe->tokens == 0) {
            return FAILED;
        }
        --pipe->tokens;
        buffer->tokenOf = pipe;
    }
    buffer->token = id;
    return 0;
}

uint32_t MBUF_Send_fl(uint32_t id, MBUF *buffer, void *workArea, const char *file, uint32_t line)
{
    // A buffer that isn't the component's is not freed here, since it may already be on the spare
    // list.
    if (!IsInUse(buffer, "MBUF_Send_fl")) {
        return FAILED;
    }
    // The pipe may have closed after the token was taken, so its state is looked at again. This
    // failure, like a wrong id, still consumes the buffer.
    const bool isClosed = buffer->tokenOf != nullptr && buffer->tokenOf->state != board::Pipe::OPEN;
    if (board::Refused("MBUF_Send_fl", id) || buffer->token != id || isClosed) {
        buffer->owner->Free(buffer);
        return FAILED;
    }
    buffer->owner->Send(buffer, id);
    return 0;
}

// ---- contents

uint8_t *MBUF_GetData(const MBUF *buffer)
{
    return buffer->data.empty() ? nullptr : const_cast<uint8_t *>(buffer->data.data());
}

uint32_t MBUF_GetTotalDataLength(const MBUF *buffer)
{
    return buffer->data.size();
}

uint32_t MBUF_CopyDataFromBufferToMBuf(MBUF *buffer, uint32_t offset, const void *data, uint32_t length)
{
    const size_t size = buffer->data.size();
    // Comparing the offset first keeps `size - offset` from wrapping. With 10 bytes of data, 3
    // bytes at offset 8 are refused, as only 2 fit; the data never grows here.
    if (board::Refused("MBUF_CopyDataFromBufferToMBuf") || offset > size || length > size - offset) {
        return FAILED;
    }
    // An empty copy at the very end passes the check, but there is no element at that offset to
    // take the address of.
    if (length > 0) {
        std::memcpy(&buffer->data[offset], data, length);
    }
    return 0;
}

uint32_t MBUF_CreateControlInfo_fl(MBUF *buffer, uint32_t kind, uint32_t length, const char *file, uint32_t line)
{
    // Common information is kept in a field of its own, so it can't be created as a record. For
    // other kinds, existing contents are replaced by zeros.
    if (board::Refused("MBUF_CreateControlInfo_fl", kind) || kind == MBUF_INFO_COMMON ||
        kind >= board::ControlInfo::KINDS) {
        return FAILED;
    }
    buffer->info[kind].assign(length, 0);
    return 0;
}

void *MBUF_GetControlInfo(const MBUF *buffer, uint32_t kind)
{
    if (kind == MBUF_INFO_COMMON) {
        return buffer->common ? const_cast<MBUF_COMMON_INFO *>(&*buffer->common) : nullptr;
    }
    return const_cast<uint8_t *>(buffer->info.Find(kind));
}

const uint8_t *MBUF_GetControlTlvInfo(const MBUF *buffer, uint32_t group, uint32_t type)
{
    const auto tlv = buffer->tlvs.find({group, type});
    return tlv == buffer->tlvs.end() ? nullptr : tlv->second.data();
}

uint32_t MBUF_SetTlvInfo_fl(MBUF *buffer, const uint16_t tlv[2], uint32_t memHandle, const char *file, uint32_t line)
{
    if (board::Refused("MBUF_SetTlvInfo_fl", memHandle)) {
        return FAILED;
    }
    // The record holds just the pair itself, 4 bytes in all, and replaces an earlier TLV with the
    // same pair.
    buffer->tlvs[{tlv[0], tlv[1]}] = board::Record().U16(0, tlv[0]).U16(2, tlv[1]);
    return 0;
}

uint32_t MBUF_GetProductProtoType(const MBUF *buffer, uint32_t *type)
{
    if (board::Refused("MBUF_GetProductProtoType")) {
        return FAILED;
    }
    *type = buffer->productProtocol;
    return 0;
}

void MBUF_SetFlag(MBUF *buffer, uint32_t flags)
{
    buffer->flags |= flags;
}

void MBUF_SetFlag2(MBUF *buffer, uint32_t flags)
{
    buffer->flags2 |= flags;
}

uint32_t MBUF_TestFlag2(const MBUF *buffer, uint32_t flags)
{
    return buffer->flags2 & flags;
}

void MBUF_SetVrId(MBUF *buffer, uint32_t vrId)
{
    buffer->vrId = vrId;
}

void MBUF_SetProtoType(MBUF *buffer, uint32_t type)
{
    buffer->protocol = type;
}

void MBUF_SetDirectionType(MBUF *buffer, uint32_t direction)
{
    buffer->direction = direction;
}

void MBUF_SetPktPriority(MBUF *buffer, uint32_t priority)
{
    buffer->priority = priority;
}

void MBUF_SetSendIfIndex(MBUF *buffer, uint32_t ifIndex)
{
    buffer->sendIfIndex = ifIndex;
}

void MBUF_SetReceiveIfIndex(MBUF *buffer, uint32_t ifIndex)
{
    buffer->receiveIfIndex = ifIndex;
}

void MBUF_SetStackDebugForApp_fl(MBUF *buffer, const void *mark, uint32_t pid, uint32_t memHandle, const char *file,
                                 uint32_t line)
{
    constexpr size_t LENGTH = 20;
    const auto *bytes = static_cast<const uint8_t *>(mark);
    // Copies the mark, so the caller's bytes needn't outlive the call, but 20 of them must be
    // readable.
    buffer->diagnosisMark.assign(bytes, bytes + LENGTH);
}

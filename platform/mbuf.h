#pragma once

// Packet buffers: one data area, control information by kind, TLVs by a pair of numbers, flags and a few fields.

#include "zel.h"

struct MBUF;
struct MBUF_RECV_ENTRY {
    uint32_t word;
    void *buffer;
};
struct MBUF_COMMON_INFO {                                      // control information 0; offsets at the right
    uint32_t word0, vrId, word8, receiveIfIndex, portIfIndex;  // 0 to 19
    uint8_t rest20[32];
    uint32_t word52, commonWord;  // 52, 56
    uint8_t rest60[6], linkKind, rest67[9];
    uint32_t vlanOrBdId;  // 76
    uint8_t one, zero;
    uint16_t opcodeBits;  // 82: low 12 bits 1, high 4 the opcode
};
static_assert(sizeof(MBUF_COMMON_INFO) == 84);

constexpr uint32_t MBUF_INFO_COMMON = 0, MBUF_INFO_LINK = 1, MBUF_INFO_MPLS = 3, MBUF_INFO_IPV6 = 8,
                   MBUF_INFO_L2VPN = 17, MBUF_INFO_POLICY = 18, MBUF_INFO_SEND = 20;
constexpr uint32_t MBUF_FLAG_OUTGOING = 4;  // first flag word
constexpr uint32_t MBUF_FLAG2_RECEIVED_COPY = 0x1, MBUF_FLAG2_TIME_UPDATE = 0x40000, MBUF_FLAG2_LINK_2 = 0x80000,
                   MBUF_FLAG2_RECEIVE_IF = 0x100000, MBUF_FLAG2_LINK_4 = 0x800000, MBUF_FLAG2_REPLY_SENT = 0x1000000,
                   MBUF_FLAG2_PSEUDOWIRE = 0x10000000;

/// Gives a chain of at most `*count` buffers that wait on a pipe. Each is the caller's, who destroys it: unread when
/// `*discard` is not 0.
uint32_t MBUF_MultiRecv_fl(uint32_t pipe, MBUF **chain, uint32_t *count, uint32_t *discard, MBUF_RECV_ENTRY *table,
                           ZEL_HERE);
MBUF *MBUF_GetNextPktPtr(const MBUF *buffer);
void MBUF_SetNextPktPtr(MBUF *buffer, MBUF *next);
/// A buffer with zeroed data and zeroed common information, or null.
MBUF *MBUF_CreateForControlPacket_fl(uint32_t twentyFour, uint32_t length, uint32_t one, uint32_t memHandle, ZEL_HERE);
void MBUF_Destroy_fl(MBUF *buffer, ZEL_HERE);
/// Takes one of the pipe's tokens for the buffer, without which it can't be sent. A refused buffer stays the caller's.
uint32_t MBUF_TokenAlloc_fl(uint32_t pipe, MBUF *buffer, uint32_t memHandle, ZEL_HERE);
/// Takes the buffer in every case.
uint32_t MBUF_Send_fl(uint32_t pipe, MBUF *buffer, void *workArea, ZEL_HERE);

uint8_t *MBUF_GetData(const MBUF *buffer);  // all of it in one piece; null when there is none
uint32_t MBUF_GetTotalDataLength(const MBUF *buffer);
uint32_t MBUF_CopyDataFromBufferToMBuf(MBUF *buffer, uint32_t offset, const void *data, uint32_t length);
uint32_t MBUF_CreateControlInfo_fl(MBUF *buffer, uint32_t kind, uint32_t length, ZEL_HERE);
void *MBUF_GetControlInfo(const MBUF *buffer, uint32_t kind);                              // or null
const uint8_t *MBUF_GetControlTlvInfo(const MBUF *buffer, uint32_t group, uint32_t type);  // from its head, or null
uint32_t MBUF_SetTlvInfo_fl(MBUF *buffer, const uint16_t tlv[2], uint32_t memHandle, ZEL_HERE);
uint32_t MBUF_GetProductProtoType(const MBUF *buffer, uint32_t *type);
void MBUF_SetFlag(MBUF *buffer, uint32_t flags);  // adds bits, as the next one does
void MBUF_SetFlag2(MBUF *buffer, uint32_t flags);
uint32_t MBUF_TestFlag2(const MBUF *buffer, uint32_t flags);  // non-zero when set
void MBUF_SetVrId(MBUF *buffer, uint32_t vrId);
void MBUF_SetProtoType(MBUF *buffer, uint32_t type);
void MBUF_SetDirectionType(MBUF *buffer, uint32_t direction);
void MBUF_SetPktPriority(MBUF *buffer, uint32_t priority);
void MBUF_SetSendIfIndex(MBUF *buffer, uint32_t ifIndex);
void MBUF_SetReceiveIfIndex(MBUF *buffer, uint32_t ifIndex);
void MBUF_SetStackDebugForApp_fl(MBUF *buffer, const void *mark, uint32_t pid, uint32_t memHandle, ZEL_HERE);

#pragma once

// What the device sends to its backup peer: changes of its entries, in the format that both agreed on. V1 has a message
// for each; V2 and VerQ pack them, and tell where a full transfer begins and ends.

#include "backup/arp_bas_rbp.h"
#include "frame/message.h"

struct ARP_IFNET;

/// Messages with data: their kind is the byte at offset 40.
enum ARP_RBP_DATA_KIND : uint8_t {
    ARP_RBP_DATA_V1 = 1,
    ARP_RBP_DATA_ENTRIES = 0x81,
    ARP_RBP_DATA_REQUESTS = 0x82,
    ARP_RBP_DATA_REQUEST_ACK = 0x83,
    ARP_RBP_DATA_VERQ = 0x86,
};
constexpr size_t ARP_RBP_AT_KIND = 40;

/// What a V2 block of no entries tells instead, and what a VerQ block does.
constexpr uint8_t ARP_RBP_MARK_BEGIN = 1, ARP_RBP_MARK_END = 2;
enum ARP_RBP_VERQ_CODE : uint16_t {
    ARP_RBP_VERQ_UPDATES = 0,
    ARP_RBP_VERQ_DELETIONS = 1,
    ARP_RBP_VERQ_END = 2,
    ARP_RBP_VERQ_BEGIN = 3,  // updates that open a full transfer
};

/// True when the profile has a channel to its peer and both know how to talk.
bool ARP_RBPADP_IsRBCondValid(const ARP_RBP_CB *profile);

/// The interface that was bound to the profile last, or null.
ARP_IFNET *ARP_RBPADP_GetFirstBindIf(const ARP_RBP_CB *profile);

/// Sends what waits: requests, then changes, as many as a second takes.
void ARP_RBPADP_ProcSndData(ARP_COMP_CB *ctx);

/// The remote backup service, or 0.
uint32_t ARP_RBPADP_GetServicePid(ARP_COMP_CB *ctx);

/// A message for the service, or null while it takes none.
ZEL_MSG *ARP_RBPADP_FlowCtrlMalloc(uint32_t pid, uint32_t length, ARP_COMP_CB *ctx);

/// Completes the head of a message with data, numbers it and sends its first `length` bytes.
uint32_t ARP_RBPADP_SendDataMsg(ARP_OutMessage &message, uint32_t length, uint32_t pid, ARP_COMP_CB *ctx);

constexpr uint32_t ARP_RBP_LONGEST_MSG = 1450;  // that holds several entries or requests

/// A message with data of a profile. `body` stands behind its kind.
struct ARP_RBP_DATA_MSG {
    ARP_RBP_DATA_MSG(const ARP_RBP_CB *profile, uint8_t kind, uint32_t longest, uint32_t servicePid,
                     ARP_COMP_CB *context)
        : message(ARP_RBPADP_FlowCtrlMalloc(servicePid, longest, context)),
          pid(servicePid),
          ctx(context),
          body(message.Write())
    {
        body.At(20).U16(8).U16(16).U32(profile->RbpIndex).U16(ARP_RBP_FOR_ARP).Zeros(10).U8(kind);
    }

    explicit operator bool() const
    {
        return static_cast<bool>(message);
    }

    /// Writes lengths and counts, which are known only at the end.
    WireWriter At(size_t offset) const
    {
        return message.Write().At(offset);
    }

    uint16_t Length() const
    {
        return static_cast<uint16_t>(body.Length());
    }

    /// Sends what was written.
    uint32_t Send()
    {
        return ARP_RBPADP_SendDataMsg(message, Length(), pid, ctx);
    }

    ARP_OutMessage message;
    const uint32_t pid;
    ARP_COMP_CB *const ctx;
    WireWriter body;
};

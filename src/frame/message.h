#pragma once

// The numbers that address a message, the walk through its blocks, and how one is built and sent.

#include "frame/wire.h"
#include "zel.h"

/// The interface of a message: the service platform, configuration, other components.
constexpr uint8_t ARP_MSG_INTF_SSP = 0, ARP_MSG_INTF_SMP = 1, ARP_MSG_INTF_CTL = 3;

/// The sub-interface of a message: which family of partners it comes from or goes to.
enum ARP_MSG_SUBINTF : uint8_t {
    ARP_SUBINTF_RM = 0,
    ARP_SUBINTF_IFM = 9,
    ARP_SUBINTF_FES = 14,
    ARP_SUBINTF_ARPI = 38,  // our own service
    ARP_SUBINTF_FEI = 39,
    ARP_SUBINTF_ARP_HA = 70,
    ARP_SUBINTF_JOB = 77,
    ARP_SUBINTF_LDM = 100,
    ARP_SUBINTF_L2VPN = 103,
    ARP_SUBINTF_EUM = 114,
    ARP_SUBINTF_RBS = 144,
    ARP_SUBINTF_LLA = 149,
    ARP_SUBINTF_VSTM = 176,
    ARP_SUBINTF_DFS = 220,
    ARP_SUBINTF_SSP_HA = 32,  // these two on interface 0
    ARP_SUBINTF_SSP_DBG = 36,
};

/// Receive ids of the platform's own messages.
constexpr uint16_t ARP_IID_TIMER = 3, ARP_IID_FLOWCTRL = 7, ARP_IID_PIPE = 8;

/// The receive id of a message to another component.
constexpr uint32_t ARP_MSG_IID(uint8_t subInterface)
{
    return uint32_t{ARP_MSG_INTF_CTL} << 8 | subInterface;
}

constexpr uint8_t ARP_MSG_FLAG_ACK = 0x80;  // in byte 2 of a message; its type is byte 3
constexpr size_t ARP_MSG_AT_FLAG = 2, ARP_MSG_AT_TYPE = 3;

/// A message as far as its first two bytes tell, never beyond its end. Empty when it tells more than it has or less
/// than `shortest`: drop it then.
WireReader ARP_MSG_Read(const ZEL_MSG *message, size_t shortest = 4);

/// Walks the blocks of a message that holds several, each with its own head: `block` reaches as far as it tells.
/// A block that tells less than its head of 8 bytes, or more than is left, ends the walk.
class ARP_BlockWalk {
public:
    explicit ARP_BlockWalk(const ZEL_MSG *message) : rest_(message) {}

    bool Next();

    /// True when the walk ended before the message did.
    bool Broken() const
    {
        return broken_;
    }

    uint8_t Flag()
    {
        return block.U8(ARP_MSG_AT_FLAG);
    }

    uint8_t Type()
    {
        return block.U8(ARP_MSG_AT_TYPE);
    }

    WireReader block;

private:
    WireReader rest_;
    bool broken_ = false;
};

/// True when who sent the message may send on its sub-interface. Drop it otherwise, without an answer.
bool ARP_MSG_IsFromPartner(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Sends the first `length` bytes of a message. It is gone, whatever comes back.
[[nodiscard]] uint32_t ARP_MSG_Send(ZEL_MSG *message, uint32_t destination, uint8_t subInterface, uint32_t length,
                                    uint32_t kind = ZEL_SEND_USUAL);

/// A message on its way out: zeroed, then written, then sent. Given back when it isn't sent.
///     ARP_OutMessage message(ZEL_MsgAlloc_F(ctx->CompPid, 24));
///     if (!message) return ...;
///     message.Write().U16(24).U8(0).U8(type);
///     return message.Send(pid, ARP_SUBINTF_IFM);
class ARP_OutMessage {
public:
    explicit ARP_OutMessage(ZEL_MSG *allocated);
    ~ARP_OutMessage();
    ARP_OutMessage(const ARP_OutMessage &) = delete;
    ARP_OutMessage &operator=(const ARP_OutMessage &) = delete;

    explicit operator bool() const
    {
        return message_ != nullptr;
    }

    ZEL_MSG *Get() const
    {
        return message_;
    }

    WireWriter Write() const
    {
        return WireWriter(message_);
    }

    /// Sends the first `length` bytes, all with 0. The message is gone, whatever comes back.
    [[nodiscard]] uint32_t Send(uint32_t destination, uint8_t subInterface, uint32_t length = 0,
                                uint32_t kind = ZEL_SEND_USUAL);

private:
    ZEL_MSG *message_;
};

#pragma once

// The packet service: applications have packets sent, probes made and gateways watched, and hear what came of it.

#include "dux.h"
#include "frame/list.h"
#include "frame/wire.h"
#include "zel.h"

struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;

/// The type of the service's messages, and of the items in them.
constexpr uint8_t ARP_PKT_SRV_MESSAGE = 6;
enum ARP_PKT_SRV_ITEM : uint16_t {
    ARP_PKT_SRV_REQUEST = 8,  // and the answer to one
    ARP_PKT_SRV_CANCEL = 9,
    ARP_PKT_SRV_L2VPN_PACKET = 13,
};

/// `SrvType`: what an application asks for. Of relay, stack and gateway the first one counts.
enum ARP_PKT_SRV_TYPE : uint32_t {
    ARP_PKT_SRV_PACED = 0x1,  // sent in its turn; the message is acknowledged
    ARP_PKT_SRV_WAIT = 0x2,   // tell the answer
    ARP_PKT_SRV_TABLE = 0x4,  // from the table when it is known
    ARP_PKT_SRV_RELAY = 0x8,  // see the gratuitous packets of pseudowires
    ARP_PKT_SRV_STACK = 0x10,
    ARP_PKT_SRV_GATEWAY = 0x20,
    ARP_PKT_SRV_SOCKET = 0x80,
};

enum ARP_PKT_SRV_ATTRIBUTE : uint32_t {
    ARP_PKT_SRV_NO_MAC = 0x1,
    ARP_PKT_SRV_BRIDGE_VSI = 0x2,  // BridgeID is a VSI; with the other bit an EVPN instance
    ARP_PKT_SRV_WHEN_DOWN = 0x4,
    ARP_PKT_SRV_GRATUITOUS = 0x8,
    ARP_PKT_SRV_LINK_ETH_4 = 0x10,
    ARP_PKT_SRV_LINK_BRIDGE = 0x20,
    ARP_PKT_SRV_BRIDGE_EVPN = 0x40,
    ARP_PKT_SRV_SAME_MAC = 0x80,  // the table answers only with DstMac
};

enum ARP_PKT_SRV_RESULT : uint32_t {
    ARP_PKT_SRV_RESOLVED = 1,
    ARP_PKT_SRV_NO_REPLY = 2,
    ARP_PKT_SRV_UNREACHABLE = 3,
};

/// What an application asks for, and what it is told.
struct ARP_PKT_SRV_REQ {
    static constexpr uint16_t LENGTH = 88;  // in a message, without what is appended

    uint32_t SrvType;  // ARP_PKT_SRV_TYPE
    uint32_t AttFlag;  // ARP_PKT_SRV_ATTRIBUTE
    uint8_t PktType;   // the operation of the packet
    uint32_t Vs, Vrf, If;
    uint32_t BridgeID;
    uint32_t SrcIp, DstIp;  // DstIp: the address to resolve
    ARP_MAC SrcMac, DstMac;
    uint16_t CeVid, PeVid;
    uint32_t PrunePort;
    uint16_t SendTimes;
    uint16_t ExpireTime;  // seconds
    uint32_t Result;      // ARP_PKT_SRV_RESULT
    uint8_t ExtendInfo[20];
    uint16_t appendTlvLen;
    WireReader appended;  // what lies behind it in the message; in an answer appendTlvLen bytes
};

/// Who asked, and the two words by which it knows its request.
struct ARP_PKT_SRV_REQUESTER {
    uint32_t Pid, SequenceNo, InstanceId;
    bool operator==(const ARP_PKT_SRV_REQUESTER &) const = default;
};

/// One of the last messages from and to applications.
struct ARP_PKT_SRV_RECORD {
    ARP_LINK link;
    uint32_t Direction;  // ARP_PKT_SRV_SENT, ARP_PKT_SRV_RECEIVED
    uint32_t Pid;
    uint32_t SrcIp, DstIp, SrvType, AttFlag, If, Result;
    ZEL_SYSTIME time;
};

constexpr uint32_t ARP_PKT_SRV_SENT = 1, ARP_PKT_SRV_RECEIVED = 2;

struct ARP_PKT_SRV_BLOCK {
    DUX_RBT_TREE nodes;  // addresses that applications wait for
    ARP_LIST records;    // ARP_PKT_SRV_RECORD, newest first

    /// Packets that leave in their turn.
    struct {
        ARP_LIST nodes;  // newest first
        uintptr_t timer;
        uint64_t lastTick;    // milliseconds
        uint8_t period;       // ticks of the current window
        uint16_t periodSent;  // what they spent
        uint32_t mallocErr, received, sent, timerInvalid;
    } cache;

    uint32_t atOnce;  // packets of repeated requests that may still leave in this message's call

    ARP_LIST gateways;  // that applications have watched, by pid

    /// Who announces its stack through us, where, and the extension {u16 type, u16 length, data} of the packets.
    struct {
        uint32_t Pid;
        uint32_t IfIndex;
        uint32_t extensionLength;
        uint8_t *extension;
        uintptr_t timer;
    } stack;
};

uint32_t ARP_PKT_SRV_Init(ARP_COMP_CB *ctx);
uint32_t ARP_PKT_SRV_DeInit(ARP_COMP_CB *ctx);

/// An application has gone: forgets all that it asked for, without a word.
uint32_t ARP_PKT_SRV_DelByPid(uint32_t pid, ARP_COMP_CB *ctx);

/// An application asks for a packet or a probe.
uint32_t ARP_PKT_SRV_ProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Sees every received reply: one may be what an application waits for.
void ARP_PKT_SRV_ProcArpPkt(uint32_t ifIndex, uint32_t fromL2vpn, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                            ARP_COMP_CB *ctx);

/// True while an application waits for the packet's sender.
bool ARP_PKT_SRV_CheckSrvNode(const ARP_IFNET *ifnet, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                              ARP_COMP_CB *ctx);

/// Tells an application what became of its request. It waits for that: keep what could not be sent.
[[nodiscard]] uint32_t ARP_PKT_SRV_SendReplyMsg(const ARP_PKT_SRV_REQ &reply, const ARP_PKT_SRV_REQUESTER &to,
                                                ARP_COMP_CB *ctx);

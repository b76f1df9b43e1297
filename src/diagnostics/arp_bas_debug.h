#pragma once

// Debugging: who wants to see which packets and events, and the lines that are written for them.

#include "context.h"
#include "frame/text.h"

struct ARP_BD_NODE;
struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_VLAN_NODE;
struct ARP_VR_NODE;

/// What can be debugged, one bit each, in VRs, interfaces, VLANs and bridge domains.
enum ARP_DEBUG_TYPE : uint8_t {
    ARP_DEBUG_PACKET = 1,
    ARP_DEBUG_PROCESS = 2,
    ARP_DEBUG_PROXY_IN_VLAN = 4,
    ARP_DEBUG_PROXY_BETWEEN_VLANS = 8,
    ARP_DEBUG_ERROR = 16,
    ARP_DEBUG_EVENT = 32,
    ARP_DEBUG_REMOTE_BACKUP = 64,
    ARP_DEBUG_MESSAGE = 128,
};

/// The switches of a VR.
struct ARP_VR_DEBUG {
    uint8_t DbgFlag;    // ARP_DEBUG_TYPE
    uint8_t IpDbgFlag;  // the kinds that are on for an address
    uint8_t IpFilter;   // 1: only for IpAddr
    uint32_t IpAddr;
};

struct ARP_DEBUG_BLOCK {
    /// Every kind that may be on anywhere. A kind that is missing here is off, whatever the object.
    uint8_t openKinds;
};

/// Asks the switches of the given objects, null ones aside; inside ARP_Debug_IsDgbOpen. Cold: so the compiler takes all
/// that is done for debugging alone out of a packet's way, which barely fits into the processor's cache.
[[gnu::cold]] bool ARP_Debug_IsOpenFor(const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_BD_NODE *bd,
                                       uint32_t kinds, uint32_t vrId, ARP_COMP_CB *ctx);
[[gnu::cold]] bool ARP_Debug_IsOpenForExt(uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t kinds, uint32_t vrId,
                                          ARP_COMP_CB *ctx);

/// True when one of the kinds is on for the VR or one of the objects, and for steps of the processing also while
/// somebody follows an address in the VR. Ask before a text is built: it costs one test while nobody debugs. The second
/// takes an interface index, whose VR then counts, and the id of a VLAN or bridge domain; 0 stands for none.
inline bool ARP_Debug_IsDgbOpen(const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_BD_NODE *bd,
                                uint32_t kinds, uint32_t vrId, ARP_COMP_CB *ctx)
{
    return (ctx->debug->openKinds & kinds) && ARP_Debug_IsOpenFor(ifnet, vlan, bd, kinds, vrId, ctx);
}

inline bool ARP_Debug_IsDgbOpenExt(uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t kinds, uint32_t vrId,
                                   ARP_COMP_CB *ctx)
{
    return (ctx->debug->openKinds & kinds) && ARP_Debug_IsOpenForExt(ifIndex, vlanOrBdId, kinds, vrId, ctx);
}

/// The interface's VR, 0 without one.
uint32_t ARP_Debug_GetVrIndexByIf(const ARP_IFNET *ifnet);

/// Write a line when its kind is on for the interface, for the VLAN or bridge domain, or for the VR.
void ARP_Debug_Event(uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t vrId, const char *text, ARP_COMP_CB *ctx);
void ARP_Debug_Error(uint32_t ifIndex, uint32_t vlanOrBdId, uint32_t vrId, const char *text, ARP_COMP_CB *ctx);

/// The same with a text to format, which is done only when somebody reads it; cut at 255 characters.
#define ARP_Debug_EventText(ifIndex, vlanOrBdId, vrId, ctx, ...)                            \
    (ARP_Debug_IsDgbOpenExt(ifIndex, vlanOrBdId, ARP_DEBUG_EVENT, vrId, ctx)                \
         ? ARP_Debug_Event(ifIndex, vlanOrBdId, vrId, ARP_Text<256>(__VA_ARGS__).text, ctx) \
         : void())
#define ARP_Debug_ErrorText(ifIndex, vlanOrBdId, vrId, ctx, ...)                            \
    (ARP_Debug_IsDgbOpenExt(ifIndex, vlanOrBdId, ARP_DEBUG_ERROR, vrId, ctx)                \
         ? ARP_Debug_Error(ifIndex, vlanOrBdId, vrId, ARP_Text<256>(__VA_ARGS__).text, ctx) \
         : void())

/// A step of the processing: the address, a module's tag and the detail. Where steps are off, who follows the address
/// alone still gets it.
void ARP_Debug_Process(const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_BD_NODE *bd, uint32_t ipAddr,
                       const char *tag, const char *detail, uint32_t vrId, ARP_COMP_CB *ctx);

/// A step in a VR, and on an interface, which may be null. The text is formatted only when somebody reads it.
#define ARP_Debug_ProcessVrText(ifnet, vrId, ipAddr, tag, ctx, ...)                                            \
    (ARP_Debug_IsDgbOpen(ifnet, nullptr, nullptr, ARP_DEBUG_PROCESS, vrId, ctx)                                \
         ? ARP_Debug_Process(ifnet, nullptr, nullptr, ipAddr, tag, ARP_Text<256>(__VA_ARGS__).text, vrId, ctx) \
         : void())
#define ARP_Debug_ProcessText(ifnet, ipAddr, tag, ctx, ...) \
    ARP_Debug_ProcessVrText(ifnet, ARP_Debug_GetVrIndexByIf(ifnet), ipAddr, tag, ctx, __VA_ARGS__)

constexpr uint32_t ARP_DEBUG_SENT = 0, ARP_DEBUG_RECEIVED = 1;

/// The fields of a packet; the second finds out for a received one what it belongs to.
void ARP_Debug_Packet(const ARP_IFNET *ifnet, const ARP_VLAN_NODE *vlan, const ARP_BD_NODE *bd, uint32_t direction,
                      const ARP_PKT_HDR *packet, uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_Debug_LinkPacket(const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Writes a packet whose switch was asked already.
void ARP_Debug_Packet_Out(uint32_t vrId, uint32_t direction, const ARP_PKT_HDR *packet, const char *filter,
                          ARP_COMP_CB *ctx);

constexpr uint32_t ARP_PROXY_DBG_BETWEEN_VLANS = 1, ARP_PROXY_DBG_IN_VLAN = 2;  // the proxy kind
constexpr uint32_t ARP_PROXY_DBG_REQUESTED = 1, ARP_PROXY_DBG_ANSWERED = 2;     // the case

/// A proxy decision on the packet's target address.
void APR_Debug_Proxy(const ARP_IFNET *ifnet, uint32_t ipAddr, uint32_t proxyKind, uint32_t proxyCase, uint32_t vrId,
                     ARP_COMP_CB *ctx);

/// A message from a partner or to it.
void ARP_Debug_EventForMsg(uint32_t direction, uint32_t peerPid, const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// An update of an entry in remote backup; the next number is its deletion.
enum ARP_DEBUG_RB_KIND : uint32_t {
    ARP_DEBUG_RB_SEND_V1 = 0,
    ARP_DEBUG_RB_SEND_V2 = 2,
    ARP_DEBUG_RB_RECEIVE_V1 = 4,
    ARP_DEBUG_RB_RECEIVE_V2 = 6,
};

/// Remote backup: an entry and a message.
void ARP_Debug_RB_Entry(uint32_t kind, const ARP_IFNET *ifnet, uint32_t ipAddr, const ARP_MAC *mac, uint32_t vlan,
                        uint32_t ceVlan, uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_Debug_RB_Msg(const char *text, ARP_COMP_CB *ctx);

#define ARP_Debug_RB_MsgText(ctx, ...)                                               \
    (ARP_Debug_IsDgbOpen(nullptr, nullptr, nullptr, ARP_DEBUG_REMOTE_BACKUP, 0, ctx) \
         ? ARP_Debug_RB_Msg(ARP_Text<256>(__VA_ARGS__).text, ctx)                    \
         : void())

/// Switch kinds on (undo 0) or off. The address of an interface's switch filters its packets.
void ARP_Debug_SetDbgAll(uint32_t kinds, uint32_t undo, uint32_t vrId, ARP_COMP_CB *ctx);
void ARP_Debug_SetDbgByIp(uint32_t vrId, uint32_t ipAddr, uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx);
void ARP_Debug_SetDbgByVlan(uint32_t vlanId, uint32_t vrId, uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx);
void ARP_Debug_SetDbgByIfIndex(uint32_t ifIndex, uint32_t kinds, uint32_t undo, uint32_t ipAddr, uint32_t filter,
                               ARP_COMP_CB *ctx);
void ARP_Debug_SetDbgByBD(uint32_t bdId, uint32_t vrId, uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx);

/// Switches kinds off (undo 1) in every VR and interface; VLANs and bridge domains keep theirs.
void ARP_Debug_setDbgAllVr(uint32_t kinds, uint32_t undo, ARP_COMP_CB *ctx);

void ARP_PUB_DEBUG_Init(ARP_VR_NODE *vr);
void ARP_PUB_DEBUG_DeInit(ARP_VR_NODE *vr);

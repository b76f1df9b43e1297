#pragma once

// ARP packets of bridge domains: what is learnt from them, and whether they are answered or sent on to the members.

#include "dux.h"
#include "frame/tree.h"
#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_TBL_ENTRY;
struct ARP_VR_NODE;

// ---- packets

/// Sees every received packet of a bridge domain; the protocol engine goes on with it in any case.
uint32_t ARP_NVO3_ReceiveArpPkt(const ARP_PKT_HDR *packet, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Sends a packet on to all members of its bridge domain but one. 0: sent.
uint32_t ARP_NVO3_BroadCastArpPkt(const ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, uint32_t excludedIfIndex,
                                  const ARP_LINK_INFO *received, ARP_COMP_CB *ctx);

/// 1 when the bridge domain is a layer-2 proxy on a product that floods in hardware.
uint32_t ARP_NVO3_IsForEVPNProxy(const ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

/// The resolved entry that the bridge domain's layer-3 interface has for an address, or null.
ARP_TBL_ENTRY *ARP_NVO3_FindGatewayEntry(const ARP_BD_NODE *bd, uint32_t ipAddr, ARP_COMP_CB *ctx);

// ---- what others tell of hosts

/// Apply one host that the host-route service told: of an ordinary bridge domain, and of EVPN.
void ARP_NVO3_BSUPP_ProcUpdate(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);
void ARP_NVO3_HostInfo_ProcUpdate(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// The same for one that it withdrew.
void ARP_NVO3_BSUPP_ProcDel(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);
void ARP_NVO3_HostInfo_ProcDelete(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// Their steps for a new host and a known one, which the standby takes alone.
void ARP_NVO3_BSUPP_ProcAdd(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);
void ARP_NVO3_BSUPP_ChooseProcChg(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);
void ARP_NVO3_HostInfo_ProcChg(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Another device announced the address of a local host: asks whether that is still there.
void ARP_NVO3_HostInfo_ProcDetect(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, const ARP_BSUPP_NODE *host,
                                  ARP_COMP_CB *ctx);

/// 1 when a host must be probed again because another device announced it.
uint32_t ARP_NVO3_BSUPP_IsProcDetect(const ARP_TBL_ENTRY *entry, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// Deletes the suppression host of a local entry or address.
void ARP_NVO3_DeleBdSuppNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

// ---- how local hosts age

/// Gives a local host its full time; does nothing for others, and on the standby.
void ARP_NVO3_BSUPP_AddorUpdAgeTimer(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Looks again in five seconds whether a host that was announced elsewhere is local.
void ARP_NVO3_CreateDetectTimer(const ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Asks a local host whether it is there. False when there is no way out now.
bool ARP_NVO3_L2Proxy_ArpDetectPkt(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// A question left the VR's constant-rate list, or found no way out there. It may be the gateway's for a layer-2 host.
void ARP_NVO3_QuestionLeftList(const ARP_IFNET *gateway, uint32_t hostIp, bool wasSent, ARP_COMP_CB *ctx);

/// Probes the layer-2 hosts behind an interface that came up or got an address.
void ARP_NVO3_DetectL2LocalBSuppTbl(ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

// ---- alarms on hosts that move

/// Whose moves between devices an alarm is about.
struct ARP_HOST_ALARM_KEY {
    uint32_t vrId;
    uint32_t bdId;
    uint32_t hostIp;

    auto operator<=>(const ARP_HOST_ALARM_KEY &) const = default;
};

enum ARP_HOST_MOVE : uint16_t { ARP_HOST_MOVED_AWAY = 0, ARP_HOST_MOVED_HERE = 1, ARP_HOST_CHANGED_PORT = 2 };
enum ARP_HOST_ALARM_STATE : uint32_t { ARP_HOST_COUNTING = 0, ARP_HOST_RAISE_AGAIN = 1, ARP_HOST_RAISED = 2 };

/// A host that moved. It is counted in the VR's conflicts and, once it moved too often, stands among its alarms.
struct ARP_HOST_ALARM_NODE {
    DUX_RBT_NODE node;
    ARP_HOST_ALARM_KEY key;
    ARP_MAC firstMac, secondMac;  // before the move and after it; of a host that came here the other way round
    uint32_t count;
    uint16_t kind;  // ARP_HOST_MOVE, the last one
    uint16_t threshold;
    uint32_t state;      // ARP_HOST_ALARM_STATE
    uint32_t raiseTime;  // second; 0: never raised
    uintptr_t timer;     // of the period in which moves are counted
    uint32_t firstIfIndex, secondIfIndex;
    uint32_t peerIpv4;
    uint8_t peerIpv6[16];
    uint8_t isStatic;
    uint8_t peerFamily;  // 4 or 16
    uint8_t flags;       // 0x1: raised again and again until the host goes
};

inline uint32_t ARP_NVO3_HostChgAlarmKeyCmp(const ARP_HOST_ALARM_NODE &alarm, const ARP_HOST_ALARM_KEY &key)
{
    return ARP_RBT_CompareValue(alarm.key, key);
}

/// Finds and walks the conflicts of a VR, and its alarms.
using ARP_HOST_ALARM_TREE = ARP_RBT<&ARP_HOST_ALARM_NODE::node, ARP_NVO3_HostChgAlarmKeyCmp>;

/// Counts a host's move when the new image differs in place from what was known. The host may be an image too.
void ARP_NVO3_DealHostAlarm(ARP_VR_NODE *vr, const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image,
                            const ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// The same for a host that is new but whose address the bridge domain's interface knows.
void ARP_NVO3_HostConflictProcForBSuppAdd(const ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// An alarm as the primary board told it.
ARP_HOST_ALARM_NODE *ARP_NVO3_SearchHostChgAlarmNode(const ARP_VR_NODE *vr, const ARP_HOST_ALARM_KEY *key,
                                                     ARP_COMP_CB *ctx);
ARP_HOST_ALARM_NODE *ARP_NVO3_ProcHostAlarmAdd(ARP_VR_NODE *vr, const ARP_HOST_ALARM_NODE *image, ARP_COMP_CB *ctx);
ARP_HOST_ALARM_NODE *ARP_NVO3_ProcHostAlarmChg(ARP_HOST_ALARM_NODE *alarm, const ARP_HOST_ALARM_NODE *image,
                                               ARP_COMP_CB *ctx);

/// Timer: sends the host-change alarms of a VR (ARP_VR_NODE) that wait.
void ARP_NVO3_SendAlarmTimeout(uintptr_t vr, uintptr_t unused, ARP_COMP_CB *ctx);

/// The alarm timer of a VR starts: every alarm counts as raised now.
void ARP_NVO3_BatchUpdateAlarmTime(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_NVO3_ClearDfsHostConflictAlarm(uint32_t vrId, uint32_t bdId, uint32_t hostIp, ARP_COMP_CB *ctx);
void ARP_NVO3_DelAllHostAlarmNode(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_NVO3_DelAllHostConflictNode(ARP_VR_NODE *vr, ARP_COMP_CB *ctx);
void ARP_NVO3_DelChgAlarmNode(ARP_VR_NODE *vr, const ARP_HOST_ALARM_KEY *key, ARP_COMP_CB *ctx);

#pragma once

// A host that keeps moving, between ports here or between this device and others, is reported.

#include "dux.h"
#include "frame/types.h"
#include "overlay/arp_bas_bd.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_VR_NODE;

/// Ends the alarms on hosts of the bridge domain that moved.
void ARP_BD_DelChgAlarmByBD(ARP_BD_NODE *bd, ARP_COMP_CB *ctx);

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
    uint32_t toldBy;     // on the standby: the primary's last message that named it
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

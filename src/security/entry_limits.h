#pragma once

// How many hosts may be learnt: on an interface, in a VLAN on it, in a VR and in all. In a full table a new one takes
// the place of the oldest incomplete entry, or isn't learnt.

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_IF_TBL_LIMIT;
struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;

/// 0 when the limits of interface and VLAN let another host be learnt.
uint32_t ARP_SEC_PROTOCOL_PUB_CheckArpLimit(const ARP_TBL_DATA *newData, uint32_t ipAddr, ARP_IFNET *ifnet,
                                            ARP_COMP_CB *ctx);

/// Whether the oldest incomplete entry may go when there is no room otherwise.
enum ARP_SEC_ROOM : uint32_t { ARP_SEC_MAKE_ROOM = 0, ARP_SEC_KEEP_INCOMPLETE = 1 };

/// 0 when there is room for another entry: on the interface, in the component and in the VR. The second asks for the
/// component alone, also for entries on no interface.
uint32_t ARP_SEC_PUB_CheckArpSpec(uint32_t room, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_SEC_PUB_CheckArpComponentEntrySpec(uint32_t room, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// 0 grants a management interface room above the full table, for 16 hosts on all of them together.
uint32_t ARP_SEC_PUB_CheckArpSpecForMngIf(ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx);

/// The limit of an interface, or of a VLAN on it; null when there is none.
ARP_IF_TBL_LIMIT *ARP_SEC_PUB_GetArpLimit(uint32_t ifIndex, uint16_t vlanId, ARP_COMP_CB *ctx);

/// Counts a learnt host in (`add` 1) or out (0) of its limit and raises or clears the alarm.
void ARP_SEC_PUB_CalLimitLearnNum(uint32_t add, uint32_t ifIndex, uint16_t vlanId, ARP_COMP_CB *ctx);

/// 0 when the limits let an entry take new data, which may tell of another port or VLAN; 1 refuses.
uint32_t ARP_SEC_PUB_UpdateBDTbl_CheckLimit(const ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData, ARP_IFNET *ifnet,
                                            ARP_COMP_CB *ctx);

/// The number of hosts at which a limit's alarm is raised, and that at which it is cleared.
uint32_t ARP_SEC_GetArpLimitAlarmValue(uint32_t percent, uint32_t limit, ARP_COMP_CB *ctx);
uint32_t ARP_SEC_GetArpLimitRecoverValue(uint32_t percent, uint32_t limit);

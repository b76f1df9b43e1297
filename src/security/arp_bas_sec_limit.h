#pragma once

#include "frame/types.h"

struct ARP_IFNET;
struct ARP_IF_TBL_LIMIT;
struct ARP_TBL_DATA;
struct ARP_TBL_ENTRY;

/// 0 when the limits of interface and VLAN let another host be learnt.
uint32_t ARP_SEC_PROTOCOL_PUB_CheckArpLimit(const ARP_TBL_DATA *newData, uint32_t ipAddr, ARP_IFNET *ifnet,
                                            ARP_COMP_CB *ctx);

/// 0 when the component, the VR or the interface has room for another entry of this type.
uint32_t ARP_SEC_PUB_CheckArpSpec(uint32_t type, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_SEC_PUB_CheckArpDynamicEntrySpec(uint32_t type, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
uint32_t ARP_SEC_PUB_CheckArpComponentEntrySpec(uint32_t type, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

/// 0 grants a management interface room above the full table.
uint32_t ARP_SEC_PUB_CheckArpSpecForMngIf(ARP_IFNET *ifnet, uint32_t type, ARP_COMP_CB *ctx);

/// The limit of an interface, or of a VLAN on it; null when there is none.
ARP_IF_TBL_LIMIT *ARP_SEC_PUB_GetArpLimit(uint32_t ifIndex, uint16_t vlanId, ARP_COMP_CB *ctx);

/// Counts a learnt host in (`add` 1) or out (0) of its limit and raises or clears the alarm.
void ARP_SEC_PUB_CalLimitLearnNum(uint32_t add, uint32_t ifIndex, uint16_t vlanId, ARP_COMP_CB *ctx);

/// The same for the hosts of a bridge domain, which may change their VLAN; the check answers 1 to refuse.
uint32_t ARP_SEC_PUB_UpdateBDTbl_CheckLimit(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData, ARP_IFNET *ifnet,
                                            ARP_COMP_CB *ctx);
uint32_t ARP_SEC_PUB_UpdateBDTbl_CalLimit(ARP_TBL_ENTRY *entry, const ARP_TBL_DATA *newData, ARP_IFNET *ifnet,
                                          uint32_t mode, ARP_COMP_CB *ctx);

/// The number of hosts at which a limit's alarm is raised, and that at which it is cleared.
uint32_t ARP_SEC_GetArpLimitAlarmValue(uint32_t percent, uint32_t limit, ARP_COMP_CB *ctx);
uint32_t ARP_SEC_GetArpLimitRecoverValue(uint32_t percent, uint32_t limit);

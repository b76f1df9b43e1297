#pragma once

// Configuration of the alarms on packets dropped for DHCP snooping, and the display of their numbers.

#include "cmf.h"

/// From how many drops on the user is told, for the device, an interface, a VLAN, both, and a bridge domain.
uint32_t ARP_FEI_Create_GlobalAlarm(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Del_GlobalAlarm(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Create_AlarmByIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Del_AlarmByIf(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Create_AlarmByVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Del_AlarmByVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Create_AlarmByIfVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Del_AlarmByIfVlan(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Create_AlarmByBd(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);
uint32_t ARP_FEI_Del_AlarmByBd(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// An interface moves to another VR, and what is counted for it with it.
void ARP_FEI_FollowIf(uint32_t ifIndex, uint32_t from, uint32_t to, ARP_COMP_CB *ctx);

/// Shows the counted drops, and clears them.
uint32_t ARP_FEI_ProcGetDhcpAlarm(ARP_COMP_CB *ctx, CMF_QUERY *query);
uint32_t ARP_FEI_ResetDhcpAlarmStat(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

#pragma once

// Announcements of a stack: an application has an interface announced every second, with data of its own.

#include "frame/types.h"

struct ARP_PKT_SRV_REQ;

/// Announces an interface every second with the appended data, for one application at a time.
uint32_t ARP_PKT_SRV_StackReq(uint32_t pid, const ARP_PKT_SRV_REQ &request, ARP_COMP_CB *ctx);
uint32_t ARP_PKT_SRV_StackCancel(uint32_t pid, ARP_COMP_CB *ctx);
void ARP_PKT_SRV_StopStack(ARP_COMP_CB *ctx);

/// Another device has an address of the interface: the application that announces it gets the other's data.
void ARP_PKT_SRV_NotifyIpConflict(uint32_t ifIndex, ARP_COMP_CB *ctx);

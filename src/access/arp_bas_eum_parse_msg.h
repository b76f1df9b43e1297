#pragma once

// What user management pushes: who uses the network, and what that means for the entries that are there.

#include "frame/types.h"
#include "zel.h"

/// Applies the items of pushed users.
void ARP_EUM_ParseDataMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Where a VLAN guards against spoofing entries live as long as their users. Those of users that are gone age again.
void ARP_EUM_ReleaseEntriesWithoutUser(ARP_COMP_CB *ctx);

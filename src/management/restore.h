#pragma once

// Stored configuration, handed to its handlers again when what it is about comes to this instance.

#include "cmf.h"
#include "frame/types.h"

/// Hands every stored record of a class that has this number in a field to the class's create handler, as if management
/// had sent it. The first field is 0.
void ARP_SH_CFG_RestoreByField(uint32_t classId, uint8_t field, uint32_t value, ARP_COMP_CB *ctx);

/// An interface comes, or changes. What was configured on it before it came counts from now on.
uint32_t ARP_SH_CFG_AddInterface(ARP_COMP_CB *ctx, const uint8_t *record, const ZEL_MSG *message);

/// An interface group came to this instance: its interfaces with all that is configured on them.
void ARP_SH_CFG_RestoreInterfaceByIfGroup(int32_t groupId, ARP_COMP_CB *ctx);

/// A port group came to this instance: its forwarding-engine nodes get their counters.
void ARP_SH_CFG_RestoreInterfaceByPorGroup(uint32_t portGroupId, ARP_COMP_CB *ctx);

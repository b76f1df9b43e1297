#pragma once

// What the interface manager tells of interfaces, attribute by attribute, and what follows from it.

#include "frame/wire.h"

struct ARP_IFNET;

/// One attribute of an update of the interface manager.
struct ARP_IFM_UPDATE_ITEM {
    uint16_t keyType;
    WireReader key;  // the value of the key
    uint32_t ifIndex;
    uint16_t attribute;
    WireReader value;
};

using ARP_IFM_ATTR_PROC = uint32_t (*)(ARP_IFM_UPDATE_ITEM *item, ARP_COMP_CB *ctx);

/// The handler of an attribute, or null.
ARP_IFM_ATTR_PROC ARP_MSG_PRI_GetIfmSubsInfoFunc(uint16_t attribute);

/// After an update message: probes the entries behind bridge-domain members that ceased to be designated forwarders.
void ARP_TABLE_ChgArpTblToProbeDfChg(ARP_COMP_CB *ctx);

/// The job that takes down the sub-interfaces of a main interface.
void ARP_IFNET_ProcSpreadJob(uintptr_t argument, ARP_COMP_CB *ctx);

/// True when the entries of the interface go as soon as it is down: where it is one of several, the others carry on.
bool ARP_IFNET_LosesEntriesAtOnce(const ARP_IFNET *ifnet, ARP_COMP_CB *ctx);

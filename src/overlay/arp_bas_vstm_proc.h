#pragma once

// Hosts of other devices, as the host-route service tells them, go into their bridge domains.

#include "frame/types.h"
#include "frame/wire.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_VNI_KEY;

/// Applies the hosts of a data message. The first item stands behind the extended head.
void ARP_VSTM_ParseDataMsg(WireReader block, ARP_COMP_CB *ctx);

/// The same for a host that somebody gives by hand, and takes away again.
void ARP_VSTM_UpdateUserItemTest(const ARP_VNI_KEY *key, ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);
void ARP_VSTM_DelUserItemTest(const ARP_VNI_KEY *key, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// Deletes the hosts of a bridge domain that the service has not told again since it began to tell this version.
void ARP_VSTM_AgingUsrByVersion(ARP_BD_NODE *bd, uint32_t version, ARP_COMP_CB *ctx);

/// Timer: builds the redirect entries that found no room so far.
void ARP_EVPN_VSTM_RdUntblTimeout(uintptr_t unused, uintptr_t alsoUnused, ARP_COMP_CB *ctx);

/// Counts a host event (ARP_VSTM_HOST_EVENT) of a bridge domain.
void ARP_VSTM_UPDATE_VNIUSRSTATISTIC(uint32_t kind, ARP_BD_NODE *bd);

#pragma once

// What becomes of a bridge domain's hosts when the host-route service, the primary board or the table tells of them.

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_TBL_ENTRY;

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

/// Another device announced the address of a local host: probes it.
void ARP_NVO3_HostInfo_ProcDetect(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, const ARP_BSUPP_NODE *host,
                                  ARP_COMP_CB *ctx);

/// True when a host must be probed again because another device announced it.
bool ARP_NVO3_BSUPP_IsProcDetect(const ARP_TBL_ENTRY *entry, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);

/// Deletes the domain host of a local entry or address.
void ARP_NVO3_DeleBdSuppNode(ARP_BD_NODE *bd, ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

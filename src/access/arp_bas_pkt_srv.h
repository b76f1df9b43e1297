#pragma once

#include "frame/wire.h"

struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
uint32_t ARP_PKT_SRV_Init(ARP_COMP_CB *ctx);
uint32_t ARP_PKT_SRV_DeInit(ARP_COMP_CB *ctx);

/// An application asks for a packet or a probe.
uint32_t ARP_PKT_SRV_ProcMsg(const ZEL_MSG *message, ARP_COMP_CB *ctx);

/// Sees every received reply: one may be what an application waits for.
uint32_t ARP_PKT_SRV_ProcArpPkt(uint32_t ifIndex, uint32_t fromL2vpn, const ARP_PKT_HDR *packet,
                                const ARP_LINK_INFO *link, ARP_COMP_CB *ctx);
void ARP_PKT_SRV_NotifyIpConflict(uint32_t ifIndex, ARP_COMP_CB *ctx);

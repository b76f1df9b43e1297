#pragma once

// Layer-2 proxy of bridge domains: hosts are learnt from their packets, and requests for them answered in their place.

#include "frame/types.h"

struct ARP_BD_NODE;
struct ARP_BSUPP_NODE;
struct ARP_IFNET;
struct ARP_LINK_INFO;
struct ARP_PKT_HDR;
struct ARP_PV;
struct ARP_TBL_ENTRY;

/// Learns or refreshes the sender of a packet as a layer-2 host of the bridge domain.
void ARP_NVO3_L2ProxyProcArpPkt(ARP_BD_NODE *bd, const ARP_PKT_HDR *packet, const ARP_LINK_INFO *link,
                                ARP_COMP_CB *ctx);

/// Answers a request for a known host in its place; others are flooded.
void ARP_NVO3_L2Proxy_ReplyProc(ARP_BD_NODE *bd, const ARP_PKT_HDR *request, ARP_LINK_INFO *link, ARP_COMP_CB *ctx);

/// Makes a host from an image, unless there are too many; brings one up to an image, its tunnel end too when told so.
ARP_BSUPP_NODE *ARP_NVO3_L2Proxy_CreateNode(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_COMP_CB *ctx);
void ARP_NVO3_L2Proxy_BsuppTblUpd(ARP_BD_NODE *bd, const ARP_BSUPP_NODE *image, ARP_BSUPP_NODE *host,
                                  uint32_t updateVtep, ARP_COMP_CB *ctx);

/// Ties a local host to the port and VLAN behind which it sits now, so that it goes with them.
void ARP_NVO3_L2Proxy_suppTblLinkToPV(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Tells the host-route service once that a local host is no longer here.
void ARP_NVO3_L2Proxy_Withdraw(ARP_BSUPP_NODE *host, ARP_COMP_CB *ctx);

/// Forgets the layer-2 hosts of bridge-domain members that went down.
void ARP_NVO3_BDMemDnDelL2LocalBSuppTbl(ARP_COMP_CB *ctx);

/// Forgets the layer-2 hosts behind a port/VLAN that goes away.
void ARP_NVO3_L2Proxy_DelSuppTableUnderPV(ARP_PV *pv, ARP_COMP_CB *ctx);

/// Forgets what the host-route service told of a VR's hosts.
void ARP_NVO3_L2Proxy_DelRemoteSuppTableUnderVR(uint32_t vrId, ARP_COMP_CB *ctx);

/// Gives every layer-2 host its full time again; called when the component starts to keep time.
void ARP_NVO3_L2Proxy_RenewExpireTime(ARP_COMP_CB *ctx);

/// Keeps a deleted local entry as a layer-2 host.
void ARP_NVO3_TABLE_To_BSuppTbl(ARP_TBL_ENTRY *entry, ARP_IFNET *ifnet, ARP_COMP_CB *ctx);
